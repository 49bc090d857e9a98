/*
 * Gathers the outlines of small, compact drawings on a page, sorted by their top, and then looks
 * among them for one just before a given line. Find must run first for each page; without it no
 * line has a bullet.
 */
#include "ks/text/paragraphs/drawn_bullets.h"

#include <algorithm>

#include "model/obj_iter.h"
#include "model/text_line.h"

void zqDrawnBullets::Find(zqCSO& page) {
  constexpr int32_t kLargest = 300;  // half an inch
  m_shapes.clear();
  m_tallest = 0;
  zqObjBag_It<zqCSO> drawings(page, zqAnyDrawing, zqTypeTextLine | zqTypeArtifact);
  while (const zqCSO* drawing = drawings++) {
    const zqRect& r = drawing->m_visRect;
    if (!r.IsValid()) continue;
    const int64_t width = int64_t{r.right} - r.left, height = int64_t{r.bottom} - r.top;
    // The shorter side must be at least half the longer: 200 by 100 stays, 200 by 90 is dropped as
    // too thin.
    if (std::max(width, height) > kLargest || 2 * std::min(width, height) < std::max(width, height)) continue;
    m_shapes.push_back(r);
    m_tallest = std::max(m_tallest, static_cast<int32_t>(height));
  }
  std::sort(m_shapes.begin(), m_shapes.end(), [](const zqRect& a, const zqRect& b) { return a.top < b.top; });
}

bool zqDrawnBullets::StandsBefore(zqTextLine& line) const {
  const zqRect& own = line.m_visRect;
  const int64_t height = line.Block();
  // Shapes are sorted by top, not bottom, so the search starts higher by the tallest one.
  auto shape = std::lower_bound(m_shapes.begin(), m_shapes.end(), own.top - 2 * height - m_tallest,
                                [](const zqRect& r, int64_t top) { return r.top < top; });
  for (; shape != m_shapes.end() && shape->top < own.bottom + 2 * height; ++shape) {
    const int64_t gap = int64_t{line.Start()} - line.End(&*shape);
    const int32_t middle = line.Middle(&*shape);
    if (2 * int64_t{line.Block(&*shape)} <= 3 * height && gap >= 0 && gap <= 2 * height &&
        middle >= line.Before() && middle <= line.After())
      return true;
  }
  return false;
}
