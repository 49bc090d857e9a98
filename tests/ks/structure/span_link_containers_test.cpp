/*
 * Checks how links taken out of the page get back into its structure as containers tagged Link
 * around the text they cover. Each test builds a page, detaches its link into the keeper list
 * "LinkAnnots" with one or more rectangles, and runs Process on the root. Detach has to come
 * first, since Process finds the links in that list. The results are read from the tree, by its
 * printed form or by the parent of a named text run.
 */
#include "ks/structure/span_link_containers.h"
#include "ks/common/tree_tools.h"

#include <gtest/gtest.h>

#include "foundation/list.h"
#include "ks/cleanup/page_records.h"
#include "model/annot.h"
#include "model/link_records.h"
#include "run/session.h"
#include "tests/model/page_text.h"

namespace {

struct Containers {
  explicit Containers(const char* text) : page(text) {}
  // This body runs before the members are destroyed, so the session is still there when the page
  // lists are freed. After it source goes first and page last.
  ~Containers() { page.session->m_process.m_keeper.FreeAll(zqKeeperPage); }

  /// Takes a link out of the page, as the removal of old structure does.
  void Detach(const std::string& name, std::initializer_list<zqRect> rects) {
    auto* annot = static_cast<zqAnnot*>(page[name]);
    annot->Remove();
    // All rectangles of one link share this object, which is how entries in the list can be known
    // as parts of the same link.
    const auto detached = std::make_shared<zqDetachedAnnot>(annot);
    auto* list = static_cast<zqList*>(source.GetKeeper(zqKeeperPage, "LinkAnnots"));
    if (list == nullptr) source.NewKeeperList(zqKeeperPage, "LinkAnnots", list);
    for (const zqRect& rect : rects) {
      auto* data = new zqAnnotData;
      // The order is top, bottom, left, right: {100, 200, 500, 850} is y100..200 x500..850.
      data->rect = rect;
      data->annot = detached;
      // Keys rise by 16 with each entry, counted over the whole list, so a further call would go
      // on where the last one ended.
      list->Append((list->GetCount() + 1) * 16 + zqAnnotLink, nullptr, data, zqOwnedToo);
    }
  }

  TestPage page;
  zqFindSLandDEContainers source{0, 0};
};

TEST(SpanLinkContainers, ALinkOverSeveralLinesStaysOne) {
  Containers test(R"(Page
  Paragraph
    TextRun "Look at " y100..200 x100..500
    TextRun "the map" y100..200 x500..850
    TextRun "of the harbour" y220..320 x100..800
    TextRun "and quay" y340..440 x100..500
    TextRun " today." y340..440 x500..850
  Annot kind=Link @link
)");
  // A rectangle beside all text must not cost the link its place.
  test.Detach("link", {{100, 200, 500, 850}, {220, 320, 100, 800}, {340, 440, 100, 500}, {900, 950, 0, 50}});
  ASSERT_TRUE(test.source.Process(test.page.root.get()));
  // The three runs on three lines share one container with the link in front, and the runs before
  // and after them stay outside.
  EXPECT_EQ(test.page.Text(), R"(Page
  Paragraph
    TextRun "Look at "
    Container tag=Link
      Annot kind=Link
      TextRun "the map"
      TextRun "of the harbour"
      TextRun "and quay"
    TextRun " today."
)");
}

TEST(SpanLinkContainers, ALinkMeansTheTextAndNotAPictureBehindIt) {
  Containers test(R"(Page
  Figure
    Image y0..6600 x0..5100
  Paragraph
    TextRun "Look at " y1000..1100 x600..900
    TextRun "the map" y1000..1100 x900..1200 @map
  Annot kind=Link @link
)");
  // The rectangle is slightly larger than "the map", by 20 units above and below and 10 at the
  // sides. It thus touches "Look at " and lies wholly within the image, yet the map must get the
  // link.
  test.Detach("link", {{980, 1120, 890, 1210}});
  ASSERT_TRUE(test.source.Process(test.page.root.get()));
  EXPECT_TRUE(zqIsTagged(*test.page["map"]->Parent(), "Link")) << test.page.Text();
}

TEST(SpanLinkContainers, ALinkInADrawingTakesNoDrawingBelowIt) {
  Containers test(R"(Page
  Paragraph "Where we are" y200..300 x600..1200
  Figure y500..3000 x500..4500
    Image y900..1900 x600..1600
  Figure y600..2900 x600..4400
    TextRun "The map" y1000..1100 x900..1200 @map
    TextRun "The boats" y2000..2100 x900..1200
  Annot kind=Link @link
)");
  // This is exactly the place of the image in the first figure. "The map" at y1000..1100 lies
  // within it, while "The boats" begins at 2000, 100 units below its end, and must stay out.
  test.Detach("link", {{900, 1900, 600, 1600}});
  ASSERT_TRUE(test.source.Process(test.page.root.get()));
  zqCSO* const link = test.page["map"]->Parent();
  EXPECT_TRUE(zqIsTagged(*link, "Link") && link->NumKidsOfType(zqTypeTextRun) == 1) << test.page.Text();
}

TEST(SpanLinkContainers, ALinkTakesACellOnlyWithAllItsText) {
  for (const bool all : {true, false}) {
    Containers test(R"(Page
  Table
    TableRow
      TableCell y1000..1300 x600..2000 @cell
        TextRun "More about it: " y1000..1100 x600..1200
        TextRun "one.example" y1150..1250 x600..1200 @address
      TableCell "Price" y1000..1300 x2000..3000
  Annot kind=Link @link
)");
    // Starting at 1000 the rectangle covers both runs of the cell, starting at 1150 the address
    // alone. The container must hold two runs or one accordingly.
    test.Detach("link", {{all ? 1000 : 1150, 1250, 600, 1200}});
    ASSERT_TRUE(test.source.Process(test.page.root.get()));
    zqCSO* const link = test.page["address"]->Parent();
    EXPECT_TRUE(zqIsTagged(*link, "Link")) << test.page.Text();
    EXPECT_EQ(link->NumDescendentsOfType(zqTypeTextRun), all ? 2U : 1U) << test.page.Text();
  }
}

// An address in the text waits for its link, unless it has one.
TEST(SpanLinkContainers, AddressesGetAPlaceForTheirLink) {
  Containers test(R"(Page
  Paragraph
    TextLine y100..200
      TextRun "one.example" y100..200 x100..600 @one
      TextRun " or " y100..200 x600..800
      TextRun "two.example" y100..200 x800..1300 @two
  Annot kind=Link @link
)");
  test.Detach("link", {{100, 200, 100, 600}});
  zqList* addresses = nullptr;
  ASSERT_TRUE(zqKS::NewGlobalKeeperList(zqKeeperPage, "URLEmailDef", addresses));
  // Both addresses are entered with the rectangles of their runs, but the detached link covers
  // just the first.
  for (const char* name : {"one", "two"}) {
    zqLink link;
    link.linkType = zqLinkWebAddress;
    link.rect = test.page[name]->m_visRect;
    addresses->Append(1, nullptr, new zqMyLink(link), zqOwnedToo);
  }
  ASSERT_TRUE(test.source.Process(test.page.root.get()));
  // The entry for "one" must be gone, as its link was found. This check ends the test on failure,
  // so Head is not read from an empty list.
  ASSERT_EQ(addresses->GetCount(), 1u);
  const auto* link = static_cast<const zqMyLink*>(addresses->Head()->Private());
  // The entry left over points to the container made around "two", the place where its link can go
  // later.
  EXPECT_EQ(link->annotObject, test.page["two"]->Parent());
  EXPECT_EQ(test.page["one"]->Parent()->NumKidsOfType(zqTypeAnnot), 1u);
}

}  // namespace
