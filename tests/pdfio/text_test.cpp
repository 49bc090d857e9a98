#include "tests/pdfio/text_import.h"

#include <cmath>
#include <cstring>

namespace {

const std::string kFonts = "/Resources << /Font << /F 5 0 R /G 7 0 R >> >>";

/// All glyphs are half an em wide. The map for readers is object 6 unless entries has another.
std::string simpleFont(int first, int last, const std::string& entries) {
  std::string widths;
  for (int i = first; i <= last; ++i) widths += "500 ";
  return "<< /Type /Font /Subtype /Type1 /BaseFont /Thing /FirstChar " + std::to_string(first) +
         " /LastChar " + std::to_string(last) + " /Widths [" + widths + "] " + entries +
         " /FontDescriptor << /Type /FontDescriptor /FontName /Thing /Flags 32 /FontBBox [0 -200 1000 800]"
         " /Ascent 800 /Descent -200 /CapHeight 700 /ItalicAngle 0 /StemV 80 >> >>";
}
const std::string kWinAnsi = simpleFont(32, 255, "/Encoding /WinAnsiEncoding");

std::vector<std::string> pageWith(const std::string& text, const std::vector<std::string>& fonts = {kWinAnsi},
                                  const std::string& entries = {}, int width = 612, int height = 792) {
  return pageShowing("BT " + text + " ET", kFonts + entries, fonts, width, height);
}

/// The edges of a character along its line, from where it begins.
std::pair<int32_t, int32_t> along(const zqRect& r, zqOrientation o) {
  switch (o) {
    case zqOrientCCW:
      return {r.bottom, r.top};
    case zqOrient180:
      return {r.right, r.left};
    case zqOrientCW:
      return {r.top, r.bottom};
    default:
      return {r.left, r.right};
  }
}

TEST(TextImport, TextStandsInItsPlaceHoweverThePageLies) {
  for (const int size : {800, 7300}) {
    for (const int turn : {0, 90, 180, 270}) {
      SCOPED_TRACE(std::to_string(size) + " points, turned by " + std::to_string(turn));
      // Leaning letters, with spacing: each box ends where the glyph does, upright over the baseline.
      TextImport import(pageWith("/F 20 Tf 2 Tc 1 0 0.25 1 100 300 Tm (oo) Tj", {kWinAnsi},
                                 "/Rotate " + std::to_string(turn), size, size));
      ASSERT_TRUE(import.Load());
      const double units = 600.0 / 72 / (size > 3600 ? 4 : 1), far = turn == 0 || turn == 90 ? 0 : size;
      const int sign = far == 0 ? 1 : -1;
      const zqOrientation orientation[] = {zqOrientUpright, zqOrientCW, zqOrient180, zqOrientCCW};
      const zqTextRun& run = *import.runs.at(0);
      ASSERT_EQ(import.runs[0]->Orientation(false), orientation[turn / 90]);
      const std::pair<double, double> letters[] = {{100, 110}, {112, 122}};
      for (int i = 0; i < 2; ++i) {
        const auto [start, end] = along(run.m_charRects[i], orientation[turn / 90]);
        EXPECT_NEAR(start, (far + sign * letters[i].first) * units, 1.01);
        EXPECT_NEAR(end, (far + sign * letters[i].second) * units, 1.01);
      }
      // What lies across the line: the letter rests on the baseline and has its own height.
      const double line = (turn == 0 || turn == 270 ? size - 300 : 300) * units;
      const zqRect& o = run.m_charRects[0];
      const double height = 0.525 * 0.8 * 20 * std::hypot(1, 0.25);
      EXPECT_NEAR(turn % 180 == 0 ? run.m_baseline.y : run.m_baseline.x, line, 1.01);
      EXPECT_NEAR(turn % 180 == 0 ? o.Height() : o.Width(), height * units, 1.01);
      EXPECT_NEAR(import.runs[0]->m_spaceWidth, 10 * units, 1.01);
    }
  }
}

TEST(TextImport, TextThatRunsUpThePageStandsInItsPlace) {
  constexpr double kUnits = 600.0 / 72;
  // As exact as a program writes it, a trace off a quarter turn, and leaning.
  for (const char* matrix : {"0 1 -1 0", "0.002 1 -1 0.002", "-0.00004 1 -1 -0.00004", "0 1 -1 0.25"}) {
    SCOPED_TRACE(matrix);
    TextImport import(pageWith("/F 20 Tf " + std::string(matrix) + " 300 100 Tm (oo) Tj"));
    ASSERT_TRUE(import.Load());
    const zqRect& place = import.runs.at(0)->m_visRect;
    EXPECT_NEAR(place.bottom, (792 - 100) * kUnits, 1.01);
    EXPECT_NEAR(place.top, (792 - 120) * kUnits, 1.01);
  }
}

TEST(TextImport, ALigatureIsSharedOutAmongItsLetters) {
  const std::string font = simpleFont(14, 122, "/Encoding << /Differences [14 /ffi] >>");
  for (const bool turned : {false, true}) {
    TextImport import(pageWith(
        turned ? "/F 24 Tf -1 0 0 -1 300 300 Tm (o\\016ce) Tj" : "/F 24 Tf 1 0 0 1 300 300 Tm (o\\016ce) Tj",
        {font}));
    ASSERT_TRUE(import.Load());
    const zqTextRun& run = *import.runs.at(0);
    EXPECT_STREQ(run.m_text, "office");
    EXPECT_EQ(import.Text(), L"o\uFB03ce");
    EXPECT_STREQ(run.m_codeTextCounts, "1311");
    EXPECT_STREQ(run.m_codeUnicodeCounts, "1111");
    for (int i = 0; i < 3; ++i) {
      const auto [start, end] = along(run.m_charRects[1 + i], turned ? zqOrient180 : zqOrientUpright);
      const int sign = turned ? -1 : 1;
      EXPECT_NEAR(start, 2500 + sign * (100 + i * 100 / 3.0), 1.01);
      EXPECT_NEAR(end, 2500 + sign * (100 + (i + 1) * 100 / 3.0), 1.01);
    }
  }
}

TEST(TextImport, DrawnLettersAreAsLargeAsTheyLook) {
  struct Case {
    const char* what;
    int unitsAnEm;
    float textSize, matrix;
    const char* letter = "n";
  };
  const Case cases[] = {
      {"made for the text size", 100, 12, 0.01f},
      {"measured in the dots of a printer", 50, 0.24f, 1},
      {"no Latin letter, made for the text size", 120, 12, 0.01f, "uni0644"},
      {"digits alone, measured as in other fonts", 980, 12, 0.001f, "seven"},
  };
  for (const Case& c : cases) {
    // "n" is half an em wide; the box is as wide as the widest letter in use.
    const std::string width = std::to_string(c.unitsAnEm / 2);
    TextImport import(pageWith(
        "/F " + std::to_string(c.textSize) + " Tf 99 300 Td (nn) Tj",
        {"<< /Type /Font /Subtype /Type3 /FontBBox [0 0 " + width + " 30] /FontMatrix [" +
             std::to_string(c.matrix) + " 0 0 " + std::to_string(c.matrix) +
             " 0 0] /FirstChar 110 /LastChar 110 /Widths [" + width + "] /Encoding << /Differences [110 /" +
             c.letter + "] >> /CharProcs << /" + c.letter + " 6 0 R >> >>",
         "<< /Length 7 >>\nstream\n50 0 d0\nendstream"}));
    ASSERT_TRUE(import.Load()) << c.what;
    EXPECT_NEAR(import.runs.at(0)->m_vSize, 12, 0.1) << c.what;
  }
}

// Else large numbers drawn so were too low for the lines beside them, and parted the first of these from the
// rest.
TEST(TextImport, DrawnCapitalsAreAsHighAsTheirFontTells) {
  for (const auto& [descriptor, height] :
       {std::pair("/FontDescriptor << /CapHeight -700 >>", 70),
        std::pair("/FontDescriptor << /CapHeight 700 >>", 70), std::pair("", 54)}) {
    TextImport import(
        pageWith("/F 12 Tf 99 300 Td (H) Tj",
                 {std::string("<< /Type /Font /Subtype /Type3 /FontBBox [0 0 720 700] /FontMatrix [0.001 0 0 "
                              "0.001 0 0] /FirstChar 72 /LastChar 72 /Widths [720] /Encoding << "
                              "/Differences [72 /H] >> /CharProcs << /H 6 0 R >> ") +
                      descriptor + " >>",
                  "<< /Length 8 >>\nstream\n720 0 d0\nendstream"}));
    ASSERT_TRUE(import.Load()) << descriptor;
    EXPECT_NEAR(import.Letters().at(0).Height(), height, 1) << descriptor;
  }
}

// Programs slant letters themselves where a font has no italics.
TEST(TextImport, LettersAreNoLargerForBeingSlantedOrTurned) {
  for (const char* const matrix : {"1 0 0 1", "1 0 0.27 1", "0 1 -1 0.27", "0.8 0 -0.3 1", "0 1 -1 0"}) {
    TextImport import(
        pageWith("/F 12 Tf " + std::string(matrix) + " 99 300 Tm (A) Tj", {simpleFont(65, 65, "")}));
    ASSERT_TRUE(import.Load()) << matrix;
    EXPECT_FLOAT_EQ(import.runs.at(0)->m_vSize, 12) << matrix;
  }
}

TEST(TextImport, SignsHangFromTheirOriginAlsoWhereAllOfAFontDo) {
  for (const char* const box : {"[0 -1400 1387 700]", "[0 -1400 1387 0]", "[0 -2960 1387 700]"}) {
    std::string font = simpleFont(65, 65, "/Encoding << /Differences [65 /summationtext] >>");
    font.replace(font.find("[0 -200 1000 800]"), std::strlen("[0 -200 1000 800]"), box);
    TextImport import(pageWith("/F 12 Tf 99 300 Td (A) Tj", {font}));
    ASSERT_TRUE(import.Load()) << box;
    const zqRect sign = import.Letters().at(0);
    EXPECT_EQ(sign.top, (792 - 300) * 25 / 3) << box;
    EXPECT_NEAR(sign.Height(), 100, 1) << box;
  }
}

// Else a word in such a face reached over the two lines below, and was torn out of its sentence.
TEST(TextImport, LettersAndDigitsStandOnTheirLineWhereSignsOfTheirFontHang) {
  for (const char* const glyph : {"p", "seven"}) {
    std::string font = simpleFont(65, 65, std::string("/Encoding << /Differences [65 /") + glyph + "] >>");
    font.replace(font.find("[0 -200 1000 800]"), std::strlen("[0 -200 1000 800]"), "[0 -2960 1387 1100]");
    TextImport import(pageWith("/F 12 Tf 99 300 Td (A) Tj", {font}));
    ASSERT_TRUE(import.Load()) << glyph;
    constexpr int32_t kLine = (792 - 300) * 25 / 3;
    EXPECT_EQ(import.runs.at(0)->m_baseline.y, kLine) << glyph;
    EXPECT_LE(import.Letters().at(0).bottom, kLine + 20) << glyph;
  }
}

TEST(TextImport, DrawnSignsThatAreTurnedOverHangAsFarAsTheyAreDrawn) {
  TextImport import(pageWith(
      "/F 0.1 Tf 1 0 0 -1 99 300 Tm (AB) Tj",
      {"<< /Type /Font /Subtype /Type3 /FontBBox [0 -42 66 112] /FontMatrix [1 0 0 1 0 0] /FirstChar 65"
       " /LastChar 66 /Widths [0 0] /Encoding << /Differences [65 /a0 /a1] >> /CharProcs << /a0 6 0 R /a1 7 "
       "0 R"
       " >> >>",
       "<< /Length 18 >>\nstream\n0 0 0 0 39 36 d1 f\nendstream",
       "<< /Length 20 >>\nstream\n0 0 0 -12 39 36 d1 f\nendstream"}));
  ASSERT_TRUE(import.Load());
  constexpr int32_t kOrigin = (792 - 300) * 25 / 3;
  EXPECT_EQ(import.Letters().at(0).YProj(), zqSegm(kOrigin, kOrigin + 30));
  EXPECT_EQ(import.Letters().at(1).YProj(), zqSegm(kOrigin - 10, kOrigin + 30));
}

// The letters have no width of their own there: blanks move on, and say nothing of the line.
TEST(TextImport, DrawnLettersThatAreTurnedOverStandOnOneLine) {
  const auto glyph = [](const std::string& box) {
    return "<< /Length " + std::to_string(box.size() + 5) + " >>\nstream\n" + box + " d1 f\nendstream";
  };
  TextImport import(pageWith(
      "/F 0.1 Tf 1 0 0 -1 99 300 Tm (nxnxg) Tj 500 0 Td (xnx) Tj",
      {"<< /Type /Font /Subtype /Type3 /FontBBox [0 -70 183 152] /FontMatrix [1 0 0 1 0 0] /FirstChar 103"
       " /LastChar 120 /Widths [0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 67]"
       " /Encoding << /Differences [103 /a0 110 /a1 120 /a2] >> /CharProcs << /a0 6 0 R /a1 7 0 R /a2 8 0 R "
       ">> >>",
       glyph("0 0 0 29 59 118"), glyph("0 0 0 29 59 82"), glyph("67 0 0 0 0 0")}));
  ASSERT_TRUE(import.Load());
  ASSERT_EQ(import.runs.size(), 2U);
  for (const auto& run : import.runs) EXPECT_NEAR(run->m_baseline.y, (792 - 300 + 8.2) * 25 / 3, 1.01);
}

// Some programs cut a clip to the ink of every sign. Where that is, the font does not tell.
TEST(TextImport, AClipRoundAHyphenDoesNotHideIt) {
  for (const auto& [clip, isSeen] : {std::pair("72 301 6 0.8 re", true), std::pair("72 305 6 0.8 re", true),
                                     std::pair("72 200 6 98 re", false)}) {
    TextImport import(
        pageShowing(std::string("q ") + clip + " W n BT /F 12 Tf 72 300 Td (-) Tj ET Q", kFonts, {kWinAnsi}));
    ASSERT_TRUE(import.Load()) << clip;
    EXPECT_EQ(import.runs.at(0)->m_visRect.IsValid(), isSeen) << clip;
  }
}

TEST(TextImport, StateAndBlanks) {
  struct Case {
    const char* text;
    bool visible, fill, stroke;
    int lead, content, trail, baseline;
  };
  const Case cases[] = {
      {"0 Tr ( ab ) Tj", true, true, false, 1, 2, 1, 75 + 75},
      {"1 Tr (   ) Tj", true, false, true, 0, 0, 3, 75},
      {"2 Tr (a b) Tj", true, true, true, 0, 3, 0, 75},
      {"3 Tr (ab ) Tj", false, false, false, 0, 2, 1, 75},
      {"7 Tr (ab) Tj", true, false, false, 0, 2, 0, 75},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.text);
    TextImport import(pageWith(std::string("/F 18 Tf 9 300 Td ") + c.text));
    ASSERT_TRUE(import.Load());
    const zqTextRun& run = *import.runs.at(0);
    EXPECT_EQ(run.m_visible, c.visible);
    EXPECT_EQ(run.m_fillColor.IsSet(), c.fill);
    EXPECT_EQ(run.m_strokeColor.IsSet(), c.stroke);
    EXPECT_EQ(run.m_leadBlanks, c.lead);
    EXPECT_EQ(run.m_contentChars, c.content);
    EXPECT_EQ(run.m_trailBlanks, c.trail);
    EXPECT_EQ(run.m_baseline.x, c.baseline);
  }
}

// Typesetters leave it out of the font, and may put the quotation marks into one of their own.
TEST(TextImport, TheBlankOfATypewriterIsAsWideAsItsLetters) {
  std::string letters = simpleFont(97, 122, "/Encoding /WinAnsiEncoding"),
              marks = simpleFont(34, 39, "/Encoding /WinAnsiEncoding");
  letters.replace(letters.find("500"), 3, "501");
  marks.replace(marks.find("500"), 3, "501");
  TextImport import(pageWith("/G 12 Tf 99 300 Td (') Tj /F 12 Tf (ab) Tj", {letters, "<< >>", marks}));
  ASSERT_TRUE(import.Load());
  for (const zqTextRun* run : import.runs) EXPECT_EQ(run->m_spaceWidth, 50);
}

TEST(TextImport, WritingModeFollowsScriptAndAdvance) {
  // The codes of this font read as their numbers.
  const auto fonts = [](const std::string& encoding) {
    return std::vector<std::string>{
        "<< /Type /Font /Subtype /Type0 /BaseFont /Wide /Encoding /" + encoding +
            " /DescendantFonts [6 0 R] /ToUnicode 7 0 R >>",
        "<< /Type /Font /Subtype /CIDFontType2 /BaseFont /Wide /DW 1000 /CIDSystemInfo << /Registry (Own)"
        " /Ordering (Identity) /Supplement 0 >> /FontDescriptor << /Type /FontDescriptor /FontName /Wide"
        " /Flags 4 /FontBBox [0 -200 1000 800] /Ascent 800 /Descent -200 /CapHeight 700 /ItalicAngle 0"
        " /StemV 80 >> >>",
        streamObject("1 begincodespacerange <0000> <FFFF> endcodespacerange "
                     "1 beginbfrange <0000> <FFFF> <0000> endbfrange")};
  };
  struct Case {
    const char* codes;
    const char* encoding;
    zqWritingMode mode;
    uint32_t advance;
    bool reversed;
  };
  const Case cases[] = {
      {"00410042", "Identity-H", zqWriteLrTb, zqAdvanceRight, false},
      {"05D005D1", "Identity-H", zqWriteRlTb, zqAdvanceRight, true},
      {"4E004E01", "Identity-H", zqWriteLrTb, zqAdvanceRight, false},
      {"4E004E01", "Identity-V", zqWriteTbRl, zqAdvanceDown, false},
      {"4E0005D0", "Identity-H", zqWriteMixed, zqAdvanceRight, false},
      {"00310032", "Identity-V", zqWriteVert, zqAdvanceDown, false},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(std::string(c.codes) + " " + c.encoding);
    TextImport import(pageWith(std::string("/F 12 Tf 99 300 Td <") + c.codes + "> Tj", fonts(c.encoding)));
    ASSERT_TRUE(import.Load());
    EXPECT_EQ(import.runs.at(0)->WritingMode(), c.mode);
    EXPECT_EQ(import.runs[0]->m_advance, c.advance);
    EXPECT_EQ(import.runs[0]->m_reversedChars, c.reversed);
    EXPECT_STREQ(import.runs[0]->m_codeByteCounts, "22");
  }
}

TEST(TextImport, PicturesAndPrivateLettersReadAsWhatTheyShow) {
  const std::string privateSign = simpleFont(32, 122, "/Encoding << /Differences [97 /uniF0A7 /b] >>"),
                    micro = simpleFont(32, 122, "/Encoding << /Differences [97 /uniF06D /b] >>"),
                    arrow = simpleFont(32, 122, "/Encoding << /Differences [97 /arrowright /b] >>");
  const struct {
    const char* name;
    const std::string& font;
    const wchar_t* text;
  } cases[] = {{"/ABCDEF+Wingdings", kWinAnsi, L"\u2022 \u2022"},
               {"/ABCDEF+Wingdings", arrow, L"\u2192 \u2022"},
               {"/ABCDEF+OpenSymbol", privateSign, L"\u2022 b"},
               {"/ABCDEF+OpenSymbol", micro, L"\uF06D b"},
               {"/Symbol-like", privateSign, L"\uF0A7 b"}};
  for (const auto& c : cases) {
    std::string font = c.font;
    font.replace(font.find("/Thing"), 6, c.name);
    TextImport import(pageWith("/F 9 Tf 9 9 Td (a b) Tj", {font}));
    ASSERT_TRUE(import.Load()) << c.name;
    EXPECT_EQ(import.Text(), c.text) << c.name;
  }
}

// The page is refused only where little else is known, and then the message names the font.
TEST(TextImport, AFontThatCannotBeReadHidesNoOtherText) {
  const std::vector<std::string> fonts = {
      simpleFont(97, 97, "/Encoding /WinAnsiEncoding"), "null",
      "<< /Type /Font /Subtype /Type0 /BaseFont /Odd /Encoding /Identity-H /DescendantFonts [null] >>"};
  for (const auto& [content, text, unread] :
       {std::tuple{"/F 9 Tf 9 9 Td (aaa) Tj /G 9 Tf <00410042> Tj", L"aaa\uFFFD\uFFFD", false},
        {"/F 9 Tf 9 9 Td (a) Tj /G 9 Tf <00410042> Tj", L"a\uFFFD\uFFFD", true}}) {
    TextImport import(pageWith(content, fonts));
    ASSERT_TRUE(import.Load());
    EXPECT_EQ(import.Text(), text);
    EXPECT_EQ(import.IsMostlyUnread(*import.page), unread);
    EXPECT_EQ(import.m_fontError, unread ? 53 - kFontBadType0 : 0);
    EXPECT_EQ(import.m_fontErrorName, unread ? "Odd" : "");
  }
}

// --- Changes go back into the page

TEST(TextWriteBack, LettersStayWhereTheyAreWhileBlanksComeAndGo) {
  const auto removeLead = [](zqTextRun& run) { run.RemovePrecedingSpaces(2); };
  const auto removeTrail = [](zqTextRun& run) { run.RemoveTrailingSpaces(2); };
  const auto dropSpacing = [](zqTextRun& run) {
    EXPECT_TRUE(run.ModifyCharSpacing());
    run.RemovePrecedingSpaces(1);
  };
  const auto space = [](zqTextRun& run) { run.AppendSpace(true); };
  const auto lineFeed = [](zqTextRun& run) { run.AppendLineFeed(true); };
  const auto hyphen = [](zqTextRun& run) { run.ModifyHyphen(true); };
  const auto hyphenAndSpace = [](zqTextRun& run) {
    run.ModifyHyphen(true);
    run.AppendSpace(true);
  };
  struct Case {
    const char* text;
    void (*change)(zqTextRun&);
    const wchar_t* expected;
  };
  const Case cases[] = {
      {"2 Tc 5 Tw (   ab) Tj", removeLead, L" ab"},
      {"(ab  ) Tj", removeTrail, L"ab"},
      {"3 Tc (  a) Tj", dropSpacing, L" a"},
      {"(ab) Tj", space, L"ab "},
      {"(ab) Tj", lineFeed, L"ab\n"},
      {"(ab-) Tj", hyphen, L"ab\u00AD"},
      {"(ab- ) Tj", hyphen, L"ab\u00AD "},
      {"(ab-) Tj", hyphenAndSpace, L"ab\u00AD"},
  };
  for (const char* const matrix : {"1 0 0 1", "0.8 0.6 -0.6 0.8", "0 -1 1 0"}) {
    for (const char* const turn : {"", "/Rotate 90"}) {
      for (const Case& c : cases) {
        SCOPED_TRACE(std::string(c.text) + " " + matrix + turn);
        TextImport import(
            pageWith(std::string("/F 12 Tf ") + matrix + " 300 300 Tm " + c.text, {kWinAnsi}, turn));
        ASSERT_TRUE(import.Load());
        const std::vector<zqRect> before = import.Letters();
        c.change(*import.runs.at(0));
        ASSERT_TRUE(import.SetTextRunData(import.runs[0]));
        import.Write();
        ASSERT_TRUE(import.Load());
        EXPECT_EQ(import.Text(), c.expected);
        const std::vector<zqRect> after = import.Letters();
        ASSERT_GE(after.size(), before.size() - 1);
        for (size_t i = 0; i + 1 < before.size() || i == 0; ++i) {
          // The corner where the letter begins; the box of slanted text also holds the spacing behind it.
          const auto corner = *turn == 0 ? &zqRect::bottom : &zqRect::top;
          EXPECT_NEAR(after[i].left, before[i].left, 1);
          EXPECT_NEAR(after[i].*corner, before[i].*corner, 1);
        }
      }
    }
  }
}

// A line feed of another font would part the text for those who listen. But the lines of a program must not
// run on.
TEST(TextWriteBack, AFontWithoutRoomEndsItsLinesWithItsOwnSpaceUnlessItIsTyped) {
  std::string codes = "/Encoding << /Differences [0";
  for (int i = 0; i < 256; ++i) codes += i == 7 ? " /space" : i == 97 ? " /a" : " /b";
  for (const bool isTyped : {true, false}) {
    std::string font = simpleFont(0, 255, codes + "] >>");
    if (!isTyped) font.replace(font.find("[500 "), 5, "[400 ");
    TextImport import(pageWith("/F 12 Tf 99 300 Td (aa) Tj", {font}));
    ASSERT_TRUE(import.Load());
    import.runs.at(0)->AppendLineFeed(true);
    import.runs[0]->AppendSpace(true);
    ASSERT_TRUE(import.SetTextRunData(import.runs[0]));
    import.Write();
    ASSERT_TRUE(import.Load());
    EXPECT_EQ(import.Text(), isTyped ? L"aa \n" : L"aa ");
    EXPECT_EQ(import.runs.back()->m_fontId == import.runs[0]->m_fontId, !isTyped);
  }
}

TEST(TextWriteBack, ABlankThatASubsetLeftOutIsANewCodeOfItOrAnotherFont) {
  std::string subset = simpleFont(32, 126, "/Encoding /WinAnsiEncoding"),
              full = "/Encoding << /Differences [0";
  subset.replace(subset.find("[500 "), 5, "[0 ");  // the space, at code 32
  for (int i = 0; i < 256; ++i) full += i == 97 ? " /a" : " /b";
  for (const bool hasRoom : {true, false}) {
    TextImport import(
        pageWith("/F 12 Tf 99 300 Td (ab) Tj", {hasRoom ? subset : simpleFont(0, 255, full + "] >>")}));
    ASSERT_TRUE(import.Load());
    import.runs.at(0)->AppendSpace(true);
    import.runs[0]->AppendLineFeed(true);
    ASSERT_TRUE(import.SetTextRunData(import.runs[0]));
    import.Write();
    ASSERT_TRUE(import.Load());
    EXPECT_EQ(import.Text(), L"ab\n ");
    EXPECT_EQ(import.runs.back()->m_fontId == import.runs[0]->m_fontId, hasRoom);
    EXPECT_FALSE(import.runs.back()->m_visible);
  }
}

// On the page, the end of such a word is its first letter.
TEST(TextWriteBack, ABlankOfAnotherFontStandsBehindAWordThatRunsToTheLeft) {
  std::string full = "/Encoding << /Differences [0";
  for (int i = 0; i < 256; ++i) full += i == 97 ? " /uni05D0" : " /uni05D1";
  TextImport import(pageWith("/F 12 Tf 99 300 Td (ab) Tj", {simpleFont(0, 255, full + "] >>")}));
  ASSERT_TRUE(import.Load());
  ASSERT_TRUE(import.runs.at(0)->m_reversedChars);
  import.runs[0]->AppendSpace(true);
  ASSERT_TRUE(import.SetTextRunData(import.runs[0]));
  import.Write();
  ASSERT_TRUE(import.Load());
  EXPECT_EQ(import.Text(), L" \u05D1\u05D0");
}

// Many readers fall back to the codes, which often are letters, and look for words in the text alone.
TEST(TextWriteBack, WordsOfUnnamedGlyphsAreKeptApartToo) {
  TextImport import(pageWith("/F 12 Tf 99 300 Td (ab) Tj",
                             {simpleFont(97, 98, "/Encoding << /Differences [97 /99 /100] >>")}));
  ASSERT_TRUE(import.Load());
  import.runs.at(0)->AppendSpace(true);
  ASSERT_TRUE(import.SetTextRunData(import.runs[0]));
  import.Write();
  ASSERT_TRUE(import.Load());
  ASSERT_FALSE(import.Text().empty());
  EXPECT_EQ(import.Text().back(), L' ');
}

TEST(TextWriteBack, WhatAFontCannotTakeIsToldBesideTheText) {
  struct Case {
    void (*change)(zqTextRun&);
    const char* role;
    const wchar_t* text;
  };
  const Case cases[] = {
      {[](zqTextRun& run) { run.AppendSpace(true); }, "ExtraCharSpan", L"b "},
      {[](zqTextRun& run) { run.ModifyHyphen(true); }, "HyphenSpan", L"\u00AD"},
      {[](zqTextRun& run) {
         run.AppendTab(true);
         run.AppendSpace(true);
       },
       "ExtraCharSpan", L"b \t"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.role);
    TextImport import(pageWith("/F 12 Tf 99 300 Td (aab) Tj",
                               {simpleFont(97, 98, "/Encoding << /Differences [97 /a /b] >>")}));
    import.m_session->m_process.SetProcessOption(zqOptionNoFontEditing, true);
    ASSERT_TRUE(import.Load());
    zqTextRun* run = import.runs.at(0);
    c.change(*run);
    ASSERT_TRUE(import.SetTextRunData(run));
    EXPECT_STREQ(run->m_text, "aa");
    auto* const span = dynamic_cast<zqContainer*>(run->Next());
    ASSERT_TRUE(span);
    EXPECT_STREQ(HostAtomGetString(span->GetLabel(false)), c.role);
    EXPECT_STREQ(HostAtomGetString(span->GetLabel(true)), "Span");
    ObxObj told{};
    ASSERT_TRUE(span->GetAttribute(SL_Atoms::ActualText_K, told, kHostNoAtom));
    zqTmpStr<wchar_t> text;
    EXPECT_TRUE(zqPDFBase::UniStringValue(told, text));
    EXPECT_STREQ(text, c.text);
    EXPECT_EQ(span->NumKids(), 1u);
    // A second time there is nothing left to do.
    ASSERT_TRUE(import.SetTextRunData(run));
    EXPECT_EQ(run->Next(), span);
  }
}

TEST(TextWriteBack, ATaggedDocumentIsNeverEdited) {
  TextImport import(pageWith("/F 12 Tf 99 300 Td (ab) Tj"));
  ASSERT_TRUE(import.Load());
  import.m_session->m_process.SetProcessStatus(zqStateTagged, true);
  import.runs.at(0)->AppendSpace(true);
  EXPECT_TRUE(import.SetTextRunData(import.runs[0]));
  import.Write();
  ASSERT_TRUE(import.Load());
  EXPECT_EQ(import.Text(), L"ab");
}

TEST(TextWriteBack, ACompleteMapIsOnlyWrittenForCodesThatAPageUses) {
  // Code 32 shows the glyph of a space, but reads as a hyphen: a space takes a new code.
  const std::string map = streamObject(
      "1 begincodespacerange <00> <FF> endcodespacerange 1 beginbfchar <20> <002D> endbfchar "
      "1 beginbfrange <21> <7E> <0021> endbfrange");
  const auto mapOf = [](ObxObj font) {
    return headless::decodedData(headless::toLibrary(entry(font, "ToUnicode")));
  };
  for (const bool append : {false, true}) {
    TextImport import(pageWith("/F 12 Tf 99 300 Td (ab) Tj",
                               {simpleFont(32, 126, "/Encoding /WinAnsiEncoding /ToUnicode 6 0 R"), map}));
    ASSERT_TRUE(import.Load());
    const zqFontAttrsStruct& font = *import.m_session->m_doc.CheckFontCache(1);
    ASSERT_TRUE(font.specialInserted[zqSpecialSpace]);
    const std::string before = mapOf(font.editDict);
    if (append) {
      import.runs.at(0)->AppendSpace(true);
      ASSERT_TRUE(import.SetTextRunData(import.runs[0]));
    }
    import.Write();
    EXPECT_EQ(mapOf(font.editDict) == before, !append);
    EXPECT_EQ(mapOf(import.document.object(5)), before);
    ASSERT_TRUE(import.Load());
    EXPECT_EQ(import.Text(), append ? L"ab " : L"ab");
  }
}

TEST(TextWriteBack, GlyphsSayWhatMarkedContentSaidOfThem) {
  struct Case {
    const char* codes;
    const wchar_t* told;
    const wchar_t* read;
    bool reversed = false;
    bool blank = false;
  };
  // A vowel sign is drawn before its letter, one glyph is three letters, and two glyphs are one, also where
  // that takes two halves. What is read from the right keeps its drawn order, with the blank behind the word
  // in front.
  const Case cases[] = {{"ik", L"\u0915\u093F", L"\u0915\u093F"},
                        {"it", L"\u0924\u093F", L"\u0924\u093F"},
                        {"x", L"\u0915\u094D\u0937", L"\u0915\u094D\u0937"},
                        {"oa", L"\u0E33", L"\u0E33\u00AD"},
                        {"mn", L"\xD81B\xDF8F", L"\xD81B\xDF8F\u00AD"},
                        {"ii", L"\u0915\u093F", L"ii"},
                        {"ab", L"ab", L"ab"},
                        {"uv", L"\u0627\u0644", L"\u0627\u0644", true},
                        {"w", L"\u0645", L" \u0645", true, true},
                        {"y", L"fi", L"fi ", false, true}};
  std::string drawn;
  std::wstring read;
  for (const Case& c : cases) {
    drawn += std::string("0 -30 Td (") + c.codes + ") Tj ";
    read += c.read;
  }
  TextImport import(pageWith("/F 12 Tf 99 600 Td " + drawn));
  ASSERT_TRUE(import.Load());
  ASSERT_EQ(import.runs.size(), std::size(cases));
  for (size_t i = 0; i < std::size(cases); ++i) {
    import.runs[i]->m_reversedChars = cases[i].reversed;
    if (cases[i].blank) import.runs[i]->AppendSpace(true);
    EXPECT_EQ(import.TellByGlyphs({import.runs[i]}, zqTmpStr<wchar_t>(cases[i].told)),
              std::wstring(cases[i].read) != L"ii");
    EXPECT_TRUE(import.SetTextRunData(import.runs[i]));
  }
  const auto places = [&] {
    std::vector<zqRect> rects;
    for (const zqTextRun* run : import.runs) {
      if (run->m_contentChars > 0) rects.push_back(run->m_visRect);
    }
    return rects;
  };
  const std::vector<zqRect> before = places();
  import.Write();
  ASSERT_TRUE(import.Load());
  EXPECT_EQ(import.Text(), read);
  const std::vector<zqRect> after = places();
  ASSERT_EQ(after.size(), before.size());
  for (size_t i = 0; i < before.size(); ++i) EXPECT_EQ(after[i].left, before[i].left);
}

// The first word has its copy of the font before the font gets a blank.
TEST(TextWriteBack, GlyphsOfACompositeFontKeepTheBlankBehindALaterWord) {
  TextImport import(pageWith(
      "/F 12 Tf 99 300 Td <00010002> Tj 0 -30 Td <00030004> Tj",
      {"<< /Type /Font /Subtype /Type0 /BaseFont /Wide /Encoding /Identity-H /DescendantFonts [6 0 R]"
       " /ToUnicode 7 0 R >>",
       "<< /Type /Font /Subtype /CIDFontType2 /BaseFont /Wide /DW 1000 /W [1 [500 500 500 500]]"
       " /CIDSystemInfo << /Registry (Adobe) /Ordering (Identity) /Supplement 0 >> >>",
       streamObject("1 begincodespacerange <0000> <FFFF> endcodespacerange "
                    "1 beginbfrange <0001> <0004> <0061> endbfrange")}));
  ASSERT_TRUE(import.Load());
  ASSERT_EQ(import.Text(), L"abcd");
  import.runs.at(1)->AppendSpace(true);
  const wchar_t* const told[] = {L"12", L"34"};
  for (size_t i = 0; i < 2; ++i) {
    EXPECT_TRUE(import.TellByGlyphs({import.runs[i]}, zqTmpStr<wchar_t>(told[i])));
    EXPECT_TRUE(import.SetTextRunData(import.runs[i]));
  }
  import.Write();
  ASSERT_TRUE(import.Load());
  EXPECT_EQ(import.Text(), L"1234 ");
}

TEST(TextWriteBack, TheDefaultFontHasTheBlanksAndNeedsNoProgram) {
  TextImport import(pageWith("/F 12 Tf 99 300 Td (ab) Tj"));
  zqFontAttrsStruct *font = nullptr, *again = nullptr;
  ASSERT_TRUE(import.CreateDefaultFont(font));
  EXPECT_EQ(font->specialCodes[zqSpecialSpace], 32);
  EXPECT_NE(font->specialCodes[zqSpecialLineFeed], 0);
  EXPECT_NE(font->specialCodes[zqSpecialTab], 0);
  EXPECT_EQ(font->spaceWidth, 250);
  EXPECT_EQ(written(entry(font->editDict, "Subtype")), "/Type3");
  ASSERT_TRUE(import.CreateDefaultFont(again));
  EXPECT_EQ(font, again);
}

}  // namespace
