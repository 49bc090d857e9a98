#pragma once
#include <map>
#include <memory>
#include <set>
#include <vector>

#include "bridge/bridge_types.h"
#include "foundation/list.h"
#include "host/page_holder.h"
#include "pdfio/struct_service.h"

class EmptyElements;
class KidIndex;
class MarkedContentManager;
class OBJRManager;
class PaintOrder;
class VylRoleMap;
class zqPageWindow;
class zqSessionData;
struct _t_VylPDEPage;

/// The bridge of one run between the document and the engine's trees: loads a page or the document's
/// structure as nodes, and writes them back.
///
/// The engine makes one when it takes up a document and deletes it at the end of the run. What belongs to a
/// page in memory (root, content, host page) lies in the page's window; the window after the last page holds
/// the document's own tree. No operation throws: each answers false or null, and Status tells why.
class VylKvlSrv : public VylStructService {
 public:
  /// The callbacks, when there are any, stay the caller's and must outlive the service.
  VylKvlSrv(zqSessionData* session, HostDoc document, bool hasCallbacks,
            zqStructLibProcessCallbacks* callbacks);
  ~VylKvlSrv() override;
  VylKvlSrv(const VylKvlSrv&) = delete;
  VylKvlSrv& operator=(const VylKvlSrv&) = delete;

  uint32_t Status() const { return m_status; }  ///< VylStatus
  /// Whether the document was prepared for page writes, by this run or a complete earlier one.
  bool IsProcessed() const { return m_setUp; }

  // Pages.
  /// The root of the page's tree, which its window owns. With skipComplex a page of too many parts is not
  /// loaded.
  VylNode* LoadPage(int32_t page, VylNodeFactoryProc factory, void* client, bool& complex, bool skipComplex);
  /// Writes the page with its structure below a page root of its own. Flags 0 keep the places of artifacts, 2
  /// does not. On false the page is as it was.
  bool UpdatePage(int32_t page, uint32_t flags);
  /// Writes the page with its structure right below the tree's root, in place of the one that is there.
  bool ReplacePage(int32_t page);
  /// Builds the page's structure through the process callbacks; the document stays as it is.
  bool UpdatePageInMem(int32_t page);
  /// The same, answering what the structure was built under; the null object after a failure.
  ObxObj GetTableRoot(int32_t page);
  /// Lets go of a page's tree and content. Resets the status.
  bool FlushPage(int32_t page, bool resetObjects);
  bool FlushAllPages(bool resetObjects);
  bool ReleasePage(int32_t page) { return FlushPage(page, true); }

  // The document's structure.
  VylNode* LoadDocument(VylNodeFactoryProc factory, void* client);
  bool UpdateDocument(bool removePageRootMapping);
  /// Marks content once where a page that was written marks it piece by piece for one element, as for a label
  /// and its item that became one paragraph: browsers end a piece of text wherever marked content ends.
  void JoinMarkedContent();
  bool StructNodeRename(VylNode* node, HostAtom type);
  bool StructNodeToArtifact(VylNode* node, const char* properties) override;
  /// Page -1 is all pages.
  void RemoveArtifactIDs(int32_t page);
  bool UpdateRoleMap(const VylRoleEntries& entries, bool removePageRootMapping);
  bool UpdateClassMap(const VylClassSet& classes);

  ObxObj GetClassObj(HostAtom name) override;
  ObxObj CreateClass(HostAtom name, HostObjDoc document) override;

  /// The document in which a caller with callbacks wants scratch objects; null without one.
  HostObjDoc GetScratchDoc() const;

  // Clocks; nothing happens before InitializeTiming.
  void InitializeTiming();
  void StartTiming(const char* label) override;
  void FinishTiming(const char* label) override;
  /// Writes a report: on page pass n, on the document pass for 0, on the whole run for -1.
  void FinalizeTiming(const char* fileName, int32_t pass, bool byName, bool includeZero);

  // For the files of the bridge.
  HostDoc Document() const { return m_document; }
  VylRoleMap* RoleMap() const { return m_roleMap.get(); }
  zqStructLibProcessCallbacks* Callbacks() const { return m_callbacks; }
  /// Places of kids, kept from page to page.
  KidIndex& Kids();

 private:
  /// The tree's root and an empty page root for each page.
  void SetUpStructureForPages();
  /// Takes the page's content and objects out of all structure.
  void ScrubPageStructure(HostPage page);
  bool AcquireForWriting(HostPage page, _t_VylPDEPage& content);
  bool StorePage(HostPage page, const _t_VylPDEPage& written, const PaintOrder* order);
  bool EndPageWrite(int32_t page, bool done);
  /// Null without a session, and for a page that no window holds.
  zqPageWindow* Window(int32_t page) const;
  /// Renamed marked content waits in memory: to be called before the content of any page is read or replaced.
  /// What cannot be written waits on.
  bool WriteStreamEdits();
  MarkedContentManager& MarkedContent();
  /// What the pages need to know of the whole structure; read once for each tree.
  void ReadStructure();

  zqSessionData* m_session;
  HostDoc m_document;
  ObxObj m_treeRoot{};
  ObxObj m_readRoot{};  ///< the root of the tree that the next two were read from
  std::unique_ptr<OBJRManager> m_objectRefs;
  std::unique_ptr<EmptyElements> m_emptyElements;
  std::map<HostAtom, ObxObj> m_classes;
  VylClassSet m_newClasses;  ///< those that are not in the class map yet
  std::unique_ptr<VylRoleMap> m_roleMap;
  std::vector<int32_t> m_writtenPages;  ///< those whose structure is in the document's new tree
  bool m_hasCallbacks;
  bool m_setUp = false;
  uint32_t m_revision =
      7000;  ///< goes into page labels and marks: 7000, or 0 for a document that had structure
  uint32_t m_status = VylStatusOK;
  std::unique_ptr<MarkedContentManager> m_markedContent;
  std::unique_ptr<zqList> m_timers;
  bool m_newTimingFile = false;
  zqStructLibProcessCallbacks* m_callbacks;
  std::unique_ptr<KidIndex> m_kids;
};

/// Null when there is no callback for it, or when it failed.
HostObjDoc ProcessCallsGetObxDoc(const zqStructLibProcessCallbacks* callbacks);
