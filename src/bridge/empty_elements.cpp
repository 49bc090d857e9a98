#include "bridge/empty_elements.h"

#include <set>
#include <string>

#include "host/atoms.h"
#include "host/object_read.h"
#include "host/structure.h"

using namespace SL_Atoms;

namespace {

using ByPage = std::map<ObxObj, std::vector<ObxObj>, ObxObjLess>;

/// The empty elements below the top one, by the page of what stands before them, or else behind them. The
/// page given stands before all.
ByPage findEmpty(ObxObj top, ObxObj page) {
  struct Record {
    ObxObj element;
    std::size_t parent;
    ObxObj page;
    bool empty = true;
  };
  struct Open {
    std::size_t record;
    int32_t next, count;
  };
  std::vector<Record> records{{top, 0, page}};
  std::vector<Open> open{{0, 0, StructElemGetNumKids(top)}};
  std::set<ObxObj, ObxObjLess> seen{top};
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
      records[at].empty = false;
      ObxObj own;
      if (!ObxDictGetIfKnown(kid, PDSPage_K, &own) || !hostIs(own, kHostDict))
        own = HostDictGet(element, PDSPage_K);
      if (!hostIs(own, kHostDict)) continue;
      if (hostIs(page, kHostNull))
        for (; placed < records.size(); ++placed) records[placed].page = own;
      page = own;
    } else if (ObxObjIsPDSElement(kid) && seen.insert(kid).second) {
      records.push_back({kid, at, page});
      open.push_back({records.size() - 1, 0, StructElemGetNumKids(kid)});
    }
  }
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
  for (int32_t i = 0, count = HostStructTreeRootGetNumKids(root); i < count; ++i) {
    const ObxObj kid = PDSElementGetKidPrivate(root, i);
    // Some pages were written in an earlier run: elements are empty because of that.
    if (hostIs(kid, kHostDict) && HostStructElemGetType(kid) == PageRoot_K && StructElemGetNumKids(kid) > 0)
      return;
  }
  m_pages = findEmpty(root, HostObjNewNull());
}

std::vector<ObxObj> EmptyElements::OfPage(ObxObj page, const std::string& label) const {
  ObxObj own;
  const bool written =
      HostStructTreeRootFindByID(m_root, label.data(), static_cast<int32_t>(label.size()), &own) &&
      StructElemGetNumKids(own) > 0;
  const ByPage ofOwn = written ? findEmpty(own, page) : ByPage{};
  const ByPage& from = written ? ofOwn : m_pages;
  const auto found = from.find(page);
  return found != from.end() ? found->second : std::vector<ObxObj>{};
}
