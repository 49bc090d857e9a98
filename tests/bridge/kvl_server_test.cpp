#include "bridge/kvl_server.h"

#include "bridge/element_map.h"
#include "bridge/objr_manager.h"
#include "bridge/page_content.h"
#include "bridge/role_map.h"
#include "host/object_read.h"
#include "run/quor_utils.h"
#include "run/session.h"
#include "tests/bridge/tagged_pdf.h"

namespace {

struct Session {
  Session() : data(zqSession::NewSession(id, previous)) {}
  ~Session() { zqSession::FreeSession(id, 0); }
  std::uint32_t id = 0, previous = 0;
  zqSessionData* const data;
};

/// A run with its service.
struct TaggingRun {
  explicit TaggingRun(HostDoc document, bool hasCallbacks = false)
      : service(session.data, document, hasCallbacks, nullptr) {}
  Session session;
  VylKvlSrv service;
};

HostAtom mapped(const VylRoleMap& map, const char* type) {
  HostAtom standard = 0;
  const bool resolved = map.MapToStdElement(name(type), &standard);
  EXPECT_EQ(resolved, standard != kHostNoAtom) << type;
  return standard;
}

std::pair<int, std::string> treeWith(const std::string& entries) {
  return {10, "<< /Type /StructTreeRoot /K 11 0 R /ParentTree 15 0 R " + entries + " >>"};
}

TEST(RoleMap, FollowsTypesToStandardOnes) {
  const TaggedPdf pdf({treeWith("/RoleMap << /A /B /B /P /P /Span /C /D /D /C /E /THead /F /F >>")});
  VylRoleMap map("Doc Rolemap", pdf.doc);
  for (const char* const type : {"A", "B", "P"}) EXPECT_EQ(mapped(map, type), name("P")) << type;
  for (const char* const type : {"C", "D", "E", "F", "Document", "THead"})
    EXPECT_EQ(mapped(map, type), kHostNoAtom) << type;
  map.AddToMap(name("PageRoot"), name("Part"));
  map.AddToMap(name("PageRoot"), name("Sect"));
  EXPECT_EQ(mapped(map, "PageRoot"), name("Part"));

  HostDictRemove(pdf.object(10), name("RoleMap"));
  map.Refresh(pdf.doc);
  EXPECT_EQ(mapped(map, "P"), kHostNoAtom);
}

TEST(ElementMap, KeepsTheFirstNodeOfAnElement) {
  const TaggedPdf pdf;
  VylElementMap map;
  VylNode first, second;
  map.AddElement(&first, pdf.object(11));
  map.AddElement(&second, pdf.object(11));
  EXPECT_EQ(map.ElementIsKnown(pdf.object(11)), &first);
  EXPECT_EQ(map.ElementIsKnown(pdf.object(12)), nullptr);
  ASSERT_NE(map.ElementIsKnown(&second), nullptr);
  EXPECT_TRUE(HostObjEqual(*map.ElementIsKnown(&second), pdf.object(11)));
}

TEST(Service, RemovesAnEmptyTreeUnlessTheCallerTakesTheStructure) {
  for (const bool hasCallbacks : {false, true}) {
    const TaggedPdf pdf({{10, "<< /Type /StructTreeRoot >>"}});
    const TaggingRun run(pdf.doc, hasCallbacks);
    ObxObj root;
    EXPECT_EQ(HostStructTreeGetRoot(pdf.doc, &root) != 0, hasCallbacks);
    EXPECT_EQ(run.service.Status(), VylStatusOK);
    EXPECT_EQ(run.service.RoleMap(), nullptr);
    EXPECT_FALSE(run.service.IsProcessed());
  }
  const TaggedPdf pdf;
  EXPECT_EQ(VylKvlSrv(nullptr, pdf.doc, false, nullptr).Status(), VylInternalFailure);
}

TEST(Service, FlushesWhatAPageHolds) {
  const TaggedPdf pdf;
  TaggingRun run(pdf.doc);
  EXPECT_FALSE(run.service.FlushPage(0, true));
  EXPECT_EQ(run.service.Status(), VylInternalFailure);
  zqPageWindow* const window = run.session.data->m_page.AcquireWindow(0, "1");
  ASSERT_NE(window, nullptr);
  window->m_hostPage = CSmartPDPage(HostDocAcquirePage(pdf.doc, 0));
  _t_VylPDEPage content;
  ASSERT_TRUE(PDPageAcquirePDEPage(window->m_hostPage.page, &content, false, nullptr));
  window->m_content = content.content;
  window->m_root = new VylNode;
  window->m_root->AddToBack(new VylNode);
  EXPECT_TRUE(run.service.ReleasePage(0));
  EXPECT_EQ(run.service.Status(), VylStatusOK);
  EXPECT_EQ(window->m_root, nullptr);
  EXPECT_EQ(window->m_content, nullptr);
  EXPECT_NE(window->m_hostPage.page, nullptr);
}

TEST(Service, WritesRolesAndClassesOnce) {
  const TaggedPdf pdf({treeWith("/RoleMap << /PageRoot /Part >> /ClassMap << /c1 << /O /Old >> >>")});
  TaggingRun run(pdf.doc);
  const ObxObj root = pdf.object(10);
  EXPECT_TRUE(
      run.service.UpdateRoleMap({{name("Heading"), name("H1")}, {name("PageRoot"), name("Part")}}, true));
  EXPECT_EQ(hostName(entry(entry(root, "RoleMap"), "Heading")), name("H1"));
  EXPECT_TRUE(isNull(entry(entry(root, "RoleMap"), "PageRoot")));
  HostDictRemove(entry(root, "RoleMap"), name("Heading"));
  EXPECT_TRUE(run.service.UpdateRoleMap({}, true));
  EXPECT_TRUE(isNull(entry(root, "RoleMap")));

  const ObxObj made = run.service.CreateClass(name("c1"), pdf.store());
  HostDictPut(made, name("O"), HostObjNewName(pdf.store(), 0, name("Layout")));
  EXPECT_TRUE(HostObjEqual(run.service.CreateClass(name("c1"), pdf.store()), made));
  EXPECT_TRUE(isNull(run.service.CreateClass(kHostNoAtom, pdf.store())));
  for (int pass = 0; pass < 2; ++pass) {
    EXPECT_TRUE(run.service.UpdateClassMap({}));
    EXPECT_EQ(hostName(entry(entry(entry(root, "ClassMap"), "c1"), "O")), name("Layout"));
  }
  // A new tree gets all of them again.
  HostDictRemove(root, name("ClassMap"));
  EXPECT_TRUE(run.service.UpdateClassMap({}));
  EXPECT_EQ(hostName(entry(entry(entry(root, "ClassMap"), "c1"), "O")), name("Layout"));

  HostStructTreeRootRemove(pdf.doc);
  EXPECT_FALSE(run.service.UpdateRoleMap({{name("Heading"), name("H1")}}, false));
  EXPECT_FALSE(run.service.UpdateClassMap({}));
}

TEST(Service, ReportsTimes) {
  const TaggedPdf pdf;
  const ScratchFolder folder;
  const std::string file = folder.file("times.txt");
  std::ofstream(file) << "an earlier run";
  TaggingRun run(pdf.doc);
  run.service.StartTiming("never");
  run.service.FinalizeTiming(file.c_str(), 1, true, true);
  EXPECT_EQ(bytesOf(file), "an earlier run");

  run.service.InitializeTiming();
  run.service.StartTiming("Open");
  for (const char* const label : {"Walk", "Read", "Walk"}) {
    run.service.StartTiming(label);
    run.service.FinishTiming(label);
  }
  run.service.FinalizeTiming(file.c_str(), 12, true, true);
  run.service.InitializeTiming();
  run.service.FinalizeTiming(file.c_str(), 0, true, true);
  const std::string text = bytesOf(file);
  const auto at = [&](const std::string& part) {
    EXPECT_NE(text.find(part), std::string::npos) << part << "\n" << text;
    return text.find(part);
  };
  EXPECT_EQ(at("\n\n                 <<< Stats for Page Pass   12 >>>\nProcess Name"), 0u);
  EXPECT_LT(at("Read" + std::string(43, ' ') + "1    "), at("Walk" + std::string(43, ' ') + "2    "));
  at("\n\n                 <<< Stats for Document Pass >>>\n");
  EXPECT_TRUE(text.ends_with(std::string(30, ' ') + "TOTAL ===>       0    0.000\n"));
  EXPECT_EQ(text.find("Open"), std::string::npos);
}

// Changes in place.

/// A paragraph "Body", and a footer of two whose second paragraph comes first in the tree.
struct Footer : TaggedPdf {
  explicit Footer(const std::string& between = {})
      : TaggedPdf({{5, stream("/P <</MCID 0>> BDC BT (Body) Tj ET EMC /P <</MCID 1>> BDC BT (7) Tj ET EMC " +
                              between + "/P <</MCID 2>> BDC BT (4th quarter) Tj ET EMC ")},
                   {11, "<< /S /Document /P 10 0 R /K [12 0 R 13 0 R 14 0 R] >>"},
                   {12, "<< /S /P /P 11 0 R /Pg 3 0 R /K 0 >>"},
                   {13, "<< /S /P /P 11 0 R /Pg 3 0 R /K 2 >>"},
                   {14, "<< /S /P /P 11 0 R /K << /Type /MCR /Pg 3 0 R /MCID 1 >> >>"},
                   {15, "<< /Nums [0 [12 0 R 14 0 R 13 0 R]] >>"}}) {}
  std::string content() const {
    return headless::decodedData(headless::toLibrary(entry(object(3), "Contents")));
  }
  /// The paragraph as a loaded document has it.
  VylNode* paragraph(int number) const {
    auto* const node = new VylNode;
    auto* const mark = new VylNode;
    for (VylNode* const each : {node, mark}) each->m_flags |= VylNodeLoaded;
    node->m_contentKind = VylCntStructElem;
    node->AttachObxObject(object(number), true);
    mark->m_contentKind = VylCntMCRef;
    ObxObj reference = PDSElementGetKidPrivate(object(number), 0);
    if (HostObjGetType(reference) == kHostInteger) {
      const ObxObj made = HostObjNewDict(store(), 1, 3);
      HostDictPut(made, name("Type"), HostObjNewName(store(), 0, name("MCR")));
      HostDictPut(made, name("MCID"), reference);
      HostDictPut(made, name("Pg"), entry(object(number), "Pg"));
      reference = made;
    }
    mark->AttachObxObject(reference, false);
    node->AddToBack(mark);
    return node;
  }
};

constexpr const char* kFooter = "/BBox [72 36 540 50] /Type /Pagination";

TEST(Artifacts, NeighboursBecomeOne) {
  struct Case {
    const char *between, *content;
  };
  for (const Case& test :
       {Case{
            "",
            "/P <</MCID 0>> BDC BT (Body) Tj ET EMC /Artifact <</BBox [72 36 540 50] /Type /Pagination>> BDC "
            "BT (7) Tj ET BT (4th quarter) Tj ET EMC "},
        Case{
            "1 0 0 rg ",
            "/P <</MCID 0>> BDC BT (Body) Tj ET EMC /Artifact <</BBox [72 36 540 50] /Type /Pagination>> BDC "
            "BT (7) Tj ET EMC 1 0 0 rg /Artifact <</BBox [72 36 540 50] /Type /Pagination>> BDC "
            "BT (4th quarter) Tj ET EMC "}}) {
    const Footer pdf(test.between);
    TaggingRun run(pdf.doc);
    VylNode group;
    group.m_nodeKind = VylNodeGrouping;
    group.AddToBack(pdf.paragraph(13));
    group.AddToBack(pdf.paragraph(14));
    EXPECT_TRUE(run.service.StructNodeToArtifact(&group, kFooter));
    run.service.RemoveArtifactIDs(-1);
    EXPECT_EQ(pdf.content(), test.content);
    EXPECT_EQ(pdf.parents(), "0:[12 - -]");
    EXPECT_EQ(pdf.shape(11), "Document(P(0) P P)");
    EXPECT_EQ(group.m_kids.GetCount(), 0u);
    EXPECT_EQ(group.m_storedRole, name("Artifact"));
  }
}

TEST(Artifacts, AreMadeOfWhatTheNodeHolds) {
  const Footer pdf;
  TaggingRun run(pdf.doc);
  // The text of paragraph 13 was moved to 14, which then became an artifact.
  VylNode *const from = pdf.paragraph(13), *const to = pdf.paragraph(14);
  to->AddToBack(static_cast<VylNode*>(from->m_kids.Head()));
  EXPECT_TRUE(run.service.StructNodeToArtifact(to, kFooter));
  run.service.RemoveArtifactIDs(-1);
  EXPECT_EQ(pdf.content().find("MCID 2"), std::string::npos);
  EXPECT_EQ(pdf.parents(), "0:[12 - -]");
  delete from;
  delete to;
}

TEST(Artifacts, ThatCannotBeWrittenFailTheDocument) {
  const Footer pdf;
  TaggingRun run(pdf.doc);
  run.session.data->m_page.AcquireWindow(HostDocGetPageCount(pdf.doc), "document")->m_root = new VylNode;
  VylNode* const node = pdf.paragraph(13);
  EXPECT_TRUE(run.service.StructNodeToArtifact(node, kFooter));
  HostTableImpl<ObxTable> failing(hostSlots<ObxTable>);
  failing.provide(HostObjNewStream, [](auto...) {
    HostErrorRaise(7);
    return ObxObj{};
  });
  {
    const HostTableSwap<ObxTable> swap(failing.slots());
    EXPECT_FALSE(run.service.UpdateDocument(false));
  }
  EXPECT_EQ(pdf.content().find("Artifact"), std::string::npos);
  EXPECT_TRUE(run.service.UpdateDocument(false));
  EXPECT_NE(pdf.content().find("Artifact"), std::string::npos);
  delete node;
}

TEST(Artifacts, OfTwoPagesAreRefused) {
  const Footer pdf;
  TaggingRun run(pdf.doc);
  const std::string before = pdf.content();
  VylNode* const node = pdf.paragraph(13);
  VylNode* const other = pdf.paragraph(14);
  HostDictPut(static_cast<VylNode*>(other->m_kids.Head())->m_object, name("Pg"), pdf.object(4));
  node->AddToBack(other);
  EXPECT_FALSE(run.service.StructNodeToArtifact(node, kFooter));
  EXPECT_EQ(pdf.content(), before);
  EXPECT_EQ(pdf.parents(), "0:[12 14 13]");
  EXPECT_EQ(node->m_storedRole, name("Artifact"));
  delete node;
}

TEST(Renaming, ChangesElementOrMarkedContent) {
  const Footer pdf;
  TaggingRun run(pdf.doc);
  VylNode* const node = pdf.paragraph(13);
  auto* const mark = static_cast<VylNode*>(node->m_kids.Head());
  EXPECT_TRUE(run.service.StructNodeRename(node, name("Note")));
  EXPECT_EQ(HostStructElemGetType(pdf.object(13)), name("Note"));
  EXPECT_TRUE(run.service.StructNodeRename(mark, name("End Note")));
  EXPECT_EQ(mark->m_storedRole, name("End Note"));
  EXPECT_FALSE(run.service.StructNodeRename(mark, kHostNoAtom));
  run.service.RemoveArtifactIDs(-1);
  EXPECT_NE(pdf.content().find("/End#20Note <</MCID 2>> BDC BT (4th quarter)"), std::string::npos);
  mark->m_nodeKind = VylNodeContent;
  EXPECT_TRUE(run.service.StructNodeRename(mark, name("Span")));
  run.service.RemoveArtifactIDs(1);
  EXPECT_EQ(pdf.content().find("/Span"), std::string::npos);
  delete node;
}

}  // namespace
