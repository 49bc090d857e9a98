#include "ks/cleanup/ruling_lines/area_text.h"

#include <algorithm>

#include "foundation/complex.h"
#include "foundation/histogram.h"
#include "ks/cleanup/ruling_lines/beam.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/object_kinds.h"
#include "model/annot.h"
#include "model/obj_iter.h"
#include "model/text_line.h"
#include "model/text_run.h"
#include "run/session.h"

namespace {

constexpr uint32_t kHoldersOfLooseText = zqTypePage | zqTypeSection | zqTypeTable;

constexpr int32_t kLeastTextHeight = 24;  // units; what is lower is a leader or a dash
constexpr int32_t kLeastTolerance = 8;    // units

bool IsKidOf(const zqCSO& object, uint32_t types) {
  return object.Parent() != nullptr && object.Parent()->IsOfType(types);
}

int32_t HeightAcrossText(zqCSO& object) {
  const zqRect& rect = object.m_visRect;
  switch (object.Orientation(false)) {
    case zqOrientUpright:
    case zqOrient180:
      return rect.Height();
    case zqOrientCCW:
    case zqOrientCW:
      return rect.Width();
    default:
      return ShorterSide(rect);
  }
}

zqAreaHeights Measure(zqCSO& root, const zqRect* area, uint32_t texts, uint32_t holders) {
  zqAreaHeights heights;
  zqObjBag_It<zqCSO> objects(root, texts | zqTypeAnnot);
  while (zqCSO* object = objects++) {
    const bool widget = IsOneLineWidget(*object);
    if (!widget && !(object->IsOfType(texts) && IsKidOf(*object, holders))) continue;
    if (area != nullptr && !AreaHolds(*area, object->m_visRect)) continue;
    (widget ? heights.annots : heights.lines).Add(HeightAcrossText(*object));
  }
  return heights;
}

void CutDescenders(zqCSO& text) {
  if (text.Orientation(false) != zqOrientUpright) return;
  const int32_t baseline = text.IsOfType(zqTypeTextLine)
                               ? zqClampCoord(double{static_cast<zqTextLine&>(text).BaseLine(true)})
                               : static_cast<zqTextRun&>(text).BaseLine(true);
  zqRect& rect = text.m_visRect;
  if (baseline > rect.Center().y && baseline < rect.bottom) rect.bottom = baseline;
}

bool BeginsWithDigits(zqCSO& text) {
  zqCSO* first = text.IsOfType(zqTypeTextLine) ? text.FirstKid() : &text;
  return first != nullptr && first->HasGlyphType(zqGlyphDigit);
}

/// The room that a line of text needs between two rules.
int32_t RoomForText(const zqHeights& lines, int32_t minTol) {
  const int64_t least = std::max<int64_t>(2 * int64_t{minTol}, kLeastTextHeight);
  if (lines.smallest < least && lines.Mean() > 2 * least) return lines.Mean();
  const zqSessionData* session = zqSession::GetSessionData();
  const bool tagging = session != nullptr && session->m_process.m_mode == zqModeTag;
  return tagging && lines.largest > 0 && lines.largest < 2 * least ? lines.largest : zqClampCoord(2 * least);
}

}  // namespace

void zqHeights::Add(int32_t height) {
  ++count;
  smallest = smallest <= 0 ? height : std::min(smallest, height);
  largest = std::max(largest, height);
  sum += height;
}

bool IsOneLineWidget(const zqCSO& object) {
  if (!object.IsOfType(zqTypeAnnot)) return false;
  const auto& annot = static_cast<const zqAnnot&>(object);
  if (annot.m_kind == zqAnnotTextField) return annot.m_maxLength != zqAnnot::kMultiLine;
  return annot.m_kind == zqAnnotPushButton || annot.m_kind == zqAnnotCheckBox ||
         annot.m_kind == zqAnnotRadioButton;
}

zqAreaHeights EvalTextLines(zqCSO* root, const zqRect* area) {
  return Measure(*root, area, zqAnyText, kHoldersOfLooseText | zqTypeAnnot);
}

zqHeights EvalTextRuns(zqCSO* root) {
  zqAreaHeights heights = Measure(*root, nullptr, zqTypeTextRun, zqTypePage | zqTypeSection | zqTypeAnnot);
  heights.lines.smallest = std::max(heights.lines.smallest, heights.annots.smallest);
  return heights.lines;
}

std::vector<zqCSO*> LooseTexts(zqCSO* root) {
  std::vector<zqCSO*> loose;
  zqObjBag_It<zqCSO> texts(*root, zqAnyText);
  while (zqCSO* text = texts++) {
    if (IsKidOf(*text, kHoldersOfLooseText) && text->m_visRect.IsValid()) loose.push_back(text);
  }
  return loose;
}

int32_t EvalTextElemsInsideRect(zqCSO* root, const zqRect* area, zqHistogram* histY, zqHistogram* histX,
                                bool* horizontal, int32_t* dominant, zqComplex* complex, bool* digits,
                                bool cutDescenders) {
  if (histY != nullptr) histY->Clear();
  if (histX != nullptr) histX->Clear();
  if (complex != nullptr) complex->DeleteAllBlocks();
  if (digits != nullptr) *digits = true;

  int32_t count = 0, level = 0, upright = 0;
  for (zqCSO* text : LooseTexts(root)) {
    if (cutDescenders) CutDescenders(*text);
    const zqRect& rect = text->m_visRect;
    if (area != nullptr && !AreaHolds(*area, rect)) continue;
    ++count;
    if (histY == nullptr && histX == nullptr) continue;

    const zqOrientation orientation = text->Orientation(false);
    if (IsLevel(orientation))
      ++level;
    else if (IsSideways(orientation))
      ++upright;
    else
      continue;
    if (histY != nullptr && (*histY += rect.YProj()) != zqStatusOK) break;
    if (histX != nullptr && (*histX += rect.XProj()) != zqStatusOK) break;
    if (digits != nullptr && *digits) *digits = BeginsWithDigits(*text);
    if (complex != nullptr && (*complex += rect) != zqStatusOK) break;
  }

  if (horizontal != nullptr) *horizontal = level >= upright;
  if (dominant != nullptr) *dominant = std::max(level, upright);
  return count;
}

void PageRectWithoutMargins(zqCSO* page, zqRect& r) {
  constexpr uint32_t kContent =
      zqAnyText | zqAnyRule | zqTypeOpaque | zqTypeAnnot | zqTypeOther | zqAnyContainer;
  r = zqRect();
  if (page == nullptr || !page->IsOfType(zqTypePage)) return;
  const zqRect& paper = page->m_visRect;
  for (zqCSO* kid = page->FirstKid(); kid != nullptr; kid = kid->Next()) {
    const zqRect& rect = kid->m_visRect;
    if (kid->IsOfType(kContent) && rect.IsValid() && paper.Contains(rect, 100)) r.Enclose(rect);
  }
}

int32_t CalcParallelBeamsToleranceForTheArea(zqCSO* page, const zqList* beams, int32_t minTol,
                                             const zqRect* area) {
  if (beams == nullptr) return 0;
  const auto [lines, widgets] = EvalTextLines(page, area);
  const int32_t room = RoomForText(lines, minTol);

  int32_t lower = std::max(minTol, kLeastTolerance), upper = 0;
  if (lines.count > 0) lower = room / 2, upper = room;
  // The two sides of a widget's box are no double rule.
  if (widgets.count > 0) {
    lower = lines.count > 0 ? std::min(widgets.smallest / 8, lower) : widgets.smallest / 8;
    upper = lines.count > 0 ? std::min(widgets.smallest / 2, upper) : widgets.smallest / 2;
  }
  const int32_t* bound = upper > 0 ? &upper : nullptr;
  return std::max(zqBeam::ParallelBeamsTolerance(true, &lower, bound, beams),
                  zqBeam::ParallelBeamsTolerance(false, &lower, bound, beams));
}

bool LineIsInside(const zqRect& r, zqTextLine* line) { return r.Contains(line->m_visRect, 100); }
