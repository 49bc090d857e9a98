/*
 * Collects the deeper drawings of each table before moving them together, so none moves while they
 * are still being walked.
 */
#include "ks/structure/order/fix_folioset.h"

#include "model/obj_iter.h"
#include "model/obj_list.h"

zqFixFolioset::zqFixFolioset(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_changes[zqModifyMoved] = zqAnyDrawing;
}

bool zqFixFolioset::Process(zqCSO* object) {
  zqObjBag_It<zqCSO> tables(*object, zqTypeTable);
  while (zqCSO* table = tables++) {
    zqObjList<zqCSO> inside;
    zqObjBag_It<zqCSO> drawings(*table, zqAnyDrawing);
    while (zqCSO* drawing = drawings++) {
      // A direct child of the table stays where it is.
      if (drawing->Parent() != table) inside.add(*drawing);
    }
    // A failed move ends the pass without undoing earlier tables.
    if (!inside.MoveBefore(table->FirstKid())) return false;
  }
  return true;
}
