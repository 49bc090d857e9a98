#pragma once
#include "ks/links/contents/toc_page.h"

namespace links {

/// Reads the rows of the page. One that ends in a page number gives a link and an entry; one that has only an
/// identifier gives an entry without link. Answers how many numbers were followed by a comma and another one.
int32_t PickUpNumber(zqTocPage& page);

}  // namespace links
