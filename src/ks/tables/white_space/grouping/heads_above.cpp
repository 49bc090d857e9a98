#include "ks/tables/white_space/grouping/heads_above.h"

#include "ks/common/texts_beside.h"
#include "ks/common/tree_tools.h"
#include "ks/tables/white_space/framed_rows.h"
#include "ks/tables/white_space/grouping/boundaries.h"
#include "ks/tables/white_space/grouping/form_rows.h"
#include "ks/tables/white_space/regions.h"
#include "ks/tables/white_space/segments.h"
#include "ks/tables/white_space/verdict.h"
#include "model/text_line.h"

namespace wst {
namespace {

/// What stands between the first rule of a table and its rows.
class Heads {
 public:
  Heads(zqWSTPage& page, zqCSO& table, const std::vector<zqRect>& rules)
      : m_page(page), m_table(table), m_place(PlaceOf(table)), m_rules(rules) {
    for (zqTextLine* line : UprightLines(table)) NoteLineHeight(m_line, PlaceOf(*line).Height());
    for (const zqBeam* beam : page.rules.Touching(m_place.XProj(), false)) {
      const zqRect rule = PlaceOf(*beam);
      if (!IsSeparator(*beam) || !m_place.YProj().IsValInside(rule.top) ||
          rule.top > m_place.top + kSameLine || rule.left <= m_place.left + m_line / 2 ||
          rule.right >= m_place.right - m_line / 2)
        continue;
      m_edges.push_back(rule.left);
    }
    std::ranges::sort(m_edges);
    if (IsRuled()) return;
    for (auto rule = rules.rbegin(); rule != rules.rend() && m_rows.empty(); ++rule)
      if (rule->bottom < m_place.top && (SpansTable(*rule) || SpansValues(*rule)) && HasPartner(*rule))
        Read(*rule);
    m_laid = m_edges;
    for (int32_t& edge : m_edges) edge = FitToHeads(edge);
  }

  /// Each stands over columns of its own, or has a rule below it alone. A title runs on from the first
  /// column, and rows of another part have values below each other.
  bool AreHeads() const {
    constexpr int32_t kMostLines = 6;
    if (m_edges.empty() || m_rows.empty() || LinesOfHighest() > kMostLines || !m_alone) return false;
    std::vector<zqTextLine*> alone;  // heads side by side may wrap
    bool beside = Foot() != m_place.top;
    for (const zqWSTLine& row : m_rows) {
      const zqRect& first = FirstOf(row).rect;
      if (row.lines.size() == 1 && first.left < m_edges.front() && first.right > m_edges.front())
        return false;
      beside |=
          std::ranges::count_if(m_edges, [&](int32_t edge) {
            return row.bounds.left < edge && edge < row.bounds.right && IsFree(edge, row.bounds.YProj());
          }) > 1;
      if (row.lines.size() == 1) alone.push_back(row.lines.front().line);
    }
    return beside && !IsRunningText(alone) && !AreLinesOfText(m_rows) &&
           std::ranges::adjacent_find(m_rows, AreTwoRows) == m_rows.end();
  }

  void TakeIn() {
    for (size_t i = 0; i < m_edges.size(); ++i)
      if (m_laid[i] != m_edges[i]) MoveSeparators(m_laid[i], m_edges[i]);
    const int32_t top = m_rows.front().bounds.top - 1;
    std::vector<zqCSO*> heads;
    for (zqCSO* region : m_regions) {
      SplitOffText(m_page, *region, top, true);
      heads.push_back(region);
    }
    const zqSegm across = m_place.XProj();
    for (const zqSegm& row : Bands()) {
      for (const int32_t edge : m_edges) {
        // Those of the table begin at its old top.
        const int32_t from = IsFree(edge, row) ? row.start : row.end;
        const int32_t to = row.end < m_rows.back().bounds.bottom ? row.end : std::max(row.end, m_place.top);
        if (from < to) m_page.rules.Add(ColumnSeparator(edge, RectOver({from, to}, across)));
        if (from == row.end) EndBelow(edge, from);
      }
      m_page.rules.AddBetweenRows(row.end, RectOver({top, m_place.bottom}, across), Undivided(row.end));
    }
    zqRect whole = m_place;
    for (const zqWSTLine& row : m_rows) whole.Enclose(row.bounds);
    whole.top = top;
    PlaceContainer(m_table, whole);
    zqCSO* const heir[] = {&m_table};
    for (zqCSO* region : heads) Dissolve(m_page, *region, heir);
    m_page.objects.Changed();
  }

 private:
  static constexpr int32_t kSameEdge = 8, kSameLine = 5;  // units

  /// How many lines stand below each other. Those of heads side by side may do so at heights of their own.
  int32_t LinesOfHighest() const {
    std::vector<std::pair<zqSegm, int32_t>> lines;  // with their number from the top
    for (const zqWSTLine& row : m_rows)
      for (const zqWSTText& text : row.lines) {
        int32_t number = 1;
        for (const auto& [place, above] : lines)
          if (Overlap(place, text.rect.XProj())) number = std::max(number, above + 1);
        lines.emplace_back(text.rect.XProj(), number);
      }
    return std::ranges::max(lines, {}, &std::pair<zqSegm, int32_t>::second).second;
  }
  /// Whether its columns have rules, or nothing but rules tells its rows.
  bool IsRuled() const {
    const auto isDrawn = [&](const zqBeam* beam) {
      return !IsSeparator(*beam) && Overlap(PlaceOf(*beam), m_place);
    };
    const auto partsRows = [&](const zqBeam* beam) {
      return beam->type == zqBeamVirtual && Overlap(PlaceOf(*beam), m_place);
    };
    return std::ranges::any_of(m_page.rules.Touching(m_place.XProj(), false), isDrawn) ||
           std::ranges::none_of(m_page.rules.Touching(m_place.YProj(), true), partsRows);
  }
  bool SpansTable(const zqRect& rule) const {
    return rule.left <= m_place.left + 2 * m_line && m_place.right <= rule.right + 2 * m_line;
  }
  /// Or all of it but the names of its rows, which need no heads.
  bool SpansValues(const zqRect& rule) const {
    return !m_edges.empty() && rule.left > m_place.left + 2 * m_line &&
           rule.left <= m_edges.front() + 2 * m_line && m_place.right <= rule.right + 2 * m_line;
  }
  /// Another rule of the table is as long: below the heads, or below the rows. One over the values alone ends
  /// where the others do.
  bool HasPartner(const zqRect& rule) const {
    constexpr int32_t kSameEnd = 10;  // units
    return std::ranges::any_of(m_rules, [&](const zqRect& other) {
      return other.top > rule.bottom + m_line && other.top < m_place.bottom + 2 * m_line &&
             (SpansTable(rule) ? AreOfOneLength(rule, other)
                               : SpansTable(other) && Apart(rule.right, other.right) <= kSameEnd);
    });
  }
  void Read(const zqRect& rule) {
    zqRect area(rule.bottom, m_place.top, rule.left, rule.right);
    // What has a frame of its own stands above them.
    std::vector<zqTextLine*> all = UprightLines(m_table);
    for (zqCSO* region : m_page.objects.Overlapping(area, zqTypeRegion))
      std::ranges::copy(UprightLines(*region), std::back_inserter(all));
    if (const zqRect frame = FrameOfSome(m_page, CollectTextLines(all));
        frame.IsValid() && area.YProj().IsValInside(Middle(frame.YProj())))
      area.top = frame.bottom;
    std::vector<zqTextLine*> lines;
    for (zqCSO* region : m_page.objects.Overlapping(area, zqTypeRegion | zqTypeTable | zqAnyDiagram)) {
      const size_t before = lines.size();
      for (zqTextLine* line : UprightLines(*region)) {
        const zqRect place = PlaceOf(*line);
        if (!area.YProj().IsValInside(Middle(place.YProj()))) {
          m_alone &= place.bottom < m_place.top;
          continue;
        }
        m_alone &= Holds(Inflated(area, m_line), place);
        lines.push_back(line);
      }
      if (lines.size() == before) continue;
      m_alone &= region->IsOfType(zqTypeRegion) && FormFields(*region).empty();
      m_regions.push_back(region);
    }
    m_rows = CollectTextLines(lines);
    // The rule may end another table.
    for (zqCSO* other : m_page.objects.Overlapping(Inflated(rule, 2 * m_line), zqTypeTable))
      m_alone &= other == &m_table;
  }
  /// The edge of a column, moved to where the heads leave room for it, too. They may be wider than the values
  /// below them; one over several columns leaves none.
  int32_t FitToHeads(int32_t edge) const {
    zqSegm room = m_place.XProj();
    const auto clip = [&](const zqSegm& text) {
      if (text.start <= room.start && room.start < text.end && text.end < room.end) room.start = text.end;
      if (room.end <= text.end && room.start < text.start && text.start < room.end) room.end = text.start;
    };
    for (zqTextLine* line : UprightLines(m_table)) {
      const zqSegm text = PlaceOf(*line).XProj();
      if (text.end <= edge) room.start = std::max(room.start, text.end);
      if (text.start >= edge) room.end = std::min(room.end, text.start);
    }
    for (const zqWSTLine& row : m_rows)
      for (const zqWSTText& text : row.lines) clip(text.rect.XProj());
    return room.IsValInside(edge) ? edge : Middle(room);
  }
  void MoveSeparators(int32_t from, int32_t to) const {
    for (zqBeam* beam : m_page.rules.Touching({from, from}, false)) {
      if (!IsSeparator(*beam) || beam->rect.left != from || !Overlap(beam->rect.YProj(), m_place.YProj()))
        continue;
      m_page.rules.Add(ColumnSeparator(to, PlaceOf(*beam)));
      beam->disabled = true;
    }
  }

  /// The rules at a height that part some columns alone.
  std::vector<zqSegm> ShortRulesAt(const zqSegm& height) const {
    std::vector<zqSegm> found;
    for (const zqRect& rule : m_rules)
      if (Holds(height, rule.YProj()) && Overlap(rule.XProj(), m_place.XProj()) && !SpansTable(rule))
        found.push_back(rule.XProj());
    return found;
  }

  /// Whether no head of a band runs over the edge of a column. One alone above a rule runs as far as that.
  bool IsFree(int32_t edge, const zqSegm& band) const {
    OneDSet heads;
    for (const zqWSTLine& row : m_rows)
      if (band.IsValInside(row.centerY))
        for (const zqWSTText& text : row.lines) heads += text.rect.XProj();
    for (const zqSegm& rule : ShortRulesAt({band.end - kSameLine, band.end + kSameLine}))
      if (std::ranges::count_if(heads, [&](const zqSegm& head) { return Overlap(head, rule); }) == 1)
        heads += zqSegm(rule.start + m_line, rule.end - m_line);
    return !(heads & zqSegm(edge - 1, edge + 1));
  }
  /// Lets a separator of the table begin below a head.
  void EndBelow(int32_t edge, int32_t y) const {
    for (zqBeam* beam : m_page.rules.Touching({edge - kSameEdge, edge + kSameEdge}, false))
      if (IsSeparator(*beam) && beam->rect.top < y && y < beam->rect.bottom && beam->rect.top >= m_place.top)
        beam->rect.top = y;
  }
  /// The rows of the heads: below one that runs over several columns stand those of each.
  std::vector<zqSegm> Bands() const {
    std::vector<zqSegm> bands{{m_rows.front().bounds.top - 1, 0}};
    for (size_t i = 1; i < m_rows.size(); ++i) {
      const auto spans = [&](const zqWSTText& text) {
        return std::ranges::count_if(m_rows[i].lines, [&](const zqWSTText& below) {
                 return Overlap(below.rect.XProj(), text.rect.XProj());
               }) > 1;
      };
      if (std::ranges::none_of(m_rows[i - 1].lines, spans)) continue;
      bands.back().end = Middle({m_rows[i - 1].bounds.bottom, m_rows[i].bounds.top});
      bands.emplace_back(bands.back().end, 0);
    }
    bands.back().end = Foot();
    return bands;
  }
  /// Where the last of the heads end: at a rule below them alone, or else where the table began.
  int32_t Foot() const {
    const zqRect& heads = m_rows.back().bounds;
    int32_t below = m_place.bottom;
    for (zqTextLine* line : UprightLines(m_table))
      if (const zqRect place = PlaceOf(*line);
          Overlap(place.XProj(), heads.XProj()) && place.top > heads.bottom)
        below = std::min(below, place.top);
    for (const zqRect& rule : m_rules)
      if (Holds({heads.bottom, below}, rule.YProj()) && Overlap(rule.XProj(), heads.XProj()) &&
          !SpansTable(rule))
        return Middle(rule.YProj());
    return m_place.top;
  }
  /// A rule that is drawn below some of the heads alone parts these, and no others, from what stands there.
  std::vector<zqRect> Undivided(int32_t y) const {
    OneDSet parted;
    for (const zqSegm& rule : ShortRulesAt({y - kSameLine, y + kSameLine})) parted += rule;
    std::vector<zqRect> cells;
    if (parted.Count() == 0) return cells;
    int32_t left = m_place.left;
    const auto note = [&](int32_t right) {
      if (!(parted & zqSegm(left + m_line / 2, right - m_line / 2)))
        cells.emplace_back(y - 1, y + 1, left, right);
      left = right;
    };
    for (const int32_t edge : m_edges) note(edge);
    note(m_place.right);
    return cells;
  }

  zqWSTPage& m_page;
  zqCSO& m_table;
  const zqRect m_place;
  const std::vector<zqRect>& m_rules;  ///< of the page
  int32_t m_line = kUnmeasured;
  std::vector<int32_t> m_laid;   ///< the separators of the columns in its first row
  std::vector<int32_t> m_edges;  ///< the same, with room for the heads
  std::vector<zqCSO*> m_regions;
  zqLineMatrix m_rows;
  bool m_alone = true;  ///< nothing else stands there
};

}  // namespace

void TakeHeadsIn(zqWSTPage& page) {
  const std::vector<zqRect> rules = page.rules.WholeRules();
  if (rules.size() < 2) return;
  for (zqCSO* table : page.objects.Blocks(zqTypeTable))
    if (Heads heads(page, *table, rules); heads.AreHeads()) heads.TakeIn();
}

}  // namespace wst
