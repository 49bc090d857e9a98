// Who heads whom in the tables of a document. The last change to its tree: the analysis reckons with rows
// that hang in their table.

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "engine/struct_data.h"
#include "host/atoms.h"
#include "model/obj_iter.h"
#include "model/table.h"
#include "model/table_cell.h"
#include "model/walk.h"

namespace {

using Cells = std::vector<zqTableCell*>;

struct Row {
  zqCSO* object;
  Cells cells;
  bool band = false;  ///< one cell over all columns

  bool Has(bool header) const {
    return std::ranges::any_of(cells, [=](const zqTableCell* cell) { return cell->m_header == header; });
  }
};

/// The rows that hang in the table itself.
std::vector<Row> RowsOf(zqTable& table) {
  std::vector<Row> rows;
  for (zqCSO* kid = table.FirstKid(true); kid != nullptr; kid = kid->Next(true)) {
    if (!kid->IsOfType(zqTypeTableRow)) continue;
    rows.push_back({kid, {}});
    zqObjBag_It<zqCSO> cells(*kid, zqTypeTableCell, zqTypeTable);
    Row& row = rows.back();
    while (zqCSO* cell = cells++) row.cells.push_back(static_cast<zqTableCell*>(cell));
    row.band = row.cells.size() == 1 && table.NumCols() > 1 &&
               std::cmp_equal(row.cells.front()->m_colSpan, table.NumCols());
  }
  return rows;
}

/// How many rows at the top hold nothing but headers. No cell may reach from them into the others.
size_t CountHeadRows(const std::vector<Row>& rows) {
  size_t heads = 0, reach = 0;
  for (size_t i = 0; i < rows.size() && rows[i].Has(true) && !rows[i].Has(false); ++i) {
    for (const zqTableCell* cell : rows[i].cells)
      reach = std::max(reach, i + static_cast<size_t>(std::max(cell->m_rowSpan, 1)));
    if (reach <= i + 1) heads = i + 1;
  }
  // A band right below the heads names the rows down to the next band, and no column. One at the foot of the
  // table is a note.
  bool hasBands = false;
  for (size_t i = heads; i + 1 < rows.size(); ++i) hasBands |= rows[i].band;
  while (hasBands && heads > 0 && rows[heads - 1].band) --heads;
  return heads;
}

/// Puts rows that follow each other into sections that are no larger than an array of kids may be.
bool PutIntoSections(const char* tag, const Row* first, const Row* end) {
  constexpr size_t kMostRows = 1000;
  for (; first != end;) {
    auto made = std::make_unique<zqContainer>(tag, zqTypeContainer, true);
    if (!first->object->InsertBefore(made.get())) return false;
    zqContainer* const section = made.release();
    for (size_t n = 0; n < kMostRows && first != end; ++n, ++first)
      if (!section->Append(first->object)) return false;
  }
  return true;
}

}  // namespace

bool zqStructData::NameTableHeads(zqCSO* document) {
  std::vector<zqTable*> tables;
  zqTreeWalk walk(document, zqAnyDepth, true);
  while (zqCSO* object = walk.Next())
    if (object->IsOfType(zqTypeTable)) tables.push_back(static_cast<zqTable*>(object));

  for (zqTable* table : tables) {
    const std::vector<Row> rows = RowsOf(*table);
    if (std::ranges::none_of(rows, [](const Row& row) { return row.Has(true); })) continue;
    const size_t heads = CountHeadRows(rows);
    for (size_t i = 0; i < rows.size(); ++i) {
      // Amid the others, too, a row of headers alone stands over what follows.
      const bool headsRow = rows[i].Has(false);
      for (zqTableCell* cell : rows[i].cells)
        if (cell->m_header && !SetHeaderScope(*cell, headsRow ? SL_Atoms::Row_K : SL_Atoms::Column_K))
          return false;
    }
    // A head needs a body.
    if (heads < rows.size() && (!PutIntoSections("THead", rows.data(), rows.data() + heads) ||
                                !PutIntoSections("TBody", rows.data() + heads, rows.data() + rows.size())))
      return false;
  }
  return true;
}
