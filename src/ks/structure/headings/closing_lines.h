#pragma once
#include "ks/structure/headings/heading_candidates.h"

/// Takes out what ends a page or an article, such as "Join us!": nothing stands below that it could be the
/// title of.
void DropClosingLines(const zqDocSurvey& doc, const std::set<const zqPGData*>& slideTitles,
                      zqHeadingCandidates& candidates);
