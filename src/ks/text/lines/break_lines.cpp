#include "ks/text/lines/break_lines.h"

#include <algorithm>
#include <cmath>

#include "ks/common/object_kinds.h"
#include "ks/common/tree_tools.h"
#include "ks/text/lines/line_tools.h"
#include "model/paragraph.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

constexpr uint32_t kMostLines = 3;    // of a paragraph whose lines may be broken
constexpr int32_t kSidePercent = 30;  // of the text's width, at either side

/// A run from its top to its baseline.
struct Ascent {
  explicit Ascent(zqTextRun& run) {
    zqRect box = run.m_visRect;
    run.SetAfter(run.BaseLine(false), &box, false);
    before = run.Before(&box);
    after = run.After(&box);
    middle = run.Middle(&box);
  }
  int64_t Block() const { return after - before; }

  int64_t before, after, middle;
};

bool SizeJumps(zqTextRun& a, zqTextRun& b) {
  return std::fabs(a.m_vSize - b.m_vSize) > 0.25f * (a.m_vSize + b.m_vSize) &&
         !zqBreakLines::CheckSubOrSuper(&a, &b);
}

}  // namespace

zqBreakLines::zqBreakLines(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_process = zqProcessEachLayer;
  m_changes[zqModifyCreated] = zqTypeTextLine | zqTypeParagraph;
}

bool zqBreakLines::Initialize(zqCSO* page) {
  m_textArea = {};
  for (const zqTextLine* line : zqLinesOf(*page, zqBesideText)) m_textArea.Enclose(line->m_visRect);
  return true;
}

int32_t zqBreakLines::PctDistanceFromEdge(zqTextLine* line, const zqRect& area) {
  constexpr int32_t kMiddle = 50, kOutermost = 10, kAtEdge = 5;  // percent
  const int64_t extent = line->Block(&area), middle = line->Middle();
  if (extent < 1) return kMiddle;
  const int64_t percent = std::min(middle - line->Before(&area), line->After(&area) - middle) * 100 / extent;
  return percent < kOutermost ? kAtEdge : static_cast<int32_t>(percent);
}

bool zqBreakLines::CheckSubOrSuper(zqTextRun* previous, zqTextRun* current) {
  Ascent big(*previous), small(*current);
  if (big.Block() < small.Block()) std::swap(big, small);
  if (big.Block() <= 0 || 10 * small.Block() < 2 * big.Block() || 10 * small.Block() > 7 * big.Block())
    return false;
  if (small.middle < big.middle) {
    big.after -= small.Block();
  } else {
    big.before += small.Block();
  }
  return big.before < small.middle && small.middle < big.after;
}

void zqBreakLines::CheckAreas(zqTextLine* line, const zqRect& area, Runs& group, Runs& atStart, Runs& atEnd) {
  const int32_t startSide = line->PosInline(100 - kSidePercent, &area),
                endSide = line->PosInline(kSidePercent, &area);
  bool start = true, end = true;
  for (const zqTextRun* run : group) {
    start &= line->Start(&run->m_visRect) <= startSide;
    end &= line->End(&run->m_visRect) >= endSide;
  }
  Runs& side = start ? atStart : atEnd;
  if (start != end) side.insert(side.end(), group.begin(), group.end());
  group.clear();
}

bool zqBreakLines::Process(zqCSO* object) {
  auto* line = static_cast<zqTextLine*>(object);
  zqCSO* paragraph = line->GetMy(zqTypeParagraph);
  if (paragraph == nullptr || paragraph->NthDescendentOfType(zqTypeTextLine, kMostLines) != nullptr)
    return true;

  // At the edge of the text three line heights make a wide gap, in its middle hardly anything does.
  const int64_t percent = PctDistanceFromEdge(line, m_textArea);
  const int64_t eightWideGaps = percent * percent * line->Block();
  Runs group, atStart, atEnd;
  bool broken = false;
  for (zqTextRun* run : zqRunsOf(*line)) {
    zqTextRun* previous = group.empty() ? nullptr : group.back();
    if (previous != nullptr && (previous->NumWords() > 1 || run->NumWords() > 1)) {
      const int64_t gap = int64_t{line->Start(&run->m_visRect)} - line->End(&previous->m_visRect);
      if (8 * gap > eightWideGaps || SizeJumps(*previous, *run)) {
        CheckAreas(line, m_textArea, group, atStart, atEnd);
        broken = true;
      }
    }
    group.push_back(run);
  }
  if (!broken) return true;
  CheckAreas(line, m_textArea, group, atStart, atEnd);
  if (!MoveOut(atStart, *line, *paragraph, true) || !MoveOut(atEnd, *line, *paragraph, false)) return false;

  if (line->NumKids(true) != 0) {
    line->CalculateBounds(false, zqDefaultShift);
  } else if (!zqCSO::Delete(line, false)) {
    return false;
  }
  if (paragraph->NumKids(true) == 0) return zqCSO::Delete(paragraph, false);
  paragraph->CalculateBounds(false, zqDefaultShift);
  return true;
}

bool zqBreakLines::MoveOut(const Runs& runs, zqTextLine& line, zqCSO& paragraph, bool before) {
  if (runs.empty()) return true;
  zqTextLine* piece = zqPlace(std::make_unique<zqTextLine>(true), line, &zqCSO::InsertBefore);
  if (piece == nullptr) return false;
  for (zqTextRun* run : runs) {
    if (!piece->Append(run)) return false;
  }
  piece->m_baseline = line.BaseLine(false);
  piece->CalculateBounds(false, zqDefaultShift);
  zqParagraph* made = zqMakeParagraph({piece}, &paragraph);
  if (made == nullptr) return false;
  SetConfidence(*made, 100);
  return !before || paragraph.InsertBefore(made);
}
