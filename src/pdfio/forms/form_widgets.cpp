// The dictionaries and appearances of new fields.

#include <algorithm>
#include <array>

#include "host/object_read.h"
#include "pdfio/forms/form_writer.h"

namespace {

// Field flags.
constexpr int32_t kMultiLine = 0x1000;
// Once a button of the group is on, clicking it again does not turn it off.
constexpr int32_t kNoToggleToOff = 0x4000;
constexpr int32_t kRadio = 0x8000;
constexpr int32_t kDoNotScroll = 0x800000;
constexpr int32_t kComb = 0x1000000;

constexpr int32_t kPrinted = 4;          // annotation flag
constexpr int32_t kCentred = 1;          // alignment
constexpr int32_t kSignaturesExist = 1;  // flag of the form
// A size of 0 leaves it to the reader to fit the text to the field.
constexpr char kButtonFont[] = "/ZaDb 0 Tf 0 g";

}  // namespace

// Takes the two corners in points of the page as it is shown and turns them back to the page as it
// lies in the file. ProcessPageCoords must have set the origin, the page box and the turn. On a
// page of 612 by 792 turned once, the corners 100, 200 and 300, 220 become 392, 100 and 412, 300:
// the sides change places.
ObxObj zqAddFormPDF::RectObj(const zqRect& rect) const {
  float x1 = 0, y1 = 0, x2 = 0, y2 = 0;
  TransformCoord(rect.left, rect.bottom, x1, y1);
  TransformCoord(rect.right, rect.top, x2, y2);
  const std::array<float, 4> byTurns[] = {{x1, y1, x2, y2},
                                          {m_width - y2, x1, m_width - y1, x2},
                                          {m_width - x2, m_height - y2, m_width - x1, m_height - y1},
                                          {y1, m_height - x2, y2, m_height - x1}};
  // The index is 0 to 3, which ProcessPageCoords ensures.
  const auto [left, bottom, right, top] = byTurns[m_quarterTurns];
  // The page box need not begin at 0, 0, so its corner is added last.
  return m_make.Array({m_make.Number(m_left + left), m_make.Number(m_bottom + bottom),
                       m_make.Number(m_left + right), m_make.Number(m_bottom + top)});
}

// Makes an appearance whose content is drawn upright from 0, 0 in the size the box has on the
// shown page. The matrix turns it counterclockwise by as much as the page is turned clockwise. It
// needs no shift, since a reader fits the turned bounds into the widget's Rect: a box of 200 by 20
// on a page turned once ends up 20 wide and 200 high, as RectObj has it.
ObxObj zqAddFormPDF::XObject(const zqRect& box, std::string_view content) const {
  constexpr int32_t kCosine[] = {1, 0, -1, 0}, kSine[] = {0, 1, 0, -1};
  const int32_t cosine = kCosine[m_quarterTurns], sine = kSine[m_quarterTurns];
  const ObxObj bounds =
      m_make.Array({m_make.Long(0), m_make.Long(0), m_make.Number(TransformCoord(box.Width())),
                    m_make.Number(TransformCoord(box.Height()))});
  return m_make.Stream(content,
                       {{"Type", m_make.Name("XObject")},
                        {"Subtype", m_make.Name("Form")},
                        {"FormType", m_make.Long(1)},
                        {"BBox", bounds},
                        {"Matrix", m_make.Longs({cosine, sine, -sine, cosine, 0, 0})},
                        {"Resources", m_make.Dict({{"ProcSet", m_make.Array({m_make.Name("PDF")})}})}});
}

ObxObj zqAddFormPDF::NewWidget(const zqRect& rect, ObxObj appearances) const {
  // The widget is an indirect object because the page's Annots, a group's Kids and the field's
  // m_source refer to it, the last by object number.
  return m_make.IndirectDict({{"Type", m_make.Name("Annot")},
                              {"Subtype", m_make.Name("Widget")},
                              {"P", m_pageDict},
                              {"F", m_make.Long(kPrinted)},
                              {"Rect", RectObj(rect)},
                              {"AP", appearances}});
}

void zqAddFormPDF::NameField(ObxObj field, const char* type, zqNamedFormObject& object) {
  // This must come first: it fills in an empty m_wdesc, which is written as TU below.
  const zqTmpStr<wchar_t> name = m_namer.UniqueFieldName(field, object);
  m_make.AddDictObjs(
      field, {{"FT", m_make.Name(type)}, {"T", m_make.Text(name)}, {"TU", m_make.Text(object.m_wdesc)}});
}

// --- Text fields

void zqAddFormPDF::SetFieldFont(ObxObj field, zqTextFontType type) {
  // One name serves in three places, the DA string, the field's own resources and the form's, and
  // must agree in all of them for the font to be found.
  const char* const name = zqFieldFonts::ResourceName(type);
  const ObxObj font = m_fonts.CreateFieldFont(m_make, type);
  const ObxObj resources = m_make.Dict({{"Font", m_make.Dict({{name, font}})}});
  if (zqFieldFonts::IsLatin(type))
    m_make.AddDictObj(resources, "Encoding",
                      m_make.Dict({{"PDFDocEncoding", m_fonts.CreateFieldEncoding(m_make)}}));
  m_make.AddDictObjs(field,
                     {{"DA", m_make.String("/" + std::string(name) + "  0 Tf 0 g")}, {"DR", resources}});

  // Most readers look for the font in the form's resources only.
  const ObxObj formFonts = m_make.Ensure(m_make.Ensure(m_form, "DR", kHostDict), "Font", kHostDict);
  // A font that the form already has under this name stays, since older fields may be drawn with
  // it.
  if (hostIs(m_make.GetDictObj(formFonts, name), kHostNull)) m_make.AddDictObj(formFonts, name, font);
}

ObxObj zqAddFormPDF::GenerateTextAnnot(zqStringField& field) {
  const bool comb = field.IsOfType(zqFormCombs), signature = field.IsOfType(zqFormDigSig);
  // The normal appearance is an empty marked section, which a reader replaces with the typed text.
  const ObxObj widget =
      NewWidget(field.m_rect, m_make.Dict({{"N", XObject(field.m_rect, "/Tx BMC\nEMC\n")}}));
  NameField(widget, signature ? "Sig" : "Tx", field);
  // The cells of a comb are of equal width, which suits a font whose characters are too. Only
  // Helvetica gives way; a Chinese, Japanese or Korean font is kept.
  SetFieldFont(widget, comb && m_fontType == zqFieldFontHelvetica ? zqFieldFontCourier : m_fontType);
  if (comb || field.IsOfType(zqFormFillInML))
    m_make.AddDictObj(widget, "Ff", m_make.Long(comb ? kComb | kDoNotScroll : kMultiLine));
  // A maximum length takes precedence: a table field that has one is not centred.
  if (field.m_maxLength != 0) {
    m_make.AddDictObj(widget, "MaxLen", m_make.Long(field.m_maxLength));
  } else if (field.IsOfType(zqFormFillInTbl)) {
    m_make.AddDictObj(widget, "Q", m_make.Long(kCentred));
  }
  // What is typed must stand upright on the page as it is shown.
  if (m_quarterTurns != 0)
    m_make.AddDictObj(widget, "MK", m_make.Dict({{"R", m_make.Long(90 * m_quarterTurns)}}));
  if (signature) {
    // Other bits that the form has set are kept: flags of 2 become 3, and a missing entry counts
    // as 0.
    const int32_t flags = hostInteger(m_make.GetDictObj(m_form, "SigFlags")).value_or(0);
    m_make.AddDictObj(m_form, "SigFlags", m_make.Long(flags | kSignaturesExist));
  }
  return widget;
}

// --- Buttons

ObxObj zqAddFormPDF::ButtonAppearance(const zqToggleField& toggle, bool down, bool on) {
  // Draws one state of a button in a box of its own at 0, 0. Neither down nor on leaves the
  // content empty, down alone fills the inside with grey, and on adds a black mark over it.
  const zqRect box(0, toggle.m_rect.Height(), 0, toggle.m_rect.Width());
  // With the origin at the bottom of the box, the path starts at 0, 0 like the BBox that XObject
  // writes. The pop below has to bring back the page's origin before RectObj places the widget.
  PushTransformCoord(0, box.bottom);
  zqRect inside = box;
  // A negative border would make the inside larger than the box.
  const int32_t border = std::max(toggle.m_border, 0);
  inside.Inflate(-border, -border);
  // A border too wide for the button leaves no inside, so the whole box is used.
  if (!inside.IsValid()) inside = box;
  std::string content;
  if (down) content += "0.5 0.5 0.5 rg\n" + ShapeString(inside, toggle.m_shape, true);
  if (on) {
    // The mark is inset by an eighth of what the border leaves: 100 for a width of 800.
    inside.Inflate(-inside.Width() / 8, -inside.Height() / 8);
    content += "0 0 0 rg\n" + ShapeString(inside, toggle.m_shape, true);
  }
  PopTransformCoord();
  return XObject(box, content);
}

zqAddFormPDF::RadioGroup zqAddFormPDF::GenerateRadioGroup(zqFormGroup& group) {
  // The group is a field without a widget. Its Kids start empty, and ProcessAnnotRefs adds each
  // button after making it; the buttons take their type and DA from here.
  const ObxObj field = m_make.IndirectDict(
      {{"Ff", m_make.Long(group.IsOfType(zqFormRadioGrp0) ? kRadio : kRadio | kNoToggleToOff)},
       {"DA", m_make.String(kButtonFont)},
       {"Kids", m_make.Array({})}});
  NameField(field, "Btn", group);
  return {&group, field, m_make.GetDictObj(field, "Kids")};
}

ObxObj zqAddFormPDF::GenerateToggleAnnot(zqToggleField& toggle, const RadioGroup* radio) {
  // A radio group's value is the name of the state that is on, so each button needs its own.
  const int32_t before = radio != nullptr ? hostArrayLength(radio->kids) : 0;
  // The button is not yet among the kids, so the first is "On", the second "On2" and the third
  // "On3". A check box stands alone and is "On".
  const std::string on = before == 0 ? "On" : "On" + std::to_string(before + 1);
  const auto states = [&](bool down) {
    return m_make.Dict(
        {{"Off", ButtonAppearance(toggle, down, false)}, {on.c_str(), ButtonAppearance(toggle, down, true)}});
  };
  const ObxObj widget = NewWidget(toggle.m_rect, m_make.Dict({{"N", states(false)}, {"D", states(true)}}));
  // The state must be a key of the N dictionary, and both kinds of button start with "Off".
  m_make.AddDictObj(widget, "AS", m_make.Name("Off"));
  if (radio != nullptr) {
    m_namer.UniqueFieldName(widget, toggle);  // taken, although the widget carries none
    m_make.AddDictObjs(widget,
                       {{"Parent", radio->field},
                        {"TU", m_make.Text(toggle.m_wdesc)},  // its own answer; the field has the question
                        {"BS", m_make.Dict({{"W", m_make.Long(0)}})}});
  } else {
    // A check box is field and widget in one dictionary, so it carries the name, type and DA that
    // a radio button has in its parent.
    NameField(widget, "Btn", toggle);
    m_make.AddDictObj(widget, "DA", m_make.String(kButtonFont));
  }
  return widget;
}
