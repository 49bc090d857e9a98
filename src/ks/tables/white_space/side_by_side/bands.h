#pragma once
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "ks/tables/white_space/line_matrix.h"
#include "ks/tables/white_space/table_page.h"
#include "model/text_line.h"

namespace wst {

/// What was written before anything below it: a line, a row of cells, or texts side by side. Those that were
/// written one after the other are one band, and the rows of a table are a band each.
struct Band {
  explicit Band(zqTextLine& line) : lines{&line}, place(PlaceOf(line)) {}
  void Add(Band&& later) {
    lines.insert(lines.end(), later.lines.begin(), later.lines.end());
    Grow(place, later.place);
    goesRoundBox |= later.goesRoundBox;
  }

  std::vector<zqTextLine*> lines;  ///< as they were written
  zqRect place;
  OneDSet cells;
  int32_t lineHeight = kUnmeasured;
  bool goesRoundBox = false;  ///< a text that has more lines over or under what stands beside it
};
using Bands = std::span<const Band>;

/// The text of a region in bands, from the top down.
std::vector<Band> BandsOf(zqCSO& region);

inline constexpr int32_t kFarthestLines = 3;  ///< from what belongs together

/// Between a band and the one above it.
inline int64_t GapAbove(Bands bands, size_t band) {
  return GapBetween(bands[band - 1].place.YProj(), bands[band].place.YProj());
}
/// Whether two bands are rows of one table.
bool ShareColumns(const Band& a, const Band& b);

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
