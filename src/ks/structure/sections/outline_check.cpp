#include "ks/structure/sections/outline_check.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "engine/ks.h"
#include "foundation/win_ansi.h"
#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/structure/headings/numbering.h"
#include "ks/structure/outline_entries.h"

// Depths count from 0, the first list of an outline. Where a function looks for a certain depth, "down" is
// how many levels that lies below the list in hand.

namespace {

using Heading = zqDocStructData;
using Entry = zqTocStructure;

bool IsVerified(const Heading& heading) { return heading.m_confidence == zqHeadingInContents; }
float SizeOf(const Heading& heading) { return heading.m_pgData->m_font.vSize; }
zqRect RectOf(const Heading& heading) { return heading.m_pgData->AsRead(); }

/// 8-bit text has no Greek or Cyrillic letters.
bool Names(const Entry& entry, const zqTmpStr<char>& title, const zqPGData& record) {
  if (View(entry.m_title).find(zqNoNarrowForm) == std::string_view::npos || entry.m_wtitle.length() == 0)
    return CompareLabels(entry.m_title, title);
  return CompareLabels(ToUTF8(entry.m_wtitle), ToUTF8(record.m_unicode.Get()));
}
bool Names(const Entry& entry, const Heading& heading) {
  return Names(entry, heading.m_title, *heading.m_pgData);
}

bool SameFont(const zqPGData& a, const zqPGData& b) {
  return a.m_font.fontIndex == b.m_font.fontIndex && a.m_font.hSize == b.m_font.hSize &&
         a.m_font.vSize == b.m_font.vSize;
}

/// On one page: in a later column, or further down.
bool LiesAfter(const Heading& a, const Heading& b) {
  return RectOf(a).left > RectOf(b).right || RectOf(a).top > RectOf(b).bottom;
}

template <class Test>
Heading* FindIn(const zqDblList& list, Test test) {
  Heading* member = FirstEntry(list);
  while (member != nullptr && !test(*member)) member = NextEntry(member);
  return member;
}

/// Before a member, or with null at the end.
void InsertBefore(zqDblList& list, Heading* node, const Heading* member) {
  list.Insert(node, member != nullptr ? member->Prev() : list.Tail());
}

// --- Which depth of the headings the contents begin with

struct Rank {
  bool operator==(const Rank&) const = default;
  int32_t depth;
  int32_t size;  ///< whole points
};

std::optional<Rank> GetTopLevel(const zqDblList& list, const Entry& entry, int32_t depth) {
  for (const Heading* node = FirstEntry(list); node != nullptr && node->m_page <= entry.m_targetPage;
       node = NextEntry(node)) {
    // The title of the document may be that of a chapter, too.
    if (node->m_page == entry.m_targetPage && Names(entry, *node))
      return Rank{depth, zqClampCoord(SizeOf(*node))};
    if (const auto below = GetTopLevel(*node, entry, depth + 1)) return below;
  }
  return std::nullopt;
}

/// That of the first heading which the contents name, unless three agree on another. -1 when they name none.
int32_t CheckTOCData(const zqDblList& contents, const zqDblList& headings) {
  int32_t top = -1;
  std::array<std::optional<Rank>, 3> seen;
  for (const Entry* entry = FirstEntry<Entry>(contents); entry != nullptr; entry = NextEntry(entry)) {
    const std::optional<Rank> rank = GetTopLevel(headings, *entry, 0);
    if (!rank) continue;
    if (top < 0) top = rank->depth;
    const auto free = std::find(seen.begin(), seen.end(), std::nullopt);
    if (free != seen.end()) *free = rank;
    if (free - seen.begin() < 2) continue;
    if (seen[0] == seen[1] && seen[1] == seen[2]) return seen[0]->depth;
    if (seen[0] == seen[1]) {
      seen[2].reset();
    } else if (seen[1] == seen[2]) {
      seen[0].reset();
    } else {
      seen.fill(std::nullopt);
    }
  }
  return top;
}

// --- Confirming headings, and moving them to their rank

/// Not when it looks like a confirmed heading before it in its list.
bool CanBeMoved(const Heading& node) {
  const std::string_view own = View(node.m_label);
  const auto dotted = [](std::string_view id) { return id.find('.') != id.npos; };
  for (const Heading* other = PrevEntry(&node); other != nullptr; other = PrevEntry(other)) {
    const std::string_view id = View(other->m_label);
    if (IsVerified(*other) && SameFont(*other->m_pgData, *node.m_pgData) && id.size() == own.size() &&
        (own.empty() || (dotted(own) && dotted(id))))
      return false;
  }
  return true;
}

Heading* FindTrueNode(const Heading& node) {
  Heading* other = PrevEntry(&node);
  while (other != nullptr && !IsVerified(*other)) other = PrevEntry(other);
  return other;
}

bool ComesAfter(const Heading& member, const Heading& node) {
  return member.m_page > node.m_page ||
         (member.m_page == node.m_page && SameFont(*member.m_pgData, *node.m_pgData) &&
          LiesAfter(member, node));
}

/// In reading order.
void InsertToSibling(zqDblList& list, Heading* node) {
  InsertBefore(list, node, FindIn(list, [node](const Heading& member) { return ComesAfter(member, *node); }));
}

/// Puts the node into one of the lists further down. limit is the page of the heading that follows this list;
/// the node may end a list that has nothing on its page only before that page, or with atLimit also on it.
bool InsertToGrandParent(zqDblList& list, Heading* node, int32_t down, int32_t limit, bool atLimit) {
  if (down == 0) {
    const Heading* const next =
        FindIn(list, [node](const Heading& member) { return ComesAfter(member, *node); });
    const bool onItsPage =
        FindIn(list, [node](const Heading& member) { return member.m_page == node->m_page; });
    if (next == nullptr && !onItsPage && (atLimit ? limit < node->m_page : limit <= node->m_page))
      return false;
    InsertBefore(list, node, next);
    return true;
  }
  Heading* last = nullptr;
  for (Heading* member = FirstEntry(list); member != nullptr && member->m_page <= node->m_page;
       member = NextEntry(member)) {
    const Heading* const next = NextEntry(member);
    if (member->GetCount() > 0 &&
        InsertToGrandParent(*member, node, down - 1, next != nullptr ? next->m_page : limit, atLimit))
      return true;
    last = member;
  }
  if (down != 1) return false;
  last != nullptr ? last->Append(node) : list.Prepend(node);
  return true;
}

Heading* Verify(Heading* node) {
  node->m_confidence = zqHeadingInContents;
  return node;
}

/// The entry's heading among the kids of a node, which it then leaves for the node's own list.
Heading* DoKidsMatch(zqDblList& list, Heading& node, const Entry& entry) {
  Heading* const kid = FindIn(node, [&entry](const Heading& h) { return !IsVerified(h) && Names(entry, h); });
  if (kid == nullptr || kid->m_page != entry.m_targetPage || !CanBeMoved(*kid)) return nullptr;
  node.Detach(kid);
  InsertToSibling(list, kid);
  return Verify(kid);
}

/// The entry's heading at its depth, or one too deep.
Heading* DoesMatch(zqDblList& list, const Entry& entry, int32_t down) {
  for (Heading* node = FirstEntry(list); node != nullptr && node->m_page <= entry.m_targetPage;
       node = NextEntry(node)) {
    if (down == 0 && !IsVerified(*node)) {
      if (!Names(entry, *node)) continue;
      if (node->m_page == entry.m_targetPage) return Verify(node);
    }
    if (Heading* found = down == 0 ? DoKidsMatch(list, *node, entry) : DoesMatch(*node, entry, down - 1))
      return found;
  }
  return nullptr;
}

/// The entry's heading above its depth. It goes down, under the confirmed heading before it.
Heading* DoParentsMatch(zqDblList& list, const Entry& entry, int32_t down) {
  if (down == 0) return nullptr;
  for (Heading* node = FirstEntry(list); node != nullptr && node->m_page <= entry.m_targetPage;
       node = NextEntry(node)) {
    if (IsVerified(*node) || node->m_page != entry.m_targetPage || !Names(entry, *node)) {
      if (Heading* found = DoParentsMatch(*node, entry, down - 1)) return found;
      continue;
    }
    if (Heading* parent = FindTrueNode(*node); parent != nullptr && CanBeMoved(*node)) {
      const int32_t limit = NextEntry(node) != nullptr ? NextEntry(node)->m_page : INT32_MAX;
      list.Detach(node);
      if (down == 1 || !(InsertToGrandParent(*parent, node, down - 1, limit, false) ||
                         InsertToGrandParent(*parent, node, down - 1, limit, true)))
        InsertToSibling(*parent, node);
    }
    return Verify(node);
  }
  return nullptr;
}

// --- Headings that only the contents know

zqPGData* FindPGData(const zqParagraphIndex& index, const Entry& entry) {
  const zqParagraphIndex::Page page = index.PageAt(entry.m_targetPage);
  for (uint32_t slot = page.first; slot <= page.last; ++slot) {
    zqPGData* const record = index.CurrPGData(slot);
    if (record != nullptr && Names(entry, ReadableText(*record), *record)) return record;
  }
  return nullptr;
}

template <class Char>
zqTmpStr<Char> Labelled(const zqTmpStr<Char>& label, const zqTmpStr<Char>& title) {
  if (label.length() == 0) return title;
  zqTmpStr<Char> text = label;
  text += Char{' '};
  return text += title;
}

/// As ComesAfter, for a new heading whose font need only be of about the same size.
bool ComesAfterNew(const Heading& member, const Heading& node) {
  constexpr float kSimilarSize = 2;  // points
  return member.m_page > node.m_page ||
         (member.m_page == node.m_page && std::abs(SizeOf(member) - SizeOf(node)) <= kSimilarSize &&
          LiesAfter(member, node));
}

/// The heading that the node follows, further down. Null, but an answer, when that is the first of its list.
std::optional<Heading*> FindInsertList(const zqDblList& list, const Heading& node, int32_t down) {
  const auto unlessFirst = [](Heading* chosen) {
    return chosen != nullptr && chosen->Prev() ? chosen : nullptr;
  };
  for (Heading* member = FirstEntry(list); member != nullptr; member = NextEntry(member)) {
    if (down > 0) {
      if (const auto found = FindInsertList(*member, node, down - 1)) return found;
    } else if (member->m_page > node.m_page) {
      return unlessFirst(PrevEntry(member));
    } else if (member->m_page == node.m_page && LiesAfter(node, *member) &&
               (NextEntry(member) == nullptr || NextEntry(member)->m_page != node.m_page)) {
      return unlessFirst(member);
    }
  }
  return std::nullopt;
}

/// The last heading further down that stands on an earlier page, but not on the title page.
Heading* FindInsertListReverse(const zqDblList& list, const Heading& node, int32_t down) {
  for (Heading* member = LastEntry(list); member != nullptr; member = PrevEntry(member)) {
    if (down > 0) {
      if (Heading* found = FindInsertListReverse(*member, node, down - 1)) return found;
    } else if (member->m_page > 0 && member->m_page < node.m_page) {
      return member;
    }
  }
  return nullptr;
}

void AddToTop(zqDblList& headings, std::unique_ptr<Heading> node) {
  const auto overlaps = [&node](const Heading& member) {
    return member.m_page == node->m_page && RectsOverlap(RectOf(member), RectOf(*node));
  };
  const Heading* const next = FindIn(
      headings, [&](const Heading& member) { return ComesAfterNew(member, *node) || overlaps(member); });
  if (next == nullptr || !overlaps(*next)) InsertBefore(headings, node.release(), next);
}

/// previous is the paragraph of the entry before, if that one has been found.
void AddBelow(Heading& parent, std::unique_ptr<Heading> node, const zqPGData* previous) {
  for (Heading* list = &parent; list != nullptr && list->m_page <= node->m_page; list = NextEntry(list)) {
    const Heading* const kid = FindIn(*list, [&](const Heading& member) {
      return previous != nullptr ? member.m_pgData == previous : ComesAfterNew(member, *node);
    });
    if (kid != nullptr)
      return InsertBefore(*list, node.release(), previous != nullptr ? NextEntry(kid) : kid);
  }
  parent.Append(node.release());
}

void AddToDocStruct(const zqParagraphIndex& index, const Entry& entry, zqDblList& headings, int32_t depth) {
  zqPGData* const record = FindPGData(index, entry);
  const zqPGData* const previous = PrevEntry(&entry) != nullptr ? PrevEntry(&entry)->m_pgData : nullptr;
  if (record == nullptr || (previous != nullptr && !SameFont(*previous, *record))) return;
  auto node = std::make_unique<Heading>();
  node->m_confidence = zqHeadingInContents;
  node->m_page = record->m_page;
  node->m_pgData = record;
  node->m_title = Labelled(entry.m_label, entry.m_title);
  node->m_wtitle = Labelled(entry.m_wlabel, entry.m_wtitle);
  if (depth == 0) return AddToTop(headings, std::move(node));
  Heading* parent = FindInsertList(headings, *node, depth - 1).value_or(nullptr);
  if (parent == nullptr) parent = FindInsertListReverse(headings, *node, depth - 1);
  if (parent != nullptr) AddBelow(*parent, std::move(node), previous);
}

// --- The check

class OutlineCheck {
 public:
  OutlineCheck(const zqParagraphIndex& index, zqDblList& headings, int32_t top)
      : m_index(index), m_headings(headings), m_top(top) {}

  /// depth is that of the headings which these entries name. False when the user has cancelled.
  bool ProcVerify(const zqDblList& entries, int32_t depth) {
    constexpr uint32_t kEntriesPerPing = 50;
    if (depth >= std::ssize(m_sizes)) m_sizes.resize(static_cast<size_t>(depth) + 1);
    for (Entry* entry = FirstEntry<Entry>(entries); entry != nullptr; entry = NextEntry(entry)) {
      if (++m_count % kEntriesPerPing == 0 && !zqKS::Ping()) return false;
      if (entry->m_targetPage != 0) {
        const Heading* heading = DoesMatch(m_headings, *entry, depth);
        if (heading == nullptr) heading = DoParentsMatch(m_headings, *entry, depth);
        if (heading != nullptr) {
          entry->m_pgData = heading->m_pgData;
        } else {
          AddToDocStruct(m_index, *entry, m_headings, depth);
        }
      }
      if (entry->GetCount() > 0 && !ProcVerify(*entry, depth + 1)) return false;
    }
    return true;
  }

  /// Each depth has the size of its last confirmed heading.
  void GetFontSizeAtLevel(const zqDblList& list, size_t depth) {
    if (depth >= m_sizes.size()) return;
    for (const Heading* node = LastEntry(list); node != nullptr; node = PrevEntry(node)) {
      if (IsVerified(*node) && m_sizes[depth] == 0) m_sizes[depth] = SizeOf(*node);
      GetFontSizeAtLevel(*node, depth + 1);
    }
  }

  /// No contents name the title of the document. It is the largest text on the first page with headings, and
  /// stands before all that they name.
  void FindTitle() {
    const Heading* const first = FirstEntry(m_headings);
    for (const Heading* node = first; node != nullptr && node->m_page == first->m_page && !IsVerified(*node);
         node = NextEntry(node)) {
      if (m_title == nullptr || SizeOf(*node) > SizeOf(*m_title)) m_title = node;
    }
  }

  /// Only at the depths that the contents reach. They need not name each section of a section, nor what heads
  /// the parts of each.
  void DeleteExtraItems(zqDblList& list, size_t depth, const Heading* parent = nullptr) const {
    if (depth >= m_sizes.size()) return;
    const auto stays = [parent](const Heading& heading) {
      return heading.m_confidence != zqHeadingAlone || (parent != nullptr && CountsOn(*parent, heading));
    };
    for (Heading* next = FirstEntry(list); next != nullptr;) {
      Heading* const node = std::exchange(next, NextEntry(next));
      if (stays(*node) || node == m_title || depth < static_cast<size_t>(m_top) ||
          Fits(*node, m_sizes[depth]) || NamesPart(*node, m_sizes[depth])) {
        DeleteExtraItems(*node, depth + 1, node);
        continue;
      }
      Heading* const before = PrevEntry(node);
      while (Heading* kid = before != nullptr ? FindIn(*node, stays) : nullptr) {
        node->Detach(kid);
        before->Append(kid);
      }
      list.Delete(node);
    }
  }

 private:
  static constexpr float kSameSize = 1;  // points

  /// "2.3.1" below "2.3".
  static bool CountsOn(const Heading& parent, const Heading& node) {
    const std::string_view outer = View(parent.m_label), own = View(node.m_label);
    return !outer.empty() && own.starts_with(outer) && own.substr(outer.size()).starts_with('.');
  }

  /// Larger than the headings that the contents name, and right above one that stays. Contents may name parts
  /// without a page, or not at all.
  bool NamesPart(const Heading& node, float sizeAtDepth) const {
    const Heading* const below = FirstEntry(node) != nullptr ? FirstEntry(node) : NextEntry(&node);
    if (sizeAtDepth <= 0 || SizeOf(node) <= sizeAtDepth + kSameSize || below == nullptr ||
        below->m_confidence == zqHeadingAlone)
      return false;
    uint32_t slot = m_index.PageAt(node.m_page).first;
    while (slot != 0 && m_index.CurrPGData(slot) != node.m_pgData) slot = m_index.NextSlot(slot);
    return m_index.NextPGData(slot) == below->m_pgData;
  }

  /// A smaller one names a part of a section, and a larger one may advertise something. With confirmed kids
  /// it fails only after a confirmed heading, which can take them.
  static bool Fits(const Heading& node, float sizeAtDepth) {
    if (sizeAtDepth <= 0 || SizeOf(node) <= sizeAtDepth + kSameSize) return true;
    const Heading* const before = PrevEntry(&node);
    return (before == nullptr || !IsVerified(*before)) && FindIn(node, IsVerified) != nullptr;
  }

  const zqParagraphIndex& m_index;
  zqDblList& m_headings;
  const int32_t m_top;
  const Heading* m_title = nullptr;
  std::vector<float> m_sizes;  // by depth, down to the deepest that the contents reach
  uint32_t m_count = 0;
};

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

int16_t VerifyByTOC(const zqParagraphIndex& index, zqDblList& contents, zqDblList& headings) {
  const int32_t top = CheckTOCData(contents, headings);
  if (top < 0) return zqStatusOK;
  OutlineCheck check(index, headings, top);
  if (!check.ProcVerify(contents, top)) return zqStatusCancelled;
  check.GetFontSizeAtLevel(headings, 0);
  check.FindTitle();
  check.DeleteExtraItems(headings, 0);
  return zqStatusOK;
}
