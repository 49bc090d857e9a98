#pragma once
#include <string_view>

#include "foundation/tmpstr.h"

// The narrow text that the engine keeps beside the Unicode text: Windows-1252, in which bytes without a
// printing character stand for shapes. 0x95 is a filled round bullet, 0x81 a hollow circle, 0x7F a filled
// square or bar, 0x8F a hollow square, 0x8D a triangle, 0x90 a hollow diamond, 0x9D an arrow, a pointing
// hand or a check mark.

/// What stands for a character that has no narrow form.
inline constexpr char zqNoNarrowForm = 0x1A;

/// What leads from an entry to its page: full stops, signs of three, or middle dots, with blanks between
/// them.
inline constexpr std::string_view zqLeaderSigns = " .\x85\xB7";

/// Writes the one to four bytes of a character and a zero behind them; count leaves out the zero. False when
/// the character has no form.
bool UnicodeCharToWinAnsiStr(wchar_t c, char* out, unsigned int& count);
/// Always converts the whole text; false when a character had no form.
bool UnicodeToWinAnsi(const zqTmpStr<wchar_t>& text, zqTmpStr<char>& out);
