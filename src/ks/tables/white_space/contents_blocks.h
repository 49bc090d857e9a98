#pragma once
#include "ks/tables/white_space/table_page.h"

namespace wst {

/// Cuts contents out of the regions that hold them: contents in columns, each of which is read to its end,
/// and those amid other text, as below the summary of a paper. They are known by the numbers of the pages,
/// which rise down a column and go on in the next one. An index, whose entries have several pages, stays
/// whole.
void SeparateContents(zqWSTPage& page);

}  // namespace wst
