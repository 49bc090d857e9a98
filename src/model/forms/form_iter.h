#pragma once
#include <cstdint>
#include <vector>

#include "model/forms/form_object.h"

/// A filter's answer for an object that passed the masks.
enum zqFormIterResponse : int32_t {
  zqFormIterTake = 0,
  zqFormIterSkip = 1,   ///< not this one, but what lies below it
  zqFormIterPrune = 2,  ///< nor what lies below it
};

/// Walks the form objects below a root, an object before its kids, and hands out those that pass. What is
/// excluded hides its whole subtree. A depth of 0 is no limit, 1 the kids only.
///
/// With `it++` the iterator already stands on the next match: the object in hand may be moved, and destroyed
/// unless the next match lies below it.
class zqFormIter {
 public:
  using Filter = zqFormIterResponse (*)(const zqFormObject* object, void* data);

  explicit zqFormIter(const zqFormObject& root, uint32_t include = zqFormAll, uint32_t exclude = 0,
                      bool forward = true, int32_t depth = 0);
  zqFormIter(const zqFormObject& root, Filter filter, void* data, bool forward = true, int32_t depth = 0);

  /// To the first match, or to the last.
  void restart(bool forward);
  /// Stands on this object, whatever it is.
  void reset(zqFormObject* object) { m_current = object; }
  /// So many steps from this object; null when the walk ends before.
  zqFormObject* forward(zqFormObject* object, int32_t steps);
  zqFormObject* backward(zqFormObject* object, int32_t steps);
  explicit operator bool() const { return m_current != nullptr; }
  zqFormObject* current() const { return m_current; }
  zqFormObject* operator++() { return m_current = GetNextNode(m_current); }
  zqFormObject* operator--() { return m_current = GetPrevNode(m_current); }
  zqFormObject* operator++(int);
  zqFormObject* operator--(int);
  /// How many objects are left, the current one included.
  int32_t count(bool forward) const;

 private:
  zqFormObject* GetNextNode(const zqFormNode* from) const;
  zqFormObject* GetPrevNode(const zqFormNode* from) const;
  zqFormObject* GetLastNode(zqFormNode* top) const;
  bool WithinReach(const zqFormNode* node) const;
  zqFormIterResponse TestNode(const zqFormNode* node) const;

  const zqFormObject* m_root;
  zqFormObject* m_current = nullptr;
  int32_t m_depth;
  uint32_t m_include = zqFormAll;
  uint32_t m_exclude = 0;
  Filter m_filter = nullptr;
  void* m_filterData = nullptr;
};

/// The objects of these kinds below root, all of the class T, in the order of the tree. For loops that change
/// it.
template <class T = zqFormObject>
std::vector<T*> zqFormObjects(const zqFormObject& root, uint32_t kinds) {
  std::vector<T*> objects;
  for (zqFormIter it(root, kinds); it; ++it) objects.push_back(static_cast<T*>(it.current()));
  return objects;
}
