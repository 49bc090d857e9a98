/*
 * Merges regions that stand next to each other into one when their lines, taken together, form the
 * columns of one table. Regions holding diagrams or crossing graphics are dropped first. Each
 * round gathers the neighbours of the first region left, tests their combined lines, and cuts the
 * page anew around the joint rectangle.
 */
#include "ks/tables/white_space/finder/steps.h"

#include "ks/common/texts_beside.h"
#include "ks/tables/white_space/exact_columns.h"
#include "ks/tables/white_space/line_matrix.h"
#include "ks/tables/white_space/regions.h"
#include "ks/tables/white_space/segments.h"

namespace wst {
namespace {

using Regions = std::vector<zqCSO*>;

/// The regions that stand beside each other, from one on.
Regions SideBySide(std::span<zqCSO* const> regions, zqCSO& first) {
  Regions found{&first};
  zqRect all = PlaceOf(first);
  for (zqCSO* region : regions) {
    const zqRect own = PlaceOf(*region);
    // Tested against the rectangle grown so far, in a single pass, so the result depends on the
    // order of the regions.
    if (region == &first || !Overlap(own.YProj(), all.YProj()) || Overlap(own.XProj(), all.XProj())) continue;
    found.push_back(region);
    all.Enclose(own);
  }
  return found;
}

bool AreColumnsOfSheet(const Regions& regions) {
  const zqTextBlock text = MapHist(regions);
  const int32_t gap = ClosestColumns(text);
  const OneDSet columns = CombineSegments(Covered(text.xHist), gap);
  if (!AreWrittenRowByRow(text.matrix)) return false;
  if (HasExactColumns(text.matrix, columns, gap)) return true;
  // Comes after the test of the whole text, so running text rules out only the weaker proof by a
  // single block.
  if (std::ranges::any_of(regions, [](zqCSO* region) { return IsRunningText(UprightLines(*region)); }))
    return false;

  // Above or below a table with all these columns may stand a list of names and values, which has fewer.
  const auto isParted = [](const zqWSTLine& above, const zqWSTLine& below) {
    return below.bounds.top - above.bounds.bottom > std::min(above.height, below.height);
  };
  for (auto from = text.matrix.begin(), to = from; from != text.matrix.end(); from = to) {
    to = std::adjacent_find(from, text.matrix.end(), isParted);
    // The search stops at the line above the gap, which still belongs to this block.
    if (to != text.matrix.end()) ++to;
    const zqLineMatrix block(from, to);
    const OneDSet own = CombineSegments(Covered(MapHistFromLineArray(block)), gap);
    if (own.Count() == columns.Count() && HasExactColumns(block, own, gap)) return true;
  }
  return false;
}

}  // namespace

void JoinColumnsOfSheets(zqWSTPage& page) {
  Regions regions = page.objects.Blocks(zqTypeRegion);
  std::erase_if(regions, [&](zqCSO* region) {
    return UprightLines(*region).empty() || region->HasDescendentsOfType(zqAnyDiagram) ||
           IntersectGraphic(page, *region);
  });
  while (!regions.empty()) {
    const Regions columns = SideBySide(regions, *regions.front());
    const bool joins = columns.size() > 1 && AreColumnsOfSheet(columns);
    // The first region leaves in every round, so the loop ends; after a failed test its neighbours
    // stay to be tried without it.
    std::erase_if(regions, [&](zqCSO* region) {
      return region == columns.front() || (joins && std::ranges::find(columns, region) != columns.end());
    });
    if (!joins) continue;
    zqRect place;
    for (zqCSO* column : columns) Grow(place, PlaceOf(*column));
    if (OverlapWithOthers(page, place, columns)) continue;
    CutUp(page, columns, std::span(&place, 1));
  }
}

}  // namespace wst
