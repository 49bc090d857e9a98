/*
 * Drives the whole engine over small documents built from lists of objects, then reads the objects
 * back to see what was written. Worker::work supplies what happens to a page in each pass, and an
 * EngineRun initializes itself on a document before ConvertDoc or the page calls do the work and
 * SaveDoc writes the structure. Worker::work, EngineRun::options and the current session are
 * static, so runs share them. The Trees tests leave out loading and saving: they put a tree into
 * the engine by hand and call the steps between, such as Synchronize and BreakArrays.
 */
#include "engine/struct_data.h"

#include <array>
#include <map>
#include <optional>

#include "engine/background.h"
#include "engine/entries.h"
#include "host/object_read.h"
#include "host/structure.h"
#include "model/image.h"
#include "model/table.h"
#include "model/table_cell.h"
#include "model/walk.h"
#include "tests/engine/engine_run.h"
#include "tests/model/page_text.h"

namespace {

// The catalog is object 1 and the pages are 4, 6 and 8. After a document pass the catalog says
// that the document is marked, so the pages carry no Marked of their own. The run sits in an inner
// block because the session has to be gone once it ends.
TEST_F(Engine, TagsADocument) {
  const OpenDocument document(Pages(3));
  Worker::work = MakeParagraph;
  {
    EngineRun run(document.doc);
    ASSERT_TRUE(run.initialized) << run.error;
    ASSERT_TRUE(run.ConvertDoc(run.error, run.warning)) << run.error;
    EXPECT_STREQ(run.warning, "");
    ASSERT_TRUE(run.SaveDoc(run.error)) << run.error;
  }
  const ObxObj catalog = document.object(1);
  EXPECT_EQ(HostObjGetType(entry(catalog, "StructTreeRoot")), kHostDict);
  EXPECT_TRUE(HostObjGetBoolean(entry(entry(catalog, "MarkInfo"), "Marked")));
  for (int page : {4, 6, 8}) {
    EXPECT_EQ(HostObjGetName(entry(document.object(page), "Tabs")), name("S"));
    EXPECT_TRUE(isNull(entry(document.object(page), "Marked")));
  }
  EXPECT_EQ(zqSession::GetSessionData(), nullptr);
}

// An entry in the log is the pass, the page index and a plus for each page loaded ahead. With a
// window of 3, pages 0 to 2 are worked off before the next three are loaded. Page 3 cannot be
// read, so the second window is 4 to 6, and the warning names it by its label, 4. The last pass,
// 5, runs once after the pages, with index 7.
TEST_F(Engine, LooksAheadAndPassesOverAPageThatCannotBeRead) {
  const OpenDocument document(Pages(7, 3, "<< /Length 3 /Filter /JBIG2Decode >> stream\nabc\nendstream"));
  std::string log;
  Worker::work = [&](Worker& worker, zqCSO* root) {
    log += std::to_string(worker.PassType()) + ":" + std::to_string(zqKS::PageIndex());
    for (zqCSO* next = root->Next(); next != nullptr; next = next->Next()) log += "+";
    log += " ";
    return true;
  };
  EngineRun run(document.doc, zqModeTag, 0x209,
                (std::string("start parameters\n set Page Window Size = 3\n") + kScript).c_str());
  ASSERT_TRUE(run.initialized) << run.error;
  EXPECT_TRUE(run.ConvertDoc(run.error, run.warning)) << run.error;
  EXPECT_EQ(log,
            "0:0++ 3:0++ 4:0++ 0:1+ 3:1+ 4:1+ 0:2 3:2 4:2 0:4++ 3:4++ 4:4++ 0:5+ 3:5+ 4:5+ 0:6 3:6 4:6 5:7 ");
  EXPECT_STREQ(run.warning, "IDS_WARN_PAGE_FAILED_TO_LOAD. [4]");
  EXPECT_EQ(run.m_session->m_page.GetCount(), 0u);
}

// Cancels at message 0, then 1, and so on, until a run has too few messages to be stopped. After a
// cancelled run the same document is converted again without a stop and must succeed, which shows
// that the broken run left nothing in the way. The limit of 100 keeps a mistake from looping
// forever, and more than 20 stops prove that the messages were really reached.
TEST_F(Engine, StopsAtEveryMessageAndCanBeginAgain) {
  const ScratchFolder folder;
  std::array<char, kMessageSize> report{};
  // The options hold a bare pointer to this array, so it has to outlive the runs below.
  EngineRun::options.reportPath = report.data();
  EngineRun::options.documentPath = EngineRun::options.documentName = "a.pdf";
  Worker::work = [](Worker& worker, zqCSO* root) {
    if (!MakeParagraph(worker, root)) return false;
    if (worker.PassType() == zqPassStandardInitial)
      worker.SetConfidence(static_cast<zqParagraph&>(*root->FirstKid()), 50);
    return true;
  };
  int stops = 0;
  for (bool stopped = true; stopped; ++stops) {
    SCOPED_TRACE(stops);
    const OpenDocument document(Pages(2));
    for (const int at : {stops, -1}) {
      // The path is written anew for each run, and the finished report is a.htm, not a.pro. That
      // file is removed after the count, so the next run starts from an empty folder.
      SL_SafeStrCpy(report.data(), folder.file("a.pro").c_str());
      bool good = false;
      {
        EngineRun run(document.doc, zqModeTag, 0x20B);
        // Messages shown while the object was constructed are dropped, so that the stop is counted
        // from the InitializeDoc called below.
        run.shown.clear();
        run.cancelAt = at;
        good = run.InitializeDoc(document.doc, run.error) && run.ConvertDoc(run.error, run.warning) &&
               run.SaveDoc(run.error);
        if (!good) {
          EXPECT_EQ(std::string(run.error).substr(0, 20), "IDS_ERR_USER_CANCEL.");
        }
      }
      int tagged = 0;
      CheckPages(document, tagged);
      if (good) {
        EXPECT_EQ(tagged, 2);
      }
      EXPECT_EQ(folder.count(), good ? 1u : 0u) << "a report";
      std::filesystem::remove(folder.file("a.htm"));
      // Only the run with a stop decides whether to go on. When it succeeds, the stop was not
      // reached, and the second run is not needed.
      if (at >= 0) stopped = !good;
      if (!stopped) break;
      ASSERT_EQ(good, at < 0);
    }
    ASSERT_LT(stops, 100);
  }
  EXPECT_GT(stops, 20);
}

// A message is put together as text, then the cause in angle brackets, then the page label in
// square ones; an empty label leaves the brackets out. The host's error is used up by the first
// message that tells it, while the font error stays and appears in both warnings.
TEST_F(Engine, SaysWhatWentWrong) {
  const OpenDocument document(Pages(1));
  EngineRun run(document.doc);
  // The call with a null page is meant to fail, so that the host has an error to tell.
  HostGuarded([] { HostPageGetNumber(nullptr); });
  const std::string host = QuorUtils::GetQuorvelErrorString(nullptr);
  ASSERT_NE(host, "");
  EXPECT_FALSE(run.SetError(run.error, errCode("IDS_ERR_EXPORT_PAGE"), "iv"));
  EXPECT_EQ(run.error, "IDS_ERR_EXPORT_PAGE. <" + host + "> [iv]");
  EXPECT_FALSE(run.SetKSError(run.error, "Find Regions", "Out of memory", "iv"));
  EXPECT_STREQ(run.error, "IDS_ERR_KS_FAIL.  <Find Regions: Out of memory> [iv]");
  run.SetError(run.error, errCode("IDS_ERR_EXPORT_PAGE"));
  EXPECT_STREQ(run.error, "IDS_ERR_EXPORT_PAGE.") << "the host's error is told once";
  run.m_fontError = errCode("IDS_ERR_FONT_BADFONT");
  run.SetError(run.warning, warnCode("IDS_WARN_PAGE_DIFFICULT"), "");
  EXPECT_STREQ(run.warning, "IDS_WARN_PAGE_DIFFICULT. <IDS_ERR_FONT_ERROR: IDS_ERR_FONT_BADFONT>");
  run.m_fontErrorName = "Palatino";
  run.SetError(run.warning, warnCode("IDS_WARN_PAGE_DIFFICULT"), "iv");
  EXPECT_STREQ(run.warning,
               "IDS_WARN_PAGE_DIFFICULT. <IDS_ERR_FONT_ERROR: IDS_ERR_FONT_BADFONT (Palatino)> [iv]");

  Worker::work = [](Worker& worker, zqCSO*) {
    // In passes before the final one the left side is true and the work succeeds. In the final
    // pass the result is that of SetError, and the conversion fails.
    return worker.PassType() != zqPassStandardFinal || worker.SetError(zqStatusRefused, "no");
  };
  EXPECT_FALSE(run.ConvertPage(0, run.error, run.warning));
  EXPECT_EQ(std::string(run.error).substr(0, 15), "IDS_ERR_KS_FAIL");
}

// A structure alone is refused when no option is set, but passes with 0x209 or with 0x2. A
// document that says it is marked and also has an element with content on a page is refused even
// with 0x209; 0x20B, which adds the bit 0x2, lets it through. The claim to be marked without such
// content is no obstacle. The masks are compared just for the runs that were initialized.
TEST_F(Engine, RefusesWhatItMayNotTag) {
  const std::string said = "/MarkInfo << /Marked true >>", structured = "/StructTreeRoot 6 0 R",
                    tagged = said + "/StructTreeRoot << /K << /S /P /Pg 4 0 R /K 0 >> >>";
  const struct {
    std::string catalog;
    uint32_t options;
    zqRecognitionMode mode;
    const char* error;
    std::array<uint32_t, 6> masks;
  } cases[] = {
      {"", 0x209, zqModeTag, "", {0x3FFF1FF4, 0x3FFF5FF4, ~0u, ~0u, ~0u, 0}},
      {structured, 0x209, zqModeTag, "", {0x3FFF1FF4, 0x3FFF5FF4, ~0u, ~0u, ~0u, 0}},
      {structured, 0x2, zqModeTag, "", {0x1FF0, 0x5FF0, ~0u, ~0u, 0x5FF0, 0}},
      {"", 0x9, zqModeFindFields, "", {0x3FFF5FF4, 0x3FFF5FF4, ~0u, ~0u, ~0u, 0}},
      {structured, 0, zqModeTag, "IDS_ERR_STRUCT_ALREADY.", {}},
      {tagged, 0x209, zqModeTag, "IDS_ERR_TAG_ALREADY.", {}},
      {said, 0x209, zqModeTag, "", {0x3FFF1FF4, 0x3FFF5FF4, ~0u, ~0u, ~0u, 0}},
      {said + structured, 0x209, zqModeTag, "", {0x3FFF1FF4, 0x3FFF5FF4, ~0u, ~0u, ~0u, 0}},
      {tagged, 0x20B, zqModeTag, "", {0x3FFF1FF4, 0x3FFF5FF4, ~0u, ~0u, ~0u, 0}},
  };
  for (const auto& c : cases) {
    auto objects = Pages(1);
    // The entry goes in before the two characters that close the catalog's dictionary. The object
    // pushed next becomes number 6, which the structured cases refer to.
    objects[0].insert(objects[0].size() - 2, c.catalog);
    objects.push_back("<< /Type /StructTreeRoot /K << /S /Document /P 6 0 R >> >>");
    const OpenDocument document(objects);
    const EngineRun run(document.doc, c.mode, c.options);
    EXPECT_EQ(run.initialized, *c.error == 0) << c.catalog << c.options;
    EXPECT_STREQ(run.error, c.error) << c.catalog << c.options;
    if (run.initialized) {
      EXPECT_EQ(run.m_session->m_process.m_permissions, c.masks) << c.catalog << c.options;
    }
  }
}

// StructLibConvertPage returns before the work is done, and each cycle then does a part of it.
// Another engine is made in between, and after each step the current session must be the other
// one's again. The completion callback runs once, even if cycle is called afterwards.
// StructLibBkgTerm hands the engine back, and saving and finalizing it are left to the caller.
TEST_F(Engine, WorksInTheBackground) {
  Worker::work = MakeParagraph;
  const OpenDocument document(Pages(2));
  zqStructLibOptions options;
  options.optionFlags = 0x209;
  _StructLibCookie* cookie = nullptr;
  int completed = 0;
  zqStructData* const engine = StructLibBkgInit(
      &options, zqModeTag, &cookie, [](void* n) -> uint16_t { return ++*static_cast<int*>(n), 0; },
      &completed);
  ASSERT_NE(cookie, nullptr);
  ASSERT_EQ(options.success, 1);
  char error[kMessageSize] = "", warning[kMessageSize] = "";
  ASSERT_TRUE(StructLibInitializeDocExt(engine, document.doc, error)) << error;
  ASSERT_TRUE(StructLibConvertPage(engine, 1, error, warning));
  EngineRun other(document.doc);  // the user goes on with something else
  int steps = 0;
  // The count of 99 ends the loop if the work does not complete, and the expectation after it then
  // fails.
  while (completed == 0 && cookie->cycle(cookie->data) && ++steps < 99) {
    EXPECT_EQ(zqSession::GetSessionData(), other.m_session);
  }
  EXPECT_EQ(completed, 1);
  EXPECT_GT(steps, 3);
  EXPECT_TRUE(cookie->cycle(cookie->data)) << error;
  EXPECT_EQ(completed, 1);
  EXPECT_EQ(StructLibBkgTerm(&cookie), engine);
  EXPECT_TRUE(StructLibSaveDoc(engine, error)) << error;
  StructLibFinalize(engine);
  EXPECT_EQ(zqSession::GetSessionData(), other.m_session);
  // Page index 1 is object 6, the one page converted; object 4 stays as it was.
  EXPECT_TRUE(isNull(entry(document.object(4), "Tabs")));
  EXPECT_EQ(HostObjGetName(entry(document.object(6), "Tabs")), name("S"));
}

// The calls for a page go in the order initialize, open, close, finalize, and the pages may come
// in any order, here the last one first. The second round works on a document that is already
// tagged and must replace its structure: the root still has 2 kids, not 4.
TEST_F(Engine, TagsPageByPage) {
  Worker::work = MakeParagraph;
  const OpenDocument document(Pages(2));
  for (int again = 0; again < 2; ++again) {
    // This engine is made with new because StructLibFinalize disposes of it at the end of the
    // round; engines on the stack are not passed to that function.
    auto* const engine = new EngineRun(document.doc);
    char* const error = engine->error;
    ASSERT_TRUE(engine->initialized) << error;
    for (int page : {1, 0}) {
      ASSERT_NE(StructLibInitializePage(engine, page, error), nullptr) << error;
      EXPECT_TRUE(StructLibOpenPage(engine, error)) << error;
      EXPECT_TRUE(StructLibClosePage(engine, error)) << error;
      EXPECT_TRUE(StructLibFinalizePage(engine, error)) << error;
    }
    EXPECT_TRUE(StructLibSaveDoc(engine, error)) << error;
    StructLibFinalize(engine);
    // Without a document pass the pages say themselves that they are done, and by whom.
    EXPECT_TRUE(isNull(entry(document.object(1), "MarkInfo")));
    for (int page : {4, 6}) {
      EXPECT_TRUE(HostObjGetBoolean(entry(document.object(page), "Marked")));
      EXPECT_FALSE(isNull(entry(document.object(page), "PieceInfo")));
    }
    EXPECT_EQ(HostStructTreeRootGetNumKids(entry(document.object(1), "StructTreeRoot")), 2);
  }
}

// A document conversion lets go of the page that was initialized before it. Opening that page
// afterwards still returns true, so it is StructLibFinalizePage that tells the caller the page is
// gone. In the second half closing the file clears both states, after which the document cannot be
// initialized again.
TEST_F(Engine, LetsGoOfAPageWithItsDocument) {
  Worker::work = MakeParagraph;
  const OpenDocument document(Pages(2));
  EngineRun run(document.doc);
  ASSERT_NE(StructLibInitializePage(&run, 1, run.error), nullptr) << run.error;
  // The caller goes on with something else, and then with the page.
  EXPECT_TRUE(StructLibConvertDoc(&run, run.error, run.warning)) << run.error;
  EXPECT_TRUE(StructLibOpenPage(&run, run.error));
  EXPECT_FALSE(StructLibFinalizePage(&run, run.error));

  ASSERT_NE(StructLibInitializePage(&run, 0, run.error), nullptr) << run.error;
  run.SetStatus(zqStateFileOpen, true);  // as if the engine had opened it
  run.CloseFile(run.error);
  EXPECT_FALSE(run.HasStatus(zqStateDocOpen | zqStateFileOpen));
  EXPECT_EQ(run.m_bridge, nullptr) << "it would write into a document that is closed";
  EXPECT_TRUE(StructLibClosePage(&run, run.error));
  EXPECT_FALSE(StructLibInitializeDoc(&run, run.error));
  EXPECT_STREQ(run.error, "IDS_ERR_OPEN_DOC.");
}

// The new objects are numbers 6 to 11. Element 9 holds nothing but the place holder 11, so its
// entry 0 leaves the parent tree. Element 8 marks text, and element 10 holds content 0 beside the
// place holder, so entries 1 and 2 stay. Element 7 has no kids and leaves the root.
TEST_F(Engine, AFailedRunLeavesNoPlaceHolders) {
  auto objects = Pages(1);
  objects[0] = "<< /Type /Catalog /Pages 2 0 R /StructTreeRoot 6 0 R >>";
  objects.insert(objects.end(),
                 {"<< /Type /StructTreeRoot /K [7 0 R 8 0 R] /ParentTree << /Nums "
                  "[0 9 0 R 1 8 0 R 2 10 0 R] >> >>",
                  "<< /S /PageRoot /P 6 0 R >>", "<< /S /P /P 6 0 R /K 0 /Pg 4 0 R >>",
                  "<< /S /P /P 8 0 R /K << /Type /OBJR /Obj 11 0 R >> >>",
                  "<< /S /P /P 8 0 R /K [<< /Type /OBJR /Obj 11 0 R >> 0] >>", "<< /PlaceHolder true >>"});
  const OpenDocument document(objects);
  EngineRun run(document.doc);
  ASSERT_TRUE(run.initialized) << run.error;
  run.RemovePlaceHolders();
  const ObxObj root = entry(document.object(1), "StructTreeRoot");
  const ObxObj parents = HostNumTreeFromObj(entry(root, "ParentTree"));
  ObxObj element{};
  EXPECT_FALSE(HostNumTreeGet(parents, 0, &element));
  EXPECT_TRUE(HostNumTreeGet(parents, 1, &element)) << "marks text";
  EXPECT_TRUE(HostNumTreeGet(parents, 2, &element)) << "holds more";
  for (int32_t i = 0; i < HostArrayGetLength(entry(root, "K")); ++i)
    EXPECT_NE(HostObjGetID(HostArrayGet(entry(root, "K"), i)), 7) << "an empty page";
}

TEST_F(Engine, TimesItsSteps) {
  const ScratchFolder folder;
  const OpenDocument document(Pages(2));
  {
    EngineRun run(document.doc, zqModeTag, 0x209,
                  ("start parameters\n set Enable Timing Statistics = -1\n set Timing Statistics Mode = 1\n" +
                   std::string(kScript))
                      .c_str());
    // The timing file takes its folder and name from here: a.b.pdf loses its last extension and
    // gives a.b_eta.txt. It is read after the run has ended.
    run.m_session->m_doc.SetFileInfo(folder.file("").c_str(), "a.b.pdf");
    ASSERT_TRUE(run.ConvertDoc(run.error, run.warning) && run.SaveDoc(run.error)) << run.error;
  }
  const std::string times = bytesOf(folder.file("a.b_eta.txt"));
  for (const char* step : {"Worker (ks)", "PDPageAcquirePDEPage (vylarium)",
                           "PDPageReleasePDEContent (vylarium)", "Write ToUnicode Streams (fontedText)"})
    EXPECT_NE(times.find(step), times.npos) << step << " is not in\n" << times;
}

// Content 0 and 1 of the page lead through the parent tree to elements 8 and 9. The H3 becomes a
// paragraph with its alternate text and alignment, while Heading and Region become containers that
// keep their names as tags. The filled rectangle belongs to no element and ends up in an artifact.
TEST_F(Engine, MakesObjectsOfTheDocumentsStructure) {
  auto objects = Pages(1, 0,
                       Stream("/H3 <</MCID 0>> BDC BT /F1 12 Tf 9 50 Td (Title) Tj ET EMC\n"
                              "/Region <</MCID 1>> BDC BT /F1 12 Tf 9 30 Td (Part) Tj ET EMC\n"
                              "/Artifact BMC 9 9 90 9 re f EMC"));
  objects[0] = "<< /Type /Catalog /Pages 2 0 R /StructTreeRoot 6 0 R /MarkInfo << /Marked true >> >>";
  // The list counts from 0, so objects[3] is object 4, the page. Its key 0 selects the array in
  // the parent tree, and the content numbers index that array.
  objects[3].insert(objects[3].size() - 2, "/StructParents 0 ");
  objects.insert(objects.end(),
                 {"<< /Type /StructTreeRoot /K 7 0 R /ParentTree << /Nums [0 [8 0 R 9 0 R]] >> >>",
                  "<< /S /Heading /P 6 0 R /K [8 0 R 9 0 R] >>",
                  "<< /S /H3 /P 7 0 R /Pg 4 0 R /K 0 /Alt (seen) /A << /O /Layout /TextAlign /Center >> >>",
                  "<< /S /Region /P 7 0 R /Pg 4 0 R /K 1 >>"});
  const OpenDocument document(objects);
  std::string page;
  Worker::work = [&](Worker& worker, zqCSO* root) {
    // The tree is printed in the initial pass alone, so later passes cannot overwrite the text.
    if (worker.PassType() == zqPassStandardInitial) page = PrintPage(*root, false);
    return true;
  };
  EngineRun run(document.doc, zqModeTag, 0x20B);
  ASSERT_TRUE(run.initialized) << run.error;
  EXPECT_TRUE(run.ConvertPage(0, run.error, run.warning)) << run.error;
  EXPECT_EQ(page,
            "Page\n  Container tag=Heading\n    Paragraph alt=seen type=H3 align=center\n"
            "      TextRun \"Title\" font=Helvetica\n    Container tag=Region\n"
            "      TextRun \"Part\" font=Helvetica\n  Artifact\n    GraphicRect fill=black\n");
}

// With callbacks the engine hands its structure to the caller instead of writing it. For each of
// the two pages it asks for an element P first and then adds the content, and the document itself
// gets neither a structure root nor a tab order. The new dictionaries are made in the document's
// own store.
TEST_F(Engine, GivesTheStructureToACallerWhoWantsIt) {
  Worker::work = MakeParagraph;
  const OpenDocument document(Pages(2));
  struct Given {
    HostObjDoc store;
    std::string log;
  } given{document.store(), {}};
  zqStructLibProcessCallbacks callbacks{};
  callbacks.client = &given;
  callbacks.currentContainer = [](const ObxObj*, void*) -> HostElem { return nullptr; };
  callbacks.addContainer = [](const ObxObj*, HostElem, int32_t, void* to) {
    static_cast<Given*>(to)->log += "content ";
  };
  callbacks.addObject = [](const ObxObj*, const ObxObj*, int32_t, void*) {};
  callbacks.addElement = [](const ObxObj*, const ObxObj*, int32_t, void*) {};
  callbacks.makeElement = [](HostAtom type, const ObxObj*, void* to) {
    static_cast<Given*>(to)->log += HostAtomGetString(type) + std::string(" ");
    return HostObjNewDict(static_cast<Given*>(to)->store, true, 1);
  };
  callbacks.pageParent = [](void* to) { return HostObjNewDict(static_cast<Given*>(to)->store, true, 1); };
  callbacks.takeStreams = [](const ObxObj*, const ObxObj*, void*) {};
  callbacks.takeContent = [](HostPage, HostContent, void*) {};

  EngineRun run(document.doc, zqModeTag, 0, kScript, &callbacks);
  ASSERT_TRUE(run.initialized) << run.error;
  EXPECT_TRUE(run.ConvertDoc(run.error, run.warning)) << run.error;
  EXPECT_TRUE(run.FinalizeDoc(true, run.error)) << run.error;
  EXPECT_EQ(given.log, "P content P content ");
  EXPECT_TRUE(isNull(entry(document.object(1), "StructTreeRoot")));
  EXPECT_TRUE(isNull(entry(document.object(4), "Tabs")));
}

// The second run has the same options plus the bit 0x800000, and that is enough to open the locked
// document for changes.
TEST_F(Engine, AsksForPermission) {
  const OpenDocument document(headless::openDocument(TEST_DATA "/locked.pdf"));
  EXPECT_STREQ(EngineRun(document.doc).error, "IDS_ERR_PERMIT_MODIFY.");
  EXPECT_STREQ(EngineRun(document.doc, zqModeTag, 0x800209).error, "");
}

// --- Trees between loading and saving

/// The engine with a page as text in its first window.
class Trees : public Engine {
 protected:
  void SetUp() override {
    Engine::SetUp();
    document.emplace(Pages(1));
    run.emplace(document->doc);
    run->m_window = run->m_session->m_page.AcquireWindow(0, "1");
  }
  /// With its leaves as the bridge gives them: content, not elements.
  static auto ReadLoaded(const std::string& text, std::map<std::string, zqCSO*>* names) {
    auto page = ReadPage(text, names);
    // The kind of the leaves matters to Synchronize, which has to tell content from elements when
    // it writes marked content.
    zqTreeWalk walk(page.get());
    while (zqCSO* object = walk.Next()) {
      if (object->IsOfType(zqAnyLeaf)) object->m_nodeKind = VylNodeContent;
    }
    return page;
  }
  // The document is declared before the run that uses it, so it is destroyed after it.
  std::optional<OpenDocument> document;
  std::optional<EngineRun> run;
};

// Neighbours on the same layer share one container, and the layer moves from them to it. Image b
// lies between two runs of layer 1 and joins them. Image d also takes its layer from its own
// object but has no such neighbour, so it gets no container. The run e has no layer and separates
// d from f.
TEST_F(Trees, LayersBecomeContainers) {
  std::map<std::string, zqCSO*> names;
  // The numbers are given in the order of asking, so these two handles become layers 1 and 2 of
  // the outline.
  for (uintptr_t layer : {8, 16})
    run->m_window->GetOptionalContentID(reinterpret_cast<HostOCMD>(layer), true);
  const auto page = ReadPage(
      "Page\n Paragraph\n  TextRun \"a\" layer=1\n  Image layer=1 @b\n  TextRun \"c\" layer=1\n  Image "
      "layer=2 @d\n"
      "  TextRun \"e\"\n  TextRun \"f\" layer=2",
      &names);
  for (const char* image : {"b", "d"}) {
    names[image]->m_ocFromObject = true;
    static_cast<zqImage*>(names[image])->m_external = true;
  }
  ASSERT_TRUE(run->Synchronize(page.get(), run->error, "1")) << run->error;
  EXPECT_EQ(PrintPage(*page, false),
            "Page\n  Paragraph\n    Container layer=1 tag=OC\n      TextRun \"a\"\n      Image external\n"
            "      TextRun \"c\"\n    Image external\n    TextRun \"e\"\n    Container layer=2 tag=OC\n"
            "      TextRun \"f\"\n");
}

// Unlike in the test above, m_ocFromObject is not set. An external image then keeps the layer on
// itself, while one within the page's content needs a container around it.
TEST_F(Trees, OnlyAnImageOfItsOwnCarriesItsLayerItself) {
  run->m_window->GetOptionalContentID(reinterpret_cast<HostOCMD>(uintptr_t{8}), true);
  for (const auto& [image, expected] :
       {std::pair{"Image layer=1 external", "Page\n  Image layer=1 external\n"},
        {"Image layer=1", "Page\n  Container layer=1 tag=OC\n    Image\n"}}) {
    const auto page = ReadPage(std::string("Page\n ") + image);
    ASSERT_TRUE(run->Synchronize(page.get(), run->error, "1")) << run->error;
    EXPECT_EQ(PrintPage(*page, false), expected);
  }
}

// A ClipSpan and an artifact become marked content in both rounds, and a Span only when Use Inline
// Elems is set. The empty paragraph is flagged as needing a place. The region disappears and its
// three kids move up to the page in their old order.
TEST_F(Trees, ContainersBecomeElementsOrMarkedContent) {
  for (const bool inlined : {false, true}) {
    SCOPED_TRACE(inlined);
    run->m_session->m_process.SetParameterOverride("Use Inline Elems", inlined);
    std::map<std::string, zqCSO*> names;
    const auto page = ReadLoaded(
        "Page\n Region\n  Paragraph @outer\n   Container tag=Span @inner\n    TextRun \"a\"\n"
        "   Container tag=ClipSpan @clip\n    TextRun \"b\"\n  Artifact @artifact\n   Image\n  Paragraph "
        "@empty",
        &names);
    for (const char* made : {"outer", "inner", "clip", "artifact"}) {
      names[made]->m_engineMade = true;
      static_cast<zqContainer*>(names[made])->SetModified(true);
    }
    static_cast<zqContainer*>(names["empty"])->SetModified(false);
    ASSERT_TRUE(run->Synchronize(page.get(), run->error, "1")) << run->error;
    EXPECT_EQ(names["outer"]->m_nodeKind, VylNodeStruct);
    EXPECT_EQ(names["inner"]->m_nodeKind, inlined ? VylNodeInline : VylNodeStruct);
    EXPECT_EQ(names["clip"]->m_nodeKind, VylNodeInline);
    EXPECT_EQ(names["artifact"]->m_nodeKind, VylNodeInline);
    EXPECT_NE(names["empty"]->m_flags & VylNodeNeedsPlace, 0u) << "though nothing has changed it";
    // The region only grouped.
    ASSERT_EQ(page->NumKids(), 3u);
    EXPECT_EQ(page->FirstKid(), names["outer"]);
    EXPECT_EQ(page->LastKid(), names["empty"]);
  }
}

// Marked content may hold an image but not a paragraph, which is an element of its own, and it
// cannot be written without a label. The cases share one run, so the error is emptied before each.
TEST_F(Trees, MarkedContentIsRefusedWhereItCannotBeWritten) {
  const struct {
    const char *kid, *label;
    bool good;
  } cases[] = {{"Image", "1", true}, {"Paragraph", "1", false}, {"Image", nullptr, false}};
  for (const auto& c : cases) {
    std::map<std::string, zqCSO*> names;
    const auto root = ReadLoaded(std::string("Page\n Container tag=ClipSpan @clip\n  ") + c.kid, &names);
    static_cast<zqContainer*>(names["clip"])->SetModified(true);
    *run->error = 0;
    EXPECT_EQ(run->Synchronize(root.get(), run->error, c.label), c.good) << c.kid;
    EXPECT_EQ(std::string(run->error).starts_with("IDS_ERR_SYNC_OBJECT"), !c.good) << run->error;
  }
}

// With 300 cells there are more different borders than one byte can number, so the cells around
// 255 are looked at. Widths are set in units of 600 to the inch and written in points: cell 254
// gets 254 * 600 / 72 and reads back as 254. Cell 0 has no border and gets neither key, though it
// still has a layout with its width.
TEST_F(Trees, EveryCellHasItsOwnBordersHoweverManyKindsThereAre) {
  constexpr int kCells = 300;
  std::string text = "Page\n Table\n  TableRow @row";
  for (int i = 0; i < kCells; ++i) text += "\n   TableCell";
  std::map<std::string, zqCSO*> names;
  const auto page = ReadPage(text, &names);
  std::vector<zqTableCell*> cells;
  for (zqCSO* kid = names["row"]->FirstKid(); kid != nullptr; kid = kid->Next()) {
    auto* const cell = static_cast<zqTableCell*>(kid);
    const auto points = static_cast<int32_t>(cells.size());
    for (const zqDirection side : {zqDirTop, zqDirBottom, zqDirLeft, zqDirRight})
      cell->SetBorderWidth(side, static_cast<float>(points) * 600 / 72, true);
    if (points > 0) cell->SetBorderStyle(zqDirTop, zqLineSolid, true);
    cell->SetModified(true);
    cells.push_back(cell);
  }
  run->SetPageAspects(0, false);
  ASSERT_TRUE(run->Synchronize(page.get(), run->error, "1")) << run->error;
  const auto layout = [&](size_t cell, const char* key) {
    ObxObj dict{};
    EXPECT_TRUE(cells[cell]->GetAttrObj(SL_Atoms::Layout_K, dict));
    return headless::toLibrary(entry(dict, key)).unparse();
  };
  EXPECT_EQ(layout(0, "BorderStyle") + layout(0, "BorderThickness"), "nullnull");
  EXPECT_NE(layout(0, "Width"), "null");
  for (const size_t cell : {1u, 254u, 255u, 299u}) {
    EXPECT_EQ(layout(cell, "BorderThickness"), std::to_string(cell));
    EXPECT_EQ(layout(cell, "BorderStyle"), "[ /Solid /None /None /None ]");
  }
}

// A group holds at most 1024 kids, and the groups are made as even as possible. For 4097 kids that
// is 5 groups, since 4 would hold just 4096, and 4097 / 5 rounded up is 820, which leaves 817 for
// the last. A table of 1024 rows gets its single TBody anyway, while 1023 paragraphs stay
// ungrouped.
TEST_F(Trees, LongListsAreGrouped) {
  const struct {
    const char* parent;
    const char* kid;
    int count;
    std::vector<uint32_t> groups;
    const char* tag;
  } cases[] = {
      {"Region", "Paragraph", 1023, {}, ""},
      {"Region", "Paragraph", 1025, {513, 512}, "Div"},
      {"Region", "Paragraph", 4097, {820, 820, 820, 820, 817}, "Div"},
      {"Table", "TableRow", 1024, {1024}, "TBody"},
  };
  for (const auto& c : cases) {
    std::string text = std::string("Page\n ") + c.parent + " @parent";
    for (int i = 0; i < c.count; ++i) text += std::string("\n  ") + c.kid;
    std::map<std::string, zqCSO*> names;
    const auto page = ReadPage(text, &names);
    ASSERT_TRUE(run->BreakArrays(page.get()));
    std::vector<uint32_t> groups;
    for (zqCSO* kid = names["parent"]->FirstKid(); kid != nullptr; kid = kid->Next()) {
      if (!kid->IsOfType(zqTypeContainer)) continue;
      groups.push_back(kid->NumKids());
      EXPECT_STREQ(static_cast<zqContainer*>(kid)->GetTag(), c.tag);
    }
    EXPECT_EQ(groups, c.groups) << c.count;
  }
}

/// The rows of a table by their cells: H for a header, T for one that reaches into the next row, B for one
/// over three columns, D for data.
std::string TableOf(const std::string& rows) {
  std::string text = "Page\n Paragraph @item\n Table @table\n  TableRow";
  for (const char cell : rows) {
    text += cell == ' ' ? "\n  TableRow" : "\n   TableCell";
    text += cell == 'H'   ? " header"
            : cell == 'T' ? " header rowspan=2"
            : cell == 'B' ? " header colspan=3"
                          : "";
  }
  return text;
}

// Header rows at the top form the THead, unless a cell reaches from them into a row of data, as in
// "THH DD HDD", where one TBody holds everything. A table of headers alone or of data alone gets
// no sections. In the long case the 1500 rows make bodies of 1000 and 500, not the even halves
// that a long list of paragraphs would get.
TEST_F(Trees, TablesSayWhoHeadsWhom) {
  std::string many = "HH", manyRows = "THead:CC";
  for (int i = 0; i < 1500; ++i) {
    many += " HD";
    manyRows += i % 1000 == 0 ? " TBody:RD" : " RD";
  }
  const struct {
    std::string rows;
    std::string written;  // C heads its column, R its row
  } cases[] = {{"HHH HDD HDD", "THead:CCC TBody:RDD RDD"},
               {"HDD HDD", "TBody:RDD RDD"},
               {"HHH HDD HHH HDD", "THead:CCC TBody:RDD CCC RDD"},
               {"THH HH HDD", "THead:CCC CC TBody:RDD"},
               {"THH DD HDD", "TBody:CCC DD RDD"},
               {"HHH B HDD B HDD", "THead:CCC TBody:C RDD C RDD"},
               {"B HHH HDD B HDD", "THead:C CCC TBody:RDD C RDD"},
               {"HHH B HDD B", "THead:CCC C TBody:RDD C"},
               {"HH HH", "CC CC"},
               {"DD DD", "DD DD"},
               {many, manyRows}};
  for (const auto& c : cases) {
    std::map<std::string, zqCSO*> names;
    const auto page = ReadPage(TableOf(c.rows), &names);
    // The cells need their indices before heads are named, because spans decide which row and
    // column a cell covers.
    ASSERT_TRUE(static_cast<zqTable*>(names["table"])->SetCellIndices());
    ASSERT_TRUE(names["item"]->Append(names["table"])) << "as in a list";
    ASSERT_TRUE(run->NameTableHeads(page.get()) && run->BreakArrays(page.get()));
    std::string written;
    zqTreeWalk walk(names["table"]);
    // A section is met before its rows. Its tag is written with a colon, and inSection then keeps
    // the blank from its first row; rows after that are set apart by one. So a head and two rows
    // give "THead:CCC TBody:RDD RDD".
    for (bool inSection = false; zqCSO* object = walk.Next();) {
      if (object->IsOfType(zqTypeTableCell)) {
        ObxObj scope{};
        // The first letter of the scope is enough, C for Column and R for Row. A cell without a
        // scope heads nothing and is written as D.
        const bool heads = object->GetAttribute(SL_Atoms::Scope_K, scope, SL_Atoms::Table_K);
        written += heads ? hostAtomText(HostObjGetName(scope))[0] : 'D';
      } else {
        if (!written.empty() && !inSection) written += ' ';
        inSection = object->IsOfType(zqTypeContainer);
        if (inSection) written += static_cast<zqContainer*>(object)->GetTag() + std::string(":");
      }
    }
    EXPECT_EQ(written, c.written) << c.rows.substr(0, 20);
  }
}

}  // namespace
