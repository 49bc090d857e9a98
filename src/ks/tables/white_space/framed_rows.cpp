#include "ks/tables/white_space/framed_rows.h"

#include "ks/tables/white_space/regions.h"
#include "ks/tables/white_space/segments.h"
#include "ks/tables/white_space/tables_below.h"

namespace wst {
namespace {

constexpr uint32_t kFrame = zqTypeRect | zqTypeGraphic;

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
    int32_t framed = 0, beyond = 0, framedCells = 0, cellsBeyond = 0;
    for (const zqWSTLine& row : rows) {
      const bool isFramed = place.Contains(row.bounds, 100),
                 isBeyond = IsBeyond(place, row.bounds, row.height);
      framed += isFramed;
      beyond += isBeyond;
      framedCells += isFramed && HasCells(row);
      cellsBeyond += isBeyond && HasCells(row);
    }
    const int32_t fewest = haveHeads && place.Contains(rows.front().bounds, 100) ? 1 : 2;
    if (framed >= fewest && framed + beyond == std::ssize(rows) && framedCells > 0 && cellsBeyond > 0)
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
