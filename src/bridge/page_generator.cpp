#include "bridge/page_generator.h"

#include <algorithm>
#include <vector>

#include "host/atoms.h"
#include "host/dict_access.h"
#include "host/object_read.h"
#include "host/structure.h"
#include "model/node.h"
#include "run/quor_utils.h"

using namespace SL_Atoms;

namespace {
constexpr int32_t kLast = -1;
}

bool CreateTempPageStructureForNodes(const _t_CreateStruct& record) {
  return HostGuarded([&] { VylPageGenerator(record).Write(record); });
}

VylPageGenerator::VylPageGenerator(const _t_CreateStruct& record)
    : VylStructWriter(record, false, VylWriteNew), m_callbacks(record.callbacks) {
  m_objectRefs = nullptr;  // it speaks of the document's structure
  if (m_callbacks.scratchDocument != nullptr) m_objDoc = m_callbacks.scratchDocument(m_callbacks.client);
}

ObxObj VylPageGenerator::createElementNode(VylNode* node, ObxObj parent) {
  // A placeholder only serves the document's structure.
  node->m_flags &= ~uint32_t{VylNodeNeedsPlace};
  if (node->m_kids.Head() == nullptr && (node->m_flags & VylNodeKeepEmpty) == 0) return HostObjNewNull();
  noteRole(node);
  const bool replaces =
      hostIs(node->m_object, kHostDict) && ObxDictGetTypeEntry(node->m_object) == StructElem_K;
  const ObxObj source = replaces ? node->m_object : HostObjNewNull();
  const ObxObj element = m_callbacks.makeElement(node->GetLabel(false), &source, m_callbacks.client);
  if (node->GetNumClasses() > 0) moveClasses(node, element);
  moveAttributes(node, element);
  m_callbacks.addElement(&parent, &element, kLast, m_callbacks.client);
  node->RemoveObxObject(true);
  node->m_contentKind = VylCntStructElem;
  node->AttachObxObject(element, false);
  return element;
}

bool VylPageGenerator::createOBJNode(VylNode* node, ObxObj* out) {
  const bool referred = node->m_parent != nullptr && node->m_parent->m_nodeKind == VylNodeStruct;
  const ObxObj object = referred ? node->m_object : HostObjNewNull();
  if (out != nullptr) *out = object;
  if ((!hostIs(object, kHostDict) && !hostIs(object, kHostStreamObj)) ||
      !hostIs(node->m_parent->m_object, kHostDict))
    return false;
  m_callbacks.addObject(&node->m_parent->m_object, &object, kLast, m_callbacks.client);
  return true;
}

HostElem VylPageGenerator::openContainer(VylNode* elementNode, VylNode* node, HostContent content) {
  const HostElem current = m_callbacks.currentContainer(&elementNode->m_object, m_callbacks.client);
  return mayJoin(current, node, content) ? current : nullptr;
}

void VylPageGenerator::adoptContainer(VylNode* elementNode, VylNode*, HostElem container, bool named) {
  if (named) HostContainerSetTag(container, HostStructElemGetType(elementNode->m_object));
  m_callbacks.addContainer(&elementNode->m_object, container, kLast, m_callbacks.client);
  m_state.AddPDSMC(container);
}

void VylPageGenerator::moveAttributes(VylNode* node, ObxObj element) {
  if (m_callbacks.setAttribute == nullptr) return;
  HostGuarded([&] {
    const auto pass = [&](HostAtom from, HostAtom owner) {
      node->EnumAttributes(
          [&](HostAtom key, ObxObj value) {
            if (!hostIs(value, kHostNull))
              m_callbacks.setAttribute(&element, key, owner, &value, m_callbacks.client);
            return true;
          },
          from);
    };
    std::vector<HostAtom> owners;
    node->EnumAttrObjs([&](HostAtom owner, ObxObj) {
      if (owner != None_K) owners.push_back(owner);
      return true;
    });
    std::sort(owners.begin(), owners.end());
    for (const HostAtom owner : owners) pass(owner, owner);
    pass(kHostNoAtom, kHostNoAtom);
    pass(None_K, kHostNoAtom);
  });
}

bool VylPageGenerator::moveClasses(VylNode* node, ObxObj) {
  for (int32_t i = 0, count = m_classes != nullptr ? node->GetNumClasses() : 0; i < count; ++i)
    if (const HostAtom name = node->GetClass(i); name != kHostNoAtom) m_classes->insert(name);
  return true;
}

bool VylPageGenerator::validatePDSElement(ObxObj object) {
  return ObxDictGetIfKnown(object, StructureType_K, nullptr);
}
