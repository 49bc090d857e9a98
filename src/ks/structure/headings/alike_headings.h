#pragma once
#include "ks/structure/headings/heading_candidates.h"

/// Each line is judged by itself, and so one heading among many may be lost for its words alone: "PCA" is too
/// short, another reads like a sentence. Answers the slots of those among the others that stand above text as
/// headings do, and look like lines of which most are headings.
std::vector<uint32_t> FindAlike(const zqDocSurvey& doc, const zqHeadingCandidates& candidates);
