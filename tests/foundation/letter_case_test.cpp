/*
 * Checks that CaseOf tells capitals from small letters in many alphabets, and that IsLetter turns
 * down digits, signs and blanks.
 */
#include "foundation/letter_case.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>

namespace {

TEST(LetterCase, IsKnownOfAllAlphabets) {
  const struct {
    const char* alphabet;
    std::wstring capitals;
    std::wstring small;
  } cases[] = {
      {"Latin", L"AZÀÖØÞ", L"azßöøþÿ"},
      {"Polish, Turkish, Hungarian", L"ĄŁŻŹİŞŐŰ", L"ąłżźışőű"},
      {"Romanian, Vietnamese", L"ȘȚƠƯẠẾỸ", L"șțơưạếỹ"},
      {"Greek", L"ΆΈΏΑΩ", L"άέώαως"},
      {"Russian, Ukrainian, Kazakh", L"ЁЄЇАЯҐҚӘ", L"ёєїаяґқә"},
      {"Armenian", L"ԱՖ", L"աֆ"},
      {"Full width", L"ＡＺ", L"ａｚ"},
      {"Azerbaijani, Hausa, Ewe", L"ƏƁƊƘƐƆƉ", L"əɓɗƙɛɔɖ"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.alphabet);
    EXPECT_TRUE(
        std::ranges::all_of(c.capitals, [](wchar_t l) { return CaseOf(l) == zqLetterCase::kCapital; }));
    EXPECT_TRUE(std::ranges::all_of(c.small, [](wchar_t l) { return CaseOf(l) == zqLetterCase::kSmall; }));
  }
  // Letters of scripts without case still count as letters, and so do the Arabic and Indian vowel
  // marks at the end.
  for (const wchar_t c : std::wstring(L"אשابجकกაあアー漢한\u064B\u093E"))
    EXPECT_EQ(CaseOf(c), zqLetterCase::kWithoutCase) << static_cast<int>(c);
  // A combining accent or a variation selector is no letter, unlike those vowel marks, and neither
  // are the ordinal signs.
  for (const wchar_t c : std::wstring(L"0 .-×÷€„…•→−。、（\u0301\uFE0F\uFFFD\x1Aºª"))
    EXPECT_FALSE(IsLetter(c)) << static_cast<int>(c);
}

}  // namespace
