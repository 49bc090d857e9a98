#include "pdfio/forms/field_fonts.h"

#include <sstream>
#include <string>

namespace {

struct FarEastFont {
  const char *name, *family, *cmap, *ordering;
  int32_t supplement, ascent, descent, capHeight, xHeight, stemV, weight, left, right;
};
constexpr FarEastFont kFarEastFonts[] = {
    {"CorvanSerifSC-Light", "Corvan Serif SC", "UniGB-UTF16-H", "GB1", 4, 905, -254, 626, 447, 40, 300, -134,
     1001},
    {"CorvanSerifTC-Light", "Corvan Serif TC", "UniCNS-UTF16-H", "CNS1", 4, 918, -121, 731, 484, 52, 300, -38,
     1002},
    {"CorvanSerifJP-Regular", "Corvan Serif JP", "UniJIS-UCS2-H", "Japan1", 4, 1317, -340, 742, 501, 80, 400,
     -437, 1147},
    {"CorvanSerifKR-Medium", "Corvan Serif KR", "UniKS-UCS2-H", "Korea1", 1, 880, -148, 719, 478, 60, 500,
     -28, 1001},
};

/// What PDFDocEncoding has in place of the standard Latin encoding.
constexpr char kDifferences[] =
    "24 breve caron circumflex dotaccent hungarumlaut ogonek ring tilde 39 quotesingle 96 grave 128 bullet "
    "dagger daggerdbl ellipsis emdash endash florin fraction guilsinglleft guilsinglright minus perthousand "
    "quotedblbase quotedblleft quotedblright quoteleft quoteright quotesinglbase trademark fi fl Lslash OE "
    "Scaron Ydieresis Zcaron dotlessi lslash oe scaron zcaron 160 Euro 164 currency 166 brokenbar 168 "
    "dieresis copyright ordfeminine 172 logicalnot .notdef registered macron degree plusminus twosuperior "
    "threesuperior acute mu 183 periodcentered cedilla onesuperior ordmasculine 188 onequarter onehalf "
    "threequarters 192 Agrave Aacute Acircumflex Atilde Adieresis Aring AE Ccedilla Egrave Eacute "
    "Ecircumflex Edieresis Igrave Iacute Icircumflex Idieresis Eth Ntilde Ograve Oacute Ocircumflex Otilde "
    "Odieresis multiply Oslash Ugrave Uacute Ucircumflex Udieresis Yacute Thorn germandbls agrave aacute "
    "acircumflex atilde adieresis aring ae ccedilla egrave eacute ecircumflex edieresis igrave iacute "
    "icircumflex idieresis eth ntilde ograve oacute ocircumflex otilde odieresis divide oslash ugrave "
    "uacute ucircumflex udieresis yacute thorn ydieresis";

/// Readers choose a font of their own by the character collection, so every glyph has the full width.
ObxObj CreateDescFont(const zqObjectMaker& make, const FarEastFont& font) {
  constexpr int32_t kSerifNonsymbolic = 34;
  const ObxObj descriptor =
      make.IndirectDict({{"Type", make.Name("FontDescriptor")},
                         {"FontName", make.Name(font.name)},
                         {"FontFamily", make.String(font.family)},
                         {"FontStretch", make.Name("Normal")},
                         {"Flags", make.Long(kSerifNonsymbolic)},
                         {"FontBBox", make.Longs({font.left, font.descent, font.right, font.ascent})},
                         {"Ascent", make.Long(font.ascent)},
                         {"Descent", make.Long(font.descent)},
                         {"CapHeight", make.Long(font.capHeight)},
                         {"XHeight", make.Long(font.xHeight)},
                         {"StemV", make.Long(font.stemV)},
                         {"FontWeight", make.Long(font.weight)},
                         {"ItalicAngle", make.Long(0)}});
  // As ISO 32000 names the collections of the predefined CMaps; font and CMap must agree in it.
  const ObxObj collection = make.Dict({{"Registry", make.String("Adobe")},
                                       {"Ordering", make.String(font.ordering)},
                                       {"Supplement", make.Long(font.supplement)}});
  return make.IndirectDict({{"Type", make.Name("Font")},
                            {"Subtype", make.Name("CIDFontType0")},
                            {"BaseFont", make.Name(font.name)},
                            {"FontDescriptor", descriptor},
                            {"CIDSystemInfo", collection},
                            {"DW", make.Long(1000)}});
}

}  // namespace

const char* zqFieldFonts::ResourceName(zqTextFontType type) {
  return !IsLatin(type) ? kFarEastFonts[type].name : type == zqFieldFontCourier ? "Cour" : "Helv";
}

ObxObj zqFieldFonts::CreateFieldFont(const zqObjectMaker& make, zqTextFontType type) {
  std::optional<ObxObj>& slot = m_fonts[static_cast<size_t>(type)];
  if (slot) return *slot;
  const ObxObj font =
      make.IndirectDict({{"Type", make.Name("Font")}, {"Name", make.Name(ResourceName(type))}});
  if (IsLatin(type)) {
    make.AddDictObjs(font, {{"Subtype", make.Name("Type1")},
                            {"BaseFont", make.Name(type == zqFieldFontCourier ? "Courier" : "Helvetica")},
                            {"Encoding", CreateFieldEncoding(make)}});
  } else {
    const FarEastFont& data = kFarEastFonts[type];
    make.AddDictObjs(font, {{"Subtype", make.Name("Type0")},
                            {"BaseFont", make.Name(data.name)},
                            {"Encoding", make.Name(data.cmap)},
                            {"DescendantFonts", make.Array({CreateDescFont(make, data)})}});
  }
  return slot.emplace(font);
}

ObxObj zqFieldFonts::CreateFieldEncoding(const zqObjectMaker& make) {
  if (m_encoding) return *m_encoding;
  const ObxObj differences = make.Array({});
  std::istringstream words(kDifferences);
  for (std::string word; words >> word;) {
    const bool code = word[0] >= '0' && word[0] <= '9';
    make.AddArrayObj(differences, code ? make.Long(std::stoi(word)) : make.Name(word.c_str()));
  }
  return m_encoding.emplace(
      make.IndirectDict({{"Type", make.Name("Encoding")}, {"Differences", differences}}));
}
