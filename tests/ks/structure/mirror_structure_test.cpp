/*
 * Checks that the tags of one structured page can be carried to another page of similar layout,
 * and that a document tagged once can be tagged again without doubling its words. The first test
 * exports a master page and runs zqAssimilate on a second page by itself. The others drive whole
 * engine runs over documents in memory: a first run tags the pages alone, and the runs after it
 * read what it left, so their order matters.
 */
#include "ks/structure/mirror/mirror_structure.h"

#include <filesystem>
#include <fstream>
#include <sstream>

#include "engine/entries.h"
#include "ks/common/tree_tools.h"
#include "model/quark.h"
#include "tests/engine/engine_run.h"
#include "tests/model/page_text.h"

namespace {

// Gives each paragraph as its tag with its lines in brackets behind it, such as H1[Invoice 2041].
// Lines outside a paragraph do not show up here, so the caller has to count those separately.
std::string TextsOf(zqCSO& page) {
  std::string all;
  for (zqCSO* paragraph : zqCollect(page, zqTypeParagraph)) {
    all += static_cast<zqParagraph*>(paragraph)->GetTag();
    for (const zqCSO* line : zqCollect(*paragraph, zqTypeTextLine)) {
      zqTmpStr<char> text;
      line->GetTextString(text);
      all += "[" + std::string(text) + "]";
    }
  }
  return all;
}

TEST(MirrorStructure, AShiftedPageWithOtherTextTakesTheMastersContainers) {
  // The three lines that have a counterpart in the master lie 40 lower and 40 further right than
  // it, as y640 x640 against y600 x600, and they are listed out of order. So neither equal places
  // nor the order of the file can bring about the result.
  TestPage page(R"(Page y0..6600 x0..5100
  TextLine "Mr Brown" y1340 x640
  TextLine "Invoice 2041" y640 x640
  TextLine "Dear customer" y1240 x640
  TextLine "Not in the master" y3000 x640
  Image y4000 x640 300x200
)");
  const std::unique_ptr<zqCSO> master = ReadPage(R"(Page y0..6600 x0..5100
  Paragraph type=H1
    TextLine "Invoice 17" y600 x600
  Paragraph
    TextLine "Dear customer" y1200 x600
    TextLine "Ms Greenwood" y1300 x600
)");
  ASSERT_TRUE(zqCSQ::ExportObject(nullptr, master.get(), 0));
  ASSERT_TRUE(zqAssimilate(0, 0).Process(page.root.get()));
  EXPECT_EQ(TextsOf(*page.root), "H1[Invoice 2041]P[Dear customer][Mr Brown]");
  EXPECT_EQ(page.root->NumKidsOfType(zqTypeTextLine), 1u);
  EXPECT_TRUE(page.root->FirstDescendentOfType(zqTypeImage)->Parent()->IsOfType(zqTypeArtifact));
  EXPECT_FALSE(zqCSQ::ExistObject(0));
  page.session->m_process.m_keeper.FreeAll(zqKeeperDoc);
}

// --- Whole runs

using Templates = Engine;

std::string RecognitionScript() {
  std::ostringstream text;
  text << std::ifstream(SOURCE_DIR "/src/resources/Script.zqs").rdbuf();
  return text.str();
}

struct TemplateRun : EngineRun {
  using EngineRun::EngineRun;
  using zqStructData::m_doc;
};

// A document counts as the engine's own, to be reloaded or to serve as a template, when it came with an empty
// structure tree and its pages were tagged without the document pass.
std::vector<std::string> WithEmptyTree(std::vector<std::string> objects) {
  // Appended last, the tree has an object number equal to the new size of the list, so the push
  // has to come before the catalog is written. The catalog is replaced whole and keeps nothing but
  // these entries.
  objects.push_back("<< /Type /StructTreeRoot >>");
  objects[0] = "<< /Type /Catalog /Pages 2 0 R /StructTreeRoot " + std::to_string(objects.size()) + " 0 R >>";
  return objects;
}
bool TagPagesOnly(EngineRun& run) { return run.PagePass(-1, run.error) && run.SetTaggedPDF(); }

/// The types of the structure elements, depth first.
std::string TagsBelow(ObxObj object) {
  // The tree root has no S and adds only what is below it. A K that is neither array nor
  // dictionary, such as the number of marked content, ends the descent with an empty string.
  std::string tags;
  if (HostObjGetType(object) == kHostArray) {
    for (int32_t i = 0; i < HostArrayGetLength(object); ++i) tags += TagsBelow(HostArrayGet(object, i));
  } else if (HostObjGetType(object) == kHostDict) {
    const ObxObj type = entry(object, "S");
    if (HostObjGetType(type) == kHostName) tags = headless::toLibrary(type).getName();
    tags += TagsBelow(entry(object, "K"));
  }
  return tags;
}

TEST_F(Templates, ADocumentIsTaggedAfterItsTemplateThroughTheMasterFiles) {
  const std::string script = RecognitionScript();
  const OpenDocument model(WithEmptyTree(Pages(2))),
      document(Pages(2, 1, Stream("BT /F1 12 Tf 12 48 Td (Page 77) Tj ET")));
  {
    // A tag that the analysis would not give.
    Worker::work = [](Worker& worker, zqCSO* root) {
      // The hook acts in one pass type and lets the others go by. There it forces a heading tag,
      // by which the end of the test can tell a copied tag from an analysed one.
      if (worker.PassType() != zqPassStandardInitial) return true;
      MakeParagraph(worker, root);
      static_cast<zqParagraph*>(root->FirstKid())->SetType(zqTextHeading5, true);
      return true;
    };
    EngineRun run(model.doc);
    ASSERT_TRUE(TagPagesOnly(run)) << run.error;
  }

  const std::filesystem::path folder = std::filesystem::path(BINARY_DIR) / "masters";
  std::filesystem::remove_all(folder);
  std::filesystem::create_directory(folder);
  TemplateRun run(document.doc, zqModeTag, 0x209, script.c_str());
  ASSERT_TRUE(run.FinalizeDoc(true, run.error));
  // The engine opens no files by itself, so this entry can only say so; the test hands it the two documents.
  EXPECT_FALSE(StructLibOpenFileAndTemplate(&run, "letter.pdf", "model.pdf", run.error));
  EXPECT_STREQ(run.error, "IDS_ERR_OPEN_TEMPLATE.");

  zqSessionData& session = *zqSession::GetSessionData();
  session.m_process.SetParameterOverride("Save Quarks to File", 1);
  session.m_doc.SetFileInfo(folder.c_str(), "model.pdf");
  // The run was opened for the other document, so it is pointed at the model for this one call;
  // InitializeDoc below is given the document to be tagged again.
  run.m_doc = model.doc;
  ASSERT_TRUE(run.ProcessTemplate(run.error)) << run.error;
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 2);

  ASSERT_TRUE(run.InitializeDoc(document.doc, run.error) && run.ConvertDoc(run.error, run.warning))
      << run.error;
  EXPECT_EQ(TagsBelow(entry(document.object(1), "StructTreeRoot")), "/Document/H5/H5");
  EXPECT_TRUE(std::filesystem::is_empty(folder));
}

TEST_F(Templates, TaggingAgainKeepsEveryWordOnce) {
  const std::string script = RecognitionScript();
  const OpenDocument document(WithEmptyTree(Pages(3)));
  const auto check = [&document] {
    int tagged = 0;
    CheckPages(document, tagged);
    EXPECT_EQ(tagged, 3);
    for (int page = 0; page < 3; ++page) {
      const std::string content =
          headless::decodedData(headless::toLibrary(entry(document.object(4 + 2 * page), "Contents")));
      EXPECT_EQ(content.find("(Page"), content.rfind("(Page")) << content;
    }
  };
  {
    EngineRun run(document.doc, zqModeTag, 0x209, script.c_str());
    ASSERT_TRUE(TagPagesOnly(run)) << run.error;
  }
  // First the pages are reloaded with their structure; of the finished document they are analysed anew.
  for (const bool reloaded : {true, false}) {
    EngineRun run(document.doc, zqModeTag, 0x209 | zqOptionTaggedAllowed, script.c_str());
    // The first round finds the tags of the page pass and finishes the document, and the second
    // starts from that result, so the two rounds cannot change places.
    EXPECT_EQ(run.HasStatus(zqStateTagged), reloaded);
    ASSERT_TRUE(run.initialized && run.ConvertDoc(run.error, run.warning)) << run.error;
    check();
  }
}

}  // namespace
