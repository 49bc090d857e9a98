#pragma once
#include <map>
#include <set>

#include "host/types.h"

using ObxObjSet = std::set<ObxObj, ObxObjLess>;

/// Which objects of each page the structure refers to: annotations, mostly. Read once from the document's
/// parent tree, which only leads the other way, and kept up to date by the writer.
class OBJRManager {
 public:
  /// References without a page, and what cannot be read, are left out. Host errors are recorded.
  explicit OBJRManager(HostDoc document);
  /// False for page -1.
  bool AddOBJR(ObxObj object, std::int32_t page);
  /// Leaves the set alone when the page has no references.
  void GetOBJRListForPage(std::int32_t page, ObxObjSet& set) const;
  bool RemoveOBJR(ObxObj object, std::int32_t page);

 private:
  std::map<std::int32_t, ObxObjSet> m_pages;
};
