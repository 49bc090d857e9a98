#pragma once
#include <string_view>

// How much something is. Bills and charts set it large, so that it is seen first, but it heads nothing.

bool IsCurrencySign(wchar_t c);
/// "38 %", "2.1 km" or "$12,500": a number with its unit, and nothing else. "6 weeks" may be the title
/// of what is done in that time, and "3 May" that of a day.
bool IsQuantity(std::wstring_view text);
/// "Total due 1 284 EUR": a name, and behind it a sum with its currency.
bool IsNameWithPrice(std::wstring_view text);
