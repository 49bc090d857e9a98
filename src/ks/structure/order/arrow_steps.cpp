#include "ks/structure/order/arrow_steps.h"

#include <algorithm>
#include <map>
#include <set>

#include "ks/common/arrows.h"
#include "ks/common/geometry.h"
#include "ks/common/tree_tools.h"
#include "model/cso.h"

namespace {

/// The places of the blocks in a box.
using ChartStep = std::vector<size_t>;
/// The steps of a chart, as they are read now, each with those that come next.
using Chart = std::map<ChartStep, std::set<ChartStep>>;

Chart ChartOf(const std::vector<zqCSO*>& order, const std::vector<zqCSO*>& drawings) {
  constexpr int32_t kInside = 75;  // percent
  // The smallest box at one end of an arrow. What also holds the other end is the ground of the chart.
  const auto stepAt = [&](const zqPoint& end, const zqPoint& other, double reach) {
    const zqCSO* box = nullptr;
    ChartStep step;
    for (const zqCSO* shape : drawings) {
      const zqRect& place = shape->m_visRect;
      if (!Inflated(place, zqClampCoord(reach)).IsPointIn(end) || place.IsPointIn(other) ||
          (box != nullptr && place.Area() >= box->m_visRect.Area()))
        continue;
      ChartStep held;
      for (size_t i = 0; i < order.size(); ++i) {
        if (order[i]->IsOfType(zqTypeRegion) && place.Contains(order[i]->m_visRect, kInside))
          held.push_back(i);
      }
      if (held.empty()) continue;
      box = shape;
      step = std::move(held);
    }
    return step;
  };
  Chart chart;
  for (const zqArrow& arrow : FindArrows(drawings)) {
    const ChartStep from = stepAt(arrow.from, arrow.to, arrow.head),
                    to = stepAt(arrow.to, arrow.from, arrow.head);
    if (from.empty() || to.empty() || from == to) continue;
    chart[from].insert(to);
    chart[to];
  }
  return chart;
}

/// Each step behind those that lead to it. Where an arrow leads back, as to try again, it changes nothing.
std::vector<ChartStep> InTurn(const Chart& chart) {
  std::set<ChartStep> led, seen;
  for (const auto& [step, next] : chart) led.insert(next.begin(), next.end());
  std::vector<ChartStep> turns;  // from the last
  const auto visit = [&](const ChartStep& first) {
    std::vector<ChartStep> path{first};
    seen.insert(first);
    while (!path.empty()) {
      const std::set<ChartStep>& next = chart.at(path.back());
      const auto way = std::find_if(next.rbegin(), next.rend(),
                                    [&](const ChartStep& step) { return !seen.contains(step); });
      if (way != next.rend()) {
        seen.insert(*way);
        path.push_back(*way);
      } else {
        turns.push_back(path.back());
        path.pop_back();
      }
    }
  };
  for (auto step = chart.rbegin(); step != chart.rend(); ++step)
    if (!led.contains(step->first)) visit(step->first);
  for (const auto& [step, next] : chart)  // of a circle, the first one that is read now
    if (!seen.contains(step)) visit(step);
  std::ranges::reverse(turns);
  return turns;
}

}  // namespace

void ReadAlongArrows(std::vector<zqCSO*>& order, zqCSO& page) {
  const Chart chart = ChartOf(order, zqCollect(page, zqAnyPath, zqTypeTable));
  // Remarks point at what they are about, and nothing leads on from there.
  const auto leadsOn = [&](const auto& entry) {
    return std::ranges::any_of(entry.second, [&](const ChartStep& next) { return !chart.at(next).empty(); });
  };
  if (std::ranges::none_of(chart, leadsOn)) return;
  const std::vector<ChartStep> turns = InTurn(chart);
  const auto place = [&](const ChartStep& step) { return std::ranges::find(turns, step); };
  const auto isLate = [&](const auto& entry) {  // heard behind one that it leads to
    return std::ranges::any_of(entry.second, [&](const ChartStep& next) {
      return next < entry.first && place(entry.first) < place(next);
    });
  };
  if (std::ranges::none_of(chart, isLate)) return;
  // Each takes the place of another; what is read between them stays there.
  const std::vector<zqCSO*> before = order;
  std::set<size_t> places;
  for (const ChartStep& step : turns) places.insert(step.begin(), step.end());
  std::set<size_t> read;
  auto next = places.begin();
  for (const ChartStep& step : turns) {
    for (const size_t i : step) {
      if (read.insert(i).second) order[*next++] = before[i];
    }
  }
}
