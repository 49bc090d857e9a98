/*
 * Splits a rectangle of text into columns by its profile, scores their widths and the gaps between
 * them, and closes the gaps that score too low. Width scores come first, because the scoring of
 * gaps raises some of them; narrow columns are marked last, over the finished gap scores. Closing
 * a gap changes the profile and the column list together, and the set is then scored afresh. What
 * gaps remain can be read out as separators.
 */
#include "ks/regions/columns/column_set.h"

#include "ks/cleanup/ruling_lines/beam.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/candidates.h"

using namespace segm;

namespace {

// Low enough to be at or below each threshold that AreThereGapsToErase can set, so a gap marked
// with it is sure to be closed.
constexpr int32_t kGapToClose = 1;  // a gap score

// A score moves towards 100.
void RaiseMuch(int32_t& score) { score = score / 5 + 80; }
// 90 becomes 95 here and 98 in RaiseMuch; a score of 100 stays 100 in both.
void RaiseHalf(int32_t& score) { score = score / 2 + 50; }

}  // namespace

columnSet::columnSet(zqHistogram profile, const zqRect& rect, zqAxes axes, int32_t threshold)
    : m_profile(std::move(profile)), m_rect(rect), m_axes(axes) {
  OneDSet ranges;
  m_profile.GetSegments(&ranges, threshold);
  for (const zqSegm& range : ranges) {
    columnCand& column = m_columns.emplace_back();
    column.range = range;
    zqHistogram own;
    m_profile.Clip(own, 0, &range, nullptr, nullptr, nullptr);
    column.peak = CalcAlignment(own, axes.FlowSize(rect), &column.leadSteepness, &column.trailSteepness);
  }
}

zqColSepar columnSet::SeparatorIn(size_t gap) const {
  // Gutters run across the lines, so horizontal lines give a vertical separator. The gap must be
  // below GapCount(), since the column after it is read as well.
  zqColSepar separator(m_axes.horizontal, Gap(gap), m_axes.Flow(m_rect));
  separator.steepBefore = m_columns[gap].trailSteepness;
  separator.steepAfter = m_columns[gap + 1].leadSteepness;
  separator.peakBefore = m_columns[gap].peak;
  separator.peakAfter = m_columns[gap + 1].peak;
  return separator;
}

int32_t columnSet::SumOfWidths() const {
  int64_t sum = 0;
  for (const columnCand& column : m_columns) sum += column.Width();
  return zqClampCoord(sum);
}

int32_t columnSet::Density10() const {
  int64_t area = 0;
  for (const columnCand& column : m_columns) area += m_profile.GetArea(column.range);
  // An area of 6000 over widths that sum to 200 gives 300, or 30 lines on average.
  return zqScaled(area, 10, SumOfWidths());
}

// --- Scores

void columnSet::EvaluateColumns(const zqRect& bounds, const zqList* rulingLines) {
  if (m_columns.empty()) return;
  // Only a rectangle at least as large as the bounds counts as the whole candidate; a strip is
  // judged more leniently.
  ScoreWidths(m_rect.Height() >= bounds.Height() && m_rect.Width() >= bounds.Width());
  for (size_t i = 0; i < m_columns.size(); ++i) {
    // Each pass starts from fresh gap scores, so marks left by an earlier pass cannot linger after
    // a merge.
    m_columns[i].gapScore = i < GapCount() ? 100 : 0;
    m_columns[i].gapBlocked = i < GapCount() && RuleStandsIn(i, rulingLines);
  }
  ScoreGaps(bounds);
  MarkNarrowColumns();
}

void columnSet::ScoreWidths(bool wholeCandidate) {
  constexpr int32_t kLeastWidth = 75, kMostWidth = 150;  // percent of an equal share
  constexpr int32_t kFarTooWide = 90, kTooWide = 95;     // scores
  constexpr int32_t kMostRegularColumns = 6;
  const auto count = static_cast<int32_t>(m_columns.size());
  const int32_t whole = m_axes.ColumnSize(m_rect), mean = SumOfWidths() / count, density10 = Density10();
  // With two columns in a width of 1200, a whole candidate takes 3 parts of 400 and asks for 300,
  // while a strip takes 6 parts of 200 and asks for 150. The upper limit is 900 in both.
  const int32_t parts = wholeCandidate ? std::min(count + 1, kMostRegularColumns) : kMostRegularColumns;
  const int64_t narrowest = zqScaled(whole / parts, kLeastWidth, 100),
                widest = zqScaled(whole / count, kMostWidth, 100);
  for (columnCand& column : m_columns) {
    const int64_t width = column.Width();
    int32_t& score = column.widthScore;
    score = width < narrowest    ? zqScaled(width, 100, narrowest)
            : width > 2 * widest ? kFarTooWide
            : width > widest     ? kTooWide
                                 : 100;
    // Columns within a fifth of the mean width back each other up, even when they are narrow for
    // the rectangle.
    if (5 * std::abs(width - mean) < mean) RaiseMuch(score);
    // A column whose peak is below half the average density loses a fifth of its score. With a
    // density of 300, that is a peak under 15 lines.
    if (wholeCandidate && column.peak * 10 < density10 / 2) score = score * 8 / 10;
  }
}

/// A rule counts when it runs along a quarter of the gap.
bool columnSet::RuleStandsIn(size_t gap, const zqList* rulingLines) const {
  const zqSegm flow = m_axes.Flow(m_rect);
  const zqRect rect = m_axes.Rect(Gap(gap), flow);
  for (const zqBeam& rule : BeamsOf(rulingLines)) {
    if (!rule.disabled && rule.Runs(!m_axes.horizontal) && !rule.DecoratesText() &&
        RectsOverlap(rule.rect, rect) && flow.OverlapSize(m_axes.Flow(rule.rect)) >= Length(flow) / 4)
      return true;
  }
  return false;
}

void columnSet::ScoreGaps(const zqRect& bounds) {
  constexpr int32_t kFarTooNarrow = 90, kTooNarrow = 95;  // scores
  const auto gaps = static_cast<int32_t>(GapCount());
  // The span from first to last column, less the columns themselves, shared among the gaps. Gaps
  // of 40, 40 and 10 have a mean of 30; the last falls short by 20, more than half the mean, and
  // gets 90.
  const int32_t meanGap =
      zqScaled(Length({m_columns.front().range.start, m_columns.back().range.end}) - SumOfWidths(), 1, gaps);
  for (size_t i = 0; i < GapCount(); ++i) {
    columnCand &column = m_columns[i], &next = m_columns[i + 1];
    const int32_t shortfall = meanGap - Length(Gap(i));
    // A rule in the only gap settles the matter for both columns. In either blocked case the gap
    // keeps its 100.
    if (column.gapBlocked && gaps == 1) {
      column.widthScore = next.widthScore = 100;
    } else if (column.gapBlocked) {
      RaiseMuch(column.widthScore);
      RaiseMuch(next.widthScore);
    } else if (shortfall > meanGap / 2) {
      column.gapScore = kFarTooNarrow;
      BackRegularGap(i, bounds);
    } else if (shortfall > meanGap / 5) {
      column.gapScore = kTooNarrow;
    }
  }
}

/// A narrow gap is a gutter after all when it lies at a half, a third or a quarter of the width.
void columnSet::BackRegularGap(size_t gap, const zqRect& bounds) {
  columnCand &column = m_columns[gap], &next = m_columns[gap + 1];
  const auto count = static_cast<int32_t>(m_columns.size());
  const int32_t whole = m_axes.ColumnSize(m_rect);
  for (const auto& [part, parts] : {std::pair(1, 2), {1, 3}, {2, 3}, {1, 4}, {3, 4}}) {
    // The more columns and parts, the tighter the match. With three columns in 1200, a half allows
    // 150 and a third 133, unless half of the narrower neighbour is less. A gap centred at 420
    // from the start misses the half by 180 but fits the third, and as the parts equal the columns
    // its 90 becomes 98.
    const int32_t tolerance =
        std::min(std::min(column.Width(), next.Width()) / 2, whole / (count + parts + 3));
    const int64_t regular = int64_t{m_axes.Column(bounds).start} + zqScaled(whole, part, parts);
    if (std::abs(regular - Middle(Gap(gap))) >= tolerance) continue;
    (parts == count ? RaiseMuch : RaiseHalf)(column.gapScore);
    RaiseHalf(column.widthScore);
    RaiseHalf(next.widthScore);
    return;
  }
}

/// A column of bullets or numbers belongs to its nearer neighbour, but never across a rule.
void columnSet::MarkNarrowColumns() {
  const int32_t mean = SumOfWidths() / static_cast<int32_t>(m_columns.size());
  const auto joinsPrevious = [&](size_t i) {
    if (i == 0) return false;
    const columnCand &column = m_columns[i], &previous = m_columns[i - 1];
    // The last column has no gap after it, and a rule after a column leaves only the one before.
    // If that is blocked too, the loop below closes neither.
    if (i == GapCount() || column.gapBlocked) return true;
    if (previous.gapBlocked) return false;
    // After a column that is already joined to this one, the next is all but always taken too.
    const int32_t before = previous.gapScore > kGapToClose ? Length(Gap(i - 1)) : column.range.start;
    return before < Length(Gap(i));
  };
  for (size_t i = 0; i < m_columns.size(); ++i) {
    if (m_columns[i].Width() > mean / 4) continue;
    columnCand& beforeGap = m_columns[joinsPrevious(i) ? i - 1 : i];
    if (!beforeGap.gapBlocked) beforeGap.gapScore = kGapToClose;
  }
}

// --- Erasing

bool columnSet::ValidateColumns(const zqRect& bounds, const zqList* rulingLines) {
  // With fewer than two columns nothing is evaluated, so the scores keep their former values.
  if (m_columns.size() < 2) return false;
  EvaluateColumns(bounds, rulingLines);
  int32_t threshold;
  if (!AreThereGapsToErase(threshold)) return false;
  for (size_t i = 0; i < GapCount();) {
    if (m_columns[i].gapScore <= threshold) {
      // The index stays put, because the merged column takes over the next gap's score, which must
      // be tested in turn.
      MergeColumnWithNext(i);
    } else {
      ++i;
    }
  }
  // Widths, mean gap and rule marks still describe the columns before the merging.
  EvaluateColumns(bounds, rulingLines);
  return true;
}

bool columnSet::AreThereGapsToErase(int32_t& threshold) const {
  constexpr int32_t kWeak = 80;
  int32_t least = 100, most = 0, sum = 0;
  for (size_t i = 0; i < GapCount(); ++i) {
    least = std::min(least, m_columns[i].gapScore);
    most = std::max(most, m_columns[i].gapScore);
    sum += m_columns[i].gapScore;
  }
  // If no gap exceeds 80, all are closed. Otherwise the mean decides: 100, 100 and 1 give 67, and
  // only the last goes.
  threshold = most <= kWeak ? kWeak : sum / static_cast<int32_t>(GapCount());
  return least <= kWeak;
}

void columnSet::MergeColumnWithNext(size_t column) {
  // Must come before the range is changed, as Gap reads it. Filling the gap keeps the profile in
  // step with the columns.
  m_profile += Gap(column);
  columnCand& kept = m_columns[column];
  const columnCand& next = m_columns[column + 1];
  kept.range.end = next.range.end;
  kept.trailSteepness = next.trailSteepness;
  kept.gapScore = next.gapScore;
  kept.peak = std::max(kept.peak, next.peak);
  m_columns.erase(m_columns.begin() + static_cast<std::ptrdiff_t>(column) + 1);
}
