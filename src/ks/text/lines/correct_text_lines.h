#pragma once
#include <unordered_set>
#include <vector>

#include "engine/ks.h"
#include "foundation/rect_index.h"

/// Text lines that stand one below the other and are really one vertical line.
struct zqSingleVertLine {
  int32_t m_centreKey = 0;  ///< minus the middle of the first line, so that the rightmost column is the least
  int32_t m_top = 0;
  int32_t m_width = 0;  ///< of the first line, as the font size
  float m_fontSize = 0;
  std::vector<zqTextLine*> m_lines;  ///< from the top down

  bool operator<(const zqSingleVertLine& other) const { return m_centreKey < other.m_centreKey; }
};

/// Repairs the lines of a page of vertical far-east text. Drawn a character at a time, it leaves the line
/// finder as stacks of lines with one character each, and what is drawn turned within it as lines of their
/// own. Each stack becomes one upright vertical line.
class zqCorrectTextLine : public zqKS {
 public:
  using Lines = std::vector<zqTextLine*>;

  zqCorrectTextLine(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Correct Text Lines"; }
  bool ShouldProcess(zqCSO* page) override;
  bool Process(zqCSO* page) override;

  static bool IsSingleCharTextLine(zqTextLine* line);
  /// Whether the line stands at most half this width above or below the column's lines.
  static bool BelongToThisLine(const Lines& column, const zqTextLine* line, int32_t width);
  /// Of the first run, across its line.
  static bool GetFontSize(zqTextLine* line, float& size);

  // For other callers.
  /// Moves the runs of one line to the other's front or end, and sorts them along it.
  static bool MoveTextRuns(zqTextLine* from, zqTextLine* to, bool before);
  /// A real vertical line next to this one, in its column and about as thick; before tells on which side.
  static bool GetMergeTargetTextLine(zqTextLine* line, zqTextLine*& target, bool& before);

 private:
  void ClearColumns();
  void CheckSingleCharTextLines(zqCSO* page);
  bool MergeSingleCharTextLines();
  void FindRotatedTextLines(zqCSO* page);
  bool MergeRotatedTextLines();

  /// Puts a line into the column that it belongs to, or into a new one.
  void CollectTextLines(zqTextLine* line);
  /// The same for a turned line and the neighbours that are stacked with it.
  void GatherTextLines(zqTextLine* line);
  bool IsInTLineArray(const zqTextLine* line) const { return m_collected.contains(line); }

  std::vector<zqSingleVertLine> m_columns;
  zqRectIndex m_columnIndex;  ///< by their extent from left to right
  std::unordered_set<const zqTextLine*> m_collected;
};
