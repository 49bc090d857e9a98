/*
 * Checks when a frame round text stops counting as a figure. Each case puts a frame, its contents
 * and sixteen lines of other text on a page, collects the graphics, may merge a part into the
 * frame and then lets SetTextFramesAside judge it. The type the frame ends with is compared with
 * the one the case names.
 */
#include "ks/regions/graphics/stage/steps.h"

#include "tests/ks/regions/graphics/graphics_page.h"

namespace {

TEST(TextFrames, AreNoDrawings) {
  // Rectangles are top, bottom, left, right: the frame is 600 high and 3900 wide. The loop finds
  // it again by the mark "it".
  const std::string frame = Box({3000, 3600, 600, 4500}, "linewidth=4 @it");
  const std::string words = Lines(3020, 5, 700, 1500);
  const struct {
    const char* what;
    std::string objects;
    int32_t kind;
  } cases[] = {
      {"a block of a form", frame + Rule({3300, 3304, 600, 4500}, "@part") + words, zqGrArtifact},
      {"a box with no more words than strokes",
       frame + Rule({3300, 3304, 600, 4500}, "@part") + Lines(3020, 1, 700, 1500), zqGrFigure},
      {"a panel and its border for one line",
       frame + Box({3000, 3600, 600, 4500}, "fill=gray200 @part") + Lines(3020, 1, 700, 1500), zqGrArtifact},
      {"a panel with a shadow for two lines",
       frame + At("FormXObj", {3010, 3640, 4500, 4540}, "shading @part") + Lines(3020, 2, 700, 1500),
       zqGrArtifact},
      {"a chart with a bar in two colours",
       frame + At("FormXObj", {3100, 3500, 2000, 2400}, "shading @part") + words, zqGrFigure},
      {"a notice with a sign", frame + At("Image", {3100, 3500, 2000, 2400}) + words, zqGrArtifact},
      {"a chart with a bar", frame + Box({3100, 3500, 2000, 2400}, "fill=black @part") + words, zqGrFigure},
      {"a frame round a curve",
       frame + At("Graphic", {3100, 3500, 2000, 4000}, "linewidth=4 path=0,3100,2000,1,3500,4000") + words,
       zqGrFigure},
      {"a box that an arrow leads to", frame + Rule({3300, 3304, 4520, 4900}) + words, zqGrFigure},
      {"a note that looks like one to which a line leads",
       frame + words + Box({4000, 4600, 600, 4500}, "linewidth=4") + Lines(4020, 5, 700, 1500) +
           Rule({4300, 4304, 4520, 4900}),
       zqGrFigure},
  };
  for (const auto& c : cases) {
    GraphicsPage p(c.objects + Lines(1000, 16));
    p.Collect();
    zqGraphicElem& element = p["it"];
    // Starting as a figure, the frame can only end as zqGrArtifact if SetTextFramesAside changes
    // it.
    element.grType = zqGrFigure;
    // The merge has to come first, so that the frame is judged together with its part. Objects
    // without the mark, such as the image or the arrow, stay elements of their own.
    if (c.objects.find("@part") != std::string::npos) MergeGrElems(p.page, p["part"], element);
    SetTextFramesAside(p.page);
    EXPECT_EQ(element.grType, c.kind) << c.what;
  }
}

}  // namespace
