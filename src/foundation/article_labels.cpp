#include "foundation/article_labels.h"

#include <algorithm>
#include <string>

#include "foundation/drawn_text.h"
#include "foundation/letter_case.h"

namespace {

// In small letters.
constexpr std::wstring_view kArticleWords[] = {
    L"article", L"art",     L"artikel",  L"artículo", L"articulo", L"artigo", L"articolo", L"articolul",
    L"artykuł", L"artikla", L"artikkel", L"čl",       L"článek",   L"článok", L"članak",   L"člen",
    L"section", L"sec",     L"clause",   L"cláusula", L"clausola", L"madde",  L"pasal",    L"điều",
    L"статья",  L"ст",      L"стаття",   L"член",     L"чл",       L"άρθρο",  L"αρθρο",    L"المادة",
    L"مادة",    L"ماده",    L"סעיף",     L"clàusula", L"§"};
// What the words begin with that tell the place of an article among the others.
constexpr std::wstring_view kPlaces[] = {
    L"primer",  L"primeir", L"premier", L"segund",  L"segon",   L"second",  L"tercer", L"terceir", L"terz",
    L"cuart",   L"quart",   L"quint",   L"cinqu",   L"sext",    L"sest",    L"sisen",  L"séptim",  L"sétim",
    L"septim",  L"settim",  L"seten",   L"octav",   L"oitav",   L"ottav",   L"vuiten", L"noven",   L"nono",
    L"nona",    L"décim",   L"decim",   L"decen",   L"undécim", L"duodéci", L"onzen",  L"oncen",   L"dotzen",
    L"tretzen", L"catorz",  L"quinz",   L"setzen",  L"diset",   L"divuit",  L"dinov",  L"vigésim", L"vigesim",
    L"vinten",  L"vint-",   L"trigési", L"trenten", L"first",   L"third",   L"fourth", L"fifth",   L"sixth",
    L"seventh", L"eighth",  L"ninth",   L"tenth",   L"elevent", L"twelfth"};

constexpr wchar_t kStretch = L'\u0640';  // draws a word of Arabic letters out
constexpr std::wstring_view kGaps = L" \t\u00A0\u2002\u2003\u2009\u202F";
constexpr std::wstring_view kAfterArticle = L".:-\u2010\u2011\u2013\u2014\u2015\u00BA\u00B0\u00AA";

bool IsAmong(std::wstring_view set, wchar_t c) { return set.find(c) != set.npos; }
bool IsGap(wchar_t c) { return IsAmong(kGaps, c); }

struct ArticleLabel {
  std::size_t end = 0;   ///< behind the marks that close it
  std::size_t text = 0;  ///< where the article goes on
  bool inWords = false, closed = false;
};

/// Without an end where the text begins with none.
ArticleLabel ReadArticleLabel(std::wstring_view text) {
  constexpr std::size_t kMostDigits = 4;
  std::size_t at = 0;
  const auto skip = [text, &at](auto test) {
    const std::size_t from = at;
    while (at < text.size() && test(text[at])) ++at;
    return at - from;
  };
  const auto readWord = [&skip](std::wstring_view also) {
    std::wstring word;
    skip([&word, also](wchar_t c) {
      const bool isOfWord = (IsLetter(c) && !IsNumeral(c)) || IsAmong(also, c);
      if (isOfWord && c != kStretch) word += SmallLetterOf(c);
      return isOfWord;
    });
    return word;
  };
  const auto readPlaces = [&] {
    std::size_t end = at;
    for (std::wstring word = readWord(L"-");
         std::ranges::any_of(kPlaces, [&word](std::wstring_view place) { return word.starts_with(place); });
         word = readWord(L"-")) {
      end = at - (text[at - 1] == L'-');  // "PRIMERA-"
      skip(IsGap);
    }
    return end;
  };

  ArticleLabel label;
  skip(IsGap);
  const std::size_t begin = at;
  const bool isNamed = std::ranges::count(kArticleWords, readWord(L"\u00A7\u0640")) > 0;
  if (isNamed)
    skip([](wchar_t c) { return IsGap(c) || c == L'.'; });
  else
    at = begin;
  const std::size_t number = at;
  std::size_t digits = isNamed ? skip(IsNumeral) : 0;
  if (isNamed && digits == 0) digits = skip([](wchar_t c) { return IsAmong(L"IVXLC", c); });
  if (digits > kMostDigits) return {};
  if (digits == 0 || (at < text.size() && IsLetter(text[at]))) {
    at = number;
    label.end = readPlaces();
    label.inWords = label.end > number;
    at = label.end;
    // Alone, they are set to be seen.
    if (!label.inWords || (!isNamed && std::ranges::any_of(text.substr(begin, at - begin), IsSmallLetter)))
      return {};
  }
  label.end = at;
  for (skip(IsGap); skip([](wchar_t c) { return IsAmong(kAfterArticle, c); }) > 0; skip(IsGap)) {
    label.end = at;
    label.closed = true;
  }
  label.text = at;
  return label;
}

}  // namespace

std::size_t LengthOfArticleLabel(std::wstring_view text, bool isSetOff) {
  const ArticleLabel label = ReadArticleLabel(text);
  // "Section 3.2" has a number of two parts, and "Art. 5-7" names several.
  const bool isCut = label.end < text.size() && IsNumeral(text[label.end]);
  const bool isFollowed = label.text < text.size() && !IsSmallLetter(text[label.text]);
  return (label.closed || isSetOff) && !isCut && isFollowed ? label.end : 0;
}

wchar_t WithoutAccent(wchar_t c) {
  constexpr std::wstring_view kPlain =
      L"AAAAAAACEEEEIIIIDNOOOOO\u00D7OUUUUYTsaaaaaaaceeeeiiiidnooooo\u00F7ouuuuyty";
  return c >= L'\u00C0' && c <= L'\u00FF' ? kPlain[static_cast<std::size_t>(c - L'\u00C0')] : c;
}

bool IsArticleAlone(std::wstring_view text) {
  const ArticleLabel label = ReadArticleLabel(text);
  return label.end > 0 && label.text == text.size();
}

bool IsArticleInWords(std::wstring_view text) {
  const ArticleLabel label = ReadArticleLabel(text);
  return label.inWords && label.text == text.size();
}
