#pragma once
#include "host/op.h"

// The structure tree: elements, their kids, attributes and classes, role map and class map.
// The kids of an element are what stands under "K", counted together whatever their kind.

struct StructReadTable {
  static constexpr const char* name = "PDSRead";
  static constexpr unsigned top = 38;
};

struct StructWriteTable {
  static constexpr const char* name = "PDSWrite";
  static constexpr unsigned top = 1014;
};

template <unsigned Selector, class Signature>
using StructReadOp = HostOp<StructReadTable, Selector, Signature>;
template <unsigned Selector, class Signature>
using StructWriteOp = HostOp<StructWriteTable, Selector, Signature>;

inline constexpr StructReadOp<1, HostBool(HostDoc, ObxObj* root)> HostStructTreeGetRoot{};
inline constexpr StructReadOp<2, HostAtom(ObxObj element)> HostStructElemGetType{};
inline constexpr StructReadOp<3, void(ObxObj root, std::int32_t index, ObxObj* kid)>
    HostStructTreeRootGetKid{};
inline constexpr StructReadOp<4, HostBool(ObxObj root, ObxObj* roleMap)> HostStructTreeRootGetRoleMap{};
inline constexpr StructReadOp<5, HostBool(ObxObj root, ObxObj* classMap)> HostStructTreeRootGetClassMap{};
inline constexpr StructReadOp<6, HostBool(ObxObj root, const char* id, std::int32_t length, ObxObj* element)>
    HostStructTreeRootFindByID{};
inline constexpr StructReadOp<7, std::int32_t(ObxObj root)> HostStructTreeRootGetNumKids{};
/// The element's parent; raises for an element that has none.
inline constexpr StructReadOp<8, void(ObxObj element, ObxObj* parent, HostBool* parentIsRoot)>
    HostStructElemGetParentOrRoot{};
inline constexpr StructReadOp<11, std::int32_t(ObxObj element)> HostStructElemGetNumAttrObjs{};
inline constexpr StructReadOp<12, void(ObxObj element, std::int32_t index, ObxObj* attribute)>
    HostStructElemGetAttrObj{};
inline constexpr StructReadOp<13, std::int32_t(ObxObj element)> HostStructElemGetNumClasses{};
inline constexpr StructReadOp<14, HostAtom(ObxObj element, std::int32_t index)> HostStructElemGetClass{};
inline constexpr StructReadOp<16, std::int32_t(ObxObj element)> HostStructElemGetNumKids{};
/// Answers the kid's kind: "StructElem", "MC" or "OBJR"; kHostNoAtom where there is no kid. Every out pointer
/// may be null. The kid of an object reference is the object referred to. The container of marked content
/// stands for it in HostStructElemRemoveKidMC and is good for nothing else; the host keeps it.
inline constexpr StructReadOp<17, HostAtom(ObxObj element, std::int32_t index, ObxObj* kid,
                                           HostElem* container, ObxObj* page)>
    HostStructElemGetKid{};
/// Copies at most 256 bytes of the ID and answers their number.
inline constexpr StructReadOp<19, std::int32_t(ObxObj element, char* buffer)> HostStructElemGetID{};
inline constexpr StructReadOp<20, void(ObxObj element, ObxObj* root)> HostStructElemGetTreeRoot{};
inline constexpr StructReadOp<21, HostAtom(ObxObj attribute)> HostStructAttrGetOwner{};
/// The element that owns a marked-content container of the page; the null object when none does.
inline constexpr StructReadOp<22, void(ObxObj page, HostElem container, ObxObj* element)>
    HostStructElemOfContainer{};
/// The element that holds a reference to the object; the null object when none does.
inline constexpr StructReadOp<23, void(ObxObj object, ObxObj* element)> HostStructElemGetParent{};
inline constexpr StructReadOp<24, HostAtom(ObxObj roleMap, HostAtom type)> HostRoleMapGetDirect{};
/// Whether the role map maps the type to the standard type.
inline constexpr StructReadOp<25, HostBool(ObxObj roleMap, HostAtom type, HostAtom standardType)>
    HostRoleMapHasRole{};
/// How many attribute objects the class has; 0 for a class that is not there.
inline constexpr StructReadOp<26, std::int32_t(ObxObj classMap, HostAtom name)> HostClassMapCountAttrs{};
/// The object that an object reference refers to; any other object is its own answer.
inline constexpr StructReadOp<38, void(ObxObj kid, ObxObj* object)> HostStructKidGetReferredObj{};

// A kid is inserted behind the index "after": -1 puts it first, anything not below the count last.
inline constexpr StructWriteOp<1, void(HostDoc, ObxObj* root)> HostStructTreeRootCreate{};
/// Takes the tree off the document. Its objects stay as they are, so that they can be moved to a new root.
inline constexpr StructWriteOp<2, void(HostDoc)> HostStructTreeRootRemove{};
/// In spite of its name, takes the kid out: the same as HostStructTreeRootRemoveKid.
inline constexpr StructWriteOp<4, void(ObxObj root, ObxObj kid)> HostStructElemInsertKid{};
inline constexpr StructWriteOp<7, void(ObxObj root, ObxObj* roleMap)> HostStructTreeRootCreateRoleMap{};
/// A new element that is not in the tree yet.
inline constexpr StructWriteOp<10, void(HostDoc, ObxObj* element)> HostStructElemNew{};
inline constexpr StructWriteOp<11, void(ObxObj element, HostAtom type)> HostStructElemSetType{};
inline constexpr StructWriteOp<14, void(ObxObj element, ObxObj attribute)> HostStructElemAddAttrObj{};
inline constexpr StructWriteOp<17, void(ObxObj element, HostAtom name)> HostStructElemAddClass{};
/// Makes the container marked content of the element and gives it its MCID.
inline constexpr StructWriteOp<22, void(ObxObj element, ObxObj page, HostElem container, std::int32_t after)>
    HostStructElemAddKidMC{};
inline constexpr StructWriteOp<23, void(ObxObj element, ObxObj page, ObxObj object, std::int32_t after)>
    HostStructElemAddKidObj{};
/// Takes out an element, or the reference to an object.
inline constexpr StructWriteOp<24, void(ObxObj element, ObxObj kid)> HostStructElemRemoveKid{};
inline constexpr StructWriteOp<25, void(ObxObj element, ObxObj page, HostElem container)>
    HostStructElemRemoveKidMC{};
inline constexpr StructWriteOp<29, void(ObxObj element, const char* id, std::int32_t length)>
    HostStructElemSetID{};
/// Does nothing; called on page elements that are about to be replaced.
inline constexpr StructWriteOp<30, void(ObxObj element)> HostStructElemWillBeReplaced{};
inline constexpr StructWriteOp<33, void(ObxObj roleMap, HostAtom type, HostAtom standardType)>
    HostRoleMapMap{};
inline constexpr StructWriteOp<34, void(ObxObj roleMap, HostAtom type, std::int32_t flag)> HostRoleMapUnmap{};
inline constexpr StructWriteOp<37, void(ObxObj classMap, HostAtom name, ObxObj attribute)>
    HostClassMapAddAttr{};
inline constexpr StructWriteOp<38, void(ObxObj classMap, HostAtom name)> HostClassMapRemoveClass{};
inline constexpr StructWriteOp<1010, void(ObxObj root, ObxObj element, std::int32_t after)>
    HostStructTreeRootInsertKid{};
inline constexpr StructWriteOp<1011, void(ObxObj root, ObxObj element)> HostStructTreeRootRemoveKid{};
inline constexpr StructWriteOp<1012, void(ObxObj root)> HostStructTreeRootRemoveRoleMap{};
inline constexpr StructWriteOp<1013, void(ObxObj root, ObxObj* classMap)> HostStructTreeRootCreateClassMap{};
inline constexpr StructWriteOp<1014, void(ObxObj element, ObxObj kid, std::int32_t after)>
    HostStructElemAddKid{};
