#include "ks/common/edge_rows.h"

#include <algorithm>
#include <vector>

bool zqKeepsAway(std::span<const zqEdgeRow> rows, int32_t lineSize) {
  if (rows.size() < 2) return !rows.empty();
  const zqEdgeRow& outermost = rows.front();
  if (outermost.white <= outermost.size) return false;
  std::vector<int32_t> whites;
  for (size_t i = 1; i < rows.size(); ++i) {
    const int32_t lines = rows[i].size / std::max(lineSize, 1);
    if (lines > 1) whites.insert(whites.end(), static_cast<size_t>(lines - 1), 0);
    if (i + 1 < rows.size()) whites.push_back(rows[i].white);
  }
  if (whites.empty()) return true;
  const auto usual = whites.begin() + std::ssize(whites) / 2;
  std::ranges::nth_element(whites, usual);
  return outermost.white > int64_t{*usual} + outermost.size / 4;
}
