#include "ks/tables/table_content.h"

#include <unordered_set>

#include "ks/cleanup/ruling_lines/beam.h"
#include "model/obj_iter.h"
#include "model/table.h"
#include "model/table_cell.h"
#include "model/walk.h"

namespace {

template <class T>
std::vector<T*> AllUnder(zqCSO& root, zqCSOType kind) {
  std::vector<T*> found;
  zqObjBag_It<zqCSO> walk(root, kind);
  while (zqCSO* object = walk++) found.push_back(static_cast<T*>(object));
  return found;
}

}  // namespace

void PlaceContainer(zqCSO& container, const zqRect& rect) {
  container.SetRect(rect, zqPathBoth);
  container.SetOutline(rect, zqPathBoth);
}

std::vector<zqCSO*> ObjectsUnder(zqCSO& root, uint32_t kinds, uint32_t parentKinds) {
  std::vector<zqCSO*> found;
  zqObjBag_It<zqCSO> walk(root, kinds);
  while (zqCSO* object = walk++)
    if (object->Parent()->IsOfType(parentKinds)) found.push_back(object);
  return found;
}

std::vector<zqTable*> TablesUnder(zqCSO& root) { return AllUnder<zqTable>(root, zqTypeTable); }
std::vector<zqTableRow*> RowsUnder(zqCSO& root) { return AllUnder<zqTableRow>(root, zqTypeTableRow); }
std::vector<zqTableCell*> CellsUnder(zqCSO& root) { return AllUnder<zqTableCell>(root, zqTypeTableCell); }

void ForgetDeletedOwners(zqCSO& page, const zqList* beams) {
  if (!beams) return;
  std::unordered_set<const zqCSO*> drawings;
  zqTreeWalk walk(&page, zqAnyDepth, true);
  while (const zqCSO* object = walk.Next())
    if (object->IsOfType(zqAnyDrawing)) drawings.insert(object);
  for (zqBeam& beam : BeamsOf(beams))
    if (!drawings.contains(beam.owner)) beam.owner = nullptr;
}

zqPlacedObjects::zqPlacedObjects(std::vector<zqCSO*> objects) : m_objects(std::move(objects)) {
  std::erase_if(m_objects, [](zqCSO* object) { return !VisibleRectOf(*object).IsValid(); });
  for (int32_t i = 0; i < std::ssize(m_objects); ++i) m_index.Add(i, VisibleRectOf(*m_objects[i]));
}

std::vector<zqCSO*> zqPlacedObjects::In(const zqRect& area, int32_t percent) const {
  std::vector<zqCSO*> found;
  if (!area.IsValid()) return found;
  for (const int32_t i : m_index.Near(area))
    if (area.Contains(VisibleRectOf(*m_objects[i]), percent)) found.push_back(m_objects[i]);
  return found;
}
