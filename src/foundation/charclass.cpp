/*
 * Sorts character codes into classes and switches letters between upper and lower case. Codes
 * below 256 are looked up in a table that is filled from a list of ranges at compile time; higher
 * codes are searched for in a second, short list. The case functions ask the same table whether a
 * code is a letter, and the UTF-8 variants unpack two bytes into a code, map it and pack it again.
 */
#include "foundation/charclass.h"

#include <array>

#include "foundation/tmpstr.h"

namespace {

struct Range {
  std::uint32_t first, last;
  std::uint8_t type;
};

// The ranges follow each other without a gap from 0 to 0xFF. A code left out would keep the zero
// that the table starts with.
constexpr Range kBytes[] = {
    {0x00, 0x08, zqCharControl},    {0x09, 0x0D, zqCharSpace},      {0x0E, 0x19, zqCharControl},
    {0x1A, 0x1A, zqCharEof},        {0x1B, 0x1F, zqCharControl},    {0x20, 0x20, zqCharSpace},
    {0x21, 0x2F, zqCharPunct},      {0x30, 0x39, zqCharDigit},      {0x3A, 0x40, zqCharPunct},
    {0x41, 0x5A, zqCharUpper},      {0x5B, 0x60, zqCharPunct},      {0x61, 0x7A, zqCharLower},
    {0x7B, 0x7E, zqCharPunct},      {0x7F, 0x7F, zqCharUnassigned}, {0x80, 0x80, zqCharPunct},
    {0x81, 0x81, zqCharUnassigned}, {0x82, 0x89, zqCharPunct},      {0x8A, 0x8A, zqCharUpper},
    {0x8B, 0x8B, zqCharPunct},      {0x8C, 0x8C, zqCharUpper},      {0x8D, 0x8D, zqCharUnassigned},
    {0x8E, 0x8E, zqCharUpper},      {0x8F, 0x90, zqCharUnassigned}, {0x91, 0x94, zqCharPunct},
    {0x95, 0x95, zqCharUnassigned}, {0x96, 0x99, zqCharPunct},      {0x9A, 0x9A, zqCharLower},
    {0x9B, 0x9B, zqCharPunct},      {0x9C, 0x9C, zqCharLower},      {0x9D, 0x9D, zqCharUnassigned},
    {0x9E, 0x9E, zqCharLower},      {0x9F, 0x9F, zqCharUpper},      {0xA0, 0xA0, zqCharSpace},
    {0xA1, 0xB1, zqCharPunct},      {0xB2, 0xB3, zqCharDigit},      {0xB4, 0xB8, zqCharPunct},
    {0xB9, 0xB9, zqCharDigit},      {0xBA, 0xBB, zqCharPunct},      {0xBC, 0xBE, zqCharDigit},
    {0xBF, 0xBF, zqCharPunct},      {0xC0, 0xD6, zqCharUpper},      {0xD7, 0xD7, zqCharPunct},
    {0xD8, 0xDF, zqCharUpper},      {0xE0, 0xF6, zqCharLower},      {0xF7, 0xF7, zqCharPunct},
    {0xF8, 0xFF, zqCharLower},
};

constexpr auto kTable = [] {
  std::array<std::uint8_t, 256> table{};
  for (const Range& r : kBytes)
    for (std::uint32_t c = r.first; c <= r.last; ++c) table[c] = r.type;
  return table;
}();

constexpr Range kWide[] = {
    {0x2010, 0x2027, zqCharPunct}, {0x3000, 0x3000, zqCharSpace}, {0x3001, 0x301F, zqCharPunct},
    {0xFF01, 0xFF0F, zqCharPunct}, {0xFF10, 0xFF19, zqCharDigit}, {0xFF1A, 0xFF20, zqCharPunct},
    {0xFF3B, 0xFF3B, zqCharPunct}, {0xFF3D, 0xFF3D, zqCharPunct}, {0xFF5B, 0xFF5B, zqCharPunct},
    {0xFF5D, 0xFF5D, zqCharPunct}, {0xFF61, 0xFF65, zqCharPunct}, {0xFFFD, 0xFFFD, zqCharEof},
};

}  // namespace

std::uint8_t CharClassOf(std::uint32_t code) {
  if (code < kTable.size()) return kTable[code];
  for (const Range& r : kWide)
    if (code >= r.first && code <= r.last) return r.type;
  // Any code from 0x100 up that no range lists ends here, so 0x4E00 is classed as an upper-case
  // letter.
  return zqCharUpper;
}

std::uint8_t LowerOf(std::uint8_t c) {
  // The table classes 0xDF as upper case, so without its own test it would turn into 0xFF.
  if (kTable[c] != zqCharUpper || c == 0xDF) return c;
  if (c == 0x9F) return 0xFF;
  // Pairs in 0x8A to 0x8E lie 0x10 apart, 0x8A and 0x9A for instance; the others lie 0x20 apart,
  // like 0x41 and 0x61.
  return static_cast<std::uint8_t>(c + (c >= 0x8A && c <= 0x8E ? 0x10 : 0x20));
}

std::uint8_t UpperOf(std::uint8_t c) {
  if (kTable[c] != zqCharLower) return c;
  // Must come before the general step, which would give 0xDF.
  if (c == 0xFF) return 0x9F;
  return static_cast<std::uint8_t>(c - (c >= 0x9A && c <= 0x9E ? 0x10 : 0x20));
}

// Two bytes C2 xx are the code xx, C3 xx the code xx + 0x40, so the byte rules serve here too.
static void MapPair(char* bytes, std::uint8_t (*map)(std::uint8_t)) {
  const auto lead = static_cast<std::uint8_t>(bytes[0]);
  if (lead != 0xC2 && lead != 0xC3) return;
  // C3 A4 gives 0xC0 | 0x24 = 0xE4; UpperOf makes that 0xC4, which is packed again as C3 84.
  const auto code = static_cast<std::uint8_t>((lead & 3) << 6 | (bytes[1] & 0x3F));
  const std::uint8_t mapped = map(code);
  bytes[0] = static_cast<char>(0xC0 | mapped >> 6);
  bytes[1] = static_cast<char>(0x80 | (mapped & 0x3F));
}
void LowerUTF8Pair(char* bytes) { MapPair(bytes, LowerOf); }
void UpperUTF8Pair(char* bytes) { MapPair(bytes, UpperOf); }
