#include "ks/text/lines/hanging_number.h"

#include <gtest/gtest.h>

#include "model/text_line.h"
#include "tests/model/page_text.h"

namespace {

TEST(HangingNumber, TheNameOfAQuantityIsNone) {
  TestPage page(R"(Page
  TextLine y100..170 x600..1300 @item
    TextRun "b " y100..170 x600..660
    TextRun "the ferries" y100..170 x720..1300
  TextLine y200..270 x600..1300 @sentence
    TextRun "y " y200..270 x600..660
    TextRun "the lowest part" y200..270 x720..1300
)");
  EXPECT_TRUE(zqHangingNumberOf(page.Get<zqTextLine>("item")));
  EXPECT_FALSE(zqHangingNumberOf(page.Get<zqTextLine>("sentence")));
}

}  // namespace
