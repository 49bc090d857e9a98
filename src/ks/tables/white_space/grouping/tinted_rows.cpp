#include "ks/tables/white_space/grouping/tinted_rows.h"

#include "ks/common/row_tints.h"
#include "ks/common/texts_beside.h"
#include "ks/common/tree_tools.h"
#include "ks/tables/white_space/grouping/bands_of_text.h"
#include "ks/tables/white_space/grouping/form_rows.h"
#include "ks/tables/white_space/regions.h"
#include "ks/tables/white_space/segments.h"
#include "ks/tables/white_space/verdict.h"
#include "model/graphic.h"
#include "model/text_line.h"

namespace wst {
namespace {

/// The tints that may be those of rows, from the top down.
std::vector<zqRect> TintsOfRows(zqWSTPage& page) {
  constexpr int32_t kFlattest = 40;  // units
  std::vector<zqRect> pieces;
  for (zqCSO* box : page.objects.Overlapping(PlaceOf(page.cso), zqAnyPath)) {
    // A long one is a thick line.
    const bool filled = static_cast<zqGraphic*>(box)->m_filled || box->IsOfType(zqTypeHorizontalLine);
    if (PlaceOf(*box).Height() >= kFlattest && filled && !box->IsWhite(zqPaper, false))
      pieces.push_back(PlaceOf(*box));
  }
  return zqRowTints(std::move(pieces));
}

/// A row, with the tint that it stands on, if there is one.
struct Row {
  BandOfText text = {};
  zqRect tint = {};
  bool judged = false;
};

/// The pieces of a sentence, such as the brackets in an Arabic one, stand no farther apart than words.
void JoinPieces(BandOfText& text) {
  int32_t tallest = 0;
  for (zqTextLine* line : text.lines) tallest = std::max(tallest, PlaceOf(*line).Height());
  text.cells.CloseSmallGaps(tallest / 3);
}

BandOfText TextIn(const Lines& lines, const zqRect& area) {
  BandOfText text;
  for (zqTextLine* line : lines)
    if (const zqRect place = PlaceOf(*line);
        Overlap(place.XProj(), area.XProj()) && area.YProj().IsValInside(Middle(place.YProj())))
      text.Add(line);
  JoinPieces(text);
  return text;
}

int32_t TopOf(const Row& row) { return row.tint.IsValid() ? row.tint.top : row.text.place.top; }
int32_t BottomOf(const Row& row) { return row.tint.IsValid() ? row.tint.bottom : row.text.place.bottom; }
int32_t EdgeBetween(const Row& above, const Row& below) {
  if (above.tint.IsValid()) return above.tint.bottom;
  return below.tint.IsValid() ? below.tint.top : Middle({above.text.place.bottom, below.text.place.top});
}

/// Rows with tints of one width, and the bare ones between and beside them.
class TintedRows {
 public:
  /// Of the first tint, and of those below it that are as wide.
  TintedRows(const Lines& lines, std::span<Row> tints) : m_lines(lines), m_across(tints[0].tint.XProj()) {
    std::vector<Row*> tinted;
    for (Row& row : tints) {
      const zqRect& tint = row.tint;
      if (Apart(tint.left, m_across.start) > zqSameTintEdge ||
          Apart(tint.right, m_across.end) > zqSameTintEdge ||
          (!tinted.empty() && tint.top < tinted.back()->tint.bottom - zqSameTintEdge))  // painted twice
        continue;
      if (row.text.lines.empty() || !HoldsText(row.text)) break;
      tinted.push_back(&row);
      const zqRect& text = row.text.place;
      const int32_t halfLine = row.text.lineHeight / 2;
      m_margin = std::max({m_margin, text.top - tint.top + halfLine, tint.bottom - text.bottom + halfLine});
      if (const auto steps = StepsOf(row.text.lines); !steps.empty())
        m_step = std::max(m_step, *steps.rbegin());
      m_stepToRow = std::min(m_stepToRow, StepOnto(row));
    }
    for (Row* row : tinted) {
      if (!m_rows.empty()) {
        const zqRect& last = m_rows.back().tint;
        const std::vector<Row> bare = BareRowsIn({last.bottom, row->tint.top});
        if (bare.empty() ? row->tint.top - last.bottom > last.Height() / 2
                         : bare.size() > 1 || !IsRowBetween(bare[0].text, last, row->tint))
          break;
        std::ranges::copy(bare, std::back_inserter(m_rows));
      }
      row->judged = true;
      m_rows.push_back(*row);
    }
    if (m_rows.size() < 2) return;
    m_columns = Columns();
    // The title of the table and its notes may have a tint, too.
    const auto isAcross = [&](const Row& row) {
      return row.text.cells.Count() < 2 && (row.text.cells & m_columns.GetFirstSegm());
    };
    while (!m_rows.empty() && isAcross(m_rows.back())) m_rows.pop_back();
    m_rows.erase(m_rows.begin(), std::ranges::find_if_not(m_rows, isAcross));
    if (!m_rows.empty()) TakeRowsBeside();
  }

  bool IsTable() const {
    constexpr ptrdiff_t kFewestRows = 3, kFewestTints = 2;
    const auto cells = [&](const Row& row) { return CellsOf(row) > 1; };
    const auto tinted = [](const Row& row) { return row.tint.IsValid(); };
    if (m_columns.Count() < 2 || std::ssize(m_rows) < kFewestRows ||
        std::ranges::count_if(m_rows, tinted) < kFewestTints ||
        3 * std::ranges::count_if(m_rows, cells) < 2 * std::ssize(m_rows))
      return false;
    Lines all;
    int32_t line = kUnmeasured;
    for (const Row& row : m_rows) {
      all.insert(all.end(), row.text.lines.begin(), row.text.lines.end());
      line = std::min(line, row.text.lineHeight);
    }
    const zqLineMatrix matrix = CollectTextLines(all);
    return !HoldsEquations(matrix, m_columns) && !IsTextWithLabels(matrix, GetTLThreshold(line)) &&
           !GoesOnBeside();
  }

  RowsFound Found() const {
    RowsFound found{{}, {}, m_columns};
    for (const Row& row : m_rows) Grow(found.place, row.text.place);
    int32_t top = found.place.top;
    for (size_t i = 1; i < m_rows.size(); ++i) {
      const int32_t edge = EdgeBetween(m_rows[i - 1], m_rows[i]);
      found.rows += zqSegm(top, edge - 1);
      top = edge + 1;
    }
    found.rows += zqSegm(top, found.place.bottom);
    return found;
  }

 private:
  /// Text that sticks out of the tints belongs to no row of theirs.
  bool HoldsText(const BandOfText& text) const {
    return Holds({m_across.start - zqSameTintEdge, m_across.end + zqSameTintEdge}, text.place.XProj());
  }

  /// From the last line above its tint to its first one.
  int32_t StepOnto(const Row& row) const {
    int32_t step = kUnmeasured;
    for (zqTextLine* line : m_lines)
      if (const zqRect place = PlaceOf(*line);
          Overlap(place.XProj(), m_across) && Middle(place.YProj()) < row.tint.top)
        step = std::min(step, BaselineOf(row.text.lines.front()) - BaselineOf(line));
    return step;
  }

  /// The farthest from a line to the next, if both are in one cell. Rows may stand hardly farther apart than
  /// that, and a title in large letters closer.
  int32_t FarthestInCell(const BandOfText& text, zqTextLine& next) const {
    if (m_step == 0) return 7 * std::min(text.lineHeight, PlaceOf(next).Height()) / 5;
    const int32_t farthest = 6 * m_step / 5;
    return m_stepToRow > m_step ? std::min(farthest, Middle({m_step, m_stepToRow})) : farthest;
  }

  /// Lines that stand farther apart than those on a tint are rows of their own.
  std::vector<Row> BareRowsIn(const zqSegm& between) const {
    std::vector<Row> rows;
    for (zqTextLine* line : TextIn(m_lines, RectOver(between, m_across)).lines) {
      if (rows.empty() ||
          BaselineOf(line) - rows.back().text.lastBaseline > FarthestInCell(rows.back().text, *line))
        rows.emplace_back();
      rows.back().text.Add(line);
    }
    for (Row& row : rows) JoinPieces(row.text);
    return rows;
  }

  /// Not so the heads of another table, which stand alone over some columns.
  bool IsRowBetween(const BandOfText& row, const zqRect& above, const zqRect& below) const {
    return HoldsText(row) && row.place.top - above.bottom <= m_margin &&
           below.top - row.place.bottom <= m_margin &&
           (row.cells.Count() > 1 || row.place.left < Middle(m_across));
  }

  /// A few cells may span several.
  OneDSet Columns() const {
    constexpr int32_t kRaggedGap = 20;  // units
    zqHistogram cells;
    for (const Row& row : m_rows)
      if (row.text.cells.Count() > 1) cells += row.text.cells;
    OneDSet columns = HackHistogram(cells, std::max(1, static_cast<int32_t>(m_rows.size() / 8)));
    for (const Row& row : m_rows)
      for (const zqSegm& cell : row.text.cells)
        if (std::ranges::count_if(columns, [&](const zqSegm& column) { return Overlap(column, cell); }) < 2)
          columns += cell;
    return CombineSegments(columns, kRaggedGap);
  }

  /// Whether the rows have cells without a tint beside those that have one.
  bool GoesOnBeside() const {
    Lines beside;
    for (const Row& row : m_rows) {
      const auto line = std::ranges::find_if(m_lines, [&](zqTextLine* other) {
        return !Overlap(PlaceOf(*other).XProj(), m_across) && AreInRow(*other, *row.text.lines.front());
      });
      if (line != m_lines.end()) beside.push_back(*line);
    }
    return 2 * beside.size() > m_rows.size() && !IsRunningText(beside);
  }

  /// Whether it has several cells, or one that can only be the head of its column.
  bool IsRow(const Row& row) const {
    const ptrdiff_t cells = CellsOf(row);
    return cells > 1 || (cells == 1 && !(row.text.cells & m_columns.GetFirstSegm()));
  }

  /// In how many columns it has a text that is theirs alone.
  ptrdiff_t CellsOf(const Row& row) const {
    return std::ranges::count_if(m_columns, [&](const zqSegm& column) {
      return std::ranges::any_of(row.text.cells, [&](const zqSegm& cell) {
        return Overlap(cell, column) && ColumnsUnder(cell) == 1;
      });
    });
  }
  ptrdiff_t ColumnsUnder(const zqSegm& cell) const {
    return std::ranges::count_if(m_columns, [&](const zqSegm& column) { return Overlap(cell, column); });
  }

  /// The head, and a bare row at either end.
  void TakeRowsBeside() {
    constexpr int kMostAbove = 2;
    const bool inTurn = std::ranges::any_of(m_rows, [](const Row& row) { return !row.tint.IsValid(); });
    std::vector<Row> above = BareRowsIn({0, TopOf(m_rows.front())});
    bool named = false;  // all columns
    for (int i = 0; i < kMostAbove && !above.empty(); ++i, above.pop_back()) {
      const int32_t reach = std::max(m_margin, 2 * above.back().text.lineHeight);
      // The first row may have nothing but its name, or that of those below it.
      const auto isBelowHeads = [&](const Row& row) {
        if (above.size() < 2) return false;
        const Row& heads = above[above.size() - 2];
        return HasTextInAll(heads.text.cells) && BelongsBeside(heads, TopOf(row), reach);
      };
      if ((named && IsTitleAbove(above.back(), m_rows.front().text.cells)) ||
          !StandsBeside(above.back(), TopOf(m_rows.front()), reach) ||
          !(IsRow(above.back()) || isBelowHeads(above.back())))
        break;
      m_rows.insert(m_rows.begin(), above.back());
      named = TakeEmptyColumns(above.back().text.cells);
    }
    int32_t bare = 0;
    for (const Row& row : BareRowsIn({BottomOf(m_rows.back()), INT32_MAX})) {
      if (!StandsBeside(row, BottomOf(m_rows.back()), m_margin * (1 + (bare > 0))) ||
          !(IsRow(row) || IsNextInTurn(row)))
        break;
      m_rows.push_back(row);
      if (++bare == 1 && inTurn) break;
    }
    // Where only the head has tints, they do not tell the rows.
    if (bare > 1) m_rows.clear();
  }
  /// Whether it stands below the last tint as the bare rows do below theirs. Such a row may have nothing but
  /// its name; a note stands nearer or farther, or runs on under the other columns.
  bool IsNextInTurn(const Row& row) const {
    const auto drop = [](const Row& above, const Row& bare) {
      return BaselineOf(bare.text.lines.front()) - above.tint.bottom;
    };
    const auto standsAlike = [&](const Row& above, const Row& bare) {
      const int32_t same = bare.text.lineHeight / 10;
      return above.tint.IsValid() && !bare.tint.IsValid() &&
             Apart(bare.text.place.left, row.text.place.left) <= same &&
             Apart(drop(above, bare), drop(m_rows.back(), row)) <= same;
    };
    return m_rows.back().tint.IsValid() && CellsOf(row) == 1 &&
           std::ranges::adjacent_find(m_rows, standsAlike) != m_rows.end();
  }
  /// Whether it stands alone above the heads of all columns, and is not the upper line of one.
  bool IsTitleAbove(const Row& row, const OneDSet& heads) const {
    const zqSegm text = row.text.place.XProj();
    return CellsOf(row) < 2 && std::ranges::none_of(heads, [&](const zqSegm& head) {
             return Apart(head.start, text.start) <= zqSameTintEdge ||
                    Apart(head.end, text.end) <= zqSameTintEdge ||
                    Apart(Middle(head), Middle(text)) <= zqSameTintEdge;
           });
  }
  /// Where every column has its head, the others head columns that nothing was entered in. Answers whether it
  /// has.
  bool TakeEmptyColumns(const OneDSet& heads) {
    if (!HasTextInAll(heads)) return false;
    const OneDSet filled = m_columns;
    for (const zqSegm& head : heads)
      if (!(filled & head)) m_columns += head;
    return true;
  }
  bool HasTextInAll(const OneDSet& cells) const {
    return std::ranges::all_of(m_columns, [&](const zqSegm& column) { return cells & column; });
  }
  bool BelongsBeside(const Row& row, int32_t edge, int32_t reach) const {
    return IsRow(row) && StandsBeside(row, edge, reach);
  }
  /// What has several texts in one column is a row of another table.
  bool StandsBeside(const Row& row, int32_t edge, int32_t reach) const {
    const zqRect& place = row.text.place;
    const auto hasSeveral = [&](const zqSegm& column) {
      return std::ranges::count_if(row.text.cells,
                                   [&](const zqSegm& cell) { return Overlap(cell, column); }) > 1;
    };
    return place.YProj().DistFrom({edge, edge}) <= reach && HoldsText(row.text) &&
           std::ranges::none_of(m_columns, hasSeveral);
  }

  const Lines& m_lines;
  const zqSegm m_across;
  std::vector<Row> m_rows;
  OneDSet m_columns;
  int32_t m_step = 0;                 ///< the farthest from a line to the next in one cell
  int32_t m_stepToRow = kUnmeasured;  ///< the shortest from the last line of a row to the first of the next
  int32_t m_margin = 0;               ///< the widest between a text and the edge of its tint, and half a line
};

}  // namespace

void MakeTablesOnTints(zqWSTPage& page) {
  std::vector<Row> tints;
  for (const zqRect& tint : TintsOfRows(page)) tints.push_back({{}, tint});
  std::vector<zqCSO*> regions;
  Lines lines;
  for (size_t first = 0; first + 1 < tints.size(); ++first) {
    if (lines.empty()) {
      regions = page.objects.Blocks(zqTypeRegion);
      std::erase_if(regions, [](zqCSO* region) { return !FormFields(*region).empty(); });
      for (zqCSO* region : regions) std::ranges::copy(UprightLines(*region), std::back_inserter(lines));
      std::ranges::stable_sort(lines, {}, [](zqTextLine* line) { return PlaceOf(*line).top; });
      for (Row& row : tints) row.text = TextIn(lines, row.tint);
    }
    if (tints[first].judged || !page.objects.Overlapping(tints[first].tint, zqTypeTable).empty()) continue;
    const TintedRows rows(lines, std::span(tints).subspan(first));
    if (!rows.IsTable()) continue;

    const RowsFound found = rows.Found();
    std::erase_if(regions, [&](zqCSO* region) { return !Overlap(PlaceOf(*region), found.place); });
    // Drawings in several cells, such as arrows, are one figure with the text around them.
    for (zqCSO* figure : page.objects.Overlapping(found.place, zqTypeFigure))
      if (!UprightLines(*figure).empty() && Holds(found.place, PlaceOf(*figure)))
        Dissolve(page, *figure, std::span(regions).first(1));
    MakeTableOf(page, regions, found);
    lines.clear();
  }
}

}  // namespace wst
