#pragma once
#include <cstdint>
#include <functional>
#include <optional>

#include "ks/tables/white_space/grouping/boundaries.h"
#include "ks/tables/white_space/grouping/columned_regions.h"

class zqRegion;

// A table that stands close to the text above and below it comes in one region with that text.
namespace wst {

/// Looks for a run of rows with more wide gaps than the region has as a whole, and makes their table. True
/// when there was one: the region has then been cut up, and is gone.
bool MakeInnerTable(zqWSTPage& page, zqCSO& region, const zqLineMatrix& matrix, int32_t gapCount,
                    int32_t minLineHeight, zqRegionTestState& state);

/// Some rows of a region that are a table.
struct zqInnerTable {
  zqTextBlock text;
  OneDSet columns;
  bool rowsAreKnown = false;  ///< as its text has them, not to be looked for
};
/// Makes it a table, with the headings that stand right above, and regions of the text above and below. The
/// region is then gone.
void CutOutTable(zqWSTPage& page, zqCSO& region, zqInnerTable inner, int32_t minLineHeight);
/// Finds the rows of a table and lays the separators between them and its columns.
void RuleTable(zqWSTPage& page, const zqLineMatrix& matrix, zqTableLayout table);
/// Does so with all that are found in the regions of the page. What stands above and below one may hold more.
void CutOutTables(zqWSTPage& page, const std::function<std::optional<zqInnerTable>(zqCSO&)>& findIn);

/// Replaces a region by one with this rectangle, and by those for what lies above top and below bottom; 0 is
/// the region's own edge. Answers the new one, null when the tree refuses.
zqRegion* SplitRegion(zqWSTPage& page, zqCSO& region, const zqRect& rect, int32_t top, int32_t bottom);

}  // namespace wst
