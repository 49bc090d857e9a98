#include <gtest/gtest.h>

#include "pdfio/formula_text.h"

namespace {

/// Characters of that size one after another, as wide as half of it.
void write(std::vector<zqFormulaSign>& to, std::wstring_view text, float left, float baseline, float size) {
  for (const wchar_t c : text) {
    if (c != L' ')
      to.push_back({std::wstring(1, c), left, left + size / 2, baseline - size / 5, baseline + size * 7 / 10,
                    baseline, size});
    left += size / 2;
  }
}

struct Piece {
  std::wstring_view text;  ///< empty for a line as long as its size
  float left, baseline, size;
};

TEST(Formula, IsReadAsItIsWritten) {
  const struct {
    std::vector<Piece> pieces;
    const wchar_t* expected;
  } cases[] = {
      {{{L"N", 0, 0, 10}}, L"N"},
      // An index before its letter, as files have them.
      {{{L"12", 5, -3, 6}, {L"s", 0, 0, 10}, {L"= sin", 14, 0, 10}}, L"s 12 = sin"},
      {{{L"1 1", 10, 0, 10}, {L"{ , }", 5, 0, 10}}, L"{1, 1}"},
      // Brackets are larger than what they hold.
      {{{L"(   )", 0, 0, 14}, {L"a-1", 7, 0, 10}}, L"(a - 1)"},
      // A fraction beside a letter, and a mean.
      {{{L"b", 27, -8, 10}, {L"a+1", 22, 8, 10}, {L"", 20, 3, 20}, {L"x=", 5, 0, 10}}, L"x = (a + 1) / b"},
      {{{L"", 0, 9, 5}, {L"x", 0, 0, 10}}, L"x"},
      // A sign that reaches over the bar is beside it all the same.
      {{{L"x=", 14, 0, 10}, {L"a", 25, 8, 10}, {L"", 22, 3, 10}, {L"b", 25, -8, 10}}, L"x = a / b"},
      {{{L"\u221A", 0, 0, 10}, {L"", 5, 9, 15}, {L"a+b", 5, 0, 10}}, L"\u221A (a + b)"},
      // A mean with an index; an index below an exponent.
      {{{L"", 1, 8, 7}, {L"T", 0, 0, 10}, {L"m", 5, -3, 6}}, L"T m"},
      {{{L"1", 5, 6, 6}, {L"i", 5, -3, 6}, {L"z", 0, 0, 10}}, L"z i 1"},
      {{{L"0.8", 0, 0, 10}}, L"0.8"},
      // The limits of a sum.
      {{{L"n", 6, 12, 6}, {L"i=1", 3, -10, 6}, {L"\u2211", 5, 0, 10}, {L"i", 14, 0, 10}}, L"\u2211 i=1 n i"},
      // A matrix whose rows stand above and below the line, and two equations.
      {{{L"1 0", 35, 6, 10}, {L"0 2", 35, -6, 10}, {L"[", 15, -6, 30}, {L"P=", 5, 0, 10}}, L"P = [1 0 0 2"},
      {{{L"x=1", 0, 0, 10}, {L"y=x", 0, 15, 10}}, L"y = x x = 1"},
      // Behind a tall bracket too, though they begin at different places.
      {{{L"D=", 0, 0, 10}, {L"{", 12, -8, 40}, {L"y", 38, -8, 10}, {L"x=1", 33, 8, 10}}, L"D = {x = 1 y"},
      // Nobody can tell what lines beside a single one belong to, nor read letters on each other.
      {{{L"a", 0, 7, 10}, {L"b", 0, -7, 10}, {L"=1", 7, 0, 10}}, L""},
      {{{L"a", 0, 0, 10}, {L"b", 2, 1, 10}}, L""},
      {{{L"a\uFFFDb", 0, 0, 10}}, L""},
  };
  for (const auto& [pieces, expected] : cases) {
    std::vector<zqFormulaSign> signs;
    for (const Piece& p : pieces) {
      if (p.text.empty())
        signs.push_back({L"", p.left, p.left + p.size, p.baseline, p.baseline + 0.5f, 0, 0});
      else
        write(signs, p.text, p.left, p.baseline, p.size);
    }
    EXPECT_EQ(zqReadFormula(signs), expected);
  }
  EXPECT_EQ(zqReadFormula({}), L"");
}

}  // namespace
