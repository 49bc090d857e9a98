#pragma once
#include "ks/regions/region_page.h"

// What the widths of the columns say about the separators between them. The answers go into the separators'
// position adjustments; a function that tells that it changed one asks for the table to be scored again.
// No table of separators here is empty.

/// The columns that separators cut out of an area: column i stands before separator i.
struct zqColumnWidths {
  std::vector<int32_t> widths;
  std::vector<int32_t> peaks;  ///< lines stacked
  int32_t minWidth = 0;
  int32_t maxWidth = 0;
  int32_t sumWidth = 0;
};
zqColumnWidths CalcColumnWidths(const std::vector<zqColSepar>& separators, const zqRect& area);

/// Backs a white gap that cuts a narrow column of notes off columns of equal width.
bool LookForSeparatedMarginalText(const zqRegionPage& page, std::vector<zqColSepar>& separators,
                                  const zqRect& area);
/// Backs the only separator of a page when pictures stand in its two columns in the place of lines.
bool CheckImagePositionsInsideColumns(zqRegionPage& page, zqColSepar& separator, const zqRect& area);

/// Answers how sure it is that these are the many gutters of a table without rules ("white-space table").
/// Where the columns are a half or a third of the text wide, backs the separators that stand right for that,
/// weakens the others, and sets reeval.
int32_t TestSeparatorsForWST(const zqRegionPage& page, std::vector<zqColSepar>& separators,
                             const zqRegCandidate* candidate, bool& reeval);
/// Weakens the separators of a likely table, unless all are strong white gaps.
bool EvaluateWSTSeparators(std::vector<zqColSepar>& separators, int32_t wstConfidence);
