#pragma once
#include <string>
#include <string_view>

#include "host/types.h"

/// Splits the decoded text of a content stream into the words that marked content is written with. Anything
/// but a stream is empty. Host errors pass to the caller's frame.
class StreamParser {
 public:
  explicit StreamParser(ObxObj stream);

  /// The next word, or "" at the end.
  std::string_view GetNextToken();
  /// Skips to behind the text.
  void ReadUntilToken(std::string_view text);
  std::size_t Position() const { return m_position; }
  const std::string& Text() const { return m_text; }

 private:
  std::string m_text;
  std::size_t m_position = 0;
};
