#include "ks/tables/white_space/grouping/boundaries.h"

#include <array>
#include <utility>

#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/tables/white_space/cell_text.h"
#include "ks/tables/white_space/exact_columns.h"
#include "ks/tables/white_space/layout_match.h"
#include "ks/tables/white_space/memory.h"
#include "ks/tables/white_space/regions.h"
#include "ks/tables/white_space/segments.h"
#include "ks/tables/white_space/separators.h"
#include "ks/tables/white_space/turned_cells.h"
#include "ks/tables/white_space/wrapped_cells.h"
#include "model/region.h"
#include "model/text_line.h"

namespace wst {
namespace {

OneDSet RuledGaps(zqPageRules& rules, const zqTableLayout& table, int32_t lines) {
  OneDSet ruled;
  for (const zqSegm& gap : Gaps(table.rows))
    if (Holds(table.rect.YProj(), gap) && rules.RuleRowGap(gap, lines)) ruled += gap;
  return ruled;
}

/// Gives each gap between rows a separator: the rule that spans the table there, else a new one. What reaches
/// into a row is the tint of one. It leaves out the cells that span both rows.
void AddAndCheckHorzBeams(zqPageRules& rules, const zqTableLayout& table,
                          const std::vector<zqRect>& spanning) {
  const int32_t reach = table.minLineHeight / 4;
  for (const zqSegm& gap : Gaps(table.rows)) {
    if (gap.start <= table.rect.top) continue;
    const std::vector<zqBeam*> near = rules.Touching(gap, true);
    const auto rule = std::ranges::find_if(near, [&](const zqBeam* beam) {
      return Overlap(PlaceOf(*beam), RectOver(gap, table.rect.XProj())) &&
             Holds({gap.start - reach, gap.end + reach}, PlaceOf(*beam).YProj()) &&
             SpansTable(*beam, table.rect, table.minLineHeight);
    });
    if (rule != near.end()) {
      (*rule)->type = zqBeamBuilt;
      continue;
    }
    rules.AddBetweenRows(Middle(gap), table.rect, spanning);
  }
}

/// The column separators of a table, while they are laid.
class ColumnLayer {
 public:
  ColumnLayer(const zqLineMatrix& matrix, const zqTableLayout& table)
      : m_matrix(matrix), m_table(table), m_count(table.rows.Count()), m_cells(m_count) {
    for (const zqWSTLine& line : matrix)
      if (const int32_t row = RowOf(m_table.rows, line); row >= 0) m_cells[row] += GetLineSegs(line);
  }

  /// One in each gap, from the first row on that reaches over it. Names of columns need not: beside them are
  /// empty cells, such as the corner over the names of the rows.
  void LayFullHeight() {
    for (const zqSegm& gap : Gaps(m_table.columns)) {
      zqRect separator = ColumnSeparator(Middle(gap), m_table.rect);
      const auto row = std::ranges::find_if(m_cells, [&](const OneDSet& cells) {
        return cells.Count() > 0 && (OneDSet::OverlapOrTouch(Extent(cells), separator.XProj()) ||
                                     HaveColumnsOfTheirOwn(cells) || LeaveCorner(cells, separator));
      });
      if (row != m_cells.end()) separator.top = Above(static_cast<int32_t>(row - m_cells.begin()));
      separators.push_back({separator});
    }
  }

  /// More of them in the blocks of rows that have columns of their own.
  void LayInBlocks() {
    if (IsLongAndEven()) return;
    std::vector<std::pair<int32_t, OneDSet>> alone;  // rows that share theirs with no neighbour
    for (int32_t first = 0; first < m_count;) {
      OneDSet columns = CombineSegments(m_cells[first], m_table.minLineHeight);
      int32_t end = first + 1;
      if (m_cells[first].Count() > 1 &&
          !(BeUniqueForm(columns, m_table.columns) &&
            BeLeftCenterRight(columns, m_table.columns, m_table.minLineHeight))) {
        while (end < m_count && CheckFollowingBlocks(columns, end)) ++end;
        if (end - first > 1)
          SetVertBeamsInBlock(columns, {Above(first), Below(end - 1)});
        else
          alone.emplace_back(first, columns);
      }
      first = end;
    }
    const zqSeparators shared = separators;
    for (auto& [row, columns] : alone) {
      const auto sharesThem = [&, own = row, &cells = columns](const auto& other) {
        return ArePartedByRemarks(own, other.first, cells) && GoesOn(cells, other.first);
      };
      if (std::ranges::none_of(alone, sharesThem)) JoinWords(row, columns, shared);
      SetVertBeamsInBlock(columns, {Above(row), Below(row)});
    }
  }

  /// Cuts them where a cell spans its columns.
  void RemoveIntersectingVertBeams() {
    for (const zqWSTLine& line : m_matrix) {
      const int32_t row = RowOf(m_table.rows, line);
      if (row < 0 || m_count < 2) continue;
      for (const zqWSTText& text : line.lines) Cut(row, text.rect);
    }
  }

  zqSeparators separators;

 private:
  int32_t Above(int32_t row) const {
    return row > 0 ? Middle(GapAfter(m_table.rows, row - 1)) : m_table.rect.top;
  }
  int32_t Below(int32_t row) const { return row + 1 < m_count ? Above(row + 1) : m_table.rect.bottom; }

  /// Whether several texts of a row stand over one column each, and leave out none between them.
  bool HaveColumnsOfTheirOwn(const OneDSet& cells) const {
    return cells.Count() > 1 && std::ranges::count_if(m_table.columns, [&](const zqSegm& column) {
                                  return Overlap(column, Extent(cells));
                                }) == cells.Count();
  }

  /// Whether several texts of a row all stand behind a separator. They head the columns there, also when each
  /// is centred over some of them. A title, be it behind a number, has no columns parted between its texts.
  bool LeaveCorner(const OneDSet& cells, const zqRect& separator) const {
    const OneDSet between = Gaps(m_table.columns);
    return cells.Count() > 1 && separator.right < Extent(cells).start &&
           std::ranges::all_of(Gaps(cells), [&](const zqSegm& gap) {
             return std::ranges::any_of(
                 between, [&](const zqSegm& parted) { return gap.IsValInside(Middle(parted)); });
           });
  }

  bool HasPartialVertBeams(int32_t first, int32_t last) const {
    OneDSet cells;
    for (int32_t row = first; row <= std::min(last, m_count - 1); ++row) cells += m_cells[row];
    return cells.Count() > m_table.columns.Count();
  }

  /// In a long table some row always differs by chance; that counts only when a whole third does.
  bool IsLongAndEven() const {
    constexpr int32_t kLong = 40, kFairlyLong = 20;  // rows
    const bool isLong = m_count >= kLong || (m_count > kFairlyLong && m_count + 3 >= RowCount(m_matrix));
    const int32_t third = m_count / 3;
    return isLong && !HasPartialVertBeams(0, third) && !HasPartialVertBeams(third, 2 * third) &&
           !HasPartialVertBeams(2 * third, 3 * third);
  }

  OneDSet CellsOf(int32_t row) const {
    return CombineSegments(m_cells[row], m_table.minLineHeight + m_table.minLineHeight / 3);
  }
  /// Whether a row goes on with the columns of others.
  bool GoesOn(const OneDSet& columns, int32_t row) const {
    const OneDSet cells = CellsOf(row);
    return m_cells[row].Count() > 1 && BeUniqueForm(cells, columns) && BeUniqueForm(columns, cells) &&
           BeLeftCenterRight(cells, columns, m_table.minLineHeight);
  }
  /// Whether nothing but remarks across the columns stands between two rows, which may share them all the
  /// same.
  bool ArePartedByRemarks(int32_t a, int32_t b, const OneDSet& columns) const {
    const auto [upper, lower] = std::minmax(a, b);
    if (lower - upper < 2) return false;
    const OneDSet gaps = Gaps(columns);
    return std::all_of(m_cells.begin() + upper + 1, m_cells.begin() + lower, [&](const OneDSet& cells) {
      return cells.Count() == 1 &&
             std::ranges::any_of(gaps, [&](const zqSegm& gap) { return Holds(Extent(cells), gap); });
    });
  }
  /// The columns of a block take in a row that goes on with them.
  bool CheckFollowingBlocks(OneDSet& columns, int32_t row) const {
    if (!GoesOn(columns, row)) return false;
    columns += CellsOf(row);
    return true;
  }

  /// A column is what several rows share. A gap that no other row has is a wide blank of its text, unless a
  /// value stands behind it.
  void JoinWords(int32_t row, OneDSet& columns, const zqSeparators& shared) const {
    const auto isValueAt = [&](int32_t x) {
      return std::ranges::any_of(m_matrix, [&](const zqWSTLine& line) {
        return RowOf(m_table.rows, line) == row &&
               std::ranges::any_of(line.lines, [&](const zqWSTText& text) {
                 return text.rect.left == x && KindOf(text.text, false) != zqTextKind::kWords;
               });
      });
    };
    for (const zqSegm& gap : Gaps(columns)) {
      const auto isIn = [&](const zqWSTBeamRect& separator) { return Overlap(separator.rect.XProj(), gap); };
      if (!isValueAt(gap.end) && std::ranges::none_of(shared, isIn)) columns += gap;
    }
  }

  void SetVertBeamsInBlock(const OneDSet& columns, const zqSegm& height) {
    for (const zqSegm& gap : Gaps(columns))
      if (const zqRect room = RectOver(height, gap); !IntersectVertBeams(separators, room))
        separators.push_back({ColumnSeparator(PlaceIn(gap), room)});
  }

  /// Where other rows have a separator in a gap, so that their cells stand below each other; else its middle.
  int32_t PlaceIn(const zqSegm& gap) const {
    const auto other = std::ranges::find_if(separators, [&](const zqWSTBeamRect& separator) {
      return gap.start < separator.rect.left && separator.rect.right < gap.end;
    });
    return other == separators.end() ? Middle(gap) : Middle(other->rect.XProj());
  }

  /// The room that a text leaves between two columns when it ends before the second, or begins behind the
  /// first; none when it stands in both.
  std::optional<zqSegm> RoomBeside(const zqRect& text, int32_t separator) const {
    for (const zqSegm& gap : Gaps(m_table.columns)) {
      if (!gap.IsValInside(separator)) continue;
      if (text.left < gap.start && text.right < gap.end) return zqSegm(text.right, gap.end);
      if (text.left > gap.start && text.right > gap.end) return zqSegm(gap.start, text.left);
    }
    return std::nullopt;
  }

  /// A long text only pushes the separator aside.
  void Cut(int32_t row, const zqRect& text) {
    zqSeparators lower;
    for (zqWSTBeamRect& separator : separators) {
      zqRect& rect = separator.rect;
      if (!Overlap(rect, text)) continue;
      if (const auto room = RoomBeside(text, Middle(rect.XProj()));
          room && IsRealGap(*room) && !IntersectVertBeams(lower, RectOver({Above(row), Below(row)}, *room)))
        lower.push_back({ColumnSeparator(PlaceIn(*room), RectOver({Above(row), Below(row)}, *room)), false});
      if (row == 0) {
        rect.top = Below(row);
        continue;
      }
      if (row + 1 < m_count) lower.push_back({RectOver({Below(row), rect.bottom}, rect.XProj()), false});
      rect.bottom = Above(row);
    }
    separators.insert(separators.end(), lower.begin(), lower.end());
  }

  const zqLineMatrix& m_matrix;
  const zqTableLayout& m_table;
  int32_t m_count;
  std::vector<OneDSet> m_cells;  ///< by row of the table
};

/// A number, also with a word behind it, as in "2.00 each".
bool IsNumberWithUnit(std::string_view text) {
  const size_t number = text.find(' ');
  return KindOf(text, false) == zqTextKind::kValue ||
         (number != text.npos && KindOf(text.substr(0, number), false) == zqTextKind::kValue &&
          TrimEnd(text.substr(number + 1), zqCharSpace).find(' ') == text.npos);
}

/// What the order in which two lines were written says of their texts that stand in one column. A cell is
/// written to its end: where a text beside it came between, the lower line is another row.
struct WrittenInRows {
  WrittenInRows(const zqWSTLine& above, const zqWSTLine& below, const OneDSet& columns) {
    uint32_t last = 0;
    for (const zqWSTText& upper : above.lines) last = std::max(last, upper.line->m_serial);
    for (const zqWSTText& lower : below.lines)
      if (lower.line->m_serial < last) return;
    for (const zqSegm& column : columns) {
      const zqWSTText *const upper = TextIn(above, column), *const lower = TextIn(below, column);
      if (!upper || !lower) continue;
      ++texts;
      left += upper->line->m_serial < last;
      mayGoOn |= MayGoOn(*upper->line, *lower->line);
    }
  }
  /// Some programs write line by line, but seldom do three cells go on at once.
  bool AreSurelyRows() const { return texts > 2; }
  /// Where there are such rows, one cell is enough, unless its words go on.
  bool AreRowsAsOthers() const { return left > 0 && !mayGoOn; }

  int32_t texts = 0, left = 0;
  bool mayGoOn = false;
};

/// Whether each line names what stands beside it, as in "Date:".
bool HaveNames(const zqWSTLine& above, const zqWSTLine& below) {
  return std::ranges::all_of(std::array{&above, &below}, [](const zqWSTLine* line) {
    return line->lines.size() > 1 && TrimEnd(FirstOf(*line).text, zqCharSpace).ends_with(':');
  });
}

/// Whether gaps narrower than the given one part rows. A label that wraps may have its values between its
/// lines, so the lines without a gap are taken together.
bool HasCloseRows(const zqLineMatrix& matrix, const OneDSet& rows, int32_t gap) {
  zqLineMatrix joined;
  int32_t last = -1;
  for (const zqWSTLine& line : matrix) {
    const int32_t row = RowOf(rows, line);
    if (joined.empty() || row != last || row < 0) {
      joined.push_back(line);
    } else {
      joined.back().lines.insert(joined.back().lines.end(), line.lines.begin(), line.lines.end());
      joined.back().bounds.Enclose(line.bounds);
    }
    last = row;
  }
  const auto parts = [&](const zqWSTLine& above, const zqWSTLine& below) {
    return below.bounds.top - above.bounds.bottom < gap && AreTwoRows(above, below);
  };
  // Marks above and below a letter stand closer than the values of two labels that wrap.
  const auto partsLabels = [&](const zqWSTLine& above, const zqWSTLine& below) {
    return below.centerY - above.centerY >= 2 * above.height && parts(above, below);
  };
  return std::ranges::adjacent_find(matrix, parts) != matrix.end() ||
         std::ranges::adjacent_find(joined, partsLabels) != joined.end();
}

/// Whether the lines parted by some gaps stand at even steps. The gaps may still be of unlike height, as some
/// lines have letters that hang below them and others have none.
bool HaveEvenSteps(const zqLineMatrix& matrix, const OneDSet& gaps) {
  int32_t least = kUnmeasured, most = 0;
  for (size_t i = 1; i < matrix.size(); ++i) {
    const int32_t edge = Middle({matrix[i - 1].bounds.bottom, matrix[i].bounds.top});
    if (std::ranges::none_of(gaps, [&](const zqSegm& gap) { return gap.IsValInside(edge); })) continue;
    least = std::min(least, StepTo(matrix, i));
    most = std::max(most, StepTo(matrix, i));
  }
  return 20 * int64_t{most} <= 21 * int64_t{least};
}

/// Whether a text is a bracket as tall as several lines.
bool IsTallBracket(const zqWSTText& text, const zqWSTLine& line) {
  const std::string_view sign = TrimStart(TrimEnd(text.text, zqCharSpace), zqCharSpace);
  return sign.size() == 1 && Contains("()[]{}", sign) &&
         std::ranges::any_of(line.lines, [&](const zqWSTText& other) {
           return text.rect.Height() > 2 * other.rect.Height() &&
                  KindOf(other.text, false) != zqTextKind::kNothing;
         });
}

/// Such a bracket holds the rows beside it together, and is part of none: what it alone fills between them is
/// a gap.
void PartRowsBesideBrackets(const zqLineMatrix& matrix, OneDSet& rows) {
  OneDSet brackets, texts;
  for (const zqWSTLine& line : matrix) {
    zqRect bounds;
    for (const zqWSTText& text : line.lines)
      if (IsTallBracket(text, line))
        brackets += text.rect.YProj();
      else
        Grow(bounds, text.rect);
    texts += bounds.YProj();
  }
  for (const zqSegm& gap : Gaps(texts))
    if (brackets & gap) rows -= gap;
}

constexpr int32_t kTouching = 3;  // units

/// Parts the rows that touch, as those of closely set or recognised text do. Where lines that stand as close
/// are parted elsewhere in the table, only their letters make these touch. Marks above and below a letter are
/// no rows: it runs through both.
void PartTouchingRows(const zqLineMatrix& matrix, const OneDSet& columns, OneDSet& rows) {
  const auto isBelow = [&](size_t i) {  // and not beside the lines of a higher cell
    return std::ranges::any_of(matrix[i].lines, [&](const zqWSTText& text) {
      return std::ranges::any_of(matrix[i - 1].lines, [&](const zqWSTText& above) {
        return Overlap(text.rect.XProj(), above.rect.XProj());
      });
    });
  };
  const auto isUnfinished = [](const zqWSTText& text) { return IsUnfinished(View(WideTextOf(*text.line))); };
  const auto areSurelyRows = [&](const zqWSTLine& above, const zqWSTLine& below) {
    return WrittenInRows(above, below, columns).AreSurelyRows();
  };
  const bool hasSureRows = std::ranges::adjacent_find(matrix, areSurelyRows) != matrix.end();
  const auto areWrittenInRows = [&](const zqWSTLine& above, const zqWSTLine& below) {
    const WrittenInRows written(above, below, columns);
    return written.AreSurelyRows() || (hasSureRows && written.AreRowsAsOthers());
  };
  int32_t closest = kUnmeasured;  // of the lines that are parted
  for (size_t i = 1; i < matrix.size(); ++i)
    if (isBelow(i) && RowOf(rows, matrix[i - 1]) != RowOf(rows, matrix[i]))
      closest = std::min(closest, StepTo(matrix, i));
  for (size_t i = 1; i < matrix.size(); ++i) {
    const zqWSTLine &above = matrix[i - 1], &below = matrix[i];
    const int32_t edge = Middle({above.bounds.bottom, below.bounds.top});
    const auto runsThrough = [&](const zqWSTText& text) {
      const int32_t least = text.rect.Height() / 4;
      return edge - text.rect.top > least && text.rect.bottom - edge > least;
    };
    const bool isAsFar = std::ranges::none_of(above.lines, isUnfinished) && isBelow(i) &&
                         GapAbove(matrix, i) <= kTouching &&
                         (above.lines.size() == 1 || FirstOf(above).rect.left <= FirstOf(below).rect.left) &&
                         20 * StepTo(matrix, i) >= 19 * closest;
    if ((isAsFar || AreTwoRows(above, below) || HaveNames(above, below) || areWrittenInRows(above, below)) &&
        std::ranges::none_of(above.lines, runsThrough) && std::ranges::none_of(below.lines, runsThrough))
      rows -= zqSegm(edge, edge + 1);
  }
}

void TakeHeaderIn(zqWSTPage& page, zqCSO& header, zqSeparators& separators) {
  zqCSO* const table[] = {header.Next()};
  if (!table[0] || !table[0]->IsOfType(zqTypeTable)) return;
  zqRect rect = PlaceOf(*table[0]);
  const int32_t oldTop = std::exchange(rect.top, PlaceOf(header).top);
  PlaceContainer(*table[0], rect);
  Dissolve(page, header, table);
  for (zqWSTBeamRect& separator : separators)
    if (separator.rect.top == oldTop) separator.rect.top = rect.top;
}

/// Makes the first rule between two heights a row separator; false without one.
bool ChangeHorzOthogonalBeamType(zqPageRules& rules, int32_t from, int32_t to) {
  for (zqBeam* beam : rules.Touching({from, to}, true)) {
    if (!Holds({from, to}, beam->rect.YProj())) continue;
    beam->type = zqBeamBuilt;
    return true;
  }
  return false;
}

}  // namespace

bool AreTwoRows(const zqWSTLine& above, const zqWSTLine& below) {
  const auto isValue = [](const zqWSTText& text, const zqWSTLine& line) {
    const int32_t touching = text.rect.Height() / 8;
    return IsNumberWithUnit(text.text) && std::ranges::none_of(line.lines, [&](const zqWSTText& other) {
             return Apart(other.rect.right, text.rect.left) <= touching;
           });
  };
  return above.lines.size() > 1 && below.lines.size() > 1 &&
         std::ranges::any_of(above.lines, [&](const zqWSTText& upper) {
           return isValue(upper, above) && std::ranges::any_of(below.lines, [&](const zqWSTText& lower) {
                    return isValue(lower, below) && Overlap(upper.rect.XProj(), lower.rect.XProj());
                  });
         });
}

bool HasAcrossHorzOthogonalLines(zqPageRules& rules, const zqHistogram& hist, const zqTableLayout& table) {
  const int32_t ruled = RuledGaps(rules, table, 1).Count();
  return ruled >= 2 && zqColumnHeights(hist, table.columns).HasLabelPerRule(ruled, 3);
}

void ReDoYSegsByHorzLines(zqPageRules& rules, zqTableLayout& table) {
  table.rows.CloseSmallGaps(rules.ShortestRuledGap(table.rows, table.rect) - 1);
}

std::optional<int32_t> AcrossDoubleHorzOthogonalLines(zqPageRules& rules, const zqTextBlock& text,
                                                      const zqTableLayout& table) {
  const OneDSet ruled = RuledGaps(rules, table, 2);
  const zqColumnHeights heights(text.xHist, table.columns);
  // Lines that all have the same two cells are rows, though some have a third.
  const auto isInEach = [&](int32_t lines) { return lines >= RowCount(text.matrix); };
  if (ruled.Count() == 0 || std::ranges::count_if(heights.lines, isInEach) > 1 ||
      !heights.HasLabelPerRule(ruled.Count(), 0))
    return std::nullopt;
  return ruled.SumLength() / ruled.Count();
}

std::optional<int32_t> NeedRegroupYSegs(zqPageRules& rules, const zqLineMatrix& matrix,
                                        const zqHistogram& hist, const zqTableLayout& table) {
  constexpr int32_t kWider = 20, kNarrower = 5;  // units, than the mean
  OneDSet gaps = Gaps(table.rows);
  // The rule below the heads, which may be two rows, needs room. That tells nothing of the other rows.
  const int32_t ruled = gaps.Count() > 0 && rules.RuleRowGap(gaps.GetFirstSegm()) ? 0 : 1;
  if (ruled < gaps.Count() && rules.RuleRowGap(gaps.GetSegm(ruled)))
    gaps -= zqSegm(gaps.Start(), gaps.GetSegm(ruled).end);
  if (table.columns.Count() < 2 || gaps.Count() <= 2) return std::nullopt;
  // Two columns of like width are no labels with their text, unless a rule says so.
  const int32_t first = Length(table.columns.GetSegm(0)), second = Length(table.columns.GetSegm(1));
  const bool alike = first <= 2 * second && second <= 2 * first;
  if (alike && !rules.AcrossOthogonal(gaps.Start(), table.rows.End(), true)) return std::nullopt;

  const int32_t mean = gaps.SumLength() / gaps.Count();
  const int32_t wide = GetWSCount(gaps, mean + kWider),
                narrow = gaps.Count() - GetWSCount(gaps, mean - kNarrower - 1);
  if (10 * narrow < gaps.Count() || 7 * wide < gaps.Count()) return std::nullopt;
  if (HaveEvenSteps(matrix, gaps) || HasCloseRows(matrix, table.rows, mean)) return std::nullopt;
  const zqColumnHeights heights(hist, table.columns);
  if (!alike && 3 * std::ranges::min(heights.lines) > 2 * heights.tallest) return std::nullopt;
  return mean;
}

void DoHeaderRegions(zqWSTPage& page, zqCSO& above, zqTableLayout& table) {
  constexpr int32_t kSure = 90;                    // confidence
  constexpr int32_t kSetOff = 100, kSameEdge = 3;  // units
  const zqRect place = PlaceOf(above);
  if (!page.rules.AcrossOthogonal(place.bottom, table.rect.top, true)) return;
  OneDSet blocks = GetSegsInRegion(above).y;
  const auto gaps = GetVariation(Gaps(blocks));
  if (!gaps || gaps->sumDev < 5 * blocks.Count()) return;
  blocks.CloseSmallGaps(gaps->mean);
  if (blocks.Count() < 2 || Length(GapAfter(blocks, blocks.Count() - 2)) < kSetOff) return;

  const zqRect head = RectOver({blocks.GetLastSegm().start, place.bottom}, place.XProj());
  const auto [x, y] = GetSegsInBlock(above, head);
  if (y.Count() >= 4 || !ShareEdgeOrMiddle(x, table.columns, kSameEdge)) return;
  zqRegion* header = SplitOff(page, above, head, false);
  if (!header) return;
  page.source.SetConfidence(*header, kSure);
  if (ChangeHorzOthogonalBeamType(page.rules, place.bottom, table.rect.top)) table.header = header;
}

void AnalyzeWSTable(zqWSTPage& page, const zqLineMatrix& matrix, zqTableLayout table) {
  if (const int32_t blank = table.minLineHeight / 3; table.columns.MinGapSize() < blank)
    table.columns.CloseSmallGaps(blank);
  JoinHeadsToColumns(matrix, table.columns);  // a name may begin right behind the numbers before it
  if (!table.rowsAreKnown) {
    PartRowsBesideBrackets(matrix, table.rows);
    table.rows.CloseSmallGaps(kTouching);
    PartTouchingRows(matrix, table.columns, table.rows);
  }
  JoinWrappedRows(page.rules, matrix, table.columns, table.rows);
  for (const zqSegm& seam : SeamsOf(matrix)) {
    table.columns -= seam;
    table.regrouped = true;
  }
  AddAndCheckHorzBeams(page.rules, table, TakeTurnedCellsIn(page, matrix, table));
  AddWSTableData(page, table.rect, table.columns);

  ColumnLayer columns(matrix, table);
  columns.LayFullHeight();
  columns.LayInBlocks();
  if (table.header) TakeHeaderIn(page, *table.header, columns.separators);
  if (table.regrouped) columns.RemoveIntersectingVertBeams();
  ConvertFormTableVertBeams(page.rules, columns.separators);
}

}  // namespace wst
