/*
 * Sets alignment, background and borders on table cells, one page at a time. Initialize gathers
 * the page's borders and filled paths once, and Process reads both for each cell, so it has to run
 * between Initialize and Finalize. Finalize drops these caches and then evens out the columns of
 * regular tables, which needs the alignment that Process has left in the cells. In form mode cells
 * get their alignment alone.
 */
#include "ks/tables/cells/table_attributes.h"

#include <algorithm>
#include <array>
#include <map>

#include "foundation/complex.h"
#include "ks/common/geometry.h"
#include "ks/common/object_cache.h"
#include "ks/tables/table_content.h"
#include "ks/text/lines/line_tools.h"
#include "model/graphic.h"
#include "model/table.h"
#include "model/table_cell.h"
#include "model/text_run.h"

namespace {

/// Around the cell's annotations and its text down to the baselines.
zqRect GetTextRect(zqTableCell& cell) {
  zqRect all;
  for (zqCSO* object : ObjectsUnder(cell, zqTypeTextRun | zqTypeAnnot)) {
    zqRect rect = VisibleRectOf(*object);
    // Tails below the baseline would make text look lower in its cell than it stands.
    if (object->IsOfType(zqTypeTextRun))
      object->SetAfter(static_cast<zqTextRun*>(object)->BaseLine(true), &rect);
    all.Enclose(rect);
  }
  return all;
}

/// To which of three places text keeps, by the room that it leaves at both ends. Text that fills the cell
/// starts it.
zqAlign AlignByMargins(const zqSegm& cell, const zqSegm& text, const std::array<zqAlign, 3>& places) {
  // A twentieth of the cell. Less room than that counts as none, and so does text that sticks out.
  const int64_t slack = segm::WideLength(cell) / 20;
  const auto margin = [slack](int64_t room) { return room < slack ? 0 : room; };
  const int64_t leading = margin(int64_t{text.start} - cell.start),
                trailing = margin(int64_t{cell.end} - text.end);
  // In a cell from 0 to 1000 the slack is 50. Text from 700 to 980 leaves 700 and 0, so it is at
  // the end. Text from 300 to 700 leaves 300 twice, which is centred. Text from 100 to 850 leaves
  // 100 and 150, no more than 250 together, so it counts as filling the cell and goes to the
  // start.
  if (2 * trailing < leading) return places[2];
  return 2 * leading < trailing || leading + trailing <= 5 * slack ? places[0] : places[1];
}

zqAlign AlignOfLines(zqTableCell& cell) {
  zqAlign align = zqAlignNone;
  bool centred = true;
  float start = 0, end = 0, indent = 0, advance = 0;
  // A single line shows nothing about how lines are set against each other, so the caller falls
  // back on the margins.
  const bool known = cell.NumDescendentsOfType(zqTypeTextLine) > 1 &&
                     cell.GetAlignment(align, centred, true, true, start, end, indent, advance);
  return known ? align : zqAlignNone;
}

void GetAlignment(zqTableCell& cell) {
  const zqRect text = GetTextRect(cell), rect = VisibleRectOf(cell);
  // A cell without text or annotations keeps the alignment it has.
  if (!text.IsValid()) return;
  const zqEdges edges = cell.Edges();
  zqAlign along = AlignOfLines(cell);
  if (along == zqAlignNone) {
    along = AlignByMargins({edges.Start(rect), edges.End(rect)}, {edges.Start(text), edges.End(text)},
                           {zqAlignStart, zqAlignCenter, zqAlignEnd});
  }
  cell.SetHorzAlign(along, true);
  cell.SetVertAlign(
      AlignByMargins({edges.Before(rect), edges.After(rect)}, {edges.Before(text), edges.After(text)},
                     {zqAlignBefore, zqAlignMiddle, zqAlignAfter}),
      true);
}

/// The colour that shows on three quarters of the cell when all fills are painted.
void GetBackground(zqTableCell& cell, const zqObjectCache& fills) {
  const zqRect rect = VisibleRectOf(cell);
  std::map<std::array<uint8_t, 3>, zqComplex> showing;
  for (zqCSO* fill : fills.In(rect, 0)) {
    const zqComplex* shape = fill->GetComplex(zqPathVisible);
    if (!shape) continue;
    zqComplex piece = *shape;
    piece &= rect;
    std::array<uint8_t, 3> rgb{};
    fill->m_fillColor.GetRGB(rgb[0], rgb[1], rgb[2]);
    // What is painted later hides the other colours below it, so the areas of different colours
    // never overlap. Pieces of the same colour add up, even if they are separate paths.
    for (auto& [color, area] : showing)
      if (color != rgb) area -= piece;
    showing[rgb] += piece;
    std::erase_if(showing, [](const auto& entry) { return entry.second.IsEmpty(); });
  }
  for (const auto& [rgb, area] : showing)
    if (area.Area() >= rect.Area() - (rect.Area() + 3) / 4)
      return cell.SetBackgroundColor(true, rgb[0], rgb[1], rgb[2], true);
}

void FixRegularTableAlignment(zqTable& table) {
  table.CalculateRegular();
  if (!table.m_regular) return;
  std::vector<std::vector<zqTableCell*>> columns(table.NumCols());
  for (zqTableRow* row : RowsUnder(table)) {
    const std::vector<zqTableCell*> cells = CellsUnder(*row);
    // Cells are matched to columns by their place in the row. Heads neither vote nor change.
    for (size_t i = 0; i < std::min(cells.size(), columns.size()); ++i)
      if (!cells[i]->m_header) columns[i].push_back(cells[i]);
  }
  for (const std::vector<zqTableCell*>& column : columns) {
    const auto count = [&](zqAlign align) {
      return std::ranges::count(column, align, &zqTableCell::m_horzAlign);
    };
    zqAlign commonest = zqAlignStart;
    // On a tie the earlier one stays: with two cells at the start and two centred, the column goes
    // to the start.
    for (const zqAlign other : {zqAlignCenter, zqAlignEnd})
      if (count(other) > count(commonest)) commonest = other;
    // Nothing to do where no cell has one of the three alignments, as in an empty column, or where
    // all agree already.
    if (count(commonest) == 0 || count(commonest) == std::ssize(column)) continue;
    for (zqTableCell* cell : column) cell->SetHorzAlign(commonest, true);
  }
}

}  // namespace

zqTableAttrKS::zqTableAttrKS(uint32_t onMask, uint32_t exceptMask) : zqTableKS(onMask, exceptMask) {
  m_changes[zqModifyContainer] = zqTypeTableCell;
}

bool zqTableAttrKS::Initialize(zqCSO* page) {
  m_borders.emplace(*page);
  std::vector<zqCSO*> fills = ObjectsUnder(*page, zqAnyPath);
  // A path without a fill colour would otherwise cover the colours below it in GetBackground.
  std::erase_if(fills, [](zqCSO* path) {
    return !static_cast<zqGraphic*>(path)->m_filled || !path->m_fillColor.IsSet();
  });
  m_fills.emplace(std::move(fills));
  return true;
}

bool zqTableAttrKS::Process(zqCSO* object) {
  zqCSO* table = object->GetMy(zqTypeTable);
  if (!table || !object->IsOfType(zqTypeTableCell) || !VisibleRectOf(*object).IsValid()) return true;
  auto& cell = static_cast<zqTableCell&>(*object);
  GetAlignment(cell);
  if (RecognitionMode() == zqModeForm) return true;
  GetBackground(cell, *m_fills);
  m_borders->GetBorders(cell, *table);
  return true;
}

bool zqTableAttrKS::Finalize(zqCSO* page) {
  m_borders.reset();
  m_fills.reset();
  for (zqTable* table : TablesUnder(*page)) FixRegularTableAlignment(*table);
  return true;
}
