/*
 * Builds small PDF files in memory and opens them through the host's calls, so that a test states
 * just the objects it is about. onePage gives the three objects of a minimal document, writtenPdf
 * lays them out with a matching cross-reference table, and OpenDocument opens those bytes and
 * closes the document with its scope. An object's number is its place in the vector plus one, so
 * what a test adds behind the three of onePage begins at 4.
 */
#pragma once
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <string_view>
#include <vector>

#include "headless/install.h"
#include "host/frame.h"
#include "host/page_holder.h"

/// A PDF file made of the given objects, numbered from 1; object 1 is the catalogue.
inline std::string writtenPdf(const std::vector<std::string>& objects, const std::string& trailer = {}) {
  std::string file = "%PDF-1.7\n";
  // Entry 0 is the head of the list of free objects, which the format demands. For it the size
  // below is one more than the number of objects.
  std::string table = "0000000000 65535 f \n";
  for (std::size_t i = 0; i < objects.size(); ++i) {
    char entry[32];
    // The length of the file so far is where this object will begin, so it must be taken before
    // the object is appended: the first one lies at 9, right behind the header. An entry has to be
    // 20 bytes long, hence the blank before the line break.
    std::snprintf(entry, sizeof entry, "%010zu 00000 n \n", file.size());
    table += entry;
    file += std::to_string(i + 1) + " 0 obj\n" + objects[i] + "\nendobj\n";
  }
  const std::string start = std::to_string(file.size());
  const std::string size = std::to_string(objects.size() + 1);
  return file + "xref\n0 " + size + "\n" + table + "trailer\n<< /Root 1 0 R /Size " + size + " " + trailer +
         " >>\nstartxref\n" + start + "\n%%EOF\n";
}

/// One page without content: objects 1 (catalogue, with the entries given), 2 (page tree) and 3 (page).
inline std::vector<std::string> onePage(const std::string& catalogue = {}, const std::string& page = {}) {
  return {"<< /Type /Catalog /Pages 2 0 R " + catalogue + " >>", "<< /Type /Pages /Kids [3 0 R] /Count 1 >>",
          "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 200 100] " + page + " >>"};
}

/// An open document that closes with the test's scope. The tables are installed.
class OpenDocument {
 public:
  explicit OpenDocument(HostDoc opened) : doc(opened) { headless::installTables(); }
  explicit OpenDocument(const std::vector<std::string>& objects)
      : OpenDocument(headless::openMemory(writtenPdf(objects))) {}
  ~OpenDocument() { headless::closeDocument(doc); }
  // A copy would close the same document a second time.
  OpenDocument(const OpenDocument&) = delete;
  OpenDocument& operator=(const OpenDocument&) = delete;

  HostObjDoc store() const { return HostDocGetObjDoc(doc); }
  ObxObj object(int number) const { return HostObjDocGetObjByID(store(), number); }

  const HostDoc doc;
};

inline HostAtom name(const char* text) { return HostAtomFromString(text); }
inline ObxObj entry(ObxObj dict, const char* key) { return HostDictGet(dict, name(key)); }
inline bool isNull(ObxObj object) { return HostObjGetType(object) == kHostNull; }

/// A folder of the test's own, removed with it.
class ScratchFolder {
 public:
  ScratchFolder() {
    std::string pattern = (std::filesystem::temp_directory_path() / "headless-XXXXXX").string();
    // mkdtemp writes the name it chose over the six X in place, so the path is taken from the
    // pattern only afterwards.
    if (mkdtemp(pattern.data()) == nullptr) throw std::runtime_error("no folder for the test");
    path_ = pattern;
  }
  ~ScratchFolder() { std::filesystem::remove_all(path_); }
  ScratchFolder(const ScratchFolder&) = delete;
  ScratchFolder& operator=(const ScratchFolder&) = delete;

  std::string file(const std::string& leaf) const { return (path_ / leaf).string(); }
  std::size_t count() const {
    // Counts what lies directly in the folder; a folder within it counts as one.
    return static_cast<std::size_t>(std::distance(std::filesystem::directory_iterator(path_), {}));
  }

 private:
  std::filesystem::path path_;
};

inline std::string bytesOf(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  // A file that cannot be opened gives an empty string, as an empty one does.
  return {std::istreambuf_iterator<char>(file), {}};
}
