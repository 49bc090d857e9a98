/*
 * Checks what is remembered about a document's layout from page to page: running heads, column
 * gutters and tables. The fixture generates the pages and hangs them under one root, then
 * processes them one at a time through zqDocEnvironment. Each step leaves an XML record in the
 * keeper, which the tests read back, query by page or hand on to a zqRegionPage. Later pages build
 * on the record of earlier ones, so the order in which pages are turned matters.
 */
#include <gtest/gtest.h>

#include <sstream>

#include "foundation/xmlstore.h"
#include "ks/regions/find_regions.h"
#include "ks/regions/layout_memory/doc_environment.h"
#include "ks/regions/layout_memory/layout_record.h"
#include "ks/regions/layout_memory/learned_layout.h"
#include "model/cso.h"
#include "run/session.h"
#include "tests/model/page_text.h"

namespace {

struct Sheet {
  int32_t columns = 1;
  int32_t headLeft = 0;  ///< of a running head; 0 for none
};

/// A document whose pages are all in memory, with a window of five.
class LayoutMemory : public testing::Test {
 protected:
  void Start(const std::vector<Sheet>& sheets) {
    run.session->m_page.SetPageWindowSize(5);
    for (const Sheet& sheet : sheets) {
      std::ostringstream text;
      text << "Page\n";
      if (sheet.headLeft != 0)
        text << "  TextLine \"Head\" y300..400 x" << sheet.headLeft << ".." << sheet.headLeft + 800 << "\n";
      // The pitch includes a gutter of 300. Two columns give a pitch of 2100, so lines run from
      // 600 to 2400 and from 2700 to 4500.
      const int32_t pitch = 4200 / sheet.columns;
      for (int32_t x = 600; x < 4800; x += pitch) {
        for (int32_t y = 1200; y < 5400; y += 120)
          text << "  TextLine \"Text\" y" << y << ".." << y + 100 << " x" << x << ".." << x + pitch - 300
               << "\n";
      }
      // The page gives up its owner before it is appended to the root; the vector holds plain
      // pointers for lookup by page index.
      pages.push_back(ReadPage(text.str()).release());
      run.root->Append(pages.back());
    }
  }
  // The record lives in the keeper and not in the fixture, so both the page's and the document's
  // lists are emptied before the next test.
  void TearDown() override { run.session->m_process.m_keeper.FreeAll(zqKeeperPage | zqKeeperDoc); }

  std::unique_ptr<zqXmlStore> TurnTo(int32_t page) {
    // Process gets only the page object, so the window's index has to be set before the call.
    zqSession::GetPageWindow()->m_pageIndex = page;
    EXPECT_TRUE(source.Process(pages[static_cast<size_t>(page)]));
    return GetXmlTreeFromKeeper();
  }

  /// Each as "first-last/period side".
  static std::string Heads(const zqXmlStore& record) {
    std::ostringstream text;
    // Items are numbered from 1, and the null after the last one ends the loop.
    for (uint32_t n = 1; const zqXmlStore* p = record.Item(1, "layout")->Item(n, zqHeaderPatternTag); ++n) {
      const auto value = [&](const char* tag) { return p->Item(1, tag)->Int(); };
      text << (n > 1 ? ", " : "") << value("pageFirst") << "-" << value("pageLast") << "/" << value("period")
           << " " << value("pageSide");
    }
    return text.str();
  }

  TestPage run;
  zqDocEnvironment source{0, 0};
  std::vector<zqCSO*> pages;
};

TEST_F(LayoutMemory, ASinglePageLeavesNoRecord) {
  Start({{2, 600}});
  EXPECT_EQ(TurnTo(0), nullptr);
}

TEST_F(LayoutMemory, ARunningHeadAndTheColumnsReachThePage) {
  Start(std::vector<Sheet>(5, {2, 2100}));
  EXPECT_EQ(Heads(*TurnTo(0)), "0-4/1 0");

  zqFindRegions finder(0, 0);
  zqRegionPage page(finder, pages[0]);
  page.pageIndex = page.pageOrientation = page.pageWritingMode = 0;
  page.pageRect = *pages[0]->GetRect(zqPathVisible);
  page.textRect = zqRect(300, 5400, 600, 4500);
  // The lines leave 2400 to 2700 free on each sheet, and this page's own separator is 2450 to
  // 2800. The columns expected below leave out just what both share, 2450 to 2700.
  page.pageSeparators.emplace_back(true, zqSegm(2450, 2800), zqSegm(300, 5400));
  GetDocEnvironment(page);
  EXPECT_EQ(page.headerZone, zqRect(300, 400, 2100, 2900));
  EXPECT_FALSE(page.footerZone.IsValid());
  ASSERT_EQ(page.docColumnCount, 2);
  EXPECT_EQ(page.docColumns[0].XProj(), zqSegm(600, 2450));
  EXPECT_EQ(page.docColumns[1].XProj(), zqSegm(2700, 4500));
}

TEST_F(LayoutMemory, HeadsThatChangeSidesMakeTwoPatterns) {
  Start({{1, 600}, {1, 3700}, {1, 600}, {1, 3700}, {1, 600}});
  const auto record = TurnTo(0);
  EXPECT_EQ(Heads(*record), "0-4/2 -1, 1-3/2 1");
  // Page 3 belongs to the pattern 1-3/2. Page 5 would continue it in steps of two but lies past
  // its last page, so nothing is found.
  EXPECT_EQ(FindPageContainerInXmlPattern(*record, 3, zqHeaderPatternTag)->Item(1, "pageSide")->Int(), 1);
  EXPECT_EQ(FindPageContainerInXmlPattern(*record, 5, zqHeaderPatternTag), nullptr);
}

TEST_F(LayoutMemory, APageWithoutColumnsEndsASetOfSeparators) {
  Start({{1}, {2}, {2}, {1}, {3}});
  const auto record = TurnTo(0);
  const auto gutters = [&](int32_t page, bool allowPrevious) {
    return GetDocSeparsFromXmlTree(FindXmlSeparSet(*record, page, allowPrevious), true).size();
  };
  EXPECT_EQ(gutters(0, false), 1u);  // a title page takes those that follow
  // Page 2 has two columns itself, but its gutter belongs to a set that began earlier and is found
  // only when previous sets are allowed.
  EXPECT_EQ(gutters(2, false), 0u);
  EXPECT_EQ(gutters(2, true), 1u);
  EXPECT_EQ(gutters(4, false), 2u);
}

TEST_F(LayoutMemory, TablesLastFivePagesAndNoPageInheritsFromTheTenthBefore) {
  std::vector<Sheet> sheets(11);
  sheets[0].columns = 2;
  Start(sheets);
  const auto first = TurnTo(0);
  auto table = std::make_unique<zqXmlStore>("table", zqXmlContainer);
  table->Add(std::make_unique<zqXmlStore>("pageNumb", 0));
  first->Add(std::make_unique<zqXmlStore>("tables", zqXmlContainer));
  first->Item(1, "tables")->Add(std::move(table));
  // TurnTo hands out a tree that the test owns, so the added table reaches the following pages
  // only once the tree is stored again.
  ASSERT_EQ(StoreInDocKeeper(*first), zqStatusOK);
  // The comparison with a truth value asks for exactly one item on pages 1 to 5 and none from 6
  // on.
  for (int32_t page = 1; page <= 10; ++page) EXPECT_EQ(TurnTo(page)->Size("tables"), page <= 5) << page;
  // Only page 0 has two columns. Ten pages later neither the slot for page 10 nor the record may
  // still offer its gutter.
  EXPECT_TRUE(zqDocEnvironment::PageGrpArr(zqDocEnvironment::CyclicIndex(10)).separs.empty());
  EXPECT_EQ(FindXmlSeparSet(*GetXmlTreeFromKeeper(), 10, true), nullptr);
}

}  // namespace
