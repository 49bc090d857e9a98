/*
 * Holds CaptionOf against captions in several languages and scripts, and against sentences and
 * headings that begin much the same. The result tells tables, figures and listings apart, with
 * kNothing for the rest.
 */
#include "foundation/caption_labels.h"

#include <gtest/gtest.h>

TEST(CaptionLabels, ALabelHasAWordAndANumberAndThenATitle) {
  using enum zqCaptionOf;
  // What follows the number decides. Algorithm 1 Count is a caption and Algorithm 1 counts is a
  // sentence, by the capital alone. A closed bracket is passed over and the words after it are
  // judged, so Figure 15 (data until 2010) Members passes and Figure 3 (right) shows does not; an
  // unclosed bracket is refused. Chinese has no capitals, so there a point, colon or space has to
  // part number and title.
  const struct {
    const wchar_t* text;
    zqCaptionOf names;
  } cases[] = {{L"Table 1. Members by town", kTable},
               {L"TABLE IV", kTable},
               {L"Table A-2: Fees", kTable},
               {L"Table III-4 Fees", kTable},
               {L"Tableau 3 \u2013 Les membres", kTable},
               {L"Fig.2 The harbour", kFigure},
               {L"Abb. 3a: Der Hafen", kFigure},
               {L"Picture 1: The harbour", kFigure},
               {L"Figur 1, Hamnen", kFigure},
               {L"Afb. 4: De haven", kFigure},
               {L"Table 3 (continued)", kTable},
               {L"Figure 15 (data until 2010) Members", kFigure},
               {L"\u56FE 1\u3000\u6E2F\u53E3", kFigure},
               {L"\u8868 1.\u4F1A\u5458", kTable},
               {L"\u88681-2\uFF1A\u4F1A\u5458", kTable},
               {L"\u0420\u0438\u0441. 4. \u041F\u043E\u0440\u0442", kFigure},
               {L"\u062C\u062F\u0648\u0644 \u0661. \u0627\u0644\u0645\u062F\u0646", kTable},
               {L"Listing 2: How boats are counted", kListing},
               {L"Algorithm 1 Count the boats", kListing},
               // Sentences
               {L"Algorithm 1 counts the boats", kNothing},
               {L"Table 1 shows the members", kNothing},
               {L"Table 1, which shows the members", kNothing},
               {L"Figure 1, Table 2 and others show the harbour", kNothing},
               {L"Figure 3 (right) shows the harbour", kNothing},
               {L"Table of fees", kNothing},
               {L"Figure 3 (see the harbour", kNothing},
               {L"Figures 1 and 2", kNothing},
               {L"\u88681\u663E\u793A\u4E86", kNothing},
               // Headings
               {L"Annex 1. Fees", kNothing},
               {L"Chapter 2. The table", kNothing},
               {L"", kNothing},
               {L"Table", kNothing},
               {L"Table .", kNothing}};
  // Prints the length, which is enough to find the case, as wide text does not go into a narrow
  // stream.
  for (const auto& c : cases)
    EXPECT_EQ(CaptionOf(c.text), c.names) << std::wstring(c.text).size() << " letters";
}
