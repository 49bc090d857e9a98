#pragma once
#include <algorithm>

#include "foundation/rect.h"
#include "ks/cleanup/ruling_lines/rect_relations.h"
#include "ks/common/directions.h"
#include "model/graphic.h"

// Small measures that the rules about graphics are written in.

/// The gray level from which on a box is white.
inline constexpr uint8_t zqWhiteBoxGray = 240;

inline int64_t AreaOf(const zqRect& rect) { return static_cast<int64_t>(rect.Area()); }

/// Null for pictures and other objects that have neither pen nor fill.
inline const zqGraphic* PathOf(const zqCSO* object) {
  return object != nullptr && object->IsOfType(zqAnyPath) ? static_cast<const zqGraphic*>(object) : nullptr;
}
inline bool IsStroked(const zqCSO* object) { return PathOf(object) != nullptr && PathOf(object)->m_stroked; }
inline bool IsFilled(const zqCSO* object) { return PathOf(object) != nullptr && PathOf(object)->m_filled; }
inline int32_t PenWidth(const zqCSO* object) {
  return PathOf(object) != nullptr ? zqClampCoord(double{PathOf(object)->m_lineWidth}) : 0;
}
