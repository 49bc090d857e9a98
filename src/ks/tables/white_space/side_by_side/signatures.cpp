#include "ks/tables/white_space/side_by_side/texts_apart.h"

#include <algorithm>
#include <string_view>

#include "foundation/letter_case.h"
#include "ks/common/texts.h"

namespace wst {
namespace {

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

}  // namespace

std::vector<Block> SignaturesFrom(Bands bands, size_t& next) {
  constexpr size_t kMostRows = 3;                    // above the names
  constexpr int32_t kLeastRoom = 3, kMostRoom = 10;  // lines
  int32_t line = 0;
  for (zqTextLine* one : bands[next].lines) line = std::max(line, PlaceOf(*one).Height());
  const auto blocksTo = [&](size_t end) {
    OneDSet text;
    for (const Band& band : bands.subspan(next, end - next)) text += band.cells;
    return BlocksIn(bands.subspan(next, end - next), CombineSegments(text, line));
  };
  const auto hasWords = [](const zqTextLine* one) {
    return std::ranges::any_of(View(WideTextOf(*one)), IsLetter);
  };

  size_t names = next + 1;
  while (names < bands.size() && GapAbove(bands, names) < 2 * line) ++names;
  // The labels of a form have others below them.
  if (names + 1 == bands.size() && names - next <= kMostRows && GapAbove(bands, names) <= kMostRoom * line) {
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
  const bool hasRoom = next > 0 && (GapAbove(bands, next) > kLeastRoom * line ||
                                    std::ranges::none_of(bands[next - 1].lines, hasWords));
  size_t end = next + 1;
  if (end < bands.size() && GapAbove(bands, end) < line) ++end;
  if (!hasRoom || (end < bands.size() && GapAbove(bands, end) < 2 * line)) return {};
  std::vector<Block> blocks = blocksTo(end);
  const auto isNamed = [&](const Block& block) {
    const auto name = std::ranges::find_if(block.lines, hasWords);
    return block.Rows() == blocks.front().Rows() && name != block.lines.end() && IsNameOfPerson(**name);
  };
  if (blocks.size() < 2 || !std::ranges::all_of(blocks, isNamed)) return {};
  next = end;
  return blocks;
}

}  // namespace wst
