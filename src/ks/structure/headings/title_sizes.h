#pragma once
#include "ks/structure/headings/heading_candidates.h"

// Titles are told and ranked by their size. Those of one series are level, whatever they were set in: one was
// shrunk to fit its line, another copied from elsewhere. They get the size of most.

/// Headings count on, as "4." and "5." or "Article 8" and "Article 9" do.
void LevelCountedTitles(const zqParagraphIndex& index, const zqHeadingCandidates& headings);

/// "Contents", in a type of its own, heads no chapter: it is level with the heading behind the contents.
void LevelContentsTitles(const zqDocSurvey& doc, const zqHeadingCandidates& headings);

/// The names of parts may be set smaller than the titles in them, as in the life of somebody who applies for
/// work: they get a size of their own above these.
void RaisePartNames(zqDocSurvey& doc, const zqHeadingCandidates& headings);
