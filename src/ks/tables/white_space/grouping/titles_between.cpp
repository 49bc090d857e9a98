#include "ks/tables/white_space/grouping/titles_between.h"

#include "ks/tables/white_space/grouping/inner_table.h"
#include "ks/tables/white_space/grouping/stacks.h"
#include "ks/tables/white_space/regions.h"
#include "ks/tables/white_space/segments.h"
#include "ks/tables/white_space/verdict.h"
#include "ks/text/paragraphs/sort_lines.h"
#include "model/region.h"
#include "model/text_line.h"

namespace wst {
namespace {

bool HasCells(const zqWSTLine& row) { return WideGaps(GetLineSegs(row), row.height) > 0; }

bool IsLargerThan(const zqWSTText& title, const zqWSTLine& row) {
  constexpr float kLarger = 1.1f;
  return std::ranges::all_of(row.lines, [&](const zqWSTText& text) {
    return title.line->AverageScaleY() > kLarger * text.line->AverageScaleY();
  });
}

bool IsBold(const zqWSTText& text) { return zqSortLines::IsTitleFont(text.line); }

/// Whether the first row with cells names the columns of those below it.
bool HasHead(std::span<const zqWSTLine> rows) {
  const auto head = std::ranges::find_if(rows, HasCells);
  return head != rows.end() && std::ranges::all_of(head->lines, IsBold) &&
         std::any_of(head + 1, rows.end(), [&](const zqWSTLine& row) {
           return HasCells(row) && !std::ranges::all_of(row.lines, IsBold);
         });
}

/// Two rows with cells make a table. One may be the head of the page, unless its second cell begins where
/// that of the rows below does.
bool IsTable(std::span<const zqWSTLine> rows, const zqWSTLine& below) {
  constexpr int32_t kSameEdge = 6;  // units
  const auto first = std::ranges::find_if(rows, HasCells);
  return first != rows.end() &&
         (std::any_of(first + 1, rows.end(), HasCells) ||
          Apart(GetLineSegs(*first).GetSegm(1).start, GetLineSegs(below).GetSegm(1).start) <= kSameEdge);
}

/// The rows of a region, and then those of the region below it.
zqLineMatrix RowsFrom(zqCSO& region, int32_t& own) {
  zqLineMatrix rows = CollectTextLines(UprightLines(region));
  own = RowCount(rows);
  zqCSO* next = region.Next();
  if (own == 0 || !next || !next->IsOfType(zqTypeRegion)) return rows;
  for (zqWSTLine& row : CollectTextLines(UprightLines(*next))) {
    if (row.bounds.top < rows.back().bounds.bottom) break;
    rows.push_back(std::move(row));
  }
  return rows;
}

/// The titles between rows with cells, from the top down.
std::vector<zqSegm> TitlesIn(zqCSO& region) {
  int32_t own = 0;
  const zqLineMatrix matrix = RowsFrom(region, own);
  std::vector<zqSegm> titles;
  int32_t first = 0;  // row of the table above
  for (int32_t row = 1; row < own && row + 1 < RowCount(matrix); ++row) {
    const zqWSTLine &above = matrix[row - 1], &title = matrix[row], &below = matrix[row + 1];
    const std::span<const zqWSTLine> all(matrix), upper = all.subspan(first, row - first),
                                                  lower = all.subspan(row + 1);
    if (title.lines.size() > 1 || !IsBold(title.lines[0]) ||
        title.bounds.top - above.bounds.bottom < above.height || !HasCells(below) ||
        !IsLargerThan(title.lines[0], above) || !IsLargerThan(title.lines[0], below) ||
        !IsTable(upper, below) || (HasHead(upper) && !HasHead(lower)))
      continue;
    titles.push_back(title.bounds.YProj());
    first = row + 1;
  }
  return titles;
}

/// Answers the parts above and below the titles.
std::vector<zqCSO*> CutAt(zqWSTPage& page, zqCSO& region, std::span<const zqSegm> titles) {
  const zqRect place = PlaceOf(region);
  std::vector<zqCSO*> all, rows;
  const auto add = [&](const zqSegm& height) {
    if (height.start >= height.end) return;
    zqRegion* made = NewRegion(page, all.empty() ? region : *all.back(), RectOver(height, place.XProj()));
    if (made) all.push_back(made);
  };
  int32_t top = place.top;
  for (const zqSegm& title : titles) {
    add({top, title.start - 1});
    if (!all.empty()) rows.push_back(all.back());
    add(title);
    top = title.end + 1;
  }
  if (top < place.bottom) {
    add({top, place.bottom});
    if (!all.empty()) rows.push_back(all.back());
  }
  if (!all.empty()) Dissolve(page, region, all);
  return rows;
}

zqTextBlock BlockOf(const zqLineMatrix& rows) {
  zqTextBlock block{rows, MapHistFromLineArray(rows), {}, kUnmeasured};
  for (const zqWSTLine& row : rows) {
    for (const zqWSTText& text : row.lines) {
      block.ySegs += text.rect.YProj();
      NoteLineHeight(block.minLineHeight, text.rect.Height());
    }
  }
  return block;
}

/// Two rows alone are not known as a table. Those of a programme's day are, when all days together look like
/// one.
void MakeTablesOfTwoRows(zqWSTPage& page, std::span<zqCSO* const> parts) {
  zqLineMatrix all;
  std::vector<std::pair<zqHeldObject, zqLineMatrix>> pairs;
  for (zqCSO* part : parts) {
    zqLineMatrix rows = CollectTextLines(UprightLines(*part));
    const auto place = FindTableRows(rows, BlockOf(rows).minLineHeight);
    if (!place) continue;
    std::erase_if(rows, [&](const zqWSTLine& row) { return !Holds(*place, row.bounds.YProj()); });
    all.insert(all.end(), rows.begin(), rows.end());
    if (rows.size() == 2) pairs.emplace_back(*part, std::move(rows));
  }
  const zqTextBlock together = BlockOf(all);
  const int32_t line = together.minLineHeight;
  if (pairs.empty() || !BeRealWSTable(page, together, {.lineHeight = line, .remap = true}).isTable) return;
  for (const auto& [held, rows] : pairs) {
    zqCSO* const part = page.objects.Find(held);
    if (!part) continue;
    zqTextBlock block = BlockOf(rows);
    const OneDSet columns = CombineSegments(Covered(block.xHist), line);
    CutOutTable(page, *part, {std::move(block), columns}, line);
  }
}

}  // namespace

void SeparateTitlesBetweenTables(zqWSTPage& page) {
  std::vector<zqHeldObject> regions;
  for (zqCSO* region : page.objects.Blocks(zqTypeRegion)) regions.emplace_back(*region);
  for (const zqHeldObject& held : regions) {
    zqCSO* const region = page.objects.Find(held);
    if (!region || !MayHoldTable(page, *region)) continue;
    if (const std::vector<zqSegm> titles = TitlesIn(*region); !titles.empty())
      MakeTablesOfTwoRows(page, CutAt(page, *region, titles));
  }
}

}  // namespace wst
