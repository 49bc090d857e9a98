#include <algorithm>
#include <memory>
#include <string_view>
#include <vector>

#include "host/atoms.h"
#include "host/object_read.h"
#include "model/artifact.h"
#include "model/diagram.h"
#include "model/link_records.h"
#include "model/paragraph.h"
#include "model/text_line.h"
#include "model/walk.h"
#include "pdfio/cso_attr.h"
#include "pdfio/silent_texts.h"
#include "pdfio/struct_service.h"
#include "run/keeper_names.h"
#include "run/session.h"

using namespace SL_Atoms;

namespace {

/// The standard type of the engine's own kinds of containers; kHostNoAtom for any other tag.
HostAtom StandardType(std::string_view tag) {
  if (tag == "NullSpan" || tag == "ParagraphSpan" || tag == "DirectEntrySpan" || tag == "ClipSpan" ||
      tag == "HyphenSpan" || tag == "ExtraCharSpan" || tag == "StyleSpan" || tag == "ArtifactSpan" ||
      tag == "RunInTitle") {
    return Span_K;
  }
  if (tag == "TOCI_Label" || tag == "LI_Label") return Label_K;
  if (tag == "TOCI_Title" || tag == "TOCI_Page") return Reference_K;
  if (tag == "TOCI_Leader") return NonStruct_K;
  if (tag == "LI_Title") return ListBody_K;
  return kHostNoAtom;
}

/// The element's own entry; without a value it goes.
void SetEntry(VylNode& node, HostAtom key, const ObxObj* value) {
  ObxObj old{};
  if (value != nullptr) {
    node.SetAttribute(key, *value, kHostNoAtom);
  } else if (node.GetAttribute(key, old, kHostNoAtom)) {
    node.DeleteAttribute(key, old, kHostNoAtom);
  }
}

/// On a page that was read turned or in the mirror, an element has been told how its lines run when the page
/// is shown.
zqWritingMode ShownMode(zqContainer& container) {
  const zqWritingMode mode = container.WritingMode();
  ObxObj told{};
  if (mode != zqWriteLrTb || !container.GetAttribute(WritingMode_K, told, Layout_K)) return mode;
  return hostName(told) == TBRL_K ? zqWriteTbRl : hostName(told) == RLTB_K ? zqWriteRlTb : mode;
}

/// Left to right is the rule, except inside of other modes, which would be inherited.
bool NeedsLrTb(const zqContainer& container) {
  for (zqCSO* above = container.Parent(); above != nullptr; above = above->Parent()) {
    const zqWritingMode mode = above->m_writingMode;
    if (mode == zqWriteLrTb) return false;
    if (mode == zqWriteTbRl || mode == zqWriteRlTb || mode == zqWriteTbLr) return true;
  }
  return false;
}

/// Some lengths as an array, or as one when they are equal.
bool SetLengths(const zqPDFAttr& attr, zqContainer& container, HostAtom key,
                const std::vector<int32_t>& lengths) {
  constexpr int32_t precision = zqPDFAttr::kEighths;
  if (std::all_of(lengths.begin(), lengths.end(), [&](int32_t n) { return n == lengths[0]; })) {
    return attr.SetDistAttr(container, Layout_K, key, static_cast<float>(lengths[0]), precision);
  }
  const ObxObj array = HostObjNewArray(attr.TargetDoc(), 0, static_cast<int32_t>(lengths.size()));
  if (!hostIs(array, kHostArray)) return false;
  for (const int32_t length : lengths) {
    ObxObj made{};
    if (!attr.MakeDist(static_cast<float>(length), precision, made)) return false;
    HostArrayInsert(array, kHostArrayEnd, made);
  }
  return attr.SetAttr(container, Layout_K, key, array);
}

bool SetColumns(const zqPDFAttr& attr, zqContainer& container) {
  const int32_t count = container.NumColumns();
  if (count <= 0) return true;
  std::vector<int32_t> widths(static_cast<size_t>(count)), gaps(static_cast<size_t>(count) - 1);
  for (int32_t i = 0; i < count; ++i) {
    if (!container.ColumnWidth(i, widths[static_cast<size_t>(i)])) return false;
    if (i + 1 < count && !container.ColumnGap(i, gaps[static_cast<size_t>(i)])) return false;
  }
  return attr.SetLongAttr(container, Layout_K, ColumnCount_K, count) &&
         SetLengths(attr, container, ColumnWidths_K, widths) &&
         (gaps.empty() || SetLengths(attr, container, ColumnGap_K, gaps));
}

bool SetTextStyle(const zqPDFAttr& attr, zqContainer& span) {
  constexpr int32_t degrees[] = {0, -1, 180, 270};
  const auto turn = static_cast<size_t>(span.m_glyphOrient);
  const int32_t angle = turn < std::size(degrees) ? degrees[turn] : -1;
  return (span.m_baselineShift == 0 ||
          attr.SetDistAttr(span, Layout_K, BLShift_K, span.m_baselineShift, zqPDFAttr::kEighths)) &&
         (span.m_lineHeight == 0 ||
          attr.SetDistAttr(span, Layout_K, Leading_K, span.m_lineHeight, zqPDFAttr::kEighths)) &&
         (span.m_decoration == zqDecorNone ||
          attr.SetDecoAttr(span, Layout_K, Decoration_K, span.m_decoration)) &&
         (angle < 0 || attr.SetLongAttr(span, Layout_K, GOV_K, angle));
}

/// What kind of form field the container shows, when the analysis has found one in it.
bool SetFieldRole(const zqPDFAttr& attr, zqContainer& form) {
  if (attr.m_session == nullptr) return true;
  auto* const fields = static_cast<zqList*>(attr.m_session->m_process.m_keeper.Get(
      zqProcessSession::GlobalKeeperIndex(zqKeeperPage), kPrintFieldsKeeper));
  const zqListElement* const found = fields != nullptr ? fields->Find(form.m_serial) : nullptr;
  if (found == nullptr || found->Private() == nullptr) return true;
  const uint32_t kind = static_cast<const zqPrintField*>(found->Private())->kind;
  const NameAtom& role = (kind & zqPrintField::kText) != 0          ? TextField_K
                         : (kind & zqPrintField::kRadioButton) != 0 ? RadioField_K
                                                                    : CheckField_K;
  return attr.SetNameAttr(form, PrintField_K, Role_K, role);
}

// The two halves of a paragraph's layout; each may stand in a class of its own.

bool AddLayout(const zqPDFAttr& attr, const zqParagraph& p, ObxObj dict) {
  const float start = p.m_indent < 0 ? p.m_leftMargin - p.m_indent : p.m_leftMargin;
  return (p.m_horzAlign < 0 || p.IsDefaultHorzAlign(p.m_horzAlign) ||
          attr.AddAlign(dict, TextAlign_K, p.m_horzAlign)) &&
         (p.IsDefaultIndent(p.m_indent) || attr.AddDist(dict, Indent_K, p.m_indent, zqPDFAttr::kEighths)) &&
         (p.IsDefaultLeading(p.m_leading) ||
          attr.AddDist(dict, Leading_K, p.m_leading, zqPDFAttr::kEighths)) &&
         (p.IsDefaultLeftMargin(start) || attr.AddDist(dict, FirstMargin_K, start, zqPDFAttr::kEighths)) &&
         (p.IsDefaultRightMargin(p.m_rightMargin) ||
          attr.AddDist(dict, LastMargin_K, p.m_rightMargin, zqPDFAttr::kEighths));
}

bool AddSpacing(const zqPDFAttr& attr, const zqSpaceData& space, ObxObj dict) {
  return (space.IsDefaultSpaceBefore(space.m_spaceBefore) ||
          attr.AddDist(dict, SpaceBefore_K, space.m_spaceBefore, zqPDFAttr::kEighths)) &&
         (space.IsDefaultSpaceAfter(space.m_spaceAfter) ||
          attr.AddDist(dict, SpaceAfter_K, space.m_spaceAfter, zqPDFAttr::kEighths));
}

}  // namespace

bool zqCSOAttr::SetContainerData(zqContainer* container) {
  zqContainer& c = *container;
  const char* const text = c.GetTag();
  const std::string_view tag = text != nullptr ? text : "";
  c.m_storedRole = HostAtomFromString(text);
  if (const HostAtom type = StandardType(tag); type != kHostNoAtom) {
    c.m_mappedRole = type;
  } else if (c.GetMy(zqTypeDocument) != nullptr) {
    c.m_mappedRole = c.m_storedRole;
  } else if (tag == "OC" && c.OptionalContentOCMD() != nullptr) {
    ObxObj dict{};
    return SetDictAttr(c, None_K, dict);
  } else if (tag == "ReversedChars") {
    c.m_mappedRole =
        Span_K;  // the standard knows the name as a mark in the content, not as a type of element
    return true;
  }

  const NameAtom* const entries[zqNumDirectKeys] = {&TitleText_K, &ActualText_K, &AltText_K, &LangText_K,
                                                    &ExpandText_K};
  for (int32_t key = 0; key < zqNumDirectKeys; ++key) {
    const zqTmpStr<wchar_t>& value = c.GetDirectKey(static_cast<zqDirectKey>(key));
    if (key == zqKeyActualText && value.length() == 0 && SaysNothing(c)) continue;
    ObxObj made{};
    if (value.length() > 0 && !UniStringToObj(value, made)) return false;
    SetEntry(c, *entries[key], value.length() > 0 ? &made : nullptr);
  }

  const zqWritingMode mode = ShownMode(c);
  ClearAttrs(c, ListAttr_K);
  ClearAttrs(c, Layout_K);
  if (c.m_listNumbering != zqNumberNone &&
      !SetListNumAttr(c, ListAttr_K, ListNumbering_K, c.m_listNumbering)) {
    return false;
  }
  if ((c.m_listFirstIndex > 1 || (c.m_listFirstIndex == 0 && c.m_listNumbering == zqNumberDecimal)) &&
      !SetLongAttr(c, ListAttr_K, ListFirstIndex_K, c.m_listFirstIndex)) {
    return false;
  }
  if ((mode == zqWriteTbRl || mode == zqWriteRlTb || mode == zqWriteTbLr ||
       (mode == zqWriteLrTb && NeedsLrTb(c))) &&
      !SetWrtModeAttr(c, Layout_K, WritingMode_K, mode)) {
    return false;
  }
  if (!SetColumns(*this, c)) return false;
  if (tag == "StyleSpan") return SetTextStyle(*this, c);
  return tag != "Form" || SetFieldRole(*this, c);
}

bool zqCSOAttr::SetParagraphData(zqParagraph* paragraph) {
  zqParagraph& p = *paragraph;
  if (p.m_convertArtifact != nullptr) return true;
  zqTmpStr<char> language;
  ObxObj made{};
  const bool known = p.GetLangStr(language);
  if (known && !MakeString(language, language.length(), made)) return false;
  SetEntry(p, LangText_K, known ? &made : nullptr);

  // The first paragraph of a class fills it; the others only name it.
  const auto target = [&](int32_t part, ObxObj& dict, bool& filled) {
    const char* const name = p.ClassMapName(part);
    filled = false;
    if (name == nullptr || *name == 0 || m_service == nullptr) return SetDictAttr(p, Layout_K, dict);
    const HostAtom atom = HostAtomFromString(name);
    p.AddClass(atom);
    dict = m_service->GetClassObj(atom);
    filled = !hostIs(dict, kHostNull);
    if (filled) return true;
    dict = m_service->CreateClass(atom, TargetDoc());
    return hostIs(dict, kHostDict) && AddName(dict, Owner_K, Layout_K);
  };
  ObxObj dict{};
  bool filled = false;
  if (!p.zqLayoutData::IsDefault() && !(target(0, dict, filled) && (filled || AddLayout(*this, p, dict))))
    return false;
  return p.zqSpaceData::IsDefault() || (target(1, dict, filled) && (filled || AddSpacing(*this, p, dict)));
}

bool zqCSOAttr::SetPlacementData(zqDiagram* diagram) {
  zqDiagram& d = *diagram;
  const auto length = [&](bool isDefault, HostAtom key, float value) {
    return isDefault || SetDistAttr(d, Layout_K, key, value, kEighths);
  };
  return (!d.m_visRect.IsValid() || SetRectAttr(d, Layout_K, BBox_K, d.m_visRect)) &&
         (d.m_horzAlign < 0 || d.IsDefaultHorzAlign(d.m_horzAlign) ||
          SetAlignAttr(d, Layout_K, InlineAlign_K, d.m_horzAlign)) &&
         (d.IsDefaultPlacement(d.m_placement) || SetPlaceAttr(d, Layout_K, Placement_K, d.m_placement)) &&
         length(d.IsDefaultLeftMargin(d.m_leftMargin), FirstMargin_K, d.m_leftMargin) &&
         length(d.IsDefaultRightMargin(d.m_rightMargin), LastMargin_K, d.m_rightMargin) &&
         length(d.IsDefaultSpaceBefore(d.m_spaceBefore), SpaceBefore_K, d.m_spaceBefore) &&
         length(d.IsDefaultSpaceAfter(d.m_spaceAfter), SpaceAfter_K, d.m_spaceAfter);
}

bool zqCSOAttr::SetArtifactData(zqArtifact* artifact) {
  zqArtifact& a = *artifact;
  ClearAttrs(a, None_K);
  return (a.m_kind == zqArtNone || SetArtAttr(a, None_K, Type_K, a.m_kind)) &&
         (!a.m_visRect.IsValid() || SetRectAttr(a, None_K, BBox_K, a.m_visRect)) &&
         (a.m_kind != zqArtPagination || a.m_edges == 0 ||
          SetDirAttr(a, None_K, Attach_K, ShownSides(a.m_edges, a.m_visRect)));
}

bool zqCSOAttr::SetTextLineData(zqTextLine* line) {
  line->m_storedRole = TextLine_K;
  return true;
}

bool zqCSOAttr::CheckFigureAnnots(zqFigure* figure) {
  zqCSO* const first = figure->FirstKidOfType(zqTypeTextRun | zqAnyDrawing | zqTypeAnnot);
  if (first == nullptr || !first->IsOfType(zqTypeAnnot)) return true;
  const zqCSO* const before = first->Prev(true);
  if (before != nullptr && before->m_storedRole == NullSpan_K) return true;  // from an earlier save
  auto span = std::make_unique<zqContainer>("NullSpan", zqTypeContainer, true);
  if (!first->InsertBefore(span.get())) return false;
  span->m_storedRole = NullSpan_K;
  span->m_mappedRole = Span_K;
  span->m_flags |= VylNodeOwnContainer;
  span->m_nodeKind = VylNodeContent;
  span.release();
  return true;
}

bool zqCSOAttr::BuildInheritance(zqCSO* root) {
  std::vector<zqCSO*> containers{root};
  zqTreeWalk walk(root);
  for (zqCSO* object = walk.Next(); object != nullptr;) {
    const bool container = object->IsOfType(zqAnyContainer);
    if (container) containers.push_back(object);
    object = walk.Next(container);
  }
  // Inner ones first: what an object passes on, it must still know itself.
  for (auto at = containers.rbegin(); at != containers.rend(); ++at) {
    zqCSO& parent = **at;
    const zqWritingMode mode = parent.WritingMode();
    if (parent.IsOfType(zqAnyRoot) || parent.m_nodeKind == VylNodeGrouping || mode == zqWriteUnknown ||
        mode == zqWriteLrTb || mode == zqWriteVert || mode == zqWriteOther || mode == zqWriteMixed) {
      continue;
    }
    for (zqCSO* kid = parent.FirstKid(); kid != nullptr; kid = kid->Next()) {
      if (kid->WritingMode() == mode) kid->SetWritingMode(zqWriteOther, true);
    }
  }
  return true;
}
