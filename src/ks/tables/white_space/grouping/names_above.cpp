#include "ks/tables/white_space/grouping/names_above.h"

#include "ks/common/texts.h"
#include "ks/tables/white_space/cell_text.h"
#include "ks/tables/white_space/grouping/inner_table.h"
#include "ks/tables/white_space/segments.h"
#include "ks/tables/white_space/verdict.h"
#include "model/text_line.h"

namespace wst {
namespace {

bool StandsAt(const zqWSTText& text, const zqWSTText& other) {
  constexpr int32_t kSamePlace = 6;  // units
  const zqSegm a = text.rect.XProj(), b = other.rect.XProj();
  return Overlap(a, b) && AreSetAlike(a, b, kSamePlace);
}

/// Names side by side with their values below, from a row on. A long name or value has more lines than the
/// others.
class NamesAbove {
 public:
  NamesAbove(const zqLineMatrix& matrix, size_t first) : m_matrix(matrix), m_first(first) {
    m_values = m_first + 1;
    while (m_values < matrix.size() && IsMoreOf(m_first, m_values)) ++m_values;
    m_end = m_values + 1;
    while (m_end < matrix.size() && IsMoreOf(m_values, m_end)) ++m_end;
  }

  /// Whether all values are set in another way than the names, and nothing else stands as near to them.
  bool AreFound() const {
    if (m_end > m_matrix.size()) return false;
    const zqWSTLine &names = m_matrix[m_first], &values = m_matrix[m_values];
    const auto isName = [&](const zqWSTText& name) {
      return KindOf(name.text, false) == zqTextKind::kWords && !IsDashOnly(name.text) &&
             LookAlike(name, names.lines.front()) &&
             std::ranges::none_of(values.lines,
                                  [&](const zqWSTText& value) { return LookAlike(name, value); });
    };
    return values.lines.size() > 1 && values.lines.size() <= names.lines.size() &&
           2 * values.lines.size() >= names.lines.size() && ArePartedWidely(names) &&
           ArePartedWidely(values) && CountBelow(names, values) == std::ssize(values.lines) &&
           BlankAbove(m_values) <= values.height && std::ranges::all_of(names.lines, isName) &&
           !GoesOn(m_first - 1, m_first) && !GoesOn(m_end, m_end - 1);
  }

  /// Whether the values are but the first row of a table that goes on in the regions below.
  bool GoOnBelow(zqWSTPage& page, const zqCSO& region) const {
    if (m_end < m_matrix.size()) return false;
    const zqWSTLine& last = m_matrix.back();
    const zqSegm below(last.bounds.bottom, last.bounds.bottom + kFarthest * last.height);
    std::vector<zqTextLine*> lines;
    for (zqCSO* other : page.objects.Overlapping(RectOver(below, last.bounds.XProj()), zqTypeRegion))
      if (other != &region)
        std::ranges::copy_if(UprightLines(*other), std::back_inserter(lines),
                             [&](zqTextLine* line) { return below.IsValInside(PlaceOf(*line).top); });
    const zqLineMatrix rows = CollectTextLines(lines);
    return !rows.empty() && IsRowLike(last, rows.front());
  }

  zqInnerTable Table() const {
    zqTextBlock text = BlockOf(std::span(m_matrix).subspan(m_first, m_end - m_first));
    const OneDSet columns = Covered(text.xHist);
    return {std::move(text), columns, true};
  }

 private:
  static constexpr int32_t kFarthest = 3;  // lines
  int32_t BlankAbove(size_t row) const { return m_matrix[row].bounds.top - m_matrix[row - 1].bounds.bottom; }
  /// How many texts of a row stand below one of the other.
  static int64_t CountBelow(const zqWSTLine& upper, const zqWSTLine& row) {
    return std::ranges::count_if(row.lines, [&](const zqWSTText& text) {
      return std::ranges::any_of(upper.lines, [&](const zqWSTText& above) { return StandsAt(text, above); });
    });
  }
  /// Whether a row has further lines of some texts in the one above it.
  bool IsMoreOf(size_t first, size_t row) const {
    const zqWSTLine &above = m_matrix[first], &own = m_matrix[row];
    return own.lines.size() < above.lines.size() && BlankAbove(row) < own.height &&
           CountBelow(above, own) == std::ssize(own.lines) &&
           std::ranges::all_of(own.lines,
                               [&](const zqWSTText& text) { return LookAlike(text, above.lines.front()); });
  }
  bool ArePartedWidely(const zqWSTLine& row) const {
    const int32_t gap = std::max(row.height, m_matrix[m_values].height);
    return WideGaps(GetLineSegs(row), gap) + 1 == std::ssize(row.lines);
  }
  /// Whether something stands as near to the last row as names to their values, or rows like it go on beyond,
  /// as those of a table with its head do.
  bool GoesOn(size_t beyond, size_t last) const {
    if (beyond >= m_matrix.size()) return false;
    const zqWSTLine &own = m_matrix[last], &other = m_matrix[beyond];
    const int32_t blank = BlankAbove(std::max(beyond, last));
    return blank <= std::max(2 * BlankAbove(m_values), own.height / 2) ||
           (blank <= kFarthest * own.height && IsRowLike(own, other));
  }
  static bool IsRowLike(const zqWSTLine& own, const zqWSTLine& other) {
    return CountBelow(own, other) > 1 && LookAlike(own.lines.front(), other.lines.front());
  }

  const zqLineMatrix& m_matrix;
  size_t m_first, m_values = 0, m_end = 0;
};

std::optional<zqInnerTable> FindNamesIn(zqWSTPage& page, zqCSO& region) {
  const zqLineMatrix matrix = CollectTextLines(UprightLines(region));
  for (size_t row = 0; row + 1 < matrix.size(); ++row)
    if (const NamesAbove names(matrix, row); names.AreFound() && !names.GoOnBelow(page, region))
      return names.Table();
  return std::nullopt;
}

}  // namespace

void MakeTablesOfNamesAbove(zqWSTPage& page) {
  CutOutTables(page, [&](zqCSO& region) { return FindNamesIn(page, region); });
}

}  // namespace wst
