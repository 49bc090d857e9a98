/*
 * Keeps the run of neighbouring pages held in memory and, for each page, numbered tables of its
 * layers and clips. The session grows and shrinks only at its two ends, so a page is found by its
 * distance from the first. Inside a page, ids are positions counted from 1, and a map beside each
 * table leads from handle to id; the two must be emptied together.
 */
#include "run/page_session.h"

#include <algorithm>

#include "run/layers_seen.h"

std::uint32_t zqPageWindow::GetOptionalContentID(HostOCMD membership, bool on) {
  if (membership == nullptr) return 0;
  // The new id is the old size plus one, which matches the position in m_layers. A membership seen
  // before keeps its id and its first on value.
  const auto [it, added] = m_layerIds.try_emplace(membership, OptionalContentCount() + 1);
  if (added) m_layers.push_back({membership, on});
  zqLayersSeen = true;
  return it->second;
}

HostOCMD zqPageWindow::GetOCMD(std::uint32_t id) const {
  return id >= 1 && id <= m_layers.size() ? m_layers[id - 1].membership : nullptr;
}

bool zqPageWindow::GetOCOn(std::uint32_t id) const {
  // Id 0, content in no layer, counts as on; an id beyond the table counts as off.
  return id == 0 || (id <= m_layers.size() && m_layers[id - 1].on);
}

void zqPageWindow::ResetOptionalContentIDs() {
  m_layers.clear();
  m_layerIds.clear();
}

std::uint32_t zqPageWindow::AddToClipCache(HostClip clip, const zqOutline& outline) {
  if (clip == nullptr) return 0;
  m_clips.push_back({outline.GetRect(), outline, clip});
  const auto id = static_cast<std::uint32_t>(m_clips.size());
  // A clip added twice gets a second entry, but the map keeps its first id.
  m_clipIds.try_emplace(clip, id);
  return id;
}

std::uint32_t zqPageWindow::CheckClipCache(HostClip clip) const {
  const auto found = m_clipIds.find(clip);
  return found != m_clipIds.end() ? found->second : 0;
}

zqPageWindow::Clip* zqPageWindow::CheckClipCache(std::uint32_t id) {
  return id >= 1 && id <= m_clips.size() ? &m_clips[id - 1] : nullptr;
}

void zqPageWindow::ClearClipCache() {
  m_clips.clear();
  m_clipIds.clear();
  m_clipEnds.clear();
}

bool zqPageSession::SetPageWindowSize(std::uint32_t count) {
  m_capacity = std::max(m_capacity, count);
  return true;
}

zqPageWindow* zqPageSession::AcquireWindow(std::int32_t page, const char* name) {
  const bool before = !m_windows.empty() && page == GetFirstPage() - 1;
  // An empty session takes any page; one that holds 4 and 5 takes only 3 or 6.
  const bool after = m_windows.empty() || page == GetLastPageWindow()->m_pageIndex + 1;
  if (m_windows.size() >= m_capacity || (!before && !after)) return nullptr;
  auto window = std::make_unique<zqPageWindow>(page, name);
  m_current = window.get();
  m_windows.insert(before ? m_windows.begin() : m_windows.end(), std::move(window));
  return m_current;
}

bool zqPageSession::ReleaseWindow(std::int32_t page) {
  if (m_windows.empty()) return false;
  const bool first = page == GetFirstPage();
  if (!first && page != GetLastPageWindow()->m_pageIndex) return false;
  auto& window = first ? m_windows.front() : m_windows.back();
  // Must come before the pop, which destroys the window.
  if (m_current == window.get()) m_current = nullptr;
  if (first) {
    m_windows.pop_front();
  } else {
    m_windows.pop_back();
  }
  return true;
}

zqPageWindow* zqPageSession::GetPageWindow(std::int32_t page) const {
  if (page == -1 || (m_current != nullptr && m_current->m_pageIndex == page)) return m_current;
  const std::int32_t first = GetFirstPage();
  // With first page 4, page 6 is entry 2; a page past the end gives null.
  return first >= 0 && page >= first ? GetNthPageWindow(static_cast<std::uint32_t>(page - first)) : nullptr;
}

zqPageWindow* zqPageSession::SetCurrentWindow(std::int32_t page) {
  // A page that is not held leaves no current window.
  return m_current = page == -1 ? nullptr : GetPageWindow(page);
}
