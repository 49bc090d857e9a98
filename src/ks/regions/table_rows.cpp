#include "ks/regions/table_rows.h"

#include <algorithm>
#include <set>
#include <vector>

#include "ks/cleanup/ruling_lines/beam.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/payloads.h"
#include "ks/regions/cuts/measures.h"
#include "ks/regions/graphics/text_relation.h"
#include "model/cso.h"

namespace {

constexpr int32_t kReach = 4;  // line sizes from one row to the next

/// The pieces of text in a row.
struct CellRow {
  std::vector<zqSegm> cells;
  std::set<int32_t> runningText;  ///< the rows of running text in it: one for each column
  int32_t bottom = 0;
};

/// The nearest row to an area's top, or to its bottom. There a cell that wraps may have the last lines for
/// itself, so the last row with several pieces counts; below a rule one piece is a heading.
CellRow NearestRow(const zqRegionPage& page, const zqRect& area, bool fromTop) {
  constexpr int32_t kHalfInside = 50;  // percent of a line
  std::vector<const zqTxtLn*> lines;
  for (const int32_t i : LinesNear(page, area)) {
    const zqTxtLn& line = page.lines[static_cast<size_t>(i)];
    if (line.IsFree() && line.IsTxtLine() && line.orientation == zqOrientUpright &&
        area.Contains(line.cso->m_visRect, kHalfInside))
      lines.push_back(&line);
  }
  const auto middle = [](const zqTxtLn* line) { return segm::Middle(line->cso->m_visRect.YProj()); };
  std::ranges::sort(lines, {}, [&](const zqTxtLn* line) { return fromTop ? middle(line) : -middle(line); });
  for (const zqTxtLn* first : lines) {
    CellRow row;
    for (const zqTxtLn* line : lines) {
      if (!first->cso->m_visRect.YProj().IsValInside(middle(line))) continue;
      row.cells.push_back(line->cso->m_visRect.XProj());
      row.bottom = std::max(row.bottom, middle(line) + 1);
      if (line->IsRunningText()) row.runningText.insert(line->runningRow);
    }
    if (fromTop || row.cells.size() > 1) return row;
  }
  return {};
}

/// Each piece of the shorter row shares an edge or the middle with one piece of the other, and meets no
/// second.
bool HaveSameColumns(const zqRegionPage& page, const CellRow& a, const CellRow& b) {
  const CellRow &few = a.cells.size() <= b.cells.size() ? a : b, &many = &few == &a ? b : a;
  // Columns of running text begin and end alike, too.
  if (few.cells.size() < 2 || std::min(a.runningText.size(), b.runningText.size()) > 1) return false;
  const int32_t same = page.avgLineSize / 3;
  return std::ranges::all_of(few.cells, [&](const zqSegm& cell) {
    const auto meets = [&](const zqSegm& other) { return segm::Overlap(cell, other); };
    const auto aligned = [&](const zqSegm& other) {
      return meets(other) &&
             (std::abs(cell.start - other.start) <= same || std::abs(cell.end - other.end) <= same ||
              std::abs(segm::Middle(cell) - segm::Middle(other)) <= same);
    };
    return std::ranges::count_if(many.cells, meets) == 1 && std::ranges::any_of(many.cells, aligned);
  });
}

/// Whether another rule follows after a row or two.
bool HasRuleBelow(const zqRegionPage& page, const zqRect& bounds, const zqSegm& rule) {
  const zqSegm below(rule.end + 1, Widened(rule, Times(page.avgLineSize, kReach)).end);
  return std::ranges::any_of(PayloadsOf<zqBeam>(page.rulingLines.get()), [&](const zqBeam& beam) {
    return !beam.disabled && beam.Runs(true) && below.IsValInside(beam.rect.top) &&
           2 * zqXProjOverlap(beam.rect, bounds) > bounds.Width();
  });
}

}  // namespace

bool ColumnsGoOnAcross(const zqRegionPage& page, const zqRect& bounds, const zqSegm& gap) {
  const zqSegm reach = Widened(gap, Times(page.avgLineSize, kReach));
  return HaveSameColumns(page, NearestRow(page, {reach.start, gap.start, bounds.left, bounds.right}, false),
                         NearestRow(page, {gap.end, reach.end, bounds.left, bounds.right}, true));
}

bool IsBelowHead(const zqRegionPage& page, const zqRect& bounds, const zqSegm& rule) {
  return ColumnsGoOnAcross(page, bounds, rule) && !HasRuleBelow(page, bounds, rule);
}

bool ColumnsGoOnBeside(const zqRegionPage& page, const zqRect& bar) {
  return ColumnsGoOnAcross(page, bar, {bar.bottom, bar.bottom}) ||
         ColumnsGoOnAcross(page, bar, {bar.top, bar.top});
}

bool HoldsTable(const zqRegionPage& page, const zqRect& area) {
  constexpr int32_t kFewestRows = 3;
  CellRow last;
  zqRect rest = area;
  for (int32_t same = 1; same < kFewestRows;) {
    const CellRow next = NearestRow(page, rest, true);
    if (next.cells.empty()) return false;
    same = HaveSameColumns(page, last, next) ? same + 1 : 1;
    rest.top = next.bottom;
    last = next;
  }
  return true;
}
