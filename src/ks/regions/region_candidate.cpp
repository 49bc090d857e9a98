#include "ks/regions/region_candidate.h"

#include "ks/tables/grid/prototype.h"
#include "model/cso_types.h"

void zqRegCandidate::EffRect(const zqRect& rect, const zqRect& frame, int32_t writingMode, zqRect& out) {
  const int32_t height = rect.Height(), width = rect.Width();
  const int32_t up = frame.bottom - rect.bottom, back = frame.right - rect.right;
  bool turned = false;
  switch (writingMode) {
    case zqWriteLrTb:
      out.top = rect.top, out.left = rect.left;
      break;
    case zqWriteBtLr:
      out.top = rect.left, out.left = up, turned = true;
      break;
    case zqWriteRlBt:
      out.top = up, out.left = back;
      break;
    case zqWriteTbRl:
      out.top = back, out.left = rect.top, turned = true;
      break;
    case zqWriteRlTb:
      out.top = rect.top, out.left = back;
      break;
    case zqWriteTbLr:
      out.top = rect.left, out.left = rect.top, turned = true;
      break;
    case zqWriteLrBt:
      out.top = up, out.left = rect.left;
      break;
    case zqWriteBtRl:
      out.top = back, out.left = up, turned = true;
      break;
    default:
      out.top = rect.top, out.left = rect.left, turned = true;
      break;
  }
  out.bottom = out.top + (turned ? width : height);
  out.right = out.left + (turned ? height : width);
}

uint16_t zqRegCandidate::CalculateTableFormConfidence(const zqList* tables) const {
  constexpr int32_t kInside = 80;  // percent
  const zqRect& bounds = complex.BoundRect();
  int64_t sum = 0;
  for (const zqTblPrototype* table : TablePrototypesIn(tables)) {
    int32_t inside = 0;
    if (table->formConfidence > 0 && bounds.Contains(table->innerRect, kInside, &inside))
      sum += int64_t{table->formConfidence} * inside;
  }
  return static_cast<uint16_t>(std::min<int64_t>(sum / 100, UINT16_MAX));
}
