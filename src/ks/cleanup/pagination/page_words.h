#pragma once
#include <string>
#include <string_view>

std::wstring zqInSmallLetters(std::wstring_view text);
/// The letters and digits of a text, to be found in others.
std::wstring zqSignsOf(std::wstring_view text);

/// Whether a text calls a number that of a page or sheet: "Harbour Act, page 3", "Seite 2 von 4", "第3頁".
/// Such a number is never that of a chapter or a day. Knows the words of many languages.
bool zqNamesPage(std::wstring_view text);
/// "2 of 3" at the end, in any language.
bool zqEndsWithOneOf(std::wstring_view text);
/// Whether it says nothing else: "Page 7", "- Page IV -".
bool zqIsNamedNumber(std::wstring_view text);
/// Whether it tells where the chart or table above it comes from: "Source: Harbour office".
bool zqNamesSource(std::wstring_view text);
