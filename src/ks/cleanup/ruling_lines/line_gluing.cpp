/*
 * Joins the pieces of horizontal and vertical rules in page.lines: one line's rectangle grows over
 * the piece, and the piece stays in the array, marked as disabled. ConnectThroughRects works on
 * bands of lines that are level with one another and bridges gaps that fills cover. The two Glue
 * functions use Repeat to alternate a pass for touching pieces with one for pieces parted by a
 * crossing line, until neither glues anything. Within a pass, lines are known by number or
 * address, so the array may be sorted only when the pass is done with them.
 */
#include "ks/cleanup/ruling_lines/line_gluing.h"

#include <algorithm>
#include <cstdlib>
#include <set>

#include "foundation/onedset.h"
#include "ks/cleanup/ruling_lines/ruling_page.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "model/cso.h"

namespace {

// Holds for a whole gap and also for the longest stretch that fills leave open in one.
constexpr int32_t kUnseenGap = 2;        // units
// A longer gap stays open even if it is painted over completely.
constexpr int32_t kMaxPaintedGap = 100;  // units
// Limits the thickness of horizontal lines only, in Abuts.
constexpr int32_t kMaxHairline = 7;      // units

// The piece is not erased, because that would shift the numbers and addresses that the callers
// still hold. Loops that meet it later have to test disabled.
void ConnectLines(zqBeam& line, zqBeam& piece) {
  line.rect.Enclose(piece.rect);
  piece.disabled = true;
}

/// As thick as the line and level with it, but for a share of its thickness.
bool IsInLine(const zqBeam& line, const zqBeam& piece, bool horizontal, int32_t parts) {
  const int64_t thickness = LengthAcross(line.rect, horizontal), slack = thickness / parts;
  return std::abs(thickness - LengthAcross(piece.rect, horizontal)) <= slack &&
         thickness - OverlapAcross(line.rect, piece.rect, horizontal) <= slack;
}

// --- Along a band: the lines of one direction whose extents across it overlap or touch

using Band = std::vector<zqBeam*>;

// Merges the extents across the direction into disjoint segments; each segment is one band. The
// bands hold pointers into page.lines in array order, so the array must not be sorted or resized
// while they are in use.
std::vector<Band> FindBands(zqRulingPage& page, bool horizontal) {
  Band all;
  OneDSet extents;
  for (zqRawLine& line : page.lines) {
    if (line.disabled || !line.Runs(horizontal)) continue;
    all.push_back(&line);
    extents += ExtentAcross(line.rect, horizontal);
  }
  std::vector<Band> bands(static_cast<size_t>(extents.Count()));
  for (zqBeam* line : all) {
    zqSegm extent;
    int32_t number = -1;
    // Looking up the start of the extent is enough, since the whole extent went into the set and
    // so lies within one segment.
    if (extents.GetParentSegm(ExtentAcross(line->rect, horizontal).start, &extent, &number))
      bands[number].push_back(line);
  }
  return bands;
}

/// Two long hairlines, the second beginning where the first ends.
bool Abuts(const zqRect& before, const zqRect& after, bool horizontal, int32_t slack) {
  constexpr int32_t kHorizontalHair = 128, kVerticalHair = 64;  // times as long as thick
  const int64_t ratio = horizontal ? kHorizontalHair : kVerticalHair;
  const int32_t thickBefore = LengthAcross(before, horizontal), thickAfter = LengthAcross(after, horizontal);
  const zqSegm first = ExtentAlong(before, horizontal), second = ExtentAlong(after, horizontal);
  return (!horizontal || thickBefore <= kMaxHairline) &&
         LengthAlong(before, horizontal) > ratio * thickBefore &&
         LengthAlong(after, horizontal) > ratio * thickAfter && first.start < second.start &&
         std::abs(int64_t{first.end} - second.start) <= slack &&
         OverlapAcross(before, after, horizontal) == std::min(thickBefore, thickAfter);
}

// Each line is compared with the last one that was not glued. As that one grows with every piece,
// a row of many pieces ends up in its first.
void ConnectAbutting(const Band& band, bool horizontal, int32_t slack, OneDSet& pieces) {
  zqBeam* previous = nullptr;
  for (zqBeam* line : band) {
    if (previous == nullptr || !Abuts(previous->rect, line->rect, horizontal, slack)) {
      previous = line;
      continue;
    }
    // Must come before ConnectLines, which moves the end of the previous line. It closes the small
    // gap in the set too, so that ConnectOverGaps does not look for lines at ends that are gone.
    pieces += zqSegm(ExtentAlong(previous->rect, horizontal).end, ExtentAlong(line->rect, horizontal).start);
    ConnectLines(*previous, *line);
  }
}

/// Whether fills, such as the dot that a table paints at each crossing, leave nothing of the gap to be seen.
bool FillGapsBetweenLines(zqRulingPage& page, const zqRect& before, const zqRect& after, bool horizontal) {
  // Takes it that the second line begins after the first ends. The hole is as long as the gap and
  // as thick as what both lines share across it.
  const zqSegm gap(ExtentAlong(before, horizontal).end, ExtentAlong(after, horizontal).start);
  if (segm::WideLength(gap) <= kUnseenGap) return true;
  const zqSegm a = ExtentAcross(before, horizontal), b = ExtentAcross(after, horizontal);
  const zqRect hole = RectOfLine(gap, segm::Common(a, b), horizontal);

  // Starts with the whole gap and takes away the length of each fill that overlaps the hole. For a
  // gap from 100 to 140, a fill from 101 to 139 leaves two stretches of 1 unit, which count as
  // closed.
  OneDSet open(gap);
  for (const zqCSO* fill : page.Cache(kFilledLineCache).Near(hole)) {
    if (page.IsBlank(*fill) || fill->IsOfType(horizontal ? zqTypeHorizontalLine : zqTypeVerticalLine))
      continue;
    if (RectsOverlap(fill->m_visRect, hole)) open -= ExtentAlong(fill->m_visRect, horizontal);
  }
  return open.MaxSegmSize() <= kUnseenGap;
}

// Goes through the gaps in ascending order and looks up a line that ends where the gap starts and
// one that starts where it ends. The gaps come from the whole band, so no line of the band lies
// across them.
void ConnectOverGaps(zqRulingPage& page, const Band& band, bool horizontal, const OneDSet& pieces) {
  // The lines by where they begin and end; in one place, in the order of the array.
  using Ends = std::set<std::pair<int32_t, zqBeam*>>;
  Ends starts, ends;
  for (zqBeam* line : band) {
    if (line->disabled) continue;
    starts.emplace(ExtentAlong(line->rect, horizontal).start, line);
    ends.emplace(ExtentAlong(line->rect, horizontal).end, line);
  }
  const auto lineAt = [](const Ends& lines, int32_t place) -> zqBeam* {
    // A null pointer sorts before the lines at the same place, so the search begins with the first
    // of them. Disabled ones are passed over, as glued pieces remain in the sets.
    for (auto it = lines.lower_bound({place, nullptr}); it != lines.end() && it->first == place; ++it) {
      if (!it->second->disabled) return it->second;
    }
    return nullptr;
  };

  for (int32_t i = 1; i < pieces.Count() && !page.PingExit(); ++i) {
    const zqSegm gap(pieces.GetSegm(i - 1).end, pieces.GetSegm(i).start);
    if (segm::WideLength(gap) > kMaxPaintedGap) continue;
    zqBeam *before = lineAt(ends, gap.start), *after = lineAt(starts, gap.end);
    if (before == nullptr || after == nullptr ||
        !FillGapsBetweenLines(page, before->rect, after->rect, horizontal))
      continue;
    ConnectLines(*before, *after);
    // Files the grown line under its new end, for the next gap. With lines at 0–100, 150–300 and
    // 340–500, closing the first gap makes the first line end at 300; there the second is now
    // disabled, and this entry lets the first take the third as well.
    ends.emplace(ExtentAlong(before->rect, horizontal).end, before);
  }
}

// --- Along connections

enum class Side { kNeither, kLeft, kRight };

// An overlap below zero is a distance. Lines at right angles may miss each other by the tolerance;
// others must really meet, and with more than a corner.
bool Touch(const zqBeam& a, const zqBeam& b) {
  const int32_t dx = zqXProjOverlap(a.rect, b.rect), dy = zqYProjOverlap(a.rect, b.rect);
  const bool atRightAngles = (a.horizontal && b.vertical) || (a.vertical && b.horizontal);
  return atRightAngles ? std::min(dx, dy) >= -kTouchTolerance : std::min(dx, dy) >= 0 && std::max(dx, dy) > 0;
}

/// Where one rectangle sticks out beyond another that it shares more than a hair with.
struct Overhang {
  bool top, bottom, left, right;

  // An edge counts only if it lies beyond the other rectangle by more than the tolerance, and if
  // the two share at least the tolerance in the other direction. Lines that merely meet end to end
  // therefore have no overhang at top or bottom.
  Overhang(const zqRect& r, const zqRect& other) {
    const bool above = zqXProjOverlap(r, other) >= kTouchTolerance;
    const bool beside = zqYProjOverlap(r, other) >= kTouchTolerance;
    const zqRect reach = Inflated(other, kTouchTolerance, kTouchTolerance);
    top = above && r.top < reach.top;
    bottom = above && r.bottom > reach.bottom;
    left = beside && r.left < reach.left;
    right = beside && r.right > reach.right;
  }
  bool Upright() const { return top || bottom; }
  bool Sideways() const { return left || right; }
};

/// On which side a line is continued by one that touches it: end to end, or as the stem of a lying T.
Side SideOfConnection(const zqRect& line, const zqRect& other) {
  // The result is the side of the first rectangle on which the second lies. Crossings, and shapes
  // that stick out both upright and sideways, continue nothing. The test is not symmetric: a T is
  // found only if the first rectangle is the upright one.
  const Overhang a(line, other), b(other, line);
  const bool cross = (a.top && a.bottom && b.left && b.right) || (b.top && b.bottom && a.left && a.right);
  if (cross || (a.Upright() && a.Sideways()) || (b.Upright() && b.Sideways())) return Side::kNeither;
  if (!a.Upright() && !b.Upright())
    return a.left || b.right ? Side::kRight : a.right || b.left ? Side::kLeft : Side::kNeither;
  if (a.top && a.bottom) return b.right ? Side::kRight : b.left ? Side::kLeft : Side::kNeither;
  return Side::kNeither;
}

zqRawLine::Neighbours& NeighboursOn(zqRawLine& line, bool left) { return left ? line.onLeft : line.onRight; }

// Counts for each line its neighbours on both sides, visiting every pair once, from the lower
// number. Only the lower one notes a first neighbour, so first leads to a higher number or is
// negative. These numbers hold until the lines are sorted.
void FindRectConnections(zqRulingPage& page) {
  for (zqRawLine& line : page.lines) line.onLeft = line.onRight = {};
  const zqLineIndex index = page.IndexOfLines();
  for (int32_t i = 0; i < page.LineCount() && !page.PingExit(); ++i) {
    zqRawLine& line = page.lines[i];
    if (line.disabled) continue;
    for (int32_t j : index.NumbersNear(Inflated(line.rect, kTouchTolerance, kTouchTolerance))) {
      zqRawLine& other = page.lines[j];
      if (j <= i || other.disabled || !Touch(line, other)) continue;
      const Side side = SideOfConnection(line.rect, other.rect);
      if (side == Side::kNeither) continue;
      zqRawLine::Neighbours& mine = NeighboursOn(line, side == Side::kLeft);
      ++mine.count;
      if (mine.first < 0) mine.first = j;
      ++NeighboursOn(other, side != Side::kLeft).count;
    }
  }
}

/// Glues to a line those that continue it on one side; it takes over what continues them.
bool GlueConnected(zqRulingPage& page, zqRawLine& line, bool left) {
  zqRawLine::Neighbours& mine = NeighboursOn(line, left);
  int32_t glued = 0;
  // Begins at the first neighbour and tries the numbers after it, gluing at most as many pieces as
  // were counted on this side.
  for (int32_t j = mine.first; j >= 0 && j < page.LineCount() && glued < mine.count; ++j) {
    zqRawLine& piece = page.lines[j];
    // Stopping at the first line that begins below this one relies on the array being ordered by
    // top edge.
    if (piece.disabled || piece.rect.top >= line.rect.bottom) break;
    if (piece.vertical) continue;

    const int32_t dx = zqXProjOverlap(line.rect, piece.rect);
    const bool level =
        zqYProjOverlap(line.rect, piece.rect) > std::min(line.rect.Height(), piece.rect.Height()) / 2;
    // A piece that touches or overlaps must share more than half the height of the thinner one.
    // Failing that, a sole neighbour may still pass by its thickness, with half of it as slack.
    if (!(dx >= 0 && level) && !(mine.count == 1 ? IsInLine(line, piece, true, 2) : level)) continue;
    const bool outward = left ? piece.rect.left <= line.rect.left : piece.rect.right >= line.rect.right;
    // Lines after the first neighbour were not checked for a connection to this line, so they must
    // have a neighbour on the facing side, reach at least as far outward, and be within the
    // tolerance.
    if (j != mine.first && !(NeighboursOn(piece, !left).count > 0 && outward && dx > -kTouchTolerance))
      continue;

    ConnectLines(line, piece);
    // Moves on along the chain. If A leads to B and B to C, A takes B in one round and then points
    // to C, which it takes in the next.
    mine.first = NeighboursOn(piece, left).first;
    ++glued;
  }
  return glued > 0;
}

bool GlueAlongConnections(zqRulingPage& page) {
  FindRectConnections(page);
  bool any = false;
  for (bool again = true; again; any = any || again) {
    again = false;
    for (zqRawLine& line : page.lines) {
      if (page.PingExit()) return any;
      if (line.disabled || line.vertical) continue;
      // The call stands before the "or", so the right side is tried even when the left has glued
      // something.
      for (const bool left : {true, false}) again = GlueConnected(page, line, left) || again;
    }
  }
  // Sorting has to wait until here, since the neighbours are kept as numbers in the array.
  if (any) page.SortRects();
  return any;
}

// --- In pairs

/// Offers to each line that is wanted the later ones within dx and dy, and glues those that belong to it.
template <class Wanted, class Belongs>
bool GluePairs(zqRulingPage& page, const zqLineIndex& index, int32_t dx, int32_t dy, Wanted wanted,
               Belongs belongs) {
  bool any = false;
  for (int32_t i = 0; i < page.LineCount() && !page.PingExit(); ++i) {
    zqRawLine& line = page.lines[i];
    if (line.disabled || !wanted(line)) continue;
    index.VisitLater(i, dx, dy, [&](int32_t j) {
      if (belongs(line, page.lines[j])) {
        ConnectLines(line, page.lines[j]);
        any = true;
      }
      return true;
    });
  }
  return any;
}

// Zero if there is no such line. The callers use it as the widest gap to look across, since no
// crossing line could fill a wider one.
int32_t Thickest(const zqRulingPage& page, bool horizontal) {
  int32_t thickest = 0;
  for (const zqRawLine& line : page.lines) {
    if (!line.disabled && line.Runs(horizontal))
      thickest = std::max(thickest, LengthAcross(line.rect, horizontal));
  }
  return thickest;
}

// The pairs need a fresh index, because the first step may have sorted the lines. All lines are
// offered, and thickness here means height, whatever their direction.
bool GlueTouchingHoriz(zqRulingPage& page) {
  const bool connected = GlueAlongConnections(page);
  const bool paired = GluePairs(
      page, page.IndexOfLines(), 0, 0, [](const zqBeam&) { return true; },
      [](const zqBeam& line, const zqBeam& piece) { return IsInLine(line, piece, true, 4); });
  if (paired) page.SortRects();
  return connected || paired;
}

/// Pieces that stop on both sides of a vertical line, or of a corner: a gap no longer than the line is thick.
bool GlueDisconnectedHoriz(zqRulingPage& page) {
  const int32_t widestGap = Thickest(page, false);
  if (page.LineCount() <= 2 || widestGap == 0) return false;
  const zqLineIndex index = page.IndexOfLines();
  const auto bridged = [&](const zqBeam& line, const zqBeam& piece) {
    const zqRect &a = line.rect, &b = piece.rect;
    if (!piece.horizontal || zqXProjOverlap(a, b) >= 0 || !IsInLine(line, piece, true, 4)) return false;
    const zqRect gap(b.top, std::min(a.bottom, b.bottom), std::min(a.right, b.right),
                     std::max(a.left, b.left));
    // A gap no wider than high needs no post. With a gap 6 wide, pieces 8 high are joined at once,
    // while pieces 4 high need a vertical line that spans all 6 units.
    return gap.Width() <= gap.Height() || std::ranges::any_of(index.Near(gap), [&](const zqBeam* post) {
             return !post->disabled && post->vertical && post->rect.left <= gap.left &&
                    post->rect.right >= gap.right;
           });
  };
  const bool any = GluePairs(
      page, index.OfDirection(true), widestGap, 0, [](const zqBeam& line) { return line.horizontal; },
      bridged);
  if (any) page.SortRects();
  return any;
}

/// Whether a line stops short of the far edge of a horizontal one that it meets.
bool EndsAt(const zqBeam& line, const zqBeam& other) {
  return other.horizontal && zqYProjOverlap(line.rect, other.rect) < other.rect.Height();
}

bool GlueTouchingVert(zqRulingPage& page) {
  const zqLineIndex index = page.IndexOfLines();
  const bool any = GluePairs(
      page, index, 0, kTouchTolerance, [](const zqBeam& line) { return !line.horizontal; },
      [](zqBeam& line, const zqBeam& piece) {
        // This test also changes the line: it is drawn down to the lower edge of a horizontal line
        // it ends in, and false keeps that one from being glued. A line ending at 200 in a bar
        // from 198 to 204 then ends at 204.
        if (!EndsAt(line, piece)) return IsInLine(line, piece, false, 4);
        line.rect.bottom = std::max(line.rect.bottom, piece.rect.bottom);
        return false;
      });

  // The pairs offered only later lines, so bars at the upper end are handled here. Stretching does
  // not count as gluing and asks for no further round.
  for (int32_t i = 0; i < page.LineCount() && !page.PingExit(); ++i) {
    zqRawLine& line = page.lines[i];
    if (line.disabled || line.horizontal) continue;
    for (int32_t j : index.NumbersNear({line.rect.top, line.rect.top, line.rect.left, line.rect.right})) {
      const zqRawLine& above = page.lines[j];
      if (j < i && !above.disabled && EndsAt(line, above))
        line.rect.top = std::min(line.rect.top, above.rect.top);
    }
  }
  if (any) page.SortRects();
  return any;
}

/// Pieces that stop on both sides of a horizontal line, however thick they are.
bool GlueDisconnectedVert(zqRulingPage& page) {
  const int32_t widestGap = Thickest(page, true);
  if (page.LineCount() <= 2 || widestGap == 0) return false;
  const zqLineIndex index = page.IndexOfLines();
  const auto bridged = [&](const zqBeam& line, const zqBeam& piece) {
    const zqRect &a = line.rect, &b = piece.rect;
    if (!piece.vertical || b.top <= a.bottom) return false;
    const zqRect gap(a.bottom, b.top, std::max(a.left, b.left), std::min(a.right, b.right));
    // The bar must fill the whole gap: between pieces that end at 200 and begin at 206, one from
    // 199 to 207 will do, but one from 201 to 206 will not.
    return std::ranges::any_of(index.Near({a.bottom, b.top, a.left, a.right}), [&](const zqBeam* bar) {
      return !bar->disabled && bar->horizontal && bar->rect.top <= gap.top &&
             bar->rect.bottom >= gap.bottom && zqXProjOverlap(bar->rect, gap) >= 0;
    });
  };
  const bool any = GluePairs(
      page, index.OfDirection(false), 0, widestGap, [](const zqBeam& line) { return line.vertical; },
      bridged);
  if (any) page.SortRects();
  return any;
}

/// Every round but the last takes a line away, so it ends.
void Repeat(zqRulingPage& page, bool (*touching)(zqRulingPage&), bool (*disconnected)(zqRulingPage&)) {
  for (bool again = true; again && page.LineCount() > 1;) {
    again = touching(page);
    // Both steps run in every round, as a gap closed by one can bring together pieces for the
    // other.
    again = disconnected(page) || again;
  }
}

}  // namespace

void ConnectThroughRects(zqRulingPage& page, bool horizontal) {
  for (const Band& band : FindBands(page, horizontal)) {
    OneDSet pieces;
    bool overlapping = false;
    for (size_t i = 0; i < band.size(); ++i) {
      const zqSegm along = ExtentAlong(band[i]->rect, horizontal);
      pieces += along;
      if (i > 0 && along.start < ExtentAlong(band[i - 1]->rect, horizontal).end) overlapping = true;
    }
    const int32_t leastGap = pieces.MinGapSize();
    if (!overlapping && leastGap == 0) continue;

    // Vertical pieces may miss each other by one unit, horizontal ones must meet exactly.
    const bool closeVerticals = !horizontal && leastGap <= kMaxPaintedGap;
    if (overlapping || closeVerticals) ConnectAbutting(band, horizontal, closeVerticals ? 1 : 0, pieces);
    // The least gap was measured before any were closed, so it only rules out bands with nothing
    // near enough; ConnectOverGaps measures each gap itself.
    if (pieces.Count() > 1 && leastGap <= kMaxPaintedGap) ConnectOverGaps(page, band, horizontal, pieces);
  }
}

void GlueHorizontalLines(zqRulingPage& page) { Repeat(page, GlueTouchingHoriz, GlueDisconnectedHoriz); }

void GlueVerticalLines(zqRulingPage& page) { Repeat(page, GlueTouchingVert, GlueDisconnectedVert); }
