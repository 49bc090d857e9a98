#include "model/link_records.h"

#include <algorithm>
#include <optional>
#include <string_view>

namespace {

constexpr uint32_t kGroupBits = 12;
constexpr uint32_t kGroupMask = (1u << kGroupBits) - 1;
constexpr std::string_view kSeparators = ".-";

struct RomanPlace {
  uint32_t unit;
  char ten, five, one;
};
constexpr RomanPlace kRomanPlaces[] = {
    {1000, ' ', ' ', 'm'}, {100, 'm', 'd', 'c'}, {10, 'c', 'l', 'x'}, {1, 'x', 'v', 'i'}};

bool IsDigit(char c) { return c >= '0' && c <= '9'; }
bool IsLetter(char c) { return c >= 'a' && c <= 'z'; }
bool IsSeparator(char c) { return kSeparators.find(c) != kSeparators.npos; }

/// Takes one digit of this place off the front of a text that is not empty.
bool IsRomanData(std::string_view& text, uint32_t& value, const RomanPlace& place) {
  const char next = text.size() > 1 ? text[1] : '\0';
  if (text[0] != place.one && text[0] != place.five) return false;
  const uint32_t digit = text[0] == place.five ? 5 : next == place.ten ? 9 : next == place.five ? 4 : 1;
  value += digit * place.unit;
  text.remove_prefix(digit == 9 || digit == 4 ? 2 : 1);
  return true;
}

/// Lenient: iiii is 4, and vv is 10.
std::optional<uint32_t> ReadRoman(std::string_view text) {
  uint32_t value = 0;
  const auto takes = [&](const RomanPlace& place) { return IsRomanData(text, value, place); };
  while (!text.empty()) {
    if (std::none_of(std::begin(kRomanPlaces), std::end(kRomanPlaces), takes)) return std::nullopt;
  }
  return value;
}

void WriteRomanData(zqTmpStr<char>& out, uint32_t digit, const RomanPlace& place) {
  if (digit % 5 == 4) {
    out += place.one;
    out += digit == 9 ? place.ten : place.five;
    return;
  }
  if (digit >= 5) out += place.five;
  for (uint32_t i = 0; i < digit % 5; ++i) out += place.one;
}

uint32_t AppendToGroup(uint32_t value, uint32_t base, int digit) {
  return (value & ~kGroupMask) + (value & kGroupMask) * base + static_cast<uint32_t>(digit);
}

/// A group of letters or of digits, then groups of digits.
std::optional<uint32_t> ReadGroups(std::string_view text) {
  constexpr size_t kMostDigits = 9;  // that always fit into a signed number
  uint32_t value = 0;
  if (std::all_of(text.begin(), text.end(), IsDigit)) {
    if (text.size() > kMostDigits) return std::nullopt;
    for (const char c : text) value = value * 10 + static_cast<uint32_t>(c - '0');
    return value;
  }
  size_t at = 0;
  for (; at < text.size() && IsLetter(text[at]); ++at) value = AppendToGroup(value, 26, text[at] - 'a');
  if (at > 0 && at < text.size() && !IsSeparator(text[at])) return std::nullopt;
  for (const char c : text.substr(at)) {
    if (!IsDigit(c) && !IsSeparator(c)) return std::nullopt;
    value = IsDigit(c) ? AppendToGroup(value, 10, c - '0') : value << kGroupBits;
  }
  return value;
}

}  // namespace

void zqLink::GetPageData() {
  pageFormat = zqPageFormatNone;
  pageValue = 0;
  resolved = false;
  if (linkType > zqLinkPageNumber) return;
  zqTmpStr<char> lower = label;
  const std::string_view text(lower.ToLower());
  if (const auto roman = ReadRoman(text)) {
    pageFormat = zqPageFormatRoman;
    pageValue = *roman;
  } else if (const auto groups = ReadGroups(text)) {
    pageFormat = IsDigit(text[0]) ? zqPageFormatArabic : zqPageFormatLetters;
    pageValue = *groups;
  }
}

uint32_t zqLink::PageNumber() const {
  const std::string_view text(label);
  return std::any_of(text.begin(), text.end(), IsSeparator) ? PageIndex() : pageValue;
}

bool zqLink::WriteArabicValue(zqTmpStr<char>& out, uint32_t value) {
  if (value > kGroupMask) return false;
  out.Clear() += value;
  return true;
}

bool zqLink::WriteRomanValue(zqTmpStr<char>& out, uint32_t value) {
  if (value >= 3999) return false;
  out.Clear();
  for (const RomanPlace& place : kRomanPlaces) {
    WriteRomanData(out, value / place.unit, place);
    value %= place.unit;
  }
  return true;
}
