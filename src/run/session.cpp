/*
 * Owns the live sessions and points to the one that is current. NewSession adds one and switches
 * to it; the former one stays alive, and its id goes back to the caller, who can hand it to
 * FreeSession to return there. Page windows and serial numbers are looked up through the current
 * session and give null or 0 without one.
 */
#include "run/session.h"

#include <algorithm>
#include <memory>
#include <vector>

zqSessionData* zqSession::m_sessionData = nullptr;

namespace {
std::vector<std::unique_ptr<zqSessionData>> live;
}

zqSessionData* zqSession::NewSession(std::uint32_t& newId, std::uint32_t& previousId) {
  previousId = m_sessionData != nullptr ? m_sessionData->m_id : 0;
  newId = 0;
  // Takes the lowest free id, so ids are used again: with 1 and 3 alive the next is 2.
  std::uint32_t id = 1;
  while (std::any_of(live.begin(), live.end(), [id](const auto& s) { return s->m_id == id; })) ++id;
  live.push_back(std::make_unique<zqSessionData>(id));
  m_sessionData = live.back().get();
  newId = id;
  return m_sessionData;
}

bool zqSession::FreeSession(std::uint32_t id, std::uint32_t restoreId) {
  const std::uint32_t index = GetSessionIndex(id);
  if (index == 0) return false;
  auto& slot = live[index - 1];
  if (m_sessionData == slot.get()) m_sessionData = nullptr;
  // Out of the table first: what its destructor frees may look for its session.
  auto gone = std::move(slot);
  // The last entry fills the gap, so table places change while pointers to the other sessions stay
  // good.
  slot = std::move(live.back());
  live.pop_back();
  gone.reset();
  // SetSession refuses while another session is current, so false can also come after the session
  // is already gone.
  return restoreId == 0 || SetSession(restoreId);
}

bool zqSession::SetSession(std::uint32_t id) {
  if (m_sessionData != nullptr) return false;
  const std::uint32_t index = id != 0 ? GetSessionIndex(id) : 0;
  m_sessionData = index != 0 ? live[index - 1].get() : nullptr;
  return m_sessionData != nullptr;
}

bool zqSession::EndSession(std::uint32_t id) {
  if (m_sessionData == nullptr || (id != 0 && id != m_sessionData->m_id)) return false;
  // The session stays in the table and can be made current again.
  m_sessionData = nullptr;
  return true;
}

zqSessionData* zqSession::GetSessionData(std::uint32_t id) {
  if (id == 0 || (m_sessionData != nullptr && m_sessionData->m_id == id)) return m_sessionData;
  const std::uint32_t index = GetSessionIndex(id);
  return index != 0 ? live[index - 1].get() : nullptr;
}

std::uint32_t zqSession::GetSessionIndex(std::uint32_t id) {
  if (id == 0) {
    if (m_sessionData == nullptr) return 0;
    id = m_sessionData->m_id;
  }
  const auto it = std::find_if(live.begin(), live.end(), [id](const auto& s) { return s->m_id == id; });
  return it != live.end() ? static_cast<std::uint32_t>(it - live.begin()) + 1 : 0;
}

zqPageWindow* zqSession::GetPageWindow(std::int32_t page) {
  return m_sessionData != nullptr ? m_sessionData->m_page.GetPageWindow(page) : nullptr;
}

void zqSession::ResetSerialNum(zqSerialNumType type, std::uint32_t value) {
  if (m_sessionData != nullptr) m_sessionData->m_process.m_serials[type] = value;
}

std::uint32_t zqSession::SerialNumCount(zqSerialNumType type) {
  return m_sessionData != nullptr ? m_sessionData->m_process.m_serials[type] : 0;
}

std::uint32_t zqSession::NewSerialNum(zqSerialNumType type) {
  // Counts up first, so after a reset to 0 the first number is 1.
  return m_sessionData != nullptr ? ++m_sessionData->m_process.m_serials[type] : 0;
}
