#include "ks/regions/figures/steps.h"

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/candidates.h"
#include "ks/regions/captions/region_captions.h"
#include "ks/regions/cuts/cutting.h"
#include "ks/regions/figures/figure_tools.h"
#include "ks/regions/graphics/figure_merging.h"
#include "model/cso.h"

namespace {

constexpr int32_t kMergeable = zqGrTextBox | zqGrImage | zqGrOther | zqGrFigure | zqGrFrame;
constexpr int32_t kMergeableWithBlocks = kMergeable | zqGrBackground;

/// Where the figures of the bird's-eye view stand, along the lines or across them.
OneDSet AllFiguresProjections(zqRegionPage& page, bool along) {
  const zqAxes axes = AxesOf(page.pageOrientation);
  OneDSet projections;
  for (const zqGraphicElem* figure : FiguresInBirdsEyeView(page))
    projections += along ? axes.Column(figure->rect) : axes.Flow(figure->rect);
  return projections;
}

/// Looks at each of two sure columns that has figures, and at the whole page unless these keep to one side.
/// Answers whether the last look changed anything.
bool CorrectFromAbove(zqRegionPage& page, int32_t& count, bool& changed) {
  constexpr int32_t kSureSeparator = 90, kNoticeableShare = 10;  // percent
  constexpr int32_t kNarrowestColumn = 8;
  const OneDSet figures = AllFiguresProjections(page, true);
  if (figures.Count() == 0) return false;
  bool lastChanged = false;
  const auto correct = [&](const zqRect* limit) {
    int32_t lines = 0;
    BirdViewFiguresCorrection(page, lastChanged, lines, limit);
    changed |= lastChanged;
    count += lines;
  };

  if (page.pageSeparators.size() == 1 && page.pageSeparators[0].confidence > kSureSeparator) {
    const zqColSepar& gutter = page.pageSeparators[0];
    const zqAxes axes{gutter.vertical};
    const auto correctSide = [&](const zqSegm& side) {
      const int32_t covered = side.OverlapSize({figures.Start(), figures.End()});
      const int32_t share =
          segm::Length(side) > kNarrowestColumn ? zqScaled(covered, 100, segm::Length(side)) : 0;
      const zqRect limit = axes.Rect(side, axes.Flow(page.pageRect));
      if (share > kNoticeableShare) correct(&limit);
      return share;
    };
    const int32_t first = correctSide({axes.Column(page.pageRect).start, gutter.position.start});
    const int32_t second = correctSide({gutter.position.end, axes.Column(page.pageRect).end});
    if (std::max(first, second) <= kNoticeableShare || std::min(first, second) == 0) return lastChanged;
  }
  correct(nullptr);
  return lastChanged;
}

}  // namespace

int16_t PostProcessFigures(zqRegionPage& page, int32_t& count, bool& changed) {
  count = 0;
  changed = false;
  const auto merge = [&](int32_t kinds, bool tight) {
    bool merged = false;
    int32_t lines = 0;
    if (page.status == zqStatusOK) Succeeded(page, MergeFigures(page, kinds, tight, merged, lines));
    changed |= merged;
    return lines;
  };
  count += merge(kMergeable, true);
  count += merge(kMergeableWithBlocks, false);
  bool joined = false;
  if (page.status != zqStatusOK || ResolveSiblingGraphElems(page, joined) != zqStatusOK) return page.status;
  changed |= joined;
  // Far-east pages set text all round their figures.
  if (!page.cso->HasGlyphType(zqGlyphsFarEast) && CorrectFromAbove(page, count, changed))
    merge(kMergeableWithBlocks, false);
  if (page.status != zqStatusOK) return page.status;
  count += AttachCaptionsToFinalRegions(page);

  if (count == 0) return page.status;
  for (zqRegCandidate& region : zqEnabledCandidates(page.regionList.get())) {
    if (CountSelectedTxtLines(page, SelectorFor(region)) == 0) region.state = zqRegDisabled;
  }
  return page.status;
}

zqGraphicElem* GetFigureFromNumber(const zqRegionPage& page, int32_t number) {
  for (zqGraphicElem& element : Principals(page)) {
    if (element.id == number && element.IsGrFigure()) return &element;
  }
  return nullptr;
}
