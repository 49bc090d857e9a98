#include "ks/structure/lists/contents_by_titles.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "foundation/contents_titles.h"
#include "foundation/letter_case.h"
#include "ks/common/line_count.h"
#include "ks/common/texts.h"
#include "ks/structure/headings/doc_survey.h"
#include "ks/structure/lists/item_groups.h"
#include "model/paragraph.h"

namespace {

constexpr int32_t kMostLines = 2;  // of a title

/// Its letters: the number before it, and the signs, may be other ones in the contents.
std::wstring NameOf(const zqPGData& record) {
  std::wstring name;
  if (record.m_type == zqTextTocItem || LineCount(record) > kMostLines) return name;
  const zqTmpStr<wchar_t> text = record.m_unicode.Get();
  std::ranges::copy_if(View(text), std::back_inserter(name), IsLetter);
  std::ranges::transform(name, name.begin(), SmallLetterOf);
  return name;
}

/// The slots of the lines below a title of contents, up to the last one that names what stands further on.
std::vector<uint32_t> EntriesBelow(const zqDocSurvey& doc, uint32_t title,
                                   const std::map<std::wstring, uint32_t>& lastWith) {
  constexpr size_t kFewest = 3, kMostOthersInRow = 2;
  const int32_t page = doc.index.CurrPGData(title)->m_page;
  std::vector<uint32_t> lines;
  std::set<std::wstring> names;
  size_t end = 0, named = 0;
  for (uint32_t slot = doc.index.NextSlot(title); slot != 0; slot = doc.index.NextSlot(slot)) {
    const zqPGData& record = *doc.index.CurrPGData(slot);
    const std::wstring name = NameOf(record);
    // The text begins with the first of the titles.
    if (name.empty() || record.m_page != page || !names.insert(name).second) break;
    lines.push_back(slot);
    if (lastWith.at(name) != slot) {
      ++named;
      end = lines.size();
    } else if (lines.size() - end > kMostOthersInRow) {
      break;
    }
  }
  lines.resize(end);
  return named >= kFewest && 4 * named >= 3 * end ? lines : std::vector<uint32_t>();
}

}  // namespace

void zqFindContentsByTitles(zqDocSurvey& doc) {
  std::map<std::wstring, uint32_t> lastWith;  // slots, by names
  std::vector<uint32_t> titles;
  for (uint32_t slot = 1; slot < doc.index.NumSlots(); ++slot) {
    const zqPGData* const record = doc.index.CurrPGData(slot);
    if (record == nullptr) continue;
    if (const std::wstring name = NameOf(*record); !name.empty()) {
      lastWith[name] = slot;
      // "Section 3 -" may stand apart from what it is called.
      const zqPGData* const next = doc.index.NextPGData(slot);
      if (next != nullptr && next->m_page == record->m_page &&
          next->AsRead().YProj().IsValInside(record->AsRead().Center().y))
        lastWith[name + NameOf(*next)] = slot;
    }
    if (!doc.index.IsItOnTocIndexPage(record->m_page) && IsTitleOfContents(View(record->m_unicode.Get())))
      titles.push_back(slot);
  }
  for (const uint32_t title : titles) {
    const std::vector<uint32_t> entries = EntriesBelow(doc, title, lastWith);
    const auto isItem = [&](uint32_t slot) { return doc.index.CurrPGData(slot)->m_type == zqTextListItem; };
    if (std::ranges::all_of(entries, isItem)) continue;  // they are told as a list
    for (const uint32_t slot : entries) {
      doc.index.CurrPGData(slot)->m_type = zqTextTocItem;
      zqParagraph* const entry = doc.index.ParagraphOf(slot);
      if (entry == nullptr) continue;
      MakePlainParagraph(entry);
      entry->SetType(zqTextTocItem, true);
    }
    doc.index.MarkContents(entries.front(), entries.back());
  }
}
