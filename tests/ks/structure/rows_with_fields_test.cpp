/*
 * Checks that JoinRowsWithFields uses the form fields between texts to decide whether the texts
 * belong to the same rows. Both helpers build a page from text lines and Annot fields, make one
 * block per region and let the step shrink that list. The number of blocks left shows what was
 * joined. Positions matter throughout: a text joins when it follows a field in its row, not merely
 * because it stands at the same height.
 */
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "ks/common/tree_tools.h"
#include "ks/structure/order/steps.h"
#include "tests/model/page_text.h"

namespace {

/// How many blocks are left of a form and the texts beside it. A field stands behind the first two rows.
size_t BlocksWith(const std::vector<std::string>& texts) {
  std::string page =
      "Page"
      "\n  Region @form"
      "\n    TextLine \"Is your partner insured?\" y500..560 x600..1500"
      "\n    TextLine \"What did you do before?\" y600..660 x600..1500"
      "\n    TextLine \"And where was that, if anywhere?\" y700..760 x600..1500";
  // Each entry holds the text lines of one region, already in page notation, and the region is
  // named by its index so that add can find it again.
  for (size_t i = 0; i < texts.size(); ++i) page += "\n  Region @" + std::to_string(i) + texts[i];
  page += "\n  Annot y500..560 x1550..1610 kind=CheckBox\n  Annot y600..660 x1550..2400 kind=TextField";
  TestPage text(page);
  std::vector<zqOrderElem> blocks;
  const auto add = [&](const std::string& name) {
    zqOrderElem& block = blocks.emplace_back();
    block.type = zqTypeRegion;
    block.object = text[name];
    block.rect = block.object->m_visRect;
  };
  add("form");
  for (size_t i = 0; i < texts.size(); ++i) add(std::to_string(i));
  EXPECT_TRUE(JoinRowsWithFields(blocks, *text.root, zqOrderFrame(zqWriteLrTb, zqOrientUpright)));
  // Joining must not lose text: the lines held by the remaining blocks have to be as many as those
  // in the whole tree.
  size_t lines = 0;
  for (const zqOrderElem& block : blocks) lines += zqKids(*block.object, zqTypeTextLine).size();
  EXPECT_EQ(lines, zqCollect(*text.root, zqTypeTextLine).size());
  return blocks.size();
}

}  // namespace

TEST(RowsWithFields, GoOnBehindThem) {
  const std::string yes = "\n    TextLine \"Yes\" y500..560 x1650..1750",
                    place = "\n    TextLine \"Place\" y600..660 x2450..2600";
  // "Yes" starts 40 units behind the check box that ends at 1610, and "Place" 50 behind the text
  // field that ends at 2400. They join the form as two regions or as one.
  EXPECT_EQ(BlocksWith({yes}), 1u);
  EXPECT_EQ(BlocksWith({yes, place}), 1u);
  EXPECT_EQ(BlocksWith({yes + place}), 1u);
  // Without a field between, and one below the other as in a column of its own.
  EXPECT_EQ(BlocksWith({"\n    TextLine \"Notes\" y700..760 x1650..1800"}), 2u);
  // "Name" begins 840 units behind the check box of its row, so it does not follow that field
  // closely as "Yes" does.
  EXPECT_EQ(BlocksWith({"\n    TextLine \"Name\" y500..560 x2450..2600" + place}), 2u);
}

TEST(RowsWithFields, TakeInTheAnswersBelowEachOther) {
  const auto isJoined = [](const std::string& boxes) {
    TestPage text(
        "Page"
        "\n  Region @questions"
        "\n    TextLine \"Do you swim?\" y500..560 x600..1000"
        "\n    TextLine \"Would your partner or\" y660..720 x600..1300"
        "\n    TextLine \"a friend come along?\" y760..820 x600..1250"
        "\n  Region @answers"
        "\n    TextLine \"Yes\" y500..560 x1700..1800"
        "\n    TextLine \"No\" y500..560 x2100..2180"
        "\n    TextLine \"Yes\" y710..770 x1700..1800"
        "\n    TextLine \"No\" y710..770 x2100..2180" +
        boxes);
    // The step is expected to succeed in every case here; whether it joined the two shows in the
    // size alone.
    std::vector<zqOrderElem> blocks(2);
    for (size_t i = 0; i < blocks.size(); ++i) {
      blocks[i].type = zqTypeRegion;
      blocks[i].object = text[i == 0 ? "questions" : "answers"];
      blocks[i].rect = blocks[i].object->m_visRect;
    }
    EXPECT_TRUE(JoinRowsWithFields(blocks, *text.root, zqOrderFrame(zqWriteLrTb, zqOrientUpright)));
    return blocks.size() == 1;
  };
  // The boxes in first stand before each "Yes", those in second before each "No", and before puts
  // one in front of the first question. The lower answers at y710..770 lie halfway between the two
  // lines of their question, y660..720 and y760..820, so they match the question as a whole and
  // neither line alone.
  const std::string
      first = "\n  Annot y500..560 x1600..1660 kind=CheckBox\n  Annot y710..770 x1600..1660 kind=CheckBox",
      second = "\n  Annot y500..560 x2000..2060 kind=CheckBox\n  Annot y710..770 x2000..2060 kind=CheckBox",
      before = "\n  Annot y500..560 x500..560 kind=CheckBox";
  EXPECT_TRUE(isJoined(first + second));
  // A list of things to tick beside a text, and beside another list.
  EXPECT_FALSE(isJoined(first));
  EXPECT_FALSE(isJoined(first + second + before));
}
