#include "tests/headless/written_pdf.h"

namespace {

/// Stands in for a container of page content.
struct Container {
  // Stays -1 until the host assigns a number through the access functions.
  std::int32_t mcid = -1;
  HostElem elem() { return reinterpret_cast<HostElem>(this); }
};

class Structure : public ::testing::Test {
 protected:
  Structure() {
    // The handles are plain casts of container addresses, so a container must outlive the calls
    // that use its handle.
    headless::containerAccess() = {
        [](HostElem c) { return reinterpret_cast<Container*>(c)->mcid; },
        [](HostElem c, std::int32_t n) { reinterpret_cast<Container*>(c)->mcid = n; }};
  }
  ~Structure() override { headless::containerAccess() = before_; }

  // The element hangs nowhere yet; the caller has to insert it under the root or another element.
  static ObxObj newElement(HostDoc doc, const char* type) {
    ObxObj element;
    HostStructElemNew(doc, &element);
    HostStructElemSetType(element, name(type));
    return element;
  }
  static ObxObj rootOf(HostDoc doc) {
    ObxObj root;
    HostStructTreeGetRoot(doc, &root);
    return root;
  }

 private:
  // Initialised before the constructor's body puts in the test's functions, so it holds the
  // earlier ones for the destructor to put back.
  headless::ContainerAccess before_ = headless::containerAccess();
};

TEST_F(Structure, AParagraphWithALinkIsTaggedSavedAndReadBack) {
  const ScratchFolder folder;
  // The page's annotation entry names object 4, which is the link appended next.
  auto objects = onePage("", "/Annots [4 0 R]");
  objects.push_back("<< /Subtype /Link /Rect [0 0 1 1] >>");
  {
    // The block ends the first document, so what follows can come only from the saved file.
    const OpenDocument doc(objects);
    const ObxObj page = doc.object(3), link = doc.object(4);
    ObxObj root;
    EXPECT_FALSE(HostStructTreeGetRoot(doc.doc, &root));
    HostStructTreeRootCreate(doc.doc, &root);
    const ObxObj section = newElement(doc.doc, "Sect"), paragraph = newElement(doc.doc, "P");
    HostStructElemSetID(section, "one", 3);
    HostStructTreeRootInsertKid(root, section, -1);
    HostStructElemAddKid(section, paragraph, -1);
    Container first, second;
    // The position is the index to insert after, and -1 means in front. The kids grow from second,
    // to second and link, to first, second and link. Content numbers follow the order of adding
    // instead, so second gets 0 and first gets 1.
    HostStructElemAddKidMC(paragraph, page, second.elem(), -1);
    HostStructElemAddKidObj(paragraph, page, link, 0);
    HostStructElemAddKidMC(paragraph, page, first.elem(), -1);
    EXPECT_EQ(second.mcid, 0);
    EXPECT_EQ(first.mcid, 1);
    headless::saveDocument(doc.doc, folder.file("out.pdf"));
  }
  const OpenDocument doc(headless::openDocument(folder.file("out.pdf")));
  const ObxObj root = rootOf(doc.doc),
               page = HostPageGetObj(CSmartPDPage(HostDocAcquirePage(doc.doc, 0)).page);
  ObxObj section, paragraph, kid, found;
  ASSERT_TRUE(HostStructTreeRootFindByID(root, "one", 3, &section));
  ASSERT_EQ(HostStructElemGetKid(section, 0, &paragraph, nullptr, nullptr), name("StructElem"));
  ASSERT_EQ(HostStructElemGetNumKids(paragraph), 3);

  // Kinds and content numbers by position. The last number is not compared, since an object
  // reference has no container and the loop moves on.
  const std::vector<std::pair<const char*, std::int32_t>> kinds{{"MC", 1}, {"MC", 0}, {"OBJR", -1}};
  for (std::int32_t i = 0; i < 3; ++i) {
    HostElem container;
    ObxObj onPage;
    EXPECT_EQ(HostStructElemGetKid(paragraph, i, &kid, &container, &onPage),
              name(kinds[static_cast<std::size_t>(i)].first));
    EXPECT_TRUE(HostObjEqual(onPage, page));
    if (container == nullptr) continue;
    EXPECT_EQ(HostObjGetInteger(kid), kinds[static_cast<std::size_t>(i)].second);
    // The way back from content to element: the page and the content number must lead to the
    // paragraph that holds it.
    HostStructElemOfContainer(page, container, &found);
    EXPECT_TRUE(HostObjEqual(found, paragraph));
  }
  // The loop's last round, with index 2, left the link in kid.
  EXPECT_EQ(HostAnnotGetSubtype(kid), name("Link"));  // the object itself, not the reference
  HostStructElemGetParent(kid, &found);
  EXPECT_TRUE(HostObjEqual(found, paragraph));
  HostBool isRoot;
  HostStructElemGetParentOrRoot(section, &found, &isRoot);
  EXPECT_TRUE(isRoot);
  // The root has no parent, so asking for one must raise an error, which hostTry returns as a
  // nonzero code.
  EXPECT_NE(hostTry([&] { HostStructElemGetParentOrRoot(root, &found, &isRoot); }), 0);
  // Two keys are used up, 0 and 1: one for the page's content and one for the link.
  EXPECT_EQ(HostObjGetInteger(entry(root, "ParentTreeNextKey")), 2);
}

TEST_F(Structure, RemovalSparesWhatANewElementHasTakenOver) {
  // The page brings a parent key of its own, although no tree exists yet.
  auto objects = onePage("", "/StructParents 3");
  objects.push_back("<< /Subtype /Link /Rect [0 0 1 1] >>");
  const OpenDocument doc(objects);
  const ObxObj page = doc.object(3), link = doc.object(4);
  ObxObj root, found;
  HostStructTreeRootCreate(doc.doc, &root);
  // The next key is at the top of the 32-bit range, where adding one would overflow. Ownership has
  // to work regardless.
  HostDictPut(root, name("ParentTreeNextKey"), HostObjNewInteger(doc.store(), 0, INT32_MAX));
  const ObxObj before = newElement(doc.doc, "P"), after = newElement(doc.doc, "P");
  Container text;
  // Both elements take the same ID and the same link, so the one added last becomes the owner of
  // both.
  for (const ObxObj element : {before, after}) {
    HostStructElemSetID(element, "same", 4);
    HostStructTreeRootInsertKid(root, element, kHostArrayEnd);
    HostStructElemAddKidObj(element, page, link, -1);
  }
  HostStructElemAddKidMC(before, page, text.elem(), kHostArrayEnd);
  HostElem mark;
  ObxObj onPage;
  // The link was added first, so the marked content is kid 1. Its removal needs this handle
  // together with the page.
  HostStructElemGetKid(before, 1, nullptr, &mark, &onPage);
  ObxObj owners;  // the new element's content takes the place
  // The page's key leads to the list of owners, indexed by content number.
  HostNumTreeGet(entry(root, "ParentTree"), HostObjGetInteger(entry(page, "StructParents")), &owners);
  HostArrayPut(owners, text.mcid, after);

  // Each removal may clear a back link only if it still names the element being removed. Here they
  // name the newer one, so they must stay.
  HostStructElemRemoveKidMC(before, onPage, mark);
  HostStructElemRemoveKid(before, link);
  HostStructTreeRootRemoveKid(root, before);
  // With the last kid gone, the list of kids and the page entry go as well.
  EXPECT_FALSE(HostDictKnown(before, name("K")));
  EXPECT_FALSE(HostDictKnown(before, name("Pg")));
  EXPECT_EQ(HostStructTreeRootGetNumKids(root), 1);
  HostStructElemOfContainer(page, text.elem(), &found);
  EXPECT_TRUE(HostObjEqual(found, after));
  HostStructElemGetParent(link, &found);
  EXPECT_TRUE(HostObjEqual(found, after));
  EXPECT_TRUE(HostStructTreeRootFindByID(root, "same", 4, &found));

  // Now the element removed is the owner, so the link's parent, its key and the ID must disappear.
  HostStructElemRemoveKid(after, link);
  HostStructTreeRootRemoveKid(root, after);
  HostStructElemGetParent(link, &found);
  EXPECT_TRUE(isNull(found));
  EXPECT_FALSE(HostDictKnown(link, name("StructParent")));
  EXPECT_FALSE(HostStructTreeRootFindByID(root, "same", 4, &found));
}

TEST_F(Structure, AttributesClassesAndMaps) {
  const OpenDocument doc(onePage());
  ObxObj root, roles, classes;
  HostStructTreeRootCreate(doc.doc, &root);
  const ObxObj element = newElement(doc.doc, "Odd");
  const auto attribute = [&](const char* owner) {
    const ObxObj dict = HostObjNewDict(doc.store(), 0, 1);
    HostDictPut(dict, name("O"), HostObjNewName(doc.store(), 0, name(owner)));
    return dict;
  };
  const ObxObj layout = attribute("Layout"), table = attribute("Table");
  HostStructElemAddAttrObj(element, layout);
  HostStructElemAddAttrObj(element, table);
  // The number sits between the two dictionaries but is no attribute object: the count stays 2,
  // and index 1 still means the table.
  HostArrayInsert(entry(element, "A"), 1, HostObjNewInteger(doc.store(), 0, 2));  // a revision number
  ASSERT_EQ(HostStructElemGetNumAttrObjs(element), 2);
  ObxObj found;
  HostStructElemGetAttrObj(element, 1, &found);
  EXPECT_TRUE(HostObjEqual(found, table));
  EXPECT_EQ(HostStructAttrGetOwner(found), name("Table"));
  HostStructElemAddClass(element, name("C1"));
  HostStructElemAddClass(element, name("C2"));
  EXPECT_EQ(HostStructElemGetNumClasses(element), 2);
  EXPECT_EQ(HostStructElemGetClass(element, 1), name("C2"));
  // An index past the end gives no atom instead of an error.
  EXPECT_EQ(HostStructElemGetClass(element, 2), kHostNoAtom);

  HostStructTreeRootCreateRoleMap(root, &roles);
  // Unmapping a role that was never mapped must pass without an error.
  HostRoleMapUnmap(roles, name("Odd"), 0);
  HostRoleMapMap(roles, name("Odd"), name("P"));
  EXPECT_TRUE(HostRoleMapHasRole(roles, name("Odd"), name("P")));
  // P is a target of the map, not a key in it.
  EXPECT_EQ(HostRoleMapGetDirect(roles, name("P")), kHostNoAtom);
  HostStructTreeRootRemoveRoleMap(root);
  EXPECT_FALSE(HostStructTreeRootGetRoleMap(root, &roles));

  HostStructTreeRootCreateClassMap(root, &classes);
  EXPECT_EQ(HostClassMapCountAttrs(classes, name("C1")), 0);
  HostClassMapAddAttr(classes, name("C1"), layout);
  HostClassMapAddAttr(classes, name("C1"), table);
  EXPECT_EQ(HostClassMapCountAttrs(classes, name("C1")), 2);
  // Removing the class drops its list, not the attribute dictionaries, which are still readable
  // afterwards.
  HostClassMapRemoveClass(classes, name("C1"));
  EXPECT_EQ(HostClassMapCountAttrs(classes, name("C1")), 0);
  EXPECT_EQ(HostStructAttrGetOwner(layout), name("Layout"));
}

}  // namespace
