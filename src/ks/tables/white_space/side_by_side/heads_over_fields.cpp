#include "ks/tables/white_space/side_by_side/blocks_beside.h"

#include <algorithm>

#include "ks/common/texts.h"
#include "ks/common/texts_beside.h"
#include "ks/tables/white_space/grouping/form_rows.h"
#include "ks/tables/white_space/regions.h"
#include "ks/tables/white_space/side_by_side/bands.h"

namespace wst {
namespace {

zqRect PlaceOfRow(const zqFormWSTLine& row) {
  zqRect place;
  for (zqCSO* field : row.objects) Grow(place, PlaceOf(*field));
  return place;
}

/// Whether some field of a row stands below a text, and below no other.
bool HasFieldBelow(const zqFormWSTLine& row, const zqSegm& text, const OneDSet& texts) {
  return std::ranges::any_of(row.objects, [&](zqCSO* field) {
    const zqSegm own = PlaceOf(*field).XProj();
    return Overlap(own, text) &&
           std::ranges::count_if(texts, [&](const zqSegm& other) { return Overlap(own, other); }) == 1;
  });
}

/// The names of the columns that begin with a row of fields, where some have several lines and each was
/// written as a whole; else none. A text across several columns names none of them, and ends the search. The
/// last rows of a table may be left to fill in; these stand below values, or were written row by row.
std::vector<Block> HeadsOver(const zqFormWSTLine& fields, const zqFormWSTLine& next,
                             const zqLineMatrix& text) {
  const zqRect first = PlaceOfRow(fields), second = PlaceOfRow(next);
  int32_t below = first.top;
  OneDSet columns;
  std::vector<zqTextLine*> lines;
  for (auto row = text.rbegin(); row != text.rend(); ++row) {
    if (Middle(row->bounds.YProj()) >= below) {
      // What stands between two rows of fields names those of the second.
      if (row->bounds.top >= first.bottom && row->bounds.bottom <= second.top) return {};
      continue;
    }
    // A title stands further above the names than their lines from each other.
    if (below - row->bounds.bottom > (lines.empty() ? kFarthestLines : 1) * row->height) break;
    OneDSet all = columns;
    for (const zqWSTText& line : row->lines) all += line.rect.XProj();
    all.CloseSmallGaps(row->height / 2);
    if (all.Count() < columns.Count()) break;
    if (std::ranges::any_of(row->lines, IsValue)) return {};
    columns = all;
    for (const zqWSTText& line : row->lines) lines.push_back(line.line);
    below = row->bounds.top;
  }
  std::vector<Block> heads;
  for (const zqSegm& column : columns) {
    Block& head = heads.emplace_back();
    for (zqTextLine* line : lines) {
      if (!InColumn(PlaceOf(*line), column)) continue;
      head.lines.push_back(line);
      Grow(head.place, PlaceOf(*line));
    }
  }
  const auto isHead = [&](const Block& head) {
    return head.HasWord() && HasFieldBelow(fields, head.place.XProj(), columns) &&
           HasFieldBelow(next, head.place.XProj(), columns);
  };
  const auto isWrapped = [](const Block& head) { return head.Rows() > 1; };
  return std::ranges::count_if(heads, isWrapped) > 1 && std::ranges::all_of(heads, isHead) &&
                 AreWrittenInTurn(LinesOf(heads))
             ? heads
             : std::vector<Block>();
}

}  // namespace

void SeparateHeadsOverFields(zqWSTPage& page) {
  for (zqCSO* region : page.objects.Blocks(zqTypeRegion)) {
    const std::vector<zqCSO*> fields = FormFields(*region);
    constexpr size_t kFewest = 4;  // two rows of two
    if (fields.size() < kFewest) continue;
    std::vector<zqTextLine*> lines = UprightLines(*region);
    std::erase_if(lines, [](const zqTextLine* line) { return Trimmed(WideTextOf(*line)).length() == 0; });
    const zqLineMatrix text = CollectTextLines(lines);
    const zqFormRows form(fields);
    const zqRect whole = PlaceOf(*region);
    std::vector<zqRect> parts;
    int32_t top = whole.top;
    for (size_t i = 0; i + 1 < form.rows.size(); ++i) {
      if (form.rows[i].objects.size() < 2) continue;
      const std::vector<Block> heads = HeadsOver(form.rows[i], form.rows[i + 1], text);
      zqRect place;
      for (const Block& head : heads) Grow(place, head.place);
      if (heads.empty() || place.top < top) continue;
      if (place.top > top) parts.push_back(RectOver({top, place.top}, whole.XProj()));
      for (const Block& head : heads) parts.push_back(head.place);
      top = place.bottom;
    }
    if (parts.empty()) continue;
    parts.push_back(RectOver({top, whole.bottom}, whole.XProj()));
    CutUp(page, *region, parts);
  }
}

}  // namespace wst
