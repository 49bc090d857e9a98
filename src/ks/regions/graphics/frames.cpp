/*
 * Finds the graphics that draw ruling lines and frames, merges what belongs together and sets its
 * kind. UtilizeOrthogLines does so for the beams, and GrabAllFramesComponents for the listed
 * frames, offering nearby elements to a FrameDrawing that settles whether they are a frame, a
 * figure or an artifact. SaveNewFramesAsPageFrames goes the other way and adds a ring to the list
 * for frame elements that no listed frame overlaps. Elements merged or enlarged on the way are
 * reported to the element index, so that later beams and frames find them at their new extent.
 */
#include "ks/regions/graphics/frames.h"

#include <cstdlib>

#include "engine/ks.h"
#include "ks/cleanup/ruling_lines/beam.h"
#include "ks/common/geometry.h"
#include "ks/common/payloads.h"
#include "ks/regions/graphics/elements.h"
#include "ks/regions/graphics/frame_figures.h"
#include "ks/regions/graphics/shapes.h"
#include "ks/regions/graphics/text_relation.h"
#include "run/keeper_names.h"

namespace {

constexpr int32_t kNoKind = 0;
constexpr int32_t kRectsOfARing = 4;

bool HoldsWholeLinesOnly(const zqGraphicElem& element) {
  // At least one line must be involved, so an element without text answers no.
  return element.crossedLineCount + element.enclosedLineCount != 0 && element.partlyCoveredLineCount <= 0;
}

// --- Ruling lines

/// What the graphics are that draw a ruling line; nothing special for a plain one.
int32_t KindDrawnBy(const zqRegionPage& page, const zqBeam& beam) {
  // An enabled beam is special only as part of a barcode or as decoration of text; a plain one
  // leaves its elements as they are.
  if (!beam.disabled) {
    if (beam.type == zqBeamBarcodeVert || beam.type == zqBeamBarcodeHorz) return zqGrFigure;
    return beam.DecoratesText() ? zqGrBox : kNoKind;
  }
  if (beam.finderWord != zqBeamTouched || page.maxLineSize <= 0 || beam.type != zqBeamRuling)
    return zqGrArtifact;
  // A short stroke that meets others belongs to a small drawing.
  return LongerSide(beam.rect) < 2 * (int64_t{page.avgLineSize} + page.maxLineSize) ? zqGrFigure : kNoKind;
}

// --- Frames

/// A frame round much of the page, or round much text, is no content.
bool ReevaluateGrFrame(zqRegionPage& page, const zqComplex& frame) {
  constexpr int32_t kMuchText = 5, kSomeText = 3;  // lines
  const zqRect& bounds = frame.BoundRect();
  const int64_t pageArea = AreaOf(page.cso->m_visRect);
  // An eighth of the page is enough by itself. Below that, five lines are needed, or three if the
  // frame takes at least a sixteenth.
  if (AreaOf(bounds) >= pageArea / 8) return true;
  const int32_t lines = CountLinesInRect(page, bounds, 0);
  return lines >= kMuchText || (lines >= kSomeText && AreaOf(bounds) >= pageArea / 16);
}

/// Gathers the elements that draw one frame.
class FrameDrawing {
 public:
  FrameDrawing(zqRegionPage& page, const zqComplex& frame)
      : m_page(page), m_frame(frame), m_bounds(frame.BoundRect()), m_rectCount(frame.GetNumberOfEntries()) {
    if (m_rectCount != kRectsOfARing) return;
    int32_t thickness = 0;
    for (const zqRect& side : frame) thickness = std::max(thickness, ShorterSide(side));
    // The ring must be thin both for its size and for the text. With a shorter side of 1280 the
    // thickness must be below 10, and also below half the smallest line size. Otherwise the
    // hairline interior stays unset and the tests that use it are skipped.
    if (thickness < ShorterSide(m_bounds) / 128 && thickness < page.minLineSize / 2)
      m_insideHairline = Inflated(m_bounds, -thickness);
  }

  void Offer(zqGraphicElem& element) {
    constexpr int32_t kInside = 99;  // percent
    if (!m_bounds.Contains(element.rect, kInside)) return;
    // A rectangle without a stroke is only noted as a box and never merged into the frame here;
    // Finish weighs the boxes together.
    if (!IsStroked(element.cso) && element.csoType == zqTypeRect) {
      NoteFilledBox(element.cso->m_visRect);
    } else if (DrawsFrame(element)) {
      m_element == nullptr ? Begin(element) : Add(element);
    }
  }

  /// Answers the element that stands for the frame, if there is one.
  zqGraphicElem* Finish() {
    constexpr int32_t kManyBoxes = 32, kManyStrokes = 8;
    const auto boxArea = static_cast<int64_t>(m_boxes.Area());
    const int64_t area = AreaOf(m_bounds);
    if (m_element == nullptr) {
      // Nothing draws the ring, but boxes fill it: a mosaic.
      if (m_boxCount > kManyBoxes && boxArea > area / 2)
        ConvertAllGraphicsInsideToFigure(m_page, m_bounds, m_element);
      return m_element;
    }
    // A thin ring round all the text of the page is never turned into a figure here, however much
    // of it is filled.
    const bool pageBorder = m_insideHairline.IsValid() && m_insideHairline.Contains(m_page.textRect, 100);
    const int32_t strokes = m_element->componentCount;
    // A plain ring of four sides is no chart. Other shapes are one with more than 8 strokes, or
    // with 3 strokes and boxes over a quarter of the area.
    const bool chart =
        m_rectCount != kRectsOfARing && (strokes > kManyStrokes || (strokes >= 3 && boxArea >= area / 4));
    const bool filled = 10 * boxArea >= 8 * area;
    // One tint that fills the frame of a heading is its ground; several, or one without text, are a drawing.
    const bool tinted = filled && m_boxCount == 1 && CountLinesInRect(m_page, m_bounds, 0) > 0;
    if (!pageBorder && !tinted && (filled || chart)) m_element->grType = zqGrFigure;
    // Reached only by what is still a frame; a figure found here or in Add keeps its kind.
    if (m_element->grType == zqGrFrame && ReevaluateGrFrame(m_page, m_frame)) {
      // The origin lets later code recognise this artifact as a large frame, as IsLargeFrame does.
      m_element->figureOrigin = zqFigLargeFrame;
      m_element->grType = zqGrArtifact;
    }
    return m_element;
  }

 private:
  void NoteFilledBox(const zqRect& box) {
    zqRect inside;
    // Only the part within the frame counts, so a box that sticks out cannot inflate the filled
    // area.
    if (!zqRect::Intersection(box, m_bounds, inside)) return;
    Succeeded(m_page, m_boxes += inside);
    ++m_boxCount;
  }

  bool DrawsFrame(const zqGraphicElem& element) const {
    constexpr int32_t kOnFrame = 90;  // percent
    // A shape without a stroke is a side of the frame only if all of it lies on the ring.
    if (!IsStroked(element.cso)) return m_frame.Contains(*element.cso->GetComplex(zqPathVisible), 100);
    if (IsFilled(element.cso) || m_rectCount == 1) return false;
    // A stroked rectangle is compared by the ring its pen leaves, at least one unit wide. A
    // rectangle from 0 to 100 with a pen of 2 has its hole from 2 to 98, and 90 percent of that
    // ring must lie on the frame.
    const zqRect hole = Inflated(element.rect, -std::max(1, PenWidth(element.cso)));
    if (!hole.IsValid()) return false;
    zqComplex ring;
    ring.Set(element.rect);
    ring -= hole;
    return !ring.IsEmpty() && m_frame.Contains(ring, kOnFrame);
  }

  /// The element keeps the ring as its outline: as a rectangle it would swallow the text inside.
  void Begin(zqGraphicElem& element) {
    m_element = &element;
    element.grType = zqGrFrame;
    zqComplex outline = m_frame;
    if (element.outline.GetComplex().IsEmpty()) {
      const zqComplex& own = *element.GetLocationPtr();
      // What the element draws beyond the frame is added, or the outline would lose it.
      if (!m_bounds.Contains(own.BoundRect(), 100)) Succeeded(m_page, outline += own);
    }
    element.outline.GetComplex() = std::move(outline);
    element.rect.Enclose(m_bounds);
  }

  void Add(zqGraphicElem& element) {
    constexpr int32_t kInside = 90;  // percent
    // Something drawn almost wholly within a hairline ring is content, which makes the whole a
    // figure. The merge comes first, so a failed one leaves the kind alone.
    if (MergeGrElems(m_page, element, *m_element) == zqStatusOK && m_insideHairline.IsValid() &&
        m_insideHairline.Contains(element.rect, kInside))
      m_element->grType = zqGrFigure;
  }

  zqRegionPage& m_page;
  const zqComplex& m_frame;
  const zqRect m_bounds;
  const int32_t m_rectCount;
  zqRect m_insideHairline;  ///< unset unless the frame is a thin ring
  zqComplex m_boxes;        ///< filled rectangles in the frame
  int32_t m_boxCount = 0;
  zqGraphicElem* m_element = nullptr;
};

}  // namespace

zqGraphicElem* ProcessUncoveredFrameBeam(zqRegionPage& page, const zqRect& rect, int32_t grType,
                                         zqElemIndex* index) {
  zqGraphicElem* first = nullptr;
  const auto offer = [&](zqGraphicElem& element) {
    // Only elements wholly inside the rectangle are taken; the first of them receives the others
    // and then the given kind. Without an index all principal elements are looked through.
    if (!rect.Contains(element.rect, 100)) return;
    if (first == nullptr) first = &element;
    MergeGrElems(page, element, *first);
  };
  if (index != nullptr) {
    for (zqGraphicElem* element : index->Near(rect)) offer(*element);
  } else {
    for (zqGraphicElem& element : Principals(page)) offer(element);
  }
  if (first == nullptr) return nullptr;
  first->grType = grType;
  if (index != nullptr) index->Grown(*first);
  return first;
}

void UtilizeOrthogLines(zqRegionPage& page) {
  constexpr int32_t kDecorated = 80;  // percent of the line
  if (page.graphicList->GetCount() == 0) return;
  zqElemIndex index(page);
  for (const zqBeam& beam : BeamsOf(page.rulingLines.get())) {
    const int32_t kind = KindDrawnBy(page, beam);
    if (kind == kNoKind) continue;
    zqGraphicElem* element = ProcessUncoveredFrameBeam(page, beam.rect, kind, &index);
    // Only decoration under or over text is linked with lines. The search uses the extra
    // rectangle, not that of the beam itself, and a line must lie in it to 80 percent.
    if (element == nullptr || (beam.type != zqBeamUnderText && beam.type != zqBeamOverText)) continue;
    for (int32_t i : LinesNear(page, beam.extraRect)) {
      zqTxtLn& line = page.lines[static_cast<size_t>(i)];
      if (beam.extraRect.Contains(line.CombinedFrame(), kDecorated)) line.frameElem = element;
    }
  }
}

int16_t GrabAllFramesComponents(zqRegionPage& page) {
  if (page.frameList == nullptr || page.frameList->GetCount() == 0) return page.status;
  zqElemIndex index(page);
  for (const zqListElement* e = page.frameList->Head(); e != nullptr && page.status == zqStatusOK;
       e = e->Next()) {
    const zqComplex& frame = PayloadOf<zqComplex>(e);
    if (frame.IsEmpty()) continue;
    FrameDrawing drawing(page, frame);
    for (zqGraphicElem* element : index.Near(frame.BoundRect())) drawing.Offer(*element);
    // The element now extends over the bounds of the frame, so the index must learn of it before
    // the next frame is looked at.
    if (const zqGraphicElem* made = drawing.Finish()) index.Grown(*made);
  }
  return page.status;
}

bool IrregularFrameDetected(const zqRegionPage& page, const zqGraphicElem& element) {
  constexpr int32_t kWhite = 255;  // gray
  uint8_t stroke, fill, paper;
  if (element.componentCount != 1 || !HoldsWholeLinesOnly(element) || !element.stroked ||
      !element.cso->m_strokeColor.GetGray(stroke))
    return false;
  if (element.filled) {
    // The stroke must stand out from the fill and from the page.
    if (!page.cso->m_fillColor.GetGray(paper)) paper = kWhite;
    // The needed contrast is the distance of the light threshold from white: with 200 it is 55, so
    // a stroke of 0 on a fill of 40 does not stand out.
    const int32_t contrast = kWhite - page.lightThreshold;
    if (!element.cso->m_fillColor.GetGray(fill) || std::abs(stroke - fill) < contrast ||
        std::abs(stroke - paper) < contrast)
      return false;
  }
  return element.crossedLineArea >= AreaOf(page.textRect) / 128;
}

int16_t SaveNewFramesAsPageFrames(zqRegionPage& page) {
  // Holds the frames listed on entry; rings added below are not compared with later elements.
  std::vector<zqRect> known;
  for (const zqComplex& frame : PayloadsOf<zqComplex>(page.frameList)) known.push_back(frame.BoundRect());

  for (const zqGraphicElem& element : Principals(page)) {
    if (element.grType != zqGrFrame || !HoldsWholeLinesOnly(element) ||
        PenWidth(element.cso) > std::max(0, page.minLineSize) ||
        std::ranges::any_of(known, [&](const zqRect& frame) { return RectsOverlap(frame, element.rect); }))
      continue;
    auto ring = std::make_unique<zqComplex>();
    ring->Set(element.rect);
    // The ring is half the smallest line size plus one wide, so 10 gives 6, and even 0 still
    // leaves a ring of 1. An element too small for a hole is stored as a solid rectangle.
    const zqRect hole = Inflated(element.rect, -(page.minLineSize / 2 + 1));
    if (hole.IsValid() && !Succeeded(page, *ring -= hole)) break;
    // The keeper owns the list, as it does when "Find Frames" has made it.
    if (page.frameList == nullptr &&
        !zqKS::NewGlobalKeeperList(zqKeeperPage, kFrameListKeeper, page.frameList))
      return page.status = zqStatusNoMemory;
    if (!page.frameList->Append(0, nullptr, ring.release(), zqOwned)) return page.status = zqStatusNoMemory;
  }
  return page.status;
}
