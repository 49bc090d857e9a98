// Sorting out the components of a page that are no tables. Every filter answers whether it changed anything.
#include <algorithm>
#include <memory>
#include <tuple>

#include "foundation/complex.h"
#include "foundation/histogram.h"
#include "foundation/mathutil.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/tables/grid/depot.h"
#include "ks/tables/grid/prototype.h"
#include "model/cso.h"

namespace {

/// A component with its rows and columns.
struct Candidate : zqTblComponent {
  Candidate(const zqTblDepot& depot, int32_t n) : zqTblComponent(depot.FindTableParams(n)) {
    std::tie(rows, cols) = depot.ComponentRowsAndCols(*this);
  }

  int64_t Cells() const { return int64_t{rows} * cols; }

  int32_t rows = 0, cols = 0;
};

struct Spread {
  int32_t least = INT32_MAX, most = 0;
  int64_t sum = 0;

  void Add(int32_t value) {
    least = std::min(least, value);
    most = std::max(most, value);
    sum += value;
  }
};

/// What the page's tables are like.
struct Statistics {
  int32_t count = 0;
  Spread rows, cols, heights, widths;

  int32_t MeanRows() const { return count > 0 ? static_cast<int32_t>((rows.sum + count / 2) / count) : 0; }
};

// The prototype is built from the component while it is still in the depot, so the extraction must
// come before RemoveTable. If it fails, the prototype is dropped and the component goes all the
// same; without a list it is only removed.
void TakeOut(zqTblDepot& depot, const zqTblComponent& component, zqList* tables, bool hasFewLines = false) {
  if (tables) {
    auto prototype = std::make_unique<zqTblPrototype>();
    prototype->hasFewLines = hasFewLines;
    if (depot.ExtractNthTableComponent(component.number, *prototype) == zqStatusOK)
      StoreTablePrototypeInList(std::move(prototype), *tables);
  }
  depot.RemoveTable(component);
}

/// No line of it is drawn as a plain line: there are only the edges of blocks of one colour, and made-up
/// beams.
bool HasUniformBorders(const zqTblDepot& depot, const zqTblComponent& component) {
  // The first valid fill colour met, against which the later ones are compared. Blocks without an
  // owner or a valid colour have no say, so a component of only these and made-up beams also
  // answers true.
  const zqColor* first = nullptr;
  for (const zqLineAxis axis : zqBothLineAxes) {
    for (const int32_t i : component.Of(axis).knotted) {
      const zqBeam& line = depot.Lines(axis)[i];
      if (line.IsMadeUp()) continue;
      if (line.type != zqBeamBlockSide) return false;
      if (!line.owner || !line.owner->m_fillColor.IsValid()) continue;
      if (!first) first = &line.owner->m_fillColor;
      if (*first != line.owner->m_fillColor) return false;
    }
  }
  return true;
}

bool BordersOnBlock(const zqTblDepot& depot, const zqTblComponent& component) {
  return std::ranges::any_of(zqBothLineAxes, [&](zqLineAxis axis) {
    const std::vector<zqBeam>& lines = depot.Lines(axis);
    const zqLineRange& own = component.Of(axis);
    return lines[own.first].type == zqBeamBlockSide || lines[own.last].type == zqBeamBlockSide;
  });
}

/// A tall, narrow strip of a few boxes beside the text, such as a thumb index.
bool IsMarginStrip(const Candidate& candidate, const zqRect& area) {
  constexpr int32_t kFewBoxes = 5;
  const zqRect& outer = candidate.outer;
  // In an area 1600 wide and 2000 high, a strip must be over 1600 high, at most 266 wide, and
  // within 100 of the left or right side.
  const int32_t margin = area.Width() / 16;
  return candidate.cols == 1 && candidate.rows <= kFewBoxes &&
         10 * int64_t{outer.Height()} > 8 * int64_t{area.Height()} &&
         6 * int64_t{outer.Width()} < area.Width() &&
         (int64_t{outer.left} - area.left <= margin || int64_t{area.right} - outer.right <= margin);
}

// Besides removing, gathers the statistics of the components that stay. They are put to use only
// when this answers false; after a change MakeAllComponents starts a new round with fresh ones.
bool RemoveNonTables(zqTblDepot& depot, Statistics& kept, zqList* tables) {
  bool changed = false;
  for (int32_t n = 0; n < depot.compCount; ++n) {
    const Candidate candidate(depot, n);
    if (candidate.IsEmpty()) continue;
    const bool closed = candidate.IsClosed();
    zqRect inner = depot.InnerRect(candidate);
    if (!closed && !inner.IsValid()) inner = candidate.outer;

    // Beyond the last line of an open side lies one more row or column.
    const auto slices = [closed](const zqTblComponent::Lines& lines, int32_t between) {
      // With a single line only OpenEdges() counts: one line with 2 open edges gives 2, while
      // lines with 3 slices between them and 1 open edge give 4.
      return closed ? between : (lines.first == lines.last ? 0 : between) + lines.OpenEdges();
    };
    const int32_t rows = slices(candidate.horz, candidate.rows),
                  cols = slices(candidate.vert, candidate.cols);
    const bool oneKnot = candidate.horz.knotted.size() == 1 && candidate.vert.knotted.size() == 1;
    const bool shadedBox = closed && candidate.Cells() == 1 && BordersOnBlock(depot, candidate);
    if (HasUniformBorders(depot, candidate) || oneKnot || !depot.area.Contains(inner, 100) || shadedBox ||
        IsMarginStrip(candidate, depot.area)) {
      depot.RemoveTable(candidate);
      changed = true;
      continue;
    }
    if (!closed && rows <= 2 && cols <= 2) {
      TakeOut(depot, candidate, tables, true);
      changed = true;
      continue;
    }
    ++kept.count;
    kept.rows.Add(rows);
    kept.cols.Add(cols);
    kept.heights.Add(inner.Height());
    kept.widths.Add(inner.Width());
  }
  return changed;
}

bool RemoveShortTables(zqTblDepot& depot, zqList* frames, zqList* tables) {
  bool changed = false;
  for (int32_t n = 0; n < depot.compCount; ++n) {
    const Candidate candidate(depot, n);
    if (candidate.IsEmpty()) continue;
    const int32_t rows = candidate.rows + candidate.horz.OpenEdges();
    const int32_t cols = candidate.cols + candidate.vert.OpenEdges();
    // With the minimum of 2 that MakeAllComponents sets, only what is at most 1 by 1 goes on from
    // here: a 1 by 2 grid stays, as its columns reach minCols. The product matters only with
    // larger minimums: at 4 and 4, a 3 by 3 grid stays because 9 is not below 8.
    if (rows >= depot.minRows || cols >= depot.minCols || rows * cols >= depot.minRows + depot.minCols)
      continue;

    const bool oneCell = rows == 1 && cols == 1;
    if (oneCell && BordersOnBlock(depot, candidate)) {
      depot.RemoveTable(candidate);
    } else if (oneCell && frames && candidate.IsClosed()) {
      MoveFrameToFrameList(candidate.outer, depot.InnerRect(candidate), *frames);
      depot.RemoveTable(candidate);
    } else {
      TakeOut(depot, candidate, tables);
    }
    changed = true;
  }
  return changed;
}

/// How well a component stands comparison with the page's others, 0 to 100.
int32_t LikenessToOthers(const zqTblDepot& depot, const Candidate& candidate, const Statistics& others) {
  constexpr int32_t kUndecided = 50, kFewestRows = 20, kOtherColumns = 25;
  // With one or two components there is too little to compare. 50 lies below the 60 that
  // RemoveSmallComponents asks for, so there the size alone decides.
  if (depot.compCount <= 2) return kUndecided;
  const int32_t mean = others.MeanRows();
  const int32_t byRows = candidate.rows >= others.rows.most - 1 ? 100
                         : candidate.rows < mean
                             ? zqRamp(candidate.rows, {others.rows.least, kFewestRows}, {mean, kUndecided})
                             : zqRamp(candidate.rows, {mean, kUndecided}, {others.rows.most, 100});
  // Columns speak for a component only where the counted tables all have the same number: the mark
  // then climbs from 50 for 1 column to 100 for 4. Where they differ it is a flat 25.
  const int32_t byCols = others.cols.least == others.cols.most
                             ? zqRamp(candidate.cols, {1, kUndecided}, {4, 100})
                             : kOtherColumns;

  const bool landscape = depot.area.IsValid() && depot.area.Width() > depot.area.Height();
  const Spread& sizes = landscape ? others.heights : others.widths;
  const int32_t size = LengthAcross(candidate.outer, landscape);
  // Sizes count as alike when they differ by at most a sixteenth of the largest: 1500 to 1600
  // gives 100 whatever the candidate's size. Otherwise the mark rises with its size, up to 100 at
  // the largest.
  const int32_t bySize =
      int64_t{sizes.most} - sizes.least <= sizes.most / 16 ? 100 : zqRamp(size, {0, 0}, {sizes.most, 100});
  // 100 for rows, 25 for columns and 50 for size make 175 / 3 = 58, just short of the 60 that
  // saves a small component.
  return (byRows + byCols + bySize) / 3;
}

bool IsSmall(const zqTblDepot& depot, const Candidate& candidate) {
  constexpr int32_t kWide = 60, kNarrow = 40;  // percent of the area
  constexpr int32_t kFewCells = 5, kMostCellsOfStrip = 8;
  constexpr int32_t kVeryThin = 80, kStrip = 9, kThin = 60;  // percent
  const int32_t limit = depot.minTableSize;
  const int32_t width = candidate.outer.Width();
  const int32_t shorter = ShorterSide(candidate.outer), longer = LongerSide(candidate.outer);
  const int64_t widthPercent = depot.area.Width() > 0 ? 100 * int64_t{width} / depot.area.Width() : 0;
  if (widthPercent > kWide && candidate.Cells() > kFewCells) return false;
  // Past this line longer is above 0, which the division for the strip needs; the max keeps that
  // true even for a negative limit.
  if (longer <= std::max(limit, 0)) return true;

  // 100 where the shorter side is at the limit, 0 at three times the limit. The product is formed
  // in 64 bits and then clamped, so a large limit does not overflow.
  const int32_t thinness = zqRamp(shorter, {limit, 100}, {zqClampCoord(3 * int64_t{limit}), 0});
  const bool strip = thinness > kVeryThin && 100 * int64_t{shorter} / longer <= kStrip &&
                     candidate.Cells() <= kMostCellsOfStrip;
  if (strip) return true;
  if (thinness > kThin && candidate.rows <= 2 && candidate.cols <= 2)
    return candidate.rows <= 1 || candidate.cols <= 1 || widthPercent < kNarrow || !candidate.IsClosed();
  // With a limit of 100, sides of 150 and 200 add up to 350, which is below 400: small, if there
  // are no more than 5 cells.
  return candidate.Cells() <= kFewCells && int64_t{shorter} + longer < 4 * int64_t{limit};
}

bool RemoveSmallComponents(zqTblDepot& depot, const Statistics& others, zqList* tables) {
  constexpr int32_t kLikeEnough = 60;
  bool changed = false;
  for (int32_t n = 0; n < depot.compCount; ++n) {
    const Candidate candidate(depot, n);
    if (!IsSmall(depot, candidate) || LikenessToOthers(depot, candidate, others) >= kLikeEnough) continue;
    TakeOut(depot, candidate, tables);
    changed = true;
  }
  return changed;
}

bool RemoveInvalidComponents(zqTblDepot& depot, zqList* tables) {
  bool changed = false;
  for (int32_t n = 0; n < depot.compCount; ++n) {
    if (depot.IsValid(n, true, false)) continue;
    TakeOut(depot, depot.FindTableParams(n), tables);
    changed = true;
  }
  return changed;
}

/// A grid within another is sorted out: it is a table only where the other is none, as the panels of a
/// poster. Two that only overlap both go.
bool RemoveOverlappingComponents(zqTblDepot& depot, zqList* tables) {
  std::vector<zqRect> rects;
  for (int32_t n = 0; n < depot.compCount; ++n) rects.push_back(depot.FindTableParams(n).outer);
  bool changed = false;
  const auto remove = [&](int32_t n, bool within) {
    TakeOut(depot, depot.FindTableParams(n), within ? tables : nullptr);
    rects[n] = zqRect();
    changed = true;
  };
  for (int32_t a = 0; a < depot.compCount; ++a) {
    for (int32_t b = a + 1; b < depot.compCount && rects[a].IsValid(); ++b) {
      if (zqYProjOverlap(rects[a], rects[b]) <= 0 || !RectsOverlap(rects[a], rects[b])) continue;
      const bool holdsB = rects[a].Contains(rects[b], 100), liesInB = rects[b].Contains(rects[a], 100);
      // If a holds b, only b goes, and it is offered to the list; if a lies in b, only a goes,
      // likewise. If neither holds the other, both are removed without a prototype. Of two that
      // hold each other, a stays.
      if (holdsB || !liesInB) remove(b, holdsB);
      if (!holdsB) remove(a, liesInB);
    }
  }
  return changed;
}

/// Where one long vertical line strings together tables that stand below each other, cuts it between them.
bool DisconnectTables(zqTblDepot& depot) {
  constexpr size_t kManyHorz = 32, kManyVert = 12;
  // Validity comes last: its test repairs corners, and a line so repaired would fail the next test.
  if (depot.compCount != 1 || depot.horzBeams.size() < kManyHorz || depot.vertBeams.size() < kManyVert ||
      depot.IsValid(0, true, true))
    return false;

  zqHistogram uprights;
  zqBeam* tallest = nullptr;
  for (zqBeam& beam : depot.beams) {
    if (!beam.IsUsable() || !beam.vertical) continue;
    uprights += beam.rect.YProj();
    if (!tallest || beam.rect.Height() > tallest->rect.Height()) tallest = &beam;
  }
  // The histogram counts the upright lines at each height. More than 2 at the peak speaks for a
  // grid, and exactly 1 at the lowest dip means that a single line bridges the gap; at 0 nothing
  // would join the tables there.
  if (!tallest || uprights.GetMax() <= 2 || uprights.GetLowestLocalMin() != 1) return false;
  OneDSet tables;
  uprights.GetSegments(&tables, 1);
  const zqSegm string = tallest->rect.YProj();
  if (tables.Count() < 2 || tables.GetFirstSegm().OverlapSize(string) <= 0 ||
      tables.GetLastSegm().OverlapSize(string) <= 0)
    return false;

  // Each table gets its own piece of the line, at the same place across. tallest is used again
  // after AddBeam, so adding a beam must leave the existing ones where they are.
  for (const zqSegm& table : tables)
    depot.AddBeam(zqVertLines.Rect(table, tallest->rect.XProj()), tallest->GetConfidence(), tallest->type);
  tallest->disabled = true;
  return true;
}

}  // namespace

int16_t MoveFrameToFrameList(const zqRect& outer, const zqRect& inner, zqList& frames) {
  // Without a strictly smaller inner rectangle the ring would lack a side. Such a frame is passed
  // over with zqStatusOK, not reported as an error.
  if (!outer.IsValid() || !inner.IsValid() || outer.top >= inner.top || outer.left >= inner.left ||
      inner.bottom >= outer.bottom || inner.right >= outer.right)
    return zqStatusOK;
  auto ring = std::make_unique<zqComplex>();
  int16_t status = ring->Set(outer);
  if (status == zqStatusOK) status = *ring -= inner;
  if (status != zqStatusOK) return status;
  return frames.Append(0, nullptr, ring.release(), zqOwned) ? zqStatusOK : zqStatusNoMemory;
}

void zqTblDepot::MakeAllComponents(zqList* frames, zqList* tables, int32_t maxWidth) {
  constexpr int32_t kLeastTolerance = 8;  // units
  minRows = minCols = 2;
  // An intersTol of 5 is raised to 8, which gives a ruleGap of 7 / 2 = 3; one of 12 gives 5.
  const int32_t tolerance = std::max(intersTol, kLeastTolerance), ruleGap = (tolerance - 1) / 2;
  MakeLineRelations(maxWidth, ruleGap, tolerance);

  // Every round but the last takes lines away, or cuts the one line between two tables.
  for (;;) {
    MarkTablesComponents();
    if (compCount == 0) return;
    Statistics statistics;
    // The first filter that answers true ends the round, so the later ones judge only by
    // components and statistics that no removal has put out of date.
    if (RemoveNonTables(*this, statistics, tables) || RemoveShortTables(*this, frames, tables) ||
        RemoveSmallComponents(*this, statistics, tables) || FixIsolatedTIntersections()) {
      CalcIntersectMatrix();
    } else if (DisconnectTables(*this)) {
      // Beams were added and one was disabled, so the relations between the lines are made anew;
      // where lines were only taken away, CalcIntersectMatrix is enough.
      MakeLineRelations(maxWidth, ruleGap, tolerance);
    } else if (RemoveInvalidComponents(*this, tables) || RemoveOverlappingComponents(*this, tables)) {
      CalcIntersectMatrix();
    } else {
      return;
    }
  }
}
