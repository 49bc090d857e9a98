#pragma once
#include <cstdint>

// The values that cross the boundary between plug-in and host.

/// A PDF object, structure element, annotation, action, destination or tree: eight bytes, passed by value.
/// Only the host knows what the two words mean. One indirect object always gives the same two, so handles may
/// be kept in ordered containers (ObxObjLess); whether two denote the same object is asked with HostObjEqual.
struct ObxObj {
  std::uint32_t a;
  std::uint32_t b;
};

/// Order for maps and sets of handles.
struct ObxObjLess {
  bool operator()(ObxObj x, ObxObj y) const { return x.a != y.a ? x.a < y.a : x.b < y.b; }
};

using HostAtom = std::uint16_t;  ///< A name or key. kHostNoAtom is none.
using HostBool = std::uint16_t;  ///< 0 is false.
using HostFixed = std::int32_t;  ///< 16.16: 65536 is 1.0.

inline constexpr HostAtom kHostNoAtom = 0xFFFF;
inline constexpr HostFixed kHostFixedOne = 0x10000;

/// What HostObjGetType answers; for a reference, the kind of the object referred to.
enum HostObjKind : std::int32_t {
  kHostNull = 0,
  kHostInteger = 1,
  kHostReal = 2,
  kHostBoolean = 3,
  kHostName = 4,
  kHostString = 5,
  kHostDict = 6,
  kHostArray = 7,
  kHostStreamObj = 8,
};

struct HostPoint {
  HostFixed h, v;
};
struct HostRect {
  HostFixed left, top, right, bottom;
};
struct HostQuad {
  HostPoint topLeft, topRight, bottomLeft, bottomRight;
};
/// x' = a x + c y + h, y' = b x + d y + v.
struct HostMatrix {
  HostFixed a, b, c, d, h, v;
};

// Everything else is a pointer that only the host looks behind; the types keep them apart.
using HostObjDoc = struct HostObjDocRec*;      ///< A document's object store.
using HostDoc = struct HostDocRec*;            ///< An open document.
using HostPage = struct HostPageRec*;          ///< A page, counted: every acquire has its release.
using HostViewDoc = struct HostViewDocRec*;    ///< A document as the viewer shows it.
using HostPageView = struct HostPageViewRec*;  ///< The part of a view that shows pages.
using HostStream = struct HostStreamRec*;      ///< Bytes to read one after another.
using HostText = struct HostTextRec*;          ///< A Unicode text object.
using HostEncoding = const void*;      ///< A byte encoding, compared by identity; null is PDFDocEncoding.
using HostCab = struct HostCabRec*;    ///< A property store.
using HostTime = struct HostTimeRec*;  ///< A point in time.
using HostFileSys = struct HostFileSysRec*;  ///< A file system.
using HostPath = struct HostPathRec*;        ///< A path of one file system.
using HostFile = struct HostFileRec*;        ///< An open file.
using HostContent = struct HostContentRec*;  ///< A list of page-content elements.
using HostElem = struct HostElemRec*;        ///< One page-content element.
using HostClip = struct HostClipRec*;        ///< A clip: paths and texts that bound what is painted.
using HostFont = struct HostFontRec*;        ///< A font as page content uses it.
using HostColorSpace = struct HostColorSpaceRec*;
using HostExtGState = struct HostExtGStateRec*;
using HostOCMD = struct HostOCMDRec*;  ///< Optional-content membership; one handle for one dictionary.
using HostMenubar = struct HostMenubarRec*;
using HostMenu = struct HostMenuRec*;
using HostMenuItem = struct HostMenuItemRec*;
using HostCommand = struct HostCommandRec*;  ///< A batch command.
using HostTool = struct HostToolRec*;
using HostExtension = struct HostExtensionRec*;  ///< The plug-in's identity, given by the host.
using HostTableServer = struct HostTableServerRec*;

using HostEntry = void (*)();  ///< A table's entry before its type is known.
using HostTable = const HostEntry*;
using HostCallback = HostEntry;  ///< A wrapped procedure that the host may call.
