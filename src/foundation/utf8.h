#pragma once
#include <cstdint>

// UTF-8 as the engine keeps it: one to three bytes a character. A character beyond U+FFFF travels as its two
// surrogates of three bytes each; four-byte sequences count as invalid.

/// Converts terminated text and answers how many characters were written, the terminator not counted; 0 when
/// a sequence is invalid. Writes at most room elements, the terminator only when there is room left. Without
/// out it counts. A null text is an empty one.
std::uint32_t UTF8ToUnicode(wchar_t* out, std::uint32_t room, const char* text);

/// The way back; never writes a character in part.
std::uint32_t UnicodeToUTF8(char* out, std::uint32_t room, const wchar_t* text);
