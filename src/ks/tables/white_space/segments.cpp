/*
 * Projects the rectangles of text lines onto the two axes and derives from them where the columns
 * and rows of a table lie. For columns the path leads from a row's lines to its cells, where
 * labels and signs are joined with their neighbours, then to a histogram over the rows, which is
 * cut into segments at a level or at its gaps. Later steps widen these segments to heads or whole
 * cells, or close gaps between them. Some functions return a new set, others change the one handed
 * to them.
 */
#include "ks/tables/white_space/segments.h"

#include "ks/tables/white_space/cell_text.h"
#include "ks/tables/white_space/finder/contents_page.h"
#include "ks/tables/white_space/table_page.h"
#include "ks/tables/white_space/tables_below.h"
#include "ks/tables/white_space/wrapped_cells.h"
#include "ks/text/paragraphs/sort_lines.h"
#include "model/text_line.h"

namespace wst {
namespace {

void Add(zqSegs& segs, const zqRect& rect) {
  segs.x += rect.XProj();
  segs.y += rect.YProj();
}

bool FollowsWithin(const zqRect& left, const zqRect& right, int32_t distance) {
  return left.right < right.left && right.left - left.right < distance;
}

/// The label of a list item while a row is read, until its text comes.
class OpenLabel {
 public:
  // A second label right behind the first, nearer than it is high, widens it. One farther off is
  // dropped here, and the first stays open.
  void Take(const zqRect& label) {
    if (!m_open)
      m_rect = label;
    else if (FollowsWithin(m_rect, label, label.Height()))
      Grow(m_rect, label);
    m_open = true;
  }
  // Widens the text over the label before it. The label is closed even when it stood too far away,
  // so that no later text can claim it.
  void JoinTo(zqRect& text, int32_t distance) {
    if (m_open && FollowsWithin(m_rect, text, distance)) Grow(text, m_rect);
    m_open = false;
  }

 private:
  zqRect m_rect;
  bool m_open = false;
};

}  // namespace

zqSegs GetSegsInRegions(std::span<zqCSO* const> regions) {
  zqSegs segs;
  for (zqCSO* region : regions)
    for (zqTextLine* line : UprightLines(*region)) Add(segs, PlaceOf(*line));
  return segs;
}

zqSegs GetSegsInRegion(zqCSO& region) {
  zqCSO* const one[] = {&region};
  return GetSegsInRegions(one);
}

zqSegs GetSegsInBlock(zqCSO& region, const zqRect& area) {
  zqSegs segs;
  for (zqTextLine* line : UprightLines(region))
    if (Overlap(PlaceOf(*line), area)) Add(segs, PlaceOf(*line));
  return segs;
}

OneDSet GetLineSegs(const zqWSTLine& row) {
  constexpr int32_t kLabelGap = 80, kPercentGap = 70;  // units
  const std::vector<zqWSTText>& lines = row.lines;
  if (lines.size() == 1) return OneDSet(lines[0].rect.XProj());  // whatever it says, as most do
  const std::vector<zqTextKind> kinds = KindsOf(row);
  OneDSet cells;
  OpenLabel label;
  for (size_t i = 0; i < lines.size(); ++i) {
    zqRect cell = lines[i].rect;
    const bool last = i + 1 == lines.size();
    if (!last && kinds[i] == zqTextKind::kLabel)
      label.Take(cell);
    else
      label.JoinTo(cell, std::max(kLabelGap, 3 * cell.Height() / 2));

    // The amount is used up with ++i, so the loop does not add it a second time, and the
    // percentage test below then looks at the amount instead of the sign.
    if (!last && IsDollarItem(lines[i].text) && kinds[i + 1] == zqTextKind::kValue)
      Grow(cell, lines[++i].rect);
    // The sign reaches back to a number the loop has already added. With the number ending at 300
    // and the sign beginning at 360 the gap is 60, below 70, and the widened cell bridges it.
    if (i > 0 && IsPercentageItem(lines[i].text) && kinds[i - 1] == zqTextKind::kValue &&
        FollowsWithin(lines[i - 1].rect, cell, kPercentGap))
      Grow(cell, lines[i - 1].rect);
    cells += cell.XProj();
  }
  return cells;
}

std::vector<OneDSet> CellsOfRows(const zqLineMatrix& matrix) {
  const std::vector<bool> details = FindDetails(matrix);
  std::vector<OneDSet> cells;
  int32_t others = INT32_MAX;  // where those behind the first begin
  for (size_t row = 0; row < matrix.size(); ++row) {
    cells.push_back(GetLineSegs(matrix[row]));
    if (!details[row] && cells[row].Count() > 1) others = std::min(others, cells[row].GetSegm(1).start);
  }
  // This needs a second pass, as others is known only after all rows. A detail that ends at 480 in
  // a row 30 high reaches 510; with others at 500 its cells are emptied, but its entry stays, so
  // the index still is that of the row.
  for (size_t row = 0; row < matrix.size(); ++row)
    if (details[row] && matrix[row].bounds.right + matrix[row].height > others) cells[row] = OneDSet();
  return cells;
}

OneDSet GetOneLineXSeg(const zqWSTLine& row) {
  OneDSet segs;
  int32_t tallest = 0;
  for (const zqWSTText& line : row.lines) {
    segs += line.rect.XProj();
    tallest = std::max(tallest, line.rect.Height());
  }
  return CombineSegments(segs, tallest);
}

zqSegs GetDetailSegs(const zqLineMatrix& matrix, const zqRect& area) {
  zqSegs segs;
  for (const zqWSTText* line : LinesIn(matrix, area)) {
    segs.y += line->rect.YProj();
    if (!IsDashOnly(line->text)) segs.x += line->rect.XProj();
  }
  return segs;
}

namespace {

/// The rows from the first with columns to the last, and what may belong to them above and below.
class RowsWithColumns {
 public:
  // Only rows with a gap between cells wider than minLineHeight enter m_cells, so each entry has
  // at least two cells. first and last mark such rows until TakeWhatBelongs moves them.
  RowsWithColumns(const zqLineMatrix& matrix, int32_t minLineHeight) : m_matrix(matrix) {
    for (int32_t row = 0; row < RowCount(matrix); ++row) {
      const OneDSet cells = GetLineSegs(matrix[row]);
      if (WideGaps(cells, minLineHeight) == 0) continue;
      // A head of the page is known only by the row below it, so the test waits for the next row
      // with columns. Dropping the head empties m_cells, and the row now read becomes first.
      if (m_cells.size() == 1 && IsHeadOfPage(first, row, cells)) m_cells.clear();
      m_cells.push_back(cells);
      if (m_cells.size() == 1) first = row;
      last = row;
    }
    if (first == last) return;
    // The gap between the first two rows sets the limit above, that between the last two the limit
    // below. With a minLineHeight of 30, a gap of 20 allows 40 and one of 10 still allows 30.
    m_above = std::max(minLineHeight, 2 * GapAbove(m_matrix, first + 1));
    m_below = std::max(minLineHeight, 2 * GapAbove(m_matrix, last));
  }

  // Goes up row by row, then takes the details of the last row, then goes down. Each row taken
  // becomes the neighbour of the next, but m_cells stays as it was, so added rows do not change
  // what later ones are compared with.
  void TakeWhatBelongs() {
    while (first > 0 && GapAbove(m_matrix, first) <= m_above && Belongs(first - 1, first) &&
           !BeginsBefore(first - 1, GapAbove(m_matrix, first)))
      --first;
    last = EndWithDetails(m_matrix, first, last + 1) - 1;
    // The gap is wider below letters that all are low, and the step of the lines tells more.
    const int32_t step = StepTo(m_matrix, last);
    // A step of 105 passes beside one of 100, since 20 * 105 = 21 * 100; 106 does not.
    const auto isNear = [&](int32_t row) {
      return GapAbove(m_matrix, row) <= m_below || 20 * StepTo(m_matrix, row) <= 21 * step;
    };
    while (last + 1 < RowCount(m_matrix) && isNear(last + 1) && Belongs(last + 1, last) &&
           !LeadsText(last + 1) && !BeginsBefore(last + 1, GapAbove(m_matrix, last + 1)))
      ++last;
  }

  int32_t first = 0, last = 0;

 private:
  bool Belongs(int32_t row, int32_t neighbour) const {
    return !IsTitleBeside(row, neighbour) && !RunsAcross(row);
  }
  /// A title over several cells of the row below it, in larger letters, with the page's number beside them
  /// all.
  bool IsHeadOfPage(int32_t row, int32_t below, const OneDSet& cells) const {
    // Each text must pass by itself: over no cell it has to hold a page number, over exactly one
    // it fails the whole row, over two or more it has to be larger than the row below.
    return std::ranges::all_of(m_matrix[row].lines, [&](const zqWSTText& text) {
      const auto met =
          std::ranges::count_if(cells, [&](const zqSegm& cell) { return Overlap(text.rect.XProj(), cell); });
      return met == 0 ? HasPageNumber(text.text) : met > 1 && IsLargerThan(text, m_matrix[below]);
    });
  }
  /// How many rows have their first cell above or below a text, and how many have others there, too.
  struct Met {
    int64_t first = 0, others = 0;
  };
  Met CellsAt(int32_t row) const {
    const zqSegm text = m_matrix[row].bounds.XProj();
    Met met;
    for (const OneDSet& cells : m_cells) {
      if (!Overlap(text, cells.GetFirstSegm())) continue;
      ++met.first;
      // The second cell can be read without a check, as the constructor admits only rows with a
      // wide gap.
      met.others += text.end > cells.GetSegm(1).start;
    }
    return met;
  }
  /// One text in larger letters than all of the row beside it, or the title above the names of the columns.
  /// In the first column also one that is bold where no text of that row is, or the other way round; farther
  /// on it belongs to a cell.
  bool IsTitleBeside(int32_t row, int32_t neighbour) const {
    const std::vector<zqWSTText>&own = m_matrix[row].lines, &others = m_matrix[neighbour].lines;
    if (own.size() > 1) return false;
    const auto isBold = [](const zqWSTText& text) { return zqSortLines::IsTitleFont(text.line); };
    return IsLargerThan(own[0], m_matrix[neighbour]) ||
           (row < neighbour && BeginWithTitleAndNames(std::span(m_matrix).subspan(row))) ||
           (CellsAt(row).first > 0 && std::ranges::none_of(others, [&](const zqWSTText& text) {
              return isBold(text) == isBold(own[0]);
            }));
  }
  /// Whether it runs from the first column on over others, as a sentence does.
  bool RunsAcross(int32_t row) const {
    return m_matrix[row].lines.size() == 1 && 2 * CellsAt(row).others > std::ssize(m_cells);
  }
  /// A line or more above or below the rows, to the left of all cells, though these begin at one place or
  /// behind the whole text.
  bool BeginsBefore(int32_t row, int32_t gap) const {
    constexpr int32_t kSameEdge = 3;  // units
    if (gap < m_matrix[row].height) return false;
    int32_t nearest = INT32_MAX, farthest = INT32_MIN;
    const zqSegm text = m_matrix[row].bounds.XProj();
    if (std::ranges::all_of(m_cells, [&](const OneDSet& cells) { return text.end < cells.Start(); }))
      return true;
    for (const OneDSet& cells : m_cells) {
      if (!Overlap(text, cells.GetFirstSegm())) continue;
      nearest = std::min(nearest, cells.Start());
      farthest = std::max(farthest, cells.Start());
    }
    // If no first cell met the text, nearest is still above farthest, and the test ends before a
    // subtraction that would overflow. With cells beginning at 200 to 202, a text from 196 begins
    // before them and one from 197 does not.
    return nearest <= farthest && farthest - nearest <= kSameEdge && text.start < nearest - kSameEdge;
  }
  /// The title of text below the table, though it is set like the last row.
  bool LeadsText(int32_t row) const {
    return row + 1 < RowCount(m_matrix) && GapAbove(m_matrix, row + 1) < GapAbove(m_matrix, row) &&
           (RunsAcross(row + 1) || IsTitleBeside(row + 1, row));
  }

  const zqLineMatrix& m_matrix;
  std::vector<OneDSet> m_cells;      ///< of the rows that have several
  int32_t m_above = 0, m_below = 0;  ///< how far from the rows what belongs to them may be
};

}  // namespace

bool IsLargerThan(const zqWSTText& text, const zqWSTLine& row) {
  constexpr float kLarger = 1.05f;  // as letters of 12 points are beside those of 11
  return std::ranges::all_of(row.lines, [&](const zqWSTText& other) {
    return text.line->AverageScaleY() > kLarger * other.line->AverageScaleY();
  });
}

std::optional<zqSegm> FindTableRows(const zqLineMatrix& matrix, int32_t minLineHeight) {
  constexpr int32_t kEdge = 2;  // units
  RowsWithColumns rows(matrix, minLineHeight);
  if (rows.first >= rows.last) return std::nullopt;
  rows.TakeWhatBelongs();
  return zqSegm(matrix[rows.first].bounds.top - kEdge, matrix[rows.last].bounds.bottom + kEdge);
}

zqTextBlock BlockOf(std::span<const zqWSTLine> rows) {
  // The matrix is filled first, since xHist is worked out from it. Without rows the line height
  // stays kUnmeasured.
  zqTextBlock block{{rows.begin(), rows.end()}, {}, {}, kUnmeasured};
  block.xHist = MapHistFromLineArray(block.matrix);
  for (const zqWSTLine& row : rows) {
    block.ySegs += row.bounds.YProj();
    for (const zqWSTText& text : row.lines) NoteLineHeight(block.minLineHeight, text.rect.Height());
  }
  return block;
}

zqHistogram MapHistFromLineArray(const zqLineMatrix& matrix) {
  zqHistogram hist;
  for (const OneDSet& cells : CellsOfRows(matrix)) hist += cells;
  return hist;
}

zqHistogram GroupListLines(const zqLineMatrix& matrix, int32_t fromRow) {
  zqHistogram hist;
  for (int32_t row = fromRow; row < RowCount(matrix); ++row) {
    OpenLabel label;
    const std::vector<zqTextKind> kinds = KindsOf(matrix[row]);
    for (size_t i = 0; i < kinds.size(); ++i) {
      zqRect rect = matrix[row].lines[i].rect;
      if (kinds[i] == zqTextKind::kLabel)
        label.Take(rect);
      else
        label.JoinTo(rect, 2 * rect.Height());
      // Labels are added for themselves, too. With a label from 100 to 120 and a text from 140 on
      // that is joined to it, the histogram counts two lines at 110.
      hist += rect.XProj();
    }
  }
  return hist;
}

zqHistogram GetRowXHistogram(const zqLineMatrix& matrix, const zqRect& area) {
  zqHistogram hist;
  for (const zqWSTText* line : LinesIn(matrix, area)) hist += line->rect.XProj();
  return hist;
}

zqColumnAspect GetColumnAspect(const zqLineMatrix& matrix, const zqSegm& column, const zqRect& area) {
  zqColumnAspect aspect;
  zqHistogram hist;
  for (const zqWSTText* line : LinesIn(matrix, area)) {
    if (!InColumn(line->rect, column)) continue;
    hist += line->rect.XProj();
    if (line->text == "$" || line->text == "$ ") ++aspect.dollars;
  }
  aspect.maxCount = hist.GetMax();
  return aspect;
}

int32_t RowOf(const OneDSet& rows, const zqWSTLine& line) {
  zqSegm extent;
  int32_t row = -1;
  rows.GetParentSegm(line.centerY, &extent, &row);
  return row;
}

OneDSet Covered(const zqHistogram& hist) {
  OneDSet segs;
  hist.GetSegments(&segs);
  return segs;
}

OneDSet HackHistogram(const zqHistogram& hist, int32_t level) {
  if (level < 1) {
    // The last point only ends the histogram.
    level = INT32_MAX;
    // With values 3, 7, 2, 5 and the closing point the level becomes 2, so places with three lines
    // or more remain.
    for (int32_t i = 0; i + 1 < hist.Count(); ++i) level = std::min(level, hist.GetPoint(i).value);
  }
  OneDSet segs;
  hist.GetSegments(&segs, level);
  return segs;
}

OneDSet StackedColumns(const zqHistogram& hist, int32_t level) {
  constexpr int32_t kRaggedGap = 20;  // units
  return CombineSegments(HackHistogram(hist, level), kRaggedGap);
}

OneDSet WithWholeCells(const OneDSet& columns, const zqLineMatrix& matrix) {
  // Cells are compared with the columns as given, not with the widened ones, so the order of the
  // rows does not matter.
  OneDSet whole = columns;
  for (const zqWSTLine& row : matrix)
    for (const zqSegm& cell : GetLineSegs(row))
      if (std::ranges::count_if(columns, [&](const zqSegm& column) { return Overlap(column, cell); }) == 1)
        whole += cell;
  // When the widening has made two columns run together, all of it is given up.
  return whole.Count() == columns.Count() ? whole : columns;
}

namespace {

/// The columns of the rows below the head, each with its name. None when there is not one name for each.
std::optional<OneDSet> ColumnsByNames(const zqLineMatrix& matrix) {
  const std::vector<const zqWSTText*> names = FromLeftToRight(matrix.front());
  // The names may come again, over each group of rows.
  const auto isHead = [&](const zqWSTLine& row) {
    if (names.size() <= 2) return false;
    const std::vector<const zqWSTText*> texts = FromLeftToRight(row);
    // The first text is left out of the comparison: a row of Region, Men, Women repeats a head of
    // Age, Men, Women.
    return texts.size() == names.size() &&
           std::equal(texts.begin() + 1, texts.end(), names.begin() + 1,
                      [](const zqWSTText* a, const zqWSTText* b) { return a->text == b->text; });
  };
  OneDSet heads;
  for (const zqWSTText* name : names) heads += name->rect.XProj();
  zqHistogram body;
  for (const zqWSTLine& row : std::span(matrix).subspan(1))
    if (!isHead(row)) body += GetLineSegs(row);
  // So many names tell of so many columns, however close these are.
  OneDSet columns = Covered(body);
  if (columns.Count() != heads.Count()) columns = GetXSegs(body, matrix.front().height);
  return heads.Count() < 2 ? std::nullopt : WithHeads(columns, heads);
}

}  // namespace

std::optional<OneDSet> WithHeads(const OneDSet& columns, const OneDSet& heads) {
  const int32_t corner = columns.Count() - heads.Count();
  // Four columns under three heads give a corner of 1, and the first head goes to the second
  // column. More heads than columns, or two too few, give none.
  if (corner < 0 || corner > 1) return std::nullopt;
  OneDSet named = columns;
  for (int32_t i = corner; i < columns.Count(); ++i) {
    zqSegm column = columns.GetSegm(i);
    column.Enclose(heads.GetSegm(i - corner));
    named += column;
  }
  return named.Count() == columns.Count() ? std::optional(named) : std::nullopt;
}

// The names decide first, if they fit the columns. Otherwise empty columns under a name in the
// middle go, and then neighbours are joined where only one of the two has a head.
void JoinHeadsToColumns(const zqLineMatrix& matrix, OneDSet& columns) {
  if (matrix.size() < 2) return;
  if (const auto named = ColumnsByNames(matrix)) {
    columns = *named;
    return;
  }
  const auto isIn = [](const zqSegm& column) {
    return [column](const zqWSTLine& row) { return TextIn(row, column) != nullptr; };
  };
  const zqWSTLine& head = matrix.front();
  const std::span rows = std::span(matrix).subspan(1);
  const bool holdsNames =
      std::ranges::none_of(KindsOf(head), [](zqTextKind kind) { return kind == zqTextKind::kValue; });
  // A name in the middle over two columns has none of its own.
  for (int32_t i = columns.Count() - 2; i > 0; --i) {
    const zqSegm own = columns.GetSegm(i), both(columns.GetSegm(i - 1).start, columns.GetSegm(i + 1).end);
    const auto isOver = [&](const zqWSTText& name) { return Overlap(name.rect.XProj(), both); };
    if (Apart(Middle(own), Middle(both)) <= head.height / 4 &&
        std::ranges::count_if(head.lines, isOver) == 1 && std::ranges::none_of(rows, isIn(own)))
      columns -= own;
  }
  OneDSet joined;
  for (int32_t i = 0; i + 1 < columns.Count(); ++i) {
    const auto inLeft = isIn(columns.GetSegm(i)), inRight = isIn(columns.GetSegm(i + 1));
    if (inLeft(head) == inRight(head)) continue;
    // Sheets set words to the left and numbers to the right of one column.
    const auto isOneColumn = [&](const zqWSTLine& row) {
      const std::vector<zqTextKind> kinds = KindsOf(row);
      const auto holds = [&](const zqSegm& column, bool values) {
        for (size_t t = 0; t < kinds.size(); ++t)
          if (InColumn(row.lines[t].rect, column) && (kinds[t] == zqTextKind::kValue) == values) return true;
        return false;
      };
      // A row with text in neither column passes, so it does not stand against joining them.
      return !(inLeft(row) && inRight(row)) && !holds(columns.GetSegm(i), true) &&
             !holds(columns.GetSegm(i + 1), false);
    };
    if (std::ranges::none_of(rows, inLeft(head) ? inLeft : inRight) ||
        (holdsNames && std::ranges::all_of(rows, isOneColumn)))
      joined += GapAfter(columns, i);
  }
  // Joined only now, so that the loop reads columns and gaps unchanged.
  columns += joined;
}

OneDSet GetXSegs(const zqHistogram& hist, int32_t lineHeight) {
  const OneDSet raw = Covered(hist);
  OneDSet joined = raw;
  for (int32_t i = 0; i + 1 < raw.Count(); ++i) {
    const int32_t left = GetColumnHeight(hist, raw.GetSegm(i)),
                  right = GetColumnHeight(hist, raw.GetSegm(i + 1));
    // A line height of 30 gives 10 + 1 * 30 / 10 = 13 between two columns 10 lines high, but 10 +
    // 5 * 30 / 10 = 25 between one of 10 and one of 2. A gap of 20 thus parts the first two and is
    // closed between the others. The lower bound of 1 keeps the divisor above zero.
    const int32_t mean = std::max((left + right) / 2, 1), taller = std::max({left, right, 1});
    if (Length(GapAfter(raw, i)) <= lineHeight / 3 + int64_t{taller - mean + 1} * lineHeight / taller)
      joined += GapAfter(raw, i);
  }
  // If all would become one column, the set before joining is returned instead.
  return joined.Count() == 1 ? raw : joined;
}

zqColumnHeights::zqColumnHeights(const zqHistogram& hist, const OneDSet& columns) {
  for (const zqSegm& column : columns) {
    lines.push_back(GetColumnHeight(hist, column));
    tallest = std::max(tallest, lines.back());
  }
}

bool zqColumnHeights::HasLabelPerRule(int32_t rules, int32_t slack) const {
  // With a tallest of 12 and a slack of 3, a column of 5 lines is low enough, as 15 <= 15. It then
  // fits 4, 5 or 6 rules.
  return std::ranges::any_of(lines,
                             [&](int32_t n) { return 3 * n <= tallest + slack && Apart(n, rules) <= 1; });
}

int32_t GetWSCount(const OneDSet& set, int32_t minWidth) {
  return static_cast<int32_t>(
      std::ranges::count_if(set, [&](const zqSegm& s) { return Length(s) > minWidth; }));
}

std::optional<zqVariation> GetVariation(const OneDSet& set) {
  if (set.Count() <= 2) return std::nullopt;
  zqVariation variation{.mean = set.SumLength() / set.Count()};
  for (const zqSegm& s : set) {
    // Widths of 10, 10, 10 and 30 have a mean of 15, a sumDev of 5 + 5 + 5 + 15 = 30 and one
    // above. A difference of 1 is passed over, as the mean is rounded down.
    if (const int32_t deviation = Apart(Length(s), variation.mean); deviation > 1)
      variation.sumDev += deviation;
    if (Length(s) > variation.mean + 1) ++variation.above;
  }
  return variation;
}

void CloseSingleCharSegs(const zqLineMatrix& matrix, const zqRect& area, OneDSet& xSegs) {
  std::vector<zqColumnAspect> aspects;
  int32_t tallest = 0;
  for (const zqSegm& column : xSegs) {
    aspects.push_back(GetColumnAspect(matrix, column, area));
    tallest = std::max(tallest, aspects.back().maxCount);
  }
  OneDSet toClose;
  for (int32_t i = 0; i + 1 < xSegs.Count(); ++i) {
    const auto [lines, dollars] = aspects[i];
    // Beside a tallest of 12, a column with a sign is joined to the next when it has 4 lines, but
    // not when it has 5.
    if (dollars > 0 && (lines == 1 || 3 * lines <= tallest)) toClose += GapAfter(xSegs, i);
  }
  xSegs += toClose;
}

void AnalyzeBlockY(const zqLineMatrix& matrix, OneDSet& ySegs, const OneDSet& xSegs, const zqRect& area,
                   bool scanned) {
  constexpr int32_t kManyLabels = 15;
  const int32_t labels = GetColumnAspect(matrix, xSegs.GetFirstSegm(), area).maxCount;
  const auto hasMoreLines = [&](const zqSegm& column) {
    return GetColumnAspect(matrix, column, area).maxCount > labels + 2;
  };
  if (labels >= kManyLabels || std::ranges::none_of(xSegs, hasMoreLines)) return;
  if (const auto gaps = GetVariation(Gaps(ySegs))) {
    const int32_t least = ySegs.MinGapSize();
    // With a mean of 12 and a least gap of 4 the limit is 14 for scanned text and 8 for other
    // text. Fewer than three gaps give no variation, and nothing is closed.
    ySegs.CloseSmallGaps(scanned ? gaps->mean + least / 2 : (gaps->mean + least) / 2);
  }
}

void CloseRubyGapsOnY(OneDSet& ySegs) {
  if (ySegs.Count() % 2 != 0) return;
  int32_t widest = 0;
  for (int32_t ruby = 0; ruby < ySegs.Count(); ruby += 2) {
    // The second of each pair must be more than twice as high as the first: 25 passes beside 10,
    // 20 does not. One pair that fails leaves the whole set as it was.
    if (Length(ySegs.GetSegm(ruby + 1)) <= 2 * Length(ySegs.GetSegm(ruby))) return;
    widest = std::max(widest, Length(GapAfter(ySegs, ruby)));
  }
  ySegs.CloseSmallGaps(widest);
}

OneDSet BlockedGaps(const OneDSet& stacked, const OneDSet& columns) {
  OneDSet rest = stacked;
  for (const zqSegm& known : Gaps(columns)) {
    const OneDSet gaps = Gaps(rest);
    const auto same = std::ranges::find_if(gaps, [&](const zqSegm& gap) { return Overlap(gap, known); });
    // Fills both gaps together: a known one from 100 to 140 and a stacked one from 110 to 150 are
    // covered from 100 to 150. What is still a gap at the end has no counterpart in the columns.
    if (same != gaps.end())
      rest += zqSegm(std::min(known.start, same->start), std::max(known.end, same->end));
  }
  return Gaps(rest);
}

}  // namespace wst
