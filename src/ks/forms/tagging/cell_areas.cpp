/*
 * Works out where the rows and columns of a table lie, and from that the rectangle of each cell.
 * AddCells gathers the fixed size and the extent of the content for each track from the cells that
 * span no other; Borders turns these into border positions, separately for rows and columns. A
 * cell then reaches from the border at its index to the one as many tracks on as it spans. A table
 * without painted content, or with a cell beyond the grid's limit, adds nothing.
 */
#include "ks/forms/tagging/cell_areas.h"

#include <algorithm>

#include "ks/common/geometry.h"
#include "ks/common/tree_tools.h"
#include "model/table.h"
#include "model/table_cell.h"

namespace {

/// A row or a column of a table.
struct Track {
  int32_t size = 0;  ///< with its border, as the document tells it; 0 when it does not
  zqSegm content;    ///< not valid when all its cells are empty

  bool IsEmpty() const { return content.start >= content.end; }
};
using Tracks = std::vector<Track>;

/// From the sizes of all tracks: as they lie when each holds its content.
std::vector<int32_t> BordersBySize(const Tracks& tracks) {
  std::vector<int32_t> borders{0};
  for (const Track& track : tracks) borders.push_back(zqClampCoord(int64_t{borders.back()} + track.size));
  // These bound the shift that puts each content inside its track. Sizes of 100 and 100 with
  // contents 510 to 580 and 610 to 690 allow 490 to 510; the middle, 500, gives the borders 500,
  // 600 and 700. If content is larger than its track, the middle shares out the excess.
  int64_t least = INT32_MIN, most = INT32_MAX;
  for (size_t i = 0; i < tracks.size(); ++i) {
    if (tracks[i].IsEmpty()) continue;
    least = std::max(least, int64_t{tracks[i].content.end} - borders[i + 1]);
    most = std::min(most, int64_t{tracks[i].content.start} - borders[i]);
  }
  for (int32_t& border : borders) border = zqClampCoord(border + (least + most) / 2);
  return borders;
}

/// Half-way between the contents of neighbours. Empty tracks share the room between others evenly, and those
/// at the ends are as large as the others are on average.
std::vector<int32_t> BordersByContent(const Tracks& tracks) {
  std::vector<size_t> filled;
  for (size_t i = 0; i < tracks.size(); ++i) {
    if (!tracks[i].IsEmpty()) filled.push_back(i);
  }
  // At least one track must be filled here; Borders sees to that before the call.
  const Track &first = tracks[filled.front()], &last = tracks[filled.back()];
  const auto steps = static_cast<int64_t>(filled.back() - filled.front());
  // A single filled track has no other to measure by, so it is taken as twice as large as its
  // content.
  const int64_t pitch = steps > 0 ? (int64_t{last.content.start} - first.content.start) / steps
                                  : 2 * segm::WideLength(first.content);
  std::vector<int32_t> borders(tracks.size() + 1);
  const auto set = [&](size_t border, size_t from, int64_t step) {
    // Borders are counted from the centre of the content: half a step before it when along is 0,
    // half a step behind it when along is 1.
    const auto along = static_cast<int64_t>(border) - static_cast<int64_t>(from);
    const zqSegm& content = tracks[from].content;
    borders[border] = zqClampCoord((content.end + content.start + (2 * along - 1) * step) / 2);
  };
  for (size_t i = 0; i <= filled.front(); ++i) set(i, filled.front(), pitch);
  for (size_t i = filled.back() + 1; i < borders.size(); ++i) set(i, filled.back(), pitch);
  for (size_t k = 0; k + 1 < filled.size(); ++k) {
    const size_t from = filled[k], to = filled[k + 1];
    const zqSegm &a = tracks[from].content, &b = tracks[to].content;
    // The step goes from centre to centre: 100 and 400 with two empty tracks between them give a
    // step of 100 and borders at 150, 250 and 350. Direct neighbours are parted in the middle of
    // their gap instead, which differs when their contents are of unequal size.
    const int64_t step = (int64_t{b.start} + b.end - a.start - a.end) / 2 / static_cast<int64_t>(to - from);
    for (size_t i = from + 1; i <= to; ++i) set(i, from, step);
    if (to == from + 1) borders[to] = zqClampCoord((int64_t{a.end} + b.start) / 2);
  }
  return borders;
}

/// Nothing when no cell has any content.
std::vector<int32_t> Borders(const Tracks& tracks) {
  if (std::ranges::all_of(tracks, &Track::IsEmpty)) return {};
  // One track without a fixed size is enough to make the whole axis go by content.
  const bool sized = std::ranges::all_of(tracks, [](const Track& track) { return track.size > 0; });
  return sized ? BordersBySize(tracks) : BordersByContent(tracks);
}

/// What is painted in the cell.
zqRect ContentOf(zqCSO& cell) {
  zqRect area;
  for (const zqCSO* object : zqCollect(cell, zqAnyLeaf)) area.Enclose(object->m_visRect);
  return area;
}

void AddCells(zqTable& table, std::vector<zqCellArea>& areas) {
  table.SetCellIndices();  // they are of use even when the grid has holes
  const std::vector<zqTableCell*> cells = zqCollect<zqTableCell>(table, zqTypeTableCell, zqTypeTable);
  // This is checked before the tracks are resized, as a huge index or span would ask for that many
  // of them.
  const auto isTooLarge = [](const zqTableCell* cell) {
    constexpr int64_t kMost = zqGridCoords::kMaxCount;
    return int64_t{cell->m_rowIndex} + cell->m_rowSpan > kMost ||
           int64_t{cell->m_colIndex} + cell->m_colSpan > kMost;
  };
  if (std::ranges::any_of(cells, isTooLarge)) return;
  Tracks rows, columns;
  const auto add = [](Tracks& tracks, int32_t index, int32_t span, int32_t size, const zqSegm& content) {
    const auto end = static_cast<size_t>(index) + static_cast<size_t>(std::max(span, 1));
    if (tracks.size() < end) tracks.resize(end);
    // A spanning cell does not tell how its size is shared out. It only makes the list long enough
    // for its last border to exist.
    if (span > 1) return;
    Track& track = tracks[end - 1];
    track.size = std::max(track.size, size);
    if (content.start >= content.end) return;
    if (track.IsEmpty()) track.content = content;
    track.content.Enclose(content);
  };
  for (zqTableCell* cell : cells) {
    const zqRect content = ContentOf(*cell);
    // Just the top or the left border is added to a size, so that a border between two tracks
    // counts once.
    const auto border = [&](zqDirection side) { return zqClampCoord(cell->BorderWidth(side) + 0.5); };
    add(rows, cell->m_rowIndex, cell->m_rowSpan, cell->m_heightFixed ? cell->m_height + border(zqDirTop) : 0,
        content.YProj());
    add(columns, cell->m_colIndex, cell->m_colSpan,
        cell->m_widthFixed ? cell->m_width + border(zqDirLeft) : 0, content.XProj());
  }
  const std::vector<int32_t> y = Borders(rows), x = Borders(columns);
  if (y.empty() || x.empty()) return;
  for (zqTableCell* cell : cells) {
    const auto row = static_cast<size_t>(cell->m_rowIndex), column = static_cast<size_t>(cell->m_colIndex);
    areas.push_back({cell,
                     {y[row], y[row + static_cast<size_t>(std::max(cell->m_rowSpan, 1))], x[column],
                      x[column + static_cast<size_t>(std::max(cell->m_colSpan, 1))]}});
  }
}

}  // namespace

std::vector<zqCellArea> CellAreas(zqCSO& page) {
  std::vector<zqCellArea> areas;
  for (zqTable* table : zqCollect<zqTable>(page, zqTypeTable)) AddCells(*table, areas);
  return areas;
}
