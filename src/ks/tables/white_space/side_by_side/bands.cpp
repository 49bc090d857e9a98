#include "ks/tables/white_space/side_by_side/bands.h"

#include <algorithm>
#include <iterator>

#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/common/texts_beside.h"
#include "ks/tables/white_space/layout_match.h"
#include "ks/text/paragraphs/sort_lines.h"

namespace wst {
namespace {

/// The bands beside which a text stands that was written after what is below them, as boxes of text are: up
/// to a blank, with text below it that reaches under the box. Empty for the next column of a text.
std::span<Band> BandsBeside(std::span<Band> bands, std::span<zqTextLine* const> box) {
  zqRect place;
  for (zqTextLine* line : box) place.Enclose(PlaceOf(*line));
  const int32_t line = PlaceOf(*box.front()).Height();
  const auto blankBefore = [&](size_t i) { return bands[i].place.top - bands[i - 1].place.bottom > line; };
  // It may stand between others.
  const auto reaches = [&](const Band& band) {
    return std::ranges::any_of(
        band.lines, [&](zqTextLine* other) { return Overlap(PlaceOf(*other).XProj(), place.XProj()); });
  };
  size_t first = 0;
  while (first < bands.size() && bands[first].place.bottom < place.top) ++first;
  while (first > 0 && first < bands.size() && !blankBefore(first) && !reaches(bands[first - 1])) --first;
  size_t end = first + 1;
  while (end < bands.size() && (bands[end].place.top < place.bottom || !blankBefore(end))) ++end;
  if (end >= bands.size() || std::ranges::any_of(bands.subspan(first, end - first), reaches) ||
      std::ranges::none_of(bands.subspan(end), reaches))
    return {};
  return bands.subspan(first, end - first);
}

/// Whether the first line of a text stands above a box and is not as long as those beside that: it ends what
/// stands over both.
bool EndsAbove(std::span<zqTextLine* const> text, std::span<zqTextLine* const> box) {
  const zqRect first = PlaceOf(*text.front());
  int32_t right = first.right;
  for (zqTextLine* line : text) right = std::max(right, PlaceOf(*line).right);
  return first.bottom < PlaceOf(*box.front()).top && first.right < right - first.Height();
}

/// Makes the bands of a text that goes round others, such as quotations set into it, which were written
/// before it: what stands beside these is one band with them. False for all other texts, such as the next
/// column, which have no lines over or under what was written before, and for the heads of a table, whose
/// words run on from line to line, too.
bool GoRoundBoxes(std::vector<Band>& bands, std::span<zqTextLine* const> text) {
  const int32_t top = PlaceOf(*text.front()).top, bottom = PlaceOf(*text.back()).bottom;
  const auto isAbove = [&](const Band& band) { return band.place.bottom < top; };
  const auto first = std::ranges::find_if_not(bands, isAbove);
  const auto end =
      std::find_if(first, bands.end(), [&](const Band& band) { return band.place.top > bottom; });
  const std::span<const Band> boxes(first, end);
  zqRect all;
  for (const Band& box : boxes) all.Enclose(box.place);
  const auto reaches = [&](zqTextLine* line) { return Overlap(PlaceOf(*line).XProj(), all.XProj()); };
  if (boxes.empty() || std::ranges::none_of(text, reaches)) return false;
  const auto isText = [](std::span<zqTextLine* const> lines) {
    return IsRunningText(lines) && SaysMoreThanNames(lines);
  };
  const auto goesRound = [&](std::span<zqTextLine* const> beside) {
    zqRect place;
    for (zqTextLine* line : beside) place.Enclose(PlaceOf(*line));
    return std::ranges::any_of(text, [&](zqTextLine* line) {
      return reaches(line) && IsPhrase(*line) && Overlap(PlaceOf(*line).XProj(), place.XProj());
    });
  };

  std::vector<Band> found;
  size_t next = 0;  // of the boxes
  for (auto line = text.begin(); line != text.end();) {
    const auto beside = std::find_if(line, text.end(), reaches);
    const int32_t under = beside == text.end() ? bottom + 1 : Middle(PlaceOf(**beside).YProj());
    std::vector<zqTextLine*> box;
    for (; next < boxes.size() && Middle(boxes[next].place.YProj()) < under; ++next)
      box.insert(box.end(), boxes[next].lines.begin(), boxes[next].lines.end());
    std::vector<zqTextLine*> own(line, beside);
    if (!box.empty()) {
      for (; !own.empty() && EndsAbove(own, box); own.erase(own.begin())) found.emplace_back(*own.front());
      if (!isText(box) || !isText(own) || !goesRound(own)) return false;
      if (PlaceOf(*box.front()).left < PlaceOf(*own.front()).left) std::swap(box, own);  // it is read first
      Band& band = found.emplace_back(*own.front());
      for (zqTextLine* one : std::span(own).subspan(1)) band.Add(Band(*one));
      for (zqTextLine* one : box) band.Add(Band(*one));
      band.goesRoundBox = true;
    } else {
      for (zqTextLine* one : own) found.emplace_back(*one);
    }
    line = beside;
    if (line != text.end()) found.emplace_back(**line++);
  }
  if (next < boxes.size()) return false;
  const auto place = bands.erase(first, end);
  bands.insert(place, std::make_move_iterator(found.begin()), std::make_move_iterator(found.end()));
  return true;
}

/// Whether a band holds the titles of the texts side by side in the next one, written before them all.
bool AreTitlesOf(const Band& titles, const Band& texts) {
  const auto isTitle = [&](zqTextLine* title) {
    return zqSortLines::IsTitleFont(title) && std::ranges::any_of(texts.lines, [&](zqTextLine* line) {
             return Apart(PlaceOf(*line).left, PlaceOf(*title).left) < texts.lineHeight / 2;
           });
  };
  return titles.lines.size() > 1 && titles.cells.Count() == std::ssize(titles.lines) &&
         texts.cells.Count() == titles.cells.Count() && texts.lines.size() > titles.lines.size() &&
         texts.place.top - titles.place.bottom < 2 * texts.lineHeight &&
         std::ranges::all_of(titles.lines, isTitle);
}

}  // namespace

std::vector<Band> BandsOf(zqCSO& region) {
  std::vector<zqTextLine*> lines = UprightLines(region);
  std::ranges::sort(lines, {}, &zqTextLine::m_serial);
  std::vector<Band> bands, below;  // the latter were written earlier, and more stands above them since
  const auto putBack = [&] {
    bands.insert(bands.end(), std::make_move_iterator(below.begin()), std::make_move_iterator(below.end()));
    below.clear();
  };
  const auto goesUp = [](zqTextLine* line, zqTextLine* next) {
    return Middle(PlaceOf(*next).YProj()) < PlaceOf(*line).top;
  };
  for (auto begin = lines.begin(), end = begin; begin != lines.end(); begin = end) {
    end = std::adjacent_find(begin, lines.end(), goesUp);
    if (end != lines.end()) ++end;
    zqRect place;
    for (zqTextLine* line : std::span(begin, end)) place.Enclose(PlaceOf(*line));
    if (!below.empty() && place.bottom >= below.front().place.top) putBack();
    const auto next =
        std::ranges::find_if(bands, [&](const Band& band) { return band.place.bottom >= place.top; });
    if (next != bands.end() && next->place.top > place.bottom) {
      below.insert(below.begin(), std::make_move_iterator(next), std::make_move_iterator(bands.end()));
      bands.erase(next, bands.end());
    }
    if (const std::span<Band> beside = BandsBeside(bands, {begin, end}); !beside.empty()) {
      Band box(**begin);
      for (zqTextLine* line : std::span(begin + 1, end)) box.Add(Band(*line));
      Band& text = beside.front();
      for (Band& band : beside.subspan(1)) text.Add(std::move(band));
      if (box.place.left < text.place.left) std::swap(box, text);  // it is read first
      text.Add(std::move(box));
      const auto rest = bands.begin() + (&text - bands.data()) + 1;
      bands.erase(rest, rest + std::ssize(beside) - 1);
      continue;
    }
    if (GoRoundBoxes(bands, {begin, end})) continue;
    for (zqTextLine* line : std::span(begin, end)) {
      const int32_t middle = Middle(PlaceOf(*line).YProj());
      Band band(*line);
      while (!bands.empty() && middle <= bands.back().place.bottom) {
        bands.back().Add(std::move(band));
        band = std::move(bands.back());
        bands.pop_back();
      }
      bands.push_back(std::move(band));
    }
  }
  putBack();
  const auto measure = [](Band& band) {
    band.cells = OneDSet();
    for (zqTextLine* line : band.lines) {
      band.cells += PlaceOf(*line).XProj();
      NoteLineHeight(band.lineHeight, PlaceOf(*line).Height());
    }
    band.cells.CloseSmallGaps(band.lineHeight / 2);
  };
  std::ranges::for_each(bands, measure);
  for (size_t i = 1; i < bands.size(); ++i) {
    if (!AreTitlesOf(bands[i - 1], bands[i])) continue;
    bands[i - 1].Add(std::move(bands[i]));
    measure(bands[i - 1]);
    bands.erase(bands.begin() + static_cast<ptrdiff_t>(i));
  }
  return bands;
}

bool ShareColumns(const Band& a, const Band& b) {
  constexpr int32_t kSameEdge = 6;  // units
  const int32_t line = std::min(a.lineHeight, b.lineHeight);
  return std::min(a.cells.Count(), b.cells.Count()) > 1 && Overlap(a.place.XProj(), b.place.XProj()) &&
         GapBetween(a.place.YProj(), b.place.YProj()) < kFarthestLines * line &&
         CombineSegments(United(a.cells, b.cells), line / 2).Count() >=
             std::max(a.cells.Count(), b.cells.Count()) &&
         BeLeftCenterRight(a.cells, b.cells, kSameEdge);
}

zqSegm Block::Height() const {
  zqRect text;
  for (zqTextLine* line : lines) Grow(text, PlaceOf(*line));
  return text.YProj();
}

bool Block::HasRows() const {
  constexpr int32_t kFewest = 2;
  const zqLineMatrix rows = CollectTextLines(lines);
  const auto several = std::ranges::count_if(rows, [](const zqWSTLine& row) { return row.lines.size() > 1; });
  return several >= kFewest && 2 * several > std::ssize(rows);
}

bool Block::SaysMoreThanNames() const { return Rows() > 1 && ::SaysMoreThanNames(lines); }

bool Block::HasWord() const {
  return std::ranges::any_of(lines,
                             [](const zqTextLine* line) { return HasLongWord(View(WideTextOf(*line))); });
}

std::vector<Block> BlocksIn(Bands bands, const OneDSet& columns) {
  std::vector<Block> blocks;
  for (const zqSegm& column : columns) {
    Block& block = blocks.emplace_back();
    for (const Band& band : bands) {
      for (zqTextLine* line : band.lines) {
        if (!InColumn(PlaceOf(*line), column)) continue;
        block.lines.push_back(line);
        Grow(block.place, PlaceOf(*line));
      }
    }
  }
  return blocks;
}

std::vector<std::vector<zqTextLine*>> LinesOf(std::span<const Block> blocks) {
  std::vector<std::vector<zqTextLine*>> texts;
  for (const Block& block : blocks) texts.push_back(block.lines);
  return texts;
}

}  // namespace wst
