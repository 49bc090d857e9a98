#pragma once
#include "ks/structure/headings/paragraph_index.h"

/// Gives the footnotes the rest that stands at the foot of the next page. The index no longer knows those
/// paragraphs afterwards. Answers a status.
int16_t CompleteNotes(const zqParagraphIndex& index);

/// Gives the items of lists the rest of their sentence that the end of a column or page has cut off. The
/// index no longer knows those paragraphs afterwards. Answers a status.
int16_t CompleteItems(const zqParagraphIndex& index);

/// Joins the paragraphs that the end of a column or page has cut, also where a box or a table stands between
/// the two: the first takes over the second, and each piece becomes a "ParagraphSpan". The index no longer
/// knows the paragraphs afterwards. Answers a status.
int16_t CombineParagraphs(const zqParagraphIndex& index, zqCSO& document);
