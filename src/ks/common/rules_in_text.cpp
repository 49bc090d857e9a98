#include "ks/common/rules_in_text.h"

#include <algorithm>
#include <cstdlib>

#include "foundation/letter_case.h"
#include "foundation/onedset.h"
#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "model/text_run.h"

namespace {

/// How far a run's letters reach over a stretch; negative when they are apart from it, and so for blanks.
int64_t Overlap(const zqTextRun& run, const zqSegm& stretch) {
  int64_t most = -GapBetween(run.m_visRect.XProj(), stretch);
  if (most <= 0 || run.m_numCharRects == 0) return most;
  most = 0;
  for (int32_t i = 0; i < run.m_text.length(); ++i)
    if (const zqRect* const letter = run.LetterBox(i); letter != nullptr && run.m_text[i] != ' ')
      most = std::max(most, -GapBetween(letter->XProj(), stretch));
  return most;
}

bool IsNumber(const zqTextRun& run) {
  const std::wstring_view text = View(run.m_unicode);
  return std::ranges::any_of(text, IsPlainDigit) && !HasLetter(text) && text.find(L'=') == text.npos;
}

/// Whether a name may go on with an underscore: in the next line, too, but then a number or a letter is more
/// likely one of a drawing or a formula.
bool MayBeginName(const zqTextRun& run, bool endsLine) {
  const std::wstring_view text = View(run.m_unicode);
  if (endsLine) return text.size() > 1 && IsLetter(text.back()) && IsLetter(text[text.size() - 2]);
  return !text.empty() && (IsLetter(text.back()) || IsPlainDigit(text.back()));
}

/// The bar over what stands under a root begins where the sign ends, which hangs from its baseline.
bool EndsWithRoot(const zqTextRun& run) {
  constexpr wchar_t kRoot = 0x221A;
  return View(Trimmed(run.m_unicode)).ends_with(kRoot);
}

}  // namespace

bool RunsOver(zqCSO& text, const zqRect& line) {
  constexpr int32_t kTouching = 4;  // units
  const zqRect& own = text.m_visRect;
  if (!RectsOverlap(own, line) || !segm::Covers(Inflated(own, -kTouching).XProj(), line.XProj()))
    return false;
  OneDSet gaps;
  text.SplitOK(gaps, true, 0);
  return std::ranges::none_of(gaps, [&](const zqSegm& gap) {
    return segm::Covers(gap, line.XProj()) && 2 * segm::Length(gap) > own.Height();
  });
}

bool MayPartNotes(const zqRect& rule, const zqRect& line, const zqRect& text) {
  const int64_t height = line.Height(), width = text.Width();
  const int64_t gap = int64_t{line.top} - rule.bottom;
  const auto beginsWith = [&](const zqRect& other) {
    return std::abs(int64_t{rule.left} - other.left) <= height;
  };
  // Text may stand further out than the notes, but then the bar of a fraction is none.
  const bool isBar = 5 * int64_t{rule.Width()} < width;
  return gap >= 0 && gap <= 3 * height && 3 * int64_t{rule.Width()} < 2 * width &&
         (beginsWith(text) || (!isBar && beginsWith(line)));
}

zqRulesInText::zqRulesInText(zqCSO& page) {
  for (zqTextRun* run : zqRunsOf(page, zqTypeArtifact)) {
    if (run->IsVisible() && run->m_contentChars > 0 && IsUpright(*run)) m_runs.Add(run, run->m_visRect);
  }
  for (zqTextRun* run : zqRunsOf(page)) {
    if (run->m_contentChars == 0 || View(run->m_text).find(' ') != std::string_view::npos)
      m_withBlanks.Add(run, run->m_visRect);
  }
}

zqRulesInText::Answer zqRulesInText::WhatIs(const zqRect& rule) const {
  constexpr int32_t kReach = zqUnitsPerInch / 2;  // no larger type has gaps
  constexpr int32_t kLongGap = 4;                 // em
  constexpr int32_t kDeepestIndent = 2;           // em
  constexpr int32_t kTouching = 8;                // parts of an em
  Answer answer;
  bool hasWords = false, isFree = true;
  int64_t before = INT64_MAX, behind = INT64_MAX;
  bool beginsAbove = false, beginsBelow = false;
  for (zqTextRun* const near : m_runs.Near(Inflated(rule, kReach, kReach))) {
    zqTextRun& run = *near;
    const int64_t em = EmOf(run), below = int64_t{rule.Center().y} - run.m_baseline.y;
    const int64_t over = Overlap(run, rule.XProj());
    if (8 * over > em) {
      const int64_t further = int64_t{run.m_visRect.left} - rule.left;
      const bool begins =
          8 * std::abs(further) <= em || (below < 0 && further > 0 && further <= kDeepestIndent * em);
      if (begins && !HasTextBefore(run, EmOf(run) / 2)) (below < 0 ? beginsBelow : beginsAbove) = true;
      hasWords |= 3 * std::abs(below) <= em;
      isFree &= -2 * below >= em || 10 * below >= 9 * em;
      continue;
    }
    if (-8 * below > em || 2 * below > em || 4 * int64_t{rule.Width()} < em) continue;
    const zqRect& place = run.m_visRect;
    const int64_t gapBefore = std::max(int64_t{rule.left} - place.right, int64_t{0});
    const int64_t gapBehind = std::max(int64_t{place.left} - rule.right, int64_t{0});
    // A short line stands right beside its words, or it may be of a formula.
    const int64_t reach = rule.Width() > kLongGap * em ? em : em / 2;
    if (place.left < rule.left && gapBefore <= reach && gapBefore < before) {
      before = gapBefore;
      answer.before = &run;
    }
    if (place.right > rule.right && gapBehind <= reach && gapBehind < behind) {
      behind = gapBehind;
      answer.behind = &run;
    }
  }
  // Where none goes on to the line, text farther away than a wide blank is that of the next column.
  if (answer.before == nullptr && answer.behind != nullptr && 2 * behind > EmOf(*answer.behind))
    answer.behind = nullptr;
  // A rule that parts the texts of the next column, such as the one above its notes, begins with both. So may
  // a gap, but a hand needs more room than stands between the lines of a column.
  if (answer.before != nullptr && answer.behind == nullptr && beginsAbove && beginsBelow &&
      IsInColumn(*answer.before))
    answer.before = nullptr;
  if (hasWords) return {zqRuleInText::kUnderline};
  if (!isFree || (answer.before == nullptr && answer.behind == nullptr)) return {};
  if (answer.before != nullptr && EndsWithRoot(*answer.before)) return {};
  const int32_t em = EmOf(answer.before != nullptr ? *answer.before : *answer.behind);
  if (answer.before != nullptr && answer.before != answer.behind && kTouching * before <= em &&
      3 * int64_t{rule.Width()} <= 2 * em && (answer.behind == nullptr || kTouching * behind <= em) &&
      MayBeginName(*answer.before, answer.behind == nullptr) && !IsUnderBlank(rule)) {
    answer.rule = zqRuleInText::kUnderscore;
    return answer;
  }
  if (2 * int64_t{rule.Width()} < em) return {};
  // It may also lead from a name to its value.
  const bool leads = answer.before != nullptr && answer.behind != nullptr && IsNumber(*answer.behind) &&
                     rule.Width() > kLongGap * EmOf(*answer.behind);
  if (!leads) answer.rule = zqRuleInText::kGap;
  return answer;
}

bool zqRulesInText::BeginsRow(const zqTextRun& run) const { return !HasTextBefore(run, EmOf(run)); }

bool zqRulesInText::IsUnderBlank(const zqRect& rule) const {
  constexpr int32_t kReach = zqUnitsPerInch / 6;  // the box of a run leaves out the blanks at its ends
  return m_withBlanks.Any(Inflated(rule, kReach), [&](const zqTextRun* run) {
    if (2 * std::abs(run->m_baseline.y - rule.Center().y) > EmOf(*run)) return false;
    const auto isUnder = [&](const zqRect& blank) {
      return -2 * GapBetween(blank.XProj(), rule.XProj()) > rule.Width();
    };
    if (run->m_contentChars == 0) return isUnder(run->m_visRect);
    for (int32_t i = 0; i < std::min(run->m_text.length(), run->m_numCharRects); ++i)
      if (run->m_text[i] == ' ' && isUnder(run->m_charRects[static_cast<size_t>(i)])) return true;
    return false;
  });
}

bool zqRulesInText::IsInColumn(const zqTextRun& run) const {
  const int32_t em = EmOf(run);
  return m_runs.Any(Inflated(run.m_visRect, 0, em), [&](const zqTextRun* other) {
    const int64_t step = std::abs(int64_t{other->m_baseline.y} - run.m_baseline.y);
    return 2 * step > em && 2 * step <= 3 * em && Overlap(*other, run.m_visRect.XProj()) > 0;
  });
}

bool zqRulesInText::HasTextBefore(const zqTextRun& run, int32_t reach) const {
  const zqRect& own = run.m_visRect;
  const zqRect before(own.top, own.bottom, own.left - reach, own.left);
  return m_runs.Any(before, [&](const zqTextRun* other) {
    return other != &run && std::abs(other->m_baseline.y - run.m_baseline.y) <= EmOf(run) / 4 &&
           other->m_visRect.left < own.left && other->m_visRect.right >= before.left;
  });
}
