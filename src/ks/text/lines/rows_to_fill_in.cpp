#include "ks/text/lines/rows_to_fill_in.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "foundation/letter_case.h"
#include "foundation/placed.h"
#include "foundation/rect_index.h"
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
  explicit Edges(zqCSO& page) {
    for (const zqCSO* drawing : zqCollect(page, zqAnyDrawing | zqTypeAnnot)) {
      constexpr int32_t kLargestBox = zqUnitsPerInch / 4;
      const zqRect& place = drawing->m_visRect;
      if (LongerSide(place) <= kLargestBox && LongerSide(place) < 2 * ShorterSide(place)) continue;
      m_places.Add(place);
    }
  }
  bool StandBetween(const zqRect& text, const zqRect& next) const {
    const zqSegm gap(text.right, next.left);
    const int32_t level = text.Center().y;
    return m_places.Any({level, level, gap.start, gap.end}, [&](const zqRect& place) {
      return place.Height() >= text.Height() && place.YProj().IsValInside(level) &&
             (gap.IsValInside(place.left) || gap.IsValInside(place.right));
    });
  }

 private:
  zqPlaced<zqRect> m_places;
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
    const auto hasBox = [](zqTextLine* line) { return BeginsWithBox(TextOf(*line)); };
    if (std::ranges::none_of(m_lines, hasBox)) m_lines.clear();
    std::ranges::stable_sort(m_lines, {}, [](zqTextLine* line) { return line->Start(); });
    for (size_t i = 0; i < m_lines.size(); ++i) {
      m_numbers[m_lines[i]] = static_cast<int32_t>(i);
      Enter(*m_lines[i]);
    }
  }

  /// Joins boxes to the words right behind them. A box that the font of the words lacks comes from another,
  /// and may be written behind all the words of its row; those that are drawn may stand before all words of
  /// the page. A row with a single one may be that of a table.
  bool JoinBoxes() {
    const auto isBox = [](const zqTextLine& line) {
      const std::wstring text = TextOf(line);
      return text.size() == 1 && BeginsWithBox(text);
    };
    std::vector<zqTextLine*> choices;
    std::ranges::copy_if(m_lines, std::back_inserter(choices), [&](zqTextLine* box) {
      return isBox(*box) && std::ranges::any_of(LinesAt(HeightsOf(*box)), [&](zqTextLine* other) {
               return isBox(*other) && (AreInCell(*box, *other) || AreInCell(*other, *box));
             });
    });
    for (zqTextLine* box : choices) {
      zqTextLine* const words = Behind(*box);
      if (words == nullptr || !HasLetter(TextOf(*words)) ||
          2 * (words->Start() - box->End()) > EmOfLine(*box))
        continue;
      if (!JoinTo(*box, *words)) return false;
    }
    return true;
  }

  void FindAnswers() {
    std::ranges::copy_if(m_lines, std::back_inserter(m_answers),
                         [](zqTextLine* line) { return line != nullptr && IsAnswer(TextOf(*line)); });
  }

  /// Joins answers with only some blanks between them. In columns their gaps differ from row to row, and
  /// words go on below.
  bool JoinChoices() {
    const auto isClose = [&](zqTextLine* answer) {
      zqTextLine* const before = Before(*answer);
      return before != nullptr && IsAnswer(TextOf(*before)) && !EndsInWord(TextOf(*before)) &&
             2 * (answer->Start() - before->End()) <= 3 * EmOfLine(*answer);
    };
    std::vector<zqTextLine*> close, apart;
    for (zqTextLine* answer : m_answers) (isClose(answer) ? close : apart).push_back(answer);
    std::erase_if(close, [&](zqTextLine* answer) {
      return std::ranges::any_of(apart, [&](zqTextLine* other) {
        return 4 * std::abs(other->Start() - answer->Start()) < EmOfLine(*answer);
      });
    });
    std::ranges::reverse(close);
    for (zqTextLine* answer : close) {
      zqTextLine* const before = Before(*answer);
      if (before == nullptr) continue;  // it is painted twice
      if (!JoinTo(*before, *answer)) return false;
    }
    ForgetJoined();
    return true;
  }

  /// Joins those that stand right behind their question. The items of a list in columns have none.
  bool JoinNear() {
    constexpr int32_t kReach = 3;  // em
    return JoinIf([](zqTextLine& question, zqTextLine& answer) {
      return answer.Start() - question.End() <= kReach * EmOfLine(answer);
    });
  }

  /// Joins those in a column behind the questions, and at the end of their rows. These are the same in each
  /// row, where no question takes two lines.
  bool JoinFar() {
    std::map<std::wstring, std::pair<int, bool>> rows;
    std::vector<std::pair<int32_t, bool>> starts;  // of answers, and whether the words before go on below
    for (zqTextLine* answer : m_answers) {
      zqTextLine* const question = QuestionOf(*answer);
      auto& [count, areWhole] = rows.try_emplace(TextOf(*answer), 0, true).first->second;
      ++count;
      const bool goesOn = question != nullptr && GoesOnBelow(*question);
      areWhole &= question != nullptr && !goesOn;
      if (question != nullptr) starts.emplace_back(answer->Start(), goesOn);
    }
    return JoinIf([&](zqTextLine& question, zqTextLine& answer) {
      const auto [count, areWhole] = rows[TextOf(answer)];
      // Beside the lines of a text there is another column of the page. A question may take two lines.
      int32_t all = 0, ofText = 0;
      for (const auto& [start, goesOn] : starts) {
        if (4 * std::abs(start - answer.Start()) >= EmOfLine(answer)) continue;
        ++all;
        ofText += goesOn;
      }
      const bool isBesideText = 3 * ofText > all;
      return (count > 1 && areWhole) || (!isBesideText && IsNextColumn(question, answer));
    });
  }

  /// Joins answers in columns to those before them in the rows that go on below a question's.
  bool JoinColumns() {
    std::ranges::stable_sort(m_answers, {}, [](zqTextLine* line) { return line->m_visRect.top; });
    for (zqTextLine* answer : m_answers) {
      zqTextLine* const before = Before(*answer);
      if (before == nullptr || !GoesOnWithRow(*before) || !IsNextColumn(*before, *answer)) continue;
      m_joined.push_back(before->m_visRect);
      if (!JoinTo(*before, *answer)) return false;
    }
    ForgetJoined();
    return true;
  }

 private:
  static int32_t EmOfLine(zqTextLine& line) { return EmOf(*zqRunsOf(line).back()); }
  static std::wstring TextOf(const zqTextLine& line) { return std::wstring(View(Trimmed(WideTextOf(line)))); }

  /// Where others stand in one row with a line, as a stretch of the height.
  static zqRect HeightsOf(zqTextLine& line) {
    const int32_t base = static_cast<int32_t>(line.BaseLine(true)), reach = EmOfLine(line) / 4 + 1;
    return {base - reach, base + reach, 0, 0};
  }
  void Enter(zqTextLine& line) {
    const int32_t number = m_numbers[&line];
    m_heights.Add(number, {line.m_visRect.top, line.m_visRect.bottom, 0, 0});
    m_heights.Add(number, HeightsOf(line));
  }
  /// The lines at these heights, from the left on.
  std::vector<zqTextLine*> LinesAt(const zqRect& heights) const {
    std::vector<zqTextLine*> found;
    for (const int32_t number : m_heights.Near(heights))
      if (zqTextLine* const line = m_lines[static_cast<size_t>(number)]) found.push_back(line);
    return found;
  }

  bool JoinTo(zqTextLine& line, zqTextLine& next) {
    m_lines[static_cast<size_t>(m_numbers.extract(&next).mapped())] = nullptr;
    if (!Join(line, next)) return false;
    Enter(line);
    return true;
  }
  void ForgetJoined() {
    std::erase_if(m_answers, [&](zqTextLine* answer) { return !m_numbers.contains(answer); });
  }

  template <class Test>
  bool JoinIf(Test isWanted) {
    for (zqTextLine* answer : m_answers) {
      zqTextLine* const question = QuestionOf(*answer);
      if (question == nullptr || !isWanted(*question, *answer)) continue;
      m_joined.push_back(answer->m_visRect);
      if (!JoinTo(*question, *answer)) return false;
    }
    ForgetJoined();
    return true;
  }

  bool AreInRow(zqTextLine& line, zqTextLine& next) const {
    return line.End() <= next.Start() &&
           std::abs(line.BaseLine(true) - next.BaseLine(true)) < static_cast<float>(EmOfLine(next)) / 4;
  }

  bool AreInCell(zqTextLine& line, zqTextLine& next) const {
    return AreInRow(line, next) && !m_edges.StandBetween(line.m_visRect, next.m_visRect);
  }

  /// What stands before a line in its row, in the same cell; null for nothing.
  zqTextLine* Before(zqTextLine& line) const {
    zqTextLine* before = nullptr;
    for (zqTextLine* other : LinesAt(HeightsOf(line)))
      if (AreInRow(*other, line) && (before == nullptr || other->End() > before->End())) before = other;
    return before != nullptr && m_edges.StandBetween(before->m_visRect, line.m_visRect) ? nullptr : before;
  }

  zqTextLine* Behind(zqTextLine& line) const {
    const std::vector<zqTextLine*> row = LinesAt(HeightsOf(line));
    const auto behind = std::ranges::find_if(row, [&](zqTextLine* next) { return AreInRow(line, *next); });
    return behind == row.end() || m_edges.StandBetween(line.m_visRect, (*behind)->m_visRect) ? nullptr
                                                                                             : *behind;
  }

  /// The words before an answer in its row; null where there are none, or another box, or where they break
  /// off within a word: then they are one of several lines beside the answer.
  zqTextLine* QuestionOf(zqTextLine& answer) const {
    zqTextLine* const before = Before(answer);
    if (before == nullptr) return nullptr;
    const std::wstring text = TextOf(*before);
    return HasLetter(text) && !BeginsWithBox(text) && !EndsInWord(text) ? before : nullptr;
  }

  /// Whether an answer stands in the next column of a form. Where other words begin between them in the rows
  /// around, it is one of the page.
  bool IsNextColumn(zqTextLine& line, zqTextLine& answer) const {
    constexpr int32_t kReach = 10, kAround = 12;  // em
    const int32_t em = EmOfLine(answer);
    const zqSegm rows = Inflated(answer.m_visRect, 0, kAround * em).YProj();
    return answer.Start() - line.End() <= kReach * em &&
           std::ranges::none_of(LinesAt({rows.start, rows.end, 0, 0}), [&](zqTextLine* other) {
             return other->Start() > line.End() && other->Start() < answer.Start() + em &&
                    rows.IsValInside(other->m_visRect.Center().y) && !BeginsWithBox(TextOf(*other));
           });
  }

  /// Whether an answer stands right below one that was joined to its question.
  bool GoesOnWithRow(zqTextLine& answer) const {
    if (!IsAnswer(TextOf(answer))) return false;
    const int32_t em = EmOfLine(answer);
    return std::ranges::any_of(m_joined, [&](const zqRect& above) {
      const int32_t below = answer.m_visRect.top - above.top;
      return below > 0 && below < 2 * em && 4 * std::abs(answer.m_visRect.left - above.left) < em;
    });
  }

  bool GoesOnBelow(zqTextLine& question) const {
    const int32_t start = question.Start(), em = EmOfLine(question);
    const float baseline = question.BaseLine(true);
    const auto top = static_cast<int32_t>(baseline);
    return std::ranges::any_of(LinesAt({top, top + 2 * em + 1, 0, 0}), [&](zqTextLine* line) {
      const float below = line->BaseLine(true) - baseline;
      return below > 0 && below < 2 * static_cast<float>(em) && std::abs(line->Start() - start) < em &&
             GoesOnWithSmallLetter(TextOf(question), TextOf(*line));
    });
  }

  const Edges& m_edges;
  std::vector<zqTextLine*> m_lines;  ///< from the left on; null where one was joined to another
  std::unordered_map<const zqTextLine*, int32_t> m_numbers;  ///< their places in this list
  zqRectIndex m_heights;
  std::vector<zqTextLine*> m_answers;
  std::vector<zqRect> m_joined;  ///< where answers stood that were joined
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
  if (!answers.JoinBoxes()) return false;
  answers.FindAnswers();
  return answers.JoinChoices() && answers.JoinNear() && answers.JoinFar() && answers.JoinNear() &&
         answers.JoinColumns();
}
