/*
 * Converts between PDF page space, in fixed-point points measured upwards, and engine space, at
 * 600 units per inch measured down from the top. SetPageAspects loads the box, scale, size,
 * rotation and mirroring of one page into members, and the conversions read them, so it has to run
 * before them and again for another page. Towards the engine a position is taken relative to the
 * box, scaled, turned and then mirrored; the way back undoes these steps in reverse.
 */
#include "pdfio/pdf_base.h"

#include <algorithm>
#include <cmath>

#include "host/page_holder.h"
#include "model/cso_types.h"
#include "pdfio/fixed.h"
#include "run/session.h"

namespace {

constexpr HostFixed kUnitsPerInch = 600 * kHostFixedOne;
constexpr HostFixed kPointsPerInch = 72 * kHostFixedOne;
constexpr HostFixed kLargestPage = 3600 * kHostFixedOne;

HostFixed Difference(HostFixed a, HostFixed b) { return zqClampCoord(int64_t{a} - b); }

/// Adds one half and cuts toward zero, in single precision: -1.7 becomes -1.
int32_t Rounded(HostFixed value) {
  // The limit keeps the sum from overflowing: INT32_MAX is first lowered to 0x7FFF7FFF, and adding
  // 0x8000 gives INT32_MAX again.
  const HostFixed raised = std::min(value, INT32_MAX - 0x8000) + 0x8000;
  return static_cast<int32_t>(static_cast<float>(raised) * (1.0f / 65536));
}

// A point is 600 / 72, about 8.333 units, at factor 1 and about 4.167 at factor 2. PointsPerUnit
// is the inverse, so both must apply the factor.
HostFixed UnitsPerPoint(HostFixed factor) {
  constexpr HostFixed unscaled = ZQFixedDiv(kUnitsPerInch, kPointsPerInch);
  return factor == kHostFixedOne ? unscaled : ZQFixedDiv(unscaled, factor);
}
HostFixed PointsPerUnit(HostFixed factor) {
  return ZQFixedMul(ZQFixedDiv(kPointsPerInch, kUnitsPerInch), factor);
}

float Length(HostFixed factor, HostFixed length) {
  return static_cast<float>(ZQFixedMul(UnitsPerPoint(factor), length)) * (1.0f / 65536);
}

}  // namespace

void zqPDFBase::SetPageAspects(int32_t page, bool onlyIfNew) {
  if (onlyIfNew && page == m_page) return;
  const CSmartPDPage holder(HostDocAcquirePage(m_doc, page));
  HostRect box{};
  HostPageGetMediaBox(holder.page, &box);
  const int16_t rotation = HostPageGetRotate(holder.page);

  const HostFixed width = Difference(box.right, box.left), height = Difference(box.top, box.bottom);
  const auto shrunk = m_shrunkPages.find(page);
  HostFixed factor = (shrunk != m_shrunkPages.end() ? shrunk->second : 1) * kHostFixedOne;
  // Doubles the factor until both sides fit: a width of 10000 points is tested as 10000, 5000 and
  // 2500, and the factor ends at 4.
  while (ZQFixedDiv(width, factor) > kLargestPage || ZQFixedDiv(height, factor) > kLargestPage) {
    factor = ZQFixedMul(factor, 2 * kHostFixedOne);
  }
  m_pageBox = box;
  m_factor = factor;
  m_pageWidth = static_cast<int32_t>(Length(factor, width) + 0.5f);
  m_pageHeight = static_cast<int32_t>(Length(factor, height) + 0.5f);
  const auto lying = m_lyingPages.find(page);
  // A column page takes 270 even if it is also in m_lyingPages. The turn adds to the page's own
  // rotation: 180 and 270 make 450, stored as 90. Rotate and ConvertAngle act only on 90, 180 and
  // 270.
  const int16_t turn = m_columnPages.contains(page) ? 270 : lying != m_lyingPages.end() ? lying->second : 0;
  m_rotation = static_cast<int16_t>((rotation + turn) % 360);
  m_mirrored = m_mirroredPages.contains(page);
  m_page = page;
}

float zqPDFBase::PDFtoCSC(HostFixed length) const { return Length(m_factor, length); }

zqPoint zqPDFBase::PDFtoCSC(const HostPoint& point) const {
  const HostFixed scale = UnitsPerPoint(m_factor);
  // zqPoint takes y first. Subtracting from the top edge flips the axis: with a top of 792, a
  // point at 720 lies 72 points down, or 600 units.
  zqPoint out(Rounded(ZQFixedMul(scale, Difference(m_pageBox.top, point.v))),
              Rounded(ZQFixedMul(scale, Difference(point.h, m_pageBox.left))));
  Rotate(out, true);
  return out;
}

zqRect zqPDFBase::PDFtoCSC(const HostRect& rect) const {
  const HostFixed scale = UnitsPerPoint(m_factor);
  const auto x = [&](HostFixed h) { return Rounded(ZQFixedMul(scale, Difference(h, m_pageBox.left))); };
  const auto y = [&](HostFixed v) { return Rounded(ZQFixedMul(scale, Difference(m_pageBox.top, v))); };
  zqRect out(y(std::max(rect.top, rect.bottom)), y(std::min(rect.top, rect.bottom)),
             x(std::min(rect.left, rect.right)), x(std::max(rect.left, rect.right)));
  Rotate(out, true);
  return out;
}

zqRect zqPDFBase::PDFtoCSC(const HostQuad& quad) const {
  HostRect box{quad.topLeft.h, quad.topLeft.v, quad.topLeft.h, quad.topLeft.v};
  for (const HostPoint& p : {quad.topRight, quad.bottomLeft, quad.bottomRight}) {
    box.left = std::min(box.left, p.h);
    box.right = std::max(box.right, p.h);
    box.bottom = std::min(box.bottom, p.v);
    box.top = std::max(box.top, p.v);
  }
  return PDFtoCSC(box);
}

void zqPDFBase::ConvertAngle(float& angle) const {
  const float pi = std::acos(-1.0f);
  if (m_rotation == 90) angle += 3 * pi / 2;
  if (m_rotation == 180) angle += pi;
  if (m_rotation == 270) angle += pi / 2;
  // One turn back is enough for an angle that came in between -pi and pi: at 90, an angle of 0
  // becomes 3 pi / 2 and then -pi / 2.
  if (m_rotation != 0 && angle > pi) angle -= 2 * pi;
  if (m_mirrored) angle = -angle;
}

HostFixed zqPDFBase::CSCtoPDF(float length) const {
  return ZQFixedMul(PointsPerUnit(m_factor), zqClampCoord(length * 65536 + 0.5f));
}

HostPoint zqPDFBase::CSCtoPDF(const zqPoint& point) const {
  const HostRect r = CSCtoPDF(zqRect(point.y, point.y, point.x, point.x));
  return {r.left, r.top};
}

HostRect zqPDFBase::CSCtoPDF(const zqRect& rect) const {
  const HostFixed scale = PointsPerUnit(m_factor);
  const auto points = [scale](int32_t units) {
    return ZQFixedMul(scale, zqClampCoord(int64_t{units} * kHostFixedOne));
  };
  zqRect r = rect;
  Rotate(r, false);
  return {Sum(m_pageBox.left, points(r.left)), Difference(m_pageBox.top, points(r.top)),
          Sum(m_pageBox.left, points(r.right)), Difference(m_pageBox.top, points(r.bottom))};
}

void zqPDFBase::Rotate(zqPoint& point, bool toEngine) const {
  zqRect r(point.y, point.y, point.x, point.x);
  Rotate(r, toEngine);
  point = r.TopLeft();
}

void zqPDFBase::Rotate(zqRect& rect, bool toEngine) const {
  const auto mirror = [&] {
    // The width is that of the page as shown, so 90 and 270 use the stored height.
    const int64_t width = m_rotation % 180 == 0 ? m_pageWidth : m_pageHeight;
    if (m_mirrored)
      rect = {rect.top, rect.bottom, zqClampCoord(width - rect.right), zqClampCoord(width - rect.left)};
  };
  // Mirroring is undone before the turn here but applied after it towards the engine; otherwise
  // the two directions wouldn't cancel out.
  if (!toEngine) mirror();
  const zqRect r = rect;
  const auto w = [this](int32_t x) { return zqClampCoord(int64_t{m_pageWidth} - x); };
  const auto h = [this](int32_t y) { return zqClampCoord(int64_t{m_pageHeight} - y); };
  if (m_rotation == 180) rect = {h(r.bottom), h(r.top), w(r.right), w(r.left)};
  if (m_rotation == 90) {
    // zqRect takes top, bottom, left, right. With a page height of 6600, 100, 200, 300, 400
    // becomes 300, 400, 6400, 6500, and the second form restores it.
    rect = toEngine ? zqRect(r.left, r.right, h(r.bottom), h(r.top))
                    : zqRect(h(r.right), h(r.left), r.top, r.bottom);
  }
  if (m_rotation == 270) {
    rect = toEngine ? zqRect(w(r.right), w(r.left), r.top, r.bottom)
                    : zqRect(r.left, r.right, w(r.bottom), w(r.top));
  }
  if (toEngine) mirror();
}

uint32_t zqPDFBase::ShownSides(uint32_t sides, const zqRect& rect) const {
  if (m_mirrored) {
    const uint32_t level = zqDirLeft | zqDirRight;
    return (sides & level) == 0 || (sides & level) == level ? sides : sides ^ level;
  }
  if (sides == 0 || !rect.IsValid() || !m_columnPages.contains(m_page)) return sides;
  // The turned page begins at the top of the shown one, and its first line stands at the right.
  const bool upright = m_rotation % 180 == 0;
  const int32_t length = upright ? m_pageWidth : m_pageHeight, lines = upright ? m_pageHeight : m_pageWidth;
  // Sums of opposite edges are twice the centre, which avoids halving. The tests below thus mean a
  // centre in the first or last fifth of the length: for 5000 units, under 1000 is top and over
  // 4000 is bottom. Between them, the upper half gives right and the lower half left.
  const int64_t down = int64_t{rect.left} + rect.right, along = int64_t{rect.top} + rect.bottom;
  if (5 * down < int64_t{2} * length) return zqDirTop;
  if (5 * down > int64_t{8} * length) return zqDirBottom;
  return along < lines ? zqDirRight : zqDirLeft;
}

bool zqPDFBase::GetInlineElements(bool general) const {
  // Without a session the answer is false, so SetDictAttr then takes the dictionary directly from
  // the node.
  return m_session != nullptr &&
         (m_session->m_process.m_status & (general ? zqStateInlineElems : zqStateInlineTableElems)) != 0;
}

void zqPDFBase::SetInlineElements(bool general, bool on) {
  if (m_session == nullptr) return;
  m_session->m_process.SetProcessStatus(general ? zqStateInlineElems : zqStateInlineTableElems, on);
}
