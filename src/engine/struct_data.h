#pragma once
#include <array>
#include <memory>
#include <string>

#include "engine/pass_run.h"
#include "engine/types.h"
#include "pdfio/cso_attr.h"
#include "pdfio/pdf_data.h"
#include "run/quor_utils.h"

class VylKvlSrv;
class zqDoc;
class zqFormPage;
class zqPage;

/// What a run may change, by what it is for: decides which knowledge sources run.
enum zqModFlagsMode : int32_t {
  zqModNothing = 0,
  zqModTemplate = 1,
  zqModOptions = 2,  ///< what the caller's options allow
  zqModTag = 3,
  zqModTable = 4,
  zqModForm = 5,
};

/// The engine: everything that belongs to one run over one document, and the order in which things happen.
///
/// The entry functions (entries.h) make one, hand it a document and let it convert pages. For each page the
/// bridge loads the content as a tree of objects, the passes of the script work on it, and the bridge writes
/// it back; a few pages after the current one are already in memory, for knowledge sources that look ahead.
/// The document pass ends the run, on a tree that holds the document's structure. After FinalizeDoc the
/// engine can take up another document.
///
/// Methods with an error buffer answer false after a failure, with the message in the buffer (kMessageSize
/// bytes, or null). Nothing is thrown out of them. One thread; several engines may be alive, the newest one's
/// session is the current one.
class zqStructData : public zqCSOAttr, public zqStructDataCB, public zqPDFData, protected zqPassRun {
 public:
  /// Options may be null. They tell whether the engine was built completely; if not, it can only be
  /// destroyed.
  zqStructData(zqStructLibOptions* options, zqRecognitionMode mode);
  ~zqStructData() override;

  // --- The run (struct_data.cpp)

  void RegisterForProcessCallBacks(const zqStructLibProcessCallbacks& callbacks);  ///< the first ones count
  bool InitializeDoc(HostDoc document, char* error);
  bool InitializeDoc(char* error);  ///< the document that OpenFile gave
  bool InitializeDocInt(bool asTemplate, char* error);
  /// All pages for -1. An engine in the background only takes note of the page.
  virtual bool ConvertPage(int32_t page, char* error, char* warning);
  bool ConvertPages(char* error, char* warning) { return ConvertPage(-1, error, warning); }
  /// All pages, then the document pass.
  bool ConvertDoc(char* error, char* warning);
  bool SaveDoc(char* error);
  bool FinalizeDoc(bool freeMasters, char* error);
  /// 1 when the run is to have a document pass, else 0.
  int32_t DocPassAdd() const;

  // --- Files that the engine opens itself, and where the document lies (document_file.cpp)

  HostDoc OpenFile(const char* path, char* error);
  bool SaveFile(const char* path, char* error);
  bool CloseFile(char* error);
  void GenerateFileInfo();
  /// False when it is not known where the document lies.
  bool GetTimingFileName(zqTmpStr<char>& name) const;
  bool GetFileAndLog(zqTmpStr<char>& documentPath, zqTmpStr<char>& documentName, zqTmpStr<char>& reportPath,
                     zqTmpStr<char>& reportHtml) const;

  // --- Messages (struct_data_errors.cpp)

  // All answer false, so that a failing step can return the call. The first also notes that the run has
  // failed and takes over, and clears, the host error that was recorded.
  bool SetError(char* error, zqErrCode code, const char* detail = nullptr);
  bool SetError(char* warning, zqWarnCode code, const char* detail = nullptr);
  bool SetKSError(char* error, const char* source, const char* text, const char* detail);

  // --- What the document is and may (document_marks.cpp). Host errors pass to the caller's frame.

  bool CheckForScanletDoc() const;
  bool CheckForStructuredPDF();
  /// Whether the document is tagged, by this program or, without requireOwnMark, by another one. Notes in any
  /// case what it found.
  bool CheckForTaggedPDF(bool requireOwnMark);
  bool CheckForPermission(zqErrCode& error) const;
  bool GetLanguage();
  bool SetLanguage();  ///< never replaces one
  bool GetTaggedPage(int32_t) const { return false; }
  bool SetTaggedPage(int32_t page, bool on);
  bool SetTaggedPDF();
  static int32_t GetNumAnnots(HostDoc document, int32_t page);
  // False when there are such pages; the text then gets the names of the first five.
  bool CheckDifficultPages(zqTmpStr<char>& names) const;
  bool CheckFailedToLoadPages(zqTmpStr<char>& names) const;

  // --- Set-up and tear-down (run_setup.cpp)

  bool InitializeVylariumServer(char* error);
  bool FinalizeVylariumServer(char* error);
  bool InitializeFontedText(char* error);
  bool FinalizeFontedText(char* error);
  /// The folder of the character maps; null leaves it to the host.
  static const char* GetResourcePath(zqTmpStr<char>& path);
  static void ExtractPathAndName(const char* full, zqTmpStr<char>& path, zqTmpStr<char>& name);
  void InitializePasses() { m_passes.fill(nullptr); }
  /// Makes the pass's knowledge sources on first use. Null, and error filled, when that fails.
  zqScriptFGD_tag* AcquirePass(zqKSPassType pass, char* error);
  bool LoadScript(char* error);
  void ReleaseAllPasses();
  void SetModificationMasks(zqModFlagsMode mode);
  bool SetComparisonOverrides(char* error);
  // Which table, or which annotations, the run is about. Of the two ways to say it at most one is given.
  bool SetTablePickerBounds(const HostRect* area, const HostPoint* point, char* error);
  bool SetAnnotationBounds(const HostRect* area, const ObxObj* annotation, char* error);

  // --- Passes over pages and over the document (page_driver.cpp, doc_driver.cpp)

  /// One page, or all for -1, or for -2 those that are not tagged yet. False, without a message, when no page
  /// could be processed.
  bool PagePass(int32_t page, char* error);
  /// Loads the page and those that follow, as many as the page window holds.
  bool InitializePagePass(zqPage*& page, int32_t index, char* error);
  /// Saves the page if all went well, and lets go of it in any case.
  bool FinalizePagePass(zqPage* page, int32_t index, bool asMaster, bool taggedRun, char* error);
  // The page's passes one by one; they do nothing after one has failed.
  bool OpenPage(zqPage* page, int32_t index, char* error);
  bool UpdatePage(zqPage* page, int32_t index, char* error);
  bool ClosePage(zqPage* page, int32_t index, char* error);
  bool NewPage(bool userProperties, bool difficult);
  void DonePage();
  bool DocPass(bool tagPagesFirst, char* error);
  bool InitializeDocPass(zqDoc*& document, char* error);
  bool FinalizeDocPass(zqDoc* document, char* error);
  /// Runs a pass of the script over a page or the document.
  virtual bool PerformPass(char* error, zqCSO* root, zqKSPassType pass);

  // --- Loading and saving trees (load_save.cpp, node_factory.cpp)

  bool LoadPage(zqPage*& page, int32_t index, bool& difficult, char* error, const char* label);
  bool PrepareSave(zqPage* page, int32_t index, char* error);
  bool SavePage(zqPage* page, int32_t index, bool taggedRun, char* error);
  bool LoadDocument(zqDoc*& document, char* error);
  bool SaveDocument(zqDoc* document, char* error);
  /// Makes the content object for what the bridge found (VylNodeFactoryProc); client is the engine.
  static VylNode* MakeCSONode(VylCntType type, void* object, HostAtom tag, uint32_t part, int32_t first,
                              int32_t last, void* client);
  zqCSOType GetCSOType(VylCntType type, void* object, const char* tag, uint32_t part);
  VylNode* AllocCSOType(zqCSOType kind, VylCntType type, void* object, const char* tag, uint32_t part,
                        int32_t first, int32_t last);
  /// Which characters of a text element the run stands for. False when they are not within one run.
  static bool GetTextRunOffsets(zqTextRun* run, HostElem text, uint32_t part, int32_t& runIndex,
                                int32_t& first, int32_t& last);

  // --- Trees between loading and saving (containers.cpp, table_heads.cpp, synchronise.cpp)

  /// After loading; whole also completes text and layers, which the document's tree doesn't have.
  bool InitializeContainers(zqCSO* root, bool whole);
  /// Says of each header cell what it heads, and parts the head of a table from its body.
  bool NameTableHeads(zqCSO* document);
  /// Groups the kids of nodes that have too many.
  bool BreakArrays(zqCSO* node);
  bool CheckPageValidity(zqPage* page, char* error);
  bool InitializeConvert(char* error, char* warning);
  /// Warns of pages and fonts that could not be read. False when too much text is unknown.
  bool FinalizeConvert(char* error, char* warning);
  /// Brings the tree into a form that the bridge can write: attributes, node kinds, layers. The label is that
  /// of the page, null for the document.
  bool Synchronize(zqCSO* root, char* error, const char* label);

  // --- Masters: the pages of a tagged template, which serve as models (masters.cpp)

  bool OpenFileAndTemplate(const char* path, const char* templatePath, char* error);
  bool ProcessTemplate(char* error);
  bool SaveMaster(zqPage* page, int32_t index, char* error);
  bool ExistMaster(int32_t index);
  bool FreeMaster(int32_t index);
  bool FreeAllMasters();

  // --- Tables and form fields (table_form_runs.cpp)

  ObxObj* GetTableStructure(HostPage page, const HostRect* area, const HostPoint* point, char* error);
  bool GetTableCells(HostPage page, const HostRect* area, const HostPoint* point, char* error);
  bool FindFormFields(HostDoc document, int32_t page, const HostRect* area, char* error, char* warning);
  bool OrderFormFields(HostDoc document, int32_t page, const HostRect* area, const ObxObj* annotation,
                       char* error);
  bool SaveTable(zqPage* page, int32_t index, char* error);
  bool SaveFields(zqPage* page, int32_t index, char* error);
  bool SaveOrder(zqPage* page, int32_t index, char* error);
  /// Ties the written fields into the elements that were made for them.
  bool TagNewFields(zqPage* page);
  void RemovePagesExcept(int32_t page);

  // --- The report, and boxes drawn for looking at a result (report.cpp, container_boxes.cpp)

  // These answer false when a file cannot be written; the run then goes on without a report.
  /// The section of a page that is about to be saved.
  bool OutputLogStd(int32_t page, zqCSO* root);
  /// The section of a page that could not be read.
  bool OutputLogErr(int32_t page, const char* message);
  /// After a page: the last one of the run makes the report of all sections.
  bool OutputLogFinal(int32_t page);
  /// Puts a remark at the end of the summary of the report, if there is one.
  void AddToReport(const char* remark);
  /// Removes the report, or what there is of it.
  void DropLog();
  void DrawContainerBoxes(zqCSO* root, int32_t page);
  void DrawContainerBoxes(zqFormPage* page, int32_t index);
  void CalculateMaximumFormTypeLength();

  // --- Other

  /// After a failed run: takes out what only kept places in the structure (place_holders.cpp).
  void RemovePlaceHolders();
  /// Finds out which signs a page's unreadable glyphs show, from how they look (glyph_shapes.cpp).
  bool PerformRecognition(HostPage hostPage, zqPage* page);

  /// For the step-wise calls.
  zqPage* m_stepPage = nullptr;
  int32_t m_stepIndex = 0;

 protected:
  /// Whether the caller takes the pages' structure in memory.
  bool HasCallbacks() const { return m_callbacks != nullptr; }
  bool HasStatus(uint32_t bits) const;
  void SetStatus(uint32_t bits, bool on);
  /// What SetError takes as a page's detail: the label of the page that is current, or null.
  const char* PageLabel() const;
  std::string PageLabelText() const { return PageLabel() != nullptr ? PageLabel() : ""; }
  int32_t Parameter(const char* name) const;  ///< 0 when unknown
  bool IsFormFamily() const;                  ///< whether the run uses the form passes
  /// Runs the body, which answers bool, in a host frame. An exception gives the error.
  template <class Body>
  bool Guarded(char* error, zqErrCode code, const char* detail, Body&& body) {
    bool good = false;
    if (HostGuarded([&] { good = body(); })) return good;
    return SetError(error, code, detail);
  }

  // The run of a pass.
  bool Starting(zqKS& source) override;
  void Ended(zqKS& source) override;
  void Failed(zqKS& source) override;
  void BadScript() override;
  char* m_passError = nullptr;  ///< where they write

  std::unique_ptr<VylKvlSrv> m_bridge;  ///< m_service, too
  std::unique_ptr<zqScript> m_script;
  std::array<zqScriptFGD_tag*, zqPassCount> m_passes{};
  std::unique_ptr<zqStructLibProcessCallbacks> m_callbacks;
  uint32_t m_sessionId = 0;
  uint32_t m_previousSession = 0;
  uint16_t m_feedbackFlag = 0;
  bool m_hasAreas = false;  ///< holds shared things of all runs
  bool m_hasSpeller = false;

  // The report: the caller's texts, the pages that the run is about, and how many sections were written.
  char* m_reportPath = nullptr;
  const char* m_documentPath = nullptr;
  const char* m_documentName = nullptr;
  int32_t m_firstPage = 0;
  int32_t m_lastPage = -1;  ///< -1: the last one of the document
  int32_t m_reportSections = 0;
  std::string m_sectionsFile;  ///< where they are; empty before the first
  std::string m_reportFile;    ///< the report, once it is written
  int32_t m_maxFormTypeLength = 0;

  zqFormPage* m_formPage = nullptr;  ///< while the fields of a page are saved
  ObxObj* m_tableResult = nullptr;

 private:
  void SetOptions(const char* dictionaryFolder);
  bool SetUpHostLayer(const zqStructLibOptions* options);
  /// Whether the document may be worked on, and what the run may change then.
  bool CheckDocument(bool asTemplate, char* error);
  void AppendFontError(char* message);
  // The report.
  bool OutputLogNeed(bool& tagging) const;
  template <class... Args>
  std::string ReportText(zqConfCode code, Args... args);
  std::string PageLink(int32_t page, const zqRect& area) const;
  bool AddSection(int32_t page, const std::string& items);
  /// A list that lives as long as the document is open; null when there is none yet and none is made.
  zqList* DocumentList(const char* name, bool make) const;
  void DrawBox(HostPage page, const zqRect& rect, const zqOutline* polygon, const int32_t (&color)[3],
               const std::string& text);
  // Runs over tables and form fields.
  bool RunTable(HostPage page, const HostRect* area, const HostPoint* point, zqKSPassType pass, char* error);
  bool RunForm(HostDoc document, int32_t page, const HostRect* area, const ObxObj* annotation,
               zqKSPassType pass, bool& found, char* error);
  /// Saves the page, or only lets go of it when its pass has failed.
  bool FinishPage(zqPage* page, int32_t index, bool passed, bool taggedRun, char* error);
  bool SaveForm(zqPage* page, int32_t index, bool orderOnly, char* error);
  /// The names of the fields that the document had before the run.
  zqList* FormNames();
  // Pages through their passes. A page's passes are numbered from the first of its family.
  bool RunPagePasses(zqPage* page, int32_t index, char* error);
  int32_t FirstPass(const zqPage* page, int32_t index);
  bool RunStep(zqPage* page, int32_t step, char* error);
  bool StepPass(zqPage* page, zqKSPassType standard, zqKSPassType form, char* error);
  void WriteTiming(int32_t index);

  // Pages in memory.
  std::string LabelOf(int32_t index) const;
  void SetOutlineInaccuracy();
  bool FillWindow(int32_t index, char* error);
  bool LoadWindow(int32_t index, char* error);
  bool ReleaseWindow(int32_t index);
  void ReleaseAllWindows();
  bool MeasureSpaces(zqCSO* root);
  /// For the warning at the end.
  void NoteFailedPage(int32_t index);
  int32_t m_layerLists = 0;  ///< how often the run's list of layers was asked for
  struct {
    int32_t page = -1;
    std::string message;
  } m_unreadable;  ///< the page at which looking ahead has stopped

  zqRect UsualSheet() const;
  std::map<int32_t, zqRect> m_sheets;  ///< the pages that were read, as large as they are
};
