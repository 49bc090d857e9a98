#pragma once
#include <cstdint>
#include <functional>
#include <vector>

#include "model/cso.h"
#include "model/line_record.h"

class zqTextRun;

/// A text line: the runs that stand on one baseline, in reading order; a figure or an artifact may stand
/// among them.
///
/// "Make Text Lines" creates it from loose runs; lines are then merged, cut and moved into paragraphs. The
/// bridge never writes a line: its runs become the paragraph's content.
class zqTextLine : public zqCSO {
 public:
  explicit zqTextLine(bool created);
  zqTextLine(const zqTextLine& other);
  zqTextLine& operator=(const zqTextLine& other);

  bool GetDebugString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t level, bool textOnly) override;
  void GetTextString(zqTmpStr<char>& text) const override;
  void AppendTextString(zqTmpStr<char>& text) const override;
  void GetUnicodeString(zqTmpStr<wchar_t>& text) const override;
  /// What the line says now.
  const std::shared_ptr<const zqLineRecord>& Record() const;
  void AppendUnicodeString(zqTmpStr<wchar_t>& text) const override;
  bool NeedToSynchronize() const override { return true; }
  const char* Nickname() const override { return "TextLine"; }
  /// Keeps the baseline of the line with more text; that of far-east text wins over any other.
  bool Combine(zqCSO& other, bool reorder) override;
  /// Sorts the kids along the line. In a line from right to left, numbers and words that read the other way
  /// keep their own order.
  bool Reorder() override;
  bool AllowedKids(uint32_t typeMask) const override {
    return (typeMask & (zqTypeTextRun | zqTypeContainer | zqTypeFigure | zqTypeArtifact)) != 0;
  }
  bool IsWhite(uint8_t threshold, bool all) const override;
  void CalculateRect(bool deep) override;

  bool CanCombine(zqTextLine& other);
  void CalculateWritingMode();
  void CalculateBaseLine();
  /// The place of the baseline across the line; mirrored as the edges of zqCSO are.
  float BaseLine(bool mirrored);
  /// How far a run is set below the line, negative above. Runs learn it only in the last clean-up.
  int32_t BaselineShiftOf(zqTextRun& run);
  /// Grows r by the box of some characters of the line; a count below 1 is to the end.
  bool CalculateTextBBox(zqRect& r, int32_t start, int32_t count, bool unicode);
  /// Whether a kid reads from left to right in a line from right to left; strict leaves out punctuation.
  bool CheckForSeqTBLR(zqCSO* kid, bool strict);
  /// Counts the gaps wide enough for this many spaces, and keeps the widest.
  void GetLargeSpaces(uint16_t spaces);
  /// The mean font size in engine units; for capitals only, that of the largest ones.
  float AverageScaleY();
  // Up to n different fill colours, or fonts, most used first; the answer is how many.
  uint16_t ConsistentColor(uint16_t n, zqColor* colours);
  uint16_t ConsistentFont(uint16_t n, uint32_t* faces, float* sizes);
  /// No colour, or font of about the same size, is common to both lines.
  bool ColorDiffersFrom(zqTextLine* other);
  bool FontDiffersFrom(zqTextLine* other, bool checkCase);

  float m_baseline = 0;
  int32_t m_largeSpaces = 0;
  int32_t m_largestSpace = 0;

 private:
  zqLineRecord MakeRecord() const;

  mutable std::shared_ptr<const zqLineRecord> m_record;
  mutable uint64_t m_recordAt = 0;  ///< zqTextEdits when it was last true
};

/// Sorts neighbours by where they start, and moves those that stand elsewhere. Those that start together keep
/// their order. False when one cannot be moved.
bool zqSortByStart(const std::vector<zqCSO*>& kids, const std::function<int32_t(zqCSO&)>& startOf);
