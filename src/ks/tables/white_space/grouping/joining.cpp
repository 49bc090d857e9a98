#include "ks/tables/white_space/grouping/joining.h"

#include "ks/common/tree_tools.h"
#include "ks/tables/white_space/grouping/boundaries.h"
#include "ks/tables/white_space/layout_match.h"
#include "ks/tables/white_space/regions.h"
#include "ks/tables/white_space/segments.h"
#include "ks/text/listings/program_text.h"

namespace wst {
namespace {

bool AreOneTable(zqPageRules& rules, zqCSO& upper, zqCSO& lower) {
  constexpr int32_t kWidestGap = 100, kSameWidth = 50, kSameEdge = 1;  // units
  if (IsListing(upper) || IsListing(lower)) return false;
  const zqRect a = PlaceOf(upper), b = PlaceOf(lower);
  return b.top - a.bottom <= kWidestGap && Apart(a.Width(), b.Width()) <= kSameWidth &&
         rules.AcrossOthogonal(a.bottom, b.top, true) &&
         ShareEdgeOrMiddle(GetSegsInRegion(upper).x, GetSegsInRegion(lower).x, kSameEdge);
}

/// Its column lines, that is; those between its rows are needed still.
void InvalidateAllBeams(zqPageRules& rules, const zqRect& table) {
  for (zqBeam* beam : rules.Touching(table.XProj(), false))
    if (Holds(table, beam->rect)) beam->disabled = true;
}

void ExtendAllVertBeams(zqPageRules& rules, const zqRect& table) {
  for (zqBeam* beam : rules.Within(table, table.XProj(), false))
    if (beam->rect.top == table.top) beam->rect.bottom = std::max(beam->rect.bottom, table.bottom);
}

bool ReDoConsecutiveTables(zqWSTPage& page, zqCSO& upper, zqCSO& lower) {
  constexpr int32_t kBorder = 2;  // units
  if (!AreOneTable(page.rules, upper, lower)) return false;
  const zqRect a = PlaceOf(upper), b = PlaceOf(lower);
  const zqRect both = Enclosing(a, b);
  PlaceContainer(upper, both);
  ChangeHorzOthogonalBeamType(page.rules, a.bottom - kBorder, b.top + kBorder);
  InvalidateAllBeams(page.rules, b);
  ExtendAllVertBeams(page.rules, both);
  zqCSO* const heir[] = {&upper};
  return Dissolve(page, lower, heir);
}

}  // namespace

void CombineConsecutiveTables(zqWSTPage& page) {
  std::vector<zqCSO*> tables = page.objects.Blocks(zqTypeTable);
  for (size_t i = 0; i < tables.size() && tables[i]->Next();) {
    zqCSO* next = tables[i]->Next();
    if (next->IsOfType(zqTypeTable) && ReDoConsecutiveTables(page, *tables[i], *next)) {
      std::erase(tables, next);
      if (i > 0) --i;  // the joined table may now fit the one before
    } else {
      ++i;
    }
  }
}

}  // namespace wst
