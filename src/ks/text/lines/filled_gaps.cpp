#include "ks/text/lines/filled_gaps.h"

#include <algorithm>
#include <unordered_set>

#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/text/lines/line_tools.h"
#include "model/text_run.h"

zqFilledGaps::zqFilledGaps(const std::vector<zqTextRun*>& runs) {
  for (zqTextRun* run : runs) m_runs.Add(run, run->m_visRect);
}

zqTextRun* zqFilledGaps::FillerBetween(zqTextRun& run, zqTextRun& next) const {
  const int32_t touching = EmOf(run) / 20;
  const zqRect &a = run.m_visRect, &b = next.m_visRect;
  const zqRect gap(std::max(a.top, b.top), std::min(a.bottom, b.bottom), a.right, b.left);
  if (!IsUpright(run) || run.m_fontId != next.m_fontId || gap.Width() <= touching || gap.top >= gap.bottom)
    return nullptr;
  const auto isSign = [](const zqTextRun& one) { return zqIsOneSign(View(one.m_unicode)); };
  // Typesetters raise a dot or a dash amid capitals and numbers. In a formula its parts are raised, too.
  const bool inRow = run.BaseLine(true) == next.BaseLine(true) && !isSign(run) && !isSign(next);
  const auto isOther = [&](zqTextRun& other) {
    return other.m_fontId != run.m_fontId ||
           (inRow && isSign(other) && other.BaseLine(true) != run.BaseLine(true));
  };
  for (zqTextRun* const other : m_runs.Near(gap)) {
    const zqRect& place = other->m_visRect;
    if (isOther(*other) && place.Width() > touching && place.left >= gap.left - touching &&
        2 * (int64_t{place.left} - gap.left) <= EmOf(run) && place.right <= gap.right + touching &&
        gap.YProj().IsValInside(place.Center().y))
      return other;
  }
  return nullptr;
}

std::vector<zqTextRun*> zqFilledGaps::InPlace() const {
  std::vector<zqTextRun*> inPlace;
  std::unordered_set<const zqTextRun*> taken;
  for (zqTextRun* next : m_runs.All()) {
    if (taken.contains(next)) continue;
    zqTextRun* const filler = inPlace.empty() ? nullptr : FillerBetween(*inPlace.back(), *next);
    // Only raised signs are drawn before their line.
    if (filler != nullptr && (taken.insert(filler).second || filler->m_fontId == next->m_fontId)) {
      std::erase(inPlace, filler);
      inPlace.push_back(filler);
    }
    taken.insert(next);
    inPlace.push_back(next);
  }
  return inPlace;
}
