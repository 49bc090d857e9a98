#pragma once
#include <cstdint>
#include <vector>

#include "ks/structure/headings/heading_candidates.h"

/// The other lines that look like most headings, or count on from one: "4A" and "4C" where "4B" is a heading.
/// What stands below them is plainer, or a picture.
std::vector<uint32_t> FindSisters(const zqDocSurvey& doc, const zqHeadingCandidates& candidates);
