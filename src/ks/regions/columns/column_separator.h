#pragma once
#include <cstddef>
#include <cstdint>
#include <vector>

#include "foundation/onedset.h"
#include "foundation/rect.h"

struct zqTxtLn;

/// The gutter between two columns: a band without text, or nearly so, with what speaks for it. Tables of them
/// belong to "Find Regions" and to what it learns from page to page.
///
/// Columns stand side by side on one axis, and text flows along the other.
struct zqColSepar {
  static constexpr size_t kMostInTable = 255;
  static constexpr size_t kMostInner = kMostInTable - 2;  ///< leaves room for the borders
  static constexpr int32_t kNegligible = 8;               ///< confidences up to here
  static constexpr int32_t kStrong = 50;                  ///< and from here on
  static constexpr int32_t kBeyondDoubt = 90;             ///< and above this

  zqColSepar() = default;
  /// A valid inner one, of which nothing else is known yet.
  zqColSepar(bool vertical, const zqSegm& position, const zqSegm& extent)
      : position(position), vertical(vertical), valid(true), extent(extent), correctedEnds(extent) {}
  zqColSepar(const zqColSepar&) = default;
  zqColSepar(zqColSepar&&) = default;
  /// Keeps the mark that the ends were corrected. Moving takes it along, so a table can be sorted.
  zqColSepar& operator=(const zqColSepar& other);
  zqColSepar& operator=(zqColSepar&&) = default;
  void Init() { *this = zqColSepar(); }
  zqRect Rect() const;
  /// Valid, and no border.
  bool IsInner() const { return valid && borderSide == 0; }
  // These move an end for good: its correction goes with it.
  void MoveStart(int32_t to);
  void MoveEnd(int32_t to);
  /// Moves the base confidence towards 0 or 100 by what speaks against or for the place.
  void ReevaluatePosition();

  int32_t borderSide = 0;  ///< -1 and 1: the outer borders of a set
  zqSegm position;         ///< the gutter
  int32_t peakBefore = 0;  ///< lines stacked in the columns beside it
  int32_t peakAfter = 0;
  int32_t valley = 0;       ///< lines that cross it
  int32_t steepBefore = 0;  ///< 100: all lines end there
  int32_t steepAfter = 0;
  int32_t confBefore = 0;  ///< from each side
  int32_t confAfter = 0;
  int32_t positionAdjust = 0;  ///< percent, with a sign, as the next
  int32_t flowAgreement = 0;
  int32_t baseConfidence = 0;
  int32_t confidence = 0;
  int32_t firstStrip = -1;
  int32_t lastStrip = -1;
  bool vertical = true;
  bool rulingLine = false;  ///< one runs inside
  int32_t halfMark = 0;     ///< -1 and 1: the halves of one that was split
  bool valid = false;
  zqSegm extent;         ///< along the columns
  zqSegm correctedEnds;  ///< the same, where text or graphics cut it short
  bool endsCorrected = false;
};

/// The order of a table of separators: valid ones first, then by position, then by where they begin. -1, 0
/// or 1.
int CompareSepars(const zqColSepar& a, const zqColSepar& b);
/// For other callers: the same of numbers.
inline int CompareIntegers(int32_t a, int32_t b) { return a < b ? -1 : a > b; }
/// Sorts a table and drops the invalid ones. Answers how many inner separators it has.
int32_t CountValidSeparators(std::vector<zqColSepar>& separators);

/// What a column of the page holds.
struct zqColContent {
  void Init() { *this = zqColContent(); }
  int16_t AddElem(bool yAxis, const zqRect& rect);

  zqRect bounds;
  int32_t minExtent = 0;  ///< of an element, on the axis that the caller measures
  OneDSet projections;
};

/// The lines of one writing mode and one orientation. Most pages have a single such part; each becomes a
/// region candidate of its own.
struct zqUniformPart {
  void Clear() { *this = zqUniformPart(); }
  void AddTxtLine(const zqTxtLn& line);
  /// For other callers.
  int32_t CalcAvgHeight() { return avgSize = count < 1 ? 0 : sizeSum / count; }

  int32_t count = 0;
  int32_t firstLine = INT32_MAX;
  int32_t lastLine = -1;
  int32_t writingMode = -1;
  int32_t orientation = -1;
  zqRect frame;
  int32_t minSize = INT32_MAX;  ///< across the lines
  int32_t maxSize = 0;
  int32_t sizeSum = 0;
  int32_t avgSize = 0;  ///< as CalcAvgHeight found it
  OneDSet alongProjs;
  OneDSet crossProjs;
  bool processed = false;
};
