/*
 * Carries a structure run from its session to its end: the constructor sets up the session, host
 * layer, script and callbacks, InitializeDoc opens a document, ConvertPage or ConvertDoc works on
 * it, and SaveDoc writes the results and closes it. The steps share the session and its status
 * bits, which tell later calls and the destructor what is still open. Work that can break off
 * inside the host runs under HostGuarded or Guarded and is turned into a false answer.
 */
#include "engine/struct_data.h"

#include <string>
#include <utility>

#include "bridge/kvl_server.h"
#include "bridge/link_places.h"
#include "bridge/tab_order.h"
#include "engine/current_session.h"
#include "engine/script.h"
#include "fonts/font_lib.h"
#include "foundation/path.h"
#include "host/atoms.h"
#include "host/tools.h"
#include "model/page.h"
#include "model/quark.h"
#include "run/speller.h"

namespace {
constexpr uint32_t kHostLayerDocuments = 32000;
constexpr const char* kMasterList = "Master List";
}  // namespace

// Setup stops at the first step that fails, and the outcome is told through options->success. What
// was acquired by then is noted in members such as m_hasAreas, from which the destructor knows
// what to give back.
zqStructData::zqStructData(zqStructLibOptions* options, zqRecognitionMode mode) {
  const auto build = [&] {
    m_session = zqSession::NewSession(m_sessionId, m_previousSession);
    if (m_session == nullptr) return false;
    zqProcessSession& run = m_session->m_process;
    run.m_mode = mode;
    if (options != nullptr) {
      run.m_options = options->optionFlags;
      // This bit and the program's folder have to be set before SetUpHostLayer, which reads both.
      SetStatus(zqStateOwnHostLayer, options->ownHostLayer != 0);
      ExtractPathAndName(options->programPath, run.m_programFolder, run.m_programName);
    }
    if (!SetUpHostLayer(options) || !SetComparisonOverrides(nullptr)) return false;
    zqOutline::bPreciseRender = false;
    zqOutline::maxPrecision = 18;
    zqOutline::maxNumSegment = 8;
    // Creating the script reads no file yet; that happens when a pass is first acquired.
    m_script = std::make_unique<zqScript>(run.m_programFolder, run.m_programName);
    m_hasAreas = zqProcessSession::AcquireAreas();
    if (!m_hasAreas) return false;
    VylQXAtomsInit();
    run.m_keeper.FreeAll(zqAllTypes);
    SetModificationMasks(zqModNothing);
    if (options == nullptr) return true;

    m_documentPath = options->documentPath;
    m_documentName = options->documentName;
    m_reportPath = options->reportPath;
    SetOptions(options->dictionaryFolder);

    std::string texts;
    // Without a program folder the path stays empty and the suffix is not used. With the suffix
    // "_x" the name becomes "StructLibRsc_x".
    if (run.m_programFolder.length() > 0) {
      texts = zqJoinPath(static_cast<const char*>(run.m_programFolder), "StructLibRsc");
      if (options->resourceFileSuffix != nullptr) texts += options->resourceFileSuffix;
    }
    m_feedbackFlag = options->feedbackFlag;
    SetFeedbackCB(options->feedbackProc, options->feedbackData, options->feedbackFlag);
    SetProgressCB(options->progressProc, options->progressKind, options->progressData);
    SetResourceCB(texts.c_str(), options->resourceProc, options->resourceData);
    SetCancelCB(options->cancelProc, options->cancelData);
    SetFailureCB(options->failureProc, options->failureData);
    SetAnnotationCB(options->annotationProc, options->annotationData);
    return true;
  };
  // Stays false when the guard ends the body early, so success needs both: the body came to its
  // end and answered true.
  bool built = false;
  const bool finished = HostGuarded([&] { built = build(); });
  if (options != nullptr) options->success = finished && built;
}

// A run with its own host layer starts one. Otherwise the layer that is already there is just told
// its folders: the caller's resource folder, else "Resources" beside the program, else an empty
// path.
bool zqStructData::SetUpHostLayer(const zqStructLibOptions* options) {
  const char* const temporary = options != nullptr ? options->tempFolder : nullptr;
  if (HasStatus(zqStateOwnHostLayer)) {
    QuorUtils::SetTermProc(&FontedTextFinish);
    return QuorUtils::Init(temporary, kHostLayerDocuments);
  }
  std::string resources;
  const zqTmpStr<char>& folder = m_session->m_process.m_programFolder;
  if (options != nullptr && options->resourceFolder != nullptr) {
    resources = options->resourceFolder;
  } else if (folder.length() > 0) {
    resources = zqJoinPath(static_cast<const char*>(folder), "Resources");
  }
  return QuorUtils::SetTempPath(temporary) && QuorUtils::SetResourceDirectories(resources.c_str());
}

void zqStructData::SetOptions(const char* dictionaryFolder) {
  SetModificationMasks(zqModOptions);
  HostGuarded([&] {
    zqSpellInf* const speller = zqProcessSession::AcquireSpeller(dictionaryFolder);
    // Set after the call has come back, even with a null speller. If the call breaks off, the flag
    // stays false and the destructor releases none.
    m_hasSpeller = true;
    if (speller != nullptr) speller->InitDoc();
  });
  QuorUtils::ClearQuorvelError();  // a run goes without a speller
}

// Undoes the constructor and closes what is still open, with this session made current for the
// inner block. That block ends before the session is freed, so the object that switched sessions
// is gone by then.
zqStructData::~zqStructData() {
  if (m_session == nullptr) return;
  uint32_t restore = 0;
  {
    const zqCurrentSession own(m_sessionId);
    // Chooses the session to go back to. If 3 was current while 5 is destroyed, it is 3; if 5 was
    // current itself, it is the one noted when 5 was created.
    restore = own.Before() != m_sessionId ? own.Before() : m_previousSession;
    if (HasStatus(zqStateFileOpen)) CloseFile(nullptr);
    if (HasStatus(zqStateDocOpen)) FinalizeDoc(true, nullptr);
    // What a document that could not be initialised has left.
    FinalizeVylariumServer(nullptr);
    FinalizeFontedText(nullptr);
    ReleaseAllPasses();
    if (m_hasSpeller) zqProcessSession::ReleaseSpeller();
    m_session->m_process.RemoveAllParameterOverrides();
    HostGuarded([&] { m_session->m_process.m_keeper.FreeAll(zqAllTypes); });
    if (m_hasAreas) zqProcessSession::ReleaseAreas();
    if (HasStatus(zqStateOwnHostLayer)) {
      constexpr uint32_t least = 1000;
      // After an error the count is 0, otherwise the number of nodes but no less than 1000: 250
      // nodes give 1000, and 4000 give 4000.
      QuorUtils::Term(HasStatus(zqStateError) ? 0 : std::max(least, zqSession::SerialNumCount(zqSerialNode)));
      FontedTextFinish();
    }
  }
  zqSession::EndSession(0);
  // The session to go back to may have ended in the meantime; 0 then stands for none.
  if (zqSession::GetSessionIndex(restore) == 0) restore = 0;
  // m_script is destroyed after this body, when the session is already freed. Its destructor
  // therefore has to find the session by number; a kept pointer would be dead.
  zqSession::FreeSession(m_sessionId, restore);
  m_session = nullptr;
}

void zqStructData::RegisterForProcessCallBacks(const zqStructLibProcessCallbacks& callbacks) {
  // The first set is copied and kept. A later call changes nothing in it.
  if (m_callbacks == nullptr) m_callbacks = std::make_unique<zqStructLibProcessCallbacks>(callbacks);
  SetStatus(zqStateProcessCallbacks, true);
}

bool zqStructData::InitializeDoc(HostDoc document, char* error) {
  // The open document has to be closed while m_doc still names it.
  if (HasStatus(zqStateDocOpen)) FinalizeDoc(true, nullptr);
  m_doc = document;
  return InitializeDocInt(false, error);
}

bool zqStructData::InitializeDoc(char* error) { return InitializeDocInt(false, error); }

// Puts back what an earlier document left, then opens the new one step by step. The range from
// page 0 to page -1 means that no page has been worked on.
bool zqStructData::InitializeDocInt(bool asTemplate, char* error) {
  if (m_session == nullptr || m_doc == nullptr) return SetError(error, errCode("IDS_ERR_OPEN_DOC"));
  HostGuarded([&] { GenerateFileInfo(); });
  if (!ShowMessage(1, progCode("IDS_PROG_OPEN_DOC"), nullptr)) return SetError(error, zqErrUserCancel);

  return Guarded(error, errCode("IDS_ERR_OPEN_DOC"), nullptr, [&] {
    zqDocSession& session = m_session->m_doc;
    session.ClearPDEFonts();
    session.ClearFontCache(false);
    session.m_pageRect = zqRect();
    m_sheets.clear();
    InitializeColorCache();
    m_page = -1;
    m_columnPages.clear();
    m_lyingPages.clear();
    m_mirroredPages.clear();
    m_shrunkPages.clear();
    m_unreadable = {};
    m_firstPage = 0;
    m_lastPage = -1;
    m_reportSections = 0;
    m_reportFile.clear();
    SetStatus(zqStateError, false);  // of an earlier document

    m_objDoc = HostDocGetObjDoc(m_doc);
    m_scratchDoc = HasCallbacks() ? ProcessCallsGetObxDoc(m_callbacks.get()) : nullptr;
    m_catalog = HostObjDocGetRoot(m_objDoc);
    bool good = HostObjGetType(m_catalog) == kHostDict;
    if (!good) SetError(error, errCode("IDS_ERR_CATALOG"));
    // Set as soon as the catalog is good, ahead of the steps that may still fail. A document that
    // fails later counts as open, so the next InitializeDoc or the destructor closes it.
    SetStatus(zqStateDocOpen, good);

    // The chain stops at the first failure, so a later step can rely on the earlier ones.
    good = good && InitializeVylariumServer(error) && InitializeFontedText(error) && GetLanguage() &&
           CheckDocument(asTemplate, error);
    InitializePasses();
    SetStatus(zqStateScanned, CheckForScanletDoc());
    // The function itself is tested first, since a host may not offer it.
    SetStatus(zqStateToolQuery, HostDocForbidsFontEdits && HostDocForbidsFontEdits(m_doc) != 0);
    return good;
  });
}

// Decides whether the document may be worked on and sets the modification masks for the kind of
// run. Templates have to be tagged; the field and table modes skip the checks on permission and
// existing tags.
bool zqStructData::CheckDocument(bool asTemplate, char* error) {
  SetStatus(zqStateHasStructTree, CheckForStructuredPDF());
  const bool tagged = CheckForTaggedPDF(asTemplate);
  if (asTemplate) {
    if (!tagged) return SetError(error, errCode("IDS_ERR_TEMPLATE_NOT_TAGGED"));
    SetModificationMasks(zqModTemplate);
    return true;
  }
  switch (m_session->m_process.m_mode) {
    case zqModeFindFields:
    case zqModeOrderFields:
      SetModificationMasks(zqModForm);
      return true;
    case zqModeTable:
    case zqModeTableCells:
      SetModificationMasks(zqModTable);
      return true;
    default:
      break;
  }
  if (!HasCallbacks()) {
    const uint32_t options = m_session->m_process.m_options;
    zqErrCode refusal{};
    // With callbacks these refusals do not apply.
    if (!CheckForPermission(refusal)) return SetError(error, refusal);
    if (tagged && (options & zqOptionTaggedAllowed) == 0)
      return SetError(error, errCode("IDS_ERR_TAG_ALREADY"));
    // A structure tree passes with either option. A tagged document has got here just because
    // zqOptionTaggedAllowed is set, so it passes this test as well.
    if (HasStatus(zqStateHasStructTree) &&
        (options & (zqOptionStructureAllowed | zqOptionTaggedAllowed)) == 0) {
      return SetError(error, errCode("IDS_ERR_STRUCT_ALREADY"));
    }
  }
  SetModificationMasks(zqModTag);
  return true;
}

// A script line "set Ignore Document Pass = 1" makes this 0, and ConvertDoc then goes from the
// page passes straight to FinalizeConvert.
int32_t zqStructData::DocPassAdd() const {
  // With callbacks the pages' structure is the caller's; there is no tree that the pass could work on.
  return HasCallbacks() || Parameter("Ignore Document Pass") != 0 ? 0 : 1;
}

bool zqStructData::ConvertPage(int32_t page, char* error, char* warning) {
  InitializeConvert(error, warning);
  const bool good = Guarded(error, errCode("IDS_ERR_CONVERT_PAGE"), nullptr,
                            [&] { return PagePass(page, error) && FinalizeConvert(error, warning); });
  // Stands outside the guard, so the placeholders are removed both when a step answers false and
  // when the work breaks off.
  if (!good) RemovePlaceHolders();
  return good;
}

bool zqStructData::ConvertDoc(char* error, char* warning) {
  InitializeConvert(error, warning);
  const bool good = Guarded(error, errCode("IDS_ERR_CONVERT_DOC"), nullptr, [&] {
    // The document pass builds on the pages, so it runs after PagePass has succeeded, and
    // FinalizeConvert after both. PagePass gets -1 in place of a single page number.
    return PagePass(-1, error) && (DocPassAdd() == 0 || DocPass(false, error)) &&
           FinalizeConvert(error, warning);
  });
  if (!good) RemovePlaceHolders();
  return good;
}

// Writes in a fixed order and closes the document last. A step that fails returns before
// FinalizeDoc, which leaves the document open for the caller or the destructor to close.
bool zqStructData::SaveDoc(char* error) {
  return Guarded(error, errCode("IDS_ERR_SAVE_DOC"), nullptr, [&] {
    if (!ShowMessage(1, progCode("IDS_PROG_SAVE_DOC"), nullptr)) return SetError(error, zqErrUserCancel);
    constexpr const char* kTimer = "Write ToUnicode Streams (fontedText)";
    if (m_bridge != nullptr) m_bridge->StartTiming(kTimer);
    const bool readable = WriteToUnicodeStreams();
    // The timer is stopped before the result is looked at, so a failed write does not leave it
    // running.
    if (m_bridge != nullptr) m_bridge->FinishTiming(kTimer);
    if (!readable) return SetError(error, errCode("IDS_ERR_UNICODE_WRITE"));
    if (!SetLanguage()) return SetError(error, errCode("IDS_ERR_SET_LANGUAGE"));
    // This has to happen before FinalizeDoc, which empties m_linkPlaces.
    for (auto& [where, link] : m_linkPlaces) link.isRead = StandsInStructure(link.place);
    // The member is emptied before the loop starts, so a link is not removed twice if the save
    // breaks off and is tried again.
    for (const auto& [page, link] : std::exchange(m_addressLinks, {}))
      if (!StandsInStructure(link)) RemoveAddressLink(page, link);
    if (!SetDocLinks()) return SetError(error, errCode("IDS_ERR_CREATE_LINKS"));
    OrderWidgetsByTags(m_doc, false);
    return FinalizeDoc(true, error);
  });
}

bool zqStructData::FinalizeDoc(bool freeMasters, char* error) {
  if (m_session == nullptr) return SetError(error, errCode("IDS_ERR_CLOSE_DOC"));
  // A cancel is noted as the error, but the closing goes on, since what the document holds has to
  // be given back anyway.
  bool good = ShowMessage(1, progCode("IDS_PROG_CLOSE_DOC"), nullptr) || SetError(error, zqErrUserCancel);
  // Every step runs, whatever became of the others. The first failure is told.
  const auto step = [&](auto&& body) {
    bool done = false;
    const bool finished = HostGuarded([&] { done = body(); });
    // Once good is false later failures are passed over. If the second and fourth steps fail, the
    // error of the second is told; after a cancel it stays the cancel.
    if ((finished && done) || !good) return;
    // The code tells the two kinds of failure apart: a body that answered false, and one that did
    // not come to its end.
    good = SetError(error, finished ? errCode("IDS_ERR_DOC_KEEPER") : errCode("IDS_ERR_CLOSE_DOC"));
  };
  for (const auto& [where, link] : std::exchange(m_linkPlaces, {}))
    step([&kept = link] { return SettleLinkPlace(kept.place, kept.annot), true; });
  if (m_bridge != nullptr && m_session->m_process.m_mode == zqModeTag)
    step([&] { return m_bridge->JoinMarkedContent(), true; });
  step([&] { return m_session->m_process.m_keeper.FreeAll(zqAllTypes, kMasterList); });
  // Masters have a step of their own, which is left out when the caller wants to keep them.
  if (freeMasters) step([&] { return FreeAllMasters(); });
  step([&] { return ReleaseAllPasses(), true; });
  step([&] { return FinalizeFontedText(error), true; });
  step([&] { return ReleaseAllWindows(), true; });  // pages that were only looked at, or given up
  step([&] { return FinalizeVylariumServer(error), true; });
  step([&] {
    m_session->m_doc.ClearPDEFonts();
    m_session->m_doc.ClearFontCache(false);
    FinalizeColorCache();
    return true;
  });
  // A run that has failed, or did not come to its last page, leaves no report.
  if (!m_sectionsFile.empty() || (!m_reportFile.empty() && (IsCanceled() || HasStatus(zqStateError))))
    DropLog();
  m_session->m_doc.SetFileInfo("", "");
  // Cleared even when steps have failed, so the destructor does not close the document a second
  // time.
  SetStatus(zqStateDocOpen, false);
  return good;
}

// --- What the other files ask often

bool zqStructData::HasStatus(uint32_t bits) const {
  // True when at least one of the bits is set, not when all are. Without a session the answer is
  // false, so this can be asked after a failed setup.
  return m_session != nullptr && (m_session->m_process.m_status & bits) != 0;
}

void zqStructData::SetStatus(uint32_t bits, bool on) {
  if (m_session != nullptr) m_session->m_process.SetProcessStatus(bits, on);
}

// Null without a session or a window, so callers have to test the answer.
const char* zqStructData::PageLabel() const {
  const zqPageWindow* const window = m_session != nullptr ? m_session->m_page.GetPageWindow(-1) : nullptr;
  return window != nullptr ? static_cast<const char*>(window->m_name) : nullptr;
}

int32_t zqStructData::Parameter(const char* name) const {
  // The 0 set here is the answer without a session, so a caller cannot tell it from a parameter
  // that is 0.
  int32_t value = 0;
  if (m_session != nullptr) m_session->m_process.GetParameter(name, value);
  return value;
}

bool zqStructData::IsFormFamily() const {
  // Rests on the order of the mode constants: zqModeForm and the modes above it count as forms, so
  // a new mode has to be placed with that in mind.
  return m_session != nullptr && m_session->m_process.m_mode >= zqModeForm;
}
