/*
 * Converts lengths and positions of a form page into points and writes them as the operands and
 * path operators of PDF content. Everything passes through the two TransformCoord functions, which
 * need m_page for the resolution and the current origin for positions. The shape functions build
 * on PointString and DimString, and ShapeString picks among them. ProcessFile loads a page and
 * hands it to the ProcessList of the derived class.
 */
#include "pdfio/forms/form_export.h"

#include <charconv>
#include <iterator>
#include <utility>

namespace {

std::string NumberString(float value, bool integer) {
  return integer ? zqExpFormPDF::LongString(zqExpFormPDF::Rounded(value)) : zqExpFormPDF::FloatString(value);
}

}  // namespace

bool zqExpFormPDF::ProcessFile(const char* formFile, const char* pdfPath, int32_t pageNumber) {
  zqFormPage page;
  const bool good = page.Load(formFile) && page.IsPlausible() && ProcessList(page, pdfPath, pageNumber);
  // ProcessList leaves m_page pointing at the local page, which dies on return.
  m_page = nullptr;
  return good;
}

float zqExpFormPDF::TransformCoord(int32_t length) const {
  // At a resolution of 1200 and a factor of 1, a length of 600 becomes 36 points.
  return 72.0f / static_cast<float>(m_page->m_resolution) * m_factor * static_cast<float>(length);
}

void zqExpFormPDF::TransformCoord(int32_t x, int32_t y, float& outX, float& outY) const {
  // The sums are made in 64 bits and then clamped, so extreme coordinates cannot overflow. With
  // the origin at y 1000, a y of 400 lies 600 units above it.
  outX = TransformCoord(zqClampCoord(int64_t{m_origin.x} + x));
  outY = TransformCoord(zqClampCoord(int64_t{m_origin.y} - y));
}

void zqExpFormPDF::PushTransformCoord(int32_t x, int32_t y) {
  // zqPoint takes y first. A second push before a pop would lose the first origin.
  m_savedOrigin = std::exchange(m_origin, {y, x});
}
void zqExpFormPDF::PopTransformCoord() { m_origin = std::exchange(m_savedOrigin, {}); }

int32_t zqExpFormPDF::Rounded(float value) { return zqClampCoord(value + (value > 0 ? 0.5 : -0.5)); }

std::string zqExpFormPDF::FloatString(float value) {
  char digits[48];  // the largest float has 39 before the point
  std::string text(digits, std::to_chars(digits, std::end(digits), value, std::chars_format::fixed, 4).ptr);
  // The four decimals stop this search at the point at the latest, so zeros before it survive:
  // "100.0000" becomes "100." and then "100", while "12.5000" becomes "12.5".
  text.erase(text.find_last_not_of('0') + 1);
  if (text.ends_with('.')) text.pop_back();
  return text;
}

std::string zqExpFormPDF::DimString(int32_t length, bool integer) const {
  return NumberString(TransformCoord(length), integer);
}

std::string zqExpFormPDF::PointString(const zqPoint& point, bool integer) const {
  float x = 0, y = 0;
  TransformCoord(point.x, point.y, x, y);
  return NumberString(x, integer) + " " + NumberString(y, integer);
}

std::string zqExpFormPDF::RectString(const zqRect& rect, bool integer) const {
  return PointString(rect.BotLeft(), integer) + " " + PointString(rect.TopRight(), integer);
}

std::string zqExpFormPDF::SquareString(const zqRect& rect) const {
  return PointString(rect.BotLeft(), false) + " " + DimString(rect.Width(), false) + " " +
         DimString(rect.Height(), false) + " re\n";
}

std::string zqExpFormPDF::DiamondString(const zqRect& r) const {
  const zqPoint c = r.Center();
  const auto at = [this](int32_t x, int32_t y) { return PointString({y, x}, false); };
  // Runs from the top by way of right, bottom and left, and draws the last side explicitly because
  // the S operator does not close a path.
  return at(c.x, r.top) + " m\n" + at(r.right, c.y) + " l\n" + at(c.x, r.bottom) + " l\n" + at(r.left, c.y) +
         " l\n" + at(c.x, r.top) + " l\n";
}

std::string zqExpFormPDF::OvalString(const zqRect& r) const {
  constexpr float kHandle = 0.27614239f;  // of the diameter: makes a curve a quarter of a circle
  const zqPoint c = r.Center();
  // The handles are rounded to form units: a width of 1000 gives 276. Four curves then run from
  // the top through right, bottom and left, each with two handles before its end point.
  const int32_t dx = Rounded(static_cast<float>(r.Width()) * kHandle);
  const int32_t dy = Rounded(static_cast<float>(r.Height()) * kHandle);
  const auto at = [this](int32_t x, int32_t y) { return PointString({y, x}, false) + " "; };
  std::string path = at(c.x, r.top) + "m\n";
  path += at(c.x + dx, r.top) + at(r.right, c.y - dy) + at(r.right, c.y) + "c\n";
  path += at(r.right, c.y + dy) + at(c.x + dx, r.bottom) + at(c.x, r.bottom) + "c\n";
  path += at(c.x - dx, r.bottom) + at(r.left, c.y + dy) + at(r.left, c.y) + "c\n";
  return path + at(r.left, c.y - dy) + at(c.x - dx, r.top) + at(c.x, r.top) + "c\n";
}

std::string zqExpFormPDF::ShapeString(const zqRect& rect, zqBoxShape shape, bool fill) const {
  // A shape other than these three gives an empty path, and only the operator is written.
  const std::string path = shape == zqBoxOval      ? OvalString(rect)
                           : shape == zqBoxSquare  ? SquareString(rect)
                           : shape == zqBoxDiamond ? DiamondString(rect)
                                                   : "";
  return path + (fill ? "f\n" : "S\n");
}
