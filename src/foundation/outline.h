#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "foundation/complex.h"
#include "foundation/complexborder.h"
#include "foundation/rect.h"

class zqPolygon;

/// What a path is made of.
struct zqPathProfile {
  int32_t subpaths = 0;
  int32_t horizontal = 0;
  int32_t vertical = 0;
  int32_t slanted = 0;  ///< other straight segments
  int32_t rects = 0;    ///< counted for filled paths only
  int32_t curves = 0;
};

/// The operations of path data. Each code is followed by its points, y before x, in engine units.
enum zqPathCode : int32_t {
  zqPathMove = 0,           ///< p
  zqPathLine = 1,           ///< p
  zqPathCurve = 2,          ///< two control points and the end
  zqPathCurveFromHere = 3,  ///< the current point is the first control point: second control point, end
  zqPathCurveToEnd = 4,     ///< the end is the second control point: first control point, end
  zqPathRect = 5,           ///< two opposite corners
  zqPathClose = 6,
};

/// One operation of path data.
struct zqPathOperation {
  uint32_t index;  ///< of its code
  int32_t code;
  std::span<const int32_t> values;  ///< of the data

  size_t NumPoints() const { return values.size() / 2; }
  zqPoint Point(size_t i) const { return {values[2 * i], values[2 * i + 1]}; }
  /// Where the pen stops; an operation without points has none.
  zqPoint End() const { return values.empty() ? zqPoint() : Point(NumPoints() - 1); }
  bool BeginsSubPath() const { return code == zqPathMove || code == zqPathRect; }
};
/// Data that ends within an operation ends before it.
std::vector<zqPathOperation> zqOperationsOf(const std::vector<int32_t>& path);

/// Counts the parts of a path. count is the number of values, codes included; data that ends within an
/// operation ends before it.
bool MakePathProfile(int32_t count, const int32_t* data, bool fill, zqPathProfile& profile);

/// Whether the outline of a filled path is no larger than what it paints. Slants and curves become stairs of
/// boxes, and the holes between sub-paths may be filled.
bool zqHasExactOutline(const std::vector<int32_t>& path);

/// The exact shape of a content object: what a graphic paints, what a figure covers, what a clip lets
/// through.
///
/// The shape is an area of rectangles; slanted lines and curves become stairs of boxes. Only when
/// allowPolygon is set, an outline can hold a polygon as well or instead.
class zqOutline {
 public:
  zqOutline();
  explicit zqOutline(const zqRect& r);
  explicit zqOutline(const zqComplex& c);
  zqOutline(const zqOutline& other);
  zqOutline(zqOutline&&) noexcept;
  ~zqOutline();

  zqOutline& operator=(const zqOutline& other);
  zqOutline& operator=(zqOutline&&) noexcept;
  zqOutline& operator=(const zqRect& r);
  zqOutline& operator=(const zqComplex& c);
  zqOutline& operator=(const zqPolygon& p);

  void Clear();
  int16_t Set(const zqRect& r);
  int16_t Set(const zqComplex& c);
  int16_t Set(const zqOutline& other);
  int16_t Set(const zqPolygon& p);

  bool IsEmpty() const;
  bool IsRect() const;
  /// The bounding rectangle, all sides unset when empty; good until the outline changes.
  const zqRect& GetRect() const;
  uint64_t Area() const;
  int32_t NumberOfVertices() const { return 0; }
  /// The corners of the border, loop after loop. An outline in several parts gives those of its rectangle.
  std::vector<zqBorderPoint> GetBorder(int32_t* loops = nullptr) const;
  /// A copy without holes; none of an empty outline.
  int16_t GetFilledCopy(std::unique_ptr<zqOutline>& copy) const;
  int16_t Reduce(int16_t shift);

  /// The area. It may be changed in place.
  zqComplex& GetComplex() { return m_complex; }
  const zqComplex& GetComplex() const { return m_complex; }
  /// The polygon, which is empty unless allowPolygon is set.
  zqPolygon& GetPolygon();

  int16_t GetStatus() const { return m_status; }
  /// 0 for an exact shape, -1 for an approximated or unset one.
  int32_t GetFlatness() const { return m_flatness; }

  bool Adjacent(const zqOutline& other, bool corners) const;
  // A percentage of 0 asks for any overlap; the share passed out is that of the argument.
  bool Contains(const zqRect& r, int32_t percent, int32_t* outPercent = nullptr) const;
  bool Contains(const zqComplex& c, int32_t percent, int32_t* outPercent = nullptr) const;
  bool Contains(const zqOutline& other, int32_t percent, int32_t* outPercent = nullptr) const;
  bool IsContainedBy(const zqRect& r, int32_t percent, int32_t* outPercent = nullptr) const;
  bool IsContainedBy(const zqComplex& c, int32_t percent, int32_t* outPercent = nullptr) const;
  bool operator&(const zqOutline& other) const;
  bool operator&(const zqRect& r) const;
  bool operator&(const zqComplex& c) const;

  int16_t operator&=(const zqOutline& other);
  int16_t operator&=(const zqRect& r);
  int16_t operator&=(const zqComplex& c);
  /// A rectangle without height or width still adds a line one unit thick.
  int16_t operator+=(const zqRect& r);
  int16_t operator+=(const zqComplex& c);
  int16_t operator+=(const zqOutline& other);
  int16_t operator^=(const zqRect& r);
  int16_t operator^=(const zqComplex& c);
  int16_t operator^=(const zqOutline& other);

  /// Becomes the shape that a path paints. A width below 0 means no pen; a directional pen is as thick as the
  /// line across it and no longer than the line along it. level only matters to polygons.
  int16_t CalculateFromData(int32_t count, const int32_t* data, bool fill, float width, bool evenOdd,
                            bool directionalPen, int32_t level = -1);
  int16_t CalculateComplex(int32_t count, const int32_t* data, bool fill, float width, bool evenOdd,
                           bool directionalPen);

  // The polygon form.
  int16_t CalculatePolygon(int32_t count, const int32_t* data, bool fill, int32_t level);
  int16_t ConvertToPoly();
  int16_t ConvertToComplex();
  bool ValidatePoly() const;

  static bool allowPolygon;
  static bool eitherComplexOrPoly;  ///< an outline that holds both forms drops the area
  // How finely slanted lines and curves are cut.
  static bool bPreciseRender;    ///< by halving instead of in equal pieces
  static int32_t maxPrecision;   ///< units to an equal piece, or the least distance to halve
  static int32_t maxNumSegment;  ///< most equal pieces, or the divisor for halving

 private:
  bool HasPolygon() const;
  int16_t Remember(int16_t status) { return m_status = status; }

  mutable zqComplex m_complex;
  mutable std::unique_ptr<zqPolygon> m_polygon;
  int32_t m_flatness = -1;
  int16_t m_status = zqStatusOK;
};
