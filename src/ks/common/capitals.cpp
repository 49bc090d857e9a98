/*
 * Decides whether a title in small capitals goes on in the next line. Both lines must be in
 * capitals with a long word, and the first must mix sizes; only then are colour, font and position
 * compared.
 */
#include "ks/common/capitals.h"

#include <algorithm>

#include "foundation/letter_case.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

bool IsInCapitals(const zqTextLine& line) {
  const zqTmpStr<wchar_t> text = WideTextOf(line);
  return HasLongWord(View(text)) && std::ranges::none_of(View(text), IsNoCapital);
}

/// Whether words in small capitals begin with larger ones.
bool HasSmallCapitals(zqTextLine& line) {
  constexpr float kSmaller = 0.9F;
  const std::vector<zqTextRun*> runs = zqRunsOf(line);
  // This needs at least one run. CapitalsGoOn asks only after a long word was found in the line.
  const auto [least, most] = std::ranges::minmax(runs, {}, [](const zqTextRun* run) { return run->m_vSize; });
  // Beside 12 point, 9.6 is small enough, as the limit is 10.8, but 11 is not.
  return least->m_vSize < kSmaller * most->m_vSize;
}

}  // namespace

bool CapitalsGoOn(zqTextLine& line, zqTextLine& next) {
  return IsInCapitals(line) && IsInCapitals(next) && HasSmallCapitals(line) && !EndsSentence(line) &&
         !line.ColorDiffersFrom(&next) && !next.FontDiffersFrom(&line, false) && StandsBelow(line, next) &&
         !EndsEarly(line, next);
}
