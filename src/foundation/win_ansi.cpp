#include "foundation/win_ansi.h"

#include <cstdint>

namespace {

/// Up to four bytes, the first one lowest.
template <std::size_t N>
constexpr uint32_t Bytes(const char (&text)[N]) {
  static_assert(N <= 5);
  uint32_t bytes = 0;
  for (std::size_t i = N - 1; i-- > 0;) bytes = bytes << 8 | static_cast<uint8_t>(text[i]);
  return bytes;
}

/// "(n)" for a letter, or for a number up to 20.
uint32_t InBrackets(uint32_t n) {
  if (n > 20) return Bytes("( )") ^ ((n ^ ' ') << 8);
  return n < 10 ? Bytes("(0)") + (n << 8) : Bytes("(00)") + (n / 10 << 8) + (n % 10 << 16);
}

uint32_t WithFullStop(uint32_t n) { return n < 10 ? Bytes("0.") + n : Bytes("00.") + n / 10 + (n % 10 << 8); }

uint32_t RomanNumeral(uint32_t index) {
  // clang-format off
  switch (index) {
    case 0: return Bytes("I");
    case 1: return Bytes("II");
    case 2: return Bytes("III");
    case 3: return Bytes("IV");
    case 4: return Bytes("V");
    case 5: return Bytes("VI");
    case 6: return Bytes("VII");
    case 7: return Bytes("VIII");
    case 8: return Bytes("IX");
    case 9: return Bytes("X");
    case 10: return Bytes("XI");
    case 11: return Bytes("XII");
    case 12: return Bytes("L");
    case 13: return Bytes("C");
    case 14: return Bytes("D");
    default: return Bytes("M");
  }
  // clang-format on
}

uint32_t LowerCase(uint32_t bytes) {
  for (uint32_t at = 0; bytes >> at != 0; at += 8) {
    bytes |= 0x20u << at;
    if (at == 24) break;
  }
  return bytes;
}

/// The narrow form of a character above U+00FF; 0 for one without.
uint32_t Form(uint32_t c) {
  const auto in = [c](uint32_t first, uint32_t last) { return c >= first && c <= last; };

  // clang-format off
  switch (c) {
    case 0x0152: return 0x8C;
    case 0x0153: return 0x9C;
    case 0x0160: return 0x8A;
    case 0x0161: return 0x9A;
    case 0x0178: return 0x9F;
    case 0x017D: return 0x8E;
    case 0x017E: return 0x9E;
    case 0x0192: return 0x83;
    case 0x2010: case 0x2011: case 0x2012: return '-';
    case 0x2013: return 0x96;
    case 0x2014: case 0x2015: return 0x97;
    case 0x2018: case 0x201B: return 0x91;
    case 0x2019: return 0x92;
    case 0x201A: return 0x82;
    case 0x201C: case 0x201F: return 0x93;
    case 0x201D: return 0x94;
    case 0x201E: return 0x84;
    case 0x2020: return 0x86;
    case 0x2021: return 0x87;
    case 0x2022: return 0x95;
    case 0x2023: return 0x8D;
    case 0x2024: return '.';
    case 0x2025: return Bytes("..");
    case 0x2026: return 0x85;
    case 0x2027: return 0xB7;
    case 0x2030: return 0x89;
    case 0x2032: case 0x2033: case 0x2034: return 0xB4;
    case 0x2035: case 0x2036: case 0x2037: return 0x60;
    case 0x2039: return 0x8B;
    case 0x203A: return 0x9B;
    case 0x203C: return Bytes("!!");
    case 0x203D: case 0x2048: return Bytes("?!");
    case 0x2049: return Bytes("!?");
    case 0x2043: return 0x7F;
    case 0x2044: return '/';
    case 0x204B: return 0xB6;
    case 0x20A4: return 0xA3;
    case 0x20AC: return 0x80;
    case 0x2122: return 0x99;
    case 0x2153: return Bytes("1/3");
    case 0x2154: return Bytes("2/3");
    case 0x2155: return Bytes("1/5");
    case 0x2156: return Bytes("2/5");
    case 0x2157: return Bytes("3/5");
    case 0x2158: return Bytes("4/5");
    case 0x2159: return Bytes("1/6");
    case 0x215A: return Bytes("5/6");
    case 0x215B: return Bytes("1/8");
    case 0x215C: return Bytes("3/8");
    case 0x215D: return Bytes("5/8");
    case 0x215E: return Bytes("7/8");
    case 0x215F: return Bytes("1/");
    case 0x220E: return 0x7F;
    case 0x2215: return '/';
    case 0x2216: return '\\';
    case 0x2217: case 0x22C6: return '*';
    case 0x2218: return 0x81;
    case 0x2219: case 0x22C5: return 0x95;
    case 0x2223: return '|';
    case 0x22C4: return 0x90;
    case 0x24EA: return Bytes("(0)");
    case 0x25A0: case 0x25AA: case 0x25AC: case 0x25AE: case 0x25FC: case 0x25FE: return 0x7F;
    case 0x25A1: case 0x25A2: case 0x25A3: case 0x25AB: case 0x25AD: case 0x25AF: return 0x8F;
    case 0x25FB: case 0x25FD: case 0x2B1C: return 0x8F;
    case 0x25C6: case 0x25C9: case 0x25CD: case 0x25CF: case 0x25D8: return 0x95;
    case 0x25C7: case 0x25CA: case 0x2756: return 0x90;
    case 0x25CB: case 0x25CE: case 0x25E6: case 0x25EF: return 0x81;
    case 0x2605: case 0x2606: return '*';
    case 0x2610: case 0x2611: case 0x2612: return 0x8F;
    case 0x2662: return 0x90;
    case 0x2666: return 0x95;
    case 0x26AA: return 0x81;
    case 0x26AB: case 0x2B24: return 0x95;
    case 0x2705: case 0x2713: case 0x2714: return 0x9D;
    case 0x2715: case 0x2716: case 0x2717: case 0x2718: case 0x274C: return 0x9D;
    case 0x274D: return 0x81;
    case 0x2B1B: return 0x7F;
    case 0x3008: case 0x300A: case 0x3010: case 0x3016: case 0x3018: return '<';
    case 0x3009: case 0x300B: case 0x3011: case 0x3017: case 0x3019: return '>';
    case 0x3014: case 0x301A: return '[';
    case 0x3015: case 0x301B: return ']';
    case 0xFB00: return Bytes("ff");
    case 0xFB01: return Bytes("fi");
    case 0xFB02: return Bytes("fl");
    case 0xFB03: return Bytes("ffi");
    case 0xFB04: return Bytes("ffl");
    case 0xFB05: case 0xFB06: return Bytes("st");
    case 0xFE50: return ',';
    case 0xFE51: return 0x60;
    case 0xFE52: return '.';
    default: break;
  }
  // clang-format on

  // The digits of Arabic, Persian, Devanagari, Bengali and Thai numbers.
  for (const uint32_t zero : {0x0660u, 0x06F0u, 0x0966u, 0x09E6u, 0x0E50u}) {
    if (in(zero, zero + 9)) return c - zero + '0';
  }
  if (in(0x2160, 0x216F)) return RomanNumeral(c - 0x2160);
  if (in(0x2170, 0x217F)) return LowerCase(RomanNumeral(c - 0x2170));
  if (in(0x2190, 0x21F3)) return 0x9D;
  if (in(0x2460, 0x2473)) return InBrackets(c - 0x245F);
  if (in(0x2474, 0x2487)) return InBrackets(c - 0x2473);
  if (in(0x2488, 0x249B)) return WithFullStop(c - 0x2487);
  if (in(0x249C, 0x24B5)) return InBrackets(c - 0x249C + 'a');
  if (in(0x24B6, 0x24CF)) return InBrackets(c - 0x24B6 + 'A');
  if (in(0x24D0, 0x24E9)) return InBrackets(c - 0x24D0 + 'a');
  if (in(0x2580, 0x2590)) return 0x7F;
  if (in(0x25B2, 0x25C5) || in(0x25E2, 0x25E5)) return 0x8D;
  if (in(0x261A, 0x261F)) return 0x9D;
  if (in(0x2722, 0x274B)) return '*';
  if (in(0x274F, 0x2752)) return 0x8F;
  if (in(0x2776, 0x2793)) return InBrackets((c - 0x2776) % 10 + 1);
  if (in(0x2794, 0x27BE)) return 0x9D;
  if (in(0xFE54, 0xFE6B)) return static_cast<uint8_t>(";:?!-(){}[]#&*+-<>=/\\$%@"[c - 0xFE54]);
  if (in(0xFF01, 0xFF5E)) return c - 0xFEE0;
  return 0;
}

bool HasNarrowForm(uint32_t c) {
  return !(c >= 0x01 && c <= 0x08) && !(c >= 0x0B && c <= 0x1F) && c != 0x7F && c != 0x81 && c != 0x8D &&
         c != 0x8F && c != 0x90 && c != 0x9D;
}

}  // namespace

bool UnicodeCharToWinAnsiStr(wchar_t c, char* out, unsigned int& count) {
  const auto code = static_cast<uint32_t>(c);
  uint32_t bytes = zqNoNarrowForm;
  bool known = true;
  if (code == 0xA0 || code == 0x202F || (code >= 0x2000 && code <= 0x200B)) {
    bytes = ' ';
  } else if (code <= 0xFF) {
    known = HasNarrowForm(code);
    if (known) bytes = code;
  } else {
    const uint32_t form = Form(code);
    known = form != 0;
    if (known) bytes = form;
  }
  count = 0;
  do {
    out[count++] = static_cast<char>(bytes);
    bytes >>= 8;
  } while (bytes != 0);
  out[count] = 0;
  return known;
}

bool UnicodeToWinAnsi(const zqTmpStr<wchar_t>& text, zqTmpStr<char>& out) {
  out.Clear();
  out.SetUTF8(false);
  char piece[256];
  unsigned int used = 0;
  bool known = true;
  const wchar_t* const wide = text;
  for (int32_t i = 0; i < text.length(); ++i) {
    unsigned int count = 0;
    known &= UnicodeCharToWinAnsiStr(wide[i], piece + used, count);
    used += count;
    if (used + 5 > sizeof piece) {
      out.AppendStr(piece, static_cast<int32_t>(used));
      used = 0;
    }
  }
  if (used != 0) out.AppendStr(piece, static_cast<int32_t>(used));
  return known;
}
