#include <gtest/gtest.h>

#include <type_traits>

#include "model/annot.h"
#include "model/artifact.h"
#include "model/compressed.h"
#include "model/diagram.h"
#include "model/form_containers.h"
#include "model/form_xobj.h"
#include "model/graphic.h"
#include "model/image.h"
#include "model/obj_iter.h"
#include "model/object.h"
#include "model/page.h"
#include "model/page_element.h"
#include "model/paragraph.h"
#include "model/quark.h"
#include "model/region.h"
#include "model/table.h"
#include "model/table_cell.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

template <class... Classes>
constexpr bool CanBeMade = (!std::is_abstract_v<Classes> && ...);

static_assert(
    CanBeMade<zqAnnot, zqArtifact, zqCmprCSO, zqContainer, zqDoc, zqField, zqFieldGroup, zqFigure, zqFormXObj,
              zqGraphic, zqGraphicLine, zqGraphicRect, zqID, zqImage, zqInstruction, zqName, zqObject, zqPage,
              zqParagraph, zqRegion, zqSection, zqTable, zqTableCell, zqTableRow, zqTextLine, zqTextRun>);

// What zqCSO::Copy copies.
template <class... Classes>
constexpr bool CanBeCopied = ((std::is_copy_constructible_v<Classes> &&
                               std::is_copy_assignable_v<Classes>)&&...);

static_assert(
    CanBeCopied<zqArtifact, zqContainer, zqDoc, zqField, zqFieldGroup, zqFigure, zqID, zqInstruction, zqName,
                zqPage, zqParagraph, zqRegion, zqSection, zqTable, zqTableCell, zqTableRow, zqTextLine>);

TEST(ScratchWord, ViewsShareOneWord) {
  zqScratchWord word;
  int object = 0;
  word.SetPtr(&object);
  EXPECT_EQ(word.Ptr(), &object);
  word.SetNumber(0x12345678);
  EXPECT_EQ(reinterpret_cast<uintptr_t>(word.Ptr()), 0x12345678u) << "an old pointer shows through";
  word.SetHalf(0xFFFF, 1);
  EXPECT_EQ(word.Number(), 0xFFFF5678u);
  word.SetHalf(0x0102, 2);
  EXPECT_EQ(word.Number(), 0x01020102u);
  EXPECT_EQ(word.Half(2), 0);
  word.SetBool(false, 1);
  EXPECT_EQ(word.Number(), 0x01020100u);
  word.SetBool(true, 40);
  EXPECT_EQ(word.Number(), 0xFFFFFFFFu);
  EXPECT_FALSE(word.Bool(40));
  EXPECT_TRUE(word.Bool(31));
}

}  // namespace
