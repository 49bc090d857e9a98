#pragma once
#include <cstdint>
#include <string_view>

// When something is. A date may be set as large as a title, but names nothing. Months are known by their
// place alone, in any language.

/// "4 September 2026", "June 2, 2003" or "2026-09-04": a day, and nothing else.
bool IsDay(std::wstring_view text);
/// The first day that a text names amid other words, as "Revised 2026-09-04, page 1" does; else empty.
std::wstring_view DayIn(std::wstring_view text);
/// The number of the month in "(Rev. 10/13)" or "10/2013", the first that a text tells so; else 0. "1/12" may
/// as well be the first of twelve pages.
int32_t MonthIn(std::wstring_view text);
/// "June 2020" or "Summer 2020".
bool IsMonth(std::wstring_view text);
