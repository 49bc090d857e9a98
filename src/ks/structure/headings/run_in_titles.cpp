#include "ks/structure/headings/run_in_titles.h"

#include <algorithm>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "engine/ks.h"
#include "foundation/article_labels.h"
#include "foundation/list_labels.h"
#include "host/atoms.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/structure/headings/font_stats.h"
#include "ks/structure/headings/label_series.h"
#include "ks/structure/headings/paragraph_index.h"
#include "ks/structure/headings/title_looks.h"
#include "ks/structure/lists/item_groups.h"
#include "model/paragraph.h"

namespace {

/// A title, on its own lines or on those of its text.
struct SectionTitle {
  uint32_t slot;
  std::string count;
  bool runsIn;
};

using TitlesBySeries = std::map<std::pair<std::wstring, zqFontKey>, std::vector<SectionTitle>>;

TitlesBySeries FindTitles(const zqParagraphIndex& index) {
  constexpr int32_t kMostLines = 3;
  TitlesBySeries series;
  for (uint32_t slot = 1; slot < index.NumSlots(); ++slot) {
    const zqPGData* const record = index.CurrPGData(slot);
    if (record == nullptr) continue;
    const bool isLine = !record->m_hasLead && LineCount(*record) <= kMostLines && IsBoldFont(record->m_font);
    // The number that "Article 5 - Fees" begins with is no title apart from the rest of its line.
    const zqPGData* const title = isLine ? record : record->m_title.get();
    if (title == nullptr) continue;
    const zqSeriesLabel label = CountingLabelOf(*title);
    if (!label.count.empty() && !label.alone)
      series[{label.stem, FontKey(title->m_font)}].push_back({slot, label.count, title != record});
  }
  return series;
}

/// The slots of "Art. 5." on the lines of their texts, and of "Artículo Quinto" above them. They count no
/// items. Where most say no more than "Art. 5. Fees", the whole line is the title. And where these are bold,
/// a plain "§ 2." counts the paragraphs of an article. "Art. 6" may stand closer to its text than the others.
std::set<uint32_t> FindArticles(const zqParagraphIndex& index) {
  constexpr size_t kFewest = 3;
  struct Articles {
    std::set<uint32_t> slots;
    size_t all = 0, lines = 0;
    bool isBold = false;
    bool AreFound() const { return all >= kFewest && 2 * lines < slots.size(); }
  };
  std::map<zqFontKey, Articles> byFont;
  for (uint32_t slot = 1; slot < index.NumSlots(); ++slot) {
    const zqPGData* const record = index.CurrPGData(slot);
    if (record == nullptr) continue;
    const zqTmpStr<wchar_t> text = record->m_unicode.Get();
    const zqPGData* const title = record->m_title.get();
    const bool runsIn = title != nullptr && static_cast<size_t>(title->m_unicode.Get().length()) ==
                                                LengthOfArticleLabel(View(text), true);
    if (!runsIn && !IsArticleAlone(View(text))) continue;
    const zqFontData& font = (runsIn ? *title : *record).m_font;
    Articles& articles = byFont[FontKey(font)];
    ++articles.all;
    if (!runsIn && !IsArticleInWords(View(text))) continue;
    articles.isBold = IsBoldFont(font);
    articles.slots.insert(slot);
    articles.lines += runsIn && MayBeTitle(*record);
  }
  const bool areBold = std::ranges::any_of(
      byFont, [](const auto& group) { return group.second.isBold && group.second.AreFound(); });
  std::set<uint32_t> found;
  for (const auto& [font, articles] : byFont) {
    if (articles.AreFound() && articles.isBold == areBold)
      found.insert(articles.slots.begin(), articles.slots.end());
  }
  return found;
}

/// Titles without a number that look like one on a line of its own. The letter in "TAKE A BOAT" is a word
/// where that is larger than its text. Where the same words come again, such as "Tip" or who speaks, they
/// name no sections.
std::set<uint32_t> FindByLook(const zqParagraphIndex& index) {
  struct Titles {
    std::set<uint32_t> slots;
    std::set<std::wstring> words;
    bool hasLine = false;
  };
  std::map<zqTitleLooks::Look, Titles> titlesByLook;
  for (uint32_t slot = 1; slot < index.NumSlots(); ++slot) {
    const zqPGData* const record = index.CurrPGData(slot);
    if (record == nullptr) continue;
    const zqPGData& title = record->m_title != nullptr ? *record->m_title : *record;
    if (!MayBeTitle(title)) continue;
    Titles& titles = titlesByLook[zqTitleLooks::WithoutCapitals(zqTitleLooks::LookOf(title))];
    const zqSeriesLabel label = CountingLabelOf(*record);
    const bool isWord = label.IsLetter() && label.FormOf() == zqSeriesLabel::kWithWord &&
                        title.m_font.vSize > record->m_font.vSize && !View(title.m_text).ends_with('.');
    if (record->m_title == nullptr) {
      titles.hasLine = true;
    } else if (label.count.empty() || isWord) {
      titles.slots.insert(slot);
      titles.words.emplace(View(title.m_unicode.Get()));
    }
  }
  std::set<uint32_t> found;
  for (auto& [look, titles] : titlesByLook) {
    if (titles.hasLine && titles.words.size() == titles.slots.size()) found.merge(titles.slots);
  }
  return found;
}

/// From the first on, over several pages. Most sections have more than one paragraph, while the items of a
/// list follow each other.
bool CountSections(const zqParagraphIndex& index, const SectionTitle* first, const SectionTitle* end) {
  constexpr ptrdiff_t kFewest = 3;
  const auto pageOf = [&index](const SectionTitle& title) { return index.CurrPGData(title.slot)->m_page; };
  ptrdiff_t apart = 0;
  for (const SectionTitle* title = first + 1; title < end; ++title)
    apart += index.NextSlot(title[-1].slot) != title->slot;
  return end - first >= kFewest && 2 * apart >= end - first && pageOf(*first) != pageOf(end[-1]) &&
         first->count.size() == 1 && IsOneOf(first->count[0], "01AI");
}

zqCSO* TitleIn(zqCSO& paragraph) {
  for (zqCSO* part : zqCollect(paragraph, zqTypeContainer)) {
    if (zqIsTagged(*part, "RunInTitle")) return part;
  }
  return nullptr;
}

bool Unwrap(zqCSO& title) {
  for (zqCSO* kid : zqAllKids(title)) kid->SetRenameType(SL_Atoms::Span_K);
  return zqDissolve(&title, false);
}

bool Part(const zqParagraphIndex& index, zqPgPtrArray& records, uint32_t slot) {
  zqParagraph* const text = index.ParagraphOf(slot);
  zqCSO* const title = text != nullptr ? TitleIn(*text) : nullptr;
  if (title == nullptr) return true;
  zqParagraph* const made = zqPlace(std::make_unique<zqParagraph>("P", true), *text, &zqCSO::InsertBefore);
  if (made == nullptr) return false;
  for (zqCSO* part : zqCollect(*text, zqTypeContainer)) {
    if (zqIsTagged(*part, "LI_Label") && !made->Append(part)) return false;
  }
  if (!made->Append(title) || !Unwrap(*title) || !DissolveItemParts(*made)) return false;
  MakePlainParagraph(text);

  zqPGData& rest = *records.Get(slot);
  auto own = std::make_unique<zqPGData>(*rest.m_title);
  made->SetRect(own->m_rect, zqPathBoth);
  made->m_area = own->m_area;
  made->SetOrientation(own->m_orientation, false);
  made->SetWritingMode(own->m_writingMode, false);
  made->SetGlyphTypes(own->m_glyphTypes);
  made->SetLangStr(own->m_lang, false);
  made->m_lineCount = own->m_lineCount;
  made->m_pgDataIndex = static_cast<int32_t>(slot) - 1;

  rest.m_unicode = Trimmed(zqTmpStr<wchar_t>(rest.m_unicode.Get(), own->m_unicode.Get().length(), 0));
  rest.m_text = Trimmed(zqTmpStr<char>(rest.m_text, own->m_text.length(), 0));
  rest.m_type = zqTextBody;
  rest.m_hasLead = false;
  rest.m_isSetApart = false;
  rest.m_title.reset();
  *records.GetPtr(slot - 1) = own.release();
  return true;
}

}  // namespace

bool PartRunInTitles(zqPgPtrArray& records, zqCSO& document) {
  const zqParagraphIndex index(records, document, zqKS::PageIndex());
  std::set<uint32_t> sections = FindArticles(index);
  for (const auto& [key, titles] : FindTitles(index)) {
    const SectionTitle *first = titles.data(), *const end = first + titles.size();
    for (const SectionTitle* next = first; next != end;) {
      ++next;
      if (next != end && IsNextLabel(next[-1].count + '.', next->count + '.')) continue;
      if (CountSections(index, first, next)) {
        for (const SectionTitle* title = first; title != next; ++title)
          if (title->runsIn) sections.insert(title->slot);
      }
      first = next;
    }
  }
  sections.merge(FindByLook(index));
  for (const uint32_t slot : sections) {
    zqPGData& record = *records.Get(slot);
    if (record.m_title == nullptr)
      record.m_runsIn = true;  // a heading all the same
    else if (!Part(index, records, slot))
      return false;
  }
  for (zqCSO* container : zqCollect(document, zqTypeContainer)) {
    if (zqIsTagged(*container, "RunInTitle") && !Unwrap(*container)) return false;
  }
  return true;
}
