#include <algorithm>
#include <cmath>

#include "foundation/histogram.h"

int CompareHistPointsByValue(const void* a, const void* b) {
  const auto *x = static_cast<const zqHistSegm*>(a), *y = static_cast<const zqHistSegm*>(b);
  return x->value != y->value ? (x->value < y->value ? -1 : 1) : CompareHistPointsByCoord(a, b);
}

int CompareHistPointsByCoord(const void* a, const void* b) {
  const auto *x = static_cast<const zqHistSegm*>(a), *y = static_cast<const zqHistSegm*>(b);
  return x->start < y->start ? -1 : x->start > y->start;
}

void zqHistogram::SortMinPoints(std::int32_t n, zqHistSegm* valleys, bool byValue, std::int32_t* sorted) {
  if (n < 2 || !valleys) return;
  const auto compare = byValue ? CompareHistPointsByValue : CompareHistPointsByCoord;
  std::sort(valleys, valleys + n,
            [=](const zqHistSegm& a, const zqHistSegm& b) { return compare(&a, &b) < 0; });
  if (sorted) *sorted = n;
}

std::int16_t zqHistogram::GetLocalMins(std::int32_t& count, std::int32_t* firstStart, std::int32_t* lastEnd,
                                       std::int32_t* minValue, std::int32_t* maxValue,
                                       std::int32_t* average10, std::vector<zqHistSegm>* valleys) const {
  std::vector<zqHistSegm> found;
  const auto& points = Points();
  std::int32_t peak = 0;
  bool falling = false;
  for (std::size_t i = 0; i < points.size(); ++i) {
    const std::int32_t value = points[i].value, before = i ? points[i - 1].value : 0;
    if (falling && value > before) {
      if (!found.empty()) found.back().rightPeak = peak;
      found.push_back({points[i - 1].coordinate, points[i].coordinate, before, peak, 0});
      peak = value;
    }
    falling = value < before;
    peak = std::max(peak, value);
  }
  if (!found.empty()) found.back().rightPeak = peak;

  count = static_cast<std::int32_t>(found.size());
  zqHistSegm all{0, 0, 0, 0, 0};  // the extent of the valleys, and their lowest value
  std::int32_t highest = 0;
  std::int64_t sum = 0;
  if (count) all = {found.front().start, found.back().end, found.front().value, 0, 0};
  for (const zqHistSegm& v : found) {
    all.value = std::min(all.value, v.value);
    highest = std::max(highest, v.value);
    sum += v.value;
  }
  if (firstStart) *firstStart = all.start;
  if (lastEnd) *lastEnd = all.end;
  if (minValue) *minValue = all.value;
  if (maxValue) *maxValue = highest;
  if (average10) *average10 = zqClampCoord(sum * 10 / std::max(count, 1));
  if (valleys) valleys->swap(found);
  return zqStatusOK;
}

// ---- Slopes -------------------------------------------------------------------------------------------

// The slope is measured from where the histogram is three quarters up to its highest value on that side. On
// the left side that is the last such range of the whole histogram, on the right side the first: thresholds
// are set with that.
void zqHistogram::EvaluateMin(const zqHistSegm* valleys, std::int32_t n, std::int32_t k, std::int32_t unit,
                              std::int32_t* leftSteepness10, std::int32_t* rightSteepness10) const {
  *leftSteepness10 = *rightSteepness10 = 0;
  if (!valleys || k < 0 || unit < 1 || k >= n) return;
  const zqHistSegm& v = valleys[k];
  const zqSegm total = TotalRange();
  const zqSegm left(k ? valleys[k - 1].end : total.start, v.start);
  const zqSegm right(v.end, k + 1 < n ? valleys[k + 1].start : total.end);
  if (left.start >= left.end || right.start >= right.end) return;

  const auto threshold = [&](std::int32_t max) {
    return static_cast<std::int32_t>((std::int64_t{max} * 3 + v.value + 2) / 4);
  };
  const auto rounded = [](double steepness) { return zqClampCoord(steepness * 10 + 0.5); };

  zqSegm first, last;
  std::int32_t max = GetMax(&left, &first, &last);
  std::int32_t level = threshold(max);
  std::size_t i = m_points.size();
  while (i > 0 && m_points[i - 1].value <= level) --i;
  if (i > 0) {
    last.end = m_points[i].coordinate;
    while (i > 0 && m_points[i - 1].value > level) --i;
    last.start = m_points[i].coordinate;
  }
  *leftSteepness10 = rounded(EquivalentSlopeSteepnessPerUnit({last.start, last.end, max, 0, 0}, v, unit));

  max = GetMax(&right, &first, &last);
  level = threshold(max);
  i = 0;
  while (i < m_points.size() && m_points[i].value <= level) ++i;
  if (i < m_points.size()) {
    first.start = m_points[i].coordinate;
    while (m_points[i].value > level) ++i;
    first.end = m_points[i].coordinate;
  }
  *rightSteepness10 = rounded(EquivalentSlopeSteepnessPerUnit(v, {first.start, first.end, max, 0, 0}, unit));
}

double zqHistogram::EquivalentSlopeSteepnessPerUnit(const zqHistSegm& a, const zqHistSegm& b,
                                                    std::int32_t unit) const {
  if (unit <= 0 || a.value == b.value) return 0.0;
  const double height = std::abs(static_cast<double>(b.value) - a.value);
  const double width = static_cast<double>(b.start) - a.end;
  if (width <= unit) return height;
  const double straight = width / unit;
  const double equivalent = (width - 2 * DeviationFromLinear(a, b) / height) / unit;
  return std::max(equivalent > 1.0 ? height / equivalent : height,
                  straight > 1.0 ? height / straight : height);
}

double zqHistogram::DeviationFromLinear(const zqHistSegm& a, const zqHistSegm& b) const {
  if (a.end >= b.start || a.value == b.value || Count() == 0) return 0.0;
  std::size_t i = FirstAfter(a.end);
  if (i == 0 || m_points[i - 1].coordinate != a.end) return 0.0;
  const double slope = (static_cast<double>(b.value) - a.value) / (static_cast<double>(b.start) - a.end);
  double line = i > 1 ? m_points[i - 2].value : 0;
  double sum = 0;
  for (; i < m_points.size() && m_points[i].coordinate <= b.start; ++i) {
    const zqHistPoint &step = m_points[i - 1], &next = m_points[i];
    const bool last = next.coordinate == b.start;
    const double before = line - step.value;
    line = last ? next.value : a.value + (static_cast<double>(next.coordinate) - a.end) * slope;
    const double after = line - step.value;
    const double width = static_cast<double>(next.coordinate) - step.coordinate;
    sum += before * after >= 0
               ? std::abs(width * (before + after))
               : width * (before * before + after * after) / (std::abs(before) + std::abs(after));
    if (last) return sum / 2;
  }
  return 0.0;
}

// ---- Filling ------------------------------------------------------------------------------------------

// Gives the points from first up to last, exclusive, one value; a point that then changes nothing goes too.
void zqHistogram::Level(std::size_t first, std::size_t last, std::int32_t level) {
  m_points[first].value = level;
  if (last < m_points.size() && m_points[last].value == level) ++last;
  if (first > 0 && m_points[first - 1].value == level) --first;  // the step before goes on
  m_points.erase(m_points.begin() + static_cast<std::ptrdiff_t>(first) + 1,
                 m_points.begin() + static_cast<std::ptrdiff_t>(last));
}

std::int16_t zqHistogram::FillUpMin(const zqHistSegm& v) {
  const std::int32_t level = std::min(v.leftPeak, v.rightPeak);
  std::size_t right = FirstAfter(v.start);
  std::size_t left = right;
  while (left > 0 && m_points[left - 1].value < level) --left;
  while (right < m_points.size() && m_points[right].value < level) ++right;
  if (left == 0 || right == m_points.size()) return zqStatusRefused;
  if (m_points[left - 1].value > level && m_points[right].value > level) return zqStatusRefused;
  if (left < right) Level(left, right, level);
  return zqStatusOK;
}

std::int16_t zqHistogram::FloodValley(std::int32_t x, std::int32_t level, std::int32_t* left,
                                      std::int32_t* right) {
  std::size_t after = FirstAfter(x);
  std::size_t before = after;
  while (before > 0 && (m_points[before - 1].coordinate >= x || m_points[before - 1].value <= level))
    --before;
  while (after < m_points.size() && m_points[after].value <= level) ++after;
  if (before == 0 || after == m_points.size() || before == after || m_points[before].value > level)
    return zqStatusRefused;
  if (left) *left = m_points[before - 1].coordinate;
  if (right) *right = m_points[after].coordinate;
  Level(before, after, level);
  return zqStatusOK;
}

std::int16_t zqHistogram::MergeMinToNext(const zqHistSegm& v, const zqHistSegm& next) {
  const std::int32_t level = v.rightPeak;
  const std::size_t afterFirst = FirstAfter(v.start), right = FirstAfter(next.start);
  const auto isValley = [&](std::size_t after, std::int32_t start) {
    return after > 0 && m_points[after - 1].coordinate == start && m_points[after - 1].value == v.value;
  };
  if (!isValley(afterFirst, v.start) || !isValley(right, next.start)) return zqStatusRefused;
  if (afterFirst < 2 || right <= afterFirst || right == m_points.size()) return zqStatusRefused;
  const std::size_t first = afterFirst - 1;
  if (m_points[first - 1].value < level || m_points[right].value < level) return zqStatusRefused;
  Level(first, right, level);
  return zqStatusOK;
}
