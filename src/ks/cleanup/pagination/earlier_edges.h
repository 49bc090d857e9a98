#pragma once
#include <cstdint>
#include <string_view>
#include <vector>

#include "foundation/rect.h"
#include "ks/cleanup/pagination/running_words.h"

/// What the two pages before the current one say in single lines, for those who have to know a running head
/// before all pages are known: they may differ on left and right pages. Nothing on the first page, and
/// nothing that stands in tables, whose columns may have the same names at the same place.
class zqEarlierEdges {
 public:
  zqEarlierEdges();

  /// Whether one of them has these words at this place, with the number of its own page. Passes out whether
  /// there is such a number.
  bool Have(std::wstring_view text, const zqRect& place, bool& countsOn) const;

 private:
  struct Line {
    int64_t pagesBefore;
    zqRect place;
    std::vector<zqRunningWords> pieces;
  };
  std::vector<Line> m_lines;
};
