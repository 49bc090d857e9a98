/*
 * Checks how colour spaces and values given in them turn into bytes and into the colours of
 * painted objects. The first test writes one space as object 4 of a small document and compares
 * its kind and component bytes as text. The other two draw rectangles on a page, let ImportPage
 * make objects of them and read the fill colour back as RGB; the last one sets up the colour cache
 * beforehand. Tints of the spot colour run from white at 0 to pure red at 1.
 */
#include "pdfio/fixed.h"
#include "tests/pdfio/import_page.h"

namespace {

// Gives the kind as a number, a colon and the component bytes, as in "1: 127": 0.5 becomes 32768
// in 16.16 fixed point, and 127.5 loses its half. An unset kind gives "0:" without bytes, whatever
// count holds. The list must not be longer than kMaxComponents, since the copy has no bound of its
// own.
std::string valuesOf(ObxObj space, std::initializer_list<double> values) {
  HostFixed parts[zqPDFData::kMaxComponents] = {};
  std::transform(values.begin(), values.end(), parts,
                 [](double v) { return static_cast<HostFixed>(v * 65536); });
  std::int32_t count = 0;
  std::uint8_t bytes[zqPDFData::kMaxComponents] = {};
  bool indexed = false;
  const auto kind = zqPDFData::GetColorValues(space, parts, count, bytes, indexed);
  std::string text = std::to_string(kind) + ":";
  for (std::int32_t i = 0; kind != zqColorUnset && i < count; ++i) text += " " + std::to_string(bytes[i]);
  return text;
}

// An index is first moved into the range of its table: with a highest index of 1, 9 reads entry 1
// and -1 reads entry 0. Entry 2 of an RGB table needs bytes 6 to 8, so a table of six bytes is
// refused there even if it claims 255.
TEST(Colors, OfEverySpace) {
  const struct {
    const char* space;
    std::initializer_list<double> values;
    const char* expected;
  } cases[] = {
      {"/DeviceGray", {0.5}, "1: 127"},
      {"/DeviceCMYK", {0.25, 0.5, 0, 0.25}, "3: 63 127 0 63"},
      {"/DeviceRGB", {-1, 2, 1}, "2: 0 255 255"},
      {"/Other", {1}, "0:"},
      {"7", {1}, "0:"},
      {"[]", {1}, "0:"},
      {"[/CalRGB << >>]", {0, 0.5, 1}, "5: 0 127 255"},
      {"[/Lab << /Range [-128 127 -100 100] >>]", {50, -128, 100}, "7: 127 0 255"},
      {"[/Lab << >>]", {100, 0, -200}, "7: 255 127 0"},
      {"[/Lab 3]", {50, 0, 0}, "0:"},
      {"[/ICCBased 5 0 R]", {0, 0.5, 1}, "8: 0 127 255"},
      {"[/ICCBased 6 0 R]", {0, 0.5, 1}, "0:"},     // claims 100,000 components
      {"[/ICCBased 7 0 R]", {0, 5}, "8: 127 127"},  // from -1 to 1 and from 0 to 10
      {"[/Separation /Red /DeviceRGB 8 0 R]", {1}, "10: 255"},
      {"[/DeviceN [/A /B] /DeviceRGB 8 0 R]", {1, 0}, "11: 255 0"},
      {"[/DeviceN [/A /B /C /D /E /F /G /H /I] /DeviceRGB 8 0 R]", {1}, "0:"},
      {"/Pattern", {}, "9:"},
      {"[/Pattern]", {}, "9:"},
      {"[/Pattern /DeviceGray]", {1}, "9: 255"},
      {"[/Pattern 4 0 R]", {1}, "0:"},  // over itself
      {"[/Indexed /DeviceRGB 1 <000102FFFEFD>]", {1}, "2: 255 254 253"},
      {"[/Indexed /DeviceRGB 1 <000102FFFEFD>]", {9}, "2: 255 254 253"},
      {"[/Indexed /DeviceRGB 1 <000102FFFEFD>]", {-1}, "2: 0 0 1"},
      {"[/Indexed /DeviceRGB -5 <000102FFFEFD>]", {1}, "2: 0 0 1"},
      {"[/Indexed /DeviceRGB 255 <000102FFFEFD>]", {2}, "0:"},
      {"[/Indexed /DeviceGray 9 9 0 R]", {3}, "1: 50"},
      {"[/Indexed /DeviceGray 9 9 0 R]", {6}, "0:"},
      {"[/Indexed 4 0 R 1 <0001>]", {1}, "0:"},  // over itself
  };
  for (const auto& c : cases) {
    // The order of these objects fixes the numbers used in the cases: the space is 4, the profiles
    // are 5 to 7, the tint function is 8 and the lookup stream is 9. A space that refers to 4
    // therefore contains itself.
    OpenDocument document(
        pageOf(100, 100,
               {c.space, streamObject("x", "/N 3"), streamObject("x", "/N 100000"),
                streamObject("x", "/N 2 /Range [-1 1 0 10]"),
                "<< /FunctionType 2 /Domain [0 1] /C0 [1 1 1] /C1 [1 0 0] /N 1 >>", streamObject("012345")}));
    VylQXAtomsInit();
    EXPECT_EQ(valuesOf(document.object(4), c.values), c.expected) << c.space;
  }
}

std::string painted(const std::unique_ptr<zqCSO>& object) {
  std::uint8_t r = 0, g = 0, b = 0;
  object->m_fillColor.GetRGB(r, g, b);
  return std::to_string(r) + " " + std::to_string(g) + " " + std::to_string(b);
}

TEST(Colors, OfWhatIsPainted) {
  const struct {
    const char *operators, *expected;
  } cases[] = {
      {"", "0 0 0"},
      {"0.25 0.5 0 0.25 k", "129 65 192"},
      {"0.2 0 0 0.9 k", "0 26 26"},
      {"1 0.5 0 rg", "255 127 0"},
      {"/Index cs 1 sc", "255 254 253"},
      {"/Spot cs 1 scn", "255 0 0"},
      {"/Spot cs 0 scn", "255 255 255"},
      {"/Pattern cs /P scn", "127 127 127"},
  };
  const std::string resources =
      "/Resources << /ColorSpace << /Index [/Indexed /DeviceRGB 1 <000102FFFEFD>] /Spot [/Separation /Red "
      "/DeviceRGB 5 0 R] >>"
      " /Pattern << /P 6 0 R >> >>";
  const std::vector<std::string> more = {
      "<< /FunctionType 2 /Domain [0 1] /C0 [1 1 1] /C1 [1 0 0] /N 1 >>",
      streamObject(
          "0 0 1 1 re f",
          "/PatternType 1 /PaintType 1 /TilingType 1 /BBox [0 0 2 2] /XStep 2 /YStep 2 /Resources << >>")};
  for (const auto& c : cases) {
    ImportPage page(pageShowing(c.operators + std::string(" 0 0 100 100 re f"), resources, more));
    const auto object = page.object(0);
    ASSERT_TRUE(object);
    EXPECT_EQ(painted(object), c.expected) << c.operators;
    // The path is filled and not stroked, so its stroke colour stays unset.
    EXPECT_FALSE(object->m_strokeColor.IsSet());
  }
}

// Ten tints in turn, twice over, then one again and again: the cache never mixes them up.
TEST(Colors, AreRememberedByTheirValues) {
  std::string content = "/Spot cs ";
  std::vector<int> tints;
  for (int i = 0; i < 40; ++i) {
    tints.push_back(i < 20 ? i % 10 : i % 3);
    content += "0." + std::to_string(tints.back()) + " scn 0 0 100 100 re f ";
  }
  ImportPage page(pageShowing(content,
                              "/Resources << /ColorSpace << /Spot [/Separation /Red /DeviceRGB 5 0 R] >> >>",
                              {"<< /FunctionType 2 /Domain [0 1] /C0 [1 1 1] /C1 [1 0 0] /N 1 >>"}));
  ASSERT_TRUE(page.InitializeColorCache());
  for (int i = 0; i < 40; ++i) {
    const auto object = page.object(i);
    std::uint8_t r = 0, g = 0, b = 0;
    object->m_fillColor.GetRGB(r, g, b);
    // Green falls as the tint rises: tint 0.7 gives 255 - 178.5 = 76.5, and the margin of 1 allows
    // for rounding either way.
    EXPECT_NEAR(g, 255 - 25.5 * tints[static_cast<std::size_t>(i)], 1) << i;
  }
}

}  // namespace
