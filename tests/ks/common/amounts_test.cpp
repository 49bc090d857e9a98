/*
 * Checks how amounts are told from other text with digits: a quantity is a number and its unit
 * with nothing else around, a price needs words before it and a currency.
 */
#include "ks/common/amounts.h"

#include <gtest/gtest.h>

TEST(Amounts, AreANumberAndItsUnit) {
  for (const wchar_t* text : {L"38 %", L"2.1 km", L"\u00A312,500", L"2.148 kWh", L"912 m\u00B3", L"1 284 EUR",
                              L"\u20AC 184,20", L"5 mg/dl"})
    EXPECT_TRUE(IsQuantity(text)) << testing::PrintToString(text);
  for (const wchar_t* text :
       {L"6 weeks", L"3 May", L"5 mai", L"1. Mai", L"3.1 Ice", L"1.1 a)", L"1.1 a", L"2.1 DNS",
        L"1 \u8D39\u7528", L"2a", L"2026", L"7 Nets and 3 kg", L"Part 2", L""})
    EXPECT_FALSE(IsQuantity(text)) << testing::PrintToString(text);
}

TEST(Amounts, APriceHasItsCurrency) {
  for (const wchar_t* text :
       {L"Total due 1 284 EUR", L"Paid on 2 March 2027 1 213,00 \u20AC", L"Sum \u00A35"})
    EXPECT_TRUE(IsNameWithPrice(text)) << testing::PrintToString(text);
  for (const wchar_t* text : {L"Exercise 2.11", L"Men, 10 km", L"Summer 2026", L"5 \u20AC"})
    EXPECT_FALSE(IsNameWithPrice(text)) << testing::PrintToString(text);
}
