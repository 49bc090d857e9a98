#include "ks/tables/ruled/unruled.h"

#include <algorithm>
#include <vector>

#include "ks/cleanup/ruling_lines/orthogonal_lines.h"
#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/tables/grid/prototype.h"
#include "ks/tables/white_space/line_matrix.h"
#include "model/text_line.h"

namespace {

using wst::zqTextKind;
using wst::zqWSTText;

constexpr int32_t kInColumn = 80;  // per cent

/// What one line of the table has in a ruled column.
struct LineOfColumn {
  std::vector<const zqWSTText*> texts;
  zqSegm extent;  ///< of the whole line, across
  bool isTitle = false;
  bool spans = false;  ///< several of the columns in the ruled one, as the head of a group or a title does
};

zqTextKind KindOf(const zqWSTText& text) { return wst::KindOf(text.text, false); }
/// As between the ends of a range.
bool IsDash(const zqWSTText& text) { return ConsistsOf(text.text, ". -\x96\x97"); }

const zqWSTText* TextIn(const LineOfColumn& line, const zqSegm& column) {
  const auto text = std::ranges::find_if(
      line.texts, [&](const zqWSTText* t) { return column.OverlapSize(t->rect.XProj()) > 0; });
  return text == line.texts.end() ? nullptr : *text;
}

/// Where two lines of the table are parted. What is not ruled there gets its rule, so far across.
int32_t RuleBetween(const zqTblPrototype& grid, const zqSegm& line, const zqSegm& next,
                    const zqSegm& across) {
  const zqSegm gap(segm::LowMiddle(line), segm::LowMiddle(next));
  for (const zqSegm& rule : grid.horzLines)
    if (segm::Covers(gap, rule)) return rule.start;
  const int32_t y = segm::LowMiddle({line.end, next.start});
  zqOrthogonalLines::AddBeam({y, y + 1, across.start, across.end}, zqBeamVirtual);
  return y;
}

/// Whether a line is a title between the rows, for which a rule between the columns breaks off.
bool IsTitle(const wst::zqWSTLine& line, const zqTblPrototype& grid) {
  const auto isRuled = [&](int32_t side) {
    const zqLineRange rules = grid.GetBeamsForAProj(false, side);
    for (int32_t n = rules.first; n <= rules.last; ++n)
      if (grid.depot.vertBeams[n].rect.YProj().IsValInside(line.centerY)) return true;
    return false;
  };
  bool ruled = true;
  for (int32_t side = 1; side < grid.GetNumbOfCols(); ++side) ruled = ruled && isRuled(side);
  return line.lines.size() == 1 && !ruled;
}

/// The lines of a table, from the top down.
struct TableText {
  TableText(zqCSO& page, const zqTblPrototype& grid)
      : rows(wst::LineUpTextLines(page, grid.innerRect).matrix) {
    for (const wst::zqWSTLine& row : rows) titles.push_back(IsTitle(row, grid));
  }

  wst::zqLineMatrix rows;
  std::vector<bool> titles;
};

/// A ruled column of a table.
class RuledColumn {
 public:
  /// In a table of values each line is a row, so there words may stand in columns, too.
  RuledColumn(const TableText& table, const zqTblPrototype& grid, int32_t col, bool ofWords) : m_grid(grid) {
    grid.GetColRect(col, nullptr, &m_place, 0);
    for (size_t i = 0; i < table.rows.size(); ++i) {
      LineOfColumn& line = m_lines.emplace_back();
      line.extent = table.rows[i].bounds.YProj();
      line.isTitle = table.titles[i];
      for (const zqWSTText& text : table.rows[i].lines)
        if (m_place.XProj().OverlapSize(text.rect.XProj()) > 0) line.texts.push_back(&text);
    }
    FindColumns(ofWords);
    if (!HasSeveral()) return;
    bool isHead = true;
    for (LineOfColumn& line : m_lines) {
      isHead = isHead && line.texts.size() < 2;
      line.spans = Spans(line, isHead);
    }
  }
  bool HasSeveral() const { return m_columns.Count() > 1; }
  void AddRules() const {
    std::vector<int32_t> borders;
    for (int32_t n = 1; n < m_columns.Count(); ++n)
      borders.push_back(segm::LowMiddle({m_columns.GetSegm(n - 1).end, m_columns.GetSegm(n).start}));
    int32_t top = m_place.top;
    for (auto line = m_lines.begin(); line != m_lines.end();) {
      const auto next =
          std::find_if(line, m_lines.end(), [&](const LineOfColumn& l) { return l.spans != line->spans; });
      const int32_t bottom =
          next == m_lines.end() ? m_place.bottom
                                : RuleBetween(m_grid, std::prev(next)->extent, next->extent, m_place.XProj());
      for (const int32_t x : borders)
        if (!line->spans) zqOrthogonalLines::AddBeam({top, bottom, x, x + 1}, zqBeamVirtual);
      top = bottom;
      line = next;
    }
  }

 private:
  /// Whether most of what stands beside the texts of one column is a value, in the next one. Words first in
  /// both are their heads, and then two are enough.
  bool ArePartedByValues(const zqSegm& column, const zqSegm& next) const {
    constexpr int32_t kFewest = 3;
    const auto isWord = [](const zqWSTText& text) { return KindOf(text) == zqTextKind::kWords; };
    int32_t heads = 0, values = 0, others = 0;
    for (const LineOfColumn& line : m_lines) {
      const zqWSTText *text = TextIn(line, column), *beside = TextIn(line, next);
      if (!text || !beside || text == beside) continue;
      const bool areHeads = heads + values + others == 0 && isWord(*text) && isWord(*beside);
      ++(areHeads ? heads : KindOf(*beside) == zqTextKind::kValue && !IsDash(*text) ? values : others);
    }
    return heads + values >= kFewest && values > others;
  }
  /// Whether what stands in the next one, beside the texts of a column, begins below each other, or is
  /// centred.
  bool AreAligned(const zqSegm& column, const zqSegm& next) const {
    constexpr int32_t kFewest = 3, kSame = 8;  // rows; units
    int32_t rows = 0, dashes = 0;
    bool atLeft = true, inMiddle = true;
    for (const LineOfColumn& line : m_lines) {
      const zqWSTText *text = TextIn(line, column), *beside = TextIn(line, next);
      if (!text || !beside || text == beside) continue;
      if (wst::KindOf(text->text, true) == zqTextKind::kLabel) return false;
      const zqSegm own = beside->rect.XProj();
      atLeft = atLeft && own.start <= next.start + kSame;
      inMiddle = inMiddle && std::abs(segm::LowMiddle(own) - segm::LowMiddle(next)) <= kSame;
      dashes += IsDash(*text) || IsDash(*beside);
      ++rows;
    }
    return rows >= kFewest && 2 * dashes <= rows && (atLeft || inMiddle);
  }
  void FindColumns(bool ofWords) {
    OneDSet texts;
    for (const LineOfColumn& line : m_lines)
      for (const zqWSTText* text : line.texts)
        if (line.texts.size() > 1 && segm::Covers(m_place.XProj(), text->rect.XProj()))
          texts += text->rect.XProj();
    texts.CloseSmallGaps(
        m_lines.empty() ? 0 : segm::Length(m_lines.front().extent) / 4);  // the blanks in numbers
    zqSegm column = texts.GetFirstSegm();
    for (int32_t n = 1; n < texts.Count(); ++n) {
      const zqSegm last = texts.GetSegm(n - 1), next = texts.GetSegm(n);
      if (ArePartedByValues(last, next) || (ofWords && AreAligned(last, next))) {
        m_columns += column;
        column = next;
      }
      column.end = next.end;
    }
    m_columns += column;
  }
  bool Spans(const LineOfColumn& line, bool isHead) const {
    if (line.isTitle || std::ranges::any_of(line.texts, [&](const zqWSTText* text) {
          return !m_place.Contains(text->rect, kInColumn);
        }))
      return true;
    if (line.texts.size() != 1) return false;
    const zqWSTText& text = *line.texts.front();
    const zqSegm own = text.rect.XProj();
    const bool value = KindOf(text) == zqTextKind::kValue;
    const auto off = [&](const zqSegm& extent) {
      return std::abs(int64_t{own.start} + own.end - extent.start - extent.end);
    };
    const auto isOver = [&](const zqSegm& column) { return column.OverlapSize(own) > 0; };
    const auto isAside = [&](const zqSegm& column) { return off(m_place.XProj()) < off(column); };
    // The head of a group may be shorter than one of its columns. Numbers close to each other are one text.
    return std::ranges::count_if(m_columns, isOver) > 1
               ? !value || text.text.find(' ') == text.text.npos
               : (isHead || !value) && std::ranges::all_of(m_columns, isAside);
  }

  const zqTblPrototype& m_grid;
  zqRect m_place;
  std::vector<LineOfColumn> m_lines;  ///< from the top down, with or without text
  OneDSet m_columns;
};

}  // namespace

bool RuleColumnsOfValues(zqCSO& page, const zqTblPrototype& grid) {
  const TableText text(page, grid);
  bool any = false;
  for (int32_t col = 0; col < grid.GetNumbOfCols() && !any; ++col)
    any = RuledColumn(text, grid, col, false).HasSeveral();
  if (!any) return false;
  for (size_t i = 1; i < text.rows.size(); ++i)
    if (text.titles[i - 1] != text.titles[i])
      RuleBetween(grid, text.rows[i - 1].bounds.YProj(), text.rows[i].bounds.YProj(), grid.innerRect.XProj());
  for (int32_t col = 0; col < grid.GetNumbOfCols(); ++col)
    if (const RuledColumn column(text, grid, col, true); column.HasSeveral()) column.AddRules();
  // Beside rules that were added, those that are drawn do not count.
  for (const zqLineAxis axis : zqBothLineAxes)
    for (const zqBeam& beam : grid.depot.Lines(axis))
      if (!beam.IsMadeUp()) zqOrthogonalLines::AddBeam(beam.rect, zqBeamBuilt);
  return true;
}
