/*
 * Sorts the rules of a page into bars and upright sides, then moves the scattered runs of formulas
 * into one text line, step by step. The bars of roots and arrows are taken out first, so that the
 * rest can be tried as fractions, and the roots are joined from what was noted then. Later steps
 * build on the lines and the m_formula places that earlier ones left, so their order matters.
 * Boxes round parts of a line come last, as they are sought in joined lines.
 */
#include "ks/text/formulas/find_formulas.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <vector>

#include "ks/cleanup/ruling_lines/beam.h"
#include "ks/common/geometry.h"
#include "ks/common/object_kinds.h"
#include "ks/common/tree_tools.h"
#include "ks/text/formulas/bracketed_rows.h"
#include "ks/text/formulas/fractions.h"
#include "ks/text/formulas/halves.h"
#include "ks/text/formulas/scripts_and_limits.h"
#include "model/obj_list.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace formulas {
namespace {

/// Puts the sign of a root before what it is of. Where its font does not tell that it hangs down, it seems to
/// stand over the line.
bool JoinRoots(const PageRuns& runs) {
  return std::ranges::all_of(runs.Roots(), [&](const auto& root) {
    const auto& [sign, first] = root;
    if (LineOf(*sign) == LineOf(*first)) return true;
    const zqRect place = runs.PlaceOf(*sign);
    Gatherer gather(*LineOf(*first));
    return gather.Take(*sign, &place) && gather.Finish();
  });
}

/// The boxes that are drawn round parts of a line, as round the results in a formula.
std::vector<zqRect> BoxesIn(zqTextLine& line, const std::vector<zqRect>& bars,
                            const std::vector<zqRect>& sides) {
  const zqRect text = Inflated(line.m_visRect, LargestEm(line) / 2);
  const std::vector<zqTextRun*> runs = zqRunsOf(line);
  std::vector<zqRect> near, boxes;
  std::ranges::copy_if(sides, std::back_inserter(near),
                       [&](const zqRect& side) { return text.Contains(side, 100); });
  for (const zqRect& left : near) {
    for (const zqRect& right : near) {
      // The strict order of the left edges keeps a side from pairing with itself, and two sides
      // from counting twice.
      if (left.left >= right.left || std::abs(left.top - right.top) > kTouching ||
          std::abs(left.bottom - right.bottom) > kTouching)
        continue;
      zqRect box = left;
      box.Enclose(right);
      const auto closes = [&](const zqRect& bar) {
        return Inflated(box, kTouching).Contains(bar, 100) && bar.Width() + kTouching >= box.Width();
      };
      const auto isInside = [&](const zqTextRun* run) { return box.Contains(run->m_visRect, 100); };
      // Some runs must be inside and some outside: of five runs, one to four. A box round the
      // whole line is left alone.
      const auto inside = std::ranges::count_if(runs, isInside);
      if (inside > 0 && inside < std::ssize(runs) && std::ranges::any_of(bars, closes)) boxes.push_back(box);
    }
  }
  return boxes;
}

/// What is drawn round a part of a formula is no drawing with labels.
bool RemoveBoxes(zqKS& source, zqCSO& page, const std::vector<zqRect>& bars, const std::vector<zqRect>& sides,
                 const std::vector<zqCSO*>& drawings) {
  std::vector<zqRect> boxes;
  for (zqTextLine* line : FormulasOf(page))
    std::ranges::copy(BoxesIn(*line, bars, sides), std::back_inserter(boxes));
  const auto isOfBox = [&](const zqRect& rule) {
    return std::ranges::any_of(
        boxes, [&](const zqRect& box) { return Inflated(box, kTouching).Contains(rule, 100); });
  };
  zqObjList<zqCSO> rules;
  for (zqCSO* drawing : drawings)
    if (drawing->IsOfType(zqAnyRule) && isOfBox(drawing->m_visRect)) rules.add(*drawing);
  // Beams are disabled even where no drawing lies on them, and those disabled before stay so.
  for (zqBeam& beam : BeamsOf(PageBeams())) beam.disabled |= isOfBox(beam.rect);
  return rules.isEmpty() || source.CreateArtifacts(&rules, zqArtLayout, 100) != nullptr;
}

}  // namespace
}  // namespace formulas

zqFindFormulas::zqFindFormulas(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_changes[zqModifyMoved] = zqTypeTextRun | zqAnyPath;
  m_changes[zqModifyCreated] = zqTypeTextRun | zqTypeFigure | zqTypeArtifact;
}

bool zqFindFormulas::Process(zqCSO* page) {
  using namespace formulas;
  if (!PartNames(*page)) return false;
  std::vector<zqRect> bars, sides;
  for (const zqBeam& beam : BeamsOf(PageBeams())) {
    // A beam that is both horizontal and vertical, or neither, is left out.
    if (!beam.disabled && beam.horizontal != beam.vertical)
      (beam.horizontal ? bars : sides).push_back(beam.rect);
  }
  std::ranges::stable_sort(bars, {}, [](const zqRect& bar) { return bar.Width(); });
  PageRuns runs(*page);
  runs.TakeBarsOfSigns(bars);
  std::vector<zqCSO*> drawings;
  // In other modes the list stays empty, and RemoveBoxes() is never reached.
  if (RecognitionMode() == zqModeTag) drawings = zqCollect(*page, zqAnyPath, zqTypeArtifact | zqTypeFigure);
  // JoinRows() gathers the pieces of each tall closing bracket into one line. JoinClosedRows()
  // then counts the runs of that line to see which brackets still stand alone, so it has to
  // follow.
  if (!JoinFractions(*this, *page, runs, bars, sides, drawings) || !JoinRoots(runs) ||
      !JoinScripts(*page, runs) || !JoinRows(*page, runs) || !JoinHalves(*page, runs) ||
      !JoinClosedRows(*page, runs) || !JoinPieces(*page, runs))
    return false;
  return drawings.empty() || sides.empty() || RemoveBoxes(*this, *page, bars, sides, drawings);
}
