/*
 * Wraps runs of neighbouring objects in a figure that share a clip into containers that carry it.
 * Process collects the objects that have kids, GroupKids finds the runs among the kids of each,
 * and CreateClipNode builds the container.
 */
#include "ks/structure/clip_spans.h"

#include <memory>
#include <vector>

#include "ks/common/tree_tools.h"
#include "model/container.h"
#include "model/obj_list.h"
#include "model/walk.h"
#include "run/session.h"

zqCreateClipSpans::zqCreateClipSpans(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  SetProcessingOption(zqRunOnUserProperties | zqRunOnDifficult);
  m_changes[zqModifyCreated] = zqTypeContainer;
}

bool zqCreateClipSpans::Process(zqCSO* figure) {
  if (figure->GetMy(zqTypeArtifact) != nullptr) return true;
  std::vector<zqCSO*> parents{figure};
  zqTreeWalk walk(figure);
  for (zqCSO* object = walk.Next(); object != nullptr;
       object = walk.Next(!object->IsOfType(zqTypeArtifact))) {
    if (object->FirstKid() != nullptr) parents.push_back(object);
  }
  // Kids before their parents, whose spans measure them.
  for (auto parent = parents.rbegin(); parent != parents.rend(); ++parent) {
    // Checks for cancelling at every hundredth parent; the count runs on from figure to figure.
    if (++m_calls % 100 == 0 && !Ping()) {
      SetError(zqStatusCancelled);
      return false;
    }
    if (!GroupKids(**parent)) return false;
  }
  return true;
}

bool zqCreateClipSpans::GroupKids(zqCSO& parent) {
  zqObjList<zqCSO> group;
  uint32_t clipId = 0;
  for (zqCSO* kid = parent.FirstKid(); kid != nullptr; kid = kid->Next()) {
    // Clips 0, 5, 5, 0, 7 give two spans, one for both 5s and one for the 7, which is closed after
    // the loop. The kid at hand is not yet in the group, so moving the group leaves its siblings
    // ahead reachable.
    if (kid->m_clipIndex != clipId && !CreateClipNode(group, clipId)) return false;
    clipId = kid->m_clipIndex;
    if (clipId != 0) group.add(*kid);
  }
  return CreateClipNode(group, clipId);
}

bool zqCreateClipSpans::CreateClipNode(zqObjList<zqCSO>& objects, uint32_t clipId) {
  if (clipId == 0) return true;
  zqPageWindow* window = zqSession::GetPageWindow();
  if (window == nullptr) return SetError(zqStatusNoObject);
  auto made = zqNewContainer("ClipSpan");
  if (!objects.GetEntry(0)->InsertBefore(made.get())) return SetError(zqStatusNoMemory);
  // Given up only once the tree has the container.
  zqContainer& span = *made.release();
  if (!objects.MoveUnder(&span, true, false)) return SetError(zqStatusNoMemory);
  span.m_nodeKind = VylNodeInline;
  SetConfidence(span, 100);
  if (PageWasDifficult()) {
    span.CalculateRect(false);
  } else {
    span.CalculateBounds(false, zqDefaultShift);
  }
  // Empties the list but keeps the objects, which now live under the span.
  objects.flush(objects.KeepElements);
  if (const zqPageWindow::Clip* clip = window->CheckClipCache(clipId)) span.m_clip = clip->clip;
  return true;
}
