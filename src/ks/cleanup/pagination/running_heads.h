#pragma once
#include <span>
#include <vector>

#include "ks/regions/layout_memory/layout_record.h"

struct pageEnvGroup;

/// Where region finding may expect a running head: a band of text that stands apart from the body, at the
/// same height on several pages. "Evaluate Environment" asks for it while pages are read; what leaves the
/// text is decided later, by "Find Pagination Artifacts".
///
/// Compares consecutive pages in pairs, notes in each how sure its head (or foot) is and where it stands, and
/// answers the patterns that they form: every page, or every other one. A page of which nothing is known is
/// null.
std::vector<zqPagePattern> FindRunningHeads(std::span<pageEnvGroup* const> pages, int32_t firstPage,
                                            bool header);
