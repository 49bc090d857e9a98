#pragma once
#include <cstdint>
#include <cstdio>
#include <vector>

#include "foundation/rect.h"
#include "foundation/status.h"

/// A set of points on one axis, as ascending segments that neither overlap nor touch. Region, column and
/// table finding keep projections in it, and look for separators in the gaps between them.
///
/// Adding a segment unites it with all that it overlaps or touches. Segments without extent or with an unset
/// end, as unset rectangles project them, are passed over. Added segments are gathered and merged when
/// somebody looks, so thousands may be added in any order. Lengths beyond 32 bits answer the largest number.
class OneDSet {
 public:
  OneDSet() = default;
  OneDSet(const zqSegm& s) { *this += s; }
  OneDSet(const OneDSet&) = default;
  virtual ~OneDSet() = default;
  OneDSet& operator=(const OneDSet&) = default;
  OneDSet& operator=(const zqSegm& s);

  /// What the last operation with a status answered. Subtracting a segment is refused while it is an error.
  std::int16_t GetStatus() const { return m_status; }
  void Clear();

  std::int32_t Count() const { return static_cast<std::int32_t>(Segms().size()); }
  std::vector<zqSegm>::const_iterator begin() const { return Segms().begin(); }
  std::vector<zqSegm>::const_iterator end() const { return Segms().end(); }
  /// The n-th segment from 0, an empty one when there is none.
  zqSegm GetSegm(std::int32_t n) const;
  zqSegm GetFirstSegm() const { return GetSegm(0); }
  zqSegm GetLastSegm() const { return GetSegm(Count() - 1); }

  // All 0 for an empty set.
  std::int32_t Start() const { return GetFirstSegm().start; }
  std::int32_t End() const { return GetLastSegm().end; }
  std::int32_t Size() const;       ///< from Start to End, gaps included
  std::int32_t SumLength() const;  ///< without the gaps
  std::int32_t MinSegmSize() const;
  std::int32_t MaxSegmSize() const;
  std::int32_t MinGapSize() const;
  std::int32_t MaxGapSize() const;
  /// The longest segment; of equal ones the first or the last.
  bool GetMaxSegm(zqSegm* out, bool first) const;

  bool operator&(std::int32_t v) const;
  bool operator&(const zqSegm& s) const;  ///< touching is no overlap
  bool operator&(const OneDSet& o) const;
  bool Contains(const zqSegm& s) const;
  bool Contains(const OneDSet& o) const;
  bool operator==(const OneDSet& o) const { return Segms() == o.Segms(); }
  /// The segment that holds v, and its number; an empty one and -1 when none does.
  bool GetParentSegm(std::int32_t v, zqSegm* out, std::int32_t* index = nullptr) const;
  bool GetParentSegm(const zqSegm& s, zqSegm* out, std::int32_t* index = nullptr) const;
  bool GetParentGap(std::int32_t v, zqSegm* out, std::int32_t* index = nullptr) const;
  static bool OverlapOrTouch(const zqSegm& a, const zqSegm& b) {
    return a.start <= b.end && b.start <= a.end;
  }

  // These answer a status.
  std::int16_t operator+=(const zqSegm& s);
  std::int16_t operator+=(const OneDSet& o);
  std::int16_t operator&=(const zqSegm& s);
  std::int16_t operator&=(const OneDSet& o);
  std::int16_t operator-=(const zqSegm& s);
  std::int16_t operator-=(const OneDSet& o);
  /// The parts of [lo, hi) outside the set; refused unless that range encloses the set.
  std::int16_t GetComplement(std::int32_t lo, std::int32_t hi, OneDSet* out) const;
  /// The gaps between the segments.
  std::int16_t GetComplement(OneDSet* out) const;
  std::int16_t GetAllGaps(OneDSet* out) const {
    return out ? m_status = GetComplement(out) : zqStatusRefused;
  }
  /// Fills the gaps that are not longer than maxGap.
  std::int16_t CloseSmallGaps(std::int32_t maxGap, std::int32_t* closed = nullptr);
  /// Shifts every segment.
  OneDSet& operator+=(std::int32_t d);

  /// Counts the segments that lie wholly in r and measures them; inside receives them. With none inside,
  /// firstStart is End, lastEnd is Start and minLen is Size. Outputs may be null.
  std::int32_t EvaluateInsideSegm(const zqSegm& r, std::int32_t* firstStart, std::int32_t* lastEnd,
                                  std::int32_t* minLen, std::int32_t* maxLen, std::int32_t* total,
                                  std::int32_t* average, OneDSet* inside) const;
  /// Counts and measures the distances from one start to the next. In a range the first one is measured from
  /// the segment before.
  std::int32_t EvaluatePeriods(std::int32_t* minPeriod, std::int32_t* maxPeriod, std::int32_t* avgPeriod,
                               const zqSegm* range = nullptr) const;
  /// Where a segment would go: before or after the whole set, or from the segment that its start reaches to
  /// the one that its end reaches (-1: beyond the last).
  void WhereIsSegm(const zqSegm& s, bool* before, bool* after, bool* startInside, std::int32_t* startIndex,
                   bool* endInside, std::int32_t* endIndex) const;

  /// Refuses an empty set, and one that reaches below 0.
  std::int16_t TestIt() const;
  void PrintIt(std::FILE* f, const char* title) const;

 private:
  const std::vector<zqSegm>& Segms() const {
    if (m_ready != m_segms.size()) Settle();
    return m_segms;
  }
  void Settle() const;
  std::vector<zqSegm>::const_iterator FirstEndingAfter(std::int32_t v) const;
  template <class Build>
  std::int16_t Become(Build build);

  mutable std::vector<zqSegm> m_segms;
  mutable std::size_t m_ready = 0;  // so many are in order; the others have been added since
  mutable std::int16_t m_status = zqStatusOK;
};
