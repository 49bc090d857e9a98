/*
 * Checks two guesses made from text alone: whether the name of a font means bold, and whether a
 * text has a real word in it.
 */
#include "ks/common/texts.h"

#include <gtest/gtest.h>

TEST(Texts, FontsTellByTheirNamesThatTheyAreBold) {
  for (const char* name :
       {"Arial,Bold", "NimbusRomNo9L-Medi", "CMBX12", "AdvOTb83ee1dd.B", "AdvOT8244d044.BI+03"})
    EXPECT_TRUE(IsBoldName(name)) << name;
  for (const char* name :
       {"Arial", "Gotham-Medium", "AdvOTb92eb7df.I", "AdvOT863180fb+fb", "B", "GBSFBX+SFRM1000"})
    EXPECT_FALSE(IsBoldName(name)) << name;
}

TEST(Texts, AWordHasThreeLettersOrTwoSyllablesOfTheFarEast) {
  for (const wchar_t* text : {L"7 Nets", L"\u76EE\u5F55", L"1. \uC11C\uB860", L"\u307E\u3068\u3081"})
    EXPECT_TRUE(HasLongWord(text)) << text;
  // Two letters are too few, and in the date each ideograph stands alone between digits.
  for (const wchar_t* text : {L"4 kg", L"x = 1", L"2020\u5E7411\u670815\u65E5"})
    EXPECT_FALSE(HasLongWord(text)) << text;
}
