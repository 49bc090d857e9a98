#include "ks/cleanup/finish/dot_leaders.h"

#include <algorithm>

#include "foundation/win_ansi.h"
#include "ks/cleanup/artifacts/page_artifacts.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "model/artifact.h"
#include "model/text_run.h"

namespace {

bool IsDotted(const zqCSO& object) { return ConsistsOf(View(NarrowTextOf(object)), zqLeaderSigns); }

/// "Find SL and DE Containers" has let the row read as a blank.
bool IsLeader(zqContainer& container) {
  return View(container.GetDirectKey(zqKeyAlternateText)) == L" " && IsDotted(container);
}

/// The words on both sides of the row stay apart.
void KeepGapAt(zqCSO& leader, zqCSO& block) {
  const std::vector<zqTextRun*> runs = zqRunsOf(block, zqTypeArtifact);
  const auto isInside = [&leader](const zqTextRun* run) { return run->IsInTree(&leader); };
  const auto first = std::find_if(runs.begin(), runs.end(), isInside);
  if (first == runs.begin() || std::all_of(first, runs.end(), isInside)) return;
  zqTextRun& before = **(first - 1);
  if (!View(before.m_text).ends_with(' ')) before.m_appendSpace = true;
}

}  // namespace

zqRemoveDotLeaders::zqRemoveDotLeaders(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_changes[zqModifyCreated] = zqTypeArtifact;
}

bool zqRemoveDotLeaders::Process(zqCSO* page) {
  for (zqContainer* span : zqCollect<zqContainer>(*page, zqTypeContainer, zqTypeArtifact)) {
    if (!IsLeader(*span)) continue;
    // A paragraph of nothing but dots keeps them: without text it would be none, and have a record all the
    // same.
    zqCSO* const block = span->GetMy(zqTypeParagraph | zqTypeTableCell);
    if (block == nullptr || IsDotted(*block)) continue;
    KeepGapAt(*span, *block);
    zqArtifact* const artifact = zqPlace(zqNewArtifact(zqArtLayout), *span, &zqCSO::InsertBefore);
    if (artifact == nullptr || !zqMoveKids(*span, *artifact) || !zqCSO::Delete(span, true))
      return SetError(zqStatusNoMemory);
  }
  return true;
}
