#include "bridge/old_tags.h"

#include "bridge/objr_manager.h"
#include "bridge/page_loader.h"
#include "bridge/parent_tree.h"
#include "bridge/struct_kids.h"
#include "host/atoms.h"
#include "host/object_read.h"

using namespace SL_Atoms;

namespace {

void removeEntry(ObxObj dict, HostAtom key) {
  const auto number = hostInteger(HostDictGet(dict, key));
  const ObxObj tree = number ? GetParentTree(dict) : HostObjNewNull();
  if (number && HostNumTreeIsValid(tree)) HostNumTreeRemove(tree, *number);
  HostDictRemove(dict, key);
}

}  // namespace

void OldTags::SetAside(HostPage page, const OBJRManager* objectRefs) {
  m_page = HostPageGetObj(page);
  m_owners = OwnersOf(m_page);
  m_pageKey = HostDictGet(m_page, StructParents_K);
  HostDictRemove(m_page, StructParents_K);

  ObxObjSet objects;
  if (objectRefs != nullptr) objectRefs->GetOBJRListForPage(HostPageGetNumber(page), objects);
  for (int32_t i = 0, count = HostPageGetAnnotCount(page); i < count; ++i)
    objects.insert(HostAnnotGetObj(HostPageGetAnnot(page, i)));
  for (const ObxObj object : objects) {
    if (!hostIs(object, kHostDict) && !hostIs(object, kHostStreamObj)) continue;
    if (IsAnnotWithoutNode(object)) continue;  // it would not come back
    const ObxObj entry = GetParentTreeEntryForContainer(object, StructParent_K);
    m_objects.push_back({object, HostDictGet(object, StructParent_K), entry});
    HostDictRemove(object, StructParent_K);
  }
}

void OldTags::Drop(KidIndex& kids) {
  // The old key once more: whoever loses content then also leaves the page's list of owners.
  const ObxObj newKey = HostDictGet(m_page, StructParents_K);
  HostDictPut(m_page, StructParents_K, m_pageKey);
  PDSElementsDropPageContent(m_owners, m_page);
  RemoveEmptyNumTreeEntry(m_page, StructParents_K);
  HostDictPut(m_page, StructParents_K, newKey);
  for (const ObxObj owner : m_owners) kids.Forget(owner);

  for (const Key& object : m_objects) {
    // A key that leads elsewhere belongs to somebody else.
    if (!hostIs(object.element, kHostDict) || hostIs(OBJGetOBJR(object.element, object.dict), kHostNull))
      continue;
    const ObxObj newObjectKey = HostDictGet(object.dict, StructParent_K);
    HostDictPut(object.dict, StructParent_K, object.value);
    StructElementRemoveOBJ(object.element, object.dict);
    HostDictPut(object.dict, StructParent_K, newObjectKey);
    kids.Forget(object.element);
  }
}

void OldTags::PutBack() {
  removeEntry(m_page, StructParents_K);
  HostDictPut(m_page, StructParents_K, m_pageKey);
  for (const Key& object : m_objects) {
    removeEntry(object.dict, StructParent_K);
    HostDictPut(object.dict, StructParent_K, object.value);
  }
}
