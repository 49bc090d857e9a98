#pragma once
#include "ks/structure/headings/doc_survey.h"
#include "ks/structure/headings/heading_candidates.h"

/// Between a title and the text, or the first heading of a section, there may stand who wrote it, for whom
/// and when, in type as large and bold as that of headings. Those lines head nothing.
void DropFrontMatter(const zqDocSurvey& doc, zqHeadingCandidates& candidates);
