#pragma once
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <vector>

#include "bridge/bridge_types.h"
#include "bridge/struct_objects.h"

// The kids of structure elements, as they stand under "K": elements, object references, and marked content,
// which is a dictionary or a bare number. They are counted from 0, whatever their kind; -1 is no kid. The
// tree root counts as an element whose kids are all elements.
//
// Everything here may be called on broken trees. Host errors pass to the caller's frame unless a line says
// otherwise.

// Reading kids.

int32_t StructElemCountKids(ObxObj element);
int32_t StructElemGetNumKids(ObxObj element);  ///< the same; 0 after a host error
/// What stands under "K"; the null object where there is no kid.
ObxObj PDSElementGetKidPrivate(ObxObj element, int32_t index);
ObxObj StructElemGetNthKid(ObxObj element, int32_t index);  ///< the same; the null object after a host error
/// The kid as the host reads it.
VylKid PDSElementReadKid(ObxObj element, int32_t index);
/// The kid's kind; raises where a kid other than an element has no page.
HostAtom PDSElementGetStructKid(ObxObj element, int32_t index, ObxObj* kid, ObxObj* page);

// The place of a kid. For many questions about one parent use KidIndex.

int32_t PDSTreeRootGetKidID(ObxObj root, ObxObj element);
int32_t PDSElementGetKidID(ObxObj parent, ObxObj element);
/// The object is the one referred to.
int32_t OBJRGetKidID(ObxObj parent, ObxObj object);
/// The page may be the null object when the element has content of one page only.
int32_t PDSMCGetKidID(ObxObj element, HostElem container, ObxObj page);

/// Answers where kids stand without searching each time: a parent is read once.
///
/// Kids added at the end, and changes of their number, are noticed. After another exchange of kids call
/// Forget.
class KidIndex {
 public:
  KidIndex();
  ~KidIndex();
  /// Of an element, or of the object that an object reference refers to.
  int32_t Find(ObxObj parent, ObxObj kid);
  int32_t Find(ObxObj parent, ObxObj page, int32_t mcid);
  void Forget(ObxObj parent);
  /// One element took the place of another.
  void Exchange(ObxObj parent, ObxObj old, ObxObj kid);
  void Clear();

 private:
  struct Kids;
  Kids* Read(ObxObj parent);  ///< null for a parent that is searched as fast
  std::map<ObxObj, std::unique_ptr<Kids>, ObxObjLess> m_parents;
};

// Marked content and object references.

/// -1 without a number. The kid is a number or a dictionary with "MCID".
int32_t PDSMCRGetMCID(ObxObj kid);
/// The page of marked content; raises when neither the kid nor its element names one.
ObxObj PDSMCRGetPage(ObxObj kid, ObxObj element);
int32_t PDSMCRGetPageNum(ObxObj kid, ObxObj element);
/// Marked content as an element refers to it.
struct _t_MCID_Ref {
  int32_t mcid;
  int32_t page;  ///< index, -1 for a page that is not in the document
};
/// False, and the record left alone, for a kid of another kind.
bool PDSMCRToMCIDRef(ObxObj element, ObxObj kid, _t_MCID_Ref* out);
/// The form XObject that the content lies in; the null object for content of the page.
ObxObj PDSMCRGetStream(ObxObj kid);
/// Whether there is one: the number then says nothing about the page's own content.
bool PDSMCRIsOfStream(ObxObj kid);
/// Whether it is the page's own.
bool PDSMCRIsOfPage(ObxObj kid, ObxObj element, ObxObj page);

/// The container's "MCID" as it stands there, or the null object.
ObxObj PDSMCGetMCIDObj(HostElem container);
int32_t PDSMCGetMCID(HostElem container);  ///< -1 without one
/// The "ID" that leads from an artifact to its place in the restore tree; -1 without one.
int32_t PDEArtifactGetID(HostElem container);
/// The first container with this number, nested ones included; null when there is none.
HostElem PDEContentFindMCIDContainer(HostContent content, ObxObj mcid);
/// The kid's kind, and the container when it is marked content that the content holds.
HostAtom _PDSElementGetKidIfPDSMC(ObxObj element, int32_t index, HostElem* container, HostContent content);
/// False for an element without kids.
bool PDSElementGetLastKid(ObxObj element, HostElem* container, HostContent content);

/// The element that holds the object of a reference; raises when the reference has no object.
ObxObj OBJRGetObjParent(ObxObj reference);
/// The page of an object reference: its own, or that of the element that holds the object.
ObxObj OBJRGetPage(ObxObj reference);
/// The reference to the object among the element's kids, or the null object.
ObxObj OBJGetOBJR(ObxObj element, ObxObj object);

// Changing kids. The plain forms touch "K" alone; the others keep "P", "Pg" and the parent tree in step. An
// entry of the parent tree goes only while it still names the element that loses the kid.

/// Before the index; at the end when the index is beyond it, and behind a single kid.
bool StructElementInsertKid(ObxObj element, ObxObj kid, uint32_t index);
bool Internal_StructElementRemoveKid(ObxObj element, ObxObj kid);
/// Elements and marked content only.
void StructElementAddKidAt(ObxObj parent, ObxObj kid, int32_t index);
bool StructElementRemoveKid(ObxObj parent, ObxObj kid);
bool StructElemRemoveNthKid(ObxObj element, int32_t index);
/// Takes the subtree apart, from the leaves up. Visit sees each kid before it goes.
bool StructElementRemoveAllKids(ObxObj element,
                                const std::function<void(ObxObj parent, ObxObj kid)>& visit = {});
/// Takes all marked content out of the element and the elements below it; what else they hold stays.
void PDSElementDetachContent(ObxObj element);
/// Takes the subtree apart. Annotations and other objects referred to stay in the document. Without viaHost
/// the kids are taken out of "K" directly.
void PDSElementDeleteKids(ObxObj element, bool viaHost);
/// Takes all marked content of the page out of the given elements, each read once.
void PDSElementsDropPageContent(const std::vector<ObxObj>& elements, ObxObj page);
/// Takes the page's marked content with these numbers out of the element.
void PDSElementDropMarks(ObxObj element, ObxObj page, const std::set<int32_t>& mcids);
/// The shortest form of a reference to marked content under this element: a bare number for the element's own
/// page, which the first reference decides.
ObxObj PDSElementOptimiseMCR(ObxObj reference, ObxObj element);
/// Takes the reference to the object out of the structure, and the object's key into the parent tree with it.
bool StructElementRemoveOBJ(ObxObj object);
bool StructElementRemoveOBJ(ObxObj parent, ObxObj object);
