#include "ks/tables/white_space/grouping/steps.h"

#include <optional>

#include "ks/common/sentences.h"
#include "ks/common/tree_tools.h"
#include "ks/common/value_names.h"
#include "ks/tables/white_space/cell_text.h"
#include "ks/tables/white_space/grouping/bands_of_text.h"
#include "ks/tables/white_space/grouping/form_rows.h"
#include "ks/tables/white_space/segments.h"
#include "ks/text/paragraphs/sort_lines.h"
#include "model/text_line.h"

namespace wst {
namespace {

/// Whether a text is in clearly smaller letters than a value, and stands below its beginning or its middle.
/// Bold letters are those of a title, which names what stands below it.
bool NamesValue(const zqWSTText& text, const zqWSTText& value) {
  const zqSegm own = text.rect.XProj(), above = value.rect.XProj();
  return KindOf(text.text, false) == zqTextKind::kWords && !zqSortLines::IsTitleFont(value.line) &&
         IsSetAsNameOf(value.line->AverageScaleY(), text.line->AverageScaleY()) &&
         std::min(Apart(own.start, above.start), Apart(Middle(own), Middle(above))) <= value.rect.Height();
}

/// Whether a text stands closer to the one above than to the next in its column.
bool IsCloserTo(const zqWSTText& above, const zqWSTText& text, std::span<const zqWSTLine> below) {
  constexpr size_t kNearest = 2;  // what a row belongs to may stand a little higher, beside it
  const int32_t step = BaselineOf(text.line) - BaselineOf(above.line);
  for (const zqWSTLine& row : below.first(std::min(below.size(), kNearest)))
    for (const zqWSTText& next : row.lines)
      if (Overlap(next.rect.XProj(), text.rect.XProj()) &&
          BaselineOf(next.line) - BaselineOf(text.line) <= step)
        return false;
  return true;
}

bool NamesRowAbove(std::span<const zqWSTLine> rows, size_t row) {
  constexpr int32_t kFarthest = 2;  // lines
  const zqWSTLine &values = rows[row - 1], &names = rows[row];
  return names.bounds.top - values.bounds.bottom <= kFarthest * values.height &&
         std::ranges::all_of(names.lines, [&](const zqWSTText& name) {
           return !EndsSentence(*name.line) && LookAlike(name, names.lines.front()) &&
                  std::ranges::any_of(values.lines, [&](const zqWSTText& value) {
                    return NamesValue(name, value) && IsCloserTo(value, name, rows.subspan(row + 1));
                  });
         });
}

/// Tells of each line whether it has nothing but the names of what stands right above.
std::vector<bool> FindNamesBelow(std::span<const zqWSTLine> rows) {
  std::vector<bool> names(rows.size());
  for (size_t row = 1; row < rows.size(); ++row) names[row] = !names[row - 1] && NamesRowAbove(rows, row);
  return names;
}

/// Finds rows of values with their names, one below the other.
class NamedValues {
 public:
  explicit NamedValues(const zqLineMatrix& matrix) : m_matrix(matrix), m_names(FindNamesBelow(matrix)) {}

  std::optional<RowsFound> FindTable() const {
    for (size_t line = 0; line < m_matrix.size();) {
      std::vector<BandOfText> rows;
      for (size_t end; (end = EndOfRow(line)) > line; line = end) {
        BandOfText row;
        for (const zqWSTLine& own : std::span(m_matrix).subspan(line, end - line))
          for (const zqWSTText& text : own.lines) row.Add(text.line);
        if (!rows.empty() &&
            (StandsApart(line) || IsTitleOf(rows.back(), row) || IsTitleOf(row, rows.back())))
          break;
        rows.push_back(std::move(row));
      }
      if (rows.size() > 1 && ColumnsOf(rows).Count() > 1) return TableOf(rows);
      if (rows.empty()) ++line;
    }
    return std::nullopt;
  }

 private:
  /// Whether a text alone, with a smaller one below it, is too large for a value among others.
  static bool IsTitleOf(const BandOfText& title, const BandOfText& values) {
    const auto sizeOf = [](const BandOfText& row) {
      float size = 0;
      for (zqTextLine* line : row.lines) size = std::max(size, line->AverageScaleY());
      return size;
    };
    return title.cells.Count() == 1 && IsSetAsNameOf(sizeOf(title), sizeOf(values));
  }
  bool StandsApart(size_t line) const {
    constexpr int32_t kFarthest = 3;  // lines
    return GapAbove(m_matrix, line) > kFarthest * m_matrix[line].height;
  }
  /// Behind the names of the values that begin with a line; what they all belong to may stand a little higher
  /// beside them. The same line when no names follow.
  size_t EndOfRow(size_t first) const {
    size_t values = first;
    while (values + 1 < m_matrix.size() && !m_names[values + 1] &&
           Overlap(m_matrix[values].bounds.YProj(), m_matrix[values + 1].bounds.YProj()))
      ++values;
    const bool isRow = values + 1 < m_matrix.size() && m_names[values + 1] && !HasRunningText(first, values);
    return isRow ? values + 2 : first;
  }
  /// Whether a text among the values goes on right below, as a column of the page does beside some larger
  /// line.
  bool HasRunningText(size_t first, size_t last) const {
    constexpr size_t kNearest = 3;  // the lines of two columns stand in turn
    const auto goesOn = [&](const zqWSTText& text) {
      for (size_t line = last + 1; line < std::min(m_matrix.size(), last + 1 + kNearest); ++line)
        for (const zqWSTText& next : m_matrix[line].lines)
          if (Overlap(next.rect.XProj(), text.rect.XProj()) && LookAlike(next, text) &&
              2 * (BaselineOf(next.line) - BaselineOf(text.line)) <= 3 * text.rect.Height())
            return true;
      return false;
    };
    for (size_t line = first; line <= last; ++line)
      if (std::ranges::any_of(m_matrix[line].lines, goesOn)) return true;
    return false;
  }
  /// One value may run over several columns.
  static RowsFound TableOf(std::span<const BandOfText> rows) {
    RowsFound table{{}, {}, ColumnsOf(rows)};
    for (size_t i = 0; i < rows.size(); ++i) {
      const zqSegm own = rows[i].place.YProj();
      Grow(table.place, rows[i].place);
      table.rows += own;
      const zqSegm room(i > 0 ? Middle({rows[i - 1].place.bottom, own.start}) : own.start,
                        i + 1 < rows.size() ? Middle({own.end, rows[i + 1].place.top}) : own.end);
      for (const zqSegm& cell : rows[i].cells) table.wideCells.push_back(RectOver(room, cell));
    }
    return table;
  }

  const zqLineMatrix& m_matrix;
  const std::vector<bool> m_names;
};

}  // namespace

void MakeTablesOfNamedValues(zqWSTPage& page) {
  for (int32_t last = -1;;) {
    std::vector<zqCSO*> regions = page.objects.Blocks(zqTypeRegion);
    std::erase_if(regions, [](zqCSO* region) { return !FormFields(*region).empty(); });
    const zqLineMatrix matrix = CollectTextLines(UprightLines(regions));
    const std::optional<RowsFound> found = NamedValues(matrix).FindTable();
    if (!found || found->place.top <= last) return;
    last = found->place.top;
    std::erase_if(regions, [&](zqCSO* region) { return !Overlap(PlaceOf(*region), found->place); });
    MakeTableOf(page, regions, *found);
  }
}

}  // namespace wst
