#pragma once
#include "ks/structure/headings/heading_candidates.h"

/// Finds what may be a heading. The survey remembers it for the lists, which end there.
void FindHeadings(zqDocSurvey& doc, zqHeadingCandidates& candidates);
/// Leaves the headings in the keeper "DocStructData", in the order of the document. False when it cannot.
bool StoreHeadings(const zqDocSurvey& doc, zqHeadingCandidates& candidates);
