/*
 * Carries what a node knows besides its content over to the structure element written for it, and
 * enters artifacts in the restore tree. moveAttributes copies the attribute objects that have a
 * real owner, then lifts five texts out of the remaining dictionaries, while moveClasses hands on
 * the class names. processArtifact notes page, parent and position of an artifact and stores the
 * number it gets as the node's ID, from which the next artifact beside it takes its own position.
 */
#include <algorithm>

#include "bridge/parent_tree.h"
#include "bridge/struct_kids.h"
#include "bridge/struct_writer.h"
#include "host/atoms.h"
#include "host/doc_model.h"
#include "host/object_read.h"
#include "model/node.h"
#include "model/page_element.h"
#include "run/quor_utils.h"

using namespace SL_Atoms;

// Attributes and classes of structure elements, and the records that lead artifacts back to their place.

namespace {

/// Moves a text of the element itself out of the node's dictionaries. One that is no object of its own leaves
/// them, so that the properties of marked content do not repeat it.
void WriteOutKey(ObxObj element, HostObjDoc document, HostAtom key, ObxObj none, ObxObj direct) {
  for (const ObxObj dict : {none, direct}) {
    ObxObj value;
    if (!ObxDictGetIfKnown(dict, key, &value)) continue;
    // The value is transferred before its key goes, since a direct object lives in the dictionary
    // it is removed from. The first dictionary that has the key ends the search.
    const ObxObj moved = TransferObxObj(value, document);
    if (!HostObjIsIndirect(value)) HostDictRemove(dict, key);
    HostDictPut(element, key, moved);
    return;
  }
}

VylCntType typeOfElement(HostElem element) {
  switch (HostElemGetType(element)) {
    case kHostElemText:
      return VylCntText;
    case kHostElemPath:
      return VylCntPath;
    case kHostElemImage:
      return VylCntImage;
    case kHostElemForm:
      return VylCntXObject;
    case kHostElemContainer:
      return VylCntContainer;
    case kHostElemShading:
      return VylCntShading;
    default:
      return VylCntNone;
  }
}

/// Just behind the artifact that came before: its number and about a hundredth.
HostFixed placeBehind(int32_t id) {
  constexpr int64_t hundredth = 0x28F;
  // Multiplied in 64 bits and clamped, since a large number would otherwise overflow and give a
  // wrong position.
  return static_cast<HostFixed>(
      std::clamp<int64_t>(int64_t{id} * kHostFixedOne + hundredth, INT32_MIN, INT32_MAX));
}

}  // namespace

void VylStructWriter::moveAttributes(VylNode* node, ObxObj element) {
  HostGuarded([&] {
    node->EnumAttrObjs([&](HostAtom owner, ObxObj attributes) {
      if (owner == None_K) return true;
      const ObxObj copy = TransferObxObj(attributes, m_objDoc);
      // An attribute object has to name its owner; a name that the copy brings along is kept.
      if (!HostDictKnown(copy, Owner_K)) HostDictPut(copy, Owner_K, HostObjNewName(m_objDoc, 0, owner));
      HostStructElemAddAttrObj(element, copy);
      return true;
    });
    ObxObj none, direct;
    node->GetAttrObj(None_K, none);
    node->GetAttrObj(kHostNoAtom, direct);
    for (const HostAtom key : {HostAtom{AltText_K}, HostAtom{ActualText_K}, HostAtom{LangText_K},
                               HostAtom{TitleText_K}, HostAtom{ExpandText_K}})
      WriteOutKey(element, m_objDoc, key, none, direct);
  });
}

bool VylStructWriter::moveClasses(VylNode* node, ObxObj element) {
  for (int32_t i = 0, count = node->GetNumClasses(); i < count; ++i) {
    const HostAtom name = node->GetClass(i);
    if (name == kHostNoAtom) continue;
    HostStructElemAddClass(element, name);
    if (m_classes != nullptr) m_classes->insert(name);
  }
  return true;
}

void VylStructWriter::processArtifact(VylNode* node, int32_t page) {
  ObxObj id;
  // An ID shows that the artifact has its entry already, so a second call adds none.
  if (!m_state.m_recordArtifacts || node->GetAttribute(ID_K, id, kHostNoAtom)) return;
  const VylNode* const above = node->m_parent;
  // The entry refers to the parent's dictionary, so the parent must be a structure node that has
  // one, and not the root of the page.
  if (above == nullptr || above->m_nodeKind != VylNodeStruct || above->m_contentKind == VylCntPageRoot ||
      above->GetLabel(true) == PageRoot_K || !hostIs(above->m_object, kHostDict))
    return;
  HostGuarded([&] {
    const ObxObj parent = above->m_object;
    ObxObj root, tree;
    HostStructElemGetTreeRoot(parent, &root);
    if (!PDSTreeRootGetRestoreTree(root, &tree, true)) return;
    ObxObj position = HostObjNewNull();
    const auto* const before = static_cast<const VylNode*>(node->Prev());
    // Behind an artifact with number 5 the position is about 5.01. Behind anything else it is the
    // last kid that the parent has so far, so this has to run before later kids are added. With
    // neither it stays null.
    if (before != nullptr && before->GetLabel(true) == Artifact_K) {
      if (before->GetAttribute(ID_K, id, kHostNoAtom))
        position = HostObjNewFixed(m_objDoc, 0, placeBehind(hostInteger(id).value_or(0)));
    } else if (const int32_t count = StructElemGetNumKids(parent); count > 0) {
      position = PDSElementGetKidPrivate(parent, count - 1);
    }
    const int32_t number = PDSRestoreTreeAddEntry(tree, page, parent, position);
    node->CreateAttrObj(m_objDoc, kHostNoAtom);
    node->SetAttribute(ID_K, HostObjNewInteger(m_objDoc, 0, number), kHostNoAtom);
    if (node->m_contentKind == VylCntNone && node->m_element != nullptr)
      node->m_contentKind = typeOfElement(node->m_element->m_element);
  });
}
