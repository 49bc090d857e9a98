#include "ks/regions/figures/named_bars.h"

#include <algorithm>
#include <cwctype>
#include <span>

#include "foundation/caption_labels.h"
#include "foundation/letter_case.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/regions/cuts/measures.h"
#include "ks/regions/graphics/elements.h"
#include "ks/regions/graphics/shapes.h"
#include "ks/regions/graphics/text_relation.h"
#include "ks/regions/results/figure_lines.h"
#include "model/text_run.h"

// The names of bars may be as long as sentences, and stand as close as the lines of a paragraph. What tells
// them from text is that they keep step with the bars.

namespace {

struct Bar {
  zqRect rect;
  zqGraphicElem* element;
};

/// Which way bars grow, and where they stand: the names are beyond their foot.
struct Foot {
  bool horizontal, atStart;

  zqSegm Along(const zqRect& rect) const { return ExtentAlong(rect, horizontal); }
  zqSegm Across(const zqRect& rect) const { return ExtentAcross(rect, horizontal); }
  int32_t Of(const zqRect& rect) const { return atStart ? Along(rect).start : Along(rect).end; }
  /// Negative for a text that reaches over the foot.
  int32_t Distance(int32_t foot, const zqRect& text) const {
    return atStart ? foot - Along(text).end : Along(text).start - foot;
  }
};

std::vector<Bar> SolidBoxes(const zqRegionPage& page) {
  std::vector<Bar> boxes;
  for (zqGraphicElem& element : Principals(page)) {
    if (element.ground || element.IsArtifact()) continue;
    const auto add = [&](const zqGraphicElem* part) {
      const zqCSO& box = *part->cso;
      if (box.m_visRect.IsValid() && ((box.IsOfType(zqTypeRect) && IsFilled(&box)) || IsShading(&box)) &&
          !box.IsWhite(zqWhiteBoxGray, false))
        boxes.push_back({box.m_visRect, &element});
    };
    add(&element);
    std::ranges::for_each(element.components, add);
  }
  return boxes;
}

/// Whether each of these holds the middle of those beside it, and most hold one. Both are in order.
bool KeepStep(const std::vector<zqSegm>& steps, const std::vector<zqSegm>& others) {
  constexpr ptrdiff_t kFewest = 3;
  constexpr int32_t kWhole = 80;  // percent of what is beside one
  ptrdiff_t met = 0;
  for (size_t i = 0; i < steps.size(); ++i) {
    const auto room = [&](size_t a) { return (steps[a + 1].start - steps[a].end) / 2; };
    const size_t last = steps.size() - 1;
    const zqSegm band(steps[i].start - room(i > 0 ? i - 1 : i), steps[i].end + room(i < last ? i : i - 1));
    zqSegm held(INT32_MAX, INT32_MIN);
    for (const zqSegm& other : others) {
      if (!band.IsValInside(segm::Middle(other))) continue;
      if (!band.Contains(other, kWhole)) return false;
      held.Enclose(other);
    }
    if (held.start > held.end) continue;
    if (std::abs(segm::Middle(held) - segm::Middle(steps[i])) > segm::Length(band) / 4) return false;
    ++met;
  }
  return met >= kFewest && 2 * met >= std::ssize(steps);
}

bool IsNumber(const zqCSO& text) {
  const zqTmpStr<wchar_t> value = Trimmed(WideTextOf(text));
  return std::ranges::none_of(View(value), IsLetter) && std::ranges::any_of(View(value), [](wchar_t c) {
           return std::iswdigit(static_cast<wint_t>(c)) != 0;
         });
}

/// The bars of one chart.
class Bars {
 public:
  Bars(const zqRegionPage& page, Foot foot, std::span<const Bar> bars)
      : m_page(page), m_foot(foot), m_bars(bars) {
    for (const Bar& bar : bars) {
      m_bounds.Enclose(bar.rect);
      const zqSegm step = foot.Across(bar.rect);
      if (!m_steps.empty() && step.start <= m_steps.back().end)
        m_steps.back().Enclose(step);
      else
        m_steps.push_back(step);
    }
    m_at = foot.Of(m_bounds);
  }

  std::vector<int32_t> Names() const {
    const std::vector<int32_t> column = Column();
    std::vector<zqSegm> names;
    std::vector<int32_t> found;
    bool running = false;
    for (const int32_t i : column) {
      const zqTxtLn& line = m_page.lines[static_cast<size_t>(i)];
      running |= line.IsRunningText();
      found.push_back(i);
      if (IsLevel(line.orientation) == m_foot.horizontal) {
        names.push_back(m_foot.Across(line.cso->m_visRect));
      } else {
        for (const zqTextRun* run : zqRunsOf(*line.cso)) names.push_back(m_foot.Across(run->m_visRect));
      }
    }
    std::ranges::sort(names, {}, &zqSegm::start);
    if (m_steps.size() < 2 || names.size() < 2 || (running && names.size() > m_steps.size()) ||
        !(KeepStep(m_steps, names) || (!running && KeepStep(names, m_steps))))
      return {};
    return found;
  }

  /// Shaded cells and boxes to write in have names as well, but words in them and no scale.
  bool HaveScale(const std::vector<int32_t>& names) const {
    constexpr ptrdiff_t kFewest = 3;
    constexpr int32_t kNear = 3;  // lines
    ptrdiff_t numbers = 0;
    const auto isIn = [&](const zqTxtLn& line) {
      return std::ranges::any_of(m_bars,
                                 [&](const Bar& bar) { return StandsOn(line.cso->m_visRect, bar.rect); });
    };
    for (const int32_t i : LinesNear(m_page, Inflated(m_bounds, kNear * m_page.avgLineSize))) {
      const zqTxtLn& line = m_page.lines[static_cast<size_t>(i)];
      if (!line.IsTxtLine()) return false;
      if (std::ranges::count(names, i) > 0) continue;
      if (HasWord(&line) && isIn(line)) return false;
      numbers +=
          std::ranges::count_if(zqRunsOf(*line.cso), [](const zqTextRun* run) { return IsNumber(*run); });
    }
    const auto isAxis = [&](const zqGraphicElem* part) {
      const zqRect& rule = part->cso->m_visRect;
      return part->cso->IsOfType(zqAnyRule) && 2 * ShorterSide(rule) < m_page.avgLineSize &&
             m_foot.Along(rule).DistFrom(m_at) <= m_page.avgLineSize / 8 &&
             m_foot.Across(rule).Contains(m_foot.Across(m_bounds), 95);
    };
    if (numbers >= kFewest) return true;
    for (const zqGraphicElem& element : Principals(m_page)) {
      if (isAxis(&element) || std::ranges::any_of(element.components, isAxis)) return true;
    }
    return false;
  }

 private:
  /// The texts next to the foot, of one size, and what stands in one column with them.
  std::vector<int32_t> Column() const {
    constexpr int32_t kFarthest = 3;  // times the type size
    zqSegm beyond(m_at, m_at);
    (m_foot.atStart ? beyond.start : beyond.end) = m_foot.atStart ? m_foot.Of(m_page.pageRect) : INT32_MAX;
    std::vector<const zqTxtLn*> texts;
    const zqTxtLn* next = nullptr;
    const auto distance = [&](const zqTxtLn* line) { return m_foot.Distance(m_at, line->cso->m_visRect); };
    for (const int32_t i :
         LinesNear(m_page, RectOfLine(beyond, m_foot.Across(m_bounds), m_foot.horizontal))) {
      const zqTxtLn& line = m_page.lines[static_cast<size_t>(i)];
      if (!line.IsTxtLine() || !line.IsFree() || line.figureNumb >= 0 || !IsQuarterTurn(line.orientation) ||
          distance(&line) < -line.fontHeight / 2 ||
          CaptionOf(View(Trimmed(WideTextOf(*line.cso)))) != zqCaptionOf::kNothing)
        continue;
      texts.push_back(&line);
      if (next == nullptr || distance(&line) < distance(next)) next = &line;
    }
    if (next == nullptr || distance(next) > kFarthest * next->fontHeight) return {};
    zqSegm column = m_foot.Along(next->cso->m_visRect);
    const int32_t room = IsLevel(next->orientation) == m_foot.horizontal ? 0 : next->fontHeight / 2;
    std::ranges::sort(texts, {}, distance);
    std::vector<int32_t> found;
    for (const zqTxtLn* line : texts) {
      const zqSegm place = m_foot.Along(line->cso->m_visRect);
      if (GapBetween(column, place) >= room ||
          5 * std::abs(line->fontHeight - next->fontHeight) > next->fontHeight)
        continue;
      column.Enclose(place);
      found.push_back(line->index);
    }
    return found;
  }

  const zqRegionPage& m_page;
  const Foot m_foot;
  const std::span<const Bar> m_bars;
  int32_t m_at = 0;
  zqRect m_bounds;
  std::vector<zqSegm> m_steps;
};

/// Takes out panels below the bars, and what stands far from the others, as the bars of the next chart do.
std::vector<std::vector<Bar>> ChartsOf(std::vector<Bar> bars, const Foot& foot) {
  const auto width = [&](const Bar& bar) { return segm::Length(foot.Across(bar.rect)); };
  const auto middle = bars.begin() + std::ssize(bars) / 2;
  std::ranges::nth_element(bars, middle, {}, width);
  const int32_t usual = width(*middle);
  std::erase_if(bars, [&](const Bar& bar) { return width(bar) > 2 * usual; });
  std::ranges::sort(bars, {}, [&](const Bar& bar) { return foot.Across(bar.rect).start; });
  std::vector<std::vector<Bar>> charts;
  for (const Bar& bar : bars) {
    constexpr int32_t kFarthest = 4;  // times as wide as a bar
    if (charts.empty() || GapBetween(foot.Across(charts.back().back().rect), foot.Across(bar.rect)) >
                              int64_t{kFarthest} * usual)
      charts.emplace_back();
    charts.back().push_back(bar);
  }
  return charts;
}

}  // namespace

std::vector<zqNamedBars> FindNamedBars(const zqRegionPage& page) {
  std::vector<zqNamedBars> found;
  std::vector<Bar> boxes = SolidBoxes(page);
  const int32_t same = page.avgLineSize / 8;
  for (const Foot foot : {Foot{true, true}, Foot{true, false}, Foot{false, true}, Foot{false, false}}) {
    std::ranges::sort(boxes, {}, [&](const Bar& bar) { return foot.Of(bar.rect); });
    for (auto first = boxes.begin(), end = first; first != boxes.end(); first = end) {
      const int32_t at = foot.Of(first->rect);
      end = std::find_if(first, boxes.end(), [&](const Bar& bar) { return foot.Of(bar.rect) - at > same; });
      for (const std::vector<Bar>& bars : ChartsOf({first, end}, foot)) {
        const auto length = [&](const Bar& bar) { return segm::Length(foot.Along(bar.rect)); };
        const auto [shortest, longest] = std::ranges::minmax(bars, {}, length);
        if (length(longest) - length(shortest) <= same) continue;
        const Bars chart(page, foot, bars);
        zqNamedBars named{{}, chart.Names()};
        if (named.names.empty() || !chart.HaveScale(named.names)) continue;
        for (const Bar& bar : bars) {
          if (std::ranges::count(named.drawn, bar.element) == 0) named.drawn.push_back(bar.element);
        }
        found.push_back(std::move(named));
      }
    }
  }
  return found;
}
