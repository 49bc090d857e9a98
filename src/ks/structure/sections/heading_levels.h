#pragma once
#include "ks/structure/headings/paragraph_index.h"

/// Gives the headings of the document their levels, of which the sections are made.
///
/// Titles that count on, or look alike, stand level. Of two others one ranks higher by its number, else by
/// its look, else by its place. No level is skipped on the way down: who finds the way by headings would take
/// it for a missed heading.
///
/// The look of title, which was known by its place above all text, says nothing of other headings. It may be
/// null.
void SetHeadingLevels(const zqParagraphIndex& index, const zqPGData* title, zqCSO& document);
