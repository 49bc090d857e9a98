#include "ks/tables/white_space/side_by_side/blocks.h"

#include <algorithm>

#include "ks/common/texts.h"
#include "ks/common/texts_beside.h"

namespace wst {

zqSegm Block::Height() const {
  zqRect text;
  for (zqTextLine* line : lines) Grow(text, PlaceOf(*line));
  return text.YProj();
}

bool Block::HasRows() const {
  constexpr int32_t kFewest = 2;
  const zqLineMatrix rows = CollectTextLines(lines);
  const auto several = std::ranges::count_if(rows, [](const zqWSTLine& row) { return row.lines.size() > 1; });
  return several >= kFewest && 2 * several > std::ssize(rows);
}

bool Block::SaysMoreThanNames() const { return Rows() > 1 && ::SaysMoreThanNames(lines); }

bool Block::HasWord() const {
  return std::ranges::any_of(lines,
                             [](const zqTextLine* line) { return HasLongWord(View(WideTextOf(*line))); });
}

std::vector<Block> BlocksIn(Bands bands, const OneDSet& columns) {
  std::vector<Block> blocks;
  for (const zqSegm& column : columns) {
    Block& block = blocks.emplace_back();
    for (const Band& band : bands) {
      for (zqTextLine* line : band.lines) {
        if (!InColumn(PlaceOf(*line), column)) continue;
        block.lines.push_back(line);
        Grow(block.place, PlaceOf(*line));
      }
    }
  }
  return blocks;
}

std::vector<std::vector<zqTextLine*>> LinesOf(std::span<const Block> blocks) {
  std::vector<std::vector<zqTextLine*>> texts;
  for (const Block& block : blocks) texts.push_back(block.lines);
  return texts;
}

}  // namespace wst
