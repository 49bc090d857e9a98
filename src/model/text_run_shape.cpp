// Where a run and its characters stand on the page, and what kinds of characters they are.

#include <algorithm>
#include <cmath>
#include <iterator>
#include <numbers>

#include "model/text_run.h"
#include "run/session.h"

namespace {

struct GlyphRange {
  wchar_t first, last;
  uint32_t kinds;
};

// Not stored with the run: general punctuation, and letters whose 8-bit text tells their kind.
constexpr uint32_t kPunctuation = 0x10000;
constexpr uint32_t kLatin = 0x20000;

constexpr GlyphRange kGlyphRanges[] = {
    {0x0001, 0x04FF, kLatin},
    {0x0530, 0x058F, kLatin},
    {0x0590, 0x065F, zqGlyphRightToLeft},
    {0x0660, 0x0669, zqGlyphDigit},  // numbers begin at the left in these scripts too
    {0x066A, 0x066A, zqGlyphRightToLeft},
    {0x066B, 0x066C, zqGlyphPunct},  // part the groups of their digits
    {0x066D, 0x06EF, zqGlyphRightToLeft},
    {0x06F0, 0x06F9, zqGlyphDigit},
    {0x06FA, 0x074F, zqGlyphRightToLeft},
    {0x0780, 0x07BF, zqGlyphRightToLeft},
    {0x0900, 0x109F, zqGlyphIndic},
    {0x10A0, 0x10FF, kLatin},
    {0x1100, 0x11FF, zqGlyphHangul},
    {0x1200, 0x137F, zqGlyphEthiopic},
    {0x13A0, 0x13FF, zqGlyphEthiopic},
    {0x1680, 0x169F, kLatin},
    {0x16A0, 0x16FF, kLatin},
    {0x1780, 0x17FF, zqGlyphIndic},
    {0x1800, 0x18AF, zqGlyphMongolian},
    {0x1E00, 0x1FFF, kLatin},
    {0x2000, 0x204D, kPunctuation},
    {0x2190, 0x28FF, zqGlyphSymbol},
    {0x2E80, 0x2EFF, zqGlyphRadical},
    {0x3000, 0x303F, zqGlyphIdeograph},
    {0x3040, 0x30FF, zqGlyphKana},
    {0x3100, 0x312F, zqGlyphRadical},
    {0x3130, 0x318F, zqGlyphHangul},
    {0x3190, 0x319F, zqGlyphKana},
    {0x3200, 0x9FFF, zqGlyphIdeograph},
    {0xA000, 0xA4CF, zqGlyphRadical},
    {0xAC00, 0xD7AF, zqGlyphHangul},
    {0xF900, 0xFAFF, zqGlyphIdeograph},
    {0xFB00, 0xFB17, kLatin},
    {0xFB1D, 0xFDFF, zqGlyphRightToLeft},
    {0xFE30, 0xFE4F, zqGlyphIdeograph},
    {0xFE70, 0xFEFF, zqGlyphRightToLeft},
    {0xFF00, 0xFFEF, zqGlyphIdeograph},
};

uint32_t GlyphKind(wchar_t c) {
  if (kGlyphRanges[0].first <= c && c <= kGlyphRanges[0].last) return kGlyphRanges[0].kinds;  // most texts
  const auto* range = std::lower_bound(std::begin(kGlyphRanges), std::end(kGlyphRanges), c,
                                       [](const GlyphRange& r, wchar_t value) { return r.last < value; });
  return range != std::end(kGlyphRanges) && c >= range->first ? range->kinds : uint32_t{zqGlyphOther};
}

// The lowest and the highest part of each character of the 8-bit text, as digits of zqCharPosition.
constexpr char kLowest[] =
    "44444444444444444444444444444444"
    "44644446005415404444444444414544"
    "14444444444444444144444444404052"
    "64444440440444440044444440400054"
    "44101444544444444666645555444444"
    "40445400645455456455600515544440"
    "44444441444444444444444444444444"
    "44444441444444444444444444444000";
constexpr char kHighest[] =
    "44444444444444444444444444844444"
    "48888888888756588888888888777678"
    "88888888888888888888888888888883"
    "86868686888886666666766666688867"
    "88595588889688988888886678866889"
    "46788888888666888888868648868886"
    "99999988999999998999999789999988"
    "88888866888888888888888768888888";
static_assert(sizeof kLowest == 257 && sizeof kHighest == 257);

int32_t Rounded(float value) { return zqClampCoord(double{value} + 0.5); }

/// How far the letters of a font reach from the baseline, in thousandths of their size.
struct SpanOfLetters {
  double high, low;
};

/// The font's box tells it. One with signs for mathematics, or with those of far-east text that runs down the
/// page, has a box as high as two lines or more for the sake of these: there the font says how high its
/// letters are. Where the box is deeper than high, a few signs hang down, and its brackets and bars do not.
/// Where it is deeper still, all characters may hang from their line; a font that has capitals, and room for
/// accents over them, has letters that stand on it.
SpanOfLetters LettersOf(const zqFontAttrsStruct& font, bool vertical) {
  constexpr int32_t kHalfSize = 500;
  const auto& host = font.host;
  if (vertical) return {double(host.right), double(host.left)};
  const bool tellsOfLetters = host.ascent > kHalfSize;
  const bool hasTallSigns = host.top > 2 * host.ascent;
  const bool hasAccentedCapitals = host.capHeight > kHalfSize && 4 * host.top > 5 * host.ascent;
  const bool hasVeryDeepSigns = 2 * host.top + host.bottom < 0 && hasAccentedCapitals;
  if (tellsOfLetters && (hasTallSigns || hasVeryDeepSigns))
    return {double(host.ascent), double(host.descent)};
  const bool hasDeepSigns =
      host.top > kHalfSize && host.top + host.bottom < 0 && 2 * host.top + host.bottom >= 0;
  return {double(host.top), hasDeepSigns ? -double(host.top) / 4 : double(host.bottom)};
}

}  // namespace

int32_t zqTextRun::BaseLine(bool mirrored) {
  zqCSO* owner = GetMy(zqTypeTextLine);
  if (!owner) owner = this;
  const zqWritingMode mode = owner->EffectiveWritingMode();
  const bool horizontal =
      mode == zqWriteLrTb || mode == zqWriteRlBt || mode == zqWriteRlTb || mode == zqWriteLrBt;
  const int32_t value = horizontal ? m_baseline.y : m_baseline.x;
  const zqRect at(value, value, value, value);  // whichever edge counts, it is this one
  return owner->Edges(mirrored).Before(at);
}

zqOrientation zqTextRun::Orientation(bool nearest) {
  if (m_orientation[nearest] != zqOrientUnknown) return m_orientation[nearest];
  const double degrees = double{m_angle} * 180 / std::numbers::pi;
  const double tolerance = nearest ? 45.0 : 0.5;
  const auto isAt = [=](double angle) { return std::abs(degrees - angle) <= tolerance; };
  const zqOrientation orientation = isAt(0)                   ? zqOrientUpright
                                    : isAt(90)                ? zqOrientCCW
                                    : isAt(180) || isAt(-180) ? zqOrient180
                                    : isAt(-90)               ? zqOrientCW
                                                              : zqOrientOther;
  SetOrientation(orientation, nearest);
  return orientation;
}

bool zqTextRun::IsWhite(uint8_t threshold, bool) const { return m_visible && CheckWhite(threshold); }

uint32_t zqTextRun::CalculateGlyphTypes() {
  uint32_t found = 0;
  for (int32_t i = 0; i < m_unicode.length() && m_unicode[i]; ++i) found |= GlyphKind(m_unicode[i]);
  uint32_t kinds = found & ~(kLatin | kPunctuation);
  if ((found & kLatin) || found == kPunctuation) {
    const uint8_t classes = m_text.GetCharacterTypes();
    if (classes & zqCharDigit) kinds |= zqGlyphDigit;
    if (classes & (zqCharUpper | zqCharLower)) kinds |= zqGlyphLetter;
    if (classes & zqCharPunct) kinds |= zqGlyphPunct;
  }
  SetGlyphTypes(kinds);
  return kinds;
}

void zqTextRun::CheckForInvalidCharRects() {
  // A run of blanks keeps one rectangle, so that it has a place.
  const int32_t kept = m_contentChars == 0 ? 1 : 0;
  const auto clear = [this](int32_t from, int32_t to) {
    for (int32_t i = from; i < std::min(to, m_numCharRects); ++i) m_charRects[i] = zqRect();
  };
  clear(kept, m_leadBlanks);
  clear(std::max(kept, m_leadBlanks) + m_contentChars, m_numCharRects);
}

bool zqTextRun::CalculateTextBBox(zqRect& r, int32_t start, int32_t count, bool unicode) {
  const int32_t length = Length(unicode);
  if (count == 0) count = length - start;
  if (start < 0 || start >= length || count < 0 || count > length - start) {
    r.Enclose(m_visRect);
    return false;
  }
  const int32_t last = start + count - 1;
  const int32_t lastRect = length - 1 - m_trailBlanks;
  const int32_t end = std::min(std::min(last, lastRect), m_numCharRects - 1);
  if (start >= m_leadBlanks && last <= lastRect) {  // letters only
    for (int32_t i = start; i <= end; ++i) r.Enclose(m_charRects[i]);
    return true;
  }
  zqRect box;
  for (int32_t i = start; i <= end; ++i) box.Enclose(m_charRects[i]);

  // Blanks have no rectangles: they widen the box of what stands beside them, and alone they have no place.
  const int32_t lead = start < m_leadBlanks ? m_spaceWidth : 0;
  const int32_t trail = m_trailBlanks > 0 && lastRect < last ? m_spaceWidth : 0;
  const auto move = [](int32_t& side, int32_t by) {
    if (side != zqUnsetCoord) side = zqClampCoord(int64_t{side} + by);
  };
  switch (Orientation(false)) {
    case zqOrientUpright:
      move(box.left, -lead), move(box.right, trail);
      break;
    case zqOrientCCW:
      move(box.bottom, lead), move(box.top, -trail);
      break;
    case zqOrient180:
      move(box.right, lead), move(box.left, -trail);
      break;
    case zqOrientCW:
      move(box.top, -lead), move(box.bottom, trail);
      break;
    default:
      break;
  }
  r.Enclose(box);
  return true;
}

float zqTextRun::GetExactPosition(zqCharPosition position, float ascent, float descent) {
  switch (position) {
    case zqCharDescent:
      return 0.95f * descent;
    case zqCharLow:
      return 0.65f * descent;
    case zqCharBelow:
      return 0.35f * descent;
    case zqCharThird:
      return 0.35f * ascent;
    case zqCharHalf:
      return 0.525f * ascent;
    case zqCharMiddle:
      return 0.65f * ascent;
    case zqCharHigh:
      return 0.775f * ascent;
    case zqCharAscent:
      return 0.95f * ascent;
    default:
      return 0;
  }
}

void zqTextRun::GetCharacterExtents(float* ascent, float* descent, bool adjust) {
  if (ascent) *ascent = 0;
  if (descent) *descent = 0;
  const zqFontAttrsStruct* font = FontRecord();
  if (!font) return;

  constexpr float kUnits = 0.008333334f;  // of the page for a thousandth of a point
  const bool vertical = (m_advance & zqAdvanceVertical) != 0;
  const SpanOfLetters letters = LettersOf(*font, vertical);
  const double high = letters.high, low = letters.low;
  const float scale = vertical ? m_hScale : m_vScale;
  float up = static_cast<float>(high) * kUnits;
  float down = static_cast<float>(low) * kUnits;
  int32_t shift = 0;
  // A box that hangs far below the baseline belongs to a font that has its origin at the top of its letters.
  if (high > 0 && low < 0 && (vertical ? 1 : 2) * high + low < 0) {
    const float cap = static_cast<float>(font->host.capHeight) * kUnits;
    up += cap;
    down += cap;
    shift = Rounded(cap * scale);
  }
  up *= scale;
  down *= scale;
  if (up < 0 && down > 0) {
    up = -up;
    down = -down;
  }
  if (ascent) *ascent = up;
  if (descent) *descent = down;

  const zqOrientation orientation = Orientation(false);
  if (!adjust || orientation < zqOrientUpright || orientation > zqOrientCW) return;
  const int32_t turn = vertical ? (orientation + 3) % 4 : int32_t{orientation};
  int32_t& across = turn % 2 ? m_baseline.x : m_baseline.y;
  across = zqClampCoord(int64_t{across} + (turn < 2 ? shift : -shift));

  for (int32_t i = 0; i < std::min(m_text.length(), m_numCharRects); ++i) {
    zqRect& r = m_charRects[i];
    if (!r.IsValid()) continue;
    const auto c = static_cast<uint8_t>(m_text[i]);
    auto lowest = static_cast<zqCharPosition>(kLowest[c] - '0');
    auto highest = static_cast<zqCharPosition>(kHighest[c] - '0');
    // The prime of a formula is a tall sign, which is set high as an index is.
    const bool isPrime = m_unicode.length() == m_text.length() && m_unicode[i] == 0x2032;
    if (isPrime) lowest = zqCharBaseToo;
    if (highest <= lowest) {
      lowest = zqCharBaseToo;
      highest = zqCharHalf;
    }
    const float bottom = GetExactPosition(lowest, up, down);
    const float top = GetExactPosition(highest, up, down);
    const auto at = [line = double(across)](float distance) {
      return zqClampCoord(line + double{distance} + 0.5);
    };
    switch (turn) {
      case 0:
        r.bottom = at(-bottom), r.top = at(-top);
        break;
      case 1:
        r.right = at(-bottom), r.left = at(-top);
        break;
      case 2:
        r.top = at(bottom), r.bottom = at(top);
        break;
      default:
        r.left = at(bottom), r.right = at(top);
        break;
    }
  }
}
