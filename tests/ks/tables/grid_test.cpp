/*
 * Checks how ruling lines become table grids. H, V and Grid make lines as plain rectangles; Build
 * puts them into one zqTblPrototype, whose cells Spans writes as a short text to compare, while
 * Bake gives them to a zqTableBaker, which sorts them into tables, bare frames and doubtful grids.
 * The first tests look at a single grid: its rotation, repair, merging and loading. The last ones
 * look at the sorting and send random lines through both ways.
 */
#include <gtest/gtest.h>

#include <random>
#include <string>
#include <vector>

#include "foundation/complex.h"
#include "foundation/histogram.h"
#include "ks/tables/grid/prototype.h"
#include "ks/tables/grid/table_baker.h"

namespace {

using Rules = std::vector<zqRect>;

// Rules 4 units thick, from the one crossing rule to the other.
zqRect H(int y, int from, int to) { return {y, y + 4, from, to + 4}; }
// Rectangles are given as top, bottom, left, right. The far end gets 4 units more to cover the
// crossing rule there: V(100, 100, 700) is {100, 704, 100, 104} and ends level with the lower edge
// of H(700, 100, 900).
zqRect V(int x, int from, int to) { return {from, to + 4, x, x + 4}; }

// The loops include the last index, as n cells need n + 1 rules: Grid(2, 2) has rules at 100, 300
// and 500 both ways.
Rules Grid(int rows, int cols, int top = 100, int left = 100, int step = 200) {
  Rules rules;
  for (int row = 0; row <= rows; ++row) rules.push_back(H(top + row * step, left, left + cols * step));
  for (int col = 0; col <= cols; ++col) rules.push_back(V(left + col * step, top, top + rows * step));
  return rules;
}

// The left side is taken as a copy, so a constant such as the frame below can be the start of
// several cases.
Rules operator+(Rules a, const Rules& b) {
  a.insert(a.end(), b.begin(), b.end());
  return a;
}

// An EXPECT is used because ASSERT macros return without a value and do not compile in a function
// that returns one.
zqTblPrototype Build(const Rules& rules) {
  zqTblPrototype grid;
  for (const zqRect& rule : rules) grid.AddBeam(rule, 100, zqBeamRuling);
  EXPECT_EQ(grid.RecalculateTable(nullptr), zqStatusOK);
  return grid;
}

/// Row by row the spans of the cells, "." where none starts.
std::string Spans(const zqTblPrototype& grid, int rotation = 0) {
  // At 90 and 270 degrees the rows of the text are columns of the grid, so the bounds of both
  // loops change places, while GetCell is asked in turned coordinates.
  const bool turned = rotation % 180 != 0;
  std::string text;
  for (int row = 0; row < (turned ? grid.GetNumbOfCols() : grid.GetNumbOfRows()); ++row) {
    text += row > 0 ? " /" : "";
    for (int col = 0; col < (turned ? grid.GetNumbOfRows() : grid.GetNumbOfCols()); ++col) {
      int32_t rows = 0, cols = 0;
      text += text.empty() ? "" : " ";
      text += grid.GetCell(row, col, &rows, &cols, nullptr, nullptr, rotation)
                  ? std::to_string(rows) + "x" + std::to_string(cols)
                  : ".";
    }
  }
  return text;
}

// The inner column rule starts at 300, below the head, so the first row is one cell over two
// columns and the grid has 5 cells instead of 6.
const Rules kWideHead = {H(100, 100, 900), H(300, 100, 900), H(500, 100, 900), H(700, 100, 900),
                         V(100, 100, 700), V(900, 100, 700), V(500, 300, 700)};

// At 90 degrees the first row runs up the left column from the bottom, so the wide head comes
// last, at (0, 2), and spans two rows. At 180 the bottom right cell is first, and at 270 the head
// is.
TEST(TableGrid, CellsFollowTheRotationOfTheText) {
  const zqTblPrototype grid = Build(kWideHead);
  EXPECT_EQ(grid.GetNumbOfCells(), 5);
  EXPECT_TRUE(grid.SpanSumIsCorrect());
  EXPECT_EQ(Spans(grid, 0), "1x2 . / 1x1 1x1 / 1x1 1x1");
  EXPECT_EQ(Spans(grid, 90), "1x1 1x1 2x1 / 1x1 1x1 .");
  EXPECT_EQ(Spans(grid, 180), "1x1 1x1 / 1x1 1x1 / 1x2 .");
  EXPECT_EQ(Spans(grid, 270), "2x1 1x1 1x1 / . 1x1 1x1");

  const auto outer = [&](int row, int col, int rotation) {
    zqRect rect;
    grid.GetCell(row, col, nullptr, nullptr, &rect, nullptr, rotation);
    return rect;
  };
  // Outer rectangles take in the rules on both sides: the head reaches from the top of the rule at
  // 100 to the bottom of the one at 300, which is 304.
  EXPECT_EQ(outer(0, 0, 0), zqRect(100, 304, 100, 904));
  EXPECT_EQ(outer(0, 0, 90), zqRect(500, 704, 100, 504));
  EXPECT_EQ(outer(0, 2, 90), zqRect(100, 304, 100, 904));
  EXPECT_EQ(outer(0, 0, 180), zqRect(500, 704, 500, 904));
  EXPECT_FALSE(outer(-1, 0, 0).IsValid() || outer(3, 0, 0).IsValid());
  zqRect column;
  // Turned by 90 degrees, column 0 is the lowest row. The inner rectangle leaves the rules out,
  // hence 504 to 700 and not 500 to 704.
  grid.GetColRect(0, nullptr, &column, 90);
  EXPECT_EQ(column, zqRect(504, 700, 104, 900));
}

TEST(TableGrid, IsMadeOfImperfectLines) {
  const std::string twoByTwo = "1x1 1x1 / 1x1 1x1";
  const Rules frame = Grid(1, 1, 100, 100, 400);
  // The flaws are small beside cells of 200 units: the second rule lies 4 units below the first,
  // the break is 6 units wide, and the short ends stop 14 units before the frame. The line in a
  // cell touches no column rule, so it starts no row.
  const std::pair<const char*, Rules> cases[] = {
      {"no border", {H(300, 100, 500), V(300, 100, 500)}},
      {"double rule", Grid(2, 2) + Rules{H(308, 100, 500)}},
      {"broken line", frame + Rules{V(300, 100, 500), H(300, 100, 200), H(300, 210, 500)}},
      {"ends that miss", frame + Rules{V(300, 118, 482), H(300, 118, 482)}},
      {"short top line",
       {H(100, 100, 300), H(300, 100, 500), H(500, 100, 500), V(100, 100, 500), V(300, 100, 500),
        V(500, 100, 500)}},
      {"line in a cell", Grid(2, 2) + Rules{H(200, 150, 250)}},
  };
  for (const auto& [what, rules] : cases) {
    zqTblPrototype grid = Build(rules);
    EXPECT_TRUE(grid.IsValid(true, true)) << what;
    EXPECT_EQ(Spans(grid), twoByTwo) << what;
  }
}

// The column rule begins above the row rule at 300 but does not reach the top. From 140 it is led
// on to the frame. From 260 only a stub of 40 units stands out, which is cut back, so the upper
// row becomes one cell, unless text stands beside the stub.
TEST(TableGrid, LooseEndsAreLedOnOrCutBack) {
  const Rules base = Grid(1, 1, 100, 100, 400) + Rules{H(300, 100, 500)};
  zqHistogram besideStub({260, 300});
  const struct {
    int top;
    const zqHistogram* text;
    const char* spans;
  } cases[] = {{140, nullptr, "1x1 1x1 / 1x1 1x1"},
               {260, nullptr, "1x2 . / 1x1 1x1"},
               {260, &besideStub, "1x1 1x1 / 1x1 1x1"}};
  for (const auto& [top, text, spans] : cases) {
    zqTblPrototype grid = Build(base + Rules{V(300, top, 500)});
    EXPECT_FALSE(grid.IsValid(true, true)) << top;
    EXPECT_TRUE(grid.RepairBeams(0, text)) << top;
    EXPECT_EQ(Spans(grid), spans) << top;
  }
}

// MergeRows and MergeCols take the rows or columns out of the grid, while MergeCells keeps all
// nine places and leaves "." where the large cell covers them. Both ends of a range count, and a
// reversed range such as (2, 1) changes nothing.
TEST(TableGrid, MergesBlocks) {
  const auto merged = [](auto merge) {
    zqTblPrototype grid = Build(Grid(3, 3));
    merge(grid);
    grid.RecalculateTable(nullptr);
    return Spans(grid);
  };
  EXPECT_EQ(merged([](auto& grid) { grid.MergeRows(0, 1); }), "1x1 1x1 1x1 / 1x1 1x1 1x1");
  EXPECT_EQ(merged([](auto& grid) { grid.MergeCols(0, 2); }), "1x1 / 1x1 / 1x1");
  EXPECT_EQ(merged([](auto& grid) { grid.MergeCells(0, 0, 1, 1); }), "2x2 . 1x1 / . . 1x1 / 1x1 1x1 1x1");
  EXPECT_EQ(merged([](auto& grid) { grid.MergeRows(2, 1); }), Spans(Build(Grid(3, 3))));
}

TEST(TableGrid, LoadsTheBeamsOfAFinderBeforeDrawnOnes) {
  zqList beams;
  Build(kWideHead).depot.StoreTableBeams(0, beams);
  EXPECT_EQ(beams.GetCount(), kWideHead.size());
  zqBeam drawn;
  drawn.rect = H(600, 0, 2000);
  // The list must not free this beam, which lives on the stack.
  beams.Append(0, nullptr, &drawn, zqNotOwned);

  // With ownFirst the drawn line at 600 is left out, which gives 4 row rules and 3 rows; without
  // it there are 5 and 4.
  for (const bool ownFirst : {true, false}) {
    zqTblPrototype grid({100, 704, 100, 904});
    int32_t horz = 0, vert = 0;
    grid.LoadBeamsIntoTable(&beams, &horz, &vert, ownFirst);
    EXPECT_EQ(horz, ownFirst ? 4 : 5);
    EXPECT_EQ(vert, 3);
    grid.RecalculateTable(&grid.outerRect);
    EXPECT_EQ(grid.GetNumbOfRows(), horz - 1);
    EXPECT_EQ(grid.innerRect, zqRect(104, 700, 104, 900));
    // A position up to 535 still counts as the rule at 500 to 504, and 536 no longer does. The
    // drawn rule at 600 is too far off to change this in the second round.
    EXPECT_TRUE(grid.BeamExistsInTable(true, 535, nullptr));
    EXPECT_FALSE(grid.BeamExistsInTable(true, 536, nullptr));
  }
}

/// The tables that are left by rows and columns, then the frames and the doubtful grids.
std::string Bake(const Rules& rules, int32_t type = zqBeamRuling) {
  zqTableBaker baker;
  baker.depot.area = {0, 20000, 0, 5100};
  for (const zqRect& rule : rules) baker.depot.AddBeam(rule, 100, type);
  zqList frames, doubtful;
  baker.MakeAllTables(&frames, &doubtful);
  std::string text;
  // Tables are listed in the order of their components, not of their lines: of "two tables" the
  // lower one is given first, yet the upper 3x3 is named first.
  for (int32_t n = 0; n < baker.depot.compCount; ++n) {
    zqTblPrototype grid;
    baker.depot.ExtractNthTableComponent(n, grid);
    text += std::to_string(grid.GetNumbOfRows()) + "x" + std::to_string(grid.GetNumbOfCols()) + " ";
  }
  for (uint32_t i = 0; i < frames.GetCount(); ++i) text += "frame ";
  for (uint32_t i = 0; i < doubtful.GetCount(); ++i) text += "doubtful ";
  return text;
}

TEST(TableBaker, SortsOutWhatIsNoTable) {
  Rules stacked = Grid(16, 6) + Grid(16, 6, 4000) + Rules{V(100, 100, 7200)};
  // The left rules of both grids give way to one long rule that ties them together. Row rules also
  // start at 100, so the height of 16 * 200 + 4 is needed to tell them apart.
  std::erase_if(stacked, [](const zqRect& rule) { return rule.left == 100 && rule.Height() == 3204; });
  // A row rule has a gap of one column, and a column rule ends where the gap begins.
  Rules corner = Grid(4, 5) + Rules{H(500, 100, 500), H(500, 700, 1100), V(500, 100, 500)};
  std::erase(corner, H(500, 100, 1100));
  std::erase(corner, V(500, 100, 900));

  // The baker asks for more than a prototype does: the cross that Build turns into two by two
  // cells yields nothing here.
  const struct {
    const char* what;
    Rules rules;
    const char* result;
  } cases[] = {
      {"a cross", {H(300, 100, 500), V(300, 100, 500)}, ""},
      {"only rows", {H(100, 100, 900), H(300, 100, 900)}, ""},
      {"a box", Grid(1, 1), "frame "},
      {"two tables", Grid(4, 2, 2000) + Grid(3, 3), "3x3 4x2 "},
      {"a tiny grid", Grid(2, 2, 100, 100, 25), "doubtful "},
      {"a stray line", Grid(3, 3) + Rules{H(400, 700, 1500)}, "3x3 "},
      {"a grid in a cell", Grid(2, 2, 100, 100, 1000) + Grid(3, 3, 300, 300), "2x2 doubtful "},
      {"off the page", Grid(3, 3, 100, 4900), ""},
      {"a loose end", Grid(3, 3) + Rules{H(400, 100, 400)}, "doubtful "},
      {"a corner inside", corner, "4x5 "},
      {"tables on a string", stacked, "16x6 16x6 "},
  };
  for (const auto& [what, rules, result] : cases) EXPECT_EQ(Bake(rules), result) << what;
  EXPECT_EQ(Bake(Grid(3, 3), zqBeamVirtual), "");
}

TEST(TableBaker, KnotsAreThoseOfAllPairsAndAnyLinesAreBorne) {
  std::mt19937 random(5);
  // Places lie 100 apart with shifts of 0, 15 or 30, so that lines often meet, nearly meet or just
  // miss each other.
  const auto place = [&] { return static_cast<int>(random() % 12 * 100 + random() % 3 * 15); };
  for (int round = 0; round < 300; ++round) {
    Rules rules = round % 2 ? Grid(3, 3, 0, 0, 400) : Rules{};
    for (int i = 0; i < 2 + round % 25; ++i) {
      const int at = place(), a = place(), b = place();
      // Even turns add a column rule and odd ones a row rule, so two lines already give one of
      // each. The 30 units keep a length when both ends fall on the same place.
      rules.push_back((i % 2 ? H : V)(at, std::min(a, b), std::max(a, b) + 30));
    }
    // The result is not looked at; any set of lines only has to be got through.
    Bake(rules);
    zqTblPrototype grid = Build(rules);
    grid.depot.CalcIntersectMatrix();
    const zqTblDepot& depot = grid.depot;
    for (int32_t i = 0; i < std::ssize(depot.horzBeams); ++i) {
      for (int32_t j = 0; j < std::ssize(depot.vertBeams); ++j) {
        const int32_t code =
            CalcIntersType(depot.horzBeams[i].rect, depot.vertBeams[j].rect, depot.intersTol);
        ASSERT_EQ(depot.GetInters(i, j), code) << round;
        // The same knot is asked for from the side of the column rules, so the indices change
        // places.
        ASSERT_EQ(depot.knots.Code(zqVertLines, j, i), code) << round;
      }
    }
    grid.RepairBeams(round % 4 * 90, nullptr);
    Spans(grid, round % 4 * 90);
  }
}

}  // namespace
