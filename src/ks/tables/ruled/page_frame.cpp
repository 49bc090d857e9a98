#include "ks/tables/ruled/steps.h"

#include <algorithm>

#include "foundation/onedset.h"
#include "ks/cleanup/ruling_lines/area_text.h"
#include "ks/cleanup/ruling_lines/beam.h"
#include "ks/common/geometry.h"
#include "ks/tables/table_content.h"

namespace {

constexpr int32_t kHair = 20;  // units; double lines count as one

/// The longest part of the frame that no rule enters from a side. Room is what lies between the sides.
zqSegm LongestRow(const std::vector<zqBeam*>& beams, const zqSegm& room) {
  OneDSet rules, rows;
  for (const zqBeam* beam : beams) {
    const bool enters = beam->rect.left <= room.start + kHair || beam->rect.right >= room.end - kHair;
    if (beam->horizontal && enters) rules += beam->rect.YProj();
  }
  rules.GetAllGaps(&rows);
  zqSegm longest;
  rows.GetMaxSegm(&longest, true);
  return longest;
}

/// Whether most of the page's text stands there, in lines of some length.
bool HoldsBodyOfPage(zqCSO& page, const zqRect& rect) {
  constexpr int32_t kFewestLines = 10;
  int32_t all = 0, inside = 0;
  for (zqCSO* text : LooseTexts(&page)) {
    ++all;
    inside += rect.Contains(VisibleRectOf(*text), 100);
  }
  return inside >= kFewestLines && 2 * inside > all;
}

}  // namespace

void TakeOutPageFrame(zqCSO& page, std::vector<zqBeam*>& beams) {
  zqRect frame;
  for (const zqBeam* beam : beams) frame.Enclose(beam->rect);
  const auto isSide = [&](const zqBeam* beam) {
    const zqRect& own = beam->rect;
    return beam->vertical && 4 * own.Height() > 3 * frame.Height() &&
           (own.left <= frame.left + kHair || own.right >= frame.right - kHair);
  };
  const auto isHeadOrFoot = [&](const zqBeam* beam) {
    const zqRect& own = beam->rect;
    return beam->horizontal && 4 * own.Width() > 3 * frame.Width() &&
           (own.top <= frame.top + kHair || own.bottom >= frame.bottom - kHair);
  };
  if (std::ranges::count_if(beams, isSide) < 2) return;
  zqSegm room = frame.XProj();
  for (const zqBeam* beam : beams) {
    if (!isSide(beam)) continue;
    if (beam->rect.left <= frame.left + kHair)
      room.start = std::max(room.start, beam->rect.right);
    else
      room.end = std::min(room.end, beam->rect.left);
  }
  const zqSegm body = LongestRow(beams, room);
  const auto isColumnRule = [&](const zqBeam* beam) {
    return beam->vertical && !isSide(beam) &&
           segm::Length(body) - beam->rect.YProj().OverlapSize(body) <= kHair;
  };
  if (2 * segm::Length(body) > frame.Height() && std::ranges::none_of(beams, isColumnRule) &&
      HoldsBodyOfPage(page, {body.start, body.end, frame.left, frame.right}))
    std::erase_if(beams, [&](const zqBeam* beam) { return isSide(beam) || isHeadOrFoot(beam); });
}
