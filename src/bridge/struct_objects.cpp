/*
 * Finds the root of the structure tree, its kids by type and attributes by owner, and starts new
 * elements from old ones. Both questions about the root of an object's document end in
 * ObxDocGetStructTreeRoot, which keeps host errors from its callers.
 */
#include "bridge/struct_objects.h"

#include "host/atoms.h"
#include "host/doc_model.h"
#include "host/object_read.h"
#include "run/quor_utils.h"

using namespace SL_Atoms;

bool ObxDocGetStructTreeRoot(HostObjDoc document, ObxObj* root) {
  if (root == nullptr) return false;
  bool found = false;
  const bool read =
      HostGuarded([&] { found = HostStructTreeGetRoot(HostObjDocGetDoc(document), root) != 0; });
  // An error can come after the host has touched the output, so it is reset for both kinds of
  // failure.
  if (!read || !found) *root = HostObjNewNull();
  return read && found;
}

bool PDSElementGetRootObj(ObxObj element, ObxObj* root) {
  // For the null object the output is not written at all.
  return !hostIs(element, kHostNull) && ObxDocGetStructTreeRoot(HostObjGetDoc(element), root);
}

bool PDSElementIsTreeRoot(ObxObj object) {
  ObxObj root;
  return PDSElementGetRootObj(object, &root) && HostObjEqual(object, root);
}

ObxObj PDSTreeRootFindLabelledKid(ObxObj root, HostAtom type) {
  for (std::int32_t i = 0, count = HostStructTreeRootGetNumKids(root); i < count; ++i) {
    ObxObj kid;
    HostStructTreeRootGetKid(root, i, &kid);
    if (hostIs(kid, kHostDict) && HostStructElemGetType(kid) == type) return kid;
  }
  return HostObjNewNull();
}

bool PDSElementFindAttrObj(ObxObj element, HostAtom owner, ObxObj* attributes) {
  for (std::int32_t i = 0, count = owner == kHostNoAtom ? 0 : HostStructElemGetNumAttrObjs(element);
       i < count; ++i) {
    HostStructElemGetAttrObj(element, i, attributes);
    // The output serves as the work variable of the loop; without a match it ends as the null
    // object, not as the last attributes read.
    if (hostIs(*attributes, kHostDict) && HostStructAttrGetOwner(*attributes) == owner) return true;
  }
  *attributes = HostObjNewNull();
  return false;
}

bool CopyDictEntry(ObxObj to, ObxObj from, HostAtom key, HostObjDoc document) {
  return HostGuarded([&] {
    if (ObxObj value; ObxDictGetIfKnown(from, key, &value))
      HostDictPut(to, key, HostObjCopy(value, document, 1));
  });
}

bool PDSElementClone(ObxObj* element, ObxObj source, HostDoc document) {
  HostStructElemNew(document, element);
  CopyDictEntry(*element, source, Class_K, HostDocGetObjDoc(document));
  ObxObj id;
  if (!ObxDictGetIfKnown(source, ID_K, &id)) return true;
  // An ID that hostString cannot read is left out, and the clone still counts as made.
  if (const auto bytes = hostString(id))
    HostStructElemSetID(*element, bytes->data(), static_cast<std::int32_t>(bytes->size()));
  return true;
}
