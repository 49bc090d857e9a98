#include "foundation/drawn_text.h"

#include <algorithm>

#include "foundation/letter_case.h"

namespace {

/// A bracket that opens from the right is drawn as one that closes from the left.
wchar_t Mirrored(wchar_t c) {
  constexpr std::wstring_view kPairs = L"()[]{}<>«»‹›";
  const size_t at = kPairs.find(c);
  return at == kPairs.npos ? c : kPairs[at ^ 1];
}

bool IsLetterFromRight(wchar_t c) { return (c >= 0x0590 && c < 0x0900) || (c >= 0xFB1D && c < 0xFF00); }
bool IsNumeral(wchar_t c) {
  return (c >= L'0' && c <= L'9') || (c >= 0x0660 && c <= 0x0669) || (c >= 0x06F0 && c <= 0x06F9);
}
bool IsFromLeft(wchar_t c) { return IsNumeral(c) || (IsLetter(c) && !IsLetterFromRight(c)); }

}  // namespace

wchar_t WithoutShape(wchar_t c) {
  // The shapes of a letter follow each other, alone, at the end, at the beginning and within a word.
  constexpr wchar_t kFirst = 0xFE80, kLast = 0xFEF4;
  constexpr std::wstring_view kLetters = L"ءآأؤإئابةتثجحخدذرزسشصضطظعغفقكلمنهوىي",
                              kNeverJoinNext = L"آأؤإاةدذرزوى";
  if (c < kFirst || c > kLast) return c;
  int shapes = c - kFirst;
  for (const wchar_t letter : kLetters) {
    shapes -= letter == kLetters.front() ? 1 : kNeverJoinNext.find(letter) != kNeverJoinNext.npos ? 2 : 4;
    if (shapes < 0) return letter;
  }
  return c;
}

std::wstring ReadFromRight(std::wstring_view drawn) {
  constexpr std::wstring_view kWithin = L".,:/'-\u2019";  // numbers and words
  std::wstring text(drawn.rbegin(), drawn.rend());
  // Those among letters are stored as they are meant, and only single ones as they are drawn.
  if (std::ranges::none_of(text, IsLetter)) std::ranges::transform(text, text.begin(), Mirrored);
  for (auto at = text.begin(); (at = std::find_if(at, text.end(), IsFromLeft)) != text.end();) {
    auto end = at + 1;
    // Two numbers follow each other from the right, words and their numbers from the left.
    bool word = IsLetter(*at);
    for (; end != text.end(); ++end) {
      const bool goesOn = end + 1 != text.end() && IsFromLeft(end[1]);
      if (goesOn) word |= IsLetter(end[1]);
      if (!IsFromLeft(*end) && !(goesOn && (kWithin.find(*end) != kWithin.npos || (*end == L' ' && word))))
        break;
    }
    std::reverse(at, end);
    at = end;
  }
  std::ranges::transform(text, text.begin(), WithoutShape);
  return text;
}
