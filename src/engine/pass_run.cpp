/*
 * Runs one pass by walking its tree of script lines depth first, so that a knowledge source works
 * on the objects its enclosing groups narrowed down. A line with nothing to work on counts as
 * success, while the first failure unwinds the whole walk. The session's record of created kinds
 * decides whether lines that ask for new objects run at all.
 */
#include "engine/pass_run.h"

#include "engine/ks.h"
#include "engine/selection.h"
#include "model/obj_list.h"
#include "run/session.h"

namespace {

bool IsNew(const char* aspect) {
  return aspect != nullptr && zqTmpStr<char>::Stricmp(aspect, 0, "new", 0) == 0;
}

}  // namespace

bool zqPassRun::NothingNew(const zqScriptRef_tag& ref) {
  const zqScriptQual_tag& selection = ref.selection;
  // Root kinds are masked out, so a line that asks for nothing else new leaves wanted at 0 and
  // still runs.
  const uint32_t wanted = ((IsNew(selection.onAspect) ? selection.on : 0) |
                           (IsNew(selection.containingAspect) ? selection.containing : 0)) &
                          ~zqAnyRoot;
  const zqSessionData* session = zqSession::GetSessionData();
  return wanted != 0 && session != nullptr && (session->m_process.m_createdTypes & wanted) == 0;
}

bool zqPassRun::RunPass(zqScriptFGD_tag& group, zqKSPassType pass, zqCSO& root) {
  zqSessionData* session = zqSession::GetSessionData();
  if (group.count == 0 || session == nullptr) return false;
  session->m_process.m_passType = pass;
  zqObjList<zqCSO> objects;
  objects.add(root);
  const bool good = RunRef({true, &group, {}}, root, objects);
  session->m_process.m_keeper.FreeAll(zqKeeperPass);
  if (pass != zqPassStandardInitial && pass != zqPassFormInitial) {
    session->m_process.m_createdTypes = 0;
    root.SetCreate(false, true, zqAllTypes);
  }
  return good;
}

bool zqPassRun::RunRef(const zqScriptRef_tag& ref, zqCSO& root, zqObjList<zqCSO>& objects) {
  if (ref.target == nullptr) {
    BadScript();
    return false;
  }
  if (NothingNew(ref)) return true;

  if (const zqScriptFGD_tag* group = ref.Group()) {
    zqObjList<zqCSO> narrowed;
    if (ref.selection.IsSet()) {
      zqSkipListIterator<zqCSO> next(&objects);
      while (zqCSO* object = next++)
        zqSelect(*object, ref.selection, [&](zqCSO& o) { return narrowed.add(o); });
      if (narrowed.isEmpty()) return true;
    }
    // Without a selection the nested lines share the caller's own list, not a copy.
    zqObjList<zqCSO>& own = ref.selection.IsSet() ? narrowed : objects;
    for (uint16_t i = 0; i < group->count; ++i) {
      if (!RunRef(group->refs[i], root, own)) return false;
    }
    return true;
  }

  zqKS* const source = ref.Source()->source;
  if (source == nullptr) return false;
  if (!source->NeedToRun()) return true;
  if (!Starting(*source)) return false;
  // A leaf does not narrow the objects here; it hands its selection on to the source.
  const bool good = source->Run(&root, objects, &ref.selection);
  // Ended also follows a failed run, and comes before Failed, so it pairs with every Starting that
  // returned true.
  Ended(*source);
  if (!good) Failed(*source);
  return good;
}
