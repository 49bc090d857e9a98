#include "ks/tables/white_space/centred_rows.h"

#include <algorithm>
#include <cstdlib>
#include <set>

#include "ks/common/texts.h"
#include "model/text_line.h"

namespace wst {
namespace {

using Rows = std::span<zqWSTLine>;

int32_t BaselineOf(const zqWSTText& text) { return static_cast<int32_t>(text.line->BaseLine(false)); }
int32_t StepBetween(const zqWSTLine& upper, const zqWSTLine& lower) {
  return BaselineOf(*std::ranges::min_element(lower.lines, {}, BaselineOf)) -
         BaselineOf(*std::ranges::max_element(upper.lines, {}, BaselineOf));
}

/// The text of some rows in one column. High letters and low ones tell nothing of its place, so it reaches
/// from its first baseline to its last.
struct Cell {
  zqSegm column, baselines;
  bool hasWord;
};

std::vector<Cell> CellsOf(Rows rows) {
  std::vector<Cell> cells;
  for (const zqWSTLine& row : rows) {
    for (const zqWSTText& text : row.lines) {
      Cell cell{
          text.rect.XProj(), {BaselineOf(text), BaselineOf(text)}, HasLongWord(View(WideTextOf(*text.line)))};
      std::erase_if(cells, [&](const Cell& other) {
        if (!Overlap(other.column, cell.column)) return false;
        cell.column.Enclose(other.column);
        cell.baselines.Enclose(other.baselines);
        cell.hasWord |= other.hasWord;
        return true;
      });
      cells.push_back(cell);
    }
  }
  return cells;
}

enum class Middles { kOne, kShared, kApart };

/// Whether cells of unlike height share their middle. The higher ones have words: a fraction does it, too.
Middles Compare(Rows rows) {
  if (rows.size() == 1) return Middles::kOne;
  const std::vector<Cell> cells = CellsOf(rows);
  const zqSegm& first = cells.front().baselines;
  bool unlike = false;
  for (const auto& [column, baselines, hasWord] : cells) {
    if (Apart(Middle(baselines), Middle(first)) > rows.front().height / 6) return Middles::kApart;
    const int32_t higher = Length(baselines) - Length(first);
    unlike |= std::abs(higher) > rows.front().height / 2 && (higher > 0 ? hasWord : cells.front().hasWord);
  }
  return unlike ? Middles::kShared : Middles::kOne;
}

struct Group {
  Rows rows;
  Middles middles;
};

/// The rows from one to the next that stands farther off than so much.
std::vector<Group> GroupsOf(zqLineMatrix& matrix, int32_t step) {
  constexpr int32_t kRounding = 1;  // units
  std::vector<Group> groups;
  for (size_t first = 0, end = 1; first < matrix.size(); first = end++) {
    while (end < matrix.size() && StepBetween(matrix[end - 1], matrix[end]) <= step + kRounding) ++end;
    const Rows rows = Rows(matrix).subspan(first, end - first);
    groups.push_back({rows, Compare(rows)});
  }
  return groups;
}

}  // namespace

bool AreCentredCells(zqLineMatrix lines) { return Compare(lines) == Middles::kShared; }

void JoinCentredRows(zqLineMatrix& matrix) {
  constexpr ptrdiff_t kFewest = 3;  // fewer may stand so by chance, as the parts of a fraction do
  std::set<int32_t> steps;
  for (size_t row = 1; row < matrix.size(); ++row)
    if (const int32_t step = StepBetween(matrix[row - 1], matrix[row]); step < 2 * matrix[row].height)
      steps.insert(step);
  // The lines of a cell stand twice as far apart as it stands from its neighbour's, where that has one more
  // or less. So the smallest step may leave rows in pieces that a larger one joins, too.
  std::vector<Group> best;
  ptrdiff_t most = kFewest - 1;
  for (const int32_t step : steps) {
    std::vector<Group> groups = GroupsOf(matrix, step);
    const ptrdiff_t shared = std::ranges::count(groups, Middles::kShared, &Group::middles);
    if (shared <= most || std::ranges::count(groups, Middles::kApart, &Group::middles) > 0) continue;
    most = shared;
    best = std::move(groups);
  }
  if (best.empty()) return;

  zqLineMatrix joined;
  for (const auto& [rows, middles] : best) {
    if (CellsOf(rows).size() < 2) {
      joined.insert(joined.end(), rows.begin(), rows.end());
      continue;
    }
    zqWSTLine& whole = joined.emplace_back(rows.front());
    for (const zqWSTLine& row : rows.subspan(1)) {
      whole.lines.insert(whole.lines.end(), row.lines.begin(), row.lines.end());
      Grow(whole.bounds, row.bounds);
    }
    whole.centerY = Middle(whole.bounds.YProj());
    whole.centred = middles == Middles::kShared;
  }
  matrix = std::move(joined);
}

}  // namespace wst
