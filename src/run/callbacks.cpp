/*
 * Carries messages, progress, cancel requests and failures of a run to procedures that a client
 * has registered, and fetches message texts by their index. A coded message passes CheckCancel, is
 * built in a local buffer, and is remembered by TellFeedback before the client gets it.
 * AppendMessage and IterMessage extend that remembered text and send it through the ShowMessage
 * for plain text, which does not store it, so additions do not pile up. Client calls run under
 * HostGuarded.
 */
#include "run/callbacks.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <string>

#include "foundation/ping.h"
#include "run/quor_utils.h"
#include "run/session.h"

void zqStructDataCB::SetFeedbackCB(zqFeedbackProc proc, void* data, std::uint16_t flags) {
  m_feedbackProc = proc;
  m_feedbackData = data;
  m_feedbackFlags = flags;
}
void zqStructDataCB::SetProgressCB(zqProgressProc proc, std::int32_t mode, void* data) {
  m_progressProc = proc;
  m_progressMode = mode;
  m_progressData = data;
}
void zqStructDataCB::SetCancelCB(zqCancelProc proc, void* data) {
  m_cancelProc = proc;
  m_cancelData = data;
}
void zqStructDataCB::SetResourceCB(const char* name, zqResourceProc proc, void* data) {
  m_resourceName = name != nullptr ? name : "";
  m_resourceProc = proc;
  m_resourceData = data;
}
void zqStructDataCB::SetFailureCB(zqFailureProc proc, void* data) {
  m_failureProc = proc;
  m_failureData = data;
}
void zqStructDataCB::SetAnnotationCB(zqAnnotationProc proc, void* data) {
  m_annotationProc = proc;
  m_annotationData = data;
}

// Once the client has canceled, it is not asked again and the answer stays true.
bool zqStructDataCB::CheckCancel() {
  if (!m_canceled && m_cancelProc != nullptr) {
    HostGuarded([&] { m_canceled = m_cancelProc(m_cancelData) != 0; });
  }
  return m_canceled;
}

bool zqStructDataCB::TellFeedback(std::int32_t id, char* text) {
  // Remembered before the call, because the client gets the writable buffer itself.
  SetFeedbackData(id, text);
  if (m_feedbackProc != nullptr) HostGuarded([&] { m_feedbackProc(m_feedbackData, id, text); });
  return true;
}

bool zqStructDataCB::ShowMessage(std::uint32_t id, zqProgCode code, const char* detail) {
  if (CheckCancel()) return false;
  zqIterCB::ReinitCallback(m_tickId);
  char text[kMessageSize];
  SetFeedbackString(text, code, detail);
  return TellFeedback(static_cast<std::int32_t>(id), text);
}

bool zqStructDataCB::ShowMessage(std::uint32_t id, zqProgCode code, std::int32_t a, std::int32_t b) {
  if (CheckCancel()) return false;
  zqIterCB::ReinitCallback(m_tickId);
  char text[kMessageSize];
  SetFeedbackString(text, code, a, b);
  return TellFeedback(static_cast<std::int32_t>(id), text);
}

bool zqStructDataCB::ShowMessage(std::uint32_t id, const char* text) {
  if (CheckCancel()) return false;
  if (m_feedbackProc != nullptr) {
    // The client's procedure takes a writable text, so it gets a copy.
    std::string copy(text);
    HostGuarded([&] { m_feedbackProc(m_feedbackData, static_cast<std::int32_t>(id), copy.data()); });
  }
  return true;
}

// Shows nothing; the result just tells whether the run may go on.
bool zqStructDataCB::ShowKSMessage(std::uint32_t, const char*) { return !CheckCancel(); }

bool zqStructDataCB::AppendMessage(const char* text) {
  zqTmpStr<char> whole(m_text);
  whole += text;
  return ShowMessage(static_cast<std::uint32_t>(m_textId), static_cast<const char*>(whole));
}

void zqStructDataCB::SetFeedbackData(std::int32_t id, const char* text) {
  m_textId = id;
  m_text = text;
  m_heartbeat = 0;
}

// A detail "page 3" turns "Reading" into "Reading [page 3] ". Without a detail the text stays
// bare.
void zqStructDataCB::SetFeedbackString(char* buffer, zqProgCode code, const char* detail) {
  GetResourceStr(code, buffer);
  if (detail == nullptr) return;
  SL_SafeStrCat(buffer, " [");
  SL_SafeStrCat(buffer, detail);
  SL_SafeStrCat(buffer, "] ");
}

void zqStructDataCB::SetFeedbackString(char* buffer, zqProgCode code, std::int32_t a, std::int32_t b) {
  char format[kMessageSize];
  GetResourceStr(code, format);
  buffer[0] = 0;
  // A format of 496 characters or more gives an empty message, not a shortened one.
  if (std::strlen(format) < 496) formatMessage(buffer, kMessageSize, format, a, b);
}

char* zqStructDataCB::GetResourceStr(std::int32_t index, char* buffer) {
  buffer[0] = 0;
  if (m_resourceProc != nullptr) {
    HostGuarded([&] { m_resourceProc(m_resourceData, index, buffer); });
    // Ends the text whatever the client wrote, so every buffer passed in must hold kMessageSize
    // characters.
    buffer[kMessageSize - 1] = 0;
  } else {
    std::snprintf(buffer, kMessageSize, "<undefined %d>", index);
  }
  return buffer;
}

char* zqStructDataCB::GetResourceStr(zqConfCode code, char* buffer) {
  return GetResourceStr(stringIndex("IDS_CONF_OFFSET") + code, buffer);
}
char* zqStructDataCB::GetResourceStr(zqProgCode code, char* buffer) {
  return GetResourceStr(stringIndex("IDS_PROG_OFFSET") + code, buffer);
}
char* zqStructDataCB::GetResourceStr(zqWarnCode code, char* buffer) {
  return GetResourceStr(stringIndex("IDS_WARN_OFFSET") + code, buffer);
}
char* zqStructDataCB::GetResourceStr(zqErrCode code, char* buffer) {
  constexpr double kLowMemory = 1048576;
  // A shortage of documents or memory takes the place of the reported error, but never of a cancel
  // by the user.
  if (code != zqErrUserCancel &&
      (QuorUtils::NumberOfDocsLeft() == 0 || QuorUtils::GetMemoryLowPoint() < kLowMemory)) {
    code = zqErrOutOfMemory;
  }
  return GetResourceStr(stringIndex("IDS_ERR_OFFSET") + code, buffer);
}

void zqStructDataCB::IterMessage() {
  if (m_feedbackFlags == 0 || m_text.length() <= 10) return;
  static constexpr char dots[] = "       ...       ";
  // The start runs from 9 down to 0 and begins again. The window of eight characters thus moves
  // left over the pattern, and the dots seem to wander to the right. Start 9 ends on the last of
  // the 17 characters.
  const std::uint32_t from = 9 - m_heartbeat++ % 10;
  zqTmpStr<char> text(m_text);
  text += ' ';
  text.AppendStr(dots + from, 8);
  ShowMessage(static_cast<std::uint32_t>(m_textId), static_cast<const char*>(text));
}

bool zqStructDataCB::CheckPingTimer(bool force) {
  const double now = zqIterCB::TimeInMilliSecs() / 1000.0;
  // Lets a caller through at most about once a second; force skips the wait and also starts it
  // anew.
  if (!force && now - m_lastPing <= 1.0) return false;
  m_lastPing = now;
  return true;
}

void zqStructDataCB::CheckPctDone(std::int32_t done, std::int32_t total) {
  if (!CheckPingTimer(false)) return;
  // Rounds down to steps of five: 37 of 100 gives 20 * 37 / 100 = 7, shown as 35%. A total of 0
  // counts as 0%.
  const std::int64_t percent = total != 0 ? 5 * (std::int64_t{20} * done / total) : 0;
  char text[32];
  std::snprintf(text, sizeof text, " ... %d%%", static_cast<int>(std::clamp<std::int64_t>(percent, 0, 100)));
  AppendMessage(text);
}

void zqStructDataCB::ShowProgress(std::int32_t p1, std::int32_t t1, std::int32_t p2, std::int32_t t2,
                                  std::int32_t p3, std::int32_t t3) {
  if (m_progressProc == nullptr) return;
  const auto part = [](std::int64_t done, std::int32_t total) { return total != 0 ? done / total : 0; };
  std::int64_t document = part(std::int64_t{100} * p1, t1);
  std::int64_t page = part(std::int64_t{100} * p2, t2);
  std::int64_t step = part(std::int64_t{100} * p3, t3);
  // Mode 1 folds all into one number, mode 2 into two. In mode 1, 1 of 4, 1 of 2 and a step of 50%
  // give 25, 50 and 50; the step adds 25 to the page, and 75 / 4 adds 18 to the document, which
  // shows 43.
  if (m_progressMode <= 2) {
    page += part(step, t2);
    step = 0;
  }
  if (m_progressMode == 1) {
    document += part(page, t1);
    page = 0;
  }
  HostGuarded([&] {
    m_progressProc(m_progressData, static_cast<std::int32_t>(document), static_cast<std::int32_t>(page),
                   static_cast<std::int32_t>(step));
  });
}

void zqStructDataCB::NoteDifficultPage(zqFailureType type) {
  if (m_failureProc != nullptr) HostGuarded([&] { m_failureProc(type, m_failureData); });
}

std::int32_t zqStructDataCB::TimingInfoEnabled() {
  // Stays 0 when there is no session to ask.
  std::int32_t page = 0;
  if (zqSessionData* session = zqSession::GetSessionData(0))
    session->m_process.GetParameter("Enable Timing Statistics", page);
  return page;
}
