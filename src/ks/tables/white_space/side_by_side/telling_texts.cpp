#include "ks/tables/white_space/side_by_side/texts_apart.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <set>
#include <string>

#include "foundation/word_count.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/common/texts_beside.h"
#include "ks/tables/white_space/verdict.h"

namespace wst {
namespace {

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

/// Whether a text begins with a line that names all below it: "Treasurer:".
bool HasNameOfItsOwn(const Block& block) {
  const zqTextLine* first =
      std::ranges::min(block.lines, {}, [](zqTextLine* one) { return PlaceOf(*one).top; });
  const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(*first));
  return View(text).ends_with(L':') || View(text).ends_with(L'\uFF1A');
}

bool TellFacts(std::span<const Block> blocks) {
  constexpr ptrdiff_t kFewest = 2;
  const auto consistsOfThem = [](const Block& block) {
    const ptrdiff_t facts = FactsIn(block);
    return facts >= kFewest && 2 * facts > std::ssize(block.lines) - HasNameOfItsOwn(block);
  };
  const auto saysNothingElse = [](const Block& block) { return FactsIn(block) == std::ssize(block.lines); };
  return std::ranges::all_of(blocks, FactsIn) && std::ranges::any_of(blocks, consistsOfThem) &&
         (!std::ranges::all_of(blocks, saysNothingElse) || AreWrittenInTurn(LinesOf(blocks)));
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
  const float height = block.lines.front()->AverageScaleY() * zqUnitsPerInch / zqPointsPerInch;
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

/// The texts at the side, and all between two of them as one. None when there are no such texts, or a name
/// stands before them.
std::vector<Block> WithTextsApart(std::vector<Block> columns) {
  const auto holdsNames = [](const Block& block) {
    return std::ranges::none_of(block.lines, [](const zqTextLine* one) {
      return std::ranges::any_of(View(WideTextOf(*one)), IsWideDigit);
    });
  };
  for (Block& column : columns)
    std::ranges::stable_sort(column.lines, {}, [](zqTextLine* one) { return PlaceOf(*one).top; });
  std::vector<bool> areTexts;
  for (const Block& column : columns)
    areTexts.push_back(IsPostalAddress(column.lines) || HasStepOfItsOwn(column, columns));
  std::vector<Block> blocks;
  for (size_t i = 0; i < columns.size(); ++i) {
    const bool afterText = i == 0 || areTexts[i - 1];
    if (areTexts[i] && !afterText && (i + 1 < columns.size() || holdsNames(blocks.back()))) return {};
    if (areTexts[i] || afterText) {
      blocks.push_back(std::move(columns[i]));
    } else {
      std::ranges::copy(columns[i].lines, std::back_inserter(blocks.back().lines));
      Grow(blocks.back().place, columns[i].place);
    }
  }
  const bool found = std::ranges::find(areTexts, true) != areTexts.end();
  return found && blocks.size() > 1 ? blocks : std::vector<Block>();
}

}  // namespace

std::vector<Block> SentencesFrom(Bands bands, size_t& next) {
  constexpr int kFewestWords = 4;  // of a sentence; others may be in a table
  const Band& first = bands[next];
  std::vector<Block> blocks = BlocksIn({&first, 1}, first.cells);
  const auto isLine = [](const Block& block) { return block.lines.size() == 1; };
  const auto isSentence = [&](const Block& block) {
    return isLine(block) && CountWords(View(WideTextOf(*block.lines.front()))) >= kFewestWords;
  };
  if (blocks.size() < 2 || !std::ranges::all_of(blocks, isSentence)) return {};
  const auto edgeOf = [&](size_t i) {
    return i + 1 < blocks.size() ? first.cells.GetSegm(static_cast<int32_t>(i) + 1).start : first.place.right;
  };
  const auto take = [&](std::vector<Block>& texts, zqTextLine* line) {
    const auto isOver = [&](const Block& text) {
      return Overlap(PlaceOf(*line).XProj(), text.place.XProj());
    };
    const auto text = std::ranges::find_if(texts, isOver);
    if (text == texts.end()) return false;
    const int32_t edge = edgeOf(static_cast<size_t>(text - texts.begin()));
    zqTextLine& last = *text->lines.back();
    if (PlaceOf(*line).right > edge || EndsEarly(last, *line, edge) || !StandsBelow(last, *line) ||
        !GoesOnWithSmallLetter(View(WideTextOf(last)), View(WideTextOf(*line))))
      return false;
    text->lines.push_back(line);
    Grow(text->place, PlaceOf(*line));
    return true;
  };
  size_t end = next + 1;
  for (; end < bands.size(); ++end) {
    std::vector<Block> longer = blocks;
    if (!std::ranges::all_of(bands[end].lines, [&](zqTextLine* line) { return take(longer, line); })) break;
    if (end == next + 1 && std::ranges::any_of(longer, isLine)) break;
    blocks = std::move(longer);
  }
  // Text that is read across a picture fills all of its lines.
  bool leavesRoom = false;
  for (size_t i = 0; i + 1 < blocks.size(); ++i)
    leavesRoom |= EndsEarly(*blocks[i].lines.back(), *blocks[i + 1].lines.back(), edgeOf(i));
  if (end == next + 1 || !leavesRoom) return {};
  next = end;
  return blocks;
}

std::vector<Block> TellingTextsFrom(Bands bands, size_t& next) {
  constexpr size_t kMostTwins = 30;  // bands
  const int32_t line = bands[next].lineHeight;
  const auto columnsTo = [&](size_t end) {
    OneDSet text;
    for (const Band& band : bands.subspan(next, end - next)) text += band.cells;
    return CombineSegments(text, GetTLThreshold(line));
  };
  // Those that were written in turn are one band already.
  const bool inRows = RowCount(CollectTextLines(bands[next].lines)) == 1;
  const auto endWhile = [&](const auto& goesOn) {
    size_t end = next + 1;
    while (inRows && end < bands.size() && goesOn(end)) ++end;
    return end;
  };
  const auto isClose = [&](size_t band) { return GapAbove(bands, band) < line; };
  const size_t end =
      endWhile([&](size_t band) { return isClose(band) || ShareColumns(bands[band - 1], bands[band]); });
  // A title above them says nothing of what they are.
  OneDSet columns = columnsTo(next + 1);
  const bool beginTogether = columns.Count() > 1;
  size_t endOfTwins = !beginTogether ? next : endWhile([&](size_t band) {
    const OneDSet wider = CombineSegments(United(columns, bands[band].cells), GetTLThreshold(line));
    const bool keepApart = wider.Count() == columns.Count();
    if (keepApart) columns = wider;
    return keepApart && GapAbove(bands, band) <= kFarthestLines * line && band - next <= kMostTwins;
  });
  if (endOfTwins - next > kMostTwins) endOfTwins = next;
  while (endOfTwins > next) {
    std::vector<Block> blocks = BlocksIn(bands.subspan(next, endOfTwins - next), columnsTo(endOfTwins));
    if (AreTwins(LinesOf(blocks))) {
      next = endOfTwins;
      return blocks;
    }
    // Others may follow, behind the widest gap.
    size_t widest = next;
    for (size_t i = next + 1; i < endOfTwins; ++i)
      if (widest == next || GapAbove(bands, i) > GapAbove(bands, widest)) widest = i;
    endOfTwins = widest;
  }
  std::vector<Block> blocks = BlocksIn(bands.subspan(next, end - next), columnsTo(end));
  if (blocks.size() > 1 && !(beginTogether && TellFacts(blocks)))
    blocks = next == 0 || !isClose(next) ? WithTextsApart(std::move(blocks)) : std::vector<Block>();
  if (blocks.size() < 2) return {};
  next = end;
  return blocks;
}

}  // namespace wst
