/*
 * Checks how objects drawn on a page become beams: rules, underlines, edges of tints, double lines
 * and barcodes. The RulingLines tests write a page as text, run the search through FindLines and
 * look at the beams, which are printed as text again for comparison. The search does not return
 * its beams; they are read from a list shared by the whole page, so reading has to follow the run.
 * Case and Check turn this into tables of examples. The tests after them call the functions for
 * beams, crossings and text heights directly.
 */
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "foundation/histogram.h"
#include "ks/cleanup/ruling_lines/area_text.h"
#include "ks/cleanup/ruling_lines/orthogonal_lines.h"
#include "model/cso.h"
#include "run/session.h"
#include "tests/model/page_text.h"

namespace {

using Lines = std::vector<std::string>;

// Serves both sides: objects in the page text get their place in this form and found beams are
// printed in it, so expected lines can be compared word for word.
std::string Place(int top, int bottom, int left, int right) {
  return "y" + std::to_string(top) + ".." + std::to_string(bottom) + " x" + std::to_string(left) + ".." +
         std::to_string(right);
}

// Indents each object by two spaces below the Page. One that brings two more of its own, such as
// the HorzLine after Artifact, becomes a kid of the object before it.
std::string PageOf(const Lines& objects) {
  std::string text = "Page y0..6600 x0..5100\n";
  for (const std::string& object : objects) text += "  " + object + "\n";
  return text;
}

// Only a ruling tells its direction. A type without a name here is printed as its number, so a
// failed comparison still shows what was found.
std::string KindOf(const zqBeam& beam) {
  switch (beam.type) {
    case zqBeamRuling:
      return beam.horizontal ? "horizontal" : "vertical";
    case zqBeamBlockSide:
      return "edge";
    case zqBeamDouble:
      return "double";
    case zqBeamVirtual:
      return "virtual";
    case zqBeamUnderText:
      return "underline";
    case zqBeamOverText:
      return "overline";
    case zqBeamThroughText:
      return "through";
    case zqBeamBarcodeVert:
      return "barcode";
    default:
      return std::to_string(beam.type);
  }
}

Lines EnabledBeams() {
  Lines found;
  for (const zqBeam& beam : BeamsOf(PageBeams())) {
    const zqRect& r = beam.rect;
    // Disabled beams stay in the list and are skipped here; inactive ones are kept and marked.
    if (beam.disabled) continue;
    found.push_back(KindOf(beam) + " " + Place(r.top, r.bottom, r.left, r.right) +
                    (beam.active ? "" : " inactive"));
  }
  return found;
}

// The mode goes into the session before the run because the result depends on it: close twins
// merge in zqModeTag but not in zqModeFindFields. EXPECT is needed here, since ASSERT works only
// in functions that return void.
Lines FindLines(TestPage& page, zqRecognitionMode mode = zqModeTag) {
  page.session->m_process.m_mode = mode;
  EXPECT_TRUE(zqOrthogonalLines(0, 0).Process(page.root.get()));
  return EnabledBeams();
}

struct Case {
  const char* what;
  Lines objects;
  Lines beams;
  zqRecognitionMode mode = zqModeTag;
};

// Each case gets a page of its own, and a failure names its case and lets the others run. Order
// counts in the comparison: expected beams go from top to bottom, and from left to right where
// their tops are equal.
void Check(const std::vector<Case>& cases) {
  for (const Case& c : cases) {
    TestPage page(PageOf(c.objects));
    EXPECT_EQ(FindLines(page, c.mode), c.beams) << c.what;
  }
}

const std::string kText = "TextLine \"Some words\" y1000..1090 x1000..1500";

// Even-odd filling of y100..500 x100..900 and y110..490 x110..890 leaves a ring 10 units wide,
// whose sides can pass for four rules.
const std::string kRing =
    "Graphic y100..500 x100..900 fill=gray200 evenodd path=5,100,100,500,900,5,110,110,490,890";

// Several cases sit on either side of a limit. A fill 32 units high is a line, one of 33 is not; a
// rise of 10 over 640 units still counts as level, over 600 it does not. Neighbours matter as
// well: a black frame gives no rules when an image fills it or a list box has the same place, and
// a pale rule along a tint counts only once column rules hang from it.
TEST(RulingLines, AreMadeOfWhatShowsAsALine) {
  // Tints behind text become edges one unit thick, just inside their bounds: y950..1150 gives
  // y950..951 and y1149..1150. Two tints that overlap, y950..1102 and y1100..1252, share one set
  // of edges with none between them. Rings pair up if they run side by side all around: y100..110
  // and y130..140 make the double y100..140. The title's ring ends at y180, far from the outer
  // one's bottom, so it leaves no beams and the outer ring stays four rules.
  Check({
      {"a thin fill", {"GraphicRect y100..132 x100..900 fill=black"}, {"horizontal y100..132 x100..900"}},
      {"a thick fill", {"GraphicRect y100..133 x100..900 fill=black"}, {}},
      {"white on white", {"HorzLine y100..104 x100..900 stroke=white"}, {}},
      {"pale, as web pages rule tables",
       {"HorzLine y100..104 x100..900 stroke=gray228"},
       {"horizontal y100..104 x100..900"}},
      {"pale, with a dot at the corner of its frame",
       {"HorzLine y100..104 x104..900 stroke=gray239", "GraphicRect y100..105 x100..105 fill=gray239"},
       {"horizontal y100..104 x104..900"}},
      {"pale, at the edge of a tint",
       {"GraphicRect y100..200 x100..904 fill=gray228", "HorzLine y200..204 x100..904 stroke=gray228",
        "VertLine y100..200 x500..504 stroke=gray228"},
       {}},
      {"pale, between a tinted head and the columns",
       {"GraphicRect y100..200 x100..904 fill=gray228", "HorzLine y200..204 x100..904 stroke=gray228",
        "VertLine y204..400 x100..104 stroke=gray228", "VertLine y204..400 x500..504 stroke=gray228",
        "VertLine y204..400 x900..904 stroke=gray228"},
       {"horizontal y200..204 x100..904", "vertical y200..400 x100..104", "vertical y200..400 x500..504",
        "vertical y200..400 x900..904"}},
      {"decoration", {"Artifact", "  HorzLine y100..104 x100..900"}, {}},
      {"mostly off the page", {"VertLine y-50..63 x100..104"}, {}},
      {"at the page's edge", {"HorzLine y0..4 x100..900"}, {"horizontal y0..4 x100..900 inactive"}},
      {"slightly askew", {"GraphicLine y100..110 x100..740"}, {"horizontal y100..110 x100..740"}},
      {"slanted", {"GraphicLine y100..110 x100..700"}, {}},
      {"a frame of the thinnest pen",
       {"GraphicRect y100..500 x100..900 stroke=black linewidth=0"},
       {"horizontal y100..101 x100..900", "vertical y100..500 x100..101", "vertical y100..500 x899..900",
        "horizontal y499..500 x100..900"}},
      {"one rectangle cut out of another",
       {kRing},
       {"horizontal y100..110 x100..900", "vertical y100..500 x100..110", "vertical y100..500 x890..900",
        "horizontal y490..500 x100..900"}},
      {"the tint of a cell around that of its text",
       {kRing, "GraphicRect y110..490 x110..890 fill=gray200"},
       {}},
      {"the frame of a table around that of a cell",
       {kRing, "Graphic y130..470 x130..870 fill=gray200 evenodd path=5,130,130,470,870,5,140,140,460,860"},
       {"double y100..140 x100..900", "double y100..500 x100..140", "double y100..500 x860..900",
        "double y460..500 x100..900"}},
      {"the frame of an article around that of its title",
       {"Graphic y100..500 x100..900 fill=gray200 evenodd path=5,100,100,500,900,5,110,110,490,890",
        "Graphic y130..180 x130..870 fill=gray200 evenodd path=5,130,130,180,870,5,140,140,170,860"},
       {"horizontal y100..110 x100..900", "vertical y100..500 x100..110", "vertical y100..500 x890..900",
        "horizontal y490..500 x100..900"}},
      {"the frame of a picture",
       {"GraphicRect y100..500 x100..900 stroke=black linewidth=4", "Image y104..496 x104..896"},
       {}},
      {"a tint behind text",
       {"GraphicRect y950..1150 x900..1600 fill=gray200", kText},
       {"edge y950..951 x900..1600", "edge y950..1150 x900..901", "edge y950..1150 x1599..1600",
        "edge y1149..1150 x900..1600"}},
      {"the tints of two lines of a text, where one goes on in the other",
       {"GraphicRect y950..1102 x900..1600 fill=gray200", "GraphicRect y1100..1252 x900..1600 fill=gray200",
        kText, "TextLine \"More words\" y1130..1220 x1000..1500"},
       {"edge y950..951 x900..1600", "edge y950..1252 x900..901", "edge y950..1252 x1599..1600",
        "edge y1251..1252 x900..1600"}},
      {"a tint in a picked table",
       {"GraphicRect y950..1150 x900..1600 fill=gray200", kText},
       {},
       zqModeTable},
      {"a tint that hardly shows", {"GraphicRect y950..1150 x900..1600 fill=gray251", kText}, {}},
      {"the box of a field",
       {"GraphicRect y100..200 x100..900 stroke=black linewidth=4", "Annot y100..200 x100..900 kind=ListBox"},
       {}},
  });
}

// Pieces that touch are joined. Between left, which ends at x400, and right, which starts at x410,
// the gap stays open unless an upright or a black fill covers it; then one rule x100..700 results.
// Uprights gain from bars in the same way: y108..402 grows to y100..410, the outer sides of the
// bars it ends in.
TEST(RulingLines, AreGluedAndCombined) {
  const std::string left = "HorzLine y100..103 x100..400", right = "HorzLine y100..103 x410..700";
  // With 10 units between them, these merge into one rule y100..116 in zqModeTag, while
  // zqModeFindFields keeps both.
  const Lines twins{left, "HorzLine y113..116 x100..400"};
  Check({
      {"end to end", {left, "HorzLine y100..103 x400..700"}, {"horizontal y100..103 x100..700"}},
      {"a gap", {left, right}, {"horizontal y100..103 x100..400", "horizontal y100..103 x410..700"}},
      {"a gap with a line through it",
       {left, right, "VertLine y50..500 x400..410"},
       {"vertical y50..500 x400..410", "horizontal y100..103 x100..700"}},
      {"a gap that is painted over",
       {left, right, "GraphicRect y90..130 x390..430 fill=black"},
       {"horizontal y100..103 x100..700"}},
      {"uprights on both sides of a bar",
       {"VertLine y100..400 x200..203", "VertLine y410..700 x200..203", "HorzLine y400..410 x100..900"},
       {"vertical y100..700 x200..203", "horizontal y400..410 x100..900"}},
      {"an upright that ends in two bars",
       {"HorzLine y100..110 x100..900", "VertLine y108..402 x200..203", "HorzLine y400..410 x100..900"},
       {"horizontal y100..110 x100..900", "vertical y100..410 x200..203", "horizontal y400..410 x100..900"}},
      {"close twins", twins, {"horizontal y100..116 x100..400"}},
      {"close twins in a form",
       twins,
       {"horizontal y100..103 x100..400", "horizontal y113..116 x100..400"},
       zqModeFindFields},
      {"two fills with paper between them",
       {"GraphicRect y100..104 x100..900 fill=black", "GraphicRect y110..114 x100..900 fill=black",
        "VertLine y300..900 x100..104"},
       {"double y100..114 x100..900", "vertical y300..900 x100..104"}},
      {"twins too far apart to combine",
       {kText, "HorzLine y100..103 x100..900", "HorzLine y133..136 x100..900"},
       {"double y100..136 x100..900"}},
      {"a blot on a rule",
       {"HorzLine y100..103 x100..2000", "GraphicRect y70..100 x300..600 fill=black"},
       {"horizontal y100..103 x100..2000"}},
  });
}

// Place and length relative to the text decide. The text ends at y1090 and x1500: a line at y1085
// underlines it, while one at y1140, or one that runs on to x1700, is a plain rule. A line may
// underline two texts at once unless an upright stands between them. For text turned by 90
// degrees, a vertical line along its right side is the underline.
TEST(RulingLines, ThatDecorateTextAreMarked) {
  // Returns in the last case as the bottom of a cell: two uprights that stand on its ends and stop
  // at the same y1089 make it a rule again.
  const std::string under = "HorzLine y1085..1089 x1000..1500";
  Check({
      {"under", {kText, under}, {"underline y1085..1089 x1000..1500"}},
      {"through", {kText, "HorzLine y1050..1054 x1000..1500"}, {"through y1050..1054 x1000..1500"}},
      {"over", {kText, "HorzLine y990..994 x1000..1500"}, {"overline y990..994 x1000..1500"}},
      {"too far below", {kText, "HorzLine y1140..1144 x1000..1500"}, {"horizontal y1140..1144 x1000..1500"}},
      {"much longer", {kText, "HorzLine y1085..1089 x1000..1700"}, {"horizontal y1085..1089 x1000..1700"}},
      {"between two lines of text",
       {kText, "TextLine \"More words\" y1110..1200 x1000..1500", under},
       {"underline y1085..1089 x1000..1500"}},
      {"under two texts",
       {kText, "TextLine \"More words\" y1000..1090 x1600..2100", "HorzLine y1085..1089 x1000..2100"},
       {"underline y1085..1089 x1000..2100"}},
      {"under two cells",
       {kText, "TextLine \"More words\" y1000..1090 x1600..2100", "HorzLine y1085..1089 x1000..2100",
        "VertLine y500..1600 x1550..1554"},
       {"vertical y500..1600 x1550..1554", "horizontal y1085..1089 x1000..2100"}},
      {"beside turned text",
       {"TextLine \"Some words\" y1000..1500 x1000..1090 angle=90", "VertLine y1000..1500 x1085..1089"},
       {"underline y1000..1500 x1085..1089"}},
      {"the bottom of a cell",
       {kText, under, "VertLine y900..1089 x1000..1004", "VertLine y900..1089 x1496..1500"},
       {"vertical y900..1089 x1000..1004", "vertical y900..1089 x1496..1500",
        "horizontal y1085..1089 x1000..1500"}},
  });
}

TEST(RulingLines, AmongManyAnUnderlineMustEndWithARun) {
  for (const bool withRun : {true, false}) {
    // The line starts with the first run. It ends either at x1500, where that run ends, or at
    // x2200, in the middle of the second, which spans x1500..3000.
    Lines objects{"TextLine", "  TextRun \"Some words\" y1000..1090 x1000..1500",
                  "  TextRun \"and many more\" y1000..1090 x1500..3000",
                  "HorzLine " + Place(1085, 1089, 1000, withRun ? 1500 : 2200)};
    // These only raise the number of lines to 65. They lie away from the text, and the last, at
    // y5910, is still on the page, which ends at y6600.
    for (int i = 0; i < 64; ++i)
      objects.push_back("HorzLine " + Place(1500 + 70 * i, 1504 + 70 * i, 100, 900));
    TestPage page(PageOf(objects));
    // The fillers all lie lower, so the line at y1085 comes first in the list.
    EXPECT_EQ(FindLines(page).front().starts_with("underline"), withRun);
  }
}

TEST(RulingLines, FramedCellsGiveOneGrid) {
  Lines cells;
  // Three rows of four cells. Each frame reaches 2 units beyond its cell, so the strokes of
  // neighbours, 4 units wide, coincide: the first cell ends at x1402, the second starts at x1398,
  // and both draw x1398..1402.
  for (int top = 1000; top < 1480; top += 160) {
    for (int left = 600; left < 3800; left += 800) {
      cells.push_back("GraphicRect stroke=black linewidth=4 " +
                      Place(top - 2, top + 162, left - 2, left + 802));
      cells.push_back("TextLine \"Cell\" " + Place(top + 35, top + 125, left + 50, left + 300));
    }
  }
  TestPage page(PageOf(cells));
  // The 48 sides of 12 frames come down to five uprights and four level rules, each in one piece.
  EXPECT_EQ(FindLines(page), (Lines{"horizontal y998..1002 x598..3802", "vertical y998..1482 x598..602",
                                    "vertical y998..1482 x1398..1402", "vertical y998..1482 x2198..2202",
                                    "vertical y998..1482 x2998..3002", "vertical y998..1482 x3798..3802",
                                    "horizontal y1158..1162 x598..3802", "horizontal y1318..1322 x598..3802",
                                    "horizontal y1478..1482 x598..3802"}));
  for (const zqBeam& beam : BeamsOf(PageBeams())) EXPECT_EQ(beam.finderWord, zqBeamTouched);
}

/// The rules of a table that draws one below each cell.
Lines RulesOfCells(const std::vector<int>& rows, const std::vector<int>& ends) {
  Lines pieces;
  // Each piece runs one unit past the start of the next: the ends 600, 1400 and 2200 give
  // x600..1401 and x1400..2201. Two ends make a single piece, and fewer make none.
  for (const int y : rows)
    for (size_t i = 1; i < ends.size(); ++i)
      pieces.push_back("HorzLine " + Place(y, y + 6, ends[i - 1], ends[i] + 1));
  return pieces;
}

Lines Joined(std::vector<Lines> parts) {
  Lines all;
  for (const Lines& part : parts) all.insert(all.end(), part.begin(), part.end());
  return all;
}

// Where the pieces of rules meet, a column is taken to end, and edges are added at x600, x1401 and
// x2201. Rules in one piece give none. The edge at x1401 stops at y1206 when the text of the lower
// row runs across it. No edges at all are added when a real upright stands between the columns,
// when rows follow each other without rules, or when a note follows two groups of columns with a
// gap between them.
TEST(RulingLines, DrawnCellByCellShowTheColumns) {
  const auto row = [](int y) {
    return Lines{"TextLine \"Fare\" " + Place(y, y + 70, 610, 900),
                 "TextLine \"4.20\" " + Place(y, y + 70, 2000, 2190)};
  };
  const auto rule = [](int y) { return "horizontal " + Place(y, y + 6, 600, 2201); };
  // The given x is the right side of the edge, which is one unit wide.
  const auto edge = [](int top, int bottom, int x) { return "edge " + Place(top, bottom, x - 1, x); };
  const std::vector<int> cells{600, 1400, 2200};
  // Text keeps 62 units from the rules, as from y1206 to y1268. Where the outer rules are missing,
  // the frame closes at that distance: the first text starts at y1068, so the top edge ends at
  // y1006, and the last ends at y1738, so the bottom edge ends at y1800. A sentence 62 units below
  // the last rule does not carry the table beyond y1406.
  const Lines rows = Joined({row(1068), row(1268)}), rules{rule(1000), rule(1200), rule(1400)};
  Check({
      {"a rule above and below each row",
       Joined({RulesOfCells({1000, 1200, 1400}, cells), rows}),
       {edge(1000, 1406, 600), rule(1000), edge(1000, 1406, 1401), edge(1000, 1406, 2201), rule(1200),
        rule(1400)}},
      {"rules in one piece", Joined({RulesOfCells({1000, 1200, 1400}, {600, 2200}), rows}), rules},
      {"a cell over both columns",
       Joined({RulesOfCells({1000, 1200, 1400}, cells),
               row(1068),
               {"TextLine \"Fares of the ferry to the island\" y1268..1338 x610..2100"}}),
       {edge(1000, 1406, 600), rule(1000), edge(1000, 1206, 1401), edge(1000, 1406, 2201), rule(1200),
        rule(1400)}},
      {"the first row has no rule above it, and the last none below",
       Joined({RulesOfCells({1200, 1400, 1600}, cells), rows, row(1468), row(1668)}),
       {edge(1005, 1800, 600), "edge y1005..1006 x600..2201", edge(1005, 1800, 1401), edge(1005, 1800, 2201),
        rule(1200), rule(1400), rule(1600), "edge y1799..1800 x600..2201"}},
      {"a sentence as close below the last rule as the rows are to theirs",
       Joined({RulesOfCells({1000, 1200, 1400}, cells),
               rows,
               {"TextLine \"Dogs and bicycles travel free.\" y1468..1538 x600..1900"}}),
       {edge(1000, 1406, 600), rule(1000), edge(1000, 1406, 1401), edge(1000, 1406, 2201), rule(1200),
        rule(1400)}},
      {"a note below a table whose rules leave a gap between groups of columns",
       Joined({RulesOfCells({1000, 1200, 1400}, cells),
               RulesOfCells({1000, 1200, 1400}, {2230, 3000, 3800}),
               rows,
               {"TextLine \"Dogs and bicycles travel free.\" y1468..1538 x600..1900"}}),
       {rule(1000), "horizontal y1000..1006 x2230..3801", rule(1200), "horizontal y1200..1206 x2230..3801",
        rule(1400), "horizontal y1400..1406 x2230..3801"}},
      {"rules above and below the head and at the end, but none between the rows",
       Joined({RulesOfCells({1000, 1200, 1820}, cells), rows, row(1400), row(1530), row(1670)}),
       {rule(1000), rule(1200), rule(1820)}},
      {"columns that are ruled as well",
       Joined({RulesOfCells({1000, 1200, 1400}, cells), rows, {"VertLine y1000..1206 x1398..1403"}}),
       {rule(1000), "vertical y1000..1206 x1398..1403", rule(1200), rule(1400)}},
  });
}

TEST(RulingLines, ABarcodeIsOneBeam) {
  Lines bars;
  // Bars 8 units wide, one every 25; the last of the 30 is x1325..1333, where the barcode has to
  // end.
  for (int i = 0; i < 30; ++i) bars.push_back("VertLine " + Place(1000, 1250, 600 + 25 * i, 608 + 25 * i));
  Check({{"alone", bars, {"barcode y1000..1250 x600..1333"}}});
  bars.push_back("GraphicRect y100..120 x100..120 fill=black");
  Check({{"with a dot that is no line", bars, {"barcode y1000..1250 x600..1333"}}});
  // Cuts off the dot and the last six bars. The 24 that remain end at x1183 and make a double
  // instead of a barcode.
  bars.resize(24);
  Check({{"too few bars", bars, {"double y1000..1250 x600..1183"}}});
}

TEST(RulingLines, CheckBoxesAreSetApart) {
  const std::string box = "GraphicRect y1000..1083 x800..883 stroke=black linewidth=4";
  // Boxes have a list of their own in the page keeper, apart from the beams, and it is filled by
  // the search, so FindLines has to run first. The result stays a default rectangle when no box
  // was set apart.
  const auto boxes = [] {
    const auto* list = static_cast<zqList*>(zqKS::GetGlobalKeeper(zqKeeperPage, kCheckboxLocationsKeeper));
    zqRect all;
    zqOrthogonalLines::ExploreRectList(list, nullptr, &all);
    return all;
  };
  {
    TestPage page(PageOf({box, kText}));
    EXPECT_EQ(FindLines(page), Lines{});
    EXPECT_EQ(boxes(), zqRect(1000, 1083, 800, 883));
  }
  {
    // A small cell of a grid.
    TestPage page(PageOf({box, kText, "VertLine y500..1500 x800..804", "VertLine y500..1500 x879..883"}));
    // The uprights lie exactly on the sides of the box, x800..804 and x879..883, and run far
    // beyond it. So its sides count as lines: the two uprights, the top and the bottom.
    EXPECT_EQ(FindLines(page).size(), 4u);
    EXPECT_EQ(boxes(), zqRect());
  }
  {
    TestPage page(PageOf({"HorzLine y100..104 x100..200", "HorzLine y196..200 x100..200",
                          "VertLine y100..200 x100..104", "VertLine y100..200 x196..200",
                          "Annot y100..200 x100..200 kind=CheckBox"}));
    EXPECT_EQ(FindLines(page), Lines{});
    // The place of the annotation, y100..200 x100..200, widened by 35 units on each side.
    EXPECT_EQ(boxes(), zqRect(65, 235, 65, 235));
  }
}

TEST(RulingLines, ASecondSearchReplacesTheFirstAndALayerAddsToIt) {
  TestPage page(
      PageOf({"HorzLine y100..104 x100..900 dash=dashed", "HorzLine y100..104 x100..900 dash=dotted"}));
  FindLines(page);
  // Both lines lie at one place and make one beam; a second search that added to the first would
  // give two.
  EXPECT_EQ(FindLines(page).size(), 1u);
  // Of the two styles that meet in this beam, that of the first line is kept.
  EXPECT_EQ((*BeamsOf(PageBeams()).begin()).lineStyle, zqLineDashed);

  // With the index at 1, the search leaves the beam of index 0 alone and adds its own. The index
  // goes back to 0 before the list of layers is released.
  ASSERT_TRUE(zqProcessSession::AcquireOCList(2));
  ASSERT_TRUE(zqProcessSession::SetOCIndex(1));
  FindLines(page);
  zqProcessSession::SetOCIndex(0);
  zqProcessSession::ReleaseOCList();
  std::vector<uint32_t> layers;
  for (const zqBeam& beam : BeamsOf(PageBeams())) layers.push_back(beam.ocIndex);
  EXPECT_EQ(layers, (std::vector<uint32_t>{0, 1}));
}

TEST(Beams, OnlyVirtualOnesAreMovedAndDeleted) {
  TestPage page;
  for (const int top : {100, 200, 900}) zqOrthogonalLines::AddBeam({top, top + 1, 100, 500}, zqBeamVirtual);
  // As high as it is wide, and counted as vertical.
  zqOrthogonalLines::AddBeam({150, 160, 100, 110}, zqBeamRuling);
  int32_t horizontal = 0, vertical = 0;
  const zqRect upper(0, 500, 0, 600);
  // The virtual beams at y100 and y200 are the two level ones; that at y900 lies outside upper.
  zqOrthogonalLines::CountBeams(PageBeams(), zqBeamVirtual | zqBeamRuling, &horizontal, &vertical, &upper,
                                50);
  EXPECT_EQ(std::pair(horizontal, vertical), std::pair(2, 1));

  EXPECT_TRUE(zqOrthogonalLines::DeleteBeam(upper));
  // The ruling at y150 still lies in upper, but with both virtual beams deleted there is nothing
  // left to move.
  EXPECT_FALSE(zqOrthogonalLines::ResetBeam(upper, zqRect()));
  EXPECT_TRUE(zqOrthogonalLines::ResetBeam({900, 901, 100, 500}, {800, 801, 100, 500}));
  EXPECT_EQ(EnabledBeams(), (Lines{"virtual y800..801 x100..500", "vertical y150..160 x100..110"}));
}

// From left to right, the hex digits stand for an arm that goes up, down, left and right from the
// meeting point. An upright y100..300 at the left end of the level one goes down while the level
// one goes right, which gives 0x0101; in the middle there is an arm to the left as well, so
// 0x0111.
TEST(Beams, MeetInCornersEdgesAndCrosses) {
  const zqRect level(100, 104, 100, 500);
  const std::pair<zqRect, int32_t> cases[] = {
      {{0, 300, 200, 204}, 0x1111},   {{100, 300, 100, 104}, 0x0101}, {{0, 104, 496, 500}, 0x1010},
      {{100, 300, 200, 204}, 0x0111}, {{0, 300, 510, 514}, 0x1110},   {{0, 300, 511, 515}, 0},
      {{95, 110, 200, 204}, 0},       {{0, 300, 95, 505}, 0x1111},    {{0, 104, 95, 505}, 0},
  };
  // The 10 is the slack: an upright at x510 still meets the level one that ends at x500, at x511
  // it does not. An upright y95..110 stands out by just 5 and 6 units and gives 0.
  for (const auto& [upright, code] : cases)
    EXPECT_EQ(CalcIntersType(level, upright, 10), code) << upright.top << " " << upright.left;
}

TEST(AreaText, CountsLooseTextThatTheAreaNearlyHolds) {
  TestPage page(
      PageOf({"TextLine \"12\" y100..200 x100..200 @first", "TextRun \"34\" y300..360 x111..211",
              "Paragraph \"set already\" y400..500 x100..200", "Annot y600..680 x100..200 kind=CheckBox"}));
  // The heights 100 and 60 give a mean of 80. Text within a Paragraph is not counted, and the
  // annotation's height is kept apart.
  const zqAreaHeights heights = EvalTextLines(page.root.get(), nullptr);
  EXPECT_EQ(std::tuple(heights.lines.count, heights.lines.smallest, heights.lines.Mean()),
            std::tuple(2, 60, 80));
  EXPECT_EQ(heights.annots.smallest, 80);

  const zqRect area(0, 1000, 0, 200);
  zqHistogram rows;
  bool digits = false;
  // Only the line counts: the run reaches x211, 11 units beyond the area, and the Paragraph is
  // passed over although it lies inside.
  EXPECT_EQ(EvalTextElemsInsideRect(page.root.get(), &area, &rows, nullptr, nullptr, nullptr, nullptr,
                                    &digits, true),
            1);
  EXPECT_TRUE(digits);
  // The visible rectangle ends above the line's own bottom at y200, and the histogram takes its
  // range from it.
  EXPECT_LT(page["first"]->m_visRect.bottom, 200);
  EXPECT_EQ(rows.TotalRange(), page["first"]->m_visRect.YProj());
}

}  // namespace
