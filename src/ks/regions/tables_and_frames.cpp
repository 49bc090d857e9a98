#include <algorithm>

#include "ks/regions/find_regions.h"
#include "ks/regions/region_candidate.h"
#include "model/container.h"
#include "model/obj_iter.h"

// What "Find Frames" has found before.

int16_t zqFindRegions::ExtractTables(zqCSO* page) {
  zqObjBag_It<zqCSO> tables(*page, zqTypeTable, zqTypeArtifact);
  while (zqCSO* table = tables++) {
    zqTxtLnSelector selector;
    selector.rectToCheck = *table->GetRect(zqPathVisible);
    selector.checkMode = 10;
    selector.skipTableLines = false;
    if (!selector.rectToCheck.IsValid()) continue;
    zqRegCandidate* candidate;
    if (MakeRegAndPutInList(page, m_tableList.get(), selector, &candidate, true) != zqStatusOK)
      return m_status;
    candidate->cso = table;
    uint16_t form = 0;
    if (static_cast<zqContainer*>(table)->IsAForm(10, &form)) candidate->formConf = form;
    MarkHeaderFooter(*candidate);
  }
  // One by one: tables that overlap share lines.
  m_tableLineCount = static_cast<int32_t>(
      std::count_if(m_lines.begin(), m_lines.end(), [](const zqTxtLn& line) { return line.tableNumb >= 0; }));
  return m_status;
}
