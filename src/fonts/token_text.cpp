#include "fonts/token_text.h"

#include <algorithm>
#include <cinttypes>
#include <limits>

#include "fonts/cff_tokens.h"
#include "fonts/ps_tokens.h"
#include "fonts/streams.h"
#include "host/objects.h"

namespace {

template <class... Args>
std::string format(const char* pattern, Args... args) {
  char text[64];
  std::snprintf(text, sizeof text, pattern, args...);
  return text;
}

/// Five decimals that give the same 16-bit fraction when they are read again, the even ones where two do.
std::int32_t decimalsOf(std::int32_t fraction) {
  const auto back = [](std::int32_t decimals) { return (decimals * 2048 + 1562) / 3125; };
  const std::int32_t decimals = (fraction * 3125 + 1024) >> 11;
  if (decimals % 2 == 0) return decimals;
  if (back(decimals - 1) == fraction) return decimals - 1;
  return back(decimals + 1) == fraction ? decimals + 1 : decimals;
}

std::string fixedText(std::int32_t value) {
  const std::int64_t size = value < 0 ? -std::int64_t{value} : value;
  const auto fraction = static_cast<std::int32_t>(size & 0xFFFF);
  std::string text = format("%s%" PRId64 ".%05d", value < 0 ? "-" : "", size >> 16, decimalsOf(fraction));
  text.erase(text.find_last_not_of('0') + 1);
  if (text.back() == '.') text.pop_back();
  return text;
}

std::string charstringText(const std::string& bytes) {
  constexpr std::size_t kLongest = 400;
  _t_CSTokenizer tokenizer = CreateCSTokenizer(reinterpret_cast<const std::uint8_t*>(bytes.data()),
                                               static_cast<std::int32_t>(bytes.size()));
  std::string text;
  for (_t_CSToken token;;) {
    const std::int32_t status = NextCSToken(&tokenizer, &token);
    if (status == kCFFAtEnd) return text;
    if (status == kCFFUnknownOperator) return text + "**CSUnknownOp ";
    if (status == kCFFUnterminated) return text + "**CSUnterminated ";
    std::string piece = token.kind == kCFFNumber ? format("%d ", token.value) : std::string(token.text) + " ";
    if (token.kind == kCFFMask) {
      for (std::int32_t i = std::min((tokenizer.stems + 7) / 8, 4) - 1; i >= 0; --i) {
        piece += format("%02x ", static_cast<std::uint32_t>(token.value) >> (8 * i) & 0xFF);
      }
    }
    if (text.size() + piece.size() > kLongest) return text + "**CSLine>400 ";
    text += piece;
  }
}

const char* endText(std::int32_t status) {
  switch (status) {
    case 1:
      return "EOF ";
    case -4:
      return "**StmTokenTooLong ";
    case -5:
      return "**UnterminatedString ";
    case -6:
      return "**BadCharInHexString ";
    case -11:
      return "**InlineImageFilterBadParse ";
    case -12:
      return "**InlineImageFilterNotPDF10 ";
    case -13:
      return "**InlineImage_NoWidthHeightBitsPer ";
    case -14:
      return "**InlineImage_MissingEI ";
    case -15:
      return "**InlineImage_BadAscii85Termination ";
    default:
      return "**NextStmToken_??? ";
  }
}

}  // namespace

std::string FormatPSString(std::string_view bytes) {
  std::string text = "(";
  for (const char c : bytes) {
    if (c == '\r') {
      text += "\\r";
    } else if (c == '\n') {
      text += "\\n";
    } else {
      if (c == '(' || c == ')' || c == '\\') text += '\\';
      text += c;
    }
  }
  return text + ")";
}

std::string OutputToken(const _t_StmToken& token) {
  switch (token.kind) {
    case kStmInteger:
      return format("%d", token.value);
    case kStmReal:
      return fixedText(token.value);
    case kStmBoolean:
      return token.value != 0 ? "true" : "false";
    case kStmString:
      return FormatPSString(token.text);
    case kStmCharstring:
      return charstringText(token.text);
    case kStmOperator:
    case kStmName:
    case kStmComment:
    case kStmDictOpen:
    case kStmDictClose:
    case kStmArrayOpen:
    case kStmArrayClose:
    case kStmInlineImage:
      return token.text;
    default:
      return format(" **Unknown??? %02x ", token.kind);
  }
}

bool TokenNeedsBlank(std::uint8_t previousKind, std::uint8_t kind) {
  return previousKind >= 1 && previousKind <= 5 && kind <= 5;
}

void DumpStream(std::FILE* file, ObxObj stream) {
  const OpenStream source(HostStreamOpenDecoded(stream, kHostStreamDecoded));
  const auto tokenizer = CreateStmTokenizer(StmHostStreamRead, source.get());
  _t_StmToken window[8];
  unsigned newest = 0;
  std::int32_t keyLength = 4, status = kStmOk;
  for (;; ++newest) {
    _t_StmToken& token = window[newest % 8];
    const _t_StmToken& before = window[(newest + 7) % 8];
    status = NextStmToken(tokenizer.get(), &token);
    if (status != kStmOk) break;
    if (TokenNeedsBlank(before.kind, token.kind)) std::fputc(' ', file);
    const std::string text = OutputToken(token);
    std::fwrite(text.data(), 1, text.size(), file);
    if (token.kind != kStmOperator) continue;
    if (token.text == "closefile") {
      status = kStmAtEnd;
      break;
    }
    if (token.text == "def" && before.kind == kStmInteger && window[(newest + 6) % 8].text == "/lenIV") {
      keyLength = before.value;
    } else if (token.text == "eexec") {
      SetEExecDecrypt(tokenizer.get(), std::numeric_limits<std::int32_t>::max(), 4);
    } else if ((token.text == "RD" || token.text == "-|") && before.kind == kStmInteger) {
      SetCharstringDecrypt(tokenizer.get(), before.value, keyLength);
    }
  }
  std::fputs(endText(status), file);
}

void DumpStreamHex(std::FILE* file, ObxObj stream) {
  constexpr std::int32_t kLine = 64;
  std::fputs("offset ", file);
  for (int column = 0; column < 2 * kLine; ++column) std::fputc(column % 8 == 0 ? '|' : ' ', file);
  std::fputc('\n', file);
  const OpenStream source(HostStreamOpenDecoded(stream, kHostStreamDecoded));
  std::uint8_t line[kLine];
  std::int32_t offset = 0;
  for (std::int32_t count; (count = HostStreamRead(line, 1, kLine, source.get())) > 0; offset += count) {
    std::fprintf(file, "%06x ", static_cast<std::uint32_t>(offset));
    for (std::int32_t i = 0; i < count; ++i) std::fprintf(file, "%02x", line[i]);
    std::fputs("\n       ", file);
    for (std::int32_t i = 0; i < count; ++i)
      std::fprintf(file, "%c ", line[i] >= '!' && line[i] <= '}' ? line[i] : ' ');
    std::fputc('\n', file);
  }
}
