#include "ks/text/lines/hanging_number.h"

#include <algorithm>
#include <cstdlib>
#include <string_view>

#include "foundation/letter_case.h"
#include "ks/common/geometry.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "model/obj_iter.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

/// Whether a line stands in the same row, behind the other.
bool IsBeside(zqTextLine& line, zqTextLine& of) {
  return line.Start() >= of.End() && line.Before() < of.After() && line.After() > of.Before();
}

/// The numbers of notes are.
bool IsSmaller(zqTextLine& number, zqTextLine& line) {
  constexpr float kClearlySmaller = 0.9f;
  return number.AverageScaleY() <= kClearlySmaller * line.AverageScaleY();
}

/// As a large number does beside the first line, or one in a disc beside two. The numbers of lines do not.
bool StandsLower(zqTextLine& number, zqTextLine& line) {
  return 4 * (number.BaseLine(true) - line.BaseLine(true)) > static_cast<float>(line.Block());
}

/// As one does whose frame parts it from its text.
bool StandsRightBefore(zqTextLine& number, zqTextLine& line) {
  return int64_t{line.Start()} - number.End() < 2 * int64_t{line.Block()} &&
         4 * std::abs(number.BaseLine(true) - line.BaseLine(true)) < static_cast<float>(line.Block());
}

/// Where the lines beside a number begin that has no line of the text.
std::optional<int32_t> StartBeside(zqTextLine& number) {
  zqCSO* const region = number.GetMy(zqTypeRegion);
  if (region == nullptr) return {};
  zqObjBag_It<zqCSO> walk(*region, zqTypeTextLine);
  // The number stands lower than the first line beside it, and may come after it.
  const auto find = [&](auto step) -> std::optional<int32_t> {
    walk.reset(&number);
    auto* const line = static_cast<zqTextLine*>(step());
    if (line == nullptr || !IsBeside(*line, number) || IsSmaller(number, *line) ||
        !(StandsLower(number, *line) || StandsRightBefore(number, *line)))
      return {};
    return line->Start();
  };
  const auto above = find([&] { return --walk; });
  return above ? above : find([&] { return ++walk; });
}

/// As the numbers of notes and lines do.
bool BeginsSmaller(zqTextLine& line) {
  constexpr float kClearlySmaller = 0.9f;
  const auto* const first = static_cast<const zqTextRun*>(line.FirstKidOfType(zqTypeTextRun));
  return first != nullptr &&
         first->m_vSize * zqUnitsPerInch < kClearlySmaller * line.AverageScaleY() * zqPointsPerInch;
}

/// As the entries of contents do: in a number at some distance from their text.
bool EndsInPageNumber(zqTextLine& line) {
  const zqTmpStr<char> text = NarrowTextOf(line);
  const std::string_view all = View(text);
  const size_t last = all.find_last_of("0123456789"), before = all.find_last_not_of("0123456789", last);
  if (last == all.npos || before == all.npos || all.find_first_not_of(" \xA0\n", last + 1) != all.npos)
    return false;
  const size_t end = all.find_last_not_of(" \xA0", before);
  if (end == all.npos || end == before) return false;
  zqRect words, number;
  return line.CalculateTextBBox(words, static_cast<int32_t>(end), 1, false) &&
         line.CalculateTextBBox(number, static_cast<int32_t>(before + 1), 1, false) &&
         int64_t{line.Start(&number)} - line.End(&words) > line.Block();
}

}  // namespace

std::optional<zqHangingNumber> zqHangingNumberOf(zqTextLine& line) {
  constexpr size_t kMostDigits = 3;
  constexpr std::string_view kBlanks = " \xA0", kSigns = ".)";
  constexpr int32_t kLetters = 1000;  // count apart from numbers
  const zqTmpStr<char> text = NarrowTextOf(line);
  const std::string_view all = View(text);
  const size_t begin = std::min(all.find_first_not_of(kBlanks), all.size()),
               digitsEnd = std::min(all.find_first_not_of("0123456789", begin), all.size());
  const auto isAt = [&](size_t at, std::string_view any) {
    return at < all.size() && any.find(all[at]) != any.npos;
  };
  const auto endsAt = [&](size_t at) { return at >= all.size() || isAt(at, kBlanks); };
  // "x", "y" and "z" are quantities, or words as in Spanish; no list without signs counts that far.
  const bool isLetter = begin < all.size() && IsLetter(static_cast<unsigned char>(all[begin])) &&
                        !isAt(begin, "xyz") && endsAt(begin + 1);
  if ((digitsEnd == begin && !isLetter) || digitsEnd - begin > kMostDigits) return {};
  const bool hasSign = isLetter || (isAt(digitsEnd, kSigns) && endsAt(digitsEnd + 1));
  const size_t end = digitsEnd + hasSign, next = std::min(all.find_first_not_of(kBlanks, end), all.size());

  zqHangingNumber number{.length = static_cast<int32_t>(end), .end = line.End(), .alone = next == all.size()};
  for (const char digit : all.substr(begin, digitsEnd - begin))
    number.value = 10 * number.value + (digit - '0');
  number.isLetter = isLetter;
  if (isLetter) number.value = kLetters + all[begin];
  if (number.alone) {
    const std::optional<int32_t> beside = StartBeside(line);
    if (!beside) return {};
    number.textStart = *beside;
    return number;
  }
  zqRect digits, rest;
  if (!line.CalculateTextBBox(digits, static_cast<int32_t>(begin), static_cast<int32_t>(end - begin),
                              false) ||
      !line.CalculateTextBBox(rest, static_cast<int32_t>(next), 1, false))
    return {};
  number.end = line.End(&digits);
  number.textStart = line.Start(&rest);
  // Behind "A", which is a word as well, the text is not written on.
  const auto* const first = static_cast<const zqTextRun*>(line.FirstKidOfType(zqTypeTextRun));
  if (isLetter && (first == nullptr || Trimmed(first->m_unicode).length() > 1)) return {};
  // A blank between words takes a quarter of the type size.
  const bool apart = zqBeginsWithLargeNumber(line) ||
                     5 * (int64_t{number.textStart} - number.end) >= 2 * int64_t{line.Block()};
  return apart && number.value != 0 && !BeginsSmaller(line) ? std::optional(number) : std::nullopt;
}

bool zqBeginsWithLargeNumber(zqTextLine& line) {
  const auto* const number = static_cast<const zqTextRun*>(line.FirstKidOfType(zqTypeTextRun));
  const auto* const word = static_cast<const zqTextRun*>(line.LastKidOfType(zqTypeTextRun));
  return number != nullptr && 2 * number->m_vSize > 3 * word->m_vSize &&
         std::ranges::any_of(View(number->m_unicode), IsPlainDigit) && !HasLetter(View(number->m_unicode));
}

bool zqIsSetRoundNumber(zqTextLine& line) {
  const std::optional<zqHangingNumber> number = zqHangingNumberOf(line);
  zqCSO* const region = line.GetMy(zqTypeRegion);
  auto* const digits = static_cast<zqTextRun*>(line.FirstKidOfType(zqTypeTextRun));
  if (!number || region == nullptr || digits == nullptr) return false;
  zqObjBag_It<zqCSO> walk(*region, zqTypeTextLine);
  const auto isBeside = [&](zqCSO* other) {
    return other != nullptr && std::abs(int64_t{other->Start()} - number->textStart) <= other->Block() / 3 &&
           line.After(&digits->m_visRect) > other->Before() &&
           line.Before(&digits->m_visRect) < other->After();
  };
  walk.reset(&line);
  if (!isBeside(++walk)) return false;
  walk.reset(&line);
  return number->alone
             ? isBeside(--walk)
             : 4 * (digits->BaseLine(true) - line.BaseLine(true)) > static_cast<float>(line.Block());
}

zqCountedLines zqCountedBeside(zqTextLine& line) {
  constexpr float kMostApart = 3;  // lines as high as their type
  const std::optional<zqHangingNumber> own = zqHangingNumberOf(line);
  zqCSO* const page = own && line.GetMy(zqTypeRegion) != nullptr ? line.GetMy(zqTypePage) : nullptr;
  if (page == nullptr) return {};
  zqObjBag_It<zqCSO> walk(*page, zqTypeTextLine);
  const bool isSetRound = zqIsSetRoundNumber(line);
  const auto find = [&](int32_t value, auto step) -> zqTextLine* {
    walk.reset(&line);
    zqTextLine* last = &line;
    while (auto* const other = static_cast<zqTextLine*>(step())) {
      const int32_t tolerance = other->Block() / 3;
      const int64_t gap =
          std::max(int64_t{other->Before()} - last->After(), int64_t{last->Before()} - other->After());
      if (static_cast<float>(gap) > kMostApart * other->AverageScaleY()) return nullptr;
      last = other;
      if (other->Start() + tolerance >= own->textStart) continue;
      const std::optional<zqHangingNumber> number = zqHangingNumberOf(*other);
      const bool counts =
          number && number->value == value && std::abs(number->textStart - own->textStart) <= tolerance;
      if (!counts && !number && isSetRound) continue;
      return counts ? other : nullptr;
    }
    return nullptr;
  };
  return {find(own->value - 1, [&] { return --walk; }), find(own->value + 1, [&] { return ++walk; })};
}

bool zqIsCountedItem(zqTextLine& line) {
  if (EndsInPageNumber(line)) return false;
  const zqCountedLines beside = zqCountedBeside(line);
  // The longest item may look as if it went on. A small letter always does.
  const auto numbered = {beside.before, &line, beside.after};
  const std::optional<zqHangingNumber> number = zqHangingNumberOf(line);
  return beside.AreFound() &&
         ((number && number->isLetter) || std::ranges::count_if(numbered, [](zqTextLine* other) {
                                            return other != nullptr && MayGoOnFromAbove(*other);
                                          }) < 2);
}
