/*
 * Carries out the tagging, finding and ordering commands of the menu on the active document, and
 * looks after the report that the first two can produce. A command gets its document through
 * onActiveDocument, fills a fresh set of options, and runs its job between the start and the end
 * of its news. PrepareReportPath chooses the report's files before such a job. Finding fields also
 * remembers the document in gReportDocument, and DeleteReportAnnot later accepts that document
 * alone.
 */
#include <charconv>
#include <cstring>
#include <string>

#include "host/page_holder.h"
#include "host/viewer_ui.h"
#include "shell/alerts.h"
#include "shell/commands/job.h"
#include "shell/commands/menus.h"
#include "shell/commands/processed_docs.h"
#include "shell/commands/subscribers.h"
#include "shell/commands/view_pause.h"
#include "shell/report/report_panel.h"
#include "shell/shell_atoms.h"
#include "shell/support/host_text.h"
#include "shell/support/path_name.h"

namespace {

/// Puts one word of the application's state in force for the time of a command.
class ViewStateGuard {
 public:
  ViewStateGuard() {
    hostTry([this] {
      before_ = HostAppGetState();
      HostAppSetState(HostAppFindState(1112));
    });
  }
  ~ViewStateGuard() {
    hostTry([this] { HostAppSetState(before_); });
  }
  ViewStateGuard(const ViewStateGuard&) = delete;
  ViewStateGuard& operator=(const ViewStateGuard&) = delete;

 private:
  void* before_ = nullptr;
};

/// Carries out a command on the active document and answers its view, null without one.
template <class Work>
HostViewDoc onActiveDocument(Work work) {
  // Stands outside the guarded call, so the former state comes back after the work, failed or not.
  const ViewStateGuard state;
  HostViewDoc view = nullptr;
  hostTry([&] {
    // Set before the work begins, so the answer is the view even if the work fails.
    view = HostAppGetActiveDoc();
    if (view == nullptr) return;
    const ViewPause pause(view);
    work(HostViewDocGetDoc(view));
  });
  return view;
}

// The client data is a plain number from addItem, not a pointer to follow.
bool isHidden(void* clientData) { return reinterpret_cast<std::uintptr_t>(clientData) == kHiddenItem; }

StructLibCallerOptions optionsWith(std::uint32_t flags, bool comparison) {
  StructLibCallerOptions options{};
  options.length = sizeof options;
  options.flags = comparison ? flags | zqOptionComparison : flags;
  options.callerKind = kCallerHost;
  return options;
}

/// Copies a text that is of no use when cut.
bool copyWhole(char* to, const std::string& from) {
  // The strict comparison leaves room for the final zero; an empty text is a failure as well.
  const bool fits = !from.empty() && from.size() < kMessageSize;
  TGW_SafeStrCpy(to, fits ? from.c_str() : "", kMessageSize);
  return fits;
}

std::string takeBytes(char* bytes) {
  const std::string text = bytes != nullptr ? bytes : "";
  if (bytes != nullptr) HostMemFree(bytes);
  return text;
}

}  // namespace

void TagwrightProc(void* clientData) {
  onActiveDocument([&](HostDoc document) {
    StructLibCallerOptions options = optionsWith(kTaggingFlags, isHidden(clientData));
    char report[kMessageSize];
    // Comes before the job because the engine gets the path through the options. A document that
    // can have no report is still tagged.
    const bool hasReport = PrepareReportPath(document, &options, report);
    StructLibNews news(document, kTaggingStarts, kFocusDocument);
    // The engine empties the path when there was nothing to report.
    if (news.end(TagwrightInt(document, -1, &options)) && hasReport && options.reportPath[0] != 0)
      AccLogViewerPanelShow(report);
  });
}

void FindFormFieldsProc(void* clientData) {
  const HostViewDoc view = onActiveDocument([&](HostDoc document) {
    StructLibCallerOptions options = optionsWith(kFormFlags, isHidden(clientData));
    char report[kMessageSize];
    const bool hasReport = PrepareReportPath(document, &options, report);
    StructLibNews news(document, kFindingFieldsStarts, kFocusDocument);
    // news.end stands first so that it runs after a failed job, too; the tests behind it only
    // decide about the report.
    if (!news.end(FindFormFieldsInt(document, -1, nullptr, &options)) || !hasReport ||
        options.reportPath[0] == 0)
      return;
    gReportDocument = document;
    AccLogViewerPanelRegisterCallback(accLogAlertID, ShowReportAlertCallback, document);
    AccLogViewerPanelShow(report);
  });
  if (view == nullptr || HostPrefGetBool("FormsPrefs", "HideDocumentMessageBar", 0) != 0) return;
  HostUIOp625(view, 1, 1);
  HostUIOp319(view, 0);
}

void OrderFormFieldsProc(void* clientData) {
  onActiveDocument([&](HostDoc document) {
    StructLibCallerOptions options = optionsWith(kFormFlags, false);
    StructLibNews news(document, kOrderingFieldsStarts, kFocusDocument);
    const bool done = OrderFormFieldsInt(document, -1, nullptr, nullptr, &options);
    // Once ordering has succeeded, each page gets Tabs with the value S, which in PDF means
    // tabbing in structure order. The hidden item leaves the pages alone. The news ends after
    // this, when the pages are complete.
    if (done && !isHidden(clientData)) {
      const HostObjDoc objects = HostDocGetObjDoc(document);
      const std::int32_t count = HostDocGetPageCount(document);
      for (std::int32_t i = 0; i < count; ++i) {
        const CSmartPDPage page(HostDocAcquirePage(document, i));
        HostDictPut(HostPageGetObj(page.page), TGW_Atoms::Tabs_K, HostObjNewName(objects, 0, TGW_Atoms::S_K));
      }
    }
    news.end(done);
  });
}

// On false both reportName and reportPath are empty. The callback of an earlier report is taken
// off first, even when no new report follows.
bool PrepareReportPath(HostDoc document, StructLibCallerOptions* options, char* reportName) {
  AccLogViewerPanelUnregisterCallback(accLogAlertID);
  *reportName = options->reportPath[0] = 0;

  const HostFile file = HostDocGetFile(document);
  if (file == nullptr) return false;
  const CQXPathName path(CQXFile{file});
  if (path.path() == nullptr) return false;
  CQXText name;
  HostPathGetNameText(path.fileSys(), path.path(), name.text());
  TGW_SafeStrCpy(options->documentName, name.utf8().c_str(), sizeof options->documentName);
  CQXText address;
  const std::string bytes = takeBytes(HostPathGetURL(path.fileSys(), path.path()));
  address.set(bytes.c_str(), CQXText::kHostEncoded, 0);
  // The name may have been cut above, but a cut address would lead nowhere, so it has to fit
  // whole.
  if (!copyWhole(options->documentPath, address.utf8()) || options->documentName[0] == 0) return false;

  CQXPathName temporary(nullptr, HostFileSysGetForTemp());
  if (!temporary.makeTemp()) return false;
  std::string base = temporary.urlPath();
  if (base.empty()) return false;
  const std::size_t slash = base.rfind('/'), point = base.rfind('.');
  // A point counts only behind the last slash: "/tmp/a1.tmp" becomes "/tmp/a1" and yields a1.htm
  // and a1.pro, while "/tmp.d/a1" keeps its point.
  if (point != std::string::npos && (slash == std::string::npos || point > slash)) base.resize(point);
  // The engine puts "htm" in place of the last three characters.
  if (copyWhole(reportName, base + ".htm") && copyWhole(options->reportPath, base + ".pro")) return true;
  *reportName = 0;
  return false;
}

void ShowReportAlertCallback(void* document, char*) {
  hostTry([&] {
    const HostViewDoc view =
        document != nullptr ? HostDocGetViewDoc(static_cast<HostDoc>(document)) : nullptr;
    if (view == nullptr) return;
    char text[kMessageSize] = "";
    mdGetString(strID("IDS_CONF_FORM_ANNOT_EDITOR"), text, sizeof text);
    TGW_SafeStrCat(text, ".", sizeof text);
    miQVAlert(view, kHostAlertNotice, 1, CQXText::ofUser(text).text(), 1);
  });
}

void ReportCommandError(char* buffer) {
  *buffer = 0;
  HostErrorGetMessage(HostErrorGetCode(), buffer, kMessageSize);
  // One full stop at the end goes, so "Not found." becomes "Not found"; an empty message has no
  // last character to look at.
  const std::size_t length = std::strlen(buffer);
  if (length > 0 && buffer[length - 1] == '.') buffer[length - 1] = 0;
}

// The text is an object number, then optionally a comma and a page index from 0: "57,2" is object
// 57 on the third page, and "57" alone means the first page. "57,", "57x" and numbers too large
// for 32 bits give -1. The annotation and page are written only once the removal call has
// returned, whatever it answered.
std::int32_t DeleteReportAnnot(HostDoc document, const char* text, ObxObj* annotation, std::int32_t* page) {
  std::int32_t result = -1;
  if (document == nullptr || document != gReportDocument || text == nullptr) return result;
  const char* const end = text + std::strlen(text);
  std::int32_t number = 0, index = 0;
  auto read = std::from_chars(text, end, number);
  if (read.ec != std::errc() || number <= 0) return result;
  if (read.ptr != end && *read.ptr == ',') read = std::from_chars(read.ptr + 1, end, index);
  if (read.ec != std::errc() || read.ptr != end || index < 0) return result;
  hostTry([&] {
    if (index >= HostDocGetPageCount(document)) return;
    const ObxObj found = HostAnnotFromObj(HostObjDocGetObjByID(HostDocGetObjDoc(document), number));
    const CSmartPDPage holder(HostDocAcquirePage(document, index));
    // Only what the page itself lists.
    result = HostPageRemoveAnnot(holder.page, found);
    *annotation = found;
    *page = index;
  });
  return result;
}
