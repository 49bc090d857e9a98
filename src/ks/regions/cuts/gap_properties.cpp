/*
 * Turns the evidence gathered for a gap into one cut priority, and supplies the arithmetic by
 * which such evidence is compared and raised. CalcCutPriority reads the fields of a record and
 * stores its result there, so the evidence has to be in place before the call. The comparisons
 * leave both records as they are, and EnforceConf changes just the value passed to it.
 */
#include "ks/regions/cuts/gap_properties.h"

#include <algorithm>
#include <cstdlib>

#include "ks/common/geometry.h"

int32_t txtProjProp::CalcCutPriority(const txtProjProp* other, bool reduceA, bool reduceB) {
  constexpr int32_t kFewSpanned = 3, kManySpanned = 10;                                  // rows
  constexpr int32_t kLeastSpanned = 40, kSome = 10, kNearEdge = 9, kSurelyAtEdge = 149;  // evidence
  if (blocked) return priority = 0;
  int32_t top = topNearness, bottom = bottomNearness;
  // A neighbour can raise top, as twice its lead in nearness counts if that beats the row's own
  // figure: 20 here and 40 there make top 40.
  if (other != nullptr) {
    top = std::max(top, std::min(100, 2 * (other->topNearness - topNearness)));
    bottom = std::max(bottom, std::min(100, 2 * (bottomNearness - other->bottomNearness)));
    const bool oneLine = lineSize > (end - start) / 2;
    if (bottom > 0 && oneLine && gapEnd - gapStart - gapGraphics < lineSize) bottom /= 2;
  }

  const int32_t span = graphicSpanFrom >= 0 ? graphicSpanFrom : graphicSpanTo;
  int32_t spanned = span < 0 ? 0 : zqRamp(span, {kFewSpanned, kLeastSpanned}, {kManySpanned, 100});
  // A span that is short of certain counts in full once the changes in the text add up to more
  // than a trace.
  if (spanned > 0 && spanned < 100 && sizeChange + gapChange + layoutChange + alignChange + flowBreak > kSome)
    spanned = 100;

  const int32_t nearness = topNearness + bottomNearness;
  const struct {
    int32_t weight, value;
  } evidence[] = {{30, sizeChange},
                  {nearness > kNearEdge ? 75 : 50, gapChange},
                  {30, layoutChange},
                  {30, alignChange},
                  {20, flowBreak},
                  {30, top},
                  {30, bottom},
                  {90, graphSeparator},
                  {90, figureEdge},
                  {70, spanned},
                  {headerFooter > 0 && flowBreak + nearness > kSurelyAtEdge ? 80 : 60, headerFooter}};
  // Each piece takes its share of what the ones before have left.
  double sure = 0;
  // No weight reaches 100, so evidence within its range never makes a cut certain: two pieces of
  // 100 at weight 90 give 0.9, then 0.99. One flag turns that into 89.
  for (const auto& piece : evidence) {
    if (piece.value > 0) sure += (1 - sure) * (piece.weight * piece.value) / 10000;
  }
  const double factor = reduceA && reduceB ? 0.7 : reduceA || reduceB ? 0.9 : 1;
  // A product such as 0.9 * 100 may fall a hair short of the whole number it stands for.
  return priority = static_cast<int32_t>(sure * factor * 100 + 1e-9);
}

void txtProjProp::CompareAlignment(const txtProjProp& other, int32_t& same, int32_t& differ) const {
  constexpr int32_t kFlush = 95;
  const auto [s1, l1] = std::minmax({startAlign, other.startAlign});
  const auto [s2, l2] = std::minmax({endAlign, other.endAlign});
  const auto [s3, l3] = std::minmax({centerAlign, other.centerAlign});
  int32_t d1 = l1 - s1, d2 = l2 - s2;
  const int32_t d3 = l3 - s3;
  // An indent matters less between rows that both reach the far edge. With starts 0 and 100, ends
  // 100 and no centring, d1 drops from 100 to 50, and differ comes out as 25 instead of 50.
  if (s2 > kFlush && l3 == 0) d1 /= 2;
  if (s1 > kFlush && l2 > kFlush) d2 /= 2;
  const auto [low, high] = std::minmax({(100 - d1) * s1 / 100, (100 - d2) * s2 / 100, (100 - d3) * s3 / 100});
  const auto [least, most] = std::minmax({d1, d2, d3});
  same = (high + low - (high > most ? most : 0)) / 2;
  differ = (most + least - (most > high ? high : 0)) / 2;
}

int32_t txtProjProp::ProjPlusGapDiffPercent(const txtProjProp& other) const {
  const int64_t p = int64_t{end} - start + gapEnd - gapStart;
  const int64_t q = int64_t{other.end} - other.start + other.gapEnd - other.gapStart;
  const int64_t larger = std::max(p, q);
  return larger <= 0 ? 0 : static_cast<int32_t>(std::abs(p - q) * 100 / larger);
}

void txtProjProp::EnforceConf(int32_t& value, int32_t percent, int32_t ceiling) {
  if (value < ceiling) value += percent * (ceiling - value) / 100;
}

// The difference is taken as a share of the larger size, so 12 against 24 is 50 percent. Sizes
// below 1 and an empty range from low to high give 0.
int32_t txtProjProp::SizeDifferRate(int32_t a, int32_t b, int32_t low, int32_t high) {
  const auto [smaller, larger] = std::minmax(a, b);
  if (low >= high || smaller < 1) return 0;
  const auto percent = static_cast<int32_t>((int64_t{larger} - smaller) * 100 / larger);
  return zqRamp(percent, {low, 0}, {high, 100});
}
