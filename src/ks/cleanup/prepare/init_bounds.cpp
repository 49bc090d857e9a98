/*
 * Calculates boundaries from the inside out: the page's direct kids, then the cells of its tables,
 * and last the page itself.
 */
#include "ks/cleanup/prepare/init_bounds.h"

#include "ks/common/tree_tools.h"
#include "model/table.h"

zqInitBounds::zqInitBounds(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_process = zqProcessEachLayer;
  m_changes[zqModifyContainer] = zqAnyContainer;
  SetProcessingOption(zqRunOnUserProperties | zqRunOnDifficult);
}

bool zqInitBounds::Process(zqCSO* page) {
  for (zqCSO* kid = page->FirstKid(); kid != nullptr; kid = kid->Next())
    kid->CalculateBounds(true, zqDefaultShift);
  if (RecognitionMode() != zqModeTableCells) {
    bool cellBounds = false;
    GetParameter("Calculate Cell Bounds", cellBounds);
    for (zqCSO* object : zqCollect(*page, zqTypeTable)) {
      auto& table = static_cast<zqTable&>(*object);
      // Cell bounds need the indices, so they are set only where numbering succeeded and the
      // parameter asks for them.
      if (table.SetCellIndices() && cellBounds) table.SetCellBounds();
    }
  }
  page->CalculateBounds(false, zqDefaultShift);
  return true;
}
