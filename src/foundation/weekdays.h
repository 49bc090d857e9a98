#pragma once
#include <string_view>

/// The name of the weekday that a text begins with, in small letters, in full or as in "Mon"; else empty.
/// Knows the words of many languages.
std::wstring_view WeekdayAtStart(std::wstring_view text);
