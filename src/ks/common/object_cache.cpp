#include "ks/common/object_cache.h"

#include "model/cso.h"

zqObjectCache::zqObjectCache(std::vector<zqCSO*> objects) : m_objects(std::move(objects)) {
  for (size_t i = 0; i < m_objects.size(); ++i) {
    if (m_objects[i]->m_visRect.IsValid()) m_index.Add(static_cast<int32_t>(i), m_objects[i]->m_visRect);
  }
}

std::vector<zqCSO*> zqObjectCache::Near(const zqRect& rect) const {
  std::vector<zqCSO*> found;
  for (int32_t i : m_index.Near(rect)) found.push_back(m_objects[i]);
  return found;
}

std::vector<zqCSO*> zqObjectCache::In(const zqRect& area, int32_t percent) const {
  if (!area.IsValid()) return {};
  std::vector<zqCSO*> found = Near(area);
  std::erase_if(found, [&](const zqCSO* object) { return !area.Contains(object->m_visRect, percent); });
  return found;
}
