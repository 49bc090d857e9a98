/*
 * Holds the bounded string functions for message buffers and the formatter that fills
 * placeholders. The formatter builds its whole text first and lets SL_SafeStrCpy cut it to the
 * buffer.
 */
#include "run/messages.h"

#include <cstring>
#include <string>

// These pin the key list to the codes: a key inserted before one of these places stops the build.
static_assert(kStringCount == 350);
static_assert(stringIndex("IDS_CONF_OFFSET") == 50 && stringIndex("IDS_PROG_OFFSET") == 252);
static_assert(stringIndex("IDS_WARN_OFFSET") == 273 && stringIndex("IDS_ERR_OFFSET") == 279);
static_assert(zqErrUserCancel == 5 && zqErrFontError == 53 && zqErrOutOfMemory == 64);

void SL_SafeStrCpy(char* to, const char* from, std::int32_t size) {
  if (to == nullptr || size <= 0) return;
  std::size_t length = from != nullptr ? std::strlen(from) : 0;
  if (length >= static_cast<std::size_t>(size)) {
    // With size 4, "abé" has 4 bytes and is cut to 3; the next byte continues the é, so the length
    // drops to 2 and "ab" remains.
    length = static_cast<std::size_t>(size) - 1;
    while (length > 0 && (static_cast<unsigned char>(from[length]) & 0xC0) == 0x80) --length;
  }
  std::memmove(to, from != nullptr ? from : "", length);
  to[length] = 0;
}

void SL_SafeStrCat(char* to, const char* from, std::int32_t size) {
  if (to == nullptr || size <= 0) return;
  // Without a terminator within size, used equals size and the buffer is left untouched.
  const auto used = static_cast<std::int32_t>(strnlen(to, static_cast<std::size_t>(size)));
  if (used < size) SL_SafeStrCpy(to + used, from, size - used);
}

void formatMessage(char* out, std::int32_t size, const char* format, const MessageArg* args, int count) {
  std::string text;
  int next = 0;
  for (const char* p = format != nullptr ? format : ""; *p != 0;) {
    if (*p != '%') {
      text += *p++;
      continue;
    }
    if (p[1] == '%') {
      text += '%';
      p += 2;
      continue;
    }
    const char* q = p + 1;
    int index = 0;
    while (*q >= '0' && *q <= '9' && index < 100) index = index * 10 + (*q++ - '0');
    const bool numbered = index > 0 && *q == '$';
    if (numbered) ++q;
    const bool isText = *q == 's';
    const bool isNumber = q[0] == 'l' && q[1] == 'd';
    // Digits count only with a dollar sign, so "%5s" and "%0$s" stay as they are.
    if ((!isText && !isNumber) || (q != p + 1 && !numbered)) {
      text += *p++;
      continue;
    }
    // A numbered placeholder does not advance the sequence: in "%2$s %s" the second one takes the
    // first argument.
    const int which = numbered ? index - 1 : next++;
    // A placeholder without an argument vanishes from the text.
    if (which < count) {
      if (args[which].text != nullptr) {
        text += args[which].text;
      } else {
        text += std::to_string(args[which].number);
      }
    }
    p = q + (isText ? 1 : 2);
  }
  SL_SafeStrCpy(out, text.c_str(), size);
}
