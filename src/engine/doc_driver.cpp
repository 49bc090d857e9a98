// The document pass: the last of a run, over a tree that holds the document's structure without the pages'
// content.

#include "bridge/kvl_server.h"
#include "engine/struct_data.h"
#include "model/page.h"
#include "run/session.h"

// Runs the pass in three stages: InitializeDocPass loads the tree, PerformPass works on it, and
// FinalizeDocPass saves it and gives back the window.
bool zqStructData::DocPass(bool tagPagesFirst, char* error) {
  if (m_session == nullptr) return SetError(error, errCode("IDS_ERR_IMPORT_DOC_GENERAL"));
  return Guarded(error, errCode("IDS_ERR_CONVERT_DOC"), nullptr, [&] {
    // With tagPagesFirst the pages are tagged before the document unless CheckForTaggedPDF already
    // accepts it. If PagePass fails, the document pass is not begun.
    if (tagPagesFirst && !CheckForTaggedPDF(true) && !PagePass(-2, error)) return false;
    const zqKSPassType pass =
        m_session->m_process.m_mode == zqModeForm ? zqPassFormDocument : zqPassStandardDocument;
    zqDoc* document = nullptr;
    // Finalizing runs even after a failed stage, because the page and its window must still be
    // given back. It then gets a null document, so nothing is saved.
    const bool passed = InitializeDocPass(document, error) && PerformPass(error, document, pass);
    // A failed pass keeps its message.
    return FinalizeDocPass(passed ? document : nullptr, error) && passed;
  });
}

bool zqStructData::InitializeDocPass(zqDoc*& document, char* error) {
  document = nullptr;
  if (error != nullptr) *error = 0;
  const zqErrCode failure = errCode("IDS_ERR_IMPORT_DOC_GENERAL");
  if (m_session == nullptr || m_bridge == nullptr) return SetError(error, failure);
  return Guarded(error, failure, nullptr, [&] {
    ReleaseAllWindows();  // of pages that were only looked at
    // The page count serves as an index one past the last page: ten pages have 0 to 9, and this
    // window gets 10.
    const int32_t index = HostDocGetPageCount(m_doc);
    char name[kMessageSize];
    m_window = m_session->m_page.AcquireWindow(index, GetResourceStr(progCode("IDS_PROG_DOC_NAME"), name));
    if (m_window == nullptr) return SetError(error, failure);
    SetOutlineInaccuracy();
    if (!ShowMessage(1, progCode("IDS_PROG_DOC_PASS"), nullptr)) return SetError(error, zqErrUserCancel);
    if (TimingInfoEnabled() != 0) m_bridge->InitializeTiming();
    if (!ShowMessage(2, progCode("IDS_PROG_DOC_IMPORT"), nullptr)) return SetError(error, zqErrUserCancel);
    if (!LoadDocument(document, error)) return false;
    document->SetRect(UsualSheet(), zqPathBoth);
    if (!NewPage(HasStatus(zqStateUserProperties), false)) return SetError(error, failure);
    return ShowMessage(2, progCode("IDS_PROG_KS_EVALUATE"), nullptr) || SetError(error, zqErrUserCancel);
  });
}

/// Around all sheets, but for the few that lie otherwise: one wide table makes no slides of a report.
zqRect zqStructData::UsualSheet() const {
  constexpr size_t kFew = 4;  // less than one in so many
  // Lying pages count as exceptions up to exactly half of the sheets: of ten, five are still
  // turned back, but six are all taken as they were read.
  const bool mostLie = 2 * m_lyingPages.size() > m_sheets.size();
  zqRect upright, wide;
  size_t wideOnes = 0;
  for (const auto& [page, read] : m_sheets) {
    const bool turnBack = !mostLie && m_lyingPages.contains(page);
    const zqRect sheet = turnBack ? zqRect(read.left, read.right, read.top, read.bottom) : read;
    const bool isWide = sheet.Width() > sheet.Height();
    (isWide ? wide : upright).Enclose(sheet);
    wideOnes += isWide;
  }
  // Of 20 sheets, 4 wide ones are few (16 < 20) and are left out. With 5, both kinds are enclosed.
  // With 17, the 3 upright ones are left out.
  if (kFew * wideOnes < m_sheets.size()) return upright;
  if (kFew * (m_sheets.size() - wideOnes) >= m_sheets.size()) wide.Enclose(upright);
  return wide;
}

// A null document means that an earlier stage failed: saving is skipped, but the cleanup below
// still runs.
bool zqStructData::FinalizeDocPass(zqDoc* document, char* error) {
  if (m_session == nullptr) return false;
  bool good = document != nullptr && Guarded(error, errCode("IDS_ERR_EXPORT_DOC_EXC"), nullptr, [&] {
                const int32_t count = HostDocGetPageCount(m_doc);
                ShowProgress(count, count + 1, 0, 1, 1, 1);
                const bool saved = !HasStatus(zqStateError) && SaveDocument(document, error);
                ShowProgress(1, 1, 0, 1, 0, 1);
                if (!ShowMessage(2, "")) return SetError(error, zqErrUserCancel);
                // The document is marked as tagged only after its structure has been saved.
                return saved && (SetTaggedPDF() || SetError(error, errCode("IDS_ERR_SET_TAGGED")));
              });
  DonePage();
  const int32_t index = m_session->m_page.GetFirstPage();
  // A window that cannot be released is reported only if all went well before, so an earlier
  // message survives.
  if (index >= 0 && !ReleaseWindow(index) && good) good = SetError(error, errCode("IDS_ERR_EXPORT_PAGE"));
  return good;
}
