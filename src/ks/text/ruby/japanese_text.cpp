/*
 * Tells which class of characters a text is made of. The tests on a whole text go through
 * CountOthers, which counts the characters that fail a test on one character, and compare that
 * count with what they tolerate. An empty text leaves nothing to count, so it passes all of them
 * but IsAllHiraganaAndKanji.
 */
#include "ks/text/ruby/japanese_text.h"

#include <algorithm>
#include <string_view>

#include "ks/common/texts.h"

namespace {

constexpr wchar_t kRepeatMark = 0x3005;  // stands for the kanji before it

bool Within(wchar_t c, wchar_t first, wchar_t last) { return first <= c && c <= last; }

template <class Test>
int64_t CountOthers(const zqTmpStr<wchar_t>& text, Test test) {
  return text.length() - std::count_if(text + 0, text + text.length(), test);
}

bool IsNumber(wchar_t c) { return Within(c, L'0', L'9') || Within(c, 0xFF10, 0xFF19) || IsWideBlank(c); }
bool IsHiraganaOrNumber(wchar_t c) { return Within(c, 0x3041, 0x3094) || IsNumber(c); }

bool IsJapaneseSymbol(wchar_t c) {
  return Within(c, L'!', L'/') || Within(c, 0xFF01, 0xFF0F) || IsWideBlank(c) ||
         IsOneOf(c, L"\u3001\u3002\uFF11\u25A1\u25A2");
}

}  // namespace

bool IsKanji(wchar_t c) { return Within(c, 0x4E00, 0xFA2D) || IsJapaneseSymbol(c); }

bool IsAllKanji(const zqTmpStr<wchar_t>& text) {
  const auto isKanji = [](wchar_t c) { return IsKanji(c) || c == kRepeatMark; };
  // The first count allows one digit, the second nothing but digits: a kanji with 3 passes, while
  // with 31 it has two others and fails.
  return CountOthers(text, isKanji) < 2 &&
         CountOthers(text, [&](wchar_t c) { return isKanji(c) || IsNumber(c); }) == 0;
}

bool IsAllHiragana(const zqTmpStr<wchar_t>& text) { return CountOthers(text, IsHiraganaOrNumber) == 0; }

bool IsAllHiraganaAndKanji(const zqTmpStr<wchar_t>& text) {
  // Kanji alone passes here, hiragana alone does not.
  return !IsAllHiragana(text) &&
         CountOthers(text, [](wchar_t c) { return IsHiraganaOrNumber(c) || IsKanji(c); }) == 0;
}

bool IsAllKatagana(const zqTmpStr<wchar_t>& text) {
  const auto isKatakana = [](wchar_t c) {
    return Within(c, 0x30A1, 0x30FA) || Within(c, 0xFF66, 0xFF9D) || IsWideBlank(c);
  };
  // The long vowel mark 0x30FC lies outside the ranges, so a word with two of them fails; the
  // half-width 0xFF70 lies inside and is not counted.
  return CountOthers(text, isKatakana) <= 1;
}

bool IsAllAlphabetLatin(const zqTmpStr<wchar_t>& text) {
  const auto isLatin = [](wchar_t c) {
    return Within(c, L'A', L'z') || Within(c, 0xFF21, 0xFF5A) || IsWideBlank(c);
  };
  return CountOthers(text, isLatin) == 0;
}

bool IsOpeningBracket(wchar_t c) { return IsOneOf(c, L"(<[{\u3008\uFF08\uFF3B\uFF5B"); }
bool IsClosingBracket(wchar_t c) { return IsOneOf(c, L")>]}\u3009\uFF09\uFF3D\uFF5D"); }
