#pragma once
#include <array>
#include <string>

namespace headless {

/// The glyph names that an encoding of simple fonts gives to the codes; "" where it has none. Names a reader
/// knows: StandardEncoding, WinAnsiEncoding, MacRomanEncoding, Symbol, ZapfDingbats.
const std::array<std::string, 256>& encodingNames(const std::string& encoding);

/// One of the fonts that every reader has.
class StandardFont {
 public:
  /// Null when the name, subset prefix and style suffix understood, is none of them.
  static const StandardFont* named(const std::string& name);
  /// The one that readers take for a font without any measures.
  static const StandardFont* substitute(bool fixedPitch, bool serif, bool bold, bool italic);

  /// In ems; below 0 for a glyph that the font lacks.
  double width(const std::string& glyph) const;
  const char* builtInEncoding() const;
  double ascent() const;
  double descent() const;

  enum Family { fixed, symbol, dingbats, sans, serif } family = fixed;
  bool bold = false, italic = false;
};

}  // namespace headless
