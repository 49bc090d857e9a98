#pragma once
#include <cstddef>
#include <string>
#include <string_view>

/// Splits the text of a content stream into tokens. It knows strings, comments and inline images, so that
/// nothing in them is taken for an operator. No input makes it fail.
class StreamParser {
 public:
  explicit StreamParser(std::string_view text) : m_text(text) {}

  /// The next token as it is written, a part of the text: a name with its slash, a string with its brackets,
  /// a bracket ("<<" and ">>" are one), or a word. Empty at the end.
  std::string_view GetNextToken();
  /// Behind "BI": goes on behind the "EI" of the image.
  void SkipInlineImage();
  /// Where the token begins in the text.
  std::size_t OffsetOf(std::string_view token) const {
    return static_cast<std::size_t>(token.data() - m_text.data());
  }

  static bool IsSpace(char c);
  static bool IsDelimiter(char c);

 private:
  std::string_view m_text;
  std::size_t m_position = 0;
};

/// The name as a content stream writes it, with its slash.
std::string StreamName(std::string_view name);
