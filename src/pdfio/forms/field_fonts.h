#pragma once
#include <array>
#include <optional>

#include "pdfio/forms/object_maker.h"

/// The font in which text is typed into a page's fields.
enum zqTextFontType : int32_t {
  zqFieldFontChineseSimplified = 0,
  zqFieldFontChineseTraditional = 1,
  zqFieldFontJapanese = 2,
  zqFieldFontKorean = 3,
  zqFieldFontHelvetica = 4,
  zqFieldFontCourier = 5,
  zqFieldFontCount = 6,
};

/// The font dictionaries of one page's text fields, each made when it is first needed. None is embedded.
class zqFieldFonts {
 public:
  static bool IsLatin(zqTextFontType type) { return type >= zqFieldFontHelvetica; }
  static const char* ResourceName(zqTextFontType type);

  ObxObj CreateFieldFont(const zqObjectMaker& make, zqTextFontType type);
  /// PDFDocEncoding, for the Latin fonts.
  ObxObj CreateFieldEncoding(const zqObjectMaker& make);

 private:
  std::array<std::optional<ObxObj>, zqFieldFontCount> m_fonts;
  std::optional<ObxObj> m_encoding;
};
