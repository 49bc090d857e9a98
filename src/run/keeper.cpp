/*
 * Stores named items in one list and finds them by name and by the bits of an index word. Set and
 * NewList insist on exactly one scope bit, while lookups accept partial indexes and FreeAll takes
 * a mask that may join several scopes.
 */
#include "run/keeper.h"

#include <bit>
#include <cstring>

namespace {
constexpr std::uint32_t kScopes = 0x0F000000;
constexpr std::uint32_t kProcessTypes = 0xF0000000;
constexpr std::uint32_t kLoops = 0x00FFFFFF;
}  // namespace

bool zqKeeper::Set(std::uint32_t index, const char* name, zqPayload payload, zqOwnerType owner) {
  if (std::popcount(index & kScopes) != 1) return false;
  return m_items.Add(index, name, payload, owner);
}

zqListElement* zqKeeper::Find(std::uint32_t index, const char* name) const {
  if (name == nullptr) return nullptr;
  for (zqListElement* e = m_items.Head(); e != nullptr; e = e->Next()) {
    const std::uint32_t have = e->Numeric();
    if ((have & index) != index || std::strcmp(e->String(), name) != 0) continue;
    // The bit test above is too weak for loop numbers: the bits of loop 1 are all contained in 3.
    if ((index & kProcessTypes) != 0 && (have & kLoops) != (index & kLoops)) continue;
    return e;
  }
  return nullptr;
}

void* zqKeeper::Get(std::uint32_t index, const char* name) const {
  const zqListElement* e = Find(index, name);
  return e != nullptr ? e->Private() : nullptr;
}

bool zqKeeper::NewList(std::uint32_t index, const char* name, zqList*& list) {
  // The scope is checked before the list is made, because Set turns down a wrong one without
  // taking over the payload.
  list = std::popcount(index & kScopes) == 1 ? new zqList : nullptr;
  if (list != nullptr && !Set(index, name, list, zqOwned)) list = nullptr;  // refused: destroyed by the store
  return list != nullptr;
}

bool zqKeeper::Free(std::uint32_t index, const char* name, bool mustExist) {
  zqListElement* e = Find(index, name);
  return e != nullptr ? m_items.Delete(e) : !mustExist;
}

bool zqKeeper::FreeAll(std::uint32_t mask, const char* except) {
  for (zqListElement* e = m_items.Head(); e != nullptr;) {
    // Fetched first, since Delete ends the element.
    zqListElement* next = e->Next();
    if ((e->Numeric() & mask) != 0 && (except == nullptr || std::strcmp(e->String(), except) != 0)) {
      if (!m_items.Delete(e)) return false;
    }
    e = next;
  }
  return true;
}
