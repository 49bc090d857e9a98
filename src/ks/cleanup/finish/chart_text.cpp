#include "ks/cleanup/finish/chart_text.h"

#include <algorithm>
#include <map>

#include "bridge/form_text.h"
#include "ks/common/chart_bars.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/regions/graphics/shapes.h"
#include "model/text_run.h"

namespace {

/// Values in a form count as well.
bool MayBeValue(const zqCSO& text) {
  return !text.IsOfType(zqTypeTextRun) || std::ranges::any_of(View(WideTextOf(text)), IsPlainDigit);
}

}  // namespace

void PutValuesBehindNames(std::vector<zqCSO*>& content) {
  constexpr int32_t kPoint = zqUnitsPerInch / zqPointsPerInch;
  std::vector<zqRect> boxes;
  std::vector<zqBarText> texts;
  std::vector<size_t> places;  // of the texts in the content
  for (size_t i = 0; i < content.size(); ++i) {
    zqCSO& object = *content[i];
    const zqRect& rect = object.m_visRect;
    if (IsSolidBox(object)) {
      boxes.push_back(rect);
    } else if (object.IsOfType(zqTypeTextRun) ? Trimmed(WideTextOf(object)).length() > 0
                                              : IsFormWithText(object)) {
      const auto* const run = object.IsOfType(zqTypeTextRun) ? static_cast<zqTextRun*>(&object) : nullptr;
      texts.push_back({rect, run != nullptr ? static_cast<int32_t>(run->m_vSize) * kPoint : 0,
                       CountsAsLevel(object.Orientation(false)), false, MayBeValue(object)});
      places.push_back(i);
    }
  }
  std::map<const zqCSO*, size_t> order;
  for (const zqChartBars& bars : zqChartBars::Find(boxes, kPoint)) {
    for (const size_t text : bars.NamesWithValues(texts, boxes, kPoint))
      order.try_emplace(content[places[text]], order.size() + 1);
  }
  std::ranges::stable_sort(content, {}, [&](const zqCSO* object) {
    const auto found = order.find(object);
    return found != order.end() ? found->second : 0;
  });
}
