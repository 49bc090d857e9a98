/*
 * Turns paragraphs into pagination artifacts page by page, on the evidence of earlier pages or of
 * their own size and place. Initialize sets the size limits for a page and widens the area of
 * small paragraphs; Process then scores each paragraph of a region against that area, so it needs
 * Initialize first. The area is carried from page to page, while the limits are replaced.
 */
#include "ks/cleanup/pagination/check_page_artifacts.h"

#include <algorithm>
#include <bit>

#include "ks/common/keeper_lists.h"
#include "ks/common/payloads.h"
#include "ks/common/tree_tools.h"
#include "ks/structure/page_data/page_data.h"
#include "model/artifact.h"
#include "model/paragraph.h"
#include "run/keeper_names.h"

namespace {

/// How sure the earlier pages are of an artifact in this place.
uint16_t KnownConfidence(const zqList* earlier, const zqRect& rect) {
  // Zero means that no known artifact matches, and sends the paragraph on to QualifiesAlone.
  uint16_t best = 0;
  for (const zqPageArt& known : PayloadsOf<zqPageArt>(earlier)) {
    if (zqDocData::GetMatchDir(rect, known.m_rect, known.m_edges) != zqMatchNone)
      best = std::max(best, known.m_confidence);
  }
  return best;
}

}  // namespace

zqCheckPageArtifacts::zqCheckPageArtifacts(uint32_t onMask, uint32_t exceptMask)
    : zqDocData(onMask, exceptMask) {
  m_changes[zqModifyCreated] = zqTypeArtifact;
  SetProcessingOption(zqOptionNoPageData);
}

bool zqCheckPageArtifacts::Initialize(zqCSO* page) {
  if (RecognitionMode() == zqModeTag) return true;
  m_widthTenth = page->m_visRect.Width() / 10;
  m_heightTenth = page->m_visRect.Height() / 10;
  for (const zqCSO* paragraph : zqCollect(*page, zqTypeParagraph)) {
    const zqRect& rect = paragraph->m_visRect;
    // One small dimension is enough, so a single line across the whole page still counts.
    if (rect.Width() < m_widthTenth || rect.Height() < m_heightTenth) m_area.Enclose(rect);
  }
  return true;
}

bool zqCheckPageArtifacts::QualifiesAlone(zqParagraph& paragraph) const {
  constexpr uint32_t kMostLines = 2;
  if (!zqIsPageLocation(paragraph.m_artifactLocation)) return false;
  // The mark is used up whatever the answer, so a second call for the same paragraph returns
  // false.
  paragraph.m_artifactLocation = -1;
  const zqRect& rect = paragraph.m_visRect;
  return (rect.Width() <= m_widthTenth || rect.Height() <= m_heightTenth) &&
         paragraph.NumDescendentsOfType(zqTypeTextLine) <= kMostLines && !paragraph.m_isListItem;
}

uint32_t zqCheckPageArtifacts::BestLocation(const zqRect& rect, uint16_t known) const {
  constexpr int32_t kLeastScore = 90, kAsGood = 2;
  std::array<int32_t, zqPageLocations.size()> scores{};
  for (size_t i = 0; i < scores.size(); ++i)
    scores[i] =
        GetConfidence(static_cast<uint16_t>(GetDistGivenDir(m_area, rect, zqPageLocations[i])), known);
  const auto best = std::max_element(scores.begin(), scores.end());
  if (*best < kLeastScore) return zqDirNone;
  // An edge goes before a corner that is hardly better.
  for (size_t i = scores.size(); i-- > 0;) {
    // The walk starts at the end, so of several edges within the margin the last in
    // zqPageLocations is taken. If the best is a corner with 97, an edge with 95 still wins.
    if (std::has_single_bit(zqPageLocations[i]) && *best - scores[i] <= kAsGood) return zqPageLocations[i];
  }
  return zqPageLocations[static_cast<size_t>(best - scores.begin())];
}

bool zqCheckPageArtifacts::Process(zqCSO* region) {
  constexpr int32_t kLikely = 90;  // confidence
  if (RecognitionMode() == zqModeTag) return true;
  const zqList* const earlier = FindKeeperList(*this, zqKeeperDoc, kDocArtifactDataKeeper);
  for (zqCSO* object : zqCollect(*region, zqTypeParagraph)) {
    auto& paragraph = static_cast<zqParagraph&>(*object);
    const uint16_t known = KnownConfidence(earlier, paragraph.m_visRect);
    if (known == 0 && !QualifiesAlone(paragraph)) continue;
    const uint32_t edges = BestLocation(paragraph.m_visRect, known);
    if (edges == zqDirNone) continue;
    zqArtifact* const artifact = CreateArtifact(paragraph, zqArtPagination, true);
    if (artifact == nullptr) return SetError(zqStatusNoMemory);
    artifact->m_edges = edges;
    artifact->SetModified(true);
    artifact->CalculateBounds(false, zqDefaultShift);
    SetConfidence(*artifact, kLikely);
    // Comes last, because the artifact is made from this paragraph. A failure ends the pass for
    // the region.
    if (!zqDissolve(&paragraph, false)) return false;
  }
  return true;
}
