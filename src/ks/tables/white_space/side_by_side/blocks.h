#pragma once
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "ks/tables/white_space/side_by_side/bands.h"

namespace wst {

/// A text that stands beside others.
struct Block {
  zqRect place;
  std::vector<zqTextLine*> lines;

  /// Where its text stands, without the room beside higher ones.
  zqSegm Height() const;
  int32_t Rows() const { return RowCount(CollectTextLines(lines)); }
  /// Whether most of its rows have several cells.
  bool HasRows() const;
  bool HasWord() const;
  /// In several rows.
  bool SaysMoreThanNames() const;
};

/// What stands in these columns of some bands, a text to a column.
std::vector<Block> BlocksIn(Bands bands, const OneDSet& columns);
/// The lines of each.
std::vector<std::vector<zqTextLine*>> LinesOf(std::span<const Block> blocks);

}  // namespace wst
