/*
 * Decodes a CFF font program into a record of offsets and measures, and from that into glyph names
 * and a table from codes to glyphs. readFont walks the header and the INDEXes in their stored
 * order, because each begins where the one before it ends, and then sends the DICTs through an
 * operand stack into fields chosen by operator name. ParseCFF1Ex goes on to the charset and after
 * it the encoding, which looks its glyphs up by name. Elements and the font's own strings are
 * views into the caller's bytes.
 */
#include "fonts/cff.h"

#include <algorithm>
#include <charconv>
#include <cmath>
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

}  // namespace

// Element i ends where element i + 1 begins, so an INDEX holds count + 1 offsets and the last
// element can be read like the others. Equal or descending offsets give an empty view; without the
// test from < to the length would wrap to a huge number.
Bytes CFFElement(const Bytes& data, const CFFIndex& index, std::uint32_t element) {
  if (element >= index.count) return {};
  const std::uint32_t from = offsetOf(data, index, element), to = offsetOf(data, index, element + 1);
  const std::uint64_t start = static_cast<std::uint64_t>(index.base) + from;
  return from < to && data.has(start, to - from) ? data.from(start, to - from) : Bytes{};
}

// An unusable INDEX keeps count 0, so CFFElement answers empty for it. The answer is then start
// itself if that lies outside the program, otherwise start + 2, just behind the count.
std::int32_t ReadCFFIndex(const Bytes& data, std::int32_t start, CFFIndex* index) {
  *index = {};
  index->start = start;
  if (start < 0 || static_cast<std::uint32_t>(start) >= data.size) return start;
  const auto at = static_cast<std::uint32_t>(start);
  const std::uint16_t count = data.u16(at);
  const std::uint8_t offsetSize = data.u8(std::uint64_t{at} + 2);
  // Offsets count from 1, so base is the byte before the first element. With start 4, one element
  // and offsets of one byte, the offsets stand at 7 and 8, base is 4 + 2 + 2 * 1 = 8 and the
  // element begins at 9.
  const std::uint64_t base = std::uint64_t{at} + 2 + (std::uint64_t{count} + 1) * offsetSize;
  if (count == 0 || offsetSize < 1 || offsetSize > 4 || base >= data.size) return start + 2;
  index->count = count;
  index->offsetSize = offsetSize;
  index->offsets = start + 3;
  index->base = static_cast<std::int32_t>(base);
  // The extra offset marks the end: with base 8 and a last offset of 6 the next structure begins
  // at 14.
  const std::uint64_t end = base + offsetOf(data, *index, count);
  return static_cast<std::int32_t>(std::min<std::uint64_t>(end, data.size));
}

namespace {

// ---- DICTs ----

class OperandStack {
 public:
  // Operands beyond the 48th are dropped; the earlier ones stay.
  void push(const _t_CFFToken& token) {
    if (count_ < kRoom) tokens_[count_++] = token;
  }
  void clear() { count_ = 0; }
  std::int32_t count() const { return count_; }
  /// Counted from the last operand.
  const _t_CFFToken& last(std::int32_t before = 0) const { return tokens_[count_ - 1 - before]; }

 private:
  static constexpr std::int32_t kRoom = 48;
  _t_CFFToken tokens_[kRoom];
  std::int32_t count_ = 0;
};

/// A packed real as text: two digits to a byte.
std::string realText(const _t_CFFToken& token) {
  // For a real, token.value is the number of bytes. The high half of a byte comes first, and 0xF
  // or 0xD ends the number: 12 A5 FF gives "12.5".
  std::string text;
  for (std::int32_t i = 0; i < 2 * token.value; ++i) {
    const int nibble = static_cast<std::uint8_t>(token.text[i / 2]) >> (i % 2 == 0 ? 4 : 0) & 0xF;
    if (nibble == 0xD || nibble == 0xF) break;
    text += nibble == 0xC ? "E-" : std::string(1, "0123456789.E  -"[nibble]);
  }
  return text;
}

// Converts to 16.16 and saturates: 2 becomes 131072, 40000 the largest value. The real 0.001 gives
// 65.536 + 0.5, cut to 66. Text that from_chars can't read leaves 0. The clamp has to come before
// the cast, since converting a double outside the range is undefined.
std::int32_t CFFNumberToFixed(const _t_CFFToken& token) {
  using Limits = std::numeric_limits<std::int32_t>;
  if (token.kind == kCFFNumber) {
    if (token.value < -32767) return Limits::min();
    return token.value > 32767 ? Limits::max() : token.value * 65536;
  }
  if (token.kind != kCFFReal) return 0;
  const std::string text = realText(token);
  double value = 0;
  std::from_chars(text.data(), text.data() + text.size(), value);
  return static_cast<std::int32_t>(
      std::clamp<double>(std::trunc(value * 65536 + 0.5), Limits::min(), Limits::max()));
}

// A real goes through 16.16, so it loses its fraction and can't exceed 32767: 1.9 becomes 124518,
// which divided by 65536 is 1.
std::int32_t integerOf(const _t_CFFToken& token) {
  return token.kind == kCFFReal ? CFFNumberToFixed(token) / 65536 : token.value;
}

/// Where the operators of a Top or Private DICT leave their last operand.
struct StringField {
  std::string_view name;
  std::uint16_t _t_CFFFont::*field;
};
// Holds the 16-bit fields, so isFixedPitch stands here although it is a number. Names must be
// spelled as the tokenizer spells them, or the operator is skipped without notice.
constexpr StringField kStringFields[] = {
    {"version", &_t_CFFFont::version},           {"Notice", &_t_CFFFont::notice},
    {"Copyright", &_t_CFFFont::copyright},       {"FullName", &_t_CFFFont::fullName},
    {"FamilyName", &_t_CFFFont::familyName},     {"Weight", &_t_CFFFont::weight},
    {"BaseFontName", &_t_CFFFont::baseFontName}, {"isFixedPitch", &_t_CFFFont::isFixedPitch},
    {"PostScript", &_t_CFFFont::postScript},     {"FDName", &_t_CFFFont::fontName},
};
struct NumberField {
  std::string_view name;
  std::int32_t _t_CFFFont::*field;
  // Decides the conversion on reading and also the division by 65536 in DumpCFFFont.
  bool isFixed;
};
constexpr NumberField kNumberFields[] = {
    {"ItalicAngle", &_t_CFFFont::italicAngle, true},
    {"UnderlinePosition", &_t_CFFFont::underlinePosition, true},
    {"UnderlineThickness", &_t_CFFFont::underlineThickness, true},
    {"StrokeWidth", &_t_CFFFont::strokeWidth, true},
    {"PaintType", &_t_CFFFont::paintType, false},
    {"CharstringType", &_t_CFFFont::charstringType, false},
    {"UniqueID", &_t_CFFFont::uniqueID, false},
    {"charset", &_t_CFFFont::charset, false},
    {"Encoding", &_t_CFFFont::encoding, false},
    {"SyntheticBase", &_t_CFFFont::syntheticBase, false},
    {"CIDFontVersion", &_t_CFFFont::cidFontVersion, false},
    {"CIDFontRevision", &_t_CFFFont::cidFontRevision, false},
    {"CIDFontType", &_t_CFFFont::cidFontType, false},
    {"CIDCount", &_t_CFFFont::cidCount, false},
    {"FDArray", &_t_CFFFont::fdArray, false},
    {"FDSelect", &_t_CFFFont::fdSelect, false},
    {"Chameleon", &_t_CFFFont::chameleon, false},
    {"defaultWidthX", &_t_CFFFont::defaultWidthX, false},
    {"nominalWidthX", &_t_CFFFont::nominalWidthX, false},
    {"CharStrings", &_t_CFFFont::charStrings, false},
};

// Takes the last operands in their written order: for four values out[0] comes from last(3). With
// too few, the whole array keeps its defaults.
template <std::size_t size>
void takeFixed(const OperandStack& operands, std::int32_t (&out)[size]) {
  constexpr auto count = static_cast<std::int32_t>(size);
  if (operands.count() < count) return;
  for (std::int32_t i = 0; i < count; ++i) out[i] = CFFNumberToFixed(operands.last(count - 1 - i));
}

/// Stores what the operator says; one without its operands says nothing.
void DoCFFDictOperator(std::string_view name, const OperandStack& operands, _t_CFFFont& font) {
  // last() does not check its range; on an empty stack it would index -1.
  if (operands.count() == 0) return;
  for (const auto& [known, field] : kStringFields) {
    if (known == name) font.*field = static_cast<std::uint16_t>(integerOf(operands.last()));
  }
  for (const auto& [known, field, isFixed] : kNumberFields) {
    if (known == name) font.*field = isFixed ? CFFNumberToFixed(operands.last()) : integerOf(operands.last());
  }
  if (name == "FontBBox") takeFixed(operands, font.fontBBox);
  if (name == "FontMatrix") takeFixed(operands, font.fontMatrix);
  // The size is written before the offset, so the offset is the last operand.
  if (name == "Private" && operands.count() >= 2) {
    font.privateOffset = integerOf(operands.last());
    font.privateSize = integerOf(operands.last(1));
  }
  if (name == "ROS" && operands.count() >= 3) {
    font.isCid = true;
    font.supplement = integerOf(operands.last());
    font.ordering = static_cast<std::uint16_t>(integerOf(operands.last(1)));
    font.registry = static_cast<std::uint16_t>(integerOf(operands.last(2)));
  }
}

// Stops at the first status other than kCFFOk, be it the end, a cut-off number or an unknown
// escape. What was stored before stays.
void ReadCFFDict(const Bytes& dict, _t_CFFFont& font) {
  _t_CFFTokenizer tokenizer = CreateCFFTokenizer(dict.data, static_cast<std::int32_t>(dict.size));
  OperandStack operands;
  for (_t_CFFToken token; NextCFFToken(&tokenizer, &token) == kCFFOk;) {
    if (token.kind != kCFFOperator) {
      operands.push(token);
      continue;
    }
    DoCFFDictOperator(token.text, operands, font);
    // Also needed after operators that no field wants, or their operands would count for the next
    // one.
    operands.clear();
  }
}

// A negative offset turns into at least 2^31, above any size made from an int32 length, so the
// view comes out empty.
Bytes at(const _t_CFFFont& font, std::int32_t offset) {
  return font.data.from(static_cast<std::uint32_t>(offset));
}

/// Reads everything up to the CharStrings INDEX, and that.
CFFIndex readFont(_t_CFFFont& font, const std::uint8_t* data, std::int32_t length) {
  font = {};
  font.data = {data, static_cast<std::uint32_t>(std::max(length, 0))};
  font.major = font.data.u8(0);
  font.minor = font.data.u8(1);
  font.headerSize = font.data.u8(2);
  font.offsetSize = font.data.u8(3);
  std::int32_t next = ReadCFFIndex(font.data, font.headerSize, &font.names);
  next = ReadCFFIndex(font.data, next, &font.topDicts);
  next = ReadCFFIndex(font.data, next, &font.strings);
  ReadCFFIndex(font.data, next, &font.globalSubrs);
  ReadCFFDict(CFFElement(font.data, font.topDicts, 0), font);
  // Place and size are known only once the Top DICT is read. This DICT supplies the two widths
  // that CFFGlyphWidth uses.
  if (font.privateOffset > 0 && font.privateSize > 0) {
    ReadCFFDict(at(font, font.privateOffset).from(0, static_cast<std::uint32_t>(font.privateSize)), font);
  }
  CFFIndex charStrings;
  if (font.charStrings != 0) ReadCFFIndex(font.data, font.charStrings, &charStrings);
  return charStrings;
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
  // The charset data leaves out glyph 0, so its name is added here and reading starts at glyph 1.
  names.add(kNotdef);
  const Bytes charset = at(font, font.charset);
  const std::uint8_t format = charset.u8(0);
  if (format > 2) return;
  const std::uint32_t countSize =
      format;  // Bytes that tell how many more glyphs follow the first of a range.
  std::uint32_t place = 1;
  for (std::uint32_t glyph = 1; glyph < glyphs && charset.has(place, 2 + countSize); place += 2 + countSize) {
    const std::uint32_t first = charset.u16(place);
    // Format 0 lists single identifiers, the others ranges. In format 1 the bytes 00 22 02 give
    // identifiers 34, 35 and 36 to the next three glyphs.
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
  // Built-in encodings give string numbers, not glyphs, so each name is looked up among those of
  // this font. A name it lacks leaves the code at glyph 0.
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
    // The glyph advances even when its code is refused, so later codes keep their glyphs. A range
    // can run past 255: first 250 with 10 more reaches 260. At most 255 ranges of 256 codes bring
    // glyph to 65281, so it doesn't wrap.
    if (code < 256 && glyph < names.count()) codes[code] = glyph;
    ++glyph;
  };
  // The top bit only says that supplements follow: 0x81 is format 1 with supplements.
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
    // A supplement names its glyph by string and replaces what the code had before.
    codes[encoding.u8(place)] = glyphCalled(GetCFFString(font, encoding.u16(place + 1)));
  }
}

}  // namespace

// The built-in table has three more names from 379 on, so identifier 379 is names[382]. The
// program's own strings start at 391, which is element 0 of its String INDEX.
std::string_view GetCFFString(const _t_CFFFont& font, std::uint16_t identifier) {
  if (identifier < kStandardStrings) {
    return CFFStdStrings()->names[identifier < kInsertedAt ? identifier : identifier + kInserted];
  }
  const Bytes text = CFFElement(font.data, font.strings, identifier - kStandardStrings);
  const std::string_view name(reinterpret_cast<const char*>(text.data), std::min(text.size, kLongestName));
  return name.empty() || name.front() == '\0' ? kNotdef : name;
}

// Names must come before the encoding, which searches them and takes their count as its limit.
// Malformed data is no error: the answer is still 0, with fewer names or codes. After
// std::bad_alloc temp may be partly filled.
std::int32_t ParseCFF1Ex(_t_CFFFont* font, const std::uint8_t* data, std::int32_t length,
                         _t_FTTempFontData* temp, std::int32_t* err) {
  try {
    const CFFIndex charStrings = readFont(*font, data, length);
    ReadCFFCharset(*font, charStrings.count, temp->names);
    temp->lacksBlank = temp->names.find("space") < 0;
    ReadCFFEncoding(*font, temp->names, temp->codes);
    temp->hasCodes = true;
    return 0;
  } catch (const std::bad_alloc&) {
    *err = kFontNoMemory;
    return 1;
  }
}

std::int32_t ParseCFF1(_t_CFFFont* font, const std::uint8_t* data, std::int32_t length) {
  return readFont(*font, data, length).count;
}

// Looks only at the numbers before the first operator: an even count gives defaultWidthX, an odd
// one nominalWidthX plus the first number. With nominalWidthX 500 and the numbers -20, 10 and 30
// the count is 3 and the answer 480.
std::int32_t CFFGlyphWidth(const _t_CFFFont& font, std::uint16_t glyph) {
  CFFIndex charStrings;
  ReadCFFIndex(font.data, font.charStrings, &charStrings);
  const Bytes program = CFFElement(font.data, charStrings, glyph);
  _t_CSTokenizer tokenizer = CreateCSTokenizer(program.data, static_cast<std::int32_t>(program.size));
  std::int32_t operands = 0, first = 0;
  for (_t_CSToken token; NextCSToken(&tokenizer, &token) == kCFFOk; ++operands) {
    if (token.kind != kCFFNumber) {
      return operands % 2 == 0 ? font.defaultWidthX
                               : static_cast<std::int32_t>(std::int64_t{font.nominalWidthX} + first);
    }
    if (operands == 0) first = token.value;
  }
  // No operator came: the glyph has no program, or its program ended or broke off before one.
  return 0;
}

void DumpCFFFont(std::FILE* file, const _t_CFFFont& font) {
  std::fprintf(file, "version\t%d.%d\nheader size\t%d\noffset size\t%d\n", font.major, font.minor,
               font.headerSize, font.offsetSize);
  const auto index = [&](const char* name, const CFFIndex& value) {
    std::fprintf(file, "%s INDEX\t%d entries at %d\n", name, value.count, value.start);
  };
  index("Name", font.names);
  index("Top DICT", font.topDicts);
  index("String", font.strings);
  index("Global Subr", font.globalSubrs);
  for (const auto& [name, field] : kStringFields) {
    std::fprintf(file, "%s\t%d\n", std::string(name).c_str(), font.*field);
  }
  for (const auto& [name, field, isFixed] : kNumberFields) {
    if (isFixed) {
      // A string_view need not end in a zero byte but %s needs one, hence the copy.
      std::fprintf(file, "%s\t%g\n", std::string(name).c_str(), font.*field / 65536.0);
    } else {
      std::fprintf(file, "%s\t%d\n", std::string(name).c_str(), font.*field);
    }
  }
  const auto numbers = [&](const char* name, const std::int32_t* values, int count) {
    std::fprintf(file, "%s\t", name);
    for (int i = 0; i < count; ++i) std::fprintf(file, i == 0 ? "%g" : " %g", values[i] / 65536.0);
    std::fputc('\n', file);
  };
  numbers("FontMatrix", font.fontMatrix, 6);
  numbers("FontBBox", font.fontBBox, 4);
  std::fprintf(file, "Private\t%d bytes at %d\n", font.privateSize, font.privateOffset);
  std::fprintf(file, "Registry\t%d\nOrdering\t%d\nSupplement\t%d\n", font.registry, font.ordering,
               font.supplement);
}
