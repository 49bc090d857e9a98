#pragma once
#include <algorithm>
#include <cmath>

#include "ks/common/geometry.h"
#include "model/struct_data_records.h"

/// How many lines a paragraph has on its page. The label of an item was cut off its first line, and counts as
/// another in m_lineCount; an entry of contents is cut into its title, dots and number, so its height tells.
inline int32_t LineCount(const zqPGData& record) {
  constexpr double kLeading = 1.3;  // times the type size
  if (record.m_lineCount <= 1) return record.m_lineCount;
  if (record.m_type == zqTextListItem) return record.m_lineCount - 1;
  if (record.m_type != zqTextTocItem || record.m_font.vSize <= 0) return record.m_lineCount;
  const double line = kLeading * record.m_font.vSize * zqUnitsPerInch / zqPointsPerInch;
  return std::clamp(zqClampCoord(std::round(ShorterSide(record.m_rect) / line)), 1, record.m_lineCount);
}
