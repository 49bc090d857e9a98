#pragma once
#include <cstdint>
#include <string_view>

// Every text that a user sees has a key, and the place of the key in one list is its string index. A message
// code counts from the OFFSET key of its family: reports, progress, warnings, errors.

inline constexpr const char* kStringKeys[] = {
#include "resources/string_keys.inc"
};
inline constexpr int kStringCount = sizeof(kStringKeys) / sizeof(kStringKeys[0]);

/// The string index of a key. A key that the list lacks does not compile.
consteval int stringIndex(std::string_view key) {
  for (int i = 0; i < kStringCount; ++i) {
    if (key == kStringKeys[i]) return i;
  }
  throw "no such key";
}

/// Report texts; the report writer names them by key: confCode("IDS_CONF_SUMMARY").
enum zqConfCode : std::int32_t {};
consteval zqConfCode confCode(std::string_view key) {
  return zqConfCode(stringIndex(key) - stringIndex("IDS_CONF_OFFSET"));
}

enum zqProgCode : std::int32_t {};
consteval zqProgCode progCode(std::string_view key) {
  return zqProgCode(stringIndex(key) - stringIndex("IDS_PROG_OFFSET"));
}

enum zqWarnCode : std::int32_t {};
consteval zqWarnCode warnCode(std::string_view key) {
  return zqWarnCode(stringIndex(key) - stringIndex("IDS_WARN_OFFSET"));
}

enum zqErrCode : std::int32_t {};
consteval zqErrCode errCode(std::string_view key) {
  return zqErrCode(stringIndex(key) - stringIndex("IDS_ERR_OFFSET"));
}

/// The one error that is no fault of anything: it leaves the run's error flag alone.
inline constexpr zqErrCode zqErrUserCancel = errCode("IDS_ERR_USER_CANCEL");
inline constexpr zqErrCode zqErrFontError = errCode("IDS_ERR_FONT_ERROR");
inline constexpr zqErrCode zqErrOutOfMemory = errCode("IDS_ERR_FONT_MEMERR");

/// The size of every text buffer that callers hand to the engine.
inline constexpr int kMessageSize = 512;

/// Copies or appends at most size - 1 bytes, never half a UTF-8 character, and always terminates.
void SL_SafeStrCpy(char* to, const char* from, std::int32_t size = kMessageSize);
void SL_SafeStrCat(char* to, const char* from, std::int32_t size = kMessageSize);

/// Fills a message text that may come from a language library: knows %s, %ld (also numbered, %2$ld) and %%,
/// reads no more arguments than it was given, and leaves anything else as it stands.
struct MessageArg {
  const char* text = nullptr;
  std::int32_t number = 0;
  MessageArg(const char* s) : text(s) {}
  MessageArg(std::int32_t n) : number(n) {}
};
void formatMessage(char* out, std::int32_t size, const char* format, const MessageArg* args, int count);
template <class... Args>
void formatMessage(char* out, std::int32_t size, const char* format, Args... args) {
  const MessageArg list[] = {MessageArg(args)..., MessageArg("")};
  formatMessage(out, size, format, list, static_cast<int>(sizeof...(Args)));
}
