#pragma once
#include <vector>

#include "model/link_records.h"

// From the entries of all contents pages, a flat list of zqTocStructure in reading order, to an outline.

namespace links {

/// Gives each entry the first page that has its number printed on it.
void MapPageNumber(const zqDblList& raw, const std::vector<zqLink*>& numbers);
/// The same where an entry cites only a part of the number: 12 for 3-12.
void MapPageNumberCJK(const zqDblList& raw, const std::vector<zqLink*>& numbers);
/// Whether pages and entries agree in the use of such numbers.
bool BothPageNumDashFormatCJK(const zqDblList& raw, const std::vector<zqLink*>& numbers);

/// Deletes the lists of figures and tables that follow the contents: their page numbers start again from the
/// front, and run evenly down the page.
void DelFigTblItems(zqDblList& raw);

/// Moves the entries into a tree: those in the largest font first, each group of a smaller one under the
/// entry before it. Entries without a font size stay behind.
void DoTocStructure(zqDblList& raw, zqDblList& root);

}  // namespace links
