// Signs that a font draws without saying what they are: hollow circles, squares and diamonds, as they stand
// before items and answers. They are told from how the page looks.

#include "engine/glyph_shapes.h"

#include <cmath>
#include <cstdlib>

#include "engine/struct_data.h"
#include "foundation/win_ansi.h"
#include "host/tools.h"
#include "model/page.h"
#include "model/text_run.h"
#include "model/walk.h"
#include "run/keeper_names.h"
#include "run/session.h"
#include "run/text_edits.h"

namespace {

constexpr wchar_t kUnknown = 0xFFFD, kCircle = 0x25CB, kSquare = 0x25A1, kDiamond = 0x25CA;
constexpr int32_t kResolution = 200, kUnits = 600;  // to the inch

int32_t CircleY(int32_t ry, int32_t dx, int32_t rx) {
  if (rx == 0) return 0;
  const auto r = static_cast<float>(ry), across = r * static_cast<float>(dx) / static_cast<float>(rx);
  const float square = r * r - across * across;
  return square > 0 ? static_cast<int32_t>(std::sqrt(square) + 0.5f) : 0;
}

int32_t DiamondY(int32_t ry, int32_t dx, int32_t rx) {
  if (rx == 0) return 0;
  const auto r = static_cast<float>(ry);
  return static_cast<int32_t>(r - r / static_cast<float>(rx) * static_cast<float>(dx) + 0.5f);
}

/// Shrinks the rectangle to its ink; false when there is none.
bool ShrinkToInk(const zqInkBitmap& bitmap, zqRect& rect) {
  zqRect ink(INT32_MAX, 0, INT32_MAX, 0);
  for (int32_t y = rect.top; y < rect.bottom; ++y) {
    for (int32_t x = rect.left; x < rect.right; ++x) {
      if (!bitmap.IsInk(y, x)) continue;
      ink = {std::min(ink.top, y), y + 1, std::min(ink.left, x), std::max(ink.right, x + 1)};
    }
  }
  if (ink.bottom == 0) return false;
  rect = ink;
  return true;
}

int32_t ToPixels(int32_t units) { return (units * kResolution + kUnits / 2) / kUnits; }
int32_t ToUnits(int32_t pixels) { return (pixels * kUnits + kResolution / 2) / kResolution; }

zqRect Widened(const zqRect& r) {
  constexpr int32_t margin = 4;
  return {r.top - margin, r.bottom + margin, r.left - margin, r.right + margin};
}

/// A digit of the strings that tell how much each code stands for; 0 past their end.
int32_t CountAt(const zqTmpStr<char>& counts, int32_t i) { return i < counts.length() ? counts[i] - '0' : 0; }

/// Puts the signs that can be told into the run. Each adds its place and the thickness of its stroke.
bool RecognizeText(zqTextRun& run, const zqRect& area, const zqRect& page, const zqInkBitmap& bitmap,
                   zqList& enclosures) {
  bool changed = false;
  int32_t wide = 0, narrow = 0;
  for (int32_t code = 0; code < run.m_codeUnicodeCounts.length(); ++code) {
    const int32_t wideCount = CountAt(run.m_codeUnicodeCounts, code);
    const int32_t narrowCount = CountAt(run.m_codeTextCounts, code);
    if (wide + wideCount > run.m_unicode.length() || narrow + narrowCount > run.m_text.length() ||
        narrow + narrowCount > run.m_numCharRects) {
      break;
    }
    const int32_t at = narrow, wideAt = wide;
    wide += wideCount;
    narrow += narrowCount;
    if (wideCount != 1 || narrowCount != 1 || run.m_unicode[wideAt] != kUnknown ||
        run.m_text[at] != zqNoNarrowForm) {
      continue;
    }
    const zqRect glyph = Widened(run.m_charRects[at]);
    if (!run.m_charRects[at].IsValid()) continue;
    zqRect pixels(std::max(ToPixels(glyph.top - area.top), 0),
                  std::min(ToPixels(glyph.bottom - area.top), bitmap.height),
                  std::max(ToPixels(glyph.left - area.left), 0),
                  std::min(ToPixels(glyph.right - area.left), bitmap.width));
    if (pixels.top >= pixels.bottom || pixels.left >= pixels.right) continue;
    int32_t thickness = 0;
    const wchar_t sign = RecognizeChar(bitmap, pixels, thickness);
    char form[8];
    unsigned int length = 0;
    if (sign == kUnknown || !UnicodeCharToWinAnsiStr(sign, form, length) || length != 1) continue;

    run.m_unicode.Replace(wideAt, sign);
    run.m_text.Replace(at, form[0]);
    ++zqTextEdits;
    const zqRect found(ToUnits(pixels.top) + area.top, ToUnits(pixels.bottom) + area.top,
                       ToUnits(pixels.left) + area.left, ToUnits(pixels.right) + area.left);
    run.m_charRects[at] = found;
    const int32_t y = (found.top + found.bottom) / 2 - page.top,
                  x = (found.left + found.right) / 2 - page.left;
    const auto key = static_cast<uint32_t>(y) << 16 | (static_cast<uint32_t>(x) & 0xFFFF);
    const auto stroke = static_cast<uintptr_t>(ToUnits(thickness));
    if (!enclosures.Append(key, nullptr, reinterpret_cast<void*>(stroke), zqNotOwned)) return false;
    changed = true;
  }
  if (!changed) return true;
  zqRect bounds;
  for (int32_t i = 0; i < narrow; ++i) {
    if (run.m_charRects[i].IsValid()) bounds.Enclose(run.m_charRects[i]);
  }
  run.SetRect(bounds, zqPathBothClipped);
  return true;
}

}  // namespace

zqInkBitmap::zqInkBitmap(int32_t width, int32_t height)
    : width(width),
      height(height),
      rowBytes((width + 7) / 8),
      bits(static_cast<size_t>(rowBytes) * static_cast<size_t>(height), 0xFF) {}

bool zqInkBitmap::IsInk(int32_t y, int32_t x) const {
  const auto at = static_cast<size_t>(y) * static_cast<size_t>(rowBytes) + static_cast<size_t>(x / 8);
  return (bits[at] & (0x80 >> x % 8)) == 0;
}

wchar_t RecognizeChar(const zqInkBitmap& bitmap, zqRect& rect, int32_t& thickness) {
  thickness = 0;
  zqRect ink = rect;
  if (!ShrinkToInk(bitmap, ink)) return L' ';

  // The hole in the middle: from its centre to the ink on each side, which must be as far as on the other.
  const auto reach = [&](int32_t y, int32_t x, int32_t dy, int32_t dx) {
    while (y >= ink.top && y < ink.bottom && x >= ink.left && x < ink.right) {
      if (bitmap.IsInk(y, x)) return dy != 0 ? y : x;
      y += dy;
      x += dx;
    }
    return -1;
  };
  const auto isHole = [](int32_t from, int32_t to, int32_t centre, int32_t size) {
    constexpr int32_t offCentre = 2;
    return from >= 0 && to >= 0 && std::abs((from + to) / 2 - centre) <= offCentre && (to - from) * 2 >= size;
  };
  int32_t cy = (ink.top + ink.bottom) / 2, cx = (ink.left + ink.right) / 2;
  const int32_t up = reach(cy, cx, -1, 0), down = reach(cy, cx, 1, 0);
  if (!isHole(up, down, cy, ink.bottom - ink.top)) return kUnknown;
  cy = (up + down + 1) / 2;
  const int32_t left = reach(cy, cx, 0, -1), right = reach(cy, cx, 0, 1);
  if (!isHole(left, right, cx, ink.right - ink.left)) return kUnknown;
  cx = (left + right + 1) / 2;

  // In each column, the distance from the middle row to the ink tells the shape.
  bool circle = true, square = true, diamond = true;
  int32_t strokes = 0;
  for (int32_t x = left + 2; x < right - 1; ++x) {
    const int32_t rx = x < cx ? cx - left : x > cx ? right - cx : (right - left + 1) / 2;
    const int32_t dx = std::abs(x - cx);
    for (const int32_t side : {-1, 1}) {
      const int32_t ry = side < 0 ? cy - up : down - cy;
      int32_t steps = 0;
      while (steps < ry && !bitmap.IsInk(cy + side * steps, x)) ++steps;
      if (x == cx) strokes += side < 0 ? cy - steps - ink.top : ink.bottom - 1 - (cy + steps);
      const auto fits = [&](int32_t expected) { return std::abs(expected - steps) <= 1; };
      circle = circle && fits(CircleY(ry, dx, rx));
      square = square && fits(ry);
      diamond = diamond && fits(DiamondY(ry, dx, rx));
      if (!circle && !square && !diamond) return kUnknown;
    }
  }
  rect = ink;
  if (circle || square) {
    thickness = (strokes + 1) / 2;
    return circle ? kCircle : kSquare;
  }
  const auto width = static_cast<float>(right - left), height = static_cast<float>(down - up);
  thickness = static_cast<int32_t>(static_cast<float>(strokes) * width / std::hypot(height, width) + 0.5f);
  return kDiamond;
}

bool zqStructData::PerformRecognition(HostPage hostPage, zqPage* page) {
  if (m_session == nullptr || page == nullptr) return false;
  const zqRect visible = *page->GetRect(zqPathVisible);
  zqRect area;
  std::vector<zqTextRun*> runs;
  zqTreeWalk walk(page);
  while (zqCSO* object = walk.Next()) {
    if (!object->IsOfType(zqTypeTextRun)) continue;
    auto& run = static_cast<zqTextRun&>(*object);
    if (run.m_unicode.Find(kUnknown) < 0 || !run.GetRect(zqPathVisible)->IsValid()) continue;
    const zqRect r = Widened(*run.GetRect(zqPathVisible));
    // Signs are small. Long runs would make a large bitmap.
    const auto isShort = [](int32_t from, int32_t to) {
      return from >= 0 && (to - 1) / kUnits - from / kUnits < 2;
    };
    if (!isShort(r.top - visible.top, r.bottom - visible.top) ||
        !isShort(r.left - visible.left, r.right - visible.left)) {
      continue;
    }
    area.Enclose(r);
    runs.push_back(&run);
  }
  if (runs.empty()) return true;

  zqList* enclosures = nullptr;
  if (!m_session->m_process.m_keeper.NewList(zqProcessSession::GlobalKeeperIndex(zqKeeperPage),
                                             kEncThicknessKeeper, enclosures)) {
    return false;
  }
  const zqRect pixels(ToPixels(area.top), ToPixels(area.bottom), ToPixels(area.left), ToPixels(area.right));
  const int32_t width = pixels.right - pixels.left, height = pixels.bottom - pixels.top;
  constexpr int64_t most = 4'194'304;
  if (int64_t{width} * height > most) return true;

  zqInkBitmap bitmap(width, height);
  HostDrawing drawing{};
  constexpr HostFixed scale = kHostFixedOne * 25 / 9;  // 200 / 72
  drawing.pageToPixels = {scale,
                          0,
                          0,
                          -scale,
                          -pixels.left * kHostFixedOne,
                          (ToPixels(visible.bottom) - pixels.top) * kHostFixedOne};
  drawing.right = width;
  drawing.bottom = height;
  drawing.bits = bitmap.bits.data();
  drawing.rowBytes = bitmap.rowBytes;
  bool drawn = false;
  HostGuarded([&] {
    HostPageGetMediaBox(hostPage, &drawing.page);
    drawn = HostPageDrawArea(hostPage, HostObjNewNull(), &drawing, nullptr) == drawing.bits;
  });
  if (!drawn) return false;
  for (zqTextRun* run : runs) {
    if (!RecognizeText(*run, area, visible, bitmap, *enclosures)) return false;
  }
  return true;
}
