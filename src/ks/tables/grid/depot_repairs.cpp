// Judging the inner knots of a component, and mending two common slips of the pen: a line that stops a column
// short of its next piece, and a stray line that touches the table.
#include <algorithm>
#include <cstdlib>
#include <optional>

#include "ks/tables/grid/depot.h"

namespace {

/// Beams so close across their direction are pieces of one line.
constexpr int32_t kCollinear = 8;  // units

/// The lines that lie on neither of the component's two outermost grid lines.
zqLineRange InteriorLines(const zqTblDepot& depot, const zqTblComponent& component, zqLineAxis axis) {
  const std::vector<zqBeam>& lines = depot.Lines(axis);
  const zqLineRange& all = component.Of(axis);
  // Pieces of one grid line share a group, so whole groups are dropped at both ends: groups 1, 1,
  // 2, 3, 3 leave only the middle line. With just one or two groups the range ends up empty.
  zqLineRange interior = all;
  while (!interior.IsEmpty() && lines[interior.first].group == lines[all.first].group) ++interior.first;
  while (!interior.IsEmpty() && lines[interior.last].group == lines[all.last].group) --interior.last;
  return interior;
}

/// The component's lines without those at the sides whose state passes the test.
template <class Test>
zqLineRange WithoutSides(const zqTblComponent::Lines& lines, Test isLeftOut) {
  return {lines.first + isLeftOut(lines.firstEdge), lines.last - isLeftOut(lines.lastEdge)};
}

struct InteriorKnots {
  int64_t all = 0;
  int64_t corners = 0;  ///< a table has none

  /// With many corners inside it is a drawing, and not worth mending.
  bool AreSlips() const {
    // 16 knots with 2 corners still pass, 15 do not. A single corner is let off from 6 knots on,
    // and without corners the answer is true even if there are no knots at all.
    constexpr int64_t kKnotsPerCorner = 8, kFewKnots = 5;
    return all >= kKnotsPerCorner * corners || (corners == 1 && all > kFewKnots);
  }
};

InteriorKnots CountLShapedIntersections(const zqTblDepot& depot, const zqTblComponent& component) {
  const zqLineRange rows = InteriorLines(depot, component, zqHorzLines);
  const zqLineRange columns = InteriorLines(depot, component, zqVertLines);
  InteriorKnots count;
  for (const int32_t line : component.horz.knotted) {
    if (!rows.Has(line)) continue;
    for (const zqTblKnot knot : depot.knots.On(zqHorzLines, line, columns.first, columns.last)) {
      ++count.all;
      count.corners += IsCorner(knot.Code());
    }
  }
  return count;
}

// --- Corners inside a table

/// Where a line that ends in a corner would meet another piece of itself, if it went on to the next line.
struct VirtualKnot {
  int32_t piece, crossing;
};

std::optional<VirtualKnot> FindVirtualIntersection(const zqTblDepot& depot, const zqTblComponent& component,
                                                   zqLineAxis axis, int32_t line, int32_t from,
                                                   int32_t step) {
  const auto atEdge = [](zqEdgeState state) { return state != zqEdgeOpen; };
  const zqLineRange parallel = WithoutSides(component.Of(axis), atEdge);
  const zqLineRange crossing = WithoutSides(component.Of(axis.Other()), atEdge);
  const zqSegm level = axis.Across(depot.Lines(axis)[line].rect);
  for (int32_t next = from + step; crossing.Has(next); next += step) {
    const zqBeam& partner = depot.Lines(axis.Other())[next];
    if (partner.firstTable != component.number || axis.Across(partner.rect).OverlapSize(level) <= 0) continue;
    for (const zqTblKnot knot : depot.knots.On(axis.Other(), next, parallel.first, parallel.last)) {
      if (knot.At() != line && axis.Across(depot.Lines(axis)[knot.At()].rect).DistFrom(level) <= kCollinear)
        return VirtualKnot{knot.At(), next};
    }
    // Only the nearest crossing line of this component that spans the line's level is tried.
    // Looking farther would lead the line past a rule that it does not meet.
    break;
  }
  return std::nullopt;
}

/// Leads one of the two lines of a corner on to the next line, where another piece of it ends.
bool RepairOneLShapedIntersection(zqTblDepot& depot, const zqTblComponent& component, int32_t horz,
                                  int32_t vert) {
  const int32_t corner = depot.GetInters(horz, vert);
  for (const zqLineAxis axis : zqBothLineAxes) {
    const int32_t line = axis.horizontal ? horz : vert, at = axis.horizontal ? vert : horz;
    // A corner has one arm along each axis. If the arm towards the start is missing, the line
    // starts here and is led back; otherwise it is led forward.
    const bool backwards = (corner & axis.Back()) == 0;
    const auto meeting = FindVirtualIntersection(depot, component, axis, line, at, backwards ? -1 : 1);
    if (!meeting) continue;

    const int32_t missing = backwards ? axis.Back() : axis.Forward();
    const int32_t towardsCorner = backwards ? axis.Forward() : axis.Back();
    const int32_t pieceEnd = depot.knots.Code(axis, meeting->piece, meeting->crossing);
    // A piece that already runs on towards the corner does not end at the meeting place. This
    // gives up the corner at once, without trying the other direction.
    if ((pieceEnd & towardsCorner) != 0) return false;
    // Both knots must gain an arm, or their codes would contradict each other: a corner with arms
    // right and down gains the left one and becomes a T, and the piece's knot gains the arm that
    // points to it.
    depot.knots.Set(axis, meeting->piece, meeting->crossing, pieceEnd | towardsCorner);
    depot.knots.Set(axis, line, at, corner | missing);

    const zqSegm partner = axis.Along(depot.Lines(axis.Other())[meeting->crossing].rect);
    // Stretches a line up to the near side of the one it meets. The beam and its source, where it
    // has one, must get the same new end.
    const auto extend = [&](zqBeam& beam) {
      if (backwards)
        axis.Start(beam.rect) = partner.end;
      else
        axis.End(beam.rect) = partner.start;
    };
    zqBeam& beam = depot.Lines(axis)[line];
    extend(beam);
    if (beam.source) {
      extend(*beam.source);
      beam.source->modified = true;
    }
    return true;
  }
  return false;
}

// count is the number of corners still to be mended, and the answer is true only once it reaches
// 0. Repairs made before a failure stay in place.
bool LShapedIntersectionsRepaired(zqTblDepot& depot, const zqTblComponent& component, int64_t count) {
  const zqLineRange rows = InteriorLines(depot, component, zqHorzLines);
  const zqLineRange columns = InteriorLines(depot, component, zqVertLines);
  for (const int32_t line : component.horz.knotted) {
    if (!rows.Has(line)) continue;
    const auto onLine = depot.knots.On(zqHorzLines, line, columns.first, columns.last);
    // A copy, because a repair calls Set, which voids the span. The code is read from the matrix
    // again, as an earlier repair may have changed this knot.
    for (const zqTblKnot knot : std::vector(onLine.begin(), onLine.end())) {
      if (!IsCorner(depot.GetInters(line, knot.At()))) continue;
      if (!RepairOneLShapedIntersection(depot, component, line, knot.At())) break;
      if (--count == 0) return true;
    }
  }
  return false;
}

// --- Stray lines

/// A line whose only knot is a T at one of its ends.
struct StrayLine {
  int32_t line, crossing;
};

std::vector<StrayLine> FindIsolatedTIntersections(const zqTblDepot& depot, const zqTblComponent& component,
                                                  zqLineAxis axis) {
  // A closed side is a border of the table and so no stray. On the crossing axis it is the partly
  // closed sides that are left out, so a knot with such a side does not count.
  const zqLineRange lines = WithoutSides(component.Of(axis), [](zqEdgeState s) { return s == zqEdgeClosed; });
  const zqLineRange crossing =
      WithoutSides(component.Of(axis.Other()), [](zqEdgeState s) { return s == zqEdgePartly; });
  std::vector<StrayLine> strays;
  for (const int32_t line : component.Of(axis).knotted) {
    if (!lines.Has(line) || depot.Lines(axis)[line].IsMadeUp()) continue;
    const auto knots = depot.knots.On(axis, line, crossing.first, crossing.last);
    if (knots.size() != 1) continue;
    const zqTblKnot only = knots.front();
    if ((only.Code() == axis.StartT() || only.Code() == axis.EndT()) &&
        !depot.Lines(axis.Other())[only.At()].IsMadeUp())
      strays.push_back({line, only.At()});
  }
  return strays;
}

/// Whether the rules between columns end together with others where no rule closes the table: they part the
/// cells of its last row, or the first.
bool PartCellsAtOpenSide(const zqTblDepot& depot, const zqTblComponent& component,
                         const std::vector<StrayLine>& uprights) {
  return std::ranges::all_of(uprights, [&](const StrayLine& stray) {
    // A T without an arm upwards means that the line starts there and hangs down, so its loose end
    // is the bottom; otherwise it is the top.
    const bool atFoot = depot.GetInters(stray.crossing, stray.line) == zqVertLines.StartT();
    const auto endOf = [&](int32_t line) {
      const zqRect& rect = depot.vertBeams[line].rect;
      return atFoot ? rect.bottom : rect.top;
    };
    const auto isLevel = [&](int32_t line) {
      return std::abs(endOf(line) - endOf(stray.line)) <= depot.intersTol;
    };
    // The stray line is itself among those counted, so more than 1 asks for at least one other
    // that ends level with it.
    return (atFoot ? component.horz.lastEdge : component.horz.firstEdge) == zqEdgeOpen &&
           std::ranges::count_if(component.vert.knotted, isLevel) > 1;
  });
}

}  // namespace

bool zqTblDepot::LineAlternationsAreValid(const zqTblComponent& component, zqLineAxis axis, int32_t line,
                                          int32_t* failedAt) const {
  const zqTblComponent::Lines& crossing = component.Of(axis.Other());
  const zqSegm extent = axis.Along(Lines(axis)[line].rect), table = axis.Along(component.outer);
  const auto reaches = [this](int32_t end, int32_t side) {
    return std::abs(int64_t{end} - side) < intersTol;
  };
  const auto verdict = [failedAt](int32_t at) {
    if (failedAt) *failedAt = at;
    return at < 0;
  };

  const auto onLine = knots.On(axis, line, crossing.first, crossing.last);
  int32_t previous = zqIntersNone;
  for (const zqTblKnot knot : onLine) {
    const bool starts = knot.Code() == axis.StartT();
    bool sound = true;
    // A first knot with an arm backwards means that the line began earlier, which it may do only
    // at the table's side. After a gap the line must start with a T, unless the first side is not
    // closed; while it runs it cannot start again. StartT, cross, EndT, StartT, EndT is sound;
    // StartT followed by StartT fails at the second.
    if (previous == zqIntersNone && knot.HasArms(axis.Back()))
      sound = reaches(extent.start, table.start);
    else if (previous == zqIntersNone || previous == axis.EndT())
      sound = starts || crossing.firstEdge != zqEdgeClosed;
    else if (previous == axis.StartT() || previous == zqIntersCross)
      sound = !starts;
    if (!sound) return verdict(knot.At());
    previous = knot.Code();
  }
  // If the last knot still leads on, the line must reach the far side of the table, where that
  // side is closed.
  const bool looseEnd = crossing.lastEdge == zqEdgeClosed && (previous & axis.Forward()) != 0 &&
                        !reaches(extent.end, table.end);
  return verdict(looseEnd ? onLine.back().At() : -1);
}

bool zqTblDepot::CornersAreSlips(const zqTblComponent& component) const {
  return CountLShapedIntersections(*this, component).AreSlips();
}

bool zqTblDepot::InternalIntersectionsAreValid(const zqTblComponent& component) {
  // Corners are mended only after all other tests, so a component that fails one of those is left
  // as it was.
  const InteriorKnots count = CountLShapedIntersections(*this, component);
  if (!count.AreSlips()) return false;

  for (const zqLineAxis axis : zqBothLineAxes) {
    const zqLineRange interior = InteriorLines(*this, component, axis);
    for (const int32_t line : component.Of(axis).knotted)
      if (interior.Has(line) && !LineAlternationsAreValid(component, axis, line)) return false;
  }
  return count.corners == 0 || LShapedIntersectionsRepaired(*this, component, count.corners);
}

bool zqTblDepot::FixIsolatedTIntersections() {
  constexpr int32_t kManyComponents = 5;  // such a page is a drawing or a form
  constexpr int64_t kMostFaults = 4;
  if (compCount >= kManyComponents) return false;

  bool changed = false;
  for (int32_t n = 0; n < compCount; ++n) {
    const zqTblComponent component = FindTableParams(n);
    if (const auto [rows, cols] = ComponentRowsAndCols(component); rows < 2 || cols < 2) continue;
    const auto level = FindIsolatedTIntersections(*this, component, zqHorzLines);
    const auto upright = FindIsolatedTIntersections(*this, component, zqVertLines);
    if (level.empty() == upright.empty()) continue;

    const zqLineAxis axis{!level.empty()};
    const std::vector<StrayLine>& strays = axis.horizontal ? level : upright;
    if (!axis.horizontal && PartCellsAtOpenSide(*this, component, upright)) continue;
    const auto [all, corners] = CountLShapedIntersections(*this, component);
    // 2 corners and 2 strays are just within the 4 faults; a third stray is too many. Without
    // corners the strays are bounded only by the interior knots, which must outnumber them.
    if (std::ssize(strays) >= all || (corners > 0 && corners + std::ssize(strays) > kMostFaults)) continue;
    for (const StrayLine& stray : strays) {
      // Set takes the knot out of the lists of both lines. The strays hold plain line numbers, not
      // spans, so they stay good while the lists change.
      knots.Set(axis, stray.line, stray.crossing, zqIntersNone);
      Lines(axis)[stray.line].active = false;
    }
    changed = true;
  }
  return changed;
}
