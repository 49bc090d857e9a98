#include "ks/tables/white_space/side_by_side/blocks_beside.h"

#include <array>

#include "ks/tables/white_space/regions.h"
#include "ks/tables/white_space/side_by_side/bands.h"

namespace wst {

void SeparateNotesBesideRows(zqWSTPage& page) {
  for (zqCSO* table : page.objects.Tables()) {
    const zqRect above = PlaceOf(*table);
    for (zqCSO* region : page.objects.Blocks(zqTypeRegion)) {
      Block rows, notes;
      for (zqTextLine* line : UprightLines(*region)) {
        Block& block = Holds(above.XProj(), PlaceOf(*line).XProj()) ? rows : notes;
        block.lines.push_back(line);
        Grow(block.place, PlaceOf(*line));
      }
      if (rows.lines.empty() || notes.lines.empty()) continue;
      const int32_t line = PlaceOf(*rows.lines.front()).Height();
      if (rows.place.top < above.bottom || rows.place.top - above.bottom >= line ||
          notes.place.left - above.right <= kFarthestLines * line || !rows.HasRows())
        continue;
      const std::vector<zqCSO*> parts = CutUp(page, *region, std::array{rows.place, notes.place});
      // What stands beside the table is no longer read between its rows.
      if (!parts.empty() && parts.front()->Prev() != table) table->InsertAfter(parts.front());
      page.objects.Changed();
    }
  }
}

}  // namespace wst
