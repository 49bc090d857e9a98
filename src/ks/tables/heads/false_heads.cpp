/*
 * Takes the header mark from cells and never sets it. UnheadNameless and UnheadSections read the
 * marks that cells already have, so heads must be marked before they run, and a change to one
 * cell's mark can alter what they decide for others. UnheadNamedValues goes by the lines within
 * the cells instead, and ignores earlier marks.
 */
#include "ks/tables/heads/false_heads.h"

#include <algorithm>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "foundation/list_labels.h"
#include "ks/common/sentences.h"
#include "ks/common/value_names.h"
#include "ks/tables/heads/cell_looks.h"
#include "ks/tables/heads/lists_in_tables.h"
#include "ks/tables/table_content.h"
#include "ks/text/paragraphs/sort_lines.h"
#include "model/table.h"
#include "model/table_cell.h"
#include "model/text_line.h"

namespace head_cells {
namespace {

/// Whether a first cell is empty or has nothing but bullets.
bool IsNameless(zqTableCell& cell) {
  if (cell.FirstKid() == nullptr) return true;
  const std::wstring text = TextOf(cell);
  // A cell with content but no text, such as a picture, is not nameless.
  return !text.empty() && std::ranges::all_of(text, [](wchar_t c) { return c == L' ' || IsBulletShape(c); });
}

/// Whether a cell holds a value with its name, which stands above or below it in clearly smaller letters.
/// Below a title in bold ones stands some text.
bool NamesItself(zqTableCell& cell) {
  const std::vector<zqCSO*> lines = ObjectsUnder(cell, zqTypeTextLine);
  const auto names = [&](size_t name, size_t value) {
    auto &small = static_cast<zqTextLine&>(*lines[name]), &large = static_cast<zqTextLine&>(*lines[value]);
    return IsSetAsNameOf(large.AverageScaleY(), small.AverageScaleY()) && !EndsSentence(small) &&
           (name < value || !zqSortLines::IsTitleFont(&large));
  };
  // The name may be the first line, over the second, or the last, under the one before it. A
  // single line has nothing to name.
  return lines.size() > 1 && (names(0, 1) || names(lines.size() - 1, lines.size() - 2));
}

}  // namespace

void UnheadNameless(const zqTable& table, const Cells& cells) {
  std::set<int32_t> rows;  // that have values
  // Gathered before any mark is taken away, so first-row cells that lose theirs below do not turn
  // that row into one with values.
  for (const zqTableCell* cell : cells)
    if (cell->m_colIndex > 0 && !cell->m_header) rows.insert(cell->m_rowIndex);
  const std::optional<int32_t> headless = ListWithoutHeads(cells);
  const bool lists = headless || HoldListsSideBySide(cells);
  const auto end = static_cast<int32_t>(table.NumRows()), width = static_cast<int32_t>(table.NumCols());
  for (zqTableCell* cell : cells) {
    if (headless && cell->m_rowIndex == 0 && cell->m_colIndex >= *headless) cell->SetHeader(false);
    if (!cell->m_header || cell->m_colIndex > 0) continue;
    // The bottom is exclusive, so it equals the number of rows for a cell that reaches the last
    // one. There a cell across the table is a note whatever it says; further up it must be a
    // sentence.
    const bool note = cell->m_rowIndex > 0 && width > 1 && cell->m_colSpan >= width &&
                      (SlotsOf(*cell).bottom == end || IsSentence(TextOf(*cell)));
    if (note || (rows.contains(cell->m_rowIndex) && ((lists && cell->m_rowIndex > 0) || IsNameless(*cell))))
      cell->SetHeader(false);
  }
}

void UnheadSections(const zqTable& table, const Cells& cells) {
  const auto end = static_cast<int32_t>(table.NumRows()), width = static_cast<int32_t>(table.NumCols());
  zqTableCell& first = *cells.front();
  if (!first.m_header || first.m_rowIndex != 0 || width < 2 || first.m_colSpan < width || !first.FirstKid())
    return;
  bool over = false, alone = false, withValues = false;
  for (const auto& [index, row] : FilledRowsOf(cells)) {
    zqTableCell& other = *row.front();
    if (index == 0 || other.m_colIndex > 0 || !LookAlike(other, first)) continue;
    // Nothing follows such a cell that it could name, so it is no sign of sections.
    const bool last = SlotsOf(other).bottom >= end;
    over |= !last && !other.m_header && other.m_colSpan >= width;
    alone |= !last && row.size() == 1;
    withValues |= row.size() > 1;
  }
  // One more name across the table is enough. A name with only empty cells beside it counts only
  // if no row with values begins in the same look: "Vegetables" alone proves nothing if "Apples"
  // beside a 3 looks like it.
  if (over || (alone && !withValues)) first.SetHeader(false);
}

void UnheadNamedValues(const Cells& cells) {
  std::vector<zqTableCell*> named;
  int64_t texts = 0;
  for (zqTableCell* cell : cells) {
    texts += cell->FirstKid() != nullptr;
    if (NamesItself(*cell)) named.push_back(cell);
  }
  // Needs two such cells and more than half of the filled ones: 3 of 5 will do, 2 of 4 will not.
  if (named.size() < 2 || 2 * std::ssize(named) <= texts) return;
  for (zqTableCell* cell : named) cell->SetHeader(false);
}

}  // namespace head_cells
