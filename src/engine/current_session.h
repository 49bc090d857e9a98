#pragma once
#include "run/session.h"

/// Makes a run's session the current one for as long as it lives.
class zqCurrentSession {
 public:
  explicit zqCurrentSession(uint32_t id) : m_before(Switch(id)) {}
  ~zqCurrentSession() { Switch(m_before); }
  zqCurrentSession(const zqCurrentSession&) = delete;
  zqCurrentSession& operator=(const zqCurrentSession&) = delete;

  uint32_t Before() const { return m_before; }

 private:
  /// Answers the id of the session that was current, 0 for none.
  static uint32_t Switch(uint32_t id) {
    const zqSessionData* const current = zqSession::GetSessionData();
    const uint32_t before = current != nullptr ? current->m_id : 0;
    if (before != id) {
      zqSession::EndSession(0);
      zqSession::SetSession(id);
    }
    return before;
  }

  const uint32_t m_before;
};
