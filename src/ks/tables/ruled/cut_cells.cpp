#include "ks/tables/ruled/steps.h"

#include <algorithm>
#include <cstdlib>

#include "foundation/rect.h"
#include "ks/cleanup/ruling_lines/beam.h"
#include "ks/common/geometry.h"

std::vector<zqBeam> RulesOfCutCells(std::span<zqBeam* const> beams, int32_t tolerance) {
  constexpr std::ptrdiff_t kFewest = 3;  // sides of the cells that are closed
  zqRect all;
  for (const zqBeam* beam : beams)
    if (beam->active) all.Enclose(beam->rect);
  std::vector<zqBeam> rules;
  for (int32_t zqRect::*end : {&zqRect::top, &zqRect::bottom}) {
    const auto isAtEnd = [&](const zqBeam* beam) {
      return beam->active && std::abs(beam->rect.*end - all.*end) <= tolerance;
    };
    const zqBeam* rule = nullptr;
    std::ptrdiff_t count = 0;
    for (const zqBeam* beam : beams)
      if (beam->horizontal && isAtEnd(beam)) rule = beam, ++count;
    if (count != 1) continue;
    const zqSegm closed = rule->rect.XProj();
    zqSegm reach = closed;
    std::ptrdiff_t sides = 0;
    for (const zqBeam* beam : beams) {
      if (!beam->vertical || !isAtEnd(beam)) continue;
      const zqSegm side = beam->rect.XProj();
      sides += closed.DistFrom(side) <= tolerance;
      reach = {std::min(reach.start, side.start), std::max(reach.end, side.end)};
    }
    if (sides < kFewest) continue;
    for (const zqSegm& open : {zqSegm(reach.start, closed.start), zqSegm(closed.end, reach.end)}) {
      if (open.end - open.start <= tolerance) continue;
      zqBeam& beam = rules.emplace_back();
      beam.type = zqBeamBuilt;
      beam.horizontal = true;
      beam.rect = zqRect(rule->rect.top, rule->rect.bottom, open.start, open.end);
    }
  }
  return rules;
}

void CutLooseEnds(std::span<zqBeam* const> beams, int32_t tolerance) {
  constexpr int32_t kNoRow = zqUnitsPerInch / 6;  // too low for a line of text
  constexpr size_t kFewest = 3;                   // rules that end together
  for (const zqBeam* last : beams) {
    if (!last->active || !last->horizontal) continue;
    int32_t row = 2 * kNoRow;  // the one above
    for (const zqBeam* beam : beams)
      if (beam->active && beam->horizontal && beam->rect.bottom + tolerance < last->rect.top &&
          beam->rect.XProj().DistFrom(last->rect.XProj()) <= tolerance)
        row = std::min(row, last->rect.top - beam->rect.bottom);
    std::vector<zqBeam*> ends;
    int32_t end = 0;
    for (zqBeam* beam : beams) {
      const zqRect& rect = beam->rect;
      const int32_t loose = rect.bottom - last->rect.bottom;
      if (!beam->active || !beam->vertical || loose <= tolerance || 2 * loose >= row ||
          rect.top > last->rect.top || rect.XProj().DistFrom(last->rect.XProj()) > tolerance)
        continue;
      ends.push_back(beam);
      end = std::max(end, rect.bottom);
    }
    const auto endsBefore = [&](const zqBeam* beam) { return end - beam->rect.bottom > tolerance; };
    const auto closes = [&](const zqBeam* beam) {
      return beam->active && beam->horizontal && beam->rect.top > last->rect.bottom &&
             beam->rect.top <= end + tolerance &&
             beam->rect.XProj().DistFrom(last->rect.XProj()) <= tolerance;
    };
    if (ends.size() < kFewest || std::ranges::any_of(ends, endsBefore) || std::ranges::any_of(beams, closes))
      continue;
    for (zqBeam* beam : ends) beam->rect.bottom = last->rect.bottom;
  }
}
