#pragma once
#include <cstddef>
#include <string>
#include <string_view>

// What an article of a law or contract begins with, in many languages: "Art. 5.", "§ 12 -", "Artículo
// Quinto", or "QUINTO:" alone.

/// How far the label before the text of an article reaches, its full stop or dash included. 0 without one,
/// and where the article is only spoken of, as in "Article 5 tells who pays". A label that is set off from
/// its text, such as a bold one, needs no full stop.
std::size_t LengthOfArticleLabel(std::wstring_view text, bool isSetOff = false);
/// Whether a text is nothing but such a label.
bool IsArticleAlone(std::wstring_view text);
/// The same in words, as "Artículo Quinto".
bool IsArticleInWords(std::wstring_view text);

/// "Second Schedule" and "Sección Segunda:" name one of several by its place among them. "Second group:"
/// leads to what follows.
struct zqNamedPlace {
  std::wstring name;  ///< in small letters, without accents
  int place = 0;      ///< from 1; 0 for a text that says anything else
};
zqNamedPlace NamedPlaceOf(std::wstring_view text);
