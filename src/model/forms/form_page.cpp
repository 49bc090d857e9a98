/*
 * Hands a page to its spy, and tests the numbers of a page and its objects against fixed bounds.
 */
#include "model/forms/form_page.h"

#include <algorithm>

#include "model/forms/form_iter.h"

// The spy's own answer is dropped; the result only tells whether there is one.
bool zqFormPage::CallSpy() {
  if (m_spy != nullptr) m_spy(this, m_spyData);
  return m_spy != nullptr;
}

bool zqFormPage::IsPlausible() const {
  constexpr int32_t kCoarsest = 64;  // units to the inch: the rules count in 64ths of one
  constexpr int32_t kFinest = 2400;
  constexpr int32_t kLargestPage = 60;  // inches; larger ones are scaled down when they are read
  constexpr int32_t kFarthest = 1 << 18;
  // Both ends are excluded: 262143 passes, 262144 does not.
  const auto near = [](int32_t v) { return -kFarthest < v && v < kFarthest; };
  const auto inRange = [&](const zqRect& r) {
    return r == zqRect() || (near(r.top) && near(r.bottom) && near(r.left) && near(r.right));
  };
  if (m_resolution < kCoarsest || m_resolution > kFinest || !m_rect.IsValid() || !inRange(m_rect) ||
      std::max(m_rect.Width(), m_rect.Height()) > kLargestPage * m_resolution) {
    return false;
  }
  return std::ranges::all_of(zqFormObjects(*this, zqFormAll), [&](const zqFormObject* object) {
    if (const auto* text = dynamic_cast<const zqStaticText*>(object)) {
      if (!near(text->m_baseline) || text->m_size < 0 || text->m_size > INT16_MAX) return false;
    }
    if (const auto* box = dynamic_cast<const zqEnclosure*>(object); box != nullptr && !near(box->m_thickness))
      return false;
    // Only a group may have an empty rectangle; inRange lets it through for every kind, so it is
    // ruled out here for the others.
    return inRange(object->m_rect) && (object->IsOfType(zqFormGroups) || object->m_rect != zqRect());
  });
}
