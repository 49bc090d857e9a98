#include <algorithm>

#include "ks/cleanup/ruling_lines/beam.h"
#include "ks/regions/find_regions.h"
#include "ks/regions/graphics/graphic_element.h"
#include "ks/regions/region_candidate.h"
#include "model/container.h"
#include "model/obj_iter.h"

// What "Find Frames" has found before.

int16_t zqFindRegions::ExtractTables(zqCSO* page) {
  zqObjBag_It<zqCSO> tables(*page, zqTypeTable, zqTypeArtifact);
  while (zqCSO* table = tables++) {
    zqTxtLnSelector selector;
    selector.rectToCheck = *table->GetRect(zqPathVisible);
    selector.checkMode = 10;
    selector.skipTableLines = false;
    if (!selector.rectToCheck.IsValid()) continue;
    zqRegCandidate* candidate;
    if (MakeRegAndPutInList(page, m_tableList.get(), selector, &candidate, true) != zqStatusOK)
      return m_status;
    candidate->cso = table;
    uint16_t form = 0;
    if (static_cast<zqContainer*>(table)->IsAForm(10, &form)) candidate->formConf = form;
    MarkHeaderFooter(*candidate);
  }
  // One by one: tables that overlap share lines.
  m_tableLineCount = static_cast<int32_t>(
      std::count_if(m_lines.begin(), m_lines.end(), [](const zqTxtLn& line) { return line.tableNumb >= 0; }));
  return m_status;
}

int16_t zqFindRegions::InitFrames(zqCSO* page) {
  for (const zqListElement* e = m_frameList != nullptr ? m_frameList->Head() : nullptr; e != nullptr;
       e = e->Next()) {
    const auto& frame = *static_cast<const zqComplex*>(e->Private());
    if (IsPageFrame(frame)) continue;
    if (MakeFramedRegion(page, frame) != zqStatusOK) return m_status;
  }
  return m_status;
}

bool zqFindRegions::IsPageFrame(const zqComplex& frame) {
  const zqRect& bounds = frame.BoundRect();
  zqGraphicElem* drawing = nullptr;
  for (auto* e = zqGraphicElem::FirstPrincipal(m_graphicList.get()); e != nullptr;
       e = zqGraphicElem::NextPrincipal(e)) {
    zqGraphicElem& element = *zqGraphicElem::Of(e);
    if (element.grType != zqGrFrame || !RectsOverlap(element.rect, bounds)) continue;
    if (frame.GetNumberOfEntries() > 1 && !(frame & element.rect)) continue;
    if (drawing != nullptr) return false;
    drawing = &element;
  }
  if (drawing == nullptr || m_lines.empty() || !bounds.Contains(m_textRect, 100) ||
      bounds.Area() <= m_pageRect.Area() / 2)
    return false;
  drawing->grType = zqGrArtifact;
  return true;
}

int16_t zqFindRegions::MakeFramedRegion(zqCSO* page, const zqComplex& frame) {
  zqTxtLnSelector selector;
  selector.rectToCheck = frame.BoundRect();
  selector.checkMode = 0;
  zqRegCandidate* made;
  if (MakeRegAndPutInList(page, m_framedList.get(), selector, &made, false) != zqStatusOK || made == nullptr)
    return m_status;
  made->origin = zqRegFramed;
  m_status = made->complex.Set(frame.BoundRect());
  const bool mixed = made->commonOrientation == zqOrientMixed || made->commonWritingMode == zqWriteMixed;
  for (int32_t i = made->firstLine; mixed && i >= 0 && i <= made->lastLine; ++i) {
    zqTxtLn& line = m_lines[static_cast<size_t>(i)];
    if (line.frameNumb != made->number) continue;
    if (line.orientation != made->domOrientation) line.frameOrientation = made->domOrientation;
    if (line.writingMode != made->domWritingMode) line.frameWritingMode = made->domWritingMode;
  }
  // Its rules part no columns.
  for (zqListElement* e = m_rulingLines != nullptr ? m_rulingLines->Head() : nullptr; e != nullptr;
       e = e->Next()) {
    auto& rule = *static_cast<zqBeam*>(e->Private());
    if (frame.Contains(rule.rect, 100)) rule.disabled = true;
  }
  return m_status;
}

bool zqFindRegions::MixedFramesExist() const {
  for (const zqListElement* e = m_framedList->Head(); e != nullptr; e = e->Next()) {
    const auto& framed = *static_cast<const zqRegCandidate*>(e->Private());
    if (framed.lineCount > 1 &&
        (framed.commonOrientation == zqOrientMixed || framed.commonWritingMode == zqWriteMixed))
      return true;
  }
  return false;
}

int16_t zqFindRegions::RenewPageParts(zqCSO* page) {
  return MixedFramesExist() ? MakeHomogeneousParts(page) : m_status;
}

int16_t zqFindRegions::MakeDominantTextXHist(const zqTxtLnSelector& selector, zqHistogram& histogram,
                                             int32_t* counted, int32_t* all) {
  int32_t taken = 0, picked = 0;
  histogram.Clear();

  zqTxtLnSelector framed;
  bool framesApart = m_frameList != nullptr && m_frameList->GetCount() > 0;
  if (framesApart && m_frameList->GetCount() == 1) {
    framed.rectToCheck = static_cast<const zqComplex*>(m_frameList->Head()->Private())->BoundRect();
    framed.checkMode = 50;
    // A frame with most lines of the page holds its main text.
    framesApart =
        int64_t{3} * CountSelectedTxtLines(framed, nullptr, nullptr, nullptr) < int64_t{2} * LineCount();
  } else if (framesApart) {
    zqComplex frames;
    for (const zqListElement* e = m_frameList->Head(); e != nullptr; e = e->Next()) {
      const int16_t status = frames += static_cast<const zqComplex*>(e->Private())->BoundRect();
      if (status != zqStatusOK) return status;
    }
    framed.SetComplexToCheck(&frames, 50);
  }

  zqTxtLnSelector anyOrientation = selector;
  anyOrientation.orientation = -1;
  const bool upright = m_pageOrientation == 0 || m_pageOrientation == 2;
  for (int32_t i = 0; i < LineCount(); ++i) {
    if (all != nullptr) picked += SelectTextlineFromArray(i, anyOrientation);
    if (!SelectTextlineFromArray(i, selector) || (framesApart && SelectTextlineFromArray(i, framed)))
      continue;
    const zqRect frame = m_lines[static_cast<size_t>(i)].CombinedFrame();
    const int16_t status = histogram += upright ? frame.XProj() : frame.YProj();
    if (status != zqStatusOK) return status;
    ++taken;
  }
  if (counted != nullptr) *counted = taken;
  if (all != nullptr) *all = picked;
  return zqStatusOK;
}
