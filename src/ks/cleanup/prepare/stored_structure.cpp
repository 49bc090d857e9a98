#include "ks/cleanup/prepare/stored_structure.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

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

/// What is to go to each place of content, by its serial number.
using ContentMap = std::unordered_map<int32_t, std::vector<zqCSO*>>;

bool HoldsContent(const zqCSO& element) {
  const std::vector<zqCSO*> kids = zqAllKids(element);
  return std::any_of(kids.begin(), kids.end(), [](const zqCSO* kid) {
    return kid->m_nodeKind == VylNodeInline || kid->m_nodeKind == VylNodeContent ||
           kid->m_nodeKind == VylNodeObjRef;
  });
}

bool StoreKids(zqCSO& page, StructureTree& places) {
  const std::vector<zqCSO*> objects = zqCollectAll(page, zqAllTypes);
  for (zqCSO* object : objects) places.push_back({object->m_origSerial, object->Parent(), nullptr});
  for (zqCSO* object : objects) {
    if (!object->IsOfType(zqAnyGrouping) && !page.Append(object)) return false;
  }
  for (size_t i = 0; i < objects.size(); ++i) {
    if (!objects[i]->IsOfType(zqAnyGrouping)) continue;
    if (!objects[i]->Remove()) return false;
    places[i].container.reset(objects[i]);
  }
  return true;
}

ContentMap MapContent(const zqCSO& page, const StructureTree& places) {
  std::unordered_set<int32_t> untagged;
  for (const Place& place : places) {
    if (place.parent == &page) untagged.insert(place.serial);
  }
  ContentMap content;
  std::vector<zqCSO*> leadingForms;
  std::vector<zqCSO*>*first = nullptr, *latest = nullptr;  // the lists of tagged content
  for (zqCSO* object : zqCollectAll(page, zqAnyLeaf | zqTypeContainer)) {
    if (object->IsOfType(zqAnyLeaf)) {
      std::vector<zqCSO*>& same = content[object->m_origSerial];
      same.push_back(object);
      if (!untagged.contains(object->m_origSerial)) latest = &same;
      if (first == nullptr) first = latest;
    } else if (zqIsTagged(*object, "Form")) {
      (latest != nullptr ? *latest : leadingForms).push_back(object);
    }
  }
  if (first != nullptr) first->insert(first->end(), leadingForms.begin(), leadingForms.end());
  return content;
}

bool RetrieveLeaf(zqCSO& parent, zqCSO& object) {
  if (object.IsOfType(zqTypeContainer)) {
    // Marked content can hold no structure element.
    zqCSO* home = &parent;
    for (zqCSO* up = home; up->Parent() != nullptr; up = up->Parent()) {
      if (up->m_nodeKind == VylNodeInline) home = up->Parent();
    }
    return home->Append(&object);
  }
  for (zqCSO* kid = parent.LastKid(true); kid != nullptr; kid = kid->Prev(true)) {
    if (kid->IsOfType(zqTypeContainer) || kid->SerialNumberCompare(object) < 0)
      return kid->InsertAfter(&object);
  }
  return parent.Append(&object);
}

bool RetrieveKids(StructureTree& places, ContentMap content) {
  for (Place& place : places) {
    if (place.container != nullptr) {
      if (!place.parent->Append(place.container.get())) return false;
      static_cast<void>(place.container.release());
    } else if (const auto found = content.extract(place.serial)) {
      for (zqCSO* object : found.mapped()) {
        if (!RetrieveLeaf(*place.parent, *object)) return false;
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
  if (!RemoveSEs(page) || !ReorderKids(page) || !SaveTaggedAnnots(page)) return false;
  page->SetTempUnsLong(0, true);
  auto places = std::make_unique<StructureTree>();
  return StoreKids(*page, *places) &&
         SetKeeper(zqKeeperPage, kStructureTreeKeeper, places.release(), zqOwned);
}

bool zqStoreStructData::RemoveSEs(zqCSO* page) {
  const std::vector<zqCSO*> objects = zqCollectAll(*page, zqAnyGrouping);
  return std::all_of(objects.rbegin(), objects.rend(), [](zqCSO* object) {
    return object->m_nodeKind != VylNodeStruct || HoldsContent(*object) || zqDissolve(object, true);
  });
}

bool zqStoreStructData::ReorderKids(zqCSO* page) {
  std::vector<zqCSO*> kids = zqAllKids(*page);
  std::stable_sort(kids.begin(), kids.end(),
                   [](const zqCSO* a, const zqCSO* b) { return a->SerialNumberCompare(*b) < 0; });
  return std::all_of(kids.begin(), kids.end(), [page](zqCSO* kid) { return page->Append(kid); });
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
  const std::vector<zqCSO*> lines = zqCollectAll(*page, zqTypeTextLine);
  if (!RetrieveKids(*places, MapContent(*page, *places))) return false;
  // What no place has claimed stays where its line was.
  for (zqCSO* line : lines) {
    if (!zqDissolve(line, true)) return false;
  }
  RestorePageOrder(page);  // the page is whole without it
  if (RecognitionMode() == zqModeOrderFields) return true;
  for (zqCSO* kid : zqAllKids(*page)) {
    if (kid->IsOfType(zqTypeAnnot) && !zqCSO::Delete(kid, true)) return false;
  }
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
