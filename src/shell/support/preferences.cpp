#include "shell/support/preferences.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdarg>
#include <cstring>
#include <memory>
#include <string>

#include "host/frame.h"
#include "host/support.h"
#include "host/viewer_ui.h"
#include "shell/support/memory.h"
#include "shell/support/strings.h"

namespace {

constexpr std::size_t kLongestKey = 31, kLongestValue = 255;
constexpr std::string_view kMark = "\xFE\xFF", kHexDigits = "0123456789abcdef", kSeparators = " ,";

using OwnedIni = std::unique_ptr<IniRec, void (*)(IniRec*)>;

OwnedIni InSection(const char* name) {
  OwnedIni ini(Ini_New(), Ini_Delete);
  Ini_SetSection(ini.get(), name);
  return ini;
}

char* HostCopy(const std::string& text) {
  return std::strcpy(static_cast<char*>(QXSureMalloc(static_cast<std::uint32_t>(text.size() + 1))),
                     text.c_str());
}

std::string KeyOf(const char* key, std::uint16_t index) {
  return (key + (index != kIniNoIndex ? std::to_string(index) : "")).substr(0, kLongestKey);
}

/// The store cannot hold zero bytes: each unit becomes four digits.
std::string MarkedAsDigits(const char* marked) {
  constexpr std::uint32_t kMostUnits = 63;
  std::string value(kMark);
  for (std::uint32_t at = 2, end = std::min(miStrlen(marked), 2 + 2 * kMostUnits); at < end; ++at)
    value += {kHexDigits[marked[at] >> 4 & 15], kHexDigits[marked[at] & 15]};
  return value;
}

void ReadString(std::string_view field, char* buffer, int size) {
  if (size <= 0) return;
  if (!field.starts_with(kMark) || size <= 3) {
    miStrncpy_Standard(buffer, std::string(field).c_str(), static_cast<std::uint32_t>(size));
    return;
  }
  const std::string_view digits = field.substr(2, field.find_first_not_of(kHexDigits, 2) - 2);
  const std::size_t bytes = 2 * std::min(digits.size() / 4, static_cast<std::size_t>(size - 4) / 2);
  buffer += kMark.copy(buffer, kMark.size());
  for (std::size_t i = 0; i < bytes; ++i)
    buffer[i] = static_cast<char>(kHexDigits.find(digits[2 * i]) << 4 | kHexDigits.find(digits[2 * i + 1]));
  buffer[bytes] = buffer[bytes + 1] = 0;
}

/// With a point, whatever the locale.
float ReadFloat(std::string_view field) {
  if (field.starts_with('+')) field.remove_prefix(1);
  float value = 0;
  std::from_chars(field.data(), field.data() + field.size(), value);
  return value;
}

HostFixed ToFixed(float value) {
  const double scaled = double{value * kHostFixedOne} + 0.5;
  return std::isnan(scaled) ? 0 : static_cast<HostFixed>(std::clamp<double>(scaled, INT32_MIN, INT32_MAX));
}

struct EndArguments {
  std::va_list& list;
  ~EndArguments() { va_end(list); }
};

}  // namespace

IniRec* Ini_New() {
  OwnedIni ini(static_cast<IniRec*>(QXSureCalloc(1, sizeof(IniRec))), Ini_Delete);
  ini->section = HostCopy("Tagwright");
  return ini.release();
}

void Ini_Delete(IniRec* ini) {
  if (ini == nullptr) return;
  QXIfNotNullFree(ini->section);
  HostMemFree(ini);
}

void Ini_SetSection(IniRec* ini, const char* name) {
  if (name != nullptr && !miStrEq(ini->section, name))
    HostMemFree(std::exchange(ini->section, HostCopy(name)));
}

bool Ini_Printf(IniRec* ini, const char* key, std::uint16_t index, const char* format, ...) {
  std::va_list args;
  va_start(args, format);
  const EndArguments end{args};
  std::string value;
  for (const char* letter = format; *letter != 0; ++letter) {
    if (letter != format) value += ' ';
    if (*letter == 'b') {
      value += static_cast<std::uint16_t>(va_arg(args, int)) != 0 ? 'Y' : 'N';
    } else if (*letter == 'd' || *letter == 'l') {
      value += std::to_string(va_arg(args, std::int32_t));
    } else if (*letter == 'x') {
      char digits[34] = "";
      HostFixedToCString(va_arg(args, HostFixed), digits, 9);
      value += digits;
    } else if (*letter == 's') {
      if (const char* const text = va_arg(args, const char*))
        value = miIsMarked(text) ? MarkedAsDigits(text) : value + text;
    }
  }
  HostPrefSetText(ini->section, KeyOf(key, index).c_str(), HostCopy(value.substr(0, kLongestValue)));
  return true;
}

bool Ini_Scanf(IniRec* ini, const char* key, std::uint16_t index, const char* format, ...) {
  char* const stored = HostPrefGetText(ini->section, KeyOf(key, index).c_str());
  const std::string value = std::string(stored != nullptr ? stored : "").substr(0, kLongestValue);
  QXIfNotNullFree(stored);

  std::va_list args;
  va_start(args, format);
  const EndArguments end{args};
  for (std::size_t at = 0; *format != 0 && at < value.size(); ++format) {
    const char* const field = value.c_str() + at;
    if (*format == 'b') {
      *va_arg(args, std::uint16_t*) = *field == 'Y';
    } else if (*format == 'd') {
      *va_arg(args, std::int16_t*) = static_cast<std::int16_t>(miAtoi(field));
    } else if (*format == 'l') {
      *va_arg(args, std::int32_t*) = miAtol(field);
    } else if (*format == 'f') {
      *va_arg(args, float*) = ReadFloat(field);
    } else if (*format == 'x') {
      *va_arg(args, HostFixed*) = ToFixed(ReadFloat(field));
    } else if (*format == 's') {
      char* const buffer = va_arg(args, char*);
      ReadString(field, buffer, static_cast<std::int16_t>(va_arg(args, int)));
    } else {
      continue;
    }
    at = value.find_first_not_of(kSeparators, value.find_first_of(kSeparators, at));
  }
  return !value.empty();
}

bool Ini_SaveString(const char* section, const char* key, const char* value) {
  return Ini_Printf(InSection(section).get(), key, kIniNoIndex, "s", value);
}

std::int32_t Ini_ReadString(const char* section, const char* key, const char* otherwise, char* buffer,
                            std::int16_t size) {
  if (buffer == nullptr || size <= 0) return 0;
  if (!Ini_Scanf(InSection(section).get(), key, kIniNoIndex, "s", buffer, size))
    miStrncpy(buffer, otherwise != nullptr ? otherwise : "", static_cast<std::uint32_t>(size));
  // So small a buffer may hold a mark, but not the zero unit behind it.
  return static_cast<std::int32_t>(size > 3 ? miStrlen(buffer) : std::strlen(buffer));
}

bool Ini_SaveInt(const char* section, const char* key, std::int32_t value) {
  return Ini_SaveString(section, key, std::to_string(value).c_str());
}

std::int32_t Ini_ReadInt(const char* section, const char* key, std::int32_t otherwise) {
  std::int32_t value = otherwise;
  Ini_Scanf(InSection(section).get(), key, kIniNoIndex, "l", &value);
  return value;
}

void Ini_SaveURL(const char* key, const char* const* urls, std::uint16_t count) {
  const OwnedIni ini = InSection("URL");
  for (std::uint16_t i = 0; urls != nullptr && i < count; ++i)
    if (urls[i] != nullptr) Ini_Printf(ini.get(), key, i, "s", urls[i]);
}

void Ini_RestoreURL(const char* key, char* const* urls, std::uint16_t count, std::int16_t size) {
  const OwnedIni ini = InSection("URL");
  for (std::uint16_t i = 0; urls != nullptr && i < count; ++i)
    if (urls[i] != nullptr) Ini_Scanf(ini.get(), key, i, "s", urls[i], size);
}
