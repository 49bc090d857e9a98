#include "foundation/drawn_text.h"

#include <algorithm>
#include <cstdint>

#include "foundation/letter_case.h"

namespace {

/// A bracket that opens from the right is drawn as one that closes from the left.
wchar_t Mirrored(wchar_t c) {
  constexpr std::wstring_view kPairs = L"()[]{}<>«»‹›";
  const size_t at = kPairs.find(c);
  return at == kPairs.npos ? c : kPairs[at ^ 1];
}

bool IsLetterFromRight(wchar_t c) { return (c >= 0x0590 && c < 0x0900) || (c >= 0xFB1D && c < 0xFF00); }
bool IsFromLeft(wchar_t c) { return IsNumeral(c) || (IsLetter(c) && !IsLetterFromRight(c)); }

}  // namespace

bool IsArabicDigit(wchar_t c) { return (c >= 0x0660 && c <= 0x0669) || (c >= 0x06F0 && c <= 0x06F9); }

wchar_t WithoutShape(wchar_t c) {
  // The shapes of a letter follow each other, alone, at the end, at the beginning and within a word.
  struct Shapes {
    wchar_t first;
    std::wstring_view letters;
    std::string_view counts;  ///< how many shapes each letter has
  };
  static constexpr Shapes kBlocks[] = {
      {0xFB50,
       L"\u0671\u067B\u067E\u0680\u067A\u067F\u0679\u06A4\u06A6\u0684\u0683\u0686\u0687\u068D\u068C\u068E"
       L"\u0688\u0698\u0691\u06A9\u06AF\u06B3\u06B1\u06BA\u06BB\u06C0\u06C1\u06BE\u06D2\u06D3",
       "244444444444422222244442424422"},
      {0xFBD3, L"\u06AD\u06C7\u06C6\u06C8\u0677\u06CB\u06C5\u06C9\u06D0\u0649", "4222122242"},
      {0xFBFC, L"\u06CC", "4"},
      {0xFE80, L"ءآأؤإئابةتثجحخدذرزسشصضطظعغفقكلمنهوىي", "122224242444442222444444444444444224"}};
  for (const Shapes& block : kBlocks) {
    int32_t shape = c - block.first;
    for (size_t i = 0; shape >= 0 && i < block.letters.size(); ++i) {
      shape -= block.counts[i] - '0';
      if (shape < 0) return block.letters[i];
    }
  }
  return c;
}

std::wstring ReadFromRight(std::wstring_view drawn) {
  constexpr std::wstring_view kWithin = L".,:/'-\u2019\u066B\u066C";  // numbers and words
  std::wstring text(drawn.rbegin(), drawn.rend());
  // Those among letters are stored as they are meant, and only single ones as they are drawn.
  if (!HasLetter(text)) std::ranges::transform(text, text.begin(), Mirrored);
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
