#include "foundation/utf8.h"

#include "foundation/tmpstr.h"

std::uint32_t UTF8ToUnicode(wchar_t* out, std::uint32_t room, const char* text) {
  std::uint32_t written = 0;
  for (const char* p = text; p && *p; ++written) {
    if (out && written == room) return written;
    // At most three bytes are looked at, and none behind the terminator, which is no continuation byte.
    wchar_t c;
    const std::int32_t size = zqTmpStr<char>::UTF8ToUni(p, 3, &c);
    if (size == 0) return 0;
    if (out) out[written] = c;
    p += size;
  }
  if (out && written < room) out[written] = 0;
  return written;
}

std::uint32_t UnicodeToUTF8(char* out, std::uint32_t room, const wchar_t* text) {
  std::uint32_t written = 0;
  for (; text && *text; ++text) {
    auto c = static_cast<std::uint32_t>(*text);
    if (c > 0x10FFFF) c = 0xFFFD;
    char bytes[6];
    std::uint32_t size = 0;
    auto three = [&](std::uint32_t unit) {
      bytes[size++] = static_cast<char>(0xE0 | (unit >> 12));
      bytes[size++] = static_cast<char>(0x80 | ((unit >> 6) & 0x3F));
      bytes[size++] = static_cast<char>(0x80 | (unit & 0x3F));
    };
    if (c < 0x80) {
      bytes[size++] = static_cast<char>(c);
    } else if (c < 0x800) {
      bytes[size++] = static_cast<char>(0xC0 | (c >> 6));
      bytes[size++] = static_cast<char>(0x80 | (c & 0x3F));
    } else if (c < 0x10000) {
      three(c);
    } else {
      three(0xD800 + ((c - 0x10000) >> 10));
      three(0xDC00 + ((c - 0x10000) & 0x3FF));
    }
    if (out) {
      if (room - written < size) break;
      for (std::uint32_t i = 0; i < size; ++i) out[written + i] = bytes[i];
    }
    written += size;
  }
  if (out && written < room) out[written] = 0;
  return written;
}
