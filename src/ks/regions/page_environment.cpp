/*
 * Measures the raw material of a page for its layout. One method walks the page's objects and
 * makes a record for each that counts, the other projects ruling lines onto an axis. They share no
 * state, so a caller may use either at any time and keeps what it gets.
 */
#include "ks/regions/page_environment.h"

#include "foundation/list.h"
#include "ks/cleanup/beam.h"
#include "ks/regions/text_line_record.h"
#include "model/cso.h"
#include "model/obj_iter.h"
#include "model/struct_data_records.h"

namespace {

/// Points to engine units. The last half goes up.
int32_t FontHeight(zqCSO& object, int32_t orientation) {
  zqFontData font;
  if (!object.GetDominantFont(&font)) return 0;
  const float size = orientation == 1 || orientation == 3 ? font.hSize : font.vSize;
  // The added 0.501 does the rounding: 12 points make 100 units and arrive here as 100.501.
  return zqClampCoord(double{size} * 600 / 72 + 0.501);
}

}  // namespace

std::vector<zqTxtLn> zqPageEnvironment::MakeTextLineArray(zqCSO* page, uint32_t typeMask, bool withFont) {
  std::vector<zqTxtLn> lines;
  const zqRect& pageRect = *page->GetRect(zqPathVisible);
  zqObjBag_It<zqCSO> objects(*page, typeMask);
  while (zqCSO* object = objects++) {
    const zqCSO* parent = object->Parent();
    if (!parent->IsOfType(zqTypePage | zqTypeTable)) continue;
    const zqRect& rect = *object->GetRect(zqPathVisible);
    if (!rect.IsValid() || !pageRect.Contains(rect, 100)) continue;
    zqTxtLn& line = lines.emplace_back();
    line.index = static_cast<int32_t>(lines.size()) - 1;
    line.cso = object;
    line.orientation = object->Orientation(false);
    line.writingMode = object->WritingMode();
    // Objects other than text lines have vague directions replaced by plain ones. A text line
    // keeps what it reports, so callers can still see that it is odd.
    if (!object->IsOfType(zqTypeTextLine)) {
      if (line.writingMode >= zqWriteHorz) line.writingMode = zqWriteLrTb;
      if (line.orientation >= zqOrientOther) line.orientation = zqOrientUpright;
    }
    if (withFont) line.fontHeight = FontHeight(*object, line.orientation);
    if (parent->IsOfType(zqTypeTable)) line.containerCSO = object->Parent();
  }
  // No flow can go on past the last record.
  if (!lines.empty()) lines.back().flowBreak = true;
  return lines;
}

int16_t zqPageEnvironment::ProjectRulingLines(const zqList* beams, bool vertical, bool yProjection,
                                              const zqRect& within, zqHistogram* histogram, OneDSet* set) {
  // Both results are emptied first, so a missing list of beams leaves them empty rather than old.
  if (histogram != nullptr) histogram->Clear();
  if (set != nullptr) set->Clear();
  for (const zqListElement* e = beams != nullptr ? beams->Head() : nullptr; e != nullptr; e = e->Next()) {
    const auto& beam = *static_cast<const zqBeam*>(e->Private());
    if (beam.disabled || beam.type != zqBeamRuling || !RectsOverlap(beam.rect, within)) continue;
    if (!(vertical ? beam.vertical : beam.horizontal)) continue;
    // A beam that overlaps the area counts with its whole extent, which may reach beyond it.
    const zqSegm extent = yProjection ? beam.rect.YProj() : beam.rect.XProj();
    int16_t status = zqStatusOK;
    if (histogram != nullptr) status = *histogram += extent;
    if (status == zqStatusOK && set != nullptr) status = *set += extent;
    if (status != zqStatusOK) return status;
  }
  return zqStatusOK;
}
