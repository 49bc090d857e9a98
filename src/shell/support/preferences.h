#pragma once
#include <cstdint>

// Settings in the host's store of preferences. A value is one line of at most 255 characters, which a format
// of letters writes and reads:
//
//   letter   written from                read into
//   b        a truth value, as Y or N    std::uint16_t*
//   d        an int                      std::int16_t*
//   l        a std::int32_t              std::int32_t*
//   x        a HostFixed                 HostFixed*
//   f        nothing                     float*
//   s        an 8-bit or marked string   char*, and the buffer's size
//
// A string takes the rest of the value, so it comes last; a marked one stands alone.

/// In the host's memory, like its text.
struct IniRec {
  char* section;
};

/// Any other index is appended to the key.
inline constexpr std::uint16_t kIniNoIndex = 0xFFFF;

/// In the section "Tagwright".
IniRec* Ini_New();
void Ini_Delete(IniRec*);
void Ini_SetSection(IniRec*, const char* name);
bool Ini_Printf(IniRec*, const char* key, std::uint16_t index, const char* format, ...);
/// False when there is no value. Variables for which it has no field stay as they are.
bool Ini_Scanf(IniRec*, const char* key, std::uint16_t index, const char* format, ...);

bool Ini_SaveString(const char* section, const char* key, const char* value);
/// Answers the length of what the buffer holds then.
std::int32_t Ini_ReadString(const char* section, const char* key, const char* otherwise, char* buffer,
                            std::int16_t size);
bool Ini_SaveInt(const char* section, const char* key, std::int32_t value);
std::int32_t Ini_ReadInt(const char* section, const char* key, std::int32_t otherwise);

// Numbered lists in the section "URL". Null entries are passed over; the others are buffers of the size.
void Ini_SaveURL(const char* key, const char* const* urls, std::uint16_t count);
void Ini_RestoreURL(const char* key, char* const* urls, std::uint16_t count, std::int16_t size);
