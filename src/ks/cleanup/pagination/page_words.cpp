#include "ks/cleanup/pagination/page_words.h"

#include <algorithm>
#include <iterator>
#include <string>

#include "foundation/letter_case.h"
#include "foundation/list_labels.h"
#include "ks/common/texts.h"

namespace {

constexpr std::wstring_view kBeforeNumber[] = {
    L"page",     L"pg",     L"seite",   L"página",   L"pagina",  L"pág",      L"pag",      L"sida",
    L"side",     L"sivu",   L"strona",  L"str",      L"strana",  L"stránka",  L"strán",    L"stranica",
    L"sayfa",    L"trang",  L"halaman", L"lehekülg", L"lappuse", L"puslapis", L"страница", L"стр",
    L"сторінка", L"стор",   L"σελίδα",  L"σελ",      L"صفحة",    L"صفحه",     L"עמוד",     L"หน้า",
    L"頁",       L"页",     L"ページ",  L"페이지",   L"sheet",   L"blatt",    L"feuille",  L"folio",
    L"hoja",     L"foglio", L"folha",   L"blad",     L"лист",    L"p."};
constexpr std::wstring_view kAfterNumber[] = {L"頁", L"页", L"ページ", L"페이지", L"쪽", L"oldal"};
constexpr std::wstring_view kSources[] = {
    L"source",   L"sources", L"data source", L"quelle", L"quellen", L"datenquelle", L"fuente", L"fuentes",
    L"fonte",    L"fontes",  L"fonti",       L"bron",   L"bronnen", L"källa",       L"källor", L"kilde",
    L"kilder",   L"lähde",   L"lähteet",     L"źródło", L"zdroj",   L"forrás",      L"kaynak", L"izvor",
    L"источник", L"джерело", L"πηγή",        L"المصدر", L"出典",    L"资料来源",    L"出处",   L"자료"};
constexpr std::wstring_view kBetween = L" .:\u00A0\u3000";

}  // namespace

std::wstring zqInSmallLetters(std::wstring_view text) {
  std::wstring small(text);
  std::ranges::transform(small, small.begin(), SmallLetterOf);
  return small;
}

std::wstring zqSignsOf(std::wstring_view text) {
  std::wstring signs = zqInSmallLetters(text);
  std::erase_if(signs, [](wchar_t c) { return !IsLetter(c) && !IsWideDigit(c); });
  return signs;
}

bool zqEndsWithOneOf(std::wstring_view text) {
  constexpr size_t kLongestOf = 3;
  // A comma parts what is counted, as the arguments of a function.
  const auto first = std::find_if_not(std::ranges::find_if(text, IsWideDigit), text.end(), IsWideDigit);
  const auto second = std::find_if(first, text.end(), IsWideDigit);
  if (std::find(first, second, L',') != second) return false;
  const std::wstring words = zqSignsOf(text);
  const auto number = std::ranges::find_if(words, IsWideDigit);
  const auto word = std::find_if_not(number, words.end(), IsWideDigit);
  const auto all = std::find_if(word, words.end(), IsWideDigit);
  return all != words.end() && static_cast<size_t>(all - word) <= kLongestOf &&
         std::all_of(all, words.end(), IsWideDigit);
}

bool zqIsNamedNumber(std::wstring_view text) {
  const std::wstring words = zqSignsOf(text);
  const auto isNumber = [&](std::wstring_view rest) {
    return !rest.empty() &&
           (std::ranges::all_of(rest, IsWideDigit) || (IsWideDigit(rest.front()) && zqEndsWithOneOf(rest)) ||
            (rest.find_first_not_of(L"ivxlc") == rest.npos &&
             RomanValue(std::string(rest.begin(), rest.end())) != 0));
  };
  const std::wstring_view all(words);
  return std::ranges::any_of(kBeforeNumber,
                             [&](std::wstring_view word) {
                               return all.starts_with(word) && isNumber(all.substr(word.size()));
                             }) ||
         std::ranges::any_of(kAfterNumber, [&](std::wstring_view word) {
           return all.ends_with(word) && isNumber(all.substr(0, all.size() - word.size()));
         });
}

bool zqNamesPage(std::wstring_view text) {
  const std::wstring lower = zqInSmallLetters(text);
  const std::wstring_view all(lower);
  const auto stands = [&](std::wstring_view word, bool before) {
    for (size_t at = all.find(word); at != all.npos; at = all.find(word, at + 1)) {
      const std::wstring_view ahead = all.substr(0, at), rest = all.substr(at + word.size());
      if (before) {
        const size_t number = rest.find_first_not_of(kBetween);
        if ((ahead.empty() || !IsLetter(ahead.back())) && number != rest.npos && IsWideDigit(rest[number]))
          return true;
      } else {
        const size_t number = ahead.find_last_not_of(kBetween);
        if (number != ahead.npos && IsWideDigit(ahead[number])) return true;
      }
    }
    return false;
  };
  return std::ranges::any_of(kBeforeNumber, [&](std::wstring_view word) { return stands(word, true); }) ||
         std::ranges::any_of(kAfterNumber, [&](std::wstring_view word) { return stands(word, false); });
}

bool zqNamesSource(std::wstring_view text) {
  const size_t colon = text.find_first_of(L":\uFF1A");
  if (colon == text.npos) return false;
  const std::wstring lower = zqInSmallLetters(text.substr(0, colon));
  const std::wstring_view word = std::wstring_view(lower).substr(0, lower.find_last_not_of(L" \u00A0") + 1);
  return std::ranges::find(kSources, word) != std::end(kSources);
}
