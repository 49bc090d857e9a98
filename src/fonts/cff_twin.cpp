/*
 * Duplicates one glyph of a CID-keyed CFF program under a number of its own. WithTwinGlyph gathers
 * the operands of the Top DICT, unpacks charset, font selection and drawings into lists indexed by
 * glyph, adds one entry to each and encodes them again. The lists must stay equally long.
 * ChangeDict serves both to collect operands and to put in new offsets of a fixed five-byte size,
 * so the new Top DICT can be measured before the places of the tables are known.
 */
#include "fonts/cff_twin.h"

#include <algorithm>
#include <map>
#include <optional>
#include <string_view>
#include <vector>

#include "fonts/cff.h"
#include "fonts/cff_tokens.h"

// The tables that name or hold glyphs are written anew behind the old program. All else stays as it is, a
// few bytes further back, as offsets take more room than they did.

namespace {

void append(std::string& to, std::uint32_t value, int bytes) {
  while (--bytes >= 0) to += static_cast<char>(value >> 8 * bytes);
}

std::string_view textOf(const Bytes& bytes) {
  return {reinterpret_cast<const char*>(bytes.data), bytes.size};
}

// An INDEX: a two-byte count, the offset size 4, one offset more than there are elements, then the
// data. Offsets count from 1, so elements of 3 and 5 bytes give 1, 4, 9.
std::string IndexOf(const std::vector<std::string>& elements) {
  std::string index;
  append(index, static_cast<std::uint32_t>(elements.size()), 2);
  index += '\4';
  std::uint32_t offset = 1;
  append(index, offset, 4);
  for (const std::string& element : elements)
    append(index, offset += static_cast<std::uint32_t>(element.size()), 4);
  for (const std::string& element : elements) index += element;
  return index;
}

/// The DICT with other last operands: changed(operator, operand) answers the new one, or nothing to keep it.
/// Nothing where the DICT is broken.
template <class Changed>
std::optional<std::string> ChangeDict(const Bytes& dict, Changed changed) {
  std::string made;
  std::size_t operandAt = 0;
  std::int32_t operand = 0;
  bool isNumber = false;  // what stands before the operator
  _t_CFFTokenizer tokenizer = CreateCFFTokenizer(dict.data, static_cast<std::int32_t>(dict.size));
  for (_t_CFFToken token;;) {
    const auto start = static_cast<std::uint32_t>(tokenizer.position);
    const std::int32_t status = NextCFFToken(&tokenizer, &token);
    if (status == kCFFAtEnd) return made;
    if (status != kCFFOk) return {};
    if (token.kind == kCFFOperator) {
      if (const std::optional<std::uint32_t> now = isNumber ? changed(token.text, operand) : std::nullopt) {
        // Drops the operand already copied and writes a 32-bit integer, marked by byte 29, in its
        // place; the operator follows below. Of the two operands of "Private", size and offset,
        // this replaces the offset.
        made.resize(operandAt);
        made += '\x1D';
        append(made, *now, 4);
      }
      isNumber = false;
    } else {
      operandAt = made.size();
      operand = token.value;
      isNumber = token.kind == kCFFNumber;
    }
    made += textOf(dict.from(start, static_cast<std::uint32_t>(tokenizer.position) - start));
  }
}

/// The number of each glyph.
std::vector<std::uint16_t> NumbersOf(const Bytes& charset, std::uint32_t glyphs) {
  std::vector<std::uint16_t> numbers{0};
  const std::uint8_t format = charset.u8(0);
  const std::uint32_t countSize = format;  // bytes that tell how many more follow the first of a range
  // Glyph 0 is not stored and has number 0. In format 1 the bytes 00 05 02 give 5, 6 and 7. A
  // table that ends early yields too few numbers, which the caller notices by their count.
  for (std::uint32_t at = 1; format <= 2 && numbers.size() < glyphs && charset.has(at, 2 + countSize);
       at += 2 + countSize) {
    const std::uint32_t more = format == 0 ? 0 : format == 1 ? charset.u8(at + 2) : charset.u16(at + 2);
    for (std::uint32_t i = 0; i <= more && numbers.size() < glyphs; ++i)
      numbers.push_back(static_cast<std::uint16_t>(charset.u16(at) + i));
  }
  return numbers;
}

std::string CharsetOf(const std::vector<std::uint16_t>& numbers) {
  std::string charset = "\2";
  for (std::size_t first = 1, next = 1; first < numbers.size(); first = next) {
    // Extends the run while the numbers rise by one: 0, 5, 6, 7, 20 become the ranges 5 with 2
    // more and 20 with 0 more. The sum is wider than 16 bits, so no run wraps from 65535 to 0.
    while (++next < numbers.size() && numbers[next] == numbers[first] + (next - first)) {
    }
    append(charset, numbers[first], 2);
    append(charset, static_cast<std::uint32_t>(next - first - 1), 2);
  }
  return charset;
}

/// For each glyph which of the program's fonts it belongs to.
std::string FontsOfGlyphs(const Bytes& select, std::size_t glyphs) {
  if (select.u8(0) == 0) return std::string(textOf(select.from(1, glyphs)));
  std::string fonts;
  const std::uint32_t ranges = select.u8(0) == 3 ? select.u16(1) : 0;
  for (std::uint32_t i = 0; i < ranges; ++i) {
    const std::uint32_t range = 3 + 3 * i;
    // Cuts or pads to the start of this range, then fills up to the start of the next. Starts 0
    // and 10 with fonts 2 and 1 and the end mark 15 give ten 2s and five 1s.
    fonts.resize(std::min<std::size_t>(select.u16(range), glyphs));
    fonts.resize(std::min<std::size_t>(select.u16(range + 3), glyphs),
                 static_cast<char>(select.u8(range + 2)));
  }
  return fonts;
}

}  // namespace

std::string WithTwinGlyph(const Bytes& program, std::uint16_t shown, std::uint16_t* twin) {
  CFFIndex names, topDicts, glyphs, fonts;
  const std::int32_t topAt = ReadCFFIndex(program, program.u8(2), &names);
  const std::int32_t topEnd = ReadCFFIndex(program, topAt, &topDicts);
  const Bytes topDict = CFFElement(program, topDicts, 0);
  std::map<std::string, std::int32_t, std::less<>> told;
  ChangeDict(topDict, [&](const char* name, std::int32_t operand) {
    told[name] = operand;
    return std::optional<std::uint32_t>();
  });
  constexpr std::int32_t kLastKnownCharset = 2;
  if (topDicts.count != 1 || !told.contains("ROS") || told["charset"] <= kLastKnownCharset) return {};
  for (const char* const table : {"charset", "CharStrings", "FDArray", "FDSelect"})
    if (told[table] < topEnd) return {};

  const std::int32_t glyphsAt = told["CharStrings"], glyphsEnd = ReadCFFIndex(program, glyphsAt, &glyphs);
  ReadCFFIndex(program, told["FDArray"], &fonts);
  const auto tableAt = [&](const char* name) { return program.from(static_cast<std::uint32_t>(told[name])); };
  std::vector<std::uint16_t> numbers = NumbersOf(tableAt("charset"), glyphs.count);
  std::string select = FontsOfGlyphs(tableAt("FDSelect"), glyphs.count);
  const auto glyph = static_cast<std::size_t>(std::ranges::find(numbers, shown) - numbers.begin());
  // With 800 as the highest number, a *twin of 1000 stays and one of 500 becomes 801. The sum has
  // 32 bits, so that 65535 + 1 is seen as too large below.
  const std::uint32_t number = std::max<std::uint32_t>(*twin, *std::ranges::max_element(numbers) + 1u);
  if (glyph == numbers.size() || numbers.size() != glyphs.count || select.size() != glyphs.count ||
      glyphs.count == 0xFFFF || number > 0xFFFF)
    return {};

  std::vector<std::string> drawings;
  for (std::uint32_t i = 0; i < glyphs.count; ++i)
    drawings.emplace_back(textOf(CFFElement(program, glyphs, i)));
  drawings.push_back(drawings[glyph]);
  numbers.push_back(static_cast<std::uint16_t>(number));
  select += select[glyph];

  // All offsets take the same room, wherever they lead.
  std::map<std::string, std::uint32_t, std::less<>> places{
      {"charset", 0}, {"CharStrings", 0}, {"FDArray", 0}, {"FDSelect", 0}, {"CIDCount", number + 1}};
  const auto newTop = [&] {
    const auto dict = ChangeDict(topDict, [&](const char* name, std::int32_t) {
      const auto place = places.find(name);
      return place != places.end() ? std::optional(place->second) : std::nullopt;
    });
    return IndexOf({dict.value_or("")});
  };
  // How far all that follows the Top DICT INDEX moves. The offsets are still zero here, but the
  // size is already final.
  const std::int32_t further = static_cast<std::int32_t>(newTop().size()) - (topEnd - topAt);
  std::vector<std::string> parts;
  for (std::uint32_t i = 0; i < fonts.count; ++i) {
    bool isApart = true;
    const auto dict = ChangeDict(CFFElement(program, fonts, i), [&](std::string_view name, std::int32_t at) {
      if (name != "Private") return std::optional<std::uint32_t>();
      // A Private DICT in front of topEnd would not move by this distance, and one among the old
      // drawings would be overwritten with zeros below.
      isApart &= at >= topEnd && (at < glyphsAt || at >= glyphsEnd);
      return std::optional(static_cast<std::uint32_t>(at + further));
    });
    if (!dict || !isApart) return {};
    parts.push_back(*dict);
  }

  std::string rest(textOf(program.from(static_cast<std::uint32_t>(topEnd))));
  // Nothing leads to the old drawings any more, and zeros take no room once they are packed.
  std::fill(rest.begin() + (glyphsAt - topEnd), rest.begin() + (glyphsEnd - topEnd), '\0');
  const std::pair<const char*, std::string> tables[] = {{"CharStrings", IndexOf(drawings)},
                                                        {"charset", CharsetOf(numbers)},
                                                        {"FDSelect", '\0' + select},
                                                        {"FDArray", IndexOf(parts)}};
  for (const auto& [name, table] : tables) {
    // If the Top DICT INDEX from 30 to 80 becomes 62 bytes long, the rest moves by 12 to 92, and
    // behind 1000 bytes of rest the first table starts at 1092.
    places[name] = static_cast<std::uint32_t>(topEnd + further) + static_cast<std::uint32_t>(rest.size());
    rest += table;
  }
  *twin = numbers.back();
  // Built a second time, now with the real places. The String and Global Subr INDEXes are found by
  // no offset and must directly follow the Top DICT INDEX, so nothing may come between it and the
  // rest.
  return std::string(textOf(program.from(0, static_cast<std::uint32_t>(topAt)))) + newTop() + rest;
}
