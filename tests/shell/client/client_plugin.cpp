/*
 * A plug-in that the tests load beside Tagwright to call its table as a stranger would. The host
 * enters at PluginMain and goes on through setUp and handshake to importTables and initialize,
 * which adds the menu items and subscribes to notifications. Each item calls the table for the
 * active document and shows "yes" or "no", followed by the text gathered in one shared string. The
 * options are shared as well and are rewritten for every call, while a background run keeps its
 * state between the items that begin, step and end it.
 */
#include <string>

#include "host/doc_model.h"
#include "host/frame.h"
#include "host/page_holder.h"
#include "host/plugin.h"
#include "host/tables.h"
#include "host/texts.h"
#include "host/viewer_ui.h"
#include "shell/commands/struct_lib_table.h"

// Another plug-in, which uses Tagwright through its table. Each menu item does one thing to the active
// document and tells the user what came of it.

namespace {

std::string heard;  ///< From Tagwright, since the last message.
StructLibCallerOptions options;
_StructLibCookie* cookie = nullptr;
int steps = 0;
bool completed = false;

void tell(const std::string& text) {
  // Empties the gathered text as it is sent, so each message has only what was heard since the one
  // before.
  HostAlert((text + std::exchange(heard, {})).c_str(), kHostAlertNotice, nullptr, nullptr, nullptr, 0);
}

template <auto Procedure>
HostCallback callback() {
  return HostCallbackCreate(hostProc<Procedure>(), hostExtension);
}

HostDoc document() { return HostViewDocGetDoc(HostAppGetActiveDoc()); }
// The result is a temporary that lasts until the end of the full expression, so its page can be
// passed to a call but not kept.
CSmartPDPage page(std::int32_t index) { return CSmartPDPage(HostDocAcquirePage(document(), index)); }
ObxObj newElement() { return HostObjNewDict(HostDocGetObjDoc(document()), 1, 1); }

StructLibCallerOptions* quiet() {
  // Clears everything first, so no callback of withOwnStructure is left over from an earlier item.
  options = {};
  options.length = sizeof options;
  options.flags = kCallerSilent | 0x209;
  return &options;
}

StructLibCallerOptions* loud() {
  quiet()->flags &= ~kCallerSilent;
  return &options;
}

/// The structure comes to this plug-in, and the document stays as it is.
StructLibCallerOptions* withOwnStructure() {
  loud()->hasProcessCallbacks = 1;
  options.currentContainer = [](const ObxObj*, void*) -> HostElem { return nullptr; };
  options.addContainer = [](const ObxObj*, HostElem, std::int32_t, void*) {};
  options.addObject = [](const ObxObj*, const ObxObj*, std::int32_t, void*) {};
  options.addElement = [](const ObxObj*, const ObxObj*, std::int32_t, void*) {};
  // Notes each type with a blank before it, in the order of the calls. A grid thus reads " Table
  // TR TD TD TD TR" and so on behind the "yes".
  options.makeElement = [](HostAtom type, const ObxObj*, void* log) {
    static_cast<std::string*>(log)->append(" ").append(HostAtomGetString(type));
    return newElement();
  };
  options.pageParent = [](void*) { return newElement(); };
  options.takeStreams = [](const ObxObj*, const ObxObj*, void*) {};
  options.takeContent = [](HostPage, HostContent, void*) {};
  // Comes back as the last argument of the callbacks; makeElement casts it to a string, so it has
  // to point to one.
  options.client = &heard;
  return &options;
}

const char* said(bool done) { return done ? "yes" : "no"; }
// For calls that return an element: a null object means that none was made.
const char* said(ObxObj object) { return said(HostObjGetType(object) != kHostNull); }

// The two listeners write one entry together: action 5 with focus 1 becomes " 5/1". This relies on
// the simple one being called first.
void hearSimply(HostDoc, std::int32_t action, void*) { heard += " " + std::to_string(action); }
void hearWithFocus(HostDoc, std::int32_t, std::int32_t focus, void*) { heard += "/" + std::to_string(focus); }

// Left, top, right, bottom. The area encloses the whole grid that the tests draw, and the point
// lies in the first cell of its middle row.
constexpr HostRect kArea{10 * kHostFixedOne, 190 * kHostFixedOne, 290 * kHostFixedOne, 10 * kHostFixedOne};
constexpr HostPoint kPoint{100 * kHostFixedOne, 120 * kHostFixedOne};

void tagPage(void*) { tell(said(StructLibHFTTagwrightPage(page(0).page, quiet()))); }
void ownStructure(void*) { tell(said(StructLibHFTTagwrightPageSilent(page(0).page, withOwnStructure()))); }

void tables(void*) {
  tell(said(StructLibHFTMakeTable(page(1).page, &kArea, withOwnStructure())));
  tell(said(StructLibHFTMakeTableAlt(page(1).page, &kPoint, withOwnStructure())));
}
void cells(void*) {
  tell(said(StructLibHFTMakeTableCells(page(1).page, &kArea, loud())));
  tell(said(StructLibHFTMakeTableCellsAlt(page(1).page, &kPoint, loud())));
}
void tableInPlace(void*) { tell(said(StructLibHFTMakeTable(page(1).page, &kArea, quiet()))); }

void fields(void*) {
  // Finding comes before ordering, and the last call takes its field from the page only after the
  // fields have been made. Each call has its own message, so the test can tell their notifications
  // apart.
  tell(said(StructLibHFTFindFormFieldsDoc(document(), quiet())));
  tell(said(StructLibHFTFindFormFieldsPage(page(0).page, quiet())));
  tell(said(StructLibHFTFindFormFieldsPageEx(page(0).page, &kArea, quiet())));
  tell(said(StructLibHFTOrderFormFieldsDoc(document(), quiet())));
  tell(said(StructLibHFTOrderFormFieldsPage(page(0).page, quiet())));
  tell(said(StructLibHFTOrderFormFieldsPageEx(page(0).page, &kArea, quiet())));
  const ObxObj field = HostPageGetAnnot(page(0).page, 0);
  tell(said(StructLibHFTOrderFormFieldsPageEx2(page(0).page, &field, quiet())));
}

void begin(void*) {
  // Reset before the run is started, because its completion callback sets the flag.
  steps = 0;
  completed = false;
  cookie = StructLibHFTTagwrightPageBkgInit(
      page(0).page, withOwnStructure(), [](void*) -> std::uint16_t { return completed = true; }, nullptr);
  tell(said(cookie != nullptr));
}

void end(void*) {
  char error[kMessageSize] = "";
  tell(said(StructLibHFTTagwrightPageBkgTerm(nullptr, &cookie, error)));
}

void step(void*) {
  void* engine = nullptr;
  // Asks for the procedure and its engine at every step, since the run may have ended with its
  // document in the meantime. Then there is no procedure and the answer is "no".
  const StructLibCycleProc cycle = StructLibHFTGetResultPair(nullptr, cookie, &engine);
  // Registers itself again while there is work, up to a limit that keeps a run without an end from
  // hanging the tests.
  if (cycle != nullptr && cycle(engine) && !completed && ++steps < 100000)
    return HostUIRegisterIdleProc(callback<step>(), nullptr);
  // More than one further step is required, so a run that does all its work in the first call is
  // not taken for a background run.
  tell(said(completed && steps > 1));
}
// Only registers the first step and says nothing; the message comes from the idle call that stops.
void stepWhenIdle(void*) { HostUIRegisterIdleProc(callback<step>(), nullptr); }

HostAtom name() { return HostAtomFromString("Client"); }

HostBool exportTables() { return 1; }
// The host's own tables come first. Without Tagwright's table in the expected version the import
// fails.
HostBool importTables() { return hostImportTables() && hostOffers<StructLibTable>(kStructLibVersion); }

HostBool initialize() {
  const std::pair<const char*, HostCallback> items[] = {{"Client:TagPage", callback<tagPage>()},
                                                        {"Client:OwnStructure", callback<ownStructure>()},
                                                        {"Client:Cells", callback<cells>()},
                                                        {"Client:Tables", callback<tables>()},
                                                        {"Client:TableInPlace", callback<tableInPlace>()},
                                                        {"Client:Fields", callback<fields>()},
                                                        {"Client:Begin", callback<begin>()},
                                                        {"Client:StepWhenIdle", callback<stepWhenIdle>()},
                                                        {"Client:End", callback<end>()}};
  const HostMenu menu = HostMenubarFindMenu(HostAppGetMenubar(), "Accessibility");
  for (const auto& [title, execute] : items) {
    const HostMenuItem item = HostMenuItemNew(title, title, nullptr, 0, 0, 0, nullptr, hostExtension);
    HostMenuItemSetExecuteProc(item, execute, nullptr);
    HostMenuAddItem(menu, item, 10000);
    // Gives up this plug-in's own reference; the item stays in the menu.
    HostMenuItemRelease(item);
  }
  HostMenuRelease(menu);
  // Both subscriptions use the same name. The simple one is made first, in the order in which the
  // listeners write their parts of an entry.
  StructLibHFTRegisterForNotifications(name(), callback<hearSimply>(), nullptr);
  StructLibHFTRegisterForNotificationsEx(name(), callback<hearWithFocus>(), nullptr);
  return 1;
}

HostBool unload() {
  // Called once for each of the two subscriptions made under this name.
  StructLibHFTUnregisterForNotifications(name());
  StructLibHFTUnregisterForNotifications(name());
  // The module can stay in memory after it is unloaded, so a table pointer or text left here could
  // be met by the next load.
  hostSlots<StructLibTable> = nullptr;
  heard.clear();
  return 1;
}

HostBool handshake(std::uint32_t, HostHandshake* record) {
  record->name = name();
  record->exportTables = callback<exportTables>();
  record->importTables = callback<importTables>();
  record->initialize = callback<initialize>();
  record->unload = callback<unload>();
  return 1;
}

HostBool setUp(std::uint32_t, HostSetupData* data) {
  // The extension and the host's tables must be in place before the first callback is created, as
  // callback() uses both. A return of 0 refuses the plug-in.
  hostExtension = data->extension;
  if (!hostFetchTables(data->core)) return 0;
  data->handshake = callback<handshake>();
  return 1;
}

}  // namespace

// Only hands over the version and the address of setUp. The host's functions cannot be called yet,
// because setUp is what fetches their tables.
HOST_EXPORT HostBool PluginMain(std::uint32_t, std::uint32_t* version, HostSetupProc* setup, void**) {
  *version = kHostHandshakeVersion;
  *setup = &setUp;
  return 1;
}
