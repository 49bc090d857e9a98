#pragma once
#include <string>
#include <string_view>

/// A text from the right that was drawn from the left, in the order in which it is read: its letters turned
/// round, but not the numbers and foreign words between them. Arabic letters lose the shape that they take in
/// a word, so that it can be compared. The length stays.
std::wstring ReadFromRight(std::wstring_view drawn);
/// The letter itself, of an Arabic one in the shape that it takes in a word; others as they are.
wchar_t WithoutShape(wchar_t c);
/// The digits of the Arabic and Persian scripts. Numbers are written from the left in these, too.
bool IsArabicDigit(wchar_t c);
/// A digit of these or a Latin one.
inline bool IsNumeral(wchar_t c) { return (c >= L'0' && c <= L'9') || IsArabicDigit(c); }
