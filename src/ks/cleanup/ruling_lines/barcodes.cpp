#include "ks/cleanup/ruling_lines/barcodes.h"

#include <algorithm>

#include "foundation/histogram.h"
#include "foundation/onedset.h"
#include "ks/cleanup/ruling_lines/ruling_page.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/object_kinds.h"
#include "ks/common/tree_tools.h"
#include "model/cso.h"

namespace {

constexpr int32_t kLeastBars = 25;
constexpr int32_t kOtherLines = 8;   // so many may run beside the bars without belonging to them
constexpr int32_t kLengthSlack = 4;  // units

/// Where the bars lie, along their direction.
struct BarBand {
  zqSegm extent;
  int64_t barLength;
};

/// Bars are a few lines of text long.
bool IsBarLength(const zqRulingPage& page, int64_t length) {
  constexpr int32_t kUsualLine = 64;  // units
  if (!page.textElems.Objects().empty())
    return page.avgTextHeight <= length && length <= 6 * int64_t{page.avgTextHeight};
  const int64_t unit = std::max(kUsualLine, LongerSide(page.pageRect) / 128);
  return unit <= length && length <= 4 * unit;
}

/// The bars make a plateau in the count of lines that lie side by side.
std::optional<BarBand> FindBand(const zqRulingPage& page, const zqHistogram& lines) {
  constexpr int32_t kWithGuards = 125;  // percent
  zqSegm all;
  int32_t atStart = 0, atEnd = 0;
  const int32_t most = lines.MaxAndRange(&all, &atStart, &atEnd);
  if (most < kLeastBars) return std::nullopt;

  OneDSet plateau;
  lines.GetSegments(&plateau, most - kOtherLines);
  if (plateau.Count() == 1 && IsBarLength(page, plateau.Size())) {
    zqSegm band = plateau.GetFirstSegm();
    band.Shrink(kWithGuards);  // the guard bars are longer
    return BarBand{band, plateau.Size()};
  }

  // A barcode of another size shows when there is nothing else,
  zqSegm peak;
  lines.GetMax(nullptr, &peak);
  if (atStart == most || atEnd == most || segm::WideLength(peak) >= segm::WideLength(all) - kLengthSlack)
    return BarBand{all, segm::WideLength(all)};

  // or hardly more than a frame around it.
  const int32_t floor = std::min(atStart, atEnd);
  if (floor > 3) return std::nullopt;
  OneDSet raised;
  lines.GetSegments(&raised, floor + 1);
  const zqSegm band = raised.GetFirstSegm();
  if (raised.Count() != 1 || lines.GetMax(&band) < most - 2 ||
      lines.GetHistValue(zqClampCoord(int64_t{band.start} - 1)) > 2 || lines.GetHistValue(band.end) > 2)
    return std::nullopt;
  return BarBand{band, segm::WideLength(band)};
}

}  // namespace

void FindBarcodes(zqRulingPage& page, bool horizontal) {
  const std::vector<zqCSO*> lines =
      zqCollect(page.cso, horizontal ? zqTypeHorizontalLine : zqTypeVerticalLine, zqTypeArtifact);
  zqHistogram sideBySide;
  for (const zqCSO* line : lines) sideBySide += ExtentAlong(line->m_visRect, horizontal);
  const std::optional<BarBand> band = FindBand(page, sideBySide);
  if (!band) return;

  OneDSet bars;
  zqRect box;
  int64_t ink = 0;
  for (const zqCSO* line : lines) {
    const zqRect& rect = line->m_visRect;
    const zqSegm along = ExtentAlong(rect, horizontal);
    if (!rect.IsValid() || !band->extent.Contains(along, 100) ||
        segm::WideLength(along) < band->barLength - kLengthSlack)
      continue;
    bars += ExtentAcross(rect, horizontal);
    ink += LengthAcross(rect, horizontal);
    box.Enclose(rect);
  }

  // Bars stand close, and the code is some times as wide as they are long.
  if (bars.Count() < kLeastBars || bars.MaxGapSize() >= 4 * (ink / bars.Count())) return;
  const int64_t length = LengthAlong(box, horizontal), width = bars.Size();
  if (width < length * 18 / 10 || width > length * 8) return;

  auto barcode = std::make_unique<zqBeam>();
  barcode->rect = box;
  barcode->type = horizontal ? zqBeamBarcodeHorz : zqBeamBarcodeVert;
  barcode->mergeFirst = barcode->mergeSecond = false;
  page.beams->Append(0, nullptr, barcode.release(), zqOwned);
}

bool BarcodeLine(const zqRulingPage& page, const zqCSO& object) {
  constexpr int32_t kInside = 90;  // percent
  if (!object.IsOfType(zqAnyRule)) return false;
  const int32_t kind = object.IsOfType(zqTypeHorizontalLine) ? zqBeamBarcodeHorz : zqBeamBarcodeVert;
  for (const zqBeam& beam : BeamsOf(page.beams.get())) {
    if (beam.type == kind && beam.rect.Contains(object.m_visRect, kInside)) return true;
  }
  return false;
}
