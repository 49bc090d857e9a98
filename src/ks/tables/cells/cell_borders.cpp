/*
 * Matches drawn lines to cell edges in two passes. The constructor turns the sides of each table's
 * cells into strips, merges strips that line up into bands, and then hands each accepted beam to
 * the first band it fits. GetBorders builds the same strip again, finds its band and lets the
 * longest overlapping beam decide the border. Both passes must therefore see the same cell rects
 * and tolerances, and the bands keep bare pointers to the page's beams, which must outlive them.
 */
#include "ks/tables/cells/cell_borders.h"

#include <algorithm>
#include <array>

#include "foundation/onedset.h"
#include "ks/cleanup/ruling_lines/beam.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/tables/table_content.h"
#include "model/graphic.h"
#include "model/table_cell.h"

namespace {

constexpr zqDirection kSides[] = {zqDirTop, zqDirBottom, zqDirLeft, zqDirRight};

bool HoldsMiddle(const zqRect& band, const zqRect& rect, bool horizontal) {
  const zqSegm room = ExtentAcross(band, horizontal), own = ExtentAcross(rect, horizontal);
  const int64_t middle = segm::LowMiddle(own);
  return room.start <= middle && middle <= room.end;
}

/// What a side of the page is called in a table's writing direction.
zqDirection GetDirectionRelativeToTable(zqDirection side, zqCSO& table) {
  // Each coordinate holds the name of its own side, so asking the table's edges for the "before"
  // coordinate gives back the page side that counts as before.
  const zqRect sides(zqDirTop, zqDirBottom, zqDirLeft, zqDirRight);
  const zqEdges edges = table.Edges(false);
  const auto asked = static_cast<int32_t>(side);
  if (edges.Before(sides) == asked) return zqDirBefore;
  if (edges.After(sides) == asked) return zqDirAfter;
  return edges.Start(sides) == asked ? zqDirStart : zqDirEnd;
}

using Rgb = std::array<uint8_t, 3>;

Rgb ColorOf(const zqBeam& beam) {
  // A beam whose owner is missing or is no graphic keeps these zeros and counts as black.
  Rgb rgb{};
  const zqCSO* owner = beam.owner;
  if (owner && owner->IsOfType(zqTypeRect) && static_cast<const zqGraphic*>(owner)->m_filled)
    owner->m_fillColor.GetRGB(rgb[0], rgb[1], rgb[2]);
  else if (owner && owner->IsOfType(zqTypeGraphic))
    owner->m_strokeColor.GetRGB(rgb[0], rgb[1], rgb[2]);
  return rgb;
}

zqLineStyle StyleOf(const zqBeam& beam) {
  if (beam.type & zqBeamDouble) return zqLineDouble;
  const bool broken = beam.lineStyle == zqLineDotted || beam.lineStyle == zqLineDashed;
  return broken ? beam.lineStyle : zqLineSolid;
}

void SetBorderProperties(zqTableCell& cell, zqDirection side, const std::vector<const zqBeam*>& beams,
                         const zqRect& strip, bool horizontal) {
  const zqBeam* longest = nullptr;
  OneDSet lines;
  for (const zqBeam* beam : beams) {
    if (!RectsOverlap(strip, beam->rect)) continue;
    // Extents that touch or overlap fall together here, so a count above one means separate
    // parallel lines along this side, which give a double border.
    lines += ExtentAcross(beam->rect, horizontal);
    if (!longest || LengthAlong(beam->rect, horizontal) > LengthAlong(longest->rect, horizontal))
      longest = beam;
  }
  if (!longest) return;

  int32_t length = 0, width = 0;
  longest->LineLengthAndWidth(&length, &width);
  const Rgb color = ColorOf(*longest);
  Rgb background{};
  const bool invisible =
      cell.BackgroundColor(background[0], background[1], background[2]) && background == color;
  if (invisible || width > LengthAcross(strip, horizontal)) return;
  cell.SetBorderColor(side, true, color[0], color[1], color[2], true);
  cell.SetBorderWidth(side, static_cast<float>(width), true);
  cell.SetBorderStyle(side, lines.Count() > 1 ? zqLineDouble : StyleOf(*longest), true);
}

}  // namespace

zqCellBorders::zqCellBorders(zqCSO& page) {
  std::vector<zqTableCell*> cells = CellsUnder(page);
  std::erase_if(cells, [](zqTableCell* cell) { return !VisibleRectOf(*cell).IsValid(); });
  int32_t width = VisibleRectOf(page).Width(), height = VisibleRectOf(page).Height();
  for (zqTableCell* cell : cells) {
    width = std::min(width, VisibleRectOf(*cell).Width());
    height = std::min(height, VisibleRectOf(*cell).Height());
  }
  // Whole-number division: a narrowest cell of 4 units gives 0, and the strips on left and right
  // edges then have no thickness.
  m_toleranceX = width / 5;
  m_toleranceY = height / 5;

  for (zqTableCell* cell : cells) {
    const zqCSO* table = cell->GetMy(zqTypeTable);
    for (const zqDirection side : kSides) {
      const zqRect strip = GetOverlapRect(*cell, side);
      // Enclosing widens the band, so later strips are tested against the grown one. With a
      // tolerance of 10, an edge at 100 gives 90 to 110; an edge at 104 joins it and makes it 90
      // to 114.
      if (Band* band = FindBand(table, strip, IsTopOrBottom(side)))
        band->rect.Enclose(strip);
      else
        m_bands[IsTopOrBottom(side)].push_back({table, strip, {}});
    }
  }

  // Must come before beams are kept, because ColorOf later reads through their owners.
  ForgetDeletedOwners(page, PageBeams());
  for (const zqBeam& beam : BeamsOf(PageBeams())) {
    if ((beam.type & (zqBeamBuilt | zqBeamVirtual)) != zqBeamBuilt) continue;
    std::vector<Band>& bands = m_bands[beam.horizontal];
    // The middle is compared only across the line, so the overlap test is what keeps apart tables
    // that stand side by side.
    const auto band = std::ranges::find_if(bands, [&](const Band& b) {
      return HoldsMiddle(b.rect, beam.rect, beam.horizontal) && RectsOverlap(b.rect, beam.rect);
    });
    if (band != bands.end()) band->beams.push_back(&beam);
  }
}

zqRect zqCellBorders::GetOverlapRect(zqTableCell& cell, zqDirection side) const {
  zqRect strip = VisibleRectOf(cell);
  if (IsTopOrBottom(side)) {
    strip.top = strip.bottom = side == zqDirTop ? strip.top : strip.bottom;
    strip.Inflate(-m_toleranceX, m_toleranceY);
  } else {
    strip.left = strip.right = side == zqDirLeft ? strip.left : strip.right;
    strip.Inflate(m_toleranceX, -m_toleranceY);
  }
  return strip;
}

zqCellBorders::Band* zqCellBorders::FindBand(const zqCSO* table, const zqRect& strip, bool horizontal) {
  for (Band& band : m_bands[horizontal])
    if (band.table == table && HoldsMiddle(band.rect, strip, horizontal)) return &band;
  return nullptr;
}

// The table must be the one the constructor found for this cell, since bands are matched by its
// pointer. A side without a band or a visible line keeps its properties.
void zqCellBorders::GetBorders(zqTableCell& cell, zqCSO& table) {
  for (const zqDirection side : kSides) {
    const zqRect strip = GetOverlapRect(cell, side);
    if (const Band* band = FindBand(&table, strip, IsTopOrBottom(side)))
      SetBorderProperties(cell, GetDirectionRelativeToTable(side, table), band->beams, strip,
                          IsTopOrBottom(side));
  }
}
