#include "ks/regions/results/steps.h"

#include "foundation/rect_index.h"
#include "ks/common/directions.h"
#include "ks/regions/figures/figure_tools.h"
#include "ks/regions/line_geometry.h"
#include "model/cso.h"

namespace {

/// The final regions by place.
class Homes {
 public:
  explicit Homes(const zqList* list) {
    for (zqRegCandidate& region : zqEnabledCandidates(list)) {
      m_places.Add(static_cast<int32_t>(m_regions.size()), region.complex.BoundRect());
      m_regions.push_back(&region);
    }
  }

  /// The first region of the line's orientation that holds half of it takes it. Else the one that holds most
  /// grows over it.
  int16_t AttachFugitiveLine(zqTxtLn& line) {
    const zqRect& rect = line.cso->m_visRect;
    int32_t best = -1, bestShare = 0;
    for (int32_t i : m_places.Near(rect)) {
      const zqRegCandidate& region = *m_regions[static_cast<size_t>(i)];
      if (!(region.complex & rect) ||
          (IsQuarterTurn(line.orientation) && region.commonOrientation != line.orientation))
        continue;
      int32_t share = 0;
      if (IsLineInside(region.complex, line) || region.complex.Contains(rect, 50, &share)) {
        line.regionNumb = region.number;
        return zqStatusOK;
      }
      if (best < 0 || share > bestShare) best = i, bestShare = share;
    }
    if (best < 0) return zqStatusOK;
    zqRegCandidate& region = *m_regions[static_cast<size_t>(best)];
    line.regionNumb = region.number;
    m_places.Add(best, rect);
    return region.complex += rect;
  }

 private:
  std::vector<zqRegCandidate*> m_regions;
  zqRectIndex m_places;
};

}  // namespace

int16_t CatchFugitiveLines(zqRegionPage& page) {
  Homes homes(page.regionList.get());
  for (zqTxtLn& line : page.lines) {
    if (!line.IsFree() || line.regionNumb >= 0 || line.figureNumb >= 0) continue;
    if (!Succeeded(page, homes.AttachFugitiveLine(line))) break;
  }
  return page.status;
}
