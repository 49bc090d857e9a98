#include "ks/forms/order/form_order.h"

#include <algorithm>
#include <unordered_map>
#include <vector>

#include "foundation/tolerant_sort.h"
#include "ks/common/directions.h"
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

  const zqFormObstacles separators{nullptr, true, 0};
  const int64_t vertical = StrongOverlap(ra.YProj(), rb.YProj()),
                horizontal = StrongOverlap(ra.XProj(), rb.XProj());
  const bool sideBySide = inRows ? vertical > horizontal : horizontal == 0 || vertical >= horizontal;
  if (sideBySide) return Obstruction(layout, a, b, separators) == zqPartedInRows ? byTop : byLeft;
  return ArePartedInColumns(layout, a, b, separators) ? byLeft : byTop;
}

/// A selection, for the result depends on who is compared with whom.
void Select(const zqOrderFormField& layout, std::vector<zqFormObject*>& kids) {
  for (auto place = kids.begin(); place != kids.end(); ++place) {
    auto best = place;
    for (auto other = place + 1; other != kids.end(); ++other) {
      if (ShouldSwap(layout, **best, **other)) best = other;
    }
    std::iter_swap(best, place);
  }
}

void OrderKids(const zqOrderFormField& layout, zqFormObject& group) {
  if (group.FirstKid() == nullptr) return;
  std::vector<zqFormObject*> kids;
  std::unordered_map<const zqFormObject*, size_t> places;
  for (zqFormNode* kid = group.FirstKid(); kid != nullptr; kid = kid->NextSibling()) {
    places.emplace(static_cast<zqFormObject*>(kid), kids.size());
    kids.push_back(static_cast<zqFormObject*>(kid));
  }
  std::vector<zqFormObject*> ordered = kids;
  constexpr size_t kMostToSelect = 4000;
  // More objects than on any form would keep the selection busy for long.
  if (kids.size() <= kMostToSelect)
    Select(layout, ordered);
  else
    zqTolerantSort(ordered, [&](const zqFormObject* later, const zqFormObject* earlier) {
      return ShouldSwap(layout, *earlier, *later);
    });
  for (size_t i = 0; i < kids.size(); ++i) {
    zqFormObject* const there = kids[i];
    const size_t from = places[ordered[i]];
    group.Swap(*there, *ordered[i]);
    std::swap(kids[i], kids[from]);
    places[there] = from;
    OrderKids(layout, *ordered[i]);
  }
}

}  // namespace

void OrderPage(zqOrderFormField& layout) {
  // What stands beside a few fields is often empty. Only a gap through half of the page parts it into
  // columns.
  zqOrderFormField separators(layout.page);
  separators.vertLines = layout.vertLines;
  separators.horzLines = layout.horzLines;
  const int32_t least = layout.page.m_rect.Height() / 2;
  for (const zqFormBand& band : layout.vertSpaces)
    if (LengthAlong(band.rect, false) >= least) separators.vertSpaces.Add(band.rect);
  for (const zqFormBand& band : layout.horzSpaces)
    if (LengthAlong(band.rect, true) >= least) separators.horzSpaces.Add(band.rect);
  OrderKids(separators, layout.page);
}
