#pragma once
#include <unordered_map>
#include <utility>
#include <vector>

#include "bridge/bridge_types.h"
#include "bridge/struct_state.h"

class OBJRManager;
class PaintOrder;

/// Elements, and the new ones that stand for them.
using VylReplaced = std::vector<std::pair<ObxObj, ObxObj>>;

/// What is written, and where. The writers only read it.
struct _t_CreateStruct {
  VylNode* node = nullptr;
  ObxObj parent{};                      ///< structure element, or the root of the tree
  HostContent content = nullptr;        ///< receives the page content; null for the document's structure
  HostContent loadedContent = nullptr;  ///< the page's content as it was loaded
  HostDoc document = nullptr;
  HostPage page = nullptr;            ///< null for the document's structure
  VylRoleEntries* roles = nullptr;    ///< receives the types that stand for a standard one; may be null
  VylClassSet* classes = nullptr;     ///< receives the classes written; may be null
  OBJRManager* objectRefs = nullptr;  ///< may be null
  PaintOrder* order = nullptr;        ///< null when the tree already keeps the order of painting
  VylReplaced* replaced = nullptr;    ///< receives the elements that new ones stand for; may be null
  std::vector<ObxObj>* notes = nullptr;  ///< receives the elements of notes; may be null
  zqStructLibProcessCallbacks callbacks{};
};

// Write one node with all below it. False after a host error, which is recorded: what was written until then
// stays, and the caller must drop it.
bool CreatePageStructureForNodes(const _t_CreateStruct& record, bool inPlace, bool recordArtifacts);
bool CreateDocStructureForNodes(const _t_CreateStruct& record);

enum VylWriteMode : uint32_t {
  VylWriteNew = 1,      ///< elements are cloned and appended
  VylWriteInPlace = 2,  ///< elements stay, new kids go beside their neighbours
  VylWriteDocument = 3  ///< as new, without page content
};

/// Turns nodes into structure elements, marked content and object references. It lives for one top-level
/// node, so that nothing is ever continued from one to the next.
class VylStructWriter {
 public:
  VylStructWriter(const _t_CreateStruct& record, bool recordArtifacts, VylWriteMode mode);
  VylStructWriter(const VylStructWriter&) = delete;
  VylStructWriter& operator=(const VylStructWriter&) = delete;
  virtual ~VylStructWriter();

  /// Writes the record's node. To be called once.
  void Write(const _t_CreateStruct& record);

  /// True when anything was made.
  virtual bool createStructureForNodes(VylNode* node, VylNode* previous, ObxObj parent, HostContent content);
  virtual ObxObj createElementNode(VylNode* node, ObxObj parent);
  // The last argument of these two receives the content that the node's kids go into.
  virtual bool createInlinedNode(VylNode* node, ObxObj parent, HostContent content, HostContent& inner);
  virtual bool createContainedNode(VylNode* node, ObxObj parent, HostContent content, HostContent& inner);
  virtual bool createOBJNode(VylNode* node, ObxObj* object);
  virtual bool createContentForNode(VylNode* node, HostContent content);
  virtual bool createMCContainerForNode(VylNode* node, HostContent content, HostElem* container);
  /// The container that the node's content goes into: one of the nearest structure element above it, or
  /// marked content on the way there. Null when there is neither. True when one was made.
  virtual bool getContainerForContent(VylNode* ancestor, VylNode* node, HostContent content,
                                      HostElem* container);
  /// The same, and a container with the tag inside it.
  virtual bool getNamedContainerForContent(VylNode* ancestor, VylNode* node, HostContent content,
                                           HostAtom tag, HostElem* container);
  virtual void processArtifact(VylNode* node, int32_t page);
  virtual void moveAttributes(VylNode* node, ObxObj element);
  virtual bool moveClasses(VylNode* node, ObxObj element);
  /// Before which of the parent's kids the node's structure goes; their count for the end.
  virtual int32_t PDSElementGetInsertPoint(ObxObj parent, VylNode* node);
  virtual bool validatePDSElement(ObxObj object);

 protected:
  /// The element's container when the node's content may join it, else null.
  virtual HostElem openContainer(VylNode* elementNode, VylNode* node, HostContent content);
  /// Makes the new container marked content of the element, at the node's place.
  virtual void adoptContainer(VylNode* elementNode, VylNode* node, HostElem container, bool named);

  /// Whether the node's content may follow in the container: not behind anything else that was painted since.
  bool mayJoin(HostElem container, VylNode* node, HostContent content) const;
  /// Records the type when it stands for a standard one.
  void noteRole(VylNode* node);
  /// What comes next starts anew.
  void endMerging();
  void endPath();
  bool writePath(VylNode* node, HostContent content);
  bool writeText(VylNode* node, HostContent content);
  /// The session's own font for the dictionary of this one, where it has one.
  HostFont fontToWrite(const VylNode* node, HostFont font);
  void addElement(VylNode* node, HostContent content, HostElem element, bool copy, HostClip clip);
  HostElem addContainer(HostContent content, HostAtom tag, ObxObj properties, bool isInline);
  void wrap(VylNode* node, HostElem container, bool acquire);
  HostContent enterContainer(VylNode* node, HostElem container);
  /// The marked content behind all other kids of the element, when this writer made it; else null.
  HostElem lastMarkOf(ObxObj element);
  /// The node's content went into the container, if there is one.
  void noteContainer(const VylNode* node, HostElem container);
  int32_t placeOf(ObxObj parent, VylNode* sibling);

  VylRoleEntries* m_roles;
  VylClassSet* m_classes;
  PDEStructState m_state;
  OBJRManager* m_objectRefs;
  PaintOrder* m_order;
  VylReplaced* m_replaced;
  std::vector<ObxObj>* m_notes;
  HostObjDoc m_objDoc = nullptr;
  HostDoc m_document;
  HostPage m_page;
  HostElem m_lastPath = nullptr;        ///< the next path may join it
  std::vector<int32_t> m_lastPathData;  ///< what it will hold; stored when it is complete
  bool m_pathGrew = false;
  HostElem m_lastPiece = nullptr;    ///< the loaded path that was written last; only compared
  HostElem m_lastText = nullptr;     ///< the next text runs may join it
  HostFont m_lastFont = nullptr;     ///< of the last text read
  HostFont m_fontWritten = nullptr;  ///< and what it was written with
  HostClip m_currentClip = nullptr;
  HostElem m_currentContainer = nullptr;  ///< continued by the next content, when writing in place
  ObxObj m_markedElement{};               ///< the element whose last kid is m_lastMark
  HostElem m_lastMark = nullptr;          ///< null once any element got another kind of kid
  HostClip m_clipWork = nullptr;          ///< owned; see PDEContentAddElemAndClip
  std::unordered_map<const VylNode*, HostElem> m_containers;  ///< of content nodes, when writing in place
};

/// The index of the first page that the element has content of; -1 for none.
int32_t PDSElementGetFirstPageNum(ObxObj element);
