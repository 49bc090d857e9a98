#pragma once
#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

#include "model/cso.h"

class zqContainer;
class zqList;

// Small edits and walks that the steps before and after the analysis have in common.

/// The objects of these kinds below root, in document order, as the iterator finds them: without hidden
/// layers, and without what lies in objects of the excepted kinds. For loops that change the tree.
std::vector<zqCSO*> zqCollect(zqCSO& root, uint32_t types, uint32_t except = 0);
/// The same with what hidden layers hold, and wherever it lies: nothing may be lost with its container.
std::vector<zqCSO*> zqCollectAll(const zqCSO& root, uint32_t types);
/// Also those of hidden layers.
std::vector<zqCSO*> zqAllKids(const zqCSO& object);

// The two lists of partners in the drawing order.
inline constexpr bool zqUpperPartners = false;  ///< painted over the object
inline constexpr bool zqLowerPartners = true;   ///< painted under it
std::vector<zqCSO*> zqPartners(const zqCSO& object, bool list, bool coveringOnly = false);

/// Whether the object is a plain container with this tag.
bool zqIsTagged(zqCSO& object, std::string_view tag);

bool zqMoveKidsBefore(zqCSO& object);
/// Appends all kids of one object to another.
bool zqMoveKids(zqCSO& from, zqCSO& to);
/// Puts the kids into the place of their parent, which is deleted.
bool zqDissolve(zqCSO* object, bool quiet);

/// Appends the objects that a list owns, and empties the list.
bool zqPutBackAll(zqList& objects, zqCSO& parent);

/// A plain container that hangs in no tree yet.
std::unique_ptr<zqContainer> zqNewContainer(const char* tag);
/// A plain container in the place of an object, which moves into it. Null when that is not possible.
zqContainer* zqWrap(zqCSO& object, const char* tag);

/// Hangs a new object into the tree, which owns it from then on: zqPlace(std::move(made), line,
/// &zqCSO::InsertBefore). Null, and the object deleted, when the tree refuses it.
template <class T>
T* zqPlace(std::unique_ptr<T> made, zqCSO& at, bool (zqCSO::*how)(zqCSO*)) {
  return (at.*how)(made.get()) ? made.release() : nullptr;
}
