#pragma once
#include "run/doc_session.h"
#include "run/page_session.h"
#include "run/process_session.h"

/// The state of one run. Every object of a run finds it through zqSession and may keep the pointer.
class zqSessionData {
 public:
  explicit zqSessionData(std::uint32_t id) : m_id(id) {}
  zqSessionData(const zqSessionData&) = delete;
  zqSessionData& operator=(const zqSessionData&) = delete;

  zqDocSession m_doc;
  zqPageSession m_page;
  zqProcessSession m_process;
  const std::uint32_t m_id;
};

/// The one access point to the state of the current run. Several runs may be alive; one at a time is current.
class zqSession {
 public:
  /// Makes a new session the current one. previousId is 0 when none was.
  static zqSessionData* NewSession(std::uint32_t& newId, std::uint32_t& previousId);
  /// Ends a session's life and, with a restoreId, makes that one current again.
  static bool FreeSession(std::uint32_t id, std::uint32_t restoreId);
  /// Refuses while a session is current: EndSession comes first.
  static bool SetSession(std::uint32_t id);
  /// Id 0 ends whatever session is current.
  static bool EndSession(std::uint32_t id);
  /// Id 0 is the current one; null when there is none.
  static zqSessionData* GetSessionData(std::uint32_t id = 0);
  /// The place in the table, counted from 1; 0 when unknown.
  static std::uint32_t GetSessionIndex(std::uint32_t id);

  static zqPageWindow* GetPageWindow(std::int32_t page = -1);
  static void ResetSerialNum(zqSerialNumType type, std::uint32_t value);
  static std::uint32_t SerialNumCount(zqSerialNumType type);
  static std::uint32_t NewSerialNum(zqSerialNumType type);

 private:
  static zqSessionData* m_sessionData;
};
