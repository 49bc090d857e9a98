#include "model/table.h"

#include <gtest/gtest.h>

#include <string>

#include "model/table_cell.h"
#include "run/session.h"
#include "tests/model/page_text.h"

namespace {

std::string TextOf(const zqCSO& object) {
  zqTmpStr<char> text;
  object.GetTextString(text);
  return std::string(text, static_cast<size_t>(text.length()));
}

/// The rows of a table, each cell as its text with its place on the grid.
std::string Grid(zqCSO& table) {
  std::string out;
  for (zqCSO* row = table.FirstKidOfType(zqTypeTableRow); row; row = row->NextSiblingOfType(zqTypeTableRow)) {
    if (!out.empty()) out += " / ";
    for (zqCSO* kid = row->FirstKidOfType(zqTypeTableCell); kid;
         kid = kid->NextSiblingOfType(zqTypeTableCell)) {
      const auto& cell = static_cast<const zqTableCell&>(*kid);
      out += TextOf(cell) + std::to_string(cell.m_rowIndex) + std::to_string(cell.m_colIndex);
    }
  }
  return out;
}

constexpr char kSpans[] = R"(Page
  Table @table y500..590 x1000..1300
    TableRow
      TableCell "A" @A rowspan=2 100x90
      TableCell "B" @B colspan=2 200x40
    TableRow
      TableCell "C" @C 120x50
      TableCell "D" @D 999x50
)";

TEST(Table, SpansAreNumberedMeasuredAndMirrored) {
  TestPage page(kSpans);
  auto& table = page.Get<zqTable>("table");
  EXPECT_TRUE(table.m_regular);
  table.CalculateRegular();
  EXPECT_FALSE(table.m_regular);
  ASSERT_TRUE(table.SetCellIndices());
  EXPECT_EQ(Grid(table), "A00B01 / C11D12");
  EXPECT_EQ(table.NumRows(), 2u);
  EXPECT_EQ(table.NumCols(), 3u);

  ASSERT_TRUE(table.SetCellBounds());
  const int32_t rows[] = {500, 540, 590}, cols[] = {1000, 1100, 1220, 1300};
  for (uint32_t i = 0; i < 3; ++i) EXPECT_EQ(table.RowCoord(i), rows[i]);
  for (uint32_t i = 0; i < 4; ++i) EXPECT_EQ(table.ColCoord(i), cols[i]);
  EXPECT_EQ(page["D"]->m_visRect, zqRect(540, 590, 1220, 1300)) << "fits the grid, however wide it was";

  page.Get<zqTableCell>("A").SetBorderStyle(zqDirLeft, zqLineDouble, false);
  ASSERT_TRUE(table.Translate(zqWriteLrTb, zqWriteRlTb));
  EXPECT_EQ(Grid(table), "B00A02 / D10C11");
  EXPECT_EQ(page.Get<zqTableCell>("A").BorderStyle(zqDirRight), zqLineDouble);
}

TEST(Table, TranslationAgreesWithTheGeometryInEveryWritingMode) {
  for (int mode = zqWriteLrTb; mode <= zqWriteBtRl; ++mode) {
    TestPage page(R"(Page
  Table @table
    TableRow
      TableCell "A" y100..200 x100..200
      TableCell "B" y100..200 x200..300
      TableCell "C" y100..200 x300..400
    TableRow @second
      TableCell "D" y200..300 x100..200
      TableCell "E" y200..300 x200..300
      TableCell "F" y200..300 x300..400
      Artifact "mark" nowhere
)");
    auto& table = page.Get<zqTable>("table");
    ASSERT_TRUE(table.SetCellIndices());
    const std::string before = Grid(table);
    ASSERT_TRUE(table.Translate(zqWriteLrTb, static_cast<zqWritingMode>(mode)));
    int32_t count = 0;
    zqWritingMode found[2] = {};
    ASSERT_TRUE(table.GetOrder(count, found)) << mode << ": " << Grid(table);
    EXPECT_EQ(count, 1);
    EXPECT_EQ(found[0], mode);
    ASSERT_TRUE(table.Translate(static_cast<zqWritingMode>(mode), zqWriteLrTb));
    EXPECT_EQ(Grid(table), before) << mode;
    EXPECT_NE(TextOf(table).find("mark"), std::string::npos)
        << "a row that goes leaves its other content behind";
  }
}

TEST(Table, OneRowOrColumnLeavesTwoModes) {
  const struct {
    const char* second;  // place of the second cell
    bool rows;           // of its own row
    zqWritingMode first, other;
  } cases[] = {
      {"y100..200 x300..400", false, zqWriteLrTb, zqWriteLrBt},
      {"y100..200 x0..50", false, zqWriteRlTb, zqWriteRlBt},
      {"y300..400 x100..200", false, zqWriteTbRl, zqWriteTbLr},
      {"y0..50 x100..200", false, zqWriteBtRl, zqWriteBtLr},
      {"y300..400 x100..200", true, zqWriteLrTb, zqWriteRlTb},
      {"y0..50 x100..200", true, zqWriteRlBt, zqWriteLrBt},
      {"y100..200 x300..400", true, zqWriteTbLr, zqWriteBtLr},
      {"y100..200 x0..50", true, zqWriteTbRl, zqWriteBtRl},
  };
  for (const auto& c : cases) {
    TestPage page(std::string("Page\n  Table @table\n    TableRow\n      TableCell y100..200 x100..200\n") +
                  (c.rows ? "    TableRow\n" : "") + "      TableCell " + c.second);
    auto& table = page.Get<zqTable>("table");
    ASSERT_TRUE(table.SetCellIndices());
    int32_t count = 0;
    zqWritingMode modes[2] = {};
    ASSERT_TRUE(table.GetOrder(count, modes)) << c.second;
    EXPECT_EQ(count, 2);
    EXPECT_EQ(modes[0], c.first) << c.second;
    EXPECT_EQ(modes[1], c.other) << c.second;
  }
}

TEST(Table, HolesAndAbsurdSpansGetNoGrid) {
  const struct {
    const char* cells;
    bool whole;
    uint32_t rows, cols;
  } cases[] = {
      {"TableCell\n      TableCell\n    TableRow\n      TableCell", false, 0, 0},
      {"TableCell colspan=0\n      TableCell rowspan=-7", true, 1, 2},
      {"TableCell colspan=2147483647\n      TableCell", false, 0, 0},
      {"TableCell rowspan=2147483647", false, 0, 0},
      {"TableCell rowspan=2\n      TableCell colspan=100\n    TableRow\n      TableCell colspan=100", true, 2,
       101},
  };
  for (const auto& c : cases) {
    TestPage page(std::string("Page\n  Table @table\n    TableRow\n      ") + c.cells);
    auto& table = page.Get<zqTable>("table");
    EXPECT_EQ(table.SetCellIndices(), c.whole) << c.cells;
    EXPECT_EQ(table.NumRows(), c.rows) << c.cells;
    EXPECT_EQ(table.NumCols(), c.cols) << c.cells;
    if (!c.whole) {
      const std::string before = page.Text();
      EXPECT_FALSE(table.Translate(zqWriteLrTb, zqWriteRlBt)) << c.cells;
      EXPECT_EQ(page.Text(), before) << "a table without a grid stays as it is";
    }
  }
}

TEST(Table, ATableInACellKeepsItsOwnCells) {
  TestPage page(R"(Page
  Table @outer
    TableRow
      TableCell @cell
        Container
      TableCell
)");
  zqCSO* inner = new zqTable("Table", false);
  ASSERT_TRUE(page["cell"]->FirstKid()->Append(inner));
  auto* row = new zqTableRow("TR", false);
  ASSERT_TRUE(inner->Append(row));
  auto* cell = new zqTableCell("TD", false);
  ASSERT_TRUE(row->Append(cell));
  cell->m_colSpan = 5;
  auto& outer = page.Get<zqTable>("outer");
  outer.CalculateRegular();
  EXPECT_TRUE(outer.m_regular);
  ASSERT_TRUE(outer.SetCellIndices());
  EXPECT_EQ(outer.NumCols(), 2u);
  EXPECT_EQ(row->IndexInTable(), 0);
  EXPECT_EQ(cell->IndexInRow(), 0);
  EXPECT_EQ(page.Get<zqTableCell>("cell").IndexInRow(), 0);
}

TEST(Table, AContinuationIsJoinedWithAllItHolds) {
  constexpr char kPage[] = R"(Page
  Table @first
    TableRow
      TableCell "a"
      TableCell "b"
  Table @second
    TableRow
      TableCell "c"
      TableCell "d"
    Artifact "mark"
    TableRow
      TableCell "e"
        TextLine "hidden" layer=1
      TableCell "f"
)";
  TestPage page(kPage);
  auto& first = page.Get<zqTable>("first");
  auto& second = page.Get<zqTable>("second");
  ASSERT_TRUE(first.SetCellIndices() && second.SetCellIndices());
  EXPECT_FALSE(first.CombineHorz(second)) << "one row beside two";
  EXPECT_EQ(first.NumCols(), 2u);
  EXPECT_EQ(TextOf(second), "cdmarkehiddenf");

  for (uint32_t i = 0; i < 2; ++i) first.SetRowCoord(i, 100 * static_cast<int32_t>(i));
  for (uint32_t i = 0; i < 3; ++i) second.SetRowCoord(i, 500 + 10 * static_cast<int32_t>(i));
  for (uint32_t i = 0; i < 3; ++i) {
    first.SetColCoord(i, 100 * static_cast<int32_t>(i));
    second.SetColCoord(i, 130 * static_cast<int32_t>(i));
  }
  page.ShowLayers(1);
  ASSERT_TRUE(first.CombineVert(second));
  page.ShowLayers(3);
  EXPECT_EQ(Grid(first), "a00b01 / c10d11 / ehidden20f21");
  EXPECT_EQ(page.root->NumKids(true), 1u);
  const int32_t rows[] = {0, 500, 510, 520};
  for (uint32_t i = 0; i < 4; ++i) EXPECT_EQ(first.RowCoord(i), rows[i]);
  EXPECT_EQ(first.ColCoord(1), 130) << "a third piece continues the second";

  std::vector<zqTableRow*> cut{static_cast<zqTableRow*>(first.LastKid(true))};
  ASSERT_TRUE(first.JoinWithRowsAbove(cut));
  page.ShowLayers(3);
  EXPECT_EQ(Grid(first), "a00b01 / cehidden10df11");
  EXPECT_EQ(first.NumRows(), 2u);
  EXPECT_EQ(first.RowCoord(2), 520);

  TestPage cutTwice(R"(Page
  Table @table
    TableRow
      TableCell "a" rowspan=2
      TableCell "b"
    TableRow
      TableCell "c"
    TableRow @second
      TableCell "d"
      TableCell "e"
    TableRow @third
      TableCell "f"
      TableCell "g"
)");
  auto& whole = cutTwice.Get<zqTable>("table");
  cut = {&cutTwice.Get<zqTableRow>("second"), &cutTwice.Get<zqTableRow>("third")};
  ASSERT_TRUE(whole.SetCellIndices() && whole.JoinWithRowsAbove(cut));
  EXPECT_EQ(Grid(whole), "adf00b01 / ceg11");
  EXPECT_EQ(whole.NumRows(), 2u);

  TestPage beside(R"(Page
  Table @first
    TableRow
      TableCell "a"
    TableRow
      TableCell "b"
  Table @second
    TableRow
      TableCell "c" colspan=2
    TableRow
      TableCell "d"
      TableCell "e"
)");
  auto& left = beside.Get<zqTable>("first");
  ASSERT_TRUE(left.SetCellIndices() && beside.Get<zqTable>("second").SetCellIndices());
  ASSERT_TRUE(left.CombineHorz(beside.Get<zqTable>("second")));
  EXPECT_EQ(Grid(left), "a00c01 / b10d11e12");
  EXPECT_EQ(left.NumCols(), 3u);

  TestPage holed(
      "Page\n  Table @first\n    TableRow\n      TableCell\n      TableCell\n"
      "  Table @second\n    TableRow\n      TableCell\n");
  EXPECT_TRUE(holed.Get<zqTable>("first").CombineVert(holed.Get<zqTable>("second"))) << "joined, with a hole";
}

TEST(Table, InAFormTheCellsWithoutFieldsAreHeaders) {
  const std::string head =
      "Page\n  Table @table\n    TableRow\n      TableCell @a\n        Annot kind=TextField\n"
      "      TableCell @b\n        Annot kind=";
  const struct {
    const char* rest;
    const char* tags;
  } cases[] = {{"CheckBox\n      TableCell @c\n", "TD TD TH "}, {"Link\n      TableCell @c\n", "TH TH TH "}};
  for (const auto& c : cases) {
    TestPage page(head + c.rest);
    auto& table = page.Get<zqTable>("table");
    ASSERT_TRUE(table.SetCellIndices());
    std::string tags;
    for (const char* name : {"a", "b", "c"}) page.Get<zqTableCell>(name).m_typeFixed = false;
    table.CalculateCellTypes(true, false, true);
    for (const char* name : {"a", "b", "c"}) tags += page.Get<zqTableCell>(name).GetTag() + std::string(" ");
    EXPECT_EQ(tags, c.tags);
  }
}

TEST(Table, TheFirstRowAndColumnAreDecidedEvenWhereTheBodyIsNot) {
  TestPage page(
      "Page\n  Table @table\n    TableRow\n      TableCell @corner header\n      TableCell @top\n"
      "    TableRow\n      TableCell @left header\n      TableCell @body header\n");
  auto& table = page.Get<zqTable>("table");
  ASSERT_TRUE(table.SetCellIndices());
  for (const char* name : {"corner", "top", "left", "body"}) page.Get<zqTableCell>(name).m_typeFixed = false;
  table.CalculateCellTypes(true, false, false);
  std::string headers;
  for (const char* name : {"corner", "top", "left", "body"})
    if (page.Get<zqTableCell>(name).m_header) headers += name + std::string(" ");
  EXPECT_EQ(headers, "corner top body ");
}

TEST(Table, LinesComeFromTheCells) {
  TestPage page(kSpans);
  auto& table = page.Get<zqTable>("table");
  ASSERT_TRUE(table.SetCellIndices());
  EXPECT_TRUE(table.HasAspect("WhiteSpace"));
  page.Get<zqTableCell>("A").SetBorderStyle(zqDirTop, zqLineDouble, false);
  page.Get<zqTableCell>("B").SetBorderStyle(zqDirTop, zqLineSolid, false);
  page.Get<zqTableCell>("A").SetBorderStyle(zqDirBottom, zqLineDashed, false);
  page.Get<zqTableCell>("B").SetBorderStyle(zqDirBottom, zqLineDotted, false);
  page.Get<zqTableCell>("D").SetBorderStyle(zqDirRight, zqLineInset, false);
  table.CalculateBorderInfo();
  EXPECT_EQ(table.BorderStyle(zqDirTop), zqLineDouble);
  EXPECT_EQ(table.BorderStyle(zqDirBottom), zqLineDashed) << "a cell of two rows ends at the bottom";
  EXPECT_EQ(table.SeparatorStyle(true), zqLineDotted);
  EXPECT_EQ(table.SeparatorStyle(false), zqLineNone);
  EXPECT_EQ(table.BorderStyle(zqDirRight), zqLineInset);
  EXPECT_EQ(table.BorderStyle(zqDirStart), -1);
  table.SetBorderStyle(zqDirRight, static_cast<zqLineStyle>(12));
  EXPECT_EQ(table.BorderStyle(zqDirRight), zqLineInset);
  EXPECT_TRUE(table.HasAspect("lined"));
  EXPECT_FALSE(table.HasAspect(nullptr));
}

TEST(Diagram, MayMoveBetweenAnchorsOnItsPage) {
  TestPage page("Page\n  TextLine @above\n  Figure @figure\n  TextLine @below\n");
  TestPage other("Page\n  TextLine @line\n");
  auto& figure = page.Get<zqFigure>("figure");
  zqCSO *above = page["above"], *below = page["below"];
  const struct {
    zqPlaceRange from;
    zqCSO* fromAnchor;
    zqPlaceRange to;
    zqCSO* toAnchor;
    bool accepted;
  } cases[] = {
      {zqRangeNone, nullptr, zqRangeAny, nullptr, false},
      {zqRangeAfter, nullptr, zqRangeAny, nullptr, false},
      {zqRangeAfter, other["line"], zqRangeAny, nullptr, false},
      {zqRangeAfter, below, zqRangeBefore, above, false},
      {zqRangeFixed, nullptr, zqRangeAny, nullptr, false},
      {zqRangeFixed, above, zqRangeFixed, nullptr, true},
      {zqRangeAfter, above, zqRangeBefore, below, true},
  };
  EXPECT_STREQ(figure.GetPlacementRangeString(), "<undefined>");
  for (const auto& c : cases)
    EXPECT_EQ(figure.SetPlacementRange(c.from, c.fromAnchor, c.to, c.toAnchor), c.accepted) << &c - cases;
  zqPlaceRange from, to;
  zqCSO *first, *last;
  EXPECT_TRUE(figure.GetPlacementRange(from, first, to, last));
  EXPECT_EQ(first, above);
  EXPECT_EQ(last, below);
}

TEST(TableCell, TheTagSettlesTheType) {
  const struct {
    const char* tag;
    bool header;
  } cases[] = {{"TH", true}, {"th", false}, {"TD", false}, {"P", false}};
  for (const auto& c : cases) {
    zqTableCell cell(c.tag, false);
    EXPECT_EQ(cell.m_header, c.header) << c.tag;
    EXPECT_STREQ(cell.GetTag(), c.header ? "TH" : "TD");
    EXPECT_TRUE(cell.m_typeFixed);
    EXPECT_FALSE(cell.WasModified());
  }
  EXPECT_TRUE(zqTableCell().WasModified());
  EXPECT_FALSE(zqTableCell().m_typeFixed);
}

TEST(TableCell, SidesHaveTwoNames) {
  zqTableCell cell("TD", false);
  cell.SetBorderWidth(zqDirBottom, 1.96f, false);
  cell.SetBorderWidth(zqDirEnd, 0.25f, false);
  cell.SetBorderStyle(zqDirStart, zqLineSolid, false);
  cell.SetBorderStyle(static_cast<zqDirection>(3), zqLineInset, false);
  EXPECT_FALSE(cell.WasModified());
  EXPECT_EQ(cell.BorderStyle(zqDirLeft), zqLineSolid);
  EXPECT_EQ(cell.BorderStyle(static_cast<zqDirection>(3)), zqLineNone);
  zqTmpStr<char> widths, styles, colors;
  cell.BorderWidthName(widths);
  EXPECT_STREQ(widths, "[0.0 2.0 0.0 0.3]");
  cell.BorderStyleName(styles);
  EXPECT_STREQ(styles, "[none none solid none]");
  cell.BorderColorName(colors);
  EXPECT_STREQ(colors, "<none>");
}

}  // namespace
