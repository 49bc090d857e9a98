/*
 * Remembers for each document which whole-document jobs on form fields still hold. The news
 * callback sets marks when a job succeeds, and the host's change events take them away again.
 * NotifyClientsOfUpdate sets the third mark for the length of a round of callbacks; while it
 * stands, the detect and order marks can be added but not removed one by one. The map has no entry
 * for a document without marks. A second, separate set of host events keeps gReportDocument from
 * outliving a change or closing.
 */
#include "shell/commands/processed_docs.h"

#include <map>

#include "host/doc_model.h"
#include "host/frame.h"
#include "host/viewer.h"
#include "shell/commands/struct_lib_table.h"
#include "shell/commands/subscribers.h"
#include "shell/report/report_panel.h"
#include "shell/shell_atoms.h"

namespace {

struct Marks {
  bool detect = false, order = false, inside = false;
};

/// Only documents with a mark.
std::map<HostDoc, Marks> documents;

// Looks up with find, not operator[], so that asking about an unknown document adds no entry.
Marks marksOf(HostDoc document) {
  const auto found = documents.find(document);
  return found != documents.end() ? found->second : Marks{};
}

// Replaces all three marks at once, so callers start from marksOf to keep the others. When the
// last mark goes, the entry goes too.
void set(HostDoc document, Marks marks) {
  if (document == nullptr) return;
  if (marks.detect || marks.order || marks.inside)
    documents[document] = marks;
  else
    documents.erase(document);
}

}  // namespace

bool IsDetectInTGWDocList(HostDoc document) { return marksOf(document).detect; }
bool IsOrderInTGWDocList(HostDoc document) { return marksOf(document).order; }
bool IsInsideInTGWDocList(HostDoc document) { return marksOf(document).inside; }

// Adding is not held back by the inside mark: FormFieldsActionProc runs during a round and must be
// able to set its marks there.
void AddDetectToTGWDocList(HostDoc document) {
  Marks marks = marksOf(document);
  marks.detect = true;
  set(document, marks);
}
void AddOrderToTGWDocList(HostDoc document) {
  Marks marks = marksOf(document);
  marks.order = true;
  set(document, marks);
}
void AddDetectAndOrderToTGWDocList(HostDoc document) {
  AddDetectToTGWDocList(document);
  AddOrderToTGWDocList(document);
}
void AddInsideToTGWDocList(HostDoc document) {
  Marks marks = marksOf(document);
  marks.inside = true;
  set(document, marks);
}

// Does nothing while the inside mark stands, so changes that arrive during a round do not undo
// what the job has just earned. Past that test inside is known to be false, hence the constant.
void RmvDetectFromTGWDocList(HostDoc document) {
  const Marks marks = marksOf(document);
  if (!marks.inside) set(document, {false, marks.order, false});
}
void RmvOrderFromTGWDocList(HostDoc document) {
  const Marks marks = marksOf(document);
  if (!marks.inside) set(document, {marks.detect, false, false});
}
void RmvInsideFromTGWDocList(HostDoc document) {
  const Marks marks = marksOf(document);
  set(document, {marks.detect, marks.order, false});
}
void RmvFromTGWDocList(HostDoc document) { documents.erase(document); }
void ClearTGWDocList() { documents.clear(); }

namespace {

// Jobs on a page, an area or an annotation say nothing about the whole document and set no mark.
// Finding the fields sets both marks.
void FormFieldsActionProc(HostDoc document, std::int32_t action, std::int32_t focus, void*) {
  if (focus != kFocusDocument) return;
  if (action == kTaggingSucceeded || action == kFieldsOrdered) AddOrderToTGWDocList(document);
  if (action == kFieldsFound) AddDetectAndOrderToTGWDocList(document);
}

// Erases the entry whatever its marks, even during a round, and ends the background runs that
// still refer to the document.
void ForgetDocProc(void* closing, void*, void*) {
  const auto document = static_cast<HostDoc>(closing);
  if (document == nullptr) return;
  RmvFromTGWDocList(document);
  AccLogViewerPanelForgetDoc(document);
  EndBackgroundRuns(document);
}
void ForgetDetectOnDocProc(void* document, void*, void*) {
  RmvDetectFromTGWDocList(static_cast<HostDoc>(document));
}
void ForgetDetectOnPageProc(void* page, void*, void*) {
  RmvDetectFromTGWDocList(HostPageGetDoc(static_cast<HostPage>(page)));
}
void ForgetOrderOnPageProc(void* page, void*, void*) {
  RmvOrderFromTGWDocList(HostPageGetDoc(static_cast<HostPage>(page)));
}
// This event brings the page as its second argument, unlike the other page events here.
void ForgetOrderOnPageArg2Proc(void*, void* page, void*) {
  RmvOrderFromTGWDocList(HostPageGetDoc(static_cast<HostPage>(page)));
}
void ForgetReportDocProc(void* document, void*, void*) {
  if (document == gReportDocument) gReportDocument = nullptr;
}

/// One event that the shell hears of. The callback serves for every registration of the process.
struct Hearing {
  HostNotification event;
  HostWrapped procedure;
  HostCallback callback = nullptr;

  // Creates the callback once and keeps it, because end must unregister with the same one that was
  // registered, and a later begin can use it again.
  void begin() {
    if (callback == nullptr) callback = HostCallbackCreate(procedure, hostExtension);
    HostNotificationRegister(event, hostExtension, callback, nullptr);
  }
  void end() {
    if (callback != nullptr) HostNotificationUnregister(event, hostExtension, callback, nullptr);
  }
};

// A change to the document or a page takes the detect mark; a change to a page's fields takes the
// order mark.
Hearing formHearings[] = {
    {kHostDocClosing, hostProc<ForgetDocProc>()},
    {kHostDocChanged, hostProc<ForgetDetectOnDocProc>()},
    {kHostPageChanged, hostProc<ForgetDetectOnPageProc>()},
    {kHostPageFieldsChanged, hostProc<ForgetOrderOnPageProc>()},
    {kHostPageFieldChanged, hostProc<ForgetOrderOnPageArg2Proc>()},
};
Hearing reportHearings[] = {
    {kHostDocClosing, hostProc<ForgetReportDocProc>()},
    {kHostDocChanged, hostProc<ForgetReportDocProc>()},
};

}  // namespace

void FormFieldsRegisterNotifications() {
  StructLibRegisterForNotificationsExImpl(TGW_Atoms::TGW_K, FormFieldsActionProc, nullptr);
  for (Hearing& hearing : formHearings) hearing.begin();
}
// Ends one subscription of this owner, which pairs with the one made when registering.
void FormFieldsUnregisterNotifications() {
  ClearTGWDocList();
  StructLibUnregisterForNotificationsImpl(TGW_Atoms::TGW_K);
  for (Hearing& hearing : formHearings) hearing.end();
}

void TagwrightLogRegisterNotifications() {
  for (Hearing& hearing : reportHearings) hearing.begin();
}
void TagwrightLogUnregisterNotifications() {
  for (Hearing& hearing : reportHearings) hearing.end();
}
