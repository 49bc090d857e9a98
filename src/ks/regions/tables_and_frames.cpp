#include "ks/regions/tables_and_frames.h"

#include <algorithm>

#include "ks/cleanup/ruling_lines/beam.h"
#include "ks/regions/candidates.h"
#include "ks/regions/graphics/graphic_element.h"
#include "ks/regions/page_setup.h"
#include "ks/regions/region_candidate.h"
#include "ks/regions/results/hierarchy.h"
#include "model/container.h"
#include "model/obj_iter.h"

namespace {

/// A frame round all text of the page, which says nothing about its parts.
bool IsPageFrame(zqRegionPage& page, const zqComplex& frame) {
  const zqRect& bounds = frame.BoundRect();
  zqGraphicElem* drawing = nullptr;
  for (auto* e = zqGraphicElem::FirstPrincipal(page.graphicList.get()); e != nullptr;
       e = zqGraphicElem::NextPrincipal(e)) {
    zqGraphicElem& element = *zqGraphicElem::Of(e);
    if (element.grType != zqGrFrame || !RectsOverlap(element.rect, bounds)) continue;
    if (frame.GetNumberOfEntries() > 1 && !(frame & element.rect)) continue;
    if (drawing != nullptr) return false;
    drawing = &element;
  }
  if (drawing == nullptr || page.lines.empty() || !bounds.Contains(page.textRect, 100) ||
      bounds.Area() <= page.pageRect.Area() / 2)
    return false;
  drawing->grType = zqGrArtifact;
  return true;
}

int16_t MakeFramedRegion(zqRegionPage& page, const zqComplex& frame) {
  zqTxtLnSelector selector;
  selector.rectToCheck = frame.BoundRect();
  selector.checkMode = 0;
  zqRegCandidate* made;
  if (MakeRegAndPutInList(page, page.framedList.get(), selector, &made, false) != zqStatusOK ||
      made == nullptr)
    return page.status;
  made->origin = zqRegFramed;
  page.status = made->complex.Set(frame.BoundRect());
  const bool mixed = made->commonOrientation == zqOrientMixed || made->commonWritingMode == zqWriteMixed;
  for (int32_t i = made->firstLine; mixed && i >= 0 && i <= made->lastLine; ++i) {
    zqTxtLn& line = page.lines[static_cast<size_t>(i)];
    if (line.frameNumb != made->number) continue;
    if (line.orientation != made->domOrientation) line.frameOrientation = made->domOrientation;
    if (line.writingMode != made->domWritingMode) line.frameWritingMode = made->domWritingMode;
  }
  // Its rules part no columns.
  for (zqListElement* e = page.rulingLines != nullptr ? page.rulingLines->Head() : nullptr; e != nullptr;
       e = e->Next()) {
    auto& rule = *static_cast<zqBeam*>(e->Private());
    if (frame.Contains(rule.rect, 100)) rule.disabled = true;
  }
  return page.status;
}

}  // namespace

int16_t ExtractTables(zqRegionPage& page) {
  zqObjBag_It<zqCSO> tables(*page.cso, zqTypeTable, zqTypeArtifact);
  while (zqCSO* table = tables++) {
    zqTxtLnSelector selector;
    selector.rectToCheck = *table->GetRect(zqPathVisible);
    selector.checkMode = 10;
    selector.skipTableLines = false;
    if (!selector.rectToCheck.IsValid()) continue;
    zqRegCandidate* candidate;
    if (MakeRegAndPutInList(page, page.tableList.get(), selector, &candidate, true) != zqStatusOK)
      return page.status;
    candidate->cso = table;
    uint16_t form = 0;
    if (static_cast<zqContainer*>(table)->IsAForm(10, &form)) candidate->formConf = form;
    MarkHeaderFooter(page, *candidate);
  }
  // One by one: tables that overlap share lines.
  page.tableLineCount = static_cast<int32_t>(std::count_if(
      page.lines.begin(), page.lines.end(), [](const zqTxtLn& line) { return line.tableNumb >= 0; }));
  return page.status;
}

int16_t InitFrames(zqRegionPage& page) {
  for (const zqListElement* e = page.frameList != nullptr ? page.frameList->Head() : nullptr; e != nullptr;
       e = e->Next()) {
    const auto& frame = *static_cast<const zqComplex*>(e->Private());
    if (IsPageFrame(page, frame)) continue;
    if (MakeFramedRegion(page, frame) != zqStatusOK) return page.status;
  }
  return page.status;
}

bool MixedFramesExist(const zqRegionPage& page) {
  for (const zqListElement* e = page.framedList->Head(); e != nullptr; e = e->Next()) {
    const auto& framed = *static_cast<const zqRegCandidate*>(e->Private());
    if (framed.lineCount > 1 &&
        (framed.commonOrientation == zqOrientMixed || framed.commonWritingMode == zqWriteMixed))
      return true;
  }
  return false;
}

int16_t RenewPageParts(zqRegionPage& page) {
  return MixedFramesExist(page) ? MakeHomogeneousParts(page) : page.status;
}

int16_t MakeDominantTextXHist(zqRegionPage& page, const zqTxtLnSelector& selector, zqHistogram& histogram,
                              int32_t* counted, int32_t* all) {
  int32_t taken = 0, picked = 0;
  histogram.Clear();

  zqTxtLnSelector framed;
  bool framesApart = page.frameList != nullptr && page.frameList->GetCount() > 0;
  if (framesApart && page.frameList->GetCount() == 1) {
    framed.rectToCheck = static_cast<const zqComplex*>(page.frameList->Head()->Private())->BoundRect();
    framed.checkMode = 50;
    // A frame with most lines of the page holds its main text.
    framesApart = int64_t{3} * CountSelectedTxtLines(page, framed, nullptr, nullptr, nullptr) <
                  int64_t{2} * page.LineCount();
  } else if (framesApart) {
    zqComplex frames;
    for (const zqListElement* e = page.frameList->Head(); e != nullptr; e = e->Next()) {
      const int16_t status = frames += static_cast<const zqComplex*>(e->Private())->BoundRect();
      if (status != zqStatusOK) return status;
    }
    framed.SetComplexToCheck(&frames, 50);
  }

  zqTxtLnSelector anyOrientation = selector;
  anyOrientation.orientation = -1;
  const bool upright = page.pageOrientation == 0 || page.pageOrientation == 2;
  for (int32_t i = 0; i < page.LineCount(); ++i) {
    if (all != nullptr) picked += SelectTextlineFromArray(page, i, anyOrientation);
    if (!SelectTextlineFromArray(page, i, selector) ||
        (framesApart && SelectTextlineFromArray(page, i, framed)))
      continue;
    const zqRect frame = page.lines[static_cast<size_t>(i)].CombinedFrame();
    const int16_t status = histogram += upright ? frame.XProj() : frame.YProj();
    if (status != zqStatusOK) return status;
    ++taken;
  }
  if (counted != nullptr) *counted = taken;
  if (all != nullptr) *all = picked;
  return zqStatusOK;
}
