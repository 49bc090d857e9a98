/*
 * Reshapes areas: convex closures, snapping to a grid, smoothing, removal of cells and scaling.
 * The vertical variants swap rows and columns, use the horizontal code and swap back. Results are
 * mostly built in a local area and handed over with Set once all steps have succeeded, so an area
 * can be its own target and keeps its content after a failure. BuildExpanded writes straight into
 * its output instead, which is why its callers here pass a temporary one.
 */
#include <algorithm>

#include "foundation/complex.h"
#include "foundation/complex_halfopen.h"

namespace {

// Rounds down for negative values too, where plain division would round towards zero: -7 with step
// 5 gives -10. Negating before and after rounds up. The step must be positive.
int64_t FloorTo(int64_t v, int64_t step) { return v - ((v % step) + step) % step; }

}  // namespace

// ---- Convexity

bool zqComplex::IsHorizontallyConvex() const {
  if (Update() != zqStatusOK) return false;
  HalfOpen mode(*this);
  const zqRect* last = nullptr;
  for (const zqRect& r : m_rects) {
    // Each rectangle must begin where the last one ended and at least touch it sideways. A second
    // run in the same rows fails the first test. An empty area passes as convex.
    if (last && (last->bottom != r.top || last->right < r.left || r.right < last->left)) return false;
    last = &r;
  }
  return true;
}

bool zqComplex::IsVerticallyConvex() const {
  zqComplex turned;
  return Rotate90(turned) == zqStatusOK && turned.IsHorizontallyConvex();
}

int16_t zqComplex::Rotate90(zqComplex& out) const {
  JoinParts();
  HalfOpen mode(*this);
  zqComplex turned;
  // Rows and columns change places, so doing it twice gives back the original;
  // VerticallyConvexClosure depends on that.
  for (const zqRect& r : m_rects) turned.FastAdd(r.left, r.right, r.top, r.bottom);
  const int16_t status = turned.Update();
  out.DeleteAllBlocks();
  return status == zqStatusOK ? out.Set(turned) : status;
}

int16_t zqComplex::HorizontallyConvexClosure(zqComplex& out) const {
  // This check also calls Update, and the loop below needs the resulting order from the top down.
  if (IsHorizontallyConvex()) return out.Set(*this);
  HalfOpen mode(*this);
  zqComplex closure;
  zqRect band;
  for (const zqRect& r : m_rects) {
    if (!band.IsValid()) {
      band = r;
    } else if (r.top == band.top || r.top < band.bottom) {
      band.Enclose(r);
    } else {
      // The band reaches down to the next one, and across to it.
      band.bottom = r.top;
      // The gap is bridged sideways by moving a right side only. A band over columns 20 to 30
      // followed by a rectangle over 0 to 5 makes next reach from 0 to 20, so the two meet at
      // column 20.
      zqRect next = r;
      if (band.left > r.right)
        next.right = band.left;
      else if (band.right < r.left)
        band.right = r.left;
      closure += band;
      band = next;
    }
  }
  // The last band has no successor to push it out of the loop.
  closure += band;
  const int16_t status = closure.Update();
  return status == zqStatusOK ? out.Set(closure) : status;
}

int16_t zqComplex::HorizontallyConvexClosure() {
  zqComplex closure;
  const int16_t status = HorizontallyConvexClosure(closure);
  return status == zqStatusOK ? Set(closure) : status;
}

int16_t zqComplex::VerticallyConvexClosure(zqComplex& out) const {
  zqComplex turned;
  int16_t status = Rotate90(turned);
  if (status == zqStatusOK) status = turned.HorizontallyConvexClosure();
  return status == zqStatusOK ? turned.Rotate90(out) : status;
}

int16_t zqComplex::VerticallyConvexClosure() {
  zqComplex closure;
  const int16_t status = VerticallyConvexClosure(closure);
  return status == zqStatusOK ? Set(closure) : status;
}

// ---- Growing and smoothing

int16_t zqComplex::BuildExpanded(zqComplex& out, int32_t dx, int32_t dy) const {
  if (dx < 0 || dy < 0) return zqStatusRefused;
  // Adding to the store being walked would disturb the loop, so the work is done from a copy.
  if (&out == this) return zqComplex(*this).BuildExpanded(out, dx, dy);
  // A distance of 0 becomes step 1, which leaves that axis as it is.
  const int64_t across = std::max(dx, 1), down = std::max(dy, 1);
  HalfOpen mode(*this);
  int32_t examined = 0;
  for (const zqRect& r : Rects()) {
    // Sides move outward to the next multiple of the step, not by a fixed distance: with dx 10,
    // columns 13 to 27 become 10 to 30, while 10 to 30 stay.
    const int16_t status = out +=
        zqRect(zqClampCoord(FloorTo(r.top, down)), zqClampCoord(-FloorTo(-int64_t{r.bottom}, down)),
               zqClampCoord(FloorTo(r.left, across)), zqClampCoord(-FloorTo(-int64_t{r.right}, across)));
    if (status != zqStatusOK) return status;
    if (++examined % 401 == 0 && CheckAbort()) return zqStatusCancelled;
  }
  return out.m_rects.Size() > 512 && CheckAbort() ? zqStatusCancelled : zqStatusOK;
}

int16_t zqComplex::Expand(int32_t dx, int32_t dy) {
  JoinParts();
  if (m_rects.Empty()) return zqStatusOK;
  zqComplex expanded;
  const int16_t status = BuildExpanded(expanded, dx, dy);
  return status == zqStatusOK ? Set(expanded) : status;
}

int16_t zqComplex::Smooth(int32_t dx, int32_t dy) {
  JoinParts();
  if (m_rects.Empty()) return zqStatusOK;
  HalfOpen mode(*this);
  zqComplex expanded, smooth;
  int16_t status = BuildExpanded(expanded, dx, dy);
  if (status == zqStatusOK) status = expanded &= BoundRect();
  if (status != zqStatusOK) return status;
  if (CheckAbort()) return zqStatusCancelled;
  // Each rectangle of the grown area shrinks back to what stands in it.
  for (const zqRect& r : expanded) {
    zqRect content;
    m_rects.ForEachIn(r, [&](const zqRect& e) {
      content.Enclose(e);
      return true;
    });
    // Whole rectangles were enclosed, and these may reach beyond r, so the result is cut back to
    // it.
    content.Intersection(r);
    if (content.IsValid()) smooth.FastAdd(content);
  }
  return CheckAbort() ? zqStatusCancelled : Set(smooth);
}

int16_t zqComplex::AndWithCells(int32_t cellWidth, int32_t cellHeight,
                                const std::function<bool(const zqRect&)>& keep) {
  JoinParts();
  if (cellWidth < 1 || cellHeight < 1) return zqStatusRefused;
  if (m_rects.Empty()) return zqStatusOK;
  zqComplex rejected;
  {
    const zqRect bound = BoundRect();
    // Both areas must be in the same mode, or the subtraction would read the right and bottom
    // sides of the cells differently.
    rejected.m_inclusive = m_inclusive;
    const int32_t inc = m_inclusive;
    const auto first = [](int64_t v, int64_t step) { return v / step * step; };
    for (int64_t y = first(bound.top, cellHeight); y <= first(bound.bottom, cellHeight); y += cellHeight) {
      zqRect run;
      for (int64_t x = first(bound.left, cellWidth); x <= first(bound.right, cellWidth); x += cellWidth) {
        // Cells are clipped to the bounding box, and keep sees them even where the area has
        // nothing in them. In inclusive mode the last row and column belong to the cell, so a
        // width of 10 from 0 ends at 9.
        const zqRect cell(zqClampCoord(std::max<int64_t>(y, bound.top)),
                          zqClampCoord(std::min<int64_t>(bound.bottom, y + cellHeight - inc)),
                          zqClampCoord(std::max<int64_t>(x, bound.left)),
                          zqClampCoord(std::min<int64_t>(bound.right, x + cellWidth - inc)));
        if (!keep(cell)) {
          // Rejected neighbours in a row grow into one rectangle, which saves entries; a kept cell
          // ends the run.
          run.Enclose(cell);
          continue;
        }
        rejected.FastAdd(run);
        run = {};
      }
      rejected.FastAdd(run);
    }
  }
  return *this -= rejected;
}

// ---- Scaling

template <class Scale>
int16_t zqComplex::CopyWith(Scale scale, zqComplex& out) const {
  JoinParts();
  HalfOpen mode(*this);
  zqComplex scaled;
  // Takes copies, since scale changes its argument. The source is read to the end before out is
  // set, so ChangeScale can pass the area itself.
  for (zqRect r : m_rects) {
    scale(r);
    scaled.FastAdd(r);
  }
  const int16_t status = scaled.Update();
  return status == zqStatusOK ? out.Set(scaled) : status;
}

namespace {

void ScaleSides(zqRect& r, int32_t x, int32_t y, bool multiply) {
  // The product is formed in 64 bits and clamped. Division drops the fraction: 29 by 10 gives 2.
  const auto scale = [multiply](int32_t& v, int64_t by) { v = zqClampCoord(multiply ? v * by : v / by); };
  scale(r.top, y);
  scale(r.bottom, y);
  scale(r.left, x);
  scale(r.right, x);
}

}  // namespace

int16_t zqComplex::ChangeScale(int32_t xFactor, int32_t yFactor, bool multiply) {
  if (!multiply && (xFactor == 0 || yFactor == 0)) return zqStatusRefused;
  return CopyWith([&](zqRect& r) { ScaleSides(r, xFactor, yFactor, multiply); }, *this);
}

int16_t zqComplex::CopyScaled(int32_t factor, bool multiply, std::unique_ptr<zqComplex>& out) const {
  out = nullptr;
  if (!multiply && factor == 0) return zqStatusRefused;
  // An empty area gives success with out still null, so callers must check the pointer as well as
  // the status.
  if (IsEmpty()) return zqStatusOK;
  out = std::make_unique<zqComplex>();
  const int16_t status = CopyWith([&](zqRect& r) { ScaleSides(r, factor, factor, multiply); }, *out);
  // The copy was built in half-open coordinates and takes over the source's mode only now.
  if (m_inclusive) out->IncludeRgtBot();
  return status;
}

int16_t zqComplex::CopyScaled(double xScale, double yScale, std::unique_ptr<zqComplex>& out) const {
  out = nullptr;
  if (IsEmpty()) return zqStatusOK;
  out = std::make_unique<zqComplex>();
  const auto scale = [&](zqRect& r) {
    r = zqRect(zqClampCoord(r.top * yScale), zqClampCoord(r.bottom * yScale), zqClampCoord(r.left * xScale),
               zqClampCoord(r.right * xScale));
  };
  const int16_t status = CopyWith(scale, *out);
  if (m_inclusive) out->IncludeRgtBot();
  return status;
}
