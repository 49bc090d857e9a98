#include "ks/structure/headings/slide_titles.h"

#include <algorithm>
#include <map>

#include "foundation/letter_case.h"
#include "ks/common/geometry.h"
#include "ks/common/slides.h"
#include "ks/common/texts.h"

namespace {

/// Slides are wider than high, and their titles are to be read from the last row.
bool IsSetForSlide(const zqPGData& heading, const zqRect& sheet) {
  constexpr float kTitlesToSheet = 30;  // that would fill its height
  return sheet.Width() > sheet.Height() && kTitlesToSheet * heading.m_font.vSize * zqUnitsPerInch >
                                               static_cast<float>(sheet.Height()) * zqPointsPerInch;
}

/// The largest text so far down the page.
bool BeginsSlide(const zqParagraphIndex& index, const zqPGData& heading) {
  const zqParagraphIndex::Page page = index.PageAt(heading.m_page);
  for (uint32_t slot = page.first; slot <= page.last; ++slot) {
    const zqPGData* const other = index.CurrPGData(slot);
    if (other != nullptr && other != &heading && other->m_font.vSize >= heading.m_font.vSize &&
        other->AsRead().bottom <= heading.AsRead().top)
      return false;
  }
  return true;
}

/// Which pages have text, and whether it is little enough for a slide.
std::map<int32_t, bool> FindPages(const zqParagraphIndex& index) {
  std::map<int32_t, size_t> letters;
  for (uint32_t slot = 1; slot < index.NumSlots(); ++slot) {
    if (const zqPGData* const record = index.CurrPGData(slot))
      letters[record->m_page] += std::ranges::count_if(View(record->m_unicode.Get()), IsLetter);
  }
  std::map<int32_t, bool> pages;
  for (const auto& [page, count] : letters) pages[page] = count <= kMostOnSlide;
  return pages;
}

/// As the name of the conference does on a cover.
bool StandsAboveTitle(const zqHeadingInPlace& heading, const zqHeadingInPlace& next) {
  constexpr float kClearlyLarger = 1;  // point
  return next.followsHeading && next.record->m_page == heading.record->m_page &&
         next.record->m_font.vSize > heading.record->m_font.vSize + kClearlyLarger;
}

}  // namespace

std::set<const zqPGData*> FindSlideTitles(const zqParagraphIndex& index, const zqRect& sheet,
                                          const std::vector<zqHeadingInPlace>& headings) {
  constexpr size_t kSome = 3;
  std::set<const zqPGData*> titles;
  std::set<int32_t> slides;
  for (size_t i = 0; i < headings.size(); ++i) {
    const zqPGData& heading = *headings[i].record;
    if (slides.contains(heading.m_page) || !IsSetForSlide(heading, sheet) || !BeginsSlide(index, heading) ||
        (i + 1 < headings.size() && StandsAboveTitle(headings[i], headings[i + 1])))
      continue;
    titles.insert(&heading);
    slides.insert(heading.m_page);
  }
  const std::map<int32_t, bool> pages = FindPages(index);
  const auto isSlide = [&pages](int32_t page) { return pages.at(page); };
  const auto count = static_cast<size_t>(std::ranges::count_if(slides, isSlide));
  if (count < kSome || 2 * count <= pages.size()) titles.clear();
  return titles;
}
