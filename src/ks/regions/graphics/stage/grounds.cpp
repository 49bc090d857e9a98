#include "ks/regions/graphics/stage/steps.h"

#include <algorithm>
#include <set>
#include <vector>

#include "ks/common/object_kinds.h"
#include "ks/common/tree_tools.h"
#include "ks/regions/cuts/measures.h"
#include "ks/regions/graphics/elements.h"
#include "ks/regions/graphics/shapes.h"
#include "ks/regions/graphics/text_relation.h"
#include "ks/regions/results/figure_lines.h"
#include "model/cso.h"
#include "model/text_run.h"

namespace {

/// Whether a line passes over something drawn from one side to the other, or a rule runs through its letters.
bool Crosses(const zqTxtLn& line, const zqRect& drawn) {
  const zqAxes axes = AxesOf(line.orientation);
  const zqRect body = BodyOf(line);
  const int32_t rim = ShorterSide(body) / 4;
  const zqSegm along = Widened(axes.Column(body), -rim), across = Widened(axes.Flow(body), -rim);
  return (segm::Covers(along, axes.Column(drawn)) && segm::Covers(axes.Flow(drawn), across)) ||
         (segm::Covers(axes.Column(drawn), along) && segm::Covers(across, axes.Flow(drawn)));
}

/// Whether a line is drawn round most of the page's text on three sides or more, with room for a logo
/// perhaps. Nothing of it lies within.
bool IsFrameOfText(const zqRegionPage& page, const zqGraphicElem& element, const zqComplex& shape) {
  constexpr int32_t kRim = 3;  // lines
  const zqRect& own = element.rect;
  const int32_t rim = kRim * page.avgLineSize;
  const zqRect inner = Inflated(own, -rim);
  if (!element.cso->IsOfType(zqAnyPath) || !inner.IsValid() ||
      2 * own.CommonArea(page.textRect) < page.textRect.Area() || (shape & inner))
    return false;
  const auto isDrawn = [&](const zqRect& side) {
    const zqRect drawn = shape.Inside(side).BoundRect();
    return drawn.IsValid() && 2 * LongerSide(drawn) > LongerSide(side);
  };
  return isDrawn({own.top, inner.top, own.left, own.right}) +
             isDrawn({inner.bottom, own.bottom, own.left, own.right}) +
             isDrawn({own.top, own.bottom, own.left, inner.left}) +
             isDrawn({own.top, own.bottom, inner.right, own.right}) >=
         3;
}

constexpr int32_t kHighest = 4;  // lines, of what is flat

/// Whether something flat reaches along all of the text, from one side to the other.
bool RunsAlongText(const zqRegionPage& page, const zqRect& drawn) {
  const bool horizontal = drawn.Width() > drawn.Height();
  return ShorterSide(drawn) <= int64_t{kHighest} * page.avgLineSize &&
         segm::Covers(ExtentAlong(drawn, horizontal), ExtentAlong(page.textRect, horizontal));
}

/// The pieces of a frame that is drawn side by side round all text; none where less than three sides have
/// one. The strokes of a drawing round its only label do not keep to the sides.
std::set<const zqGraphicElem*> PiecesOfFrame(const zqRegionPage& page) {
  const zqRect& text = page.textRect;
  std::set<const zqGraphicElem*> pieces;
  zqRect frame;
  for (const zqGraphicElem& element : Principals(page)) {
    const zqRect& own = element.rect;
    if (!element.cso->IsOfType(zqAnyPath) || RectsOverlap(own, text) || !RunsAlongText(page, own)) continue;
    pieces.insert(&element);
    frame.Enclose(own);
  }
  const zqRect inner = Inflated(frame, -kHighest * page.avgLineSize);
  std::erase_if(pieces, [&](const zqGraphicElem* piece) { return RectsOverlap(piece->rect, inner); });
  std::set<int> sides;
  for (const zqGraphicElem* piece : pieces) {
    const zqRect& own = piece->rect;
    sides.insert(own.bottom < text.top ? 0 : own.top > text.bottom ? 1 : own.right < text.left ? 2 : 3);
  }
  return sides.size() < 3 ? std::set<const zqGraphicElem*>() : pieces;
}

/// Whether a drawing lies behind running text or the turned cells of a table, or round them, or is a frame
/// round all text. A picture must be behind all text, mostly covered by text, or the shadow of a title; else
/// it is one with words on it.
bool IsGround(const zqRegionPage& page, zqGraphicElem& element) {
  constexpr int32_t kMostRectsToFill = 512;
  constexpr int32_t kHeld = 90;  // percent of a line
  const auto isRunning = [](const zqTxtLn& line) {
    return (line.IsRunningText() || line.IsTurnedCell()) && line.IsFree();
  };
  const bool picture = element.cso->IsOfType(zqAnyPicture) && !IsShading(element.cso);
  if (picture && ShorterSide(element.rect) < zqUnitsPerInch && IsFilledByText(page, element.rect))
    return true;
  if (!AnyLineNear(page, element.rect, isRunning))
    return element.rect.Contains(page.textRect, 100) &&
           IsFrameOfText(page, element, *element.GetLocationPtr());
  zqComplex shape = *element.GetLocationPtr();
  if (!element.filled && IsFrameOfText(page, element, shape)) {
    shape.Set(element.rect);
  } else if (shape.GetNumberOfEntries() <= kMostRectsToFill) {
    shape.Fill(true);
  }
  zqRect text;
  bool running = false;
  for (int32_t i : LinesNear(page, element.rect)) {
    const zqTxtLn& line = page.lines[static_cast<size_t>(i)];
    if (!line.IsFree() || !line.IsTxtLine()) continue;
    const zqRect body = BodyOf(line);
    if (!(shape & body)) continue;
    text.Enclose(body);
    if (!isRunning(line)) continue;
    if (Crosses(line, element.rect) || (!picture && shape.Contains(body, kHeld))) return true;
    running = true;
  }
  return picture && running && (element.rect.Contains(page.textRect, 100) || IsGroundOf(text, element.rect));
}

/// Bands, side bars and backgrounds run off the sheet on two sides or more. A drawing keeps clear of the
/// edges, or shows values, and of a frame one side or more is seen. A slide has its ground within the sheet.
bool IsDesignOfSheet(const zqRegionPage& page, const zqGraphicElem& element) {
  constexpr int32_t kRounding = 2;
  const zqRect &own = element.rect, &sheet = page.pageRect;
  const int32_t sides = (own.left <= sheet.left + kRounding) + (own.right >= sheet.right - kRounding) +
                        (own.top <= sheet.top + kRounding) + (own.bottom >= sheet.bottom - kRounding);
  if (element.cso->IsOfType(zqTypeRect) && !element.filled) return sides == 3;
  if (element.cso->IsOfType(zqTypeRect) && own.Contains(page.textRect, 100) && 2 * own.Area() > sheet.Area())
    return true;
  return sides >= 2 &&
         (IsShading(element.cso) || (element.cso->IsOfType(zqAnyPath) &&
                                     (element.filled || element.IsLine()) && !ShowsValues(element.cso)));
}

/// Whether things are drawn on a band and nothing else touches it, as with a heading in drawn letters.
bool CarriesDrawing(const zqElemIndex& index, const zqGraphicElem& band) {
  const auto near = index.Near(band.rect);
  return near.size() > 1 && std::ranges::all_of(near, [&](const zqGraphicElem* other) {
           return other->IsArtifact() || band.rect.Contains(other->rect, 100);
         });
}

/// A rule or a band that reaches along all of the text, from one side to the other, divides the page. It is
/// no part of what it touches, but one picture with what is drawn on it.
bool DividesPage(const zqRegionPage& page, const zqElemIndex& index, const zqGraphicElem& element) {
  return element.cso->IsOfType(zqAnyRule | zqTypeRect) && RunsAlongText(page, element.rect) &&
         !CarriesDrawing(index, element);
}

/// Whether a box is drawn closely round some words of a line, as it is round code in a sentence. The label of
/// a diagram has its box for itself, and a box to be checked holds no word.
bool MarksWords(const zqRegionPage& page, const zqGraphicElem& element) {
  constexpr int32_t kInside = 80;  // percent of a letter
  const zqTxtLn* marked = nullptr;
  for (int32_t i : LinesNear(page, element.rect)) {
    const zqTxtLn& line = page.lines[static_cast<size_t>(i)];
    if (!line.IsFree() || !line.IsTxtLine() || !RectsOverlap(BodyOf(line), element.rect)) continue;
    if (marked != nullptr) return false;
    marked = &line;
  }
  if (marked == nullptr) return false;
  const zqAxes axes = AxesOf(marked->orientation);
  const zqRect body = BodyOf(*marked);
  const int64_t height = segm::Length(axes.Flow(body));
  const zqSegm box = axes.Column(element.rect), text = axes.Column(body);
  const bool close = segm::Length(axes.Flow(element.rect)) < 3 * height;  // with no room for another line
  const bool goesOn = text.start + height < box.start || text.end - height > box.end;
  if (!close || !goesOn) return false;
  for (const zqTextRun* run : zqRunsOf(*marked->cso)) {
    for (int32_t i = 0; i < run->m_numCharRects; ++i) {
      const zqRect& letter = run->m_charRects[static_cast<size_t>(i)];
      if (letter.IsValid() && element.rect.Contains(letter, kInside)) return true;
    }
  }
  return false;
}

/// Whether two pictures are strips or tiles of one: side by side they fill a rectangle.
bool ArePiecesOfOne(const zqRect& a, const zqRect& b) {
  constexpr int32_t kRounding = 2;  // units
  const zqRect both = Enclosing(a, b);
  return !RectsOverlap(Inflated(a, -kRounding), b) &&
         AreaOf(both) - AreaOf(a) - AreaOf(b) <= int64_t{kRounding} * LongerSide(both);
}

/// Stripes, the lines of a grid, the letters of a drawn word, frames of text in a frame. A drawing within a
/// frame is none of these, nor is a photo without text that lies on another.
bool AreOfOnePattern(const zqGraphicElem& a, const zqGraphicElem& b) {
  if (a.csoType != b.csoType || !a.cso->SameColor(*b.cso, true, true)) return false;
  if (!a.IsLine()) {
    const bool holdsText = b.crossedLineCount + b.enclosedLineCount > 0;
    const bool photos = a.csoType == zqTypeImage && !IsShading(a.cso) && !IsShading(b.cso);
    const bool goesOn = photos ? ArePiecesOfOne(a.rect, b.rect) : !a.rect.Contains(b.rect, 100);
    return RectsOverlap(Inflated(a.rect, 1), b.rect) && (holdsText || goesOn);
  }
  const bool horizontal = a.grType == zqGrHorzLine;
  return a.grType == b.grType && ExtentAlong(a.rect, horizontal) == ExtentAlong(b.rect, horizontal);
}

/// The edge of a shape that runs off the sheet may be drawn after it, by itself. That of a box on the page is
/// a frame.
bool IsEdgeOfDesign(const zqRegionPage& page, const zqGraphicElem& shape, const zqGraphicElem& outline) {
  constexpr int32_t kRounding = 4;  // units, with half the width of the stroke
  const auto isPath = [](const zqGraphicElem& e) { return (e.csoType & zqAnyPath) != 0; };
  return isPath(shape) && shape.filled && isPath(outline) && !outline.filled &&
         Inflated(shape.rect, kRounding).Contains(outline.rect, 100) &&
         Inflated(outline.rect, kRounding).Contains(shape.rect, 100) && IsDesignOfSheet(page, shape);
}

/// Many programs draw a gradient as a pile of shapes, each of nearly the colour of the one below it.
bool IsNextStepOfGradient(const zqGraphicElem& step, const zqGraphicElem& next) {
  constexpr uint8_t kNearly = 8;  // of 255
  const auto isPlain = [](const zqGraphicElem& e) { return e.csoType & zqAnyPath && e.filled && !e.stroked; };
  return next.id == step.id + 1 && isPlain(step) && isPlain(next) && RectsOverlap(step.rect, next.rect) &&
         step.cso->SimilarColor(*next.cso, kNearly, true, false);
}

/// Whether a stroke is one of a hatching: several that are alike run across a word, which takes no heed of
/// them.
bool IsHatching(const zqRegionPage& page, const zqElemIndex& index, const zqGraphicElem& stroke) {
  constexpr ptrdiff_t kFewestInWord = 3;
  constexpr int32_t kRounding = 4;  // units
  if (!stroke.cso->IsOfType(zqAnyRule | zqTypeGraphicLine)) return false;
  const auto isAlike = [&](const zqGraphicElem* other) {
    return other->csoType == stroke.csoType && other->cso->SameColor(*stroke.cso, true, true) &&
           std::abs(other->rect.Width() - stroke.rect.Width()) <= kRounding &&
           std::abs(other->rect.Height() - stroke.rect.Height()) <= kRounding;
  };
  return AnyLineNear(page, stroke.rect, [&](const zqTxtLn& line) {
    return line.IsFree() && line.IsTxtLine() && HasWord(&line) &&
           std::ranges::count_if(index.Near(BodyOf(line)), isAlike) >= kFewestInWord;
  });
}

/// Whether text pays no heed to a filled shape and to those of one pattern with it: several lines stand half
/// on them, as on the letters of a word that is drawn across the page, such as "Draft".
bool IsPassedOver(const zqRegionPage& page, const zqGraphicElem& element) {
  constexpr size_t kFewestLines = 3;
  constexpr int32_t kTouched = 10, kInside = 90;  // percent
  constexpr int32_t kHigh = 4;                    // lines, of a letter beside others
  if (element.csoType != zqTypeGraphic || !element.filled || element.stroked) return false;
  const auto isLetter = [&](const zqGraphicElem& e) {
    return ShorterSide(e.rect) > int64_t{kHigh} * page.avgLineSize;
  };
  std::vector<const zqGraphicElem*> shapes{&element};
  if (isLetter(element)) {
    for (const zqGraphicElem& other : Principals(page))
      if (&other != &element && isLetter(other) && AreOfOnePattern(element, other)) shapes.push_back(&other);
  }
  std::set<int32_t> halfOn;
  for (const zqGraphicElem* shape : shapes) {
    for (int32_t i : LinesNear(page, shape->rect)) {
      const zqTxtLn& line = page.lines[static_cast<size_t>(i)];
      int32_t share = 0;
      const bool inside = shape->rect.Contains(line.cso->m_visRect, kInside, &share);
      if (line.IsFree() && line.IsTxtLine() && share >= kTouched && !inside) halfOn.insert(i);
    }
  }
  return halfOn.size() >= kFewestLines;
}

}  // namespace

bool IsGroundOf(const zqRect& text, const zqRect& picture) {
  return 2 * text.CommonArea(picture) >= picture.Area();
}

void SetGroundsAside(zqRegionPage& page) {
  const zqElemIndex index(page);
  const std::set<const zqGraphicElem*> frame = PiecesOfFrame(page);
  std::vector<zqGraphicElem*> grounds, others;
  for (zqGraphicElem& element : Principals(page)) {
    if (element.IsArtifact() || element.grType == zqGrBox || element.grType == zqGrBullet) continue;
    const bool ground = frame.contains(&element) || IsDesignOfSheet(page, element) ||
                        IsGround(page, element) || IsPassedOver(page, element) || MarksWords(page, element) ||
                        IsHatching(page, index, element);
    (ground ? grounds : others).push_back(&element);
  }
  for (size_t i = 0; i < grounds.size(); ++i) {
    const auto rest = std::partition(others.begin(), others.end(), [&](const zqGraphicElem* other) {
      return !AreOfOnePattern(*grounds[i], *other) && !IsNextStepOfGradient(*grounds[i], *other) &&
             !IsEdgeOfDesign(page, *grounds[i], *other);
    });
    grounds.insert(grounds.end(), rest, others.end());
    others.erase(rest, others.end());
  }
  for (zqGraphicElem* other : others) other->ground = DividesPage(page, index, *other);
  for (zqGraphicElem* ground : grounds) {
    ground->ground = true;
    if (ground->grType != zqGrTextBox) ground->grType = zqGrArtifact;
  }
}
