#include "ks/regions/figures/surroundings.h"

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/figures/figure_tools.h"
#include "ks/regions/graphics/text_relation.h"
#include "ks/regions/page_setup.h"
#include "model/cso.h"

namespace {

bool TextStandsBeside(zqRegionPage& page, const zqRect& rect, const zqAxes& axes) {
  constexpr int32_t kInside = 40;  // percent
  const zqSegm band = axes.Flow(rect);
  const zqUniformPart* part = GetPagePart(page, page.pageWritingMode, page.pageOrientation);
  if (page.pagePartCount == 1 && part != nullptr && part->crossProjs.Count() > 0 &&
      !(part->crossProjs & band))
    return false;
  return std::ranges::any_of(page.lines, [&](const zqTxtLn& line) {
    const zqRect& place = line.cso->m_visRect;
    return line.IsTxtLine() && segm::Overlap(axes.Flow(place), band) && !rect.Contains(place, kInside);
  });
}

bool GraphicsStandBeside(const zqRegionPage& page, const zqRect& rect, const zqAxes& axes) {
  constexpr int32_t kInside = 95;  // percent
  return std::ranges::any_of(Principals(page), [&](const zqGraphicElem& element) {
    return !element.IsArtifact() && segm::Overlap(axes.Flow(element.rect), axes.Flow(rect)) &&
           !rect.Contains(element.rect, kInside);
  });
}

}  // namespace

zqLinesAround EnclosedRegsRelations(const zqRegionPage& page, const zqRegCandidate& outer,
                                    const zqRegCandidate& inner) {
  zqLinesAround around;
  const zqRect middle = inner.complex.BoundRect();
  for (const zqTxtLn& line : page.lines) {
    if (line.regionNumb != outer.number || line.figureNumb >= 0 || !line.IsFree()) continue;
    const zqRect body = BodyOf(line);
    const bool above = body.bottom <= middle.top, below = body.top >= middle.bottom;
    const bool left = body.right <= middle.left, right = body.left >= middle.right;
    if (above) {
      ++(left ? around.aboveLeft : right ? around.aboveRight : around.above);
    } else if (below) {
      ++(left ? around.belowLeft : right ? around.belowRight : around.below);
    } else if (left || right) {
      ++(left ? around.left : around.right);
    }
  }
  return around;
}

bool IsPagewide(zqRegionPage& page, const zqRect& rect, bool checkText, bool checkGraphics) {
  const zqAxes axes{!IsSideways(page.pageOrientation)};
  return !(checkText && TextStandsBeside(page, rect, axes)) &&
         !(checkGraphics && GraphicsStandBeside(page, rect, axes));
}
