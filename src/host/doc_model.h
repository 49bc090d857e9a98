#pragma once
#include "host/objects.h"

// Documents, pages, annotations, actions, destinations, number and name trees, optional content.
// Annotations, actions, destinations and trees are handles of their own dictionary or array.

struct DocModelTable {
  static constexpr const char* name = "PDModel";
  static constexpr unsigned top = 1003;
};

template <unsigned Selector, class Signature>
using DocModelOp = HostOp<DocModelTable, Selector, Signature>;

using HostOCContext = const void*;  ///< Which optional content of a document is shown.

/// A colour of an annotation: space 0 gray, 1 RGB, 2 CMYK.
struct HostAnnotColor {
  std::int32_t space;
  HostFixed values[4];
};

/// The border of a link; all zeros is none.
struct HostAnnotBorder {
  std::int32_t horizontalRadius, verticalRadius, width;
};

/// How HostDocSaveWithParams saves. The document is always written anew.
struct HostSaveParams {
  std::int32_t size;
  HostPath path;
  std::int32_t flags;
  HostBool options[3];
  const void* progress;
  void* progressData;
  HostBool (*canceled)(void*);
  void* canceledData;
};

// Actions and annotations.
inline constexpr DocModelOp<1, ObxObj(HostDoc, HostAtom subtype)> HostActionNew{};
inline constexpr DocModelOp<2, ObxObj(HostDoc, ObxObj destination, HostDoc target)> HostActionNewFromDest{};
inline constexpr DocModelOp<9, ObxObj(ObxObj action)> HostActionGetObj{};
inline constexpr DocModelOp<12, void(ObxObj annot, HostAtom key)> HostAnnotNotifyWillChange{};
inline constexpr DocModelOp<13, void(ObxObj annot, HostAtom key, std::int32_t unused)>
    HostAnnotNotifyChanged{};
/// kHostNoAtom for anything but an annotation.
inline constexpr DocModelOp<15, HostAtom(ObxObj annot)> HostAnnotGetSubtype{};
inline constexpr DocModelOp<16, HostBool(ObxObj annot)> HostAnnotIsValid{};
inline constexpr DocModelOp<17, void(ObxObj annot, HostRect* out)> HostAnnotGetRect{};
inline constexpr DocModelOp<21, void(ObxObj annot, const HostAnnotColor*)> HostAnnotSetColor{};
inline constexpr DocModelOp<26, ObxObj(ObxObj annot)> HostAnnotGetObj{};
inline constexpr DocModelOp<27, ObxObj(ObxObj dict)> HostAnnotFromObj{};
inline constexpr DocModelOp<33, void(ObxObj annot, const HostAnnotBorder*)> HostLinkAnnotSetBorder{};
inline constexpr DocModelOp<34, void(ObxObj annot, ObxObj action)> HostLinkAnnotSetAction{};

// Documents.
/// Null when the file cannot be opened; code then tells why.
inline constexpr DocModelOp<66, HostDoc(HostPath, HostFileSys, std::int32_t* code)> HostDocOpen{};
inline constexpr DocModelOp<71, void(HostDoc)> HostDocClose{};
inline constexpr DocModelOp<78, HostObjDoc(HostDoc)> HostDocGetObjDoc{};
/// The file that the document came from; it stays the host's. Null when there is none.
inline constexpr DocModelOp<79, HostFile(HostDoc)> HostDocGetFile{};
inline constexpr DocModelOp<81, std::int32_t(HostDoc)> HostDocGetVersion{};
inline constexpr DocModelOp<83, std::int32_t(HostDoc)> HostDocGetPageCount{};
/// The page with one reference, or null for an index outside the document.
inline constexpr DocModelOp<84, HostPage(HostDoc, std::int32_t index)> HostDocAcquirePage{};
/// Deletes the pages from first to last, last included.
inline constexpr DocModelOp<86, void(HostDoc, std::int32_t first, std::int32_t last, const void*, void*)>
    HostDocDeletePages{};
/// Copies an entry of the document information as UTF-8; answers its length, without a final zero.
inline constexpr DocModelOp<104, std::int32_t(HostDoc, const char* key, char* buffer, std::int32_t size)>
    HostDocGetInfo{};
inline constexpr DocModelOp<112, std::uint16_t(HostDoc)> HostDocGetPermissions{};
inline constexpr DocModelOp<297, HostBool(HostDoc, const HostSaveParams*)> HostDocSaveWithParams{};
/// 0 when the operation is allowed.
inline constexpr DocModelOp<361, std::int32_t(HostDoc, std::int32_t object, std::int32_t operation, void*)>
    HostDocPermRequest{};
/// Copies the page's label as UTF-8; answers its length, below size, without a final zero.
inline constexpr DocModelOp<1002, std::int32_t(HostDoc, std::int32_t index, char* buffer, std::int32_t size)>
    HostDocGetPageLabelText{};

// Pages. Every operation on a null page raises an error.
inline constexpr DocModelOp<137, std::int32_t(HostPage)> HostPageGetNumber{};
inline constexpr DocModelOp<138, void(HostPage)> HostPageRelease{};
inline constexpr DocModelOp<139, HostDoc(HostPage)> HostPageGetDoc{};
inline constexpr DocModelOp<140, ObxObj(HostPage)> HostPageGetObj{};
/// The index of the page that has this dictionary, -1 for anything else.
inline constexpr DocModelOp<141, std::int32_t(ObxObj page)> HostPageIndexOfObj{};
inline constexpr DocModelOp<142, std::int16_t(HostPage)> HostPageGetRotate{};
/// The box that all coordinates of the page refer to: the crop box within the media box.
inline constexpr DocModelOp<146, void(HostPage, HostRect* out)> HostPageGetMediaBox{};
inline constexpr DocModelOp<152, ObxObj(HostPage, std::int32_t index)> HostPageGetAnnot{};
inline constexpr DocModelOp<153, ObxObj(HostPage, std::int32_t after, HostAtom subtype, const HostRect*)>
    HostPageCreateAnnot{};
inline constexpr DocModelOp<154, void(HostPage, std::int32_t after, ObxObj annot)> HostPageAddAnnot{};
/// 0 when the page had the annotation, else -1.
inline constexpr DocModelOp<156, std::int32_t(HostPage, ObxObj annot)> HostPageRemoveAnnot{};
inline constexpr DocModelOp<157, std::int32_t(HostPage)> HostPageGetAnnotCount{};
inline constexpr DocModelOp<262, void(HostPage, std::int32_t unused)> HostPageNotifyContentsChanged{};
inline constexpr DocModelOp<517, void(HostPage)> HostPageAddReference{};

// Destinations and encodings.
inline constexpr DocModelOp<215, ObxObj(HostDoc, HostPage, HostAtom fit, const HostRect*, HostFixed zoom,
                                        std::int32_t pageNumber)>
    HostViewDestNew{};
inline constexpr DocModelOp<217, void(ObxObj destination)> HostViewDestDestroy{};
inline constexpr DocModelOp<1003, HostBool(ObxObj destination)> HostViewDestIsValid{};
inline constexpr DocModelOp<306, HostEncoding()> HostEncodingGetHost{};
inline constexpr DocModelOp<310, HostDoc(HostObjDoc)> HostObjDocGetDoc{};

// Number and name trees. The null object is a tree that holds nothing.
inline constexpr DocModelOp<318, ObxObj(ObxObj dict)> HostNumTreeFromObj{};
inline constexpr DocModelOp<323, HostBool(ObxObj tree, const char* name, std::int32_t length, ObxObj* out)>
    HostNameTreeGet{};
inline constexpr DocModelOp<324, void(ObxObj tree, const char* name, std::int32_t length)>
    HostNameTreeRemove{};
inline constexpr DocModelOp<351, ObxObj(ObxObj dict)> HostNumTreeFromObjEx{};
/// The tree's own dictionary.
inline constexpr DocModelOp<352, ObxObj(ObxObj tree)> HostNumTreeFromRestoreObj{};
inline constexpr DocModelOp<353, HostBool(ObxObj tree)> HostNumTreeIsValid{};
/// Stores the value itself, not a copy, in place of an earlier one.
inline constexpr DocModelOp<355, void(ObxObj tree, std::int32_t key, ObxObj value)> HostNumTreePut{};
inline constexpr DocModelOp<356, HostBool(ObxObj tree, std::int32_t key, ObxObj* out)> HostNumTreeGet{};
inline constexpr DocModelOp<357, void(ObxObj tree, std::int32_t key)> HostNumTreeRemove{};
/// Gives the keys as integer objects, in order. The procedure may raise, as with HostObjEnum.
inline constexpr DocModelOp<358, void(ObxObj tree, HostObjEnumProc, void* data)> HostNumTreeEnum{};
inline constexpr DocModelOp<359, std::int32_t(ObxObj tree)> HostModelOp359{};

// Optional content.
inline constexpr DocModelOp<425, ObxObj(HostOCMD)> HostOCMDGetObj{};
/// The membership for a group or a membership dictionary; null for anything else.
inline constexpr DocModelOp<427, HostOCMD(ObxObj dict)> HostOCMDOfObj{};
inline constexpr DocModelOp<431, HostOCMD(ObxObj annot)> HostAnnotGetOC{};
inline constexpr DocModelOp<433, HostBool(HostOCMD, HostOCContext)> HostOCIsVisible{};
inline constexpr DocModelOp<439, HostOCContext(HostDoc)> HostOCGetContext{};

inline constexpr std::int32_t kHostAnnotLast = -2;  ///< After the last annotation.
inline constexpr HostFixed kHostNoZoom = INT32_MIN;
inline constexpr std::uint16_t kHostAllPermissions = 0xFFFF;
inline constexpr std::int32_t kHostPermModify = 4;
inline constexpr std::int32_t kHostPermSave = 19;
