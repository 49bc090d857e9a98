#pragma once
#include "foundation/tmpstr.h"

// What a ruby and its base text may consist of. The classes are generous: each lets blanks pass, and most
// some signs or digits.

bool IsKanji(wchar_t c);
/// With at most one digit.
bool IsAllKanji(const zqTmpStr<wchar_t>& text);
bool IsAllHiragana(const zqTmpStr<wchar_t>& text);
/// With at least one kanji.
bool IsAllHiraganaAndKanji(const zqTmpStr<wchar_t>& text);
/// With at most one other character, such as the mark of a long vowel.
bool IsAllKatagana(const zqTmpStr<wchar_t>& text);
bool IsAllAlphabetLatin(const zqTmpStr<wchar_t>& text);

bool IsOpeningBracket(wchar_t c);
bool IsClosingBracket(wchar_t c);
