#include "ks/cleanup/pagination/artifact_eligibility.h"

#include <gtest/gtest.h>

#include "model/paragraph.h"
#include "tests/model/page_text.h"

namespace {

TEST(ArtifactEligibility, IsForSmallTextByItselfAtTheEndsOfThePage) {
  TestPage page(R"(Page
  Region
    Paragraph "Running head" y200..300 x3900..4500 font=Times
  Region
    Paragraph "Title" y600..900 x600..1500 font=Times size=24
  Region
    Paragraph "Alone in the middle" y1000..1100 x600..1600 font=Times
  Region
    Paragraph "The text of the page, with most of its letters" y1500..1600 x600..4500 font=Times align=justify
    Paragraph "and what follows it closely" y1700..1800 x600..2000 font=Times align=start
    Paragraph "17" y6200..6300 x2500..2600 font=Times align=center
)");
  zqCheckArtifactEligibility source(0, 0);
  const auto paragraphs = zqParagraphKS::ParagraphsOf(*page.root);
  source.Initialize(page.root.get());
  for (zqParagraph* paragraph : paragraphs) source.Process(paragraph);
  source.Finalize(page.root.get());
  std::vector<int> locations;
  for (const zqParagraph* paragraph : paragraphs) locations.push_back(paragraph->m_artifactLocation);
  EXPECT_EQ(locations, (std::vector<int>{2, -1, -1, -1, -1, 6}));
}

}  // namespace
