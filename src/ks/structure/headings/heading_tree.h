#pragma once
#include "ks/structure/headings/heading_candidates.h"

/// Finds what may be a heading. The survey remembers it for the lists, which end there.
void FindHeadings(zqDocSurvey& doc, zqHeadingCandidates& candidates);
/// Ranks the headings by their fonts and numbers, and leaves their outline in the keeper "DocStructData".
/// False when it cannot be stored.
bool DoDocStructure(zqDocSurvey& doc, zqHeadingCandidates& candidates);
