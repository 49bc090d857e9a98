#pragma once
#include <cstdint>

#include "foundation/rect.h"

/// One row of a candidate and the gap before it, with all that speaks for a cut there. Unless said otherwise,
/// evidence goes from 0 to 100.
struct txtProjProp {
  void Init() { *this = txtProjProp(); }
  zqSegm Row() const { return {start, end}; }
  zqSegm Gap() const { return {gapStart, gapEnd}; }
  /// Weighs the evidence. other is the neighbour to compare the nearness with; each flag makes a cut less
  /// likely.
  int32_t CalcCutPriority(const txtProjProp* other, bool reduceA, bool reduceB);
  /// How alike, and how different, two rows are aligned.
  void CompareAlignment(const txtProjProp& other, int32_t& same, int32_t& differ) const;
  /// How much longer one row is with its gap than the other; 0 when both are empty.
  int32_t ProjPlusGapDiffPercent(const txtProjProp& other) const;
  /// Moves a value towards the ceiling by so many percent of what is missing.
  static void EnforceConf(int32_t& value, int32_t percent, int32_t ceiling);
  /// How much two sizes differ: 0 up to a difference of low percent, 100 from high on.
  static int32_t SizeDifferRate(int32_t a, int32_t b, int32_t low, int32_t high);

  static constexpr int32_t kNoSpan = -0x40000000;

  int32_t start = 0;  ///< the row
  int32_t end = 0;
  int32_t textStart = INT32_MAX;  ///< its extent along the lines
  int32_t textEnd = INT32_MIN;
  int32_t gapStart = 0;
  int32_t gapEnd = 0;
  int32_t lineSize = 0;     ///< of the largest line
  int32_t gapGraphics = 0;  ///< how much of the gap graphics fill
  int32_t sizeChange = 0;
  int32_t gapChange = 0;
  int32_t layoutChange = 0;
  int32_t alignChange = 0;
  int32_t flowBreak = 0;
  int32_t topNearness = 0;  ///< 75 at the top of the text
  int32_t bottomNearness = 0;
  int32_t graphSeparator = 0;
  int32_t figureEdge = 0;
  int32_t startAlign = 0;
  int32_t endAlign = 0;
  int32_t centerAlign = 0;
  int32_t headerFooter = 0;
  int32_t graphicSpanFrom = kNoSpan;  ///< how many rows a graphic spans that begins here
  int32_t graphicSpanTo = kNoSpan;    ///< or ends here
  bool blocked = false;               ///< a graphic covers the gap
  int32_t priority = 0;
};
