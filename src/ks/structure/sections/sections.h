#pragma once
#include "ks/structure/headings/paragraph_index.h"

/// Gives each heading of the outline its level, and a container with all up to the next heading of its rank:
/// "Part" for the highest, "Sect" below. Lines of one heading are joined: the index no longer knows them.
/// Answers a status.
int16_t PlaceUnderStruct(const zqParagraphIndex& index, const zqDblList& headings, zqCSO& document);

/// A list or a table of contents, or an entry of one: it has no room for a section.
bool HoldsOnlyItems(zqCSO& object);

/// Dissolves the new sections and the captions that have lost their text, or hold only running heads and
/// feet: those leave the structure when it is saved.
void DropEmptyContainers(zqCSO& document);

/// A running foot that is heard, for the sake of its link, comes before the title at the end of its page, not
/// between that and its text.
void PlaceAsides(zqCSO& document);

/// Who goes from heading to heading hears titles: the fields in front of the words of one come before it, and
/// those behind them after it. Only a field amid the words stays.
void PartFieldsFromTitles(const zqParagraphIndex& index, zqCSO& document);
