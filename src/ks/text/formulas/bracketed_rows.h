#pragma once
#include <vector>

#include "ks/text/formulas/formula_runs.h"

// The rows of formulas that a tall bracket stands at.

namespace formulas {

/// The places between tall brackets that open and close, as round a matrix.
std::vector<zqRect> InsidesOfBrackets(zqCSO& page);
/// Puts the rows behind a bracket into one line, with what stands before them and behind.
bool JoinRows(zqCSO& page, const PageRuns& runs);
/// Puts the formulas that a tall bracket closes into one line with it, and with their number behind it.
bool JoinClosedRows(zqCSO& page, const PageRuns& runs);
/// Puts the pieces of each tall bracket that are left into the line that stands at its middle: it holds a
/// single row, such as a fraction.
bool JoinPieces(zqCSO& page, const PageRuns& runs);

}  // namespace formulas
