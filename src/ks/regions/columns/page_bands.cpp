#include <algorithm>

#include "ks/regions/find_regions.h"
#include "ks/regions/region_candidate.h"

// The bands at the head and the foot of a page, where running heads and page numbers stand.

int16_t zqFindRegions::SeparatePageHeaderFooter(zqCSO*) {
  if (GetPagePart(-1, -1)->count < 2) return m_status;
  for (zqListElement* e = m_complexList->Head(); e != nullptr; e = e->Next()) {
    auto& candidate = *static_cast<zqRegCandidate*>(e->Private());
    if (candidate.headerFooter == 0) MarkHeaderFooter(candidate);
  }
  return m_status;
}

bool zqFindRegions::PossibleDoublePage(bool withSeparators) const {
  const bool horizontal = AreLinesHorizontal(m_pageOrientation, m_pageWritingMode);
  const int64_t along = horizontal ? m_pageRect.Width() : m_pageRect.Height();
  const int64_t across = horizontal ? m_pageRect.Height() : m_pageRect.Width();
  if (11 * along < 17 * across) return false;  // two sheets of letter paper side by side
  if (!withSeparators) return true;
  const zqPoint centre = m_pageRect.Center();
  const int32_t middle = horizontal ? centre.x : centre.y;
  return std::any_of(m_pageSeparators.begin(), m_pageSeparators.end(), [middle](const zqColSepar& s) {
    return s.position.start < middle && middle < s.position.end && s.valley == 0;
  });
}

bool zqFindRegions::CalcSeparatorsEnds(zqRect& bounds, zqHistogram& lowConfidence, zqSegm& ends) const {
  lowConfidence.Clear();
  const auto unsure = [](const zqColSepar& s) { return s.positionAdjust < 50; };
  const auto cutShort = [](const zqColSepar& s) { return s.correctedEnds != s.extent; };
  const auto count = std::ssize(m_pageSeparators);
  const auto most = [&](auto test) {
    return std::count_if(m_pageSeparators.begin(), m_pageSeparators.end(), test) > count / 2;
  };
  if (count > 7 && most(unsure) && most(cutShort)) {
    for (const zqColSepar& s : m_pageSeparators) {
      if (!unsure(s) || (lowConfidence += s.correctedEnds) == zqStatusOK) continue;
      lowConfidence.Clear();
      break;
    }
  }
  if (count == 0) {
    const bool upright = m_pageOrientation == 0 || m_pageOrientation == 2;
    ends = upright ? m_pageRect.YProj() : m_pageRect.XProj();
    return false;
  }
  // The columns end where the farthest of the separators that were cut short does.
  const zqSegm first = ends = m_pageSeparators[0].extent;
  bounds = zqRect();
  bool corrected = false;
  for (const zqColSepar& s : m_pageSeparators) {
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
