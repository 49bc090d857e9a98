#include <algorithm>
#include <span>

#include "foundation/letter_case.h"
#include "ks/common/rules_in_text.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/tables/white_space/grouping/steps.h"
#include "ks/tables/white_space/line_matrix.h"
#include "ks/tables/white_space/regions.h"
#include "ks/tables/white_space/tables_below.h"
#include "model/region.h"
#include "model/text_line.h"

namespace wst {
namespace {

/// Whether the first of these lines begins with a number or a sign and says something, and all are set
/// smaller than the row above. So may the values below a head be, but they say nothing.
bool AreNotes(std::span<const zqWSTLine> lines, const zqWSTLine& above) {
  constexpr float kSmaller = 0.95f;
  const auto size = [](const zqWSTText& text) { return text.line->AverageScaleY(); };
  const float least = size(*std::ranges::min_element(above.lines, {}, size));
  const auto isPhrase = [](const zqWSTText& text) {  // and not "12 m"
    return IsPhrase(*text.line) && HasLongWord(View(WideTextOf(*text.line)));
  };
  const auto endsWithValue = [](const zqWSTLine& line) { return IsValue(*FromLeftToRight(line).back()); };
  return !IsLetter(Trimmed(WideTextOf(*FirstOf(lines.front()).line))[0]) &&
         std::ranges::any_of(lines.front().lines, isPhrase) &&
         2 * std::ranges::count_if(lines, endsWithValue) <= std::ssize(lines) &&
         std::ranges::all_of(lines, [&](const zqWSTLine& line) {
           return std::ranges::all_of(line.lines,
                                      [&](const zqWSTText& text) { return size(text) < kSmaller * least; });
         });
}

/// Whether no other rule stands beside one, as below the next head.
bool IsAlone(const zqRect& rule, const std::vector<zqCSO*>& rules) {
  return std::ranges::none_of(rules, [&](zqCSO* other) {
    return PlaceOf(*other).left >= rule.right && Overlap(PlaceOf(*other).YProj(), rule.YProj());
  });
}

}  // namespace

void SeparateNotesBelowRows(zqWSTPage& page) {
  for (zqCSO* region : page.objects.Blocks(zqTypeRegion)) {
    const zqLineMatrix rows = CollectTextLines(UprightLines(*region));
    const std::vector<zqCSO*> rules = page.objects.Overlapping(PlaceOf(*region), zqTypeHorizontalLine);
    for (size_t i = 1; i < rows.size() && !rules.empty(); ++i) {
      const auto partsNotes = [&](zqCSO* rule) {
        const zqRect place = PlaceOf(*rule);
        return place.top >= rows[i - 1].bounds.bottom &&
               MayPartNotes(place, rows[i].bounds, PlaceOf(*region));
      };
      const auto rule = std::ranges::find_if(rules, partsNotes);
      if (rule == rules.end() || !HasCells(rows[i - 1]) || !IsAlone(PlaceOf(**rule), rules) ||
          !AreNotes(std::span(rows).subspan(i), rows[i - 1]))
        continue;
      const int32_t y = Middle({rows[i - 1].bounds.bottom, PlaceOf(**rule).top});
      if (const zqCSO* notes = SplitOffText(page, *region, y, false)) page.noTables.insert(notes->m_serial);
      break;
    }
  }
}

}  // namespace wst
