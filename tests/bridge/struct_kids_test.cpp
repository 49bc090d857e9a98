/*
 * Checks the edits on an element's kids, such as removing, adding, moving and detaching them, and
 * the lookup of their positions. The rule behind the edits is that /K and the parent tree change
 * together, so the tests print both, the first with shape() and the second with parents(). Content
 * that leaves an element turns into a null slot in its page's array, which keeps the other numbers
 * in place, while an annotation's entry is deleted with its key. The last tests turn to circular
 * trees and to references whose page is unknown.
 */
#include "bridge/struct_kids.h"

#include "bridge/objr_manager.h"
#include "host/object_read.h"
#include "tests/bridge/tagged_pdf.h"

namespace {

constexpr const char* kWhole = "Document(P(0 4:0) Link(1 @7) P(1))";
constexpr const char* kParents = "0:[12 13] 1:[12 14] 2:13";

TEST(StructKids, EditsKeepTheParentTreeInStep) {
  struct Case {
    const char* what;
    // A plain function pointer, so the lambdas below capture nothing and reach the document
    // through their argument.
    void (*edit)(const TaggedPdf&);
    const char* tree;
    const char* parents;
  };
  const Case cases[] = {
      {"content of one page goes, that of the other stays although its number is the same",
       [](const TaggedPdf& pdf) { PDSElementsDropPageContent(OwnersOf(pdf.object(3)), pdf.object(3)); },
       "Document(P(4:0) Link(@7) P(1))", "0:[- -] 1:[12 14] 2:13"},
      {"all content goes, elements and references stay",
       [](const TaggedPdf& pdf) { PDSElementDetachContent(pdf.object(11)); }, "Document(P Link(@7) P)",
       "0:[- -] 1:[- -] 2:13"},
      {"a reference to an annotation goes with its key",
       [](const TaggedPdf& pdf) { EXPECT_TRUE(StructElementRemoveOBJ(pdf.object(7))); },
       "Document(P(0 4:0) Link(1) P(1))", "0:[12 13] 1:[12 14]"},
      {"the only kid goes with the page",
       [](const TaggedPdf& pdf) {
         EXPECT_TRUE(StructElemRemoveNthKid(pdf.object(14), 0));
         // The last kid takes /K and /Pg with it, and its slot in the list of page 2 turns null.
         EXPECT_FALSE(HostDictKnown(pdf.object(14), name("K")) || HostDictKnown(pdf.object(14), name("Pg")));
       },
       "Document(P(0 4:0) Link(1 @7) P)", "0:[12 13] 1:[12 -] 2:13"},
      {"a reference that moves to another element is shortened for its page",
       [](const TaggedPdf& pdf) {
         // The kid names page object 4 because element 12 belongs to page object 3. Element 14 has
         // 4 as its own /Pg, so "4:0" becomes a plain 0 there. Position 9 lies behind the single
         // kid and means the end.
         const ObxObj from = pdf.object(12), to = pdf.object(14);
         const ObxObj kid = PDSElementGetKidPrivate(from, 1);
         EXPECT_TRUE(StructElementRemoveKid(from, kid));
         StructElementAddKidAt(to, kid, 9);
       },
       "Document(P(0) Link(1 @7) P(1 0))", "0:[12 13] 1:[14 14] 2:13"},
      {"an element that moves gets its new parent",
       [](const TaggedPdf& pdf) {
         EXPECT_TRUE(StructElementRemoveKid(pdf.object(11), pdf.object(13)));
         StructElementAddKidAt(pdf.object(12), pdf.object(13), 1);
         // The parent tree names the owners of content, not the parents of those owners, so this
         // move changes /P and /K alone.
         EXPECT_TRUE(HostObjEqual(entry(pdf.object(13), "P"), pdf.object(12)));
       },
       "Document(P(0 Link(1 @7) 4:0) P(1))", kParents},
      {"an object reference cannot be added as a plain kid",
       [](const TaggedPdf& pdf) {
         StructElementAddKidAt(pdf.object(14), PDSElementGetKidPrivate(pdf.object(13), 1), 0);
       },
       kWhole, kParents},
      {"what another element has taken over by now is left to it",
       [](const TaggedPdf& pdf) {
         ObxObj owners;
         // The array is edited in place: slot 1 under key 0, and then key 2, belong to 14 while 13
         // still lists both as kids. Deleting the kids of 13 may clear only entries that still
         // name 13.
         HostNumTreeGet(GetParentTree(pdf.object(1)), 0, &owners);
         HostArrayPut(owners, 1, pdf.object(14));
         HostNumTreePut(GetParentTree(pdf.object(1)), 2, pdf.object(14));
         PDSElementDeleteKids(pdf.object(13), true);
       },
       "Document(P(0 4:0) Link P(1))", "0:[12 14] 1:[12 14] 2:14"},
  };
  for (const Case& test : cases) {
    SCOPED_TRACE(test.what);
    const TaggedPdf pdf;
    ASSERT_EQ(pdf.shape(11), kWhole);
    ASSERT_EQ(pdf.parents(), kParents);
    test.edit(pdf);
    EXPECT_EQ(pdf.shape(11), test.tree);
    EXPECT_EQ(pdf.parents(), test.parents);
  }
}

TEST(StructKids, ASubtreeIsTakenApartAndItsAnnotationStays) {
  for (const bool viaHost : {true, false}) {
    const TaggedPdf pdf;
    PDSElementDeleteKids(pdf.object(11), viaHost);
    EXPECT_EQ(pdf.shape(11), "Document");
    EXPECT_EQ(pdf.parents(), "0:[- -] 1:[- -]");
    const CSmartPDPage page(HostDocAcquirePage(pdf.doc, 0));
    ASSERT_EQ(HostPageGetAnnotCount(page.page), 1);
    EXPECT_EQ(HostAnnotGetSubtype(HostPageGetAnnot(page.page, 0)), name("Link"));
    EXPECT_FALSE(HostDictKnown(pdf.object(7), name("StructParent")));
  }
  const TaggedPdf pdf;
  std::string order;
  // The callback gets the kids from the bottom up, the marks of a paragraph before the paragraph
  // itself. Elements read as StructElem although the fixture writes no /Type for them. A second
  // call finds no kids and returns false.
  EXPECT_TRUE(StructElementRemoveAllKids(pdf.object(11), [&](ObxObj, ObxObj kid) {
    const bool mark = ObxObjIsPDSMCR(kid);
    order += mark ? std::to_string(PDSMCRGetMCID(kid)) : hostAtomText(ObxDictGetTypeEntry(kid));
    order += " ";
  }));
  EXPECT_EQ(order, "0 0 StructElem 1 OBJR StructElem 1 StructElem ");
  EXPECT_EQ(pdf.parents(), "0:[- -] 1:[- -]");
  EXPECT_FALSE(StructElementRemoveAllKids(pdf.object(11)));
}

TEST(StructKids, PlacesAreTheSameSearchedOrRemembered) {
  // An element of 60 kids: elements, and content 0 to 19 of each page in turn.
  std::string kids;
  std::vector<std::pair<int, std::string>> others;
  // Round i adds three kids, so content i of page object 3 stands at 3i, element 20 + i at 3i + 1
  // and content i of page object 4 at 3i + 2. For i = 5 that is 15, 16 and 17.
  for (int i = 0; i < 20; ++i) {
    kids += std::to_string(i) + " " + std::to_string(20 + i) + " 0 R << /Type /MCR /Pg 4 0 R /MCID " +
            std::to_string(i) + " >> ";
    others.emplace_back(20 + i, "<< /S /Span /P 12 0 R >>");
  }
  others.emplace_back(12, "<< /S /P /P 11 0 R /Pg 3 0 R /K [" + kids + "] >>");
  const TaggedPdf pdf(others);
  const ObxObj parent = pdf.object(12);
  KidIndex index;
  for (int i = 0; i < 20; ++i) {
    EXPECT_EQ(index.Find(parent, pdf.object(3), i), 3 * i);
    EXPECT_EQ(index.Find(parent, pdf.object(20 + i)), 3 * i + 1);
    EXPECT_EQ(index.Find(parent, pdf.object(4), i), 3 * i + 2);
    EXPECT_EQ(PDSElementGetKidID(parent, pdf.object(20 + i)), 3 * i + 1);
  }
  EXPECT_EQ(index.Find(parent, pdf.object(13)), -1);
  EXPECT_EQ(index.Find(pdf.object(13), pdf.object(7)), 1);
  EXPECT_EQ(OBJRGetKidID(pdf.object(13), pdf.object(7)), 1);

  StructElementAddKidAt(parent, pdf.object(13), 100);  // behind all others
  EXPECT_EQ(index.Find(parent, pdf.object(13)), 60);
  StructElementRemoveKid(parent, pdf.object(20));
  EXPECT_EQ(index.Find(parent, pdf.object(13)), 59);
  EXPECT_EQ(index.Find(parent, pdf.object(21)), 3);
  StructElementRemoveKid(parent, pdf.object(21));
  // Adding 13 made 61 kids and removing 20 left 60. Taking 21 out and putting 20 back gives 60
  // again, so the count cannot tell the index that its positions are old, and Forget has to.
  StructElementAddKidAt(parent, pdf.object(20), 0);  // an exchange that the number does not show
  index.Forget(parent);
  EXPECT_EQ(index.Find(parent, pdf.object(20)), 0);
}

TEST(StructKids, BrokenTreesEndEveryWalk) {
  const std::vector<std::pair<int, std::string>> circle{
      {12,
       "<< /S /P /P 14 0 R /Pg 3 0 R /K [0 11 0 R null (odd) 12 0 R] >>"},  // names its ancestor and itself
      {14, "<< /S /P /P 12 0 R /K 1 >>"},                                   // parents in a circle, no page
  };
  const auto fresh = [&] { return std::make_unique<TaggedPdf>(circle); };
  {
    const auto pdf = fresh();
    EXPECT_FALSE(PDSElementReachesRoot(pdf->object(12)));
    EXPECT_TRUE(PDSElementReachesRoot(pdf->object(13)));
    // Element 14 has no /Pg and its kid is a bare number, so the mark has no page. Asking for the
    // kid raises a host error, which hostTry turns into a nonzero code; the page number is -1.
    EXPECT_NE(hostTry([&] { PDSElementGetStructKid(pdf->object(14), 0, nullptr, nullptr); }), 0);
    EXPECT_EQ(PDSMCRGetPageNum(PDSElementGetKidPrivate(pdf->object(14), 0), pdf->object(14)), -1);
    PDSElementDetachContent(pdf->object(11));
    // The mark of 14 cannot be traced to a list without a page, so slot 1 under key 1 still names
    // 14. Slot 0 there keeps 12, whose /K no longer holds that mark.
    EXPECT_EQ(pdf->parents(), "0:[- -] 1:[12 14] 2:13");
  }
  // Removal uses up the tree, so each of the two ways starts from a document of its own.
  const auto deleted = fresh(), removed = fresh();
  PDSElementDeleteKids(deleted->object(11), true);
  EXPECT_EQ(deleted->shape(11), "Document");
  EXPECT_TRUE(StructElementRemoveAllKids(removed->object(11)));
  EXPECT_EQ(removed->shape(11), "Document");
}

TEST(ObjectReferences, AreFoundByPageAndOneWithoutAPageHarmsNobody) {
  // The element has no /Pg here. Annotation 17 is placed by the /Pg of its reference and 7 by its
  // own page; 16 has neither, and the fourth reference names no object, so each page lists one.
  const TaggedPdf pdf(
      {{13,
        "<< /S /Link /P 11 0 R /K [<< /Type /OBJR /Obj 7 0 R >> << /Type /OBJR /Obj 16 0 R >> "
        "<< /Type /OBJR /Obj 17 0 R /Pg 4 0 R >> << /Type /OBJR >>] >>"},
       {16, "<< /Type /Annot /Subtype /Link /StructParent 3 >>"},
       {17, "<< /Type /Annot /Subtype /Link /StructParent 4 >>"},
       {15, "<< /Nums [0 [12 0 R 13 0 R] 1 null 2 13 0 R 3 13 0 R 4 13 0 R] >>"}});
  OBJRManager references(pdf.doc);
  ObxObjSet first, second;
  references.GetOBJRListForPage(0, first);
  references.GetOBJRListForPage(1, second);
  EXPECT_EQ(first.size(), 1u);
  EXPECT_TRUE(first.contains(pdf.object(7)));  // by the annotation's own page
  EXPECT_EQ(second.size(), 1u);
  EXPECT_TRUE(second.contains(pdf.object(17)));
  EXPECT_FALSE(references.AddOBJR(pdf.object(16), -1));
  references.RemoveOBJR(pdf.object(17), 1);
  // The set was filled before 17 left the manager, and asking for a page that does not exist
  // neither clears nor extends it.
  references.GetOBJRListForPage(5, second);  // leaves the set alone
  EXPECT_EQ(second.size(), 1u);
}

}  // namespace
