// The engine's side of loading and saving. The bridge makes the trees, through the node factory, and writes
// them.

#include <algorithm>

#include "bridge/kvl_server.h"
#include "engine/column_text.h"
#include "engine/heaped_page.h"
#include "engine/large_sheet.h"
#include "engine/lying_text.h"
#include "engine/mirrored_text.h"
#include "engine/struct_data.h"
#include "host/atoms.h"
#include "model/page.h"
#include "run/session.h"

// Reads the page once as it is and, in tag mode without callbacks, lets that tree decide whether
// to read it again as columns, turned, mirrored or shrunk. What is found stays in the four
// containers after the call, and PrepareSave looks there for columns and mirrored pages. The label
// must not be null, as failure texts are built from it.
bool zqStructData::LoadPage(zqPage*& page, int32_t index, bool& difficult, char* error, const char* label) {
  page = nullptr;
  if (m_session == nullptr || m_bridge == nullptr)
    return SetError(error, errCode("IDS_ERR_IMPORT_PAGE_GENERAL"), label);
  SetStatus(zqStateLoadFailed | zqStateLoadCancelled, false);
  const zqRecognitionMode mode = m_session->m_process.m_mode;
  // Both readings go through here, so that the refusal and handles of the first do not remain for
  // the second.
  const auto load = [&] {
    m_refusal.clear();
    ForgetHandles();
    SetAnnotationHierarchy(false);
    HostGuarded([&] {
      page =
          static_cast<zqPage*>(m_bridge->LoadPage(index, &MakeCSONode, this, difficult, mode == zqModeTable));
    });
  };
  // It may have been loaded before.
  if (m_columnPages.erase(index) + m_lyingPages.erase(index) + m_mirroredPages.erase(index) +
          m_shrunkPages.erase(index) >
      0)
    SetPageAspects(index, false);
  // The sum of the four erase calls, unlike a chain of ||, takes the index out of every container,
  // so findings of an earlier load do not shape this first reading.
  load();
  if (page != nullptr && mode == zqModeTag && !HasCallbacks()) {
    const zqColumnText columns(*page);
    // Columns exclude both a turn and the mirror, while shrinkage is found independently of them.
    const int16_t turn = columns.Prevails() ? int16_t{0} : zqTurnToRead(*page);
    if (turn != 0) m_lyingPages.emplace(index, turn);
    const bool mirrored = !columns.Prevails() && zqMirrored::Prevails(*page);
    const int32_t shrinkage = zqShrinkageOf(*page, std::max(m_pageWidth, m_pageHeight));
    if (shrinkage > 1) m_shrunkPages.emplace(index, shrinkage * (m_factor / kHostFixedOne));
    if (columns.Prevails()) m_columnPages.insert(index);
    if (mirrored) m_mirroredPages.insert(index);
    if (columns.Prevails() || turn != 0 || mirrored || shrinkage > 1) {
      // The order matters: the containers are filled, then the aspects set from them, and then the
      // page is loaded again.
      SetPageAspects(index, false);
      m_window->ClearClipCache();
      load();
      // The mirror also reverses words and numbers that run from the left, so each such piece is
      // turned back within its own extent: in a piece from 100 to 200, a run from 110 to 130 moves
      // to 170 to 190.
      if (page != nullptr && mirrored) zqMirrored::TurnWordsRound(*page);
      if (page != nullptr && columns.Prevails()) columns.StandUp(*page);
    }
    if (page != nullptr) zqMirrored::FindLettersInOrder(*page);
  }
  // A missing tree is reported like other failures, but a cancelled load is tested first and so
  // counts as the user's choice.
  if (page == nullptr) SetStatus(zqStateLoadFailed, true);
  if (HasStatus(zqStateLoadCancelled)) return SetError(error, zqErrUserCancel, label);
  if (HasStatus(zqStateLoadFailed)) {
    const std::string detail = m_refusal.empty() ? label : std::string(label) + ", " + m_refusal;
    switch (m_bridge->Status()) {
      case VylBadContents:
        return SetError(error, errCode("IDS_ERR_IMPORT_PAGE_CONTENTS"), detail.c_str());
      case VylBadStructure:
        return SetError(error, errCode("IDS_ERR_IMPORT_PAGE_STRUCTURE"), detail.c_str());
      default:
        return SetError(error, errCode("IDS_ERR_IMPORT_PAGE_GENERAL"), detail.c_str());
    }
  }
  // A tree that was loaded may still be refused below, and page then keeps pointing to it, so a
  // page that is not null is no sign of success.
  if (IsMostlyUnread(*page)) {
    SetStatus(zqStateLoadFailed, true);
    return SetError(error, errCode("IDS_ERR_IMPORT_PAGE_STRUCTURE"), label);
  }
  if (zqHasHeapedText(*page)) {
    SetStatus(zqStateLoadFailed, true);
    const std::string detail = std::string(label) + ": far more in one place than pages that people read";
    return SetError(error, errCode("IDS_ERR_IMPORT_PAGE_CONTENTS"), detail.c_str());
  }
  // Its drawings become one, and the text is read.
  difficult |= zqHasHeapedDrawings(*page);
  SetAnnotationHierarchy(true);

  if ((m_window->m_properties & zqPagePartlyLoaded) != 0) NoteFailedPage(index);
  m_bridge->StartTiming("Space Width Initialization (structLib)");
  const bool measured = InitializeFontSpaceWidths();
  m_bridge->FinishTiming("Space Width Initialization (structLib)");
  if (!measured) return SetError(error, errCode("IDS_ERR_INIT_FONT_WID"));

  const CSmartPDPage hostPage(HostDocAcquirePage(m_doc, index));
  HostRect box{};
  HostPageGetMediaBox(hostPage.page, &box);
  const zqRect rect = PDFtoCSC(box);
  page->SetRect(rect, zqPathBoth);
  page->SetOutline(rect, zqPathBoth);
  // The document's rectangle grows to take in this sheet, while m_sheets replaces what it held for
  // the index.
  m_session->m_doc.m_pageRect.Enclose(rect);
  m_sheets[index] = rect;
  return true;
}

// Links and writing modes go into the tree before the inheritance is built, and Synchronize
// follows once these are in place. Stopping at the last message still keeps SavePage from writing
// the page.
bool zqStructData::PrepareSave(zqPage* page, int32_t index, char* error) {
  const std::string label = PageLabelText();
  if (!ShowMessage(2, progCode("IDS_PROG_PAGE_SYNC"), label.c_str()))
    return SetError(error, zqErrUserCancel, label.c_str());
  if (!SetPageLinks(index)) return SetError(error, errCode("IDS_ERR_CREATE_LINKS"), label.c_str());
  const bool columns = m_columnPages.contains(index);
  // On a page of columns, each text from ReadTurned is marked. On a mirrored page, only those with
  // more letters from the right than from the left are: 30 against 10 is marked, 10 against 10 is
  // not.
  if ((columns || m_mirroredPages.contains(index)) && !HostGuarded([&] {
        for (zqCSO* text : zqColumnText::ReadTurned(*page)) {
          if (columns || zqMirrored::IsReadFromRight(*text))
            SetWrtModeAttr(*text, SL_Atoms::Layout_K, SL_Atoms::WritingMode_K,
                           columns ? zqWriteTbRl : zqWriteRlTb);
        }
      })) {
    return SetError(error, errCode("IDS_ERR_SYNC_OBJECT"), label.c_str());
  }
  m_bridge->StartTiming("Build Inheritance (structLib)");
  BuildInheritance(page);
  m_bridge->FinishTiming("Build Inheritance (structLib)");
  DrawContainerBoxes(page, index);
  // Without a place for the report the run goes on, and has none.
  if (!OutputLogStd(index, page)) DropLog();
  if (!Synchronize(page, error, label.c_str())) return false;
  return ShowMessage(2, progCode("IDS_PROG_PAGE_EXPORT"), label.c_str()) ||
         SetError(error, zqErrUserCancel, label.c_str());
}

bool zqStructData::SavePage(zqPage* page, int32_t index, bool taggedRun, char* error) {
  if (!PrepareSave(page, index, error)) return false;
  const std::string label = PageLabelText();
  // PrepareSave stays outside this guard, as it sets its own errors.
  return Guarded(error, errCode("IDS_ERR_EXPORT_PAGE_EXC"), label.c_str(), [&] {
    const bool written =
        HasCallbacks() ? m_bridge->UpdatePageInMem(index) : m_bridge->UpdatePage(index, taggedRun ? 2 : 0);
    return written || SetError(error, errCode("IDS_ERR_EXPORT_PAGE"), label.c_str());
  });
}

// A null tree fails even if no status says so. The annotation hierarchy is off while the tree is
// made, and comes back on only after a good load, before the containers are set up.
bool zqStructData::LoadDocument(zqDoc*& document, char* error) {
  document = nullptr;
  const zqErrCode failure = errCode("IDS_ERR_IMPORT_DOC_GENERAL");
  if (m_session == nullptr || m_bridge == nullptr) return SetError(error, failure);
  SetStatus(zqStateLoadFailed | zqStateLoadCancelled, false);
  SetAnnotationHierarchy(false);
  HostGuarded([&] { document = static_cast<zqDoc*>(m_bridge->LoadDocument(&MakeCSONode, this)); });
  if (HasStatus(zqStateLoadCancelled)) return SetError(error, zqErrUserCancel);
  if (document == nullptr || HasStatus(zqStateLoadFailed)) return SetError(error, failure);
  SetAnnotationHierarchy(true);
  return InitializeContainers(document, false) || SetError(error, errCode("IDS_ERR_INIT_DOC_CONT"));
}

// The user can stop at each of three messages, all of them before UpdateDocument, though the tree
// may already be changed by then.
bool zqStructData::SaveDocument(zqDoc* document, char* error) {
  const auto show = [&](zqProgCode code) {
    return ShowMessage(2, code, nullptr) || SetError(error, zqErrUserCancel);
  };
  return Guarded(error, errCode("IDS_ERR_EXPORT_DOC_EXC"), nullptr, [&] {
    if (!show(progCode("IDS_PROG_LARGE_ARRAY"))) return false;
    m_bridge->StartTiming("Break Arrays (structLib)");
    // Who searches or orders fields leaves the tables as they are.
    const bool tagging = m_session->m_process.m_mode == zqModeTag;
    // True means success. In tag mode the heads are named first, and if that fails the arrays are
    // not broken.
    const bool broken = (!tagging || NameTableHeads(document)) && BreakArrays(document);
    m_bridge->FinishTiming("Break Arrays (structLib)");
    if (!broken) return SetError(error, errCode("IDS_ERR_BREAK_ARRAYS"));
    m_bridge->StartTiming("Build Inheritance (structLib)");
    BuildInheritance(document);
    m_bridge->FinishTiming("Build Inheritance (structLib)");
    if (!show(progCode("IDS_PROG_DOC_SYNC")) || !Synchronize(document, error, nullptr)) return false;
    if (!MergeArtifacts(document)) return SetError(error, errCode("IDS_ERR_MERGE_ART"));
    if (!show(progCode("IDS_PROG_DOC_EXPORT"))) return false;
    const int32_t mode = m_session->m_process.m_mode;
    return m_bridge->UpdateDocument(mode != 1 && mode != 2) || SetError(error, errCode("IDS_ERR_EXPORT_DOC"));
  });
}
