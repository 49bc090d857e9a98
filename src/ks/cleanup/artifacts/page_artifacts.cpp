/*
 * Tells which page edges a background comes near, and finds or makes the artifact of a given kind
 * at the head of a page.
 */
#include "ks/cleanup/artifacts/page_artifacts.h"

#include "ks/common/tree_tools.h"

uint32_t zqEdgesReached(const zqRect& background, const zqRect& page) {
  constexpr int64_t kClose = 150;  // a quarter of an inch
  uint32_t edges = zqDirNone;
  // With the page's top at 0, a background from 149 still reaches it and one from 150 does not.
  if (background.top - kClose < page.top) edges |= zqDirTop;
  if (background.bottom + kClose > page.bottom) edges |= zqDirBottom;
  if (background.left - kClose < page.left) edges |= zqDirLeft;
  if (background.right + kClose > page.right) edges |= zqDirRight;
  return edges;
}

zqArtifact* zqLeadingArtifact(zqCSO& page, zqArtType kind) {
  zqCSO* kid = page.FirstKid();
  for (; kid != nullptr && kid->IsOfType(zqTypeArtifact); kid = kid->Next()) {
    if (static_cast<zqArtifact*>(kid)->m_kind == kind) return static_cast<zqArtifact*>(kid);
  }
  // The walk stopped at the first kid that is no artifact, so the new one still belongs to the
  // leading group.
  return kid != nullptr ? zqPlace(zqNewArtifact(kind), *kid, &zqCSO::InsertBefore)
                        : zqPlace(zqNewArtifact(kind), page, &zqCSO::Append);
}
