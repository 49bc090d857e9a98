#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "host/types.h"

/// Marked content that has an "MCID" or, as an artifact, an "ID". All places count bytes from the start of
/// the stream's text; 0 is none.
struct MCCTokenObj {
  std::size_t offset = 0;  ///< of its tag's slash
  std::size_t tagEnd = 0;
  std::size_t pairOffset = 0;  ///< of the entry with the number, key and value
  std::size_t pairEnd = 0;
  std::size_t end = 0;      ///< behind its operator
  std::size_t closing = 0;  ///< of its "EMC"; none when that stands in another stream
  int32_t mcid = -1;
};

/// The decoded text of one content stream, and where marked content stands in it.
///
/// Edits keep the two in step and leave every other byte as it is. They never move anything that is painted:
/// what stands before it sets its font, colour and place.
class StreamObj {
 public:
  explicit StreamObj(std::string text);

  const std::string& Text() const { return m_text; }
  /// In the order in which it begins.
  const std::vector<MCCTokenObj>& MarkedContent() const { return m_marks; }
  std::vector<MCCTokenObj>& MarkedContent() { return m_marks; }
  /// The first one with the number; null when there is none.
  MCCTokenObj* Find(int32_t mcid);

  /// Tags are given with their slash.
  void Rename(MCCTokenObj& mark, std::string_view tag);
  /// Also puts the properties in the place of the number.
  void Replace(MCCTokenObj& mark, std::string_view tag, std::string_view properties);
  /// Lets the first one end where the second one did. False, and nothing changed, unless the second one
  /// follows at once. Marked content found before may have moved afterwards.
  bool Combine(MCCTokenObj& first, MCCTokenObj& second);
  /// Whether its properties say more than the number.
  bool SaysMore(const MCCTokenObj& mark) const;
  /// Whether other marked content ends right before its own end. Some readers take that for the end of both.
  bool EndsWithAnother(const MCCTokenObj& mark) const;
  /// Blanks the number; the marked content stays.
  void RemoveNumber(MCCTokenObj& mark);
  /// Blanks the numbers of all artifacts.
  void RemoveArtifactIDs();

  ObxObj m_object{};       ///< the stream that the text came from
  bool m_changed = false;  ///< since then

 private:
  void Exchange(std::size_t from, std::size_t to, std::string_view text);

  std::string m_text;
  std::vector<MCCTokenObj> m_marks;
};
