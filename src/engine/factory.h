#pragma once
#include <cstdint>
#include <memory>
#include <span>

#include "engine/ks.h"

/// A knowledge source that scripts may name: its display name, and how one is made.
struct zqKSMaker {
  const char* name;
  std::unique_ptr<zqKS> (*make)(uint32_t onMask, uint32_t exceptMask);
};

template <class Source>
std::unique_ptr<zqKS> zqMakeKS(uint32_t onMask, uint32_t exceptMask) {
  return std::make_unique<Source>(onMask, exceptMask);
}

/// Where the engine finds knowledge sources by name. It knows none itself: they lie above it, in one table
/// (ks/catalogue.cpp), which whoever starts the engine hands over first. Tests add tables of their own.
class zqKSFactory {
 public:
  /// The table must outlive the factory's use. Adding it again changes nothing.
  static void Add(std::span<const zqKSMaker> table);
  static void Remove(std::span<const zqKSMaker> table);
  /// Null for a name that no table has, letter for letter.
  static std::unique_ptr<zqKS> Make(const char* name, uint32_t onMask, uint32_t exceptMask);
};
