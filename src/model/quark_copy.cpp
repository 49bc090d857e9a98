// Content objects into quarks, and quarks into content objects.

#include <memory>

#include "model/annot.h"
#include "model/artifact.h"
#include "model/diagram.h"
#include "model/form_containers.h"
#include "model/graphic.h"
#include "model/paragraph.h"
#include "model/quark.h"
#include "model/region.h"
#include "model/table.h"
#include "model/table_cell.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

// The page sides that have a place in m_borders. DirectionIndex gives -1 for any other direction,
// which is no index once cast to size_t, so the loops over borders go through this list.
constexpr zqDirection kSides[] = {zqDirTop, zqDirBottom, zqDirLeft, zqDirRight};

// The quark has to stand without its run, so visibility is asked now and kept as a flag.
std::unique_ptr<zqCSQ> CopyRun(const zqTextRun& run) {
  auto q = std::make_unique<zqTextRunQ>();
  q->m_text = run.m_text;
  q->m_unicode = run.m_unicode;
  q->m_decoration = run.m_decoration;
  q->m_glyphOrient = run.m_glyphOrient;
  q->m_reversedChars = run.m_reversedChars;
  q->m_visible = run.IsVisible();
  q->m_hSize = run.m_hSize;
  q->m_vSize = run.m_vSize;
  q->m_angle = run.m_angle;
  q->m_angleSum = run.m_angleSum;
  q->m_spaceWidth = run.m_spaceWidth;
  q->m_baseline = run.m_baseline;
  q->m_advance = run.m_advance;
  // A run without bytes leaves m_bytes empty, so AllocateBytes can still fill it later.
  if (run.m_bytes != nullptr && run.m_numBytes > 0)
    q->m_bytes.assign(run.m_bytes.get(), run.m_bytes.get() + run.m_numBytes);
  return q;
}

std::unique_ptr<zqCSQ> CopyGraphic(const zqGraphic& graphic) {
  // One quark class serves paths, lines and rectangles; the type passed here tells them apart.
  auto q = std::make_unique<zqGraphicQ>(graphic.m_type);
  q->m_filled = graphic.m_filled;
  q->m_stroked = graphic.m_stroked;
  q->m_evenOdd = graphic.m_evenOdd;
  q->m_buttCap = graphic.m_buttCap;
  q->m_lineWidth = graphic.m_lineWidth;
  q->m_dashStyle = graphic.m_dashStyle;
  q->m_data = graphic.m_data;
  return q;
}

std::unique_ptr<zqCSQ> CopyAnnot(const zqAnnot& annot) {
  auto q = std::make_unique<zqAnnotQ>();
  q->m_kind = annot.m_kind;
  q->m_objectNumber = annot.m_objectNumber;
  q->m_hidden = annot.m_hidden;
  q->m_maxLength = annot.m_maxLength;
  q->m_fullName = annot.m_fullName;
  q->m_fieldGroup = annot.m_fieldGroup;
  q->m_exportValue = annot.m_exportValue;
  q->m_shortDesc = annot.m_shortDesc->text;
  q->m_quads = annot.m_quads;
  return q;
}

// Fills in only what a cell has beyond other containers; CopyContainer adds tag, area and direct
// keys. Width and height come from the cell's methods, and SetCell later writes them into a new
// cell as fixed sizes.
std::unique_ptr<zqContainQ> CopyCell(zqTableCell& cell) {
  auto q = std::make_unique<zqTableCellQ>("");
  q->m_header = cell.m_header;
  q->m_rowSpan = cell.m_rowSpan;
  q->m_colSpan = cell.m_colSpan;
  q->m_width = cell.CellWidth();
  q->m_height = cell.CellHeight();
  q->m_vertAlign = cell.m_vertAlign;
  q->m_horzAlign = cell.m_horzAlign;
  q->m_background = cell.m_background;
  for (const zqDirection side : kSides) {
    zqTableCell::Border& border = q->m_borders[static_cast<size_t>(zqTableCellQ::DirectionIndex(side))];
    border.width = cell.BorderWidth(side);
    border.style = cell.BorderStyle(side);
    cell.BorderColor(side, border.color);
  }
  return q;
}

// Only for objects with placement data, as the pointer from PlacementDataOf must not be null here;
// CopyContainer calls it for paragraphs and diagrams alone. SetPlacement is the counterpart, so a
// field added to one belongs in the other too.
std::unique_ptr<zqContainQ> CopyPlacement(zqCSO& object) {
  auto q = std::make_unique<zqPlacementQ>("", object.m_type);
  const zqPlacementData& data = *PlacementDataOf(&object);
  q->m_vertAlign = data.m_vertAlign;
  q->m_horzAlign = data.m_horzAlign;
  q->m_placement = data.m_placement;
  q->m_leftMargin = data.m_leftMargin;
  q->m_rightMargin = data.m_rightMargin;
  q->m_spaceBefore = data.m_spaceBefore;
  q->m_spaceAfter = data.m_spaceAfter;
  q->m_indent = data.m_indent;
  q->m_leading = data.m_leading;
  return q;
}

std::unique_ptr<zqCSQ> CopyContainer(zqContainer& object) {
  // The quark class picked here has to match the casts in Copy: a cell must become a zqTableCellQ,
  // an artifact a zqArtifactQ, and paragraphs, figures and tables a zqPlacementQ.
  std::unique_ptr<zqContainQ> q;
  if (object.IsOfType(zqTypeTableCell)) {
    q = CopyCell(static_cast<zqTableCell&>(object));
  } else if (object.IsOfType(zqTypeParagraph | zqAnyDiagram)) {
    q = CopyPlacement(object);
  } else if (object.IsOfType(zqTypeArtifact)) {
    auto artifact = std::make_unique<zqArtifactQ>("");
    artifact->m_kind = static_cast<zqArtifact&>(object).m_kind;
    artifact->m_edges = static_cast<zqArtifact&>(object).m_edges;
    q = std::move(artifact);
  } else {
    q = std::make_unique<zqContainQ>("", object.m_type);
  }
  q->m_tag = object.GetTag();
  q->m_area = object.m_area;
  // The index is the key's number, and Copy reads the array back by the same numbers.
  for (int32_t key = 0; key < zqNumDirectKeys; ++key) {
    q->m_directKeys[static_cast<size_t>(key)] = object.GetDirectKey(static_cast<zqDirectKey>(key));
  }
  return q;
}

// Copies one object without its kids: a branch makes the quark for the kind and fills in its own
// data, then the lines after the branches add what all quarks have. Types without a branch still
// get a plain quark, so the copied tree keeps its shape.
std::unique_ptr<zqCSQ> CopyOne(zqCSO& object) {
  std::unique_ptr<zqCSQ> q;
  if (object.IsOfType(zqTypeTextLine)) {
    auto line = std::make_unique<zqTextLineQ>();
    line->m_baseline = static_cast<zqTextLine&>(object).BaseLine(false);
    q = std::move(line);
  } else if (object.IsOfType(zqTypeTextRun)) {
    q = CopyRun(static_cast<zqTextRun&>(object));
  } else if (object.IsOfType(zqAnyPath)) {
    q = CopyGraphic(static_cast<zqGraphic&>(object));
  } else if (object.IsOfType(zqTypeAnnot)) {
    q = CopyAnnot(static_cast<zqAnnot&>(object));
  } else if (object.IsOfType(zqAnyContainer)) {
    q = CopyContainer(static_cast<zqContainer&>(object));
  } else {
    q = std::make_unique<zqCSQ>(object.m_type);
  }
  q->m_fillColor = object.m_fillColor;
  q->m_strokeColor = object.m_strokeColor;
  q->m_rect = *object.GetRect(zqPathVisible);
  q->m_orientation = object.Orientation(false);
  q->m_writingMode = object.WritingMode();
  q->m_glyphTypes = object.GlyphTypes(false);
  return q;
}

void SetPlacement(zqPlacementData& data, const zqPlacementQ& q) {
  data.SetIndent(q.m_indent, true);
  data.SetLeading(q.m_leading, true);
  data.SetVertAlign(q.m_vertAlign, true);
  data.SetHorzAlign(q.m_horzAlign, true);
  data.SetPlacement(q.m_placement, true);
  data.SetSpaceAfter(q.m_spaceAfter, true);
  data.SetLeftMargin(q.m_leftMargin, true);
  data.SetRightMargin(q.m_rightMargin, true);
  data.SetSpaceBefore(q.m_spaceBefore, true);
}

void SetCell(zqTableCell& cell, const zqTableCellQ& q) {
  cell.m_header = q.m_header;
  // The tag follows the header flag and replaces the one that the constructor got from the master.
  cell.m_tag = q.m_header ? "TH" : "TD";
  cell.m_rowSpan = q.m_rowSpan;
  cell.m_colSpan = q.m_colSpan;
  cell.m_width = q.m_width;
  cell.m_widthFixed = true;
  cell.m_height = q.m_height;
  cell.m_heightFixed = true;
  // The fields above are assigned directly, not through setters, so the modified mark is set here.
  cell.SetModified(true);
  cell.SetVertAlign(q.m_vertAlign, true);
  cell.SetHorzAlign(q.m_horzAlign, true);
  cell.SetBackgroundColor(q.m_background, true);
  for (const zqDirection side : kSides) {
    const zqTableCell::Border& border = q.m_borders[static_cast<size_t>(zqTableCellQ::DirectionIndex(side))];
    cell.SetBorderColor(side, border.color, true);
    cell.SetBorderWidth(side, border.width, true);
    cell.SetBorderStyle(side, border.style, true);
  }
}

/// Makes a paragraph, figure or table.
template <class T>
std::unique_ptr<zqContainer> Placed(const char* tag, const zqCSQ& q) {
  auto object = std::make_unique<T>(tag, true);
  // The cast relies on the type that Copy switched on, for which CopyContainer makes a
  // zqPlacementQ.
  SetPlacement(*object, static_cast<const zqPlacementQ&>(q));
  return object;
}

}  // namespace

// Walks the object's tree without recursion, parents first, while parent follows in the copy. For
// an object with lines L1 (runs a, b) and L2, it copies L1, a and b, climbs back to L1, then
// copies L2 and ends. Each copy belongs to the quark it is appended to, and the root to the
// caller.
std::unique_ptr<zqCSQ> zqCSQ::CopyCSO(zqCSO* object, bool deep) {
  if (object == nullptr) return nullptr;
  std::unique_ptr<zqCSQ> root = CopyOne(*object);
  zqCSQ* parent = root.get();  // the copy of at's parent, or of at itself while its kids are due
  for (zqCSO* at = deep ? object->FirstKid() : nullptr; at != nullptr;) {
    zqCSQ* copy = CopyOne(*at).release();
    parent->Append(copy);
    if (zqCSO* kid = at->FirstKid()) {
      parent = copy;
      at = kid;
      continue;
    }
    zqCSO* next = at->Next();
    // Both trees are climbed in step, so parent is again the copy of the next object's parent. The
    // test against object ends the climb at its own kids, so its siblings are never reached.
    while (next == nullptr && at->Parent() != object) {
      at = at->Parent();
      parent = parent->m_parent;
      next = at->Next();
    }
    at = next;
  }
  return root;
}

// Builds the object by type, then sets area and direct keys, which all containers share. The
// quark's kids are not followed, so a caller that wants a tree has to copy each quark and link the
// results.
std::unique_ptr<zqCSO> zqCSQ::Copy() const {
  // Guards the cast below, which holds only for container quarks.
  if ((m_type & zqAnyContainer) == 0) return nullptr;
  const auto& q = static_cast<const zqContainQ&>(*this);
  const char* tag = q.m_tag;
  std::unique_ptr<zqContainer> object;
  switch (m_type) {
    case zqTypeContainer:
      object = std::make_unique<zqContainer>(tag, zqTypeContainer, true);
      break;
    case zqTypeParagraph:
      object = Placed<zqParagraph>(tag, q);
      break;
    case zqTypeFigure:
      object = Placed<zqFigure>(tag, q);
      break;
    case zqTypeTable:
      object = Placed<zqTable>(tag, q);
      break;
    case zqTypeTableRow:
      object = std::make_unique<zqTableRow>(tag, true);
      break;
    case zqTypeTableCell: {
      auto cell = std::make_unique<zqTableCell>(tag, true);
      SetCell(*cell, static_cast<const zqTableCellQ&>(q));
      object = std::move(cell);
      break;
    }
    case zqTypeArtifact: {
      auto artifact = std::make_unique<zqArtifact>(tag, true);
      artifact->m_kind = static_cast<const zqArtifactQ&>(q).m_kind;
      artifact->m_edges = static_cast<const zqArtifactQ&>(q).m_edges;
      artifact->SetModified(true);
      object = std::move(artifact);
      break;
    }
    case zqTypeRegion:
      object = std::make_unique<zqRegion>(true);
      break;
    case zqTypeID:
      object = std::make_unique<zqID>(tag, true);
      break;
    case zqTypeName:
      object = std::make_unique<zqName>(tag, true);
      break;
    case zqTypeInstruction:
      object = std::make_unique<zqInstruction>(tag, true);
      break;
    case zqTypeField:
      object = std::make_unique<zqField>(tag, true);
      break;
    case zqTypeFieldGroup:
      object = std::make_unique<zqFieldGroup>(tag, true);
      break;
    case zqTypeSection:
      object = std::make_unique<zqSection>(tag, true);
      break;
    // A container type without a case gives null too, so the result has to be tested even for
    // container quarks.
    default:
      return nullptr;
  }
  object->m_area = q.m_area;
  for (int32_t key = 0; key < zqNumDirectKeys; ++key) {
    object->SetDirectKey(static_cast<zqDirectKey>(key), q.m_directKeys[static_cast<size_t>(key)], true);
  }
  return object;
}
