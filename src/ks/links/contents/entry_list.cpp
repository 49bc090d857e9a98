/*
 * Tidies the list of contents entries once the rows have been read: it joins entries that were
 * split over two rows and removes those that are none. The verdict rests on which fields an entry
 * has, on fonts and distances, and on the style that prevails in the list. Joining compares an
 * entry only with the one kept just before it, so the list must be in reading order. The rows
 * themselves are consulted only for the heading and the first dot leader.
 */
#include "ks/links/contents/entry_list.h"

#include <cstdlib>

#include "engine/ks.h"
#include "ks/cleanup/page_records.h"
#include "ks/common/geometry.h"
#include "ks/common/keeper_lists.h"
#include "ks/common/payloads.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/links/contents/entry_ids.h"
#include "run/keeper_names.h"

namespace links {
namespace {

using Entry = zqTocStructure;

bool HasId(const Entry& entry) { return !IsEmpty(entry.m_label); }
bool HasTitle(const Entry& entry) { return !IsEmpty(entry.m_title); }
bool HasPageText(const Entry& entry) { return !IsEmpty(entry.m_pageText); }
bool HasLeader(const Entry& entry) { return !CheckDots(entry.m_title, Text()); }

/// What more than two thirds of the entries have.
struct Style {
  bool mostIds, mostLeaders;
};

// The limit is strict: of 6 entries, 4 are too few, as 12 > 12 fails, and 5 are enough. An empty
// list has neither style.
Style GetIdDotFlags(const std::vector<Entry>& entries) {
  const auto most = [&](auto test) {
    return 3 * std::count_if(entries.begin(), entries.end(), test) > 2 * std::ssize(entries);
  };
  return {most(HasId), most([](const Entry& entry) { return ContainsAny(entry.m_title, {"..", ". ."}); })};
}

// A single link must overlap both rectangles; two links, one for each row, do not count.
bool GetExistingLinkRects(const zqRect& a, const zqRect& b) {
  const zqList* const list = FindGlobalKeeperList(zqKeeperPage, kLinkAnnotsKeeper);
  for (const zqAnnotData& link : PayloadsOf<zqAnnotData>(list)) {
    if (RectsOverlap(link.rect, a) && RectsOverlap(link.rect, b)) return true;
  }
  return false;
}

/// Whether the author has made one link over two rows of a paragraph, the second of them indented.
bool CheckLinkContainer(const zqRect& a, const zqRect& b, zqCSO& page) {
  if (a.left >= b.left || !GetExistingLinkRects(a, b)) return false;
  const std::vector<zqCSO*> paragraphs = zqCollect(page, zqTypeParagraph);
  return std::any_of(paragraphs.begin(), paragraphs.end(), [&](const zqCSO* paragraph) {
    return paragraph->m_visRect.Contains(a, 100) && paragraph->m_visRect.Contains(b, 100);
  });
}

// The earlier row must lack the page number and the later one have it. The later may begin further
// left by up to twice the earlier's height: from 1000, with a height of 200, down to 600. Where
// most entries have identifiers, a later row with its own identifier begins a new entry.
bool GoesOnIn(const Entry& entry, const Entry& next, Style style, zqCSO& page) {
  if (HasPageText(entry) || !HasPageText(next) || entry.m_fontSize != next.m_fontSize) return false;
  if (next.m_rect.left < entry.m_rect.left - 2 * int64_t{entry.m_rect.Height()}) return false;
  if (style.mostIds && (!HasId(entry) || HasId(next))) return false;
  if (style.mostLeaders && (!HasLeader(entry) || HasLeader(next))) return false;
  // Words that fill their row have their number in one of its own.
  const bool isOther = !HasTitle(entry) || (!HasTitle(next) && HasId(next));
  if (!style.mostIds && !style.mostLeaders && isOther) return false;
  // Rows in different typefaces can still be one entry if a link spans both.
  return BeSameFontFamily(entry.m_fontName, next.m_fontName) ||
         CheckLinkContainer(entry.m_rect, next.m_rect, page);
}

template <class T>
zqTmpStr<T> Joined(zqTmpStr<T> a, const zqTmpStr<T>& b, bool withBlank) {
  // A blank goes in only when both sides have text and neither has one at the seam.
  if (withBlank && !IsEmpty(a) && !IsEmpty(b) && !View(a).ends_with(' ') && !View(b).starts_with(' '))
    a += T(' ');
  return a += b;
}

// The later entry survives, as it has the page number, so the earlier one's identifier, text and
// rectangle are carried over into it.
void ConnectTocItems(const Entry& first, Entry& second, bool farEast) {
  second.m_label = first.m_label;
  second.m_wlabel = first.m_wlabel;
  second.m_title = Joined(first.m_title, second.m_title, !farEast);
  second.m_wtitle = Joined(first.m_wtitle, second.m_wtitle, !farEast);
  second.m_rect.Enclose(first.m_rect);
}

/// The row that heads the contents; null when there is none.
const zqOneTxLine* FindBigTitle(const zqTocPage& page) {
  constexpr float kLeastSize = 11;  // points
  for (const zqOneTxLine& row : page.lineMatrix) {
    Text text = row.text;
    text.StripTrailingSpaces();
    text.ToLower();
    // The bare word may also be ordinary text, so it needs a striking font; "table of contents"
    // counts in any. The whole row must match, apart from case and trailing spaces.
    const bool standsOut =
        (IsBoldName(View(row.font.name)) || Contains(row.font.name, "gothic")) && row.font.size >= kLeastSize;
    if (text == "table of contents" || (text == "contents" && standsOut)) return &row;
  }
  return nullptr;
}

/// Null when no row has a leader.
const zqOneTxLine* FindFirstDotLeaderLine(const zqTocPage& page) {
  const auto row = std::find_if(page.lineMatrix.begin(), page.lineMatrix.end(),
                                [](const zqOneTxLine& r) { return HasFiveDots(r.text); });
  return row != page.lineMatrix.end() ? &*row : nullptr;
}

/// The numbered entry in the first row with a leader; null when there is none.
const Entry* GetFirstTOCI(const zqTocPage& page) {
  const zqOneTxLine* const row = FindFirstDotLeaderLine(page);
  if (row == nullptr) return nullptr;
  for (const Entry& entry : page.tocEntries) {
    if (HasId(entry) && RectsOverlap(entry.m_rect, row->rect)) return &entry;
  }
  return nullptr;
}

bool LacksPage(const Entry& entry) { return HasId(entry) && HasTitle(entry) && !HasPageText(entry); }

bool EndsTitleOf(const Entry& next, const Entry& entry) {
  // Gap or overlap may be a fifth of the later row's height, so 40 units at a height of 200. Rows
  // this close may differ in font name, but not in size.
  const bool touches = std::abs(int64_t{next.m_rect.top} - entry.m_rect.bottom) <= next.m_rect.Height() / 5;
  return LacksPage(entry) && !HasId(next) && HasTitle(next) && HasPageText(next) &&
         entry.m_fontSize == next.m_fontSize && (entry.m_fontName == next.m_fontName || touches);
}

}  // namespace

// After bold, black and gothic have been found to agree, one name must begin the other, or both
// must share more than four characters up to a hyphen or underscore. "Arial-Italic" and
// "Arial-Roman" share "Arial-" and match; "ArialMT" and "Arial-Roman" part after the "l" and do
// not.
bool BeSameFontFamily(const Text& a, const Text& b) {
  if (IsBoldName(View(a)) != IsBoldName(View(b))) return false;
  for (const char* weight : {"black", "gothic"}) {
    if (Contains(a, weight) != Contains(b, weight)) return false;
  }
  const std::string_view x = View(a), y = View(b);
  const auto [inA, inB] = std::mismatch(x.begin(), x.end(), y.begin(), y.end());
  return inA == x.end() || inB == y.end() || (inA - x.begin() > 4 && IsOneOf(inA[-1], "-_"));
}

// The style is reckoned before any joining changes the counts. A joined entry has a page number
// and so cannot go into a further one: at most two rows become one.
void MergeTocItems(zqTocPage& page) {
  const Style style = GetIdDotFlags(page.tocEntries);
  std::vector<Entry> merged;
  for (Entry& entry : page.tocEntries) {
    if (!merged.empty() && GoesOnIn(merged.back(), entry, style, page.cso)) {
      ConnectTocItems(merged.back(), entry, page.farEastPage);
      merged.pop_back();
    }
    merged.push_back(entry);
  }
  page.tocEntries = std::move(merged);
}

void DeleteFalseTocItems(zqTocPage& page) {
  std::vector<Entry>& entries = page.tocEntries;
  const Entry* const first = GetFirstTOCI(page);
  const zqOneTxLine* const heading = FindBigTitle(page);
  if (!GetIdDotFlags(entries).mostIds || first == nullptr || heading == nullptr) return;
  // Copied out now, because removing entries shifts the list that the first entry lies in. If its
  // page number is "12", one above the heading may have up to 4 characters.
  const int32_t top = heading->rect.top, longest = first->m_pageText.length() + 2;
  if (top >= first->m_rect.bottom) return;
  // Only entries listed before the first one at or below the heading are tested, so a later column
  // that starts higher keeps its own.
  const auto below =
      std::find_if(entries.begin(), entries.end(), [top](const Entry& e) { return e.m_rect.top >= top; });
  const auto isFalse = [&](const Entry& entry) {
    return entry.m_rect.bottom < top && (!HasPageText(entry) || entry.m_pageText.length() > longest);
  };
  entries.erase(std::remove_if(entries.begin(), below, isFalse), below);
}

// The range ends just behind the last entry with a page number. If 4 of 6 entries up to there have
// one, 8 > 6 holds and the rest goes; without any number the range is empty and nothing is
// dropped.
void DeleteItemsOfText(zqTocPage& page) {
  std::vector<Entry>& entries = page.tocEntries;
  const auto last = std::find_if(entries.rbegin(), entries.rend(), HasPageText).base();
  if (2 * std::count_if(entries.begin(), last, HasPageText) > last - entries.begin())
    entries.erase(last, entries.end());
}

void DeleteMultiColFalseTocItems(zqTocPage& page) {
  std::vector<Entry>& entries = page.tocEntries;
  if (entries.size() < 2 || HasPageText(entries[0])) return;
  zqRect reach = entries[0].m_rect;
  // A row 200 high that ends at 1000 reaches down to 1600. Its width stays, so a second entry in
  // another column is out of reach.
  reach.bottom += 3 * reach.Height();
  if (!RectsOverlap(reach, entries[1].m_rect)) entries.erase(entries.begin());
}

// Unlike in MergeTocItems, the earlier entry survives here and takes over the page number, while
// its rectangle stays that of its own row.
void FilterOut(zqTocPage& page) {
  std::vector<Entry> kept;
  for (const Entry& entry : page.tocEntries) {
    if (kept.empty() || !EndsTitleOf(entry, kept.back())) {
      kept.push_back(entry);
      continue;
    }
    Entry& begun = kept.back();
    begun.m_title = Joined(begun.m_title, entry.m_title, true);
    begun.m_wtitle = Joined(begun.m_wtitle, entry.m_wtitle, !page.farEastPage);
    begun.m_pageText = entry.m_pageText;
    begun.m_wpageText = entry.m_wpageText;
  }
  // Must follow the joining, which gives some of these entries their number. Entries without an
  // identifier stay even if they have no page.
  std::erase_if(kept, LacksPage);
  page.tocEntries = std::move(kept);
}

}  // namespace links
