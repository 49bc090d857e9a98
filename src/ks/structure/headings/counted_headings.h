#pragma once
#include "ks/structure/headings/heading_candidates.h"

/// Lines that count on from each other are headings together, as "2.1.1" to "2.1.6" or "Question 1" to
/// "Question 4": what stands around one of them, how long it is and what signs it holds says less. Answers
/// the slots of those among the others that their sisters make headings. These are ranked by the type of the
/// sisters, whatever they were set in.
std::vector<uint32_t> FindSisters(const zqDocSurvey& doc, const std::vector<uint32_t>& others,
                                  const zqHeadingCandidates& candidates);
