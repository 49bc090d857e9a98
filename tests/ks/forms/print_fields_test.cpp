/*
 * Puts two drawn boxes on a page, one inside a form's area and one outside it, runs the steps that
 * gather, recognize and find print fields in that order, and checks that just the box inside
 * becomes a field.
 */
#include <gtest/gtest.h>

#include "ks/forms/recognize/define_form_data.h"
#include "ks/forms/recognize/gather_form_data.h"
#include "ks/forms/tagging/print_marks.h"
#include "model/container.h"
#include "model/graphic.h"
#include "model/link_records.h"
#include "run/session.h"
#include "tests/model/page_text.h"

TEST(PrintFields, TakeTheBoxesOfAFormsArea) {
  TestPage page(R"(Page
  Container @form y900..1200 x500..3000
    GraphicRect @inside y1000..1090 x600..690 stroke=black linewidth=6
    TextLine "Tea" font=Helvetica y1000 x730
  Container
    GraphicRect @outside y3000..3090 x900..990 stroke=black linewidth=6
    TextLine "Rum" font=Helvetica y3000 x1030
)");
  zqProcessSession& run = page.session->m_process;
  run.SetParameterOverride("Find Print Field Annots", 1);
  page.Get<zqContainer>("form").SetFormConfidence(55);
  for (const char* name : {"inside", "outside"}) {
    const zqRect r = page[name]->m_visRect;
    // The path takes the sides as top, left, bottom, right, whereas zqRect lists top, bottom,
    // left, right.
    page.Get<zqGraphic>(name).SetData({zqPathRect, r.top, r.left, r.bottom, r.right});
  }
  zqCSO* const root = page.root.get();
  zqGatherFormData gather(0, 0);
  zqFindPrintFieldForms find(0, 0);
  ASSERT_TRUE(gather.Process(root) && zqRecognizeFormData(0, 0).Process(root));
  // Both boxes count as toggles at this point, so the single field found below is due to the
  // form's area and not to a box that went unrecognized.
  ASSERT_EQ(zqGatherFormData::FormPage()->NumDescOfType(zqFormToggles), 2u);
  ASSERT_TRUE(find.Initialize(root) && find.Process(root));

  const zqCSO* const form = page["inside"]->Parent();
  // The form is 9 units larger than its box on each side: 1000..1090 by 600..690 becomes 991..1099
  // by 591..699.
  EXPECT_EQ(form->m_visRect, zqRect(991, 1099, 591, 699));
  EXPECT_TRUE(form->Next() != nullptr && form->Next()->IsOfType(zqTypeTextRun));
  auto& fields = *static_cast<zqList*>(zqKS::GetGlobalKeeper(zqKeeperPage, "PrintFields"));
  ASSERT_EQ(fields.GetCount(), 1u);
  EXPECT_EQ(fields.Head()->Numeric(), form->m_serial);
  EXPECT_EQ(static_cast<zqPrintField*>(fields.Head()->Private())->kind, zqFormToggleBtn);
  run.m_keeper.FreeAll(zqKeeperPage);
}
