#pragma once
#include <algorithm>

#include "foundation/rect.h"
#include "ks/cleanup/ruling_lines/rect_relations.h"
#include "ks/common/directions.h"
#include "ks/common/drawn_signs.h"
#include "model/form_xobj.h"
#include "model/graphic.h"
#include "model/image.h"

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
/// Painted by a gradient, or as a box through which one sees: ways to fill a shape, and no picture.
inline bool IsShading(const zqCSO* object) {
  return (object->IsOfType(zqTypeImage) && static_cast<const zqImage*>(object)->m_shading) ||
         (object->IsOfType(zqTypeFormXObj) && static_cast<const zqFormXObj*>(object)->m_shading);
}
/// Such as the bar of a chart, be its corners round.
inline bool IsSolidBox(const zqCSO& object) {
  return object.m_visRect.IsValid() && !object.IsWhite(zqWhiteBoxGray, false) &&
         (IsShading(&object) ||
          (IsFilled(&object) && (object.IsOfType(zqTypeRect) || GoesRoundItsBox(*PathOf(&object)))));
}
inline int32_t PenWidth(const zqCSO* object) {
  return PathOf(object) != nullptr ? zqClampCoord(double{PathOf(object)->m_lineWidth}) : 0;
}
/// The area of a chart: its edge goes from value to value above a flat foot.
inline bool ShowsValues(const zqCSO* object) {
  constexpr int32_t kFewestSteps = 4;
  const zqGraphic* const path = PathOf(object);
  zqPathProfile edge;
  return path != nullptr && path->m_filled &&
         MakePathProfile(static_cast<int32_t>(path->m_data.size()), path->m_data.data(), true, edge) &&
         edge.subpaths == 1 && edge.horizontal == 1 && edge.vertical <= 2 && edge.curves == 0 &&
         edge.slanted >= kFewestSteps;
}
