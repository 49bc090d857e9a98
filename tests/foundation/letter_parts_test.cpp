/*
 * Checks that AccentsOf counts the accents in a composed letter, two for U+1ED9, but none in a
 * ligature or a Hangul syllable.
 */
#include "foundation/letter_parts.h"

#include <gtest/gtest.h>

#include <utility>

TEST(LetterParts, AccentsArePartedFromLettersButNoLetterFromAnother) {
  constexpr std::pair<wchar_t, size_t> kCases[] = {{L'a', 0},      {L'\u00E3', 1}, {L'\u1ED9', 2},
                                                   {L'\uFB01', 0}, {L'\uAC01', 0}, {L'\u0E33', 0}};
  for (const auto& [letter, accents] : kCases)
    EXPECT_EQ(AccentsOf(letter), accents) << static_cast<int>(letter);
}
