/*
 * Keeps the page's graphic elements in order while they are merged, measured, looked up by place
 * and destroyed. A merge leaves both elements in the list: one stays principal and gathers the
 * other, with all its components, in a flat vector sorted by id, while area, location and text
 * relation are brought up to date. zqElemIndex finds neighbours for steps that merge as they go
 * and sorts out elements that have become components meanwhile. Failures collect in the page's
 * status, which the longer operations return.
 */
#include "ks/regions/graphics/elements.h"

#include <algorithm>
#include <unordered_set>

#include "engine/ks.h"
#include "ks/common/geometry.h"
#include "ks/regions/figures/figure_tools.h"
#include "ks/regions/graphics/shapes.h"
#include "ks/regions/region_candidate.h"
#include "model/cso.h"
#include "model/obj_list.h"

namespace {

// Ping is asked on turns 1000, 2000 and so on; a shorter loop never asks.
constexpr uint32_t kTurnsBetweenPings = 1000;
// Rectangles of a shape, from which on it is too costly to follow.
constexpr int32_t kMostRectsToCopy = 100;
constexpr int32_t kFewestRectsToEstimate = 64;
constexpr int32_t kMostRectsUnsmoothed = 16;

/// Their union is a rectangle, if they touch.
bool InOneRowOrColumn(const zqRect& a, const zqRect& b) {
  return a.YProj() == b.YProj() || a.XProj() == b.XProj();
}

// A component already has an owner; merging it again would put it into two component lists.
bool CanMerge(const zqGraphicElem& from, const zqGraphicElem& into) {
  return &from != &into && from.IsPrincipal() && into.IsPrincipal();
}

// Keeps the components flat: those of from move over together with from itself, and all of them
// name into as their owner. DestroyGraphicElems relies on there being only one level. The count of
// from drops to 0, so nothing is counted twice.
void MakeComponent(zqGraphicElem& from, zqGraphicElem& into) {
  const auto inListOrder = [](const zqGraphicElem* a, const zqGraphicElem* b) { return a->id < b->id; };
  std::vector<zqGraphicElem*> added = std::move(from.components);
  from.components.clear();
  added.insert(std::upper_bound(added.begin(), added.end(), &from, inListOrder), &from);
  for (zqGraphicElem* component : added) component->mergedInto = into.id;

  std::vector<zqGraphicElem*>& all = into.components;
  // Elements before this place keep their position, so only the rest is merged. With 2, 5, 9
  // present and 6, 7 added, unmoved is 2 and just 9 is merged with 6, 7. It is kept as an offset
  // because the insertion may move the vector's storage.
  const auto unmoved = std::upper_bound(all.begin(), all.end(), added.front(), inListOrder) - all.begin();
  const auto firstAdded = all.insert(all.end(), added.begin(), added.end());
  std::inplace_merge(all.begin() + unmoved, firstAdded, all.end(), inListOrder);
  into.componentCount += std::exchange(from.componentCount, 0);
}

void TakeOverPaintAndColumn(const zqGraphicElem& from, zqGraphicElem& into) {
  into.filled |= from.filled;
  into.stroked |= from.stroked;
  into.connected |= from.connected;
  if (into.columnNumber < 0 && from.columnNumber >= 0) into.columnNumber = from.columnNumber;
}

void AddTextRelation(const zqGraphicElem& from, zqGraphicElem& into) {
  into.crossedLineCount += from.crossedLineCount;
  into.partlyCoveredLineCount += from.partlyCoveredLineCount;
  into.enclosedLineCount += from.enclosedLineCount;
  into.textOverlapArea += from.textOverlapArea;
  into.crossedLineArea += from.crossedLineArea;
  // The free space of both is what they have in common, so each side takes the tighter bound: tops
  // of 10 and 30 give 30, bottoms of 90 and 70 give 70.
  into.freeTop = std::max(into.freeTop, from.freeTop);
  into.freeLeft = std::max(into.freeLeft, from.freeLeft);
  into.freeBottom = std::min(into.freeBottom, from.freeBottom);
  into.freeRight = std::min(into.freeRight, from.freeRight);
}

/// Rectangles that share a hair's breadth, as neighbours drawn with a pen do.
bool OverlapIsNegligible(const zqRect& a, const zqRect& b, int32_t lineSize) {
  const int32_t overlap = a.MinOverlap(b);
  // With a lineSize of 24, a smallest overlap of 8 or more always counts. Below that, a shortest
  // side of 40 lets 4 pass but not 5. The last test looks at each axis alone: 5 shared between two
  // widths of 100 is slight, being under 6 and under 12, even if the rectangles are low.
  if (overlap >= lineSize / 3) return false;
  const int32_t shortestSide = std::min(ShorterSide(a), ShorterSide(b));
  if (overlap <= shortestSide / 32 || (overlap <= shortestSide / 8 && overlap <= 4)) return true;
  const auto slight = [lineSize](int32_t shared, int32_t one, int32_t other) {
    return shared < lineSize / 4 && shared < one / 8 && shared < other / 8;
  };
  return slight(a.XProj().OverlapSize(b.XProj()), a.Width(), b.Width()) ||
         slight(a.YProj().OverlapSize(b.YProj()), a.Height(), b.Height());
}

}  // namespace

bool zqCancelPoll::Cancelled() {
  if (++m_turns % kTurnsBetweenPings != 0 || zqKS::Ping()) return false;
  m_page.status = zqStatusCancelled;
  return true;
}

zqElemIndex::zqElemIndex(const zqRegionPage& page) {
  for (zqGraphicElem& element : Principals(page)) {
    // Ids index the vector directly, and gaps stay null. An element made after the index has no
    // entry here, so Grown must not be told of it.
    m_byId.resize(std::max(m_byId.size(), static_cast<size_t>(element.id) + 1));
    m_byId[static_cast<size_t>(element.id)] = &element;
    Grown(element);
  }
}

std::vector<zqGraphicElem*> zqElemIndex::Near(const zqRect& rect) const {
  std::vector<zqGraphicElem*> found;
  for (int32_t id : m_places.Near(rect)) {
    zqGraphicElem* element = m_byId[static_cast<size_t>(id)];
    // Places are never taken out of the index, so elements merged since then are dropped here.
    if (element->IsPrincipal()) found.push_back(element);
  }
  return found;
}

bool zqElemIndex::AnyNear(const zqRect& rect, const std::function<bool(const zqGraphicElem&)>& test) const {
  return m_places.Any(rect, [&](int32_t id) {
    const zqGraphicElem& element = *m_byId[static_cast<size_t>(id)];
    return element.IsPrincipal() && test(element);
  });
}

void zqElemIndex::WalkNear(const std::function<zqRect()>& rect,
                           const std::function<bool(zqGraphicElem&)>& visit) const {
  // Highest id visited so far. When a visit changes the rectangle, the search starts afresh but
  // goes on from this id: after a visit to 7, a rectangle that now reaches 3 and 9 leads only to
  // 9. This keeps the list order and visits no element twice.
  int32_t visited = -1;
  for (bool grown = true; std::exchange(grown, false);) {
    const zqRect asked = rect();
    for (zqGraphicElem* element : Near(asked)) {
      // Asked again because an earlier visit may have merged this element after Near had listed
      // it.
      if (element->id <= visited || !element->IsPrincipal()) continue;
      visited = element->id;
      if (!visit(*element)) return;
      grown = rect() != asked;
      if (grown) break;
    }
  }
}

void TakeOverLines(zqRegionPage& page, const zqGraphicElem& from, zqGraphicElem& into) {
  if (from.firstLine < 0 || from.lastLine < from.firstLine) return;
  for (int32_t i = from.firstLine; i <= from.lastLine && i < page.LineCount(); ++i) {
    zqTxtLn& line = page.lines[static_cast<size_t>(i)];
    // The range only spans the element's lines; others may lie between, so the number decides.
    if (line.figureNumb == from.id) line.figureNumb = into.id;
  }
  into.firstLine = into.firstLine < 0 ? from.firstLine : std::min(into.firstLine, from.firstLine);
  into.lastLine = std::max(into.lastLine, from.lastLine);
}

int16_t MergeGrElems(zqRegionPage& page, zqGraphicElem& from, zqGraphicElem& into) {
  if (!CanMerge(from, into) || from.grType == zqGrBullet || into.grType == zqGrBullet) return page.status;
  MakeComponent(from, into);
  if (into.IsArtifact()) {
    into.rect.Enclose(from.rect);
    return page.status;
  }
  AddTextRelation(from, into);
  TakeOverPaintAndColumn(from, into);
  if (from.rectArea <= 0 || into.rectArea <= 0 || from.area <= 0 || into.area <= 0) return page.status;

  // Has to be judged, and the combined area taken, before the rectangle of into grows. Two solid
  // pieces of 100 by 20 side by side become 200 by 20 with an area of 4000, equal to the
  // rectangle. Two squares of 10 that touch at a corner have 200 in a rectangle of 400.
  const bool staysSolid = from.IsSolid() && into.IsSolid() && InOneRowOrColumn(from.rect, into.rect);
  if (!staysSolid) into.area = CalcCombinedArea(into, from);
  into.rect.Enclose(from.rect);
  into.rectArea = AreaOf(into.rect);
  if (staysSolid) into.area = into.rectArea;
  if (into.IsSolid()) {
    Succeeded(page, into.location.Set(into.rect));
    return page.status;
  }

  const zqComplex* shape = into.GetLocationPtr();
  // A shape that is neither the element's own location nor its outline is first copied into
  // location. Above 100 rectangles the enclosing rectangle, which covers both elements by now,
  // takes its place.
  if (shape != &into.location && shape != &into.outline.GetComplex()) {
    const bool simple = shape->GetNumberOfEntries() <= kMostRectsToCopy;
    Succeeded(page, simple ? into.location.Set(*shape) : into.location.Set(into.rect));
  }
  if (page.HasHeavyGraphics()) {
    SimplifyElemLocation(page, into);
  } else {
    Succeeded(page, into.location += *from.GetLocationPtr());
  }
  TakeOverLines(page, from, into);
  return page.status;
}

// Unlike MergeGrElems this does not turn bullets away, and of the text relation only the overlap
// area is added up. True means that the merge took place; a failure to set the location shows only
// in the page's status.
bool AddGrElem(zqRegionPage& page, zqGraphicElem& into, zqGraphicElem& from) {
  if (!CanMerge(from, into)) return false;
  MakeComponent(from, into);
  into.rect.Enclose(from.rect);
  into.area = into.rectArea = AreaOf(into.rect);
  into.textOverlapArea += from.textOverlapArea;
  Succeeded(page, into.location.Set(into.rect));
  if (!into.IsArtifact()) {
    TakeOverPaintAndColumn(from, into);
    TakeOverLines(page, from, into);
  }
  return true;
}

int64_t CalcCombinedArea(zqGraphicElem& a, zqGraphicElem& b, bool* exact) {
  if (exact != nullptr) *exact = true;
  const auto common = static_cast<int64_t>(a.rect.CommonArea(b.rect));
  if (a.IsSolid() && b.IsSolid()) return a.rectArea + b.rectArea - common;

  const zqComplex &first = *a.GetLocationPtr(), &second = *b.GetLocationPtr();
  const auto sum = static_cast<int64_t>(first.Area() + second.Area());
  // Interlocking shapes may have overlapping rectangles and still share nothing, and then the
  // plain sum is exact.
  if (!(first & second)) return sum;
  if (a.outline.GetComplex().GetNumberOfEntries() + b.outline.GetComplex().GetNumberOfEntries() <
      kFewestRectsToEstimate)
    return sum - static_cast<int64_t>(first.OverlapArea(second));

  // Each is taken to be spread evenly over its rectangle.
  if (exact != nullptr) *exact = false;
  const auto density = [](const zqGraphicElem& e) {
    return e.rectArea > 0 ? static_cast<double>(e.area) / static_cast<double>(e.rectArea) : 0.0;
  };
  // Two rectangles of 10000 with areas of 5000 and 8000 that share 2000 have densities of 0.5 and
  // 0.8. That gives 4000 and 6400 for the parts outside and 1300 for the common part, about 11700
  // in all.
  return static_cast<int64_t>(density(a) * static_cast<double>(AreaOf(a.rect) - common) +
                              density(b) * static_cast<double>(AreaOf(b.rect) - common) +
                              static_cast<double>(common) * (density(a) + density(b)) * 0.5);
}

int16_t SimplifyElemLocation(zqRegionPage& page, zqGraphicElem& element, int32_t* rectCount) {
  constexpr int32_t kFinestGrain = 16;  // units
  int32_t ignored;
  int32_t& count = rectCount != nullptr ? *rectCount : ignored;
  count = 0;
  // Pieces split from another element and components keep their shape, and the count stays 0.
  if (element.splitFrom >= 0 || !element.IsPrincipal()) return page.status;
  const zqComplex* shape = element.GetLocationPtr();
  count = shape->GetNumberOfEntries();
  if (count <= 3) return page.status;

  const bool thin = ShorterSide(element.rect) <= page.maxLineSize;
  // A thin element collapses to its rectangle only if it overlaps no text line; otherwise it is
  // treated like any other.
  if (thin && element.overlappedLineCount == 0) {
    count = 1;
    Succeeded(page, element.location.Set(element.rect));
  } else if (count > kMostRectsUnsmoothed) {
    // Smooth works in place, so a shape held elsewhere is copied first.
    if (shape != &element.location) Succeeded(page, element.location.Set(*shape));
    const int32_t grain = std::max(page.avgLineSize, kFinestGrain);
    Succeeded(page, element.location.Smooth(grain, grain));
  }
  return page.status;
}

bool LowestLayer(const zqRegionPage& page, const zqElemIndex& index, zqGraphicElem& element) {
  for (zqGraphicElem* other : index.Near(element.rect)) {
    // What was painted later cannot lie underneath, and artifacts do not count.
    if (other == &element || other->IsArtifact() || other->cso->SerialNumberCompare(*element.cso) > 0)
      continue;
    if (!RectsOverlap(other->rect, element.rect)) continue;
    if (OverlapIsNegligible(other->rect, element.rect, page.minLineSize)) continue;
    if (*other->GetLocationPtr() & *element.GetLocationPtr()) return false;
  }
  return true;
}

void DisableParentRegion(const zqGraphicElem& element, const zqList* regions) {
  for (zqRegCandidate& candidate : zqCandidates(regions))
    if (candidate.complex & element.rect) candidate.state = zqRegDisabled;
}

int32_t CountPrincipalElems(const zqRegionPage& page, int32_t grTypes, int64_t minArea, uint32_t csoTypes,
                            OneDSet* xProjs, OneDSet* yProjs) {
  if (xProjs != nullptr) xProjs->Clear();
  if (yProjs != nullptr) yProjs->Clear();
  // With both masks full, the kinds are not tested at all, so elements of every kind count.
  const bool all = grTypes == zqAnyGrType && csoTypes == zqAnyDrawing;
  int32_t count = 0;
  for (const zqGraphicElem& element : Principals(page)) {
    if (AreaOf(element.rect) < minArea) continue;
    if (!all && (!element.ContainsSubType(grTypes) || (element.csoType & csoTypes) == 0)) continue;
    ++count;
    if (xProjs != nullptr) *xProjs += element.rect.XProj();
    if (yProjs != nullptr) *yProjs += element.rect.YProj();
  }
  return count;
}

int16_t ExtractGrElemWithComponents(zqRegionPage& page, zqGraphicElem& element, zqObjList<zqCSO>& objects,
                                    bool remove) {
  // Pieces of one path name the same object.
  const auto add = [&objects](zqCSO* object) {
    if (object != nullptr && objects.search(*object) == nullptr) objects.add(*object);
  };
  add(element.cso);
  zqCancelPoll poll(page);
  for (const zqGraphicElem* component : element.components) {
    // Cancelling leaves the objects found so far in the list and destroys no component.
    if (poll.Cancelled()) return page.status;
    add(component->cso);
  }
  if (remove && !element.components.empty()) {
    // The vector is emptied before the call, so the element never holds pointers to destroyed
    // components.
    DestroyGraphicElems(page, std::exchange(element.components, {}));
    element.componentCount = 1;
  }
  return page.status;
}

// Component lists of surviving elements are not searched. Whoever destroys a component without its
// owner must take it out of that list first, as ExtractGrElemWithComponents does.
void DestroyGraphicElems(zqRegionPage& page, const std::vector<zqGraphicElem*>& elements) {
  if (elements.empty()) return;
  std::unordered_set<const zqGraphicElem*> doomed(elements.begin(), elements.end());
  for (const zqGraphicElem* element : elements)
    doomed.insert(element->components.begin(), element->components.end());
  for (zqTxtLn& line : page.lines) {
    if (doomed.contains(line.frameElem)) line.frameElem = nullptr;
    if (doomed.contains(line.graphBullet)) line.graphBullet = nullptr;
  }
  for (zqListElement *e = page.graphicList->Head(), *next; e != nullptr; e = next) {
    next = e->Next();
    // By now the lines have let go of the doomed elements; deleting first would leave them with
    // dangling pointers.
    if (doomed.contains(zqGraphicElem::Of(e))) page.graphicList->Delete(e);
  }
}

/// Whether a line goes round all of a path, and has corners. What it leaves free may be cut out by another; a
/// circle, pieces side by side and a line from corner to corner are no box.
static bool HasOutline(const zqGraphic& path) {
  constexpr int32_t kRoundest = 5;  // of the shorter side is the corner of a box
  const std::vector<zqPathOperation> parts = zqOperationsOf(path.m_data);
  zqRect around, line;
  for (const zqPathOperation& part : parts)
    for (size_t i = 0; i < part.NumPoints(); ++i) around.Enclose(part.Point(i));
  int lines = 0;
  bool isWhole = false, hasCorner = false;
  for (const zqPathOperation& part : parts) {
    if (part.BeginsSubPath()) line = {}, ++lines;
    for (size_t i = 0; i < part.NumPoints(); ++i) {
      const zqPoint at = part.Point(i);
      line.Enclose(at);
      // Adds the distances to the nearest upright and the nearest level side. In a box of 100 by
      // 60, a point 4 and 5 away gives 45, less than 60, and marks a corner. Where a circle
      // touches its box, one distance is half the width, far too much.
      hasCorner |= kRoundest * (std::min(at.x - around.left, around.right - at.x) +
                                std::min(at.y - around.top, around.bottom - at.y)) <
                   ShorterSide(around);
    }
    isWhole |= line.Contains(around, 100);
  }
  // A single diagonal line also spans the whole box and reaches its corners, so a lone line must
  // in addition go round.
  return isWhole && hasCorner && (lines > 1 || GoesRoundItsBox(path));
}

bool IsBox(const zqGraphicElem& element, zqPathType kind) {
  constexpr uint64_t kFull = 95;  // percent of its rectangle; the corners lack the rest
  if (element.csoType == zqTypeRect) return true;
  if (element.csoType != zqTypeGraphic || PathOf(element.cso)->m_data.size() > zqGraphic::kMaxExactData)
    return false;
  // A copy, because Fill changes the shape and the object must keep its own.
  zqComplex shape = *element.cso->GetComplex(kind);
  shape.Fill(true);
  // Corners rounded with a radius of 10 take about 86 from a box of 100 by 60, or 1.4 percent, and
  // pass; a circle covers some 79 percent of its square and fails.
  return 100 * shape.Area() >= kFull * shape.BoundRect().Area() && HasOutline(*PathOf(element.cso));
}
