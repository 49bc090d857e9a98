/*
 * Keeps the tree consistent while nodes are hung, moved, merged and deleted, and manages what a
 * node carries: classes, attribute dictionaries, a layer, a page element and a host object. An
 * insertion, except the sorted one, takes the node from its old parent, changes the kid list and
 * then runs Adopt, which sets the parent and moves the edit counters. Dictionaries are kept by
 * owner, and a list beside them names those that the node made itself, since just these are
 * destroyed when deleted. Attaching an object with acquire set reads the attributes anew, by the
 * content kind set before.
 */
#include "model/node.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "host/atoms.h"
#include "host/content.h"
#include "host/dict_access.h"
#include "host/structure.h"
#include "model/page_element.h"
#include "run/session.h"
#include "run/text_edits.h"

namespace {

constexpr ObxObj kNoObject{};

// HostObjNewNull is tested first because it can be absent; a zeroed object serves then.
ObxObj nullObject() { return HostObjNewNull ? HostObjNewNull() : kNoObject; }

VylNode* AsNode(zqDblListNode* n) { return static_cast<VylNode*>(n); }

/// Takes a node out of the list that it hangs in, whoever is about to take it.
void Release(VylNode* node) {
  if (node->m_parent != nullptr) node->m_parent->RemoveKid(node);
}

/// Whether the node stands for an element of the document's structure.
bool IsElement(const VylNode& node) {
  // The kind alone is not enough, since the attached object may still be the null object; the host
  // has the last word.
  return node.m_contentKind == VylCntStructElem && HostObjGetType && ObxObjIsPDSElement(node.m_object);
}

}  // namespace

uint64_t VylNode::m_additions = 1;

VylNode::VylNode()
    : m_window(zqSession::GetPageWindow()),
      m_session(zqSession::GetSessionData()),
      m_serial(zqSession::NewSerialNum(zqSerialNode)),
      m_object(nullObject()) {}

VylNode::~VylNode() {
  // This has to come before ClearAll, which forgets the parent: the parent's list would keep a
  // pointer to a deleted node.
  Release(this);
  ClearAll();
}

VylNode& VylNode::operator=(const VylNode& other) {
  // Without this test a node assigned to itself would be emptied before anything was copied.
  if (&other == this) return *this;
  Release(this);
  ClearAll();
  m_ocOn = other.m_ocOn;
  m_ocId = other.m_ocId;
  m_ocFromObject = other.m_ocFromObject;
  m_nodeKind = other.m_nodeKind;
  m_storedRole = other.m_storedRole;
  m_mappedRole = other.m_mappedRole;
  m_contentKind = other.m_contentKind;
  m_clip = other.m_clip;
  // ClearAll has just zeroed the flags, so this amounts to a plain copy.
  m_flags |= other.m_flags;
  return *this;
}

// Nodes with equal keys are not less than each other. The cast is unchecked, so the other one must
// be a VylNode.
bool VylNode::IsLessThan(zqDblListNode* other) { return m_orderKey < AsNode(other)->m_orderKey; }

// Drops the links without telling the parent, so a node that still hangs somewhere has to be
// released first, as the destructor and the assignment do.
void VylNode::ClearAll() {
  m_orderKey = -1;
  m_parent = nullptr;
  m_prevContent = m_nextContent = nullptr;
  SetPrev(nullptr);
  SetNext(nullptr);
  m_nodeKind = VylNodeStruct;
  m_storedRole = m_mappedRole = kHostNoAtom;
  m_contentKind = VylCntNone;
  m_clip = nullptr;
  m_flags = 0;
  m_object = nullObject();
  m_ocOn = true;
  m_ocFromObject = false;
  m_ocId = 0;

  // The whole subtree is freed here, however deep it is: each node's kids join this one's before it goes.
  while (VylNode* kid = AsNode(m_kids.Head())) {
    // Each grandkid goes right behind the kid, so a and b below K end up as K, b, a. The order
    // does not matter, as all of them are deleted. The parent is set by hand because Adopt would
    // count additions that nobody can look for.
    while (VylNode* grandkid = AsNode(kid->m_kids.Head())) {
      kid->RemoveKid(grandkid);
      m_kids.Insert(grandkid, kid);
      grandkid->m_parent = this;
    }
    // Now the kid has neither parent nor kids, so its destructor has nothing to release and does
    // not recurse.
    RemoveKid(kid);
    delete kid;
  }
  delete m_element;
  m_element = nullptr;
}

/// One of the kids has come or gone. A line says something else only where that is a part of it.
void VylNode::NoteEdit(const VylNode& kid) const {
  // Both ends must be of a kind that counts for lines. A text run put into a text line moves both
  // counters; a text line put into a container moves zqTreeEdits alone.
  constexpr uint32_t kInLines = zqTypeTextRun | zqTypeContainer | zqTypeFigure | zqTypeArtifact;
  if ((kid.m_type & kInLines) != 0 && (m_type & (kInLines | zqTypeTextLine)) != 0) ++zqTextEdits;
  ++zqTreeEdits;
}

// Runs after the list has taken the node. Removal leaves m_additions as it is, since taking a node
// away cannot make an earlier vain search wrong.
void VylNode::Adopt(VylNode* node) {
  node->m_parent = this;
  NoteEdit(*node);
  ++m_additions;
}

bool VylNode::AddToBack(VylNode* node) {
  // The node must not be null. One that already hangs here is detached as well, and so moves to
  // the back.
  Release(node);
  m_kids.Append(node);
  Adopt(node);
  return true;
}

bool VylNode::AddToFront(VylNode* node) {
  Release(node);
  m_kids.Prepend(node);
  Adopt(node);
  return true;
}

bool VylNode::InsertAfterKid(VylNode* after, VylNode* node) {
  // The release would otherwise detach the very kid that marks the place.
  if (after == node) return true;
  Release(node);
  m_kids.Insert(node, after);
  Adopt(node);
  return true;
}

bool VylNode::InsertBeforeKid(VylNode* before, VylNode* node) {
  if (before == node) return true;
  Release(node);
  // Prev is read after the release on purpose: if the node stood directly before this kid, it was
  // itself the Prev until then.
  m_kids.Insert(node, before->Prev());
  Adopt(node);
  return true;
}

// Does not release the node, so it must hang nowhere, or its old parent's list would still hold
// it. Its order key must be set before.
bool VylNode::AddKidInPlace(VylNode* node) {
  m_kids.InsertSorted(node);
  Adopt(node);
  return true;
}

// Answers false and changes nothing for null or for a node that is not a kid of this one. The
// removed node is not deleted; it belongs to the caller then.
bool VylNode::RemoveKid(VylNode* node) {
  if (node == nullptr || m_kids.Head() == nullptr || node->m_parent != this) return false;
  m_kids.Detach(node);
  node->m_parent = nullptr;
  node->SetPrev(nullptr);
  node->SetNext(nullptr);
  NoteEdit(*node);
  return true;
}

// Kids are taken from the tail and each is put right behind the kid, which keeps their order: with
// a, b, c below K the list grows from K, c to K, b, c and K, a, b, c, before K goes.
void VylNode::MergeKid(VylNode*& kid) {
  if (kid == nullptr || kid->m_parent != this) return;
  while (VylNode* last = AsNode(kid->m_kids.Tail())) InsertAfterKid(kid, last);
  RemoveKid(kid);
  delete kid;
  kid = nullptr;
}

// Answers the node itself when it has no kids.
VylNode* VylNode::FindRightMostDescendant() {
  VylNode* node = this;
  while (VylNode* last = AsNode(node->m_kids.Tail())) node = last;
  return node;
}

bool VylNode::AddClass(HostAtom name) { return m_description.Edit().classes.Add(&name, 1); }

int32_t VylNode::GetNumClasses() const {
  return m_description.Get().classes.GetCount() +
         (IsElement(*this) ? HostStructElemGetNumClasses(m_object) : 0);
}

HostAtom VylNode::GetClass(int32_t i) const {
  const int32_t ofElement = IsElement(*this) ? HostStructElemGetNumClasses(m_object) : 0;
  if (i >= 0 && i < ofElement) return HostStructElemGetClass(m_object, i);
  // With two classes of the element, index 2 is the first added one. Where the list gives null for
  // an index, the answer is kHostNoAtom.
  const HostAtom* own = m_description.Get().classes[i - ofElement];
  return own != nullptr ? *own : kHostNoAtom;
}

bool VylNode::SetOptionalContent(HostOCMD membership, bool on) {
  const uint32_t id = m_window != nullptr ? m_window->GetOptionalContentID(membership, on) : 0;
  // A membership must have got a number and null must have got none. Without a window just null
  // passes. On failure the node keeps its old layer.
  if ((membership != nullptr) != (id != 0)) return false;
  m_ocId = id;
  m_ocOn = on;
  return true;
}

HostOCMD VylNode::OptionalContentOCMD() const {
  return m_window != nullptr ? m_window->GetOCMD(m_ocId) : nullptr;
}

bool VylNode::AttachPDEObject(VylPDEObj* element, bool acquire) {
  // The pointer is overwritten, so an element attached before must have been taken out first. The
  // new one stays attached even if its attributes cannot be read.
  m_element = element;
  return !acquire || AcquireAttributes(nullptr);
}

VylPDEObj* VylNode::RemovePDEObject(bool clear) {
  if (clear) ClearAttributes();
  return std::exchange(m_element, nullptr);
}

bool VylNode::AttachObxObject(ObxObj object, bool acquire) {
  return AttachObxObject(nullptr, object, acquire);
}

bool VylNode::AttachObxObject(HostObjDoc document, ObxObj object, bool acquire) {
  m_object = object;
  return !acquire || AcquireAttributes(document);
}

ObxObj VylNode::RemoveObxObject(bool clear) {
  if (clear) ClearAttributes();
  return std::exchange(m_object, nullObject());
}

bool VylNode::AddAttrObj(HostAtom owner, ObxObj dictionary) {
  // Not noted among the made ones, so DeleteAttrObj will leave this dictionary alive.
  return m_description.Edit().attributes.Add(owner, dictionary);
}

// Forgets the dictionaries without destroying them, even those that the node made. Classes stay.
void VylNode::ClearAttributes() {
  if (!m_description.IsMade()) return;
  m_description.Edit().attributes.Clear();
  m_description.Edit().madeAttributes.Clear();
}

bool VylNode::AcquireAttributes(HostObjDoc document) {
  // Old attributes go first, so after a failure the node has none.
  ClearAttributes();
  if (m_contentKind >= VylCntContainer && m_contentKind <= 7) {
    if (m_element == nullptr || HostElemGetType(m_element->m_element) != kHostElemContainer) return false;
    ObxObj properties{};
    if (HostContainerGetDict(m_element->m_element, &properties, nullptr) == 0) return false;
    return AddAttrObj(kHostNoAtom, properties);
  }
  if (!IsElement(*this)) return false;
  using namespace SL_Atoms;
  const HostObjDoc target = document != nullptr ? document : HostObjGetDoc(m_object);
  std::vector<HostAtom> joined;
  const int32_t count = HostStructElemGetNumAttrObjs(m_object);
  for (int32_t i = 0; i < count; ++i) {
    ObxObj attributes{};
    HostStructElemGetAttrObj(m_object, i, &attributes);
    const HostAtom owner = HostStructAttrGetOwner(attributes);
    ObxObj* have = AttrObjs().Find(owner);
    if (have == nullptr) {
      AddAttrObj(owner, attributes);
    } else if (owner == Table_K || owner == Layout_K || owner == ListAttr_K) {
      // Other programs spread the attributes of one owner over several dictionaries. They may serve other
      // elements too.
      if (std::find(joined.begin(), joined.end(), owner) == joined.end()) {
        // Copied before the detach, since have points into the map. The detach in turn lets
        // CreateAttrObj make a new dictionary instead of finding the shared one. For three of one
        // owner, the second round fills the new one from the first and second, and the third round
        // just adds to it.
        const ObxObj first = *have;
        m_description.Edit().attributes.Detach(owner);
        ObxDictAddMissing(CreateAttrObj(target, owner), first);
        joined.push_back(owner);
      }
      ObxDictAddMissing(CreateAttrObj(target, owner), attributes);
    }
  }
  // The element's own texts go under no owner. The first one found makes that dictionary if there
  // is none yet, and the others find it.
  for (const HostAtom key : {HostAtom{ActualText_K}, HostAtom{AltText_K}, HostAtom{LangText_K},
                             HostAtom{TitleText_K}, HostAtom{ExpandText_K}}) {
    ObxObj value{};
    if (!ObxDictGetIfKnown(m_object, key, &value)) continue;
    HostDictPut(CreateAttrObj(target, kHostNoAtom), key, TransferObxObj(value, target));
  }
  return true;
}

// The document matters only when a dictionary has to be made. Noting the owner as made gives
// DeleteAttrObj the right to destroy it.
ObxObj VylNode::CreateAttrObj(HostObjDoc document, HostAtom owner) {
  if (const ObxObj* found = AttrObjs().Find(owner)) return *found;
  const ObxObj made = HostObjNewDict(document, 1, 2);
  AddAttrObj(owner, made);
  m_description.Edit().madeAttributes.Add(&owner, 1);
  return made;
}

bool VylNode::DeleteAttrObj(HostAtom owner) {
  const ObxObj* found = owner != kHostNoAtom ? AttrObjs().Find(owner) : nullptr;
  if (found == nullptr) return false;
  // One that came from the document may serve other elements too, so it only leaves this node.
  zqArray<HostAtom>& made = m_description.Edit().madeAttributes;
  for (int32_t i = 0; i < made.GetCount(); ++i) {
    if (*made[i] != owner) continue;
    // The dictionary is destroyed while found still points into the map; the detach at the end
    // makes that pointer stale.
    HostObjDestroy(*found);
    made.Detach(i);
    break;
  }
  return m_description.Edit().attributes.Detach(owner);
}

bool VylNode::GetAttrObj(HostAtom owner, ObxObj& out) const {
  const ObxObj* found = AttrObjs().Find(owner);
  out = found != nullptr ? *found : nullObject();
  return found != nullptr;
}

bool VylNode::HasAttributeObject(HostAtom owner) const { return AttrObjs().Find(owner) != nullptr; }

bool VylNode::GetAttribute(HostAtom key, ObxObj& out, HostAtom owner) const {
  ObxObj attributes{};
  return GetAttrObj(owner, attributes) && ObxDictGetIfKnown(attributes, key, &out);
}

bool VylNode::DeleteAttribute(HostAtom key, ObxObj, HostAtom owner) {
  ObxObj attributes{};
  if (!GetAttrObj(owner, attributes) || !HostDictKnown(attributes, key)) return false;
  HostDictRemove(attributes, key);
  return true;
}

bool VylNode::SetAttribute(HostAtom key, ObxObj value, HostAtom owner) {
  ObxObj* attributes = AttrObjs().Find(owner);
  const HostObjDoc document = HostObjGetDoc(value);
  if (attributes == nullptr) {
    HostDictPut(CreateAttrObj(document, owner), key, value);
    return true;
  }
  // An indirect value can be referred to just within its own document, so the dictionary moves to
  // the value's document, and the map then holds the moved one.
  if (HostObjGetType(value) >= kHostString && HostObjIsIndirect(value) &&
      document != HostObjGetDoc(*attributes)) {
    *attributes = TransferObxObj(*attributes, document);
  }
  HostDictPut(*attributes, key, value);
  return true;
}

bool VylNode::EnumAttrObjs(const std::function<bool(HostAtom owner, ObxObj dictionary)>& visit) const {
  if (!visit) return true;
  for (int32_t i = 0; i < AttrObjs().GetCount(); ++i) {
    const HostAtom owner = *AttrObjs().Key(i);
    if (owner != kHostNoAtom && !visit(owner, *AttrObjs().Value(i))) return false;
  }
  return true;
}

bool VylNode::EnumAttributes(const std::function<bool(HostAtom key, ObxObj value)>& visit,
                             HostAtom owner) const {
  ObxObj attributes{};
  if (!visit || !GetAttrObj(owner, attributes)) return true;
  // The host takes a plain function, so visit travels through the data pointer; the cast merely
  // drops const for that.
  HostObjEnum(
      attributes,
      [](ObxObj key, ObxObj value, void* data) -> HostBool {
        if (HostObjGetType(key) != kHostName) return 1;
        const HostAtom name = HostObjGetName(key);
        if (name == SL_Atoms::Owner_K || name == SL_Atoms::Revision_K || name == SL_Atoms::MCID_K) return 1;
        return (*static_cast<const std::function<bool(HostAtom, ObxObj)>*>(data))(name, value);
      },
      const_cast<std::function<bool(HostAtom, ObxObj)>*>(&visit));
  // True even when visit stopped the walk, unlike EnumAttrObjs.
  return true;
}
