/*
 * Turns lines and runs into the text, boxes and fonts that the link finders compare, with an empty
 * value where there is nothing to read.
 */
#include "ks/links/link_text.h"

#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/links/page_number_util.h"
#include "ks/text/lines/line_tools.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace links {

bool ContainsAny(const Text& text, std::initializer_list<const char*> patterns) {
  return std::any_of(patterns.begin(), patterns.end(), [&](const char* p) { return Contains(text, p); });
}

Text ToNarrow(const WideText& text) {
  Text out;
  zqPageNumberUtil::ConvertUniPNToWinPN(text, out);
  return out;
}

Text DbgUnicodeStr(const WideText& text) { return ToUTF8(text); }

bool IsFarEastPage(zqCSO& page) { return page.HasGlyphType(zqGlyphsFarEast); }

Text TextOf(const zqCSO& object, bool farEast) {
  return farEast ? ToUTF8(WideTextOf(object)) : NarrowTextOf(object);
}

zqRect TextBox(zqTextLine& line, int32_t start, int32_t count, bool unicode) {
  zqRect box;
  // A count of 0 or less never reaches the line, and a failed calculation drops whatever it left
  // in the box.
  return count > 0 && line.CalculateTextBBox(box, start, count, unicode) ? box : zqRect();
}

bool IsInParagraph(const zqCSO& line) {
  return line.Parent() != nullptr && line.Parent()->IsOfType(zqTypeParagraph);
}

std::vector<zqTextLine*> ParagraphLines(zqCSO& page) {
  std::vector<zqTextLine*> lines = zqLinesOf(page);
  // The parent test comes first and looks at the direct parent alone, so a line nested deeper in a
  // paragraph is left out.
  std::erase_if(lines, [](zqTextLine* line) { return !IsInParagraph(*line) || !IsUpright(*line); });
  return lines;
}

Font::Font(const zqTextRun* run) {
  // The defaults stay, so two fonts made without a run compare as equal.
  if (run == nullptr) return;
  name = run->Font();
  size = run->m_vSize;
}

}  // namespace links
