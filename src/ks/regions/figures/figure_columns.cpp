/*
 * Relates graphic elements to the separators and columns of the page. Rectangles are split by
 * zqAxes into an extent across the columns and one along the flow, so the same tests serve upright
 * and sideways pages. One path counts the separators a figure straddles and marks it as spanning;
 * the other fits an element into a column, finds the separators around it and takes over the
 * column number of the nearest region between them. Both write their findings into the elements,
 * where later steps read them. The remaining functions are plain queries that leave the page
 * unchanged.
 */
#include "ks/regions/figures/figure_columns.h"

#include <optional>

#include "foundation/polygon.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/candidates.h"
#include "ks/regions/columns/column_numbers.h"
#include "ks/regions/columns/page_columns.h"
#include "ks/regions/figures/figure_tools.h"
#include "ks/regions/results/hierarchy.h"

namespace {

/// Where the separators of the page run.
struct SeparatorBand {
  zqRect bounds;                        ///< of their middle lines
  zqSegm shared{INT32_MIN, INT32_MAX};  ///< the stretch over which all of them run
};

// The shared stretch starts as the whole integer range and is cut down by each separator: extents
// 0 to 800 and 100 to 900 leave 100 to 800. Each middle line is made one unit wide so that its
// rectangle has an area.
SeparatorBand BandOfSeparators(const zqRegionPage& page, const zqAxes& axes) {
  SeparatorBand band;
  for (const zqColSepar& separator : page.pageSeparators) {
    const zqRect rect = separator.Rect();
    const int32_t middle = segm::Middle(axes.Column(rect));
    band.bounds.Enclose(axes.Rect({middle, middle + 1}, axes.Flow(rect)));
    band.shared = segm::Common(band.shared, axes.Flow(rect));
  }
  return band;
}

/// How many separators a figure is in the way of; nothing for one that is small or lies elsewhere.
std::optional<int32_t> CountObstructed(const zqRegionPage& page, zqGraphicElem& figure,
                                       const SeparatorBand& band, const zqAxes& axes) {
  constexpr uint64_t kSmallestShareOfPage = 48;
  constexpr int32_t kMostRectsToFollow = 16;
  const bool polygon = zqOutline::allowPolygon && !figure.outline.GetPolygon().IsEmpty();
  const zqComplex& area = *figure.GetLocationPtr();
  const zqRect box = polygon ? figure.outline.GetPolygon().BoundRect() : area.BoundRect();
  // No value differs from zero here: for no value the caller leaves the figure untouched, while a
  // zero is stored in obstructedSeparators. On a page of area 4800, figures below 100 are passed
  // over.
  if (!RectsOverlap(band.bounds, box) || box.Area() < page.pageRect.Area() / kSmallestShareOfPage)
    return std::nullopt;

  const int32_t byBox = RectObstructsSeparators(page, box, page.pageSeparators);
  // A thin shape of few parts may run round a column, not across it.
  const bool simple = polygon || area.GetNumberOfEntries() == 1 ||
                      area.GetNumberOfEntries() > kMostRectsToFollow ||
                      segm::Covers(band.shared, axes.Flow(box)) || area.Area() > box.Area() / 2;
  // The box also decides when the figure lies wholly within the shared stretch or fills more than
  // half of its box.
  if (simple || byBox == 0) return byBox;
  // Each part must straddle a separator by itself, so an L-shaped frame with its arms beside the
  // gutter counts nothing. Two parts crossing the same separator count it twice, so the sum may
  // exceed the number of separators.
  int32_t byParts = 0;
  for (const zqRect& part : area) byParts += RectObstructsSeparators(page, part, page.pageSeparators);
  return byParts;
}

/// How far an element reaches into the columns before and after its own.
struct Overhang {
  int32_t before = 0;
  int32_t after = 0;
};

/// The first column whose room between its neighbours the extent fills, reaching just a little into them.
std::optional<Overhang> FitIntoColumn(const std::vector<zqSegm>& columns, const zqSegm& extent) {
  // With columns 0 to 100, 120 to 220 and 240 to 340, an extent of 90 to 250 fails at the first
  // column, as it reaches 130 into the second. At the second it reaches 10 into each neighbour,
  // which is slight, and the answer is 10 and 10.
  for (size_t i = 0; i < columns.size(); ++i) {
    const bool first = i == 0, last = i + 1 == columns.size();
    const int64_t widthBefore = first ? 0 : segm::Length(columns[i - 1]);
    const int64_t widthAfter = last ? 0 : segm::Length(columns[i + 1]);
    const Overhang reach{segm::Length({extent.start, first ? columns[i].start : columns[i - 1].end}),
                         segm::Length({last ? columns[i].end : columns[i + 1].start, extent.end})};
    // Slight means less than a quarter of the neighbour's width: for a width of 100, 24 passes and
    // 25 does not. Where there is no neighbour the value stays 0, so what sticks out of the
    // outermost columns is not reported.
    const Overhang slight{widthBefore > 0 && reach.before < widthBefore / 4 ? reach.before : 0,
                          widthAfter > 0 && reach.after < widthAfter / 4 ? reach.after : 0};
    if (reach.before == 0 && reach.after == 0) return Overhang{};
    if (slight.after > 0 && (slight.before > 0 || widthBefore == 0)) return slight;
    if (slight.before > 0 && widthAfter == 0) return slight;
    const auto [less, more] = std::minmax(slight.before, slight.after);
    const bool lopsided = 2 * int64_t{less} < more;
    if (reach.before > 0 && reach.after > 0 && widthBefore > 0 && widthAfter > 0 && lopsided &&
        slight.before < 3 * widthBefore / 8 && slight.after < 3 * widthAfter / 8)
      return reach;
  }
  return std::nullopt;
}

struct Neighbour {
  const zqRegCandidate* region = nullptr;
  int32_t distance = INT32_MAX;

  static constexpr int64_t kCloseInTypeSizes = 4;
  // Must be asked only when region is set, as it is dereferenced. Type 12 high allows a distance
  // of up to 48.
  bool IsClose() const { return distance <= kCloseInTypeSizes * region->maxFontHeight; }
};

/// Whether a narrow element stands in the margin beside the text, and so in no column.
bool StandsInSideMargin(const zqRegionPage& page, const zqAxes& axes, const zqRect& rect,
                        const zqRegCandidate& neighbour) {
  // With a margin of 60 and a neighbour 400 wide, the element must be narrower than 60, and also
  // than 80, a fifth of the neighbour. If the text runs from 100 to 700, it must end before 160 or
  // start after 640. A margin below 1 switches the test off.
  const int64_t margin = page.headerFooterMargin, width = axes.ColumnSize(rect);
  if (margin < 1 || width >= margin || width >= axes.ColumnSize(neighbour.complex.BoundRect()) / 5)
    return false;
  const zqSegm text = axes.Column(page.textRect), extent = axes.Column(rect);
  return extent.end < text.start + margin || extent.start > text.end - margin;
}

/// The region above or below the element, between the same separators, whose column it shares; or null.
const zqRegCandidate* FindColumnNeighbour(const zqRegionPage& page, const zqAxes& axes,
                                          const zqGraphicElem& element, const zqLimitingSeparators& limits) {
  const zqSegm height = axes.Flow(element.rect);
  Neighbour above, below;
  for (const zqRegCandidate& region : zqEnabledCandidates(page.regionList.get())) {
    const zqRect bounds = region.complex.BoundRect();
    if (region.columnNumb < 0 || !segm::Overlap(axes.Column(bounds), axes.Column(element.rect)) ||
        FindLimitingSeparators(page, bounds, 0, 0) != limits)
      continue;
    const zqSegm other = axes.Flow(bounds);
    // A region that starts before the element counts as above even if it also ends after it. One
    // that lies within the element's own height is on neither side and is ignored.
    Neighbour* side = other.start < height.start ? &above : height.end < other.end ? &below : nullptr;
    if (side != nullptr && height.DistFrom(other) < side->distance) *side = {&region, height.DistFrom(other)};
  }

  // At equal distance the region above wins. A missing side keeps the largest distance and so
  // loses to a found one.
  const zqRegCandidate* chosen = above.distance <= below.distance ? above.region : below.region;
  // An element at the header or footer side looks only towards the one region its side calls for;
  // if that is too far away it gets none, even when the opposite side has one.
  if (element.headerFooterSide < 0 && below.region != nullptr) {
    chosen = below.IsClose() ? below.region : nullptr;
  } else if (element.headerFooterSide > 0 && above.region != nullptr) {
    chosen = above.IsClose() ? above.region : nullptr;
  }
  const bool onlyOne = above.region == nullptr || below.region == nullptr;
  return chosen != nullptr && onlyOne && StandsInSideMargin(page, axes, element.rect, *chosen) ? nullptr
                                                                                               : chosen;
}

}  // namespace

int32_t FindFiguresAcrossColumns(zqRegionPage& page, const zqList* candidates, zqListElement** first) {
  // Cleared before the early returns, so the caller gets null whenever nothing is found.
  if (first != nullptr) *first = nullptr;
  // The candidates serve only as a precondition: without any the answer is 0, but their contents
  // are not looked at.
  if (page.pageSeparators.empty() || candidates == nullptr || candidates->GetCount() == 0) return 0;
  const zqAxes axes{!IsSideways(page.pageOrientation)};
  const SeparatorBand band = BandOfSeparators(page, axes);
  int32_t count = 0;
  for (zqListElement* e = zqGraphicElem::FirstPrincipal(page.graphicList.get()); e != nullptr;
       e = zqGraphicElem::NextPrincipal(e)) {
    zqGraphicElem& figure = *zqGraphicElem::Of(e);
    if (!figure.IsGrFigure()) continue;
    const std::optional<int32_t> obstructed = CountObstructed(page, figure, band, axes);
    if (!obstructed) continue;
    figure.obstructedSeparators = *obstructed;
    if (*obstructed == 0) continue;
    // The mark is only ever set here; a figure that no longer obstructs anything keeps an earlier
    // one.
    figure.spansColumns = true;
    if (count++ == 0 && first != nullptr) *first = e;
  }
  return count;
}

void AttachFiguresToColumns(zqRegionPage& page, int32_t typeMask, int32_t& count) {
  count = 0;
  const zqAxes axes{AreLinesHorizontal(page.pageOrientation, page.pageWritingMode)};
  std::vector<zqSegm> columns;
  zqRect all;
  // FitIntoColumn takes adjacent entries as neighbours, so the columns must come in their order
  // across the page.
  for (const zqColContent& column : EvalColumnsContents(page)) {
    columns.push_back(axes.Column(column.bounds));
    all.Enclose(column.bounds);
  }

  for (zqGraphicElem& element : Principals(page)) {
    if (!element.ContainsSubType(typeMask) || element.hierLevel != 0 || element.columnNumber >= 0) continue;
    // FindColumnNeighbour reads this side, so it has to be set first. It is stored even if the
    // element ends up without a column.
    element.headerFooterSide = InsideHeaderFooterMargin(page, element.rect);
    // A block with text may be the heading just above a column.
    const bool blockNearby =
        element.grType == zqGrBackground &&
        axes.Flow(element.rect).DistFrom(axes.Flow(all)) <= 2 * int64_t{axes.FlowSize(element.rect)};
    // An element outside all columns goes on only as a background block: one 30 high may stand up
    // to 60 away from them.
    if (!RectsOverlap(element.rect, all) && !blockNearby) continue;
    const std::optional<Overhang> overhang = FitIntoColumn(columns, axes.Column(element.rect));
    if (!overhang) continue;
    const zqLimitingSeparators limits =
        FindLimitingSeparators(page, element.rect, overhang->before, overhang->after);
    // With four complete separators, limits 0 and 3 mean the whole width and so no single column,
    // while 1 and 2 enclose one. With only two separators nothing is ever attached.
    const bool spansAll = limits.first == 0 && limits.last == std::ssize(page.completeSeparators) - 1;
    if (limits.first >= limits.last || spansAll) continue;
    if (const zqRegCandidate* neighbour = FindColumnNeighbour(page, axes, element, limits)) {
      element.columnNumber = neighbour->columnNumb;
      ++count;
    }
  }
}

bool IsColumnSizeFigure(const zqRegionPage& page, const zqGraphicElem& element, zqRect& columnRect) {
  constexpr int32_t kInside = 95;  // percent
  constexpr int32_t kFewestComponents = 16;
  if (page.docColumnCount < 2 || !element.IsGrFigure() || element.componentCount < kFewestComponents)
    return false;
  // docColumnCount may exceed the number of stored rectangles, so the smaller of the two bounds
  // the span.
  const auto columns = std::span(page.docColumns)
                           .first(std::min(page.docColumns.size(), static_cast<size_t>(page.docColumnCount)));
  const auto column =
      std::ranges::find_if(columns, [&](const zqRect& rect) { return rect.Contains(element.rect, kInside); });
  // From here on columnRect is written even if the answer is false: empty without a column, or the
  // whole column if the element is too narrow. In a column 400 wide it must measure at least 300.
  columnRect = column != columns.end() ? *column : zqRect();
  const zqAxes axes = AxesOf(page.pageOrientation);
  if (column == columns.end() ||
      4 * int64_t{axes.ColumnSize(element.rect)} < 3 * int64_t{axes.ColumnSize(*column)})
    return false;
  columnRect = axes.Rect(axes.Column(*column), axes.Flow(element.rect));
  // Containment is asked for only to 95 percent, so the element may stick out a little; enclosing
  // it keeps the result from cutting it off.
  columnRect.Enclose(element.rect);
  return true;
}

bool RunsGutterThrough(const zqRegionPage& page, const zqRect& room) {
  constexpr int32_t kMiddlePart = 50;  // percent
  constexpr int32_t kLikely = 50;      // confidence
  const zqAxes axes = AxesOf(page.pageOrientation);
  return std::ranges::any_of(page.pageSeparators, [&](const zqColSepar& gutter) {
    zqSegm middle = gutter.position;
    // Only the middle part of the gutter counts, so a room that merely touches its edge does not
    // match. The gutter must also run along a quarter of the room: 50 for one 200 high.
    middle.Shrink(kMiddlePart);
    return gutter.baseConfidence >= kLikely && segm::Overlap(axes.Column(room), middle) &&
           gutter.extent.OverlapSize(axes.Flow(room)) >= axes.FlowSize(room) / 4;
  });
}

int32_t RectObstructsSeparators(const zqRegionPage& page, const zqRect& rect,
                                std::span<const zqColSepar> separators) {
  if (separators.empty() || page.pageSeparators.empty()) return 0;
  // The direction is taken from the first separator, so all those passed in must run the same way.
  const zqAxes axes{separators.front().vertical};
  return static_cast<int32_t>(std::ranges::count_if(separators, [&](const zqColSepar& separator) {
    // The rectangle must reach past the separator on both sides by an allowance taken from the
    // average line, and lie within its length: a rectangle from 50 to 400 along the flow does not
    // count for a separator from 100 to 900.
    return segm::Covers(axes.Column(rect), Widened(separator.position, page.avgLineSize)) &&
           segm::Covers(separator.extent, axes.Flow(rect));
  }));
}
