/*
 * Checks where the tags of found form fields are put into a tagged page. The fixture lays out a
 * page, marks the run as tagged and puts a form page into the page keeper, where the tagging step
 * looks for fields. A test adds its fields first and calls Tag afterwards, then compares the tree
 * as text or counts the kids of a cell.
 */
#include <gtest/gtest.h>

#include "ks/common/tree_tools.h"
#include "ks/forms/tagging/place_fields.h"
#include "model/container.h"
#include "model/forms/form_page.h"
#include "model/table_cell.h"
#include "run/session.h"
#include "tests/model/page_text.h"

namespace {

/// A tagged page, in which a search has found fields.
class TaggedPage : public TestPage {
 public:
  explicit TaggedPage(std::string_view text) : TestPage(text), m_form(new zqFormPage) {
    session->m_process.m_status = zqStateTagged;
    // The keeper owns the form page from here on, so the fixture keeps a plain pointer and must
    // not delete it.
    zqKS::SetGlobalKeeper(zqKeeperPage, kFormObjectsKeeper, m_form, zqOwned);
  }
  // Frees the form page and the fields in it; m_form dangles afterwards.
  ~TaggedPage() { session->m_process.m_keeper.FreeAll(zqKeeperPage); }

  void Field(const wchar_t* name, const zqRect& rect, zqFormType kind = zqFormFillInSL) {
    zqFormField& field = m_form->Adopt(std::make_unique<zqFormField>(kind));
    field.SetDescription(name);
    field.SetRect(rect);
  }
  /// The tags, with the names of the new fields.
  std::string Tag() {
    EXPECT_TRUE(zqTagFormFields(0, 0).Process(root.get()));
    return Text();
  }

 private:
  zqFormPage* m_form;  // the keeper's
};

TEST(TagFormFields, EachStandsBesideTheTextOfItsOwnRow) {
  TaggedPage page(R"(Page
  Paragraph
    TextRun "Name:" y1000..1100 x600..900
    TextRun " " y1000..1100 x900..930
  Paragraph
    TextRun "Street and number:" y1200..1300 x600..1500
  Paragraph
    TextRun "Yes" y1400..1500 x800..1000
  Artifact
    TextRun "Page 1" y1800..1900 x600..900
)");
  // Two fields on one row keep their order from left to right: the first begins at x1800, the last
  // at x2500, and both follow the name.
  page.Field(L"first", {980, 1110, 1800, 2400});
  page.Field(L"last", {980, 1110, 2500, 3000});
  page.Field(L"street", {1180, 1310, 1800, 3000});
  // The box ends at x760, before its word begins at x800, so its tag goes in front of the text.
  page.Field(L"yes", {1410, 1490, 680, 760}, zqFormToggleBtn);
  // This shares its row with an artifact, which takes no tags; the field ends up in the last
  // paragraph instead.
  page.Field(L"foot", {1800, 1900, 1800, 3000});
  EXPECT_EQ(page.Tag(), R"(Page
  Paragraph
    TextRun "Name:"
    TextRun " "
    Container tag=Form alt=first
    Container tag=Form alt=last
  Paragraph
    TextRun "Street and number:"
    Container tag=Form alt=street
  Paragraph
    Container tag=Form alt=yes
    TextRun "Yes"
    Container tag=Form alt=foot
  Artifact
    TextRun "Page 1"
)");
}

TEST(TagFormFields, AnEmptyCellIsFoundByItsNeighbours) {
  constexpr const char* kTable = R"(Page
  Table
    TableRow
      TableCell
        TextRun "Name" y1000..1100 x600..900
      TableCell
        TextRun "Born" y1000..1100 x2000..2200
    TableRow
      TableCell
      TableCell @second
    TableRow
      TableCell
      TableCell @third
)";
  // The cells must be found both with fixed sizes and without them, when just the neighbours with
  // text tell where rows and columns lie.
  for (const bool sized : {false, true}) {
    TaggedPage page(kTable);
    for (zqTableCell* cell : zqCollect<zqTableCell>(*page.root, zqTypeTableCell)) {
      cell->m_widthFixed = cell->m_heightFixed = sized;
      cell->m_width = 1400;
      cell->m_height = 200;
    }
    const int32_t row = 200;  // high, as without sizes, too: each is twice as high as its text
    // The fields lie one and two rows below the heading "Born" and begin at its left edge, x2000.
    // So the first belongs to the second row, at y1200, and the other to the third, at y1400.
    page.Field(L"a", {1000 + row, 1100 + row, 2000, 3000});
    page.Field(L"b", {1000 + 2 * row, 1100 + 2 * row, 2000, 3000});
    page.Tag();
    EXPECT_EQ(page["second"]->NumKids(), 1u) << page.Text();
    EXPECT_EQ(page["third"]->NumKids(), 1u) << page.Text();
  }
}

}  // namespace
