// What zqOrthogonalLines offers to those who work with the page's beams.
#include <algorithm>
#include <memory>

#include "foundation/histogram.h"
#include "ks/cleanup/ruling_lines/area_text.h"
#include "ks/cleanup/ruling_lines/orthogonal_lines.h"
#include "ks/common/directions.h"
#include "ks/common/keeper_lists.h"
#include "ks/common/payloads.h"
#include "model/cso.h"
#include "run/session.h"

namespace {

// The least that GetOrtSetProperties reports as the greatest thickness, so that hairlines do not
// make the tolerance vanish.
constexpr int32_t kLeastMaxThickness = 8;  // units

zqBeam& BeamOf(const zqListElement* element) { return PayloadOf<zqBeam>(element); }

template <class RectOf>
int32_t Explore(const zqList* list, RectOf rectOf, const zqRect* limit, zqRect* bounds, zqHistogram* xHist,
                zqHistogram* yHist) {
  // Leaves before the results are cleared: with a null list, bounds and histograms keep what the
  // caller had in them.
  if (list == nullptr) return 0;
  if (bounds != nullptr) *bounds = zqRect();
  if (xHist != nullptr) xHist->Clear();
  if (yHist != nullptr) yHist->Clear();
  int32_t count = 0;
  for (const zqListElement* e = list->Head(); e != nullptr; e = e->Next()) {
    // Either rectOf returns a copy, which this reference keeps alive until the end of the turn.
    const zqRect& rect = rectOf(e->Private());
    // An object counts from 50 percent inside the limit, and then with its whole rectangle, so
    // bounds may reach beyond the limit.
    if (limit != nullptr && !limit->Contains(rect, 50)) continue;
    ++count;
    if (bounds != nullptr) bounds->Enclose(rect);
    if (xHist != nullptr) *xHist += rect.XProj();
    if (yHist != nullptr) *yHist += rect.YProj();
  }
  return count;
}

}  // namespace

int16_t zqOrthogonalLines::AddBeam(const zqRect& rect, int32_t type) {
  zqBeam beam;
  beam.rect = rect;
  beam.type = type;
  return AddBeam(beam);
}

int16_t zqOrthogonalLines::AddBeam(const zqBeam& beam) {
  if (zqSession::GetSessionData() == nullptr) return zqStatusNoObject;
  zqList* list = OpenGlobalKeeperList(zqKeeperPage, kOrthogonalLinesKeeper);
  if (list == nullptr) return zqStatusNoMemory;
  auto copy = std::make_unique<zqBeam>();
  // Set leaves active and ocIndex of the new beam at their defaults, so the copy may serve a table
  // even if the one passed in was inactive.
  copy->Set(beam);
  // The direction comes from the shape, whatever the caller had set. A rectangle as high as it is
  // wide becomes vertical.
  copy->horizontal = copy->rect.Height() < copy->rect.Width();
  copy->vertical = !copy->horizontal;
  return list->Append(0, nullptr, copy.release(), zqOwned) ? zqStatusOK : zqStatusNoMemory;
}

// Answers the first match in the order of the list. Disabled beams are passed over, as Matches
// turns them down.
zqListElement* zqOrthogonalLines::GetBeamElemFromList(const zqList* list, const zqRect& rect, bool exact,
                                                      int32_t mask) {
  for (zqListElement* e = list != nullptr ? list->Head() : nullptr; e != nullptr; e = e->Next()) {
    const zqBeam& beam = BeamOf(e);
    if (beam.Matches(mask) && ((exact && beam.rect == rect) || rect.Contains(beam.rect, 100))) return e;
  }
  return nullptr;
}

bool zqOrthogonalLines::ResetBeam(const zqRect& oldRect, const zqRect& newRect) {
  const zqListElement* found = GetBeamElemFromList(PageBeams(), oldRect, true, zqBeamVirtual);
  // Moves the beam without touching its direction flags, so the new rectangle has to run the same
  // way as the old one.
  if (found != nullptr) BeamOf(found).rect = newRect;
  return found != nullptr;
}

bool zqOrthogonalLines::DeleteBeam(const zqRect& rect) {
  zqList* list = PageBeams();
  bool any = false;
  // Searches from the head again after each deletion, because the element found is gone by then.
  while (zqListElement* found = GetBeamElemFromList(list, rect, false, zqBeamVirtual)) {
    // Without this, an element that cannot be deleted would be found again and again.
    if (!list->Delete(found)) break;
    any = true;
  }
  return any;
}

void zqOrthogonalLines::CountBeams(const zqList* list, int32_t mask, int32_t* horzCount, int32_t* vertCount,
                                   const zqRect* within, int32_t percent) {
  int32_t horizontal = 0, vertical = 0;
  for (const zqBeam& beam : BeamsOf(list)) {
    // The percentage is how much of the beam must lie within the rectangle. Without a rectangle,
    // the mask alone decides.
    if (!beam.Matches(mask) || (within != nullptr && !within->Contains(beam.rect, percent))) continue;
    horizontal += beam.horizontal ? 1 : 0;
    vertical += beam.vertical ? 1 : 0;
  }
  if (horzCount != nullptr) *horzCount = horizontal;
  if (vertCount != nullptr) *vertCount = vertical;
}

zqOrtSetProperties zqOrthogonalLines::GetOrtSetProperties(zqCSO* page, const zqList* list, int32_t mask) {
  zqOrtSetProperties set;
  int32_t thickest = 0;
  for (const zqBeam& beam : BeamsOf(list)) {
    if (!beam.Matches(mask)) continue;
    // A beam without direction, such as the rectangle of a barcode, still widens the area, but is
    // neither counted nor measured.
    set.area.Enclose(beam.rect);
    if (!beam.horizontal && !beam.vertical) continue;
    ++(beam.horizontal ? set.horzCount : set.vertCount);
    thickest = std::max(thickest, LengthAcross(beam.rect, beam.horizontal));
  }
  set.maxThickness = std::max(thickest, kLeastMaxThickness);
  // Has to follow the loop, since it needs the finished area. The calculation gets the thickness
  // as measured, while the result is held to the raised one: beams of at most 5 give a
  // maxThickness of 8 and a tolerance of 8 or more.
  set.tolerance =
      std::max(set.maxThickness, CalcParallelBeamsToleranceForTheArea(page, list, thickest, &set.area));
  return set;
}

bool zqOrthogonalLines::AddRectToList(zqList& list, const zqRect& rect) {
  // The list owns this copy, so the caller's rectangle may go away.
  return list.Append(0, nullptr, new zqRect(rect), zqOwned);
}

bool zqOrthogonalLines::AddCsoToList(zqList& list, zqCSO* object) {
  // The list only borrows the object, which must outlive its use there.
  return list.Append(0, nullptr, object, zqNotOwned);
}

int32_t zqOrthogonalLines::ExploreRectList(const zqList* list, const zqRect* limit, zqRect* bounds,
                                           zqHistogram* xHist, zqHistogram* yHist) {
  // The payload carries no type to check, so the list must hold rectangles, as AddRectToList puts
  // them in.
  const auto rectOf = [](void* payload) { return *static_cast<const zqRect*>(payload); };
  return Explore(list, rectOf, limit, bounds, xHist, yHist);
}

int32_t zqOrthogonalLines::ExploreCsoList(const zqList* list, const zqRect* limit, zqRect* bounds,
                                          zqHistogram* xHist, zqHistogram* yHist) {
  // Follows the pointer of each element, so no object may have been deleted since it was listed.
  const auto rectOf = [](void* payload) { return *static_cast<zqCSO*>(payload)->GetRect(zqPathVisible); };
  return Explore(list, rectOf, limit, bounds, xHist, yHist);
}
