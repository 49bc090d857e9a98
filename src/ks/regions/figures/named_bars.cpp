#include "ks/regions/figures/named_bars.h"

#include <algorithm>

#include "ks/common/chart_bars.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/common/texts_below_pictures.h"
#include "ks/common/tree_tools.h"
#include "ks/regions/graphics/elements.h"
#include "ks/regions/graphics/shapes.h"
#include "ks/regions/graphics/text_relation.h"
#include "ks/regions/results/figure_lines.h"
#include "model/text_run.h"

namespace {

/// Shaded cells and boxes to write in have names as well, but words in them and no scale.
bool HaveScale(const zqRegionPage& page, const zqChartBars& bars, const std::vector<zqRect>& boxes,
               const std::vector<int32_t>& names, int32_t same) {
  constexpr ptrdiff_t kFewest = 3;
  constexpr int32_t kNear = 3;  // lines
  ptrdiff_t numbers = 0;
  for (const int32_t i : LinesNear(page, Inflated(bars.Bounds(), kNear * page.avgLineSize))) {
    const zqTxtLn& line = page.lines[static_cast<size_t>(i)];
    const auto isOn = [&](size_t box) { return StandsOn(line.cso->m_visRect, boxes[box]); };
    if (!line.IsTxtLine()) return false;
    if (std::ranges::count(names, i) > 0) continue;
    if (HasWord(&line) && std::ranges::any_of(bars.Boxes(), isOn)) return false;
    numbers += std::ranges::count_if(zqRunsOf(*line.cso), [](const zqTextRun* run) { return IsValue(*run); });
  }
  if (numbers >= kFewest) return true;
  const auto isAxis = [&](const zqGraphicElem* part) {
    return part->cso->IsOfType(zqAnyRule) && bars.IsAxis(part->cso->m_visRect, same);
  };
  return std::ranges::any_of(Principals(page), [&](const zqGraphicElem& element) {
    return isAxis(&element) || std::ranges::any_of(element.components, isAxis);
  });
}

/// The text right behind a small box; -1 without one.
int32_t LineBehind(const zqRegionPage& page, const zqRect& box) {
  if (LongerSide(box) > 2 * page.avgLineSize) return -1;
  const zqRect behind(box.top, box.bottom, box.right, box.right + 2 * page.avgLineSize);
  for (const int32_t i : LinesNear(page, behind)) {
    const zqTxtLn& line = page.lines[static_cast<size_t>(i)];
    const auto standsBehind = [&](const zqTextRun* run) {
      return behind.XProj().IsValInside(run->m_visRect.left) &&
             run->m_visRect.YProj().IsValInside(segm::Middle(box.YProj()));
    };
    if (line.IsTxtLine() && line.IsFree() && !line.IsRunningText() && line.figureNumb < 0 &&
        std::ranges::any_of(zqRunsOf(*line.cso), standsBehind))
      return i;
  }
  return -1;
}

}  // namespace

bool MayBeBar(const zqRegionPage& page, const zqCSO& object) {
  return IsSolidBox(object) ||
         (object.IsOfType(zqAnyRule) && 4 * ShorterSide(object.m_visRect) > page.avgLineSize);
}

std::vector<zqNamedBars> FindNamedBars(const zqRegionPage& page) {
  std::vector<zqRect> boxes;
  std::vector<const zqCSO*> drawings;
  std::vector<zqGraphicElem*> owners;
  const auto isWorded = [](const zqTxtLn& line) { return HasWord(&line); };
  for (zqGraphicElem& element : Principals(page)) {
    if (element.ground && AnyLineNear(page, element.rect, isWorded)) continue;
    const auto add = [&](const zqGraphicElem* part) {
      if (!MayBeBar(page, *part->cso)) return;
      boxes.push_back(part->cso->m_visRect);
      drawings.push_back(part->cso);
      owners.push_back(&element);
    };
    add(&element);
    std::ranges::for_each(element.components, add);
  }
  const int32_t same = page.avgLineSize / 8;
  const std::vector<zqChartBars> charts = zqChartBars::Find(boxes, same);
  if (charts.empty()) return {};

  std::vector<zqBarText> texts;
  std::vector<int32_t> lines;
  for (const zqTxtLn& line : page.lines) {
    if (!line.IsTxtLine() || !line.IsFree() || line.figureNumb >= 0 || !IsQuarterTurn(line.orientation) ||
        BeginsCaption(*line.cso))
      continue;
    for (const zqTextRun* run : zqRunsOf(*line.cso)) {
      texts.push_back({run->m_visRect, line.fontHeight, IsLevel(line.orientation), line.IsRunningText()});
      lines.push_back(line.index);
    }
  }
  std::vector<zqNamedBars> found;
  std::vector<zqRect> places;
  const auto add = [&](zqNamedBars& chart, size_t box) {
    owners[box]->ground = false;  // its value made it the ground of a text
    if (std::ranges::count(chart.drawn, owners[box]) == 0) chart.drawn.push_back(owners[box]);
  };
  for (const zqChartBars& bars : charts) {
    zqNamedBars named;
    for (const size_t i : bars.NamesAmong(texts)) named.names.push_back(lines[i]);
    if (named.names.empty() || !HaveScale(page, bars, boxes, named.names, same)) continue;
    places.push_back(bars.RowsAmong(boxes, same));
    for (size_t box = 0; box < boxes.size(); ++box)
      if (places.back().Contains(boxes[box], 100)) add(named, box);
    found.push_back(std::move(named));
  }

  // The key tells what each colour stands for.
  for (size_t box = 0; box < boxes.size() && !found.empty(); ++box) {
    constexpr int64_t kFarthest = 6;  // lines
    const int32_t line = LineBehind(page, boxes[box]);
    if (line < 0) continue;
    const auto chart = std::ranges::min_element(
        places, {}, [&](const zqRect& place) { return GapBetween(place, boxes[box]); });
    const int64_t gap = GapBetween(*chart, boxes[box]);
    bool isItsColor = false;
    for (size_t bar = 0; bar < boxes.size() && !isItsColor; ++bar)
      isItsColor = chart->Contains(boxes[bar], 100) && drawings[bar]->SameColor(*drawings[box], true, false);
    if (!isItsColor || gap <= 0 || gap > kFarthest * page.avgLineSize) continue;
    zqNamedBars& its = found[static_cast<size_t>(chart - places.begin())];
    add(its, box);
    its.names.push_back(line);
  }
  return found;
}
