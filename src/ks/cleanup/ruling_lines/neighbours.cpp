/*
 * Answers which ruling lines lie near a place, so that passes over many lines need not compare
 * every pair. The rectangle index holds positions in the list of beams, not the beams, and each
 * query maps them back. Indexed places stay as they were at construction, while the beams are read
 * afresh.
 */
#include "ks/cleanup/ruling_lines/neighbours.h"

#include <queue>

#include "ks/cleanup/ruling_lines/beam.h"
#include "ks/common/geometry.h"
#include "model/cso.h"

zqLineIndex::zqLineIndex(std::vector<zqBeam*> lines, int32_t (*reach)(const zqBeam&))
    : m_lines(std::move(lines)) {
  for (size_t i = 0; i < m_lines.size(); ++i) {
    const int32_t beyond = reach != nullptr ? reach(*m_lines[i]) : 0;
    m_index.Add(static_cast<int32_t>(i), Inflated(m_lines[i]->rect, beyond, beyond));
  }
}

zqLineIndex zqLineIndex::OfDirection(bool horizontal) const {
  // The whole list is kept and only the index is thinned, so number 7 means the same beam in both.
  // The reach is not carried over: lines are found by their bare rectangles.
  zqLineIndex parallels(std::vector<zqBeam*>{});
  parallels.m_lines = m_lines;
  for (int32_t i = 0; i < std::ssize(m_lines); ++i) {
    if (horizontal ? m_lines[i]->horizontal : m_lines[i]->vertical)
      parallels.m_index.Add(i, m_lines[i]->rect);
  }
  return parallels;
}

bool zqLineIndex::AnyNear(const zqRect& rect, const std::function<bool(const zqBeam&)>& test) const {
  return m_index.Any(rect, [&](int32_t i) { return test(*m_lines[i]); });
}

std::vector<zqBeam*> zqLineIndex::Near(const zqRect& rect) const {
  std::vector<zqBeam*> found;
  for (int32_t i : m_index.Near(rect)) found.push_back(m_lines[i]);
  return found;
}

void zqLineIndex::VisitLater(int32_t i, int32_t dx, int32_t dy,
                             const std::function<bool(int32_t)>& visit) const {
  // Smallest number first, so lines found late through growth still come in list order. With 5
  // done, a newly reached 3 is not queued: a single pass would have gone by it already.
  std::priority_queue<int32_t, std::vector<int32_t>, std::greater<>> waiting;
  int32_t done = i;
  const auto search = [&](const zqRect& rect) {
    for (int32_t j : m_index.Near(rect)) {
      if (j > done && !m_lines[j]->disabled) waiting.push(j);
    }
  };

  zqRect searched = Inflated(m_lines[i]->rect, dx, dy);
  search(searched);
  while (!waiting.empty()) {
    const int32_t j = waiting.top();
    waiting.pop();
    // The strips overlap at the corners and a long line can touch several, so equal numbers may
    // wait together; they surface one after another.
    if (j == done) continue;
    done = j;
    if (!visit(j)) return;
    // Only the strips that are new: a line of a thousand pieces grows a thousand times.
    const zqRect now = Inflated(m_lines[i]->rect, dx, dy);
    if (now.top < searched.top) search({now.top, searched.top, now.left, now.right});
    if (now.bottom > searched.bottom) search({searched.bottom, now.bottom, now.left, now.right});
    if (now.left < searched.left) search({now.top, now.bottom, now.left, searched.left});
    if (now.right > searched.right) search({now.top, now.bottom, searched.right, now.right});
    searched = now;
  }
}
