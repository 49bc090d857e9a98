/*
 * Holds three readers of legal headings against tables of samples in several languages: one
 * measures the label before an article's text, one recognises a heading written wholly in words,
 * and one reads an ordinal with the noun it belongs to. Refusals are 0, false or an empty name,
 * and many samples are near misses that must be refused.
 */
#include "foundation/article_labels.h"

#include <gtest/gtest.h>

TEST(ArticleLabels, EndBeforeTheTextOfTheArticle) {
  // A case is label and text joined, and the length found has to be that of the label. An empty
  // label marks a text without one, such as a reference in a sentence, a range, a decimal number
  // or a label with nothing after it.
  const struct {
    std::wstring_view label, text;
  } cases[] = {
      {L"Art. 5.", L" Boats need a lamp."},
      {L"Article 12 \u2013", L" Boats"},
      {L"Art. 1\u00BA -", L" O clube tem sede no porto."},
      {L"ART\u00CDCULO 3.-", L" Los barcos"},
      {L"\u00A7 4.", L" 1. Boats"},
      {L"Section IV.", L" Boats"},
      {L"Section l.", L" Boats"},
      {L"\u0627\u0644\u0645\u0640\u0640\u0627\u062F\u0629 7-", L" \u064A\u0633\u0645\u0649"},
      {L"PRIMERA.-", L" El club tiene su sede en el puerto."},
      {L"VINT-I-UNENA.-", L" Les bandes"},
      {L"Art\u00EDculo D\u00E9cimo Quinto:", L" Los barcos"},
      {L"", L"Primera. Los barcos"},
      {L"", L"Secondary: Boats"},
      {L"", L"Article 5 tells who pays."},
      {L"", L"Article 5. of the Act"},
      {L"", L"Section 3.2 Boats"},
      {L"", L"Art. 5-7 hold for guests."},
      {L"", L"Article 5."},
      {L"", L"Table 5. Boats"},
      {L"", L"Section lights. Boats"},
      {L"", L"Art. 20195. Boats"},
  };
  for (const auto& [label, text] : cases)
    EXPECT_EQ(LengthOfArticleLabel(std::wstring(label).append(text)), label.size())
        << std::string(text.begin(), text.end());
  // With the flag set, a number without a point may end the label if a capital follows: Art. 10 is
  // 7 characters long.
  EXPECT_EQ(LengthOfArticleLabel(L"Art. 10 Boats need a lamp.", true), 7U);
  EXPECT_EQ(LengthOfArticleLabel(L"Art. 10 of the Act", true), 0U);
}

TEST(ArticleLabels, MayStandAloneInWords) {
  EXPECT_TRUE(IsArticleInWords(L"Artigo Vig\u00E9simo Primeiro"));
  EXPECT_TRUE(IsArticleInWords(L"CL\u00C1USULA SEGUNDA.-"));
  for (const std::wstring_view text :
       {L"Article 5", L"Artigo Primeiro: O clube", L"Section Leader", L"Primero", L""})
    EXPECT_FALSE(IsArticleInWords(text));
}

TEST(ArticleLabels, TellThePlaceOfWhatTheyName) {
  const struct {
    std::wstring_view text, name;
    int place;
  } cases[] = {
      {L"SECOND SCHEDULE", L"schedule", 2},
      {L"Secci\u00F3n D\u00E9cimo Quinta:", L"seccion", 15},
      {L"Third Quarter", L"quarter", 3},
      {L"Second Hand Boats", L"", 0},
      {L"Second group:", L"", 0},
      {L"Schedule 2", L"", 0},
      {L"Second", L"", 0},
  };
  for (const auto& [text, name, place] : cases) {
    // The name comes back in lower case without accents, and compound ordinals add up: 10 + 5 =
    // 15.
    const zqNamedPlace named = NamedPlaceOf(text);
    EXPECT_EQ(named.place, place) << std::string(text.begin(), text.end());
    EXPECT_EQ(named.name, name);
  }
}
