#include "engine/heaped_page.h"

#include "foundation/rect_index.h"
#include "model/annot.h"
#include "model/obj_iter.h"

namespace {

constexpr size_t kMostPairs = 2'000'000;
/// Also the paths of which the host tells no more than their place.
constexpr uint32_t kDrawings = zqAnyDrawing | zqTypeOther;

/// How often one of the objects touches one of the others, as far as it has to be known.
size_t CountPairs(const std::vector<zqCSO*>& objects, const std::vector<zqCSO*>& others) {
  if (objects.size() * others.size() <= kMostPairs) return 0;
  zqRectIndex index;
  int32_t number = 0;
  for (const zqCSO* other : others)
    if (other->m_visRect.IsValid()) index.Add(number++, other->m_visRect);
  size_t pairs = 0;
  for (const zqCSO* object : objects) {
    if (pairs / 2 > kMostPairs) break;
    if (object->m_visRect.IsValid()) pairs += index.Near(object->m_visRect).size();
  }
  return pairs;
}

std::vector<zqCSO*> LeavesOf(zqCSO& page, uint32_t types) {
  std::vector<zqCSO*> found;
  zqObjBag_It<zqCSO> leaves(page, types);
  while (zqCSO* leaf = leaves++) found.push_back(leaf);
  return found;
}

}  // namespace

bool zqAreHeaped(const std::vector<zqCSO*>& drawings) {
  return CountPairs(drawings, drawings) / 2 > kMostPairs;
}

bool zqHasHeapedDrawings(zqCSO& page) { return zqAreHeaped(LeavesOf(page, kDrawings)); }

bool zqHasHeapedText(zqCSO& page) {
  constexpr int kMostFields = 5'000;  // the longest forms have some hundred
  int fields = 0;
  for (const zqCSO* annot : LeavesOf(page, zqTypeAnnot))
    fields += static_cast<const zqAnnot*>(annot)->IsWidget();
  const std::vector<zqCSO*> texts = LeavesOf(page, zqTypeTextRun);
  return fields > kMostFields ||
         CountPairs(texts, texts) / 2 + CountPairs(LeavesOf(page, kDrawings), texts) > kMostPairs;
}
