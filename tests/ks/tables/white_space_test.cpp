/*
 * Checks how tables without full ruling are found from the places and the wording of text lines.
 * Most tests write a page as text, with Grid laying out rows of lines, then run a finding or
 * grouping step and count tables, rows and cells. Others call one stage directly, such as the
 * telling of labels from values, the verdict on a block or the joining of wrapped lines. Pages
 * that go on from an earlier one first put records into the document keeper, which has to be
 * emptied again afterwards.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "ks/cleanup/ruling_lines/orthogonal_lines.h"
#include "ks/common/tree_tools.h"
#include "ks/tables/cells/find_spans.h"
#include "ks/tables/cells/join_tables.h"
#include "ks/tables/cells/make_rows_and_cells.h"
#include "ks/tables/white_space/analysis/grid_completion.h"
#include "ks/tables/white_space/cell_text.h"
#include "ks/tables/white_space/finder/find_ws_table.h"
#include "ks/tables/white_space/finder/steps.h"
#include "ks/tables/white_space/grouping/form_rows.h"
#include "ks/tables/white_space/grouping/group_ws_table.h"
#include "ks/tables/white_space/memory.h"
#include "ks/tables/white_space/page_layout_info.h"
#include "ks/tables/white_space/regions.h"
#include "ks/tables/white_space/ruled_grid.h"
#include "ks/tables/white_space/verdict.h"
#include "ks/text/lines/line_tools.h"
#include "model/annot.h"
#include "model/struct_data_records.h"
#include "model/table.h"
#include "run/session.h"
#include "tests/model/page_text.h"

namespace wst {
namespace {

// The page is wider than the usual text area, so that three broad columns fit. What is added must
// be indented to become its kids.
constexpr char kSheet[] = "Page y0..6600 x0..7000\n";

/// Rows of lines, 60 units high, as the kids of a kid of the page. An empty text leaves its cell out.
std::string Grid(int32_t top, int32_t pitch, int32_t rows, const std::vector<zqSegm>& columns,
                 const std::vector<std::string>& texts) {
  // The last text serves all further columns: {"Fees", "11,455"} over four columns gives one
  // "Fees" and three amounts. So texts must hold at least one entry, though that may be empty.
  std::string lines;
  for (int32_t y = top; y < top + rows * pitch; y += pitch)
    for (size_t i = 0; i < columns.size(); ++i)
      if (const std::string& text = texts[std::min(i, texts.size() - 1)]; !text.empty())
        lines += "    TextLine \"" + text + "\" y" + std::to_string(y) + ".." + std::to_string(y + 60) +
                 " x" + std::to_string(columns[i].start) + ".." + std::to_string(columns[i].end) + "\n";
  return lines;
}

/// How many cells each row of the page's only table gets.
std::vector<uint32_t> CellsByRow(TestPage& page) {
  std::vector<uint32_t> cells;
  const std::vector<zqTable*> tables = TablesUnder(*page.root);
  // With no table, with several or after a failed step the list stays empty, so the comparison in
  // the test fails instead of a wrong table being read. The step also changes the page, as it
  // builds the rows and cells that are counted.
  if (tables.size() != 1 || !zqMakeRowsAndCells(0, 0).Process(tables[0])) return cells;
  for (const zqCSO* row : ObjectsUnder(*tables[0], zqTypeTableRow)) cells.push_back(row->NumKids());
  return cells;
}

TEST(WhiteSpaceTables, TellWhatATextIsToItsRow) {
  using enum zqTextKind;
  // The same text can mean different things by its place: "(12)" is a label at the start of a row
  // but a value further on. The text of \x1A and 568.00 is written in two pieces because a hex
  // escape would otherwise swallow the digits behind it.
  const struct {
    zqTextKind first, further;
    std::vector<const char*> texts;
  } cases[] = {
      {kLabel, kWords, {" 3. ", "A.", "IV.", "A.1", "2.1.", "\xA7 5", "(a)", "(iv)", "b)", "[x]"}},
      {kLabel, kValue, {"(12)"}},
      {kLabel, kLabel, {"\x95", "\x7F"}},
      {kLabel, kNothing, {"-", "*", "+"}},
      {kValue,
       kValue,
       {"17", "355", "4.5 ", "-0.01", "15 %", "(1,234)", "2019/20", "<=0.05", "$", "$ 12",
        "\x1A"
        "568.00",
        "12 \x1A"}},
      {kValue,
       kValue,
       {"9am", "5.30pm", "5:30 p.m.", "10 AM", "18h30", "14.30 Uhr", "9am-5pm", "7 \x96 8.30 pm"}},
      {kWords, kWords, {"am", "5 amps", "5.3pm", "100 pm", "9am SP", "-9am"}},
      {kWords,
       kWords,
       {"", "......", "12 kg", "A1", "oo", "x", "n/a", "(abcd)", "2 + 7=", "=5", "2\x1A/3", "5 \x1A\x1A"}},
  };
  for (const auto& [first, further, texts] : cases) {
    for (const char* text : texts) {
      // The flag says whether the text is the first of its row.
      EXPECT_EQ(KindOf(text, true), first) << text;
      EXPECT_EQ(KindOf(text, false), further) << text;
    }
  }
}

// The dots begin 3 units below the bottom of the line they belong to, so they do not overlap it in
// height. They still have to join its row, which then has three lines, while "stop" makes the
// second row.
TEST(WhiteSpaceTables, LowDotsAreNoRowOfTheirOwn) {
  TestPage page(std::string(kSheet) +
                "  Region\n"
                "    TextLine \"run\" y1000..1030 x600..700\n"
                "    TextLine \"...\" y1033..1038 x720..780 size=7\n"
                "    TextLine \"again\" y1000..1030 x800..950\n"
                "    TextLine \"stop\" y1075..1105 x600..750\n");
  const zqLineMatrix matrix = CollectTextLines(UprightLines(*page.root));
  ASSERT_EQ(matrix.size(), 2u);
  EXPECT_EQ(matrix[0].lines.size(), 3u);
}

TEST(WhiteSpaceTables, AreToldFromTextInColumns) {
  // The gaps are 125 units wide here and 250 in wideGaps, with columns of the same width. The
  // width of the gaps alone changes the answer for plain words, while numbers make a table even
  // with the narrow ones.
  const std::vector<zqSegm> narrowGaps = {{600, 965}, {1090, 1436}, {1561, 2027}, {2152, 2525}};
  const std::vector<zqSegm> wideGaps = {{600, 965}, {1215, 1561}, {1811, 2277}, {2527, 2900}};
  const std::vector<zqSegm> labels = {{600, 680}, {900, 4200}},
                            question = {{600, 680}, {760, 820}, {900, 3600}, {3900, 4000}},
                            pairs = {{600, 1000}, {1400, 3400}};
  // With a step of 1 the numbers run from (5) to (9), as equations are counted. With a step of 7
  // they are (5), (12), (19), (26) and (33), which behind plain words read as amounts, but behind
  // "a = b + c" are still numbers of equations.
  const auto numbered = [](int32_t step, const char* said) {
    std::string lines;
    for (int32_t i = 0; i < 5; ++i) {
      const std::string number = "(" + std::to_string(5 + step * i) + ")";
      lines += Grid(1000 + 100 * i, 100, 1, {{600, 1400}, {3900, 4000}}, {said, number});
    }
    return lines;
  };
  enum Answer { kText, kTable, kColumns };
  // Many cases come in pairs that differ in one respect, so that a changed answer shows which sign
  // was lost. Lines are 60 units high: a pitch of 100 leaves 40 units between rows, and one of 64
  // leaves only 4, which turns the same two columns into text.
  const struct {
    const char* what;
    std::string lines;
    Answer answer;
  } cases[] = {
      {"words well apart", Grid(1000, 85, 6, wideGaps, {"word"}), kTable},
      {"words as close as columns of text", Grid(1000, 85, 6, narrowGaps, {"word"}), kText},
      {"numbers as close",
       Grid(1000, 85, 1, narrowGaps, {"Year"}) + Grid(1085, 85, 6, narrowGaps, {"Fees", "11,455"}), kTable},
      {"two rows", Grid(1000, 85, 2, wideGaps, {"word"}), kText},
      {"one row beside a text",
       Grid(1000, 85, 1, wideGaps, {"word"}) + Grid(1085, 85, 5, wideGaps, {"word", ""}), kText},
      {"two columns with air between the rows", Grid(1000, 100, 5, pairs, {"word"}), kTable},
      {"the same set close", Grid(1000, 64, 5, pairs, {"word"}), kText},
      {"a numbered list", Grid(1000, 100, 5, labels, {"1.", "text"}), kText},
      {"the same with other labels", Grid(1000, 100, 5, labels, {"am", "text"}), kTable},
      {"questions with their marks", Grid(1000, 100, 5, question, {"(a)", "i.", "which of the boats", "[3]"}),
       kText},
      {"the same with amounts", Grid(1000, 100, 5, question, {"(a)", "i.", "which of the boats", "350"}),
       kTable},
      {"numbered paragraphs", Grid(1000, 100, 5, labels, {"\u00B6 5", "the boats came in and"}), kText},
      {"lines with their numbers",
       Grid(1000, 100, 1, labels, {"5", "\u043e\u043d \u0438 \u043e\u043d\u0430 \u0434\u043e\u043c\u0430"}) +
           Grid(1100, 100, 4, labels,
                {"", "\u043e\u043d \u0438 \u043e\u043d\u0430 \u0434\u043e\u043c\u0430"}) +
           Grid(1500, 100, 1, labels,
                {"10", "\u043e\u043d \u0438 \u043e\u043d\u0430 \u0434\u043e\u043c\u0430"}),
       kText},
      {"equations with their numbers", numbered(1, "a \u2192 b"), kText},
      {"an equation in parts",
       Grid(1000, 100, 1, {{600, 1400}, {3900, 4000}}, {"a = b", "(8a)"}) +
           Grid(1100, 100, 4, {{600, 1400}, {3900, 4000}}, {"and then", "c"}),
       kText},
      {"equations and text between them", numbered(7, "a = b + c") + Grid(1500, 100, 3, pairs, {"word"}),
       kText},
      {"losses in parentheses", numbered(7, "a loss"), kTable},
      {"a wide page", Grid(1000, 100, 5, {{300, 2200}, {2500, 4400}, {4700, 6600}}, {"text"}), kColumns},
  };
  for (const auto& [what, lines, answer] : cases) {
    // The inner parentheses make a string first, since two character arrays cannot be added.
    TestPage made(kSheet + ("  Region @block\n" + lines));
    zqGroupWSTableKS source(0, 0);
    zqWSTPage page(source, *made.root);
    // The verdict is asked for directly, without the step that would lead to it, so the page area
    // is set by hand.
    page.pageRect = {600, 6000, 600, 4200};
    zqCSO* const block[] = {made["block"]};
    const zqTableVerdict verdict = BeRealWSTable(page, MapHist(block), {.lineHeight = 50});
    // A table goes before columns; isColumns is only looked at where the block is no table.
    EXPECT_EQ(verdict.isTable ? kTable : verdict.isColumns ? kColumns : kText, answer) << what;
  }
}

TEST(WhiteSpaceTables, LeaveTheTextBetweenThem) {
  const std::vector<zqSegm> columns = {{600, 1100}, {1400, 1900}, {2500, 3600}};
  std::string regions;
  std::vector<int32_t> rules;
  const auto addTable = [&](int32_t top) {
    for (int32_t y = top; y < top + 4 * 130; y += 130) {
      regions += "  Region\n" + Grid(y, 130, 1, columns, {"word"});
      rules.push_back(y - 30);
    }
    // Each row has a rule 30 units above it, and this one closes the table: for a top of 1000 the
    // rules run from 970 to 1490.
    rules.push_back(top + 4 * 130 - 30);
  };
  addTable(1000);
  // The text lies between the last rule of the upper table at 1490 and the first of the lower one
  // at 1780. With rules of the same width above and below it looks like one more row, and must not
  // tie the two tables together.
  regions += "  Region @text\n" + Grid(1530, 80, 3, {{600, 4200}}, {"a sentence that goes on"});
  addTable(1810);
  TestPage page(kSheet + regions);
  for (const int32_t y : rules) zqOrthogonalLines::AddBeam({y, y + 5, 600, 4200}, zqBeamRuling);
  ASSERT_TRUE(zqGroupWSTableKS(0, 0).Process(page.root.get()));
  EXPECT_EQ(TablesUnder(*page.root).size(), 2u);
  // The region is still a kid of the page, so neither table has taken it in.
  EXPECT_EQ(page["text"]->Parent(), page.root.get());
}

/// Lets the page before have said a line.
void SayOnPageBefore(zqPgPtrArray& records, const zqRect& place,
                     std::initializer_list<const wchar_t*> pieces) {
  // The record passes to the array, which is later given to the keeper as owned, so the tests do
  // not delete it.
  auto* const line = new zqPGData;
  line->m_rect = place;
  // The copy writes into existing places, so the pieces need their size beforehand.
  line->m_pieces.resize(pieces.size());
  std::ranges::copy(pieces, line->m_pieces.begin());
  records.Add(line);
}

// The top row has the same columns as the table below it. It counts as a running head when the
// page before said the same words at that place, even though its number has gone from 6 to 7. With
// "Roads" instead of "Harbour" it is a row of the table, which then has 10 rows instead of 9.
TEST(WhiteSpaceTables, LeaveTheRunningHeadAboveThem) {
  const std::vector<zqSegm> columns = {{600, 1100}, {1400, 1900}, {2500, 2600}};
  for (const bool runs : {true, false}) {
    TestPage page(kSheet + ("  Region\n" + Grid(700, 130, 1, columns, {"Harbour", "Notes", "7"})) +
                  Grid(830, 130, 9, columns, {"pier"}));
    // Only a page with an index above 0 has one before it.
    page.window->m_pageIndex = 1;
    auto* const records = new zqPgPtrArray;
    records->Add(nullptr);
    SayOnPageBefore(*records, {700, 760, 600, 2600}, {runs ? L"Harbour" : L"Roads", L"Notes", L"6"});
    zqKS::SetGlobalKeeper(zqKeeperDoc, "ParagraphData", records, zqOwned);
    ASSERT_TRUE(zqGroupWSTableKS(0, 0).Process(page.root.get()));
    EXPECT_EQ(CellsByRow(page), std::vector<uint32_t>(runs ? 9 : 10, 3));
    // The keeper belongs to the document, so the records of this round are removed before the next
    // one.
    page.session->m_process.m_keeper.FreeAll(zqKeeperDoc);
  }
}

// Below it the text of the page goes on, and its commands may stand in the margin as the rows did.
TEST(WhiteSpaceTables, GoOnOverThePageAsFarAsATitle) {
  // Only the first row has a text in the margin column; the lines below fill the second column
  // alone. The line at 1000 is the same in both rounds but for its size: with 14 it ends the table
  // above it, with 10 the table goes on past it.
  const std::vector<zqSegm> columns = {{600, 900}, {1200, 3900}};
  const std::vector<std::string> goesOn = {"", "it lies in the harbour and"};
  for (const bool hasTitle : {false, true}) {
    const std::string line = "    TextLine \"Old boats\" y1000..1060 x1200..3900 size=";
    TestPage page(kSheet + ("  Region\n" + Grid(700, 100, 1, columns, {"pier", "Where a boat lies and"})) +
                  Grid(800, 100, 2, columns, goesOn) + line + (hasTitle ? "14\n" : "10\n") +
                  Grid(1100, 100, 2, columns, goesOn));
    // The index is 0 while the table of the earlier page is noted and 1 when the step runs. The
    // order matters, as the step has to see that table as one from the page before.
    page.window->m_pageIndex = 0;
    zqWSTUtil source(0, 0);
    zqWSTPage before(source, *page.root);
    // The noted columns are those of this page, so the table can be recognised as going on.
    OneDSet known;
    for (const zqSegm& column : columns) known += column;
    AddWSTableData(before, {5000, 6000, 600, 3900}, known, {L"pier", L"a long text."});
    page.window->m_pageIndex = 1;
    ASSERT_TRUE(zqGroupWSTableKS(0, 0).Process(page.root.get()));
    const std::vector<zqTable*> tables = TablesUnder(*page.root);
    // Further tables may follow below the title, so only the first one is looked at, and there has
    // to be one.
    ASSERT_FALSE(tables.empty());
    EXPECT_EQ(tables[0]->m_visRect.bottom > 1000, !hasTitle) << tables[0]->m_visRect.bottom;
    page.session->m_process.m_keeper.FreeAll(zqKeeperDoc);
  }
}

// Both rows stand under each other in two columns, but the page before said them too, with another
// number. Nothing is left between them that could be a table.
TEST(WhiteSpaceTables, AreNotMadeOfAHeadAndAFootAlone) {
  const std::vector<zqSegm> columns = {{600, 1100}, {2500, 2600}};
  TestPage page(kSheet + ("  Region\n" + Grid(700, 130, 1, columns, {"Harbour", "7"})) +
                Grid(6000, 130, 1, columns, {"Notes", "7"}));
  page.window->m_pageIndex = 1;
  auto* const records = new zqPgPtrArray;
  records->Add(nullptr);
  SayOnPageBefore(*records, {700, 760, 600, 2600}, {L"Harbour", L"6"});
  SayOnPageBefore(*records, {6000, 6060, 600, 2600}, {L"Notes", L"6"});
  zqKS::SetGlobalKeeper(zqKeeperDoc, "ParagraphData", records, zqOwned);
  ASSERT_TRUE(zqGroupWSTableKS(0, 0).Process(page.root.get()));
  const std::vector<zqCSO*> regions = zqCollect(*page.root, zqTypeRegion);
  EXPECT_EQ(regions.size(), 2u);
  // All four lines start in one region. Afterwards head and foot have one each, with both of their
  // lines and a valid place, so no text is lost on the way.
  for (const zqCSO* region : regions) EXPECT_TRUE(region->m_visRect.IsValid() && region->NumKids(true) == 2);
  page.session->m_process.m_keeper.FreeAll(zqKeeperDoc);
}

TEST(WhiteSpaceTables, KeepAllTheirRowsWhenJoined) {
  const std::vector<zqSegm> columns = {{600, 1100}, {1300, 1700}, {1900, 2400}};
  TestPage page(kSheet + ("  Table y1000..1300 x600..2400 @upper\n" + Grid(1020, 100, 3, columns, {"a"})) +
                "  Table y1360..1760 x600..2400\n" + Grid(1380, 100, 4, columns, {"b"}));
  // This rule stands in the gap between the tables, which runs from 1300 to 1360, and belongs to
  // neither of them.
  zqOrthogonalLines::AddBeam({1328, 1332, 600, 2400}, zqBeamRuling);
  // Two rules divide the upper table into 3 rows, and three divide the lower one into 4.
  for (const int32_t y : {1100, 1200, 1460, 1560, 1660})
    zqOrthogonalLines::AddBeam({y, y + 1, 600, 2400}, zqBeamVirtual);
  for (const int32_t x : {1200, 1800}) {
    zqOrthogonalLines::AddBeam({1000, 1300, x, x + 1}, zqBeamVirtual);
    zqOrthogonalLines::AddBeam({1360, 1760, x, x + 1}, zqBeamVirtual);
  }
  // The order counts: the tables need their rows, cells and spans before they can be joined.
  ASSERT_TRUE(zqGroupWSTableKS(0, 0).Process(page.root.get()));
  ASSERT_TRUE(zqMakeRowsAndCells(0, 0).Process(page.root.get()));
  for (zqTable* table : TablesUnder(*page.root)) ASSERT_TRUE(zqFindSpans(0, 0).Process(table));
  ASSERT_TRUE(zqJoinTables(0, 0).Process(page.root.get()));
  // The upper table is the one that stays and now reaches down to the end of the lower one. Its 3
  // + 4 rows must come out as 7, each with three cells.
  EXPECT_EQ(PlaceOf(*page["upper"]), zqRect(1000, 1760, 600, 2400));
  EXPECT_EQ(CellsByRow(page), std::vector<uint32_t>(7, 3));
}

// Three lists look much alike, with a word and a number on each line. The contents have dots and
// rising numbers, the index has words in the order of the alphabet with numbers that fall, and the
// years stand in parentheses. A figure below the contents is enough to make the page no contents
// page.
TEST(WhiteSpaceTables, NoteWhatKindOfPageItIs) {
  const std::vector<zqSegm> halves = {{600, 2300}, {2600, 4300}};
  std::string index, contents, years;
  for (int32_t i = 0; i < 10; ++i) {
    // The left column runs from a to j and the right one from m to v, so the alphabet goes on from
    // one column to the next.
    const std::string first(1, static_cast<char>('a' + i)), second(1, static_cast<char>('m' + i));
    const std::string falling = ", " + std::to_string(90 - i);
    index += Grid(1000 + 100 * i, 100, 1, halves, {first + "pier" + falling, second + "ship" + falling});
    contents += Grid(1000 + 100 * i, 100, 1, {{600, 4300}}, {"Piers ........ " + std::to_string(3 + i)});
    years += Grid(1000 + 100 * i, 100, 1, halves, {"Piers", "Smith (" + std::to_string(1990 + i) + ")"});
  }
  const struct {
    std::string lines;
    bool tocPage, indexPage;
  } cases[] = {{contents, true, false},
               {index, false, true},
               {years, false, false},
               {contents + "  Figure y3000..4000 x600..4300\n", false, false},
               {"    TextLine \"turned\" angle=90 y1000..3000 x600..660\n", false, false}};
  for (const auto& [lines, tocPage, indexPage] : cases) {
    TestPage made(kSheet + ("  Region\n" + lines));
    zqFindWSTableKS source(0, 0);
    ASSERT_TRUE(source.Process(made.root.get()));
    // The page object here is new and gone after this line, so the notes must have been kept
    // outside the one that the step worked with.
    const zqPageLayoutInfo* info = GetPLInfo(zqWSTPage(source, *made.root));
    ASSERT_NE(info, nullptr);
    EXPECT_EQ(info->tocPage, tocPage) << lines;
    EXPECT_EQ(info->indexPage, indexPage) << lines;
  }
}

TEST(WhiteSpaceTables, AreFoundUnderTheBarOfAScan) {
  // The first bar is 220 units high and counts as the head of a table; the other is 300.
  for (const int32_t barTop : {780, 700}) {  // the second bar is too thick
    TestPage made(kSheet + ("  Figure y" + std::to_string(barTop) + "..1000 x600..4200\n") + "  Region\n" +
                  Grid(1100, 100, 20, {{600, 1800}}, {"Fees"}) + "  Region\n" +
                  Grid(1100, 100, 20, {{3000, 3200}}, {"$12"}) + "  Region\n" +
                  Grid(1100, 100, 20, {{4000, 4200}}, {"$75"}));
    // The status has to be set before the page object is made, which takes scanletDoc from it.
    made.session->m_process.SetProcessStatus(zqStateScanned, true);
    zqFindWSTableKS source(0, 0);
    zqWSTPage page(source, *made.root);
    EXPECT_TRUE(page.scanletDoc);
    page.pageRect = GetPageRect(*made.root);
    GrabSmallRegions(page);
    // Without a table the expected list has no entries, which is also what CellsByRow returns
    // then.
    EXPECT_EQ(CellsByRow(made), std::vector<uint32_t>(barTop == 780 ? 20 : 0, 3));
  }
}

/// Three texts side by side, with a field behind each line or without.
std::string TextsBeside(bool withFields) {
  std::string regions;
  for (const int32_t left : {313, 2080, 3409}) {
    regions += "  Region\n" + Grid(5500, 120, 5, {{left, left + 400}}, {"Seats"});
    // The fields start 100 units behind the end of the text on each line: for the first column the
    // text is at 313 to 713 and the field at 813 to 1113.
    for (int32_t y = 5500; withFields && y < 6100; y += 120)
      regions += "    Annot kind=TextField y" + std::to_string(y) + ".." + std::to_string(y + 60) + " x" +
                 std::to_string(left + 500) + ".." + std::to_string(left + 800) + "\n";
  }
  // Only the third of the five rows has these two further texts, to the right of the last column.
  return regions + Grid(5740, 120, 1, {{4250, 4350}, {4500, 4600}}, {"Yes"});
}

/// As the cells of a table are.
void WriteRowByRow(zqCSO& page) {
  std::vector<zqCSO*> lines = ObjectsUnder(page, zqTypeTextLine);
  // The sort is stable, so lines with the same top keep their order in the tree, which here is
  // from left to right. The serial numbers then rise along each row before they go on to the next.
  std::ranges::stable_sort(lines, {}, [](zqCSO* line) { return PlaceOf(*line).top; });
  uint32_t serial = 40000;
  for (zqCSO* line : lines) line->m_serial = ++serial;
}

TEST(WhiteSpaceTables, AreNotMadeOfFormsSideBySide) {
  // Each text names the field behind it. What stands beside it in the row would be heard between the two.
  for (const bool isForm : {false, true}) {
    // The texts and their order of writing are the same in both rounds, so the fields alone decide
    // between a table and none.
    TestPage page(kSheet + TextsBeside(isForm));
    WriteRowByRow(*page.root);
    ASSERT_TRUE(zqFindWSTableKS(0, 0).Process(page.root.get()));
    EXPECT_EQ(TablesUnder(*page.root).size(), isForm ? 0u : 1u);
  }
}

TEST(WhiteSpaceTables, TakeInNoTitleOnABarAboveThem) {
  // Rows stand above the bar in columns like those below it, and the two texts of the title stand
  // apart like cells. The one table has to begin under the title all the same, so the upper rows
  // are not in it either.
  TestPage page(kSheet +
                ("  Region\n" + Grid(5040, 120, 2, {{308, 700}, {2080, 2500}, {3409, 4600}}, {"Boats"}) +
                 "  Region @title\n" + Grid(5305, 120, 1, {{335, 877}, {1106, 1555}}, {"Part 5", "Seats"})) +
                TextsBeside(false));
  WriteRowByRow(*page.root);
  for (const int32_t y : {5283, 5400})  // the edges of the bar that it stands on
    zqOrthogonalLines::AddBeam({y, y + 1, 300, 4820}, zqBeamRuling);
  ASSERT_TRUE(zqFindWSTableKS(0, 0).Process(page.root.get()));
  const std::vector<zqTable*> tables = TablesUnder(*page.root);
  ASSERT_EQ(tables.size(), 1u);
  EXPECT_GT(PlaceOf(*tables[0]).top, PlaceOf(*page["title"]).bottom);
}

TEST(WhiteSpaceTables, AreMadeOfTheFieldsOfAForm) {
  const auto at = [](const std::string& y) {
    return "  Section\n    Annot y" + y + " x600..1400\n    Annot y" + y + " x1600..2400\n";
  };
  TestPage page(kSheet + ("  Section\n" + Grid(1000, 100, 1, {{600, 900}, {1600, 1900}}, {"Name", "Pier"})) +
                at("1100..1180") + at("1220..1300"));
  uint32_t serial = 40000;  // the sections of a form are made one after the other
  for (zqCSO* section : ObjectsUnder(*page.root, zqTypeSection)) section->m_serial = ++serial;
  for (zqCSO* field : ObjectsUnder(*page.root, zqTypeAnnot))
    static_cast<zqAnnot*>(field)->m_kind = zqAnnotTextField;
  // The mode is set before the step runs, as the fields are to be read as those of a form.
  page.session->m_process.m_mode = zqModeForm;
  ASSERT_TRUE(zqGroupWSTableKS(0, 0).Process(page.root.get()));
  // One row comes from the section with the labels and one from each section with fields, all with
  // two cells.
  EXPECT_EQ(CellsByRow(page), std::vector<uint32_t>(3, 2));
}

TEST(WhiteSpaceTables, JoinTheLinesOfWrappedCells) {
  // Three labels, each with five lines of text below it and to its right.
  std::string lines;
  // Each label is 60 units high, and its text starts 10 units below it, so no line shares its
  // height with another. That makes 3 * 6 = 18 rows at first.
  for (const int32_t top : {1000, 1500, 2000})
    lines += Grid(top, 70, 1, {{600, 900}}, {"label"}) + Grid(top + 70, 70, 5, {{1200, 3000}}, {"text"});
  TestPage page(kSheet + ("  Table\n" + lines));
  const zqRect area(950, 2500, 550, 3050);
  zqAreaText text = LineUpTextLines(*page.root, area);
  ASSERT_EQ(text.ySegs.Count(), 18);
  // The segments are changed in place, which is why the count is checked before.
  ASSERT_TRUE(RePackYSegs(text.matrix, text.ySegs, area));
  // Each label is joined with the five lines below it: 1000 to 1060 and the last line at 1350 to
  // 1410 give {1000, 1410}. The last row is led on to the lower edge of the area at 2500, although
  // its text ends at 2410.
  EXPECT_EQ(std::vector(text.ySegs.begin(), text.ySegs.end()),
            (std::vector<zqSegm>{{1000, 1410}, {1500, 1910}, {2000, 2500}}));
}

TEST(WhiteSpaceTables, LoseNothingWhenTheyRearrangeAPage) {
  TestPage made(R"(Page
  Section @section
    Paragraph
    Paragraph
      TextLine "hidden" layer=1
    Artifact @artifact
      TextLine "draft"
    Image
  Table @table
)");
  made.ShowLayers(1);
  zqGroupWSTableKS source(0, 0);
  zqWSTPage page(source, *made.root);
  zqCSO* const sections[] = {made["section"]};
  // The section is held before it is dissolved. Afterwards the page is asked for it by this handle
  // and answers null, so nobody has to touch the old pointer.
  const zqHeldObject section(*sections[0]);
  // The image and the artifact are dealt with while the section still stands, and only then is it
  // dissolved.
  EXPECT_TRUE(MoveGraphicToTable(page, *sections[0], made.Get<zqTable>("table")));
  EXPECT_TRUE(CvtArtifactToTextLine(page, *made["artifact"]));
  EXPECT_TRUE(ResolveFormTableSections(page, sections));
  EXPECT_EQ(page.objects.Find(section), nullptr);
  EXPECT_EQ(GetTopLogicalTableData(PlaceOf(*made["table"])), nullptr);
  // The image is now in the table, and the text of the artifact has become a line on the page
  // itself.
  EXPECT_EQ(made["table"]->NumKidsOfType(zqTypeImage), 1u);
  EXPECT_EQ(made.root->NumKidsOfType(zqTypeTextLine), 1u);
  // Both texts must still be found, as taking the section apart may remove only the wrapping and
  // not the content.
  EXPECT_TRUE(Contains(made.Text(), "hidden") && Contains(made.Text(), "draft")) << made.Text();
}

}  // namespace
}  // namespace wst
