#include "ks/forms/order/form_layout.h"

#include <algorithm>
#include <cmath>

#include "foundation/complex.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "model/forms/form_iter.h"

namespace {

zqRect Transposed(const zqRect& r) { return {r.left, r.right, r.top, r.bottom}; }

/// Each line judges by its own thickness what meets it, so a crossing need not be mutual.
void RecordCrossings(const zqFormBands& lines, const zqFormBands& others) {
  for (const zqFormBand& band : lines) {
    const int32_t reach = band.line->Tolerance();
    const int32_t dx = band.line->IsHorizontal() ? reach : 0, dy = reach - dx;
    const zqRect a = Inflated(band.rect, dx, dy);
    if (!a.IsValid()) continue;
    for (const zqFormBand& other : others.Near(a)) {
      const zqRect b = Inflated(other.rect, dy, dx);
      if (segm::Meet(a.YProj(), b.YProj()) && segm::Meet(a.XProj(), b.XProj()) && b.IsValid())
        band.line->AddCrossPoint(*other.line);
    }
  }
}

/// What is left of a grid without the taken areas, as rectangles that are as wide as they can be.
zqComplex FreeCells(int32_t rows, int32_t columns, const std::vector<zqRect>& taken) {
  std::vector<std::vector<char>> grid(static_cast<size_t>(rows),
                                      std::vector<char>(static_cast<size_t>(columns)));
  for (zqRect r : taken) {
    r.ClipTo({0, rows, 0, columns});
    for (int32_t y = r.top; y < r.bottom && r.left < r.right; ++y)
      std::fill_n(grid[static_cast<size_t>(y)].begin() + r.left, r.Width(), true);
  }
  zqComplex free;
  for (auto row = grid.begin(), next = row; row != grid.end(); row = next) {
    next = std::find_if(row, grid.end(), [&](const auto& other) { return other != *row; });
    const auto column = [&](auto cell) { return static_cast<int32_t>(cell - row->begin()); };
    for (auto from = std::find(row->begin(), row->end(), false); from != row->end();) {
      const auto to = std::find(from, row->end(), true);
      free.FastAdd(static_cast<int32_t>(row - grid.begin()), static_cast<int32_t>(next - grid.begin()),
                   column(from), column(to));
      from = std::find(to, row->end(), false);
    }
  }
  free.Update();
  return free;
}

}  // namespace

void zqFormBands::Add(const zqRect& rect, zqOrthLine* line) {
  const int32_t position = m_horizontal ? rect.Center().y : rect.Center().x;
  m_bands.insert(std::ranges::upper_bound(m_bands, position, {}, &zqFormBand::position),
                 {rect, position, line});
  m_thickest = std::max(m_thickest, LengthAcross(rect, m_horizontal));
}

std::span<const zqFormBand> zqFormBands::Near(const zqRect& area) const {
  const zqSegm across = ExtentAcross(area, m_horizontal);
  const auto first = std::partition_point(
      begin(), end(), [&](const zqFormBand& b) { return b.position + m_thickest < across.start; });
  return {first, std::partition_point(first, end(), [&](const zqFormBand& b) {
            return b.position - m_thickest <= across.end;
          })};
}

zqFormIndex::zqFormIndex(const zqOrderFormField& layout, uint32_t kinds) {
  for (zqFormObject* object : zqFormObjects(layout.page, kinds)) {
    zqRect rect = object->m_rect;
    if (object->IsOfType(zqFormStaticText)) {
      const auto& text = static_cast<const zqStaticText&>(*object);
      rect.bottom = std::max(rect.bottom, text.m_baseline + layout.TextSize(text));
    }
    m_objects.Add(object, rect);
  }
}

void ClearLists(zqOrderFormField& layout) {
  layout.texts.clear();
  for (zqFormBands* bands : {&layout.horzOrths, &layout.vertOrths, &layout.horzLines, &layout.vertLines,
                             &layout.horzSpaces, &layout.vertSpaces})
    bands->Clear();
}

void CreateTextLists(zqOrderFormField& layout) {
  layout.texts = zqFormObjects<zqStaticText>(layout.page, zqFormStaticText);
  double characters = 0, sum = 0, squares = 0;
  for (const zqStaticText* text : layout.texts) {
    const double length = text->m_text.length();
    characters += length;
    sum += length * text->m_size;
    squares += length * text->m_size * text->m_size;
  }
  const double mean = characters > 0 ? sum / characters : 0;
  const double variance = characters > 1 ? (squares - characters * mean * mean) / (characters - 1) : 0;
  const double scale = layout.page.m_resolution / (10.0 * zqPointsPerInch);  // sizes are tenths of points
  layout.textSize = zqClampCoord(scale * mean + 0.5);
  layout.textDev = zqClampCoord(scale * std::sqrt(std::max(variance, 0.0)) + 0.5);
}

void CreateOrthsLists(zqOrderFormField& layout) {
  layout.horzOrths.Clear();
  layout.vertOrths.Clear();
  int32_t numbered = 0;
  for (zqOrthLine* line : zqFormObjects<zqOrthLine>(layout.page, zqFormOrthLine)) {
    line->DoneCrossPoints();
    (line->IsHorizontal() ? layout.horzOrths : layout.vertOrths).Add(line->m_rect, line);
    if (line->m_id == 0) line->m_id = ++numbered;
  }
  RecordCrossings(layout.vertOrths, layout.horzOrths);
  RecordCrossings(layout.horzOrths, layout.vertOrths);
}

void CreateLinesLists(zqOrderFormField& layout) {
  const auto takeFree = [&](const zqFormBands& lines, zqFormBands& free) {
    free.Clear();
    for (const zqFormBand& band : lines) {
      zqRect shown;
      if (band.line->NumCrossPoint() == 0 && zqRect::Intersection(band.rect, layout.page.m_rect, shown))
        free.Add(shown);
    }
  };
  takeFree(layout.vertOrths, layout.vertLines);
  takeFree(layout.horzOrths, layout.horzLines);
}

void CreateSpaceLists(zqOrderFormField& layout) {
  constexpr int32_t kCellsPerInch = 32;
  constexpr int32_t kLengthPerThickness = 12;
  const zqRect& page = layout.page.m_rect;
  const int32_t cell = layout.Inch(kCellsPerInch), resolution = layout.page.m_resolution;

  std::vector<zqRect> taken;
  for (const zqFormObject* mark : zqFormObjects(layout.page, zqFormMarks)) {
    const zqRect& r = mark->m_rect;
    const int32_t top = (r.top - page.top) / cell, left = (r.left - page.left) / cell;
    taken.emplace_back(top, std::max((r.bottom - page.top) / cell, top + 1), left,
                       std::max((r.right - page.left) / cell, left + 1));
  }

  // A space is at least so many sizes of the larger text thick. Vertical ones are sought with the page on its
  // side.
  const auto findSpaces = [&](zqFormBands& spaces, bool horizontal, int64_t textSizes) {
    const auto cells = [&](int64_t units) { return (units * kCellsPerInch + resolution / 2) / resolution; };
    const int64_t thickness = textSizes * (layout.textSize + layout.textDev);
    const zqRect whole = horizontal ? page : Transposed(page);
    const zqComplex free = FreeCells(whole.Height() / cell, whole.Width() / cell, taken);
    spaces.Clear();
    for (const zqRect& r : free) {
      if (r.Height() < cells(thickness) || r.Width() < cells(kLengthPerThickness * thickness) ||
          r.Width() < r.Height())
        continue;
      zqRect space(cell * (r.top + 1), cell * (r.bottom - 1), cell * (r.left - 1), cell * (r.right + 1));
      space.ClipTo(whole);
      if (space.IsValid()) spaces.Add(horizontal ? space : Transposed(space));
    }
  };
  findSpaces(layout.horzSpaces, true, 3);
  std::ranges::transform(taken, taken.begin(), Transposed);
  findSpaces(layout.vertSpaces, false, 2);
}
