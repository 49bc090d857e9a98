#include "ks/text/lines/numbers_of_titles.h"

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <string_view>
#include <utility>
#include <vector>

#include "foundation/letter_case.h"
#include "ks/common/geometry.h"
#include "ks/common/text_size.h"
#include "ks/common/texts.h"
#include "ks/common/texts_beside.h"
#include "ks/common/tree_tools.h"
#include "ks/text/lines/line_obstacles.h"
#include "ks/text/lines/line_tools.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

/// "4", "4.2" or "A.1", and no year. With "4." begins the item of a list.
bool IsNumberOfSection(zqTextLine& line) {
  constexpr std::wstring_view kDigits = L"0123456789";
  constexpr size_t kMostDigits = 2;
  const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(line));
  std::wstring_view rest = View(text);
  if (rest.size() > 1 && CaseOf(rest[0]) == zqLetterCase::kCapital && rest[1] == L'.') rest.remove_prefix(2);
  while (true) {
    const size_t digits = std::min(rest.find_first_not_of(kDigits), rest.size());
    if (digits == 0 || digits > kMostDigits) return false;
    if (digits == rest.size()) return true;
    if (rest[digits] != L'.') return false;
    rest.remove_prefix(digits + 1);
  }
}

using Lines = std::vector<zqTextLine*>;

/// The title behind a number; null where the row goes on in the same letters, as that of a table does.
zqTextLine* TitleOf(zqTextLine& number, const Lines& lines) {
  constexpr int32_t kReach = 4;  // em
  Lines behind;
  std::ranges::copy_if(lines, std::back_inserter(behind), [&](zqTextLine* line) {
    return line->m_visRect.left >= number.m_visRect.right && line->BaseLine(true) == number.BaseLine(true) &&
           LookAlike(number, *line);
  });
  const bool isTitle =
      behind.size() == 1 && HasLongWord(View(WideTextOf(*behind.front()))) &&
      behind.front()->m_visRect.left - number.m_visRect.right <= kReach * EmOf(*zqRunsOf(number).front());
  return isTitle ? behind.front() : nullptr;
}

/// Whether the text below a title begins no further out than that, so that only numbers stand in the margin.
bool HangsInMargin(const zqTextLine& number, const zqTextLine& title, const Lines& lines,
                   const Lines& numbers) {
  const zqSegm own(number.m_visRect.left, title.m_visRect.right);
  Lines below;
  std::ranges::copy_if(lines, std::back_inserter(below), [&](zqTextLine* line) {
    return line->m_visRect.top >= segm::Middle(title.m_visRect.YProj()) && line != &title &&
           segm::Overlap(line->m_visRect.XProj(), own) && std::ranges::find(numbers, line) == numbers.end();
  });
  if (below.empty()) return true;
  const auto top = [](const zqTextLine* line) { return line->m_visRect.top; };
  const int32_t rowEnd = (*std::ranges::min_element(below, {}, top))->m_visRect.bottom;
  return std::ranges::none_of(below, [&](const zqTextLine* line) {
    return top(line) < rowEnd && line->m_visRect.left <= number.m_visRect.right;
  });
}

}  // namespace

bool zqJoinNumbersToTitles(zqCSO& page) {
  constexpr float kLarger = 1.1f;     // times the text
  constexpr size_t kMostTitles = 50;  // more are the labels of a drawing
  Lines lines = zqLinesOf(page, zqTypeArtifact), numbers;
  std::erase_if(lines, [](zqTextLine* line) { return !IsUpright(*line); });
  std::ranges::copy_if(lines, std::back_inserter(numbers),
                       [](zqTextLine* line) { return IsNumberOfSection(*line); });
  if (numbers.empty()) return true;
  const float size = SizeOfText(lines);
  std::erase_if(numbers, [&](zqTextLine* line) { return line->AverageScaleY() < kLarger * size; });
  if (numbers.size() > kMostTitles) return true;

  zqLineObstacles obstacles;
  obstacles.Find(page);
  std::vector<std::pair<zqTextLine*, zqTextLine*>> pairs;
  for (zqTextLine* number : numbers) {
    zqTextLine* const title = TitleOf(*number, lines);
    if (title != nullptr && HangsInMargin(*number, *title, lines, numbers) &&
        !obstacles.StandsBetween(*number, number->m_visRect, title->m_visRect))
      pairs.emplace_back(title, number);
  }
  obstacles.Clear();
  return std::ranges::all_of(pairs, [](const auto& pair) { return zqJoinPiece(*pair.first, pair.second); });
}
