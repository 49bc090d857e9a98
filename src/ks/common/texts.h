#pragma once
#include <cstdint>
#include <string_view>

#include "foundation/tmpstr.h"
#include "model/text_line.h"

// The text of an object, and the small tests of characters that the readers of labels, numbers and leaders
// share. What makes a label or a leader differs from reader to reader, and stays with each.

/// Windows-1252.
zqTmpStr<char> NarrowTextOf(const zqCSO& object);
zqTmpStr<wchar_t> WideTextOf(const zqCSO& object);
// Of a line as long as it says that.
inline const zqTmpStr<char>& NarrowTextOf(const zqTextLine& line) { return line.Record()->text; }
inline const zqTmpStr<wchar_t>& WideTextOf(const zqTextLine& line) { return line.Record()->unicode; }
zqTmpStr<char> ToUTF8(const zqTmpStr<wchar_t>& text);
zqTmpStr<wchar_t> FromUTF8(const zqTmpStr<char>& text);

template <class T>
std::basic_string_view<T> View(const zqTmpStr<T>& text) {
  return {static_cast<const T*>(text), static_cast<size_t>(text.length())};
}

/// Whether a font's name says that it is bold. Besides the word itself, those of papers have short forms of
/// their own, such as CMBX12 and NimbusRomNo9L-Medi.
bool IsBoldName(std::string_view fontName);
/// The same of a text; false where there is none, or none of its font is known.
bool IsBoldRun(const zqTextRun* run);
/// Whether its letters are of one width, as those of commands. All Chinese ones are.
bool IsTypedRun(zqTextRun& run);

/// A row of dots, as leads from an entry of the contents to its page. Many programs make one sign of three.
inline bool HasFiveDots(std::string_view text) {
  return text.find(".....") != text.npos || text.find(". . . . .") != text.npos ||
         text.find("\x85\x85") != text.npos;
}
inline bool HasFiveDots(const zqTmpStr<char>& text) { return HasFiveDots(View(text)); }
/// Whether there is an equation in a text. It heads no section, and raised numbers in it may be exponents.
bool HasEquation(const zqTmpStr<wchar_t>& text);
/// Whether a text is nothing else: it has no words but those of names, such as "P(Form=good)".
bool IsEquation(const zqTmpStr<wchar_t>& text);

/// Digits and signs without a letter, such as "37 %".
bool IsValue(const zqCSO& text);

/// Times, values and the parts of a formula have no word.
bool HasLongWord(std::wstring_view text);
/// Also a short answer, such as "no", or a code, such as "M100", but no letter alone or with an index.
bool SaysWord(const zqTextLine& line);

/// "Time: 7.30 pm". Such lines stand below each other; they are no running text, and head nothing.
bool IsNameWithValue(std::wstring_view text);

/// Without white space at its ends.
template <class T>
zqTmpStr<T> Trimmed(zqTmpStr<T> text) {
  text.StripLeadingSpaces();
  text.StripTrailingSpaces();
  return text;
}

/// What a glyph reads as when its font does not tell.
inline constexpr wchar_t kUnknownCharacter = 0xFFFD;

inline bool IsOneOf(char c, std::string_view set) { return set.find(c) != set.npos; }
inline bool IsOneOf(wchar_t c, std::wstring_view set) { return set.find(c) != set.npos; }
/// True for an empty text.
inline bool ConsistsOf(std::string_view text, std::string_view set) {
  return text.find_first_not_of(set) == text.npos;
}
/// classes is a mask of zqCharClass.
inline bool IsOfCharClass(char c, uint8_t classes) { return (zqTmpStr<char>::GetCharType(c) & classes) != 0; }
/// Unlike zqCharDigit, no superscript and no fraction.
inline bool IsAsciiDigit(char c) { return c >= '0' && c <= '9'; }
inline bool IsPlainDigit(wchar_t c) { return c >= L'0' && c <= L'9'; }

/// Of a full-width character.
inline wchar_t PlainForm(wchar_t c) { return c >= L'\uFF01' && c <= L'\uFF5E' ? c - 0xFEE0 : c; }

// The plain character, or one of its full-width and typographic forms.
inline bool IsWideDigit(wchar_t c) { return IsPlainDigit(c) || (c >= L'\uFF10' && c <= L'\uFF19'); }
inline constexpr std::wstring_view kBlanksOfText = L" \t\u00A0\u3000";  ///< that part words
inline bool IsWideBlank(wchar_t c) { return IsOneOf(c, L" \u00A0\u3000"); }
inline bool IsWideStop(wchar_t c) { return IsOneOf(c, L".\uFF0E"); }
inline bool IsWideDash(wchar_t c) { return IsOneOf(c, L"-\u2010\u2011\u2012\u2013\u2014\u2015\uFF0D"); }
