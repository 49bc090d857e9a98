#include "ks/tables/white_space/wrapped_cells.h"

#include "foundation/letter_case.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/tables/white_space/cell_text.h"
#include "model/text_line.h"

namespace wst {
namespace {

bool HasSomeWords(const zqWSTText& line) {
  constexpr int32_t kFewest = 4;
  return std::ranges::count(TrimEnd(line.text, zqCharSpace), ' ') + 1 >= kFewest;
}

/// Whether a text is a cell's value, or an item with its label.
bool BeginsCell(const zqWSTText& text) {
  const std::string_view word = std::string_view(text.text).substr(0, text.text.find(' '));
  return KindOf(text.text, false) != zqTextKind::kWords || KindOf(word, true) == zqTextKind::kLabel;
}

/// What a line of the matrix has in one column.
struct CellLine {
  const zqWSTText *first = nullptr, *last = nullptr;  ///< from left to right
};

/// What a line of the matrix is to the one above.
enum class Follows { kBegins, kMayGoOn, kGoesOn };

/// The lines of a table, in its columns.
class CellLines {
 public:
  CellLines(const zqLineMatrix& matrix, const OneDSet& columns)
      : m_ends(columns.Count()), m_lines(matrix.size(), std::vector<CellLine>(columns.Count())) {
    for (size_t row = 0; row < matrix.size(); ++row) {
      for (const zqWSTText& text : matrix[row].lines) {
        const auto column = std::ranges::find_if(
            columns, [&](const zqSegm& extent) { return Overlap(extent, text.rect.XProj()); });
        if (column == columns.end()) continue;
        CellLine& cell = m_lines[row][column - columns.begin()];
        if (!cell.first || text.rect.left < cell.first->rect.left) cell.first = &text;
        if (!cell.last || text.rect.right > cell.last->rect.right) cell.last = &text;
        int32_t& end = m_ends[column - columns.begin()];
        end = std::max(end, text.rect.right);
      }
    }
  }

  /// A line that goes on leaves some cell behind whose text has ended. In a row of its own a short phrase may
  /// stand below each of another one.
  Follows ToAbove(size_t row) const {
    bool ended = false, surely = false, maybe = true;
    for (size_t column = 0; column < m_ends.size(); ++column) {
      const zqWSTText *above = m_lines[row - 1][column].last, *own = m_lines[row][column].first;
      ended |= above && !own;
      if (!own) continue;
      if (!above || !HasSomeWords(*above) || BeginsCell(*own) || EndsSentence(*above->line) ||
          EndsEarly(*above->line, *own->line, m_ends[column]))
        return Follows::kBegins;
      const bool goesOn = SentenceGoesOn(*above, *own);
      surely |= goesOn;
      maybe &= goesOn;
    }
    if (ended && surely) return Follows::kGoesOn;
    return ended || maybe ? Follows::kMayGoOn : Follows::kBegins;
  }

 private:
  std::vector<int32_t> m_ends;  ///< of the text in each column
  std::vector<std::vector<CellLine>> m_lines;
};

}  // namespace

bool SentenceGoesOn(const zqWSTText& line, const zqWSTText& next) {
  const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(*line.line)), after = Trimmed(WideTextOf(*next.line));
  if (text.length() == 0 || after.length() == 0) return false;
  const wchar_t end = *text.LastChar();
  return HasSomeWords(line) && (IsLetter(end) || IsOneOf(end, L",-\u00AD")) && IsNoCapital(after[0]);
}

void JoinWrappedRows(const zqLineMatrix& matrix, const OneDSet& columns, OneDSet& rows) {
  const CellLines cells(matrix, columns);
  std::vector<Follows> follows(matrix.size(), Follows::kBegins);
  for (size_t row = 1; row < matrix.size(); ++row) follows[row] = cells.ToAbove(row);
  // Where text surely wraps, a full line goes on in the next one, whatever its first word.
  const bool wraps = 4 * std::ranges::count(follows, Follows::kGoesOn) >=
                     std::ranges::count(follows, Follows::kMayGoOn);
  for (size_t row = 1; row < matrix.size(); ++row) {
    zqSegm extent;
    rows.GetParentSegm(matrix[row].centerY, &extent);
    const bool touchesNext = row + 1 < matrix.size() && matrix[row + 1].centerY < extent.end;
    if (!touchesNext && (follows[row] == Follows::kGoesOn || (wraps && follows[row] == Follows::kMayGoOn)))
      rows += zqSegm(matrix[row - 1].centerY, matrix[row].centerY);
  }
}

}  // namespace wst
