/*
 * Turns the flat list of entries into a tree, after finding the page each one leads to.
 * DelFigTblItems compares m_targetPage, so the page numbers have to be mapped before it runs.
 * TreeBuilder then takes the entries by font size, largest first, and moves them out of the raw
 * list; an entry is itself the list of its children. Reading order, kept in m_entryIndex, decides
 * under which larger entry a smaller one goes.
 */
#include "ks/links/contents/toc_tree.h"

#include <cmath>
#include <map>
#include <set>
#include <string>
#include <unordered_map>
#include <utility>

#include "ks/common/texts.h"
#include "ks/links/words.h"

namespace links {
namespace {

using Entry = zqTocStructure;

Entry* AsEntry(zqDblListNode* node) { return static_cast<Entry*>(node); }
Entry* Next(const Entry& entry) { return AsEntry(entry.Next()); }

// --- Targets

using PagesByText = std::unordered_map<std::string, int32_t>;

void SetTargets(const zqDblList& raw, const PagesByText& pages) {
  for (Entry* entry = AsEntry(raw.Head()); entry != nullptr; entry = Next(*entry)) {
    // The texts must match exactly; an entry whose page text is not found keeps the target it had.
    const auto page = pages.find(std::string(View(entry->m_pageText)));
    if (page != pages.end()) entry->m_targetPage = page->second - 1;
  }
}

// --- Lists of figures

Text ChapterOf(const Entry& entry) { return Part(entry.m_label, 0, entry.m_label.Strcspn(".")); }

/// Whether a list of its own begins with this entry.
bool OnSamePage(const Entry& entry) {
  constexpr int32_t kFewEntries = 5;
  constexpr int32_t kSameMargin = 100;  // units
  constexpr float kSameSize = 0.5f;     // points
  const Entry* const previous = AsEntry(entry.Prev());
  if (previous == nullptr) return false;
  if (!IsEmpty(previous->m_label) && entry.m_label.CharIsOfType(0, zqCharDigit) &&
      ChapterOf(entry) > ChapterOf(*previous))
    return false;  // the next chapter, which counts its pages anew

  int32_t counted = 0, uneven = 0;
  // Neighbours are compared in pairs, up to and including the first pair that leaves the page.
  // More than 5 pairs are needed, thus at least seven entries.
  for (const Entry *a = &entry, *b = Next(entry); b != nullptr; a = b, b = Next(*b)) {
    ++counted;
    uneven += b->m_targetPage < a->m_targetPage || std::abs(b->m_rect.left - a->m_rect.left) >= kSameMargin ||
              std::abs(b->m_fontSize - a->m_fontSize) >= kSameSize;
    if (b->m_page != a->m_page) break;
  }
  return counted > kFewEntries && uneven <= 3;
}

// --- Levels

/// The largest font first, then in reading order.
struct BySize {
  // The index must differ between entries of one size, or the sets would take two for the same and
  // drop one.
  bool operator()(const Entry* a, const Entry* b) const {
    return a->m_fontSize != b->m_fontSize ? a->m_fontSize > b->m_fontSize : a->m_entryIndex < b->m_entryIndex;
  }
};

/// Whether an entry of the same size as the head of a group is of its level.
bool IsMember(const Entry& entry, const Entry& top) {
  const int64_t height = top.m_rect.Height(), indent = int64_t{entry.m_rect.left} - top.m_rect.left;
  // Subsets of one font have names of one length.
  if (entry.m_fontName != top.m_fontName &&
      (entry.m_fontName.length() != top.m_fontName.length() || std::abs(indent) > height / 2))
    return false;
  // With a height of 30, an entry may begin up to 20 units to the right of the top one or 150 to
  // the left. Under another font name of equal length it is 15 to the left.
  return indent > 0 ? 3 * indent <= 2 * height : -indent <= 5 * height;
}

class TreeBuilder {
 public:
  TreeBuilder(zqDblList& raw, zqDblList& root) : m_raw(raw), m_root(root) {
    for (Entry* entry = AsEntry(raw.Head()); entry != nullptr; entry = Next(*entry)) {
      // Entries without a positive size stay in the raw list and out of the tree.
      if (!(entry->m_fontSize > 0)) continue;
      m_waiting.insert(entry);
      if (IsBoldName(View(entry->m_fontName))) m_bold.insert(entry);
    }
  }

  void Build() {
    while (!m_waiting.empty()) {
      // A group without members would leave m_waiting unchanged and the loop without end, so the
      // whole tree is given up.
      if (PlaceGroup(FindTheTop())) continue;
      m_root.DeleteAll();  // the fonts tell no order
      return;
    }
  }

 private:
  struct Node {
    Entry* entry;
    const Node* parent;
  };

  /// A bold font goes before one that is hardly larger.
  Entry& FindTheTop() const {
    constexpr float kBoldBonus = 1.6f;  // points
    Entry* const largest = *m_waiting.begin();
    // A bold font of 10.5 points goes before a plain one of 12, but one of 10 does not.
    const bool bold = !m_bold.empty() && largest->m_fontSize - (*m_bold.begin())->m_fontSize < kBoldBonus;
    return bold ? **m_bold.begin() : *largest;
  }

  /// The nearest earlier entry that is in the tree, or null. bound is the first entry that lies outside of
  /// it.
  const Node* FindNode(int32_t index, int32_t& bound) const {
    // If chapters 0 and 5 are placed, entry 2 finds chapter 0, and the bound becomes 5, so its
    // group cannot reach into the next chapter. The walk through the parents finds the same limit
    // where the nearest entry is the last of its level.
    const auto after = m_placed.lower_bound(index);
    const Node* const found = after == m_placed.begin() ? nullptr : &std::prev(after)->second;
    if (found == nullptr && m_root.Head() != nullptr) bound = AsEntry(m_root.Head())->m_entryIndex;
    for (const Node* node = found; node != nullptr; node = node->parent) {
      if (const Entry* next = Next(*node->entry)) bound = std::min(bound, next->m_entryIndex);
    }
    return found;
  }

  bool PlaceGroup(Entry& top) {
    int32_t bound = INT32_MAX;
    const Node* const parent = FindNode(top.m_entryIndex, bound);
    // A bold top may have plain entries of its size before it in the set, so the group is searched
    // from the first of that size.
    auto it = m_waiting.find(&top);
    while (it != m_waiting.begin() && (*std::prev(it))->m_fontSize == top.m_fontSize) --it;
    std::vector<Entry*> members;
    for (; it != m_waiting.end() && (*it)->m_fontSize == top.m_fontSize && (*it)->m_entryIndex < bound;
         ++it) {
      if (IsMember(**it, top)) members.push_back(*it);
    }
    // Placing erases from m_waiting, which would invalidate the iterator of the loop above; hence
    // the members are collected first.
    for (Entry* member : members) AddToStructure(parent, *member);
    return !members.empty();
  }

  void AddToStructure(const Node* parent, Entry& entry) {
    zqDblList& level = parent != nullptr ? *parent->entry : m_root;
    // Groups of different sizes can share a level, so the place is searched from the end by index.
    zqDblListNode* before = level.Tail();
    while (before != nullptr && AsEntry(before)->m_entryIndex > entry.m_entryIndex) before = before->Prev();
    m_raw.Detach(&entry);
    level.Insert(&entry, before);
    m_waiting.erase(&entry);
    m_bold.erase(&entry);
    m_placed.emplace(entry.m_entryIndex, Node{&entry, parent});
  }

  zqDblList& m_raw;
  zqDblList& m_root;
  std::set<Entry*, BySize> m_waiting;
  std::set<Entry*, BySize> m_bold;   ///< of those
  // Nodes point to their parents in here, which holds because a map does not move its elements
  // when others are added.
  std::map<int32_t, Node> m_placed;  ///< by the entry's number
};

}  // namespace

void MapPageNumber(const zqDblList& raw, const std::vector<zqLink*>& numbers) {
  PagesByText pages;
  for (const zqLink* number : numbers) pages.emplace(View(number->label), number->sourcePage);
  SetTargets(raw, pages);
}

void MapPageNumberCJK(const zqDblList& raw, const std::vector<zqLink*>& numbers) {
  PagesByText pages;
  // A label 3-12 is entered as 3 and as 12, both for the same page. If a text occurs again, the
  // first page keeps it.
  for (const zqLink* number : numbers) {
    for (const zqMyString& part : Tokens(number->label, "-"))
      pages.emplace(View(part.text), number->sourcePage);
  }
  SetTargets(raw, pages);
}

bool BothPageNumDashFormatCJK(const zqDblList& raw, const std::vector<zqLink*>& numbers) {
  const int64_t dashedPages =
      std::count_if(numbers.begin(), numbers.end(), [](const zqLink* n) { return Contains(n->label, "-"); });
  int64_t dashedEntries = 0;
  for (const Entry* entry = AsEntry(raw.Head()); entry != nullptr; entry = Next(*entry))
    dashedEntries += Contains(entry->m_pageText, "-");
  // Of 100 page labels, 19 with a dash are too few to matter; with 20, more than 10 entries must
  // have one too.
  return std::ssize(numbers) > 5 * dashedPages || 2 * dashedEntries > dashedPages;
}

void DelFigTblItems(zqDblList& raw) {
  int32_t furthest = 0, examinedPage = 0;
  Entry* entry = AsEntry(raw.Head());
  while (entry != nullptr) {
    const int32_t target = entry->m_targetPage;
    const bool fallsBack = target != 0 && target < furthest;
    furthest = std::max(furthest, target);
    // Only the first fall on a page is examined, even if a later test rejects it. After targets 5
    // and 80, a 3 falls back, while 0 does not count as a fall.
    const bool opensList = fallsBack && std::exchange(examinedPage, entry->m_page) != entry->m_page &&
                           (entry->m_title.length() >= 2 || entry->m_label.length() >= 2) &&
                           OnSamePage(*entry);
    if (!opensList) {
      entry = Next(*entry);
      continue;
    }
    // The list takes the rest of its page, and the next pages that go on in its font size.
    const float size = entry->m_fontSize;
    int32_t page = entry->m_page;
    while (entry != nullptr &&
           (entry->m_page == page || (entry->m_page == page + 1 && entry->m_fontSize == size))) {
      page = entry->m_page;
      // The next entry is fetched before the current one is deleted, as its link would be gone
      // afterwards.
      raw.Delete(std::exchange(entry, Next(*entry)));
    }
  }
}

void DoTocStructure(zqDblList& raw, zqDblList& root) { TreeBuilder(raw, root).Build(); }

}  // namespace links
