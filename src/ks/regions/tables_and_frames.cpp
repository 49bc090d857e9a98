/*
 * Sorts the lines of a page into tables and frames before its columns are looked for.
 * ExtractTables turns each table object with a valid rectangle into a region candidate, counts the
 * lines that tables hold and passes the doubtful tables on. InitFrames tries for each frame a
 * figure first, then a page border, then a framed region, and only then settles how the drawing
 * relates to the text. MakeDominantTextXHist leaves out what lies in frames or doubtful tables, so
 * that only main text shapes the histogram. Failures travel in page.status or in the returned
 * status.
 */
#include "ks/regions/tables_and_frames.h"

#include <algorithm>

#include "ks/cleanup/ruling_lines/beam.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/payloads.h"
#include "ks/regions/candidates.h"
#include "ks/regions/figures/figure_tables.h"
#include "ks/regions/graphics/elements.h"
#include "ks/regions/graphics/frame_figures.h"
#include "ks/regions/graphics/frames.h"
#include "ks/regions/graphics/text_relation.h"
#include "ks/regions/region_candidate.h"
#include "ks/regions/results/hierarchy.h"
#include "ks/tables/grid/prototype.h"
#include "ks/text/listings/program_text.h"
#include "model/container.h"
#include "model/obj_iter.h"

namespace {

/// Makes a figure of a frame that holds a drawing, and tells whether it did.
bool MakeFigureOfFrame(zqRegionPage& page, const zqComplex& frame) {
  constexpr int32_t kLeastDoubt = 5, kMostDoubt = 49;  // percent
  constexpr int32_t kMuchText = 128;                   // lines
  int32_t linesInside = 0, linesOnRing = 0;
  zqGraphicElem* figure = nullptr;
  // The frame is converted only if its content passes as a drawing. False can also mean a failure,
  // so the caller has to look at page.status before it tries anything else with the frame.
  if (!EvalGraphicsInsideFrame(page, frame, linesInside, linesOnRing) ||
      !Succeeded(page, ConvertFrameIntoFigure(page, frame, figure)) || figure == nullptr)
    return false;
  // The more text it has, the more it may be something else after all.
  constexpr int32_t kLabelsAtMost = 32;  // lines
  // Lines on the ring are taken off first: 50 lines inside with 10 on the ring count as 40, which
  // is above the 32 allowed for labels and so raises doubt.
  const int32_t lines = linesInside - linesOnRing;
  if (lines > kLabelsAtMost) {
    // The two confidences add up to 100. At the most doubt they are 51 for the figure and 49 for
    // the region, so the figure still leads.
    const int32_t doubt = zqRamp(lines, {kLabelsAtMost, kLeastDoubt}, {kMuchText, kMostDoubt});
    figure->figureConfidence = 100 - doubt;
    figure->regionConfidence = doubt;
  }
  return true;
}

/// The element that draws a frame; null when there is none, or more than one.
zqGraphicElem* DrawingOf(const zqRegionPage& page, const zqComplex& frame) {
  zqGraphicElem* drawing = nullptr;
  for (zqGraphicElem& element : Principals(page)) {
    if (element.grType != zqGrFrame || !RectsOverlap(element.rect, frame.BoundRect())) continue;
    // A frame of several rectangles may have gaps within its bounds, so an element must also touch
    // the frame's own area.
    if (frame.GetNumberOfEntries() > 1 && !(frame & element.rect)) continue;
    if (drawing != nullptr) return nullptr;
    drawing = &element;
  }
  return drawing;
}

/// A frame round all text of the page says nothing about its parts.
bool IsPageFrame(const zqRegionPage& page, const zqRect& bounds) {
  // Both conditions count: the frame holds the text completely, and takes more than half of the
  // page. On a page of 600 by 800 a frame must exceed 240000 in area.
  return !page.lines.empty() && bounds.Contains(page.textRect, 100) &&
         bounds.Area() > page.pageRect.Area() / 2;
}

/// Picks the lines that lie by half in one of the rectangles.
zqTxtLnSelector LinesIn(const std::vector<zqRect>& rects) {
  // One rectangle goes through the stricter test in zqTxtLn::SelectIt, which also looks at the
  // line above its base line; several are joined, so a line may reach its 50 percent across two of
  // them. With no rectangle the selector would test no place at all and pick lines from the whole
  // page.
  zqTxtLnSelector selector;
  selector.checkMode = 50;
  if (rects.size() == 1) {
    selector.rectToCheck = rects[0];
  } else {
    for (const zqRect& rect : rects) selector.complexToCheck += rect;
  }
  return selector;
}

/// Selectors for the lines that say nothing about the page's columns.
std::vector<zqTxtLnSelector> LinesApart(const zqRegionPage& page) {
  // The share that makes a lone frame the main text is two thirds: of 60 lines, 40 in the frame
  // drop it from the list (120 >= 120), while 39 do not.
  std::vector<zqRect> frames, tables;
  for (const zqComplex& frame : PayloadsOf<zqComplex>(page.frameList)) frames.push_back(frame.BoundRect());
  for (const zqTblPrototype* table : TablePrototypesIn(page.tablePrototypes.get()))
    table->GetTableRect(&tables.emplace_back(), nullptr);
  // A single frame with most lines of the page holds its main text.
  if (frames.size() == 1 &&
      int64_t{3} * CountSelectedTxtLines(page, LinesIn(frames)) >= int64_t{2} * page.LineCount())
    frames.clear();
  std::vector<zqTxtLnSelector> apart;
  for (std::vector<zqRect>* rects : {&frames, &tables}) {
    // A lone invalid rectangle would switch the place test off and set the whole page's free lines
    // apart, so these go before the selector is made.
    std::erase_if(*rects, [](const zqRect& r) { return !r.IsValid(); });
    if (!rects->empty()) apart.push_back(LinesIn(*rects));
  }
  return apart;
}

/// Whether a frame is a box in a line that runs on far beyond it, as that round the number of a question.
bool StandsInLine(const zqRegionPage& page, const zqRect& frame) {
  constexpr int32_t kFar = 5, kMostHeights = 3;
  return std::ranges::any_of(page.lines, [&](const zqTxtLn& line) {
    const zqRect place = line.CombinedFrame();
    return RectsOverlap(place, frame) && place.Width() > kFar * frame.Width() &&
           frame.Height() < kMostHeights * place.Height();
  });
}

/// False when the frame holds no line.
bool MakeFramedRegion(zqRegionPage& page, const zqComplex& frame) {
  if (StandsInLine(page, frame.BoundRect())) return false;
  zqTxtLnSelector selector;
  selector.rectToCheck = frame.BoundRect();
  // Any overlap is enough here, though a line whose descenders alone reach into the frame is still
  // left out.
  selector.checkMode = 0;
  zqRegCandidate* made;
  if (MakeRegAndPutInList(page, page.framedList.get(), selector, &made, false) != zqStatusOK ||
      made == nullptr)
    return false;
  made->origin = zqRegFramed;
  // The region takes the whole frame as its area, not just the place of its lines.
  page.status = made->complex.Set(frame.BoundRect());
  const bool mixed = made->commonOrientation == zqOrientMixed || made->commonWritingMode == zqWriteMixed;
  // Lines that differ from the most frequent direction get that one as their frame direction,
  // which SelectIt prefers to their own. A sideways line in a mostly upright frame is thus picked
  // with the upright ones, while its own orientation stays on record. The range may hold lines of
  // others, hence the test of the number.
  for (int32_t i = made->firstLine; mixed && i >= 0 && i <= made->lastLine; ++i) {
    zqTxtLn& line = page.lines[static_cast<size_t>(i)];
    if (line.frameNumb != made->number) continue;
    if (line.orientation != made->domOrientation) line.frameOrientation = made->domOrientation;
    if (line.writingMode != made->domWritingMode) line.frameWritingMode = made->domWritingMode;
  }
  // Its rules part no columns.
  for (zqBeam& rule : BeamsOf(page.rulingLines.get())) {
    if (rule.disabled || !frame.Contains(rule.rect, 100)) continue;
    rule.disabled = true;
    ProcessUncoveredFrameBeam(page, rule.rect, zqGrArtifact);
  }
  // Figures wholly inside that merely part the frame become artifacts, so they do not stand as
  // drawings within the region.
  for (zqGraphicElem& element : Principals(page)) {
    if (element.IsGrFigure() && frame.BoundRect().Contains(element.rect, 100) &&
        PartsFrame(element, frame.BoundRect()))
      element.grType = zqGrArtifact;
  }
  return true;
}

}  // namespace

int16_t ExtractTables(zqRegionPage& page) {
  constexpr int32_t kLineInside = 10, kLeastFormConfidence = 10;  // percent
  zqObjBag_It<zqCSO> tables(*page.cso, zqTypeTable, zqTypeArtifact);
  while (zqCSO* table = tables++) {
    zqTxtLnSelector selector;
    selector.rectToCheck = table->m_visRect;
    selector.checkMode = kLineInside;
    // Lines that already belong to a table are wanted here; the default would skip them.
    selector.skipTableLines = false;
    // Without a valid rectangle the selector would not test the place, and the table would claim
    // lines all over the page.
    if (!selector.rectToCheck.IsValid()) continue;
    zqRegCandidate* candidate;
    if (MakeRegAndPutInList(page, page.tableList.get(), selector, &candidate, true) != zqStatusOK)
      return page.status;
    candidate->cso = table;
    // A note beside the table was caught by the low 10 percent limit, so it is set free again
    // before the lines are counted.
    for (zqTxtLn& line : page.lines)
      if (line.tableNumb == candidate->number && IsNoteBeside(*table, *line.cso)) line.tableNumb = -1;
    uint16_t form = 0;
    if (static_cast<zqContainer*>(table)->IsAForm(kLeastFormConfidence, &form)) candidate->formConf = form;
    MarkHeaderFooter(page, *candidate);
  }
  // One by one: tables that overlap share lines.
  page.tableLineCount = static_cast<int32_t>(std::count_if(
      page.lines.begin(), page.lines.end(), [](const zqTxtLn& line) { return line.tableNumb >= 0; }));
  if (page.lowConfTables == nullptr || page.lowConfTables->GetCount() == 0 || page.rulingLines == nullptr)
    return page.status;
  int32_t framesMade = 0, kept = 0;
  return page.status = ConvertLowConfTables(page, framesMade, kept);
}

int16_t InitFrames(zqRegionPage& page) {
  if (page.frameList == nullptr || page.frameList->GetCount() == 0) return page.status;
  Succeeded(page, ReclassifyEnclosedFrames(page));
  for (const zqListElement* e = page.frameList->Head(); e != nullptr && page.status == zqStatusOK;
       e = e->Next()) {
    const zqComplex& frame = PayloadOf<zqComplex>(e);
    // A frame that became a figure is done. After a failure the same jump leads to the loop's
    // condition, which ends the loop.
    if (MakeFigureOfFrame(page, frame) || page.status != zqStatusOK) continue;
    zqGraphicElem* drawing = DrawingOf(page, frame);
    // This needs exactly one drawing. A page border drawn by several elements, or none, goes on to
    // the next branch.
    if (drawing != nullptr && IsPageFrame(page, frame.BoundRect())) {
      drawing->grType = zqGrArtifact;
    } else if (!MakeFramedRegion(page, frame)) {
      GraphicsToTextRelation(page, drawing);
    }
  }
  return page.status;
}

bool MixedFramesExist(const zqRegionPage& page) {
  return std::ranges::any_of(zqCandidates(page.framedList.get()), [](const zqRegCandidate& framed) {
    // A candidate with a single line does not count, whatever its direction.
    return framed.lineCount > 1 &&
           (framed.commonOrientation == zqOrientMixed || framed.commonWritingMode == zqWriteMixed);
  });
}

int16_t MakeDominantTextXHist(zqRegionPage& page, const zqTxtLnSelector& selector, zqHistogram& histogram,
                              int32_t* counted, int32_t* all) {
  int32_t taken = 0, picked = 0;
  histogram.Clear();
  const std::vector<zqTxtLnSelector> apart = LinesApart(page);
  zqTxtLnSelector anyOrientation = selector;
  anyOrientation.orientation = -1;
  // The page's orientation sets the axis for all lines, so that their extents can be compared in
  // one histogram.
  const bool upright = IsLevel(page.pageOrientation);
  for (int32_t i = 0; i < page.LineCount(); ++i) {
    // Counted before the lines in frames and tables are dropped, so this number can exceed the
    // lines taken even when the orientations agree.
    if (all != nullptr) picked += SelectTextlineFromArray(page, i, anyOrientation);
    const auto picks = [&](const zqTxtLnSelector& s) { return SelectTextlineFromArray(page, i, s); };
    if (!picks(selector) || std::ranges::any_of(apart, picks)) continue;
    const zqRect frame = page.lines[static_cast<size_t>(i)].CombinedFrame();
    const int16_t status = histogram += ExtentAlong(frame, upright);
    // After a failure the histogram is only partly filled and neither count is passed out.
    if (status != zqStatusOK) return status;
    ++taken;
  }
  if (counted != nullptr) *counted = taken;
  if (all != nullptr) *all = picked;
  return zqStatusOK;
}
