/*
 * Checks the ground the PDF code stands on: fixed-point arithmetic, conversion of characters to
 * WinAnsi, page geometry, text strings and the handling of fonts. The first two are tested as
 * plain functions. The rest go through a zqPDFBase opened on a small document from pageOf, whose
 * extra objects start at number 4. Engine coordinates are 1/600 inch from the upper left corner of
 * the page as shown, and PDF coordinates are 16.16 fixed-point numbers.
 */
#include <cmath>

#include "foundation/win_ansi.h"
#include "pdfio/fixed.h"
#include "tests/pdfio/open_run.h"

namespace {

// The cast cuts off what is below 1/65536, so points(0.01) is 655.
constexpr HostFixed points(double n) { return static_cast<HostFixed>(n * 65536); }

// 1/3 is 21845.33 and goes down, -2/3 is -43690.67 and goes to -43691. Half a unit becomes 1 or -1
// by its sign. Division by zero and overflow do not wrap but stop at the end of the range that the
// sign points to.
TEST(Fixed, RoundsHalvesAwayFromZeroAndSticksToTheEnds) {
  EXPECT_EQ(ZQFixedDiv(points(1), points(3)), 21845);
  EXPECT_EQ(ZQFixedDiv(points(-2), points(3)), -43691);
  EXPECT_EQ(ZQFixedDiv(5, 0), INT32_MAX);
  EXPECT_EQ(ZQFixedDiv(-5, 0), INT32_MIN);
  EXPECT_EQ(ZQFixedDiv(INT32_MIN, 1), INT32_MIN);
  EXPECT_EQ(ZQFixedMul(1, points(0.5)), 1);
  EXPECT_EQ(ZQFixedMul(-1, points(0.5)), -1);
  EXPECT_EQ(ZQFixedMul(INT32_MAX, points(2)), INT32_MAX);
  EXPECT_EQ(ZQFixedMul(INT32_MAX, points(-2)), INT32_MIN);
}

// One character may turn into several bytes, as Roman and circled numbers do. What has no form
// yields the byte 1A and false, so a caller gets a placeholder and still learns of the loss.
TEST(WinAnsi, EveryKindOfFormAndWhatHasNone) {
  const struct {
    wchar_t c;
    const char* bytes;
    bool known = true;
  } cases[] = {
      {L'A', "A"},
      {0xE9, "\xE9"},
      {0x80, "\x80"},
      {0x20AC, "\x80"},
      {0xA0, " "},
      {0x2009, " "},
      {0x9, "\t"},
      {0xD, "\x1A", false},
      {0x81, "\x1A", false},
      {0x0663, "3"},
      {0x06F9, "9"},
      {0x0966, "0"},
      {0x2163, "IV"},
      {0x2171, "ii"},
      {0x2177, "viii"},
      {0x216F, "M"},
      {0x217E, "d"},
      {0x2469, "(10)"},
      {0x2473, "(20)"},
      {0x2482, "(15)"},
      {0x2488, "1."},
      {0x2491, "10."},
      {0x249B, "20."},
      {0x24EA, "(0)"},
      {0x24D0, "(a)"},
      {0x24CF, "(Z)"},
      {0x277E, "(9)"},
      {0x2793, "(10)"},
      {0xFB03, "ffi"},
      {0xFF21, "A"},
      {0xFE67, "/"},
      {0xFE53, "\x1A", false},
      {0x02C6, "\x1A", false},
      {0x25CB, "\x81"},
      {0x25A0, "\x7F"},
      {0x27A4, "\x9D"},
      {0x1F600, "\x1A", false},
  };
  for (const auto& [c, bytes, known] : cases) {
    char out[8];
    unsigned int count = 0;
    EXPECT_EQ(UnicodeCharToWinAnsiStr(c, out, count), known) << std::hex << int{c};
    // The text is taken by its count, so the test does not rely on a terminating zero.
    EXPECT_EQ(std::string(out, count), bytes) << std::hex << int{c};
  }
}

TEST(WinAnsi, LongTextsComeOutWhole) {
  std::wstring text(300, L'\u2177');
  zqTmpStr<char> out("old");
  EXPECT_TRUE(UnicodeToWinAnsi(text.c_str(), out));
  // Each of the 300 characters becomes the four bytes of "viii", which makes 1200.
  EXPECT_EQ(out.length(), 1200);
  EXPECT_STREQ(static_cast<const char*>(out) + 1196, "viii");
  text[150] = L'\r';
  EXPECT_FALSE(UnicodeToWinAnsi(text.c_str(), out));
  // A character without a form does not stop the conversion: 299 * 4 bytes and one placeholder
  // make 1197, and only the result tells of it.
  EXPECT_EQ(out.length(), 1197);
  EXPECT_TRUE(UnicodeToWinAnsi(L"", out));
  EXPECT_EQ(out.length(), 0);
}

using Base = OpenRun<zqPDFBase>;

// The engine width is that of the unturned page: 612 points are 5100 units at every /Rotate. The
// page 7300 points wide is scaled down by 4, so its width is 7300 / 4 * 600 / 72 = 15208 and the
// 72 point margin becomes 150 units.
TEST(Geometry, PagesOfEverySizeAndTurn) {
  const struct {
    int width, height, rotate;
    HostFixed factor;
    int32_t engineWidth;
    zqRect shown;  ///< a box 72 points wide and 144 high, its upper left corner at (72, height - 72)
  } cases[] = {
      {612, 792, 0, points(1), 5100, {600, 1800, 600, 1200}},
      {612, 792, 90, points(1), 5100, {600, 1200, 4800, 6000}},
      {612, 792, 180, points(1), 5100, {4800, 6000, 3900, 4500}},
      {612, 792, 270, points(1), 5100, {3900, 4500, 600, 1800}},
      {2400, 3600, 0, points(1), 20000, {600, 1800, 600, 1200}},
      {7300, 100, 0, points(4), 15208, {150, 450, 150, 300}},
  };
  for (const auto& [width, height, rotate, factor, engineWidth, shown] : cases) {
    SCOPED_TRACE(std::to_string(width) + " turned by " + std::to_string(rotate));
    const Base run(pageOf(width, height, {}, "/Rotate " + std::to_string(rotate)));
    EXPECT_EQ(run.m_factor, factor);
    EXPECT_EQ(run.m_pageWidth, engineWidth);
    const HostFixed top = points(height - 72), bottom = points(height - 216);
    const HostRect box{points(72), top, points(144), bottom};
    EXPECT_EQ(run.PDFtoCSC(box), shown);
    // Corners given in the wrong order must lead to the same box.
    EXPECT_EQ(run.PDFtoCSC(HostRect{box.right, bottom, box.left, top}), shown);
    EXPECT_EQ(
        run.PDFtoCSC(HostQuad{{box.left, top}, {box.right, top}, {box.left, bottom}, {box.right, bottom}}),
        shown);
    const HostRect back = run.CSCtoPDF(shown);
    // Going from engine units to the page and back has to be exact, while the page values
    // themselves may be off by a hundredth of a point.
    EXPECT_EQ(run.PDFtoCSC(back), shown);
    EXPECT_NEAR(back.top, top, points(0.01));
    EXPECT_NEAR(back.right, box.right, points(0.01));
    const zqPoint corner = run.PDFtoCSC(HostPoint{box.left, top});
    // Which side the corner lands on depends on the turn, so either is accepted.
    EXPECT_TRUE(corner.x == shown.left || corner.x == shown.right);
    EXPECT_EQ(run.PDFtoCSC(run.CSCtoPDF(corner)), corner);
  }
}

TEST(Geometry, APageWithAnOriginOfItsOwnIsReadOnce) {
  auto objects = pageOf(0, 0);
  // Object 3 is the page. Its origin is (-100, 50), so the point (-28, 770) lies 72 points from
  // the left and from the top edge, which is 600 units each way.
  objects[2] = "<< /Type /Page /Parent 2 0 R /MediaBox [-100 50 512 842] >>";
  Base run(objects);
  EXPECT_EQ(run.PDFtoCSC(HostPoint{points(-28), points(770)}), zqPoint(600, 600));
  // Beyond the page numbers are cut toward zero, not to the nearest.
  EXPECT_EQ(run.PDFtoCSC(HostPoint{points(-100.204), points(842)}).x, -1);
  // Without a document the first call can only succeed from what was already read. The second
  // reads anew and raises, and the width from before is still there afterwards.
  run.m_doc = nullptr;
  run.SetPageAspects(0, true);
  EXPECT_NE(hostTry([&] { run.SetPageAspects(0, false); }), 0);
  EXPECT_EQ(run.m_pageWidth, 5100);
}

TEST(Geometry, AnglesTurnWithThePage) {
  const Base run(pageOf(612, 792, {}, "/Rotate 90"));
  float angle = 0;
  run.ConvertAngle(angle);
  EXPECT_NEAR(angle, -M_PI / 2, 1e-5);
}

// FEFF marks UTF-16 and EFBBBF UTF-8; without a mark the bytes are PDFDocEncoding, where 84 is a
// dash and A0 the euro sign. Half a UTF-16 unit fails the whole string, but each bad UTF-8 byte
// only becomes U+FFFD.
TEST(TextStrings, AreReadInEveryEncoding) {
  const struct {
    const char* string;
    std::wstring text;
    bool sound = true;
  } cases[] = {
      {"<FEFF00E9>", L"\u00E9"},
      {"<FEFF>", L""},
      {"<FEFF00>", L"", false},
      {"<E9>", L"\u00E9"},
      {"<84418DA0>", L"\u2014A\u201C\u20AC"},
      {"<EFBBBFC3A9F09F9880>", L"\u00E9\xD83D\xDE00"},
      {"<EFBBBF41FFC3>", L"A\uFFFD\uFFFD"},
      {"()", L""},
      {"/Name", L"", false},
  };
  for (const auto& [string, text, sound] : cases) {
    const Base run(pageOf(100, 100, {string}));
    // Starts with a text so that the failing cases also show that the old content is cleared.
    zqTmpStr<wchar_t> out(L"old");
    EXPECT_EQ(run.UniStringValue(run.document.object(4), out), sound) << string;
    EXPECT_EQ(std::wstring(out, static_cast<size_t>(out.length())), text) << string;
  }
  const Base run(pageOf(100, 100));
  ObxObj made{};
  ASSERT_TRUE(run.UniStringToObj(L"\u00E9\u2014", made));
  zqTmpStr<wchar_t> out;
  EXPECT_TRUE(run.UniStringValue(made, out));
  EXPECT_TRUE(out == L"\u00E9\u2014");
  std::int32_t length = 0;
  const char* const bytes = HostObjGetString(made, &length);
  // The length is given because the string contains a zero byte, at which it would otherwise end.
  EXPECT_EQ(std::string(bytes, static_cast<size_t>(length)), std::string("\xFE\xFF\x00\xE9\x20\x14", 6));
}

TEST(Fonts, PictureFontsAndEmbeddedCodeMapsCannotBeChanged) {
  const struct {
    const char* name;
    // The object number of the font dictionary: 4 names its encoding, while 5 refers to a stream,
    // and that one makes the font unchangeable. In the names, a prefix is skipped only if it has
    // six letters before the plus sign.
    int encoding;
    bool pictures, modifiable;
  } cases[] = {
      {"ABCDEF+Wingdings", 4, true, false},
      {"ABCDE+Wingdings", 4, false, true},
      {"Wingdings,Bold", 4, false, true},
      {"Wingdings 3", 4, true, false},
      {"Wingdings2", 4, true, false},
      {"ABCDEF+Wingdings-Regular", 4, true, false},
      {"Times", 4, false, true},
      {"Times", 5, false, false},
  };
  const Base run(pageOf(
      100, 100,
      {"<< /Encoding /WinAnsiEncoding >>", "<< /Encoding 6 0 R >>", "<< /Length 0 >>\nstream\n\nendstream"}));
  for (const auto& [text, encoding, pictures, modifiable] : cases) {
    zqFontAttrsStruct font;
    font.host.name = name(text);
    font.fontDict = run.document.object(encoding);
    EXPECT_EQ(run.IsWingdings(font), pictures) << text;
    EXPECT_EQ(run.CanModifyFont(font, false), modifiable) << text;
  }
}

// The encoding refers to itself, so the copy must not follow that entry without end. Encoding,
// widths and differences become separate objects, while the descriptor stays the same one.
TEST(Fonts, ACopyOwnsWhatIsEditedAndSharesTheRest) {
  const Base run(pageOf(100, 100,
                        {"<< /Encoding 5 0 R /Widths 6 0 R /FontDescriptor 7 0 R /BaseFont /F >>",
                         "<< /Differences 8 0 R /Encoding 5 0 R >>", "[1 2 3]", "<< /Flags 4 >>", "[1 /a]"}));
  const ObxObj font = run.document.object(4), copy = run.FontCopy(font);
  for (const char* key : {"Encoding", "Widths"}) {
    EXPECT_FALSE(HostObjEqual(entry(font, key), entry(copy, key))) << key;
  }
  EXPECT_EQ(written(entry(copy, "Widths")), "[ 1 2 3 ]");
  EXPECT_EQ(written(entry(entry(copy, "Encoding"), "Differences")), "[ 1 /a ]");
  EXPECT_FALSE(HostObjEqual(entry(entry(copy, "Encoding"), "Differences"), run.document.object(8)));
  EXPECT_TRUE(HostObjEqual(entry(copy, "FontDescriptor"), run.document.object(7)));
}

TEST(Fonts, WriteBackGetsOneCopyOfAFontThatMayChange) {
  Base run(pageOf(100, 100, {"<< /Type /Font /Subtype /Type1 /BaseFont /F /Encoding /WinAnsiEncoding >>"}));
  zqFontAttrsStruct font, again, direct;
  font.fontDict = again.fontDict = run.document.object(4);
  // Both records are processed before either enters the font cache, so the shared copy cannot come
  // from there.
  ASSERT_TRUE(run.ProcessPDEFont(font, true) && run.ProcessPDEFont(again, true));
  EXPECT_FALSE(HostObjEqual(font.editDict, font.fontDict));
  EXPECT_TRUE(HostObjEqual(font.editDict, again.editDict));
  ObxObj dict{};
  HostFontGetObj(font.editFont, &dict);
  EXPECT_TRUE(HostObjEqual(dict, font.editDict));
  EXPECT_TRUE(font.modifiable);
  for (const zqFontAttrsStruct* record : {&font, &again}) run.m_session->m_doc.AddToFontCache(record);
  // One that stands in the resources themselves is found there again, so it is edited in place.
  direct.fontDict = HostObjCopy(font.fontDict, run.m_objDoc, 0);
  ASSERT_TRUE(run.ProcessPDEFont(direct, true));
  EXPECT_TRUE(HostObjEqual(direct.editDict, direct.fontDict));
}

TEST(Fonts, TheSeventyThousandthIsCountedLikeTheFirst) {
  const Base run(pageOf(100, 100));
  zqDocSession& fonts = run.m_session->m_doc;
  zqFontAttrsStruct font;
  // Four types for each of 17,500 names make 70,000 fonts, more than 16 bits can count. The same
  // record is filled anew each time, so the cache has to keep copies.
  for (int i = 1; i <= 17'500; ++i) {
    font.host.name = HostAtomFromString(("F" + std::to_string(i)).c_str());
    for (const char* type : {"Type0", "Type1", "TrueType", "Type3"}) {
      font.host.type = HostAtomFromString(type);
      fonts.AddToFontCache(&font);
    }
  }
  // The index starts at 1, so the count itself is the index of the last font.
  zqFontAttrsStruct& last = *fonts.CheckFontCache(fonts.FontCount());
  last.docGlyphs = 100;
  last.docUnknown = 9;
  last.manyUnknown = true;
  zqList odd;
  EXPECT_TRUE(fonts.CheckDocFonts(&odd));
  ASSERT_EQ(odd.GetCount(), 1u);
  EXPECT_STREQ(odd.Head()->String(), "F17500");
  EXPECT_EQ(odd.Head()->Numeric(), 9u);
}

TEST(Fonts, TheUserMayForbidEditing) {
  Base run(pageOf(100, 100, {"<< /BaseFont /F >>"}));
  zqFontAttrsStruct font;
  font.fontDict = run.document.object(4);
  EXPECT_TRUE(run.CanEditFonts());
  run.m_session->m_process.SetParameterOverride("No Font Editing", 1);
  EXPECT_FALSE(run.CanEditFonts());
  ASSERT_TRUE(run.ProcessPDEFont(font, true));
  EXPECT_TRUE(HostObjEqual(font.editDict, font.fontDict));
  // The flag describes the font and not the user's permission, so it stays true although the
  // original dictionary is used.
  EXPECT_TRUE(font.modifiable);
}

}  // namespace
