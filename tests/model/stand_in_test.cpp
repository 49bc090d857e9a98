#include <gtest/gtest.h>

#include "model/compressed.h"
#include "model/image.h"
#include "run/session.h"
#include "tests/model/page_text.h"

namespace {

constexpr const char* kStrips = R"(Page
  Image @below y0..1000 x0..1000
  Image @a y100..200 x100..400 transparent
  Image @b y200..250 x100..400
  Image @c y250..275 x100..400
  GraphicRect @above y240..300 x0..500 fill=white
)";

void Overlap(TestPage& page, std::initializer_list<const char*> parts) {
  for (const char* part : parts) zqCSO::AddZOrderObjects(*page[part], *page["below"]);
  for (const char* part : {"b", "c"}) zqCSO::AddZOrderObjects(*page["above"], *page[part]);
}

TEST(StandIn, StripsBecomeOneImageAndComeBack) {
  TestPage page(kStrips);
  Overlap(page, {"a", "b", "c"});
  zqObjList<zqCSO> strips;
  int32_t height = 100;
  for (const char* name : {"a", "b", "c"}) {
    auto& strip = page.Get<zqImage>(name);
    strip.m_height = height;
    strip.m_width = 300;
    height /= 2;
    strips.add(strip);
  }
  const std::string before = page.Text(true);

  auto* whole = new zqImage(strips, zqDirTop);
  EXPECT_EQ(whole->m_height, 175);
  EXPECT_EQ(whole->m_width, 300);
  EXPECT_EQ(page.Text(true), R"(Page
  Image y0..1000 x0..1000
  Image y100..275 x100..400 transparent
  GraphicRect y240..300 x0..500 fill=white
)");
  // Each neighbour in the drawing order counts once, and on its side.
  ASSERT_EQ(whole->SizeZOrderList(false, true), 1u);
  ASSERT_EQ(whole->SizeZOrderList(false, false), 1u);
  EXPECT_EQ(whole->GetZOrderObject(0, true), page["below"]);
  EXPECT_EQ(whole->GetZOrderObject(0, false), page["above"]);
  EXPECT_EQ(page["below"]->SizeZOrderList(false, false), 1u);

  ASSERT_TRUE(whole->Uncompress());
  ASSERT_TRUE(zqCSO::Delete(whole, true));
  EXPECT_EQ(page.Text(true), before);
  EXPECT_EQ(page["a"]->SizeZOrderList(false, false), 0u) << "the rectangle does not reach the first strip";
  EXPECT_EQ(page["above"]->SizeZOrderList(false, true), 2u);
  EXPECT_EQ(page["below"]->SizeZOrderList(false, false), 3u);
}

TEST(StandIn, AGroupHoldsItsMembersOutOfTheTree) {
  TestPage page(R"(Page
  Image @below y0..1000 x0..1000
  GraphicRect @a y100..200 x100..400 fill=gray200
  GraphicRect @b y300..400 x100..400 fill=gray180
  GraphicRect @above y350..500 x0..500 fill=white
)");
  zqCSO::AddZOrderObjects(*page["a"], *page["below"]);
  zqCSO::AddZOrderObjects(*page["b"], *page["below"]);
  zqCSO::AddZOrderObjects(*page["above"], *page["b"]);
  const std::string before = page.Text(true);

  auto* group = new zqCmprCSO(zqCompressTouch, true);
  ASSERT_TRUE(page["a"]->InsertAfter(group));
  ASSERT_TRUE(group->AddCSO(*page["a"]));
  ASSERT_TRUE(group->AddCSO(*page["b"]));
  ASSERT_TRUE(group->Compress());
  EXPECT_EQ(page.root->NumKids(), 3u);
  EXPECT_TRUE(group->IsCoveringObject());
  EXPECT_EQ(group->m_typeSet, uint32_t{zqTypeRect});
  EXPECT_TRUE(group->IsWhite(180, false));
  EXPECT_FALSE(group->IsWhite(190, false));
  EXPECT_EQ(group->VisOutline().Area(), 60000u);
  EXPECT_EQ(page["below"]->SizeZOrderList(true, false), 1u);

  ASSERT_TRUE(group->Expand());
  ASSERT_TRUE(zqCSO::Delete(group, true));
  EXPECT_EQ(page.Text(true), before);
  EXPECT_TRUE(page["above"]->IsInZOrder(*page["b"], false, true));
  EXPECT_FALSE(page["above"]->IsInZOrder(*page["a"], false, true));
}

TEST(StandIn, ASeeThroughMemberUncoversWhatLiesBelowTheGroup) {
  TestPage page(R"(Page
  Image @below y0..1000 x0..1000
  GraphicRect @a y100..200 x100..400 fill=white
  GraphicRect @b y300..400 x100..400 fill=white seethrough
)");
  zqCSO::AddZOrderObjects(*page["a"], *page["below"]);
  auto* group = new zqCmprCSO(true);
  ASSERT_TRUE(page["a"]->InsertAfter(group));
  ASSERT_TRUE(group->AddCSO(*page["a"]));
  EXPECT_EQ(page["below"]->SizeZOrderList(true, false), 1u);
  ASSERT_TRUE(group->AddCSO(*page["b"]));
  EXPECT_FALSE(group->IsCoveringObject());
  EXPECT_EQ(page["below"]->SizeZOrderList(true, false), 0u);
  EXPECT_EQ(page["below"]->SizeZOrderList(false, false), 1u);
  // The page goes while the group is still open, as after a cancel: its members die once, with the page.
}

}  // namespace
