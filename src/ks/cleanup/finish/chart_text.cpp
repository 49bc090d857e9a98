#include "ks/cleanup/finish/chart_text.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>

#include "bridge/form_text.h"
#include "foundation/letter_case.h"
#include "ks/common/chart_bars.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/regions/graphics/shapes.h"
#include "model/image.h"
#include "model/obj_list.h"
#include "model/text_run.h"

namespace {

/// Values in a form count as well.
bool MayBeValue(const zqCSO& text) {
  return !text.IsOfType(zqTypeTextRun) || std::ranges::any_of(View(WideTextOf(text)), IsPlainDigit);
}

/// Where the slices of a pie that is set in type have their middles, clockwise from the top in turns. Such a
/// font draws a slice for each number that is typed.
std::vector<double> SlicesOf(const zqImage& pie) {
  std::vector<double> middles;
  double sum = 0;
  for (auto it = pie.m_pieces->initIterator(); const zqCSO* letters = it++;) {
    const zqTmpStr<wchar_t> typed = WideTextOf(*letters);
    for (auto rest = View(typed); !rest.empty();) {
      double share = 0;
      for (; !rest.empty() && IsPlainDigit(rest.front()); rest.remove_prefix(1))
        share = 10 * share + (rest.front() - L'0');
      if (share > 0) middles.push_back(sum + share / 2);
      sum += share;
      if (!rest.empty()) rest.remove_prefix(1);
    }
  }
  for (double& middle : middles) middle /= sum;
  return middles;
}

/// A number or name on a pie, with the signs behind it.
struct SliceLabel {
  std::vector<zqCSO*> texts;
  double direction = 0;  ///< as that of the slices
};

double TurnsBetween(double a, double b) { return std::abs(std::remainder(a - b, 1.0)); }

/// Puts the labels in the order of the slices that they stand on; false where not each slice has one. The
/// label of a thin slice at the top may stand half over the first, so that its direction alone does not tell.
bool MatchLabels(const std::vector<double>& slices, std::vector<SliceLabel>& labels) {
  constexpr double kFarthest = 0.05;  // from the middle of its slice
  if (slices.size() != labels.size()) return false;
  for (size_t i = 0; i < slices.size(); ++i) {
    const auto distance = [&](const SliceLabel& label) { return TurnsBetween(label.direction, slices[i]); };
    const auto next = labels.begin() + static_cast<ptrdiff_t>(i);
    const auto nearest = std::ranges::min_element(next, labels.end(), {}, distance);
    if (distance(*nearest) > kFarthest) return false;
    std::iter_swap(next, nearest);
  }
  return true;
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

void PutLabelsInOrder(std::vector<zqCSO*>& content) {
  const auto isOfWord = [](wchar_t c) { return IsPlainDigit(c) || IsLetter(c); };
  for (const zqCSO* pie : std::vector<zqCSO*>(content)) {
    if (!zqIsSetInType(*pie)) continue;
    const zqPoint middle = pie->m_visRect.Center();
    std::vector<SliceLabel> labels;
    std::vector<size_t> places;
    for (size_t i = 0; i < content.size(); ++i) {
      zqCSO* const text = content[i];
      const zqPoint at = text->m_visRect.Center();
      if (!text->IsOfType(zqTypeTextRun) || !pie->m_visRect.IsPointIn(at)) continue;
      if (std::ranges::any_of(View(WideTextOf(*text)), isOfWord)) {
        const double angle = std::atan2(at.x - middle.x, middle.y - at.y);
        labels.push_back({{}, angle / (2 * std::numbers::pi)});
      }
      if (labels.empty()) continue;
      labels.back().texts.push_back(text);
      places.push_back(i);
    }
    if (!MatchLabels(SlicesOf(static_cast<const zqImage&>(*pie)), labels)) continue;
    auto place = places.begin();
    for (const SliceLabel& label : labels) {
      for (zqCSO* text : label.texts) content[*place++] = text;
    }
  }
}
