#pragma once
#include <span>
#include <vector>

#include "ks/regions/layout_memory/layout_record.h"

struct pageEnvGroup;

/// A running head is a band of text that stands apart from the body, at the same height on several pages.
///
/// Compares consecutive pages in pairs, notes in each how sure its head (or foot) is and where it stands, and
/// answers the patterns that they form: every page, or every other one. A page of which nothing is known is
/// null.
std::vector<zqPagePattern> FindRunningHeads(std::span<pageEnvGroup* const> pages, int32_t firstPage,
                                            bool header);
