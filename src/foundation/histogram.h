#pragma once
#include <cstdint>
#include <vector>

#include "foundation/rect.h"
#include "foundation/status.h"

class OneDSet;

/// Where a histogram takes a new value, which holds up to the next point.
struct zqHistPoint {
  std::int32_t coordinate = 0;
  std::int32_t value = 0;
  bool operator==(const zqHistPoint&) const = default;
};

/// A valley: the step where a histogram stands lowest between two peaks.
struct zqHistSegm {
  std::int32_t start = 0;
  std::int32_t end = 0;
  std::int32_t value = 0;
  std::int32_t leftPeak = 0;   ///< the highest value since the valley before
  std::int32_t rightPeak = 0;  ///< the highest value up to the next valley
};

/// Where a segment falls among the points of a histogram, and what adding to it there does to its two ends.
struct zqHistPlace {
  /// The raised value at the start, against its neighbours. A start inside a step becomes a new point.
  enum Start : std::int16_t {
    kStartOutside = -1,
    kInsideMeetsNext = 1,
    kInsideBelowNext = 2,
    kInsideAboveNext = 3,
    kJoinsBoth = 4,    ///< on a point, which goes: the steps before and after are as high
    kJoinsBefore = 5,  ///< on a point, which goes
    kBelowBeforeMeetsNext = 7,
    kAboveBefore = 8,
    kBelowBefore = 9,
  };
  /// The step that holds the end, against the one before it. An end that is on no point becomes one.
  enum End : std::int16_t {
    kEndOutside = -1,
    kBehindDrop = 1,  ///< also behind the last point
    kBehindRise = 2,
    kOnDrop = 3,
    kOnLevelledRise = 4,  ///< the point goes
    kOnRise = 5,
  };

  bool before = false;  ///< the segment ends at or before the first point
  bool after = false;   ///< it starts at or behind the last
  bool startOnPoint = false;
  bool endOnPoint = false;
  std::int32_t startIndex = -1;  ///< the point whose step holds the start; -1 before the first
  std::int32_t endIndex = -1;
  Start startCode = kStartOutside;
  End endCode = kEndOutside;
  bool operator==(const zqHistPlace&) const = default;
};

// Orders for the C library's sort as well: by value and then start, and by start.
int CompareHistPointsByValue(const void* a, const void* b);
int CompareHistPointsByCoord(const void* a, const void* b);

/// A step function over one axis that counts what projects onto each place: every text line adds 1 over its
/// extent, and the valleys between the columns show.
///
/// It is kept as the points where the value changes and no others; the last point has the value 0, and
/// outside the points the value is 0. Added segments are gathered and merged when somebody looks, so
/// thousands may be added in any order. Values stay at the largest 32-bit number when they reach it; areas
/// and what is derived from them are 64 bits wide.
class zqHistogram {
 public:
  zqHistogram() = default;
  zqHistogram(const zqSegm& s) { Set(s); }
  zqHistogram(const zqHistogram&) = default;
  virtual ~zqHistogram() = default;
  zqHistogram& operator=(const zqHistogram&) = default;
  zqHistogram& operator=(const zqSegm& s) { return Set(s), *this; }

  std::int16_t GetStatus() const { return m_status; }
  void Clear();
  std::int16_t Set(const zqSegm& s);
  /// Copies, and passes out the extent, the largest value and the lowest inner minimum (GetLowestLocalMin).
  std::int16_t Set(const zqHistogram& src, zqSegm* extent, std::int32_t* maxValue, std::int32_t* lowestMin);
  /// Builds from n points in ascending order, the last with the value 0; they need not be minimal.
  std::int16_t MakeFromArray(std::int32_t n, const zqHistPoint* points);
  /// Adds a step at the end; nothing happens when s begins before it.
  std::int16_t AppendHist(const zqSegm& s, std::int32_t v);

  // A segment without extent or with an unset end adds nothing.
  std::int16_t AddSegm(const zqSegm& s, std::int32_t v);
  std::int16_t operator+=(const zqSegm& s) { return AddSegm(s, 1); }
  std::int16_t operator+=(const OneDSet& set);
  std::int16_t operator+=(const zqHistogram& h);
  /// What AddSegm(s, v) would meet.
  zqHistPlace WhereIsSegm(const zqSegm& s, std::int32_t v) const;

  bool operator==(const zqHistogram& h) const { return Points() == h.Points(); }
  /// The number of points; 0 for an empty histogram, else at least 2.
  std::int32_t Count() const { return static_cast<std::int32_t>(Points().size()); }
  std::vector<zqHistPoint>::const_iterator begin() const { return Points().begin(); }
  std::vector<zqHistPoint>::const_iterator end() const { return Points().end(); }
  /// The n-th point from 0; (0, -1), and an error status, when there is none.
  zqHistPoint GetPoint(std::int32_t n) const;
  std::int32_t GetLastValue() const;

  /// The value at x and the range of its step. Before the first and from the last point on these are 0 and
  /// all the room on that side.
  std::int32_t GetHistValue(std::int32_t x, zqSegm* step = nullptr) const;
  zqSegm GetParentSegm(std::int32_t x) const;
  zqSegm GetParentSegm(const zqHistPoint* p) const { return p ? GetParentSegm(p->coordinate) : zqSegm(); }
  /// From the first to the last point.
  zqSegm TotalRange() const;
  /// Numbers of the first and the last point from a to b, both ends included; -1 when there is none.
  void GetSegmIndices(std::int32_t a, std::int32_t b, std::int32_t* first, std::int32_t* last) const;
  void GetSegmIndices(const zqSegm& s, std::int32_t* first, std::int32_t* last) const {
    GetSegmIndices(s.start, s.end, first, last);
  }
  /// The ranges where the value exceeds threshold.
  std::int16_t GetSegments(OneDSet* out, std::int32_t threshold = 0) const;

  // These answer the value asked for and pass out where it is; outputs may be null.
  /// The largest value, the extent, and the first and the last value above 0.
  std::int32_t MaxAndRange(zqSegm* extent, std::int32_t* firstValue, std::int32_t* lastValue) const;
  /// The largest value and the first step that has it; with a limit, among the steps that begin there.
  std::int32_t RangeOfMax(zqSegm* range, const zqSegm* limit = nullptr) const;
  /// The largest value in a range (null: everywhere), and the parts of its first and last step that lie
  /// there. A range that misses the histogram answers 0 and leaves the outputs.
  std::int32_t GetMax(const zqSegm* within = nullptr, zqSegm* firstMax = nullptr,
                      zqSegm* lastMax = nullptr) const;
  /// The smallest value in a range (null: everywhere) and the first place that has it.
  std::int32_t GetMin(const zqSegm* within = nullptr, std::int32_t* at = nullptr) const;
  /// The lowest point between higher neighbours; the largest value when there is none.
  std::int32_t GetLowestLocalMin() const;

  /// Length by value over [a, b), and the step that contributes most.
  std::int64_t GetArea(std::int32_t a, std::int32_t b, zqSegm* bestPiece = nullptr,
                       std::int64_t* bestArea = nullptr) const;
  std::int64_t GetArea(const zqSegm& r, zqSegm* bestPiece = nullptr, std::int64_t* bestArea = nullptr) const {
    return GetArea(r.start, r.end, bestPiece, bestArea);
  }
  std::int64_t GetArea(zqSegm* bestPiece = nullptr, std::int64_t* bestArea = nullptr) const {
    return GetArea(TotalRange(), bestPiece, bestArea);
  }
  /// The average value over [a, b) in thousandths.
  std::int64_t GetAverage1000(std::int32_t a, std::int32_t b) const;
  std::int64_t GetAverage1000(const zqSegm& r) const { return GetAverage1000(r.start, r.end); }
  /// The coordinate, in thousandths, below which n per cent of the area lie.
  std::int64_t GetNthPercentile1000(std::int32_t n) const;
  std::int64_t GetMedian1000() const { return GetNthPercentile1000(50); }

  /// Writes to out what rises above cut, within limit if there is one.
  std::int16_t Clip(zqHistogram& out, std::int32_t cut, const zqSegm* limit, zqSegm* extent,
                    std::int32_t* maxValue, std::int32_t* minValue) const;

  // Valleys. The final drop to 0 is none; gaps of value 0 are.
  /// Counts and measures them; average10 is ten times their average value.
  std::int16_t GetLocalMins(std::int32_t& count, std::int32_t* firstStart, std::int32_t* lastEnd,
                            std::int32_t* minValue, std::int32_t* maxValue, std::int32_t* average10,
                            std::vector<zqHistSegm>* valleys) const;
  static void SortMinPoints(std::int32_t n, zqHistSegm* valleys, bool byValue, std::int32_t* sorted);
  /// Ten times how steeply the histogram falls into valley k and rises out of it, per unit of length.
  void EvaluateMin(const zqHistSegm* valleys, std::int32_t n, std::int32_t k, std::int32_t unit,
                   std::int32_t* leftSteepness10, std::int32_t* rightSteepness10) const;
  double EquivalentSlopeSteepnessPerUnit(const zqHistSegm& high, const zqHistSegm& low,
                                         std::int32_t unit) const;
  /// The area between the histogram and the straight line from the end of a to the start of b.
  double DeviationFromLinear(const zqHistSegm& a, const zqHistSegm& b) const;
  // These change nothing when they refuse.
  /// Fills a valley up to the lower of its peaks.
  std::int16_t FillUpMin(const zqHistSegm& v);
  /// Fills the valley round x up to level, and passes out where its banks begin.
  std::int16_t FloodValley(std::int32_t x, std::int32_t level, std::int32_t* left, std::int32_t* right);
  /// Fills a valley, the next one of the same value and what lies between, up to the peak between them.
  std::int16_t MergeMinToNext(const zqHistSegm& v, const zqHistSegm& next);

 private:
  struct Change {
    std::int32_t coordinate;
    std::int32_t by;
  };
  const std::vector<zqHistPoint>& Points() const {
    if (!m_changes.empty()) Settle();
    return m_points;
  }
  void Settle() const;
  std::size_t FirstAfter(std::int32_t x) const;
  std::int16_t Gather(std::size_t n);
  void Level(std::size_t first, std::size_t last, std::int32_t level);

  mutable std::vector<zqHistPoint> m_points;
  mutable std::vector<Change> m_changes;  // added since
  mutable std::int16_t m_status = zqStatusOK;
};
