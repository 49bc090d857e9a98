#include "ks/forms/order/form_order.h"

#include <algorithm>

#include "ks/common/geometry.h"
#include "ks/forms/order/obstruction.h"

namespace {

/// The per cent of the shorter extent that two share; 0 unless that is most of it.
int64_t StrongOverlap(const zqSegm& a, const zqSegm& b) {
  constexpr int64_t kStrong = 65;  // per cent
  const int64_t shared = std::min(int64_t{b.end} - a.start, int64_t{a.end} - b.start);
  const int64_t shorter = std::max(std::min(segm::WideLength(a), segm::WideLength(b)), int64_t{0});
  if (shared <= 0 || 100 * shared <= kStrong * shorter) return 0;
  return shorter != 0 ? 100 * shared / shorter : 100;
}

/// Whether b goes before a. It is no true order: the rules can contradict each other among three objects.
bool ShouldSwap(const zqOrderFormField& layout, const zqFormObject& a, const zqFormObject& b) {
  for (const uint32_t late : {zqFormOrthLine, zqFormFormCell}) {
    if (a.IsOfType(late) != b.IsOfType(late)) return a.IsOfType(late);
  }
  const zqRect &ra = a.m_rect, &rb = b.m_rect;
  bool inRows = true;
  if (a.IsOfType(zqFormOrthLine)) {
    inRows = static_cast<const zqOrthLine&>(a).IsHorizontal();
    if (inRows != static_cast<const zqOrthLine&>(b).IsHorizontal()) return !inRows;
  }
  const bool byTop = rb.top < ra.top, byLeft = rb.left < ra.left;
  if (byTop == byLeft) return byTop;

  // What stands beside a few fields is often empty. Only a gap through half of the page parts it into
  // columns.
  const zqFormObstacles separators{nullptr, true, layout.page.m_rect.Height() / 2};
  const int64_t vertical = StrongOverlap(ra.YProj(), rb.YProj()),
                horizontal = StrongOverlap(ra.XProj(), rb.XProj());
  const bool sideBySide = inRows ? vertical > horizontal : horizontal == 0 || vertical >= horizontal;
  if (sideBySide) return Obstruction(layout, a, b, separators) == zqPartedInRows ? byTop : byLeft;
  return ArePartedInColumns(layout, a, b, separators) ? byLeft : byTop;
}

/// A selection, for the result depends on who is compared with whom.
void OrderKids(const zqOrderFormField& layout, zqFormObject& group) {
  std::vector<zqFormObject*> kids;
  for (zqFormNode* kid = group.FirstKid(); kid != nullptr; kid = kid->NextSibling())
    kids.push_back(static_cast<zqFormObject*>(kid));
  for (auto place = kids.begin(); place != kids.end(); ++place) {
    auto best = place;
    for (auto other = place + 1; other != kids.end(); ++other) {
      if (ShouldSwap(layout, **best, **other)) best = other;
    }
    group.Swap(**best, **place);
    std::iter_swap(best, place);
    OrderKids(layout, **place);
  }
}

}  // namespace

void OrderPage(zqOrderFormField& layout) { OrderKids(layout, layout.page); }
