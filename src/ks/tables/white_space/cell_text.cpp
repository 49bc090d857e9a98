#include "ks/tables/white_space/cell_text.h"

#include <algorithm>

#include "foundation/list_labels.h"
#include "foundation/win_ansi.h"
#include "ks/common/texts.h"
#include "ks/tables/white_space/table_page.h"
#include "model/cso.h"

namespace wst {
namespace {

using Narrow = zqTmpStr<char>;

constexpr std::string_view kDigits = "0123456789";
constexpr std::string_view kDigitsAndStop = "0123456789.";

bool IsCapital(char c) { return c >= 'A' && c <= 'Z'; }
bool IsLetter(char c) { return IsCapital(c) || (c >= 'a' && c <= 'z'); }
bool IsClosing(char c) { return c == ')' || c == ']'; }

std::string_view Trimmed(std::string_view text) { return TrimEnd(text, zqCharSpace); }
/// Without the first and the last character.
std::string_view Inner(std::string_view text) {
  return text.size() > 2 ? text.substr(1, text.size() - 2) : "";
}

/// The bytes of a UTF-8 sequence are of no class, whatever they would mean alone.
bool IsOfClass(char c, uint8_t classes, std::string_view text) {
  return (Narrow::GetCharType(c) & classes) != 0 &&
         !(Narrow::IsUpperBit(c) && Narrow::IsUTF8(text.data(), static_cast<int32_t>(text.size())));
}

bool SortsBefore(std::string_view a, std::string_view b) {
  return std::ranges::lexicographical_compare(a, b, [](signed char x, signed char y) { return x < y; });
}

}  // namespace

std::string TextOf(const zqCSO& object) { return std::string(View(NarrowTextOf(object))); }

std::string_view TrimStart(std::string_view text, uint8_t classes) {
  while (!text.empty() && IsOfClass(text.front(), classes, text)) text.remove_prefix(1);
  return text;
}

std::string_view TrimEnd(std::string_view text, uint8_t classes) {
  while (!text.empty() && IsOfClass(text.back(), classes, text)) text.remove_suffix(1);
  return text;
}

std::string LowerCase(std::string_view text) {
  Narrow lower(std::string(text).c_str());
  lower.ToLower();
  return std::string(View(lower));
}

std::string_view GetTheFirstWord(std::string_view text) {
  text = TrimEnd(text, zqCharPunct);
  text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
  return text.substr(0, text.find(' '));
}

std::string_view LastToken(std::string_view text, std::string_view separators) {
  text = text.substr(0, text.find_last_not_of(separators) + 1);
  return text.substr(text.find_last_of(separators) + 1);
}

bool IsSecNum(std::string_view text) {
  text = Trimmed(text);
  return Contains(Inner(text), ".") && ConsistsOf(Inner(text), kDigitsAndStop) &&
         (IsCapital(text[0]) || ConsistsOf(text.substr(0, 1), kDigitsAndStop));
}

bool IsListNum(std::string_view text) {
  text = Trimmed(text);
  if (text.empty() || text.size() > 3 || !(IsCapital(text[0]) || IsAsciiDigit(text[0]))) return false;
  return (text.back() == '.' || text.size() > 2) && ConsistsOf(Inner(text), kDigitsAndStop);
}

bool IsWithParentheses(std::string_view text) {
  text = Trimmed(text);
  if (text.size() < 2 || !IsClosing(text.back())) return false;
  if (text[0] == '(' || text[0] == '[') {
    const std::string_view label = Inner(text);
    return !label.empty() && label.size() <= 3 &&
           (std::ranges::all_of(label, IsLetter) || ConsistsOf(label, kDigits));
  }
  return IsLetter(text[0]) ? text.size() == 2
                           : text.size() == 3 && IsAsciiDigit(text[0]) && IsAsciiDigit(text[1]);
}

bool IsListItem(std::string_view text) {
  // Symbol fonts also give other characters for their bullets.
  constexpr char kSymbolBullet = '\xF3';
  text = TrimStart(Trimmed(text), zqCharSpace);
  const bool mayBeAmount = text.size() > 1 && text[0] == '(' && IsAsciiDigit(text[1]);
  if (IsWithParentheses(text) && !mayBeAmount) return true;
  return IsListNum(text) || (text.size() == 1 && (FindListSign(text[0]) != nullptr ||
                                                  text[0] == zqNoNarrowForm || text[0] == kSymbolBullet));
}

bool IsAllNumbers(std::string_view text) { return !text.empty() && ConsistsOf(text, "0123456789 "); }

bool IsNumberOnly(std::string_view text) {
  return !text.empty() && ConsistsOf(text.substr(0, text.size() - 1), "0123456789,");
}

bool IsMoneyNumberOnly(std::string_view text) {
  text = Trimmed(text);
  if (text.size() < 2 || !ConsistsOf(text.substr(1), "0123456789,. ")) return false;
  // Blanks pass only as the padding between a sign and its number.
  const auto blanks = std::ranges::count(text.substr(1), ' ');
  return blanks == 0 || 2 * blanks + 3 >= std::ssize(text);
}

bool IsValue(std::string_view text) {
  // In Windows-1252: the dashes, the daggers, and the signs of money and measure.
  constexpr std::string_view kNone = "-\x96\x97\xAD*#\x86\x87";
  constexpr std::string_view kSigns =
      "0123456789.,:'/()+-\x96\x97\xAD\xB1<>=%\x89\xB0$\x80\xA3\xA5*\x86\x87 \xA0";
  text = TrimStart(Trimmed(text), zqCharSpace);
  if (text.empty() || text.back() == '.') return false;  // 16. is a label
  return (text.size() == 1 && ConsistsOf(text, kNone)) ||
         (std::ranges::any_of(text, IsAsciiDigit) && ConsistsOf(text, kSigns));
}

bool IsDecorativeLine(std::string_view text) {
  constexpr size_t kLeastCharacters = 20;
  return text.size() >= kLeastCharacters && ConsistsOf(text, " -*.");
}

bool IsDashOnly(std::string_view text) { return !text.empty() && ConsistsOf(text, "-_ "); }
bool IsDollarItem(std::string_view text) { return Trimmed(text) == "$"; }
bool IsPercentageItem(std::string_view text) { return Trimmed(text) == "%"; }

bool IsAllDotSpaceUnicode(const zqCSO& line) {
  constexpr wchar_t kIdeographicSpace = 0x3000;
  return std::ranges::all_of(View(WideTextOf(line)),
                             [](wchar_t c) { return c == kIdeographicSpace || IsWideStop(c); });
}

bool BeMultiListItems(zqCSO& line) {
  constexpr int32_t kSameEdge = 2, kLongestItem = 800;  // units
  zqCSO* next = line.Next();
  const zqRect own = PlaceOf(line);
  if (!next || !next->IsOfType(zqTypeTextLine) || PlaceOf(*next).top > own.bottom || IsValue(TextOf(*next)))
    return false;
  const std::string label(GetTheFirstWord(TextOf(line)));
  if (label.empty()) return false;

  for (; next; next = next->NextSiblingOfType(zqTypeTextLine)) {
    const zqRect other = PlaceOf(*next);
    if (Apart(other.left, own.left) >= kSameEdge) continue;
    const std::string text = TextOf(*next);
    const std::string_view word = GetTheFirstWord(text);
    if (IsListItem(text) && !word.empty() && !SortsBefore(word, label))
      return own.bottom <= other.top && other.top <= own.bottom + kLongestItem;
  }
  return false;
}

}  // namespace wst
