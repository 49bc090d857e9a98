#include "ks/common/answers.h"

#include <algorithm>

#include "foundation/letter_case.h"
#include "ks/common/drawn_signs.h"

namespace {

/// The first box or ring that stands before an answer. A ring within a word takes the place of a letter.
size_t FindBox(std::wstring_view text) {
  for (size_t i = 0; i < text.size(); ++i) {
    if (IsTickBox(text[i]) || text[i] == L'\u25A1') return i;
    if (text[i] == L'\u25CB' && (i == 0 || text[i - 1] == L' ' || text[i - 1] == L'\u00A0')) return i;
  }
  return text.npos;
}

/// "Yes ✔ No": an answer was ticked in type, and its box is drawn.
bool IsTicked(std::wstring_view text) {
  const size_t tick = text.find_first_of(L"\u2713\u2714\u2717\u2718");
  return tick != text.npos && HasLetter(text.substr(0, tick)) && HasLetter(text.substr(tick));
}

}  // namespace

bool HasChoices(std::wstring_view text) {
  const auto word = std::ranges::find_if(text, IsLetter);
  text.remove_prefix(static_cast<size_t>(word - text.begin()));
  const size_t box = FindBox(text);
  return box != text.npos && HasLetter(text.substr(box));
}

bool BeginsWithBox(std::wstring_view text) { return FindBox(text) == 0; }

bool AsksForAnswer(std::wstring_view text) {
  const auto has = [text](std::wstring_view signs) { return text.find(signs) != text.npos; };
  return has(L".....") || has(L". . . . .") || has(L"____") || HasChoices(text) || IsTicked(text);
}

bool EndsWithLineToFillIn(std::wstring_view text) {
  return text.ends_with(L".....") || text.ends_with(L"___");
}
