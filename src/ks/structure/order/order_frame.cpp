#include "ks/structure/order/order_frame.h"

#include <algorithm>

#include "model/cso.h"

namespace {

int32_t Percent(const zqSegm& a, const zqSegm& b) {
  const int64_t overlap = a.OverlapSize(b);
  const int64_t shorter = std::min(int64_t{a.end} - a.start, int64_t{b.end} - b.start);
  return overlap > 0 ? static_cast<int32_t>(overlap * 100 / shorter) : 0;
}

/// Where they touch, neither comes first.
int32_t WhichIsFirst(const zqSegm& a, const zqSegm& b) {
  return a.end < b.start ? -1 : b.end < a.start ? 1 : 0;
}

}  // namespace

zqOrderFrame::zqOrderFrame(int32_t writingMode, int32_t orientation)
    : m_mode(zqCSO::CalcEffectiveWritingMode(static_cast<zqWritingMode>(writingMode),
                                             static_cast<zqOrientation>(orientation))) {}

zqRect zqOrderFrame::operator()(const zqRect& r) const {
  if (!r.IsValid()) return r;
  const auto flip = [](int32_t v) { return zqClampCoord(-int64_t{v}); };
  switch (m_mode) {
    case zqWriteBtLr:
      return {r.left, r.right, flip(r.bottom), flip(r.top)};
    case zqWriteRlBt:
      return {flip(r.bottom), flip(r.top), flip(r.right), flip(r.left)};
    case zqWriteTbRl:
      return {flip(r.right), flip(r.left), r.top, r.bottom};
    case zqWriteRlTb:
      return {r.top, r.bottom, flip(r.right), flip(r.left)};
    case zqWriteTbLr:
      return {r.left, r.right, r.top, r.bottom};
    case zqWriteLrBt:
      return {flip(r.bottom), flip(r.top), r.left, r.right};
    case zqWriteBtRl:
      return {flip(r.right), flip(r.left), flip(r.bottom), flip(r.top)};
    default:
      return r;
  }
}

int zqOrderFrame::Compare(const zqRect& a, const zqRect& b, int32_t tolerance) {
  if (a.YProj().OverlapSize(b.YProj()) == 0) return a.top < b.top ? -1 : 1;
  if (a.top < int64_t{b.top} - tolerance) return -1;
  if (b.top < int64_t{a.top} - tolerance) return 1;
  return a.left < b.left ? -1 : 1;
}

const char* WrMode2Str(int32_t mode) {
  static constexpr const char* kNames[] = {"       ", "BtLr   ", "RlBt   ", "TbRl   ", "RlTb   ", "TbLr   ",
                                           "LrBt   ", "BtRl  ",  "<horz.>", "<vert.>", "<other>", "<mixed>"};
  return mode >= 0 && mode <= zqWriteMixed ? kNames[mode] : "<unkn.>";
}

int64_t zqMiddle(const zqSegm& s) { return (int64_t{s.start} + s.end + 1) / 2; }

regOverlapType FrameRelation(const zqRect& a, const zqRect& b, int32_t& inlineOverlap, int32_t& blockOverlap,
                             int32_t& direction) {
  inlineOverlap = Percent(a.XProj(), b.XProj());
  blockOverlap = Percent(a.YProj(), b.YProj());
  const auto relation =
      static_cast<regOverlapType>((inlineOverlap > 0 ? regStacked : 0) | (blockOverlap > 0 ? regBeside : 0));
  if (relation == regStacked) {
    direction = WhichIsFirst(a.YProj(), b.YProj());
  } else if (relation != regOverlap) {
    direction = WhichIsFirst(a.XProj(), b.XProj());
  } else {
    const auto before = [](const zqRect& p, const zqRect& q) {
      return p.bottom <= zqMiddle(q.YProj()) && zqMiddle(p.XProj()) < zqMiddle(q.XProj());
    };
    direction = before(a, b) ? -1 : before(b, a) ? 1 : 0;
  }
  return relation;
}
