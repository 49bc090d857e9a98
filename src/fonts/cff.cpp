#include "fonts/cff.h"

#include <algorithm>
#include <charconv>
#include <limits>
#include <new>
#include <string>

#include "fonts/cff_tokens.h"
#include "fonts/font_lib.h"
#include "fonts/ft_records.h"
#include "fonts/glyph_names.h"
#include "fonts/standard_fonts.h"

namespace {

constexpr std::uint16_t kStandardStrings = 391;
constexpr std::uint16_t kInsertedAt = 379, kInserted = 3;  // Names that CFFStdStrings has in addition.
constexpr std::uint32_t kLongestName = 255;

// ---- INDEXes ----

std::uint32_t offsetOf(const Bytes& data, const CFFIndex& index, std::uint32_t element) {
  std::uint32_t offset = 0;
  const std::uint64_t at =
      static_cast<std::uint64_t>(index.offsets) + std::uint64_t{element} * index.offsetSize;
  for (std::uint32_t i = 0; i < index.offsetSize; ++i) offset = offset << 8 | data.u8(at + i);
  return offset;
}

/// Empty when it lies outside the program.
Bytes elementOf(const Bytes& data, const CFFIndex& index, std::uint32_t element) {
  if (element >= index.count) return {};
  const std::uint32_t from = offsetOf(data, index, element), to = offsetOf(data, index, element + 1);
  const std::uint64_t start = static_cast<std::uint64_t>(index.base) + from;
  return from < to && data.has(start, to - from) ? data.from(start, to - from) : Bytes{};
}

/// Answers where the INDEX ends. One that does not fit into the program counts as empty.
std::int32_t ReadCFFIndex(const Bytes& data, std::int32_t start, CFFIndex* index) {
  *index = {};
  if (start < 0 || static_cast<std::uint32_t>(start) >= data.size) return start;
  const auto at = static_cast<std::uint32_t>(start);
  const std::uint16_t count = data.u16(at);
  const std::uint8_t offsetSize = data.u8(std::uint64_t{at} + 2);
  const std::uint64_t base = std::uint64_t{at} + 2 + (std::uint64_t{count} + 1) * offsetSize;
  if (count == 0 || offsetSize < 1 || offsetSize > 4 || base >= data.size) return start + 2;
  index->count = count;
  index->offsetSize = offsetSize;
  index->offsets = start + 3;
  index->base = static_cast<std::int32_t>(base);
  const std::uint64_t end = base + offsetOf(data, *index, count);
  return static_cast<std::int32_t>(std::min<std::uint64_t>(end, data.size));
}

// ---- DICTs ----

/// A packed real as text: two digits to a byte.
std::string realText(const _t_CFFToken& token) {
  std::string text;
  for (std::int32_t i = 0; i < 2 * token.value; ++i) {
    const int nibble = static_cast<std::uint8_t>(token.text[i / 2]) >> (i % 2 == 0 ? 4 : 0) & 0xF;
    if (nibble == 0xD || nibble == 0xF) break;
    text += nibble == 0xC ? "E-" : std::string(1, "0123456789.E  -"[nibble]);
  }
  return text;
}

std::int32_t integerOf(const _t_CFFToken& token) {
  using Limits = std::numeric_limits<std::int32_t>;
  if (token.kind != kCFFReal) return token.value;
  const std::string text = realText(token);
  double value = 0;
  std::from_chars(text.data(), text.data() + text.size(), value);
  return static_cast<std::int32_t>(std::clamp<double>(value, Limits::min(), Limits::max()));
}

/// Takes from the Top DICT what leads to names and codes. An operator without its operands says nothing.
void ReadCFFDict(const Bytes& dict, _t_CFFFont& font) {
  _t_CFFTokenizer tokenizer = CreateCFFTokenizer(dict.data, static_cast<std::int32_t>(dict.size));
  std::int32_t operands = 0, last = 0;
  for (_t_CFFToken token; NextCFFToken(&tokenizer, &token) == kCFFOk;) {
    if (token.kind != kCFFOperator) {
      ++operands;
      last = integerOf(token);
      continue;
    }
    const std::string_view name = token.text;
    if (operands > 0 && name == "charset") font.charset = last;
    if (operands > 0 && name == "Encoding") font.encoding = last;
    if (operands > 0 && name == "CharStrings") font.charStrings = last;
    font.isCid |= operands > 2 && name == "ROS";
    operands = 0;
  }
}

Bytes at(const _t_CFFFont& font, std::int32_t offset) {
  return font.data.from(static_cast<std::uint32_t>(offset));
}

/// Answers the number of glyphs.
std::uint32_t readFont(_t_CFFFont& font, const std::uint8_t* data, std::int32_t length) {
  font = {};
  font.data = {data, static_cast<std::uint32_t>(std::max(length, 0))};
  const std::uint8_t headerSize = font.data.u8(2);
  CFFIndex names, topDicts, charStrings;
  const std::int32_t topDictsAt = ReadCFFIndex(font.data, headerSize, &names);
  ReadCFFIndex(font.data, ReadCFFIndex(font.data, topDictsAt, &topDicts), &font.strings);
  ReadCFFDict(elementOf(font.data, topDicts, 0), font);
  if (font.charStrings != 0) ReadCFFIndex(font.data, font.charStrings, &charStrings);
  return charStrings.count;
}

// ---- Names and codes ----

void ReadCFFCharset(const _t_CFFFont& font, std::uint32_t glyphs, GlyphNames& names) {
  names.clear();
  if (font.isCid) {
    names.add(kNotdef);
    return;
  }
  switch (font.charset) {
    case 0:
      return names.use(*CFFStdEncs());
    case 1:
      return names.use(*CFFStdEncExps());
    case 2:
      return names.use(*CFFStdEncExpSubs());
    default:
      break;
  }
  names.add(kNotdef);
  const Bytes charset = at(font, font.charset);
  const std::uint8_t format = charset.u8(0);
  if (format > 2) return;
  const std::uint32_t countSize =
      format;  // Bytes that tell how many more glyphs follow the first of a range.
  std::uint32_t place = 1;
  for (std::uint32_t glyph = 1; glyph < glyphs && charset.has(place, 2 + countSize); place += 2 + countSize) {
    const std::uint32_t first = charset.u16(place);
    const std::uint32_t more = format == 0 ? 0 : format == 1 ? charset.u8(place + 2) : charset.u16(place + 2);
    for (std::uint32_t i = 0; i <= more && glyph < 0xFFFF; ++i, ++glyph) {
      names.add(GetCFFString(font, static_cast<std::uint16_t>(first + i)));
    }
  }
}

void ReadCFFEncoding(const _t_CFFFont& font, const GlyphNames& names, std::array<std::uint16_t, 256>& codes) {
  codes.fill(0);
  const auto glyphCalled = [&](std::string_view name) {
    return static_cast<std::uint16_t>(std::max(names.find(StripVariant(name)), 0));
  };
  if (font.encoding == 0 || font.encoding == 1) {
    const std::uint16_t* strings = font.encoding == 0 ? CFFStandardEncoding() : CFFExpertEncoding();
    for (std::size_t code = 0; code < 256; ++code) {
      if (strings[code] != 0) codes[code] = glyphCalled(CFFStdStrings()->names[strings[code]]);
    }
    return;
  }
  const Bytes encoding = at(font, font.encoding);
  const std::uint8_t format = encoding.u8(0);
  const std::uint32_t count = encoding.u8(1);
  std::uint32_t place = 2;
  std::uint16_t glyph = 1;
  const auto give = [&](std::uint32_t code) {
    if (code < 256 && glyph < names.count()) codes[code] = glyph;
    ++glyph;
  };
  if ((format & 0x7F) == 0) {
    for (std::uint32_t i = 0; i < count && encoding.has(place, 1); ++i) give(encoding.u8(place++));
  } else if ((format & 0x7F) == 1) {
    for (std::uint32_t i = 0; i < count && encoding.has(place, 2); ++i, place += 2) {
      const std::uint32_t first = encoding.u8(place), more = encoding.u8(place + 1);
      for (std::uint32_t j = 0; j <= more; ++j) give(first + j);
    }
  }
  if ((format & 0x80) == 0) return;
  const std::uint32_t supplements = encoding.u8(place++);
  for (std::uint32_t i = 0; i < supplements && encoding.has(place, 3); ++i, place += 3) {
    codes[encoding.u8(place)] = glyphCalled(GetCFFString(font, encoding.u16(place + 1)));
  }
}

}  // namespace

std::string_view GetCFFString(const _t_CFFFont& font, std::uint16_t identifier) {
  if (identifier < kStandardStrings) {
    return CFFStdStrings()->names[identifier < kInsertedAt ? identifier : identifier + kInserted];
  }
  const Bytes text = elementOf(font.data, font.strings, identifier - kStandardStrings);
  const std::string_view name(reinterpret_cast<const char*>(text.data), std::min(text.size, kLongestName));
  return name.empty() || name.front() == '\0' ? kNotdef : name;
}

std::int32_t ParseCFF1Ex(_t_CFFFont* font, const std::uint8_t* data, std::int32_t length,
                         _t_FTTempFontData* temp, std::int32_t* err) {
  try {
    const std::uint32_t glyphs = readFont(*font, data, length);
    ReadCFFCharset(*font, glyphs, temp->names);
    temp->lacksBlank = temp->names.find("space") < 0;
    ReadCFFEncoding(*font, temp->names, temp->codes);
    temp->hasCodes = true;
    return 0;
  } catch (const std::bad_alloc&) {
    *err = kFontNoMemory;
    return 1;
  }
}
