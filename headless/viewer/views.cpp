/*
 * Answers a plug-in's calls about the screen without having one, by keeping what a viewer would
 * show as plain records. The two tables near the end lead the plug-in's calls to the functions of
 * the unnamed namespace; a program uses openView, closeView and setPreference, which work on the
 * same records. Messages, progress and reports all end at the one User that setUser chose. This
 * state is global and has no lock, so calls must not overlap between threads. A view lives until
 * closeView, which calls back into the plug-in and so must run while the plug-in is still loaded.
 */
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <map>

#include "headless/calls.h"
#include "headless/files.h"
#include "headless/viewer/viewer.h"
#include "host/doc_model.h"
#include "host/tools.h"

// Documents in the viewer, messages, progress, preferences and special folders.

namespace headless {

namespace fs = std::filesystem;

namespace {

// A list, because the address of an element is the handle given out: it must stay the same while
// other views come and go.
std::list<HostViewDocRec> views;
HostViewDoc active = nullptr;
std::map<std::string, std::string> preferences;

User nobody;
// Borrowed and never null: setUser puts nobody in place of null. Whoever sets a user must set
// another before destroying it.
User* someone = &nobody;

HostViewDoc activeDocument() { return active; }
HostDoc documentOf(HostViewDoc view) { return view != nullptr ? view->doc : nullptr; }

// All or nothing: what is asked for is ignored, and a single missing bit in the permissions
// refuses everything. When nothing provides HostDocGetPermissions, any document in a view is
// allowed.
std::int32_t mayDo(HostViewDoc view, std::int32_t, std::int32_t) {
  const auto permissions = own(HostDocGetPermissions);
  return view != nullptr && (permissions == nullptr || permissions(view->doc) == 0xFFFF);
}

// Messages and progress.

std::int32_t alertWithParams(const HostAlertRecord* record) {
  if (record == nullptr) raise(kErrorArgument, "no message");
  const std::int32_t button =
      user().answer({record->icon, shownText(record->title), shownText(record->message)});
  // A user may answer any number, but the plug-in gets 1 to 3: 0 becomes 1, and 7 becomes 3.
  return std::clamp(button, 1, 3);
}

// The labels of the buttons do not reach the user, who sees only the icon and the text.
std::int32_t alert(const char* text, std::int32_t icon, const char*, const char*, const char*, HostBool) {
  return std::clamp(user().answer({icon, {}, text != nullptr ? text : ""}), 1, 3);
}

struct Progress {
  std::int32_t duration = 100, value = 0;
  std::string text;
  // Value 50 of duration 200 gives 25 percent. The product is taken in 64 bits because a value
  // above about 21 million times 100 no longer fits in 32. A duration of 0 or less gives 0 instead
  // of a division by it.
  void show() const {
    user().progress(duration > 0 ? static_cast<std::int32_t>(
                                       std::clamp<std::int64_t>(std::int64_t{value} * 100 / duration, 0, 100))
                                 : 0,
                    text);
  }
};
Progress progress;

// The entries go by position, so their order must follow the struct. The first two both reset the
// shared progress and tell the user nothing; a new duration shows only with the next value or
// text. As there is one Progress for all, an operation inside another overwrites the outer one's
// numbers.
const HostProgressMonitor monitor = {
    sizeof(HostProgressMonitor),
    [](void*) { progress = {}; },
    [](void*) { progress = {}; },
    [](std::int32_t duration, void*) { progress.duration = duration; },
    [](std::int32_t value, void*) {
      progress.value = value;
      progress.show();
    },
    nullptr,
    nullptr,
    [](HostText text, void*) {
      progress.text = shownText(text);
      progress.show();
    },
};

HostBool canceled(void*) { return user().canceled(); }

void takeReport(std::int16_t kind, std::int32_t, HostText text, void*, void*, void*) {
  // Kinds other than error and warning count as notices. The user's answer is dropped, since a
  // report has no way to return it.
  const std::int32_t icon = kind == kHostReportError     ? kHostAlertError
                            : kind == kHostReportWarning ? kHostAlertWarning
                                                         : kHostAlertNotice;
  user().answer({icon, {}, shownText(text)});
}

const HostProgressMonitor* progressMonitor(void** data) {
  // The callbacks here ignore their data argument, so null is what the plug-in gets to pass back
  // to them.
  if (data != nullptr) *data = nullptr;
  return &monitor;
}
HostReportProc reportProc(void** data) {
  if (data != nullptr) *data = nullptr;
  return takeReport;
}
HostCancelProc cancelProc(void** data) {
  if (data != nullptr) *data = nullptr;
  return canceled;
}
const HostProgressMonitor* commandMonitor(HostCommand) { return &monitor; }
HostReportProc commandReport(HostCommand) { return takeReport; }
HostCancelProc commandCancel(HostCommand) { return canceled; }

// Preferences.

const std::string* preference(const char* section, const char* key) {
  // Section and key are joined by a slash just as in setPreference; the two must change together.
  // Null counts as empty text. The result points into the map, so a later setPreference for the
  // same key changes what it shows.
  const auto found =
      preferences.find(std::string(section != nullptr ? section : "") + "/" + (key != nullptr ? key : ""));
  return found != preferences.end() ? &found->second : nullptr;
}
HostBool preferenceBool(const char* section, const char* key, HostBool otherwise) {
  const std::string* const value = preference(section, key);
  // "true" and text that starts with a number other than 0 are true; "yes" or "True" are false.
  // The default serves only for a key that was never set.
  return value == nullptr ? otherwise : *value == "true" || std::atoi(value->c_str()) != 0;
}
std::int32_t preferenceInt(const char* section, const char* key, std::int32_t otherwise) {
  const std::string* const value = preference(section, key);
  // Base 0 lets the text choose: "0x10" gives 16 and "010" gives 8. Text without a number gives 0,
  // not the default.
  return value == nullptr ? otherwise : static_cast<std::int32_t>(std::strtol(value->c_str(), nullptr, 0));
}
char* preferenceText(const char* section, const char* key) {
  const std::string* const value = preference(section, key);
  return value == nullptr ? nullptr : hostCopy(*value);
}

// Folders. The CMaps of a system lie in one folder for each character collection; plug-ins look for them in
// one.

/// Many programs number their fonts' characters by Unicode and call that the collection "UCS". No system has
/// a file for it.
void writeUcsMap(const std::string& path) {
  std::ofstream map(path);
  map << "begincodespacerange <0000> <ffff> endcodespacerange\nbeginbfrange\n";
  // One range for each high byte, because a range in a CMap may vary only in its last byte. For
  // 0x41 the line is "<4100> <41ff> <4100>", each code standing for itself.
  for (int high = 0; high < 0x100; ++high) {
    if (high >= 0xD8 && high <= 0xDF) continue;  // halves of characters
    char line[32];
    // Makes the first range start at 0001 instead of 0000.
    const int low = high == 0;  // 0 is no character
    std::snprintf(line, sizeof line, "<%02x%02x> <%02xff> <%02x%02x>\n", high, low, high, high, low);
    map << line;
  }
  map << "endbfrange\n";
}

// Built at the first call and kept for the life of the process, so maps installed later are not
// seen. The result is the folder above "CMap", not "CMap" itself.
std::string mapFolder() {
  static const std::string folder = [] {
    const std::string made = temporaryName();
    fs::create_directories(made + "/CMap");
    std::error_code none;
    std::string missing;
    // Links flatten the tree into one folder. Where two files share a name the first stays, since
    // the second link fails and its error is ignored. Without the system's folder the loop has
    // nothing to do and "CMap" stays empty.
    for (const auto& item : fs::recursive_directory_iterator("/usr/share/poppler/cMap", none)) {
      if (!item.is_regular_file(none)) continue;
      const std::string name = item.path().filename().string();
      fs::create_symlink(item.path(), made + "/CMap/" + name, none);
      // The part before the first hyphen is kept: "X-Japan1-UCS2" leads to "X-UCS-UCS2". Without
      // such a Japanese map no UCS map is written.
      if (name.ends_with("-Japan1-UCS2")) missing = name.substr(0, name.find('-')) + "-UCS-UCS2";
    }
    if (!missing.empty() && !fs::exists(made + "/CMap/" + missing, none))
      writeUcsMap(made + "/CMap/" + missing);
    return made;
  }();
  return folder;
}

// A relative XDG_DATA_HOME is ignored, as the XDG base directory rules want, and the folder under
// HOME is taken; without HOME that lies under /tmp.
std::string dataFolder() {
  const char* const home = std::getenv("HOME");
  const char* const data = std::getenv("XDG_DATA_HOME");
  return data != nullptr && *data == '/'
             ? std::string(data) + "/tagwright"
             : std::string(home != nullptr ? home : "/tmp") + "/.local/share/tagwright";
}

// Answers 0 or an errno value. A pair of category and folder that is not handled leaves the name
// empty, and newPath decides what becomes of that.
std::int32_t specialFolder(std::int32_t category, std::int32_t folder, HostBool create, HostFileSys* system,
                           HostPath* path) {
  std::string found;
  if (category == kHostAppCategory && folder == kHostCMapFolder) {
    found = mapFolder();
  } else if (category == kHostAppCategory && folder == kHostPluginFolder) {
    const char* const file = own(HostPluginGetPath)(nullptr);
    found = file != nullptr ? fs::path(file).parent_path().string() : std::string();
  }
  *system = fileSystem();
  *path = newPath(found);
  if (*path == nullptr) return ENOENT;
  std::error_code error;
  if (create != 0) fs::create_directories(found, error);
  return error.value();
}

// Turns the folder in *path into a file in it. On failure the path is deleted and set to null, so
// a caller holds a path to free only when the result is 0. An empty name fails too, as it would
// name the folder itself.
std::int32_t fileIn(std::int32_t result, const std::string& name, HostPath* path) {
  if (result != 0 || name.empty()) {
    delete *path;
    *path = nullptr;
    return result != 0 ? result : ENOENT;
  }
  (*path)->text += "/" + name;
  return 0;
}
std::int32_t specialFile(std::int32_t category, std::int32_t folder, const char* name, HostFileSys* system,
                         HostPath* path) {
  return fileIn(specialFolder(category, folder, 0, system, path), name != nullptr ? name : "", path);
}
std::int32_t specialFileText(std::int32_t category, std::int32_t folder, HostText name, HostFileSys* system,
                             HostPath* path) {
  return fileIn(specialFolder(category, folder, 0, system, path), shownText(name), path);
}
HostBool userDataFile(std::int32_t, HostText name, HostFileSys* system, HostPath* path) {
  *system = fileSystem();
  *path = newPath(dataFolder());
  return static_cast<HostBool>(fileIn(0, shownText(name), path));
}

/// The file name at its last point; a point at the start belongs to the name.
std::pair<std::string, std::string> splitName(HostPath path) {
  // "a.tar.gz" gives "a.tar" and "gz"; ".profile" gives ".profile" and no extension.
  if (path == nullptr) raise(kErrorArgument, "no path");
  const fs::path name = fs::path(path->text).filename();
  const std::string extension = name.extension().string();
  return {name.stem().string(), extension.empty() ? extension : extension.substr(1)};
}
HostBool baseAndExtension(HostFileSys, HostPath path, char** base, char** extension) {
  const auto [name, ending] = splitName(path);
  if (base != nullptr) *base = hostCopy(name);
  if (extension != nullptr) *extension = ending.empty() ? nullptr : hostCopy(ending);
  return 1;
}
// Lets the caller's list recognize endings with several points: for "a.tar.gz", a listed "tar.gz"
// gives "a" and "tar.gz". The first match wins, so with "gz" listed before it the base would be
// "a.tar".
HostBool baseText(HostFileSys, HostPath path, std::int32_t count, const char* const* extensions,
                  HostText base, char** extension) {
  auto [name, ending] = splitName(path);
  const std::string whole = ending.empty() ? name : name + "." + ending;
  for (std::int32_t i = 0; extensions != nullptr && i < count; ++i) {
    const std::string listed = std::string(".") + extensions[i];
    // The size test keeps at least one character for the base, so that a file called ".gz" does
    // not end up without a name.
    if (whole.size() <= listed.size() || !whole.ends_with(listed)) continue;
    name = whole.substr(0, whole.size() - listed.size());
    ending = extensions[i];
    break;
  }
  if (base != nullptr) base->set(fromUtf8(name));
  if (extension != nullptr) *extension = ending.empty() ? nullptr : hostCopy(ending);
  return 1;
}

HostViewDoc openInViewer(HostPath path, HostFileSys, HostText) {
  if (path == nullptr) return nullptr;
  std::error_code none;
  // Compares the files themselves, so another spelling of the path or a link finds the open
  // document. An error, such as a missing file, counts as different.
  for (const HostViewDocRec& shown : views)
    if (fs::equivalent(shown.doc->path, path->text, none)) return openView(shown.doc);
  const HostDoc doc = openDocument(path->text);
  const HostViewDoc view = openView(doc);
  // The document was opened here and nobody else will close it, so closeView has to.
  view->ownsDoc = true;
  return view;
}

// Selections. The record is the view's until the server's losing procedure takes it back.

std::map<HostAtom, const HostSelectionServer*>& servers() {
  // Made at first use, so it does not depend on the order in which static objects are built.
  static std::map<HostAtom, const HostSelectionServer*> all;
  return all;
}

void registerServer(const HostSelectionServer* server) {
  if (server == nullptr) raise(kErrorArgument, "no selection server");
  // The server's own type is the key, and a second server of the same type replaces the first.
  // Only the pointer is kept: the record must outlive its entry, which closeAllViews removes.
  servers()[callBack<HostAtom>("a selection server", server->getType)] = server;
}

void clearSelection(HostViewDoc view, HostBool highlight) {
  if (view == nullptr || view->selectionServer == kHostNoAtom) return;
  // The view is emptied before the server is called. Should its procedure come back here, it finds
  // no selection and the record is not handed back twice.
  const HostAtom name = std::exchange(view->selectionServer, kHostNoAtom);
  void* const record = std::exchange(view->selection, nullptr);
  if (const auto found = servers().find(name); found != servers().end())
    callBack<void>("a selection server", found->second->losing, view, record, highlight);
}

void setSelection(HostViewDoc view, HostAtom server, void* record, HostBool highlight) {
  if (view == nullptr) raise(kErrorArgument, "no document");
  // Looked up before the old selection is cleared, so an unknown server raises and leaves that
  // selection as it was.
  const auto found = servers().find(server);
  if (found == servers().end()) raise(kErrorArgument, "no such selection server");
  clearSelection(view, highlight);
  view->selectionServer = server;
  view->selection = record;
  callBack<void>("a selection server", found->second->getting, view, record, highlight);
}

// Times as the user reads them.

char* displayedTime(const HostDateTime* time) {
  return hostCopy(time != nullptr ? displayTime(*time) : std::string());
}
void displayedTimeText(const HostDateTime* time, HostText out) {
  if (out != nullptr) out->set(fromUtf8(time != nullptr ? displayTime(*time) : std::string()));
}

const TablePart<ViewerTable> viewer(0x60000, [](auto& table) {
  // Functions that raise, such as alertWithParams, must go in through guarded, so that the error
  // does not leave as a C++ exception through the plug-in.
  table.provide(HostAlert, guarded<alert>)
      .provide(HostAlertWithParams, guarded<alertWithParams>)
      .provide(HostAppGetCancelProc, cancelProc)
      .provide(HostAppGetProgressMonitor, progressMonitor)
      .provide(HostAppGetReportProc, reportProc)
      .provide(HostCommandGetReportProc, commandReport)
      .provide(HostCommandGetProgressMonitor, commandMonitor)
      .provide(HostCommandGetCancelProc, commandCancel)
      .provide(HostAppGetActiveDoc, activeDocument)
      .provide(HostViewDocGetDoc, documentOf)
      .provide(HostDocGetViewDoc, viewOf)
      .provide(HostViewDocPermits, mayDo)
      .provide(HostDocOpenInViewer, guarded<openInViewer>)
      .provide(HostSelectionServerRegister, guarded<registerServer>)
      .provide(HostViewDocSetSelection, guarded<setSelection>)
      .provide(HostViewDocClearSelection, guarded<clearSelection>)
      .provide(HostPrefGetBool, preferenceBool)
      .provide(HostPrefGetInt, preferenceInt)
      .provide(HostPrefGetText, guarded<preferenceText>)
      .provide(HostAppGetLanguageEncoding, hostEncoding)
      .provide(HostAppGetSpecialFolder, guarded<specialFolder>)
      .provide(HostAppGetSpecialFile, guarded<specialFile>)
      .provide(HostAppGetSpecialFileText, guarded<specialFileText>)
      .provide(HostPathGetBaseNameAndExt, guarded<baseAndExtension>)
      .provide(HostPathGetBaseNameText, guarded<baseText>)
      .provide(HostTimeRecGetDisplayString, guarded<displayedTime>)
      .provide(HostTimeRecGetDisplayText, guarded<displayedTimeText>)
      .provide(HostIconBundleNew,
               [](std::int32_t, const HostIconEntry*, std::int32_t) -> HostIconBundle { return nullptr; });
});

// The value belongs to this function: the map takes its own copy, then the plug-in's memory goes
// back through HostMemFree.
void keepPreference(const char* section, const char* key, char* value) {
  setPreference(section != nullptr ? section : "", key != nullptr ? key : "", value != nullptr ? value : "");
  own(HostMemFree)(value);
}

const TablePart<ViewerUITable> userFiles(0x60000, [](auto& table) {
  table.provide(HostPrefSetText, guarded<keepPreference>)
      .provide(HostAppGetUserDataFile, guarded<userDataFile>);
});

}  // namespace

void setUser(User* who) { someone = who != nullptr ? who : &nobody; }
User& user() { return *someone; }

HostViewDoc openView(HostDoc doc) {
  // A document has at most one view; opening it again only makes that view active.
  if (const HostViewDoc known = viewOf(doc)) return active = known;
  views.emplace_back().doc = doc;
  views.back().pages.doc = doc;
  return active = &views.back();
}

void closeView(HostViewDoc view) {
  if (view == nullptr) return;
  // The order matters: the selection is given back while the view and its panels still exist.
  clearSelection(view, 0);
  // Panels go last to first. The content is destroyed before the handler hears of it, and the
  // record leaves the list only after the call that receives its address.
  while (!view->panels.empty()) {
    HostPanelViewRec& panel = view->panels.back();
    destroyView(panel.content);
    callBack<void>("a panel", panel.handler->panelDestroyed, &panel);
    view->panels.pop_back();
  }
  // The plug-in is told while the document is still open and its view can still be found.
  notify(kHostDocClosing, view->doc);
  // Read now, because the next line destroys the view. Documents that the viewer did not open
  // itself stay with their owner.
  const HostDoc doc = view->ownsDoc ? view->doc : nullptr;
  views.remove_if([&](const HostViewDocRec& one) { return &one == view; });
  // Only the address is compared here; the record behind it is gone. The view opened last of those
  // left takes over.
  if (active == view) active = views.empty() ? nullptr : &views.back();
  closeDocument(doc);
}

void closeAllViews() {
  while (!views.empty()) closeView(&views.back());
  // Only after the views are closed, since clearSelection needs the servers to give the records
  // back.
  servers().clear();
}

HostViewDoc viewOf(HostDoc doc) {
  for (auto& view : views)
    if (view.doc == doc) return &view;
  return nullptr;
}
HostViewDoc activeView() { return active; }

void setPreference(const std::string& section, const std::string& key, const std::string& value) {
  preferences[section + "/" + key] = value;
}

}  // namespace headless
