#include "ks/text/lines/boxes_of_answers.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "foundation/placed.h"
#include "ks/common/answers.h"
#include "ks/common/drawn_signs.h"
#include "ks/common/texts.h"
#include "ks/common/texts_beside.h"
#include "ks/common/tree_tools.h"
#include "ks/text/lines/line_tools.h"
#include "model/text_line.h"
#include "model/text_run.h"

bool zqJoinBoxesToAnswers(zqCSO& page) {
  std::vector<zqTextLine*> boxes;
  zqPlaced<zqTextLine*> answers;
  for (zqTextLine* line : zqLinesOf(page, zqTypeArtifact)) {
    const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(*line));
    if (!IsUpright(*line) || std::ranges::none_of(View(text), IsTickBox)) continue;
    if (View(text).size() == 1)
      boxes.push_back(line);
    else if (!BeginsWithBox(View(text)))
      answers.Add(line, line->m_visRect);
  }
  std::vector<std::pair<zqTextLine*, zqTextLine*>> pairs;
  for (zqTextLine* box : boxes) {
    zqRect behind = box->m_visRect;
    behind.left = std::exchange(behind.right, behind.right + 2 * EmOf(*zqRunsOf(*box).front()));
    for (zqTextLine* answer : answers.Near(behind)) {
      const int32_t start = answer->m_visRect.left;
      if (start < behind.left || start > behind.right || !AreInRow(*box, *answer)) continue;
      pairs.emplace_back(box, answer);
      break;
    }
  }
  return std::ranges::all_of(pairs, [](const auto& pair) { return zqJoinPiece(*pair.second, pair.first); });
}
