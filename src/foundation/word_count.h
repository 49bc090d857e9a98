#pragma once
#include <string_view>

/// The words between blanks. Where a script sets none between words, so many letters as a word has on average
/// count as one.
int CountWords(std::wstring_view text);
