/*
 * Looks in each region for a drawn rectangle or graphic that holds some rows while the others keep
 * clear of it, and cuts the region at its top and bottom. Rows are weighed only against others of
 * their region, and the first object that passes decides. An unset rectangle means no cut.
 */
#include "ks/tables/white_space/framed_rows.h"

#include <algorithm>

#include "ks/tables/white_space/regions.h"
#include "ks/tables/white_space/segments.h"
#include "ks/tables/white_space/tables_below.h"

namespace wst {
namespace {

constexpr uint32_t kFrame = zqTypeRect | zqTypeGraphic;

// The blank must be exceeded: if it is 40 and the frame ends at 500, text from 540 is too near,
// from 541 beyond.
bool IsBeyond(const zqRect& frame, const zqRect& text, int32_t blank) {
  return text.top - frame.bottom > blank || frame.top - text.bottom > blank;
}

}  // namespace

zqRect FrameOfSome(zqWSTPage& page, const zqLineMatrix& rows) {
  zqRect all;
  for (const zqWSTLine& row : rows) Grow(all, row.bounds);
  if (rows.empty()) return {};
  // The heads of a table may have a frame, too, but not above a title and other heads.
  const bool haveHeads = BeginWithTitleAndNames(std::span(rows).subspan(1));
  for (zqCSO* frame : page.objects.Overlapping(all, kFrame)) {
    const zqRect place = PlaceOf(*frame);
    const auto isFramed = [&](const zqWSTLine& row) { return place.Contains(row.bounds, 100); };
    const auto isBeyond = [&](const zqWSTLine& row) { return IsBeyond(place, row.bounds, row.height); };
    // One framed row is enough only if it comes first and the rows after it begin with a title and
    // names.
    const int32_t fewest = haveHeads && isFramed(rows.front()) ? 1 : 2;
    // A single row across the edge, or nearer than its own height, rules the frame out.
    if (std::ranges::all_of(rows, [&](const auto& row) { return isFramed(row) || isBeyond(row); }) &&
        std::ranges::count_if(rows, isFramed) >= fewest &&
        std::ranges::any_of(rows, [&](const auto& row) { return isFramed(row) && HasCells(row); }) &&
        std::ranges::any_of(rows, [&](const auto& row) { return isBeyond(row) && HasCells(row); }))
      return place;
  }
  return {};
}

void SeparateFramedRows(zqWSTPage& page) {
  for (zqCSO* region : page.objects.Blocks(zqTypeRegion)) {
    const zqRect frame = FrameOfSome(page, CollectTextLines(UprightLines(*region)));
    if (!frame.IsValid()) continue;
    SplitOffText(page, *region, frame.top, true);
    SplitOffText(page, *region, frame.bottom, false);
  }
}

}  // namespace wst
