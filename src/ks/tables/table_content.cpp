/*
 * Lists the objects of a page's tree by kind, and cuts beams loose from drawings that are no
 * longer in it. Each list is gathered in full before it is returned, so callers loop over plain
 * pointers and not over a live walk.
 */
#include "ks/tables/table_content.h"

#include <unordered_set>

#include "ks/cleanup/ruling_lines/beam.h"
#include "ks/common/tree_tools.h"
#include "model/obj_iter.h"
#include "model/table.h"
#include "model/table_cell.h"
#include "model/walk.h"

std::vector<zqCSO*> ObjectsUnder(zqCSO& root, uint32_t kinds, uint32_t parentKinds) {
  std::vector<zqCSO*> found;
  zqObjBag_It<zqCSO> walk(root, kinds);
  while (zqCSO* object = walk++)
    if (object->Parent()->IsOfType(parentKinds)) found.push_back(object);
  return found;
}

std::vector<zqTable*> TablesUnder(zqCSO& root) { return zqCollect<zqTable>(root, zqTypeTable); }
std::vector<zqTableRow*> RowsUnder(zqCSO& root) { return zqCollect<zqTableRow>(root, zqTypeTableRow); }
std::vector<zqTableCell*> CellsUnder(zqCSO& root) { return zqCollect<zqTableCell>(root, zqTypeTableCell); }

void ForgetDeletedOwners(zqCSO& page, const zqList* beams) {
  if (!beams) return;
  // Owners are only looked up here by address and never followed, since one may point to a drawing
  // already deleted.
  std::unordered_set<const zqCSO*> drawings;
  zqTreeWalk walk(&page, zqAnyDepth, true);
  while (const zqCSO* object = walk.Next())
    if (object->IsOfType(zqAnyDrawing)) drawings.insert(object);
  for (zqBeam& beam : BeamsOf(beams))
    if (!drawings.contains(beam.owner)) beam.owner = nullptr;
}
