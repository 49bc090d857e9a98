#pragma once
#include <string_view>

#include "ks/structure/headings/doc_survey.h"
#include "ks/structure/headings/heading_candidates.h"

/// "4 September 2026", "June 2, 2003" or "2026-09-04": a day, and nothing else. Months are known by their
/// place alone.
bool IsDay(std::wstring_view text);

/// Between a title and the text, or the first heading of a section, there may stand who wrote it, for whom
/// and when, in type as large and bold as that of headings. Those lines head nothing.
void DropFrontMatter(const zqDocSurvey& doc, zqHeadingCandidates& candidates);
