/*
 * Gathers objects of the tree into vectors and moves them about in it. The gathering functions
 * finish their walk before they return, so a caller may then change the tree while it goes through
 * the result. The functions that move kids fetch the first one anew in each round, so they end
 * only because a successful insert takes the kid out of its old parent.
 */
#include "ks/cleanup/tree_tools.h"

#include "foundation/list.h"
#include "model/container.h"
#include "model/obj_iter.h"
#include "model/walk.h"

std::vector<zqCSO*> zqCollect(zqCSO& root, uint32_t types, uint32_t except) {
  std::vector<zqCSO*> found;
  zqObjBag_It<zqCSO> objects(root, types, except);
  while (zqCSO* object = objects++) found.push_back(object);
  return found;
}

std::vector<zqCSO*> zqCollectAll(const zqCSO& root, uint32_t types) {
  std::vector<zqCSO*> found;
  zqTreeWalk walk(&root, zqAnyDepth, true);
  while (zqCSO* object = walk.Next()) {
    if (object->IsOfType(types)) found.push_back(object);
  }
  return found;
}

std::vector<zqCSO*> zqAllKids(const zqCSO& object) {
  std::vector<zqCSO*> kids;
  for (zqCSO* kid = object.FirstKid(true); kid != nullptr; kid = kid->Next(true)) kids.push_back(kid);
  return kids;
}

std::vector<zqCSO*> zqPartners(const zqCSO& object, bool list, bool coveringOnly) {
  std::vector<zqCSO*> partners(object.SizeZOrderList(coveringOnly, list));
  // The index counts from the front of the list also with coveringOnly, which changes only how
  // many are read.
  for (uint32_t i = 0; i < partners.size(); ++i) partners[i] = object.GetZOrderObject(i, list);
  return partners;
}

bool zqIsTagged(zqCSO& object, std::string_view tag) {
  return object.m_type == zqTypeContainer && static_cast<zqContainer&>(object).GetTag() == tag;
}

bool zqMoveKidsBefore(zqCSO& object) {
  while (zqCSO* kid = object.FirstKid(true)) {
    if (!object.InsertBefore(kid)) return false;
  }
  return true;
}

bool zqMoveKids(zqCSO& from, zqCSO& to) {
  while (zqCSO* kid = from.FirstKid(true)) {
    if (!to.Append(kid)) return false;
  }
  return true;
}

bool zqDissolve(zqCSO* object, bool quiet) {
  // When a kid cannot be moved, the object is not deleted, and still holds that kid and those
  // behind it.
  return zqMoveKidsBefore(*object) && zqCSO::Delete(object, quiet);
}

bool zqPutBackAll(zqList& objects, zqCSO& parent) {
  while (zqListElement* e = objects.Head()) {
    if (!parent.Append(static_cast<zqCSO*>(e->Private()))) return false;
    // The parent holds the object by now, so the element must let go of it before it is deleted.
    // An object that the parent refuses stays in the list with the rest.
    e->Private(nullptr, zqNotOwned);
    objects.Delete(e);
  }
  return true;
}

std::unique_ptr<zqContainer> zqNewContainer(const char* tag) {
  return std::make_unique<zqContainer>(tag, zqTypeContainer, true);
}

zqContainer* zqWrap(zqCSO& object, const char* tag) {
  zqContainer* const container = zqPlace(zqNewContainer(tag), object, &zqCSO::InsertBefore);
  if (container == nullptr || !container->Append(&object)) return nullptr;
  // This has to wait until the object is inside, as an empty container has no extent to work out.
  container->CalculateBounds(false, -1);
  return container;
}
