#pragma once
#include "foundation/rect.h"
#include "model/cso_types.h"

/// The edges of rectangles as text of one writing mode sees them: before and after from line to line, start
/// and end along the line.
///
/// An object settles its direction anew with every edge it is asked for. Whoever asks for many gets these
/// from it (zqCSO::Edges), and keeps them only while nothing turns the object.
class zqEdges {
 public:
  /// The mode as the page shows it; one without a direction counts as left to right. width and height are
  /// those of the page, from whose far side mirrored edges are counted.
  zqEdges(zqWritingMode mode, bool mirror, int32_t width, int32_t height)
      : m_sides(&kSides[IsDirected(mode) ? mode : zqWriteLrTb]),
        m_mirror(mirror),
        m_width(width),
        m_height(height) {}

  static bool IsDirected(zqWritingMode mode) { return mode >= zqWriteLrTb && mode <= zqWriteBtRl; }
  /// Whether any edge of the mode runs against its axis.
  static bool HasMirrored(zqWritingMode mode) {
    return IsDirected(mode) && mode != zqWriteLrTb && mode != zqWriteTbLr;
  }

  int32_t Before(const zqRect& r) const { return Get(m_sides->before, r); }
  int32_t After(const zqRect& r) const { return Get(m_sides->after, r); }
  int32_t Start(const zqRect& r) const { return Get(m_sides->start, r); }
  int32_t End(const zqRect& r) const { return Get(m_sides->end, r); }
  void SetBefore(int32_t value, zqRect& r) const { Set(m_sides->before, value, r); }
  void SetAfter(int32_t value, zqRect& r) const { Set(m_sides->after, value, r); }
  void SetStart(int32_t value, zqRect& r) const { Set(m_sides->start, value, r); }
  void SetEnd(int32_t value, zqRect& r) const { Set(m_sides->end, value, r); }

  int32_t Middle(const zqRect& r) const { return Between(Before(r), After(r)); }
  int32_t Block(const zqRect& r) const { return zqClampCoord(int64_t{After(r)} - Before(r)); }
  int32_t Center(const zqRect& r) const { return Between(Start(r), End(r)); }
  int32_t Inline(const zqRect& r) const { return zqClampCoord(int64_t{End(r)} - Start(r)); }
  int32_t PosBlock(int32_t percent, const zqRect& r) const { return Share(percent, Before(r), After(r)); }
  int32_t PosInline(int32_t percent, const zqRect& r) const { return Share(percent, Start(r), End(r)); }

 private:
  /// One side of a rectangle, and whether the direction runs against its axis.
  struct Side {
    int32_t zqRect::*side;
    bool horizontal;
    bool mirrored;
  };
  struct Sides {
    Side before, after, start, end;
  };
  static const Sides kSides[8];

  int32_t Mirrored(const Side& side, int32_t value) const {
    return m_mirror && side.mirrored ? zqClampCoord(int64_t{side.horizontal ? m_width : m_height} - value)
                                     : value;
  }
  int32_t Get(const Side& side, const zqRect& r) const { return Mirrored(side, r.*side.side); }
  void Set(const Side& side, int32_t value, zqRect& r) const { r.*side.side = Mirrored(side, value); }
  static int32_t Between(int64_t a, int64_t b) { return zqClampCoord((a + b + 1) / 2); }
  static int32_t Share(int64_t percent, int64_t a, int64_t b) {
    return zqClampCoord((percent * a + (100 - percent) * b + 50) / 100);
  }

  const Sides* m_sides;
  bool m_mirror;
  int32_t m_width, m_height;
};
