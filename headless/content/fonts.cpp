/*
 * Answers the host's calls about fonts and colours, with PDF dictionaries and the font's metrics
 * as the source. Attributes are gathered from the font dictionary, its descriptor and FontMetrics,
 * then scaled to thousandths of an em. A new font is a dictionary built in a fixed order: first
 * the names, then widths measured from them, and last the font record that DocContent gives for
 * it. Colours go through toRgb, which calls itself for spaces that rest on another space, and are
 * clamped only at the end. The tables at the bottom tie these functions to the host's entries.
 */
#include <algorithm>
#include <cmath>

#include "headless/content/access.h"

// Fonts and colours as page content shows them.

namespace headless {
namespace {

// Anything but a number counts as 0, so a missing key needs no check by the caller.
double valueOf(QPDFObjectHandle object) { return object.isNumber() ? object.getNumericValue() : 0; }
// The clamp comes before the rounding, since a 32-bit integer ends near 2.147e9 and a file may
// hold larger numbers.
std::int32_t whole(double value) {
  return static_cast<std::int32_t>(std::lround(std::clamp(value, -2e9, 2e9)));
}

void fontAttrs(HostFont font, HostFontAttrs* out, std::int32_t size) {
  checkSize(size, sizeof *out);
  QPDFObjectHandle dict = checked(font).dict, described = dict;
  const std::string type = nameOf(dict.getKey("/Subtype"));
  // A composite font keeps its descriptor in its descendant. Both an array and a bare dictionary
  // are taken; with neither, the font's own dictionary goes on being searched.
  if (auto fonts = dict.getKey("/DescendantFonts"); type == "Type0") {
    if (fonts.isArray() && fonts.getArrayNItems() > 0) fonts = fonts.getArrayItem(0);
    if (fonts.isDictionary()) described = fonts;
  }
  auto descriptor = described.getKey("/FontDescriptor");
  auto name = dict.getKey("/BaseFont");
  // A browser draws the letters of some fonts itself (Type 3), and only their descriptor tells which they
  // are.
  if (!name.isName() && descriptor.isDictionary()) name = descriptor.getKey("/FontName");
  if (!name.isName()) name = dict.getKey("/Name");
  *out = {};
  out->name = atom(nameOf(name));
  out->type = atom(type);
  out->charSet = atom("");
  // The host gets a single name, so an encoding given as a dictionary is reduced to the one that
  // it builds on.
  auto encoding = dict.getKey("/Encoding");
  if (encoding.isDictionary()) encoding = encoding.getKey("/BaseEncoding");
  out->encoding = atom(nameOf(encoding));
  out->vertical = font->metrics().vertical();
  // This box holds for Type 3 fonts and for those without a descriptor; the others get theirs
  // replaced below.
  GlyphBox box = font->metrics().box();
  if (descriptor.isDictionary()) {
    out->flags = static_cast<std::uint32_t>(whole(valueOf(descriptor.getKey("/Flags"))));
    out->capHeight = whole(valueOf(descriptor.getKey("/CapHeight")));
    out->italicAngle = whole(valueOf(descriptor.getKey("/ItalicAngle")));
    out->stemWidth = whole(valueOf(descriptor.getKey("/StemV")));
    if (type != "Type3") box = font->metrics().lettersIn(GlyphBox::of(descriptor.getKey("/FontBBox")));
  }
  // From ems to thousandths: an ascent of 0.75 becomes 750.
  out->ascent = whole(font->metrics().ascent() * 1000);
  out->descent = whole(font->metrics().descent() * 1000);
  double across = 1, up = 1;
  if (type == "Type3") {
    auto matrix = dict.getKey("/FontMatrix");
    // Glyph units of a Type 3 font are its own. With a scale of 0.01 the factor is 10, so a right
    // side of 75 becomes 750. Only the two scales count here, not slant or shift.
    const bool given = matrix.isArray() && matrix.getArrayNItems() == 6;
    across = given ? valueOf(matrix.getArrayItem(0)) * 1000 : 1;
    up = given ? valueOf(matrix.getArrayItem(3)) * 1000 : 1;
  }
  out->left = whole(box.left * across);
  out->bottom = whole(box.bottom * up);
  out->right = whole(box.right * across);
  out->top = whole(box.top * up);
  // An empty box becomes a square of one em. The test follows the rounding, so a box that shrinks
  // to nothing counts as empty too.
  if (out->left == 0 && out->bottom == 0 && out->right == 0 && out->top == 0) out->right = out->top = 1000;
}

void fontObject(HostFont font, ObxObj* out) { *out = toHost(checked(font).doc, font->dict); }

// The call names no document, so the font goes into the one that OpenDocuments::latest gives.
// Without one the result is null and no error is raised.
HostFont fontNew(const HostFontAttrs* attrs, std::int32_t size, std::int32_t first, std::int32_t last,
                 const void*) {
  checkSize(size, sizeof *attrs);
  const HostDoc doc = OpenDocuments::latest();
  if (doc == nullptr) return nullptr;
  auto dict = QPDFObjectHandle::newDictionary();
  dict.replaceKey("/Type", QPDFObjectHandle::newName("/Font"));
  dict.replaceKey("/Subtype", QPDFObjectHandle::newName(attrs->type != kHostNoAtom && attrs->type != 0
                                                            ? keyOf(attrs->type)
                                                            : "/Type1"));
  dict.replaceKey("/BaseFont", QPDFObjectHandle::newName(keyOf(attrs->name)));
  if (attrs->encoding != kHostNoAtom && attrs->encoding != 0 && !atomText(attrs->encoding).empty())
    dict.replaceKey("/Encoding", QPDFObjectHandle::newName(keyOf(attrs->encoding)));
  // From here on dict refers to the object in the PDF, so the keys that are added below land in
  // that same object.
  dict = doc->pdf->makeIndirectObject(dict);
  // Widths as every reader knows them; codes that the caller adds get theirs from it.
  const FontMetrics metrics(dict, DocContent::of(doc).effort);
  // These are measured while the dictionary has no /Widths yet, so they follow from its name and
  // encoding. An advance of 0.5 em is written as 500.
  auto widths = QPDFObjectHandle::newArray();
  // The second clamp starts at the new first code, so there is at least one width: 300 and 10
  // become 255 and 255.
  first = std::clamp(first, 0, 255);
  last = std::clamp(last, first, 255);
  for (std::int32_t code = first; code <= last; ++code) {
    const char byte = static_cast<char>(code);
    widths.appendItem(QPDFObjectHandle::newInteger(whole(metrics.next({&byte, 1}).advance * 1000)));
  }
  dict.replaceKey("/FirstChar", QPDFObjectHandle::newInteger(first));
  dict.replaceKey("/LastChar", QPDFObjectHandle::newInteger(last));
  dict.replaceKey("/Widths", widths);
  // Asked for only now, so that DocContent gets the dictionary with its widths in place.
  Ref<HostFontRec> font(DocContent::of(doc).font(dict));
  return font.release();
}

HostFont fontOf(ObxObj dict) {
  const HostDoc doc = docOf(dict);
  if (doc == nullptr) raise(kErrorArgument, "no font dictionary was given");
  Ref<HostFontRec> font(DocContent::of(doc).font(toLibrary(dict)));
  return font.release();
}

// Colours, good enough to tell light from dark.

struct Rgb {
  double r, g, b;
};

/// For a colour that cannot be told. Never white: text in white on bare paper is hidden.
constexpr Rgb kUnknown{0.5, 0.5, 0.5};

// Reduces a colour step by step to a space whose numbers can be read directly. The depth ends
// chains of spaces that rest on each other without end. Results may lie outside 0 to 1.
Rgb toRgb(HostColorSpace space, std::vector<double> v, int depth = 0) {
  if (space == nullptr || space->family == "Pattern" || depth > 4 || v.empty()) return kUnknown;
  const std::string& family = space->family;
  // Gives null for a missing item, so the type checks on the result simply fail.
  const auto item = [&](int i) {
    return space->object.isArray() && i < space->object.getArrayNItems() ? space->object.getArrayItem(i)
                                                                         : QPDFObjectHandle::newNull();
  };
  // Lab goes to XYZ and then to sRGB. A lightness of 100 with both other values 0 makes x, y and z
  // 1, which ends close to white.
  if (family == "Lab" && v.size() >= 3) {
    const double y = (v[0] + 16) / 116, x = y + v[1] / 500, z = y - v[2] / 200;
    const auto cube = [](double t) { return t > 6.0 / 29 ? t * t * t : 3 * 36.0 / 841 * (t - 4.0 / 29); };
    const double X = 0.9505 * cube(x), Y = cube(y), Z = 1.089 * cube(z);
    const auto gamma = [](double t) {
      return t <= 0.0031308 ? 12.92 * std::max(0.0, t) : 1.055 * std::pow(t, 1 / 2.4) - 0.055;
    };
    return {gamma(3.2406 * X - 1.5372 * Y - 0.4986 * Z), gamma(-0.9689 * X + 1.8758 * Y + 0.0415 * Z),
            gamma(0.0557 * X - 0.204 * Y + 1.057 * Z)};
  }
  if (family == "Indexed" || family == "I") {
    const HostColorSpace under = space->madeOf(1);
    constexpr std::size_t kMostTable = 256 * 32;  // colours and their components
    auto table = item(3);
    const std::string bytes = table.isString()   ? table.getStringValue()
                              : table.isStream() ? decodedStart(table, kMostTable)
                                                 : "";
    const std::size_t count = under != nullptr ? static_cast<std::size_t>(under->components) : 0;
    // Colours lie one after another: index 2 over three components starts at byte 6. A negative
    // index counts as 0.
    const auto at = static_cast<std::size_t>(std::max(0.0, v[0])) * count;
    if (count == 0 || at + count > bytes.size()) return kUnknown;
    std::vector<double> color;
    for (std::size_t i = 0; i < count; ++i)
      color.push_back(static_cast<unsigned char>(bytes[at + i]) / 255.0);
    // Bytes were scaled to 0 to 1, but Lab has other ranges. A byte of 128 in the second place
    // becomes 0 again, which is neutral.
    if (under->family == "Lab") color = {color[0] * 100, color[1] * 255 - 128, color[2] * 255 - 128};
    return toRgb(under, color, depth + 1);
  }
  if (family == "Separation" || family == "DeviceN") {
    const HostColorSpace under = space->madeOf(2);
    const Function* const tint = space->tint();
    // The tint function runs only if the document's allowance covers its cost. A refusal leaves
    // the colour empty, as does a failed function, and the size check below turns both into
    // kUnknown.
    const bool told = tint != nullptr && DocContent::of(space->doc).extras.spend(tint->cost());
    const std::vector<double> color = told ? tint->at(v) : std::vector<double>();
    const bool fits = under != nullptr && color.size() == static_cast<std::size_t>(under->components);
    return fits ? toRgb(under, color, depth + 1) : kUnknown;
  }
  if (family == "ICCBased" && item(1).isStream()) {
    // A profile with a scale of its own, such as Lab's, tells nothing by its numbers alone.
    if (auto range = item(1).getDict().getKey("/Range"); range.isArray())
      for (auto& limit : range.getArrayAsVector())
        if (valueOf(limit) != 0 && valueOf(limit) != 1) return kUnknown;
  }
  // Four values are read as inks with black last. An ink of 0.2 under a black of 0.5 leaves 0.8 *
  // 0.5 = 0.4 of the light.
  if (v.size() >= 4) {
    const auto mix = [&](double ink) {
      return (1 - std::clamp(ink, 0.0, 1.0)) * (1 - std::clamp(v[3], 0.0, 1.0));
    };
    return {mix(v[0]), mix(v[1]), mix(v[2])};
  }
  return v.size() == 3 ? Rgb{v[0], v[1], v[2]} : Rgb{v[0], v[0], v[0]};
}

void colorToRgb(const HostColorSpec* color, HostFixed* out) {
  if (color == nullptr || color->space == nullptr) raise(kErrorArgument, "no colour was given");
  std::vector<double> values;
  const int count = std::min(color->space->components, 64);
  for (int i = 0; i < count; ++i) {
    // The longer list in value goes first where it reaches this far. Otherwise the first eight
    // come from the colour itself, and later ones are 0.
    const bool many =
        color->value != nullptr && static_cast<std::size_t>(i) < color->value->components.size();
    values.push_back(many    ? fromFixed(color->value->components[static_cast<std::size_t>(i)])
                     : i < 8 ? fromFixed(color->components[i])
                             : 0);
  }
  const Rgb rgb = toRgb(color->space, values);
  out[0] = toFixed(std::clamp(rgb.r, 0.0, 1.0));
  out[1] = toFixed(std::clamp(rgb.g, 0.0, 1.0));
  out[2] = toFixed(std::clamp(rgb.b, 0.0, 1.0));
}

const TablePart<ContentReadTable> readPart(0x80001, [](auto& table) {
  table.provide(HostFontGetAttrs, guarded<fontAttrs>).provide(HostFontGetObj, guarded<fontObject>);
});
const TablePart<ContentWriteTable> writePart(0x80000, [](auto& table) {
  table.provide(HostFontNewFromAttrs, guarded<fontNew>).provide(HostFontOfObj, guarded<fontOf>);
});
const TablePart<ContentPrivateTable> privatePart(0x80000, [](auto& table) {
  table.provide(HostColorSpecToRGB, guarded<colorToRgb>);
});

}  // namespace
}  // namespace headless
