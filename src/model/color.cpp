#include "model/color.h"

#include <algorithm>
#include <cstdio>

#include "model/cso.h"

void zqColor::Set(zqColorType kind, int32_t count, const uint8_t* components, int32_t extra,
                  const uint8_t* rgb) {
  m_kind = kind;
  m_extra = IsDeviceColorspace() ? 0 : extra;
  m_count = static_cast<uint8_t>(std::clamp(count, 0, UINT8_MAX));
  std::copy_n(components, std::clamp(count, 0, 4), m_components.begin());
  std::copy_n(rgb, 3, m_rgb.begin());
}

void zqColor::SetRGB(uint8_t r, uint8_t g, uint8_t b) {
  const uint8_t rgb[] = {r, g, b};
  Set(zqColorRGB, 3, rgb, 0, rgb);
}

void zqColor::SetGray(uint8_t gray) {
  const uint8_t rgb[] = {gray, gray, gray};
  Set(zqColorGray, 1, &gray, 0, rgb);
}

void zqColor::SetInvalid() {
  m_kind = zqColorUnset;
  m_extra = 0;
  m_count = 0;
  m_rgb.fill(127);
}

bool zqColor::GetRGB(uint8_t& r, uint8_t& g, uint8_t& b) const {
  r = m_rgb[0];
  g = m_rgb[1];
  b = m_rgb[2];
  return IsSet();
}

bool zqColor::GetGray(uint8_t& gray) const {
  gray = static_cast<uint8_t>((30 * m_rgb[0] + 59 * m_rgb[1] + 11 * m_rgb[2]) / 100);
  return IsSet();
}

bool zqColor::IsWhite(uint8_t threshold) const {
  uint8_t gray = 0;
  return GetGray(gray) && gray >= threshold;
}

bool zqColor::IsSimilar(const zqColor& other, uint8_t tolerance) const {
  if (m_kind != other.m_kind || m_extra != other.m_extra || m_count != other.m_count) return false;
  for (int32_t i = 0; i < std::min<int32_t>(m_count, 4); ++i) {
    if (!InLimit(m_components[i], other.m_components[i], tolerance)) return false;
  }
  return true;
}

// --- Colours of objects

void zqCSO::CopyColor(const zqCSO& other) {
  m_fillColor = other.m_fillColor;
  m_strokeColor = other.m_strokeColor;
}

bool zqCSO::OneColor() const {
  return !m_fillColor.IsSet() || !m_strokeColor.IsSet() || m_fillColor == m_strokeColor;
}

bool zqCSO::SameColor(const zqCSO& other, bool fill, bool stroke) const {
  return SimilarColor(other, 0, fill, stroke);
}

bool zqCSO::SimilarColor(const zqCSO& other, uint8_t tolerance, bool fill, bool stroke) const {
  return (!fill || m_fillColor.IsSimilar(other.m_fillColor, tolerance)) &&
         (!stroke || m_strokeColor.IsSimilar(other.m_strokeColor, tolerance));
}

bool zqCSO::SameDrawColor(const zqCSO& other) const {
  const zqColor* first = nullptr;
  for (const zqCSO* object : {this, &other}) {
    if (!object->m_fillColor.IsSet() && !object->m_strokeColor.IsSet()) return false;
    for (const zqColor* color : {&object->m_fillColor, &object->m_strokeColor}) {
      if (!color->IsSet()) continue;
      if (first == nullptr) first = color;
      if (color->IsPattern() || !(*color == *first)) return false;
    }
  }
  return true;
}

bool zqCSO::CheckWhite(uint8_t threshold) const {
  if (!m_fillColor.IsSet() && !m_strokeColor.IsSet()) return false;
  return (!m_fillColor.IsSet() || m_fillColor.IsWhite(threshold)) &&
         (!m_strokeColor.IsSet() || m_strokeColor.IsWhite(threshold));
}

// --- Names for dumps

const char* zqCSO::Shade(uint8_t level) {
  static constexpr const char* shades[] = {"jet ", "dark ", "", "light ", "trans "};
  return shades[level / 51 < 5 ? level / 51 : 4];
}

std::string zqCSO::GetColorCode(uint8_t r, uint8_t g, uint8_t b) {
  const auto all = [=](auto test) { return test(r) && test(g) && test(b); };
  const auto near = [](uint8_t x, uint8_t y) { return zqColor::InLimit(x, y, 3); };
  const auto named = [](uint8_t shade, const char* name) {
    return std::string("<") + Shade(shade) + name + ">";
  };
  if (all([](int c) { return c == 0; })) return "<black>";
  if (all([](int c) { return c <= 4; })) return "<near black>";
  if (all([](int c) { return c == 255; })) return "<white>";
  if (all([](int c) { return c > 251; })) return "<off white>";
  if (r == g && g == b) return named(r, "gray");
  if (r > g + 16 && near(g, b)) return named(r, "red");
  if (g > b + 16 && near(r, b)) return named(g, "grn");
  if (b > r + 16 && near(r, g)) return named(b, "blue");
  if (g > r + 16 && near(g, b)) return named(g, "cyan");
  if (b > g + 16 && near(b, r)) return named(r, "magenta");
  if (r > b + 16 && near(r, g)) return named(r, "yellow");
  char code[16];
  std::snprintf(code, sizeof code, "<%02X,%02X,%02X>", r, g, b);
  return code;
}

void zqCSO::GetColorString(zqTmpStr<char>& out) const {
  const auto code = [](const zqColor& color) {
    uint8_t r = 0, g = 0, b = 0;
    color.GetRGB(r, g, b);
    return GetColorCode(r, g, b);
  };
  const auto shown = [](const zqColor& color) {
    uint8_t r = 0, g = 0, b = 0;
    color.GetRGB(r, g, b);
    return r << 16 | g << 8 | b;
  };
  std::string text;
  if (m_fillColor.IsSet() && m_strokeColor.IsSet()) {
    text = shown(m_fillColor) == shown(m_strokeColor)
               ? "F/S:" + code(m_fillColor)
               : "F:" + code(m_fillColor) + "  S:" + code(m_strokeColor);
  } else if (m_fillColor.IsSet()) {
    text = "F:" + code(m_fillColor);
  } else {
    text = m_strokeColor.IsSet() ? "S:" + code(m_strokeColor) : "<invisible>";
  }
  out = text.c_str();
}
