/*
 * Climbs to the enclosing root and spies there, failing without one.
 */
#include "ks/text/spy.h"

#include "model/cso.h"

bool zqSpyKS::Initialize(zqCSO* root) {
  while (root != nullptr && !root->IsOfType(zqAnyRoot)) root = root->Parent();
  return root != nullptr && CallSpy(root);
}
