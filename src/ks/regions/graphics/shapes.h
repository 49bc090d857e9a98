#pragma once
#include <algorithm>

#include "foundation/rect.h"
#include "ks/cleanup/ruling_lines/rect_relations.h"
#include "ks/regions/columns/axes.h"
#include "model/graphic.h"

// Small measures that the rules about graphics are written in.

/// The gray level from which on a box is white.
inline constexpr uint8_t zqWhiteBoxGray = 240;

inline int64_t AreaOf(const zqRect& rect) { return static_cast<int64_t>(rect.Area()); }
inline int32_t ShorterSide(const zqRect& rect) { return std::min(rect.Width(), rect.Height()); }
inline int32_t LongerSide(const zqRect& rect) { return std::max(rect.Width(), rect.Height()); }
/// Negative when they overlap.
inline int64_t GapBetween(const zqSegm& a, const zqSegm& b) {
  return int64_t{std::max(a.start, b.start)} - std::min(a.end, b.end);
}
inline zqRect Widened(zqRect rect, int32_t by) {
  rect.Inflate(by, by);
  return rect;
}
inline zqRect Enclosing(zqRect a, const zqRect& b) {
  a.Enclose(b);
  return a;
}

/// Null for pictures and other objects that have neither pen nor fill.
inline const zqGraphic* PathOf(const zqCSO* object) {
  return object != nullptr && object->IsOfType(zqAnyPath) ? static_cast<const zqGraphic*>(object) : nullptr;
}
inline bool IsStroked(const zqCSO* object) { return PathOf(object) != nullptr && PathOf(object)->m_stroked; }
inline bool IsFilled(const zqCSO* object) { return PathOf(object) != nullptr && PathOf(object)->m_filled; }
inline int32_t PenWidth(const zqCSO* object) {
  return PathOf(object) != nullptr ? zqClampCoord(double{PathOf(object)->m_lineWidth}) : 0;
}
