/*
 * Places column separators where the text of a table leaves a free strip. Block by block, the body
 * fills the list first, then the blocks below and above lead its separators on, each answering the
 * edge at which the next block must start; trimming and the parting of leftover cells come last.
 * Cell by cell, separators are found, joined or lengthened within one rectangle. Both ways change
 * one list in place, so earlier calls decide what later ones can join.
 */
#include "ks/tables/white_space/analysis/column_separators.h"

namespace wst {
namespace {

bool TextLinesBetweenBeams(const zqPickedTable& table, const zqRect& area) {
  return !LinesIn(table.matrix, area).empty();
}

/// The text that reaches into a strip from its sides; none when the strip cannot become one separator.
std::optional<OneDSet> TextAlong(const zqPickedTable& table, const zqRect& strip, bool mindRules) {
  OneDSet text;
  for (const zqWSTText* line : LinesIn(table.matrix, strip)) {
    // A line that reaches neither side of the strip rules it out, even if there is room beside it.
    if (strip.left < line->rect.left && line->rect.right < strip.right) return std::nullopt;
    text += line->rect.XProj();
  }
  // Two pieces of text leave one gap to use; a third would leave more than one.
  if (text.Count() > 2 ||
      (mindRules && text.Count() == 2 && table.page.rules.ExistingBeam(strip, GapAfter(text, 0), false)))
    return std::nullopt;
  return text;
}

/// The middle of what the text leaves of a strip; none when it leaves nothing.
std::optional<int32_t> FreePlace(const zqSegm& strip, const OneDSet& text) {
  if (text.Count() == 2) return Middle(GapAfter(text, 0));
  if (text.Count() == 0) return Length(strip) <= 2 ? strip.start : segm::LowMiddle(strip);
  // Text must cover just one side: in a strip from 100 to 200, text from 80 to 140 gives (140 +
  // 200) / 2 = 170.
  const bool atLeft = text.Start() <= strip.start, atRight = text.End() >= strip.end;
  if (atLeft == atRight) return std::nullopt;
  return (atLeft ? text.End() + strip.end : strip.start + text.Start()) / 2;
}

void AddPossibleVertBeams(const zqPickedTable& table, zqSeparators& separators, int32_t x,
                          const zqRect& cell) {
  zqRect separator = ColumnSeparator(x, cell);
  // The test moves the separator as it goes: a line across it pushes its top below that line, and
  // later rows are held against the shortened one. The search ends at the first row with text in
  // the cell and none on the separator.
  const auto isFree = [&](const zqWSTLine& row) {
    bool inCell = false;
    for (const zqWSTText& line : row.lines) {
      if (!Overlap(line.rect, cell)) continue;
      if (Overlap(line.rect, separator)) {
        separator.top = line.rect.bottom;
        return false;
      }
      inCell = true;
    }
    return inCell;
  };
  if (std::ranges::find_if(table.matrix, isFree) == table.matrix.end()) return;
  // A shortened separator begins at the next row separator and not in the middle of a row; with
  // none below, it is dropped.
  if (separator.top != cell.top) {
    const auto below =
        std::ranges::find_if(table.horzBeamRects, [&](const zqRect& r) { return r.top > separator.top; });
    if (below == table.horzBeamRects.end()) return;
    separator.top = below->top;
  }
  separators.push_back({separator});
}

}  // namespace

zqSeparators SetBodyVertBeams(const zqPickedTable& table, const zqSegs& body) {
  zqSeparators separators;
  AccumulateFormTableBeams(RectOver(Extent(body.y), table.rect.XProj()), Gaps(body.x), separators);
  return separators;
}

int32_t SetVertBeams(const zqPickedTable& table, zqSeparators& separators, zqRowBlock block, int32_t top) {
  zqSegs segs = GetBlockXYSegs(table, block);
  segs.x.CloseSmallGaps(table.lineHeight);
  // The band begins where the rows above ended, not at this block's first row, so it takes in the
  // gap between the blocks.
  const zqRect band = RectOver({top, segs.y.End()}, table.rect.XProj());
  if (!ExpandFormTableBeams(separators, band, segs.x, false)) {
    for (const zqSegm& gap : Gaps(segs.x))
      if (IsRealGap(gap)) MergeVertBeams(table, separators, ColumnSeparator(Middle(gap), band), false);
  } else if (block.end < RowCount(table.matrix)) {
    AddNewFormTableVertBeams(separators, band, segs.x, false);
  }
  return band.bottom;
}

int32_t SetHeaderVertBeams(const zqPickedTable& table, zqSeparators& separators, zqRowBlock block,
                           int32_t bottom) {
  const zqSegs segs = GetBlockXYSegs(table, block);
  const zqRect band = RectOver({segs.y.Start(), bottom}, table.rect.XProj());
  ExpandFormTableBeams(separators, band, segs.x, true);
  AddNewFormTableVertBeams(separators, band, segs.x, true);
  return band.top;
}

void AdjustHangingVertBeams(const zqPickedTable& table, zqSeparators& separators) {
  const std::vector<zqRect>& rules = table.horzBeamRects;
  if (rules.size() <= 2) return;
  for (zqWSTBeamRect& separator : separators) {
    int32_t& bottom = separator.rect.bottom;
    // Finds the neighbouring rules that a separator ends between: if one ends at 102 and the next
    // begins at 150, a bottom of 130 goes back to 102.
    const auto above = std::ranges::adjacent_find(rules, [&](const zqRect& upper, const zqRect& lower) {
      return upper.bottom < bottom && bottom < lower.top;
    });
    if (above != rules.end()) bottom = above->bottom;
  }
}

void SeparateRemainingCells(const zqPickedTable& table, const OneDSet& rows, zqSeparators& separators) {
  constexpr int32_t kNoGap = 8;  // units
  for (int32_t row = 0; row < rows.Count(); ++row) {
    // Neighbouring rows share the middle of their gap: rows from 100 to 120 and 140 to 160 meet at
    // 130, so their separators leave no break.
    const zqSegm height(row > 0 ? Middle(GapAfter(rows, row - 1)) : table.rect.top,
                        row + 1 < rows.Count() ? Middle(GapAfter(rows, row)) : table.rect.bottom);
    for (const zqSegm& gap : Gaps(CombineSegments(GetLineSegs(table.matrix[row]), kNoGap)))
      if (const zqRect room = RectOver(height, gap); !IntersectVertBeams(separators, room))
        separators.push_back({ColumnSeparator(Middle(gap), room)});
  }
}

void MergeVertBeams(const zqPickedTable& table, zqSeparators& separators, const zqRect& added,
                    bool mindRules) {
  for (zqWSTBeamRect& separator : separators) {
    const zqRect& known = separator.rect;
    const zqSegm between = segm::Between(known.YProj(), added.YProj());
    if (Length(between) < 0) continue;  // they stand side by side
    const zqRect strip = Enclosing(known, added);
    if (TextLinesBetweenBeams(table, RectOver(between, strip.XProj()))) continue;
    const auto text = TextAlong(table, strip, mindRules);
    if (!text) continue;
    const auto x = FreePlace(strip.XProj(), *text);
    // No free place ends the whole search, unlike the tests above, and the new separator is added
    // on its own.
    if (!x) break;
    separator.rect = ColumnSeparator(*x, strip);
    return;
  }
  separators.push_back({added});
}

void StretchOneCellVBeam(const zqPickedTable& table, zqSeparators& separators, const OneDSet& lines,
                         const zqRect& cell) {
  std::vector<int32_t> stops;
  for (const zqSegm& gap : Gaps(lines)) stops.push_back(Middle(gap));
  stops.push_back(cell.bottom);
  for (zqWSTBeamRect& separator : separators) {
    const auto downTo = [&](int32_t y) { return RectOver({separator.rect.top, y}, separator.rect.XProj()); };
    if (!Overlap(downTo(cell.bottom), cell)) continue;
    // Stops run downward, and the last one reached without text holds. With lines at 0 to 20 and
    // 30 to 50 and a cell bottom of 60, text in the second line's way leaves the end at 25.
    for (const int32_t stop : stops) {
      if (TextLinesBetweenBeams(table, downTo(stop))) break;
      separator.rect.bottom = stop;
    }
  }
}

void FindPossibleVertBeams(const zqPickedTable& table, zqSeparators& separators, const zqRect& cell) {
  for (const zqSegm& gap : Gaps(RoughColumns(table.matrix, cell)))
    AddPossibleVertBeams(table, separators, Middle(gap), cell);
}

OneDSet RoughColumns(const zqLineMatrix& matrix, const zqRect& area) {
  constexpr int32_t kNarrowGap = 100;  // units
  const zqHistogram hist = GetRowXHistogram(matrix, area);
  const OneDSet all = Covered(hist);
  // Narrow gaps are closed last, so those that the second histogram opens must be wide too.
  return CombineSegments(all.Count() < 2 ? HackHistogram(hist, 2) : all, kNarrowGap);
}

}  // namespace wst
