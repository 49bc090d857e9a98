#include <string_view>

#include "host/atoms.h"
#include "host/dict_access.h"
#include "host/object_read.h"
#include "model/artifact.h"
#include "model/diagram.h"
#include "model/paragraph.h"
#include "pdfio/cso_attr.h"

using namespace SL_Atoms;

namespace {

/// A page is a few columns wide; a file that says more is wrong.
constexpr int32_t kMostColumns = 100;

bool ReadColumns(const zqCSOAttr& attr, zqContainer& container, ObxObj layout) {
  const int32_t count = container.NumColumns();
  for (int32_t i = 0; i < count; ++i) {
    int32_t width = 0, gap = 0;
    const bool last = i + 1 == count;
    if (!attr.GetColumnValue(layout, ColumnWidths_K, i, width)) return false;
    if (!last && !attr.GetColumnValue(layout, ColumnGap_K, i, gap)) return false;
    container.SetColumnWidth(i, width, false);
    if (!last) container.SetColumnGap(i, gap, false);
  }
  return true;
}

/// Quarter turns; 1 for any slant.
int32_t GlyphTurn(int32_t degrees) {
  switch ((degrees % 360 + 360) % 360) {
    case 0:
      return 0;
    case 180:
      return 2;
    case 270:
      return 3;
    default:
      return 1;
  }
}

}  // namespace

void zqCSOAttr::GetContainerData(zqContainer* container, ObxObj layout, ObxObj list) {
  zqContainer& c = *container;
  c.m_storedRole = HostAtomFromString(c.GetTag());
  zqListNumberingType numbering{};
  if (GetListNumAttr(list, ListNumbering_K, numbering)) c.SetListNumberingType(numbering, false);
  int32_t number = 0;
  if (GetLongAttr(list, ListFirstIndex_K, number) && number >= 0) c.SetListNumberingIndex(number, false);

  zqWritingMode mode{};
  if (GetWrtModeAttr(layout, WritingMode_K, mode)) c.SetWritingMode(mode, false);
  if (GetLongAttr(layout, ColumnCount_K, number)) {
    if (!c.SetNumColumns(number > kMostColumns ? 0 : number)) return;
    if (!ReadColumns(*this, c, layout)) c.SetNumColumns(0);
    c.SetModified(false);
  }

  if (std::string_view(c.m_tag) != "StyleSpan") return;
  GetDistAttr(layout, BLShift_K, c.m_baselineShift);
  GetDistAttr(layout, Leading_K, c.m_lineHeight);
  GetDecoAttr(layout, Decoration_K, c.m_decoration);
  if (GetLongAttr(layout, GOV_K, number)) c.m_glyphOrient = GlyphTurn(number);
  c.SetModified(false);
}

bool zqCSOAttr::GetColumnValue(ObxObj dict, HostAtom key, int32_t index, int32_t& out) const {
  ObxObj value{};
  if (!ObxDictGetIfKnown(dict, key, &value)) return false;
  if (hostIs(value, kHostArray)) {
    if (index < 0 || index >= HostArrayGetLength(value)) return false;
    value = HostArrayGet(value, index);
  }
  float length = 0;
  if (!SetDist(value, length) || length < 0) return false;
  out = zqClampCoord(length + 0.5f);
  return true;
}

bool zqCSOAttr::GetParagraphData(zqParagraph* paragraph, ObxObj layout) {
  zqParagraph& p = *paragraph;
  GetContainerData(paragraph, layout, HostObjNewNull());
  zqTmpStr<char> tag;
  if (!p.TagName(tag)) return false;
  p.m_storedRole = HostAtomFromString(tag);

  zqAlign align = zqAlignStart;
  GetAlignAttr(layout, TextAlign_K, align);
  p.SetHorzAlign(align, false);
  float indent = 0, length = 0;
  if (GetDistAttr(layout, Indent_K, indent)) p.SetIndent(indent, false);
  if (GetDistAttr(layout, Leading_K, length)) p.SetLeading(length, false);
  if (GetDistAttr(layout, FirstMargin_K, length)) p.SetLeftMargin(length, false);
  if (GetDistAttr(layout, LastMargin_K, length)) p.SetRightMargin(length, false);
  if (GetDistAttr(layout, SpaceBefore_K, length)) p.SetSpaceBefore(length, false);
  if (GetDistAttr(layout, SpaceAfter_K, length)) p.SetSpaceAfter(length, false);
  // The document counts the start from where the lines begin, the engine from where the first one does.
  if (indent < 0) p.SetLeftMargin(p.m_leftMargin + indent, false);
  return true;
}

void zqCSOAttr::GetPlacementData(zqDiagram* diagram, ObxObj layout) {
  zqDiagram& d = *diagram;
  GetContainerData(diagram, layout, HostObjNewNull());
  zqRect box;
  if (GetRectAttr(layout, BBox_K, box)) d.SetRect(box, zqPathBoth);
  zqAlign align = zqAlignStart;
  GetAlignAttr(layout, InlineAlign_K, align);
  d.SetHorzAlign(align, false);
  zqPlacement placement = zqPlaceInline;
  GetPlaceAttr(layout, Placement_K, placement);
  d.SetPlacement(placement, false);
  float length = 0;
  if (GetDistAttr(layout, FirstMargin_K, length)) d.SetLeftMargin(length, false);
  if (GetDistAttr(layout, LastMargin_K, length)) d.SetRightMargin(length, false);
  if (GetDistAttr(layout, SpaceBefore_K, length)) d.SetSpaceBefore(length, false);
  if (GetDistAttr(layout, SpaceAfter_K, length)) d.SetSpaceAfter(length, false);
}

bool zqCSOAttr::GetArtifactData(zqArtifact* artifact, ObxObj element) {
  zqArtifact& a = *artifact;
  GetContainerData(artifact, HostObjNewNull(), HostObjNewNull());
  zqRect box;
  if (GetRectAttr(element, BBox_K, box)) a.SetRect(box, zqPathBoth);
  GetArtAttr(element, Type_K, a.m_kind);
  if (a.m_kind == zqArtPagination || a.m_kind == zqArtBackground) GetDirAttr(element, Attach_K, a.m_edges);
  a.SetModified(false);
  return true;
}
