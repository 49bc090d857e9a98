#include "fonts/ps_tokens.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <string_view>
#include <utility>

#include "host/support.h"

namespace {

constexpr std::int32_t kEnd = -1;
constexpr std::size_t kLongestText = 16 << 20;

enum CharClass : std::uint8_t { kWhite = 1, kLineEnd = 2, kSpecial = 4, kDelimiter = 8 };

/// The classes of each character; the end of the source stands before character 0.
constexpr auto kClasses = [] {
  std::array<std::uint8_t, 257> classes{};
  const auto give = [&](std::string_view characters, int bits) {
    for (const char c : characters)
      classes[static_cast<std::uint8_t>(c) + 1] |= static_cast<std::uint8_t>(bits);
  };
  classes[0] = kLineEnd | kSpecial | kDelimiter;
  give({"\0", 1}, kLineEnd | kSpecial | kDelimiter);
  give("\n\r", kWhite | kLineEnd | kDelimiter);
  give("\t ", kWhite | kDelimiter);
  give("()<>[]{}", kSpecial | kDelimiter);
  give("%/", kDelimiter);
  return classes;
}();

bool is(std::int32_t c, CharClass wanted) {
  return (kClasses[static_cast<std::size_t>(c + 1)] & wanted) != 0;
}
bool isWhite(std::int32_t c) { return is(c, kWhite); }
bool isLineEnd(std::int32_t c) { return is(c, kLineEnd); }
bool isSpecial(std::int32_t c) { return is(c, kSpecial); }
bool isDelimiter(std::int32_t c) { return is(c, kDelimiter); }
bool isOctal(std::int32_t c) { return c >= '0' && c <= '7'; }

std::int32_t decrypt(std::int32_t cipher, std::uint16_t& key) {
  const std::int32_t plain = cipher ^ (key >> 8);
  key = static_cast<std::uint16_t>((static_cast<std::uint32_t>(cipher) + key) * 52845u + 22719u);
  return plain;
}

std::int32_t getByte(_t_StmTokenizer& from) {
  if (from.pushedBack != kEnd) {
    ++from.position;
    return std::exchange(from.pushedBack, kEnd);
  }
  if (from.next == from.filled) {
    constexpr std::int32_t room = sizeof from.buffer;
    from.next = 0;
    from.filled = std::min(from.read(from.context, from.buffer, room), room);
    if (from.filled < 0) {
      std::puts("Logic error: tokenizer read less than zero bytes!");
      from.filled = 0;
    }
    if (from.filled == 0) return kEnd;
  }
  std::int32_t byte = from.buffer[from.next++];
  ++from.position;
  if (from.eexecLeft > 0) {
    --from.eexecLeft;
    byte = decrypt(byte, from.eexecKey);
  }
  if (from.charstringLeft > 0) {
    --from.charstringLeft;
    byte = decrypt(byte, from.charstringKey);
  }
  return byte;
}

void pushBack(_t_StmTokenizer& to, std::int32_t byte) {
  if (byte == kEnd) return;
  to.pushedBack = byte;
  --to.position;
}

void startDecrypt(_t_StmTokenizer& tokenizer, std::int32_t& left, std::uint16_t& key, std::int32_t count,
                  std::uint16_t firstKey, std::int32_t skip) {
  if (tokenizer.pushedBack != kEnd) {
    tokenizer.pushedBack = kEnd;
    ++tokenizer.position;
  }
  left = std::max(count, 0);
  key = firstKey;
  for (std::int32_t i = skip < 0 ? 4 : skip; i > 0 && left > 0; --i) {
    if (getByte(tokenizer) == kEnd) break;
  }
}

bool add(_t_StmToken& token, std::int32_t byte) {
  if (token.text.size() == kLongestText) return false;
  token.text.push_back(static_cast<char>(byte));
  return true;
}

std::int32_t readLiteralString(_t_StmTokenizer& from, _t_StmToken& token) {
  for (std::int32_t depth = 1;;) {
    std::int32_t c = getByte(from);
    if (c == kEnd) return kStmUnterminated;
    if (c == '(') ++depth;
    if (c == ')' && --depth == 0) return kStmOk;
    if (c == '\r') {
      const std::int32_t next = getByte(from);
      if (next != '\n') pushBack(from, next);
      c = '\n';
    } else if (c == '\\') {
      c = getByte(from);
      if (c == kEnd) return kStmUnterminated;
      if (c == '\r') {
        const std::int32_t next = getByte(from);
        if (next != '\n') pushBack(from, next);
        continue;
      }
      if (c == '\n') continue;
      if (isOctal(c)) {
        std::int32_t value = c - '0';
        for (int digit = 0; digit < 2; ++digit) {
          c = getByte(from);
          if (!isOctal(c)) {
            pushBack(from, c);
            break;
          }
          value = value * 8 + c - '0';
        }
        c = value & 0xFF;
      } else if (const char* letter = std::strchr("nrtbf", c); letter != nullptr && c != 0) {
        c = "\n\r\t\b\f"[letter - std::strchr("nrtbf", 'n')];
      }
    }
    if (!add(token, c)) return kStmTooLong;
  }
}

std::int32_t readHexString(_t_StmTokenizer& from, _t_StmToken& token) {
  std::int32_t high = -1;
  for (;;) {
    const std::int32_t c = getByte(from);
    if (c == kEnd) return kStmUnterminated;
    if (isWhite(c)) continue;
    if (c == '>') break;
    const std::int32_t nibble = c > '9' ? (c + 9) % 16 : c % 16;
    if (high < 0) {
      high = nibble;
    } else {
      if (!add(token, high << 4 | nibble)) return kStmTooLong;
      high = -1;
    }
  }
  return high < 0 || add(token, high << 4) ? kStmOk : kStmTooLong;
}

std::int32_t readInlineImage(_t_StmTokenizer& from, _t_StmToken& token) {
  token.kind = kStmInlineImage;
  std::string& text = token.text;
  for (;;) {
    const std::int32_t c = getByte(from);
    if (c == kEnd) return kStmOk;
    const bool wasEnd =
        text.size() > 4 && text.ends_with("EI") && isWhite(static_cast<std::uint8_t>(text[text.size() - 3]));
    if (wasEnd && isWhite(c)) {
      pushBack(from, c);
      return kStmOk;
    }
    if (!add(token, c)) return kStmTooLong;
  }
}

std::int32_t integerOf(const std::string& text) {
  using Limits = std::numeric_limits<std::int32_t>;
  return static_cast<std::int32_t>(
      std::clamp<long long>(std::strtoll(text.c_str(), nullptr, 10), Limits::min(), Limits::max()));
}

std::int32_t fixedOf(const std::string& text) {
  const char* c = text.c_str();
  const bool negative = *c == '-';
  if (*c == '-' || *c == '+') ++c;
  std::int64_t whole = 0;
  for (; *c >= '0' && *c <= '9'; ++c) whole = std::min<std::int64_t>(whole * 10 + *c - '0', 0x8000);
  std::int64_t fraction = 0;
  if (*c == '.') {
    ++c;
    for (std::int64_t unit = 100000; unit > 0; unit /= 10) {
      if (*c < '0' || *c > '9') break;
      fraction += unit * (*c++ - '0');
    }
  }
  fraction = (fraction + 5) / 10;  // Six digits become five.
  const std::int64_t value = whole * 65536 + (fraction * 2048 + 1562) / 3125;
  using Limits = std::numeric_limits<std::int32_t>;
  return static_cast<std::int32_t>(
      std::clamp<std::int64_t>(negative ? -value : value, Limits::min(), Limits::max()));
}

std::int32_t readWord(_t_StmTokenizer& from, _t_StmToken& token, std::int32_t c) {
  token.kind = kStmOperator;
  add(token, c);
  if (isSpecial(c)) return kStmOk;
  for (c = getByte(from); !isDelimiter(c); c = getByte(from)) {
    if (!add(token, c)) return kStmTooLong;
  }
  pushBack(from, c);
  if (token.text[0] == '/') {
    token.kind = kStmName;
  } else if (token.text.find_first_not_of("0123456789+-") == std::string::npos) {
    token.kind = kStmInteger;
  } else if (token.text.find_first_not_of("0123456789+-.") == std::string::npos) {
    token.kind = kStmReal;
  } else if (token.text == "BI") {
    return readInlineImage(from, token);
  }
  return kStmOk;
}

std::int32_t readToken(_t_StmTokenizer& from, _t_StmToken& token) {
  if (from.charstringLeft > 0) {
    token.kind = kStmCharstring;
    token.start = from.position;
    while (from.charstringLeft > 0) {
      const std::int32_t c = getByte(from);
      if (c == kEnd) return kStmUnterminated;
      if (!add(token, c)) return kStmTooLong;
    }
    return kStmOk;
  }
  std::int32_t c = getByte(from);
  while (isWhite(c) || (c == '%' && !from.wantComments)) {
    if (c == '%') {
      while (!isLineEnd(c)) c = getByte(from);
    }
    c = getByte(from);
  }
  if (c == kEnd) {
    token.start = from.position;
    return kStmAtEnd;
  }
  token.start = from.position - 1;
  switch (c) {
    case '%':
      token.kind = kStmComment;
      for (; !isLineEnd(c); c = getByte(from)) {
        if (!add(token, c)) return kStmTooLong;
      }
      return kStmOk;
    case '(':
      token.kind = kStmString;
      return readLiteralString(from, token);
    case '[':
    case ']':
      token.kind = c == '[' ? kStmArrayOpen : kStmArrayClose;
      add(token, c);
      return kStmOk;
    case '<':
    case '>': {
      const std::int32_t next = getByte(from);
      if (next == c) {
        token.kind = c == '<' ? kStmDictOpen : kStmDictClose;
        token.text.assign(2, static_cast<char>(c));
        return kStmOk;
      }
      pushBack(from, next);
      if (c == '>') return readWord(from, token, c);
      token.kind = kStmString;
      return readHexString(from, token);
    }
    default:
      return readWord(from, token, c);
  }
}

}  // namespace

std::unique_ptr<_t_StmTokenizer> CreateStmTokenizer(StmReadProc read, void* context) {
  auto tokenizer = std::make_unique<_t_StmTokenizer>();
  tokenizer->read = read;
  tokenizer->context = context;
  return tokenizer;
}

std::int32_t NextStmToken(_t_StmTokenizer* tokenizer, _t_StmToken* token) {
  token->kind = kStmEnd;
  token->text.clear();
  const std::int32_t status = readToken(*tokenizer, *token);
  token->end = tokenizer->position;
  if (token->kind == kStmInteger) {
    token->value = integerOf(token->text);
  } else if (token->kind == kStmReal) {
    token->value = fixedOf(token->text);
  } else {
    token->value = static_cast<std::int32_t>(token->text.size());
  }
  return status;
}

void SetEExecDecrypt(_t_StmTokenizer* tokenizer, std::int32_t count, std::int32_t skip) {
  startDecrypt(*tokenizer, tokenizer->eexecLeft, tokenizer->eexecKey, count, 55665, skip);
}

void SetCharstringDecrypt(_t_StmTokenizer* tokenizer, std::int32_t count, std::int32_t skip) {
  startDecrypt(*tokenizer, tokenizer->charstringLeft, tokenizer->charstringKey, count, 4330, skip);
}

bool GetFixedFromStmToken(const _t_StmToken& token, std::int32_t* out) {
  if (token.kind == kStmInteger) {
    using Limits = std::numeric_limits<std::int32_t>;
    *out = token.value < -32767 ? Limits::min() : token.value > 32767 ? Limits::max() : token.value * 65536;
    return true;
  }
  if (token.kind == kStmReal) *out = token.value;
  return token.kind == kStmReal;
}

bool GetFloatFromStmToken(const _t_StmToken& token, float* out) {
  if (token.kind == kStmInteger) *out = static_cast<float>(token.value);
  if (token.kind == kStmReal) *out = static_cast<float>(token.value) / 65536.0f;
  return token.kind == kStmInteger || token.kind == kStmReal;
}

std::int32_t StmMemoryRead(void* context, void* buffer, std::int32_t count) {
  auto& memory = *static_cast<StmMemory*>(context);
  const std::int32_t size = std::min(count, memory.left);
  if (size > 0) std::memcpy(buffer, memory.data, static_cast<std::size_t>(size));
  memory.data += size;
  memory.left -= size;
  return size;
}

std::int32_t StmHostStreamRead(void* hostStream, void* buffer, std::int32_t count) {
  return HostStreamRead(buffer, 1, count, static_cast<HostStream>(hostStream));
}
