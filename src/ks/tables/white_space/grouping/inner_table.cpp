#include "ks/tables/white_space/grouping/inner_table.h"

#include <unordered_set>

#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/tables/white_space/cell_text.h"
#include "ks/tables/white_space/grouping/boundaries.h"
#include "ks/tables/white_space/grouping/stacks.h"
#include "ks/tables/white_space/layout_match.h"
#include "ks/tables/white_space/regions.h"
#include "ks/tables/white_space/segments.h"
#include "ks/tables/white_space/turned_cells.h"
#include "ks/tables/white_space/verdict.h"
#include "ks/tables/white_space/wrapped_cells.h"
#include "model/region.h"
#include "model/text_line.h"

namespace wst {
namespace {

/// Rows of the matrix; end is not one of them.
struct RowRange {
  int32_t first, end;
  int32_t Count() const { return end - first; }
};

/// A row that is a typed rule across the page.
struct DashRow {
  int32_t row, characters, width;
};

std::optional<DashRow> CheckDashSeparator(const zqWSTPage& page, const zqLineMatrix& matrix, int32_t row) {
  constexpr int32_t kShortRule = 65;  // characters
  const std::vector<zqWSTText>& lines = matrix[row].lines;
  if (row + 1 == RowCount(matrix) || lines.size() > 2) return std::nullopt;
  if (lines.size() == 2 && !Overlap(lines[0].rect, lines[1].rect)) return std::nullopt;
  DashRow dashes{row, 0, matrix[row].bounds.Width()};
  for (const zqWSTText& line : lines) {
    if (!IsDashOnly(line.text)) return std::nullopt;
    dashes.characters += static_cast<int32_t>(line.text.size());
  }
  if (dashes.characters <= kShortRule || 4 * page.pageRect.Width() >= 5 * dashes.width + 100)
    return std::nullopt;
  return dashes;
}

/// Finds the three rows with the most columns, and grows the table from them, up and down.
class BlockSearch {
 public:
  BlockSearch(zqWSTPage& page, const zqLineMatrix& matrix, int32_t minLineHeight, zqRegionTestState& state)
      : m_page(page), m_matrix(matrix), m_count(RowCount(matrix)), m_line(minLineHeight), m_state(state) {
    for (const zqWSTLine& row : matrix) m_cells.push_back(GetLineSegs(row));
  }

  std::optional<RowRange> NeedToSplit(int32_t regionGaps) {
    constexpr int32_t kOtherLength = 10;  // characters
    FindSeed();
    if (regionGaps >= m_seedGaps) return std::nullopt;
    const RowRange block{GrowUp(), GrowDown()};
    if (block.Count() == m_count || block.Count() <= 2) return std::nullopt;

    constexpr int32_t kLongRule = 75, kFullPage = 40;  // characters; rows
    if (!m_dashes ||
        (m_dashes->characters <= kLongRule && (block.end > m_dashes->row || m_count < kFullPage)))
      return block;
    // A typed table reaches from one rule to its twin.
    for (int32_t row = m_count - 1; row > m_dashes->row; --row) {
      const auto twin = CheckDashSeparator(m_page, m_matrix, row);
      if (!twin || Apart(twin->characters, m_dashes->characters) >= kOtherLength ||
          twin->width != m_dashes->width)
        continue;
      m_state.dashFramed = true;
      return RowRange{m_dashes->row, row};
    }
    return std::nullopt;
  }

 private:
  bool Fits(OneDSet& columns, int32_t row) const {
    return CheckSegs(columns, m_cells[row], m_line, m_seedGaps, m_page.farEastPage);
  }
  /// A row without columns at the table's end is dropped when the gaps around it are very unlike: far from
  /// the text beyond, it is a title or a remark; close to that text, it is the short last line of a
  /// paragraph.
  bool IsLoose(int32_t row, int32_t outerGap, int32_t innerGap) const {
    return WideGaps(m_cells[row], m_line) == 0 && (outerGap > 2 * innerGap || innerGap > 2 * outerGap);
  }

  void FindSeed() {
    const int32_t minGap = GetTLThreshold(m_line);
    for (int32_t row = 0; row + 2 < m_count; ++row) {
      const bool runningHead =
          row == 0 && m_matrix[0].bounds.top == m_page.pageRect.top && GapAbove(m_matrix, 1) > 3 * minGap;
      if (runningHead) continue;
      if (!m_dashes) m_dashes = CheckDashSeparator(m_page, m_matrix, row);
      if (WideGaps(m_cells[row], minGap) == 0) continue;
      const OneDSet columns = United(United(m_cells[row], m_cells[row + 1]), m_cells[row + 2]);
      if (const int32_t gaps = WideGaps(columns, minGap); gaps > m_seedGaps) {
        m_seed = row;
        m_seedGaps = gaps;
        m_seedColumns = columns;
      }
    }
  }

  int32_t GrowUp() const {
    constexpr int32_t kFarthestTitle = 150;  // units
    OneDSet columns = m_seedColumns;
    int32_t first = m_seed;
    for (; first > 0; --first) {
      // Heads may have a blank line below them in large type as well; one text alone may be a running head.
      const int32_t farthest =
          m_cells[first - 1].Count() > 1 ? 3 * m_line : std::min(3 * m_line, kFarthestTitle);
      if (GapAbove(m_matrix, first) > farthest && !m_state.manyShortRules) break;
      if (!Fits(columns, first - 1))
        return first < m_seed && IsLoose(first, GapAbove(m_matrix, first), GapAbove(m_matrix, first + 1))
                   ? first + 1
                   : first;
    }
    return first;
  }

  /// Whether a row with cells stands no farther below the text above it than another one before, whatever the
  /// letters between them are.
  bool IsSetAsOthers(int32_t row) const {
    for (int32_t other = m_seed + 1; other < row; ++other)
      if (m_cells[row].Count() > 1 && m_cells[other].Count() > 1 &&
          20 * StepTo(m_matrix, row) <= 21 * StepTo(m_matrix, other))
        return true;
    return false;
  }
  /// An account goes on after any gap, but for a line of text over all its columns.
  bool EndsAtGap(const OneDSet& columns, int32_t row) const {
    constexpr int32_t kAccountRowGap = 60;  // units
    if (GapAbove(m_matrix, row) <= 3 * m_line || IsSetAsOthers(row)) return false;
    if (!m_state.manyShortRules) return true;
    return GapAbove(m_matrix, row) > kAccountRowGap && m_cells[row].Count() == 1 && columns.Count() != 1 &&
           United(columns, m_cells[row]).Count() == 1 &&
           !m_page.rules.RuleRowGap({m_matrix[row - 1].bounds.bottom, m_matrix[row].bounds.top});
  }

  /// Whether a row leaves the first cell empty, and stands no farther below the last one than that below
  /// others.
  bool GoesOnBesideFirst(int32_t row) const {
    constexpr int32_t kSameGap = 3;  // units
    return m_cells[row].Start() > m_seedColumns.GetFirstSegm().end &&
           GapAbove(m_matrix, row) <= GapAbove(m_matrix, row - 1) + kSameGap;
  }

  int32_t GrowDown() const {
    constexpr int32_t kLongTable = 100;  // rows
    OneDSet columns = m_seedColumns;
    int32_t end = m_seed + 1;
    for (; end < m_count && !EndsAtGap(columns, end); ++end) {
      if (Fits(columns, end)) continue;
      // One piece of text may be a heading inside the table: when it is short, or the columns go on below it.
      const bool onePiece = m_cells[end].Count() == 1;
      if (onePiece && m_count > kLongTable && m_cells[end].Size() < m_page.pageRect.Width() / 5) continue;
      if (!onePiece || end + 2 >= m_count) {
        const int32_t last = end - 1;
        const bool ends = last <= m_seed || GoesOnBesideFirst(last) ||
                          !IsLoose(last, GapAbove(m_matrix, end), GapAbove(m_matrix, last));
        return ends ? end : last;
      }
      const int32_t next = m_cells[end + 1].Count(), afterNext = m_cells[end + 2].Count();
      if (std::max(next, afterNext) < 3 && std::min(next, afterNext) < 2) break;
    }
    return end;
  }

  zqWSTPage& m_page;
  const zqLineMatrix& m_matrix;
  int32_t m_count;
  int32_t m_line;
  zqRegionTestState& m_state;
  std::vector<OneDSet> m_cells;  ///< by row

  int32_t m_seed = 0;
  int32_t m_seedGaps = 0;
  OneDSet m_seedColumns;
  std::optional<DashRow> m_dashes;  ///< the first
};

/// A number, or a word with strokes inside: 12/05/2023, RR/BP/01, n/a.
bool IsNumberOrReference(std::string_view text) {
  text = TrimEnd(text, zqCharSpace);
  const size_t stroke = text.find('/');
  const bool parted = stroke != text.npos && stroke > 0 && text.back() != '/';
  return KindOf(text, false) != zqTextKind::kWords ||
         (parted && std::ranges::all_of(text, [](char c) {
            return IsOfCharClass(c, zqCharUpper | zqCharLower | zqCharDigit) || IsOneOf(c, "/-.");
          }));
}

/// Manuals set much in columns that is no table: program text, keys, the heads of a reference, steps.
struct ManualText {
  void Read(const zqWSTLine& row) {
    // Two are listed twice, and weigh so.
    static constexpr std::string_view kCode[] = {
        "QXFixed", "void", "Int32", "QXBool", "// sig field", "=",  "+",  " - ", ">",   "<",   "/", "F1",
        "F2",      "F3",   "F4",    "F5",     "F6",           "F7", "F7", "F9",  "F10", "F11", "F2"};
    for (const zqWSTText& line : row.lines) {
      leaders += HasDotLeader(line.text);
      if (IsNumberOrReference(line.text)) continue;  // its signs are not those of a program
      for (const std::string_view word : kCode) code += Contains(line.text, word);
    }
    for (const std::string_view label : {"Syntax:", "Mode:", "Description:"})
      labels += Contains(row.lines[0].text, label);
    steps += Contains(row.lines[0].text, "Step");
    ++rows;
  }

  bool IsNoTable(const OneDSet& columns, int32_t allRows) const {
    const bool stepList = steps > 1 && columns.Count() == 2 && rows <= 4 * steps && 2 * steps < allRows &&
                          Length(columns.GetSegm(1)) > 10 * Length(columns.GetSegm(0));
    return 3 * code > 2 * allRows || labels == 3 || stepList;
  }

  int32_t rows = 0, leaders = 0, code = 0, labels = 0, steps = 0;
};

std::optional<zqInnerTable> BeWSTableRegion(zqWSTPage& page, const zqLineMatrix& matrix, RowRange block,
                                            int32_t minLineHeight, const zqRegionTestState& state) {
  constexpr int32_t kLongAccount = 15, kVeryLong = 80;  // rows
  zqTextBlock text;
  ManualText words;
  for (int32_t row = block.first; row < block.end; ++row) {
    text.matrix.push_back(matrix[row]);
    if (state.dashFramed && CheckDashSeparator(page, matrix, row)) continue;
    text.xHist += GetLineSegs(matrix[row]);
    for (const zqWSTText& line : matrix[row].lines) text.ySegs += line.rect.YProj();
    words.Read(matrix[row]);
  }
  const OneDSet cells = Covered(text.xHist);
  if (words.IsNoTable(cells, block.Count()) || WideGaps(cells, minLineHeight) == 0) return std::nullopt;

  // The strict test is for short blocks of small text that nothing else speaks for.
  constexpr int32_t kSmallText = 40, kAccountGap = 20;  // units
  const bool led = words.leaders >= 3 && words.leaders >= block.Count() - 1;
  const bool account = state.manyShortRules && minLineHeight >= kAccountGap && block.Count() > kLongAccount;
  const bool strict = !led && !account && minLineHeight <= kSmallText && block.Count() <= kVeryLong;
  const zqTableVerdict verdict = BeRealWSTable(page, text, {.lineHeight = minLineHeight, .remap = strict});
  if (!verdict.isTable) return std::nullopt;
  return zqInnerTable{std::move(text), verdict.columns};
}

zqRect PlaceOfRows(const zqLineMatrix& rows) {
  zqRect place;
  for (const zqWSTLine& row : rows) Grow(place, row.bounds);
  return place;
}

bool IsDrawnOn(zqWSTPage& page, const zqRect& place) {
  return !page.objects.Overlapping(place, zqAnyDiagram | zqTypeImage).empty();
}

/// What a region has for a table from side to side: all, but for the figures that stand beside its rows.
/// Small ones, such as signs, belong to these.
zqSegm RoomFor(zqWSTPage& page, zqCSO& region, const zqRect& rows) {
  zqSegm room = PlaceOf(region).XProj();
  if (MayHoldTable(page, region)) return room;
  for (zqCSO* figure : page.objects.Overlapping(RectOver(rows.YProj(), room), zqAnyDiagram | zqTypeImage)) {
    const zqRect place = PlaceOf(*figure);
    if (place.right < rows.left) room.start = std::max(room.start, place.right + 1);
    if (place.left > rows.right) room.end = std::min(room.end, place.left - 1);
  }
  return room;
}

/// Answers the table's rectangle.
std::optional<zqRect> MarkWSTable(zqWSTPage& page, zqCSO& region, const zqTextBlock& text) {
  const zqSegm rows = Extent(text.ySegs);
  zqRect table = RectOver(PlaceOf(region).YProj(), RoomFor(page, region, PlaceOfRows(text.matrix)));
  if (rows.start == table.top || rows.end != table.bottom) table.bottom = rows.end + 1;
  table.top = rows.start;
  zqCSO* const alone[] = {&region};
  const uint16_t confidence = GetRegionConfidence(alone, 100);
  if (!SplitRegion(page, region, table, rows.start, rows.end)) return std::nullopt;
  CommonMarkWSTable(page, table, confidence);
  return table;
}

/// Takes in a row of headings, each over a cell of the first row, that a rule has left in the region above.
void TakeHeadIn(zqWSTPage& page, zqCSO& region, zqInnerTable& inner) {
  constexpr int32_t kReach = 3;  // lines
  const zqSegm rows = Extent(inner.text.ySegs);
  const OneDSet cells = GetLineSegs(inner.text.matrix.front());
  if (cells.Count() < 3 || GetSegsInRegion(region).y.Start() < rows.start) return;
  const int32_t line = inner.text.matrix.front().height;
  for (zqCSO* above : page.objects.Overlapping(
           RectOver({rows.start - kReach * line, rows.start}, Extent(cells)), zqTypeRegion)) {
    if (above == &region) continue;
    const zqLineMatrix text = CollectTextLines(UprightLines(*above));
    if (text.empty() || text.back().bounds.bottom > rows.start) continue;
    const zqWSTLine& head = text.back();
    const OneDSet titles = GetLineSegs(head);
    if (!StandsOverEach(titles, cells) || !page.rules.AcrossOthogonal(head.bounds.bottom, rows.start, true))
      continue;
    if (text.size() > 1 &&
        !SplitOffText(page, *above, Middle({text[text.size() - 2].bounds.bottom, head.bounds.top}), true))
      return;
    PlaceContainer(region, Enclosing(PlaceOf(region), head.bounds));
    zqCSO* const heir[] = {&region};
    if (!Dissolve(page, *above, heir)) return;
    inner.text.matrix.insert(inner.text.matrix.begin(), head);
    for (const zqWSTText& title : head.lines) inner.text.ySegs += title.rect.YProj();
    return;
  }
}

/// Whether the sentence at the end of a row goes on right below, further to the left than a cell would: it is
/// a text with its label before it.
bool GoesOnAsText(const zqWSTLine& row, const zqWSTLine& next) {
  const zqWSTText &last = *InReadingOrder(row).back(), &first = *InReadingOrder(next).front();
  return row.lines.size() > 1 && next.bounds.top - row.bounds.bottom < row.height &&
         first.rect.left < last.rect.left && first.rect.right > last.rect.left &&
         GoesOnWithSmallLetter(View(WideTextOf(*last.line)), View(WideTextOf(*first.line)));
}

/// The same rows, but for single texts above and below that stand farther off than the rows from each other,
/// as the address in a letter and whom it greets. Heads side by side may have room below them.
RowRange WithoutTextsApart(const zqLineMatrix& matrix, RowRange block, int32_t minLineHeight) {
  const auto place = FindTableRows({matrix.begin() + block.first, matrix.begin() + block.end}, minLineHeight);
  if (!place) return block;
  const auto isHead = [&](int32_t row) {
    const zqRect& own = matrix[row].bounds;
    return matrix[row].lines.size() > 1 || 4 * (own.bottom - matrix[row + 1].bounds.top) > own.Height();
  };
  while (matrix[block.end - 1].bounds.bottom > place->end) --block.end;
  while (matrix[block.first].bounds.top < place->start && !isHead(block.first)) ++block.first;
  return block;
}

/// The parts of equations stand side by side and below each other as cells do.
bool HasEquations(const zqLineMatrix& matrix) {
  return std::ranges::any_of(matrix, [](const zqWSTLine& row) {
    return std::ranges::any_of(row.lines, [](const zqWSTText& text) {
      return text.text.starts_with('=') || text.text.find(" =") != text.text.npos;
    });
  });
}

/// Whether the last row is a text that stands closer to what follows, and looks like no cell: it is the title
/// there.
bool EndsWithNextTitle(const zqLineMatrix& matrix, RowRange block) {
  const int32_t last = block.end - 1;
  if (block.Count() <= 2 || block.end == RowCount(matrix) || matrix[last].lines.size() > 1 ||
      GapAbove(matrix, last) <= GapAbove(matrix, block.end))
    return false;
  const zqWSTText& title = matrix[last].lines[0];
  return std::none_of(matrix.begin() + block.first, matrix.begin() + last, [&](const zqWSTLine& row) {
    return std::ranges::any_of(row.lines, [&](const zqWSTText& cell) { return LookAlike(title, cell); });
  });
}

/// Finds the columns that a few wide cells hide, and the rows whose cells wrap.
void RefineGrid(zqWSTPage& page, const zqLineMatrix& matrix, zqTableLayout& table) {
  if (table.rows.Count() != RowCount(matrix)) return;
  const zqHistogram hist = MapHistFromLineArray(matrix);
  const int32_t known = table.columns.Count();
  for (int32_t level = std::min(table.rows.Count() / 3, 4); level >= 1; --level) {
    const OneDSet stacked = HackHistogram(hist, level);
    if (stacked.Count() == known) break;
    if (stacked.Count() < known) continue;
    table.columns = WithWholeCells(stacked, matrix);
    table.regrouped = true;
  }
  if (const auto rowGap = NeedRegroupYSegs(page.rules, matrix, hist, table))
    table.rows.CloseSmallGaps(*rowGap - 1);
}

}  // namespace

bool MakeInnerTable(zqWSTPage& page, zqCSO& region, const zqLineMatrix& matrix, int32_t gapCount,
                    int32_t minLineHeight, zqRegionTestState& state) {
  auto block = BlockSearch(page, matrix, minLineHeight, state).NeedToSplit(gapCount);
  if (!block) return false;
  if (!state.dashFramed) *block = WithoutTextsApart(matrix, *block, minLineHeight);
  if (EndsWithNextTitle(matrix, *block)) --block->end;
  while (block->Count() > 1 && block->end < RowCount(matrix) &&
         GoesOnAsText(matrix[block->end - 1], matrix[block->end]))
    --block->end;
  block->end = EndWithDetails(matrix, block->first, block->end);
  const auto found = BeWSTableRegion(page, matrix, *block, minLineHeight, state);
  if (found) CutOutTable(page, region, *found, minLineHeight);
  if (found || state.dashFramed || HasEquations(matrix)) return found.has_value();
  // Rows that are no table say nothing of those above and below them, but where a line of text parts these.
  const auto isText = [](const zqWSTLine& row) { return row.lines.size() == 1; };
  const auto isAmong = [&](auto first, auto end) {
    return MakeInnerTable(page, region, {first, end}, gapCount, minLineHeight, state);
  };
  const auto first = matrix.begin() + block->first, end = matrix.begin() + block->end;
  return isAmong(matrix.begin(), std::find_if(std::reverse_iterator(first), matrix.rend(), isText).base()) ||
         isAmong(std::find_if(end, matrix.end(), isText), matrix.end());
}

void CutOutTable(zqWSTPage& page, zqCSO& region, zqInnerTable inner, int32_t minLineHeight) {
  zqLineMatrix& rows = inner.text.matrix;
  // "Programme:" leads to the rows, and is none of them.
  if (rows.size() > 2 && rows[0].lines.size() == 1 &&
      TrimEnd(rows[0].lines[0].text, zqCharSpace).ends_with(':')) {
    inner.text.ySegs -= zqSegm(rows[0].bounds.top, rows[1].bounds.top - 1);
    rows.erase(rows.begin());
  }
  TakeHeadIn(page, region, inner);
  TakeTurnedHeadsIn(region, inner.text);
  const auto rect = MarkWSTable(page, region, inner.text);
  if (!rect) return;
  zqTableLayout table{*rect, inner.columns, inner.text.ySegs, minLineHeight};
  table.rowsAreKnown = inner.rowsAreKnown;
  RuleTable(page, inner.text.matrix, table);
}

void RuleTable(zqWSTPage& page, const zqLineMatrix& matrix, zqTableLayout table) {
  if (!table.rowsAreKnown) RefineGrid(page, matrix, table);
  AnalyzeWSTable(page, matrix, table);
}

void CutOutTables(zqWSTPage& page, const std::function<std::optional<zqInnerTable>(zqCSO&)>& findIn) {
  std::unordered_set<uint32_t> regions, tables;  // that have had their turn, and by their first line
  const auto cutOneOut = [&](zqCSO* region) {
    if (!regions.insert(region->m_serial).second || !MayHoldTableAmidFigures(page, *region)) return false;
    const auto table = findIn(*region);
    if (table && IsDrawnOn(page, PlaceOfRows(table->text.matrix)) && !MayHoldTable(page, *region))
      return false;
    if (!table || !tables.insert(table->text.matrix.front().lines.front().line->m_serial).second)
      return false;
    CutOutTable(page, *region, *table, table->text.minLineHeight);
    return true;
  };
  while (std::ranges::any_of(page.objects.Blocks(zqTypeRegion), cutOneOut)) {
  }
}

zqRegion* SplitRegion(zqWSTPage& page, zqCSO& region, const zqRect& rect, int32_t top, int32_t bottom) {
  const zqRect old = PlaceOf(region);
  std::vector<zqRect> parts{rect};
  if (top > old.top) parts.insert(parts.begin(), RectOver({old.top, top - 1}, old.XProj()));
  const size_t middle = parts.size() - 1;
  if (bottom > 0 && bottom < old.bottom) parts.push_back(RectOver({bottom + 1, old.bottom}, old.XProj()));
  const std::vector<zqCSO*> made = CutUp(page, region, parts);
  if (made.empty()) return nullptr;
  auto* const own = static_cast<zqRegion*>(made[middle]);
  page.source.SetConfidence(*own, 100);
  return own;
}

}  // namespace wst
