// Steps that find nothing so far.
#include "ks/regions/graphics/collecting.h"
#include "ks/regions/graphics/figure_merging.h"
#include "ks/regions/graphics/frame_figures.h"
#include "ks/regions/graphics/frames.h"
#include "ks/regions/graphics/graphic_element.h"
#include "ks/regions/graphics/predefined_figures.h"
#include "ks/regions/graphics/ruling_lines.h"
#include "ks/regions/graphics/sparse_figures.h"
#include "ks/regions/graphics/stage/artifacts.h"
#include "ks/regions/graphics/stage/graphics_stage.h"

// Zero matches no bit of zqGrType, not even zqGrUnknown, which is 1. A caller that tests for a
// line or an arrow therefore finds neither.
int32_t GraphLineAbsSizeTest(const zqRegionPage& page, const zqRect& rect) { return {}; }
int32_t GraphLinePreTest(const zqRegionPage& page, zqGraphicElem& element) { return {}; }
// The set is not cleared, so what the caller had in it is still there afterwards.
int16_t OrthogLinesProjSegms(zqRegionPage& page, bool vertical, bool yProj, const zqRect& rect,
                             OneDSet& set) {
  // Handing back the page's status lets an earlier failure travel on to the caller, while a good
  // status stays good.
  return page.status;
}
bool RegionHeldTogetherByOrthogLines(zqRegionPage& page, zqRegCandidate& candidate) { return {}; }
int32_t CountGraphicBeams(const zqRegionPage& page) { return {}; }
// Zero means that no line was disabled; the ruling lines stay in force for later steps.
int32_t DisableFrameOrthLines(zqRegionPage& page, const zqGraphicElem& frame, const zqGraphicElem& image,
                              bool rolesKnown) {
  return {};
}
int16_t CollectAllGraphics(zqRegionPage& page) { return page.status; }
// Nothing is written through out. The caller's pointer keeps its value, so it must be set before
// the call.
int16_t MakeGraphicElem(zqRegionPage& page, zqCSO& object, zqGraphicElem** out) { return page.status; }
// The element is passed by value and dies with the call, since the list does not take it. A plain
// pointer to it must not be used afterwards.
int16_t AddGraphicsToList(zqRegionPage& page, zqList* list, std::unique_ptr<zqGraphicElem> element) {
  return page.status;
}
void ClassifyGraphics(zqRegionPage& page, int32_t grTypes) {}
void UtilizeOrthogLines(zqRegionPage& page) {}
zqGraphicElem* ProcessUncoveredFrameBeam(zqRegionPage& page, const zqRect& rect, int32_t grType) {
  return {};
}
int16_t GrabAllFramesComponents(zqRegionPage& page) { return page.status; }
bool IrregularFrameDetected(const zqRegionPage& page, const zqGraphicElem& element) { return {}; }
int16_t SaveNewFramesAsPageFrames(zqRegionPage& page) { return page.status; }
int16_t ProcessFramesAroundImages(zqRegionPage& page) { return page.status; }
int16_t ReclassifyEnclosedFrames(zqRegionPage& page) { return page.status; }
// Both counts are set even though the answer is false, so the caller may read them without setting
// them first.
bool EvalGraphicsInsideFrame(zqRegionPage& page, const zqComplex& frame, int32_t& linesInside,
                             int32_t& linesOnRing) {
  linesInside = {};
  linesOnRing = {};
  return {};
}
// The caller's pointer is overwritten with null. An element that it held before the call has to be
// remembered elsewhere.
int16_t ConvertFrameIntoFigure(zqRegionPage& page, const zqComplex& frame, zqGraphicElem*& figure) {
  figure = {};
  return page.status;
}
int16_t ConvertAllGraphicsInsideToFigure(zqRegionPage& page, const zqRect& rect, zqGraphicElem*& figure) {
  figure = {};
  return page.status;
}
// The count is set, not added to: a caller that sums over several calls needs a total of its own.
int16_t ConvertDenseIrregularStructsToFigures(zqRegionPage& page, int32_t& count) {
  count = {};
  return page.status;
}
zqFrameText EvaluateTextInsideFrame(const zqRegionPage& page, const zqRect& rect) { return {}; }
bool IrregularTextInsideFrame(const zqRegionPage& page, const zqRect& rect, int32_t& count) {
  count = {};
  return {};
}
int16_t ProcessPredefinedFigures(zqRegionPage& page, int32_t& count) {
  count = {};
  return page.status;
}
// With merged false, a caller that repeats for as long as something was merged stops after one
// pass.
int16_t MergeFigures(zqRegionPage& page, int32_t grTypes, bool tight, bool& merged, int32_t& lineCount) {
  merged = {};
  lineCount = {};
  return page.status;
}
int16_t DoFigureMerging(zqRegionPage& page, zqGraphicElem& from, zqGraphicElem& into, int32_t& lineCount) {
  lineCount = {};
  return page.status;
}
bool RealCaptionAttached(const zqGraphicElem& figure) { return {}; }
int16_t DetectSparseFigures(zqRegionPage& page, int32_t& count, bool inRegions) {
  count = {};
  return page.status;
}
int16_t ProcessGraphics(zqRegionPage& page) { return page.status; }
int16_t UpdateFigureLocations(zqRegionPage& page) { return page.status; }
// The status tells only of failure; whether outlines were altered is told by changed, which is
// false here.
int16_t StraightenFiguresOutline(zqRegionPage& page, bool& changed) {
  changed = {};
  return page.status;
}
int16_t FilterOutArtifacts(zqRegionPage& page) { return page.status; }
int32_t MarkApparentArtifacts(zqRegionPage& page) { return {}; }
int16_t ConvertToArtifacts(zqRegionPage& page) { return page.status; }
int16_t MoveElemsIntoArtifact(zqRegionPage& page, const std::vector<zqGraphicElem*>& elements,
                              zqArtType kind) {
  return page.status;
}
// The place in the list stays where it was, whatever remove says. A loop that walks by it has to
// step on by itself.
int16_t ConvertGrElemWithComponentsIntoArtifact(zqRegionPage& page, zqArtType kind, zqListElement*& place,
                                                bool remove) {
  return page.status;
}
int32_t MarkAnnotFrames(zqRegionPage& page) { return {}; }
