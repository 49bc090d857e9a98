/*
 * Checks the links and page labels that are written into a document. One test creates a link to an
 * address directly and compares its rectangle in points. The others put records into named lists
 * of the session, let SetPageLinks or SetDocLinks turn them into annotations and labels, and read
 * the result back from the PDF objects. The lists must be filled before those calls, which get no
 * records as arguments.
 */
#include "model/link_records.h"
#include "model/page.h"
#include "tests/pdfio/import_page.h"

namespace {

// Writes the objects in the order of their numbers: the catalog is 1, the page tree 2 and the
// pages start at 3. The tree is held by an empty string until its kids are known; two pages give
// /Kids [3 0 R 4 0 R ].
std::vector<std::string> pages(int count, const std::string& entries = {}) {
  std::vector<std::string> objects{"<< /Type /Catalog /Pages 2 0 R >>", ""};
  std::string kids;
  for (int i = 0; i < count; ++i) {
    kids += std::to_string(i + 3) + " 0 R ";
    objects.push_back("<< /Type /Page /Parent 2 0 R /MediaBox [0 0 612 792] " + entries + " >>");
  }
  objects[1] = "<< /Type /Pages /Count " + std::to_string(count) + " /Kids [" + kids + "] >>";
  return objects;
}

// Gives a null object when the page has no annotations. The page is acquired anew for the time of
// the call.
ObxObj lastAnnot(ImportPage& page, int index = 0) {
  const CSmartPDPage holder(HostDocAcquirePage(page.m_doc, index));
  const std::int32_t count = HostPageGetAnnotCount(holder.page);
  return count > 0 ? HostPageGetAnnot(holder.page, count - 1) : HostObjNewNull();
}

TEST(Links, ToAnAddressLieWhereTheTextIsShown) {
  // The rectangle made below is 600 to 650 units from the top and 600 to 1200 from the left of the
  // page as shown. Unturned, 600 units are 72 points, so the top is 792 - 72 = 720. Turned by 90,
  // the distance from the shown top becomes the left side in the file, 72 to 78. The wide page has
  // 150 units to the inch, and 600 units are 288 points.
  const struct {
    int width, turn;
    HostRect points;  // left, top, right, bottom
  } cases[] = {{612, 0, {72, 720, 144, 714}},
               {612, 90, {72, 144, 78, 72}},
               {612, 180, {468, 78, 540, 72}},
               {612, 270, {534, 720, 540, 648}},
               {7300, 0, {288, 504, 576, 480}}};
  for (const auto& c : cases) {
    ImportPage page(pageOf(c.width, 792, {}, "/Rotate " + std::to_string(c.turn)));
    const zqRect rect(600, 650, 600, 1200);
    const ObxObj annot = page.CreateUrlLink(1, rect, "https://example.org/");
    HostRect box{};
    HostAnnotGetRect(annot, &box);
    EXPECT_NEAR(box.left / 65536.0, c.points.left, 0.03) << c.width << " turned by " << c.turn;
    EXPECT_NEAR(box.bottom / 65536.0, c.points.bottom, 0.03) << c.width << " turned by " << c.turn;
    EXPECT_NEAR(box.right / 65536.0, c.points.right, 0.03) << c.width << " turned by " << c.turn;
    EXPECT_NEAR(box.top / 65536.0, c.points.top, 0.03) << c.width << " turned by " << c.turn;
    EXPECT_EQ(written(entry(annot, "A")), "<< /S /URI /Type /Action /URI (https://example.org/) >>");
    EXPECT_EQ(HostObjGetID(entry(annot, "P")), 3);
  }
}

TEST(Links, OfAPageBecomeTheFirstKidsOfTheirObjects) {
  ImportPage page(pages(1));
  zqPage root(false);
  auto* const container = new zqContainer(nullptr, zqTypeContainer, false);
  ASSERT_TRUE(root.Append(container));
  zqList* list = nullptr;
  // The keeper and the name of the list are how SetPageLinks finds the links.
  ASSERT_TRUE(page.m_session->m_process.m_keeper.NewList(zqProcessSession::GlobalKeeperIndex(zqKeeperPage),
                                                         "URLEmailDef", list));
  for (int i = 0; i < 3; ++i) {
    auto* const link = new zqLink;
    link->rect = zqRect(600, 650, 600 + 100 * i, 690 + 100 * i);
    link->label = "mailto:a@example.org";
    // The middle link has no object to belong to and so must not appear among the kids: two are
    // left, starting at 600 and 800.
    link->annotObject = i == 1 ? nullptr : container;
    list->Append(0, nullptr, link, zqOwned);
  }
  ASSERT_TRUE(page.SetPageLinks(0));
  ASSERT_EQ(container->NumKids(), 2u);
  EXPECT_EQ(container->FirstKid()->m_rect.left, 600);
  EXPECT_EQ(container->LastKid()->m_rect.left, 800);
  EXPECT_EQ(container->FirstKid()->m_nodeKind, VylNodeObjRef);
  EXPECT_EQ(written(entry(entry(container->FirstKid()->m_object, "A"), "URI")), "(mailto:a@example.org)");
}

TEST(Links, AndLabelsOfADocument) {
  // The first page has a link already, from 72 to 144 points, and one text is to lead to two places.
  auto objects = pages(3);
  // Goes in front of the closing brackets of object 3, the first page. Its sides at 72 and 144
  // points are 600 and 1200 units, so the first pair below, from 1100 on, begins inside it.
  objects[2].insert(objects[2].size() - 2, "/Annots [<< /Subtype /Link /Rect [72 700 144 720] >>]");
  for (const std::uint32_t options :
       {0u, std::uint32_t{zqOptionNoLinks}, std::uint32_t{zqOptionNoPageLabels}}) {
    ImportPage page(objects);
    auto& process = page.m_session->m_process;
    process.m_options = options;
    zqList *pairs = nullptr, *labels = nullptr;
    const std::uint32_t index = zqProcessSession::GlobalKeeperIndex(zqKeeperDoc);
    ASSERT_TRUE(process.m_keeper.NewList(index, "LinkPairData", pairs));
    ASSERT_TRUE(process.m_keeper.NewList(index, "PageLabelData", labels));
    // Four pairs on page 1 give two new annotations. The one right behind the link that was there
    // leads to page 3, which is object 5, and the last one has no action.
    for (const auto& [left, target, fit] :
         {std::tuple{1100, 2, true}, {1300, 3, false}, {1300, 2, false}, {1900, 0, false}}) {
      auto* const pair = new zqLinkPair;
      pair->sourcePage = 1;
      pair->sourceRect = zqRect(600, 650, left, left + 500);
      pair->targetPage = target;
      pair->contentsLink = fit;
      pairs->Append(0, nullptr, pair, zqOwned);
    }
    for (const auto& [start, style, prefix] : {std::tuple{1, 3, ""}, {2, -1, ""}, {2, 1, "A-"}, {3, 0, ""}}) {
      auto* const label = new zqPageLabel;
      label->startPage = start;
      label->firstNumber = start == 1 ? 4 : 1;
      label->style = style;
      label->prefix = prefix;
      labels->Append(0, nullptr, label, zqOwned);
    }
    ASSERT_TRUE(page.SetDocLinks());

    const std::string annots = written(entry(page.document.object(3), "Annots"));
    // New annotations are listed as references while the old link is written out in place, so
    // counting " 0 R" counts the new ones alone.
    const auto count = [&](const std::string& part) {
      int n = 0;
      for (std::size_t at = 0; (at = annots.find(part, at)) != annots.npos; ++at) ++n;
      return n;
    };
    const bool links = options != zqOptionNoLinks;
    EXPECT_EQ(count(" 0 R"), links ? 2 : 0) << annots;
    if (links) {
      const ObxObj last = lastAnnot(page), first = HostPageGetAnnot(page.page.page, 1);
      EXPECT_EQ(written(entry(last, "C")), "[ 1.0 0.0 0.0 ]");
      EXPECT_TRUE(isNull(entry(last, "A")));
      EXPECT_EQ(written(entry(first, "C")), "[ 0.0 1.0 0.0 ]");
      EXPECT_EQ(written(entry(entry(first, "A"), "D")), "[ 5 0 R /Fit ]");
    }
    // The keys count pages from 0, the records from 1. Style 3 becomes /R, 1 becomes /D and 0
    // leaves /S out; /St is written for a first number of 4 but not for 1. Page 2 has two records,
    // and the one with style -1 leaves no trace.
    const std::string numbers = written(entry(entry(page.document.object(1), "PageLabels"), "Nums"));
    EXPECT_EQ(numbers, options == zqOptionNoPageLabels
                           ? "null"
                           : "[ 0 << /S /R /St 4 >> 1 << /P (A-) /S /D >> 2 << >> ]");
  }
}

}  // namespace
