#pragma once
#include <cstdint>
#include <vector>

#include "model/link_records.h"

// From the numbers that were read on single pages to the numbering of the document.

namespace links {

/// The numbers that count in step with their pages, by page. The longest such row is believed first, and what
/// disagrees with it between its first and its last page is dropped. So is a lone number that other pages
/// have too.
std::vector<const zqLink*> RemoveBadPages(std::vector<zqLink*> numbers);

/// Numbers for the pages that have none: counted back from the next number as far as 1, and on from the last
/// one. A page between two rows gets one of each.
std::vector<zqLink> AddMissingPages(const std::vector<const zqLink*>& numbers, int32_t pageCount);

/// The ranges in which the pages are numbered; none when no page has a number.
std::vector<zqPageLabel> ProcessPageLabels(const std::vector<zqLink*>& numbers, int32_t pageCount);

}  // namespace links
