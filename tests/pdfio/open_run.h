#pragma once
#include <string>
#include <vector>

#include "host/atoms.h"
#include "pdfio/cso_attr.h"
#include "pdfio/pdf_data.h"
#include "run/session.h"
#include "tests/headless/written_pdf.h"

/// A document and a run over it, set up as the engine does it. Engine is the part of page import and export
/// that a test is about. The first page is current.
template <class Engine>
class OpenRun : public Engine {
 public:
  explicit OpenRun(const std::vector<std::string>& objects)
      : OpenRun(headless::openMemory(writtenPdf(objects))) {}
  explicit OpenRun(HostDoc opened) : document(opened) {
    VylQXAtomsInit();
    this->m_session = zqSession::NewSession(m_id, m_previous);
    this->m_doc = document.doc;
    this->m_objDoc = document.store();
    this->m_catalog = HostObjDocGetRoot(this->m_objDoc);
    this->SetPageAspects(0, false);
  }
  ~OpenRun() override { zqSession::FreeSession(m_id, m_previous); }

  const OpenDocument document;

 private:
  std::uint32_t m_id = 0, m_previous = 0;
};

/// One page of this size, and further objects from number 4 on.
inline std::vector<std::string> pageOf(int width, int height, const std::vector<std::string>& more = {},
                                       const std::string& entries = {}) {
  auto objects = onePage();
  objects[2] = "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 " + std::to_string(width) + " " +
               std::to_string(height) + "] " + entries + " >>";
  objects.insert(objects.end(), more.begin(), more.end());
  return objects;
}

/// The object as a PDF file has it.
inline std::string written(ObxObj object) { return headless::toLibrary(object).unparseResolved(); }
