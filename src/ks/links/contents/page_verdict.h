#pragma once
#include "ks/links/contents/toc_page.h"

// Whether a page is one of a table of contents.

namespace links {

/// Whether enough rows in the middle half of the page end in a page number. Sets dotLeaders.
bool PreCheckPageLayout(zqTocPage& page, bool& arabicNumbers);

/// Whether a third of the lower rows begin with a number such as 2.1.
bool PreCheckTocID(const zqTocPage& page);
/// Whether half of the lines do, in their order. Adds a link without target for each.
bool CheckTOCFormat(zqTocPage& page);

/// Drops the first entries that end in a year, such as "Annual Report 2025", if the next one has a lower
/// number: they are titles above the contents, which count up.
void DropYearsOfTitles(zqTocPage& page);

/// The last word, when the links are read: whether there are enough, and their numbers rise. Less is asked of
/// a page that is known to look like contents.
bool IsTOC(const zqTocPage& page, bool known);

/// Whether most rows begin with the same word, as those of a list of figures do.
bool IsRepeatLabel(const zqTocPage& page);

}  // namespace links
