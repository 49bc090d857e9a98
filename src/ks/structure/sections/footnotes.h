#pragma once
#include "ks/structure/headings/paragraph_index.h"

/// Moves each footnote behind the text of the section that refers to it, as far as that stands on the page of
/// the note; without sections, behind the text of the page. So a listener meets it before the next heading,
/// and is never called to another page: where a list goes on there, the note stands right behind the text
/// that refers to it. The lists are those of the keepers "FootNoteRefData" and "FootNoteDefData".
void PlaceFootnotes(const zqParagraphIndex& index, const zqList& references, const zqList& notes);
