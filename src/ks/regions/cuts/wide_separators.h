#pragma once
#include "ks/regions/region_page.h"

// Text is parted where something else fills a gap between its rows from side to side: a table, a rule, a
// picture.

/// Notes in page.pagewideProjs where rules as wide as the page lie.
int16_t CalcPagewideYProjs(zqRegionPage& page);
/// Cuts a first candidate of upright lines at tables, turned text and rules that have no text beside them.
int16_t SeparateByPagewideElems(zqRegionPage& page, zqRegCandidate& candidate, bool* made);
/// Cuts the candidates of a list at graphics of these kinds (zqGrType), and at tables. The slices join the
/// list; what they replace goes to the complex list.
int16_t SeparateAllByRegionwideElems(zqRegionPage& page, zqList* list, int32_t typeMask, bool* changed,
                                     bool useTables);

// For other callers.
/// Records cuts in the white gaps between a candidate's columns; tells whether there are any.
bool FindXSlicePts(zqRegionPage& page, const zqRegCandidate& candidate);
/// Compares the recorded cuts between rows with those between columns, and voids those that lose.
bool YSliceIsBetter(zqRegionPage& page);
