/*
 * Divides a region candidate into columns along the separators found in it. MakeColumnRegions
 * follows each separator along the flow axis, pairs it stretch by stretch with its next neighbour,
 * and gives the space between them to MakeStretch, which has the text made into a candidate by
 * MakeOneColumn and the figures and tables numbered. The page holds the shared state:
 * internalSeparators must be filled before the call, nextColumnNumber advances as columns are
 * found, and a bad status ends the work.
 */
#include "ks/regions/columns/column_regions.h"

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/candidates.h"
#include "ks/regions/cuts/cutting.h"
#include "ks/regions/graphics/elements.h"
#include "ks/regions/line_geometry.h"
#include "ks/regions/region_candidate.h"
#include "ks/regions/results/hierarchy.h"
#include "model/cso.h"

using namespace segm;

namespace {

constexpr int32_t kNearlyInside = 90;  // percent

/// The nearest separator after `left` that runs at this place of the flow axis. Of those that begin later the
/// one that begins first.
const zqColSepar* NextSeparator(const std::vector<zqColSepar>& separators, const zqColSepar& left,
                                int32_t from) {
  const zqColSepar* next = nullptr;
  for (const zqColSepar& s : separators) {
    if (&s == &left || s.extent.start > left.extent.end || s.extent.end <= from ||
        s.position.end <= left.position.start)
      continue;
    // A start before `from` counts as `from`: at 500, separators that begin at 100 and 300 are
    // equal, and one that begins at 600 loses to both. Among equals the first in the vector stays,
    // so "nearest" rests on the vector being in order along the column axis.
    if (next == nullptr || std::max(s.extent.start, from) < std::max(next->extent.start, from)) next = &s;
  }
  return next;
}

/// Where the two stop being neighbours: one of them ends, or a third begins between them.
int32_t EndOfStretch(const std::vector<zqColSepar>& separators, const zqColSepar& left,
                     const zqColSepar& right, int32_t from) {
  int32_t end = std::min(left.extent.end, right.extent.end);
  for (const zqColSepar& s : separators) {
    // The strict comparisons also leave out `left` and `right` themselves. If they run to 1000 and
    // 800 and a third begins between them at 600, the stretch ends at 600 and the next one starts
    // there.
    if (s.position.end > left.position.end && s.position.start < right.position.start && s.extent.end > from)
      end = std::min(end, s.extent.start);
  }
  return end;
}

/// The text, figures and tables of one stretch between two separators. Answers the candidate, if there is
/// text.
zqRegCandidate* MakeStretch(zqRegionPage& page, const zqRegCandidate& candidate, const zqColSepar& left,
                            const zqColSepar& right, const zqSegm& stretch, bool pageSplit) {
  const zqAxes axes{left.vertical};
  const zqSegm width(left.position.end, right.position.start),
      whole = axes.Flow(candidate.complex.BoundRect());
  zqRegCandidate* region = MakeOneColumn(page, candidate, axes.Rect(width, stretch), pageSplit);
  // Between two borders the text has the full width and is no column. It gets no column number,
  // but may be a header or footer if it touches an end of the candidate.
  const bool isColumn = region != nullptr && (left.IsInner() || right.IsInner());
  if (isColumn) {
    region->columnNumb = page.nextColumnNumber;
  } else if (region != nullptr && (stretch.start == whole.start || stretch.end == whole.end)) {
    MarkHeaderFooter(page, *region);
  }
  // Figures may reach three quarters into the gutters.
  const zqSegm room(
      left.IsInner() ? zqScaled(int64_t{3} * left.position.start + left.position.end, 1, 4) : width.start,
      right.IsInner() ? zqScaled(right.position.start + int64_t{3} * right.position.end, 1, 4) : width.end);
  // The marking has to stand before isColumn, or it would be skipped for every stretch with text.
  // Text and figures share one number, which advances only after both have used it. For a left
  // gutter from 100 to 140, the room begins at (3 * 100 + 140) / 4 = 110.
  if (MarkFiguresAndTablesInsideCol(page, axes.Rect(room, stretch), axes, page.nextColumnNumber) || isColumn)
    ++page.nextColumnNumber;
  return region;
}

/// Columns of one size with a rule between each two need no further look.
void FinalizeHighConfColumns(const zqRegionPage& page, const std::vector<zqRegCandidate*>& regions,
                             int32_t stretches) {
  constexpr int32_t kSure = 90;  // confidence
  int32_t ruled = 0;
  for (const zqColSepar& s : page.internalSeparators) {
    if (s.IsInner() && !s.rulingLine) return;
    ruled += s.IsInner();
  }
  // Three stretches need exactly two rules. Separators that end early make more stretches than
  // that, and then nothing is final.
  if (regions.empty() || ruled != stretches - 1) return;
  for (const auto size : {&zqRect::Width, &zqRect::Height}) {
    constexpr int32_t kAlike = 10;  // percent
    int32_t least = INT32_MAX, most = 0;
    for (const zqRegCandidate* region : regions) {
      least = std::min(least, (region->complex.BoundRect().*size)());
      most = std::max(most, (region->complex.BoundRect().*size)());
    }
    // Heights of 179 and 200 give 21 * 100 / 200, cut to 10, and still pass; 178 gives 11 and
    // fails.
    if (most == 0 || zqScaled(most - least, 100, most) > kAlike) return;
  }
  for (zqRegCandidate* region : regions) {
    region->confidence = kSure;
    region->state = zqRegFinal;
  }
}

/// Moves a place that lies in a row out of it, on the nearer side.
int32_t OutOfRows(const OneDSet& rows, int32_t place) {
  zqSegm row;
  // In a row from 100 to 140 the middle is 120: a place at 125 moves to 141, one at 110 to 99.
  return !rows.GetParentSegm(place, &row) ? place : place >= Middle(row) ? row.end + 1 : row.start - 1;
}

/// For a record that lies nearly inside the column. Only text may stick out.
bool BelongsToColumn(const zqTxtLn& line, const zqRegCandidate& candidate, const zqRect& column,
                     zqAxes axes) {
  const zqRect& rect = line.cso->m_visRect;
  if (IsLineInside(column, line)) return true;
  if (!line.IsTxtLine() || !RectsOverlap(rect, column)) return false;
  // Text turned like the candidate needs only its middle within the column's length, so a line
  // that sticks out sideways still belongs. Text turned otherwise has to lie half inside.
  return line.orientation != candidate.commonOrientation
             ? column.Contains(rect, kHalfInside)
             : axes.Flow(column).IsValInside(Middle(axes.Flow(rect)));
}

}  // namespace

bool MarkFiguresAndTablesInsideCol(zqRegionPage& page, const zqRect& column, zqAxes axes, int32_t number) {
  constexpr int32_t kAlongColumn = 80;  // percent
  const zqSegm width = axes.Column(column), length = axes.Flow(column), text = axes.Column(page.textRect);
  const auto inside = [&](const zqRect& r) {
    return RectsOverlap(r, column) && width.Contains(axes.Column(r), kNearlyInside) &&
           length.Contains(axes.Flow(r), kHalfInside);
  };
  // A bar that runs down the side of the text belongs to the page.
  const auto isBarAtSide = [&](const zqRect& r) {
    constexpr int32_t kAtSide = 4;  // engine units
    const zqSegm own = axes.Column(r);
    // A bar that reaches beyond the edge of the text gives a negative length and counts as being
    // at the side too.
    return Length(own) < Length(width) / 3 && axes.Flow(r).Contains(length, kAlongColumn) &&
           std::min(Length({text.start, own.start}), Length({own.end, text.end})) <= kAtSide;
  };
  bool any = false;
  for (zqGraphicElem& element : Principals(page)) {
    if (!element.ContainsSubType(zqGrFigure | zqGrBackground) || !inside(element.rect) ||
        isBarAtSide(element.rect))
      continue;
    element.columnNumber = number;
    any = true;
  }
  for (zqRegCandidate& table : zqCandidates(page.tableList.get())) {
    if (!inside(table.complex.BoundRect())) continue;
    table.columnNumb = number;
    any = true;
  }
  return any;
}

bool MakeColumnRegions(zqRegionPage& page, const zqRegCandidate& candidate, bool pageSplit, bool maybeTable) {
  // The loops hold references into this vector, so nothing called from here may add or remove
  // separators.
  const std::vector<zqColSepar>& separators = page.internalSeparators;
  std::vector<zqRegCandidate*> regions;
  int32_t stretches = 0;
  for (const zqColSepar& left : separators) {
    if (left.borderSide > 0) continue;
    for (zqSegm stretch = left.extent; stretch.start < left.extent.end; stretch.start = stretch.end) {
      const zqColSepar* right = NextSeparator(separators, left, stretch.start);
      if (right == nullptr) break;
      stretch.end = EndOfStretch(separators, left, *right, stretch.start);
      // Each round must move forward on the flow axis; an empty stretch would repeat for ever.
      if (stretch.end <= stretch.start) break;
      // Separators that overlap on the column axis leave no room between them. The end is already
      // set, so the loop goes on behind this stretch.
      if (left.position.end >= right->position.start) continue;
      zqRegCandidate* region = MakeStretch(page, candidate, left, *right, stretch, pageSplit);
      // A null region can simply mean a stretch without text; the status tells whether to stop.
      if (page.status != zqStatusOK) return false;
      // Stretches without text count as well, because the number is compared with that of the
      // rules.
      ++stretches;
      if (region == nullptr) continue;
      if (maybeTable) region->state &= ~zqRegTryColumns;
      regions.push_back(region);
    }
  }
  if (stretches > 1) FinalizeHighConfColumns(page, regions, stretches);
  return !regions.empty();
}

zqRegCandidate* MakeOneColumn(zqRegionPage& page, const zqRegCandidate& candidate, zqRect rect,
                              bool pageSplit) {
  const zqAxes axes{AreLinesHorizontal(page, candidate)};
  zqTxtLnSelector selector = SelectorFor(candidate);
  selector.rectToCheck = rect;
  selector.checkMode = kHalfInside;
  OneDSet rows;
  if (EvalSubregionYProjs(page, axes.horizontal, selector, &rows) != zqStatusOK) return nullptr;
  // An end that cuts through a row of text is moved to the nearer side, so that the row falls
  // wholly inside or outside the column.
  rect = axes.Rect(axes.Column(rect),
                   {OutOfRows(rows, axes.Flow(rect).start), OutOfRows(rows, axes.Flow(rect).end)});
  if (!rect.IsValid() || axes.FlowSize(rect) < candidate.minThickness) return nullptr;

  selector.rectToCheck = rect;
  selector.checkMode = kNearlyInside;
  zqRect frame;
  // A candidate without lines, with a negative firstLine, ends the loop at once; the frame stays
  // empty and the answer is null.
  for (int32_t i = candidate.firstLine; i >= 0 && i <= candidate.lastLine; ++i) {
    const zqTxtLn& line = page.lines[static_cast<size_t>(i)];
    if (SelectTextlineFromArray(page, i, selector) && BelongsToColumn(line, candidate, rect, axes))
      frame.Enclose(line.CombinedFrame());
  }
  if (!frame.IsValid()) return nullptr;
  // The region is made from the frame of the lines found and not from the space between the
  // separators, so it takes in text that sticks out and leaves off empty margins.
  selector.rectToCheck = frame;
  zqRegCandidate* region;
  if (MakeRegAndPutInList(page, page.complexList.get(), selector, &region, true) != zqStatusOK ||
      region == nullptr)
    return nullptr;
  // The column of a candidate with a hole or a notch keeps out of it.
  if (candidate.complex.GetNumberOfEntries() > 1 && !candidate.complex.Contains(frame, 100) &&
      (candidate.complex & region->complex))
    page.status = region->complex &= candidate.complex;
  region->parentNumb = candidate.number;
  region->origin = pageSplit ? zqRegColumnPart : zqRegColumn;
  // Only the parts of a page split keep this flag; a finished column loses it.
  if (!pageSplit) region->state &= ~zqRegTryColumns;
  region->commonWritingMode = candidate.commonWritingMode;
  return region;
}
