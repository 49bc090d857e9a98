#include "ks/tables/ruled/names_beside.h"

#include <algorithm>
#include <vector>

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

}  // namespace

void TakeInNamesBeside(zqCSO& page, zqTblPrototype& grid) {
  constexpr int32_t kRoom = 8;  // units beside the text
  const std::vector<zqCSO*> names = NamesBeside(page, grid);
  if (names.empty()) return;
  zqRect whole = grid.outerRect;
  for (zqCSO* name : names) whole.left = std::min(whole.left, VisibleRectOf(*name).left - kRoom);
  const int32_t first = VisibleRectOf(*names.front()).top;
  int32_t top = whole.top;
  for (const zqSegm& rule : grid.horzLines)
    if (rule.start <= first) top = rule.start;
  for (const zqSegm& rule : grid.horzLines) {
    if (rule.start >= top) grid.AddBeam({rule.start, rule.end, whole.left, grid.outerRect.left}, 100, zqBeamVirtual);
  }
  grid.AddBeam({top, whole.bottom, whole.left, whole.left + 1}, 100, zqBeamVirtual);
  grid.RecalculateTable(&whole);
}
