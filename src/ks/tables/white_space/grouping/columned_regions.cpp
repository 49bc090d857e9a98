#include "ks/tables/white_space/grouping/columned_regions.h"

#include "ks/tables/white_space/cell_text.h"
#include "ks/tables/white_space/grouping/inner_table.h"
#include "ks/tables/white_space/grouping/value_tables.h"
#include "ks/tables/white_space/layout_match.h"
#include "ks/tables/white_space/segments.h"
#include "ks/tables/white_space/verdict.h"
#include "model/text_line.h"

namespace wst {
namespace {

constexpr int32_t kHairGap = 5;  // units

/// A region with its text, under test.
struct Tested {
  zqWSTPage& page;
  zqCSO& region;
  const zqTextBlock text;
  const bool previous;
  OneDSet columns = Covered(text.xHist);

  int32_t Rows() const { return text.ySegs.Count(); }
  /// Whether it begins at the height of the region before it, give or take so much.
  bool BesidePrevious(int32_t tolerance) const {
    return previous && region.Prev() && Apart(PlaceOf(region).top, PlaceOf(*region.Prev()).top) <= tolerance;
  }
};

/// Labels with their text; unless there are so many numbers that the labels are rather a column of these. A
/// label stands first in its row: a number amid a row is a cell, also before words.
bool IsList(const Tested& tested) {
  constexpr int32_t kFewColumns = 4, kFewRows = 9, kFewNumbers = 5, kManyNumbers = 15;
  constexpr int32_t kLong = 30;     // rows
  constexpr int32_t kSameTop = 10;  // units
  const int32_t rows = RowCount(tested.text.matrix);
  if (tested.columns.Count() > kFewColumns && rows > kFewRows) return false;
  bool labelled = false;
  int32_t numbers = 0;
  for (const zqWSTLine& row : tested.text.matrix) {
    labelled = labelled || BeMultiListItems(*FirstOf(row).line);
    for (const zqWSTText& line : row.lines) numbers += KindOf(line.text, false) == zqTextKind::kValue;
  }
  if (!labelled) return false;
  if (!tested.previous) return rows <= kLong || numbers <= rows;
  if ((rows >= kLong && tested.BesidePrevious(kSameTop)) || numbers > std::max(rows, kFewNumbers))
    return false;
  return !(tested.page.farEastPage && tested.page.hasNumberedRegions && numbers > kManyNumbers);
}

/// It begins with a headline or a large initial.
bool ContainsBigText(const zqTextBlock& text, zqTextLine& firstLine) {
  constexpr int32_t kHeadline = 3, kInitial = 5;  // times the least line
  int32_t first = kUnmeasured;
  NoteLineHeight(first, PlaceOf(firstLine).Height());
  return text.ySegs.Count() != 1 && first >= kHeadline * text.minLineHeight &&
         text.ySegs.MaxSegmSize() > kInitial * text.minLineHeight;
}

/// Its rows are too far apart to belong together.
bool ContainsVGaps(const zqWSTPage& page, const zqTextBlock& text) {
  constexpr int32_t kFewGaps = 4;
  constexpr int32_t kFarApart = 6;                             // lines
  constexpr int32_t kHugeGap = 1000, kBelowRunningHead = 180;  // units
  const int32_t widest = text.ySegs.MaxGapSize(), gaps = text.ySegs.Count() - 1;
  if (widest > kHugeGap) return true;
  if (gaps == 1 && widest > kBelowRunningHead && widest > 3 * text.minLineHeight &&
      text.ySegs.Start() == page.pageRect.top)
    return true;
  return gaps <= kFewGaps && widest > kFarApart * text.minLineHeight;
}

/// "Table 3" and its title, above something much wider.
bool IsTableTitle(zqCSO& region, int32_t minLineHeight) {
  if (region.NumKids() >= 3 || !region.Next()) return false;
  const zqRect own = PlaceOf(region), next = PlaceOf(*region.Next());
  return next.top - own.bottom > minLineHeight && 2 * own.Width() <= next.Width();
}

/// Of two columns: the rest of a page's columns, a mark before a text, or two texts of different size.
bool AreTwoTexts(const Tested& tested) {
  constexpr int32_t kSameWidth = 250, kEmptyColumn = 500;  // units
  const zqTextBlock& text = tested.text;
  const OneDSet& columns = tested.columns;
  const int32_t narrower = columns.MinSegmSize();
  if (!tested.previous && tested.Rows() <= 4) {
    const bool pageColumns = narrower > tested.page.pageRect.Width() / 3 &&
                             columns.MaxSegmSize() - narrower < kSameWidth &&
                             columns.MaxGapSize() > kEmptyColumn;
    if (pageColumns || narrower < text.minLineHeight) return true;
  }

  int32_t smallest = kUnmeasured, largest = 0;
  for (const zqSegm& column : columns) {
    const zqColumnLines lines = GetAveTHeightByColumn(text.matrix, column);
    if (lines.count == 0) return true;
    if (lines.count == 1 && lines.top == tested.page.pageRect.top) continue;  // the page's number
    smallest = std::min(smallest, lines.meanHeight);
    largest = std::max(largest, lines.meanHeight);
  }
  constexpr int32_t kOtherSize = 14, kFarOtherSize = 30, kNarrowColumn = 150, kHeadline = 150;  // units
  if (largest - smallest > (narrower > kNarrowColumn ? kOtherSize : kFarOtherSize) &&
      !BetweenHorzOthogonalLines(tested.page.rules, tested.region) &&
      !BeLastRegion(tested.region, text.minLineHeight))
    return true;
  return text.minLineHeight > kHeadline &&
         BeIsolatedBlocks(text.matrix, columns, text.ySegs, text.minLineHeight);
}

/// How wide a gap must be to part two columns.
int32_t ColumnGap(const Tested& tested) {
  constexpr int32_t kLargeText = 50, kNoGap = 7;  // units
  const int32_t line = tested.text.minLineHeight, narrowest = tested.columns.MinGapSize();
  const int32_t gap = tested.previous || line > kLargeText ? line : GetTLThreshold(line);
  const bool everyGap =
      IsTableLike(&tested.region) && narrowest > kNoGap && narrowest < gap && 8 * narrowest > gap;
  return everyGap ? narrowest - 1 : gap;
}

/// Of a region with one gap from top to bottom: whether some of its rows may hold more columns.
bool MayHideColumns(const zqTextBlock& text, int32_t minGap) {
  constexpr int32_t kLong = 40;                    // rows
  constexpr int32_t kSlack = 10, kSmallGap = 100;  // units
  const OneDSet& rows = text.ySegs;
  const auto showsMore = [&](int32_t level) {
    return GetWSCount(HackHistogram(text.xHist, level), minGap) > 2;
  };
  if (rows.Count() > kLong) return showsMore(4);
  if (rows.Count() != 10 && rows.Count() != 11) return false;
  const int32_t widest = rows.MaxGapSize();
  const bool evenRows =
      widest < 5 * rows.MinGapSize() || widest <= rows.MaxSegmSize() + kSlack || widest <= kSmallGap;
  return evenRows || showsMore(1);
}

/// Without columns it may still be a slice of a table: a heading between rules, or one long column.
bool IsSliceWithoutColumns(const Tested& tested, const zqTextLine& firstLine) {
  constexpr int32_t kLong = 30;                 // rows
  constexpr int32_t kSameTop = 9, kSlack = 10;  // units
  if (tested.Rows() > 3) return tested.Rows() > kLong && tested.BesidePrevious(kSameTop);
  const bool footnote = tested.Rows() == 1 &&
                        3 * PlaceOf(tested.region).Width() + kSlack > tested.page.pageRect.Width() &&
                        TextOf(firstLine).starts_with('*');
  return !footnote && BetweenHorzOthogonalLines(tested.page.rules, tested.region);
}

int32_t GetNumberOfShortHorzOthogonal(zqPageRules& rules, int32_t maxLength) {
  return static_cast<int32_t>(std::ranges::count_if(
      rules.All(true), [&](const zqBeam* beam) { return beam->rect.Width() < maxLength; }));
}

}  // namespace

std::optional<zqColumnedRegion> IsWSRegion(zqWSTPage& page, zqCSO& region, zqRegionTestState& state) {
  constexpr int32_t kTouched = 10;  // percent
  constexpr int32_t kManyColumns = 9;
  constexpr int32_t kNarrowGap = 20;  // units
  const zqRect place = PlaceOf(region);
  if (std::ranges::any_of(page.regionMatrix,
                          [&](const zqWSTRegion& stack) { return place.Contains(stack.rect, kTouched); }))
    return std::nullopt;
  zqCSO* const alone[] = {&region};
  Tested tested{page, region, MapHist(alone), state.previous};
  const zqTextBlock& text = tested.text;
  OneDSet& columns = tested.columns;
  if (columns.Count() == 0) return std::nullopt;
  zqTextLine& firstLine = *UprightLines(region).front();
  if (IsList(tested) || ContainsBigText(text, firstLine)) return std::nullopt;

  const bool scattered = ContainsVGaps(page, text);
  if (scattered || IsTableLike(&region)) columns.CloseSmallGaps(kHairGap);
  if (scattered &&
      (!state.previous || (columns.Count() <= kManyColumns && columns.MinGapSize() < kNarrowGap)))
    return std::nullopt;
  if (!state.previous && tested.Rows() == 1 && IsTableTitle(region, text.minLineHeight)) return std::nullopt;
  if (columns.Count() == 2 && AreTwoTexts(tested)) return std::nullopt;

  zqColumnedRegion answer{columns, text.minLineHeight};
  const int32_t minGap = ColumnGap(tested), gaps = WideGaps(columns, minGap);
  if (gaps > 1 || (gaps == 1 && !MayHideColumns(text, minGap))) return answer;

  if (const auto table = FindTableInExactColumns(text)) {
    CutOutTable(page, region, *table, text.minLineHeight);
    return std::nullopt;
  }

  // Accounts set their columns closer than any line height would allow.
  constexpr int32_t kAccountGap = 20;  // units
  state.manyShortRules =
      state.manyShortRules ||
      2 * GetNumberOfShortHorzOthogonal(page.rules, page.pageRect.Width() / 5) > RowCount(text.matrix);
  if (state.manyShortRules) answer.minLineHeight = std::min(answer.minLineHeight, kAccountGap);
  if (MakeInnerTable(page, region, text.matrix, gaps, answer.minLineHeight, state)) return std::nullopt;
  if (gaps > 0 || IsSliceWithoutColumns(tested, firstLine)) return answer;
  return std::nullopt;
}

OneDSet BlocksOfRows(zqCSO& region, int32_t minLineHeight, int32_t leastGap) {
  return CombineSegments(GetSegsInRegion(region).y, std::max(4 * minLineHeight, leastGap));
}

bool BeLastRegion(zqCSO& region, int32_t minLineHeight) {
  if (region.Next()) return false;
  const OneDSet blocks = BlocksOfRows(region, minLineHeight, kPageBlockGap);
  return blocks.Count() == 2 && Length(blocks.GetLastSegm()) <= 2 * minLineHeight + 2;
}

bool BeFirstRegion(const zqWSTPage& page, zqCSO& region, int32_t minLineHeight) {
  constexpr int32_t kAtTop = 30;  // units
  const zqCSO* before = region.Prev();
  if (before && (before->IsOfType(zqTypeRegion) || PlaceOf(region).top - page.pageRect.top > kAtTop))
    return false;
  return BlocksOfRows(region, minLineHeight, kPageBlockGap).Count() == 2;
}

}  // namespace wst
