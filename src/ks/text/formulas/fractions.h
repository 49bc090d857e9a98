#pragma once
#include <vector>

#include "engine/ks.h"
#include "ks/text/formulas/formula_runs.h"

namespace formulas {

/// Puts the two parts of each fraction into one line with what stands beside them. The bars come from the
/// shortest on, since what stands in a part of another fraction comes first; sides are the upright rules.
/// A bar that is one of the drawings is read between the parts, and taken out of these.
bool JoinFractions(zqKS& source, zqCSO& page, const PageRuns& runs, const std::vector<zqRect>& bars,
                   const std::vector<zqRect>& sides, std::vector<zqCSO*>& drawings);

}  // namespace formulas
