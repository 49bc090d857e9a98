#pragma once
#include "ks/text/formulas/formula_runs.h"

// The few small letters of a formula that stand higher or lower than their line: exponents and indices, and
// the limits of sums and names.

namespace formulas {

/// Makes each name a run of its own that has its limit below it, and other text beside it. The runs of the
/// page are gathered afterwards.
bool PartNames(zqCSO& page);
/// Puts such letters behind what they belong to.
bool JoinScripts(zqCSO& page, const PageRuns& runs);

}  // namespace formulas
