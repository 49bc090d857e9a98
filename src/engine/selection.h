#pragma once
#include "engine/script.h"
#include "model/cso.h"
#include "model/obj_iter.h"

/// Calls take with each object that the clauses select from one candidate: the candidate itself when it is of
/// the "on" kinds, else what lies below it, in document order. take answers whether to go on; false when it
/// did not.
///
/// Groups narrow their objects by this, and knowledge sources choose theirs.
template <class Take>
bool zqSelect(zqCSO& candidate, const zqScriptQual_tag& q, Take&& take) {
  if (!candidate.IsOfType(q.on, q.onAspect)) {
    zqObjBag_It<zqCSO> below(candidate, q.on, q.onAspect, q.containing, q.containingAspect, q.except,
                             q.exceptAspect, q.exceptContaining, q.exceptContainingAspect);
    while (zqCSO* object = below++) {
      if (!take(*object)) return false;
    }
    return true;
  }
  if (q.HasContaining() && !candidate.HasDescendentsOfType(q.containing, zqAnyDepth, q.containingAspect))
    return true;
  for (zqCSO* up = &candidate; up; up = up->Parent()) {
    if (up->IsOfType(q.except, q.exceptAspect) &&
        (!q.HasExceptContaining() ||
         up->HasDescendentsOfType(q.exceptContaining, zqAnyDepth, q.exceptContainingAspect))) {
      return true;
    }
  }
  return take(candidate);
}
