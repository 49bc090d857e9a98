#include "ks/common/texts_beside.h"

#include <algorithm>
#include <cmath>

#include "foundation/letter_case.h"
#include "ks/common/texts.h"
#include "model/text_line.h"

namespace {

/// Whether a sentence of some words, or the page numbers of an entry in an index, go on in this piece.
bool GoesOnIn(zqTextPieces text, size_t piece) {
  if (piece == 0 || AreInRow(*text[piece - 1], *text[piece])) return false;
  const zqTmpStr<wchar_t> before = Trimmed(WideTextOf(*text[piece - 1])),
                          next = Trimmed(WideTextOf(*text[piece]));
  return IsSmallLetter(next[0]) ? View(before).find(L' ') != std::wstring_view::npos
                                : !IsLetter(next[0]) && *before.LastChar() == L',';
}

}  // namespace

bool AreInRow(zqTextLine& a, zqTextLine& b) {
  return 2 * std::abs(a.BaseLine(true) - b.BaseLine(true)) <=
         static_cast<float>(std::max(a.Block(), b.Block()));
}

bool IsRunningText(zqTextPieces text) {
  for (size_t i = 1; i < text.size(); ++i)
    if (GoesOnIn(text, i)) return true;
  return false;
}

bool RunsPast(zqTextPieces text, zqTextPieces other) {
  const auto hasBeside = [&](zqTextLine* piece, bool begins) {
    return std::ranges::any_of(other, [&](zqTextLine* one) {
      return AreInRow(*piece, *one) && !(begins && IsSmallLetter(Trimmed(WideTextOf(*one))[0]));
    });
  };
  for (size_t i = 1; i < text.size(); ++i)
    if (GoesOnIn(text, i) && hasBeside(text[i - 1], false) && hasBeside(text[i], true)) return true;
  return false;
}
