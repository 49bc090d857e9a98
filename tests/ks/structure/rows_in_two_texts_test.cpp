/*
 * Checks when JoinRows makes one text of two columns set side by side, such as labels with their
 * values, and when it leaves them apart. A helper writes both columns as a page description, gives
 * the lines serial numbers that alternate between left and right, and passes one block per region
 * to the step. The tests then judge by the number of blocks left: one means that everything was
 * joined. Short keys with values must join, while prose, code, addresses and a poem beside its
 * translation must not.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <vector>

#include "ks/common/tree_tools.h"
#include "ks/structure/order/steps.h"
#include "model/text_line.h"
#include "tests/model/page_text.h"

namespace {

// Lines with the same index in two columns stand at the same height, so the index is the row.
struct Column {
  std::vector<std::string> lines;
  std::string font = "Serif";
};

/// How many texts are left of two side by side, which the file writes line by line. An empty line in the
/// second begins another one below it.
size_t TextsAfterJoining(const Column& left, const Column& right) {
  constexpr int kLetter = 36, kStep = 100, kLeft = 600, kRight = 2400;  // units
  std::string page = "Page";
  size_t regions = 0;
  const auto add = [&](const Column& column, int start, uint32_t first) {
    // The count runs on over both calls, so region names stay unique and later serve as indices
    // into the blocks.
    page += "\n  Region @" + std::to_string(regions++);
    for (size_t i = 0; i < column.lines.size(); ++i) {
      const std::string& text = column.lines[i];
      // "Owner" as the first left line gets y500..560 x600..780, five letters of 36 units each. An
      // empty line still uses up its row, so what follows it stays level with the other column.
      const int top = 500 + kStep * static_cast<int>(i), length = kLetter * static_cast<int>(text.size());
      if (text.empty()) {
        page += "\n  Region @" + std::to_string(regions++);
        continue;
      }
      page += "\n    TextLine @line" + std::to_string(first + 2 * i) + " \"" + text + "\" y" +
              std::to_string(top) + ".." + std::to_string(top + 60) + " x" + std::to_string(start) + ".." +
              std::to_string(start + length) + " size=10 font=" + column.font;
    }
  };
  add(left, kLeft, 0);
  add(right, kRight, 1);
  TestPage text(page);
  // Left lines have even numbers and right lines odd ones, so rising serials run row by row: left
  // 0, right 1, left 2. Numbers without a line, from an empty string or a shorter column, are
  // skipped. The blank after the number keeps "@line1" from matching "@line10".
  for (size_t i = 0; i < 2 * std::max(left.lines.size(), right.lines.size()); ++i)
    if (page.find("@line" + std::to_string(i) + " ") != page.npos)
      text["line" + std::to_string(i)]->m_serial = 1000 + static_cast<uint32_t>(i);
  std::vector<zqOrderElem> blocks(regions);
  for (size_t i = 0; i < regions; ++i) {
    blocks[i].type = zqTypeRegion;
    blocks[i].object = text[std::to_string(i)];
    blocks[i].rect = blocks[i].object->m_visRect;
  }
  // True is expected also where nothing may be joined, so the result says nothing about joining;
  // the size of blocks does.
  EXPECT_TRUE(JoinRows(blocks, zqOrderFrame(zqWriteLrTb, zqOrientUpright)));
  return blocks.size();
}
bool AreJoined(const Column& left, const Column& right) { return TextsAfterJoining(left, right) == 1; }

}  // namespace

TEST(RowsInTwoTexts, AreJoined) {
  const Column does{
      {"opens a file", "closes all of them", "prints the page", "ends the program", "saves it"}};
  EXPECT_TRUE(AreJoined({{"open", "close", "print", "quit", "save"}, "Mono"}, does));
  EXPECT_TRUE(AreJoined({{"Owner", "Harbour", "Length", "Year", "Colour"}},
                        {{"Anna Berg", "Oakham", "12 m", "1987", "blue"}}));
}

TEST(RowsInTwoTexts, AreNoTextBesideAnother) {
  const Column remark{{"Please bring your own cup, and", "a warm coat. Those who cannot",
                       "walk so far stay in the hall,", "where films are shown. Children",
                       "under ten need somebody there.", "We hope to see many of you."}};
  const Column news{{"The council met on Monday. It", "spoke of the bridge, which was",
                     "closed in May. Its piers are", "worn and must be made anew",
                     "before the winter. Work begins", "in June."}};
  const Column hours{
      {"08:00 Bus", "08:45 Arrival", "09:00 Welcome", "11:00 Walk", "12:30 Lunch", "17:00 End"}};
  const Column program{
      {"int sum = 0;", "for (int v : values)", "sum += v;", "if (sum > 9)", "return 1;", "return 0;"},
      "Mono"};
  const Column days{{"Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"}};
  // Each pair is tried both ways round, as the answer must not depend on which text stands on the
  // left.
  for (const Column& other : {news, hours, days, program}) {
    EXPECT_FALSE(AreJoined(other, remark)) << other.lines.front();
    EXPECT_FALSE(AreJoined(remark, other)) << other.lines.front();
  }
  EXPECT_FALSE(AreJoined(
      {{"Mill Lane Boats", "Mill Lane 12", "Oakham LE15 7AB", "Phone 01572 755555", "Open all day"}},
      {{"Town Library", "Church Street 3", "Oakham LE15 6HT", "Phone 01572 733333", "Open at ten"}}));
  EXPECT_FALSE(AreJoined(
      {{"Das Wasser steigt", "und niemand sieht es", "am Rand der Stadt", "wo wir spielten", "und blieben"}},
      {{"The water rises", "and nobody sees it", "at the edge of town", "where we played", "and stayed"}}));
}

TEST(RowsInTwoTexts, EndAboveTwoColumns) {
  const Column left{{"Owner", "Harbour", "Length", "Year", "Colour", "Sails", "The council met on Monday and",
                     "spoke of the bridge, which was", "closed in May, as its piers are",
                     "worn and must be made anew"}};
  const Column right{{"Anna Berg", "Oakham", "12 m", "1987", "blue", "", "In the library a new room was",
                      "opened for children who come", "after school, and for those who",
                      "teach them how to read"}};
  // The empty line beside "Sails" splits the right column, so three blocks go in, and two must be
  // left: the upper rows join, but the prose below must not be drawn in as well.
  EXPECT_EQ(TextsAfterJoining(left, right), 2u);
}
