#include "ks/structure/order/upright_names.h"

#include <algorithm>
#include <cstdint>
#include <iterator>

#include "foundation/letter_case.h"
#include "ks/common/directions.h"
#include "ks/common/texts.h"
#include "ks/common/texts_beside.h"
#include "ks/common/tree_tools.h"
#include "ks/structure/order/block_parts.h"
#include "ks/structure/order/texts_at_pictures.h"
#include "model/text_line.h"

namespace {

using Objects = std::vector<zqCSO*>;

struct Name {
  Objects lines;
  zqRect place;
};

bool IsTurned(zqCSO* line) { return IsSideways(line->Orientation(true)); }

/// From the top; the words of one stand close to each other. Nothing when they are no names: these look
/// alike, and have few words.
std::vector<Name> NamesIn(const Objects& order) {
  constexpr ptrdiff_t kMostLetters = 40;  // their words may be spaced out
  Objects lines;
  for (const zqCSO* block : order) {
    const Objects own = IsOwnText(*block) ? zqKids(*block, zqTypeTextLine) : Objects();
    std::ranges::copy_if(own, std::back_inserter(lines), IsTurned);
  }
  Objects fromTop = lines;
  std::ranges::stable_sort(fromTop, {}, [](const zqCSO* line) { return line->m_visRect.top; });
  std::vector<Name> names;
  for (const zqCSO* line : fromTop) {
    const zqRect& place = line->m_visRect;
    if (!LookAlike(*lines.front(), *line)) return {};
    if (names.empty() || 2 * (place.top - names.back().place.bottom) > 3 * place.Width())
      names.emplace_back();
    names.back().place.Enclose(place);
  }
  for (Name& name : names)
    std::ranges::copy_if(lines, std::back_inserter(name.lines),
                         [&](const zqCSO* line) { return name.place.Contains(line->m_visRect, 100); });
  const auto isName = [](const Name& name) {
    ptrdiff_t letters = 0;
    for (const zqCSO* line : name.lines) letters += std::ranges::count_if(View(WideTextOf(*line)), IsLetter);
    return letters > 0 && letters <= kMostLetters;
  };
  return names.size() > 1 && std::ranges::all_of(names, isName) ? names : std::vector<Name>();
}

/// As far as it fills the height of the page.
struct Row {
  zqSegm height;
  float letters;  ///< the size of the largest
};

std::vector<Row> RowsOf(const Objects& pieces) {
  std::vector<Row> all, rows;
  for (zqCSO* piece : pieces) {
    const bool isLine = piece->IsOfType(zqTypeTextLine);
    all.push_back({piece->m_visRect.YProj(), isLine ? static_cast<zqTextLine*>(piece)->AverageScaleY() : 0});
  }
  std::ranges::sort(all, {}, [](const Row& row) { return row.height.start; });
  for (const Row& piece : all) {
    if (rows.empty() || piece.height.start > rows.back().height.end) {
      rows.push_back(piece);
    } else {
      rows.back().height.end = std::max(rows.back().height.end, piece.height.end);
      rows.back().letters = std::max(rows.back().letters, piece.letters);
    }
  }
  return rows;
}

/// The whites above some of the rows.
class Whites {
 public:
  explicit Whites(const std::vector<Row>& rows) : m_rows(rows) {}

  int32_t Above(size_t row) const { return m_rows[row].height.start - m_rows[row - 1].height.end; }
  /// The row below the widest of them; the end when there are none.
  size_t Widest(size_t first, size_t end) const {
    size_t widest = end;
    for (size_t row = first; row < end; ++row)
      if (widest == end || Above(row) > Above(widest)) widest = row;
    return widest;
  }
  /// Whether that above a row is clearly wider than all others there.
  bool Parts(size_t at, size_t first, size_t end) const {
    for (size_t row = first; row < end; ++row)
      if (row != at && 5 * Above(row) > 4 * Above(at)) return false;
    return true;
  }

 private:
  const std::vector<Row>& m_rows;
};

/// The rows where the part of each name begins. A name may be longer than its part, or stand anywhere beside
/// it, but the widest white between the middles of two names parts what they name. Nothing when none is
/// clearly the widest, for such names have nothing to do with what stands there.
std::vector<size_t> PartsOf(const std::vector<Name>& names, const std::vector<Row>& rows) {
  const Whites whites(rows);
  const auto rowBelow = [&](int32_t height) {
    const auto isBelow = [&](const Row& row) { return row.height.start > height; };
    return static_cast<size_t>(std::ranges::find_if(rows, isBelow) - rows.begin());
  };
  const auto rowBelowMiddle = [&](const Name& name) { return rowBelow(name.place.Center().y); };
  std::vector<size_t> begins{0};
  for (size_t i = 1; i < names.size(); ++i) {
    const size_t first = std::max<size_t>(rowBelowMiddle(names[i - 1]), 1), end = rowBelowMiddle(names[i]),
                 begin = whites.Widest(first, end);
    if (begin >= end) return {};
    begins.push_back(begin);
  }
  // The title of the page is of none, nor what stands above the first name and farther from the rest than the
  // lines of any part from each other.
  const size_t title = std::ranges::all_of(
      rows.begin() + 1, rows.end(), [&](const Row& row) { return row.letters < rows.front().letters; });
  const size_t end = rowBelow(names.back().place.bottom);
  const size_t top = whites.Widest(title + 1, rowBelowMiddle(names.front()));
  const auto isInPart = [&](size_t row) {
    return std::ranges::count(begins, row) > 0 || 5 * whites.Above(row) <= 4 * whites.Above(top);
  };
  bool isApart = top < begins[1] && rows[top - 1].height.end <= names.front().place.top;
  for (size_t row = top + 1; isApart && row < end; ++row) isApart = isInPart(row);
  begins.front() = isApart ? top : title;
  for (size_t i = 1; i < begins.size(); ++i) {
    const size_t next = i + 1 < begins.size() ? begins[i + 1] : end;
    if (!whites.Parts(begins[i], begins[i - 1] + 1, next)) return {};
  }
  return begins;
}

}  // namespace

bool PutUprightNamesToTheirs(Objects& order, const zqOrderFrame& frame) {
  if (frame.WritingMode() != zqWriteLrTb) return true;
  const std::vector<Name> names = NamesIn(order);
  if (names.empty()) return true;
  zqRect strip;
  for (const Name& name : names) strip.Enclose(name.place);
  strip = Inflated(strip, -strip.Width() / 5);  // the boxes of letters are larger than they are
  const auto isOfName = [&](const zqCSO* piece) {
    return std::ranges::any_of(names,
                               [&](const Name& name) { return std::ranges::count(name.lines, piece) > 0; });
  };
  const auto othersIn = [&](zqCSO& block) {
    Objects own = IsOwnText(block) ? zqAllKids(block) : Objects{&block};
    std::erase_if(own, isOfName);
    return own;
  };
  Objects blocks, pieces;
  for (zqCSO* block : order) {
    const Objects own = othersIn(*block);
    if (own.empty()) continue;
    blocks.push_back(block);
    pieces.insert(pieces.end(), own.begin(), own.end());
  }
  const bool isAtEdge = std::ranges::all_of(pieces, [&](const zqCSO* piece) {
    return piece->m_visRect.left >= strip.right || !segm::Overlap(piece->m_visRect.YProj(), strip.YProj());
  });
  if (pieces.empty() || !isAtEdge) return true;
  const std::vector<Row> rows = RowsOf(pieces);
  const std::vector<size_t> begins = PartsOf(names, rows);
  if (begins.empty()) return true;

  const auto partOf = [&](const zqCSO* piece) {
    const int32_t top = piece->m_visRect.top;
    return std::ranges::count_if(begins, [&](size_t row) { return rows[row].height.start <= top; });
  };
  Objects read;
  for (ptrdiff_t part = 0; part <= std::ssize(begins); ++part) {
    if (part > 0) {
      read.push_back(TakeOut(names[static_cast<size_t>(part - 1)].lines, order));
      if (read.back() == nullptr) return false;
    }
    for (zqCSO* block : blocks) {
      Objects own = othersIn(*block);
      std::erase_if(own, [&](const zqCSO* piece) { return partOf(piece) != part; });
      if (own.empty()) continue;
      const bool isWhole = own.front() == block;
      read.push_back(isWhole ? block : TakeOut(own, order));
      if (read.back() == nullptr) return false;
    }
  }
  order = read;
  return true;
}
