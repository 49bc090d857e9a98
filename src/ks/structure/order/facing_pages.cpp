#include "ks/structure/order/facing_pages.h"

#include <algorithm>
#include <cmath>
#include <cwchar>
#include <optional>

#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/common/texts_beside.h"
#include "ks/common/tree_tools.h"
#include "model/text_line.h"

namespace {

std::optional<long> NumberIn(const zqTextLine& line) {
  constexpr size_t kMostDigits = 4;
  const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(line));
  const std::wstring_view digits = View(text);
  if (digits.empty() || digits.size() > kMostDigits || !std::ranges::all_of(digits, IsPlainDigit)) return {};
  return std::wcstol(text + 0, nullptr, 10);
}

}  // namespace

std::vector<zqRect> FindFacingPages(zqCSO& sheet) {
  constexpr int32_t kSameMargin = zqUnitsPerInch / 6;
  const zqRect& all = sheet.m_visRect;
  if (all.Width() <= all.Height()) return {};
  const int32_t middle = segm::Middle(all.XProj());
  const std::vector<zqTextLine*> lines = zqLinesOf(sheet, zqTypeArtifact);
  const auto runsAcross = [&](const zqTextLine* line) {
    return line->m_visRect.left < middle && line->m_visRect.right > middle;
  };
  if (std::ranges::any_of(lines, runsAcross)) return {};

  const auto face = [&](zqTextLine* left, zqTextLine* right) {
    const auto first = NumberIn(*left), second = NumberIn(*right);
    const int64_t margins = int64_t{left->m_visRect.left} - all.left - all.right + right->m_visRect.right;
    return first && second && *second == *first + 1 && left->m_visRect.right < middle &&
           right->m_visRect.left > middle && std::abs(margins) <= kSameMargin && AreInRow(*left, *right);
  };
  const auto isPageNumber = [&](zqTextLine* number) {
    const auto isAbove = [&](const zqTextLine* line) {
      return line->m_visRect.bottom <= number->m_visRect.top;
    };
    const auto isBelow = [&](const zqTextLine* line) {
      return line->m_visRect.top >= number->m_visRect.bottom;
    };
    const auto others =
        std::ranges::count_if(lines, [&](zqTextLine* line) { return !AreInRow(*line, *number); });
    return others + 2 == std::ssize(lines) && (std::ranges::count_if(lines, isAbove) == others ||
                                               std::ranges::count_if(lines, isBelow) == others);
  };
  const bool areFound = std::ranges::any_of(lines, [&](zqTextLine* left) {
    return std::ranges::any_of(lines,
                               [&](zqTextLine* right) { return face(left, right) && isPageNumber(left); });
  });
  if (!areFound) return {};
  return {{all.top, all.bottom, all.left, middle}, {all.top, all.bottom, middle, all.right}};
}
