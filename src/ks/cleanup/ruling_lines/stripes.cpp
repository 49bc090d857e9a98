/*
 * Finds tinted table rows that take turns with untinted ones. Filled rectangles are merged into
 * tints, and tints of one width that touch or overlap are stacked into blocks. A block counts if a
 * bare strip holding text parts it from the next block of its width below, or if it stands alone
 * between two such strips that end at rules. The page supplies the fills, lines and texts, and its
 * smallest text height decides which fills are big enough.
 */
#include "ks/cleanup/ruling_lines/stripes.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <utility>

#include "ks/cleanup/ruling_lines/ruling_page.h"
#include "ks/common/geometry.h"
#include "ks/common/row_tints.h"
#include "model/cso.h"

namespace {

/// Tints of one width on top of each other, and the row of each.
struct Block {
  zqRect rect;
  std::vector<zqRect> rows;
};

bool SameWidth(const zqRect& a, const zqRect& b) {
  return std::abs(a.left - b.left) <= zqSameTintEdge && std::abs(a.right - b.right) <= zqSameTintEdge;
}

/// From the top down.
std::vector<Block> BlocksOfTints(zqRulingPage& page) {
  std::vector<Block> blocks;
  for (const zqRect& row : TintsAcross(page)) {
    // A row of the same width that starts further below the block than the tolerance opens a new
    // block, so a bare row splits the stack.
    const auto block = std::ranges::find_if(blocks, [&](const Block& above) {
      return SameWidth(above.rect, row) && row.top <= above.rect.bottom + zqSameTintEdge;
    });
    if (block == blocks.end()) {
      blocks.push_back({row, {row}});
    } else {
      block->rect.Enclose(row);
      block->rows.push_back(row);
    }
  }
  return blocks;
}

/// Whether rows stand on the bare paper there, without rules between their columns.
bool HoldsBareRows(zqRulingPage& page, const std::vector<Block>& blocks, const zqRect& area) {
  const auto isTinted = [&](const Block& block) {
    // The strips asked about border on tinted blocks; without shrinking the area, a slight overlap
    // at the edge would count as a tint inside it.
    return RectsOverlap(Inflated(area, -zqSameTintEdge), block.rect);
  };
  const auto partsColumns = [&](const zqCSO* rule) {
    // In a strip 40 units high, a vertical rule must cover at least 21 of them to count.
    return rule->IsOfType(zqTypeVerticalLine) && 2 * zqYProjOverlap(rule->m_visRect, area) > area.Height();
  };
  const auto isInside = [&](const zqCSO* text) { return area.Contains(text->m_visRect, 50); };
  return std::ranges::any_of(page.textElems.Near(area), isInside) && std::ranges::none_of(blocks, isTinted) &&
         std::ranges::none_of(page.Cache(kLineCache).Near(area), partsColumns);
}

/// How far the next tint of the same table may be.
int32_t Reach(const Block& block) {
  // Two and a half times the tallest row: 50 units for one of 20.
  return 5 * std::ranges::max(block.rows, {}, &zqRect::Height).Height() / 2;
}

/// Whether a single tint stands between bare rows, and these between rules of its width.
bool StandsAmidRows(zqRulingPage& page, const std::vector<Block>& blocks, const Block& block) {
  zqRect above = block.rect, below = block.rect;
  const zqRect near = Inflated(block.rect, 0, Reach(block));
  for (const zqCSO* rule : page.Cache(kLineCache).Near(near)) {
    const zqRect& rect = rule->m_visRect;
    if (!rule->IsOfType(zqTypeHorizontalLine) || !SameWidth(rect, block.rect)) continue;
    // No test of the side is needed: a rule below the tint cannot lower this minimum, nor one
    // above it raise the maximum. With a tint from 100 to 120 and rules at 59–60 and 160–161, the
    // strips become 60–100 and 120–160.
    above.top = std::min(above.top, rect.bottom);
    below.bottom = std::max(below.bottom, rect.top);
  }
  above.bottom = block.rect.top;
  below.top = block.rect.bottom;
  return above.IsValid() && below.IsValid() && HoldsBareRows(page, blocks, above) &&
         HoldsBareRows(page, blocks, below);
}

}  // namespace

std::vector<zqRect> TintsAcross(zqRulingPage& page) {
  std::vector<zqRect> pieces;
  for (const zqCSO* fill : page.Cache(kVectorCache).Objects())
    if (fill->IsOfType(zqTypeRect) && ShorterSide(fill->m_visRect) > page.minTextHeight &&
        !fill->IsWhite(zqPaper, false))
      pieces.push_back(fill->m_visRect);
  return zqRowTints(std::move(pieces));
}

std::vector<zqRect> FindStripes(zqRulingPage& page) {
  const std::vector<Block> blocks = BlocksOfTints(page);
  std::vector<bool> inTurn(blocks.size());
  for (size_t i = 0; i < blocks.size(); ++i) {
    const Block& above = blocks[i];
    const auto next =
        std::find_if(blocks.begin() + static_cast<ptrdiff_t>(i) + 1, blocks.end(), [&](const Block& block) {
          return SameWidth(block.rect, above.rect) && block.rect.top > above.rect.bottom;
        });
    if (next != blocks.end()) {
      const zqRect between(above.rect.bottom, next->rect.top, above.rect.left, above.rect.right);
      // The taller block sets the limit, and one bare strip confirms both its neighbours.
      if (between.Height() <= std::max(Reach(above), Reach(*next)) && HoldsBareRows(page, blocks, between))
        inTurn[i] = inTurn[static_cast<size_t>(next - blocks.begin())] = true;
    }
    // Reached by a block that no neighbour above or below has confirmed.
    if (!inTurn[i]) inTurn[i] = StandsAmidRows(page, blocks, above);
  }
  std::vector<zqRect> stripes;
  for (size_t i = 0; i < blocks.size(); ++i)
    if (inTurn[i]) std::ranges::copy(blocks[i].rows, std::back_inserter(stripes));
  return stripes;
}
