// Changing the grid of a prototype: merging cells, and mending inner lines that end in the open.
#include <algorithm>

#include "foundation/histogram.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/tables/grid/prototype.h"

namespace {

/// The room between two grid lines, and how thick the thicker of them is.
struct Block {
  zqSegm room;
  int32_t border = 0;
};

/// Of the rows or columns from first to first + more; without room when the grid has not all of them.
Block BlockOf(const OneDSet& lines, int32_t first, int32_t more) {
  if (first < 0 || more < 0 || int64_t{first} + more + 1 >= lines.Count()) return {};
  const zqSegm from = lines.GetSegm(first), to = lines.GetSegm(first + more + 1);
  return {{from.end, to.start}, std::max(from.end - from.start, to.end - to.start)};
}

void MergeSlices(zqTblPrototype& grid, zqLineAxis axis, int32_t first, int32_t more) {
  const OneDSet& crossing = grid.GridLines(axis.Other());
  const Block along = BlockOf(crossing, 0, crossing.Count() - 2);
  const zqRect merged = axis.Rect(along.room, BlockOf(grid.GridLines(axis), first, more).room);
  if (more < 1 || !merged.IsValid()) return;
  grid.depot.SubtractRect(axis.horizontal, merged, along.border);
  grid.gridBuilt = false;
}

/// The nearest line that lies in the way of a beam, seen from one of its knots.
struct Neighbour {
  int32_t line = -1;
  bool crossed = false;

  /// There is one, and the beam stops short of it.
  bool IsMissed() const { return line >= 0 && !crossed; }
};

/// A loose end is led on when it has come most of the way. Text that stands only beside it, or only beside
/// the gap, decides instead.
bool ShouldExtend(const zqSegm& piece, const zqSegm& gap, const zqHistogram* text) {
  constexpr int64_t kFarMore = 16;
  if (text) {
    const int64_t besidePiece = text->GetAverage1000(piece), besideGap = text->GetAverage1000(gap);
    if (besidePiece > kFarMore * besideGap) return true;
    if (besideGap > kFarMore * besidePiece) return false;
  }
  return segm::WideLength(gap) < segm::WideLength(piece);
}

/// One inner line of a table, to be mended at the knot where it goes wrong.
class LineRepair {
 public:
  LineRepair(zqTblPrototype& grid, zqLineAxis axis, int32_t line, int32_t knot)
      : m_grid(grid), m_depot(grid.depot), m_axis(axis), m_line(line), m_knot(knot) {}

  bool FixBeam(const zqHistogram* textRows) {
    if (Code() != zqIntersCross) return false;
    const Neighbour before = CheckNeighborCrossings(-1), after = CheckNeighborCrossings(1);
    if (before.crossed && after.crossed) return false;

    const zqHistogram* text = m_axis.horizontal ? nullptr : textRows;
    const zqSegm beam = Along(m_axis, m_line), knot = Crossing(m_knot);
    const bool extendBack = before.IsMissed() && ShouldExtend({beam.start, knot.start},
                                                              {Crossing(before.line).end, beam.start}, text);
    const bool extendForward =
        after.IsMissed() && ShouldExtend({knot.end, beam.end}, {beam.end, Crossing(after.line).start}, text);
    if (extendBack) SetKnot(before.line, m_axis.StartT());
    if (extendForward) SetKnot(after.line, m_axis.EndT());

    const bool back = before.crossed || extendBack, forward = after.crossed || extendForward;
    if (!back || !forward) SetKnot(m_knot, back ? m_axis.EndT() : forward ? m_axis.StartT() : zqIntersNone);
    return true;
  }
  bool TryToExtendBeam(const zqRect& table) {
    constexpr int64_t kMostMissing = 5;  // per cent of the table
    zqSegm drawn = Along(m_axis, m_line);
    const zqLineRange pieces =
        m_grid.GetBeamsForAProj(m_axis.horizontal, m_depot.Lines(m_axis)[m_line].group);
    for (int32_t piece = pieces.first; piece <= pieces.last; ++piece) drawn.Enclose(Along(m_axis, piece));
    const int64_t length = m_axis.Length(table);
    if (length - drawn.OverlapSize(m_axis.Along(table)) > length * kMostMissing / 100) return false;

    // The new knot is the mirror image of this one; a T that runs along the line has none.
    const int32_t code = Code(), along = m_axis.Back() | m_axis.Forward(), across = code & ~along;
    if ((code & along) == along && code != zqIntersCross) return false;
    const Neighbour before = CheckNeighborCrossings(-1), after = CheckNeighborCrossings(1);
    const bool back = before.IsMissed() && (code & m_axis.Back()) != 0;
    const bool forward = after.IsMissed() && (code & m_axis.Forward()) != 0;
    if (back) SetKnot(before.line, across | m_axis.Forward());
    if (forward) SetKnot(after.line, across | m_axis.Back());
    return back || forward;
  }
  /// At a corner: how far it is to the next line, and leading the line on to that.
  int64_t WayOn() const {
    const Neighbour next = Next();
    return next.line < 0 ? INT64_MAX : int64_t{Crossing(next.line).DistFrom(Crossing(m_knot))};
  }
  void LeadOn() {
    const bool forward = EndsHere(m_axis.Forward());
    const Neighbour next = Next();
    const int32_t through = m_axis.Other().Back() | m_axis.Other().Forward();
    const int32_t there = next.crossed ? m_depot.knots.Code(m_axis, m_line, next.line) : through;
    SetKnot(m_knot, Code() | (forward ? m_axis.Forward() : m_axis.Back()));
    SetKnot(next.line, there | (forward ? m_axis.Back() : m_axis.Forward()));
  }

 private:
  Neighbour Next() const { return CheckNeighborCrossings(EndsHere(m_axis.Forward()) ? 1 : -1); }
  bool EndsHere(int32_t arm) const { return (Code() & arm) == 0; }
  Neighbour CheckNeighborCrossings(int32_t step) const {
    const std::vector<zqBeam>& crossing = m_depot.Lines(m_axis.Other());
    const zqRect& own = m_depot.Lines(m_axis)[m_line].rect;
    for (int32_t next = m_knot + step; next >= 0 && next < std::ssize(crossing); next += step) {
      if (m_depot.knots.Code(m_axis, m_line, next) != zqIntersNone) return {next, true};
      if (OverlapAcross(own, crossing[next].rect, m_axis.horizontal) > 0) return {next, false};
    }
    return {};
  }
  zqSegm Along(zqLineAxis of, int32_t line) const { return m_axis.Along(m_depot.Lines(of)[line].rect); }
  zqSegm Crossing(int32_t line) const { return Along(m_axis.Other(), line); }
  int32_t Code() const { return m_depot.knots.Code(m_axis, m_line, m_knot); }
  void SetKnot(int32_t crossing, int32_t code) { m_depot.knots.Set(m_axis, m_line, crossing, code); }

  zqTblPrototype& m_grid;
  zqTblDepot& m_depot;
  const zqLineAxis m_axis;
  const int32_t m_line, m_knot;
};

}  // namespace

bool zqTblPrototype::CloseCorners() {
  if (!depot.CornersAreSlips(depot.FindTableParams(0))) return false;
  for (int32_t line = 1; line + 1 < std::ssize(depot.horzBeams); ++line) {
    const auto onLine = depot.knots.On(zqHorzLines, line);
    for (const zqTblKnot knot : std::vector(onLine.begin(), onLine.end())) {
      const bool inside = knot.At() > 0 && knot.At() + 1 < std::ssize(depot.vertBeams);
      if (!inside || !IsCorner(depot.GetInters(line, knot.At()))) continue;
      LineRepair level(*this, zqHorzLines, line, knot.At()), upright(*this, zqVertLines, knot.At(), line);
      const int64_t along = level.WayOn(), down = upright.WayOn();
      if (std::min(along, down) < INT64_MAX) (along < down ? level : upright).LeadOn();
    }
  }
  return IsValid(true, true);
}

void zqTblPrototype::MergeRows(int32_t row, int32_t more) { MergeSlices(*this, zqHorzLines, row, more); }
void zqTblPrototype::MergeCols(int32_t col, int32_t more) { MergeSlices(*this, zqVertLines, col, more); }

void zqTblPrototype::MergeCells(int32_t row, int32_t col, int32_t moreRows, int32_t moreCols) {
  const Block rows = BlockOf(horzLines, row, moreRows), cols = BlockOf(vertLines, col, moreCols);
  const zqRect merged = zqHorzLines.Rect(cols.room, rows.room);
  if ((moreRows == 0 && moreCols == 0) || !merged.IsValid()) return;
  depot.SubtractRect(true, merged, cols.border);
  depot.SubtractRect(false, merged, rows.border);
  gridBuilt = false;
}

bool zqTblPrototype::MergeParallelProjs(bool horizontal) {
  OneDSet& lines = horizontal ? horzLines : vertLines;
  if (mergeSize == 0 || lines.Count() < 2) return false;
  const int32_t size = mergeSize > 0 ? mergeSize : lines.MaxSegmSize();
  return size >= lines.MinGapSize() && lines.CloseSmallGaps(size) == zqStatusOK;
}

bool zqTblPrototype::RepairBeams(int32_t rotation, const zqHistogram* textRows) {
  if (depot.horzBeams.empty() || depot.vertBeams.empty()) return false;
  bool insideIsSound = false;
  if (IsValid(true, true, &insideIsSound)) return true;
  if (insideIsSound) return IsValid(true, true);

  const zqTblComponent table = depot.FindTableParams(0);
  for (const zqLineAxis axis : zqBothLineAxes) {
    const bool partsRows = axis.horizontal ? rotation == 0 : rotation == 90 || rotation == 270;
    for (int32_t line = table.Of(axis).first + 1; line < table.Of(axis).last; ++line) {
      // Each repair turns a cross into less, or adds a knot that is no cross: there is an end to them.
      for (int32_t knot = 0; !depot.LineAlternationsAreValid(table, axis, line, &knot);) {
        LineRepair repair(*this, axis, line, knot);
        if (!repair.FixBeam(textRows) && !(partsRows && repair.TryToExtendBeam(table.outer))) break;
      }
    }
  }
  return IsValid(true, true);
}
