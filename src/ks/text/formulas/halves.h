#pragma once
#include "ks/text/formulas/formula_runs.h"

namespace formulas {

/// Joins lines that a formula parts, and the pieces of a formula that its accents or relations part.
bool JoinHalves(zqCSO& page, const PageRuns& runs);

}  // namespace formulas
