#include "fonts/type0.h"

#include <algorithm>
#include <optional>
#include <span>

#include "fonts/bytes.h"
#include "fonts/cmap.h"
#include "fonts/font_atoms.h"
#include "fonts/font_lib.h"
#include "fonts/glyph_names.h"
#include "fonts/sign_fonts.h"
#include "fonts/standard_fonts.h"
#include "fonts/streams.h"
#include "fonts/truetype.h"
#include "host/object_read.h"

namespace {

std::int16_t narrowed(std::int32_t value) { return static_cast<std::int16_t>(value); }

/// One value for each glyph number while "W" or "W2" is read; later entries replace earlier ones.
template <class Value>
class CidScratch {
 public:
  void set(std::int64_t first, std::int64_t last, const Value& value) {
    first = std::max<std::int64_t>(first, 0);
    last = std::min<std::int64_t>(last, 0xFFFF);
    if (first > last) return;
    if (stores_ <= 0) return;
    stores_ -= last - first + 1;
    if (last >= static_cast<std::int64_t>(values_.size())) values_.resize(static_cast<std::size_t>(last) + 1);
    std::fill(values_.begin() + first, values_.begin() + last + 1, value);
  }
  /// Calls out(first, last, value) for each run of equal values.
  template <class Out>
  void runs(Out out) const {
    for (std::size_t i = 0; i < values_.size();) {
      std::size_t next = i + 1;
      while (next < values_.size() && values_[next] == values_[i]) ++next;
      if (values_[i]) out(static_cast<std::uint16_t>(i), static_cast<std::uint16_t>(next - 1), *values_[i]);
      i = next;
    }
  }

 private:
  std::vector<std::optional<Value>> values_;
  std::int64_t stores_ = 16'000'000;
};

/// Reads "W" (Count 1) or "W2" (Count 3): a glyph number, then either an array of values for it and those
/// after it, or the last glyph number and the values for all of them. False when the array is built
/// otherwise.
template <std::size_t Count>
bool readCidArray(ObxObj array, CidScratch<std::array<std::int16_t, Count>>* out) {
  const std::int32_t length = hostArrayLength(array);
  const auto values = [](ObxObj from, std::int32_t index, std::array<std::int16_t, Count>* into) {
    for (std::int16_t& value : *into) {
      const auto whole = hostWhole(HostArrayGet(from, index++));
      if (!whole) return false;
      value = narrowed(*whole);
    }
    return true;
  };
  std::array<std::int16_t, Count> entry{};
  constexpr std::int32_t kStep = static_cast<std::int32_t>(Count);
  for (std::int32_t i = 0; i < length;) {
    const auto first = hostInteger(HostArrayGet(array, i));
    if (!first || i + 1 >= length) return false;
    const ObxObj second = HostArrayGet(array, i + 1);
    if (hostIs(second, kHostArray)) {
      const std::int32_t inner = HostArrayGetLength(second);
      if (inner % kStep != 0) return false;
      for (std::int32_t at = 0; at < inner; at += kStep) {
        if (!values(second, at, &entry)) return false;
        const std::int64_t cid = std::int64_t{*first} + at / kStep;
        out->set(cid, cid, entry);
      }
      i += 2;
    } else {
      const auto last = hostInteger(second);
      if (!last || i + 1 + kStep >= length || !values(array, i + 2, &entry)) return false;
      out->set(*first, *last, entry);
      i += 2 + kStep;
    }
  }
  return true;
}

/// Most common faces number their glyphs in one order, and subsets keep the numbers. The characters of that
/// order where the letters are as wide as in one of these faces; else none.
std::vector<std::uint16_t> CharactersInCommonOrder(const CidMetrics& metrics) {
  constexpr std::int32_t kFirstFace = 4, kLastFace = 11;  // those whose letters differ in width
  constexpr std::uint16_t kLetterA = 36, kLetterZ = 93;
  constexpr int kFew = 6;
  // That of the "post" table, without two glyphs that these faces do not have, and with a later sign.
  std::vector<std::uint16_t> characters;
  for (const std::string_view name : std::span(WGL4GlyphNames()->names, WGL4GlyphNames()->count)) {
    if (name == "nonbreakingspace" || name == "apple") continue;
    _t_UVs text{};
    GlyphNameToUnicode({}, name == "currency" ? "Euro" : name, &text);
    characters.push_back(text.count == 1 ? text.value[0] : std::uint16_t{0});
  }
  for (std::int32_t index = kFirstFace; index <= kLastFace; ++index) {
    const StandardFont& face = StandardFontData(index);
    int same = 0, others = 0;
    for (const CidMetrics::Widths& range : metrics.widths) {
      for (std::uint32_t glyph = std::max(range.first, kLetterA); glyph <= std::min(range.last, kLetterZ);
           ++glyph) {
        const std::uint16_t letter = characters[glyph];
        if (letter > 'Z' && letter < 'a') continue;
        ++(std::abs(range.width - face.widths[face.codes[letter]]) <= 1 ? same : others);
      }
    }
    if (same >= kFew && others == 0) return characters;
  }
  return {};
}

}  // namespace

void ParseType0EncCMap(_t_FTData* document, _t_FTFontData* font, ObxObj type0Font, std::int32_t* err) {
  const ObxObj encoding = HostDictGet(type0Font, FT_Encoding_K);
  CMapBudget budget;
  if (hostIs(encoding, kHostName)) {
    const std::string name = hostAtomText(HostObjGetName(encoding));
    auto& known = document->encodings[name];
    if (!known) {
      const auto map = std::make_shared<EncodingMap>();
      ParseCMapFile(document, name, {map.get(), nullptr}, &budget, err);
      if (*err == 0) {
        known = map;
      } else if (*err == kFontNoCMap) {
        known = SetIdentityCMap(name);
        if (known) *err = 0;
      }
    }
    font->encoding = known;
  } else if (hostIs(encoding, kHostStreamObj)) {
    const auto map = std::make_shared<EncodingMap>();
    ParseCMapStream(document, encoding, map.get(), &budget, err);
    font->encoding = map;
  } else {
    *err = kFontBadType0;
  }
  if (*err < 0 || !font->encoding) return;
  font->writingMode = font->encoding->writingMode;
  font->codeLength = font->encoding->codeLength;
}

void ParseType0Widths(_t_FTData*, _t_FTFontData* font, ObxObj cidFont, std::int32_t, std::int32_t* err) {
  CidMetrics metrics;
  metrics.defaultWidth = narrowed(hostInteger(HostDictGet(cidFont, FT_DW_K)).value_or(0));
  const ObxObj widths = HostDictGet(cidFont, FT_W_K);
  if (hostIs(widths, kHostArray)) {
    CidScratch<std::array<std::int16_t, 1>> scratch;
    if (!readCidArray(widths, &scratch)) {
      *err = kFontBadType0;
      return;
    }
    scratch.runs([&](std::uint16_t first, std::uint16_t last, const auto& value) {
      metrics.widths.push_back({first, last, value[0]});
    });
  }
  const ObxObj verticalDefaults = HostDictGet(cidFont, FT_DW2_K);
  if (hostIs(verticalDefaults, kHostArray)) {
    const bool two = HostArrayGetLength(verticalDefaults) == 2;
    const auto vy = two ? hostWhole(HostArrayGet(verticalDefaults, 0)) : std::nullopt;
    const auto w1y = two ? hostWhole(HostArrayGet(verticalDefaults, 1)) : std::nullopt;
    if (!vy || !w1y) {
      *err = kFontBadType0;
      return;
    }
    metrics.defaultVy = narrowed(*vy);
    metrics.defaultW1y = narrowed(*w1y);
  }
  const ObxObj verticals = HostDictGet(cidFont, FT_W2_K);
  if (hostIs(verticals, kHostArray)) {
    CidScratch<std::array<std::int16_t, 3>> scratch;
    if (!readCidArray(verticals, &scratch)) {
      *err = kFontBadType0;
      return;
    }
    scratch.runs([&](std::uint16_t first, std::uint16_t last, const auto& value) {
      metrics.verticals.push_back({first, last, value[0], value[1], value[2]});
    });
  }
  metrics.widths.shrink_to_fit();
  font->metrics = std::move(metrics);
}

std::shared_ptr<const UniTable> CollectionTexts(_t_FTData* document, const std::string& name,
                                                std::int32_t* err) {
  auto& known = document->collections[name];
  if (known) return known;
  const auto table = std::make_shared<UniTable>();
  CMapBudget budget;
  ParseCMapFile(document, name, {nullptr, table.get()}, &budget, err);
  if (*err == 0) known = table;
  return known;
}

void ParseType0UniCMap(_t_FTData* document, _t_FTFontData* font, ObxObj cidFont, std::int32_t* err) {
  constexpr std::size_t kLongestName = 32;
  const ObxObj info = HostDictGet(cidFont, FT_CIDSystemInfo_K);
  const bool isDict = hostIs(info, kHostDict);
  const auto registry = isDict ? hostString(HostDictGet(info, FT_Registry_K)) : std::nullopt;
  const auto ordering = isDict ? hostString(HostDictGet(info, FT_Ordering_K)) : std::nullopt;
  if (!registry || !ordering || registry->size() > kLongestName || ordering->size() > kLongestName) {
    *err = kFontBadType0;
    return;
  }
  if (*ordering == "Identity") {
    font->identityCollection = true;
    return;
  }
  const std::string name = std::string(*registry) + "-" + std::string(*ordering) + "-UCS2";
  font->collection = CollectionTexts(document, name, err);
  if (*err == kFontNoCMap && hostIs(HostDictGet(font->dict, FT_ToUnicode_K), kHostStreamObj)) {
    // A collection of the producer's own: the font says itself what its codes mean.
    *err = 0;
    font->identityCollection = true;
  }
}

void ReadProgramTexts(_t_FTFontData* font, ObxObj cidFont) {
  constexpr std::uint16_t kFirstPlace = 0xF000, kLastPlace = 0xF0FF;
  if (font->hasOwnMap || font->codesAreText || !font->identityCollection || !font->encoding) return;
  std::vector<std::uint16_t> characters =
      ReadTrueTypeCharacters(HostDictGet(HostDictGet(cidFont, FT_FontDescriptor_K), FT_FontFile2_K));
  const bool tellsNone =
      std::ranges::all_of(characters, [](std::uint16_t character) { return character == 0; });
  if (tellsNone) characters = CharactersInCommonOrder(font->metrics);
  if (characters.empty()) return;
  // A program whose glyphs were numbered anew has a map from the old numbers, which that order is about.
  std::int32_t length = 0;
  const HostBytes map = StreamToChar(tellsNone ? ObxObj{} : HostDictGet(cidFont, FT_CIDToGIDMap_K), &length);
  const Bytes glyphs{map.get(), static_cast<std::uint32_t>(length)};
  const std::string_view name = StripSubsetPrefix(font->baseFontName);
  for (std::uint32_t code = font->firstCode; code <= font->lastCode; ++code) {
    const std::uint16_t cid = font->encoding->cid(static_cast<std::uint16_t>(code));
    const std::uint16_t glyph = map == nullptr ? cid : glyphs.u16(2 * std::uint64_t{cid});
    std::uint16_t character = glyph < characters.size() ? characters[glyph] : std::uint16_t{0};
    if (character >= kFirstPlace && character <= kLastPlace) character = TextOfSign(name, character);
    if (character < ' ') continue;
    AddUniUns16(font, static_cast<std::uint16_t>(code), &character, 1);
    font->hasOwnMap = font->unicodeIncomplete = true;
  }
}
