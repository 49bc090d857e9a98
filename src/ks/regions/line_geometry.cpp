/*
 * Relates text lines and graphics to rectangles and outlines. The tests for inside and overlap
 * area use a line's visible rectangle, while CheckVicinity measures to its combined frame.
 * CheckVicinity sorts the surroundings into nine sectors, with UpdateDistArrays keeping the
 * distances and telling which sectors have a new nearest object. CheckAboveAndBelow instead writes
 * its findings into the page's candidates.
 */
#include "ks/regions/line_geometry.h"

#include <algorithm>
#include <bitset>

#include "foundation/outline.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/object_kinds.h"
#include "ks/regions/graphics/graphic_element.h"
#include "ks/regions/page_setup.h"
#include "ks/regions/region_candidate.h"
#include "model/cso.h"
#include "model/obj_iter.h"

namespace {

using Sectors = std::bitset<9>;

/// Lowers the distances in the sectors where `other` is nearer than all before it, and answers these sectors.
Sectors UpdateDistArrays(const zqRect& rect, const zqRect& other, bool separatedOnly,
                         zqVicinity::Numbers& distances) {
  using enum zqVicinity::Sector;
  Sectors nearer;
  const auto updateOneDist = [&](size_t sector, int32_t distance) {
    // A negative distance means nothing found yet. At equal distance the object met first stays.
    if (distances[sector] >= 0 && distances[sector] <= distance) return;
    distances[sector] = distance;
    nearer.set(sector);
  };
  // Subtracts in 64 bits, because the difference of two extreme coordinates may not fit into 32.
  const auto gap = [](int32_t from, int32_t to) { return zqClampCoord(int64_t{to} - from); };
  const int32_t above = gap(other.bottom, rect.top), below = gap(rect.bottom, other.top);
  const int32_t left = gap(other.right, rect.left), right = gap(rect.right, other.left);
  // The sectors are numbered row by row, so the first of a row plus 0, 1 or 2 gives the sector.
  // For a rectangle from 100 to 200 both ways, an object from 250 to 300 across and 0 to 70 down
  // has the gaps above 30 and right 50: it goes to kAboveRight with distance 50. A gap of 0, where
  // the two touch, still counts as outside.
  const size_t row = above >= 0 ? kAboveLeft : below >= 0 ? kBelowLeft : kLeft;
  const size_t sector = row + (left >= 0 ? 0 : right >= 0 ? 2 : 1);
  if (sector != kItself) updateOneDist(sector, std::max({above, below, left, right}));

  if (separatedOnly || !RectsOverlap(rect, other)) return nearer;
  // An overlapping object is at distance 0 wherever it reaches past the rectangle, and a corner
  // needs both of its sides. One that sticks out at the top and the left sets kAboveLeft, kAbove
  // and kLeft.
  const bool outAbove = other.top<rect.top, outBelow = other.bottom> rect.bottom;
  const bool outLeft = other.left<rect.left, outRight = other.right> rect.right;
  const std::array<bool, 9> sticksOut{
      outAbove && outLeft, outAbove, outAbove && outRight, outLeft, false, outRight,
      outBelow && outLeft, outBelow, outBelow && outRight};
  for (size_t i = 0; i < sticksOut.size(); ++i) {
    if (sticksOut[i]) updateOneDist(i, 0);
  }
  return nearer;
}

}  // namespace

bool IsLineInside(const zqRect& area, zqCSO& line) { return area.Contains(line.m_visRect, 100); }

bool IsLineInside(const zqRect& area, const zqTxtLn& line) { return IsLineInside(area, *line.cso); }

bool IsLineInside(const zqComplex& area, zqCSO& line) {
  // An area of a single rectangle equals its bounds, so the simpler test will do.
  if (area.GetNumberOfEntries() == 1) return IsLineInside(area.BoundRect(), line);
  const zqRect& rect = line.m_visRect;
  // The line is inside when the covered area equals its whole area, which also holds when several
  // pieces of the area cover it together.
  return RectsOverlap(area.BoundRect(), rect) && area.OverlapArea(rect) == rect.Area();
}

bool IsLineInside(const zqComplex& area, const zqTxtLn& line) { return IsLineInside(area, *line.cso); }

bool IsLineInside(zqOutline& area, zqCSO& line) { return IsLineInside(area.GetComplex(), line); }

int64_t LineOverlapArea(const zqRect& area, zqCSO& line) {
  return static_cast<int64_t>(area.CommonArea(line.m_visRect));
}

int64_t LineOverlapArea(const zqComplex& area, zqCSO& line) {
  return static_cast<int64_t>(area.OverlapArea(line.m_visRect));
}

int64_t LineOverlapArea(const zqComplex& area, const zqTxtLn& line) {
  return LineOverlapArea(area, *line.cso);
}

// Goes through the lines by writing mode and orientation, so that whole parts of the page can be
// ruled out by their projections before single lines are tested.
bool OverlappingLineFound(zqRegionPage& page, const zqRect& area) {
  constexpr int32_t kShareOfHeight = 10;  // percent
  for (int32_t orientation = 0; orientation <= zqOrientMixed; ++orientation) {
    for (int32_t mode = 0; mode <= zqWriteMixed; ++mode) {
      const zqUniformPart& part = *GetPagePart(page, mode, orientation);
      // Passes over empty parts and those whose range does not fit the page's lines, since the
      // range is used as an index below.
      if (part.count == 0 || part.firstLine < 0 || part.lastLine >= page.LineCount()) continue;
      // A part is ruled out only when the area meets neither of its projections. Parts of other
      // orientations have their lines tested one by one.
      if (orientation < zqOrientOther) {
        const bool upright = CountsAsLevel(orientation);
        if (!(part.crossProjs & ExtentAcross(area, upright)) &&
            !(part.alongProjs & ExtentAlong(area, upright)))
          continue;
      }
      for (int32_t i = part.firstLine; i <= part.lastLine; ++i) {
        const zqTxtLn& line = page.lines[static_cast<size_t>(i)];
        // The range of a part may also take in lines of other parts, so each line is checked for
        // belonging to this one.
        if (line.orientation == orientation && line.writingMode == mode &&
            line.SignificantOverlap(area, kShareOfHeight))
          return true;
      }
    }
  }
  return false;
}

bool OverlappingLineFound(zqRegionPage& page, const zqComplex& area) {
  // The bounding rectangle gives a quick refusal. After that a line's frame must meet the shape
  // itself, so a line that lies only in the notch of an L-shaped area does not count.
  return OverlappingLineFound(page, area.BoundRect()) &&
         std::any_of(page.lines.begin(), page.lines.end(),
                     [&](const zqTxtLn& line) { return area & line.CombinedFrame(); });
}

void CheckAboveAndBelow(zqRegionPage& page) {
  std::vector<zqRect> text, graphics;
  zqObjBag_It<zqCSO> leaves(*page.cso, zqAnyDrawing | zqAnyText, zqTypeArtifact);
  while (zqCSO* leaf = leaves++) (leaf->IsOfType(zqAnyDrawing) ? graphics : text).push_back(leaf->m_visRect);

  for (zqRegCandidate& candidate : zqEnabledCandidates(page.complexList.get())) {
    const zqRect bounds = candidate.complex.BoundRect();
    const auto look = [&](const std::vector<zqRect>& objects, bool& above, bool& below) {
      above = below = false;
      for (const zqRect& r : objects) {
        // Only objects that share some of the candidate's width can be above or below it.
        if (r.right < bounds.left || r.left >= bounds.right) continue;
        // Reaching past the edge is enough: an object that starts inside the candidate and ends
        // under it counts as below, and one taller than the candidate counts as both.
        above = above || r.top < bounds.top;
        below = below || r.bottom > bounds.bottom;
        if (above && below) break;
      }
    };
    look(text, candidate.textAbove, candidate.textBelow);
    look(graphics, candidate.graphicsAbove, candidate.graphicsBelow);
  }
}

zqVicinity CheckVicinity(const zqRegionPage& page, const zqRect& rect) {
  // What lies in the rectangle by so much is part of it.
  constexpr int32_t kGraphicInside = 95, kLineInside = 50;  // percent
  zqVicinity vicinity;
  // Must get just the sectors that UpdateDistArrays has lowered, so that object and distance in a
  // sector belong together.
  const auto record = [](Sectors sectors, auto& nearest, auto what) {
    for (size_t i = 0; i < sectors.size(); ++i) {
      if (sectors[i]) nearest[i] = what;
    }
  };
  for (zqGraphicElem& element : zqPrincipals(page.graphicList.get())) {
    if (element.grType == zqGrBackground || !element.rect.IsValid() ||
        rect.Contains(element.rect, kGraphicInside))
      continue;
    const zqComplex& location = element.outline.GetComplex();
    Sectors nearer;
    // An outline without pieces is measured by its rectangle. Otherwise each piece counts for
    // itself, as the bounds of a hollow or angled shape would seem nearer than its parts are.
    if (location.IsEmpty()) nearer = UpdateDistArrays(rect, element.rect, false, vicinity.graphicDist);
    for (const zqRect& piece : location) nearer |= UpdateDistArrays(rect, piece, false, vicinity.graphicDist);
    record(nearer, vicinity.graphic, &element);
  }
  for (const zqTxtLn& line : page.lines) {
    const zqRect frame = line.CombinedFrame();
    // A line that lies in the rectangle by half is left out. One that overlaps it by less is not
    // recorded either, because separatedOnly is set.
    if (!frame.IsValid() || rect.Contains(frame, kLineInside)) continue;
    record(UpdateDistArrays(rect, frame, true, vicinity.lineDist), vicinity.line, line.index);
  }
  return vicinity;
}
