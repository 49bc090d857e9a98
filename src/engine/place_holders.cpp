#include <vector>

#include "engine/struct_data.h"
#include "host/atoms.h"
#include "host/structure.h"

namespace {

/// Collects the keys whose element holds nothing but a reference that kept a place.
HostBool CollectPlaceHolder(ObxObj key, ObxObj value, void* keys) {
  if (HostObjGetType(key) != kHostInteger) return false;
  if (HostObjGetType(value) != kHostDict || !HostDictKnown(value, SL_Atoms::StructureType_K) ||
      !HostDictKnown(value, SL_Atoms::Parent_K) || HostStructElemGetNumKids(value) != 1) {
    return true;
  }
  ObxObj kid{}, object{};
  if (HostStructElemGetKid(value, 0, &kid, nullptr, nullptr) != SL_Atoms::OBJR_K) return true;
  HostStructKidGetReferredObj(kid, &object);
  if (HostObjGetType(object) != kHostDict) return false;
  const ObxObj mark = HostDictGet(object, SL_Atoms::zqPlaceHolder_K);
  if (HostObjGetType(mark) == kHostBoolean && HostObjGetBoolean(mark))
    static_cast<std::vector<int32_t>*>(keys)->push_back(HostObjGetInteger(key));
  return true;
}

}  // namespace

void zqStructData::RemovePlaceHolders() {
  if (m_doc == nullptr) return;
  const auto clean = [&] {
    ObxObj root{};
    if (!HostStructTreeGetRoot(m_doc, &root)) return;
    const ObxObj parents = HostDictGet(root, SL_Atoms::ParentTree_K);
    if (HostObjGetType(parents) == kHostDict) {
      const ObxObj tree = HostNumTreeFromObjEx(parents);
      std::vector<int32_t> keys;
      HostGuarded([&] { HostNumTreeEnum(tree, &HostProc<&CollectPlaceHolder>::call, &keys); });
      for (const int32_t key : keys) HostGuarded([&] { HostNumTreeRemove(tree, key); });
    }
    for (int32_t i = HostStructTreeRootGetNumKids(root); i-- > 0;) {
      // One that is damaged must not keep the others.
      HostGuarded([&] {
        ObxObj kid{};
        HostStructTreeRootGetKid(root, i, &kid);
        // In spite of its name, this takes the kid out.
        if (HostStructElemGetType(kid) == SL_Atoms::PageRoot_K && HostStructElemGetNumKids(kid) == 0)
          HostStructElemInsertKid(root, kid);
        HostStructElemWillBeReplaced(kid);
      });
    }
  };
  HostGuarded(clean);
  QuorUtils::ClearQuorvelError();  // the run has told its own error
}
