/*
 * Finds the structure elements that hold nothing a page load would make a node of, and lists them
 * by page. findEmpty walks the structure depth first with its own stack and gives each element a
 * page from the content around it; the constructor does so for the whole tree, OfPage again for a
 * page that has its own filled root by now. The walk also notes which elements hold kids without a
 * node, and MoveKids uses that set to carry those kids over to a new element.
 */
#include "bridge/empty_elements.h"

#include <algorithm>
#include <string>
#include <utility>

#include "bridge/annot_helpers.h"
#include "bridge/page_loader.h"
#include "bridge/parent_tree.h"
#include "host/atoms.h"
#include "host/object_read.h"
#include "host/structure.h"

using namespace SL_Atoms;

namespace {

using ByPage = std::map<ObxObj, std::vector<ObxObj>, ObxObjLess>;

bool hasNoNode(ObxObj kid) {
  return ObxObjIsPDSMCR(kid) ? PDSMCRIsOfStream(kid) : IsAnnotWithoutNode(HostDictGet(kid, Object_K));
}

/// The empty elements below the top one, by the page of what stands before them, or else behind them. The
/// page given stands before all. Holders receives the elements with kids that have no node.
ByPage findEmpty(ObxObj top, ObxObj page, std::set<ObxObj, ObxObjLess>& holders) {
  struct Record {
    ObxObj element;
    std::size_t parent;
    ObxObj page;
    bool empty = true;
    bool placed = false;  ///< by something that it holds
  };
  struct Open {
    std::size_t record;
    int32_t next, count;
  };
  std::vector<Record> records{{top, 0, page}};
  std::vector<Open> open{{0, 0, StructElemGetNumKids(top)}};
  std::set<ObxObj, ObxObjLess> seen{top};
  // With kids A (empty), B (on page 1), C (empty) and D (on page 2), A and C both go to page 1: A
  // because no page was known until B.
  std::size_t placed = 0;  // the records before it know their page
  while (!open.empty()) {
    const std::size_t at = open.back().record;
    if (open.back().next >= open.back().count) {
      open.pop_back();
      continue;
    }
    const ObxObj element = records[at].element;
    const ObxObj kid = PDSElementGetKidPrivate(element, open.back().next++);
    if (ObxObjIsPDSMCR(kid) || ObxObjIsPDSOBJR(kid)) {
      const bool stays = hasNoNode(kid);
      if (stays)
        holders.insert(element);
      else
        records[at].empty = false;
      ObxObj own;
      if (!ObxDictGetIfKnown(kid, PDSPage_K, &own) || !hostIs(own, kHostDict))
        own = HostDictGet(element, PDSPage_K);
      if (!hostIs(own, kHostDict)) continue;
      if (hostIs(page, kHostNull))
        for (; placed < records.size(); ++placed) records[placed].page = own;
      page = own;
      // A kid that stays fixes the page of its element and of those above, up to the first that is
      // fixed already.
      for (std::size_t up = at; stays && !records[up].placed; up = records[up].parent) {
        records[up].page = own;
        records[up].placed = true;
      }
    } else if (ObxObjIsPDSElement(kid) && seen.insert(kid).second) {
      // Elements met before are not entered again, so a circle in the kids ends.
      records.push_back({kid, at, page});
      open.push_back({records.size() - 1, 0, StructElemGetNumKids(kid)});
    }
  }
  // Parents precede their kids in records, so one pass backwards carries the news of content up to
  // all ancestors.
  for (std::size_t i = records.size() - 1; i > 0; --i)
    if (!records[i].empty) records[records[i].parent].empty = false;
  ByPage pages;
  for (std::size_t i = 1; i < records.size(); ++i)
    if (records[i].empty && hostIs(records[i].page, kHostDict))
      pages[records[i].page].push_back(records[i].element);
  return pages;
}

}  // namespace

EmptyElements::EmptyElements(ObxObj root) : m_root(root) {
  // Kept apart until the check below is done; m_holders is filled in either case.
  ByPage pages = findEmpty(root, HostObjNewNull(), m_holders);
  for (int32_t i = 0, count = HostStructTreeRootGetNumKids(root); i < count; ++i) {
    const ObxObj kid = PDSElementGetKidPrivate(root, i);
    // Some pages were written in an earlier run: elements are empty because of that.
    if (hostIs(kid, kHostDict) && HostStructElemGetType(kid) == PageRoot_K && StructElemGetNumKids(kid) > 0)
      return;
  }
  m_pages = std::move(pages);
}

void EmptyElements::MoveKids(ObxObj old, ObxObj made, HostPage page) {
  if (m_holders.erase(old) == 0) return;
  // Collected first, because removing kids shifts the places of the rest.
  std::vector<std::pair<int32_t, ObxObj>> kids;
  for (int32_t i = 0, count = StructElemGetNumKids(old); i < count; ++i)
    if (const ObxObj kid = PDSElementGetKidPrivate(old, i);
        (ObxObjIsPDSMCR(kid) || ObxObjIsPDSOBJR(kid)) && hasNoNode(kid))
      kids.emplace_back(i, kid);
  for (const auto& [place, kid] : kids) {
    // Settled before the move, since the kid may take its page from the old element.
    ObxObj onPage;
    if (!ObxDictGetIfKnown(kid, PDSPage_K, &onPage) && !ObxDictGetIfKnown(old, PDSPage_K, &onPage))
      onPage = HostPageGetObj(page);
    const int32_t count = StructElemGetNumKids(made);
    if (ObxObjIsPDSOBJR(kid)) {
      const ObxObj object = HostDictGet(kid, Object_K);
      StructElementRemoveOBJ(old, object);
      // Place 4 in an element with two kids gives 1, the index of the last; place 0 gives -1.
      HostStructElemAddKidObj(made, onPage, object, std::min(place, count) - 1);
      continue;
    }
    HostDictPut(kid, PDSPage_K, onPage);
    Internal_StructElementRemoveKid(old, kid);
    StructElementInsertKid(made, kid, static_cast<uint32_t>(place));
    PDSMCRSetParent(kid, made);
    if (place > 0 || count != 1) continue;
    const ObxObj both = HostDictGet(made, PDSKids_K), other = HostArrayGet(both, 0);  // it stayed in front
    // [other, kid] becomes [kid], then [kid, other].
    HostArrayRemoveNth(both, 0);
    HostArrayInsert(both, 1, other);
  }
  // The new element may be replaced in its turn.
  m_holders.insert(made);
}

std::vector<ObxObj> EmptyElements::OfPage(ObxObj page, const std::string& label) const {
  ObxObj own;
  const bool written =
      HostStructTreeRootFindByID(m_root, label.data(), static_cast<int32_t>(label.size()), &own) &&
      StructElemGetNumKids(own) > 0;
  std::set<ObxObj, ObxObjLess> holders;
  // The page itself is given as the start, so elements before any content fall to it.
  const ByPage ofOwn = written ? findEmpty(own, page, holders) : ByPage{};
  const ByPage& from = written ? ofOwn : m_pages;
  const auto found = from.find(page);
  return found != from.end() ? found->second : std::vector<ObxObj>{};
}
