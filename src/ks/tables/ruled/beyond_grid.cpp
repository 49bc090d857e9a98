#include "ks/tables/ruled/beyond_grid.h"

#include <algorithm>
#include <vector>

#include "ks/cleanup/ruling_lines/orthogonal_lines.h"
#include "ks/common/geometry.h"
#include "ks/common/object_cache.h"
#include "ks/common/object_kinds.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/tables/grid/prototype.h"
#include "ks/tables/table_content.h"
#include "model/cso.h"

namespace {

int32_t HeightOf(zqCSO* text) { return VisibleRectOf(*text).Height(); }

bool AreBeside(zqCSO* name, zqCSO* value) {
  return VisibleRectOf(*name).YProj().IsValInside(segm::LowMiddle(VisibleRectOf(*value).YProj()));
}

/// The lines to the left of the grid, from the top down, if each names one of its rows of text, and each row
/// from the first of them on has its name.
std::vector<zqCSO*> NamesBeside(zqCSO& page, const zqTblPrototype& grid) {
  constexpr size_t kFewest = 3;
  constexpr int64_t kMostGap = 3;  // lines, from the longest name to the grid
  const zqObjectCache texts(ObjectsUnder(page, zqAnyText, zqTypePage | zqTypeTable));
  const zqRect& outer = grid.outerRect;
  std::vector<zqCSO*> names = texts.In({outer.top, outer.bottom, VisibleRectOf(page).left, outer.left}, 50);
  std::vector<zqCSO*> values = texts.In(outer, 50);
  if (names.size() < kFewest) return {};
  std::ranges::stable_sort(names, {}, [](zqCSO* name) { return VisibleRectOf(*name).top; });

  zqRect column;
  for (zqCSO* name : names) column.Enclose(VisibleRectOf(*name));
  const int32_t line = HeightOf(names.front());
  if (int64_t{outer.left} - column.right > kMostGap * line ||
      texts.Near({column.top - line, column.bottom + line, column.left, column.right}).size() != names.size())
    return {};
  std::erase_if(values, [&](zqCSO* value) { return VisibleRectOf(*value).bottom <= column.top; });
  const auto isNamed = [&](zqCSO* value) {
    return std::ranges::count_if(names, [&](zqCSO* name) { return AreBeside(name, value); }) == 1;
  };
  const auto namesRow = [&](zqCSO* name) {
    return std::ranges::any_of(values, [&](zqCSO* value) { return AreBeside(name, value); });
  };
  const auto goesOn = [](zqCSO* name, zqCSO* next) {
    return SentenceGoesOn(View(WideTextOf(*name)), View(WideTextOf(*next)));
  };
  return std::ranges::all_of(values, isNamed) && std::ranges::all_of(names, namesRow) &&
                 std::ranges::adjacent_find(names, goesOn) == names.end()
             ? names
             : std::vector<zqCSO*>();
}

/// Whether nothing but a narrow gap parts the row from the grid, and its rules go on those that end there.
bool IsNextRowOf(zqCSO& page, const zqTblPrototype& grid, const zqRowApart& row) {
  constexpr int32_t kFewestRules = 4;
  const zqRect gap(grid.outerRect.bottom, row.rect.top, row.rect.left, row.rect.right);
  const auto goesOn = [&, near = grid.depot.intersTol](const zqSegm& rule) {
    return std::ranges::any_of(grid.depot.vertBeams, [&](const zqBeam& above) {
      return above.rect.XProj().DistFrom(rule) <= near && above.rect.bottom + near >= grid.outerRect.bottom;
    });
  };
  return grid.GetNumbOfRows() > 1 && row.columns.Count() >= kFewestRules && gap.IsValid() &&
         gap.Height() < row.rect.Height() && std::ranges::all_of(row.columns, goesOn) &&
         zqObjectCache(ObjectsUnder(page, zqAnyText, zqTypePage | zqTypeTable)).In(gap, 50).empty();
}

}  // namespace

zqRect TakeInNamesBeside(zqCSO& page, zqTblPrototype& grid) {
  constexpr int32_t kRoom = 8;  // units beside the text
  const std::vector<zqCSO*> names = NamesBeside(page, grid);
  if (names.empty()) return {};
  zqRect column;
  for (zqCSO* name : names) column.Enclose(VisibleRectOf(*name));
  column.left -= kRoom;
  column.right = grid.outerRect.left;
  column.bottom = grid.outerRect.bottom;
  int32_t top = column.top;
  for (const zqSegm& rule : grid.horzLines)
    if (rule.start <= column.top) top = rule.start;
  column.top = top;
  for (const zqSegm& rule : grid.horzLines)
    if (rule.start >= top)
      grid.AddBeam({rule.start, rule.end, column.left, column.right}, 100, zqBeamVirtual);
  zqRect whole = grid.outerRect;
  whole.left = column.left;
  grid.AddBeam({column.top, column.bottom, column.left, column.left + 1}, 100, zqBeamVirtual);
  grid.RecalculateTable(&whole);
  return column;
}

void RuleNames(const zqRect& names, const zqTblPrototype& grid, const zqList& beams) {
  constexpr int32_t kReach = 32;  // units from the column to the rule
  std::vector<zqSegm> rules;
  for (const zqBeam& beam : BeamsOf(&beams)) {
    const zqRect& rule = beam.rect;
    if (beam.IsUsable() && beam.horizontal && rule.left <= names.right + kReach && rule.right > names.right &&
        names.YProj().IsValInside(rule.top) && !(grid.horzLines & rule.YProj()))
      rules.push_back(rule.YProj());
  }
  for (const zqSegm& rule : rules)
    zqOrthogonalLines::AddBeam({rule.start, rule.end, names.left, names.right}, zqBeamVirtual);
}

void TakeInRowBelow(zqCSO& page, const std::vector<zqRowApart>& rows, zqTblPrototype& grid) {
  const auto row =
      std::ranges::find_if(rows, [&](const zqRowApart& r) { return IsNextRowOf(page, grid, r); });
  if (row == rows.end()) return;
  zqRect whole = grid.outerRect;
  whole.Enclose(row->rect);
  std::vector<zqSegm> rules(row->columns.begin(), row->columns.end());
  for (const zqSegm& rule : grid.vertLines)
    if (rule.end < row->rect.left) rules.push_back(rule);
  for (const zqSegm& rule : rules)
    grid.AddBeam({grid.outerRect.bottom, whole.bottom, rule.start, rule.end}, 100, zqBeamVirtual);
  for (const int32_t end : {grid.outerRect.bottom, whole.bottom})
    grid.AddBeam({end - 1, end, whole.left, whole.right}, 100, zqBeamVirtual);
  grid.RecalculateTable(&whole);
}
