/*
 * Splits text lines off a block into a region of their own, beside small tests on blocks and
 * titles. TakeOut goes through LiftOut unless a whole region is taken, and LiftOut has PlaceRound
 * fit the boxes to the lines after the move. TakeOut puts no new region into the order; that is
 * left to its caller.
 */
#include "ks/structure/order/block_parts.h"

#include <algorithm>
#include <memory>

#include "ks/common/geometry.h"
#include "ks/common/tree_tools.h"
#include "model/region.h"

void PlaceRound(zqOrderElem& block, const std::vector<zqCSO*>& lines) {
  block.rect = {};
  for (const zqCSO* line : lines) block.rect.Enclose(line->m_visRect);
  block.lineCount = static_cast<int32_t>(lines.size());
  PlaceContainer(static_cast<zqContainer&>(*block.object), block.rect);
}

bool IsOwnText(const zqCSO& block) {
  return block.IsOfType(zqTypeRegion) && !static_cast<const zqRegion&>(block).m_figureText;
}

std::vector<zqCSO*> LinesFromTop(const zqCSO& block, const zqOrderFrame& frame) {
  std::vector<zqCSO*> lines = zqKids(block, zqTypeTextLine);
  // Lines with the same top keep the order they have in the block.
  std::ranges::stable_sort(lines, {}, [&](const zqCSO* line) { return frame.AsRead(line->m_visRect).top; });
  return lines;
}

bool LiftOut(std::vector<zqOrderElem>& blocks, size_t from, const std::vector<zqCSO*>& lines) {
  auto made = std::make_unique<zqRegion>(true);
  made->m_area = static_cast<const zqContainer&>(*blocks[from].object).m_area;
  zqOrderElem part = blocks[from];
  part.type = zqTypeRegion;
  part.object = zqPlace(std::move(made), *blocks[from].object, &zqCSO::InsertAfter);
  if (part.object == nullptr ||
      !std::ranges::all_of(lines, [&](zqCSO* line) { return part.object->Append(line); }))
    return false;
  PlaceRound(part, lines);
  // The kids are read again, since the moved lines have left; a block of another type keeps its
  // box.
  if (blocks[from].object->IsOfType(zqTypeRegion))
    PlaceRound(blocks[from], zqKids(*blocks[from].object, zqTypeTextLine));
  blocks.push_back(part);
  return true;
}

zqCSO* TakeOut(const std::vector<zqCSO*>& lines, std::vector<zqCSO*>& order) {
  std::vector<zqOrderElem> parts(1);
  // The lines must not be empty and must share this parent.
  zqCSO* const text = parts.front().object = lines.front()->Parent();
  const auto isTaken = [&](const zqCSO* line) { return std::ranges::count(lines, line) > 0; };
  if (text->IsOfType(zqTypeRegion) && std::ranges::all_of(zqKids(*text, zqTypeTextLine), isTaken)) {
    std::erase(order, text);
    return text;
  }
  return LiftOut(parts, 0, lines) ? parts.back().object : nullptr;
}

bool StandsBetweenColumns(const zqRect& title, OneDSet columns) {
  constexpr int32_t kLeastGutter = zqUnitsPerInch / 12;
  columns.CloseSmallGaps(kLeastGutter);
  return columns.Count() > 1 && title.left > columns.Start() + title.Height() &&
         std::ranges::none_of(columns, [&](const zqSegm& column) {
           // The start is compared without abs, so an overlapped column that begins anywhere left
           // of the title rules it out. With columns 100-300 and 400-600, a title 330-500 of
           // height 20 passes: 70, 85 and 100 all exceed 20.
           return segm::Overlap(column, title.XProj()) &&
                  (column.start - title.left <= title.Height() ||
                   std::abs(segm::Middle(column) - segm::Middle(title.XProj())) <= title.Height() ||
                   std::abs(column.end - title.right) <= title.Height());
         });
}
