/*
 * Checks which lines MakeRegionsOfFigureText takes away from a figure to make text regions of
 * them, and which it leaves there as labels. A test writes a small page as text, lets GraphicsPage
 * collect the elements, merges the parts of a drawing into one element, types it zqGrFigure and
 * hands it lines with AttachOneTextLineToFigure. The step under test has to come after that, since
 * it works on lines that already belong to a figure. Rectangles are given as top, bottom, left,
 * right. The outcome is read from the figureNumb of the lines and from the regions in regionList.
 */
#include "ks/regions/results/steps.h"

#include "ks/regions/figures/figure_text.h"
#include "tests/ks/regions/graphics/graphics_page.h"

namespace {

// The three cases differ in nothing but the first line below the bars. Words that open with a
// caption's word and number leave the chart and take the next line with them. A word and a number
// alone are not enough, as "Step 3 of the way" shows.
TEST(FigureContents, AChartKeepsItsLabelsAndNotItsCaption) {
  const struct {
    // The counts hold one entry for each region: {2} is a single region of two lines, {} is no
    // region.
    const char* words;
    Counts linesOfRegions;
  } cases[] = {{"Figure 3: Rain in June", {2}}, {"Rain in June", {}}, {"Step 3 of the way", {}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.words);
    std::string objects;
    // Ten bars stand on the line at 2000. The marked one is the tallest, with its top at 1000; the
    // others start at 2200 - x / 3, so the bar at x = 1200 starts at 1800 and the one at x = 2800
    // at 1267.
    for (int32_t x = 1000; x < 3000; x += 200)
      objects += Box({x == 1000 ? 1000 : 2200 - x / 3, 2000, x, x + 100},
                     x == 1000 ? "fill=black @it" : "fill=black");
    // Ten short lines stand to the left of the bars, from 600 to 950. The two lines below start
    // 200 and 300 under the foot of the bars in all three cases, so their place cannot decide the
    // outcome, only their words can.
    objects += Lines(1000, 10, 600, 950) +
               At("TextLine \"" + std::string(c.words) + "\" font=Times size=10", {2200, 2280, 1000, 2400}) +
               At("TextLine \"and July\" font=Times size=10", {2300, 2380, 1000, 1500});
    GraphicsPage p(objects);
    p.Collect();
    zqGraphicElem& chart = p["it"];
    // The marked bar is the target of the merges, so the loop has to pass over it.
    for (zqGraphicElem& bar : Principals(p.page)) {
      if (&bar != &chart) MergeGrElems(p.page, bar, chart);
    }
    chart.grType = zqGrFigure;
    int32_t lines = 0;
    // The call counts in lines what it attaches. The sum goes into crossedLineCount, which the
    // test has to bring into step with figureNumb by hand.
    for (int32_t i = 0; i < p.page.LineCount(); ++i) AttachOneTextLineToFigure(p.page, chart, i, lines);
    chart.crossedLineCount = lines;
    EXPECT_EQ(MakeRegionsOfFigureText(p.page), !c.linesOfRegions.empty());
    EXPECT_EQ(p.LinesOfEach(p.page.regionList.get()), c.linesOfRegions);
    // Twelve lines belong to the chart at first: ten beside the bars and two below. A caption
    // takes two away, which leaves 12 - 2 = 10; in the other cases none may get lost.
    EXPECT_EQ(std::ranges::count(p.page.lines, chart.id, &zqTxtLn::figureNumb),
              c.linesOfRegions.empty() ? 12 : 10);
  }
}

// The same step on many small figures, where 0 lines taken means that the words are labels.
// Several cases form pairs, so a change to one rule should be checked against both. The names of
// two parts that overlap, 1000 to 2050 and 2000 to 3000, stay on the figure, while the words on
// two badges with a gap of 100 between them are taken.
TEST(FigureContents, KeepLabelsButNoCaptionsTitlesOrQuestions) {
  const auto text = [](const char* words, const zqRect& place, int32_t size) {
    return At("TextLine \"" + std::string(words) + "\" font=Times size=" + std::to_string(size), place);
  };
  // The frame leaves 500 above the picture but 100 on its other sides, so words can stand in the
  // frame without being on the picture. It has no mark of its own and is merged into the picture
  // below. The drawing is two polygons with a gap of 100 between them.
  const std::string picture = At("Image @it", {1000, 3000, 1000, 4000}),
                    frame = Box({500, 3100, 900, 4100}, "fill=white"),
                    drawing = Polygons({{1000, 1900, 1000, 4000}, {2000, 3000, 1000, 4000}}, "@it");
  // Distance is judged together with the other words. A lone "June" 320 above the picture is
  // taken, but "July" at the same 320 stays when "June" stands 20 above the picture. What is
  // beside the words counts too: an address 20 to the right of a sign 100 wide is taken, a label
  // 20 to the right of a drawing 1400 wide stays.
  const struct {
    // Size and wording matter as well. Two pieces of text at size 36 on the drawing are taken, yet
    // the same two stay once a line leads away from one of them. At size 10 a sentence, or a short
    // note with a full stop, is taken, while the remark in brackets stays.
    const char* what;
    // In a path, 0 starts at a point, 1 draws on to the next and 6 closes the shape; a point is
    // its vertical place and then its horizontal one. The path 0,1450,1500,1,1800,1700 therefore
    // starts 50 below the large words, which end at 1400, and runs down to the right.
    std::string objects;
    // Counts lines of the page. A text field is a line too, so the question and its field make 2.
    // The list on its panel makes 7, the number of its own lines, without the word at the far end
    // of the line that leads there.
    int32_t taken;
  } cases[] = {
      {"a caption in the frame of its picture",
       picture + frame + text("Rain falls on the town", {600, 680, 1000, 3900}, 9) +
           text("in June", {700, 780, 1000, 1500}, 9),
       2},
      {"a word in the frame of a picture", picture + frame + text("June", {600, 680, 1000, 1400}, 9), 1},
      {"names close to a picture",
       picture + frame + text("June", {900, 980, 1000, 1400}, 9) + text("July", {600, 680, 2000, 2400}, 9),
       0},
      {"a title and its author",
       picture + text("Rain", {1100, 1400, 1100, 1900}, 36) + text("Ann Lee", {2000, 2080, 1100, 1500}, 10),
       2},
      {"labels",
       picture + text("Rain", {1100, 1180, 1100, 1400}, 10) + text("Sun", {2000, 2080, 1100, 1400}, 10), 0},
      {"a sentence on a picture", picture + text("Rain falls on the town", {1100, 1180, 1100, 2400}, 10), 1},
      {"a question with the field for its answer",
       Polygons({{1000, 3000, 1000, 4000}}, "@it") + text("Name", {1100, 1180, 1100, 1400}, 10) +
           At("Annot", {1200, 1300, 1100, 3000}, "kind=TextField"),
       2},
      {"words on a drawing that are read from afar",
       drawing + text("Rain falls", {1100, 1400, 1100, 2000}, 36) +
           text("Water runs", {1100, 1400, 2300, 3200}, 36),
       2},
      {"large labels of a drawing, to which lines lead",
       drawing + text("Rain falls", {1100, 1400, 1100, 2000}, 36) +
           text("Water runs", {1100, 1400, 2300, 3200}, 36) +
           At("GraphicLine", {1450, 1800, 1500, 1700},
              "stroke=black linewidth=4 path=0,1450,1500,1,1800,1700"),
       0},
      {"the title of a cover", drawing + text("Rain falls", {1100, 1400, 1100, 2000}, 36), 1},
      {"a heading on its bar, and a sentence on a tint",
       Box({1000, 1200, 1000, 2000}, "fill=black @it") + Box({1200, 1400, 1000, 4000}, "fill=gray200") +
           text("The author", {1050, 1130, 1100, 1500}, 10) +
           text("Ann Lee writes about the rain", {1250, 1330, 1100, 3000}, 10),
       2},
      {"a block of a slide with a flat gradient below its title",
       Polygons({{1000, 1200, 1000, 4000}}, "@it") + At("FormXObj", {1190, 1220, 1000, 4000}) +
           Polygons({{1210, 1400, 1000, 4000}}) + text("Example", {1050, 1130, 1100, 1500}, 11) +
           text("end", {1250, 1330, 1100, 1300}, 10),
       2},
      {"a block of a slide above the signs to turn pages",
       Polygons({{1000, 1200, 1000, 4000}}, "@it") + Polygons({{1900, 1930, 3000, 3030}}) +
           Polygons({{1900, 1930, 3100, 3130}}) + text("Example", {1050, 1130, 1100, 1500}, 11),
       1},
      {"an address on a shape",
       Polygons({{1000, 3000, 1000, 4000}}, "@it") + text("Ann Lee", {1100, 1180, 1100, 1500}, 10) +
           text("Quay Street", {1200, 1280, 1100, 1600}, 10),
       2},
      {"text that keeps clear of a shape, in two places",
       Polygons({{1000, 3000, 2000, 2500}}, "@it") + text("Ann Lee", {1100, 1180, 1500, 1980}, 10) +
           text("Quay Street", {2800, 2880, 2520, 3100}, 10),
       2},
      {"a word on a box through which one sees",
       At("FormXObj", {1000, 3000, 1000, 4000}, "shading @it") + text("Ann", {1100, 1180, 1100, 1300}, 10),
       1},
      {"the names of two parts",
       Polygons({{1000, 3000, 1000, 2050}}, "@it") + Polygons({{1000, 3000, 2000, 3000}}) +
           text("Buses", {1100, 1180, 1100, 1500}, 10) + text("Trams", {1100, 1180, 2100, 2500}, 10),
       0},
      {"what to write into a frame with its title on the edge",
       At("Graphic", {1000, 3000, 1000, 4000},
          "stroke=black linewidth=4 path=0,1000,1000,1,1000,4000,1,3000,4000,1,3000,1000,6 @it") +
           Polygons({{950, 1050, 1100, 1500}}) + text("Your car", {960, 1040, 1110, 1490}, 10) +
           text("Make", {1500, 1580, 1100, 1400}, 10),
       2},
      {"two badges",
       Polygons({{1000, 3000, 1000, 1900}}, "@it") + Polygons({{1000, 3000, 2000, 3000}}) +
           text("Shoes", {1100, 1180, 1100, 1500}, 10) + text("Coats", {1100, 1180, 2100, 2500}, 10),
       2},
      {"the numbers of a curve",
       At("Graphic", {1000, 3000, 1000, 4000},
          "stroke=black linewidth=2 path=0,3000,1000,1,1500,1500,1,1000,4000 @it") +
           text("12", {1100, 1180, 1100, 1300}, 10) + text("10", {2000, 2080, 1100, 1300}, 10),
       0},
      {"the cells of a table, of which every second is empty",
       Box({1000, 1200, 1000, 1900}, "fill=gray200 @it") + Box({1000, 1200, 1910, 2800}, "fill=gray200") +
           Box({1210, 1400, 1000, 1900}, "fill=gray200") + Box({1210, 1400, 1910, 2800}, "fill=gray200") +
           text("Sunday", {1050, 1130, 1100, 1500}, 10) + text("Ann Lee", {1260, 1340, 2000, 2400}, 10),
       2},
      {"what to write into boxes of several lengths",
       Box({1000, 1100, 1600, 3000}, "stroke=black linewidth=4 @it") +
           Box({1200, 1300, 1600, 2000}, "stroke=black linewidth=4") +
           Box({1200, 1300, 2500, 3000}, "stroke=black linewidth=4") +
           text("Town", {1010, 1090, 1200, 1500}, 10) + text("Age", {1210, 1290, 1200, 1400}, 10) +
           text("Size", {1210, 1290, 2250, 2450}, 10),
       3},
      {"a list on its panel, to which a line leads from a label",
       Box({1000, 2000, 1000, 2000}, "fill=gray200 @it") + Lines(1020, 7, 1100, 1500) +
           At("GraphicLine", {1500, 2500, 2000, 3000},
              "stroke=black linewidth=4 path=0,1500,2000,1,2500,3000") +
           text("Shopping", {2460, 2540, 3010, 3400}, 10),
       7},
      {"a heading on its bar, from which a rule leads to the edge",
       Box({1000, 1200, 1000, 2000}, "fill=black @it") + Rule({1098, 1102, 2000, 3000}) +
           text("The author", {1050, 1130, 1100, 1500}, 10),
       1},
      {"an address beside a sign on the panel",
       Box({1000, 3000, 1000, 4000}, "fill=gray200 @it") +
           Polygons({{1100, 1140, 1100, 1200}, {1160, 1200, 1100, 1200}}) +
           text("Ann Lee", {1100, 1180, 1220, 1600}, 10) + text("Quay Street", {1200, 1280, 1220, 1700}, 10),
       2},
      {"a heading below the ornaments of its border",
       Polygons({{1000, 1090, 1000, 1090}}, "@it") + Polygons({{1000, 1090, 3900, 4000}}) +
           text("Five steps", {1100, 1180, 2000, 3000}, 10),
       1},
      {"an invitation within its border",
       Polygons({{1000, 1090, 1000, 1090}}, "@it") + Polygons({{3000, 3090, 3900, 4000}}) +
           text("Garden party", {2000, 2080, 2000, 3000}, 10),
       1},
      {"a price on a label", Box({1000, 1400, 1000, 1400}, "@it") + text("5%", {1100, 1180, 1100, 1300}, 10),
       1},
      {"a certificate with its seal",
       Box({1000, 3000, 1000, 4000}, "fill=gray200 @it") +
           Polygons({{2500, 2600, 2000, 2300}, {2700, 2800, 2000, 2300}}) +
           text("Ann Lee has learned to swim", {1100, 1180, 1220, 2600}, 10) +
           text("Seal", {2610, 2690, 2000, 2200}, 10),
       2},
      {"two panels, one with a sign",
       Box({1000, 3000, 1000, 2500}, "fill=gray200 @it") + Box({1000, 3000, 2500, 4000}, "fill=gray100") +
           Polygons({{1100, 1180, 1100, 1180}}) + text("Quay Street", {1100, 1180, 1220, 1800}, 10) +
           text("Ann Lee", {1100, 1180, 2600, 3000}, 10),
       2},
      {"a label beside a drawing on its ground",
       Box({1000, 3000, 1000, 4000}, "fill=gray200 @it") +
           Polygons({{1100, 1900, 1100, 2500}, {2000, 2800, 1100, 2500}}) +
           text("Rain in June", {1500, 1580, 2520, 3000}, 10),
       0},
      {"the name of a chapter within ornaments",
       Polygons({{1000, 1090, 1000, 1090}}, "@it") + Polygons({{2900, 3000, 3900, 4000}}) +
           Polygons({{2900, 3000, 1000, 1090}}) + text("Drinks", {1900, 2200, 2000, 3000}, 36),
       1},
      {"the numbers of a chart on its panel",
       Box({1000, 3000, 1000, 4000}, "fill=gray200 @it") + Polygons({{1500, 2700, 2000, 2300}}) +
           Polygons({{1800, 2700, 2500, 2800}}) + text("10", {1500, 1580, 1100, 1300}, 10) +
           text("20", {2000, 2080, 1100, 1300}, 10) + text("30", {2500, 2580, 1100, 1300}, 10),
       0},
      {"a headline on a drawing",
       drawing + text("Rain in June", {1100, 1400, 1100, 2900}, 36) +
           text("mm", {2000, 2080, 1100, 1500}, 10),
       1},
      {"advice in a drawing",
       drawing + text("Play with the child each day", {1100, 1180, 1100, 2900}, 10) +
           text("Have fun", {2100, 2180, 1100, 1500}, 10),
       2},
      {"a note among labels",
       drawing + text("Play with the child each day", {1100, 1180, 1100, 2900}, 10) +
           text("A", {2100, 2180, 1100, 1200}, 10) + text("B", {2100, 2180, 1600, 1700}, 10) +
           text("C", {2500, 2580, 1100, 1200}, 10) + text("D", {2500, 2580, 1600, 1700}, 10),
       1},
      {"a short note with its full stop",
       drawing + text("Sales rose again in May.", {1100, 1180, 1100, 2900}, 10) +
           text("Rain in June", {2100, 2180, 1100, 1500}, 10) +
           text("Sun in May", {2500, 2580, 1100, 1500}, 10),
       1},
      {"a remark in brackets",
       drawing + text("(to be: Rain 2.0 ?)", {1100, 1180, 1100, 2900}, 10) +
           text("Rain in June", {2100, 2180, 1100, 1500}, 10) +
           text("Sun in May", {2500, 2580, 1100, 1500}, 10),
       0},
      {"a name in a box over the edge of a picture",
       picture + Box({900, 1200, 1000, 2000}, "fill=gray200") +
           text("Quay Street", {1050, 1130, 1100, 1800}, 10),
       1},
      {"a heading of one word, which is read from afar, on a drawing",
       drawing + text("Rain", {1100, 1400, 1100, 1900}, 36) + text("mm", {2000, 2080, 1100, 1500}, 10), 1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // An ordinary line of size 10 far below the figure goes with each case, so that 36 is large in
    // comparison. It has to stay the last line of the page, because the loop below leaves out the
    // last one.
    GraphicsPage p(c.objects + text("This page tells much of rain and sun", {5000, 5080, 1000, 4000}, 10));
    p.Collect();
    zqGraphicElem& figure = p["it"];
    for (zqGraphicElem& part : Principals(p.page)) {
      // Lines are not merged, so a line that leads to a label is still an element beside the
      // figure when the step runs. Panels, boxes and ornaments become parts of the figure.
      if (&part != &figure && !part.IsLine()) MergeGrElems(p.page, part, figure);
    }
    figure.grType = zqGrFigure;
    int32_t lines = 0;
    // The bound i + 1 stops before the ordinary line at 5000, which must not belong to the figure.
    for (int32_t i = 0; i + 1 < p.page.LineCount(); ++i) AttachOneTextLineToFigure(p.page, figure, i, lines);
    EXPECT_EQ(MakeRegionsOfFigureText(p.page), c.taken > 0);
    // Lines that are not taken must keep the figure's id. If two lines were attached and the
    // headline is taken, one has to remain.
    EXPECT_EQ(std::ranges::count(p.page.lines, figure.id, &zqTxtLn::figureNumb), lines - c.taken);
  }
}

// The bar and the drawing 40 below it are two figures here, and the heading belongs to the bar.
// The drawing close by must not make a label of the heading, so it becomes a region of one line.
TEST(FigureContents, AHeadingOnItsBarIsNoLabelOfTheDrawingBelow) {
  GraphicsPage p(Polygons({{1000, 1200, 1000, 2000}}, "@bar") +
                 At("TextLine \"The author\" font=Times size=10", {1050, 1130, 1100, 1500}) +
                 Polygons({{1240, 2000, 1000, 1400}}, "@drawing") +
                 Polygons({{1240, 2000, 1500, 1900}}, "@part"));
  p.Collect();
  // Just the two parts of the drawing are joined. If the bar were merged in as well, the heading
  // would stand on the same figure as the drawing, which is a different case.
  MergeGrElems(p.page, p["part"], p["drawing"]);
  p["bar"].grType = p["drawing"].grType = zqGrFigure;
  int32_t lines = 0;
  AttachOneTextLineToFigure(p.page, p["bar"], 0, lines);
  EXPECT_TRUE(MakeRegionsOfFigureText(p.page));
  EXPECT_EQ(p.LinesOfEach(p.page.regionList.get()), Counts{1});
}

// Neither text has a number, and still both leave the figure. They stand side by side, 100 below
// the pictures, with a gap of 600 between them.
TEST(FigureContents, CaptionsOfPicturesSideBySideStayTogether) {
  const auto text = [](const char* words, const zqRect& place) {
    return At("TextLine \"" + std::string(words) + "\" font=Times size=10", place);
  };
  GraphicsPage p(At("Image @it", {1000, 2000, 1000, 2400}) + At("Image @other", {1000, 2000, 2600, 4000}) +
                 text("Rain falls on the town", {2100, 2180, 1000, 2300}) +
                 text("Snow falls on the hills", {2100, 2180, 2900, 4000}));
  p.Collect();
  zqGraphicElem& pictures = p["it"];
  MergeGrElems(p.page, p["other"], pictures);
  pictures.grType = zqGrFigure;
  int32_t lines = 0;
  for (int32_t i = 0; i < p.page.LineCount(); ++i) AttachOneTextLineToFigure(p.page, pictures, i, lines);
  EXPECT_TRUE(MakeRegionsOfFigureText(p.page));
  // One region with both lines is expected; two regions would give {1, 1}.
  EXPECT_EQ(p.LinesOfEach(p.page.regionList.get()), Counts{2});
}

}  // namespace
