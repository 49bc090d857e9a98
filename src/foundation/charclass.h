#pragma once
#include <cstdint>

// What zqTmpStr knows of single characters; use its members.

/// The class (zqCharClass) of a code. Codes to 255 are Windows-1252, the others Unicode.
std::uint8_t CharClassOf(std::uint32_t code);

/// The other case of a Windows-1252 letter. The sharp s has none, and everything but letters stays.
std::uint8_t LowerOf(std::uint8_t code);
std::uint8_t UpperOf(std::uint8_t code);

/// The same for a UTF-8 character of two bytes, in place.
void LowerUTF8Pair(char* bytes);
void UpperUTF8Pair(char* bytes);
