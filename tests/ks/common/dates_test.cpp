/*
 * Checks three questions about dates: whether a text is nothing but a day, which part of a longer
 * text is one, and which month a short number and year name. Where nothing is found, the answers
 * are false, an empty text and 0.
 */
#include "ks/common/dates.h"

#include <gtest/gtest.h>

#include <string>

TEST(Dates, ADayIsOneInAnyLanguage) {
  const struct {
    std::wstring_view text;
    bool isDay;
  } cases[] = {{L"4 September 2026", true},
               {L"June 2nd, 2003", true},
               {L"le 1er mai 2015", true},
               {L"17-Aug-2008 ", true},
               {L"2023\u5E74 10\u6708 16\u65E5", true},
               {L"12/03/2004", true},
               {L"June 2003", false},
               {L"Plan for 2 May 2003", false},
               {L"Budget 2003-2004", false},
               {L"4 May 2003 at 10:30", false},
               {L"Article 12", false},
               {L"Account 12/2014", false}};
  for (const auto& [text, isDay] : cases) EXPECT_EQ(IsDay(text), isDay) << testing::PrintToString(text);
}

TEST(Dates, ADayIsFoundAmidOtherWords) {
  // The day comes back without what surrounds it: a no-break space parts it from "V4.0", and a tab
  // from the 7.
  const std::pair<std::wstring, std::wstring_view> cases[] = {
      {L"Revised 2024-03-04 page 1", L"2024-03-04"},
      {L"  V4.0\u00A014 July 2011\t7", L"14 July 2011"},
      {L"Harbour news, summer 2003", L""},
      {L"", L""},
  };
  for (const auto& [text, day] : cases) EXPECT_EQ(DayIn(text), day) << testing::PrintToString(text);
}

TEST(Dates, AMonthIsKnownByItsNumberAndYear) {
  // "10/13" gives 10, but 24 can be no month, "03/12/24" is a whole day and "3/4" has no year.
  const std::pair<std::wstring, int32_t> cases[] = {
      {L"Harbour Accounts (Rev. 10/13)", 10},
      {L"Issue 3/2024", 3},
      {L"Season 2023/24", 0},
      {L"Open 24/07", 0},
      {L"Ordered 03/12/24", 0},
      {L"Sheet 3/4", 0},
  };
  for (const auto& [text, month] : cases) EXPECT_EQ(MonthIn(text), month) << testing::PrintToString(text);
}
