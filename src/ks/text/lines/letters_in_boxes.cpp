#include "ks/text/lines/letters_in_boxes.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <map>
#include <span>
#include <vector>

#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/text/lines/line_tools.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

struct Letter {
  zqTextLine* line;
  zqTextRun* run;

  int32_t Center() const { return run->m_visRect.Center().x; }
};

/// The distance from box to box; 0 where the letters stand in no such row. Empty boxes may lie between.
int32_t PitchOf(std::span<const Letter> letters) {
  constexpr int32_t kWidestBox = 3;  // heights of a letter; numbers further apart are those of a scale
  zqTextRun& first = *letters.front().run;
  const int32_t em = EmOf(first);
  int32_t pitch = INT32_MAX;
  for (size_t i = 0; i < letters.size(); ++i) {
    zqTextRun& run = *letters[i].run;
    if (run.m_unicode.length() != 1 || !IsUpright(run) || run.BaseLine(true) != first.BaseLine(true)) return 0;
    if (i > 0) pitch = std::min(pitch, letters[i].Center() - letters[i - 1].Center());
  }
  if (pitch <= em || pitch > kWidestBox * em) return 0;
  for (size_t i = 1; i < letters.size(); ++i) {
    const int32_t off = (letters[i].Center() - letters[i - 1].Center()) % pitch;
    if (4 * std::min(off, pitch - off) > em) return 0;
  }
  return pitch;
}

}  // namespace

bool zqJoinLettersInBoxes(zqCSO& page) {
  // A program that writes a value into its field shows no more of it than fits there. So it is all that has
  // this clip.
  std::map<uint32_t, std::vector<Letter>> values;
  for (zqTextLine* line : zqLinesOf(page, zqTypeArtifact)) {
    for (zqTextRun* run : zqRunsOf(*line))
      if (run->m_clipIndex != 0) values[run->m_clipIndex].push_back({line, run});
  }
  for (const auto& [clip, letters] : values) {
    const int32_t pitch = letters.size() > 1 ? PitchOf(letters) : 0;
    if (pitch == 0) continue;
    for (size_t i = 1; i < letters.size(); ++i) {
      const bool isNextBox = 2 * (letters[i].Center() - letters[i - 1].Center()) < 3 * pitch;
      letters[i - 1].run->m_appendSpace = !isNextBox;
      if (letters[i].line != letters.front().line && !zqJoinPiece(*letters.front().line, letters[i].line))
        return false;
    }
  }
  return true;
}
