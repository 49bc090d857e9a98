// Loading the beams of a prototype, and building its grid.
#include "ks/tables/grid/prototype.h"

#include <algorithm>
#include <array>
#include <cstdlib>

#include "ks/common/directions.h"
#include "ks/common/geometry.h"

namespace {

/// A side of the table while beams are loaded: a hairline at first, which grows over the beams that lie on
/// it.
struct Edge {
  zqLineAxis axis;
  zqRect line;
  zqRect band;              ///< a beam of the side's full length in here is the side
  int32_t slack = 0;        ///< by which such a beam may be shorter or longer
  zqBeam* drawn = nullptr;  ///< the first beam found on it

  void Take(zqBeam& beam, const zqRect& rect) {
    if (!drawn) drawn = &beam;
    line.Enclose(rect);
  }
};
/// Top, bottom, left, right.
using Edges = std::array<Edge, 4>;

/// A strip inside the table along one of its sides.
zqRect Strip(const zqRect& table, zqLineAxis axis, bool first, int32_t thickness) {
  const zqSegm across = axis.Across(table);
  return axis.Rect(axis.Along(table),
                   first ? zqSegm(across.start, zqClampCoord(int64_t{across.start} + thickness))
                         : zqSegm(zqClampCoord(int64_t{across.end} - thickness), across.end));
}

Edges MakeEdges(const zqRect& table, const std::vector<zqBeam*>& beams) {
  OneDSet extents[2];
  for (const zqBeam* beam : beams) extents[beam->horizontal] += ExtentAcross(beam->rect, beam->horizontal);
  const auto edge = [&](zqLineAxis axis, bool first) {
    const OneDSet& lines = extents[axis.horizontal];
    const int32_t band = extents[true].Count() > 0 ? zqClampCoord(int64_t{lines.MinSegmSize()} + 1) : 1;
    return Edge{axis, Strip(table, axis, first, 1), Strip(table, axis, first, band),
                std::max(2, zqClampCoord((int64_t{lines.MinGapSize()} + 1) / 2))};
  };
  return {edge(zqHorzLines, true), edge(zqHorzLines, false), edge(zqVertLines, true),
          edge(zqVertLines, false)};
}

/// Gives a beam to the sides that it lies on. True when one has grown, so that it may touch further beams.
bool OfferToEdges(Edges& edges, zqBeam& beam, const zqRect& table) {
  constexpr int32_t kThickestBorder = 20;  // units; a bar stays a line of its own
  if (ShorterSide(beam.rect) > kThickestBorder) return false;
  zqRect rect = beam.rect;
  rect.ClipTo(table);

  for (Edge& edge : edges) {
    if (edge.axis.horizontal != beam.horizontal || !edge.band.Contains(rect, 100)) continue;
    const zqSegm side = edge.axis.Along(edge.line), own = edge.axis.Along(rect);
    if (!edge.drawn && std::abs(int64_t{side.start} - own.start) < edge.slack &&
        std::abs(int64_t{side.end} - own.end) < edge.slack)
      edge.Take(beam, rect);
    return false;
  }
  bool grown = false;
  for (Edge& edge : edges) {
    if (edge.axis.horizontal != (rect.Height() < rect.Width()) || !RectsOverlap(edge.line, rect)) continue;
    grown |= !edge.line.Contains(rect, 100);
    edge.Take(beam, rect);
  }
  return grown;
}

std::vector<zqBeam*> BeamsInTable(const zqList* list, const zqRect& table, bool ownBeamsFirst) {
  std::vector<zqBeam*> beams;
  for (zqBeam& beam : BeamsOf(list))
    if (CanRuleTable(beam) && RectsOverlap(table, beam.rect)) beams.push_back(&beam);
  const auto isDrawn = [](const zqBeam* beam) { return !beam->IsMadeUp(); };
  if (ownBeamsFirst && !std::ranges::all_of(beams, isDrawn)) std::erase_if(beams, isDrawn);
  for (zqBeam* beam : beams)
    if (!beam->horizontal && !beam->vertical) DirectByShape(*beam);
  return beams;
}

}  // namespace

void zqTblPrototype::Clear() {
  depot.Clear();
  horzLines.Clear();
  vertLines.Clear();
  gridBuilt = false;
}

zqBeam& zqTblPrototype::AddBeam(const zqRect& rect, uint16_t weight, int32_t type) {
  gridBuilt = false;
  return depot.AddBeam(rect, weight, type);
}

void zqTblPrototype::LoadBeamsIntoTable(const zqList* list, int32_t* horzCount, int32_t* vertCount,
                                        bool ownBeamsFirst) {
  *horzCount = *vertCount = 0;
  if (!list || !outerRect.IsValid()) return;
  const std::vector<zqBeam*> beams = BeamsInTable(list, outerRect, ownBeamsFirst);
  Edges edges = MakeEdges(outerRect, beams);
  for (bool grown = true; grown;) {
    grown = false;
    for (zqBeam* beam : beams) grown |= OfferToEdges(edges, *beam, outerRect);
  }
  const auto& [top, bottom, left, right] = edges;
  const bool room = top.line.bottom < bottom.line.top && left.line.right < right.line.left;
  if (!room && !(ownBeamsFirst && beams.empty())) return;

  for (zqBeam* beam : beams) {
    zqRect rect = beam->rect;
    rect.ClipTo(outerRect);
    if (std::ranges::any_of(edges, [&](const Edge& edge) { return edge.line.Contains(rect, 100); })) continue;
    zqBeam& copy = AddBeam(*beam, false);
    copy.rect = rect;
    DirectByShape(copy);
    ++*(copy.horizontal ? horzCount : vertCount);
  }
  for (const Edge& edge : edges) {
    zqBeam& side = edge.drawn ? AddBeam(*edge.drawn, true) : AddBeam(edge.line, 100, zqBeamVirtual);
    if (edge.drawn) side.type = zqBeamBuilt;
    side.rect = edge.line;
    side.horizontal = edge.axis.horizontal;
    side.vertical = !side.horizontal;
    ++*(side.horizontal ? horzCount : vertCount);
  }
}

int16_t zqTblPrototype::RecalculateTable(const zqRect* area) {
  depot.ReleaseBeamArrays();
  return MakeTableFromBeamList(area);
}

int16_t zqTblPrototype::MakeTableFromBeamList(const zqRect* area) {
  // The area may be one of the rectangles that are made anew here.
  const zqRect least = area ? *area : zqEnclosesNothing();
  depot.oneTable = true;
  horzLineCount = vertLineCount = 0;
  if (const int16_t status = depot.ForceOneTable(area); status != zqStatusOK) return status;

  outerRect = innerRect = zqEnclosesNothing();
  for (const zqLineAxis axis : zqBothLineAxes) {
    ReattachBeamsToProjs(axis);
    const std::vector<zqBeam>& lines = depot.Lines(axis);
    if (lines.empty()) continue;
    for (const zqBeam& line : lines) outerRect.Enclose(line.rect);
    axis.Other().Start(innerRect) = axis.Across(lines.front().rect).end;
    axis.Other().End(innerRect) = axis.Across(lines.back().rect).start;
  }
  depot.area = least;
  depot.area.Enclose(outerRect);
  gridBuilt = true;
  horzLineCount = horzLines.Count();
  vertLineCount = vertLines.Count();
  return zqStatusOK;
}

void zqTblPrototype::ReattachBeamsToProjs(zqLineAxis axis) {
  // The depot has grouped its beams by the same extents, so a beam's group is the number of its grid line.
  OneDSet& gridLines = axis.horizontal ? horzLines : vertLines;
  gridLines.Clear();
  for (const zqBeam& line : depot.Lines(axis)) gridLines += axis.Across(line.rect);
}

bool zqTblPrototype::IsValid(bool checkInternal, bool checkEdges, bool* internalOk, bool* edgesOk) {
  const int32_t level = depot.IsolatedInternalLines(0, true, true);
  if (level + depot.IsolatedInternalLines(0, false, true) > 0) RecalculateTable(nullptr);
  return depot.IsValid(0, checkInternal, checkEdges, internalOk, edgesOk);
}

bool zqTblPrototype::ValidateEdges(bool* top, bool* bottom, bool* left, bool* right) const {
  return depot.ValidateEdges(0, top, bottom, left, right);
}

bool zqTblPrototype::BeamExistsInTable(bool vertical, int32_t position, const int32_t* tolerance) const {
  constexpr int64_t kLeastReach = 32;  // units
  const OneDSet& lines = GridLines({!vertical});
  if (lines & position) return true;
  zqSegm gap;
  if (!lines.GetParentGap(position, &gap)) return false;
  const int64_t reach = std::max(kLeastReach, tolerance ? *tolerance : 2 * int64_t{lines.MaxSegmSize()});
  return int64_t{position} - gap.start < reach || int64_t{gap.end} - position < reach;
}

int16_t zqTblPrototype::CopyAsFrame(zqList& frames) const {
  return MoveFrameToFrameList(outerRect, innerRect, frames);
}
