#include "ks/structure/headings/page_titles.h"

#include <algorithm>
#include <map>

#include "ks/structure/headings/font_stats.h"
#include "ks/structure/headings/title_looks.h"

namespace {

/// The lines in one font that a page begins with.
struct PageTitle {
  int32_t Width() const {
    int32_t widest = 0;
    for (const zqPGData* line : lines) widest = std::max(widest, line->AsRead().Width());
    return widest;
  }
  bool Wraps() const { return lines.size() > 1 || LineCount(*lines.front()) > 1; }
  float Size() const { return lines.front()->m_font.vSize; }

  std::vector<zqPGData*> lines;
};

PageTitle TitleOf(const zqParagraphIndex& index, uint32_t slot) {
  PageTitle title;
  zqPGData* line = index.CurrPGData(slot);
  const int32_t page = line != nullptr ? line->m_page : 0;
  for (; line != nullptr && line->m_page == page && MayBeTitle(*line) &&
         (title.lines.empty() || FontKey(line->m_font) == FontKey(title.lines.front()->m_font));
       line = index.CurrPGData(slot)) {
    title.lines.push_back(line);
    slot = index.NextSlot(slot);
  }
  return title;
}

/// The most frequent, and of two the larger; 0 when hardly two are alike.
float UsualSize(const std::vector<PageTitle>& titles) {
  constexpr int32_t kSome = 3;
  std::map<float, int32_t> counts;
  for (const PageTitle& title : titles) ++counts[title.Size()];
  std::pair<int32_t, float> most;
  for (const auto& [size, count] : counts) most = std::max(most, {count, size});
  return most.first >= kSome ? most.second : 0;
}

/// But for a tenth.
bool AreLevel(float a, float b) { return 10 * std::max(a, b) <= 11 * std::min(a, b); }

}  // namespace

void LevelPageTitles(const zqParagraphIndex& index) {
  constexpr float kFullLine = 0.8f;            // of the widest
  std::map<zqFontKey, size_t> uses, inTitles;  // paragraphs
  for (uint32_t slot = 1; slot < index.NumSlots(); ++slot) {
    if (const zqPGData* const record = index.CurrPGData(slot)) ++uses[FontKey(record->m_font)];
  }
  std::map<uint32_t, std::vector<PageTitle>> faces;  // without the cover, which names the document
  const auto cover =
      std::ranges::find_if(index.Pages(), &zqParagraphIndex::Page::first) - index.Pages().begin();
  for (const zqParagraphIndex::Page& page : index.Pages()) {
    PageTitle title = TitleOf(index, page.first);
    if (title.lines.empty()) continue;
    const zqFontData& font = title.lines.front()->m_font;
    inTitles[FontKey(font)] += title.lines.size();
    if (title.lines.front()->m_page > cover) faces[font.fontIndex].push_back(std::move(title));
  }
  // What also stands amid the text heads parts of pages.
  const auto headsOnlyPages = [&](const PageTitle& title) {
    const zqFontKey font = FontKey(title.lines.front()->m_font);
    return inTitles[font] == uses[font];
  };
  for (auto& [face, titles] : faces) {
    std::erase_if(titles, [&](const PageTitle& title) { return !headsOnlyPages(title); });
    const float usual = UsualSize(titles);
    if (usual == 0) continue;
    const int32_t widest = std::ranges::max(titles, {}, &PageTitle::Width).Width();
    for (const PageTitle& title : titles) {
      const float scale = usual / title.Size();
      const bool wasShrunk = scale > 1 && (title.Wraps() || title.Width() > kFullLine * widest);
      if (!AreLevel(usual, title.Size()) && !wasShrunk) continue;
      for (zqPGData* line : title.lines) {
        line->m_font.vSize = usual;
        line->m_font.hSize *= scale;
      }
    }
  }
}
