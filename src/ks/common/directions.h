#pragma once
#include <cstdint>

#include "ks/common/geometry.h"
#include "model/cso_types.h"

// How text is turned, and the words "along" and "across", with which one rule holds for both directions.

// --- Orientations (zqOrientation). Text at an odd angle, mixed or unknown fails every test unless it says
// --- otherwise, so none is the opposite of another.

inline bool IsQuarterTurn(int32_t orientation) {
  return orientation >= zqOrientUpright && orientation <= zqOrientCW;
}
/// Upright or upside down.
inline bool IsLevel(int32_t orientation) {
  return orientation == zqOrientUpright || orientation == zqOrient180;
}
/// Level, or at an odd angle.
inline bool CountsAsLevel(int32_t orientation) { return orientation % 2 == 0; }
inline bool IsSideways(int32_t orientation) {
  return orientation == zqOrientCCW || orientation == zqOrientCW;
}
/// Rows follow each other with their axis: downwards, or to the right.
inline bool ReadsForwards(int32_t orientation) {
  return orientation == zqOrientUpright || orientation == zqOrientCCW;
}
/// Rows follow each other against their axis: upwards, or to the left.
inline bool ReadsBackwards(int32_t orientation) {
  return orientation == zqOrient180 || orientation == zqOrientCW;
}
/// Each line runs with its axis: to the right, or downwards.
inline bool LinesRunWithAxis(int32_t orientation) {
  return orientation == zqOrientUpright || orientation == zqOrientCW;
}

/// Whether a zqWritingMode says which way both the letters and the lines go.
inline bool IsDirectedMode(int32_t mode) { return mode >= zqWriteLrTb && mode <= zqWriteBtRl; }
/// Its lines are level while the text stands upright.
inline bool IsModeOfRows(int32_t mode) { return IsDirectedMode(mode) && mode % 2 == 0; }

inline bool IsTopOrBottom(zqDirection side) { return side == zqDirTop || side == zqDirBottom; }

// --- A rectangle along a horizontal or a vertical line, of text or drawn, and across it.

inline zqSegm ExtentAlong(const zqRect& r, bool horizontal) { return horizontal ? r.XProj() : r.YProj(); }
inline zqSegm ExtentAcross(const zqRect& r, bool horizontal) { return horizontal ? r.YProj() : r.XProj(); }
// 0 for an extent that is unset or empty.
inline int32_t LengthAlong(const zqRect& r, bool horizontal) { return horizontal ? r.Width() : r.Height(); }
inline int32_t LengthAcross(const zqRect& r, bool horizontal) { return horizontal ? r.Height() : r.Width(); }
// Negative for a gap.
inline int32_t OverlapAlong(const zqRect& a, const zqRect& b, bool horizontal) {
  return horizontal ? zqXProjOverlap(a, b) : zqYProjOverlap(a, b);
}
inline int32_t OverlapAcross(const zqRect& a, const zqRect& b, bool horizontal) {
  return OverlapAlong(a, b, !horizontal);
}
inline zqRect RectOfLine(const zqSegm& along, const zqSegm& across, bool horizontal) {
  const zqSegm &x = horizontal ? along : across, &y = horizontal ? across : along;
  return {y.start, y.end, x.start, x.end};
}

/// The same for a text in columns. Its columns stand side by side on the column axis, which runs along the
/// lines, and each runs down the flow axis. A rule that is written with these holds for turned and vertical
/// text as well.
struct zqAxes {
  bool horizontal = true;  ///< the lines; so separators are vertical

  zqSegm Column(const zqRect& r) const { return ExtentAlong(r, horizontal); }
  zqSegm Flow(const zqRect& r) const { return ExtentAcross(r, horizontal); }
  int32_t ColumnSize(const zqRect& r) const { return LengthAlong(r, horizontal); }
  int32_t FlowSize(const zqRect& r) const { return LengthAcross(r, horizontal); }
  zqRect Rect(const zqSegm& column, const zqSegm& flow) const { return RectOfLine(column, flow, horizontal); }
};

/// For the rules that go by how the text is turned, whatever its writing mode.
inline zqAxes AxesOf(int32_t orientation) { return {IsLevel(orientation)}; }
