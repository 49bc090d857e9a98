#include "ks/tables/cells/ruled_heads.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "foundation/letter_case.h"
#include "foundation/onedset.h"
#include "ks/cleanup/ruling_lines/beam.h"
#include "ks/common/amounts.h"
#include "ks/common/dates.h"
#include "ks/common/geometry.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/tables/heads/cell_looks.h"
#include "ks/tables/table_content.h"
#include "model/struct_data_records.h"
#include "model/table.h"
#include "model/table_cell.h"
#include "model/text_line.h"

namespace {

bool HasContent(const zqTableCell& cell) { return cell.FirstKid(true) != nullptr; }

zqRect TextOf(zqCSO& object) {
  zqRect text;
  for (zqTextLine* line : zqLinesOf(object)) text.Enclose(VisibleRectOf(*line));
  return text;
}

/// A row as the finder has made it, which may be a line of text only.
struct PrintedRow {
  zqTableRow* object;
  std::vector<zqTableCell*> cells;
  zqRect text;  ///< around it; not valid without
};

std::vector<PrintedRow> PrintedRowsOf(zqTable& table) {
  std::vector<PrintedRow> rows;
  for (zqTableRow* object : RowsUnder(table)) rows.push_back({object, CellsUnder(*object), TextOf(*object)});
  return rows;
}

/// The lines that are drawn across the table, or a part of it, from top to bottom.
std::vector<zqRect> RulesAcross(const zqRect& table) {
  std::vector<zqRect> rules;
  for (const zqBeam& beam : BeamsOf(PageBeams()))
    if (!beam.disabled && beam.horizontal && !beam.vertical && RectsOverlap(beam.rect, table) &&
        (beam.type & (zqBeamVirtual | zqBeamBackground | zqBeamLineThrough)) == 0)
      rules.push_back(beam.rect);
  std::ranges::sort(rules, {}, &zqRect::top);
  return rules;
}

/// A column of values.
struct ValueColumn {
  int32_t first;  ///< column of the grid
  int32_t start;  ///< where that begins
  zqRect text{};  ///< around what stands in it alone
  int32_t numbers = 0, words = 0;
};

/// Where the columns of the grid begin.
std::vector<int32_t> SlotsOf(const std::vector<PrintedRow>& rows, size_t count) {
  std::vector<int32_t> starts(count, zqUnsetCoord);
  for (const PrintedRow& row : rows)
    for (const zqTableCell* cell : row.cells)
      if (const auto slot = static_cast<size_t>(cell->m_colIndex);
          slot < count && starts[slot] == zqUnsetCoord)
        starts[slot] = cell->m_visRect.left;
  return starts;
}

/// Whether a line is drawn down the table there.
bool IsRuledAt(int32_t x, const zqRect& table) {
  constexpr int32_t kReach = 8;  // units
  for (const zqBeam& beam : BeamsOf(PageBeams()))
    if (!beam.disabled && beam.vertical && !beam.horizontal && (beam.type & zqBeamVirtual) == 0 &&
        segm::Overlap(beam.rect.YProj(), table.YProj()) && beam.rect.XProj().DistFrom(x) <= kReach)
      return true;
  return false;
}

/// What the table has columns for below its head. Two that have no text beside each other in any row are one.
std::vector<ValueColumn> ValueColumnsOf(const std::vector<PrintedRow>& rows, size_t head, size_t count,
                                        const zqRect& table) {
  const std::vector<int32_t> starts = SlotsOf(rows, count);
  const auto slotOf = [&](zqTableCell& cell, const zqRect& text) {
    auto slot = static_cast<size_t>(cell.m_colIndex);
    const size_t end = std::min(count, slot + static_cast<size_t>(std::max(cell.m_colSpan, 1)));
    while (slot + 1 < end && text.IsValid() && starts[slot + 1] != zqUnsetCoord &&
           starts[slot + 1] <= segm::Middle(text.XProj()))
      ++slot;
    return slot;
  };
  std::vector<std::vector<zqTableCell*>> texts;  // by rows, at the slots of their middles
  for (size_t i = head; i < rows.size(); ++i) {
    std::vector<zqTableCell*>& row = texts.emplace_back(count);
    for (zqTableCell* cell : rows[i].cells) {
      if (cell->m_rowSpan > 1) return {};
      if (HasContent(*cell)) row[slotOf(*cell, TextOf(*cell))] = cell;
    }
  }
  // Names of the head that have no other below them stand each over a column, too. One that breaks off goes
  // on elsewhere.
  std::vector<zqTableCell*> names(count);
  std::vector<zqSegm> named;
  for (size_t i = head; i-- > 0;) {
    for (zqTableCell* cell : rows[i].cells) {
      const auto isBelow = [&](const zqSegm& name) { return segm::Overlap(name, cell->m_visRect.XProj()); };
      if (!HasContent(*cell) || std::ranges::any_of(named, isBelow) || EndsInWord(View(WideTextOf(*cell))))
        continue;
      const zqRect text = TextOf(*cell);
      named.push_back(text.XProj());
      names[slotOf(*cell, text)] = cell;
    }
  }
  texts.insert(texts.begin(), std::move(names));
  std::vector<ValueColumn> columns;
  std::vector<bool> filled(texts.size());  // in the column so far
  std::vector<size_t> columnAt(count);
  for (size_t slot = 0; slot < count; ++slot) {
    bool own = slot == 0 || IsRuledAt(starts[slot], table);
    for (size_t i = 0; i < texts.size(); ++i) own |= filled[i] && texts[i][slot];
    if (own) {
      columns.push_back({static_cast<int32_t>(slot), starts[slot]});
      std::fill(filled.begin(), filled.end(), false);
    }
    for (size_t i = 0; i < texts.size(); ++i)
      if (texts[i][slot]) filled[i] = true;
    columnAt[slot] = columns.size() - 1;
  }

  // The fullest rows tell best where columns stand, and the head where they are empty.
  std::rotate(texts.begin(), texts.begin() + 1, texts.end());
  std::ranges::stable_sort(texts.begin(), texts.end() - 1, std::greater<>(), [](const auto& row) {
    return std::ranges::count_if(row, [](const zqTableCell* cell) { return cell != nullptr; });
  });
  for (const auto& row : texts) {
    for (size_t slot = 0; slot < count; ++slot) {
      ValueColumn& column = columns[columnAt[slot]];
      if (!row[slot] || (&row == &texts.back() && column.text.IsValid())) continue;
      const zqRect text = TextOf(*row[slot]);
      const auto isOver = [&](const ValueColumn& other) {
        return &other != &column && other.text.IsValid() && segm::Overlap(other.text.XProj(), text.XProj());
      };
      if (!text.IsValid() || std::ranges::any_of(columns, isOver)) continue;
      column.text.Enclose(text);
      const bool words = HasLetter(View(WideTextOf(*row[slot])));
      ++(words ? column.words : column.numbers);
    }
  }
  return columns;
}

/// A cell, and the columns of values that it is to cover.
struct Place {
  zqTableCell* cell;
  int32_t first, end;
};

/// Texts cover the columns in which they stand, and empty cells what is left. A place without a cell is a
/// hole, which needs one.
std::vector<Place> PlacesIn(const PrintedRow& row, const std::vector<ValueColumn>& columns) {
  const auto columnOf = [&](int32_t slot) {
    const auto next = std::ranges::upper_bound(columns, slot, {}, &ValueColumn::first);
    return static_cast<int32_t>(next - columns.begin()) - 1;
  };
  const bool isTitle = std::ranges::count_if(row.cells, [](auto* cell) { return HasContent(*cell); }) == 1;
  std::vector<bool> taken(columns.size());
  std::vector<Place> places;
  const auto trim = [&](Place& place, auto isFree) {
    while (place.first < place.end && !isFree(static_cast<size_t>(place.first))) ++place.first;
    while (place.first < place.end && !isFree(static_cast<size_t>(place.end - 1))) --place.end;
  };
  for (const bool withText : {true, false}) {
    for (zqTableCell* cell : row.cells) {
      if (HasContent(*cell) != withText) continue;
      Place place{cell, columnOf(cell->m_colIndex),
                  columnOf(cell->m_colIndex + std::max(cell->m_colSpan, 1) - 1) + 1};
      trim(place, [&](size_t column) { return !taken[column]; });
      if (withText && !isTitle && place.end > place.first + 1) {
        const zqRect text = TextOf(*cell);
        Place reached = place;
        trim(reached, [&](size_t column) {
          return columns[column].text.IsValid() && segm::Overlap(columns[column].text.XProj(), text.XProj());
        });
        if (reached.first < reached.end) place = reached;
      }
      std::fill(taken.begin() + place.first, taken.begin() + place.end, true);
      places.push_back(place);
    }
  }
  for (int32_t column = 0; column < std::ssize(columns); ++column)
    if (!taken[static_cast<size_t>(column)]) places.push_back({nullptr, column, column + 1});
  std::ranges::sort(places, {}, &Place::first);
  return places;
}

/// A name that columns have in common, or that of one.
struct Name {
  int32_t firstColumn, endColumn;
  int32_t firstRow, endRow;
  std::vector<zqTextLine*> lines{};
};

/// Whether it is a dash, as accounts write where there is no amount, be it behind a currency sign.
bool IsMissingAmount(std::wstring_view text) {
  const auto isPart = [](wchar_t c) { return IsWideDash(c) || IsCurrencySign(c) || IsWideBlank(c); };
  return std::ranges::all_of(text, isPart) && std::ranges::count_if(text, IsWideDash) == 1;
}

/// Whether one of several lines is a number, and no date or reference to a note, as "(3)", or a dash instead:
/// then there is a row of values among them.
bool HoldsValue(const std::vector<zqTextLine*>& lines) {
  return lines.size() > 1 && std::ranges::any_of(lines, [](const zqTextLine* line) {
           const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(*line));
           const bool isYear =
               text.length() == 4 && (View(text).starts_with(L"19") || View(text).starts_with(L"20"));
           const bool isDay = IsDay(View(text)) || std::ranges::count(View(text), L'/') == 2;
           return IsMissingAmount(View(text)) ||
                  (!isYear && !isDay && !View(text).starts_with(L'(') &&
                   std::ranges::any_of(View(text), IsWideDigit) && !HasLetter(View(text)));
         });
}

std::optional<uint32_t> FontOfLine(zqTextLine& line) {
  zqFontData font;
  return line.GetDominantFont(&font) ? std::optional(font.fontIndex) : std::nullopt;
}

/// The head of one table while it is mended. It looks for the lines, columns and names first, and changes
/// nothing until it has a place for every text; then the rows of the finder give way to its own.
class RuledHead {
 public:
  explicit RuledHead(zqTable& table) : m_table(table), m_rows(PrintedRowsOf(table)) {}

  bool Mend() {
    if (!(FindFoot(true) && FindHeadAboveFoot()) && !(FindFoot(false) && FindHeadAboveFoot()) &&
        !(FindFootInPieces() && FindHeadAboveFoot()))
      return false;
    for (size_t i = m_head; i < m_rows.size(); ++i)
      if (!PutInPlace(m_rows[i])) return false;
    return MakeHead();
  }

 private:
  /// Between the lines of a row's text and those of the row above.
  std::optional<zqSegm> GapAbove(size_t row) const {
    const zqRect &above = m_rows[row - 1].text, &own = m_rows[row].text;
    if (!above.IsValid() || !own.IsValid()) return std::nullopt;
    return zqSegm(segm::Middle(above.YProj()), segm::Middle(own.YProj()));
  }

  /// The first line that is drawn right across the table, or else from the names above it to the end: the
  /// names of rows may have no head.
  bool FindFoot(bool across) {
    const zqRect table = VisibleRectOf(m_table);
    m_rules = RulesAcross(table);
    zqRect names;  // all above
    for (size_t i = 1; i + 1 < m_rows.size() && i <= kMostRows; ++i) {
      const std::optional<zqSegm> between = GapAbove(i);
      if (!between) continue;
      names.Enclose(m_rows[i - 1].text);
      const auto isUnderAll = [&](const zqRect& r) {
        return across ? 10 * int64_t{r.Width()} >= 9 * int64_t{table.Width()}
                      : std::min(names.left - r.left, r.right - table.right) >= -kOneStorey;
      };
      const auto rule = std::ranges::find_if(
          m_rules, [&](const zqRect& r) { return between->IsValInside(r.top) && isUnderAll(r); });
      if (rule == m_rules.end()) continue;
      m_head = i;
      m_foot = rule->top;
      return true;
    }
    return false;
  }

  /// Accounts draw that line in pieces, one below the name of each column. There are fewer below the names
  /// that columns have in common, and as many above the sums.
  bool FindFootInPieces() {
    const zqRect table = VisibleRectOf(m_table);
    m_rules = RulesAcross(table);
    zqRect names;  // all above
    int32_t most = 1;
    for (size_t i = 1; i + 1 < m_rows.size() && i <= kMostRows; ++i) {
      const std::optional<zqSegm> between = GapAbove(i);
      if (!between) continue;
      names.Enclose(m_rows[i - 1].text);
      const auto first =
          std::ranges::find_if(m_rules, [&](const zqRect& r) { return between->IsValInside(r.top); });
      OneDSet pieces;
      for (auto rule = first; rule != m_rules.end() && rule->top - first->top <= kOneStorey; ++rule)
        pieces += rule->XProj();
      if (pieces.Count() <= most ||
          std::min(names.left - pieces.Start(), pieces.End() - table.right) < -kOneStorey)
        continue;
      most = pieces.Count();
      m_head = i;
      m_foot = first->top;
    }
    return most > 1;
  }

  /// The first rows of values may have no line above them.
  bool FindHeadAboveFoot() {
    while (!FindHead()) {
      if (--m_head == 0) return false;
      m_foot = segm::Middle({m_rows[m_head - 1].text.bottom,
                             std::max(m_rows[m_head - 1].text.bottom, m_rows[m_head].text.top)});
    }
    return true;
  }

  bool FindHead() {
    m_names.clear();
    m_columns.clear();
    m_fontsBelow.clear();
    for (size_t i = m_head; i < m_rows.size(); ++i)
      for (zqTextLine* line : zqLinesOf(*m_rows[i].object))
        if (const auto font = FontOfLine(*line)) m_fontsBelow.insert(*font);
    return FindRules() && FindColumns() && FindNames() && FillNames() && IsWorthIt() && HasPlaceForAll();
  }

  /// Those that are drawn under a part of the head.
  bool FindRules() {
    int32_t firstLine = m_foot;
    for (zqTextLine* line : zqLinesOf(*m_rows[0].object))
      firstLine = std::min(firstLine, segm::Middle(VisibleRectOf(*line).YProj()));
    std::erase_if(m_rules, [&](const zqRect& r) { return r.top >= m_foot || r.top < firstLine; });
    return std::ranges::all_of(m_rows.begin(), m_rows.begin() + static_cast<std::ptrdiff_t>(m_head),
                               [&](const PrintedRow& row) { return HoldsLinesAlone(row); });
  }

  bool HoldsLinesAlone(const PrintedRow& row) const {
    return std::ranges::all_of(row.cells,
                               [&](zqTableCell* cell) {
                                 return cell->m_rowIndex + std::max(cell->m_rowSpan, 1) <=
                                            static_cast<int32_t>(m_head) &&
                                        zqAllKids(*cell).size() == zqKids(*cell, zqTypeTextLine).size();
                               }) &&
           zqAllKids(*row.object).size() == row.cells.size();
  }

  bool FindColumns() {
    m_columns = ValueColumnsOf(m_rows, m_head, m_table.NumCols(), VisibleRectOf(m_table));
    if (m_columns.size() < 2) return false;
    return std::ranges::all_of(m_columns, [](const ValueColumn& column) { return column.text.IsValid(); });
  }

  /// The columns whose middles a line reaches.
  std::pair<int32_t, int32_t> ColumnsBelow(const zqRect& rule) const {
    const auto isBelow = [&](const ValueColumn& c) {
      return rule.XProj().IsValInside(segm::Middle(c.text.XProj()));
    };
    const auto first = std::ranges::find_if(m_columns, isBelow);
    const auto end = std::find_if_not(first, m_columns.end(), isBelow);
    return {static_cast<int32_t>(first - m_columns.begin()), static_cast<int32_t>(end - m_columns.begin())};
  }

  /// Lines that are as short as a column part nothing, if there are no longer ones beside them.
  void DropShortRules() {
    std::vector<zqRect> kept;
    for (size_t i = 0, next; i < m_rules.size(); i = next) {
      bool common = false;
      for (next = i; next < m_rules.size() && m_rules[next].top - m_rules[i].top <= kOneStorey; ++next) {
        const auto [first, end] = ColumnsBelow(m_rules[next]);
        common |= end > first + 1;
      }
      if (common) kept.insert(kept.end(), m_rules.begin() + i, m_rules.begin() + next);
    }
    m_rules = std::move(kept);
  }

  /// The lines of the head: those above the last one, and those beside it. A finder may have one row for
  /// both.
  std::pair<std::vector<zqTextLine*>, std::vector<zqTextLine*>> LinesOfHead() const {
    std::vector<zqTextLine*> above, last;
    for (size_t i = 0; i < m_head; ++i)
      std::ranges::copy(zqLinesOf(*m_rows[i].object), std::back_inserter(above));
    const auto middleOf = [](zqTextLine* line) { return segm::Middle(VisibleRectOf(*line).YProj()); };
    const auto lowest = std::ranges::max_element(above, {}, middleOf);
    if (lowest == above.end()) return {};
    const int32_t top = VisibleRectOf(**lowest).top;
    const auto isLast = [&](zqTextLine* line) { return middleOf(line) > top; };
    std::ranges::copy_if(above, std::back_inserter(last), isLast);
    std::erase_if(above, isLast);
    return {above, last};
  }

  /// The names in the last line of the head, by columns. None where one stands over several.
  std::vector<zqTextLine*> LastNames(const std::vector<zqTextLine*>& lines) const {
    std::vector<zqTextLine*> names(m_columns.size());
    for (zqTextLine* line : lines) {
      const auto isBelow = [&](const ValueColumn& column) {
        return segm::Overlap(column.text.XProj(), VisibleRectOf(*line).XProj());
      };
      const auto column = std::ranges::find_if(m_columns, isBelow);
      if (column == m_columns.end() || std::any_of(column + 1, m_columns.end(), isBelow)) return {};
      zqTextLine*& name = names[static_cast<size_t>(column - m_columns.begin())];
      if (std::exchange(name, line)) return {};
    }
    return names;
  }

  /// Whether each group of so many columns, from the first one on, has a name of its own over its middle. One
  /// that is nearer to a single name below is the beginning of that.
  bool HaveCommonNames(std::vector<zqTextLine*> above, const std::vector<zqTextLine*>& below, size_t first,
                       size_t size) const {
    std::erase_if(above,
                  [&](zqTextLine* line) { return VisibleRectOf(*line).right <= m_columns[first].text.left; });
    if (above.size() != (below.size() - first) / size) return false;
    const auto middleOf = [](zqTextLine* line) { return segm::Middle(VisibleRectOf(*line).XProj()); };
    std::ranges::sort(above, {}, middleOf);
    std::set<std::wstring> texts;
    for (size_t i = 0; i < above.size(); ++i) {
      const size_t start = first + i * size;
      const int32_t name = middleOf(above[i]);
      const int32_t apart =
          std::abs(name - segm::Middle({m_columns[start].text.left, m_columns[start + size - 1].text.right}));
      for (size_t k = 0; k < size; ++k)
        if (2 * k + 1 != size && std::abs(name - middleOf(below[start + k])) <= apart) return false;
      if (!texts.emplace(View(Trimmed(WideTextOf(*above[i])))).second) return false;
    }
    return true;
  }

  /// Where the same names come again and again, those above tell them apart, also without a line between.
  /// They are taken for underlined.
  void RuleOffCommonNames() {
    const auto [above, last] = LinesOfHead();
    if (above.empty()) return;
    const std::vector<zqTextLine*> names = LastNames(last);
    const auto isSame = [](zqTextLine* a, zqTextLine* b) {
      return a && b && View(Trimmed(WideTextOf(*a))) == View(Trimmed(WideTextOf(*b)));
    };
    for (size_t first = 0; first + 4 <= names.size(); ++first) {
      for (size_t size = 2; first + 2 * size <= names.size(); ++size) {
        const auto start = names.begin() + static_cast<std::ptrdiff_t>(first);
        if ((names.size() - first) % size != 0 ||
            !std::equal(start + static_cast<std::ptrdiff_t>(size), names.end(), start, isSame) ||
            !HaveCommonNames(above, names, first, size))
          continue;
        const auto bottomOf = [](zqTextLine* line) { return VisibleRectOf(*line).bottom; };
        const auto topOf = [](zqTextLine* line) { return VisibleRectOf(*line).top; };
        const int32_t end = bottomOf(*std::ranges::max_element(above, {}, bottomOf));
        const int32_t y =
            segm::Middle({end, std::max(end, topOf(*std::ranges::min_element(last, {}, topOf)))});
        for (size_t i = first; i < names.size(); i += size)
          m_rules.push_back({y, y, m_columns[i].text.left, m_columns[i + size - 1].text.right});
        return;
      }
    }
  }

  /// Each storey but the last ends with the lines under its names.
  bool FindNames() {
    DropShortRules();
    if (m_rules.empty()) RuleOffCommonNames();
    std::vector<int32_t> storeyOf(m_columns.size());  // below what has been found
    int32_t storey = 0;
    for (size_t i = 0; i < m_rules.size(); ++i) {
      if (i == 0 || m_rules[i].top - m_rules[i - 1].top > kOneStorey) ++storey;
      const auto [first, end] = ColumnsBelow(m_rules[i]);
      if (first == end || end - first == std::ssize(m_columns)) return false;
      const int32_t top = storeyOf[static_cast<size_t>(first)];
      for (int32_t column = first; column < end; ++column)
        if (top == storey || std::exchange(storeyOf[static_cast<size_t>(column)], storey) != top)
          return false;
      m_names.push_back({first, end, top, storey});
    }
    m_storeys = storey + 1;
    m_common = m_names.size();
    for (int32_t column = 0; column < std::ssize(m_columns); ++column)
      m_names.push_back({column, column + 1, storeyOf[static_cast<size_t>(column)], m_storeys});
    return true;
  }

  /// The name that a line belongs to: that above the first rule below it, or that of its column.
  Name* NameOf(const zqRect& line) {
    const int32_t x = segm::Middle(line.XProj()), y = segm::Middle(line.YProj());
    for (size_t i = 0; i < m_common; ++i)
      if (m_rules[i].top > y && m_rules[i].XProj().IsValInside(x)) return &m_names[i];
    int32_t most = 0, touched = 0;
    Name* name = nullptr;
    const auto apart = [&](const ValueColumn& column) {
      return std::abs(int64_t{segm::Middle(column.text.XProj())} - x);
    };
    for (size_t i = 0; i < m_columns.size(); ++i) {
      const zqSegm text = m_columns[i].text.XProj();
      const int32_t shared = std::max(line.XProj().OverlapSize(text), 0);
      touched += 2 * shared > segm::Length(text);
      if (shared > most) most = shared, name = &m_names[m_common + i];
    }
    if (touched > 1) return nullptr;
    const auto nearest = std::ranges::min_element(m_columns, {}, apart);
    return name ? name : &m_names[m_common + static_cast<size_t>(nearest - m_columns.begin())];
  }

  bool FillNames() {
    for (size_t i = 0; i < m_head; ++i) {
      for (zqTextLine* line : zqLinesOf(*m_rows[i].object)) {
        Name* name = NameOf(VisibleRectOf(*line));
        if (!name) return false;
        name->lines.push_back(line);
      }
    }
    if (EndsInValues() ||
        std::ranges::any_of(m_names, [](const Name& name) { return HoldsValue(name.lines); }))
      return false;
    // A line without a name above it is no part of the head, such as one above a sum.
    return std::ranges::none_of(m_names.begin(), m_names.begin() + static_cast<std::ptrdiff_t>(m_common),
                                [](const Name& name) { return name.lines.empty(); });
  }

  /// Whether all names begin in the first row, and that of the first column has no more. Of only two columns
  /// the second may have a text.
  bool AreWrapped() const {
    const auto beginsAbove = [&](const Name& name) {
      return !name.lines.empty() && RectsOverlap(VisibleRectOf(*name.lines.front()), m_rows[0].text);
    };
    return m_names.size() > 2 && m_names.front().lines.size() == 1 &&
           std::ranges::all_of(m_names, beginsAbove);
  }
  /// Whether a line is set in letters that nothing below the head has.
  bool IsInOwnLetters(zqTextLine* line) const {
    const std::optional<uint32_t> font = FontOfLine(*line);
    return font && !m_fontsBelow.contains(*font);
  }

  /// Whether all names end in the last row, in letters of their own. A sheet sets names so, and leaves out
  /// that of the numbers before its own.
  bool EndBelow() const {
    return std::ranges::all_of(m_names, [&](const Name& name) {
      return name.lines.empty()
                 ? &name == &m_names.front()
                 : std::ranges::all_of(name.lines, [&](zqTextLine* line) { return IsInOwnLetters(line); }) &&
                       RectsOverlap(VisibleRectOf(*name.lines.back()), m_rows[m_head - 1].text);
    });
  }

  /// Whether below each name in letters of its own stands one in those of the values: then it is a row of
  /// them.
  bool EndsInValues() const {
    return std::ranges::all_of(m_names, [&](const Name& name) {
      return name.lines.size() > 1 && IsInOwnLetters(name.lines.front()) &&
             !IsInOwnLetters(name.lines.back());
    });
  }

  /// Where no line tells that the rows above are names, the numbers below do, or their own look.
  bool IsWorthIt() const {
    if (m_common > 0) return true;
    const auto wraps = [](const Name& name) { return name.lines.size() > 1; };
    if (m_head == 1 || std::ranges::none_of(m_names, wraps)) return false;
    if (EndBelow() ||
        (AreWrapped() && (head_cells::FirstRowStandsOut(m_table) || IsFirstRowRuledOff(m_table))))
      return true;
    const auto overNumbers =
        std::count_if(m_columns.begin() + 1, m_columns.end(),
                      [](const ValueColumn& column) { return column.numbers > column.words; });
    return 2 * overNumbers >= std::ssize(m_columns);
  }

  /// Whether each text below the head keeps a cell of its own.
  bool HasPlaceForAll() const {
    return std::all_of(m_rows.begin() + static_cast<std::ptrdiff_t>(m_head), m_rows.end(),
                       [&](const PrintedRow& row) {
                         return std::ranges::none_of(PlacesIn(row, m_columns), [](const Place& place) {
                           return place.first == place.end && HasContent(*place.cell);
                         });
                       });
  }

  /// Where the grid has it, if that is between the texts of two columns.
  int32_t LineBefore(int32_t column) const {
    const zqRect table = VisibleRectOf(m_table);
    if (column == 0) return table.left;
    if (column == std::ssize(m_columns)) return table.right;
    const ValueColumn &a = m_columns[static_cast<size_t>(column) - 1],
                      &b = m_columns[static_cast<size_t>(column)];
    return a.text.right <= b.text.left ? std::clamp(b.start, a.text.right, b.text.left) : b.text.left;
  }

  bool PutInPlace(const PrintedRow& row) const {
    const zqRect extent = VisibleRectOf(*row.object);
    zqCSO* before = nullptr;
    for (const Place& place : PlacesIn(row, m_columns)) {
      zqTableCell* cell = place.cell;
      if (place.first == place.end) {
        zqCSO::Delete(cell, false);
        continue;
      }
      if (!cell)
        cell = before ? zqPlace(std::make_unique<zqTableCell>(), *before, &zqCSO::InsertAfter)
                      : zqPlace(std::make_unique<zqTableCell>(), *row.object, &zqCSO::Prepend);
      if (!cell) return false;
      cell->m_colSpan = place.end - place.first;
      PlaceContainer(*cell, {extent.top, extent.bottom, LineBefore(place.first), LineBefore(place.end)});
      before = cell;
    }
    return true;
  }

  bool MakeHead() {
    std::vector<int32_t> tops{VisibleRectOf(m_table).top};
    for (size_t i = 0; i < m_common; ++i)
      if (m_names[i].endRow == std::ssize(tops)) tops.push_back(m_rules[i].top);
    tops.push_back(m_foot);
    for (int32_t storey = 0; storey < m_storeys; ++storey) {
      auto* row = zqPlace(std::make_unique<zqTableRow>(), *m_rows[0].object, &zqCSO::InsertBefore);
      if (!row) return false;
      std::vector<Name*> names;
      for (Name& name : m_names)
        if (name.firstRow == storey) names.push_back(&name);
      std::ranges::sort(names, {}, &Name::firstColumn);
      for (Name* name : names) {
        auto* cell = zqPlace(std::make_unique<zqTableCell>(), *row, &zqCSO::Append);
        if (!cell) return false;
        cell->m_colSpan = name->endColumn - name->firstColumn;
        cell->m_rowSpan = name->endRow - name->firstRow;
        PlaceContainer(*cell,
                       {tops[static_cast<size_t>(name->firstRow)], tops[static_cast<size_t>(name->endRow)],
                        LineBefore(name->firstColumn), LineBefore(name->endColumn)});
        for (zqTextLine* line : name->lines)
          if (!cell->Append(line)) return false;
      }
      row->CalculateBounds(false, zqDefaultShift);
    }
    for (size_t i = 0; i < m_head; ++i) {
      for (zqTableCell* cell : m_rows[i].cells) zqCSO::Delete(cell, false);
      zqCSO::Delete(m_rows[i].object, false);
    }
    return true;
  }

  static constexpr int32_t kOneStorey = 25;  // units: half a small line
  static constexpr size_t kMostRows = 10;    // of a head

  zqTable& m_table;
  std::vector<PrintedRow> m_rows;
  size_t m_head = 0;            ///< how many rows it has
  int32_t m_foot = 0;           ///< the line below it
  std::vector<zqRect> m_rules;  ///< under a part of it
  std::vector<ValueColumn> m_columns;
  std::set<uint32_t> m_fontsBelow;  ///< of the values
  std::vector<Name> m_names;        ///< first those above the rules, in their order, then one for each column
  size_t m_common = 0;
  int32_t m_storeys = 1;
};

}  // namespace

bool MendRuledHead(zqTable& table) {
  return table.Orientation(false) == zqOrientUpright && table.WritingMode() == zqWriteLrTb &&
         RuledHead(table).Mend();
}

namespace {

/// For each row but the last, whether a line across most of the table parts its text from the next one's.
std::vector<bool> RuledOffRowsOf(const zqTable& table, const std::vector<PrintedRow>& rows) {
  const std::vector<zqRect> rules = RulesAcross(table.m_visRect);
  std::vector<bool> found;
  for (size_t i = 0; i + 1 < rows.size(); ++i) {
    const zqRect &above = rows[i].text, &below = rows[i + 1].text;
    int32_t length = 0;
    for (const zqRect& rule : rules)
      if (above.IsValid() && below.IsValid() && rule.top >= above.bottom && rule.bottom <= below.top)
        length = std::max(length, rule.Width());
    found.push_back(2 * int64_t{length} > table.m_visRect.Width());
  }
  return found;
}

/// One of four rows may have a line, too, as totals have.
bool IsHeadRuledOff(const std::vector<bool>& ruledOff, size_t last) {
  constexpr std::ptrdiff_t kFewest = 4;
  if (last >= ruledOff.size() || !ruledOff[last]) return false;
  const auto others =
      std::count(ruledOff.begin() + static_cast<std::ptrdiff_t>(last) + 1, ruledOff.end(), true);
  return ruledOff.size() > 1 && kFewest * others <= std::ssize(ruledOff) - 1;
}

}  // namespace

bool IsFirstRowRuledOff(zqTable& table) {
  if (table.Orientation(false) != zqOrientUpright) return false;
  const std::vector<PrintedRow> rows = PrintedRowsOf(table);
  const std::vector<bool> ruledOff = RuledOffRowsOf(table, rows);
  const auto isNamed = [](const PrintedRow& row) {
    return !row.cells.empty() && HasContent(*row.cells.front());
  };
  // The rest of names that wrap may have a row of its own, with nothing below the first.
  size_t head = 0;
  while (head + 2 < rows.size() && !ruledOff[head] && isNamed(rows[0]) && !isNamed(rows[head + 1])) ++head;
  return IsHeadRuledOff(ruledOff, head);
}

bool AreFirstRowsRuledOff(zqTable& table, int32_t last) {
  if (table.Orientation(false) != zqOrientUpright) return false;
  const std::vector<bool> ruledOff = RuledOffRowsOf(table, PrintedRowsOf(table));
  const auto end = static_cast<size_t>(last);
  return end < ruledOff.size() && std::none_of(ruledOff.begin(), ruledOff.begin() + last, std::identity()) &&
         IsHeadRuledOff(ruledOff, end);
}
