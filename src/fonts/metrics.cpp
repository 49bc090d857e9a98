/*
 * Measures fonts and text: the box and matrix of a font from its dictionary, the advances and box
 * of a string of codes, and the size, width and depth of signs from a font's own data. The string
 * measures take advances in glyph units from advanceOf and scale them only when the matrix isn't
 * the usual thousandth. HostFixed values have 16 fraction bits. A font's box runs left, top,
 * right, bottom, but the one CharCodeToBBox fills runs left, right, top, bottom.
 */
#include "fonts/metrics.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "fonts/font_atoms.h"
#include "fonts/font_lib.h"
#include "fonts/ft_records.h"
#include "fonts/standard_fonts.h"
#include "foundation/letter_case.h"
#include "host/numbers.h"
#include "host/object_read.h"

namespace {

HostFixed held(std::int64_t value) {
  return static_cast<HostFixed>(std::clamp<std::int64_t>(value, std::numeric_limits<HostFixed>::min(),
                                                         std::numeric_limits<HostFixed>::max()));
}

// Halves go up: 2.5 gives 3 and -2.5 gives -2. The clamp keeps large values within the range of
// the cast.
std::int32_t whole(double value) {
  constexpr double kMost = std::numeric_limits<std::int32_t>::max();
  return static_cast<std::int32_t>(std::clamp(std::floor(value + 0.5), -kMost, kMost));
}

/// 0.001 as the font library writes it. A host may have stored 65 for the same number.
constexpr HostFixed kThousandth = 66;
// 0.001 times 65536 is 65.536, which is 66 when rounded and 65 when cut off.
bool isThousandth(HostFixed value) { return value == kThousandth || value == kThousandth - 1; }

bool isStandard(const std::array<HostFixed, 6>& m) {
  return isThousandth(m[0]) && m[1] == 0 && m[2] == 0 && isThousandth(m[3]);
}

/// How much longer than a thousandth of the text size one glyph unit is.
float scaleOf(HostFixed x, HostFixed y) {
  // The result is the length of a matrix row, so rotation doesn't change it and the sign is lost.
  // 66 gives 1.00708 rather than 1 and would turn a width of 500 into 504, which is why the string
  // measures ask isStandard first.
  const float a = static_cast<float>(x) / 65536.0f * 1000.0f;
  const float b = static_cast<float>(y) / 65536.0f * 1000.0f;
  return std::sqrt(a * a + b * b);
}

std::int32_t scaled(float scale, double value) {
  const float result = scale * static_cast<float>(value) + 0.5f;
  // The largest float below 2^31. The int32 maximum would become 2^31 as a float, and the cast
  // would overflow.
  constexpr float kMost = 2147483520.0f;
  return static_cast<std::int32_t>(std::clamp(result, -kMost, kMost));
}

struct Advance {
  double h, v;
};

/// The advance of a code in glyph units.
Advance advanceOf(const _t_FTFontData& font, std::uint16_t code) {
  // A code outside the widths advances by 0, and a single-byte font has no vertical advance. In
  // other fonts the encoding turns the code into a cid; without an encoding the code is the cid.
  if (font.singleByte) {
    const bool known = !font.noWidths && code < font.widths.size();
    return {known ? font.widths[code] : 0, 0};
  }
  const std::uint16_t cid = font.encoding ? font.encoding->cid(code) : code;
  Advance advance{};
  advance.h = font.metrics.width(cid);
  if (font.writingMode == 1) advance.v = font.metrics.vertical(cid).w1y;
  return advance;
}

}  // namespace

HostFixed ObjToFixed(ObxObj object) { return hostNumber(object).value_or(0); }

// The box starts with its right edge to the left of its left edge. This empty box is what the
// caller gets whenever err is set.
void GetFontBBox(ObxObj fontDict, std::int32_t kind, std::int32_t standardIndex,
                 std::array<HostFixed, 4>* box, std::int32_t* err) {
  *box = {0, 0, -kHostFixedOne, 0};
  ObxObj source{};
  if (kind == kFontStandard || kind == kFontStandardTrueType) {
    if (standardIndex < 0 || standardIndex > 13) {
      *err = kFontBadType1;
      return;
    }
    const StandardFont& data = StandardFontData(standardIndex);
    *box = {data.left * kHostFixedOne, data.top * kHostFixedOne, data.right * kHostFixedOne,
            data.bottom * kHostFixedOne};
    return;
  }
  if (kind == kFontType3) {
    source = HostDictGet(fontDict, FT_FontBBox_K);
  } else if (kind != kFontOther) {
    source = HostDictGet(fontDict, FT_FontDescriptor_K);
    if (hostIs(source, kHostDict)) source = HostDictGet(source, FT_FontBBox_K);
  }
  if (kind == kFontOther) {
    *err = kFontBad;
    return;
  }
  if (hostArrayLength(source) == 4) {
    // The corners may come in either order: [0 -200 1000 800] and [1000 800 0 -200] both give left
    // 0, top 800, right 1000, bottom -200. A box whose top and bottom are both 0 falls through to
    // the widths.
    const HostFixed x0 = ObjToFixed(HostArrayGet(source, 0));
    const HostFixed y0 = ObjToFixed(HostArrayGet(source, 1));
    const HostFixed x1 = ObjToFixed(HostArrayGet(source, 2));
    const HostFixed y1 = ObjToFixed(HostArrayGet(source, 3));
    *box = {std::min(x0, x1), std::max(y0, y1), std::max(x0, x1), std::min(y0, y1)};
    if ((*box)[1] != 0 || (*box)[3] != 0) return;
  }

  // Many producers leave the box empty or out; the widest character is the best measure left.
  const ObxObj widths = HostDictGet(fontDict, FT_Widths_K);
  HostFixed widest = 0;
  const std::int32_t count = hostArrayLength(widths);
  for (std::int32_t i = 0; i < count; ++i) widest = std::max(widest, ObjToFixed(HostArrayGet(widths, i)));
  // Without a positive width the box is built on 1. A widest width of 1000 gives left -250, top
  // 1500, right 1000, bottom -250. The top is summed in 64 bits and then held, since one and a
  // half times a large width can leave the range of HostFixed.
  if (widest == 0) widest = kHostFixedOne;
  *box = {-(widest >> 2), held(std::int64_t{widest} + (widest >> 1)), widest, -(widest >> 2)};
}

void GetFontMatrix(ObxObj fontDict, std::int32_t kind, std::int32_t, std::array<HostFixed, 6>* matrix,
                   std::int32_t* err) {
  *matrix = {kThousandth, 0, 0, kThousandth, 0, 0};
  // The default is already in place, so other kinds keep it, as does a Type 3 font whose matrix
  // hasn't six entries.
  if (kind != kFontType3) return;
  const ObxObj source = HostDictGet(fontDict, FT_FontMatrix_K);
  if (hostArrayLength(source) != 6) {
    *err = kFontBadType3;
    return;
  }
  for (std::int32_t i = 0; i < 6; ++i) {
    (*matrix)[static_cast<std::size_t>(i)] = ObjToFixed(HostArrayGet(source, i));
  }
}

std::int32_t CharCodeToDisplacement(_t_FTFontData* font, _t_FTData* document, const std::uint16_t* codes,
                                    std::int32_t length, std::int32_t* pairs) {
  // pairs needs room for two numbers even when length is 0, and otherwise for two per code.
  if (pairs) pairs[0] = pairs[1] = 0;
  if (!font && document) font = document->current;
  if (!font || !document || !codes || !pairs) return -2;
  const bool standard = isStandard(font->matrix);
  const float sx = scaleOf(font->matrix[0], font->matrix[1]);
  const float sy = scaleOf(font->matrix[2], font->matrix[3]);
  for (std::int32_t i = 0; i < length; ++i) {
    const Advance advance = advanceOf(*font, codes[i]);
    pairs[2 * i] = standard ? whole(advance.h) : scaled(sx, advance.h);
    pairs[2 * i + 1] = standard ? whole(advance.v) : scaled(sy, advance.v);
  }
  return std::max(length, 0);
}

float LetterScale(const _t_FTFontData& font) {
  constexpr std::int32_t kTimes = 8;
  const StandardFont& common = StandardFontData(kTimes);
  double own = 0, usual = 0;
  for (std::uint16_t code = 0; font.singleByte && code < 256; ++code) {
    const UniView text = unicodeOf(font, code);
    const double width = advanceOf(font, code).h;
    if (text.count != 1 || width == 0) continue;
    const std::uint16_t letter = *text.values;
    if (!((letter >= 'a' && letter <= 'z') || (letter >= 'A' && letter <= 'Z'))) continue;
    own += std::abs(width);
    usual += common.widths[common.codes[letter]];
  }
  // No letter could be compared, as in any font that isn't single-byte. A thousandth, mirrored or
  // not, then counts as normal size; 0 means that the size can't be told.
  if (usual == 0) return isThousandth(std::abs(font.matrix[0])) ? 1.0f : 0.0f;
  // Letters 50 units wide where the common face has 500, under a matrix of 0.01, give 0.1 times
  // 10, about 1.
  return static_cast<float>(own / usual) * scaleOf(font.matrix[0], font.matrix[1]);
}

std::int32_t HangingDepth(const _t_FTFontData& font, std::uint8_t code) {
  constexpr std::int32_t kDeep = -900;  // where the boxes of fonts end that have such signs
  constexpr std::pair<std::string_view, std::int32_t> kDepths[] = {
      {"radical", 1000},      {"integraldisplay", 2220},
      {"text", 1000},         {"display", 1400},
      {"big", 1200},          {"Big", 1800},
      {"bigg", 2400},         {"Bigg", 3000},
      {"vextendsingle", 600}, {"vextenddouble", 600}};
  const char* const name = font.kind == kFontType1 && !font.glyphs.empty() ? font.glyphs[code].name : nullptr;
  if (name == nullptr || (font.box[3] >> 16) > kDeep) return 0;
  // The first match counts, so "integraldisplay" must stand before "display", or it would get 1400
  // instead of 2220.
  for (const auto& [ending, depth] : kDepths) {
    if (std::string_view(name).ends_with(ending)) return depth;
  }
  return 0;
}

bool HasLettersOrDigits(const _t_FTFontData& font) {
  const std::uint32_t first = font.singleByte ? font.firstCode : 0,
                      last = font.singleByte ? font.lastCode : 0xFFFF;
  // The counter is wider than a code, because a 16-bit one would wrap after 0xFFFF and never pass
  // last.
  for (std::uint32_t i = first; i <= last; ++i) {
    const auto code = static_cast<std::uint16_t>(i);
    if (font.singleByte ? font.widths[code] == 0 : !font.unicode.entries[code].set) continue;
    const UniView text = unicodeOf(font, code);
    if (text.count == 0) continue;
    const wchar_t sign = text.values[0];
    if (IsLetter(sign) || (sign >= '0' && sign <= '9')) return true;
  }
  return false;
}

std::int32_t WidthOfLetters(const _t_FTFontData& font) {
  constexpr std::int32_t kFewest = 8;  // letters; the digits of most fonts are equally wide
  constexpr double kRounded = 0.01;
  constexpr std::int32_t kEm = 1000;
  constexpr std::uint16_t kFarEast = 0x2E80, kPrivate = 0xE000;  // between these, letters are always so
  double narrowest = 0, widest = 0;
  std::int32_t letters = 0;
  const std::uint32_t first = font.singleByte ? font.firstCode : 0,
                      last = font.singleByte ? font.lastCode : 0xFFFF;
  for (std::uint32_t i = first; i <= last; ++i) {
    const auto code = static_cast<std::uint16_t>(i);
    if (!font.singleByte && !font.unicode.entries[code].set) continue;
    const double width = font.singleByte ? font.widths[code] : advanceOf(font, code).h;
    const UniView text = unicodeOf(font, code);
    if (width == 0 || text.count != 1 || !IsLetter(text.values[0])) continue;
    if (text.values[0] >= kFarEast && text.values[0] < kPrivate) return 0;
    // The first letter sets narrowest, which would otherwise stay at its starting 0.
    narrowest = letters++ == 0 ? width : std::min(narrowest, width);
    widest = std::max(widest, width);
  }
  // Widths from 600 to 606 count as equal, since 6 is within 6.06; 600 to 607 don't, since 7
  // exceeds 6.07.
  if (letters < kFewest || widest - narrowest > kRounded * widest) return 0;
  const std::int32_t width =
      isStandard(font.matrix) ? whole(narrowest) : scaled(scaleOf(font.matrix[0], font.matrix[1]), narrowest);
  // Chinese faces have Greek and Cyrillic letters as wide as their own, and blanks half as wide.
  return font.singleByte || width < kEm ? width : 0;
}

std::int32_t CharCodeToBBox(_t_FTFontData* font, _t_FTData* document, const std::uint16_t* codes,
                            std::int32_t length, std::int32_t* box) {
  if (box) std::fill(box, box + 4, 0);
  if (!font && document) font = document->current;
  if (!font || !document || !codes || !box) return -2;
  double right = 0;
  for (std::int32_t i = 0; i < length; ++i) right += advanceOf(*font, codes[i]).h;

  // The height is measured in sixteenths of the font box; every glyph reaches from the first to the last.
  const std::int64_t bottomEdge = font->box[3];
  const std::int64_t step = (font->box[1] - bottomEdge) >> 4;
  // An empty text gets an inverted box. With a font box from -200 to 800 a step is 62.5, so its
  // top is -138 and its bottom 737, while any text with codes gets 800 and -200.
  const std::int64_t highest = length > 0 ? 15 : 0;
  const std::int64_t lowest = length > 0 ? 0 : 15;
  box[1] = whole(right);
  box[2] = held((bottomEdge + step * (highest + 1)) >> 16);
  box[3] = held((bottomEdge + step * lowest) >> 16);
  if (!isStandard(font->matrix)) {
    const float sx = scaleOf(font->matrix[0], font->matrix[1]);
    const float sy = scaleOf(font->matrix[2], font->matrix[3]);
    box[0] = scaled(sx, box[0]);
    // Takes the unrounded sum instead of box[1], so that the width is rounded only once.
    box[1] = scaled(sx, right);
    box[2] = scaled(sy, box[2]);
    box[3] = scaled(sy, box[3]);
  }
  return std::max(length, 0);
}
