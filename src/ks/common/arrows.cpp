/*
 * Finds arrows among the paths of a page, and tells by them which texts are steps of a chart.
 * FindArrows turns each path into traces of corners, takes a band as a whole arrow, and pairs each
 * filled triangle with the trace that ends nearest to its foot. The constructor of zqChartTexts
 * does this once and derives the open boxes from the result; IsStep and AreSteps only read both.
 * IsBroadArrow looks at one path by itself, with the same traces.
 */
#include "ks/common/arrows.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "foundation/outline.h"
#include "foundation/rect_index.h"
#include "ks/common/geometry.h"
#include "ks/common/tree_tools.h"
#include "model/graphic.h"

namespace {

/// The corners of what is drawn in one go.
using Trace = std::vector<zqPoint>;

std::vector<Trace> TracesOf(const zqGraphic& path) {
  std::vector<Trace> traces;
  for (const zqPathOperation& operation : zqOperationsOf(path.m_data)) {
    if (operation.BeginsSubPath() || traces.empty()) traces.emplace_back();
    for (size_t i = 0; i < operation.NumPoints(); ++i) {
      // A point enters a trace once, so a path that returns to its start does not count that
      // corner twice. The tests for 3, 7 and 10 corners depend on this.
      if (std::ranges::find(traces.back(), operation.Point(i)) == traces.back().end())
        traces.back().push_back(operation.Point(i));
    }
  }
  // FindArrows looks for the nearest and farthest point of a trace, which needs at least one.
  std::erase_if(traces, [](const Trace& trace) { return trace.empty(); });
  return traces;
}

double Distance(const zqPoint& a, const zqPoint& b) {
  // The factor makes the subtraction one of doubles, so that coordinates far apart cannot
  // overflow.
  return std::hypot(double{1} * a.x - b.x, double{1} * a.y - b.y);
}

zqRect PlaceOf(const Trace& trace) {
  zqRect place;
  for (const zqPoint& point : trace) place.Enclose(point);
  return place;
}

bool IsSlanted(const zqPoint& a, const zqPoint& b) {
  // A side that is off by a single unit still counts as level or upright.
  return std::min(std::abs(a.x - b.x), std::abs(a.y - b.y)) > 1;
}

size_t CountSlantedSides(const Trace& corners) {
  size_t slanted = 0;
  for (size_t i = 0; i < corners.size(); ++i)
    slanted += IsSlanted(corners[i], corners[(i + 1) % corners.size()]);
  return slanted;
}

constexpr size_t kCornersOfBand = 7;  // that has a head at one end

/// The slanted sides of a band meet at its tip, and its tail lies opposite.
std::optional<zqArrow> ArrowFromBand(const Trace& corners) {
  if (corners.size() != kCornersOfBand || CountSlantedSides(corners) != 2) return std::nullopt;
  const auto at = [&](size_t i) { return corners[i % kCornersOfBand]; };
  const auto between = [&](size_t a, size_t b) {
    return zqPoint(segm::Middle({at(a).y, at(b).y}), segm::Middle({at(a).x, at(b).x}));
  };
  for (size_t tip = 0; tip < kCornersOfBand; ++tip) {
    // Counted on from the tip, corners 1 and 6 are the ends of the head, 2 and 5 lie where it
    // meets the band, and 3 and 4 end the tail. The arrow thus starts midway between 3 and 4, and
    // its head is as large as 1 and 6 are apart.
    if (IsSlanted(at(tip), at(tip + 1)) && IsSlanted(at(tip), at(tip + kCornersOfBand - 1)))
      return zqArrow{between(tip + 3, tip + 4), at(tip), Distance(at(tip + 1), at(tip + 6))};
  }
  return std::nullopt;
}

}  // namespace

/// The line behind a head ends at the middle of one side, or goes on towards the tip, up to which many are
/// drawn.
std::vector<zqArrow> FindArrows(const std::vector<zqCSO*>& drawings) {
  constexpr size_t kCornersOfHead = 3;
  std::vector<Trace> heads, lines;
  std::vector<zqArrow> arrows;
  zqRectIndex places;
  for (const zqCSO* object : drawings) {
    const auto& path = static_cast<const zqGraphic&>(*object);
    if (path.m_data.size() > zqGraphic::kMaxExactData) continue;
    for (Trace& trace : TracesOf(path)) {
      if (const std::optional<zqArrow> band = ArrowFromBand(trace)) {
        arrows.push_back(*band);
        continue;
      }
      const bool isHead = path.m_filled && trace.size() == kCornersOfHead;
      // The index must be taken before the trace is added to the lines, as it is the position that
      // the trace will have there.
      if (!isHead) places.Add(static_cast<int32_t>(lines.size()), PlaceOf(trace));
      (isHead ? heads : lines).push_back(std::move(trace));
    }
  }
  for (const Trace& head : heads) {
    const zqRect place = PlaceOf(head);
    std::optional<zqArrow> arrow;
    double nearest = 0;
    for (const int32_t line : places.Near(Inflated(place, LongerSide(place) / 2))) {
      // Nothing tells yet which corner is the tip, so each is tried, with the middle of the
      // opposite side as the foot.
      for (size_t i = 0; i < kCornersOfHead; ++i) {
        const zqPoint &tip = head[i], &a = head[(i + 1) % kCornersOfHead],
                      &b = head[(i + 2) % kCornersOfHead];
        const zqPoint foot{segm::Middle({a.y, b.y}), segm::Middle({a.x, b.x})};
        const double length = Distance(tip, foot);
        const auto distance = [&](const zqPoint& point) { return Distance(point, foot); };
        // The point nearest to the foot is taken as the end of the line and the farthest as its
        // start, in whichever direction it was drawn.
        const auto [end, start] = std::ranges::minmax(lines[static_cast<size_t>(line)], {}, distance);
        // The way from the foot to the tip by this point may be 5 percent longer than the straight
        // one. In a head of length 100, a line that ends 70 from the foot and 32 from the tip
        // comes to 102, and passes although it ends beyond the half.
        const bool isUnderHead = 20 * (distance(end) + Distance(end, tip)) <= 21 * length;
        // The start must be at least the length of the head away, which leaves out small strokes
        // at the head itself. Of two ends equally near, the first one found stays.
        if ((2 * distance(end) > length && !isUnderHead) || distance(start) < length ||
            (arrow && distance(end) >= nearest))
          continue;
        nearest = distance(end);
        arrow = {start, tip, length};
      }
    }
    if (arrow) arrows.push_back(*arrow);
  }
  return arrows;
}

zqChartTexts::zqChartTexts(zqCSO& page) {
  constexpr int32_t kSame = zqUnitsPerInch / 72;
  constexpr int32_t kReach = zqUnitsPerInch / 24;  // of letters, where no line closes the box
  const std::vector<zqCSO*> drawings = zqCollect(page, zqAnyPath, zqTypeTable);
  m_arrows = FindArrows(drawings);
  if (m_arrows.empty()) return;
  std::vector<zqRect> sides;
  for (const zqCSO* drawing : drawings)
    if (drawing->IsOfType(zqTypeVerticalLine)) sides.push_back(drawing->m_visRect);
  // Sorted from left to right, each side meets the next one of the same height to its right. Three
  // equal sides make two boxes, if arrows are at them.
  std::ranges::stable_sort(sides, {}, &zqRect::left);
  const auto isAtArrow = [&](const zqRect& side) {
    return std::ranges::any_of(m_arrows, [&](const zqArrow& arrow) {
      const zqRect reach = Inflated(side, zqClampCoord(arrow.head));
      return reach.IsPointIn(arrow.from) || reach.IsPointIn(arrow.to);
    });
  };
  for (auto side = sides.begin(); side != sides.end(); ++side) {
    const auto other = std::find_if(side + 1, sides.end(), [&](const zqRect& next) {
      return std::abs(next.top - side->top) <= kSame && std::abs(next.bottom - side->bottom) <= kSame;
    });
    if (other == sides.end() || (!isAtArrow(*side) && !isAtArrow(*other))) continue;
    zqRect box = Enclosing(*side, *other);
    box.top -= kReach;
    box.bottom += kReach;
    m_openBoxes.push_back(box);
  }
}

bool zqChartTexts::IsStep(const zqRect& text) const {
  constexpr int32_t kInside = 90;  // percent
  return std::ranges::any_of(m_openBoxes, [&](const zqRect& box) { return box.Contains(text, kInside); }) ||
         std::ranges::any_of(m_arrows, [&](const zqArrow& arrow) {
           return Inflated(text, zqClampCoord(arrow.head)).IsPointIn(arrow.from);
         });
}

bool zqChartTexts::AreSteps(const zqRect& line, const zqRect& next) const {
  const auto leadsOn = [&](const zqRect& text, const zqRect& other) {
    return std::ranges::any_of(m_arrows, [&](const zqArrow& arrow) {
      const auto isBeside = [&](const zqRect& place) {
        return arrow.from.y >= place.top && arrow.from.y < place.bottom;
      };
      // An arrow that starts at the height of both lines tells nothing about either, so it does
      // not count. The lower edge is left out, so that a point where two lines touch belongs to
      // one of them.
      return isBeside(text) && !isBeside(other) &&
             Inflated(text, zqClampCoord(arrow.head)).IsPointIn(arrow.from);
    });
  };
  return leadsOn(line, next) && leadsOn(next, line);
}

bool IsBroadArrow(const zqGraphic& path) {
  constexpr size_t kWithTwoHeads = 10;  // corners
  if (path.m_data.size() > zqGraphic::kMaxExactData) return false;
  const std::vector<Trace> traces = TracesOf(path);
  if (traces.size() != 1) return false;
  const Trace& corners = traces.front();
  const size_t count = corners.size();
  const size_t slanted = CountSlantedSides(corners);
  // With two heads there are two tips, four ends of heads and four corners where these meet the
  // band; two slanted sides at each tip make four.
  return (count == kCornersOfBand && slanted == 2) || (count == kWithTwoHeads && slanted == 4);
}
