#include "ks/regions/find_regions.h"
#include "ks/regions/region_candidate.h"

// The first candidates of a page, one for each of its parts.

namespace {

zqTxtLnSelector SelectorOf(const zqUniformPart& part) {
  zqTxtLnSelector selector;
  selector.rectToCheck = part.frame;
  selector.checkMode = 50;
  selector.orientation = part.orientation;
  selector.writingMode = part.writingMode;
  selector.firstLine = part.firstLine;
  selector.lastLine = part.lastLine;
  return selector;
}

}  // namespace

int32_t zqFindRegions::CountHomogeneousParts(zqUniformPart** first, zqUniformPart** other) {
  *first = *other = nullptr;
  int32_t n = 0;
  for (int32_t orientation = 0; orientation <= 4; ++orientation) {
    for (int32_t mode = 0; mode <= 7; ++mode) {
      zqUniformPart& part = *GetPagePart(mode, orientation);
      if (part.count == 0) continue;
      int32_t from, to;
      zqRect bounds;
      if (SelectTxtLinesForReg(-1, SelectorOf(part), &from, &to, &bounds) < 1) {
        part.count = 0;
        continue;
      }
      ++n;
      if (*first == nullptr) *first = &part;
      const bool dominant = mode == m_pageWritingMode && orientation == m_pageOrientation;
      if (*other == nullptr && !dominant) *other = &part;
    }
  }
  return n;
}

int16_t zqFindRegions::InitializeComplexList(zqCSO* page) {
  if (m_lines.empty()) return m_status;
  zqUniformPart *first, *other;
  int32_t n = CountHomogeneousParts(&first, &other);
  // Text from right to left has numbers and words that run the other way. When these stand in its rows, all
  // is one.
  if (n == 2 && m_orientationCount == 1 && m_writingModeCount == 2 && other != nullptr &&
      m_pageWritingMode == zqWriteRlTb && other->writingMode == zqWriteLrTb) {
    const OneDSet& rows = GetPagePart(zqWriteRlTb, m_pageOrientation)->crossProjs;
    OneDSet all = rows;
    all += other->crossProjs;
    if (all.Count() == rows.Count()) {
      first = GetPagePart(-1, -1);
      n = 1;
    }
  }
  if (n != 1) return m_status;

  zqTxtLnSelector selector = SelectorOf(*first);
  if (first->orientation > 3) selector.orientation = -1;
  if (first->writingMode > 7) selector.writingMode = -1;
  selector.skipRegionLines = true;
  zqRegCandidate* candidate;
  MakeRegAndPutInList(page, m_complexList.get(), selector, &candidate, true);
  if (candidate != nullptr) candidate->origin = zqRegFromPart;
  return m_status;
}
