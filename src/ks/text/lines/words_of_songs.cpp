#include "ks/text/lines/words_of_songs.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <iterator>
#include <map>
#include <set>
#include <vector>

#include "foundation/letter_case.h"
#include "foundation/rect.h"
#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/text/lines/line_tools.h"
#include "model/image.h"
#include "model/text_line.h"

namespace {

int32_t BaselineOf(zqTextLine& line) { return static_cast<int32_t>(std::lround(line.BaseLine(true))); }

/// Whether several words stand level below a stave. Those of instruments have signs there on how to play, and
/// a remark.
bool AreSung(const std::vector<zqTextLine*>& texts) {
  constexpr size_t kFewestLetters = 3;  // "RLRR" and "lrrl" tell which hand beats, and "Am" names a chord
  std::map<int32_t, int> rows;
  return std::ranges::any_of(texts, [&](zqTextLine* text) {
    std::set<wchar_t> letters;
    std::ranges::copy_if(View(WideTextOf(*text)), std::inserter(letters, letters.end()), IsNoCapital);
    return letters.size() >= kFewestLetters && ++rows[BaselineOf(*text)] > 1;
  });
}

}  // namespace

bool zqJoinWordsOfSongs(zqCSO& page) {
  constexpr int32_t kReach = 2;  // heights of a stave, which leave room for three verses
  std::vector<zqRect> staves;
  for (const zqCSO* image : zqCollect(page, zqTypeImage))
    if (static_cast<const zqImage*>(image)->m_stave) staves.push_back(image->m_visRect);
  if (staves.empty()) return true;
  std::vector<zqTextLine*> below;
  std::map<const zqRect*, std::vector<zqTextLine*>> texts;  // by the nearest stave
  for (zqTextLine* line : zqLinesOf(page, zqTypeArtifact)) {
    const auto distance = [&](const zqRect& stave) { return stave.YProj().DistFrom(BaselineOf(*line)); };
    const auto isBeside = [&](const zqRect& stave) {
      return IsUpright(*line) && distance(stave) <= kReach * stave.Height() &&
             Inflated(stave, stave.Height()).XProj().IsValInside(line->m_visRect.Center().x);
    };
    const zqRect* nearest = nullptr;
    for (const zqRect& stave : staves)
      if (isBeside(stave) && (nearest == nullptr || distance(stave) < distance(*nearest))) nearest = &stave;
    if (nearest == nullptr) continue;
    texts[nearest].push_back(line);
    if (BaselineOf(*line) > nearest->bottom) below.push_back(line);
  }
  return !AreSung(below) || std::ranges::all_of(texts, [](auto& text) { return zqJoinRows(text.second); });
}
