#pragma once
#include <vector>

#include "foundation/histogram.h"
#include "foundation/onedset.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/columns/column_separator.h"

class zqList;

/// One column of a set, and the gap after it. Scores go from 0 to 100.
struct columnCand {
  int32_t Width() const { return segm::Length(range); }

  zqSegm range;
  int32_t peak = 0;           ///< most lines stacked in one place
  int32_t leadSteepness = 0;  ///< 100: all lines begin at its edge
  int32_t trailSteepness = 0;
  int32_t widthScore = 0;   ///< how well its width suits a column of the set
  bool gapBlocked = false;  ///< a ruling line stands in the gap
  int32_t gapScore = 0;     ///< 0 after the last column
};

/// The columns of a rectangle of text: the ranges that its lines cover, with white gaps between them.
///
/// It is made from the profile of a candidate or of one of its strips. Validating joins columns that are too
/// narrow to their neighbours; the gaps that remain become separators.
class columnSet {
 public:
  columnSet() = default;
  /// The columns are where the profile exceeds the threshold.
  columnSet(zqHistogram profile, const zqRect& rect, zqAxes axes, int32_t threshold = 0);

  /// bounds are those of the candidate that the rectangle is, or is a strip of. rulingLines may be null.
  void EvaluateColumns(const zqRect& bounds, const zqList* rulingLines);
  /// Evaluates, and erases the weak gaps, in the profile too. Answers whether there were any.
  bool ValidateColumns(const zqRect& bounds, const zqList* rulingLines);

  const std::vector<columnCand>& Columns() const { return m_columns; }
  size_t GapCount() const { return m_columns.empty() ? 0 : m_columns.size() - 1; }
  /// Gap i follows column i.
  zqSegm Gap(size_t i) const { return {m_columns[i].range.end, m_columns[i + 1].range.start}; }
  /// The gap as a separator that runs along all of the rectangle.
  zqColSepar SeparatorIn(size_t gap) const;
  const zqHistogram& Profile() const { return m_profile; }
  /// Ten times the lines stacked over the columns on average.
  int32_t Density10() const;

 private:
  int32_t SumOfWidths() const;
  void ScoreWidths(bool wholeCandidate);
  bool RuleStandsIn(size_t gap, const zqList* rulingLines) const;
  void ScoreGaps(const zqRect& bounds);
  void BackRegularGap(size_t gap, const zqRect& bounds);
  void MarkNarrowColumns();
  bool AreThereGapsToErase(int32_t& threshold) const;
  void MergeColumnWithNext(size_t column);

  zqHistogram m_profile;
  zqRect m_rect;
  zqAxes m_axes;
  std::vector<columnCand> m_columns;
};
