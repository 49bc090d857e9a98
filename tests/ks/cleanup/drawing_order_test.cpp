/*
 * Checks that a page still looks the same after its tree was put in another order.
 * zqBreakUpObjects runs first, while the tree has the order of drawing; then a test moves an
 * object by its @name, and zqCleanUpObjects runs last. The outcome is read from the printed tree
 * and from zqPageOrderEnsured, which must be set only where the order was really kept.
 */
#include <gtest/gtest.h>

#include <random>

#include "ks/cleanup/artifacts/compress_graphics.h"
#include "ks/cleanup/finish/clean_up_objects.h"
#include "ks/cleanup/prepare/break_up_objects.h"
#include "ks/common/tree_tools.h"
#include "run/session.h"
#include "tests/model/page_text.h"

namespace {

bool IsEnsured(const TestPage& page) { return (page.window->m_properties & zqPageOrderEnsured) != 0; }

// Compares the partners that SetUpZOrder finds with those of a plain search through all pairs: an
// earlier object is a partner of a later one if their outlines meet and their colours differ. The
// seed is fixed, so each run has the same page.
TEST(DrawingOrder, PartnersAreThoseOfAllPairs) {
  std::mt19937 random(7);
  std::string text = "Page\n";
  for (int i = 0; i < 400; ++i) {
    // Each fiftieth object is 3000 units large and meets many others, while the rest measure 80 to
    // 379.
    const auto top = random() % 6000, left = random() % 4500, size = i % 50 == 0 ? 3000 : 80 + random() % 300;
    text += std::string(i % 2 == 0 ? " GraphicRect" : " TextRun \"word\"") + " y" + std::to_string(top) +
            ".." + std::to_string(top + size) + " x" + std::to_string(left) + ".." +
            std::to_string(left + size) + (i % 3 == 0 ? " fill=red\n" : " fill=black\n");
  }
  TestPage page(text);
  zqBreakUpObjects source(0, 0);
  ASSERT_TRUE(source.SetUpZOrder(page.root.get()));

  const std::vector<zqCSO*> objects = zqAllKids(*page.root);
  size_t pairs = 0;
  for (size_t upper = 0; upper < objects.size(); ++upper) {
    std::vector<zqCSO*> expected;
    for (size_t lower = 0; lower < upper; ++lower) {
      zqOutline a, b;
      if (!objects[upper]->SameDrawColor(*objects[lower]) &&
          (*source.GetEffectiveOutline(objects[upper], a) & *source.GetEffectiveOutline(objects[lower], b)))
        expected.push_back(objects[lower]);
    }
    EXPECT_EQ(zqPartners(*objects[upper], zqLowerPartners), expected) << upper;
    pairs += expected.size();
  }
  // Without this the test would pass on a page where hardly anything overlaps.
  EXPECT_GT(pairs, objects.size());
}

TEST(DrawingOrder, ABoxLeavesItsFigureToGoUnderItsText) {
  TestPage page(R"(Page
  Figure @figure
    GraphicRect y500..800 x500..2000 fill=red
    Image y1000..2000 x500..2000
  Paragraph "On the box" y600 x600
)");
  ASSERT_TRUE(zqBreakUpObjects(0, 0).Process(page.root.get()));
  // The figure now comes behind the paragraph, so its red box, at 500 to 800, would cover the text
  // at 600. The box therefore has to leave the figure for an artifact ahead of the text, while the
  // image, which begins at 1000, may stay where the figure went.
  page.root->Append(page["figure"]);
  ASSERT_TRUE(zqCleanUpObjects(0, 0).Process(page.root.get()));
  EXPECT_EQ(page.Text(), R"(Page
  Artifact kind=Layout
    GraphicRect fill=red
  Paragraph
    TextRun "On the box"
  Figure placement=block
    Image
)");
  EXPECT_TRUE(IsEnsured(page));
}

// What lies in an artifact is not read.
TEST(DrawingOrder, TextStaysInItsFigureWhateverLiesOverIt) {
  TestPage page(R"(Page
  Figure
    Image y1000..2000 x500..2000
    TextRun "Costs" y2530..2580 x600..900
  Artifact kind=Layout @decoration
    GraphicRect y900..950 x500..4000 fill=red
    GraphicRect y2500..2600 x500..4000 fill=blue
)");
  ASSERT_TRUE(zqBreakUpObjects(0, 0).Process(page.root.get()));
  // Both boxes were drawn last and now come first. The blue one covers the text at 2530 to 2580,
  // so it has to go behind that text, into the figure; the red one meets nothing and stays in the
  // artifact.
  page.root->Prepend(page["decoration"]);
  ASSERT_TRUE(zqCleanUpObjects(0, 0).Process(page.root.get()));
  EXPECT_EQ(page.Text(), R"(Page
  Artifact kind=Layout
    GraphicRect fill=red
  Figure placement=block
    Image
    TextRun "Costs"
    GraphicRect fill=blue
)");
}

TEST(DrawingOrder, AFigureIsHeardWhateverLiesOverIt) {
  // Once with an image and once with a filled shape, since either could be lost when the red
  // stripe across it is moved to the front of the page.
  for (const char* drawing : {"Image y1000..2000 x500..2000", "Graphic y1000..2000 x500..2000 fill=green"}) {
    TestPage page(std::string("Page\n  Figure\n    ") + drawing + R"(
  Paragraph "The words of the page" y3000 x500
  Artifact kind=Layout @decoration
    GraphicRect y1500..1510 x0..4000 fill=red
)");
    ASSERT_TRUE(zqBreakUpObjects(0, 0).Process(page.root.get()));
    page.root->Prepend(page["decoration"]);
    ASSERT_TRUE(zqCleanUpObjects(0, 0).Process(page.root.get()));
    EXPECT_NE(page.Text().find("Figure"), std::string::npos) << page.Text();
  }
}

// What lies in a figure is not read as part of its sentence.
TEST(DrawingOrder, TextRoundADrawingInItsLineStaysOutOfIt) {
  TestPage page(R"(Page
  Paragraph
    TextLine @first
      TextRun "First words" y600..700 x900..2000
    TextLine
      TextRun "and more" y720..820 x900..2000
  Figure placement=inline @figure
    Image y500..2500 x500..950
    GraphicRect y500..2500 x490..960 stroke=blue
)");
  ASSERT_TRUE(zqBreakUpObjects(0, 0).Process(page.root.get()));
  // The figure comes to stand within the line, before its first run. It must end up beside the
  // lines' runs as a child of the paragraph, with both of its drawings still in it.
  page["first"]->Prepend(page["figure"]);
  ASSERT_TRUE(zqCleanUpObjects(0, 0).Process(page.root.get()));
  EXPECT_EQ(page.Text(), R"(Page
  Paragraph
    Figure placement=inline
      Image
      GraphicRect stroke=blue
    TextRun "First words"
    TextRun "and more"
)");
}

// A field that was put beside the wrong line is drawn over all text all the same.
TEST(DrawingOrder, FieldsMoveNoText) {
  TestPage page(R"(Page
  Paragraph @first
    TextRun "1. Quantity" y1000..1100 x600..1100
  Paragraph
    TextRun "2. Format" y1200..1300 x600..1100
  Annot kind=TextField y1190..1310 x900..2000 @field
)");
  ASSERT_TRUE(zqBreakUpObjects(0, 0).Process(page.root.get()));
  // The field covers the second paragraph's line but is put into the first paragraph. Were it
  // treated like other drawings, the text below it would have to move ahead of it, and so ahead of
  // "Quantity".
  page["first"]->Append(page["field"]);
  ASSERT_TRUE(zqCleanUpObjects(0, 0).Process(page.root.get()));
  EXPECT_LT(page.Text().find("Quantity"), page.Text().find("Format"));
}

// The members of a group have forgotten each other, so nothing moves; the bridge must then keep the order.
TEST(DrawingOrder, IsNotCalledEnsuredWhenItIsNot) {
  TestPage page(R"(Page
  Image y500..800 x500..2000 @under
  Image y600..900 x600..2100
)");
  zqCSO* const root = page.root.get();
  ASSERT_TRUE(zqBreakUpObjects(0, 0).Process(root) && zqCompressGraphics(0, 0).Process(root) &&
              zqInitialExpandGraphics(0, 0).Process(root));
  // The lower image is moved over the upper one, which overlaps it from 600 to 800.
  root->Append(page["under"]);
  ASSERT_TRUE(zqCleanUpObjects(0, 0).Process(root));
  EXPECT_FALSE(IsEnsured(page));
}

}  // namespace
