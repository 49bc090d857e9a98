/*
 * Tests how columns are found, first step by step and then on whole pages. The tests of single
 * steps build profiles, separators and region records by hand and call one function with them, so
 * their numbers can be followed on paper. The whole pages are written as text, turned and put in
 * different orders of writing, then sent through finding and ordering of regions. What comes out
 * is reduced to a few letters per region, which shows both the grouping and the reading order.
 */
#include <gtest/gtest.h>

#include <sstream>

#include "ks/cleanup/ruling_lines/beam.h"
#include "ks/regions/columns/column_numbers.h"
#include "ks/regions/columns/column_set.h"
#include "ks/regions/columns/separators/profile_separators.h"
#include "ks/regions/columns/separators/separator_geometry.h"
#include "ks/regions/columns/separators/trim_separators.h"
#include "ks/regions/find_regions.h"
#include "ks/regions/graphics/graphic_element.h"
#include "ks/regions/page_setup.h"
#include "ks/regions/region_candidate.h"
#include "ks/structure/order/order_regions.h"
#include "model/container.h"
#include "model/obj_iter.h"
#include "run/session.h"
#include "tests/model/page_text.h"

namespace {

// --- Profiles

struct Stack {
  // So many lines cover the places between from and to.
  int32_t from, to, lines;
};

zqHistogram ProfileOf(const std::vector<Stack>& stacks) {
  zqHistogram profile;
  for (const Stack& s : stacks) profile.AddSegm({s.from, s.to}, s.lines);
  return profile;
}

// The rule is 2 wide; zqRect takes its rows before its columns.
zqBeam VerticalRule(int32_t x, zqSegm rows) {
  zqBeam rule;
  rule.rect = zqRect(rows.start, rows.end, x, x + 2);
  rule.vertical = true;
  return rule;
}

TEST(ProfileSeparators, ValleysThatAreGuttersBecomeSeparators) {
  // Gutters are the expected positions. The same white of 2400 to 2402 counts for nothing by
  // itself and becomes a gutter once a rule stands in it. The white of 20 between line numbers and
  // text gives none either, and a page number at 2500 does not split the gutter around it.
  const struct {
    const char* what;
    std::vector<Stack> stacks;
    std::vector<zqSegm> gutters;
    int32_t rule = 0;
  } cases[] = {
      {"two columns", {{600, 2400, 40}, {2700, 4500, 40}}, {{2400, 2700}}},
      {"a title across them", {{600, 2400, 40}, {2700, 4500, 40}, {600, 4500, 2}}, {{2400, 2700}}},
      {"a dent at the foot of a column", {{600, 1000, 6}, {1000, 1100, 5}, {1100, 4500, 17}}, {}},
      {"a page number in the gutter", {{600, 2400, 40}, {2500, 2600, 1}, {2700, 4500, 40}}, {{2400, 2700}}},
      {"a hair of white beside two lines", {{600, 2400, 2}, {2402, 4500, 30}}, {}},
      {"a rule in that hair", {{600, 2400, 2}, {2402, 4500, 30}}, {{2400, 2402}}, 2400},
      {"line numbers at the side", {{600, 640, 2}, {660, 2400, 50}, {2700, 4500, 50}}, {{2400, 2700}}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // A case without a rule gets one at 0, left of the text that starts at 600, and the flag in
    // the setting below is then off.
    zqBeam rule = VerticalRule(c.rule, {600, 6000});
    zqList rules;
    // The rule lives on the stack, so the list must not delete it.
    rules.Append(0, nullptr, &rule, zqNotOwned);
    const zqProfileSetting setting{40, 80, &rules, false, c.rule != 0, zqRect(600, 6000, 600, 4500)};
    zqHistogram profile = ProfileOf(c.stacks);
    std::vector<zqColSepar> separators;
    MakePageSeparators(setting, profile, true, separators);
    std::vector<zqSegm> gutters;
    for (const zqColSepar& s : separators) gutters.push_back(s.position);
    EXPECT_EQ(gutters, c.gutters);
  }
}

// The peaks of 20 and 12 give the sides 75 and 54. Their mean would be 64.5, but the separator
// gets 59, nearer to the weaker side. Agreement of the flows moves only this total: 50 raises it
// to 79, -50 lowers it to 30, and the sides stay as they are.
TEST(ProfileSeparators, TheWeakerSideCountsMostAndFlowsMoveTheScore) {
  zqColSepar s;
  s.peakBefore = 20;
  s.peakAfter = 12;
  for (const auto& [agreement, confidence] : {std::pair(0, 59), {50, 79}, {-50, 30}}) {
    s.flowAgreement = agreement;
    EvaluateOneMinBasedSeparator(s, 20);
    EXPECT_EQ(std::pair(s.confBefore, s.confAfter), std::pair(75, 54));
    EXPECT_EQ(s.confidence, confidence);
  }
}

TEST(ColumnSet, ANarrowColumnJoinsItsNearerNeighbourButNotAcrossARule) {
  const zqRect bounds(600, 6000, 600, 4500);
  // The middle column is 60 wide, with a gap of 300 on its left and of 100 on its right. It
  // therefore joins the right one: the gap from 2300 to 2600 remains, and the profile is filled at
  // 2700, where it was empty.
  const zqHistogram profile = ProfileOf({{600, 2300, 40}, {2600, 2660, 10}, {2760, 4500, 40}});
  columnSet bullets(profile, bounds, zqAxes());
  EXPECT_TRUE(bullets.ValidateColumns(bounds, nullptr));
  ASSERT_EQ(bullets.GapCount(), 1u);
  EXPECT_EQ(bullets.Gap(0), zqSegm(2300, 2600));
  EXPECT_EQ(bullets.Profile().GetHistValue(2700), 1);

  // This rule stands in the narrower gap, from 2700 to 2702, so the column has to join its left
  // neighbour though that is farther away, and the gap with the rule remains.
  zqBeam rule = VerticalRule(2700, {600, 3000});
  zqList rules;
  rules.Append(0, nullptr, &rule, zqNotOwned);
  columnSet numbers(profile, bounds, zqAxes());
  numbers.ValidateColumns(bounds, &rules);
  ASSERT_EQ(numbers.GapCount(), 1u);
  EXPECT_EQ(numbers.Gap(0), zqSegm(2660, 2760));
}

TEST(SeparatorGeometry, WidthsOfColumnsSpeakForTheirSeparators) {
  TestPage tree;
  zqFindRegions source(0, 0);
  zqRegionPage page(source, tree.root.get());
  page.pageOrientation = page.pageWritingMode = 0;
  page.pageRect = zqRect(0, 6600, 0, 5100);
  page.textRect = zqRect(600, 6000, 600, 4600);
  const auto at = [](std::vector<int32_t> places) {
    std::vector<zqColSepar> separators;
    // Each separator is 100 wide. emplace_back returns the new element, which gets its confidence
    // in the same statement.
    for (const int32_t x : places)
      separators.emplace_back(true, zqSegm(x, x + 100), zqSegm()).baseConfidence = 80;
    return separators;
  };
  const auto adjustments = [](const std::vector<zqColSepar>& separators) {
    std::vector<int32_t> all;
    for (const zqColSepar& s : separators) all.push_back(s.positionAdjust);
    return all;
  };
  bool reeval;
  // The first separator is centred at 2600, the middle of a text from 600 to 4600, and gains 40.
  // The second leaves a column of only 500 at the right and loses 50.
  auto halves = at({2550, 4000});
  EXPECT_EQ(TestSeparatorsForWST(page, halves, nullptr, reeval), 0);
  EXPECT_EQ(adjustments(halves), std::vector({40, -50}));

  // Nine separators at steps of 400 leave columns of 300, the last one of 400, which scores the
  // full 100 as a table.
  auto table = at({900, 1300, 1700, 2100, 2500, 2900, 3300, 3700, 4100});
  EXPECT_EQ(TestSeparatorsForWST(page, table, nullptr, reeval), 100);
  EXPECT_FALSE(EvaluateWSTSeparators(table, 100));
  // The score alone does not condemn the separators. Once a single one has a valley of 1 they are
  // turned down together, and all nine get -80.
  table[3].valley = 1;
  EXPECT_TRUE(EvaluateWSTSeparators(table, 100));
  EXPECT_EQ(adjustments(table), std::vector<int32_t>(9, -80));

  // A strip of 300 at the left, then two columns of 1750 each: this is the shape of notes beside a
  // text, and both separators gain.
  auto notes = at({900, 2750});
  EXPECT_TRUE(LookForSeparatedMarginalText(page, notes, page.textRect));
  EXPECT_EQ(adjustments(notes), std::vector({70, 60}));
}

/// An upright page whose records the test fills in.
struct PageOfRecords : testing::Test {
  PageOfRecords() {
    InitPage(page);
    // Set after InitPage, so that these values are the ones that stand.
    page.pageOrientation = page.pageWritingMode = 0;
    page.minLineSize = 100;
  }
  // The list owns the region, and the reference stays good while the region is in it. Column -1
  // stands for a region that has no number yet.
  zqRegCandidate& Region(const zqRect& rect, int32_t column) {
    auto* region = new zqRegCandidate;
    region->complex.Set(rect);
    region->columnNumb = column;
    page.regionList->Append(0, nullptr, region, zqOwned);
    return *region;
  }

  TestPage tree;
  zqFindRegions source{0, 0};
  // Built from source and tree, so it has to be declared after both.
  zqRegionPage page{source, tree.root.get()};
};

TEST_F(PageOfRecords, APictureAcrossAGutterCutsItsSeparator) {
  zqRegCandidate& text = Region({600, 6000, 600, 4500}, -1);
  text.minThickness = text.minFontHeight = 100;
  // The list owns the picture; the cases below move this same object about.
  auto* picture = new zqGraphicElem;
  picture->grType = zqGrImage;
  picture->componentCount = 1;
  page.graphicList->Append(0, nullptr, picture, zqOwned);
  // The gutter runs from 2400 to 2700 over the rows 600 to 6000. A picture has to cover its whole
  // width to cut it: one that ends at 2600 leaves it whole. Pieces of 400 above or below a picture
  // are dropped, so a picture over the rows 1000 to 5600 leaves nothing.
  const struct {
    const char* what;
    zqRect picture;
    std::vector<zqSegm> pieces;
  } cases[] = {
      {"in the middle", {2500, 3500, 1500, 3600}, {{600, 2500}, {3500, 6000}}},
      {"near the top", {1000, 3500, 1500, 3600}, {{3500, 6000}}},
      {"nearly all along", {1000, 5600, 1500, 3600}, {}},
      {"only reaching into it", {2500, 3500, 600, 2600}, {{600, 6000}}},
  };
  for (const auto& c : cases) {
    picture->rect = c.picture;
    // Filled anew for each case, since the call changes the list.
    page.internalSeparators = {zqColSepar(true, {2400, 2700}, {600, 6000})};
    CutSeparatorsByGraphics(page, text);
    std::vector<zqSegm> pieces;
    for (const zqColSepar& s : page.internalSeparators) pieces.push_back(s.extent);
    EXPECT_EQ(pieces, c.pieces) << c.what;
  }
}

TEST_F(PageOfRecords, WhatStandsInAGapOfAColumnJoinsItOrSplitsIt) {
  const zqRegCandidate &upper = Region({600, 2000, 600, 2400}, 0),
                       &lower = Region({4000, 6000, 600, 2400}, 0);
  // The region lies between two of column 0 and has no number itself, so it takes theirs.
  zqRegCandidate& between = Region({2500, 3500, 600, 2400}, -1);
  const auto numbers = [&] { return std::vector({upper.columnNumb, between.columnNumb, lower.columnNumb}); };
  page.nextColumnNumber = 2;
  EXPECT_EQ(CorrectColumnsNumbers(page), 1);
  EXPECT_EQ(numbers(), std::vector({0, 0, 0}));

  // With a number of its own the region breaks column 0 in two. The lower part gets the next free
  // number, 2, and the counter moves on to 3.
  between.columnNumb = 1;
  EXPECT_EQ(CorrectColumnsNumbers(page), 1);
  EXPECT_EQ(numbers(), std::vector({0, 1, 2}));
  EXPECT_EQ(page.nextColumnNumber, 3);
}

// --- Whole pages

/// Lines of one text, 120 apart, on an upright square page.
struct Block {
  const char* text;
  int32_t left, right, top, rows;
};

struct Layout {
  const char* what;
  std::vector<Block> blocks;
  const char* regions;  ///< in reading order, each as the first letters of its lines without repeats
};

/// rowByRow writes the lines as a line printer would, across all blocks.
std::string PageOf(const std::vector<Block>& blocks, int32_t quarterTurns, bool rowByRow) {
  constexpr int32_t kSide = 6600;
  std::vector<std::pair<zqRect, const char*>> lines;
  for (const Block& b : blocks) {
    // Lines are 100 high and start every 120, which leaves 20 of white between them.
    for (int32_t y = b.top; y < b.top + 120 * b.rows; y += 120)
      lines.emplace_back(zqRect(y, y + 100, b.left, b.right), b.text);
  }
  if (rowByRow) std::sort(lines.begin(), lines.end());
  std::ostringstream page;
  page << "Page y0.." << kSide << " x0.." << kSide << "\n";
  for (auto [r, text] : lines) {
    // One quarter turn anticlockwise: what was at the right comes to the top. A line at
    // y1200..1300 x600..6000 becomes y600..6000 x1200..1300. As the page is square, the same side
    // serves for every turn.
    for (int32_t i = 0; i < quarterTurns; ++i) r = zqRect(kSide - r.right, kSide - r.left, r.top, r.bottom);
    page << "  TextLine \"" << text << " and more\" y" << r.top << ".." << r.bottom << " x" << r.left << ".."
         << r.right << " angle=" << (quarterTurns == 3 ? -90 : 90 * quarterTurns) << "\n";
  }
  return page.str();
}

std::string RegionsOf(const std::string& text) {
  TestPage page(text);
  // Ordering works on the regions that the first call has put into the tree, so the two cannot
  // change places. EXPECT is used because ASSERT needs a function that returns void.
  EXPECT_TRUE(zqFindRegions(0, 0).Process(page.root.get()));
  EXPECT_TRUE(zqOrderRegions(0, 0).Process(page.root.get()));
  std::string regions;
  for (zqCSO* region = page.root->FirstKid(); region != nullptr; region = region->Next()) {
    std::string texts;
    for (zqCSO* line = region->FirstKid(); line != nullptr; line = line->Next()) {
      zqTmpStr<char> own;
      line->GetTextString(own);
      // Each letter is noted once per region, so a column of 35 lines gives "A", while a table
      // kept in one region gives the letters of its columns in one word.
      if (texts.find(*(own + 0)) == std::string::npos) texts += *(own + 0);
    }
    regions += (regions.empty() ? "" : " ") + texts;
  }
  return regions;
}

// Columns that are to be read one by one appear as separate words. The last layout has eight
// narrow columns with gaps as wide as themselves and must stay one region.
const Layout kLayouts[] = {
    {"one column", {{"A", 600, 6000, 1200, 35}}, "A"},
    {"two columns", {{"A", 600, 3150, 1200, 35}, {"B", 3450, 6000, 1200, 35}}, "A B"},
    {"three columns, the last short",
     {{"A", 600, 2200, 1200, 35}, {"B", 2500, 4100, 1200, 35}, {"C", 4400, 6000, 1200, 20}},
     "A B C"},
    {"an abstract over two columns",
     {{"T", 600, 6000, 1200, 4}, {"A", 600, 3150, 1800, 30}, {"B", 3450, 6000, 1800, 30}},
     "T A B"},
    {"a text across the middle of two columns",
     {{"A", 600, 3150, 1100, 16},
      {"B", 3450, 6000, 1100, 16},
      {"M", 600, 6000, 3200, 2},
      {"C", 600, 3150, 3600, 16},
      {"D", 3450, 6000, 3600, 16}},
     "A B M C D"},
    {"notes beside the text", {{"N", 300, 1100, 1200, 6}, {"A", 1500, 6300, 1200, 35}}, "N A"},
    {"a table without rules",
     {{"A", 600, 900, 1200, 35},
      {"B", 1200, 1500, 1200, 35},
      {"C", 1800, 2100, 1200, 35},
      {"D", 2400, 2700, 1200, 35},
      {"E", 3000, 3300, 1200, 35},
      {"F", 3600, 3900, 1200, 35},
      {"G", 4200, 4500, 1200, 35},
      {"H", 4800, 5100, 1200, 35}},
     "ABCDEFGH"},
};

TEST(Columns, AreReadOneAfterTheOtherHoweverThePageIsWrittenAndTurned) {
  for (const Layout& layout : kLayouts) {
    // Seven layouts, two orders of writing and four turns make 56 pages, and a layout must give
    // the same regions on each of its eight.
    for (const bool rowByRow : {false, true}) {
      for (int32_t turns = 0; turns < 4; ++turns) {
        EXPECT_EQ(RegionsOf(PageOf(layout.blocks, turns, rowByRow)), layout.regions)
            << layout.what << (rowByRow ? ", row by row" : "") << ", turned by " << 90 * turns;
      }
    }
  }
}

}  // namespace
