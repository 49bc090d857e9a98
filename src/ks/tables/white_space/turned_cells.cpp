/*
 * Fits words that are written sideways into tables whose rows were found from upright text. Such a
 * word is as tall as several lines, so it would blur the rows if it were taken for one.
 * WithTurnedNames widens the area of a table by them, TakeTurnedHeadsIn makes a first row of those
 * above the text, and TakeTurnedCellsIn answers the cells of those that cross rows. The last also
 * adds their columns to the layout, but leaves its rows alone.
 */
#include "ks/tables/white_space/turned_cells.h"

#include "ks/common/directions.h"
#include "ks/common/tree_tools.h"
#include "ks/common/turned_words.h"
#include "ks/tables/white_space/line_matrix.h"
#include "ks/tables/white_space/table_page.h"
#include "model/text_line.h"

namespace wst {
namespace {

/// Where the cells of a column meet, from the edge of the table to the other.
zqSegm RoomOf(const zqSegm& column, const OneDSet& columns, const zqRect& table) {
  zqSegm room = table.XProj();
  for (const zqSegm& gap : Gaps(columns)) {
    // The gaps come from left to right, so the last one before the column wins. In a table from 0
    // to 300 with gaps at 90 to 110 and 190 to 210, a column from 120 to 180 gets the room from
    // 100 to 200.
    if (gap.end <= column.start) room.start = Middle(gap);
    if (gap.start >= column.end) room.end = std::min(room.end, Middle(gap));
  }
  return room;
}

/// Joins the lines of one cell. The heads of neighbouring columns, which may stand as close, have these below
/// them.
void JoinLinesOfCells(std::vector<zqRect>& words, const OneDSet& columns) {
  std::ranges::sort(words, {}, &zqRect::left);
  for (size_t i = 1; i < words.size();) {
    zqRect& before = words[i - 1];
    const zqRect& word = words[i];
    // Heads stand over columns of upright text, so the stretch from one to the next meets a
    // column, and they stay apart.
    const bool inOneGap = !(columns & zqSegm(before.left, word.right));
    if (!inOneGap || !Overlap(before.YProj(), word.YProj()) || word.left - before.right > word.Width()) {
      ++i;
      continue;
    }
    // i stays where it is, so that a third line is compared with the joined two. The left edge
    // does not move, which keeps the order.
    before.Enclose(word);
    words.erase(words.begin() + static_cast<ptrdiff_t>(i));
  }
}

/// The rows between the limits in whose middle the word stands; without such, those that it crosses.
zqSegm RowsAround(const zqRect& word, const zqSegm& limits, const zqTableLayout& table) {
  const int32_t slack = table.minLineHeight;
  std::vector<int32_t> edges{table.rect.top}, above, below;
  for (const zqSegm& gap : Gaps(table.rows)) edges.push_back(Middle(gap));
  edges.push_back(table.rect.bottom);
  for (const int32_t edge : edges) {
    if (limits.start <= edge && edge < word.top + slack / 2) above.push_back(edge);
    if (word.bottom - slack / 2 < edge && edge <= limits.end) below.push_back(edge);
  }
  if (above.empty() || below.empty()) return word.YProj();
  // A row more at one end would move their middle. The outer ones end at their text.
  int32_t row = table.rect.Height();
  // Only rows between two gaps are measured. Without any, the height of the table remains the
  // limit.
  for (size_t i = 2; i + 1 < edges.size(); ++i) row = std::min(row, edges[i] - edges[i - 1]);
  // The topmost edge is tried first, so the widest span that has the word in its middle wins. With
  // edges at 0, 20, 40, 60 and 80, a word from 25 to 55 has 25 left on both sides of 0 to 80 and
  // takes all four rows.
  for (const int32_t top : above) {
    const auto shift = [&](int32_t bottom) { return Apart(word.top - top, bottom - word.bottom); };
    const int32_t bottom = *std::ranges::min_element(below, {}, shift);
    if (2 * shift(bottom) < row) return {top, bottom};
  }
  // No span is centred well enough, so the nearest edge on each side is taken.
  return {above.back(), below.front()};
}

}  // namespace

zqRect WithTurnedNames(std::span<zqCSO* const> regions, const zqRect& rows) {
  std::vector<zqRect> words, upright;
  for (zqCSO* region : regions) {
    for (zqTextLine* line : zqLinesOf(*region)) {
      const zqRect place = PlaceOf(*line);
      if (!Overlap(place.YProj(), rows.YProj())) continue;
      if (IsSideways(line->Orientation(false)))
        words.push_back(place);
      else if (Holds(rows, place))
        upright.push_back(place);
    }
  }
  const std::vector<bool> cells = FindTurnedCells(words, upright);
  zqRect table = rows;
  // Words that reach above or below the rows are left out, so the table grows only to the sides.
  for (size_t i = 0; i < words.size(); ++i)
    if (cells[i] && Holds(rows.YProj(), words[i].YProj())) table.Enclose(words[i]);
  return table;
}

void TakeTurnedHeadsIn(zqCSO& region, zqTextBlock& text) {
  // The matrix must have a row.
  const zqRect first = text.matrix.front().bounds;
  const int32_t line = text.matrix.front().height;
  const std::vector<zqTextLine*> lines = zqLinesOf(region);
  zqRect heads, table;
  for (const zqWSTLine& row : text.matrix) Grow(table, row.bounds);
  for (zqTextLine* head : lines) {
    const zqRect place = PlaceOf(*head);
    // Above a first row from 100 to 110 with a height of 10, a head has to begin above 100 and end
    // between 80 and 115.
    if (IsSideways(head->Orientation(false)) && Overlap(place.XProj(), table.XProj()) &&
        place.top < first.top && place.bottom >= first.top - 2 * line &&
        place.bottom <= first.bottom + line / 2)
      Grow(heads, place);
  }
  if (!heads.IsValid()) return;
  // The row keeps the height of an upright line, not the length of the turned words.
  zqWSTLine row{segm::LowMiddle(heads.YProj()), line, {}, heads};
  for (zqTextLine* one : lines) {
    const zqRect place = PlaceOf(*one);
    if (Overlap(place.YProj(), heads.YProj())) row.lines.emplace_back(*one);
  }
  // Lines beside the heads, upright ones too, are in the new row by now. The rows that held them
  // go, or they would be there twice.
  std::erase_if(text.matrix,
                [&](const zqWSTLine& other) { return Overlap(other.bounds.YProj(), heads.YProj()); });
  text.ySegs += heads.YProj();
  text.matrix.insert(text.matrix.begin(), std::move(row));
}

std::vector<zqRect> TakeTurnedCellsIn(zqWSTPage& page, const zqLineMatrix& matrix, zqTableLayout& table) {
  std::vector<zqRect> words;
  for (zqTextLine* line : zqLinesOf(page.cso)) {
    const zqRect place = PlaceOf(*line);
    // A word crosses rows if it spans a whole gap between two of them.
    const bool crossesRows =
        std::ranges::any_of(Gaps(table.rows), [&](const zqSegm& gap) { return Holds(place.YProj(), gap); });
    if (IsSideways(line->Orientation(false)) && crossesRows && Holds(table.rect, place))
      words.push_back(place);
  }
  // Lines must be joined before their columns are added, as each would then meet a column of its
  // own and none would be joined.
  JoinLinesOfCells(words, table.columns);
  std::ranges::sort(words, {}, &zqRect::top);
  for (const zqRect& word : words) table.columns += word.XProj();

  std::vector<zqRect> cells;
  for (const zqRect& word : words) {
    const zqSegm column = RoomOf(word.XProj(), table.columns, table.rect);
    zqSegm limits = table.rect.YProj();
    const auto limit = [&](const zqRect& other) {
      if (!Overlap(other.XProj(), column)) return;
      if (other.bottom <= word.top) limits.start = std::max(limits.start, other.bottom);
      if (other.top >= word.bottom) limits.end = std::min(limits.end, other.top);
    };
    // Its rows end at a rule, as at that below the heads.
    for (const zqBeam* beam : page.rules.Within(RectOver(limits, word.XProj()), limits, true)) {
      const zqRect rule = PlaceOf(*beam);
      if (IsSeparator(*beam)) continue;
      // Edges of rows lie in the middle of gaps, not on the rule. Half a line of slack lets one at
      // 47 count for a rule at 50 when the lowest line height is 10.
      if (rule.bottom <= word.top) limits.start = std::max(limits.start, rule.top - table.minLineHeight / 2);
      if (rule.top >= word.bottom) limits.end = std::min(limits.end, rule.bottom + table.minLineHeight / 2);
    }
    std::ranges::for_each(words, limit);
    // The words come from the top down, so a cell already placed bounds those below it in the same
    // column.
    std::ranges::for_each(cells, limit);
    for (const zqWSTText* text : LinesIn(matrix, RectOver(table.rect.YProj(), column))) limit(text->rect);
    cells.push_back(RectOver(RowsAround(word, limits, table), column));
  }
  return cells;
}

}  // namespace wst
