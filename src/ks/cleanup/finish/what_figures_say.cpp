#include "ks/cleanup/finish/what_figures_say.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <vector>

#include "ks/common/drawn_signs.h"
#include "ks/common/geometry.h"
#include "ks/common/object_kinds.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "model/graphic.h"
#include "model/text_run.h"

bool SaysSomething(zqCSO& page, zqCSO& figure) {
  constexpr int32_t kThinnest = zqUnitsPerInch / 18;  // four points, which are no letter
  constexpr int64_t kFlat = 16;                       // times as long as wide
  constexpr int32_t kSign = zqUnitsPerInch / 5;       // a dot as large as a letter may stand for a word
  constexpr size_t kFewRules = 8;
  std::vector<zqRect> boxes;
  size_t rules = 0;
  bool isPicture = false;
  for (zqCSO* leaf : zqCollectAll(figure, ~(zqAnyContainer | zqTypeTextLine))) {
    if (leaf->IsOfType(zqTypeTextRun)) {
      if (Trimmed(WideTextOf(*leaf)).length() > 0) return true;
    } else if (!leaf->IsOfType(zqAnyDrawing)) {
      return true;
    } else if (!leaf->IsOfType(zqAnyPath)) {
      isPicture = true;
    } else if (leaf->IsOfType(zqAnyRule) ||
               (leaf->IsOfType(zqTypeRect) && !static_cast<zqGraphic*>(leaf)->m_filled)) {
      ++rules;
    } else if (leaf->IsOfType(zqTypeRect) || GoesRoundItsBox(static_cast<const zqGraphic&>(*leaf))) {
      boxes.push_back(leaf->m_visRect);
    } else {
      isPicture = true;
    }
  }
  const zqRect& place = figure.m_visRect;
  if (ShorterSide(place) < kThinnest) return false;
  if (isPicture) return true;
  if (LongerSide(place) > kFlat * ShorterSide(place)) return false;
  if (!boxes.empty() && LongerSide(place) < kSign) return true;
  std::ranges::sort(boxes, {}, [](const zqRect& box) { return box.Area(); });
  const auto isApart = [](const zqRect& box, const zqRect& next) {
    return 2 * box.CommonArea(next) < box.Area();
  };
  if (std::ranges::adjacent_find(boxes, isApart) != boxes.end()) return true;
  // Many rules are frames where text stands in them, and else a drawing.
  return rules > kFewRules && std::ranges::none_of(zqRunsOf(page, zqBesideText), [&](const zqTextRun* run) {
           return place.Contains(run->m_visRect, 50);
         });
}
