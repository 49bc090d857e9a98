#include "ks/text/lines/columns_in_turn.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <functional>
#include <span>
#include <utility>
#include <vector>

#include "foundation/letter_case.h"
#include "foundation/onedset.h"
#include "foundation/word_count.h"
#include "ks/common/geometry.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/common/texts_beside.h"
#include "ks/common/tree_tools.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

using Lines = std::vector<zqTextLine*>;

/// Whether a line stands right of another. Texts that do not share their baselines have lines side by side,
/// too.
bool StandsBeside(const zqTextLine& line, const zqTextLine& next) {
  const zqRect &own = line.m_visRect, &other = next.m_visRect;
  return own.right < other.left && other.bottom > own.top && other.top < own.bottom + own.Height() / 2;
}

/// Whether the gap between two lines is only a blank of one that was spread to fill its measure: there are
/// others as wide in it.
bool StandsApartByBlank(zqTextLine& line, zqTextLine& next) {
  constexpr int32_t kRounding = 2;  // units
  const int32_t gap = next.m_visRect.left - line.m_visRect.right;
  return std::ranges::any_of(std::array{&line, &next}, [gap](zqTextLine* one) {
    const std::vector<zqTextRun*> words = zqRunsOf(*one);
    return std::ranges::adjacent_find(words, [gap](const zqTextRun* word, const zqTextRun* following) {
             return following->m_visRect.left - word->m_visRect.right >= gap - kRounding;
           }) != words.end();
  });
}

/// Whether most lines are single words, as in a column of commands. The words over them may be several, and
/// then seem to go on in the first one.
bool AreSingleWords(const Lines& text) {
  return 2 * std::ranges::count_if(
                 text, [](const zqTextLine* line) { return CountWords(View(WideTextOf(*line))) == 1; }) >
         std::ssize(text);
}

/// Whether a sentence goes on in a text. A small letter does not tell where hardly any line begins with a
/// capital: each of these may be a name, which ends where it does, though the next word would have fitted.
bool HoldsSentences(const Lines& text) {
  const auto beginsLarge = [](const zqTextLine* line) {
    const zqTmpStr<wchar_t> words = Trimmed(WideTextOf(*line));
    return IsLetter(words[0]) && !IsSmallLetter(words[0]);
  };
  if (!IsRunningText(text) || AreSingleWords(text)) return false;
  if (4 * std::ranges::count_if(text, beginsLarge) > std::ssize(text)) return true;
  const int32_t edge =
      (*std::ranges::max_element(text, {}, [](zqTextLine* line) { return line->End(); }))->End();
  return std::ranges::adjacent_find(text, [edge](zqTextLine* line, zqTextLine* next) {
           return GoesOnWithSmallLetter(*line, *next) && EndsEarly(*line, *next, edge);
         }) == text.end();
}

/// Whether texts side by side are surely no rows: several have some lines, and in all that have more than one
/// a sentence goes on. Bullets and values belong to what stands beside them, and so do typed commands, though
/// each of them may begin small. Beside a list or a program one text that runs on is enough.
bool AreRunningTexts(std::vector<Lines> texts) {
  constexpr size_t kFewestLines = 3;
  std::erase_if(texts, [](const Lines& text) { return text.size() < 2; });
  return std::ranges::count_if(texts, [](const Lines& text) { return text.size() >= kFewestLines; }) > 1 &&
         (AreEntriesBesideText(texts) ||
          (!AreCommandsBesideTexts(texts) && std::ranges::all_of(texts, HoldsSentences)));
}

/// Lines that were written down the page on both sides of the same gutters.
class Stretch {
 public:
  /// Takes as many of the lines as belong together.
  explicit Stretch(std::span<zqTextLine* const> written) {
    constexpr int32_t kFarthest = 2;  // heights of a line
    zqRect place;
    for (zqTextLine* line : written) {
      const zqRect& own = line->m_visRect;
      const bool inFirstRow = m_lines.empty() || (std::ssize(m_lines) == m_columns.Count() &&
                                                  StandsBeside(*m_lines.back(), *line));
      if (!m_lines.empty() &&
          (line->Parent() != m_lines.front()->Parent() || own.bottom < m_lines.back()->m_visRect.top ||
           own.top - place.bottom > kFarthest * own.Height() ||
           (StandsBeside(*m_lines.back(), *line) && StandsApartByBlank(*m_lines.back(), *line))))
        break;
      OneDSet columns = m_columns;
      columns += own.XProj();
      if (columns.Count() != m_columns.Count() + inFirstRow) break;
      m_columns = columns;
      place.Enclose(own);
      m_lines.push_back(line);
    }
  }

  const Lines& AsWritten() const { return m_lines; }

  /// The texts one after the other. Where they all end together time after time, they are the cells of rows.
  Lines InTurn() const {
    const std::vector<Row> rows = Rows();
    const auto together =
        std::ranges::count_if(rows, [](const Row& row) { return row.ended > 1 && !row.goOn; });
    const auto apart = std::ranges::count_if(rows, [](const Row& row) { return row.ended > 0 && row.goOn; });
    Lines order;
    for (auto row = rows.begin(), end = row; row != rows.end(); row = end) {
      end = together > apart ? std::find_if(row + 1, rows.end(), std::mem_fn(&Row::BeginsAnew)) : rows.end();
      Add({row->lines.begin(), (end - 1)->lines.end()}, order);
    }
    return order;
  }

 private:
  /// The lines that were written from the left to the right, and what they are to the texts above.
  struct Row {
    bool BeginsAnew() const { return ended > 0 && !goOn; }

    std::span<zqTextLine* const> lines;
    int32_t ended = 0;  ///< texts that leave a blank above their line here, or room for the next word
    bool goOn = false;  ///< a sentence goes on here
  };

  size_t ColumnOf(const zqTextLine& line) const {
    int32_t column = 0;
    zqSegm place;
    m_columns.GetParentSegm(line.m_visRect.XProj(), &place, &column);
    return static_cast<size_t>(column);
  }

  std::vector<Row> Rows() const {
    std::vector<Row> rows;
    Lines above(static_cast<size_t>(m_columns.Count()));
    for (auto line = m_lines.begin(), next = line; line != m_lines.end(); line = next) {
      next = std::adjacent_find(line, m_lines.end(), [](auto* a, auto* b) { return !StandsBeside(*a, *b); });
      if (next != m_lines.end()) ++next;
      Row& row = rows.emplace_back(Row{std::span(line, next)});
      for (zqTextLine* own : row.lines) {
        const size_t column = ColumnOf(*own);
        zqTextLine* const last = std::exchange(above[column], own);
        if (last == nullptr) continue;
        const int32_t edge = m_columns.GetSegm(static_cast<int32_t>(column)).end;
        if (!StandsBelow(*last, *own) || EndsEarly(*last, *own, edge)) {
          ++row.ended;
        } else if (SentenceGoesOn(View(WideTextOf(*last)), View(WideTextOf(*own)))) {
          row.goOn = true;
        }
      }
    }
    return rows;
  }

  /// Appends lines to the order. What is no running text stays as it was written.
  void Add(std::span<zqTextLine* const> lines, Lines& order) const {
    std::vector<Lines> texts(static_cast<size_t>(m_columns.Count()));
    for (zqTextLine* line : lines) texts[ColumnOf(*line)].push_back(line);
    if (!AreRunningTexts(texts)) texts = {Lines(lines.begin(), lines.end())};
    for (const Lines& text : texts) order.insert(order.end(), text.begin(), text.end());
  }

  Lines m_lines;
  OneDSet m_columns;
};

/// Gives the lines their places in another order, behind all that was drawn among them, and the numbers of
/// lines that were made in this order.
bool Rearrange(const Lines& lines, const Lines& order) {
  std::vector<uint32_t> numbers;
  for (const zqTextLine* line : lines) numbers.push_back(line->m_serial);
  zqTextLine* last = lines.back();
  for (size_t i = 0; i < order.size(); ++i) {
    if (!last->InsertAfter(order[i])) return false;
    last = order[i];
    last->m_serial = numbers[i];
    last->m_origSerial = static_cast<int32_t>(numbers[i]);
  }
  return true;
}

}  // namespace

bool zqPutColumnsInTurn(zqCSO& page) {
  Lines lines = zqLinesOf(page, zqTypeArtifact);
  std::erase_if(lines, [](zqTextLine* line) { return !IsUpright(*line); });
  for (size_t i = 0; i + 1 < lines.size();) {
    if (!StandsBeside(*lines[i], *lines[i + 1])) {
      ++i;
      continue;
    }
    const Stretch stretch{std::span(lines).subspan(i)};
    const Lines order = stretch.InTurn();
    if (order != stretch.AsWritten() && !Rearrange(stretch.AsWritten(), order)) return false;
    i += std::max(stretch.AsWritten().size(), size_t{1});  // a line without a width is in no stretch
  }
  return true;
}
