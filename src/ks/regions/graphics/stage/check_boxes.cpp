#include "ks/regions/graphics/stage/steps.h"

#include <algorithm>

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/graphics/elements.h"
#include "ks/regions/graphics/shapes.h"

namespace {

constexpr int32_t kMostStrokes = 6;
constexpr int64_t kFarthestFromText = 8;  ///< lines

bool HasHorizontalLines(const zqRegionPage& page) { return !IsSideways(page.pageOrientation); }

bool IsCheckboxCandidate(const zqRegionPage& page, const zqGraphicElem& box, const OneDSet& rows) {
  for (int32_t kind :
       {zqGrVertLine, zqGrHorzLine, zqGrBox, zqGrTextBox, zqGrImage, zqGrBackground, zqGrArtifact}) {
    if (box.grType == kind) return false;
  }
  if (box.IsAnnotFrame() || box.IsCheckbox() || box.IsHorzArrow() || box.IsVertArrow()) return false;

  // Of the size of a letter, and not far from square.
  const int64_t shorter = ShorterSide(box.rect), longer = LongerSide(box.rect);
  if (shorter < page.avgLineSize / 4 || shorter < page.minLineSize / 2 ||
      longer > int64_t{2} * page.avgLineSize || longer > int64_t{3} * page.maxLineSize / 2 ||
      longer > 3 * shorter || box.componentCount > kMostStrokes)
    return false;

  const bool horizontal = HasHorizontalLines(page);
  zqSegm row;
  if (!rows.GetParentSegm(horizontal ? box.rect.Center().y : box.rect.Center().x, &row)) return false;
  const int64_t height = LengthAcross(box.rect, horizontal);
  // A row of small letters alone is no lower than the others.
  if (height > int64_t{2} * std::max(segm::Length(row), page.avgLineSize) || height < segm::Length(row) / 2)
    return false;
  return box.cso->GetOutline(zqPathVisible)->Area() <= box.rect.Area() / 2;
}

/// On the nearest side on which there is text.
int32_t DistanceToText(const zqRegionPage& page, const zqRect& boxes, const zqRect& free) {
  const zqRect& text = page.textRect;
  const int32_t height = page.pageRect.Height(), width = page.pageRect.Width();
  return std::min({text.top < free.top ? boxes.top - free.top : height,
                   free.bottom < text.bottom ? free.bottom - boxes.bottom : height,
                   text.left < free.left ? boxes.left - free.left : width,
                   free.right < text.right ? free.right - boxes.right : width});
}

/// Check boxes stand together where no text crosses; a single row or column of them stands near its text.
bool StandTogether(const zqRegionPage& page, const std::vector<zqGraphicElem*>& boxes) {
  if (boxes.empty()) return false;
  zqRect all, free = boxes.front()->FreeSpace();
  OneDSet x, y;
  for (const zqGraphicElem* box : boxes) {
    free.Intersection(box->FreeSpace());
    all.Enclose(box->rect);
    x += box->rect.XProj();
    y += box->rect.YProj();
  }
  if (!free.IsValid() || !free.Contains(all, 100)) return false;
  if (x.Count() != 1 && y.Count() != 1) return true;
  const int32_t distance = DistanceToText(page, all, free);
  return distance <= kFarthestFromText * page.avgLineSize &&
         (boxes.size() == 1 || LongerSide(all) >= distance);
}

/// The boxes that stand below each other without text between them. Questions part a column of answers.
std::vector<std::vector<zqGraphicElem*>> StacksOf(std::vector<zqGraphicElem*> boxes, bool horizontal) {
  OneDSet places;
  for (const zqGraphicElem* box : boxes) places += ExtentAlong(box->rect, horizontal);
  std::ranges::stable_sort(
      boxes, {}, [&](const zqGraphicElem* box) { return ExtentAcross(box->rect, horizontal).start; });
  std::vector<std::vector<zqGraphicElem*>> stacks;
  for (const zqSegm& place : places) {
    const zqGraphicElem* last = nullptr;
    for (zqGraphicElem* box : boxes) {
      if (!segm::Overlap(place, ExtentAlong(box->rect, horizontal))) continue;
      if (last == nullptr || !last->FreeSpace().Contains(box->rect, 100)) stacks.emplace_back();
      stacks.back().push_back(box);
      last = box;
    }
  }
  return stacks;
}

void Mark(const std::vector<zqGraphicElem*>& boxes) {
  for (zqGraphicElem* box : boxes)
    box->grType = (box->grType == zqGrOther ? zqGrFigure : box->grType) | zqGrCheckBox;
}

}  // namespace

void DetectCheckboxes(zqRegionPage& page) {
  if (page.lineArea <= 3) return;
  const bool horizontal = HasHorizontalLines(page);
  OneDSet rows;
  for (const zqTxtLn& line : page.lines) {
    if (line.IsTxtLine() && line.orientation == page.pageOrientation)
      rows += ExtentAcross(line.CombinedFrame(), horizontal);
  }
  std::vector<zqGraphicElem*> boxes;
  for (zqGraphicElem& box : Principals(page)) {
    if (IsCheckboxCandidate(page, box, rows)) boxes.push_back(&box);
  }
  if (StandTogether(page, boxes)) return Mark(boxes);
  for (const auto& stack : StacksOf(boxes, horizontal))
    if (stack.size() > 1 && StandTogether(page, stack)) Mark(stack);
}
