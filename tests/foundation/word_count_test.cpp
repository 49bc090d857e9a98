/*
 * Compares word counts for scripts with and without blanks between words.
 */
#include "foundation/word_count.h"

#include <gtest/gtest.h>

TEST(WordCount, KnowsScriptsWithoutBlanks) {
  // Chinese counts two characters to a word: eight give 4, and "2024" with four more gives 1 + 2 =
  // 3. The 20 Thai characters, vowel signs and tone marks included, give 4.
  const struct {
    const wchar_t* text;
    int words;
  } cases[] = {
      {L"", 0},
      {L"  Rain ", 1},
      {L"Rain in June", 3},
      {L"\u0414\u043E\u0436\u0434\u044C \u0432 \u0438\u044E\u043D\u0435", 3},
      {L"\u5317\u4EAC", 1},                                          // a name
      {L"\u56FE\u4E66\u9986\u5468\u4E00\u4E0D\u5F00\u653E", 4},      // a sentence
      {L"2024 \u5E74\u5EA6\u62A5\u544A", 3},                         // with a number
      {L"\uD55C\uAD6D\uC5B4 \uBB38\uC7A5", 2},                       // Korean has blanks
      {L"\u0E2B\u0E49\u0E2D\u0E07\u0E2A\u0E21\u0E38\u0E14\u0E1B\u0E34\u0E14\u0E27\u0E31\u0E19\u0E08\u0E31\u0E19"
       L"\u0E17\u0E23\u0E4C", 4},
  };
  for (const auto& [text, words] : cases) EXPECT_EQ(CountWords(text), words) << words;
}
