/*
 * Builds small documents out of paragraphs, tables and figures, runs the structure passes over
 * them and compares the tree or the heading levels that result. The fixture does the common work:
 * Add writes a record into a shared array and a paragraph that points at it into root, TurnTo and
 * top decide where the next one stands, Analyse runs both passes and Show writes the tree as a
 * string. A test fills its pages in reading order first, then analyses, then reads levels or
 * paragraph pointers that it kept. Some tests call the helpers for numbers, words and labels
 * directly, and the last ones run the passes for class maps and language instead.
 */
#include <gtest/gtest.h>

#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/structure/headings/find_doc_structure.h"
#include "ks/structure/headings/label_series.h"
#include "ks/structure/headings/numbering.h"
#include "ks/structure/page_data/class_maps.h"
#include "ks/structure/page_data/doc_language.h"
#include "ks/structure/sections/resolve_doc_structure.h"
#include "model/annot.h"
#include "model/diagram.h"
#include "model/paragraph.h"
#include "model/table.h"
#include "run/keeper_names.h"
#include "run/session.h"
#include "tests/model/page_text.h"

namespace {

// What Add needs to know of a paragraph. Sizes are in points and positions in tenths of a point,
// so one line of size 10 is 100 units high. The defaults describe one plain line in the type of
// the text: a test that passes {} gets exactly that, while one that passes no style at all gets
// the eight lines of kBody.
struct Style {
  const char* font = "Serif";
  float size = 10;
  zqTextType type = zqTextBody;
  int32_t left = 600;
  int32_t lines = 1;
};
// The body differs from a default Style in its eight lines only, so a plain title in these tests
// shares font and size with the text and can be told from it by length, number or place alone.
constexpr Style kBody{.lines = 8}, kLarge{"Serif-Bold", 18}, kMedium{"Serif-Bold", 14};
// Inner items, and inner entries below, differ from the outer ones only by standing 300 units
// further right, which leaves position and label as the signs of their rank.
constexpr Style kItem{.type = zqTextListItem}, kInnerItem{.type = zqTextListItem, .left = 900};
constexpr Style kEntry{.type = zqTextTocItem}, kInnerEntry{.type = zqTextTocItem, .left = 900};

// Body text that ends with a full stop, which the long form of "text" in Add does not. Its first
// word is shown as P:The.
constexpr char kSentence[] = "The boats wait in the old harbour until the wind comes back from the hills.";

/// A document as its pages have left it: paragraphs below each other, and their records.
class DocStructure : public testing::Test, public TestPage {
 protected:
  // The array is handed to the keeper as owned, so the fixture has no delete for it. The member
  // initialiser of records has run by the time this body begins, which is why the pointer can be
  // passed on here.
  DocStructure() : TestPage("Doc") {
    zqKS::SetGlobalKeeper(zqKeeperDoc, "ParagraphData", records, zqOwned);
    // Slot 0 is taken by a null record, so that a paragraph whose m_pgDataIndex is 0 has no
    // record. The first paragraph added gets slot 1, and loops over the records have to begin
    // there.
    records->Add(nullptr);
    List("RegionData");
  }
  // The keepers are reached through static calls and not through members of the fixture, so what
  // this test put into them has to be given back here before the next test fills them again.
  ~DocStructure() override { session->m_process.m_keeper.FreeAll(zqKeeperDoc); }

  // Pages count from 0. The next paragraph begins at 600 again, so titles that open their pages
  // stand at the same height on each of them, which some tests rely on.
  void TurnTo(int32_t next) {
    page = next;
    top = 600;
  }

  // Adds one paragraph below the last and moves top on by its height and a gap of 60. The
  // reference stays good while more is added, because the array holds pointers to records that are
  // allocated one by one; tests keep two of them at once and change fields before they call
  // Analyse.
  zqPGData& Add(std::string text, const Style& style = kBody) {
    // Only the exact word "text" grows into a long line without a full stop. "Text" or "text "
    // stay as they are, and tests use both on purpose to get a short body whose wide text they set
    // themselves or leave alone.
    if (text == "text")
      text += " about boats, nets and all that the people of the harbour need to go out to sea";
    auto* const record = new zqPGData;
    // The size is cut to whole points for the height only: 12.9 gives 120 units for one line,
    // while the font below keeps 12.9. Eight lines of size 10 give 800.
    const int32_t height = style.lines * static_cast<int32_t>(style.size) * 10;
    // A rectangle lists top, bottom, left and right in this order. Each paragraph is 1800 wide
    // unless the test changes it, so the default one spans 600 to 2400 and has its middle at 1500.
    record->m_rect = {top, top + height, style.left, style.left + 1800};
    top += height + 60;
    record->m_page = page;
    record->m_type = style.type;
    record->m_text = text.c_str();
    // Each byte is widened by itself, which is right for ASCII only; where char is signed, a byte
    // such as \xA7 becomes some other wide character. Tests with other letters therefore set
    // m_unicode on the returned record.
    record->m_unicode = std::wstring(text.begin(), text.end()).c_str();
    record->m_lineCount = style.lines;
    record->m_orientation = zqOrientUpright;
    record->m_inlineDiagrams = true;
    // The fifth value is the length of the font's name, a cheap number that differs between most
    // styles: "Serif" gives 5 and "Serif-Bold" 10. Names of equal length get the same one, as
    // "Sans-Black" and "Serif-Bold" do, so keep that in mind when choosing a font for a new test.
    record->m_font = {style.font, 0,         100, 100, static_cast<uint16_t>(std::string(style.font).size()),
                      style.size, style.size};
    zqParagraph* const paragraph = zqPlace(std::make_unique<zqParagraph>("P", false), *root, &zqCSO::Append);
    // The slot is read before the record is added at the end, so it names the place that the
    // record is about to take. Adding the record earlier would make the paragraph point one too
    // far.
    paragraph->m_pgDataIndex = static_cast<int32_t>(records->Num());
    paragraph->m_lineCount = style.lines;
    paragraph->SetType(style.type, false);
    // The paragraph gets its rectangle once, here. A test that later changes m_rect of the record
    // or m_visRect of the paragraph changes that one alone, and picks the one it means.
    paragraph->SetRect(record->m_rect, zqPathBoth);
    records->Add(record);
    return *record;
  }
  // Valid only while the last child of root is a paragraph. After a table or a figure was placed,
  // or the paragraph was wrapped into a Caption, the cast would be wrong, so take the reference
  // before that.
  zqParagraph& Last() { return static_cast<zqParagraph&>(*root->LastKid()); }

  // Finds the document's list of this name, or makes an empty one the first time. The constructor
  // calls it for its effect alone, so that the list of regions exists, if empty, when the passes
  // run.
  static zqList& List(const char* name) {
    auto* list = static_cast<zqList*>(zqKS::GetGlobalKeeper(zqKeeperDoc, name));
    if (list == nullptr) zqKS::NewGlobalKeeperList(zqKeeperDoc, name, list);
    return *list;
  }
  // Marks the current page, so it has to be called before TurnTo goes on to the next one.
  void MarkContentsPage() {
    List("TocIndexPageNumbers").Append(0, nullptr, new zqTocIndexPageInfo(page, zqContentsPage), zqOwned);
  }

  /// Of a mark in the last paragraph.
  void AddMark(const char* keeper, const char* label) {
    // The link counts its pages from 1 while records count from 0: a mark on page 0 is filed under
    // source page 1. It takes the rectangle of the last paragraph, so the mark lies within it.
    zqLink link;
    link.sourcePage = static_cast<int16_t>(page + 1);
    link.rect = Last().m_visRect;
    link.label = label;
    List(keeper).Append(0, nullptr, new zqMyLink(link), zqOwned);
  }
  // Returns the new container, so calls can be nested to build a chain from the outside in, as
  // Put("Link", Put("LI_Title", Put("Note", Last()))) does.
  static zqContainer& Put(const char* tag, zqCSO& parent) {
    return *zqPlace(zqNewContainer(tag), parent, &zqCSO::Append);
  }

  /// Tags with what they hold; a paragraph shows its first word.
  std::string Show(const zqCSO& parent) {
    // Walks the tree in order and recurses into each child that has children itself. Tags are
    // parted by one space and the children stand in square brackets, for instance Part[H1:Water
    // P:text]. The tags are those that the passes gave, so a heading shows its level here as well.
    std::string text;
    for (zqCSO* kid : zqAllKids(parent)) {
      if (kid->IsOfType(zqTypeAnnot)) continue;
      text += (text.empty() ? "" : " ") + std::string(static_cast<zqContainer*>(kid)->GetTag());
      if (kid->m_type == zqTypeParagraph) {
        // A slot of 0 shows as a question mark instead of reading the null record. The
        // expectations also show how the first word is cut: "J. Miller" gives J. with its dot, but
        // a text of one word loses its closing sign, so "Amen." gives P:Amen and "Planned:" gives
        // P:Planned.
        const auto slot = static_cast<uint32_t>(static_cast<zqParagraph*>(kid)->m_pgDataIndex);
        text += ":" + std::string(slot != 0 ? GetFirstWord(records->Get(slot)->m_text) : "?");
      }
      // Annotations are skipped above but still count as children here, so a paragraph that holds
      // nothing but a link shows as a word with empty brackets.
      if (kid->FirstKid() != nullptr) text += "[" + Show(*kid) + "]";
    }
    return text;
  }

  /// Of all headings in a row.
  std::string HeadingLevelsFound() {
    // One digit for each heading, in the order of the tree: the type after zqTextHeading is level
    // 1, the next one level 2. Paragraphs that are no headings leave no digit, so a test must
    // choose its lines such that the string tells which of them were taken.
    std::string found;
    for (zqParagraph* paragraph : zqCollect<zqParagraph>(*root, zqTypeParagraph)) {
      if (paragraph->Type() > zqTextHeading) found += std::to_string(paragraph->Type() - zqTextHeading);
    }
    return found;
  }

  // Runs both passes in the order that they need, first finding the headings and contents, then
  // building sections and lists from them, and expects both to succeed. Tests that look only at
  // levels ignore the string. The tree is changed in place, so pointers to paragraphs taken before
  // can be read afterwards.
  std::string Analyse() {
    // One more than the page turned to last, since pages count from 0. A test that ends with
    // TurnTo has one empty page at its end by this.
    window->m_pageIndex = page + 1;
    EXPECT_TRUE(zqFindDocStructKS(0, 0).Process(root.get()));
    EXPECT_TRUE(zqResolveDocStruct(0, 0).Process(root.get()));
    return Show(*root);
  }

  // Filled by Add and read by Show and by the passes through the keeper. It is initialised before
  // the constructor's body runs, which hands it over.
  zqPgPtrArray* const records = new zqPgPtrArray;
  int32_t page = 0, top = 600;
};

// Parts are compared as whole numbers and not as decimals, so 1.10 follows 1.9. Only the last part
// may count on: 2.1 is not followed by 3.1 or 2.1.1. With a closing dot a series may have gaps, as
// 3. and 7. show, while 3 and 5 without dots do not belong together.
TEST(Numbering, WhichNumberMayFollowWhich) {
  const struct {
    const char *a, *b;
    bool follows;
  } cases[] = {{"3", "4", true},      {"3", "5", false},      {"9", "10", true},      {"9", "10.1", false},
               {"1.9", "1.10", true}, {"2.10", "2.9", false}, {"2.1", "3.1", false},  {"3.", "7.", true},
               {"9.", "10.", true},   {"9.0", "10.0", true},  {"2.1", "2.1.1", false}};
  for (const auto& c : cases) EXPECT_EQ(CompareNumberedIds(c.a, c.b), c.follows) << c.a << " " << c.b;
}

TEST(Numbering, OnlySignsOfArithmeticMakeAnEquation) {
  for (const auto& [text, equation] : {std::pair(L"E = mc", true),
                                       {L"3 \u00D7 4", true},
                                       {L"Ha\u00EFti", false},
                                       {L"Notepad++ and C++", false},
                                       {L"3 ++ 4", true},
                                       {L"An API + Clients", false},
                                       {L"Time + 2 x", true},
                                       {L"\uFF11\uFF1A\u6599\u91D1", false}})
    EXPECT_EQ(HasEquation(text), equation) << text;
  for (const auto& [text, all] :
       {std::pair(L"P(Form=good) = 2 + sin x", true), {L"We take n = 3 boats", false}, {L"P(Form)", false}})
    EXPECT_EQ(IsEquation(text), all) << text;
}

// The colon and the quotation marks between words are not counted, so "Boats : old ones" has three
// words. The dash and the ampersand of the third case do count, which makes five, and so does the
// colon that ends the last one, which makes four.
TEST(Numbering, SignsBetweenWordsAreNone) {
  const struct {
    const char* text;
    int32_t words;
  } cases[] = {{"Boats : old ones", 3},
               {"Lessons for \xAB sailors \xBB : come in !", 5},
               {"Boats - A & B", 5},
               {"What we need :", 4}};
  for (const auto& [text, words] : cases) EXPECT_EQ(CountWords(text), words) << text;
}

TEST(Numbering, FarEastLabels) {
  const struct {
    const wchar_t *text, *label;
    zqDocStructDataIdType kind;
  } cases[] = {{L"(1) title", L"(1)", zqIdBracketed},
               {L"12. title", L"12", zqIdNumber},
               {L"IV. title", L"IV", zqIdRoman},
               {L"\u2162. title", L"\u2162", zqIdNumber},
               {L"1234. title", L"", zqIdNone},
               {L"1-2. title", L"1-2", zqIdHyphenated},
               {L"1-2.", L"", zqIdNone},
               {L"(", L"", zqIdNone}};
  for (const auto& c : cases) {
    const zqWideLabel label = GetLabelWordCJK(c.text);
    EXPECT_STREQ(label.text, c.label);
    EXPECT_EQ(label.kind, c.kind) << &c - cases;
  }
}

// The titles share one font and size, so their numbers alone give the levels: one part is level 1,
// two parts level 2, three parts level 3, and 3.2 climbs back out of the section of 3.1.4.
// Sections of level 1 are tagged Part, deeper ones Sect.
TEST_F(DocStructure, NumbersRankHeadingsOfOneFont) {
  for (const char* title : {"3. Water", "3.1 Wells", "3.1.4 Depth", "3.2 Canals", "4. Roads"}) {
    Add(title, kMedium);
    Add("text");
    TurnTo(page + 1);
  }
  EXPECT_EQ(
      Analyse(),
      "Part[H1:3. P:text Sect[H2:3.1 P:text Sect[H3:3.1.4 P:text]] Sect[H2:3.2 P:text]] Part[H1:4. P:text]");
}

// Read the digits by title: Abstract is level 1 like the chapter after it, Depths is level 2 since
// it stands between 1.1 and 1.2, and References is level 1 again although 2.1 comes right before
// it.
TEST_F(DocStructure, WithoutANumberAHeadingStandsLevelWithItsLike) {
  for (const char* title :
       {"Abstract", "1 Water", "1.1 Wells", "Depths", "1.2 Canals", "2 Roads", "2.1 Bridges", "References"}) {
    Add(title, kMedium);
    Add("text");
    TurnTo(page + 1);
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "11222121");
}

TEST_F(DocStructure, TheOnlyTitleInTheMiddleNamesTheDocument) {
  for (const char* title :
       {"By-Laws of the Harbour", "Article 1 Boats", "Article 2 Cranes", "Article 3 Fees"}) {
    Add(title, kMedium);
    // The array holds two entries just after the first title was added, the null one and the title
    // itself, so this centres the first title and no other.
    if (records->Num() == 2) records->Get(1)->m_placement.m_horzAlign = zqAlignCenter;
    Add("text");
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1222");
}

// The titles of a document, each with its size, and one digit per title for the level it must get.
// A title that must not become a heading cannot be told apart here, so these cases use titles that
// are headings throughout.
struct SizedTitles {
  std::vector<std::pair<const char*, float>> titles;
  const char* levels;
};
// Puts each title in bold type on a page of its own with text below, so that only its words, its
// size and the order of the titles make a difference. Sizes may have fractions; these change the
// font of the record but not the height of the line.
class TitlesOfSizes : public DocStructure, public testing::WithParamInterface<SizedTitles> {};
TEST_P(TitlesOfSizes, HaveTheirRanks) {
  for (const auto& [title, size] : GetParam().titles) {
    Add(title, {"Serif-Bold", size});
    Add("text");
    TurnTo(page + 1);
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), GetParam().levels);
}
// Numbers with two parts can be the outermost ones. In the first case 1. and 2. in size 11 lie
// below 1.1 and 1.2 in 12.9. In the second, 3.1 is a little smaller than 2.1 and still its equal.
// In the third, 3. has 14.5 points where 1. and 2. have 18, and remains level 1 because it counts
// on with them.
INSTANTIATE_TEST_SUITE_P(
    BelowNumbersOfMoreParts, TitlesOfSizes,
    testing::Values(SizedTitles{{{"1.1 Wells", 12.9f},
                                 {"Tools", 11.0f},
                                 {"1.2 Canals", 12.9f},
                                 {"1. Dig", 11.0f},
                                 {"2. Drain", 11.0f},
                                 {"1.3 Rivers", 12.9f}},
                                "121221"},
                    SizedTitles{{{"2.1 Wells", 12.9f}, {"2.2 Canals", 12.9f}, {"3.1 Rivers", 12.0f}}, "111"},
                    SizedTitles{{{"1. Wells", 18},
                                 {"1.1 Tools", 13},
                                 {"2. Canals", 18},
                                 {"3. Rivers in Winter", 14.5f},
                                 {"3.1 Ice", 13}},
                                "12112"}));

// Where numbers and sizes disagree, numbers lead. 1.1 ranks below 1. in the same size; a second
// series of 1. and 2. inside 1.1.1 gets a level of its own, and 1.1.2 returns to level 3. Contents
// and Index in 20 points are equals of the chapters in 14. The 50 in "50 Years of Boats" is no
// number of a section. In the last case capitals rank above other lines of equal size.
INSTANTIATE_TEST_SUITE_P(
    ByNumbers, TitlesOfSizes,
    testing::Values(
        SizedTitles{{{"A Guide to Boats", 10}, {"1. Wells", 9}, {"1.1 Tools", 9}, {"2. Canals", 9}}, "1232"},
        SizedTitles{{{"1 Boats", 14},
                     {"1.1 Nets", 13},
                     {"1.1.1 Ropes", 11},
                     {"1. Cut", 11},
                     {"2. Splice", 11},
                     {"1.1.2 Knots", 11}},
                    "123443"},
        SizedTitles{{{"A. Wells", 9}, {"B. Canals", 9}, {"1. Dig", 9}, {"2. Drain", 9}, {"C. Ice", 9}},
                    "11221"},
        SizedTitles{{{"Contents", 20}, {"1 Boats", 14}, {"1.1 Nets", 12}, {"2 Cranes", 14}, {"Index", 20}},
                    "11211"},
        SizedTitles{{{"50 Years of Boats", 20},
                     {"1. Wells", 12},
                     {"1.1 Tools", 12},
                     {"1.2 Ropes", 12},
                     {"2. Canals", 12},
                     {"2.1 Nets", 12}},
                    "123323"},
        SizedTitles{{{"2 Boats", 12}, {"4.1 Nets", 12}}, "12"},
        SizedTitles{{{"WATER SUPPLY", 12}, {"Wells", 12}, {"Canals", 12}, {"WINTER ROADS", 12}}, "1221"}));

// The first title stands above the rest only if it differs from them and at least two alike
// follow: 14 above 13 and 13 gives 122, capitals do the same for numbered titles of one size.
// Three alike, a single one below, or a first title smaller than the next ones all stay on one
// level.
INSTANTIATE_TEST_SUITE_P(
    BelowTheTitleOfAll, TitlesOfSizes,
    testing::Values(SizedTitles{{{"Boat Club", 14}, {"Agenda", 13}, {"Decisions", 13}}, "122"},
                    SizedTitles{{{"BOAT CLUB", 13}, {"1. Agenda", 13}, {"2. Decisions", 13}}, "122"},
                    SizedTitles{{{"Boats", 13}, {"Cranes", 13}, {"Ladders", 13}}, "111"},
                    SizedTitles{{{"Port of Seaton", 14}, {"Boats", 13}}, "11"},
                    SizedTitles{{{"Boats", 13}, {"Cranes", 14}, {"Ladders", 14}}, "111"}));

// The plain style here is that of the text itself, so only the small capitals mark the outer
// titles. The field is set from the letters, which leaves "Small print" as the one line of seven
// without a heading.
TEST_F(DocStructure, PapersSetTheirHeadingsInSmallCapitalsAndItalics) {
  constexpr Style kPlain{}, kItalics{"Serif-Italic"};
  for (const auto& [title, style] : {std::pair("I. METHODS", kPlain),
                                     {"A. Data", kItalics},
                                     {"B. Tools", kItalics},
                                     {"II. RESULTS", kPlain},
                                     {"A. Speed", kItalics},
                                     {"Small print", kPlain},
                                     {"REFERENCES", kPlain}}) {
    zqPGData& heading = Add(title, style);
    heading.m_font.smallCapitals = IsInCapitals(heading);
    Add("text");
    TurnTo(page + 1);
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "122121");
}

// The narrow text holds \x1A in place of each Greek letter, so it cannot tell whether a line is in
// capitals; only the wide text can. The two lines are alike except that one has small Greek
// letters and the other capitals, and one heading is expected.
TEST_F(DocStructure, WhatHasNoLatinLettersIsNotInCapitalsForThat) {
  Add("text");
  for (const bool capitals : {false, true}) {
    top += 600;
    zqPGData& line = Add("1 \x1A\x1A\x1A\x1A \x1A\x1A\x1A");
    // Add counted eight lines for this text because no style was passed. A title needs one, so the
    // record is corrected here.
    line.m_lineCount = 1;
    line.m_unicode =
        capitals ? L"1 \u039D\u0395\u0391 \u0391\u039D\u0391" : L"1 \u039D\u03AD\u03B1 \u03B1\u03BD\u03AC";
    Add("text");
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1");
}

// J. and K. follow each other in the alphabet and could pass for the labels of a series. In
// italics below a text, with a name behind them, they must stay paragraphs.
TEST_F(DocStructure, ANameInItalicsIsNoHeading) {
  Add("Voices", kLarge);
  for (const char* name : {"J. Miller, harbour master", "K. Jones", "C. Smith and D. Brown"}) {
    Add("text");
    Add(name, {"Serif-Italic"});
  }
  Add("text");
  EXPECT_EQ(Analyse(), "Part[H1:Voices P:text P:J. P:text P:K. P:text P:C. P:text]");
}

// The line of the author is bold and larger than the text, so its look alone would make it a
// heading. The last two titles show the limits: a title may begin with a small letter, and two on
// one page need no author below them.
TEST_F(DocStructure, AnAuthorBelowATitleIsNoHeading) {
  for (const char* title : {"The harbour", "New boats"}) {
    Add(title, kLarge);
    Add("by Anna Lee", kMedium);
    Add("text");
    TurnTo(page + 1);
  }
  for (const char* title : {"Crew of the year", "on small letters"}) {
    Add(title, kLarge);
    Add("text");
  }
  EXPECT_EQ(Analyse(),
            "Part[H1:The P:by P:text] Part[H1:New P:by P:text] Part[H1:Crew P:text] Part[H1:on P:text]");
}

// Each line stands between a title and the next text in bold type. A size or a year belongs to a
// title, but an amount, a version, a span of minutes or the word for who presents it does not.
TEST_F(DocStructure, WhoWroteItOrHowMuchHeadsNothingBelowATitle) {
  const std::pair<const char*, bool> cases[] = {
      {"By Anna Lee", false},  {"Presented by Harbour Trust", false},
      {"Boats by size", true}, {"Boats in all: 1029", false},
      {"Version: 1.0", false}, {"2-4 boats, 60-90 min", false},
      {"Boats of 2020", true}};
  std::vector<const zqParagraph*> lines;
  for (const auto& [line, isHeading] : cases) {
    Add("text");
    TurnTo(page + 1);
    Add("Harbours", kLarge);
    // The sizes go round through 12, 12.5 and 13 as lines grows, so the seven lines do not all
    // share one look by which they could stand or fall together.
    Add(line, {"Serif-Bold", 12 + 0.5f * static_cast<float>(lines.size() % 3)});
    lines.push_back(&Last());
    TurnTo(page + 1);
  }
  Add("text");
  Analyse();
  // Both lists were filled in the same order, so index i names the same line in each. The pointers
  // still lead to the paragraphs, since the passes change the type of the one that was added.
  for (size_t i = 0; i < lines.size(); ++i)
    EXPECT_EQ(lines[i]->Type() > zqTextHeading, cases[i].second) << cases[i].first;
}

// A bold line whose words come back in the address below is the name of who owns it, as in the
// first and third case. "Contact" comes back as well, but says what the address is for and remains
// a title. Numbers with a letter, such as a version, head nothing even over text.
TEST_F(DocStructure, NamesAboveTheirAddressAndNumbersWithALetterAreNoHeadings) {
  constexpr Style kBold{"Serif-Bold"};
  const std::tuple<const char*, const char*, bool> cases[] = {{"Anna Lee", "anna.lee@harbour.example", false},
                                                              {"Write to us", "post@harbour.example", true},
                                                              {"Harbour", "post@harbour.example", false},
                                                              {"Contact", "contact@harbour.example", true},
                                                              {"V1.0", "text", false},
                                                              {"2.9 a)", "text", false}};
  std::vector<const zqParagraph*> lines;
  for (const auto& [line, below, isHeading] : cases) {
    Add("text", kBody);
    Add(line, kBold);
    lines.push_back(&Last());
    Add(below);
  }
  Analyse();
  for (size_t i = 0; i < lines.size(); ++i)
    EXPECT_EQ(lines[i]->Type() > zqTextHeading, std::get<2>(cases[i])) << std::get<0>(cases[i]);
}

// Pieces are the parts of a line that stand apart, as cells of a row do. With an amount in the
// second row the first one names columns; with plain words in both the upper line is a title. The
// two rounds differ only in that last piece.
TEST_F(DocStructure, NamesOfColumnsAboveAmountsAreNoHeading) {
  constexpr Style kBold{"Serif-Bold"};
  for (const wchar_t* last : {L"4000 \u20AC", L"Harbour Inn"}) {
    Add("text", kBody);
    zqPGData &names = Add("Boats Prices", kBold), &values = Add("First row");
    for (const wchar_t* piece : {L"Boats", L"Prices"}) names.m_pieces.emplace_back() = piece;
    for (const wchar_t* piece : {L"First", last}) values.m_pieces.emplace_back() = piece;
  }
  EXPECT_EQ(Analyse(), "P:text P:Boats P:First P:text Part[H1:Boats P:First]");
}

// The same kind of row is a heading or not by what follows it. Three times with a text below each
// give level 2, but 10:15 and 10:30 stand right below each other and are rows of a schedule, which
// gives 1222 for six bold lines.
TEST_F(DocStructure, RowsOfAScheduleBelowEachOtherHeadNothing) {
  const auto addRow = [this](const char* time, const char* what) {
    zqPGData& row = Add(std::string(time) + " " + what, {"Serif-Bold", 10});
    for (const std::string piece : {time, what})
      row.m_pieces.emplace_back() = std::wstring(piece.begin(), piece.end()).c_str();
  };
  Add("Harbour", kLarge);
  Add("text");
  for (const char* time : {"8:15", "8:45", "9:15"}) {  // each with a text of its own
    addRow(time, "Old Boats");
    Add("text");
  }
  addRow("10:15", "New Boats");
  addRow("10:30", "Lost Nets");
  Add("text");
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1222");
}

// A name with a colon takes the next line as its value, however bold that is. A whole sentence
// that ends with a colon leads on instead, so "Nets and Boats" below it is the only heading.
TEST_F(DocStructure, AValueBelowItsNameHeadsNothing) {
  const Style name{"Serif-Italic"}, value{"Serif-Bold"};
  Add("text");
  Add("Cheques payable to:", name);
  Add("Harbour Trust", value);
  Add("text");
  Add("Account number:", name);
  Add("23388557", value);
  // What leads on to a title names no value.
  Add("These are the rules of the harbour:", {});
  Add("Nets and Boats", value);
  Add("text");
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1");
}

// All lines are in the type of the text. I., II. and III. count the outer parts, so A. and B.
// between I. and II. are sections within the first. "A.OLD" has no space behind its dot and must
// still be read as a label.
TEST_F(DocStructure, LettersCountPartsWhereRomanNumbersDo) {
  for (const char* line : {"I. Boats", "A.OLD oars", "B. Sails", "II. Piers", "III. Fees"}) {
    Add(line, {});
    Add("text");
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "12211");
}

// Questions and remarks share font and size, so the words must make the difference. The long
// question wraps in print but is still one, and the remarks and the italic lines of several words
// beside it stay text.
TEST_F(DocStructure, QuestionsInItalicsAreHeadingsWhereRemarksAreNone) {
  constexpr Style kItalics{"Serif-Italic"};
  for (const char* question : {"Where are the boats?", "Who mends the nets?", "When do the lamps burn?",
                               "Where may I bring all my friends, and what may they bring when they come to "
                               "the harbour with me?"}) {
    Add(question, kItalics);
    // The narrow text keeps its long form while the wide one becomes a short sentence with a full
    // stop. Many tests below do this, since a body that ends with a stop cannot run on into the
    // line after it.
    Add("text").m_unicode = L"Nobody in the harbour knew.";
    Add("As told by the masters", kItalics);
    Add("text").m_unicode = L"Nobody in the harbour knew.";
    Add("Boats, nets, lamps", {.font = "Serif-Italic", .lines = 4});
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1111");
}

// The wide text has quotation marks and the sign for three dots at both ends, as words lifted out
// of an article do. The check of IsSentence belongs here since the dots of abbreviations and the
// closing one behind a bracket do not make a title a sentence.
TEST_F(DocStructure, WordsCutOutOfASentenceHeadNothing) {
  Add("text");
  Add("...as a rule...", {"Sans-Bold", 16}).m_unicode = L"\u201C\u2026as a rule\u2026\u201D";
  Add("text");
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "");
  EXPECT_FALSE(IsSentence("13. Boats, nets and lamps: (see the rules of the harbour, Art. 6, Sec. 7)."));
}

// One line would be little text for a title, but it ends the page. The gap of 300 sets the title
// off from the text above.
TEST_F(DocStructure, ATitleMayHaveOneLineBelowItAtTheEndOfItsPage) {
  Add("text");
  top += 300;
  Add("Opening Hours", {"Serif-Bold"});
  Add("Daily from nine to five", {});
  TurnTo(1);
  Add("text");
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1");
}

// The number may stand behind a colon, and a title may begin with three dots. All three are larger
// than the text and have a sentence of their own below.
TEST_F(DocStructure, TitlesMayBeNumberedBehindAColon) {
  for (const char* title : {"Lesson: 1", "Lesson: 2", "...and what came next"}) {
    Add(title, {"Serif-Bold", 16});
    Add("text").m_unicode = L"Nobody knew.";
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "111");
}

// The blank line has the font of the title and stands right below it, where a second line of the
// title would. It stays a paragraph with no word and does not part the title from its text.
TEST_F(DocStructure, AParagraphWithoutWordsMayFollowAName) {
  Add("text");
  Add("New Boats", kLarge);
  Add(" ", kLarge);
  Add("text");
  EXPECT_EQ(Analyse(), "P:text Part[H1:New P: P:text]");
}

// The words stand at 600, 1600, 2600 and 3600, chosen by their first letter. Each Add moves top by
// 120 for the line and 60 for the gap, and taking 180 off again keeps all four in one row.
TEST_F(DocStructure, BoldWordsSideBySideHeadNothing) {
  Add("text");
  top += 300;
  for (const char* day : {"Boats", "Nets", "Ropes", "Lamps"}) {
    Add(day, {"Serif-Bold", 12, zqTextBody,
              600 + 1000 * (day[0] == 'N') + 2000 * (day[0] == 'R') + 3000 * (day[0] == 'L')});
    top -= 180;
  }
  top += 500;
  Add("text");
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "");
}

// The line above the title is bold but smaller than the text, 9 points against 10. A title right
// below it does not make it one of its own.
TEST_F(DocStructure, SmallBoldWordsAboveATitleHeadNothing) {
  Add("text");
  Add("Which boats", {"Serif-Bold", 9});
  Add("The Harbour", kMedium);
  Add("text");
  EXPECT_EQ(Analyse(), "P:text P:Which Part[H1:The P:text]");
}

// Everything stands in the middle, in the type of the text. Titles are the name of the law, though
// it has four lines, and the numbered ones; the lines on who enacted it and the names at the end,
// of those who signed, are not. Four of eight centred lines are expected.
TEST_F(DocStructure, ALawHasItsTitleInTheMiddleAndWhoEnactedItIsNone) {
  const auto addInMiddle = [this](const char* text, int32_t lines) {
    Add(text, {.left = 2500, .lines = lines}).m_placement.m_horzAlign = zqAlignCenter;
  };
  addInMiddle("LAW OF THE HARBOUR NUMBER SIX ON LAMPS", 4);
  addInMiddle("BY THE GRACE OF THE SEA", 1);
  addInMiddle("THE HARBOUR MASTER,", 1);
  for (const char* title : {"1. WORDS USED HERE", "2. LAMPS ON PIERS", "3. LAMPS ON BOATS"}) {
    Add("text");
    addInMiddle(title, 1);
  }
  Add("text");
  addInMiddle("ANNA LEE", 1);
  Add("sgd.", {});
  Add("text");
  addInMiddle("BEN HALL", 1);
  top += 300;
  Add("Printed", {});
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1111");
}

// As in the test before, but a table stands between the title and those who enacted the law. The
// table has no rectangle and leaves top where it was, so it is known by its place in the tree
// only.
TEST_F(DocStructure, TheTitleAboveATableIsNoNameOverWhoSigns) {
  const auto addInMiddle = [this](const char* text, int32_t lines) {
    Add(text, {.left = 2500, .lines = lines}).m_placement.m_horzAlign = zqAlignCenter;
  };
  addInMiddle("LAW OF THE HARBOUR NUMBER SIX ON LAMPS", 4);
  zqPlace(std::make_unique<zqTable>(), *root, &zqCSO::Append);
  addInMiddle("BY THE GRACE OF THE SEA THE HARBOUR MASTER,", 2);
  for (const char* title : {"1. WORDS USED HERE", "2. LAMPS ON PIERS", "3. LAMPS ON BOATS"}) {
    Add("text");
    addInMiddle(title, 1);
  }
  Add("text");
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1111");
}

// The title spans 2500 to 3000, across the gap between columns that end at 2400 and begin at 2700.
// With two columns below, starting at one height, it heads them. With the texts one below the
// other it is only a line at the side of the page.
TEST_F(DocStructure, ATitleOverTwoColumnsIsNoNameBelowTheTextAbove) {
  for (const bool hasSecondColumn : {true, false}) {
    Add("text");
    Add("Part One", {.size = 14, .left = 2500}).m_rect.right = 3000;
    top += 300;
    const int32_t columns = top;
    Add("text");
    // Setting top back puts the second text beside the first; without it the two lie below each
    // other.
    if (hasSecondColumn) top = columns;
    Add("text", {.left = 2700});
    TurnTo(page + 1);
  }
  EXPECT_EQ(Analyse(), "P:text Part[H1:Part P:text P:text P:text P:Part P:text P:text]");
}

// The name spans 600 to 1200 and has its middle at 900. The word above it is 200 wide: from 800 it
// reaches to 1000 and shares that middle, so the name is a signature. From 600 its middle is 700,
// which makes it the end of a text, and the bold line below is a title.
TEST_F(DocStructure, ANameBelowTheMiddleOfSignedIsNoHeading) {
  const auto addSigned = [this](int32_t left) {
    Add("sgd.", {.left = left}).m_rect.right = left + 200;
    Add("HOLMBERG", {"Serif-Bold", 10}).m_rect.right = 1200;
  };
  for (const char* title : {"Boats", "Nets", "Lamps"}) {
    Add(title, {"Serif-Bold", 10});
    Add("text");
  }
  addSigned(800);
  Add("text");
  addSigned(600);  // the end of a text
  Add("text");
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1111");
}

// Ten short titles in the same bold type make the long one credible, although it wraps. The one in
// capitals needs no bold font. The same bold type over five lines is text, so twelve headings are
// expected from thirteen lines.
TEST_F(DocStructure, ATitleMayBeLongAmongManyAndInCapitals) {
  const std::string name =
      "Boats that come to this harbour at night and have to be mended before they can leave it";
  std::string capitals = name;
  std::ranges::transform(capitals, capitals.begin(), [](char c) { return std::toupper(c); });
  for (const char* title :
       {"Boats", "Nets", "Ropes", "Lamps", "Fees", "Dogs", "Ice", "Piers", "Masts", "Sails"}) {
    Add(title, {"Serif-Bold"});
    Add("text").m_unicode = L"Nobody knew.";
  }
  for (const std::string& text : {name, capitals, std::string("text")}) {
    Add(text, {text == capitals ? "Serif" : "Serif-Bold", 10, zqTextBody, 600, text == "text" ? 5 : 2});
    Add("text").m_unicode = L"Nobody knew.";
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), std::string(12, '1'));
}

// Four bold lines full of numbers stand directly below each other and are alike but for these, so
// none of them heads the next. The titles before and after share their font and must not be lost
// with them. Two bold lines of ordinary words are text as well.
TEST_F(DocStructure, LinesOfNumbersBelowEachOtherAreAllNoHeadings) {
  constexpr Style kBold{"Serif-Bold"};
  Add("Readings", kBold);
  for (const char* line : {"August 5, 2012: Kings 2:10, 3:3", "August 12, 2012: Kings 8:1, 22",
                           "August 19, 2012: Kings 9:6, 10", "August 26, 2012: Kings 9:30, 41"})
    Add(line, kBold);
  Add("Order of Worship", kBold);
  Add("text");
  Add("text", {.font = "Serif-Bold", .lines = 2});
  Add("text");
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "11");
}

// One size larger than the text need not mean a title: after "Boats" this page has 14 points as
// its own text size, with three lines on both sides of the single one. That line is part of the
// large text.
TEST_F(DocStructure, ALineOfLargeTextIsNoHeading) {
  constexpr Style kLargeText{.size = 14, .lines = 3};
  for (int32_t i = 0; i < 4; ++i) Add("text");
  TurnTo(1);
  Add("Boats", kLarge);
  Add("text", kLargeText).m_unicode = L"All boats are new, and nobody may use them at night.";
  Add("So we keep all of them at the pier", {.size = 14});
  top += 100;
  Add("text", kLargeText).m_unicode = L"Whoever needs one asks the harbour master for the key.";
  EXPECT_EQ(Analyse(), "P:text P:text P:text P:text Part[H1:Boats P:text P:So P:text]");
}

// Most lines that end with a colon lead on to the text, so the underlined one among them does not
// count either. "Fees" is underlined too, but has no colon, and becomes the second heading.
TEST_F(DocStructure, WhereMostLinesWithAColonHeadNothingNoneDoes) {
  Add("Boats", kLarge);
  for (const char* line :
       {"These are free:", "These have a lamp:", "Nobody may use these:", "Ask for the key:", "Fees"}) {
    Add(line, {}).m_underlined = line[0] == 'A' || line[0] == 'F';
    Add("text");
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "12");
}

// The definitions count on through both chapters, first in the type of the text and then in bold.
// They are treated alike, and as the first three are text, the bold ones are as well; only the two
// other bold lines remain.
TEST_F(DocStructure, WhatCountsThroughAllChaptersIsAHeadingEverywhereOrNowhere) {
  constexpr Style kBold{"Serif-Bold"};
  for (const char* line : {"Definition 1.1 Boats", "Definition 1.2 Piers", "Definition 1.3 Lamps"}) {
    Add(line);
    Add("text");
  }
  for (const char* line : {"Chapter", "Definition 2.1 Nets", "Definition 2.2 Oars", "Outlook"}) {
    Add(line, kBold);
    Add("text");
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "11");
}

// Each case sits on a page of its own, and most have a size that no other has, so that the words
// around the line decide. A line is text if the sentence above runs on into it, if it closes a
// quotation or stands within one, if it is the word a sentence is about, or if it only names a
// page. Quotation marks that open and close within the line do no harm.
TEST_F(DocStructure, WhatBelongsToTheTextAroundItIsNoHeading) {
  const struct {
    const wchar_t *before, *line, *after;
    float size;
    bool isHeading;
  } cases[] = {
      {L"We asked for help, and then", L"things got so much easier", L"Others agree.", 18, false},
      {L"\u201CNobody knew.", L"We could not have known\u201D", L"Others agree.", 19, false},
      {L"\u201CNobody knew.", L"We could not have known", L"All is well.\u201D", 20, false},
      {L"The signs are called", L"BOAT_OUT", L"which all masters should use.", 10, false},
      {L"The taps are turned on.", L"Page 2", L"Forty people have helped.", 11, false},
      {L"The signs are new.", L"New Signs", L"which all masters should use.", 11, true},
      {L"Nobody knew.", L"The \u201CGood\u201D Years", L"Others agree.", 21, true},
  };
  std::vector<const zqParagraph*> lines;
  for (const auto& [before, line, after, size, isHeading] : cases) {
    Add("text").m_unicode = before;
    top += 100;
    Add("some words", {"Serif-Bold", size}).m_unicode = line;
    lines.push_back(&Last());
    top += 100;
    Add("text").m_unicode = after;
    TurnTo(page + 1);
  }
  Analyse();
  for (size_t i = 0; i < lines.size(); ++i)
    EXPECT_EQ(lines[i]->Type() > zqTextHeading, cases[i].isHeading) << testing::PrintToString(cases[i].line);
}

// Authors, place and date have the very style of the section titles below. Standing between the
// large title and the first section with no text of their own, they must stay paragraphs, as the
// day above the title does.
TEST_F(DocStructure, WhoWroteItAndWhenHeadsNothing) {
  constexpr Style kTitle{"Serif-Bold", 24};
  Add("Tuesday", {"Serif-Bold", 11});
  Add("Harbours of Tomorrow", kTitle);
  for (const char* line : {"Anna Lee and Ben Hall", "Town Library", "4 September 2026"}) Add(line, kMedium);
  for (const char* title : {"Introduction", "Costs", "Outlook"}) {
    Add(title, kMedium);
    Add("text");
  }
  EXPECT_EQ(Analyse(),
            "P:Tuesday Part[H1:Harbours P:Anna P:Town P:4 Sect[H2:Introduction P:text] Sect[H2:Costs P:text] "
            "Sect[H2:Outlook P:text]]");
}

// Only the top of the ranking is fixed here: the first heading is level 1 and there are more than
// two. Reading index 0 is allowed even if nothing was found, since an empty string gives its
// closing zero there, and the check then simply fails.
TEST_F(DocStructure, OfTwoLinesThatCountOneNamesTheDocument) {
  Add("Lecture 3", {"Serif-Bold", 24});
  Add("Week 2", {"Sans-Bold", 22});
  for (const char* title : {"Boats", "Nets"}) {
    Add(title, kMedium);
    Add("text").m_unicode = L"All boats are new, and nobody may use them at night.";
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound()[0], '1');
  EXPECT_GT(HeadingLevelsFound().size(), 2u);
}

// The cover has a larger line for the title, one for the author, a quotation and a bold line with
// a number. Of these the title alone counts, and the titles on the next page rank below it.
TEST_F(DocStructure, OfACoverOnlyTheTitleIsAHeading) {
  Add("The Harbour", {.size = 24});
  Add("By Anna Lee", {.size = 14});
  Add("\"Who goes out to sea has to come back, whatever the wind and the waves have to say.\"");
  Add("Number of this book: AL4711", {"Serif-Bold", 12});
  TurnTo(1);
  for (const char* title : {"Boats", "Cranes"}) {
    Add(title, kMedium);
    Add("text");
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "122");
}

// Both lines recur on the second page in the same sizes, 40 and 60. They are kept on both pages
// and not taken for running titles. On the second page the smaller line ranks below the larger one
// that went before it, which gives 1121.
TEST_F(DocStructure, WhatTheTitlePageNamesAgainIsATitleOfTheCover) {
  for (int32_t i = 0; i < 2; ++i) {
    Add("HARBOUR 20", {.size = 40});
    top += 2500;
    Add("Town Library", {.size = 60});
    TurnTo(page + 1);
  }
  for (int32_t i = 0; i < 3; ++i) Add("text");
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1121");
}

// The quotation has two lines and stands where the text of a section would. It does not turn the
// author above it into a heading, nor the bold line below it.
TEST_F(DocStructure, ACoverMayHaveAMotto) {
  Add("Harbours of Tomorrow", kLarge);
  Add("Anna Lee", kMedium);
  Add("\"The sea gives and takes, and nobody who is at home may ask it why that is so.\"", {.lines = 2});
  Add("Harbour Press", {"Serif-Bold", 12});
  TurnTo(1);
  for (const char* title : {"Boats", "Piers"}) {
    Add(title, kMedium);
    Add("text");
    Add("text");
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "122");
}

// The address has four lines and many words, yet it is not text that the line above it could head.
// The next test has the same start with a real sentence in front of the address, and there the
// line above becomes a heading.
TEST_F(DocStructure, TheAddressInALetterheadIsNoTextHoweverLong) {
  Add("Harbour Office", kMedium);
  Add("Pier Road 4, 12345 Town, phone 0123 45 67 89, open from 8 to 12, www.harbour.example", {.lines = 4});
  Add("Annual Report", {"Serif-Bold", 24});
  Add("Anna Lee", {"Serif-Bold", 12});
  Add("School of boats");
  Add(kSentence, kBody);
  for (const char* title : {"Boats", "Piers"}) {
    Add(title, kMedium);
    Add("text");
  }
  EXPECT_EQ(
      Analyse(),
      "P:Harbour P:Pier Part[H1:Annual P:Anna P:School P:The Sect[H2:Boats P:text] Sect[H2:Piers P:text]]");
}

// Here the paragraph is a sentence that ends with an address, so it counts as text and its title
// stays. Both titles get level 1, although the second is larger, since the first has text of its
// own before it.
TEST_F(DocStructure, ATextThatTellsAnAddressIsText) {
  Add("Harbour Office", kMedium);
  Add("It belongs to all who have a boat there, and is led by those whom they have chosen for that; write to "
      "its office in Pier Road 4, 12345 Town, phone 0123 45 67 89",
      kBody);
  Add("Annual Report", {"Serif-Bold", 24});
  Add(kSentence, kBody);
  EXPECT_EQ(Analyse(), "Part[H1:Harbour P:It] Part[H1:Annual P:The]");
}

// The date has the same style as the titles of the sections after it, 12 points in bold. It must
// be passed over without taking those along or parting the subject from its sections.
TEST_F(DocStructure, TheSubjectBelowALetterheadMayHaveItsDayBelow) {
  Add("Harbour Office", {"Serif-Bold", 24});
  Add("Pier Road 4, 1234 Harbour Town");
  Add("Minutes of the meeting", kMedium);
  Add("4 September 2026", {"Serif-Bold", 12});
  for (const char* title : {"Boats", "Piers"}) {
    Add(title, {"Serif-Bold", 12});
    Add("text");
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1233");
}

// One line that follows the title of a document, with what becomes of it. The result has a digit
// more where the line counts: 1223 leaves it out, 12223 has it on the level of the sections.
struct LineBelowTitle {
  const char* line;
  int32_t gapAbove;  ///< the title of the first section stands nearer to its text
  const char* levels;
};
class LinesBelowTitles : public DocStructure, public testing::WithParamInterface<LineBelowTitle> {};
TEST_P(LinesBelowTitles, HeadTheTextUnlessTheySayWhoWroteIt) {
  Add("Harbours of Tomorrow", {.size = 17});
  // Add has already left 60 units below the title, so they are taken off and the gap becomes what
  // the case asks for: 60 adds nothing, 300 adds 240.
  top += GetParam().gapAbove - 60;
  Add(GetParam().line, {.size = 12});
  Add(kSentence, kBody);
  for (const char* title : {"Boats", "Piers"}) {
    Add(title, kMedium);
    Add("text");
  }
  Add("Thanks", {.size = 11});  // a plain title, too
  Add("text");
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), GetParam().levels);
}
// Only the list of names is passed over. The others have the same capitals and the same "and", so
// the words themselves must show that they name no people, both near the title and further below
// it.
INSTANTIATE_TEST_SUITE_P(All, LinesBelowTitles,
                         testing::Values(LineBelowTitle{"Tom Bell, Anna van Lee and Ben Hall", 60, "1223"},
                                         LineBelowTitle{"Old Boats and New Piers", 300, "12223"},
                                         LineBelowTitle{"Old Harbour and New Piers", 60, "12223"},
                                         LineBelowTitle{"Boats and piers", 60, "12223"}));

// The small raised digits that link authors to their colleges are read as part of the names. The
// colleges then begin with 1 and 2 like sections, in larger type than the text, and must not be
// counted as such.
TEST_F(DocStructure, AuthorsAndTheirNumberedCollegesHeadNothing) {
  Add("Harbours of Tomorrow", {"Serif-Bold", 42});
  Add("Anna Lee1, Ben Hall1,2", {"Serif-Bold", 28});
  for (const char* college : {"1 Harbour College", "2 Lake School"}) Add(college, {"Serif-Bold", 16});
  for (const char* title : {"Introduction", "Methods"}) {
    Add(title, {"Serif-Bold", 24});
    Add("text");
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "122");
}

// Lines above and below the title tell whose it is, how to reach them and which version this is.
// None of them gets a section, and the first sections still find the title as their parent.
TEST_F(DocStructure, WhatIsSaidOfTheTitleHeadsNothing) {
  Add("Harbour College Of The Old Town Office For Boats", {.lines = 4});
  Add("No longer valid", {"Serif-Bold", 11});
  Add("Harbours of Tomorrow", {.size = 18});
  Add("School of Boats", {.size = 12});
  Add("lee@harbour.example", {.size = 8});
  Add("Version 1.3 of May", {.size = 12});
  for (const char* title : {"Abstract", "Boats"}) {
    Add(title, {"Serif-Bold", 14});
    Add("text");
  }
  EXPECT_EQ(
      Analyse(),
      "P:Harbour P:No Part[H1:Harbours P:School P:lee@harbour.example P:Version Sect[H2:Abstract P:text] "
      "Sect[H2:Boats P:text]]");
}

// Four bold lines and a code right below each other are an address. The quotation after them is
// not the text of the last one. Only the two titles in large type are expected.
TEST_F(DocStructure, TheLinesOfAnAddressAboveTheTitleHeadNothing) {
  constexpr Style kBold{"Serif-Bold", 12};
  for (const char* line : {"The Old Pavilion", "Churchfield", "Abbeville", "Surrey"}) Add(line, kBold);
  Add("KT13 8DB", {"Serif-Bold", 12});
  Add("\"We care for each other\"", {});
  for (const char* title : {"Harbour News", "Nets"}) {
    Add(title, kLarge);
    Add("text");
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "11");
}

// Only the first two digits are compared, for the programme and its first day. How the bold line
// with an hour ranks is left open on purpose, so a change there does not break this test.
TEST_F(DocStructure, TheFirstDayOfAProgrammeIsATitleAsTheNextIs) {
  Add("Programme", {.size = 24});
  for (const char* day : {"Thursday, November 17", "Friday, November 18"}) {
    Add(day, kLarge);
    Add("10.00 Opening", {"Serif-Bold", 12});
    Add("text");
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound().substr(0, 2), "12");
}

// The signs in brackets look like numbers that count, but each line has an equals sign and belongs
// to the text around it.
TEST_F(DocStructure, AFormulaCountsNoSections) {
  for (const char* formula : {"x1 (1)= Cov(Yt,Yt-1)", "x2 (1)= Cov(Yt,Yt-2)", "x3 (1)= Cov(Yt,Yt-3)"}) {
    Add("text");
    Add(formula, {});
  }
  Add("text");
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "");
}

// Small print comes first in reading order. It must not be taken for the text that the title would
// stand below, and the raised digits in the names must not make a heading of the authors.
TEST_F(DocStructure, SmallNotesReadBeforeTheTitleAreNotItsText) {
  Add("All that is printed here may be copied by everybody who asks for it.", {.size = 7, .lines = 4});
  Add("Harbours of Tomorrow", {.size = 18});
  Add("Anna Lee,1 Ben Hall,2 Carl Otto", {.size = 12});
  for (const char* title : {"Abstract", "Boats"}) {
    Add(title, kMedium);
    Add("text");
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "122");
}

// The line is marked as centred though it is set like the text. What follows is in another font
// and smaller, so the line only leads on to it.
TEST_F(DocStructure, ALineAboveAProgramIsNoTitleThoughItStandsInTheMiddleByChance) {
  for (int32_t i = 0; i < 2; ++i) Add("text");
  Add("We set the values before we sail", {}).m_placement.m_horzAlign = zqAlignCenter;
  Add("set(boats, 5) set(nets, 7)", {.font = "Mono", .size = 9, .lines = 4});
  Add("text");
  EXPECT_EQ(Analyse(), "P:text P:text P:We P:set(boats, P:text");
}

// Records grow by two in each round, from one at the start, so the halves give 0, 1, 2 and 3 and
// the labels run from 1.1 to 1.4. The third has six lines, too many for a title; the one after it
// still counts although its neighbour is missing.
TEST_F(DocStructure, ACountedTextOfManyLinesIsNoTitle) {
  for (const int32_t lines : {1, 2, 6, 1}) {
    const std::string number = "1." + std::to_string(records->Num() / 2 + 1);
    Add(number + " Boats with sails: old ones, new ones, and those that are still at sea", {.lines = lines});
    Add("text");
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "111");
}

// A lead is a bold beginning of a line that goes on in plain type. The face of the last word shows
// it: 5 is the number that Add gives to "Serif", 10 that of "Serif-Bold". The second line is bold
// to its end and heads its text.
TEST_F(DocStructure, ABoldWordBeforePlainOnesHeadsNothing) {
  for (const bool hasLead : {true, false}) {
    Add(kSentence, kBody);
    zqPGData& line = Add(hasLead ? "Needs no compiler" : "Boats of the harbour", {"Serif-Bold", 10});
    line.m_hasLead = hasLead;
    line.m_lastFace = hasLead ? 5 : 10;
    Add(kSentence, kBody);
  }
  EXPECT_EQ(Analyse(), "P:The P:Needs P:The P:The Part[H1:Boats P:The]");
}

// Both lines stand out by font and colour and are set apart. The first carries an annotation of
// the kind for links, which Show leaves out but for the empty brackets, and that makes it part of
// the text.
TEST_F(DocStructure, ALinkInTheTextIsNoTitleForItsColour) {
  for (const bool isLink : {true, false}) {
    Add(kSentence, kBody);
    zqPGData& line = Add(isLink ? "HARBOUR:boats/new.zip" : "Boats of the harbour", {"Mono"});
    line.m_colour = isLink ? 0x140015 : 0x150014;
    line.m_isSetApart = true;
    if (isLink)
      zqPlace(std::make_unique<zqAnnot>(false), static_cast<zqCSO&>(Last()), &zqCSO::Append)->m_kind =
          zqAnnotLink;
    Add(kSentence, kBody).m_colour = 1;
  }
  EXPECT_EQ(Analyse(), "P:The P:HARBOUR:boats/new.zip[] P:The P:The Part[H1:Boats P:The]");
}

// The same short words stand three times at different places across the page, in letters smaller
// than the text. Bold type does not make them titles.
TEST_F(DocStructure, TheNamesOnAMapHeadNothing) {
  Add("Trails", kLarge);
  Add("text");
  for (const int32_t left : {600, 3000, 5400}) Add("Long Trail", {"Serif-Bold", 7, zqTextBody, left});
  Add("text");
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1");
}

// Seven bold labels in 7 points stand between a title and its text. They must not become headings,
// and the titles above them must still find the text behind them.
TEST_F(DocStructure, TheLabelsOfADrawingHeadNothing) {
  for (const char* title : {"Model", "Results"}) {
    Add(title, kMedium);
    for (const char* label : {"a1", "Nets are old", "b1", "Nets are new", "a2", "Boats go out", "b2"})
      Add(label, {"Serif-Bold", 7});
    Add("text");
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "11");
}

// The long sentence has the type of the titles, but no text below it, only a picture that ends the
// document. The check for its first letter leaves that text out.
TEST_F(DocStructure, ASentenceAboveAPictureAtTheEndHeadsNothing) {
  for (const char* title :
       {"Boats", "Nets", "We thank all people of the harbour for what they told us about it."}) {
    Add(title, kMedium);
    if (title[0] != 'W') Add("text");
  }
  zqPlace(std::make_unique<zqFigure>("Figure", true), *root, &zqCSO::Append);
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "11");
}

// Both lines are in a black face. The second has two pieces, so there is room inside the line
// where something is to be filled in, and it is no title. Four lines in the same face on each page
// show that the face is used for text as well.
TEST_F(DocStructure, ABlackLineWithRoomToFillInHeadsNothing) {
  for (const char* font : {"Sans-Black", "Narrow-Black"}) {
    zqPGData& line = Add("Project: to follow", {font});
    if (font[0] == 'N') line.m_pieces.resize(2);
    Add("text");
    Add("text", {.font = font, .lines = 4});
    Add("text");
    TurnTo(page + 1);
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1");
}

// An exclamation mark ends a sentence as a rule. Between two titles of the same size the line is
// one of them nevertheless.
TEST_F(DocStructure, ATitleAmongOthersMayBeAnExclamation) {
  for (const char* title : {"Boats for all", "Come and see our new boats!", "How to find us"}) {
    Add(title, {.size = 18});
    Add("text");
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "111");
}

// Name and date each have a size of their own between that of the title and that of the text. Both
// stay paragraphs before the first section.
TEST_F(DocStructure, WhoWroteItStandsAboveTheDay) {
  Add("Harbours of Tomorrow", {.size = 18});
  Add("Anna Lee", {.size = 13});
  Add("4 September 2026", {.size = 11});
  for (const char* title : {"Abstract", "Costs"}) {
    Add(title, {"Serif-Bold", 12});
    Add("text");
  }
  EXPECT_EQ(Analyse(), "Part[H1:Harbours P:Anna P:4 Sect[H2:Abstract P:text] Sect[H2:Costs P:text]]");
}

// Nothing else in the document looks like the second line, and it still gets a section, for there
// is no other heading below the title that the text could belong to. The next test has the same
// second line with sections after it.
TEST_F(DocStructure, TheOnlyTitleBelowThatOfAllHeadsItsText) {
  Add("Summary", {.size = 18});
  Add("Members of the board", {.size = 14});
  Add("text");
  EXPECT_EQ(Analyse(), "Part[H1:Summary Sect[H2:Members P:text]]");
}

// A title of a part may stand there, too, but others look like it.
TEST_F(DocStructure, ASubtitleHeadsNothing) {
  Add("Harbours of Tomorrow", {"Serif-Bold", 24});
  // This line has a look that no other shares, while the sections below come in bold. So it is
  // read as a second part of the title that heads nothing, and its text belongs to the title
  // itself.
  Add("What forty towns have planned", {.size = 14});
  Add("text");
  for (const char* title : {"Boats", "Cranes"}) {
    Add(title, {"Serif-Bold", 12});
    Add("text");
  }
  EXPECT_EQ(Analyse(), "Part[H1:Harbours P:What P:text Sect[H2:Boats P:text] Sect[H2:Cranes P:text]]");
}

TEST_F(DocStructure, APlainTitleBelowThatOfTheDocumentHeadsAPart) {
  Add("Harbours of Tomorrow", {"Serif-Bold", 24});
  for (const auto& [title, size] : {std::pair("Boats", 14.0f), {"Cranes", 14.04f}}) {
    Add(title, {.size = size});
    Add("text");
  }
  EXPECT_EQ(Analyse(), "Part[H1:Harbours Sect[H2:Boats P:text] Sect[H2:Cranes P:text]]");
}

// Each parameter is the list of titles in one document, so the expected string is built from its
// length: level 1 for the name of the paper, then one 2 for each article.
class TitlesOverADay : public DocStructure, public testing::WithParamInterface<std::vector<const char*>> {};

// A line above a date is often the author. Here the lines say something new or are several alike,
// each with a date and a text, and must be taken as titles. The gap of 200 sets each one off from
// the article before.
TEST_P(TitlesOverADay, AreNotWhoWroteTheText) {
  Add("Harbour news", kLarge);
  for (const char* title : GetParam()) {
    top += 200;
    Add(title, {.size = 14});
    Add("4 September 2026", {});
    Add("text");
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1" + std::string(GetParam().size(), '2'));
}

INSTANTIATE_TEST_SUITE_P(All, TitlesOverADay,
                         testing::Values(std::vector{"The new crane has arrived"},
                                         std::vector{"New Crane", "White Boats", "More Ladders"}));

// The part has no text of its own, only sections. It must be kept as a heading and hold them, so
// the tree goes three levels deep.
TEST_F(DocStructure, ATitleHasItsChapterBelow) {
  Add("Harbours of Tomorrow", {"Serif-Bold", 24});
  for (const char* title : {"Part 1: Boats", "Crew", "Costs"}) {
    Add(title, title[0] == 'P' ? kLarge : kMedium);
    if (title[0] != 'P') Add("text");
  }
  EXPECT_EQ(Analyse(), "Part[H1:Harbours Sect[H2:Part Sect[H3:Crew P:text] Sect[H3:Costs P:text]]]");
}

// The line with the name is in the type of the text and belongs to the number above it, which is
// why the result has two digits for three lines and not three.
TEST_F(DocStructure, ThePartsOfALawHaveTheirNamesBelowTheirNumbers) {
  for (const char* title : {"PART I", "PART II", "PART III"}) {
    // Moves the record added last to the middle around 1500: a width of 200 gives 1300 to 1700. It
    // reads the array anew on each call, so it has to follow the Add that it is meant for.
    const auto centre = [&](int32_t width) {
      zqPGData& line = *records->Get(records->Num() - 1);
      line.m_rect.left = 1500 - width;
      line.m_rect.right = 1500 + width;
    };
    Add(title, kMedium);
    centre(200);
    Add(title[6] == 'I' ? "HARBOUR AND QUAY" : "BOATS");
    records->Get(records->Num() - 1)->m_lineCount = 1;
    centre(400);
    Add("Who may enter", {"Serif-Bold", 12});
    Add("text");
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "121212");
}

// In the type of the text.
TEST_F(DocStructure, ASectionSignWithItsNumberBeginsTheTitleBelowIt) {
  // The sign with its number stands alone above a bold title. The two become one heading that
  // begins with the sign, so there are three sections and not six headings.
  Add("Lease", kLarge);
  for (const char count : {'1', '2', '3'}) {
    const auto centre = [&](zqPGData& line, int32_t width) {
      line.m_rect.left = 1500 - width;
      line.m_rect.right = 1500 + width;
    };
    zqPGData& number = Add(std::string("\xA7 ") + count, {.lines = 1});
    // The narrow text has the sign as a single byte that cannot be widened as Add does it, so the
    // wide text is set by hand.
    number.m_unicode = (std::wstring(L"\u00A7 ") + static_cast<wchar_t>(count)).c_str();
    centre(number, 40);
    centre(Add("Fees and Deposit", {"Serif-Bold"}), 400);
    Add("text");
  }
  EXPECT_EQ(Analyse(), "Part[H1:Lease Sect[H2:\xA7 P:text] Sect[H2:\xA7 P:text] Sect[H2:\xA7 P:text]]");
}

// Bold lines with dates, each set off by 200, but with nothing between them that they could head.
// The text on the next page belongs to the large title and not to the last date.
TEST_F(DocStructure, DaysOfACalendarHeadNothing) {
  Add("Calendar", kLarge);
  for (const char* line : {"February 26", "March 4", "March 14 Clean-up", "March 25"}) {
    top += 200;
    Add(line, {"Serif-Bold", 12});
  }
  TurnTo(page + 1);
  Add("text");
  EXPECT_EQ(Analyse(), "Part[H1:Calendar P:February P:March P:March P:March P:text]");
}

// Lines that stand below each other as points of a list, once before and once after a large title.
// Neither the numbers that go up and down again nor the larger type of the second group makes them
// headings.
TEST_F(DocStructure, PointsInBoldBelowEachOtherHeadNothing) {
  Add("text");
  for (const char* line : {"1 boat", "2 boats", "1 boat", "Any number"}) {
    top += 200;
    Add(line, {"Serif-Bold", 12});
  }
  TurnTo(page + 1);
  Add("Agenda", kLarge);
  for (const char* line : {"Welcome", "Fees", "Outlook"}) {
    top += 200;
    Add(line, {"Serif-Bold", 13});
  }
  Add("text");
  EXPECT_EQ(Analyse(), "P:text P:1 P:2 P:1 P:Any Part[H1:Agenda P:Welcome P:Fees P:Outlook P:text]");
}

// A title may have one such dash.
TEST_F(DocStructure, SignsThatNobodyCanNameMakeAFormula) {
  for (const wchar_t* const words :
       {L"Trees", L"Leaves", L"Trees \uFFFD leaves", L"Trees \uFFFD one \uFFFD two"}) {
    Add("Trees", {"Serif-Bold", 10}).m_unicode = words;
    Add("text");
  }
  EXPECT_EQ(Analyse(), "Part[H1:Trees P:text] Part[H1:Trees P:text] Part[H1:Trees P:text P:Trees P:text]");
}

// The equation has the type and the place of the titles before it and is told from them by its
// sign alone.
TEST_F(DocStructure, AnEquationInLargeTypeHeadsNothing) {
  for (const char* words : {"The Harbour Trust", "What It Does", "r1 = a2"}) {
    Add(words, {"Serif-Bold", 14});
    Add("text");
  }
  EXPECT_EQ(Analyse(), "Part[H1:The P:text] Part[H1:What P:text P:r1 P:text]");
}

// A small plain name above a larger bold value makes a fact. Three such pairs in a row head
// nothing, though "How to get there" right after them has the same type as the values and does. On
// the second page a single pair has a text below it, and there the large line counts.
TEST_F(DocStructure, TheFactsOnATicketAreNoHeadings) {
  constexpr Style kName{.size = 7}, kValue{"Serif-Bold", 12};
  const auto addFacts = [&](size_t count) {
    const std::pair<const char*, const char*> facts[] = {
        {"DATE", "Friday, 12 March"}, {"GATE", "North"}, {"BLOCK", "Stalls, left"}};
    for (const auto& [name, value] : std::span(facts).first(count)) {
      Add(name, kName);
      Add(value, kValue);
    }
  };
  Add("Music from the Harbour", kLarge);
  addFacts(3);
  Add("How to get there", kValue);
  Add("text");
  TurnTo(1);
  addFacts(1);  // a title may have such a line above it
  Add("text");
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "122");
}

// Four bold names stand above one and the same line of plain text. They have the type of the
// titles, but what they stand above is an office and no text, so the titles before and after are
// the only headings.
TEST_F(DocStructure, WhoSignedAboveTheirOfficesHeadNothing) {
  for (const char* title : {"Boats", "Cranes"}) {
    Add(title, {"Serif-Bold"});
    Add("text");
  }
  for (const char* name : {"Anna Lee", "Ben Hall", "Carl Otto", "Dora Kim"}) {
    Add(name, {"Serif-Bold"});
    Add("Member of the board", {});
  }
  top += 100;
  Add("Notes", {"Serif-Bold"});
  Add("text");
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "111");
}

// The name has the same bold type as the subject of the letter. It stands below a greeting once
// closely and once with 300 units of room for the signature, and is text in both. The last part
// guards the other side: a title below a short line must not be mistaken for such a name.
TEST_F(DocStructure, WhoSignsALetterIsNoTitleAsItsSubjectIs) {
  const Style line{}, bold{"Serif-Bold"};
  for (const auto& [greeting, room] : {std::pair("Yours sincerely,", 0), {"With kind regards", 300}}) {
    Add("Dear Mr Hall,", line);
    top += 100;
    Add("The new pier", bold);
    Add("text");
    Add("We look forward to your answer, and thank you for all that you have done.");
    Add(greeting, line);
    top += room;
    Add("Anna Lee", bold);
    Add("Head of the harbour office", line);
    TurnTo(page + 1);
  }
  Add("The meeting has agreed to all that the harbour office has asked it for in spring.");
  Add("None", line);
  top += 100;
  Add("Next Meeting", bold);
  Add("Town hall, 12 May", line);
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "111");
}

// Like a greeting with a name, each title follows the end of a sentence or another short line. The
// tables below them show that they are titles.
TEST_F(DocStructure, TitlesOverTablesAreNoGreetingWithItsName) {
  // The table gets no rectangle, so top is moved by hand to leave the room it would take.
  const auto addTable = [this] {
    zqPlace(std::make_unique<zqTable>(), *root, &zqCSO::Append);
    top += 1000;
  };
  Add("Boats", {"Serif-Bold"});
  Add("The harbour has a crane for each of the boats that are named here.");
  for (const char* title : {"Small Boats", "Large Boats", "Old Boats"}) {
    Add(title, {"Serif-Bold"});
    addTable();
  }
  TurnTo(1);
  Add("text");
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1111");
}

// The frames of some fonts are as low as their small letters.
TEST_F(DocStructure, WhoGuidedAThesisIsNoHeading) {
  // The frame is 60 units high where Add would make it 120, and the next line begins 140 below the
  // start of this one. So the gap between the frames is 80, larger than the frame, although the
  // lines stand as close as in any text. Measured by frames alone, name and value would look
  // parted.
  constexpr int32_t kSize = 12, kFrame = 6, kLine = 14;  // points
  Add("Harbours of Tomorrow", {"Serif-Bold", 24});
  for (const auto& [name, value] :
       {std::pair("Author", "Anna Lee"), {"Supervisor", "Ben Hall"}, {"Reader", "Carl Otto"}}) {
    top += 300;
    for (const auto& [text, font] : {std::pair(name, "Serif"), {value, "Serif-Bold"}}) {
      const int32_t start = top;
      Add(text, {font, kSize}).m_rect.bottom = start + 10 * kFrame;
      top = start + 10 * kLine;
    }
  }
  TurnTo(1);
  for (const char* title : {"Boats", "Cranes"}) {
    Add(title, {"Serif-Bold", 14});
    Add("text");
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "122");
}

// Three pairs stand side by side from 600, 2500 and 4400, each with the bold value above its name.
// The values have the type of the title below, which alone has a text and becomes a heading.
TEST_F(DocStructure, FactsBesideEachOtherMayHaveTheirNamesBelow) {
  Add("Stew", kLarge);
  const int32_t first = top;
  int32_t left = 600;
  for (const auto& [value, name] :
       {std::pair("Four people", "servings"), {"One hour", "at the stove"}, {"Easy", "to cook"}}) {
    top = first;
    Add(value, {"Serif-Bold", 14, zqTextBody, left});
    Add(name, {.left = left});
    left += 1900;
  }
  Add("How to cook it", {"Serif-Bold", 14});
  Add("text");
  EXPECT_EQ(Analyse(), "Part[H1:Stew P:Four P:servings P:One P:at P:Easy P:to Sect[H2:How P:text]]");
}

// In a form the larger line is what was filled in, and the small one below says what it is. On the
// second page the same two styles make a title with its text, because eight lines follow and not
// one label.
TEST_F(DocStructure, AValueAboveItsNameIsNoHeading) {
  constexpr Style kName{.size = 7}, kValue{.size = 12};
  Add("Membership", kLarge);
  for (const auto& [value, name] : {std::pair("Thomas Hall", "Name of the member, as in the passport"),
                                    {"12 Harbour Lane", "Street and number, or the name of the boat"},
                                    {"Seaton", "Town, and the country where it is another one"}}) {
    Add(value, kValue);
    Add(name, kName);
  }
  TurnTo(1);
  Add("How to pay", kValue);
  Add("text", {.size = 7, .lines = 8});
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "12");
}

// Each title has a small date and a few words below it, which is little, but three alike in a row
// count. The test before has pairs of the same shape that do not, as there the line below explains
// the one above.
TEST_F(DocStructure, TitlesOfArticlesMayStandAboveTheirDays) {
  Add("Harbour news", kLarge);
  for (const auto& [title, day] : {std::pair("New crane", "4 September 2026"),
                                   {"White boats", "28 August 2026"},
                                   {"More ladders", "12 August 2026"}}) {
    Add(title, {.size = 14});
    Add(day, {.size = 8});
    Add("Read more", {.size = 9});
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1222");
}

// An amount below the name of what was measured is a value. "12 km" has the same type, but a whole
// sentence follows it and no name comes before it, so it is a heading.
TEST_F(DocStructure, AQuantityHeadsNothingButSentencesAndTables) {
  Add("Your year with us", kLarge);
  Add("text");
  for (const auto& [name, value] : {std::pair("Power", "2,148 kWh"), {"Gas", "11 kg"}}) {
    Add(name, {});
    Add(value, kMedium);
    Add("6 % less than before");
  }
  Add("12 km", kMedium);
  Add("The boats start at ten and come back at four.");
  EXPECT_EQ(Analyse(), "Part[H1:Your P:text P:Power P:2,148 P:6 P:Gas P:11 P:6 Sect[H2:12 P:The]]");
}

// A number with two parts and a few capitals reads like an amount with its unit, and a word with a
// number of four digits like a town with its code. In the type of titles with text below they are
// titles.
TEST_F(DocStructure, ATitleMayLookLikeAnAmountOrATown) {
  Add("Boats", kLarge);
  Add("text");
  for (const char* title : {"3.10 ADC", "3.11 USB", "Level 3 Training Course C-3040"}) {
    Add(title, kMedium);
    Add("text");
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1222");
}

// "Total" right below the table belongs to it, and its text stays in the section of the bill. The
// line after it has the same type and begins a section.
TEST_F(DocStructure, TheSumBelowATableHeadsNothing) {
  Add("Bill", kLarge);
  Add("text");
  zqPlace(std::make_unique<zqTable>(), *root, &zqCSO::Append);
  Add("Total 1 284 EUR", kMedium);
  Add("text");
  Add("Warranty", kMedium);
  Add("text");
  EXPECT_EQ(Analyse(), "Part[H1:Bill P:text Table P:Total P:text Sect[H2:Warranty P:text]]");
}

// The table ends 200 units above the line while the text begins 60 below it. Nearer to the text
// than to the table, the line heads the text even though it ends with a price.
TEST_F(DocStructure, APriceBelowATableMayNameWhatStandsNearer) {
  Add("Bill", kLarge);
  Add("text");
  const zqRect table(top, top + 500, 600, 2400);
  zqPlace(std::make_unique<zqTable>(), *root, &zqCSO::Append)->m_visRect = table;
  top = table.bottom + 200;
  Add("Package Gold 62.50 EUR", kMedium);
  Add("text");
  EXPECT_EQ(Analyse(), "Part[H1:Bill P:text Table Sect[H2:Package P:text]]");
}

// The names are turned and stand in a narrow strip from 300 to 400 at the side. Size decides: 12
// points head the text, 8 points do not, so two of the four are expected.
TEST_F(DocStructure, NamesAtTheSideHeadTheTextThatTheyAreReadBefore) {
  const auto add = [&](const char* name, const Style& style) {
    zqPGData& record = Add(name, style);
    record.m_orientation = zqOrientCCW;
    // By now Add has moved top on, so the strip begins at the same height as the text that is
    // added next, and lies beside it.
    record.m_rect = {top, top + 600, 300, 400};
  };
  for (const float size : {12.0f, 8.0f}) {  // small letters tell who took a picture
    add("Work", {"Serif-Bold", size});
    Add("text");
    add("School", {"Serif-Bold", size});
    Add("text");
    TurnTo(page + 1);
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "11");
}

// The parts are plain and smaller than the entries below them, 10 points against 12 in bold, but
// have a colour and are set apart. Two of them have no entries, only text, and must still share a
// level with the others.
TEST_F(DocStructure, ThePartsOfALifeMayBeNamedInSmallerLettersThanTheirEntries) {
  Add("Anna Lee", kLarge);
  Add("text");
  const std::pair<const char*, std::vector<const char*>> parts[] = {
      {"WORK", {"Boatbuilder", "Apprentice"}}, {"TRAINING", {"Master"}}, {"LANGUAGES", {}}, {"HOBBIES", {}}};
  for (const auto& [part, entries] : parts) {
    zqPGData& name = Add(part, {});
    name.m_colour = 5;
    name.m_isSetApart = true;
    for (const char* entry : entries) {
      Add(entry, {"Serif-Bold", 12});
      Add("text");
    }
    if (entries.empty()) Add("text");
  }
  EXPECT_EQ(Analyse(),
            "Part[H1:Anna P:text Sect[H2:WORK Sect[H3:Boatbuilder P:text] Sect[H3:Apprentice P:text]] "
            "Sect[H2:TRAINING Sect[H3:Master P:text]] Sect[H2:LANGUAGES P:text] Sect[H2:HOBBIES P:text]]");
}

// "Your answer" has nothing but 300 units of room below it before the next task. It must keep
// level 3 like "Hint" and not become the parent of what follows: one digit for the sheet, then 233
// for each of the four tasks.
TEST_F(DocStructure, RoomToWriteAboveTheNextTitleMakesNoPart) {
  constexpr Style kTask{"Serif-Bold", 14}, kWithin{"Serif-Bold", 11};
  Add("Work sheet", kLarge);
  for (const char* task : {"Tides", "Cranes", "Sails", "Lights"}) {
    Add(task, kTask);
    Add("text");
    Add("Hint", kWithin);
    Add("text");
    Add("Your answer", kWithin);
    top += 300;
  }
  Add("text");
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1233233233233");
}

// The strokes contain no word, so the paragraph shows without one. They and the line to be filled
// in have the type of the title right above them and become neither headings nor further lines of
// it.
TEST_F(DocStructure, ARowOfStrokesIsNoHeading) {
  Add("Water supply", kLarge);
  Add("////////////", kLarge);
  Add("Town ____________", kLarge);
  Add("text");
  EXPECT_EQ(Analyse(), "Part[H1:Water P: P:Town P:text]");
}

// Dots that lead from a word to a value make a row, set closely or with spaces between. Three dots
// behind a word, with more words after them, stand for something left out, and the line is a
// title.
TEST_F(DocStructure, DotsThatLeadToAValueMakeARowAndLeftOutWordsATitle) {
  for (const char* line :
       {"Noon ........ Soup and bread", "Evening . . . . . . Songs", "Then... the boats"}) {
    Add(line, {"Serif-Bold", 12});
    Add("text");
  }
  EXPECT_EQ(Analyse(), "P:Noon P:text P:Evening P:text Part[H1:Then... P:text]");
}

// Only the third line is a title. The first is a whole sentence, the second breaks off with a
// comma after a verb and a list of names.
TEST_F(DocStructure, ABoldSentenceIsNoHeading) {
  for (const char* words :
       {"The board met at six and Anna Lee, Ben Hall and Carl Otto came.",
        "Present at six in the hall were Anna Lee, Ben Hall, Carl Otto,", "The board of the town"}) {
    Add(words, {"Serif-Bold", 10});
    Add("text");
    TurnTo(page + 1);
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1");
}

// A sentence of three bold lines that may or may not be a title. The share of bold letters is in
// percent and goes into the font of the record; the alignment is given for the line and for the
// text around it, as only the difference between them matters.
struct BoldSentence {
  const char* what;
  zqAlign align, alignOfText;
  uint32_t boldLetters;  // percent
  const char* levels;
};
class BoldSentences : public DocStructure, public testing::WithParamInterface<BoldSentence> {};
TEST_P(BoldSentences, AreTitlesInTheMiddleAbovePlainText) {
  for (const char* words :
       {"What the town expects of all who live at the harbour and of their guests in winter.",
        "How the board of the harbour decides when its members do not agree on the costs."}) {
    Add("text").m_placement.m_horzAlign = GetParam().alignOfText;
    zqPGData& line = Add(words, {.font = "Serif-Bold", .lines = 3});
    line.m_placement.m_horzAlign = GetParam().align;
    line.m_font.faceCount = GetParam().boldLetters;
    Add(kSentence).m_placement.m_horzAlign = GetParam().alignOfText;
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), GetParam().levels) << GetParam().what;
}
// One case is a title: bold throughout and in the middle, while the text is not. Each of the
// others changes a single thing and loses both headings: the line stands at the edge, the text is
// centred too, or a fifth of the letters is plain.
INSTANTIATE_TEST_SUITE_P(All, BoldSentences,
                         testing::Values(BoldSentence{"title", zqAlignCenter, zqAlignNone, 100, "11"},
                                         BoldSentence{"at the edge", zqAlignNone, zqAlignNone, 100, ""},
                                         BoldSentence{"amid a poster", zqAlignCenter, zqAlignCenter, 100, ""},
                                         BoldSentence{"with plain words", zqAlignCenter, zqAlignNone, 80,
                                                      ""}));

// A bold line in the size of the text. The two flags for being set apart are for the line and for
// the paragraph above it, since a line that keeps close to its text says something only where
// other paragraphs keep a distance.
struct BoldLine {
  const char* words;
  bool isSetApart, textsStandApart, isCentred;
  const char* levels;
};
class BoldLinesAmidText : public DocStructure, public testing::WithParamInterface<BoldLine> {};
TEST_P(BoldLinesAmidText, HeadWhatFollowsUnlessTheyBelongToTheTextOrNameACompany) {
  Add("Harbour", kLarge);
  for (int32_t i = 0; i < 2; ++i) {
    Add(kSentence);
    Add(kSentence).m_isSetApart = GetParam().textsStandApart;
    zqPGData& line = Add(GetParam().words, {"Serif-Bold", 10});
    line.m_isSetApart = GetParam().isSetApart;
    if (GetParam().isCentred) line.m_placement.m_horzAlign = zqAlignCenter;
    Add(kSentence);
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), GetParam().levels);
}
// The same words count or not by their distance: close to the text where paragraphs stand apart
// they belong to it, but where nothing stands apart that is no sign. The last two cases differ in
// words only, and the one that ends like the name of a company is passed over.
INSTANTIATE_TEST_SUITE_P(All, BoldLinesAmidText,
                         testing::Values(BoldLine{"Coil a rope from the left", false, true, false, "1"},
                                         BoldLine{"Coil a rope from the left", true, true, false, "122"},
                                         BoldLine{"Coil a rope from the left", false, false, false, "122"},
                                         BoldLine{"Harbour Tools, Inc.", true, true, true, "1"},
                                         BoldLine{"Harbour Tools and Ropes", true, true, true, "122"}));

// Though all else in its type is one.
TEST_F(DocStructure, ADayAmidASentenceIsNoHeading) {
  // Four titles in the same bold type come first, so the look alone speaks for the date as well.
  // The text above it breaks off with "until the" and the one below goes on with a small letter,
  // so the date is part of the sentence.
  for (const char* title : {"The roof", "The gutter", "The chimney", "The costs"}) {
    Add(title, {"Serif-Bold", 10});
    Add("text");
    TurnTo(page + 1);
  }
  Add("Please mend all of this until the", {.lines = 2});
  Add("15. January 2027", {"Serif-Bold", 10});
  Add("and let us know when you begin with it.");
  Add("The end", {"Serif-Bold", 10});
  Add("text");
  EXPECT_EQ(Analyse(),
            "Part[H1:The P:text] Part[H1:The P:text] Part[H1:The P:text] "
            "Part[H1:The P:text P:Please P:15. P:and] Part[H1:The P:text]");
}

// The text above has no full stop and the one below begins with a small letter, as if the title
// cut a sentence. With 600 units of room above the title they are two texts, and the title stays.
TEST_F(DocStructure, TextsFarApartAreNoSentenceThatATitleCuts) {
  Add("Boats and nets", kLarge);
  Add("Printed in May");
  top += 600;
  Add("Summary", {"Serif-Bold", 10});
  Add("eBoats show all that the people of the harbour need to go out to sea.");
  EXPECT_EQ(Analyse(), "Part[H1:Boats P:Printed Sect[H2:Summary P:eBoats]]");
}

// The title begins with a small letter because a name does. The line above it has no full stop,
// but is not continued by it either, as the title is far larger.
TEST_F(DocStructure, ANameThatBeginsSmallMayBeginATitle) {
  Add("Analysis of texts");
  Add("readerV3: a faster way to read", {.size = 16});
  Add("text");
  EXPECT_EQ(Analyse(), "P:Analysis Part[H1:readerV3: P:text]");
}

// A title that opens three pages in a row looks like a running one. The slides after it begin with
// titles in the same place, so each repetition stays a heading and begins a part.
TEST_F(DocStructure, SlidesMayGoOnUnderOneTitle) {
  for (const char* title : {"The plan of this year", "The plan of this year", "The plan of this year",
                            "The boats", "Crew", "Costs", "Outlook"}) {
    Add(title, kLarge);
    Add("text");
    TurnTo(page + 1);
  }
  EXPECT_EQ(Analyse(),
            "Part[H1:The P:text] Part[H1:The P:text] Part[H1:The P:text] Part[H1:The P:text] "
            "Part[H1:Crew P:text] Part[H1:Costs P:text] Part[H1:Outlook P:text]");
}

// Only the second slide has text, as page is 1 there; the others hold nothing that these passes
// are told of. A title at the same place in the same size counts on all five.
TEST_F(DocStructure, WhatStandsAboveEachPictureIsATitle) {
  for (const char* title : {"The boats", "Crew", "Costs", "Outlook", "Thanks"}) {
    Add(title, {.size = 44});
    if (page == 1) Add("text", {.size = 32, .lines = 2});
    TurnTo(page + 1);
  }
  Add("text", {.size = 32});
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "11111");
}

// The document has one line of plain text and three tables. Headings would then be most of its
// words, and they must still not be taken for its body text.
TEST_F(DocStructure, TheTitlesOfTablesHeadThemWhereHardlyAnyTextStands) {
  Add("The Old Mill", {"Serif-Bold", 22});
  for (const char* title : {"Starters", "Mains", "Cakes"}) {
    Add(title, kMedium);
    zqPlace(std::make_unique<zqTable>(), *root, &zqCSO::Append);
  }
  Add("Prices include a roll", {.lines = 1});
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1222");
}

// Its text stands in tables; the few lines beside them are set like the titles.
TEST_F(DocStructure, TheTitlesOfAMenuStandOutFromItsDishes) {
  // Slot 0 is null here too, as in the array of paragraphs, so the tables begin at 1. The pointer
  // goes to the keeper as owned.
  auto* const diagrams = new zqDgmPtrArray;
  zqKS::SetGlobalKeeper(zqKeeperDoc, "DiagramData", diagrams, zqOwned);
  diagrams->Add(nullptr);
  for (const char* title : {"Starters", "Mains", "Cakes", "Drinks"}) {
    Add(title, {.size = 13}).m_rect.right = 1000;
    auto* const dishes = new zqTblData;
    dishes->m_page = page;
    dishes->m_font = {"Serif", 0, 100, 100, 5, 9, 9};
    // Each table brings 400 letters in size 9, so 1600 stand against the 24 letters of the four
    // titles. That makes 9 points the size of the text, and 13 points stand out from it.
    dishes->m_letterCount = 400;
    zqTable* const table = zqPlace(std::make_unique<zqTable>(), *root, &zqCSO::Append);
    table->m_dgmDataIndex = static_cast<int32_t>(diagrams->Num());
    diagrams->Add(dishes);
    top += 900;
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1111");
}

// The titles have font and size of the text and differ in colour alone. The last one has no table
// below it and ends the document, but shares their colour and counts as well.
TEST_F(DocStructure, ColouredTitlesHeadTablesInTheTypeOfTheText) {
  constexpr uint32_t kGreen = 0x1001;
  Add("Anna Lee", {.size = 24});
  for (const char* title : {"Courses", "Languages", "Boats", "Other"}) {
    Add(title, {.size = 10}).m_colour = kGreen;
    if (*title != 'O') zqPlace(std::make_unique<zqTable>(), *root, &zqCSO::Append);
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1222");
}

// A bold word with a full stop that closes a text. The paragraph after it is set apart, so it
// would look like the text below a title.
TEST_F(DocStructure, TheLastWordsOfAPrayerHeadNothing) {
  for (int32_t i = 0; i < 2; ++i) {
    Add("text");
    Add("Amen.", {"Serif-Bold"});
    top += 100;
    Add("text").m_isSetApart = true;
  }
  EXPECT_EQ(Analyse(), "P:text P:Amen P:text P:text P:Amen P:text");
}

// Both lines are underlined, which may mean a subject or a link. The test gives the second another
// colour, and it stays text within the section of the first.
TEST_F(DocStructure, WhatALetterIsAboutMayBeUnderlined) {
  Add("14 May");
  for (const auto& [line, isLink] : {std::pair("Rolls for Sunday", false), {"More on rolls", true}}) {
    zqPGData& own = Add(line, {});
    own.m_underlined = own.m_isSetApart = true;
    own.m_colour = isLink ? 0x13 : 1;
    Add("We need all rolls by seven.");
  }
  EXPECT_EQ(Analyse(), "P:14 Part[H1:Rolls P:We P:More P:We]");
}

// The text has 10 points. At 24 the sentence counts as a headline, at 15 it does not, although it
// is larger than the text and has the same words and lines.
TEST_F(DocStructure, AHeadlineTwiceAsLargeAsItsTextMayBeASentence) {
  const std::string text = "All boats wait for the pier, as they did in the winter before last. ";
  Add("Harbour News", {.size = 30});
  for (const float size : {24.0f, 15.0f}) {
    Add(text + text + text);
    Add("The harbour gets a new pier, and nobody knows who pays.", {.size = size, .lines = 2});
  }
  Add(text + text + text);
  EXPECT_EQ(Analyse(), "Part[H1:Harbour P:All Sect[H2:The P:All P:The P:All]]");
}

// The bold names stand above addresses, also where a number follows the town. "Rolls" stands above
// a line with two numbers that is no address, and "Bill" above one with a number and a date; both
// keep their sections.
TEST_F(DocStructure, WhoSendsAnInvoiceHeadsNothing) {
  Add("Invoice", {.size = 20});
  for (const char* address : {"Pier Road 4 80100 Abbeville", "Mill Lane 13b 80100 Abbeville 123 45"}) {
    Add("Anna Lee", {"Serif-Bold", 11});
    Add(address, {.lines = 2});
  }
  Add("Rolls", {"Serif-Bold", 11});
  Add("All 3 parts of the order of 4711 rolls", {.lines = 2});
  Add("Bill", {"Serif-Bold", 11});
  Add("No. 118-503 of 9 April 2024");
  Add("Customer: 70 331 845 - Point: 0421 7700 3918 52");
  Add("text");
  EXPECT_EQ(Analyse(),
            "Part[H1:Invoice P:Anna P:Pier P:Anna P:Mill Sect[H2:Rolls P:All] Sect[H2:Bill P:No. P:Customer: "
            "P:text]]");
}

// The address has three bold lines in the same style as the titles below and comes before all
// other text. It heads nothing and does not become the parent of the two parts.
TEST_F(DocStructure, AnAddressAboveAllOtherTextIsNoTitle) {
  Add("Harbour Boats Pier Road 4 80100 Abbeville", {"Serif-Bold", 10, zqTextBody, 600, 3});
  for (const char* title : {"Statement", "Rates"}) {
    Add(title, {"Serif-Bold"});
    Add("text");
  }
  EXPECT_EQ(Analyse(), "P:Harbour Part[H1:Statement P:text] Part[H1:Rates P:text]");
}

// What comes before the largest line has titles' type but only an address below it. The notice
// right above the title has no text at all. "Costs" shares the style of the first line and is
// still a section, as it stands after the title with a text of its own.
TEST_F(DocStructure, WhatStandsOverTheTitleInSmallerTypeHeadsNothing) {
  Add("Harbour Trust", kMedium);
  Add("Pier Road 4 80100 Abbeville");
  Add("NOTICE", {"Serif-Bold", 12});
  Add("New lamps on the pier", kLarge);
  Add("text");
  Add("Costs", kMedium);
  Add("text");
  EXPECT_EQ(Analyse(), "P:Harbour P:Pier P:NOTICE Part[H1:New P:text Sect[H2:Costs P:text]]");
}

// The counterpart to the test before: two lines above the largest title have texts of their own,
// short as they are. They keep their parts on level 1 beside that title.
TEST_F(DocStructure, TitlesOfTextsMayStandOverALargerTitle) {
  for (const char* title : {"Opening hours", "How to find us"}) {
    Add(title, kMedium);
    Add("text", {});
  }
  Add("Winter sale of boats", {"Serif-Bold", 24});
  Add("text");
  Add("What you can buy", kMedium);
  Add("text");
  EXPECT_EQ(Analyse(),
            "Part[H1:Opening P:text] Part[H1:How P:text] Part[H1:Winter P:text Sect[H2:What P:text]]");
}

// Month and year are the largest lines of the page. They must not count as a title that would turn
// the name above them into something that only stands over it.
TEST_F(DocStructure, TheDateOfACoverIsNoTitleThatOthersStandOver) {
  Add("Harbour Trust", kMedium);
  Add("November", {"Serif-Bold", 30});
  Add("2024", {"Serif-Bold", 30});
  Add("text");
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1");
}

// Names, offices and two addresses come before the subject, and the name of the person addressed
// has the very type of the subject. What follows decides: an address below makes it text, the
// greeting and the letter below make it a title.
TEST_F(DocStructure, OfALetterOnlyTheSubjectIsATitle) {
  constexpr Style kBold{"Serif-Bold", 11};
  const std::string text = "the pier gets new lamps, and all boats have to wait for two days.";
  Add("Harbour Trust", kMedium);
  Add("Office for lamps");
  Add("Pier Road 4 80100 Abbeville");
  Add("Anna Lee", kBold);
  Add("Mill Lane 13 80100 Abbeville");
  Add("Lamps on the pier", kBold);
  Add("Dear Ms Lee,", {});
  Add(text);
  Add("Costs", kBold);
  Add(text);
  EXPECT_EQ(Analyse(),
            "P:Harbour P:Office P:Pier P:Anna P:Mill Part[H1:Lamps P:Dear P:the] Part[H1:Costs P:the]");
}

// The date is larger than all else and comes first, but is passed over, so the line after it
// becomes level 1 and the bold titles lie within it.
TEST_F(DocStructure, ADateLargerThanWhoWritesIsNoTitle) {
  Add("3 May 2026", kLarge);
  Add("Harbour Trust", kMedium);
  Add("Pier Road 4 80100 Abbeville", {});
  Add(kSentence);
  for (const char* title : {"Lamps", "Costs"}) {
    Add(title, {"Serif-Bold", 11});
    Add(kSentence);
  }
  EXPECT_EQ(Analyse(), "P:3 Part[H1:Harbour P:Pier P:The Sect[H2:Lamps P:The] Sect[H2:Costs P:The]]");
}

// "Contact" has only an address below it, which heads nothing elsewhere. Among other titles of the
// same look it names a part like them.
TEST_F(DocStructure, ContactNamesAPartAmongOthers) {
  Add("Anna Lee", kLarge);
  for (const auto& [title, text] : {std::pair("Contact", "Pier Road 4 80100 Abbeville"),
                                    {"Speaks", "Norse, Latin"},
                                    {"Likes", "Boats"}}) {
    Add(title, {"Serif-Bold", 11});
    Add(text, {.lines = 2});
  }
  EXPECT_EQ(Analyse(),
            "Part[H1:Anna Sect[H2:Contact P:Pier] Sect[H2:Speaks P:Norse,] Sect[H2:Likes P:Boats]]");
}

// The second answer holds a telephone number and ends with a colon, so it could pass for an
// address or for a line that leads on. It is the text of its question, and both questions count.
TEST_F(DocStructure, AnAnswerMayTellWhomToRing) {
  constexpr Style kBold{"Serif-Bold", 10};
  Add("Questions about the harbour", kLarge);
  Add("1. When is it open?", kBold);
  Add("Boats may come and go from 6 to 22 hours on all days of the year.");
  Add("2. What if nobody lights the lamp?", kBold);
  Add("Ring the office on 0500 10 20 30 within two days. Before you do so, please tell us two things:");
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "122");
}

// All three lines are the last of their pages, in the same bold type. Those that count, Art. 1 and
// Art. 2, head what begins on the next page; the one between them has no number and belongs to the
// text.
TEST_F(DocStructure, ANumberedTitleMayHeadTheTextOfTheNextPage) {
  constexpr Style kBold{"Serif-Bold", 10};
  for (const char* title : {"Art. 1 Name", "Town Hall", "Art. 2 Purpose"}) {
    Add("text");
    Add(title, kBold);
    TurnTo(page + 1);
  }
  Add("text");
  EXPECT_EQ(Analyse(), "P:text Part[H1:Art. P:text P:Town P:text] Part[H1:Art. P:text]");
}

// There is no more room above the titles than between any two paragraphs here. The rows with a
// colon at the end have the same type but no number that counts on, and stay text.
TEST_F(DocStructure, ArticlesAreHeadedInBoldTypeHoweverCloseTheTextStands) {
  constexpr Style kBold{"Serif-Bold", 10};
  for (const char* title : {"Art. 1 Name", "Art. 2 Purpose", "Art. 3 Fees"}) {
    Add("text");
    Add(title, kBold);
  }
  for (const char* row : {"Place: Town Hall", "Date: 7 May"}) Add(row, kBold);
  Add("text");
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "111");
}

/// In the type of the text, and each leads on to a formula. The first says little enough for a title.
TEST_F(DocStructure, StatementsThatCountAreText) {
  // Three real titles come first so that the document has headings of its own. The statements then
  // count from 1 to 4 in plain type; the first is as short as a title, but goes the way of the
  // others.
  for (const char* title : {"1.1 Boats", "1.2 Piers", "1.3 Tides"}) {
    Add(title, {"Serif-Bold", 12});
    Add("text");
  }
  Add("Property 1 (Slow Boats)", {});
  Add("text");
  for (const char* label : {"Property 2", "Property 3", "Property 4"}) {
    Add((std::string(label) + " Given a boat at pier one and a boat at pier two, the first of them leaves at")
            .c_str(),
        {.lines = 2});
    Add("text");
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "111");
}

// The sum has no table above it this time, just two lines with amounts in the same currency.
// "Release 10.04" ends with a number as well, has no currency, and begins a section.
TEST_F(DocStructure, TheLastSumOfABillIsNoTitle) {
  constexpr Style kBold{"Serif-Bold", 10};
  Add("Bill", {"Serif-Bold", 14});
  Add("Net 286.70 EUR");
  Add("VAT 20 % 57.34 EUR");
  Add("Total 344.04 EUR", kBold);
  Add("text");
  Add("Release 10.04", kBold);
  Add("text");
  EXPECT_EQ(Analyse(), "Part[H1:Bill P:Net P:VAT P:Total P:text Sect[H2:Release P:text]]");
}

// A colon may part a name from its value, but these names count. The parts have no text of their
// own, as the article follows at once, and so rank above the articles although all four share one
// style.
TEST_F(DocStructure, CountedTitlesWithAColonAreNoNamesWithValues) {
  constexpr Style kBold{"Serif-Bold", 10};
  for (const char* title : {"Part 1: Money", "Article 1: Wages", "Part 2: Time", "Article 2: Hours"}) {
    Add(title, kBold);
    if (title[0] == 'A') Add("text");
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1212");
}

// Lines in the type of the text, so that the number or the words before it are all that could make
// them titles. An empty string of levels means that none of them is a heading.
struct NumberedLines {
  std::vector<const char*> lines;
  const char* levels;
};
class NumbersInBodyType : public DocStructure, public testing::WithParamInterface<NumberedLines> {};
TEST_P(NumbersInBodyType, HeadSectionsWhereTheyCountTitles) {
  for (const char* line : GetParam().lines) {
    Add(line);
    // Add was called without a style, so the record says eight lines and is corrected to one. Its
    // rectangle keeps the height of 800; only the count matters to these cases.
    records->Get(records->Num() - 1)->m_lineCount = 1;
    Add("text");
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), GetParam().levels);
}
const std::string kClause = " The owner keeps the boat afloat and pays for all of its repairs.";
// The cases below hold bare pointers, so the strings that they point into have to live as long as
// the tests do. Temporaries built inside testing::Values would be gone before a test reads them.
const std::string kClauses[] = {"2.1" + kClause, "2.2" + kClause, "2.3 Fares are due"};
// Numbers with a dot, capital letters, Roman numbers and words such as PART count sections. Small
// letters with a bracket, initials of names, whole sentences, statements like lemmas, quantities
// with fractions and times of day do not. In the last case the first two lines are sentences, and
// the third, short enough for a title, follows them.
INSTANTIATE_TEST_SUITE_P(
    All, NumbersInBodyType,
    testing::Values(NumberedLines{{"2.1 Old boats", "2.2 New boats"}, "11"},
                    NumberedLines{{"PART VII", "PART VIII", "Annex A"}, "11"},
                    NumberedLines{{"1. Old boats", "2. New boats", "3. Fares"}, "111"},
                    NumberedLines{{"A. Old boats", "B. New boats"}, "11"},
                    NumberedLines{{"I. A. Boats", "B. Nets", "II. Piers", "III. Fees"}, "1211"},
                    NumberedLines{{"a) Old boats", "b) New boats"}, ""},
                    NumberedLines{{"J. Miller", "K. Jones"}, ""},
                    NumberedLines{{"1. Old boats are sold.", "2. New boats are built."}, ""},
                    NumberedLines{{"Lemma 1 Boats float", "Lemma 2 Nets sink"}, ""},
                    NumberedLines{{"1.5 cups of milk", "1.25 cups of tea", "2.5 spoons of rice"}, ""},
                    NumberedLines{{"19.00 Welcome to all", "19.10 The new pier"}, ""},
                    NumberedLines{{kClauses[0].c_str(), kClauses[1].c_str(), kClauses[2].c_str()}, ""}));

// The line at the top of each page is the same but for its digits, 0 to 2, and so runs through the
// pages instead of heading them. It lies within the part that the page before it began, as does
// the text below it.
TEST_F(DocStructure, OnlyDigitsDifferInARunningTitle) {
  for (const char* title : {"Annex A", "Annex B", "Annex C"}) {
    Add("Yearbook, page " + std::to_string(page), {"Serif-Bold"});
    Add("text");
    Add(title, kLarge);
    Add("text");
    TurnTo(page + 1);
  }
  EXPECT_EQ(Analyse(),
            "P:Yearbook, P:text Part[H1:Annex P:text P:Yearbook, P:text] "
            "Part[H1:Annex P:text P:Yearbook, P:text] Part[H1:Annex P:text]");
}

// The days differ by a digit only, like the running title in the test before, but stand on pages
// 0, 4 and 8 with three pages of text between them. What runs through a document would be on each
// page.
TEST_F(DocStructure, TheDaysOfAProgrammeMayEachBeginAPage) {
  for (int32_t day = 1; day < 4; ++day) {
    Add("Day of boats " + std::to_string(day), {"Serif-Bold"});
    Add("text");
    for (int32_t i = 0; i < 3; ++i) {
      TurnTo(page + 1);
      Add("text");
    }
    TurnTo(page + 1);
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "111");
}

// The odd numbers from 1 to 39 make twenty titles, four to a page, as 7, 15, 23, 31 and 39 are
// followed by a new one. Articles 1, 9, 17, 25 and 33 open their pages and differ by digits only,
// yet are neither running titles nor too far from their neighbours.
TEST_F(DocStructure, AnArticleWithoutNeighboursMayBeginItsPage) {
  for (int32_t article = 1; article < 40; article += 2) {
    Add("Article " + std::to_string(article), {"Serif-Bold"});
    Add("text");
    if (article % 8 == 7) TurnTo(page + 1);
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), std::string(20, '1'));
}

// Each title ends its page with no text below it there. A foot that recurs with another number on
// each page could be a running one; the series of articles says otherwise.
TEST_F(DocStructure, ArticlesMayBeginAtTheFootOfEachPage) {
  for (const char* title : {"Article 1", "Article 2", "Article 3", "Article 4"}) {
    Add("text");
    Add(title, {"Serif-Bold"});
    TurnTo(page + 1);
  }
  Add("text");
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1111");
}

// The lone Roman number and the word below it become one heading. Show gives it as Water, so the
// number leaves no heading of its own behind.
TEST_F(DocStructure, ANumberAloneBelongsToTheTitleBelowIt) {
  Add("VIII", kLarge);
  Add("Water", kLarge);
  Add("text");
  EXPECT_EQ(Analyse(), "Part[H1:Water P:text]");
}

// Both lines have one style and stand right below each other, as two lines of one title would.
// Since the second has its own number, they are two headings, and the first part has no content.
TEST_F(DocStructure, APartHasItsFirstSectionBelow) {
  for (const char* title : {"Part II", "1 Water"}) Add(title, kLarge);
  Add("text");
  EXPECT_EQ(Analyse(), "Part[H1:Part] Part[H1:1 P:text]");
}

// Seventeen titles, of which 1.2 alone is set in the plain font of the text. The test counts them
// and leaves their levels open. The view is needed for the comparison, since two plain pointers
// would be compared by address.
TEST_F(DocStructure, APlainTitleCountsWhereThoseAroundItAreBold) {
  for (const char* title : {"Nets", "Oars", "1.1 Water", "1.2 Roads", "1.3 Boats", "Sails", "Piers", "Ropes",
                            "Fares", "Fish", "Tides", "Winds", "Rain", "Fog", "Ice", "Snow", "Storms"}) {
    const std::string_view text = title;
    Add(title, {text == "1.2 Roads" ? kBody.font : "Serif-Bold"});
    Add("text");
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound().size(), 17U);
}

// Of the seven bold lines four count. The two in brackets and the long sentence with its
// exclamation mark are remarks, while "Thanks" has no number and is a title all the same.
TEST_F(DocStructure, BoldRemarksBetweenNumberedHeadingsAreText) {
  for (const char* line : {"1 Water", "2 Roads", "(Amended in 2006).", "(Amended in 2008).", "Thanks",
                           "3 Boats", "Mind that all boats of the harbour must pay for their own repairs!"}) {
    Add(line, {"Serif-Bold"});
    Add("text");
    TurnTo(page + 1);
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1111");
}

// A bracket around the whole line, or behind nothing but numbers, marks a note on the text.
// Brackets behind a word are part of a title, as the last line shows.
TEST_F(DocStructure, WhatStandsInBracketsAsAWholeHeadsNothing) {
  for (const char* line : {"Water", "(Amended in 2006).", "3.4, 3.5 (Deleted)", "Roads (new)"}) {
    Add(line, kLarge);
    Add("text");
    top += 100;
  }
  EXPECT_EQ(Analyse(), "Part[H1:Water P:text P:(Amended P:text P:3.4, P:text] Part[H1:Roads P:text]");
}

// The page has already marked these lines as list items because of their labels. Each is alone on
// its slide above a picture, in large bold type, and has to be turned into a heading.
TEST_F(DocStructure, SlidesMayCountTheirTitlesWithLettersAndColons) {
  Add("text", {.lines = 3});
  for (const char* title : {"A: Old wells", "B: New wells", "C: Roads"}) {
    TurnTo(page + 1);
    Add(title, {"Serif-Bold", 14, zqTextListItem});
    zqPlace(std::make_unique<zqFigure>("Figure", true), *root, &zqCSO::Append);
  }
  TurnTo(page + 1);
  Add("text", {.lines = 3});
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "111");
}

// The caption comes between title and picture in reading order. It is empty here, and the title
// must look past it to find what it heads.
TEST_F(DocStructure, ATitleHeadsAPictureBehindItsCaption) {
  Add("text", {.lines = 3});
  TurnTo(page + 1);
  Add("Plans of the harbour", {"Serif-Bold", 14});
  zqPlace(zqNewContainer("Caption"), *root, &zqCSO::Append);
  zqPlace(std::make_unique<zqFigure>("Figure", true), *root, &zqCSO::Append);
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1");
}

// The page wrapped the title into a caption because it stands right below a picture. At 24 points
// it is taken out again and heads what follows; the picture is told behind it, so the title comes
// first in its part.
TEST_F(DocStructure, ATitleInDisplayTypeIsNoCaptionOfThePictureAboveIt) {
  Add("text", {.lines = 3});
  zqPlace(std::make_unique<zqFigure>("Figure", true), *root, &zqCSO::Append);
  Add("Boats", {"Serif", 24});
  zqWrap(Last(), "Caption");
  Add("text", {.lines = 3});
  EXPECT_EQ(Analyse(), "P:text Part[H1:Boats Figure P:text]");
}

TEST_F(DocStructure, ATitleReadAfterThePictureBelowItIsNoCaption) {
  constexpr Style kTitle{"Serif-Bold", 14};
  Add("Boats", kTitle);
  Add("text", {.lines = 3});
  zqCSO* const picture = zqPlace(std::make_unique<zqFigure>("Figure", true), *root, &zqCSO::Append);
  // A copy, since the picture gets its place from it: its top is the bottom of the title, so it
  // lies right below although it came first in reading order. The title between two pictures'
  // worth of text must come out of its caption and go before the picture.
  const zqRect title = Add("Nets", kTitle).m_rect;
  picture->m_visRect = {title.bottom, title.bottom + 500, title.left, title.right};
  zqWrap(Last(), "Caption");
  Add("text", {.lines = 3});
  Add("Locks", kTitle);
  Add("text", {.lines = 3});
  EXPECT_EQ(Analyse(), "Part[H1:Boats P:text] Part[H1:Nets Figure P:text] Part[H1:Locks P:text]");
}

// The third title is long, and its colon stands between spaces. Counted as a word it would make
// the line longer than it is, and all three lines must be taken alike.
TEST_F(DocStructure, AColonBetweenTheWordsOfATitleIsNoWord) {
  constexpr Style kTitle{.font = "Serif-Bold", .lines = 2};
  for (const char* title : {"Boats : old ones", "Nets : new ones",
                            "Children : what the people of the old harbour need to take out to sea"}) {
    Add(title, kTitle);
    Add("text", {.lines = 3});
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "111");
}

// The third question has no text below but a table, and after that a bold line of thanks in the
// same style. It counts on with the first two, and the thanks do not count.
TEST_F(DocStructure, AQuestionAboveATableCountsOnWhateverTextFollowsThat) {
  constexpr Style kQuestion{.font = "Serif-Bold", .lines = 2};
  for (const char* question : {"1. Your boat:", "2. Your harbour:"}) {
    Add(question, kQuestion);
    Add("text", {.lines = 3});
  }
  Add("3. How often do you go out to sea with each of these boats in a year:", kQuestion);
  zqPlace(std::make_unique<zqTable>("Table", true), *root, &zqCSO::Append);
  Add("Thank you for your time", kQuestion);
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "111");
}

// Two titles that follow each other in a script other than Latin: a Cyrillic letter and the next
// one, and the Arabic digits for 9 and 10. Both are set in the type of the text.
struct ForeignSeries {
  const wchar_t *first, *second;
};
class SeriesOfOtherScripts : public DocStructure, public testing::WithParamInterface<ForeignSeries> {};
TEST_P(SeriesOfOtherScripts, AreHeadingsInTheTypeOfTheText) {
  for (const wchar_t* title : {GetParam().first, GetParam().second}) {
    Add("sheet two", {}).m_unicode = title;
    Add("text");
    TurnTo(page + 1);
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "11");
}
INSTANTIATE_TEST_SUITE_P(
    All, SeriesOfOtherScripts,
    testing::Values(ForeignSeries{L"\u041B\u0438\u0441\u0442 \u0411 (\u043D\u0435\u0442)",
                                  L"\u041B\u0438\u0441\u0442 \u0412 (\u0434\u0430)"},
                    ForeignSeries{L"\u0645\u0627\u062F\u0629 \u0669",
                                  L"\u0645\u0627\u062F\u0629 \u0661\u0660"}));

// Five titles run from the digit 1 to 5. The narrow text is the same for all of them, and only the
// wide one tells them apart, so a comparison by narrow text would find one line that runs through
// five pages.
TEST_F(DocStructure, ArticlesWithArabicDigitsAreNotAllTheSame) {
  for (wchar_t digit = L'\u0661'; digit < L'\u0666'; ++digit) {
    Add("sheet two", {"Serif-Bold"}).m_unicode =
        (L"\u0645\u0627\u062F\u0629 " + std::wstring(1, digit)).c_str();
    Add("text");
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "11111");
}

// The first round has no chapter. Its article is level 1, as nothing stands above it, while the
// later ones lie within their chapters on level 2: 1, then 12 three times. Chapters and articles
// have the same style, so the numbers must keep them apart.
TEST_F(DocStructure, ArticlesMayComeBeforeTheFirstChapter) {
  constexpr Style kBold{"Serif-Bold", 12};
  int32_t article = 0;
  for (const char* chapter : {"", "Money", "Hours", "Penalties"}) {
    if (*chapter != '\0') Add(chapter, kBold);
    top += 300;
    Add("Article " + std::to_string(++article), kBold);
    Add("text");
    TurnTo(page + 1);
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1121212");
}

// The first and the third chapter begin with entries of their own, on pages that are marked as
// contents. The bold line above the second list has no page number and looks like "Notes", but
// opens the list and is no heading.
TEST_F(DocStructure, ChaptersMayHaveContentsOfTheirOwn) {
  constexpr Style kBold{"Serif-Bold"}, kBoldEntry{"Serif-Bold", 10, zqTextTocItem};
  for (const char* title : {"Starters", "Dinners", "Sweets"}) {
    Add(title, kLarge);
    if (page != 1) {
      if (page == 2) Add("Cake", kBold);  // has no page, and looks like titles elsewhere
      Add("Beef 3", kBoldEntry);
      Add("Fish 4", kBoldEntry);
      MarkContentsPage();
    }
    Add("text");
    Add("Notes", kBold);
    Add("text");
    TurnTo(page + 1);
  }
  EXPECT_EQ(Analyse(),
            "Part[H1:Starters TOC[TOCI:Beef TOCI:Fish] P:text Sect[H2:Notes P:text]] "
            "Part[H1:Dinners P:text Sect[H2:Notes P:text]] "
            "Part[H1:Sweets P:Cake TOC[TOCI:Beef TOCI:Fish] P:text Sect[H2:Notes P:text]]");
}

// Both lines are in large type and the first has nothing below it but the second. A letter that
// counts on makes it an equal, not a part of the first and not its second line.
TEST_F(DocStructure, AnAnnexIsNoTitleOfTheOneBefore) {
  for (const char* title : {"Annex A", "Annex B"}) {
    Add(title, kLarge);
    top += 300;
  }
  Add("text");
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "11");
}

// Lines in Chinese signs with whether each gets a text of its own. Without it, lines that count
// stand below each other like a list.
struct FarEastLines {
  std::vector<const wchar_t*> lines;
  bool textBelowEach;
  const char* levels;
};
class FarEastNumbers : public DocStructure, public testing::WithParamInterface<FarEastLines> {};
TEST_P(FarEastNumbers, HeadSectionsWhereTextStandsBelowThem) {
  // The document as a whole is told to be in Far Eastern script as well as each line; the text
  // paragraphs between them are left as Add makes them.
  root->SetGlyphTypes(zqGlyphsFarEast);
  for (const wchar_t* line : GetParam().lines) {
    top += 100;
    zqPGData& title = Add("chapter", {});
    title.m_unicode = line;
    title.m_glyphTypes = zqGlyphsFarEast;
    if (GetParam().textBelowEach) Add("text");
  }
  Add("text");
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), GetParam().levels);
}
// Labels may be a word for chapter around the number, bare digits of either width, numbers in
// brackets or signs for one and two. Brackets on both sides rank above one bracket, which gives
// 1221. Nothing counts where no text stands between, where the lines end like sentences, where
// they are years that come after chapters, or where the number is an amount. If the first of a
// series is a sentence, the rest are items as it is.
INSTANTIATE_TEST_SUITE_P(
    All, FarEastNumbers,
    testing::Values(FarEastLines{{L"\u7B2C1\u7AE0 \u8D39\u7528", L"\u7B2C2\u7AE0 \u65C5\u884C"}, true, "11"},
                    FarEastLines{{L"1 \u8D39\u7528", L"\uFF12\u65C5\u884C"}, true, "11"},
                    FarEastLines{{L"\uFF081\uFF09\u8D39\u7528", L"\uFF082\uFF09\u65C5\u884C"}, true, "11"},
                    FarEastLines{{L"\u4E00\u3001\u8D39\u7528", L"\u4E8C\u3001\u65C5\u884C"}, true, "11"},
                    FarEastLines{
                        {L"1 \u8D39\u7528", L"\u3000", L"2 \u65C5\u884C"}, true, "11"},  // a blank line
                    FarEastLines{{L"1 \u8D39\u7528", L"2 \u65C5\u884C"}, false, ""},
                    FarEastLines{{L"\uFF081\uFF09\u8D39\u7528", L"1\uFF09\u65C5\u884C",
                                  L"2\uFF09\u8D39\u7528", L"\uFF082\uFF09\u65C5\u884C"},
                                 true,
                                 "1221"},
                    FarEastLines{{L"\u7B2C1\u7AE0 \u8D39\u7528", L"\u7B2C2\u7AE0 \u65C5\u884C",
                                  L"\u5E73\u6210 1\u5E74\u3002", L"\u5E73\u6210 2\u5E74\u3002",
                                  L"\u5E73\u6210 3\u5E74\u3002"},
                                 true,
                                 "11"},
                    FarEastLines{{L"1 \u8D39\u7528\u65C5\u884C\u3002", L"2 \u65C5\u884C", L"3 \u8D39\u7528"},
                                 true,
                                 ""},  // items, like their first
                    FarEastLines{{L"1,200 \u5143", L"2,400 \u5143"}, true, ""}));

// The first label is written with full-width signs, the others with narrow ones, and the last
// question has spaces inside and a remark in brackets behind its mark. All three go on counting
// from one to the next.
TEST_F(DocStructure, FarEastQuestionsThatCountNeedNoSpaceAroundThem) {
  root->SetGlyphTypes(zqGlyphsFarEast);
  const wchar_t* const remark = L"Q3 \u65C5 \u884C \u8CBB \u7528 \uFF1F\uFF08\u8CBB\u7528\u3002\uFF09";
  for (const wchar_t* line : {L"\uFF31\uFF11 \u65C5\u884C\uFF1F", L"Q2 \u8CBB\u7528\uFF1F", remark}) {
    Add("text");
    zqPGData& question = Add("question", {});
    question.m_unicode = line;
    question.m_glyphTypes = zqGlyphsFarEast;
    Add("text");
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "111");
}

// Both lines are large and bold. The second ends with the full stop of its script, so it is a
// sentence and no title, though it has no spaces by which words could be counted.
TEST_F(DocStructure, AFarEastSentenceInLargeTypeHeadsNothing) {
  root->SetGlyphTypes(zqGlyphsFarEast);
  for (const wchar_t* line : {L"\u65C5\u884C\u306E\u8CBB\u7528",
                              L"\u65C5\u884C\u306E\u8CBB\u7528\u306F\u3001\u6B21\u306E\u4FC2\u307E\u3067"
                              L"\u304A\u9858\u3044\u3057\u307E\u3059\u3002"}) {
    zqPGData& paragraph = Add("line", {"Serif-Bold", 14});
    paragraph.m_unicode = line;
    paragraph.m_glyphTypes = zqGlyphsFarEast;
    Add("text");
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1");
}

// Pages 0, 2 and 4 of twelve begin with the same bold line. That is a small part of the document,
// but it recurs above the text of pages whose titles stand further down, so it is no heading; the
// four real ones are.
TEST_F(DocStructure, ARunningTitleOfAFewPagesIsNoHeading) {
  for (const char* title : {"1 Water", "Thanks", "2 Roads", "3 Boats", "", "", "", "", "", "", "", ""}) {
    if (page % 2 == 0 && page < 6) Add("Yearbook", {"Serif-Bold"});
    Add("text");
    top += 100;
    if (*title != '\0') Add(title, {"Serif-Bold"});
    Add("text");
    TurnTo(page + 1);
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1111");
}

// The same word opens every other page here as well, but the pages between begin with titles too,
// and each stands above its own text. So three repetitions remain headings.
TEST_F(DocStructure, ATitleThatRecursWherePagesBeginWithTitlesIsAHeading) {
  for (const char* title : {"Rivers", "Exercises", "Lakes", "Exercises", "Seas", "Exercises", "Ponds"}) {
    Add(title, {"Serif-Bold"});
    Add("text");
    Add("text");
    TurnTo(page + 1);
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1111111");
}

// The rows at the start repeat the titles with a page behind them and are contents. The last
// titles show that a number at the end alone does not make a row: "Boats 2" is a title, as nothing
// of that name and page was announced.
TEST_F(DocStructure, BoldRowsOfContentsNameHeadingsAndAreNone) {
  for (const char* row : {"1 Water 2", "2 Roads 3"}) {
    top += 100;
    Add(row, {"Serif-Bold"});
    Add("text");
  }
  for (const char* title : {"1 Water", "2 Roads", "Boats", "Boats 2", "Boats 3"}) {
    TurnTo(page + 1);
    Add("text");
    top += 100;
    Add(title, {"Serif-Bold"});
    Add("text");
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "11111");
}

// The first five lines have no text between them and come back later in the same order and style
// above their text. Only the second set counts, which gives five digits and not ten. The pointers
// can be compared because both loops read one array.
TEST_F(DocStructure, TitlesThatComeBackAboveTheirTextWereContents) {
  const char* const titles[] = {"1 The Card", "1.1 Who can have one?", "1.2 What does it cost?",
                                "1.3 Where do I get it?", "1.4 How long is it valid?"};
  for (const char* title : titles) {
    top += 100;
    Add(title, {"Serif-Bold"});
  }
  for (const char* title : titles) {
    top += 100;
    Add(title, {"Serif-Bold"});
    if (title != titles[0]) Add("text");
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "12222");
}

// However they are set.
TEST_F(DocStructure, LinesThatComeBackAboveTextWereContents) {
  // As in the test before, but the announcing lines are set unlike their titles, and the second of
  // them in 10 points instead of 12. What matters is that the words come back above text.
  const char* const titles[] = {"The card", "Who may have one", "What it costs", "Where to get it", "Loss"};
  Add("Guests of the harbour", kLarge);
  for (const char* title : titles) {
    top += 100;
    Add(title, {.font = "Serif-Bold", .size = title == titles[1] ? 10.0f : 12.0f});
  }
  TurnTo(page + 1);
  for (const char* title : titles) {
    top += 100;
    Add(title, kMedium);
    Add("text");
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "122222");
}

// A title of two signs is often set with a space between them. It must still be read as one short
// title in the type of the text.
TEST_F(DocStructure, FarEastTitlesMayBeSpacedOut) {
  root->SetGlyphTypes(zqGlyphsFarEast);
  for (const wchar_t* line : {L"\u4E3B \u6587", L"\u7406 \u7531"}) {
    zqPGData& title = Add("title", {});
    title.m_unicode = line;
    title.m_glyphTypes = zqGlyphsFarEast;
    Add(kSentence);
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "11");
}

// The font of the titles and that of the text below them, with the script of both. Glyphs of 0
// mean Latin letters, and then the narrow text is the one that counts.
struct Faces {
  const char *title, *text;
  uint32_t glyphs;
  const char* levels;
};
class GothicFaces : public DocStructure, public testing::WithParamInterface<Faces> {};
TEST_P(GothicFaces, AreHeavyBesideOthersOfFarEastText) {
  const auto [titles, texts, glyphs, levels] = GetParam();
  root->SetGlyphTypes(glyphs);
  for (const wchar_t* line : {L"\u65C5\u884C\u306E\u8CBB\u7528", L"\u8CBB\u7528"}) {
    zqPGData& title = Add("Harbour", {titles});
    if (glyphs != 0) title.m_unicode = line;
    title.m_glyphTypes = glyphs;
    Add("text", {.font = texts, .lines = 8}).m_glyphTypes = glyphs;
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), levels);
}
// The same two fonts give two headings or none, depending on which of them the titles have, since
// a Gothic face looks heavy beside a Mincho one. In Latin text the word in the name of a font says
// nothing about its weight.
INSTANTIATE_TEST_SUITE_P(All, GothicFaces,
                         testing::Values(Faces{"MSGothic", "MS-Mincho", zqGlyphsFarEast, "11"},
                                         Faces{"MS-Mincho", "MSGothic", zqGlyphsFarEast, ""},
                                         Faces{"NewsGothic", "Serif", 0, ""}));

// The page is 4000 wide and 3000 high, so it is a slide. The call at the end of the second one
// stands below its text and heads nothing, while the last slide has a title and no text and
// counts.
TEST_F(DocStructure, TheLastWordsOfASlideHeadNothing) {
  root->SetRect({0, 3000, 0, 4000}, zqPathBoth);
  for (const char* title : {"Wells", "Pumps", "Roads"}) {
    Add(title, {"Sans", 24});
    Add("text");
    if (page == 1) Add("Come and help us!", {"Sans", 16});
    TurnTo(page + 1);
  }
  Add("Thank you", {"Sans", 24});
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1111");
}

// The word of welcome keeps close to the text above it and has 200 units of room below. The bold
// line near the end stands 500 above the picture. Neither is nearer to what follows than to what
// came before.
TEST_F(DocStructure, WhatStandsAtItsTextAndFarAboveTheNextTitleHeadsNothing) {
  const Style invitation{"Serif", 14};
  for (const char* title : {"Cleaning day", "New boats", "Winter"}) {
    top += 200;
    Add(title, {"Serif-Bold", 14});
    Add("text");
    if (title[0] == 'C') Add("Welcome", invitation);
  }
  Add("Come and join us at the harbour", {"Serif-Bold", 11});
  top += 500;
  zqPlace(std::make_unique<zqFigure>(), *root, &zqCSO::Append)
      ->SetRect({top, top + 600, 600, 2400}, zqPathBoth);
  EXPECT_EQ(Analyse(),
            "Part[H1:Cleaning P:text P:Welcome] Part[H1:New P:text] Part[H1:Winter P:text P:Come Figure]");
}

// Each of three pages ends with a further line in large type. The first announces the article that
// the next page begins with, and is dropped. The second names a part that the next article opens,
// and is a heading without content. The third is thanks.
TEST_F(DocStructure, TheFootOfAPageMayTellWhatTheNextBeginsWith) {
  const Style title{"Serif-Bold", 12};
  for (const char* article : {"Article 1", "Article 2", "Article 3", "Article 4"}) {
    Add(article, title);
    Add("text");
    if (page == 2) Add("Thank you all", {"Serif", 14});
    top += 100;
    if (page == 0) Add("Article 2 ...", title);
    if (page == 1) Add("The third part", title);  // of which the next article is the first
    TurnTo(page + 1);
  }
  EXPECT_EQ(Analyse(),
            "Part[H1:Article P:text P:Article] Part[H1:Article P:text] Part[H1:The] "
            "Part[H1:Article P:text P:Thank] Part[H1:Article P:text]");
}

// Two points more than the text are enough for a heading, unless the line is a name or ends like a
// sentence. The page has a large title already, so the one that counts is level 2.
TEST_F(DocStructure, ALineALittleLargerThanItsTextHeadsIt) {
  constexpr Style kPlain{.size = 12};
  Add("Water supply", kLarge);
  for (const char* line : {"Ann Lee", "Step 1", "This line ends a sentence."}) {
    top += 100;
    Add(line, kPlain);
    Add("text");
  }
  EXPECT_EQ(Analyse(), "Part[H1:Water P:Ann P:text Sect[H2:Step P:text P:This P:text]]");
}

// Both lines stand near the foot of the page at 6000, bold but smaller than the text. The text of
// the next page goes on below the large title as if they were not there.
TEST_F(DocStructure, ARunningFootHeadsNothing) {
  constexpr Style kFoot{"Serif-Bold", 9};
  Add("Wells", kLarge);
  Add("text");
  top = 6000;
  Add("Yearbook of water", kFoot);
  Add("12", kFoot);
  TurnTo(1);
  Add("text");
  EXPECT_EQ(Analyse(), "Part[H1:Wells P:text P:Yearbook P:12 P:text]");
}

// The same line ends all four pages below their text. It is larger than the text and bold, but
// recurs at its place, so only the four titles count.
TEST_F(DocStructure, WhatRecursBelowAllTextHeadsNothing) {
  for (const char* title : {"Rivers", "Lakes", "Seas", "Ponds"}) {
    Add(title, kLarge);
    Add("text");
    top = 6000;
    Add("Shelf A", {"Serif-Bold", 11});
    TurnTo(page + 1);
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1111");
}

// The cover brings three more sizes with eight lines each. Measured by fonts alone, the text would
// be one of many and the bold titles could count as text as well; they must still stand out.
TEST_F(DocStructure, TheFontsOfACoverDoNotMakeBoldTitlesBodyText) {
  for (const float size : {4.0f, 5.0f, 6.0f}) Add("cover", {.size = size});
  for (const char* title : {"Income tax", "Cash", "Leases", "Provisions"}) {
    TurnTo(page + 1);
    Add(title, {"Serif-Bold"});
    Add("text", {.lines = 3});
  }
  EXPECT_EQ(Analyse(),
            "P:cover P:cover P:cover Part[H1:Income P:text] Part[H1:Cash P:text] Part[H1:Leases P:text] "
            "Part[H1:Provisions P:text]");
}

// There is no heading 3.6, so 3.6.1 and 3.6.2 go up to chapter 3. They share the style of 2.1. but
// must not be put into chapter 2, nor become level 3 with nothing between.
TEST_F(DocStructure, ANumberFindsNoParentInAnEarlierChapter) {
  constexpr Style kSmall{"Serif-Bold", 12};
  for (const auto& [title, style] : {std::pair("2. Soil", kMedium),
                                     {"2.1. Clay", kSmall},
                                     {"3. Water", kMedium},
                                     {"3.6.1. Wells", kSmall},
                                     {"3.6.2. Pumps", kSmall}}) {
    Add(title, style);
    Add("text");
    TurnTo(page + 1);
  }
  EXPECT_EQ(Analyse(),
            "Part[H1:2. P:text Sect[H2:2.1. P:text]] "
            "Part[H1:3. P:text Sect[H2:3.6.1. P:text] Sect[H2:3.6.2. P:text]]");
}

// Each case has two dates in one style. The first has no date before it that it could count on
// from, and must be taken as the second is.
class Diaries : public DocStructure,
                public testing::WithParamInterface<std::pair<const char*, const char*>> {};

TEST_P(Diaries, TheFirstDateIsAHeadingAsTheOthersAre) {
  Add("Chronicle", kLarge);
  for (const char* date : {GetParam().first, GetParam().second}) {
    Add(date, kMedium);
    Add("text");
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "122");
}

INSTANTIATE_TEST_SUITE_P(Headings, Diaries,
                         testing::Values(std::pair("May 1, 2020", "May 3, 2020"),
                                         std::pair("May 2020", "June 2020")));

// The same title stands on five pages in a row, but always between texts and not at the edge of
// the page. It names a part of each and is kept five times.
TEST_F(DocStructure, EachPageMayHaveAPartOfOneName) {
  for (int32_t i = 0; i < 5; ++i) {
    Add("text");
    Add("Use", kMedium);
    Add("text");
    TurnTo(page + 1);
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "11111");
}

// A title of three lines and more than twenty words, 14 points in plain type. It is the only line
// of this size and stands above all text.
TEST_F(DocStructure, TheNameOfALawMayBeLong) {
  Add("Directive on boats that stay in the outer harbour for more than one night, and on the fees that are "
      "due",
      {.size = 14, .lines = 3});
  Add("text");
  Add("text");
  EXPECT_EQ(Analyse(), "Part[H1:Directive P:text P:text]");
}

// The readings are in the same bold type as the two titles, and have eight lines. Much bold text
// must not make the type a body type, in which the titles would be lost.
TEST_F(DocStructure, BoldTitlesMayLookLikeOtherBoldLines) {
  constexpr Style kBold{"Serif-Bold"};
  for (const char* title : {"Readings", "Order of worship"}) {
    Add(title, kBold);
    Add("text");
    Add("Anna Lee reads from the old book of the harbour, and all who came sing with her.", kBold);
  }
  Add("text");
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "11");
}

// The numbers 3, 5 and 7 begin the titles without counting them. The three are equals in one
// style, so none of them may be put into the section of the one before.
TEST_F(DocStructure, NoSectionLiesInOneOfItsLevel) {
  Add("Things", kLarge);
  Add("text");
  for (const char* title : {"3 eggs are enough", "5 ways to save water", "7 wonders of the valley"}) {
    Add(title, kMedium);
    Add("text");
  }
  EXPECT_EQ(Analyse(), "Part[H1:Things P:text Sect[H2:3 P:text] Sect[H2:5 P:text] Sect[H2:7 P:text]]");
}

// Twelve lines run from 1.1 to 1.12 without text between. Some, like "Quiet hours", are as short
// as a title, but the series is taken as a whole and stays text below the large title.
TEST_F(DocStructure, NumberedRulesRightBelowEachOtherAreText) {
  constexpr Style kLine{.lines = 1};
  Add("Rules", kLarge);
  Add("text");
  const char* const rules[] = {"Dogs must be kept on a lead.", "Ropes are coiled after use.", "Quiet hours",
                               "Visitors sign the book."};
  for (int32_t i = 0; i < 12; ++i) Add("1." + std::to_string(i + 1) + " " + rules[i % 4], kLine);
  Add("text");
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1");
}

// Each case spells an order of sizes, A for the largest to D for the smallest, and the levels that
// the titles must get. A letter that is not in the map makes the test fail by an exception.
class HeadingLevels : public DocStructure,
                      public testing::WithParamInterface<std::pair<const char*, const char*>> {};

TEST_P(HeadingLevels, NoneIsSkippedOnTheWayDown) {
  const std::map<char, float> sizes{{'A', 22}, {'B', 17}, {'C', 14}, {'D', 12}};
  const auto& [order, levels] = GetParam();
  for (const char letter : std::string_view(order)) {
    Add("Title", {"Serif-Bold", sizes.at(letter)});
    Add("text");
    TurnTo(page + 1);
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), levels);
}

// The expected level is one more than that of the last larger title before, or 1 if there is none.
// In ADDCBD the C and the B both find A and get 2, then D finds B and gets 3. In DAB the small D
// opens the document with 1, and A, larger than it, has 1 as well.
INSTANTIATE_TEST_SUITE_P(All, HeadingLevels,
                         testing::Values(std::pair("CC", "11"), std::pair("DAB", "112"),
                                         std::pair("BDBCD", "12123"), std::pair("ADDCBD", "122223"),
                                         std::pair("ABCDAD", "123412"), std::pair("ACDCDB", "123232")));

// Seven titles, each to stand below the one before. The sixth level is the last, so the seventh
// stays there with it instead of being lost or getting a level 7. IV. and B. have the same size,
// and their labels part levels 5 and 6.
TEST_F(DocStructure, WhatStandsBelowTheSixthLevelStaysAHeading) {
  for (const auto& [title, size] : {std::pair("Harbours", 22.0f),
                                    {"Boats", 17},
                                    {"Crews", 14},
                                    {"Hours", 12},
                                    {"IV. Visitors", 10},
                                    {"B. Papers", 10},
                                    {"Passports", 8.6f}}) {
    Add(title, {"Serif-Bold", size});
    Add("text");
    TurnTo(page + 1);
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1234566");
}

// The 2 of the day and the 2.1 of the session look like a chapter and its section. The words
// before them differ, so they do not count together, and both lines stay on level 1.
TEST_F(DocStructure, ADayIsNoNumberOfItsFirstSession) {
  for (const char* title : {"Day 2", "Session 2.1 Boats"}) {
    top += 200;
    Add(title, kLarge);
  }
  Add("text");
  EXPECT_EQ(Analyse(), "Part[H1:Day] Part[H1:Session P:text]");
}

// The face is called medium and has the size of the text. Three short titles that look alike must
// all be taken, also the shortest of them.
TEST_F(DocStructure, AShortTitleIsAsHeavyAsTheOthersOfItsLook) {
  for (const char* title : {"Who", "When", "Why"}) {
    Add(title, {"Serif-Medium", 10});
    Add("text");
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "111");
}

// The lines span 1100 to 1900 within a text from 600 to 2400, so both have their middle at 1500. A
// share of 30 percent says that the size holds for few of the letters, so size cannot speak
// against a line, not even 7.5 points. Equal lines get one level.
TEST_F(DocStructure, CentredLinesHeadTheTextThatTheyAreSetLike) {
  for (const auto& [title, size] : {std::pair("Water rights", 10.0f), {"SUMMARY", 7.5f}}) {
    for (int32_t i = 0; i < 2; ++i) {
      Add("text");
      zqPGData& line = Add(title, {.size = size, .left = 1100});
      line.m_rect.right = 1900;
      line.m_placement.m_horzAlign = zqAlignCenter;
      line.m_font.count = 30;  // in a scan each word has a size of its own
    }
    Add("text");
    TurnTo(page + 1);
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1122");
}

// How the last line of the page before is set, and whether the centred line that opens the next
// page is then a heading. If both are centred they may be one text that goes on, and only the
// title of the document remains.
class FirstOfPage : public DocStructure,
                    public testing::WithParamInterface<std::pair<zqAlign, const char*>> {};
TEST_P(FirstOfPage, HeadsItInTheMiddleUnlessItGoesOn) {
  Add("Harbours", kLarge);
  Add("text");
  Add("How they are built").m_placement.m_horzAlign = GetParam().first;
  TurnTo(1);
  zqPGData& line = Add("Foreword", {.left = 1100});
  line.m_rect.right = 1900;
  line.m_placement.m_horzAlign = zqAlignCenter;
  Add("text");
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), GetParam().second);
}
INSTANTIATE_TEST_SUITE_P(All, FirstOfPage,
                         testing::Values(std::pair(zqAlignNone, "12"), std::pair(zqAlignCenter, "1")));

// The bold lines have 10 points and the main text 12, but the small text right below the first has
// 9. So it heads a box. The second stands above a page number only.
TEST_F(DocStructure, ATitleOfTwoLinesInABoxMayBeSmallerThanTheText) {
  for (int32_t i = 0; i < 3; ++i) Add("text", {.size = 12, .lines = 8});
  Add("The long walk over the hills", {.font = "Serif-Bold", .lines = 2});
  Add("text", {.size = 9, .lines = 4});
  Add("Printed by the town on paper", {.font = "Sans-Bold", .lines = 2});
  Add("Page 4", {.size = 9});
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1");
}

// The first lines of a document in the type of its text, and the start of the tree that must come
// out. There is no look to go by, so capitals or a number have to tell.
struct FirstLines {
  std::vector<const char*> lines;
  const char* found;
};
class DocumentTitles : public DocStructure, public testing::WithParamInterface<FirstLines> {};
TEST_P(DocumentTitles, AreTheMostProminentLineAboveTheText) {
  for (const char* line : GetParam().lines) Add(line, {});
  Add("The board met at six in the old hall.");
  Add("1. Boats", {"Serif-Bold", 11});
  for (int32_t i = 0; i < 3; ++i) Add("text");
  const std::string found = Analyse();
  // The tree is cut at the first body paragraph, so that what follows does not have to be written
  // out in each case. If the text were not found, the whole string would be compared and the test
  // would fail.
  EXPECT_EQ(found.substr(0, found.find(" P:The")), GetParam().found);
}
INSTANTIATE_TEST_SUITE_P(All, DocumentTitles,
                         testing::Values(FirstLines{{"Town Hall", "HARBOUR BOARD", "Room 3"},
                                                    "P:Town Part[H1:HARBOUR P:Room"},
                                         FirstLines{{"Town Hall", "Room 3"}, "P:Town P:Room"},
                                         FirstLines{{"NAME ________"}, "P:NAME"}));

// A few capitals alone may be a shorthand in the text. Underlined like the two titles before it,
// the word is a title too.
TEST_F(DocStructure, ANameInCapitalsIsATitleAmongTitles) {
  for (const char* title : {"Dog patrols", "Radios", "CCTV"}) {
    Add(title, {}).m_underlined = true;
    Add("text");
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "111");
}

// "Examples:" comes three times in each section with a text on both sides. A title that follows
// itself names nothing new, so just the two chapters count.
TEST_F(DocStructure, ALabelThatFollowsItselfNamesNoSection) {
  for (const char* title : {"Boats", "Nets"}) {
    Add(title, kMedium);
    for (int32_t i = 0; i < 3; ++i) {
      Add("text");
      Add("Examples:", {"Serif-Bold", 10});
      Add("text");
    }
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "11");
}

// Chapter and sections have one and the same style. The chapter is known by its capitals and by
// having the first section right below it with no text between, which puts it on level 2 below the
// act and the sections on level 3.
TEST_F(DocStructure, HeadingsWithoutNumbersRankByTheirPlace) {
  constexpr Style kTitle{"Serif-Bold", 15.5f};
  Add("Harbour Act", kTitle);
  Add("text");
  for (const char* chapter : {"WATER", "ROADS"}) {
    for (const char* title : {chapter, "Boats", "Nets"}) {
      top += 200;
      Add(title, kMedium);
      if (title != chapter) Add("text");
    }
    TurnTo(page + 1);
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1233233");
}

// Both titles have 14 points but fonts of different names. The picture between them is enough for
// the first title to be kept, and does not make it a caption or the second its next line.
TEST_F(DocStructure, APictureBetweenTwoTitlesBelongsToTheFirst) {
  for (int32_t i = 0; i < 2; ++i) {
    Add("Boats", kMedium);
    zqPlace(std::make_unique<zqFigure>("Figure", true), *root, &zqCSO::Append);
    Add("Nets", {"Sans-Bold", 14});
    Add("text");
    TurnTo(page + 1);
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1111");
}

// In 24 points the line in bold italics goes on with the title, and the two are one heading. In 14
// points, below the first page, it becomes a heading of its own one level further down, so the
// result tells the two apart.
TEST_F(DocStructure, ATitleMayNameABookInItalics) {
  for (const float size : {24.0f, 14.0f}) {
    Add("Water", {"Serif-Bold", size});
    Add("reviewed", {"Serif-BoldItalic", size});
    Add("text");
    TurnTo(page + 1);
  }
  EXPECT_EQ(Analyse(), "Part[H1:Water P:text Sect[H2:Water Sect[H3:reviewed P:text]]]");
}

TEST_F(DocStructure, TitlesSideBySideAndQuestionsAreHeadingsOfTheirOwn) {
  Add("Boats", kLarge);
  // Setting top back puts the second title beside the first, at 2600. Lines at one height are no
  // two lines of one title, and two questions below each other are none either, though all four
  // share a style.
  top = 600;
  Add("Crews", {.font = kLarge.font, .size = kLarge.size, .left = 2600});
  Add("text");
  Add("Who may enter the harbour?", kLarge);
  Add("How long may boats stay?", kLarge);
  Add("text");
  EXPECT_EQ(Analyse(), "Part[H1:Boats] Part[H1:Crews P:text] Part[H1:Who] Part[H1:How P:text]");
}

// What comes after a large title: extra room above it, its style, its page, and the tree that must
// result. A page of 0 means the same page, so there the gap is added to the 60 that Add leaves.
struct SecondLine {
  int32_t gap;
  Style style;
  int32_t page;
  const char* result;
};
class HeadingLines : public DocStructure, public testing::WithParamInterface<SecondLine> {};

TEST_P(HeadingLines, OnlyTheNextLineInTheSameFontGoesOnWithAHeading) {
  Add("Water supply", kLarge);
  if (GetParam().page != 0) TurnTo(GetParam().page);
  top += GetParam().gap;
  Add("New roads", GetParam().style);
  Add("text");
  EXPECT_EQ(Analyse(), GetParam().result);
}

// The second line joins the title only if it is close, on the same page and in the same font. A
// size of 18.006 counts as 18. With 300 more units, or on the next page, it is a part of its own;
// in 14 points it is a section below.
INSTANTIATE_TEST_SUITE_P(All, HeadingLines,
                         testing::Values(SecondLine{0, kLarge, 0, "Part[H1:Water P:text]"},
                                         SecondLine{0, {"Serif-Bold", 18.006f}, 0, "Part[H1:Water P:text]"},
                                         SecondLine{300, kLarge, 0, "Part[H1:Water] Part[H1:New P:text]"},
                                         SecondLine{0, kLarge, 1, "Part[H1:Water] Part[H1:New P:text]"},
                                         SecondLine{0, kMedium, 0, "Part[H1:Water Sect[H2:New P:text]]"}));

// A number of four digits at the start of the second line is a year and no label, so the two lines
// make one title.
TEST_F(DocStructure, AYearCountsNoHeading) {
  Add("Harbour Board", kLarge);
  Add("2012 Standing Rules", kLarge);
  Add("text");
  EXPECT_EQ(Analyse(), "Part[H1:Harbour P:text]");
}

// The labels C and D keep two lines apart that have one style and stand as close as the lines of a
// single title.
TEST_F(DocStructure, HeadingsThatCountOnAreNotOne) {
  Add("Appendix C. Charts", kLarge);
  Add("Appendix D. Forms", kLarge);
  Add("text");
  EXPECT_EQ(Analyse(), "Part[H1:Appendix] Part[H1:Appendix P:text]");
}

TEST_F(DocStructure, AHeadingThatIsNotInTheTreeCostsNoOtherItsSection) {
  Add("before");
  Add("Water supply", kLarge);
  // The paragraph no longer points to its record, which stays in the array as one that no
  // paragraph shows. The analysis may still see a heading there, but finds nothing in the tree to
  // give it to. The sections after it must come out as if it were absent.
  Last().m_pgDataIndex = 0;
  Add("text");
  TurnTo(1);
  Add("Wells and pumps", kMedium);
  Add("text");
  TurnTo(2);
  Add("Roads in winter", kLarge);
  Add("text");
  EXPECT_EQ(Analyse(), "P:before P:? P:text Part[H1:Wells P:text] Part[H1:Roads P:text]");
}

// The body is the bare word "Text", which Add does not lengthen. Sizes go up and down between 18
// and 24 without order; the test asks only that none of the six titles is lost.
TEST_F(DocStructure, SlidesWithTitlesOfManySizesKeepThemAll) {
  for (const float size : {24, 18, 22, 18, 20, 18}) {
    Add("Title", {"Serif-Bold", size});
    Add("Text");
    TurnTo(page + 1);
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound().size(), 6u);
}

// The titles are smaller than the text, 20 points against 24, and in the same font. All four stand
// at 600, the top of their slide, with 300 units of extra room below, and that place is what they
// have in common.
TEST_F(DocStructure, TitlesOfSlidesMayBeKnownByTheirPlaceAlone) {
  root->SetRect({0, 3000, 0, 4000}, zqPathBoth);
  for (const char* title : {"Wells", "Pumps", "Roads", "What we look at next"}) {
    Add(title, {"Sans", 20});
    top += 300;
    for (const char* text : {"one", "two"}) Add(text, {"Sans", 24});
    TurnTo(page + 1);
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1111");
}

TEST_F(DocStructure, ABoxMayBeReadBeforeTheTitleOfItsSlide) {
  root->SetRect({0, 3000, 0, 4000}, zqPathBoth);
  Add("Harbours", {"Sans", 30});
  Add("text");
  for (const char* title : {"Wells", "Pumps", "Roads", "Boats"}) {
    TurnTo(page + 1);
    // The box at 1200 is added before the title at 600, so reading order and place on the page
    // disagree. The box gets level 2 and the title level 1, so the digits alternate; the title
    // must not be put into the box.
    top = 1200;
    Add("Example", {"Serif-Bold", 20});
    Add("text");
    top = 600;
    Add(title, {"Sans", 24});
    top = 2000;
    Add("text");
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "121212121");
}

TEST_F(DocStructure, ABoxMayBeReadBetweenATitleAndItsText) {
  for (int32_t i = 0; i < 4; ++i) Add("text");
  Add("Lamps at night", kMedium);
  // Keeps the place below the title and sends the box to the top of the page at the right. The box
  // is then read between title and text, and setting top back puts the text right below the title,
  // which must still find it.
  const int32_t below = std::exchange(top, 600);
  Add("box", {.left = 3000});
  top = below;
  Add("text");
  Add("text");
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1");
}

// Entries of contents are lists themselves, so a chapter takes its sections as children. Their
// target pages count from 0 like those of the records. The title on page 0 is not named by them
// and stays.
TEST_F(DocStructure, TheContentsAddWhatTheyNameAndDropWhatDoesNotFit) {
  auto* const contents = new zqSubDblList;
  List("DocStructData").Append(zqOutlineOfContents, nullptr, contents, zqOwned);
  const auto name = [&](zqDblList& list, const char* title) {
    auto* const entry = new zqTocStructure;
    entry->m_title = title;
    entry->m_targetPage = page;
    list.Append(entry);
    return entry;
  };
  Add("Plan for the winter", {"Serif-Bold", 24});
  Add("before");
  TurnTo(1);
  zqTocStructure* const chapter = name(*contents, "Water supply");
  // Two spaces and a colon must not keep the title from matching the entry "Water supply". The
  // next one is set in the type of the text and is a heading only because the contents name it,
  // one level below its chapter.
  Add("Water  supply:", kLarge);
  Add("text");
  TurnTo(2);
  name(*chapter, "Wells and pumps");
  Add("Wells and pumps", {});
  Add("text");
  TurnTo(3);
  // Bold and as large as a chapter, but not named in the contents. It loses its rank, and its text
  // stays in the section before.
  Add("Buy our pumps", {"Sans-Bold", 18});
  Add("text");
  EXPECT_EQ(Analyse(), "Part[H1:Plan P:before Sect[H2:Water P:text Sect[H3:Wells P:text P:Buy P:text]]]");
}

// The advertisement stood above 2.1.1 in size and is dropped because the contents do not name it.
// The two sections after it are not named either, but count on below 2.1 and must land there, on
// level 3, with nothing skipped.
TEST_F(DocStructure, SectionsStayWhereTheContentsDropWhatStoodAboveThem) {
  auto* const contents = new zqSubDblList;
  List("DocStructData").Append(zqOutlineOfContents, nullptr, contents, zqOwned);
  const auto name = [](zqDblList& list, const char* title) {
    auto* const entry = new zqTocStructure;
    entry->m_title = title;
    entry->m_targetPage = 1;
    list.Append(entry);
    return entry;
  };
  zqTocStructure* const chapter = name(*contents, "2 Water supply");
  for (const char* section : {"2.1 Wells", "2.2 Roads"}) name(*chapter, section);
  Add("before");
  TurnTo(1);
  Add("2 Water supply", kLarge);
  Add("text");
  Add("2.1 Wells", kMedium);
  Add("text");
  Add("Buy our pumps", {"Sans-Bold", 16});
  Add("text");
  for (const char* title : {"2.1.1 Valves", "2.1.2 Pipes", "2.2 Roads"}) {
    Add(title, kMedium);
    Add("text");
  }
  EXPECT_EQ(Analyse(),
            "P:before Part[H1:2 P:text Sect[H2:2.1 P:text P:Buy P:text Sect[H3:2.1.1 P:text] "
            "Sect[H3:2.1.2 P:text]] Sect[H2:2.2 P:text]]");
}

// The first page and the first chapter have the same words. The entry leads to page 1, so it means
// the chapter; the title on page 0 stays above it and keeps level 1.
TEST_F(DocStructure, TheTitleMayBeThatOfAChapterToo) {
  auto* const contents = new zqSubDblList;
  List("DocStructData").Append(zqOutlineOfContents, nullptr, contents, zqOwned);
  Add("Water supply", {"Serif-Bold", 24});
  Add("text");
  for (const char* title : {"Water supply", "Roads in winter"}) {
    TurnTo(page + 1);
    auto* const entry = new zqTocStructure;
    entry->m_title = title;
    entry->m_targetPage = page;
    contents->Append(entry);
    Add(title, kLarge);
    Add("text");
  }
  EXPECT_EQ(Analyse(), "Part[H1:Water P:text Sect[H2:Water P:text] Sect[H2:Roads P:text]]");
}

TEST_F(DocStructure, ContentsInAnotherScriptNameTheirHeadings) {
  // Letters without a narrow form are all replaced by one sign, so the narrow texts of these
  // titles are equal. Only the wide ones can tell which line an entry means.
  constexpr const char* kNoLetterHasANarrowForm = "\x1A\x1A\x1A\x1A\x1A";
  auto* const contents = new zqSubDblList;
  List("DocStructData").Append(zqOutlineOfContents, nullptr, contents, zqOwned);
  Add("before");
  TurnTo(1);
  // The list moves on to the entry just made, so the second title becomes a child of the first and
  // leads to page 2.
  zqDblList* list = contents;
  for (const wchar_t* title : {L"\u0412\u043E\u0434\u0430", L"\u0418\u0442\u043E\u0433"}) {
    auto* const entry = new zqTocStructure;
    entry->m_title = kNoLetterHasANarrowForm;
    entry->m_wtitle = title;
    entry->m_targetPage = list == contents ? 1 : 2;
    list->Append(entry);
    list = entry;
  }
  Add("water", kLarge).m_unicode = L"\u0412\u043E\u0434\u0430";
  Add("text");
  TurnTo(2);
  Add("moscow", {}).m_unicode = L"\u041C\u043E\u0441\u043A";
  Add("results", {}).m_unicode = L"\u0418\u0442\u043E\u0433";
  // Begins at slot 2 and runs before the last Add, so the first and the last paragraph keep their
  // narrow text and everything between them loses it.
  for (uint32_t slot = 2; slot < records->Num(); ++slot) records->Get(slot)->m_text = kNoLetterHasANarrowForm;
  Add("text");
  Analyse();
  std::wstring headings;
  // Levels would not show which lines were taken, so the wide texts of the headings are put
  // together and compared. The line on page 2 that no entry names must be missing.
  for (zqParagraph* paragraph : zqCollect<zqParagraph>(*root, zqTypeParagraph)) {
    if (paragraph->Type() > zqTextHeading)
      headings += records->Get(static_cast<uint32_t>(paragraph->m_pgDataIndex))->m_unicode.Get();
  }
  EXPECT_EQ(headings, L"\u0412\u043E\u0434\u0430\u0418\u0442\u043E\u0433");
}

// Names of fonts say bold in many ways: BX and Medi count as heavy, Roman does not. All three
// lines have the size of the text, so the name alone decides.
TEST_F(DocStructure, BoldFacesHaveManyNames) {
  for (const auto& [title, font] : {std::pair("Harbour", "CMBX10"), std::pair("Canals", "NimbusRomNo9L-Medi"),
                                    std::pair("Bridges", "Serif-Roman")}) {
    Add(title, {.font = font});
    Add("text");
    TurnTo(page + 1);
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "11");
}

// The titles have four lines and the texts below them only two each, so counting lines by font
// might take the titles for the body. The bold sentence has eight lines and heads nothing.
TEST_F(DocStructure, AShortDocumentHasAsManyLinesOfHeadingsAsOfText) {
  Add("Harbour news", kLarge);
  for (const char* title : {"Opening hours", "Moorings", "Repairs"}) {
    Add(title, kMedium);
    Add("text", {.lines = 2});
  }
  Add("Whoever comes by boat is asked to be there before the gates are closed.", {.font = "Serif-Bold"});
  Add("text", {.lines = 2});
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1222");
}

// Author and date share the 14 points of the sections named "Fares". These must stay headings on
// level 3 while the two lines below the title are none.
TEST_F(DocStructure, AuthorsAndDatesBelowTheTitleHeadNothing) {
  Add("Harbours and their boats", {.size = 18});
  Add("Olly Stone", {.size = 14});
  Add("June 2010", {.size = 14});
  for (const char* title : {"Moorings", "Repairs"}) {
    Add(title, {.size = 17});
    Add("text");
    Add("Fares", {.size = 14});
    Add("text");
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "12323");
}

// The ten numbered titles are marked as items with two lines each, since the label was cut off.
// That makes them look wrapped like text; eleven headings are expected with the long title above
// them. The two labels have fonts of their own name, which adds more rare fonts.
TEST_F(DocStructure, HeadingsSeldomWrap) {
  for (const char* label : {"Form 7", "Page 1"}) Add(label, {.font = label, .size = 8});
  Add("A harbour and its boats, and all who live by the water",
      {.font = "Serif-Bold", .size = 14, .lines = 2});
  Add("text", {.lines = 3});
  for (const char* title : {"1. Basin", "2. Quay", "3. Locks", "4. Gates", "5. Boats", "6. Fares", "7. Tides",
                            "8. Winds", "9. Crews", "10. Maps"}) {
    // The label is cut off, and counted as a line.
    Add(title, {.font = "Serif-Bold", .size = 14, .type = zqTextListItem, .lines = 2});
    Add("text", {.lines = 3});
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), std::string(11, '1'));
}

// Four bold lines in the size of the text stand among twelve lines of plain text. The two labels
// in other fonts must not spoil the reckoning of which font is the body.
TEST_F(DocStructure, BoldLinesAmongMuchOtherTextAreNoBodyText) {
  for (const char* label : {"Form 7", "Page 1"}) Add(label, {.font = label, .size = 8});
  for (const char* title : {"Purpose", "Scope", "References", "Equipment"}) {
    top += 100;
    Add(title, {"Serif-Bold"});
    Add("text", {.lines = 3});
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "1111");
}

// The title has two lines and the text three, both far larger than usual. With so few lines the
// share of the title is high, and it must still be a title and not text.
TEST_F(DocStructure, ATitleOfTwoLinesOnAFlyerIsNoBodyText) {
  Add("A fair for all", {.font = "Script", .size = 40, .lines = 2});
  Add("Whoever comes to our school on Friday is welcome to some soup.", {.size = 16, .lines = 3});
  EXPECT_EQ(Analyse(), "Part[H1:A P:Whoever]");
}

// A word with a number often belongs to a figure. There is none in this document, so the three
// lessons are headings like the six other titles.
TEST_F(DocStructure, OnlyBesideAFigureANumberedWordIsACaption) {
  constexpr Style kTitle{"Serif-Bold", 12};
  for (const char* title :
       {"Opening", "Lesson 1", "Storms", "Boats", "Lesson 2", "Crew", "Lesson 3", "Costs", "Outlook"}) {
    Add(title, kTitle);
    Add("text");
    TurnTo(page + 1);
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "111111111");
}

// It names the bank and the register in more lines than the letter has.
TEST_F(DocStructure, TheFootOfAShortLetterIsNotItsText) {
  // The letter has four lines and the foot three times four, so by count the foot would be the
  // body and the letter would stand out from it in size. None of the short lines may become a
  // heading.
  constexpr Style kLetter{.lines = 1}, kFoot{.size = 7, .lines = 4};
  Add("Invoice", kLarge);
  for (const char* text : {"Dear", "Please", "Yours", "Anne"}) Add(text, kLetter);
  top += 2000;
  for (const char* text : {"Harbour", "Bank", "mail@harbour.example"}) Add(text, kFoot);
  EXPECT_EQ(Analyse(),
            "Part[H1:Invoice P:Dear P:Please P:Yours P:Anne P:Harbour P:Bank P:mail@harbour.example]");
}

// The first two tests of what may follow a title: a table on the same page, and a picture below an
// item whose cut number counts as a line. The levels follow the sizes 18, 14 and 10.
TEST_F(DocStructure, ATableOrAPictureIsEnoughForATitle) {
  Add("Water supply", kLarge);
  Add("text");
  Add("Rates of this year", kMedium);
  zqPlace(std::make_unique<zqTable>(), *root, &zqCSO::Append);
  TurnTo(1);
  // Its number was cut off, and counts as a line.
  Add("2. Map of the wells", {"Serif-Bold", 10, zqTextListItem, 600, 2});
  zqPlace(std::make_unique<zqFigure>("Figure", true), *root, &zqCSO::Append);
  TurnTo(2);
  // The record now reaches from 600 to 5000 with two short words, so they are parted by much room
  // like names of columns. It is no title although a table follows.
  Add("Office Fee", kMedium).m_rect.right = 5000;  // the names of its columns
  zqPlace(std::make_unique<zqTable>(), *root, &zqCSO::Append);
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "123");
}

// The A that begins the second title is a word. No B comes near it, so it must not be read as a
// label that would give the title another level.
TEST_F(DocStructure, ASingleLetterIsANumberBesideItsNeighbour) {
  for (const char* title : {"The harbour", "A boat for all", "Repairs", "Our plan"}) {
    Add(title, kMedium);
    Add("text");
    TurnTo(page + 1);
  }
  EXPECT_EQ(Analyse(), "Part[H1:The P:text] Part[H1:A P:text] Part[H1:Repairs P:text] Part[H1:Our P:text]");
}

// The paragraph at 700 is indented below the first item and becomes part of it. The lettered items
// at 900 make a list inside the second one. After 3. the number 5. does not count on, so the list
// ends and that line becomes a paragraph.
TEST_F(DocStructure, ListsNestAndEndWhereTheirNumbersDo) {
  Add("1. one", kItem);
  Add("body", {.left = 700});
  Add("2. two", kItem);
  Add("a) first", kInnerItem);
  Add("b) second", kInnerItem);
  Add("3. three", kItem);
  Add("5. five", kItem);
  Add("text");
  EXPECT_EQ(Analyse(), "L[LI:1.[LI_Title[P:body]] LI:2.[LI_Title[L[LI:a) LI:b)]]] LI:3.] P:5. P:text");
  EXPECT_EQ(static_cast<zqContainer*>(root->FirstKid())->m_listNumbering, zqNumberDecimal);
}

TEST_F(DocStructure, DrawnBulletsMakeAListWhateverTheItemsBeginWith) {
  // Slot 0 is null as in the array of paragraphs. The keeper owns the places, and a paragraph
  // names its own by m_liDataIndex, which is read before the place is added.
  auto* const places = new zqLiPtrArray;
  places->Add(nullptr);
  zqKS::SetGlobalKeeper(zqKeeperDoc, kListItemDataKeeper, places, zqOwned);
  for (const char* text :
       {"keep_all: nothing is left out", "char: a letter", "Reader<3, 4> reads three columns"}) {
    Add(text, {.type = zqTextListItem});
    Put("LI_Label", Last());
    Last().m_liDataIndex = static_cast<int32_t>(places->Num());
    auto* const place = new zqLIData;
    // The bullet was drawn and is not in the text, so the words cannot show that these are items.
    // Some begin like code or with a bracket, and the flag has to count for more than that.
    place->m_hasDrawnLabel = true;
    places->Add(place);
  }
  Add("text");
  EXPECT_EQ(Analyse(), "L[LI:keep_all:[LI_Label] LI:char:[LI_Label] LI:Reader<3,[LI_Label]] P:text");
}

// The page took the line for a running foot. Since items stand before and after it and it begins
// further left than they do, it parts two lists and is read as a paragraph.
TEST_F(DocStructure, ALineBetweenTwoListsIsReadBetweenThem) {
  Add("* one", {.type = zqTextListItem});
  Add("* two", {.type = zqTextListItem});
  Add("Planned:", {.type = zqTextRunningFoot, .left = 500});  // as the page guessed
  Add("* three", {.type = zqTextListItem});
  Add("* four", {.type = zqTextListItem});
  Add("text");
  EXPECT_EQ(Analyse(), "L[LI:* LI:*] P:Planned L[LI:* LI:*] P:text");
}

// The first line of the page was guessed to be a running head. It stands at 700, where the text of
// an item does, so it belongs to the second item, and the list goes on counting on the new page.
TEST_F(DocStructure, AListGoesOnWithTheFirstLineOfThePage) {
  Add("1. one", {.type = zqTextListItem});
  Add("2. two", {.type = zqTextListItem});
  TurnTo(1);
  Add("code", {.type = zqTextRunningHead, .left = 700});  // as the page guessed
  Add("3. three", {.type = zqTextListItem});
  Add("text");
  EXPECT_EQ(Analyse(), "L[LI:1. LI:2.[LI_Title[P:code]] LI:3.] P:text");
}

// The explanation begins at 700, where the place says that the text of the item starts, so it goes
// into the item. The last explanation has no item after it and stays outside the list.
TEST_F(DocStructure, ATermAndItsExplanationAreOneItem) {
  auto* const places = new zqLiPtrArray;
  zqKS::SetGlobalKeeper(zqKeeperDoc, kListItemDataKeeper, places, zqOwned);
  places->Add(nullptr);
  for (const char* term : {"- Pier", "- Lock", "- Quay"}) {
    Add(term, {"Serif-Bold", 10, zqTextListItem});
    auto* const place = new zqLIData;
    place->m_labelStart = 600;
    place->m_bodyStart = 700;
    Last().m_liDataIndex = static_cast<int32_t>(places->Num());
    places->Add(place);
    Add("Boats of the town wait here.", {.left = 700, .lines = 2});
  }
  EXPECT_EQ(Analyse(), "L[LI:-[LI_Title[P:Boats]] LI:-[LI_Title[P:Boats]] LI:-] P:Boats");
}

// The first item is alone on its page and was marked as plain text. The two on the next page count
// on from it and make it an item, and what it held moves into its text. The bracket that opens the
// first paragraph holds no label.
TEST_F(DocStructure, TheNextPageShowsWhatBeginsAList) {
  Add("(see page 1) text");
  Add("1) one", {.lines = 1});
  Put("StyleSpan", Last());
  TurnTo(1);
  Add("2) two", kItem);
  Add("3) three", kItem);
  Add("text");
  EXPECT_EQ(Analyse(), "P:(see L[LI:1)[LI_Title[StyleSpan]] LI:2) LI:3)] P:text");
}

// The second column is 2400 further right, and both ranks of items are shifted by nearly as much.
// So b) goes on with a) and 2. with 1. across the columns. On the next page a text came between,
// and 3. begins a new list.
TEST_F(DocStructure, AListGoesOnInTheNextColumn) {
  Add("text");
  Add("1. one", {.type = zqTextListItem, .left = 700});
  Add("a) first", {.type = zqTextListItem, .left = 900});
  top = 600;
  Add("b) second", {.type = zqTextListItem, .left = 3300});
  Add("2. two", {.type = zqTextListItem, .left = 3100});
  Add("text", {.left = 3000});
  TurnTo(1);
  Add("3. three", {.type = zqTextListItem, .left = 800});
  Add("text", {.left = 700});
  EXPECT_EQ(Analyse(), "P:text L[LI:1.[LI_Title[L[LI:a) LI:b)]]] LI:2.] P:text L[LI:3.] P:text");
}

TEST_F(DocStructure, ItemsAreOneListWhereTheirLabelsStandInLine) {
  auto* const places = new zqLiPtrArray;
  zqKS::SetGlobalKeeper(zqKeeperDoc, kListItemDataKeeper, places, zqOwned);
  places->Add(nullptr);
  // Gives each item the place of its label besides its own left edge. Labels that end in line
  // begin at 540 with two digits and at 600 with one, and both begin their text at 720.
  const auto add = [&](const char* text, int32_t label, int32_t left) {
    Add(text, {.type = zqTextListItem, .left = left});
    Last().m_liDataIndex = static_cast<int32_t>(places->Num());
    auto* const place = new zqLIData;
    place->m_labelStart = label;
    place->m_bodyStart = 720;
    places->Add(place);
  };
  add("8. numbers", 600, 600);
  add("9. set", 600, 600);
  add("10. to the", 540, 540);
  add("11. right", 540, 540);
  Add("text");
  add("(a) further lines", 660, 600);
  add("(b) begin", 660, 660);
  add("(c) further out", 660, 600);
  EXPECT_EQ(Analyse(), "L[LI:8. LI:9. LI:10. LI:11.] P:text L[LI:(a) LI:(b) LI:(c)]");
}

// Three labels that follow each other, and the kind of numbering that their list must be given.
struct Labels {
  std::array<const char*, 3> labels;
  zqListNumberingType numbering;
};
class ListsByLabels : public DocStructure, public testing::WithParamInterface<Labels> {};

TEST_P(ListsByLabels, GoOnWithTheNextOfTheirForm) {
  std::string items;
  for (const std::string label : GetParam().labels) {
    Add(label + " words", kItem);
    // Builds the expected items along with the document, so each label appears in the tree exactly
    // as it was written.
    items += (items.empty() ? "LI:" : " LI:") + label;
  }
  Add("text");
  EXPECT_EQ(Analyse(), "L[" + items + "] P:text");
  EXPECT_EQ(static_cast<zqContainer*>(root->FirstKid())->m_listNumbering, GetParam().numbering);
}

// A single label can be read in two ways: I. and (i) are letters as well as Roman numbers, c) and
// d) also stand for a hundred and five hundred. The next labels settle it, II. for Roman and e)
// for letters. Counting from c) or [9] is allowed, so a list need not begin with its first.
INSTANTIATE_TEST_SUITE_P(All, ListsByLabels,
                         testing::Values(Labels{{"A.", "B.", "C."}, zqNumberUpperAlpha},
                                         Labels{{"I.", "II.", "III."}, zqNumberUpperRoman},
                                         Labels{{"(i)", "(ii)", "(iii)"}, zqNumberLowerRoman},
                                         Labels{{"c)", "d)", "e)"}, zqNumberLowerAlpha},
                                         Labels{{"[9]", "[10]", "[11]"}, zqNumberDecimal},
                                         Labels{{"1)", "2)", "3)"}, zqNumberDecimal}));

// The last item has no record that a paragraph could lead to. The list ends with the second one,
// and the paragraph stays outside it as a question mark.
TEST_F(DocStructure, AListWhoseLastItemIsNotInTheTreeStillEnds) {
  Add("1. one", kItem);
  Add("2. two", kItem);
  TurnTo(1);
  Add("3. three", kItem);
  Last().m_pgDataIndex = 0;
  TurnTo(2);
  Add("text");
  EXPECT_EQ(Analyse(), "L[LI:1. LI:2.] P:? P:text");
}

// The title above the contents becomes their caption. Bold and plain entries with inner ones below
// make nested lists. The entry on page 41 is alone, far from the marked page, and is not drawn
// into the contents with forty pages between.
TEST_F(DocStructure, ContentsNestGetTheirCaptionAndLeaveTheBookAlone) {
  TurnTo(1);
  MarkContentsPage();
  Add("Chapters", kLarge);
  Add("Preface", {.font = "Serif-Bold", .type = zqTextTocItem});
  Add("Water", kEntry);
  Add("Wells", kInnerEntry);
  Add("Canals", kInnerEntry);
  Add("Roads", kEntry);
  std::string book;
  // The text is put down in the same step as the page count, once for each page from 2 to 40, so
  // book holds what the tree must show for them.
  for (int32_t i = 2; i <= 40; ++i, book += " P:text") {
    TurnTo(i);
    Add("text");
  }
  TurnTo(41);
  Add("Stray", kEntry);
  EXPECT_EQ(Analyse(),
            "TOC[Caption[P:Chapters] TOCI:Preface TOC[TOCI:Water TOC[TOCI:Wells TOCI:Canals] TOCI:Roads]]" +
                book + " TOCI:Stray");
}

TEST_F(DocStructure, OnlyContentsAreFollowedByOthersThatCountFromTheFirstPage) {
  constexpr Style kLine{.lines = 1};
  // In the first set the pages rise, 4 and 9, and fall once, to 5, just behind the line without a
  // page: there a second list begins. In the second they fall from 15 to 9 between two entries,
  // and in the third from 9 to 8, as in an index, where such a line belongs to the entries.
  const std::vector<std::pair<const char*, Style>> pages[] = {
      {{"Boats 4", kEntry}, {"Nets 9", kEntry}, {"Pictures", kLine}, {"Hull 5", kEntry}, {"Sail 8", kEntry}},
      // In an index the pages fall now and then, and a line that leads to one is an entry.
      {{"Anchor 15", kEntry}, {"Boats 9", kEntry}, {"Land", kLine}, {"House 5", kEntry}, {"Pier 8", kEntry}},
      {{"Anchor 4", kEntry}, {"Boats 15", kEntry}, {"Land", kLine}, {"House 9", kEntry}, {"Pier 8", kEntry}},
      {{"Anchor 4", kEntry}, {"Boats 15", kEntry}, {"Deck . . . . . 2, 9", kLine}, {"Pier 8", kEntry}}};
  for (const auto& lines : pages) {
    Add("text");
    TurnTo(page + 1);
    MarkContentsPage();
    for (const auto& line : lines) Add(line.first, line.second);
    TurnTo(page + 1);
  }
  EXPECT_EQ(Analyse(),
            "P:text TOC[TOCI:Boats TOCI:Nets TOCI:Hull TOCI:Sail] Part[H1:Pictures "
            "P:text TOC[TOCI:Anchor TOCI:Boats TOCI:Land TOCI:House TOCI:Pier] "
            "P:text TOC[TOCI:Anchor TOCI:Boats TOCI:Land TOCI:House TOCI:Pier] "
            "P:text TOC[TOCI:Anchor TOCI:Boats TOCI:Deck TOCI:Pier]]");
}

// The lines have no page numbers, but most come back as titles further on. "Thanks" does not, and
// is an entry since it stands between others that do. "Imprint" comes after the last match and
// stays a paragraph.
TEST_F(DocStructure, ContentsWithoutPagesNameWhatStandsFurtherOn) {
  constexpr Style kLine{.lines = 1};
  Add("Contents", kLarge);
  for (const char* const line : {"1. Boats", "Nets", "Thanks", "Locks", "Imprint"}) Add(line, kLine);
  for (const char* const chapter : {"Boats", "Nets", "Locks"}) {
    Add(chapter, kMedium);
    Add("text");
  }
  EXPECT_EQ(Analyse(),
            "Part[H1:Contents TOC[TOCI:1. TOCI:Nets TOCI:Thanks TOCI:Locks] P:Imprint] "
            "Part[H1:Boats P:text] Part[H1:Nets P:text] Part[H1:Locks P:text]");
}

// Three lines that are said again below another title are none.
TEST_F(DocStructure, LinesBelowAnyTitleAreNoContents) {
  // The three lines do come back, but not as titles: both times they stand below each other above
  // a text. The title above them does not say that it heads contents either.
  constexpr Style kLine{.lines = 1};
  Add("Harbour", kLarge);
  for (int32_t times = 0; times < 2; ++times) {
    for (const char* const line : {"Boats", "Nets", "Locks"}) Add(line, kLine);
    Add("text");
  }
  EXPECT_EQ(Analyse(), "Part[H1:Harbour P:Boats P:Nets P:Locks P:text P:Boats P:Nets P:Locks P:text]");
}

// The columns begin at 600 and 2800, and the inner entries 300 further right in each. Ranks are
// therefore measured within a column; otherwise all entries of the second one would lie deeper
// than those of the first.
TEST_F(DocStructure, EntriesOfContentsInColumnsHaveTheRankThatTheirColumnShows) {
  TurnTo(1);
  MarkContentsPage();
  const int32_t start = top;
  for (const int32_t column : {0, 2200}) {
    top = start;
    for (const char* text : {"Water", "Roads"}) Add(text, {.type = zqTextTocItem, .left = 600 + column});
    Add("Bridges", {.type = zqTextTocItem, .left = 900 + column});
    Add("Arches", {.type = zqTextTocItem, .left = 900 + column});
  }
  EXPECT_EQ(Analyse(),
            "TOC[TOCI:Water TOCI:Roads TOC[TOCI:Bridges TOCI:Arches] TOCI:Water TOCI:Roads "
            "TOC[TOCI:Bridges TOCI:Arches]]");
}

// Pages 0 and 1 are neighbours and their open texts become one paragraph with a span for each
// part; the shown word is made of both, as nothing is put between them. Page 3 does not follow
// page 1. The later pairs fail by a short last line, an indented start, or centred lines that
// stand alone.
TEST_F(DocStructure, AParagraphGoesOnOnTheNextPageOnly) {
  for (const int32_t at : {0, 1, 3}) {
    TurnTo(at);
    Add("open" + std::to_string(at)).m_lastLineOpen = true;
  }
  records->Get(records->Num() - 1)->m_lastLineFull = false;
  TurnTo(4);
  Add("Short");
  TurnTo(5);
  Add("indented").m_placement.m_indent = 100;
  for (const char* text : {"note", "note"}) {
    TurnTo(page + 1);
    zqPGData& centred = Add(text);
    centred.m_lastLineOpen = true;
    centred.m_placement.m_horzAlign = zqAlignCenter;
  }
  EXPECT_EQ(Analyse(), "P:open0open1[ParagraphSpan ParagraphSpan] P:open3 P:Short P:indented P:note P:note");
}

TEST_F(DocStructure, ASentenceWithoutCapitalsGoesOnBehindAFullLine) {
  // Scripts without capitals give no sign of where a sentence begins, so a full last line and a
  // missing full stop have to serve. A short line that could be a title is not continued. The last
  // case shows that this holds for Arabic as for Chinese.
  const struct {
    const wchar_t *text, *next;
    bool isFull;
    const char* found;
  } cases[] = {
      {L"旧门已经关闭船只都停在新的", L"码头北边等待开船。", true, "P:text[ParagraphSpan ParagraphSpan]"},
      {L"旧门已经关闭船只都停在新的", L"码头北边等待开船。", false, "P:text P:next"},
      {L"旧门已经关闭船只都停在这里。", L"码头北边等待开船。", true, "P:text P:next"},
      {L"港口年度报告", L"码头北边等待开船。", true, "P:text P:next"},  // a title
      {L"أغلقت البوابة القديمة وتقف السفن في", L"الميناء الجديد.", true,
       "P:text[ParagraphSpan ParagraphSpan]"}};
  std::string expected;
  for (const auto& c : cases) {
    // The space at the end keeps Add from making the long form, and keeps the shown word apart
    // from the next text when the two are joined.
    zqPGData& text = Add("text ");
    text.m_unicode = c.text;
    text.m_lastLineFull = c.isFull;
    TurnTo(page + 1);
    Add("next").m_unicode = c.next;
    // Leaves an empty page behind each case. A text goes on only where the next page follows, so
    // one case cannot run on into the next one. The tests below use the same step.
    TurnTo(page + 2);
    expected += (expected.empty() ? "" : " ") + std::string(c.found);
  }
  EXPECT_EQ(Analyse(), expected);
}

// As in the boxes of a chart.
TEST_F(DocStructure, TextsWithoutCapitalsSideBySideAreNoSentence) {
  // Both texts begin at 600 in different areas, side by side. The first has no full stop and could
  // go on, but nothing says that its last line is continued in the neighbour.
  Add("text ", {.lines = 3}).m_unicode = L"旧门已经关闭船只都停在新的";
  top = 600;
  zqPGData& next = Add("next", {.left = 3000, .lines = 3});
  next.m_unicode = L"码头北边等待开船。";
  next.m_area = 1;
  EXPECT_EQ(Analyse(), "P:text P:next");
}

// The last two lines of a page may look centred, as the first of them stands in.
TEST_F(DocStructure, ACutSentenceGoesOnHoweverItsPartsAreSet) {
  // A centred line may be complete in itself, so its setting speaks against going on. The first
  // text is long enough to be seen as cut, and "left" begins small; the single word of the second
  // is not.
  for (const char* const text : {"The boats of the old harbour", "Boats"}) {
    Add(text).m_placement.m_horzAlign = zqAlignCenter;
    TurnTo(page + 1);
    Add("left");
    TurnTo(page + 2);
  }
  EXPECT_EQ(Analyse(), "P:The[ParagraphSpan ParagraphSpan] P:Boats P:left");
}

// A page may begin with bold words, or end with some in another font than most of it.
TEST_F(DocStructure, ASentenceGoesOnInTheFontOfItsLastWord) {
  // The font of the text is 9 but that of its last word 5, and the next page begins with 5 in the
  // first round and 6 in the second. Only the first goes on, as the faces at the cut are compared
  // and not those of most letters.
  for (const uint32_t face : {5U, 6U}) {
    zqPGData& text = Add("The boats of the old harbour, and those of the new one, wait for the");
    text.m_font.fontIndex = 9;
    text.m_lastFace = 5;
    TurnTo(page + 1);
    Add("wind and the tide.").m_firstFace = face;
    TurnTo(page + 2);
  }
  EXPECT_EQ(Analyse(), "P:The[ParagraphSpan ParagraphSpan] P:The P:wind");
}

// Two pages may call one font by two names.
TEST_F(DocStructure, AWordThatAPageCutsGoesOnInAnyFont) {
  // The first round ends with a hyphen and a word that goes on, which is proof enough even if the
  // two parts have fonts with different numbers. Without the hyphen the different font keeps them
  // apart.
  for (const char* const text : {"The boats of the old north-", "The boats of the old north"}) {
    Add(text).m_font.fontIndex = 1;
    TurnTo(page + 1);
    Add("eastern");
    TurnTo(page + 2);
  }
  EXPECT_EQ(Analyse(), "P:The[ParagraphSpan ParagraphSpan] P:The P:eastern");
}

TEST_F(DocStructure, ASentenceGoesOnOnTheNextPageAlsoBehindAShortLine) {
  // None of the texts has a full last line. A small letter to follow, a comma before, or an
  // article that cannot end a sentence each carry the sentence on; a full stop ends it. The last
  // text begins small itself and reads like a command, not like prose.
  const struct {
    const char *text, *next, *found;
  } cases[] = {{"The boats", "left", "P:The[ParagraphSpan ParagraphSpan]"},
               {"The boats,", "Left", "P:The[ParagraphSpan ParagraphSpan]"},
               {"The boats", "Left", "P:The P:Left"},
               {"The boats of the", "Left", "P:The[ParagraphSpan ParagraphSpan]"},
               {"The boats.", "left", "P:The P:left"},
               {"tack boat", "left", "P:tack P:left"}};  // a program
  std::string expected;
  for (const auto& c : cases) {
    Add(c.text);
    TurnTo(page + 1);
    Add(c.next);
    TurnTo(page + 2);
    expected += (expected.empty() ? "" : " ") + std::string(c.found);
  }
  EXPECT_EQ(Analyse(), expected);
}

TEST_F(DocStructure, TextGoesOnBesideWhereItsSentenceOrItsColumnDoes) {
  // The left text has four lines. A neighbour that begins with a capital belongs to it only if it
  // has as many lines, as columns of one text do; with eight it is a text of its own. A small
  // letter goes on in either height.
  const struct {
    const char* beside;
    int32_t lines;
    const char* found;
  } cases[] = {{"The office", 8, "P:open P:The"},  // an address and a sender
               {"the office", 8, "P:openthe[ParagraphSpan ParagraphSpan]"},
               {"The office", 4, "P:openThe[ParagraphSpan ParagraphSpan]"}};
  std::string expected;
  for (const auto& c : cases) {
    top = 600;
    Add("open", {.lines = 4}).m_lastLineOpen = true;
    top = 600;
    Add(c.beside, {.left = 2700, .lines = c.lines}).m_area = 2;
    expected += (expected.empty() ? "" : " ") + std::string(c.found);
    TurnTo(page + 2);
  }
  EXPECT_EQ(Analyse(), expected);
}

// Each item is narrowed by the same amount on both sides: 250 turns 600 to 2400 into 850 to 2150,
// with the middle still at 1500. Their left edges differ, which must neither nest the items nor
// break the list.
TEST_F(DocStructure, CentredItemsAreOneList) {
  for (const auto& [text, further] : {std::pair("1. Soup", 250),
                                      {"2. Bread and herring", 0},
                                      {"3. Tea", 300},
                                      {"* Boats to the islands", 0},
                                      {"* Nets", 350},
                                      {"* A day at the lock", 100}}) {
    zqPGData& item = Add(text, kItem);
    item.m_rect.left += further;
    item.m_rect.right -= further;
  }
  EXPECT_EQ(Analyse(), "L[LI:1. LI:2. LI:3.] L[LI:* LI:* LI:*]");
}

// Such as the names of two people who sign.
TEST_F(DocStructure, AShortLineDoesNotGoOnInTheNextColumn) {
  // Neighbouring columns make two texts out of two short lines even if the first is full. A text
  // goes on there if it ends within a sentence and has either a full line or a small letter to
  // follow; single words do not.
  const struct {
    const char* text;
    bool isFull;
    const char *next, *found;
  } cases[] = {{"Landlord Anne", false, "Tenant", "P:Landlord P:Tenant"},
               {"Landlord Anne", true, "Tenant", "P:Landlord P:Tenant"},
               {"The boats of the old", true, "Harbour", "P:The[ParagraphSpan ParagraphSpan]"},
               {"The boats of the old harbour", false, "lie", "P:The[ParagraphSpan ParagraphSpan]"},
               {"yes", false, "no", "P:yes P:no"}};
  std::string expected;
  for (const auto& c : cases) {
    top = 600;
    zqPGData& text = Add(c.text, {.lines = 1});
    text.m_lastLineOpen = true;
    text.m_lastLineFull = c.isFull;
    top = 600;
    Add(c.next, {.left = 2700}).m_area = 2;
    expected += (expected.empty() ? "" : " ") + std::string(c.found);
    TurnTo(page + 2);
  }
  EXPECT_EQ(Analyse(), expected);
}

TEST_F(DocStructure, TheEntriesOfAListInColumnsDoNotGoOnInEachOther) {
  // What stands above the open line tells what it is. Below a single word it is an entry of a list
  // in columns and stays alone; below a text of three lines, or below a line that is a sentence
  // itself, it goes on in the next column.
  for (const char* first : {"Eggs", "Sentence."}) {
    top = 600;
    Add(first, {.lines = *first == 'E' ? 1 : 3});
    Add("Salt from the old quay", {}).m_lastLineOpen = true;
    top = 600;
    Add("Milk", {.left = 2700}).m_area = 2;
    TurnTo(page + 2);
  }
  // A line that is a sentence is no entry.
  top = 600;
  Add("Never.", {});
  Add("Salt from the old quay", {}).m_lastLineOpen = true;
  top = 600;
  Add("Milk", {.left = 2700}).m_area = 2;
  EXPECT_EQ(Analyse(),
            "P:Eggs P:Salt P:Milk P:Sentence P:Salt[ParagraphSpan ParagraphSpan] P:Never "
            "P:Salt[ParagraphSpan ParagraphSpan]");
}

TEST_F(DocStructure, ASentenceGoesOnBehindABox) {
  // The box has two paragraphs between the column and its continuation. In another colour it can
  // be passed over and the parts are joined before it. In the colour of the text it may be the
  // continuation itself, so nothing is joined. A date at the end needs the rest of its sentence,
  // while entries of an index do not go on.
  const struct {
    const char *text, *next;
    uint32_t boxColour;
    const char* found;
  } cases[] = {
      {"Open", "the office", 3, "P:Openthe[ParagraphSpan ParagraphSpan] P:Box P:Note"},
      {"Open", "The office", 3, "P:Open P:Box P:Note P:The"},
      {"Open", "the office", 1, "P:Open P:Box P:Note P:the"},  // another text, which may go on as well
      {"Since May 8, 2019", "the office", 3, "P:Since[ParagraphSpan ParagraphSpan] P:Box P:Note"},
      // Entries of an index, and the letter that the next ones begin with.
      {"Oars, 4 ropes, 12, 31 rudders,8", "sails, 9", 3, "P:Oars, P:Box P:Note P:sails,"}};
  std::string expected;
  for (const auto& c : cases) {
    top = 600;
    zqPGData& open = Add(c.text, {.lines = 4});
    open.m_lastLineOpen = true;
    open.m_colour = 1;
    for (const char* text : {"Box", "Note"}) Add(text).m_colour = c.boxColour;
    // The column beside begins at the top again, so it is told after the box but stands next to
    // the open text.
    top = 600;
    zqPGData& next = Add(c.next, {.left = 2700, .lines = 4});
    next.m_area = 2;
    next.m_colour = 1;
    expected += (expected.empty() ? "" : " ") + std::string(c.found);
    TurnTo(page + 2);
  }
  EXPECT_EQ(Analyse(), expected);
}

// It is told behind the text of its page.
TEST_F(DocStructure, ASentenceGoesOnBehindABoxThatEndsItsPage) {
  // The box comes between the text and the next page. It is passed over if it has an area of its
  // own and the text has shown by a complete sentence that it is running prose. With one of the
  // two missing, nothing is joined.
  const struct {
    const char* text;
    int16_t boxArea;
    const char* found;
  } cases[] = {{"The boats are old. All lie in", 2, "P:The[ParagraphSpan ParagraphSpan] P:Known"},
               {"The boats are old. All lie in", 1, "P:The P:Known P:the"},
               {"The boats of all lie in", 2, "P:The P:Known P:the"}};
  std::string expected;
  for (const auto& c : cases) {
    zqPGData& text = Add(c.text, {.lines = 4});
    text.m_lastLineOpen = text.m_lastLineFull = true;
    text.m_area = 1;
    zqPGData& box = Add("Known so far", {.font = "Box", .lines = 2});
    box.m_area = c.boxArea;
    TurnTo(page + 1);
    Add("the harbour", {.lines = 4});
    TurnTo(page + 2);
    expected += (expected.empty() ? "" : " ") + std::string(c.found);
  }
  EXPECT_EQ(Analyse(), expected);
}

// A copyright line, say, in the font of the text.
TEST_F(DocStructure, ASentenceGoesOnBehindSmallLettersThatEndItsPage) {
  // A small line is passed over where it has 8 points, and stops the sentence where it has the 10
  // of the text. A name with a capital can follow only if a bracket is still open that it closes.
  // The last text begins small, but has a whole sentence and so is prose.
  const struct {
    const char* text;
    float size;
    const char *next, *found;
  } cases[] = {{"The boats of the old harbour", 8, "left", "P:The[ParagraphSpan ParagraphSpan] P:Printed"},
               {"The boats of the old harbour", 10, "left", "P:The P:Printed P:left"},
               {"The boats of the harbour (as", 8, "Anne)", "P:The[ParagraphSpan ParagraphSpan] P:Printed"},
               {"The boats of the harbour as", 8, "Anne)", "P:The P:Printed P:Anne"},
               {"their quay. The boats all", 8, "left", "P:their[ParagraphSpan ParagraphSpan] P:Printed"}};
  std::string expected;
  for (const auto& c : cases) {
    Add(c.text).m_lastLineOpen = true;
    Add("Printed in town.", {.size = c.size, .lines = 1});
    TurnTo(page + 1);
    Add(c.next);
    TurnTo(page + 2);
    expected += (expected.empty() ? "" : " ") + std::string(c.found);
  }
  EXPECT_EQ(Analyse(), expected);
}

// In a scan each word has a size of its own, and that of a text is one of many.
TEST_F(DocStructure, ASentenceOfAScanGoesOnInLettersOfAnotherSize) {
  // A share of 10 percent means that the size given is that of few letters, as in a scan, so 8
  // points may follow 10, though 6 are too far off. With 90 percent the size is certain, and the
  // same step from 10 to 8 parts the texts.
  const struct {
    uint32_t share;  // percent of the letters that have the size of the text
    float size;      // of the rest
    const char* found;
  } cases[] = {
      {10, 8, "P:The[ParagraphSpan ParagraphSpan]"}, {10, 6, "P:The P:left"}, {90, 8, "P:The P:left"}};
  std::string expected;
  for (const auto& c : cases) {
    Add("The boats of the old harbour").m_font.count = c.share;
    TurnTo(page + 1);
    Add("left", {.size = c.size}).m_font.count = c.share;
    TurnTo(page + 2);
    expected += (expected.empty() ? "" : " ") + std::string(c.found);
  }
  EXPECT_EQ(Analyse(), expected);
}

// What stands between two pages is passed over only where nothing nearer may go on with the sentence.
TEST_F(DocStructure, ASentenceGoesOnWithTheNearestText) {
  // In the first case the formula is small, the last line is full, and the other column is told
  // before the text, so the rest on the next page is joined over the formula. Each other case
  // changes one of the three and nothing is joined.
  const struct {
    float size;      // of what stands above the rest
    bool isFull;     // the last line of the sentence
    int32_t beside;  // where the column stands that is told before the sentence
    const char* found;
  } cases[] = {{8, true, 900, "P:Along P:The[ParagraphSpan ParagraphSpan] P:x"},
               {10, true, 900, "P:Along P:The P:x P:where"},   // a formula
               {8, false, 900, "P:Along P:The P:x P:where"},   // leads to what follows
               {8, true, 5000, "P:Along P:The P:x P:where"}};  // goes on there
  std::string expected;
  for (const auto& c : cases) {
    Add("Along the quay.", {.left = c.beside, .lines = 4});
    zqPGData& text = Add("The boats of the old harbour", {.left = 2900, .lines = 4});
    text.m_lastLineOpen = true;
    text.m_lastLineFull = c.isFull;
    TurnTo(page + 1);
    Add("x = a + b", {.font = "Math", .size = c.size, .lines = 1});
    Add("where they lie");
    TurnTo(page + 2);
    expected += (expected.empty() ? "" : " ") + std::string(c.found);
  }
  EXPECT_EQ(Analyse(), expected);
}

// What is said over a table at the end of a page belongs to it. Of a sentence the first line may stand alone
// above one.
TEST_F(DocStructure, TheUnitOfATableDoesNotGoOnOnTheNextPage) {
  // A single open line above a table is a heading for its numbers and stays there; without the
  // table the same words go on. The third is the beginning of a sentence that breaks off after
  // "old", and is joined across the table.
  const struct {
    const char* text;
    bool isAboveTable;
    const char *next, *found;
  } cases[] = {{"Depths in metres", true, "Tides", "P:Depths Table P:Tides"},
               {"Depths in metres", false, "Tides", "P:Depths[ParagraphSpan ParagraphSpan]"},
               {"All the boats of the old", true, "Harbour", "P:All[ParagraphSpan ParagraphSpan] Table"}};
  std::string expected;
  for (const auto& c : cases) {
    zqPGData& text = Add(c.text, {.lines = 1});
    text.m_lastLineOpen = text.m_lastLineFull = true;
    if (c.isAboveTable)
      zqPlace(std::make_unique<zqTable>(), *root, &zqCSO::Append)->m_visRect = {2000, 4000, 600, 2400};
    TurnTo(page + 1);
    Add(c.next, {.lines = 1});
    TurnTo(page + 2);
    expected += (expected.empty() ? "" : " ") + std::string(c.found);
  }
  EXPECT_EQ(Analyse(), expected);
}

// Formulas that are spans of their own leave the signs between them.
TEST_F(DocStructure, ARowOfFormulasDoesNotGoOnOnTheNextPage) {
  // Two signs without words are what is left of a row of formulas. The second text has the same
  // sign but words around it, and is continued.
  for (const char* text : {"; ;", "The boats; all"}) {
    zqPGData& row = Add(text);
    row.m_lastLineOpen = row.m_lastLineFull = true;
    TurnTo(page + 1);
    Add("Return");
    TurnTo(page + 2);
  }
  EXPECT_EQ(Analyse(), "P:; P:Return P:The[ParagraphSpan ParagraphSpan]");
}

TEST_F(DocStructure, ASentenceThatWentOnEndsWhereItsRestDoes) {
  // The part on the second page stands low at 3000, with a column beside it that begins at 600. If
  // that part ends with a colon the sentence ends as well. If not, it goes on once more, and the
  // parts that were joined first lie together in an outer span.
  for (const char* rest : {"left:", "left"}) {
    Add("The boats of the old harbour");
    TurnTo(page + 1);
    top = 3000;
    Add(rest);
    top = 600;
    Add("at night", {.left = 2900}).m_area = 2;
    TurnTo(page + 2);
  }
  EXPECT_EQ(Analyse(),
            "P:The[ParagraphSpan ParagraphSpan] P:at "
            "P:The[ParagraphSpan[ParagraphSpan ParagraphSpan] ParagraphSpan]");
}

// What is no higher than a formula belongs where it is told.
TEST_F(DocStructure, ASentenceGoesOnBelowAPicture) {
  // A picture 900 high is passed over, and is told behind the whole paragraph. One of 300 is low
  // enough for a formula that the sentence leads to, so it keeps its place and the texts stay two.
  for (const int32_t height : {900, 300}) {
    Add("The boats of the old harbour").m_lastLineOpen = true;
    auto* const figure = zqPlace(std::make_unique<zqFigure>("Figure", true), *root, &zqCSO::Append);
    figure->m_placement = zqPlaceBlock;
    figure->SetRect({top, top + height, 600, 2400}, zqPathBoth);
    top += height + 60;
    Add("left");
    TurnTo(page + 2);
  }
  EXPECT_EQ(Analyse(), "P:The[ParagraphSpan ParagraphSpan] Figure P:The Figure P:left");
}

// The text of a box ends open at the foot of its page, and the next page begins with text in
// another colour. Nothing but the colour keeps them apart.
TEST_F(DocStructure, NoSentenceGoesOnInAnotherColour) {
  zqPGData& box = Add("Box");
  box.m_lastLineOpen = true;
  box.m_colour = 0x0000FF;
  TurnTo(1);
  Add("text").m_colour = 1;
  EXPECT_EQ(Analyse(), "P:Box P:text");
}

TEST_F(DocStructure, ASentenceGoesOnRightBelow) {
  // Paragraphs below each other are joined if the first has no full stop and the second begins
  // small. An indent is allowed if the first has a single line, which is then the first line of a
  // paragraph; with four lines it marks another text. Two equations in a row stay two.
  const struct {
    const char *first, *next;
    int32_t firstLines, lines, indent;
    const char* found;
  } cases[] = {{"the boat left", "at night", 4, 4, 0, "P:the[ParagraphSpan ParagraphSpan]"},
               {"the boat left", "at night", 1, 4, 300, "P:the[ParagraphSpan ParagraphSpan]"},
               {"the boat left", "at night", 4, 4, 300, "P:the P:at"},
               {"the boat left.", "at night", 4, 4, 0, "P:the P:at"},
               {"the boat left", "At night", 4, 4, 0, "P:the P:At"},
               {"x = left", "y = night", 1, 1, 0, "P:x P:y"}};
  std::string expected;
  for (const auto& c : cases) {
    Add(c.first, {.left = 600 + c.indent, .lines = c.firstLines}).m_lastLineOpen = true;
    Add(c.next, {.lines = c.lines});
    expected += (expected.empty() ? "" : " ") + std::string(c.found);
    TurnTo(page + 2);
  }
  EXPECT_EQ(Analyse(), expected);
}

// The heading is widened to 4000 and lies across both columns. The two texts overlap in height,
// from 840 and from 900, so they stand side by side and get a section that carries the columns.
TEST_F(DocStructure, WhatLiesInColumnsCarriesThem) {
  Add("Water supply", kLarge);
  Last().m_visRect.right = 4000;
  Add("left");
  top = 900;
  Add("right", {.left = 2700, .lines = 8});
  Last().m_visRect.right += 20;
  ASSERT_EQ(Analyse(), "Part[H1:Water Sect[P:left P:right]]");
  const auto& section = static_cast<zqContainer&>(*root->FirstKid()->LastKid());
  int32_t width = 0, gap = 0;
  EXPECT_TRUE(section.NumColumns() == 2 && section.ColumnWidth(1, width) && section.ColumnGap(0, gap));
  // The first column is 1800 wide and the second 1820 after the 20 added above, and the width
  // given is their mean, 1810. The gap runs from 2400 to 2700.
  EXPECT_EQ(width, 1810);
  EXPECT_EQ(gap, 300);
}

// The figure and its caption come between the two halves of a sentence in reading order, and lie
// across both columns. The halves are joined in the section of columns, and the figure follows
// behind it with its caption still next to it.
TEST_F(DocStructure, ACaptionStaysWithItsFigureAndCutsNoSentence) {
  Add("Water supply", kLarge);
  Last().m_visRect.right = 4000;
  Add("left").m_lastLineOpen = true;
  auto* const figure = zqPlace(std::make_unique<zqFigure>("Figure", true), *root, &zqCSO::Append);
  figure->m_placement = zqPlaceBlock;
  figure->SetRect({top, top + 400, 600, 4400}, zqPathBoth);
  Add("Map", {.lines = 1});
  zqWrap(Last(), "Caption");
  top = 900;
  Add("right", {.left = 2700, .lines = 8}).m_area = 2;
  EXPECT_EQ(Analyse(), "Part[H1:Water Sect[P:leftright[ParagraphSpan ParagraphSpan]] Figure Caption[P:Map]]");
}

// On the other one, a text of its own stands between.
TEST_F(DocStructure, ASentenceGoesOnBehindPagesOfPictures) {
  // Wrapped into a caption, the line on the middle page belongs to the picture and the sentence
  // goes on over that page. As a plain paragraph it is a text that ends with a full stop, and the
  // sentence before it is not carried on.
  for (const bool isText : {false, true}) {
    Add("The boats of the old harbour").m_lastLineFull = false;
    TurnTo(page + 1);
    zqPlace(std::make_unique<zqFigure>("Figure", true), *root, &zqCSO::Append)
        ->SetRect({top, top + 900, 600, 2400}, zqPathBoth);
    Add("Wells.", {.lines = 1});
    if (!isText) zqWrap(Last(), "Caption");
    TurnTo(page + 1);
    Add("left");
    TurnTo(page + 2);
  }
  EXPECT_EQ(Analyse(),
            "P:The[ParagraphSpan ParagraphSpan] Figure Caption[P:Wells] P:The Figure P:Wells P:left");
}

// The second part is alone in its section. When its content moves into the first paragraph the
// section has nothing left and has to go as well. Its text is empty, so that the shown word stays
// "open".
TEST_F(DocStructure, JoiningLeavesNoEmptyContainer) {
  Add("open").m_lastLineOpen = true;
  TurnTo(1);
  Add("");
  zqWrap(Last(), "Sect");
  EXPECT_EQ(Analyse(), "P:open[ParagraphSpan ParagraphSpan]");
}

// The line was marked as one that runs through the pages and wrapped into a caption, although
// there is no picture. It comes out as a plain paragraph, and no empty caption is left.
TEST_F(DocStructure, ARunningFootLeavesNoEmptyCaption) {
  Add("text");
  Add("Harbour office");
  Last().m_convertArtifact = std::make_unique<zqConvertArtifact>();
  zqWrap(Last(), "Caption");
  EXPECT_EQ(Analyse(), "P:text P:Harbour");
}

TEST_F(DocStructure, FootnotesAreReadBehindTheTextOfTheirPage) {
  // A note is a paragraph that holds a Note container. On its page it is told after the text,
  // where it would cut a sentence that goes on.
  const auto addNote = [this] {
    Add("note");
    Put("Note", Last());
  };
  Add("Water supply", kLarge);
  Add("ends");
  addNote();
  TurnTo(1);
  Add("open").m_lastLineOpen = true;
  addNote();
  addNote();
  TurnTo(2);
  Add("rest");
  Add("left").m_lastLineOpen = true;
  addNote();
  Add("right", {.left = 2700}).m_area = 2;
  // The sentence that goes from page 1 to 2 is put together first, and the two notes of page 1
  // follow it. On the last page the note goes behind the second column although it was added
  // before it.
  EXPECT_EQ(
      Analyse(),
      "Part[H1:Water P:ends P:note[Note] P:openrest[ParagraphSpan ParagraphSpan] P:note[Note] P:note[Note] "
      "P:leftright[ParagraphSpan ParagraphSpan] P:note[Note]]");
}

// The marks in the text tell which section a note belongs to: notes 1 and 2 go to the end of the
// first, note 3 into the second. Labels begin again on the next page, so a note is matched with
// the marks of its own page.
TEST_F(DocStructure, FootnotesFollowTheirSectionOnTheirPage) {
  const auto addText = [this](const char* text, const char* label) {
    Add(text);
    AddMark("FootNoteRefData", label);
  };
  const auto addNote = [this](const char* label) {
    Add(label);
    Put("Note", Last());
    AddMark("FootNoteDefData", label);
  };
  Add("Water supply", kLarge);
  addText("flows", "1");
  addText("stops", "2");
  Add("ends");
  Add("Trade", kLarge);
  addText("sells", "3");
  for (const char* label : {"1", "2", "3"}) addNote(label);
  TurnTo(1);
  addText("buys", "1");
  Add("closes");
  addNote("1");
  EXPECT_EQ(Analyse(),
            "Part[H1:Water P:flows P:stops P:ends P:1[Note] P:2[Note]] "
            "Part[H1:Trade P:sells P:3[Note] P:buys P:closes P:1[Note]]");
}

// The marks of two notes may be read as one number, and the last line of a note as a paragraph.
TEST_F(DocStructure, FootnotesKeepTheirTurnThoughAMarkIsNotFound) {
  const auto addNote = [this](const char* label) {
    Add(label);
    Put("Note", Last());
    AddMark("FootNoteDefData", label);
  };
  Add("Trade", kLarge);
  for (const char* label : {"1", "23", "4"}) {
    Add("sells");
    AddMark("FootNoteRefData", label);
  }
  Add("ends");
  addNote("1");
  Add("rest");
  for (const char* label : {"2", "3", "4"}) addNote(label);
  TurnTo(1);
  Add("closes");
  EXPECT_EQ(Analyse(),
            "Part[H1:Trade P:sells P:sells P:sells P:ends P:1[Note] P:rest P:2[Note] P:3[Note] P:4[Note] "
            "P:closes]");
}

// The notes begin with numbers like items and were taken for such by the page, hence the container
// for an item's text inside them, which must go while the link it holds stays. The list goes on
// across them with 3. and they are told behind it.
TEST_F(DocStructure, FootnotesAreNoItemsAndStayOutOfLists) {
  Add("1. one", kItem);
  Add("2. two", kItem);
  for (const char* label : {"7", "8"}) {
    Add(label + std::string(". note"), kItem);
    Last().SetType(zqTextBody, false);
    Put("Link", Put("LI_Title", Put("Note", Last())));
  }
  TurnTo(1);
  Add("3. three", kItem);
  EXPECT_EQ(Analyse(), "L[LI:1. LI:2. LI:3.] P:7.[Note[Link]] P:8.[Note[Link]]");
}

// Text below an item joins what the item already holds: the empty container for its text in the
// first one, and a new one made around the loose span in the second. The label stays outside it.
TEST_F(DocStructure, WhatStandsBelowAnItemGoesOnWithItsText) {
  Add("1. one", kItem);
  Put("LI_Label", Last());
  Put("LI_Title", Last());
  Add("body", {.left = 700});
  Put("Link", Last());
  Add("2. two", kItem);
  Put("LI_Label", Last());
  Put("StyleSpan", Last());
  Add("body", {.left = 700});
  Add("3. three", kItem);
  EXPECT_EQ(Analyse(),
            "L[LI:1.[LI_Label LI_Title[P:body[Link]]] LI:2.[LI_Label LI_Title[StyleSpan P:body]] LI:3.]");
}

// One item makes a list if a bullet sign begins it, since that stands for nothing else. A number
// alone could count many things, and the line is a paragraph.
TEST_F(DocStructure, OnlyABulletMakesALoneItem) {
  Add("\x95 alone", kItem).m_unicode = L"\u2022 alone";
  Add("text");
  Add("1. Water", kItem);
  Add("text");
  EXPECT_EQ(Analyse(), "L[LI:\x95] P:text P:1. P:text");
}

// The first two lines make a list with strokes, so a lone line with a stroke later on counts as an
// item as well. The letter o has no such example in the document. The checks look for parts of the
// tree, as the rest is not at issue here.
TEST_F(DocStructure, AStrokeMakesALoneItemWhereTheDocumentListsWithIt) {
  for (const char* text : {"- one", "- two"}) Add(text, kItem);
  for (const char* text : {"- three", "o four"}) {
    Add("text", kLarge);
    Add(text, kItem);
  }
  const std::string found = Analyse();
  EXPECT_NE(found.find("L[LI:- LI:-]"), found.npos) << found;
  EXPECT_NE(found.find("L[LI:-]"), found.npos) << found;
  EXPECT_NE(found.find("P:o"), found.npos) << found;
}

// Each item has four lines of text further right at 900, and the labels are full-width digits in
// brackets. The first four go into the first item, so that the second counts on; those below the
// last item stay outside the list.
TEST_F(DocStructure, FarEastItemsCountOnBehindText) {
  const auto add = [this](const wchar_t* text, const Style& style) {
    zqPGData& paragraph = Add("x", style);
    paragraph.m_unicode = text;
    paragraph.m_glyphTypes = zqGlyphsFarEast;
  };
  for (const wchar_t* text : {L"\uFF08\uFF11\uFF09\u8D39\u7528", L"\uFF08\uFF12\uFF09\u65C5\u884C"}) {
    add(text, kItem);
    for (int32_t i = 0; i < 4; ++i) add(L"\u8D39\u7528\u65C5\u884C", {.left = 900});
  }
  EXPECT_EQ(Analyse(), "L[LI:x[LI_Title[P:x P:x P:x P:x]] LI:x] P:x P:x P:x P:x");
}

// The bullet would be enough for an item of its own, as shown above, but the line is bold and
// stands above a text like a title. The test asks only that no list appears.
TEST_F(DocStructure, ABoldLineWithABulletAboveItsTextIsNoItem) {
  Add("text");
  Add("\x95 New boats", {.font = "Serif-Bold", .type = zqTextListItem}).m_unicode = L"\u2022 New boats";
  Add("text");
  EXPECT_EQ(Analyse().find("L["), std::string::npos);
}

// The picture between the items becomes part of the first, as the second step counts on behind it.
// The one after the last item has nothing behind it that would keep it in the list.
TEST_F(DocStructure, APictureBetweenTwoStepsKeepsItsPlace) {
  Add("1. open", kItem);
  zqPlace(std::make_unique<zqFigure>("Figure", true), *root, &zqCSO::Append);
  Add("2. close", kItem);
  zqPlace(std::make_unique<zqFigure>("Figure", true), *root, &zqCSO::Append);
  Add("text");
  EXPECT_EQ(Analyse(), "L[LI:1.[LI_Title[Figure]] LI:2.] Figure P:text");
}

// B. with a capital does not count on from c), and C. after the table goes with it as the label of
// a section. Both lines leave the list, though the page had marked them as items.
TEST_F(DocStructure, LetteredSectionsAreNoItems) {
  for (const char* text : {"b) first", "c) second", "B. Models"}) Add(text, kItem);
  Put("Table", *root);
  top += 600;
  Add("C. Results", kItem);
  Add("text");
  EXPECT_EQ(Analyse(), "L[LI:b) LI:c)] P:B. Table P:C. P:text");
}

// The numbered lines are marked as items but have the type of headings, and each has a list of its
// own below. They become parts and not items that would hold the inner lists.
TEST_F(DocStructure, NumbersInTheTypeOfHeadingsCountSections) {
  Add("text");
  for (const char* title : {"1. Travel", "2. Music"}) {
    Add(title, {"Serif-Bold", 14, zqTextListItem});
    for (const char* item : {"* one", "* two"}) Add(item, kInnerItem);
  }
  Add("text");
  EXPECT_EQ(Analyse(), "P:text Part[H1:1. L[LI:* LI:*]] Part[H1:2. L[LI:* LI:*] P:text]");
}

// The item is bold and the line below it plain and further left than an item's text would be. The
// sentence has no stop yet and goes on with a small letter, so it is part of the item.
TEST_F(DocStructure, ASentenceGoesOnBelowItsItemInAnyType) {
  const Style item{"Serif-Bold", 10, zqTextListItem};
  Add("- Bring the papers", item);
  Add("of your children, or ask for new ones at the office.");
  Add("- Show the tickets", item);
  EXPECT_EQ(Analyse(), "L[LI:-[LI_Title[P:of]] LI:-]");
}

// Where both columns begin in the midst of a list. What stands beside a single line is a text of its own.
TEST_F(DocStructure, AnItemGoesOnAtTheTopOfTheNextColumnAsHighAsItBegan) {
  // The two items and the rest stand in three columns that all begin at 600. With three lines the
  // second item fills its column and goes on at the top of the next. With a single line, what
  // stands beside it is a text of its own.
  for (const int32_t lines : {3, 1}) {
    TurnTo(page + 1);
    Add("1. The boats go out to sea", kItem);
    top = 600;
    Add("2. The nets are dried in the wind that comes",
        {.type = zqTextListItem, .left = 2600, .lines = lines});
    Put("LI_Title", Last());
    top = 600;
    Add("down from the hills.", {.left = 4600});
  }
  EXPECT_EQ(Analyse(), "L[LI:1. LI:2.[LI_Title[ParagraphSpan]]] L[LI:1. LI:2.[LI_Title]] P:down");
}

// The titles stand between items that count on from one another. If they were drawn into the items
// as their text they would be lost, so the series must give way.
TEST_F(DocStructure, ATitleBetweenTwoItemsIsNoTextOfTheFirst) {
  for (const char* item : {"1. Old boats", "2. New boats", "3. Fares"}) {
    Add("Lesson", kLarge);
    Add(item, kItem);
  }
  Add("text");
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "111");
}

// The first title has no text of its own because the inner series begins right below it. All lines
// are marked as items in one style, and only the order of labels shows that A. and B. lie within
// 1.
TEST_F(DocStructure, AnOuterSeriesHeadsTheTitlesOfTheInnerOne) {
  for (const char* title : {"1. Boats", "A. Old boats", "B. New boats", "2. Nets", "3. Fares"}) {
    Add(title, kItem);
    if (*title != '1') Add("text");
  }
  Analyse();
  EXPECT_EQ(HeadingLevelsFound(), "12211");
}

// Room of 800 units below each question might end a list. The letters count on, so it is one.
TEST_F(DocStructure, ThereMayBeRoomForAnAnswerBelowAQuestion) {
  for (const char* text : {"A. Where?", "B. When?", "C. Who?"}) {
    Add(text, kItem);
    top += 800;
  }
  EXPECT_EQ(Analyse(), "L[LI:A. LI:B. LI:C.]");
}

// The first item of the new page begins with all the words of the last one before it. That must
// not be taken for a line repeated on the page, and the four are one list.
TEST_F(DocStructure, AnItemMayBeginAsTheLastOneOfThePageBefore) {
  for (const char* text : {"* Close the lock", "* Ring the bell"}) Add(text, kItem);
  TurnTo(1);
  for (const char* text : {"* Ring the bell twice more", "* Sign the list"}) Add(text, kItem);
  EXPECT_EQ(Analyse(), "L[LI:* LI:* LI:* LI:*]");
}

// The same remark with a star stands below a table on each page. As a list they would draw the
// tables in between into their items, which would show as a table that closes a bracket.
TEST_F(DocStructure, ANoteBelowTheTableOfEachPageMakesNoList) {
  for (const char* note : {"* not yet audited", "* not yet audited", "* not yet audited. ** changed since"}) {
    Put("Table", *root);
    Add(note, kItem);
    TurnTo(page + 1);
  }
  const std::string found = Analyse();
  EXPECT_EQ(found.find("Table"), 0U) << found;
  EXPECT_EQ(found.find("Table]"), std::string::npos) << found;
}

// Items with stars begin on both slides, and a label at the foot of the first one stands between
// them. The list must end with its slide, and the foot, smaller than the items, is no item that
// follows.
TEST_F(DocStructure, ASlideEndsTheListOfTheOneBefore) {
  constexpr Style kTitle{"Serif", 14, zqTextBody, 500}, kFoot{"Sans", 6, zqTextListItem};
  for (const char* title : {"Wells", "Roads"}) {
    Add(title, kTitle);
    top += 600;
    for (const char* item : {"* one", "* two"}) Add(item, kItem);
    top += 600;
    Add("A. Keeper", kFoot);
    TurnTo(page + 1);
  }
  Add("end", {});
  EXPECT_EQ(Analyse(), "Part[H1:Wells L[LI:* LI:*] P:A.] Part[H1:Roads L[LI:* LI:*] P:A. P:end]");
}

TEST_F(DocStructure, ItemsThatGoOnInTheNextColumnGetAListToo) {
  Add("1. one", kItem);
  Add("2. two", kItem);
  for (const char* text : {"3. three", "4. four"}) Add(text, {.type = zqTextListItem, .left = 640});
  // Only the rectangles of the last two paragraphs are moved, after the records were made, so
  // these say the same column and the tree another. The items count on but lie elsewhere, and they
  // get a list of their own.
  for (zqCSO* item : {root->LastKid(), root->LastKid()->Prev()}) item->m_visRect.Offset(2000, 0);
  EXPECT_EQ(Analyse(), "L[LI:1. LI:2.] L[LI:3. LI:4.]");
}

// The second item is as wide as the page and the first is not, which looks like columns under a
// wide line. A list takes no section of columns inside it, and neither does the line that runs
// through the pages at the end.
TEST_F(DocStructure, ColumnsMakeNoSectionInAListNorOneOfRunningText) {
  Add("Water supply", kLarge);
  Last().m_visRect.right = 4000;
  Add("left");
  top = 900;
  Add("right", {.left = 2700, .lines = 8});
  Add("1. narrow", kItem);
  Add("2. wide", kItem);
  Last().m_visRect.right = 4000;
  Add("foot", {});
  Last().m_convertArtifact = std::make_unique<zqConvertArtifact>();
  EXPECT_EQ(Analyse(), "Part[H1:Water Sect[P:left P:right] L[LI:1. LI:2.] P:foot]");
}

// Left margins of three paragraphs, how many classes the document has already, and the margins and
// names that must come out.
struct ClassCase {
  std::array<float, 3> margins;
  int32_t earlierClasses;
  const char* result;
};
class ClassMaps : public DocStructure, public testing::WithParamInterface<ClassCase> {};

// Each paragraph is compared with the mean of the class so far. 300 and 312 make 306, and 330 is
// 24 away from that, though only 18 from the last. In the other order 330 and 312, also 18 apart,
// make 321, and 300 is 21 away. So the order matters.
TEST_P(ClassMaps, AClassIsItsMeanSoFar) {
  // Names count on from the classes made before: with none the first is CM1, with one it is CM2.
  // Paragraphs without a class show their margin alone.
  session->m_doc.m_nextClassMap = GetParam().earlierClasses;
  for (const float margin : GetParam().margins) {
    Add("text").m_placement.m_leftMargin = margin;
    Last().m_leftMargin = margin;
  }
  ASSERT_TRUE(zqFindClassMaps(0, 0).Process(root.get()) && zqCreateClassMaps(0, 0).Process(root.get()));
  std::ostringstream result;
  for (zqCSO* kid : zqAllKids(*root)) {
    const auto& paragraph = static_cast<zqParagraph&>(*kid);
    result << paragraph.m_leftMargin << (paragraph.ClassMapName(0) ? paragraph.ClassMapName(0) : "") << ' ';
  }
  EXPECT_EQ(result.str(), GetParam().result);
}

INSTANTIATE_TEST_SUITE_P(All, ClassMaps,
                         testing::Values(ClassCase{{300, 312, 330}, 0, "306CM1 306CM1 330 "},
                                         ClassCase{{330, 312, 300}, 1, "321CM2 321CM2 300 "}));

// German has the longest single text with 5 lines, but the English ones have 3 and 4, together 7,
// and lines are what counts. Paragraphs in the language of the document lose their own mark, while
// the German one keeps it.
TEST_F(DocStructure, TheLanguageOfMostLinesIsTheDocuments) {
  const struct {
    const char *text, *language;
    int lines;
  } texts[] = {{"Das Amt und der Hafen", "de-DE", 5}, {"text", "en-US", 3}, {"text", "en-US", 4}};
  for (const auto& text : texts) {
    Add(text.text, {.lines = text.lines});
    Last().SetLangStr(text.language, false);
  }
  ASSERT_TRUE(zqFindDocLanguage(0, 0).Process(root.get()));
  EXPECT_STREQ(session->m_doc.m_language, "en-US");
  zqTmpStr<char> own;
  EXPECT_FALSE(Last().GetLangStr(own));
  EXPECT_TRUE(static_cast<zqParagraph*>(root->FirstKid())->GetLangStr(own));
}

// Three long paragraphs have no language and one short one says English, which is not enough to
// name the document. A second one is. The pass runs twice on the same tree, so it has to bear its
// own earlier result.
TEST_F(DocStructure, OneEnglishLineMakesNoEnglishDocument) {
  Add("Jaarverslag", {.lines = 9});
  Add("2021", {.lines = 9});
  Add("H. Lee", {.lines = 9});
  Add("text", {.lines = 2});
  Last().SetLangStr("en", false);
  ASSERT_TRUE(zqFindDocLanguage(0, 0).Process(root.get()));
  EXPECT_STREQ(session->m_doc.m_language, "");
  Add("text", {.lines = 2});
  Last().SetLangStr("en", false);
  ASSERT_TRUE(zqFindDocLanguage(0, 0).Process(root.get()));
  EXPECT_STREQ(session->m_doc.m_language, "en");  // numbers and names have no vote
}

// The language that an ordinary paragraph claims, the words found in the rest of the document, and
// the language that must come out. Empty means that none is named.
struct ProseCase {
  const char *prose, *others, *expected;
};
class Prose : public DocStructure, public testing::WithParamInterface<ProseCase> {};

/// Lists, code and names hide it, but have its commonest words among them.
TEST_P(Prose, TellsTheLanguageOfItsDocument) {
  std::string text = GetParam().others;
  // Adds 200 words that are in no language, so that the common words are few among many. Their
  // number has to count and not their share.
  for (int i = 0; i < 200; ++i) text += std::string(" call") + char('a' + i % 26) + "fetch";
  Add("", {.lines = 40}).m_unicode = FromUTF8(text.c_str());
  Add("text", {.lines = 4});
  Last().SetLangStr(GetParam().prose, false);
  ASSERT_TRUE(zqFindDocLanguage(0, 0).Process(root.get()));
  EXPECT_STREQ(session->m_doc.m_language, GetParam().expected);
}
// Ten common Dutch words confirm a paragraph that claims Dutch; four are too few, and ten do not
// help if the paragraph claims English. With no claim at all, fourteen of them are enough on their
// own.
INSTANTIATE_TEST_SUITE_P(Documents, Prose,
                         testing::Values(ProseCase{"nl", "de het een van en in dat is op te", "nl"},
                                         ProseCase{"nl", "de het een van", ""},
                                         ProseCase{"en", "de het een van en in dat is op te", ""},
                                         ProseCase{"", "de het een van en in dat is op te zijn met voor niet",
                                                   "nl"}));

// The language that the file names, a text with the one it was found to have, a title, and what
// both paragraphs must be heard as, each followed by a space. The title gets no language of its
// own beforehand.
struct LanguageCase {
  const char *named, *text, *own, *title, *expected;
  int lines = 1;  ///< of titles
};
class HeardLanguage : public DocStructure, public testing::WithParamInterface<LanguageCase> {};

/// The file often names the language of the program in which it was typed.
TEST_P(HeardLanguage, IsThatOfTheText) {
  const LanguageCase& c = GetParam();
  Add("", {.lines = 5}).m_unicode = FromUTF8(c.text);
  Last().SetLangStr(c.own, false);
  Add("", {.lines = c.lines}).m_unicode = FromUTF8(c.title);
  session->m_doc.m_language = c.named;
  ASSERT_TRUE(zqFindDocLanguage(0, 0).Process(root.get()));
  std::string heard;
  for (const zqCSO* paragraph = root->FirstKid(); paragraph != nullptr; paragraph = paragraph->Next()) {
    zqTmpStr<char> own;
    // A paragraph without a language of its own takes that of the document, so the result does not
    // depend on where the language was written down.
    if (!static_cast<const zqParagraph*>(paragraph)->GetLangStr(own)) own = session->m_doc.m_language;
    (heard += static_cast<const char*>(own)) += ' ';
  }
  EXPECT_EQ(heard, c.expected);
}
// The text wins over what the file names, but a name that fits it keeps its region and its
// spelling. Script alone settles Arabic or Russian if no letter speaks for a neighbour; one
// Serbian letter in the title leaves both paragraphs open. Titles follow their text, even where
// they have twenty lines and the text five. If the language named cannot be checked, the title
// keeps it.
INSTANTIATE_TEST_SUITE_P(Documents, HeardLanguage,
                         testing::Values(LanguageCase{"it-IT", "text", "en", "INTRODUCTION", "en en "},
                                         LanguageCase{"en-GB", "text", "en", "INTRODUCTION", "en-GB en-GB "},
                                         LanguageCase{"EN-US", "text", "en", "INTRODUCTION", "EN-US EN-US "},
                                         LanguageCase{"en-US", "الخدمة المدنية", "", "نظام", "ar ar "},
                                         LanguageCase{"en-US", "نظام الخدمة", "fa", "نظام", "fa fa "},
                                         LanguageCase{"ja-JP", "平成三十年度事業報告書", "", "INDEX",
                                                      "ja-JP ja-JP "},
                                         LanguageCase{"", "Годовой отчёт", "", "ВВЕДЕНИЕ", "ru ru "},
                                         LanguageCase{"", "Пломба", "", "ПОЉЕ", "  "},
                                         LanguageCase{"", "Вађење зуба", "sr", "ЦЕНЕ", "sr sr "},
                                         LanguageCase{"", "Aastaaruanne", "", "Годовые итоги", " ru "},
                                         LanguageCase{"", "Залите на музея", "bg", "Цена", "bg bg ", 20},
                                         LanguageCase{"", "यह सड़क की है", "hi", "मूल्य", "hi hi ", 20},
                                         // Nobody here would know Estonian text from any other.
                                         LanguageCase{"et-EE", "The text", "en", "EESSÕNA", "en et-EE "}));

/// A few words are in the dictionary of a neighbour, too, and prove no change of language.
TEST_F(DocStructure, AShortTextIsInTheLanguageOfTheOthersUnlessItsWordsTellAnother) {
  // The long French text sets the language of the document. The short ones after it each claim
  // another, and an empty expectation means that the claim was dropped and the paragraph follows
  // the document.
  Add("Le conseil donne un avis sur les comptes et sur la quote", {.lines = 9});
  Last().SetLangStr("fr", false);
  const struct {
    const char *text, *taken, *expected;
  } cases[] = {
      {"Solution", "en", ""},
      {"Note aux clubs", "en", ""},
      {"Observation de la population", "en", ""},
      {"Assemblea de socis", "ca", ""},
      {"The end of it", "en", "en"},
      {"Real Estate Company", "en", "en"},
      {"Годовой отчёт", "ru", "ru"},
  };
  for (const auto& c : cases) {
    Add(c.text, {.lines = 1});
    Last().SetLangStr(c.taken, false);
  }
  ASSERT_TRUE(zqFindDocLanguage(0, 0).Process(root.get()));
  const zqCSO* paragraph = root->FirstKid();
  for (const auto& c : cases) {
    // The first paragraph is the long French one, so the step forward comes before the reading.
    // Without a language of its own a paragraph leaves the string empty, which is what the dropped
    // ones are compared with.
    paragraph = paragraph->Next();
    zqTmpStr<char> own;
    static_cast<const zqParagraph*>(paragraph)->GetLangStr(own);
    EXPECT_STREQ(own, c.expected) << c.text;
  }
}

}  // namespace
