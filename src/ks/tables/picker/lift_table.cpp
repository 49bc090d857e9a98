#include "ks/tables/picker/lift_table.h"

#include <algorithm>
#include <memory>
#include <unordered_set>

#include "ks/common/tree_tools.h"
#include "ks/tables/picker/pick.h"
#include "ks/tables/table_content.h"
#include "model/table.h"

namespace {

constexpr char kKeeper[] = "Table From Coords";

/// A table and its ancestors while they are out of the tree.
struct LiftedTable {
  struct Step {
    std::unique_ptr<zqCSO> object;
    zqCSO* parent;
    zqCSO* before;  ///< its sibling; null when it was the first
  };
  std::vector<Step> steps;  ///< from the table up to the page's kid
  std::unordered_set<const zqCSO*> kids;
};

}  // namespace

zqGetTableFromCoords::zqGetTableFromCoords(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_process = zqProcessEachLayer;
  m_changes[zqModifyMoved] = zqTypeTable;
}

bool zqGetTableFromCoords::Process(zqCSO* page) {
  const std::optional<zqTablePick> pick = zqTablePick::Read(*this, *page);
  if (!pick) return SetError(zqStatusNoObject);
  const std::vector<zqTable*> tables = TablesUnder(*page);
  const auto picked = std::ranges::find_if(
      tables, [&](zqTable* table) { return VisibleRectOf(*table).IsPointIn(pick->point); });
  if (picked == tables.end()) return SetError(zqStatusNoObject);

  for (zqCSO* kid : zqAllKids(**picked)) {
    const bool isSection =
        zqIsTagged(*kid, "THead") || zqIsTagged(*kid, "TBody") || zqIsTagged(*kid, "TFoot");
    if (isSection && !zqDissolve(kid, true)) return SetError(zqStatusNoMemory);
  }

  auto* lifted = new LiftedTable;
  if (!SetKeeper(zqKeeperPage, kKeeper, lifted, zqOwned)) return SetError(zqStatusNoMemory);
  for (const zqCSO* kid : zqAllKids(**picked)) lifted->kids.insert(kid);
  if (!zqMoveKids(**picked, *page)) return SetError(zqStatusNoMemory);
  for (zqCSO *object = *picked, *parent; object != page; object = parent) {
    parent = object->Parent();
    zqCSO* before = object->Prev(true);
    if (!object->Remove()) return SetError(zqStatusNoMemory);
    lifted->steps.push_back({std::unique_ptr<zqCSO>(object), parent, before});
  }
  return true;
}

zqSetTableFromCoords::zqSetTableFromCoords(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_process = zqProcessEachLayer;
  m_changes[zqModifyMoved] = zqTypeTable;
}

bool zqSetTableFromCoords::Process(zqCSO* page) {
  auto* lifted = static_cast<LiftedTable*>(GetKeeper(zqKeeperPage, kKeeper));
  if (!lifted || lifted->steps.empty()) return SetError(zqStatusNoObject);
  zqCSO& table = *lifted->steps.front().object;
  for (; !lifted->steps.empty(); lifted->steps.pop_back()) {
    LiftedTable::Step& step = lifted->steps.back();
    zqCSO* object = step.object.get();
    if (!(step.before ? step.before->InsertAfter(object) : step.parent->Prepend(object)))
      return SetError(zqStatusNoMemory);
    static_cast<void>(step.object.release());
  }

  const zqRect rect = VisibleRectOf(table);
  for (zqCSO* kid : zqAllKids(*page)) {
    const bool liesInIt = kid->IsOfType(zqAnyLeaf | zqTypeTextLine) && rect.Contains(VisibleRectOf(*kid), 50);
    if ((lifted->kids.contains(kid) || liesInIt) && !table.Append(kid)) return SetError(zqStatusNoMemory);
  }
  page->SetCreate(false, true, zqAllTypes);
  table.SetCreate(true, false, zqAllTypes);
  return true;
}
