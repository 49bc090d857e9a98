/*
 * Judges from a paragraph's geometry and text whether its line breaks are deliberate, and keeps
 * them with line feeds where they are. IsFixedFormat walks the lines in pairs and asks
 * NextWordFitsOnLine about each break, handing on the margins that these calls narrow; the
 * collected counts then decide. IsTitleText looks for short centred text in large enough type and,
 * unlike IsFixedFormat, records its finding through MarkAsFormattedText. Alignment, margins and
 * m_linesCentred are read here and not computed, so they have to be set beforehand.
 */
#include <algorithm>
#include <vector>

#include "foundation/letter_case.h"
#include "model/obj_iter.h"
#include "model/paragraph.h"
#include "model/text_line.h"
#include "model/text_run.h"
#include "run/session.h"

namespace {

/// Whether the line's first letter is a capital.
bool BeginsWithCapital(const zqTextLine& line) {
  zqTmpStr<wchar_t> text;
  line.GetUnicodeString(text);
  text.StripLeadingSpaces();
  // Punctuation goes too, so a quoted or bracketed capital still counts; a line with nothing left
  // does not.
  text.StripLeadingPuncs();
  return text.length() != 0 && CaseOf(text[0]) == zqLetterCase::kCapital;
}

}  // namespace

void zqParagraph::MarkAsFormattedText(uint32_t bits) {
  const bool on = bits != 0;
  // A further reason for a paragraph that has one already only joins the mask, as its runs got
  // their line feeds with the first.
  if (on != (m_fixedFormat != 0)) {
    zqObjBag_It<zqCSO> lines(*this, zqTypeTextLine, zqTypeTextRun);
    while (zqCSO* line = lines++) {
      zqObjBag_It<zqCSO> runs(*line, zqTypeTextRun, 0, false);
      if (zqCSO* last = runs.current()) static_cast<zqTextRun*>(last)->AppendLineFeed(on);
    }
  }
  m_fixedFormat |= bits;
}

bool zqParagraph::IsMonospaced() {
  zqObjBag_It<zqCSO> runs(*this, zqTypeTextRun);
  while (zqCSO* run = runs++)
    if (!static_cast<zqTextRun*>(run)->m_fixedPitch) return false;
  return true;
}

bool zqParagraph::IsTitleText(int32_t minimumSize) {
  if (!m_linesCentred || !m_session) return false;
  const uint32_t numLines = NumDescendentsOfType(zqTypeTextLine);
  if (numLines == 0 || numLines > 3) return false;
  if (numLines == 1) {
    // One line is centred in itself; hold it against the column.
    zqRect flow;
    GetThreadRect(flow);
    if (std::abs(Center() - Center(&flow)) > 75) return false;
  }
  zqObjBag_It<zqCSO> runs(*this, zqTypeTextRun);
  while (zqCSO* object = runs++) {
    const auto* run = static_cast<const zqTextRun*>(object);
    const zqFontAttrsStruct* font = m_session->m_doc.CheckFontCache(run->m_fontId);
    if (!font) return false;
    // Capitals and fonts for display need less size to stand out.
    const zqTmpStr<wchar_t>& text = run->m_unicode;
    // With a minimum of 14 such a run passes from 10 up, as 14 * 75 / 100 is cut to 10, while
    // others need the full 14. One run that is too small is enough to fail.
    const bool standsOut =
        (font->host.flags & (kHostFontSymbolic | kHostFontScript | kHostFontAllCap)) != 0 ||
        std::none_of(text + 0, text + text.length(), IsNoCapital);
    if (run->m_vSize < static_cast<float>(standsOut ? minimumSize * 75 / 100 : minimumSize)) return false;
  }
  MarkAsFormattedText(zqFormatTitle);
  return true;
}

bool zqParagraph::NextWordFitsOnLine(bool compareCase, zqTextLine* line, zqTextLine* next, int32_t paraStart,
                                     int32_t paraEnd, int32_t flowStart, int32_t flowEnd, int32_t* left,
                                     int32_t* right, int32_t* room) {
  const zqRect* lineRect = line->GetRect(zqPathVisible);
  const int32_t before = Start(lineRect) - paraStart, behind = paraEnd - End(lineRect);
  // Room is taken where the alignment leaves it: on both sides of centred lines, before
  // end-aligned ones, behind all others.
  int32_t free = m_horzAlign == zqAlignCenter ? before + behind : m_horzAlign == zqAlignEnd ? before : behind;

  // The word ends at the first blank. Where lines do not begin like sentences, a short word alone says
  // little, so what follows it counts too.
  const int32_t skip = compareCase && !(BeginsWithCapital(*line) && BeginsWithCapital(*next)) ? 8 : 0;
  zqTmpStr<char> text;
  next->GetTextString(text);
  const char* const begin = text;
  const char* const end = begin + text.length();
  const char* word = std::find_if(begin, end, [](char c) { return c != ' '; });
  // In "to the station now" the search stops after "to" when nothing is skipped; with 8 it starts
  // inside "station" and takes in "to the station".
  const char* blank = end - word > skip ? std::find(word + skip, end, ' ') : end;
  int32_t count = text.length();
  if (blank != end) {
    // The count includes the blank, because a word that moves up needs a space before it. Where no
    // blank is found, the space width of a run is subtracted below instead.
    count = static_cast<int32_t>(blank - begin) + 1;
  } else {
    const zqCSO* run = next->FirstDescendentOfType(zqTypeTextRun);
    if (!run) return false;
    free -= static_cast<const zqTextRun*>(run)->m_spaceWidth;
  }
  zqRect box;
  if (!next->CalculateTextBBox(box, 0, count, false)) return false;
  free -= Inline(&box);
  const int32_t height = Block(&box);
  // Quarters of the word's height, rounded to the nearest: at height 200, 30 free gives (120 +
  // 100) / 200 = 1 and fits, 20 gives 0 and does not. The 64-bit product cannot overflow.
  const int32_t quarters = height <= 0 ? 10
                           : free <= 0 ? 0
                                       : zqClampCoord((int64_t{4} * free + height / 2) / height);
  const bool fits = quarters > 0;

  if (m_horzAlign == zqAlignStart && right) *right = std::min(*right, fits ? 0 : std::max(0, flowEnd - free));
  if (m_horzAlign == zqAlignEnd && left) *left = std::min(*left, fits ? 0 : std::max(0, flowStart - free));
  if (room) *room = quarters;
  return fits;
}

bool zqParagraph::IsFixedFormat(int32_t* left, int32_t* right, bool requireSentences, int32_t* matches,
                                int32_t* mismatches) {
  // Cleared before the first return, so a paragraph of one line reports 0 and 0; left and right
  // stay untouched then.
  if (matches) *matches = 0;
  if (mismatches) *mismatches = 0;
  std::vector<zqTextLine*> lines;
  zqObjBag_It<zqCSO> walk(*this, zqTypeTextLine, zqTypeTextRun);
  while (zqCSO* line = walk++) lines.push_back(static_cast<zqTextLine*>(line));
  if (lines.size() < 2) return false;

  const int32_t paraStart = Start(&m_rect), paraEnd = End(&m_rect);
  zqRect flow;
  GetThreadRect(flow);
  int32_t leftRoom = zqClampCoord(m_leftMargin + 0.5), rightRoom = zqClampCoord(m_rightMargin + 0.5);
  const bool startLike = m_horzAlign == zqAlignStart || m_horzAlign == zqAlignJustify;
  const bool indented = m_leftMargin > zqLeadingTolerance || m_indent < -zqLeadingTolerance;

  // A break is the author's where the next word would have fitted. That agrees with lines that are set in.
  int32_t agree = 0, disagree = 0, early = 0, capitals = 0, sentences = 0;
  for (size_t i = 0; i + 1 < lines.size(); ++i) {
    const zqRect* next = lines[i + 1]->GetRect(zqPathVisible);
    const int32_t before = Start(next) - paraStart, behind = paraEnd - End(next);
    const int32_t slack = m_horzAlign == zqAlignCenter ? before + behind
                          : m_horzAlign == zqAlignEnd  ? behind
                                                       : before;
    const bool fits = NextWordFitsOnLine(requireSentences, lines[i], lines[i + 1], paraStart, paraEnd,
                                         Start(&flow), End(&flow), &leftRoom, &rightRoom, nullptr);
    const bool expected = startLike ? indented : static_cast<float>(slack) > zqLeadingTolerance;
    ++(fits == expected ? agree : disagree);
    early += fits;
  }
  for (const zqTextLine* line : lines) {
    zqTmpStr<char> text;
    line->GetTextString(text);
    text.StripLeadingSpaces();
    text.StripTrailingSpaces();
    // Blank lines are skipped but still part of numLines, so one of them rules out the
    // all-capitals case below.
    if (!text.length()) continue;
    capitals += *text.FirstChar() >= 'A' && *text.FirstChar() <= 'Z';
    sentences += text.length() > 1 && *text.LastChar() != '-' && text.StripTrailingPuncs();
  }
  // For such text the votes stand only when one side has at least four times the other: 8 to 2 is
  // kept, 6 to 2 becomes 0 to 0.
  if (startLike && agree < 4 * disagree && disagree < 4 * agree) agree = disagree = 0;
  if (left) *left = leftRoom;
  if (right) *right = rightRoom;
  if (matches) *matches = agree;
  if (mismatches) *mismatches = disagree;

  const auto numLines = static_cast<int32_t>(lines.size());
  if (requireSentences && 2 * sentences < numLines) return false;
  if (m_horzAlign == zqAlignCenter && capitals == numLines) return true;
  // One early break is enough for up to ten lines, eleven need two; without any the answer is
  // false.
  return 10 * early >= numLines;
}
