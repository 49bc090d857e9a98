/*
 * Finds texts side by side by the order in which the lines of a band come, not by their place
 * alone. The lines are cut into blocks wherever that order jumps back up. BlocksWritten and
 * TablesWritten then answer all of these blocks or none, so an empty vector means that the band is
 * to be read in another way. TakeBandsBelow lengthens the block with the band's last line in
 * place, and TablesWritten uses it on a copy. There must be at least one band.
 */
#include "ks/tables/white_space/side_by_side/texts_apart.h"

#include <algorithm>

namespace wst {
namespace {

/// The texts of a band that stand beside each other, each written from the top to its end.
std::vector<Block> WrittenInTurn(const Band& band) {
  std::vector<Block> blocks;
  for (zqTextLine* line : band.lines) {
    const zqRect own = PlaceOf(*line);
    // A line that ends above the middle of the one before it begins a block. After a line from 100
    // to 110, one that ends at 104 does so, while a neighbour at the same height stays in the
    // block.
    if (blocks.empty() || own.bottom < Middle(PlaceOf(*blocks.back().lines.back()).YProj()))
      blocks.emplace_back();
    blocks.back().lines.push_back(line);
    Grow(blocks.back().place, own);
  }
  const auto isApart = [&](const Block& block) {
    // Half a line between two blocks is enough: at a line height of 12 a gap of 6 passes, and one
    // of 5 empties the whole answer.
    return std::ranges::all_of(blocks, [&](const Block& other) {
      return &other == &block || 2 * GapBetween(block.place.XProj(), other.place.XProj()) >= band.lineHeight;
    });
  };
  return std::ranges::all_of(blocks, isApart) ? blocks : std::vector<Block>();
}

}  // namespace

std::vector<Block> BlocksWritten(Bands bands) {
  constexpr int32_t kFewestRows = 3;
  const std::vector<Block> blocks = WrittenInTurn(bands.front());
  const auto isText = [&](const Block& block) { return block.Rows() >= kFewestRows; };
  const auto isOverCell = [&](const Block& block) {
    return std::ranges::any_of(bands[1].cells,
                               [&](const zqSegm& cell) { return Holds(block.place.XProj(), cell); });
  };
  // The size is asked first, as isOverCell reads bands[1].
  const bool areHeads = bands.size() > 1 && std::ranges::count_if(blocks, isOverCell) > 1;
  return !areHeads && std::ranges::all_of(blocks, isText) ? blocks : std::vector<Block>();
}

std::vector<Block> TablesWritten(Bands bands) {
  std::vector<Block> blocks = WrittenInTurn(bands.front());
  const auto isTable = [](const Block& block) { return block.HasWord() && block.HasRows(); };
  if (blocks.size() < 2 || std::ranges::none_of(blocks, isTable)) return {};
  std::vector<Block> whole = blocks;
  // A text is judged with the lines that follow in the bands below, but the answer holds only
  // those of the first band.
  TakeBandsBelow(bands, 0, whole);
  const auto isApart = [&](const Block& text, const Block& table) {
    OneDSet columns;
    for (zqTextLine* line : table.lines) columns += PlaceOf(*line).XProj();
    return &text == &table || (GapBetween(text.place.XProj(), table.place.XProj()) > columns.MaxGapSize() &&
                               !IsColumnOf(text, table));
  };
  const auto isText = [&](const Block& text) {
    return text.SaysMoreThanNames() && text.Rows() == std::ssize(text.lines) && text.HasWord() &&
           std::ranges::all_of(whole, [&](const Block& table) { return isApart(text, table); });
  };
  for (size_t i = 0; i < blocks.size(); ++i)
    if (!isTable(blocks[i]) && !isText(whole[i])) return {};
  return blocks;
}

size_t TakeBandsBelow(Bands bands, size_t first, std::vector<Block>& blocks) {
  const Band& band = bands[first];
  size_t next = first + 1;
  if (blocks.size() < 2) return next;
  const auto isLast = [&](const Block& block) {
    return std::ranges::count(block.lines, band.lines.back()) > 0;
  };
  const auto last = std::ranges::find_if(blocks, isLast);
  for (; last != blocks.end() && next < bands.size(); ++next) {
    const Band& below = bands[next];
    const auto meets = [&](const Block& block) { return Overlap(block.place.XProj(), below.place.XProj()); };
    // The bottom moves down with each band taken, so the distance is that to the band taken last.
    // A band that lies under two blocks ends the search.
    if (below.place.top - last->place.bottom > kFarthestLines * band.lineHeight || !meets(*last) ||
        std::ranges::count_if(blocks, meets) > 1)
      break;
    last->place.Enclose(below.place);
    last->lines.insert(last->lines.end(), below.lines.begin(), below.lines.end());
  }
  return next;
}

}  // namespace wst
