#include "foundation/histogram.h"

#include <algorithm>
#include <new>

#include "foundation/onedset.h"
#include "foundation/sortcoord.h"

namespace {

// How far a step reaches that has no point on one side.
constexpr std::int32_t kFarLeft = -1073741824;
constexpr std::int32_t kFarRight = 1073741823;

template <class T>
void Put(T* out, const T& value) {
  if (out) *out = value;
}

// Appends a point unless the value stays the same there.
void Extend(std::vector<zqHistPoint>& points, std::int32_t coordinate, std::int32_t value) {
  if (value != (points.empty() ? 0 : points.back().value)) points.push_back({coordinate, value});
}

}  // namespace

// ---- Building -----------------------------------------------------------------------------------------

// Merges from the far end, where all changes have cancelled out, into room that Gather has made: a question
// never needs memory.
void zqHistogram::Settle() const {
  SortByCoordinate(m_changes.data(), m_changes.size(), [](const Change& c) { return c.coordinate; });
  std::size_t point = m_points.size(), change = m_changes.size(), written = point + change;
  m_points.resize(written);
  for (std::int64_t added = 0; point > 0 || change > 0;) {
    const std::int32_t x = change == 0 ? m_points[point - 1].coordinate
                           : point == 0
                               ? m_changes[change - 1].coordinate
                               : std::max(m_points[point - 1].coordinate, m_changes[change - 1].coordinate);
    const std::int64_t old = point ? m_points[point - 1].value : 0;
    if (point && m_points[point - 1].coordinate == x) --point;
    m_points[--written] = {x, zqClampCoord(old + added)};
    while (change > 0 && m_changes[change - 1].coordinate == x) added -= m_changes[--change].by;
  }
  m_changes.clear();

  std::int32_t before = 0;
  std::size_t kept = 0;
  for (; written < m_points.size(); ++written) {
    if (m_points[written].value == before) continue;
    before = m_points[written].value;
    m_points[kept++] = m_points[written];
  }
  m_points.resize(kept);
}

// Makes room for n more changes, there and among the points, and merges when many have gathered.
std::int16_t zqHistogram::Gather(std::size_t n) {
  try {
    if (m_changes.size() > 128 + m_points.size() / 4) Settle();
    const auto reserve = [](auto& vector, std::size_t size) {
      if (size > vector.capacity()) vector.reserve(std::max(size, 2 * vector.capacity()));
    };
    reserve(m_changes, m_changes.size() + n);
    reserve(m_points, m_points.size() + m_changes.size() + n);
    return m_status = zqStatusOK;
  } catch (const std::bad_alloc&) {
    return m_status = zqStatusNoMemory;
  }
}

std::int16_t zqHistogram::AddSegm(const zqSegm& s, std::int32_t v) {
  if (v < 1 || !zqRect::IsExtent(s.start, s.end)) return m_status = zqStatusOK;
  if (Gather(2) == zqStatusOK) {
    m_changes.push_back({s.start, v});
    m_changes.push_back({s.end, -v});
  }
  return m_status;
}

std::int16_t zqHistogram::operator+=(const OneDSet& set) {
  m_status = zqStatusOK;
  for (const zqSegm& s : set)
    if (AddSegm(s, 1) != zqStatusOK) break;
  return m_status;
}

std::int16_t zqHistogram::operator+=(const zqHistogram& h) {
  const std::vector<zqHistPoint> steps = h.Points();  // h may be this histogram
  if (Gather(steps.size()) != zqStatusOK) return m_status;
  std::int32_t before = 0;
  for (const zqHistPoint& p : steps) {
    m_changes.push_back({p.coordinate, p.value - before});
    before = p.value;
  }
  return m_status;
}

zqHistPlace zqHistogram::WhereIsSegm(const zqSegm& s, std::int32_t v) const {
  using enum zqHistPlace::Start;
  using enum zqHistPlace::End;
  zqHistPlace place;
  const auto& points = Points();
  if (points.empty()) return place;
  const std::int32_t last = Count() - 1;
  const auto stepAt = [&](std::int32_t x) { return static_cast<std::int32_t>(FirstAfter(x)) - 1; };
  const auto isAt = [&](std::int32_t i, std::int32_t x) { return i >= 0 && GetPoint(i).coordinate == x; };
  const auto value = [&](std::int32_t i) {
    return std::int64_t{i >= 0 && i <= last ? GetPoint(i).value : 0};
  };
  const std::int32_t a = place.startIndex = stepAt(s.start), b = place.endIndex = stepAt(s.end);
  place.startOnPoint = isAt(a, s.start);
  place.endOnPoint = isAt(b, s.end);
  place.before = s.end <= points.front().coordinate;
  place.after = s.start >= points.back().coordinate;
  if (place.before || place.after) return place;

  if (a >= 0) {
    const std::int64_t previous = value(a - 1), raised = value(a) + v, next = value(a + 1);
    if (!place.startOnPoint)
      place.startCode = next == raised  ? kInsideMeetsNext
                        : next > raised ? kInsideBelowNext
                                        : kInsideAboveNext;
    else if (previous == raised)
      place.startCode = next == raised ? kJoinsBoth : kJoinsBefore;
    else if (previous > raised)
      place.startCode = next == raised ? kBelowBeforeMeetsNext : kBelowBefore;
    else
      place.startCode = kAboveBefore;
  }
  const std::int64_t rise = value(b) - value(b - 1);
  if (place.endOnPoint)
    place.endCode = rise <= 0 ? kOnDrop : rise == v ? kOnLevelledRise : kOnRise;
  else
    place.endCode = rise < 0 ? kBehindDrop : kBehindRise;
  return place;
}

void zqHistogram::Clear() {
  m_points.clear();
  m_changes.clear();
}

std::int16_t zqHistogram::Set(const zqSegm& s) {
  const zqSegm copy = s;
  Clear();
  return AddSegm(copy, 1);
}

std::int16_t zqHistogram::Set(const zqHistogram& src, zqSegm* extent, std::int32_t* maxValue,
                              std::int32_t* lowestMin) {
  Put(lowestMin, src.GetLowestLocalMin());
  Put(maxValue, src.MaxAndRange(extent, nullptr, nullptr));
  *this = src;
  return m_status = zqStatusOK;
}

std::int16_t zqHistogram::MakeFromArray(std::int32_t n, const zqHistPoint* points) {
  std::vector<zqHistPoint> result;
  bool sound = points && n >= 1 && points[n - 1].value == 0;
  for (std::int32_t i = 0; sound && i < n; ++i) {
    sound = points[i].value >= 0 && (i == 0 || points[i - 1].coordinate < points[i].coordinate);
    Extend(result, points[i].coordinate, points[i].value);
  }
  Clear();
  if (!sound) return m_status = zqStatusRefused;
  m_points.swap(result);
  return m_status = zqStatusOK;
}

std::int16_t zqHistogram::AppendHist(const zqSegm& s, std::int32_t v) {
  if (Count() && s.start < m_points.back().coordinate) return zqStatusOK;
  return AddSegm(s, v);
}

std::int16_t zqHistogram::Clip(zqHistogram& out, std::int32_t cut, const zqSegm* limit, zqSegm* extent,
                               std::int32_t* maxValue, std::int32_t* minValue) const {
  const zqSegm total = TotalRange();
  const bool everywhere = !limit || (limit->start <= total.start && total.end <= limit->end);
  if (cut == 0 && everywhere) return out.Set(*this, extent, maxValue, minValue);

  const zqSegm range =
      everywhere ? total : zqSegm(std::max(total.start, limit->start), std::min(total.end, limit->end));
  std::vector<zqHistPoint> result;
  const auto& points = Points();
  for (std::size_t i = 0; i + 1 < points.size() && range.start < range.end; ++i) {
    if (points[i + 1].coordinate <= range.start) continue;
    if (points[i].coordinate >= range.end) break;
    const std::int64_t value = std::max<std::int64_t>(std::int64_t{points[i].value} - cut, 0);
    Extend(result, std::max(points[i].coordinate, range.start), zqClampCoord(value));
  }
  Extend(result, range.end, 0);
  out.Clear();
  out.m_points.swap(result);
  Put(maxValue, out.MaxAndRange(extent, nullptr, nullptr));
  Put(minValue, out.GetMin());
  return out.m_status = m_status = zqStatusOK;
}

// ---- Points and steps ---------------------------------------------------------------------------------

// The number of the first point beyond x.
std::size_t zqHistogram::FirstAfter(std::int32_t x) const {
  const auto after =
      std::partition_point(begin(), end(), [x](const zqHistPoint& p) { return p.coordinate <= x; });
  return static_cast<std::size_t>(after - begin());
}

zqHistPoint zqHistogram::GetPoint(std::int32_t n) const {
  if (n >= 0 && n < Count()) return m_points[static_cast<std::size_t>(n)];
  m_status = zqStatusRefused;
  return {0, -1};
}

std::int32_t zqHistogram::GetLastValue() const {
  return Count() < 2 ? 0 : m_points[m_points.size() - 2].value;
}

std::int32_t zqHistogram::GetHistValue(std::int32_t x, zqSegm* step) const {
  const std::size_t next = FirstAfter(x);
  const bool first = next == 0, last = next == m_points.size();
  Put(step, zqSegm(first ? std::min(kFarLeft, x) : m_points[next - 1].coordinate,
                   last ? std::max(kFarRight, x) : m_points[next].coordinate));
  return first ? 0 : m_points[next - 1].value;
}

zqSegm zqHistogram::GetParentSegm(std::int32_t x) const {
  zqSegm step;
  GetHistValue(x, &step);
  return step;
}

zqSegm zqHistogram::TotalRange() const {
  return Count() ? zqSegm(m_points.front().coordinate, m_points.back().coordinate) : zqSegm();
}

void zqHistogram::GetSegmIndices(std::int32_t a, std::int32_t b, std::int32_t* first,
                                 std::int32_t* last) const {
  Put(first, -1);
  Put(last, -1);
  if (a >= b) return;
  const auto from = a == INT32_MIN ? 0 : static_cast<std::int32_t>(FirstAfter(a - 1));
  const auto to = static_cast<std::int32_t>(FirstAfter(b));
  if (from >= to) return;
  Put(first, from);
  Put(last, to - 1);
}

std::int16_t zqHistogram::GetSegments(OneDSet* out, std::int32_t threshold) const {
  out->Clear();
  m_status = zqStatusOK;
  const auto& points = Points();
  for (std::size_t i = 0; i + 1 < points.size() && m_status == zqStatusOK; ++i)
    if (points[i].value > threshold)
      m_status = *out += zqSegm(points[i].coordinate, points[i + 1].coordinate);
  return m_status;
}

// ---- Largest and smallest -----------------------------------------------------------------------------

std::int32_t zqHistogram::MaxAndRange(zqSegm* extent, std::int32_t* firstValue,
                                      std::int32_t* lastValue) const {
  Put(extent, TotalRange());
  Put(firstValue, Count() ? m_points.front().value : 0);
  Put(lastValue, 0);
  std::int32_t max = 0;
  for (const zqHistPoint& p : *this) {
    max = std::max(max, p.value);
    if (p.value > 0) Put(lastValue, p.value);
  }
  return max;
}

std::int32_t zqHistogram::RangeOfMax(zqSegm* range, const zqSegm* limit) const {
  std::int32_t max = 0;
  zqSegm found;
  const auto& points = Points();
  for (std::size_t i = 0; i + 1 < points.size(); ++i) {
    const std::int32_t x = points[i].coordinate;
    if (points[i].value <= max || (limit && (x < limit->start || x > limit->end))) continue;
    max = points[i].value;
    found = zqSegm(x, points[i + 1].coordinate);
    if (limit) found.end = std::min(found.end, limit->end);
  }
  Put(range, found);
  return max;
}

std::int32_t zqHistogram::GetMax(const zqSegm* within, zqSegm* firstMax, zqSegm* lastMax) const {
  const zqSegm total = TotalRange(), range = within ? *within : total;
  if (within && (range.start >= range.end || range.start >= total.end || total.start >= range.end)) return 0;
  std::int32_t max = 0;
  zqSegm first = range, last = range;
  const std::size_t begun = FirstAfter(range.start);
  for (std::size_t i = begun ? begun - 1 : 0; i + 1 < m_points.size() && m_points[i].coordinate < range.end;
       ++i) {
    if (m_points[i].value < max || m_points[i].value == 0) continue;
    last = zqSegm(std::max(range.start, m_points[i].coordinate),
                  std::min(range.end, m_points[i + 1].coordinate));
    if (m_points[i].value > max) first = last;
    max = m_points[i].value;
  }
  Put(firstMax, first);
  Put(lastMax, last);
  return max;
}

std::int32_t zqHistogram::GetMin(const zqSegm* within, std::int32_t* at) const {
  Put(at, INT32_MAX);
  const zqSegm total = TotalRange(), range = within ? *within : total;
  if (range.start >= range.end || range.start >= total.end || total.start >= range.end) return 0;
  std::int32_t min = GetHistValue(range.start);
  Put(at, range.start);
  for (std::size_t i = FirstAfter(range.start); i < m_points.size() && m_points[i].coordinate < range.end;
       ++i) {
    if (m_points[i].value >= min) continue;
    min = m_points[i].value;
    Put(at, m_points[i].coordinate);
  }
  return min;
}

std::int32_t zqHistogram::GetLowestLocalMin() const {
  std::int32_t lowest = MaxAndRange(nullptr, nullptr, nullptr);
  for (std::size_t i = 1; i + 1 < m_points.size(); ++i) {
    const std::int32_t value = m_points[i].value;
    if (value < m_points[i - 1].value && value < m_points[i + 1].value) lowest = std::min(lowest, value);
  }
  return lowest;
}

// ---- Areas --------------------------------------------------------------------------------------------

std::int64_t zqHistogram::GetArea(std::int32_t a, std::int32_t b, zqSegm* bestPiece,
                                  std::int64_t* bestArea) const {
  std::int64_t sum = 0, best = 0;
  const std::size_t begun = a < b ? FirstAfter(a) : m_points.size();
  for (std::size_t i = begun ? begun - 1 : 0; i + 1 < m_points.size() && m_points[i].coordinate < b; ++i) {
    const zqSegm piece(std::max(a, m_points[i].coordinate), std::min(b, m_points[i + 1].coordinate));
    const std::int64_t area = (std::int64_t{piece.end} - piece.start) * m_points[i].value;
    sum += area;
    if (area <= best) continue;
    best = area;
    Put(bestPiece, piece);
  }
  Put(bestArea, best);
  return sum;
}

std::int64_t zqHistogram::GetAverage1000(std::int32_t a, std::int32_t b) const {
  if (a >= b) return 0;
  const std::int64_t area = GetArea(a, b), length = std::int64_t{b} - a;
  return area / length * 1000 + area % length * 1000 / length;
}

std::int64_t zqHistogram::GetNthPercentile1000(std::int32_t n) const {
  n = std::clamp(n, 0, 100);
  const std::int64_t total = GetArea();
  const std::int64_t target = total / 100 * n + (total % 100 * n + 50) / 100;
  std::int64_t sum = 0;
  for (std::size_t i = 0; i + 1 < m_points.size(); ++i) {
    const std::int64_t x = m_points[i].coordinate, length = m_points[i + 1].coordinate - x;
    const std::int64_t area = length * m_points[i].value;
    if (area && sum + area >= target)
      return x * 1000 +
             static_cast<std::int64_t>(static_cast<__int128>(target - sum) * 1000 / area) * (length - 1);
    sum += area;
  }
  return 0;
}
