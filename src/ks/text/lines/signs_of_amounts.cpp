/*
 * Joins a currency sign that is a text line of its own to the amount behind it in its row, as in
 * sheets that set signs and numbers apart. All pairs are chosen before the first is joined,
 * because the rows and obstacles describe the lines as they stood at the start. A sign without a
 * fitting amount stays as it is.
 */
#include "ks/text/lines/signs_of_amounts.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <string_view>
#include <utility>
#include <vector>

#include "foundation/rect_index.h"
#include "ks/common/amounts.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/text/lines/line_obstacles.h"
#include "ks/text/lines/line_tools.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

int32_t EmOfLine(zqTextLine& line) { return EmOf(*zqRunsOf(line).front()); }

bool IsSignAlone(zqTextLine& line) {
  const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(line));
  return View(text).size() == 1 && IsCurrencySign(View(text)[0]);
}

/// A number, or the dash that stands for none.
bool IsAmount(zqTextLine& line) {
  // No digit is asked for, so "(1,250.00)" and a lone dash pass, but "12 %" does not.
  constexpr std::wstring_view kLetters = L"0123456789.,'\u2019()-\u2010\u2011\u2012\u2013\u2014\u2212 \u00A0";
  const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(line));
  return !View(text).empty() && View(text).find_first_not_of(kLetters) == std::wstring_view::npos;
}

class Rows {
 public:
  explicit Rows(std::vector<zqTextLine*> lines) : m_lines(std::move(lines)) {
    // The sides are left at zero, so that lines are found by height alone, however far apart they
    // stand.
    for (size_t i = 0; i < m_lines.size(); ++i)
      m_heights.Add(static_cast<int32_t>(i), {m_lines[i]->m_visRect.top, m_lines[i]->m_visRect.bottom, 0, 0});
  }

  /// What stands level with a line, from the left.
  std::vector<zqTextLine*> RowOf(zqTextLine& line) const {
    // Overlapping heights are only a first choice; baselines may differ by a quarter of the type
    // size.
    const float slack = static_cast<float>(EmOfLine(line)) / 4;
    std::vector<zqTextLine*> row;
    for (const int32_t i : m_heights.Near({line.m_visRect.top, line.m_visRect.bottom, 0, 0})) {
      zqTextLine* const other = m_lines[static_cast<size_t>(i)];
      if (std::abs(other->BaseLine(true) - line.BaseLine(true)) <= slack) row.push_back(other);
    }
    // AmountOf takes neighbours in this list for neighbours on the page.
    std::ranges::stable_sort(row, {}, [](zqTextLine* one) { return one->Start(); });
    return row;
  }

 private:
  std::vector<zqTextLine*> m_lines;
  zqRectIndex m_heights;
};

/// The amount that a sign belongs to; null where signs stand behind their amounts, as in "12 $".
zqTextLine* AmountOf(zqTextLine& sign, const std::vector<zqTextLine*>& row) {
  // The sign must itself be in the row, as it is when RowOf was asked for that sign.
  constexpr int32_t kReach = 10;  // em
  const auto own = std::ranges::find(row, &sign);
  const auto next = own + 1;
  if (next == row.end() || !IsAmount(**next) || (*next)->Start() - sign.End() > kReach * EmOfLine(sign))
    return nullptr;
  // An amount at most half an em before the sign claims it, as in "12$ 15".
  if (own != row.begin() && IsAmount(**(own - 1)) &&
      2 * (sign.Start() - (*(own - 1))->End()) <= EmOfLine(sign))
    return nullptr;
  // Looks at the whole stretch of amounts and signs: in "12 $ 15 $" it ends with a sign, so the
  // first sign is not given to 15. In "$ 12 $ 15" it ends with an amount, and each sign takes the
  // next one.
  const auto end = std::find_if_not(next, row.end(),
                                    [](zqTextLine* line) { return IsAmount(*line) || IsSignAlone(*line); });
  return IsSignAlone(**(end - 1)) ? nullptr : *next;
}

}  // namespace

bool zqJoinSignsToAmounts(zqCSO& page) {
  std::vector<zqTextLine*> lines = zqLinesOf(page, zqTypeArtifact);
  std::erase_if(lines, [](zqTextLine* line) { return !IsUpright(*line); });
  std::vector<zqTextLine*> signs;
  // Has to come before the lines are moved into Rows.
  std::ranges::copy_if(lines, std::back_inserter(signs), [](zqTextLine* line) { return IsSignAlone(*line); });
  if (signs.empty()) return true;

  zqLineObstacles obstacles;
  obstacles.Find(page);
  const Rows rows(std::move(lines));
  std::vector<std::pair<zqTextLine*, zqTextLine*>> pairs;
  for (zqTextLine* sign : signs) {
    zqTextLine* const amount = AmountOf(*sign, rows.RowOf(*sign));
    if (amount != nullptr && !obstacles.StandsBetween(*sign, sign->m_visRect, amount->m_visRect))
      pairs.emplace_back(sign, amount);
  }
  obstacles.Clear();
  // Stops at the first pair that fails; those joined before it stay joined.
  return std::ranges::all_of(pairs, [](const auto& pair) { return zqJoinPiece(*pair.second, pair.first); });
}
