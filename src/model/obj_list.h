#pragma once
#include "foundation/skiplist.h"
#include "model/cso.h"

template <>
struct zqOrder<zqCSO> {
  static bool Less(const zqCSO& a, const zqCSO& b) { return a.Compare(b) < 0; }
  static bool Equal(const zqCSO& a, const zqCSO& b) { return a.Compare(b) == 0; }
};

template <class T>
class zqObjList;

/// Content objects in document order, and what is done to all of them at once. A knowledge source fills one,
/// moves or deletes its objects, and drops it.
///
/// The order is that of the time when each object was added; after moves, search and detach can fail. The
/// list owns nothing. Group operations stop at the first object that refuses, and leave moved what has moved.
template <>
class zqObjList<zqCSO> : public zqSkipList<zqCSO> {
 public:
  zqObjList() : zqSkipList<zqCSO>(11, true, true) {}

  /// Makes every object a kid of parent, which is put before the first one when it hangs nowhere yet.
  /// bySerial sorts them among the kids by painting order; else they are appended. The parent's visible
  /// bounds grow by theirs unless keepBounds.
  bool MoveUnder(zqCSO* parent, bool keepBounds, bool bySerial);
  bool MoveBefore(zqCSO* target);
  bool MoveAfter(zqCSO* target);
  /// Takes the objects out of the tree.
  bool Detach();
  /// Deletes the objects. The list can then only be emptied or destroyed.
  bool Delete(bool quiet);
  /// Moves every object and all its descendants under parent, side by side, and adds the descendants to the
  /// list.
  bool FlattenTree(zqCSO* parent);
  /// The same for the descendants of one object, each after its own.
  bool FlattenKids(zqCSO* object, zqCSO* parent);
};
