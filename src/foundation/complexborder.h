#pragma once

#include <cstdint>
#include <vector>

#include "foundation/rect.h"
#include "foundation/status.h"

class zqComplex;

/// One corner of a traced border and the loop it belongs to.
struct zqBorderPoint {
  int32_t x = 0;
  int32_t y = 0;
  int32_t loop = 0;
  bool operator==(const zqBorderPoint&) const = default;
};

/// Which side of the area an edge bounds, as on a clock face.
enum class brdSide : int32_t { Top = 12, Right = 3, Bottom = 6, Left = 9 };

/// One traced edge: horizontal at row pos, or vertical at column pos, from lo to hi.
struct brdLink {
  int32_t pos = 0;
  int32_t lo = 0;
  int32_t hi = 0;
  brdSide side = brdSide::Top;
  int32_t loop = -1;
  bool operator==(const brdLink&) const = default;
};

/// Walks round an area: outer borders clockwise on the page, holes the other way.
class zqComplexBorder {
 public:
  /// loops receives the number of closed ways round. The area is brought into canonical form.
  int16_t MakeBorder(const zqComplex& c, int32_t* loops = nullptr);
  /// The edges in the order of the walk, loop after loop.
  const std::vector<brdLink>& Links() const { return m_links; }
  void GetLinkEnds(int32_t index, int32_t* lo, int32_t* hi) const;
  /// The corner where each edge starts.
  std::vector<zqBorderPoint> GetPtArray() const;

 private:
  std::vector<brdLink> m_links;
  int32_t m_loops = 0;
};
