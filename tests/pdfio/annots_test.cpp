/*
 * Checks how annotations are read from small PDF pages and how changed widgets are written back.
 * pageOf builds a page whose listed objects are numbered from 4, ImportPage opens it, and annot()
 * turns one of those objects into a zqAnnot, or into nothing when it is refused.
 * SetAnnotationHierarchy works across the annotations read from the page, so it comes after the
 * annot() calls whose results are compared. The last test goes the other way: it edits a zqAnnot,
 * hands it to SetAnnotData and looks at the dictionaries that result.
 */
#include "tests/pdfio/import_page.h"

namespace {

// Puts kind, full name, export value and visibility into one string, so that a table row can state
// them together. The space after the kind is unconditional, which is why a nameless list reads
// "ListBox " and a nameless check box "CheckBox =On".
std::string described(const zqAnnot& a) {
  return std::string(a.SubTypeName()) + " " + static_cast<const char*>(a.m_fullName) +
         (a.m_hasExportValue ? "=" + std::string(static_cast<const char*>(a.m_exportValue)) : "") +
         (a.m_hidden ? " hidden" : "");
}

// /Ff is a sum of flag bits: 16781312 is 16777216 for comb plus 4096 for multiline, and it comes
// out as MultiText. Kind and name are gathered along the /Parent chain, as in top.a.b, and the
// walk must end even for a widget that is its own parent. Without the radio flag, a button field
// with one kid gives CheckBox and one with two kids gives RadioBtn.
TEST(Widgets, AreWhatTheirFieldMakesThem) {
  const std::string on = " /AP << /N << /Off 8 0 R /On 8 0 R >> >>";
  const struct {
    std::string widget, field;  // object 5 is the field
    const char* expected;
  } cases[] = {
      {"/FT /Tx /T (a) /MaxLen 9", "", "SingleText a"},
      {"/FT /Tx /Ff 16777216 /MaxLen 9", "", "CombText "},
      {"/FT /Tx /Ff 16781312", "", "MultiText "},
      {"/Parent 5 0 R /T (b) /F 2", "/FT /Tx /T (a) /Parent 6 0 R", "SingleText top.a.b hidden"},
      {"/Parent 4 0 R /FT /Sig /T (a)", "", "Signature a"},  // its own parent
      {"/FT /Ch", "", "ListBox "},
      {"/FT /Ch /Ff 131072", "", "ComboBox "},
      {"/FT /Btn /Ff 65536", "", "PushBtn "},
      {"/FT 3", "", "Unknown "},
      {"", "", "Unknown "},
      {"/FT /Btn" + on, "", "CheckBox =On"},
      {"/FT /Btn /AP << /N 8 0 R >>", "", "CheckBox =Yes"},
      // A field that is its own widget has no kids to look itself up among.
      {"/FT /Btn /Opt [(x)]" + on, "", "CheckBox =On"},
      {"/Parent 5 0 R" + on, "/FT /Btn /Kids [4 0 R]", "CheckBox =On"},
      {"/Parent 5 0 R" + on, "/FT /Btn /Kids [7 0 R 4 0 R]", "RadioBtn =On"},
      {"/Parent 5 0 R" + on, "/FT /Btn /Ff 32768 /Kids [7 0 R 4 0 R] /Opt [(x) (y)]", "RadioBtn =y"},
      {"/Parent 5 0 R" + on, "/FT /Btn /Ff 32768 /Kids [7 0 R 4 0 R] /Opt [(x)]", "RadioBtn =On"},
      {"/Parent 5 0 R" + on, "/FT /Btn /Ff 32768 /Kids [7 0 R 4 0 R] /Opt [(x) 3]", "refused"},
      {"/Parent 5 0 R" + on, "/FT /Btn /Ff 32768 /Kids [7 0 R] /Opt [(x)]", "refused"},
  };
  for (const auto& c : cases) {
    // Object 4 is the widget, 5 its field, 6 the field's parent, 7 a second widget and 8 an empty
    // stream for appearances. With /Kids [7 0 R 4 0 R] the widget has index 1, so /Opt [(x) (y)]
    // gives it y. /Opt [(x)] has no entry 1, and the appearance name On is used instead. A number
    // at that index, or a widget that /Kids does not list, leads to a refusal.
    ImportPage page(
        pageOf(612, 792,
               {"<< /Type /Annot /Subtype /Widget /Rect [72 72 144 90] " + c.widget + " >>",
                "<< " + c.field + " >>", "<< /T (top) >>", "<< /Subtype /Widget >>", streamObject("")}));
    const auto annot = page.annot(page.document.object(4), VylCntWidget);
    EXPECT_EQ(annot ? described(*annot) : "refused", c.expected) << c.widget << " of " << c.field;
    page.SetAnnotationHierarchy(false);
  }
}

TEST(Annotations, CoverWhatTheirQuadrilateralsSay) {
  // The lower edge at 700 becomes (792 - 700) * 600 / 72 = 766.67, so outlines made from this end
  // at 767, below the /Rect. An array whose length is not a multiple of eight, or that holds
  // something other than a number, is dropped whole, even if its first eight numbers are good.
  const std::string quad = "72 720 144 720 72 700 144 700.5 ";
  // Rectangles read top, bottom, left, right in 1/600 inch from the upper left corner. /Rect [72
  // 684 144 720] is 600 900 600 1200, and kinds other than the link are drawn in by 18 units on
  // each side. Markup and strike-out without usable quadrilaterals get one covering this box; a
  // caret gets none.
  constexpr const char* kWhole = "1: 618 882 618 1182, 618 882 618 1182";
  const struct {
    VylCntType kind;
    std::string entries;
    const char* expected;  // quadrilaterals, rectangle, outline
  } cases[] = {
      {VylCntLink, "", "0: 600 900 600 1200, 600 900 600 1200"},
      {VylCntLink, "/QuadPoints []", "0: 600 900 600 1200, 600 900 600 1200"},
      {VylCntLink, "/QuadPoints [" + quad + "]", "1: 600 900 600 1200, 600 767 600 1200"},
      {VylCntMarkup, "/QuadPoints [" + quad + quad + "]", "2: 618 882 618 1182, 600 767 600 1200"},
      {VylCntMarkup, "/QuadPoints [" + quad + "1 2 3 4]", kWhole},
      {VylCntMarkup, "", kWhole},
      {VylCntStrikeOut, "/QuadPoints [1 2 3 4 5 6 7 /Eight]", kWhole},
      {VylCntLink, "/QuadPoints [1 2 3 4]", "0: 600 900 600 1200, 600 900 600 1200"},
      {VylCntCaret, "", "0: 618 882 618 1182, 618 882 618 1182"},
  };
  for (const auto& c : cases) {
    ImportPage page(pageOf(612, 792, {"<< /Subtype /X /Rect [72 684 144 720] " + c.entries + " >>"}));
    const auto annot = page.annot(page.document.object(4), c.kind);
    std::string found = "refused";
    if (annot) {
      const auto text = [](const zqRect& r) {
        return std::to_string(r.top) + " " + std::to_string(r.bottom) + " " + std::to_string(r.left) + " " +
               std::to_string(r.right);
      };
      found = std::to_string(annot->m_quads.size()) + ": " + text(annot->m_rect) + ", " +
              text(annot->OwnOutline().GetRect());
    }
    EXPECT_EQ(found, c.expected) << c.kind << c.entries;
    // A refusal has to name the object it concerns, and an accepted annotation must not leave such
    // a message.
    EXPECT_EQ(page.m_refusal.starts_with("object 4: "), !annot) << page.m_refusal;
  }
}

TEST(Widgets, OfOneFieldShareItsDescriptionWhereTheyFollowEachOther) {
  const std::string widget = "<< /Subtype /Widget /Rect [0 0 9 9] /Parent ";
  ImportPage page(pageOf(612, 792,
                         {"<< /FT /Tx /T (a) /TU (First) >>", "<< /FT /Tx /T (b) >>", widget + "4 0 R >>",
                          widget + "4 0 R >>", widget + "5 0 R >>", widget + "4 0 R >>"}));
  std::vector<std::unique_ptr<zqAnnot>> all;
  for (const int number : {6, 7, 8, 9}) all.push_back(page.annot(page.document.object(number), VylCntWidget));
  page.SetAnnotationHierarchy(true);
  EXPECT_EQ(all[0]->m_shortDesc, all[1]->m_shortDesc);
  // Object 9 belongs to field 4 too, but object 8 of another field stands between, so it has a
  // description record of its own.
  EXPECT_NE(all[0]->m_shortDesc, all[3]->m_shortDesc);
  EXPECT_TRUE(all[1]->m_shortDesc->text == L"First");
  EXPECT_TRUE(all[1]->m_shortDesc->fromDocument);
  EXPECT_FALSE(all[2]->m_shortDesc->fromDocument);
  std::vector<int> groups;
  for (const auto& a : all) groups.push_back(a->m_fieldGroup);
  // Only a run of at least two widgets forms a group, and its number is the field's object number,
  // 4. The last widget stands alone and stays at 0.
  EXPECT_EQ(groups, (std::vector<int>{4, 4, 0, 0}));
}

// A common parent alone does not make one field: each kid has its own /T, so the second must not
// inherit "First" and joins no group.
TEST(Widgets, WithNamesOfTheirOwnKeepTheirDescriptionsBelowOneParent) {
  const std::string field = "<< /Subtype /Widget /Rect [0 0 9 9] /FT /Tx /Parent 4 0 R /T ";
  ImportPage page(pageOf(612, 792, {"<< /T (form) >>", field + "(a) /TU (First) >>", field + "(b) >>"}));
  const auto first = page.annot(page.document.object(5), VylCntWidget),
             second = page.annot(page.document.object(6), VylCntWidget);
  page.SetAnnotationHierarchy(true);
  EXPECT_TRUE(first->m_shortDesc->text == L"First");
  EXPECT_EQ(second->m_shortDesc->text.length(), 0);
  EXPECT_EQ(second->m_fieldGroup, 0);
}

// The widgets' own /TU wins over the field's "Sail?", although both still land in the same group.
TEST(Widgets, OfOneQuestionKeepTheirAnswers) {
  const std::string box = "<< /Subtype /Widget /Rect [0 0 9 9] /Parent 4 0 R /TU ";
  ImportPage page(pageOf(612, 792, {"<< /FT /Btn /T (a) /TU (Sail?) >>", box + "(Yes) >>", box + "(No) >>"}));
  const auto yes = page.annot(page.document.object(5), VylCntWidget),
             no = page.annot(page.document.object(6), VylCntWidget);
  page.SetAnnotationHierarchy(true);
  EXPECT_TRUE(yes->m_shortDesc->text == L"Yes");
  EXPECT_TRUE(no->m_shortDesc->text == L"No");
  EXPECT_EQ(yes->m_fieldGroup, no->m_fieldGroup);
}

TEST(Widgets, TakeANewValueAndDescription) {
  // Serves both as input and as the expected output of written(), so the keys must stand in the
  // sorted order that written() gives. #20 is the space of "New value" inside a PDF name.
  const std::string states = "<< /D << /On 6 0 R >> /N << /Off 6 0 R /On 6 0 R >> >>";
  const std::string renamed = "<< /D << /New#20value 6 0 R >> /N << /New#20value 6 0 R /Off 6 0 R >> >>";
  const std::string grouped = "/Parent 5 0 R", radio = "/FT /Btn /Ff 32768 /Kids [4 0 R] /V /On";
  const struct {
    std::string widget, field;
    const char* value;
    std::string appearance, state, fieldValue, options;
  } cases[] = {
      // Named in the field's list of values; the appearance stays.
      {grouped, radio + " /Opt [(x)]", "y", states, "/On", "/On", "[ (y) ]"},
      {grouped, radio, "New value", renamed, "/New#20value", "/New#20value", "null"},
      // The name is taken: overwriting an appearance would lose it.
      {grouped, radio, "Off", states, "/On", "/On", "null"},
      {"/FT /Btn", "", "On", states, "/On", "null", "null"},
  };
  for (const auto& c : cases) {
    ImportPage page(pageOf(612, 792,
                           {"<< /Subtype /Widget /Rect [0 0 9 9] /AS /On /AP " + states + c.widget + " >>",
                            "<< /T (f) " + c.field + " >>", streamObject("")}));
    const ObxObj widget = page.document.object(4), field = page.document.object(5);
    const auto annot = page.annot(widget, VylCntWidget);
    ASSERT_TRUE(annot);
    annot->m_exportValue = c.value;
    annot->m_exportValueChanged = true;
    annot->m_shortDesc->text = L"Descripti\u00F3n";
    ASSERT_TRUE(page.SetAnnotData(annot.get()));
    EXPECT_EQ(written(entry(widget, "AP")), c.appearance) << c.value;
    EXPECT_EQ(written(entry(widget, "AS")), c.state) << c.value;
    EXPECT_EQ(written(entry(field, "V")), c.fieldValue) << c.value;
    EXPECT_EQ(written(entry(field, "Opt")), c.options) << c.value;

    // The description stands with the field's name, and goes when it is emptied.
    if (c.widget != grouped) continue;
    zqTmpStr<wchar_t> text;
    EXPECT_TRUE(zqPDFBase::UniStringValue(entry(field, "TU"), text) && text == annot->m_shortDesc->text);
    // With the flag cleared, the second call has only the emptied description to deal with.
    annot->m_exportValueChanged = false;
    annot->m_shortDesc->text.Clear();
    ASSERT_TRUE(page.SetAnnotData(annot.get()));
    EXPECT_TRUE(isNull(entry(field, "TU")));
  }
}

}  // namespace
