/*
 * Runs zqCheckArtifactEligibility over the paragraphs of a region and compares the
 * m_artifactLocation it leaves in each: 2 for the line at 200 to 300, 6 for the centred number at
 * 6200 to 6300.
 */
#include "ks/cleanup/pagination/artifact_eligibility.h"

#include <gtest/gtest.h>

#include "model/paragraph.h"
#include "tests/model/page_text.h"

namespace {

TEST(ArtifactEligibility, NamesTheNearestEdge) {
  TestPage page(R"(Page
  Region
    Paragraph "Running head" y200..300 x3900..4500 font=Times
    Paragraph "17" y6200..6300 x2500..2600 font=Times align=center
)");
  zqCheckArtifactEligibility source(0, 0);
  std::vector<int> locations;
  for (zqParagraph* paragraph : zqParagraphKS::ParagraphsOf(*page.root)) {
    source.Process(paragraph);
    locations.push_back(paragraph->m_artifactLocation);
  }
  EXPECT_EQ(locations, (std::vector<int>{2, 6}));
}

}  // namespace
