#pragma once
#include "ks/structure/headings/paragraph_index.h"

/// Holds the headings against the table of contents, whose entries are zqTocStructure. One that an entry
/// names is confirmed; one that only the contents know is added; an advertisement that looks like none of
/// them is deleted. Answers a status.
int16_t VerifyByTOC(const zqParagraphIndex& index, const zqDblList& contents, zqDblList& headings);

/// Whether the title of a contents entry names a heading: one holds the other, and is at most twice as long.
bool CompareLabels(const zqTmpStr<char>& entry, const zqTmpStr<char>& heading);
