#include "ks/regions/columns/page_bands.h"

#include <algorithm>

#include "ks/regions/candidates.h"
#include "ks/regions/page_setup.h"
#include "ks/regions/region_candidate.h"
#include "ks/regions/results/hierarchy.h"

// The bands at the head and the foot of a page, where running heads and page numbers stand.

int16_t SeparatePageHeaderFooter(zqRegionPage& page) {
  if (GetPagePart(page, -1, -1)->count < 2) return page.status;
  for (zqListElement* e = page.complexList->Head(); e != nullptr; e = e->Next()) {
    auto& candidate = *static_cast<zqRegCandidate*>(e->Private());
    if (candidate.headerFooter == 0) MarkHeaderFooter(page, candidate);
  }
  return page.status;
}

bool PossibleDoublePage(const zqRegionPage& page, bool withSeparators) {
  const bool horizontal = AreLinesHorizontal(page.pageOrientation, page.pageWritingMode);
  const int64_t along = horizontal ? page.pageRect.Width() : page.pageRect.Height();
  const int64_t across = horizontal ? page.pageRect.Height() : page.pageRect.Width();
  if (11 * along < 17 * across) return false;  // two sheets of letter paper side by side
  if (!withSeparators) return true;
  const zqPoint centre = page.pageRect.Center();
  const int32_t middle = horizontal ? centre.x : centre.y;
  return std::any_of(page.pageSeparators.begin(), page.pageSeparators.end(), [middle](const zqColSepar& s) {
    return s.position.start < middle && middle < s.position.end && s.valley == 0;
  });
}

bool CalcSeparatorsEnds(const zqRegionPage& page, zqRect& bounds, zqHistogram& lowConfidence, zqSegm& ends) {
  lowConfidence.Clear();
  const auto unsure = [](const zqColSepar& s) { return s.positionAdjust < 50; };
  const auto cutShort = [](const zqColSepar& s) { return s.correctedEnds != s.extent; };
  const auto count = std::ssize(page.pageSeparators);
  const auto most = [&](auto test) {
    return std::count_if(page.pageSeparators.begin(), page.pageSeparators.end(), test) > count / 2;
  };
  if (count > 7 && most(unsure) && most(cutShort)) {
    for (const zqColSepar& s : page.pageSeparators) {
      if (!unsure(s) || (lowConfidence += s.correctedEnds) == zqStatusOK) continue;
      lowConfidence.Clear();
      break;
    }
  }
  if (count == 0) {
    const bool upright = page.pageOrientation == 0 || page.pageOrientation == 2;
    ends = upright ? page.pageRect.YProj() : page.pageRect.XProj();
    return false;
  }
  // The columns end where the farthest of the separators that were cut short does.
  const zqSegm first = ends = page.pageSeparators[0].extent;
  bounds = zqRect();
  bool corrected = false;
  for (const zqColSepar& s : page.pageSeparators) {
    zqRect rect;
    s.GetRect(&rect);
    bounds.Enclose(rect);
    const auto [start, end] = s.correctedEnds;
    if (start > s.extent.start) ends.start = ends.start == first.start ? start : std::min(ends.start, start);
    if (end < s.extent.end) ends.end = ends.end == first.end ? end : std::max(ends.end, end);
    corrected = corrected || cutShort(s);
  }
  return corrected;
}
