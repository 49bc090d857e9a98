#include <gtest/gtest.h>

#include "ks/cleanup/pagination/apply_doc_artifacts.h"
#include "ks/cleanup/pagination/check_page_artifacts.h"
#include "ks/cleanup/pagination/find_doc_artifacts.h"
#include "ks/common/tree_tools.h"
#include "ks/structure/page_data/page_data.h"
#include "model/artifact.h"
#include "model/paragraph.h"
#include "model/table.h"
#include "run/session.h"
#include "tests/model/page_text.h"

namespace {

constexpr int16_t kTop = 1, kBottomLeft = 5, kBottomRight = 7, kBody = -1;

/// The records of a document's pages, and its tree.
struct Document : TestPage {
  explicit Document(int32_t pages, std::string_view text = "Doc") : TestPage(text) {
    window->m_pageIndex = pages;
    zqKS::SetGlobalKeeper(zqKeeperDoc, "ParagraphData", records, zqOwned);
    zqKS::SetGlobalKeeper(zqKeeperDoc, "ListItemData", new zqLiPtrArray, zqOwned);
    records->Add(nullptr);
  }
  ~Document() { session->m_process.m_keeper.FreeAll(zqKeeperDoc); }

  zqPGData& Add(int32_t page, const std::string& text, int16_t location, const zqRect& rect,
                float size = 10) {
    auto* const record = new zqPGData;
    record->m_page = page;
    record->m_text = text.c_str();
    record->m_unicode = std::wstring(text.begin(), text.end()).c_str();
    record->m_artifactLocation = location;
    record->m_rect = rect;
    record->m_baseline = static_cast<float>(rect.bottom);
    record->m_lineCount = 1;
    record->m_orientation = zqOrientUpright;
    record->m_writingMode = zqWriteLrTb;
    record->m_font.vSize = size;
    record->m_font.count = 100;
    records->Add(record);
    return *record;
  }
  void AddBody(int32_t page) { Add(page, std::string(200, 'x'), kBody, {1000, 1100, 600, 4500}); }

  std::vector<uint32_t> FindTemplates() {
    EXPECT_TRUE(zqFindDocArtifacts(0, 0).Process(root.get()));
    std::vector<uint32_t> keys;
    for (const zqListElement* e = List("ArtifactData")->Head(); e != nullptr; e = e->Next())
      keys.push_back(e->Numeric());
    return keys;
  }
  static zqList* List(const char* name) {
    return static_cast<zqList*>(zqKS::GetGlobalKeeper(zqKeeperDoc, name));
  }

  zqPgPtrArray* const records = new zqPgPtrArray;
};

TEST(Pagination, LocationKeys) {
  const zqRect rect(120, 210, 2400, 2700);
  EXPECT_EQ(zqDocData::GetLocationIndex(zqMatchLeft, rect), 0x81829F00);
  EXPECT_EQ(zqDocData::GetLocationIndex(zqMatchCenter, rect), 0x8182A100);
  EXPECT_EQ(zqDocData::GetLocationIndex(zqMatchAll, rect), 0x81829FA3);
  EXPECT_EQ(zqDocData::ConvertToMaskValue(-38), 382u);
}

TEST(Pagination, InWhatTwoPlacesAgree) {
  const struct {
    zqRect other;
    uint32_t edges;
    zqMatchDir match;
  } cases[] = {
      {{175, 275, 1075, 2075}, zqDirTop, zqMatchAll},
      {{100, 300, 1000, 2000}, zqDirTop, zqMatchTop},
      {{100, 300, 1100, 2000}, zqDirTop, zqMatchNone},
      {{100, 300, 1000, 2000}, zqDirBottom, zqMatchNone},
      {{100, 200, 1200, 1800}, zqDirTop, zqMatchCenter},
      {{100, 200, 1500, 2000}, zqDirBottom, zqMatchRight},
      {{0, 300, 1000, 2000}, zqDirLeft, zqMatchMiddle},
      {{100, 200, 1000, 1500}, zqDirTop | zqDirLeft, zqMatchLeft},
      {{100, 200, 1000, 1500}, zqDirTop | zqDirRight, zqMatchNone},
  };
  for (const auto& c : cases)
    EXPECT_EQ(zqDocData::GetMatchDir({100, 200, 1000, 2000}, c.other, c.edges, false), c.match) << &c - cases;
}

TEST(Pagination, AHeadOnAllPagesAndNumbersOnAlternateSides) {
  Document document(12);
  for (int32_t page = 0; page < 12; ++page) {
    // The head wanders by a little, over the border of two buckets.
    document.Add(page, "Annual Report", kTop, {250 + page * 3, 350 + page * 3, 2200, 2900});
    document.AddBody(page);
    const int32_t left = page % 2 == 0 ? 600 : 4400;
    document.Add(page, std::to_string(page + 1), page % 2 == 0 ? kBottomLeft : kBottomRight,
                 {6200, 6300, left, left + 100});
  }
  EXPECT_EQ(document.FindTemplates(), (std::vector<uint32_t>{0x10003, 0x20001, 0x20002}));
  // It reaches down to the room above the body.
  EXPECT_EQ(static_cast<zqArtTemplate*>(document.List("ArtifactData")->Head()->Private())->m_rect,
            zqRect(250, 980, 2200, 2900));
}

TEST(Pagination, ThePagesOfAShortDocumentHaveNumbers) {
  const struct {
    const char *first, *second;
    float size;
    size_t templates;
  } cases[] = {
      {"2", "3", 10, 1}, {"2", "3", 12, 1}, {"2", "3", 30, 0}, {"2", "5", 10, 0}, {"Roads", "Locks", 10, 0}};
  for (const auto& c : cases) {
    Document document(3);
    for (int32_t page = 0; page < 3; ++page) document.AddBody(page);
    document.Add(1, c.first, kBottomRight, {6200, 6300, 4400, 4500}, c.size);
    document.Add(2, c.second, kBottomRight, {6200, 6300, 4400, 4500}, c.size);
    EXPECT_EQ(document.FindTemplates().size(), c.templates)
        << c.first << ", " << c.second << ", " << c.size << " points";
  }
}

TEST(Pagination, TitlesOfSlidesThatAreBuiltUpAreNoHeads) {
  const struct {
    const char* what;
    int32_t pagesOfOne;
    float size;
    size_t templates;
  } cases[] = {{"titles of slides", 3, 14, 0}, {"small heads", 3, 10, 1}, {"heads of chapters", 10, 14, 1}};
  for (const auto& c : cases) {
    Document document(30);
    for (int32_t page = 0; page < 30; ++page) {
      document.Add(page, std::string(static_cast<size_t>(8 + page / c.pagesOfOne), 'a'), kTop,
                   {300, 400, 600, 1500}, c.size);
      document.AddBody(page);
    }
    EXPECT_EQ(document.FindTemplates().size(), c.templates) << c.what;
  }
}

TEST(Pagination, TextsThatChangeAreHeadsUnlessTheyAreLarge) {
  const struct {
    int32_t pages, pagesWithText;
    float size;
    size_t templates;
  } cases[] = {{10, 10, 10, 1}, {10, 10, 14, 0}, {10, 7, 10, 0}, {3, 3, 10, 0}};
  for (const auto& c : cases) {
    Document document(c.pages);
    for (int32_t page = 0; page < c.pagesWithText; ++page) {
      document.Add(page, std::string(static_cast<size_t>(5 + page), 'a'), kTop,
                   {300, 400, 600, 900 + 100 * page}, c.size);
      document.AddBody(page);
    }
    EXPECT_EQ(document.FindTemplates().size(), c.templates) << &c - cases;
  }
}

TEST(Pagination, LinesOfOnePageDoNotRecur) {
  const struct {
    int32_t pages, pagesWithText, linesOnEach;
    size_t templates;
  } cases[] = {{1, 1, 4, 0}, {4, 3, 2, 0}, {10, 5, 2, 0}, {4, 4, 2, 1}};
  for (const auto& c : cases) {
    Document document(c.pages);
    for (int32_t page = 0; page < c.pagesWithText; ++page) {
      // Lines of one width: they agree in left and right, and nearly in their top.
      for (int32_t line = 0; line < c.linesOnEach; ++line)
        document.Add(page, std::string(static_cast<size_t>(40 + page), 'a'), kTop,
                     {300 + 20 * line, 318 + 20 * line, 600, 4500});
      document.AddBody(page);
    }
    EXPECT_EQ(document.FindTemplates().size(), c.templates) << &c - cases;
  }
}

TEST(Pagination, AHeadOfTwoLinesEndsAtItsSecondBaselineHoweverItIsTurned) {
  const struct {
    zqOrientation orientation;
    float baseline;
    zqRect effective;
  } cases[] = {{zqOrientUpright, 1070, {1000, 1170, 1000, 1200}},
               {zqOrientCCW, 1070, {1000, 1200, 1000, 1170}},
               {zqOrient180, 1130, {1030, 1200, 1000, 1200}},
               {zqOrientCW, 1130, {1000, 1200, 1030, 1200}}};
  for (const auto& c : cases) {
    zqPGData record;
    record.m_rect = {1000, 1200, 1000, 1200};
    record.m_writingMode = zqWriteLrTb;
    record.m_orientation = c.orientation;
    record.m_baseline = c.baseline;
    record.m_lineCount = 2;
    record.m_placement.m_leading = 100;
    EXPECT_EQ(zqDocData::EffectiveRect(record), c.effective) << c.orientation;
  }
}

TEST(Pagination, HeadsThatNameTheChapterGiveAnOutline) {
  Document document(7);
  for (int32_t page = 0; page < 7; ++page)
    document.Add(page, std::string("On ") + "AABBBCC"[page] + "nts", kTop, {300, 400, 600, 900});
  ASSERT_EQ(document.FindTemplates().size(), 1u);
  ASSERT_TRUE(zqStructFromArtifacts(0, 0).Process(document.root.get()));
  std::vector<int32_t> starts;
  for (zqDblListNode* node =
           static_cast<zqDblList*>(document.List("DocStructData")->Find(2)->Private())->Head();
       node != nullptr; node = node->Next())
    starts.push_back(static_cast<zqDocStructData*>(node)->m_page);
  EXPECT_EQ(starts, (std::vector<int32_t>{0, 2, 5}));
}

TEST(Pagination, WithoutADocumentPassEarlierPagesTell) {
  Document document(1, R"(Page
  Artifact kind=Pagination edges=2 conf=95
    TextRun "Page 1" y6200 x2400
  Region @region
    Paragraph "The body" y3000 x600
    Paragraph "Page 2" y6200 x2400
)");
  document.session->m_process.m_mode = zqModePageByPage;
  zqCheckPageArtifacts source(0, 0);
  ASSERT_TRUE(zqStoreArtifactData(0, 0).Process(document.root.get()) &&
              source.Initialize(document.root.get()) && source.Process(document["region"]));
  EXPECT_EQ(PrintPage(*document["region"], false), R"(Region
  Paragraph
    TextLine "The body"
  Artifact conf=90 kind=Pagination edges=2
    TextLine "Page 2"
)");
}

TEST(PageData, APageWhoseRecordsDoNotFitShiftsNothing) {
  std::string tree = "Doc\n";
  for (int i = 0; i < 10; ++i) tree += " Paragraph\n";
  Document document(3, tree);
  for (const int32_t page : {0, 0, 0, 1, 1, 2, 2, 2, 2})
    document.Add(page, "item", kBody, {}).m_type = zqTextListItem;
  const std::vector<zqCSO*> paragraphs = zqAllKids(*document.root);
  for (size_t i = 0; i < paragraphs.size(); ++i) paragraphs[i]->SetTempLong(i < 3 ? 1 : i < 6 ? 2 : 3);
  ASSERT_TRUE(zqRetrieveParagraphData(0, 0).Process(document.root.get()));
  std::vector<int32_t> numbers;
  for (const zqCSO* object : paragraphs) {
    const auto& paragraph = static_cast<const zqParagraph&>(*object);
    numbers.push_back(paragraph.m_pgDataIndex);
    EXPECT_EQ(paragraph.m_liDataIndex, paragraph.m_pgDataIndex);
  }
  EXPECT_EQ(numbers, (std::vector<int32_t>{1, 2, 3, 0, 0, 0, 6, 7, 8, 9}));
}

TEST(PageData, ATableGetsItsGridAndItsRulesBack) {
  Document document(0, "Page\n Table y100..400 x100..900 @table\n");
  auto& stored = document.Get<zqTable>("table");
  stored.SetRowSpan(3);
  stored.SetRowCoord(3, 400);
  stored.SetSeparatorStyle(true, zqLineSolid);
  ASSERT_TRUE(zqStoreDiagramData(0, 0).Process(document.root.get()));

  const std::unique_ptr<zqCSO> loaded = ReadPage("Doc\n Table\n");
  auto& table = static_cast<zqTable&>(*loaded->FirstKid());
  table.SetTempLong(1);
  ASSERT_TRUE(zqRetrieveDiagramData(0, 0).Process(loaded.get()));
  EXPECT_EQ(table.m_visRect, stored.m_visRect);
  EXPECT_EQ(table.RowCoord(3), 400);
  EXPECT_FALSE(table.IsWhiteSpace(true, false));
  EXPECT_TRUE(table.IsWhiteSpace(false, false));
}

}  // namespace
