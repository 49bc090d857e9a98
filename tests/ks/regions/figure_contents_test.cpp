#include "ks/regions/results/figure_contents.h"

#include "ks/regions/figures/figure_text.h"
#include "tests/ks/regions/graphics/graphics_page.h"

namespace {

TEST(FigureContents, AChartKeepsItsLabelsAndNotItsCaption) {
  const struct {
    const char* words;
    Counts linesOfRegions;
  } cases[] = {{"Figure 3: Rain in June", {2}}, {"Rain in June", {}}, {"Step 3 of the way", {}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.words);
    std::string objects;
    for (int32_t x = 1000; x < 3000; x += 200)
      objects += Box({1000, 2000, x, x + 100}, x == 1000 ? "fill=black @it" : "fill=black");
    objects += Lines(1000, 10, 600, 950) +
               At("TextLine \"" + std::string(c.words) + "\" size=10", {2200, 2280, 1000, 2400}) +
               At("TextLine \"and July\" size=10", {2300, 2380, 1000, 1500});
    GraphicsPage p(objects);
    p.Collect();
    zqGraphicElem& chart = p["it"];
    for (zqGraphicElem& bar : Principals(p.page)) {
      if (&bar != &chart) MergeGrElems(p.page, bar, chart);
    }
    chart.grType = zqGrFigure;
    int32_t lines = 0;
    for (int32_t i = 0; i < p.page.LineCount(); ++i) AttachOneTextLineToFigure(p.page, chart, i, lines);
    chart.crossedLineCount = lines;
    EXPECT_EQ(MakeRegionsOfFigureText(p.page), !c.linesOfRegions.empty());
    EXPECT_EQ(p.LinesOfEach(p.page.regionList.get()), c.linesOfRegions);
    EXPECT_EQ(std::ranges::count(p.page.lines, chart.id, &zqTxtLn::figureNumb),
              c.linesOfRegions.empty() ? 12 : 10);
  }
}

}  // namespace
