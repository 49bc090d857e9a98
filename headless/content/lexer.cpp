#include "headless/content/lexer.h"

#include <algorithm>

namespace headless {
namespace {

/// No operator takes more; what is beyond them is left out, as viewers do.
constexpr std::size_t kMostOperands = 64;

int hexDigit(char c) {
  if (c >= '0' && c <= '9') return c - '0';
  if (c >= 'a' && c <= 'f') return c - 'a' + 10;
  if (c >= 'A' && c <= 'F') return c - 'A' + 10;
  return -1;
}

/// Whether the first operators are words. Strings before them may hold any bytes.
bool isContent(std::string_view text) {
  ContentLexer lexer(text);
  for (int i = 0; i < 4 && lexer.next(); ++i)
    for (const char c : lexer.op())
      if (c <= ' ' || c >= 127) return false;
  return true;
}

/// Whether the first operator is one that usually comes after an image, or none is left.
bool isAfterImage(std::string_view text) {
  ContentLexer lexer(text);
  if (!lexer.next()) return std::all_of(text.begin(), text.end(), ContentLexer::isSpace);
  return lexer.op() == "Q" || lexer.op() == "EMC" || lexer.op() == "q" || lexer.op() == "BI";
}

}  // namespace

std::size_t findImageEnd(std::string_view data, std::size_t from) {
  for (std::size_t at = from; (at = data.find("EI", at)) != std::string_view::npos; ++at) {
    if (at + 2 < data.size() && !ContentLexer::isSpace(data[at + 2])) continue;
    const bool alone = at == from || ContentLexer::isSpace(data[at - 1]) || data[at - 1] == '>';
    const std::string_view after = data.substr(at + 2, 200);
    if (isContent(after) && (alone || isAfterImage(after))) return at;
  }
  return std::string_view::npos;
}

void ContentLexer::skipSpace() {
  while (at_ < data_.size()) {
    if (isSpace(data_[at_])) {
      ++at_;
    } else if (data_[at_] == '%') {
      while (at_ < data_.size() && data_[at_] != '\n' && data_[at_] != '\r') ++at_;
    } else {
      return;
    }
  }
}

bool ContentLexer::next() {
  operands_.clear();
  items_.clear();
  bytes_.clear();
  for (;;) {
    skipSpace();
    if (at_ >= data_.size()) return false;
    Operand operand;
    operand.from = at_;
    if (readOperand(operand)) {
      operand.to = at_;
      if (operands_.size() < kMostOperands) operands_.push_back(operand);
      continue;
    }
    opFrom_ = at_;
    while (at_ < data_.size() && !isSpace(data_[at_]) && !isDelimiter(data_[at_])) ++at_;
    if (at_ > opFrom_) return true;
    damaged_ = damaged_ || data_[at_] != ')';  // a stray bracket
    ++at_;
  }
}

bool ContentLexer::readOperand(Operand& out) {
  const char c = data_[at_];
  const char after = at_ + 1 < data_.size() ? data_[at_ + 1] : '\0';
  if ((c >= '0' && c <= '9') || c == '-' || c == '+' || c == '.') {
    readNumber(out);
  } else if (c == '/') {
    readName(out);
  } else if (c == '(') {
    readString(out);
  } else if (c == '<' && after == '<') {
    out.kind = Operand::dictionary;
    skipDictionary();
  } else if (c == '<') {
    readHex(out);
  } else if (c == '[') {
    readArray(out);
  } else {
    if (c != 't' && c != 'f' && c != 'n') return false;
    for (const std::string_view word : {"true", "false", "null"}) {
      if (data_.substr(at_, word.size()) != word) continue;
      const std::size_t end = at_ + word.size();
      if (end < data_.size() && !isSpace(data_[end]) && !isDelimiter(data_[end])) continue;
      at_ = end;
      out.kind = Operand::other;
      return true;
    }
    return false;
  }
  return true;
}

void ContentLexer::readNumber(Operand& out) {
  out.kind = Operand::number;
  const bool negative = data_[at_] == '-';
  if (data_[at_] == '-' || data_[at_] == '+') ++at_;
  double value = 0;
  while (at_ < data_.size() && data_[at_] >= '0' && data_[at_] <= '9')
    value = value * 10 + (data_[at_++] - '0');
  if (at_ < data_.size() && data_[at_] == '.') {
    ++at_;
    double digits = 0, scale = 1;
    for (; at_ < data_.size(); ++at_) {
      const char c = data_[at_];
      if (c == '-') continue;  // "12.-5": viewers pass over the sign
      if (c < '0' || c > '9') break;
      if (scale > 1e17) continue;
      digits = digits * 10 + (c - '0');
      scale *= 10;
    }
    value += digits / scale;
  }
  if (value > 1e30) value = 1e30;
  out.value = negative ? -value : value;
}

void ContentLexer::readName(Operand& out) {
  out.kind = Operand::name;
  out.begin = bytes_.size();
  for (++at_; at_ < data_.size() && !isSpace(data_[at_]) && !isDelimiter(data_[at_]); ++at_) {
    if (data_[at_] == '#' && at_ + 2 < data_.size() && hexDigit(data_[at_ + 1]) >= 0 &&
        hexDigit(data_[at_ + 2]) >= 0) {
      bytes_ += static_cast<char>(hexDigit(data_[at_ + 1]) * 16 + hexDigit(data_[at_ + 2]));
      at_ += 2;
    } else {
      // The library keeps a stray # as a zero byte, in the keys of dictionaries as well.
      bytes_ += data_[at_] == '#' ? '\0' : data_[at_];
    }
  }
  out.end = bytes_.size();
}

void ContentLexer::readString(Operand& out) {
  out.kind = Operand::string;
  const auto isPlain = [](char c) { return c != ')' && c != '(' && c != '\\' && c != '\r'; };
  const char* const text = data_.data() + at_ + 1;
  const char* const end = std::find_if_not(text, data_.data() + data_.size(), isPlain);
  if (end != data_.data() + data_.size() && *end == ')') {
    out.verbatim = true;
    out.begin = at_ + 1;
    out.end = static_cast<std::size_t>(end - data_.data());
    at_ = out.end + 1;
    return;
  }
  out.begin = bytes_.size();
  int depth = 1;
  for (++at_; at_ < data_.size(); ++at_) {
    char c = data_[at_];
    if (c == '(') {
      ++depth;
    } else if (c == ')') {
      if (--depth == 0) break;
    } else if (c == '\r') {
      if (at_ + 1 < data_.size() && data_[at_ + 1] == '\n') ++at_;
      c = '\n';
    } else if (c == '\\') {
      if (++at_ >= data_.size()) break;
      c = data_[at_];
      if (c >= '0' && c <= '7') {
        int value = c - '0';
        for (int i = 0; i < 2 && at_ + 1 < data_.size() && data_[at_ + 1] >= '0' && data_[at_ + 1] <= '7';
             ++i)
          value = value * 8 + (data_[++at_] - '0');
        c = static_cast<char>(value);
      } else if (c == '\r' || c == '\n') {
        if (c == '\r' && at_ + 1 < data_.size() && data_[at_ + 1] == '\n') ++at_;
        continue;
      } else {
        c = c == 'n' ? '\n' : c == 'r' ? '\r' : c == 't' ? '\t' : c == 'b' ? '\b' : c == 'f' ? '\f' : c;
      }
    }
    bytes_ += c;
  }
  damaged_ = damaged_ || at_ >= data_.size();
  if (at_ < data_.size()) ++at_;
  out.end = bytes_.size();
}

void ContentLexer::readHex(Operand& out) {
  out.kind = Operand::string;
  out.begin = bytes_.size();
  int high = -1;
  for (++at_; at_ < data_.size() && data_[at_] != '>'; ++at_) {
    const int digit = hexDigit(data_[at_]);
    if (digit < 0) continue;
    if (high < 0) {
      high = digit;
    } else {
      bytes_ += static_cast<char>(high * 16 + digit);
      high = -1;
    }
  }
  if (high >= 0) bytes_ += static_cast<char>(high * 16);
  damaged_ = damaged_ || at_ >= data_.size();
  if (at_ < data_.size()) ++at_;
  out.end = bytes_.size();
}

void ContentLexer::readArray(Operand& out) {
  out.kind = Operand::array;
  out.begin = items_.size();
  ++at_;
  // An array inside an array is never an operand of its own; its members go with the outer one's.
  for (int depth = 1; depth > 0;) {
    skipSpace();
    if (at_ >= data_.size()) {
      damaged_ = true;
      break;
    }
    if (data_[at_] == ']') {
      --depth;
      ++at_;
    } else if (data_[at_] == '[') {
      ++depth;
      ++at_;
    } else {
      Operand item;
      item.from = at_;
      if (!readOperand(item)) {
        // An operator inside an array: most likely the bracket was never closed.
        damaged_ = true;
        ++at_;
        continue;
      }
      item.to = at_;
      items_.push_back(item);
    }
  }
  out.end = items_.size();
}

void ContentLexer::skipDictionary() {
  Operand scratch;
  const std::size_t kept = bytes_.size();
  for (int depth = 0;;) {
    skipSpace();
    if (at_ >= data_.size()) {
      damaged_ = true;
      break;
    }
    const char c = data_[at_], after = at_ + 1 < data_.size() ? data_[at_ + 1] : '\0';
    if (c == '<' && after == '<') {
      ++depth;
      at_ += 2;
    } else if (c == '>' && after == '>') {
      at_ += 2;
      if (--depth == 0) break;
    } else if (c == '(') {
      readString(scratch);
    } else if (c == '<') {
      readHex(scratch);
    } else {
      ++at_;
    }
    bytes_.resize(kept);
  }
}

}  // namespace headless
