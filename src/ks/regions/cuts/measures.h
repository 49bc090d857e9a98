#pragma once
#include "ks/common/directions.h"
#include "ks/common/geometry.h"

// Measures that cuts and flows share. Rows of lines follow each other on the flow axis.

/// The rectangle with another extent on the flow axis.
inline zqRect BandOf(const zqRect& r, const zqSegm& flow, zqAxes axes) {
  return axes.Rect(axes.Column(r), flow);
}

/// 0 for an extent that is unset or empty.
inline int32_t LengthOf(const zqSegm& s) { return zqRect::IsExtent(s.start, s.end) ? segm::Length(s) : 0; }
/// A multiple of a length; it cannot overflow.
inline int32_t Times(int32_t length, int32_t factor) { return zqScaled(length, factor, 1); }
inline zqSegm Widened(const zqSegm& s, int32_t by) {
  return {zqClampCoord(int64_t{s.start} - by), zqClampCoord(int64_t{s.end} + by)};
}
