/*
 * Recognises the label that opens an article of a law or contract, and headings that name a part
 * by its place. One reader moves a single position over the text: past an article word, then a
 * number in digits, Roman letters or words, then the closing marks. It reports where the label
 * ends and where the text goes on, and the three questions about labels differ only in what they
 * demand of that result. Headings such as "Second Schedule" are read by a loop of their own, which
 * shares the table of place words.
 */
#include "foundation/article_labels.h"

#include <algorithm>
#include <string>

#include "foundation/drawn_text.h"
#include "foundation/letter_case.h"

namespace {

// In small letters, without accents.
constexpr std::wstring_view kArticleWords[] = {
    L"article", L"art",     L"artikel",  L"articulo", L"artigo",   L"articolo", L"articolul",
    L"artykuł", L"artikla", L"artikkel", L"čl",       L"članek",   L"članok",   L"članak",
    L"člen",    L"section", L"sec",      L"clause",   L"clausula", L"clausola", L"madde",
    L"pasal",   L"điều",    L"статья",   L"ст",       L"стаття",   L"член",     L"чл",
    L"άρθρο",   L"αρθρο",   L"المادة",   L"مادة",     L"ماده",     L"סעיף",     L"§"};
/// What the words begin with that tell the place of an article among the others.
constexpr struct {
  // Compared in small letters and without accents. Only the beginning counts, so "segund" stands
  // for "segundo" and "segunda" alike.
  std::wstring_view begin;
  int place;
} kPlaces[] = {{L"primer", 1},   {L"primeir", 1},  {L"premier", 1},  {L"first", 1},    {L"erst", 1},
               {L"segund", 2},   {L"segon", 2},    {L"second", 2},   {L"deuxiem", 2},  {L"zweit", 2},
               {L"tercer", 3},   {L"terceir", 3},  {L"terz", 3},     {L"third", 3},    {L"troisiem", 3},
               {L"dritt", 3},    {L"cuart", 4},    {L"quart", 4},    {L"fourth", 4},   {L"quatriem", 4},
               {L"viert", 4},    {L"quint", 5},    {L"cinqu", 5},    {L"fifth", 5},    {L"funft", 5},
               {L"sext", 6},     {L"sest", 6},     {L"sisen", 6},    {L"sixth", 6},    {L"sixiem", 6},
               {L"sechst", 6},   {L"septim", 7},   {L"setim", 7},    {L"settim", 7},   {L"seten", 7},
               {L"seventh", 7},  {L"siebt", 7},    {L"siebent", 7},  {L"octav", 8},    {L"oitav", 8},
               {L"ottav", 8},    {L"vuiten", 8},   {L"eighth", 8},   {L"noven", 9},    {L"nono", 9},
               {L"nona", 9},     {L"ninth", 9},    {L"neunt", 9},    {L"decim", 10},   {L"decen", 10},
               {L"tenth", 10},   {L"zehnt", 10},   {L"undecim", 11}, {L"onzen", 11},   {L"oncen", 11},
               {L"elevent", 11}, {L"duodeci", 12}, {L"dotzen", 12},  {L"twelfth", 12}, {L"tretzen", 13},
               {L"catorz", 14},  {L"quinz", 15},   {L"setzen", 16},  {L"diset", 17},   {L"divuit", 18},
               {L"dinov", 19},   {L"vigesim", 20}, {L"vinten", 20},  {L"vint-", 20},   {L"trigesi", 30},
               {L"trenten", 30}};

constexpr wchar_t kStretch = L'\u0640';  // draws a word of Arabic letters out
constexpr std::wstring_view kGaps = L" \t\u00A0\u2002\u2003\u2009\u202F";
constexpr std::wstring_view kAfterArticle = L".:-\u2010\u2011\u2013\u2014\u2015\u00BA\u00B0\u00AA";

bool IsAmong(std::wstring_view set, wchar_t c) { return set.find(c) != set.npos; }
bool IsGap(wchar_t c) { return IsAmong(kGaps, c); }

/// 5 for "quinto", and 0 for what is no such word.
int PlaceOf(std::wstring_view word) {
  for (const auto& [begin, place] : kPlaces)
    if (word.starts_with(begin)) return place;
  return 0;
}

struct ArticleLabel {
  std::size_t end = 0;   ///< behind the marks that close it
  // Equals the size of the text when nothing follows the label.
  std::size_t text = 0;  ///< where the article goes on
  bool inWords = false, closed = false;
};

/// Without an end where the text begins with none.
ArticleLabel ReadArticleLabel(std::wstring_view text) {
  constexpr std::size_t kMostDigits = 4;
  std::size_t at = 0;
  // Moves the shared position and answers how many characters it passed, so that 0 means none were
  // there.
  const auto skip = [text, &at](auto test) {
    const std::size_t from = at;
    while (at < text.size() && test(text[at])) ++at;
    return at - from;
  };
  // The characters in "also" belong to a word though they are no letters. The stretching sign is
  // passed over but left out of the word, so that a drawn-out word still equals its entry in the
  // list.
  const auto readWord = [&skip](std::wstring_view also) {
    std::wstring word;
    skip([&word, also](wchar_t c) {
      const bool isOfWord = (IsLetter(c) && !IsNumeral(c)) || IsAmong(also, c);
      if (isOfWord && c != kStretch) word += WithoutAccent(SmallLetterOf(c));
      return isOfWord;
    });
    return word;
  };
  const auto readPlaces = [&] {
    // The loop has to read one word too many to learn that the places are over. So "end" keeps the
    // position behind the last good one, and the caller goes back to it.
    std::size_t end = at;
    while (PlaceOf(readWord(L"-")) > 0) {
      end = at - (text[at - 1] == L'-');  // "PRIMERA-"
      skip(IsGap);
    }
    return end;
  };

  ArticleLabel label;
  skip(IsGap);
  const std::size_t begin = at;
  // Without an article word the position returns to the beginning, since the word just read may
  // itself be a place, as in "QUINTO:".
  const bool isNamed = std::ranges::count(kArticleWords, readWord(L"\u00A7\u0640")) > 0;
  if (isNamed)
    skip([](wchar_t c) { return IsGap(c) || c == L'.'; });
  else
    at = begin;
  const std::size_t number = at;
  std::size_t digits = isNamed ? skip(IsNumeral) : 0;
  if (isNamed && digits == 0) digits = skip([](wchar_t c) { return IsAmong(L"IVXLC", c); });
  // Only the letter is passed. The full stop stays for the loop below, which takes it as a closing
  // mark.
  if (isNamed && digits == 0 && text.substr(at).starts_with(L"l.")) digits = 1, ++at;  // typed for "1."
  if (digits > kMostDigits) return {};
  // A letter right behind the number shows that it was none: in "Artículo Cuarto" the C passes for
  // a Roman number until the "u" follows. Reading then starts again at the same place, for words.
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
  // Takes several marks with gaps between them. In "§ 12 - Text" the digits end at 4, the dash
  // moves the end to 6, and the text goes on at 7.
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
  // A small letter tells of a sentence that goes on, as in "Article 5 tells who pays". A label
  // with nothing behind it gets 0 here too; IsArticleAlone finds those.
  const bool isFollowed = label.text < text.size() && !IsSmallLetter(text[label.text]);
  return (label.closed || isSetOff) && !isCut && isFollowed ? label.end : 0;
}

bool IsArticleAlone(std::wstring_view text) {
  const ArticleLabel label = ReadArticleLabel(text);
  // The end must be tested as well, because an empty text has its size, 0, equal to the default of
  // label.text.
  return label.end > 0 && label.text == text.size();
}

bool IsArticleInWords(std::wstring_view text) {
  const ArticleLabel label = ReadArticleLabel(text);
  return label.inWords && label.text == text.size();
}

zqNamedPlace NamedPlaceOf(std::wstring_view text) {
  constexpr std::size_t kLongest = 40;
  if (text.size() > kLongest) return {};
  zqNamedPlace named;
  bool isPlace = false;  // the last word
  for (std::size_t at = 0; at < text.size();) {
    // The position stands at the start of a word or on a sign here, so small letters inside
    // "Schedule" do no harm, while "Second group:" fails at the "g".
    if (IsSmallLetter(text[at])) return {};
    std::wstring word;
    for (; at < text.size() && IsLetter(text[at]); ++at) word += WithoutAccent(SmallLetterOf(text[at]));
    if (word.empty() && !IsGap(text[at]) && !IsAmong(kAfterArticle, text[at])) return {};
    if (word.empty()) {
      ++at;
      continue;
    }
    const int place = PlaceOf(word);
    // On the right, isPlace still speaks of the previous word. A second place is added only
    // directly behind a round ten: "Décimo Quinto" gives 10 and then 15.
    isPlace = place > 0 && (named.place == 0 || (isPlace && named.place % 10 == 0));  // "décimo quinto"
    if (isPlace)
      named.place += place;
    else if (named.name.empty())
      named.name = word;
    else
      return {};
  }
  // A name without a place, such as "Schedule", comes back with place 0, while a place without a
  // name gives an empty answer.
  return named.name.empty() ? zqNamedPlace() : named;
}
