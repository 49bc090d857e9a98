#include "ks/tables/ruled/beyond_grid.h"

#include <algorithm>
#include <vector>

#include "ks/cleanup/ruling_lines/area_text.h"
#include "ks/cleanup/ruling_lines/orthogonal_lines.h"
#include "ks/common/geometry.h"
#include "ks/common/object_cache.h"
#include "ks/common/object_kinds.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/tables/grid/prototype.h"
#include "ks/tables/table_content.h"
#include "model/graphic.h"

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

/// What may be the line of a chart, and the texts of the page.
struct ChartsAndTexts {
  explicit ChartsAndTexts(zqCSO& page) : curves(ObjectsUnder(page, zqTypeGraphic)), texts(LooseTexts(&page)) {
    std::erase_if(curves, [](zqCSO* drawing) {
      const auto& path = static_cast<const zqGraphic&>(*drawing);
      return !path.m_stroked || path.m_filled || path.m_data.empty() || path.m_data.back() == zqPathClose;
    });
  }
  /// One of its lines runs through most of the cell.
  bool IsChart(const zqRect& cell) const {
    return std::ranges::any_of(curves, [&](zqCSO* curve) {
      const zqRect& own = VisibleRectOf(*curve);
      return cell.Contains(own, 100) && 2 * own.Width() > cell.Width();
    });
  }
  bool IsEmpty(const zqRect& cell) const {
    return std::ranges::none_of(texts, [&](zqCSO* text) { return cell.Contains(VisibleRectOf(*text), 50); });
  }

  std::vector<zqCSO*> curves, texts;
};

/// Whether nothing but charts stands in the columns from the first on, each of them beside several rows.
bool HoldCharts(const zqTblPrototype& grid, const ChartsAndTexts& page, int32_t first) {
  bool any = false;
  for (int32_t row = 0; row < grid.GetNumbOfRows(); ++row) {
    for (int32_t col = 0; col < grid.GetNumbOfCols(); ++col) {
      int32_t rows = 0, cols = 0;
      zqRect cell;
      if (!grid.GetCell(row, col, &rows, &cols, nullptr, &cell, 0) || col + cols <= first) continue;
      const bool chart = page.IsChart(cell);
      if (col < first || rows < 2 || !(chart || page.IsEmpty(cell))) return false;
      any = any || chart;
    }
  }
  return any;
}

}  // namespace

void LeaveOutCharts(zqCSO& page, const zqList& beams, zqTblPrototype& grid) {
  int32_t rows = 0;  // of the cell at the top right
  for (int32_t col = grid.GetNumbOfCols() - 1; col > 0; --col)
    if (grid.GetCell(0, col, &rows, nullptr, nullptr, nullptr, 0)) break;
  if (rows < 2) return;
  const ChartsAndTexts content(page);
  if (content.curves.empty()) return;
  int32_t first = 1;
  while (first < grid.GetNumbOfCols() && !HoldCharts(grid, content, first)) ++first;
  if (first >= grid.GetNumbOfCols()) return;
  zqRect table = grid.outerRect;
  table.right = grid.vertLines.GetSegm(first).end;
  int32_t horizontal = 0, vertical = 0;
  grid = zqTblPrototype(table);
  grid.LoadBeamsIntoTable(&beams, &horizontal, &vertical, false);
  grid.MakeTableFromBeamList(&table);
  // The charts have frames of their own, which may touch the rule before them.
  grid.outerRect.right = grid.innerRect.right;
}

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
