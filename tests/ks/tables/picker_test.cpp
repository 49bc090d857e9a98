/*
 * Checks that a table can be picked by a point or a rectangle on the page. Pick puts the
 * coordinates into the session as parameter overrides, and the steps then run on the page tree.
 * One test has a table made from loose lines and text, with and without an own copy of the page;
 * the other has an existing table taken apart and put back. The results are read from the tree,
 * mostly as the joined text of its runs.
 */
#include <gtest/gtest.h>

#include "ks/cleanup/ruling_lines/orthogonal_lines.h"
#include "ks/tables/cells/make_rows_and_cells.h"
#include "ks/tables/picker/create_table_from_coords.h"
#include "ks/tables/picker/lift_table.h"
#include "ks/tables/table_content.h"
#include "model/table.h"
#include "run/session.h"
#include "tests/model/page_text.h"

namespace {

/// A heading, a ruled table of two by two, and a note, as they are loaded.
constexpr char kLoosePage[] = R"(Page y0..6600 x0..5100
  TextRun "Heading" y500..600 x600..1200 @heading
  HorzLine y1000..1004 x600..2604
  HorzLine y1300..1304 x600..2604
  HorzLine y1600..1604 x600..2604
  VertLine y1000..1604 x600..604
  VertLine y1000..1604 x1600..1604
  VertLine y1000..1604 x2600..2604
  TextRun "a" y1100..1200 x700..760
  TextRun "b" y1100..1200 x1700..1760
  TextRun "c" y1400..1500 x700..760
  TextRun "d" y1400..1500 x1700..1760
  TextRun "Note" y3000..3100 x600..900
)";

/// A rectangle without extent is a point.
void Pick(TestPage& page, const zqRect& rect) {
  zqProcessSession& run = page.session->m_process;
  run.m_mode = zqModeTable;
  // Coordinates come as top, bottom, left, right. The point {1250, 1250, 1200, 1200} gives mode 1
  // with X 1200 and Y 1250; a real rectangle gives mode 2. The bounds are set in both modes, so
  // none is left from an earlier pick.
  const std::pair<const char*, int32_t> parameters[] = {{"Table Picker Mode", rect.IsValid() ? 2 : 1},
                                                        {"Table Picker X", rect.left},
                                                        {"Table Picker Y", rect.top},
                                                        {"Table Picker Minimum X", rect.left},
                                                        {"Table Picker Maximum X", rect.right},
                                                        {"Table Picker Minimum Y", rect.top},
                                                        {"Table Picker Maximum Y", rect.bottom}};
  for (const auto& [name, value] : parameters) run.SetParameterOverride(name, static_cast<uint32_t>(value));
}

std::string TextOf(zqCSO& root) {
  zqTmpStr<char> text;
  // The runs are joined in tree order without a space, so the expected strings check both what is
  // left and its order.
  for (zqCSO* run : ObjectsUnder(root, zqTypeTextRun)) run->AppendTextString(text);
  return text.length() > 0 ? std::string(text) : "";
}

TEST(TablePicker, DeletesOtherContentOnlyFromItsOwnCopy) {
  // The first rectangle lies 30 to 50 units inside the outer rules, and the table still gets all
  // four texts.
  const struct {
    const char* what;
    zqRect pick;
    const char* table;  ///< null for none
    bool ruled;
  } cases[] = {
      {"point in the grid", {1250, 1250, 1200, 1200}, "abcd", true},
      {"rectangle just short of it", {1030, 1580, 650, 2550}, "abcd", true},
      {"rectangle around text", {2900, 3200, 500, 1000}, "Note", false},
      {"point in the blank", {5000, 5000, 3000, 3000}, nullptr, false},
  };
  for (const auto& [what, pick, text, ruled] : cases) {
    for (const bool ownCopy : {false, true}) {
      SCOPED_TRACE(std::string(what) + (ownCopy ? ", own copy" : ""));
      TestPage page(kLoosePage);
      Pick(page, pick);
      page.session->m_process.SetProcessStatus(zqStateProcessCallbacks, ownCopy);
      ASSERT_TRUE(zqOrthogonalLines(0, 0).Process(page.root.get()));
      // On an own copy the step reports success even for a pick in the blank, since it has emptied
      // the page. On the shared page the same pick changes nothing and returns false.
      EXPECT_EQ(zqCreateTableFromCoords(0, 0).Process(page.root.get()), text != nullptr || ownCopy);
      EXPECT_EQ(TextOf(*page.root), !ownCopy ? "HeadingabcdNote" : text ? text : "");

      const std::vector<zqTable*> tables = TablesUnder(*page.root);
      ASSERT_EQ(tables.size(), text ? 1u : 0u);
      // Without a table there is no tables[0] to look at.
      if (!text) continue;
      EXPECT_EQ(TextOf(*tables[0]), text);
      EXPECT_EQ(tables[0]->IsWhiteSpace(true, true), !ruled);
      EXPECT_TRUE(zqMakeRowsAndCells(0, 0).Process(tables[0]));
      // The ruled table falls into its two by two cells, while a table made around plain text is a
      // single cell.
      EXPECT_EQ(CellsUnder(*tables[0]).size(), ruled ? 4u : 1u);
    }
  }
}

TEST(TablePicker, LiftedTableReturnsToItsPlace) {
  TestPage page(R"(Page y0..6600 x0..5100
  Paragraph "Heading" y500..600
  Container
    Paragraph "Before" y700..800
    Table y1000..1600 x600..2600 @table
      TextRun "own" y1100..1200 x700..900 @own
    Paragraph "After" y2000..2100
  TextRun "loose" y1400..1500 x700..900 @loose
  TextRun "Foot" y6000..6100 x700..900
)");
  // The point lies between "After" and "Foot", outside the table, so nothing may be lifted.
  Pick(page, {5000, 5000, 700, 700});
  EXPECT_FALSE(zqGetTableFromCoords(0, 0).Process(page.root.get()));

  Pick(page, {1300, 1300, 700, 700});
  ASSERT_TRUE(zqGetTableFromCoords(0, 0).Process(page.root.get()));
  // Lifting leaves the content on the page itself and no table in the tree, so later steps can
  // treat it as loose text.
  EXPECT_EQ(page["own"]->Parent(), page.root.get());
  EXPECT_TRUE(TablesUnder(*page.root).empty());
  ASSERT_TRUE(zqSetTableFromCoords(0, 0).Process(page.root.get()));
  // The table is back between "Before" and "After" inside the container. It has also taken in
  // "loose", which lies within its 1000 to 1600, while "Foot" stays outside.
  EXPECT_EQ(TextOf(*page.root), "HeadingBeforelooseownAfterFoot");
  EXPECT_EQ(TextOf(*page["table"]), "looseown");
  // Only the table is marked as created; the text that was lifted with it keeps its unmarked
  // state.
  EXPECT_TRUE(page["table"]->m_created);
  EXPECT_FALSE(page["own"]->m_created);
}

}  // namespace
