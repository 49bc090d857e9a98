/*
 * Reads annotations and form widgets of a PDF into content objects, and writes a widget's
 * description and export value back into its dictionaries. GetAnnotData sets box, layer and kind,
 * then passes markup and links to GetQuadPoints and form fields to GetWidgetData. What a widget
 * leaves to the fields above it is looked up along the chain from FieldChain, the widget first.
 * Widgets that belong to a field above them wait in m_pendingWidgets until SetAnnotationHierarchy
 * groups them and empties the list. SetAnnotData goes the other way and needs the old export value
 * before it can put in the new one.
 */
#include "model/annot.h"

#include <algorithm>
#include <optional>
#include <string>

#include "host/atoms.h"
#include "host/numbers.h"
#include "host/object_read.h"
#include "pdfio/field_chain.h"
#include "pdfio/pdf_data.h"
#include "run/quor_utils.h"

// Follows the parent entries upwards, so the widget comes first and the topmost field last. The
// chain is empty when the widget is not a dictionary.
std::vector<ObxObj> FieldChain(ObxObj widget) {
  constexpr size_t kMostLevels = 64;
  std::vector<ObxObj> chain;
  const auto seen = [&](ObxObj dict) {
    return std::any_of(chain.begin(), chain.end(), [&](ObxObj o) { return HostObjEqual(o, dict) != 0; });
  };
  // A parent that is already in the chain ends the walk, or a loop in the document would go round
  // until the limit. The size is tested before the push, so the chain holds at most 65
  // dictionaries: the widget and 64 above it.
  for (ObxObj at = widget; hostIs(at, kHostDict) && chain.size() <= kMostLevels && !seen(at);
       at = HostDictGet(at, SL_Atoms::FieldParent_K)) {
    chain.push_back(at);
  }
  return chain;
}

namespace {

const NameAtom Look_K{"MK"}, Caption_K{"CA"};

// A title of its own makes a dictionary a field; one without is a mere widget or kid of the field
// above it.
bool IsNamed(ObxObj dict) { return hostIs(HostDictGet(dict, SL_Atoms::Title_K), kHostString); }

// Bits of the field flags. The PDF standard counts them from 1, so its bit 13 for multiline text
// is 1 << 12 = 0x1000.
enum FieldFlags : uint32_t {
  kMultiline = 0x1000,
  kRadio = 0x8000,
  kPushButton = 0x10000,
  kCombo = 0x20000,
  kComb = 0x1000000,
};
// Hidden is 0x02 and NoView is 0x20; either one is enough to hide the widget.
constexpr uint32_t kHiddenOrNoView = 0x22;  // annotation flags

// A bit counts as set when some dictionary of the chain sets it. A missing or unreadable entry
// adds nothing.
uint32_t JoinedFlags(const std::vector<ObxObj>& chain, HostAtom key) {
  uint32_t flags = 0;
  for (const ObxObj dict : chain)
    flags |= static_cast<uint32_t>(hostInteger(HostDictGet(dict, key)).value_or(0));
  return flags;
}

// The old text goes first, so an empty view leaves an empty string. The length is handed over
// because a view need not end in a zero.
void SetText(zqTmpStr<char>& out, std::string_view text) {
  out.Clear();
  if (!text.empty()) out.CopyStr(text.data(), static_cast<int32_t>(text.size()));
}

/// The place in an array; -1 when it is not there.
int32_t IndexOf(ObxObj array, ObxObj object) {
  const int32_t count = hostArrayLength(array);
  for (int32_t i = 0; i < count; ++i) {
    if (HostObjEqual(HostArrayGet(array, i), object) != 0) return i;
  }
  return -1;
}

/// What a button shows when it is on: the last state of its normal appearance that is not "Off".
HostBool KeepState(ObxObj key, ObxObj, void* data) {
  const HostAtom state = hostName(key);
  if (state != kHostNoAtom && state != SL_Atoms::Off_K)
    SetText(*static_cast<zqTmpStr<char>*>(data), hostAtomText(state));
  // Going on after a hit is what lets the last state win. If there is no state but Off, the string
  // keeps what it held before.
  return 1;
}

/// The dictionaries of a button's appearance states, for its three ways to look.
std::vector<ObxObj> AppearancesOf(const std::vector<ObxObj>& chain) {
  std::vector<ObxObj> all;
  for (const ObxObj dict : chain) {
    const ObxObj appearance = HostDictGet(dict, SL_Atoms::Appearance_K);
    if (!hostIs(appearance, kHostDict)) continue;
    for (const HostAtom look :
         {HostAtom{SL_Atoms::Normal_K}, HostAtom{SL_Atoms::Rollover_K}, HostAtom{SL_Atoms::Down_K}}) {
      const ObxObj states = HostDictGet(appearance, look);
      // A look that is a single picture has no named states to rename and is left out.
      if (hostIs(states, kHostDict)) all.push_back(states);
    }
  }
  return all;
}

/// The quadrilaterals that a list of numbers gives; none where they are not whole. What has none covers its
/// rectangle.
std::vector<HostQuad> QuadsIn(ObxObj numbers) {
  std::vector<HostQuad> quads;
  const int32_t count = hostArrayLength(numbers);
  for (int32_t i = 0; i < count; i += 8) {
    HostFixed n[8];
    for (int32_t k = 0; k < 8; ++k) {
      // A place behind the end counts as no number. Twelve numbers thus give no quadrilateral at
      // all: the second round fails at index 12 and drops the first one too.
      const auto number = i + k < count ? hostNumber(HostArrayGet(numbers, i + k)) : std::nullopt;
      if (!number) return {};
      n[k] = *number;
    }
    quads.push_back({{n[0], n[1]}, {n[2], n[3]}, {n[4], n[5]}, {n[6], n[7]}});
  }
  return quads;
}

}  // namespace

bool zqPDFData::GetAnnotData(zqCSO* object, ObxObj dict, VylCntType kind) {
  if (!hostIs(dict, kHostDict)) return Refuse("no annotation", dict);
  const ObxObj annotation = HostAnnotFromObj(dict);
  if (HostAnnotGetSubtype(annotation) == kHostNoAtom) return Refuse("an annotation without a kind", dict);

  HostRect box{};
  HostAnnotGetRect(annotation, &box);
  zqRect rect = PDFtoCSC(box);
  const HostOCMD membership = HostAnnotGetOC(annotation);
  // An annotation without a layer counts as visible.
  const bool visible = membership == nullptr || HostOCIsVisible(membership, HostOCGetContext(m_doc)) != 0;
  if (!object->SetOptionalContent(membership, visible)) {
    return Refuse("a layer that the page cannot keep", dict);
  }
  if (membership != nullptr) object->m_ocFromObject = true;

  // An empty box gets one unit of width and height. Adding in 64 bits and clamping keeps a box at
  // the coordinate limit from overflowing.
  if (rect.Width() < 1) rect.right = zqClampCoord(int64_t{rect.left} + 1);
  if (rect.Height() < 1) rect.bottom = zqClampCoord(int64_t{rect.top} + 1);
  // Markup and fields reach a little over the text that they belong to.
  if (kind != VylCntLink) rect.Inflate(-std::min(rect.Width() / 10, 18), -std::min(rect.Height() / 10, 18));
  // Kinds other than links have been shrunk by a tenth, at most 18: a width of 100 asks for 10, a
  // width of 300 for 18. Below 10 the division gives 0, so the box of one unit made above is not
  // shrunk away.
  object->SetRect(rect, zqPathBothClipped);
  object->SetOutline(rect, zqPathBothClipped);
  // Other objects need no more than box and layer. The cast below relies on this test.
  if (!object->IsOfType(zqTypeAnnot)) return true;

  auto& annot = static_cast<zqAnnot&>(*object);
  switch (kind) {
    case VylCntMarkup:
      annot.m_kind = zqAnnotUnderline;
      break;
    case VylCntStrikeOut:
      annot.m_kind = zqAnnotStrikeOut;
      break;
    case VylCntFreeText:
      annot.m_kind = zqAnnotText;
      annot.m_shortDesc->fromDocument =
          UniStringValue(HostDictGet(dict, SL_Atoms::Contents_K), annot.m_shortDesc->text);
      break;
    case VylCntOtherAnnot:
      annot.m_kind = zqAnnotNote;
      break;
    case VylCntLink:
      annot.m_kind = zqAnnotLink;
      break;
    case VylCntCaret:
      annot.m_kind = zqAnnotCaret;
      break;
    case VylCntShape:
      annot.m_kind = zqAnnotCircle;
      break;
    // Widgets come here too; GetWidgetData chooses their kind from the field type.
    default:
      break;
  }
  HostGuarded([&] { annot.m_objectNumber = HostObjGetID(HostAnnotGetObj(annotation)); });
  if (kind == VylCntMarkup || kind == VylCntStrikeOut || kind == VylCntLink)
    return GetQuadPoints(annot, dict);
  return kind != VylCntWidget || GetWidgetData(annot, dict);
}

bool zqPDFData::GetQuadPoints(zqAnnot& annot, ObxObj dict) {
  const std::vector<HostQuad> quads = QuadsIn(HostDictGet(dict, SL_Atoms::QuadPoints_K));
  // A link keeps the rectangle that GetAnnotData gave it, while markup gets at least one
  // quadrilateral.
  if (quads.empty() && annot.m_kind == zqAnnotLink) return true;
  if (!annot.SetQuadPointSize(std::max<uint32_t>(static_cast<uint32_t>(quads.size()), 1))) return false;
  if (quads.empty()) {
    // Without usable points the rectangle serves as the one quadrilateral, its corners in the same
    // order as below: top left, top right, bottom left, bottom right.
    const zqRect& all = annot.m_visRect;
    return annot.SetQuadPoint(0, {all.top, all.left}, {all.top, all.right}, {all.bottom, all.left},
                              {all.bottom, all.right});
  }
  zqOutline outline;
  for (uint32_t i = 0; i < quads.size(); ++i) {
    const HostQuad& quad = quads[i];
    annot.SetQuadPoint(i, PDFtoCSC(quad.topLeft), PDFtoCSC(quad.topRight), PDFtoCSC(quad.bottomLeft),
                       PDFtoCSC(quad.bottomRight));
    outline += PDFtoCSC(quad);
  }
  // The joined quadrilaterals replace the rectangular outline from GetAnnotData, so markup over
  // two lines does not cover what lies between them.
  annot.SetOutline(outline, zqPathBothClipped);
  return true;
}

bool zqPDFData::GetWidgetData(zqAnnot& annot, ObxObj widget) {
  const std::vector<ObxObj> chain = FieldChain(widget);
  // What has a name of its own is a field; those above it only sort the fields of a document.
  const auto owner = std::ranges::find_if(chain, IsNamed);
  // A widget that is not a field itself waits under the object number of the nearest named field,
  // or of the topmost dictionary when none has a name. Two buttons below field 12 are both filed
  // under 12. The list does not own the annotation, which must live until SetAnnotationHierarchy
  // has run.
  if (chain.size() > 1 && owner != chain.begin()) {
    const auto number = static_cast<uint32_t>(HostObjGetID(owner != chain.end() ? *owner : chain.back()));
    if (!m_pendingWidgets.Append(number, nullptr, &annot, zqNotOwned)) return false;
  }

  std::string name;
  for (const ObxObj dict : chain) {
    const auto part = hostString(HostDictGet(dict, SL_Atoms::Title_K));
    // Each name goes in front of those below it: "zip", then "address.zip", then
    // "form.address.zip". Levels without a title are skipped.
    if (part) name = name.empty() ? std::string(*part) : std::string(*part) + "." + name;
  }
  SetText(annot.m_fullName, name);

  zqTmpStr<wchar_t> description;
  for (const ObxObj dict : chain) {
    // The nearest description wins over those of the fields above.
    if (UniStringValue(HostDictGet(dict, SL_Atoms::ShortDescription_K), description)) break;
  }
  if (description.length() > 0) {
    annot.m_shortDesc->text = description;
    annot.m_shortDesc->fromDocument = true;
    // Reading must not make the object look edited.
    annot.SetModified(false);
  }

  const uint32_t flags = JoinedFlags(chain, SL_Atoms::Ff_K);
  annot.m_hidden = (JoinedFlags(chain, SL_Atoms::Flag_K) & kHiddenOrNoView) != 0;
  int32_t maxLength = 0;
  for (const ObxObj dict : chain) {
    const auto length = hostInteger(HostDictGet(dict, SL_Atoms::MaxLen_K));
    // This tests for a missing number, not for zero: a 0 in the widget ends the search and hides a
    // length further up.
    if (!length) continue;
    maxLength = *length;
    break;
  }
  // typedBy remembers which dictionary gave the type; whether that is the widget or a field above
  // it decides below between check box and radio button.
  ObxObj type = HostObjNewNull(), typedBy = widget;
  for (const ObxObj dict : chain) {
    type = HostDictGet(dict, SL_Atoms::FT_K);
    typedBy = dict;
    if (!hostIs(type, kHostNull)) break;
  }

  annot.m_kind = zqAnnotUnknown;
  const HostAtom field = hostName(type);
  // Without a field type the widget stays of unknown kind, which is no error.
  if (field == kHostNoAtom) return true;
  if (field == SL_Atoms::Btn_K) {
    // Several boxes of one field exclude each other.
    const bool shared = HostObjEqual(typedBy, widget) == 0 &&
                        hostArrayLength(HostDictGet(typedBy, SL_Atoms::FieldKids_K)) > 1;
    // The push button flag goes before the others. With no flag set, a type that comes from a
    // field with two kids gives a radio button, and a type in the widget itself a check box.
    annot.m_kind = (flags & kPushButton) != 0        ? zqAnnotPushButton
                   : (flags & kRadio) != 0 || shared ? zqAnnotRadioButton
                                                     : zqAnnotCheckBox;
    const ObxObj look = HostDictGet(widget, Look_K);
    // The caption stands in for a description only when the whole chain has none.
    if (annot.m_kind == zqAnnotPushButton && description.length() == 0 && hostIs(look, kHostDict))
      annot.m_shortDesc->fromDocument = UniStringValue(HostDictGet(look, Caption_K), annot.m_shortDesc->text);
  } else if (field == SL_Atoms::Tx_K) {
    annot.m_kind = zqAnnotTextField;
    // One number holds both length and style: a length of 8 is kept as 8 in a plain field and as
    // -8 in a comb field, and multiline text has a mark of its own. Negating in 64 bits keeps the
    // smallest integer from overflowing.
    annot.m_maxLength = (flags & kMultiline) != 0 ? zqAnnot::kMultiLine
                        : (flags & kComb) != 0    ? zqClampCoord(-int64_t{maxLength})
                                                  : maxLength;
  } else if (field == SL_Atoms::Ch_K) {
    annot.m_kind = (flags & kCombo) != 0 ? zqAnnotComboBox : zqAnnotListBox;
  } else if (field == SL_Atoms::Sig_K) {
    annot.m_kind = zqAnnotSignature;
  }

  if (annot.m_kind != zqAnnotCheckBox && annot.m_kind != zqAnnotRadioButton) return true;
  if (!GetAnnotExportValueString(widget, annot.m_exportValue, false)) {
    return Refuse("a button whose value is not among those of its field", widget);
  }
  annot.m_hasExportValue = true;
  annot.SetModified(false);
  return true;
}

// --- Export values

bool zqPDFData::GetAnnotExportValueString(ObxObj widget, zqTmpStr<char>& out, bool skipOptions) {
  // The options of the nearest field that has them go first, then the names of the appearance
  // states. When neither gives a value the answer is still true and out is left as it was.
  const std::vector<ObxObj> chain = FieldChain(widget);
  for (const ObxObj dict : chain) {
    const ObxObj options = HostDictGet(dict, SL_Atoms::Opt_K);
    if (skipOptions || !hostIs(options, kHostArray)) continue;
    const ObxObj kids = HostDictGet(dict, SL_Atoms::FieldKids_K);
    if (!hostIs(kids, kHostArray)) break;  // a field that is its own widget
    const int32_t place = IndexOf(kids, widget);
    // Options and kids run in parallel, so a widget that is not among the kids has no option to
    // take.
    if (place < 0) return false;
    const ObxObj value = place < hostArrayLength(options) ? HostArrayGet(options, place) : HostObjNewNull();
    // A list of options that is too short for this kid leaves the choice to the appearances.
    if (hostIs(value, kHostNull)) break;
    const auto text = hostString(value);
    if (text) SetText(out, *text);
    return text.has_value();
  }
  for (const ObxObj dict : chain) {
    const ObxObj appearance = HostDictGet(dict, SL_Atoms::Appearance_K);
    if (!hostIs(appearance, kHostDict)) continue;
    const ObxObj states = HostDictGet(appearance, SL_Atoms::Normal_K);
    if (hostIs(states, kHostDict)) return HostObjEnum(states, &KeepState, &out) != 0;
    // A normal appearance without named states gives no value, so a fixed one is used.
    out = "Yes";
    return true;
  }
  return true;
}

bool zqPDFData::SetAnnotExportValueString(ObxObj widget, const zqTmpStr<char>& from,
                                          const zqTmpStr<char>& to) {
  // Made on demand, so that no string is created in the document on the paths that rename an
  // appearance.
  const auto newValue = [&] { return HostObjNewString(TargetDoc(), 0, to, to.length()); };
  const ObxObj parent = HostDictGet(widget, SL_Atoms::FieldParent_K);
  if (hostIs(parent, kHostDict)) {
    const ObxObj kids = HostDictGet(parent, SL_Atoms::FieldKids_K),
                 options = HostDictGet(parent, SL_Atoms::Opt_K);
    if (!hostIs(kids, kHostArray)) return false;
    if (hostIs(options, kHostArray)) {
      const int32_t place = IndexOf(kids, widget);
      // The option has the same index as the widget among the kids, the order that
      // GetAnnotExportValueString reads by.
      if (place >= 0) HostArrayPut(options, place, newValue());
      return place >= 0;
    }
  } else if (hostIs(HostDictGet(widget, SL_Atoms::Opt_K), kHostString)) {
    HostDictPut(widget, SL_Atoms::Opt_K, newValue());
    return true;
  }

  // The value is the name of an appearance. One that has the new name already stays what it is, and so does
  // the button.
  const HostAtom before = HostAtomFromString(from), after = HostAtomFromString(to);
  const std::vector<ObxObj> chain = FieldChain(widget), appearances = AppearancesOf(chain);
  // Off is kept for the button that is not on, so it cannot become a value.
  if (after == SL_Atoms::Off_K || std::any_of(appearances.begin(), appearances.end(), [&](ObxObj states) {
        return HostDictKnown(states, after) != 0;
      })) {
    return true;
  }
  // Since the new name is in none of these dictionaries, an entry found under the old name has a
  // different one, and the removal cannot hit what was just put in. A dictionary that two looks
  // share is skipped on its second turn, when the old name is gone.
  for (const ObxObj states : appearances) {
    const ObxObj appearance = HostDictGet(states, before);
    if (hostIs(appearance, kHostNull)) continue;
    HostDictPut(states, after, appearance);
    HostDictRemove(states, before);
  }
  for (const ObxObj dict : chain) {
    for (const HostAtom key : {HostAtom{SL_Atoms::AppearState_K}, HostAtom{SL_Atoms::Value_K}}) {
      // State and value must follow the new name, or they would point to an appearance that is
      // gone. A field whose value names another button is left alone.
      if (hostName(HostDictGet(dict, key)) == before)
        HostDictPut(dict, key, HostObjNewName(TargetDoc(), 0, after));
    }
  }
  return true;
}

// --- Back into the document

bool zqPDFData::SetAnnotData(zqAnnot* annot) {
  const ObxObj widget = annot->m_object;
  if ((annot->m_kind == zqAnnotCheckBox || annot->m_kind == zqAnnotRadioButton) &&
      annot->m_exportValueChanged) {
    zqTmpStr<char> current;
    if (!GetAnnotExportValueString(widget, current, false) ||
        !SetAnnotExportValueString(widget, current, annot->m_exportValue)) {
      return false;
    }
  }
  const std::vector<ObxObj> chain = FieldChain(widget);
  if (annot->m_shortDesc->text.length() == 0) {
    // The whole chain is cleared, since a description left on a field above would be found again
    // at the next reading.
    for (const ObxObj dict : chain) HostDictRemove(dict, SL_Atoms::ShortDescription_K);
    return true;
  }
  ObxObj text{};
  if (!UniStringToObj(annot->m_shortDesc->text, text)) return false;
  // The description goes to the nearest named field. Without one nothing is written, and that is
  // no failure.
  const auto named = std::ranges::find_if(chain, IsNamed);
  if (named != chain.end()) HostDictPut(*named, SL_Atoms::ShortDescription_K, text);
  return true;
}

// Takes the waiting widgets in runs of equal field numbers; only neighbours in the list form a
// group. With group false the list is just emptied.
void zqPDFData::SetAnnotationHierarchy(bool group) {
  const auto widgetOf = [](const zqListElement* e) { return static_cast<zqAnnot*>(e->Private()); };
  for (const zqListElement* first = group ? m_pendingWidgets.Head() : nullptr; first != nullptr;) {
    const uint32_t field = first->Numeric();
    const zqListElement* next = first->Next();
    // A widget alone under its number gets group 0. For 12, 12, 15 the first two get 12 and the
    // third gets 0.
    widgetOf(first)->m_fieldGroup =
        next != nullptr && next->Numeric() == field ? static_cast<int32_t>(field) : 0;
    for (; next != nullptr && next->Numeric() == field; next = next->Next()) {
      // The boxes of one question can have their answers for descriptions.
      if (widgetOf(next)->m_shortDesc->text == widgetOf(first)->m_shortDesc->text)
        widgetOf(next)->SetHierarchy(widgetOf(first));
      widgetOf(next)->m_fieldGroup = static_cast<int32_t>(field);
    }
    // The inner loop has moved next past the run, so this is the first widget of another field or
    // the end.
    first = next;
  }
  // Emptied in either case, so that no pointers to annotations stay behind.
  m_pendingWidgets.Purge();
}
