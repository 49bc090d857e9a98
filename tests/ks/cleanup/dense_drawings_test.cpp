#include "ks/cleanup/prepare/dense_drawings.h"

#include <gtest/gtest.h>

#include "ks/common/tree_tools.h"
#include "tests/model/page_text.h"

namespace {

// Lines without breadth, wherever they lie, and strokes beyond the page belong to a drawing as all others do.
TEST(DenseDrawings, EachStrokeBelongsToOne) {
  TestPage page(
      "Page y0..6600 x0..5100\n"
      "  GraphicRect y740..760 x740..760\n"
      "  GraphicRect y750..750 x740..790\n"
      "  GraphicRect y3000..3000 x3000..3000\n"
      "  GraphicRect y-90..-80 x4000..4020\n"
      "  GraphicRect y6900..6900 x5400..5400\n");
  const std::vector<zqCSO*> strokes = zqAllKids(*page.root);
  size_t found = 0;
  for (const zqDenseDrawing& drawing : FindDenseDrawings(strokes, page.root->m_visRect))
    found += drawing.strokes.size();
  EXPECT_EQ(found, strokes.size());
}

}  // namespace
