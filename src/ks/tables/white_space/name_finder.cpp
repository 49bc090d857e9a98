#include "ks/tables/white_space/name_finder.h"

#include <algorithm>

#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/common/texts_beside.h"
#include "ks/tables/white_space/line_matrix.h"
#include "ks/tables/white_space/table_page.h"
#include "model/text_line.h"

namespace wst {
namespace {

/// The rows from the first value on. Empty when words stand among these.
std::span<const zqWSTLine> RowsOfValues(const zqLineMatrix& matrix) {
  const auto holds = [](zqTextKind kind) {
    return [kind](const zqWSTLine& row) {
      return std::ranges::any_of(row.lines,
                                 [kind](const zqWSTText& text) { return KindOf(text.text, false) == kind; });
    };
  };
  const auto first = std::ranges::find_if(matrix, holds(zqTextKind::kValue));
  if (std::any_of(first, matrix.end(), holds(zqTextKind::kWords))) return {};
  return {first, matrix.end()};
}

/// Whether some lines are above the values beside them and others below, as far as they can be within a row.
/// So does what stands beside the scale of a chart, whose marks have distances of their own.
bool AreAtRandom(const std::vector<float>& offsets) {
  constexpr size_t kFewest = 5;
  constexpr float kApart = 0.6F;  // of the height of a line
  if (offsets.size() < kFewest) return false;
  const auto [least, most] = std::ranges::minmax(offsets);
  return most - least > kApart;
}

}  // namespace

zqNameFinder::zqNameFinder(std::vector<zqTextLine*> lines) : m_lines(std::move(lines)) {
  std::ranges::stable_sort(m_lines, {}, &zqTextLine::m_serial);
  for (size_t i = 0; i < m_lines.size(); ++i) m_places.Add(static_cast<int32_t>(i), PlaceOf(*m_lines[i]));
}

std::vector<zqTextLine*> zqNameFinder::NamesOf(std::span<zqTextLine* const> values) const {
  const zqLineMatrix matrix = CollectTextLines(values);
  const std::span<const zqWSTLine> rows = RowsOfValues(matrix);
  std::vector<zqTextLine*> names;
  std::vector<float> offsets;
  for (const zqWSTLine& row : rows) {
    zqTextLine& value = *row.lines.front().line;
    zqTextLine* const name = NameOf(value, row.bounds);
    if (name == nullptr) continue;
    names.push_back(name);
    offsets.push_back((name->BaseLine(true) - value.BaseLine(true)) / static_cast<float>(value.Block()));
  }
  if (AreAtRandom(offsets)) return {};
  // Beside a text stand the numbers of its lines.
  const auto running = std::ranges::count_if(names, [&](zqTextLine* name) { return IsInRunningText(*name); });
  if (2 * names.size() <= rows.size() || 2 * running >= std::ssize(names)) names.clear();
  return names;
}

/// The nearest words before a value, unless what stands behind it is nearer: there a price belongs to the
/// dish that it was written behind, and a date to what follows it.
zqTextLine* zqNameFinder::NameOf(zqTextLine& value, const zqRect& row) const {
  const int32_t reach = value.Block();  // a name may be raised by half of it
  zqTextLine* name = nullptr;
  int32_t behind = kUnmeasured;
  for (const int32_t i : m_places.Near({row.top - reach, row.bottom + reach, -kUnmeasured, kUnmeasured})) {
    zqTextLine& line = *m_lines[static_cast<size_t>(i)];
    if (!AreInRow(line, value) || !SaysWord(line)) continue;
    const zqRect place = PlaceOf(line);
    if (place.left > row.right) behind = std::min(behind, place.left - row.right);
    if (place.right < row.left && (!name || place.right > PlaceOf(*name).right)) name = &line;
  }
  if (!name || behind >= row.left - PlaceOf(*name).right) return name;
  const auto next = std::ranges::lower_bound(m_lines, value.m_serial, {}, &zqTextLine::m_serial);
  return next != m_lines.begin() && *std::prev(next) == name ? name : nullptr;
}

/// Whether its sentence goes on in the line below.
bool zqNameFinder::IsInRunningText(zqTextLine& name) const {
  const zqRect own = PlaceOf(name);
  const std::vector<int32_t> near =
      m_places.Near({Middle(own.YProj()), own.bottom + own.Height(), own.left, own.right});
  return std::ranges::any_of(near, [&](int32_t i) {
    zqTextLine& next = *m_lines[static_cast<size_t>(i)];
    const zqRect below = PlaceOf(next);
    return below.top > Middle(own.YProj()) && below.top - own.bottom < own.Height() &&
           Overlap(below.XProj(), own.XProj()) &&
           GoesOnWithSmallLetter(View(WideTextOf(name)), View(WideTextOf(next))) &&
           !EndsEarly(name, next, below.right);
  });
}

}  // namespace wst
