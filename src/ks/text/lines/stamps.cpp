#include "ks/text/lines/stamps.h"

#include <algorithm>
#include <set>
#include <string>
#include <vector>

#include "engine/ks.h"
#include "ks/common/geometry.h"
#include "ks/common/object_cache.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "model/artifact.h"
#include "model/obj_list.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

/// It is larger than what it runs across. A slanted line that keeps clear of the others is one to be read, on
/// a flyer maybe, and so is a label that only touches one in a drawing.
bool IsStamp(zqTextLine& line, const zqObjectCache& straight) {
  for (const zqTextRun* run : zqRunsOf(line)) {
    for (int32_t i = 0; i < run->Length(false); ++i) {
      const zqRect* const letter = run->LetterBox(i);
      if (letter != nullptr && std::ranges::any_of(straight.Near(*letter), [&](const zqCSO* other) {
            const zqTextRun* const text = FirstRunOf(*other);
            return RectsOverlap(*letter, other->m_visRect) && text != nullptr && EmOf(*text) < EmOf(*run);
          }))
        return true;
    }
  }
  return false;
}

/// Whether a line is as large as a stamp, and says some of its words, however often these go on: the edge of
/// the page cuts them. A single letter may be that of a logo.
bool IsPartOf(const zqTextLine& stamp, const zqTextLine& line) {
  const zqTextRun *const first = FirstRunOf(stamp), *const own = FirstRunOf(line);
  std::wstring said(View(WideTextOf(stamp))), part(View(WideTextOf(line)));
  for (std::wstring* text : {&said, &part}) std::erase_if(*text, IsWideBlank);
  return first != nullptr && own != nullptr && EmOf(*first) == EmOf(*own) && !part.empty() &&
         said.size() > 1 && (said + said).find(part) != std::wstring::npos;
}

}  // namespace

bool SetStampsAside(zqKS& source, zqCSO& page) {
  constexpr uint16_t kSure = 90;
  std::vector<zqCSO*> straight;
  std::vector<zqTextLine*> slanted;
  for (zqTextLine* line : zqLinesOf(page, zqTypeArtifact)) {
    if (line->Orientation(false) == zqOrientOther)
      slanted.push_back(line);
    else
      straight.push_back(line);
  }
  if (slanted.empty()) return true;
  const zqObjectCache lines(std::move(straight));
  const auto beside = std::stable_partition(slanted.begin(), slanted.end(),
                                            [&](zqTextLine* line) { return IsStamp(*line, lines); });
  const std::vector<zqTextLine*> others(beside, slanted.end());
  slanted.erase(beside, slanted.end());
  std::set<std::wstring> words;
  for (const zqTextLine* line : slanted) words.emplace(View(Trimmed(WideTextOf(*line))));
  if (slanted.empty() || words.size() > zqMostSaidByStamps) return true;
  zqObjList<zqCSO> stamps;
  for (zqTextLine* line : slanted) stamps.add(*line);
  for (zqTextLine* line : others) {
    if (std::ranges::any_of(slanted, [&](zqTextLine* stamp) { return IsPartOf(*stamp, *line); }))
      stamps.add(*line);
  }
  zqArtifact* artifact = source.CreateArtifacts(&stamps, zqArtPagination, kSure);
  if (artifact == nullptr) return false;
  artifact->SetModified(true);
  artifact->m_edges = zqDirTop;
  zqCSO* anchor = nullptr;
  for (zqCSO* kid = page.FirstKid(); kid != nullptr && kid->IsOfType(zqTypeArtifact); kid = kid->Next())
    anchor = kid;
  return anchor != nullptr ? anchor == artifact || anchor->InsertAfter(artifact) : page.Prepend(artifact);
}
