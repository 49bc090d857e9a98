#include "headless/content/paths.h"

#include <algorithm>
#include <cmath>

namespace headless {
namespace {

constexpr double kRange = 16383;  ///< Sizes reach twice as far, and are numbers too.

/// Brings one side of an area into range; no page reaches so far.
void cut(double& from, double& length) {
  constexpr double kFar = 16000;
  if (std::abs(from) <= kFar && std::abs(from + length) <= kFar) return;
  const double to = std::clamp(from + length, -kFar, kFar);
  from = std::clamp(from, -kFar, kFar);
  length = to - from;
}

/// The points of an operator; a rectangle has two corners.
template <class Visit>
void visitPoints(const Segment& s, Visit&& visit) {
  if (s.op == kHostRectangle) {
    visit(s.p[0], s.p[1]);
    visit(s.p[0] + s.p[2], s.p[1] + s.p[3]);
  } else {
    for (int i = 0; i + 1 < kHostPathWords[s.op]; i += 2) visit(s.p[i], s.p[i + 1]);
  }
}

}  // namespace

bool isEven(const Matrix& m) {
  const double x = std::hypot(m.a, m.b), y = std::hypot(m.c, m.d), most = std::max(x, y);
  return most == 0 ||
         (std::abs(x - y) <= 0.003 * most && std::abs(m.a * m.c + m.b * m.d) <= 0.003 * most * most);
}

double placePath(PathElem& element, const std::vector<Segment>& path, const Matrix& transformation,
                 bool stroked, bool dashed) {
  const Matrix& m = transformation;
  double scale = std::sqrt(std::abs(m.determinant()));
  if (scale == 0) scale = std::max(std::hypot(m.a, m.b), std::hypot(m.c, m.d));

  Matrix points = m;  // from the path's numbers to the element's
  bool asLines = false;
  if (stroked && m.determinant() != 0 && !isEven(m)) {
    // The numbers go through the matrix as it is stored.
    const HostMatrix own = toRecord({m.a / scale, m.b / scale, m.c / scale, m.d / scale, 0, 0});
    const Matrix stored = fromRecord(own);
    const double det = stored.determinant();
    if (std::abs(det) > 1e-6) {
      element.matrix = own;
      points = m * Matrix{stored.d / det, -stored.b / det, -stored.c / det, stored.a / det, 0, 0};
      asLines = true;
    }
  }
  const bool upright = points.b == 0 && points.c == 0, turned = points.a == 0 && points.d == 0;

  double largest = 0;
  for (const Segment& s : path) {
    if (s.op == kHostRectangle && upright && !stroked) continue;  // cut below
    visitPoints(s, [&](double x, double y) {
      largest = std::max({largest, std::abs(points.x(x, y)), std::abs(points.y(x, y))});
    });
  }
  if (largest > kRange) {
    double unit = 1;
    while (largest / unit > kRange && unit < 16384) unit *= 2;
    if (!(largest / unit <= kRange)) raise(kErrorDamaged, "a path lies beyond every page");
    const Matrix whole = fromRecord(element.matrix);
    element.matrix = toRecord({whole.a * unit, whole.b * unit, whole.c * unit, whole.d * unit, 0, 0});
    points = points * Matrix{1 / unit, 0, 0, 1 / unit, 0, 0};
    scale /= unit;
  }

  auto& words = element.words;
  words.reserve(path.size() * 4);
  const auto add = [&](std::int32_t op, double x, double y) {
    words.insert(words.end(), {op, toFixed(points.x(x, y)), toFixed(points.y(x, y))});
  };
  for (const Segment& s : path) {
    const double* p = s.p;
    if (s.op != kHostRectangle) {
      words.push_back(s.op);
      visitPoints(s, [&](double x, double y) {
        words.push_back(toFixed(points.x(x, y)));
        words.push_back(toFixed(points.y(x, y)));
      });
    } else if (!asLines && upright) {
      double left = points.x(p[0], p[1]), bottom = points.y(p[0], p[1]);
      double width = p[2] * points.a, height = p[3] * points.d;
      if (!stroked) {
        cut(left, width);
        cut(bottom, height);
      }
      words.insert(words.end(), {s.op, toFixed(left), toFixed(bottom), toFixed(width), toFixed(height)});
    } else if (!asLines && turned && !dashed) {
      // From the next corner on, so that it still runs round the same way.
      add(kHostRectangle, p[0] + p[2], p[1]);
      words.insert(words.end(), {toFixed(p[3] * points.c), toFixed(-p[2] * points.b)});
    } else {
      add(kHostMoveTo, p[0], p[1]);
      add(kHostLineTo, p[0] + p[2], p[1]);
      add(kHostLineTo, p[0] + p[2], p[1] + p[3]);
      add(kHostLineTo, p[0], p[1] + p[3]);
      words.push_back(kHostClosePath);
    }
  }
  return scale;
}

}  // namespace headless
