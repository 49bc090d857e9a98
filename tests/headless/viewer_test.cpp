/*
 * Checks the host's file paths, file reading, special folders and panels with HTML views. Path
 * calls return handles or text that the caller has to release, which the tests do as they go. For
 * the panel, plug-in style callbacks write into one shared list of events: showing the panel
 * creates the view, following links adds addresses, and closing the document's view adds the end
 * callback. That list is compared once, after closing, so its order is part of the test.
 */
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <filesystem>
#include <fstream>
#include <string>

#include "headless/files.h"
#include "headless/install.h"
#include "headless/viewer/viewer.h"
#include "host/frame.h"
#include "tests/headless/written_pdf.h"

// Files, folders and panels, called as a plug-in calls them.

namespace fs = std::filesystem;

namespace {

class Viewer : public testing::Test {
 protected:
  Viewer() { headless::installTables(); }
};

// Takes over the text and frees it. A null pointer becomes "(null)", which lets the tables expect
// a missing extension.
std::string take(char* text) {
  std::string result = text != nullptr ? text : "(null)";
  HostMemFree(text);
  return result;
}

// The caller releases the path; an empty text gives null instead of a handle.
HostPath path(const std::string& text) {
  return HostPathFromSpec(HostFileSysGetDefault(), HostAtomFromString("Cstring"), text.c_str(), nullptr);
}

TEST_F(Viewer, PathsAreTakenApartAndBuilt) {
  const HostFileSys files = HostFileSysGetDefault();
  const struct {
    const char* path;
    const char* name;
    const char* base;
    const char* extension;
    const char* parent;
  } cases[] = {
      {"/a/b.c/report.final.pdf", "report.final.pdf", "report.final", "pdf", "/a/b.c"},
      {"/a/folder/", "folder", "", "(null)", "/a"},
      {"/a/.hidden", ".hidden", ".hidden", "(null)", "/a"},
      {"/top", "top", "top", "(null)", "/"},
  };
  for (const auto& c : cases) {
    const HostPath one = path(c.path);
    char name[64] = {};
    EXPECT_EQ(HostPathGetFileName(files, one, name, sizeof name), 0);
    EXPECT_STREQ(name, c.name);
    // Even the shortest name, "top", needs four bytes with its end mark, so three are too few in
    // each case.
    EXPECT_NE(HostPathGetFileName(files, one, name, 3), 0);
    char *base = nullptr, *extension = nullptr;
    HostPathGetBaseNameAndExt(files, one, &base, &extension);
    if (*c.base != '\0')
      EXPECT_EQ(take(base), c.base);
    else
      HostMemFree(base);
    EXPECT_EQ(take(extension), c.extension) << c.path;
    const HostPath parent = HostPathGetParent(files, one);
    EXPECT_EQ(take(HostPathToDIPath(files, parent, nullptr)), c.parent);
    HostPathRelease(files, parent);
    HostPathRelease(files, one);
  }
  // The relative name is joined to the folder. In the address the blank, the percent sign and the
  // hash are escaped as %20, %25 and %23, while the slashes stay.
  const HostPath folder = path("/a b"),
                 inside = HostPathFromSpec(files, HostAtomFromString("FolderPathName"), folder, "50%#1.pdf");
  EXPECT_EQ(take(HostPathGetURL(files, inside)), "file:///a%20b/50%25%231.pdf");
  HostPathRelease(files, folder);
  HostPathRelease(files, inside);
  EXPECT_EQ(path(""), nullptr);
}

TEST_F(Viewer, FilesAreReadAndFoldersRefused) {
  const HostFileSys files = HostFileSysGetForTemp();
  const HostPath temporary = HostPathNewTemp(files, nullptr);
  const std::string name = take(HostPathGetPlatformPath(files, temporary));
  // The call makes a name, not a file, but the folder around it must exist already and be open to
  // its owner alone.
  EXPECT_FALSE(fs::exists(name));
  struct stat folder {};
  ASSERT_EQ(::stat(fs::path(name).parent_path().c_str(), &folder), 0);
  EXPECT_EQ(folder.st_mode & 0777, 0700u);

  HostFile file = nullptr;
  // Opening for reading reports an error and must not create the file.
  EXPECT_NE(HostFileOpen(files, temporary, kHostFileReadMode, &file), 0);
  std::ofstream(name) << "0123456789";
  ASSERT_EQ(HostFileOpen(files, temporary, kHostFileReadMode, &file), 0);
  char buffer[16];
  // Seven of ten bytes are skipped, so a request for 16 gets the last 3, and the next one gets 0
  // at the end.
  HostFileSetPos(file, 7);
  EXPECT_EQ(HostFileRead(buffer, 1, 16, file), 3);
  EXPECT_EQ(HostFileRead(buffer, 1, 16, file), 0);
  HostFileClose(file);
  HostItemProps props{};
  // The caller fills in the size of the structure before the call.
  props.size = sizeof props;
  EXPECT_EQ(HostPathGetProps(files, temporary, &props), 0);
  EXPECT_TRUE(props.exists && !props.isFolder);
  HostFileRemove(files, temporary);
  EXPECT_FALSE(fs::exists(name));
  // The same path now becomes a folder. The system itself would let a folder be opened for
  // reading, so the host has to refuse it.
  EXPECT_EQ(HostFolderCreate(files, temporary, 0), 0);
  EXPECT_NE(HostFileOpen(files, temporary, kHostFileReadMode, &file), 0);
  HostFolderRemove(files, temporary);
  HostPathRelease(files, temporary);
}

TEST_F(Viewer, CharacterMapsLieInOneFolder) {
  HostFileSys files = nullptr;
  HostPath folder = nullptr;
  ASSERT_EQ(HostAppGetSpecialFolder(kHostAppCategory, kHostCMapFolder, 0, &files, &folder), 0);
  const std::string base = take(HostPathToDIPath(files, folder, nullptr));
  // The folder's text has been copied, so its handle can go before the longer path is built.
  HostPathRelease(files, folder);
  const HostPath map = path(base + "/CMap/UniJIS-UTF16-H");
  HostFile file = nullptr;
  ASSERT_EQ(HostFileOpen(files, map, kHostFileReadMode, &file), 0);
  HostFileClose(file);
  HostPathRelease(files, map);
  // An unknown category and folder must give an error code.
  EXPECT_NE(HostAppGetSpecialFolder(9, 9, 0, &files, &folder), 0);
}

// A panel with an HTML view, as a plug-in fills it.

std::vector<std::string> events;
// Set when the panel is first shown, and valid until the document's view closes.
HostView html = nullptr;

void firstEnd(std::int32_t, HostView view, void* data) {
  events.push_back("first");
  HostViewUnregisterCallback(view, kHostViewDestroyed, hostProc<firstEnd>().entry, data);
}
// Registered last but called first, it removes a callback from the list that is being worked
// through. The first one must then not run, so "first" is missing from the expected events.
void secondEnd(std::int32_t, HostView view, void*) {
  events.push_back("second");  // also takes the first one away
  HostViewUnregisterCallback(view, kHostViewDestroyed, hostProc<firstEnd>().entry, nullptr);
}
// Returning 1 reports the link as dealt with.
HostBool link(const char* url, void*) {
  events.push_back(url);
  return 1;
}
HostView createView(HostPanelView panel, HostView parent) {
  html = HostHTMLViewGetProcs()->create(parent, nullptr);
  HostHTMLViewGetProcs()->setLinkProc(html, link, nullptr, 0);
  // Removal has to name the same function and the same data as here, a null pointer.
  HostViewRegisterCallback(html, kHostViewDestroyed, hostProc<firstEnd>().entry, nullptr);
  HostViewRegisterCallback(html, kHostViewDestroyed, hostProc<secondEnd>().entry, nullptr);
  HostPanelViewSetClientData(panel, &events);
  return html;
}

TEST_F(Viewer, PanelsShowReportsUntilTheDocumentCloses) {
  struct Reader : headless::User {
    void report(const std::string& place) override { shown = place; }
    std::string shown;
  } reader;
  headless::setUser(&reader);
  HostPanelHandler handler{};
  // The size is set before registering, as the handler is passed as a structure with its own
  // length.
  handler.size = sizeof handler;
  handler.name = HostAtomFromString("TestPanel");
  handler.createCustomView = hostProc<createView>().entry;
  HostPanelRegisterHandler(&handler);

  const HostDoc doc = headless::openMemory(writtenPdf(onePage()));
  const HostViewDoc view = headless::openView(doc);
  EXPECT_FALSE(HostPanelIsVisible(view, handler.name));
  // Showing it twice must not create a second view; that would bring a second set of callbacks and
  // another "second" among the events.
  HostPanelShow(view, handler.name);
  HostPanelShow(view, handler.name);
  EXPECT_TRUE(HostPanelIsVisible(view, handler.name));
  const HostPanelView panel = HostPanelFind(view, handler.name);
  EXPECT_EQ(HostPanelViewGetClientData(panel), &events);
  EXPECT_EQ(HostPanelViewGetViewDoc(panel), view);

  const std::string report = headless::temporaryName();
  // An address without a file raises an error, and the same call succeeds once the report is
  // written.
  EXPECT_NE(hostTry([&] { HostHTMLViewGetProcs()->goTo(html, report.c_str()); }), 0)
      << "there is no file yet";
  std::ofstream(report) << "<html>";
  HostHTMLViewGetProcs()->goTo(html, report.c_str());
  EXPECT_EQ(reader.shown, report);
  // Links are resolved against the report: a bare fragment is added to its own address, a file
  // name goes into its folder, and a full address stays as it is.
  EXPECT_TRUE(headless::follow(html, "#page=2"));
  EXPECT_TRUE(headless::follow(html, "a.pdf"));
  EXPECT_TRUE(headless::follow(html, "http://x/"));

  // Destroys the HTML view, which sets off the end callbacks.
  headless::closeView(view);
  const std::string folder = report.substr(0, report.rfind('/') + 1);
  EXPECT_EQ(events, (std::vector<std::string>{"file://" + report + "#page=2", "file://" + folder + "a.pdf",
                                              "http://x/", "second"}));
  headless::closeDocument(doc);
  // The registration and the user outlast the document, so both are withdrawn here; the reader is
  // a local that ends with this test.
  headless::forgetPanels();
  headless::setUser(nullptr);
  fs::remove(report);
}

}  // namespace
