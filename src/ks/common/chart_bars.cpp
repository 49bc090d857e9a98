/*
 * Finds rows of bars among boxes, and matches texts to them by position alone. "Along" is the
 * direction in which bars grow and "across" the one in which they follow each other, so the same
 * code serves all four ways they can stand. Find fills the steps, bounds and boxes of a chart,
 * which the other methods only read. NamesAmong takes the texts at the foot and checks that they
 * keep step; NamesWithValues starts from these names, adds the values and puts all in reading
 * order. The indices returned are those of the vectors passed in.
 */
#include "ks/common/chart_bars.h"

#include <algorithm>
#include <cstdlib>
#include <numeric>
#include <span>
#include <utility>

#include "foundation/tolerant_sort.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"

namespace {

/// A step with half the way to the next on both sides.
zqSegm RoomOf(std::span<const zqSegm> steps, size_t i) {
  // The first and the last step have one neighbour, and use half of that gap on both sides. Steps
  // 0-10, 20-30 and 50-60 get the rooms -5 to 15, 15 to 40 and 40 to 70. The steps must not be
  // empty.
  const auto half = [&](size_t a) { return (steps[a + 1].start - steps[a].end) / 2; };
  const size_t last = steps.size() - 1;
  if (last == 0) return steps[0];
  return {steps[i].start - half(i > 0 ? i - 1 : i), steps[i].end + half(i < last ? i : i - 1)};
}

/// Whether each of these has the middle of those beside it, and most have one. Both are in order.
bool KeepStep(std::span<const zqSegm> steps, std::span<const zqSegm> others) {
  constexpr ptrdiff_t kFewest = 3;
  constexpr int32_t kWhole = 80;  // percent of what is beside one
  ptrdiff_t met = 0;
  for (size_t i = 0; i < steps.size(); ++i) {
    const zqSegm room = RoomOf(steps, i);
    // Starts inside out, so that the first Enclose sets both ends; if it is still so after the
    // loop, nothing stands beside this step.
    zqSegm held(INT32_MAX, INT32_MIN);
    for (const zqSegm& other : others) {
      if (!room.IsValInside(segm::Middle(other))) continue;
      if (!room.Contains(other, kWhole)) return false;
      held.Enclose(other);
    }
    if (held.start > held.end) continue;
    // Several lines of one name are judged together: in a room of 40 their common middle may be
    // off by 10.
    if (std::abs(segm::Middle(held) - segm::Middle(steps[i])) > segm::Length(room) / 4) return false;
    ++met;
  }
  // Of seven steps four must be met, of four steps three.
  return met >= kFewest && 2 * met >= std::ssize(steps);
}

}  // namespace

zqSegm zqChartBars::Along(const zqRect& rect) const { return ExtentAlong(rect, m_horizontal); }
zqSegm zqChartBars::Across(const zqRect& rect) const { return ExtentAcross(rect, m_horizontal); }
int32_t zqChartBars::FootOf(const zqRect& bar) const { return m_atStart ? Along(bar).start : Along(bar).end; }
int32_t zqChartBars::DistanceOf(const zqRect& text) const {
  // Positive on the side of the foot away from the bars: with the foot at 100 and the bars ending
  // there, a text that starts at 110 is at distance 10.
  return m_atStart ? FootOf(m_bounds) - Along(text).end : Along(text).start - FootOf(m_bounds);
}

std::vector<zqChartBars> zqChartBars::Find(const std::vector<zqRect>& boxes, int32_t same) {
  constexpr size_t kFewest = 3;
  constexpr int64_t kFarthest = 4;  // times as wide as a bar; the bars of the next chart are further away
  std::vector<zqChartBars> found;
  std::vector<size_t> order(boxes.size());
  std::iota(order.begin(), order.end(), size_t{0});
  for (const zqChartBars& kind : {zqChartBars(true, true), zqChartBars(true, false), zqChartBars(false, true),
                                  zqChartBars(false, false)}) {
    const auto foot = [&](size_t i) { return kind.FootOf(boxes[i]); };
    const auto width = [&](size_t i) { return segm::Length(kind.Across(boxes[i])); };
    const auto length = [&](size_t i) { return segm::Length(kind.Along(boxes[i])); };
    std::ranges::sort(order, {}, foot);
    for (auto first = order.begin(), end = first; first != order.end(); first = end) {
      // Each foot is compared with the first of its group and not with the one before, so that
      // many small differences cannot add up to more than the tolerance.
      end = std::find_if(first, order.end(), [&](size_t i) { return foot(i) - foot(*first) > same; });
      std::vector<size_t> bars(first, end);
      if (bars.size() < kFewest) continue;
      const auto middle = bars.begin() + std::ssize(bars) / 2;
      std::ranges::nth_element(bars, middle, {}, width);
      // The median width is hardly moved by a few wide boxes. The bar that has it is never erased
      // below, so the bars do not become empty.
      const int32_t usual = width(*middle);
      std::erase_if(bars, [&](size_t i) { return width(i) > 2 * usual; });  // a panel below them
      // The search for the median has mixed up the order, and the steps can be built only from
      // boxes sorted across.
      std::ranges::sort(bars, {}, [&](size_t i) { return kind.Across(boxes[i]).start; });
      for (auto bar = bars.begin(), next = bar; bar != bars.end(); bar = next) {
        zqChartBars chart = kind;
        do {
          const zqSegm step = kind.Across(boxes[*next]);
          // Boxes that touch or overlap widen the last step instead of adding one, so a group of
          // bars side by side counts as one step.
          if (!chart.m_steps.empty() && step.start <= chart.m_steps.back().end)
            chart.m_steps.back().Enclose(step);
          else
            chart.m_steps.push_back(step);
          chart.m_bounds.Enclose(boxes[*next]);
          ++next;
        } while (next != bars.end() &&
                 GapBetween(chart.m_steps.back(), kind.Across(boxes[*next])) <= kFarthest * usual);
        chart.m_boxes.assign(bar, next);
        const auto [shortest, longest] = std::ranges::minmax(chart.m_boxes, {}, length);
        // Boxes that are all about equally long, or that form a single step, make no chart.
        if (chart.m_steps.size() < 2 || length(longest) - length(shortest) <= same) continue;
        found.push_back(std::move(chart));
      }
    }
  }
  return found;
}

zqRect zqChartBars::RowsAmong(const std::vector<zqRect>& boxes, int32_t same) const {
  zqRect rows = m_bounds;
  // Each box taken in may bring another within reach that was passed over before, so this repeats
  // until a round changes nothing.
  for (zqRect known; std::exchange(known, rows) != rows;) {
    for (const zqRect& box : boxes) {
      if (segm::Covers(Across(m_bounds), Across(box)) && GapBetween(Along(rows), Along(box)) <= same)
        rows.Enclose(box);
    }
  }
  return rows;
}

/// Those nearest to it, of one size, and what stands in one column with them.
std::vector<size_t> zqChartBars::TextsAtFoot(const std::vector<zqBarText>& texts) const {
  constexpr int32_t kFarthest = 3;  // times the type size
  const auto distance = [&](size_t i) { return DistanceOf(texts[i].rect); };
  std::vector<size_t> beyond;
  for (size_t i = 0; i < texts.size(); ++i) {
    // A text may reach over the foot by half its type size.
    if (texts[i].size > 0 && distance(i) >= -texts[i].size / 2 &&
        segm::Overlap(Across(texts[i].rect), Across(m_bounds)))
      beyond.push_back(i);
  }
  std::ranges::sort(beyond, {}, distance);
  if (beyond.empty() || distance(beyond.front()) > kFarthest * texts[beyond.front()].size) return {};
  const zqBarText& next = texts[beyond.front()];
  // Names that run in the direction of the bars have their lines beside each other across, so a
  // text must overlap the column to join it. Otherwise the lines of a name follow each other away
  // from the foot, and gaps below half the type size are bridged.
  const int32_t room = next.isLevel == m_horizontal ? 0 : next.size / 2;  // between the lines of a name
  zqSegm column = Along(next.rect);
  std::vector<size_t> found;
  for (const size_t i : beyond) {
    const zqSegm place = Along(texts[i].rect);
    // Beside a type size of 10, sizes from 8 to 12 are taken.
    if (GapBetween(column, place) >= room || 5 * std::abs(texts[i].size - next.size) > next.size) continue;
    column.Enclose(place);
    found.push_back(i);
  }
  return found;
}

std::vector<size_t> zqChartBars::NamesAmong(const std::vector<zqBarText>& texts) const {
  std::vector<size_t> found = TextsAtFoot(texts);
  std::vector<zqSegm> names;
  for (const size_t i : found) names.push_back(Across(texts[i].rect));
  std::ranges::sort(names, {}, &zqSegm::start);
  const bool running = std::ranges::any_of(found, [&](size_t i) { return texts[i].isRunning; });
  // More running lines than steps are taken for a paragraph.
  if (running && names.size() > m_steps.size()) return {};
  // Either each step has its names, or each name has its steps, as where several separate bars
  // share one. The second way is closed to running text, which could match by chance. With no
  // texts found both fail, so front() below has an element.
  if (!KeepStep(m_steps, names) && (running || names.size() < 2 || !KeepStep(names, m_steps))) return {};

  // Where a value is nothing there is no bar, but the column of names goes on.
  const zqBarText& next = texts[found.front()];
  zqRect column;
  for (const size_t i : found) column.Enclose(texts[i].rect);
  const int32_t pitch = segm::Length(Across(m_bounds)) / static_cast<int32_t>(m_steps.size());
  const auto goesOn = [&](const zqBarText& text) {
    return text.size == next.size && !text.isRunning &&
           std::abs(DistanceOf(text.rect) - DistanceOf(next.rect)) <= text.size / 2 &&
           !Across(column).IsValInside(segm::Middle(Across(text.rect))) &&
           GapBetween(Across(column), Across(text.rect)) <= pitch;
  };
  // Each name added widens the column and may bring the next one within a pitch, so this goes on
  // until a round adds none.
  for (size_t known = 0; std::exchange(known, found.size()) != found.size();) {
    for (size_t i = 0; i < texts.size(); ++i) {
      if (!goesOn(texts[i])) continue;
      column.Enclose(texts[i].rect);
      found.push_back(i);
    }
  }
  return found;
}

std::vector<size_t> zqChartBars::NamesWithValues(const std::vector<zqBarText>& texts,
                                                 const std::vector<zqRect>& boxes, int32_t same) const {
  const std::vector<size_t> names = NamesAmong(texts);
  if (names.empty()) return {};
  const zqSegm rows = Along(RowsAmong(boxes, same));
  std::vector<zqSegm> steps = m_steps;
  for (const size_t i : names) {
    const zqSegm place = Across(texts[i].rect);
    // A name beyond the bars gets a step of its own; without one, it would fall into no room and
    // be lost from the order.
    if (!segm::Overlap(place, Across(m_bounds))) steps.push_back(place);
  }
  std::ranges::sort(steps, {}, &zqSegm::start);

  struct Entry {
    size_t step;
    bool isValue;
    size_t text;
  };
  std::vector<Entry> entries;
  for (size_t i = 0; i < texts.size(); ++i) {
    const zqSegm place = Across(texts[i].rect);
    const int32_t size = segm::Length(place);
    const bool isName = std::ranges::count(names, i) > 0;
    // A value lies on the side of the bars, and no further from the rows than its own extent
    // across.
    const bool isValue =
        texts[i].isValue && DistanceOf(texts[i].rect) < 0 && GapBetween(rows, Along(texts[i].rect)) <= size;
    for (size_t step = 0; step < steps.size() && (isName || isValue); ++step) {
      // A text belongs to the step whose room holds its middle, unless it is more than half as
      // large again as that room: in a room of 40, up to 60 passes.
      const zqSegm room = RoomOf(steps, step);
      if (room.IsValInside(segm::Middle(place)) && 2 * size <= 3 * segm::Length(room))
        entries.push_back({step, !isName, i});
    }
  }
  if (std::ranges::none_of(entries, &Entry::isValue)) return {};
  // Being in one row is not transitive, as the order for std::sort has to be: a text may share a
  // row with two others that do not share one. Hence the tolerant sort.
  zqTolerantSort(entries, [&](const Entry& a, const Entry& b) {
    if (a.step != b.step || a.isValue != b.isValue)
      return std::pair(a.step, a.isValue) < std::pair(b.step, b.isValue);
    const zqRect &one = texts[a.text].rect, &other = texts[b.text].rect;
    const bool inOneRow = Across(one).IsValInside(segm::Middle(Across(other)));
    // Within a row the texts are read along, and otherwise row by row across.
    return inOneRow ? Along(one).start < Along(other).start : Across(one).start < Across(other).start;
  });
  std::vector<size_t> order;
  for (const Entry& entry : entries) order.push_back(entry.text);
  return order;
}

bool zqChartBars::IsAxis(const zqRect& rule, int32_t same) const {
  constexpr int32_t kWhole = 95;  // percent
  // The line must lie at the foot and reach over nearly the whole width of the chart, so a short
  // stroke there is no axis.
  return Along(rule).DistFrom(FootOf(m_bounds)) <= same && Across(rule).Contains(Across(m_bounds), kWhole);
}
