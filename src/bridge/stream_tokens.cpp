/*
 * Finds the numbered marked content in a content stream's text and edits it in place. The
 * constructor reads the text once and notes byte places, pairing openings with their "EMC" through
 * a stack. The edits work from those places: Exchange moves the ones behind a change, while
 * RemoveNumber keeps the length of the text, so that none has to move.
 */
#include "bridge/stream_tokens.h"

#include <algorithm>
#include <charconv>

#include "bridge/stream_parser.h"

namespace {

/// Behind the opening bracket of a dictionary or array: goes on behind the closing one.
void skipToEnd(StreamParser& parser) {
  for (int64_t depth = 1; depth > 0;) {
    const std::string_view token = parser.GetNextToken();
    if (token.empty()) return;
    if (token == "<<" || token == "[") ++depth;
    if (token == ">>" || token == "]") --depth;
  }
}

/// Behind "<<": looks for the number among the properties. An "MCID" counts more than an "ID".
void readProperties(StreamParser& parser, MCCTokenObj& mark) {
  for (;;) {
    const std::string_view key = parser.GetNextToken();
    if (key.empty() || key == ">>") return;
    if (key[0] != '/') continue;
    const std::string_view value = parser.GetNextToken();
    if (value.empty() || value == ">>") return;
    if (value == "<<" || value == "[") {
      skipToEnd(parser);
      continue;
    }
    // An "ID" leaves the number at -1 and notes just the place of the pair. In "<</ID 4 /MCID 7>>"
    // the "MCID" takes over; in the other order the "ID" is passed over.
    int32_t number = -1;
    if (key == "/MCID") {
      const char* const end = value.data() + value.size();
      // The number must fill the whole token and not be negative: "12.5" and "-3" are passed over.
      const auto [stop, error] = std::from_chars(value.data(), end, number);
      if (error != std::errc() || stop != end || number < 0) continue;
    } else if (key != "/ID" || mark.mcid >= 0) {
      continue;
    }
    mark.mcid = number;
    mark.pairOffset = parser.OffsetOf(key);
    mark.pairEnd = parser.OffsetOf(value) + value.size();
  }
}

}  // namespace

StreamObj::StreamObj(std::string text) : m_text(std::move(text)) {
  constexpr std::size_t unnumbered = SIZE_MAX;
  std::vector<std::size_t> open;
  MCCTokenObj mark;  // the last name, with the properties behind it
  StreamParser parser(m_text);
  for (;;) {
    const std::string_view token = parser.GetNextToken();
    if (token.empty()) return;
    const std::size_t at = parser.OffsetOf(token);
    if (token[0] == '/') {
      // The last name before the operator is the tag. Names inside a property list do not get
      // here, as readProperties takes them.
      mark = {};
      mark.offset = at;
      mark.tagEnd = at + token.size();
      continue;
    }
    if (token == "<<") {
      readProperties(parser, mark);
      continue;
    }
    if (token == "BDC" || token == "BMC") {
      const bool numbered = mark.pairOffset != 0 && mark.tagEnd != 0;
      // The index is that of the record pushed below. Marked content without a number goes on the
      // stack too, so that its "EMC" does not close the one around it.
      open.push_back(numbered ? m_marks.size() : unnumbered);
      mark.end = at + token.size();
      if (numbered) m_marks.push_back(mark);
    } else if (token == "EMC" && !open.empty()) {
      if (open.back() != unnumbered) m_marks[open.back()].closing = at;
      open.pop_back();
    } else if (token == "BI") {
      parser.SkipInlineImage();
    }
    mark = {};
  }
}

MCCTokenObj* StreamObj::Find(int32_t mcid) {
  const auto found = std::find_if(m_marks.begin(), m_marks.end(),
                                  [&](const MCCTokenObj& mark) { return mark.mcid == mcid; });
  // A negative number finds nothing: records with an "ID" alone carry -1.
  return mcid < 0 || found == m_marks.end() ? nullptr : &*found;
}

void StreamObj::Exchange(std::size_t from, std::size_t to, std::string_view text) {
  m_text.replace(from, to - from, text);
  m_changed = true;
  // Behind the edit, which may be shorter than before: the difference wraps, and so does the sum.
  const std::size_t delta = text.size() - (to - from);
  // A place at the end of the exchanged part moves with it: "/P" at 10 to 12 made "/Span" puts
  // tagEnd at 15. The 0 for none lies before the edit and stays.
  for (MCCTokenObj& mark : m_marks)
    for (std::size_t* const place :
         {&mark.offset, &mark.tagEnd, &mark.pairOffset, &mark.pairEnd, &mark.end, &mark.closing})
      if (*place >= to) *place += delta;
}

void StreamObj::Rename(MCCTokenObj& mark, std::string_view tag) { Exchange(mark.offset, mark.tagEnd, tag); }

void StreamObj::Replace(MCCTokenObj& mark, std::string_view tag, std::string_view properties) {
  Exchange(mark.pairOffset, mark.pairEnd, properties);
  Rename(mark, tag);
  mark.pairOffset = mark.pairEnd = 0;
  mark.mcid = -1;
}

bool StreamObj::Combine(MCCTokenObj& first, MCCTokenObj& second) {
  if (first.closing == 0 || second.closing == 0 || first.closing > second.offset) return false;
  const std::size_t from = first.closing;
  // The 3 passes over the "EMC" itself. Anything but blanks from there to the second one's tag,
  // such as a painting operator, forbids the join.
  if (!std::all_of(m_text.begin() + static_cast<std::ptrdiff_t>(from + 3),
                   m_text.begin() + static_cast<std::ptrdiff_t>(second.offset), StreamParser::IsSpace))
    return false;
  // One space stays between what the two hold.
  const std::size_t to =
      second.end + (second.end < m_text.size() && StreamParser::IsSpace(m_text[second.end]));
  const std::string_view between = StreamParser::IsSpace(m_text[from - 1]) ? "" : " ";
  // The first one takes over the end before the edit, so that Exchange moves it too. Once the
  // record is erased, second no longer names it, which is why its places were read above.
  first.closing = second.closing;
  m_marks.erase(m_marks.begin() + (&second - m_marks.data()));
  Exchange(from, to, between);
  return true;
}

bool StreamObj::SaysMore(const MCCTokenObj& mark) const {
  std::string rest = m_text.substr(mark.tagEnd, mark.end - mark.tagEnd);
  // Without blanks, "<<>>BDC" is left when the number was the only entry. The mark must still have
  // its number, as the pair's place is counted from the tag's end here.
  rest.erase(mark.pairOffset - mark.tagEnd, mark.pairEnd - mark.pairOffset);
  std::erase_if(rest, StreamParser::IsSpace);
  return rest != "<<>>BDC";
}

bool StreamObj::EndsWithAnother(const MCCTokenObj& mark) const {
  std::string_view held = std::string_view(m_text).substr(0, mark.closing);
  while (!held.empty() && StreamParser::IsSpace(held.back())) held.remove_suffix(1);
  return held.ends_with("EMC");
}

void StreamObj::RemoveNumber(MCCTokenObj& mark) {
  m_text.replace(mark.pairOffset, mark.pairEnd - mark.pairOffset, mark.pairEnd - mark.pairOffset, ' ');
  m_changed = true;
  mark.pairOffset = mark.pairEnd = 0;
  mark.mcid = -1;
}

void StreamObj::RemoveArtifactIDs() {
  for (MCCTokenObj& mark : m_marks) {
    if (mark.pairOffset != 0 &&
        std::string_view(m_text).substr(mark.offset, mark.tagEnd - mark.offset) == "/Artifact")
      RemoveNumber(mark);
  }
}
