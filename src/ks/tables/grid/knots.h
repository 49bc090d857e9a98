#pragma once
#include <cstdint>
#include <span>
#include <vector>

#include "ks/cleanup/ruling_lines/rect_relations.h"
#include "ks/common/directions.h"

// A knot is a place where a horizontal and a vertical beam meet. Its code is its arms: a zqIntersType.

/// One of the two directions of ruling lines, so that a rule is written once for both.
struct zqLineAxis {
  bool horizontal;

  constexpr zqLineAxis Other() const { return {!horizontal}; }

  /// The arms that run along such a line, towards its start and towards its end.
  constexpr int32_t Back() const { return horizontal ? zqArmLeft : zqArmUp; }
  constexpr int32_t Forward() const { return horizontal ? zqArmRight : zqArmDown; }
  /// The T with which such a line starts, or ends, at a line that runs through.
  constexpr int32_t StartT() const { return zqIntersCross & ~Back(); }
  constexpr int32_t EndT() const { return zqIntersCross & ~Forward(); }

  zqSegm Along(const zqRect& r) const { return ExtentAlong(r, horizontal); }
  zqSegm Across(const zqRect& r) const { return ExtentAcross(r, horizontal); }
  int32_t Length(const zqRect& r) const { return LengthAlong(r, horizontal); }
  int32_t Thickness(const zqRect& r) const { return LengthAcross(r, horizontal); }
  int32_t& Start(zqRect& r) const { return horizontal ? r.left : r.top; }
  int32_t& End(zqRect& r) const { return horizontal ? r.right : r.bottom; }
  zqRect Rect(const zqSegm& along, const zqSegm& across) const {
    return RectOfLine(along, across, horizontal);
  }
};
inline constexpr zqLineAxis zqHorzLines{true}, zqVertLines{false};
inline constexpr zqLineAxis zqBothLineAxes[] = {zqHorzLines, zqVertLines};

constexpr bool IsCorner(int32_t code) {
  return code == zqIntersTopLeft || code == zqIntersTopRight || code == zqIntersBottomLeft ||
         code == zqIntersBottomRight;
}

/// A knot as one of its two lines sees it. A fine grid has millions, so it takes four bytes.
class zqTblKnot {
 public:
  zqTblKnot(int32_t at, int32_t code)
      : m_word(static_cast<uint32_t>(at) << 4 |
               static_cast<uint32_t>((code >> 9 & 8) | (code >> 6 & 4) | (code >> 3 & 2) | (code & 1))) {}

  /// The number of the other line.
  int32_t At() const { return static_cast<int32_t>(m_word >> 4); }
  int32_t Code() const {
    return static_cast<int32_t>((m_word & 8) << 9 | (m_word & 4) << 6 | (m_word & 2) << 3 | (m_word & 1));
  }
  bool HasArms(int32_t arms) const { return (Code() & arms) == arms; }

 private:
  uint32_t m_word;
};

/// Where the horizontal and the vertical beams of a depot meet. Only pairs that do meet take room: every line
/// has the list of its knots, in the order of the lines that cross it.
class zqKnotMatrix {
 public:
  /// So many lines, and no knots.
  void Reset(size_t horzCount, size_t vertCount);
  /// Gives a horizontal line its knots. Lines must be filled in ascending order, each once.
  void FillRow(int32_t line, std::span<const zqTblKnot> knots);
  /// After the last row: tells the vertical lines their knots.
  void FillColumns();

  int64_t Count() const { return m_count; }
  /// Empty for a line that does not exist.
  std::span<const zqTblKnot> On(zqLineAxis axis, int32_t line) const;
  /// Those with the lines from first to last.
  std::span<const zqTblKnot> On(zqLineAxis axis, int32_t line, int32_t first, int32_t last) const;
  /// zqIntersNone where the two do not meet.
  int32_t Code(zqLineAxis axis, int32_t line, int32_t crossing) const;

  /// Makes, changes or, with zqIntersNone, removes a knot. Spans handed out before are void.
  void Set(zqLineAxis axis, int32_t line, int32_t crossing, int32_t code);
  /// Removes all knots of lines that meet only each other.
  void Remove(std::span<const int32_t> horzLines, std::span<const int32_t> vertLines);

 private:
  std::vector<std::vector<zqTblKnot>> m_lines[2];  ///< vertical, horizontal
  int64_t m_count = 0;
};
