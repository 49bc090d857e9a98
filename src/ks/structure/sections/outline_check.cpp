#include "ks/structure/sections/outline_check.h"

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <set>
#include <string>
#include <unordered_map>

#include "engine/ks.h"
#include "foundation/win_ansi.h"
#include "ks/common/texts.h"
#include "ks/structure/headings/font_stats.h"
#include "ks/structure/headings/numbering.h"
#include "ks/structure/outline_entries.h"

namespace {

using Heading = zqDocStructData;
using Entry = zqTocStructure;

bool IsConfirmed(const Heading& heading) { return heading.m_confidence == zqHeadingInContents; }

/// 8-bit text has no Greek or Cyrillic letters.
bool Names(const Entry& entry, const zqTmpStr<char>& title, const zqPGData& record) {
  if (View(entry.m_title).find(zqNoNarrowForm) == std::string_view::npos || entry.m_wtitle.length() == 0)
    return CompareLabels(entry.m_title, title);
  return CompareLabels(ToUTF8(entry.m_wtitle), ToUTF8(record.m_unicode.Get()));
}

template <class Test>
Heading* FindIn(const zqDblList& headings, Test test) {
  Heading* heading = FirstEntry(headings);
  while (heading != nullptr && !test(*heading)) heading = NextEntry(heading);
  return heading;
}

/// The title of the document may be that of a chapter, too.
Heading* FindHeading(const Entry& entry, const zqDblList& headings) {
  return FindIn(headings, [&entry](const Heading& heading) {
    return heading.m_page == entry.m_targetPage && !IsConfirmed(heading) &&
           Names(entry, heading.m_title, *heading.m_pgData);
  });
}

/// One that only the contents know; null when there is none, or it looks like some other text beside what the
/// entry before names.
Heading* AddHeading(const zqParagraphIndex& index, const Entry& entry, zqDblList& headings) {
  const zqParagraphIndex::Page page = index.PageAt(entry.m_targetPage);
  zqPGData* found = nullptr;
  for (uint32_t slot = page.first; slot <= page.last && found == nullptr; ++slot) {
    zqPGData* const record = index.CurrPGData(slot);
    if (record != nullptr && Names(entry, ReadableText(*record), *record)) found = record;
  }
  const zqPGData* const previous = PrevEntry(&entry) != nullptr ? PrevEntry(&entry)->m_pgData : nullptr;
  if (found == nullptr || (previous != nullptr && FontKey(previous->m_font) != FontKey(found->m_font)) ||
      FindIn(headings, [found](const Heading& heading) { return heading.m_pgData == found; }))
    return nullptr;
  auto heading = std::make_unique<Heading>();
  heading->m_page = found->m_page;
  heading->m_pgData = found;
  headings.Append(heading.get());
  return heading.release();
}

/// False when the user has cancelled.
bool ConfirmHeadings(const zqParagraphIndex& index, const zqDblList& entries, zqDblList& headings,
                     uint32_t& count) {
  constexpr uint32_t kEntriesPerPing = 50;
  for (Entry* entry = FirstEntry<Entry>(entries); entry != nullptr; entry = NextEntry(entry)) {
    if (++count % kEntriesPerPing == 0 && !zqKS::Ping()) return false;
    if (entry->m_targetPage != 0) {
      Heading* heading = FindHeading(*entry, headings);
      if (heading == nullptr) heading = AddHeading(index, *entry, headings);
      if (heading != nullptr) {
        heading->m_confidence = zqHeadingInContents;
        entry->m_pgData = heading->m_pgData;
      }
    }
    if (!ConfirmHeadings(index, *entry, headings, count)) return false;
  }
  return true;
}

/// Contents need not name each section. But what is larger than the last one that they name, and in a face
/// that none of them has, advertises something, unless it names a part, right above a title.
void DropAdvertisements(const zqParagraphIndex& index, zqDblList& headings) {
  constexpr float kLarger = 1;  // points
  std::unordered_map<const zqPGData*, Heading*> places;
  std::set<uint32_t> faces;
  for (Heading* heading = FirstEntry(headings); heading != nullptr; heading = NextEntry(heading)) {
    places.emplace(heading->m_pgData, heading);
    if (IsConfirmed(*heading)) faces.insert(heading->m_pgData->m_font.fontIndex);
  }
  const auto headingAt = [&places](const zqPGData* record) {
    const auto place = places.find(record);
    return place != places.end() ? place->second : nullptr;
  };
  const zqPGData* last = nullptr;  // that the contents name
  for (uint32_t slot = 1; slot < index.NumSlots(); ++slot) {
    const zqPGData* const record = index.CurrPGData(slot);
    Heading* const heading = record != nullptr ? headingAt(record) : nullptr;
    if (heading == nullptr) continue;
    if (IsConfirmed(*heading)) last = record;
    const Heading* const below = headingAt(index.NextPGData(slot));
    const bool namesPart = below != nullptr && below->m_confidence != zqHeadingAlone;
    if (last != nullptr && heading->m_confidence == zqHeadingAlone && heading->m_label.length() == 0 &&
        !namesPart && record->m_font.vSize > last->m_font.vSize + kLarger &&
        !faces.contains(record->m_font.fontIndex))
      headings.Delete(heading);
  }
}

/// Single blanks between the words, and no punctuation around them.
zqTmpStr<char> RemoveMultiSpaces(std::string_view text) {
  constexpr std::string_view kAround = ",.: ";
  text.remove_prefix(std::min(text.find_first_not_of(kAround), text.size()));
  std::string plain(text.substr(0, text.find_last_not_of(kAround) + 1));
  plain.erase(std::unique(plain.begin(), plain.end(), [](char a, char b) { return a == ' ' && b == ' '; }),
              plain.end());
  return plain.c_str();
}

}  // namespace

bool CompareLabels(const zqTmpStr<char>& entry, const zqTmpStr<char>& heading) {
  const zqTmpStr<char> text = RemoveMultiSpaces(View(heading));
  if (text.length() == 0 ||
      2 * std::abs(text.length() - entry.length()) > std::max(text.length(), entry.length()))
    return false;
  return text.ContainsStr(entry, 0, nullptr, false) || entry.ContainsStr(text, 0, nullptr, false);
}

int16_t VerifyByTOC(const zqParagraphIndex& index, const zqDblList& contents, zqDblList& headings) {
  const Entry* entry = FirstEntry<Entry>(contents);
  while (entry != nullptr && FindHeading(*entry, headings) == nullptr) entry = NextEntry(entry);
  if (entry == nullptr) return zqStatusOK;
  uint32_t count = 0;
  if (!ConfirmHeadings(index, contents, headings, count)) return zqStatusCancelled;
  DropAdvertisements(index, headings);
  return zqStatusOK;
}
