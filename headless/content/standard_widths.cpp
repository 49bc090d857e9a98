#include "headless/content/standard_widths.h"

#include <algorithm>
#include <cctype>
#include <cstring>
#include <iterator>

namespace headless {
namespace {

struct LatinWidths {
  const char* name;
  short widths[6];
};
struct GlyphWidth {
  const char* name;
  short width;
};

#include "headless/content/standard_widths.inc"

template <class Entry, std::size_t N>
const Entry* lookUp(const Entry (&table)[N], const std::string& name) {
  const auto found = std::lower_bound(
      std::begin(table), std::end(table), name,
      [](const Entry& e, const std::string& n) { return std::strcmp(e.name, n.c_str()) < 0; });
  return found != std::end(table) && name == found->name ? found : nullptr;
}

std::array<std::string, 256> named(const char* const (&names)[256]) {
  std::array<std::string, 256> all;
  std::copy(std::begin(names), std::end(names), all.begin());
  return all;
}

}  // namespace

const std::array<std::string, 256>& encodingNames(const std::string& encoding) {
  static const auto standard = named(kStandardNames), winAnsi = named(kWinAnsiNames),
                    mac = named(kMacRomanNames), symbol = named(kSymbolNames),
                    dingbats = named(kDingbatsNames);
  if (encoding == "WinAnsiEncoding") return winAnsi;
  if (encoding == "MacRomanEncoding") return mac;
  if (encoding == "Symbol") return symbol;
  if (encoding == "ZapfDingbats") return dingbats;
  return standard;
}

const StandardFont* StandardFont::substitute(bool fixedPitch, bool serif, bool bold, bool italic) {
  static const auto fonts = [] {
    std::array<StandardFont, 20> all;
    for (int i = 0; i < 20; ++i) {
      all[i].family = static_cast<Family>(i / 4);
      all[i].bold = i & 1;
      all[i].italic = i & 2;
    }
    return all;
  }();
  const Family family = fixedPitch ? fixed : serif ? StandardFont::serif : sans;
  return &fonts[family * 4 + (italic ? 2 : 0) + (bold ? 1 : 0)];
}

const StandardFont* StandardFont::named(const std::string& full) {
  std::string name;
  const std::size_t start = full.size() > 7 && full[6] == '+' ? 7 : 0;
  for (std::size_t i = start; i < full.size(); ++i)
    if (std::isalpha(static_cast<unsigned char>(full[i]))) name += static_cast<char>(std::tolower(full[i]));
  static const StandardFont symbolFont = [] {
    StandardFont f;
    f.family = symbol;
    return f;
  }();
  static const StandardFont dingbatsFont = [] {
    StandardFont f;
    f.family = dingbats;
    return f;
  }();
  if (name == "zapfdingbats") return &dingbatsFont;
  static constexpr struct {
    const char* name;
    Family family;
  } kFamilies[] = {{"timesnewromanpsmt", serif},
                   {"timesnewromanps", serif},
                   {"timesnewroman", serif},
                   {"times", serif},
                   {"arialmt", sans},
                   {"arial", sans},
                   {"helvetica", sans},
                   {"couriernewpsmt", fixed},
                   {"couriernewps", fixed},
                   {"couriernew", fixed},
                   {"courier", fixed},
                   {"symbol", symbol}};
  for (const auto& candidate : kFamilies) {
    if (name.rfind(candidate.name, 0) != 0) continue;
    std::string style = name.substr(std::strlen(candidate.name));
    if (style.size() > 2 && style.compare(style.size() - 2, 2, "mt") == 0) style.resize(style.size() - 2);
    const bool bold = style.rfind("bold", 0) == 0;
    if (bold) style.erase(0, 4);
    const bool italic = style == "italic" || style == "oblique";
    if (!italic && !style.empty() && style != "roman" && style != "mt") return nullptr;
    if (candidate.family == symbol) return &symbolFont;
    return substitute(candidate.family == fixed, candidate.family == serif, bold, italic);
  }
  return nullptr;
}

double StandardFont::width(const std::string& glyph) const {
  if (family == fixed) return 0.6;
  if (family == symbol || family == dingbats) {
    const auto* entry = family == symbol ? lookUp(kSymbolWidths, glyph) : lookUp(kDingbatsWidths, glyph);
    return entry != nullptr ? entry->width / 1000.0 : -1;
  }
  const auto* entry = lookUp(kLatinWidths, glyph);
  const int column = family == sans ? bold : 2 + (italic ? 2 : 0) + (bold ? 1 : 0);
  return entry != nullptr ? entry->widths[column] / 1000.0 : -1;
}

const char* StandardFont::builtInEncoding() const {
  return family == symbol ? "Symbol" : family == dingbats ? "ZapfDingbats" : "StandardEncoding";
}

double StandardFont::ascent() const {
  return family == sans ? 0.718 : family == serif ? 0.683 : family == fixed ? 0.629 : 0.82;
}
double StandardFont::descent() const {
  return family == sans ? -0.207 : family == serif ? -0.217 : family == fixed ? -0.157 : -0.18;
}

}  // namespace headless
