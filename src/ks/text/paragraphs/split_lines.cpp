/*
 * Looks for body paragraphs whose lines are parted by a white gap, and moves the text beyond the
 * gap into a paragraph of its own. The search works along the lines, in the paragraph's own
 * writing direction, and the cut turns the position found into a page coordinate before it splits
 * lines. Paragraphs are gathered before the first cut, so one made here is not searched again in
 * the same pass. Finding no gap is no failure; the pass stops only when a cut reports one.
 */
#include "ks/text/paragraphs/split_lines.h"

#include <vector>

#include "foundation/onedset.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/tree_tools.h"
#include "ks/text/lines/line_tools.h"
#include "model/paragraph.h"
#include "model/text_line.h"

namespace {

/// Where most lines of the paragraph leave a gap in its middle third; false when there is no such place.
bool FindGutter(zqParagraph& paragraph, int32_t& position) {
  constexpr size_t kMostLines = 75;  // percent
  const std::vector<zqCSO*> lines = zqCollect(paragraph, zqTypeTextLine),
                            runs = zqCollect(paragraph, zqTypeTextRun);
  if (lines.size() < 3) return false;
  const int64_t start = paragraph.Start(), end = paragraph.End();
  // The whole gap must lie in the middle third: for a paragraph from 100 to 1000, between 400 and
  // 700. The sums are 64 bits wide, so that large coordinates do not overflow.
  const int32_t from = zqClampCoord((2 * start + end) / 3), to = zqClampCoord((start + 2 * end) / 3);
  const int32_t height = paragraph.Block(&lines.front()->m_visRect);

  OneDSet white(zqSegm(paragraph.Start(), paragraph.End()));
  OneDSet text;
  for (const zqCSO* run : runs)
    text += zqSegm(paragraph.Start(&run->m_visRect), paragraph.End(&run->m_visRect));
  white -= text;
  for (const zqSegm& gap : white) {
    if (segm::WideLength(gap) < height || gap.start < from || gap.end > to) continue;
    const int32_t middle = segm::LowMiddle(gap);
    size_t across = 0;
    int32_t previousEnd = from;
    for (const zqCSO* run : runs) {
      const int32_t runStart = paragraph.Start(&run->m_visRect);
      // Counts the jumps over the middle that are wider than three line heights. A run that starts
      // before the middle, as the first one of the next line mostly does, adds nothing.
      across +=
          runStart > middle && previousEnd < middle && int64_t{runStart} - previousEnd > int64_t{3} * height;
      previousEnd = paragraph.End(&run->m_visRect);
    }
    // Of 4 lines, 3 jumps are enough (300 is not below 300); of 3 lines, 2 are too few (200 is
    // below 225).
    if (across * 100 < kMostLines * lines.size()) continue;
    position = middle;
    return true;
  }
  return false;
}

}  // namespace

zqSplitLines::zqSplitLines(uint32_t onMask, uint32_t exceptMask) : zqParagraphKS(onMask, exceptMask) {
  m_process = zqProcessEachLayer;
  m_changes[zqModifyCreated] = zqTypeParagraph;
}

bool zqSplitLines::Process(zqCSO* container) {
  for (zqCSO* object : zqCollect(*container, zqTypeParagraph)) {
    auto* paragraph = static_cast<zqParagraph*>(object);
    const zqWritingMode mode = paragraph->EffectiveWritingMode();
    if (!IsDirectedMode(mode) || paragraph->Type() != zqTextBody) continue;
    int32_t gutter = 0;
    if (FindGutter(*paragraph, gutter) && !SplitVert(paragraph, gutter)) return false;
  }
  return true;
}

bool zqSplitLines::SplitVert(zqParagraph* paragraph, int32_t position) {
  const zqWritingMode mode = paragraph->EffectiveWritingMode();
  const bool horizontal = IsModeOfRows(mode);
  const bool reversed =
      mode == zqWriteBtLr || mode == zqWriteRlBt || mode == zqWriteRlTb || mode == zqWriteBtRl;
  int32_t x = position, y = 0;
  paragraph->ActualPosition(x, y, mode);

  std::vector<zqTextLine*> second;
  for (zqTextLine* line : zqLinesOf(*paragraph)) {
    if (paragraph->End(&line->m_visRect) <= position) continue;
    if (paragraph->Start(&line->m_visRect) < position) {
      auto* rest = static_cast<zqTextLine*>(line->Split(horizontal ? x : y, horizontal, true, false));
      if (rest == nullptr) continue;
      line->CalculateBaseLine();
      rest->CalculateBaseLine();
      // In the reversed modes the piece beyond the position is the one that the old line object
      // still holds.
      if (!reversed) line = rest;
    }
    second.push_back(line);
  }
  if (second.empty()) return true;
  zqParagraph* made = zqMakeParagraph(second, paragraph);
  if (made == nullptr) return SetError(zqStatusNoMemory);
  SetConfidence(*made, 100);
  if (BeginsItem(*second.front())) {
    made->m_isListItem = true;
    made->SetType(zqTextListItem, true);
  }
  // The lines left behind may have been cut shorter, so the old bounds no longer fit.
  paragraph->CalculateBounds(false, zqDefaultShift);
  return true;
}
