#include "foundation/list_labels.h"

#include <gtest/gtest.h>

#include <string>

#include "foundation/win_ansi.h"

TEST(ListLabels, TheNextHasTheSameFormAndTheNextValue) {
  const struct {
    const char *label, *next;
    bool follows;
  } cases[] = {{"a.", "b.", true},    {"(h)", "(i)", true},     {"(i)", "(ii)", true}, {"(i)", "(j)", true},
               {"iv)", "v)", true},   {"XXXIX.", "XL.", true},  {"[9]", "[10]", true}, {"9:", "10:", true},
               {"a.", "c.", false},   {"a.", "b)", false},      {"a.", "B.", false},   {"(a)", "b)", false},
               {"i.", "iii.", false}, {"iii.", "iiii.", false}, {"1.1", "1.2", false}, {"a", "b", false},
               {"so.", "sp.", false}, {"1.", "b.", false},      {"Ix.", "X.", false},  {"", "", false},
               {"1.", "", false},     {"z.", "{.", false},      {"(", ")", false}};
  for (const auto& c : cases) EXPECT_EQ(IsNextLabel(c.label, c.next), c.follows) << c.label << " " << c.next;
}

TEST(ListLabels, EachAlphabetCountsItsOwnWay) {
  for (const std::wstring_view letters : {L"абвгде", L"АБВГДЕ", L"αβγδε", L"أبجده", L"אבגדה"}) {
    std::string count;
    for (const wchar_t letter : letters) count += CountingLetter(letter) | 0x20;
    EXPECT_EQ(count, std::string("abcdef").substr(0, letters.size()));
  }
  for (const wchar_t letter : std::wstring_view(L"aёй1)漢")) EXPECT_EQ(CountingLetter(letter), 0);
}

TEST(ListLabels, SignsHaveTheirByteOfTheNarrowText) {
  int32_t narrowSigns = 0;
  for (wchar_t c = 1; c <= 0xFFFF; ++c) {
    const zqListSign* const sign = FindListSign(c);
    if (sign == nullptr || sign->narrow == 0) continue;
    char narrow[8];
    unsigned int count = 0;
    ++narrowSigns;
    EXPECT_TRUE(UnicodeCharToWinAnsiStr(c, narrow, count) && count == 1 && narrow[0] == sign->narrow)
        << "U+" << std::hex << static_cast<uint32_t>(c);
    EXPECT_EQ(FindListSign(sign->narrow), sign);
  }
  EXPECT_GT(narrowSigns, 0);
}

TEST(ListLabels, ACheckMarkNeedsNoBlankBehindIt) {
  for (const wchar_t mark : {L'\u2713', L'\u2714'}) {
    char narrow[8];
    unsigned int count = 0;
    ASSERT_TRUE(UnicodeCharToWinAnsiStr(mark, narrow, count));
    const zqListSign* const sign = FindListSign(narrow[0]);
    EXPECT_TRUE(sign != nullptr && !sign->needsBlank) << "U+" << std::hex << static_cast<uint32_t>(mark);
  }
}
