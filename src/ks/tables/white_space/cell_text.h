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

/// What a piece of text is to its row.
enum class zqTextKind : uint8_t {
  kNothing,  ///< a sign that fills a cell, such as a dash
  kLabel,  ///< marks or numbers what stands behind it: a bullet, "2.", "(a)", or a number with the sign of a
           ///< paragraph
  kValue,  ///< a number with its signs, such as -4.5, 15 % or 2019/20, or a time, such as 5.30pm
  kWords
};
/// Numbers and signs of writing are labels only first in a row, before its words; further on they fill cells.
/// A bullet stands for no word anywhere.
zqTextKind KindOf(std::string_view text, bool first);

bool IsWithParentheses(std::string_view text);  ///< (a), [12] or b); for other callers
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
