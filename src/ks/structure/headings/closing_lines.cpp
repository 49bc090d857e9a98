#include "ks/structure/headings/steps.h"

#include <cmath>
#include <string>
#include <utility>

#include "foundation/letter_case.h"
#include "ks/structure/outline_entries.h"
#include "model/paragraph.h"

namespace {

/// Whether below a name comes "sgd.", or who enacts the text, as in "THE PRESIDENT,", in the look of the
/// name.
bool IsOverSigner(const zqPGData& name, const zqPGData& next) {
  const zqTmpStr<wchar_t> text = Trimmed(next.m_unicode.Get());
  if (next.m_page != name.m_page || !MayBeName(name) || text.length() == 0) return false;
  return *text.LastChar() == L','
             ? zqTitleLooks::LookOf(next) == zqTitleLooks::LookOf(name)
             : *text.LastChar() == L'.' && IsSmallLetter(text[0]) && CountWords(next.m_text) == 1;
}

/// Whether "sgd." stands right above the middle of a name.
bool IsBelowSigned(const zqPGData& name, const zqPGData& before) {
  const zqTmpStr<wchar_t> text = Trimmed(before.m_unicode.Get());
  if (before.m_page != name.m_page || text.length() == 0 || !IsSmallLetter(text[0]) ||
      *text.LastChar() != L'.' || CountWords(before.m_text) != 1)
    return false;
  const zqRect above = before.AsRead(), own = name.AsRead();
  const int32_t height = LineHeight(name), gap = own.top - above.bottom;
  return LineCount(name) == 1 && gap >= 0 && gap < 3 * height && above.left > own.left + height / 2 &&
         std::abs(segm::Middle(above.XProj()) - segm::Middle(own.XProj())) < height / 2;
}

/// Goes through the headings from the last to the first.
class ClosingLines {
 public:
  ClosingLines(const zqDocSurvey& doc, const std::set<const zqPGData*>& slideTitles)
      : m_doc(doc), m_slideTitles(slideTitles) {
    for (const zqPGData* title : slideTitles) m_slides.insert(title->m_page);
  }

  bool Holds(const zqDocStructure& c) {
    const bool comesAgain = !m_words.insert(WordsOf(c)).second;
    if (m_slideTitles.contains(c.m_pgData)) return false;
    const zqPGData* const next = m_doc.index.NextPGData(c.m_slot);
    const auto* const below = NextEntry(&c);
    if (next != nullptr && (below == nullptr || below->m_pgData != next) && !IsAboveTable(c) &&
        IsOverSigner(*c.m_pgData, *next))
      return true;
    const zqPGData* const before = m_doc.index.PrevPGData(c.m_slot);
    if (before != nullptr && IsBelowSigned(*c.m_pgData, *before)) return true;
    if (!ClosesText(c, comesAgain)) return false;
    m_last = c.m_pgData;
    return true;
  }

 private:
  bool IsAboveTable(const zqDocStructure& c) const {
    const zqParagraph* const own = m_doc.index.ParagraphOf(c.m_slot);
    return own != nullptr && own->Next() != nullptr && own->Next()->IsOfType(zqTypeTable);
  }

  /// Whether another column begins below a line, at the height of the next text: it is the title of both.
  bool IsOverNextColumn(const zqDocStructure& c) const {
    uint32_t slot = m_doc.index.NextText(c.m_slot);
    const zqRect own = c.m_pgData->AsRead(), first = m_doc.index.CurrPGData(slot)->AsRead();
    while ((slot = m_doc.index.NextSlot(slot)) != 0) {
      const zqPGData& text = *m_doc.index.CurrPGData(slot);
      if (text.m_page != c.m_pgData->m_page) break;
      const zqRect place = text.AsRead();
      if (std::abs(place.top - first.top) <= LineHeight(*c.m_pgData) &&
          segm::Overlap(place.XProj(), own.XProj()))
        return true;
    }
    return false;
  }

  /// Whether there is text above, and what comes next stands further off: a picture, or a title that is set
  /// to be seen before this line. A page may end in a title whose text the next one has, but not a slide.
  bool ClosesText(const zqDocStructure& c, bool comesAgain) const {
    const zqPGData &own = *c.m_pgData, *const next = m_doc.index.CurrPGData(m_doc.index.NextText(c.m_slot));
    const zqDocStructure *first = &c, *const below = NextEntry(&c);  // of those that look alike
    const auto isBelow = [this](const zqDocStructure& heading, const zqDocStructure* above) {
      return above != nullptr && above->m_pgData == m_doc.index.PrevPGData(heading.m_slot);
    };
    while (isBelow(*first, PrevEntry(first)) && zqTitleLooks::AreAlike(*PrevEntry(first)->m_pgData, own))
      first = PrevEntry(first);
    const zqPGData* const before = m_doc.index.PrevPGData(first->m_slot);
    if (before == nullptr || before->m_page != own.m_page || isBelow(*first, PrevEntry(first))) return false;
    // One line at the top of the page, such as the date of a list, is no text that could end here.
    if (m_doc.index.PageAt(own.m_page).first == m_doc.index.PrevSlot(first->m_slot) &&
        LineCount(*before) == 1 && !IsStatement(*before))
      return false;
    const int32_t gapAbove = own.AsRead().top - before->AsRead().bottom;
    const auto isFurther = [&](const zqRect& other) {
      return gapAbove >= 0 && 2 * (other.top - own.AsRead().bottom) > 3 * gapAbove;
    };
    const bool mayBeTitle = m_doc.looks.MayHeadText(own, 1) || !CountingLabelOf(own).count.empty();
    if (m_doc.index.IsAboveDiagram(c.m_slot)) {
      const zqCSO& diagram = *m_doc.index.ParagraphOf(c.m_slot)->Next();
      return !mayBeTitle && diagram.IsOfType(zqTypeFigure) && isFurther(own.AsRead(diagram.m_visRect));
    }
    if (next == nullptr) return false;
    // As who signs the text above.
    if (next->m_page == own.m_page && MayBeName(own) && CountingLabelOf(own).count.empty() &&
        isFurther(next->AsRead()) && !segm::Overlap(next->AsRead().XProj(), own.AsRead().XProj()) &&
        !IsOverNextColumn(c))
      return true;
    if (next == m_last && zqTitleLooks::AreAlike(own, *next)) return true;
    const bool endsPage = next->m_page != own.m_page;
    if (mayBeTitle && !(endsPage && comesAgain)) return false;
    if (endsPage && m_slides.contains(own.m_page)) return true;
    if ((below == nullptr || below->m_pgData != next) && !m_doc.looks.AreTitles(*next)) return false;
    if (endsPage) return comesAgain || (gapAbove >= 0 && gapAbove < LineHeight(own));
    return isFurther(next->AsRead()) && StandsOutFrom(*next, own);
  }

  const zqDocSurvey& m_doc;
  const std::set<const zqPGData*>& m_slideTitles;
  std::set<int32_t> m_slides;
  std::set<std::wstring> m_words;  ///< of the headings
  const zqPGData* m_last = nullptr;
};

}  // namespace

void DropClosingLines(const zqDocSurvey& doc, const std::set<const zqPGData*>& slideTitles,
                      zqHeadingCandidates& candidates) {
  ClosingLines lines(doc, slideTitles);
  for (auto* next = LastEntry<zqDocStructure>(candidates.list); next != nullptr;) {
    zqDocStructure* const c = std::exchange(next, PrevEntry(next));
    if (lines.Holds(*c)) candidates.list.Delete(c);
  }
}
