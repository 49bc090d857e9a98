#include "ks/structure/order/columns_whole.h"

#include <algorithm>
#include <cstdlib>

#include "ks/common/geometry.h"
#include "ks/common/tree_tools.h"
#include "ks/structure/order/block_parts.h"
#include "ks/structure/order/cut_sentences.h"
#include "model/text_line.h"

namespace {

struct Block {
  zqRect place;  ///< as it is read
  bool isText;   ///< or a table; pictures may stand for themselves below a text
  size_t textLines;

  Block(const zqCSO& object, const zqOrderFrame& frame)
      : place(frame.AsRead(object.m_visRect)),
        isText(object.IsOfType(zqTypeTable) || IsOwnText(object)),
        textLines(isText ? zqKids(object, zqTypeTextLine).size() : 0) {}

  /// Whether this stands in a column at the right of another. Only texts need white between them, for their
  /// lines end anywhere; a picture has an edge.
  bool IsRightOf(const Block& other) const {
    constexpr int32_t kLeastGutter = zqUnitsPerInch / 12;
    return place.left >= other.place.right + (isText && other.isText ? kLeastGutter : 0);
  }
};

/// Blocks that were read one below the other.
struct Column {
  zqRect rect;
  int32_t filled = 0;  ///< the heights of the blocks
  int32_t white = 0;   ///< the most between two of them
  size_t textLines = 0;

  void AddAbove(const Block& block) {
    if (rect.IsValid()) white = std::max(white, rect.top - block.place.bottom);
    filled += block.place.Height();
    textLines += block.textLines;
    rect.Enclose(block.place);
  }
  /// Labels beside texts have more white than words from this height on.
  bool IsFilledFrom(int32_t top) const { return 2 * filled > rect.bottom - std::min(top, rect.top); }
};

/// Where the column that a block goes on was left; the place of the block when it goes on none.
size_t LeftAt(const std::vector<Block>& blocks, size_t at, const std::vector<int32_t>& divides) {
  constexpr int32_t kSameHeight = zqUnitsPerInch / 12;
  constexpr size_t kMostOfRemark = 3;  // lines; it belongs to what it stands beside
  const zqRect& next = blocks[at].place;
  const auto isBeside = [&](const Block& other) { return other.IsRightOf(blocks[at]); };
  size_t left = at;
  Column other, own;
  while (left > 0 && isBeside(blocks[left - 1])) other.AddAbove(blocks[--left]);
  if (other.textLines <= kMostOfRemark) return at;
  const auto isAbove = [&](const Block& block) {
    const zqRect& place = block.place;
    return 2 * zqXProjOverlap(place, next) > std::min(place.Width(), next.Width()) &&
           std::all_of(&blocks[left], &blocks[at], [&](const Block& one) { return one.IsRightOf(block); }) &&
           place.bottom <= (own.rect.IsValid() ? own.rect.top : next.top);
  };
  for (size_t i = left; i > 0 && isAbove(blocks[i - 1]); --i) own.AddAbove(blocks[i - 1]);
  if (!own.rect.IsValid() || other.rect.top >= own.rect.bottom || !own.IsFilledFrom(other.rect.top) ||
      !other.IsFilledFrom(other.rect.top))
    return at;
  const bool isParted = std::ranges::any_of(
      divides, [&](int32_t divide) { return own.rect.bottom <= divide && divide <= next.top; });
  const bool isInRow = std::ranges::any_of(blocks, [&](const Block& block) {
    return isBeside(block) && std::abs(block.place.top - next.top) < kSameHeight;
  });
  const bool wentOn = blocks[left - 1].place.top >= other.rect.bottom;
  const int32_t white = next.top - std::max(own.rect.bottom, other.rect.bottom);
  return isParted || isInRow || (!wentOn && white > std::max(own.white, other.white)) ? at : left;
}

/// Whether the sentence at the end of a text goes on in another one.
bool IsCutBetween(const zqCSO& text, const zqCSO& rest, const zqOrderFrame& frame) {
  if (!IsOwnText(text) || !IsOwnText(rest)) return false;
  const std::vector<zqCSO*> lines = LinesFromTop(text, frame), others = LinesFromTop(rest, frame);
  return !lines.empty() && !others.empty() &&
         IsSentenceCut(static_cast<zqTextLine&>(*lines.back()), static_cast<zqTextLine&>(*others.front()));
}

}  // namespace

void ReadColumnsToTheirEnd(std::vector<zqCSO*>& order, const std::vector<int32_t>& divides,
                           const zqOrderFrame& frame) {
  std::vector<Block> blocks;
  for (const zqCSO* object : order) blocks.emplace_back(*object, frame);
  for (size_t i = 2; i < order.size(); ++i) {
    const size_t left = blocks[i].isText ? LeftAt(blocks, i, divides) : i;
    // The last words of a text beside a box may stand below that.
    if (left < i && IsCutBetween(*order[i - 1], *order[i], frame) &&
        !IsCutBetween(*order[left - 1], *order[i], frame))
      continue;
    const auto move = [&](auto& list) { std::rotate(&list[left], &list[i], &list[i] + 1); };
    move(order);
    move(blocks);
  }
}
