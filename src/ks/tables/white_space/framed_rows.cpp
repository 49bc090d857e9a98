#include "ks/tables/white_space/framed_rows.h"

#include <algorithm>

#include "ks/common/sentences.h"
#include "ks/tables/white_space/regions.h"
#include "ks/tables/white_space/segments.h"
#include "ks/tables/white_space/tables_below.h"
#include "model/text_line.h"

namespace wst {
namespace {

constexpr uint32_t kFrame = zqTypeRect | zqTypeGraphic;

bool IsBeyond(const zqRect& frame, const zqRect& text, int32_t blank) {
  return text.top - frame.bottom > blank || frame.top - text.bottom > blank;
}

/// The boxes that are drawn amid some text, so that a side at least parts it.
std::vector<zqRect> BoxesAmid(zqPageRules& rules, const zqRect& text) {
  constexpr int32_t kCorner = 10;  // units
  const auto rulesAt = [&](int32_t place, bool horizontal) {
    return rules.Touching({place - kCorner, place + kCorner}, horizontal);
  };
  std::vector<zqRect> boxes;
  for (const zqBeam* side : rules.Touching(text.XProj(), false)) {
    if (IsSeparator(*side)) continue;
    const zqSegm height = PlaceOf(*side).YProj();
    const auto isSide = [&](const zqBeam* beam) { return Holds(PlaceOf(*beam).YProj(), height); };
    for (const zqBeam* top : rulesAt(height.start, true)) {
      zqRect box = PlaceOf(*top);
      if (!Overlap(Inflated(box, kCorner).XProj(), PlaceOf(*side).XProj()) ||
          !std::ranges::any_of(rulesAt(box.left, false), isSide) ||
          !std::ranges::any_of(rulesAt(box.right, false), isSide))
        continue;
      for (const zqBeam* bottom : rulesAt(height.end, true)) {
        if (bottom == top || !AreOfOneLength(box, PlaceOf(*bottom))) continue;
        box.Enclose(PlaceOf(*bottom));
        boxes.push_back(box);
        break;
      }
    }
  }
  return boxes;
}

/// The box of a text that has hardly anything beside it, amid rows that go on above or below the box. Of a
/// table's boxed column most lines have a cell beside them, and a text that goes round a box stays whole.
zqRect BoxOfText(zqWSTPage& page, const zqLineMatrix& rows) {
  zqRect all;
  for (const zqWSTLine& row : rows) Grow(all, row.bounds);
  const auto isNextLine = [](const zqRect& line, const zqRect& other) {
    return Overlap(line.XProj(), other.XProj()) &&
           2 * GapBetween(line.YProj(), other.YProj()) < std::min(line.Height(), other.Height());
  };
  for (const zqRect& box : BoxesAmid(page.rules, all)) {
    std::vector<zqRect> inside, beside, beyond;
    for (const zqWSTLine& row : rows)
      for (const zqWSTText& text : row.lines) {
        const bool isBeside = Overlap(box.YProj(), text.rect.YProj());
        (Holds(box, text.rect) ? inside : isBeside ? beside : beyond).push_back(text.rect);
      }
    const auto isOverOrUnder = [&](const zqRect& text) { return Overlap(box.XProj(), text.XProj()); };
    const auto goesRound = [&](const zqRect& text) {
      return std::ranges::any_of(beyond, [&](const zqRect& other) { return isNextLine(text, other); });
    };
    if (!beside.empty() && 2 * beside.size() <= inside.size() && std::ranges::any_of(beyond, isOverOrUnder) &&
        std::ranges::none_of(beside, goesRound))
      return box;
  }
  return {};
}

}  // namespace

zqRect FrameOfSome(zqWSTPage& page, const zqLineMatrix& rows) {
  zqRect all;
  for (const zqWSTLine& row : rows) Grow(all, row.bounds);
  if (rows.empty()) return {};
  // The heads of a table may have a frame, too, but not above a title and other heads.
  const bool haveHeads = BeginWithTitleAndNames(std::span(rows).subspan(1));
  for (zqCSO* frame : page.objects.Overlapping(all, kFrame)) {
    const zqRect place = PlaceOf(*frame);
    const auto isFramed = [&](const zqWSTLine& row) { return place.Contains(row.bounds, 100); };
    const auto isBeyond = [&](const zqWSTLine& row) { return IsBeyond(place, row.bounds, row.height); };
    const int32_t fewest = haveHeads && isFramed(rows.front()) ? 1 : 2;
    if (std::ranges::all_of(rows, [&](const auto& row) { return isFramed(row) || isBeyond(row); }) &&
        std::ranges::count_if(rows, isFramed) >= fewest &&
        std::ranges::any_of(rows, [&](const auto& row) { return isFramed(row) && HasCells(row); }) &&
        std::ranges::any_of(rows, [&](const auto& row) { return isBeyond(row) && HasCells(row); }))
      return place;
  }
  return {};
}

void SeparateFramedRows(zqWSTPage& page) {
  for (zqCSO* region : page.objects.Blocks(zqTypeRegion)) {
    const zqRect frame = FrameOfSome(page, CollectTextLines(UprightLines(*region)));
    if (!frame.IsValid()) continue;
    SplitOffText(page, *region, frame.top, true);
    SplitOffText(page, *region, frame.bottom, false);
  }
}

void SeparateTextsInBoxes(zqWSTPage& page) {
  for (zqCSO* region : page.objects.Blocks(zqTypeRegion)) {
    const std::vector<zqTextLine*> lines = UprightLines(*region);
    const zqRect box = BoxOfText(page, CollectTextLines(lines)), all = PlaceOf(*region);
    const auto saysMore = [&](zqTextLine* line) { return Holds(box, PlaceOf(*line)) && IsPhrase(*line); };
    // The boxes of a drawing or chart are part of it, and so are the names in them.
    if (!box.IsValid() || region->NumKids() != lines.size() || std::ranges::none_of(lines, saysMore))
      continue;
    std::vector<zqRect> texts;
    for (const zqRect& part :
         {zqRect(all.top, box.top, all.left, all.right), zqRect(box.top, box.bottom, all.left, box.left), box,
          zqRect(box.top, box.bottom, box.right, all.right),
          zqRect(box.bottom, all.bottom, all.left, all.right)}) {
      zqRect text;
      for (zqTextLine* line : lines)
        if (const zqRect place = PlaceOf(*line); Overlap(place, part)) Grow(text, place);
      if (text.IsValid()) texts.push_back(text);
    }
    CutUp(page, *region, texts);
  }
}

}  // namespace wst
