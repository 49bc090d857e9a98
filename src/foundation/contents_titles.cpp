/*
 * Decides whether a text is the heading of a table of contents, in any of a fixed set of
 * languages. The text is reduced to its letters, these are made small, and the result is looked up
 * in kTitles. The table must hold its entries in just that reduced form, because the comparison is
 * exact: an entry with a blank or a capital would never be found.
 */
#include "foundation/contents_titles.h"

#include <algorithm>
#include <string>

#include "foundation/letter_case.h"

namespace {

// In small letters, without the blanks between them.
constexpr std::wstring_view kTitles[] = {L"contents",
                                         L"tableofcontents",
                                         L"index",
                                         L"inthisissue",
                                         L"insidethisissue",
                                         L"inside",
                                         L"whatsinside",
                                         L"inhalt",
                                         L"inhaltsverzeichnis",
                                         L"inhaltsübersicht",
                                         L"indiesemheft",
                                         L"indieserausgabe",
                                         L"sommaire",
                                         L"tabledesmatières",
                                         L"danscenuméro",
                                         L"contenu",
                                         L"índice",
                                         L"indice",
                                         L"contenido",
                                         L"tabladecontenido",
                                         L"tabladecontenidos",
                                         L"enestenúmero",
                                         L"sumario",
                                         L"sommario",
                                         L"inquestonumero",
                                         L"sumário",
                                         L"conteúdo",
                                         L"nestaedição",
                                         L"inhoud",
                                         L"inhoudsopgave",
                                         L"inditnummer",
                                         L"innehåll",
                                         L"innehållsförteckning",
                                         L"indhold",
                                         L"indholdsfortegnelse",
                                         L"innhold",
                                         L"innholdsfortegnelse",
                                         L"sisällys",
                                         L"sisällysluettelo",
                                         L"sisukord",
                                         L"spistreści",
                                         L"obsah",
                                         L"tartalom",
                                         L"tartalomjegyzék",
                                         L"cuprins",
                                         L"sadržaj",
                                         L"kazalo",
                                         L"turinys",
                                         L"saturs",
                                         L"índex",
                                         L"içindekiler",
                                         L"daftarisi",
                                         L"mụclục",
                                         L"содержание",
                                         L"оглавление",
                                         L"зміст",
                                         L"съдържание",
                                         L"садржај",
                                         L"περιεχόμενα",
                                         L"المحتويات",
                                         L"فهرس",
                                         L"الفهرس",
                                         L"תוכןעניינים",
                                         L"תוכןהעניינים",
                                         L"目次",
                                         L"目录",
                                         L"目錄",
                                         L"차례",
                                         L"목차",
                                         L"สารบัญ"};

}  // namespace

bool IsTitleOfContents(std::wstring_view text) {
  constexpr std::size_t kLongest = 60;  // characters
  // The length is taken before anything is dropped, so blanks and signs count towards the 60.
  // Longer texts, such as whole paragraphs, are turned away before any copying.
  if (text.size() > kLongest) return false;
  std::wstring letters;
  // Dropping everything but letters makes spacing and punctuation irrelevant: "What's inside?"
  // becomes "Whatsinside", and after the next step it equals the entry "whatsinside". A heading
  // set with blanks between its letters is recognised in the same way.
  std::ranges::copy_if(text, std::back_inserter(letters), IsLetter);
  // Works in place, one character for one, so the length stays the same. Accents are not removed
  // here, which is why the table lists both "índice" and "indice"; a spelling without its accent
  // needs an entry of its own.
  std::ranges::transform(letters, letters.begin(), SmallLetterOf);
  // The whole text must match, not just its beginning: "Contents of the box" becomes
  // "contentsofthebox" and is refused. A text without letters leaves an empty string, which equals
  // no entry. The order of the table does not matter, and an entry listed twice would do no harm,
  // as only a count above 0 is asked for.
  return std::ranges::count(kTitles, letters) > 0;
}
