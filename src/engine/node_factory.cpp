// What the bridge finds on a page, or in the structure tree, as content objects.

#include "engine/struct_data.h"
#include "host/atoms.h"
#include "host/content.h"
#include "model/annot.h"
#include "model/artifact.h"
#include "model/diagram.h"
#include "model/form_containers.h"
#include "model/form_xobj.h"
#include "model/graphic.h"
#include "model/image.h"
#include "model/object.h"
#include "model/page.h"
#include "model/paragraph.h"
#include "model/table.h"
#include "model/table_cell.h"
#include "model/text_run.h"

namespace {

/// Which part of a page element an object stands for.
enum Part : uint32_t { kCharacters = 1, kRun = 2, kPathPiece = 4, kWhole = 16 };

// Both range tests rest on the order of the host's enum values. A type added within a range is
// taken for a container or an annotation without any change here.
bool IsContainer(VylCntType type) { return type >= VylCntContainer && type <= 7; }
bool IsAnnotation(VylCntType type) { return type >= VylCntMarkup && type <= VylCntShape; }

/// Whether the factory gets a pointer to an object of the document, not a page element.
bool HasObject(VylCntType type) {
  // Decides how the untyped pointer is cast in AllocCSOType: to ObxObj* for these types, to
  // HostElem for the others. A new type that carries a document object has to be listed here, or
  // its pointer is read as the wrong thing.
  return type == VylCntNone || IsAnnotation(type) || type == VylCntStructElem || type == VylCntObject ||
         type == VylCntMCRef;
}

// The fixed kinds come first, then containers by their range. What remains depends on the object
// itself, so this is asked only after its data have been read.
VylNodeKind NodeKind(VylCntType type, const zqCSO& object) {
  switch (type) {
    case VylCntStructElem:
    case VylCntPageRoot:
    case VylCntDocRoot:
    case VylCntMCRef:
      return VylNodeStruct;
    case VylCntXObject:
      return VylNodeGrouping;
    default:
      if (IsContainer(type)) return VylNodeInline;
      return object.NeedsOBJR() ? VylNodeObjRef : VylNodeContent;
  }
}

}  // namespace

// The bridge calls this without an object, so the engine comes in through client. The tag's text
// lies in a local buffer, and name points into it only until this call ends. For zqTypeOwn the
// result is null, and no load failure is noted.
VylNode* zqStructData::MakeCSONode(VylCntType type, void* object, HostAtom tag, uint32_t part, int32_t first,
                                   int32_t last, void* client) {
  auto& engine = *static_cast<zqStructData*>(client);
  char text[256];
  const char* name = nullptr;
  if (tag != kHostNoAtom) {
    SL_SafeStrCpy(text, HostAtomGetString(tag), sizeof text);
    name = text;
  }
  const zqCSOType kind = engine.GetCSOType(type, object, name, part);
  return kind == zqTypeOwn ? nullptr : engine.AllocCSOType(kind, type, object, name, part, first, last);
}

// A container or structure element is classed by its tag alone, an annotation by its type alone.
// Images and whole paths have to be looked at.
zqCSOType zqStructData::GetCSOType(VylCntType type, void* object, const char* tag, uint32_t part) {
  if (IsContainer(type) || type == VylCntStructElem) return GetContainerType(tag);
  if (IsAnnotation(type)) return zqTypeAnnot;
  switch (type) {
    case VylCntImage: {
      zqCSOType kind = zqTypeImage;
      // If the host breaks off the call, kind keeps its first value, so the object still counts as
      // an image. For paths below, the same case ends in zqTypeOwn.
      HostGuarded([&] { kind = GetImageType(static_cast<HostElem>(object)); });
      return kind;
    }
    case VylCntShading:
      return zqTypeImage;
    case VylCntPath:
    case VylCntComplexPath: {
      // A piece of a simple path is a graphic without further inspection. A complex path is taken
      // only as a whole; its pieces give zqTypeOwn.
      if (type == VylCntPath && part == kPathPiece) return zqTypeGraphic;
      if (part != kWhole) return zqTypeOwn;
      zqCSOType kind = zqTypeOwn;
      HostGuarded([&] { kind = GetPathType(static_cast<HostElem>(object), type == VylCntComplexPath); });
      return kind;
    }
    case VylCntText:
      return zqTypeTextRun;
    case VylCntXObject:
      return zqTypeFormXObj;
    case VylCntPageRoot:
      return zqTypePage;
    case VylCntDocRoot:
      return zqTypeDocument;
    default:
      return zqTypeOther;
  }
}

VylNode* zqStructData::AllocCSOType(zqCSOType kind, VylCntType type, void* object, const char* tag,
                                    uint32_t part, int32_t first, int32_t last) {
  std::unique_ptr<zqCSO> made;
  bool read = false;
  const auto make = [&] {
    const auto element = HasObject(type) ? nullptr : static_cast<HostElem>(object);
    ObxObj owner{};
    if (IsContainer(type)) {
      HostContainerGetDict(element, &owner, nullptr);
    } else if (HasObject(type) && object != nullptr) {
      owner = *static_cast<const ObxObj*>(object);
    }
    ObxObj layout{}, table{}, list{};
    if (IsContainer(type) || type == VylCntStructElem) {
      GetAttrDict(owner, layout, SL_Atoms::Layout_K);
      GetAttrDict(owner, table, SL_Atoms::Table_K);
      GetAttrDict(owner, list, SL_Atoms::ListAttr_K);
    }
    // Hands the object over to made before anything is read into it, so it has an owner even if
    // reading breaks off. The raw pointer is taken before the move and keeps the derived type,
    // which the readers need and made no longer shows.
    const auto put = [&made](auto object) {
      auto* const raw = object.get();
      made = std::move(object);
      return raw;
    };
    // A container's own data are taken as far as they go.
    const auto container = [&](auto object) {
      GetContainerData(put(std::move(object)), layout, list);
      return true;
    };

    switch (kind) {
      case zqTypeDocument:
        return put(std::make_unique<zqDoc>(false)), true;
      case zqTypePage:
        return put(std::make_unique<zqPage>(false)), true;
      case zqTypeTextRun: {
        zqTextRun* const run = put(std::make_unique<zqTextRun>(false));
        int32_t index = 0;
        // The order matters: the first call turns part, first and last into a run index and
        // character offsets, and the second reads with those.
        return GetTextRunOffsets(run, element, part, index, first, last) &&
               GetTextRunData(run, element, index, first, last);
      }
      case zqTypeGraphic:
        return GetGraphicData(put(std::make_unique<zqGraphic>(kind, false)), element);
      case zqTypeHorizontalLine:
      case zqTypeVerticalLine:
      case zqTypeGraphicLine:
        return GetGraphicData(put(std::make_unique<zqGraphicLine>(kind, false)), element);
      case zqTypeRect:
      case zqTypeParallelogram:
        return GetGraphicData(put(std::make_unique<zqGraphicRect>(kind, false)), element);
      case zqTypeImage:
        // A shading is held as an image too; the flag tells the reader which of the two the
        // element is.
        return GetImageData(put(std::make_unique<zqImage>(false)), type == VylCntShading, element);
      case zqTypeFormXObj:
        return GetXFormData(put(std::make_unique<zqFormXObj>(false)), element);
      case zqTypeAnnot:
        return GetAnnotData(put(std::make_unique<zqAnnot>(false)), owner, type);
      case zqTypeOther:
        // For types that carry a document object, element is null here, and the reader has only
        // the type to go by.
        GetObjectData(put(std::make_unique<zqObject>(false)), element, type);
        return true;
      case zqTypeID:
        return container(std::make_unique<zqID>(tag, false));
      case zqTypeName:
        return container(std::make_unique<zqName>(tag, false));
      case zqTypeInstruction:
        return container(std::make_unique<zqInstruction>(tag, false));
      case zqTypeSection:
        return container(std::make_unique<zqSection>(tag, false));
      case zqTypeField:
        return container(std::make_unique<zqField>(tag, false));
      case zqTypeFieldGroup:
        return container(std::make_unique<zqFieldGroup>(tag, false));
      case zqTypeTableRow:
        return container(std::make_unique<zqTableRow>(tag, false));
      case zqTypeParagraph:
        GetParagraphData(put(std::make_unique<zqParagraph>(tag, false)), layout);
        return true;
      case zqTypeFigure:
        GetPlacementData(put(std::make_unique<zqFigure>(tag, false)), layout);
        return true;
      case zqTypeTable:
        GetPlacementData(put(std::make_unique<zqTable>(tag, false)), layout);
        return true;
      case zqTypeTableCell:
        GetTableCellData(put(std::make_unique<zqTableCell>(tag, false)), layout, table);
        return true;
      case zqTypeArtifact:
        GetArtifactData(put(std::make_unique<zqArtifact>(tag, false)), owner);
        return true;
      default:
        // Also the tags under which this program writes text lines and regions: any file may use them.
        return container(std::make_unique<zqContainer>(tag, zqTypeContainer, false));
    }
  };
  // After a failed read, the node kind and the optional content are left unset. Both come last
  // because they need the finished object.
  const bool finished = HostGuarded([&] {
    read = make();
    if (!read) return;
    made->m_nodeKind = NodeKind(type, *made);
    read = GetOptionalContent(made.get(), HasObject(type) ? nullptr : static_cast<HostElem>(object), type);
  });
  // A failure is told by the status alone. The object made so far is still returned, so a result
  // that is not null does not prove that its data are complete.
  if (!finished || !read) SetStatus(zqStateLoadFailed, true);
  return made.release();
}

bool zqStructData::GetTextRunOffsets(zqTextRun* run, HostElem text, uint32_t part, int32_t& runIndex,
                                     int32_t& first, int32_t& last) {
  // Takes its arguments by value, since for kRun first holds the run's number until it is
  // overwritten here. A run of 5 characters that starts at offset 10 gives first 10 and last 14;
  // an empty one gives last 9 and counts as loaded.
  const auto wholeRun = [&](int32_t index, int32_t start) {
    runIndex = index;
    first = start;
    const int32_t count = HostTextElemGetRunNumChars(text, index);
    last = first + count - 1;
    run->m_loaded = count <= 0;  // there is nothing to read
    return true;
  };
  // What first and last mean depends on part: for kRun both are the same run number, for
  // kCharacters they are character offsets. For kWhole they are ignored, and the text must consist
  // of one run.
  switch (part) {
    case kRun:
      return first == last && wholeRun(first, HostTextElemGetCharOffset(text, first));
    case kWhole:
      return HostTextElemGetNumRuns(text) == 1 && wholeRun(0, 0);
    case kCharacters:
      // An empty range succeeds at once, with the run index left as the caller set it. Otherwise
      // both ends must lie in the same run, as one object stands for one run.
      run->m_loaded = first > last;
      if (run->m_loaded) return true;
      runIndex = HostTextElemGetRunForChar(text, first);
      return runIndex == HostTextElemGetRunForChar(text, last);
    default:
      return false;
  }
}
