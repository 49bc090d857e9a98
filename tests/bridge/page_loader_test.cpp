#include "bridge/content_count.h"
#include "bridge/content_loader.h"
#include "tests/bridge/loaded_tree.h"

namespace {

using Objects = std::vector<std::pair<int, std::string>>;

std::string marked(const std::string& text, const std::string& properties, const std::string& tag = "/P") {
  return tag + " " + properties + " BDC BT /F1 9 Tf (" + text + ") Tj ET EMC ";
}
std::string page(const std::string& content) { return TaggedPdf::stream(content); }

/// What one page loads as, on the document of TaggedPdf with some objects exchanged.
struct LoadCase {
  const char* what;
  Objects objects;
  int32_t page;
  const char* tree;
};

class PageLoad : public testing::TestWithParam<LoadCase> {};

TEST_P(PageLoad, GivesTheTree) {
  BridgeRun run(GetParam().objects);
  EXPECT_EQ(run.Loaded(GetParam().page), GetParam().tree);
}

/// For test reports.
void PrintTo(const LoadCase& each, std::ostream* out) { *out << each.what; }

const std::string nested = [] {
  std::string content;
  for (int i = 0; i < 600; ++i) content += "/Span BMC ";
  content += "BT /F1 9 Tf (deep) Tj ET ";
  for (int i = 0; i < 600; ++i) content += "EMC ";
  return content;
}();

INSTANTIATE_TEST_SUITE_P(
    Pages, PageLoad,
    testing::Values(
        LoadCase{"elements with their text and link",
                 {},
                 0,
                 "PageRoot(Document(P(\"begins\") Link(\"here\" @7)))"},
        LoadCase{
            "an element that began on the page before", {}, 1, "PageRoot(Document(P(\"ends\") P(\"Two\")))"},
        LoadCase{"content in the order of the structure, not of the page",
                 {{5, page(marked("b", "<</MCID 1>>") + marked("a", "<</MCID 0>>"))},
                  {12, "<< /S /P /P 11 0 R /Pg 3 0 R /K [0 1] >>"},
                  {13, "<< /S /Link /P 11 0 R >>"},
                  {15, "<< /Nums [0 [12 0 R 12 0 R]] >>"}},
                 0,
                 "PageRoot(Document(P(\"a\" \"b\") Link) @7)"},
        LoadCase{"text without structure, in containers of its own",
                 {{5, page("/Artifact BMC BT /F1 9 Tf (head) Tj ET EMC " +
                           marked("free", "<</Lang (en)>>", "/Span"))},
                  {3, "<< /Type /Page /Parent 2 0 R /Contents 5 0 R >>"},
                  {7, "null"}},
                 0,
                 "PageRoot(<Artifact>(\"head\") <Span>(\"free\"))"},
        LoadCase{
            "a layer around some of an element's content stays with that content",
            {{5, page("/OC /L BDC " + marked("in", "<</MCID 0>>") + "EMC " + marked("out", "<</MCID 1>>"))},
             {3,
              "<< /Type /Page /Parent 2 0 R /StructParents 0 /Contents 5 0 R /Resources << /Properties "
              "<< /L 8 0 R >> /Font << /F1 << /Type /Font /Subtype /Type1 /BaseFont /Helvetica >> >> >> >>"},
             {7, "null"},
             {8, "<< /Type /OCG /Name (L) >>"}},
            0,
            "PageRoot(Document(P(<OC>(\"in\")) Link(\"out\")))"},
        LoadCase{"tags inside an artifact do not draw the rest of the page into it",
                 {{5, page("/Artifact BMC " + marked("in", "<</MCID 0>>") + "EMC " +
                           marked("out", "<</MCID 1>>"))},
                  {7, "null"}},
                 0,
                 "PageRoot(Document(P(\"in\") Link(\"out\")))"},
        LoadCase{"what marked content says about its text",
                 {{5, page(marked("\\256", "<</MCID 0 /ActualText (fi)>>"))}, {7, "null"}},
                 0,
                 "PageRoot(Document(P(<Span>(\"\256\"))))"},
        LoadCase{"annotations: a stale key, one without, and one that never gets a tag",
                 {{3, "<< /Type /Page /Parent 2 0 R /Annots [7 0 R 8 0 R 9 0 R] >>"},
                  {7, "<< /Type /Annot /Subtype /Link /Rect [0 0 9 9] /StructParent 77 >>"},
                  {8, "<< /Type /Annot /Subtype /PolyLine /Rect [0 0 9 9] >>"},
                  {9, "<< /Type /Annot /Subtype /Popup /Rect [0 0 9 9] >>"},
                  {13, "<< /S /Link /P 11 0 R >>"}},
                 0,
                 "PageRoot(@7 @8)"},
        LoadCase{"a structure without the way back from the content",
                 {{3, "<< /Type /Page /Parent 2 0 R /Contents 5 0 R /Annots [7 0 R] >>"},
                  {7, "<< /Type /Annot /Subtype /Link /Rect [0 0 9 9] /P 3 0 R >>"},
                  {10, "<< /Type /StructTreeRoot /K 11 0 R >>"}},
                 0,
                 "PageRoot(Document(P(\"begins\") Link(\"here\" @7)))"},
        LoadCase{"elements without content, on the page that they stand on",
                 {{11, "<< /S /Document /P 10 0 R /K [12 0 R 8 0 R 13 0 R 14 0 R 9 0 R] >>"},
                  {8, "<< /S /Table /P 11 0 R /K 16 0 R >>"},
                  {9, "<< /S /Div /P 11 0 R >>"},
                  {16, "<< /S /TR /P 8 0 R >>"},
                  {12, "<< /S /P /P 11 0 R /Pg 3 0 R /K 0 >>"}},
                 0,
                 "PageRoot(Document(P(\"begins\") Table(TR) Link(\"here\" @7)))"},
        LoadCase{"two pages under one key",
                 {{4, "<< /Type /Page /Parent 2 0 R /StructParents 0 /Contents 6 0 R >>"}},
                 1,
                 "PageRoot(Document(P(\"ends\") P(\"Two\")))"},
        LoadCase{"parents in a circle",
                 {{11, "<< /S /Document /P 12 0 R /K [12 0 R 13 0 R 14 0 R] >>"}},
                 0,
                 "PageRoot(<P>(\"begins\") <Link>(\"here\") @7)"},
        LoadCase{"what an earlier write put around the page's structure, and around another's",
                 {{10,
                   "<< /Type /StructTreeRoot /K [11 0 R 14 0 R] /ParentTree 15 0 R /RoleMap << /PageRoot "
                   "/Part >> >>"},
                  {11, "<< /S /PageRoot /P 10 0 R /ID (SLTP_1) /K [12 0 R 13 0 R] >>"},
                  {14, "<< /S /P /P 10 0 R /Pg 4 0 R /K 1 >>"}},
                 0,
                 "PageRoot(P(\"begins\") Link(\"here\" @7))"},
        LoadCase{"containers nested beyond all sense", {{5, page(nested)}}, 0, "refused"},
        LoadCase{"content that cannot be read", {{5, page("BT (no font) Tj ET")}}, 0, "refused"}),
    [](const auto& each) { return "case" + std::to_string(each.index); });

TEST(PageLoader, ARefusedPageLeavesNothingBehindAndSaysWhy) {
  BridgeRun run({{5, page("BT (no font) Tj ET")}});
  EXPECT_EQ(run.Load(0), nullptr);
  EXPECT_EQ(run.service->Status(), VylBadContents);
  EXPECT_EQ(run.session->m_page.GetPageWindow(0)->m_root, nullptr);

  for (VylCntType refused : {VylCntText, VylCntStructElem}) {
    EXPECT_EQ(run.Load(1, false, &refused), nullptr);
    EXPECT_EQ(run.service->Status(), VylBadContents);
  }
  EXPECT_EQ(run.service->LoadPage(5, &BridgeRun::MakeNode, nullptr, run.complex, false), nullptr);
  EXPECT_EQ(run.service->Status(), VylInternalFailure);
  EXPECT_NE(run.Load(1), nullptr);
}

TEST(PageLoader, DrawingsWithoutTextAreSkippedOnlyWhenAskedTo) {
  BridgeRun run({{5, page("0 0 m 9 9 l S")}});
  EXPECT_EQ(run.Load(0, true), nullptr);
  EXPECT_TRUE(run.complex);
  EXPECT_EQ(run.service->Status(), VylStatusOK);
  const VylNode* const root = run.Load(0);
  ASSERT_NE(root, nullptr);
  EXPECT_EQ(static_cast<const VylNode*>(root->m_kids.Head())->m_contentKind, VylCntComplexPath);
}

TEST(PageLoader, RunsOfOneTextKnowEachOther) {
  BridgeRun run({{5, page("BT /F1 9 Tf [(a) -900 (b) -900 (c)] TJ ET")}, {7, "null"}});
  const VylNode* const root = run.Load(0);
  ASSERT_EQ(BridgeRun::Text(root), "PageRoot(\"a\" \"b\" \"c\")");
  const auto* const a = static_cast<const VylNode*>(root->m_kids.Head());
  const VylNode* const b = a->m_nextContent;
  ASSERT_NE(b, nullptr);
  EXPECT_EQ(b->m_prevContent, a);
  EXPECT_EQ(a->m_element->m_nextSibling, b->m_element);
  EXPECT_EQ(b->m_element->m_prevSibling, a->m_element);
  EXPECT_EQ(b->m_element->m_first, 1);
}

TEST(PageLoader, ArtifactsReturnToWhereTheyStood) {
  const std::string artifact = "/Artifact <</ID 0>> BDC BT /F1 9 Tf (line) Tj ET EMC ";
  const std::string stray = "/Artifact <</ID 9999>> BDC BT /F1 9 Tf (stray) Tj ET EMC ";
  const auto places = [&](const std::string& position) {
    return Objects{{5, page(artifact + stray + marked("a", "<</MCID 0>>") + marked("b", "<</MCID 1>>"))},
                   {7, "null"},
                   {10, "<< /Type /StructTreeRoot /K 11 0 R /ParentTree 15 0 R /RestoreTree 8 0 R >>"},
                   {8, "<< /Nums [0 [11 0 R " + position + "]] >>"}};
  };
  BridgeRun behind(places("12 0 R"));
  EXPECT_EQ(behind.Loaded(0),
            "PageRoot(<Artifact>(\"stray\") Document(P(\"a\") <Artifact>(\"line\") Link(\"b\")))");
  // The note is used up.
  EXPECT_EQ(behind.Loaded(0),
            "PageRoot(<Artifact>(\"line\") <Artifact>(\"stray\") Document(P(\"a\") Link(\"b\")))");
  BridgeRun first(places("0.5"));
  EXPECT_EQ(first.Loaded(0),
            "PageRoot(<Artifact>(\"stray\") Document(<Artifact>(\"line\") P(\"a\") Link(\"b\")))");
}

TEST(PageLoader, PathPiecesAreCountedFromTheFirstWords) {
  std::vector<int32_t> words;
  for (int i = 0; i < 10; ++i) words.insert(words.end(), {kHostMoveTo, 0, 0, kHostLineTo, 9, 9});
  VylContentCount whole, part;
  CountPathPieces(words.data(), 60, 60, whole);
  EXPECT_EQ(whole.pathPieces, 10);
  EXPECT_EQ(whole.curvedPieces, 0);
  CountPathPieces(words.data(), 60, 70, part);
  EXPECT_EQ(part.pathPieces, 11);
  const int32_t curve[] = {kHostMoveTo, 0, 0, kHostCurveToEnd, 1, 1, 2, 2, kHostClosePath};
  CountPathPieces(curve, 9, 9, part);
  EXPECT_EQ(part.curvedPieces, 1);
}

TEST(DocumentLoader, ReadsElementsReferencesAndObjects) {
  BridgeRun run;
  EXPECT_EQ(BridgeRun::Text(run.LoadDocument()), "TreeRoot(Document(P(#0 #0) Link(#1 @7) P(#1)))");
}

TEST(DocumentLoader, LeavesOutWhatIsBroken) {
  BridgeRun run({{12, "<< /S /P /P 11 0 R /K [0 11 0 R 8 0 R (x)] >>"},
                 {13, "<< /S /Link /P 11 0 R /Pg 3 0 R /K [<< /Type /OBJR /Obj 7 0 R >> 1] >>"},
                 {7, "<< /PlaceHolder true /StructParent 2 >>"},
                 {8, "<< /S /Span /P 12 0 R /Pg 3 0 R /K 0 >>"}});
  EXPECT_EQ(BridgeRun::Text(run.LoadDocument()), "TreeRoot(Document(P(Document Span(#0)) Link(#1) P(#1)))");
}

}  // namespace
