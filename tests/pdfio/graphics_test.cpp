/*
 * Checks what paths, images and forms of a page become as objects: their class, the place where
 * they show, and properties such as dash style, transparency and rotation. Several tests write a
 * content stream, let ImportPage make objects from its elements and compare a short text of class
 * and visible rectangle. Places are counted from the top left of the page as it is shown, 600
 * units to the inch, so 72 points are 600 units; very wide pages use a coarser unit. Others look
 * at the path data that remain once an object was made.
 */
#include <cmath>
#include <numbers>

#include "tests/pdfio/import_page.h"

namespace {

// Top and bottom come before left and right, the order in which a zqRect is constructed too.
std::string sides(const zqRect& r) {
  return std::to_string(r.top) + " " + std::to_string(r.bottom) + " " + std::to_string(r.left) + " " +
         std::to_string(r.right);
}
// Tells two failures apart: "refused" means that no object was made, "unseen" that there is one
// but its visible rectangle is not valid, as when the clip leaves nothing of it.
std::string shown(zqCSO* object) {
  if (object == nullptr) return "refused";
  return std::string(object->Nickname()) + " " +
         (object->m_visRect.IsValid() ? sides(object->m_visRect) : "unseen");
}
std::string shown(const std::string& content, const std::string& entries = {}) {
  ImportPage page(pageShowing(content, entries));
  std::string all;
  for (std::int32_t i = 0; i < HostContentGetNumElems(page.content); ++i) {
    all += (i ? ", " : "") + shown(page.object(i).get());
  }
  return all;
}

// On a page 792 points high, a box from 72 to 108 has its top at 792 - 108 = 684 points, which is
// 5700 units, and its bottom at 6000; the expected sides may lie a unit or two further out. A
// stroke adds half its width: the default of 1 point moves the top to 5696. With 12 points and
// projecting caps the line becomes a rectangle that starts 50 units before its first point, at
// 550.
TEST(Graphics, PathsBecomeTheSimplestObjectThatShowsThem) {
  const struct {
    const char *content, *expected;
  } cases[] = {
      {"72 72 144 36 re f", "GraphicRect 5700 6002 600 1802"},
      {"72 72 144 36 re S", "GraphicRect 5696 6004 596 1804"},
      {"216 108 -144 -36 re f", "GraphicRect 5700 6002 600 1802"},
      {"72 72 m 72 72 144 36 re f", "GraphicRect 5700 6002 600 1802"},
      {"1 w 72 72 m 216 72 l S", "HorzLine 5996 6005 600 1801"},
      {"2 J 12 w 72 72 m 216 72 l S", "GraphicRect 5950 6052 550 1852"},
      {"72 72 m 72 108 l S", "VertLine 5700 6001 596 605"},
      {"72 72 m 216 108 l S", "GraphicLine 5696 6005 596 1805"},
      {"72 72 144 1 re f", "HorzLine 5992 6001 600 1801"},
      {"72 72 m 216 72 l 226 108 l 82 108 l h f", "Parallelogram 5700 6001 600 1884"},
      {"72 72 m 216 72 l 150 108 l f", "Graphic 5700 6001 600 1801"},
      // Points that nothing is drawn from are no part of the path, however many there are.
      {"1 1 m 2 2 m 3 3 m 4 4 m 5 5 m 6 6 m 7 7 m 8 8 m 9 9 m 10 10 m 72 72 m 216 72 l S",
       "HorzLine 5996 6005 600 1801"},
      {"72 72 m 72 72 m h S", "Graphic unseen"},
      // Borders: what one box leaves of another, and strokes with hooks for round corners along the edge of a
      // cell.
      {"72 72 m 216 72 l h 72 72 m 216 72 l 216 72.5 l 72 72.5 l h f*", "HorzLine 5996 6001 600 1801"},
      {"72 72 m 216 72 l h 72 99 m 216 99 l 216 99.5 l 72 99.5 l h f*", "Graphic 5771 6001 600 1801"},
      {"72 72 m 216 72 l 214 108 l 74 108 l h W n 1.4 w 72 72.7 m 72 72 72 72 72 72 c 216 72 l 216 72 216 72 "
       "216 72 c S",
       "HorzLine 5994 6001 600 1801"},
      {"1.4 w 72 80 m 72 72 72 72 72 72 c 216 72 l S", "Graphic 5933 6006 593 1801"},
      // What the clip leaves of them.
      {"0 90 612 100 re W n 72 72 144 36 re f", "GraphicRect 5700 5850 600 1802"},
      {"0 300 612 100 re W n 72 72 144 36 re f", "GraphicRect unseen"},
      {"72 72 m 216 72 l 150 300 l W n 72 72 144 36 re f", "Graphic 5700 6000 600 1800"},
      {"0 0 100 100 re 50 50 100 100 re W n 72 72 144 36 re f", "Graphic 5700 6000 600 1250"},
      // The title of a frame interrupts it.
      {"0 0 612 792 re 80 100 40 16 re W* n 72 72 144 36 re S", "GraphicRect 5696 6004 596 1804"},
      {"72 72 m 216 72 l 150 108 l W n 72 72 144 36 re S", "Graphic 5700 6001 600 1801"},
  };
  for (const auto& c : cases) EXPECT_EQ(shown(c.content), c.expected) << c.content;
}

// 2 inches from the left, 1 from the top, 2 wide and half an inch high: on the page as it lies in the file.
TEST(Graphics, StandWhereATurnedOrLargePageShowsThem) {
  // Turned by 90, the distance from the top becomes the distance from the right: 72 points from
  // the right of a page now 792 wide is 720, or 6000 units. A page 7300 points wide has 150 units
  // to the inch instead of 600, so the same 144 points from the left are 300 and not 1200.
  const struct {
    int width, height, turn;
    const char* expected;
  } cases[] = {
      {612, 792, 0, "GraphicRect 600 902 1200 2402"},
      {612, 792, 90, "GraphicRect 1200 2402 5700 6002"},
      {612, 792, 180, "GraphicRect 5700 6002 2700 3902"},
      {612, 792, 270, "GraphicRect 2700 3902 600 902"},
      {7300, 792, 0, "GraphicRect 150 227 300 602"},
      {7300, 792, 90, "GraphicRect 300 602 1425 1502"},
      {7300, 792, 180, "GraphicRect 1425 1502 14608 14910"},
      {7300, 792, 270, "GraphicRect 14608 14910 150 227"},
  };
  for (const auto& c : cases) {
    ImportPage page(
        pageShowing("144 684 144 36 re f", "/Rotate " + std::to_string(c.turn), {}, c.width, c.height));
    EXPECT_EQ(shown(page.object(0).get()), c.expected) << c.width << " turned by " << c.turn;
  }
}

// The cast is unchecked: pass only an object made from a path element, and not a null one.
zqGraphic& graphic(const std::unique_ptr<zqCSO>& object) { return static_cast<zqGraphic&>(*object); }

// A gap of zero leaves the line whole, so [5 0] is solid, while a dash of zero shows nothing, so
// [0 4] is none. A single number serves as dash and gap alike: [3] is 3 on and 3 off.
TEST(Graphics, DashesAreToldApart) {
  const struct {
    const char* dash;
    zqLineStyle expected;
  } cases[] = {
      {"", zqLineSolid},           {"[] 0 d", zqLineSolid},       {"[5 0] 0 d", zqLineSolid},
      {"[3 1] 0 d", zqLineDotted}, {"[9 2] 0 d", zqLineDashed},   {"[0 4] 0 d", zqLineNone},
      {"[3] 0 d", zqLineDotted},   {"[9 1 9] 0 d", zqLineDotted},
  };
  for (const auto& c : cases) {
    ImportPage page(pageShowing(c.dash + std::string(" 72 72 m 216 72 l S")));
    EXPECT_EQ(graphic(page.object(0)).m_dashStyle, c.expected) << c.dash;
  }
}

// Either alpha below 1 is enough. /CA belongs to strokes, yet it counts here although the path is
// only filled.
TEST(Graphics, WhatIsPaintedSeeThroughIsTransparent) {
  const struct {
    const char* state;
    bool expected;
  } cases[] = {{"/ca 0.5", true},      {"/CA 0.5", true},       {"/ca 1", false},
               {"/BM /Normal", false}, {"/BM /Multiply", true}, {"/LW 3", false}};
  for (const auto& c : cases) {
    ImportPage page(pageShowing("/G gs 72 72 144 36 re f",
                                "/Resources << /ExtGState << /G << " + std::string(c.state) + " >> >> >>"));
    EXPECT_EQ(graphic(page.object(0)).m_transparent, c.expected) << c.state;
  }
}

TEST(Graphics, CleaningAPathChangesNothingThatIsDrawn) {
  const struct {
    const char* content;
    std::vector<std::int32_t> operators;
  } cases[] = {
      {"1 1 m 2 2 m 3 3 l 4 4 m S", {kHostMoveTo, kHostLineTo}},
      {"1 1 m 5 5 9 9 re S", {kHostRectangle}},
      // With round caps this is a dot at 1 1.
      {"1 1 m h 5 5 m 6 6 l 7 7 m S", {kHostMoveTo, kHostClosePath, kHostMoveTo, kHostLineTo}},
  };
  for (const auto& c : cases) {
    ImportPage page(pageShowing(c.content));
    const HostElem path = HostContentGetElem(page.content, 0);
    // Called for its effect on the element and not for its result: making the object cleans the
    // path, and ReadPath must come afterwards to see what is left. The element itself was fetched
    // before.
    page.object(0);
    std::vector<std::int32_t> operators;
    const auto words = zqPDFData::ReadPath(path);
    // The words hold an operator followed by its operands, and kHostPathWords gives the length of
    // both together. Stepping by anything else would take a coordinate for an operator.
    for (std::size_t i = 0; i < words.size(); i += static_cast<std::size_t>(kHostPathWords[words[i]])) {
      operators.push_back(words[i]);
    }
    EXPECT_EQ(operators, c.operators) << c.content;
  }
}

// The shape of an L, then what lies to the right of its upright. The second counts only as even-odd.
TEST(Graphics, ClipsNarrowEachOther) {
  const std::string outer = "72 72 m 216 72 l 216 108 l 144 108 l 144 216 l 72 216 l W n 0 0 612 792 re f ";
  const std::string inner = "150 0 m 612 0 l 612 300 l 150 300 l 150 299 l ";
  // The clips share the strip from 150 to 216 points across and 72 to 108 up, which is 1250 to
  // 1800 and 5700 to 6000 units. The second object must come out the same whether or not the
  // first, which has the outer clip alone, was made before it.
  for (const bool outerFirst : {true, false}) {
    ImportPage page(pageShowing(outer + inner + "W* n 0 0 612 792 re f"));
    if (outerFirst) page.object(0);
    EXPECT_EQ(shown(page.object(1).get()), "GraphicRect 5700 6001 1250 1801") << outerFirst;
  }
  EXPECT_EQ(shown(outer + inner + "W n 0 0 612 792 re f"),
            "Graphic 4800 6001 600 1801, Graphic 4800 6001 600 1801");
}

// Letters that reach through an underline leave gaps in it. Where the clip takes an end, it is no line.
TEST(Graphics, ALineWithGapsIsALine) {
  // Under the even-odd rule a box inside the large one is a hole. The gaps lie within the line
  // from 72 to 216 points, so both its ends survive. The other hole begins at 180 and takes the
  // right end away, which leaves 1500 units instead of 1800.
  const std::string all = "0 0 612 792 re ", gaps = "90 90 30 20 re 140 90 40 20 re ",
                    end = "180 90 60 20 re ";
  const std::string line = "W* n 72 100 144 0.75 re f";
  EXPECT_EQ(shown(all + gaps + line), "HorzLine 5760 5768 600 1801");
  EXPECT_EQ(shown(all + end + line), "Graphic 5760 5768 600 1500");
}

TEST(Graphics, ARoundCornerIsOneCurve) {
  // Writes a quarter of a circle of radius 36 around x, y as that many Bezier curves. The control
  // points lie on the tangents at a distance of 4/3 tan(step / 4) radii, about 0.552 for a single
  // piece. The starting point is not written, so the path must already have arrived there.
  const auto arc = [](int pieces, double x, double y, int quarter) {
    std::string all;
    const double step = std::numbers::pi / 2 / pieces, reach = 4.0 / 3 * std::tan(step / 4);
    const auto at = [&](double angle, double ahead) {
      const double c = std::cos(angle), s = std::sin(angle);
      return std::to_string(x + 36 * (c - ahead * s)) + " " + std::to_string(y + 36 * (s + ahead * c)) + " ";
    };
    for (int i = quarter * pieces; i < (quarter + 1) * pieces; ++i)
      all += at(i * step, reach) + at((i + 1) * step, -reach) + at((i + 1) * step, 0) + "c ";
    return all;
  };
  const auto words = [](const std::string& path) {
    ImportPage page(pageShowing(path + "h S"));
    return static_cast<zqGraphic&>(*page.object(0)).m_data.size();
  };
  for (const int pieces : {1, 2, 4, 16}) {
    // A move and a line take 3 words, a curve 7 and a close 1. Whatever the number of pieces, each
    // of the four sides must end up as one line and one curve, 44 words in all.
    EXPECT_EQ(
        words("236 100 m 236 200 l " + arc(pieces, 200, 200, 0) + "100 236 l " + arc(pieces, 100, 200, 1) +
              "64 100 l " + arc(pieces, 100, 100, 2) + "200 64 l " + arc(pieces, 200, 100, 3)),
        3 + 4 * (3 + 7) + 1)
        << pieces;
  }
  std::string circle = "236 200 m ";
  for (int quarter = 0; quarter < 4; ++quarter) circle += arc(16, 200, 200, quarter);
  // Curves that are no corner between straight sides keep their number: the full circle still has
  // its 64 pieces, and the waves below their 10.
  EXPECT_EQ(words(circle), 3 + 64 * 7 + 1);
  std::string waves = "72 72 m ";
  for (int x = 72; x < 272; x += 20)
    waves +=
        std::to_string(x + 5) + " 90 " + std::to_string(x + 15) + " 54 " + std::to_string(x + 20) + " 72 c ";
  EXPECT_EQ(words(waves), 3 + 10 * 7 + 1);
}

TEST(Images, AndFormsKnowWhatTheyAre) {
  const std::string picture =
      "/Subtype /Image /Width 2 /Height 1 /ColorSpace /DeviceGray /BitsPerComponent 8 ";
  const std::vector<std::string> more = {
      streamObject("ab", picture),
      streamObject("ab", picture + "/OC 9 0 R /SMask 5 0 R"),
      streamObject("0 0 5 5 re f", "/Subtype /Form /BBox [0 0 10 10] /StructParents 3"),
      streamObject("ab", "/Subtype /Image /Width 0 /Height 1 /ColorSpace /DeviceGray /BitsPerComponent 8"),
      "<< /Type /OCG /Name (Layer) >>",
  };
  ImportPage page(
      pageShowing("q 0 72 -144 0 300 300 cm /A Do Q q 9 0 0 9 0 0 cm /B Do Q /F Do q 9 0 0 9 0 0 cm /Z Do Q",
                  "/Resources << /XObject << /A 5 0 R /B 6 0 R /F 7 0 R /Z 8 0 R >> >>", more));
  const auto a = page.object(0), b = page.object(1), form = page.object(2);
  ASSERT_TRUE(a && b && form);
  const auto& first = static_cast<zqImage&>(*a);
  // The matrix turns the unit square by a quarter and spans 156 to 300 points across and 300 to
  // 372 up. That makes 1300 to 2500 units from the left and 3500 to 4100 from the top.
  EXPECT_EQ(sides(first.m_rect), "3500 4100 1300 2500");
  EXPECT_TRUE(first.m_external);
  EXPECT_FALSE(first.m_mask);
  EXPECT_NEAR(first.m_rotation, 1.5708, 0.001);
  EXPECT_EQ(first.OptionalContentOCMD(), nullptr);
  EXPECT_TRUE(static_cast<zqImage&>(*b).m_mask);
  EXPECT_NE(b->OptionalContentOCMD(), nullptr);
  EXPECT_TRUE(b->m_ocFromObject);
  EXPECT_TRUE(static_cast<zqFormXObj&>(*form).m_hasStructParents);
  // This call has to come before the next check, as the refusal of the image with width 0 is what
  // fills m_refusal.
  EXPECT_EQ(page.object(3), nullptr);
  EXPECT_EQ(page.m_refusal, "at 0 0: an image without width or height");
}

// A program that lets shine through what lies below a box draws it as a form.
TEST(Forms, ThatPaintABoxAreNoPictures) {
  const struct {
    const char *content, *more;
    bool isTint;
  } cases[] = {
      {"50 0 m 0 0 l 0 20 l 100 20 l 100 0 l 50 0 l h f*", "/Group << /S /Transparency >>", true},
      {"0 0 100 20 re f", "/Group << /S /Transparency >> /Resources << >>", true},
      {"0 20 m 100 8 l 100 0 l 0 0 l 0 20 l h f*", "/Group << /S /Transparency >>", true},
      {"0 10 m 50 20 l 100 10 l 50 0 l h f", "/Group << /S /Transparency >>", false},
      {"0 0 m 20 20 l 40 0 l 60 20 l 80 0 l 100 20 l h f", "/Group << /S /Transparency >>", false},
      {"0 0 100 20 re f", "", false},
      {"0 0 m 0 20 100 20 100 0 c f", "/Group << /S /Transparency >>", false},
      {"0 0 10 20 re f 50 0 10 20 re f", "/Group << /S /Transparency >>", false},
      {"0 0 100 20 re S", "/Group << /S /Transparency >>", false},
  };
  // A tint needs the transparency group and one filled path of straight lines that covers the box
  // or, with a slanted top from 20 down to 8, a good part of it. Take away the group, add a second
  // path, stroke it or use a curve, and the form is none. The diamond, which touches the box only
  // at the middle of its sides, is none either.
  for (const auto& c : cases) {
    const std::string entries = "/Subtype /Form /BBox [0 0 100 20] ";
    ImportPage page(pageShowing("/F Do", "/Resources << /XObject << /F 5 0 R >> >>",
                                {streamObject(c.content, entries + c.more)}));
    const auto form = page.object(0);
    ASSERT_TRUE(form);
    EXPECT_EQ(static_cast<zqFormXObj&>(*form).m_shading, c.isTint) << c.content << c.more;
  }
}

// Setting a colour paints nothing, so such a form gets no visible rectangle even though its /BBox
// has a size. It is still made and not refused.
TEST(Forms, ThatDrawNothingHaveNoPlace) {
  const std::pair<const char*, bool> cases[] = {{"", false}, {"q 1 0 0 rg Q", false}, {"0 0 9 9 re f", true}};
  for (const auto& [content, isSeen] : cases) {
    ImportPage page(pageShowing("/F Do", "/Resources << /XObject << /F 5 0 R >> >>",
                                {streamObject(content, "/Subtype /Form /BBox [0 0 100 20]")}));
    const auto form = page.object(0);
    ASSERT_TRUE(form);
    EXPECT_EQ(form->m_visRect.IsValid(), isSeen) << content;
  }
}

// Tags are matched by case, as "figure" shows, and headings end at H6. An unknown tag or a null
// one falls back to a container.
TEST(Containers, AreToldByTheirTag) {
  const std::pair<const char*, zqCSOType> cases[] = {{"H6", zqTypeParagraph},     {"H7", zqTypeContainer},
                                                     {"Line", zqTypeField},       {"TH", zqTypeTableCell},
                                                     {"figure", zqTypeContainer}, {nullptr, zqTypeContainer}};
  for (const auto& [tag, type] : cases)
    EXPECT_EQ(zqPDFData::GetContainerType(tag), type) << (tag ? tag : "none");
}

}  // namespace
