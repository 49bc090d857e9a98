/*
 * Tries texts that do and don't begin with a weekday, in several languages and spellings.
 */
#include "foundation/weekdays.h"

#include <gtest/gtest.h>

TEST(Weekdays, AreKnownInManyLanguagesAndWhateverFollows) {
  for (const wchar_t* days :
       {L"Monday", L"MONDAYS", L" Mo. + Di.", L"mo\u2013fr", L"Montag bis Freitag", L"lundi,",
        L"segunda-feira", L"\u00DAter\u00FD", L"\u65E5\u66DC\u65E5\u30FB\u795D\u65E5"})
    EXPECT_FALSE(WeekdayAtStart(days).empty()) << std::wstring(days).size() << " letters";
  // "Montage" begins with "Montag" and "Sunshine" with "Sun", but the letters that follow rule
  // them out.
  for (const wchar_t* other : {L"", L" ", L"12", L"Day", L"Montage", L"Sunshine", L"On Monday"})
    EXPECT_TRUE(WeekdayAtStart(other).empty()) << std::wstring(other).size() << " letters";
}
