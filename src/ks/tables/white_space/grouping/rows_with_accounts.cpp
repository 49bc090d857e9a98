/*
 * Finds tables in which a row of cells is followed by text lines set across the columns, below one
 * line of heads. The page's upright lines, sorted from the top, are grouped into a matrix, and
 * every line of it is tried as the heads. From there a single pass in the constructor gathers
 * rows, accounts and columns, and the result is judged only afterwards. A table is made where the
 * find overlaps no diagram or table.
 */
#include "ks/tables/white_space/grouping/rows_with_accounts.h"

#include "ks/common/tree_tools.h"
#include "ks/tables/white_space/grouping/bands_of_text.h"
#include "ks/tables/white_space/grouping/form_rows.h"
#include "ks/tables/white_space/layout_match.h"
#include "ks/tables/white_space/regions.h"
#include "ks/tables/white_space/segments.h"
#include "model/text_line.h"

namespace wst {
namespace {

/// Heads, and the rows below them. Without heads such rows are the titles of texts.
class RowsWithAccounts {
 public:
  explicit RowsWithAccounts(std::span<const zqWSTLine> lines)
      : m_lines(lines), m_line(lines[0].height), m_heads(GetLineSegs(lines[0])), m_columns(m_heads) {
    // Returning here leaves no accounts, so IsTable() fails on its row count. The size check must
    // also come before any use of the second line, whose left edge is the margin for all later
    // tests.
    if (WideGaps(m_heads, m_line) < kFewestGaps || lines.size() < 2 ||
        !(GetLineSegs(lines[1]) & m_heads.GetFirstSegm()))
      return;
    Add(0, 1);
    for (size_t row = 1; row < lines.size() && IsRow(row);) {
      size_t account = row + 1;
      while (account < lines.size() && IsMoreOfRow(account)) ++account;
      // The first line may lie up to two line heights below the row, later ones only one: at
      // height 10, blanks of 20 and then 10.
      size_t end = account;
      while (end < lines.size() && IsAlone(end) && BlankAbove(end) <= (end > account ? 1 : 2) * m_line) ++end;
      if (end == account) break;
      // Above it a cell may have a line more.
      size_t start = account;
      while (start < end && !RunsAcross(start)) ++start;
      m_across += start < end;
      if (start < end) account = start;
      // Account lines are kept out of the columns, as their length would close the gaps that
      // RunsAcross() counts for later rows.
      for (size_t i = row; i < account; ++i) m_columns += GetLineSegs(lines[i]);
      Add(row, account);
      m_found.across.push_back(Add(account, end));
      row = end;
    }
    m_found.columns = CombineSegments(m_columns, m_line);
  }

  bool IsTable() const {
    constexpr size_t kFewestRows = 3;
    const size_t rows = m_found.across.size();
    // More than half the accounts must run across: two of three, or three of four.
    return rows >= kFewestRows && 2 * m_across > rows && StandsOverEach(m_heads, m_found.columns);
  }
  const RowsFound& Found() const { return m_found; }

 private:
  static constexpr int32_t kFewestGaps = 2, kSameEdge = 10;  // units

  int32_t BlankAbove(size_t i) const { return m_lines[i].bounds.top - m_lines[i - 1].bounds.bottom; }
  bool BeginsAtLeft(size_t i) const {
    return Apart(m_lines[i].bounds.left, m_lines[1].bounds.left) <= kSameEdge;
  }
  bool HasCells(size_t i) const { return WideGaps(GetLineSegs(m_lines[i]), m_line) > 0; }
  bool RunsAcross(size_t i) const {
    // A line runs across if adding it to the columns so far leaves fewer wide gaps.
    return BeginsAtLeft(i) &&
           WideGaps(United(m_columns, GetLineSegs(m_lines[i])), m_line) < WideGaps(m_columns, m_line);
  }
  bool IsRow(size_t i) const {
    constexpr int32_t kFarthest = 3;  // lines
    return HasCells(i) && BeginsAtLeft(i) && !RunsAcross(i) && BlankAbove(i) <= kFarthest * m_line;
  }
  /// Some cells may have several lines.
  bool IsMoreOfRow(size_t i) const {
    return BlankAbove(i) < m_line && !BeginsAtLeft(i) && m_lines[i].bounds.left > m_lines[1].bounds.left;
  }
  bool IsAlone(size_t i) const { return BeginsAtLeft(i) && !HasCells(i); }

  zqSegm Add(size_t first, size_t end) {
    zqRect place;
    for (size_t i = first; i < end; ++i) Grow(place, m_lines[i].bounds);
    Grow(m_found.place, place);
    m_found.rows += place.YProj();
    return place.YProj();
  }

  const std::span<const zqWSTLine> m_lines;
  const int32_t m_line;
  const OneDSet m_heads;
  OneDSet m_columns;
  RowsFound m_found;
  size_t m_across = 0;  ///< accounts that are too long for a cell
};

}  // namespace

void MakeTablesWithAccounts(zqWSTPage& page) {
  const auto regions = [&](const zqRect& area) {
    std::vector<zqCSO*> found = page.objects.Overlapping(area, zqTypeRegion);
    std::erase_if(found, [](zqCSO* region) { return !FormFields(*region).empty(); });
    return found;
  };
  Lines lines;
  for (zqCSO* region : regions(PlaceOf(page.cso)))
    std::ranges::copy(UprightLines(*region), std::back_inserter(lines));
  std::ranges::stable_sort(lines, {}, [](zqTextLine* line) { return PlaceOf(*line).top; });
  const zqLineMatrix matrix = CollectTextLines(lines);
  for (size_t first = 0; first < matrix.size(); ++first) {
    const RowsWithAccounts rows(std::span<const zqWSTLine>(matrix).subspan(first));
    if (!rows.IsTable()) continue;
    const RowsFound& found = rows.Found();
    if (page.objects.Overlapping(found.place, zqAnyDiagram | zqTypeTable).empty())
      MakeTableOf(page, regions(found.place), found);
  }
}

}  // namespace wst
