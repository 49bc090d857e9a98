/*
 * Measures bands of text, derives columns from their cells, and turns chosen rows into a table. A
 * band gathers its lines one by one, and its cells then feed the search for columns, which can
 * afterwards be thinned out by joining those that hold only words. Making the table first cuts its
 * area out of the regions and gathers the rest in one of them, then marks it, and last draws
 * separators or leaves the rows to be found from the lines.
 */
#include "ks/tables/white_space/grouping/bands_of_text.h"

#include <algorithm>
#include <iterator>

#include "ks/common/tree_tools.h"
#include "ks/tables/white_space/cell_text.h"
#include "ks/tables/white_space/grouping/inner_table.h"
#include "ks/tables/white_space/line_matrix.h"
#include "ks/tables/white_space/regions.h"
#include "ks/tables/white_space/segments.h"
#include "ks/tables/white_space/turned_cells.h"
#include "model/region.h"
#include "model/text_line.h"

namespace wst {

int32_t BaselineOf(zqTextLine* line) { return static_cast<int32_t>(line->BaseLine(false)); }

// Lines must come from the top down, as the search ends at the first one too far below. Each gives
// one step at most: with a height of 40, steps from 20 to 120 count, and smaller ones are taken as
// the same line.
std::set<int32_t> StepsOf(const Lines& lines) {
  constexpr int32_t kFarthest = 3;  // lines
  std::set<int32_t> steps;
  std::vector<int32_t> baselines;
  std::ranges::transform(lines, std::back_inserter(baselines), BaselineOf);
  for (size_t i = 0; i < lines.size(); ++i) {
    const zqRect own = PlaceOf(*lines[i]);
    for (size_t k = i + 1; k < lines.size(); ++k) {
      const int32_t step = baselines[k] - baselines[i];
      if (step > kFarthest * own.Height()) break;
      if (2 * step < own.Height() || !Overlap(own.XProj(), PlaceOf(*lines[k]).XProj())) continue;
      steps.insert(step);
      break;
    }
  }
  return steps;
}

void BandOfText::Add(zqTextLine* line) {
  lines.push_back(line);
  lastBaseline = BaselineOf(line);
  const zqRect own = PlaceOf(*line);
  Grow(place, own);
  NoteLineHeight(lineHeight, own.Height());
  // Leaders still widen the place and count for the line height, but as cells they would bridge
  // the columns.
  if (!IsAllDotSpaceUnicode(*line)) cells += own.XProj();
}

Lines BandOfText::In(const zqSegm& column) const {
  Lines found;
  for (zqTextLine* line : lines)
    if (InColumn(PlaceOf(*line), column)) found.push_back(line);
  return found;
}

OneDSet ColumnsOf(std::span<const BandOfText> rows) {
  constexpr int32_t kRaggedGap = 20;  // units
  zqHistogram cells;
  for (const BandOfText& row : rows)
    if (row.cells.Count() > 1) cells += row.cells;
  OneDSet columns = HackHistogram(cells, std::max(1, static_cast<int32_t>(rows.size() / 8)));
  // A cell over two or more columns is left out, since adding it would merge them. One that meets
  // none or one is added at once, so it can widen what later cells are compared with.
  for (const BandOfText& row : rows)
    for (const zqSegm& cell : row.cells)
      if (std::ranges::count_if(columns, [&](const zqSegm& column) { return Overlap(column, cell); }) < 2)
        columns += cell;
  columns.CloseSmallGaps(kRaggedGap);
  return columns;
}

void JoinWords(std::span<const BandOfText> rows, OneDSet& columns) {
  constexpr int32_t kWidestBlank = 3;  // line heights
  int32_t height = kUnmeasured;
  for (const BandOfText& row : rows) height = std::min(height, row.lineHeight);
  const auto areWords = [](const Lines& lines) {
    return std::ranges::all_of(
        lines, [](zqTextLine* line) { return KindOf(TextOf(*line), false) == zqTextKind::kWords; });
  };
  // From right to left, so that a join leaves the lower indices valid; the joined column is then
  // tested as a whole against its left neighbour. With nine rows and a height of 40, the gap must
  // be below 120 and at most three rows may have text in the right column.
  for (int32_t i = columns.Count() - 1; i > 0; --i) {
    const zqSegm column = columns.GetSegm(i), gap = GapAfter(columns, i - 1);
    const auto filled =
        std::ranges::count_if(rows, [&](const BandOfText& row) { return !row.In(column).empty(); });
    if (Length(gap) < kWidestBlank * height && 3 * filled <= std::ssize(rows) &&
        std::ranges::all_of(rows, [&](const BandOfText& row) { return areWords(row.In(column)); }))
      columns += gap;
  }
}

namespace {

/// Gives what stands left or right of an area a region of its own.
void SplitOffBeside(zqWSTPage& page, zqCSO& region, const zqRect& area) {
  for (const bool left : {true, false}) {
    zqRect place;
    // Read anew for each side, as the first pass may have moved lines away. The middle of a line
    // decides, so one that merely sticks out stays.
    std::vector<zqCSO*> beside = ObjectsUnder(region, zqTypeTextLine);
    std::erase_if(beside, [&](zqCSO* line) {
      const int32_t middle = Middle(PlaceOf(*line).XProj());
      return left ? middle >= area.left : middle <= area.right;
    });
    if (beside.empty()) continue;
    for (zqCSO* line : beside) Grow(place, PlaceOf(*line));
    if (zqRegion* made = NewRegion(page, region, place, left)) MoveObjects(page, beside, *made);
  }
}

}  // namespace

void MakeTableOf(zqWSTPage& page, std::span<zqCSO* const> regions, RowsFound found) {
  found.place = WithTurnedNames(regions, found.place);
  // Taken before the regions are cut up and dissolved.
  const uint16_t confidence = GetRegionConfidence(regions, 100);
  zqCSO* whole = nullptr;
  for (zqCSO* region : regions) {
    if (!Overlap(Extent(GetSegsInRegion(*region).y), found.place.YProj())) continue;
    const bool above = SplitOffText(page, *region, found.place.top - 1, true);
    SplitOffText(page, *region, found.place.bottom + 1, false);
    if (whole == nullptr) {
      whole = region;
      continue;
    }
    // What was cut off above a later region goes before the first one, or it would follow the
    // table.
    if (above) whole->InsertBefore(region->Prev());
    zqCSO* const heir[] = {whole};
    Dissolve(page, *region, heir);
  }
  if (whole == nullptr) return;
  SplitOffBeside(page, *whole, found.place);
  PlaceContainer(*whole, found.place);
  CommonMarkWSTable(page, found.place, confidence);
  const zqTextBlock text = MapHist(page.objects.Overlapping(found.place, zqTypeTable));
  zqTableLayout table{found.place, found.columns, found.rows, text.minLineHeight};
  if (!found.rowsAreKnown) {
    // Lines may bridge the gaps between the given rows, so these gaps are cut out again after the
    // union.
    table.rows += text.ySegs;
    for (const zqSegm& gap : Gaps(found.rows)) table.rows -= gap;
    table.regrouped = true;
    return RuleTable(page, text.matrix, table);
  }
  const std::vector<zqRect> spanning = TakeTurnedCellsIn(page, text.matrix, table);
  for (const zqSegm& gap : Gaps(table.rows)) page.rules.AddBetweenRows(Middle(gap), table.rect, spanning);
  for (const zqSegm& gap : Gaps(table.columns))
    page.rules.AddBetweenColumns(Middle(gap), table.rect, found.wideCells);
}

}  // namespace wst
