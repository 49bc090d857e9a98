/*
 * Tells from places along the line whether a line under a labelled item belongs to its text. The
 * second run of an item is taken as the start of its text, and both public functions compare lines
 * with that. The second one also goes through the whole region, since one item alone may not show
 * how its text is set.
 */
#include "ks/text/paragraphs/hanging_items.h"

#include <cstdint>
#include <cstdlib>
#include <vector>

#include "foundation/list_labels.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/text/lines/hanging_number.h"
#include "ks/text/paragraphs/paragraph_ks.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

/// Whether a line begins right where the text of an item does behind its label.
bool BeginsBelowText(zqTextLine& item, zqTextLine& line) {
  constexpr int32_t kSameEdge = 3;  // units
  const auto runs = zqCollect<zqTextRun>(item, zqTypeTextRun);
  return runs.size() > 1 && std::abs(int64_t{line.Start(&runs[1]->m_visRect)} - line.Start()) <= kSameEdge;
}

}  // namespace

bool zqIsBelowTextOf(zqTextLine& item, zqTextLine& line) {
  const auto runs = zqCollect<zqTextRun>(item, zqTypeTextRun),
             own = zqCollect<zqTextRun>(line, zqTypeTextRun);
  // BeginsBelowText has to come first, as it makes sure that runs[1] exists.
  return BeginsBelowText(item, line) && !own.empty() && runs[1]->m_fixedPitch == own[0]->m_fixedPitch;
}

bool zqIsBelowHangingItem(zqTextLine& item, zqTextLine& last, zqTextLine& line) {
  const int64_t height = line.Block(), further = int64_t{item.Start()} - line.Start();
  // With a height of 40, a start up to 20 further in still counts as at the label, and so does one
  // further out.
  const auto isAtLabel = [&](zqTextLine& other) {
    return 2 * (int64_t{other.Start()} - item.Start()) <= height;
  };
  zqCSO* const region = item.GetMy(zqTypeRegion);
  if (!isAtLabel(line) || (&last != &item && isAtLabel(last)) || !EndsSentence(last) || region == nullptr ||
      !zqParagraphKS::BeginsItem(item) || zqBeginsWithLargeNumber(item))
    return false;

  bool hangs = false;
  const std::vector<zqTextLine*> lines = zqLinesOf(*region);
  for (size_t i = 1; i < lines.size(); ++i) {
    zqTextLine &first = *lines[i - 1], &second = *lines[i];
    if (std::abs(int64_t{first.Start()} - item.Start()) > height || !StandsBelow(first, second) ||
        !zqParagraphKS::BeginsItem(first) || zqParagraphKS::BeginsItem(second))
      continue;
    // One item whose sentence goes on at the label outweighs all pairs that hang.
    if (isAtLabel(second) && SentenceGoesOn(first, second)) return false;
    hangs |= BeginsBelowText(first, second);
  }
  return hangs || (2 * further > height && IsBulletShape(Trimmed(WideTextOf(item))[0]));
}
