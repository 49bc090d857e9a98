#pragma once
#include <functional>
#include <vector>

#include "foundation/rect_index.h"
#include "ks/regions/graphics/graphic_element.h"
#include "ks/regions/region_page.h"

template <class T>
class zqObjList;

// The page's list of graphic elements: merging, counting and taking out.

// Masks for "every element".
inline constexpr int32_t zqAnyGrType = 0xFFFFFF;

inline zqPrincipals Principals(const zqRegionPage& page) { return zqPrincipals(page.graphicList.get()); }

/// Keeps a failure in the page's status, where no later success hides it. Answers whether all is still well.
inline bool Succeeded(zqRegionPage& page, int16_t status) {
  if (status != zqStatusOK) page.status = status;
  return page.status == zqStatusOK;
}

/// Counts the turns of a long loop, and now and then asks whether the user has cancelled.
class zqCancelPoll {
 public:
  explicit zqCancelPoll(zqRegionPage& page) : m_page(page) {}
  /// True when the loop is to end; the page's status then says so.
  bool Cancelled();

 private:
  zqRegionPage& m_page;
  uint32_t m_turns = 0;
};

/// The principal elements by place, for a step that would otherwise compare each with all. The step makes it,
/// tells it of rectangles that grow, and drops it before an element is destroyed.
class zqElemIndex {
 public:
  explicit zqElemIndex(const zqRegionPage& page);
  void Grown(const zqGraphicElem& element) { Grown(element, element.rect); }
  /// For a step that goes by a shape which may reach beyond the element's rectangle.
  void Grown(const zqGraphicElem& element, const zqRect& rect) { m_places.Add(element.id, rect); }
  /// Those that are still principal and may touch the rectangle, in list order.
  std::vector<zqGraphicElem*> Near(const zqRect& rect) const;
  /// Whether one of these passes the test; quick when many do.
  bool AnyNear(const zqRect& rect, const std::function<bool(const zqGraphicElem&)>& test) const;
  /// Visits them in list order while the rectangle grows by what the visits merge; false ends the walk.
  void WalkNear(const std::function<zqRect()>& rect, const std::function<bool(zqGraphicElem&)>& visit) const;

 private:
  std::vector<zqGraphicElem*> m_byId;
  zqRectIndex m_places;
};

/// Makes `from`, with its components, part of `into`. Nothing happens with a bullet, with an element that is
/// a component already, or with one element in both roles. Text lines come along only where the result is
/// neither a solid rectangle nor an artifact.
int16_t MergeGrElems(zqRegionPage& page, zqGraphicElem& from, zqGraphicElem& into);
/// A simpler merge, after which `into` is a plain rectangle. Mind the order. False when nothing happened.
bool AddGrElem(zqRegionPage& page, zqGraphicElem& into, zqGraphicElem& from);
/// Gives `into` the text lines that carry the number of `from`.
void TakeOverLines(zqRegionPage& page, const zqGraphicElem& from, zqGraphicElem& into);
/// The area that both cover together; an estimate for intricate shapes, and then not exact.
int64_t CalcCombinedArea(zqGraphicElem& a, zqGraphicElem& b, bool* exact = nullptr);
/// Coarsens an intricate location. rectCount receives the number of its rectangles before, 1 when it has
/// become a rectangle.
int16_t SimplifyElemLocation(zqRegionPage& page, zqGraphicElem& element, int32_t* rectCount = nullptr);

/// Whether nothing that was painted earlier lies under the element.
bool LowestLayer(const zqRegionPage& page, const zqElemIndex& index, zqGraphicElem& element);
/// Disables the candidates that overlap the element.
void DisableParentRegion(const zqGraphicElem& element, const zqList* regions);
/// Counts the principal elements of these kinds whose rectangle has at least this area, and projects them.
/// The sets may be null.
int32_t CountPrincipalElems(const zqRegionPage& page, int32_t grTypes, int64_t minArea, uint32_t csoTypes,
                            OneDSet* xProjs, OneDSet* yProjs);

/// Adds the page objects of the element and of its components; with remove the components are destroyed.
int16_t ExtractGrElemWithComponents(zqRegionPage& page, zqGraphicElem& element, zqObjList<zqCSO>& objects,
                                    bool remove);
/// The only way to destroy elements: their components go with them, and no line record names them afterwards.
void DestroyGraphicElems(zqRegionPage& page, const std::vector<zqGraphicElem*>& elements);

/// A box with square or round corners.
bool IsBox(const zqGraphicElem& element, zqPathType shape = zqPathVisible);
