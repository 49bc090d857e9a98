#include "ks/cleanup/finish/what_figures_say.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <vector>

#include "ks/common/geometry.h"
#include "ks/common/object_kinds.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "model/graphic.h"
#include "model/text_run.h"

namespace {

/// All points of a path, those that only pull at a curve among them.
std::vector<zqPoint> PointsOf(const std::vector<int32_t>& path) {
  constexpr size_t kPoints[] = {1, 1, 3, 2, 2, 2, 0};  // by zqPathCode
  std::vector<zqPoint> points;
  for (size_t at = 0; at < path.size();) {
    const auto code = static_cast<size_t>(path[at++]);
    if (code >= std::size(kPoints)) break;
    for (size_t i = 0; i < kPoints[code] && at + 1 < path.size(); ++i, at += 2) {
      if (code == zqPathRect && i == 1) points.emplace_back(points.back().y, path[at + 1]);
      points.emplace_back(path[at], path[at + 1]);
    }
    if (code == zqPathRect && points.size() > 2) points.emplace_back(points.back().y, points.end()[-3].x);
  }
  return points;
}

/// How often a closed line of points turns back along an axis; a wave of less than a point is none.
int TurnsBack(const std::vector<zqPoint>& points, int32_t zqPoint::*axis) {
  constexpr int32_t kFlat = 8;
  int turns = 0, way = 0;
  int32_t last = points.front().*axis;
  for (size_t i = 1; i <= points.size(); ++i) {
    const int32_t at = points[i % points.size()].*axis;
    if (std::abs(at - last) < kFlat) continue;
    const int next = at > last ? 1 : -1;
    if (way != 0 && way != next) ++turns;
    way = next;
    last = at;
  }
  return turns;
}

/// Whether one line goes once round most of its rectangle, as that of a box with round corners or of a dot
/// does. An arrow or a letter leaves out more.
bool IsBox(const zqGraphic& path) {
  constexpr int32_t kMostSegments = 20;  // a longer one draws something
  constexpr double kMost = 0.75;
  zqPathProfile edge;
  if (!MakePathProfile(static_cast<int32_t>(path.m_data.size()), path.m_data.data(), path.m_filled, edge) ||
      edge.subpaths != 1 ||
      edge.horizontal + edge.vertical + edge.slanted + edge.curves + edge.rects > kMostSegments)
    return false;
  const std::vector<zqPoint> points = PointsOf(path.m_data);
  zqRect around;
  double twice = 0;
  for (size_t i = 0; i < points.size(); ++i) {
    const zqPoint &from = points[i], &to = points[(i + 1) % points.size()];
    twice += double{from.x} * to.y - double{to.x} * from.y;
    around.Enclose(from);
  }
  constexpr int kOnceRound = 2;
  if (points.empty() || std::max(TurnsBack(points, &zqPoint::x), TurnsBack(points, &zqPoint::y)) > kOnceRound)
    return false;
  return std::abs(twice) / 2 >= kMost * double(around.Width()) * around.Height();
}

}  // namespace

bool SaysSomething(zqCSO& page, zqCSO& figure) {
  constexpr int32_t kThinnest = zqUnitsPerInch / 18;  // four points, which are no letter
  constexpr int64_t kFlat = 16;                       // times as long as wide
  constexpr int32_t kSign = zqUnitsPerInch / 5;       // a dot as large as a letter may stand for a word
  constexpr size_t kFewRules = 8;
  std::vector<zqRect> boxes;
  size_t rules = 0;
  bool isPicture = false;
  for (zqCSO* leaf : zqCollectAll(figure, ~(zqAnyContainer | zqTypeTextLine))) {
    if (leaf->IsOfType(zqTypeTextRun)) {
      if (Trimmed(WideTextOf(*leaf)).length() > 0) return true;
    } else if (!leaf->IsOfType(zqAnyDrawing)) {
      return true;
    } else if (!leaf->IsOfType(zqAnyPath)) {
      isPicture = true;
    } else if (leaf->IsOfType(zqAnyRule) ||
               (leaf->IsOfType(zqTypeRect) && !static_cast<zqGraphic*>(leaf)->m_filled)) {
      ++rules;
    } else if (leaf->IsOfType(zqTypeRect) || IsBox(static_cast<const zqGraphic&>(*leaf))) {
      boxes.push_back(leaf->m_visRect);
    } else {
      isPicture = true;
    }
  }
  const zqRect& place = figure.m_visRect;
  if (ShorterSide(place) < kThinnest) return false;
  if (isPicture) return true;
  if (LongerSide(place) > kFlat * ShorterSide(place)) return false;
  if (!boxes.empty() && LongerSide(place) < kSign) return true;
  std::ranges::sort(boxes, {}, [](const zqRect& box) { return box.Area(); });
  const auto isApart = [](const zqRect& box, const zqRect& next) {
    return 2 * box.CommonArea(next) < box.Area();
  };
  if (std::ranges::adjacent_find(boxes, isApart) != boxes.end()) return true;
  // Many rules are frames where text stands in them, and else a drawing.
  return rules > kFewRules && std::ranges::none_of(zqRunsOf(page, zqBesideText), [&](const zqTextRun* run) {
           return place.Contains(run->m_visRect, 50);
         });
}
