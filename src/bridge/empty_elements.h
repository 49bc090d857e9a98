#pragma once
#include <map>
#include <string>
#include <vector>

#include "bridge/struct_kids.h"

/// Elements without any content, as the empty cells of a table. No page leads to them, yet they must not get
/// lost when the structure is written anew: each goes along with the page of what stands before it.
class EmptyElements {
 public:
  /// To be made before any page is written, for that leaves the old elements empty.
  explicit EmptyElements(ObxObj root);
  /// In the order of the structure. The label is that of the page's own root, for a page written before.
  std::vector<ObxObj> OfPage(ObxObj page, const std::string& label) const;

 private:
  const ObxObj m_root;
  std::map<ObxObj, std::vector<ObxObj>, ObxObjLess> m_pages;
};
