#pragma once
#include <cstdint>

#include "foundation/tmpstr.h"
#include "run/messages.h"

enum zqFailureType : std::int32_t {};

using zqFeedbackProc = void (*)(void* data, std::int32_t id, char* text);
using zqProgressProc = void (*)(void* data, std::int32_t document, std::int32_t page, std::int32_t step);
using zqCancelProc = std::uint16_t (*)(void* data);
using zqResourceProc = void (*)(void* data, std::int32_t index, char* buffer);
using zqFailureProc = void (*)(zqFailureType, void* data);
using zqAnnotationProc = void (*)(void*, void*);

/// How a run talks to whoever started it: plain procedures for progress texts, percentages, cancelling and
/// the texts of the string table. A base of the engine object. Everything is called inside a host frame; a
/// host error in a procedure is recorded and otherwise ignored.
class zqStructDataCB {
 public:
  void SetFeedbackCB(zqFeedbackProc proc, void* data, std::uint16_t flags);
  /// Mode 1 shows one bar, 2 two bars, 3 and above three.
  void SetProgressCB(zqProgressProc proc, std::int32_t mode, void* data);
  void SetCancelCB(zqCancelProc proc, void* data);
  void SetResourceCB(const char* name, zqResourceProc proc, void* data);
  void SetFailureCB(zqFailureProc proc, void* data);
  void SetAnnotationCB(zqAnnotationProc proc, void* data);

  /// Once the caller has cancelled, the answer stays true and nobody is asked again.
  bool CheckCancel();
  bool IsCanceled() const { return m_canceled; }

  // These answer false, and show nothing, when the run is cancelled.
  bool ShowMessage(std::uint32_t id, zqProgCode code, const char* detail);
  bool ShowMessage(std::uint32_t id, zqProgCode code, std::int32_t a, std::int32_t b);
  bool ShowMessage(std::uint32_t id, const char* text);
  bool ShowKSMessage(std::uint32_t id, const char* name);
  bool AppendMessage(const char* text);
  void SetFeedbackData(std::int32_t id, const char* text);
  bool TellFeedback(std::int32_t id, char* text);
  void SetFeedbackString(char* buffer, zqProgCode code, const char* detail);
  void SetFeedbackString(char* buffer, zqProgCode code, std::int32_t a, std::int32_t b);

  /// The text of a message in a buffer of kMessageSize bytes; "<undefined n>" without a caller's string
  /// table.
  char* GetResourceStr(std::int32_t index, char* buffer);
  char* GetResourceStr(zqConfCode code, char* buffer);
  char* GetResourceStr(zqProgCode code, char* buffer);
  char* GetResourceStr(zqWarnCode code, char* buffer);
  char* GetResourceStr(zqErrCode code, char* buffer);

  /// The heartbeat: three dots that wander behind the current text.
  void IterMessage();
  bool CheckPingTimer(bool force);
  void CheckPctDone(std::int32_t done, std::int32_t total);
  void ShowProgress(std::int32_t p1, std::int32_t t1, std::int32_t p2, std::int32_t t2, std::int32_t p3,
                    std::int32_t t3);
  void NoteDifficultPage(zqFailureType type);
  /// The page whose steps are timed, from 1; negative for all pages, 0 for none.
  static std::int32_t TimingInfoEnabled();

  std::uint32_t m_tickId = 0;       ///< The engine's registration in zqIterCB.
  std::int32_t m_saveDuration = 0;  ///< How long the host said that saving takes.

  zqAnnotationProc AnnotationProc() const { return m_annotationProc; }
  void* AnnotationData() const { return m_annotationData; }
  const zqTmpStr<char>& ResourceName() const { return m_resourceName; }

 private:
  zqTmpStr<char> m_text;
  std::int32_t m_textId = 0;
  std::uint32_t m_heartbeat = 0;
  zqAnnotationProc m_annotationProc = nullptr;
  void* m_annotationData = nullptr;
  zqCancelProc m_cancelProc = nullptr;
  void* m_cancelData = nullptr;
  bool m_canceled = false;
  zqFeedbackProc m_feedbackProc = nullptr;
  void* m_feedbackData = nullptr;
  std::uint16_t m_feedbackFlags = 0;
  zqProgressProc m_progressProc = nullptr;
  void* m_progressData = nullptr;
  std::int32_t m_progressMode = 0;
  zqTmpStr<char> m_resourceName;
  zqResourceProc m_resourceProc = nullptr;
  void* m_resourceData = nullptr;
  double m_lastPing = 0;
  zqFailureProc m_failureProc = nullptr;
  void* m_failureData = nullptr;
};
