#include <algorithm>
#include <utility>
#include <vector>

#include "host/atoms.h"
#include "host/dict_access.h"
#include "host/object_read.h"
#include "model/table_cell.h"
#include "pdfio/cso_attr.h"

using namespace SL_Atoms;

namespace {

constexpr zqDirection kSides[] = {zqDirTop, zqDirBottom, zqDirLeft, zqDirRight};

/// While it lives, attributes go where the user wants those of tables.
class TablePlace {
 public:
  explicit TablePlace(zqPDFBase& base) : m_base(base), m_general(base.GetInlineElements(true)) {
    base.SetInlineElements(true, base.GetInlineElements(false));
  }
  ~TablePlace() { m_base.SetInlineElements(true, m_general); }
  TablePlace(const TablePlace&) = delete;
  TablePlace& operator=(const TablePlace&) = delete;

 private:
  zqPDFBase& m_base;
  const bool m_general;
};

/// Gives the cell table attributes of its own: a dictionary that came with the document may serve other cells
/// too. The spans can be left out.
void MakeOwnTableAttrs(zqTableCell& cell, HostObjDoc document, bool withSpans) {
  ObxObj old{};
  if (!cell.GetAttrObj(Table_K, old)) return;
  std::vector<std::pair<HostAtom, ObxObj>> rest;
  HostObjEnum(
      old,
      [](ObxObj key, ObxObj value, void* data) -> HostBool {
        static_cast<decltype(rest)*>(data)->emplace_back(HostObjGetName(key), value);
        return 1;
      },
      &rest);
  if (!withSpans)
    std::erase_if(rest,
                  [](const auto& entry) { return entry.first == RowSpan_K || entry.first == ColSpan_K; });
  cell.DeleteAttrObj(Table_K);
  if (std::all_of(rest.begin(), rest.end(), [](const auto& entry) { return entry.first == Owner_K; })) return;
  const ObxObj own = cell.CreateAttrObj(document, Table_K);
  for (const auto& [key, value] : rest) HostDictPut(own, key, value);
}

}  // namespace

bool zqCSOAttr::SetBorderAttr(zqCSO& cell, HostAtom key, bool same,
                              const std::array<ObxObj, 4>& sides) const {
  if (same) return SetAttr(cell, Layout_K, key, sides[0]);
  const ObxObj array = HostObjNewArray(TargetDoc(), 0, 4);
  if (!hostIs(array, kHostArray)) return false;
  for (int32_t k = 0; k < 4; ++k) HostArrayPut(array, k, sides[static_cast<size_t>(k)]);
  return SetAttr(cell, Layout_K, key, array);
}

bool zqCSOAttr::SetInheritableCellData(zqCSO* object) {
  if (!object->IsOfType(zqTypeTableCell)) return true;
  auto& cell = static_cast<zqTableCell&>(*object);
  const TablePlace place(*this);
  if (cell.m_vertAlign > zqAlignNone && !SetAlignAttr(cell, Layout_K, BlockAlign_K, cell.m_vertAlign))
    return false;
  if (cell.m_horzAlign > zqAlignNone && !SetAlignAttr(cell, Layout_K, InlineAlign_K, cell.m_horzAlign))
    return false;

  std::array<ObxObj, 4> colors{}, styles{}, widths{};
  bool colored = false, drawn = false, wide = false;
  for (size_t k = 0; k < 4; ++k) {
    zqColor color;
    colored |= cell.BorderColor(kSides[k], color);
    const zqLineStyle style = cell.BorderStyle(kSides[k]);
    const float width = cell.BorderWidth(kSides[k]);
    drawn |= style != zqLineNone;
    wide |= width != 0;
    if (!MakeColor(color, colors[k]) || !MakeStyle(style, styles[k]) ||
        !MakeDist(width, kEighths, widths[k])) {
      return false;
    }
  }
  return (!colored || SetBorderAttr(cell, BorderColor_K, cell.BorderColorSame(), colors)) &&
         (!drawn || SetBorderAttr(cell, BorderStyle_K, cell.BorderStyleSame(), styles)) &&
         (!wide || SetBorderAttr(cell, BorderThickness_K, cell.BorderWidthSame(), widths));
}

bool zqCSOAttr::SetTableCellData(zqTableCell* cell) {
  zqTableCell& c = *cell;
  MakeOwnTableAttrs(c, TargetDoc(), false);
  const TablePlace place(*this);
  const auto length = [](int32_t units) { return static_cast<float>(std::max(units, 0)); };
  zqColor background;
  return (c.m_rowSpan == 1 || SetLongAttr(c, Table_K, RowSpan_K, c.m_rowSpan)) &&
         (c.m_colSpan == 1 || SetLongAttr(c, Table_K, ColSpan_K, c.m_colSpan)) &&
         SetDistAttr(c, Layout_K, Width_K, length(c.CellWidth()), kEighths) &&
         SetDistAttr(c, Layout_K, Height_K, length(c.CellHeight()), kEighths) &&
         (!c.BackgroundColor(background) || SetColorAttr(c, Layout_K, BackgroundColor_K, background));
}

bool zqCSOAttr::SetHeaderScope(zqTableCell& cell, HostAtom scope) {
  ObxObj known{};
  if (cell.GetAttribute(Scope_K, known, Table_K) || cell.GetAttribute(Headers_K, known, Table_K)) return true;
  MakeOwnTableAttrs(cell, TargetDoc(), true);
  const TablePlace place(*this);
  return SetNameAttr(cell, Table_K, Scope_K, scope);
}

void zqCSOAttr::GetTableCellData(zqTableCell* cell, ObxObj layout, ObxObj table) {
  zqTableCell& c = *cell;
  GetContainerData(cell, layout, HostObjNewNull());
  int32_t span = 1;
  c.m_rowSpan = GetLongAttr(table, RowSpan_K, span) ? std::max(span, 1) : 1;
  c.m_colSpan = GetLongAttr(table, ColSpan_K, span) ? std::max(span, 1) : 1;
  c.SetModified(false);

  float length = 0;
  if (GetDistAttr(layout, Width_K, length)) {
    c.m_widthFixed = true;
    c.m_width = zqClampCoord(length + 0.5f);
  }
  if (GetDistAttr(layout, Height_K, length)) {
    c.m_heightFixed = true;
    c.m_height = zqClampCoord(length + 0.5f);
  }
  zqAlign align = zqAlignBefore;
  GetAlignAttr(layout, BlockAlign_K, align);
  c.SetVertAlign(align, false);
  align = zqAlignStart;
  GetAlignAttr(layout, InlineAlign_K, align);
  c.SetHorzAlign(align, false);
  zqColor background;
  GetColorAttr(layout, BackgroundColor_K, background);
  c.SetBackgroundColor(background, false);

  for (int32_t k = 0; k < 4; ++k) {
    const zqDirection side = kSides[k];
    ObxObj value{};
    zqColor color;
    if (GetBorderObj(layout, BorderColor_K, k, kHostArray, value)) SetColor(value, color);
    c.SetBorderColor(side, color, false);
    zqLineStyle style = zqLineNone;
    if (GetBorderObj(layout, BorderStyle_K, k, kHostName, value)) SetStyle(value, style);
    c.SetBorderStyle(side, style, false);
    float width = 0;
    if (GetBorderObj(layout, BorderThickness_K, k, kHostReal, value)) SetDist(value, width);
    c.SetBorderWidth(side, width, false);
  }
}

bool zqCSOAttr::GetBorderObj(ObxObj dict, HostAtom key, int32_t side, HostObjKind kind, ObxObj& out) {
  if (!ObxDictGetIfKnown(dict, key, &out)) return false;
  if (hostArrayLength(out) == 4) out = HostArrayGet(out, side);
  return hostIs(out, kind) || (kind == kHostReal && hostIs(out, kHostInteger));
}
