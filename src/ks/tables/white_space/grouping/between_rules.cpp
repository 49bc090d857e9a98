#include "ks/tables/white_space/grouping/between_rules.h"

#include <array>

#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/common/texts_beside.h"
#include "ks/common/tree_tools.h"
#include "ks/tables/white_space/cell_text.h"
#include "ks/tables/white_space/framed_rows.h"
#include "ks/tables/white_space/grouping/bands_of_text.h"
#include "ks/tables/white_space/grouping/form_rows.h"
#include "ks/tables/white_space/grouping/inner_table.h"
#include "ks/tables/white_space/layout_match.h"
#include "ks/tables/white_space/regions.h"
#include "ks/tables/white_space/segments.h"
#include "ks/tables/white_space/tables_below.h"
#include "ks/tables/white_space/verdict.h"
#include "model/region.h"
#include "model/text_line.h"

namespace wst {
namespace {

constexpr int32_t kSameEnd = 10;   // units
constexpr int32_t kMostLines = 3;  // of a cell

/// What stands between two rules of one length.
class Framed {
 public:
  Framed(zqWSTPage& page, const zqRect& area) : m_page(page), m_area(area) {
    constexpr int32_t kStickingOut = 30;  // units
    std::vector<zqTextLine*> lines;
    for (zqCSO* region : page.objects.Overlapping(area, zqTypeRegion)) {
      const size_t before = lines.size();
      for (zqTextLine* line : UprightLines(*region)) {
        const zqRect place = PlaceOf(*line);
        if (!area.YProj().IsValInside(Middle(place.YProj()))) continue;
        m_alone &= Holds(Inflated(area, kStickingOut).XProj(), place.XProj());
        lines.push_back(line);
        NoteLineHeight(m_line, place.Height());
      }
      if (lines.size() > before) m_regions.push_back(region);
    }
    m_matrix = CollectTextLines(lines);
    for (const zqWSTLine& row : m_matrix) {
      m_columns += GetLineSegs(row);
      m_rowsWithColumns += HasColumns(row);
    }
  }

  bool IsEmpty() const { return m_matrix.empty(); }
  const zqLineMatrix& Lines() const { return m_matrix; }
  const OneDSet& Columns() const { return m_columns; }
  int32_t LineHeight() const { return m_line; }
  bool HasColumns() const { return m_alone && m_rowsWithColumns > 0; }
  /// Its cells may have some lines, as where goods have their number below their name. Where texts wrap in
  /// several columns, the one value behind them tells that all is one row.
  bool IsOneRow() const {
    return HasColumns() &&
           ((m_rowsWithColumns == 1 && RowCount(m_matrix) <= kMostLines) || HasTextsBeforeOneValue());
  }
  bool HasNamesOnly() const {
    return std::ranges::all_of(m_matrix, [](const zqWSTLine& row) {
      return std::ranges::all_of(KindsOf(row), [](zqTextKind kind) { return kind == zqTextKind::kWords; });
    });
  }

  /// Whether these are heads of all columns but the first, below a rule that leaves that out, too. They name
  /// no row.
  bool AreHeadsOfValues(const OneDSet& columns) const {
    constexpr int32_t kHighest = 15, kBeside = 3;  // lines
    const OneDSet cells = CombineSegments(columns, m_line);
    if (cells.Count() < 2 || (m_columns & cells.GetFirstSegm())) return false;
    const std::vector<zqRect> rules = m_page.rules.WholeRules();
    const auto above = std::find_if(rules.rbegin(), rules.rend(), [&](const zqRect& rule) {
      return rule.bottom < m_area.bottom - m_line && Overlap(rule.XProj(), m_area.XProj());
    });
    if (above == rules.rend() || above->left <= Middle(cells.GetFirstSegm()) ||
        m_area.bottom - above->bottom >= kHighest * m_line)
      return false;
    // The head of the first column may stand beside that rule.
    const Framed heads(m_page, RectOver({above->top - kBeside * m_line, m_area.bottom}, m_area.XProj()));
    return !(heads.m_columns & cells.GetFirstSegm());
  }

  /// In larger letters than the row above it: the rule below is its own.
  bool EndsWithTitle() const {
    const int32_t rows = RowCount(m_matrix);
    return rows > 1 && m_matrix.back().lines.size() == 1 &&
           IsLargerThan(m_matrix.back().lines[0], m_matrix[rows - 2]);
  }

  /// A line by itself that is set in another way than the next one.
  bool BeginsWithOtherLetters() const {
    return m_matrix.size() > 1 && m_matrix[0].lines.size() == 1 &&
           !LookAlike(m_matrix[0].lines[0], FirstOf(m_matrix[1]));
  }
  /// Whether both begin with a line in the same other letters, as rows do that have their names above them.
  bool BeginsAs(const Framed& next) const {
    return BeginsWithOtherLetters() && next.BeginsWithOtherLetters() &&
           LookAlike(m_matrix[0].lines[0], next.m_matrix[0].lines[0]);
  }

  /// A title has more room above it than the row has below it. It is no part of a cell.
  bool BeginsWithTitle() const {
    return BeginWithTitleAndNames(m_matrix) ||
           (BeginsWithOtherLetters() && m_matrix.front().bounds.top - m_area.top > RoomBelow() + m_line / 2);
  }
  /// Where the row begins when nothing is drawn above it: between it and a title there is the room that rows
  /// have, too.
  int32_t TopOfRow() const {
    if (!BeginsWithOtherLetters()) return m_area.top;
    const zqSegm blank(m_matrix[0].bounds.bottom, m_matrix[1].bounds.top);
    return Length(blank) >= RoomBelow() || BeginWithTitleAndNames(m_matrix) ? Middle(blank) : m_area.top;
  }

  /// Rows in the same columns above the first rule or below the last one: these are rules between rows.
  bool GoesOnOutside() const {
    constexpr int32_t kReach = 3;  // lines
    return std::ranges::any_of(std::array{zqSegm(m_area.top - kReach * m_line, m_area.top - 1),
                                          zqSegm(m_area.bottom + 1, m_area.bottom + kReach * m_line)},
                               [&](const zqSegm& beside) {
                                 const Framed rows(m_page, RectOver(beside, m_area.XProj()));
                                 return rows.HasColumns() && !rows.AreHeadsOfValues(m_columns) &&
                                        WideGaps(United(m_columns, rows.m_columns), m_line) >=
                                            WideGaps(m_columns, m_line);
                               });
  }

  /// Whether a text goes on from one column to the next, as in the columns of a page.
  bool IsReadOnBeside() const {
    const auto texts = TextsOfColumns();
    for (size_t i = 1; i < texts.size(); ++i) {
      const auto &text = texts[i - 1], &beside = texts[i];
      if (!text.empty() && !beside.empty() && IsRunningText(text) &&
          GoesOnWithSmallLetter(View(WideTextOf(*text.back())), View(WideTextOf(*beside.front()))))
        return true;
    }
    return false;
  }

  /// Of so many bands between the rules. With a rule below each row it is another kind of table. Where there
  /// are some bands, and no text is read on from one column to the next, the rules tell the rows, and their
  /// cells may be as long as they like.
  bool IsTable(int32_t bands, bool readOn) const {
    constexpr int32_t kFewestRows = 3, kSomeBands = 3;
    return m_alone && RowCount(m_matrix) >= std::max(kFewestRows, 2 * bands - 1) &&
           ((bands >= kSomeBands && !readOn) ||
            (2 * m_rowsWithColumns >= RowCount(m_matrix) && !HoldsRunningText())) &&
           HasColumns(m_matrix.front()) && WideGaps(m_columns, m_line) > 0 && !GoesOnOutside() &&
           !AreWrittenInTurn(TextsOfColumns()) && !IsTextWithLabels(m_matrix, m_line) && HoldsPlainText();
  }

  /// Neither pictures nor fields, and no box round them or some of them.
  bool HoldsPlainText() const {
    return m_page.objects.Overlapping(m_area, zqAnyDiagram).empty() && !HasSides() &&
           !FrameOfSome(m_page, m_matrix).IsValid() &&
           std::ranges::all_of(m_regions, [](zqCSO* region) { return FormFields(*region).empty(); });
  }

  void MakeTable() {
    std::vector<zqCSO*> parts;
    for (zqCSO* region : m_regions) {
      const zqRect place = PlaceOf(*region);
      if (Holds(m_area.YProj(), place.YProj()))
        parts.push_back(region);
      else if (zqCSO* part = SplitRegion(m_page, *region, RectOver(m_area.YProj(), place.XProj()), m_area.top,
                                         m_area.bottom))
        parts.push_back(part);
    }
    if (parts.empty()) return;
    zqCSO* const whole[] = {parts.front()};
    for (size_t i = 1; i < parts.size(); ++i) Dissolve(m_page, *parts[i], whole);
    PlaceContainer(*parts.front(), m_area);
    const zqTextBlock text = MapHist(whole);
    CutOutTable(m_page, *parts.front(), {text, CombineSegments(m_columns, m_line)}, text.minLineHeight);
  }

 private:
  /// A box, which may hold anything. The tint of a head ends there too, but only at the top.
  bool HasSides() const {
    zqRect lowerHalf = Inflated(m_area, kSameEnd);
    lowerHalf.top = Middle(m_area.YProj());
    const auto side = [&](int32_t x) {
      return m_page.rules.FirstUprightLine(lowerHalf, {x - kSameEnd, x + kSameEnd});
    };
    return side(m_area.left) || side(m_area.right);
  }
  int32_t RoomBelow() const { return m_area.bottom - m_matrix.back().bounds.bottom; }
  bool HasTextsBeforeOneValue() const {
    bool wraps = false, hasValue = false;
    for (const zqSegm& column : CombineSegments(m_columns, m_line)) {
      int32_t lines = 0, values = 0;
      for (const zqWSTLine& row : m_matrix)
        for (const zqWSTText& text : row.lines)
          if (InColumn(text.rect, column)) {
            ++lines;
            values += KindOf(text.text, false) == zqTextKind::kValue;
          }
      if (lines > kMostLines || values > 1) return false;
      hasValue |= wraps && lines == 1 && values == 1;
      wraps |= lines > 1;
    }
    return hasValue;
  }
  bool HasColumns(const zqWSTLine& row) const { return WideGaps(GetLineSegs(row), m_line) > 0; }
  std::vector<std::vector<zqTextLine*>> TextsOfColumns() const {
    std::vector<std::vector<zqTextLine*>> texts;
    for (const zqSegm& column : CombineSegments(m_columns, m_line)) {
      texts.emplace_back();
      for (const zqWSTLine& row : m_matrix)
        for (const zqWSTText& text : row.lines)
          if (InColumn(text.rect, column)) texts.back().push_back(text.line);
    }
    return texts;
  }
  /// Whether each column is a text that goes on from line to line.
  bool HoldsRunningText() const {
    return std::ranges::all_of(TextsOfColumns(), [](const auto& text) { return IsRunningText(text); });
  }

  zqWSTPage& m_page;
  const zqRect m_area;
  std::vector<zqCSO*> m_regions;
  zqLineMatrix m_matrix;
  OneDSet m_columns;
  int32_t m_line = kUnmeasured, m_rowsWithColumns = 0;
  bool m_alone = true;  ///< no text beside it in its regions
};

/// Rows with a rule between each two. Where there are some, another may stand above them all and below.
class PartedRows {
 public:
  /// Takes the rules that part them out of those that are left, from the first on.
  PartedRows(zqWSTPage& page, std::vector<zqRect>& rules) : m_page(page) {
    zqRect last = rules.front(), first = last;
    std::vector<zqRect> others;
    bool ends = false;
    if (rules.size() > 2) {
      const auto band = [&](size_t i) {
        return Framed(page, {rules[i].bottom, rules[i + 1].top, rules[i].left, rules[i].right});
      };
      m_haveNames = band(0).BeginsAs(band(1));
    }
    for (size_t i = 1; i < rules.size(); ++i) {
      const zqRect& rule = rules[i];
      if (ends || !AreOfOneLength(rule, last) ||
          (ends = !Add({last.bottom, rule.top, last.left, last.right}))) {
        others.push_back(rule);
        continue;
      }
      m_highest = std::max(m_highest, rule.top - last.bottom);
      last = rule;
    }
    rules = std::move(others);
    constexpr int32_t kFewestBetween = 2, kSome = 3;
    const int32_t between = m_rows.Count();
    if (between < kFewestBetween) return;
    const bool enclosed =
        between >= kSome && Framed(page, {first.bottom, last.top, first.left, first.right}).HoldsPlainText();
    const bool closed = m_endsAtTitle;
    const zqRect beforeFirst(first.top - m_highest, first.top, first.left, first.right);
    const bool above = Add({m_haveNames ? beforeFirst.top : Framed(page, beforeFirst).TopOfRow(), first.top,
                            first.left, first.right});
    const bool below = Add({last.bottom, last.bottom + m_highest, last.left, last.right});
    m_isTable = enclosed || (above && (below || closed));
    if (!m_isTable) return;
    AddHead();
    AddTotals();
  }

  void MakeTable() const {
    if (!m_isTable) return;
    OneDSet columns = CombineSegments(m_columns, m_line);
    JoinHeadsToColumns(Framed(m_page, m_place).Lines(), columns);
    MakeTableOf(m_page, m_page.objects.Overlapping(m_place, zqTypeRegion),
                {m_place, m_rows, columns, {m_namesOfTotals}});
  }

 private:
  /// False unless the text between two rules is one row, in the columns of the others.
  bool Add(const zqRect& area) {
    const Framed row(m_page, area);
    const auto fitsIn = [&](const OneDSet& columns) {
      return WideGaps(United(columns, row.Columns()), row.LineHeight()) >=
             WideGaps(columns, row.LineHeight());
    };
    m_endsAtTitle = !m_haveNames && row.BeginsWithTitle();
    if (!row.IsOneRow() || m_endsAtTitle || row.IsReadOnBeside() ||
        (m_rows.Count() > 0 && !fitsIn(m_columns) && !(m_belowHead.Count() > 0 && fitsIn(m_belowHead))))
      return false;
    m_line = std::min(m_line, row.LineHeight());
    m_columns += row.Columns();
    if (m_rows.Count() == 0)
      m_hasHead = row.HasNamesOnly();
    else if (m_hasHead)
      m_belowHead += row.Columns();
    zqRect place;
    for (const zqWSTLine& line : row.Lines()) Grow(place, line.bounds);
    m_rows += place.YProj();
    Grow(m_place, place);
    return true;
  }
  void AddHead() {
    const Framed above(m_page, {m_place.top - m_highest, m_place.top - 1, m_place.left, m_place.right});
    if (above.IsEmpty()) return;
    const zqWSTLine& head = above.Lines().back();
    if (!StandsOverEach(GetLineSegs(head), CombineSegments(m_columns, m_line))) return;
    m_rows += head.bounds.YProj();
    Grow(m_place, head.bounds);
  }
  /// Below the last rule, as close to the rows as these are to each other. The name of a total may run over
  /// all columns up to the last one, where the sum stands.
  void AddTotals() {
    constexpr int32_t kMostTotals = 5;
    const OneDSet columns = CombineSegments(m_columns, m_line);
    if (columns.Count() < 2) return;
    const zqSegm lastGap = Gaps(columns).GetLastSegm();
    int32_t blank = 0;
    for (const zqSegm& gap : Gaps(m_rows)) blank = std::max(blank, segm::Length(gap));
    const Framed below(
        m_page, {m_place.bottom + 1, m_place.bottom + kMostTotals * m_highest, m_place.left, m_place.right});
    for (const zqWSTLine& total : below.Lines()) {
      const OneDSet cells = GetLineSegs(total);
      if (cells.Count() != 2 || total.bounds.top - m_place.bottom > blank + m_line / 2 ||
          !Holds(Inflated(m_place, m_line).XProj(), total.bounds.XProj()) ||
          cells.GetFirstSegm().end >= Middle(lastGap) || cells.GetLastSegm().start <= Middle(lastGap) ||
          KindOf(total.lines.back().text, false) != zqTextKind::kValue)
        return;
      Grow(m_namesOfTotals,
           {Middle({m_place.bottom, total.bounds.top}), total.bounds.bottom, columns.Start(), lastGap.start});
      m_rows += total.bounds.YProj();
      Grow(m_place, total.bounds);
    }
  }

  zqWSTPage& m_page;
  OneDSet m_rows, m_columns;
  OneDSet m_belowHead;  ///< the columns without the first row, where that may stand beside their text
  zqRect m_place, m_namesOfTotals;
  int32_t m_highest = 0, m_line = kUnmeasured;
  bool m_hasHead = false;
  bool m_endsAtTitle = false;  ///< over the rows of the next table
  bool m_haveNames = false;    ///< the rows, above their other text
  bool m_isTable = false;
};

constexpr int32_t kNextRow = 250;  // units; rules closer than this part the rows of one table

/// Whether a rule is not the first of its table: close below the one before stands a row, which may be high,
/// or the rules are close and have other text between them, such as a title.
bool GoesOnAbove(zqWSTPage& page, const std::vector<zqRect>& rules, const zqRect& rule) {
  for (auto above = rules.rbegin(); above != rules.rend(); ++above) {
    if (above->top >= rule.top || !AreOfOneLength(*above, rule)) continue;
    const Framed band(page, {above->bottom, rule.top, rule.left, rule.right});
    if (band.IsEmpty()) continue;
    const auto below = std::ranges::find_if(
        rules, [&](const zqRect& other) { return other.top > rule.top && AreOfOneLength(other, rule); });
    if (below != rules.end() &&
        IsAnotherTableBelow(band.Lines(),
                            Framed(page, {rule.bottom, below->top, rule.left, rule.right}).Lines()))
      return false;
    const int32_t end = band.IsOneRow() ? band.Lines().front().bounds.top : rule.top;
    return end - above->bottom < kNextRow;
  }
  return false;
}

/// Without those that go on from a text to the margin, as beside the titles of a CV: what is above and below
/// them is parted by the title.
std::vector<zqRect> RulesBetweenRows(zqWSTPage& page) {
  std::vector<zqRect> rules = page.rules.WholeRules();
  std::erase_if(rules, [&](const zqRect& rule) {
    return std::ranges::any_of(page.objects.Overlapping(rule, zqTypeRegion), [&](zqCSO* region) {
      return std::ranges::any_of(UprightLines(*region), [&](zqTextLine* line) {
        const zqRect text = PlaceOf(*line);
        return Overlap(text.XProj(), rule.XProj()) &&
               4 * Apart(Middle(text.YProj()), Middle(rule.YProj())) < text.Height();
      });
    });
  });
  return rules;
}

}  // namespace

void MakeTablesPartedByRules(zqWSTPage& page) {
  for (std::vector<zqRect> rules = RulesBetweenRows(page); !rules.empty();)
    PartedRows(page, rules).MakeTable();
}

void MakeTablesBetweenRules(zqWSTPage& page) {
  const std::vector<zqRect> rules = RulesBetweenRows(page);
  for (size_t first = 0; first < rules.size();) {
    // Up to where the text keeps to columns, and how far it is from there to the next rule.
    zqRect last = rules[first++];
    const zqRect top = last;
    OneDSet columns;
    int32_t bands = 0;
    bool readOn = false;
    bool closed = !GoesOnAbove(page, rules, top);
    for (size_t next = first; next < rules.size(); ++next) {
      if (!AreOfOneLength(rules[next], last)) continue;
      const Framed band(page, {last.bottom, rules[next].top, last.left, last.right});
      if (!band.HasColumns() || band.AreHeadsOfValues(columns) || band.EndsWithTitle()) {
        closed &= rules[next].top - last.bottom >= kNextRow;
        break;
      }
      if (bands > 0 && IsAnotherTableBelow(Framed(page, {top.bottom, last.top, top.left, top.right}).Lines(),
                                           band.Lines()))
        break;
      columns += band.Columns();
      last = rules[next];
      ++bands;
      readOn |= band.IsReadOnBeside();
    }
    const zqRect area(top.bottom, last.top, top.left, top.right);
    if (!closed || !area.IsValid()) continue;
    if (Framed framed(page, area); framed.IsTable(bands, readOn)) framed.MakeTable();
  }
}

}  // namespace wst
