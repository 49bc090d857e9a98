#include "ks/text/lines/rows_to_fill_in.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "foundation/letter_case.h"
#include "ks/common/answers.h"
#include "ks/common/geometry.h"
#include "ks/common/object_kinds.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/text/words/gaps.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

/// Whether a text is an answer with the box before it.
bool IsAnswer(std::wstring_view text) { return BeginsWithBox(text) && HasLetter(text); }

/// The edges that run down on a page, as those of cells and panels do.
class Edges {
 public:
  explicit Edges(zqCSO& page) : m_drawings(zqCollect(page, zqAnyDrawing | zqTypeAnnot)) {
    std::erase_if(m_drawings, [](const zqCSO* drawing) {
      constexpr int32_t kLargestBox = zqUnitsPerInch / 4;
      const zqRect& place = drawing->m_visRect;
      return LongerSide(place) <= kLargestBox && LongerSide(place) < 2 * ShorterSide(place);
    });
  }
  bool StandBetween(const zqRect& text, const zqRect& next) const {
    const zqSegm gap(text.right, next.left);
    const int32_t level = text.Center().y;
    return std::ranges::any_of(m_drawings, [&](const zqCSO* drawing) {
      const zqRect& place = drawing->m_visRect;
      return place.Height() >= text.Height() && place.YProj().IsValInside(level) &&
             (gap.IsValInside(place.left) || gap.IsValInside(place.right));
    });
  }

 private:
  std::vector<zqCSO*> m_drawings;
};

bool Join(zqTextLine& line, zqTextLine& next) {
  if (!line.Combine(next, true) || !zqCSO::Delete(&next, false)) return false;
  line.CalculateBounds(false, zqDefaultShift);
  return true;
}

zqTextLine* LineOf(const zqTextRun* run) {
  return run != nullptr ? static_cast<zqTextLine*>(run->GetMy(zqTypeTextLine)) : nullptr;
}

/// The answers of a page with their boxes, and the questions that they are joined to.
class Answers {
 public:
  Answers(zqCSO& page, const Edges& edges) : m_edges(edges), m_lines(zqLinesOf(page, zqTypeArtifact)) {
    std::erase_if(m_lines, [](zqTextLine* line) { return !IsUpright(*line); });
    std::ranges::stable_sort(m_lines, {}, [](zqTextLine* line) { return line->Start(); });
    std::ranges::copy_if(m_lines, std::back_inserter(m_answers),
                         [](zqTextLine* line) { return IsAnswer(View(Trimmed(WideTextOf(*line)))); });
  }

  /// Joins those that stand right behind their question. The items of a list in columns have none.
  bool JoinNear() {
    constexpr int32_t kReach = 3;  // em
    return JoinIf([](zqTextLine& question, zqTextLine& answer) {
      return answer.Start() - question.End() <= kReach * EmOfLine(answer);
    });
  }

  /// Joins those at the end of their rows. They are the same in each row, where no question takes two lines.
  bool JoinFar() {
    std::map<std::wstring, std::pair<int, bool>> rows;
    for (zqTextLine* answer : m_answers) {
      zqTextLine* const question = QuestionOf(*answer);
      auto& [count, areWhole] = rows.try_emplace(TextOf(*answer), 0, true).first->second;
      ++count;
      areWhole &= question != nullptr && !GoesOnBelow(*question);
    }
    return JoinIf([&](zqTextLine&, zqTextLine& answer) {
      const auto [count, areWhole] = rows[TextOf(answer)];
      return count > 1 && areWhole;
    });
  }

 private:
  static int32_t EmOfLine(zqTextLine& line) { return EmOf(*zqRunsOf(line).back()); }
  static std::wstring TextOf(const zqTextLine& line) { return std::wstring(View(Trimmed(WideTextOf(line)))); }

  template <class Test>
  bool JoinIf(Test isWanted) {
    for (zqTextLine*& answer : m_answers) {
      zqTextLine* const question = QuestionOf(*answer);
      if (question == nullptr || !isWanted(*question, *answer)) continue;
      std::erase(m_lines, answer);
      if (!Join(*question, *std::exchange(answer, nullptr))) return false;
    }
    std::erase(m_answers, nullptr);
    return true;
  }

  /// The words before an answer in its row; null where there are none, or another box.
  zqTextLine* QuestionOf(zqTextLine& answer) const {
    const int32_t start = answer.Start();
    const float baseline = answer.BaseLine(true), reach = static_cast<float>(EmOfLine(answer)) / 4;
    zqTextLine* before = nullptr;
    for (zqTextLine* line : m_lines) {
      if (line->End() <= start && std::abs(line->BaseLine(true) - baseline) < reach &&
          (before == nullptr || line->End() > before->End()))
        before = line;
    }
    if (before == nullptr || m_edges.StandBetween(before->m_visRect, answer.m_visRect)) return nullptr;
    const std::wstring text = TextOf(*before);
    return HasLetter(text) && !BeginsWithBox(text) ? before : nullptr;
  }

  bool GoesOnBelow(zqTextLine& question) const {
    const int32_t start = question.Start(), em = EmOfLine(question);
    const float baseline = question.BaseLine(true);
    return std::ranges::any_of(m_lines, [&](zqTextLine* line) {
      const float below = line->BaseLine(true) - baseline;
      return below > 0 && below < 2 * static_cast<float>(em) && std::abs(line->Start() - start) < em &&
             GoesOnWithSmallLetter(TextOf(question), TextOf(*line));
    });
  }

  const Edges& m_edges;
  std::vector<zqTextLine*> m_lines, m_answers;
};

}  // namespace

bool zqIsRowOfChoices(const zqTextLine& line) {
  const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(line));
  return BeginsWithBox(View(text)) && HasChoices(View(text));
}

bool zqIsRowToFillIn(zqTextLine& line) {
  const std::vector<zqTextRun*> runs = zqRunsOf(line);
  if (!runs.empty() && runs.back()->m_appendGap) return true;
  const zqTmpStr<wchar_t> written = Trimmed(WideTextOf(line));
  const std::wstring_view text = View(written);
  return HasLetter(text) && (EndsWithLineToFillIn(text) || HasChoices(text));
}

bool zqJoinRowsToFillIn(zqCSO& page) {
  const Edges edges(page);
  for (const auto& [before, behind] : zqGapsOf(page)) {
    zqTextLine *const line = LineOf(before), *const next = LineOf(behind);
    if (line == nullptr || next == nullptr || line == next ||
        edges.StandBetween(before->m_visRect, behind->m_visRect))
      continue;
    if (!Join(*line, *next)) return false;
  }
  Answers answers(page, edges);
  return answers.JoinNear() && answers.JoinFar() && answers.JoinNear();
}
