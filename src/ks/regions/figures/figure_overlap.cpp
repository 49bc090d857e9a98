/*
 * Judges how a figure's area and a text region lie to each other, and moves lines from a region
 * into a figure. FigOverlapsReg goes from cheap tests of rectangles to the real areas, then asks
 * L_ShapedFigureAroundTextReg whether the figure merely wraps round the text. That rating builds
 * on L_ShapedFigureAroundComplex, while FigurePenetratesTextReg rates the case of an arm poking
 * in. Outlines are calculated on first need, so a mere question can change the figure and the
 * page's status. MoveTextIntoFigure alters lines, figure and candidate together.
 */
#include "ks/regions/figures/figure_overlap.h"

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/candidates.h"
#include "ks/regions/cuts/cutting.h"
#include "ks/regions/figures/figure_outline.h"
#include "ks/regions/figures/figure_tools.h"
#include "ks/regions/graphics/text_relation.h"
#include "model/cso.h"

namespace {

// Numbers of rectangles in an area.
constexpr int32_t kMostRectsOfLocation = 127;  ///< a more intricate one is judged by the outline
// More rectangles than this rule out a wrapping figure altogether.
constexpr int32_t kMostRectsOfLShape = 32;
constexpr int32_t kMostRectsToCutOut = 16;
constexpr int32_t kMostRectsToDetach = 128;

// The floating-point product avoids overflow of large areas. The result is cut down to a whole
// number, and an empty whole gives 0.
int32_t Percent(uint64_t part, uint64_t whole) {
  return whole > 0 ? static_cast<int32_t>(100.0L * part / whole) : 0;
}

// The bounds count and not the filled area, so a thin frame round the page qualifies.
bool SpansHalfThePage(const zqRegionPage& page, const zqComplex& area) {
  return area.BoundArea() > page.pageRect.Area() / 2;
}

/// Calculated when there is none yet; null when that fails.
const zqComplex* OutlineOf(zqRegionPage& page, zqGraphicElem& figure) {
  const zqComplex& outline = figure.outline.GetComplex();
  // The reference stays bound to the figure's outline and so shows a fresh result. That result can
  // still be empty, for instance for a figure with a caption, which CalcFigureOutline leaves
  // alone.
  return outline.IsEmpty() && CalcFigureOutline(page, figure) != zqStatusOK ? nullptr : &outline;
}

/// The figure's own area grows over a line; when that lies apart, to one rectangle round both.
int16_t GrowOverLine(zqGraphicElem& figure, const zqRect& line) {
  // A figure without an area of its own first takes over the one that GetLocationPtr answers with;
  // otherwise it would shrink to the line.
  if (figure.location.IsEmpty()) figure.location = *figure.GetLocationPtr();
  if (figure.location.Contains(line, 100)) return zqStatusOK;
  if (figure.location & line) return figure.location += line;
  return figure.location.Set(Enclosing(figure.location.BoundRect(), line));
}

}  // namespace

bool FigOverlapsReg(zqRegionPage& page, zqGraphicElem& figure, const zqRegCandidate& candidate,
                    bool useOutline) {
  constexpr int32_t kSurelyWraps = 80, kMayWrap = 50;  // confidence
  constexpr int32_t kLittle = 20, kMuch = 40;          // percent of the text
  constexpr int32_t kInText = 25;                      // percent of the figure
  const zqRect text = candidate.complex.BoundRect();
  if (candidate.lineCount <= 0 || !RectsOverlap(figure.rect, text)) return false;
  // On a heavy page overlapping rectangles are enough, which saves the work on outlines and areas.
  if (page.HasHeavyGraphics()) return true;

  // The figure's own area is preferred if it is there and simple enough. In all other cases the
  // outline decides, and may have to be calculated.
  const bool byLocation = !useOutline && !figure.location.IsEmpty() &&
                          figure.location.GetNumberOfEntries() <= kMostRectsOfLocation;
  const zqComplex* shape = byLocation ? &figure.location : OutlineOf(page, figure);
  if (shape == nullptr || !RectsOverlap(shape->BoundRect(), text)) return false;
  // Ascenders and descenders may reach into a figure; far-east glyphs have none.
  if (shape->BoundRect().MinOverlap(text) < candidate.minThickness / 4 &&
      !page.cso->HasGlyphType(zqGlyphsFarEast))
    return false;
  // So far only bounds have been compared; here the real areas must meet.
  if (!(*shape & candidate.complex)) return false;

  int32_t covered = 0;
  const int32_t wrapping = L_ShapedFigureAroundTextReg(page, *shape, candidate, covered);
  // A confident wrap with little text covered is no overlap. Doubtful ratings, above 50, count as
  // overlap only if 40 percent of the text is covered or a quarter of the figure lies in it; at 50
  // or below the overlap stands.
  if (wrapping > kSurelyWraps && covered < kLittle) return false;
  return wrapping <= kMayWrap || covered >= kMuch || candidate.complex.Contains(*shape, kInText);
}

int32_t L_ShapedFigureAroundTextReg(const zqRegionPage& page, const zqComplex& figureArea,
                                    const zqRegCandidate& candidate, int32_t& percent) {
  constexpr int32_t kMostCovered = 50;            // percent
  constexpr int32_t kSure = 90, kUndecided = 50;  // confidence
  constexpr int32_t kFewestRows = 7;
  int32_t sides = 0;
  // The order matters: percent and sides are filled in by the first call and read by the tests
  // after it.
  if (!L_ShapedFigureAroundComplex(page, figureArea, candidate.complex, percent, sides) || sides < 1 ||
      !SpansHalfThePage(page, figureArea) || candidate.lineBands < kFewestRows || percent > kMostCovered)
    return 0;
  // Coverage is shared out over the sides that the text reaches: 30 percent with two sides is
  // rated like 15. The caller gets the reduced share, but the undivided one whenever the answer is
  // 0 above.
  percent /= sides;
  return zqRamp(percent, {0, kSure}, {kMostCovered, kUndecided});
}

bool L_ShapedFigureAroundComplex(const zqRegionPage& page, const zqComplex& figureArea,
                                 const zqComplex& textArea, int32_t& percent, int32_t& sides) {
  constexpr int32_t kInBounds = 10, kSolid = 50, kMostCoveredByLarge = 50, kMostCovered = 25;  // percent
  percent = sides = 0;
  const zqRect figure = figureArea.BoundRect(), text = textArea.BoundRect();
  if (figureArea.BoundArea() == 0 || textArea.Area() == 0 || !figure.Contains(text, kInBounds)) return false;
  int32_t compactness = 0;
  ComplexIsCompact(figureArea, compactness);
  // An area that fills more than half of its bounds leaves no room for text to be wrapped.
  if (compactness > kSolid) return false;
  percent = Percent(figureArea.OverlapArea(textArea), textArea.Area());
  // A figure whose bounds take over half the page may cover up to 50 percent of the text, a
  // smaller one 25.
  if (percent > (SpansHalfThePage(page, figureArea) ? kMostCoveredByLarge : kMostCovered) ||
      figureArea.GetNumberOfEntries() > kMostRectsOfLShape)
    return false;

  // Counts 0 to 4 sides on which the text reaches or passes the figure's bounds.
  sides = (text.top <= figure.top) + (text.left <= figure.left) + (text.bottom >= figure.bottom) +
          (text.right >= figure.right);
  // The strips above, below, left and right of the text are tried in turn. A hit counts as one
  // side, however many strips are touched.
  if (percent > 0 && sides == 0) {
    // The text lies within the figure's bounds: is the figure anywhere beside it?
    sides = (figureArea & zqRect(figure.top, text.top, text.left, text.right)) ||
            (figureArea & zqRect(text.bottom, figure.bottom, text.left, text.right)) ||
            (figureArea & zqRect(text.top, text.bottom, figure.left, text.left)) ||
            (figureArea & zqRect(text.top, text.bottom, text.right, figure.right));
  }
  return true;
}

bool ComplexIsCompact(const zqComplex& area, int32_t& percent) {
  constexpr int32_t kCompact = 60;  // percent
  // Empty bounds count as completely filled, so such an area never passes for a wrapping or poking
  // shape.
  percent = area.BoundArea() > 0 ? Percent(area.Area(), area.BoundArea()) : 100;
  return percent > kCompact;
}

int32_t FigurePenetratesTextReg(const zqRegionPage& page, const zqComplex& figureArea,
                                const zqRegCandidate& candidate, int32_t& percent, bool wantRest,
                                zqComplex& rest) {
  constexpr int32_t kSolid = 85, kArm = 10, kBody = 75;  // percent
  constexpr int32_t kSure = 90, kUnlikely = 5;           // confidence
  percent = 0;
  // Cleared at once, so an empty rest tells the caller that nothing was cut out.
  rest.DeleteAllBlocks();
  // Only a region of several rectangles is rated; a plain rectangular one gets 0.
  if (candidate.complex.GetNumberOfEntries() <= 1) return 0;
  int32_t compactness = 0;
  ComplexIsCompact(figureArea, compactness);
  // A solid figure has no arm to poke with.
  if (compactness > kSolid) return (100 - compactness) / 2;
  const zqRect figure = figureArea.BoundRect(), text = candidate.complex.BoundRect();
  // The bounds must share at least an eighth of the smaller one, or the contact is too slight to
  // rate.
  if (!IsQuarterTurn(page.pageOrientation) ||
      figure.CommonArea(text) < std::min(figure.Area(), text.Area()) / 8)
    return 0;

  const zqComplex inside = figureArea.Inside(text);
  // The share is taken of the figure and not of the text: a small share inside means that most of
  // the figure stands outside.
  percent = Percent(inside.Area(), figureArea.Area());
  if (wantRest && !inside.IsEmpty() && inside.GetNumberOfEntries() <= kMostRectsToCutOut) {
    rest.Set(text);
    rest -= inside;
  }
  return zqRamp(percent, {kArm, kSure}, {kBody, kUnlikely});
}

int32_t TextlinesInsideFigure(zqRegionPage& page, zqGraphicElem& figure, const zqRegCandidate* candidate) {
  constexpr int32_t kInside = 50;  // percent
  const zqComplex* outline = OutlineOf(page, figure);
  // Needed besides the null test, because a successful calculation may leave no outline.
  if (outline == nullptr || outline->IsEmpty()) return 0;
  zqTxtLnSelector selector = candidate != nullptr ? SelectorFor(*candidate) : zqTxtLnSelector();
  SetAreaToCheck(selector, *outline, kInside);
  // Lines that belong to no region carry a negative number, as MoveTextIntoFigure gives them.
  const auto inRegion = [&page](int32_t i) { return page.lines[static_cast<size_t>(i)].regionNumb >= 0; };
  // When the area comes down to a rectangle, the lines can be selected by it directly; otherwise
  // each is tested against the whole shape.
  if (selector.rectToCheck.IsValid())
    return static_cast<int32_t>(std::ranges::count_if(SelectLinesInRect(page, selector), inRegion));
  if (candidate != nullptr) return CountSelectedTxtLines(page, selector);
  int32_t count = 0;
  for (int32_t i = 0; i < page.LineCount(); ++i)
    count += inRegion(i) && SelectTextlineFromArray(page, i, selector);
  return count;
}

bool IsRegionEasilyDetachableFromFigure(const zqGraphicElem& figure, const zqRegCandidate& candidate) {
  const zqComplex& outline = figure.outline.GetComplex();
  if (candidate.complex.GetNumberOfEntries() != 1 || outline.GetNumberOfEntries() > kMostRectsToDetach)
    return false;
  // Even an intricate figure may leave the text's rectangle free, and then nothing has to be cut.
  if (!(outline & candidate.complex.BoundRect())) return true;
  // A picture between two long columns, whose lines flow round it.
  constexpr int32_t kFewestRows = 18;
  return figure.csoType == zqTypeImage && candidate.columnNumb >= 0 && figure.columnNumber < 0 &&
         figure.obstructedSeparators > 0 && figure.crossedLineCount <= 2 &&
         candidate.lineBands >= kFewestRows;
}

int32_t MoveTextIntoFigure(zqRegionPage& page, zqRegCandidate& candidate, zqGraphicElem& figure,
                           const zqTxtLnSelector& selector) {
  // The range must be valid before lines are walked through, and an empty candidate has nothing to
  // give.
  if (candidate.firstLine < 0 || candidate.lastLine >= page.LineCount() || candidate.lineCount == 0) return 0;
  // All are picked before any moves, for a bullet is picked by its line.
  std::vector<zqTxtLn*> picked;
  for (zqTxtLn& line : LinesBetween(page, candidate.firstLine, candidate.lastLine)) {
    // Running text stays in its region even if the selector matches it.
    if (!line.IsRunningText() && SelectTextlineFromArray(page, line.index, selector)) picked.push_back(&line);
  }
  for (zqTxtLn* line : picked) {
    NoteLineOfFigure(figure, line->index);
    line->regionNumb = -1;
    line->figureNumb = figure.id;
    // A failure is recorded, but the remaining lines still move, so that lines and counts agree.
    Succeeded(page, GrowOverLine(figure, line->cso->m_visRect));
  }
  const auto moved = static_cast<int32_t>(picked.size());
  // The state below hangs on this count: of 5 lines with 2 moved, 3 remain and are measured again;
  // with 5 moved the candidate is disabled.
  candidate.lineCount = std::max(0, candidate.lineCount - moved);
  if (candidate.formConf != 0) figure.formConfidence = candidate.formConf;
  if (candidate.lineCount == 0) {
    candidate.state = zqRegDisabled;
  } else if (moved > 0) {
    zqTxtLnSelector own;
    own.regionNumb = candidate.number;
    // Selects by region number, so the moved lines must have lost theirs before this call.
    CalcRegProperties(page, candidate, own);
  }
  return moved;
}
