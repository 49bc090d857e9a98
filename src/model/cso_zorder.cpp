// Which objects are painted over and under an object, and whether a move keeps that order.

#include <algorithm>
#include <utility>

#include "model/cso.h"
#include "model/walk.h"

// --- The list

void zqZOrderList::BuildIndex() {
  // Up to 64 partners a linear search does. Beyond that positions are looked up by partner, in a
  // multimap because a partner may be listed more than once.
  constexpr std::size_t kLong = 64;
  if (m_index != nullptr || m_partners.size() <= kLong) return;
  m_index = std::make_unique<std::unordered_multimap<const zqCSO*, uint32_t>>();
  for (uint32_t i = 0; i < m_partners.size(); ++i) m_index->emplace(m_partners[i], i);
}

// Must run while the slot still holds its old partner, which is the key. Of several entries for
// that partner only the one for this position goes.
void zqZOrderList::Forget(uint32_t i) {
  if (m_index == nullptr) return;
  const auto [begin, end] = m_index->equal_range(m_partners[i]);
  m_index->erase(std::find_if(begin, end, [i](const auto& entry) { return entry.second == i; }));
}

// Appends when i is the size, otherwise overwrites. The entry of an overwritten slot has to be
// forgotten beforehand, or the index keeps a stale position.
void zqZOrderList::Put(uint32_t i, zqCSO* partner) {
  if (i == m_partners.size()) {
    m_partners.push_back(partner);
  } else {
    m_partners[i] = partner;
  }
  if (m_index != nullptr) m_index->emplace(partner, i);
}

// Covering partners fill the first m_covering slots and the others follow. Adding covering C to [A
// B | x y] moves x to the end and gives [A B C | y x], so order inside a group is not kept.
void zqZOrderList::Add(zqCSO* partner, bool covering) {
  BuildIndex();
  if (covering) {
    const uint32_t i = m_covering++;
    if (i < Size()) {
      zqCSO* moved = m_partners[i];
      Forget(i);
      Put(Size(), moved);
    }
    Put(i, partner);
  } else {
    Put(Size(), partner);
  }
}

int32_t zqZOrderList::Find(const zqCSO* partner) const {
  if (m_index != nullptr) {
    const auto [begin, end] = m_index->equal_range(partner);
    // Equal keys come in no set order, so the lowest position is picked, as the linear search
    // would do.
    const auto first =
        std::min_element(begin, end, [](const auto& a, const auto& b) { return a.second < b.second; });
    return first != end ? static_cast<int32_t>(first->second) : -1;
  }
  const auto found = std::find(m_partners.begin(), m_partners.end(), partner);
  return found != m_partners.end() ? static_cast<int32_t>(found - m_partners.begin()) : -1;
}

// Removes one entry and fills the gap without shifting the rest. Taking A from [A B C | x y] first
// moves C into its slot, then y into the slot C left: [C B | y x].
bool zqZOrderList::Remove(const zqCSO* partner) {
  const int32_t found = Find(partner);
  if (found < 0) return false;
  auto i = static_cast<uint32_t>(found);
  Forget(i);
  if (i < m_covering) {
    const uint32_t last = --m_covering;
    if (i != last) {
      zqCSO* moved = m_partners[last];
      Forget(last);
      Put(i, moved);
      // The gap is now at the end of the covering part, where the last partner of all may go.
      i = last;
    }
  }
  const uint32_t last = Size() - 1;
  if (i != last) {
    zqCSO* moved = m_partners[last];
    Forget(last);
    Put(i, moved);
  }
  m_partners.pop_back();
  return true;
}

// Also resets the covering count, so a caller that needs it must read it first.
std::vector<zqCSO*> zqZOrderList::Take() {
  m_covering = 0;
  m_index.reset();
  return std::exchange(m_partners, {});
}

// The first covering entries of partners must be the covering ones. The old index is dropped
// because BuildIndex leaves an existing one alone.
void zqZOrderList::Set(std::vector<zqCSO*> partners, uint32_t covering) {
  m_index.reset();
  m_partners = std::move(partners);
  m_covering = covering;
  BuildIndex();
}

// --- Relations

bool zqCSO::AddZOrderObjects(zqCSO& upper, zqCSO& lower) {
  // Each relation is kept on both sides: list false holds the objects above, list true those
  // below. Changing one side alone would leave the other with a stale pointer.
  return lower.AddZOrderObject(upper, false) && upper.AddZOrderObject(lower, true);
}

bool zqCSO::RemoveZOrderObjects(zqCSO& upper, zqCSO& lower) {
  return lower.RemoveZOrderObject(upper, false) && upper.RemoveZOrderObject(lower, true);
}

bool zqCSO::AddZOrderObject(zqCSO& object, bool list) {
  // It is the upper object of the pair that covers: this one when the list holds what lies below,
  // the partner otherwise.
  m_zOrder.Edit()[list].Add(&object, list ? IsCoveringObject() : object.IsCoveringObject());
  return true;
}

bool zqCSO::RemoveZOrderObject(zqCSO& object, bool list) {
  return m_zOrder.IsMade() && m_zOrder.Edit()[list].Remove(&object);
}

bool zqCSO::AllocateZOrderList(uint32_t n, bool list) {
  m_zOrder.Edit()[list].Reserve(n);
  return true;
}

void zqCSO::FreeZOrderList(bool list) {
  if (!m_zOrder.IsMade()) return;
  // Each partner drops this object from its opposite list, which keeps the relation two-sided.
  for (zqCSO* partner : m_zOrder.Edit()[list].Take()) partner->RemoveZOrderObject(*this, !list);
}

bool zqCSO::CopyZOrder(const zqCSO& other, bool list) {
  // Without this test the next step would empty the very list that is to be copied.
  if (&other == this) return true;
  FreeZOrderList(list);
  if (!other.m_zOrder.IsMade()) return true;
  std::vector<zqCSO*> partners;
  for (uint32_t i = 0; i < other.SizeZOrderList(false, list); ++i)
    partners.push_back(other.GetZOrderObject(i, list));
  for (zqCSO* partner : partners) partner->AddZOrderObject(*this, !list);
  // The partners were gathered in the other object's order, so its covering count still marks the
  // right ones.
  m_zOrder.Edit()[list].Set(std::move(partners), other.SizeZOrderList(true, list));
  return true;
}

bool zqCSO::CopyZOrders(const zqCSO& other) { return CopyZOrder(other, false) && CopyZOrder(other, true); }

// Drops partners whose visible outline no longer meets this one's. True means that something was
// dropped and that every dropped partner had this object listed.
bool zqCSO::RecalcZOrder(bool list) {
  if (!m_zOrder.IsMade()) return false;
  // Read before Take, which sets it to 0.
  const uint32_t covering = m_zOrder.Get()[list].NumCovering();
  const std::vector<zqCSO*> partners = m_zOrder.Edit()[list].Take();
  std::vector<zqCSO*> kept;
  uint32_t keptCovering = 0;
  bool known = true;
  for (uint32_t i = 0; i < partners.size(); ++i) {
    if (*partners[i]->GetOutline(zqPathVisible) & *GetOutline(zqPathVisible)) {
      kept.push_back(partners[i]);
      keptCovering += i < covering;
    } else {
      // The call stands before the && so that it runs for each partner, even after one has failed.
      known = partners[i]->RemoveZOrderObject(*this, !list) && known;
    }
  }
  const bool dropped = kept.size() < partners.size();
  m_zOrder.Edit()[list].Set(std::move(kept), keptCovering);
  return dropped && known;
}

bool zqCSO::RecalcZOrders() {
  // Both results are taken first, so the second list is brought up to date whatever the first
  // returns.
  const bool over = RecalcZOrder(false);
  const bool under = RecalcZOrder(true);
  return over && under;
}

bool zqCSO::IsInZOrder(const zqCSO& object, bool coveringOnly, bool list) const {
  const int32_t i = m_zOrder.Get()[list].Find(&object);
  // Covering partners come first, so a position below their number is enough to tell one.
  return i >= 0 && (!coveringOnly || i < static_cast<int32_t>(m_zOrder.Get()[list].NumCovering()));
}

// --- Whether the order holds

bool zqCSO::IsValidZOrder(const zqCSO* within, bool onlyWithin) const {
  // Later in the tree means painted over. For the object and all below it, no upper partner may
  // come earlier and no lower one later; onlyWithin limits this to partners inside the given tree.
  const auto counts = [=](const zqCSO* partner) { return !onlyWithin || partner->IsInTree(within); };
  zqTreeWalk walk(this);
  for (const zqCSO* object = this; object != nullptr; object = walk.Next()) {
    for (uint32_t i = 0; i < object->SizeZOrderList(false, false); ++i) {
      const zqCSO* over = object->GetZOrderObject(i, false);
      if (counts(over) && over->Compare(*object) < 0) return false;
    }
    for (uint32_t i = 0; i < object->SizeZOrderList(false, true); ++i) {
      const zqCSO* under = object->GetZOrderObject(i, true);
      if (counts(under) && object->Compare(*under) < 0) return false;
    }
  }
  return true;
}

// Tests the partners as if the object stood at the anchor: upper ones must come after the anchor
// and lower ones before it. Partners inside the moved tree travel along and pass. Unless strict, a
// partner already on the wrong side of the moved object passes too, since the move does not break
// that order.
bool zqCSO::CompZOrderOK(const zqCSO* moved, const zqCSO* anchor, bool strict, bool checkInside) const {
  if (checkInside && !IsValidZOrder(true)) return false;
  zqTreeWalk walk(this);
  for (const zqCSO* object = this; object != nullptr; object = walk.Next()) {
    for (uint32_t i = 0; i < object->SizeZOrderList(false, false); ++i) {
      const zqCSO* over = object->GetZOrderObject(i, false);
      const bool fine =
          over->IsInTree(moved) || anchor->Compare(*over) < 0 || (!strict && moved->Compare(*over) >= 0);
      if (!fine) return false;
    }
    for (uint32_t i = 0; i < object->SizeZOrderList(false, true); ++i) {
      const zqCSO* under = object->GetZOrderObject(i, true);
      const bool fine =
          under->IsInTree(moved) || under->Compare(*anchor) < 0 || (!strict && under->Compare(*moved) >= 0);
      if (!fine) return false;
    }
  }
  return true;
}

namespace {
// The place is judged by a leaf: the target itself, or else its last or first one. A target
// without leaves has nothing to compare with, so any move passes.
bool PlacementOK(const zqCSO& target, const zqCSO* moved, bool last, bool strict, bool checkInside) {
  const zqCSO* anchor = target.IsOfType(zqAnyLeaf) ? &target
                        : last                     ? target.LastDescendentOfType(zqAnyLeaf)
                                                   : target.FirstDescendentOfType(zqAnyLeaf);
  return anchor == nullptr || moved->CompZOrderOK(moved, anchor, strict, checkInside);
}
}  // namespace

bool zqCSO::InsertBeforeZOrderOK(const zqCSO* moved, bool strict, bool checkInside) const {
  return PlacementOK(*this, moved, false, strict, checkInside);
}
bool zqCSO::InsertAfterZOrderOK(const zqCSO* moved, bool strict, bool checkInside) const {
  return PlacementOK(*this, moved, true, strict, checkInside);
}
// A place at the start of the target meets the same first leaf as one before it, so both get the
// same answer; likewise for the end and after.
bool zqCSO::PrependZOrderOK(const zqCSO* moved, bool strict, bool checkInside) const {
  return PlacementOK(*this, moved, false, strict, checkInside);
}
bool zqCSO::AppendZOrderOK(const zqCSO* moved, bool strict, bool checkInside) const {
  return PlacementOK(*this, moved, true, strict, checkInside);
}
