/*
 * Links zqKS to the state of its session and makes its basic changes to the object tree.
 * Parameters and keepers are looked up in the session's process data; without a session the
 * lookups answer null or false. Artifacts are built by moving objects under a new node, and GiveUp
 * takes back a move that failed. Objects taken off a page in the form passes wait in a global page
 * keeper until RetrieveKidsFromPage appends them to a page, so the removal has to come first.
 * Compressed groups below a root are packed or unpacked by kind.
 */
#include "engine/ks.h"
#include "model/artifact.h"
#include "model/compressed.h"
#include "model/obj_iter.h"
#include "model/obj_list.h"
#include "model/text_run.h"
#include "run/keeper_names.h"
#include "run/session.h"

// --- Parameters and keepers

bool zqKS::GetParameter(const char* name, int32_t& value) const {
  return m_session != nullptr && m_session->m_process.GetParameter(name, value);
}

bool zqKS::GetParameter(const char* name, bool& flag) const {
  return m_session != nullptr && m_session->m_process.GetParameter(name, flag);
}

int32_t zqKS::GetZOrderMode() const {
  int32_t mode = 0;
  GetParameter("Z Order Processing Mode", mode);
  // Modes 1 to 3 pass through and everything else becomes 3: a stored 2 stays 2, while a 7, or the
  // 0 left when there is no session, gives 3.
  return mode >= 1 && mode <= 3 ? mode : 3;
}

// The slot depends on both the type and m_process. The caller gets an untyped pointer and must
// cast it to what was stored under that name.
void* zqKS::GetKeeper(zqKeeperType type, const char* name) const {
  if (m_session == nullptr) return nullptr;
  return m_session->m_process.m_keeper.Get(zqProcessSession::KeeperIndex(type, m_process), name);
}

bool zqKS::SetKeeper(zqKeeperType type, const char* name, zqPayload payload, zqOwnerType owner) {
  return m_session != nullptr && m_session->m_process.m_keeper.Set(
                                     zqProcessSession::KeeperIndex(type, m_process), name, payload, owner);
}

bool zqKS::NewKeeperList(zqKeeperType type, const char* name, zqList*& list) {
  return m_session != nullptr &&
         m_session->m_process.m_keeper.NewList(zqProcessSession::KeeperIndex(type, m_process), name, list);
}

bool zqKS::FreeKeeper(zqKeeperType type, const char* name, bool mustExist) {
  return m_session != nullptr &&
         m_session->m_process.m_keeper.Free(zqProcessSession::KeeperIndex(type, m_process), name, mustExist);
}

// Takes the session from zqSession, not from m_session, so it needs no zqKS object; IsListed
// relies on that.
void* zqKS::GetGlobalKeeper(zqKeeperType type, const char* name) {
  const zqSessionData* session = zqSession::GetSessionData();
  if (session == nullptr) return nullptr;
  return session->m_process.m_keeper.Get(zqProcessSession::GlobalKeeperIndex(type), name);
}

bool zqKS::SetGlobalKeeper(zqKeeperType type, const char* name, zqPayload payload, zqOwnerType owner) {
  zqSessionData* session = zqSession::GetSessionData();
  return session != nullptr &&
         session->m_process.m_keeper.Set(zqProcessSession::GlobalKeeperIndex(type), name, payload, owner);
}

bool zqKS::NewGlobalKeeperList(zqKeeperType type, const char* name, zqList*& list) {
  zqSessionData* session = zqSession::GetSessionData();
  return session != nullptr &&
         session->m_process.m_keeper.NewList(zqProcessSession::GlobalKeeperIndex(type), name, list);
}

bool zqKS::FreeKeepers(uint32_t scopes) {
  return m_session != nullptr && m_session->m_process.m_keeper.FreeAll(scopes);
}

// --- Artifacts

void zqKS::SetConfidence(zqContainer& container, uint16_t value) { container.SetConfidence(value, Name()); }

namespace {

/// Undoes an artifact that could not be filled: what is in it already takes its place.
std::nullptr_t GiveUp(zqArtifact* artifact) {
  // Each kid goes directly in front of the artifact, behind those moved before it, so a, b, c keep
  // their order. If one cannot be moved, the artifact is left standing with the kids it still
  // holds.
  while (zqCSO* kid = artifact->FirstKid(true)) {
    if (!artifact->InsertBefore(kid)) return nullptr;
  }
  zqCSO::Delete(artifact, true);
  // Null on both ways out, so that a caller can return the call itself as its failure.
  return nullptr;
}

}  // namespace

zqArtifact* zqKS::CreateArtifacts(zqObjList<zqCSO>* objects, zqArtType kind, uint16_t confidence) {
  if (objects == nullptr || objects->isEmpty()) return nullptr;
  // Empty lists were turned away above, so no artifact is made with nothing to hold. No smart
  // pointer guards it from here on; a failed move has to go through GiveUp.
  zqArtifact* const artifact = zqNewArtifact(kind).release();
  SetConfidence(*artifact, confidence);
  return objects->MoveUnder(artifact, false, false) ? artifact : GiveUp(artifact);
}

zqArtifact* zqKS::CreateArtifact(zqCSO& object, zqArtType kind, bool moveKids) {
  auto made = zqNewArtifact(kind);
  // The tree must take the artifact before the smart pointer lets go of it: if the insertion
  // fails, made still owns it and frees it on return.
  if (!object.InsertBefore(made.get())) return nullptr;
  zqArtifact* const artifact = made.release();
  // Without moveKids the object itself goes under the artifact; otherwise its kids do, and the
  // object stays behind the artifact without them.
  if (!moveKids) return artifact->Append(&object) ? artifact : GiveUp(artifact);
  std::vector<zqCSO*> kids;
  // The kids are noted first, because once Append has moved a kid, its Next() no longer leads to
  // the next kid of the object.
  for (zqCSO* kid = object.FirstKid(); kid != nullptr; kid = kid->Next()) kids.push_back(kid);
  for (size_t i = 0; i < kids.size(); ++i) {
    // Prepending from the last moved kid to the first restores the order: if kids[2] fails,
    // kids[1] and then kids[0] go back in front of it. GiveUp then has just the emptied artifact
    // to delete.
    if (artifact->Append(kids[i])) continue;
    while (i-- > 0) object.Prepend(kids[i]);
    return GiveUp(artifact);
  }
  return artifact;
}

bool zqKS::RemoveKidFromPage(bool asArtifact, zqArtifact*& artifact, zqCSO* page, zqCSO* object) {
  if (m_session == nullptr) return SetError(zqStatusNoObject);
  const zqKSPassType pass = PassType();
  const bool forFields = pass == zqPassFormFields || pass == zqPassFormOrder;
  // Outside the form passes a text run is kept as an artifact even if the caller asked for
  // deletion.
  if (!forFields && object->IsOfType(zqTypeTextRun)) asArtifact = true;

  // Only those passes bring anything back.
  if (forFields && (m_session->m_process.m_status & zqStateTagged) != 0) {
    // The first removal creates the list. This branch does not look at asArtifact and leaves
    // artifact as it was.
    auto* list = static_cast<zqList*>(GetGlobalKeeper(zqKeeperPage, "Remove List"));
    if (list == nullptr && !NewGlobalKeeperList(zqKeeperPage, "Remove List", list)) return false;
    // Until somebody brings it back, the object goes with the list.
    return object->Remove() && list->Append(object->m_serial, nullptr, object, zqOwned);
  }
  if (!asArtifact) return zqCSO::Delete(object, true);

  // A caller that hands in the same pointer again collects further objects in one artifact. It is
  // placed before the first kid of the page that is no artifact, or at the end when there is none.
  if (artifact == nullptr) {
    auto made = zqNewArtifact(zqArtLayout);
    zqCSO* first = page->FirstKid();
    while (first != nullptr && first->IsOfType(zqTypeArtifact)) first = first->Next();
    if (!(first != nullptr ? first->InsertBefore(made.get()) : page->Append(made.get()))) return false;
    artifact = made.release();
  }
  // The flag and m_visible change together so that they agree on the hidden run, and both of its
  // z-order lists are freed with them.
  if (object->IsOfType(zqTypeTextRun) && object->IsVisible()) {
    object->m_flags |= VylNodeInvisibleText;
    static_cast<zqTextRun*>(object)->m_visible = false;
    object->FreeZOrderList(false);
    object->FreeZOrderList(true);
  }
  if (!artifact->Append(object)) return false;
  SetConfidence(*artifact, 100);
  return true;
}

bool zqKS::RetrieveKidsFromPage(zqCSO* page) {
  const auto* list = static_cast<const zqList*>(GetGlobalKeeper(zqKeeperPage, "Remove List"));
  if (list == nullptr) return true;
  // Objects come back in the order of the list and at the end of the page, not at their former
  // places.
  for (zqListElement* e = list->Head(); e != nullptr; e = e->Next()) {
    auto* object = static_cast<zqCSO*>(e->Private());
    if (object == nullptr || !page->Append(object)) return false;
    // The page holds the object now, so the list must give up its ownership or it would free the
    // object as well. Entries from a failed one on stay owned by the list.
    e->Private(object, zqNotOwned);
  }
  return true;
}

static bool IsListed(const char* keeper) {
  // Pages are listed with their index as the key; no list means that no page was noted.
  auto* list = static_cast<zqList*>(zqKS::GetGlobalKeeper(zqKeeperDoc, keeper));
  return list != nullptr && list->Find(static_cast<uint32_t>(zqKS::PageIndex())) != nullptr;
}

bool zqKS::PageFailedToLoad() { return IsListed(kFailedToLoadPagesKeeper); }
bool zqKS::PageWasDifficult() { return IsListed(kDifficultPagesKeeper); }

// --- Compressed drawings

bool zqKS::CompressGraphics(zqCSO* root, uint32_t kinds) {
  zqObjBag_It<zqCSO> groups(*root, zqTypeCompressed);
  while (zqCSO* object = groups++) {
    auto* group = static_cast<zqCmprCSO*>(object);
    // One common bit between the group's kind and kinds is enough. The first failure ends the
    // walk, and groups done before it stay compressed.
    if ((group->m_compressKind & kinds) != 0 && !group->Compress()) return false;
  }
  return true;
}

bool zqKS::ExpandGraphics(zqCSO* root, uint32_t kinds) {
  zqObjBag_It<zqCSO> groups(*root, zqTypeCompressed);
  while (zqCSO* object = groups++) {
    auto* group = static_cast<zqCmprCSO*>(object);
    // The group is deleted after it has expanded, so a failed expansion leaves it undeleted;
    // groups handled before it stay expanded.
    if ((group->m_compressKind & kinds) != 0 && !(group->Expand() && zqCSO::Delete(group, true)))
      return false;
  }
  return true;
}
