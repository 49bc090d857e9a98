#include "ks/tables/ruled/boxes_apart.h"

#include <algorithm>
#include <functional>
#include <utility>
#include <vector>

#include "ks/cleanup/ruling_lines/area_text.h"
#include "ks/cleanup/ruling_lines/ruling_page.h"
#include "ks/common/drawn_signs.h"
#include "ks/common/geometry.h"
#include "ks/common/object_kinds.h"
#include "ks/common/tree_tools.h"
#include "ks/tables/grid/depot.h"
#include "ks/tables/grid/prototype.h"
#include "ks/tables/table_content.h"
#include "model/graphic.h"

namespace {

/// The places between the lines of a grid, with a ring of them around it, and what is drawn between two.
class Places {
 public:
  Places(const zqTblPrototype& grid, zqCSO& page)
      : m_grid(grid),
        m_across(Middles(grid.vertLines)),
        m_down(Middles(grid.horzLines)),
        m_places(Rows() * Columns()) {
    // The sides of boxes in a row are beams as long as the row, like the dashes of a line.
    for (zqCSO* path : ObjectsUnder(page, zqAnyPath)) {
      const zqRect& place = VisibleRectOf(*path);
      if (!RectsOverlap(place, grid.outerRect)) continue;
      if (const zqLineShape shape = IsRectALine(place, kLineRatio); shape != zqShapeNoLine && IsThin(place)) {
        Draw(place, shape == zqShapeHorizontal);
      } else if (path->IsOfType(zqTypeRect) || GoesRoundItsBox(static_cast<const zqGraphic&>(*path))) {
        for (const int32_t y : {place.top, place.bottom - 1}) Draw({y, y + 1, place.left, place.right}, true);
        for (const int32_t x : {place.left, place.right - 1})
          Draw({place.top, place.bottom, x, x + 1}, false);
      }
    }
  }

  void AddText(const zqPoint& at) {
    const auto place = [](const OneDSet& lines, int32_t where) {
      return static_cast<size_t>(
          std::ranges::count_if(lines, [where](const zqSegm& line) { return line.start <= where; }));
    };
    m_places[place(m_grid.horzLines, at.y) * Columns() + place(m_grid.vertLines, at.x)].hasText = true;
  }

  /// Marks all that no line parts from the page around, where a line may run on.
  void FindOpen() {
    Visit(
        0, [&](size_t from, size_t to, bool ruled) { return !ruled || (IsAround(from) && IsAround(to)); },
        [](Place& place) { place.open = true; });
  }

  /// Whether a line runs through the open.
  bool HasLineInOpen() const {
    for (size_t i = 0; i < m_places.size(); ++i) {
      const Place& place = m_places[i];
      const auto isOpen = [&](size_t next) {
        return place.open && m_places[next].open && !(IsAround(i) && IsAround(next));
      };
      if ((place.ruledBehind && isOpen(i + 1)) ||
          (place.ruledBelow && isOpen(i + Columns()) && !IsRuledAcross(i / Columns())))
        return true;
    }
    return false;
  }

  /// Groups of closed places: how many have text, and how many of these have no line between columns.
  std::pair<int, int> CountGroups() {
    int groups = 0, boxes = 0;
    for (size_t first = 0; first < m_places.size(); ++first) {
      if (m_places[first].open || m_places[first].seen) continue;
      bool hasText = false, hasColumns = false;
      Visit(
          first,
          [&](size_t from, size_t to, bool ruled) {
            if (m_places[to].open) return false;
            hasColumns |= ruled && from / Columns() == to / Columns();
            return true;
          },
          [&](Place& place) { hasText |= place.hasText; });
      groups += hasText;
      boxes += hasText && !hasColumns;
    }
    return {groups, boxes};
  }

 private:
  struct Place {
    bool ruledBelow = false, ruledBehind = false;  ///< a line parts it from the next one
    bool open = false, hasText = false, seen = false;
  };

  bool IsAround(size_t place) const {
    const size_t row = place / Columns(), column = place % Columns();
    return row == 0 || row + 1 == Rows() || column == 0 || column + 1 == Columns();
  }
  /// Below a row from one side to the other, as below the heads of a table whose cells stand apart.
  bool IsRuledAcross(size_t row) const {
    const auto first = m_places.begin() + static_cast<std::ptrdiff_t>(row * Columns());
    return std::all_of(first + 1, first + static_cast<std::ptrdiff_t>(Columns()) - 1,
                       std::mem_fn(&Place::ruledBelow));
  }
  static bool IsThin(const zqRect& line) {
    constexpr int32_t kThickest = 20;  // units
    return ShorterSide(line) <= kThickest;
  }
  static std::vector<int32_t> Middles(const OneDSet& lines) {
    constexpr int32_t kBeyond = 8;  // units
    std::vector<int32_t> middles{lines.Start() - kBeyond};
    const zqSegm* last = nullptr;
    for (const zqSegm& line : lines) {
      if (last != nullptr) middles.push_back(segm::Middle({last->end, line.start}));
      last = &line;
    }
    middles.push_back(lines.End() + kBeyond);
    return middles;
  }
  size_t Rows() const { return m_down.size(); }
  size_t Columns() const { return m_across.size(); }

  void Draw(const zqRect& line, bool horizontal) {
    const std::vector<int32_t>&across = horizontal ? m_down : m_across,
          &along = horizontal ? m_across : m_down;
    const zqSegm length = horizontal ? line.XProj() : line.YProj();
    const auto next =
        std::ranges::upper_bound(across, segm::Middle(horizontal ? line.YProj() : line.XProj()));
    if (next == across.begin() || next == across.end()) return;
    const auto at = static_cast<size_t>(next - across.begin()) - 1;
    for (size_t i = 0; i < along.size(); ++i) {
      if (along[i] < length.start || along[i] >= length.end) continue;
      if (horizontal)
        m_places[at * Columns() + i].ruledBelow = true;
      else
        m_places[i * Columns() + at].ruledBehind = true;
    }
  }

  /// From place to place, as far as the way is free.
  template <class IsFree, class Do>
  void Visit(size_t first, IsFree&& isFree, Do&& act) {
    m_places[first].seen = true;
    for (std::vector<size_t> reached{first}; !reached.empty();) {
      const size_t from = reached.back(), row = from / Columns(), column = from % Columns();
      reached.pop_back();
      act(m_places[from]);
      const auto go = [&](size_t to, bool ruled) {
        if (!isFree(from, to, ruled) || std::exchange(m_places[to].seen, true)) return;
        reached.push_back(to);
      };
      if (column > 0) go(from - 1, m_places[from - 1].ruledBehind);
      if (column + 1 < Columns()) go(from + 1, m_places[from].ruledBehind);
      if (row > 0) go(from - Columns(), m_places[from - Columns()].ruledBelow);
      if (row + 1 < Rows()) go(from + Columns(), m_places[from].ruledBelow);
    }
  }

  const zqTblPrototype& m_grid;
  const std::vector<int32_t> m_across, m_down;
  std::vector<Place> m_places;
};

}  // namespace

bool AreBoxesApart(const zqTblPrototype& grid, zqCSO& page) {
  constexpr int64_t kMost = 10'000;  // cells, far more than a chart has
  const int64_t cells = int64_t{grid.GetNumbOfRows()} * grid.GetNumbOfCols();
  if (cells == 0 || cells > kMost) return false;
  Places places(grid, page);
  for (zqCSO* text : LooseTexts(&page))
    if (RectsOverlap(VisibleRectOf(*text), grid.innerRect)) places.AddText(VisibleRectOf(*text).Center());
  places.FindOpen();
  const auto [groups, boxes] = places.CountGroups();
  return places.HasLineInOpen() && boxes > 1 && 2 * boxes > groups;
}
