#include "ks/regions/results/hierarchy.h"

#include <algorithm>

#include "ks/regions/graphics/graphic_element.h"
#include "ks/regions/region_candidate.h"
#include "ks/regions/results/confidence.h"
#include "model/cso_types.h"

// From working candidates to results: the lists of final regions and figures, and what lies in what.

namespace {

zqRegCandidate& CandidateOf(const zqListElement* e) { return *static_cast<zqRegCandidate*>(e->Private()); }

void Move(zqListElement* element, zqList& from, zqList& to) {
  from.Detach(element);
  to.Append(element);
}

}  // namespace

void MoveRegToFinalList(zqRegionPage& page, zqListElement* element) {
  Move(element, *page.complexList, *page.regionList);
}

int16_t CreateFinalList(zqRegionPage& page) {
  for (zqListElement *e = page.complexList->Head(), *next; e != nullptr; e = next) {
    next = e->Next();
    const zqRegCandidate& candidate = CandidateOf(e);
    if ((candidate.state & zqRegFinal) != 0 && candidate.complex.Area() > 0) MoveRegToFinalList(page, e);
  }
  int32_t lines = 0;
  const int32_t count = CountValidRegions(page.regionList.get(), &lines, true, zqRegPlain);
  for (zqListElement* e = page.regionList->Head(); e != nullptr; e = e->Next())
    EvalConfidenceReg(page, CandidateOf(e), count);
  return page.status;
}

int32_t MoveLayersToFinalList(zqRegionPage& page, zqList* list) {
  if (list == nullptr || list == page.regionList.get()) return 0;
  int32_t moved = 0;
  for (zqListElement *e = list->Head(), *next; e != nullptr; e = next) {
    next = e->Next();
    const zqRegCandidate& candidate = CandidateOf(e);
    if ((candidate.state & zqRegFinal) == 0 || candidate.lineCount == 0) continue;
    Move(e, *list, *page.regionList);
    ++moved;
  }
  return moved;
}

int32_t CountValidRegions(const zqList* list, int32_t* lineSum, bool withHeaderFooter, int32_t origin) {
  int32_t count = 0;
  *lineSum = 0;
  for (const zqListElement* e = list->Head(); e != nullptr; e = e->Next()) {
    const zqRegCandidate& candidate = CandidateOf(e);
    if (candidate.IsDisabled() || (!withHeaderFooter && candidate.headerFooter != 0)) continue;
    if (origin != zqRegPlain && candidate.origin != origin) continue;
    ++count;
    *lineSum += candidate.lineCount;
  }
  return count;
}

int16_t CreateHierarchy(zqRegionPage& page) {
  ClearHierarchy(page);
  page.status = FindHierParents(page);
  if (page.status == zqStatusOK) MakeHierLevels(page);
  return page.status;
}

void ClearHierarchy(zqRegionPage& page) {
  for (const zqList* list : {page.regionList.get(), page.tableList.get()}) {
    for (zqListElement* e = list->Head(); e != nullptr; e = e->Next()) {
      zqRegCandidate& candidate = CandidateOf(e);
      candidate.hierParentType = 0;
      candidate.hierParentFig = nullptr;
      candidate.hierParentReg = nullptr;
      candidate.hierLevel = -1;
    }
  }
  for (auto* e = zqGraphicElem::FirstPrincipal(page.graphicList.get()); e != nullptr;
       e = zqGraphicElem::NextPrincipal(e)) {
    zqGraphicElem& element = *zqGraphicElem::Of(e);
    element.hierParentType = 0;
    element.parentRegion = nullptr;
    element.hierLevel = -1;
  }
}

int16_t FindHierParents(zqRegionPage& page) {
  for (zqListElement* t = page.tableList->Head(); t != nullptr; t = t->Next()) {
    zqRegCandidate& table = CandidateOf(t);
    if (table.IsDisabled() || table.hierParentType != 0) continue;
    const zqRect bounds = table.complex.BoundRect();
    for (auto* e = zqGraphicElem::FirstPrincipal(page.graphicList.get()); e != nullptr;
         e = zqGraphicElem::NextPrincipal(e)) {
      zqGraphicElem& figure = *zqGraphicElem::Of(e);
      if (figure.hierParentType != 0 || !figure.IsGrFigure() || figure.captionLineCount > 0) continue;
      zqComplex* area = figure.GetLocationPtr();
      if (!(*area & bounds)) continue;
      if (bounds.Contains(area->BoundRect(), 100)) {
        figure.hierParentType = zqTypeTable;
        figure.parentRegion = &table;
        break;
      }
      table.hierParentType = zqTypeFigure;
      table.hierParentFig = &figure;
      // The area may be the picture's own outline in the tree, which has to stay.
      if (area != &figure.location && area != &figure.outline.GetComplex()) {
        figure.location = *area;
        area = &figure.location;
      }
      const int16_t status = *area += bounds;
      if (status != zqStatusOK) return status;
      figure.rect = area->BoundRect();
    }
    if (table.hierParentType != 0) continue;
    for (zqListElement* r = page.regionList->Head(); r != nullptr; r = r->Next()) {
      zqRegCandidate& region = CandidateOf(r);
      if (region.IsDisabled() || !region.complex.Contains(bounds, 80)) continue;
      table.hierParentType = zqTypeRegion;
      table.hierParentReg = &region;
      break;
    }
  }

  for (auto* e = zqGraphicElem::FirstPrincipal(page.graphicList.get()); e != nullptr;
       e = zqGraphicElem::NextPrincipal(e)) {
    zqGraphicElem& element = *zqGraphicElem::Of(e);
    if (element.hierParentType != 0 || element.figureOrigin == 15) continue;
    zqRegCandidate* parent = nullptr;
    // A bullet stands with its line.
    if (element.grType == zqGrBullet && element.firstLine >= 0 && element.firstLine < page.LineCount())
      parent = page.lines[static_cast<size_t>(element.firstLine)].regCandidate;
    if (parent == nullptr) continue;
    element.hierParentType = zqTypeRegion;
    element.parentRegion = parent;
    if (element.IsGrFigure()) element.columnNumber = parent->columnNumb;
  }
  return zqStatusOK;
}

void MakeHierLevels(zqRegionPage& page) {
  const auto setLevel = [&](int32_t& level, int32_t value) {
    level = value;
    page.highestLevel = std::max(page.highestLevel, value);
    return true;
  };
  for (bool changed = true; changed;) {
    changed = false;
    for (zqListElement* e = page.regionList->Head(); e != nullptr; e = e->Next()) {
      zqRegCandidate& region = CandidateOf(e);
      if (region.IsDisabled() || region.hierLevel != -1 || region.hierParentType != 0) continue;
      region.hierParentType = zqTypePage;
      changed = setLevel(region.hierLevel, 0);
    }
    for (auto* e = zqGraphicElem::FirstPrincipal(page.graphicList.get()); e != nullptr;
         e = zqGraphicElem::NextPrincipal(e)) {
      zqGraphicElem& figure = *zqGraphicElem::Of(e);
      if (!figure.MakesFigure() || figure.hierLevel != -1) continue;
      if (figure.hierParentType == 0) {
        figure.hierParentType = zqTypePage;
        changed = setLevel(figure.hierLevel, 0);
      } else if (figure.hierParentType == zqTypeRegion && figure.parentRegion->hierLevel >= 0) {
        changed = setLevel(figure.hierLevel, figure.parentRegion->hierLevel + 1);
      }
    }
    for (zqListElement* e = page.tableList->Head(); e != nullptr; e = e->Next()) {
      zqRegCandidate& table = CandidateOf(e);
      if (table.IsDisabled() || table.hierLevel != -1) continue;
      if (table.hierParentType == 0) {
        table.hierParentType = zqTypePage;
        changed = setLevel(table.hierLevel, 0);
      } else if (table.hierParentType == zqTypeFigure && table.hierParentFig->hierLevel >= 0) {
        changed = setLevel(table.hierLevel, table.hierParentFig->hierLevel + 1);
      } else if (table.hierParentType == zqTypeRegion && table.hierParentReg->hierLevel >= 0) {
        changed = setLevel(table.hierLevel, table.hierParentReg->hierLevel + 1);
      }
    }
  }
}

int16_t MakeFiguresList(zqRegionPage& page) {
  for (zqListElement *e = zqGraphicElem::FirstPrincipal(page.graphicList.get()), *next; e != nullptr;
       e = next) {
    next = zqGraphicElem::NextPrincipal(e);
    zqGraphicElem& figure = *zqGraphicElem::Of(e);
    if (figure.mergedInto >= 0 || figure.hierLevel > 0 || figure.figureCso == nullptr) continue;
    figure.headerFooterSide = InsideHeaderFooterMargin(page, figure.GetLocationPtr()->BoundRect());
    Move(e, *page.graphicList, *page.figureList);
  }
  return page.status;
}

int32_t InsideHeaderFooterMargin(const zqRegionPage& page, const zqRect& rect) {
  const bool sideways = page.pageOrientation == 1 || page.pageOrientation == 3;
  const int32_t head = page.pageOrientation == 2 || page.pageOrientation == 3 ? 1 : -1;
  const int32_t before = sideways ? rect.right - page.pageRect.left : rect.bottom - page.pageRect.top;
  const int32_t after = sideways ? page.pageRect.right - rect.left : page.pageRect.bottom - rect.top;
  return before < page.headerFooterMargin ? head : after < page.headerFooterMargin ? -head : 0;
}

void MarkHeaderFooter(const zqRegionPage& page, zqRegCandidate& candidate) {
  if (candidate.IsDisabled()) return;
  const int32_t side = InsideHeaderFooterMargin(page, candidate.complex.BoundRect());
  if (side == 0) return;
  candidate.headerFooter = side;
  candidate.state &= ~(zqRegTryCuts | zqRegTryColumns);
}
