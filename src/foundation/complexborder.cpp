#include "foundation/complexborder.h"

#include <algorithm>
#include <array>
#include <tuple>

#include "foundation/complex.h"

namespace {

enum CornerType { BotLeft = 1, BotRight = 2, TopRight = 3, TopLeft = 4 };

struct Corner {
  int32_t y, x;
  CornerType type;
  int32_t twin = 0;  ///< its place in the other order
  bool visited = false;

  /// Horizontal edges are walked from these corners, vertical ones from the others.
  bool StartsHorizontal() const { return type == TopLeft || type == BotRight; }
  bool IsAt(const Corner& c) const { return y == c.y && x == c.x; }
};

using Corners = std::vector<Corner>;

// Where two rectangles meet at a corner only, each keeps its own edges: in a row the corner that ends an edge
// comes first, and so it does in a column.
bool ByRow(const Corner& a, const Corner& b) {
  const auto key = [](const Corner& c) {
    return std::tuple(c.y, c.x, c.type == TopLeft || c.type == BotLeft);
  };
  return key(a) < key(b);
}
bool ByColumn(const Corner& a, const Corner& b) {
  const auto key = [](const Corner& c) {
    return std::tuple(c.x, c.y, c.type == TopLeft || c.type == TopRight);
  };
  return key(a) < key(b);
}

/// Drops corners where the border does not turn: inside a straight edge and inside the area. Takes them by
/// row.
Corners Turns(const Corners& corners) {
  Corners turns;
  for (auto from = corners.begin(); from != corners.end();) {
    const auto to = std::find_if(from, corners.end(), [&](const Corner& c) { return !c.IsAt(*from); });
    const auto here = to - from;
    if (here == 1 || (here == 2 && std::abs(from[0].type - from[1].type) == 2)) {
      turns.insert(turns.end(), from, to);
    } else if (here == 3) {
      // Three quarters are covered: the corner opposite the missing one's edges stays, turned inside out.
      const int missing = 10 - from[0].type - from[1].type - from[2].type;
      const int kept = missing == BotLeft ? TopLeft : missing - 1;
      turns.push_back(*std::find_if(from, to, [kept](const Corner& c) { return c.type == kept; }));
    }
    from = to;
  }
  return turns;
}

}  // namespace

int16_t zqComplexBorder::MakeBorder(const zqComplex& c, int32_t* loops) {
  if (loops) *loops = 0;
  m_links.clear();
  m_loops = 0;
  Corners byRow;
  byRow.reserve(4 * static_cast<size_t>(c.GetNumberOfEntries()));
  for (const zqRect& r : c) {
    byRow.push_back({r.top, r.left, TopLeft});
    byRow.push_back({r.top, r.right, TopRight});
    byRow.push_back({r.bottom, r.right, BotRight});
    byRow.push_back({r.bottom, r.left, BotLeft});
  }
  std::sort(byRow.begin(), byRow.end(), ByRow);
  byRow = Turns(byRow);
  if (byRow.size() % 2 != 0) return zqStatusRefused;
  for (size_t i = 0; i < byRow.size(); ++i) byRow[i].twin = static_cast<int32_t>(i);
  Corners byColumn = byRow;
  std::sort(byColumn.begin(), byColumn.end(), ByColumn);
  for (size_t i = 0; i < byColumn.size(); ++i)
    byRow[static_cast<size_t>(byColumn[i].twin)].twin = static_cast<int32_t>(i);

  // Neighbours 2k and 2k + 1 are now the ends of an edge, in rows and in columns. So the walk goes to the
  // other end, changes over to the other order, and goes on from there.
  for (size_t first = 0; first < byRow.size(); ++first) {
    if (byRow[first].visited || !byRow[first].StartsHorizontal()) continue;
    bool horizontal = true;
    for (size_t at = first;; horizontal = !horizontal) {
      Corners& order = horizontal ? byRow : byColumn;
      Corner& from = order[at];
      const Corner& to = order[at ^ 1];
      if (from.visited) break;
      if (from.StartsHorizontal() != horizontal) return zqStatusRefused;
      from.visited = true;
      const auto [lo, hi] = horizontal ? std::minmax({from.x, to.x}) : std::minmax({from.y, to.y});
      const brdSide side = horizontal ? (from.x < to.x ? brdSide::Top : brdSide::Bottom)
                                      : (from.y < to.y ? brdSide::Right : brdSide::Left);
      m_links.push_back({horizontal ? from.y : from.x, lo, hi, side, m_loops});
      at = static_cast<size_t>(to.twin);
    }
    ++m_loops;
  }
  if (loops) *loops = m_loops;
  return zqStatusOK;
}

void zqComplexBorder::GetLinkEnds(int32_t index, int32_t* lo, int32_t* hi) const {
  const brdLink& link = m_links[static_cast<size_t>(index)];
  *lo = link.lo;
  *hi = link.hi;
}

std::vector<zqBorderPoint> zqComplexBorder::GetPtArray() const {
  std::vector<zqBorderPoint> points;
  points.reserve(m_links.size());
  for (auto from = m_links.begin(); from != m_links.end();) {
    const auto to =
        std::find_if(from, m_links.end(), [&](const brdLink& link) { return link.loop != from->loop; });
    int32_t before = std::prev(to)->pos;
    for (; from != to; ++from) {
      const bool horizontal = from->side == brdSide::Top || from->side == brdSide::Bottom;
      points.push_back({horizontal ? before : from->pos, horizontal ? from->pos : before, from->loop});
      before = from->pos;
    }
  }
  return points;
}
