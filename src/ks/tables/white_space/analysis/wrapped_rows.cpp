/*
 * Decides which lines of a ruled row are wrapped text of one table row and joins their heights in
 * place. RePackYSegs first asks whether the gaps between the lines fall into two kinds, and gives
 * up before any change if they do not. It then builds a RowText for the area, which tests for a
 * column of labels beside long text, and the outcome picks one of three ways to join. The gaps
 * still open afterwards are the ones that part rows.
 */
#include "ks/tables/white_space/analysis/wrapped_rows.h"

#include "ks/common/tree_tools.h"
#include "ks/tables/white_space/analysis/column_separators.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace wst {
namespace {

constexpr int32_t kManyLines = 10;

/// Whether the wide gaps are much wider than the others, or these are all alike.
bool AreWhiteSpaceSeparators(const OneDSet& gaps, int32_t meanGap) {
  OneDSet wide, narrow;
  // The 1 on top of the mean absorbs rounding, so nearly equal gaps all count as narrow.
  for (const zqSegm& gap : gaps) (Length(gap) > meanGap + 1 ? wide : narrow) += gap;
  if (wide.Count() == 0 || narrow.Count() == 0) return false;
  const int32_t leading = narrow.SumLength() / narrow.Count();
  int32_t deviation = 0;
  for (const zqSegm& gap : narrow) deviation += Apart(Length(gap), leading);
  // The second test accepts a smaller contrast when the narrow gaps are even: 10, 10, 10 and 14
  // fail the first, as 14 < 20, but deviate by 0 and pass.
  return wide.SumLength() / wide.Count() >= 2 * leading || deviation <= 2 * narrow.Count();
}

bool AreSameFont(const zqTextLine& a, const zqTextLine& b) {
  const zqTextRun *first = FirstRunOf(a), *second = FirstRunOf(b);
  // A first line without a run is compared as font 0; a second one without a run never matches.
  return second && second->m_fontIndex == (first ? first->m_fontIndex : 0);
}

/// The text in a ruled row.
class RowText {
 public:
  RowText(const zqLineMatrix& matrix, const zqRect& area)
      : m_matrix(matrix), m_area(area), m_lines(LinesIn(matrix, area)) {
    for (const zqWSTText* line : m_lines) {
      m_segs.x += line->rect.XProj();
      m_segs.y += line->rect.YProj();
    }
    for (const zqWSTLine& row : matrix) {
      zqRect box;
      for (const zqWSTText& line : row.lines)
        if (Overlap(line.rect, area)) box.Enclose(line.rect);
      // A box that enclosed nothing is not valid, which leaves out the rows beyond the area.
      if (box.IsValid()) m_boxes.push_back(box);
    }
  }

  /// Two columns: a few labels on lines of their own, and many lines of text.
  bool IsOneHeaderPattern(const OneDSet& columns) const {
    if (columns.Count() != 2) return false;
    const int32_t split = Middle(GapAfter(columns, 0));
    const int32_t labels = CountNumRows({m_area.left, split}), lines = CountNumRows({split, m_area.right});
    // 16 lines go with up to 4 labels here, and with up to 5 in IsHeaderCellPattern, which asks
    // for three lines to a label.
    return labels > 0 && lines > kManyLines && lines >= 4 * labels;
  }

  /// The same with the labels anywhere.
  bool IsHeaderCellPattern() const {
    if (m_segs.x.Count() != 2) return false;
    const int32_t split = Middle(GapAfter(m_segs.x, 0)), lines = CountNumRows({split, m_area.right});
    const auto labels = std::ranges::count_if(m_lines, [&](const zqWSTText* line) {
      return InColumn(line->rect, {m_area.left, split});
    });
    return labels > 0 && lines > kManyLines && lines >= 3 * labels;
  }

  /// Joins each label with the text that follows it.
  void CloseSingleYSegs(OneDSet& ySegs, const OneDSet& columns) const {
    const zqSegm firstColumn(m_area.left, Middle(GapAfter(columns, 0)));
    std::vector<zqRect> labels;
    for (const zqWSTLine& row : m_matrix) {
      const bool inside =
          std::ranges::all_of(row.lines, [&](const zqWSTText& line) { return Overlap(line.rect, m_area); });
      if (inside && (InColumn(row.bounds, firstColumn) ||
                     (row.lines.size() == 1 && row.bounds.left == columns.Start())))
        labels.push_back(row.bounds);
    }
    // One label alone gives no second row to part it from, so nothing is joined.
    if (labels.size() < 2) return;
    for (size_t i = 0; i < labels.size(); ++i) {
      const bool last = i + 1 == labels.size();
      const zqSegm between(labels[i].bottom, last ? m_area.bottom : labels[i + 1].top);
      // A single row off the common edge gives no end, and the stretch after this label is left as
      // it was.
      if (const auto end = AreAllInSecondColumn(between))
        ySegs += zqSegm(between.start, last ? between.end : *end);
    }
  }

  /// Joins a line that stands alone after the first column with the row above, whose cell it goes on with.
  void MergeSingleYSegs(OneDSet& ySegs, int32_t maxGap) const {
    if (m_segs.x.Count() < 2) return;
    const int32_t split = Middle(GapAfter(m_segs.x, 0));
    for (size_t i = 1; i < m_matrix.size(); ++i) {
      const zqWSTLine& above = m_matrix[i - 1];
      const zqWSTText& line = m_matrix[i].lines[0];
      const zqSegm gap(above.bounds.bottom, line.rect.top);
      // All of these must hold. A wide gap, another left edge or another font may mean a new row,
      // so the gap then stays open.
      if (m_matrix[i].lines.size() == 1 && Overlap(line.rect, m_area) && line.rect.left >= split &&
          Length(gap) < maxGap && IsAlignedWithOthers(line.rect) &&
          AreSameFont(*above.lines[0].line, *line.line))
        ySegs += gap;
    }
  }

 private:
  int32_t CountNumRows(const zqSegm& column) const {
    return static_cast<int32_t>(
        std::ranges::count_if(m_boxes, [&](const zqRect& box) { return InColumn(box, column); }));
  }

  /// Whether most lines begin where this one does.
  bool IsAlignedWithOthers(const zqRect& box) const {
    constexpr int32_t kSameEdge = 3;  // units
    // Left edges up to 2 units apart count as the same, and the line under test is compared with
    // the whole area and not just its neighbours.
    const auto alike = std::ranges::count_if(
        m_lines, [&](const zqWSTText* line) { return Apart(line->rect.left, box.left) < kSameEdge; });
    return alike >= 3 && 3 * alike > 2 * m_segs.y.Count();
  }

  /// Where the rows between two heights end, if all of them are such lines.
  std::optional<int32_t> AreAllInSecondColumn(const zqSegm& between) const {
    int32_t end = between.end;
    for (const zqRect& box : m_boxes) {
      // Boxes come in the order of the matrix, so nothing after the first one below the stretch
      // needs a look.
      if (box.top > between.end) break;
      if (!Holds(between, box.YProj())) continue;
      if (!IsAlignedWithOthers(box)) return std::nullopt;
      end = box.bottom;
    }
    return end;
  }

  // Only a reference, so this object must not outlive the matrix it was built from.
  const zqLineMatrix& m_matrix;
  zqRect m_area;
  std::vector<const zqWSTText*> m_lines;
  std::vector<zqRect> m_boxes;  ///< around those of each row
  zqSegs m_segs;
};

}  // namespace

bool RePackYSegs(const zqLineMatrix& matrix, OneDSet& ySegs, const zqRect& area) {
  constexpr int32_t kDeviationPerRow = 6;  // units
  if (ySegs.Count() == 1) return true;
  const OneDSet gaps = Gaps(ySegs);
  const auto variation = GetVariation(gaps);
  // Either test is enough. Returning here leaves ySegs untouched, so the caller can still apply a
  // rule of its own.
  if (!variation || !(variation->ShowsTwoKinds(ySegs.Count(), kDeviationPerRow) ||
                      AreWhiteSpaceSeparators(gaps, variation->mean)))
    return false;

  const RowText text(matrix, area);
  // Must be worked out before the joins, which change the gaps. A smallest gap of 6 and a mean of
  // 10 give a limit of 8.
  const int32_t leading = (ySegs.MinGapSize() + variation->mean) / 2;
  // The stricter pattern goes first, since it joins label by label; the looser one closes small
  // gaps throughout, and the last way looks at lone lines only.
  if (const OneDSet columns = RoughColumns(matrix, area); text.IsOneHeaderPattern(columns))
    text.CloseSingleYSegs(ySegs, columns);
  else if (text.IsHeaderCellPattern())
    ySegs.CloseSmallGaps(leading);
  else
    text.MergeSingleYSegs(ySegs, leading);
  return true;
}

}  // namespace wst
