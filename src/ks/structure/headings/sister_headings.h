#pragma once
#include <cstdint>
#include <vector>

#include "ks/structure/headings/heading_candidates.h"

/// The other lines that count on from a heading: "4A" and "4C" where "4B" is one.
std::vector<uint32_t> FindSisters(const zqDocSurvey& doc, const zqHeadingCandidates& candidates);
