#pragma once
#include <cstdint>
#include <string>
#include <string_view>

class zqCSO;

// What the text of a single line says: that it is no content of a table (a list's label, a row of dashes), or
// that it belongs to its neighbour (a currency sign). Texts are the 8-bit ones.
namespace wst {

std::string TextOf(const zqCSO& object);

// Without the characters of these classes (zqCharClass) at one end.
std::string_view TrimStart(std::string_view text, uint8_t classes);
std::string_view TrimEnd(std::string_view text, uint8_t classes);
std::string LowerCase(std::string_view text);
inline bool Contains(std::string_view text, std::string_view part) { return text.find(part) != text.npos; }
inline bool HasDotLeader(std::string_view text) { return Contains(text, "......"); }

/// Empty for a text of nothing but punctuation.
std::string_view GetTheFirstWord(std::string_view text);
std::string_view LastToken(std::string_view text, std::string_view separators);

bool IsSecNum(std::string_view text);           ///< 1.2 or A.1
bool IsListNum(std::string_view text);          ///< 1., A., 12. or 123
bool IsWithParentheses(std::string_view text);  ///< (a), [12] or b)
bool IsListItem(std::string_view text);         ///< a list number or a bullet, and nothing else
bool IsAllNumbers(std::string_view text);       ///< digits and blanks
bool IsNumberOnly(std::string_view text);       ///< digits and commas; the last character may be any
bool IsMoneyNumberOnly(std::string_view text);  ///< an amount; the first character may be any
/// What a cell holds in place of words: a number with its signs, such as -4.5, 15 % or 2019/20, or the mark
/// for none.
bool IsValue(std::string_view text);
bool IsDecorativeLine(std::string_view text);  ///< a typed rule
bool IsDashOnly(std::string_view text);
bool IsDollarItem(std::string_view text);
bool IsPercentageItem(std::string_view text);
/// A leader of far-east text, or no text at all.
bool IsAllDotSpaceUnicode(const zqCSO& line);

/// Whether a label has text beside it, and the next label of its list below it. A number beside it tells that
/// both are cells of a table.
bool BeMultiListItems(zqCSO& line);

}  // namespace wst
