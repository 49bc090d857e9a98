/*
 * Finds rows of text that share one ruled row of a table and adds virtual beams where rules
 * between them are missing. RuleTextRows leads: WellDefinedLinedTable judges the table and
 * collects the gaps between lines and the bands of tall rows, then AddHorzBeams has RowRuler
 * decide which gaps become rules. If more than four were added, TableNeedsMoreVertBeams and
 * AddVertBeams may carry column rules down. The order is binding, as each step reads what the one
 * before filled in. Tables that are not orderly, or have rows enough, go to RuleRowsOfValues
 * instead. Marks in a keeper list let a table handled before be passed over.
 */
#include "ks/tables/ruled/virtual_beams.h"

#include <algorithm>
#include <memory>
#include <optional>

#include "foundation/histogram.h"
#include "ks/cleanup/ruling_lines/orthogonal_lines.h"
#include "ks/common/geometry.h"
#include "ks/common/keeper_lists.h"
#include "ks/common/object_cache.h"
#include "ks/common/object_kinds.h"
#include "ks/tables/grid/prototype.h"
#include "ks/tables/ruled/unruled.h"
#include "ks/tables/table_content.h"
#include "model/text_line.h"

namespace {

// MarkProcessedMixedTable and MixedTableWasProcessed must use the same name, or the marks are not
// found again.
constexpr char kMarkedTablesKeeper[] = "MarkedTablesList";

// Indents are measured in tenths of a line's height.
constexpr int32_t kSlightIndent = 20;
constexpr int32_t kRaggedIndent = 50;
/// So much of a text lies in the cell that it belongs to, in percent.
constexpr int32_t kInCell = 50;
/// A grid of so few rows has nothing but a head and a body, which holds all rows, however it was written.
constexpr int32_t kHeadAndBody = 2;

int32_t CountInside(const OneDSet& set, const zqSegm& range, OneDSet* inside = nullptr,
                    int32_t* mean = nullptr) {
  return set.EvaluateInsideSegm(range, nullptr, nullptr, nullptr, nullptr, nullptr, mean, inside);
}

// The fields of a rectangle come in the order top, bottom, left, right. The area runs from the
// first band to the last and takes in whatever lies between them.
zqRect BandedArea(const zqTblPrototype& grid, const OneDSet& bands) {
  return {bands.Start(), bands.End(), grid.innerRect.left, grid.innerRect.right};
}

zqRect InnerRow(const zqTblPrototype& grid, int32_t row) {
  zqRect rect;
  grid.GetRowRect(row, nullptr, &rect, 0);
  return rect;
}

zqHistogram TextAcross(zqCSO* page, const zqRect& area) {
  zqHistogram across;
  EvalTextElemsInsideRect(page, &area, nullptr, &across);
  return across;
}

std::vector<zqCSO*> TextsOf(zqCSO* page) { return ObjectsUnder(*page, zqAnyText, zqTypePage | zqTypeTable); }

/// One column with far more lines than the others holds paragraphs, not rows.
bool OneColumnPrevails(zqCSO* page, const zqTblPrototype& grid, const zqRect& area) {
  const zqHistogram across = TextAcross(page, area);
  int64_t count = 0, sum = 0, fewest = INT32_MAX, most = 0;
  for (int32_t col = 0; col < grid.GetNumbOfCols(); ++col) {
    zqRect rect;
    grid.GetColRect(col, nullptr, &rect, 0);
    const zqSegm extent = rect.XProj();
    const int64_t lines = across.GetMax(&extent);
    if (lines == 0) continue;
    ++count;
    sum += lines;
    fewest = std::min(fewest, lines);
    most = std::max(most, lines);
  }
  // The column with the fewest lines is left out of the mean. Six columns with 1, 1, 1, 1, 1 and
  // 40 lines give 44 / 5 = 8, and 4 * 8 < 40, so one prevails. A single column with text gives a
  // mean of 0 and prevails, too.
  return count > 0 && 4 * ((sum - fewest) / (count > 2 ? count - 1 : 1)) < most;
}

/// The text of one cell.
struct CellText {
  OneDSet lines;
  // From the ends of the longest line to the part that all lines cover.
  int32_t leftIndent = 0;
  int32_t rightIndent = 0;
  bool narrow = false;  ///< short lines of one length
  bool digits = false;
};

// Projects the text of the cell on both axes: the vertical projection gives the lines, the
// horizontal one shows how evenly they begin and end. The line height is a divisor and must not be
// zero.
CellText EvaluateCellContent(zqCSO* page, const zqRect& cell, int32_t lineHeight) {
  constexpr int32_t kFlush = 15;  // tenths of a line
  constexpr int32_t kNarrow = 5;  // line heights
  CellText text;
  zqHistogram histY, histX;
  EvalTextElemsInsideRect(page, &cell, &histY, &histX, nullptr, nullptr, nullptr, &text.digits);
  histY.GetSegments(&text.lines);
  // With a single line there is nothing to compare, so both indents stay 0 and the cell is not
  // narrow, but its digits still count.
  if (text.lines.Count() <= 1 || cell.Width() == 0) return text;

  const zqSegm range = histX.TotalRange();
  zqSegm firstPeak, lastPeak;
  // The histogram peaks where the most lines lie above each other. What sticks out on either side
  // of the peaks is the indent: lines starting at 100, a peak from 130 and a line height of 20
  // give 30 * 10 / 20 = 15.
  histX.GetMax(nullptr, &firstPeak, &lastPeak);
  text.leftIndent = zqClampCoord((int64_t{firstPeak.start} - range.start) * 10 / lineHeight);
  text.rightIndent = zqClampCoord((int64_t{range.end} - lastPeak.end) * 10 / lineHeight);
  text.narrow =
      text.leftIndent <= kFlush && text.rightIndent <= kFlush && segm::Length(range) / lineHeight <= kNarrow;
  return text;
}

/// A row of the grid that holds several lines, and the signs in its cells that these are rows of their own.
struct TallRow {
  zqSegm extent;
  OneDSet gaps;
  int32_t meanGap = 0;
  int32_t period = 0;  ///< from gap to gap

  // The first cell with text, if it has several lines.
  OneDSet firstLines;
  bool firstStartsLow = false;  ///< below the first gap: it is not aligned with the top
  // Until a first cell with several lines is noted, this lies above both indent limits, so that no
  // test for a flush left side succeeds.
  int32_t firstLeft = 100;
  int32_t firstRight = 100;
  // The last cell looked at.
  int32_t lastLeft = 0;
  int32_t lastRight = 0;

  OneDSet numberLines;
  bool numberRows = false;    ///< there are cells of numbers, and they tell the rows
  bool numberInEach = false;  ///< every line has one
  bool raggedCell = false;    ///< a later cell has a line for nearly every line of the row, of unlike lengths
  bool narrowCell = false;    ///< one has short lines all the way down
};

/// A number in the line below a gap begins a row.
bool NumbersPart(const TallRow& row, const zqSegm& below) {
  // A number in each line settles it for every gap. Otherwise the line below must have one, and of
  // only two numbers in a row with four gaps or more, just the first begins a row here.
  if (!row.numberRows) return false;
  if (row.numberInEach) return true;
  if (!(row.numberLines & below)) return false;
  const int32_t numbers = row.numberLines.Count();
  return numbers > 2 ||
         (numbers == 2 && (row.gaps.Count() < 4 || row.numberLines.GetLastSegm().OverlapSize(below) == 0));
}

/// Among many gaps, one that is far wider than the others does.
bool SpacingParts(const TallRow& row, int32_t n) {
  constexpr int32_t kFewGaps = 6;
  if (row.gaps.Count() <= kFewGaps) return false;
  const zqSegm gap = row.gaps.GetSegm(n);
  const int64_t period = row.period, mean = row.meanGap, height = segm::Length(gap);
  if (n == 0) {
    // The first gap has no gap before it, so it is measured forward, from its start to the start
    // of the next one. Later gaps are measured back, from end to end. With a period of 30 and a
    // mean of 6, a first gap of 18 parts if the next starts 46 further on: 18 >= 3 * 6 and 92 >
    // 90.
    const int64_t toNext = int64_t{row.gaps.GetSegm(1).start} - gap.start;
    if (toNext > 2 * period || (height >= 3 * mean && 2 * toNext > 3 * period)) return true;
  } else if (int64_t{gap.end} - row.gaps.GetSegm(n - 1).end > 2 * period) {
    return true;
  }
  // A gap this high parts rows whatever the distance to its neighbours.
  return height >= 4 * mean;
}

/// Decides, row by row and gap by gap, where a rule is missing.
class RowRuler {
 public:
  // The grid and the rows are kept by reference and must outlive the ruler. The spaces between the
  // gaps are the lines, so the largest of them serves as line height.
  RowRuler(zqCSO* page, const zqTblPrototype& grid, const zqTableTextRows& rows)
      : m_page(page),
        m_grid(grid),
        m_rows(rows),
        m_lineHeight(rows.gaps.MaxGapSize()),
        m_texts(TextsOf(page)) {}

  /// Nothing for a row that is left as it is.
  std::optional<TallRow> Examine(int32_t number) {
    const int32_t cols = m_grid.GetNumbOfCols();
    const zqRect rect = InnerRow(m_grid, number);
    TallRow row;
    row.extent = rect.YProj();
    // A cell that spans rows would be cut by a rule through this one, so such rows are left alone
    // unless the grid has a single column. A row without gaps has no place for a rule.
    if (!(m_rows.bands & row.extent) || (cols > 1 && HasRowSpan(number)) ||
        CountInside(m_rows.gaps, row.extent, &row.gaps, &row.meanGap) == 0)
      return std::nullopt;
    row.gaps.EvaluatePeriods(nullptr, nullptr, &row.period);

    // Text in one cell alone is a paragraph.
    const int32_t first = cols == 1 ? 0 : FirstNonemptyCell(number);
    if (first < 0) return std::nullopt;
    const zqSegm text = TextAcross(m_page, rect).TotalRange(), firstCell = CellRect(number, first).XProj();
    if (segm::Covers(firstCell, text)) return std::nullopt;

    // Once every line is known to have a number, NumbersPart accepts each gap, and the other cells
    // need no look.
    for (int32_t col = first; col < cols && !row.numberInEach; ++col)
      Note(row, EvaluateCellContent(m_page, CellRect(number, col), m_lineHeight), col == first);
    row.lastLeft /= cols;
    row.lastRight /= cols;

    const int32_t numbers = row.numberLines.Count();
    // Two numbers in adjacent lines of a long row do not tell rows. With 7 gaps and numbers in the
    // third and fourth lines, only one gap lies between them, so the numbers are dropped, as a
    // lone number is.
    const bool onePair = numbers == 2 && !row.numberInEach && row.gaps.Count() > 4 &&
                         CountInside(row.gaps, {row.numberLines.Start(), row.numberLines.End()}) < 2;
    if (numbers == 1 || onePair) row.numberRows = false;
    return row;
  }
  // Needs a row from Examine and a gap index within it. One sign is enough. The answer also
  // depends on the rows examined so far, through the most uneven cell that Note remembers.
  bool PartsRows(const TallRow& row, int32_t gap) const {
    // The line below reaches to the next gap, or to the end of the row after the last gap.
    const zqSegm below(row.gaps.GetSegm(gap).end,
                       gap + 1 < row.gaps.Count() ? row.gaps.GetSegm(gap + 1).start : row.extent.end);
    return NumbersPart(row, below) || SpacingParts(row, gap) || FirstCellParts(row, below);
  }

 private:
  bool HasRowSpan(int32_t row) const {
    for (int32_t col = 0, span = 0; col < m_grid.GetNumbOfCols(); ++col)
      if (m_grid.GetCell(row, col, &span, nullptr, nullptr, nullptr, 0) && span != 1) return true;
    return false;
  }
  // Gives -1 for a row without text, for which Examine then gives nothing.
  int32_t FirstNonemptyCell(int32_t row) const {
    zqRect cell;
    for (int32_t col = 0; col < m_grid.GetNumbOfCols(); ++col)
      if (m_grid.GetCell(row, col, nullptr, nullptr, nullptr, &cell, 0) && !m_texts.In(cell, kInCell).empty())
        return col;
    return -1;
  }
  zqRect CellRect(int32_t row, int32_t col) const {
    zqRect cell, column;
    // Where the grid gives no cell at this place, the crossing of the row and the column stands in
    // for it.
    if (m_grid.GetCell(row, col, nullptr, nullptr, &cell, nullptr, 0)) return cell;
    m_grid.GetRowRect(row, &cell, nullptr, 0);
    m_grid.GetColRect(col, &column, nullptr, 0);
    cell.ClipTo(column);
    return cell;
  }
  // Adds the signs of one cell to the row. Cells must come from left to right, starting with the
  // first that has text, since the values of the last cell are overwritten each time.
  void Note(TallRow& row, const CellText& cell, bool first) {
    constexpr int32_t kUneven = 11;               // tenths of a line
    constexpr int32_t kLong = 12, kMiddling = 8;  // lines
    const int32_t gaps = row.gaps.Count(), lines = cell.lines.Count();
    row.lastLeft = cell.leftIndent;
    row.lastRight = cell.rightIndent;
    if (cell.digits) {
      row.numberRows = true;
      row.numberLines += cell.lines;
      // Lines outnumber the gaps between them by one, so more lines than gaps means that none is
      // without a number: 5 lines have 4 gaps.
      row.numberInEach = row.numberLines.Count() > gaps || lines > gaps;
    }
    if (first && lines > 1) {
      row.firstLines = cell.lines;
      row.firstStartsLow = row.gaps.Start() <= cell.lines.Start();
      row.firstLeft = cell.leftIndent;
      row.firstRight = cell.rightIndent;
    }
    if (!first && cell.leftIndent < kSlightIndent && cell.rightIndent > kUneven && lines > 2 && lines >= gaps)
      row.raggedCell = true;
    // The longer a column is, the more lines it may lack.
    const int32_t mayLack = lines >= kLong ? 3 : lines >= kMiddling ? 1 : 0;
    // In a row with 10 gaps, a narrow cell of 9 lines may lack one and passes, while one of 7
    // lines may lack none and fails.
    if (cell.narrow && lines > 3 && lines >= gaps - mayLack) row.narrowCell = true;
    // This is kept from row to row, so a paragraph with centred lines further up also holds back
    // the rules below it.
    if (!row.numberInEach && cell.leftIndent > m_mostLeft) {
      m_mostLeft = cell.leftIndent;
      m_rightAtMostLeft = cell.rightIndent;
    }
  }
  /// Else the first cell must look like a list of labels, with entries beside it.
  bool FirstCellParts(const TallRow& row, const zqSegm& below) const {
    const int32_t gaps = row.gaps.Count(), labels = row.firstLines.Count();
    // Labels that start only below the first gap are not aligned with the top of the row, and so
    // do not tell where its entries begin.
    if (labels < 2 || row.firstStartsLow) return false;
    const bool labelled = row.firstLines & below;
    // This also accepts the second of two numbers, which NumbersPart turns down in a row with many
    // gaps.
    if (row.numberRows && (row.numberLines & below)) return true;
    // With few labels beside a narrow column, every gap parts rows, even where no label stands
    // below it: 3 labels and 8 gaps give 3 <= 4. With more labels, the line below must have one.
    if (row.narrowCell && (labels <= gaps / 2 || labelled)) return true;

    const auto flushLeftRagged = [](int32_t left, int32_t right) {
      return left <= kSlightIndent && right >= kRaggedIndent;
    };
    // In two columns of flush left, ragged text, nearly every line must have a label, at most two
    // fewer than the row's lines if these outnumber its gaps by one.
    if (m_grid.GetNumbOfCols() == 2 && flushLeftRagged(row.firstLeft, row.firstRight) &&
        flushLeftRagged(row.lastLeft, row.lastRight) && labels >= gaps - 1 && labelled)
      return true;
    const bool evenLabels = row.firstLeft < kSlightIndent && row.firstRight < kRaggedIndent;
    const bool centredText = m_mostLeft >= 2 * kSlightIndent && m_rightAtMostLeft >= kRaggedIndent;
    return evenLabels && !centredText && row.raggedCell && labelled;
  }

  zqCSO* m_page;
  const zqTblPrototype& m_grid;
  const zqTableTextRows& m_rows;
  const int32_t m_lineHeight;
  const zqObjectCache m_texts;
  // The cell of the whole table, so far, whose lines start most unevenly.
  int32_t m_mostLeft = 0;
  int32_t m_rightAtMostLeft = 0;
};

/// A cell with text.
struct FilledCell {
  zqRect rect;
  std::vector<zqCSO*> texts;
};

// The result has an entry for each row of the grid, empty where there is no text, so that it can
// be indexed by row number.
std::vector<std::vector<FilledCell>> FilledCells(zqCSO& page, const zqTblPrototype& grid) {
  const zqObjectCache texts(TextsOf(&page));
  std::vector<std::vector<FilledCell>> rows(grid.GetNumbOfRows());
  for (const zqGridCell& place : grid.Cells())
    if (FilledCell cell{place.inner, texts.In(place.inner, kInCell)}; !cell.texts.empty())
      rows[place.row].push_back(std::move(cell));
  return rows;
}

bool IsWrittenByCells(const std::vector<FilledCell>& row) {
  std::vector<std::vector<zqTextLine*>> cells;
  for (const FilledCell& cell : row) {
    std::vector<zqTextLine*>& lines = cells.emplace_back();
    for (zqCSO* text : cell.texts)
      if (text->IsOfType(zqTypeTextLine)) lines.push_back(static_cast<zqTextLine*>(text));
    // A cell that also holds something other than text lines cannot be judged by its lines, so the
    // row does not count as written by cells.
    if (lines.size() != cell.texts.size()) return false;
  }
  return AreWrittenByCells(cells);
}

}  // namespace

bool RuleTextRows(zqCSO* page, const zqTblPrototype& grid, const zqTblStructParams& params,
                  const zqList* beams) {
  constexpr int32_t kFewRules = 4;
  zqTableTextRows rows;
  if (MixedTableWasProcessed(grid.innerRect)) return true;
  const bool orderly = !IsRuledRowByRow(*page, grid) && WellDefinedLinedTable(page, grid, params, rows);
  // RuleRowsOfValues stands first because it does work: the other way round, an orderly table
  // would skip it. A table that is not orderly succeeds only if this adds rules.
  if (!orderly || rows.done) return RuleRowsOfValues(*page, grid) > 0 || orderly;
  OneDSet colGaps;
  zqRect area;
  if (AddHorzBeams(page, grid, rows, beams) > kFewRules &&
      TableNeedsMoreVertBeams(page, grid, rows.bands, colGaps, area))
    AddVertBeams(grid, area, colGaps);
  return true;
}

// False means that the table is not fit for ruling by gaps. On success the text is either done, or
// holds what AddHorzBeams needs, or is empty because nothing is to be ruled.
bool WellDefinedLinedTable(zqCSO* page, const zqTblPrototype& grid, const zqTblStructParams& params,
                           zqTableTextRows& text) {
  constexpr int32_t kLittleText = 16, kFewUnruled = 12, kLowRow = 3, kOneParagraph = 6;  // lines
  constexpr int32_t kEnoughIfWide = 11, kEnough = 15;                                    // rows
  text = {};
  const int32_t rows = grid.GetNumbOfRows(), cols = grid.GetNumbOfCols();
  // At least three cells with text are needed, which also keeps the division below from a zero
  // divisor.
  if (page->HasGlyphType(zqGlyphsFarEast) || params.ContentCount() <= kLittleText ||
      params.cellsWithText < 3 || rows <= 0)
    return false;
  text.done = (cols > 3 && rows > kEnoughIfWide) || (cols > 2 && rows > kEnough);
  if (text.done) return true;
  // The division drops the remainder, so cells need three lines on average: 29 lines in 10 cells
  // give 2 and fail, 30 give 3 and go on.
  if (params.ContentCount() / params.cellsWithText <= 2) return false;

  // Without their descenders the lines of closely set text come apart.
  zqHistogram histY;
  EvalTextElemsInsideRect(page, &grid.innerRect, &histY, nullptr, nullptr, nullptr, nullptr, nullptr, true);
  OneDSet lines;
  histY.GetSegments(&lines);
  // Slivers make the smallest line tiny beside the largest, and closing gaps of one unit joins
  // them to their lines before these are counted.
  if (lines.MaxSegmSize() > 5 * int64_t{lines.MinSegmSize()}) lines.CloseSmallGaps(1);
  // Lines beyond one per row must be many. 20 lines in 6 rows with no row span above 1 give 15 and
  // go on, 17 lines give 12 and do not.
  if (lines.Count() - rows + params.maxRowSpan <= kFewUnruled) return false;

  OneDSet tallRows;
  int32_t mostLines = 0;
  for (int32_t row = 0; row < rows; ++row) {
    const zqSegm extent = InnerRow(grid, row).YProj();
    const int32_t count = CountInside(lines, extent);
    if (count <= kLowRow) continue;
    mostLines = std::max(mostLines, count);
    tallRows += extent;
  }
  // The table is orderly but has too little to part. Gaps and bands stay empty, so AddHorzBeams
  // returns 0.
  if (tallRows.Count() <= 1 && mostLines <= kOneParagraph) return true;

  lines.GetAllGaps(&text.gaps);
  if (cols > 2 && tallRows.Count() > 3 && OneColumnPrevails(page, grid, BandedArea(grid, tallRows)))
    return false;
  text.bands = tallRows;
  // Mixes the tallest line and the narrowest gap: 20 and 4 give (180 + 12) / 16 = 12. The wide
  // type keeps the products from overflowing.
  text.lineGap =
      zqClampCoord((9 * int64_t{text.gaps.MaxGapSize()} + 3 * int64_t{text.gaps.MinSegmSize()}) / 16);
  return true;
}

int32_t AddHorzBeams(zqCSO* page, const zqTblPrototype& grid, const zqTableTextRows& rows,
                     const zqList* beams) {
  // RowRuler divides by a line height that it takes from between two gaps, so there must be at
  // least two.
  if (rows.gaps.Count() < 2 || rows.bands.Count() == 0 || grid.GetNumbOfCols() < 1) return 0;
  const zqRect area = BandedArea(grid, rows.bands);
  const int64_t slack = 2 * int64_t{rows.lineGap};
  std::vector<zqBeam*> rules;
  for (zqBeam& beam : BeamsOf(beams)) {
    // A drawn rule counts only if it runs across the whole area, give or take the slack at each
    // end. A shorter one leaves the gap open to a virtual rule.
    if (!beam.disabled && beam.horizontal && RectsOverlap(area, beam.rect) &&
        beam.rect.left <= area.left + slack && area.right <= beam.rect.right + slack)
      rules.push_back(&beam);
  }

  RowRuler ruler(page, grid, rows);
  const std::vector<std::vector<FilledCell>> cells = FilledCells(*page, grid);
  const bool hasBodyAlone = grid.GetNumbOfRows() <= kHeadAndBody;
  int32_t added = 0;
  for (int32_t number = 0; number < grid.GetNumbOfRows(); ++number) {
    // Every row is examined, even one that is then passed over as written by cells, since its
    // indents still bear on the rows below.
    const std::optional<TallRow> row = ruler.Examine(number);
    if (!row || (!hasBodyAlone && IsWrittenByCells(cells[number]))) continue;
    for (int32_t n = 0; n < row->gaps.Count(); ++n) {
      const zqSegm gap = row->gaps.GetSegm(n);
      const auto drawn = std::ranges::find_if(
          rules, [&](const zqBeam* rule) { return gap.OverlapSize(rule->rect.YProj()) > 0; });
      // A gap that has its rule gets no second one. The beam in the caller's list is changed in
      // place and is not counted as added.
      if (drawn != rules.end()) {
        (*drawn)->type = zqBeamBuilt;
      } else if (ruler.PartsRows(*row, n)) {
        // The new rule is one unit high in the middle of the gap, as wide as the grid inside: a
        // gap from 100 to 108 gives 104 to 105.
        const int32_t middle = segm::Middle(gap);
        added += zqOrthogonalLines::AddBeam({middle, middle + 1, area.left, area.right}, zqBeamVirtual) ==
                 zqStatusOK;
      }
    }
  }
  return added;
}

// Looks for a body whose cells span columns that its text keeps apart. The area and the column
// gaps are of use only if the answer is true.
bool TableNeedsMoreVertBeams(zqCSO* page, const zqTblPrototype& grid, const OneDSet& bands, OneDSet& colGaps,
                             zqRect& area) {
  constexpr int32_t kWideSpan = 4;  // columns
  if (bands.Count() == 0) return false;
  area = BandedArea(grid, bands);
  // If the tall rows fill more than seven eighths of the grid, too little is left above or below
  // them.
  if (8 * int64_t{area.Height()} > 7 * int64_t{grid.innerRect.Height()}) return false;

  int32_t rows = 0, widest = 0;
  int64_t spans = 0;
  for (int32_t row = 0; row < grid.GetNumbOfRows(); ++row) {
    if (!area.Contains(InnerRow(grid, row), 100)) continue;
    ++rows;
    for (int32_t col = 0, span = 0; col < grid.GetNumbOfCols(); ++col) {
      if (!grid.GetCell(row, col, nullptr, &span, nullptr, nullptr, 0) || span < kWideSpan) continue;
      spans += span;
      widest = std::max(widest, span);
    }
  }
  // Without a row in the area the widest span is 0, so the first test keeps the division from a
  // zero divisor. Spans of 5, 5 and 4 in three rows give 14 / 3 = 4, which is enough for a widest
  // of 5.
  if (widest < kWideSpan || rows == 1 || spans / rows < widest - 1) return false;
  OneDSet columns;
  TextAcross(page, area).GetSegments(&columns);
  // The text must fall into nearly as many columns as the widest cell spans, or its gaps do not
  // show where the rules belong.
  return columns.Count() >= widest - 1 && columns.GetAllGaps(&colGaps) == zqStatusOK;
}

// Continues the column rules from where they end down to the bottom of the area, but only where
// they meet no text column on the way.
int32_t AddVertBeams(const zqTblPrototype& grid, const zqRect& area, const OneDSet& colGaps) {
  constexpr int32_t kInBody = 30;  // percent
  int32_t added = 0;
  for (const zqBeam& rule : grid.depot.vertBeams) {
    const zqRect rest(rule.rect.bottom, area.bottom, rule.rect.left, rule.rect.right);
    // Rules that already run through much of the area are left out, and so are those ending too
    // low to leave a valid rest.
    if (rule.type == zqBeamVirtual || area.Contains(rule.rect, kInBody) ||
        !colGaps.Contains(rule.rect.XProj()) || !rest.IsValid())
      continue;
    added += zqOrthogonalLines::AddBeam(rest, zqBeamVirtual) == zqStatusOK;
  }
  return added;
}

bool MarkProcessedMixedTable(const zqRect& rect) {
  zqList* const marks = rect.IsValid() ? OpenGlobalKeeperList(zqKeeperPage, kMarkedTablesKeeper) : nullptr;
  if (marks == nullptr) return false;
  auto mark = std::make_unique<zqBeam>();
  mark->type = zqBeamTableMark;
  // The mark is just the centre, so the table is recognised even if its edges come out a little
  // differently later: a mark at 200 from 100 to 300 also lies in 110 to 290.
  mark->rect.Enclose(rect.Center());
  // The list takes over the mark, so the pointer is released to it.
  return marks->Append(0, nullptr, mark.release(), zqOwned);
}

// A larger rectangle around a marked table holds its centre as well, and so counts as processed,
// too.
bool MixedTableWasProcessed(const zqRect& rect) {
  for (const zqBeam& mark : BeamsOf(FindGlobalKeeperList(zqKeeperPage, kMarkedTablesKeeper)))
    if (mark.type == zqBeamTableMark && rect.IsValid() && rect.Contains(mark.rect, 100)) return true;
  return false;
}

// Tells an empty cell from one without a number through the flag, which is set on every call and
// must not be null.
bool BeginsWithNumber(zqCSO* page, const zqRect& rect, bool* empty) {
  const std::vector<zqCSO*> texts = zqObjectCache(TextsOf(page)).In(rect, kInCell);
  *empty = texts.empty();
  if (*empty) return false;
  // The leftmost text decides, not the topmost. Of a text line only the first child is looked at,
  // and a line without children has no number.
  zqCSO* first = std::ranges::min(texts, {}, [](zqCSO* text) { return VisibleRectOf(*text).left; });
  if (first->IsOfType(zqTypeTextLine)) first = first->FirstKid();
  return first != nullptr && first->HasGlyphType(zqGlyphDigit);
}
