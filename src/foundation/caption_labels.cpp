/*
 * Tells whether a line of text is the caption of a table, figure or listing, and which number it
 * bears. The text is consumed from the front by a helper that cuts off what passes a test: first
 * the word, which is looked up among names in many languages, then the number. What remains
 * decides between a caption and a sentence that merely mentions one, as "Table 3 shows" does. An
 * empty label is the answer whenever one of these steps fails.
 */
#include "foundation/caption_labels.h"

#include <algorithm>
#include <cstddef>
#include <string>
#include <unordered_map>

#include "foundation/drawn_text.h"
#include "foundation/letter_case.h"

namespace {

// In small letters.
constexpr std::wstring_view kTableWords[] = {
    L"table",   L"tab",     L"tabelle", L"tableau", L"tabla",   L"tabela",  L"tabella",  L"tabel",
    L"tabell",  L"tablica", L"tablo",   L"tabulka", L"tabuľka", L"taula",   L"taulukko", L"tafla",
    L"tabelul", L"tafel",   L"cuadro",  L"quadro",  L"quadre",  L"çizelge", L"jadual",   L"bảng",
    L"таблица", L"табл",    L"таблиця", L"табела",  L"πίνακας", L"πινακας", L"جدول",     L"الجدول",
    L"טבלה",    L"לוח",     L"表",      L"附表",    L"表格",    L"표",      L"ตารางที่",   L"ตาราง"};
// The words are compared whole and with their accents, only the case being levelled, so a spelling
// without accents needs an entry of its own, as "gráfico" and "grafico" have.
constexpr std::wstring_view kFigureWords[] = {
    L"figure",     L"fig",          L"figura",      L"figur",      L"figuur",
    L"abbildung",  L"abb",          L"bild",        L"schaubild",  L"grafik",
    L"diagramm",   L"diagramme",    L"diagram",     L"chart",      L"graph",
    L"graphique",  L"grafico",      L"gráfico",     L"grafica",    L"gráfica",
    L"photo",      L"foto",         L"image",       L"imagen",     L"immagine",
    L"imagem",     L"illustration", L"ilustración", L"ilustracja", L"map",
    L"karte",      L"carte",        L"mapa",        L"plate",      L"exhibit",
    L"scheme",     L"schema",       L"schéma",      L"rysunek",    L"rys",
    L"wykres",     L"obrázek",      L"obr",         L"kuva",       L"kuvio",
    L"joonis",     L"slika",        L"mynd",        L"hình",       L"şekil",
    L"gambar",     L"picture",      L"pic",         L"photograph", L"drawing",
    L"illus",      L"afbeelding",   L"afb",         L"billede",    L"bilde",
    L"zeichnung",  L"fotografie",   L"fotografia",  L"fotografía", L"illustrazione",
    L"ilustração", L"zdjęcie",      L"ryc",         L"resim",      L"рисунок",
    L"рис",        L"малюнок",      L"мал",         L"фигура",     L"фиг",
    L"слика",      L"фото",         L"схема",       L"график",     L"диаграмма",
    L"εικόνα",     L"εικονα",       L"σχήμα",       L"σχημα",      L"διάγραμμα",
    L"شكل",        L"الشكل",        L"صورة",        L"איור",       L"תרשים",
    L"תמונה",      L"تصویر",        L"図",          L"图",         L"圖",
    L"附图",       L"附圖",         L"写真",        L"照片",       L"그림",
    L"사진",       L"ภาพที่",         L"รูปที่"};
constexpr std::wstring_view kListingWords[] = {
    L"listing",   L"listado",   L"listagem",  L"listato",  L"algorithm", L"algorithmus", L"algorithme",
    L"algoritmo", L"algoritme", L"algoritmi", L"algorytm", L"algoritam", L"algoritmus",  L"algoritm",
    L"algoritma", L"quelltext", L"quellcode", L"листинг",  L"алгоритм",  L"αλγόριθμος"};

constexpr std::wstring_view kBlanks = L" \t\u00A0\u2002\u2003\u2009\u202F\u3000";
// What may close a number, in Western and East Asian forms. The dashes also occur inside numbers,
// where CaptionLabelOf deals with them first.
constexpr std::wstring_view kAfterNumber = L".:)]|-\u2010\u2013\u2014\u3001\u3002\uFF0E\uFF1A";

bool IsIn(std::wstring_view set, wchar_t c) { return set.find(c) != set.npos; }
bool IsBlank(wchar_t c) { return IsIn(kBlanks, c); }
/// Also of Arabic and full-width numbers.
bool IsDigit(wchar_t c) { return IsNumeral(c) || (c >= 0xFF10 && c <= 0xFF19); }
// Digits are shut out so that a word ends where its number follows without a blank, as in "図1".
bool IsOfWord(wchar_t c) { return IsLetter(c) && !IsDigit(c); }

bool IsLatinLetter(wchar_t c) { return (c >= L'A' && c <= L'Z') || (c >= L'a' && c <= L'z'); }

// Cuts the longest beginning whose characters all pass the test off the text and returns it. The
// caller's view is shortened, and the result is empty when the first character fails.
template <class Test>
std::wstring_view Take(std::wstring_view& text, Test test) {
  const auto end = static_cast<std::size_t>(std::ranges::find_if_not(text, test) - text.begin());
  const std::wstring_view taken = text.substr(0, end);
  text.remove_prefix(end);
  return taken;
}

/// "3", "2.1", "A-4", "III-4", "S2", "3a", "IV" or "B".
bool IsNumber(std::wstring_view number) {
  constexpr std::ptrdiff_t kMostLetters = 2;
  const auto isRoman = [](wchar_t c) { return IsIn(L"IVXLC", c); };
  const auto letters =
      std::ranges::count_if(number, [isRoman](wchar_t c) { return IsLatinLetter(c) && !isRoman(c); });
  // Letters of Roman numbers are not counted, so "III-4" has none and "A-4" has one, while "abc1"
  // has three and is refused. Without a digit, only a single capital or a purely Roman number
  // passes, which keeps out the "of" in "Table of contents".
  if (std::ranges::any_of(number, IsDigit)) return letters <= kMostLetters;
  return (number.size() == 1 && number[0] >= L'A' && number[0] <= L'Z') ||
         (!number.empty() && std::ranges::all_of(number, isRoman));
}

/// ", The harbour", but not ", Table 2 and".
bool BeginsTitleBehindComma(std::wstring_view rest) {
  if (rest.empty() || rest[0] != L',') return false;
  rest.remove_prefix(1);
  const bool blank = !Take(rest, IsBlank).empty();
  const std::wstring_view word = Take(rest, IsOfWord);
  Take(rest, [](wchar_t c) { return IsBlank(c) || c == L'.'; });
  // The word behind the comma must be followed by no number: in ", Table 2 and" the digit shows a
  // list of references. The blank is required too, so "3,5" begins no title.
  return blank && !word.empty() && !IsSmallLetter(word[0]) && (rest.empty() || !IsDigit(rest[0]));
}

/// Whether a title begins behind the number, or nothing more. A sentence goes on in small letters.
/// "(continued)" may stand before either.
bool EndsLabel(std::wstring_view rest) {
  bool blank = !Take(rest, IsBlank).empty();
  // A remark in brackets is skipped only behind a blank, so the "(a)" of "Table 3(a)" stays and
  // the label is refused. Once a closing bracket is found, the rest is not empty and its first
  // character may be read.
  if (const std::size_t close = rest.find_first_of(L")\uFF09");
      blank && close != rest.npos && IsIn(L"(\uFF08", rest[0])) {
    rest.remove_prefix(close + 1);
    blank = !Take(rest, IsBlank).empty();
  }
  // A capital needs a blank before it, as in "Table 3 Costs", while a closing mark may follow with
  // or without one, as in "Table 3: Costs" and "Table 3 - Costs".
  return rest.empty() || IsIn(kAfterNumber, rest[0]) || BeginsTitleBehindComma(rest) ||
         (blank && IsLetter(rest[0]) && !IsSmallLetter(rest[0]));
}

}  // namespace

zqCaptionLabel CaptionLabelOf(std::wstring_view text) {
  Take(text, IsBlank);
  std::wstring word(Take(text, IsOfWord));
  std::ranges::transform(word, word.begin(), SmallLetterOf);
  // Built once, at the first call. The keys are views of string literals, which last as long as
  // the program, and a word listed twice keeps its first kind.
  static const std::unordered_map<std::wstring_view, zqCaptionOf> kinds = [] {
    std::unordered_map<std::wstring_view, zqCaptionOf> all;
    for (const std::wstring_view name : kTableWords) all.emplace(name, zqCaptionOf::kTable);
    for (const std::wstring_view name : kFigureWords) all.emplace(name, zqCaptionOf::kFigure);
    for (const std::wstring_view name : kListingWords) all.emplace(name, zqCaptionOf::kListing);
    return all;
  }();
  const auto named = kinds.find(word);
  if (named == kinds.end()) return {};
  Take(text, [](wchar_t c) { return IsBlank(c) || c == L'.'; });
  std::wstring_view number = text;
  Take(text, [](wchar_t c) { return IsDigit(c) || IsLatinLetter(c) || IsIn(L".-\u2013", c); });
  // The number was a copy of the view from before the cut, so taking off the length of what
  // remains leaves just the characters that were passed.
  number.remove_suffix(text.size());
  // In "Table 2.1. Results" the passed characters are "2.1."; the last one is cut off as a stop
  // and "2.1" remains. If there is nothing but dots and dashes, or nothing at all, npos + 1 wraps
  // to 0 and the number becomes empty, which IsNumber refuses.
  const std::size_t last = number.find_last_not_of(L".-\u2013");
  const bool stop = last + 1 < number.size();
  number = number.substr(0, last + 1);
  // A stop already closes the label, so the text behind it is not examined and may begin with a
  // small letter.
  return IsNumber(number) && (stop || EndsLabel(text)) ? zqCaptionLabel{named->second, number}
                                                       : zqCaptionLabel();
}
