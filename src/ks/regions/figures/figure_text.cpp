/*
 * Finds the text lines that belong to figures and hands them over. For each principal element,
 * region candidates that lie wholly in the figure go first, then the lines of its column if it is
 * as wide as one, then single lines by their position. Single lines must pass IsAvailable and, in
 * the main search, LineMatcher; two follow-up searches add the ends of labels and lines amid those
 * attached. A line's owner is kept in its figureNumb, while the figure keeps the range from its
 * first to its last line, which may also include lines of others. Counts cover only lines that had
 * no figure before.
 */
#include "ks/regions/figures/figure_text.h"

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/sentences.h"
#include "ks/regions/candidates.h"
#include "ks/regions/cuts/cutting.h"
#include "ks/regions/figures/figure_columns.h"
#include "ks/regions/figures/figure_outline.h"
#include "ks/regions/figures/figure_overlap.h"
#include "ks/regions/figures/figure_tools.h"
#include "ks/regions/graphics/ruling_lines.h"
#include "ks/regions/graphics/text_relation.h"
#include "ks/regions/results/figure_lines.h"
#include "model/text_line.h"

namespace {

// Reads only counts stored in the figure, so these must be up to date beforehand: a figure that
// fails here gets no lines, whatever its position.
bool TouchesText(const zqGraphicElem& figure) {
  return figure.overlappedLineCount > 0 || CoveredLineCount(figure) > 0;
}

// The single line in question may be a title that runs over a logo, so the callers then ask
// IsTitle before they take it.
bool CoversOneLineInPart(const zqGraphicElem& figure) {
  return figure.partlyCoveredLineCount == 1 && CoveredLineCount(figure) == 1;
}

/// Large type with no text before it: the title, which may well overlap a logo.
bool IsTitle(const zqRegionPage& page, const zqRect& line, int32_t fontHeight) {
  // With an average line size of 12 the type must be larger than 24. The quarter-turn test also
  // comes before the orientation is used as an index below.
  if (fontHeight <= 2 * int64_t{page.avgLineSize} || !IsQuarterTurn(page.pageOrientation)) return false;
  const zqAxes axes = AxesOf(page.pageOrientation);
  const zqSegm text = axes.Flow(page.orientationRects[static_cast<size_t>(page.pageOrientation)]);
  // For text that reads backwards along the axis the beginning is the far end, so the ends are
  // compared instead of the starts.
  return ReadsBackwards(page.pageOrientation) ? axes.Flow(line).end >= text.end
                                              : axes.Flow(line).start <= text.start;
}

/// A picture with a few lines over its edge, and no other text close by.
bool IsIsolatedImage(const zqRegionPage& page, const zqGraphicElem& e) {
  constexpr int32_t kFewLines = 4;
  // The picture must be one solid piece: its area has to exceed nine tenths of its rectangle, so
  // 900 of 1000 is not enough.
  if (e.csoType != zqTypeImage || e.grType != zqGrImage || e.componentCount != 1 ||
      e.area * 10 <= e.rectArea * 9 || e.partlyCoveredLineCount < 1 || e.partlyCoveredLineCount > kFewLines)
    return false;
  // Going outward: the picture's side, the end of its free space, and the page's edge.
  const auto textWithin = [](int64_t distance, int64_t side, int64_t free, int64_t edge) {
    // Free space that runs to the page's edge means no text on that side. With a right side at
    // 300, free space to 310, a page edge at 600 and a distance of 12, something stands 10 away
    // and the picture is not isolated.
    return free < edge - 1 && free - side < distance;
  };
  const zqRect &r = e.rect, &p = page.pageRect;
  const int32_t size = page.avgLineSize;
  // Top and left are negated so that values grow outward on all four sides, and widened first so
  // that the negation cannot overflow. Below the picture, text may stand twice as close as
  // elsewhere.
  return !textWithin(size, -int64_t{r.top}, -int64_t{e.freeTop}, -int64_t{p.top}) &&
         !textWithin(size / 2, r.bottom, e.freeBottom, p.bottom) &&
         !textWithin(size, -int64_t{r.left}, -int64_t{e.freeLeft}, -int64_t{p.left}) &&
         !textWithin(size, r.right, e.freeRight, p.right);
}

/// A large drawing of many thin parts, whose few labels stand between them.
bool IsLineDrawing(const zqRegionPage& page, const zqGraphicElem& figure, const zqComplex& area) {
  constexpr int32_t kManyRects = 32, kFewLabels = 8, kManyParts = 16;
  // All of these must hold. LineMatcher then goes by the drawing's bounds, because labels in the
  // gaps between thin strokes would miss the strokes themselves.
  return area.GetNumberOfEntries() > kManyRects && area.BoundArea() > page.pageRect.Area() / 32 &&
         2 * area.Area() < area.BoundArea() && figure.overlappedLineCount <= kFewLabels &&
         figure.partlyCoveredLineCount == 0 && figure.componentCount > kManyParts &&
         figure.headerFooterSide == 0 && figure.IsGrFigure() && figure.obstructedSeparators <= 0;
}

/// Tells which lines lie well enough in an area to belong to a figure. A picture asks for more than a
/// drawing, whose labels stick out.
class LineMatcher {
 public:
  LineMatcher(const zqRegionPage& page, const zqGraphicElem& figure, const zqComplex& area)
      : m_page(page),
        m_figure(figure),
        m_area(area),
        m_bounds(area.BoundRect()),
        m_image(figure.grType == zqGrImage),
        m_byBounds(area.GetNumberOfEntries() == 1 || IsLineDrawing(page, figure, area)) {
    // Lines of other figures must remain selectable, or force could not take them; IsAvailable
    // rules them out when it is not set.
    m_selector.skipFigureLines = false;
    m_selector.checkMode = m_image ? kInPicture : kInDrawing;
    // A single rectangle is its own bounds, so the cheaper test gives the same answer.
    if (m_byBounds) {
      m_selector.rectToCheck = m_bounds;
    } else {
      m_selector.complexToCheck = area;
    }
  }

  bool Takes(const zqTxtLn& line) const {
    constexpr int32_t kCovered = 50, kInCore = 90;  // percent
    const zqRect& rect = line.cso->m_visRect;
    if (!RectsOverlap(rect, m_bounds) || !(m_byBounds || (m_area & rect))) return false;
    bool horizontal, vertical;
    line.GetDirection(&horizontal, &vertical);
    if ((horizontal || vertical) && !m_bounds.Contains(rect, 100) &&
        (Core(m_bounds.XProj()).OverlapSize(rect.XProj()) < rect.Width() / 4 ||
         m_bounds.YProj().OverlapSize(rect.YProj()) < rect.Height() / 4))
      return false;
    // A title that the figure covers by less than half stays text; one covered more deeply is
    // tested like other lines.
    if (CoversOneLineInPart(m_figure) && line.intersFigureOverlap < kCovered &&
        IsTitle(m_page, rect, line.fontHeight))
      return false;
    const zqAxes axes{horizontal};
    // For a picture, nine tenths of the line's length must also lie within the core, so text that
    // merely runs over the rim is not taken.
    return line.SelectIt(m_selector) &&
           (!m_image || Core(axes.Column(m_bounds)).Contains(axes.Column(rect), kInCore));
  }

 private:
  static constexpr int32_t kInPicture = 80, kInDrawing = 20;  // percent of a line

  /// The rim of a picture does not count.
  zqSegm Core(zqSegm extent) const {
    constexpr int32_t kCore = 95;  // percent
    if (m_image) extent.Shrink(kCore);
    return extent;
  }

  // Page, figure and area are held by reference and must outlive the matcher.
  const zqRegionPage& m_page;
  const zqGraphicElem& m_figure;
  const zqComplex& m_area;
  const zqRect m_bounds;
  const bool m_image;
  const bool m_byBounds;
  zqTxtLnSelector m_selector;
};

// Checks only that the other line is near, within one average line size on any side. A test that
// needs it to be higher must ask for that itself, as EndsTextAbove does. Both lines are known to
// be text lines before the casts.
bool AnyLineAbove(const zqRegionPage& page, const zqTxtLn& line, const auto& test) {
  return line.IsTxtLine() &&
         AnyLineNear(page, Inflated(line.cso->m_visRect, page.avgLineSize), [&](const zqTxtLn& above) {
           return above.IsTxtLine() && above.index != line.index &&
                  test(above, static_cast<zqTextLine&>(*above.cso), static_cast<zqTextLine&>(*line.cso));
         });
}

/// Whether a sentence from above the figure ends in this line.
bool EndsTextAbove(const zqRegionPage& page, const zqTxtLn& line, const zqGraphicElem& figure) {
  // Such a line is the end of running text that happens to reach the figure; taking it would tear
  // the sentence apart.
  return AnyLineAbove(page, line, [&](const zqTxtLn& above, zqTextLine& from, zqTextLine& to) {
    return above.cso->m_visRect.top < figure.rect.top && GoesOnWithSmallLetter(from, to);
  });
}

/// Whether a label that begins on a picture ends in this line, which may stand clear of it.
bool EndsLabel(const zqRegionPage& page, const zqTxtLn& line, const zqGraphicElem& figure) {
  constexpr int32_t kLongest = 10;  // times the type size
  // In type of size 10 the line may be at most 100 long, which keeps out full lines of body text.
  return IsPicture(&figure) && LongerSide(line.cso->m_visRect) <= kLongest * line.fontHeight &&
         AnyLineAbove(page, line, [&](const zqTxtLn& above, zqTextLine& from, zqTextLine& to) {
           // Only works once the label's beginning is attached, so this test has to follow the
           // search by area.
           return above.figureNumb == figure.id && (IsWrapped(from, to) || GoesOnWithSmallLetter(from, to));
         });
}

// force lifts just one condition, that the line has no figure yet. Running text and ends of
// sentences from above are refused even then.
bool IsAvailable(const zqRegionPage& page, const zqTxtLn& line, const zqGraphicElem& figure, bool force) {
  return line.IsFree() && !line.IsRunningText() && line.figureNumb != figure.id &&
         (force || line.figureNumb < 0) && !EndsTextAbove(page, line, figure);
}

/// The lines amid those that were attached follow them, provided that no line reaches out of their rectangle.
/// That may extend beyond the drawing, as a source below it does, to text that only stands beside it.
void CompleteByRectangle(zqRegionPage& page, zqGraphicElem& figure, bool force, const zqRect& attached,
                         int32_t& count) {
  constexpr int32_t kTouched = 6, kInside = 95;  // percent
  const zqRect near = Inflated(figure.rect, page.avgLineSize);
  // The lines are gathered first and attached at the end, because a single line that reaches out
  // cancels the whole step.
  std::vector<int32_t> amid;
  for (int32_t i : LinesNear(page, attached)) {
    const zqTxtLn& line = page.lines[static_cast<size_t>(i)];
    int32_t share = 0;
    // Lines with less than 6 percent in the rectangle merely touch it and are ignored, while one
    // with 40 percent makes the function give up.
    if (!IsAvailable(page, line, figure, force) || !attached.Contains(line.cso->m_visRect, kTouched, &share))
      continue;
    if (share < kInside) return;
    // The rectangle may reach far beyond the drawing, so a line must also be near the figure
    // itself.
    if (RectsOverlap(line.cso->m_visRect, near)) amid.push_back(i);
  }
  for (int32_t i : amid) AttachOneTextLineToFigure(page, figure, i, count);
}

/// Moves the candidates that have all their lines in the figure; answers how many lines these were.
int32_t MoveRegionsIntoFigure(zqRegionPage& page, zqGraphicElem& figure, const zqList* regions) {
  zqComplex match;
  MakeComplexToMatch(page, figure, match);
  int32_t moved = 0;
  for (zqRegCandidate& region : zqEnabledCandidates(regions)) {
    if (!RectsOverlap(region.complex.BoundRect(), match.BoundRect())) continue;
    // Spares a title in a header or footer region of one line, but only when the list is the
    // page's own; other lists are not checked for it.
    if (regions == page.regionList.get() && CoversOneLineInPart(figure) && region.headerFooter != 0 &&
        region.lineCount == 1 && region.firstLine >= 0 &&
        IsTitle(page, page.lines[static_cast<size_t>(region.firstLine)].CombinedFrame(),
                region.avgFontHeight))
      continue;
    zqTxtLnSelector selector = SelectorFor(region);
    SetAreaToCheck(selector, match, 0);
    const int32_t inside = CountSelectedTxtLines(page, selector);
    // All or nothing: a candidate of 5 lines with 4 in the figure stays whole. Its lines may still
    // be taken one by one later.
    if (inside == 0 || inside != region.lineCount) continue;
    moved += MoveTextIntoFigure(page, region, figure, selector);
    // An emptied candidate is disabled but stays in the list.
    if (region.lineCount == 0) region.state = zqRegDisabled;
  }
  return moved;
}

/// The turned labels of a chart may have outnumbered the text of an upright page.
void CorrectPageOrientation(zqRegionPage& page) {
  if (IsLevel(page.pageOrientation)) return;
  int32_t all = 0, upright = 0, upsideDown = 0;
  for (const zqTxtLn& line : page.lines) {
    // Only text outside figures votes, so this must run after the lines were attached.
    if (!line.IsFree() || line.figureNumb >= 0) continue;
    ++all;
    upright += line.orientation == zqOrientUpright;
    upsideDown += line.orientation == zqOrient180;
  }
  // Of 10 lines, 5 that are upright or upside down are enough to change the page. A tie between
  // the two gives upright, and so does a page with no such text left.
  if (upright + upsideDown >= all / 2)
    page.pageOrientation = upright < upsideDown ? zqOrient180 : zqOrientUpright;
}

}  // namespace

bool AttachOneTextLineToFigure(zqRegionPage& page, zqGraphicElem& figure, int32_t lineIndex, int32_t& count) {
  // With a bad index nothing changes, count included.
  if (lineIndex < 0 || lineIndex >= page.LineCount()) return false;
  zqTxtLn& line = page.lines[static_cast<size_t>(lineIndex)];
  NoteLineOfFigure(figure, lineIndex);
  // Must come before figureNumb is set below; a line taken from another figure is not counted.
  count += line.figureNumb < 0;
  // The line lets go of its bullet before that is merged away. When the bullet is the figure
  // itself there is nothing to merge.
  zqGraphicElem* bullet = std::exchange(line.graphBullet, nullptr);
  if (bullet != nullptr && bullet != &figure) {
    bullet->grType = zqGrFigure;
    bullet->firstLine = -1;
    MergeGrElems(page, *bullet, figure);
  }
  line.regionNumb = -1;
  line.figureNumb = figure.id;
  return true;
}

int32_t AttachTextLinesToThisFigure(zqRegionPage& page, zqGraphicElem& figure, bool force,
                                    const zqRect* rect) {
  if (!TouchesText(figure)) return 0;
  // Other figures may have taken some of its lines.
  const std::span<zqTxtLn> held = LinesBetween(page, figure.firstLine, figure.lastLine);
  // The range is reset only after held was taken from it, and is then rebuilt from the lines that
  // still bear this figure's number.
  figure.firstLine = figure.lastLine = -1;
  for (const zqTxtLn& line : held) {
    if (line.IsFree() && line.figureNumb == figure.id) NoteLineOfFigure(figure, line.index);
  }

  zqComplex area;
  // A given rectangle wins; an isolated picture is searched by its own rectangle, any other figure
  // by the complex made for matching.
  if (rect != nullptr || IsIsolatedImage(page, figure)) {
    area.Set(rect != nullptr ? *rect : figure.rect);
  } else {
    MakeComplexToMatch(page, figure, area);
  }
  if (area.IsEmpty()) return 0;
  const LineMatcher matcher(page, figure, area);

  int32_t count = 0, writingMode = -1, orientation = -1;  // what the attached lines agree on
  const auto agree = [&count](int32_t& common, int32_t own, int32_t mixed) {
    // The first counted line sets the value and a differing one makes it -1: two lines of one mode
    // and a third of another leave -1. A value that began as mixed stays mixed.
    common = count == 1 ? own : common == own || common == mixed ? common : -1;
  };
  zqRect attached;
  for (int32_t i : LinesNear(page, area.BoundRect())) {
    const zqTxtLn& line = page.lines[static_cast<size_t>(i)];
    if (!IsAvailable(page, line, figure, force) || !matcher.Takes(line)) continue;
    AttachOneTextLineToFigure(page, figure, i, count);
    attached.Enclose(line.cso->m_visRect);
    agree(writingMode, line.writingMode, zqWriteMixed);
    agree(orientation, line.orientation, zqOrientMixed);
  }
  // Picks up ends of labels that stand just clear of the area. The rectangle does not grow in this
  // loop, so the search stays within one line size of the first finds.
  for (int32_t i : LinesNear(page, Inflated(attached, page.avgLineSize))) {
    const zqTxtLn& line = page.lines[static_cast<size_t>(i)];
    if (count > 0 && IsAvailable(page, line, figure, force) && EndsLabel(page, line, figure))
      AttachOneTextLineToFigure(page, figure, i, count);
  }
  // One line alone spans no group to complete, and lines of differing writing modes do not form
  // one block.
  if (count > 1 && writingMode != -1 && orientation != zqOrientUnknown)
    CompleteByRectangle(page, figure, force, attached, count);
  return count;
}

int32_t AttachTextLinesToAllFigures(zqRegionPage& page, zqList* elements, int32_t kindMask, bool force,
                                    zqList* regions) {
  constexpr int32_t kFewLabels = 4;
  int32_t total = 0;
  for (zqGraphicElem& figure : zqPrincipals(elements)) {
    if (!figure.ContainsSubType(kindMask)) continue;
    GraphLinePreTest(page, figure);  // marks arrows
    if (!TouchesText(figure)) continue;
    // Whole candidates go first; taking single lines earlier would pull them out of their regions
    // before those are judged as a whole.
    if (regions != nullptr) total += MoveRegionsIntoFigure(page, figure, regions);
    zqRect column;
    // The column rectangle is searched with force whatever the caller asked for, and the ordinary
    // search below then adds to it.
    if (IsColumnSizeFigure(page, figure, column))
      total += AttachTextLinesToThisFigure(page, figure, true, &column);
    const int32_t attached = AttachTextLinesToThisFigure(page, figure, force);
    // An element that took labels in the ordinary search is treated as a figure from here on.
    if (attached > 0 && !figure.IsFigureOrBlock()) figure.grType = zqGrFigure;
    total += attached;
  }
  // A few labels cannot have swayed the page's orientation, so it is judged again only after at
  // least five lines have moved.
  if (total > kFewLabels) CorrectPageOrientation(page);
  return total;
}
