#include "ks/tables/ruled/cut_cells.h"

#include <algorithm>
#include <cstdlib>

#include "foundation/rect.h"
#include "ks/cleanup/ruling_lines/beam.h"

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
