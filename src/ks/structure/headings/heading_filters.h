#pragma once
#include "ks/structure/headings/heading_candidates.h"

/// Looks at the candidates as a whole and deletes those that do not fit the document's pattern of headings:
/// numbers out of sequence, stray indents, captions, running titles. The rest get their sequence numbers.
void FilterOutFalseItems(const zqDocSurvey& doc, zqHeadingCandidates& candidates);
