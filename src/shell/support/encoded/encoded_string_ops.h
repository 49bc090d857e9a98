#pragma once
#include "shell/support/encoded/encoded_string.h"
#include "shell/support/pointer_array.h"
#include "shell/support/texts.h"

// What is done with the contents of encoded strings. Positions count characters from 0: the units of a
// Unicode string, the bytes of any other. A position that does not exist changes nothing and finds nothing.
// A pattern, replacement or list of separators is itself converted to the encoding of the string.

// Building.
EStr EStrNewFromIntImpl(std::int32_t);
EStr EStrSetBytesFromInt(EStr, std::int32_t);
EStr EStrNewFromIDImpl(StrIDS);
EStr EStrSetBytesFromID(EStr, StrIDS);
/// At most 4,096 bytes.
void EStrPrintf(EStr, const char* format, ...) __attribute__((format(printf, 2, 3)));
/// Joins strings, up to a null one, in the encoding of the first that is not empty; null when all are.
EStr EStrNewFromEStr(EStr first, ...);

// Adding and removing.
/// The bytes are of the string's own form.
void EStrCat(EStr, const char* bytes);
/// Strings up to a null one; none at all when the first is empty.
void EStrCatEStr(EStr, EStr first, ...);
void EStrPrepend(EStr, const char* bytes);
void EStrCatChar(EStr, std::uint16_t character);
/// Beyond the end it appends.
void EStrInsertChar(EStr, std::uint16_t character, std::int32_t position);
void EStrReplaceChar(EStr, std::uint16_t character, std::int32_t position);
void EStrRemoveCharAt(EStr, std::int32_t position);

// Comparison: below 0, 0 or above 0.
std::int16_t EStrCmp(EStr, EStr);
std::int16_t EStrICmp(EStr, EStr);
/// Strings of different encodings are never equal; Unicode comes last.
std::int16_t EStrCmpStrict(EStr, EStr);
/// By the encodings that suit the two, and within one by the platform's order.
std::int16_t EStrLexicalCmp(EStr, EStr, ESEncoding preferred);
/// This platform has no such order: always 0.
std::int16_t ComparePtfmString(const char*, const char*, HostEncoding);

// Search; -1 when there is none.
std::int32_t EStrIndexOfStartAt(EStr, std::uint16_t character, std::int32_t start, bool forward);
std::int32_t EStrIndexOf(EStr, std::uint16_t character, bool forward);
std::int32_t EStrFindStr(EStr, EStr pattern, std::int32_t start);
/// A new string from the last occurrence on, or null. Only for 8-bit strings of one encoding.
EStr EStrrStr(EStr, EStr pattern);
/// Takes what stands between two delimiters of one character each; without an end, all the rest. Answers the
/// position behind it. A null begin stands for the character at start.
std::int32_t EStrSnarf(EStr, EStr begin, EStr end, std::int32_t start, EStr out);
/// A count of -1 takes the rest.
void EStrSubstr(EStr to, EStr from, std::int32_t start, std::int32_t count);

// Editing.
/// An empty pattern occurs nowhere.
void EStrReplace(EStr, EStr pattern, EStr replacement);
void EStrReplaceByIndex(EStr, EStr replacement, std::int32_t from, std::int32_t to);
/// The digits 0 to 9 become those of the script that has this zero.
void EStrReplaceDigits(EStr, std::uint32_t zero);
void EStrTrunc(EStr, std::int32_t kept);
void EStrCharTrunc(EStr, std::int32_t kept);
void EStrTruncFront(EStr, std::int32_t removed);
/// White space at the ends, and all of it.
void EStrStrip(EStr);
void EStrStripAll(EStr);
void EStrStripChar(EStr, std::uint16_t character);
/// Makes it 7-bit text that can stand in HTML.
void EStrIffyCharsToCharEntities(EStr);

// Splitting. The array and the strings in it are the caller's.
/// A separator is any character of seps, and is taken to be as long as seps.
ArrayRec* EStrSplit(EStr, EStr seps);
/// Exactly so many pieces, the last with all the rest; 0: as many as there are.
ArrayRec* EStrSplitNum(EStr, EStr seps, std::int32_t count);
/// Each piece keeps the character that ends it.
ArrayRec* EStrSplitKeep(EStr, EStr seps);

/// Never 0.
std::uint32_t EStrHash(EStr);
