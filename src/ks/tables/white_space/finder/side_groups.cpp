#include "ks/tables/white_space/finder/steps.h"

#include "ks/common/object_kinds.h"
#include "ks/tables/white_space/cell_text.h"
#include "ks/tables/white_space/finder/contents_page.h"
#include "ks/tables/white_space/layout_match.h"
#include "ks/tables/white_space/memory.h"
#include "ks/tables/white_space/regions.h"
#include "ks/tables/white_space/segments.h"

namespace wst {
namespace {

constexpr int32_t kNear = 100;  // units; edges closer than this belong together

/// Whether the region stands to the right of the group, at about its height.
bool IsSideBySide(const zqRect& group, zqCSO& region) {
  constexpr int32_t kSlack = 10;        // units
  constexpr int32_t kSameHeight = 200;  // units
  const zqRect own = PlaceOf(region);
  if (own.left <= group.right) return false;
  const int32_t atTop = Apart(group.top, own.top), atBottom = Apart(group.bottom, own.bottom);
  if (atTop < kSameHeight || atBottom < kSameHeight) return true;

  const int32_t taller = std::max(group.Height(), own.Height());
  if (atTop != kSameHeight || atBottom != kSameHeight) {
    // Long columns may differ more, if they are too unlike in width to be those of the page.
    if (std::max(atTop, atBottom) > taller / 10 + kSlack || !region.Prev()) return false;
    const zqRect before = PlaceOf(*region.Prev());
    if (!Overlap(before, group) ||
        Apart(before.Width(), own.Width()) < 4 * std::min(before.Width(), own.Width()))
      return false;
  }
  return Apart(own.Height(), group.Height()) <= taller / 4;
}

bool AnyGraphicBetween(zqWSTPage& page, const zqRect& left, const zqRect& right) {
  constexpr uint32_t kPictures = zqAnyDrawing & ~(zqAnyRule | zqTypeRect);
  const zqRect between(std::min(left.top, right.top), std::max(left.bottom, right.bottom), left.right,
                       right.left);
  return !page.objects.Overlapping(between, kPictures).empty();
}

/// The column of the group with which a region to its right is compared.
zqCSO* LeftNeighbour(zqWSTPage& page, const zqRect& group, zqCSO& region) {
  constexpr int32_t kOtherTop = 10, kOtherBottom = 20;  // units
  zqCSO* before = region.Prev();
  if (!before || Overlap(PlaceOf(*before), group)) return before;
  const zqRect own = PlaceOf(region);
  if (Apart(group.top, own.top) >= kOtherTop || Apart(group.bottom, own.bottom) >= kOtherBottom)
    return nullptr;
  if (page.rules.AcrossOthogonal(group.right, own.left, false))
    while (before && !Overlap(PlaceOf(*before), group)) before = before->Prev();
  return before;
}

/// Whether the next region goes on with the same column, below a rule.
bool GoesOnBelowRule(zqWSTPage& page, zqCSO& region) {
  constexpr int32_t kSameLeft = 150;  // units
  if (!region.Next()) return false;
  const zqRect own = PlaceOf(region), next = PlaceOf(*region.Next());
  return next.top > own.bottom && Apart(next.left, own.left) < kSameLeft &&
         Apart(next.right, own.right) < kNear && page.rules.RuleRowGap({own.bottom, next.top});
}

/// Whether the gaps between the region's rows are also those of its neighbour.
bool CheckTLineAlignment(zqWSTPage& page, const zqRect& group, zqCSO& region) {
  constexpr int32_t kSlack = 5;  // units
  constexpr int32_t kEnoughGaps = 6;
  zqCSO* neighbour = LeftNeighbour(page, group, region);
  if (!neighbour) return false;
  const OneDSet left = GetSegsInRegion(*neighbour).y, right = GetSegsInRegion(region).y,
                both = United(left, right);
  const bool rowForRow = left.Count() == both.Count() && right.Count() == both.Count();
  const int32_t minGap = rowForRow ? 2 : std::min(left.MinGapSize(), right.MinGapSize()) - kSlack;
  const int32_t common = WideGaps(both, minGap), inLeft = WideGaps(left, minGap),
                inRight = WideGaps(right, minGap);
  if (common == 0 || inLeft == 0 || inRight == 0) return false;
  if (inLeft <= common && inRight <= common) return both.MinGapSize() + 2 >= minGap;
  // The lines of a scan stand askew, so that some gaps are lost.
  return page.scanletDoc && common >= kEnoughGaps && 2 * PlaceOf(region).Width() < page.pageRect.Width() &&
         !GoesOnBelowRule(page, region);
}

/// Whether the text has the grid of a table by itself.
bool CanBeTableRegions(std::span<zqCSO* const> regions) {
  constexpr int32_t kColumnGap = 30, kLeastRowGap = 10, kMostRowGap = 90;  // units
  const auto [x, y] = GetSegsInRegions(regions);
  return x.Count() >= 4 && x.MinGapSize() > kColumnGap && y.Count() >= 3 && y.MinGapSize() > kLeastRowGap &&
         y.MaxGapSize() < kMostRowGap;
}

/// Whether a region is a single row with nothing beside it, as a title on a bar across the page.
bool IsRowAlone(zqWSTPage& page, zqCSO& region) {
  const zqRect own = PlaceOf(region);
  return GetSegsInRegion(region).y.Count() == 1 &&
         page.objects.Overlapping({own.top, own.bottom, own.right + 1, page.pageRect.right}, zqTypeRegion)
             .empty();
}

/// The first column of a body under its ruled head, or the rest of a table that was cut in two.
bool JoinsFromBelow(zqWSTPage& page, const zqWSTRegion& group, zqCSO& region, bool afterLinedHead) {
  constexpr int32_t kNextRow = 30;  // units
  const zqRect &above = group.rect, &content = page.pageRect, own = PlaceOf(region);
  const int32_t gap = own.top - above.bottom;
  if (gap <= 0 || gap >= kNear) return false;
  if (Apart(own.left, above.left) < kNear && 2 * own.Width() < content.Width() &&
      3 * own.Width() < 2 * above.Width() && page.rules.AcrossOthogonal(above.bottom, own.top, true)) {
    const bool footnote =
        region.NumKids() == 1 && afterLinedHead && own.top > content.top + 2 * content.Height() / 3;
    return !footnote && !IsRowAlone(page, region);
  }
  return gap < kNextRow && group.objects.size() == 1 && CanBeTableRegions(page.objects.Find(group.objects));
}

bool Joins(zqWSTPage& page, const zqWSTRegion& group, zqCSO& region, bool afterLinedHead) {
  const zqRect own = PlaceOf(region);
  if (IsSideBySide(group.rect, region) && !AnyGraphicBetween(page, group.rect, own) &&
      CheckTLineAlignment(page, group.rect, region))
    return true;
  if (Overlap(group.rect, own) && own.right - group.rect.right < kNear && own.left > group.rect.left)
    return group.objects.size() >= 2;
  return JoinsFromBelow(page, group, region, afterLinedHead);
}

void CollectRegions(zqWSTPage& page, zqCSO& region, bool afterLinedHead) {
  for (zqWSTRegion& group : page.regionMatrix)
    if (Joins(page, group, region, afterLinedHead)) return group.Add(region);
  page.regionMatrix.emplace_back().Add(region);
}

bool OverlappedWithOtherRegions(const zqWSTPage& page, const zqRect& rect) {
  return std::ranges::any_of(page.regionMatrix,
                             [&](const zqWSTRegion& group) { return Overlap(group.rect, rect); });
}

/// Whether the region is a row below another one in the same columns, as the last row of a table is, of which
/// each has its rule.
bool IsFurtherRow(zqCSO& region) {
  constexpr int32_t kSameEdge = 6;  // units
  if (!region.Prev() || !region.Prev()->IsOfType(zqTypeRegion)) return false;
  const int32_t gap = PlaceOf(region).top - PlaceOf(*region.Prev()).bottom;
  const OneDSet above = GetSegsInRegion(*region.Prev()).x, own = GetSegsInRegion(region).x;
  return gap > 0 && gap < kNear && own.Count() > 1 && own.Count() == above.Count() &&
         BeLeftCenterRight(own, above, kSameEdge);
}

/// A table with three rules: above and below its head, and at its foot. Makes a group of the head and of what
/// follows it down to the third rule, and answers the last of these; null when the region is no such head.
zqCSO* IsLinedHeadRegion(zqWSTPage& page, zqCSO& region) {
  const zqRect own = PlaceOf(region), sheet = PlaceOf(page.cso);
  if (3 * own.Height() > sheet.Height()) return nullptr;
  const auto head = FindAboveBelowHorzBeams(page.rules, region, IsSingleLineRegion(&region));
  if (!head || OverlappedWithOtherRegions(page, own) || IsFurtherRow(region)) return nullptr;

  std::optional<zqRect> foot;
  for (const zqBeam* beam : page.rules.Touching({head->below.bottom + 1, sheet.bottom}, true)) {
    const zqRect rule = PlaceOf(*beam);
    if (ReachesRightOfMiddle(rule, own, sheet) && (!foot || rule.bottom < foot->bottom)) foot = rule;
  }
  if (!foot || Apart(head->above.left, foot->left) > kNear || Apart(head->above.right, foot->right) > kNear)
    return nullptr;

  const zqRect between(head->above.top, foot->top, head->above.left, head->above.right);
  zqWSTRegion group{{own.top, foot->top, own.left, own.right}, {region}};
  for (zqCSO* next = region.Next(); next; next = next->Next()) {
    if (!Overlap(PlaceOf(*next), between)) continue;
    if (next->IsOfType(zqTypeTable)) return nullptr;  // the rule is its own, and the head a title far above
    group.Add(*next);
  }
  if (group.objects.size() < 3) return nullptr;
  page.regionMatrix.push_back(group);
  return group.objects.back().object;
}

bool MayBeColumn(zqWSTPage& page, zqCSO& region) {
  if (IntersectWSTable(page, region)) return false;
  if (region.HasDescendentsOfType(zqTypeFigure) && !BeIgnorableFigure(page, region)) return false;
  return !IsSingleLineRegion(&region) || FindAboveBelowHorzBeams(page.rules, region, true);
}

bool IsListRegion(const zqWSTPage& page, zqCSO& region, const zqLineMatrix& matrix) {
  uint32_t labels = 0;
  for (const zqWSTLine& row : matrix) labels += KindOf(FirstOf(row).text, true) == zqTextKind::kLabel;
  return labels > 2 && 5 * labels > region.NumKidsOfType(zqTypeTextLine) &&
         3 * PlaceOf(region).Width() > page.pageRect.Width();
}

}  // namespace

void side_by_side::MakeRegMatrix(zqWSTPage& page) {
  bool afterLinedHead = false;
  const zqCSO* takenUpTo = nullptr;
  for (zqCSO* region : page.objects.Blocks(zqTypeRegion)) {
    if (takenUpTo && region->Compare(*takenUpTo) <= 0) continue;
    takenUpTo = nullptr;
    page.regionXCoverage += PlaceOf(*region).XProj();
    if (!MayBeColumn(page, *region)) continue;

    const zqLineMatrix matrix = CollectTextLines(UprightLines(*region));
    if (!IsTableLike(region) && BeTocRegion(matrix)) {
      SetTocRegionInfo(page, *region);
    } else if (!IsListRegion(page, *region, matrix)) {
      takenUpTo = IsLinedHeadRegion(page, *region);
      if (!takenUpTo) CollectRegions(page, *region, afterLinedHead);
      afterLinedHead = takenUpTo != nullptr;
    }
  }
}

}  // namespace wst
