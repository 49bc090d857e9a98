/*
 * Decides whether a frame or a ruled structure holds a drawing or text, and turns the drawings
 * into figures. The evaluating functions sort the graphics inside into a Census and weigh their
 * numbers and areas against the text lines. Conversion runs through MergeAllInside, which gathers
 * the contained elements into the first of them and refuses where running text is found. A frame
 * or table prototype leaves its list only after a figure has been made from it. A null figure with
 * an OK page status therefore means that nothing was convertible and the entry stays.
 */
#include "ks/regions/graphics/frame_figures.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <utility>
#include <vector>

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/object_kinds.h"
#include "ks/common/payloads.h"
#include "ks/regions/candidates.h"
#include "ks/regions/cuts/measures.h"
#include "ks/regions/figures/figure_outline.h"
#include "ks/regions/graphics/elements.h"
#include "ks/regions/graphics/ruling_lines.h"
#include "ks/regions/graphics/shapes.h"
#include "ks/regions/graphics/text_relation.h"
#include "ks/regions/running_text.h"
#include "ks/tables/grid/prototype.h"
#include "ks/tables/ruled/steps.h"

namespace {

/// The graphics in a frame or a ruled structure, by kind.
struct Census {
  static bool Reaches(const zqGraphicElem& element, const zqRect& area) {
    constexpr int32_t kSpeck = 4;  // square units
    // An overlap of 2 by 2 units is still ignored; it takes more than 4 square units.
    return element.rect.CommonArea(area) > kSpeck;
  }

  // The first matching branch takes the element, so a rule across the frame counts as a line even
  // if it is also a figure. Lines, figures, images and text boxes count as one each, while strokes
  // and artifacts count by their components.
  void Add(const zqGraphicElem& element, const zqRect& frame) {
    ++all;
    const int64_t area = AreaOf(element.rect);
    if (element.IsLine() || PartsFrame(element, frame)) {
      ++lines;
    } else if (element.IsGrFigure()) {
      ++figures, figureArea += area;
    } else if (element.grType == zqGrImage) {
      ++images, pictureArea += area;
    } else if (element.grType == zqGrTextBox) {
      ++tints, textBoxArea += area;
    } else if (element.grType == zqGrOther) {
      strokes += element.componentCount;
    } else if (element.IsArtifact()) {
      tints += element.componentCount;
    }
  }
  // Tints are left out, because backgrounds also occur behind plain text.
  int32_t Graphics() const { return lines + strokes + images + figures; }
  bool IsStronglyGraphic() const {
    constexpr int32_t kMany = 64, kSome = 8, kDozens = 32;
    // Strokes alone do not suffice: 70 strokes and 5 lines make 75 graphics, but only 5 besides
    // the strokes. With more than 32 tints, though, more than 32 graphics are enough.
    return (Graphics() > kMany && Graphics() - strokes > kSome) || (Graphics() > kDozens && tints > kDozens);
  }

  int32_t all = 0;
  int32_t lines = 0;
  int32_t strokes = 0;  ///< the parts of graphics of no special kind
  int32_t images = 0;
  int32_t figures = 0;
  int32_t tints = 0;  ///< text boxes, and the parts of artifacts
  int64_t pictureArea = 0;
  int64_t figureArea = 0;
  int64_t textBoxArea = 0;
};

/// Less than half as wide as the text, along its lines.
bool IsNarrow(const zqRegionPage& page, const zqRect& rect) {
  // Without a known reading direction there is no column width to compare, and the answer is no.
  if (!IsQuarterTurn(page.pageOrientation) || !rect.IsValid()) return false;
  const zqAxes axes = AxesOf(page.pageOrientation);
  return axes.ColumnSize(rect) < axes.ColumnSize(page.textRect) / 2;
}

bool IsPageBorder(const zqRegionPage& page, const zqComplex& frame, const zqRect& interior) {
  constexpr int32_t kMostOfPage = 74, kThinRing = 2, kMostOfText = 90;  // percent
  const int64_t pageArea = AreaOf(page.pageRect);
  // All three must hold: the interior takes most of the page, the ring itself covers hardly any of
  // it, and nearly all text is inside. A thick ring or one that leaves text outside is judged like
  // other frames.
  return SafePercentCalc(AreaOf(interior), pageArea) > kMostOfPage &&
         SafePercentCalc(static_cast<int64_t>(frame.Area()), pageArea) <= kThinRing &&
         SafePercentCalc(static_cast<int64_t>(interior.CommonArea(page.textRect)), AreaOf(page.textRect)) >
             kMostOfText;
}

bool IsLargeFrame(const zqGraphicElem& element) {
  return element.IsArtifact() && element.figureOrigin == zqFigLargeFrame;
}

/// No text stands beside it.
bool SpansText(const zqRegionPage& page, const zqGraphicElem& frame) {
  if (!IsQuarterTurn(page.pageOrientation)) return false;
  const bool horizontal = CountsAsLevel(page.pageOrientation);
  return segm::Covers(ExtentAlong(frame.FreeSpace(), horizontal), ExtentAlong(page.textRect, horizontal));
}

/// What was taken for the frame may reach into it. Answers whether that is a drawing; its pictures are
/// counted.
bool FrameItselfIsDrawing(const zqGraphicElem& frame, const zqRect& interior, Census& census) {
  constexpr int32_t kFewPaths = 7;
  // Starts with the rules already counted inside, so that a grid of rules weighs against a
  // drawing.
  int32_t paths = 0, lines = census.lines;
  const auto count = [&](const zqGraphicElem& part) {
    const zqComplex& shape = *part.cso->GetComplex(zqPathVisible);
    // Parts that stay on the ring are skipped; only what reaches into the interior says something
    // about the content.
    if (shape.IsEmpty() || interior.MinOverlap(shape.BoundRect()) <= 1) return;
    paths += part.cso->IsOfType(zqAnyPath);
    lines += part.cso->IsOfType(zqAnyRule);
    // Changes the census whatever the answer is, so PicturesPrevail must be asked after this
    // function.
    if (part.cso->IsOfType(zqTypeImage))
      census.pictureArea += static_cast<int64_t>(part.rect.CommonArea(interior));
  };
  count(frame);
  for (const zqGraphicElem* component : frame.components) count(*component);
  // Eight paths against three rules make a drawing; ten against twelve do not, nor do seven paths
  // alone.
  return paths > kFewPaths && paths > lines;
}

/// Whether short rules of one length lead away from a side of the frame, as the marks of an axis do. Then it
/// goes round a chart, be there only a few points in it.
bool HasMarksOfAxis(const zqRegionPage& page, const zqRect& frame) {
  constexpr int kFewest = 3;
  constexpr int32_t kRounding = 8;  // units
  constexpr int32_t kWhole = 80;    // percent
  constexpr int32_t kShort = 8;     // times in the frame
  std::vector<const zqCSO*> parts;
  for (const zqGraphicElem& element : Principals(page)) {
    if (!RectsOverlap(Inflated(frame, kRounding), element.rect)) continue;
    parts.push_back(element.cso);
    // Components are looked at one by one, since marks merged into another element no longer have
    // a rectangle of their own there.
    for (const zqGraphicElem* component : element.components) parts.push_back(component->cso);
  }
  // The marks may have been taken for a part of the frame.
  const auto isBox = [&](const zqCSO* part) {
    // A part inside the frame that covers at least 80 percent of it is taken as the real box. The
    // marks are then measured from its sides and not from the outer frame, which may include them.
    return frame.Contains(part->m_visRect, 100) && part->m_visRect.Contains(frame, kWhole);
  };
  const auto drawn = std::ranges::find_if(parts, isBox);
  const zqRect box = drawn == parts.end() ? frame : (*drawn)->m_visRect;
  std::map<std::pair<bool, int32_t>, int> marks;  // by their direction and length
  // The predicate counts as it goes and stops at the third mark of equal direction and length.
  // Lengths 5, 5 and 5 below the box answer yes at the third; 5, 5 and 6 do not.
  return std::ranges::any_of(parts, [&](const zqCSO* part) {
    const zqRect& place = part->m_visRect;
    // Marks are sought at the bottom and the left side in page coordinates, starting within 8
    // units of the box and standing at right angles to that side.
    const bool isBelow = std::abs(place.top - box.bottom) <= kRounding &&
                         segm::Covers(box.XProj(), place.XProj()) && place.Height() > place.Width();
    const bool isBeside = std::abs(place.right - box.left) <= kRounding &&
                          segm::Covers(box.YProj(), place.YProj()) && place.Width() > place.Height();
    // The increment must stay last in the chain, so that only parts that passed the other tests
    // are counted. A mark of 5 needs a box with a shorter side above 40.
    return part->IsOfType(zqAnyRule) && (isBelow || isBeside) &&
           kShort * LongerSide(place) < ShorterSide(box) && ++marks[{isBelow, LongerSide(place)}] == kFewest;
  });
}

/// Whether the figures and pictures in a frame outweigh its text.
bool PicturesPrevail(const Census& census, int64_t interiorArea, int32_t linesInside, int32_t linesOnRing) {
  constexpr int32_t kLabels = 32, kShortCaption = 3, kLongCaption = 7;  // lines
  constexpr int32_t kManyGraphics = 80, kManyStrokes = 72;
  // With a figure present, few lines are enough. Among more than 32 lines it takes many graphics,
  // or pictures and figures over a sixteenth of the interior.
  if (census.figures > 0 && (linesInside <= kLabels || census.all > kManyGraphics ||
                             census.figures + census.strokes > kManyStrokes ||
                             census.pictureArea + census.figureArea >= interiorArea / 16))
    return true;
  if (census.pictureArea == 0) return false;
  // The more lines inside, the larger the pictures must be. In an interior of 4800, an area of 600
  // is enough with up to 3 lines, but 1600 is needed with up to 7. More than two lines on the ring
  // settle it for any picture.
  return linesOnRing > 2 || (linesInside <= kShortCaption && census.pictureArea >= interiorArea / 8) ||
         (linesInside <= kLongCaption && census.pictureArea >= interiorArea / 3);
}

/// The same question for a ruled structure, whose own lines say nothing.
bool EvalGraphicsInsideTable(const zqRegionPage& page, const zqTblPrototype& table) {
  zqRect inside;
  table.GetTableRect(nullptr, &inside);
  Census census;
  for (const zqGraphicElem& element : Principals(page)) {
    // Elements that are lines are left out, yet other elements made of rules may still be counted
    // as lines by Add.
    if (!element.IsLine() && Census::Reaches(element, inside)) census.Add(element, inside);
  }
  const int64_t area = AreaOf(inside);
  if (census.pictureArea + census.figureArea + census.textBoxArea > area / 4 && IsNarrow(page, inside))
    return true;
  return census.IsStronglyGraphic() || census.figures > 0 ||
         (census.pictureArea != 0 && census.pictureArea >= area / 8);
}

}  // namespace

bool PartsFrame(const zqGraphicElem& element, const zqRect& frame) {
  constexpr int32_t kAcross = 90;  // percent
  // An element without components passes the check of its parts, so a single rule qualifies by
  // itself.
  const auto isRule = [](const zqGraphicElem* part) { return (part->csoType & zqAnyRule) != 0; };
  const auto crosses = [](const zqSegm& rule, const zqSegm& room) {
    // In a room of 200 the rule must share at least 180: 100 * 180 >= 90 * 200.
    return 100 * segm::WideLength(segm::Common(rule, room)) >= kAcross * segm::WideLength(room);
  };
  return isRule(&element) && std::ranges::all_of(element.components, isRule) &&
         (crosses(element.rect.XProj(), frame.XProj()) || crosses(element.rect.YProj(), frame.YProj()));
}

zqGraphicElem* MergeAllInside(zqRegionPage& page, const zqRect& rect, bool rectIsOutline, int32_t& merged,
                              zqRect& bounds) {
  merged = 0;
  bounds = zqRect();
  // The bounds are collected before anything is changed, so a refusal because of running text
  // leaves the elements as they were. Bullets count towards these bounds although they are not
  // merged.
  for (const zqGraphicElem& element : Principals(page)) {
    if (rect.Contains(element.rect, 100)) bounds.Enclose(element.rect);
  }
  if (CountRunningRows(page, bounds) > 0) return nullptr;
  int32_t beamsLeft = CountGraphicBeams(page);
  zqGraphicElem* figure = nullptr;
  for (zqGraphicElem& element : Principals(page)) {
    if (!rect.Contains(element.rect, 100)) continue;
    if (element.grType == zqGrBullet) continue;
    if (figure == nullptr) {
      // The first element found becomes the figure and keeps its identity; the others are merged
      // into it. With four elements, merged ends at 3. If there are only bullets, the answer is
      // null.
      figure = &element;
      figure->grType = zqGrFigure;
      figure->SetOutlineRect(rectIsOutline ? rect : element.rect);
      continue;
    }
    // Beams belonging to the element are disabled before it is merged. The counter ends this work
    // once all beams are used up.
    if (beamsLeft > 0) beamsLeft -= DisableFrameOrthLines(page, element, *figure, false);
    if (MergeGrElems(page, element, *figure) != zqStatusOK) return nullptr;
    ++merged;
  }
  return figure;
}

int16_t ConvertAllGraphicsInsideToFigure(zqRegionPage& page, const zqRect& rect, zqGraphicElem*& figure) {
  int32_t merged;
  zqRect bounds;
  // An invalid rectangle counts as one with nothing in it.
  figure = rect.IsValid() ? MergeAllInside(page, rect, true, merged, bounds) : nullptr;
  if (figure != nullptr) figure->figureOrigin = zqFigFromFrame;
  return page.status;
}

int16_t ConvertFrameIntoFigure(zqRegionPage& page, const zqComplex& frame, zqGraphicElem*& figure) {
  return ConvertAllGraphicsInsideToFigure(page, frame.BoundRect(), figure);
}

int16_t ReclassifyEnclosedFrames(zqRegionPage& page) {
  if (page.frameList == nullptr) return page.status;
  const auto isEnclosed = [&](const zqRect& rect) {
    for (const zqComplex& frame : PayloadsOf<zqComplex>(page.frameList)) {
      // The inequality keeps a frame from enclosing itself, and equal frames from enclosing each
      // other.
      if (frame.BoundRect() != rect && frame.BoundRect().Contains(rect, 100)) return true;
    }
    return false;
  };
  zqElemIndex index(page);
  for (zqListElement *e = page.frameList->Head(), *next; e != nullptr; e = next) {
    // Taken before the element may be deleted below.
    next = e->Next();
    const zqRect rect = PayloadOf<zqComplex>(e).BoundRect();
    const auto drawsIt = [&](const zqGraphicElem& x) {
      return x.grType == zqGrFrame && rect.Contains(x.rect, 100);
    };
    if (!index.AnyNear(rect, drawsIt) || !isEnclosed(rect)) continue;
    zqGraphicElem* figure;
    if (ConvertAllGraphicsInsideToFigure(page, rect, figure) != zqStatusOK) break;
    // A converted frame no longer counts as an enclosing one. With three nested frames the
    // innermost is still found inside the outermost after the middle one has gone.
    if (figure != nullptr) page.frameList->Delete(e);
  }
  return page.status;
}

// The verdicts come in a fixed order: page borders and page backgrounds are refused, pictures
// beside text accepted, frames of much text refused, and only then do the signs of a drawing
// count. On the early refusals, up to the page border, the two line counts are not written.
bool EvalGraphicsInsideFrame(zqRegionPage& page, const zqComplex& frame, int32_t& linesInside,
                             int32_t& linesOnRing) {
  constexpr int32_t kInside = 90, kOnRing = 60, kMostOfPage = 80;  // percent
  constexpr int32_t kFewLines = 8;
  constexpr int32_t kMostGraphics = 62, kMostTints = 31;  // in a frame of text
  constexpr int32_t kMuchText = 64;                       // lines
  if (frame.GetNumberOfEntries() <= 1) return false;
  const zqRect outer = frame.BoundRect();
  zqComplex hole;
  hole.Set(outer);
  // Subtracting the ring from its bounding rectangle leaves the interior. A solid shape leaves
  // nothing and is no frame.
  if ((hole -= frame) != zqStatusOK || hole.IsEmpty()) return false;
  const zqRect interior = hole.BoundRect();
  if (IsPageBorder(page, frame, interior)) return false;

  linesInside = CountLinesInRect(page, interior, kInside);
  zqTxtLnSelector onRing;
  onRing.SetComplexToCheck(&frame, kOnRing);
  linesOnRing = CountSelectedTxtLines(page, onRing);

  Census census;
  const zqGraphicElem* drawing = nullptr;  // of the frame itself
  int32_t drawingCount = 0;
  for (const zqGraphicElem& element : Principals(page)) {
    // An element that fits between the interior and the outer bounds draws the frame itself, and
    // must not count as content.
    if ((element.grType == zqGrFrame || IsLargeFrame(element)) && outer.Contains(element.rect, 100) &&
        element.rect.Contains(interior, 100)) {
      drawing = &element;
      ++drawingCount;
    } else if (Census::Reaches(element, interior)) {
      census.Add(element, interior);
    }
  }

  // With two such elements the frame does not count as a large one, though the last of them is
  // still examined as a drawing.
  const bool large = drawingCount == 1 && IsLargeFrame(*drawing);
  const bool pageBackground = large && page.LineCount() > kFewLines &&
                              drawing->enclosedLineCount >= page.LineCount() - 1 &&
                              outer.Contains(page.pageRect, kMostOfPage);
  if (pageBackground) return false;
  // This must precede the check for text, which could otherwise refuse a narrow frame with many
  // labels.
  const bool pictureBesideText = !(large && SpansText(page, *drawing)) && IsNarrow(page, outer) &&
                                 census.pictureArea + census.figureArea > AreaOf(interior) / 4;
  if (pictureBesideText) return true;

  // Evaluated in a statement of its own because it adds picture area to the census. Inside the
  // final condition the sum would depend on what was evaluated before.
  const bool isDrawing = drawing != nullptr && FrameItselfIsDrawing(*drawing, interior, census);
  const bool textFrame = census.Graphics() <= kMostGraphics && census.tints <= kMostTints &&
                         linesInside - linesOnRing > kMuchText;
  if (textFrame) return false;
  return isDrawing || census.IsStronglyGraphic() || HasMarksOfAxis(page, outer) ||
         PicturesPrevail(census, AreaOf(interior), linesInside, linesOnRing);
}

int16_t ConvertDenseIrregularStructsToFigures(zqRegionPage& page, int32_t& count) {
  count = 0;
  zqList* tables = page.tablePrototypes.get();
  for (zqListElement *e = tables != nullptr ? tables->Head() : nullptr, *next; e != nullptr; e = next) {
    next = e->Next();
    const zqTblPrototype& table = PayloadOf<zqTblPrototype>(e);
    const bool form = table.confidence < table.formConfidence;
    // A structure stays a table unless it is more likely a form, has its boxes apart, or is
    // dominated by graphics.
    if (!form && !AreBoxesApart(table, *page.cso) && !EvalGraphicsInsideTable(page, table)) continue;
    zqGraphicElem* figure;
    if (ConvertAllGraphicsInsideToFigure(page, table.outerRect, figure) != zqStatusOK) break;
    // Nothing could be converted, so the prototype stays in the list and is not counted.
    if (figure == nullptr) continue;
    if (form) {
      // The values are copied from the table before Delete, as the reference points into the list
      // element.
      figure->figureOrigin = zqFigFromRuledStructure;
      figure->formConfidence = table.formConfidence;
    }
    tables->Delete(e);
    ++count;
  }
  return page.status;
}

zqFrameText EvaluateTextInsideFrame(const zqRegionPage& page, const zqRect& rect) {
  constexpr int32_t kInside = 25;  // percent
  zqFrameText text;
  for (int32_t i : LinesNear(page, rect)) {
    const zqTxtLn& line = page.lines[static_cast<size_t>(i)];
    const zqRect& place = line.cso->m_visRect;
    // A quarter of the line inside is enough, so lines that stick out of the frame still count.
    if (!line.IsFree() || !rect.Contains(place, kInside)) continue;
    const bool known = IsQuarterTurn(page.pageOrientation) && IsQuarterTurn(line.orientation);
    // On an upright page a level line falls under same and one turned by 90 degrees under other.
    // If the page or the line has no quarter turn as its orientation, the line goes to none.
    zqFrameText::Group& group = !known                                                       ? text.none
                                : IsLevel(line.orientation) == IsLevel(page.pageOrientation) ? text.same
                                                                                             : text.other;
    ++group.count;
    group.x += place.XProj();
    group.y += place.YProj();
  }
  return text;
}

bool IrregularTextInsideFrame(const zqRegionPage& page, const zqRect& rect, int32_t& count) {
  count = 0;
  bool fillsHalf = false;
  for (int32_t i : LinesNear(page, rect)) {
    const zqTxtLn& line = page.lines[static_cast<size_t>(i)];
    const zqRect& place = line.cso->m_visRect;
    if (!line.IsFree() || !rect.Contains(place, 100)) continue;
    ++count;
    const bool horizontal = !IsSideways(line.orientation);
    fillsHalf = LengthAcross(place, horizontal) > LengthAcross(rect, horizontal) / 2;
  }
  return count == 1 && fillsHalf;
}
