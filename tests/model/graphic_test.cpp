/*
 * Checks how path data is classified, simplified, clipped and cut. A path is a flat list of
 * numbers in which a code is followed by its coordinates, y before x: 0 starts at a point, 1 draws
 * a line to one, 5 gives a rectangle as top, left, bottom, right, and 6 closes. The first tests
 * run on bare data or on pages made from text. The cutting test also needs page content to cut, so
 * PathContent puts host tables in place whose functions work on the global list of paths, and the
 * test then compares that list with the model's objects.
 */
#include "model/graphic.h"

#include <gtest/gtest.h>

#include <memory>
#include <vector>

#include "host/content.h"
#include "host/core.h"
#include "model/page_element.h"
#include "run/session.h"
#include "tests/model/page_text.h"

namespace {

using Data = std::vector<int32_t>;

// Unstroked paths come with a width below 0.
constexpr float kFillOnly = -1;

// The cases come in pairs around a limit. A stroke 8 long is a line and one 7 long a rectangle; a
// bar of 299 by 73 is a line and one of 303 by 74 is not; ends one unit apart still count as
// straight over a length of 64 but not of 63. Middles are rounded up: a bar from 580 to 587 has
// its middle at 583.5 and becomes a line at 584.
TEST(Graphic, PathsAreToldApartAndSimplified) {
  const struct {
    const char* what;
    Data data;
    bool filled;
    float width;
    bool butt;
    zqCSOType type;
    Data simple;
    // Cases that leave this out are filled by the other rule. It decides between two cases with
    // the same data: under even-odd the boxes 300..580 and 300..587 leave a strip 580..587, which
    // is a line, while otherwise they stay a graphic as it was.
    bool evenOdd = false;
  } cases[] = {
      {"a hairline", {0, 10, 10, 1, 10, 18}, false, 0.4f, true, zqTypeHorizontalLine, {0, 11, 10, 1, 11, 18}},
      {"too short for a line", {0, 10, 10, 1, 10, 17}, false, 0.4f, true, zqTypeRect, {5, 10, 10, 11, 17}},
      {"thick and short", {0, 0, 100, 1, 80, 100}, false, 100, true, zqTypeRect, {5, 0, 50, 80, 150}},
      {"a filled bar",
       {5, 100, 50, 104, 650},
       true,
       kFillOnly,
       true,
       zqTypeHorizontalLine,
       {0, 102, 50, 1, 102, 650}},
      {"as thick as lines get",
       {5, 0, 0, 299, 73},
       true,
       kFillOnly,
       true,
       zqTypeVerticalLine,
       {0, 0, 37, 1, 299, 37}},
      {"thicker", {5, 0, 0, 303, 74}, true, kFillOnly, true, zqTypeRect, {5, 0, 0, 303, 74}},
      {"straight, though its ends were rounded apart",
       {0, 600, 300, 1, 601, 364},
       false,
       4,
       true,
       zqTypeHorizontalLine,
       {0, 601, 300, 1, 601, 364}},
      {"a piece of a curve",
       {0, 600, 300, 1, 601, 363},
       false,
       4,
       true,
       zqTypeGraphicLine,
       {0, 600, 300, 1, 601, 363}},
      {"slanted, and a last point without use",
       {0, 0, 0, 1, 50, 40, 0, 9, 9},
       false,
       1,
       true,
       zqTypeGraphicLine,
       {0, 0, 0, 1, 50, 40}},
      {"closed, then moved on",
       {0, 0, 0, 1, 50, 40, 6, 0, 9, 9},
       false,
       1,
       true,
       zqTypeGraphicLine,
       {0, 0, 0, 1, 50, 40}},
      {"a curve that is none",
       {0, 0, 0, 4, 0, 0, 50, 40},
       false,
       1,
       true,
       zqTypeGraphicLine,
       {0, 0, 0, 1, 50, 40}},
      {"a real curve",
       {0, 0, 0, 4, 20, 0, 50, 40},
       false,
       1,
       true,
       zqTypeGraphic,
       {0, 0, 0, 4, 20, 0, 50, 40}},
      {"a rectangle of lines",
       {0, 0, 0, 1, 0, 400, 1, 300, 400, 1, 300, 0, 6},
       true,
       kFillOnly,
       true,
       zqTypeRect,
       {5, 0, 0, 300, 400}},
      {"open, one unit off a parallelogram",
       {0, 0, 100, 1, 0, 500, 1, 300, 400, 1, 300, 1},
       true,
       kFillOnly,
       true,
       zqTypeParallelogram,
       {0, 0, 100, 1, 0, 500, 1, 300, 400, 1, 300, 1, 6}},
      {"a border that meets others at its corners",
       {0, 0, 10, 1, 0, 990, 1, 5, 1000, 1, 10, 990, 1, 10, 10, 1, 5, 0, 6},
       true,
       kFillOnly,
       true,
       zqTypeHorizontalLine,
       {0, 5, 0, 1, 5, 1000}},
      {"a border that is left of one rectangle without another",
       {5, 0, 0, 1, 1000, 5, 6, 0, 0, 1000},
       true,
       kFillOnly,
       true,
       zqTypeHorizontalLine,
       {0, 3, 0, 1, 3, 1000}},
      {"the border below a box, left of it without what it holds",
       {5, 300, 0, 580, 1000, 5, 300, 0, 587, 1000},
       true,
       kFillOnly,
       true,
       zqTypeHorizontalLine,
       {0, 584, 0, 1, 584, 1000},
       true},
      {"the border left of a box, whose corners are rounded",
       {5, 300, 0, 600, 1000, 5, 301, 6, 600, 1000},
       true,
       kFillOnly,
       true,
       zqTypeVerticalLine,
       {0, 300, 3, 1, 600, 3},
       true},
      {"a box painted twice",
       {5, 300, 0, 580, 1000, 5, 300, 0, 587, 1000},
       true,
       kFillOnly,
       true,
       zqTypeGraphic,
       {5, 300, 0, 580, 1000, 5, 300, 0, 587, 1000}},
      {"a frame of two rectangles",
       {5, 0, 0, 300, 1000, 5, 6, 6, 294, 994},
       true,
       kFillOnly,
       true,
       zqTypeGraphic,
       {5, 0, 0, 300, 1000, 5, 6, 6, 294, 994}},
      {"two lines beside each other",
       {5, 0, 0, 1, 1000, 5, 20, 0, 26, 1000},
       true,
       kFillOnly,
       true,
       zqTypeGraphic,
       {5, 0, 0, 1, 1000, 5, 20, 0, 26, 1000}},
      {"a thin wedge",
       {0, 0, 0, 1, 5, 1000, 1, 10, 0, 6},
       true,
       kFillOnly,
       true,
       zqTypeGraphic,
       {0, 0, 0, 1, 5, 1000, 1, 10, 0, 6}},
      {"two units off",
       {0, 0, 100, 1, 0, 500, 1, 300, 400, 1, 300, 2},
       true,
       kFillOnly,
       true,
       zqTypeGraphic,
       {0, 0, 100, 1, 0, 500, 1, 300, 400, 1, 300, 2}},
      {"cut off within a line",
       {0, 10, 10, 1, 10, 600, 1, 20},
       false,
       1,
       true,
       zqTypeHorizontalLine,
       {0, 11, 10, 1, 11, 600}},
      {"as far as coordinates go",
       {5, INT32_MIN, 0, INT32_MAX, 100},
       true,
       kFillOnly,
       true,
       zqTypeRect,
       {5, INT32_MIN, 0, INT32_MAX, 100}},
      {"nothing", {}, true, kFillOnly, true, zqTypeGraphic, {}},
  };
  // Without a graphic the call must only tell the type and leave the data alone. That check comes
  // first, because the second call, which gets a graphic, rewrites the same data into its simple
  // form.
  for (const auto& test : cases) {
    Data data = test.data;
    EXPECT_EQ(zqGraphic::CheckPathType(data, test.filled, test.evenOdd, test.width, test.butt, nullptr),
              test.type)
        << test.what;
    EXPECT_EQ(data, test.data) << test.what;
    zqGraphic graphic(zqTypeGraphic, false);
    graphic.m_filled = test.filled;
    EXPECT_EQ(zqGraphic::CheckPathType(data, test.filled, test.evenOdd, test.width, test.butt, &graphic),
              test.type)
        << test.what;
    EXPECT_EQ(data, test.simple) << test.what;
  }
}

// The stroke runs from y 0 to 80 at x 100 and is 100 wide, so it paints x 50 to 150, which is
// wider than it is long. What was the stroke colour has to come back as the fill, and the layer
// has to come along. The data of the old object is empty afterwards, so it cannot be converted a
// second time.
TEST(Graphic, AThickShortStrokeBecomesAFilledRectangle) {
  TestPage page("Page\n  Graphic @stroke path=0,0,100,1,80,100 linewidth=100 stroke=red layer=2");
  auto& stroke = page.Get<zqGraphic>("stroke");
  const std::unique_ptr<zqGraphic> made(stroke.CheckConversion());
  ASSERT_EQ(made->m_type, zqTypeRect);
  EXPECT_EQ(PrintPage(*made), "GraphicRect y0..82 x50..152 layer=2 fill=red\n");
  EXPECT_EQ(static_cast<zqGraphicRect&>(*made).Length(2), 80);
  EXPECT_TRUE(stroke.m_data.empty());
}

// The points span y 100 to 200 and x 100 to 300, and the rectangles end one past the last point,
// hence 201 and 301. A clip that ends at y 150 shortens only the visible one. Once the clip ends
// at y 50 nothing is left to see, and the data is given up.
TEST(Graphic, APathOfWhichNothingIsVisibleIsDropped) {
  TestPage page("Page\n  Graphic @a path=0,100,100,1,200,200,1,100,300");
  auto& a = page.Get<zqGraphic>("a");
  int clip = 0;
  // The address of a local variable serves as a clip handle that differs from others; the outline
  // is what counts here.
  a.m_clipIndex =
      page.window->AddToClipCache(reinterpret_cast<HostClip>(&clip), zqOutline(zqRect(0, 150, 0, 5000)));
  zqRect own, visible;
  a.CalculateEnclosingRects(own, visible);
  EXPECT_EQ(own, zqRect(100, 201, 100, 301));
  EXPECT_EQ(visible, zqRect(100, 150, 100, 301));
  EXPECT_FALSE(a.m_dataReleased);
  // Changes the cached clip in place, so the graphic keeps its index and the next calculation
  // meets a smaller clip.
  page.window->CheckClipCache(a.m_clipIndex)->rect = zqRect(0, 50, 0, 50);
  a.CalculateEnclosingRects(own, visible);
  EXPECT_TRUE(a.m_dataReleased);
  EXPECT_TRUE(a.m_data.empty());
}

TEST(Graphic, WhatAStrokeDoesBeyondThePageIsNotSeen) {
  // Below the page it goes far to the left, under text that stands beside what is seen.
  TestPage page("Page\n  Graphic @a path=0,100,300,1,200,400,1,900,350,1,900,0,1,950,0 stroke=red");
  auto& a = page.Get<zqGraphic>("a");
  int clip = 0;
  a.m_clipIndex =
      page.window->AddToClipCache(reinterpret_cast<HostClip>(&clip), zqOutline(zqRect(0, 500, 0, 5000)));
  zqRect own, visible;
  a.CalculateEnclosingRects(own, visible);
  EXPECT_EQ(own, zqRect(100, 951, 0, 401));
  // Cutting the own rectangle by the clip would give a left side of 0. The stroke gets to x 0 only
  // at y 900, though, and where it leaves the clip at y 500 it is near x 379, so the visible part
  // starts at 300.
  EXPECT_EQ(visible, zqRect(100, 500, 300, 401));
}

// --- Cutting, with page content that holds nothing but paths

struct Path {
  int32_t kind = kHostElemPath;
  Data data;
  std::uintptr_t client = 0;  // the content it belongs to
};
// The functions put into the host tables capture nothing, so what they work on has to be global.
// The order in here is the order of the elements on the page, and the list owns them.
std::vector<Path*> content;

// A handle is simply the address of a Path, so this cast holds only for handles that were made
// from one.
Path& At(HostCounted handle) { return *static_cast<Path*>(handle.object); }

class PathContent {
 public:
  PathContent() {
    content.clear();
    m_core.provide(HostErrorPushHandler, [](void*, HostErrorHandler) {}).provide(HostErrorPopHandler, [] {});
    m_read.provide(HostElemGetType, [](HostCounted e) { return At(e).kind; })
        .provide(HostElemAcquire, [](HostCounted) {})
        .provide(HostElemRelease, [](HostCounted) {})
        .provide(HostElemGetClip, [](HostElem) { return HostClip(); })
        .provide(HostElemGetGState, [](HostElem, HostGState*, std::int32_t) {})
        .provide(HostElemGetMatrix, [](HostElem, HostMatrix*) {})
        .provide(HostPathElemGetPaintOp, [](HostElem) { return std::uint32_t{kHostFill}; })
        .provide(HostPathElemGetData,
                 [](HostElem e, std::int32_t* out, std::int32_t size) {
                   // Sizes are in bytes, four for each number. The full size is returned whether
                   // or not there is a buffer, so a caller can ask for it with null first and then
                   // fetch the data.
                   if (out != nullptr) std::copy_n(At(e).data.begin(), size / 4, out);
                   return static_cast<std::int32_t>(4 * At(e).data.size());
                 })
        .provide(HostContentGetNumElems,
                 [](HostContent) { return static_cast<std::int32_t>(content.size()); })
        .provide(HostContentGetElem, [](HostContent, std::int32_t i) {
          return reinterpret_cast<HostElem>(content[static_cast<size_t>(i)]);
        });
    m_write
        .provide(HostElemGetClientData, [](HostCounted e, HostExtension, HostAtom) { return At(e).client; })
        .provide(HostElemSetClientData,
                 [](HostCounted e, HostExtension, HostAtom, std::uintptr_t value) { At(e).client = value; })
        .provide(HostPathElemSetData, [](HostElem e, const std::int32_t* data,
                                         std::int32_t size) { At(e).data.assign(data, data + size / 4); })
        .provide(HostElemCopy,
                 [](HostElem e, std::int32_t) {
                   // The copy starts with client 0 and so belongs to no content yet, and it is
                   // freed by the destructor only once it has been added to the list.
                   return reinterpret_cast<HostElem>(new Path{At(e).kind, At(e).data});
                 })
        .provide(HostContentAddElem, [](HostContent, std::int32_t after, HostElem e) {
          // The new element goes behind the one at this index, so -1 would put it at the front.
          content.insert(content.begin() + after + 1, &At(e));
        });
  }
  ~PathContent() {
    for (Path* path : content) delete path;
    content.clear();
  }

  // Gives the graphic an element with the same data, marked as belonging to m_owner, which stands
  // for the content. The graphic needs its data before this call, as the element gets a copy of
  // it.
  void Attach(zqGraphic& graphic) {
    m_owner.kind = kHostElemContent;
    content.push_back(new Path{kHostElemPath, graphic.m_data, reinterpret_cast<std::uintptr_t>(&m_owner)});
    graphic.m_contentKind = VylCntPath;
    graphic.AttachPDEObject(new VylPDEObj(reinterpret_cast<HostElem>(content.back())), false);
  }

 private:
  Path m_owner;
  HostTableImpl<CoreTable> m_core;
  HostTableImpl<ContentReadTable> m_read;
  HostTableImpl<ContentWriteTable> m_write;
  // The swaps are declared after the tables, so they are built on existing slots and are gone
  // before the tables are. The constructor body fills the tables after that.
  HostTableSwap<CoreTable> m_coreInUse{m_core.slots()};
  HostTableSwap<ContentReadTable> m_readInUse{m_read.slots()};
  HostTableSwap<ContentWriteTable> m_writeInUse{m_write.slots()};
};

TEST(Graphic, AThinBarCutFromAPathBecomesALine) {
  // Declared before the page, so the page and its objects are taken down while the host tables and
  // the elements still exist.
  PathContent host;
  TestPage page("Page\n  Graphic @a path=5,0,0,50,50,5,100,50,104,650 fill=blue\n  Image @last");
  auto& a = page.Get<zqGraphic>("a");
  host.Attach(a);
  zqCSO::AddZOrderObjects(*page["last"], a);
  // Index 0 and index 10, the end of the data, leave nothing on one side of the cut, so there is
  // no new object and the content stays as it was. Index 5 is where the second rectangle starts.
  EXPECT_EQ(a.SplitGrfx(0, true), nullptr);
  EXPECT_EQ(a.SplitGrfx(10, true), nullptr);
  ASSERT_EQ(content.size(), 1u);

  zqGraphic* bar = a.SplitGrfx(5, true);
  ASSERT_NE(bar, nullptr);
  EXPECT_EQ(bar, a.Next());
  EXPECT_EQ(bar->m_partNum, 5);
  // Both parts keep the serial number they came from, and the part number is the index of the cut,
  // so a part can be traced back to its place in the old path.
  EXPECT_EQ(bar->m_origSerial, a.m_origSerial);
  EXPECT_EQ(content[0]->data, (Data{5, 0, 0, 50, 50}));
  EXPECT_EQ(content[1]->data, (Data{5, 100, 50, 104, 650}));
  EXPECT_EQ(page.session->m_process.GetModifyData(zqModifyCreated) & zqTypeGraphic, 0u)
      << "cutting creates nothing";

  // The bar covers the rows 100 to 104, which are five, with the middle at 102. So the line is 5
  // wide, and the blue of the fill has become its stroke.
  const std::unique_ptr<zqGraphic> line(bar->CheckConversion());
  ASSERT_EQ(line->m_type, zqTypeHorizontalLine);
  EXPECT_EQ(line->m_data, (Data{0, 102, 50, 1, 102, 650}));
  EXPECT_EQ(line->m_lineWidth, 5);
  EXPECT_EQ(line->m_dashStyle, zqLineSolid);
  EXPECT_TRUE(line->m_strokeColor.IsSet() && !line->m_fillColor.IsSet());
  EXPECT_EQ(static_cast<zqGraphicLine&>(*line).m_length, 600);
  EXPECT_EQ(line->m_visRect, zqRect(100, 105, 50, 651));
  line->GenerateOutline(0, true);
  // Five rows times the 601 columns from 50 to 650.
  EXPECT_EQ(line->VisOutline().Area(), 3005u);
}

}  // namespace
