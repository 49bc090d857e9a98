/*
 * Decides for each figure directly under the page, by the text inside it, whether it takes lines
 * as labels, is cut in two or stays as it is. The walk hands each figure to an examination that
 * counts its text, attaches lines, and looks for a white gap when there is too much text for
 * labels. A cut moves the parts behind it into a new figure on the page. Failures travel in
 * page.status, because a false answer can mean either no split or no memory.
 */
#include "ks/regions/graphics/predefined_figures.h"

#include <optional>

#include "engine/ks.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/tree_tools.h"
#include "ks/regions/graphics/elements.h"
#include "ks/regions/graphics/frame_figures.h"
#include "ks/regions/graphics/shapes.h"
#include "model/diagram.h"
#include "model/obj_list.h"

namespace {

// Numbers of lines.
constexpr int32_t kMostLabels = 31;  ///< more are running text
// Held against the peak of the lines' projection, that is, the number stacked over one position,
// not their total.
constexpr int32_t kMostLabelsInAColumn = 23;
constexpr int32_t kMostTurnedLabels = 16;
constexpr int32_t kFewestRowsToCut = 17;

// Artifacts and kids off the page are left out. They play no part in finding a cut and stay with
// the first figure when it is split.
std::vector<zqCSO*> PartsOnPage(const zqRegionPage& page, const zqCSO& figure) {
  std::vector<zqCSO*> parts;
  for (zqCSO* kid = figure.FirstKid(); kid != nullptr; kid = kid->Next()) {
    if (!kid->IsOfType(zqTypeArtifact) && RectsOverlap(kid->m_visRect, page.pageRect)) parts.push_back(kid);
  }
  return parts;
}

/// The lines leave region finding for good.
int16_t AttachTextLinesToCSOFigure(zqRegionPage& page, zqCSO& figure, bool turnedOnly) {
  constexpr int32_t kReachesIn = 25;  // percent
  // Lines are tested against this copy, not against the growing rectangle; otherwise each line
  // taken could pull in its neighbour.
  const zqRect inside = figure.m_visRect;
  zqRect grown = inside;
  zqObjList<zqCSO> taken;
  for (zqTxtLn& line : page.lines) {
    if (!line.IsFree() || (turnedOnly && line.orientation == page.pageOrientation) ||
        !inside.Contains(line.cso->m_visRect, kReachesIn))
      continue;
    line.containerCSO = &figure;
    taken.add(*line.cso);
    grown.Enclose(line.cso->m_visRect);
  }
  PlaceContainer(figure, grown);
  if (!taken.isEmpty() && !taken.MoveUnder(&figure, true, false)) page.status = zqStatusNoMemory;
  return page.status;
}

void PredefinedFigureProjs(const zqRegionPage& page, const zqCSO& figure, OneDSet& xProjs, OneDSet& yProjs) {
  for (zqCSO* part : PartsOnPage(page, figure)) {
    // Text lines already in the figure would fill the white gaps that the cut has to be found in.
    if (part->IsOfType(zqTypeTextLine)) continue;
    xProjs += part->m_visRect.XProj();
    yProjs += part->m_visRect.YProj();
  }
}

/// Moves the parts that start behind the cut into a new figure, unless the two would overlap.
bool DetachCSOFigure(zqRegionPage& page, zqFigure& figure, bool yCut, int32_t cut) {
  zqRect kept, moved;
  zqObjList<zqCSO> parts;
  for (zqCSO* part : PartsOnPage(page, figure)) {
    const zqRect& place = part->m_visRect;
    // A part that straddles the cut stays. With a cut at 100, a part from 90 to 130 stretches the
    // kept rectangle to 130, and the split is refused if that meets the moved one.
    const bool stays = (yCut ? place.top : place.left) < cut;
    (stays ? kept : moved).Enclose(place);
    if (!stays) parts.add(*part);
  }
  // Up to here nothing has changed, so refusing costs nothing. An unset rectangle means that all
  // parts lie on one side; demanding both makes each split shrink the figure.
  if (!kept.IsValid() || !moved.IsValid() || RectsOverlap(kept, moved)) return false;

  auto made = std::make_unique<zqFigure>();
  page.source.SetConfidence(*made, figure.GetConfidence(false, zqTypeOwn));
  zqFigure* second = zqPlace(std::move(made), *page.cso, &zqCSO::Append);
  if (second == nullptr || !parts.MoveUnder(second, true, false)) return Succeeded(page, zqStatusNoMemory);
  PlaceContainer(figure, kept);
  PlaceContainer(*second, moved);
  return true;
}

/// A gap between the graphics: just before the text, just behind it, or one that the text has too.
std::optional<int32_t> FindCut(const OneDSet& text, const OneDSet& graphics) {
  zqSegm gap;
  // The gap at the near end of the text is tried first, and the one at its far end only when that
  // fails.
  if (graphics.GetParentGap(text.Start() - 1, &gap) || graphics.GetParentGap(text.End() + 1, &gap))
    return segm::Middle(gap);
  OneDSet textGaps, graphicGaps;
  text.GetAllGaps(&textGaps);
  graphics.GetAllGaps(&graphicGaps);
  for (const zqSegm& textGap : textGaps) {
    // Only white common to both can be cut. A text gap of 50 to 70 and a graphics gap of 40 to 60
    // share 50 to 60, so the cut falls near 55. Just the first shared stretch of each text gap is
    // tried.
    OneDSet white = graphicGaps;
    white &= textGap;
    gap = white.GetFirstSegm();
    if (segm::Length(gap) >= 2) return segm::LowMiddle(gap);
  }
  return std::nullopt;
}

/// Tries a cut between columns, then one between rows.
bool SplitCSOFigure(zqRegionPage& page, zqFigure& figure, const zqFrameText::Group& lines, bool horizontal) {
  OneDSet graphicsX, graphicsY;
  PredefinedFigureProjs(page, figure, graphicsX, graphicsY);
  for (const bool betweenRows : {false, true}) {
    // Upright text gets a vertical cut first, then a horizontal one. For turned text, whose
    // columns lie one above the other, the two change places.
    const bool yCut = betweenRows == horizontal;
    const OneDSet& graphics = yCut ? graphicsY : graphicsX;
    OneDSet text;
    (yCut ? lines.y : lines.x).GetSegments(&text);
    // Graphics in one unbroken run have no gap inside. A cut between rows asks for 17 separate
    // rows, as a few labels also leave white between them.
    if (graphics.Count() < 2 || text.Count() < (betweenRows ? kFewestRowsToCut : 2)) continue;
    const std::optional<int32_t> cut = FindCut(text, graphics);
    if (cut && DetachCSOFigure(page, figure, yCut, *cut)) return true;
    // A failed allocation must not be followed by a try in the other direction.
    if (page.status != zqStatusOK) break;
  }
  return false;
}

/// Answers whether the figure was split.
bool ExamineFigure(zqRegionPage& page, zqFigure& figure, bool splitBefore) {
  const zqComplex& area = *figure.GetComplex(zqPathVisible);
  if (!RectsOverlap(figure.m_visRect, page.pageRect) || area.IsEmpty()) return false;
  const bool rectangular = area.GetNumberOfEntries() == 1;
  const zqFrameText text = EvaluateTextInsideFrame(page, area.BoundRect());
  if (text.Total() == 0) return false;
  // A piece just cut keeps up to 31 lines of the page's orientation as labels, along with its
  // turned ones. With more, it goes on and may be cut again.
  if (splitBefore && text.same.count <= kMostLabels) {
    AttachTextLinesToCSOFigure(page, figure, false);
    return false;
  }

  const bool horizontal = CountsAsLevel(page.pageOrientation);
  const int32_t turned = text.other.count + text.none.count;
  // A peak of 24 lines with 16 turned ones goes on; a peak of 23, or 17 turned lines, leaves the
  // figure alone.
  if ((horizontal ? text.same.x : text.same.y).GetMax() <= kMostLabelsInAColumn || turned > kMostTurnedLabels)
    return false;
  if (turned > 0 && AttachTextLinesToCSOFigure(page, figure, true) != zqStatusOK) return false;
  return rectangular && text.Total() > kMostLabels && SplitCSOFigure(page, figure, text.same, horizontal);
}

}  // namespace

int16_t ProcessPredefinedFigures(zqRegionPage& page, int32_t& count) {
  count = 0;
  // Each walk begins with the figure that the one before has split last. Every split leaves fewer parts in a
  // figure, so the walks end.
  zqCSO* splitLast = nullptr;
  for (zqCSO* first = page.cso->FirstKidOfType(zqTypeFigure); first != nullptr;) {
    // Emptying first ends the outer loop after this walk unless a split sets it again.
    for (zqCSO* figure = std::exchange(first, nullptr); figure != nullptr;
         figure = figure->NextSiblingOfType(zqTypeFigure)) {
      if (ExamineFigure(page, static_cast<zqFigure&>(*figure), figure == splitLast)) {
        first = splitLast = figure;
        ++count;
      }
      if (page.status != zqStatusOK) return page.status;
    }
  }
  return page.status;
}
