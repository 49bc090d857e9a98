/*
 * Finds the lines of a page in its largest letters and, where a text below them is now read
 * earlier, moves them in front of it. TitleOf picks these lines or gives up with an empty result,
 * which leaves the order as it is. ReadTitleFirst then looks for the first block under them and
 * takes title lines only out of regions read from there on. Positions are compared as the frame
 * reads them.
 */
#include "ks/structure/order/title_of_page.h"

#include <algorithm>
#include <cstdlib>

#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/structure/order/block_parts.h"
#include "model/text_line.h"

namespace {

using Objects = std::vector<zqCSO*>;

/// The lines in the largest letters, one below the other. Nothing when there is text beside them, or no words
/// in them, as in the number of a chapter.
Objects TitleOf(const Objects& order, const zqOrderFrame& frame) {
  constexpr float kLarger = 1;  // points
  constexpr size_t kMostLines = 3;
  Objects lines, title;
  float largest = 0;
  for (const zqCSO* block : order) {
    if (!IsOwnText(*block)) continue;
    for (zqCSO* line : zqKids(*block, zqTypeTextLine)) {
      lines.push_back(line);
      largest = std::max(largest, static_cast<zqTextLine*>(line)->AverageScaleY());
    }
  }
  const auto isLargest = [&](zqCSO* line) {
    // With 20 as the largest size, a line of 19.5 belongs to the title, but one of 19 does not.
    return static_cast<zqTextLine*>(line)->AverageScaleY() + kLarger > largest;
  };
  std::ranges::copy_if(lines, std::back_inserter(title), isLargest);
  zqRect place;
  for (const zqCSO* line : title) place.Enclose(frame.AsRead(line->m_visRect));
  // A title 80 high gets a rim of 10, so smaller text that reaches only into its outer eighths
  // does not count as beside it.
  const int32_t rim = place.Height() / 8;  // of its letters
  const zqSegm core(place.top + rim, place.bottom - rim);
  const bool isAlone = std::ranges::all_of(lines, [&](zqCSO* line) {
    return isLargest(line) || !segm::Overlap(frame.AsRead(line->m_visRect).YProj(), core);
  });
  const auto isOverAll = [&](const zqCSO* line) {
    return std::ranges::all_of(title, [&](const zqCSO* other) {
      return segm::Overlap(frame.Inline(line->m_visRect), frame.Inline(other->m_visRect));
    });
  };
  const auto hasWords = [](const zqCSO* line) { return HasLongWord(View(WideTextOf(*line))); };
  // Without any lines the last test fails, so an empty page has no title.
  const bool isTitle = isAlone && title.size() <= kMostLines && std::ranges::all_of(title, isOverAll) &&
                       std::ranges::any_of(title, hasWords);
  return isTitle ? title : Objects();
}

}  // namespace

bool ReadTitleFirst(Objects& order, const zqOrderFrame& frame) {
  const Objects title = TitleOf(order, frame);
  if (title.empty()) return true;
  zqRect place, page;
  for (const zqCSO* line : title) place.Enclose(frame.AsRead(line->m_visRect));
  for (const zqCSO* block : order) page.Enclose(frame.AsRead(block->m_visRect));
  const int32_t letters = frame.AsRead(title.front()->m_visRect).Height();
  // A centred title stands over all columns, so a block need not overlap its width to be under it.
  const bool isCentred = std::abs(segm::Middle(place.XProj()) - segm::Middle(page.XProj())) <= letters / 2;
  // The name over the wider column of a résumé is read with that, after a column at the side.
  const auto isUnder = [&](const zqCSO* block) {
    const zqRect other = frame.AsRead(block->m_visRect);
    return !block->IsOfType(zqTypeFigure) && other.top + letters / 8 >= place.bottom &&
           (isCentred || segm::Overlap(other.XProj(), place.XProj()));
  };
  const auto under = std::ranges::find_if(order, isUnder);
  if (under == order.end()) return true;
  // Kept as a pointer, since inserting into the order makes iterators invalid.
  zqCSO* const first = *under;
  Objects late;  // regions with lines of the title
  // Regions before this block are already read ahead of it and stay whole.
  for (auto block = under; block != order.end(); ++block) {
    if (std::ranges::any_of(title, [&](const zqCSO* line) { return line->Parent() == *block; }))
      late.push_back(*block);
  }
  for (zqCSO* block : late) {
    Objects own;
    std::ranges::copy_if(title, std::back_inserter(own),
                         [&](const zqCSO* line) { return line->Parent() == block; });
    zqCSO* const part = TakeOut(own, order);
    if (part == nullptr) return false;
    // Each part goes directly before the same block, so several keep their order.
    order.insert(std::ranges::find(order, first), part);
  }
  return true;
}
