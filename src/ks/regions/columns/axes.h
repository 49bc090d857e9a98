#pragma once
#include <algorithm>
#include <cstdint>

#include "foundation/mathutil.h"
#include "foundation/rect.h"

/// The two axes of a text in columns. Its columns stand side by side on the column axis, which is x for
/// horizontal lines, and each runs along the flow axis. A rule that is written with these holds for turned
/// and vertical text as well.
struct zqAxes {
  bool horizontal = true;  ///< the lines; so separators are vertical

  /// For the rules that go by how the text is turned, whatever its writing mode.
  static zqAxes OfOrientation(int32_t orientation) { return {orientation == 0 || orientation == 2}; }

  zqSegm Column(const zqRect& r) const { return horizontal ? r.XProj() : r.YProj(); }
  zqSegm Flow(const zqRect& r) const { return horizontal ? r.YProj() : r.XProj(); }
  /// 0 for a side that is unset or empty, as the next.
  int32_t ColumnSize(const zqRect& r) const { return horizontal ? r.Width() : r.Height(); }
  int32_t FlowSize(const zqRect& r) const { return horizontal ? r.Height() : r.Width(); }
  zqRect Rect(const zqSegm& column, const zqSegm& flow) const {
    return horizontal ? zqRect(flow.start, flow.end, column.start, column.end)
                      : zqRect(column.start, column.end, flow.start, flow.end);
  }
};

/// Words for stretches of one axis.
namespace segm {

/// Negative for one that ends before it starts.
inline int32_t Length(const zqSegm& s) { return zqClampCoord(int64_t{s.end} - s.start); }
inline int32_t Middle(const zqSegm& s) { return static_cast<int32_t>((int64_t{s.start} + s.end + 1) / 2); }
inline bool Overlap(const zqSegm& a, const zqSegm& b) { return a.start < b.end && b.start < a.end; }
/// Overlap or touch.
inline bool Meet(const zqSegm& a, const zqSegm& b) { return a.start <= b.end && b.start <= a.end; }
inline bool Covers(const zqSegm& outer, const zqSegm& s) {
  return outer.start <= s.start && s.end <= outer.end;
}
/// What the two share. Of two that are apart, the gap with its ends exchanged.
inline zqSegm Common(const zqSegm& a, const zqSegm& b) {
  return {std::max(a.start, b.start), std::min(a.end, b.end)};
}
/// The space between two that are apart.
inline zqSegm Between(const zqSegm& a, const zqSegm& b) {
  return {std::min(a.end, b.end), std::max(a.start, b.start)};
}

}  // namespace segm

/// a × b / c without overflow; 0 when c is.
inline int32_t zqScaled(int64_t a, int64_t b, int64_t c) { return c != 0 ? zqClampCoord(a * b / c) : 0; }

/// A measure, and the score that it earns.
struct zqRampEnd {
  int32_t at;
  int32_t score;
};
/// The score of a measure between two ends; beyond them it stays.
inline int32_t zqRamp(int32_t measure, zqRampEnd from, zqRampEnd to) {
  return zqMathUtil::LinearInterpolate(measure, from.at, to.at, from.score, to.score);
}
