#pragma once
#include <array>
#include <cstdint>
#include <vector>

#include "model/cso.h"

/// A vector path of the page: its data, and how it is painted.
///
/// Page import asks CheckPathType what a path is and makes the class for it: a straight line, a rectangle, or
/// a path of any shape. A generic path that turns out to be simpler later, because it was cut, is replaced by
/// what CheckConversion gives. Thin bars count as lines, and thick short lines as rectangles.
///
/// Path data is a sequence of zqPathCode, each followed by its points, y before x.
class zqGraphic : public zqCSO {
 public:
  zqGraphic(zqCSOType type, bool created);
  /// Takes over paint and path, and no shape.
  zqGraphic(const zqGraphic& other);
  zqGraphic& operator=(const zqGraphic& other);

  bool GetDebugString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t level, bool textOnly) override;
  const char* Nickname() const override { return "Graphic"; }
  bool IsVisible() const override { return m_filled || m_stroked; }
  bool IsBackgroundArtifact(uint8_t& gray) const override;
  bool IsCoveringObject() const override;
  bool AllowedKids(uint32_t) const override { return false; }
  bool IsWhite(uint8_t threshold, bool all) const override;
  void CalculateOutline(bool deep, int32_t shift) override;

  void SetData(std::vector<int32_t> data) { m_data = std::move(data); }
  void ReleaseData() { SetData({}); }
  /// What a path is, as a kind of object. With a graphic, data and paint are brought into the simplest form
  /// of that kind. lineWidth is below 0 for a path without stroke.
  static zqCSOType CheckPathType(std::vector<int32_t>& data, bool filled, bool evenOdd, float lineWidth,
                                 bool buttCap, zqGraphic* graphic);
  /// This graphic, or a new line or rectangle that has taken over its path; putting that into its place in
  /// the tree, and deleting this one, is the caller's.
  zqGraphic* CheckConversion();
  /// Sets the bounds to what a stroke between two points covers.
  void GetRectForLine(const zqPoint& p1, const zqPoint& p2, bool horizontal, bool vertical, bool buttCap);
  /// Grows own by all points of the path. A path of which nothing is visible loses its data.
  void CalculateEnclosingRects(zqRect& own, zqRect& visible);
  void GenerateOutline(int32_t shift, bool keepRects);
  /// Cuts the path before a value, where an operation begins. The rest becomes the next sibling; null, and
  /// nothing changed, when it cannot be cut there.
  zqGraphic* SplitGrfx(uint32_t index, bool recompute);

  /// Longer paths are too costly to follow: their outline is their rectangle.
  static constexpr uint32_t kMaxExactData = 128;

  bool m_dataReleased = false;  ///< empty: nothing of it can be seen, and it goes once the page is loaded
  bool m_filled = false;
  bool m_transparent = false;
  bool m_stroked = false;
  bool m_evenOdd = false;
  bool m_buttCap = true;  ///< lines end at their end points, not half a width beyond
  float m_lineWidth = 0;
  zqLineStyle m_dashStyle = zqLineNone;  ///< none, dotted, dashed or solid
  std::vector<int32_t> m_data;
  int32_t m_outlineShift = -1;  ///< of the last exact outline, -1 none
};

/// A straight line.
class zqGraphicLine : public zqGraphic {
 public:
  using zqGraphic::zqGraphic;
  zqGraphicLine(const zqGraphicLine& other);
  zqGraphicLine& operator=(const zqGraphicLine& other);

  const char* Nickname() const override;
  bool IsBackgroundArtifact(uint8_t&) const override { return false; }
  void SetPoints(const zqPoint& start, const zqPoint& end);

  zqPoint m_start;
  zqPoint m_end;
  float m_length = 0;
  float m_angle = 0;  ///< radians
};

/// A rectangle or a parallelogram.
class zqGraphicRect : public zqGraphic {
 public:
  using zqGraphic::zqGraphic;
  zqGraphicRect(const zqGraphicRect& other);
  zqGraphicRect& operator=(const zqGraphicRect& other);

  const char* Nickname() const override;
  void SetPoints(const zqPoint& p0, const zqPoint& p1, const zqPoint& p2, const zqPoint& p3);
  // By number, from 0; above 3 the first.
  const zqPoint& Point(uint32_t i) const { return m_corners[i < 4 ? i : 0]; }
  float Length(uint32_t i) const { return m_sideLengths[i < 4 ? i & 1 : 0]; }
  float Angle(uint32_t i) const { return m_sideAngles[i < 4 ? i & 1 : 0]; }

  std::array<zqPoint, 4> m_corners;
  std::array<float, 2> m_sideLengths{};
  std::array<float, 2> m_sideAngles{};  ///< radians
};
