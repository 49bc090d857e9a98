#include "ks/common/turned_words.h"

#include <algorithm>

#include "ks/common/geometry.h"

namespace {

/// What stands beside a word, from top to bottom, in rows.
struct RowBeside {
  zqSegm height;
  int32_t cells = 0;
  bool isClose = false;  ///< to the word
};

std::vector<RowBeside> RowsBeside(const zqRect& word, std::span<const zqRect> upright) {
  constexpr int32_t kClose = 4;  // times the word's height of letters
  std::vector<zqRect> beside;
  for (const zqRect& line : upright)
    if (segm::Overlap(line.YProj(), word.YProj())) beside.push_back(line);
  std::ranges::sort(beside, {}, [](const zqRect& line) { return segm::Middle(line.YProj()); });
  std::vector<RowBeside> rows;
  for (const zqRect& line : beside) {
    const zqSegm height = line.YProj();
    if (rows.empty() || rows.back().height.end <= segm::Middle(height)) rows.push_back({height});
    ++rows.back().cells;
    rows.back().isClose |= GapBetween(line.XProj(), word.XProj()) < int64_t{kClose} * word.Width();
  }
  return rows;
}

/// Rows stand beside all of the word. A label of a drawing has single numbers beside it, and a note at the
/// edge of the page stands far from the text.
bool StandsAtRows(const zqRect& word, std::span<const zqRect> upright) {
  const std::vector<RowBeside> rows = RowsBeside(word, upright);
  if (rows.size() < 2) return false;
  const auto count =
      std::ranges::count_if(rows, [](const RowBeside& row) { return row.cells > 1 && row.isClose; });
  const zqSegm beside(rows.front().height.start, rows.back().height.end);
  return count > 1 && count + 1 >= std::ssize(rows) &&
         3 * segm::WideLength(segm::Common(beside, word.YProj())) > 2 * int64_t{word.Height()};
}

/// Whether a word stands in the column of another, with a row close beside it.
bool IsInColumnOf(const zqRect& word, const zqRect& other, std::span<const zqRect> upright) {
  return 2 * int64_t{zqXProjOverlap(word, other)} > std::max(word.Width(), other.Width()) &&
         std::ranges::any_of(RowsBeside(word, upright), &RowBeside::isClose);
}

/// Two cells of one column stand below the word.
bool StandsAboveColumn(const zqRect& word, std::span<const zqRect> upright) {
  constexpr int32_t kLeast = 2;
  const int32_t reach = 2 * word.Width();
  int32_t cells = 0, last = word.bottom;
  for (;;) {
    const zqRect* next = nullptr;
    for (const zqRect& line : upright)
      if (line.top >= last - reach / 4 && segm::Overlap(line.XProj(), word.XProj()) &&
          (next == nullptr || line.top < next->top))
        next = &line;
    if (next == nullptr || next->top > last + reach || next->Width() > 2 * reach) return false;
    if (++cells == kLeast) return true;
    last = next->bottom;
  }
}

}  // namespace

bool StandsAmid(const zqRect& word, std::span<const zqRect> lines) {
  bool above = false, below = false, before = false, behind = false;
  for (const zqRect& line : lines) {
    if (segm::Overlap(line.XProj(), word.XProj())) {
      above |= line.bottom <= word.top;
      below |= line.top >= word.bottom;
    } else if (segm::Overlap(line.YProj(), word.YProj())) {
      before |= line.right <= word.left;
      behind |= line.left >= word.right;
    }
  }
  return above && below && before && behind;
}

std::vector<bool> FindTurnedCells(std::span<const zqRect> words, std::span<const zqRect> upright) {
  std::vector<bool> found;
  for (const zqRect& word : words) found.push_back(StandsAtRows(word, upright));
  const auto take = [&](size_t i, auto belongsTo) {
    for (size_t j = 0; j < words.size() && !found[i]; ++j) found[i] = j != i && belongsTo(j);
  };
  // A row may be so high that a name has no other beside it. It is known by the names above and below.
  const std::vector<bool> atRows = found;
  for (size_t i = 0; i < words.size(); ++i)
    take(i, [&](size_t j) { return atRows[j] && IsInColumnOf(words[i], words[j], upright); });
  for (size_t i = 0; i < words.size(); ++i) {
    const zqRect& word = words[i];
    if (!found[i] && StandsAboveColumn(word, upright))
      take(i, [&](size_t j) {
        return std::abs(int64_t{word.bottom} - words[j].bottom) < word.Width() &&
               !segm::Overlap(word.XProj(), words[j].XProj()) && StandsAboveColumn(words[j], upright);
      });
  }
  // The other lines of a cell may be shorter than two rows.
  for (size_t i = 0; i < words.size(); ++i)
    take(i, [&](size_t j) {
      return found[j] && segm::Covers(words[j].YProj(), words[i].YProj()) &&
             GapBetween(words[i].XProj(), words[j].XProj()) < words[i].Width();
    });
  return found;
}
