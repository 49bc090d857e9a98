/*
 * Sorts vector paths into lines, rectangles, parallelograms and generic paths, and keeps their
 * bounds and outlines. The helpers in front recognise ways of drawing simple shapes; CheckPathType
 * passes the corners they find to Settle, which decides between line and rectangle and rewrites
 * data and paint. CheckConversion runs this twice, first as a question and then on a copy, and
 * builds the new object from the points left in the data. Outlines are cached under
 * m_outlineShift, so code that changes a path has to set that to -1 before it asks for the outline
 * again.
 */
#include "model/graphic.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <optional>
#include <string>

#include "model/clip.h"
#include "model/describe.h"
#include "run/session.h"

namespace {

/// The index behind the operation that begins at i; 0 when the data ends within it.
size_t NextOperation(const std::vector<int32_t>& data, size_t i) {
  // Points per operation, indexed by its code; a point takes two values, so a line that begins at
  // 3 ends before 6. A code outside the range counts as one value without points.
  constexpr size_t kPoints[] = {1, 1, 3, 2, 2, 2, 0};
  const int32_t code = data[i];
  const size_t next = i + 1 + (code >= zqPathMove && code <= zqPathClose ? 2 * kPoints[code] : 0);
  // 0 can stand for the end because a real successor is at least 1. Loops stop on it and so do not
  // read the points of an operation that is cut off.
  return next <= data.size() ? next : 0;
}

zqPoint PointAt(const std::vector<int32_t>& data, size_t i) { return {data[i], data[i + 1]}; }

/// A box round the parts of a path of which any may be seen through the clip, cut to that.
zqRect StrokesWithin(const std::vector<int32_t>& data, const zqRect& clip) {
  zqRect all;
  zqPoint pen, start;
  for (size_t i = 0, next; i < data.size() && (next = NextOperation(data, i)) != 0; i = next) {
    // Closing draws back to where the subpath began; other operations end at their last point, two
    // values before the next one.
    const zqPoint end = data[i] == zqPathClose ? start : PointAt(data, next - 2);
    if (data[i] == zqPathMove) {
      start = pen = end;
      continue;
    }
    zqRect part;
    part.Enclose(pen);
    part.Enclose(end);
    // Control points go in too: a curve lies within the hull of its ends and control points, so
    // the box may be too large but not too small.
    for (size_t p = i + 1; p < next; p += 2) part.Enclose(PointAt(data, p));
    // Each part is cut before it is joined. A stroke down column 10 to row 500 and then right to
    // column 300, under a clip of 100 by 100, gives column 10 alone; the box of the whole path
    // would give columns 10 to 99.
    part.Intersection(clip);
    if (part.IsValid()) all.Enclose(part);
    pen = end;
  }
  return all;
}

/// The half widths of a pen, to the top or left and to the bottom or right.
struct Pen {
  // Half the width is rounded down before and up after, so a pen of 3 has 1 and 2. least is 1 for
  // a stroke, so that one of width 0 still covers something, and 0 for a path without stroke.
  explicit Pen(float width, int64_t least)
      : w(std::max<int64_t>(zqClampCoord(double{width} + 0.5), least)), before(w / 2), after((w + 1) / 2) {}
  int64_t w, before, after;
};

/// A stroke or a bar up to an eighth of an inch thick, and more than four times as long, is a line.
constexpr int64_t kThickestLine = 74;
// Exactly four times as long is not enough: 10 by 40 is no bar, 10 by 41 is one.
bool IsBar(int64_t thickness, int64_t length) { return thickness <= kThickestLine && 4 * thickness < length; }

// bottom and right lie one behind the last unit covered. The sides have 64 bits because a
// coordinate plus half a pen may leave the range of 32.
struct Box {
  int64_t top, left, bottom, right;
};

/// What a box is, and the path of a graphic brought into the form of that.
zqCSOType Settle(const Box& box, const zqPoint& p, const zqPoint& q, bool stroke, float lineWidth,
                 std::vector<int32_t>& data, zqGraphic* graphic) {
  const int64_t height = box.bottom - box.top, width = box.right - box.left;
  const int32_t top = zqClampCoord(box.top), bottom = zqClampCoord(box.bottom - 1);
  const int32_t left = zqClampCoord(box.left), right = zqClampCoord(box.right - 1);
  const bool vertical = IsBar(width, height);
  const bool line = vertical || IsBar(height, width);
  if (graphic == nullptr) return vertical ? zqTypeVerticalLine : line ? zqTypeHorizontalLine : zqTypeRect;

  zqGraphic& g = *graphic;
  // The box already includes caps that stick out. The new path reaches to their ends, so they must
  // not be added a second time.
  g.m_buttCap = true;
  if (line) {
    if (vertical) {
      const int32_t x = zqClampCoord((box.left + box.right) / 2);
      data = {zqPathMove, top, x, zqPathLine, bottom, x};
    } else {
      // A fill over rows 100 to 103 and columns 100 to 500 has a box 4 high and 401 wide. It
      // becomes a line in row 102, 4 wide, from which GetRectForLine gets the same rows back.
      const int32_t y = zqClampCoord((box.top + box.bottom) / 2);
      data = {zqPathMove, y, left, zqPathLine, y, right};
    }
    g.m_lineWidth = static_cast<float>(vertical ? width : height);
    // A narrow frame passes for a line, but what lies in its hole shows.
    g.m_transparent |= !stroke && !g.m_filled && g.m_lineWidth > 2 * lineWidth;
    // The data is now a centre line with no area to fill, so a bar that was only filled becomes a
    // solid stroke in the fill's colour.
    if (g.m_filled && lineWidth < 0) {
      g.m_stroked = true;
      g.m_dashStyle = zqLineSolid;
      g.m_filled = false;
      g.m_strokeColor = g.m_fillColor;
      g.m_fillColor.SetInvalid();
    }
    return vertical ? zqTypeVerticalLine : zqTypeHorizontalLine;
  }
  // A stroke too short or too thick for a line becomes a filled rectangle as large as its box. The
  // pen's width is now part of the corners, hence the width of 0.
  if (stroke) {
    g.m_transparent |= g.m_dashStyle == zqLineDotted || g.m_dashStyle == zqLineDashed;  // through its gaps
    g.m_filled = true;
    g.m_stroked = false;
    g.m_dashStyle = zqLineNone;
    g.m_fillColor = g.m_strokeColor;
    g.m_strokeColor.SetInvalid();
    g.m_lineWidth = 0;
    data = {zqPathRect, top, left, bottom, right};
  } else {
    // These are the path's own corners without the pen, because a stroke, if there is one, is
    // still painted round them.
    data = {zqPathRect, std::min(p.y, q.y), std::min(p.x, q.x), std::max(p.y, q.y), std::max(p.x, q.x)};
  }
  return zqTypeRect;
}

/// A bar whose ends are cut at a slant, as those of borders are that meet at a corner; how long the slant is
/// depends on the other border. What is returned are opposite corners.
std::optional<std::pair<zqPoint, zqPoint>> CornersOfMitredBar(const std::vector<int32_t>& data, size_t n) {
  constexpr size_t kMostCorners = 8;
  if (n > 3 * kMostCorners) return {};
  zqRect all;
  for (size_t i = 0; i < n; i += 3) {
    if (data[i] != (i == 0 ? zqPathMove : zqPathLine)) return {};
    all.Enclose(PointAt(data, i + 1));
  }
  const int32_t length = std::max(all.Width(), all.Height());
  if (!IsBar(std::min(all.Width(), all.Height()), length)) return {};

  const bool vertical = all.Height() > all.Width();
  const auto alongBar = [vertical](const zqRect& r) { return vertical ? r.YProj() : r.XProj(); };
  const auto acrossBar = [vertical](const zqRect& r) { return vertical ? r.XProj() : r.YProj(); };
  // Corners may lie a quarter of the length from an end, but at most 37 units: 25 for a bar 100
  // long, 37 for one of 400. A corner between the two zones rules the shape out.
  const int64_t slant = std::min<int64_t>(kThickestLine / 2, length / 4);
  zqRect start, end;
  for (size_t i = 0; i < n; i += 3) {
    const zqPoint p = PointAt(data, i + 1);
    const int32_t at = vertical ? p.y : p.x;
    const bool atStart = at <= alongBar(all).start + slant;
    if (!atStart && at < alongBar(all).end - slant) return {};
    (atStart ? start : end).Enclose(p);
  }
  // Both ends have to reach both long edges. A wedge fails here, as its tip spans a single unit.
  if (acrossBar(start) != acrossBar(all) || acrossBar(end) != acrossBar(all)) return {};
  return std::pair(zqPoint{all.top, all.left}, zqPoint{all.bottom - 1, all.right - 1});
}

/// The only part of a fill that covers anything; empty where there is no other part. The others have no
/// height or width, and lie along its edge. Some programs draw a border as what one rectangle leaves of
/// another.
std::vector<int32_t> OnlyPartWithArea(const std::vector<int32_t>& data, size_t n) {
  constexpr size_t kMostWords = 40;
  constexpr int32_t kFlat = 2;  // units, when its corners are rounded to different ones
  struct Part {
    size_t begin, end;
    zqRect rect;
    int32_t Thickness() const { return std::min(rect.Width(), rect.Height()); }
  };
  if (n > kMostWords) return {};
  std::vector<Part> parts;
  for (size_t i = 0, next; i < n && (next = NextOperation(data, i)) != 0; i = next) {
    // A move or a rectangle opens a part, and what follows belongs to it. Data that begins
    // otherwise is given up.
    if (data[i] == zqPathMove || data[i] == zqPathRect) parts.push_back({i, i, {}});
    if (parts.empty()) return {};
    parts.back().end = next;
    for (size_t p = i + 1; p < next; p += 2) parts.back().rect.Enclose(PointAt(data, p));
  }
  // This also ends the recursion in CheckPathType: the piece returned below holds one part, so the
  // second call stops here.
  if (parts.size() < 2) return {};
  const auto whole = std::ranges::max_element(parts, {}, &Part::Thickness);
  zqRect around = whole->rect;
  around.Inflate(1, 1);
  for (const Part& part : parts) {
    if (&part != &*whole && (part.Thickness() > kFlat || !around.Contains(part.rect, 100))) return {};
  }
  return {data.begin() + static_cast<ptrdiff_t>(whole->begin),
          data.begin() + static_cast<ptrdiff_t>(whole->end)};
}

/// The ends of a stroke in one row or column, though they may have been rounded to different ones.
std::optional<std::pair<zqPoint, zqPoint>> EndsInLine(zqPoint from, const zqPoint& to) {
  constexpr int64_t kRounding = 1;  // units
  const int64_t across = std::abs(int64_t{to.x} - from.x), down = std::abs(int64_t{to.y} - from.y);
  // The smaller distance tells how far the stroke is from level or upright. If that is at most 1,
  // from takes over this coordinate of to: row 100, column 50 to row 101, column 400 becomes a
  // stroke in row 101.
  if (std::min(across, down) > kRounding) return {};
  (across > down ? from.y : from.x) = across > down ? to.y : to.x;
  return std::pair(from, to);
}

// A plain sum is the length, as EndsInLine has made one of the differences 0.
int64_t LengthInLine(const std::pair<zqPoint, zqPoint>& ends) {
  return std::abs(int64_t{ends.second.x} - ends.first.x) + std::abs(int64_t{ends.second.y} - ends.first.y);
}

/// The ends of a straight stroke that begins or ends with a hook no longer than the pen is wide, as the
/// borders do of which each side was made for round corners.
std::optional<std::pair<zqPoint, zqPoint>> EndsOfHookedStroke(const std::vector<int32_t>& data, size_t n,
                                                              int64_t pen) {
  constexpr size_t kMostWords = 40;
  if (n > kMostWords) return {};
  std::pair<zqPoint, zqPoint> longest;
  int64_t length = 0;
  zqRect all;
  for (size_t i = 0, next; i < n && (next = NextOperation(data, i)) != 0; i = next) {
    // Only a single open subpath qualifies, with its move at the start. A line therefore has an
    // operation before it, whose last point is read at i - 2.
    if (data[i] == zqPathRect || data[i] == zqPathClose || (data[i] == zqPathMove) != (i == 0)) return {};
    for (size_t p = i + 1; p < next; p += 2) all.Enclose(PointAt(data, p));
    if (data[i] != zqPathLine) continue;
    const auto ends = EndsInLine(PointAt(data, i - 2), PointAt(data, i + 1));
    if (!ends || LengthInLine(*ends) <= length) continue;
    length = LengthInLine(*ends);
    longest = *ends;
  }
  zqRect around;
  around.Enclose(longest.first);
  around.Enclose(longest.second);
  around.Inflate(zqClampCoord(pen), zqClampCoord(pen));
  // All points, control points included, have to stay within a pen's width of the longest piece.
  // Without a straight piece length is still 0, and IsBar refuses it.
  if (!IsBar(pen, length) || !around.Contains(all, 100)) return {};
  return longest;
}

/// What the even-odd rule leaves of two boxes that have all sides but one in common: a border on that side of
/// a paragraph or a row. Opposite corners again.
std::optional<std::pair<zqPoint, zqPoint>> CornersOfOneSide(const std::vector<int32_t>& data, size_t n) {
  constexpr size_t kWords = 5;
  constexpr int64_t kRounded = 1;  // units
  if (n != 2 * kWords || data[0] != zqPathRect || data[kWords] != zqPathRect) return {};
  // Sides are numbered top 0, left 1, bottom 2, right 3, so opposite ones differ by 2 and side % 2
  // tells rows from columns.
  const auto sidesAt = [&](size_t i) {
    const zqPoint p = PointAt(data, i + 1), q = PointAt(data, i + 3);
    return std::array{std::min(p.y, q.y), std::min(p.x, q.x), std::max(p.y, q.y), std::max(p.x, q.x)};
  };
  std::array left = sidesAt(0);
  const std::array other = sidesAt(kWords);
  std::optional<size_t> apart;
  for (size_t side = 0; side < left.size(); ++side) {
    if (std::abs(int64_t{left[side]} - other[side]) <= kRounded) continue;
    if (apart) return {};
    apart = side;
  }
  if (!apart) return {};
  // Boxes over rows 0 to 100 and 0 to 90 differ at side 2, and the strip left is rows 90 to 100.
  // The braces matter: over a list minmax returns copies, while two arguments would give
  // references, and the first assignment below could then change to.
  const auto [from, to] = std::minmax({left[*apart], other[*apart]});
  left[*apart % 2] = from;
  left[*apart % 2 + 2] = to;
  return std::pair(zqPoint{left[0], left[1]}, zqPoint{left[2], left[3]});
}

// Widened before subtracting, since two coordinates can be further apart than 32 bits hold.
double Difference(int32_t from, int32_t to) { return static_cast<double>(int64_t{to} - from); }
double Distance(const zqPoint& p, const zqPoint& q) {
  return std::hypot(Difference(p.x, q.x), Difference(p.y, q.y));
}
double Direction(const zqPoint& p, const zqPoint& q) {
  return std::atan2(Difference(p.y, q.y), Difference(p.x, q.x));
}

}  // namespace

zqGraphic::zqGraphic(zqCSOType type, bool created) : zqCSO(type, created) {}
zqGraphic::zqGraphic(const zqGraphic& other) : zqCSO(other.m_type, false) { *this = other; }

// Bounds, outlines and colours are not touched here; CheckConversion carries them over itself.
// m_outlineShift does come along, which is why CheckConversion sets it back to -1.
zqGraphic& zqGraphic::operator=(const zqGraphic& other) {
  m_dataReleased = other.m_dataReleased;
  m_filled = other.m_filled;
  m_transparent = other.m_transparent;
  m_stroked = other.m_stroked;
  m_evenOdd = other.m_evenOdd;
  m_buttCap = other.m_buttCap;
  m_lineWidth = other.m_lineWidth;
  m_dashStyle = other.m_dashStyle;
  m_outlineShift = other.m_outlineShift;
  m_data = other.m_data;
  return *this;
}

bool zqGraphic::IsBackgroundArtifact(uint8_t& gray) const {
  if (m_filled) m_fillColor.GetGray(gray);
  return m_filled;
}

bool zqGraphic::IsCoveringObject() const {
  // Above kMaxExactData the outline is just the rectangle, which may claim more than is painted,
  // so such a path does not count as covering.
  if (!IsVisible() || m_transparent || m_data.size() > kMaxExactData) return false;
  return IsOfType(zqTypeHorizontalLine | zqTypeVerticalLine | zqTypeRect) || m_filled;
}

bool zqGraphic::IsWhite(uint8_t threshold, bool) const { return CheckWhite(threshold); }

// --- What a path is

zqCSOType zqGraphic::CheckPathType(std::vector<int32_t>& data, bool filled, bool evenOdd, float lineWidth,
                                   bool buttCap, zqGraphic* graphic) {
  // Points moved to without drawing anything there are no part of the path, nor is an operation that is cut
  // off.
  size_t length = 0;
  // length ends up behind the last operation that draws, which drops trailing moves. n then leaves
  // out a final close, so open and closed forms can be told by the same counts.
  bool closed = false;
  for (size_t i = 0, next; i < data.size() && (next = NextOperation(data, i)) != 0; i = next) {
    if (data[i] == zqPathMove) continue;
    length = next;
    closed = data[i] == zqPathClose;
  }
  if (graphic != nullptr) data.resize(length);
  const size_t n = closed ? length - 1 : length;
  if (n < 5) return zqTypeGraphic;

  const Pen pen(lineWidth, lineWidth >= 0 ? 1 : 0);
  // The 1 makes bottom and right exclusive: with a pen of 3, points in rows 100 and 200 give 99 to
  // 203.
  const auto boxOf = [&](const zqPoint& p, const zqPoint& q) {
    return Box{std::min(p.y, q.y) - pen.before, std::min(p.x, q.x) - pen.before,
               std::max(p.y, q.y) + pen.after + 1, std::max(p.x, q.x) + pen.after + 1};
  };
  // stroke is false even for a stroked rectangle, as that flag is for a stroke that is itself the
  // shape.
  if (n == 5 && data[0] == zqPathRect) {
    const zqPoint p = PointAt(data, 1), q = PointAt(data, 3);
    return Settle(boxOf(p, q), p, q, false, lineWidth, data, graphic);
  }
  if (filled && lineWidth < 0) {
    // The part left is sorted anew as a path of its own. It replaces data only if it came out as
    // something simpler; otherwise the path keeps all its parts.
    if (std::vector<int32_t> only = OnlyPartWithArea(data, length); !only.empty()) {
      const zqCSOType type = CheckPathType(only, filled, evenOdd, lineWidth, buttCap, graphic);
      if (graphic != nullptr && type != zqTypeGraphic) data = std::move(only);
      return type;
    }
    if (const auto side = evenOdd ? CornersOfOneSide(data, n) : std::nullopt)
      return Settle(boxOf(side->first, side->second), side->first, side->second, false, lineWidth, data,
                    graphic);
  }
  if (data[0] != zqPathMove) return zqTypeGraphic;
  const zqPoint p0 = PointAt(data, 1);

  // A curve is straight if its control points fall on its ends, the first on the start and the
  // second on the end. The two short forms carry one control point, so one comparison is enough
  // for them.
  const bool straight =
      (n == 6 && data[3] == zqPathLine) ||
      (n == 8 && data[3] == zqPathCurveFromHere && PointAt(data, 4) == PointAt(data, 6)) ||
      (n == 8 && data[3] == zqPathCurveToEnd && PointAt(data, 4) == p0) ||
      (n == 10 && data[3] == zqPathCurve && PointAt(data, 4) == p0 && PointAt(data, 6) == PointAt(data, 8));
  const auto ends = straight                    ? std::optional(std::pair(p0, PointAt(data, n - 2)))
                    : !filled && lineWidth >= 0 ? EndsOfHookedStroke(data, n, pen.w)
                                                : std::nullopt;
  if (ends) {
    // A drop of one unit is evened out only in long strokes: over 400 units the stroke becomes
    // level, over 40 it stays a slanted line.
    constexpr int64_t kLeastLength = 64;  // units, as the curve of a chart may have shorter pieces
    const auto inLine = EndsInLine(ends->first, ends->second);
    const auto [start, end] = inLine && LengthInLine(*inLine) >= kLeastLength ? *inLine : *ends;
    if (start.y != end.y && start.x != end.x) {
      if (graphic != nullptr) data = {zqPathMove, start.y, start.x, zqPathLine, end.y, end.x};
      return zqTypeGraphicLine;
    }
    Box box = boxOf(start, end);
    // Butt caps stop at the end points, so what the pen added lengthwise is taken off. A pen of 10
    // over columns 100 to 500 gives 95 to 506, and after this 100 to 501.
    if (buttCap && start.y == end.y) {
      box.left += pen.before;
      box.right -= pen.after;
    } else if (buttCap) {
      box.top += pen.before;
      box.bottom -= pen.after;
    }
    return Settle(box, start, end, lineWidth >= 0, lineWidth, data, graphic);
  }

  const bool fourSides = (n == 12 || (n == 13 && data[12] == zqPathClose) ||
                          (n == 15 && data[12] == zqPathLine && PointAt(data, 13) == p0)) &&
                         data[3] == zqPathLine && data[6] == zqPathLine && data[9] == zqPathLine;
  // This comes before the test for a parallelogram, because a bar mitred at both ends can be a
  // trapezoid and would fail it.
  if (filled && lineWidth < 0) {
    if (const auto bar = CornersOfMitredBar(data, n))
      return Settle(boxOf(bar->first, bar->second), bar->first, bar->second, false, lineWidth, data, graphic);
  }
  if (!fourSides) return zqTypeGraphic;
  const zqPoint p1 = PointAt(data, 4), p2 = PointAt(data, 7), p3 = PointAt(data, 10);
  // The diagonals of a parallelogram share their middle, so opposite corners have equal sums:
  // columns 0, 10, 14, 4 give 14 and 14. A difference of 1 passes as rounding.
  const auto balance = [](int64_t a, int64_t b, int64_t c, int64_t d) {
    return std::abs(b + d - a - c) <= 1;
  };
  if (!balance(p0.x, p1.x, p2.x, p3.x) || !balance(p0.y, p1.y, p2.y, p3.y)) return zqTypeGraphic;
  // Compared exactly, with the first side either level or upright. Four corners of which one is a
  // unit off pass the balance but make a parallelogram.
  const bool aligned = (p0.y == p1.y && p1.x == p2.x && p2.y == p3.y && p3.x == p0.x) ||
                       (p0.x == p1.x && p1.y == p2.y && p2.x == p3.x && p3.y == p0.y);
  if (aligned) return Settle(boxOf(p0, p2), p0, p2, false, lineWidth, data, graphic);
  if (graphic != nullptr) {
    // Four corners and one close remain, whichever way the path returned to its start.
    // CheckConversion reads the corners at 1, 4, 7 and 10.
    data.resize(12);
    data.push_back(zqPathClose);
  }
  return zqTypeParallelogram;
}

zqGraphic* zqGraphic::CheckConversion() {
  const float width = m_stroked ? m_lineWidth : -1.0f;
  // With null this only asks: neither data nor paint changes, and no copy is made for a path that
  // already has the right class.
  const zqCSOType type = CheckPathType(m_data, m_filled, m_evenOdd, width, m_buttCap, nullptr);
  if (IsOfType(type)) return this;

  const bool line = (type & (zqTypeHorizontalLine | zqTypeVerticalLine | zqTypeGraphicLine)) != 0;
  std::unique_ptr<zqGraphic> made;
  if (line) {
    made = std::make_unique<zqGraphicLine>(type, true);
  } else if (type == zqTypeRect || type == zqTypeParallelogram) {
    made = std::make_unique<zqGraphicRect>(type, true);
  } else {
    return this;
  }
  zqGraphic& g = *made;
  g.VylNode::operator=(*this);
  g.m_origSerial = m_origSerial;
  g.m_partNum = m_partNum;
  g.m_clipIndex = m_clipIndex;
  // The colours have to be in place before the second CheckPathType, as Settle moves them between
  // fill and stroke.
  g.CopyColor(*this);
  g.m_renameType = m_renameType;
  // g is a zqGraphic, so this is the base's assignment; the points of the new object are set
  // further down.
  g = *this;
  g.m_dataReleased = false;
  g.m_outlineShift = -1;
  g.m_rect = m_rect;
  g.m_visRect = m_visRect;
  g.OwnOutline() = OwnOutline();
  g.VisOutline() = VisOutline();

  // Data and paint are rewritten in g alone. This object keeps its path until ReleaseData below,
  // so it can still be returned on a mismatch, and made is then destroyed.
  if (CheckPathType(g.m_data, m_filled, m_evenOdd, width, m_buttCap, &g) != type) return this;
  const std::vector<int32_t>& data = g.m_data;
  if (line) {
    auto& it = static_cast<zqGraphicLine&>(g);
    it.SetPoints(PointAt(data, 1), PointAt(data, 4));
    if (type != zqTypeGraphicLine) {
      g.GetRectForLine(it.m_start, it.m_end, type == zqTypeHorizontalLine, type == zqTypeVerticalLine,
                       g.m_buttCap);
    } else {
      g.GetRectForLine(it.m_start, it.m_end, false, false, false);
    }
  } else if (type == zqTypeRect) {
    auto& it = static_cast<zqGraphicRect&>(g);
    // Settle has left top, left, bottom, right. The corners start at the top left and go down the
    // left side and round.
    it.SetPoints({data[1], data[2]}, {data[3], data[2]}, {data[3], data[4]}, {data[1], data[4]});
    g.GetRectForLine(it.Point(0), it.Point(2), false, false, false);
  } else {
    static_cast<zqGraphicRect&>(g).SetPoints(PointAt(data, 1), PointAt(data, 4), PointAt(data, 7),
                                             PointAt(data, 10));
  }
  g.CopyZOrders(*this);
  ReleaseData();
  return made.release();
}

// --- Shape

void zqGraphic::GetRectForLine(const zqPoint& p1, const zqPoint& p2, bool horizontal, bool vertical,
                               bool buttCap) {
  const Pen pen(m_stroked ? m_lineWidth : 1.0f, 1);
  // across marks the direction in which the pen's thickness counts. A pen of 4 in row 102 over
  // columns 100 to 500 gives rows 100 to 104 and columns 100 to 501, the upper bounds exclusive;
  // without butt caps the columns are 98 to 503.
  const auto grow = [&](int32_t a, int32_t b, bool across, int32_t& low, int32_t& high) {
    const int64_t before = across || !buttCap ? pen.before : 0;
    const int64_t after = across ? pen.after : buttCap ? 1 : pen.after + 1;
    low = zqClampCoord(std::min(a, b) - before);
    high = zqClampCoord(std::max(a, b) + after);
  };
  zqRect rect;
  grow(p1.y, p2.y, horizontal, rect.top, rect.bottom);
  grow(p1.x, p2.x, vertical, rect.left, rect.right);
  SetRect(rect, zqPathBothClipped);
  if (m_visRect.IsValid()) return;
  // Viewers paint what lies on the edge of its clip.
  if (const auto* clip = zqClipOf(*this)) {
    rect.Inflate(1, 1);
    rect.Intersection(clip->rect);
    SetRect(rect, zqPathVisible);
  }
}

// own is grown and not reset, so fresh bounds need an empty one to start from. Only points count
// here, not the width of the pen.
void zqGraphic::CalculateEnclosingRects(zqRect& own, zqRect& visible) {
  for (size_t i = 0, next; i < m_data.size() && (next = NextOperation(m_data, i)) != 0; i = next) {
    for (size_t p = i + 1; p < next; p += 2) own.Enclose(PointAt(m_data, p));
  }
  if (!m_dataReleased) {
    visible = own;
    if (const auto* clip = zqClipOf(*this)) {
      // A fill can show between its edges, so only unfilled paths are narrowed to their strokes.
      // If no stroke meets the clip, the box cut to it stands.
      visible.Intersection(clip->rect);
      // What a stroke does beyond the clip makes no more of it seen.
      if (const zqRect seen = m_filled ? zqRect() : StrokesWithin(m_data, clip->rect); seen.IsValid())
        visible.Intersection(seen);
    }
    if (visible.IsValid()) return;
  }
  // Reached when nothing is left within the clip, or when the data had been released before.
  ReleaseData();
  m_dataReleased = true;
}

void zqGraphic::CalculateOutline(bool deep, int32_t shift) {
  if (!IsOfType(zqTypeGraphic)) {
    GenerateOutline(shift, true);
  } else if (shift != m_outlineShift) {
    zqCSO::CalculateOutline(deep, shift);
    m_outlineShift = shift;
  }
}

void zqGraphic::GenerateOutline(int32_t shift, bool keepRects) {
  if (shift == m_outlineShift) return;
  if (m_data.size() > kMaxExactData) {
    if (!keepRects) CalculateEnclosingRects(m_rect, m_visRect);
    const auto follow = [](zqOutline& outline, const zqRect& rect) {
      if (rect.IsValid()) {
        outline.Set(rect);
      } else {
        outline.Clear();
      }
    };
    follow(OwnOutline(), m_rect);
    follow(VisOutline(), m_visRect);
    // With -1 the next call does not return early but follows the rectangles again, which may have
    // changed by then.
    m_outlineShift = -1;
    return;
  }
  // The path is followed at shift 0 and cut to the clip before Reduce, so the cut is made on the
  // exact outline and not on a coarser one.
  OwnOutline().CalculateFromData(static_cast<int32_t>(m_data.size()), m_data.data(), m_filled,
                                 m_stroked ? m_lineWidth : -1.0f, m_evenOdd, m_buttCap, 0);
  VisOutline() = OwnOutline();
  if (const auto* clip = zqClipOf(*this)) VisOutline() &= clip->outline;
  if (shift >= 1) {
    const auto steps = static_cast<int16_t>(std::min(shift, 31));
    OwnOutline().Reduce(steps);
    VisOutline().Reduce(steps);
  }
  m_outlineShift = shift;
}

// --- Cutting

zqGraphic* zqGraphic::SplitGrfx(uint32_t index, bool recompute) {
  // All that can be refused is asked before the page is touched, else the second half would be lost.
  if (index == 0 || index >= m_data.size() || Parent() == nullptr || !IsInTree(nullptr)) return nullptr;
  zqProcessSession* process = m_session != nullptr ? &m_session->m_process : nullptr;
  const bool known = process == nullptr || (process->GetModifyData(zqModifyCreated) & zqTypeGraphic) != 0;
  auto made = std::make_unique<zqGraphic>(zqTypeGraphic, true);
  if (!known) made->SetModifyType(zqModifyCreated, false);
  // made owns the new piece until both calls have succeeded, so a failure deletes it.
  if (!SplitAt(static_cast<int32_t>(index), *made) || !InsertAfter(made.get())) return nullptr;

  zqGraphic* rest = made.release();
  rest->m_origSerial = m_origSerial;
  // Numbers count on from this piece: one numbered 12 that is cut at 6 leaves a rest numbered 18.
  // Adding as unsigned keeps an overflow from being undefined.
  rest->m_partNum = static_cast<int32_t>(static_cast<uint32_t>(m_partNum) + index);
  rest->m_clipIndex = m_clipIndex;
  rest->CopyColor(*this);
  rest->m_renameType = m_renameType;
  rest->m_filled = m_filled;
  rest->m_transparent = m_transparent;
  rest->m_stroked = m_stroked;
  rest->m_evenOdd = m_evenOdd;
  rest->m_lineWidth = m_lineWidth;
  rest->m_dashStyle = m_dashStyle;
  rest->m_data.assign(m_data.begin() + index, m_data.end());
  m_data.resize(index);

  const int32_t shift = process != nullptr ? static_cast<int32_t>(process->m_outlineInaccuracy) : 0;
  for (zqGraphic* piece : {this, rest}) {
    // The old bounds span both halves, and CalculateEnclosingRects would only grow them. A half
    // entirely outside the clip loses its data in that call.
    piece->m_rect = piece->m_visRect = zqRect();
    piece->CalculateEnclosingRects(piece->m_rect, piece->m_visRect);
    if (!recompute) continue;
    // Without this a piece whose outline was made at the same shift would keep it, though its path
    // is shorter now.
    piece->m_outlineShift = -1;
    piece->GenerateOutline(shift, true);
  }
  rest->CopyZOrders(*this);
  if (recompute) {
    RecalcZOrders();
    rest->RecalcZOrders();
  }
  return rest;
}

// --- Dumps

bool zqGraphic::GetDebugString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t level, bool textOnly) {
  if (textOnly) return true;
  std::string path;
  if (level == 0) {
    // In the order of the codes, as in kPoints; the range check below keeps an unknown code from
    // indexing outside.
    static constexpr const char* names[] = {"moveTo ", "lineTo ", "curveT ", "curveV ",
                                            "curveY ", "rect   ", "closeP "};
    constexpr const char* newLine = "\r\n      ";
    path = newLine;
    for (size_t i = 0, next; i < m_data.size() && (next = NextOperation(m_data, i)) != 0; i = next) {
      const int32_t code = m_data[i];
      if (i != 0 && (code == zqPathMove || code == zqPathRect)) path += newLine;
      if (code >= zqPathMove && code <= zqPathClose) path += names[code];
      for (size_t v = i + 1; v < next; ++v) {
        // The longest number has 11 characters with its sign; a space and the terminator make 13.
        char number[16];
        std::snprintf(number, sizeof number, "%6d ", m_data[v]);
        path += number;
      }
    }
    path += "\r\n";
  }
  zqTmpStr<char> colors;
  GetColorString(colors);
  if (m_transparent) colors += " <transparent>";
  zqDescribe(text, wide, "<%s> %s   %s   %s   LW:%-5.1f BJ:%s EO:%s   Z:%u,%u   N:%zu%s\r\n%s",
             GetSerialNumberString().c_str(), Nickname(), static_cast<const char*>(colors),
             GetRectString().c_str(), m_lineWidth, m_buttCap ? "true" : "false", m_evenOdd ? "true" : "false",
             SizeZOrderList(false, false), SizeZOrderList(false, true), m_data.size(),
             m_data.size() > kMaxExactData ? " (approx)" : "", path.c_str());
  return true;
}

// --- Lines and rectangles

zqGraphicLine::zqGraphicLine(const zqGraphicLine& other) : zqGraphic(other.m_type, false) { *this = other; }

zqGraphicLine& zqGraphicLine::operator=(const zqGraphicLine& other) {
  SetPoints(other.m_start, other.m_end);
  zqGraphic::operator=(other);
  return *this;
}

const char* zqGraphicLine::Nickname() const {
  return IsOfType(zqTypeHorizontalLine) ? "HorzLine"
         : IsOfType(zqTypeVerticalLine) ? "VertLine"
                                        : "GraphicLine";
}

// m_length and m_angle are derived here, so setting m_start or m_end directly would leave them
// stale.
void zqGraphicLine::SetPoints(const zqPoint& start, const zqPoint& end) {
  m_start = start;
  m_end = end;
  m_length = static_cast<float>(Distance(start, end));
  m_angle = static_cast<float>(Direction(start, end));
}

zqGraphicRect::zqGraphicRect(const zqGraphicRect& other) : zqGraphic(other.m_type, false) { *this = other; }

zqGraphicRect& zqGraphicRect::operator=(const zqGraphicRect& other) {
  SetPoints(other.Point(0), other.Point(1), other.Point(2), other.Point(3));
  zqGraphic::operator=(other);
  return *this;
}

const char* zqGraphicRect::Nickname() const { return IsOfType(zqTypeRect) ? "GraphicRect" : "Parallelogram"; }

void zqGraphicRect::SetPoints(const zqPoint& p0, const zqPoint& p1, const zqPoint& p2, const zqPoint& p3) {
  // The corners go round the shape, so neighbours share a side. Two sides are enough because
  // opposite ones are equally long and parallel; Length and Angle answer for side 2 with side 0
  // and for side 3 with side 1.
  m_corners = {p0, p1, p2, p3};
  for (size_t i = 0; i < 2; ++i) {
    m_sideLengths[i] = static_cast<float>(Distance(m_corners[i], m_corners[i + 1]));
    m_sideAngles[i] = static_cast<float>(Direction(m_corners[i], m_corners[i + 1]));
  }
}
