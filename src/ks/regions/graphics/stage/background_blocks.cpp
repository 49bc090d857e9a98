#include "ks/regions/graphics/stage/steps.h"

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/tree_tools.h"
#include "ks/regions/candidates.h"
#include "ks/regions/graphics/elements.h"
#include "ks/regions/graphics/shapes.h"
#include "ks/regions/graphics/stage/artifacts.h"
#include "ks/regions/graphics/text_relation.h"
#include "ks/regions/region_candidate.h"
#include "ks/regions/table_rows.h"

namespace {

// Gray levels from which on something is white.
constexpr uint8_t kPureWhite = 255;
constexpr uint8_t kWhiteText = 224;

constexpr int64_t kObstructedPercent = 10;

bool HasText(const zqGraphicElem& box) { return box.crossedLineCount + box.partlyCoveredLineCount > 0; }

bool IsWhiteFill(const zqGraphicElem& element) {
  const bool fill = element.grType == zqGrTextBox ||
                    (element.grType == zqGrOther && IsFilled(element.cso) && !IsStroked(element.cso));
  uint8_t gray;
  return fill && (!element.cso->m_fillColor.GetGray(gray) || gray >= zqWhiteBoxGray);
}

/// Whether a white shape was painted on a white panel, whatever the colour of the page below that.
bool LiesOnWhite(const zqElemIndex& index, const zqGraphicElem& shape) {
  return std::ranges::any_of(index.Near(shape.rect), [&](const zqGraphicElem* panel) {
    return panel != &shape && panel->rect.Contains(shape.rect, 100) && IsFilled(panel->cso) &&
           panel->cso->IsWhite(zqWhiteBoxGray, false) && panel->cso->SerialNumberCompare(*shape.cso) <= 0;
  });
}

/// White on white, with nothing under it to hide, is not seen.
int16_t RemoveUnderlyingWhiteBlocks(zqRegionPage& page) {
  if (!page.lightPage) return page.status;
  const zqElemIndex index(page);
  std::vector<zqGraphicElem*> removed;
  for (bool again = true; std::exchange(again, false);) {
    for (zqListElement *e = zqGraphicElem::FirstPrincipal(page.graphicList.get()), *next; e != nullptr;
         e = next) {
      next = zqGraphicElem::NextPrincipal(e);
      zqGraphicElem& box = *zqGraphicElem::Of(e);
      if (!IsWhiteFill(box) || !LowestLayer(page, index, box)) continue;
      box.grType = zqGrArtifact;
      again = true;
      // The ground of the page was set aside before. On it may stand the points of a list.
      const bool unseen = box.cso->m_fillColor.IsSet() && box.cso->IsWhite(kPureWhite, false) &&
                          (LongerSide(box.rect) > page.avgLineSize || !StandsOutFromGround(*box.cso) ||
                           LiesOnWhite(index, box));
      if (unseen && box.componentCount == 1 && e->Next() == next) removed.push_back(&box);
    }
  }
  if (PutIntoArtifact(page, removed, zqArtLayout) == zqStatusOK) DestroyGraphicElems(page, removed);
  return page.status;
}

/// Answers whether the box has taken in a later one of the same colours that it overlaps or touches.
bool JoinNeighbors(zqRegionPage& page, zqElemIndex& index, zqGraphicElem& box) {
  const zqComplex& shape = *box.GetLocationPtr();
  const int32_t countBefore = box.componentCount;
  index.WalkNear(
      [&] { return shape.BoundRect(); },
      [&](zqGraphicElem& other) {
        if (other.id <= box.id || other.grType != zqGrTextBox || !box.cso->SameColor(*other.cso, true, true))
          return true;
        const zqComplex& otherShape = *other.GetLocationPtr();
        if ((otherShape & shape) || otherShape.Adjacent(shape, false)) MergeGrElems(page, other, box);
        return page.status == zqStatusOK;
      });
  if (box.componentCount == countBefore) return false;
  index.Grown(box);
  GraphicsToTextRelation(page, &box);
  return true;
}

/// Answers whether the page has a text box at all.
bool CombineAdjacentBlocks(zqRegionPage& page, zqElemIndex& index) {
  bool seen = false;
  zqCancelPoll poll(page);
  for (bool again = true; std::exchange(again, false);) {
    for (zqGraphicElem& box : Principals(page)) {
      if (poll.Cancelled() || page.status != zqStatusOK) return seen;
      if (box.grType != zqGrTextBox) continue;
      seen = true;
      if (JoinNeighbors(page, index, box)) again = true;
    }
  }
  return seen;
}

/// What lies under a text box and on it.
struct BlockProperties {
  bool lowest = false;
  bool unobstructed = true;  ///< no other graphic overlaps it
  bool obstructed = false;   ///< others cover a good part of it
  const zqTxtLn* firstLine = nullptr;
  bool textInOverlap = false;           ///< that line lies in the covered part
  zqRect whiteText;                     ///< round the light lines on it
  std::vector<zqGraphicElem*> borders;  ///< and the boxes on it that one writes in
};

void FindTextOnBlock(const zqRegionPage& page, zqGraphicElem& box, BlockProperties& found) {
  constexpr int32_t kReachesIn = 10;  // percent of its height
  const zqComplex& shape = *box.GetLocationPtr();
  for (int32_t i : LinesNear(page, box.rect)) {
    const zqTxtLn& line = page.lines[static_cast<size_t>(i)];
    const zqRect& place = line.cso->m_visRect;
    if (!line.IsFree() || !line.IsTxtLine() || !line.SignificantOverlap(shape.BoundRect(), kReachesIn) ||
        line.cso->SerialNumberCompare(*box.cso) < 0 || !RectsOverlap(place, box.rect) || !(shape & place))
      continue;
    if (found.firstLine == nullptr) found.firstLine = &line;
    if (line.cso->IsWhite(kWhiteText, false)) found.whiteText.Enclose(place);
  }
}

/// By how much a border may lie further in or out than its box.
int32_t PenOf(const zqRegionPage& page) { return page.minLineSize / 4; }

/// A border, or the rule above or below a heading.
bool RunsAlongEdge(const zqRegionPage& page, zqGraphicElem& line, const zqRect& box) {
  const int32_t pen = PenOf(page);
  const zqRect inside = Inflated(box, -pen);
  if (*line.GetLocationPtr() & inside) return false;
  const bool horizontal = line.rect.Width() > line.rect.Height();
  return Inflated(box, pen).Contains(line.rect, 100) ||
         (ShorterSide(line.rect) <= 2 * pen &&
          !segm::Overlap(ExtentAcross(line.rect, horizontal), ExtentAcross(inside, horizontal)));
}

/// The axis of a chart runs along its bars as a border does, but goes on from one to the next. So do the
/// rules of a table along a shaded cell, which lies between two of them.
bool IsAxisOf(const zqRegionPage& page, const zqElemIndex& index, zqGraphicElem& line,
              const zqGraphicElem& bar) {
  const zqRect around = Inflated(bar.rect, PenOf(page));
  if (HasText(bar) || around.Contains(line.rect, 100)) return false;
  const bool horizontal = line.rect.Width() > line.rect.Height();
  const auto isAbove = [&](const zqRect& rule) {
    return segm::Middle(ExtentAcross(rule, horizontal)) < segm::Middle(ExtentAcross(bar.rect, horizontal));
  };
  return std::ranges::none_of(index.Near(around), [&](zqGraphicElem* other) {
    return other->IsLine() && (other->rect.Width() > other->rect.Height()) == horizontal &&
           isAbove(other->rect) != isAbove(line.rect) && RunsAlongEdge(page, *other, bar.rect);
  });
}

/// A white box on a tinted block, as forms have them to write in, or what draws its border and divides it.
bool IsBoxToWriteIn(const zqRegionPage& page, const zqElemIndex& index, zqGraphicElem& element,
                    const zqRect& block) {
  constexpr int32_t kSamePlace = 90;  // percent
  if (!block.Contains(element.rect, 100) || element.cso->IsOfType(zqAnyPicture) ||
      element.cso->GetOutline(zqPathVisible)->GetFlatness() != 0)
    return false;
  const auto isWhite = [](const zqGraphicElem& e) {
    return e.filled && e.cso->IsWhite(zqWhiteBoxGray, false);
  };
  if (element.filled) return isWhite(element);
  return index.AnyNear(element.rect, [&](const zqGraphicElem& box) {
    return isWhite(box) && Inflated(box.rect, PenOf(page)).Contains(element.rect, 100) &&
           (element.cso->IsOfType(zqAnyRule) || element.rect.Contains(box.rect, kSamePlace));
  });
}

void FindGraphicsOnBlock(const zqRegionPage& page, const zqElemIndex& index, zqGraphicElem& box,
                         BlockProperties& found) {
  constexpr int32_t kReachesIn = 10;  // percent of its height
  const zqComplex& shape = *box.GetLocationPtr();
  zqComplex covered;  // only until it is enough
  zqRect coveredBounds;
  bool lineCovered = false;
  int32_t count = 0;
  for (zqGraphicElem* other : index.Near(box.rect)) {
    if (other == &box || other->ground || other->grType == zqGrBox || !RectsOverlap(other->rect, box.rect))
      continue;
    const zqComplex& otherShape = *other->GetLocationPtr();
    if (!(otherShape & shape)) continue;
    // Another box beside it, or the frame that a title stands in, only touches it.
    if ((other->grType == zqGrTextBox || (HasText(box) && other->rect.Contains(box.rect, 100))) &&
        !(otherShape & Inflated(box.rect, -PenOf(page))))
      continue;
    if (RunsAlongEdge(page, *other, box.rect) && !IsAxisOf(page, index, *other, box)) {
      if (!other->IsLine()) found.borders.push_back(other);
      continue;
    }
    if (HasText(box) && IsBoxToWriteIn(page, index, *other, box.rect)) {
      found.borders.push_back(other);
      continue;
    }
    found.unobstructed = false;
    zqComplex common = otherShape.Inside(shape.BoundRect());
    common &= shape;
    if (!found.obstructed) {
      covered += common;
      found.obstructed = static_cast<int64_t>(covered.Area()) > box.area * kObstructedPercent / 100 ||
                         covered.Area() >= otherShape.Area() / 4 || ++count > 2;
    }
    if (found.firstLine == nullptr && found.obstructed) return;
    coveredBounds.Enclose(common.BoundRect());
    if (found.firstLine != nullptr && (common & found.firstLine->cso->m_visRect)) lineCovered = true;
  }
  found.textInOverlap =
      found.obstructed && lineCovered && found.firstLine->SignificantOverlap(coveredBounds, kReachesIn);
}

BlockProperties BkgrBlockProperties(const zqRegionPage& page, const zqElemIndex& index, zqGraphicElem& box) {
  BlockProperties found;
  if (ShorterSide(box.GetLocationPtr()->BoundRect()) < page.minLineSize) return found;
  const bool white = box.cso->IsWhite(zqWhiteBoxGray, false);
  found.lowest = LowestLayer(page, index, box);
  if (found.lowest && white) return found;
  if (!white && HasText(box)) FindTextOnBlock(page, box, found);
  FindGraphicsOnBlock(page, index, box, found);
  return found;
}

void MakeBackgroundBlock(zqRegionPage& page, zqGraphicElem& box, const zqRect& whiteText) {
  box.grType = zqGrBackground;
  zqRect visible = box.rect;
  if (box.location.IsEmpty() || !page.pageRect.Contains(visible, 100)) {
    visible.ClipTo(page.pageRect);
    box.location.Set(visible);
  }
  box.SetOutlineRect(visible);
  if (box.location.BoundRect().Contains(whiteText, 100) || !Succeeded(page, box.location += whiteText))
    return;
  box.SetOutlineRect(box.rect);
  GraphicsToTextRelation(page, &box);
}

/// A large tint or a band along an edge of the page.
bool FramesPage(const zqRegionPage& page, zqGraphicElem& box) {
  const zqComplex& shape = *box.GetLocationPtr();
  const zqRect &bounds = shape.IsEmpty() ? box.rect : shape.BoundRect(), &sheet = page.pageRect;
  const uint64_t area = shape.IsEmpty() ? bounds.Area() : shape.Area();
  const bool atTopOrBottom = bounds.top <= sheet.top + 1 || bounds.bottom >= sheet.bottom - 1;
  const bool atSide = bounds.left <= sheet.left + 1 || bounds.right >= sheet.right - 1;
  return (area > sheet.Area() / 16 && (atTopOrBottom || atSide)) ||
         (bounds.Width() > 3 * (sheet.Width() / 4) && atTopOrBottom) ||
         (bounds.Height() > 3 * (sheet.Height() / 4) && atSide);
}

/// Sets what stands on a panel, or is light on a bar such as that of a running head, apart from the text
/// round it like the text in a frame.
void SetTextApart(zqRegionPage& page, const zqGraphicElem& box) {
  constexpr int32_t kHalfInside = 50;  // percent of a line
  if (box.rect.Contains(page.textRect, 100)) return;
  zqTxtLnSelector selector;
  selector.rectToCheck = box.rect;
  selector.checkMode = kHalfInside;
  zqRegCandidate* framed = nullptr;
  if (!Succeeded(page, MakeRegAndPutInList(page, page.framedList.get(), selector, &framed, false)) ||
      framed == nullptr)
    return;
  framed->origin = zqRegFramed;
  Succeeded(page, framed->complex.Set(box.rect));
}

/// Whole lines and nothing else stand on it, as on the bar of a heading.
bool HoldsOnlyText(const zqGraphicElem& box, const BlockProperties& found) {
  return found.unobstructed && box.crossedLineCount > 0 && box.partlyCoveredLineCount == 0;
}

void ClassifyTextBox(zqRegionPage& page, const zqElemIndex& index, zqGraphicElem& box) {
  if (box.componentCount > 1) GraphicsToTextRelation(page, &box);
  const BlockProperties found = BkgrBlockProperties(page, index, box);
  if (found.lowest && box.cso->IsWhite(zqWhiteBoxGray, false)) {
    box.grType = zqGrArtifact;
  } else if (const bool isRow = HasText(box) && ColumnsGoOnBeside(page, box.rect);
             isRow || HoldsOnlyText(box, found)) {
    box.ground = true;
    for (zqGraphicElem* border : found.borders) border->grType = zqGrArtifact;
    if ((found.whiteText.IsValid() || box.crossedLineCount > 1) && !isRow) SetTextApart(page, box);
  } else if (found.whiteText.IsValid() && RectsOverlap(box.rect, page.pageRect)) {
    MakeBackgroundBlock(page, box, found.whiteText);
  } else if (found.unobstructed) {
    if (box.crossedLineCount <= 0) box.grType = zqGrArtifact;
  } else {
    const bool decoration = (FramesPage(page, box) && !found.obstructed) ||
                            (found.lowest && found.textInOverlap && !page.textRect.Contains(box.rect, 100));
    box.grType = decoration ? zqGrArtifact : zqGrFigure;
  }
}

}  // namespace

bool StandsOutFromGround(const zqCSO& shape) {
  if (!shape.IsWhite(zqWhiteBoxGray, false)) return true;
  const zqCSO* ground = nullptr;
  for (const zqCSO* below : zqPartners(shape, zqLowerPartners)) {
    if (below->IsOfType(zqAnyDrawing) && (ground == nullptr || ground->SerialNumberCompare(*below) < 0))
      ground = below;
  }
  return ground != nullptr && !ground->IsWhite(zqWhiteBoxGray, false);
}

int16_t ProcessGrBlocks(zqRegionPage& page) {
  constexpr int32_t kWholePage = 99;  // percent
  if (RemoveUnderlyingWhiteBlocks(page) != zqStatusOK) return page.status;
  zqElemIndex index(page);
  if (!CombineAdjacentBlocks(page, index)) return page.status;
  for (zqGraphicElem& element : Principals(page)) {
    if (element.grType != zqGrOther || !element.rect.Contains(page.pageRect, kWholePage)) continue;
    element.grType = zqGrArtifact;
    element.ground = true;  // lies on no block
  }
  zqCancelPoll poll(page);
  for (zqGraphicElem& element : Principals(page)) {
    if (poll.Cancelled() || page.status != zqStatusOK) break;
    if (!element.ground && element.grType == zqGrTextBox) ClassifyTextBox(page, index, element);
  }
  return page.status;
}

int16_t AddFramesToGrBlocks(zqRegionPage& page, int32_t& count) {
  constexpr int32_t kTight = 95;  // percent
  count = 0;
  for (zqGraphicElem& box : Principals(page)) {
    if (box.grType != zqGrTextBox || box.GetLocationPtr()->GetNumberOfEntries() != 1) continue;
    const int32_t countBefore = count;
    for (zqGraphicElem& border : Principals(page)) {
      if (border.grType != zqGrOther || border.csoType != zqTypeRect || border.componentCount != 1 ||
          !border.stroked || border.filled || border.enclosedLineCount <= 0 ||
          !border.rect.Contains(box.rect, 100) || !box.rect.Contains(border.rect, kTight))
        continue;
      if (MergeGrElems(page, border, box) != zqStatusOK) return page.status;
      ++count;
    }
    if (count > countBefore) GraphicsToTextRelation(page, &box);
  }
  return page.status;
}
