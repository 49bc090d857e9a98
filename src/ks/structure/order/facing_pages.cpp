#include "ks/structure/order/facing_pages.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <set>
#include <sstream>
#include <string>
#include <string_view>

#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/common/texts_beside.h"
#include "ks/common/tree_tools.h"
#include "ks/tables/table_content.h"
#include "model/text_line.h"

namespace {

using Lines = std::vector<zqTextLine*>;

/// The lines at the head or the foot of the sheet; none where others reach into their row.
Lines OutermostRow(const Lines& lines, bool isFoot) {
  const auto isFartherIn = [&](const zqTextLine* a, const zqTextLine* b) {
    return isFoot ? a->m_visRect.bottom < b->m_visRect.bottom : a->m_visRect.top > b->m_visRect.top;
  };
  zqTextLine* const outermost = *std::ranges::max_element(lines, isFartherIn);
  Lines row;
  for (zqTextLine* line : lines) {
    const bool isInside = isFoot ? line->m_visRect.bottom <= outermost->m_visRect.top
                                 : line->m_visRect.top >= outermost->m_visRect.bottom;
    if (isInside) continue;
    if (line != outermost && !AreInRow(*line, *outermost)) return {};
    row.push_back(line);
  }
  std::ranges::sort(row, {}, [](const zqTextLine* line) { return line->m_visRect.left; });
  return row;
}

/// In no order: where the numbers stand in the outer corners, the words stand before one and behind the
/// other.
std::multiset<std::wstring> WordsOf(const Lines& row) {
  std::multiset<std::wstring> words;
  for (const zqTextLine* line : row) {
    std::wistringstream text(std::wstring(View(WideTextOf(*line))));
    words.insert(std::istream_iterator<std::wstring, wchar_t>(text), {});
  }
  return words;
}

/// "8" and "9", or "8/12" and "9/12": the same, but for one number that goes on.
bool AreNumbersInTurn(std::wstring_view one, std::wstring_view next) {
  constexpr size_t kMostDigits = 4;
  auto start = static_cast<size_t>(std::ranges::mismatch(one, next).in1 - one.begin());
  while (start > 0 && IsPlainDigit(one[start - 1])) --start;
  const auto takeNumber = [&](std::wstring_view& text) {
    text.remove_prefix(start);
    const auto digits = static_cast<size_t>(std::ranges::find_if_not(text, IsPlainDigit) - text.begin());
    const int number =
        digits > 0 && digits <= kMostDigits ? std::stoi(std::wstring(text.substr(0, digits))) : -1;
    text.remove_prefix(digits);
    return number;
  };
  const int first = takeNumber(one), second = takeNumber(next);
  return first >= 0 && second == first + 1 && one == next;
}

/// "Page 8 of 12" and "Page 9 of 12": the same, but for a word with a number that goes on.
bool NumberPages(const Lines& row, const Lines& nextRow) {
  const std::multiset<std::wstring> words = WordsOf(row), nextWords = WordsOf(nextRow);
  std::vector<std::wstring> one, next;
  std::ranges::set_difference(words, nextWords, std::back_inserter(one));
  std::ranges::set_difference(nextWords, words, std::back_inserter(next));
  return one.size() == 1 && next.size() == 1 && AreNumbersInTurn(one.front(), next.front());
}

/// Whether the same stands over both, in rows that begin equally far from the edge of their text. Over the
/// columns of a table it does not where names of the rows stand before the first.
bool BeginAlike(Lines one, Lines next) {
  constexpr int kSameRows = 2;  // one alone may name what both are about, as "Price" does
  constexpr int32_t kSameIndent = zqUnitsPerInch / 12;
  const auto leftOf = [](const Lines& lines) {
    return std::ranges::min(lines, {}, [](const zqTextLine* line) { return line->m_visRect.left; })
        ->m_visRect.left;
  };
  const auto takeRow = [](Lines& lines) {
    Lines row = lines.empty() ? Lines() : OutermostRow(lines, false);
    std::erase_if(lines, [&](zqTextLine* line) { return std::ranges::find(row, line) != row.end(); });
    return row;
  };
  if (one.empty() || next.empty()) return false;
  const int32_t moved = leftOf(next) - leftOf(one);
  for (int i = 0; i < kSameRows; ++i) {
    const Lines row = takeRow(one), nextRow = takeRow(next);
    if (row.empty() || nextRow.empty() || WordsOf(row) != WordsOf(nextRow) ||
        std::abs(leftOf(nextRow) - leftOf(row) - moved) > kSameIndent)
      return false;
  }
  return true;
}

}  // namespace

std::vector<zqRect> FindFacingPages(zqCSO& sheet) {
  constexpr int32_t kSameMargin = zqUnitsPerInch / 6;
  const zqRect& all = sheet.m_visRect;
  if (all.Width() <= all.Height()) return {};
  const int32_t middle = segm::Middle(all.XProj());
  Lines lines = zqLinesOf(sheet, zqTypeArtifact);
  std::erase_if(lines, [](zqTextLine* line) { return Trimmed(WideTextOf(*line)).length() == 0; });
  const auto runsAcross = [&](const zqTextLine* line) {
    return line->m_visRect.left < middle && line->m_visRect.right > middle;
  };
  if (lines.empty() || std::ranges::any_of(lines, runsAcross)) return {};

  const auto numbersPages = [&](bool isFoot) {
    const Lines row = OutermostRow(lines, isFoot);
    const auto second =
        std::ranges::find_if(row, [&](const zqTextLine* line) { return line->m_visRect.left >= middle; });
    if (second == row.begin() || second == row.end()) return false;
    // They stand in the outer corners or in the middle of each page, or in the same corner of both.
    const int64_t outer =
        int64_t{row.front()->m_visRect.left} - all.left - all.right + row.back()->m_visRect.right;
    const int64_t moved =
        int64_t{(*second)->m_visRect.left} - middle - row.front()->m_visRect.left + all.left;
    return std::min(std::abs(outer), std::abs(moved)) <= kSameMargin &&
           NumberPages({row.begin(), second}, {second, row.end()});
  };
  const auto beginsAlike = [&] {
    const auto isAcross = [&](const zqCSO* table) {
      return table->m_visRect.left < middle && table->m_visRect.right > middle;
    };
    if (std::ranges::any_of(ObjectsUnder(sheet, zqTypeTable), isAcross)) return false;
    const auto second = std::stable_partition(
        lines.begin(), lines.end(), [&](const zqTextLine* line) { return line->m_visRect.left < middle; });
    return BeginAlike({lines.begin(), second}, {second, lines.end()});
  };
  if (!numbersPages(true) && !numbersPages(false) && !beginsAlike()) return {};
  return {{all.top, all.bottom, all.left, middle}, {all.top, all.bottom, middle, all.right}};
}
