#pragma once
#include "host/objects.h"
#include "host/structure.h"
#include "host/support.h"

/// Whether content hangs below a tag, or nobody can tell before long.
template <class Call>
bool hostHoldsContent(const Call& call, ObxObj element, int& steps) {
  const HostAtom tag = call(HostAtomFromString)("StructElem");
  const std::int32_t count = call(HostStructElemGetNumKids)(element);
  for (std::int32_t i = 0; i < count; ++i) {
    ObxObj kid{};
    const HostAtom kind = call(HostStructElemGetKid)(element, i, &kid, nullptr, nullptr);
    if (--steps < 0 || (kind != kHostNoAtom && kind != tag) ||
        (kind == tag && hostHoldsContent(call, kid, steps)))
      return true;
  }
  return false;
}

/// Whether the catalog says that there are tags. The plug-in and the host both ask: `call`
/// gives what to call for an operation.
template <class Call>
bool hostSaysTagged(const Call& call, HostDoc document) {
  const ObxObj catalog = call(HostObjDocGetRoot)(call(HostDocGetObjDoc)(document)),
               info = call(HostDictGet)(catalog, call(HostAtomFromString)("MarkInfo"));
  if (call(HostObjGetType)(info) != kHostDict) return false;
  const ObxObj marked = call(HostDictGet)(info, call(HostAtomFromString)("Marked"));
  return call(HostObjGetType)(marked) == kHostBoolean && call(HostObjGetBoolean)(marked) != 0;
}

/// Whether there are any. Some programs only say so, or write an empty tree.
template <class Call>
bool hostHasTags(const Call& call, HostDoc document) {
  ObxObj root{};
  if (call(HostStructTreeGetRoot)(document, &root) == 0) return false;
  int steps = 1000;
  const std::int32_t count = call(HostStructTreeRootGetNumKids)(root);
  for (std::int32_t i = 0; i < count; ++i) {
    ObxObj kid{};
    call(HostStructTreeRootGetKid)(root, i, &kid);
    if (hostHoldsContent(call, kid, steps)) return true;
  }
  return false;
}

// The same for the plug-in.
inline constexpr auto kHostCall = [](const auto& operation) -> const auto& { return operation; };
inline bool hostSaysTagged(HostDoc document) { return hostSaysTagged(kHostCall, document); }
inline bool hostHasTags(HostDoc document) { return hostHasTags(kHostCall, document); }
