/*
 * Builds small one-page PDFs from strings, picks entries out of the catalogue and checks how the
 * helpers classify, read and copy them. The atoms have to be set up before the first helper result
 * is compared with them. The copying test keeps two documents open at once, because the result
 * depends on which store an object already belongs to.
 */
#include "host/dict_access.h"

#include "host/atoms.h"
#include "tests/headless/written_pdf.h"

// The plug-in's own helpers over host objects, tried on the headless host.

namespace {

TEST(DictAccess, KindsOfStructureObjects) {
  const OpenDocument doc(onePage(
      "/Number 5 /Element << /S /P /P 1 0 R >> /Odd << /Type (text) >> /Root << /Type /StructTreeRoot >> "
      "/Names [/A /B] /Box [1 2 3 4] /Short [1 2]"));
  VylQXAtomsInit();
  EXPECT_NE(SL_Atoms::DefaultFontCharSet_K, 0);
  EXPECT_EQ(SL_Atoms::Parent_K, SL_Atoms::Paragraph_K);
  const ObxObj root = HostObjDocGetRoot(doc.store());
  EXPECT_TRUE(ObxObjIsPDSMCR(entry(root, "Number")));
  EXPECT_EQ(ObxDictGetTypeEntry(entry(root, "Element")), SL_Atoms::StructElem_K);
  EXPECT_TRUE(ObxObjIsPDSElement(entry(root, "Element")));
  // The /Type is a string here, not a name, so no atom comes back.
  EXPECT_EQ(ObxDictGetTypeEntry(entry(root, "Odd")), kHostNoAtom);
  EXPECT_TRUE(ObxObjIsPDSTreeRoot(entry(root, "Root")));
  EXPECT_EQ(GetAtomValue(root, name("Names"), 1), name("B"));
  EXPECT_EQ(GetAtomValue(root, name("Type"), 0), name("Catalog"));
  EXPECT_EQ(GetAtomValue(root, name("Type"), 1), kHostNoAtom);
  EXPECT_FALSE(ObxDictIsEmpty(root));
  EXPECT_TRUE(ObxDictIsEmpty(HostObjNewDict(doc.store(), 0, 0)));
  HostRect box;
  ASSERT_TRUE(ObxGetRect(root, name("Box"), &box));
  EXPECT_EQ(box.top, 4 * kHostFixedOne);
  // Two numbers make no rectangle. The box still holds [1 2 3 4] from the call above, so the next
  // check shows that a failure empties it.
  EXPECT_FALSE(ObxGetRect(root, name("Short"), &box));
  EXPECT_TRUE(FixedRectEmpty(box));
}

TEST(DictAccess, ATransferredDictionaryKeepsAllItHolds) {
  const OpenDocument source(onePage("/A << /O /Layout /BBox [1 2] /Deep << /T (text) >> /Page 3 0 R >>"));
  const OpenDocument target(onePage());
  const ObxObj dict = entry(HostObjDocGetRoot(source.store()), "A");
  const ObxObj copy = TransferObxObj(dict, target.store());
  EXPECT_TRUE(HostObjIsIndirect(copy));
  EXPECT_EQ(HostObjGetDoc(copy), target.store());
  EXPECT_EQ(HostArrayGetLength(entry(copy, "BBox")), 2);
  EXPECT_STREQ(HostObjGetString(entry(entry(copy, "Deep"), "T"), nullptr), "text");
  // An indirect object already in the target store comes back as itself, whereas the direct dict
  // is copied even within its own store, as the twin below shows.
  EXPECT_TRUE(HostObjEqual(TransferObxObj(copy, target.store()), copy));

  // Within a document references stay, and the copy can be changed on its own.
  const ObxObj twin = TransferObxObj(dict, source.store());
  EXPECT_TRUE(HostObjEqual(entry(twin, "Page"), source.object(3)));
  HostDictRemove(entry(twin, "Deep"), name("T"));
  EXPECT_TRUE(HostDictKnown(entry(dict, "Deep"), name("T")));
}

}  // namespace
