#pragma once
#include "ks/structure/headings/paragraph_index.h"

/// Holds the outline of headings against the table of contents, whose entries are zqTocStructure. A heading
/// that an entry names is confirmed and moves to the entry's rank; one that only the contents know is added;
/// those that are not confirmed and larger than their confirmed neighbours are deleted. Answers a status.
int16_t VerifyByTOC(const zqParagraphIndex& index, zqDblList& contents, zqDblList& headings);

/// Whether the title of a contents entry names a heading: one holds the other, and is at most twice as long.
bool CompareLabels(const zqTmpStr<char>& entry, const zqTmpStr<char>& heading);
