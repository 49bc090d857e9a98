#include <map>

#include "model/annot.h"
#include "model/artifact.h"
#include "model/link_records.h"
#include "model/page.h"
#include "model/paragraph.h"
#include "model/table.h"
#include "model/table_cell.h"
#include "pdfio/struct_service.h"
#include "tests/pdfio/open_run.h"

namespace {

/// The bridge as far as attributes need it.
class Service : public VylStructService {
 public:
  ObxObj GetClassObj(HostAtom name) override {
    const auto found = classes.find(name);
    return found != classes.end() ? found->second : HostObjNewNull();
  }
  ObxObj CreateClass(HostAtom name, HostObjDoc document) override {
    // emplace leaves an existing entry alone, so a name that is already known gives back its first
    // dictionary.
    return classes.emplace(name, HostObjNewDict(document, 0, 3)).first->second;
  }
  bool StructNodeToArtifact(VylNode* node, const char* properties) override {
    // Noted before the refusal is considered, so a refused call counts too. The number at the end
    // is how many direct kids the node had before they are removed.
    artifacts.push_back(properties + (" " + std::to_string(node->m_kids.GetCount())));
    if (refuse) return false;
    // What has become an artifact is no longer in the tree.
    while (zqCSO* const kid = static_cast<zqCSO*>(node)->FirstKid()) {
      // Each kid is unlinked before it is deleted, so the parent does not keep a pointer to freed
      // memory and the loop moves on to the next one.
      node->RemoveKid(kid);
      delete kid;
    }
    return true;
  }
  void StartTiming(const char*) override {}
  void FinishTiming(const char*) override {}

  std::map<HostAtom, ObxObj> classes;
  std::vector<std::string> artifacts;
  bool refuse = false;
};

class Attributes : public testing::Test {
 protected:
  Attributes() { run.m_service = &service; }

  /// What the node would write for the owner; empty when nothing. No owner: the element's own entries.
  std::string of(const VylNode& node, const char* owner) {
    ObxObj dict{};
    return node.GetAttrObj(owner != nullptr ? name(owner) : kHostNoAtom, dict) ? written(dict) : "";
  }
  ObxObj object(int number) { return run.document.object(number); }
  // Engine units are 1/600 inch and points 1/72 inch, so 72 points make 600 units.
  static constexpr float inPoints(float n) { return n * 600 / 72; }

  // The objects are numbered from 4: a container's layout, a table cell, a paragraph's layout, two
  // artifacts, a cell's borders, and at 10 a dictionary with values that must be turned down.
  OpenRun<zqCSOAttr> run{pageOf(
      612, 792,
      {
          "<< /O /Layout /WritingMode /RlTb /ColumnCount 3 /ColumnWidths 200 /ColumnGap [12 12] >>",
          "<< /S /TD /P 2 0 R /A [ << /O /Table /Scope /Column >> << /O /Table /RowSpan 2 /Scope /Row >> "
          "<< /O /List /ListNumbering /Decimal >> << /O /Table /ColSpan 3 >> ] >>",
          "<< /O /Layout /TextIndent -18 /StartIndent 72 /TextAlign /Center /SpaceBefore 6.5 >>",
          "<< /Type /Pagination /Attached [/Bottom /Foo] /BBox [72 648 360 720] >>",
          "<< /Type /Layout /Attached [/Top] /BBox [72.5 648 360 720] >>",
          "<< /O /Layout /BorderThickness 2 /BorderStyle [/Solid /None /None /Double] /BorderColor [0 2 -1] "
          "/Width 72 /BlockAlign /Middle >>",
          "<< /O /Layout /BorderThickness [1 2 3] /ColumnCount 2000000000 >>",
      })};
  Service service;
};

TEST_F(Attributes, LengthsAreWrittenInEighthsOfAPoint) {
  const struct {
    float units;
    // 131 units are 15.72 points, or 125.76 eighths; rounded to 126 that is 15.75. A value that
    // rounds to nothing from below is written as 0, without a sign.
    const char* text;
  } cases[] = {{100, "12"}, {131, "15.75"}, {-50, "-6"}, {inPoints(12.05f), "12"}, {inPoints(-0.06f), "0"}};
  for (const auto& [units, text] : cases) {
    ObxObj made{};
    ASSERT_TRUE(run.MakeDist(units, zqPDFAttr::kEighths, made));
    EXPECT_EQ(written(made), text) << units;
  }
}

TEST_F(Attributes, BoxesAndColoursComeBackAsTheyWent) {
  ObxObj made{};
  ASSERT_TRUE(run.MakeRect({600, 1200, 600, 3000}, made));
  EXPECT_EQ(written(made), "[ 72 648 360 720 ]");
  // An empty box is widened by one point to the right and upwards, so what is written still has an
  // area.
  ASSERT_TRUE(run.MakeRect({600, 600, 600, 600}, made));
  EXPECT_EQ(written(made), "[ 72 720 73 721 ]");
  zqColor color;
  ASSERT_TRUE(run.MakeColor(color, made));
  // A colour that was never set is written as null rather than as black.
  EXPECT_TRUE(isNull(made));
  color.SetRGB(0, 128, 255);
  ASSERT_TRUE(run.MakeColor(color, made));
  zqColor back;
  EXPECT_TRUE(run.SetColor(made, back));
  EXPECT_TRUE(back == color);
  EXPECT_EQ(written(HostArrayGet(made, 2)), "1");
}

TEST_F(Attributes, AContainerTellsItsListItsColumnsAndItsDirection) {
  zqContainer list("L", zqTypeContainer, true);
  list.SetListNumberingType(zqNumberDecimal, true);
  list.m_listFirstIndex = 0;
  list.SetNumColumns(3);
  for (int i = 0; i < 3; ++i) list.SetColumnWidth(i, 100, false);
  list.SetColumnGap(0, 50, false);
  list.SetColumnGap(1, 25, false);
  list.SetDirectKey(zqKeyAlternateText, L"\u00E9", true);
  zqContainer kid("TOCI_Page", zqTypeContainer, true), turned("Sect", zqTypeContainer, true);
  ASSERT_TRUE(run.SetContainerData(&list));
  EXPECT_EQ(of(list, "List"), "<< /FirstIndex 0 /ListNumbering /Decimal >>");
  // Equal widths shrink to a single number, 100 units being 12 points, while the differing gaps of
  // 50 and 25 units need an array.
  EXPECT_EQ(of(list, "Layout"), "<< /ColumnCount 3 /ColumnGap [ 6 3 ] /ColumnWidths 12 >>");
  ObxObj text{};
  EXPECT_TRUE(list.GetAttribute(name("Alt"), text, kHostNoAtom));
  EXPECT_EQ(list.GetLabel(false), name("L"));

  list.SetListNumberingIndex(1, true);
  list.SetNumColumns(0);
  list.SetDirectKey(zqKeyAlternateText, L"", true);
  ASSERT_TRUE(run.SetContainerData(&list));
  // A list that starts at 1 needs no /FirstIndex, whereas the 0 above had to be written. Without
  // columns the widths and gaps go as well, and an empty alternate text removes /Alt.
  EXPECT_EQ(of(list, "List"), "<< /ListNumbering /Decimal >>");
  EXPECT_EQ(of(list, "Layout"), "");
  EXPECT_FALSE(list.GetAttribute(name("Alt"), text, kHostNoAtom));

  ASSERT_TRUE(run.SetContainerData(&kid));
  EXPECT_EQ(kid.GetLabel(true), name("Reference"));
}

TEST_F(Attributes, OnlyADifferentWritingModeIsWritten) {
  auto* const page = new zqPage(true);
  auto* const outer = new zqContainer("Sect", zqTypeContainer, true);
  ASSERT_TRUE(page->Append(outer));
  zqContainer* kids[3];
  for (zqContainer*& kid : kids) {
    kid = new zqContainer("Div", zqTypeContainer, true);
    ASSERT_TRUE(outer->Append(kid));
    kid->SetWritingMode(zqWriteTbRl, true);
  }
  outer->SetWritingMode(zqWriteTbRl, true);
  kids[2]->SetWritingMode(zqWriteLrTb, true);
  // Comes after all modes are set and before anything is written, since whether a mode is written
  // depends on the one around it.
  ASSERT_TRUE(run.BuildInheritance(page));
  for (zqContainer* const container : {outer, kids[0], kids[1], kids[2]}) {
    ASSERT_TRUE(run.SetContainerData(container));
  }
  EXPECT_EQ(of(*outer, "Layout"), "<< /WritingMode /TbRl >>");
  EXPECT_EQ(of(*kids[0], "Layout"), "");
  // Left to right, which is the rule, would here be taken for vertical.
  EXPECT_EQ(of(*kids[2], "Layout"), "<< /WritingMode /LrTb >>");
  // The page owns everything appended below it, so this frees the containers too.
  delete page;
}

TEST_F(Attributes, ParagraphsOfOneClassShareItsLayout) {
  zqParagraph first("P", true), second("P", true);
  for (zqParagraph* const p : {&first, &second}) {
    p->SetIndent(-30, true);
    p->SetLeftMargin(100, true);
    p->SetSpaceBefore(50, true);
    p->SetClassMapName(0, "CM1");
    ASSERT_TRUE(run.SetParagraphData(p));
    // Only the space before stays with the paragraph; the indents go into the class CM1, which the
    // second paragraph finds already made.
    EXPECT_EQ(of(*p, "Layout"), "<< /SpaceBefore 6 >>");
    EXPECT_EQ(p->GetClass(0), name("CM1"));
  }
  ASSERT_EQ(service.classes.size(), 1u);
  // /StartIndent is the left margin less the first line's indent: 100 + 30 units are 15.6 points,
  // written as 15.625. The indent of -30 units is -3.6 points and becomes -3.625.
  EXPECT_EQ(written(service.classes.begin()->second),
            "<< /O /Layout /StartIndent 15.625 /TextIndent -3.625 >>");
}

TEST_F(Attributes, ALayoutThatWasWrittenReadsTheSame) {
  zqParagraph p("P", false);
  ASSERT_TRUE(run.GetParagraphData(&p, object(6)));
  EXPECT_FLOAT_EQ(p.m_indent, inPoints(-18));
  // The way back adds the two entries: a /StartIndent of 72 and a /TextIndent of -18 give a margin
  // of 54 points.
  EXPECT_NEAR(p.m_leftMargin, inPoints(54), 0.01);
  EXPECT_EQ(p.m_horzAlign, zqAlignCenter);
  EXPECT_FALSE(p.WasModified());
  ASSERT_TRUE(run.SetParagraphData(&p));
  EXPECT_EQ(of(p, "Layout"), "<< /SpaceBefore 6.5 /StartIndent 72 /TextAlign /Center /TextIndent -18 >>");

  zqContainer c("Sect", zqTypeContainer, false);
  run.GetContainerData(&c, object(4), HostObjNewNull());
  EXPECT_EQ(c.NumColumns(), 3);
  EXPECT_EQ(c.WritingMode(), zqWriteRlTb);
  int32_t value = 0;
  EXPECT_TRUE(c.ColumnWidth(2, value));
  // A single /ColumnWidths applies to each column, so the third has 200 points as well, which is
  // 1666.67 units.
  EXPECT_EQ(value, 1667);
  run.GetContainerData(&c, object(10), HostObjNewNull());
  // An absurd /ColumnCount is not clipped: the count falls to 0 and the three columns read before
  // are gone.
  EXPECT_EQ(c.NumColumns(), 0);
  EXPECT_FALSE(c.WasModified());
}

TEST_F(Attributes, AFigureTellsItsPlaceAndHidesAnAnnotationAtItsStart) {
  auto* const page = new zqPage(true);
  auto* const figure = new zqFigure;
  auto* const link = new zqAnnot(true);
  ASSERT_TRUE(page->Append(figure) && figure->Append(link));
  figure->SetRect({600, 1200, 600, 3000}, zqPathBoth);
  figure->SetPlacement(zqPlaceBlock, true);
  // Done twice because saving again must not add a second span: the figure ends up with two kids,
  // not three.
  for (int times = 0; times < 2; ++times) {
    ASSERT_TRUE(run.CheckFigureAnnots(figure));
    ASSERT_TRUE(run.SetContainerData(figure) && run.SetPlacementData(figure));
  }
  EXPECT_EQ(of(*figure, "Layout"), "<< /BBox [ 72 648 360 720 ] /Placement /Block >>");
  EXPECT_EQ(figure->m_kids.GetCount(), 2);
  zqCSO* const span = figure->FirstKid(true);
  EXPECT_EQ(span->GetLabel(false), name("NullSpan"));
  EXPECT_EQ(span->GetLabel(true), name("Span"));
  zqFigure back("Figure", false);
  ObxObj layout{};
  ASSERT_TRUE(figure->GetAttrObj(name("Layout"), layout));
  run.GetPlacementData(&back, layout);
  EXPECT_EQ(back.m_visRect, figure->m_visRect);
  EXPECT_EQ(back.m_placement, zqPlaceBlock);
  delete page;
}

TEST_F(Attributes, ArtifactsKnowTheirPlaceOnThePage) {
  zqArtifact foot("Artifact", false), rule("Artifact", false);
  ASSERT_TRUE(run.GetArtifactData(&foot, object(7)));
  // The unknown edge /Foo is passed over without spoiling /Bottom beside it.
  EXPECT_EQ(foot.m_edges, uint32_t{zqDirBottom});
  EXPECT_EQ(foot.m_visRect, zqRect(600, 1200, 600, 3000));
  ASSERT_TRUE(run.SetArtifactData(&foot));
  EXPECT_EQ(of(foot, "None"), "<< /Attached [ /Bottom ] /BBox [ 72 648 360 720 ] /Type /Pagination >>");
  ASSERT_TRUE(run.GetArtifactData(&rule, object(8)));
  // This one names an edge and a box too, but its /Type is /Layout, and neither is taken over.
  EXPECT_EQ(rule.m_edges, 0u);
  EXPECT_FALSE(rule.m_visRect.IsValid());
}

TEST_F(Attributes, ACellKeepsWhatTheDocumentSaysOfIt) {
  ObxObj layout{}, table{};
  EXPECT_FALSE(run.GetAttrDict(object(5), layout, name("Layout")));
  ASSERT_TRUE(run.GetAttrDict(object(5), table, name("Table")));
  // The three /Table dictionaries are merged, and the earlier one wins where they disagree: /Scope
  // stays /Column although the second says /Row. The /List dictionary between them is left out.
  EXPECT_EQ(written(table), "<< /ColSpan 3 /O /Table /RowSpan 2 /Scope /Column >>");

  zqTableCell cell("TD", false);
  cell.m_contentKind = VylCntStructElem;
  ASSERT_TRUE(cell.AttachObxObject(object(5), true));
  run.GetTableCellData(&cell, layout, table);
  EXPECT_EQ(cell.m_rowSpan, 2);
  EXPECT_EQ(cell.m_colSpan, 3);
  EXPECT_FALSE(cell.WasModified());

  cell.m_rowSpan = 1;
  const std::string before = written(entry(object(5), "A"));
  ASSERT_TRUE(run.SetTableCellData(&cell));
  // A span of 1 is the default, so /RowSpan disappears, while /Scope, which the cell was not asked
  // to change, survives. The edit stays with the node, and the document's own /A remains as it
  // was.
  EXPECT_EQ(of(cell, "Table"), "<< /ColSpan 3 /O /Table /Scope /Column >>");
  EXPECT_EQ(written(entry(object(5), "A")), before);
}

TEST_F(Attributes, BordersAreWrittenForAllSidesOrForEach) {
  zqTableCell cell;
  ASSERT_TRUE(run.SetInheritableCellData(&cell));
  EXPECT_EQ(of(cell, "Layout").find("Border"), std::string::npos);

  run.GetTableCellData(&cell, object(9), HostObjNewNull());
  EXPECT_FLOAT_EQ(cell.BorderWidth(zqDirLeft), run.PDFtoCSC(2 * kHostFixedOne));
  EXPECT_EQ(cell.m_width, 600);
  ASSERT_TRUE(run.SetInheritableCellData(&cell));
  // The colour [0 2 -1] is brought into the range 0 to 1. One thickness for all sides stays a
  // single number, but the styles differ and are written for each side.
  EXPECT_EQ(of(cell, "Layout"),
            "<< /BlockAlign /Middle /BorderColor [ 0 1 0 ] /BorderStyle [ /Solid /None /None /Double ] "
            "/BorderThickness 2 /InlineAlign /Start >>");
  // Three widths are neither one nor four.
  run.GetTableCellData(&cell, object(10), HostObjNewNull());
  EXPECT_EQ(cell.BorderWidth(zqDirTop), 0);
}

TEST_F(Attributes, InlineAttributesStandInTheElement) {
  run.SetInlineElements(false, true);  // tables only
  zqTableCell cell;
  cell.m_colSpan = 2;
  cell.SetVertAlign(zqAlignMiddle, true);
  ASSERT_TRUE(run.SetContainerData(&cell) && run.SetInheritableCellData(&cell) &&
              run.SetTableCellData(&cell));
  EXPECT_FALSE(run.GetInlineElements(true));
  EXPECT_EQ(of(cell, "Layout"), "");
  // The Set calls share one dictionary inside the element, so /ColSpan stands beside /BlockAlign
  // under /O /Layout.
  EXPECT_EQ(of(cell, "None"), "<< /A << /BlockAlign /Middle /ColSpan 2 /Height 0 /O /Layout /Width 0 >> >>");
}

TEST_F(Attributes, FormFieldsTellTheirKind) {
  zqContainer form("Form", zqTypeContainer, true);
  zqList* fields = nullptr;
  ASSERT_TRUE(run.m_session->m_process.m_keeper.NewList(zqProcessSession::GlobalKeeperIndex(zqKeeperPage),
                                                        "PrintFields", fields));
  ASSERT_TRUE(run.SetContainerData(&form));
  EXPECT_EQ(of(form, "PrintField"), "");
  // Fields are looked up by the serial of the form element, in the list registered under
  // "PrintFields". Until the entry is there, the same call writes nothing.
  fields->Add(form.m_serial, nullptr, new zqPrintField{0x4000000}, zqOwned);
  ASSERT_TRUE(run.SetContainerData(&form));
  EXPECT_EQ(of(form, "PrintField"), "<< /Role /rb >>");
}

// Artifacts that are merged when the document is saved.

class Artifacts : public Attributes {
 protected:
  ~Artifacts() override { delete document; }
  // The box is 100 units high and runs from 600 to 4500 across, that is from 72 to 540 points.
  // With edges 0 the paragraph is ordinary content and parts the artifacts on either side of it.
  zqParagraph* add(uint32_t edges, int32_t page = 0, int32_t top = 600) {
    auto* const p = new zqParagraph("P", true);
    document->Append(p);
    if (edges != 0) {
      p->m_convertArtifact = std::make_unique<zqConvertArtifact>(zqConvertArtifact{
          zqArtPagination, edges, {top, top + 100, 600, 4500}, zqOrientUpright, zqWriteLrTb, page});
    }
    return p;
  }
  zqDoc* const document = new zqDoc(true);
};

// The first two cover 6000 to 6300 units, so their common box reaches from 72 down to 792 - 756 =
// 36 points. The last one has the same edge as they do but is no neighbour of theirs, and stays
// separate.
TEST_F(Artifacts, NeighboursAtOneEdgeBecomeOne) {
  add(zqDirBottom, 0, 6000);
  add(zqDirBottom, 0, 6200);
  add(0);
  add(zqDirTop);
  add(zqDirBottom, 0, 6000);
  ASSERT_TRUE(run.MergeArtifacts(document));
  const std::vector<std::string> expected = {
      "/BBox [72 36 540 72] /Type /Pagination /Attached [/Bottom] 2",
      "/BBox [72 708 540 720] /Type /Pagination /Attached [/Top] 1",
      "/BBox [72 60 540 72] /Type /Pagination /Attached [/Bottom] 1",
  };
  EXPECT_EQ(service.artifacts, expected);
}

TEST_F(Artifacts, TheEdgesThatAllShareRemain) {
  add(zqDirTop | zqDirLeft);
  add(zqDirBottom);
  ASSERT_TRUE(run.MergeArtifacts(document));
  // Top and left on one side and bottom on the other have nothing in common, so the two are still
  // joined but /Attached is left out.
  EXPECT_EQ(service.artifacts, std::vector<std::string>{"/BBox [72 708 540 720] /Type /Pagination 2"});
}

TEST_F(Artifacts, WhatAParagraphHoldsGoesWithIt) {
  zqParagraph* const head = add(zqDirTop);
  for (int i = 0; i < 2; ++i) head->Append(new zqParagraph("P", true));
  add(zqDirTop);
  ASSERT_TRUE(run.MergeArtifacts(document));
  // The 2 counts the head and its neighbour; the paragraphs inside the head remain its own and are
  // not counted.
  EXPECT_EQ(service.artifacts,
            std::vector<std::string>{"/BBox [72 708 540 720] /Type /Pagination /Attached [/Top] 2"});
}

TEST_F(Artifacts, ARefusalEndsTheWalk) {
  add(zqDirTop);
  add(0);
  add(zqDirTop);
  service.refuse = true;
  EXPECT_FALSE(run.MergeArtifacts(document));
  // The one entry is the refused call itself; the artifact after the plain paragraph is never
  // offered.
  EXPECT_EQ(service.artifacts.size(), 1u);
}

}  // namespace
