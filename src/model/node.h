#pragma once
#include <cstdint>
#include <functional>

#include "foundation/dbllist.h"
#include "foundation/on_demand.h"
#include "foundation/smallarray.h"
#include "host/types.h"
#include "model/cso_types.h"

class VylPDEObj;
class zqPageWindow;
class zqSessionData;

/// What a node was made from.
enum VylCntType : int32_t {
  VylCntNone = 0,
  VylCntImage = 1,
  VylCntShading = 2,
  VylCntPath = 3,
  VylCntText = 4,             ///< one run of a text element
  VylCntContainer = 5,        ///< marked content without structure
  VylCntStructContainer = 6,  ///< marked content that belongs to the structure
  VylCntMarkup = 8,
  VylCntStrikeOut = 9,
  VylCntFreeText = 10,
  VylCntOtherAnnot = 11,
  VylCntWidget = 12,
  VylCntLink = 13,
  VylCntCaret = 14,
  VylCntShape = 15,
  VylCntXObject = 16,
  VylCntStructElem = 17,
  VylCntPageRoot = 18,
  VylCntDocRoot = 19,
  VylCntObject = 20,  ///< an object that the structure refers to, no annotation
  VylCntMCRef = 21,
  VylCntMarkedPoint = 22,
  VylCntComplexPath = 23,  ///< a path of a page with too many of them
  VylCntGroup = 24,
  VylCntTransGroup = 25,
  VylCntPostScript = 26,
};

/// How a node goes back into the document.
enum VylNodeKind : int32_t {
  VylNodeGrouping = 0,     ///< not at all; its kids go to its parent
  VylNodeInline = 1,       ///< as a marked-content container
  VylNodeStruct = 2,       ///< as a structure element, or the root of a page or document
  VylNodeContent = 3,      ///< as the page element that it is
  VylNodeObjRef = 4,       ///< as a reference to an object
  VylNodePlaceholder = 5,  ///< keeps a place in the structure
};

enum VylNodeFlags : uint32_t {
  VylNodeLoaded = 0x1,        ///< from the document's structure tree
  VylNodeKeepEmpty = 0x2,     ///< clean-up leaves it although it is empty, unless told otherwise
  VylNodeOwnContainer = 0x4,  ///< content without a page element
  VylNodeNeedsPlace = 0x8,    ///< an empty container that needs a reference to hold its place
  VylNodeKeepAlways = 0x10,   ///< clean-up never takes it
  VylNodeInvisibleText = 0x20,
};

/// One node of the tree that holds a document's structure and a page's content.
///
/// The bridge makes nodes when it loads a page, and writes the same tree back in the end; all that happens in
/// between, happens to content objects, which are nodes. A node knows its place in the tree, what it stands
/// for in the document, and the piece of page content that it covers, whose text it can edit and split.
///
/// A node owns its kids and its page element. Attribute dictionaries and PDF objects belong to the host.
/// Unless said otherwise, a host error passes through to the caller's frame.
class VylNode : public zqDblListNode {
 public:
  VylNode();
  VylNode(const VylNode&) = delete;
  ~VylNode() override;
  /// Empties this node and takes over roles, kinds, clip, layer and flags, but neither place nor identity,
  /// kids, attached objects, classes and attributes.
  VylNode& operator=(const VylNode& other);
  bool IsLessThan(zqDblListNode* other) override;
  /// Back to a new node without place; deletes kids and page element, keeps classes and attributes.
  void ClearAll();

  // Tree editing. A node that hangs elsewhere is taken from there first, except by AddKidInPlace.
  bool AddToBack(VylNode* node);
  bool AddToFront(VylNode* node);
  bool InsertAfterKid(VylNode* after, VylNode* node);
  bool InsertBeforeKid(VylNode* before, VylNode* node);
  /// By order key, as the structure tree numbers its kids.
  bool AddKidInPlace(VylNode* node);
  bool RemoveKid(VylNode* node);
  /// Puts the kid's kids in its place, deletes it and clears the caller's pointer.
  void MergeKid(VylNode*& kid);
  VylNode* FindRightMostDescendant();

  /// The structure type; with mapped, the standard one that the role map gives for it, when there is one.
  HostAtom GetLabel(bool mapped) const {
    return mapped && m_mappedRole != kHostNoAtom ? m_mappedRole : m_storedRole;
  }
  bool AddClass(HostAtom name);
  /// The element's own classes come first, then the added ones.
  int32_t GetNumClasses() const;
  HostAtom GetClass(int32_t i) const;

  /// Puts the node into a layer, or with null into none.
  bool SetOptionalContent(HostOCMD membership, bool on);
  HostOCMD OptionalContentOCMD() const;

  bool AttachPDEObject(VylPDEObj* element, bool acquire);
  VylPDEObj* RemovePDEObject(bool clear);  ///< the caller owns it now
  bool AttachObxObject(ObxObj object, bool acquire);
  bool AttachObxObject(HostObjDoc document, ObxObj object, bool acquire);
  ObxObj RemoveObxObject(bool clear);
  VylNode* ResetObjects(bool) { return this; }

  // Attributes, by owner. No owner (kHostNoAtom) has the texts of the element itself.
  const zqMapArray<HostAtom, ObxObj>& AttrObjs() const { return m_description.Get().attributes; }
  bool AddAttrObj(HostAtom owner, ObxObj dictionary);
  bool AcquireAttributes(HostObjDoc document);
  ObxObj CreateAttrObj(HostObjDoc document, HostAtom owner);
  bool DeleteAttrObj(HostAtom owner);
  bool GetAttrObj(HostAtom owner, ObxObj& out) const;
  bool HasAttributeObject(HostAtom owner) const;
  bool GetAttribute(HostAtom key, ObxObj& out, HostAtom owner) const;
  bool DeleteAttribute(HostAtom key, ObxObj value, HostAtom owner);
  bool SetAttribute(HostAtom key, ObxObj value, HostAtom owner);
  /// Every owner but the missing one; visit answers whether to go on. False when it stopped the walk.
  bool EnumAttrObjs(const std::function<bool(HostAtom owner, ObxObj dictionary)>& visit) const;
  /// Leaves out what only says where an attribute belongs: "O", "R" and "MCID".
  bool EnumAttributes(const std::function<bool(HostAtom key, ObxObj value)>& visit, HostAtom owner) const;

  // The text of the attached page element; false when it has none.
  /// A blank in the font of the first or last run. It is not painted: nobody knows what a font draws for it.
  bool AddChar(uint16_t code, bool atEnd);
  /// As a new run of its own.
  bool AddChar(HostFont font, uint16_t code, bool atEnd, HostFixed advance, HostFixed hSize, HostFixed vSize);
  bool RemoveChars(bool fromEnd, int32_t count);
  /// Splits a text before a character code, or a path before a value; other becomes the second part. False,
  /// and nothing changed, where it cannot be split.
  bool SplitAt(int32_t index, VylNode& other);

  // Pages are walked some sixty times, and the memory that a walk touches is most of its cost: what it looks
  // at, the links to the neighbours and the next three, fills one line of the cache.
  [[no_unique_address]] zqDblList m_kids;
  zqCSOType m_type = zqTypeOwn;  ///< the kind of content object; other nodes have none
  zqPageWindow* m_window;        ///< the page that its layer and clip numbers refer to
  VylNode* m_parent = nullptr;
  zqSessionData* m_session;  ///< the run that the node belongs to, null outside a run
  uint32_t m_serial;         ///< identity within the run; grows in the order of creation
  uint32_t m_ocId = 0;       ///< layer: number of the optional-content membership in the window, 0 none
  bool m_ocOn = true;
  bool m_ocFromObject = false;  ///< the membership came with an image or a form XObject
  HostAtom m_mappedRole = kHostNoAtom;
  HostAtom m_storedRole = kHostNoAtom;
  VylNode* m_prevContent = nullptr;  ///< the page's content in the order in which it is painted
  VylNode* m_nextContent = nullptr;
  int32_t m_orderKey = -1;  ///< place among the kids of the parent structure element
  VylCntType m_contentKind = VylCntNone;
  VylNodeKind m_nodeKind = VylNodeStruct;
  uint32_t m_flags = 0;
  int32_t m_paintPlace = -1;  ///< of its content among the page's, while the page is written; -1 for none
  ObxObj m_object{};          ///< structure element, annotation or other object that the node stands for
  VylPDEObj* m_element = nullptr;  ///< owned
  HostClip m_clip = nullptr;       ///< handed to the kids of a marked-content container when they are written

 protected:
  /// Counts what is hung into any tree. Whatever was not found below a node is not there until this has moved
  /// on.
  static uint64_t m_additions;

 private:
  /// Takes a node in: it gets this parent, and the list has it already.
  void Adopt(VylNode* node);
  void NoteEdit(const VylNode& kid) const;
  void ClearAttributes();

  /// What only the nodes of elements and marked content have, and not all of them.
  struct Description {
    zqArray<HostAtom> classes{4};
    zqMapArray<HostAtom, ObxObj> attributes{4};
    zqArray<HostAtom> madeAttributes{4};  ///< owners whose dictionaries the node made itself
  };
  zqOnDemand<Description> m_description;
};
