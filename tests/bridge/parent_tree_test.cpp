/*
 * Exercises the parent tree, the number tree that leads from the key of a page or annotation to
 * the elements owning its content, together with the restore tree and element IDs. The tests open
 * a fresh TaggedPdf, often with some objects replaced, call the bridge directly and compare the
 * printed tree or single dictionary entries. Object numbers carry the meaning: 3 and 4 are the
 * pages, 7 the annotation, 10 the structure root, 11 to 14 the elements and 15 the parent tree.
 */
#include "bridge/parent_tree.h"

#include "host/object_read.h"
#include "tests/bridge/tagged_pdf.h"

namespace {

// A key and its entry go together when the array is empty or holds nothing but nulls; one owner
// left, as in "[null 12 0 R]", keeps both. A key without an entry, like 8, or one that is no
// integer, like "(0)", goes alone and the tree stays as it was.
TEST(ParentTree, EntriesThatLeadNowhereAreRemoved) {
  struct Case {
    const char* page;  ///< its key
    const char* nums;
    bool removed;
    const char* parents;
  };
  const Case cases[] = {
      {"0", "0 [null null]", true, ""},
      {"0", "0 [] 1 [null]", true, "1:[-]"},
      {"0", "0 [null 12 0 R]", false, "0:[- 12]"},
      {"8", "0 [12 0 R]", true, "0:[12]"},
      {"(0)", "0 [12 0 R]", true, "0:[12]"},
      {"null", "0 [12 0 R]", false, "0:[12]"},
  };
  for (const Case& test : cases) {
    SCOPED_TRACE(std::string(test.page) + " in " + test.nums);
    const TaggedPdf pdf({{3, std::string("<< /Type /Page /Parent 2 0 R /StructParents ") + test.page + " >>"},
                         {15, std::string("<< /Nums [") + test.nums + "] >>"}});
    EXPECT_EQ(RemoveEmptyNumTreeEntry(pdf.object(3), name("StructParents")), test.removed);
    // In PDF a null value counts as an absent entry, so that page reports no key although nothing
    // was removed.
    EXPECT_EQ(HostDictKnown(pdf.object(3), name("StructParents")),
              !test.removed && std::string(test.page) != "null");
    EXPECT_EQ(pdf.parents(), test.parents);
  }
}

TEST(ParentTree, MovesToANewRootWithAFreeNextKey) {
  const TaggedPdf pdf;  // without "ParentTreeNextKey"
  ObxObj before, after;
  HostStructTreeGetRoot(pdf.doc, &before);
  HostDictPut(before, name("RoleMap"), HostObjNewDict(pdf.store(), 1, 1));
  HostStructTreeRootRemove(pdf.doc);
  HostStructTreeRootCreate(pdf.doc, &after);
  StructTreeRootMerge(after, before);
  EXPECT_EQ(pdf.parents(), "0:[12 13] 1:[12 14] 2:13");
  // The highest key in the tree is 2, so 3 is the next one.
  EXPECT_EQ(HostObjGetInteger(entry(after, "ParentTreeNextKey")), 3);
  EXPECT_TRUE(HostDictKnown(after, name("RoleMap")));
  EXPECT_FALSE(HostDictKnown(after, name("ClassMap")));
  EXPECT_FALSE(HostDictKnown(before, name("ParentTree")));

  // A new reference takes the next key, or one that has lost its entry.
  const auto refer = [&](int annot) {
    const ObxObj reference = HostObjNewDict(pdf.store(), 0, 1);
    HostDictPut(reference, name("Obj"), pdf.object(annot));
    PDSOBJRSetParent(reference, pdf.object(14));
    return HostObjGetInteger(entry(pdf.object(annot), "StructParent"));
  };
  // Without its key the annotation counts as new: it gets 3, and the next key rises to 4. Once
  // entry 1 is gone from the tree, the freed 1 is given out before 4. The last call finds the
  // annotation's key and keeps it.
  HostDictRemove(pdf.object(7), name("StructParent"));
  EXPECT_EQ(refer(7), 3);
  EXPECT_EQ(HostObjGetInteger(entry(after, "ParentTreeNextKey")), 4);
  HostNumTreeRemove(GetParentTree(after), 1);
  HostDictRemove(pdf.object(7), name("StructParent"));
  EXPECT_EQ(refer(7), 1);
  EXPECT_EQ(refer(7), 1);
}

TEST(ParentTree, MarkedContentIsHeldAgainstIt) {
  const auto mark = [](std::int32_t mcid, HostObjDoc store) {
    const ObxObj properties = HostObjNewDict(store, 0, 1);
    HostDictPut(properties, name("MCID"), HostObjNewInteger(store, 0, mcid));
    const HostElem container = HostContainerNew(name("P"), nullptr, 1);
    HostContainerSetDict(container, &properties, 0);
    return container;
  };
  // Only mark 0 leads to an element whose parents end at the root. Marks 1 and 3 lead into the
  // circle of 13 and 14, 2 to null, 4 to a page, and the others lie beyond the five slots.
  const TaggedPdf pdf({{14, "<< /S /P /P 13 0 R /K 1 >>"},  // below an element that
                       {13, "<< /S /P /P 14 0 R >>"},       // is below it
                       {15, "<< /Nums [0 [12 0 R 13 0 R null 14 0 R 3 0 R]] >>"}});
  for (const auto& [mcid, valid] : std::vector<std::pair<int, bool>>{
           {0, true}, {1, false}, {2, false}, {3, false}, {4, false}, {5, false}, {2000000000, false}}) {
    const HostElem container = mark(mcid, pdf.store());
    ASSERT_EQ(PDSMCGetMCID(container), mcid);
    EXPECT_EQ(PDEContainerIsValidPDSMC(pdf.object(3), container), valid) << mcid;
    // A refused mark keeps its number while the page has an entry. Without one, as for page 2
    // below, the mark loses its number and the page its key.
    EXPECT_EQ(PDSMCGetMCID(container), mcid);
    HostElemRelease(container);
  }
  const HostElem container = mark(0, pdf.store());  // page 2 has a key, but no entry
  EXPECT_FALSE(PDEContainerIsValidPDSMC(pdf.object(4), container));
  EXPECT_EQ(PDSMCGetMCID(container), -1);
  EXPECT_FALSE(HostDictKnown(pdf.object(4), name("StructParents")));
  HostElemRelease(container);
}

TEST(RestoreTree, KeepsWhereArtifactsStood) {
  const TaggedPdf pdf;
  ObxObj tree, entries;
  EXPECT_FALSE(PDSTreeRootGetRestoreTree(pdf.object(10), &tree, false));
  EXPECT_FALSE(HostDictKnown(pdf.object(10), name("RestoreTree")));
  ASSERT_TRUE(PDSTreeRootGetRestoreTree(pdf.object(10), &tree, true));
  // The result is the position in the page's array, where an entry fills two slots: 0, then 2, and
  // four slots in all.
  EXPECT_EQ(PDSRestoreTreeAddEntry(tree, 1, pdf.object(11), pdf.object(12)), 0);
  EXPECT_EQ(PDSRestoreTreeAddEntry(tree, 1, pdf.object(12), HostObjNewNull()), 2);
  ASSERT_TRUE(PDSTreeRootGetRestoreTree(pdf.object(10), &tree, false));
  ASSERT_TRUE(PDSRestoreTreeGetEntryForPage(tree, 1, &entries));
  ASSERT_EQ(HostArrayGetLength(entries), 4);
  EXPECT_TRUE(HostObjEqual(HostArrayGet(entries, 2), pdf.object(12)));
  PDSRestoreTreeDeleteEntryForPage(tree, 1);
  EXPECT_FALSE(PDSRestoreTreeGetEntryForPage(tree, 1, &entries));
}

TEST(StructObjects, ACloneTakesOverTheID) {
  const TaggedPdf pdf({{12, "<< /S /P /P 11 0 R /C [/Small /Red] /K 0 >>"}});
  const ObxObj old = pdf.object(12);
  HostStructElemSetID(old, "one", 3);
  ObxObj clone, found;
  // Afterwards both elements carry the ID, but the lookup from the root leads to the clone.
  EXPECT_TRUE(PDSElementClone(&clone, old, pdf.doc));
  EXPECT_EQ(HostStructElemGetNumClasses(clone), 2);
  EXPECT_FALSE(HostDictKnown(clone, name("K")) || HostDictKnown(clone, name("S")));
  ASSERT_TRUE(HostStructTreeRootFindByID(pdf.object(10), "one", 3, &found));
  EXPECT_TRUE(HostObjEqual(found, clone));
  EXPECT_TRUE(PDSElementRemoveID(old));  // leaves the entry to the clone
  EXPECT_TRUE(HostStructTreeRootFindByID(pdf.object(10), "one", 3, &found));
  EXPECT_FALSE(PDSElementRemoveID(old));
  EXPECT_TRUE(PDSElementRemoveID(clone));
  EXPECT_FALSE(HostStructTreeRootFindByID(pdf.object(10), "one", 3, &found));
}

}  // namespace
