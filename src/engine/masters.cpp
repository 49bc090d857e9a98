// Masters: the pages of a tagged template. A document made after the template takes its structure from them.

#include <cstring>
#include <string>

#include "engine/struct_data.h"
#include "foundation/path.h"
#include "model/page.h"
#include "model/quark.h"
#include "run/session.h"

// The template is processed and closed before the document is opened, so the two are not open
// together.
bool zqStructData::OpenFileAndTemplate(const char* path, const char* templatePath, char* error) {
  if (path == nullptr || templatePath == nullptr || std::strcmp(path, templatePath) == 0)
    return SetError(error, errCode("IDS_ERR_PROCESS_TEMPLATE"));
  if (OpenFile(templatePath, error) == nullptr) return SetError(error, errCode("IDS_ERR_OPEN_TEMPLATE"));
  const bool good = ProcessTemplate(error);
  // Closing stands first, so it also follows a failed ProcessTemplate, and then gets no error
  // buffer, which keeps the earlier message.
  return CloseFile(good ? error : nullptr) && good && OpenFile(path, error) != nullptr;
}

// Takes the pages of the open template through a reload pass, one by one. Table modes are refused
// before anything is initialized.
bool zqStructData::ProcessTemplate(char* error) {
  ShowProgress(0, 1, 0, 1, 0, 1);
  const int32_t mode = m_session != nullptr ? m_session->m_process.m_mode : -1;
  if (mode == zqModeTable || mode == zqModeTableCells)
    return SetError(error, errCode("IDS_ERR_PROCESS_TEMPLATE"));
  bool good = InitializeDocInt(true, error);
  // A failed InitializeDocInt skips the pages, yet FinalizeDoc still runs, as it stands left of
  // its &&.
  good = good && Guarded(error, errCode("IDS_ERR_PROCESS_TEMPLATE"), nullptr, [&] {
           const zqKSPassType pass = mode == zqModeForm ? zqPassFormReload : zqPassStandardReload;
           const int32_t count = HostDocGetPageCount(m_doc);
           for (int32_t index = 0; index < count; ++index) {
             zqPage* page = nullptr;
             // The chain stops at the first failing step, so a page that did not load reaches
             // neither the pass nor its finalizing.
             if (!InitializePagePass(page, index, error) || !PerformPass(error, page, pass) ||
                 !FinalizePagePass(page, index, true, false, error)) {
               return false;
             }
           }
           return true;
         });
  // A message that is there already stays.
  good = FinalizeDoc(false, good ? error : nullptr) && good;
  ShowProgress(1, 1, 0, 1, 0, 1);
  return good;
}

// With the parameter at 0 the master is exported by its id without a path, and the session is not
// touched. Otherwise a session is needed, for the folder and name of the file.
bool zqStructData::SaveMaster(zqPage* page, int32_t index, char*) {
  const auto id = static_cast<uint32_t>(index);
  if (Parameter("Save Quarks to File") == 0) return zqCSQ::ExportObject(nullptr, page, id);
  const zqDocSession& document = m_session->m_doc;
  std::string name = static_cast<const char*>(document.m_fileName);
  constexpr size_t extension = 4;
  if (name.size() < extension) return false;
  // The last four characters give way: form.pdf with index 3 becomes form-3.csq.
  name.replace(name.size() - extension, extension, "-" + std::to_string(index) + ".csq");
  return zqCSQ::ExportObject(zqJoinPath(static_cast<const char*>(document.m_folder), name).c_str(), page, id);
}

// The index becomes an id by the same cast as in SaveMaster, so both agree on the master meant.
bool zqStructData::ExistMaster(int32_t index) { return zqCSQ::ExistObject(static_cast<uint32_t>(index)); }
bool zqStructData::FreeMaster(int32_t index) { return zqCSQ::RemoveObject(static_cast<uint32_t>(index)); }
bool zqStructData::FreeAllMasters() { return zqCSQ::RemoveAllObjects(); }
