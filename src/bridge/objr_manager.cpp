#include "bridge/objr_manager.h"

#include "bridge/struct_kids.h"
#include "host/atoms.h"
#include "host/doc_model.h"
#include "host/object_read.h"
#include "run/quor_utils.h"

using namespace SL_Atoms;

namespace {

struct Reading {
  OBJRManager& references;
  ObxObjSet seen;  // an element has an entry for each of its references
};

std::int32_t pageOf(ObxObj reference, ObxObj element, ObxObj object) {
  ObxObj page;
  for (const auto& [dict, key] :
       {std::pair<ObxObj, HostAtom>{reference, PDSPage_K}, {element, PDSPage_K}, {object, Page_K}})
    if (ObxDictGetIfKnown(dict, key, &page) && hostIs(page, kHostDict)) return HostPageIndexOfObj(page);
  return -1;
}

HostBool readElement(ObxObj, ObxObj element, void* data) {
  Reading& reading = *static_cast<Reading*>(data);
  if (!ObxObjIsPDSElement(element) || !reading.seen.insert(element).second) return 1;
  for (std::int32_t i = 0, count = StructElemGetNumKids(element); i < count; ++i) {
    HostGuarded([&] {
      const ObxObj reference = PDSElementGetKidPrivate(element, i);
      ObxObj object;
      if (ObxObjIsPDSOBJR(reference) && ObxDictGetIfKnown(reference, Object_K, &object))
        reading.references.AddOBJR(object, pageOf(reference, element, object));
    });
  }
  return 1;
}

}  // namespace

OBJRManager::OBJRManager(HostDoc document) {
  HostGuarded([&] {
    ObxObj root, tree;
    Reading reading{*this, {}};
    if (HostStructTreeGetRoot(document, &root) && ObxDictGetIfKnown(root, ParentTree_K, &tree) &&
        hostIs(tree, kHostDict))
      HostNumTreeEnum(HostNumTreeFromObjEx(tree), readElement, &reading);
  });
}

bool OBJRManager::AddOBJR(ObxObj object, std::int32_t page) {
  if (page == -1) return false;
  m_pages[page].insert(object);
  return true;
}

void OBJRManager::GetOBJRListForPage(std::int32_t page, ObxObjSet& set) const {
  if (const auto found = m_pages.find(page); found != m_pages.end()) set = found->second;
}

bool OBJRManager::RemoveOBJR(ObxObj object, std::int32_t page) {
  if (const auto found = m_pages.find(page); found != m_pages.end()) found->second.erase(object);
  return true;
}
