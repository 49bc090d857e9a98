#include "ks/regions/columns/separators/separator_geometry.h"

#include <numeric>

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/candidates.h"
#include "ks/regions/columns/page_bands.h"
#include "ks/regions/columns/separators/profile_separators.h"
#include "ks/regions/graphics/elements.h"
#include "ks/regions/region_candidate.h"
#include "model/cso_types.h"

using namespace segm;

namespace {

// --- Pictures in two columns

/// One of the two columns of a page, and the pictures that stand between its rows.
struct PictureColumn {
  /// False when it has too few rows to tell their distance.
  bool Measure(zqRegionPage& page, zqAxes axes) {
    constexpr int32_t kInColumn = 90;    // percent
    constexpr int32_t kLeastPitch = 16;  // engine units
    zqTxtLnSelector selector;
    selector.orientation = axes.horizontal ? zqOrientUpright : zqOrientCCW;
    selector.checkMode = kInColumn;
    selector.rectToCheck = area;
    OneDSet rows;
    if (EvalSubregionYProjs(page, axes.horizontal, selector, &rows) != zqStatusOK || rows.Count() < 2)
      return false;
    pitch = (rows.MinSegmSize() + rows.MaxSegmSize()) / 2 + rows.MinGapSize();
    return pitch >= kLeastPitch && rows.GetAllGaps(&gaps) == zqStatusOK;
  }
  int32_t LinesReplaced() const { return pictures.SumLength() / pitch; }

  zqRect area;
  int32_t pitch = 0;  ///< from row to row
  OneDSet gaps;
  OneDSet pictures;
};

// --- Tables without rules

/// The widths that a column has when the text is divided into so many equal ones.
struct WidthRange {
  static constexpr int32_t kLeast = 85, kMost = 105;  // percent of an equal share

  WidthRange(int32_t text, int32_t columns)
      : low(zqScaled(text, kLeast, 100 * columns)), high(zqScaled(text, kMost, 100 * columns)) {}
  int32_t DistanceOf(int32_t width) const { return zqSegm(low, high).DistFrom(width); }
  bool SizeIsInRange(int32_t width) const { return DistanceOf(width) == 0; }

  int32_t low;
  int32_t high;
};

/// From how many separators on a text begins to look like a table. narrowness: see TestSeparatorsForWST.
int32_t SeparatorsOfATable(const zqRegionPage& page, zqAxes axes, int32_t narrowness) {
  constexpr int32_t kFullWidth = 20;                  // percent
  constexpr int32_t kTwoPages = 17, kOneHeight = 11;  // inches of a sheet of two letter pages
  const int32_t onePage = narrowness < kFullWidth && !page.portrait ? 4 : 3;
  if (!PossibleDoublePage(page, true)) return onePage;
  const int32_t height = axes.FlowSize(page.pageRect);
  return zqRamp(axes.ColumnSize(page.pageRect), {zqScaled(height, kTwoPages, kOneHeight), 2 * onePage - 1},
                {zqScaled(height, 2, 1), 2 * onePage + 2});
}

/// Strong separators count 1 each, weaker ones by their confidence.
int32_t WeighedCount(const std::vector<zqColSepar>& separators) {
  constexpr int32_t kWorthCounting = 12;
  int32_t sum = 0;
  for (const zqColSepar& s : separators) {
    if (s.baseConfidence >= kWorthCounting) sum += std::min(s.baseConfidence, zqColSepar::kStrong);
  }
  return sum / zqColSepar::kStrong;
}

/// The narrow columns of a table have about as many lines as its wide ones; a margin of notes has few.
bool NarrowColumnsAreFull(const zqColumnWidths& columns) {
  const auto [least, most] = std::ranges::minmax(columns.peaks);
  if (least > most / 2) return true;
  const auto narrowAndFull = [&](size_t i, size_t other) {
    return columns.widths[i] < columns.widths[other] / 4 && columns.peaks[i] > columns.peaks[other] / 2;
  };
  for (size_t i = 0; i + 1 < columns.widths.size(); ++i) {
    if (narrowAndFull(i, i + 1) || narrowAndFull(i + 1, i)) return true;
  }
  return false;
}

/// Backs the separators that stand where the gutters of two or three equal columns would. The columns begin
/// at `start`.
bool MarkRegularGutters(const zqRegionPage& page, std::vector<zqColSepar>& separators,
                        const zqColumnWidths& columns, int32_t textWidth, int32_t start) {
  const WidthRange half(textWidth, 2), third(textWidth, 3), quarter(textWidth, 4);
  // Two quarters and a half of a wide sheet are not two columns.
  const bool halves = half.SizeIsInRange(columns.maxWidth) &&
                      !(!page.portrait && separators.size() == 2 && quarter.SizeIsInRange(columns.minWidth));
  const bool thirds = third.SizeIsInRange(columns.maxWidth);
  if (!halves && !thirds) return false;
  const WidthRange& regular = halves ? half : third;
  const int32_t atEdge = halves ? 40 : 25, inside = halves ? 35 : 20;  // percent

  bool marked = false;
  for (size_t i = 0; i < separators.size(); ++i) {
    zqColSepar& s = separators[i];
    const bool regularAfter = regular.SizeIsInRange(columns.widths[i + 1]);
    if (i == 0 || (i == 1 && thirds)) {
      const int32_t off = regular.DistanceOf(columns.widths[i]), tolerance = regular.low / 16;
      if (off > 0 && off >= tolerance) continue;
      s.positionAdjust = off == 0 ? atEdge : zqRamp(off, {tolerance, 0}, {0, atEdge});
    } else if (i + 1 == separators.size()) {
      if (!regularAfter) continue;
      s.positionAdjust = atEdge;
    } else {
      if (s.positionAdjust > 0 || !regularAfter ||
          !Overlap(s.position, {start + regular.low, start + regular.high}))
        continue;
      s.positionAdjust = inside;
    }
    marked = true;
  }
  return marked;
}

/// Those that are much stronger than all that were backed suffer a little less.
void WeakenIrregularGutters(std::vector<zqColSepar>& separators) {
  constexpr int32_t kFarAhead = 50, kAhead = 25;     // confidence
  constexpr int32_t kWeaken = 50, kWeakenLess = 40;  // percent
  int32_t bestBacked = 0, bestOther = 0;
  for (const zqColSepar& s : separators) {
    int32_t& best = s.positionAdjust > 0 ? bestBacked : bestOther;
    best = std::max(best, s.baseConfidence);
  }
  for (zqColSepar& s : separators) {
    if (s.positionAdjust > 0) continue;
    const int32_t lead = s.baseConfidence - bestBacked;
    s.positionAdjust = bestOther - bestBacked <= kFarAhead || lead <= kAhead
                           ? -kWeaken
                           : -zqRamp(lead, {0, kWeaken}, {100, kWeakenLess});
  }
}

}  // namespace

zqColumnWidths CalcColumnWidths(const std::vector<zqColSepar>& separators, const zqRect& area) {
  const zqSegm whole = zqAxes{separators.front().vertical}.Column(area);
  zqColumnWidths columns;
  columns.peaks.push_back(separators.front().peakBefore);
  int32_t start = whole.start;
  for (const zqColSepar& s : separators) {
    columns.widths.push_back(Length({start, s.position.start}));
    columns.peaks.push_back(s.peakAfter);
    start = s.position.end;
  }
  columns.widths.push_back(Length({start, whole.end}));
  columns.minWidth = std::ranges::min(columns.widths);
  columns.maxWidth = std::ranges::max(columns.widths);
  columns.sumWidth = zqClampCoord(std::accumulate(columns.widths.begin(), columns.widths.end(), int64_t{0}));
  return columns;
}

bool LookForSeparatedMarginalText(const zqRegionPage& page, std::vector<zqColSepar>& separators,
                                  const zqRect& area) {
  const size_t count = separators.size();
  if (count > (page.portrait ? 4u : 5u)) return false;
  const zqColumnWidths columns = CalcColumnWidths(separators, area);
  const std::vector<int32_t>& widths = columns.widths;
  const bool first = separators.front().valley == 0 && widths[0] < widths[1] / 2;
  const bool last = separators.back().valley == 0 && widths[count] < widths[count - 1] / 2;
  const int32_t mainColumns = static_cast<int32_t>(count) + 1 - first - last;
  if ((!first && !last) || mainColumns < 1) return false;
  const int32_t mainWidth = columns.sumWidth - (first ? widths[0] : 0) - (last ? widths[count] : 0);
  const int32_t nearlyWidest = zqScaled(columns.maxWidth, 7, 8);
  if (mainWidth / mainColumns <= nearlyWidest) return false;

  constexpr int32_t kAtMargin = 70, kBetweenMainColumns = 60;  // percent
  if (first) separators.front().positionAdjust = kAtMargin;
  if (last) separators.back().positionAdjust = kAtMargin;
  for (size_t i = 0; i < count && mainColumns > 1; ++i) {
    zqColSepar& s = separators[i];
    if (s.positionAdjust == 0 && s.valley == 0 && std::min(widths[i], widths[i + 1]) > nearlyWidest)
      s.positionAdjust = kBetweenMainColumns;
  }
  return true;
}

bool CheckImagePositionsInsideColumns(zqRegionPage& page, zqColSepar& separator, const zqRect& area) {
  constexpr int32_t kCore = 50, kInColumn = 90;  // percent
  const zqAxes axes{separator.vertical};
  const zqSegm whole = axes.Column(area);
  if (std::min(Length({whole.start, separator.position.start}), Length({separator.position.end, whole.end})) <
      Length(whole) / 4)
    return false;
  zqSegm core = separator.position;
  core.Shrink(kCore);
  PictureColumn before, after;
  before.area = axes.Rect({whole.start, core.start}, axes.Flow(area));
  after.area = axes.Rect({core.end, whole.end}, axes.Flow(area));
  if (!before.Measure(page, axes) || !after.Measure(page, axes)) return false;

  const int64_t twoRows = int64_t{before.pitch} + after.pitch;
  for (const zqGraphicElem& element : Principals(page)) {
    if (!element.IsGrFigure() && element.grType != zqGrImage && element.grType != zqGrBackground) continue;
    const zqRect& rect = element.rect;
    if (RectsOverlap(rect, before.area) && RectsOverlap(rect, after.area)) return false;
    if (axes.FlowSize(rect) < 2 * twoRows || axes.ColumnSize(rect) < 4 * twoRows) continue;
    for (PictureColumn* column : {&before, &after}) {
      if (axes.Column(column->area).Contains(axes.Column(rect), kInColumn) &&
          column->gaps.Contains(axes.Flow(rect)))
        column->pictures += axes.Flow(rect);
    }
  }
  if (before.pictures.Count() == 0 && after.pictures.Count() == 0) return false;

  zqColSepar withPictures = separator;
  withPictures.peakBefore += before.LinesReplaced();
  withPictures.peakAfter += after.LinesReplaced();
  EvaluateOneMinBasedSeparator(withPictures, page.dominantTextHist.GetMax());
  if (withPictures.baseConfidence - separator.baseConfidence <= zqColSepar::kNegligible) return false;
  separator.positionAdjust = withPictures.baseConfidence - separator.baseConfidence / 2;
  return true;
}

int32_t TestSeparatorsForWST(const zqRegionPage& page, std::vector<zqColSepar>& separators,
                             const zqRegCandidate* candidate, bool& reeval) {
  constexpr int32_t kJustEnough = 25;                   // confidence
  constexpr int32_t kMoreForCertain = 5;                // separators
  constexpr int32_t kSettled = 90, kWorthTelling = 30;  // confidences
  constexpr int32_t kNoticeable = 20;                   // percent
  reeval = false;
  const zqAxes pageAxes{AreLinesHorizontal(page.pageOrientation, page.pageWritingMode)};
  const zqAxes axes = candidate != nullptr ? zqAxes{AreLinesHorizontal(page, *candidate)} : pageAxes;
  const zqRect& area = candidate != nullptr ? candidate->complex.BoundRect() : page.textRect;
  const int32_t textWidth = axes.ColumnSize(page.textRect);
  if (textWidth <= 0) return 0;
  // By how many percent the area is narrower than the page's text.
  const int32_t narrowness = zqScaled(std::max(0, textWidth - axes.ColumnSize(area)), 100, textWidth);

  const int32_t needed = SeparatorsOfATable(page, axes, narrowness), count = WeighedCount(separators);
  int32_t confidence =
      count < needed ? 0 : zqRamp(count, {needed, kJustEnough}, {needed + kMoreForCertain, 100});
  const auto raiseBy = [&](int32_t percent) {
    if (confidence > 0 && confidence < kSettled) confidence = zqRamp(percent, {0, confidence}, {100, 100});
  };
  // Tables are turned against the page, narrower than it, have unequal columns and much room between them.
  if (axes.horizontal != pageAxes.horizontal) raiseBy(100);
  if (narrowness > kNoticeable) raiseBy(narrowness);
  const zqColumnWidths columns = CalcColumnWidths(separators, area);
  const int32_t spread =
      columns.minWidth > 0 ? zqScaled(columns.maxWidth - columns.minWidth, 100, columns.maxWidth) : 0;
  if (spread > kNoticeable && NarrowColumnsAreFull(columns)) raiseBy(spread);
  const int32_t width = pageAxes.ColumnSize(area);
  if (columns.sumWidth > 0 && columns.sumWidth <= width) {
    constexpr int32_t kUsualGutter = 5;  // percent of the width
    raiseBy(zqScaled(width - columns.sumWidth, 100, width) -
            kUsualGutter * static_cast<int32_t>(separators.size()));
  }

  reeval = narrowness <= kNoticeable &&
           MarkRegularGutters(page, separators, columns, textWidth, axes.Column(area).start);
  if (reeval) WeakenIrregularGutters(separators);
  return reeval || confidence > kWorthTelling ? confidence : 0;
}

bool EvaluateWSTSeparators(std::vector<zqColSepar>& separators, int32_t wstConfidence) {
  constexpr int32_t kLikely = 50;  // confidence
  constexpr int32_t kWeaken = 80;  // percent
  const auto strongAndWhite = [](const zqColSepar& s) {
    return s.baseConfidence >= zqColSepar::kStrong && s.valley == 0;
  };
  if (wstConfidence < kLikely || std::ranges::all_of(separators, strongAndWhite)) return false;
  for (zqColSepar& s : separators) {
    if (s.positionAdjust <= 0) s.positionAdjust = -kWeaken;
  }
  return true;
}
