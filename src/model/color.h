#pragma once
#include <array>
#include <cstdint>

/// The colour spaces told apart; page import numbers further ones.
enum zqColorType : uint32_t {
  zqColorUnset = 0,
  zqColorGray = 1,
  zqColorRGB = 2,
  zqColorCMYK = 3,
  zqColorPattern = 9,
};

/// A colour as the page gives it, with an RGB form for comparing and showing.
///
/// Two colours are the same when space and components are; a gray and an RGB colour that look alike are not.
/// An unset colour stands for "not painted" and shows as medium gray.
class zqColor {
 public:
  zqColor() = default;

  /// Keeps at most four components, and extra only for a space that is not a device space.
  void Set(zqColorType kind, int32_t count, const uint8_t* components, int32_t extra, const uint8_t* rgb);
  void SetRGB(uint8_t r, uint8_t g, uint8_t b);
  void SetGray(uint8_t gray);
  void SetInvalid();

  // These pass something out for an unset colour too, and answer whether the colour is set.
  bool GetRGB(uint8_t& r, uint8_t& g, uint8_t& b) const;
  bool GetGray(uint8_t& gray) const;

  /// Set, and at least this light.
  bool IsWhite(uint8_t threshold) const;
  bool IsSet() const { return m_kind != zqColorUnset; }
  bool IsValid() const { return IsSet(); }
  /// A tiling or a shading: it may leave gaps, and two that compare equal need not look alike.
  bool IsPattern() const { return m_kind == zqColorPattern; }
  bool IsDeviceColorspace() const { return m_kind >= zqColorGray && m_kind <= zqColorCMYK; }

  static bool InLimit(uint8_t a, uint8_t b, uint8_t tolerance) {
    return (a > b ? a - b : b - a) <= tolerance;
  }
  bool IsSimilar(const zqColor& other, uint8_t tolerance) const;
  bool operator==(const zqColor& other) const { return IsSimilar(other, 0); }

 private:
  zqColorType m_kind = zqColorUnset;
  int32_t m_extra = 0;
  std::array<uint8_t, 4> m_components{};
  std::array<uint8_t, 3> m_rgb{127, 127, 127};
  uint8_t m_count = 0;
};
