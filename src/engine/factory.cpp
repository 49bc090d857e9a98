#include "engine/factory.h"

#include <algorithm>
#include <new>
#include <string_view>
#include <vector>

namespace {

std::vector<std::span<const zqKSMaker>> g_tables;

auto Find(std::span<const zqKSMaker> table) {
  return std::find_if(g_tables.begin(), g_tables.end(),
                      [&](const auto& t) { return t.data() == table.data(); });
}

}  // namespace

void zqKSFactory::Add(std::span<const zqKSMaker> table) {
  if (Find(table) == g_tables.end()) g_tables.push_back(table);
}

void zqKSFactory::Remove(std::span<const zqKSMaker> table) {
  const auto found = Find(table);
  if (found != g_tables.end()) g_tables.erase(found);
}

std::unique_ptr<zqKS> zqKSFactory::Make(const char* name, uint32_t onMask, uint32_t exceptMask) {
  if (name == nullptr) return nullptr;
  for (const auto& table : g_tables) {
    for (const zqKSMaker& maker : table) {
      if (std::string_view(maker.name) != name) continue;
      try {
        return maker.make(onMask, exceptMask);
      } catch (const std::bad_alloc&) {
        return nullptr;
      }
    }
  }
  return nullptr;
}
