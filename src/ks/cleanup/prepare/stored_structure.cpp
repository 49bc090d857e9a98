#include "ks/cleanup/prepare/stored_structure.h"

#include <algorithm>
#include <unordered_map>

#include "ks/common/object_kinds.h"
#include "ks/common/tree_tools.h"
#include "model/annot.h"
#include "run/keeper_names.h"
#include "run/session.h"

namespace {

constexpr const char* kStructureTreeKeeper = "Structure Tree";

/// An object that the page had, where it stood. The places are listed in document order.
struct Place {
  int32_t serial = 0;                ///< the pieces of a cut keep it
  zqCSO* parent = nullptr;           ///< the page, or the container of an earlier place
  std::unique_ptr<zqCSO> container;  ///< none for content, which stays in the tree
};
using StructureTree = std::vector<Place>;

bool InPaintingOrder(const zqCSO* a, const zqCSO* b) { return a->SerialNumberCompare(*b) < 0; }

bool StoreKids(zqCSO& page, StructureTree& places) {
  const std::vector<zqCSO*> objects = zqCollectAll(page, zqAllTypes);
  for (zqCSO* object : objects) places.push_back({object->m_origSerial, object->Parent(), nullptr});
  std::vector<zqCSO*> content = objects;
  std::erase_if(content, [](const zqCSO* object) { return object->IsOfType(zqAnyGrouping); });
  std::ranges::stable_sort(content, InPaintingOrder);
  for (zqCSO* object : content) {
    if (!page.Append(object)) return false;
  }
  for (size_t i = 0; i < objects.size(); ++i) {
    if (!objects[i]->IsOfType(zqAnyGrouping)) continue;
    if (!objects[i]->Remove()) return false;
    places[i].container.reset(objects[i]);
  }
  return true;
}

bool RetrieveKids(zqCSO& page, StructureTree& places) {
  std::unordered_map<int32_t, std::vector<zqCSO*>> content;  // with the pieces that it was cut into
  for (zqCSO* object : zqCollectAll(page, zqAnyLeaf)) content[object->m_origSerial].push_back(object);
  for (Place& place : places) {
    if (place.container != nullptr) {
      if (!place.parent->Append(place.container.get())) return false;
      static_cast<void>(place.container.release());
    } else if (auto found = content.extract(place.serial)) {
      std::ranges::stable_sort(found.mapped(), InPaintingOrder);
      for (zqCSO* object : found.mapped()) {
        if (!place.parent->Append(object)) return false;
      }
    }
  }
  return true;
}

}  // namespace

// --- Before the search

zqStoreStructData::zqStoreStructData(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_changes[zqModifyMoved] = zqAnyGrouping;
  SetProcessingOption(zqRunOnUserProperties | zqRunOnDifficult);
}

bool zqStoreStructData::Process(zqCSO* page) {
  if (m_session == nullptr) return SetError(zqStatusNoObject);
  if ((m_session->m_process.m_status & zqStateTagged) == 0) return true;
  if (!SaveTaggedAnnots(page)) return false;
  page->SetTempUnsLong(0, true);
  auto places = std::make_unique<StructureTree>();
  return StoreKids(*page, *places) &&
         SetKeeper(zqKeeperPage, kStructureTreeKeeper, places.release(), zqOwned);
}

bool zqStoreStructData::SaveTaggedAnnots(zqCSO* page) {
  zqList* tagged = nullptr;
  if (!NewKeeperList(zqKeeperPage, kTaggedAnnotsKeeper, tagged)) return false;
  for (zqCSO* object : zqCollectAll(*page, zqTypeAnnot)) {
    zqCSO* form = object->GetMy(zqTypeContainer);
    while (form != nullptr && !zqIsTagged(*form, "Form")) form = form->GetMy(zqTypeContainer);
    auto* const annot = static_cast<zqAnnot*>(object);
    if (form != nullptr &&
        !tagged->Append(static_cast<uint32_t>(annot->m_objectNumber), nullptr, annot, zqNotOwned))
      return false;
  }
  return true;
}

// --- After it

zqRetrieveStructData::zqRetrieveStructData(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_changes[zqModifyMoved] = zqAnyGrouping;
  SetProcessingOption(zqRunOnUserProperties | zqRunOnDifficult);
}

bool zqRetrieveStructData::Process(zqCSO* page) {
  auto* const places = static_cast<StructureTree*>(GetKeeper(zqKeeperPage, kStructureTreeKeeper));
  if (places == nullptr) return true;
  const std::vector<zqCSO*> groupings = zqCollectAll(*page, zqAnyGrouping);
  if (!RetrieveKids(*page, *places)) return false;
  for (auto group = groupings.rbegin(); group != groupings.rend(); ++group) {
    // What no place has claimed stays where its line was.
    const bool goes = (*group)->IsOfType(zqTypeTextLine) || (*group)->FirstKid(true) == nullptr;
    if (goes && !zqDissolve(*group, true)) return false;
  }
  RestorePageOrder(page);  // the page is whole without it
  return true;
}

bool zqRetrieveStructData::RestorePageOrder(zqCSO* page) {
  std::vector<zqContainer*> holders;
  for (zqCSO* kid : zqAllKids(*page)) {
    auto* before = dynamic_cast<zqCSO*>(kid->m_prevContent);
    if (before == nullptr || !before->IsInTree(page) || before->IsInTree(kid)) continue;
    // Behind marked content, not in it: its actual text would stand for this as well.
    while (before->Parent()->m_nodeKind == VylNodeInline) before = before->Parent();
    if (zqIsTagged(*before->Parent(), "PlaceHolder")) {
      if (!before->InsertAfter(kid)) return false;
      continue;
    }
    zqContainer* const holder = zqPlace(zqNewContainer("PlaceHolder"), *before, &zqCSO::InsertAfter);
    if (holder == nullptr || !holder->Append(kid)) return false;
    holder->m_nodeKind = VylNodePlaceholder;
    holders.push_back(holder);
  }
  for (zqContainer* holder : holders) holder->CalculateBounds(false, zqDefaultShift);
  return true;
}
