#pragma once
#include <vector>

#include "host/page_holder.h"

class KidIndex;
class OBJRManager;

/// The structure that a page had before it is written anew.
///
/// While the new structure is made, page and objects forget theirs, so that the host numbers everything from
/// the start. In the end either the old elements lose the page, or everything is put back.
class OldTags {
 public:
  /// Host errors pass; PutBack then undoes what was done.
  void SetAside(HostPage page, const OBJRManager* objectRefs);
  /// Takes the page's content and objects out of the old elements. What stands for new structure stays.
  void Drop(KidIndex& kids);
  /// Undoes SetAside, and everything that leads to structure made since.
  void PutBack();

 private:
  struct Key {
    ObxObj dict;
    ObxObj value;  ///< the null object for none
    ObxObj element;
  };
  ObxObj m_page{};
  ObxObj m_pageKey{};
  std::vector<ObxObj> m_owners;
  std::vector<Key> m_objects;
};
