#include "model/annot.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "tests/model/page_text.h"

namespace {

std::vector<std::string> Descriptions(zqCSO& root) {
  std::vector<std::string> texts;
  for (uint32_t i = 0; zqCSO* annot = root.NthDescendentOfType(zqTypeAnnot, i); ++i) {
    zqTmpStr<char> text;
    UnicodeToUTF8Str(static_cast<zqAnnot*>(annot)->m_shortDesc->text, text);
    texts.emplace_back(text);
  }
  return texts;
}
using Texts = std::vector<std::string>;

TEST(Annot, PartsOfAFieldAreNamedByWhatTheyHold) {
  const struct {
    std::vector<int> combs;
    Texts expected;
  } cases[] = {
      {{5}, {"Tax"}},
      {{3, 2, 4}, {"Tax (first three digits)", "(second two digits)", "(last four digits)"}},
      {{3, 2, 4, 3, 2, 4},
       {"Tax (part 1) (first three digits)", "(second two digits)", "(last four digits)",
        "(part 2) (first three digits)", "(second two digits)", "(last four digits)"}},
      {{8, 2}, {"Tax (dollars)", "(cents)"}},
      {{3, 3, 4}, {"Tax (part 1)", "(part 2)", "(part 3)"}},
  };
  for (const auto& test : cases) {
    TestPage page("Page\n  Field @field");
    for (const int cells : test.combs) {
      auto* annot = new zqAnnot(false);
      annot->m_kind = zqAnnotTextField;
      annot->m_maxLength = -cells;
      page["field"]->Append(annot);
    }
    zqAnnot::SetAnnotsShortDesc(&page.Get<zqContainer>("field"), L"Tax");
    EXPECT_EQ(Descriptions(*page["field"]), test.expected);
  }
}

TEST(Annot, WidgetsOfOneFieldShareItsNameAndTheAuthorsNamesStay) {
  TestPage page(R"(Page
  Field @field
    Annot @first kind=RadioBtn
    Annot @second kind=RadioBtn
    Annot @own kind=RadioBtn desc="Given"
)");
  page.Get<zqAnnot>("second").SetHierarchy(&page.Get<zqAnnot>("first"));
  page.Get<zqAnnot>("own").m_shortDesc->fromDocument = true;
  zqAnnot::SetAnnotsShortDesc(&page.Get<zqContainer>("field"), L"Sex");
  EXPECT_EQ(Descriptions(*page.root), (Texts{"Sex (part 1)", "Sex (part 1)", "Given"}));
  EXPECT_TRUE(page.Get<zqAnnot>("second").NeedToSynchronize());
  EXPECT_FALSE(page.Get<zqAnnot>("own").NeedToSynchronize());
  // The first widget may go before the others are written.
  ASSERT_TRUE(zqCSO::Delete(page["first"], true));
  EXPECT_EQ(Descriptions(*page.root), (Texts{"Sex (part 1)", "Given"}));
}

TEST(Annot, CellsAreNamedByTheirHeaders) {
  TestPage page(R"(Page
  Container title=Form
    Container title=Contact
      Table
        TableRow
          TableCell "Name" header
          TableCell "Phone" header
        TableRow
          TableCell @title
          TableCell "Call at"
            Annot @filled kind=TextField
        TableRow
          TableCell
          TableCell
            Annot @phone kind=TextField maxlength=-3
            Annot kind=TextField maxlength=-2
            Annot kind=TextField maxlength=-4
)");
  ASSERT_TRUE(page.Get<zqAnnot>("phone").GenerateShortDesc(1));
  EXPECT_EQ(Descriptions(*page["phone"]->Parent()), (Texts{"Contact;row 2; Phone (first three digits)",
                                                           "(second two digits)", "(last four digits)"}));
  ASSERT_TRUE(page.Get<zqAnnot>("filled").GenerateShortDesc(2));
  EXPECT_EQ(Descriptions(*page["filled"]->Parent()), Texts{"Form;Contact;Call at"});
}

TEST(Annot, FieldsAreNamedByTheirLabels) {
  TestPage page(R"(Page
  FieldGroup title=Status
    ID "12"
    Name "Marital status"
    Field
      Annot @single kind=CheckBox group=7
    Field
      Annot kind=CheckBox group=7
  Field
    Name "b First name"
    Artifact "12b"
    Annot @name kind=TextField
)");
  ASSERT_TRUE(page.Get<zqAnnot>("single").GenerateShortDesc(1));
  EXPECT_EQ(Descriptions(*page["single"]->Parent()), Texts{"Status;12 Marital status "});
  ASSERT_TRUE(page.Get<zqAnnot>("name").GenerateShortDesc(0));
  EXPECT_EQ(Descriptions(*page["name"]->Parent()), Texts{"12b First name "});
}

TEST(Annot, PointsInATurnedQuadrilateral) {
  zqAnnot annot(false);
  EXPECT_FALSE(annot.ContainsPoint({0, 0}));
  annot.SetQuadPointSize(1);
  annot.SetQuadPoint(0, {0, 100}, {100, 200}, {200, 100}, {100, 0});
  EXPECT_FALSE(annot.SetQuadPoint(1, {}, {}, {}, {}));
  EXPECT_TRUE(annot.ContainsPoint({100, 100}));
  EXPECT_TRUE(annot.ContainsPoint({60, 70}));
  EXPECT_TRUE(annot.ContainsPoint({100, 200}));
  EXPECT_FALSE(annot.ContainsPoint({20, 20}));
  EXPECT_FALSE(annot.ContainsPoint({100, 300}));
}

}  // namespace
