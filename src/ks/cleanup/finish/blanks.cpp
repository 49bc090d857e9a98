// "Clean Up Objects": the page's own blanks come back between their words.

#include <algorithm>
#include <cstdlib>

#include "foundation/rect_index.h"
#include "ks/cleanup/finish/clean_up_objects.h"
#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "model/text_run.h"

namespace {

/// Whether the blank begins where the word ends.
bool Follows(const zqEdges& line, const zqTextRun& word, const zqTextRun& blank) {
  const int32_t height = line.Block(word.m_visRect);
  const int32_t middle = line.Middle(blank.m_visRect);
  const int64_t gap = int64_t{line.Start(blank.m_visRect)} - line.End(word.m_visRect);
  return middle > line.Before(word.m_visRect) && middle < line.After(word.m_visRect) &&
         std::abs(gap) * 8 < height;
}

/// Some programs draw a sign where a line may break, and the blank behind it. Only the blank parts the words.
bool HasWidth(const zqTextRun& blank) {
  constexpr wchar_t kMayBreak = 0x200B;
  return std::ranges::any_of(View(blank.m_unicode), [](wchar_t c) { return c != kMayBreak; });
}

/// What holds for the words on both sides, such as a line drawn below, holds for the blank.
void TakeStyle(zqTextRun& blank, const zqTextRun& before, const zqTextRun& after) {
  const auto take = [&](auto zqTextRun::*value) {
    blank.*value = before.*value == after.*value ? before.*value : std::decay_t<decltype(before.*value)>{};
  };
  take(&zqTextRun::m_baselineShift);
  take(&zqTextRun::m_lineHeight);
  take(&zqTextRun::m_decoration);
}

}  // namespace

bool zqCleanUpObjects::PutBlanksBack(zqCSO* page) {
  std::vector<zqTextRun*> blanks;
  zqRectIndex places;
  for (zqTextRun* run : zqAllRunsOf(*page)) {
    if (run->m_contentChars != 0 || run->Length(false) == 0 || run->GetMy(zqTypeArtifact) == nullptr ||
        !HasWidth(*run))
      continue;
    places.Add(static_cast<int32_t>(blanks.size()), run->m_visRect);
    blanks.push_back(run);
  }
  if (blanks.empty()) return true;

  const std::vector<zqTextRun*> words = zqRunsOf(*page, zqTypeArtifact);
  for (size_t i = 0; i + 1 < words.size(); ++i) {
    zqTextRun &word = *words[i], &next = *words[i + 1];
    zqCSO* const line = word.m_appendSpace ? word.GetMy(zqTypeTextLine) : nullptr;
    if (line == nullptr || word.GetMy(zqTypeParagraph) != next.GetMy(zqTypeParagraph)) continue;
    const zqEdges edges = line->Edges();
    for (const int32_t place : places.Near(Inflated(word.m_visRect, edges.Block(word.m_visRect)))) {
      zqTextRun*& blank = blanks[static_cast<size_t>(place)];
      if (blank == nullptr || !Follows(edges, word, *blank)) continue;
      if (!word.InsertAfter(blank)) return false;
      word.AppendSpace(false);
      TakeStyle(*blank, word, next);
      blank = nullptr;
      break;
    }
  }
  return true;
}
