/*
 * Reports on one node of the run, which must be either a model object or a zqSpied. CallSpy first
 * applies the page and call limits, then leaves the report to the session or appends it itself to
 * a text file beside the document. True also stands for a report that the limits skipped.
 */
#include <cstdio>
#include <memory>
#include <string>

#include "engine/ks.h"
#include "engine/spied.h"
#include "foundation/path.h"
#include "model/cso.h"
#include "run/session.h"

bool zqKS::CallSpy(zqDblListNode* node) {
  auto* const object = dynamic_cast<zqCSO*>(node);
  auto* const other = dynamic_cast<zqSpied*>(node);
  if ((object == nullptr) == (other == nullptr)) return false;

  const int32_t page = PageIndex();
  if (other != nullptr || object->IsOfType(zqTypePage)) {
    int32_t skip = 0, show = 0;
    GetParameter("Spy Skip Pages", skip);
    GetParameter("Spy Show Pages", show);
    // With skip 2 and show 3 the page indices 2, 3 and 4 pass; show 0 sets no upper end. Requests
    // turned away here do not reach NumSpyCalls.
    if (page < skip || (show != 0 && page >= int64_t{skip} + show)) return true;
  }
  if (m_session == nullptr) return true;
  zqProcessSession& run = m_session->m_process;
  int32_t skipTimes = 0, timeout = -1;
  GetParameter("Spy Skip Times", skipTimes);
  GetParameter("Spy Timeout", timeout);
  const int64_t call = run.NumSpyCalls(true);
  if (call < skipTimes) return true;
  if (timeout >= 0) return zqProcessSession::CallSpy(node);

  const std::string folder = static_cast<const char*>(m_session->m_doc.m_folder);
  std::string name = static_cast<const char*>(m_session->m_doc.m_fileName);
  if (folder.empty() || name.empty()) return false;
  name = name.substr(0, name.rfind('.')) + "_spy.txt";
  // Here call is at least skipTimes, so equality marks the first report, which empties the file:
  // with skipTimes 3, call 3 writes and call 4 appends.
  const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(
      std::fopen(zqJoinPath(folder, name).c_str(), call <= skipTimes ? "w" : "a"), &std::fclose);
  if (file == nullptr) return false;

  const std::string rule(50, '-');
  const std::string indent(22, ' ');
  if (run.CheckNewSpyPage(page)) {
    const bool document = object != nullptr && object->IsOfType(zqTypeDocument);
    std::fprintf(file.get(), "%s\n%s%s\n", rule.c_str(), indent.c_str(),
                 document ? "Document" : ("Page " + std::to_string(page + 1)).c_str());
  }

  zqTmpStr<char> text;
  zqTmpStr<wchar_t> wide;
  if (other != nullptr) {
    other->GetInfo(text, zqAllTypes);
  } else if (object->IsOfType(zqTypePage)) {
    object->WritePageStructure(text, wide, zqAllTypes, timeout == -2, 0, 0);
  } else {
    object->WriteDocStructure(text, wide, timeout == -2, 0);
  }
  std::string lines;
  for (int32_t i = 0; i < text.length(); ++i) {
    if (text[i] != '\r' || text[i + 1] != '\n') lines += text[i];
  }
  // Flushing brings a failed write to light, since the result of fclose is dropped.
  return std::fprintf(file.get(), "%s\n\n%s\n", rule.c_str(), lines.c_str()) >= 0 &&
         std::fflush(file.get()) == 0;
}
