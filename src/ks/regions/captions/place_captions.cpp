/*
 * Turns regions marked as figure text into captions of figures beside them in the tree. It works
 * in rounds: a region with one possible figure takes it at once, which may settle a neighbour that
 * had two. Only when a round settles nothing may one region choose the nearer figure, and then the
 * others wait again. Regions that no figure fits stay as they are.
 */
#include "ks/regions/captions/place_captions.h"

#include <algorithm>
#include <optional>
#include <unordered_set>
#include <utility>
#include <vector>

#include "ks/common/object_kinds.h"
#include "ks/common/tree_tools.h"
#include "model/diagram.h"
#include "model/region.h"

namespace {

using TakenFigures = std::unordered_set<const zqCSO*>;

/// The figure as its caption sees it: a frame may hold both, and then the pictures count.
zqRect PlaceBeside(const zqFigure& figure, const zqRect& caption) {
  // Measured against a frame that holds it whole, the caption would reach too far in and GapTo
  // would refuse it.
  if (!figure.m_visRect.Contains(caption, 100)) return figure.m_visRect;
  zqRect pictures;
  for (const zqCSO* picture : zqCollectAll(figure, zqAnyPicture)) pictures.Enclose(picture->m_visRect);
  return pictures.IsValid() ? pictures : figure.m_visRect;
}

/// How far a caption is from the figure that is its neighbour in the tree; none when that cannot be its
/// figure.
std::optional<int64_t> GapTo(zqCSO& caption, zqCSO* neighbour, const TakenFigures& taken) {
  if (neighbour == nullptr || !neighbour->IsOfType(zqTypeFigure) || taken.contains(neighbour)) return {};
  const auto& figure = static_cast<zqFigure&>(*neighbour);
  if (figure.m_placement != zqPlaceBlock || figure.m_initialCapital) return {};
  const zqEdges edges = caption.Edges();
  const zqRect &own = caption.m_visRect, other = PlaceBeside(figure, own);
  // The middle of the caption must lie within the figure's extent across the block direction.
  if (edges.Center(own) < edges.Start(other) || edges.Center(own) > edges.End(other)) return {};
  // One difference is the gap on the side where the caption lies; it turns negative when the two
  // overlap. A caption 300 high may reach in by 100, but not by 101.
  const int64_t gap = std::max(int64_t{edges.Before(own)} - edges.After(other),
                               int64_t{edges.Before(other)} - edges.After(own));
  // A third of the caption may reach into the figure.
  if (gap + edges.Block(own) / 3 < 0) return {};
  return gap;
}

/// Between two figures a caption waits, unless told to choose: one of them may still go to another caption.
zqFigure* FigureOf(zqCSO& caption, const TakenFigures& taken, bool choose) {
  const std::optional<int64_t> before = GapTo(caption, caption.Prev(), taken);
  const std::optional<int64_t> after = GapTo(caption, caption.Next(), taken);
  if (before && after && !choose) return nullptr;
  // At equal distances the figure after the caption wins.
  if (before && (!after || *before < *after)) return static_cast<zqFigure*>(caption.Prev());
  return after ? static_cast<zqFigure*>(caption.Next()) : nullptr;
}

bool AttachCaption(zqCSO* region, zqFigure& figure, bool beside) {
  // Must be read before AddCaption, which can put the new container between the figure and the
  // region.
  const bool below = region->Prev() == &figure;
  zqContainer* const caption = AddCaption(figure, !below, beside);
  if (caption == nullptr) return false;
  // Inside the figure, the caption's outer paragraph forms its edge, so the figure takes over that
  // paragraph's space. It is read while the paragraphs are still in the region.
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
  // The caption's bounds come first, since its parent's are worked out from them.
  caption->CalculateBounds(false, zqDefaultShift);
  caption->Parent()->CalculateBounds(false, zqDefaultShift);
  return zqCSO::Delete(region, true);
}

}  // namespace

zqContainer* AddCaption(zqDiagram& diagram, bool before, bool besideFigure) {
  // Inserting makes the caption a sibling of the figure; prepending or appending makes it the
  // first or last kid.
  const auto place = besideFigure && diagram.IsOfType(zqTypeFigure)
                         ? (before ? &zqCSO::InsertBefore : &zqCSO::InsertAfter)
                         : (before ? &zqCSO::Prepend : &zqCSO::Append);
  return zqPlace(zqNewContainer("Caption"), diagram, place);
}

bool PlaceCaptions(zqCSO& page, bool beside) {
  std::vector<zqCSO*> waiting = zqCollect(page, zqTypeRegion);
  std::erase_if(waiting, [](zqCSO* region) { return !static_cast<zqRegion*>(region)->m_figureText; });
  TakenFigures taken;
  for (bool choose = false; !waiting.empty();) {
    for (zqCSO*& region : waiting) {
      zqFigure* const figure = FigureOf(*region, taken, choose);
      if (figure == nullptr) continue;
      // One choice is enough: the figure just taken may leave others with a single candidate.
      choose = false;
      taken.insert(figure);
      // The slot is emptied first because AttachCaption deletes the region; the empty slots then
      // show that the round made progress.
      if (!AttachCaption(std::exchange(region, nullptr), *figure, beside)) return false;
    }
    if (std::erase(waiting, nullptr) > 0) continue;
    if (choose) break;
    choose = true;
  }
  return true;
}
