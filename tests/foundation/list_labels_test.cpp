/*
 * Feeds tables of strings to the functions that recognise, compare and translate the labels of
 * list items, and checks each result against the values beside the input. Narrow strings hold one
 * byte for each character, while labels in other alphabets enter as wide characters and come out
 * in Latin form. An empty label or a length of 0 means that none was found.
 */
#include "foundation/list_labels.h"

#include <gtest/gtest.h>

#include <string>

#include "foundation/win_ansi.h"

// Brackets and case must stay the same. "(i)" is both the letter before "(j)" and the Roman one
// before "(ii)", so it has two successors. "{." does not follow "z." although it has the next
// character code, and double letters go on only when both are alike: "aa)" to "bb)", but not "ab)"
// to "bc)".
TEST(ListLabels, TheNextHasTheSameFormAndTheNextValue) {
  const struct {
    const char *label, *next;
    bool follows;
  } cases[] = {{"a.", "b.", true},    {"(h)", "(i)", true},     {"(i)", "(ii)", true}, {"(i)", "(j)", true},
               {"iv)", "v)", true},   {"XXXIX.", "XL.", true},  {"[9]", "[10]", true}, {"9:", "10:", true},
               {"a.", "c.", false},   {"a.", "b)", false},      {"a.", "B.", false},   {"(a)", "b)", false},
               {"i.", "iii.", false}, {"iii.", "iiii.", false}, {"1.1", "1.2", false}, {"a", "b", false},
               {"so.", "sp.", false}, {"1.", "b.", false},      {"Ix.", "X.", false},  {"", "", false},
               {"1.", "", false},     {"z.", "{.", false},      {"(", ")", false},     {"aa)", "bb)", true},
               {"z)", "aa)", true},   {"pp.", "qq.", false},    {"ab)", "bc)", false}};
  for (const auto& c : cases) EXPECT_EQ(IsNextLabel(c.label, c.next), c.follows) << c.label << " " << c.next;
}

TEST(ListLabels, EachAlphabetCountsItsOwnWay) {
  for (const std::wstring_view letters : {L"абвгде", L"АБВГДЕ", L"αβγδε", L"أبجده", L"אבגדה"}) {
    std::string count;
    // The bit 0x20 folds capitals to small letters, so both Cyrillic rows give the same string. A
    // letter that does not count gives 0, which becomes a blank here and spoils the comparison.
    for (const wchar_t letter : letters) count += CountingLetter(letter) | 0x20;
    EXPECT_EQ(count, std::string("abcdef").substr(0, letters.size()));
  }
  for (const wchar_t letter : std::wstring_view(L"aёй1)漢")) EXPECT_EQ(CountingLetter(letter), 0);
}

TEST(ListLabels, NumbersHaveManyHabits) {
  // The label comes back in a plain form, while the length counts the bytes read from the text: in
  // "b.- Boats" the stop and the dash become ")", with length 3. A blank before the dash is
  // counted, the blank behind it is not.
  const struct {
    const char *text, *label;
    size_t length;
  } cases[] = {
      {"1) Boats", "1)", 2},  {"iv. Boats", "iv.", 3}, {"6.Boats", "6.", 2},     {"1- Boats", "1)", 2},
      {"b.- Boats", "b)", 3}, {"2 - Boats", "2)", 3},  {"3\xBA Boats", "3)", 2}, {"3.\xBA Boats", "3)", 3},
      {"4/ Boats", "4)", 2},  {"2 - 3 boats", "", 0},  {"20- 30", "20)", 3},     {"1-", "", 0},
      {"c) ", "c)", 2},       {"so- called", "", 0},   {"1.5- boats", "", 0},    {"- boats", "", 0},
      {"1 boat", "", 0},      {"a)Boats", "a)", 2},    {"b.Boats", "b.", 2},     {"(3)Boats", "(3)", 3},
      {"5.boats", "5.", 2},   {"z.B. boats", "", 0},   {"2.dm", "", 0},          {"e.g. boats", "", 0},
      {"(s)he", "", 0},       {"1.5 boats", "", 0},    {"1\xB0) Boats", "1)", 3}};
  for (const auto& c : cases) {
    const zqCountedLabel found = ReadCountedLabel(c.text);
    EXPECT_EQ(found.label, c.label) << c.text;
    EXPECT_EQ(found.length, c.length) << c.text;
  }
}

TEST(ListLabels, AnArrowMayMarkTheLabelOfAnAnswer) {
  // The length takes in the blanks up to the label, so a mark and two blanks give 3. One string is
  // in two pieces because "b" is a hex digit and would otherwise be read as part of the escape.
  const struct {
    const char* text;
    size_t length;
  } cases[] = {{"\x8D (c) Boats", 2},
               {"\x9D  2. Boats", 3},
               {"\x8D"
                "b)",
                1},
               {"\x9D to the boats", 0},
               {"\x9D 2.5 boats", 0},
               {"\x95 (c) Boats", 0},
               {"(c) Boats", 0},
               {"\x8D", 0},
               {"", 0}};
  for (const auto& c : cases) EXPECT_EQ(LengthOfMarkBeforeLabel(c.text), c.length) << c.text;
}

TEST(ListLabels, InnerListsMayBeginOnTheLineOfAnItem) {
  using Labels = std::vector<std::string>;
  EXPECT_EQ(FirstLabelsInside("2.1 (a) i. Name it."), Labels({"(a)", "i."}));
  EXPECT_EQ(FirstLabelsInside("7. Costs.\x97(1) Each party pays."), Labels({"(1)"}));
  // The "b)" of the first text stands right behind a number, but no list begins with b, so nothing
  // is found.
  for (const char* text : {"1. b) Name it.", "See a) and b).", "1. A boat", "1. A boat \x97 or two", ""})
    EXPECT_EQ(FirstLabelsInside(text), Labels()) << text;
}

TEST(ListLabels, OtherAlphabetsCountAsLatinDoes) {
  const struct {
    const wchar_t* text;
    const char* label;
    // Counts wide characters through the closing mark: two digits, a blank and a full stop give 4.
    size_t end;
  } cases[] = {{L"\u0432) \u0442\u0435\u043A\u0441\u0442", "c)", 2},
               {L"(\u03B2) \u03BD\u03B1\u03B9", "(b)", 3},
               {L"\u0433. \u041C\u043E\u0441\u043A\u0432\u0430", "", 0},  // short for "town"
               {L"\u03B2. \u039D\u03B1\u03B9", "b.", 2},
               {L"\u03C3\u03C4) \u039D\u03B1\u03B9", "f)", 3},      // two letters, for the sixth
               {L"\u03BA. \u039D\u03AF\u03BA\u03BF\u03C2", "", 0},  // short for "Mr"
               {L"\u0623- \u0646\u0639\u0645", "a)", 2},            // Arabic
               {L"\uFE8F . \u0646\u0639\u0645", "b.", 3},           // in the shape of a single letter
               {L"\u0647\u0640. \u0646\u0639\u0645", "e.", 3},      // drawn longer
               {L")\u0623( \u0646\u0639\u0645", "(a)", 3},          // its brackets as they are drawn
               {L"\u0661\u0662 . \u0646\u0639\u0645", "12.", 4},    // in digits of its own
               {L"\u0661\u0662 \u0646\u0639\u0645", "", 0},
               {L"\u0623\u0646\u0627. ", "", 0},
               {L"a) text", "", 0}};
  for (const auto& c : cases) {
    const zqForeignCount found = FindForeignCount(c.text);
    EXPECT_EQ(found.label, c.label);
    EXPECT_EQ(found.end, c.end) << c.label;
  }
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
    // Looking up the byte must lead back to the same entry, so two signs cannot share one byte.
    EXPECT_EQ(FindListSign(sign->narrow), sign);
  }
  // Without this the test would also pass if the loop had skipped every sign.
  EXPECT_GT(narrowSigns, 0);
}

TEST(ListLabels, CheckMarksCrossesAndLargeDotsNeedNoBlankBehindThem) {
  for (const wchar_t mark : {L'\u2713', L'\u2714', L'\u2717', L'\u274C', L'\u26AA', L'\u26AB', L'\u2B1B'}) {
    char narrow[8];
    unsigned int count = 0;
    ASSERT_TRUE(UnicodeCharToWinAnsiStr(mark, narrow, count));
    const zqListSign* const sign = FindListSign(narrow[0]);
    EXPECT_TRUE(sign != nullptr && !sign->needsBlank) << "U+" << std::hex << static_cast<uint32_t>(mark);
  }
}
