/*
 * Puts the artifacts of a freshly loaded page back under their elements, using the page's entry in
 * the restore tree. Each artifact carries an ID that leads to two neighbouring items of that
 * entry, its parent and its position. It needs the page's elements and marked content to be loaded
 * already, and it uses up the notes: IDs and entry are removed.
 */
#include <unordered_map>

#include "bridge/element_map.h"
#include "bridge/page_loader.h"
#include "bridge/parent_tree.h"
#include "bridge/struct_kids.h"
#include "foundation/ping.h"
#include "host/atoms.h"
#include "host/object_read.h"
#include "model/page_element.h"

using namespace SL_Atoms;

// An artifact that is written out of the structure leaves a note of where it stood: the element above it, and
// what came before it there. The next load of the page puts it back.

void PageLoader::RestorePageArtifacts() {
  ObxObj root, tree, places;
  if (m_load.artifacts.empty() || !HostStructTreeGetRoot(HostPageGetDoc(m_load.page), &root) ||
      !PDSTreeRootGetRestoreTree(root, &tree, false) ||
      !PDSRestoreTreeGetEntryForPage(tree, m_load.pageIndex, &places))
    return;

  std::unordered_map<int32_t, VylNode*> markedContent;
  for (const auto& [marked, owner] : m_load.markedContent)
    markedContent.emplace(PDSMCGetMCID(marked->m_element->m_element), marked);
  const auto numbered = [&](int32_t mcid) {
    const auto found = markedContent.find(mcid);
    return found != markedContent.end() ? found->second : nullptr;
  };

  VylNode* previous = nullptr;
  for (VylNode* const artifact : m_load.artifacts) {
    // Moves on even for an artifact that is skipped below, so "before" is the one just ahead in
    // the list, placed or not.
    VylNode* const before = std::exchange(previous, artifact);
    zqIterCB::Ping(false);
    ObxObj properties;
    const int32_t id = PDEArtifactGetID(artifact->m_element->m_element);
    // The position stands at id + 1, so the last index is no valid ID: with 6 items, 0 to 4 pass.
    if (id < 0 || id >= hostArrayLength(places) - 1) continue;
    const ObxObj parent = HostArrayGet(places, id);
    const ObxObj position = HostArrayGet(places, id + 1);

    // An integer is a marked-content ID, a real number means the artifact just before, and a
    // dictionary is an element. A marked-content reference is a dictionary too and must be tested
    // first. Whatever is not found leaves null.
    VylNode* anchor = nullptr;
    if (hostIs(position, kHostInteger))
      anchor = numbered(HostObjGetInteger(position));
    else if (hostIs(position, kHostReal))
      anchor = before;
    else if (ObxObjIsPDSMCR(position))
      anchor = numbered(PDSMCRGetMCID(position));
    else if (hostIs(position, kHostDict))
      anchor = m_load.elements->ElementIsKnown(position);

    // Removed even if no parent turns up, since the entry it points into is deleted at the end.
    if (HostContainerGetDict(artifact->m_element->m_element, &properties, nullptr))
      HostDictRemove(properties, ID_K);
    VylNode* const above = hostIs(parent, kHostDict) ? m_load.elements->ElementIsKnown(parent) : nullptr;
    if (above == nullptr) continue;
    // InsertAfterKid needs an anchor among the parent's own kids; one that now stands elsewhere
    // counts as none, and the artifact goes to the front.
    if (anchor != nullptr && anchor->m_parent == above)
      above->InsertAfterKid(anchor, artifact);
    else
      above->AddToFront(artifact);
  }
  PDSRestoreTreeDeleteEntryForPage(tree, m_load.pageIndex);
}
