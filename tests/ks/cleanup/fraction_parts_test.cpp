/*
 * Checks which parts of a fraction NeedsBrackets wants in brackets, above the bar (false) and
 * below it (true). "2a" needs them only below, since in x/2a the a could be read as a factor of
 * the whole.
 */
#include "ks/cleanup/finish/fraction_parts.h"

#include <gtest/gtest.h>

TEST(FractionParts, AreBracketedWhereTheBarHoldsThemTogether) {
  const struct {
    const wchar_t* part;
    bool above, below;
  } cases[] = {
      {L"x", false, false},          {L"dy", false, false},        {L"\u2212b", false, false},
      {L"f(x)", false, false},       {L"f(x+1)", false, true},     {L"(x+1)", false, false},
      {L"x\u22121", true, true},     {L"x-1", true, true},         {L"follow-ups", false, false},
      {L"x(x\u22121)", false, true}, {L"(x+1)(x+2)", false, true}, {L"2a", false, true},
      {L"30days", false, false},     {L"a/b", true, true},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(NeedsBrackets(c.part, false), c.above) << c.part;
    EXPECT_EQ(NeedsBrackets(c.part, true), c.below) << c.part;
  }
}
