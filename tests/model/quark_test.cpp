/*
 * Takes pages through their stored form: objects are copied into quarks, written as bytes, read
 * back and turned into objects again, and masters are kept under a number in memory or in files.
 * Comparing the bytes written before and after reading covers the stored fields without naming
 * each one. The masters are reached through static calls and shared by the process, so the last
 * test needs to start before any other code has made one.
 */
#include "model/quark.h"

#include <gtest/gtest.h>

#include <unistd.h>

#include <filesystem>

#include "model/quark_file.h"
#include "model/table_cell.h"
#include "run/session.h"
#include "tests/model/page_text.h"

namespace {

std::vector<uint8_t> Bytes(const zqCSQ& quark) {
  zqQuarkWriter writer;
  EXPECT_TRUE(quark.Export(writer));
  return writer.Bytes();
}

// With n below the size of the vector, the reader sees a record that was cut short.
std::unique_ptr<zqCSQ> Import(const std::vector<uint8_t>& bytes, size_t n) {
  zqQuarkReader reader(bytes.data(), n);
  return zqCSQ::Import(reader);
}

TEST(Quark, APageComesBackFromItsBytes) {
  TestPage page(R"(Page
  Paragraph "A title, " size=20 title=Top align=center indent=50
  GraphicRect fill=red stroke=gray100
  HorzLine
  Annot kind=TextField maxlength=-4 name=tax.id desc="Tax é"
  Image
  Table
    TableRow
      TableCell @cell "x" header rowspan=2 valign=middle
  Artifact kind=Pagination edges=2
  Region
)");
  page.Get<zqTableCell>("cell").SetBorderWidth(zqDirLeft, 2.5f, false);
  const std::unique_ptr<zqCSQ> master = zqCSQ::CopyCSO(page.root.get(), true);
  const std::vector<uint8_t> bytes = Bytes(*master);
  const std::unique_ptr<zqCSQ> read = Import(bytes, bytes.size());
  ASSERT_NE(read, nullptr);
  EXPECT_EQ(Bytes(*read), bytes);

  zqTmpStr<char> text;
  auto* cell = static_cast<zqTableCellQ*>(read->LastDescendentOfType(zqTypeTableCell, -1));
  cell->GetTextString(text);
  EXPECT_TRUE(text == "x");
  // The left border is found at index 2 of the quark.
  EXPECT_EQ(cell->m_borders[2].width, 2.5f);
  EXPECT_EQ(cell->m_rect, page["cell"]->m_visRect);
  const std::unique_ptr<zqCSO> copy = cell->Copy();
  // Copy makes the object alone: the text "x" is not below it.
  EXPECT_EQ(PrintPage(*copy), "TableCell tag=TH valign=middle header rowspan=2\n");
  EXPECT_TRUE(static_cast<zqTableCell&>(*copy).m_widthFixed);
  const std::unique_ptr<zqCSO> paragraph = read->m_firstKid->Copy();
  // The size is a matter of the run, so it is missing from a paragraph copied without kids.
  EXPECT_EQ(PrintPage(*paragraph), "Paragraph title=Top align=center indent=50\n");
  // A run quark makes no object by itself; callers have to expect null.
  EXPECT_EQ(read->FirstDescendentOfType(zqTypeTextRun, -1)->Copy(), nullptr);
}

/// A page with one line "Hi" in red; all else unset.
std::unique_ptr<zqCSQ> SmallPage() {
  auto page = std::make_unique<zqCSQ>(zqTypePage);
  auto* line = new zqTextLineQ;
  auto* run = new zqTextRunQ;
  // The page takes the raw pointer over, and the line can still be given its run afterwards.
  page->Append(line);
  line->Append(run);
  run->m_text = "Hi";
  run->m_unicode = L"Hi";
  run->m_fillColor.SetRGB(255, 0, 0);
  return page;
}

TEST(Quark, BrokenRecordsReadAsNothing) {
  std::vector<uint8_t> bytes = Bytes(*SmallPage());
  // The offsets 34 and 84 below hold for this layout of 181 bytes; whoever changes the format has
  // to find them anew.
  ASSERT_EQ(bytes.size(), 181u);
  EXPECT_EQ(bytes[3], 2);
  EXPECT_NE(Import(bytes, bytes.size()), nullptr);
  // Lengths 0 to 180 must be refused, wherever the cut falls.
  for (size_t n = 0; n < bytes.size(); ++n) ASSERT_EQ(Import(bytes, n), nullptr) << n;
  // Counts that the file cannot hold: kids of the page, characters of the run.
  for (const size_t at : {34, 84}) {
    // A fresh copy for each offset, so that one wrong count is tested by itself.
    std::vector<uint8_t> damaged = bytes;
    damaged[at] = 0x7F;
    EXPECT_EQ(Import(damaged, damaged.size()), nullptr) << at;
  }
}

TEST(Quark, DepthDoesNoHarm) {
  // Code that calls itself once for each level would run out of stack at this depth. That goes for
  // export, import and destruction as well as for the searches.
  constexpr int kLevels = 100'000;
  auto root = std::make_unique<zqContainQ>("Div", zqTypeContainer);
  zqCSQ* deepest = root.get();
  for (int i = 1; i < kLevels; ++i) {
    auto* kid = new zqContainQ("", zqTypeContainer);
    deepest->Append(kid);
    deepest = kid;
  }
  EXPECT_EQ(root->NumDescendentsOfType(zqTypeContainer, -1), kLevels - 1u);
  // The second argument limits the depth and -1 sets no limit: one object on each of 3 levels
  // makes 3, and depth 1 reaches just the direct kid.
  EXPECT_EQ(root->NumDescendentsOfType(zqTypeContainer, 3), 3u);
  EXPECT_EQ(root->LastDescendentOfType(zqTypeContainer, 1), root->m_firstKid);
  const std::vector<uint8_t> bytes = Bytes(*root);
  const auto read = Import(bytes, bytes.size());
  ASSERT_NE(read, nullptr);
  EXPECT_EQ(read->NumDescendentsOfType(zqTypeContainer, -1), kLevels - 1u);
}

TEST(Quark, MastersInMemoryAndInFiles) {
  TestPage page("Page\n  TextLine \"One\"");
  // The process number keeps test runs at the same time out of each other's folder.
  const std::string folder = std::filesystem::temp_directory_path() / ("masters" + std::to_string(getpid()));
  std::filesystem::create_directory(folder);
  // The number of the master is put in before the extension: d-3.csq becomes d-3-3.csq for master
  // 3.
  const std::string name = folder + "/d-3.csq", file = folder + "/d-3-3.csq";
  const auto textOf = [](uint32_t id) {
    zqCSQ* master = zqCSQ::ImportObject(id);
    zqTmpStr<char> text;
    if (master != nullptr) static_cast<zqTextLineQ*>(master->m_firstKid)->GetTextString(text);
    return std::string(text);
  };

  EXPECT_FALSE(zqCSQ::RemoveObject(3)) << "no master was ever made";
  ASSERT_TRUE(zqCSQ::ExportObject(nullptr, page.root.get(), 1));
  ASSERT_TRUE(zqCSQ::ExportObject(name.c_str(), page.root.get(), 3));
  EXPECT_FALSE(zqCSQ::ExportObject("d", page.root.get(), 4));
  EXPECT_FALSE(zqCSQ::ExportObject((folder + "/none/d-5.csq").c_str(), page.root.get(), 5));
  // A failed export must not leave a master behind.
  EXPECT_FALSE(zqCSQ::ExistObject(5));
  EXPECT_TRUE(std::filesystem::exists(file));
  EXPECT_EQ(textOf(1), "One");
  EXPECT_EQ(textOf(3), "One");
  // Both calls answer the same pointer: the store keeps the master, and the caller must not delete
  // it.
  EXPECT_EQ(zqCSQ::ImportObject(3), zqCSQ::ImportObject(3));
  EXPECT_EQ(zqCSQ::ImportObject(2), nullptr);

  // A newer master of the same number takes the place of the old one.
  page.root = ReadPage("Page\n  TextLine \"Two\"");
  ASSERT_TRUE(zqCSQ::ExportObject(name.c_str(), page.root.get(), 3));
  EXPECT_EQ(textOf(3), "Two");
  EXPECT_TRUE(zqCSQ::RemoveObject(3));
  EXPECT_FALSE(std::filesystem::exists(file));
  // Removing it again still answers true, unlike the call made before there was any master.
  EXPECT_TRUE(zqCSQ::RemoveObject(3));

  // A file that is gone already does not keep the others alive.
  ASSERT_TRUE(zqCSQ::ExportObject(name.c_str(), page.root.get(), 3));
  std::filesystem::remove(file);
  ASSERT_TRUE(zqCSQ::ExportObject(nullptr, page.root.get(), 6));
  // The answer is false because of the missing file of master 3, but the masters must be gone
  // nonetheless.
  EXPECT_FALSE(zqCSQ::RemoveAllObjects());
  EXPECT_FALSE(zqCSQ::ExistObject(1) || zqCSQ::ExistObject(3) || zqCSQ::ExistObject(6));
  std::filesystem::remove_all(folder);
}

}  // namespace
