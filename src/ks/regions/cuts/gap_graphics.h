#pragma once
#include "ks/regions/cuts/gap_rows.h"

// What ruling lines and graphics say about the gaps of a candidate. A rule in a gap asks for a cut; a rule or
// a figure that runs through it forbids one.

/// Finds the ruling lines of the candidate. rules.atSide may be set beforehand, and then stays.
int16_t GrLineDefinedCutPoints(zqRegionPage& page, const zqRegCandidate& candidate, zqGapRules& rules);

// These mark page.yGapProps. The first two tell whether every gap is blocked.
bool ProcessBlockingFigures(zqRegionPage& page, const zqRegCandidate& candidate, bool useColumns);
bool SetGraphSeparatorsInYGaps(zqRegionPage& page, const zqGapRules& rules);
/// Marks the ends of bands of blocked rows that figures fill from side to side.
void EvaluateBlockingGraphics(zqRegionPage& page, const zqRegCandidate& candidate);
