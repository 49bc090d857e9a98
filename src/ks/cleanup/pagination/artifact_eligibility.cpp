/*
 * Finds which of eight places round the page border, four corners and four edge middles, lies
 * closest to a paragraph, and stores its number in m_artifactLocation. A paragraph without a page,
 * or inside a table or figure, gets -1 instead. The numbers must keep the order of
 * zqPageLocations, against which zqIsPageLocation checks them.
 */
#include "ks/cleanup/pagination/artifact_eligibility.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>

#include "ks/common/geometry.h"
#include "model/paragraph.h"

namespace {

constexpr int16_t kNowhere = -1;

/// The nearest corner or middle of an edge, counted row by row from the top left, without the centre.
int16_t NearestLocation(const zqRect& page, const zqRect& r) {
  const auto distances = [](const zqSegm& a, const zqSegm& b) {
    return std::array{std::abs(int64_t{a.start} - b.start),
                      std::abs(int64_t{segm::LowMiddle(a)} - segm::LowMiddle(b)),
                      std::abs(int64_t{a.end} - b.end)};
  };
  const auto dy = distances(page.YProj(), r.YProj()), dx = distances(page.XProj(), r.XProj());
  int64_t least = int64_t{page.Width()} + page.Height() + r.Width() + r.Height();
  int16_t nearest = kNowhere, location = 0;
  for (size_t row = 0; row < 3; ++row) {
    for (size_t column = 0; column < 3; ++column) {
      if (row == 1 && column == 1) continue;
      // On a page 600 wide and 800 high, a rectangle from 250 to 350 across and 20 to 40 down has
      // dy 20, 370, 760 and dx 250, 0, 250. The sum 20 in row 0, column 1 wins, which is location
      // 1. Of equal sums the first stays.
      if (dy[row] + dx[column] < least) {
        least = dy[row] + dx[column];
        nearest = location;
      }
      ++location;
    }
  }
  return nearest;
}

}  // namespace

zqCheckArtifactEligibility::zqCheckArtifactEligibility(uint32_t onMask, uint32_t exceptMask)
    : zqParagraphKS(onMask, exceptMask) {
  m_process = zqProcessLayerAndBase;
  SetProcessingOption(zqOptionNoPageData);
  m_changes[zqModifyContainer] = zqTypeParagraph;
}

bool zqCheckArtifactEligibility::Process(zqCSO* object) {
  auto& paragraph = *static_cast<zqParagraph*>(object);
  // Returns before the location is written, so such a paragraph keeps the value it had.
  if (!paragraph.IsOptionalContentModifiable()) return true;
  const zqCSO* const page = paragraph.GetMy(zqTypePage);
  paragraph.m_artifactLocation = page == nullptr || paragraph.GetMy(zqAnyDiagram) != nullptr
                                     ? kNowhere
                                     : NearestLocation(page->m_visRect, paragraph.m_visRect);
  return true;
}
