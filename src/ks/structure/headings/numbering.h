#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "foundation/tmpstr.h"
#include "model/link_records.h"

// The small grammar of labels. Headings, list items and contents entries are largely known by their first
// word: "2.3", "(a)", a bullet. Words are views of the text that they were taken from; empty is none.

zqTmpStr<char> TextOf(std::string_view view);
/// The 8-bit text of a paragraph; UTF-8 for far-east text, of which the other says nothing.
zqTmpStr<char> ReadableText(const zqPGData& record);
/// The number that the text begins with, 0 when there is none.
int64_t NumberOf(std::string_view text);
std::string_view WithoutTrailingSpaces(std::string_view text);
/// Capitals and small letters are the same.
bool IsSameWord(std::string_view a, std::string_view b);

// --- Words. Punctuation at the end of the text belongs to none.

std::string_view GetFirstWord(const zqTmpStr<char>& text);
/// Counted from 1, and without colons at its end.
std::string_view GetNthWord(const zqTmpStr<char>& text, int32_t n);
/// A sign between them, as in "Part I : Boats", is none.
int32_t CountWords(const zqTmpStr<char>& text);
int32_t GetTrueLength(const zqTmpStr<char>& text);
std::string_view GetFirstPartListID(std::string_view id);  ///< also of "2-3"

// --- Texts

bool IsAllDigDotSpace(std::string_view text);
bool IsAllDotSpaceCJK(const zqTmpStr<wchar_t>& text);
/// No small letter near the beginning, nor one of a script without capitals; a text of digits passes.
bool IsInCapitals(const zqPGData& record);
bool IsQuestion(const zqPGData& record);
bool IsBullet(const zqTmpStr<char>& text);
bool BeginWithAppendix(const zqTmpStr<char>& text);
bool IsFormatSubSec(const zqTmpStr<char>& text);  ///< begins like "3 - 2"
std::string WithoutDigits(std::string_view text);
/// All its words do, as in "(Amended in 2006)." and "3.4 (Deleted)".
bool StandsInBrackets(std::wstring_view text);

// --- Labels

bool IsLettersOnly(std::string_view word);
bool IsNumberOnly(std::string_view word);
bool IsSpecialBullet(std::string_view word);    ///< of characters that have no 8-bit form
bool CheckSecNum(std::string_view word);        ///< 1, 3.4.1, A, B.2
bool IsSubSecNum(std::string_view word);        ///< 1.2, A.3, 1.2a
bool CheckFigNum(std::string_view word);        ///< 3, 4.2, 2-1, 3(b), A1
bool IsAlphabeticalID(std::string_view word);   ///< a.
bool IsParenthesizedID(std::string_view word);  ///< (a), (12), b)
bool IsRomanIdNumber(std::string_view word);    ///< IV.
/// "IV." or "B.", as the sections of papers are numbered.
bool IsLetteredNumber(std::string_view word);
/// A Roman number that a dash joins to the next word, which is then cut off.
bool IsEmDashRomanIdNumber(std::string_view& word);

/// Numbers of one depth: 2.3 and 7.1.
bool SameFormatIds(std::string_view a, std::string_view b);  ///< for other callers
/// The second is one level deeper than the first, whatever their values: 2. and 2.1, 2.1 and 5.7.9.
bool IsKidIdFormat(std::string_view parent, std::string_view kid);
/// The second may follow the first in one sequence.
bool CompareNumberedIds(std::string_view a, std::string_view b);

// --- Far-east text

struct zqWideLabel {
  zqTmpStr<wchar_t> text;  ///< empty when there is none
  zqDocStructDataIdType kind = zqIdNone;
};
/// A plain or hyphenated number and a full stop, with text after them.
zqWideLabel GetFormatSubSecCJK(const zqTmpStr<wchar_t>& text);
/// The same, or a number in brackets, or a Roman one.
zqWideLabel GetLabelWordCJK(const zqTmpStr<wchar_t>& text);
/// Whether two labels in UTF-8 begin with the same kind of digit; greater then tells if the first is higher.
bool CompareJapaneseNumber(const zqTmpStr<char>& a, const zqTmpStr<char>& b, bool& greater);
