#pragma once
#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace headless {

/// An operand of a content stream. Names and strings stand decoded in the lexer's bytes, unless they are
/// written as they are; the members of an array in its items. Every operand also knows where it was written.
struct Operand {
  enum Kind : std::uint8_t { number, name, string, array, dictionary, other };
  Kind kind = other;
  bool verbatim = false;  ///< A string whose bytes are those of the stream.
  double value = 0;
  std::size_t begin = 0, end = 0;  ///< In bytes or items.
  std::size_t from = 0, to = 0;    ///< In the stream.
};

/// Cuts a content stream into operators with their operands. Reads broken numbers and names the way viewers
/// do. No input makes it fail or recurse.
class ContentLexer {
 public:
  explicit ContentLexer(std::string_view data) : data_(data) {}

  /// Moves to the next operator; false at the end. Operands that no operator follows are lost, as everywhere.
  bool next();

  std::string_view op() const { return data_.substr(opFrom_, at_ - opFrom_); }
  const std::vector<Operand>& operands() const { return operands_; }
  std::string_view text(const Operand& o) const {
    return (o.verbatim ? data_ : std::string_view(bytes_)).substr(o.begin, o.end - o.begin);
  }
  const Operand* items(const Operand& array) const { return items_.data() + array.begin; }
  std::string_view written(const Operand& o) const { return data_.substr(o.from, o.to - o.from); }

  std::size_t position() const { return at_; }
  std::size_t start() const { return opFrom_; }
  void moveTo(std::size_t position) { at_ = position < data_.size() ? position : data_.size(); }
  std::string_view data() const { return data_; }
  /// Whether a token was met that nobody can make sense of.
  bool damaged() const { return damaged_; }

  static bool isSpace(char c) {
    return c == ' ' || c == '\n' || c == '\r' || c == '\t' || c == '\f' || c == '\0';
  }
  static bool isDelimiter(char c) {
    return c == '(' || c == ')' || c == '<' || c == '>' || c == '[' || c == ']' || c == '{' || c == '}' ||
           c == '/' || c == '%';
  }

 private:
  void skipSpace();
  bool readOperand(Operand& out);  ///< False for an operator, which is left unread.
  void readNumber(Operand& out);
  void readName(Operand& out);
  void readString(Operand& out);
  void readHex(Operand& out);
  void readArray(Operand& out);
  void skipDictionary();

  std::string_view data_;
  std::size_t at_ = 0, opFrom_ = 0;
  std::vector<Operand> operands_, items_;
  std::string bytes_;
  bool damaged_ = false;
};

/// The place of the `EI` that ends the data: alone, and followed by what can be a content stream. Some
/// programs leave out the space before it; then the next word must be one that usually comes after an image.
/// npos when there is none.
std::size_t findImageEnd(std::string_view data, std::size_t from);

}  // namespace headless
