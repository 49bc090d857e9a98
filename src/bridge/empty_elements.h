#pragma once
#include <map>
#include <set>
#include <string>
#include <vector>

#include "bridge/struct_kids.h"

/// Elements without any content, as the empty cells of a table. No page leads to them, yet they must not get
/// lost when the structure is written anew: each goes along with the page of what stands before it.
///
/// The same goes for kids that no page load makes a node of: marked content inside form XObjects, and
/// annotations like lines and pop-ups. They stay as they are, and elements that hold nothing else count as
/// empty ones of their page.
class EmptyElements {
 public:
  /// To be made before any page is written, for that leaves the old elements empty.
  explicit EmptyElements(ObxObj root);
  /// In the order of the structure. The label is that of the page's own root, for a page written before.
  std::vector<ObxObj> OfPage(ObxObj page, const std::string& label) const;
  /// Gives what has no node to the element that now stands for the old one.
  void MoveKids(ObxObj old, ObxObj made, HostPage page);

 private:
  const ObxObj m_root;
  std::map<ObxObj, std::vector<ObxObj>, ObxObjLess> m_pages;
  std::set<ObxObj, ObxObjLess> m_holders;  ///< of kids without a node
};
