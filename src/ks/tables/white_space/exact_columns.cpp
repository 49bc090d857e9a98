#include "ks/tables/white_space/exact_columns.h"

#include <map>

#include "foundation/letter_case.h"
#include "ks/common/texts.h"
#include "ks/common/texts_beside.h"
#include "ks/tables/white_space/finder/contents_page.h"
#include "ks/tables/white_space/verdict.h"
#include "model/text_line.h"

namespace wst {
namespace {

/// The most places that lie within a few units of each other.
ptrdiff_t MostAtOnePlace(std::vector<int32_t> places) {
  constexpr int32_t kSamePlace = 4;  // units
  std::ranges::sort(places);
  ptrdiff_t most = 0;
  for (auto from = places.begin(), to = from; from != places.end(); ++from) {
    while (to != places.end() && *to - *from <= kSamePlace) ++to;
    most = std::max(most, to - from);
  }
  return most;
}

/// A number with its unit, which is short: "12 m", "2.5 kg" or "20 min".
bool IsMeasure(std::string_view text) {
  constexpr size_t kLongest = 3;
  text = TrimEnd(text, zqCharSpace);
  const size_t blank = text.find_last_of(' ');
  return blank != text.npos && text.size() - blank - 1 <= kLongest &&
         KindOf(text.substr(0, blank), false) == zqTextKind::kValue;
}

/// From one number to another: "9 to 12" or "from 4 to 6".
bool IsRange(std::string_view text) {
  int32_t numbers = 0;
  for (size_t start = 0, blank = 0; blank < text.size(); start = blank + 1) {
    blank = std::min(text.find(' ', start), text.size());
    const std::string_view word = text.substr(start, blank - start);
    if (KindOf(word, false) == zqTextKind::kValue)
      ++numbers;
    else if (std::ranges::any_of(word, [](char c) { return IsOfCharClass(c, zqCharDigit | zqCharPunct); }))
      return false;
  }
  return numbers == 2;
}

/// Also several numbers in a cell, such as "[255,200,0]".
bool Counts(const zqWSTText& text) {
  return KindOf(text.text, false) == zqTextKind::kValue || IsMeasure(text.text) || IsRange(text.text) ||
         (std::ranges::any_of(text.text, IsAsciiDigit) && !HasLetter(View(WideTextOf(*text.line))));
}

/// A column, as far as its cells have been read.
struct ExactColumn {
  bool Read(const zqWSTLine& row) {
    zqRect cell;
    bool says = false, counts = false;
    for (const zqWSTText& text : row.lines) {
      if (!InColumn(text.rect, place)) continue;
      lines.push_back(text.line);
      Grow(cell, text.rect);
      says |= SaysWord(*text.line);
      counts |= Counts(text);
    }
    if (!cell.IsValid()) return false;
    words += says;
    values += counts && !says;
    starts.push_back(cell.left);
    ends.push_back(cell.right);
    middles.push_back(Middle(cell.XProj()));
    return true;
  }
  /// The head may be set otherwise.
  bool IsExact(ptrdiff_t rows) const {
    const ptrdiff_t cells = std::ssize(starts);
    return 2 * cells >= rows && 2 * (words + values) > cells &&
           std::max({MostAtOnePlace(starts), MostAtOnePlace(ends), MostAtOnePlace(middles)}) + 1 >= cells;
  }

  zqSegm place;
  std::vector<zqTextLine*> lines = {};
  std::vector<int32_t> starts = {}, ends = {}, middles = {};
  ptrdiff_t words = 0, values = 0;  ///< so many cells hold these
};

/// Whether there are only two rows, a name above each of several values. What is no number is set in another
/// type than its name, and then some may be missing.
bool AreHeadsOverValues(const zqLineMatrix& matrix, const OneDSet& places) {
  constexpr int32_t kFewestColumns = 3;
  if (matrix.size() != 2 || places.Count() < kFewestColumns) return false;
  const std::vector<zqWSTText>&names = matrix[0].lines, &values = matrix[1].lines;
  const auto filled = [&](const zqWSTLine& row) {
    const auto cells = std::ranges::count_if(places, [&](const zqSegm& place) { return TextIn(row, place); });
    return cells == std::ssize(row.lines) ? cells : 0;
  };
  const auto isName = [](const zqWSTText& text) {
    return !Counts(text) && HasLetter(View(WideTextOf(*text.line)));
  };
  const auto looksLikeName = [&](const zqWSTText& text) { return LookAlike(text, names.front()); };
  return filled(matrix[0]) == places.Count() && std::ranges::all_of(names, isName) &&
         ((filled(matrix[1]) == places.Count() && std::ranges::all_of(values, Counts)) ||
          (2 * filled(matrix[1]) >= places.Count() && std::ranges::all_of(names, looksLikeName) &&
           std::ranges::none_of(values, looksLikeName)));
}

}  // namespace

bool AreWrittenRowByRow(const zqLineMatrix& matrix) {
  constexpr int32_t kFewestRows = 4;
  int32_t rows = 0, inTurn = 0;
  uint32_t last = 0;  // of the rows above
  for (const zqWSTLine& row : matrix) {
    const auto [from, to] =
        std::ranges::minmax_element(row.lines, {}, [](const zqWSTText& text) { return text.line->m_serial; });
    if (row.lines.size() > 1) {
      ++rows;
      inTurn += from->line->m_serial > last;
    }
    last = std::max(last, to->line->m_serial);
  }
  return rows >= kFewestRows && 10 * inTurn >= 9 * rows;
}

bool HasExactColumns(const zqLineMatrix& matrix, const OneDSet& places, int32_t columnGap) {
  constexpr ptrdiff_t kFewestRows = 3, kFewestRowsOfTwo = 4;
  if (AreHeadsOverValues(matrix, places)) return true;
  std::vector<ExactColumn> columns;
  for (const zqSegm& place : places) columns.push_back({place});
  ptrdiff_t rows = 0, names = 0, across = 0;
  const zqWSTLine* head = nullptr;
  for (const zqWSTLine& row : matrix) {
    if (head != nullptr && &row == head + 1 && row.lines.size() == 1) continue;  // which goes on
    const auto cells = std::ranges::count_if(columns, [&](ExactColumn& column) { return column.Read(row); });
    rows += cells > 1;
    if (cells > 1 && head == nullptr) head = &row;
    across += cells == 0;
    names += cells > 1 && TrimEnd(FirstOf(row).text, zqCharSpace).ends_with(':');
  }
  const bool two = columns.size() == 2;
  if (rows < (two ? kFewestRowsOfTwo : kFewestRows) || 2 * rows < RowCount(matrix) || 3 * across >= rows ||
      2 * names >= rows ||
      !std::ranges::all_of(columns, [&](const ExactColumn& column) { return column.IsExact(rows); }))
    return false;

  if (two && 2 * columns.front().words < rows) return false;  // numbers before their text

  // In a table with wrapped cells some columns have sentences that go on, and in text side by side most;
  // values are none. Beside words that stand alone one is text that hangs.
  const auto running = std::ranges::count_if(columns, [](const ExactColumn& column) {
    return column.words >= column.values && IsRunningText(column.lines);
  });
  std::vector<std::vector<zqTextLine*>> texts;
  for (ExactColumn& column : columns) texts.push_back(std::move(column.lines));
  const bool isText = two && rows < RowCount(matrix) ? running > 0 : 2 * running > std::ssize(texts);
  return columns.size() > 1 && !isText && !AreWrittenInTurn(texts) && !AreNumberedEntries(matrix) &&
         !IsTextWithLabels(matrix, columnGap);
}

std::vector<zqSegm> SeamsOf(const zqLineMatrix& matrix) {
  constexpr int32_t kFewestRows = 3;
  struct Seam {
    int32_t rows = 0;
    int32_t height = 0;  // of the lowest text behind it
    zqSegm gap;
  };
  std::map<int32_t, Seam> byStart, byEnd;  // of the texts behind; only values are set to the right
  for (const zqWSTLine& row : matrix) {
    const std::vector<const zqWSTText*> texts = FromLeftToRight(row);
    for (size_t i = 1; i < texts.size(); ++i) {
      const zqSegm gap(texts[i - 1]->rect.right, texts[i]->rect.left);
      if (gap.start >= gap.end || texts[i - 1]->line->BaseLine(false) != texts[i]->line->BaseLine(false))
        continue;
      const Seam seam{0, texts[i]->rect.Height(), gap};
      const auto count = [&seam](Seam& all) {
        ++all.rows;
        all.height = std::min(all.height, seam.height);
        all.gap = segm::Common(all.gap, seam.gap);
      };
      count(byStart.try_emplace(gap.end, seam).first->second);
      if (Counts(*texts[i])) count(byEnd.try_emplace(texts[i]->rect.right, seam).first->second);
    }
  }
  std::vector<zqSegm> found;
  for (const auto* seams : {&byStart, &byEnd})
    for (const auto& [edge, seam] : *seams)
      if (seam.rows >= kFewestRows && Length(seam.gap) > 1 && 2 * Length(seam.gap) <= seam.height)
        found.push_back(seam.gap);
  return found;
}

int32_t ClosestColumns(const zqTextBlock& text) {
  int32_t closest = text.minLineHeight / 3;
  for (const zqSegm& seam : SeamsOf(text.matrix)) closest = std::min(closest, Length(seam) - 1);
  return closest;
}

}  // namespace wst
