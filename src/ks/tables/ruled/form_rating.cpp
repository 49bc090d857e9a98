// Whether a grid is a form rather than a table of data.
#include <algorithm>

#include "foundation/histogram.h"
#include "ks/cleanup/ruling_lines/orthogonal_lines.h"
#include "ks/common/geometry.h"
#include "ks/common/keeper_lists.h"
#include "ks/tables/grid/prototype.h"
#include "ks/tables/ruled/rating.h"

namespace {

int32_t CalcCheckboxConf(const zqRect& rect) {
  constexpr int32_t kFewBoxes = 2, kManyBoxes = 10;
  const zqList* boxes = FindGlobalKeeperList(zqKeeperPage, kCheckboxLocationsKeeper);
  const int32_t count = boxes ? zqOrthogonalLines::ExploreRectList(boxes, &rect) : 0;
  return count <= kFewBoxes ? zqRamp(count, {0, 0}, {kFewBoxes, 55})
                            : zqRamp(count, {3, 60}, {kManyBoxes, 100});
}

/// An invoice leaves out the borders at its lower left corner, beside the lines for the totals.
int32_t LftBotConfidence(const zqTblPrototype& grid, const zqTblStructParams& params) {
  const int32_t rows = grid.GetNumbOfRows(), cols = grid.GetNumbOfCols();
  if (params.leftClosed != zqEdgePartly || params.bottomClosed != zqEdgePartly || (cols == 1 && rows <= 2))
    return 0;
  for (int32_t row = 0; row < rows; ++row) {
    int32_t rowSpan = 0;
    zqRect cell;
    if (!grid.GetCell(row, 0, &rowSpan, nullptr, &cell, nullptr, 0)) continue;
    if (rowSpan == cols) return 0;
    if (row + rowSpan != rows) continue;
    const zqRect& table = grid.outerRect;
    if (!cell.IsValid() || !table.IsValid()) return 0;
    const int32_t byWidth = zqRamp(cell.Width(), {0, 0}, {table.Width(), 100});
    const int32_t byRows = zqRamp(rowSpan, {1, 20}, {cols - 1, 100});
    return zqRamp(cell.Height(), {table.Height() / 4, zqRamp(byRows, {0, byWidth}, {100, 100})},
                  {table.Height(), 0});
  }
  return 0;
}

/// Free lines to write on, the more so when they stand below or beside each other.
int32_t GrLineFieldsConf(const zqTblPrototype& grid, const zqTblStructParams& params, const zqList* beams) {
  constexpr int32_t kManyAligned = 10, kMany = 20;  // lines
  constexpr int32_t kMostScore = 80;
  const int32_t lineHeight = params.lines.Mean();
  int32_t count = 0;
  zqHistogram histX, histY;
  for (const zqBeam& beam : BeamsOf(beams)) {
    const bool free = beam.firstTable < 0 && beam.lastTable < 0 && beam.finderWord != zqBeamTouched;
    if (beam.type != zqBeamRuling || !beam.visible || beam.disabled || !free || !beam.horizontal ||
        !grid.innerRect.Contains(beam.rect, 100))
      continue;
    const bool longAndFlat =
        beam.rect.Width() > 4 * int64_t{lineHeight} && beam.rect.Height() < lineHeight / 4;
    if (lineHeight >= 1 && !longAndFlat) continue;
    ++count;
    histX += beam.rect.XProj();
    histY += beam.rect.YProj();
  }
  if (count <= 1) return count;
  const auto aligned = [](const zqHistogram& lines) {
    return lines.GetMax() > 1 ? zqRamp(lines.GetMax(), {0, 1}, {kManyAligned, kMostScore}) : 0;
  };
  const int32_t byCount = zqRamp(count, {0, 1}, {kMany, kMostScore});
  return zqRamp(aligned(histX) + aligned(histY), {0, byCount}, {kMostScore, (byCount + 100) / 2});
}

/// Forms tend to fill their page.
int32_t SizeConf(const zqRect& table, const zqRect& page) {
  constexpr int32_t kNarrow = 15;  // a score
  const int32_t byWidth = zqRamp(table.Width(), {page.Width() / 2, 4}, {page.Width(), 32});
  if (byWidth <= kNarrow) return byWidth;
  uint64_t area = table.Area(), pageArea = page.Area();
  while (std::max(area, pageArea) > INT32_MAX) area /= 2, pageArea /= 2;
  const auto whole = static_cast<int32_t>(pageArea);
  return byWidth + zqRamp(static_cast<int32_t>(area), {whole / 2, byWidth}, {whole, (3 * byWidth + 100) / 4});
}

}  // namespace

uint16_t CalculateFormConfidence(const zqTblPrototype& grid, const zqTblStructParams& params,
                                 const zqRect& pageRect, const zqList* beams) {
  constexpr int32_t kClearSign = 50, kOneStrip = 16;
  int32_t form = zqRamp(LftBotConfidence(grid, params), {0, CalcCheckboxConf(grid.outerRect)}, {100, 100});
  // A sign at its strongest takes the confidence three fifths of the way to certainty.
  const auto raise = [&form](int32_t sign) { form = zqRamp(sign, {0, form}, {100, (2 * form + 300) / 5}); };
  if (const int32_t fillIns = GrLineFieldsConf(grid, params, beams); fillIns > kClearSign) raise(fillIns);
  raise(kOneStrip * (grid.GetNumbOfCols() == 1) + kOneStrip * (grid.GetNumbOfRows() == 1));
  if (form > kOneStrip) raise(SizeConf(grid.outerRect, pageRect));
  return static_cast<uint16_t>(form);
}
