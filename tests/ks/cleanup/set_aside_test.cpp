// What is taken out of a page's tree for the analysis has to come back: else it vanishes from the page.

#include <gtest/gtest.h>

#include "ks/cleanup/artifacts/background_graphics.h"
#include "ks/cleanup/artifacts/compress_graphics.h"
#include "ks/cleanup/finish/clean_up_objects.h"
#include "ks/cleanup/prepare/break_up_objects.h"
#include "ks/cleanup/prepare/remove_structure.h"
#include "ks/cleanup/prepare/stored_structure.h"
#include "ks/common/tree_tools.h"
#include "ks/structure/order/order_figures.h"
#include "model/container.h"
#include "model/text_run.h"
#include "run/session.h"
#include "tests/model/page_text.h"

namespace {

// Sets the process status before a source runs. The destructor's body comes before that of
// TestPage, so what was kept for page and document is freed while the session still stands.
struct Page : TestPage {
  Page(std::string_view text, uint32_t status) : TestPage(text) { session->m_process.m_status = status; }
  ~Page() { session->m_process.m_keeper.FreeAll(zqKeeperPage | zqKeeperDoc); }

  // Makes a fresh source for each type and runs them from left to right on the root; the first
  // that fails stops the rest. The sources die with the call, so what a later call brings back
  // must be kept outside them.
  template <class... Sources>
  bool Run() {
    return (Sources(0, 0).Process(root.get()) && ...);
  }
};

// The image and the hidden word share one box, y600..700 x900..1200; "sure" has no picture.
constexpr const char* kScanned = R"(Page
  TextRun "sure" y600..700 x600..800
  Image y600..700 x900..1200
  TextRun "doubt-" y600..700 x900..1200 hidden softhyphen @word
)";

TEST(SetAside, ThePictureOfAScannedWordTakesItsPlace) {
  Page page(kScanned, zqStateScanned);
  ASSERT_TRUE(page.Run<zqRemoveStruct>());
  EXPECT_FALSE(page.root->HasDescendentsOfType(zqTypeImage));
  ASSERT_TRUE(page.Run<zqCleanUpObjects>());
  auto* const figure = static_cast<zqContainer*>(page.root->LastKid());
  ASSERT_TRUE(figure->IsOfType(zqTypeFigure) && figure->HasKidsOfType(zqTypeImage)) << page.Text();
  // The word ends in a hyphen marked as soft, so the figure's text has U+00AD there and not "-".
  EXPECT_TRUE(figure->GetDirectKey(zqKeyAlternateText) == L"doubt\u00AD");
  EXPECT_EQ(page.root->NumDescendentsOfType(zqTypeTextRun), 1u);
}

// Nobody makes its rows, and what a table holds beside rows becomes an artifact.
TEST(SetAside, TheTextOfATableInAFigureStaysWithTheFigure) {
  Page page(R"(Page
  Region @region
    Paragraph "Before" y600..700 x600..4500
    Figure @figure
      Image y1000..1800 x600..4000
    Table @table
      TextRun "March" y1300..1400 x800..1200 @text
)",
            0);
  // The notation puts the table beside the figure; this moves it inside before the sources run.
  ASSERT_TRUE(page["figure"]->Append(page["table"]));
  ASSERT_TRUE(zqOrderFigures(0, 0).Process(page["region"]) && page.Run<zqCleanUpObjects>());
  EXPECT_EQ(page["text"]->Parent(), page["figure"]) << page.Text();
}

TEST(SetAside, ThePictureOfAScannedWordIsNeverLost) {
  // Each entry ends the work in another way after the picture was taken out. The comma in two of
  // them drops the result of the setter, so only that of Run counts.
  const std::pair<const char*, bool (*)(Page&)> cases[] = {
      {"the word is gone",
       [](Page& p) { return zqCSO::Delete(p["word"], true) && p.Run<zqCleanUpObjects>(); }},
      {"a difficult page",
       [](Page& p) { return p.window->SetPageProperty(zqPageDifficult, true), p.Run<zqCleanUpObjects>(); }},
      {"a table run",
       [](Page& p) { return p.session->m_process.m_mode = zqModeTable, p.Run<zqCleanUpObjects>(); }},
      {"a search for fields", [](Page& p) { return p.Run<zqRecoverHiddenObjects>(); }},
  };
  for (const auto& [name, finish] : cases) {
    Page page(kScanned, zqStateScanned);
    ASSERT_TRUE(page.Run<zqRemoveStruct>() && finish(page)) << name;
    EXPECT_EQ(page.root->NumDescendentsOfType(zqTypeImage), 1u) << name;
  }
}

TEST(SetAside, StripsComeBackInTheirOrder) {
  Page page("Page\n Image y0..10 x0..90\n Image y10..20 x0..90\n Image y20..30 x0..90\n", 0);
  const std::string before = page.Text(true);
  ASSERT_TRUE(page.Run<zqCompressImages>());
  EXPECT_EQ(page.root->NumKids(), 1u);
  ASSERT_TRUE(page.Run<zqExpandImages>());
  EXPECT_EQ(page.Text(true), before);
}

TEST(SetAside, APictureWithWordsInItsCornersComesBackAsAFigure) {
  Page page(R"(Page
  Image y1000..3000 x1000..3000 @picture
  HorzLine y2500..2508 x1000..3000 stroke=red
  TextRun "one two three four five" y1100 x1600
)",
            0);
  zqOutline shape(zqRect(1000, 3000, 1000, 1500));
  shape += zqRect(2000, 3000, 1000, 3000);
  page["picture"]->SetOutline(shape, zqPathBoth);
  // The second pair of parentheses keeps the comma between the types from splitting the macro's
  // argument.
  ASSERT_TRUE((page.Run<zqBreakUpObjects, zqRmvBkgdGraphics>()));
  EXPECT_EQ(page["picture"]->Parent(), nullptr);
  ASSERT_TRUE(page.Run<zqRecoverComplexImages>());
  EXPECT_NE(page["picture"]->GetMy(zqTypeFigure), nullptr);
}

TEST(SetAside, ATaggedPageKeepsItsStructureThroughASearchForFields) {
  Page page(R"(Page
  Artifact kind=Pagination @head
    TextRun "Head" @headText
  Container tag=Sect
    Paragraph
      TextRun "Your " @first
      Container tag=Span @marked
        TextRun "name" @name
  Container tag=Form
    Annot kind=TextField number=12 @old
  Annot kind=Note
)",
            zqStateTagged);
  for (zqCSO* leaf : zqCollectAll(*page.root, zqAnyLeaf))
    leaf->m_nodeKind = leaf->IsOfType(zqTypeAnnot) ? VylNodeObjRef : VylNodeContent;
  page["head"]->m_nodeKind = page["marked"]->m_nodeKind = VylNodeInline;
  // Has a name, unlike the sources in Run, because its keeper is read after Process.
  zqStoreStructData store(0, 0);
  ASSERT_TRUE(store.Process(page.root.get()));
  // "Head", "Your ", "name" and the two annotations make five.
  EXPECT_EQ(page.root->NumKids(), 5u);
  EXPECT_FALSE(page.root->HasDescendentsOfType(zqAnyContainer));
  EXPECT_EQ(static_cast<zqList*>(store.GetKeeper(zqKeeperPage, "TaggedAnnots"))->Find(12)->Private(),
            page["old"]);

  // The search makes a line with a run that no place claims, and groups a word that was printed twice.
  zqCSO* const line = ReadPage("Page\n TextLine \"new\"")->FirstKid()->Copy(false).release();
  // The order matters: the line takes its place before "first" while that run still stands in the
  // root, and only then takes both runs in.
  ASSERT_TRUE(page["first"]->InsertBefore(line) && line->Append(page["first"]) && line->Append(page["name"]));
  auto* const added = new zqTextRun(true);
  added->SetText("new", 3, false);
  added->SetUnicodeText(L"new", 3);
  ASSERT_TRUE(line->Prepend(added));
  zqWrap(*page["name"], "Span")->SetDirectKey(zqKeyActualText, L"name", true);
  ASSERT_TRUE(page.Run<zqRetrieveStructData>());
  // With no stored place the run falls to the root. It is deleted next, so that the text below can
  // match the page as it was before the store.
  EXPECT_EQ(added->Parent(), page.root.get());
  zqCSO::Delete(added, true);
  EXPECT_EQ(page.Text(), R"(Page
  Artifact kind=Pagination
    TextRun "Head"
  Container tag=Sect
    Paragraph
      TextRun "Your "
      Container tag=Span
        TextRun "name"
  Container tag=Form
    Annot kind=TextField number=12
  Annot kind=Note
)");
}

}  // namespace
