#include "ks/tables/white_space/grouping/lists_beside.h"

#include "ks/tables/white_space/cell_text.h"
#include "ks/tables/white_space/line_matrix.h"
#include "ks/tables/white_space/regions.h"
#include "model/region.h"
#include "model/text_line.h"

namespace wst {
namespace {

struct PricedList {
  zqRect heading;
  zqRect body;
  std::vector<zqTextLine*> lines;  ///< of the body

  zqSegm Width() const { return Enclosing(heading, body).XProj(); }
};

/// Whether most rows are a name and its value; a dish may have a line of description, too.
bool NamesHaveValues(const PricedList& list) {
  const zqLineMatrix rows = CollectTextLines(list.lines);
  const auto pairs = std::ranges::count_if(rows, [](const zqWSTLine& row) {
    const auto [first, last] =
        std::ranges::minmax_element(row.lines, {}, [](const zqWSTText& line) { return line.rect.left; });
    return !IsValue(first->text) && !IsDollarItem(first->text) && IsValue(last->text);
  });
  return pairs >= 2 && 2 * pairs >= std::ssize(rows);
}

/// The lists from left to right, or nothing when the region is something else. A table with such a head was
/// written row by row; in it each heading is followed by the next one. One that was written column by column
/// has a heading over the values as well.
std::vector<PricedList> ListsIn(zqCSO& region) {
  const std::vector<zqTextLine*> written = UprightLines(region);
  const zqLineMatrix rows = CollectTextLines(written);
  if (rows.size() < 3 || rows.front().lines.size() < 2) return {};

  std::vector<PricedList> lists;
  for (zqTextLine* line : written) {
    const zqRect place = PlaceOf(*line);
    if (std::ranges::find(rows.front().lines, line, &zqWSTText::line) != rows.front().lines.end()) {
      lists.push_back({place, {}, {}});
    } else if (lists.empty()) {
      return {};
    } else {
      Grow(lists.back().body, place);
      lists.back().lines.push_back(line);
    }
  }
  if (!std::ranges::all_of(lists, NamesHaveValues)) return {};
  std::ranges::sort(lists, {}, [](const PricedList& list) { return list.Width().start; });
  const bool apart = std::ranges::adjacent_find(lists, [](const PricedList& left, const PricedList& right) {
                       return left.Width().end >= right.Width().start;
                     }) == lists.end();
  return apart ? lists : std::vector<PricedList>();
}

}  // namespace

void SeparateListsSideBySide(zqWSTPage& page) {
  for (zqCSO* region : page.objects.Blocks(zqTypeRegion)) {
    std::vector<zqCSO*> heirs;
    for (const PricedList& list : ListsIn(*region)) {
      // A heading that filled its region would seem to go on in the next one.
      for (const zqRect& part : {list.heading, list.body}) {
        zqRegion* made =
            NewRegion(page, heirs.empty() ? *region : *heirs.back(), RectOver(part.YProj(), list.Width()));
        if (!made) return;
        heirs.push_back(made);
      }
    }
    if (!heirs.empty()) Dissolve(page, *region, heirs);
  }
}

}  // namespace wst
