/*
 * Weighs the text of a page by size, takes the size at which half the total is reached, and
 * doubles the shrinkage while sheet and text are both too large.
 */
#include "engine/large_sheet.h"

#include <map>

#include "model/obj_iter.h"
#include "model/text_run.h"

int32_t zqShrinkageOf(zqCSO& page, int32_t longerSide) {
  constexpr int32_t kLargestToHold = 17 * 600;  // units; 17 inches
  constexpr float kLargestInBook = 16;          // points
  if (longerSide <= kLargestToHold) return 1;
  std::map<float, float> lengths;  // of the text in each size; small labels may have more letters
  float all = 0;
  zqObjBag_It<zqCSO> runs(page, zqTypeTextRun);
  while (const zqCSO* object = runs++) {
    const auto& run = static_cast<const zqTextRun&>(*object);
    const float length = run.m_vSize * static_cast<float>(run.m_unicode.length());
    lengths[run.m_vSize] += length;
    all += length;
  }
  float usual = 0, upTo = 0;
  for (auto size = lengths.begin(); size != lengths.end() && 2 * upTo < all; ++size) {
    usual = size->first;
    upTo += size->second;
  }
  int32_t shrinkage = 1;
  // For 30000 units and a usual size of 40, the answer is 4, as 40800 units hold the sheet.
  // Without text, usual stays 0 and the answer 1.
  while (longerSide > kLargestToHold * shrinkage && usual > kLargestInBook * static_cast<float>(shrinkage))
    shrinkage *= 2;
  return shrinkage;
}
