/*
 * Reads a leading word and number from each line of a page and remembers the pairs, so that a line
 * can later be recognised by a neighbour in the count, wherever on the page that stands. Collect
 * has to run on a page before BeginsWith is asked about its lines.
 */
#include "ks/text/paragraphs/counted_texts.h"

#include <algorithm>
#include <cstddef>

#include "foundation/letter_case.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "model/text_line.h"

namespace {

/// What a line that counts begins with.
struct Count {
  std::wstring word;
  int32_t number = 0;    ///< 0 for a line that begins otherwise
  bool isLabel = false;  ///< as in "Step 2:", while "Section 2 tells" begins a sentence
};

// "Art. 5" gives "Art" and 5, without the stop. "A4" fails for want of a blank, and "Chapter 1990"
// for its four figures; that limit also keeps std::stoi in range.
Count CountOf(const zqTextLine& line) {
  constexpr size_t kShortest = 3;         // letters
  constexpr std::ptrdiff_t kLongest = 3;  // figures
  constexpr wchar_t kSection = L'\u00A7';
  const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(line));
  const auto end = View(text).end();
  auto behind = std::ranges::find_if_not(View(text), IsLetter);
  if (behind == View(text).begin() && behind != end && *behind == kSection) ++behind;
  const std::wstring word(View(text).begin(), behind);
  if (behind != end && *behind == L'.') ++behind;  // "Art. 5"
  const auto number = std::find_if_not(behind, end, IsWideBlank);
  const auto after = std::find_if_not(number, end, IsPlainDigit);
  if (word.empty() || (word.size() < kShortest && word[0] != kSection) || IsSmallLetter(word[0]) ||
      number == behind || number == after || after - number > kLongest)
    return {};
  const auto sign = std::find_if_not(after, end, IsWideBlank);
  return {word, std::stoi(std::wstring(number, after)), sign != end && IsOneOf(*sign, L":.)-\u2013\u2014")};
}

}  // namespace

void zqCountedTexts::Collect(zqCSO& page) {
  m_counts.clear();
  for (const zqTextLine* line : zqLinesOf(page)) {
    const Count count = CountOf(*line);
    if (count.number > 0) m_counts.emplace(count.word, count.number);
  }
}

bool zqCountedTexts::BeginsWith(zqTextLine& before, zqTextLine& line) const {
  const Count count = CountOf(line);
  // "Step 2" needs a "Step 1" or "Step 3". A label may also follow a full line if that ends a
  // sentence.
  return count.number > 0 &&
         (m_counts.contains({count.word, count.number - 1}) ||
          m_counts.contains({count.word, count.number + 1})) &&
         (EndsEarly(before, line) || (count.isLabel && EndsSentence(before)));
}
