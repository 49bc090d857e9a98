/*
 * Checks how the headless host reads and changes pages, annotations, number and name trees, and
 * optional content. Each test opens a small PDF made of object strings, where an object's number
 * is its place in the vector plus one. The tests on deleted pages and on a damaged number tree
 * also save and reopen, so that the written file is judged and not just the state in memory.
 */
#include <map>

#include "tests/headless/written_pdf.h"

namespace {

std::string label(HostDoc doc, std::int32_t page) {
  char text[512];
  return {text, static_cast<std::size_t>(HostDocGetPageLabelText(doc, page, text, sizeof text))};
}

// Page i becomes object i + 3, after the catalogue and the page tree. Box and rotation stand only
// in the tree node, so the pages have to inherit them.
std::vector<std::string> pages(int count, const std::string& catalogue) {
  std::vector<std::string> objects{"<< /Type /Catalog /Pages 2 0 R " + catalogue + " >>", ""};
  std::string kids;
  for (int i = 0; i < count; ++i) {
    kids += std::to_string(i + 3) + " 0 R ";
    objects.push_back("<< /Type /Page /Parent 2 0 R >>");
  }
  objects[1] = "<< /Type /Pages /MediaBox [0 0 50 60] /Rotate -90 /Count " + std::to_string(count) +
               " /Kids [" + kids + "] >>";
  return objects;
}

// Page 0 lies before the first range and gets a plain 1. The range at 1 starts with 3999, so page
// 2 is 4000, mmmm. Letters go from Z (26) to AA (27), and a range with only a prefix shows no
// number. The huge start at 6 is held at 2147483647, comes out in digits despite the roman style,
// and counts on past 32 bits. The null at 8 opens no range, so page 8 continues with 2147483649.
TEST(Pages, LabelsFollowTheirRanges) {
  const OpenDocument doc(pages(9,
                               "/PageLabels << /Nums [1 << /S /r /St 3999 >> 3 << /S /A /St 26 /P (App ) >> "
                               "5 << /P <FEFF00E9> >> 6 << /S /R /St 99999999999999 >> 8 null] >>"));
  const std::vector<std::string> expected{"1",      "mmmcmxcix",  "mmmm",       "App Z",     "App AA",
                                          "\u00e9", "2147483647", "2147483648", "2147483649"};
  for (std::size_t i = 0; i < expected.size(); ++i)
    EXPECT_EQ(label(doc.doc, static_cast<std::int32_t>(i)), expected[i]);
  EXPECT_EQ(label(doc.doc, 9), "");
  char small[5];
  EXPECT_EQ(HostDocGetPageLabelText(doc.doc, 1, small, sizeof small), 4);
}

TEST(Pages, HandlesFollowTheirPagesWhenOthersAreDeleted) {
  const ScratchFolder folder;
  const OpenDocument doc(pages(6, ""));
  const CSmartPDPage last(HostDocAcquirePage(doc.doc, 5)), gone(HostDocAcquirePage(doc.doc, 2));
  EXPECT_EQ(HostPageGetRotate(last.page), 270);
  EXPECT_EQ(HostDocAcquirePage(doc.doc, 6), nullptr);
  // Pages 0 to 5 are the whole document, and deleting them all is refused.
  EXPECT_EQ(hostTry([&] { HostDocDeletePages(doc.doc, 0, 5, nullptr, nullptr); }), headless::kErrorArgument);
  // Both ends count: pages 1, 2 and 3 go, so old page 5 becomes 2, while the handle on old page 2
  // stays usable and answers -1.
  HostDocDeletePages(doc.doc, 1, 3, nullptr, nullptr);
  EXPECT_EQ(HostDocGetPageCount(doc.doc), 3);
  EXPECT_EQ(HostPageGetNumber(last.page), 2);
  EXPECT_EQ(HostPageIndexOfObj(HostPageGetObj(last.page)), 2);
  EXPECT_EQ(HostPageGetNumber(gone.page), -1);
  EXPECT_EQ(HostPageIndexOfObj(HostPageGetObj(gone.page)), -1);
  EXPECT_EQ(HostPageIndexOfObj(ObxObj{}), -1);
  EXPECT_EQ(HostPageIndexOfObj(HostObjDocGetRoot(doc.store())), -1);
  headless::saveDocument(doc.doc, folder.file("out.pdf"));
  const OpenDocument saved(headless::openDocument(folder.file("out.pdf")));
  ASSERT_EQ(HostDocGetPageCount(saved.doc), 3);
  const CSmartPDPage page(HostDocAcquirePage(saved.doc, 2));
  HostRect box;
  HostPageGetMediaBox(page.page, &box);
  EXPECT_EQ(box.top, 60 * kHostFixedOne);
  EXPECT_EQ(HostPageGetRotate(page.page), 270);
}

TEST(Pages, TheBoxIsTheCropBoxWithinTheMediaBox) {
  // Expected values are left, top, right, bottom on a media box of 200 by 100. The first crop box
  // has its corners swapped and reaches below the page: 150 and 10 change places, and -20 is cut
  // to 0. A box that misses the page, or holds something other than numbers, gives way to the
  // media box.
  const std::vector<std::pair<std::string, HostRect>> cases{{"/CropBox [150 90 10 -20]", {10, 90, 150, 0}},
                                                            {"/CropBox [300 0 400 10]", {0, 100, 200, 0}},
                                                            {"/CropBox [1 2 /Three 4]", {0, 100, 200, 0}}};
  for (const auto& [crop, expected] : cases) {
    const OpenDocument doc(onePage("", crop));
    const CSmartPDPage page(HostDocAcquirePage(doc.doc, 0));
    HostRect box;
    HostPageGetMediaBox(page.page, &box);
    EXPECT_EQ(box.left, expected.left * kHostFixedOne) << crop;
    EXPECT_EQ(box.top, expected.top * kHostFixedOne) << crop;
    EXPECT_EQ(box.right, expected.right * kHostFixedOne) << crop;
    EXPECT_EQ(box.bottom, expected.bottom * kHostFixedOne) << crop;
  }
}

TEST(Annotations, LinksAreMadeReadAndRemoved) {
  auto objects =
      onePage("", "/Annots [null 7 << /Rect [0 0 1 1] >> 4 0 R << /Subtype /Text /Rect [9 8 1 2] >>]");
  objects.push_back("<< /Subtype /Highlight >>");
  const OpenDocument doc(objects);
  const CSmartPDPage page(HostDocAcquirePage(doc.doc, 0));
  // Of the five entries two count. Index 1 is the /Text one, whose corners 9 8 1 2 are put in
  // order; index 2 is past the end and yields no atom instead of an error.
  ASSERT_EQ(HostPageGetAnnotCount(page.page), 2);
  EXPECT_FALSE(HostAnnotIsValid(HostPageGetAnnot(page.page, 0)));
  HostRect rect;
  HostAnnotGetRect(HostPageGetAnnot(page.page, 1), &rect);
  EXPECT_EQ(rect.left, kHostFixedOne);
  EXPECT_EQ(rect.top, 8 * kHostFixedOne);
  EXPECT_EQ(HostAnnotGetSubtype(HostPageGetAnnot(page.page, 2)), kHostNoAtom);

  const ObxObj link = HostPageCreateAnnot(page.page, kHostAnnotLast, name("Link"), &rect);
  EXPECT_GT(HostObjGetID(link), 0);
  const ObxObj target = HostViewDestNew(doc.doc, page.page, name("Fit"), &rect, kHostNoZoom, 0);
  EXPECT_TRUE(HostViewDestIsValid(target));
  EXPECT_FALSE(HostViewDestIsValid(link));
  HostDictPut(link, name("Dest"), target);
  // A link carries either /Dest or /A, so setting the action has to remove the /Dest put in above.
  HostLinkAnnotSetAction(link, HostActionNewFromDest(doc.doc, target, doc.doc));
  EXPECT_FALSE(HostDictKnown(link, name("Dest")));
  EXPECT_TRUE(HostObjEqual(HostArrayGet(entry(entry(link, "A"), "D"), 0), HostPageGetObj(page.page)));
  const HostAnnotColor red{1, {kHostFixedOne, 0, 0, 0}};
  HostAnnotSetColor(link, &red);
  EXPECT_EQ(HostArrayGetLength(entry(link, "C")), 3);
  const HostAnnotBorder none{};
  HostLinkAnnotSetBorder(link, &none);
  EXPECT_EQ(HostArrayGetLength(entry(link, "Border")), 3);

  EXPECT_EQ(HostPageGetAnnotCount(page.page), 3);
  EXPECT_TRUE(HostObjEqual(HostPageGetAnnot(page.page, 2), link));
  EXPECT_EQ(HostPageRemoveAnnot(page.page, link), 0);
  EXPECT_EQ(HostPageRemoveAnnot(page.page, link), -1);
  EXPECT_EQ(HostPageGetAnnotCount(page.page), 2);
}

using Entries = std::map<std::int32_t, std::int32_t>;

Entries entriesOf(ObxObj tree) {
  Entries found;
  HostNumTreeEnum(
      tree,
      [](ObxObj key, ObxObj value, void* all) -> HostBool {
        static_cast<Entries*>(all)->emplace(HostObjGetInteger(key), HostObjGetInteger(value));
        return 1;
      },
      &found);
  return found;
}

TEST(Trees, ATreeThatContainsItselfIsReadOnceAndMended) {
  const ScratchFolder folder;
  auto objects = onePage("/Tree 4 0 R");
  // Object 4 lists itself, and object 5 leads back to it and is listed again by the direct node.
  // Skipped are the key /Odd, the key 99999999999, which exceeds 32 bits, and the 3 that has no
  // value. Key 7 stands twice: object 5 comes first, so 71 wins over 70. The false /Limits of 900
  // to 1000 must not hide any entry.
  objects.push_back("<< /Mark true /Kids [5 0 R 4 0 R << /Nums [7 70 /Odd 3 1 10] /Kids [5 0 R] >>] >>");
  objects.push_back("<< /Limits [900 1000] /Nums [5 50 7 71 99999999999 1 3] /Kids [4 0 R] >>");
  {
    const OpenDocument doc(objects);
    const ObxObj tree = HostNumTreeFromObj(entry(HostObjDocGetRoot(doc.store()), "Tree"));
    EXPECT_EQ(entriesOf(tree), (Entries{{1, 10}, {5, 50}, {7, 71}}));
    HostNumTreeRemove(tree, 5);
    HostNumTreeRemove(tree, 5);
    for (std::int32_t i = 200; i > 100; --i)
      HostNumTreePut(tree, i, HostObjNewInteger(doc.store(), 0, i * 2));
    headless::saveDocument(doc.doc, folder.file("out.pdf"));
  }
  const OpenDocument doc(headless::openDocument(folder.file("out.pdf")));
  const ObxObj tree = entry(HostObjDocGetRoot(doc.store()), "Tree");
  EXPECT_TRUE(HostDictKnown(tree, name("Mark")));
  EXPECT_EQ(HostArrayGetLength(entry(tree, "Kids")), 2);
  // Keys went in from 200 down to 101, yet the last node ends at 200: the tree is written in key
  // order.
  EXPECT_EQ(HostObjGetInteger(HostArrayGet(entry(HostArrayGet(entry(tree, "Kids"), 1), "Limits"), 1)), 200);
  const Entries entries = entriesOf(HostNumTreeFromObj(tree));
  // Three entries, less key 5, plus the hundred from 101 to 200 make 102.
  EXPECT_EQ(entries.size(), 102u);
  EXPECT_EQ(entries.at(150), 300);
}

TEST(Trees, NamesAreFoundByTheirBytesAndValuesAreLive) {
  const OpenDocument doc(onePage("/Tree << /Names [(b) [1] <FEFF0061> [2] (a) [3]] >>"));
  const ObxObj tree = HostNumTreeFromObj(entry(HostObjDocGetRoot(doc.store()), "Tree"));
  ObxObj value;
  // The length is passed because the key holds a zero byte. <FEFF0061> also spells a, but is a
  // different key from (a), so removing the one below leaves the other.
  ASSERT_TRUE(HostNameTreeGet(tree, "\xFE\xFF\0a", 4, &value));
  EXPECT_EQ(HostObjGetInteger(HostArrayGet(value, 0)), 2);
  HostArrayPut(value, 0, HostObjNewInteger(doc.store(), 0, 9));
  HostNameTreeRemove(tree, "a", 1);
  EXPECT_FALSE(HostNameTreeGet(tree, "a", 1, &value));
  ASSERT_TRUE(HostNameTreeGet(tree, "\xFE\xFF\0a", 4, &value));
  EXPECT_EQ(HostObjGetInteger(HostArrayGet(value, 0)), 9);

  const ObxObj none = HostNumTreeFromObj(ObxObj{});
  EXPECT_FALSE(HostNumTreeIsValid(none));
  EXPECT_FALSE(HostNumTreeGet(none, 1, &value));
  HostNameTreeRemove(none, "a", 1);
}

TEST(OptionalContent, MembershipsFollowTheDefaultConfiguration) {
  // Object 4 is shown, 5 is not.
  const std::vector<std::pair<std::string, bool>> cases{
      {"/OCGs 4 0 R", true},
      {"/OCGs 5 0 R", false},
      {"/OCGs [4 0 R 5 0 R]", true},
      {"/OCGs [4 0 R 5 0 R] /P /AllOn", false},
      {"/OCGs [4 0 R 5 0 R] /P /AnyOff", true},
      {"/OCGs [5 0 R] /P /AllOff", true},
      {"/OCGs [null] /P /AllOn", true},
      {"/OCGs 5 0 R /VE [/Not 5 0 R]", true},
      {"/OCGs 4 0 R /VE [/And 4 0 R [/Or 5 0 R [/Not 4 0 R]]]", false},
  };
  // Both configurations mean the same here: everything off but 4, or everything on but 5.
  for (const char* shown : {"/BaseState /OFF /ON [4 0 R]", "/OFF [5 0 R]"}) {
    for (const auto& [membership, visible] : cases) {
      auto objects = onePage("/OCProperties << /OCGs [4 0 R 5 0 R] /D << " + std::string(shown) +
                             " >> >> /M << /Type /OCMD " + membership + " >>");
      objects.push_back("<< /Type /OCG /Name (shown) >>");
      objects.push_back("<< /Type /OCG /Name (hidden) >>");
      const OpenDocument doc(objects);
      const HostOCContext context = HostOCGetContext(doc.doc);
      const ObxObj dict = entry(HostObjDocGetRoot(doc.store()), "M");
      EXPECT_EQ(HostOCIsVisible(HostOCMDOfObj(dict), context) != 0, visible) << shown << membership;
      EXPECT_EQ(HostOCMDOfObj(dict), HostOCMDOfObj(dict));
      EXPECT_FALSE(HostOCIsVisible(HostOCMDOfObj(doc.object(5)), context));
      EXPECT_EQ(HostOCMDOfObj(doc.object(3)), nullptr);
    }
  }
}

}  // namespace
