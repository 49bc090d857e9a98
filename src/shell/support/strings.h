#pragma once
#include <cstdarg>
#include <cstdint>

// Strings as the host hands them over. A marked string begins with the bytes FE FF and goes on in UTF-16,
// high byte first, up to a zero unit; its length counts bytes, the mark included. Every other byte string is
// an 8-bit string. The functions look for the mark themselves. Arrays of units are UTF-16 in machine order
// and end with a zero unit.

bool miIsMarked(const char* text);

// Length, copy, concatenation. Sizes are those of the buffer in bytes; a size of 0 writes nothing.
std::uint32_t miStrlen(const char* text);
std::uint32_t miUCSStrlen(const char* marked);
char* miStrcpy(char* to, const char* from);
/// Always ends the buffer's last byte (or unit) with zero, also after a short text.
char* miStrncpy(char* to, const char* from, std::uint32_t size);
char* miStrncpy_Standard(char* to, const char* from, std::uint32_t size);
char* miWideStrncpy(char* to, const char* from, std::uint32_t size);
char* miStrcat(char* to, const char* from);
/// False when the text had to be cut.
bool miStrncat(char* to, const char* from, std::uint32_t size);
bool miStrEq(const char* a, const char* b);
bool miStrEmpty(const char* text);

// Comparison: below 0, 0 or above 0.
std::int32_t miStrcmp(const char* a, const char* b);
std::int32_t miStricmp(const char* a, const char* b);
/// Of 8-bit strings it ignores the case of A to Z, unlike miStrcmp.
std::int32_t miStrncmp(const char* a, const char* b, std::uint32_t size);
std::int32_t miUCSStrncmp(const char* a, const char* b, std::uint32_t size);
std::int32_t miUCSStrnicmp(const char* a, const char* b, std::uint32_t size);

// Search; null when absent. Characters beyond FFFF are found as surrogate pairs.
const std::uint16_t* miUCSStrchr(const std::uint16_t* units, std::uint32_t character);
std::uint16_t* miUCSStrchr(std::uint16_t* units, std::uint32_t character);
const std::uint16_t* miUCSStrrchr(const std::uint16_t* units, std::uint32_t character);
std::uint16_t* miUCSStrrchr(std::uint16_t* units, std::uint32_t character);
const char* miUCSStrchr(const char* marked, std::int32_t unit);
const char* miStrchr(const char* text, std::int32_t character);
char* miStrchr(char* text, std::int32_t character);
const char* miStrrchr(const char* text, std::int32_t character);
char* miStrrchr(char* text, std::int32_t character);  ///< 8-bit strings only.
const char* miStrstr(const char* text, const char* pattern);
char* miStrstr(char* text, const char* pattern);
const char* miUCSStrstr(const char* marked, const char* pattern);
/// Occurrences that do not overlap, compared with miStrncmp.
std::int32_t miCountStr(const char* text, const char* pattern);

// Case, numbers, formatting.
char* miStrlwr(char* text);
char* miStrupr(char* text);
std::int32_t miAtoi(const char* text);
std::int32_t miAtol(const char* text);
char* miItoa(std::int32_t number, char* buffer);
std::int32_t miVsnprintf(char* buffer, std::uint32_t size, const char* format, std::va_list args);
std::int32_t miSnprintf(char* buffer, std::uint32_t size, const char* format, ...)
    __attribute__((format(printf, 3, 4)));
char* miTranslate(char* text, char from, char to);
/// The local time now; the text of ctime without a format. The next call overwrites the answer.
char* miStrftime(const char* format);

// Classes of characters.
bool miIsspace(std::int32_t character);
bool miUCSIsSpace(std::uint32_t character);
bool miUCSIsComma(std::uint32_t character);
/// partner, which may be null, receives the mark that closes or opens the other side.
bool miUCSIsQuote(std::uint32_t character, std::uint32_t* partner);
bool miUCSIsDigit(std::uint32_t character, bool asciiOnly);
std::uint32_t miGetUserNativeZeroDigit();
bool miIsCurrentKeyBoardRightToLeft();

// Editing in place. The strip functions answer whether anything is left.
bool miStrip(char* text);
bool miStripAll(char* text);
bool miUCSStrip(std::uint16_t* units);
bool miUCSStripAll(std::uint16_t* units);
/// Takes "/../" with the folder before it and "/./" out of a path.
void miSubstituteDots(char* path);
void miReplaceStr(char* to, const char* from, const char* pattern, const char* with);
void miReplaceStrEx(char* to, const char* from, const char* pattern, std::uint32_t patternSize,
                    const char* with, std::uint32_t withSize);

/// Copies what stands between begin and end (either may be empty), at most max bytes and a zero byte. Answers
/// where it stopped; null without begin in the text.
const char* miSnarf(const char* from, const char* begin, const char* end, char* to, std::uint32_t max);
/// One field of a comma-separated line, with quotation marks and backslashes; position moves past its comma.
/// The caller releases the field.
char* miSnarfEntry(const char* line, std::uint32_t* position, bool keepEscapes);

// Rounding; halves go toward zero.
std::int32_t miFloor(double);
std::int32_t miCeil(double);
std::int32_t miRoundToInt(double);
