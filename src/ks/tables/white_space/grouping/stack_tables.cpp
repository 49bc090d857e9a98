#include "ks/tables/white_space/grouping/steps.h"

#include "ks/tables/white_space/grouping/boundaries.h"
#include "ks/tables/white_space/grouping/inner_table.h"
#include "ks/tables/white_space/grouping/stacks.h"
#include "ks/tables/white_space/layout_match.h"
#include "ks/tables/white_space/regions.h"
#include "ks/tables/white_space/segments.h"
#include "ks/tables/white_space/tables_below.h"
#include "ks/tables/white_space/verdict.h"
#include "model/region.h"

namespace wst {
namespace {

using Regions = std::vector<zqCSO*>;

/// Takes in the region before the stack when it is a line or two of headings over its columns.
bool CheckPrevRegion(zqWSTPage& page, Regions& regions, zqRect& rect) {
  zqCSO* before = regions.front()->Prev();
  if (!before || !before->IsOfType(zqTypeRegion) || page.noTables.contains(before->m_serial)) return false;
  const zqSegs head = GetSegsInRegion(*before);
  if (head.y.Count() > 2) return false;
  const zqTextBlock text = MapHist(regions);
  const OneDSet columns = Covered(text.xHist);
  if (!Continues(page, PlaceOf(*before), rect, text.minLineHeight, false) ||
      WideGaps(head.x, text.minLineHeight) == 0 || WideGaps(columns, 2 * text.minLineHeight) == 0 ||
      (!BeSameVAlignment(head.x, columns) && !StandsOverEach(head.x, columns)))
    return false;
  rect.Enclose(PlaceOf(*before));
  regions.insert(regions.begin(), before);
  return true;
}

void SplitLongRegionMakeColumns(zqWSTPage& page, zqCSO& region, const OneDSet& columns) {
  std::vector<zqRect> places;
  for (const zqSegm& column : columns) places.push_back(RectOver(PlaceOf(region).YProj(), column));
  for (zqCSO* made : CutUp(page, region, places))
    page.source.SetConfidence(static_cast<zqRegion&>(*made), 100);
}

/// Ends the table before a footer, or before other text that its last region has swallowed.
bool TrimFoot(zqWSTPage& page, const Regions& regions, zqTableLayout& table) {
  constexpr int32_t kOutdent = 700, kBlockGap = 200;  // units
  zqCSO& last = *regions.back();
  const zqRect place = PlaceOf(last);
  const bool outdented =
      regions.size() > 1 && std::all_of(regions.begin(), regions.end() - 1, [&](zqCSO* other) {
        return PlaceOf(*other).left - place.left > kOutdent;
      });
  if (!outdented && !BeLastRegion(last, table.minLineHeight)) return false;
  const OneDSet blocks = BlocksOfRows(last, table.minLineHeight, kBlockGap);
  const int32_t end = blocks.GetFirstSegm().end + 1;
  if (blocks.Count() < 2 || !SplitOffText(page, last, end, false)) return false;
  table.rect.bottom = end;
  return true;
}

/// Begins it after the running head of the page.
bool TrimHead(zqWSTPage& page, zqCSO& first, zqTableLayout& table) {
  if (!BeFirstRegion(page, first, table.minLineHeight)) return false;
  const int32_t start = BlocksOfRows(first, table.minLineHeight, kPageBlockGap).GetLastSegm().start - 2;
  if (!SplitOffText(page, first, start, true)) return false;
  table.rect.top = start;
  return true;
}

/// Takes the headings of the columns from the end of a region that stands just above, behind a rule.
bool TakeHeadFromAbove(zqWSTPage& page, Regions& regions, zqTableLayout& table, bool footTrimmed) {
  constexpr int32_t kReach = 150, kColumnGap = 100, kTolerance = 50;  // units
  const int32_t top = table.rect.top;
  for (zqCSO* above :
       page.objects.Overlapping(RectOver({top - kReach, top}, table.rect.XProj()), zqTypeRegion)) {
    const zqRect place = PlaceOf(*above);
    if (place.bottom >= top || !page.rules.AcrossOthogonal(place.bottom, top, true)) continue;
    OneDSet blocks = GetSegsInRegion(*above).y;
    blocks.CloseSmallGaps(std::max(blocks.MinGapSize(), table.minLineHeight));
    if (blocks.Count() < 2 ||
        IsAnotherTableBelow(CollectTextLines(UprightLines(*above)), MapHist(regions).matrix))
      return false;

    const zqRect area = RectOver({blocks.GetLastSegm().start, top}, place.XProj());
    const auto [x, y] = GetSegsInBlock(*above, area);
    if (y.Count() >= 4 || !BeAlignedWithTextlines(x, table.columns, kColumnGap, true)) continue;
    // The columns still count the text that was trimmed off.
    if (!BeLeftCenterRight(x, table.columns, kTolerance) &&
        !(footTrimmed && BeLeftCenterRight(x, GetSegsInRegion(*regions.front()).x, kTolerance)))
      continue;
    zqRegion* head = SplitRegion(page, *above, area, area.top - 2, 0);
    if (!head) return false;
    regions.push_back(head);
    table.rect.Enclose(area);
    return true;
  }
  return false;
}

/// Takes rows from the end of a region that stands just above, or the totals from the beginning of one below,
/// with other text: each of their cells stands in a column of its own. Over two columns that may be chance.
bool TakeRowsBeside(zqWSTPage& page, Regions& regions, zqTableLayout& table, bool above) {
  constexpr int32_t kReach = 3;  // lines
  zqCSO* const beside = above ? regions.front()->Prev() : regions.back()->Next();
  if (!beside || !beside->IsOfType(zqTypeRegion) || table.columns.Count() < 3 ||
      (!above && table.rect.bottom < PlaceOf(*regions.back()).bottom))
    return false;
  const auto fits = [&](const zqWSTLine& row) {
    const OneDSet cells = GetLineSegs(row), together = United(table.columns, cells);
    return 2 * cells.Count() > together.Count() && together.Count() == table.columns.Count() &&
           std::ranges::all_of(together, [&](const zqSegm& column) {
             return std::ranges::count_if(cells, [&](const zqSegm& cell) { return Overlap(cell, column); }) <=
                    1;
           });
  };
  zqLineMatrix rows = CollectTextLines(UprightLines(*beside));
  if (above) std::ranges::reverse(rows);
  zqSegm taken = Extent(GetSegsInRegions(regions).y);
  const auto end = std::ranges::find_if_not(rows, [&](const zqWSTLine& row) {
    const zqSegm own = row.bounds.YProj();
    if (!fits(row) || Overlap(own, taken) || own.DistFrom(taken) > kReach * row.height) return false;
    taken.Enclose(own);
    return true;
  });
  if (end == rows.begin() || end == rows.end()) return false;
  zqRegion* const made = SplitOffText(page, *beside, above ? taken.start : taken.end + 1, !above);
  if (!made) return false;
  regions.insert(above ? regions.begin() : regions.end(), made);
  table.rect.Enclose(PlaceOf(*made));
  return true;
}

/// True when the table has another top now, and must be measured again.
bool SplitAndMergeTopBotRegionsToWSTable(zqWSTPage& page, Regions& regions, zqTableLayout& table) {
  const bool footTrimmed = TrimFoot(page, regions, table);
  const bool textTrimmed =
      TrimText(page, regions, table.minLineHeight, table.rect) || TakeRowsBeside(page, regions, table, false);
  return textTrimmed || TakeRowsBeside(page, regions, table, true) ||
         TrimHead(page, *regions.front(), table) || TakeHeadFromAbove(page, regions, table, footTrimmed);
}

/// A long, wide table in which each column is really two under one heading.
void SplitPairedColumns(const zqLineMatrix& matrix, zqTableLayout& table) {
  constexpr int32_t kLong = 30;  // rows
  constexpr int32_t kWide = 6;   // columns
  if (table.rows.Count() <= kLong || table.columns.Count() <= kWide || table.rows.Count() != RowCount(matrix))
    return;
  const OneDSet stacked = HackHistogram(MapHistFromLineArray(matrix), 4);
  if (stacked.Count() != 2 * table.columns.Count()) return;
  table.columns = WithWholeCells(stacked, matrix);
  table.regrouped = true;
}

void MakeTable(zqWSTPage& page, Regions& regions, zqTextBlock text, zqTableLayout table, bool strict) {
  constexpr int32_t kIfLenient = 10, kIfRecut = 5;  // percent of the regions' confidence that is lost
  int32_t trust = strict ? 100 : 100 - kIfLenient;
  if (SplitAndMergeTopBotRegionsToWSTable(page, regions, table)) {
    text = MapHist(regions);
    table.minLineHeight = text.minLineHeight;
    table.columns = CombineSegments(Covered(text.xHist), text.minLineHeight);
    table.rows = text.ySegs;
    trust -= kIfRecut;
  }

  std::optional<zqHeldObject> before;
  if (zqCSO* prev = regions.front()->Prev();
      prev && prev->IsOfType(zqTypeRegion) && !page.noTables.contains(prev->m_serial))
    before.emplace(*prev);
  CommonMarkWSTable(page, table.rect, GetRegionConfidence(regions, trust));
  if (HasAcrossHorzOthogonalLines(page.rules, text.xHist, table)) {
    ReDoYSegsByHorzLines(page.rules, table);
    if (zqCSO* above = before ? page.objects.Find(*before) : nullptr) DoHeaderRegions(page, *above, table);
  }
  if (const auto rowGap = AcrossDoubleHorzOthogonalLines(page.rules, text, table))
    table.rows.CloseSmallGaps(*rowGap - 1);
  if (const auto rowGap = NeedRegroupYSegs(page.rules, text.matrix, text.xHist, table))
    table.rows.CloseSmallGaps(*rowGap - 1);
  else
    SplitPairedColumns(text.matrix, table);
  AnalyzeWSTable(page, text.matrix, table);
}

}  // namespace

void stacks::CheckRegMatrix(zqWSTPage& page) {
  constexpr int32_t kLargeText = 50, kRuledText = 40;  // units; higher lines are judged as these
  constexpr size_t kManySlices = 11;
  // Once anything on the page speaks for tables, the later stacks too are judged leniently.
  bool strict = true;
  for (const zqWSTRegion& stack : page.regionMatrix) {
    Regions regions = page.objects.Find(stack.objects);
    zqRect rect = stack.rect;
    if (regions.empty() || OverlapWithOthers(page, rect, regions)) continue;
    if (CheckPrevRegion(page, regions, rect)) strict = false;

    const zqTextBlock text = MapHist(regions);
    int32_t line = text.minLineHeight;
    if (line > kLargeText)
      line = kLargeText;
    else if (line > kRuledText && CheckAcrossHorzOthogonalLines(page.rules, Gaps(text.ySegs)))
      line = kRuledText;
    if (line != text.minLineHeight || (line <= kRuledText && regions.size() >= kManySlices)) strict = false;

    const bool single = regions.size() == 1;
    const zqTableVerdict verdict = BeRealWSTable(page, text,
                                                 {.lineHeight = line,
                                                  .remap = strict,
                                                  .mindFigures = true,
                                                  .tableLikeRegion = single && IsTableLike(regions[0])});
    if (verdict.isTable)
      MakeTable(page, regions, text, {rect, verdict.columns, text.ySegs, line}, strict);
    else if (verdict.isColumns && single)
      SplitLongRegionMakeColumns(page, *regions[0], verdict.columns);
  }
}

}  // namespace wst
