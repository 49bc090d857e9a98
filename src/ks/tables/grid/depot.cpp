// The beams of a depot: its list, the two arrays made from it, and their knots.
#include "ks/tables/grid/depot.h"

#include <algorithm>
#include <tuple>

#include "foundation/onedset.h"
#include "foundation/tolerant_sort.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"

namespace {

/// Pieces of a line that are so far apart are one line, unless the caller says otherwise.
constexpr int32_t kPieceGap = 8;  // units

// The source of the copy is left to the callers: AddBeam and UnpackBeams assign it themselves.
zqBeam CopyOf(const zqBeam& beam) {
  zqBeam copy;
  copy.Set(beam);
  return copy;
}

// Within a group the merge flags rank before the place. A beam with neither flag is ranked by
// place alone, so three beams can rank in a circle, which std::sort does not allow.
bool ComesBefore(const zqBeam& a, const zqBeam& b, zqLineAxis axis) {
  if (a.group != b.group) return a.group < b.group;
  // Only a later beam is merged into an earlier one, so a pair stands in the order in which it may be merged.
  const bool aThenB = a.mergeFirst && b.mergeSecond, bThenA = b.mergeFirst && a.mergeSecond;
  if (aThenB != bThenA) return aThenB;
  const auto place = [axis](const zqRect& rect) {
    const zqSegm across = axis.Across(rect), along = axis.Along(rect);
    return std::tuple(across.start, along.start, across.end, along.end);
  };
  return place(a.rect) < place(b.rect);
}

/// Drops the beams that are out of use, and groups and sorts the others. Answers where the groups lie.
OneDSet OrganizeBeamArray(std::vector<zqBeam>& lines, zqLineAxis axis) {
  // Erasing and sorting move the beams, so knots and members that hold places in the array are out
  // of date afterwards; CalcIntersectMatrix clears the members and fills the knots anew.
  std::erase_if(lines, [](const zqBeam& line) { return !line.IsUsable(); });
  OneDSet groups;
  for (const zqBeam& line : lines) groups += axis.Across(line.rect);
  // The group must be set before the sort, which compares it first.
  for (zqBeam& line : lines) {
    zqSegm extent;
    groups.GetParentSegm(axis.Across(line.rect).start, &extent, &line.group);
  }
  zqTolerantSort(lines, [axis](const zqBeam& a, const zqBeam& b) { return ComesBefore(a, b, axis); });
  return groups;
}

/// When two parallel beams are one line.
struct MergeLimits {
  int32_t gap;       ///< across them
  int32_t pieceGap;  ///< along them
  int32_t maxWidth;  ///< of both together; 0 any
};

bool Absorb(zqBeam& line, zqBeam& other, zqLineAxis axis, const MergeLimits& limits) {
  // CombineBeams has checked that the line may come first. This is the other half: the later beam
  // must allow being merged, and must not have gone into a line already.
  if (other.disabled || !other.mergeSecond) return false;
  // A negative overlap is a distance. With a gap of 8, beams 8 units apart pass and beams 9 units
  // apart do not.
  if (OverlapAlong(line.rect, other.rect, axis.horizontal) < -limits.pieceGap ||
      OverlapAcross(line.rect, other.rect, axis.horizontal) < -limits.gap)
    return false;
  const zqRect both = Enclosing(line.rect, other.rect);
  if (limits.maxWidth > 0 && axis.Thickness(both) > limits.maxWidth) return false;

  line.rect = both;
  line.mergeFirst = line.mergeFirst && other.mergeFirst;
  line.combined = true;
  // What is drawn as lines stays drawn, in however many pieces.
  if (line.type == zqBeamBlockSide || other.type == zqBeamBlockSide) line.type = zqBeamBuilt;
  // It is disabled and not erased, because CombineBeams walks the array by index and groupStart
  // runs parallel to it.
  other.disabled = true;
  return true;
}

/// Makes one beam of each double rule, and of the pieces of each broken line.
void CombineBeams(std::vector<zqBeam>& lines, zqLineAxis axis, const MergeLimits& limits) {
  const OneDSet groups = OrganizeBeamArray(lines, axis);
  std::vector<int32_t> groupStart;
  for (const zqBeam& line : lines) groupStart.push_back(groups.GetSegm(line.group).start);

  // A line that has grown may reach beams that it missed before, so the rounds go on until one
  // merges nothing. Each merge disables a beam, so they come to an end.
  for (bool merged = true; merged;) {
    merged = false;
    for (size_t i = 0; i < lines.size(); ++i) {
      zqBeam& line = lines[i];
      if (line.disabled || !line.mergeFirst) continue;
      for (size_t later = i + 1; later < lines.size(); ++later) {
        // Groups ascend, but the lines inside one need not, so the start of the group decides when
        // to stop. A line that ends at 102, with a gap of 8, tries the groups that start at 110 or
        // before. Its end is read anew each time because Absorb moves it.
        if (groupStart[later] > int64_t{axis.Across(line.rect).end} + limits.gap) break;
        merged |= Absorb(line, lines[later], axis, limits);
      }
    }
  }
}

}  // namespace

bool CanRuleTable(const zqBeam& beam) { return beam.IsUsable() && !beam.DecoratesText(); }

// Exactly one flag is set; a square, say 5 by 5, becomes vertical.
void DirectByShape(zqBeam& beam) {
  beam.horizontal = beam.rect.Height() < beam.rect.Width();
  beam.vertical = !beam.horizontal;
}

// Knots and members hold places in the arrays and so must go with them. The list stays, and so
// does compCount until the components are marked again.
void zqTblDepot::ReleaseBeamArrays() {
  horzBeams.clear();
  vertBeams.clear();
  knots.Reset(0, 0);
  m_members.clear();
  m_hasMatrix = false;
}

// The beam lives in a std::list, so the reference stays good while others are added or erased. A
// weight above 100 counts as 100.
zqBeam& zqTblDepot::AddBeam(const zqRect& rect, uint16_t weight, int32_t type) {
  zqBeam& beam = beams.emplace_back();
  beam.rect = rect;
  beam.confidence = std::min<uint16_t>(weight, 100);
  beam.type = type;
  DirectByShape(beam);
  return beam;
}

zqBeam& zqTblDepot::AddBeam(zqBeam& beam, bool keepSource) {
  zqBeam& copy = beams.emplace_back(CopyOf(beam));
  if (keepSource) copy.source = &beam;
  return copy;
}

std::list<zqBeam>::iterator zqTblDepot::FindBeam(const zqRect& rect) {
  return std::ranges::find_if(beams,
                              [&](const zqBeam& beam) { return beam.IsUsable() && beam.rect == rect; });
}

bool zqTblDepot::DeleteBeam(const zqRect& rect) {
  const auto found = FindBeam(rect);
  if (found == beams.end()) return false;
  beams.erase(found);
  return true;
}

// Just the rectangle changes: the direction flags stay as they were, and the arrays take no notice
// until the list is unpacked again.
bool zqTblDepot::ResetBeam(const zqRect& old, const zqRect& rect) {
  const auto found = FindBeam(old);
  if (found == beams.end()) return false;
  found->rect = rect;
  return true;
}

void zqTblDepot::SubtractRect(bool horizontal, const zqRect& rect, int32_t minLength) {
  const zqLineAxis axis{horizontal};
  const zqSegm cut = axis.Along(rect);
  std::list<zqBeam> tails;
  for (zqBeam& beam : beams) {
    if (!beam.IsUsable() || !beam.Runs(horizontal)) continue;
    if (!RectsOverlap(beam.rect, rect)) continue;
    const zqSegm extent = axis.Along(beam.rect);
    // With a beam from 0 to 100, a cut from 40 to 60 and a minLength of 10, both rests are 40 long
    // and stay: 0 to 40 and 60 to 100. Were the cut to start at 5, the head would go and one beam
    // from 60 to 100 would remain.
    const bool head = int64_t{cut.start} - extent.start > minLength;
    const bool tail = int64_t{extent.end} - cut.end > minLength;
    // The tail must be copied before the beam is shortened. It waits in a list of its own, so that
    // the loop does not visit it.
    if (head && tail) axis.Start(tails.emplace_back(CopyOf(beam)).rect) = cut.end;
    if (head)
      axis.End(beam.rect) = cut.start;
    else if (tail)
      axis.Start(beam.rect) = cut.end;
    else
      beam.disabled = true;
  }
  beams.splice(beams.end(), tails);
}

void zqTblDepot::UnpackBeams(int32_t minGap, int32_t tolerance, int32_t maxWidth) {
  ReleaseBeamArrays();
  int32_t thickest[2] = {0, 0};
  for (const zqBeam& beam : beams) {
    if (!CanRuleTable(beam) || !(beam.horizontal || beam.vertical) || !beam.rect.IsValid()) continue;
    const zqLineAxis axis{beam.horizontal};
    const int32_t thickness = axis.Thickness(beam.rect);
    if (maxWidth > 0 && thickness > maxWidth) continue;
    // Index 0 is vertical and 1 horizontal. Beams left out for their thickness do not count here,
    // else one thick bar would widen the gaps below.
    thickest[axis.horizontal] = std::max(thickest[axis.horizontal], thickness);
    Lines(axis).emplace_back(CopyOf(beam)).source = beam.source;
  }
  // Without both directions there can be no knots. As both arrays are emptied together,
  // MakeLineRelations needs to test just one.
  if (horzBeams.empty() || vertBeams.empty()) return ReleaseBeamArrays();

  const int32_t pieceGap = std::max({tolerance, thickest[0], thickest[1]});
  for (const zqLineAxis axis : zqBothLineAxes)
    CombineBeams(Lines(axis), axis, {std::max(thickest[axis.horizontal], minGap), pieceGap, maxWidth});
}

void zqTblDepot::MakeLineRelations(int32_t maxWidth, int32_t minGap, int32_t tolerance) {
  // A missing tolerance becomes kPieceGap for joining pieces, but is passed on as 0 below, where
  // it becomes intersTol.
  UnpackBeams(minGap, tolerance > 0 ? tolerance : kPieceGap, maxWidth);
  if (!horzBeams.empty()) CalcIntersectMatrix(tolerance);
}

void zqTblDepot::CalcIntersectMatrix(int32_t tolerance) {
  if (tolerance <= 0) tolerance = intersTol;
  OrganizeBeamArray(horzBeams, zqHorzLines);
  const OneDSet columns = OrganizeBeamArray(vertBeams, zqVertLines);
  m_members.clear();
  knots.Reset(horzBeams.size(), vertBeams.size());
  m_hasMatrix = true;

  // The groups of vertical lines follow each other, so those within reach of a horizontal line are one run.
  struct Upright {
    zqSegm group;
    zqRect rect;
  };
  std::vector<Upright> uprights;
  // The extent of the group stands in for that of the line, because the binary search below needs
  // ends that ascend.
  for (const zqBeam& line : vertBeams) uprights.push_back({columns.GetSegm(line.group), line.rect});

  std::vector<zqTblKnot> row;
  for (int32_t line = 0; line < std::ssize(horzBeams); ++line) {
    const zqRect& rect = horzBeams[line].rect;
    // A line from 100 to 500 with a tolerance of 16 tries the groups that end at 84 or after and
    // start at 516 or before. The sums are made in 64 bits so that they cannot overflow.
    const int64_t from = int64_t{rect.left} - tolerance, to = int64_t{rect.right} + tolerance;
    row.clear();
    auto upright =
        std::ranges::partition_point(uprights, [&](const Upright& u) { return u.group.end < from; });
    for (; upright != uprights.end() && upright->group.start <= to; ++upright) {
      if (zqYProjOverlap(rect, upright->rect) < -tolerance) continue;
      // So far just the group is known to be in reach, not the line itself; a code of 0 means that
      // the two do not meet.
      if (const int32_t code = CalcIntersType(rect, upright->rect, tolerance))
        row.emplace_back(static_cast<int32_t>(upright - uprights.begin()), code);
    }
    knots.FillRow(line, row);
  }
  knots.FillColumns();
}
