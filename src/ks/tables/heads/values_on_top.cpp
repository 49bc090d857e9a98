#include "ks/tables/heads/values_on_top.h"

#include <algorithm>
#include <functional>
#include <map>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/letter_case.h"
#include "foundation/weekdays.h"
#include "ks/common/drawn_signs.h"
#include "ks/common/texts.h"
#include "model/table_cell.h"

namespace head_cells {
namespace {

/// What a value is made of, as 12a of digits and letters; empty for words, and for numbers, which may stand
/// over others as their heads.
std::set<wchar_t> FormOf(zqTableCell& cell) {
  std::set<wchar_t> form;
  const std::wstring text = TextOf(cell);
  if (IsAmount(text)) return form;
  for (const wchar_t c : text)
    if (c != L' ') form.insert(IsPlainDigit(c) ? L'0' : IsLetter(c) ? L'a' : c);
  return form.contains(L'0') && form.size() > 1 ? form : std::set<wchar_t>();
}

/// Whether the numbers of the first row go on below it, as the times of a tram do from stop to stop: each
/// column rises or falls on from there, by no larger step than further down.
bool GoOnBelow(const Cells& cells) {
  std::map<int32_t, std::vector<double>> columns;  // that begin in the first row
  for (zqTableCell* cell : cells)
    if (const std::wstring text = TextOf(*cell);
        cell->m_colIndex > 0 && IsAmount(text) &&
        (cell->m_rowIndex == 0 || columns.contains(cell->m_colIndex)))
      columns[cell->m_colIndex].push_back(AmountOf(text));
  const auto goesOn = [](const auto& column) {
    std::vector<double> steps;
    for (size_t i = 1; i < column.second.size(); ++i)
      steps.push_back(column.second[i] - column.second[i - 1]);
    if (steps.size() < 3) return false;
    const auto [least, most] = std::ranges::minmax(std::span(steps).subspan(1));
    return steps[0] >= 0 ? least >= 0 && steps[0] <= most : most <= 0 && steps[0] >= least;
  };
  const auto risesMore = [](const auto& column, const auto& next) {
    const auto rise = [](const std::vector<double>& numbers) { return numbers.back() - numbers.front(); };
    return rise(next.second) > rise(column.second);
  };
  // Multiples of the first row rise more from column to column.
  const bool areMultiples =
      columns.size() > 2 && std::ranges::adjacent_find(columns, std::not_fn(risesMore)) == columns.end();
  return !columns.empty() && !areMultiples && std::ranges::all_of(columns, goesOn);
}

}  // namespace

bool ReadsAsData(const Cells& cells, int32_t firstColumn) {
  std::map<int32_t, std::set<wchar_t>> values;  // of the first row, by columns
  std::map<int32_t, int32_t> alike;
  for (zqTableCell* cell : cells) {
    if (cell->m_colIndex < firstColumn) continue;
    if (cell->m_rowIndex == 0) {
      if (IsSentence(TextOf(*cell))) return true;
      if (std::set<wchar_t> form = FormOf(*cell); !form.empty()) values.emplace(cell->m_colIndex, form);
    } else if (const auto above = values.find(cell->m_colIndex); above != values.end() && cell->FirstKid()) {
      alike[cell->m_colIndex] += FormOf(*cell) == above->second ? 1 : -1;
    }
  }
  return std::ranges::any_of(alike, [](const auto& column) { return column.second > 0; });
}

bool StartsWithAmounts(const Cells& cells) {
  std::set<int32_t> columns;  // that have numbers below the first row
  for (zqTableCell* cell : cells)
    if (cell->m_rowIndex != 0 && IsNumber(*cell)) columns.insert(cell->m_colIndex);
  std::vector<double> amounts;
  std::set<std::wstring> units;
  bool headed = false;  ///< the numbers of the first column
  for (zqTableCell* cell : cells) {
    const std::wstring text = TextOf(*cell);
    if (cell->m_rowIndex != 0 || !columns.contains(cell->m_colIndex) || text.empty() || IsDash(*cell))
      continue;
    if (cell->m_colIndex == 0) {
      headed = !IsNumber(*cell);
      continue;
    }
    if (cell->m_colSpan > 1 || !IsAmount(text)) return false;
    std::wstring unit;
    for (const wchar_t c : text)
      if (IsOneOf(c, L"%$\u20AC\u00A3")) unit += c;
    units.insert(unit);
    amounts.push_back(AmountOf(text));
  }
  return (amounts.size() == 1 && !headed) || units.size() > 1 || GoOnBelow(cells) ||
         std::ranges::adjacent_find(amounts, std::greater_equal<>()) != amounts.end();
}

bool RecursBelow(const Cells& cells) {
  std::map<int32_t, std::wstring> first;  // by columns
  std::map<int32_t, std::set<int32_t>> rows;
  bool number = false;
  for (zqTableCell* cell : cells) {
    const std::wstring text = TextOf(*cell);
    if (text.empty() || IsDash(*cell)) continue;
    if (cell->m_rowIndex == 0) {
      first.emplace(cell->m_colIndex, text);
    } else if (const auto above = first.find(cell->m_colIndex);
               above != first.end() && above->second == text) {
      rows[cell->m_colIndex].insert(cell->m_rowIndex);
      number |= IsNumber(*cell);
    }
  }
  return number &&
         std::ranges::any_of(rows, [&](const auto& column) { return column.second != rows.begin()->second; });
}

bool StartsWithSigns(const Cells& cells) {
  const auto isValue = [](zqTableCell* cell) { return IsDash(*cell) || IsSign(TextOf(*cell)); };
  std::set<int32_t> columns;  // that have some below the first row
  for (zqTableCell* cell : cells)
    if (cell->m_rowIndex != 0 && isValue(cell)) columns.insert(cell->m_colIndex);
  const auto isOverOthers = [&](zqTableCell* cell) {
    return cell->m_rowIndex == 0 && columns.contains(cell->m_colIndex) && isValue(cell);
  };
  return std::ranges::any_of(cells, isOverOthers);
}

bool StartsWithWeekday(const Cells& cells) {
  std::set<std::wstring_view> days;
  for (const zqTableCell* cell : cells)
    if (cell->m_colIndex == 0 && cell->m_rowIndex < 2 && cell->m_rowSpan <= 1)
      days.insert(WeekdayAtStart(View(WideTextOf(*cell))));
  return days.size() == 2 && !days.contains({});
}

}  // namespace head_cells
