#include "ks/tables/white_space/side_by_side/texts_apart.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <string>
#include <string_view>

#include "foundation/letter_case.h"
#include "ks/common/contacts.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/common/texts_beside.h"
#include "ks/tables/white_space/name_finder.h"
#include "ks/text/paragraphs/sort_lines.h"

namespace wst {
namespace {

float SizeOf(const Block& block) { return block.lines.front()->AverageScaleY(); }

bool HasTitle(const Block& block) {
  return block.lines.size() > 1 && zqSortLines::IsTitleFont(block.lines[0]) &&
         !zqSortLines::IsTitleFont(block.lines[1]);
}

/// Below its title.
std::span<zqTextLine* const> BodyOf(const Block& block) { return std::span(block.lines).subspan(1); }

bool IsContact(const zqTextLine* line) { return TellsContact(View(WideTextOf(*line))); }

/// Whether it tells where somebody is reached, amid other lines or in several ways. A column of a table has
/// one way, and nothing else.
bool HasContact(const Block& block) {
  const auto isTelephone = [](const zqTextLine* line) { return HasTelephoneNumber(View(WideTextOf(*line))); };
  const auto contacts = std::ranges::count_if(block.lines, IsContact);
  const auto numbers = std::ranges::count_if(block.lines, isTelephone);
  return contacts > 0 && (2 * contacts <= std::ssize(block.lines) || (numbers > 0 && numbers < contacts));
}

bool HasFormula(const Block& block) {
  return std::ranges::any_of(block.lines, [](const zqTextLine* line) {
    return std::ranges::any_of(View(WideTextOf(*line)),
                               [](wchar_t c) { return IsOneOf(c, L"=\u2190\u2192\u2200"); });
  });
}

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

/// Whether below the titles of columns there are single words in the first one, which name the rows, or
/// nothing but values in another.
bool AreNamesWithValues(std::span<const Block> columns) {
  const auto beginsWithLetter = [](const zqTextLine* line) {
    return IsLetter(Trimmed(WideTextOf(*line))[0]);
  };
  const Block& first =
      *std::ranges::min_element(columns, {}, [](const Block& one) { return one.place.left; });
  return std::ranges::none_of(BodyOf(first), [](const zqTextLine* line) { return IsPhrase(*line); }) ||
         std::ranges::any_of(columns, [&](const Block& column) {
           return 4 * std::ranges::count_if(BodyOf(column), beginsWithLetter) <= std::ssize(BodyOf(column));
         });
}

/// Whether words in one column name the values in another. "Fax 555 1235" has its value with it, and the
/// number of an account beside it is that of a bank. A single date below other words of its column
/// belongs to these, unless they all are the heads of a table.
bool HaveNames(std::span<const Block> columns, bool areOverRow) {
  std::vector<zqTextLine*> all;
  for (const Block& column : columns) std::ranges::copy(column.lines, std::back_inserter(all));
  const zqNameFinder names(std::move(all));
  const auto isName = [](const zqTextLine* line) {
    const zqTmpStr<wchar_t> text = WideTextOf(*line);
    return !HasTelephoneNumber(View(text)) || !HasLongWord(View(text));
  };
  return std::ranges::any_of(columns, [&](const Block& one) {
    const std::vector<zqTextLine*> found = names.NamesOf(one.lines);
    return (found.size() > 1 || one.lines.size() == 1 || areOverRow) && std::ranges::any_of(found, isName);
  });
}

}  // namespace

bool AreCentred(std::span<const Block> blocks) {
  const auto [shortest, highest] = std::ranges::minmax_element(blocks, {}, &Block::Rows);
  const int32_t middle = Middle(highest->Height()), line = Length(shortest->Height()) / shortest->Rows();
  return shortest->Rows() < highest->Rows() && std::ranges::all_of(blocks, [&](const Block& block) {
           return !HasFormula(block) && 3 * Apart(Middle(block.Height()), middle) <= line;
         });
}

bool AreOutOfStep(std::span<const Block> blocks) {
  std::vector<const Block*> texts;
  for (const Block& block : blocks)
    if (block.Rows() > 1) texts.push_back(&block);
  const auto isOnLine = [](zqTextLine* line, zqTextLine* other) {
    const auto height = static_cast<float>(std::min(PlaceOf(*line).Height(), PlaceOf(*other).Height()));
    return 8 * std::abs(line->BaseLine(true) - other->BaseLine(true)) <= height;
  };
  if (texts.size() < 2 || std::ranges::any_of(texts, [](const Block* text) { return HasFormula(*text); }))
    return false;
  for (size_t i = 0; i < texts.size(); ++i)
    for (size_t k = i + 1; k < texts.size(); ++k)
      for (zqTextLine* line : texts[i]->lines)
        if (std::ranges::any_of(texts[k]->lines, [&](zqTextLine* other) { return isOnLine(line, other); }))
          return false;
  return true;
}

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

bool AreNoCells(std::span<const Block> blocks, bool tablesAreFound, bool areOverRow) {
  constexpr float kLarge = 1.3f;
  if (blocks.size() < 2 || !std::ranges::all_of(blocks, &Block::HasWord) ||
      std::ranges::any_of(blocks, HoldsNames))
    return false;
  for (const Block& table : blocks)
    if (std::ranges::any_of(blocks, [&](const Block& text) { return IsColumnOf(text, table); })) return false;
  const std::vector<std::vector<zqTextLine*>> texts = LinesOf(blocks);
  if (HaveNames(blocks, areOverRow)) return false;
  std::vector<std::vector<zqTextLine*>> bodies;
  for (const Block& block : blocks) bodies.emplace_back(BodyOf(block).begin(), BodyOf(block).end());
  // Their titles may have been written together.
  if (!AreWrittenInTurn(texts) && !AreWrittenInTurn(bodies)) return false;
  const bool sayMore = std::ranges::all_of(blocks, &Block::SaysMoreThanNames);
  if (tablesAreFound) return AreCentred(blocks) || sayMore || AreOutOfStep(blocks);
  if (sayMore && std::ranges::any_of(blocks, HasContact)) return true;
  const auto running =
      std::ranges::count_if(texts, [](const std::vector<zqTextLine*>& text) { return IsRunningText(text); });
  if (2 * running > std::ssize(texts)) return true;

  const Block& shortest = *std::ranges::min_element(blocks, {}, &Block::Rows);
  const int32_t least = shortest.Rows(), most = std::ranges::max_element(blocks, {}, &Block::Rows)->Rows();
  if (least == 1)
    return most > 1 && std::ranges::all_of(blocks, [&](const Block& block) {
             return &block == &shortest || SizeOf(shortest) > kLarge * SizeOf(block);
           });
  // The heads of a table are hardly larger than its cells.
  const auto hasLargeTitle = [](const Block& block) {
    return SizeOf(block) > kLarge * block.lines[1]->AverageScaleY();
  };
  const auto titles = std::ranges::count_if(blocks, HasTitle);
  return std::ranges::all_of(blocks, hasLargeTitle) || least == 2 || least < most ||
         (titles > 0 && (titles < std::ssize(blocks) || !AreNamesWithValues(blocks)));
}

}  // namespace wst
