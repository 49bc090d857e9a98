#include "ks/text/paragraphs/answers_to_tick.h"

#include <cstdint>
#include <cstdlib>
#include <vector>

#include "ks/common/field_places.h"
#include "ks/common/object_kinds.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "model/annot.h"
#include "model/text_line.h"
#include "model/text_run.h"

zqAnswersToTick::zqAnswersToTick(zqCSO& page) {
  const std::vector<zqTextRun*> runs = zqRunsOf(page, zqTypeArtifact);
  for (const auto* field : zqCollect<zqAnnot>(page, zqTypeAnnot)) {
    if (field->m_kind != zqAnnotCheckBox && field->m_kind != zqAnnotRadioButton) continue;
    bool follows = false;
    const zqTextRun* const run = TextOfField(runs, field->m_visRect, true, &follows);
    auto* const line = run != nullptr ? static_cast<zqTextLine*>(run->GetMy(zqTypeTextLine)) : nullptr;
    if (line == nullptr) continue;
    const int32_t middle = line->Middle(&field->m_visRect);
    if (line->Before() < middle && middle < line->After())
      m_boxes.emplace(line, follows ? Box::kBehind : Box::kBefore);
  }
}

zqAnswersToTick::Box zqAnswersToTick::BoxOf(const zqTextLine& line) const {
  const auto found = m_boxes.find(&line);
  return found != m_boxes.end() ? found->second : Box::kNone;
}

bool zqAnswersToTick::Part(zqTextLine& first, zqTextLine& previous, zqTextLine& line) const {
  const Box own = BoxOf(line), before = BoxOf(previous);
  const auto isFurtherOut = [&line](zqTextLine& text) {
    return 2 * (int64_t{text.Start()} - line.Start()) > line.Block();
  };
  if (own != Box::kNone && own == before) return true;
  // A box may stand in the middle before the lines of its answer.
  if (own == Box::kBefore) return isFurtherOut(previous) || !GoesOnWithSmallLetter(previous, line);
  zqTextLine& answer = BoxOf(first) != Box::kNone ? first : previous;
  return BoxOf(answer) != Box::kNone && isFurtherOut(answer) && !SentenceGoesOn(previous, line);
}
