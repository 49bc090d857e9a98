// The components of a depot: numbering, measuring and handing them over; and the depot that is one table.
#include <algorithm>
#include <cstdlib>
#include <memory>
#include <optional>

#include "ks/common/geometry.h"
#include "ks/tables/grid/depot.h"
#include "ks/tables/grid/prototype.h"

namespace {

/// A side of a component: its first or its last line of one direction.
struct Side {
  zqLineAxis axis;
  bool first;

  // The result is a place in the depot's array. For an empty component the last line would be -1,
  // so callers must test IsEmpty first.
  int32_t Line(const zqTblComponent& c) const { return first ? c.Of(axis).first : c.Of(axis).last; }
  zqEdgeState State(const zqTblComponent& c) const {
    return first ? c.Of(axis).firstEdge : c.Of(axis).lastEdge;
  }
  /// The arm that points into the table.
  int32_t Inward() const { return first ? axis.Other().Forward() : axis.Other().Back(); }
  // This is the outer edge: the start of the first line, the end of the last.
  int32_t Edge(const zqRect& rect) const { return first ? axis.Across(rect).start : axis.Across(rect).end; }
};
/// Top, bottom, left, right.
constexpr Side kSides[] = {
    {zqHorzLines, true}, {zqHorzLines, false}, {zqVertLines, true}, {zqVertLines, false}};

// The difference is taken in 64 bits, so that coordinates of opposite sign cannot overflow it.
int64_t Apart(int32_t a, int32_t b) { return std::abs(int64_t{a} - b); }

// The codes must match exactly, so an arm that points out of the table spoils the corner. The top
// side needs down and right at the first vertical line, and down and left at the last.
bool HasCorners(const zqTblDepot& depot, const zqTblComponent& component, const Side& side) {
  const zqLineRange& crossing = component.Of(side.axis.Other());
  const int32_t line = side.Line(component);
  return depot.knots.Code(side.axis, line, crossing.first) == (side.Inward() | side.axis.Forward()) &&
         depot.knots.Code(side.axis, line, crossing.last) == (side.Inward() | side.axis.Back());
}

/// Whether the outermost line is as long as the table.
bool SpansTable(const zqTblDepot& depot, const zqTblComponent& component, const Side& side) {
  const zqRect& line = depot.Lines(side.axis)[side.Line(component)].rect;
  const zqSegm drawn = side.axis.Along(line), whole = side.axis.Along(component.outer);
  // With an intersTol of 16 and a table from 100 to 900, a thin line from 110 to 890 spans it, and
  // one from 120 does not. A line thicker than the tolerance gets its own thickness as slack.
  const int32_t slack = std::max(depot.intersTol, side.axis.Thickness(line));
  return Apart(drawn.start, whole.start) <= slack && Apart(drawn.end, whole.end) <= slack;
}

// Corners settle the matter before any measuring. Without them the distance from the edge of the
// component comes first: if crossing lines begin at 100 and the first line lies at 140, the side
// is open with a tolerance of 16. Length matters just for a line that lies at the edge.
zqEdgeState StateOf(const zqTblDepot& depot, const zqTblComponent& component, const Side& side) {
  if (HasCorners(depot, component, side)) return zqEdgeClosed;
  const zqRect& line = depot.Lines(side.axis)[side.Line(component)].rect;
  if (Apart(side.Edge(line), side.Edge(component.outer)) > depot.intersTol) return zqEdgeOpen;
  return SpansTable(depot, component, side) ? zqEdgeClosed : zqEdgePartly;
}

// Between the corners each knot must have both arms along the side and the one inward. With two
// crossing lines there is nothing between, and the corners alone decide.
bool IsProperBorder(const zqTblDepot& depot, const zqTblComponent& component, const Side& side) {
  const zqLineRange& crossing = component.Of(side.axis.Other());
  const int32_t inwardT = side.Inward() | side.axis.Back() | side.axis.Forward();
  return HasCorners(depot, component, side) &&
         std::ranges::all_of(
             depot.knots.On(side.axis, side.Line(component), crossing.first + 1, crossing.last - 1),
             [inwardT](zqTblKnot knot) { return knot.Code() == inwardT; });
}

}  // namespace

void zqTblDepot::MarkTablesComponents() {
  m_members.clear();
  // The members stay empty here, since FindTableParams takes the one table from the whole arrays.
  // Lines without knots are not marked.
  if (oneTable) {
    compCount = 1;
    for (const zqLineAxis axis : zqBothLineAxes) {
      std::vector<zqBeam>& lines = Lines(axis);
      for (int32_t i = 0; i < std::ssize(lines); ++i)
        if (!knots.On(axis, i).empty()) lines[i].firstTable = lines[i].lastTable = 0;
    }
    return;
  }

  for (const zqLineAxis axis : zqBothLineAxes)
    for (zqBeam& line : Lines(axis)) line.firstTable = L_M_4, line.lastTable = -L_M_4;
  compCount = 0;
  // This is a stack of lines whose knots are still to be followed. The walk goes from a line to
  // those that cross it, and so changes direction at each step.
  std::vector<std::pair<zqLineAxis, int32_t>> reached;
  const auto reach = [&](zqLineAxis axis, int32_t i) {
    zqBeam& line = Lines(axis)[i];
    // The mark is set when a line is put on the stack, so each line gets there once and the walk
    // ends though the grid is full of circles.
    if (line.lastTable >= 0) return;
    line.firstTable = line.lastTable = compCount;
    reached.emplace_back(axis, i);
  };
  // A knot has a horizontal line, so seeds of that direction find every component. The array is
  // sorted downwards, which gives the numbers their order.
  for (int32_t seed = 0; seed < std::ssize(horzBeams); ++seed) {
    if (horzBeams[seed].lastTable >= 0 || knots.On(zqHorzLines, seed).empty()) continue;
    // Members are added in step with compCount, so the component's number is also its place in
    // m_members.
    Members& members = m_members.emplace_back();
    reach(zqHorzLines, seed);
    while (!reached.empty()) {
      const auto [axis, i] = reached.back();
      reached.pop_back();
      members.lines[axis.horizontal].push_back(i);
      for (const zqTblKnot knot : knots.On(axis, i)) reach(axis.Other(), knot.At());
    }
    // The stack yields the lines in no useful order. FindTableParams takes the front and back as
    // the range, and IsolatedInternalLines does a binary search.
    for (std::vector<int32_t>& lines : members.lines) std::ranges::sort(lines);
    ++compCount;
  }
}

// The members date from the numbering, but the knots are looked up now. That is how a removed
// component comes out empty while the others keep their numbers.
zqTblComponent zqTblDepot::FindTableParams(int32_t n) const {
  zqTblComponent component;
  component.number = n;
  component.outer = oneTable ? area : zqEnclosesNothing();
  for (const zqLineAxis axis : zqBothLineAxes) {
    zqTblComponent::Lines& own = component.Of(axis);
    if (oneTable) {
      // An empty array gives a last line of -1, which IsEmpty recognizes.
      own.last = static_cast<int32_t>(Lines(axis).size()) - 1;
      for (int32_t i = 0; i <= own.last; ++i)
        if (!knots.On(axis, i).empty()) own.knotted.push_back(i);
    } else if (n >= 0 && n < std::ssize(m_members)) {
      for (const int32_t i : m_members[n].lines[axis.horizontal]) {
        if (knots.On(axis, i).empty()) continue;
        own.knotted.push_back(i);
        component.outer.Enclose(Lines(axis)[i].rect);
      }
      if (!own.knotted.empty()) own.first = own.knotted.front(), own.last = own.knotted.back();
    }
  }
  // This must come last, because the edges are judged by the finished ranges and the outer
  // rectangle.
  AreEdgesClosed(component);
  return component;
}

void zqTblDepot::AreEdgesClosed(zqTblComponent& component) const {
  // An empty range has no outermost line to look up.
  if (component.IsEmpty()) return;
  for (const Side& side : kSides) {
    zqTblComponent::Lines& lines = component.Of(side.axis);
    (side.first ? lines.firstEdge : lines.lastEdge) = StateOf(*this, component, side);
  }
}

zqRect zqTblDepot::InnerRect(const zqTblComponent& component) const {
  zqRect inner = component.outer;
  if (component.IsEmpty()) return inner;
  for (const Side& side : kSides) {
    const std::vector<zqBeam>& lines = Lines(side.axis);
    const zqLineAxis inward = side.axis.Other();
    const int32_t group = lines[side.Line(component)].group;
    // The arrays are sorted by group, which allows the binary search. Every line of the group
    // counts: with first lines at 100 to 103 and 101 to 106, the inside starts at 106.
    for (auto line = std::ranges::lower_bound(lines, group, {}, &zqBeam::group);
         line != lines.end() && line->group == group; ++line) {
      const zqSegm across = side.axis.Across(line->rect);
      if (side.first)
        inward.Start(inner) = std::max(inward.Start(inner), across.end);
      else
        inward.End(inner) = std::min(inward.End(inner), across.start);
    }
  }
  return inner;
}

std::pair<int32_t, int32_t> zqTblDepot::ComponentRowsAndCols(const zqTblComponent& component) const {
  const auto between = [&](zqLineAxis axis) {
    int32_t groups = 0, last = -1;
    // The knotted lines ascend, so equal groups are neighbours and count once. Groups 1, 1, 2 and
    // 5 are three, with two rows or columns between them; a single group still gives 1.
    for (const int32_t i : component.Of(axis).knotted) {
      groups += Lines(axis)[i].group != last;
      last = Lines(axis)[i].group;
    }
    return std::max(groups - 1, 1);
  };
  return {between(zqHorzLines), between(zqVertLines)};
}

// The beams are disabled and keep their places, so the numbers held for other components stay
// right. They leave the arrays when CalcIntersectMatrix next sorts them. Without its knots the
// component is empty for FindTableParams.
void zqTblDepot::RemoveTable(const zqTblComponent& component) {
  for (const zqLineAxis axis : zqBothLineAxes)
    for (const int32_t i : component.Of(axis).knotted) Lines(axis)[i].disabled = true;
  knots.Remove(component.horz.knotted, component.vert.knotted);
}

bool zqTblDepot::ValidateEdges(int32_t n, bool* top, bool* bottom, bool* left, bool* right) const {
  const bool exists = n >= 0 && n < compCount;
  const zqTblComponent component = FindTableParams(n);
  bool* const outputs[] = {top, bottom, left, right};
  bool all = exists;
  for (size_t i = 0; i < std::size(kSides); ++i) {
    // A number out of range sets the outputs to true, though the answer is false. An empty
    // component passes, which is why IsValid tests for that itself. The loop does not stop at a
    // failure, so that all outputs are filled.
    const bool proper = !exists || component.IsEmpty() || IsProperBorder(*this, component, kSides[i]);
    if (outputs[i]) *outputs[i] = proper;
    all = all && proper;
  }
  return all;
}

bool zqTblDepot::IsValid(int32_t n, bool checkInternal, bool checkEdges, bool* internalOk, bool* edgesOk) {
  const zqTblComponent component = FindTableParams(n);
  // The inner knots are tested first because that may repair some, and ValidateEdges then measures
  // the component anew. A test that was not asked for counts as passed, but an empty component
  // fails both.
  const bool inside = !component.IsEmpty() && (!checkInternal || InternalIntersectionsAreValid(component));
  const bool around =
      !component.IsEmpty() && (!checkEdges || ValidateEdges(n, nullptr, nullptr, nullptr, nullptr));
  if (internalOk) *internalOk = inside;
  if (edgesOk) *edgesOk = around;
  return inside && around;
}

int16_t zqTblDepot::ExtractNthTableComponent(int32_t n, zqTblPrototype& prototype) const {
  // The prototype is left as it was in this case, not cleared.
  if (n < 0 || n >= compCount || beams.empty()) return zqStatusOK;
  prototype.Clear();
  // The tolerances are handed over after Clear and before the table is made, so that the prototype
  // judges the lines by the same measures.
  prototype.depot.minTableSize = minTableSize;
  prototype.depot.intersTol = intersTol;
  const zqTblComponent component = FindTableParams(n);
  for (const zqLineAxis axis : zqBothLineAxes) {
    for (const int32_t i : component.Of(axis).knotted) {
      // A copy is passed because AddBeam takes a beam that it may change, and this method must not
      // touch the depot. It lives for one pass of the loop, so it must not be remembered as a
      // source.
      zqBeam line = Lines(axis)[i];
      if (line.IsUsable()) prototype.AddBeam(line, false);
    }
  }
  return prototype.MakeTableFromBeamList(nullptr);
}

void zqTblDepot::StoreTableBeams(int32_t n, zqList& out) const {
  const zqTblComponent component = FindTableParams(n);
  for (const zqLineAxis axis : zqBothLineAxes) {
    for (const int32_t i : component.Of(axis).knotted) {
      const zqBeam& line = Lines(axis)[i];
      const zqSegm drawn = axis.Along(line.rect);
      // This holds the start of the segment under way, and is empty between segments.
      std::optional<int32_t> start;
      const auto onLine = knots.On(axis, i);
      if (onLine.size() < 2) continue;  // it parts nothing
      // Take knots with crossing lines at 100 to 103, 200 to 203, 300 to 303 and 500 to 503. If
      // the second has no arm forward and the third none back, the segments run from 100 to 203
      // and from 300 to 503. Where the line runs on past its first or last knot, its own end is
      // taken instead.
      for (const zqTblKnot& knot : onLine) {
        const zqSegm crossing = axis.Along(Lines(axis.Other())[knot.At()].rect);
        // A line may begin or end in the open, beside a cell that covers several columns.
        if (!knot.HasArms(axis.Back()))
          start = crossing.start;
        else if (&knot == &onLine.front())
          start = drawn.start;
        const bool ends = !knot.HasArms(axis.Forward());
        if (!start || !(ends || &knot == &onLine.back())) continue;
        auto segment = std::make_unique<zqBeam>();
        segment->rect = axis.Rect({*start, ends ? crossing.end : drawn.end}, axis.Across(line.rect));
        segment->horizontal = axis.horizontal;
        segment->vertical = !axis.horizontal;
        segment->type = zqBeamBuilt;
        segment->owner = line.owner;
        segment->lineStyle = line.lineStyle;
        // The list takes over the beam here.
        out.Append(0, nullptr, segment.release(), zqOwned);
        start.reset();
      }
    }
  }
}

int16_t zqTblDepot::ForceOneTable(const zqRect* rect) {
  if (rect) area = *rect;
  if (beams.empty()) return zqStatusRefused;
  // Without a limit the area starts inside out and grows around every beam that can rule a table.
  // With one, a beam must overlap the area, as grown so far, to extend it.
  const bool limited = rect != nullptr || area.IsValid();
  if (!limited) area = zqEnclosesNothing();
  for (zqBeam& beam : beams) {
    if (!CanRuleTable(beam) || (limited && !RectsOverlap(area, beam.rect))) continue;
    area.Enclose(beam.rect);
    // UnpackBeams skips beams without a direction, so they must get one before the arrays are
    // filled.
    if (!beam.horizontal && !beam.vertical) DirectByShape(beam);
  }
  MakeLineRelations();
  // The flag must be set before the marking, which otherwise would number separate components.
  // Closing the edges in turn needs the knots and the flag.
  oneTable = true;
  MarkTablesComponents();
  CloseTableEdges();
  return zqStatusOK;
}

void zqTblDepot::CloseTableEdges() {
  const zqTblComponent table = FindTableParams(0);
  // The measures are taken once, before any side is changed. If there are no arrays, all four
  // sides count as open and get new beams, so no line is looked up.
  if (table.IsClosed() || !table.outer.IsValid()) return;
  // New beams go into the list, and unpacking that undoes what is done to the arrays.
  const bool unpack = table.horz.OpenEdges() + table.vert.OpenEdges() > 0;
  for (const Side& side : kSides) {
    const zqLineAxis axis = side.axis;
    const zqSegm whole = axis.Along(table.outer);
    if (side.State(table) == zqEdgeOpen) {
      // Ends lie one past the last unit, so a table from 100 to 500 gets borders at 100 to 101 and
      // at 499 to 500, both inside its area.
      const int32_t at = side.Edge(table.outer) - (side.first ? 0 : 1);
      AddBeam(axis.Rect(whole, {at, at + 1}), 100, zqBeamVirtual);
    } else if (side.State(table) == zqEdgePartly || (axis.horizontal && !SpansTable(*this, table, side))) {
      // The rule above the first row may leave out the empty cell in its corner.
      zqBeam& border = Lines(axis)[side.Line(table)];
      // The border keeps its thickness and gets the full length of the table. The other lines of
      // its group are then covered by it and are disabled below.
      zqRect extended = border.rect;
      extended.Enclose(axis.Rect(whole, axis.Across(border.rect)));
      if (unpack)
        ResetBeam(border.rect, extended);
      else
        border.rect = extended;
      border.modified = true;
      border.type = zqBeamBuilt;
      for (zqBeam& piece : Lines(axis))
        if (piece.group == border.group && &piece != &border) piece.disabled = true;
    }
  }
  // After an unpacking knots are sought with twice the tolerance, 32 for an intersTol of 16, so
  // that lines which stop short of a new border still meet it.
  if (unpack)
    MakeLineRelations(0, kLeastRuleGap, 2 * intersTol);
  else
    CalcIntersectMatrix();
  // Either way the arrays were sorted again and the members dropped, so the lines must be marked
  // anew.
  MarkTablesComponents();
}

int32_t zqTblDepot::IsolatedInternalLines(int32_t n, bool horizontal, bool deleteFromList) {
  const zqLineAxis axis{horizontal};
  const zqTblComponent component = FindTableParams(n);
  const zqTblComponent::Lines& own = component.Of(axis);
  int32_t count = 0;
  for (int32_t i = own.first + 1; i < own.last; ++i) {
    zqBeam& line = Lines(axis)[i];
    if (line.firstTable >= 0 && std::ranges::binary_search(own.knotted, i)) continue;
    // Disabling keeps the places of the other lines, so the loop and the ranges stay right.
    line.disabled = true;
    // If the beam stays in the list, the next unpacking brings the line back.
    if (deleteFromList) DeleteBeam(line.rect);
    ++count;
  }
  return count;
}
