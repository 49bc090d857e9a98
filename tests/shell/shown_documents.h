/*
 * Builds small PDF files for the shell tests, shows them in the headless viewer and stands in for
 * the user there. Bytes from pagesWith go into a ShownFile, which writes them to disk and keeps
 * document and view open for as long as it lives. NotingUser meanwhile records messages and
 * reports for the test to read.
 */
#pragma once
#include "headless/viewer/viewer.h"
#include "tests/headless/written_pdf.h"

/// A user who notes what they are told.
struct NotingUser : headless::User {
  NotingUser() { headless::setUser(this); }
  // Leaves no user at all instead of the one before, so two of these must not overlap in life.
  ~NotingUser() override { headless::setUser(nullptr); }
  std::int32_t answer(const Message& message) override {
    told.push_back(message.text);
    icons.push_back(message.icon);
    return 1;
  }
  void report(const std::string& path) override { reports.push_back(path); }
  bool canceled() override { return cancels && cancels(); }

  std::vector<std::string> told, reports;
  std::vector<std::int32_t> icons;
  std::function<bool()> cancels;
};

/// A file with a page of 300 by 400 points for each content; /F1 is a font.
inline std::string pagesWith(const std::vector<std::string>& contents, const std::string& catalogue = {}) {
  std::vector<std::string> objects = {"<< /Type /Catalog /Pages 2 0 R " + catalogue + " >>", ""};
  std::string kids;
  for (const std::string& content : contents) {
    // Object numbers start at 1: the catalogue is 1 and the page tree 2, so the first content gets
    // page 3 and stream 4, the second 5 and 6.
    kids += std::to_string(objects.size() + 1) + " 0 R ";
    objects.push_back(
        "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 300 400] /Contents " +
        std::to_string(objects.size() + 2) +
        " 0 R /Resources << /Font << /F1 << /Type /Font /Subtype /Type1 /BaseFont /Helvetica >> >> >> >>");
    objects.push_back("<< /Length " + std::to_string(content.size()) + " >>\nstream\n" + content +
                      "\nendstream");
  }
  objects[1] = "<< /Type /Pages /Kids [" + kids + "] /Count " + std::to_string(contents.size()) + " >>";
  return writtenPdf(objects);
}

inline const std::string kWords = "BT /F1 12 Tf 20 350 Td (Some words on a page.) Tj ET ";

/// A file that is open in the viewer, and the active one.
struct ShownFile {
  ShownFile(const std::string& path, const std::string& bytes) {
    // The temporary stream is closed at the end of this statement, so the bytes are written out
    // before the document is opened.
    std::ofstream(path) << bytes;
    doc = headless::openDocument(path);
    view = headless::openView(doc);
  }
  ~ShownFile() {
    headless::closeView(headless::viewOf(doc));
    headless::closeDocument(doc);
  }
  ShownFile(const ShownFile&) = delete;
  ShownFile& operator=(const ShownFile&) = delete;

  HostDoc doc;
  HostViewDoc view;
};
