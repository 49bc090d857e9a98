#pragma once
#include <array>
#include <cstdint>
#include <exception>
#include <vector>

#include "foundation/rect.h"

/// The quadrilaterals that an annotation covers, turned text included.
class zqQuadPoints {
 public:
  /// n empty ones in place of the old; none, and false, without memory.
  bool SetQuadPointSize(uint32_t n) {
    m_quads.clear();
    try {
      m_quads.resize(n);
    } catch (const std::exception&) {
      return false;
    }
    return true;
  }
  // False for no such quadrilateral.
  bool SetQuadPoint(uint32_t i, const zqPoint& p1, const zqPoint& p2, const zqPoint& p3, const zqPoint& p4) {
    if (i >= m_quads.size()) return false;
    m_quads[i] = {p1, p2, p3, p4};
    return true;
  }
  bool GetQuadPoint(uint32_t i, zqPoint& p1, zqPoint& p2, zqPoint& p3, zqPoint& p4) const {
    if (i >= m_quads.size()) return false;
    const auto& quad = m_quads[i];
    p1 = quad[0], p2 = quad[1], p3 = quad[2], p4 = quad[3];
    return true;
  }

  std::vector<std::array<zqPoint, 4>> m_quads;
};
