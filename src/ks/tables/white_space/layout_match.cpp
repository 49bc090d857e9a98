#include "ks/tables/white_space/layout_match.h"

#include "ks/tables/white_space/segments.h"

namespace wst {
namespace {

constexpr int32_t kSameColumnEdge = 10;  // units
constexpr int32_t kSameLineEdge = 3;

template <class Test>
bool AllPartners(const OneDSet& a, const OneDSet& b, Test agree) {
  return std::equal(a.begin(), a.end(), b.begin(), b.end(), agree);
}

/// Whether the test holds for every segment of the set that touches s.
template <class Test>
bool AllTouching(const OneDSet& set, const zqSegm& s, Test holds) {
  for (auto at = std::ranges::lower_bound(set, s.start, {}, &zqSegm::end);
       at != set.end() && at->start <= s.end; ++at)
    if (!holds(*at)) return false;
  return true;
}

bool ShareEdge(const zqSegm& a, const zqSegm& b, int32_t tolerance) {
  return Apart(a.start, b.start) <= tolerance || Apart(a.end, b.end) <= tolerance;
}

}  // namespace

bool BeSameVAlignment(const OneDSet& a, const OneDSet& b) {
  return AllPartners(a, b, [](const zqSegm& p, const zqSegm& q) { return ShareEdge(p, q, kSameColumnEdge); });
}

bool ShareEdgeOrMiddle(const OneDSet& a, const OneDSet& b, int32_t tolerance) {
  return AllPartners(a, b, [&](const zqSegm& p, const zqSegm& q) { return AreSetAlike(p, q, tolerance); });
}

bool BeOverlappedSegs(const OneDSet& a, const OneDSet& b) {
  return a.Count() != b.Count() || AllPartners(a, b, OneDSet::OverlapOrTouch);
}

bool StandsOverEach(const OneDSet& head, const OneDSet& columns) {
  return columns.Count() >= 3 && head.Count() == columns.Count() && WithHeads(columns, head);
}

bool BeAlignedWithTextlines(const OneDSet& a, const OneDSet& b, int32_t minGap, bool force) {
  if (!force && b.Count() > 1) return false;
  const OneDSet own = Gaps(a), common = Gaps(United(a, b));
  const int32_t before = GetWSCount(own, minGap), after = GetWSCount(common, minGap);
  if (before == 0 || after == 0) return false;
  if (before == after) return true;
  // One more column at the side, such as that of the rows' labels.
  return before + 1 == after && 2 * after > b.Count() - 1 && common.Count() >= 3 &&
         (own.Start() == common.GetSegm(1).start || own.End() == common.End());
}

bool BeSameSizeSegs(const OneDSet& columns, const OneDSet& row, int32_t minGap) {
  const int32_t columnGaps = WideGaps(columns, minGap), rowGaps = WideGaps(row, minGap);
  if (columnGaps == 0 || rowGaps == 0) return false;
  const bool labelAndText = rowGaps == 1 && columnGaps > 1 && row.MaxSegmSize() > 3 * row.MinSegmSize();
  return !labelAndText || columns.MaxSegmSize() + kSameColumnEdge >= row.MaxSegmSize();
}

bool HaveExcactAlignements(const OneDSet& columns, const OneDSet& row) {
  if (columns.Count() != 3 || row.Count() != 2) return false;
  int32_t matches = 0;
  for (const zqSegm& column : columns)
    for (const zqSegm& cell : row)
      if (Apart(cell.start, column.start) < kSameColumnEdge || column.IsValInside(cell.start)) ++matches;
  return matches == row.Count();
}

bool CheckSegs(OneDSet& columns, const OneDSet& row, int32_t minGap, int32_t gapCount, bool farEast) {
  const OneDSet before = columns;
  columns += row;
  const int32_t gapsLeft = WideGaps(columns, minGap);
  if (gapsLeft == 0) return false;
  if (gapsLeft >= gapCount) return true;
  if (farEast && before.Count() > 3 && columns.Count() == 2) return false;
  return BeSameSizeSegs(before, row, minGap) || BeAlignedWithTextlines(before, row, minGap, false) ||
         HaveExcactAlignements(before, row);
}

bool BeLeftCenterRight(const OneDSet& a, const OneDSet& b, int32_t tolerance) {
  constexpr int32_t kFavourLeft = 5;  // units
  const int32_t slack = b.Count() == 1 ? 3 * tolerance / 2 : 2 * tolerance;
  return std::ranges::all_of(a, [&](const zqSegm& p) {
    return AllTouching(b, p, [&](const zqSegm& q) {
      return Apart(p.start, q.start) <= slack + kFavourLeft ||
             Apart(Middle(p), Middle(q)) <= slack - kFavourLeft || Apart(p.end, q.end) <= slack;
    });
  });
}

bool BeUniqueForm(const OneDSet& a, const OneDSet& b) {
  constexpr int32_t kNearly = 5;  // units
  for (int32_t i = 0; i + 1 < a.Count(); ++i) {
    const zqSegm left = a.GetSegm(i), right = a.GetSegm(i + 1);
    const auto leavesGap = [&](const zqSegm& s) {
      return s.start > left.end + kNearly || s.end < right.start - kNearly;
    };
    if (!AllTouching(b, {left.start, right.end}, leavesGap)) return false;
  }
  return true;
}

bool BeLeftRightLines(const zqWSTLine& row, const OneDSet& segs) {
  return std::ranges::all_of(row.lines, [&](const zqWSTText& line) {
    const zqSegm own = line.rect.XProj();
    return AllTouching(segs, own, [&](const zqSegm& s) { return ShareEdge(own, s, kSameLineEdge); });
  });
}

bool BeCenterLines(const zqWSTLine& row, const OneDSet& segs) {
  return std::ranges::all_of(row.lines, [&](const zqWSTText& line) {
    const zqSegm own = line.rect.XProj();
    return AllTouching(segs, own, [&](const zqSegm& s) {
      return Apart((own.start + own.end) / 2, Middle(s)) <= kSameLineEdge;
    });
  });
}

bool BeIsolatedBlocks(const zqLineMatrix& matrix, const OneDSet& xSegs, const OneDSet& ySegs,
                      int32_t minGap) {
  zqSegm xGap, yGap;
  if (!Gaps(xSegs).GetMaxSegm(&xGap, true) || !Gaps(ySegs).GetMaxSegm(&yGap, true) || Length(yGap) < minGap)
    return false;
  const zqSegm upper(ySegs.Start(), Middle(yGap)), lower(Middle(yGap) + 1, ySegs.End());
  const zqSegm left(xSegs.Start(), Middle(xGap)), right(Middle(xGap) + 1, xSegs.End());
  const auto filled = [&](const zqSegm& y, const zqSegm& x) {
    return !LinesIn(matrix, RectOver(y, x)).empty();
  };
  const bool falling = filled(upper, left);
  return filled(lower, right) == falling && filled(lower, left) != falling && filled(upper, right) != falling;
}

bool BeHeaderOnlyColumn(const zqLineMatrix& matrix, int32_t left, int32_t middle, int32_t right) {
  const int32_t first = GetAveTHeightByColumn(matrix, {left, middle}).count;
  const int32_t second = GetAveTHeightByColumn(matrix, {middle, right}).count;
  return first == 0 || second == 0 || (second < 4 && 4 * second < RowCount(matrix));
}

zqColumnLines GetAveTHeightByColumn(const zqLineMatrix& matrix, const zqSegm& column) {
  zqColumnLines found;
  int64_t sum = 0;
  for (const zqWSTLine& row : matrix) {
    for (const zqWSTText& line : row.lines) {
      if (!InColumn(line.rect, column)) continue;
      ++found.count;
      sum += line.rect.Height();
      found.top = std::min(found.top, line.rect.top);
    }
  }
  if (found.count > 0) found.meanHeight = static_cast<int32_t>(sum / found.count);
  return found;
}

}  // namespace wst
