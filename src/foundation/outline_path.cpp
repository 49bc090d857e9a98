/*
 * Turns path data, a flat run of codes and coordinates, into outlines and facts about them.
 * PathReader splits the data into operations, and PathWalk follows the pen and calls hooks of the
 * class derived from it: one counts parts, one covers lines with boxes, one collects polygon
 * corners. CalculateFromData clears the outline, tries the polygon form if that is allowed, and
 * otherwise builds boxes through CalculateComplex. Holes are gathered during the walk and cut
 * afterwards, so CutHoles has to follow Walk. zqHasExactOutline and zqOperationsOf read the raw
 * values themselves, without the walk.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>

#include "foundation/outline.h"
#include "foundation/polygon.h"

namespace {

/// Reads path data operation by operation.
class PathReader {
 public:
  // A negative count is taken as 0, which makes the data empty and keeps m_end from lying before
  // m_at.
  PathReader(int32_t count, const int32_t* data) : m_at(data), m_end(data + std::max(0, count)) {}

  int32_t code = -1;
  std::array<zqPoint, 3> points;  ///< those of a curve are always complete: control points and end

  /// False at the end, and at an operation that is cut off. Unknown codes are passed over.
  bool Next(const zqPoint& current) {
    // Points stored for each code, indexed by the code itself, so the order must match zqPathCode.
    // The loop below lets no code outside that range through.
    constexpr int kPoints[] = {1, 1, 3, 2, 2, 2, 0};
    while (m_at != m_end && (*m_at < zqPathMove || *m_at > zqPathClose)) ++m_at;
    if (m_at == m_end) return false;
    code = *m_at++;
    const int count = kPoints[code];
    // Compares values, two to a point. The code has been passed by then, so a caller must stop at
    // the first false instead of trying again.
    if (m_end - m_at < 2 * count) return false;
    for (int i = 0; i < count; ++i, m_at += 2) points[i] = {m_at[0], m_at[1]};
    // The two short curve forms are brought to three points. Here the two points read move up one
    // place behind current; in the other form the end is repeated as the second control point.
    if (code == zqPathCurveFromHere) points = {current, points[0], points[1]};
    if (code == zqPathCurveToEnd) points[2] = points[1];
    return true;
  }

 private:
  const int32_t *m_at, *m_end;
};

// Lies outside the range of path codes, so Closing can tell the end of the path from an operation.
constexpr int32_t kEndOfPath = -1;

/// Walks a path and tells the heir what is drawn. Filled subpaths are closed where the path leaves them open;
/// the heir hears which operation, or the end of the path, made that necessary.
template <class Heir>
class PathWalk {
 public:
  // current is the pen, start the point to close to, and last the end of the latest line or curve.
  // The hooks are bound at compile time through Heir, so a derived class replaces one by declaring
  // it, without virtual calls.
  void Walk(int32_t count, const int32_t* data, bool fill) {
    Heir& heir = static_cast<Heir&>(*this);
    PathReader path(count, data);
    zqPoint current, start, last;
    bool open = false, drawn = false;
    const auto finish = [&](int32_t before) {
      // Lines that no move began are not finished, nor is a subpath in which nothing was drawn;
      // last has no meaning for the latter.
      if (!open || !drawn) return;
      if (fill && last != start) heir.Closing(last, start, before);
      heir.Finish();
    };
    while (path.Next(current)) {
      const auto& p = path.points;
      switch (path.code) {
        case zqPathMove:
          // Has to come before start changes, because the closing line leads to the start of the
          // old subpath.
          finish(path.code);
          heir.NextSubpath(open);
          current = start = p[0];
          drawn = false;
          open = true;
          break;
        case zqPathLine:
          heir.Line(current, p[0]);
          current = last = p[0];
          drawn = true;
          break;
        case zqPathRect:
          finish(path.code);
          heir.NextSubpath(true);
          heir.Rect(p[0], p[1]);
          // A drawn rectangle leaves the pen at its first corner, a filled one leaves it where it
          // was.
          if (!fill) current = p[0];
          drawn = open = false;
          break;
        case zqPathClose:
          finish(path.code);
          heir.NextSubpath(true);
          // The subpath stays open, so lines that follow a close without a move form a new subpath
          // from the same start.
          current = start;
          drawn = false;
          break;
        default:
          heir.Curve({current, p[0], p[1], p[2]});
          current = last = p[2];
          drawn = true;
      }
    }
    finish(kEndOfPath);
  }

  void NextSubpath(bool) {}
};

class Profiler : public PathWalk<Profiler> {
 public:
  Profiler(bool fill, zqPathProfile& profile) : m_fill(fill), m_profile(profile) {}
  void NextSubpath(bool counts) { m_profile.subpaths += counts; }
  void Finish() {}
  void Line(const zqPoint& p, const zqPoint& q) {
    // The conditional picks the counter to raise. A line of no length counts as horizontal, since
    // y is compared first.
    ++(p.y == q.y ? m_profile.horizontal : p.x == q.x ? m_profile.vertical : m_profile.slanted);
  }
  void Closing(const zqPoint& p, const zqPoint& q, int32_t before) {
    // The end of the path brings no NextSubpath, so a subpath closed there is counted here. A
    // filled path of a move and two lines thus counts one subpath, as it does with a close at its
    // end.
    if (before == kEndOfPath)
      ++m_profile.subpaths;
    else if (before == zqPathRect)
      ++m_profile.rects;
    else
      Line(p, q);
  }
  void Curve(const std::array<zqPoint, 4>&) { ++m_profile.curves; }
  void Rect(const zqPoint&, const zqPoint&) {
    // A drawn rectangle counts as its four sides, two horizontal and two vertical.
    m_profile.rects += m_fill;
    m_profile.horizontal += m_fill ? 0 : 2;
    m_profile.vertical += m_fill ? 0 : 2;
  }

 private:
  bool m_fill;
  zqPathProfile& m_profile;
};

/// Covers lines and curves with boxes as thick as the pen.
class Flattener : public PathWalk<Flattener> {
 public:
  Flattener(zqComplex& result, bool fill, float width, bool evenOdd, bool directionalPen)
      : m_result(result), m_fill(fill), m_width(width), m_evenOdd(evenOdd), m_directional(directionalPen) {}

  void Line(const zqPoint& p, const zqPoint& q) {
    const auto at = [&](float t) {
      const auto mix = [t](int32_t a, int32_t b) {
        const float v = static_cast<float>(a) * (1 - t) + static_cast<float>(b) * t;
        return zqClampCoord(v + 0.5);
      };
      return zqPoint(mix(p.y, q.y), mix(p.x, q.x));
    };
    Turn(p, q, p.x == q.x || p.y == q.y);
    // The smaller of the two distances is the spread. It is 0 for a horizontal or vertical line,
    // which therefore needs just one box.
    Cut(std::min(std::abs(int64_t{q.x} - p.x), std::abs(int64_t{q.y} - p.y)), at);
  }

  void Curve(const std::array<zqPoint, 4>& c) {
    const auto at = [&](float t) {
      const float u = 1 - t;
      const auto mix = [t, u](int32_t a, int32_t b, int32_t c, int32_t d) {
        const float v = static_cast<float>(a) * u * u * u + 3 * static_cast<float>(b) * t * u * u +
                        3 * static_cast<float>(c) * t * t * u + static_cast<float>(d) * t * t * t + 0.5f;
        return zqClampCoord(double{v});
      };
      return zqPoint(mix(c[0].y, c[1].y, c[2].y, c[3].y), mix(c[0].x, c[1].x, c[2].x, c[3].x));
    };
    // The curve stays within the box of its four points, so the size of that box bounds its
    // spread.
    const auto [top, bottom] = std::minmax({c[0].y, c[1].y, c[2].y, c[3].y});
    const auto [left, right] = std::minmax({c[0].x, c[1].x, c[2].x, c[3].x});
    // Only the chord enters the sum, so the direction of a subpath is judged without the bulge of
    // its curves.
    Turn(c[0], c[3], false);
    Cut(std::min(int64_t{bottom} - top, int64_t{right} - left), at);
  }

  void Closing(const zqPoint& p, const zqPoint& q, int32_t) { Line(p, q); }

  void Finish() {
    // The boxes so far cover just the border; filling adds what it encloses. For even-odd painting
    // the subpath is then toggled at once, otherwise m_turn decides whether it is added or kept
    // back for CutHoles.
    if (m_fill) m_subpath.Fill(false);
    // What is drawn the other way round is a hole. The boxes of a slanted edge are too coarse to cut one.
    if (m_evenOdd)
      m_result ^= m_subpath;
    else if (!m_fill || m_turn >= 0)
      m_result += m_subpath;
    else
      (m_slanted ? m_uncut : m_holes) += m_subpath;
    BeginSubpath();
  }

  void Rect(const zqPoint& p, const zqPoint& q) {
    BeginSubpath();  // without the lines that no move began
    // Drawn as four lines and finished at once, because PathWalk doesn't call Finish for a
    // rectangle.
    if (!m_fill) {
      const zqPoint corner1(p.y, q.x), corner2(q.y, p.x);
      Line(p, corner1);
      Line(corner1, q);
      Line(q, corner2);
      Line(corner2, p);
      Finish();
      return;
    }
    // The sides go in as top, bottom, left, right. At least one unit is kept each way: equal y
    // values of 5 give 5 to 6.
    const zqRect r(std::min(p.y, q.y),
                   std::max<int32_t>(std::max(p.y, q.y), zqClampCoord(std::min(p.y, q.y) + int64_t{1})),
                   std::min(p.x, q.x),
                   std::max<int32_t>(std::max(p.x, q.x), zqClampCoord(std::min(p.x, q.x) + int64_t{1})));
    // The order of the corners stands for the direction. Going from y 0, x 0 to y 10, x 10 adds
    // the rectangle; going from y 0, x 10 to y 10, x 0 makes it a hole.
    if (m_evenOdd)
      m_result ^= r;
    else if ((p.y < q.y) == (p.x < q.x))
      m_result += r;
    else
      m_holes += r;
  }

  // Runs once after the walk, so that a subpath added late can't fill a hole cut early. Since the
  // cut is an exclusive or, holes with nothing around them are painted, and a lone shape that
  // turns left still shows.
  void CutHoles() {
    if (!m_holes.IsEmpty()) {
      zqComplex cut = m_result;
      cut ^= m_holes;
      // A frame that is thinner than a unit would vanish.
      m_result = cut.IsEmpty() ? m_holes : cut;
    }
    if (!m_uncut.IsEmpty()) m_result += m_uncut;
  }

 private:
  void BeginSubpath() {
    m_subpath.DeleteAllBlocks();
    m_turn = 0;
    m_slanted = false;
  }

  /// Sums up twice the area that the subpath goes round, negative for one that turns left.
  void Turn(const zqPoint& p, const zqPoint& q, bool straight) {
    // For corners x, y of 0, 0 then 10, 0 then 10, 10 then 0, 10 the terms are 0, 100, 100 and 0:
    // 200, twice the area of 100. The reverse order gives -200. The sum needs a closed way, which
    // Closing provides in filled paths.
    m_turn += static_cast<double>(p.x) * q.y - static_cast<double>(q.x) * p.y;
    m_slanted = m_slanted || !straight;
  }

  /// Cuts the way into pieces, the more the farther it is from horizontal or vertical, and adds the box of
  /// each.
  template <class At>
  void Cut(int64_t spread, At at) {
    // Both limits are public and can be set to 0, which would otherwise divide by zero below.
    const int64_t precision = std::max(1, zqOutline::maxPrecision),
                  segments = std::max(1, zqOutline::maxNumSegment);
    if (zqOutline::bPreciseRender) {
      Halve(0, 1, std::max(spread / segments, precision), at);
      return;
    }
    // With a precision of 4 and at most 8 segments, a spread of 12 gives 3 pieces, while one of
    // 100 would give 25 and is held to 8.
    const int64_t pieces = std::clamp<int64_t>(spread / precision, 1, segments);
    const auto step = static_cast<float>(1.0 / static_cast<double>(pieces));
    float t = 0;
    // Neighbouring boxes share the point at t + step, which leaves no gap between them.
    for (int64_t i = 0; i < pieces; ++i, t += step) Box(at(t), at(t + step));
  }

  // Each halving halves the distance, so this is as deep as a coordinate has bits at most.
  template <class At>
  void Halve(float t0, float t1, int64_t limit, At at) {
    const float middle = (t0 + t1) * 0.5f;
    const zqPoint a = at(t0), b = at(t1), m = at(middle);
    // A half is cut again only while it is farther than limit in both directions; a nearly level
    // or upright piece fits its box well. For a line of 40 by 40 the default limit is max(40 / 8,
    // 4) = 5, so halves 20 and then 10 units long each way are split again. The tests on t stop
    // the descent once a float can't tell the middle from an end.
    const auto far = [&](const zqPoint& p) {
      return std::abs(int64_t{p.x} - m.x) > limit && std::abs(int64_t{p.y} - m.y) > limit && t0 < middle &&
             middle < t1;
    };
    if (far(a))
      Halve(t0, middle, limit, at);
    else
      Box(a, m);
    if (far(b))
      Halve(middle, t1, limit, at);
    else
      Box(m, b);
  }

  void Box(const zqPoint& p, const zqPoint& q) {
    const bool hasWidth = m_width >= 0.0f;
    int64_t down = hasWidth ? zqClampCoord(m_width + 0.5) : 1, across = down;
    // Splits the width by the slope. A piece 30 wide and 40 high is 50 long, so a pen of 5 reaches
    // 3 down and 4 across. A piece of no length has no direction and keeps the full width both
    // ways.
    if (m_directional && hasWidth) {
      const auto dx = static_cast<float>(std::abs(int64_t{q.x} - p.x)),
                 dy = static_cast<float>(std::abs(int64_t{q.y} - p.y));
      const auto length = static_cast<float>(std::sqrt(double{dx * dx + dy * dy}));
      if (length > 0) {
        down = zqClampCoord(dx / length * m_width + 0.5);
        across = zqClampCoord(dy / length * m_width + 0.5);
      }
    }
    // Thickness goes half before and half after the line, the odd unit after it: 3 gives 1 and 2.
    // The minimum of 1 keeps the box of a level line from having no height.
    const auto after = [](int64_t thickness) { return std::max<int64_t>(1, (thickness + 1) / 2); };
    m_subpath += zqRect(
        zqClampCoord(std::min(p.y, q.y) - down / 2), zqClampCoord(std::max(p.y, q.y) + after(down)),
        zqClampCoord(std::min(p.x, q.x) - across / 2), zqClampCoord(std::max(p.x, q.x) + after(across)));
  }

  zqComplex& m_result;
  zqComplex m_subpath, m_holes;
  zqComplex m_uncut;  ///< slanted subpaths that turn left
  bool m_fill;
  float m_width;
  bool m_evenOdd, m_directional;
  double m_turn = 0;
  bool m_slanted = false;
};

/// Takes the corners of a path as they are.
class Corners : public PathWalk<Corners> {
 public:
  explicit Corners(zqPolygon& result) : m_result(result) {}
  bool valid = true;
  // Ends are enough in a filled path: its start comes in last, either as the end of the final line
  // or through Closing.
  void Line(const zqPoint&, const zqPoint& q) { m_result.Append(q, m_loop); }
  void Closing(const zqPoint&, const zqPoint& q, int32_t) { m_result.Append(q, m_loop); }
  void Finish() {}
  void Curve(const std::array<zqPoint, 4>&) { valid = false; }
  void Rect(const zqPoint& p, const zqPoint& q) {
    for (const zqPoint& corner : {p, zqPoint(p.y, q.x), q, zqPoint(q.y, p.x)})
      m_result.Append(corner, m_loop);
    ++m_loop;
  }

 private:
  zqPolygon& m_result;
  int32_t m_loop = 0;
};

}  // namespace

bool MakePathProfile(int32_t count, const int32_t* data, bool fill, zqPathProfile& profile) {
  profile = {};
  Profiler(fill, profile).Walk(count, data, fill);
  return true;
}

bool zqHasExactOutline(const std::vector<int32_t>& path) {
  // One box. With more corners a single line can go round a hole.
  constexpr size_t kMostCorners = 5;  // the last may be the first again
  const size_t length = path.size();
  // A rectangle is its code and four values, so 5 in all, or 6 with a close.
  if (length >= 5 && path[0] == zqPathRect) return length == 5 || (length == 6 && path[5] == zqPathClose);
  // A move or line takes three values, so the remainder tells whether a close follows. A square of
  // four corners with a close has 13 values: 4 corners, remainder 1.
  const size_t corners = length / 3;
  if (corners < 2 || corners > kMostCorners || length % 3 == 2 ||
      (length % 3 == 1 && path.back() != zqPathClose))
    return false;
  for (size_t i = 0; i < corners; ++i) {
    // The modulus leads from the last corner back to the first, so the line that closes the shape
    // must be horizontal or vertical too.
    const int32_t *from = &path[3 * i], *to = &path[3 * ((i + 1) % corners)];
    if (from[0] != (i == 0 ? zqPathMove : zqPathLine) || (from[1] != to[1] && from[2] != to[2])) return false;
  }
  return true;
}

int16_t zqOutline::CalculateComplex(int32_t count, const int32_t* data, bool fill, float width, bool evenOdd,
                                    bool directionalPen) {
  zqPathProfile profile;
  MakePathProfile(count, data, fill, profile);
  // The flattener writes straight into m_complex, and even-odd subpaths toggle what they find
  // there, so it has to be empty first.
  m_complex.DeleteAllBlocks();
  Flattener flattener(m_complex, fill, width, evenOdd, directionalPen);
  flattener.Walk(count, data, fill);
  flattener.CutHoles();
  m_flatness = profile.slanted == 0 && profile.curves == 0 ? 0 : -1;
  return m_status;
}

int16_t zqOutline::CalculateFromData(int32_t count, const int32_t* data, bool fill, float width, bool evenOdd,
                                     bool directionalPen, int32_t level) {
  Clear();
  // CalculatePolygon also returns OK when it declines a path, so HasPolygon is what tells whether
  // one was made.
  if (allowPolygon && CalculatePolygon(count, data, fill, level) == zqStatusOK && HasPolygon())
    return m_status;
  m_polygon = nullptr;
  return CalculateComplex(count, data, fill, width, evenOdd, directionalPen);
}

int16_t zqOutline::CalculatePolygon(int32_t count, const int32_t* data, bool fill, int32_t level) {
  // A polygon already held is kept unless level asks for a finer one: with a flatness of 4, level
  // 2 builds it anew and level -1 does not.
  if (HasPolygon() && !(level >= 0 && level < m_flatness)) return m_status;
  zqPathProfile profile;
  MakePathProfile(count, data, fill, profile);
  m_polygon = nullptr;
  // Only a single subpath of straight lines with a slanted one among them gains from a polygon;
  // level and upright lines are exact as boxes.
  if (profile.subpaths != 1 || profile.slanted == 0 || profile.rects != 0 || profile.curves != 0)
    return m_status;
  // Built aside and handed over at the end, so a path that fails midway leaves no partial polygon
  // in the outline.
  auto polygon = std::make_unique<zqPolygon>();
  Corners corners(*polygon);
  corners.Walk(count, data, fill);
  if (!corners.valid || polygon->IsEmpty()) return m_status;
  polygon->Canonize();
  if (fill && polygon->MakeFill() != zqStatusOK) return m_status;
  m_polygon = std::move(polygon);
  return m_status;
}

std::vector<zqPathOperation> zqOperationsOf(const std::vector<int32_t>& path) {
  constexpr size_t kValues[] = {2, 2, 6, 4, 4, 4};
  std::vector<zqPathOperation> operations;
  for (size_t i = 0; i < path.size();) {
    const int32_t code = path[i];
    // Unlike PathReader, this lists unknown codes too, as operations without values.
    const size_t count = code >= zqPathMove && code < zqPathClose ? kValues[code] : 0;
    // The last value sits at i + count. A line at index 3 needs index 5, so it fits in 6 values
    // and is cut off in 5.
    if (i + count >= path.size()) break;
    // The span points into path, so the operations are good only while that vector lives and keeps
    // its storage.
    operations.push_back({static_cast<uint32_t>(i), code, std::span(path).subspan(i + 1, count)});
    i += 1 + count;
  }
  return operations;
}
