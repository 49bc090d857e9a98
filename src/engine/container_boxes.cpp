// Boxes drawn onto a page for looking at a result: an annotation around each container, coloured by its kind,
// whose text says what was found there. The script parameter "Draw Container Boxes" switches them on.

#include <array>

#include "engine/entries.h"
#include "engine/struct_data.h"
#include "host/atoms.h"
#include "host/page_holder.h"
#include "model/artifact.h"
#include "model/diagram.h"
#include "model/forms/form_iter.h"
#include "model/forms/form_page.h"
#include "model/page.h"
#include "model/paragraph.h"
#include "model/region.h"
#include "model/table.h"
#include "model/table_cell.h"
#include "model/walk.h"
#include "run/session.h"

namespace {

/// What the parameter asks for.
enum BoxFlag : int32_t { kBlocks = 1, kText = 2, kPolygons = 4 };

// Parts of a colour are fractions of kHostFixedOne: {0, kMost, 0} is green at three quarters of
// its strength.
constexpr HostFixed kOne = kHostFixedOne, kMost = kHostFixedOne / 4 * 3, kHalf = kHostFixedOne / 2;
using Color = std::array<HostFixed, 3>;

struct Box {
  // The order of these members matters, since Describe fills the box from brace lists.
  Color color;
  BoxFlag flag;
  bool inset;  ///< drawn inside the object's own border, so that nested boxes can be told apart
  std::string text;
};

// The three leading blanks part an entry from the one before: Number("Order", 3) gives "   Order =
// 3".
std::string Number(const char* name, int32_t value) {
  return "   " + std::string(name) + " = " + std::to_string(value);
}
std::string Whole(float value) { return std::to_string(zqClampCoord(double{value})); }

// The text is UTF-8, because the values of the direct keys are converted to it. DrawBox relies on
// that when it widens the whole string.
std::string DescribeParagraph(zqParagraph& paragraph) {
  const zqAlign align = paragraph.m_horzAlign;
  // The star stands where the lines are aligned.
  const bool centred = align == zqAlignCenter;
  // With margins 12 and 30, start alignment gives [* 12 30], centred [12 * 30], end [12 30 *] and
  // justified [* 12 30 *].
  std::string text = "   Spacing = [" + Whole(paragraph.m_spaceBefore) + "," + Whole(paragraph.m_spaceAfter) +
                     "]   Margin = [" + (align == zqAlignStart || align == zqAlignJustify ? "* " : "") +
                     Whole(paragraph.m_leftMargin) + (centred ? " * " : " ") +
                     Whole(paragraph.m_rightMargin) +
                     (align == zqAlignEnd || align == zqAlignJustify ? " *" : "") + "]";
  for (int32_t key = 0; key < zqNumDirectKeys; ++key) {
    // Keys that the paragraph does not have are left out, so a missing entry differs from an empty
    // value, which shows as "".
    if (!paragraph.HasDirectKey(static_cast<zqDirectKey>(key))) continue;
    zqTmpStr<char> value;
    UnicodeToUTF8Str(paragraph.GetDirectKey(static_cast<zqDirectKey>(key)), value);
    text += "   " + std::string(StructLibTextKey(key)) + " = \"" + static_cast<const char*>(value) + "\"";
  }
  zqTmpStr<char> vertical, horizontal;
  paragraph.VertAlignName(vertical, zqAlignOwn);
  paragraph.HorzAlignName(horizontal, zqAlignOwn);
  text += std::string("   VertAlign = ") + static_cast<const char*>(vertical) +
          "   HorzAlign = " + static_cast<const char*>(horizontal);
  const auto yes = [](bool is) { return is ? "yes" : "no"; };
  // Two answers: whether the paragraph counts at least one line in m_largeSpaceLines, and whether
  // IsFormattedText holds for it.
  text += std::string("   WST = [") + yes(paragraph.m_largeSpaceLines > 0) + "," +
          yes(paragraph.IsFormattedText(zqAllTypes)) + "]";
  return text + "   Leading = " + Whole(paragraph.m_leading) + "   Indent = " + Whole(paragraph.m_indent);
}

/// False for containers that are not drawn. The order counts the page's regions, tables and figures.
bool Describe(zqContainer& object, int32_t& order, Box& box) {
  const std::string confidence = Number("Confidence", object.GetConfidence(false, zqTypeOwn));
  // Tables and figures within a region are inset, else their border could fall on that of the
  // region.
  const bool inRegion = object.GetMy(zqTypeRegion) != nullptr;
  switch (object.m_type) {
    case zqTypeTable: {
      const auto& table = static_cast<const zqTable&>(object);
      box = {{kOne, kHalf, kOne},
             kBlocks,
             inRegion,
             std::string("Type = Table ") + (table.m_regular ? "<simple>" : "<complex>") +
                 Number("Order", ++order) + confidence +
                 Number("Rows", static_cast<int32_t>(table.NumRows())) +
                 Number("Cols", static_cast<int32_t>(table.NumCols()))};
      return true;
    }
    case zqTypeRegion:
      box = {{0, kMost, 0}, kBlocks, false, "Type = <Region>" + Number("Order", ++order) + confidence};
      return true;
    case zqTypeFigure:
      // Counted before the placement is tested, so a figure in the text uses up a number without a
      // box: a table, such a figure and another table leave boxes with the orders 1 and 3.
      ++order;
      if (static_cast<const zqFigure&>(object).m_placement != zqPlaceBlock)
        return false;  // stands in the text
      box = {{0, kHalf, kOne}, kBlocks, inRegion, "Type = Figure" + Number("Order", order) + confidence};
      return true;
    case zqTypeParagraph:
      box = {{kHalf, kOne, kOne},
             kText,
             true,
             std::string("Type = ") + object.GetTag() + confidence +
                 DescribeParagraph(static_cast<zqParagraph&>(object))};
      return true;
    case zqTypeTableCell: {
      const auto& cell = static_cast<const zqTableCell&>(object);
      // Header and data cells differ in the green part alone, kHalf against kMost.
      box = {{kOne, cell.m_header ? kHalf : kMost, kHalf},
             kText,
             true,
             std::string("Type = ") + (cell.m_header ? "TH" : "TD") + confidence +
                 Number("RowSpan", cell.m_rowSpan) + Number("ColSpan", cell.m_colSpan)};
      return true;
    }
    case zqTypeArtifact: {
      const auto& artifact = static_cast<const zqArtifact&>(object);
      // Artifacts of other kinds get no box.
      if (artifact.m_kind != zqArtPagination) return false;
      box = {{kOne, kOne, kHalf}, kText, true, "Type = Artifact" + confidence + "   Attachment ="};
      for (int32_t side = 0; side < 4; ++side) {
        // Bits 0 to 3 of m_edges stand for T, B, L and R. A value of 5 has bits 0 and 2 and adds "
        // T L"; with none of them set the text ends after the equals sign.
        if ((artifact.m_edges & (1u << side)) != 0) box.text += {' ', "TBLR"[side]};
      }
      return true;
    }
    default:
      return false;
  }
}

// The first match wins, so the order of the tests decides for a type that has more than one of
// these bits. A type with none of them gets zeros, which is black.
Color FormColor(uint32_t type) {
  if ((type & zqFormCombs) != 0) return {0, kMost, 0};
  if ((type & zqFormStrings) != 0) return {0, kHalf, kOne};
  if ((type & zqFormToggles) != 0) return {kOne, kHalf, kOne};
  if ((type & zqFormGenerals) != 0) return {kOne, kOne, kHalf};
  if ((type & zqFormRadioGroups) != 0) return {kOne, kHalf, kHalf};
  if ((type & zqFormToggleGrp) != 0) return {kOne, kMost, kHalf};
  return {};
}

}  // namespace

// Without a polygon the annotation is a square that follows rect. With one, rect is still the
// annotation's rectangle, and the corners are added as vertices.
void zqStructData::DrawBox(HostPage page, const zqRect& rect, const zqOutline* polygon,
                           const int32_t (&color)[3], const std::string& text) {
  const HostRect box = CSCtoPDF(rect);
  const ObxObj annot = HostPageCreateAnnot(
      page, kHostAnnotLast, polygon != nullptr ? SL_Atoms::Polygon_K : SL_Atoms::Square_K, &box);
  const HostAnnotColor rgb{1, {color[0], color[1], color[2], 0}};
  HostAnnotSetColor(annot, &rgb);
  const ObxObj dict = HostAnnotGetObj(annot);
  // A PDF border style: a width of 1 and the style S, a solid line.
  const ObxObj border = HostObjNewDict(m_objDoc, false, 2);
  HostDictPut(border, SL_Atoms::W_K, HostObjNewInteger(m_objDoc, false, 1));
  HostDictPut(border, SL_Atoms::StructureType_K, HostObjNewName(m_objDoc, false, HostAtomFromString("S")));
  HostDictPut(dict, SL_Atoms::BS_K, border);
  if (polygon != nullptr) {
    const ObxObj vertices = HostObjNewArray(m_objDoc, false, 8);
    for (const zqBorderPoint& corner : polygon->GetBorder()) {
      // zqPoint takes the vertical value first, hence y before x. The vertices of a PDF polygon go
      // the other way round, horizontal before vertical, so h is inserted before v.
      const HostPoint p = CSCtoPDF(zqPoint(corner.y, corner.x));
      for (const HostFixed value : {p.h, p.v})
        HostArrayInsert(vertices, kHostArrayEnd, HostObjNewFixed(m_objDoc, false, value));
    }
    HostDictPut(dict, SL_Atoms::Vertices_K, vertices);
  }
  zqTmpStr<char> narrow(text.c_str());
  // The mark has to be set before the conversion, so that the bytes are read as UTF-8.
  narrow.SetUTF8(true);
  zqTmpStr<wchar_t> wide;
  UTF8ToUnicodeStr(narrow, wide);
  ObxObj contents{};
  // If the text cannot be made into an object, the box is still drawn, without contents.
  if (UniStringToObj(wide, contents)) HostDictPut(dict, SL_Atoms::Contents_K, contents);
}

void zqStructData::DrawContainerBoxes(zqCSO* root, int32_t page) {
  // A sum of BoxFlag values. 1 draws blocks, 3 adds text, and 5 draws blocks along their outlines.
  // 4 alone draws nothing, because no box carries kPolygons as its flag.
  const int32_t wanted = Parameter("Draw Container Boxes");
  if (wanted == 0 || HasCallbacks() || root == nullptr) return;
  const CSmartPDPage holder(HostDocAcquirePage(m_doc, page));
  int32_t order = 0;
  zqTreeWalk walk(root);
  while (zqCSO* object = walk.Next()) {
    Box box;
    // Describe comes before the test of the flag, because it also counts the order. A table thus
    // has the same number whether or not other kinds are drawn.
    if (!object->IsOfType(zqAnyContainer) || !Describe(static_cast<zqContainer&>(*object), order, box) ||
        (wanted & box.flag) == 0) {
      continue;
    }
    // A copy, so that the inset below leaves the object's own rectangle as it is.
    zqRect rect = *object->GetRect(zqPathVisible);
    if (!rect.IsValid()) continue;
    constexpr int32_t inset = 10;
    // Applied only where something remains: a width of 21 from 100 to 121 shrinks to 110 to 111,
    // while a side of 20 or less leaves the whole rectangle unchanged. The members go top, bottom,
    // left, right.
    if (box.inset && rect.bottom - rect.top > 2 * inset && rect.right - rect.left > 2 * inset)
      rect = {rect.top + inset, rect.bottom - inset, rect.left + inset, rect.right - inset};
    const zqOutline* const outline = (wanted & kPolygons) != 0 ? object->GetOutline(zqPathVisible) : nullptr;
    // An outline that is empty or a plain rectangle falls back to the square.
    const bool polygon = outline != nullptr && !outline->IsEmpty() && !outline->IsRect();
    DrawBox(holder.page, rect, polygon ? outline : nullptr, {box.color[0], box.color[1], box.color[2]},
            box.text);
  }
}

// For form pages any value of the parameter but 0 draws all the boxes; its bits are not looked at.
void zqStructData::DrawContainerBoxes(zqFormPage* formPage, int32_t page) {
  if (Parameter("Draw Container Boxes") == 0 || HasCallbacks() || formPage == nullptr) return;
  const CSmartPDPage holder(HostDocAcquirePage(m_doc, page));
  int32_t order = 0;
  for (const auto* object : zqFormObjects<zqNamedFormObject>(*formPage, zqFormFields | zqFormToggleGroups)) {
    // Stands before the order is counted, so a field without a valid rectangle takes no number
    // here, unlike the figures in the text above.
    if (!object->m_rect.IsValid()) continue;
    const Color color = FormColor(object->m_type);
    std::string text = std::string("Type = ") + object->GetTypeString() + Number("Order", ++order) +
                       Number("Confidence", object->m_confidence);
    // Only toggles have a shape. One with a shape other than these three gets no entry for it.
    if (const auto* toggle = dynamic_cast<const zqToggleField*>(object)) {
      if (toggle->m_shape == zqBoxOval) text += " Shape = Oval";
      if (toggle->m_shape == zqBoxSquare) text += " Shape = Square";
      if (toggle->m_shape == zqBoxDiamond) text += " Shape = Diamond";
    }
    DrawBox(holder.page, object->m_rect, nullptr, {color[0], color[1], color[2]}, text);
  }
}
