#include "ks/regions/figures/figure_overlap.h"

bool FigOverlapsReg(zqRegionPage&, zqGraphicElem&, const zqRegCandidate&, bool) { return false; }

int32_t L_ShapedFigureAroundTextReg(const zqRegionPage&, const zqComplex&, const zqRegCandidate&,
                                    int32_t& percent) {
  percent = 0;
  return 0;
}

bool L_ShapedFigureAroundComplex(const zqRegionPage&, const zqComplex&, const zqComplex&, int32_t& percent,
                                 int32_t& sides) {
  percent = 0;
  sides = 0;
  return false;
}

bool ComplexIsCompact(const zqComplex&, int32_t& percent) {
  percent = 0;
  return false;
}

int32_t FigurePenetratesTextReg(const zqRegionPage&, const zqComplex&, const zqRegCandidate&,
                                int32_t& percent, bool, zqComplex&) {
  percent = 0;
  return 0;
}

int32_t TextlinesInsideFigure(zqRegionPage&, zqGraphicElem&, const zqRegCandidate*) { return 0; }

bool IsRegionEasilyDetachableFromFigure(const zqGraphicElem&, const zqRegCandidate&) { return false; }

int32_t MoveTextIntoFigure(zqRegionPage&, zqRegCandidate&, zqGraphicElem&, const zqTxtLnSelector&) {
  return 0;
}
