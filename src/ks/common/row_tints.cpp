#include "ks/common/row_tints.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "ks/common/geometry.h"

namespace {

bool AreBeside(const zqRect& a, const zqRect& b) {
  constexpr int32_t kJoint = 30;  // units, between the tints of two cells
  return a.left <= b.right + kJoint && b.left <= a.right + kJoint;
}

/// A cell over several rows is part of each.
void GiveTallCellsToRows(std::vector<zqRect>& rows) {
  std::vector<zqRect> tall;
  for (const zqRect& cell : rows) {
    const auto isBeside = [&](const zqRect& row) {
      return 4 * row.Height() < 3 * cell.Height() && AreBeside(row, cell) &&
             !segm::Overlap(Inflated(row, -zqSameTintEdge, 0).XProj(), cell.XProj()) &&
             segm::Covers(Inflated(cell, 0, zqSameTintEdge).YProj(), row.YProj());
    };
    if (std::ranges::count_if(rows, isBeside) < 2) continue;
    tall.push_back(cell);
    for (zqRect& row : rows)
      if (isBeside(row))
        row.left = std::min(row.left, cell.left), row.right = std::max(row.right, cell.right);
  }
  std::erase_if(rows, [&](const zqRect& row) { return std::ranges::find(tall, row) != tall.end(); });
}

}  // namespace

std::vector<zqRect> zqRowTints(std::vector<zqRect> pieces) {
  constexpr size_t kMostPieces = 2000;
  std::vector<zqRect> rows;
  if (pieces.size() > kMostPieces) return rows;
  std::ranges::sort(pieces, {}, [](const zqRect& tint) { return std::pair(tint.top, tint.left); });
  for (const zqRect& piece : pieces) {
    const auto row = std::ranges::find_if(rows, [&](const zqRect& tint) {
      return std::abs(tint.top - piece.top) <= zqSameTintEdge &&
             std::abs(tint.bottom - piece.bottom) <= zqSameTintEdge && AreBeside(tint, piece);
    });
    row == rows.end() ? rows.push_back(piece) : row->Enclose(piece);
  }
  GiveTallCellsToRows(rows);
  return rows;
}
