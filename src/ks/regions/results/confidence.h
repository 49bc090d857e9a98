#pragma once
#include "ks/regions/region_page.h"

// How sure region finding is of a region or figure.

int32_t EvalConfidenceReg(const zqRegionPage& page, zqRegCandidate& candidate, int32_t regionCount);
int32_t EvalStandardTextCapacity(const zqRegionPage& page, int32_t regionCount);
int32_t TextCapacityCompon(const zqRegionPage& page, const zqRegCandidate& candidate, int32_t capacity);
int32_t ColumnCapacityCompon(const zqRegCandidate& candidate, int32_t capacity);
int32_t EvalConfidenceFig(zqGraphicElem& element);
