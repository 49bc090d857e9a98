#pragma once
#include <cstdint>
#include <string>

#include "host/types.h"
#include "model/forms/form_page.h"

enum zqFormProcessMode : int32_t {
  zqFormProcessFields = 0,  ///< writes the fields, then puts their widgets in order
  zqFormProcessOrder = 1,   ///< only the latter
};

/// The half of the form writer that knows no host: it turns the units of a form page into points, with y
/// growing upward from an origin, and boxes into the paths that draw them.
class zqExpFormPDF {
 public:
  virtual bool ProcessList(zqFormPage& page, const char* pdfPath, int32_t pageNumber) = 0;
  virtual bool ProcessList(zqFormPage& page, zqFormProcessMode mode, HostPage hostPage) = 0;
  /// Writes the fields of a form page file into a PDF file.
  bool ProcessFile(const char* formFile, const char* pdfPath, int32_t pageNumber);

  float TransformCoord(int32_t length) const;
  void TransformCoord(int32_t x, int32_t y, float& outX, float& outY) const;
  // One origin is remembered.
  void PushTransformCoord(int32_t x, int32_t y);
  void PopTransformCoord();

  /// Halves go away from zero.
  static int32_t Rounded(float value);
  static bool IsIntegral(float value) { return static_cast<float>(Rounded(value)) == value; }
  static std::string LongString(int32_t value) { return std::to_string(value); }
  /// Up to four decimals, behind a point in every locale.
  static std::string FloatString(float value);

  // integer rounds to whole points.
  std::string DimString(int32_t length, bool integer) const;
  std::string PointString(const zqPoint& point, bool integer) const;
  std::string RectString(const zqRect& rect, bool integer) const;

  std::string SquareString(const zqRect& rect) const;
  std::string DiamondString(const zqRect& rect) const;
  std::string OvalString(const zqRect& rect) const;
  /// The path, and the operator that fills or strokes it.
  std::string ShapeString(const zqRect& rect, zqBoxShape shape, bool fill) const;

 protected:
  ~zqExpFormPDF() = default;

  zqFormPage* m_page = nullptr;
  float m_factor = 1;  ///< by which a very large page was scaled down when it was read

 private:
  zqPoint m_origin, m_savedOrigin;
};
