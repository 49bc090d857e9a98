#pragma once
#include <set>
#include <vector>

#include "ks/structure/headings/paragraph_index.h"

/// Which of the headings, in the order of reading, are titles of slides; none where the document is read on
/// paper. A slide has one title, and all are level: one was shrunk to fit, another set larger as it stands
/// alone.
std::set<const zqPGData*> FindSlideTitles(const zqParagraphIndex& index, const zqRect& sheet,
                                          const std::vector<const zqPGData*>& headings);

/// Slots of what is set like those titles, on slides without one: whatever it says, it is their title.
std::vector<uint32_t> FindLeftOutTitles(const zqParagraphIndex& index, const zqRect& sheet,
                                        const std::set<const zqPGData*>& titles);

/// Slots of the titles of slides on which nothing looks like a heading: what most of them begin with, in one
/// face and at one place.
std::vector<uint32_t> FindTitlesByPlace(const zqParagraphIndex& index, const zqRect& sheet);
