// Pages through their passes. Besides the current page the next ones are in memory, each in its window, so
// that knowledge sources can look ahead.

#include <algorithm>

#include "bridge/kvl_server.h"
#include "engine/ks.h"
#include "engine/nested_layers.h"
#include "engine/struct_data.h"
#include "model/page.h"
#include "run/keeper_names.h"
#include "run/session.h"

namespace {

// The current page is counted too: with 5, page 10 is in memory together with 11 to 14.
constexpr int32_t kLookAhead = 5;

// Offsets that RunStep adds to the first pass of a family, so they must follow the order of
// zqKSPassType for standard and form passes alike. A page gets just one of these three.
enum FirstPass : int32_t { kInitial = 0, kReload = 1, kMirror = 2 };
constexpr int32_t kInteractive = 3, kFinal = 4;

// The pages in memory are siblings, without a parent.
void Chain(zqDblListNode* page, zqDblListNode* next) {
  if (page != nullptr) page->SetNext(next);
  if (next != nullptr) next->SetPrev(page);
}

// The neighbours are not joined to each other: the chain is cut in two here. Unchaining a page
// that already stands alone changes nothing.
void Unchain(zqDblListNode* page) {
  if (page->Prev() != nullptr) page->Prev()->SetNext(nullptr);
  if (page->Next() != nullptr) page->Next()->SetPrev(nullptr);
  page->SetPrev(nullptr)->SetNext(nullptr);
}

}  // namespace

// --- The run of a pass

bool zqStructData::PerformPass(char* error, zqCSO* root, zqKSPassType pass) {
  zqScriptFGD_tag* const group = AcquirePass(pass, error);
  // Starting, Failed and BadScript have no error argument of their own and write through this
  // pointer. It is cleared after the run, as the buffer belongs to the caller.
  m_passError = error;
  const bool good = group != nullptr && root != nullptr && RunPass(*group, pass, *root);
  m_passError = nullptr;
  // A page whose passes were cut short is not to be saved.
  if (!good) SetStatus(zqStatePageOpen, false);
  // With the page no longer marked open, FinalizePagePass declines to save it but still cleans up.
  return good;
}

bool zqStructData::Starting(zqKS& source) {
  constexpr uint32_t level = 3;
  if (!ShowKSMessage(level, source.Name())) return SetError(m_passError, zqErrUserCancel);
  // Ended must build the same name, suffix included, for the timing to be closed.
  if (m_bridge != nullptr) m_bridge->StartTiming((std::string(source.Name()) + " (ks)").c_str());
  return true;
}

void zqStructData::Ended(zqKS& source) {
  if (m_bridge != nullptr) m_bridge->FinishTiming((std::string(source.Name()) + " (ks)").c_str());
}

void zqStructData::Failed(zqKS& source) {
  const char* text = nullptr;
  source.GetError(&text);
  SetKSError(m_passError, source.Name(), text, PageLabel());
}

void zqStructData::BadScript() { SetError(m_passError, errCode("IDS_ERR_PAGE_SCRIPT")); }

// --- All pages

bool zqStructData::PagePass(int32_t page, char* error) {
  if (m_session == nullptr || m_bridge == nullptr) return SetError(error, errCode("IDS_ERR_CONVERT_PAGE"));
  const int32_t count = HostDocGetPageCount(m_doc);
  // A page number from 0 up runs that page alone; a negative one runs the whole document. With -1
  // tagged pages are processed again, with -2 they are passed over and only lose their artifact
  // IDs.
  const int32_t first = std::max(page, 0), last = page >= 0 ? page : count - 1;
  SetStatus(zqStateWholeDoc, page == -1);
  if (!LoadScript(error)) return false;
  int32_t size = Parameter("Page Window Size");
  // Without a positive parameter, a caller with callbacks gets the current page alone, others the
  // usual look-ahead.
  if (size <= 0) size = HasCallbacks() ? 1 : kLookAhead;
  if (!m_session->m_page.SetPageWindowSize(static_cast<uint32_t>(size)))
    return SetError(error, errCode("IDS_ERR_CONVERT_PAGE"));
  m_firstPage = first;
  m_lastPage = last;

  char message[kMessageSize] = "";  // of a page that could not be read
  bool any = false;
  for (int32_t index = first; index <= last; ++index) {
    if (page == -2 && GetTaggedPage(index)) {
      if (!ShowMessage(1, progCode("IDS_PROG_PAGE_PASS"), index + 1, count))
        return SetError(error, zqErrUserCancel);
      m_bridge->RemoveArtifactIDs(index);
      continue;
    }
    zqPage* tree = nullptr;
    // A page that cannot be read is noted and the run goes on with the next. A failed pass or save
    // further down ends the run.
    if (!InitializePagePass(tree, index, message)) {
      if (IsCanceled()) return SetError(error, zqErrUserCancel);
      // If this were left set, FinalizePagePass would refuse to save the pages that follow.
      SetStatus(zqStateError, false);
      NoteFailedPage(index);
      if (!OutputLogErr(index, message)) DropLog();
      continue;
    }
    any = true;
    const bool passed = RunPagePasses(tree, index, error);
    // Called even after a failed pass, because it also frees the page's keepers and its window.
    // Its message goes to a separate buffer, so that the error of the pass is not overwritten.
    const bool saved = FinalizePagePass(tree, index, false, page == -2, message);
    if (passed && !saved && error != nullptr) SL_SafeStrCpy(error, message);
    if (!passed || !saved) return false;
  }
  if (!any && error != nullptr) SL_SafeStrCpy(error, message);
  return any;
}

bool zqStructData::RunPagePasses(zqPage* page, int32_t index, char* error) {
  // A caller who has the pages' structure has that of a tagged page already.
  if (HasCallbacks() && HasStatus(zqStateTagged)) return true;
  // Has to be settled before the master is freed, since the choice depends on whether there is
  // one. A new page runs steps 0, 3 and 4, a reloaded one 1 and 4, a mirrored one 2 and 4.
  const int32_t first = FirstPass(page, index);
  return RunStep(page, first, error) && (!ExistMaster(index) || FreeMaster(index)) &&
         (first != kInitial || RunStep(page, kInteractive, error)) && RunStep(page, kFinal, error);
}

// Being tagged outweighs having a master: such a page is reloaded, not mirrored.
int32_t zqStructData::FirstPass(const zqPage* page, int32_t index) {
  if (page->m_tagged || HasStatus(zqStateTagged)) return kReload;
  return ExistMaster(index) ? kMirror : kInitial;
}

bool zqStructData::RunStep(zqPage* page, int32_t step, char* error) {
  const int32_t base = IsFormFamily() ? zqPassFormInitial : zqPassStandardInitial;
  return PerformPass(error, page, static_cast<zqKSPassType>(base + step));
}

void zqStructData::NoteFailedPage(int32_t index) {
  zqKeeper& keeper = m_session->m_process.m_keeper;
  const uint32_t document = zqProcessSession::GlobalKeeperIndex(zqKeeperDoc);
  auto* list = static_cast<zqList*>(keeper.Get(document, kFailedToLoadPagesKeeper));
  if (list == nullptr && !keeper.NewList(document, kFailedToLoadPagesKeeper, list)) return;
  const auto key = static_cast<uint32_t>(index);
  // Only the last entry is compared, which is enough to keep a page that fails twice in a row from
  // being listed twice.
  if (list->Tail() == nullptr || list->Tail()->Numeric() != key)
    list->Append(key, LabelOf(index).c_str(), nullptr, zqNotOwned);
}

std::string zqStructData::LabelOf(int32_t index) const {
  char label[kMessageSize];
  const int32_t length = HostDocGetPageLabelText(m_doc, index, label, sizeof label);
  // A negative length gives an empty label, and one beyond the buffer is cut to what the buffer
  // can hold.
  return {label, static_cast<size_t>(std::clamp<int32_t>(length, 0, sizeof label - 1))};
}

// --- Into memory, and out of it

bool zqStructData::InitializePagePass(zqPage*& page, int32_t index, char* error) {
  page = nullptr;
  if (error != nullptr) *error = 0;
  const zqErrCode failure = errCode("IDS_ERR_IMPORT_PAGE_GENERAL");
  if (m_session == nullptr || m_bridge == nullptr) return SetError(error, failure);
  SetStatus(zqStatePageOpen, false);
  const bool good = Guarded(error, failure, nullptr, [&] {
    if (!ShowMessage(1, progCode("IDS_PROG_PAGE_PASS"), index + 1, HostDocGetPageCount(m_doc)))
      return SetError(error, zqErrUserCancel);
    SetOutlineInaccuracy();
    if (TimingInfoEnabled() != 0) m_bridge->InitializeTiming();
    // Loads the page itself, unless it is in memory from an earlier look-ahead, and then those
    // that follow.
    if (!FillWindow(index, error)) return false;

    SetPageAspects(index, true);
    // Loading makes each new page the current one, so after a look-ahead the last page loaded is
    // current. This and the line before go back to the page whose turn it is.
    m_window = m_session->m_page.SetCurrentWindow(index);
    if (m_window == nullptr || m_window->m_root == nullptr)
      return SetError(error, errCode("IDS_ERR_PAGE_LOAD"));
    page = static_cast<zqPage*>(m_window->m_root);
    return ShowMessage(2, progCode("IDS_PROG_KS_EVALUATE"), nullptr) || SetError(error, zqErrUserCancel);
  });
  // A cancel at the last message comes after page has been set, so it is taken back here.
  if (!good) page = nullptr;
  SetStatus(zqStatePageOpen, good);
  return good;
}

void zqStructData::SetOutlineInaccuracy() {
  // Only the low 16 bits count, and their sign is kept: 65535 becomes -1 and is stored as
  // 4294967295.
  const auto shift = static_cast<int16_t>(Parameter("Outline Inaccuracy"));
  m_session->m_process.m_outlineInaccuracy = static_cast<uint32_t>(int32_t{shift});
}

bool zqStructData::FillWindow(int32_t index, char* error) {
  zqPageSession& pages = m_session->m_page;
  // What is left of other pages, when the caller jumps.
  if (pages.GetCount() > 0 && pages.GetFirstPage() != index) ReleaseAllWindows();
  const int32_t count = HostDocGetPageCount(m_doc);
  for (;;) {
    const int32_t next = index + static_cast<int32_t>(pages.GetCount());
    if (next >= count || pages.GetCount() >= pages.GetPageWindowSize()) return true;
    // A following page already known to be unreadable is not tried again before its turn. The
    // window stays short until then, since no page may be skipped.
    if (m_unreadable.page == next && next != index) return true;
    const uint32_t status = m_session->m_process.m_status;
    char message[kMessageSize] = "";
    // The turn of a page that failed during look-ahead has come: the kept message is reported
    // without a second attempt.
    if (m_unreadable.page == next) {
      SL_SafeStrCpy(message, m_unreadable.message.c_str());
      SetStatus(zqStateError, true);
    } else if (LoadWindow(next, message)) {
      continue;
    } else {
      // The half-filled window must go, or it would count as a loaded page and shift the next
      // number.
      ReleaseWindow(next);
    }
    m_unreadable = {};
    if (next == index || IsCanceled()) {
      if (error != nullptr) SL_SafeStrCpy(error, message);
      return false;
    }
    // A page that only follows is judged when its turn comes.
    m_unreadable = {next, message};
    // Undoes what the failed look-ahead did to the status, so that the current page, which is
    // sound, can still be processed and saved.
    m_session->m_process.m_status = status;
    return true;
  }
}

bool zqStructData::LoadWindow(int32_t index, char* error) {
  zqPageSession& pages = m_session->m_page;
  const std::string label = LabelOf(index);
  const zqErrCode failure = errCode("IDS_ERR_IMPORT_PAGE_GENERAL");
  return Guarded(error, failure, label.c_str(), [&] {
    m_window = pages.AcquireWindow(index, label.c_str());
    if (m_window == nullptr) return SetError(error, failure);
    m_window->m_pageCount = HostDocGetPageCount(m_doc);
    // The page is made current before it is read, and NewPage later works on m_window, not on the
    // local pointer.
    pages.SetCurrentWindow(index);
    SetPageAspects(index, false);
    if (!ShowMessage(2, progCode("IDS_PROG_PAGE_IMPORT"), label.c_str()))
      return SetError(error, zqErrUserCancel);
    zqPage* page = nullptr;
    bool difficult = false;
    if (!LoadPage(page, index, difficult, error, label.c_str())) return false;
    if (!page->IsValid(zqCheckLoaded)) return SetError(error, errCode("IDS_ERR_PAGE_LOAD"), label.c_str());
    // Set before any pass runs, because FirstPass chooses by it.
    page->m_tagged = GetTaggedPage(index);
    if (!NewPage(HasStatus(zqStateUserProperties), difficult))
      return SetError(error, errCode("IDS_ERR_INIT_PAGE_CONT"), label.c_str());
    if (m_window->m_root == nullptr) return SetError(error, errCode("IDS_ERR_PAGE_LOAD"), label.c_str());
    // Comes last, so that a page which failed to load is never linked to the one before it.
    if (pages.GetCount() > 1) Chain(pages.GetPageWindow(index - 1)->m_root, m_window->m_root);
    return true;
  });
}

bool zqStructData::ReleaseWindow(int32_t index) {
  if (m_session == nullptr) return false;
  zqPageWindow* const window = m_session->m_page.GetPageWindow(index);
  if (window == nullptr) return false;
  // Done while the window still exists: the neighbours must not keep a pointer to a root that is
  // about to go. If the host breaks off here, the window is released all the same.
  HostGuarded([&] {
    if (window->m_root != nullptr) Unchain(window->m_root);
    if (m_bridge != nullptr && (window->m_root != nullptr || window->m_content != nullptr))
      m_bridge->FlushPage(index, true);
  });
  // The window is about to be released, so neither this pointer nor the stepped page below may go
  // on referring to it.
  if (m_window == window) m_window = nullptr;
  if (m_stepPage != nullptr && m_stepIndex == index) {
    m_stepPage = nullptr;
    SetStatus(zqStatePageOpen, false);
  }
  return m_session->m_page.ReleaseWindow(index);
}

void zqStructData::ReleaseAllWindows() {
  zqPageSession& pages = m_session->m_page;
  // Stops at the first window that cannot be released, which would otherwise keep the loop running
  // for ever.
  while (pages.GetCount() > 0 && ReleaseWindow(pages.GetFirstPage())) {
  }
  // NewPage takes one layer list for each page it sets up. Those that DonePage has not given back
  // are released here, by count.
  for (; m_layerLists > 0; --m_layerLists) zqProcessSession::ReleaseOCList();
}

bool zqStructData::NewPage(bool userProperties, bool difficult) {
  auto* const root = static_cast<zqCSO*>(m_window->m_root);
  const bool isPage = root != nullptr && root->IsOfType(zqTypePage);
  if (isPage && m_window->OptionalContentCount() > 0) SpreadLayers(*root);  // may add layers
  if (!zqProcessSession::AcquireOCList(m_window->OptionalContentCount())) return false;
  // Counted only once the list has been acquired, so that a failure above leaves nothing to give
  // back.
  ++m_layerLists;
  m_window->SetPageProperty(zqPageUserProperties, userProperties);
  m_window->SetPageProperty(zqPageDifficult, difficult);
  // Spaces are measured before the containers are set up. A root that is not a page needs neither
  // and counts as good.
  return !isPage || (MeasureSpaces(root) && InitializeContainers(root, true));
}

void zqStructData::DonePage() {
  if (m_window != nullptr) m_window->ResetOptionalContentIDs();
  if (m_layerLists == 0) return;
  --m_layerLists;
  zqProcessSession::ReleaseOCList();
}

bool zqStructData::FinalizePagePass(zqPage* page, int32_t index, bool asMaster, bool taggedRun, char* error) {
  if (error != nullptr) *error = 0;
  if (m_session == nullptr) return SetError(error, errCode("IDS_ERR_EXPORT_PAGE"));
  const zqRecognitionMode mode = m_session->m_process.m_mode;
  const std::string label = PageLabelText();

  bool good = Guarded(error, errCode("IDS_ERR_EXPORT_PAGE_EXC"), label.c_str(), [&] {
    const int32_t count = HostDocGetPageCount(m_doc);
    switch (mode) {
      case zqModeTable:
        ShowProgress(0, DocPassAdd() + 1, 1, 1, 0, 1);
        break;
      case zqModeTableCells:
        ShowProgress(0, 1, 1, 1, 0, 1);
        break;
      case zqModeFindFields:
      case zqModeOrderFields:
        ShowProgress(index, count, 1, 1, 0, 1);
        break;
      default:
        ShowProgress(index, count + DocPassAdd(), 1, 1, 0, 1);
    }
    // Fails without a text of its own, so that the error of the pass or load that led here can
    // stand.
    if (page == nullptr || !HasStatus(zqStatePageOpen) || HasStatus(zqStateError)) return false;
    if (!CheckPageValidity(page, error)) return false;
    // Cuts the page off from those loaded ahead, so that it is saved as a page by itself.
    Unchain(page);
    if (mode == zqModeFindFields) return SaveFields(page, index, error);
    if (mode == zqModeOrderFields) return SaveOrder(page, index, error);
    if (mode == zqModeTable && HasCallbacks()) return SaveTable(page, index, error);
    return asMaster ? SaveMaster(page, index, error) : SavePage(page, index, taggedRun, error);
  });

  // What follows happens in any case.
  if (!m_session->m_process.m_keeper.FreeAll(zqKeeperPage) && good)
    good = SetError(error, errCode("IDS_ERR_PAGE_KEEPER"), label.c_str());
  m_session->m_doc.ClearFontCache(true);
  if (const zqPageWindow* window = m_session->m_page.GetPageWindow(index)) {
    // Only the lowest bit that is set is reported: with bits 2 and 3 set, which is 12, the page is
    // noted once, as type 2.
    for (int32_t type = 1; type <= 3; ++type) {
      if ((window->m_properties & (1u << type)) == 0) continue;
      NoteDifficultPage(zqFailureType(type));
      break;
    }
  }
  // Has to precede the release of the window, which clears m_window and with it the way to the
  // page's layer IDs.
  DonePage();
  WriteTiming(index);
  const bool mark = !HasCallbacks() && !asMaster && mode != zqModeTable && mode != zqModeFindFields &&
                    mode != zqModeOrderFields;
  // The mark is set only after the page has been saved, and not for masters, tables, form fields
  // or callers with callbacks.
  if (good && mark) {
    good = Guarded(error, errCode("IDS_ERR_EXPORT_PAGE_EXC"), label.c_str(), [&] {
      return SetTaggedPage(index, true) || SetError(error, errCode("IDS_ERR_EXPORT_PAGE"), label.c_str());
    });
  }
  if (good && !asMaster && !OutputLogFinal(index)) DropLog();
  // The message is shown in any case, but a cancel at this point counts only if the page has
  // already failed; a saved page stays good.
  if (!ShowMessage(2, "") && !good) SetError(error, zqErrUserCancel);
  // The window is released even after a failure. A release that fails adds its error only where
  // none has been written yet.
  if (!ReleaseWindow(index) && !good && (error == nullptr || *error == 0))
    SetError(error, errCode("IDS_ERR_EXPORT_PAGE"));
  SetStatus(zqStatePageOpen, false);
  return good;
}

void zqStructData::WriteTiming(int32_t index) {
  const int32_t timing = TimingInfoEnabled();
  // With -1 each page is written, otherwise only the page with that number, counted from 1: a
  // value of 5 picks index 4, and 0 picks none.
  if (m_bridge == nullptr || (timing != -1 && timing != index + 1)) return;
  HostGuarded([&] {
    zqTmpStr<char> file;
    const int32_t mode = Parameter("Timing Statistics Mode");
    // The mode carries two switches: 1 sets only the last argument, 2 only the one before it, 3
    // both.
    if (GetTimingFileName(file)) m_bridge->FinalizeTiming(file, index + 1, mode / 2 != 0, (mode & 1) != 0);
  });
}

// --- One step at a time

bool zqStructData::OpenPage(zqPage* page, int32_t index, char* error) {
  if (m_session == nullptr) return SetError(error, errCode("IDS_ERR_CONVERT_PAGE"));
  // A page that is not open leaves nothing to do, which counts as success.
  if (!HasStatus(zqStatePageOpen) || page == nullptr) return true;
  const int32_t first = FirstPass(page, index);
  if (!RunStep(page, first, error)) return false;
  if (first == kMirror) {
    // After a mirror pass the page stays open only if its master could be freed, and the
    // interactive pass is left out. The final pass is left to ClosePage.
    SetStatus(zqStatePageOpen, FreeMaster(index));
    return HasStatus(zqStatePageOpen);
  }
  return first != kInitial || UpdatePage(page, index, error);
}

bool zqStructData::UpdatePage(zqPage* page, int32_t, char* error) {
  return StepPass(page, zqPassStandardInteractive, zqPassFormInteractive, error);
}

bool zqStructData::ClosePage(zqPage* page, int32_t, char* error) {
  return StepPass(page, zqPassStandardFinal, zqPassFormFinal, error);
}

bool zqStructData::StepPass(zqPage* page, zqKSPassType standard, zqKSPassType form, char* error) {
  if (m_session == nullptr) return SetError(error, errCode("IDS_ERR_CONVERT_PAGE"));
  // Does nothing and succeeds if the page is not open, for instance after a failed pass, which has
  // closed it.
  return !HasStatus(zqStatePageOpen) ||
         PerformPass(error, page, m_session->m_process.m_mode == zqModeForm ? form : standard);
}
