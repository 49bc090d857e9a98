#include "ks/cleanup/prepare/dense_drawings.h"

#include <algorithm>
#include <cstdint>
#include <utility>

#include "foundation/rect.h"
#include "ks/common/geometry.h"
#include "ks/common/tree_tools.h"
#include "model/cso.h"
#include "model/image.h"
#include "model/obj_list.h"
#include "model/stand_in.h"

namespace {

/// The page in squares. Strokes belong together when the squares that they reach are neighbours.
class Squares {
 public:
  explicit Squares(const zqRect& page)
      : m_page(page),
        m_columns(page.Width() / kSize + 1),
        m_rows(page.Height() / kSize + 1),
        m_strokes(static_cast<size_t>(m_columns + 1) * static_cast<size_t>(m_rows + 1)),
        m_group(m_strokes.size(), kNone) {}

  /// Notes the corners only, so it costs the same for any size.
  void Add(const zqRect& rect) {
    const zqRect reached = Reached(rect);
    ++m_strokes[At(reached.top, reached.left)];
    --m_strokes[At(reached.top, reached.right)];
    --m_strokes[At(reached.bottom, reached.left)];
    ++m_strokes[At(reached.bottom, reached.right)];
  }
  /// Answers the shapes of the groups.
  std::vector<zqComplex> Group() {
    const auto before = [this](int32_t row, int32_t column) {
      return row >= 0 && column >= 0 ? m_strokes[At(row, column)] : 0;
    };
    std::vector<zqComplex> shapes;
    for (int32_t row = 0; row < m_rows; ++row) {
      for (int32_t column = 0; column < m_columns; ++column)
        m_strokes[At(row, column)] +=
            before(row - 1, column) + before(row, column - 1) - before(row - 1, column - 1);
    }
    for (int32_t row = 0; row < m_rows; ++row) {
      for (int32_t column = 0; column < m_columns; ++column) {
        if (IsNew(row, column)) shapes.push_back(Spread(row, column, static_cast<int32_t>(shapes.size())));
      }
    }
    return shapes;
  }
  size_t GroupOf(const zqRect& rect) const {
    const zqRect reached = Reached(rect);
    return static_cast<size_t>(m_group[At(reached.top, reached.left)]);
  }

 private:
  static constexpr int32_t kSize = zqUnitsPerInch / 8;
  static constexpr int32_t kNone = -1;

  size_t At(int32_t row, int32_t column) const {
    return static_cast<size_t>(row) * static_cast<size_t>(m_columns + 1) + static_cast<size_t>(column);
  }
  /// In squares; a stroke without breadth reaches one, too.
  zqRect Reached(const zqRect& rect) const {
    const auto square = [](int64_t at, int32_t count) {
      return static_cast<int32_t>(std::clamp<int64_t>(at / kSize, 0, count - 1));
    };
    return {square(int64_t{rect.top} - m_page.top, m_rows),
            square(std::max(int64_t{rect.bottom} - 1, int64_t{rect.top}) - m_page.top, m_rows) + 1,
            square(int64_t{rect.left} - m_page.left, m_columns),
            square(std::max(int64_t{rect.right} - 1, int64_t{rect.left}) - m_page.left, m_columns) + 1};
  }
  bool IsNew(int32_t row, int32_t column) const {
    return row >= 0 && column >= 0 && row < m_rows && column < m_columns && m_strokes[At(row, column)] > 0 &&
           m_group[At(row, column)] == kNone;
  }
  /// Gives the group to the square and all that it leads to.
  zqComplex Spread(int32_t firstRow, int32_t firstColumn, int32_t group) {
    zqComplex shape;
    std::vector<std::pair<int32_t, int32_t>> open{{firstRow, firstColumn}};
    while (!open.empty()) {
      const auto [row, column] = open.back();
      open.pop_back();
      if (!IsNew(row, column)) continue;
      m_group[At(row, column)] = group;
      const int32_t top = m_page.top + row * kSize, left = m_page.left + column * kSize;
      shape.FastAdd(top, top + kSize, left, left + kSize);
      for (const int32_t y : {row - 1, row, row + 1}) {
        for (const int32_t x : {column - 1, column, column + 1}) open.emplace_back(y, x);
      }
    }
    shape.Update();
    return shape;
  }

  zqRect m_page;
  int32_t m_columns;
  int32_t m_rows;
  std::vector<int32_t> m_strokes;  ///< changes from square to square; once grouped, how many reach each
  std::vector<int32_t> m_group;
};

}  // namespace

std::vector<zqDenseDrawing> FindDenseDrawings(const std::vector<zqCSO*>& strokes, const zqRect& page) {
  Squares squares(page);
  for (const zqCSO* stroke : strokes) squares.Add(stroke->m_visRect);
  std::vector<zqDenseDrawing> drawings;
  for (zqComplex& shape : squares.Group()) drawings.push_back({{}, std::move(shape)});
  std::vector<zqRect> bounds(drawings.size());
  for (zqCSO* stroke : strokes) {
    const size_t group = squares.GroupOf(stroke->m_visRect);
    drawings[group].strokes.push_back(stroke);
    bounds[group].Enclose(stroke->m_visRect);
  }
  for (size_t i = 0; i < drawings.size(); ++i) drawings[i].shape &= bounds[i];
  return drawings;
}

zqImage* MakePicture(const zqDenseDrawing& drawing) {
  zqImage* const picture =
      zqPlace(std::make_unique<zqImage>(true), *drawing.strokes.front(), &zqCSO::InsertBefore);
  if (picture == nullptr) return nullptr;
  picture->m_transparent = true;
  picture->m_pieces = std::make_unique<zqObjList<zqCSO>>();
  for (zqCSO* stroke : drawing.strokes) {
    if (!picture->m_pieces->add(*stroke) || !zqTakeZOrder(*picture, *stroke) || !stroke->Remove())
      return nullptr;
  }
  picture->SetRect(drawing.shape.BoundRect(), zqPathBoth);
  picture->SetOutline(drawing.shape, zqPathBoth);
  return picture;
}
