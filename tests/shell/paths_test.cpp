/*
 * Takes host path names apart, renames them, recognises PDF and FDF files by name and by content,
 * and creates and removes temporary files. The fixture makes a scratch folder for a test and
 * deletes it with its contents afterwards. Results are compared as plain strings, for which a
 * helper converts the host texts and frees them.
 */
#include "shell/support/path_name.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "headless/install.h"
#include "headless/texts.h"
#include "host/frame.h"
#include "shell/support/host_text.h"
#include "shell/support/temp_files.h"

namespace fs = std::filesystem;

namespace {

class Paths : public testing::Test {
 protected:
  // The folder's name is a member with an initialiser, so it is already set when this body runs,
  // although it is declared further down.
  Paths() {
    headless::installTables();
    fs::create_directories(folder);
  }
  ~Paths() override { fs::remove_all(folder); }

  std::string write(const std::string& name, const std::string& content) {
    const std::string path = folder + "/" + name;
    // The unnamed stream closes at the end of the statement, so the content is on disk before the
    // path is handed out.
    std::ofstream(path) << content;
    return path;
  }
  const std::string folder = testing::TempDir() + "tagwright_paths";
};

// The path hands out a new text that the caller must destroy, or null when it has no such part,
// which is shown here as "(none)".
std::string form(const CQXPathName& path, CQXPathName::pathType type) {
  const HostText text = path.getNewQXText(type);
  const std::string result = text != nullptr ? headless::shownText(text) : "(none)";
  if (text != nullptr) HostTextDestroy(text);
  return result;
}

TEST_F(Paths, TellTheirParts) {
  // The last dot alone separates the extension, so the base name keeps the earlier one:
  // "report.final" and "pdf". The third path is empty: it has no text to display, is not local and
  // equals another empty one.
  const CQXPathName path("/a/b/report.final.pdf", false), bare("/a/b/README", false), none;
  EXPECT_EQ(path.getFilename(), "report.final.pdf");
  EXPECT_EQ(form(path, CQXPathName::kPlatform), "/a/b/report.final.pdf");
  EXPECT_EQ(form(path, CQXPathName::kBaseName), "report.final");
  EXPECT_EQ(form(path, CQXPathName::kExtension), "pdf");
  EXPECT_EQ(form(bare, CQXPathName::kExtension), "(none)");
  EXPECT_EQ(form(none, CQXPathName::kDisplay), "(none)");
  EXPECT_EQ(path.getParent().urlPath(), "/a/b");
  EXPECT_TRUE(path.isLocalPath());
  EXPECT_FALSE(none.isLocalPath());
  EXPECT_TRUE(none == CQXPathName());
  EXPECT_FALSE(none == path);
  CQXPathName copy = path;
  EXPECT_TRUE(copy == path);
  copy = bare;
  EXPECT_FALSE(copy == path);
}

TEST_F(Paths, AreRenamed) {
  const std::string file = folder + "/report.pdf";
  // A null name or extension leaves that part as it was. A path that is an existing folder is not
  // renamed but gets "*" as a name inside it, and a name without an extension gains none.
  const struct {
    std::string path;
    const char *name, *extension;
    std::string expected;
  } cases[] = {
      {file, nullptr, "txt", folder + "/report.txt"},      {file, "new", nullptr, folder + "/new.pdf"},
      {folder, nullptr, "pdf", folder + "/*.pdf"},         {file, nullptr, nullptr, file},
      {folder + "/bare", "new", nullptr, folder + "/new"},
  };
  for (const auto& c : cases) {
    CQXPathName path(c.path.c_str(), false);
    path.replaceParts(c.name, c.extension);
    EXPECT_EQ(path.urlPath(), c.expected);
  }
  // The two overloads treat the dot differently: the one for bytes puts its own in front of
  // ".pdf", the one for host texts does not double it.
  CQXPathName bytes(folder.c_str(), false), text(folder.c_str(), false);
  bytes.appendFile("x", ".pdf");
  text.appendFile(CQXText::ofUser("x").text(), ".pdf");
  EXPECT_EQ(bytes.getFilename(), "x..pdf");
  EXPECT_EQ(text.getFilename(), "x.pdf");
}

TEST_F(Paths, KnowPdfFiles) {
  // Kind 0 takes PDF, kind 1 takes FDF and kind 2 takes both. Checking the content comes on top of
  // the name: "d.txt" fails in spite of its PDF header, and the empty "c.pdf" passes by name
  // alone. Blank lines may precede the header.
  const struct {
    std::string name, content;
    bool byName[3], byContent[3];  // kinds 0, 1, 2
  } cases[] = {
      {"a.PDF", "\n\n%PDF-1.4\n", {true, false, true}, {true, false, true}},
      {"b.fdf", "%FDF-1.2\n", {false, true, true}, {false, true, true}},
      {"c.pdf", "", {true, false, true}, {false, false, false}},
      {"d.txt", "%PDF-1.4\n", {false, false, false}, {false, false, false}},
  };
  for (const auto& c : cases) {
    const CQXPathName path(write(c.name, c.content).c_str(), false);
    for (int kind = 0; kind < 3; ++kind) {
      EXPECT_EQ(path.isPDF(false, kind), c.byName[kind]) << c.name << kind;
      EXPECT_EQ(path.isPDF(true, kind), c.byContent[kind]) << c.name << kind;
    }
  }
  // Asking for the content of a file that does not exist answers no instead of failing.
  EXPECT_FALSE(CQXPathName((folder + "/missing.pdf").c_str(), false).isPDF(true, 0));
}

TEST_F(Paths, TemporaryFilesLieInAFolderOfTheirOwn) {
  HostFileSys system = nullptr;
  // The call also fills in the file system, which is needed to read the path and to destroy it
  // later. The original name is kept, accents included, so uniqueness has to come from the folder.
  const HostPath path = miCreateTempFile("/some/where/R\u00e9sum\u00e9.htm", &system);
  ASSERT_NE(path, nullptr);
  const CQXPathName name(path, system);
  const fs::path file = name.urlPath();
  EXPECT_EQ(file.filename(), "R\u00e9sum\u00e9.htm");
  EXPECT_TRUE(fs::is_empty(file.parent_path()));
  std::ofstream(file) << "x";
  // Removes the file together with its own folder, but must leave the shared folder above it.
  miDestroyTempFile(system, path);
  EXPECT_FALSE(fs::exists(file.parent_path()));
  EXPECT_TRUE(fs::exists(file.parent_path().parent_path()));
  // A path that ends in a slash has no file name to keep, so nothing is created.
  EXPECT_EQ(miCreateTempFile("folder/", &system), nullptr);
}

}  // namespace
