#include "engine/heaped_page.h"

#include "foundation/rect_index.h"
#include "model/annot.h"
#include "model/obj_iter.h"

bool zqIsHeaped(zqCSO& page) {
  // The fullest maps and posters have fewer than 100,000 pairs, and the longest forms some hundred fields.
  constexpr size_t kMostPairs = 2'000'000, kMostFields = 5'000;
  std::vector<const zqRect*> places;
  size_t fields = 0;
  zqObjBag_It<zqCSO> leaves(page, zqAnyLeaf);
  while (zqCSO* leaf = leaves++) {
    if (!leaf->IsOfType(zqTypeAnnot)) {
      if (leaf->m_visRect.IsValid()) places.push_back(&leaf->m_visRect);
    } else if (static_cast<zqAnnot*>(leaf)->IsWidget() && ++fields > kMostFields) {
      return true;
    }
  }
  if (places.size() * places.size() / 2 <= kMostPairs) return false;
  zqRectIndex index;
  size_t pairs = 0;
  for (size_t i = 0; i < places.size() && pairs <= kMostPairs; ++i) {
    pairs += index.Near(*places[i]).size();
    index.Add(static_cast<int32_t>(i), *places[i]);
  }
  return pairs > kMostPairs;
}
