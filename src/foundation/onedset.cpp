/*
 * Keeps segments that include their start but not their end, and answers questions by binary
 * search or by walking two sets in step. An addition that comes in order takes its place at once;
 * others wait behind the first m_ready segments until a reader asks for the segments, and Settle
 * then sorts and unites them. So even a const question may rewrite the vector while additions
 * wait. Operations that compute a new set build it aside through Become, which swaps it in when it
 * is complete.
 */
#include "foundation/onedset.h"

#include <algorithm>
#include <new>

#include "foundation/sortcoord.h"

namespace {

bool StartsBefore(const zqSegm& a, const zqSegm& b) { return a.start < b.start; }

// Two 32-bit ends can lie further apart than 32 bits can tell, so the difference is taken in 64
// and then clamped.
std::int32_t Distance(std::int32_t from, std::int32_t to) { return zqClampCoord(std::int64_t{to} - from); }
std::int32_t Length(const zqSegm& s) { return Distance(s.start, s.end); }

template <class T>
void PutResult(T* out, const T& value) {
  if (out) *out = value;
}

}  // namespace

// ---- Keeping order ------------------------------------------------------------------------------------

// Does without memory when there is none, so that a question can always be answered.
void OneDSet::Settle() const {
  // Callers come here only while additions wait, so there is at least one segment to point to,
  // here and at last below.
  const auto added = m_segms.begin() + static_cast<std::ptrdiff_t>(m_ready);
  SortByCoordinate(&*added, m_segms.size() - m_ready, [](const zqSegm& s) { return s.start; });
  std::inplace_merge(m_segms.begin(), added, m_segms.end(), StartsBefore);
  auto last = m_segms.begin();
  for (auto s = last + 1; s != m_segms.end(); ++s) {
    // Touching is enough to unite: [0,5), [3,8) and [8,9) become [0,9). The larger end counts,
    // since a segment may lie wholly inside the one before, as [2,4) in [0,10).
    if (s->start <= last->end)
      last->end = std::max(last->end, s->end);
    else
      *++last = *s;
  }
  m_segms.erase(last + 1, m_segms.end());
  m_ready = m_segms.size();
}

// Replaces the contents with what build puts into a vector; without memory they stay.
template <class Build>
std::int16_t OneDSet::Become(Build build) {
  try {
    std::vector<zqSegm> result;
    // What build delivers must already be ascending and apart, for all of it is declared ready
    // below. As it goes into a vector of its own, build may read this set, even as both operands.
    build(result);
    m_segms.swap(result);
    m_ready = m_segms.size();
    return m_status = zqStatusOK;
  } catch (const std::bad_alloc&) {
    return m_status = zqStatusNoMemory;
  }
}

std::vector<zqSegm>::const_iterator OneDSet::FirstEndingAfter(std::int32_t v) const {
  // The search relies on ends that ascend, as they do in a settled set. An end does not belong to
  // its segment: with [0,5) and [8,12), 4 finds the first and 5 the second.
  return std::partition_point(begin(), end(), [v](const zqSegm& s) { return s.end <= v; });
}

void OneDSet::Clear() {
  m_segms.clear();
  m_ready = 0;
}

OneDSet& OneDSet::operator=(const zqSegm& s) {
  // s may refer to a segment of this very set, which Clear would take away.
  const zqSegm copy = s;
  Clear();
  *this += copy;
  return *this;
}

// ---- Measures -----------------------------------------------------------------------------------------

zqSegm OneDSet::GetSegm(std::int32_t n) const {
  // GetLastSegm asks for -1 when the set is empty, so n is checked before it becomes an unsigned
  // index.
  return n >= 0 && n < Count() ? Segms()[static_cast<std::size_t>(n)] : zqSegm();
}

std::int32_t OneDSet::Size() const { return Distance(Start(), End()); }

std::int32_t OneDSet::SumLength() const {
  std::int64_t sum = 0;
  for (const zqSegm& s : *this) sum += std::int64_t{s.end} - s.start;
  return zqClampCoord(sum);
}

std::int32_t OneDSet::MinSegmSize() const {
  // No segment is longer than the whole, so Size is a fit beginning, and it is 0 for an empty set.
  std::int32_t size = Size();
  for (const zqSegm& s : *this) size = std::min(size, Length(s));
  return size;
}

std::int32_t OneDSet::MaxSegmSize() const {
  std::int32_t size = 0;
  for (const zqSegm& s : *this) size = std::max(size, Length(s));
  return size;
}

std::int32_t OneDSet::MinGapSize() const {
  const auto& segms = Segms();
  // Without this a single segment would answer its own length as a gap.
  if (segms.size() < 2) return 0;
  std::int32_t size = Size();
  for (std::size_t i = 1; i < segms.size(); ++i)
    size = std::min(size, Distance(segms[i - 1].end, segms[i].start));
  return size;
}

std::int32_t OneDSet::MaxGapSize() const {
  const auto& segms = Segms();
  std::int32_t size = 0;
  for (std::size_t i = 1; i < segms.size(); ++i)
    size = std::max(size, Distance(segms[i - 1].end, segms[i].start));
  return size;
}

bool OneDSet::GetMaxSegm(zqSegm* out, bool first) const {
  if (!out || Count() == 0) return false;
  std::int32_t size = 0;
  for (const zqSegm& s : *this) {
    // Equal lengths are passed over for the first and replace the choice for the last: of [0,3)
    // and [5,8) it takes [0,3) or [5,8). Lengths are above 0, so out is filled by the first
    // segment at the latest.
    if (Length(s) < size || (first && Length(s) == size)) continue;
    size = Length(s);
    *out = s;
  }
  return true;
}

// ---- Questions ----------------------------------------------------------------------------------------

bool OneDSet::operator&(std::int32_t v) const {
  const auto s = FirstEndingAfter(v);
  // When v lies in a gap, the segment found is the one behind that gap and starts after v.
  return s != end() && s->start <= v;
}

bool OneDSet::operator&(const zqSegm& s) const {
  const auto first = FirstEndingAfter(s.start);
  return first != end() && first->start < s.end;
}

bool OneDSet::operator&(const OneDSet& o) const {
  for (auto a = begin(), b = o.begin(); a != end() && b != o.end();) {
    if (a->start < b->end && b->start < a->end) return true;
    // The one that ends first can't meet anything further on in the other set, so it is done with.
    a->end < b->end ? ++a : ++b;
  }
  return false;
}

bool OneDSet::Contains(const zqSegm& s) const {
  const auto first = FirstEndingAfter(s.start);
  // Segments of the set don't touch, so s must fit into a single one. The last test turns away an
  // s that ends at or before the start of that one.
  return first != end() && first->start <= s.start && s.end <= first->end && s.end > first->start;
}

bool OneDSet::Contains(const OneDSet& o) const {
  return std::all_of(o.begin(), o.end(), [this](const zqSegm& s) { return Contains(s); });
}

bool OneDSet::GetParentSegm(std::int32_t v, zqSegm* out, std::int32_t* index) const {
  // This 0 stays when out is null or the set is empty; -1 tells of a search among segments that
  // found none.
  PutResult(index, 0);
  if (!out) return false;
  const auto s = FirstEndingAfter(v);
  const bool found = s != end() && s->start <= v;
  *out = found ? *s : zqSegm();
  if (Count()) PutResult(index, found ? static_cast<std::int32_t>(s - begin()) : -1);
  return found;
}

bool OneDSet::GetParentSegm(const zqSegm& s, zqSegm* out, std::int32_t* index) const {
  // s and out may be the same object, and the search by point writes to out before the end is
  // compared.
  const zqSegm wanted = s;
  if (out && GetParentSegm(wanted.start, out, index) && wanted.end > out->start && wanted.end <= out->end)
    return true;
  // Here each failure answers -1, also for an empty set, unlike the search by point.
  PutResult(index, -1);
  PutResult(out, zqSegm());
  return false;
}

bool OneDSet::GetParentGap(std::int32_t v, zqSegm* out, std::int32_t* index) const {
  PutResult(index, 0);
  if (!out) return false;
  *out = zqSegm();
  if (Count() == 0) return false;
  const auto next = FirstEndingAfter(v);
  // A gap needs a segment on both sides, so what lies before the first or behind the last is none.
  // In [0,5), [8,12), [20,25) the number 15 finds the third segment, hence the gap [12,20) with
  // index 1.
  const bool found = next != begin() && next != end() && v < next->start;
  if (found) *out = zqSegm((next - 1)->end, next->start);
  PutResult(index, found ? static_cast<std::int32_t>(next - begin()) - 1 : -1);
  return found;
}

// ---- Changes ------------------------------------------------------------------------------------------

std::int16_t OneDSet::operator+=(const zqSegm& s) {
  m_status = zqStatusOK;
  if (!zqRect::IsExtent(s.start, s.end)) return m_status;
  // Text comes mostly in order: what reaches the last segment or lies behind it has its place at once.
  const bool ordered = m_ready == m_segms.size() && (m_segms.empty() || s.start >= m_segms.back().start);
  // Earlier segments end before the last one starts, so s can touch none but the last, and
  // widening that keeps the order.
  if (ordered && !m_segms.empty() && s.start <= m_segms.back().end) {
    m_segms.back().end = std::max(m_segms.back().end, s.end);
    return m_status;
  }
  try {
    m_segms.push_back(s);
  } catch (const std::bad_alloc&) {
    return m_status = zqStatusNoMemory;
  }
  // After one addition out of order, later ones wait too, until the set is settled. The limit
  // grows with the ready part so that merges stay rare: with 1000 ready, the 315th waiting segment
  // sets one off.
  if (ordered)
    ++m_ready;
  else if (m_segms.size() > m_ready + m_ready / 4 + 64)
    Settle();
  return m_status;
}

std::int16_t OneDSet::operator+=(const OneDSet& o) {
  // A set united with itself stays as it is, and the loop below must not add to the vector it
  // walks.
  if (&o == this) return m_status = zqStatusOK;
  for (const zqSegm& s : o)
    if (*this += s; m_status != zqStatusOK) break;
  // After a failure the segments added so far stay in the set.
  return m_status;
}

std::int16_t OneDSet::operator&=(const OneDSet& o) {
  return Become([&](std::vector<zqSegm>& result) {
    for (auto a = begin(), b = o.begin(); a != end() && b != o.end();) {
      const zqSegm both(std::max(a->start, b->start), std::min(a->end, b->end));
      // Two segments that miss each other give a start at or behind the end. [0,10) with [3,5) and
      // [8,12) leaves [3,5) and [8,10).
      if (both.start < both.end) result.push_back(both);
      a->end < b->end ? ++a : ++b;
    }
  });
}

std::int16_t OneDSet::operator&=(const zqSegm& s) {
  return Become([&](std::vector<zqSegm>& result) {
    // Nothing is common with a segment without extent, so the set becomes empty.
    if (s.start >= s.end) return;
    for (auto a = FirstEndingAfter(s.start); a != end() && a->start < s.end; ++a)
      result.emplace_back(std::max(a->start, s.start), std::min(a->end, s.end));
  });
}

std::int16_t OneDSet::operator-=(const OneDSet& o) {
  return Become([&](std::vector<zqSegm>& result) {
    auto b = o.begin();
    for (const zqSegm& s : *this) {
      std::int32_t from = s.start;
      while (b != o.end() && b->end <= from) ++b;
      // from is where the rest of s begins: [0,20) less [3,5) and [8,10) gives [0,3), [5,8) and
      // [10,20). The loop moves a copy of b, because one cut may reach into the next segment as
      // well.
      for (auto cut = b; cut != o.end() && cut->start < s.end; ++cut) {
        if (from < cut->start) result.emplace_back(from, cut->start);
        from = cut->end;
      }
      if (from < s.end) result.emplace_back(from, s.end);
    }
  });
}

std::int16_t OneDSet::operator-=(const zqSegm& s) {
  if (m_status != zqStatusOK || s.start >= s.end) return m_status;
  return *this -= OneDSet(s);
}

std::int16_t OneDSet::GetComplement(OneDSet* out) const {
  // A refusal leaves out and its status untouched.
  if (!out || out == this) return zqStatusRefused;
  return out->Become([&](std::vector<zqSegm>& result) {
    const auto& segms = Segms();
    for (std::size_t i = 1; i < segms.size(); ++i) result.emplace_back(segms[i - 1].end, segms[i].start);
  });
}

std::int16_t OneDSet::GetComplement(std::int32_t lo, std::int32_t hi, OneDSet* out) const {
  if (!out || out == this || lo >= hi) return zqStatusRefused;
  if (Count() && (lo > Start() || hi < End())) return zqStatusRefused;
  return out->Become([&](std::vector<zqSegm>& result) {
    for (const zqSegm& s : *this) {
      // lo moves along as the end of what is covered. From 0 to 20 around [3,5) and [8,20) it
      // yields [0,3) and [5,8), and nothing at the end, where lo has reached hi.
      if (lo < s.start) result.emplace_back(lo, s.start);
      lo = s.end;
    }
    if (lo < hi) result.emplace_back(lo, hi);
  });
}

std::int16_t OneDSet::CloseSmallGaps(std::int32_t maxGap, std::int32_t* closed) {
  PutResult(closed, 0);
  // Count settles the set, which lets the loop below walk m_segms directly. With nothing to close,
  // the status of the operation before is answered.
  if (Count() < 2 || MinGapSize() > maxGap) return m_status;
  auto last = m_segms.begin();
  for (auto s = last + 1; s != m_segms.end(); ++s) {
    if (Distance(last->end, s->start) <= maxGap)
      last->end = s->end;
    else
      *++last = *s;
  }
  // Each closed gap costs one segment, so three that become one count 2. It must be taken before
  // the erasure.
  PutResult(closed, static_cast<std::int32_t>(m_segms.end() - last - 1));
  m_segms.erase(last + 1, m_segms.end());
  m_ready = m_segms.size();
  return m_status = zqStatusOK;
}

// At the edge of the number range segments lose what would lie beyond it.
OneDSet& OneDSet::operator+=(std::int32_t d) {
  // Called to settle the set: m_ready is set to the full size below, which would declare waiting
  // segments ordered.
  Segms();
  for (zqSegm& s : m_segms)
    s = zqSegm(zqClampCoord(std::int64_t{s.start} + d), zqClampCoord(std::int64_t{s.end} + d));
  // A segment pushed wholly beyond the edge has both ends clamped to the same number.
  std::erase_if(m_segms, [](const zqSegm& s) { return s.start >= s.end; });
  m_ready = m_segms.size();
  return *this;
}

// ---- Statistics ---------------------------------------------------------------------------------------

std::int32_t OneDSet::EvaluateInsideSegm(const zqSegm& r, std::int32_t* firstStart, std::int32_t* lastEnd,
                                         std::int32_t* minLen, std::int32_t* maxLen, std::int32_t* total,
                                         std::int32_t* average, OneDSet* inside) const {
  const bool empty = Count() == 0;
  // The beginnings stand at the opposite ends, so that the first segment inside replaces them.
  std::int32_t first = empty ? 0 : End(), last = empty ? 0 : Start(), shortest = Size(), longest = 0,
               count = 0;
  std::int64_t sum = 0;
  OneDSet found;
  for (const zqSegm& s : *this) {
    // Ends ascend, so no later segment can lie inside either.
    if (s.end > r.end) break;
    if (s.start < r.start) continue;
    first = std::min(first, s.start);
    last = std::max(last, s.end);
    shortest = std::min(shortest, Length(s));
    longest = std::max(longest, Length(s));
    sum += std::int64_t{s.end} - s.start;
    ++count;
    // Gathered apart and handed over after the loop, so inside may be the set that is being
    // walked. If this set is empty, inside keeps what it had.
    if (inside) found += s;
  }
  PutResult(firstStart, first);
  PutResult(lastEnd, last);
  PutResult(minLen, shortest);
  PutResult(maxLen, longest);
  PutResult(total, zqClampCoord(sum));
  PutResult(average, zqClampCoord(count > 1 ? sum / count : sum));
  if (!empty) PutResult(inside, found);
  return count;
}

std::int32_t OneDSet::EvaluatePeriods(std::int32_t* minPeriod, std::int32_t* maxPeriod,
                                      std::int32_t* avgPeriod, const zqSegm* range) const {
  std::int32_t shortest = Size(), longest = 0, count = 0;
  std::int64_t sum = 0;
  const auto& segms = Segms();
  for (std::size_t i = 0; i < segms.size(); ++i) {
    if (range && segms[i].end > range->end) break;
    // The first segment has none before it to measure from. Starts at 0, 10 and 25 give the
    // periods 10 and 15, with an average of 12.
    if (i == 0 || (range && segms[i].start < range->start)) continue;
    const std::int32_t period = Distance(segms[i - 1].start, segms[i].start);
    shortest = std::min(shortest, period);
    longest = std::max(longest, period);
    sum += period;
    ++count;
  }
  PutResult(minPeriod, shortest);
  PutResult(maxPeriod, longest);
  PutResult(avgPeriod, zqClampCoord(count > 1 ? sum / count : sum));
  return count;
}

void OneDSet::WhereIsSegm(const zqSegm& s, bool* before, bool* after, bool* startInside,
                          std::int32_t* startIndex, bool* endInside, std::int32_t* endIndex) const {
  *before = *after = *startInside = *endInside = false;
  *startIndex = *endIndex = -1;
  // The six outputs are written without a test, so none may be null.
  const std::int32_t last = Count() - 1;
  if (last < 0) {
    *before = *after = true;
    m_status = zqStatusRefused;
  } else if (s.end < Start()) {
    *before = true;
    *startIndex = *endIndex = 0;
  } else if (s.start > End()) {
    *after = true;
    *startIndex = *endIndex = last;
  } else {
    // Here an end counts as part of its segment, unlike in FirstEndingAfter. For [5,9) against
    // [0,5) and [8,12) both ends are inside, with the indexes 0 and 1; [6,20) starts outside
    // before index 1 and ends at -1.
    const auto reaches = [](const zqSegm& a, std::int32_t v) { return a.end < v; };
    const auto a = std::lower_bound(begin(), end(), s.start, reaches);
    const auto b = std::lower_bound(a, end(), s.end, reaches);
    *startIndex = static_cast<std::int32_t>(a - begin());
    *startInside = s.start >= a->start;
    if (b != end()) {
      *endIndex = static_cast<std::int32_t>(b - begin());
      *endInside = s.end >= b->start;
    }
  }
}

std::int16_t OneDSet::TestIt() const { return Count() && Start() >= 0 ? zqStatusOK : zqStatusRefused; }

void OneDSet::PrintIt(std::FILE* f, const char* title) const {
  const std::int32_t n = Count();
  std::fprintf(f, "\n %s", title);
  if (n == 0) {
    std::fprintf(f, "\n     Empty set! ");
    return;
  }
  std::fprintf(f, "\n Entries:%d;", n);
  if (n > 1) std::fprintf(f, "\n  size:%d-%d=%d; sum=%d;", End(), Start(), Size(), SumLength());
  const std::int32_t minSegm = MinSegmSize(), maxSegm = MaxSegmSize(), minGap = MinGapSize(),
                     maxGap = MaxGapSize();
  if (n > 2) std::fprintf(f, " Min/max segm=%d/%d; Min/max gap=%d/%d;", minSegm, maxSegm, minGap, maxGap);
  const char* column = "min-max;  size;";
  std::fprintf(f, "\n  --- %s", column);
  if (n > 1) std::fprintf(f, "    gap;             %s", column);
  if (n > 2) std::fprintf(f, "    gap;");

  const auto mark = [](std::int32_t size, std::int32_t min, std::int32_t max) {
    // Marks the smallest with m and the largest with M, and none when all are equal.
    return min == max ? "  " : size == min ? " m" : size == max ? " M" : "  ";
  };
  const auto entry = [&](std::int32_t i) {
    const zqSegm s = GetSegm(i);
    std::fprintf(f, " %2d] %4d-%4d %4d %s", i, s.start, s.end, Length(s), mark(Length(s), minSegm, maxSegm));
    if (i + 1 == n) return;
    const std::int32_t gap = Distance(s.end, GetSegm(i + 1).start);
    std::fprintf(f, "  %4d %s", gap, mark(gap, minGap, maxGap));
  };
  // The entries run down two columns, the left one longer when n is odd: 5 entries make 3 rows,
  // with 3 and 4 on the right.
  const std::int32_t rows = (n + 1) / 2;
  for (std::int32_t row = 0; row < rows; ++row) {
    std::fprintf(f, "\n");
    entry(row);
    if (row + rows >= n) continue;
    std::fprintf(f, "     ");
    entry(row + rows);
  }
}
