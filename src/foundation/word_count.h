#pragma once
#include <string_view>

/// In tenths, of a letter whose script sets no blanks between words; 0 for others.
int ShareOfWord(wchar_t c);

/// The words between blanks. Where a script sets none between words, so many letters as a word has on average
/// count as one.
int CountWords(std::wstring_view text);
