#include "ks/common/texts.h"

#include <algorithm>
#include <iterator>

#include "fonts/glyph_names.h"
#include "foundation/letter_case.h"
#include "model/cso.h"
#include "model/text_run.h"

zqTmpStr<char> NarrowTextOf(const zqCSO& object) {
  zqTmpStr<char> text;
  object.GetTextString(text);
  return text;
}

zqTmpStr<wchar_t> WideTextOf(const zqCSO& object) {
  zqTmpStr<wchar_t> text;
  object.GetUnicodeString(text);
  return text;
}

zqTmpStr<char> ToUTF8(const zqTmpStr<wchar_t>& text) {
  zqTmpStr<char> out;
  UnicodeToUTF8Str(text, out);
  return out;
}

zqTmpStr<wchar_t> FromUTF8(const zqTmpStr<char>& text) {
  zqTmpStr<wchar_t> out;
  UTF8ToUnicodeStr(text, out);
  return out;
}

bool IsValue(const zqCSO& text) {
  const zqTmpStr<wchar_t> value = WideTextOf(text);
  return !HasLetter(View(value)) && std::ranges::any_of(View(value), IsPlainDigit);
}

bool IsBoldRun(const zqTextRun* run) {
  return run != nullptr && run->Font() != nullptr && IsBoldName(run->Font());
}

bool IsTypedRun(zqTextRun& run) { return run.m_fixedPitch && !run.HasGlyphType(zqGlyphsFarEast); }

bool IsBoldName(std::string_view fontName) {
  constexpr std::string_view kBold[] = {"bold", "cmbx", "cmssbx", "sfbx", "ecbx"};
  std::string name(StripSubsetPrefix(fontName));
  std::transform(name.begin(), name.end(), name.begin(),
                 [](char c) { return c >= 'A' && c <= 'Z' ? char(c | 0x20) : c; });
  // Publishers number their fonts, and only the ending tells the style: "AdvOT8244d044.BI+03".
  const std::string_view style = std::string_view(name).substr(std::min(name.rfind('.'), name.size()));
  const std::string_view ending = style.substr(0, style.find('+'));
  const size_t medi = name.find("-medi");
  return ending == ".b" || ending == ".bi" ||
         std::any_of(std::begin(kBold), std::end(kBold),
                     [&](std::string_view word) { return name.find(word) != name.npos; }) ||
         (medi != name.npos && name.compare(medi, 7, "-medium") != 0);
}

bool HasEquation(const zqTmpStr<wchar_t>& text) {
  constexpr std::wstring_view kSigns[] = {L" = ", L" + ", L"++", L"-+", L"+-", L"\u00D7"};
  const std::wstring_view all = View(text);
  // "C++" is a name, and "Time + Costs" joins two.
  const auto isOfNames = [all](std::wstring_view sign, size_t at) {
    if (sign == L"++") return at > 0 && IsLetter(all[at - 1]);
    const std::wstring_view before = all.substr(0, at), behind = all.substr(at + sign.size());
    return sign == L" + " && HasLongWord(before.substr(before.rfind(L' ') + 1)) &&
           HasLongWord(behind.substr(0, behind.find(L' ')));
  };
  return std::any_of(std::begin(kSigns), std::end(kSigns), [&](std::wstring_view sign) {
    size_t at = all.find(sign);
    while (at != all.npos && isOfNames(sign, at)) at = all.find(sign, at + 2);
    return at != all.npos;
  });
}

bool IsEquation(const zqTmpStr<wchar_t>& text) {
  constexpr std::ptrdiff_t kShortestWord = 4;  // "sin" and "max" are signs
  // Variables stand side by side, as in "2stxy". A Latin word has a vowel.
  const auto isOfWord = [](wchar_t c) { return c > L'z' || IsOneOf(SmallLetterOf(c), L"aeiou"); };
  const std::wstring_view all = View(text);
  if (all.find(L" = ") == all.npos && all.find(L")=") == all.npos) return false;
  for (std::wstring_view rest = all; !rest.empty();) {
    const auto end = std::ranges::find_if(rest, IsWideBlank);
    const auto first = std::find_if(rest.begin(), end, IsLetter);
    const auto last = std::find_if_not(first, end, IsLetter);
    if (last - first >= kShortestWord && std::any_of(first, last, isOfWord) &&
        std::none_of(last, end, IsLetter))
      return false;
    rest = {end == rest.end() ? end : end + 1, rest.end()};
  }
  return true;
}

bool HasLongWord(std::wstring_view text) {
  constexpr int kFewestLetters = 3, kFewestSyllables = 2;  // most words of the far east have no more
  const auto isLetter = [](wchar_t c, bool wanted) { return IsLetter(c) == wanted; };
  const auto isSyllable = [](wchar_t c, bool wanted) {
    return (IsLetter(c) && ((c >= 0x3040 && c <= 0x9FFF) || (c >= 0xAC00 && c <= 0xD7AF))) == wanted;
  };
  return std::search_n(text.begin(), text.end(), kFewestLetters, true, isLetter) != text.end() ||
         std::search_n(text.begin(), text.end(), kFewestSyllables, true, isSyllable) != text.end();
}

bool SaysWord(const zqTextLine& line) {
  const std::wstring_view text = View(WideTextOf(line)), word = text.substr(0, text.find(L' '));
  const auto isOfWord = [](wchar_t c) { return IsLetter(c) || IsWideDigit(c); };
  return HasLongWord(text) || (word.size() > 1 && IsLetter(word[0]) && std::ranges::all_of(word, isOfWord) &&
                               (word.size() > 2 || IsLetter(word[1])));
}

bool IsNameWithValue(std::wstring_view text) {
  constexpr std::ptrdiff_t kMostBlanks = 3;
  constexpr wchar_t kWideColon = 0xFF1A;  // has its blank within, also where the value is still to be written
  text.remove_prefix(std::min(text.find_first_not_of(L" \u00A0\u3000"), text.size()));
  const size_t colon = std::min(text.find(L':'), text.find(kWideColon));
  if (colon == text.npos ||
      (text[colon] != kWideColon && (colon + 2 >= text.size() || !IsWideBlank(text[colon + 1]))))
    return false;
  const std::wstring_view name = text.substr(0, colon);
  return HasLetter(name) && !IsSmallLetter(name[0]) &&
         name.find_first_of(L",;\u3001\u3002\uFF0C\uFF1B") == name.npos &&
         std::ranges::count_if(name, IsWideBlank) <= kMostBlanks;
}
