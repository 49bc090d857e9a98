#pragma once
#include <algorithm>
#include <cstdint>
#include <initializer_list>
#include <string_view>
#include <vector>

#include "foundation/rect.h"
#include "foundation/tmpstr.h"
#include "ks/common/texts.h"

class zqCSO;
class zqTextLine;
class zqTextRun;

// How the link finders read a page: its lines, their text and their first fonts. On a page with far-east
// characters a Text is UTF-8, else it is the 8-bit text.

namespace links {

using Text = zqTmpStr<char>;
using WideText = zqTmpStr<wchar_t>;

template <class T>
bool IsEmpty(const zqTmpStr<T>& text) {
  return text.length() == 0;
}
/// The characters from one position up to another; either may lie outside the text.
template <class T>
zqTmpStr<T> Part(const zqTmpStr<T>& text, int32_t from, int32_t to = INT32_MAX) {
  return from < std::min(to, text.length()) ? zqTmpStr<T>(text, from, to) : zqTmpStr<T>();
}

// Searches take no notice of case. They answer a position, or -1.
template <class T>
int32_t Find(const zqTmpStr<T>& text, const std::type_identity_t<zqTmpStr<T>>& pattern, int32_t from = 0) {
  int32_t at = 0;
  return text.ContainsStr(pattern, from, &at, false) ? at : -1;
}
template <class T>
int32_t FindLast(const zqTmpStr<T>& text, const std::type_identity_t<zqTmpStr<T>>& pattern) {
  int32_t last = -1;
  for (int32_t at = Find(text, pattern); at >= 0; at = Find(text, pattern, at + 1)) last = at;
  return last;
}
template <class T>
bool Contains(const zqTmpStr<T>& text, const std::type_identity_t<zqTmpStr<T>>& pattern) {
  return Find(text, pattern) >= 0;
}
bool ContainsAny(const Text& text, std::initializer_list<const char*> patterns);

/// The 8-bit form, in which full-width digits are plain ones.
Text ToNarrow(const WideText& text);

bool IsFarEastPage(zqCSO& page);
Text TextOf(const zqCSO& object, bool farEast);

/// The box of some characters of the line; unset when they have none.
zqRect TextBox(zqTextLine& line, int32_t start, int32_t count, bool unicode = false);

bool IsInParagraph(const zqCSO& line);
/// The upright text lines that are kids of a paragraph, in document order.
std::vector<zqTextLine*> ParagraphLines(zqCSO& page);

struct Font {
  Font() = default;
  /// No run has no name, and size 0.
  explicit Font(const zqTextRun* run);
  bool operator==(const Font& other) const { return size == other.size && name == other.name; }

  Text name;
  float size = 0;  ///< points
};

/// For other callers: a look at wide text in the debugger.
Text DbgUnicodeStr(const WideText& text);

}  // namespace links
