#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <sstream>

#include "model/struct_data_records.h"
#include "run/session.h"

namespace {

TEST(LayoutData, RoundsToEighthsAndDropsTinyDistances) {
  const struct {
    float value, threshold, result;
  } cases[] = {
      {0.1f, 18.75f, 0},         {18.7f, 18.75f, 0}, {18.75f, 18.75f, 18.75f},  {20.06f, 18.75f, 20},
      {-20.06f, 18.75f, -20.0f}, {-18, 18.75f, 0},   {20.07f, 18.75f, 20.125f}, {9.4f, 9.375f, 9.375f},
  };
  for (const auto& c : cases) EXPECT_EQ(zqDistData::Approx(c.value, c.threshold), c.result) << c.value;
}

TEST(LayoutData, ARecordHasOneMarkThatStays) {
  zqPlacementData data(zqAlignNone, zqAlignCenter, 20, 10, 30, 0, zqPlaceBlock);
  EXPECT_TRUE(data.m_linesCentred);
  EXPECT_EQ(data.m_leftMargin, 20);
  EXPECT_EQ(data.m_rightMargin, 0);
  EXPECT_FALSE(data.WasModified());
  data.SetSpaceAfter(40, true);  // one base marks it,
  data.SetIndent(0, false);
  EXPECT_TRUE(static_cast<zqAlignData&>(data).WasModified());  // the others know
  zqPlacementData copy(zqAlignNone, zqAlignNone, 0, 0, 0, 0, zqPlaceNone);
  copy = data;
  EXPECT_TRUE(copy.WasModified());
  EXPECT_EQ(copy.m_spaceAfter, 40);
  EXPECT_STREQ(copy.PlacementName(), "block");
}

TEST(LayoutData, DefaultsAndEqualityAllowForTolerance) {
  zqLayoutData a(zqAlignBefore, zqAlignStart, 0, 0, 0, 0), b = a;
  EXPECT_TRUE(a.IsDefault());
  b.SetLeftMargin(18.75f, false);
  EXPECT_FALSE(b.IsDefault());
  EXPECT_FALSE(a == b);
  a.SetLeftMargin(36, false);
  EXPECT_TRUE(a == b);
  b.SetLeading(10, false);
  EXPECT_FALSE(a == b);
  b.SetHorzAlign(zqAlignEnd, false);
  EXPECT_FALSE(b.IsDefaultHorzAlign(zqAlignOwn));
  zqTmpStr<char> name;
  b.HorzAlignName(name, zqAlignOwn);
  EXPECT_STREQ(name, "End");
  b.VertAlignName(name, zqAlignEnd);
  EXPECT_STREQ(name, "UnknownAlign");
}

TEST(GridCoords, BordersAreSetOneByOne) {
  zqTableGrid grid;
  EXPECT_FALSE(grid.AreAllCoordsSet());
  ASSERT_TRUE(grid.SetRowSpan(2));
  ASSERT_TRUE(grid.SetColSpan(1));
  for (uint32_t i = 0; i <= 2; ++i) {
    EXPECT_FALSE(grid.AreAllCoordsSet());
    EXPECT_TRUE(grid.SetRowCoord(i, static_cast<int32_t>(100 * i)));
  }
  EXPECT_FALSE(grid.SetRowCoord(3, 1));
  EXPECT_FALSE(grid.AreAllCoordsSet());
  grid.SetColCoord(0, 0);
  grid.SetColCoord(1, 0);
  EXPECT_TRUE(grid.AreAllCoordsSet()) << "0 is a coordinate like any other";

  grid.m_rows.Reverse();
  EXPECT_EQ(grid.RowCoord(0), 200);
  ASSERT_TRUE(grid.m_rows.Grow(2));
  EXPECT_EQ(grid.NumRows(), 4u);
  EXPECT_EQ(grid.RowCoord(1), 100);
  EXPECT_FALSE(grid.IsRowCoordSet(2)) << "the old outer border goes";
}

TEST(GridCoords, RefusesAbsurdTables) {
  zqGridCoords rows;
  ASSERT_TRUE(rows.SetCount(2));
  EXPECT_FALSE(rows.Grow(UINT32_MAX));
  EXPECT_EQ(rows.Count(), 2u);
  EXPECT_FALSE(rows.SetCount(0x7FFFFFFF));
  EXPECT_EQ(rows.Count(), 0u);
}

zqDocStructData* Entry(int32_t page, const char* label, const char* title, int32_t confidence) {
  auto* entry = new zqDocStructData;
  entry->m_page = page;
  entry->m_label = label;
  entry->m_title = title;
  entry->m_wtitle = L"wide";
  entry->m_confidence = confidence;
  return entry;
}

TEST(DocStructData, OutlineIsWrittenAsIndentedLines) {
  zqSubDblList outline;
  zqDocStructData* first = Entry(3, "1", "A title of exactly forty characters long", 250);
  // 31 one-byte characters, then two-byte ones: the cut must not halve one.
  zqDocStructData* kid = Entry(12, "", "A title of 29 bytes and umlau\xC3\xA4\xC3\xA4\xC3\xA4\xC3\xA4", -5);
  kid->m_title.SetUTF8(true);
  first->Append(kid);
  outline.InsertSorted(first);
  outline.InsertSorted(Entry(2, "", "Earlier", 7));

  zqTmpStr<char> text;
  zqDocStructData::GetDbgStrings(outline, text, 32, 1);
  EXPECT_STREQ(text,
               "     1.01 P: 2 CF: 7 ==> Earlier\r\n"
               "     1.02 P: 3 CF:100 ==> [1] A title of exactly forty chara...\r\n"
               "         2.01 P:12 CF: 0 ==> A title of 29 bytes and umlau...\r\n");
  EXPECT_TRUE(text.IsUTF8(true));

  zqDocStructData copy(*first);
  EXPECT_EQ(copy.GetCount(), 0u);
  EXPECT_EQ(copy.m_title, first->m_title);

  const auto folder = std::filesystem::path(testing::TempDir()) / "outline_dump";
  std::filesystem::create_directories(folder);
  uint32_t id = 0, previous = 0;
  EXPECT_FALSE(zqDocStructData::DebugDocumentData(outline, folder.c_str(), true)) << "outside a run";
  zqSessionData* session = zqSession::NewSession(id, previous);
  session->m_doc.SetFileInfo(folder.c_str(), "report.pdf");
  EXPECT_TRUE(zqDocStructData::DebugDocumentData(outline, nullptr, true));
  std::stringstream file;
  file << std::ifstream(folder / "report_struct.dbg").rdbuf();
  EXPECT_EQ(file.str(),
            "     1.01 P: 2 CF: 7 ==> wide\r\n"
            "     1.02 P: 3 CF:100 ==> wide\r\n"
            "         2.01 P:12 CF: 0 ==> wide\r\n\r\n\r\n");
  zqSession::FreeSession(id, previous);
  std::filesystem::remove_all(folder);
}

}  // namespace
