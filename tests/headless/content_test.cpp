/*
 * Builds small PDF files in memory, lets the headless host read or rebuild their page, and
 * compares the outcome with exact content streams, positions and font measures. PageContent opens
 * a file made by pageWith and checks the text that rebuildPage writes; PageText keeps the content
 * that readPage returns and asks the host's element, font and clip functions about it. Objects
 * refer to each other by number, so their order in the list matters. Loops that open one file
 * after another through PageText release the content first and then the page.
 */
#include <chrono>

#include "headless/content/page_rebuild.h"
#include "written_pdf.h"

namespace {

// The length is counted from the data alone; the line break before endstream is not part of it.
// Entries go in front, so a caller adds keys without having to know the size.
std::string streamObject(const std::string& data, const std::string& entries = {}) {
  return "<< " + entries + " /Length " + std::to_string(data.size()) + " >>\nstream\n" + data + "\nendstream";
}

// The numbers 5 to 9 refer to the objects that pageWith appends, in that order. Half fades fills
// and Strokes fades strokes, which lets a test tell the two apart. The ink Spot goes through the
// function in object 9.
const char kResources[] =
    "<< /Font << /F1 5 0 R /F2 6 0 R >> /XObject << /X 7 0 R >> /ExtGState << /Half << /ca 0.5 >>"
    "   /Strokes << /CA 0.5 >> >>"
    "   /Properties << /Layer 8 0 R >> /ColorSpace << /Spot [/Separation /Red /DeviceRGB 9 0 R] >> >>";

/// Object 3 is a page with this content, 4 its stream, 5 a font with known widths, 6 one of a kind of its
/// own.
std::vector<std::string> pageWith(const std::string& content, const std::string& font = "<< /Type /Font >>") {
  // Object n stands at index n - 1, as onePage brings the first three. A test that sets objects[6]
  // therefore replaces the form /X, which is object 7, and what it appends begins at object 10.
  auto objects = onePage({}, std::string("/Contents 4 0 R /Resources ") + kResources);
  objects.push_back(streamObject(content));
  objects.push_back("<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>");
  objects.push_back(font);
  // The form has no resources of its own, so its /F1 is found through the page.
  objects.push_back(streamObject("/F1 9 Tf", "/Subtype /Form /BBox [0 0 10 10]"));
  objects.push_back("<< /Type /OCG /Name (Layer) >>");
  // The function blends from white to red in a straight line: a tint of 0.25 gives 1, 0.75, 0.75.
  objects.push_back("<< /FunctionType 2 /Domain [0 1] /C0 [1 1 1] /C1 [1 0 0] /N 1 >>");
  return objects;
}

// Holds one open document and its first page. The document is a member and so outlives TearDown,
// where the page is released; the page must never be the one that is left over.
class PageContent : public testing::Test {
 protected:
  void open(const std::vector<std::string>& objects) {
    document_ = std::make_unique<OpenDocument>(objects);
    page_ = HostDocAcquirePage(document_->doc, 0);
  }
  /// Rebuilds the page; the answer is its new content, or the reason why it was refused.
  std::string rebuilt() {
    // A raised host error comes back as a code and is turned into text, so that a test compares
    // one string whether the page was rebuilt or refused.
    const std::int32_t code = hostTry([&] { headless::rebuildPage(page_); });
    if (code != 0) return "refused: " + headless::errorMessage(code);
    // The content is looked up from the page object after the rebuild and decoded, so it is what a
    // reader of the file would find, not what the writer had in hand.
    return headless::decodedData(headless::toLibrary(entry(HostPageGetObj(page_), "Contents")));
  }
  // Unlike the form without arguments, this one opens a new document first. Calling the other one
  // afterwards rebuilds the page that was already rebuilt.
  std::string rebuilt(const std::string& content) {
    open(pageWith(content));
    return rebuilt();
  }
  void TearDown() override {
    if (page_ != nullptr) HostPageRelease(page_);
  }

  std::unique_ptr<OpenDocument> document_;
  HostPage page_ = nullptr;
};

// The expected text is exact, down to spaces and the order of operators. Under 2 0 0 2 10 20 cm
// the point 5 5 becomes 2 * 5 + 10 = 20 and 2 * 5 + 20 = 30, and a line width of 1.5 becomes 3.
// The clips 0 0 50 50 and 10 10 90 20 share x from 10 to 50 and y from 10 to 30, hence 10 10 40
// 20. An inline image of two pixels at 8 bits has two bytes, so the letters EI within them do not
// end it.
TEST_F(PageContent, IsWrittenAsItWasRead) {
  // A quarter turn swaps the sides of a rectangle. With 0 1 -1 0 50 0 cm its corners 0 0, 10 0, 10
  // 20 and 0 20 land on 50 0, 50 10, 30 10 and 30 0. As re goes along x first, the result starts
  // at the second corner, 50 10, with sides of -20 and -10, which keeps the direction of the path.
  const struct {
    const char *content, *expected;
  } kCases[] = {
      {"", ""},
      {"1 0 0 rg 0.1 72.34 10 -5 re f", "q 1 0 0 rg 0.1 72.34 10 -5 re f Q "},
      // Transformations go into the points and the line width.
      {"2 0 0 2 10 20 cm 1.5 w 0 0 m 5 5 l S", "q 0 G 3 w 10 20 m 20 30 l S Q "},
      {"0 1 -1 0 50 0 cm 0 0 10 20 re f", "q 0 g 50 10 -20 -10 re f Q "},
      {"1 0 0 1 1 1 cm 0 0 m 1 0 2 0 2 2 c 3 3 4 4 v 5 5 6 6 y h b*",
       "q 0 g 0 G 1 1 m 2 1 3 1 3 3 c 4 4 5 5 v 6 6 7 7 y h B* Q "},
      // A clip holds until Q; nested rectangles are one.
      {"q 0 0 50 50 re W n 10 10 90 20 re W* n 0 0 5 5 re f Q 1 1 1 1 re f",
       "q q 10 10 40 20 re W n 0 g 0 0 5 5 re f Q 0 g 1 1 1 1 re f Q "},
      {"0 0 m 9 0 l 9 9 l W f 1 1 1 1 re f",
       "q 0 g 0 0 m 9 0 l 9 9 l f q 0 0 m 9 0 l 9 9 l W n 1 1 1 1 re f Q Q "},
      // Text keeps its kerning, its place and its spacing.
      {"BT /F1 12 Tf 0.5 Tc 72 700.2 Td [(A\\(B) -250 (C) 10.5 (D)] TJ 0 -14 Td (E) Tj ET",
       "q BT 0 g /F0 12 Tf 0.5 Tc 72 700.2 Td [(A\\050B)-250(C)10.5(D)]TJ 0 -14 Td [(E)]TJ ET Q "},
      // A distance stands behind a letter, where all viewers take it for the same.
      {"BT /F1 12 Tf 0.5 Tc 72 700 Td (A) Tj 3 Tr [-250 (B)] TJ ET",
       "q BT 0 g /F0 12 Tf 0.5 Tc 72 700 Td [(A)-250]TJ 3 Tr [(B)]TJ ET Q "},
      // Browsers end a piece of text where the font changes its size.
      {"BT /F1 1 Tf 10 0 0 10 50 50 Tm (A) Tj 8 0 0 8 60 51 Tm (B) Tj 1.5 0 Td (C) Tj -1.5 -2 Td (D) Tj ET",
       "q BT 0 g /F0 10 Tf 1 0 0 1 50 50 Tm [(A)]TJ 0.8 0 0 0.8 60 51 Tm [(B)]TJ 15 0 Td [(C)]TJ "
       "/F0 8 Tf 1 0 0 1 60 35 Tm [(D)]TJ ET Q "},
      // They measure the gaps between words without the scaling.
      {"BT /F1 10 Tf 80 Tz 3 Tr 5 Ts 1 0 0 1 5 5 Tm [(A) -250 (B)] TJ 20 0 Td (C) Tj ET",
       "q BT /F0 10 Tf 80 Tz 3 Tr 1 0 0 1 5 10 Tm [(A)-250(B)]TJ 20 0 Td [(C)]TJ ET Q "},
      // Containers are complete in themselves and follow each other at once.
      {"q 2 0 0 2 0 0 cm /P <</MCID 3 /Lang (en)>> BDC 0 0 1 1 re f EMC /OC /Layer BDC /T BMC EMC EMC Q /M "
       "MP",
       "/P <</Lang (\\145\\156) /MCID 3>> BDC q 0 g 0 0 2 2 re f Q EMC /OC /M0 BDC /T BMC EMC EMC /M MP "},
      // Those that share a clip have it around them, even where nothing of one is seen.
      {"q 0 0 50 50 re W n /A BMC 0 0 1 1 re f EMC /B BMC 70 0 1 1 re f EMC Q /C BMC 1 1 1 1 re f EMC",
       "q q 0 0 50 50 re W n /A BMC q 0 g 0 0 1 1 re f Q EMC /B BMC q 0 g 70 0 1 1 re f Q EMC Q Q "
       "/C BMC q 0 g 1 1 1 1 re f Q EMC "},
      {"/Clip BMC 0 0 m 9 0 l 9 9 l W n EMC 1 1 1 1 re f", "q q 0 0 m 9 0 l 9 9 l W n 0 g 1 1 1 1 re f Q Q "},
      // States and colours stand with what they are for; what viewers pass over is passed over.
      {"/Half gs 1 2 3 bogus 0 0 1 1 re f /Spot cs 0.3 scn 0 0 1 1 re f",
       "q /G0 gs 0 g 0 0 1 1 re f /C0 cs 0.3 scn 0 0 1 1 re f Q "},
      {"q 5 0 0 5 1 1 cm BI /W 2 /H 1 /BPC 8 /CS /G ID EI EI Q",
       "q q 5 0 0 5 1 1 cm BI /BPC 8 /CS /G /H 1 /W 2 /F [/AHx ] ID 4549>\nEI Q Q "},
      // Text stands under the same transformations as before, in their numbers.
      {"q 0.24 0 0 -0.24 0 792 cm BT /F1 50 Tf 1 0 0 -1 100 200 Tm (A) Tj ET Q BT /F1 9 Tf (B) Tj ET",
       "q q 0.24 0 0 -0.24 0 792 cm BT 0 g /F0 50 Tf 1 0 0 -1 100 200 Tm [(A)]TJ ET Q "
       "BT 0 g /F0 9 Tf 1 0 0 1 0 0 Tm [(B)]TJ ET Q "},
      // The letters EI may stand in the data, text of any bytes follow, and the space before EI be missing.
      {"BI /W 2 /H 1 /BPC 8 /CS /G /F /AHx ID 4142> EI BT /F1 9 Tf (\x90\x91) Tj ET",
       "q q BI /BPC 8 /CS /G /H 1 /W 2 /F [/AHx ] ID 4142>\nEI Q BT 0 g /F0 9 Tf 1 0 0 1 0 0 Tm [<9091>]TJ "
       "ET Q "},
      {"q BI /W 2 /H 1 /F /Fl ID x EI \x90\x91 yEI Q q BI /W 1 /H 1 /F /Fl ID zEI",
       "q q BI /H 1 /W 2 /F [/AHx /Fl ] ID 782045492090912079>\nEI Q q BI /H 1 /W 1 /F [/AHx /Fl ] ID "
       "7a>\nEI Q Q "},
  };
  for (const auto& [content, expected] : kCases) {
    EXPECT_EQ(rebuilt(content), expected) << content;
    // The rebuilt page is rebuilt once more and must not change. This also proves that the new
    // names, such as /F0 and /G0, are found in the resources that were written along with the
    // content.
    EXPECT_EQ(rebuilt(), expected) << "second round of " << content;
  }
}

// Some viewers pass over text that is not to be seen, as if it had no width.
TEST_F(PageContent, NoWordHangsOnTheWidthOfUnseenText) {
  // At size 10 the letters A, B and C are 5, 7 and 0 wide. After A and B the pen stands at 12, and
  // the 100 in front of the next A draws it back by 1.
  open(
      pageWith("BT /F2 10 Tf 20 50 Td (A) Tj 3 Tr (B) Tj 0 Tr [100 (A)] TJ 3 Tr (C) Tj 0 Tr [-250 (A)] TJ ET",
               "<< /Type /Font /Subtype /Type1 /BaseFont /Thing /FirstChar 65 /Widths [500 700 0] "
               "/FontDescriptor << /FontBBox [0 0 900 900] /FontFile 4 0 R >> >>"));
  // The second A is placed by 11 0 Td, counted from the start of the line, so it stays put for a
  // viewer that skips the unseen B. The C has no width that could be lost, so after it the plain
  // distance -250 is enough.
  EXPECT_EQ(
      rebuilt(),
      "q BT 0 g /F0 10 Tf 20 50 Td [(A)]TJ 3 Tr [(B)]TJ 0 Tr 11 0 Td [(A)]TJ 3 Tr [(C)-250]TJ 0 Tr [(A)]TJ "
      "ET Q ");
}

// Viewers bring the glyphs of such a font, and then others give it none. A blank may as well be seen.
TEST_F(PageContent, AnAddedBlankKeepsItsWidthWhereTheViewerHasTheFont) {
  // Code 33 is mapped to a space and 32 is one already, so both unseen pieces are blanks. They may
  // be written as visible text, which leaves a single array without any change of the rendering
  // mode.
  open(pageWith(
      "BT /F2 10 Tf 20 50 Td (A) Tj 3 Tr (  ) Tj 0 Tr (A) Tj 3 Tr (!) Tj 0 Tr (A) Tj ET",
      "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding << /Differences [31 /a 33 /space] "
      ">> >>"));
  EXPECT_EQ(rebuilt(), "q BT 0 g /F0 10 Tf 20 50 Td [(A)(  )(A)(!)(A)]TJ ET Q ");
  // The Differences count on from 31, so /b falls on code 32. The same byte now draws a letter,
  // which must stay unseen behind 3 Tr.
  open(pageWith(
      "BT /F2 10 Tf 20 50 Td (A) Tj 3 Tr ( ) Tj 0 Tr (A) Tj ET",
      "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding << /Differences [31 /a /b] >> >>"));
  EXPECT_EQ(rebuilt(), "q BT 0 g /F0 10 Tf 20 50 Td [(A)]TJ 3 Tr [( )]TJ 0 Tr [(A)]TJ ET Q ");
}

TEST_F(PageContent, WhatCannotBeReadIsRefusedAndLeftAlone) {
  // The cases are text shown without a font, a rectangle with two numbers of four, an image of 25
  // bytes that has three, a string without its end, and a TJ whose operand is no array.
  const char* const kCases[] = {"BT (no font) Tj ET", "1 2 re f", "BI /W 5 /H 5 /BPC 8 /CS /G ID abc EI",
                                "(no end Tj", "BT /F1 12 Tf (A) TJ ET"};
  for (const char* content : kCases) {
    open(pageWith(content));
    // Searching backwards from position 0 can match at the very start alone, so this asks whether
    // the answer begins with the word.
    EXPECT_EQ(rebuilt().rfind("refused: ", 0), 0u) << content;
    // The page still refers to its first stream, object 4; a refusal must come before anything is
    // written to the page.
    EXPECT_EQ(HostObjGetID(entry(HostPageGetObj(page_), "Contents")), 4);
  }
}

std::string repeated(const std::string& text, int count) {
  std::string all;
  for (int i = 0; i < count; ++i) all += text;
  return all;
}

// Missing Q and EMC are no reason to refuse, however many they are, while dictionaries and arrays
// nested 100000 deep are refused, and so are numbers of 400 digits. Coordinates near a hundred
// million, a matrix of zeros and a font size of zero have to pass.
TEST_F(PageContent, HostileContentDoesNoHarm) {
  const std::string digits(400, '9');
  const struct {
    std::string content;
    bool refused;
  } kCases[] = {
      {repeated("q ", 100000) + "0 0 1 1 re f", false},
      {repeated("/A BMC ", 100000) + "0 0 1 1 re f", false},
      {"/A " + repeated("<< /B ", 100000) + repeated(">>", 100000) + " BDC EMC", true},
      {repeated("[", 100000) + " 0 d 0 0 1 1 re f", true},
      {repeated("0 0 m 9 0 l 9 9 l W n ", 20000) + "0 0 1 1 re f", false},
      {repeated("q 0 0 9 9 re W n 0 0 1 1 re f ", 20000) + repeated("Q 0 0 1 1 re f ", 20000), false},
      {digits + " 0 0 " + digits + " 0 0 cm 1 1 5 5 re S", true},
      {"BT /F1 " + digits + " Tf (A) Tj ET", true},
      {"-99999999 -99999999 199999999 199999999 re W n 0 0 1 1 re f", false},
      {"0 0 0 0 0 0 cm 0 0 5 5 re S BT /F1 0 Tf 5 Tc (A) Tj ET", false},
  };
  for (const auto& [content, refused] : kCases) {
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ(rebuilt(content).rfind("refused: ", 0) == 0, refused) << content.substr(0, 40);
    // The limit is wide enough for a slow machine. It is there to catch work that grows with the
    // square of the input, as when each of 20000 nested clips is compared with or copied from
    // those before.
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::minutes(1)) << content.substr(0, 40);
  }
}

// Rebuilding gives the page's fonts new names such as /F0, while the stream of the form still says
// /F1. The form must therefore receive resources of its own in which /F1 leads to object 5, or its
// text would lose its font.
TEST_F(PageContent, AFormThatUsesNamesOfThePageKeepsThem) {
  rebuilt("/X Do");
  const ObxObj fonts = entry(entry(document_->object(7), "Resources"), "Font");
  EXPECT_EQ(HostObjGetID(entry(fonts, "F1")), 5);
}

TEST_F(PageContent, AFormOfTextIsReadInItsPlace) {
  const std::string text = "BT /F1 9 Tf 20 50 Td (Words to be read) Tj ET ", whole = "/BBox [0 0 200 100] ",
                    strokes = "0 0 m 99 99 l S 0 0 m 98 99 l S 0 0 m 97 99 l S 0 0 m 96 99 l S",
                    group = whole + "/Group << /S /Transparency >>",
                    letters =
                        "BT /F1 9 Tf 1 0 0 1 20 30 Tm (l) Tj 2 0 Td (e) Tj 5 0 Td (t) Tj 3 0 Td (t) Tj"
                        " 3 0 Td (e) Tj 5 0 Td (r) Tj 5 0 Td (b) Tj 5 0 Td (y) Tj ET ",
                    digits = "BT /F1 9 Tf 1 0 0 1 20 50 Tm (1) Tj 1 0 0 1 40 50 Tm (0) Tj ET ";
  // A form counts as opened when its content was written into the page in place of the Do. The
  // page's matrix and the form's own work together: 0.5 on the page and a Matrix of 2 give the
  // text its full size. The strokes come to four, and beside them the outcome depends on how much
  // text the page has itself and on where the strokes lie.
  const struct {
    std::string page, entries, form;
    bool opened;
  } kCases[] = {
      {"/X Do", whole, text, true},
      {"0.5 0 0 0.5 0 0 cm /X Do", "/BBox [0 0 200 100] /Matrix [2 0 0 2 0 0]", text, true},
      {"/X Do", whole + "/Group << /S /Transparency /CS /DeviceRGB >>", text, true},
      {"/X Do", whole + "/Group << /S /Transparency /CS [/ICCBased 11 0 R] >>", text, true},
      {"/X Do", whole, text + "Q Q EMC 0 0 5 5 re f", true},
      // The text may have a form of its own in there.
      {"/X Do", whole + "/Resources << /XObject << /Y 10 0 R >> >>", "0.5 0 0 0.5 0 0 cm /Y Do", true},
      // Pages side by side on a sheet, and a pasted table on a page with a text of its own.
      {"q 0.4 0 0 0.4 9 9 cm /X Do Q q 0.4 0 0 0.4 99 9 cm /X Do Q", whole, text, true},
      {"BT /F1 9 Tf 20 50 Td (The page has a text of its own, which goes on for some lines like this one) Tj "
       "ET 0.5 0 0 0.5 0 0 cm /X Do",
       whole, text, true},
      // Browsers fade text as a group, and write it letter by letter.
      {"/Half gs /X Do", group, text, true},
      {"/Half gs /X Do", group, letters, true},
      // What was filled in, a digit to a box, before the fields became part of the page; and a formula.
      {"0.5 0 0 0.5 0 0 cm /X Do", whole, "/Tx BMC " + digits + "EMC", true},
      {"0.5 0 0 0.5 0 0 cm /X Do", whole, "/P BMC " + digits + "EMC", false},
      // A cross in a box to be ticked; a bullet; and a cross over half of the page.
      {"0.05 0 0 0.05 0 0 cm /X Do", whole, "0 0 m 99 99 l S 0 99 m 99 0 l S", true},
      {"0.05 0 0 0.05 0 0 cm /X Do", whole, "0 0 99 99 re f", false},
      {"0.5 0 0 0.5 0 0 cm /X Do", whole, "0 0 m 99 99 l S 0 99 m 99 0 l S", false},
      // Referred to as a whole.
      {"/X Do", whole + "/OC 8 0 R", text, false},
      {"/X Do", whole + "/StructParents 1", text, false},
      {"/P << /MCID 0 >> BDC /X Do EMC", whole, text, false},
      // Could look different.
      {"/Half gs /X Do", group, "1 1 0 rg 10 40 90 20 re f 0 g " + text, false},
      {"/Half gs /X Do", group, text + "BT /F1 9 Tf 20.3 50 Td (Words to be read) Tj ET ", false},
      {"/Half gs /X Do", group, "2 Tr " + text, false},
      {"/Strokes gs /X Do", group, text + "0 0 m 9 9 l S", false},
      {"/X Do", whole + "/Group << /S /Transparency /K true >>", text, false},
      {"/X Do", whole + "/Group << /S /Transparency /CS /DeviceCMYK >>", text, false},
      {"/X Do", whole + "/Group << /S /Transparency /CS [/ICCBased 12 0 R] >>", text, false},
      {"/X Do",
       whole + "/Group << /S /Transparency >> /Resources << /Font << /F1 5 0 R >>"
               " /ExtGState << /M << /BM /Multiply >> >> >>",
       text, false},
      {"/X Do", whole + "/Resources << /Font << /F1 5 0 R >> /XObject << /X 7 0 R >> >>", text + "/X Do",
       false},
      // With many strokes it is the page itself, or else a drawing on the page.
      {"/X Do", whole, text + strokes, true},
      {"BT /F1 9 Tf 20 50 Td (The page says more than the drawing) Tj ET /X Do", whole, text + strokes,
       false},
      // A logo far from the text has no labels.
      {"BT /F1 9 Tf 20 50 Td (The page says more than the drawing) Tj ET /X Do", whole,
       text + "0 0 m 9 9 l S 0 0 m 8 9 l S 0 0 m 7 9 l S 0 0 m 6 9 l S", true},
      // The dots of a rule are one stroke.
      {"BT /F1 9 Tf 20 50 Td (The page says more than the drawing) Tj ET /X Do", whole,
       text + "9 9 1 1 re f 12 9 1 1 re f 15 9 1 1 re f 18 9 1 1 re f", true},
      // What nobody can read.
      {"/X Do", whole, text + "(lost) '' 1 Td", false},
  };
  for (const auto& one : kCases) {
    auto objects = pageWith(one.page);
    // The form takes the place of object 7, so the name /X in the page's resources leads to it
    // without further change.
    objects[6] = streamObject(one.form, "/Subtype /Form " + one.entries);
    // This becomes object 10, the inner form that one of the cases calls /Y. It brings its own
    // fonts, as its outer form lists none.
    objects.push_back(streamObject(text, "/Subtype /Form /Resources << /Font << /F1 5 0 R >> >> " + whole));
    // Objects 11 and 12 stand for colour profiles, told apart by their number of components alone:
    // a group in three is opened, one in four is not.
    for (const char* components : {"/N 3", "/N 4"}) objects.push_back(streamObject("", components));
    open(objects);
    const std::string content = rebuilt();
    // A Do that is left over means that the form was kept. The operator is looked for with spaces
    // around it, so letters within the text do not match.
    EXPECT_EQ(content.find(" Do ") == std::string::npos, one.opened)
        << one.page << one.entries << one.form << "\n"
        << content;
    // The page is released while its document is still open, since the next call to open replaces
    // the document. The exchange leaves null behind, so TearDown does not release it a second
    // time.
    HostPageRelease(std::exchange(page_, nullptr));
  }
}

// A group's opacity multiplies with the one set inside it. The page fades the form by 0.5; within
// it the words have none of their own, then 1, then 0.5, which makes 0.5, 0.5 and 0.25. The
// rectangle after the form has the page's 0.5 again, so what was set inside must not leak out.
TEST_F(PageContent, WhatWasFadedAsAGroupIsFadedPieceByPiece) {
  auto objects = pageWith("/Half gs /X Do 0 0 9 9 re f");
  objects[6] = streamObject(
      "BT /F1 9 Tf 20 50 Td (Words) Tj /Whole gs 0 -20 Td (to be) Tj /Half gs 0 -20 Td (read) Tj ET",
      "/Subtype /Form /BBox [0 0 200 100] /Group << /S /Transparency >> /Resources << /Font << /F1 5 0 R >>"
      " /ExtGState << /Half << /ca 0.5 >> /Whole << /ca 1 >> >> >>");
  open(objects);
  const std::string content = rebuilt();
  const ObxObj states = entry(entry(HostPageGetObj(page_), "Resources"), "ExtGState");
  // Finds the piece in the content, goes back to the nearest gs before it and takes the name
  // between the slash and that operator. For /G1 gs it cuts out G1, looks that up among the states
  // of the page and reads its fill opacity. The names are not fixed, so the test does not rely on
  // their numbering.
  const auto opacityOf = [&](const char* piece) {
    const std::size_t state = content.rfind(" gs ", content.find(piece));
    const std::size_t name = content.rfind('/', state) + 1;
    return HostObjGetFixed(entry(entry(states, content.substr(name, state - name).c_str()), "ca"));
  };
  EXPECT_EQ(opacityOf("(Words)"), kHostFixedOne / 2) << content;
  EXPECT_EQ(opacityOf("(to be)"), kHostFixedOne / 2) << content;
  EXPECT_EQ(opacityOf("(read)"), kHostFixedOne / 4) << content;
  EXPECT_EQ(opacityOf(" re f"), kHostFixedOne / 2) << content;
}

// A soft mask is placed by the matrix in force when its state is set. The rebuild works that
// matrix into the points and drops the cm, so the mask's form must take the factor 2 into its own
// Matrix, or the mask would shrink to half its size.
TEST_F(PageContent, ASoftMaskStaysWhereItWasPut) {
  auto objects = pageWith("2 0 0 2 0 0 cm /Mask gs 0 0 1 1 re f");
  // Index 2 is the page itself, object 3. It is replaced as a whole because the resources of
  // pageWith have no state with a mask.
  objects[2] =
      "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 9 9] /Contents 4 0 R /Resources << /ExtGState << /Mask"
      " << /SMask << /S /Alpha /G 7 0 R >> >> >> >> >>";
  open(objects);
  EXPECT_EQ(rebuilt(), "q /G0 gs 0 g 0 0 2 2 re f Q ");
  const ObxObj states = entry(entry(HostPageGetObj(page_), "Resources"), "ExtGState");
  // The way leads from the new state /G0 over its SMask to the form G, which is a stream, so its
  // dictionary has to be fetched before the Matrix can be read.
  const ObxObj matrix = entry(HostStreamGetDict(entry(entry(entry(states, "G0"), "SMask"), "G")), "Matrix");
  EXPECT_EQ(HostObjGetFixed(HostArrayGet(matrix, 0)), 2 * kHostFixedOne);
}

// Text.

class PageText : public PageContent {
 protected:
  // Returns the first element of the page, or null where the page draws nothing. The element is
  // reached through content_, so it is not released by the caller; content_ must be released
  // before another call, as it is overwritten here.
  HostElem read(const std::string& content, const std::string& font = "<< /Type /Font >>") {
    open(pageWith(content, font));
    content_ = headless::readPage(page_);
    return HostContentGetNumElems(content_) > 0 ? HostContentGetElem(content_, 0) : nullptr;
  }
  // The content goes first and the page after it, in the reverse of the order in which read
  // obtained them.
  void TearDown() override {
    if (content_ != nullptr) HostElemRelease(content_);
    PageContent::TearDown();
  }
  HostContent content_ = nullptr;
};

// Coordinates of the host are fixed numbers with 16 bits behind the point, so 65536 stands for one
// unit.
double left(HostElem text, std::int32_t character) {
  HostQuad quad;
  HostTextElemGetBBox(text, kHostByChar, character, &quad);
  return quad.bottomLeft.h / 65536.0;
}

TEST_F(PageText, CharactersStandWhereTheFontPutsThem) {
  // The distances are sums of widths in thousandths, times the size of 10. In Helvetica A has 667
  // and v has 500, which makes 11.67. In the Identity-H font code 1 has 300, code 8 lies in the
  // range 7 to 9 with 200, and code 2 falls back to the default of 500, together 10. The Type 3
  // font counts in its own matrix: 80 * 0.01 * 10 = 8. In vertical writing each letter goes down
  // by a full em, hence -20 for two.
  const struct {
    const char *font, *codes;
    std::vector<int> bytes;
    double across, along;  ///< From the first character to the end of the last, at size 10.
  } kCases[] = {
      {"<< /Subtype /Type1 /BaseFont /Helvetica >>", "(Av)", {1, 1}, 11.67, 0},
      {"<< /Subtype /TrueType /BaseFont /Arial,Bold /Encoding /WinAnsiEncoding >>",
       "(A\\344)",
       {1, 1},
       12.78,
       0},
      {"<< /Subtype /Type1 /BaseFont /Helvetica /Encoding << /Differences [45 /minus] >> >>",
       "(-A)",
       {1, 1},
       12.51,
       0},
      {"<< /Subtype /Type1 /BaseFont /Other /FirstChar 65 /LastChar 66 /Widths [500 250] >>",
       "(AB)",
       {1, 1},
       7.5,
       0},
      {"<< /Subtype /Type3 /FontMatrix [0.01 0 0 0.01 0 0] /FirstChar 65 /LastChar 65 /Widths [80] >>",
       "(A)",
       {1},
       8,
       0},
      {"<< /Subtype /Type0 /Encoding /Identity-H /DescendantFonts [<< /DW 500 /W [1 [300] 7 9 200] >>] >>",
       "<000100080002>",
       {2, 2, 2},
       10,
       0},
      {"<< /Subtype /Type0 /Encoding /90ms-RKSJ-H /DescendantFonts [<< /W [231 [500]] >>] >>",
       "<2082a0>",
       {1, 2},
       15,
       0},
      {"<< /Subtype /Type0 /Encoding /90ms-RKSJ-V /DescendantFonts [<< >>] >>", "<82a082a2>", {2, 2}, 0, -20},
  };
  for (const auto& one : kCases) {
    const HostElem text =
        read("BT /F2 10 Tf 1 0 0 1 50 50 Tm " + std::string(one.codes) + " Tj ET", one.font);
    // The count is in characters and not in bytes: <2082a0> has three bytes but two characters,
    // the first of one byte and the second of two. An ASSERT is used because the loop below asks
    // for each character by index.
    ASSERT_EQ(HostTextElemGetTotalChars(text), static_cast<std::int32_t>(one.bytes.size())) << one.font;
    for (std::size_t i = 0; i < one.bytes.size(); ++i)
      EXPECT_EQ(HostTextElemGetNumChars(text, kHostByChar, static_cast<std::int32_t>(i)), one.bytes[i])
          << one.font;
    HostPoint advance;
    HostTextElemGetWritingMode(text, kHostByRunOnPage, 0, &advance);
    EXPECT_NEAR(advance.h / 65536.0, one.across, 0.001) << one.font;
    EXPECT_NEAR(advance.v / 65536.0, one.along, 0.001) << one.font;
    HostElemRelease(std::exchange(content_, nullptr));
    HostPageRelease(std::exchange(page_, nullptr));
  }
}

/// A TrueType program that tells nothing but how wide its glyphs are, in thousandths.
std::string programOf(const std::vector<std::size_t>& widths) {
  // Numbers in a TrueType file have their high byte first.
  const auto word = [](std::size_t value) {
    return std::string{static_cast<char>(value >> 8), static_cast<char>(value)};
  };
  // In hhea the number of widths stands at offset 34, and in head the units per em stand at 18.
  // Cuts from this one run of zeros bring both to their places.
  const std::string gap(34, '\0');
  std::string metrics;
  for (const std::size_t width : widths) metrics += word(width) + word(0);
  // The header takes 12 bytes: a version of four, the number of tables and six bytes for
  // searching, left at zero.
  std::string directory = gap.substr(0, 4) + word(3) + gap.substr(0, 6), tables;
  for (const auto& [name, table] : {std::pair("head", gap.substr(0, 18) + word(1000)),
                                    {"hhea", gap + word(widths.size())},
                                    {"hmtx", metrics}}) {
    // An entry has 16 bytes: the name, a checksum of zero, offset and length. The six zeros are
    // the checksum and the high half of the offset. Three entries after the header end at 12 + 3 *
    // 16 = 60, where the tables begin: head with 20 bytes at 60, hhea with 36 at 80 and hmtx at
    // 116.
    directory += name + gap.substr(0, 6) + word(60 + tables.size()) + word(0) + word(table.size());
    tables += table;
  }
  return directory + tables;
}

TEST_F(PageText, LettersWithoutWidthsEndWhereTheirProgramEndsThem) {
  // Without any width the next letter begins a full em further, at 10, but the box of the first
  // ends at 2.5, as its glyph is 250 wide in the program. Where the font states a width by DW or
  // W, that one holds for both. With a CIDToGIDMap stream the box keeps the full 10.
  const struct {
    const char* entries;
    double end, next;  ///< Of the first letter at size 10, and where the second begins.
  } kCases[] = {{"", 2.5, 10}, {"/DW 200", 2, 2}, {"/W [1 [600]]", 6, 6}, {"/CIDToGIDMap 4 0 R", 10, 10}};
  for (const auto& [entries, end, next] : kCases) {
    auto objects = pageWith("BT /F2 10 Tf <00010002> Tj ET",
                            "<< /Type /Font /Subtype /Type0 /Encoding /Identity-H /DescendantFonts [<< /Type "
                            "/Font /Subtype /CIDFontType2 /FontDescriptor << /FontFile2 7 0 R >> " +
                                std::string(entries) + " >>] >>");
    // The first width belongs to glyph 0, so the codes 1 and 2 of the text get 250 and 500. The
    // program takes the place of object 7, to which FontFile2 refers.
    objects[6] = streamObject(programOf({900, 250, 500}));
    open(objects);
    content_ = headless::readPage(page_);
    const HostElem text = HostContentGetElem(content_, 0);
    HostQuad quad;
    HostTextElemGetBBox(text, kHostByChar, 0, &quad);
    EXPECT_NEAR(quad.bottomRight.h / 65536.0, end, 0.001) << entries;
    EXPECT_NEAR(left(text, 1), next, 0.001) << entries;
    HostElemRelease(std::exchange(content_, nullptr));
    HostPageRelease(std::exchange(page_, nullptr));
  }
}

TEST_F(PageText, LettersOfAnEmEachEndWhereTheNextOneBegins) {
  // Where the stated widths are all a full em, the next letter tells the real end. A 500 draws it
  // back to 5, so the box ends there. A 950 would leave 0.5, which is taken for an accent set over
  // the letter, and the box stays at 10. A gap or a new line cuts nothing off either. As soon as
  // the widths differ, as 1000 and 600 do, they are believed.
  const struct {
    const char *widths, *codes;
    double end;  ///< Of the first letter at size 10.
  } kCases[] = {{"1000 1000", "[(A) 500 (B)] TJ", 5},
                {"1000 1000", "[(A) 950 (B)] TJ", 10},  // an accent
                {"1000 1000", "[(A) -500 (B)] TJ", 10},
                {"1000 1000", "(A) Tj 0 -5 Td (B) Tj", 10},
                {"1000 600", "[(A) 500 (B)] TJ", 10}};
  for (const auto& [widths, codes, end] : kCases) {
    const HostElem text = read("BT /F2 10 Tf " + std::string(codes) + " ET",
                               "<< /Type /Font /Subtype /TrueType /BaseFont /Thing /FirstChar 65 /Widths [" +
                                   std::string(widths) + "] >>");
    HostQuad quad;
    HostTextElemGetBBox(text, kHostByChar, 0, &quad);
    EXPECT_NEAR(quad.bottomRight.h / 65536.0, end, 0.001) << widths << codes;
    HostElemRelease(std::exchange(content_, nullptr));
    HostPageRelease(std::exchange(page_, nullptr));
  }
}

TEST_F(PageText, ABoxThatCannotHoldTheWidestLetterTellsNoHeight) {
  // The widest letter has 900. A box that is 293 wide cannot hold it, so Descent and Ascent are
  // reported in its place, -216 and 891. A box of exactly 900 can, and its own -300 and 1007
  // count.
  for (const auto& [box, bottom, top] :
       {std::tuple("[0 -153 293 450]", -216, 891), {"[0 -300 900 1007]", -300, 1007}}) {
    const std::string descriptor =
        "/FontDescriptor << /Ascent 891 /Descent -216 /FontBBox " + std::string(box) + " >> >>";
    // Both kinds of font must give the same answer, though one lists its widths in the font and
    // the other in its descendant.
    for (const std::string& font :
         {"<< /Type /Font /Subtype /TrueType /BaseFont /Thing /FirstChar 65 /Widths [900 250] " + descriptor,
          "<< /Type /Font /Subtype /Type0 /Encoding /Identity-H /DescendantFonts [<< /Type /Font "
          "/Subtype /CIDFontType2 /BaseFont /Thing /W [1 [250 900]] " +
              descriptor + "] >>"}) {
      HostFontAttrs attrs{};
      // The font is reached through the text that read returns, so content and page are released
      // after the attributes have been looked at.
      HostFontGetAttrs(HostTextElemGetFont(read("BT /F2 10 Tf (AB) Tj ET", font), kHostByRun, 0), &attrs,
                       sizeof attrs);
      EXPECT_EQ(attrs.bottom, bottom) << font;
      EXPECT_EQ(attrs.top, top) << font;
      HostElemRelease(std::exchange(content_, nullptr));
      HostPageRelease(std::exchange(page_, nullptr));
    }
  }
}

TEST_F(PageText, GlyphsTellTheirSizeWhereTheFontTellsLies) {
  // A box that is empty, upside down or far too large for the glyph gives way to the one that the
  // glyph states with d1. A box that goes well with the glyph is kept, as -20 to 45 is around -12
  // to 42, and so is one whose glyph states none or an empty one. Numbers that lost their sign in
  // 16 bits get it back: 65524 - 65536 = -12 and 65530 - 65536 = -6. The 60000 is left as it is,
  // since its lower edge of -12 has its sign.
  const struct {
    const char *box, *glyph;
    double bottom, top;  ///< Of the letter in its own units.
  } kCases[] = {
      {"[0 0 1 -1]", "50 0 2 -12 48 42 d1 f", -12, 42},
      {"[0 0 1000 1000]", "50 0 2 -12 48 42 d1 f", -12, 42},
      {"[0 0 0 0]", "50 0 2 -12 48 42 d1 f", -12, 42},
      {"[0 -20 60 45]", "50 0 2 -12 48 42 d1 f", -20, 45},
      {"[0 0 2 2]", "50 0 d0 f", 0, 2},
      {"[0 0 2 2]", "50 0 0 0 0 0 d1", 0, 2},
      {"[0 0 1 -1]", "50 0 2 65524 48 65530 d1 f", -12, -6},         // below the line, without their sign
      {"[0 0 1 -1]", "50000 0 2 -12 40000 60000 d1 f", -12, 60000},  // and in very small units
  };
  for (const auto& one : kCases) {
    auto objects =
        pageWith("BT /F2 0.01 Tf (A) Tj ET",
                 "<< /Type /Font /Subtype /Type3 /FontMatrix [1 0 0 1 0 0] /FirstChar 65 /LastChar 65"
                 " /Widths [50] /CharProcs << /A 10 0 R >> /Encoding << /Differences [65 /A] >>"
                 " /FontBBox " +
                     std::string(one.box) + " >>");
    // This becomes object 10, the procedure that CharProcs names for the letter A.
    objects.push_back(streamObject(one.glyph));
    open(objects);
    content_ = headless::readPage(page_);
    const HostElem text = HostContentGetElem(content_, 0);
    HostQuad quad;
    HostTextElemGetBBox(text, kHostByChar, 0, &quad);
    HostFontAttrs attrs{};
    HostFontGetAttrs(HostTextElemGetFont(text, kHostByRun, 0), &attrs, sizeof attrs);
    // At size 0.01 one unit of the glyph is 0.01 of a page unit, which is 655.36 in fixed numbers.
    // Dividing by that gives the edge back in units of the glyph.
    EXPECT_NEAR(quad.bottomLeft.v / 655.36, one.bottom, 0.1) << one.box << one.glyph;
    EXPECT_NEAR(quad.topLeft.v / 655.36, one.top, 0.1) << one.box << one.glyph;
    // Attributes count in thousandths of the text size. With a FontMatrix of 1 a unit of the glyph
    // is a thousand of them, so 42 is told as 42000.
    EXPECT_EQ(attrs.top, one.top * 1000) << one.box << one.glyph;
    HostElemRelease(std::exchange(content_, nullptr));
    HostPageRelease(std::exchange(page_, nullptr));
  }
}

TEST_F(PageText, LettersAreNotAsHighAsTheTallestBracketOfTheirFont) {
  // Plausible heights are taken over. A Descent of 216 without its minus is turned to -216.
  // Heights of 3117 and -2464 are out of all proportion to a letter and are replaced by 750 and
  // -250.
  const struct {
    const char* heights;
    int32_t ascent, descent;
  } kCases[] = {
      {"/Ascent 950 /Descent -222", 950, -222},
      {"/Ascent 891 /Descent 216", 891, -216},
      {"/Ascent 3117 /Descent -2464", 750, -250},
  };
  for (const auto& one : kCases) {
    const HostElem text =
        read("BT /F2 10 Tf (A) Tj ET",
             "<< /Subtype /TrueType /BaseFont /Other /FontDescriptor << /Type /FontDescriptor " +
                 std::string(one.heights) + " >> >>");
    HostFontAttrs attrs{};
    HostFontGetAttrs(HostTextElemGetFont(text, kHostByRun, 0), &attrs, sizeof attrs);
    EXPECT_EQ(attrs.ascent, one.ascent) << one.heights;
    EXPECT_EQ(attrs.descent, one.descent) << one.heights;
    HostElemRelease(std::exchange(content_, nullptr));
    HostPageRelease(std::exchange(page_, nullptr));
  }
}

TEST_F(PageText, ADescriptorNamesTheFontOfDrawnLetters) {
  // A Type 3 font has no BaseFont here, so the FontName of its descriptor is the one source left
  // for the name.
  const HostElem text =
      read("BT /F2 1 Tf (A) Tj ET",
           "<< /Subtype /Type3 /FontMatrix [1 0 0 1 0 0] /FirstChar 65 /LastChar 65 /Widths [50]"
           " /FontDescriptor << /Type /FontDescriptor /FontName /Serif-Bold >> >>");
  HostFontAttrs attrs{};
  HostFontGetAttrs(HostTextElemGetFont(text, kHostByRun, 0), &attrs, sizeof attrs);
  EXPECT_STREQ(HostAtomGetString(attrs.name), "Serif-Bold");
}

TEST_F(PageText, EditsKeepTheRestInPlace) {
  const HostElem text = read("BT /F1 10 Tf 1 Tc 0 1 -1 0 50 50 Tm [(ABCD) -500 (EF)] TJ ET");
  // The distance of -500 parts the text into two runs, ABCD and EF.
  ASSERT_EQ(HostTextElemGetNumRuns(text), 2);
  HostTextState state;
  HostTextElemGetTextState(text, kHostByRun, 0, &state, sizeof state);
  // Spacing is kept in proportion to the size: 1 Tc at size 10 is 0.1.
  EXPECT_EQ(state.charSpacing, headless::toFixed(0.1));

  HostQuad before, after;
  HostTextElemGetBBox(text, kHostByChar, 2, &before);
  // The split is behind two characters, so the runs are now AB, CD and EF, and the third begins at
  // character 4. The C must not move although it now opens a run.
  HostTextElemSplitRun(text, 0, 2);
  HostTextElemGetBBox(text, kHostByChar, 2, &after);
  EXPECT_EQ(HostTextElemGetNumRuns(text), 3);
  EXPECT_EQ(HostTextElemGetCharOffset(text, 2), 4);
  // The text is turned by a quarter, so it runs along v. The tolerance of 2 is in fixed numbers,
  // about 0.00003 of a unit, and allows for rounding alone.
  EXPECT_NEAR(after.topLeft.v, before.topLeft.v, 2);

  // One character gives way to three: 6 - 1 + 3 = 8, with the runs AB, Cxyz and EF.
  HostTextElemReplaceChars(text, kHostByChar, 3, "xyz", 3);
  EXPECT_EQ(HostTextElemGetTotalChars(text), 8);
  EXPECT_EQ(HostTextElemGetRunForChar(text, 8), 2);  // behind the end

  // From ABCxyzEF the five characters from B to z are taken out. A stays of the first run and EF
  // is untouched, while the middle run is left empty and has to vanish.
  HostTextElemRemove(text, kHostByChar, 1, 5);  // across two borders; the second run goes
  char codes[8] = {};
  EXPECT_EQ(HostTextElemGetNumRuns(text), 2);
  EXPECT_EQ(HostTextElemGetText(text, kHostByRun, 0, codes), 1);
  EXPECT_STREQ(codes, "A");
  // Run 0 is a single character now, so a split behind it would leave an empty run and must raise
  // an error.
  EXPECT_NE(hostTry([&] { HostTextElemSplitRun(text, 0, 1); }), 0);
}

// Positions may be kept once they are measured, so each step changes something that they depend on
// and measures again. A change that fails to discard the old numbers shows as a value from the
// step before.
TEST_F(PageText, WhatWasMeasuredFollowsEveryChange) {
  const HostElem text = read("BT /F2 10 Tf 1 0 0 1 50 50 Tm (AAA) Tj ET",
                             "<< /Subtype /Type1 /BaseFont /Any /FirstChar 65 /LastChar 65 /Widths [500] >>");
  ASSERT_NE(text, nullptr);
  // Two letters of 5 each stand before the third: 50 + 10 = 60.
  EXPECT_NEAR(left(text, 2), 60, 0.001);

  HostMatrix matrix;
  HostTextElemGetMatrix(text, kHostByRun, 0, &matrix);
  matrix.h += 7 * kHostFixedOne;
  HostTextElemSetTextMatrix(text, 0, &matrix);
  EXPECT_NEAR(left(text, 2), 67, 0.001);

  HostTextState state{};
  // The flags tell which fields of the state count. The rest is zero here and must not reach the
  // text, where it would for instance set the size to nothing.
  state.flags = kHostCharSpacing;
  state.charSpacing = kHostFixedOne / 2;
  HostTextElemSetTextState(text, 0, &state);
  // Half an em of spacing is 5 at size 10. It follows both letters before the third, so 67 becomes
  // 77.
  EXPECT_NEAR(left(text, 2), 77, 0.001);

  ObxObj font;
  HostFontGetObj(HostTextElemGetFont(text, kHostByRun, 0), &font);
  // The font's own dictionary is changed, behind the back of the text. Each letter is now 10 wide
  // with 5 of spacing, so the third stands at 57 + 2 * 15 = 87.
  HostArrayPut(entry(font, "Widths"), 0, HostObjNewInteger(HostObjGetDoc(font), 0, 1000));
  EXPECT_NEAR(left(text, 2), 87, 0.001);
}

TEST_F(PageText, ANewFontHasWidthsAndItsRunsAreWritten) {
  // An empty page gives an open document and an empty content_, to which the new text can be
  // appended later.
  read("");
  HostFontAttrs attrs{};
  attrs.name = name("Times-Roman");
  attrs.type = name("Type1");
  attrs.encoding = name("WinAnsiEncoding");
  const headless::Owned<HostFont> font(HostFontNewFromAttrs(&attrs, sizeof attrs, 0, 255, nullptr));
  const headless::Owned<HostElem> text(HostTextElemNew());
  const HostGState state{};
  const HostTextState textState{};
  // The size of 12 is in the matrix together with the place 5 6. When it is written, it goes into
  // Tf and the matrix keeps a scale of 1.
  const HostMatrix matrix{12 * kHostFixedOne, 0, 0, 12 * kHostFixedOne, 5 * kHostFixedOne, 6 * kHostFixedOne};
  HostTextElemAdd(text, kHostByRun, 0, "A", 1, font, &state, sizeof state, &textState, sizeof textState,
                  &matrix, &matrix);
  EXPECT_NEAR(left(text, 0), 5, 0.001);
  HostQuad quad;
  HostTextElemGetBBox(text, kHostByChar, 0, &quad);
  // The attributes carry no widths, so that of A must come from what is known of Times-Roman: 722
  // thousandths.
  EXPECT_NEAR(quad.topRight.h / 65536.0, 5 + 12 * 0.722, 0.001);
  headless::appendElement(content_, text);
  headless::writePage(page_, content_);
  EXPECT_EQ(headless::decodedData(headless::toLibrary(entry(HostPageGetObj(page_), "Contents"))),
            "q BT 0 g /F0 12 Tf 1 0 0 1 5 6 Tm [(A)]TJ ET Q ");
}

TEST_F(PageText, ColoursAreToldApartAsLightOrDark) {
  // Compares the fill colour of one element in RGB, where 65536 is full light. A difference of 2
  // is left for the rounding of fixed numbers.
  const auto expect = [&](std::int32_t element, const std::array<HostFixed, 3>& expected) {
    HostGState state;
    HostFixed rgb[3];
    HostElemGetGState(HostContentGetElem(content_, element), &state, sizeof state);
    HostColorSpecToRGB(&state.fill, rgb);
    for (std::size_t c = 0; c < 3; ++c) EXPECT_NEAR(rgb[c], expected[c], 2) << element;
  };
  // A quarter of the ink leaves red at 1 and takes the other two to 0.75, which is 49152. Half of
  // black alone is an even grey of 0.5, which is 32768.
  read("/Spot cs 0.25 scn 0 0 1 1 re f 0 0 0 0.5 k 0 0 1 1 re f");
  expect(0, {65536, 49152, 49152});
  expect(1, {32768, 32768, 32768});

  // An ink that nobody can tell is never white, whatever amount of it there is.
  auto objects = pageWith("/Spot cs 0 scn 0 0 1 1 re f 1 scn 0 0 1 1 re f");
  // There is no function of type 7, so the ink's colour cannot be worked out. The object at index
  // 8 is number 9, to which /Spot refers.
  objects[8] = "<< /FunctionType 7 >>";
  HostElemRelease(std::exchange(content_, nullptr));
  HostPageRelease(std::exchange(page_, nullptr));
  open(objects);
  content_ = headless::readPage(page_);
  // Both amounts of the ink, 0 and 1, give the same middle grey.
  for (const std::int32_t element : {0, 1}) expect(element, {32768, 32768, 32768});
}

// Clips and containers.

TEST_F(PageText, TheSameClipIsTheSameHandle) {
  // Elements 0 and 2 are drawn under the outer clip, the second of them after a Q. Elements 1 and
  // 3 build the same inner clip separately, and element 4 builds one that differs by a single unit
  // of height.
  read(
      "0 0 50 50 re W n 0 0 1 1 re f q 9 9 9 9 re W n 0 0 1 1 re f Q 0 0 1 1 re f "
      "q 9 9 9 9 re W n 0 0 1 1 re f Q q 9 9 9 8 re W n 0 0 1 1 re f Q");
  const auto clip = [&](std::int32_t i) { return HostElemGetClip(HostContentGetElem(content_, i)); };
  EXPECT_EQ(clip(0), clip(2));
  EXPECT_NE(clip(0), clip(1));
  EXPECT_EQ(clip(1), clip(3));
  EXPECT_NE(clip(3), clip(4));
  // A nested clip keeps both of its rectangles, from the outermost inwards, and shares the outer
  // one with the clip around it. Comparing handles is therefore enough to compare clips.
  EXPECT_EQ(HostClipGetNumElems(clip(1)), 2);
  EXPECT_EQ(HostClipGetElem(clip(1), 0), HostClipGetElem(clip(0), 0));

  // A marked clip sequence stands for the same area.
  const headless::Owned<HostElem> container(HostContainerNew(name("Clip"), nullptr, 0));
  // The container is to hold the same two rectangles as clip 1, wrapped in a marked sequence.
  const headless::Owned<HostContent> inner(HostContentNew());
  HostContainerSetContent(container, inner);
  for (std::int32_t i = 0; i < 2; ++i) {
    // The elements of a clip belong to it, and clips are shared between elements, so copies go
    // into the container.
    const headless::Owned<HostElem> copy(HostElemCopy(HostClipGetElem(clip(1), i), kHostCopyForClip));
    headless::appendElement(inner, copy);
  }
  const headless::Owned<HostClip> marked(HostClipNew());
  HostClipAddElem(marked, kHostClipEnd, container);
  std::int32_t count = 0;
  EXPECT_TRUE(HostClipFlattenedEnumElems(
      marked,
      [](HostElem e, void* n) -> HostBool {
        // Counts the element and then answers whether to go on. The container itself must not be
        // handed over, which is why the count below is 2 and not 3.
        return ++*static_cast<std::int32_t*>(n), HostElemGetType(e) == 2;
      },
      &count));
  EXPECT_EQ(count, 2);
}

TEST_F(PageText, ContainersDoNotShareTheirIdentifier) {
  const HostElem first = read("/P <</MCID 5 /Lang (de)>> BDC EMC");
  ObxObj properties, own;
  HostBool isInline = 0;
  ASSERT_TRUE(HostContainerGetDict(first, &properties, &isInline));
  EXPECT_TRUE(isInline);
  // The new container is given the dictionary of the first one. It must take the language over but
  // not the MCID, as two pieces of content with one identifier could not be told apart.
  const headless::Owned<HostElem> second(HostContainerNew(name("P"), &properties, 1));
  HostContainerGetDict(second, &own, nullptr);
  EXPECT_TRUE(isNull(entry(own, "MCID")));
  EXPECT_FALSE(isNull(entry(own, "Lang")));
  headless::containerAccess().setMcid(second, 9);
  EXPECT_EQ(headless::containerAccess().mcid(second), 9);
  // Setting 9 on the second must leave the 5 of the first alone, which holds only if the two have
  // separate dictionaries.
  EXPECT_EQ(headless::containerAccess().mcid(first), 5);
  // What a caller removes is gone.
  HostDictRemove(properties, name("MCID"));
  // The dictionary handed out before is the container's own and not a copy, so removing the key
  // takes effect at once, and -1 stands for no identifier.
  EXPECT_EQ(headless::containerAccess().mcid(first), -1);
}

}  // namespace
