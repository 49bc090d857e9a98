/*
 * Drives the entry points for tables, form fields and whole documents with a script in which the
 * passes run nothing but Worker, so that Worker::work alone decides what a pass finds. MakeTable
 * wraps a page's content in a table; FormRuns::Recognize leaves a page of fields in the keeper
 * where the engine looks for it. Worker::work is shared state: it is set before a run and stays
 * until replaced, so a test clears it to see a run that finds nothing. Results are read from the
 * document and from the run's error and warning texts.
 */
#include "host/object_read.h"
#include "host/structure.h"
#include "model/annot.h"
#include "model/forms/form_page.h"
#include "model/table.h"
#include "model/table_cell.h"
#include "tests/engine/engine_run.h"
#include "tests/model/page_text.h"

namespace {

/// The passes of runs over tables and form fields.
constexpr const char* kRunScript =
    "start Standard Initial pass\n run Worker\nstart Standard Interactive pass\n run Worker\n"
    "start Standard Final pass\n run Worker\nstart Standard Document pass\n run Worker\n"
    "start Table Picker Page pass\n run Worker\nstart Table Picker Doc pass\n run Worker\n"
    "start Table Cell Page pass\n run Worker\nstart Form Fields pass\n run Worker\n"
    "start Form Order pass\n run Worker\n";

constexpr HostRect kArea{0, 100 * kHostFixedOne, 200 * kHostFixedOne, 0};

/// Makes one table of all that is on the page.
bool MakeTable(Worker& worker, zqCSO* root) {
  if (!root->IsOfType(zqTypePage)) return true;
  // Taken before the table is prepended, since after that the first kid is the table itself.
  zqCSO* const text = root->FirstKid();
  auto* const table = new zqTable();
  auto* const row = new zqTableRow();
  auto* const cell = new zqTableCell();
  return root->Prepend(table) && table->Append(row) && row->Append(cell) && cell->Append(text);
}

TEST_F(Engine, ATableRunKeepsTheCallersPages) {
  const OpenDocument document(Pages(3));
  const CSmartPDPage page(HostDocAcquirePage(document.doc, 1));
  EngineRun run(document.doc, zqModeTable, 0x209, kRunScript);
  std::string passes;
  Worker::work = [&](Worker& worker, zqCSO* root) {
    passes += std::to_string(worker.PassType()) + ":" + std::to_string(zqKS::PageIndex()) + " ";
    return MakeTable(worker, root);
  };
  // Null comes back on success too, so the empty error text is what shows that the run went well.
  EXPECT_EQ(run.GetTableStructure(page.page, &kArea, nullptr, run.error), nullptr)
      << "only callers with callbacks";
  EXPECT_STREQ(run.error, "");
  EXPECT_EQ(passes, "6:1 ") << "no pass over the document: it would take the structure of the other pages";
  EXPECT_EQ(HostDocGetPageCount(document.doc), 3);

  // Without a work function nothing is made. The next call fails for want of a place to look, the
  // one after it because the point leads to no table.
  Worker::work = nullptr;
  EXPECT_EQ(run.GetTableStructure(page.page, nullptr, nullptr, run.error), nullptr);
  EXPECT_STRNE(run.error, "") << "neither an area nor a point";
  const HostPoint point{9 * kHostFixedOne, 50 * kHostFixedOne};
  const CSmartPDPage next(HostDocAcquirePage(document.doc, 2));
  EXPECT_EQ(run.GetTableStructure(next.page, nullptr, &point, run.error), nullptr);
  EXPECT_NE(std::string(run.error).find("IDS_ERR_TABLE_LOCATE_NONE"), std::string::npos) << run.error;
  EXPECT_EQ(HostDocGetPageCount(document.doc), 3);
}

TEST_F(Engine, ATableRunOverAFileOfItsOwnLeavesTheTablesPage) {
  const OpenDocument document(Pages(4));
  EngineRun run(document.doc, zqModeTable, 0x209, kRunScript);
  run.SetStatus(zqStateFileOpen, true);  // as if the engine had opened it
  std::string passes;
  Worker::work = [&](Worker& worker, zqCSO* root) {
    passes += std::to_string(worker.PassType()) + ":" + std::to_string(zqKS::PageIndex()) + " ";
    return MakeTable(worker, root);
  };
  {
    // Index 2 of four pages. The first pass already sees this page as index 0, and one page is
    // left once the run is over.
    const CSmartPDPage page(HostDocAcquirePage(document.doc, 2));
    run.GetTableStructure(page.page, &kArea, nullptr, run.error);
  }
  EXPECT_STREQ(run.error, "");
  EXPECT_EQ(passes, "6:0 7:1 ");
  EXPECT_EQ(HostDocGetPageCount(document.doc), 1);
  run.SetStatus(zqStateFileOpen, false);
}

TEST_F(Engine, DrawsBoxesAroundWhatItFound) {
  const OpenDocument document(Pages(1));
  Worker::work = [](Worker& worker, zqCSO* root) {
    if (!MakeParagraph(worker, root)) return false;
    if (worker.PassType() == zqPassStandardInitial) root->FirstKid()->CalculateBounds(true, -1);
    return true;
  };
  // The parameter goes in front of the passes as a block of its own, with the rest of the script
  // unchanged.
  EngineRun run(document.doc, zqModeTag, 0x209,
                (std::string("start parameters\n set Draw Container Boxes = 2\n") + kRunScript).c_str());
  ASSERT_TRUE(run.ConvertPage(0, run.error, run.warning)) << run.error;
  const ObxObj annots = entry(document.object(4), "Annots");
  ASSERT_EQ(HostObjGetType(annots), kHostArray);
  ASSERT_EQ(HostArrayGetLength(annots), 1);
  const ObxObj box = HostArrayGet(annots, 0);
  EXPECT_EQ(HostObjGetName(entry(box, "Subtype")), name("Square"));
  zqTmpStr<wchar_t> text;
  ASSERT_TRUE(zqPDFBase::UniStringValue(entry(box, "Contents"), text));
  EXPECT_TRUE(std::wstring(text).starts_with(L"Type = P   Confidence = 90   Spacing = [0,0]   Margin = ["));
}

// --- Form fields

class FormRuns : public Engine {
 protected:
  /// Stands for form recognition: leaves a form page with two fields where the engine looks for it.
  static bool Recognize(Worker& worker, zqCSO* root) {
    auto page = std::make_unique<zqFormPage>();
    page->m_resolution = 600;
    page->SetRect(*root->GetRect(zqPathVisible));
    // The first label has 31 characters, so the report cuts it to 21 and three dots. The second is
    // also the name of a field already present in one test, and must be made unique there.
    for (const wchar_t* label : {L"A name of thirty characters <b>", L"total"}) {
      zqStringField& field = page->Adopt(std::make_unique<zqStringField>(zqFormFillInUL));
      field.SetDescription(label);
      field.SetRect({100, 200, 100, 900});
    }
    return worker.SetKeeper(zqKeeperPage, kFormObjectsKeeper, page.release(), zqOwned);
  }
  // Pages take two objects apiece from number 4 on: page 1 is object 6, which sits at index 5 of
  // the vector from Pages.
  static ObxObj Widget(const OpenDocument& document, int page, int index) {
    return HostArrayGet(entry(document.object(4 + 2 * page), "Annots"), index);
  }
};

TEST_F(FormRuns, AddFieldsAndReportThem) {
  const ScratchFolder folder;
  std::array<char, kMessageSize> path{};
  SL_SafeStrCpy(path.data(), folder.file("report.pro").c_str());
  EngineRun::options.reportPath = path.data();
  EngineRun::options.documentPath = "/a 100%.pdf";
  EngineRun::options.documentName = "a 100%.pdf";
  auto objects = Pages(3);
  // Two characters from the end puts the entry inside the closing brackets of page 1. Pages(3)
  // makes nine objects, so the two added next are 10 and 11.
  objects[5].insert(objects[5].size() - 2, "/Annots [10 0 R] ");
  // The parent chain of this widget runs into a loop at object 11, so a walk up to the root has to
  // stop by itself.
  objects.push_back("<< /Subtype /Widget /T (amount) /Parent 11 0 R /Rect [0 0 9 9] >>");
  objects.push_back("<< /T (total) /FT /Tx /Parent 11 0 R >>");  // its own parent
  const OpenDocument document(objects);
  // A cover without fields comes last.
  Worker::work = [](Worker& worker, zqCSO* root) {
    return zqKS::PageIndex() == 2 || Recognize(worker, root);
  };
  EngineRun run(document.doc, zqModeFindFields, 9, kRunScript);
  EXPECT_TRUE(run.FindFormFields(document.doc, -1, nullptr, run.error, run.warning)) << run.error;
  EXPECT_STREQ(run.warning, "");
  EXPECT_EQ(run.GetNumAnnots(document.doc, 0), 2);
  // The old widget comes first and the two new ones follow, so index 2 is the field for the second
  // label. Its name total is in use and gets a suffix.
  EXPECT_EQ(run.GetNumAnnots(document.doc, 1), 3);
  EXPECT_EQ(hostString(entry(Widget(document, 1, 2), "T")), "total_2");
  const std::string html = bytesOf(folder.file("report.htm"));
  for (const char* part : {"\"/a%20100%25.pdf#page=2&amp;highlight=", ">A name of thirty char...</A>",
                           "<A HREF=\"#TextField\">[IDS_CONF_NAME_TEXT_FIELD]</A></LI>", "#toolItem=Tx\""}) {
    EXPECT_NE(html.find(part), html.npos) << part << "\nis not in\n" << html;
  }

  Worker::work = nullptr;
  EXPECT_TRUE(run.FindFormFields(document.doc, -1, nullptr, run.error, run.warning)) << run.error;
  EXPECT_STREQ(run.warning, "IDS_WARN_NO_NEW_FIELDS.");
  EXPECT_TRUE(run.OrderFormFields(document.doc, 0, nullptr, nullptr, run.error)) << run.error;
}

TEST_F(FormRuns, TieNewFieldsIntoTheStructure) {
  const OpenDocument document(Pages(1));
  Worker::work = MakeParagraph;
  {
    EngineRun run(document.doc, zqModeTag, 0x209, kRunScript);
    ASSERT_TRUE(run.ConvertDoc(run.error, run.warning) && run.SaveDoc(run.error)) << run.error;
  }
  Worker::work = [](Worker& worker, zqCSO* root) {
    auto* const form = new zqContainer("Form", zqTypeContainer, true);
    // Recognize must come first, because the lookup below reads the keeper that it fills. The
    // container is in the tree before a field points to it.
    if (!root->Append(form) || !Recognize(worker, root)) return false;
    auto* const page = static_cast<zqFormPage*>(Worker::GetGlobalKeeper(zqKeeperPage, kFormObjectsKeeper));
    static_cast<zqFormField*>(page->FirstKid())->m_element = form;
    return true;
  };
  EngineRun run(document.doc, zqModeFindFields, 9, kRunScript);
  ASSERT_TRUE(run.FindFormFields(document.doc, -1, nullptr, run.error, run.warning)) << run.error;
  const ObxObj widget = Widget(document, 0, 0);
  // Follows the link as a reader of the PDF would: StructParent of the widget is the key in
  // ParentTree, and the element found there must be the Form container.
  const ObxObj parents = entry(entry(document.object(1), "StructTreeRoot"), "ParentTree");
  ObxObj element{};
  ASSERT_TRUE(HostNumTreeGet(HostNumTreeFromObj(parents), HostObjGetInteger(entry(widget, "StructParent")),
                             &element));
  EXPECT_EQ(HostObjGetName(entry(element, "S")), name("Form"));
}

TEST_F(FormRuns, StopAtEveryMessage) {
  const struct {
    const char* name;
    zqRecognitionMode mode;
    std::function<bool(EngineRun&, HostDoc, HostPage)> run;
  } cases[] = {
      {"find", zqModeFindFields,
       [](EngineRun& r, HostDoc d, HostPage) {
         return r.FindFormFields(d, -1, nullptr, r.error, r.warning);
       }},
      {"order", zqModeOrderFields,
       [](EngineRun& r, HostDoc d, HostPage) { return r.OrderFormFields(d, -1, nullptr, nullptr, r.error); }},
      {"cells", zqModeTableCells,
       [](EngineRun& r, HostDoc, HostPage p) { return r.GetTableCells(p, &kArea, nullptr, r.error); }},
      {"table", zqModeTable,
       [](EngineRun& r, HostDoc, HostPage p) {
         r.GetTableStructure(p, &kArea, nullptr, r.error);
         return *r.error == 0;
       }},
  };
  // Fields are put into order only on pages that have any.
  auto pages = Pages(2);
  // Vector indices 3 and 5 are pages 0 and 1. Pages(2) makes seven objects, so the widget added
  // next is object 8, shared by both.
  for (const size_t page : {3, 5}) pages[page].insert(pages[page].size() - 2, "/Annots [8 0 R] ");
  pages.push_back("<< /Subtype /Widget /T (amount) /FT /Tx /Rect [0 0 9 9] >>");
  for (const auto& c : cases) {
    Worker::work = [&](Worker& worker, zqCSO* root) {
      // Depends on the order of the enumeration: both form modes must stand at or after
      // zqModeFindFields, both table modes before it.
      return c.mode >= zqModeFindFields ? Recognize(worker, root) : MakeTable(worker, root);
    };
    int stops = 0;
    // Cancels at message 0, then 1 and so on, until a run gets through uncancelled.
    for (bool good = false; !good; ++stops) {
      SCOPED_TRACE(c.name + std::to_string(stops));
      const OpenDocument document(pages);
      EngineRun run(document.doc, c.mode, 0x209, kRunScript);
      run.shown.clear();
      run.cancelAt = stops;
      const CSmartPDPage page(HostDocAcquirePage(document.doc, 1));
      good = c.run(run, document.doc, page.page);
      if (!good) {
        EXPECT_EQ(std::string(run.error).substr(0, 20), "IDS_ERR_USER_CANCEL.");
      }
      int tagged = 0;
      CheckPages(document, tagged);
      EXPECT_EQ(HostDocGetPageCount(document.doc), 2);
      // Ends the loop if no run ever succeeds.
      ASSERT_LT(stops, 100);
    }
    // stops is one more than the count of cancelled runs, so above 8 means at least eight of them.
    EXPECT_GT(stops, 8) << c.name;
  }
}

}  // namespace
