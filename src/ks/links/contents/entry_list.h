#pragma once
#include "ks/links/contents/toc_page.h"

// Rows were read one by one. These functions join those that are one entry, and drop those that are none.

namespace links {

/// An entry without page number goes into the next one, when that has the number and the same font.
void MergeTocItems(zqTocPage& page);
/// Drops what stands above the heading "Contents".
void DeleteFalseTocItems(zqTocPage& page);
/// Drops what has no page number below the last entry that has one, if most have: headings and lists of the
/// text that begins there are numbered, too.
void DeleteItemsOfText(zqTocPage& page);
/// In columns: drops a first entry without page number that stands far from the second.
void DeleteMultiColFalseTocItems(zqTocPage& page);
/// For the outline: joins the last titles that run over two rows, and drops numbered entries without a page.
void FilterOut(zqTocPage& page);

/// Whether two names are those of one typeface in one weight.
bool BeSameFontFamily(const Text& a, const Text& b);

}  // namespace links
