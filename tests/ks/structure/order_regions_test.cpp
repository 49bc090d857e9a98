/*
 * Describes small pages as text, files their blocks as records of region finding and checks the
 * order in which zqOrderRegions leaves them. A test calls Start, then Region, Figure or Add for
 * the blocks, then Order, which runs the source and reads the kids of the root; where several
 * pages follow each other, TearDown comes before the next Start. The records travel in keeper
 * lists of page scope, which have to be gone after the run. Texts are joined by one space, so two
 * spaces in an expected string mean that a text ended in a space of its own before the next kid.
 */
#include "ks/structure/order/order_regions.h"

#include <gtest/gtest.h>

#include <optional>
#include <span>
#include <sstream>

#include "foundation/list.h"
#include "ks/regions/graphics/graphic_element.h"
#include "ks/regions/region_candidate.h"
#include "model/region.h"
#include "run/session.h"
#include "tests/model/page_text.h"

/// Blocks as region finding hands them over, with what it has found out about them.
class OrderRegionsTest : public testing::Test {
 protected:
  // Frees the keepers of the page that is current, so tests that build several pages call it
  // themselves before Start replaces that page. The page stays in place afterwards, and the call
  // by the test framework at the end then works on the same session once more. Before the first
  // Start there is no page, hence the condition.
  void TearDown() override {
    if (page) page->session->m_process.m_keeper.FreeAll(zqKeeperPage | zqKeeperDoc);
  }

  // The old source is destroyed before its page is replaced, and the new one is made when the new
  // page is there, so no source is used with a page it was not made for. The count in m_next runs
  // on from page to page.
  void Start(const std::string& text) {
    source.reset();
    page.emplace(text);
    source.emplace(0u, 0u);
  }

  // Looks the block up by its @ name and files a record for it in the named list, which then owns
  // it. The reference lets a test set more fields, such as lineCount, but only until Order, since
  // the run does away with the lists. A column of -1 stands for a block without a column number;
  // headerFooter is -1 for what was taken for a running head, 1 for a foot and 0 for neither.
  zqRegCandidate& Add(const char* keeper, const char* name, int32_t column = -1, int32_t headerFooter = 0) {
    auto* candidate = new zqRegCandidate;
    candidate->cso = (*page)[name];
    candidate->columnNumb = column;
    candidate->headerFooter = headerFooter;
    candidate->number = m_next++;
    List(keeper).Append(0, nullptr, candidate, zqOwned);
    return *candidate;
  }
  zqRegCandidate& Region(const char* name, int32_t column = -1, int32_t headerFooter = 0) {
    return Add("InternRegList", name, column, headerFooter);
  }
  // Figures have a list of their own but share the count with the regions, so an id given here is
  // not also the number of a region.
  zqGraphicElem& Figure(const char* name) {
    auto* figure = new zqGraphicElem;
    figure->figureCso = (*page)[name];
    figure->id = m_next++;
    List("InternFigList").Append(0, nullptr, figure, zqOwned);
    return *figure;
  }

  /// The texts of the page in their order; runs the source first.
  std::string Order() {
    // The lists are asked for after the run, so a source that leaves its records behind fails
    // whatever the order is. Only direct kids of the root are read: lines still in one region come
    // out as one text, and a region that was parted shows up as several.
    EXPECT_TRUE(source->Process(page->root.get()));
    for (const char* name : {"InternRegList", "InternTblList", "InternFigList"})
      EXPECT_EQ(source->GetKeeper(zqKeeperPage, name), nullptr) << name;
    std::string order;
    for (const zqCSO* kid = page->root->FirstKid(); kid != nullptr; kid = kid->Next()) {
      zqTmpStr<char> text;
      kid->GetTextString(text);
      order += (order.empty() ? "" : " ") +
               (kid->IsOfType(zqTypeFigure) ? std::string("Figure") : std::string(text + 0));
    }
    return order;
  }

  std::optional<TestPage> page;
  // Members are destroyed in reverse order, so the source, declared second, goes before the page.
  std::optional<zqOrderRegions> source;

 private:
  // A list is made when the first record for it comes, so a test without figures hands over no
  // figure list at all rather than an empty one.
  zqList& List(const char* keeper) {
    auto* list = static_cast<zqList*>(source->GetKeeper(zqKeeperPage, keeper));
    if (list == nullptr) source->NewKeeperList(zqKeeperPage, keeper, list);
    return *list;
  }
  int32_t m_next = 0;
};

namespace {

// A page with everything that decides the order: a title over two columns of two blocks, and a foot.
struct Block {
  const char* name;
  // Given as top, bottom, left, right: T below reaches from y300 to y400 and from x600 to x4500.
  zqRect rect;
  int32_t column, headerFooter;
};
constexpr const char* kReadingOrder = "T L1 L2 R1 R2 F";
const Block kBlocks[] = {{"R2", {2100, 6000, 2700, 4500}, 1, 0}, {"R1", {500, 2000, 2700, 4500}, 1, 0},
                         {"F", {6200, 6300, 2400, 2700}, -1, 1}, {"L2", {3100, 6000, 600, 2400}, 0, 0},
                         {"L1", {500, 3000, 600, 2400}, 0, 0},   {"T", {300, 400, 600, 4500}, -1, 0}};

/// The same page, turned and mirrored for text of this direction.
std::string PageInMode(std::span<const Block> blocks, int32_t mode) {
  const zqRect size(0, 6600, 0, 5100);
  std::ostringstream text;
  text << "Page\n";
  for (const Block& b : blocks) {
    // Starts from the page as it lies in mode 0 and changes it in three steps, each of which can
    // be on or off; the eight modes give eight different combinations. For L1 at y500..3000
    // x600..2400, mode 1 first mirrors the width, 5100 - 2400 = 2700 and 5100 - 600 = 4500, and
    // then swaps the axes, which gives y2700..4500 x500..3000.
    zqRect r = b.rect;
    const bool lines_down = mode % 2 == 1;
    const bool from_end = mode == 1 || mode == 2 || mode == 4 || mode == 7;
    const bool blocks_back = mode == 2 || mode == 3 || mode == 6 || mode == 7;
    if (from_end) r = {r.top, r.bottom, size.right - r.right, size.right - r.left};
    // Mirroring exchanges the two edges, so the old bottom becomes the new top: T at y300..400
    // comes to y6200..6300, and top stays smaller than bottom.
    if (blocks_back) r = {size.bottom - r.bottom, size.bottom - r.top, r.left, r.right};
    // Comes last, because the two steps above measure against a size that has not been turned.
    if (lines_down) r = {r.left, r.right, r.top, r.bottom};
    text << "  Region \"" << b.name << "\" y" << r.top << ".." << r.bottom << " x" << r.left << ".."
         << r.right << " @" << b.name << "\n";
  }
  return text.str();
}

// The first column begins a little lower than the second, as it does under a heading with space above.
const Block kUnevenColumns[] = {{"R", {500, 6000, 2700, 4500}, 1, 0}, {"L", {700, 6000, 600, 2400}, 0, 0}};
// The same of two blocks that nobody has taken for columns.
const Block kUnevenBlocks[] = {{"R", {2000, 3000, 2700, 4500}, -1, 0}, {"L", {2200, 4000, 600, 2400}, -1, 0}};
// A short first column that begins lower than the second. A tolerance measured on the sheet, not as the text
// is read, puts R1 first where lines run down and follow each other to the right.
const Block kShortLowColumn[] = {{"L", {700, 1700, 600, 2400}, 0, 0},
                                 {"R1", {500, 2000, 2700, 4500}, 1, 0},
                                 {"R2", {2100, 3100, 2700, 4500}, 2, 0}};
// Row labels at the left of a table became one block with the text below it.
const Block kAroundATable[] = {{"Around", {2200, 3600, 400, 4100}, -1, 0},
                               {"Table", {1700, 3300, 600, 4700}, -1, 0}};

// Each page runs in all eight modes and has to come out in the same order. A plain sort by the
// upper edge would not do: in the uneven pages the right block begins at 500 or 2000 and the left
// one at 700 or 2200, and R1 begins 200 above the short first column. In the last page the two
// blocks overlap, and the one that begins earlier, at 1700 against 2200, goes first although the
// other reaches further left.
TEST_F(OrderRegionsTest, ColumnsAreReadInTurnInEveryDirection) {
  using Case = std::pair<std::span<const Block>, const char*>;
  for (const auto& [blocks, order] :
       {Case(kBlocks, kReadingOrder), Case(kUnevenColumns, "L R"), Case(kUnevenBlocks, "L R"),
        Case(kShortLowColumn, "L R1 R2"), Case(kAroundATable, "Table Around")}) {
    for (int32_t mode = 0; mode < 8; ++mode) {
      SCOPED_TRACE(mode);
      Start(PageInMode(blocks, mode));
      for (const Block& b : blocks) {
        Region(b.name, b.column, b.headerFooter);
        (*page)[b.name]->SetWritingMode(static_cast<zqWritingMode>(mode), false);
      }
      EXPECT_EQ(Order(), order);
      TearDown();
    }
  }
}

// Two articles over three columns. White runs all the way beside the third one, so it has one number.
const Block kArticles[] = {{"H1", {400, 600, 600, 2600}, 0, 0},   {"A1", {700, 3000, 600, 1800}, 1, 0},
                           {"H2", {3200, 3400, 600, 2600}, 2, 0}, {"B1", {3500, 6000, 600, 1800}, 3, 0},
                           {"A2", {700, 3000, 2000, 3200}, 4, 0}, {"B2", {3500, 6000, 2000, 3200}, 5, 0},
                           {"A3", {700, 3000, 3400, 4600}, 6, 0}, {"B3", {3500, 6000, 3400, 4600}, 6, 0},
                           {"F", {6200, 6300, 2400, 2700}, -1, 1}};
// The same beside a column that runs on past the second headline.
const Block kArticlesBesideAColumn[] = {
    {"S", {400, 6000, 300, 900}, 0, 0},     {"H1", {400, 600, 1200, 4400}, 1, 0},
    {"A1", {700, 3000, 1200, 2700}, 2, 0},  {"H2", {3200, 3400, 1800, 4000}, 3, 0},
    {"B1", {3500, 6000, 1200, 2700}, 4, 0}, {"B2", {3500, 6000, 3000, 4500}, 5, 0},
    {"A2", {700, 3000, 3000, 4500}, 6, 0}};

// The column numbers alone would read the left column to its foot, H1 A1 H2 B1, before A2. A
// headline that reaches over several columns, as H2 at x600..2600 does over those at x600 and
// x2000, ends them instead. What stands above it is read first, the third column included, though
// H2 does not reach that one. In the second page S runs down to 6000 beside both articles and
// stays whole at the front.
TEST_F(OrderRegionsTest, AHeadlineOverSeveralColumnsDividesThem) {
  using Case = std::pair<std::span<const Block>, const char*>;
  for (const auto& [blocks, order] :
       {Case(kArticles, "H1 A1 A2 A3 H2 B1 B2 B3 F"), Case(kArticlesBesideAColumn, "S H1 A1 A2 H2 B1 B2")}) {
    for (int32_t mode = 0; mode < 8; ++mode) {
      SCOPED_TRACE(mode);
      Start(PageInMode(blocks, mode));
      for (const Block& b : blocks) {
        zqRegCandidate& region = Region(b.name, b.column, b.headerFooter);
        const bool isHeadline = *b.name == 'H';
        // In its record a headline differs from a text by these two values: one line of height 200
        // against twenty lines of height 100.
        region.lineCount = isHeadline ? 1 : 20;
        region.maxFontHeight = isHeadline ? 200 : 100;
        (*page)[b.name]->SetWritingMode(static_cast<zqWritingMode>(mode), false);
      }
      EXPECT_EQ(Order(), order);
      TearDown();
    }
  }
}

TEST_F(OrderRegionsTest, AHeadlineHasNothingOfTheColumnBesideItsOwn) {
  // The region at the top holds two lines, one over the first columns and one over C, and is filed
  // as a running head. endOfHeadline is the right edge of the first line: at 3000 it covers A and
  // B, at 1700 only A. The optional field fills the gap between x3000 and x3400 and makes the two
  // lines one row.
  const auto order = [&](const char* endOfHeadline, const char* field = "") {
    Start(std::string(R"(Page
  Region @top
    TextLine "Our season " y200..500 x600..)") +
          endOfHeadline + R"(
    TextLine "To order: " y300..380 x3400..4400)" +
          field + R"(
  Region "A" y700..4000 x600..1700 @a
  Region "B" y700..4000 x1900..3000 @b
  Region "C" y700..4000 x3400..4400 @c)");
    Region("top", -1, -1);
    int32_t column = 0;
    for (const char* name : {"a", "b", "c"}) Region(name, column++).lineCount = 20;
    const std::string read = Order();
    TearDown();
    return read;
  };
  // Two regions come of one here, and To order moves down to its column. In the two results below,
  // the single space between the lines shows that they stayed in one region.
  EXPECT_EQ(order("3000"), "Our season  A B To order:  C");
  // The row of a form goes on behind its field.
  EXPECT_EQ(order("3000", "\n    Annot y300..380 x3020..3380 kind=TextField"), "Our season To order:  A B C");
  // Over one column, both are the page's head.
  EXPECT_EQ(order("1700"), "Our season To order:  A B C");
}

TEST_F(OrderRegionsTest, ThePanelsOfALeafletAreReadOneAfterTheOther) {
  // The titles of all panels stand in the zone of running heads.
  Start(R"(Page y0..5100 x0..6600
  Region "T1" y200..300 x300..1900 @t1
  Region "T2" y200..300 x2500..4100 @t2
  Region "T3" y200..300 x4700..6300 @t3
  Region "A1" y400..2000 x300..1900 @a1
  Region "A2" y400..4000 x2500..4100 @a2
  Region "A3" y400..3000 x4700..6300 @a3
  Region "B1" y2200..4900 x300..1900 @b1
  Region "B3" y3200..4900 x4700..6300 @b3)");
  // Neither titles nor texts have a column number, so only their places tell the panels apart:
  // x300..1900, x2500..4100 and x4700..6300, with 600 of white between them. Each title has to go
  // to its own panel, although all three are filed as running heads.
  for (const char* name : {"t1", "t2", "t3"}) Region(name, -1, -1);
  for (const char* name : {"a1", "a2", "a3", "b1", "b3"}) Region(name);
  EXPECT_EQ(Order(), "T1 A1 B1 T2 A2 T3 A3 B3");
  TearDown();

  // No leaflet, but three columns below a short title.
  Start(R"(Page y0..5100 x0..6600
  Region "Title" y200..300 x2900..3700 @title
  Region "A" y400..4900 x300..1900 @a
  Region "B" y400..4900 x2500..4100 @b
  Region "C" y400..4900 x4700..6300 @c)");
  for (const char* name : {"title", "a", "b", "c"}) Region(name);
  // The title lies within x2500..4100, the width of B, so reading panel by panel would give A
  // Title B C.
  EXPECT_EQ(Order(), "Title A B C");
}

TEST_F(OrderRegionsTest, PicturesInAPanelOfALeafletAreReadAmongItsTexts) {
  // The texts were columns of the sheet, and the pictures belong to none.
  Start(R"(Page y0..5100 x0..6600
  Region "T1" y200..300 x300..1900 @t1
  Region "T2" y1600..1700 x300..1900 @t2
  Region "A1" y1800..4900 x300..1900 @a1
  Figure y400..1400 x300..1000 @left
  Figure y400..1400 x1200..1900 @right
  Region "A2" y200..4900 x2500..4100 @a2
  Region "A3" y200..4900 x4700..6300 @a3)");
  // T1, T2 and A1 share column 0, while the figures are filed without one and stand in the white
  // of that column between y300 and y1600. The two lie side by side at the same height. The result
  // does not tell which of them came first, only that both stand between T1 and T2.
  for (const char* name : {"t1", "t2", "a1"}) Region(name, 0);
  Region("a2", 1);
  Region("a3", 2);
  Figure("left");
  Figure("right");
  EXPECT_EQ(Order(), "T1 Figure Figure T2 A1 A2 A3");
}

// A card for reference: titles and tables in columns, the first of which began on the page before.
TEST_F(OrderRegionsTest, ColumnsOfTablesAreReadToTheirEnd) {
  // The parameter is the height of the last table. At y2920..4200 both columns end level; at
  // y2920..3200 the right one stops 1000 higher, and the order has to stay the same. Each title
  // belongs between two tables, as T1 at y1030..1090 between A, which ends at 950, and B, which
  // begins at 1120.
  const auto order = [&](const char* lastTable) {
    Start(std::string(R"(Page y0..4500 x0..6600
  Region "T1" y1030..1090 x300..1000 @t1
  Region "T2" y1830..1890 x3500..4200 @t2
  Region "T3" y2830..2890 x3500..4200 @t3
  Table "A " y200..950 x300..3200 @a
  Table "B " y1120..4200 x300..3200 @b
  Table "C " y200..1750 x3500..6300 @c
  Table "D " y1920..2750 x3500..6300 @d
  Table "E " )") +
          lastTable + " x3500..6300 @e");
    Region("t1", 0);
    for (const char* name : {"t2", "t3"}) Region(name, 1);
    // The tables come through their own list and without column numbers, unlike the titles between
    // them. C stands at the head of the second column and is filed as a running head, which must
    // not bring it to the front.
    for (const char* name : {"a", "b", "c", "d", "e"})
      Add("InternTblList", name, -1, std::string_view(name) == "c" ? -1 : 0);
    const std::string read = Order();
    TearDown();
    return read;
  };
  EXPECT_EQ(order("y2920..4200"), "A  T1 B  C  T2 D  T3 E ");
  EXPECT_EQ(order("y2920..3200"), "A  T1 B  C  T2 D  T3 E ");
}

TEST_F(OrderRegionsTest, FacingPagesOnOneSheetAreReadOneAfterTheOther) {
  // The right page begins above the left one, and a region holds lines of both.
  const auto order = [&](const char* numbers) {
    // The sheet is 7200 wide, so its halves meet at x3600. The region on the left holds a line of
    // the right page, and the foot holds the numbers of both, so both regions have to be parted
    // before either page can be read whole. The cases differ in the foot alone: what it says
    // decides whether the sheet is taken for two pages.
    Start(std::string(R"(Page y0..5100 x0..7200
  Region @right
    TextLine "A word of thanks " y500..600 x4000..5500
  Region @left
    TextLine "Welcome " y900..1000 x400..2000
    TextLine "to all " y1200..1300 x400..3200
    TextLine "and to you " y2200..2300 x4000..5500
  Region @foot)") +
          numbers);
    for (const char* name : {"right", "left", "foot"}) Region(name);
    const std::string read = Order();
    TearDown();
    return read;
  };
  // 8 and 9 follow each other at the outer edges, so the left page is read first with its number
  // at its end, although the right one begins higher, at y500 against y900.
  EXPECT_EQ(order(R"(
    TextLine "8 " y4800..4880 x300..360
    TextLine "9" y4800..4880 x6840..6900)"),
            "Welcome to all  8  A word of thanks  and to you  9");
  // Words round the numbers, in pieces, below the middle of each page, and numbers in the same corner of
  // each.
  EXPECT_EQ(order(R"(
    TextLine "Page 9 " y4800..4880 x1500..1750
    TextLine "of 12 " y4800..4880 x1850..2100
    TextLine "Page 10 " y4800..4880 x5100..5350
    TextLine "of 12" y4800..4880 x5450..5700)"),
            "Welcome to all  Page 9 of 12  A word of thanks  and to you  Page 10 of 12");
  // Both numbers stand at the right edge of their page: from x3140 to x6740 is 3600, just the
  // width of one page.
  EXPECT_EQ(order(R"(
    TextLine "8 " y4800..4880 x3140..3200
    TextLine "9" y4800..4880 x6740..6800)"),
            "Welcome to all  8  A word of thanks  and to you  9");
  // The book's name behind one number and before the other.
  EXPECT_EQ(order(R"(
    TextLine "8 Annals " y4800..4880 x300..600
    TextLine "of 2021 " y4800..4880 x640..900
    TextLine "Annals of 2021 9" y4800..4880 x6300..6900)"),
            "Welcome to all  8 Annals of 2021  A word of thanks  and to you  Annals of 2021 9");
  // No numbers of pages: one is missing between them, or more stands beside them.
  EXPECT_EQ(order(R"(
    TextLine "8 " y4800..4880 x300..360
    TextLine "10" y4800..4880 x6840..6900)"),
            "A word of thanks  Welcome to all and to you  8 10");
  // With no page numbers found the regions stay whole: the one that begins at y500 goes first, and
  // the one from y900 keeps its line from the right half.
  EXPECT_EQ(order(R"(
    TextLine "8 " y4800..4880 x300..360
    TextLine "apples " y4800..4880 x700..1400
    TextLine "9" y4800..4880 x6840..6900)"),
            "A word of thanks  Welcome to all and to you  8 apples 9");
  // The numbers follow each other here as well, but the words with them differ, unlike those of
  // Page 9 and Page 10 above.
  EXPECT_EQ(order(R"(
    TextLine "Room 8 " y4800..4880 x300..560
    TextLine "Hall 9" y4800..4880 x6640..6900)"),
            "A word of thanks  Welcome to all and to you  Room 8 Hall 9");
}

TEST_F(OrderRegionsTest, LeafletsOnOneSheetAreReadOneAfterTheOther) {
  // They have no numbers, but the same stands over both. A region holds the feet of both.
  const auto order = [&](const char* second, const char* names) {
    // second is the end of the right leaflet's title, and names is an extra line in the region of
    // the feet. Fridays stands higher than Mondays, at y4300 against y4500, so a sort by height
    // would not put the feet where they belong. The blank line lets the right title begin at y200,
    // above the left one at y300.
    Start(std::string(R"(Page y0..5100 x0..7200
  Region @left
    TextLine "Choirs " y300..400 x400..1200
    TextLine "of the harbour " y500..600 x400..1800
  Region @right
    TextLine " " y200..300 x4000..4030
    TextLine "Choirs " y400..500 x4000..4800
    TextLine ")") +
          second + R"(" y600..700 x4000..5400
  Region "Tenors " y1000..4000 x400..3200 @tenors
  Region "Basses " y1100..3800 x4000..6800 @basses
  Region @feet
    TextLine "Mondays " y4500..4600 x400..1200
    TextLine "Fridays " y4300..4400 x4000..4800
)" + names);
    for (const char* name : {"left", "right", "tenors", "basses", "feet"}) Region(name);
    const std::string read = Order();
    TearDown();
    return read;
  };
  // Three spaces come together before the second Choirs: the end of Mondays, the separator and the
  // blank line that opens the right region.
  EXPECT_EQ(order("of the harbour ", ""),
            "Choirs of the harbour  Tenors  Mondays   Choirs of the harbour  Basses  Fridays ");
  EXPECT_EQ(order("of the town ", ""),
            "Choirs of the harbour   Choirs of the town  Tenors  Basses  Mondays Fridays ");
  // Columns of a table whose rows are named at the left.
  EXPECT_EQ(order("of the harbour ", "    TextLine \"2021 \" y4700..4800 x100..300"),
            "Choirs of the harbour   Choirs of the harbour  Tenors  Basses  Mondays Fridays 2021 ");
}

TEST_F(OrderRegionsTest, NoticesSideBySideAreReadPileByPile) {
  // The first one on the right begins a little higher, and was taken for a running head.
  Start(R"(Page
  Region "R1" y300..800 x2600..4500 @r1
  Region "L1" y310..1600 x400..2400 @l1
  Region "R2" y950..2000 x2600..4500 @r2
  Region "L2" y1750..2900 x400..2400 @l2
  Region "R3" y2150..2900 x2600..4500 @r3
  Region "All" y3050..3600 x400..4500 @all)");
  for (const char* name : {"r1", "l1", "r2", "l2", "r3", "all"}) {
    // R1 begins 10 above L1 and carries the mark of a running head, both of which would put it
    // first. The white between the notices does not run across the page either: on the left it
    // lies at y1600..1750, where R2 reaches from 950 to 2000. All spans both piles and begins
    // below them, so it closes the page.
    const bool first = std::string_view(name) == "r1";
    Region(name, -1, first ? -1 : 0).lineCount = 5;
  }
  EXPECT_EQ(Order(), "L1 L2 R1 R2 R3 All");
}

TEST_F(OrderRegionsTest, TextBelowATitleIsNoRunningHead) {
  // The white below the first text runs across the page, and so does that above the last one.
  Start(R"(Page
  Region "Text" y500..900 x600..4500 @text
  Region "Title" y200..300 x2000..3000 @title
  Region "Remark" y6000..6100 x600..2000 @remark
  Region "Last" y4000..5000 x600..4500 @last
  Region "More" y1200..3000 x600..4500 @more)");
  // Text is filed as a head and Last as a foot. Taken at their word, these marks would bring Text
  // before Title and Last behind Remark; the places, y200 for the title and y6000 for the remark,
  // have to win.
  Region("text", -1, -1);
  Region("last", -1, 1);
  for (const char* name : {"title", "remark", "more"}) Region(name);
  EXPECT_EQ(Order(), "Title Text More Last Remark");
}

// The file draws the columns in turn, and what would cut their sentence later: a box at the head of a column
// or at the foot of one. The title is drawn last, so that the whole page is not read as it is drawn. A note
// in smaller letters stays: the paragraph is put together round it.
TEST_F(OrderRegionsTest, ATitleIsReadBeforeTheDatesInTheMarginBelowIt) {
  struct Case {
    const char *title, *read;
  };
  for (const Case& c : {Case{"x1700..4300 size=28", "The harbour  1899  1901  Begun. Built. "},
                        // The name over one column is read with that.
                        Case{"x1300..2600 size=28", "1899  1901  The harbour Begun. Built. "},
                        // So is what is set like the text.
                        Case{"x1700..4300 size=20", "1899  1901  The harbour Begun. Built. "}}) {
    SCOPED_TRACE(c.title);
    // The title and the two lines of text are one region, and the dates stand level with those
    // lines at the left. In the first case the title is larger than the text and begins at x1700,
    // away from the text's edge at x1300; it is parted from its region and goes before the dates.
    // In the other two cases the region stays whole and comes behind them.
    Start(std::string(R"(Page
  Region @text
    TextLine "The harbour " y300..600 )") +
          c.title + R"(
    TextLine "Begun. " y1000..1200 x1300..5800 size=20
    TextLine "Built. " y1700..1900 x1300..5800 size=20
  Region @first
    TextLine "1899 " y1000..1200 x200..700 size=20
  Region @second
    TextLine "1901 " y1700..1900 x200..700 size=16)");
    for (const char* name : {"text", "first", "second"}) Region(name);
    EXPECT_EQ(Order(), c.read);
    TearDown();
  }

  // Two titles side by side have a text each.
  Start(R"(Page
  Region @first
    TextLine "Soup with corn " y300..600 x300..2800 size=28
  Region @boil
    TextLine "Boil. " y1000..1200 x300..2800 size=20
  Region @second
    TextLine "Bread with salt " y300..600 x3200..5700 size=28
    TextLine "Bake. " y1000..1200 x3200..5700 size=20)");
  // The first column has its title in a region of its own, and the second has title and text in
  // one. Neither may lose its title to the other, so the columns are read in turn.
  for (const char* name : {"first", "boil"}) Region(name, 0);
  Region("second", 1);
  EXPECT_EQ(Order(), "Soup with corn  Boil.  Bread with salt Bake. ");
}

// Each name stands beside the line its text begins with, but names and texts are one region each.
// In the first three pages both have to be parted into matching pieces and read in pairs. Join us,
// larger and above the names, is in their region and still has to come first.
TEST_F(OrderRegionsTest, ShortTextsAreReadBeforeWhatTheyName) {
  struct Case {
    const char *what, *texts, *read;
  };
  // The pages differ in what shows where a text begins. In the first it is the white between
  // paragraphs. In the second the lines follow each other every 125, and only the indent helps:
  // items begin at x1300, their further lines at x1400. In the third it is the reverse, with first
  // lines at x1400, and a line above them belongs to none of the names. In the fourth the lines
  // lie evenly 250 apart without an indent, so nothing is parted and the names stay together.
  constexpr Case kCases[] = {
      {"paragraphs, the title in the region of the names", R"(
    TextLine "Fill in " y1000..1080 x1300..4400 size=10
    TextLine "the form. " y1100..1180 x1300..2400 size=10
    TextLine "Sign it. " y1500..1580 x1300..4400 size=10
    TextLine "Take your " y2000..2080 x1300..4400 size=10
    TextLine "card. " y2100..2180 x1300..2400 size=10)",
       "Join us  Step 1  Fill in the form.  Step 2  Sign it.  Step 3  Take your card. "},
      {"items of a list, none further apart than its lines", R"(
    TextLine "Fill in " y1000..1080 x1300..4400 size=10
    TextLine "your name, " y1125..1205 x1400..2400 size=10
    TextLine "your age, " y1250..1330 x1400..2400 size=10
    TextLine "your street. " y1375..1455 x1400..2400 size=10
    TextLine "Sign it " y1500..1580 x1300..4400 size=10
    TextLine "at home, " y1625..1705 x1400..2400 size=10
    TextLine "or here. " y1750..1830 x1400..2400 size=10
    TextLine "Take your card. " y1875..2080 x1300..4400 size=10)",
       "Join us  Step 1  Fill in your name, your age, your street.  Step 2  Sign it at home, or here.  "
       "Step 3  Take your card. "},
      {"paragraphs with an indent, below the end of one from another page", R"(
    TextLine "and be glad. " y870..950 x1300..2400 size=10
    TextLine "Fill in the form " y1000..1080 x1400..4400 size=10
    TextLine "with your name, your " y1125..1205 x1300..4400 size=10
    TextLine "age and the name " y1250..1330 x1300..4400 size=10
    TextLine "of your street. " y1375..1455 x1300..2400 size=10
    TextLine "Sign it at home " y1500..1580 x1400..4400 size=10
    TextLine "or here, with a pen " y1625..1705 x1300..4400 size=10
    TextLine "that writes in black " y1750..1830 x1300..4400 size=10
    TextLine "or blue. " y1875..1955 x1300..2400 size=10
    TextLine "Take your card. " y2000..2080 x1400..4400 size=10)",
       "Join us  and be glad.  Step 1  Fill in the form with your name, your age and the name of your "
       "street.  Step 2  Sign it at home or here, with a pen that writes in black or blue.  Step 3  Take "
       "your card. "},
      {"a text of its own beside a column", R"(
    TextLine "Our club was " y1000..1080 x1300..4400 size=10
    TextLine "founded by the " y1250..1330 x1300..4400 size=10
    TextLine "river, and it " y1500..1580 x1300..4400 size=10
    TextLine "has never moved " y1750..1830 x1300..4400 size=10
    TextLine "from there. " y2000..2080 x1300..4400 size=10)",
       "Join us Step 1 Step 2 Step 3  Our club was founded by the river, and it has never moved from "
       "there. "}};
  for (const Case& c : kCases) {
    SCOPED_TRACE(c.what);
    Start(std::string(R"(Page
  Region @names
    TextLine "Join us " y600..800 x300..1100 size=20
    TextLine "Step 1 " y1000..1080 x300..700 size=10
    TextLine "Step 2 " y1500..1580 x300..700 size=10
    TextLine "Step 3 " y2000..2080 x300..700 size=10
  Region @texts)") +
          c.texts);
    for (const char* name : {"names", "texts"}) Region(name);
    EXPECT_EQ(Order(), c.read);
    TearDown();
  }
}

TEST_F(OrderRegionsTest, NamesThatRunUpTheEdgeAreReadBeforeTheirParts) {
  const struct {
    int32_t farther;  // stands the second part from the first than its lines from each other
    const char* read;
  } cases[] = {
      {300, "Tessa  Paid Work  Gardener at Lund, since 2015.  School  Grammar school, left in 2006. "},
      {0, "Tessa  Paid Work School  Gardener at Lund, since 2015. Grammar school, left in 2006. "}};
  // The lines of each part are 300 apart. With 300 added the second part begins at y1700, level
  // with the top of School, after a step of 600. With 0 added all four lines are 300 apart, at
  // 800, 1100, 1400 and 1700, and names and texts both stay whole.
  for (const auto& [farther, read] : cases) {
    const auto line = [&](const char* text, int32_t top) {
      return "\n    TextLine \"" + std::string(text) + "\" y" + std::to_string(top) + ".." +
             std::to_string(top + 80) + " x900..4400 size=10";
    };
    // The names run upwards, so the lower word comes first: Paid at y980..1180 is read before Work
    // at y720..920, and the two make one name beside the first part.
    Start(R"(Page
  Region @title
    TextLine "Tessa " y300..500 x1800..3000 size=20
  Region @names
    TextLine "Paid " y980..1180 x400..500 size=12 angle=90
    TextLine "Work " y720..920 x400..500 size=12 angle=90
    TextLine "School " y1700..2000 x400..500 size=12 angle=90
  Region @texts)" +
          line("Gardener at Lund, ", 800) + line("since 2015. ", 1100) +
          line("Grammar school, ", 1400 + farther) + line("left in 2006. ", 1700 + farther));
    for (const char* name : {"title", "names", "texts"}) Region(name);
    EXPECT_EQ(Order(), read);
    TearDown();
  }
}

TEST_F(OrderRegionsTest, NamesUpTheEdgeMayBeLongerThanTheirParts) {
  // What introduces them all is of none, and one region may hold names and texts.
  Start(R"(Page
  Region @title
    TextLine "Camp " y300..500 x400..1200 size=20
  Region @all
    TextLine "Bring boots. " y700..780 x400..4400 size=10
    TextLine "Tents are put up. " y1000..1080 x599..4400 size=10
    TextLine "Supper. " y1160..1240 x599..4400 size=10
    TextLine "Walk. " y1560..1640 x599..4400 size=10
    TextLine "Games. " y1720..1800 x599..4400 size=10
    TextLine "Friday " y960..1260 x500..600 size=12 angle=90
    TextLine "Saturday " y1460..1860 x500..600 size=12 angle=90)");
  // Friday reaches from 960 to 1260 and its lines from 1000 to 1240, Saturday from 1460 to 1860
  // and its lines from 1560 to 1800, so both names begin above and end below what they name. The
  // texts begin at x599 and the names end at x600, an overlap of one that must not count. Bring
  // boots begins further left, at x400, above the first name, and stays in front of it.
  for (const char* name : {"title", "all"}) Region(name);
  EXPECT_EQ(Order(), "Camp  Bring boots.  Friday  Tents are put up. Supper.  Saturday  Walk. Games. ");
}

TEST_F(OrderRegionsTest, NamesMayStandOnArrows) {
  // The arrows are a drawing, and stay one.
  Start(R"(Page
  Figure @arrows
    GraphicRect y950..1130 x280..720 fill=red
    TextLine "1899 " y1000..1080 x300..700 size=10
    GraphicRect y1450..1630 x280..720 fill=red
    TextLine "1901 " y1500..1580 x300..700 size=10
  Region @texts
    TextLine "The harbour " y600..800 x1300..4400 size=20
    TextLine "Begun, " y1000..1080 x1300..4400 size=10
    TextLine "with ten men. " y1100..1180 x1300..2400 size=10
    TextLine "Built. " y1500..1580 x1300..4400 size=10)");
  // The years are kids of the figure, not of a region. They have to be taken out of it and put
  // before their paragraphs, while the figure itself remains and is read at the end.
  Figure("arrows");
  Region("texts");
  EXPECT_EQ(Order(), "The harbour  1899  Begun, with ten men.  1901  Built.  Figure");
}

TEST_F(OrderRegionsTest, ABoxAtTheEndOfAColumnCutsNoSentence) {
  struct Case {
    // box is the place and size of the box, rest the first word of the right column's text, and
    // cuts tells whether the box is expected before that text. The left column ends in the middle
    // of a sentence. A small corn goes on with it, so the box moves behind the text; a capital
    // Corn starts anew, and the box keeps its place. In size 8 against 10 the box stays as well,
    // even though the sentence goes on.
    const char *box, *rest;
    bool cuts;
  };
  for (const Case& c : {Case{"y800..880 x3600..4500 size=10", "corn", false},
                        Case{"y800..880 x3600..4500 size=10", "Corn", true},
                        Case{"y3300..3380 x600..1500 size=10", "corn", false},
                        Case{"y3300..3380 x600..1500 size=8", "corn", true}}) {
    SCOPED_TRACE(std::string(c.box) + " " + c.rest);
    Start(std::string(R"(Page
  Region @left
    TextLine "Boil " y800..880 x600..2400 size=10
    TextLine "and add " y2000..2080 x600..2400 size=10
    TextLine "all but the rest of the " y3000..3080 x600..2400 size=10
  Region @right
    TextLine ")") +
          c.rest + R"( and stir. " y2000..2080 x2700..4500 size=10
  Region @last
    TextLine "Serve. " y3000..3080 x2700..4500 size=10
  Region @box
    TextLine "Time: 0:30 " )" +
          c.box + R"(
  Region @title
    TextLine "Soup " y500..580 x600..4500 size=10)");
    Region("title");
    Region("left", 0);
    // The second character of the place tells the two positions apart: y3300 is at the foot of the
    // left column, y800 at the head of the right one.
    Region("box", c.box[1] == '3' ? 0 : 1);
    for (const char* name : {"right", "last"}) Region(name, 1);
    const std::string rest = std::string(c.rest) + " and stir.  Serve. ", box = "Time: 0:30 ";
    EXPECT_EQ(Order(), "Soup  Boil and add all but the rest of the  " +
                           (c.cuts ? box + " " + rest : rest + " " + box));
    TearDown();
  }
}

TEST_F(OrderRegionsTest, NoColumnGoesOnBelowATitleOfAllOrBelowOtherColumns) {
  struct Case {
    // left and right are the lines of the two columns, box those of a region without a column
    // number. In order, two spaces stand between regions and one between lines of the same region,
    // so it also shows where a column was cut.
    const char *left, *box, *right, *order;
  };
  // Some of these pages have to be cut across both columns, with the upper parts read first; in
  // the others the left column is read to its foot. Method in size 14 at y1250, over lines that
  // begin at y1400 on both sides, cuts the page below the box about the hour, but not where the
  // head of the right column goes on with the sentence. White at one height in both columns, as
  // from y1160 to y1500 in the last page, is not enough.
  for (const Case& c :
       {// The title stands in the middle, and touches the right column only.
        // Part one lies in the right region, at x2330..2670, and the left column ends at x2300. It
        // has to be read before First all the same, which takes a cut through both regions at its
        // height.
        Case{R"(
    TextLine "Use a pen. " y700..760 x600..2100
    TextLine "First " y1600..1660 x600..2300
    TextLine "and second. " y1700..1760 x600..2200)",
             R"(
    TextLine "Name: " y500..560 x600..4400)",
             R"(
    TextLine "Part one. " y1200..1300 x2330..2670
    TextLine "Third " y1600..1660 x2560..4400
    TextLine "and last." y1700..1760 x2560..4300)",
             "Name:  Use a pen.  Part one.  First and second.  Third and last."},
        // The authors stand side by side below the title, each over a column.
        Case{R"(
    TextLine "Ann. " y700..760 x1300..2000
    TextLine "One " y1000..1060 x600..2400
    TextLine "and two. " y1100..1160 x600..2400)",
             R"(
    TextLine "Counting " y500..560 x2200..2900)",
             R"(
    TextLine "Bob. " y700..760 x3100..3800
    TextLine "Three " y1000..1060 x2600..4500
    TextLine "and four." y1100..1160 x2600..4500)",
             "Counting  Ann.  Bob.  One and two.  Three and four."},
        // A box stands beside the text above both columns, and their title at the left.
        Case{R"(
    TextLine "Salt " y1000..1060 x600..2700
    TextLine "and oil. " y1100..1160 x600..1700
    TextLine "Method: " y1700..1760 x600..1100
    TextLine "Heat " y1850..1910 x600..2500
    TextLine "and stir " y1950..2010 x600..2500)",
             R"(
    TextLine "An " y1000..1060 x3900..4400
    TextLine "hour. " y1100..1160 x3900..4400)",
             R"(
    TextLine "until " y1850..1910 x2600..4500
    TextLine "it is done." y1950..2010 x2600..4500)",
             "Salt and oil.  An hour.  Method: Heat and stir  until it is done."},
        // Nothing closes the gutter, but two columns begin level below a title.
        Case{R"(
    TextLine "Salt " y1000..1060 x600..2400 size=10
    TextLine "and oil. " y1100..1160 x600..1700 size=10
    TextLine "Method: " y1250..1320 x600..1100 size=14
    TextLine "Heat " y1400..1460 x600..2400 size=10
    TextLine "and stir " y1500..1560 x600..2400 size=10)",
             R"(
    TextLine "An " y1000..1060 x3900..4400 size=10
    TextLine "hour. " y1100..1160 x3900..4400 size=10)",
             R"(
    TextLine "Until " y1400..1460 x2600..4500 size=10
    TextLine "it is done." y1500..1560 x2600..4500 size=10)",
             "Salt and oil.  An hour.  Method: Heat and stir  Until it is done."},
        // The number of the title may be a line of its own, but not what stands beside both.
        Case{R"(
    TextLine "Salt " y1000..1060 x600..2400 size=10 font=Serif
    TextLine "and oil. " y1100..1160 x600..1700 size=10 font=Serif
    TextLine "2 " y1250..1320 x600..640 size=14 font=Serif
    TextLine "Method: " y1250..1320 x740..1240 size=14 font=Serif
    TextLine "Heat " y1400..1460 x600..2400 size=10 font=Serif
    TextLine "and stir " y1500..1560 x600..2400 size=10 font=Serif)",
             R"(
    TextLine "An " y1000..1060 x3900..4400 size=10 font=Serif
    TextLine "hour. " y1100..1160 x3900..4400 size=10 font=Serif)",
             R"(
    TextLine "Until " y1400..1460 x2600..4500 size=10 font=Serif
    TextLine "it is done." y1500..1560 x2600..4500 size=10 font=Serif)",
             "Salt and oil.  An hour.  2 Method: Heat and stir  Until it is done."},
        Case{R"(
    TextLine "Salt " y1000..1060 x600..2400 size=10 font=Serif
    TextLine "and oil. " y1100..1160 x600..1700 size=10 font=Serif
    TextLine "2 " y1250..1320 x600..640 size=14 font=Serif
    TextLine "Method: " y1250..1320 x740..1240 size=14 font=Serif
    TextLine "Heat " y1400..1460 x600..2400 size=10 font=Serif
    TextLine "and stir " y1500..1560 x600..2400 size=10 font=Serif)",
             R"(
    TextLine "Soup " y500..560 x600..4500 size=10 font=Serif)",
             R"(
    TextLine "An " y1000..1060 x2600..4500 size=10 font=Serif
    TextLine "hour. " y1100..1160 x2600..4400 size=10 font=Serif
    TextLine "3 " y1250..1320 x2600..2640 size=14 font=Serif
    TextLine "Table: " y1250..1320 x2740..3240 size=14 font=Serif
    TextLine "Until " y1400..1460 x2600..4500 size=10 font=Serif
    TextLine "it is done." y1500..1560 x2600..4500 size=10 font=Serif)",
             "Soup  Salt and oil. 2 Method: Heat and stir  An hour. 3 Table: Until it is done."},
        // The same where the sentence goes on at the head of the next column.
        Case{R"(
    TextLine "Salt " y1000..1060 x600..2400 size=10
    TextLine "and oil. " y1100..1160 x600..1700 size=10
    TextLine "Method: " y1250..1320 x600..1100 size=14
    TextLine "Heat " y1400..1460 x600..2400 size=10
    TextLine "and stir " y1500..1560 x600..2400 size=10)",
             R"(
    TextLine "for an " y1000..1060 x2600..4400 size=10
    TextLine "hour. " y1100..1160 x2600..4400 size=10)",
             R"(
    TextLine "Serve " y1400..1460 x2600..4500 size=10
    TextLine "it hot." y1500..1560 x2600..4500 size=10)",
             "Salt and oil. Method: Heat and stir  for an hour.  Serve it hot."},
        // It goes on there from above the titles of what follows.
        Case{R"(
    TextLine "Mix. " y1000..1060 x600..1000 size=10 font=Serif
    TextLine "Heat the oil and add sweet " y1100..1160 x600..2400 size=10 font=Serif
    TextLine "Sauce: " y1260..1330 x600..1100 size=14 font=Serif
    TextLine "Stir " y1400..1460 x600..2400 size=10 font=Serif
    TextLine "one pound of " y1500..1560 x600..2400 size=10 font=Serif)",
             R"(
    TextLine "Supper " y500..560 x600..4500)",
             R"(
    TextLine "corn to it. " y1000..1060 x2600..4400 size=10 font=Serif
    TextLine "Salad: " y1260..1330 x2600..3100 size=14 font=Serif
    TextLine "Wash it." y1400..1460 x2600..4500 size=10 font=Serif)",
             "Supper  Mix. Heat the oil and add sweet  corn to it.  Sauce: Stir one pound of "
             " Salad: Wash it."},
        // What stands at the foot of one column alone ends none.
        Case{R"(
    TextLine "Mix. " y1000..1060 x600..1000 size=10 font=Serif
    TextLine "Heat the oil and add sweet " y1100..1160 x600..2400 size=10 font=Serif
    TextLine "A pan. " y1260..1330 x600..1100 size=14 font=Serif)",
             R"(
    TextLine "Supper " y500..560 x600..4500)",
             R"(
    TextLine "corn to it. " y1000..1060 x2600..4400 size=10 font=Serif
    TextLine "Wash " y1270..1330 x2600..4500 size=10 font=Serif
    TextLine "the salad." y1370..1430 x2600..4500 size=10 font=Serif)",
             "Supper  Mix. Heat the oil and add sweet A pan.  corn to it. Wash the salad."},
        // A number alone ends a sentence, too, whatever begins small beside it.
        Case{R"(
    TextLine "Mix. " y1000..1060 x600..1000 size=10 font=Serif
    TextLine "We had the same soup in " y1100..1160 x600..2400 size=10 font=Serif
    TextLine "1987. " y1220..1280 x600..900 size=10 font=Serif)",
             R"(
    TextLine "Supper " y500..560 x600..4500)",
             R"(
    TextLine "salt " y1000..1060 x2600..2800 size=10 font=Serif
    TextLine "corn" y1100..1160 x2600..2900 size=10 font=Serif)",
             "Supper  Mix. We had the same soup in 1987.  salt corn"},
        // Lines without a letter that reaches below them seem further apart.
        Case{R"(
    TextLine "Mix. " y1000..1060 x600..1000 size=10 font=Serif
    TextLine "It is the soup of Uncle " y1100..1160 x600..2400 size=10 font=Serif
    TextLine "Henry. " y1220..1280 x600..900 size=10 font=Serif)",
             R"(
    TextLine "Supper " y500..560 x600..4500)",
             R"(
    TextLine "Corn is " y880..920 x2600..4400 size=10 font=Serif
    TextLine "a sweet and " y985..1025 x2600..4400 size=10 font=Serif
    TextLine "rather common one." y1090..1130 x2600..4400 size=10 font=Serif)",
             "Supper  Mix. It is the soup of Uncle Henry.  Corn is a sweet "
             "and rather common one."},
        // Nor does a caption, which belongs to the picture in its column.
        Case{R"(
    TextLine "Mix. " y1000..1060 x600..1000 size=10 font=Serif
    TextLine "Heat the oil and add sweet " y1100..1160 x600..2400 size=10 font=Serif
    TextLine "Fig. 1: Pan. " y1260..1330 x600..1100 size=14 font=Serif)",
             R"(
    TextLine "Supper " y500..560 x600..4500)",
             R"(
    TextLine "corn to it. " y1000..1060 x2600..4400 size=10 font=Serif
    TextLine "Wash " y1400..1460 x2600..4500 size=10 font=Serif
    TextLine "it." y1500..1560 x2600..4500 size=10 font=Serif)",
             "Supper  Mix. Heat the oil and add sweet Fig. 1: Pan.  corn to it. Wash it."},
        // By chance white runs across two columns.
        Case{R"(
    TextLine "One " y1000..1060 x600..2400
    TextLine "and two. " y1100..1160 x600..2400
    TextLine "Three " y1500..1560 x600..2400
    TextLine "and four. " y1600..1660 x600..2400)",
             R"(
    TextLine "Counting " y500..560 x600..4500)",
             R"(
    TextLine "Five " y1000..1060 x2600..4500
    TextLine "and six. " y1100..1160 x2600..4500
    TextLine "Seven " y1500..1560 x2600..4500
    TextLine "and eight." y1600..1660 x2600..4500)",
             "Counting  One and two. Three and four.  Five and six. Seven and eight."}}) {
    // Drawn from the last to the first, which says nothing of how they are read.
    Start(std::string("Page\n  Region @right") + c.right + "\n  Region @box" + c.box + "\n  Region @left" +
          c.left);
    Region("left", 0);
    Region("box");
    Region("right", 1);
    EXPECT_EQ(Order(), c.order);
    TearDown();
  }
}

TEST_F(OrderRegionsTest, APictureInTheMarginMakesNoColumn) {
  Start(R"(Page
  Region @left
    TextLine "Eggs " y1000..1060 x800..2400
    TextLine "and salt. " y1100..1160 x800..2400
    TextLine "Method: " y1400..1460 x800..1300
  Region @right
    TextLine "Milk " y1000..1060 x2600..4500
    TextLine "and oil. " y1100..1160 x2600..4500
  Region @below
    TextLine "Stir and bake for an hour." y1550..1610 x800..4500
  Figure @heart
    Graphic y1000..1200 x300..700)");
  // The heart stands at x300..700 beside the first lines of the left column and is filed without a
  // column. Method has nothing beside it at the right and stands just above the line at y1550,
  // which runs under both columns, so it is parted from the left region and read after the right
  // column.
  Region("left", 0);
  Region("right", 1);
  Region("below");
  Figure("heart");
  EXPECT_EQ(Order(), "Figure Eggs and salt.  Milk and oil.  Method:  Stir and bake for an hour.");
}

TEST_F(OrderRegionsTest, StepsAreReadInTheOrderOfTheirNumbers) {
  // Two columns with two steps each, and a picture above the lower ones.
  const auto order = [&](const char* upperLeft, const char* lowerLeft, const char* upperRight,
                         const char* lowerRight) {
    // Four steps in two columns, the upper ones at y500 and the lower ones at y2000. The picture
    // at y1400..1900 is put in column 0 and goes with the lower left step: behind the right
    // column's first step when the numbers lead across, or straight behind the left column's first
    // step when the columns are read in turn.
    Start(std::string("Page\n  Region @left\n    TextLine \"") + upperLeft +
          " \" y500..580 x600..2400\n    TextLine \"" + lowerLeft + R"( " y2000..2080 x600..2400
  Figure y1400..1900 x600..2400 @picture
  Region @right
    TextLine ")" +
          upperRight + " \" y500..580 x2700..4500\n    TextLine \"" + lowerRight +
          " \" y2000..2080 x2700..4500");
    Region("left", 0);
    Region("right", 1);
    Figure("picture").columnNumber = 0;
    const std::string read = Order();
    TearDown();
    return read;
  };
  EXPECT_EQ(order("1. Saw", "3. Glue", "2. Sand", "4. Paint"), "1. Saw  2. Sand  Figure 3. Glue  4. Paint ");
  EXPECT_EQ(order("Step 1", "Step 3", "Step 2", "Step 4"), "Step 1  Step 2  Figure Step 3  Step 4 ");
  // One list goes on from the page before, and another begins.
  EXPECT_EQ(order("3. Glue", "4. Paint", "1. Yew", "2. Ash"), "3. Glue  Figure 4. Paint  1. Yew 2. Ash ");
  // Read across, these numbers would rise as well, 1, 3, 17, 18, but they do not follow one upon
  // the other, so the columns stay whole.
  EXPECT_EQ(order("1. May", "17. May", "3. May", "18. May"), "1. May  Figure 17. May  3. May 18. May ");

  // Contents in two columns, which are one block until their entries are found.
  Start(R"(Page
  Region "Contents " y300..400 x600..4500 @title
  Region @entries
    TextLine "1. Oak " y500..560 x600..2400
    TextLine "3. Elm " y510..570 x2700..4500
    TextLine "2. Ash " y600..660 x600..2400
    TextLine "4. Yew " y610..670 x2700..4500)");
  for (const char* name : {"title", "entries"}) Region(name);
  EXPECT_EQ(Order(), "Contents  1. Oak 3. Elm 2. Ash 4. Yew ");
}

TEST_F(OrderRegionsTest, TheStepThatWasReadLastTakesItsTextWithIt) {
  Start(R"(Page
  Region "Section 1" y1500..1580 x520..1070 @s1
  Region "Section 3" y1500..1580 x2560..3110 @s3
  Region "boats" y1720..2900 x580..2350 @boats
  Region "locks" y1720..2900 x2620..4390 @locks
  Region "Section 2" y3100..3180 x520..1070 @s2
  Region "piers" y3320..3900 x580..2350 @piers
  Region "printed in May" y6950..7000 x2230..2730 @foot)");
  // None of the blocks has a column number. By rows Section 3 would follow Section 1, since both
  // stand at y1500; its number keeps it back until Section 2, at y3100, and the text below that
  // are read. Locks then has to move behind Section 3, and the foot at y6950, far below, stays
  // last.
  for (const char* name : {"s1", "s3", "boats", "locks", "s2", "piers", "foot"}) Region(name);
  EXPECT_EQ(Order(), "Section 1 boats Section 2 piers Section 3 locks printed in May");
  TearDown();

  // What stands below them all belongs to none.
  Start(R"(Page
  Region "Section 1" y1500..1580 x520..1070 @s1
  Region "Section 3" y1500..1580 x2560..3110 @s3
  Region "boats" y1720..2900 x580..2350 @boats
  Region "locks" y1720..3890 x2620..4390 @locks
  Region "Section 2" y3100..3180 x520..1070 @s2
  Region "piers" y3320..3900 x580..2350 @piers
  Region "and all together" y4100..5000 x520..4390 @all)");
  for (const char* name : {"s1", "s3", "boats", "locks", "s2", "piers", "all"}) Region(name);
  EXPECT_EQ(Order(), "Section 1 boats Section 2 piers Section 3 locks and all together");
}

TEST_F(OrderRegionsTest, DaysDownAColumnStayAsTheyStand) {
  Start(R"(Page
  Region "Feasts " y300..400 x600..4500 @title
  Region @days
    TextLine "12. May " y500..560 x600..2400
    TextLine "14. May " y600..660 x600..2400
    TextLine "13. June " y700..760 x600..2400)");
  // Sorting by number would put 13 before 14 and so June before the end of May. The days stand one
  // below the other in one column, and there the place decides.
  for (const char* name : {"title", "days"}) Region(name);
  EXPECT_EQ(Order(), "Feasts  12. May 14. May 13. June ");
}

// A code with its label stands beside the second line of the title, a little higher.
TEST_F(OrderRegionsTest, ATitleIsWholeBesideItsSecondLine) {
  // The label begins at y720 and the rest of the title at y740, so by height the label would come
  // between the two lines. A small first letter marks the line as going on and brings it forward;
  // with a capital the order by height remains.
  for (const bool goesOn : {true, false}) {
    Start(std::string(R"(Page
  Region @title
    TextLine "How the boats of the old harbour" y600..700 x600..4500 size=12
  Region @label
    TextLine "Scan this" y720..760 x3900..4400 size=5
  Region @rest
    TextLine ")") +
          (goesOn ? "came" : "Came") + " home\" y740..840 x1500..3600 size=12");
    for (const char* name : {"title", "label", "rest"}) Region(name);
    EXPECT_EQ(Order(), goesOn ? "How the boats of the old harbour came home Scan this"
                              : "How the boats of the old harbour Scan this Came home");
    TearDown();
  }
}

TEST_F(OrderRegionsTest, WithoutColumnNumbersWhatStandsBetweenDecides) {
  // Two columns that nobody has numbered: the second block of the left one follows the first, as the rule
  // between the columns says.
  const char* blocks = R"(
  Region "R2" y2100..3000 x2700..4500 @r2
  Region "L2" y2100..3000 x600..2400 @l2
  Region "R1" y500..2000 x2700..4500 @r1
  Region "L1" y500..2000 x600..2400 @l1)";
  // The blocks make two even rows, at y500 and y2100, so without anything between the columns they
  // are read row by row. The rule at x2540..2550 runs from y400 to y3100, past both rows, and
  // turns this into columns.
  for (const bool ruled : {false, true}) {
    Start(std::string("Page") + (ruled ? "\n  GraphicRect y400..3100 x2540..2550 fill=black" : "") + blocks);
    for (const char* name : {"r2", "l2", "r1", "l1"}) Region(name);
    const std::string order = Order();
    EXPECT_EQ(order.substr(order.find('L')), ruled ? "L1 L2 R1 R2" : "L1 R1 L2 R2");
    TearDown();
  }
}

TEST_F(OrderRegionsTest, ARowOfBoxesBelowColumnsEndsThem) {
  // Region finding took the second box for the end of its column.
  const auto order = [&](const std::string& boxes) {
    // The rectangles are what differs between the cases. The right region holds the text of its
    // column and also the notice Wanted, which stands inside the lower right box, so the boxes can
    // be read as a row only if that region is parted.
    Start("Page\n" + boxes + R"(
  Region "We need rhubarb. " y600..1300 x300..2400 @left
  Region @right
    TextLine "Cut it and cook it. " y600..700 x2550..4600 size=10
    TextLine "Eat it in the garden. " y720..820 x2550..4600 size=10
    TextLine "Wanted: a cat. " y1600..1700 x2650..4500 size=10
  Region @box
    TextLine "Give away: " y1600..1700 x400..1000 size=10
    TextLine "a bicycle. " y1720..1820 x400..1000 size=10)");
    Region("left", 1);
    Region("box", 1);
    Region("right", 2);
    const std::string heard = Order();
    TearDown();
    return heard.substr(heard.find("We need"));
  };
  const std::string inColumns =
      "We need rhubarb.  Give away: a bicycle.  Cut it and cook it. Eat it in the garden. Wanted: a cat. ";
  // Both rectangles begin at y1500, so they form a row that ends both columns, and the right text
  // is read before the left box. Their different feet, 2100 and 2000, do not matter.
  EXPECT_EQ(
      order(R"(  GraphicRect y1500..2100 x300..2400 fill=red
  GraphicRect y1500..2000 x2550..4600 fill=red)"),
      "We need rhubarb.  Cut it and cook it. Eat it in the garden.  Give away: a bicycle.  Wanted: a cat. ");
  // Each stands at the end of its own column, or is one of a column of boxes.
  EXPECT_EQ(order(R"(  GraphicRect y1500..2100 x300..2400 fill=red
  GraphicRect y1560..2000 x2550..4600 fill=red)"),
            inColumns);
  // The two lower boxes are level again, but the text above the left one now has a box, too, at
  // y500..1400. That makes a column of boxes, and the columns are read in turn.
  EXPECT_EQ(order(R"(  GraphicRect y500..1400 x300..2400 fill=red
  GraphicRect y1500..2100 x300..2400 fill=red
  GraphicRect y1500..2000 x2550..4600 fill=red)"),
            inColumns);
}

TEST_F(OrderRegionsTest, PricesBelowOffersAreNoTitlesOfTheTextBelowThem) {
  Start(R"(Page
  Region @left
    TextLine "Child " y600..680 x600..850 size=14
    TextLine "Come and swim. " y750..810 x600..2300 size=9
    TextLine "Three euros " y1600..1680 x600..900 size=14
  Region @right
    TextLine "Group " y600..680 x2600..2850 size=14
    TextLine "Bring them all. " y750..810 x2600..4300 size=9
    TextLine "Nine euros " y1600..1680 x2600..2900 size=14
  Region @below
    TextLine "Whoever comes in winter may ask for " y1900..1970 x600..4400 size=10
    TextLine "a warm room." y2000..2070 x600..1400 size=10)");
  // The prices are level at y1600 and in the size 14 of the titles above, against 9 and 10 for the
  // texts, and a text across both columns follows at y1900. Taken for titles of that text, both
  // would be read after the columns. Each has to stay at the end of its own column.
  Region("left", 0);
  Region("right", 1);
  Region("below");
  EXPECT_EQ(Order(),
            "Child Come and swim. Three euros  Group Bring them all. Nine euros  "
            "Whoever comes in winter may ask for a warm room.");
}

TEST_F(OrderRegionsTest, WordsBelowABoxEndTheTextBesideIt) {
  // They are not the end of the box's column.
  Start(R"(Page
  Region @below
    TextLine "The crane costs forty pounds an hour. " y2248..2344 x569..4392 size=11
  Region "Back to the water " y688..831 x569..1948 @title
  Region @box
    TextLine "The day in short " y1125..1210 x640..1196 size=9.5
    TextLine "crane at the old pier " y1540..1623 x640..1268 size=9.5
    TextLine "soup at noon " y1662..1735 x640..1044 size=9.5
  Region @text
    TextLine "The harbour master has seen it all. " y1524..1620 x2151..4392 size=11
    TextLine "He stands on the pier and is asked " y1649..1745 x2151..4345 size=11
    TextLine "each spring. Last year four boats were " y1780..1876 x2151..4156 size=11
    TextLine "lifted out. So before you come look at " y1905..1993 x2151..4250 size=11
  Region @words
    TextLine "your valves. " y2059..2132 x569..1000 size=11)");
  // By place the words belong under the box: x569..1000 below x640..1268. But the text beside it
  // ends at y1993 in the middle of a sentence, and the words begin at y2059 and finish it. The
  // blocks are filed without column numbers, and the text that closes the page is drawn first, so
  // neither helps.
  for (const char* name : {"title", "box", "words", "text", "below"}) Region(name);
  EXPECT_EQ(Order(),
            "Back to the water  The day in short crane at the old pier soup at noon  The harbour master has "
            "seen it all. "
            "He stands on the pier and is asked each spring. Last year four boats were "
            "lifted out. So before you come look at  your valves.  "
            "The crane costs forty pounds an hour. ");
}

TEST_F(OrderRegionsTest, ASecondTitleEndsTheColumnsAboveIt) {
  // The first column below a title begins lower by the space above its paragraph.
  Start(R"(Page
  Region @left
    TextLine "The launch " y850..950 x425..1085 size=15 font=Bold
    TextLine "Every spring the members of the club " y1118..1205 x425..2198 size=10 font=Serif
    TextLine "bring their boats back to the water, " y1231..1318 x425..2351 size=10 font=Serif
    TextLine "and last year four had to be lifted out " y1343..1430 x425..2222 size=10 font=Serif
  Region @right
    TextLine "again before noon, which is a record. " y1031..1118 x2573..4374 size=10 font=Serif
    TextLine "Please look at your ropes. " y1143..1230 x2573..3881 size=10 font=Serif
  Region @soup
    TextLine "The soup " y1594..1739 x425..981 size=15 font=Bold
    TextLine "Whoever has no onion may borrow one of " y1862..1949 x425..2300 size=10 font=Serif
    TextLine "the club, but has to ask for the keys. " y1974..2061 x425..2235 size=10 font=Serif
  Region @noon
    TextLine "On Saturday there is soup in the loft. " y1781..1868 x2573..4416 size=10 font=Serif
    TextLine "Nobody has promised to sing. " y1893..1980 x2573..3729 size=10 font=Serif)");
  // Region finding sees two columns.
  for (const auto& [column, rest] : {std::pair("left", "soup"), std::pair("right", "noon")}) {
    while (zqCSO* const line = (*page)[rest]->FirstKid()) (*page)[column]->Append(line);
    // Appending a line takes it out of the region it was in, which is what brings the loop to its
    // end. The emptied region has no record and is removed, so that the page holds just the two
    // columns.
    zqCSO::Delete((*page)[rest], false);
  }
  Region("left", 1);
  Region("right", 2);
  // The sentence runs from the left column of the first article to the head of its right one:
  // lifted out, again before noon. Reading the two regions as they were handed over would run on
  // into The soup instead. Both are cut at the height of the second title, y1594, which gives four
  // regions again.
  EXPECT_EQ(
      Order(),
      "The launch Every spring the members of the club bring their boats back to the water, and last year "
      "four had to be lifted out  again before noon, which is a record. Please look at your ropes.  "
      "The soup Whoever has no onion may borrow one of the club, but has to ask for the keys.  "
      "On Saturday there is soup in the loft. Nobody has promised to sing. ");
}

TEST_F(OrderRegionsTest, AHeadlineAboveAPhotoEndsTheColumnsAboveIt) {
  // It stands over the first column only, and region finding sees the second one in one piece.
  Start(R"(Page
  Region @market
    TextLine "The market " y300..400 x300..1000 size=15 font=Bold
  Region @cheese
    TextLine "There was so much cheese that nobody " y500..580 x300..2300 size=10 font=Serif
    TextLine "could carry it home without asking " y600..680 x300..2300 size=10 font=Serif
  Region @column
    TextLine "three neighbours for their help. " y500..580 x2600..4500 size=10 font=Serif
    TextLine "to the old bridge, which is closed. " y1200..1280 x2600..4500 size=10 font=Serif
    TextLine "Bring a lamp. " y1300..1380 x2600..3300 size=10 font=Serif
  Region @walk
    TextLine "The walk " y1000..1100 x300..900 size=15 font=Bold
  Figure y1180..1700 x300..2300 @photo
  Region @night
    TextLine "We start at nine in the evening and go " y1800..1880 x300..2300 size=10 font=Serif)");
  // The blocks at the left each have their own region, all with column 1, and the right column is
  // one region with column 2. The white in it from y580 to y1200 takes in the height of the
  // headline at y1000. It has to be cut there: its first line ends the upper article, and the rest
  // comes behind the text below the photo.
  for (const char* name : {"market", "cheese", "walk", "night"}) Region(name, 1);
  Region("column", 2);
  Figure("photo");
  EXPECT_EQ(Order(),
            "The market  There was so much cheese that nobody could carry it home without asking  "
            "three neighbours for their help.  The walk  Figure We start at nine in the evening and go  "
            "to the old bridge, which is closed. Bring a lamp. ");
}

TEST_F(OrderRegionsTest, TitlesSideBySideAreReadWithTheirTexts) {
  const auto order = [&](const char* secondTitle) {
    // Both titles are in one region that is filed as a running head. The parameter is the place of
    // the second one: x2600..3000 begins level with the right text, x4200..4500 ends level with
    // its right edge. The first title has two lines down to y520, just above the texts at y560,
    // and the second has one.
    Start(std::string(R"(Page
  Region @titles
    TextLine "News of the " y300..400 x300..1500 size=15
    TextLine "harbour " y420..520 x300..1000 size=15
    TextLine "Soup " y300..400 x)") +
          secondTitle + R"( size=15
  Region @left
    TextLine "The crane is broken, and so we have " y560..640 x300..2300 size=10
    TextLine "to lift the boats by hand this time. " y660..740 x300..2300 size=10
    TextLine "It takes a day. " y760..840 x300..1000 size=10
    TextLine "Come early. " y860..940 x300..1000 size=10
  Region @right
    TextLine "Whoever has no onion may borrow one " y560..640 x2600..4500 size=10
    TextLine "of the club. " y660..740 x2600..3300 size=10
    TextLine "Bring a spoon. " y760..840 x2600..3300 size=10
    TextLine "There is tea. " y860..940 x2600..3300 size=10)");
    Region("titles", -1, -1);
    Region("left").lineCount = 4;
    Region("right").lineCount = 4;
    const std::string heard = Order();
    TearDown();
    return heard;
  };
  const std::string crane =
      "The crane is broken, and so we have to lift the boats by hand this time. It takes a day. Come early. ";
  // Position 0 means that the first title opens the page, its text follows, and Soup comes only
  // after that.
  EXPECT_EQ(order("2600..3000").find("News of the harbour  " + crane + " Soup "), 0u);
  // At the outer edge stands a running head, such as the number of the page.
  EXPECT_EQ(order("4200..4500").find(crane + " Soup "), std::string::npos);
}

TEST_F(OrderRegionsTest, ARuleBelowColumnsEndsThem) {
  const auto order = [&](const char* rule, const char* beside) {
    // The rule lies at y2050..2054, in the white between the upper blocks, which end at y2000, and
    // the lower ones, which begin at y2100. Only its width and a third column beside it vary.
    Start(R"(Page
  Region "L1" y500..2000 x600..2400 @l1
  Region "L2" y2100..3000 x600..2400 @l2
  Region "R1" y500..2000 x2700..4500 @r1
  Region "R2" y2100..3000 x2700..4500 @r2
  Artifact kind=Layout
    HorzLine y2050..2054 x)" +
          std::string(rule) + beside);
    for (const char* name : {"l1", "l2"}) Region(name, 0);
    for (const char* name : {"r1", "r2"}) Region(name, 1);
    if (*beside != '\0') Region("side", 2);
    const std::string read = Order();
    TearDown();
    // Cuts behind R2, two characters long, so that a Side read after the columns does not enter
    // the comparison.
    return read.substr(0, read.find("R2") + 2);
  };
  EXPECT_EQ(order("600..4500", ""), "L1 R1 L2 R2");
  EXPECT_EQ(order("600..2400", ""), "L1 L2 R1 R2");
  // It belongs to the columns above it alone, as the lower side of a box does.
  EXPECT_EQ(order("600..4500", "\n  Region \"Side\" y500..3000 x4700..5000 @side"), "L1 L2 R1 R2");
}

TEST_F(OrderRegionsTest, ACaptionStandsWithItsFigure) {
  // The figure reaches from y1000 to y2000. Text on it at y1050..1150, close to the upper edge, is
  // read before it, but at y1400..1500 after it, although that is still in the upper half.
  const struct {
    const char *place, *order;
  } cases[] = {{"y700..900", "Caption Figure Body"},
               {"y1900..2100", "Figure Caption Body"},
               // On the figure, as the title of a map and the name of a place
               {"y1050..1150", "Caption Figure Body"},
               {"y1400..1500", "Figure Caption Body"}};
  for (const auto& [place, order] : cases) {
    SCOPED_TRACE(place);
    Start(std::string("Page\n  Region \"Body\" y3000..6000 x600..4500 @body\n  Figure y1000..2000 x600..4500 "
                      "@figure\n  Region \"Caption\" ") +
          place + " x600..4500 @caption");
    Region("body");
    const zqGraphicElem& figure = Figure("figure");
    zqRegCandidate& caption = Region("caption");
    // The caption is tied to the figure by its id, which is why the figure is filed first. Both
    // the record and the region itself are told that the text came from a figure.
    caption.fromFigure = true;
    caption.sourceFigure = figure.id;
    page->Get<zqRegion>("caption").m_figureText = true;
    EXPECT_EQ(Order(), order);
    TearDown();
  }
}

TEST_F(OrderRegionsTest, WhatIsDrawnOverTextIsReadBeforeIt) {
  Start(R"(Page
  Region "Body" y1000..5000 x600..4500 @body
  Region "Callout" y2000..2500 x2000..3000 @callout)");
  const auto run = [&](const char* name) { return (*page)[name]->FirstDescendentOfType(zqTypeTextRun); };
  // Notes that the callout is drawn over the body. By height the body, at y1000, would come before
  // the callout, at y2000.
  zqCSO::AddZOrderObjects(*run("callout"), *run("body"));
  Region("body");
  Region("callout", 0);
  EXPECT_EQ(Order(), "Callout Body");
  TearDown();

  // Over each other in a circle: as if nothing was.
  Start(R"(Page
  Region "Low" y2000..2500 x2000..3000 @low
  Region "High" y1000..2400 x600..4500 @high)");
  // Each is noted as lying over the other, so neither can go first by that rule, and the height
  // decides: High at y1000 before Low at y2000.
  zqCSO::AddZOrderObjects(*run("high"), *run("low"));
  zqCSO::AddZOrderObjects(*run("low"), *run("high"));
  Region("low");
  Region("high");
  EXPECT_EQ(Order(), "High Low");
}

TEST_F(OrderRegionsTest, OnePartOfThePageIsNotMovedAndGivesItsRecordsBack) {
  Start("Page\n  TextLine \"a\"\n  Region \"b\" @b\n  TextLine \"c\"");
  Region("b");
  // A second record points to the same region b but is disabled. Only one block is left to order,
  // so the loose lines keep their places around it; the check in Order that the lists are gone
  // still applies.
  Add("InternTblList", "b").state = zqRegDisabled;
  EXPECT_EQ(Order(), "a b c");
}

TEST_F(OrderRegionsTest, StepsOfADiagramAreReadColumnByColumnUnlessTheyStandInRows) {
  // All four blocks lie over the drawing and share its column number 0, so the numbers do not tell
  // the two columns apart. The white between y2050 and y2300 runs across in both cases. What
  // changes the order is whether b2 begins level with a2, at y2300, or 100 lower.
  const auto order = [&](const char* beginOfSecondRow) {
    Start(R"(Page
  Figure y800..4000 x600..3100 @drawing
  Region "a1" y1000..2000 x700..1700 @a1
  Region "b1" y900..2050 x2000..3000 @b1
  Region "a2" y2300..3000 x700..1700 @a2
  Region "b2" y)" +
          std::string(beginOfSecondRow) + "..3900 x2000..3000 @b2");
    for (const char* step : {"a1", "b1", "a2", "b2"}) Region(step, 0).lineCount = 5;
    Figure("drawing").columnNumber = 0;
    const std::string read = Order();
    TearDown();
    return read;
  };
  EXPECT_EQ(order("2400"), "Figure a1 a2 b1 b2");
  EXPECT_EQ(order("2300"), "Figure a1 b1 a2 b2");
}

/// White runs across the page below a picture, so that the column beside it ends there by its place. What the
/// file draws after that column may be in the region of the text below the picture.
TEST_F(OrderRegionsTest, ColumnsAreReadAsDrawnAndTheRegionsOfSeveralArePartedForIt) {
  const auto order = [&](const std::string& rest) {
    Start(R"(Page
  Region y3500..4000 x600..4500 @signs
    Figure y3500..4000 x600..4500
  Region "Head" y300..400 x600..4500 @head
  Figure y500..2400 x600..2400 @picture
  Region y2600..3300 x600..4500 @below
    TextLine "left" y2600..2680 x600..2400
  Region "right" y500..2200 x2600..4500 @right
  TextLine "rest" )" +
          rest + " @rest");
    // The line is drawn after the right column and is now put into the region below the picture,
    // behind left. Its place decides whether that region is parted: at x2600..4500 it stands
    // beside left, at x600..1400 right under it.
    EXPECT_TRUE((*page)["below"]->Append((*page)["rest"]));
    for (const char* region : {"signs", "head", "below", "right"}) Region(region).lineCount = 5;
    Figure("picture");
    const std::string read = Order();
    TearDown();
    return read;
  };
  // The space at the end comes from the region signs, which holds only a figure: it is not a
  // figure itself, so it adds an empty text behind the separator.
  EXPECT_EQ(order("y2600..3300 x2600..4500"), "Head Figure left right rest ");
  EXPECT_EQ(order("y2700..2780 x600..1400"), "Head Figure right leftrest ");  // one text
}

/// Such as conditions with their results, though they are drawn row by row.
TEST_F(OrderRegionsTest, ALineBelowEachOfSeveralTextsIsReadWithIt) {
  // The font of the second lines is all that varies. In bold they differ from the line above them
  // and are read with it; in the same font the four texts are read row by row.
  for (const auto& [font, read] : {std::pair("Sans-Bold", "a1 a2 b1 b2"), std::pair("Sans", "a1 b1 a2 b2")}) {
    std::string text = "Page";
    for (const auto& [name, place] :
         {std::pair("a1", " y1000..1080 x600..2400"), {"b1", " y1000..1080 x2900..4700"}})
      text += std::string("\n  Region") + place + " @" + name + "\n    TextLine \"" + name + "\"" + place +
              " font=Sans";
    for (const auto& [name, place] :
         {std::pair("a2", " y1500..1580 x1200..1800"), {"b2", " y1500..1580 x3500..4100"}})
      text += std::string("\n  Region") + place + " @" + name + "\n    TextLine \"" + name + "\"" + place +
              " font=" + font;
    Start(text);
    for (const char* region : {"a1", "b1", "a2", "b2"}) Region(region).lineCount = 1;
    EXPECT_EQ(Order(), read) << font;
    TearDown();
  }
  // The other result is in a drawing.
  Start(R"(Page
  Region @small
    TextLine "Below ten, " y1000..1080 x600..2400 font=Sans
  Region @large
    TextLine "From ten on, " y1000..1080 x2900..4700 font=Sans
  Region @result
    TextLine "nothing. " y1500..1580 x1200..1800 font=Sans-Bold)");
  for (const char* region : {"small", "large", "result"}) Region(region).lineCount = 1;
  // The bold line at x1200..1800 lies under the first condition only, and is read before the
  // second condition although that stands higher, at y1000 against y1500.
  EXPECT_EQ(Order(), "Below ten,  nothing.  From ten on, ");
}

}  // namespace
