#include "ks/tables/white_space/framed_rows.h"

#include "ks/tables/white_space/regions.h"
#include "ks/tables/white_space/segments.h"
#include "ks/tables/white_space/tables_below.h"

namespace wst {
namespace {

constexpr uint32_t kFrame = zqTypeRect | zqTypeGraphic;
constexpr int32_t kFewestRows = 2;  // the heads of a table may have a frame, too

bool IsBeyond(const zqRect& frame, const zqRect& text, int32_t blank) {
  return text.top - frame.bottom > blank || frame.top - text.bottom > blank;
}

}  // namespace

zqRect FrameOfSome(zqWSTPage& page, const zqLineMatrix& rows) {
  zqRect all;
  for (const zqWSTLine& row : rows) Grow(all, row.bounds);
  if (rows.empty()) return {};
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
    if (framed >= kFewestRows && framed + beyond == std::ssize(rows) && framedCells > 0 && cellsBeyond > 0)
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
