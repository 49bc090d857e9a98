/*
 * Checks the building blocks of region finding one by one, from line records, candidates and
 * separators to gaps, nested drawings, text flows and the page's environment. Most tests fill a
 * record by hand or from a small page written as text, call one operation and compare numbers that
 * can be worked out from the input. Records point back to the objects of their page and flows to
 * the records, so the page and the vector of lines have to outlive what is built on them.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <map>

#include "foundation/list.h"
#include "ks/regions/candidates.h"
#include "ks/regions/columns/column_separator.h"
#include "ks/regions/columns/page_environment.h"
#include "ks/regions/cuts/complex_embedding.h"
#include "ks/regions/cuts/gap_properties.h"
#include "ks/regions/find_regions.h"
#include "ks/regions/flows/text_flow.h"
#include "ks/regions/region_candidate.h"
#include "ks/regions/region_page.h"
#include "ks/regions/text_line_record.h"
#include "ks/tables/grid/prototype.h"
#include "model/text_line.h"
#include "tests/model/page_text.h"

namespace {

/// Records of a page's text lines, as region finding makes them.
std::vector<zqTxtLn> Records(const TestPage& page, std::initializer_list<const char*> names) {
  std::vector<zqTxtLn> lines;
  for (const char* name : names) {
    zqTxtLn& line = lines.emplace_back();
    // The index equals the place in the vector, and bulletOwner refers to a line by it.
    line.index = static_cast<int32_t>(lines.size()) - 1;
    line.cso = page[name];
    line.orientation = line.writingMode = 0;
  }
  return lines;
}

TEST(TextLineRecord, BulletStandsWithItsLine) {
  const TestPage page(R"(
Page
  TextLine "1" y100..140 x50..60 @bullet
  TextLine "Text" y100..140 x70..500 @line)");
  std::vector<zqTxtLn> lines = Records(page, {"bullet", "line"});
  lines[1].AddCharBullet(lines[0]);
  EXPECT_EQ(lines[0].bulletOwner, 1);
  EXPECT_EQ(lines[1].CombinedFrame(), zqRect(100, 140, 50, 500));
  // A quarter of the line with its bullet, but only a twentieth of the text.
  zqTxtLnSelector left;
  left.rectToCheck = zqRect(0, 200, 0, 100);
  // The mode is the least share in percent that must lie in the rectangle. With its bullet the
  // line runs from 50 to 500 and has 50 of 450 units left of 100, about 11 percent; alone it has
  // 30 of 430, about 7 percent. Eight lies between the two.
  left.checkMode = 8;
  EXPECT_TRUE(lines[1].SelectIt(left));
  left.ownRecordOnly = true;
  EXPECT_FALSE(lines[1].SelectIt(left));
}

TEST(TextLineRecord, BulletGoesWithItsLineWhateverTheirOrder) {
  const TestPage page(R"(
Page
  TextLine "1" y100..140 x50..60 @first
  TextLine "Text" y100..140 x70..500 @line
  TextLine "a" y100..140 x510..520 @last)");
  zqFindRegions source(0, 0);
  zqRegionPage record(source, page.root.get());
  record.lines = Records(page, {"first", "line", "last"});
  // Lines in a figure are refused unless the selector names that figure, so both get the same
  // number.
  for (zqTxtLn& line : record.lines) line.figureNumb = 3;
  // One bullet stands before its owner in the vector and one after it, so an answer that depends
  // on the order of the records would show.
  record.lines[0].bulletOwner = record.lines[2].bulletOwner = 1;
  zqTxtLnSelector inFigure;
  inFigure.figureNumb = 3;
  EXPECT_EQ(AttachTextLinesToReg(record, 7, inFigure), 3);
  for (const zqTxtLn& line : record.lines) EXPECT_EQ(line.regionNumb, 7) << line.index;
}

TEST(TextLineRecord, SelectorTakesWhatNobodyElseHas) {
  const TestPage page(R"(
Page
  TextLine "Text" y100..200 x70..500 @line)");
  // The line reaches from 100 to 200 with its baseline at 180. A rectangle from 185 meets
  // descenders only and does not count as a touch, while one from 170 does.
  page.Get<zqTextLine>("line").m_baseline = 180;
  // Serves as the pattern for all cases; the loop changes a copy, so nothing carries over from one
  // case to the next.
  const zqTxtLn plain = Records(page, {"line"})[0];
  const struct {
    const char* what;
    void (*line)(zqTxtLn&);
    void (*selector)(zqTxtLnSelector&);
    // Zero is a real table number, as the case "in a table" shows. In "half outside" 215 of the
    // line's 430 units lie left of 285, which is 50 percent and short of the 60 asked for.
    bool picked;
  } cases[] = {
      {"any line", [](zqTxtLn&) {}, [](zqTxtLnSelector&) {}, true},
      {"in a region", [](zqTxtLn& l) { l.regionNumb = 3; }, [](zqTxtLnSelector&) {}, true},
      {"in a figure", [](zqTxtLn& l) { l.figureNumb = 3; }, [](zqTxtLnSelector&) {}, false},
      {"in this figure", [](zqTxtLn& l) { l.figureNumb = 3; }, [](zqTxtLnSelector& s) { s.figureNumb = 3; },
       true},
      {"in a table", [](zqTxtLn& l) { l.tableNumb = 0; }, [](zqTxtLnSelector&) {}, false},
      {"in a table object", [](zqTxtLn& l) { l.containerCSO = l.cso; }, [](zqTxtLnSelector&) {}, false},
      {"a stamp", [](zqTxtLn& l) { l.stampLayer = true; }, [](zqTxtLnSelector&) {}, false},
      {"stamps too", [](zqTxtLn& l) { l.stampLayer = true; },
       [](zqTxtLnSelector& s) { s.includeStampLines = true; }, true},
      {"no region's", [](zqTxtLn& l) { l.regionNumb = 3; },
       [](zqTxtLnSelector& s) { s.skipRegionLines = true; }, false},
      {"this region's", [](zqTxtLn& l) { l.regionNumb = 3; },
       [](zqTxtLnSelector& s) { s.skipRegionLines = true, s.regionNumb = 3; }, true},
      {"turned by its frame", [](zqTxtLn& l) { l.frameOrientation = 1; },
       [](zqTxtLnSelector& s) { s.orientation = 0; }, false},
      // Below the baseline there are descenders only.
      {"touched from below", [](zqTxtLn&) {},
       [](zqTxtLnSelector& s) { s.checkMode = 0, s.rectToCheck = zqRect(185, 300, 0, 600); }, false},
      {"touched", [](zqTxtLn&) {},
       [](zqTxtLnSelector& s) { s.checkMode = 0, s.rectToCheck = zqRect(170, 300, 0, 600); }, true},
      {"half outside", [](zqTxtLn&) {},
       [](zqTxtLnSelector& s) { s.checkMode = 60, s.rectToCheck = zqRect(0, 300, 0, 285); }, false},
  };
  for (const auto& c : cases) {
    zqTxtLn line = plain;
    zqTxtLnSelector selector;
    c.line(line);
    c.selector(selector);
    EXPECT_EQ(line.SelectIt(selector), c.picked) << c.what;
  }
}

TEST(RegionCandidate, RectanglesInReadingCoordinates) {
  const zqRect rect(100, 200, 50, 150), page(0, 1000, 0, 800);
  // The page is 1000 high and 800 wide. Mode 1 takes the columns 50 to 150 as rows and counts the
  // old rows from the bottom, 1000 - 200 = 800 to 1000 - 100 = 900. Mode 2 turns both axes round,
  // so the columns become 800 - 150 = 650 to 800 - 50 = 750. Modes 4 and 6 mirror a single axis,
  // and mode 5 only swaps the two.
  const zqRect expected[] = {{100, 200, 50, 150},  {50, 150, 800, 900},  {800, 900, 650, 750},
                             {650, 750, 100, 200}, {100, 200, 650, 750}, {50, 150, 100, 200},
                             {800, 900, 50, 150},  {650, 750, 800, 900}};
  for (int32_t mode = 0; mode < 8; ++mode) {
    zqRect out;
    zqRegCandidate::EffRect(rect, page, mode, out);
    EXPECT_EQ(out, expected[mode]) << mode;
  }
}

TEST(RegionCandidate, FormConfidenceCountsTablesInside) {
  zqRegCandidate candidate;
  candidate.complex = zqRect(0, 100, 0, 100);
  zqTblPrototype inside({5, 25, 5, 121}), mostlyOutside({0, 100, 0, 100}), noForm({0, 50, 0, 50});
  inside.innerRect = {10, 20, 10, 20};  // only the border reaches beyond
  mostlyOutside.innerRect = {0, 100, 21, 121};
  noForm.innerRect = noForm.outerRect;
  inside.formConfidence = mostlyOutside.formConfidence = 90;
  zqList tables;
  // The tables live on the stack, so the list must not own them: deleting them would free memory
  // that never came from the heap.
  for (zqTblPrototype* table : {&inside, &mostlyOutside, &noForm})
    tables.Append(0, nullptr, table, zqNotOwned);
  // No list of tables is a valid input and gives no confidence.
  EXPECT_EQ(candidate.CalculateTableFormConfidence(nullptr), 0);
  // The table without a form lies wholly within the region, yet it does not pull the result below
  // 90.
  EXPECT_EQ(candidate.CalculateTableFormConfidence(&tables), 90);
}

TEST(ColumnSeparator, PlaceMovesConfidence) {
  zqColSepar separator;
  separator.position = {10, 20};
  separator.extent = {100, 900};
  separator.vertical = false;
  // For a horizontal separator the position gives the rows and the extent the columns.
  EXPECT_EQ(separator.Rect(), zqRect(10, 20, 100, 900));
  for (const auto& [adjust, confidence] : {std::pair(50, 80), {-100, 0}, {100, 100}, {-50, 30}}) {
    // The base is what the adjustment works on. A positive one closes that share of the distance
    // to 100, so 50 gives 60 + 40 / 2 = 80; a negative one takes that share away, so -50 leaves
    // 30.
    separator.baseConfidence = 60;
    separator.positionAdjust = adjust;
    separator.ReevaluatePosition();
    EXPECT_EQ(separator.confidence, confidence) << adjust;
  }
}

TEST(ColumnSeparator, CorrectedEndsStayWithTheirSeparator) {
  std::vector<zqColSepar> table(3);
  for (int32_t i = 0; i < 3; ++i) table[static_cast<size_t>(i)].position = {30 - 10 * i, 35 - 10 * i};
  table[0].endsCorrected = true;
  // Sorting moves the elements, and the mark travels with the separator at 30 from the first place
  // to the last. The copy assignment further down behaves differently: it brings the position but
  // leaves the target's mark as it was.
  std::sort(table.begin(), table.end(),
            [](const zqColSepar& a, const zqColSepar& b) { return a.position.start < b.position.start; });
  EXPECT_FALSE(table[0].endsCorrected);
  EXPECT_TRUE(table[2].endsCorrected);
  table[2] = table[0];  // takes the place, not the mark
  EXPECT_EQ(table[2].position.start, 10);
  EXPECT_TRUE(table[2].endsCorrected);
}

TEST(GapProperties, CutPriorityWeighsEvidence) {
  const auto priority = [](auto set, bool a = false, bool b = false) {
    // A new gap for each call, so that evidence from one check does not add to the next.
    txtProjProp gap;
    set(gap);
    return gap.CalcCutPriority(nullptr, a, b);
  };
  const auto ruled = [](txtProjProp& g) { g.graphSeparator = 100; };
  // A full separator gives 90. The first flag takes a tenth off, 90 - 9 = 81, and both together
  // take three tenths, 90 - 27 = 63.
  EXPECT_EQ(priority(ruled), 90);
  EXPECT_EQ(priority(ruled, true), 81);
  EXPECT_EQ(priority(ruled, true, true), 63);
  EXPECT_EQ(priority([](txtProjProp& g) { g.graphSeparator = g.figureEdge = 100; }), 99);
  // A blocked gap gets 0 however strong the separator is.
  EXPECT_EQ(priority([](txtProjProp& g) { g.graphSeparator = 100, g.blocked = true; }), 0);
  // A graphic over six rows says more when the text changes there as well.
  EXPECT_EQ(priority([](txtProjProp& g) { g.graphicSpanFrom = 3; }), 28);
  EXPECT_EQ(priority([](txtProjProp& g) { g.graphicSpanFrom = 6; }), 45);
  EXPECT_EQ(priority([](txtProjProp& g) { g.graphicSpanFrom = 6, g.sizeChange = 11; }), 70);
}

TEST(GapProperties, RowsAlikeInAlignment) {
  txtProjProp a, b;
  a.startAlign = a.endAlign = b.startAlign = b.endAlign = 100;
  // Neither result has a starting value, so CompareAlignment must write both, even when nothing
  // differs.
  int32_t same, differ;
  a.CompareAlignment(b, same, differ);
  EXPECT_EQ(std::pair(same, differ), std::pair(50, 0));
  EXPECT_EQ(txtProjProp::SizeDifferRate(10, 20, 20, 75), 54);
  EXPECT_EQ(txtProjProp().ProjPlusGapDiffPercent(txtProjProp()), 0);
}

// A square with a smaller one cut out of its middle, leaving a band of the given width along all
// four sides.
zqComplex Ring(int32_t from, int32_t to, int32_t width) {
  zqComplex ring;
  ring = zqRect(from, to, from, to);
  ring -= zqRect(from + width, to - width, from + width, to - width);
  return ring;
}

TEST(ComplexEmbedding, PartsGoWithTheOutermostRing) {
  zqComplex drawing = Ring(0, 1000, 10);
  drawing += Ring(100, 900, 10);
  drawing += Ring(200, 800, 10);
  drawing += zqRect(0, 50, 2000, 2050);
  zqComplexEmbedding parts;
  ASSERT_EQ(parts.Set(drawing), zqStatusOK);
  ASSERT_EQ(parts.NumbOfBigComp(), 2);
  zqComplex part;
  int32_t count = 0;
  // Keyed by the number of pieces, because the order of the components is not taken for granted:
  // the three nested rings count as one component of three, the small square as one of a single
  // piece.
  std::map<int32_t, zqRect> bounds;  // by the number of pieces
  for (int32_t n = 0; n < 2; ++n) {
    EXPECT_EQ(parts.CopyHereNthComponent(n, part, &count), zqStatusOK);
    bounds[count] = part.BoundRect();
  }
  EXPECT_EQ(bounds[3], zqRect(0, 1000, 0, 1000));
  EXPECT_EQ(bounds[1], zqRect(0, 50, 2000, 2050));
  // Components are counted from 0, so with two of them number 2 is already out of range and is
  // refused.
  EXPECT_EQ(parts.CopyHereNthComponent(2, part, &count), zqStatusRefused);
}

TEST(TextFlows, OverlappingFlowsMerge) {
  const TestPage page(R"(
Page
  TextLine "a" y100..140 x0..500 @a
  TextLine "b" y150..190 x0..500 @b
  TextLine "c" y180..220 x400..900 @c
  TextLine "d" y500..540 x0..500 @d)");
  std::vector<zqTxtLn> lines = Records(page, {"a", "b", "c", "d"});
  zqRegCandidate candidate;
  candidate.commonOrientation = 0;
  for (zqTxtLn& line : lines) line.regCandidate = &candidate;
  flowSet flows;
  // The set works on this array itself: the merge is read back below from lines[2].flowNumb. The
  // vector must not grow while the set is in use.
  flows.Set(lines.data(), 4, &candidate);
  const std::vector<int32_t> members[] = {{0, 1}, {2}, {3}};
  for (int32_t n = 0; n < 3; ++n) {
    zqFlow flow;
    flow.number = n;
    for (const int32_t i : members[n]) flow.AddLine(lines[static_cast<size_t>(i)], i);
    flows.Append(flow);
  }
  bool changed = false;
  flows.Validate(&changed, 5);  // they share ten units, five for each
  EXPECT_FALSE(changed);
  // Line b ends at 190 and c begins at 180, and across they share 400 to 500. A limit of 5
  // tolerates that, a limit of 4 does not, so c joins the flow of a and b.
  flows.Validate(&changed, 4);
  EXPECT_TRUE(changed);
  ASSERT_EQ(flows.Count(), 2);
  EXPECT_EQ(flows.GetElem(0)->lineCount, 3);
  EXPECT_EQ(lines[2].flowNumb, 0);
  EXPECT_EQ(*flows.GetElem(0), zqRect(100, 220, 0, 900));
}

TEST(TextFlows, FlowIsCutWhereAnotherBeginsBesideIt) {
  // A heading over two columns: the left column's flow has it, the right column begins further down.
  const TestPage page(R"(
Page
  TextLine "Heading over both columns" y100..140 x0..900 @h
  TextLine "l" y400..440 x0..400 @l1
  TextLine "l" y450..490 x0..400 @l2
  TextLine "l" y500..540 x0..400 @l3
  TextLine "r" y400..440 x500..900 @r1
  TextLine "r" y450..490 x500..900 @r2
  TextLine "r" y500..540 x500..900 @r3)");
  std::vector<zqTxtLn> lines = Records(page, {"h", "l1", "l2", "l3", "r1", "r2", "r3"});
  zqRegCandidate candidate;
  candidate.commonOrientation = 0;
  for (zqTxtLn& line : lines) line.regCandidate = &candidate;
  flowSet flows;
  flows.Set(lines.data(), 7, &candidate);
  zqFlow left, right;
  // The numbers differ from the places 0 and 1 in the set; a line's flowNumb holds the number and
  // not the place.
  left.number = 10, right.number = 11;
  for (int32_t i = 0; i < 7; ++i) (i < 4 ? left : right).AddLine(lines[static_cast<size_t>(i)], i);
  flows.Append(left);
  flows.Append(right);
  bool split = false;
  EXPECT_EQ(flows.SplitAll(&split), zqStatusOK);
  EXPECT_TRUE(split);
  ASSERT_EQ(flows.Count(), 3);
  EXPECT_EQ(flows.GetElem(0)->lineCount, 3);
  // The heading is cut off into a flow of its own at the end of the set, while the left column
  // keeps its place with three lines.
  EXPECT_EQ(flows.GetElem(2)->lineCount, 1);
  EXPECT_EQ(lines[0].flowNumb, flows.GetElem(2)->number);
}

TEST(PageEnvironment, TellsWhereThePagesTextStands) {
  pageEnvGroup group;
  zqPageEnvironment environment;
  {
    // Nothing of the page before may count.
    const TestPage turned(R"(
Page
  TextLine "Up" y100..6000 x10..20 angle=90
  TextLine "Up" y100..6000 x30..40 angle=90
  TextLine "Up" y100..6000 x50..60 angle=90
  TextLine "Up" y100..6000 x70..80 angle=90)");
    ASSERT_EQ(environment.CollectPageInfo(turned.root.get(), group), zqStatusOK);
    EXPECT_EQ(group.dominantOrientation, 1);
    // Released while the page still exists, since the block's end destroys it. The environment and
    // the group are then used again for the next page.
    environment.ReleasePage();
  }
  const TestPage page(R"(
Page
  TextLine "Left" y100..180 x600..2400
  TextLine "Left" y200..280 x600..2400
  TextLine "Right" y100..180 x2600..4500
  TextLine "Right" y200..300 x2600..4400
  TextLine "Up" y1000..1900 x50..110 angle=90
  TextLine "Over the edge" y400..480 x4000..6000)");
  ASSERT_EQ(environment.CollectPageInfo(page.root.get(), group), zqStatusOK);
  EXPECT_EQ(group.textRect, zqRect(100, 1900, 50, 4500));
  // The line that runs on to 6000 is not counted, and textRect ends at 4500 for the same reason.
  EXPECT_EQ(group.lines.size(), 5u);
  // A turned line is measured across its reading direction, so this one has 110 - 50 = 60. The
  // average is (80 + 80 + 80 + 100 + 60) / 5 = 80.
  EXPECT_EQ(group.minLineSize, 60);
  EXPECT_EQ(group.avgLineSize, 80);
  EXPECT_EQ(group.maxLineSize, 100);
  EXPECT_EQ(group.dominantOrientation, 0);
  EXPECT_EQ(group.columnBands.GetSegm(1), zqSegm(600, 2400));
  EXPECT_EQ(group.lineProfile.GetMax(), 2);
  zqRect inside;
  // A line must lie wholly inside: the second one on the right ends at 300, past 290, and is left
  // out.
  EXPECT_EQ(zqPageEnvironment::TextElemsInsideRect(group.lines, zqRect(0, 290, 0, 5000), &inside), 3);
  EXPECT_EQ(inside, zqRect(100, 280, 600, 4500));

  const auto picked = [&group](std::initializer_list<int32_t> confidences) {
    group.separs.clear();
    for (const int32_t c : confidences) group.separs.emplace_back().confidence = c;
    std::vector<int32_t> result;
    for (const zqColSepar& s : zqPageEnvironment::GetPageSepars(group, 3)) result.push_back(s.confidence);
    return result;
  };
  using Confidences = std::vector<int32_t>;
  // The choice depends on the whole set: 60 is kept beside 90 and 80 but dropped beside 90 alone,
  // and 49 by itself gives nothing. The order of the result is checked as well.
  EXPECT_EQ(picked({90, 60, 40, 80}), Confidences({90, 60, 80}));
  EXPECT_EQ(picked({60, 90}), Confidences({90}));
  EXPECT_EQ(picked({55, 60, 60, 60}), Confidences({60, 55, 60}));
  EXPECT_EQ(picked({49}), Confidences());
}

}  // namespace
