// "Clean Up Objects": figures and their captions.

#include <algorithm>
#include <optional>
#include <unordered_set>
#include <utility>

#include "ks/cleanup/finish/clean_up_objects.h"
#include "ks/common/tree_tools.h"
#include "model/diagram.h"
#include "model/paragraph.h"
#include "model/region.h"

namespace {

using Figures = std::unordered_set<const zqCSO*>;

/// How far a caption is from the figure that is its neighbour in the tree; none when that cannot be its
/// figure.
std::optional<int64_t> GapTo(zqCSO& caption, zqCSO* neighbour, const Figures& taken) {
  if (neighbour == nullptr || !neighbour->IsOfType(zqTypeFigure) || taken.contains(neighbour)) return {};
  const auto& figure = static_cast<zqFigure&>(*neighbour);
  if (figure.m_placement != zqPlaceBlock || figure.m_initialCapital) return {};
  const zqEdges edges = caption.Edges();
  const zqRect &own = caption.m_visRect, &other = figure.m_visRect;
  if (edges.Center(own) < edges.Start(other) || edges.Center(own) > edges.End(other)) return {};
  const int64_t gap = neighbour == caption.Prev() ? int64_t{edges.Before(own)} - edges.After(other)
                                                  : int64_t{edges.Before(other)} - edges.After(own);
  // A third of the caption may reach into the figure.
  if (gap + edges.Block(own) / 3 < 0) return {};
  return gap;
}

/// Between two figures a caption waits, unless told to choose: one of them may still go to another caption.
zqFigure* FigureOf(zqCSO& caption, const Figures& taken, bool choose) {
  const std::optional<int64_t> before = GapTo(caption, caption.Prev(), taken);
  const std::optional<int64_t> after = GapTo(caption, caption.Next(), taken);
  if (before && after && !choose) return nullptr;
  if (before && (!after || *before < *after)) return static_cast<zqFigure*>(caption.Prev());
  return after ? static_cast<zqFigure*>(caption.Next()) : nullptr;
}

bool AttachCaption(zqCSO* region, zqFigure& figure, bool beside) {
  const bool below = region->Prev() == &figure;
  const auto place = beside ? (below ? &zqCSO::InsertAfter : &zqCSO::InsertBefore)
                            : (below ? &zqCSO::Append : &zqCSO::Prepend);
  zqContainer* const caption = zqPlace(zqNewContainer("Caption"), figure, place);
  if (caption == nullptr) return false;
  const zqSpaceData* const space = SpaceDataOf(below ? region->LastDescendentOfType(zqTypeParagraph)
                                                     : region->FirstDescendentOfType(zqTypeParagraph));
  if (!beside && space != nullptr) {
    if (below) {
      figure.SetSpaceAfter(space->m_spaceAfter, true);
    } else {
      figure.SetSpaceBefore(space->m_spaceBefore, true);
    }
  }
  if (!zqMoveKids(*region, *caption)) return false;
  caption->CalculateBounds(false, zqDefaultShift);
  caption->Parent()->CalculateBounds(false, zqDefaultShift);
  return zqCSO::Delete(region, true);
}

}  // namespace

bool zqCleanUpObjects::OrderBySerialNum(zqCSO* figure) {
  constexpr uint32_t kGrouping = (zqAnyContainer & ~uint32_t{zqTypeFigure}) | zqTypeTextLine;
  std::vector<zqCSO*> content = zqCollectAll(*figure, ~kGrouping);
  std::stable_sort(content.begin(), content.end(),
                   [](const zqCSO* a, const zqCSO* b) { return a->SerialNumberCompare(*b) < 0; });
  for (zqCSO* object : content) {
    if (!figure->Append(object)) return false;
  }
  for (zqCSO* kid : zqAllKids(*figure)) {
    if (kid->IsOfType(kGrouping) && !zqCSO::Delete(kid, true)) return false;
  }
  return true;
}

bool zqCleanUpObjects::CleanUpFigures(zqCSO* page) {
  if (RecognitionMode() == zqModeTableCells) return true;
  std::vector<zqCSO*> textless;
  for (zqCSO* object : zqCollect(*page, zqTypeFigure)) {
    auto& figure = static_cast<zqFigure&>(*object);
    const uint32_t lines = figure.NumDescendentsOfType(zqTypeTextLine);
    if (!OrderBySerialNum(&figure)) return false;
    if (figure.m_placement == zqPlaceBlock) continue;
    // A figure stands in the line only where there is text around it.
    if (auto* const paragraph = static_cast<zqParagraph*>(figure.GetMy(zqTypeParagraph))) {
      paragraph->m_lineCount += static_cast<int32_t>(lines);
      if (paragraph->HasDescendentsOfType(zqTypeTextRun)) continue;
      if (std::find(textless.begin(), textless.end(), paragraph) == textless.end())
        textless.push_back(paragraph);
    }
    figure.SetPlacement(zqPlaceBlock, true);
  }
  return std::all_of(textless.begin(), textless.end(),
                     [](zqCSO* paragraph) { return zqDissolve(paragraph, true); });
}

bool zqCleanUpObjects::CleanUpCaptions(zqCSO* page) {
  std::vector<zqCSO*> waiting = zqCollect(*page, zqTypeRegion);
  std::erase_if(waiting, [](zqCSO* region) { return !static_cast<zqRegion*>(region)->m_figureText; });
  int32_t extract = 0;
  GetParameter("Extract Captions From Figures", extract);

  Figures taken;
  for (bool choose = false; !waiting.empty();) {
    for (zqCSO*& region : waiting) {
      zqFigure* const figure = FigureOf(*region, taken, choose);
      if (figure == nullptr) continue;
      choose = false;
      taken.insert(figure);
      if (!AttachCaption(std::exchange(region, nullptr), *figure, extract == 1)) return false;
    }
    if (std::erase(waiting, nullptr) > 0) continue;
    if (choose) break;
    choose = true;
  }
  return true;
}
