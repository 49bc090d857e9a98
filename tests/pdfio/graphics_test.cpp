#include "tests/pdfio/import_page.h"

namespace {

std::string sides(const zqRect& r) {
  return std::to_string(r.top) + " " + std::to_string(r.bottom) + " " + std::to_string(r.left) + " " +
         std::to_string(r.right);
}
std::string shown(zqCSO* object) {
  if (object == nullptr) return "refused";
  return std::string(object->Nickname()) + " " +
         (object->m_visRect.IsValid() ? sides(object->m_visRect) : "unseen");
}
std::string shown(const std::string& content, const std::string& entries = {}) {
  ImportPage page(pageShowing(content, entries));
  std::string all;
  for (std::int32_t i = 0; i < HostContentGetNumElems(page.content); ++i) {
    all += (i ? ", " : "") + shown(page.object(i).get());
  }
  return all;
}

TEST(Graphics, PathsBecomeTheSimplestObjectThatShowsThem) {
  const struct {
    const char *content, *expected;
  } cases[] = {
      {"72 72 144 36 re f", "GraphicRect 5700 6002 600 1802"},
      {"72 72 144 36 re S", "GraphicRect 5696 6004 596 1804"},
      {"216 108 -144 -36 re f", "GraphicRect 5700 6002 600 1802"},
      {"72 72 m 72 72 144 36 re f", "GraphicRect 5700 6002 600 1802"},
      {"1 w 72 72 m 216 72 l S", "HorzLine 5996 6005 600 1801"},
      {"2 J 12 w 72 72 m 216 72 l S", "GraphicRect 5950 6052 550 1852"},
      {"72 72 m 72 108 l S", "VertLine 5700 6001 596 605"},
      {"72 72 m 216 108 l S", "GraphicLine 5696 6005 596 1805"},
      {"72 72 144 1 re f", "HorzLine 5992 6001 600 1801"},
      {"72 72 m 216 72 l 226 108 l 82 108 l h f", "Parallelogram 5700 6001 600 1884"},
      {"72 72 m 216 72 l 150 108 l f", "Graphic 5700 6001 600 1801"},
      // Points that nothing is drawn from are no part of the path, however many there are.
      {"1 1 m 2 2 m 3 3 m 4 4 m 5 5 m 6 6 m 7 7 m 8 8 m 9 9 m 10 10 m 72 72 m 216 72 l S",
       "HorzLine 5996 6005 600 1801"},
      {"72 72 m 72 72 m h S", "Graphic unseen"},
      // What the clip leaves of them.
      {"0 90 612 100 re W n 72 72 144 36 re f", "GraphicRect 5700 5850 600 1802"},
      {"0 300 612 100 re W n 72 72 144 36 re f", "GraphicRect unseen"},
      {"72 72 m 216 72 l 150 300 l W n 72 72 144 36 re f", "Graphic 5700 6000 600 1800"},
      {"0 0 100 100 re 50 50 100 100 re W n 72 72 144 36 re f", "Graphic 5700 6000 600 1250"},
  };
  for (const auto& c : cases) EXPECT_EQ(shown(c.content), c.expected) << c.content;
}

// 2 inches from the left, 1 from the top, 2 wide and half an inch high: on the page as it lies in the file.
TEST(Graphics, StandWhereATurnedOrLargePageShowsThem) {
  const struct {
    int width, height, turn;
    const char* expected;
  } cases[] = {
      {612, 792, 0, "GraphicRect 600 902 1200 2402"},
      {612, 792, 90, "GraphicRect 1200 2402 5700 6002"},
      {612, 792, 180, "GraphicRect 5700 6002 2700 3902"},
      {612, 792, 270, "GraphicRect 2700 3902 600 902"},
      {7300, 792, 0, "GraphicRect 150 227 300 602"},
      {7300, 792, 90, "GraphicRect 300 602 1425 1502"},
      {7300, 792, 180, "GraphicRect 1425 1502 14608 14910"},
      {7300, 792, 270, "GraphicRect 14608 14910 150 227"},
  };
  for (const auto& c : cases) {
    ImportPage page(
        pageShowing("144 684 144 36 re f", "/Rotate " + std::to_string(c.turn), {}, c.width, c.height));
    EXPECT_EQ(shown(page.object(0).get()), c.expected) << c.width << " turned by " << c.turn;
  }
}

}  // namespace
