/*
 * Runs the step that dissolves an old structure tree over small trees written as text, then checks
 * what stays in the tree and what is kept in records. The fixture sets the pass type on the
 * session before the run; afterwards the records are read by name from the page keeper. Three
 * tests use the initial pass on a single page, the last one the document pass on a whole document.
 * The fixture's destructor frees the page and document keepers, so records do not outlive their
 * test.
 */
#include "ks/cleanup/prepare/remove_structure.h"

#include <gtest/gtest.h>

#include <vector>

#include "foundation/list.h"
#include "host/atoms.h"
#include "ks/cleanup/page_records.h"
#include "model/annot.h"
#include "run/session.h"
#include "tests/headless/written_pdf.h"
#include "tests/model/page_text.h"

namespace {

/// The source in one of its passes, on a page.
struct RemoveStructure {
  RemoveStructure(const char* text, zqKSPassType pass) : page(text) {
    page.session->m_process.m_passType = pass;
  }
  // Runs before the members are destroyed, so the session that holds the keeper is still there.
  ~RemoveStructure() { page.session->m_process.m_keeper.FreeAll(zqKeeperPage | zqKeeperDoc); }

  bool Run() { return source.Process(page.root.get()); }
  // A list that was never made reads as empty, so a test can count it or loop over it without a
  // null check.
  const zqList& List(const char* name) const {
    static const zqList empty;
    const void* list = source.GetKeeper(zqKeeperPage, name);
    return list != nullptr ? *static_cast<const zqList*>(list) : empty;
  }

  TestPage page;
  zqRemoveStruct source{0, 0};
};

TEST(RemoveStructure, KeepsLinksAndNotesForTheNewStructure) {
  RemoveStructure test(R"(Page
    Container tag=Link
      Annot kind=Link y100..200 x100..500 @two
      TextRun "here"
    Annot kind=Link y300..400 x100..200
    Annot kind=Note y500..600 x100..200
    Annot kind=TextField
)",
                       zqPassStandardInitial);
  // An outline of two rectangles gives the link a record for each, so the two links make the three
  // keys 18, 34 and 50.
  zqOutline shape(zqRect(100, 200, 100, 500));
  shape += zqRect(200, 300, 100, 250);
  test.page["two"]->SetOutline(shape, zqPathBoth);
  ASSERT_TRUE(test.Run());
  EXPECT_EQ(test.page.Text(), "Page\n  TextRun \"here\"\n  Annot kind=TextField\n");

  std::vector<uint32_t> keys;
  for (const zqListElement* e = test.List("LinkAnnots").Head(); e != nullptr; e = e->Next())
    keys.push_back(e->Numeric());
  EXPECT_EQ(keys, (std::vector<uint32_t>{16 + 2, 32 + 2, 48 + 2}));
  ASSERT_EQ(test.List("NoteAnnots").GetCount(), 1u);

  // What a later step puts back belongs to the tree; all else goes with the records.
  const auto* data = static_cast<const zqAnnotData*>(test.List("LinkAnnots").Head()->Private());
  EXPECT_EQ(data->rect, zqRect(100, 200, 100, 500));
  EXPECT_EQ(data->annot->Get(), test.page["two"]);
  // Append comes first: if it fails the test ends here, with the record not yet marked as
  // returned.
  ASSERT_TRUE(test.page.root->Append(data->annot->Get()));
  data->annot->SetReturned();
}

TEST(RemoveStructure, KeepsTextsThatElementsCarried) {
  RemoveStructure test(R"(Page
    Figure alt="A cat" title=Cats lang=en-US
      Image
    Container tag=Span lang=de-DE @inline
      TextRun "Katze"
)",
                       zqPassStandardInitial);
  test.page["inline"]->m_nodeKind = VylNodeInline;  // every piece of content may name its language
  ASSERT_TRUE(test.Run());
  std::vector<std::pair<zqDirectKey, std::wstring>> keys;
  for (const zqListElement* e = test.List("DirectKeys").Head(); e != nullptr; e = e->Next()) {
    const auto* data = static_cast<const zqDirectKeyData*>(e->Private());
    keys.emplace_back(data->key, static_cast<const wchar_t*>(data->text));
  }
  // Neither the Figure's title nor the de-DE of the inline Span gets a record.
  EXPECT_EQ(keys, (std::vector<std::pair<zqDirectKey, std::wstring>>{{zqKeyAlternateText, L"A cat"},
                                                                     {zqKeyLanguage, L"en-US"}}));
}

TEST(RemoveStructure, PutsContentIntoItsOrderOnThePage) {
  RemoveStructure test(R"(Page
    Paragraph
      TextRun "c" @c
      TextRun "a" @a
    Container
      TextRun "d" @d
      TextRun "b" @b
)",
                       zqPassStandardInitial);
  zqCSO* order[] = {test.page["a"], test.page["b"], test.page["c"], test.page["d"]};
  // The serials 1000 to 1003 follow a, b, c, d, while the tree holds them as c, a, d, b.
  for (int i = 0; i < 4; ++i) order[i]->m_serial = static_cast<uint32_t>(order[i]->m_origSerial = 1000 + i);
  for (int i = 0; i < 3; ++i) order[i]->m_nextContent = order[i + 1], order[i + 1]->m_prevContent = order[i];
  // A chain that runs in a circle must not hold the run up.
  order[3]->m_nextContent = order[0];
  ASSERT_TRUE(test.Run());
  order[3]->m_nextContent = nullptr;
  std::string text;
  for (zqCSO* kid = test.page.root->FirstKid(); kid != nullptr; kid = kid->Next()) {
    zqTmpStr<char> part;
    kid->GetTextString(part);
    text += part;
  }
  EXPECT_EQ(text.size(), 4u);
  // A ring has no fixed start, so any rotation will do: cdab doubled is cdabcdab, which contains
  // abcd, while the old order cadb fails.
  EXPECT_NE((text + text).find("abcd"), std::string::npos) << text;
}

// The pages come in their order, each with what was made for it. The second could not be loaded and has its
// old elements.
TEST(RemoveStructure, DissolvesThePagesOfADocument) {
  // Objects are numbered from 1 in the order given: 3 to 5 are the pages, 8 is a P on page object
  // 4, and 10 names page object 3 for itself.
  const OpenDocument pdf({"<< /Type /Catalog /Pages 2 0 R >>",
                          "<< /Type /Pages /Kids [3 0 R 4 0 R 5 0 R] /Count 3 >>",
                          "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 9 9] >>",
                          "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 9 9] >>",
                          "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 9 9] >>", "<< /ID (SLTP_1) >>",
                          "<< /ID (SLTP_3) >>", "<< /S /P /Pg 4 0 R >>", "<< /Type /MCR /MCID 0 >>",
                          "<< /Type /MCR /MCID 1 /Pg 3 0 R >>", "<< /Type /Annot /P 4 0 R >>"});
  VylQXAtomsInit();
  RemoveStructure test(R"(Doc
    Container tag=PageRoot @3
      Paragraph "three"
    Container tag=PageRoot @1
      Paragraph "one"
    Container tag=Document
      Container tag=Sect
        Container tag=P @two
          Object kind=MCR @content
          Object kind=MCR @elsewhere
        Container tag=Link
          Object kind=OBJR @link
      Container tag=Sect
        Container tag=P
    Container tag=Document
      Container tag=P
)",
                       zqPassStandardDocument);
  // Gives a named element its PDF object. Object 9 names no page, so content takes that of the P
  // around it, object 4, the second page. Object 10 names the first page, which was loaded, so
  // elsewhere is dropped.
  const auto stands = [&](const char* name, int object) { test.page[name]->m_object = pdf.object(object); };
  stands("1", 6);
  stands("3", 7);
  stands("two", 8);
  stands("content", 9);
  stands("elsewhere", 10);
  stands("link", 11);
  zqList* unloaded = nullptr;
  ASSERT_TRUE(zqKS::NewGlobalKeeperList(zqKeeperDoc, "FailedToLoadPages", unloaded));
  unloaded->Append(1, "2", nullptr, zqNotOwned);

  ASSERT_TRUE(test.Run());
  // The page roots vanish and their content is sorted by page, although three stands before one in
  // the source. Elements without content, such as the second Sect and the second Document, go too.
  EXPECT_EQ(test.page.Text(), R"(Doc
  Paragraph
    TextLine "one"
  Container tag=Document
    Container tag=Sect
      Container tag=P
        Object kind=MCR
      Container tag=Link
        Object kind=OBJR
  Paragraph
    TextLine "three"
)");
  for (const auto& [name, page] : {std::pair{"content", 2}, std::pair{"link", 2}})
    EXPECT_EQ(test.page[name]->TempLong(), page);
  EXPECT_EQ(test.page.root->LastKid()->TempLong(), 3);
  // Covers those still in the tree; 1, 3 and elsewhere went during the run.
  for (const char* name : {"two", "content", "link"}) test.page[name]->m_object = {};
}

}  // namespace
