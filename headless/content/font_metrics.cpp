#include "headless/content/font_metrics.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <optional>

#include "headless/content/lexer.h"
#include "headless/content/standard_widths.h"
#include "headless/store.h"

namespace headless {
namespace {

constexpr std::size_t kMostRanges = 1'000'000;
constexpr const char* kCMapFolders[] = {"/usr/share/poppler/cMap", "/usr/local/share/poppler/cMap"};

/// The words of a CMap file: <hex>, numbers, /names and operators. Comments and strings are skipped.
class CMapWords {
 public:
  explicit CMapWords(std::string_view text) : rest_(text) {}

  bool next(std::string_view& word) {
    for (;;) {
      while (!rest_.empty() && std::isspace(static_cast<unsigned char>(rest_.front())))
        rest_.remove_prefix(1);
      if (rest_.empty()) return false;
      if (rest_.front() != '%') break;
      rest_.remove_prefix(std::min(rest_.size(), rest_.find_first_of("\r\n")));
    }
    std::size_t length = 1;
    if (rest_.front() == '<' && rest_.substr(0, 2) != "<<") {
      length = std::min(rest_.size(), rest_.find('>', 1) + 1);
      if (length == 0) length = rest_.size();
    } else if (std::string_view("<>[]()").find(rest_.front()) == std::string_view::npos) {
      while (length < rest_.size() && !std::isspace(static_cast<unsigned char>(rest_[length])) &&
             std::string_view("<>[]()/%").find(rest_[length]) == std::string_view::npos)
        ++length;
    }
    word = rest_.substr(0, length);
    rest_.remove_prefix(length);
    return true;
  }

 private:
  std::string_view rest_;
};

bool hex(std::string_view word, std::uint32_t& length, std::uint32_t& value) {
  if (word.empty() || word.front() != '<') return false;
  std::uint32_t digits = 0;
  value = 0;
  for (const char c : word.substr(1)) {
    if (!std::isxdigit(static_cast<unsigned char>(c))) continue;
    const char low = static_cast<char>(std::tolower(c));
    value = value << 4 | static_cast<std::uint32_t>(low <= '9' ? low - '0' : low - 'a' + 10);
    ++digits;
  }
  length = (digits + 1) / 2;
  return length >= 1 && length <= 4;
}

std::uint32_t number(std::string_view word) {
  std::uint32_t value = 0;
  for (const char c : word)
    if (c >= '0' && c <= '9')
      value = std::min<std::uint32_t>(value * 10 + static_cast<std::uint32_t>(c - '0'), 0xFFFFFF);
  return value;
}

double valueOf(QPDFObjectHandle object, double otherwise = 0) {
  return object.isNumber() ? object.getNumericValue() : otherwise;
}

/// The box that a glyph itself states, which is empty for a blank. Some programs write what lies below the
/// line as 16 bits without a sign, so that an underscore would begin a hundred lines above it.
std::optional<GlyphBox> drawnBoxOf(QPDFObjectHandle glyph) {
  constexpr std::size_t kFirstOperator = 1000;  // bytes, at most
  constexpr double kSigned = 0x8000, kFar = 10;
  try {
    const std::string data = decodedStart(glyph, kFirstOperator);
    ContentLexer lexer(data);
    if (!lexer.next() || lexer.op() != "d1" || lexer.operands().size() < 6) return std::nullopt;
    const Operand* const first = &lexer.operands()[lexer.operands().size() - 6];
    const auto side = [&](std::size_t number) {
      const double value = first[2 + number].value;
      return value >= kSigned && value > kFar * std::abs(first->value) ? value - 2 * kSigned : value;
    };
    GlyphBox box;
    if (side(0) != side(2) && side(1) != side(3)) box.add(side(0), side(1), side(2), side(3));
    return box;
  } catch (...) {  // nobody can draw it
    return std::nullopt;
  }
}

/// Those of all glyphs together.
GlyphBox drawnBox(QPDFObjectHandle glyphs) {
  constexpr int kMostGlyphs = 500;
  GlyphBox box;
  if (!glyphs.isDictionary()) return box;
  int left = kMostGlyphs;
  for (auto& [name, glyph] : glyphs.getDictAsMap()) {
    if (--left < 0) break;
    if (const auto own = drawnBoxOf(glyph); own && !own->empty())
      box.add(own->left, own->bottom, own->right, own->top);
  }
  return box;
}

/// Of a font whose glyphs are page content. Some programs write any box that comes to mind: one that is far
/// narrower or wider than the widest letter tells nothing.
GlyphBox type3Box(QPDFObjectHandle dict) {
  constexpr double kFar = 4;  // true ones are about as wide
  const GlyphBox box = GlyphBox::of(dict.getKey("/FontBBox"));
  double widest = 0;
  if (auto widths = dict.getKey("/Widths"); widths.isArray())
    for (auto& width : widths.getArrayAsVector()) widest = std::max(widest, std::abs(valueOf(width)));
  const double width = std::abs(box.right - box.left);
  if (widest == 0 || (width * kFar > widest && width < widest * kFar)) return box;
  const GlyphBox drawn = drawnBox(dict.getKey("/CharProcs"));
  return drawn.empty() ? box : drawn;
}

/// How wide a TrueType program draws its glyphs, in ems. None when it does not tell.
std::vector<float> widthsIn(std::string_view program) {
  const auto number = [](std::string_view from, std::size_t at, std::size_t bytes) {
    std::size_t value = 0;
    for (std::size_t i = at; i < at + bytes; ++i)
      value = value << 8 | (i < from.size() ? static_cast<unsigned char>(from[i]) : 0);
    return value;
  };
  const auto table = [&](std::string_view name) {
    const std::size_t count = number(program, 4, 2);
    for (std::size_t record = 12; record < 12 + 16 * count && record < program.size(); record += 16)
      if (program.substr(record, 4) == name)
        return program.substr(std::min(program.size(), number(program, record + 8, 4)),
                              number(program, record + 12, 4));
    return std::string_view();
  };
  const std::string_view metrics = table("hmtx");
  const auto em = static_cast<float>(number(table("head"), 18, 2));
  const std::size_t count = std::min(number(table("hhea"), 34, 2), metrics.size() / 4);
  std::vector<float> widths;
  for (std::size_t glyph = 0; em > 0 && glyph < count; ++glyph)
    widths.push_back(static_cast<float>(number(metrics, 4 * glyph, 2)) / em);
  return widths;
}

}  // namespace

GlyphBox GlyphBox::of(QPDFObjectHandle array) {
  if (!array.isArray() || array.getArrayNItems() != 4) return {};
  return {valueOf(array.getArrayItem(0)), valueOf(array.getArrayItem(1)), valueOf(array.getArrayItem(2)),
          valueOf(array.getArrayItem(3))};
}

void GlyphBox::add(double x1, double y1, double x2, double y2) {
  const bool first = empty();
  left = first ? std::min(x1, x2) : std::min({left, x1, x2});
  right = first ? std::max(x1, x2) : std::max({right, x1, x2});
  bottom = first ? std::min(y1, y2) : std::min({bottom, y1, y2});
  top = first ? std::max(y1, y2) : std::max({top, y1, y2});
}

std::shared_ptr<const CMap> CMap::named(const std::string& name) {
  static std::unordered_map<std::string, std::shared_ptr<const CMap>> known;
  if (const auto found = known.find(name); found != known.end()) return found->second;
  std::shared_ptr<const CMap> map;
  if (name == "Identity-H" || name == "Identity-V") {
    auto identity = std::make_shared<CMap>();
    identity->identity_ = true;
    identity->vertical_ = name.back() == 'V';
    map = identity;
  } else if (!name.empty() && name.size() < 64 && name.find_first_of("/.") == std::string::npos) {
    known.emplace(name, nullptr);  // a file that uses itself finds nothing
    std::error_code error;
    for (const char* folder : kCMapFolders) {
      for (const auto& entry : std::filesystem::directory_iterator(folder, error)) {
        std::ifstream file(entry.path() / name, std::ios::binary);
        if (map != nullptr || !file) continue;
        map = parsed(std::string(std::istreambuf_iterator<char>(file), {}));
      }
    }
  }
  known[name] = map;
  return map;
}

std::shared_ptr<const CMap> CMap::parsed(std::string_view text, int depth) {
  auto map = std::make_shared<CMap>();
  CMapWords words(text);
  std::string_view word, before, second, third;
  while (words.next(word)) {
    std::uint32_t length = 0, otherLength = 0, low = 0, high = 0;
    if (word == "usecmap" && before.size() > 1 && before.front() == '/' && depth < 8) {
      map->base_ = named(std::string(before.substr(1)));
      if (map->base_ != nullptr) map->vertical_ = map->base_->vertical_;
    } else if (before == "/WMode") {
      map->vertical_ = number(word) == 1;
    } else if (word == "begincodespacerange" || word == "begincidrange" || word == "begincidchar") {
      const bool isSpace = word == "begincodespacerange", isChar = word == "begincidchar";
      while (words.next(word) && hex(word, length, low)) {
        high = low;
        if (!isChar && (!words.next(second) || !hex(second, otherLength, high))) break;
        if (!isSpace && !words.next(third)) break;
        if (map->ranges_.size() + map->spaces_.size() > kMostRanges || high < low) continue;
        if (isSpace)
          map->spaces_.push_back({length, low, high});
        else
          map->ranges_.push_back({length, low, high, number(third)});
      }
    }
    before = word;
  }
  map->finish();
  return map;
}

void CMap::finish() {
  if (spaces_.empty() && base_ == nullptr) spaces_.push_back({2, 0, 0xFFFF});
  if (spaces_.size() > 256) spaces_.resize(256);
  std::stable_sort(ranges_.begin(), ranges_.end(), [](const Range& x, const Range& y) {
    return x.length != y.length ? x.length < y.length : x.low < y.low;
  });
}

std::size_t CMap::codeLength(std::string_view text) const {
  if (identity_) return std::min<std::size_t>(2, text.size());
  if (spaces_.empty()) return base_->codeLength(text);
  for (std::size_t length = 1;; ++length) {
    if (length >= text.size()) return text.size();
    const bool longer = std::any_of(spaces_.begin(), spaces_.end(), [&](const Space& space) {
      if (space.length <= length) return false;
      for (std::size_t i = 0; i < length; ++i) {
        const unsigned shift = 8 * (space.length - 1 - static_cast<unsigned>(i));
        const auto byte = static_cast<unsigned char>(text[i]);
        if (byte < (space.low >> shift & 0xFF) || byte > (space.high >> shift & 0xFF)) return false;
      }
      return true;
    });
    if (!longer) return length;
  }
}

std::uint32_t CMap::cid(std::string_view code) const {
  std::uint32_t value = 0;
  for (const char c : code) value = value << 8 | static_cast<unsigned char>(c);
  if (identity_) return value;
  const auto length = static_cast<std::uint32_t>(code.size());
  auto after = std::upper_bound(ranges_.begin(), ranges_.end(), value, [&](std::uint32_t v, const Range& r) {
    return length != r.length ? length < r.length : v < r.low;
  });
  if (after != ranges_.begin()) {
    const Range& range = *--after;
    if (range.length == length && value >= range.low && value <= range.high)
      return range.cid + (value - range.low);
  }
  return base_ != nullptr ? base_->cid(code) : 0;
}

FontMetrics::FontMetrics(QPDFObjectHandle dict, Effort& effort) {
  QPDFObjectHandle descriptor = dict.getKey("/FontDescriptor");
  if (nameOf(dict.getKey("/Subtype")) == "Type0") {
    readComposite(dict, effort);
    auto fonts = dict.getKey("/DescendantFonts");
    auto descendant = fonts.isArray() && fonts.getArrayNItems() > 0 ? fonts.getArrayItem(0) : fonts;
    descriptor =
        descendant.isDictionary() ? descendant.getKey("/FontDescriptor") : QPDFObjectHandle::newNull();
  } else {
    readSimple(dict, descriptor);
  }
  if (!descriptor.isDictionary()) return;
  const double top = valueOf(descriptor.getKey("/Ascent")) / 1000,
               bottom = valueOf(descriptor.getKey("/Descent")) / 1000;
  // Some writers give the descent without its sign, values of another scale, or those of the tallest bracket.
  if (top > 0.1 && top < 3) ascent_ = top;
  if (bottom != 0 && std::abs(bottom) < 1) descent_ = -std::abs(bottom);
}

QPDFObjectHandle differencesOf(QPDFObjectHandle font) {
  auto encoding = font.getKey("/Encoding");
  return encoding.isDictionary() ? encoding.getKey("/Differences") : QPDFObjectHandle::newNull();
}

void eachDifference(QPDFObjectHandle font, const std::function<void(std::size_t, const std::string&)>& give) {
  auto differences = differencesOf(font);
  if (!differences.isArray()) return;
  std::size_t code = 0;
  for (auto& item : differences.getArrayAsVector()) {
    if (item.isInteger())
      code = static_cast<std::size_t>(std::clamp(item.getIntValue(), 0LL, 256LL));
    else if (item.isName() && code < 256)
      give(code++, nameOf(item));
  }
}

void FontMetrics::readSimple(QPDFObjectHandle dict, QPDFObjectHandle descriptor) {
  const std::string name = nameOf(dict.getKey("/BaseFont"));
  const StandardFont* standard = StandardFont::named(name);
  double scale = 0.001;
  type3_ = nameOf(dict.getKey("/Subtype")) == "Type3";
  if (type3_) {
    standard = nullptr;
    auto matrix = dict.getKey("/FontMatrix");
    double across = 0.001;
    if (matrix.isArray() && matrix.getArrayNItems() == 6) {
      scale = valueOf(matrix.getArrayItem(0));
      across = valueOf(matrix.getArrayItem(3));
    }
    box_ = type3Box(dict);
    across_ = across;
    glyphs_ = dict.getKey("/CharProcs");
    if (glyphs_.isDictionary())
      eachDifference(dict, [&](std::size_t code, const std::string& name) { names_[code] = name; });
    const bool boxed = box_.top != box_.bottom;
    ascent_ = boxed ? std::max(box_.top * across, box_.bottom * across) : 1;
    descent_ = boxed ? std::min(box_.top * across, box_.bottom * across) : 0;
  }
  if (standard != nullptr) {
    ascent_ = standard->ascent();
    descent_ = standard->descent();
  }
  const bool described = descriptor.isDictionary();
  widths_.fill(static_cast<float>(described ? valueOf(descriptor.getKey("/MissingWidth")) * 0.001 : 0));
  if (auto widths = dict.getKey("/Widths"); widths.isArray()) {
    auto first = dict.getKey("/FirstChar"), last = dict.getKey("/LastChar");
    int from = first.isInteger() ? static_cast<int>(std::clamp(first.getIntValue(), -1LL, 256LL)) : 0;
    int to = last.isInteger() ? static_cast<int>(std::clamp(last.getIntValue(), -1LL, 256LL)) : 255;
    if (from < 0 || from > 255) from = 0;
    if (to < 0 || to > 255) to = 255;
    const int count = widths.getArrayNItems();
    for (int code = from; code <= to && code - from < count; ++code)
      if (auto width = widths.getArrayItem(code - from); width.isNumber())
        widths_[static_cast<std::size_t>(code)] = static_cast<float>(width.getNumericValue() * scale);
    emWide_ =
        !type3_ && std::ranges::all_of(widths_, [](float w) { return w == 0 || std::abs(w - 1) < 1e-4F; });
    return;
  }
  if (nameOf(dict.getKey("/Subtype")) == "Type3") return;
  auto encoding = dict.getKey("/Encoding");
  const long long flags =
      described && descriptor.getKey("/Flags").isInteger() ? descriptor.getKey("/Flags").getIntValue() : 0;
  std::string base = encoding.isName() ? nameOf(encoding) : "";
  if (encoding.isDictionary()) base = nameOf(encoding.getKey("/BaseEncoding"));
  if (base.empty())
    base = standard != nullptr &&
                   (standard->family == StandardFont::symbol || standard->family == StandardFont::dingbats)
               ? standard->builtInEncoding()
           : nameOf(dict.getKey("/Subtype")) == "TrueType" ? "WinAnsiEncoding"
                                                           : "StandardEncoding";
  if (standard == nullptr) {
    const bool bold = (flags & 0x40000) != 0 || name.find("Bold") != std::string::npos;
    standard = StandardFont::substitute((flags & 1) != 0, (flags & 2) != 0, bold, (flags & 0x40) != 0);
  }
  auto names = encodingNames(base);
  eachDifference(dict, [&](std::size_t code, const std::string& name) { names[code] = name; });
  widths_[32] = static_cast<float>(std::max(0.0, standard->width("space")));
  for (std::size_t code = 0; code < 256; ++code)
    if (const double width = names[code].empty() ? -1 : standard->width(names[code]); width >= 0)
      widths_[code] = static_cast<float>(width);
}

void FontMetrics::readComposite(QPDFObjectHandle dict, Effort& effort) {
  auto encoding = dict.getKey("/Encoding");
  if (encoding.isStream()) {
    if (!effort.spend(1)) raise(kErrorDamaged, "the fonts ask for too much");
    const std::string data = decodedData(encoding);
    effort.spend(data.size() / 2);
    cmap_ = CMap::parsed(data);
  } else {
    cmap_ = CMap::named(nameOf(encoding));
  }
  if (cmap_ == nullptr) cmap_ = CMap::named("Identity-H");
  auto fonts = dict.getKey("/DescendantFonts");
  auto font = fonts.isArray() && fonts.getArrayNItems() > 0 ? fonts.getArrayItem(0) : fonts;
  if (!font.isDictionary()) return;
  defaultWidth_ = valueOf(font.getKey("/DW"), 1000) / 1000;
  int room = 1'000'000;  // for ranges, which a hostile file repeats
  const auto setWidth = [&](long long cid, double width) {
    if (cid < 0 || cid > 0xFFFF) return;
    if (cidWidths_.size() <= static_cast<std::size_t>(cid))
      cidWidths_.resize(static_cast<std::size_t>(cid) + 1, -1e9F);
    cidWidths_[static_cast<std::size_t>(cid)] = static_cast<float>(width / 1000);
  };
  if (auto list = font.getKey("/W"); list.isArray()) {
    const auto items = list.getArrayAsVector();
    for (std::size_t i = 0; i + 1 < items.size();) {
      auto first = items[i], second = items[i + 1];
      if (!first.isNumber()) {
        ++i;
      } else if (second.isArray()) {
        long long cid = static_cast<long long>(std::clamp(valueOf(first), -1.0, 70000.0));
        for (auto& width : second.getArrayAsVector()) setWidth(cid++, valueOf(width));
        i += 2;
      } else if (i + 2 < items.size()) {
        const auto from = static_cast<long long>(std::clamp(valueOf(first), 0.0, 70000.0));
        const auto to = static_cast<long long>(std::clamp(valueOf(second), 0.0, 65535.0));
        for (long long cid = from; cid <= to && --room > 0; ++cid) setWidth(cid, valueOf(items[i + 2]));
        i += 3;
      } else {
        break;
      }
    }
  }
  if (!cmap_->vertical()) {
    // Some programs leave the widths out and place each letter by itself.
    auto descriptor = font.getKey("/FontDescriptor");
    auto program = descriptor.isDictionary() ? descriptor.getKey("/FontFile2") : descriptor;
    if (!cidWidths_.empty() || !program.isStream() || font.getKey("/CIDToGIDMap").isStream()) return;
    const std::string data = decodedData(program);
    if (effort.spendOnBytes(data.size())) drawnWidths_ = widthsIn(data);
    return;
  }
  if (auto both = font.getKey("/DW2"); both.isArray() && both.getArrayNItems() >= 2) {
    defaultY_ = valueOf(both.getArrayItem(0)) / 1000;
    defaultAdvance_ = valueOf(both.getArrayItem(1)) / 1000;
  }
  auto list = font.getKey("/W2");
  if (!list.isArray()) return;
  const auto items = list.getArrayAsVector();
  const auto vertical = [](QPDFObjectHandle advance, QPDFObjectHandle x, QPDFObjectHandle y) {
    return Vertical{static_cast<float>(valueOf(advance) / 1000), static_cast<float>(valueOf(x) / 1000),
                    static_cast<float>(valueOf(y) / 1000)};
  };
  for (std::size_t i = 0; i + 1 < items.size();) {
    auto first = items[i], second = items[i + 1];
    const auto from = static_cast<std::uint32_t>(std::clamp(valueOf(first), 0.0, 65536.0));
    if (second.isArray()) {
      const auto triples = second.getArrayAsVector();
      for (std::size_t k = 0; k + 2 < triples.size(); k += 3)
        verticals_[from + static_cast<std::uint32_t>(k / 3)] =
            vertical(triples[k], triples[k + 1], triples[k + 2]);
      i += 2;
    } else if (i + 4 < items.size()) {
      const auto to = static_cast<std::uint32_t>(std::clamp(valueOf(second), 0.0, 65535.0));
      for (std::uint32_t cid = from; cid <= to && --room > 0; ++cid)
        verticals_[cid] = vertical(items[i + 2], items[i + 3], items[i + 4]);
      i += 5;
    } else {
      break;
    }
  }
}

std::pair<double, double> FontMetrics::heightOf(char code) const {
  const auto [known, isNew] = heights_.try_emplace(code, descent_, ascent_);
  const auto name = names_.find(static_cast<unsigned char>(code));
  if (isNew && name != names_.end()) {
    if (const auto box = drawnBoxOf(glyphs_.getKey("/" + name->second)))
      known->second =
          box->empty() ? std::pair(0.0, 0.0) : std::minmax({box->bottom * across_, box->top * across_});
  }
  return known->second;
}

double FontMetrics::width(std::uint32_t cid) const {
  return cid < cidWidths_.size() && cidWidths_[cid] > -1e8F ? cidWidths_[cid] : defaultWidth_;
}

GlyphBox FontMetrics::lettersIn(const GlyphBox& described) const {
  constexpr double kLeast = 0.75;  // of the widest letter, which leaves some white beside it
  const double widest = 1000 * (cidWidths_.empty() ? *std::ranges::max_element(widths_)
                                                   : *std::ranges::max_element(cidWidths_));
  if (described.empty() || std::abs(described.right - described.left) >= kLeast * widest) return described;
  return {0, descent_ * 1000, widest, ascent_ * 1000};
}

Glyph FontMetrics::mapped(std::string_view text) const {
  const std::size_t length = cmap_->codeLength(text);
  const std::uint32_t cid = cmap_->cid(text.substr(0, length));
  if (!cmap_->vertical()) {
    const double advance = width(cid);
    const double drawn = cid < drawnWidths_.size() ? drawnWidths_[cid] : 0;
    return {length, advance, drawn > 0 && drawn < advance ? advance - drawn : 0};
  }
  const auto found = verticals_.find(cid);
  return {length, found != verticals_.end() ? found->second.advance : defaultAdvance_};
}

std::pair<double, double> FontMetrics::acrossOf(std::string_view code) const {
  const std::uint32_t cid = cmap_ != nullptr ? cmap_->cid(code) : 0;
  const double across = width(cid);
  const auto found = verticals_.find(cid);
  return {found != verticals_.end() ? -found->second.x : -across / 2, across};
}

}  // namespace headless
