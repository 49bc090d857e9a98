#pragma once
#include <cstdint>
#include <vector>

#include "ks/structure/headings/heading_candidates.h"

/// The other lines that count on from a heading: "4A" and "4C" where "4B" is one.
std::vector<uint32_t> FindSisters(const zqDocSurvey& doc, const zqHeadingCandidates& candidates);
/// Takes out the headings among lines that begin alike, count on or say the same, where most of these are
/// text: "9h30 Opening" in bold is one entry of a programme, and "Definition 1.4 (Sets)" one of many.
void DropFromTexts(const zqDocSurvey& doc, zqHeadingCandidates& candidates);
