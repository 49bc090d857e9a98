/*
 * Builds the layout record as an XML tree, keeps it as text in the document keeper, and answers
 * questions about it. A writer begins with StartXmlTree, because the pattern and separator writers
 * add to the "layout" element made there, and ends with StoreInDocKeeper, which replaces the text
 * stored before. A reader parses a tree of its own with GetXmlTreeFromKeeper. The lookups answer
 * pointers into that tree, so these last no longer than the tree does.
 */
#include "ks/regions/layout_memory/layout_record.h"

#include <optional>

#include "engine/ks.h"
#include "foundation/xmlstore.h"
#include "ks/common/keeper_lists.h"
#include "ks/regions/columns/column_separator.h"
#include "run/keeper_names.h"

namespace {

// Answers the element just added, so that a caller can go on to fill a container. The type of the
// value decides the type of the element, which IntOf checks on reading.
template <class Value>
zqXmlStore& Add(zqXmlStore& parent, const char* tag, Value value) {
  parent.Add(std::make_unique<zqXmlStore>(tag, value));
  return *parent.Items().back();
}

// Dereferences without a check, so the record must come from StartXmlTree.
zqXmlStore& LayoutOf(zqXmlStore& record) { return *record.Item(1, "layout"); }

// An element of another type counts as missing, so a malformed record is treated like an
// incomplete one.
std::optional<int32_t> IntOf(const zqXmlStore& parent, const char* tag) {
  const zqXmlStore* item = parent.Item(1, tag);
  return item != nullptr && item->Type() == zqXmlInt ? std::optional(item->Int()) : std::nullopt;
}

/// Tables run over pages, so "Find Frames" must meet them again on the next.
void CarryTablesOver(const zqXmlStore& before, int32_t page, zqXmlStore& record) {
  // A table of page 3 is still carried into the record of page 8, since 3 is not below 8 - 5, and
  // is dropped on page 9.
  constexpr int32_t kPagesKept = 5;
  const zqXmlStore* tables = before.Item(1, "tables");
  if (tables == nullptr) return;
  zqXmlStore* kept = nullptr;
  for (const auto& table : tables->Items()) {
    // A table without a page number counts as older than every page and is dropped.
    if (IntOf(*table, "pageNumb").value_or(INT32_MIN) < page - kPagesKept) continue;
    // Made with the first table worth keeping, so that a record without such tables has no
    // "tables" element at all.
    if (kept == nullptr) kept = &Add(record, "tables", zqXmlContainer);
    kept->Add(std::make_unique<zqXmlStore>(*table));
  }
}

/// The n-th pattern from 1; null when it is missing or malformed.
zqXmlStore* FindNthPatternInXML(const zqXmlStore& layout, const char* tag, uint32_t n,
                                zqPagePattern& pattern) {
  zqXmlStore* item = layout.Item(n, tag);
  if (item == nullptr) return nullptr;
  // Missing numbers get values that fail the test below, so one test covers both missing and
  // senseless ones.
  pattern.firstPage = IntOf(*item, "pageFirst").value_or(-1);
  pattern.lastPage = IntOf(*item, "pageLast").value_or(-1);
  pattern.period = IntOf(*item, "period").value_or(0);
  pattern.confidence = IntOf(*item, "confidence").value_or(0);
  // The period must be at least 1, because FindPageContainerInXmlPattern divides by it.
  const bool sound = pattern.firstPage >= 0 && pattern.firstPage <= pattern.lastPage && pattern.period >= 1 &&
                     pattern.confidence != 0;
  return sound ? item : nullptr;
}

}  // namespace

std::unique_ptr<zqXmlStore> StartXmlTree(int32_t page, const zqRect& pageRect, const zqXmlStore* before) {
  auto record = std::make_unique<zqXmlStore>("document", zqXmlContainer);
  zqXmlStore& layout = Add(*record, "layout", zqXmlContainer);
  Add(layout, "pageFirst", page);
  Add(layout, "pageLast", page);
  layout.AddRect(pageRect);
  if (before != nullptr) CarryTablesOver(*before, page, *record);
  return record;
}

void Store_H_F_Pattern(zqXmlStore& record, const char* tag, const zqPagePattern& pattern) {
  zqXmlStore& item = Add(LayoutOf(record), tag, zqXmlContainer);
  Add(item, "pageFirst", pattern.firstPage);
  Add(item, "pageLast", pattern.lastPage);
  Add(item, "period", pattern.period);
  Add(item, "confidence", pattern.confidence);
  Add(item, "pageSide", pattern.pageSide);
  item.AddRect(pattern.rect);
}

void SaveSeparSetInXmlTree(zqXmlStore& record, int32_t firstPage, int32_t lastPage,
                           const std::vector<zqColSepar>& separators) {
  // Nothing is written for an empty set or a senseless range; front() below relies on there being
  // a separator.
  if (separators.empty() || firstPage < 0 || lastPage < firstPage) return;
  zqXmlStore& set = Add(LayoutOf(record), "separatorSet", zqXmlContainer);
  // A set of one page has "pageNumb" alone, which FindXmlSeparSet takes as both its first and its
  // last page.
  if (firstPage == lastPage) {
    Add(set, "pageNumb", firstPage);
  } else {
    Add(set, "pageFirst", firstPage);
    Add(set, "pageLast", lastPage);
  }
  Add(set, "numbOfSepars", static_cast<int32_t>(separators.size()));
  // The direction of the first separator is written for the whole set, and GetDocSeparsFromXmlTree
  // accepts or refuses the set by it.
  Add(set, "vertical", separators.front().vertical);
  for (const zqColSepar& separator : separators) {
    zqXmlStore& item = Add(set, "separator", zqXmlContainer);
    Add(item, "confidence", separator.confidence);
    item.AddRect(separator.Rect());
  }
}

int16_t StoreInDocKeeper(const zqXmlStore& record) {
  constexpr uint32_t kIndent = 4;
  auto text = std::make_unique<zqTmpStr<char>>();
  const zqXmlStore* top = &record;
  if (!zqXmlStore::Save(*text, 1, &top, kIndent, 0, false)) return zqStatusNoMemory;
  zqList* const list = OpenGlobalKeeperList(zqKeeperDoc, kDocXmlTreeKeeper);
  if (list == nullptr) return zqStatusNoObject;
  // The list holds one record. The old text goes only after the new one has been written out and
  // the list opened, so a failure in either leaves the old one in place.
  list->Purge();
  return list->Append(0, nullptr, text.release(), zqOwnedToo) ? zqStatusOK : zqStatusNoObject;
}

std::unique_ptr<zqXmlStore> GetXmlTreeFromKeeper() {
  std::unique_ptr<zqXmlStore> record;
  const zqList* list = FindGlobalKeeperList(zqKeeperDoc, kDocXmlTreeKeeper);
  // After a failed parse the caller gets null, never a tree that was filled in part.
  if (!zqXmlStore::GetXmlTreeFromKeeperList(list, &record, nullptr)) record.reset();
  return record;
}

// Relies on sets in ascending order of their first page, as the scan stops at the first that
// begins later. With sets for pages 2 to 4 and 6 to 9, page 5 finds none of its own; allowPrevious
// gives it the first set, which lasted to page 4.
zqXmlStore* FindXmlSeparSet(const zqXmlStore& record, int32_t page, bool allowPrevious) {
  constexpr int32_t kTitlePages = 2;
  const zqXmlStore* layout = record.Item(1, "layout");
  // StartXmlTree gives each layout two page numbers and a rectangle, so one with fewer than three
  // elements is malformed.
  if (layout == nullptr || layout->Size() < 3) return nullptr;
  zqXmlStore* previous = nullptr;
  for (uint32_t n = 1; zqXmlStore* set = layout->Item(n, "separatorSet"); ++n) {
    const auto only = IntOf(*set, "pageNumb");
    const auto first = only ? only : IntOf(*set, "pageFirst"), last = only ? only : IntOf(*set, "pageLast");
    // One malformed set ends the whole search, even when an earlier set could have served as the
    // previous one.
    if (!first || !last || !IntOf(*set, "numbOfSepars")) return nullptr;
    if (*first == page || (page == 0 && *first > 0 && *first <= kTitlePages)) return set;
    if (*first > page) break;
    // A later set replaces an earlier candidate, also with null when it ended too soon.
    previous = *last >= page - 1 ? set : nullptr;
  }
  return allowPrevious ? previous : nullptr;
}

std::vector<zqRect> GetDocSeparsFromXmlTree(const zqXmlStore* set, bool wantVertical) {
  if (set == nullptr) return {};
  const zqXmlStore* vertical = set->Item(1, "vertical");
  // A set that does not tell its direction counts as vertical.
  if ((vertical == nullptr || vertical->Boolean()) != wantVertical) return {};
  std::vector<zqRect> rects;
  const int32_t count = IntOf(*set, "numbOfSepars").value_or(0);
  for (int32_t n = 1; n <= count; ++n) {
    const zqXmlStore* separator = set->Item(static_cast<uint32_t>(n), "separator");
    const zqXmlStore* rect = separator != nullptr ? separator->Item(1, "rect") : nullptr;
    // All or nothing: one separator without a readable rectangle discards the whole set, since a
    // missing gutter would merge two columns.
    if (rect == nullptr || !rect->GetRect(rects.emplace_back())) return {};
  }
  return rects;
}

std::vector<zqRect> GetLayoutSeparsFromXmlTree(const zqXmlStore& layout, bool wantVertical) {
  std::vector<zqRect> rects;
  const int32_t count = IntOf(layout, "numbOfSepars").value_or(0);
  for (int32_t n = 1; n <= count; ++n) {
    const zqXmlStore* separator = layout.Item(static_cast<uint32_t>(n), "separator");
    if (separator == nullptr) break;
    const zqXmlStore* vertical = n == 1 ? separator->Item(1, "vertical") : nullptr;
    if ((vertical == nullptr || vertical->Boolean()) != wantVertical) return {};
    const zqXmlStore* item = separator->Item(1, "rect");
    // More lenient than GetDocSeparsFromXmlTree: a separator without a readable rectangle is
    // passed over and the others are kept.
    if (zqRect rect; item != nullptr && item->GetRect(rect)) rects.push_back(rect);
  }
  return rects;
}

zqXmlStore* FindPageContainerInXmlPattern(const zqXmlStore& record, int32_t page, const char* tag) {
  constexpr uint32_t kMostPatterns = 16;
  const zqXmlStore* layout = record.Item(1, "layout");
  for (uint32_t n = 1; layout != nullptr && n <= kMostPatterns; ++n) {
    zqPagePattern p;
    zqXmlStore* item = FindNthPatternInXML(*layout, tag, n, p);
    // A null item ends the search too, so patterns after a malformed one are not reached. A
    // pattern for pages 3 to 9 with period 2 takes page 7, as (7 - 3) % 2 is 0, but not page 6.
    if (item == nullptr ||
        (p.firstPage <= page && page <= p.lastPage && (page - p.firstPage) % p.period == 0))
      return item;
  }
  return nullptr;
}
