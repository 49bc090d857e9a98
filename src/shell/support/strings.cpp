#include "shell/support/strings.h"

#include <strings.h>

#include <algorithm>
#include <cctype>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>

#include "shell/support/memory.h"

namespace {

std::uint32_t byteAt(const char* text, std::uint32_t i) { return static_cast<unsigned char>(text[i]); }

/// The unit that begins at a byte, high byte first.
std::uint32_t unitAt(const char* text, std::uint32_t at) {
  return byteAt(text, at) << 8 | byteAt(text, at + 1);
}

void endUnits(char* at) { at[0] = at[1] = 0; }

char lowered(char c) { return static_cast<char>(std::tolower(static_cast<unsigned char>(c))); }

std::int32_t sign(std::uint32_t a, std::uint32_t b) { return a < b ? -1 : a > b ? 1 : 0; }

std::uint32_t loweredUnit(std::uint32_t unit) {
  return unit < 0x100 ? static_cast<std::uint32_t>(std::tolower(static_cast<int>(unit))) : unit;
}

const char* findUnit(const char* marked, std::int32_t unit, bool last) {
  const char* found = nullptr;
  for (std::uint32_t at = 0; unitAt(marked, at) != 0; at += 2) {
    if (unitAt(marked, at) != static_cast<std::uint32_t>(unit)) continue;
    found = marked + at;
    if (!last) break;
  }
  return found;
}

const std::uint16_t* findCharacter(const std::uint16_t* units, std::uint32_t wanted, bool last) {
  const std::uint16_t* found = nullptr;
  while (*units != 0) {
    const std::uint16_t* const at = units++;
    std::uint32_t character = *at;
    if (character >= 0xD800 && character <= 0xDFFF && *units != 0)
      character = (character - 0xD800) * 0x400 + *units++ - 0xDC00 + 0x10000;
    if (character != wanted) continue;
    found = at;
    if (!last) break;
  }
  return found;
}

// The three kinds of strings, for the functions that strip them.

struct Bytes {
  char* text;
  std::uint32_t get(std::uint32_t i) const { return byteAt(text, i); }
  void put(std::uint32_t i, std::uint32_t value) const { text[i] = static_cast<char>(value); }
  static bool isSpace(std::uint32_t c) { return miIsspace(static_cast<std::int32_t>(c)); }
};
struct MarkedUnits {
  char* text;
  std::uint32_t get(std::uint32_t i) const { return unitAt(text, 2 * i); }
  void put(std::uint32_t i, std::uint32_t value) const {
    text[2 * i] = static_cast<char>(value >> 8);
    text[2 * i + 1] = static_cast<char>(value);
  }
  static bool isSpace(std::uint32_t c) { return miUCSIsSpace(c); }
};
struct Units {
  std::uint16_t* text;
  std::uint32_t get(std::uint32_t i) const { return text[i]; }
  void put(std::uint32_t i, std::uint32_t value) const { text[i] = static_cast<std::uint16_t>(value); }
  static bool isSpace(std::uint32_t c) { return miUCSIsSpace(c); }
};

constexpr std::uint32_t kMark = 0xFEFF;
constexpr std::uint32_t kMostStripped = 65535;

template <class Text>
bool stripEnds(Text text) {
  const std::uint32_t start = text.get(0) == kMark ? 1 : 0;
  std::uint32_t first = start;
  while (text.get(first) != 0 && Text::isSpace(text.get(first))) ++first;
  std::uint32_t end = start;
  for (std::uint32_t i = first, kept = start; text.get(i) != 0; ++i) {
    const std::uint32_t character = text.get(i);
    text.put(kept++, character);
    if (!Text::isSpace(character)) end = kept;
  }
  text.put(end, 0);
  return end > start;
}

template <class Text>
bool stripAll(Text text) {
  const std::uint32_t start = text.get(0) == kMark ? 1 : 0;
  std::uint32_t kept = start;
  for (std::uint32_t i = start; text.get(i) != 0; ++i) {
    const std::uint32_t character = text.get(i);
    if (i - start >= kMostStripped || !Text::isSpace(character)) text.put(kept++, character);
  }
  text.put(kept, 0);
  return kept > start;
}

std::int32_t toInt(double x) {
  if (std::isnan(x)) return 0;
  return static_cast<std::int32_t>(std::clamp(x, double{INT32_MIN}, double{INT32_MAX}));
}

}  // namespace

bool miIsMarked(const char* text) { return text[0] == '\xFE' && text[1] == '\xFF'; }

std::uint32_t miStrlen(const char* text) {
  return miIsMarked(text) ? miUCSStrlen(text) : static_cast<std::uint32_t>(std::strlen(text));
}

std::uint32_t miUCSStrlen(const char* marked) {
  std::uint32_t length = 0;
  while (unitAt(marked, length) != 0) length += 2;
  return length;
}

char* miStrcpy(char* to, const char* from) {
  std::memmove(to, from, miStrlen(from) + (miIsMarked(from) ? 2 : 1));
  return to;
}

char* miStrncpy(char* to, const char* from, std::uint32_t size) {
  if (!miIsMarked(from)) return miStrncpy_Standard(to, from, size);
  if (size == 1) *to = 0;
  return miWideStrncpy(to, from, size);
}

char* miStrncpy_Standard(char* to, const char* from, std::uint32_t size) {
  if (size == 0) return to;
  const std::size_t length = strnlen(from, size - 1);
  std::memmove(to, from, length);
  to[length] = to[size - 1] = 0;
  return to;
}

char* miWideStrncpy(char* to, const char* from, std::uint32_t size) {
  size &= ~1u;
  if (size < 2) return to;
  std::uint32_t length = 0;
  while (length < size - 2 && unitAt(from, length) != 0) length += 2;
  std::memmove(to, from, length);
  endUnits(to + length);
  endUnits(to + size - 2);
  return to;
}

char* miStrcat(char* to, const char* from) {
  if (!miIsMarked(to)) return std::strcat(to, from);
  if (miIsMarked(from)) std::memmove(to + miStrlen(to), from + 2, miStrlen(from));
  return to;
}

bool miStrncat(char* to, const char* from, std::uint32_t size) {
  const std::uint32_t used = miStrlen(to);
  if (std::uint64_t{used} + miStrlen(from) < size) {
    miStrcat(to, from);
    return true;
  }
  if (used + 1 >= size) return false;
  if (miIsMarked(to)) {
    if (miIsMarked(from)) miWideStrncpy(to + used, from + 2, size - used);
  } else {
    std::strncat(to, from, size - used - 1);
  }
  return false;
}

bool miStrEq(const char* a, const char* b) {
  return a == nullptr || b == nullptr ? a == b : miStrcmp(a, b) == 0;
}

bool miStrEmpty(const char* text) {
  return text == nullptr || (miIsMarked(text) ? unitAt(text, 2) == 0 : *text == 0);
}

std::int32_t miStrcmp(const char* a, const char* b) {
  if (!miIsMarked(a) || !miIsMarked(b)) return std::strcmp(a, b);
  for (std::uint32_t at = 2;; at += 2) {
    const std::uint32_t unit = unitAt(a, at);
    if (unit != unitAt(b, at) || unit == 0) return sign(unit, unitAt(b, at));
  }
}

std::int32_t miStricmp(const char* a, const char* b) {
  if (!miIsMarked(a) || !miIsMarked(b)) return ::strcasecmp(a, b);
  for (std::uint32_t at = 2;; at += 2) {
    const std::uint32_t unit = loweredUnit(unitAt(a, at)), other = loweredUnit(unitAt(b, at));
    if (unit != other || unit == 0) return sign(unit, other);
  }
}

std::int32_t miStrncmp(const char* a, const char* b, std::uint32_t size) {
  return miIsMarked(a) && miIsMarked(b) ? miUCSStrncmp(a, b, size) : ::strncasecmp(a, b, size);
}

std::int32_t miUCSStrncmp(const char* a, const char* b, std::uint32_t size) {
  for (std::uint32_t at = 0; at < size; ++at) {
    if (a[at] != b[at]) return sign(byteAt(a, at), byteAt(b, at));
    if (at % 2 == 1 && unitAt(a, at - 1) == 0) return 0;
  }
  return 0;
}

std::int32_t miUCSStrnicmp(const char* a, const char* b, std::uint32_t size) {
  for (std::uint32_t at = 0; at + 1 < size; at += 2) {
    const std::uint32_t unit = loweredUnit(unitAt(a, at)), other = loweredUnit(unitAt(b, at));
    if (unit != other || unit == 0) return sign(unit, other);
  }
  return size % 2 == 1 ? sign(byteAt(a, size - 1), byteAt(b, size - 1)) : 0;
}

const std::uint16_t* miUCSStrchr(const std::uint16_t* units, std::uint32_t character) {
  return findCharacter(units, character, false);
}
std::uint16_t* miUCSStrchr(std::uint16_t* units, std::uint32_t character) {
  return const_cast<std::uint16_t*>(findCharacter(units, character, false));
}
const std::uint16_t* miUCSStrrchr(const std::uint16_t* units, std::uint32_t character) {
  return findCharacter(units, character, true);
}
std::uint16_t* miUCSStrrchr(std::uint16_t* units, std::uint32_t character) {
  return const_cast<std::uint16_t*>(findCharacter(units, character, true));
}
const char* miUCSStrchr(const char* marked, std::int32_t unit) { return findUnit(marked, unit, false); }
const char* miStrchr(const char* text, std::int32_t character) {
  return miIsMarked(text) ? findUnit(text, character, false) : std::strchr(text, character);
}
char* miStrchr(char* text, std::int32_t character) {
  return const_cast<char*>(miStrchr(static_cast<const char*>(text), character));
}
const char* miStrrchr(const char* text, std::int32_t character) {
  return miIsMarked(text) ? findUnit(text, character, true) : std::strrchr(text, character);
}
char* miStrrchr(char* text, std::int32_t character) { return std::strrchr(text, character); }
const char* miStrstr(const char* text, const char* pattern) { return std::strstr(text, pattern); }
char* miStrstr(char* text, const char* pattern) { return std::strstr(text, pattern); }

const char* miUCSStrstr(const char* marked, const char* pattern) {
  const std::uint32_t size = miUCSStrlen(pattern);
  for (; unitAt(marked, 0) != 0; marked += 2) {
    if (miUCSStrncmp(marked, pattern, size) == 0) return marked;
  }
  return nullptr;
}

std::int32_t miCountStr(const char* text, const char* pattern) {
  const std::uint32_t size = miStrlen(pattern);
  std::int32_t count = 0;
  while (size != 0 && *text != 0) {
    const bool found = miStrncmp(text, pattern, size) == 0;
    text += found ? size : 1;
    count += found;
  }
  return count;
}

char* miStrlwr(char* text) {
  for (char* p = text; *p != 0; ++p) *p = lowered(*p);
  return text;
}
char* miStrupr(char* text) {
  for (char* p = text; *p != 0; ++p) *p = static_cast<char>(std::toupper(static_cast<unsigned char>(*p)));
  return text;
}

std::int32_t miAtoi(const char* text) { return miAtol(text); }
std::int32_t miAtol(const char* text) {
  return static_cast<std::int32_t>(std::clamp<long>(std::strtol(text, nullptr, 10), INT32_MIN, INT32_MAX));
}
char* miItoa(std::int32_t number, char* buffer) {
  std::sprintf(buffer, "%d", number);
  return buffer;
}

std::int32_t miVsnprintf(char* buffer, std::uint32_t size, const char* format, std::va_list args) {
  return std::vsnprintf(buffer, size, format, args);
}
std::int32_t miSnprintf(char* buffer, std::uint32_t size, const char* format, ...) {
  std::va_list args;
  va_start(args, format);
  const std::int32_t length = miVsnprintf(buffer, size, format, args);
  va_end(args);
  return length;
}

char* miTranslate(char* text, char from, char to) {
  for (char* p = text; *p != 0; ++p) {
    if (*p == from) *p = to;
  }
  return text;
}

char* miStrftime(const char* format) {
  static char buffer[130];
  const std::time_t now = std::time(nullptr);
  std::tm parts{};
  ::localtime_r(&now, &parts);
  // Without a format, the one that ctime writes.
  const std::size_t length =
      std::strftime(buffer, sizeof buffer, format != nullptr ? format : "%a %b %e %H:%M:%S %Y", &parts);
  buffer[length] = 0;
  if (length > 0 && buffer[length - 1] == '\n') buffer[length - 1] = 0;
  return buffer;
}

bool miIsspace(std::int32_t character) {
  return character == ' ' || (character >= 0x09 && character <= 0x0D);
}

bool miUCSIsSpace(std::uint32_t c) {
  return (c >= 0x01 && c <= 0x0A) || c == 0x0D || c == 0x20 || c == 0xA0 || (c >= 0x2001 && c <= 0x2003) ||
         (c >= 0x2007 && c <= 0x200B) || c == 0x3000 || c == 0xE009 || c == 0xFEFF || c == 0xFF01 ||
         c == 0xFF9F;
}

bool miUCSIsComma(std::uint32_t c) { return c == ',' || c == 0x3001 || c == 0xFF0C; }

bool miUCSIsQuote(std::uint32_t character, std::uint32_t* partner) {
  static constexpr std::uint32_t kPairs[][2] = {{0x22, 0x22},     {0x27, 0x27},     {0xAB, 0xBB},
                                                {0x2018, 0x2019}, {0x201A, 0x201B}, {0x201C, 0x201D},
                                                {0x201E, 0x201F}, {0x2039, 0x203A}};
  for (const auto& [open, close] : kPairs) {
    if (character != open && character != close) continue;
    if (partner != nullptr) *partner = character == open ? close : open;
    return true;
  }
  return false;
}

bool miUCSIsDigit(std::uint32_t c, bool asciiOnly) {
  const auto isOf = [c](std::uint32_t zero) { return c >= zero && c <= zero + 9; };
  return isOf('0') || (!asciiOnly && (isOf(0x660) || isOf(0x6F0) || isOf(0x966)));
}

std::uint32_t miGetUserNativeZeroDigit() { return '0'; }
bool miIsCurrentKeyBoardRightToLeft() { return false; }

bool miStrip(char* text) { return miIsMarked(text) ? stripEnds(MarkedUnits{text}) : stripEnds(Bytes{text}); }
bool miStripAll(char* text) {
  if (text == nullptr) return false;
  return miIsMarked(text) ? stripAll(MarkedUnits{text}) : stripAll(Bytes{text});
}
bool miUCSStrip(std::uint16_t* units) { return units != nullptr && stripEnds(Units{units}); }
bool miUCSStripAll(std::uint16_t* units) { return units != nullptr && stripAll(Units{units}); }

void miSubstituteDots(char* path) {
  // "/./" first, for its dot is no folder that ".." could leave.
  while (char* const dot = std::strstr(path, "/./")) std::memmove(dot, dot + 2, std::strlen(dot + 2) + 1);
  char* from = path;
  while (char* const dots = std::strstr(from, "/../")) {
    char* before = dots;
    while (before > path && before[-1] != '/') --before;
    if (dots - before == 2 && before[0] == '.' && before[1] == '.') {  // leads out of a relative path
      from = dots + 1;
      continue;
    }
    const char* const rest = dots == path ? dots + 3 : dots + 4;  // above the root is the root
    std::memmove(before, rest, std::strlen(rest) + 1);
    from = before > path ? before - 1 : path;
  }
}

void miReplaceStr(char* to, const char* from, const char* pattern, const char* with) {
  const std::uint32_t size = miStrlen(pattern);
  while (*from != 0) {
    if (size == 0 || miStrncmp(from, pattern, size) != 0) {
      *to++ = *from++;
      continue;
    }
    from += size;
    for (const char* p = with; p != nullptr && *p != 0;) *to++ = *p++;
  }
  *to = 0;
}

void miReplaceStrEx(char* to, const char* from, const char* pattern, std::uint32_t patternSize,
                    const char* with, std::uint32_t withSize) {
  const bool marked = miIsMarked(from);
  const std::uint32_t step = marked ? 2 : 1;
  const std::uint32_t length = miStrlen(from);
  for (std::uint32_t at = 0; at < length;) {
    const bool found = patternSize != 0 && patternSize <= length - at &&
                       (marked ? miUCSStrncmp(from + at, pattern, patternSize)
                               : miStrncmp(from + at, pattern, patternSize)) == 0;
    if (found) {
      if (with != nullptr) to = std::copy_n(with, withSize, to);
      at += patternSize;
    } else {
      to = std::copy_n(from + at, step, to);
      at += step;
    }
  }
  endUnits(to);
}

const char* miSnarf(const char* from, const char* begin, const char* end, char* to, std::uint32_t max) {
  *to = 0;
  if (from == nullptr) return nullptr;
  if (begin != nullptr && *begin != 0) {
    const std::uint32_t size = miStrlen(begin);
    while (*from != 0 && miStrncmp(from, begin, size) != 0) ++from;
    if (*from == 0) return nullptr;
    from += size;
  }
  const auto skipped = [&](std::uint32_t size) { return from + strnlen(from, size); };
  if (end == nullptr || *end == 0) {
    miStrncpy(to, from, max);
    return skipped(max);
  }
  const std::uint32_t size = miStrlen(end);
  for (; max > 0 && *from != 0 && miStrncmp(from, end, size) != 0; --max) *to++ = *from++;
  *to = 0;
  return skipped(size);
}

char* miSnarfEntry(const char* line, std::uint32_t* position, bool keepEscapes) {
  while (miIsspace(line[*position])) ++*position;
  const char* const rest = line + *position;
  const auto size = static_cast<std::uint32_t>(std::strlen(rest)) + 1;
  auto* const field = static_cast<char*>(QXSureMalloc(size));
  std::uint32_t kept = 0, at = 0;
  for (bool quoted = false; rest[at] != 0 && (quoted || rest[at] != ','); ++at) {
    if (rest[at] == '"') {
      quoted = !quoted;
    } else if (rest[at] != '\\') {
      field[kept++] = rest[at];
    } else if (const char next = rest[at + 1]; next != 0) {
      ++at;
      if (keepEscapes && next != ',') {
        field[kept++] = '\\';
        field[kept++] = next;
      } else {
        field[kept++] = next == 'n' ? '\n' : next == 'r' ? '\r' : next;
      }
    }
  }
  *position += at + (rest[at] != 0 ? 1 : 0);
  while (kept > 0 && miIsspace(field[kept - 1])) --kept;
  field[kept] = 0;
  return static_cast<char*>(QXSureRealloc(field, kept + 1));
}

std::int32_t miFloor(double x) { return toInt(std::floor(x)); }
std::int32_t miCeil(double x) { return toInt(std::ceil(x)); }
std::int32_t miRoundToInt(double x) { return toInt(x > 0 ? std::ceil(x - 0.5) : std::floor(x + 0.5)); }
