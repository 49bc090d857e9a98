#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// What stands before an item of a list: a sign, or a label that counts.

/// Those who read signs differ on purpose, so each question has its column.
struct zqListSign {
  enum Shape : uint8_t { kNoShape, kOtherShape, kDisc, kCircle, kSquare };

  wchar_t sign;
  /// Its byte in the narrow text (foundation/win_ansi.h), which gives other signs of this shape the same;
  /// 0 for signs that only the Unicode text tells.
  char narrow;
  int8_t times;     ///< how often it may stand before an item; 0: it begins none outside far-east text
  bool needsBlank;  ///< before the item, else it belongs to a word
  bool farEast;     ///< begins items of far-east text; rows of it lead to page numbers there
  bool common;      ///< a line that begins with it is no heading, a number behind it no page number
  Shape shape;      ///< as a list tells its numbering; kNoShape for signs of writing
};

/// The bullet proper, in the narrow text.
inline constexpr char zqNarrowBullet = '\x95';

/// Null for what is no sign of a list.
const zqListSign* FindListSign(char narrow);
const zqListSign* FindListSign(wchar_t sign);

/// A bullet, box, arrow or the like, which stands for no word in any text.
bool IsBulletShape(char narrow);
bool IsBulletShape(wchar_t c);
/// An arrow or a triangle, which stands in formulas and orders of menus as well.
bool IsPointer(char narrow);
/// Bullets and full stops of far-east text, as leaders and marks of emphasis are; false for no text.
bool IsAllDotBullets(std::wstring_view text);

// --- Labels that count

/// Of a Roman numeral in letters of one case; 0 when it is none.
int32_t RomanValue(std::string_view numeral);
/// What a label counts with, without the signs around it: "c" of "(c)", "IV" of "IV.". Empty when the label
/// does not count.
std::string_view CountOfLabel(std::string_view label);
/// The Latin letter that counts as much as one of another alphabet: "c" for the third. 0 for all others.
char CountingLetter(wchar_t letter);
/// A label that counts at the beginning of a text.
struct zqCountedLabel {
  std::string label;  ///< "1)" also for habits such as "1-", "1.-", "1 -" and "1º"
  size_t length = 0;  ///< in the text
};
/// Without one where it stands in brackets before a blank, and where no text follows. Others need none: "6.Tasks".
zqCountedLabel ReadCountedLabel(std::string_view text);
/// Of an arrow or a tick before the label of an item, with the blank behind it, as in "▶ (c) Lisbon" where an
/// exam tells the answer; 0 without one.
size_t LengthOfMarkBeforeLabel(std::string_view text);
/// The letter of another alphabet with which a text counts, as "в)" does, or a number in its digits.
struct zqForeignCount {
  size_t place = 0, end = 0;  ///< of the letter and behind the label, in the text
  std::string label;          ///< that of the Latin letter or the number that counts as much
};
zqForeignCount FindForeignCount(std::wstring_view text);
/// The first labels that follow the label of a text at once, as "(a)" and "i." in "2.1 (a) i. Name it.", and
/// the "(1)" behind the title of a section, as in "7. Costs.—(1) Each party pays."
std::vector<std::string> FirstLabelsInside(std::string_view text);
/// Whether two labels that count differ in nothing but their number or letter.
bool AreOfOneForm(std::string_view label, std::string_view other);
/// Whether a label comes right after another of the same form: "(c)" after "(b)", "IV." after "III.".
bool IsNextLabel(std::string_view label, std::string_view next);
/// Whether a label is the first of its kind, such as "(a)" or "1.".
bool IsFirstLabel(std::string_view label);
