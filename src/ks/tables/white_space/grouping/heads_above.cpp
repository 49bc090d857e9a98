#include "ks/tables/white_space/grouping/steps.h"

#include <algorithm>

#include "ks/common/texts_beside.h"
#include "ks/common/tree_tools.h"
#include "ks/tables/white_space/grouping/boundaries.h"
#include "ks/tables/white_space/grouping/form_rows.h"
#include "ks/tables/white_space/line_matrix.h"
#include "ks/tables/white_space/regions.h"
#include "ks/tables/white_space/segments.h"
#include "ks/tables/white_space/tables_below.h"
#include "ks/tables/white_space/verdict.h"
#include "model/text_line.h"

namespace wst {
namespace {

/// What stands between the first rule of a table and its rows.
class Heads {
 public:
  Heads(zqWSTPage& page, zqCSO& table, const std::vector<zqRect>& rules)
      : m_page(page), m_table(table), m_place(PlaceOf(table)), m_rules(rules) {
    constexpr int32_t kSameEnd = 10;  // units
    const std::vector<zqTextLine*> lines = UprightLines(table);
    for (zqTextLine* line : lines) NoteLineHeight(m_line, PlaceOf(*line).Height());
    FindEdges(lines);
    if (m_edges.empty()) return;
    // The names of the rows need no head, and a wide blank may part them from their values. Another rule,
    // below the heads or the rows, ends where the first does.
    zqSegm values(m_place.right, m_place.right - 2 * m_line);
    for (zqTextLine* line : lines)
      if (const int32_t left = PlaceOf(*line).left; left >= m_edges.front())
        values.start = std::min(values.start, left + 2 * m_line);
    const auto hasPartner = [&](const zqRect& rule) {
      return std::ranges::any_of(rules, [&](const zqRect& other) {
        return other.top > rule.bottom + m_line && other.top < m_place.bottom + 2 * m_line &&
               other.left <= rule.left + kSameEnd && Apart(rule.right, other.right) <= kSameEnd;
      });
    };
    // Below the heads the first rows may have a name, and nothing else.
    const auto isName = [&](const zqWSTLine& row) { return row.bounds.right < m_edges.front(); };
    for (auto rule = rules.rbegin(); rule != rules.rend() && std::ranges::all_of(m_rows, isName); ++rule)
      if (rule->bottom < m_place.top && Holds(rule->XProj(), values) && hasPartner(*rule))
        Read({rule->bottom, m_place.top, std::min(rule->left, m_place.left), rule->right});
  }

  /// Each stands over columns of its own. A title runs on from the first column, and rows of another part
  /// have values below each other.
  bool AreHeads() const {
    constexpr size_t kMostLines = 12;  // some stand at heights of their own
    if (m_edges.empty() || m_rows.empty() || m_rows.size() > kMostLines || !m_alone) return false;
    const auto isTitle = [&](const zqWSTLine& row) {
      const std::vector<const zqWSTText*> texts = FromLeftToRight(row);
      const zqRect& text = texts.back()->rect;
      // A question has its number in the first column, and runs on over all others.
      if (texts.size() == 2 && KindOf(texts.front()->text, true) != zqTextKind::kWords)
        return m_edges.size() > 2 && text.left < m_edges[1] && text.right > m_edges.back();
      return texts.size() == 1 && text.left < m_edges.front() && text.right > m_edges.front();
    };
    // One alone over some columns has a rule below it that parts these from the others.
    const auto isBeside = [&](const zqWSTLine& row) {
      return HasCells(row) || std::ranges::any_of(m_rules, [&](const zqRect& rule) {
               return rule.left > m_edges.front() - m_line && Overlap(rule.XProj(), row.bounds.XProj()) &&
                      Holds({row.bounds.bottom, m_place.top + 2 * m_line}, rule.YProj());
             });
    };
    return std::ranges::none_of(m_rows, isTitle) && std::ranges::any_of(m_rows, isBeside) &&
           !AreLinesOfText(m_rows) && std::ranges::adjacent_find(m_rows, AreTwoRows) == m_rows.end();
  }

  void TakeIn() {
    const int32_t top = m_rows.front().bounds.top - 1;
    zqRect whole = m_place;
    for (const zqWSTLine& row : m_rows) whole.Enclose(row.bounds);
    whole.top = top;
    m_page.rules.Add(RowSeparator(m_place.top, whole));
    if (const int32_t end = EndOfHeads(); end < m_place.top) m_page.rules.Add(RowSeparator(end, whole));
    for (const int32_t edge : m_edges) {
      int32_t from = top;  // below what runs over several columns
      for (const zqWSTLine& row : m_rows)
        for (const zqWSTText& text : row.lines)
          if (text.rect.XProj().IsValInside(edge)) from = text.rect.bottom + 1;
      if (from < m_place.top)
        m_page.rules.Add(ColumnSeparator(edge, RectOver({from, m_place.top}, m_place.XProj())));
    }
    for (zqCSO* region : m_regions) SplitOffText(m_page, *region, top, true);
    PlaceContainer(m_table, whole);
    zqCSO* const heir[] = {&m_table};
    for (zqCSO* region : m_regions) Dissolve(m_page, *region, heir);
    m_page.objects.Changed();
  }

 private:
  /// Finds the columns where they begin: above them the first rows may have a name, and nothing else.
  void FindEdges(const std::vector<zqTextLine*>& lines) {
    constexpr int32_t kSameLine = 5;  // units
    std::vector<zqRect> separators;
    int32_t top = m_place.bottom;
    for (const zqBeam* beam : m_page.rules.Touching(m_place.XProj(), false)) {
      const zqRect rule = PlaceOf(*beam);
      if (!Overlap(rule, m_place)) continue;
      if (!IsSeparator(*beam)) return;  // its columns have rules
      if (rule.left <= m_place.left + m_line / 2 || rule.right >= m_place.right - m_line / 2) continue;
      separators.push_back(rule);
      top = std::min(top, rule.top);
    }
    std::vector<int32_t> edges;
    for (const zqRect& rule : separators)
      if (rule.top <= top + kSameLine) edges.push_back(rule.left);
    std::ranges::sort(edges);
    const auto isOverColumns = [&](zqTextLine* line) {
      return PlaceOf(*line).bottom <= top + kSameLine && PlaceOf(*line).right > edges.front();
    };
    if (!edges.empty() && std::ranges::none_of(lines, isOverColumns)) m_edges = std::move(edges);
  }

  /// Where a rule parts the heads from names that stand below them, as the first group of rows has one.
  int32_t EndOfHeads() const {
    int32_t end = m_place.top;
    for (auto row = m_rows.rbegin(); row != m_rows.rend() && row->bounds.right < m_edges.front(); ++row)
      for (const zqRect& rule : m_rules)
        if (rule.bottom <= row->bounds.top && rule.top > m_rows.front().bounds.top &&
            Overlap(rule.XProj(), m_place.XProj()))
          end = std::min(end, std::max(rule.bottom, row->bounds.top - 1));
    return end;
  }

  void Read(const zqRect& area) {
    std::vector<zqTextLine*> lines;
    m_regions.clear();
    for (zqCSO* region : m_page.objects.Overlapping(area, zqTypeRegion | zqTypeTable | zqAnyDiagram)) {
      const size_t before = lines.size();
      for (zqTextLine* line : UprightLines(*region)) {
        const zqRect place = PlaceOf(*line);
        if (!area.YProj().IsValInside(Middle(place.YProj()))) {
          m_alone &= place.bottom < m_place.top;
          continue;
        }
        m_alone &= Holds(Inflated(area, m_line), place) && Overlap(place.XProj(), m_place.XProj());
        lines.push_back(line);
      }
      if (lines.size() == before) continue;
      m_alone &= region->IsOfType(zqTypeRegion) && FormFields(*region).empty();
      m_regions.push_back(region);
    }
    m_rows = CollectTextLines(lines);
    // The rule may end another table.
    const zqRect above = RectOver({area.top - 2 * m_line, area.top}, area.XProj());
    for (zqCSO* other : m_page.objects.Overlapping(above, zqTypeTable)) m_alone &= other == &m_table;
  }

  zqWSTPage& m_page;
  zqCSO& m_table;
  const zqRect m_place;
  const std::vector<zqRect>& m_rules;  ///< of the page
  int32_t m_line = kUnmeasured;
  std::vector<int32_t> m_edges;  ///< of the columns in its first row
  std::vector<zqCSO*> m_regions;
  zqLineMatrix m_rows;
  bool m_alone = true;  ///< nothing else stands there
};

}  // namespace

void TakeHeadsIn(zqWSTPage& page) {
  const std::vector<zqRect> rules = page.rules.WholeRules();
  if (rules.size() < 2) return;
  for (zqCSO* table : page.objects.Tables())
    if (Heads heads(page, *table, rules); heads.AreHeads()) heads.TakeIn();
}

}  // namespace wst
