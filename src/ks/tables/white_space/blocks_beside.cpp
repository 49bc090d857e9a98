#include "ks/tables/white_space/blocks_beside.h"

#include <array>
#include <set>

#include "foundation/letter_case.h"
#include "ks/common/contacts.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/common/texts_beside.h"
#include "ks/tables/white_space/grouping/form_rows.h"
#include "ks/tables/white_space/layout_match.h"
#include "ks/tables/white_space/lists_beside.h"
#include "ks/tables/white_space/regions.h"
#include "ks/tables/white_space/segments.h"
#include "ks/tables/white_space/verdict.h"
#include "ks/text/paragraphs/sort_lines.h"
#include "model/region.h"
#include "model/text_line.h"

namespace wst {
namespace {

/// What was written before anything below it: a line, a row of cells, or texts side by side.
struct Band {
  explicit Band(zqTextLine& line) : lines{&line}, place(PlaceOf(line)) {}
  void Add(Band&& later) {
    lines.insert(lines.end(), later.lines.begin(), later.lines.end());
    Grow(place, later.place);
  }

  std::vector<zqTextLine*> lines;
  zqRect place;
  OneDSet cells;
  int32_t lineHeight = kUnmeasured;
};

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

constexpr int32_t kFarthest = 3;  // lines from what belongs together

/// Whether two bands are rows of one table.
bool ShareColumns(const Band& a, const Band& b) {
  constexpr int32_t kSameEdge = 6;  // units
  const int32_t line = std::min(a.lineHeight, b.lineHeight);
  return std::min(a.cells.Count(), b.cells.Count()) > 1 && Overlap(a.place.XProj(), b.place.XProj()) &&
         GapBetween(a.place.YProj(), b.place.YProj()) < kFarthest * line &&
         CombineSegments(United(a.cells, b.cells), line / 2).Count() >=
             std::max(a.cells.Count(), b.cells.Count()) &&
         BeLeftCenterRight(a.cells, b.cells, kSameEdge);
}

bool IsContact(const zqTextLine& line) { return TellsContact(View(WideTextOf(line))); }
bool IsTelephone(const zqTextLine* line) { return HasTelephoneNumber(View(WideTextOf(*line))); }

/// A text that stands beside others.
struct Block {
  zqRect place;
  std::vector<zqTextLine*> lines;

  float Size() const { return lines.front()->AverageScaleY(); }
  int32_t Rows() const { return RowCount(CollectTextLines(lines)); }
  bool HasTitle() const {
    return lines.size() > 1 && zqSortLines::IsTitleFont(lines[0]) && !zqSortLines::IsTitleFont(lines[1]);
  }
  /// Where the lines of one are single words, as the days of opening hours, what stands beside each belongs
  /// to it.
  bool SaysMoreThanNames() const {
    return Rows() > 1 && 2 * std::ranges::count_if(lines, [](const zqTextLine* line) {
                           return IsPhrase(*line) || IsContact(*line);
                         }) > std::ssize(lines);
  }
  /// Below its title.
  std::span<zqTextLine* const> Body() const { return std::span(lines).subspan(1); }
  /// Whether most of its rows have several cells.
  bool HasRows() const {
    constexpr int32_t kFewest = 2;
    const zqLineMatrix rows = CollectTextLines(lines);
    const auto several =
        std::ranges::count_if(rows, [](const zqWSTLine& row) { return row.lines.size() > 1; });
    return several >= kFewest && 2 * several > std::ssize(rows);
  }
  /// Whether it tells where somebody is reached, amid other lines or in several ways. A column of a table has
  /// one way, and nothing else.
  bool HasContact() const {
    const auto contacts =
        std::ranges::count_if(lines, [](const zqTextLine* line) { return IsContact(*line); });
    const auto numbers = std::ranges::count_if(lines, IsTelephone);
    return contacts > 0 && (2 * contacts <= std::ssize(lines) || (numbers > 0 && numbers < contacts));
  }
  /// Where its text stands, without the room beside higher ones.
  zqSegm Height() const {
    zqRect text;
    for (zqTextLine* line : lines) Grow(text, PlaceOf(*line));
    return text.YProj();
  }
  bool HasFormula() const {
    return std::ranges::any_of(lines, [](const zqTextLine* line) {
      return std::ranges::any_of(View(WideTextOf(*line)),
                                 [](wchar_t c) { return IsOneOf(c, L"=\u2190\u2192\u2200"); });
    });
  }
  bool HasWord() const {
    return std::ranges::any_of(lines,
                               [](const zqTextLine* line) { return HasLongWord(View(WideTextOf(*line))); });
  }
};

/// Whether each line names what stands beside it, as in "Date:", or dots lead there from a name. Dots alone
/// are a line to sign on.
bool HoldsNames(const Block& block) {
  const auto endsWith = [](std::initializer_list<std::wstring_view> signs) {
    return [signs](const zqTextLine* line) {
      std::wstring text(View(WideTextOf(*line)));
      std::erase(text, L' ');
      return std::ranges::any_of(signs, [&](std::wstring_view sign) { return text.ends_with(sign); });
    };
  };
  return std::ranges::all_of(block.lines, endsWith({L":", L"\uFF1A"})) ||
         std::ranges::any_of(block.lines, [&](const zqTextLine* line) {
           return endsWith({L"....", L"\u00B7\u00B7"})(line) && HasLongWord(View(WideTextOf(*line)));
         });
}

/// Whether texts of unlike height share their middle: each is a cell, and no line of one belongs to a line of
/// another. So do the parts of a formula.
bool AreCentred(std::span<const Block> blocks) {
  const auto [shortest, highest] = std::ranges::minmax_element(blocks, {}, &Block::Rows);
  const int32_t middle = Middle(highest->Height()), line = Length(shortest->Height()) / shortest->Rows();
  return shortest->Rows() < highest->Rows() && std::ranges::all_of(blocks, [&](const Block& block) {
           return !block.HasFormula() && 3 * Apart(Middle(block.Height()), middle) <= line;
         });
}

/// The texts of a band that stand beside each other.
std::vector<Block> BlocksOf(const Band& band, int32_t columnGap) {
  std::vector<Block> blocks;
  for (const zqSegm& column : CombineSegments(band.cells, columnGap))
    blocks.push_back({RectOver(band.place.YProj(), column), {}});
  for (zqTextLine* line : band.lines)
    for (Block& block : blocks)
      if (InColumn(PlaceOf(*line), block.place.XProj())) block.lines.push_back(line);
  return blocks;
}

/// The texts of a band that stand beside each other, each written from the top to its end.
std::vector<Block> WrittenInTurn(const Band& band) {
  std::vector<Block> blocks;
  for (zqTextLine* line : band.lines) {
    const zqRect own = PlaceOf(*line);
    if (blocks.empty() || own.bottom < Middle(PlaceOf(*blocks.back().lines.back()).YProj()))
      blocks.emplace_back();
    blocks.back().lines.push_back(line);
    Grow(blocks.back().place, own);
  }
  const auto isApart = [&](const Block& block) {
    return std::ranges::all_of(blocks, [&](const Block& other) {
      return &other == &block || 2 * GapBetween(block.place.XProj(), other.place.XProj()) >= band.lineHeight;
    });
  };
  return std::ranges::all_of(blocks, isApart) ? blocks : std::vector<Block>();
}

/// Texts that may stand closer to each other than columns do: each has some lines. So have the heads of a
/// table, but then its cells stand below them.
std::vector<Block> BlocksWritten(std::span<const Band> bands) {
  constexpr int32_t kFewestRows = 3;
  const std::vector<Block> blocks = WrittenInTurn(bands.front());
  const auto isText = [&](const Block& block) { return block.Rows() >= kFewestRows; };
  const auto isOverCell = [&](const Block& block) {
    return std::ranges::any_of(bands[1].cells,
                               [&](const zqSegm& cell) { return Holds(block.place.XProj(), cell); });
  };
  const bool areHeads = bands.size() > 1 && std::ranges::count_if(blocks, isOverCell) > 1;
  return !areHeads && std::ranges::all_of(blocks, isText) ? blocks : std::vector<Block>();
}

/// The block that was written last may go on in the bands below. Answers the first that is none of them.
size_t TakeBandsBelow(std::span<const Band> bands, size_t first, std::vector<Block>& blocks) {
  const Band& band = bands[first];
  size_t next = first + 1;
  if (blocks.size() < 2) return next;
  const auto isLast = [&](const Block& block) {
    return std::ranges::count(block.lines, band.lines.back()) > 0;
  };
  const auto last = std::ranges::find_if(blocks, isLast);
  for (; last != blocks.end() && next < bands.size(); ++next) {
    const Band& below = bands[next];
    const auto meets = [&](const Block& block) { return Overlap(block.place.XProj(), below.place.XProj()); };
    if (below.place.top - last->place.bottom > kFarthest * band.lineHeight || !meets(*last) ||
        std::ranges::count_if(blocks, meets) > 1)
      break;
    last->place.Enclose(below.place);
    last->lines.insert(last->lines.end(), below.lines.begin(), below.lines.end());
  }
  return next;
}

/// Whether a text is the last column of a table, though written after all of its rows: each row has a line of
/// it, and as its cells wrap, further lines stand between the rows. Those of a text that only stands beside a
/// table go on at a step of their own.
bool IsColumnOf(const Block& text, const Block& table) {
  if (!table.HasRows() || text.Rows() < std::ssize(text.lines) || IsRunningText(text.lines)) return false;
  const auto isBeside = [&](const zqWSTLine& row) {
    return std::ranges::any_of(text.lines,
                               [&](zqTextLine* line) { return AreInRow(*line, *FirstOf(row).line); });
  };
  const zqSegm height = table.Height();
  const auto between = std::ranges::count_if(
      text.lines, [&](zqTextLine* line) { return Overlap(PlaceOf(*line).YProj(), height); });
  return between > table.Rows() && std::ranges::all_of(CollectTextLines(table.lines), isBeside);
}

/// Tables or menus side by side, or the names and values of a bill beside a text. What has rows of its own,
/// written one after the other, is no column of another; nor is a text that stands further from such rows
/// than their columns from each other.
std::vector<Block> TablesWritten(std::span<const Band> bands) {
  std::vector<Block> blocks = WrittenInTurn(bands.front());
  const auto isTable = [](const Block& block) { return block.HasWord() && block.HasRows(); };
  if (blocks.size() < 2 || std::ranges::none_of(blocks, isTable)) return {};
  std::vector<Block> whole = blocks;
  TakeBandsBelow(bands, 0, whole);
  const auto isApart = [&](const Block& text, const Block& table) {
    OneDSet columns;
    for (zqTextLine* line : table.lines) columns += PlaceOf(*line).XProj();
    return &text == &table || (GapBetween(text.place.XProj(), table.place.XProj()) > columns.MaxGapSize() &&
                               !IsColumnOf(text, table));
  };
  const auto isText = [&](const Block& text) {
    return text.Rows() > 1 && text.Rows() == std::ssize(text.lines) && text.HasWord() &&
           std::ranges::all_of(whole, [&](const Block& table) { return isApart(text, table); });
  };
  for (size_t i = 0; i < blocks.size(); ++i)
    if (!isTable(blocks[i]) && !isText(whole[i])) return {};
  return blocks;
}

/// Whether below the titles of columns there are single words in the first one, which name the rows, or
/// nothing but values in another.
bool AreNamesWithValues(std::span<const Block> columns) {
  const auto beginsWithLetter = [](const zqTextLine* line) {
    return IsLetter(Trimmed(WideTextOf(*line))[0]);
  };
  const Block& first =
      *std::ranges::min_element(columns, {}, [](const Block& one) { return one.place.left; });
  return std::ranges::none_of(first.Body(), [](const zqTextLine* line) { return IsPhrase(*line); }) ||
         std::ranges::any_of(columns, [&](const Block& column) {
           return 4 * std::ranges::count_if(column.Body(), beginsWithLetter) <= std::ssize(column.Body());
         });
}

/// Whether texts side by side are more than cells. The columns of a table may have been written in turn, too,
/// but then few have a sentence that goes on, they are of one length, and all have a title or none: the name
/// of a column, which says no more than values or single words below it. Two lines are rather a title and
/// what it says, and one alone is a name in large letters.
bool AreNoCells(std::span<const Block> blocks, bool tablesAreFound) {
  constexpr float kLarge = 1.3f;
  if (blocks.size() < 2 || !std::ranges::all_of(blocks, &Block::HasWord) ||
      std::ranges::any_of(blocks, HoldsNames))
    return false;
  for (const Block& table : blocks)
    if (std::ranges::any_of(blocks, [&](const Block& text) { return IsColumnOf(text, table); })) return false;
  std::vector<std::vector<zqTextLine*>> texts, bodies;
  for (const Block& block : blocks) {
    texts.push_back(block.lines);
    bodies.emplace_back(block.Body().begin(), block.Body().end());
  }
  // Their titles may have been written together.
  if (!AreWrittenInTurn(texts) && !AreWrittenInTurn(bodies)) return false;
  const bool sayMore = std::ranges::all_of(blocks, &Block::SaysMoreThanNames);
  if (tablesAreFound) return AreCentred(blocks) || sayMore;
  if (sayMore && std::ranges::any_of(blocks, &Block::HasContact)) return true;
  const auto running =
      std::ranges::count_if(texts, [](const std::vector<zqTextLine*>& text) { return IsRunningText(text); });
  if (2 * running > std::ssize(texts)) return true;

  const Block& shortest = *std::ranges::min_element(blocks, {}, &Block::Rows);
  const int32_t least = shortest.Rows(), most = std::ranges::max_element(blocks, {}, &Block::Rows)->Rows();
  if (least == 1)
    return most > 1 && std::ranges::all_of(blocks, [&](const Block& block) {
             return &block == &shortest || shortest.Size() > kLarge * block.Size();
           });
  // The heads of a table are hardly larger than its cells.
  const auto hasLargeTitle = [](const Block& block) {
    return block.Size() > kLarge * block.lines[1]->AverageScaleY();
  };
  const auto titles = std::ranges::count_if(blocks, &Block::HasTitle);
  return std::ranges::all_of(blocks, hasLargeTitle) || least == 2 || least < most ||
         (titles > 0 && (titles < std::ssize(blocks) || !AreNamesWithValues(blocks)));
}

/// The texts in these columns.
std::vector<Block> BlocksIn(std::span<const Band> bands, const OneDSet& columns) {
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

/// Twins (texts_beside.h) that begin with this band. Each may have been written as a whole, or all row by
/// row. next is moved on behind them.
std::vector<Block> TwinsFrom(std::span<const Band> bands, size_t& next) {
  constexpr size_t kMostRows = 30;
  const int32_t line = bands[next].lineHeight;
  const bool inRows = RowCount(CollectTextLines(bands[next].lines)) == 1;
  const auto gapBefore = [&](size_t band) {
    return GapBetween(bands[band - 1].place.YProj(), bands[band].place.YProj());
  };
  OneDSet columns;
  size_t end = next;
  do {
    const OneDSet wider = CombineSegments(United(columns, bands[end].cells), GetTLThreshold(line));
    if (wider.Count() < 2 || (end > next && wider.Count() != columns.Count())) break;
    columns = wider;
  } while (++end < bands.size() && inRows && gapBefore(end) <= kFarthest * line && end - next <= kMostRows);
  if (end - next > kMostRows) return {};

  while (end > next) {
    std::vector<Block> blocks = BlocksIn(bands.subspan(next, end - next), columns);
    std::vector<std::vector<zqTextLine*>> texts;
    for (const Block& block : blocks) texts.push_back(block.lines);
    if (AreTwins(texts)) {
      next = end;
      return blocks;
    }
    // Others may follow, behind the widest gap.
    size_t widest = next;
    for (size_t i = next + 1; i < end; ++i)
      if (widest == next || gapBefore(i) > gapBefore(widest)) widest = i;
    end = widest;
  }
  return {};
}

/// "Anna de la Torre": some words, each with a capital but for short ones amid them. What she is called may
/// stand behind a comma.
bool IsNameOfPerson(const zqTextLine& line) {
  constexpr size_t kMostWords = 6, kLongestLink = 3;
  constexpr std::wstring_view kBlanks = L" \t\u00A0";
  const zqTmpStr<wchar_t> whole = Trimmed(WideTextOf(line));
  const std::wstring_view text = View(whole).substr(0, View(whole).find(L','));
  size_t words = 0;
  for (size_t at = 0; at < text.size(); ++words) {
    const size_t end = std::min(text.find_first_of(kBlanks, at), text.size());
    const bool mayBeLink = words > 0 && end < text.size() && end - at <= kLongestLink;
    const bool isLetterAtEnd = end == text.size() && end - at == 1;  // as in "Group A"
    if (!IsLetter(text[at]) || (IsSmallLetter(text[at]) && !mayBeLink) || isLetterAtEnd) return false;
    at = std::min(text.find_first_not_of(kBlanks, end), text.size());
  }
  return words > 1 && words <= kMostWords && std::ranges::none_of(View(whole), IsWideDigit);
}

/// Who signs side by side, when this band begins what is said of them. The names stand below the room for the
/// hand, and what each is called above that or below the name, if anywhere. next is moved on behind them.
std::vector<Block> SignaturesFrom(std::span<const Band> bands, size_t& next) {
  constexpr size_t kMostRows = 3;                    // above the names
  constexpr int32_t kLeastRoom = 3, kMostRoom = 10;  // lines
  int32_t line = 0;
  for (zqTextLine* one : bands[next].lines) line = std::max(line, PlaceOf(*one).Height());
  const auto gapAbove = [&](size_t band) {
    return GapBetween(bands[band - 1].place.YProj(), bands[band].place.YProj());
  };
  const auto blocksTo = [&](size_t end) {
    OneDSet text;
    for (const Band& band : bands.subspan(next, end - next)) text += band.cells;
    return BlocksIn(bands.subspan(next, end - next), CombineSegments(text, line));
  };
  const auto hasWords = [](const zqTextLine* one) {
    return std::ranges::any_of(View(WideTextOf(*one)), IsLetter);
  };

  size_t names = next + 1;
  while (names < bands.size() && gapAbove(names) < 2 * line) ++names;
  // The labels of a form have others below them.
  if (names + 1 == bands.size() && names - next <= kMostRows && gapAbove(names) <= kMostRoom * line) {
    const auto isNamed = [&](const Block& block) {
      const auto count = std::ranges::count_if(block.lines, [&](const zqTextLine* one) {
        return std::ranges::count(bands[names].lines, one) > 0;
      });
      return block.lines.size() > 1 && count == 1 && IsNameOfPerson(*block.lines.back());
    };
    std::vector<Block> blocks = blocksTo(names + 1);
    if (blocks.size() > 1 && std::ranges::all_of(blocks, isNamed)) {
      next = names + 1;
      return blocks;
    }
  }

  // Others may sign below them.
  const bool hasRoom = next > 0 && (gapAbove(next) > kLeastRoom * line ||
                                    std::ranges::none_of(bands[next - 1].lines, hasWords));
  size_t end = next + 1;
  if (end < bands.size() && gapAbove(end) < line) ++end;
  if (!hasRoom || (end < bands.size() && gapAbove(end) < 2 * line)) return {};
  std::vector<Block> blocks = blocksTo(end);
  const auto isNamed = [&](const Block& block) {
    const auto name = std::ranges::find_if(block.lines, hasWords);
    return block.Rows() == blocks.front().Rows() && name != block.lines.end() && IsNameOfPerson(**name);
  };
  if (blocks.size() < 2 || !std::ranges::all_of(blocks, isNamed)) return {};
  next = end;
  return blocks;
}

std::vector<float> BaselinesOf(const Block& block) {
  std::vector<float> lines;
  for (const zqWSTLine& row : CollectTextLines(block.lines))
    lines.push_back(FirstOf(row).line->BaseLine(true));
  return lines;
}

/// From line to line, where all but the first stand at one step; 0 for others, and for rows that are further
/// apart than lines.
float StepOf(const Block& block) {
  constexpr size_t kFewest = 4;
  constexpr float kSame = 0.04f, kWidest = 1.8f;  // of a step, and of the height of letters
  const std::vector<float> lines = BaselinesOf(block);
  if (lines.size() < kFewest) return 0;
  std::vector<float> steps;
  for (size_t i = 2; i < lines.size(); ++i) steps.push_back(std::abs(lines[i] - lines[i - 1]));
  const auto [least, most] = std::ranges::minmax(steps);
  const float height = block.Size() * zqUnitsPerInch / zqPointsPerInch;
  return most - least <= kSame * most && most <= kWidest * height ? (least + most) / 2 : 0;
}

/// Whether the lines of a text follow each other at another step than those of all others beside it. Cells of
/// one table may do so, too, where some wrap, but then their first lines stand in rows. Where sentences go
/// on, these tell more.
bool HasStepOfItsOwn(const Block& block, std::span<const Block> all) {
  constexpr float kClearly = 0.08f, kInRow = 4;  // of a step, and units
  const float own = StepOf(block);
  const std::vector<float> lines = BaselinesOf(block);
  const auto isApart = [&](const Block& other) {
    const float step = StepOf(other);
    const std::vector<float> others = BaselinesOf(other);
    const auto inRow = std::ranges::count_if(lines, [&](float line) {
      return std::ranges::any_of(others, [&](float beside) { return std::abs(beside - line) <= kInRow; });
    });
    return step > 0 && std::abs(step - own) > kClearly * own && 3 * inRow <= std::ssize(lines);
  };
  const auto goesOn = [](const Block& text) { return IsRunningText(text.lines); };
  return own > 0 && std::ranges::none_of(all, goesOn) &&
         std::ranges::all_of(all, [&](const Block& other) { return &other == &block || isApart(other); });
}

/// How many lines tell a name with its value, as "Date: 3 May". In a column of a table one name comes again
/// and again; then there are none.
ptrdiff_t FactsIn(const Block& block) {
  std::set<std::wstring, std::less<>> names;
  ptrdiff_t facts = 0;
  for (const zqTextLine* line : block.lines) {
    const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(*line));
    if (!IsNameWithValue(View(text))) continue;
    if (!names.emplace(View(text).substr(0, View(text).find_first_of(L":\uFF1A"))).second) return 0;
    ++facts;
  }
  return facts;
}

/// Texts side by side that name themselves what they tell, as the dates of an order beside where it goes,
/// when this band begins them. No line of one then names what stands beside it. Where there is nothing but
/// such facts, they may have been written row by row, as a patient and the date of birth, and are read so.
/// next is moved on behind them.
std::vector<Block> FactsFrom(std::span<const Band> bands, size_t& next) {
  constexpr ptrdiff_t kFewest = 2;
  const int32_t line = bands[next].lineHeight;
  const auto columnsWith = [&](const OneDSet& columns, size_t band) {
    return CombineSegments(United(columns, bands[band].cells), GetTLThreshold(line));
  };
  const auto goesOn = [&](size_t band) {
    const int32_t gap = GapBetween(bands[band - 1].place.YProj(), bands[band].place.YProj());
    return gap < (bands[band].cells.Count() > 1 ? kFarthest * line : line);
  };
  OneDSet columns = columnsWith({}, next);
  size_t end = next + 1;
  while (end < bands.size() && goesOn(end) && columnsWith(columns, end).Count() == columns.Count())
    columns = columnsWith(columns, end++);

  std::vector<Block> blocks = BlocksIn(bands.subspan(next, end - next), columns);
  const auto consistsOfThem = [](const Block& block) {
    const ptrdiff_t facts = FactsIn(block);
    return facts >= kFewest && 2 * facts > std::ssize(block.lines);
  };
  if (blocks.size() < 2 || !std::ranges::all_of(blocks, FactsIn) ||
      std::ranges::none_of(blocks, consistsOfThem))
    return {};
  const auto saysNothingElse = [](const Block& block) { return FactsIn(block) == std::ssize(block.lines); };
  std::vector<std::vector<zqTextLine*>> texts;
  for (const Block& block : blocks) texts.push_back(block.lines);
  if (std::ranges::all_of(blocks, saysNothingElse) && !AreWrittenInTurn(texts)) return {};
  next = end;
  return blocks;
}

/// A text at the side of others, as a postal address beside the number and date of an invoice, when this band
/// begins them. A sheet writes them row by row. Amid other columns an address is a cell, and in a form its
/// lines are the values of names, as "Street". next is moved on behind them.
std::vector<Block> TextAtSideFrom(std::span<const Band> bands, size_t& next) {
  const int32_t line = bands[next].lineHeight;
  const auto goesOn = [&](size_t band) {
    return GapBetween(bands[band - 1].place.YProj(), bands[band].place.YProj()) < line;
  };
  if (next > 0 && goesOn(next)) return {};
  size_t end = next;
  OneDSet text;
  do text += bands[end].cells;
  while (++end < bands.size() && (goesOn(end) || ShareColumns(bands[end - 1], bands[end])));

  const auto holdsNames = [](const Block& block) {
    return std::ranges::none_of(block.lines, [](const zqTextLine* one) {
      return std::ranges::any_of(View(WideTextOf(*one)), IsWideDigit);
    });
  };
  std::vector<Block> columns =
      BlocksIn(bands.subspan(next, end - next), CombineSegments(text, GetTLThreshold(line)));
  for (Block& column : columns)
    std::ranges::stable_sort(column.lines, {}, [](zqTextLine* one) { return PlaceOf(*one).top; });
  std::vector<bool> areTexts;
  for (const Block& column : columns)
    areTexts.push_back(IsPostalAddress(column.lines) || HasStepOfItsOwn(column, columns));
  std::vector<Block> blocks;
  bool found = false, afterText = true;
  for (size_t i = 0; i < columns.size(); ++i) {
    Block& column = columns[i];
    if (areTexts[i] && !afterText && (i + 1 < columns.size() || holdsNames(blocks.back()))) return {};
    found |= areTexts[i];
    if (areTexts[i] || afterText) {
      blocks.push_back(std::move(column));
    } else {
      blocks.back().lines.insert(blocks.back().lines.end(), column.lines.begin(), column.lines.end());
      Grow(blocks.back().place, column.place);
    }
    afterText = areTexts[i];
  }
  if (!found || blocks.size() < 2) return {};
  next = end;
  return blocks;
}

/// The parts in which a region is to be read; none when it is to stay whole.
std::vector<zqRect> PartsOf(const zqWSTPage& page, std::span<const Band> bands, const auto& isRow,
                            bool tablesAreFound) {
  std::vector<zqRect> parts;
  bool cut = false, open = false;  // the last part takes in more
  for (size_t next = 0; next < bands.size();) {
    const Band& band = bands[next];
    size_t end = next;
    const bool goesOn = open && ShareColumns(bands[next - 1], band);
    std::vector<Block> blocks = goesOn ? std::vector<Block>() : TwinsFrom(bands, end);
    if (blocks.empty() && !goesOn) blocks = SignaturesFrom(bands, end);
    if (blocks.empty() && !goesOn) blocks = FactsFrom(bands, end);
    if (blocks.empty() && !goesOn) blocks = TextAtSideFrom(bands, end);
    // Of recognised text the order tells nothing.
    if (blocks.empty() && !page.scanletDoc) {
      blocks = TablesWritten(bands.subspan(next));
      end = TakeBandsBelow(bands, next, blocks);
    }
    const auto areBlocks = [&](std::vector<Block> found, bool onlyCentred = false) {
      end = TakeBandsBelow(bands, next, found);
      if (!AreNoCells(found, tablesAreFound) || (onlyCentred && !AreCentred(found)) || isRow(band))
        return false;
      blocks = std::move(found);
      return true;
    };
    // Cells that are centred to each other may stand closer.
    if (!blocks.empty() || areBlocks(BlocksOf(band, GetTLThreshold(band.lineHeight))) ||
        (tablesAreFound && areBlocks(BlocksOf(band, band.lineHeight / 2), true)) ||
        (!page.scanletDoc && areBlocks(BlocksWritten(bands.subspan(next))))) {
      for (const Block& block : blocks) parts.push_back(block.place);
      next = end;
      cut = true;
      open = false;
      continue;
    }
    if (!std::exchange(open, true)) parts.emplace_back();
    Grow(parts.back(), bands[next++].place);
  }
  return cut ? parts : std::vector<zqRect>();
}

}  // namespace

void SeparateBlocksSideBySide(zqWSTPage& page, bool tablesAreFound) {
  struct Banded {
    zqCSO* region;
    std::vector<Band> bands;
    zqRect form{};  ///< from its first row with fields on: what stands beside these belongs to them
  };
  std::vector<Banded> regions;
  for (zqCSO* region : page.objects.Blocks(zqTypeRegion)) {
    regions.push_back({region, BandsOf(*region)});
    Banded& own = regions.back();
    for (zqCSO* field : FormFields(*region)) Grow(own.form, PlaceOf(*field));
    if (!own.form.IsValid()) continue;
    const auto first = std::ranges::find_if(own.bands, [&](const Band& band) {
      return band.place.bottom + kFarthest * band.lineHeight > own.form.top;
    });
    for (const Band& band : std::ranges::subrange(first, own.bands.end())) Grow(own.form, band.place);
    own.bands.erase(first, own.bands.end());
  }
  const auto isRow = [&](const Band& band) {
    return std::ranges::any_of(regions, [&](const Banded& one) {
      return std::ranges::any_of(
          one.bands, [&](const Band& other) { return &other != &band && ShareColumns(band, other); });
    });
  };
  for (const auto& [region, bands, form] : regions) {
    if (!tablesAreFound && AreListsSideBySide({&region, 1})) continue;
    std::vector<zqRect> parts = PartsOf(page, bands, isRow, tablesAreFound);
    if (!parts.empty() && form.IsValid()) parts.push_back(form);
    CutUp(page, *region, parts);
  }
}

void SeparateNotesBesideRows(zqWSTPage& page) {
  for (zqCSO* table : page.objects.Blocks(zqTypeTable)) {
    const zqRect above = PlaceOf(*table);
    for (zqCSO* region : page.objects.Blocks(zqTypeRegion)) {
      Block rows, notes;
      for (zqTextLine* line : UprightLines(*region)) {
        Block& block = Holds(above.XProj(), PlaceOf(*line).XProj()) ? rows : notes;
        block.lines.push_back(line);
        Grow(block.place, PlaceOf(*line));
      }
      if (rows.lines.empty() || notes.lines.empty()) continue;
      const int32_t line = PlaceOf(*rows.lines.front()).Height();
      if (rows.place.top < above.bottom || rows.place.top - above.bottom >= line ||
          notes.place.left - above.right <= kFarthest * line || !rows.HasRows())
        continue;
      const std::vector<zqCSO*> parts = CutUp(page, *region, std::array{rows.place, notes.place});
      // What stands beside the table is no longer read between its rows.
      if (!parts.empty() && parts.front()->Prev() != table) table->InsertAfter(parts.front());
      page.objects.Changed();
    }
  }
}

}  // namespace wst
