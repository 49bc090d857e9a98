/*
 * Decides which paragraphs keep their line breaks. Process first tries the pitch of the font and
 * the share of lines with leaders. It goes on to the geometry of the lines only when no format
 * mark is set and the text is aligned at its start, end or centre. The geometric test also yields
 * the margins, which are stored whether or not it succeeds. A paragraph that passes it hands its
 * mark on to neighbours set alike.
 */
#include "ks/text/paragraphs/fixed_format.h"

#include <algorithm>
#include <cmath>

#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/text/lines/line_tools.h"
#include "model/paragraph.h"
#include "model/struct_data_records.h"
#include "model/text_line.h"

namespace {

constexpr uint32_t kAnyFormat = 0xFF;
constexpr int64_t kLeaderLinesPercent = 75;
constexpr float kNoIndent = 5;

bool HasLeader(const zqTextLine* line) {
  zqTmpStr<char> text = NarrowTextOf(*line);
  return text.ContainsStr(".......");
}

/// The place along the line that its alignment goes by.
float AlignedAt(zqParagraph& paragraph) {
  const zqAlign align = paragraph.m_horzAlign;
  return static_cast<float>(align == zqAlignStart ? paragraph.Start()
                            : align == zqAlignEnd ? paragraph.End()
                                                  : paragraph.Center());
}

/// Paragraphs next to a formatted one that are set just like it are the other stanzas of the same block.
void MarkNeighbours(zqParagraph& paragraph, zqTextLine& firstLine) {
  zqFontData font;
  if (!paragraph.GetDominantFont(&font)) return;
  // Half the height of the first line is the slack for indent, leading and aligned place alike:
  // with a line of 40 units, a difference of 20 still matches.
  const float tolerance = 0.5f * static_cast<float>(firstLine.Block());
  const auto close = [=](float a, float b) { return std::fabs(a - b) <= tolerance; };
  const auto isAlike = [&](zqParagraph& other) {
    zqFontData its;
    return !other.IsFormattedText(kAnyFormat) && other.Orientation(false) == paragraph.Orientation(false) &&
           other.WritingMode() == paragraph.WritingMode() && other.m_horzAlign == paragraph.m_horzAlign &&
           other.m_isListItem == paragraph.m_isListItem && close(other.m_indent, paragraph.m_indent) &&
           close(other.m_leading, paragraph.m_leading) && close(AlignedAt(other), AlignedAt(paragraph)) &&
           other.GetDominantFont(&its) && its.fontIndex == font.fontIndex && its.vSize == font.vSize;
  };
  for (const bool forward : {false, true}) {
    // Each direction starts again from the paragraph and ends at the first sibling that is no
    // paragraph, is set otherwise or already has a mark; what lies beyond it is not reached.
    for (zqCSO* at = &paragraph; (at = forward ? at->Next() : at->Prev()) != nullptr;) {
      if (!at->IsOfType(zqTypeParagraph) || !isAlike(*static_cast<zqParagraph*>(at))) break;
      static_cast<zqParagraph*>(at)->MarkAsFormattedText(zqFormatLayout);
    }
  }
}

}  // namespace

zqFixedFormat::zqFixedFormat(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  SetProcessingOption(zqOptionNoLayoutAttributes);
  m_changes[zqModifyChanged] = zqTypeTextRun;
  m_changes[zqModifyContainer] = zqTypeParagraph;
}

bool zqFixedFormat::ShouldProcess(zqCSO*) { return RecognitionMode() != zqModeForm; }

bool zqFixedFormat::Process(zqCSO* object) {
  auto& paragraph = *static_cast<zqParagraph*>(object);
  // Far Eastern glyphs commonly share one width, so an even pitch says little about such text.
  if (!paragraph.HasGlyphType(zqGlyphsFarEast) && paragraph.IsMonospaced())
    paragraph.MarkAsFormattedText(zqFormatPitch);
  const std::vector<zqTextLine*> lines = zqLinesOf(paragraph);
  // Strictly more than three quarters must have leaders: 3 lines of 4 give 300 against 300 and
  // fail, 4 of 5 give 400 against 375 and pass. Without lines, 0 against 0 marks nothing.
  if (100 * std::count_if(lines.begin(), lines.end(), HasLeader) > kLeaderLinesPercent * std::ssize(lines))
    paragraph.MarkAsFormattedText(zqFormatLeaders);

  const zqAlign align = paragraph.m_horzAlign;
  // A mark set above, or one from before, ends the work here, and so does justified text; both
  // keep the margins they have.
  if (paragraph.IsFormattedText(kAnyFormat) ||
      (align != zqAlignStart && align != zqAlignCenter && align != zqAlignEnd))
    return true;
  // The ragged side has no margin, unless the lines show one.
  int32_t left = align == zqAlignEnd ? 0 : zqClampCoord(double{paragraph.m_leftMargin});
  int32_t right = align == zqAlignStart ? 0 : zqClampCoord(double{paragraph.m_rightMargin});
  const bool fixed = paragraph.IsFixedFormat(&left, &right, align != zqAlignCenter, nullptr, nullptr);
  paragraph.SetLeftMargin(static_cast<float>(left), true);
  paragraph.SetRightMargin(static_cast<float>(right), true);
  if (fixed && std::fabs(paragraph.m_indent) < kNoIndent && lines.size() > 1) {
    paragraph.MarkAsFormattedText(zqFormatLayout);
    MarkNeighbours(paragraph, *lines.front());
  }
  return true;
}
