#include "ks/structure/order/steps.h"

#include <gtest/gtest.h>

#include <sstream>

#include "tests/model/page_text.h"

namespace {

/// The names of the blocks, which are given as "NAME TOP BOTTOM LEFT RIGHT" in the order that they were read
/// in; each holds a line of text every 100 units, but "P" is a picture, and "T1" a table.
std::string Read(const std::string& blocks, const std::vector<int32_t>& divides = {}) {
  std::string page = "Page";
  std::vector<std::string> names;
  std::istringstream in(blocks);
  int32_t top, bottom, left, right;
  for (std::string name; in >> name >> top >> bottom >> left >> right; names.push_back(name)) {
    const auto place = [&](int32_t from, int32_t to) {
      return " y" + std::to_string(from) + ".." + std::to_string(to) + " x" + std::to_string(left) + ".." +
             std::to_string(right);
    };
    page += (name == "P"      ? "\n  Figure"
             : name[0] == 'T' ? "\n  Table"
                              : "\n  Region") +
            place(top, bottom) + " @" + name;
    for (int32_t y = top; y < bottom; y += 100) page += "\n    TextLine \"Text.\"" + place(y, y + 80);
  }
  TestPage text(page);
  std::vector<zqCSO*> order;
  for (const std::string& name : names) order.push_back(text[name]);
  ReadInBestOrder(order, {}, divides, *text.root, zqOrderFrame(zqWriteLrTb, zqOrientUpright));
  std::string read;
  for (const zqCSO* block : order) {
    for (const std::string& name : names) {
      if (text[name] == block) read += (read.empty() ? "" : " ") + name;
    }
  }
  return read;
}

}  // namespace

TEST(WholeOrder, AColumnIsNotLeftForTheOneBesideIt) {
  const std::string above = "A 500 1080 600 2400  B 1200 2000 600 2400  R 500 2050 2700 4500 ";
  // What is below goes on both, with no more white than there is in the columns.
  EXPECT_EQ(Read(above + "C 2120 2600 600 2400  D 2700 3300 600 2400  S 2300 3300 2700 4500"), "A B C D R S");
  // A picture in the other column may stand nearer than its text.
  EXPECT_EQ(Read("A 500 1080 600 2400  B 1200 2000 600 2400  P 500 900 2420 3000  R 1000 2050 2700 4500 "
                 "C 2120 2600 600 2400"),
            "A B C P R");
  EXPECT_EQ(Read(above + "C 2400 2900 600 2400"), "A B R C");          // behind more white
  EXPECT_EQ(Read(above + "C 2120 2600 600 2400", {2090}), "A B R C");  // where the columns end
  EXPECT_EQ(Read(above + "C 2120 2600 600 3000"), "A B R C");          // below both
  EXPECT_EQ(Read(above + "C 2120 2600 600 2400  S 2120 2600 2700 4500"), "A B R C S");  // in rows
  // A remark of few lines stays with the text beside it, and labels stay with theirs.
  EXPECT_EQ(Read("A 500 1080 600 2400  R 500 780 2700 4500  B 1080 2000 600 2400"), "A R B");
  EXPECT_EQ(Read("A 900 980 600 1000  R 500 1380 1200 4500  B 1380 1460 600 1000"), "A R B");
  EXPECT_EQ(Read("A 500 580 600 1000  B 900 980 600 1000  R 500 1380 1200 4500  C 1420 1500 600 1000"),
            "A B R C");
}

TEST(WholeOrder, WhatIsSaidOfATableIsReadBehindIt) {
  const std::string tables = "T1 500 1600 600 2400  T2 500 2600 2700 4500  ";
  EXPECT_EQ(Read(tables + "A 1690 1780 600 2400"), "T1 A T2");
  EXPECT_EQ(Read(tables + "A 2690 2780 600 2400"), "T1 T2 A");
}

// Wherever the title stands in that order, which other steps see to.
TEST(WholeOrder, APictureBelowColumnsIsToldAfterTheLastOfThem) {
  const std::string read =
      Read("L 500 2080 600 2400  R 540 2020 2700 4500  P 2200 2900 600 4500  H 200 280 600 4500");
  EXPECT_NE(read.find("L R P"), std::string::npos) << read;
}

// Its shadow may reach into the text beside it.
TEST(WholeOrder, APictureThatTouchesTheNextColumnIsToldAtTheEndOfItsOwn) {
  EXPECT_EQ(Read("P 2200 2900 400 2740  L 500 2080 600 2400  R 540 2900 2700 4500"), "L P R");
  EXPECT_EQ(Read("P 2200 2900 400 3400  L 500 2080 600 2400  R 540 2900 2700 4500"), "P L R");  // under both
}
