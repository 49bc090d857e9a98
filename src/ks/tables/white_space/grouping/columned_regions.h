#pragma once
#include <cstdint>
#include <optional>

#include "ks/tables/white_space/line_matrix.h"
#include "ks/tables/white_space/table_page.h"

namespace wst {

/// What the test of a region leaves to those of the next ones on the page.
struct zqRegionTestState {
  bool previous = false;  ///< the region before stood in columns
  // Once set, these stay.
  bool manyShortRules = false;  ///< many cells are underlined, as the sums of an account are
  bool dashFramed = false;      ///< a table was found between two typed rules
};

/// A region whose text stands in columns.
struct zqColumnedRegion {
  OneDSet columns;
  int32_t minLineHeight = kUnmeasured;
};

/// Whether a region may be a table, or a slice of one. When only some of its rows are, their table is made at
/// once and the answer is no; the region is then gone.
std::optional<zqColumnedRegion> IsWSRegion(zqWSTPage& page, zqCSO& region, zqRegionTestState& state);

/// What parts the text of a page from its running head and foot, in units.
inline constexpr int32_t kPageBlockGap = 300;
/// The rows of a region, joined where less than four lines and leastGap lie between them.
OneDSet BlocksOfRows(zqCSO& region, int32_t minLineHeight, int32_t leastGap);
/// Whether it is the last of the page, and has swallowed the footer.
bool BeLastRegion(zqCSO& region, int32_t minLineHeight);
/// Whether it is the first, and has swallowed the running head.
bool BeFirstRegion(const zqWSTPage& page, zqCSO& region, int32_t minLineHeight);

}  // namespace wst
