#include "ks/cleanup/pagination/artifact_eligibility.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>

#include "ks/cleanup/pagination/doc_data.h"
#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "model/obj_iter.h"
#include "model/paragraph.h"
#include "model/struct_data_records.h"

namespace {

constexpr int16_t kNowhere = -1;
constexpr uint64_t kLargestShare = 40;  // percent of the page's area
constexpr float kOtherRow = 5;          // baselines at least this far apart
constexpr float kFarApart = 2048;       // more room than between the paragraphs of one text
// Percent of the page's font size. Text across the page's direction, as on a thumb tab, may be larger.
constexpr float kLargestFont = 150;
constexpr float kLargestTurnedFont = 300;

bool IsEligible(const zqParagraph* paragraph) { return zqIsPageLocation(paragraph->m_artifactLocation); }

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

bool zqCheckArtifactEligibility::Initialize(zqCSO* page) {
  zqFontData font;
  m_pageFontSize = page->GetDominantFont(&font) ? font.vSize : 0;
  m_pageArea = page->m_visRect.Area();
  m_mainWritingMode = zqWriteLrTb;
  std::array<int64_t, zqWriteBtRl + 1> characters{};
  for (zqParagraph* paragraph : ParagraphsOf(*page)) {
    const zqWritingMode mode = paragraph->EffectiveWritingMode();
    if (!zqEdges::IsDirected(mode)) continue;
    zqTmpStr<char> text = NarrowTextOf(*paragraph);
    characters[mode] += text.length();
    if (characters[mode] > characters[m_mainWritingMode]) m_mainWritingMode = mode;
  }
  return true;
}

bool zqCheckArtifactEligibility::SameJustification(const zqParagraph& a, const zqParagraph& b) {
  const auto kind = [](zqAlign align) { return align == zqAlignJustify ? zqAlignStart : align; };
  return kind(a.m_horzAlign) == kind(b.m_horzAlign);
}

/// Whether it follows the paragraph before it in its region, or is followed by the next, as in running text.
bool zqCheckArtifactEligibility::IsPartOfAFlow(zqParagraph& paragraph) {
  zqCSO* region = paragraph.GetMy(zqTypeRegion);
  if (region == nullptr) return false;
  const auto goesWith = [&](zqCSO* neighbour, float space) {
    auto* other = static_cast<zqParagraph*>(neighbour);
    return other != nullptr && std::fabs(paragraph.BaseLine(true) - other->BaseLine(true)) >= kOtherRow &&
           space <= kFarApart && SameJustification(*other, paragraph);
  };
  zqObjBag_It<zqCSO> walk(*region, zqTypeParagraph);
  return goesWith(walk.backward(&paragraph, 1), paragraph.m_spaceBefore) ||
         goesWith(walk.forward(&paragraph, 1), paragraph.m_spaceAfter);
}

bool zqCheckArtifactEligibility::Process(zqCSO* object) {
  auto& paragraph = *static_cast<zqParagraph*>(object);
  if (!paragraph.IsOptionalContentModifiable()) return true;
  paragraph.m_artifactLocation = kNowhere;
  if (paragraph.m_isListItem || paragraph.m_visRect.Area() / kLargestShare > m_pageArea / 100) return true;
  const bool mainMode = paragraph.EffectiveWritingMode() == m_mainWritingMode;
  if (mainMode && IsPartOfAFlow(paragraph)) return true;

  const zqCSO* page = paragraph.GetMy(zqTypePage);
  zqFontData font;
  if (page != nullptr && paragraph.GetDominantFont(&font) &&
      font.vSize * 100 <= (mainMode ? kLargestFont : kLargestTurnedFont) * m_pageFontSize)
    paragraph.m_artifactLocation = NearestLocation(page->m_visRect, paragraph.m_visRect);
  return true;
}

bool zqCheckArtifactEligibility::Finalize(zqCSO* page) {
  const std::vector<zqParagraph*> paragraphs = ParagraphsOf(*page);
  const auto end = std::find_if_not(paragraphs.rbegin(), paragraphs.rend(), IsEligible).base();
  for (auto at = std::find_if_not(paragraphs.begin(), end, IsEligible); at != end; ++at)
    (*at)->m_artifactLocation = kNowhere;
  return true;
}
