/*
 * Opens, saves and closes the document that the engine works on, and derives file names from it.
 * The handle lives in m_doc: OpenFile fills it, SaveFile writes it and then always goes through
 * CloseFile, which empties it. Host calls that can fail run within HostGuarded, so results are
 * preset to failure and read afterwards. An initialised document must be finalized before its
 * handle is replaced or closed.
 */
#include <string>

#include "engine/struct_data.h"
#include "foundation/path.h"
#include "foundation/ping.h"
#include "foundation/utf8.h"
#include "host/support.h"
#include "host/viewer.h"
#include "run/session.h"

namespace {

constexpr int8_t kSaveFlags = 37;
constexpr int32_t kPermissionDenied = 39;  // the host's code for a file that may not be opened

// Sets the total against which SaveSetCurrValue measures progress.
void SetDuration(int32_t duration, void* engine) {
  if (engine != nullptr) static_cast<zqStructData*>(engine)->m_saveDuration = duration;
}

void SaveSetCurrValue(int32_t value, void* engine) {
  if (engine == nullptr) return;
  auto& callbacks = *static_cast<zqStructData*>(engine);
  callbacks.CheckPctDone(value, callbacks.m_saveDuration);
}

// Lets a cancelled run stop the host in the middle of a save. Without an engine it does not ask to
// stop.
HostBool CheckForShutdown(void* engine) {
  return engine != nullptr && static_cast<zqStructData*>(engine)->CheckCancel();
}

}  // namespace

HostDoc zqStructData::OpenFile(const char* path, char* error) {
  if (path == nullptr) path = "";
  // Only the last part of the path is shown in the message.
  const char* const name = path + zqNameInPath(path);
  if (!ShowMessage(1, progCode("IDS_PROG_OPEN_FILE"), name)) {
    SetError(error, zqErrUserCancel);
    return nullptr;
  }
  // The old document is finalized while m_doc still refers to it. The null buffer keeps its
  // messages out of this call's error.
  if (HasStatus(zqStateDocOpen)) FinalizeDoc(true, nullptr);
  int32_t code = 0;
  // Cleared first, so that a host failure inside the guard leaves null and not the previous
  // document.
  m_doc = nullptr;
  HostGuarded([&] { m_doc = QuorUtils::Open(path, &code); });
  if (m_doc == nullptr) {
    SetError(error,
             code == kPermissionDenied ? errCode("IDS_ERR_PERMIT_OPEN") : errCode("IDS_ERR_OPEN_FILE"));
    return nullptr;
  }
  // Without a session the document is still returned, but no file information is kept and
  // zqStateFileOpen stays unset.
  if (m_session != nullptr) {
    zqTmpStr<char> folder, file;
    ExtractPathAndName(path, folder, file);
    m_session->m_doc.SetFileInfo(folder, file);
    SetStatus(zqStateFileOpen, true);
  }
  return m_doc;
}

// Once a session exists, every way out leads through CloseFile, even after a cancel or a failed
// save.
bool zqStructData::SaveFile(const char* path, char* error) {
  const zqErrCode failure = errCode("IDS_ERR_SAVE_FILE");
  if (m_session == nullptr) return SetError(error, failure);
  bool good = true;
  const bool finished = HostGuarded([&] {
    // The host calls from within the save; the moving dots would mix with its percentages.
    zqIterCB::ActivateCallback(m_tickId, false);
    if (!ShowMessage(1, progCode("IDS_PROG_SAVE_FILE"), nullptr)) good = SetError(error, zqErrUserCancel);
    HostProgressMonitor monitor{};
    monitor.size = sizeof monitor;
    // Without feedback the monitor's procedures stay null and the host reports no progress to the
    // engine.
    if (m_feedbackFlag != 0) {
      monitor.setDuration = &HostProc<&SetDuration>::call;
      monitor.setValue = &HostProc<&SaveSetCurrValue>::call;
      // A provisional total, used until the host calls SetDuration: a value of 50 then counts as
      // half.
      m_saveDuration = 100;
      CheckPingTimer(true);
    }
    if (!good) return;
    const bool newVersion = HostDocGetVersion(m_doc) > 5;
    const bool third = (m_session->m_process.m_options & 0x40) != 0;
    // The engine is handed over twice, as data for the progress procedures and for
    // CheckForShutdown. Both cast it back to zqStructData.
    good = QuorUtils::SaveExt(m_doc, path, kSaveFlags, false, newVersion, third, &monitor, this,
                              reinterpret_cast<void*>(&HostProc<&CheckForShutdown>::call), this) ||
           SetError(error, failure);
  });
  // An interrupted guard may have left good at true, so the failure is set here.
  if (!finished) good = SetError(error, failure);
  zqIterCB::ActivateCallback(m_tickId, true);
  // CloseFile stands first because && would otherwise skip it after a failed save.
  return CloseFile(error) && good;
}

bool zqStructData::CloseFile(char* error) {
  const zqErrCode failure = errCode("IDS_ERR_CLOSE_FILE");
  // What is still held of the document cannot be let go of once it is closed.
  if (HasStatus(zqStateDocOpen)) FinalizeDoc(true, nullptr);
  // A cancel here changes only the answer; the file is closed all the same.
  bool good = ShowMessage(1, progCode("IDS_PROG_CLOSE_FILE"), nullptr) || SetError(error, zqErrUserCancel);
  bool closed = false;
  HostGuarded([&] { closed = QuorUtils::Close(m_doc); });
  m_doc = nullptr;
  // A failed close is reported only if there was no cancel, whose message would be overwritten.
  if (!closed && good) good = SetError(error, failure);
  SetStatus(zqStateFileOpen, false);
  return good;
}

// Asks the host for folder and name unless both are already known, as they are after OpenFile.
void zqStructData::GenerateFileInfo() {
  if (m_session == nullptr) return;
  zqDocSession& session = m_session->m_doc;
  if (session.m_folder.length() > 0 && session.m_fileName.length() > 0) return;
  const HostFile file = HostDocGetFile(m_doc);
  if (file == nullptr) return;
  const HostFileSys system = HostFileGetFileSys(file);
  const HostPath path = HostFileAcquirePath(file);
  if (void* const spec = HostPathGetSpec(system, path, HostAtomFromString("WinUnicodePath"))) {
    std::wstring wide;
    for (const auto* unit = static_cast<const uint16_t*>(spec); *unit != 0; ++unit)
      wide += static_cast<wchar_t>(*unit);
    // The last byte is kept out of the conversion, so the zero it starts with ends the text.
    char text[1024] = "";
    UnicodeToUTF8(text, sizeof text - 1, wide.c_str());
    zqTmpStr<char> folder, name;
    ExtractPathAndName(text, folder, name);
    session.SetFileInfo(folder, name);
    HostPathFreeSpec(spec);
  }
  HostPathRelease(system, path);
}

// Replaces what follows the last dot: "a.b.pdf" gives "a.b_eta.txt". A name without a dot is kept
// whole, since rfind then answers npos.
bool zqStructData::GetTimingFileName(zqTmpStr<char>& name) const {
  if (m_session == nullptr) return false;
  const zqDocSession& session = m_session->m_doc;
  if (session.m_folder.length() == 0 || session.m_fileName.length() == 0) return false;
  const std::string file = static_cast<const char*>(session.m_fileName);
  const std::string path =
      zqJoinPath(static_cast<const char*>(session.m_folder), file.substr(0, file.rfind('.')) + "_eta.txt");
  name = path.c_str();
  return true;
}

bool zqStructData::GetFileAndLog(zqTmpStr<char>& documentPath, zqTmpStr<char>& documentName,
                                 zqTmpStr<char>& reportPath, zqTmpStr<char>& reportHtml) const {
  const auto text = [](const char* s) { return s != nullptr ? s : ""; };
  documentPath = text(m_documentPath);
  documentName = text(m_documentName);
  reportPath = text(m_reportPath);
  std::string html = text(m_reportPath);
  // Exchanges the last three characters without looking for a dot, so "run.txt" becomes "run.htm".
  // Shorter paths stay as they are.
  if (html.size() > 2) html.replace(html.size() - 3, 3, "htm");
  reportHtml = html.c_str();
  return true;
}
