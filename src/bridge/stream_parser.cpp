/*
 * Cuts content stream text into tokens in one forward pass. GetNextToken passes over blanks and
 * comments and leaves the position behind the token it returns. SkipInlineImage goes on from that
 * same position, so it must be called right after "BI" was read, before image bytes are taken for
 * tokens.
 */
#include "bridge/stream_parser.h"

#include <algorithm>

bool StreamParser::IsSpace(char c) {
  return c == ' ' || c == '\n' || c == '\r' || c == '\t' || c == '\f' || c == '\0';
}

bool StreamParser::IsDelimiter(char c) {
  return c == '(' || c == ')' || c == '<' || c == '>' || c == '[' || c == ']' || c == '{' || c == '}' ||
         c == '/' || c == '%';
}

std::string_view StreamParser::GetNextToken() {
  const std::size_t size = m_text.size();
  std::size_t at = m_position;
  for (; at < size && (IsSpace(m_text[at]) || m_text[at] == '%'); ++at) {
    if (m_text[at] == '%')
      while (at + 1 < size && m_text[at + 1] != '\n' && m_text[at + 1] != '\r') ++at;
  }
  const std::size_t start = m_position = at;
  if (at == size) return {};

  const char c = m_text[at++];
  if (c == '(') {
    // Nested brackets count unless a backslash stands before them; an unclosed string runs to the
    // end. A backslash as the last byte carries the position one past the size, which the minimum
    // below takes back.
    for (int depth = 1; at < size && depth > 0; ++at) {
      if (m_text[at] == '\\')
        ++at;
      else if (m_text[at] == '(')
        ++depth;
      else if (m_text[at] == ')')
        --depth;
    }
  } else if ((c == '<' || c == '>') && at < size && m_text[at] == c) {
    ++at;
  } else if (c == '<') {
    // Without a closing bracket find gives npos, and the token takes the rest of the text.
    at = std::min(m_text.find('>', at), size - 1) + 1;
  } else if (c == '/' || !IsDelimiter(c)) {
    while (at < size && !IsSpace(m_text[at]) && !IsDelimiter(m_text[at])) ++at;
  }
  m_position = std::min(at, size);
  return m_text.substr(start, m_position - start);
}

void StreamParser::SkipInlineImage() {
  for (std::string_view token = GetNextToken(); token != "ID"; token = GetNextToken())
    if (token.empty()) return;
  // The data may hold the letters as well. The real "EI" stands alone, and operators or operands follow.
  for (std::size_t at = m_position; (at = m_text.find("EI", at)) != std::string_view::npos; ++at) {
    if (!IsSpace(m_text[at - 1]) && m_text[at - 1] != '>') continue;
    if (at + 2 < m_text.size() && !IsSpace(m_text[at + 2])) continue;
    // Up to four words within the next 200 bytes are tried. A byte outside printable ASCII shows
    // that the letters belong to the image data; a bracket or a name ends the test in favour of
    // the match.
    StreamParser after(m_text.substr(at + 2, 200));
    bool readable = true;
    for (int i = 0; i < 4 && readable; ++i) {
      const std::string_view word = after.GetNextToken();
      if (word.empty() || IsDelimiter(word[0])) break;
      readable = std::all_of(word.begin(), word.end(), [](char c) { return c > ' ' && c < 127; });
    }
    if (!readable) continue;
    m_position = at + 2;
    return;
  }
  m_position = m_text.size();
}

std::string StreamName(std::string_view name) {
  std::string text = "/";
  for (const char c : name) {
    // Other bytes become two hex digits behind a number sign: "A B" is written "/A#20B".
    if (c > ' ' && c < 127 && c != '#' && !StreamParser::IsDelimiter(c)) {
      text += c;
    } else {
      constexpr char digits[] = "0123456789ABCDEF";
      const auto byte = static_cast<unsigned char>(c);
      text += {'#', digits[byte >> 4], digits[byte & 15]};
    }
  }
  return text;
}
