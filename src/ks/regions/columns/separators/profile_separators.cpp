/*
 * Finds gutters as the valleys of a profile that counts text lines at each position across the
 * columns. MakePageSeparators first smooths the profile, then judges what valleys remain, then
 * drops an outer separator that cuts off just a thin strip. Smoothing and judging each read the
 * valleys into a Landscape of their own, because smoothing changes the profile in place. A valley
 * passes by its depth and the steepness of its edges, or more easily if a ruling line runs along
 * it. EvaluateOneMinBasedSeparator then turns peaks, valley and steepness into a confidence.
 */
#include "ks/regions/columns/separators/profile_separators.h"

#include <algorithm>

#include "ks/cleanup/ruling_lines/beam.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/region_page.h"
#include "run/process_session.h"

using namespace segm;

namespace {

constexpr int32_t kMinLines = zqRegionPage::kMinLinesInColumn;

/// A valley with what the rules ask of it. Depths are in lines.
struct Valley {
  // The value is the number of lines that cross the gap. With 5 across between peaks of 40 and 25,
  // the depths are 35 and 20, and the smaller one tells how well both sides are parted.
  zqSegm range;
  int32_t value;
  int32_t leftDepth;
  int32_t rightDepth;

  explicit Valley(const zqHistSegm& v)
      : range(v.start, v.end),
        value(v.value),
        leftDepth(v.leftPeak - v.value),
        rightDepth(v.rightPeak - v.value) {}
  int32_t SmallerDepth() const { return std::min(leftDepth, rightDepth); }
  int32_t LargerDepth() const { return std::max(leftDepth, rightDepth); }
};

/// The valleys of a profile from left to right.
struct Landscape {
  // Fills steps and valleys side by side: valleys[i] is judged, while steps[i] is what the
  // histogram wants back to fill or evaluate the same valley. The two must keep the same order.
  explicit Landscape(const zqHistogram& profile) : peak(profile.GetMax()) {
    profile.GetLocalMins(count, nullptr, nullptr, &lowest, &highest, nullptr, &steps);
    int64_t depths = 0;
    for (const zqHistSegm& step : steps) {
      const Valley& valley = valleys.emplace_back(step);
      emptyCount += valley.value == 0;
      depths += valley.SmallerDepth();
    }
    avgSmallerDepth = zqScaled(depths, 1, count);
  }
  const Valley* Before(size_t i) const { return i > 0 ? &valleys[i - 1] : nullptr; }
  const Valley* After(size_t i) const { return i + 1 < valleys.size() ? &valleys[i + 1] : nullptr; }

  int32_t peak;
  int32_t count = 0;
  int32_t lowest = 0;
  int32_t highest = 0;
  int32_t emptyCount = 0;
  int32_t avgSmallerDepth = 0;
  std::vector<zqHistSegm> steps;
  std::vector<Valley> valleys;
};

// --- Smoothing

constexpr int32_t kTallProfile = 32;  // lines

/// Two or three empty valleys with only a page number or the like between them, which are one gutter.
struct Flood {
  // While this is false the other members may be half filled and mean nothing.
  bool on = false;
  size_t first = 0;
  size_t last = 0;
  zqSegm inner;  ///< of the profile, where they were looked for
  zqSegm span;   ///< from the middle of the first to that of the last
  int32_t plateau = 0;
};

Flood FindFlood(const zqHistogram& profile, const Landscape& land) {
  constexpr int32_t kInnerPercent = 80, kMostLinesBetween = 3;
  Flood flood;
  // Needs two valleys, at least one of them empty, in a profile tall enough that three lines are
  // little beside its columns.
  if (land.count < 2 || land.peak <= kTallProfile || land.lowest != 0) return flood;
  flood.inner = profile.TotalRange();
  flood.inner.Shrink(kInnerPercent);
  int32_t found = 0;
  for (size_t i = 0; i < land.valleys.size(); ++i) {
    const Valley& valley = land.valleys[i];
    // Valleys towards the sides of the profile are left out, so an empty outer margin is not taken
    // for part of a gutter.
    if (valley.value != 0 || !Covers(flood.inner, valley.range)) continue;
    if (found++ == 0) {
      flood.first = i;
      flood.span.start = Middle(valley.range);
    }
    flood.last = i;
    flood.span.end = Middle(valley.range);
  }
  // One empty valley needs no joining, and with more than three the gaps are not treated as one
  // gutter.
  if (found != 2 && found != 3) return flood;
  // The highest count between the two middles. If empty valleys centred at 300 and 340 have 2
  // lines between them, the plateau is 2 and the flood is on; with 4 lines it stays off.
  flood.plateau = profile.GetMax(&flood.span);
  flood.on = flood.plateau <= kMostLinesBetween;
  return flood;
}

/// A dent in the slope that leads down to a neighbour.
bool IsDentTowards(const Landscape& land, const Valley& valley, int32_t depth, const Valley* neighbor) {
  if (neighbor == nullptr) return false;
  // The depth must be the one on the neighbour's side. A valley of 6 with a rise of 1 towards a
  // valley of 4 is a dent; towards one of 5 it is not.
  if (depth == 1) return valley.value > neighbor->value + 1;
  // Among many clean and deep gutters the only valley that lines cross may be a little deeper.
  return depth == 2 && land.emptyCount > 4 && land.count == land.emptyCount + 1 &&
         land.avgSmallerDepth >= kTallProfile && valley.value > 3 && neighbor->value == 0;
}

bool IsNoise(const Landscape& land, size_t i) {
  constexpr int32_t kDeep = 9, kHigh = 7;  // lines
  const Valley& valley = land.valleys[i];
  const Valley* before = land.Before(i);
  if (IsDentTowards(land, valley, valley.rightDepth, land.After(i)) ||
      IsDentTowards(land, valley, valley.leftDepth, before))
    return true;
  // A value of 5 with depths 1 and 12 is noise by the first rule, a value of 9 with depths 1 and 2
  // by the second.
  if (valley.SmallerDepth() == 1) {
    if (valley.value > 3 && valley.LargerDepth() > kDeep) return true;   // at the foot of a column
    if (valley.value > kHigh && valley.LargerDepth() <= 2) return true;  // on its top
  }
  // A single mark at the far side of a wide gutter, close before the next column.
  return land.peak > kTallProfile && before != nullptr && valley.value == 0 && valley.leftDepth == 1 &&
         valley.rightDepth > land.peak / 2 && before->value == 0 && before->leftDepth > land.peak / 2 &&
         int64_t{8} * Length(valley.range) < Length(before->range);
}

// --- Judging

/// Whether a ruling line runs along nearly all of a gap.
bool GraphicLineSeparator(const zqProfileSetting& setting, const zqRect& gap, zqAxes axes) {
  if (setting.rulingLines == nullptr) return false;
  const int64_t length = Length(axes.Flow(gap)), line = setting.minLineSize;
  // The rule may miss four line sizes or an eighth of the length, whichever is less. At a line
  // size of 30, a gap 1600 long needs 1480, and one 800 long needs 700.
  const int64_t needed = std::max(length - 4 * line, 7 * length / 8);
  // A gap this short could be matched by a short stroke, so it is turned down before the rules are
  // searched.
  if (needed < line * kMinLines) return false;
  for (const zqBeam& rule : BeamsOf(setting.rulingLines)) {
    if (rule.disabled || rule.type != zqBeamRuling || rule.ocIndex != zqProcessSession::GetOCIndex())
      continue;
    // Columns of horizontal text need a vertical rule and the other way round. It must lie wholly
    // within the width of the gap, so one that strays into a column does not count.
    if (rule.Runs(!axes.horizontal) && Covers(axes.Column(gap), axes.Column(rule.rect)) &&
        axes.Flow(gap).OverlapSize(axes.Flow(rule.rect)) >= needed)
      return true;
  }
  return false;
}

/// The tests of a valley's depths. `best` is the valley whose smaller depth is largest.
bool IsDeepEnough(const Landscape& land, size_t i, const Valley& best, int32_t minLineSize) {
  constexpr int32_t kManyAcross = 8;  // lines
  const Valley& v = land.valleys[i];
  const int32_t smaller = v.SmallerDepth(), larger = v.LargerDepth();
  const bool narrow = Length(v.range) < minLineSize / 2;
  // A gap narrower than half a line must make up for it: more than 2 lines deep on both sides, and
  // no more lines across than that depth.
  if (narrow && (smaller <= 2 || v.value > smaller)) return false;
  // With 80 lines across, the deeper side must fall by at least 10, besides exceeding kMinLines.
  if (larger <= kMinLines || larger < v.value / 8) return false;
  if (v.value > 4 * kMinLines && smaller <= v.value / 8) return false;
  // Stricter than the dent test in smoothing, which wants the neighbour lower by 2 or more; here a
  // neighbour lower by 1 is enough to turn down a rise of 1.
  const auto leadsDown = [&](int32_t depth, const Valley* to) {
    return to != nullptr && depth == 1 && v.value > to->value;
  };
  if (leadsDown(v.rightDepth, land.After(i)) || leadsDown(v.leftDepth, land.Before(i))) return false;
  // All four must hold. If the best has a smaller depth of 40 and a value of 2, a valley with
  // depth 8 and value 21 goes: 8 is under 10, and 21 is over 8, 20 and kManyAcross.
  const bool poorBesideBest = smaller < best.SmallerDepth() / 4 && v.value > 4 * best.value &&
                              v.value > best.SmallerDepth() / 2 && v.value > kManyAcross;
  return !poorBesideBest;
}

/// The first or last valley, with hardly any lines outside it and close to the side of the text.
bool IsInMargin(const Landscape& land, size_t i, const zqSegm& text) {
  const Valley& valley = land.valleys[i];
  // A lone valley is both first and last, so it can be in the margin as well.
  if ((land.Before(i) != nullptr && land.After(i) != nullptr) || 2 * valley.SmallerDepth() > kMinLines)
    return false;
  const int64_t middle = Middle(valley.range);
  // In a text from 0 to 1600, a valley centred at 150 is in the margin and one at 200 is not.
  return std::min(middle - text.start, text.end - middle) < Length(text) / 8;
}

/// 100 for a high edge at which all lines end.
int32_t EdgeSteepness(int32_t depth, int32_t steepness10) {
  // A low edge cannot earn 100 however sharp it is; that takes a depth of four times kMinLines.
  const int32_t most = zqRamp(depth, {kMinLines, 50}, {4 * kMinLines, 100});
  // Both ends of the ramp grow with the depth, as more lines have to end over the same way. For a
  // depth of 20, a steepness10 of 100 gives 0 and 200 gives the full amount.
  return zqRamp(steepness10, {5 * depth, 0}, {10 * depth, most});
}

/// The first or last separator when it only cuts off a thin strip of page or line numbers.
bool CutsOffThinMargin(const zqColSepar& s, int32_t outerPeak, int32_t innerPeak, zqSegm margin,
                       zqSegm column) {
  // With a valley of 1, the strip may be at most 3 lines high, and beside a column 800 wide it may
  // be at most 80 wide. The inner peak must also be far higher, so a short but real column is
  // kept.
  return s.valley <= 2 && outerPeak <= s.valley + 2 && innerPeak >= outerPeak + 8 * kMinLines &&
         Length(margin) <= Length(column) / 10;
}

}  // namespace

// rulingLines is a plain pointer into the page, so the setting must not outlive the page or a
// change of its ruling lines.
zqProfileSetting ProfileSettingOf(const zqRegionPage& page) {
  return {.minLineSize = page.minLineSize,
          .avgLineSize = page.avgLineSize,
          .rulingLines = page.rulingLines.get(),
          .hasHorzRules = page.horzRulesHist.Count() > 0,
          .hasVertRules = page.vertRulesHist.Count() > 0,
          .textRect = page.textRect};
}

zqValleyCounts SmoothHistogramMins(zqHistogram& profile, bool zeroValleyMode) {
  // Taken once, before anything is filled, so each valley is judged against the profile as it came
  // in and not by what earlier fills made of it.
  const Landscape land(profile);
  const Flood flood = zeroValleyMode ? FindFlood(profile, land) : Flood();
  const int32_t half = land.peak / 2;
  // With a peak of 60 and valleys of 5 and 40, the one of 40 is counted as high and left alone,
  // since it lies above half the peak.
  const bool highAndLow =
      land.count > 1 && land.peak >= kTallProfile && land.lowest < half && land.highest > half;

  zqValleyCounts counts;
  bool filling = true;
  for (size_t i = 0; i < land.valleys.size(); ++i) {
    const Valley& valley = land.valleys[i];
    if (highAndLow && valley.value >= half) {
      ++counts.high;
      continue;
    }
    // These are raised together after the loop and counted there, so filling them here would count
    // them twice.
    if (flood.on && flood.first <= i && i <= flood.last) continue;
    // With a plateau of 3, valleys crossed by 1 or 2 lines are filled too, even outside the
    // flooded span, if they overlap the inner part.
    const bool drowns =
        flood.on && valley.value > 0 && valley.value < flood.plateau && Overlap(valley.range, flood.inner);
    if (!drowns && !IsNoise(land, i)) continue;
    ++counts.filled;
    // Once a fill fails, filling stays false and no further one is tried.
    filling = filling && profile.FillUpMin(land.steps[i]) == zqStatusOK;
  }
  if (flood.on) {
    // The valleys from first to last become one, so with first 2 and last 4 three turn into one
    // and two count as filled.
    counts.filled += static_cast<int32_t>(flood.last - flood.first);
    profile.FloodValley(Middle(flood.span), flood.plateau, nullptr, nullptr);
  }
  // Includes the high valleys, which were counted but not filled.
  counts.remaining = land.count - counts.filled;
  return counts;
}

// Answers the lowest valley's value, which is also 0 when there are no valleys; callers that need
// to tell these apart must look further than the result. Separators come out in the order of the
// valleys, from left to right.
int32_t EvaluateHistogramMins(const zqProfileSetting& setting, const zqHistogram& profile, const zqRect& rect,
                              bool horizontal, bool marginTest, std::vector<zqColSepar>& separators) {
  constexpr int32_t kSteep10 = 8 * kMinLines;  // tenths of a line for each line size of the way
  separators.clear();
  const Landscape land(profile);
  if (land.valleys.empty()) return 0;
  const zqAxes axes{horizontal};
  const bool hasRules = horizontal ? setting.hasVertRules : setting.hasHorzRules;
  const Valley& best = *std::ranges::max_element(land.valleys, {}, &Valley::SmallerDepth);

  for (size_t i = 0; i < land.valleys.size() && separators.size() < zqColSepar::kMostInTable; ++i) {
    const Valley& valley = land.valleys[i];
    const bool ruled = valley.value == 0 && hasRules &&
                       GraphicLineSeparator(setting, axes.Rect(valley.range, axes.Flow(rect)), axes);
    // A rule along an empty gap replaces the depth tests, and below also the steepness and margin
    // tests. One side of kMinLines is then enough.
    if (ruled ? valley.LargerDepth() < kMinLines : !IsDeepEnough(land, i, best, setting.minLineSize))
      continue;
    int32_t left10, right10;
    profile.EvaluateMin(land.steps.data(), land.count, static_cast<int32_t>(i), setting.avgLineSize, &left10,
                        &right10);
    // One steep side is enough, since a column with ragged line ends may face one with a straight
    // edge.
    if (!ruled && (std::max(left10, right10) <= kSteep10 ||
                   (marginTest && IsInMargin(land, i, axes.Column(setting.textRect)))))
      continue;

    zqColSepar separator(horizontal, valley.range, axes.Flow(rect));
    // The peaks are stored as full line counts, not depths; EvaluateOneMinBasedSeparator takes the
    // valley off again.
    separator.peakBefore = land.steps[i].leftPeak;
    separator.peakAfter = land.steps[i].rightPeak;
    separator.valley = valley.value;
    separator.steepBefore = EdgeSteepness(valley.leftDepth, left10);
    separator.steepAfter = EdgeSteepness(valley.rightDepth, right10);
    EvaluateOneMinBasedSeparator(separator, land.peak);
    if (separator.confidence > zqColSepar::kNegligible) separators.push_back(separator);
  }
  return land.lowest;
}

// Works from the stored peaks, valley, steepness and flow agreement and not from an earlier
// confidence, so it can be called again after one of them changes. It overwrites baseConfidence
// too.
void EvaluateOneMinBasedSeparator(zqColSepar& s, int32_t peak) {
  constexpr int32_t kSteep = 60;  // steepness
  // A profile of few lines proves little, however clean its valley is.
  const zqRampEnd fullDepth{peak - peak / kMinLines, zqRamp(peak, {2 * kMinLines, 50}, {8 * kMinLines, 100})};
  const auto ofSide = [&](int32_t depth, int32_t steepness) {
    const int32_t byDepth = zqRamp(depth, {kMinLines, 0}, fullDepth);
    // Steepness up to 60 leaves the confidence by depth as it is, and 100 takes it halfway to 100:
    // 60 by depth becomes 80.
    return zqRamp(steepness, {kSteep, byDepth}, {100, (byDepth + 100) / 2});
  };
  const int32_t depthBefore = s.peakBefore - s.valley, depthAfter = s.peakAfter - s.valley;
  s.confBefore = ofSide(depthBefore, s.steepBefore);
  s.confAfter = ofSide(depthAfter, s.steepAfter);
  // The weaker side counts three times: 40 and 80 give 50, not 60.
  int32_t confidence = (3 * std::min(s.confBefore, s.confAfter) + std::max(s.confBefore, s.confAfter)) / 4;
  if (s.valley > 0)
    confidence = zqRamp(s.valley, {0, confidence}, {peak - (depthBefore + depthAfter) / 3, 0});
  // An agreement of 0 changes nothing, 100 gives full confidence and -100 none.
  confidence = zqRamp(std::abs(s.flowAgreement), {0, confidence}, {100, s.flowAgreement > 0 ? 100 : 0});
  s.baseConfidence = s.confidence = confidence;
  s.ReevaluatePosition();
}

void MakePageSeparators(const zqProfileSetting& setting, zqHistogram& profile, bool horizontal,
                        std::vector<zqColSepar>& separators) {
  separators.clear();
  // Changes the caller's profile, which stays smoothed afterwards. Without a low valley the answer
  // is an empty table.
  if (!SmoothHistogramMins(profile, true).AnyLow()) return;
  EvaluateHistogramMins(setting, profile, setting.textRect, horizontal, true, separators);
  // Each outer test measures the column next to the margin by the second separator, so a lone one
  // cannot be tested and stays.
  if (separators.size() < 2) return;
  const zqSegm text = zqAxes{horizontal}.Column(setting.textRect);
  // These references point into the table, so nothing may be erased until both have been judged.
  zqColSepar &first = separators.front(), &last = separators.back();
  // The outer side is the one before the first separator and the one after the last, which is why
  // the peaks change places in the second call.
  first.valid =
      !CutsOffThinMargin(first, first.peakBefore, first.peakAfter, {text.start, first.position.start},
                         Between(first.position, separators[1].position));
  last.valid = !CutsOffThinMargin(last, last.peakAfter, last.peakBefore, {last.position.end, text.end},
                                  Between(separators[separators.size() - 2].position, last.position));
  RemoveInvalidSepars(separators);
}

// Answers how many were removed, not how many are left; those left keep their order.
int32_t RemoveInvalidSepars(std::vector<zqColSepar>& separators) {
  return static_cast<int32_t>(std::erase_if(separators, [](const zqColSepar& s) { return !s.valid; }));
}
