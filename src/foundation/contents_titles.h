#pragma once
#include <string_view>

/// Whether a line stands over a table of contents: "Contents", "Inhalt", "In this issue:". Knows the words of
/// many languages, however they are spaced.
bool IsTitleOfContents(std::wstring_view text);
