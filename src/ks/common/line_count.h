#pragma once
#include "model/struct_data_records.h"

/// How many lines a paragraph has on its page. The label of an item was cut off its first line, and counts as
/// another in m_lineCount.
inline int32_t LineCount(const zqPGData& record) {
  return record.m_type == zqTextListItem && record.m_lineCount > 1 ? record.m_lineCount - 1
                                                                   : record.m_lineCount;
}
