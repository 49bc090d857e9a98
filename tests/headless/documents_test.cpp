/*
 * Checks how the headless host opens and saves whole files: a locked one, one saved over itself,
 * unreadable ones and ones with damaged page trees. Output goes to a scratch folder, and counting
 * its files shows whether a save left anything behind. One test instead runs the file reader
 * beside qpdf's in-memory source, gives both the same moves and compares them after every step.
 */
#include <qpdf/BufferInputSource.hh>

#include <random>

#include "headless/document/opened_file.h"
#include "tests/headless/written_pdf.h"

namespace {

const std::string data = TEST_DATA "/";

TEST(Documents, ALockedFileStaysLockedAndTheInputUntouched) {
  const ScratchFolder folder;
  const std::string before = bytesOf(data + "locked.pdf");
  {
    const OpenDocument locked(headless::openDocument(data + "locked.pdf"));
    EXPECT_EQ(HostDocGetPermissions(locked.doc), 0);
    EXPECT_EQ(HostDocPermRequest(locked.doc, 1, kHostPermModify, nullptr), 1);
    headless::saveDocument(locked.doc, folder.file("out.pdf"));
  }
  EXPECT_EQ(bytesOf(data + "locked.pdf"), before);
  EXPECT_EQ(folder.count(), 1u);  // nothing half-written stays behind

  const OpenDocument saved(headless::openDocument(folder.file("out.pdf")));
  EXPECT_TRUE(saved.doc->pdf->isEncrypted());
  EXPECT_EQ(HostDocGetPermissions(saved.doc), 0);
  char producer[256];
  const auto length = HostDocGetInfo(saved.doc, "Producer", producer, sizeof producer);
  EXPECT_EQ(std::string_view(producer, static_cast<std::size_t>(length)), "LibreOffice 7.4");

  const HostPath path = HostFileAcquirePath(HostDocGetFile(saved.doc));
  // Starts at 1, so the 0 expected below must have been written by the call.
  std::int32_t code = 1;
  const HostDoc again = HostDocOpen(path, nullptr, &code);
  ASSERT_NE(again, nullptr);
  EXPECT_EQ(code, 0);
  HostDocClose(again);
  HostPathRelease(nullptr, path);
}

TEST(Documents, AFileCanBeSavedOverItselfMoreThanOnce) {
  const ScratchFolder folder;
  const std::string file = folder.file("letter.pdf");
  std::filesystem::copy_file(data + "letter.pdf", file);
  std::filesystem::create_symlink(file, folder.file("link.pdf"));
  const OpenDocument letter(headless::openDocument(folder.file("link.pdf")));
  EXPECT_EQ(HostDocGetPermissions(letter.doc), kHostAllPermissions);
  // The first turn replaces the file the document was opened from; the second shows that the
  // document can still be changed and saved afterwards. The reopened file then holds 1, the value
  // of the last turn.
  for (int turn = 0; turn < 2; ++turn) {
    HostDictPut(HostObjDocGetRoot(letter.store()), name("Turn"), HostObjNewInteger(letter.store(), 0, turn));
    headless::saveDocument(letter.doc, folder.file("link.pdf"));
  }
  EXPECT_TRUE(std::filesystem::is_symlink(folder.file("link.pdf")));
  const OpenDocument again(headless::openDocument(file));
  EXPECT_EQ(HostObjGetInteger(entry(HostObjDocGetRoot(again.store()), "Turn")), 1);
  const std::string content =
      headless::decodedData(again.doc->pages[0]->object.getKey("/Contents"));  // still readable to its end
  EXPECT_NE(content.find("BT"), std::string::npos);
}

TEST(Documents, WhatCannotBeReadOrWrittenEndsWithAMessage) {
  const ScratchFolder folder;
  std::ofstream(folder.file("text.pdf")) << "no document at all";
  EXPECT_THROW(headless::openDocument(folder.file("none.pdf")), std::exception);
  EXPECT_THROW(headless::openDocument(folder.file("text.pdf")), std::exception);
  const OpenDocument page(onePage());
  EXPECT_THROW(headless::saveDocument(page.doc, folder.file("no folder/out.pdf")), std::exception);
  EXPECT_THROW(headless::saveDocument(page.doc, folder.file("")), std::exception);
  // Only text.pdf is there, so the failed saves left nothing.
  EXPECT_EQ(folder.count(), 1u);
}

TEST(Documents, AFileIsReadAsIfItStoodInMemory) {
  std::mt19937 chance(7);
  std::string bytes(200'000, ' ');
  // About three in four bytes are a d, index 5. The rest are drawn from all 28 characters, so a
  // line break comes about once in 56 bytes and the lines differ in length.
  for (char& c : bytes) c = "\r\nabcdefghijklmnopqrstuvwxyz"[chance() % 4 == 0 ? chance() % 28 : 5];
  const ScratchFolder folder;
  std::ofstream(folder.file("some.bytes"), std::ios::binary) << bytes;
  headless::OpenedFile file(folder.file("some.bytes"));
  BufferInputSource memory("memory", bytes);

  std::vector<char> here(70'000), there(70'000);
  for (int step = 0; step < 5000; ++step) {
    switch (chance() % 4) {
      case 0: {
        // Reaches up to 99 bytes beyond the end, where both sources have to behave alike.
        const auto place = static_cast<qpdf_offset_t>(chance() % 200'100);
        file.seek(place, SEEK_SET);
        memory.seek(place, SEEK_SET);
        break;
      }
      case 1:
        file.seek(-static_cast<qpdf_offset_t>(chance() % 100), SEEK_END);
        // Takes over the absolute place at which the file arrived, so both go on from there.
        memory.seek(file.tell(), SEEK_SET);
        break;
      case 2:
        EXPECT_EQ(file.findAndSkipNextEOL(), memory.findAndSkipNextEOL());
        break;
      default: {
        // One read in eight may ask for up to 69999 bytes, the others for 1 to 200, so that short
        // reads, long ones and reads cut off by the end all occur.
        const std::size_t wanted = chance() % 8 == 0 ? chance() % here.size() : chance() % 200 + 1;
        const std::size_t count = file.read(here.data(), wanted);
        ASSERT_EQ(count, memory.read(there.data(), wanted));
        EXPECT_TRUE(
            std::equal(here.begin(), here.begin() + static_cast<std::ptrdiff_t>(count), there.begin()));
        EXPECT_EQ(file.getLastOffset(), memory.getLastOffset());
        if (count > 0) {
          file.unreadCh(' ');
          memory.unreadCh(' ');
        }
      }
    }
    ASSERT_EQ(file.tell(), memory.tell());
  }
  EXPECT_THROW(file.seek(-1, SEEK_SET), std::exception);
}

TEST(Documents, SavingLeavesOutWhatNothingRefersTo) {
  const ScratchFolder folder;
  auto objects = onePage();
  objects.push_back("(forgotten)");
  const OpenDocument doc(objects);
  headless::saveDocument(doc.doc, folder.file("out.pdf"));
  EXPECT_EQ(bytesOf(folder.file("out.pdf")).find("forgotten"), std::string::npos);
}

TEST(Documents, PagesThatTheFileHasLostAreLeftOut) {
  auto objects = onePage();
  objects[1] = "<< /Type /Pages /Kids [99 0 R 3 0 R null] /Count 3 >>";
  const OpenDocument mended(objects);
  // Object 99 does not exist and null is no page, which leaves object 3 despite the /Count of 3.
  ASSERT_EQ(HostDocGetPageCount(mended.doc), 1);
  EXPECT_EQ(mended.doc->pdf->getWarnings().size(), 1U);  // that the document was damaged has to be told

  // What stands in the file, and only this library cannot read, is a page to others.
  objects[1] = "<< /Type /Pages /Kids [4 0 R 3 0 R] /Count 2 >>";
  objects.push_back("<< /Type /Page /Rotate 99999999999999999999999 >>");
  EXPECT_EQ(HostDocGetPageCount(OpenDocument(objects).doc), 2);
}

TEST(Documents, HostilePageTreesEndQuickly) {
  // A tree that leads back to itself.
  auto circle = onePage();
  // Object 4 lists page 3, itself and its parent. Nodes already met are not followed again, so one
  // page is left in spite of the 99, and its 90 degrees come from object 4.
  circle[1] = "<< /Type /Pages /Kids [4 0 R 2 0 R] /Count 99 >>";
  circle.push_back("<< /Type /Pages /Kids [3 0 R 4 0 R 2 0 R] /Rotate 90 /Parent 2 0 R >>");
  const OpenDocument mended(circle);
  ASSERT_EQ(HostDocGetPageCount(mended.doc), 1);
  EXPECT_EQ(HostPageGetRotate(CSmartPDPage(HostDocAcquirePage(mended.doc, 0)).page), 90);

  // Parents in a circle, which the page would inherit from, and numbers beyond every range.
  const OpenDocument parents(std::vector<std::string>{
      "<< /Type /Catalog /Pages 2 0 R >>", "<< /Type /Pages /Kids [3 0 R] /Count 1 /Parent 2 0 R >>",
      "<< /Type /Page /Parent 2 0 R /CropBox [-99999999999 0 1e9 99999999999999999999999] >>"});
  const CSmartPDPage page(HostDocAcquirePage(parents.doc, 0));
  HostRect box;
  HostPageGetMediaBox(page.page, &box);
  // No node gives a /MediaBox, so the width is that of a Letter page, 612, and the numbers in the
  // crop box do not change it.
  EXPECT_EQ(box.right, 612 * kHostFixedOne);
  EXPECT_EQ(HostPageGetRotate(page.page), 0);

  std::vector<std::string> deep = onePage();
  // Object i + 4 has object i + 5 as its single kid, down to the page in object 100004. A chain
  // this deep has to end in an exception, not in an exhausted stack.
  for (int i = 0; i < 100000; ++i)
    deep.push_back("<< /Type /Pages /Count 1 /Kids [" + std::to_string(i + 5) + " 0 R] >>");
  deep.push_back("<< /Type /Page >>");
  deep[1] = "<< /Type /Pages /Kids [4 0 R] /Count 1 >>";
  // The braces are needed: with parentheses this statement would declare a new variable named
  // deep.
  EXPECT_THROW(OpenDocument{deep}, std::exception);
}

}  // namespace
