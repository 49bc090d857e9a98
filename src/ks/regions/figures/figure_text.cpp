#include "ks/regions/figures/figure_text.h"

int32_t AttachTextLinesToAllFigures(zqRegionPage&, zqList*, int32_t, bool, zqList*) { return 0; }

int32_t AttachTextLinesToThisFigure(zqRegionPage&, zqGraphicElem&, bool, const zqRect*) { return 0; }

bool AttachOneTextLineToFigure(zqRegionPage&, zqGraphicElem&, int32_t, int32_t&) { return false; }

int32_t ExtendFigure(zqRegionPage&, zqGraphicElem&, const zqRect&) { return 0; }
