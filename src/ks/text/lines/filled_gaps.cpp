#include "ks/text/lines/filled_gaps.h"

#include <algorithm>
#include <unordered_set>

#include "ks/common/tree_tools.h"
#include "model/text_run.h"

zqFilledGaps::zqFilledGaps(const std::vector<zqTextRun*>& runs) : m_runs(runs) {
  for (size_t i = 0; i < runs.size(); ++i) m_index.Add(static_cast<int32_t>(i), runs[i]->m_visRect);
}

zqTextRun* zqFilledGaps::FillerBetween(zqTextRun& run, const zqTextRun& next) const {
  constexpr int32_t kTouching = 4;  // units
  const zqRect &a = run.m_visRect, &b = next.m_visRect;
  const zqRect gap(std::max(a.top, b.top), std::min(a.bottom, b.bottom), a.right, b.left);
  if (!IsUpright(run) || run.m_fontId != next.m_fontId || gap.Width() <= kTouching || gap.top >= gap.bottom)
    return nullptr;
  for (const int32_t i : m_index.Near(gap)) {
    zqTextRun* const other = m_runs[static_cast<size_t>(i)];
    const zqRect& place = other->m_visRect;
    if (other->m_fontId != run.m_fontId && place.Width() > kTouching && place.left >= gap.left - kTouching &&
        2 * (int64_t{place.left} - gap.left) <= EmOf(run) && place.right <= gap.right + kTouching &&
        gap.YProj().IsValInside(place.Center().y))
      return other;
  }
  return nullptr;
}

std::vector<zqTextRun*> zqFilledGaps::InPlace() const {
  std::vector<zqTextRun*> inPlace;
  std::unordered_set<const zqTextRun*> taken;
  for (zqTextRun* next : m_runs) {
    if (taken.contains(next)) continue;
    zqTextRun* const filler = inPlace.empty() ? nullptr : FillerBetween(*inPlace.back(), *next);
    if (filler != nullptr && taken.insert(filler).second) inPlace.push_back(filler);
    taken.insert(next);
    inPlace.push_back(next);
  }
  return inPlace;
}
