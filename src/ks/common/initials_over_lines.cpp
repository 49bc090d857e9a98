#include "ks/common/initials_over_lines.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "foundation/letter_case.h"
#include "foundation/list_labels.h"
#include "ks/common/texts.h"
#include "ks/common/texts_beside.h"
#include "model/text_line.h"

namespace {

bool MayBeInitial(zqTextLine& line) {
  constexpr int32_t kMostSigns = 3;
  const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(line));
  return text.length() > 0 && text.length() <= kMostSigns && line.EffectiveWritingMode() == zqWriteLrTb &&
         std::ranges::all_of(View(text), [](wchar_t c) { return IsLetter(c) || IsPlainDigit(c); });
}

/// Right behind it, and smaller. Letters that reach below the baseline lie in the lowest third of a line.
bool IsBeside(zqTextLine& initial, zqTextLine& line) {
  constexpr float kLarger = 1.5f;
  const zqRect &place = initial.m_visRect, &own = line.m_visRect;
  const int64_t gap = int64_t{own.left} - place.right, letters = int64_t{own.top} + own.Height() / 3;
  return 2 * gap < place.Height() && 2 * gap > -own.Height() && letters > place.top &&
         letters < place.bottom && initial.AverageScaleY() > kLarger * line.AverageScaleY();
}

}  // namespace

std::vector<zqInitialOverLines> FindInitialsOverLines(const std::vector<zqTextLine*>& lines) {
  constexpr size_t kMostLines = 2000;  // more are the labels of a drawing
  std::vector<zqInitialOverLines> found;
  if (lines.size() > kMostLines) return found;
  for (zqTextLine* initial : lines) {
    if (!MayBeInitial(*initial)) continue;
    std::vector<zqTextLine*> beside;
    std::ranges::copy_if(lines, std::back_inserter(beside),
                         [&](zqTextLine* line) { return IsBeside(*initial, *line); });
    const auto isLower = [&](zqTextLine* line) { return !AreInRow(*beside.front(), *line); };
    if (std::ranges::any_of(beside, isLower)) found.push_back({initial, std::move(beside)});
  }
  return found;
}
