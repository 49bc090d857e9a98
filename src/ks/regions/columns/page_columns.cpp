/*
 * Relates the regions of a page to its columns once separators are complete. Separators are
 * stretched into free space, each top-level region is placed between the two that limit it, and
 * regions without a column number take that of a suitable neighbour, or a new one when something
 * stands between. Placing regions relies on the separators being in order of position.
 */
#include "ks/regions/columns/page_columns.h"

#include <set>

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/candidates.h"
#include "ks/regions/region_candidate.h"

using namespace segm;

namespace {

zqAxes PageAxes(const zqRegionPage& page) {
  return {AreLinesHorizontal(page.pageOrientation, page.pageWritingMode)};
}

/// How far along the page an inner separator may be stretched.
zqSegm RoomFor(const zqRegionPage& page, const zqColSepar& separator) {
  // Starts with the whole page and shrinks it. Running heads and feet limit it wherever they
  // stand; other regions do so only if they overlap the gutter's band and lie wholly before or
  // after the separator.
  const zqAxes axes = PageAxes(page);
  zqSegm room = axes.Flow(page.pageRect);
  const zqRect band = axes.Rect(separator.position, room);
  for (const zqRegCandidate& region : zqCandidates(page.regionList.get())) {
    const zqRect& bounds = region.complex.BoundRect();
    if (!bounds.IsValid()) continue;
    const zqSegm extent = axes.Flow(bounds);
    const bool inTheWay = region.headerFooter == 0 && RectsOverlap(bounds, band);
    if (region.headerFooter < 0 || (inTheWay && extent.end <= separator.extent.start)) {
      room.start = std::max(room.start, extent.end);
    } else if (region.headerFooter > 0 || (inTheWay && extent.start >= separator.extent.end)) {
      room.end = std::min(room.end, extent.start);
    }
  }
  return room;
}

/// A region at the top of the hierarchy, and between which separators it stands.
struct Placed {
  zqRegCandidate* region;
  zqRect bounds;
  zqSegm extent;  ///< on the flow axis
  zqLimitingSeparators limits;
};

// A distance may be set without a region: then it is that of a page-wide rule, which a region must
// beat to be taken.
struct Neighbor {
  const Placed* placed = nullptr;
  int32_t distance = INT32_MAX;
};

/// The nearest region that has a column and stands between the same separators, with no page-wide rule before
/// it. A running head or foot must be close to it.
const Placed* NeighborToJoin(const zqRegionPage& page, const std::vector<Placed>& all, const Placed& own) {
  constexpr int64_t kCloseInTypeSizes = 4;
  Neighbor before, after;
  const OneDSet& rules = page.pagewideProjs;
  if (zqSegm gap; rules.Count() > 0) {
    // Below the last rule only the side before is limited, above the first only the side after,
    // and between two rules both are.
    if (own.extent.start > rules.End()) {
      before.distance = own.extent.start - rules.End();
    } else if (own.extent.end < rules.Start()) {
      after.distance = rules.Start() - own.extent.end;
    } else if (rules.GetParentGap(Middle(own.extent), &gap) && Covers(gap, own.extent)) {
      before.distance = own.extent.start - gap.start;
      after.distance = gap.end - own.extent.end;
    }
  }
  for (const Placed& other : all) {
    if (other.region->columnNumb < 0 || other.limits != own.limits ||
        other.region->commonOrientation != own.region->commonOrientation)
      continue;
    // A region that lies within the extent of this one is on neither side and is passed over.
    Neighbor* side = other.extent.start < own.extent.start ? &before
                     : other.extent.end > own.extent.end   ? &after
                                                           : nullptr;
    const int32_t distance = own.extent.DistFrom(other.extent);
    if (side != nullptr && distance < side->distance) *side = {&other, distance};
  }

  const auto whenClose = [](const Neighbor& n) {
    return n.distance <= kCloseInTypeSizes * n.placed->region->maxFontHeight ? n.placed : nullptr;
  };
  // A running head looks only to the text after it and a foot to the text before. If that is too
  // far off, the answer is null; the other side is not tried.
  if (own.region->headerFooter < 0 && after.placed != nullptr) return whenClose(after);
  if (own.region->headerFooter > 0 && before.placed != nullptr) return whenClose(before);
  // The nearer side wins, even if it is a rule. With a rule 50 before and a region 80 after, the
  // last line finds 80 greater than 50 and answers null.
  if (before.placed != nullptr && before.distance <= after.distance) return before.placed;
  return after.distance <= before.distance ? after.placed : nullptr;
}

/// Whether a region that is not of the neighbour's column stands between the two.
bool IsBlocked(const zqRegionPage& page, const std::vector<Placed>& all, const Placed& own,
               const Placed& neighbor) {
  constexpr int32_t kBetween = 60;  // percent
  const zqSegm gap = Between(own.extent, neighbor.extent);
  // In a gap of up to two average lines, nothing is looked for.
  if (Length(gap) <= int64_t{2} * page.avgLineSize) return false;
  const zqAxes axes = PageAxes(page);
  // As wide as both regions together, so that something beside the narrower one can block as well.
  const zqRect between = axes.Rect(axes.Column(Enclosing(own.bounds, neighbor.bounds)), gap);
  return std::ranges::any_of(all, [&](const Placed& other) {
    // This region is told apart by its address, so it must be an element of the list itself. The
    // neighbour drops out by its own number.
    return &other != &own && other.region->columnNumb != neighbor.region->columnNumb &&
           between.Contains(other.bounds, kBetween);
  });
}

}  // namespace

size_t CountAllColumns(const zqRegionPage& page) {
  // Regions that share a number count as one column.
  std::set<int32_t> numbers;
  for (const zqRegCandidate& region : zqEnabledCandidates(page.regionList.get()))
    if (page.nextColumnNumber > 0 && region.columnNumb >= 0) numbers.insert(region.columnNumb);
  return numbers.size();
}

void ExtendUsedSeparators(zqRegionPage& page) {
  // With mixed directions there is no single flow axis along which to stretch.
  if (page.orientationCount != 1 || page.writingModeCount != 1) return;
  const zqSegm whole = PageAxes(page).Flow(page.pageRect);
  for (zqColSepar& separator : page.completeSeparators) {
    const bool border = separator.borderSide != 0;
    const zqSegm room = border ? whole : RoomFor(page, separator);
    // Inner separators only grow. One from 500 to 2000 with room from 300 to 1900 ends up from 300
    // to 2000.
    if (border || room.start < separator.extent.start) separator.MoveStart(room.start);
    if (border || room.end > separator.extent.end) separator.MoveEnd(room.end);
  }
}

void AttachRegionsToColumns(zqRegionPage& page) {
  std::vector<Placed> all;
  for (zqRegCandidate& region : zqEnabledCandidates(page.regionList.get())) {
    const zqRect& bounds = region.complex.BoundRect();
    if (region.hierLevel == 0)
      all.push_back(
          {&region, bounds, PageAxes(page).Flow(bounds), FindLimitingSeparators(page, bounds, 0, 0)});
  }
  // A region between the two outermost separators spans all columns and gets no number.
  const zqLimitingSeparators wholePage{0, static_cast<int32_t>(page.completeSeparators.size()) - 1};
  for (const Placed& own : all) {
    if (own.region->columnNumb >= 0 || own.limits.first >= own.limits.last || own.limits == wholePage)
      continue;
    // Numbers are read through the region pointers, so a region numbered earlier in this loop can
    // pass its number on to the next.
    const Placed* neighbor = NeighborToJoin(page, all, own);
    if (neighbor == nullptr) continue;
    own.region->columnNumb =
        IsBlocked(page, all, own, *neighbor) ? page.nextColumnNumber++ : neighbor->region->columnNumb;
  }
}

zqLimitingSeparators FindLimitingSeparators(const zqRegionPage& page, const zqRect& rect, int32_t tolerance,
                                            int32_t extension) {
  zqLimitingSeparators limits;
  const std::vector<zqColSepar>& separators = page.completeSeparators;
  if (separators.size() <= 2) return limits;  // no more than the borders
  const zqAxes axes = PageAxes(page);
  const zqSegm width = axes.Column(rect);
  // Separators that reach only the outer eighth at either end do not limit the rectangle. For one
  // 800 long, 100 is left off at each end.
  const int32_t eighth = axes.FlowSize(rect) / 8;
  const zqSegm core(axes.Flow(rect).start + eighth, axes.Flow(rect).end - eighth);
  // Each separator before the rectangle overwrites the first limit, so the nearest remains; the
  // first one after it ends the search.
  for (size_t i = 0; i < separators.size() && limits.last < 0; ++i) {
    const zqColSepar& s = separators[i];
    if (!s.valid || s.vertical != axes.horizontal || !Meet(s.extent, core)) continue;
    const int64_t start = s.position.start, end = s.position.end, rim = (end - start) / 8;
    // For a rectangle from 110 to 480 and no tolerance, a gutter from 80 to 112 has a rim of 4. As
    // 84 is not above 110, it becomes the first limit. One from 470 to 502 fails this test, but
    // 498 reaches 480, so it is the last.
    if (tolerance > 0 ? start - tolerance <= width.start : start + rim <= width.start && end <= width.end) {
      limits.first = static_cast<int32_t>(i);
    } else if ((extension > 0 ? end + extension : end - rim) >= width.end) {
      limits.last = static_cast<int32_t>(i);
    }
  }
  return limits;
}
