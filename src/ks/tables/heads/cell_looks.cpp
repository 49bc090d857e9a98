#include "ks/tables/heads/cell_looks.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <optional>
#include <set>
#include <utility>

#include "ks/common/texts.h"
#include "ks/tables/table_content.h"
#include "model/struct_data_records.h"
#include "model/table.h"
#include "model/table_cell.h"
#include "model/text_run.h"

namespace head_cells {
namespace {

/// The background, and the mean colour of the text.
std::pair<zqColor, zqColor> ColorsOf(zqTableCell& cell) {
  std::pair<zqColor, zqColor> colors;
  cell.BackgroundColor(colors.first);
  int64_t red = 0, green = 0, blue = 0, characters = 0;
  for (zqCSO* run : ObjectsUnder(cell, zqTypeTextRun)) {
    uint8_t r = 0, g = 0, b = 0;
    if (!run->m_fillColor.GetRGB(r, g, b)) continue;
    const int64_t length = static_cast<zqTextRun*>(run)->Length(false);
    red += r * length, green += g * length, blue += b * length;
    characters += length;
  }
  const auto mean = [characters](int64_t sum) { return static_cast<uint8_t>(sum / characters); };
  if (characters > 0) colors.second.SetRGB(mean(red), mean(green), mean(blue));
  return colors;
}

struct Font {
  uint32_t index;
  float width, height;
  bool bold;

  /// Some programs write the same size with other decimals in each cell.
  bool operator==(const Font& other) const {
    constexpr float kRounding = 0.1f;  // points
    return index == other.index && std::abs(width - other.width) < kRounding &&
           std::abs(height - other.height) < kRounding;
  }
};

/// That of most of its text.
std::optional<Font> FontOf(zqTableCell& cell) {
  zqFontData font;
  if (!cell.GetDominantFont(&font)) return std::nullopt;
  return Font{font.fontIndex, font.hSize, font.vSize, IsBoldName(View(font.name))};
}

/// What can set off heads: their font, or the colours of their text and their background.
struct Look {
  using Rgb = std::array<uint8_t, 3>;
  std::optional<Font> font;
  Rgb ground, ink;  ///< where none is known, white and black
};

constexpr Look::Rgb kPaper{255, 255, 255};

Look LookOf(zqTableCell& cell) {
  const auto [ground, ink] = ColorsOf(cell);
  Look look{FontOf(cell), kPaper, {}};
  const auto read = [](const zqColor& color, Look::Rgb& rgb) {
    if (color.IsSet()) color.GetRGB(rgb[0], rgb[1], rgb[2]);
  };
  read(ground, look.ground);
  read(ink, look.ink);
  return look;
}

using Looks = std::vector<Look>;

/// Whether all heads have the same of one sign, and few of the values have it. In a striped table many do.
template <class Sign>
bool SetsOff(Sign Look::*sign, const Looks& heads, const Looks& values) {
  constexpr std::ptrdiff_t kFewest = 4;  // one value in four may be stressed, as totals are
  const auto isSame = [&](const Look& look) { return look.*sign == heads.front().*sign; };
  return std::ranges::all_of(heads, isSame) && !values.empty() &&
         kFewest * std::ranges::count_if(values, isSame) <= std::ssize(values);
}

bool ColorsSetOff(const Looks& heads, const Looks& values) {
  return SetsOff(&Look::ground, heads, values) || SetsOff(&Look::ink, heads, values);
}

}  // namespace

bool StandsOut(const zqTable& table, const Cells& cells, int32_t row) {
  Looks heads, tints, names, values, repeated;
  std::map<int32_t, std::wstring> said;  // by the heads of the columns
  bool namesColumns = false, hasColumns = false;
  for (zqTableCell* cell : cells) {
    if (cell->m_rowIndex < row) continue;
    const Look look = LookOf(*cell);
    const bool hasText = cell->FirstKid() != nullptr;
    hasColumns |= cell->m_rowIndex > row && cell->m_colIndex > 0;
    if (cell->m_rowIndex == row) {
      (hasText ? heads : tints).push_back(look);
      namesColumns |= hasText && (cell->m_colIndex > 0 || cell->m_colSpan > 1);
      said.emplace(cell->m_colIndex, TextOf(*cell));
    } else if (hasText) {
      const auto head = said.find(cell->m_colIndex);
      const bool again = head != said.end() && head->second == TextOf(*cell);
      (cell->m_colIndex == 0 ? names : again ? repeated : values).push_back(look);
    }
  }
  if (values.empty()) values = repeated;
  if (heads.empty()) return false;
  const bool manyRows = int64_t{table.NumRows()} - row > 2, manyCells = manyRows || table.NumCols() > 2;
  // A table to be filled in. A row over others of one cell each names no columns.
  if (values.empty() && namesColumns && heads.size() > 1) return manyRows && hasColumns;
  if (values.empty()) values = names;
  if (!namesColumns)
    return manyCells && heads.front().ground != kPaper && !tints.empty() &&
           tints.front().ground == heads.front().ground && ColorsSetOff(heads, values);
  // Plain type over bold is a row above the totals.
  const auto isBold = [](const Look& look) { return look.font && look.font->bold; };
  const bool isLighter =
      std::ranges::none_of(heads, isBold) && 2 * std::ranges::count_if(values, isBold) > std::ssize(values);
  if ((!isLighter && SetsOff(&Look::font, heads, values)) || (manyCells && ColorsSetOff(heads, values)))
    return true;
  // Two cells on a tint head two on paper.
  names.insert(names.end(), values.begin(), values.end());
  return heads.size() > 1 && heads.front().ground != kPaper && SetsOff(&Look::ground, heads, names);
}

bool NamesStandOut(const zqTable& table, const Cells& cells) {
  Looks names, values;
  for (zqTableCell* cell : cells)
    if (const Look look = LookOf(*cell); cell->m_rowIndex > 0 && look.font)
      (cell->m_colIndex > 0 ? values : names).push_back(look);
  if (table.NumRows() <= 2 || 2 * names.size() < table.NumRows()) return false;
  return (values.empty() && table.NumCols() > 1) || SetsOff(&Look::font, names, values) ||
         ColorsSetOff(names, values);
}

bool AreOfOneFont(zqTableCell& a, zqTableCell& b) { return FontOf(a) == FontOf(b); }

bool LookAlike(zqTableCell& a, zqTableCell& b) {
  return AreOfOneFont(a, b) && LookOf(a).ground == LookOf(b).ground;
}

bool FirstRowStandsOut(zqTable& table) {
  const Cells cells = CellsUnder(table);
  return !cells.empty() && StandsOut(table, cells);
}

size_t LookOfHeads(zqTable& table) {
  size_t heads = 0;
  std::set<size_t> others;
  for (zqTableCell* cell : CellsUnder(table)) {
    zqFontData font;
    if (!cell->GetDominantFont(&font)) continue;
    const auto [ground, ink] = ColorsOf(*cell);
    size_t look = font.fontIndex + 1;
    for (const zqColor& color : {ground, ink}) {
      uint8_t red = 0, green = 0, blue = 0;
      color.GetRGB(red, green, blue);
      look = look * 31 + (color.IsSet() ? 1 + static_cast<size_t>(red << 16 | green << 8 | blue) : 0);
    }
    if (cell->m_rowIndex != 0)
      others.insert(look);
    else if (heads != 0 && heads != look)
      return 0;
    else
      heads = look;
  }
  return others.contains(heads) ? 0 : heads;
}

}  // namespace head_cells
