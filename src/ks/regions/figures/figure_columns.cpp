#include "ks/regions/figures/figure_columns.h"

int32_t FindFiguresAcrossColumns(zqRegionPage&, const zqList*, zqListElement**) { return 0; }

void AttachFiguresToColumns(zqRegionPage&, int32_t, int32_t& count) { count = 0; }

bool IsColumnSizeFigure(const zqRegionPage&, const zqGraphicElem&, zqRect&) { return false; }

int32_t RectObstructsSeparators(const zqRegionPage&, const zqRect&, std::span<const zqColSepar>) { return 0; }
