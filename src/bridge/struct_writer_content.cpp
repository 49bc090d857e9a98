/*
 * Writes the nodes of a page into host content. createInlinedNode and createContainedNode find,
 * reuse or make the marked content for a node and hand back in inner where its kids go; what is
 * drawn passes through createContentForNode to writePath, writeText or addElement. Members
 * remember the last text, path, clip and container, so that a neighbour can continue them, and
 * addContainer forgets them all because a new container begins. The data of a joined path waits in
 * m_lastPathData until endPath, which therefore has to run after the last path, or the joined
 * pieces are lost.
 */
#include <algorithm>
#include <iterator>
#include <string>
#include <utility>

#include "bridge/page_content.h"
#include "bridge/paint_order.h"
#include "bridge/struct_kids.h"
#include "bridge/struct_writer.h"
#include "host/atoms.h"
#include "host/doc_model.h"
#include "host/made.h"
#include "host/object_read.h"
#include "model/node.h"
#include "model/page_element.h"
#include "run/quor_utils.h"
#include "run/session.h"

using namespace SL_Atoms;

// Page content: containers of marked content, and the texts, paths and images that go into them.

namespace {

bool isContainer(const VylPDEObj* element) {
  return element != nullptr && HostElemGetType(element->m_element) == kHostElemContainer;
}

// Looks at the direct entries of the dictionary and stops at the first stream. A stream is always
// an indirect object and cannot stand inline in page content, so callers must then refer to the
// property list by name.
bool holdsStream(ObxObj dict) {
  bool found = false;
  HostObjEnum(
      dict,
      [](ObxObj, ObxObj value, void* data) -> HostBool {
        if (!hostIs(value, kHostStreamObj)) return 1;
        *static_cast<bool*>(data) = true;
        return 0;
      },
      &found);
  return found;
}

/// The property list that the node's attributes make; the null object for none. It is the node's own: the
/// dictionaries of the node may serve others too.
ObxObj GetAttributeDictForDirectAttrs(const VylNode* node, HostObjDoc document) {
  ObxObj properties = HostObjNewNull(), none;
  HostGuarded([&] {
    const bool hasNone = node->GetAttrObj(None_K, none) && hostIs(none, kHostDict);
    if (!hasNone && !node->HasAttributeObject(kHostNoAtom)) return;
    // A copy is filled, not the None_K dictionary itself, so that the removals below leave the
    // node's attributes as they are.
    ObxObj made = hasNone ? HostObjCopy(none, document, 0) : HostObjNewDict(document, 0, 3);
    node->EnumAttributes(
        [&](HostAtom key, ObxObj value) {
          // What came from the None_K dictionary wins over an attribute of the same key without an
          // owner.
          if (hostIs(value, kHostNull) || HostDictKnown(made, key)) return true;
          // An indirect object of the target document is referred to as it is. Direct values and
          // those of other documents are copied, since an object can belong to one place and one
          // document only.
          const bool shared = HostObjIsIndirect(value) && HostObjGetDoc(value) == document;
          HostDictPut(made, key, shared ? value : HostObjCopy(value, document, 1));
          return true;
        },
        kHostNoAtom);
    // Owner says whose attributes these are and means nothing in a property list; a value that is
    // no name is other data and stays.
    if (hostName(HostDictGet(made, Owner_K)) != kHostNoAtom) HostDictRemove(made, Owner_K);
    // An MCID is the number of one piece of marked content on a page. One carried along could
    // clash with that of the new container.
    HostDictRemove(made, MCID_K);
    if (!ObxDictIsEmpty(made)) properties = made;
  });
  return properties;
}

/// Whether the last thing in marked content is a container, such as one for a layer. Some readers take its
/// end for that of the marked content, and what came behind it would be silent.
bool endsWithContainer(HostElem mark) {
  const HostContent inside = HostContainerGetContent(mark);
  const int32_t count = inside != nullptr ? HostContentGetNumElems(inside) : 0;
  return count > 0 && HostElemGetType(HostContentGetElem(inside, count - 1)) == kHostElemContainer;
}

/// The layer's dictionary under the XObject that the element draws.
bool carriesLayer(HostElem element, ObxObj membership) {
  // Stays null for kinds that draw no image or form, and the answer is then no. A yes spares the
  // caller a second mark for the same layer.
  ObxObj drawn = HostObjNewNull();
  const int32_t kind = HostElemGetType(element);
  if (kind == kHostElemImage)
    HostImageElemGetObj(element, &drawn);
  else if (kind == kHostElemForm || kind == kHostElemXObject)
    HostFormElemGetObj(element, &drawn);
  return hostIs(drawn, kHostStreamObj) &&
         HostObjEqual(HostDictGet(HostStreamGetDict(drawn), OC_K), membership);
}

/// Whether the node's clip comes from the node above and is to be marked as such.
bool inheritsClip(const VylNode* node) {
  const VylNode* const above = node->m_parent;
  return node->m_clip != nullptr && node->m_contentKind != VylCntStructElem && above != nullptr &&
         (above->m_contentKind == VylCntContainer || above->m_contentKind == VylCntStructElem) &&
         above->m_clip != nullptr;
}

/// Not every loader gives nodes a clip.
HostClip clipOf(const VylNode* node) {
  // The fallback reads the node's element, so callers need a node that has one.
  return node->m_clip != nullptr ? node->m_clip : HostElemGetClip(node->m_element->m_element);
}

}  // namespace

void VylStructWriter::endPath() {
  // Only a path that has taken in further pieces is written back; any other already stands in the
  // content with its full data. The host counts bytes, the vector words.
  if (m_lastPath != nullptr && m_pathGrew)
    HostPathElemSetData(m_lastPath, m_lastPathData.data(),
                        static_cast<int32_t>(m_lastPathData.size() * sizeof(int32_t)));
  m_lastPath = nullptr;
  m_lastPathData.clear();
  m_pathGrew = false;
}

void VylStructWriter::endMerging() {
  // Comes first, since the joined data still has to reach its path. Afterwards nothing may be
  // added to a text or path outside the container that begins.
  endPath();
  m_lastText = nullptr;
  m_currentClip = nullptr;
  m_currentContainer = nullptr;
}

HostElem VylStructWriter::addContainer(HostContent content, HostAtom tag, ObxObj properties, bool isInline) {
  const bool has = hostIs(properties, kHostDict);
  // Without a dictionary the properties are left out, and the mark counts as inline whatever the
  // caller asked for.
  const Made container(HostContainerNew(tag, has ? &properties : nullptr, !has || isInline));
  const Made inside(HostContentNew());
  HostContainerSetContent(container, inside);
  HostContentAddElem(content, HostContentGetNumElems(content), container);
  endMerging();
  return container;  // the content keeps it
}

void VylStructWriter::wrap(VylNode* node, HostElem container, bool acquire) {
  // The old wrapper is taken off and deleted before the node gets the new one, as a node holds one
  // at a time.
  delete node->RemovePDEObject(false);
  node->m_contentKind = VylCntContainer;  // what is acquired goes by it
  node->AttachPDEObject(new VylPDEObj(container), acquire);
}

bool VylStructWriter::createMCContainerForNode(VylNode* node, HostContent content, HostElem* container) {
  *container = nullptr;
  if (content == nullptr) return false;
  ObxObj properties = GetAttributeDictForDirectAttrs(node, m_objDoc);
  // A valid structure element already carries the attributes, and repeating them in the marked
  // content would say them twice.
  if (node->m_nodeKind == VylNodeStruct && node->m_contentKind == VylCntStructElem &&
      validatePDSElement(node->m_object))
    properties = HostObjNewNull();  // the element has them
  const bool isInline = !hostIs(properties, kHostDict) || !holdsStream(properties);
  *container = addContainer(content, node->GetLabel(false), properties, isInline);
  return true;
}

// A container may take more only while it is the last element of the content: of three elements it
// must be number 2, counted from 0. Otherwise the new content would be painted before what already
// lies behind the container. A node that wants its own container is refused while an order is
// kept.
bool VylStructWriter::mayJoin(HostElem container, VylNode* node, HostContent content) const {
  if (m_order != nullptr && node->m_element == nullptr && (node->m_flags & VylNodeOwnContainer) != 0)
    return false;
  const int32_t count = content == nullptr || container == nullptr ? 0 : HostContentGetNumElems(content);
  return count > 0 && HostContentGetElem(content, count - 1) == container && !endsWithContainer(container) &&
         (m_order == nullptr || m_order->Continues(node));
}

// Null tells the caller to make a new container. Writing in place goes by the container that this
// run adopted last, the other modes by the last mark that the element itself lists.
HostElem VylStructWriter::openContainer(VylNode* elementNode, VylNode* node, HostContent content) {
  const HostElem open =
      m_state.m_mode == VylWriteInPlace ? m_currentContainer : lastMarkOf(elementNode->m_object);
  return mayJoin(open, node, content) ? open : nullptr;
}

HostElem VylStructWriter::lastMarkOf(ObxObj element) {
  // Asked for each text of a paragraph, so the answer is kept.
  if (m_lastMark != nullptr && HostObjEqual(element, m_markedElement)) return m_lastMark;
  const ObxObj last = PDSElementGetKidPrivate(element, StructElemGetNumKids(element) - 1);
  m_markedElement = element;
  // A mark inside another stream, such as that of a form, is not part of this page's content and
  // cannot be continued here.
  m_lastMark =
      ObxObjIsPDSMCR(last) && !PDSMCRIsOfStream(last) ? m_state.GetPDSMC(PDSMCRGetMCID(last)) : nullptr;
  return m_lastMark;
}

void VylStructWriter::noteContainer(const VylNode* node, HostElem container) {
  if (m_state.m_mode == VylWriteInPlace && container != nullptr) m_containers[node] = container;
}

void VylStructWriter::adoptContainer(VylNode* elementNode, VylNode* node, HostElem container, bool) {
  const ObxObj element = elementNode->m_object;
  // Has to follow addContainer, which clears m_currentContainer.
  m_currentContainer = container;
  // The tag becomes the type of the element, whatever label the container was made with.
  HostContainerSetTag(container, HostStructElemGetType(element));
  HostStructElemAddKidMC(element, HostPageGetObj(m_page), container,
                         PDSElementGetInsertPoint(element, node) - 1);
  // lastMarkOf asks m_state for marks by MCID, so a new one is entered there, and the kept answer
  // is replaced along with it.
  m_state.AddPDSMC(container);
  m_markedElement = element;
  m_lastMark = container;
}

// Climbs until it meets a structure element or a container. The result says whether a container
// was made here, so false may come with one that was reused or with none at all.
bool VylStructWriter::getContainerForContent(VylNode* ancestor, VylNode* node, HostContent content,
                                             HostElem* container) {
  *container = nullptr;
  VylNode* const leaf = node;
  // node trails one step behind ancestor. For a text in a span in a paragraph it is the span when
  // the paragraph is reached, so the span gives the properties and the place among the kids, while
  // leaf still asks whether the text may join.
  for (; ancestor != nullptr; node = ancestor, ancestor = ancestor->m_parent) {
    if (ancestor->m_contentKind == VylCntStructElem) {
      *container = openContainer(ancestor, leaf, content);
      const bool makes = *container == nullptr && createMCContainerForNode(node, content, container);
      if (makes) adoptContainer(ancestor, node, *container, false);
      noteContainer(node, *container);
      return makes;
    }
    if (isContainer(ancestor->m_element)) {
      *container = ancestor->m_element->m_element;
      return false;
    }
  }
  return false;
}

// Finds or makes the outer container as getContainerForContent does, but then puts a second one
// with the given tag inside it for the node itself. Without a tag the outer one is the result.
bool VylStructWriter::getNamedContainerForContent(VylNode* ancestor, VylNode* node, HostContent content,
                                                  HostAtom tag, HostElem* container) {
  *container = nullptr;
  VylNode* const named = node;
  bool made = false;
  for (; ancestor != nullptr && *container == nullptr; node = ancestor, ancestor = ancestor->m_parent) {
    if (ancestor->m_contentKind == VylCntStructElem) {
      *container = openContainer(ancestor, named, content);
      if (*container == nullptr) {
        // Made from the structure element, not from the node below: the node's own attributes go
        // to the inner container further down.
        made = createMCContainerForNode(ancestor, content, container);
        if (made) adoptContainer(ancestor, node, *container, true);
      }
      noteContainer(node, *container);
      break;
    }
    if (isContainer(ancestor->m_element)) *container = ancestor->m_element->m_element;
  }
  if (*container == nullptr || tag == kHostNoAtom) return made;
  // named is still the node that was asked for, while node has moved up with the loop.
  const ObxObj properties = GetAttributeDictForDirectAttrs(named, m_objDoc);
  const bool isInline = !hostIs(properties, kHostDict) || !holdsStream(properties);
  *container = addContainer(HostContainerGetContent(*container), tag, properties, isInline);
  return true;
}

HostContent VylStructWriter::enterContainer(VylNode* node, HostElem container) {
  const HostContent content = HostContainerGetContent(container);
  if (node->m_ocId == 0) return content;
  const HostOCMD layer = node->OptionalContentOCMD();
  const ObxObj membership = layer != nullptr ? HostOCMDGetObj(layer) : HostObjNewNull();
  if (!hostIs(membership, kHostDict)) return content;
  ObxObj properties;
  // A container that already marks optional content but names no layer is completed. Any other
  // gets a container for the layer inside it, and the node is wrapped in that one, so that its
  // kids follow the layer.
  if (HostContainerGetTag(container) == OC_K &&
      (!HostContainerGetDict(container, &properties, nullptr) || ObxDictIsEmpty(properties))) {
    HostContainerSetProperties(container, &membership, 0);
    return content;
  }
  // Not inline, because a mark for optional content names its layer through the resources.
  const HostElem inside = addContainer(content, OC_K, membership, false);
  wrap(node, inside, true);
  return HostContainerGetContent(inside);
}

bool VylStructWriter::createInlinedNode(VylNode* node, ObxObj, HostContent content, HostContent& inner) {
  inner = content;
  // Something that is drawn and is no container is written at once and gets no mark of its own
  // here.
  if (node->m_element != nullptr && node->m_contentKind != VylCntContainer && !isContainer(node->m_element))
    return createContentForNode(node, content);
  const bool artifact = node->GetLabel(true) == Artifact_K;
  // Must come before the container is made: it sets the ID among the attributes from which the
  // property list is built.
  if (artifact && m_page != nullptr) processArtifact(node, HostPageGetNumber(m_page));
  HostElem container = nullptr;
  bool made = false;
  // An artifact is not sought a place in the mark of a structure element, which would make it part
  // of the tagged text; it gets a container of its own below.
  if (!artifact && node->m_parent != nullptr &&
      getNamedContainerForContent(node->m_parent, node, content, node->GetLabel(false), &container)) {
    made = true;
    wrap(node, container, false);
  }
  if (container == nullptr && createMCContainerForNode(node, content, &container)) {
    made = true;
    wrap(node, container, true);
  }
  if (container != nullptr) inner = enterContainer(node, container);
  return made;
}

bool VylStructWriter::createContainedNode(VylNode* node, ObxObj, HostContent content, HostContent& inner) {
  inner = content;
  HostElem container = nullptr;
  if (node->m_element == nullptr) {
    // A node without an element that asks for no container leaves inner as it was, so its kids go
    // straight into the content.
    if ((node->m_flags & VylNodeOwnContainer) == 0 || node->m_parent == nullptr) return false;
    const bool made = getContainerForContent(node->m_parent, node, content, &container);
    if (container == nullptr) return made;
    node->AttachPDEObject(new VylPDEObj(container), false);
    inner = HostContainerGetContent(container);
    return made;
  }
  // A container of the source is not written as it is. A new one takes its place, and wrap lets
  // the node acquire what belongs under it.
  if (isContainer(node->m_element)) {
    if (!createMCContainerForNode(node, content, &container)) return false;
    wrap(node, container, true);
    inner = HostContainerGetContent(container);
    return false;
  }
  bool made = false;
  if (node->m_parent != nullptr && node->m_parent->m_nodeKind != VylNodePlaceholder) {
    made = getContainerForContent(node->m_parent, node, content, &container);
    if (container != nullptr) inner = HostContainerGetContent(container);
  }
  // The content is written first, so that it happens even if a container was made; with the
  // operands swapped, made would cut the call short.
  return createContentForNode(node, inner) || made;
}

bool VylStructWriter::createContentForNode(VylNode* node, HostContent content) {
  if (content == nullptr || node->m_element == nullptr || (node->m_element->m_flags & VylPDEEmptied) != 0)
    return false;
  // If something else comes between in the order of painting, joining would move this content to a
  // wrong depth, so path and text both end here.
  if (m_order != nullptr && !m_order->Continues(node)) {
    endPath();
    m_lastText = nullptr;
  }
  const VylCntType type = node->m_contentKind;
  // Only plain paths in a row can be joined, and only texts in a row; a complex path ends an open
  // path and starts afresh.
  if (type != VylCntPath) endPath();
  if (type != VylCntText) m_lastText = nullptr;
  switch (type) {
    case VylCntPath:
    case VylCntComplexPath:
      return writePath(node, content);
    case VylCntText:
      return writeText(node, content);
    case VylCntImage:
    case VylCntShading:
    case VylCntXObject:
    case VylCntMarkedPoint:
    case VylCntGroup:
    case VylCntTransGroup:
    case VylCntPostScript: {
      const HostElem element = node->m_element->m_element;
      const HostOCMD layer = node->m_ocId != 0 ? node->OptionalContentOCMD() : nullptr;
      const ObxObj membership = layer != nullptr ? HostOCMDGetObj(layer) : HostObjNewNull();
      // The same image may be drawn elsewhere, outside the layer: the layer goes around it, not into it.
      if (hostIs(membership, kHostDict) && !carriesLayer(element, membership))
        content = HostContainerGetContent(addContainer(content, OC_K, membership, false));
      addElement(node, content, element, true, node->m_clip);
      return true;
    }
    default:
      return false;
  }
}

void VylStructWriter::addElement(VylNode* node, HostContent content, HostElem element, bool copy,
                                 HostClip clip) {
  const HostElem added =
      PDEContentAddElemAndClip(content, element, copy, clip, m_currentClip, m_clipWork, inheritsClip(node));
  // The element that the call returns is remembered, not the one passed in, since a copy may stand
  // in the content and later pieces must reach that.
  if (HostElemGetType(added) == kHostElemPath) m_lastPath = added;
  if (HostElemGetType(added) == kHostElemText) m_lastText = added;
  if (m_order != nullptr) m_order->Wrote(node, added);
}

bool VylStructWriter::writePath(VylNode* node, HostContent content) {
  const HostElem path = node->m_element->m_element;
  if (HostElemGetType(path) != kHostElemPath) return false;
  const HostClip clip = clipOf(node);
  // One element has one clip, so a piece under another clip cannot be joined.
  if (clip != m_currentClip) endPath();
  const VylPDEObj* const cutFrom = node->m_element->m_prevSibling;
  // Noted even if the piece is not joined. With a path cut into A, B and C, B continues A and C
  // continues B; if C is written right after A, its predecessor B does not match and C stays a
  // path of its own.
  const HostElem written = std::exchange(m_lastPiece, path);
  const bool nextPiece = cutFrom != nullptr && cutFrom->m_element == written;

  std::vector<int32_t> data;
  const auto read = [](HostElem from, std::vector<int32_t>& words) {
    // The first call asks for the size in bytes, the second fetches the data. A negative size
    // gives an empty vector.
    const int32_t bytes = HostPathElemGetData(from, nullptr, 0);
    words.resize(static_cast<std::size_t>(std::max(bytes, 0)) / sizeof(int32_t));
    HostPathElemGetData(from, words.data(), static_cast<int32_t>(words.size() * sizeof(int32_t)));
  };
  // What was cut from one path is one again, and nothing else is joined: viewers draw thin lines and overlaps
  // differently one by one.
  if (nextPiece && m_lastPath != nullptr &&
      HostPathElemGetPaintOp(path) == HostPathElemGetPaintOp(m_lastPath)) {
    // The first join fetches what the path has so far. Later joins must not, since the host does
    // not know the pieces added since.
    if (!m_pathGrew) read(m_lastPath, m_lastPathData);
    read(path, data);
    // endPath passes the size in bytes as an int32_t, so the words of both pieces together may not
    // exceed a quarter of its range. A piece that does not fit is written separately below.
    constexpr std::size_t most = INT32_MAX / sizeof(int32_t);
    if (!data.empty() && m_lastPathData.size() + data.size() <= most) {
      m_lastPathData.insert(m_lastPathData.end(), data.begin(), data.end());
      m_pathGrew = true;
      if (m_order != nullptr) m_order->Wrote(node, nullptr);
      return true;
    }
  }
  endPath();
  addElement(node, content, path, true, clip);
  return true;
}

HostFont VylStructWriter::fontToWrite(const VylNode* node, HostFont font) {
  if (node->m_session == nullptr) return font;
  // Runs in a row mostly share a font, so the last answer is reused. A font whose dictionary lies
  // in the target document is replaced by the one that the session knows for it, if there is one.
  if (font == m_lastFont) return m_fontWritten;
  ObxObj dict;
  HostFontGetObj(font, &dict);
  const HostFont known = HostObjGetDoc(dict) == m_objDoc ? node->m_session->m_doc.GetPDEFont(dict) : nullptr;
  m_lastFont = font;
  return m_fontWritten = known != nullptr ? known : font;
}

bool VylStructWriter::writeText(VylNode* node, HostContent content) {
  const VylPDEObj& wrapper = *node->m_element;
  const HostElem from = wrapper.m_element;
  if (HostElemGetType(from) != kHostElemText) return false;
  const HostClip clip = clipOf(node);
  if (clip != m_currentClip) m_lastText = nullptr;
  // A new element is made only if no open text can take the runs. Made lets go of it again if it
  // ends up with none.
  Made made(m_lastText == nullptr ? HostTextElemNew() : nullptr);
  const HostElem text = m_lastText != nullptr ? m_lastText : HostElem{made};

  // A wrapper may stand for a part of the element, from m_first to m_last inclusive. Otherwise all
  // runs count: 0 to 3 if there are four.
  const int32_t first = wrapper.IsIndexed() ? wrapper.m_first : 0;
  const int32_t last = wrapper.IsIndexed() ? wrapper.m_last : HostTextElemGetNumRuns(from) - 1;
  std::string codes;
  for (int32_t run = first; run <= last; ++run) {
    const int32_t bytes = HostTextElemGetText(from, kHostByRun, run, nullptr);
    if (bytes == 0) continue;
    if (bytes < 0) hostRaise(kBadStructureError);  // the page would lose text
    // Leaves room for one byte beyond the codes; bytes, not the size of the string, is what is
    // passed on.
    codes.resize(static_cast<std::size_t>(bytes) + 1);
    HostTextElemGetText(from, kHostByRun, run, codes.data());
    HostGState state;
    HostTextState textState;
    HostMatrix matrix, textMatrix;
    HostTextElemGetGState(from, kHostByRun, run, &state, sizeof state);
    HostTextElemGetTextState(from, kHostByRun, run, &textState, sizeof textState);
    HostTextElemGetMatrix(from, kHostByRun, run, &matrix);
    HostTextElemGetTextMatrix(from, kHostByRun, run, &textMatrix);
    if ((node->m_flags & VylNodeInvisibleText) != 0) {
      // The flag tells the host that renderMode is set; without it the new mode would go unheeded.
      textState.flags |= kHostRenderMode;
      textState.renderMode = kHostInvisibleText;
    }
    const HostFont font = fontToWrite(node, HostTextElemGetFont(from, kHostByRun, run));
    HostTextElemAdd(text, kHostByRun, HostTextElemGetNumRuns(text), codes.data(), bytes, font, &state,
                    sizeof state, &textState, sizeof textState, &matrix, &textMatrix);
  }
  // The element enters the content once it has its runs, and without a copy. If it was open
  // already, or nothing came of it, only the order is told that the node is done.
  if (m_lastText == nullptr && HostTextElemGetNumRuns(text) > 0)
    addElement(node, content, made.Keep(), false, clip);
  else if (m_order != nullptr)
    m_order->Wrote(node, nullptr);
  return true;
}
