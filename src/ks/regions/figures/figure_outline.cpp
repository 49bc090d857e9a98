/*
 * Works out the area that a figure stands for, as one rectangle or as the shapes of its
 * components, and keeps it in figure.outline. CalcFigureOutline measures the figure against the
 * text, picks a form by the line and rectangle counts, builds the outline, and then coarsens it or
 * fills its holes. Picking the form can already set outlines of components, which the uniting step
 * reads, so this order matters. Failures are recorded in the page. The remaining functions grow
 * background blocks over drawings, look for large images, give the area that takes lines, and
 * shrink an outline to what is drawn.
 */
#include "ks/regions/figures/figure_outline.h"

#include "ks/common/geometry.h"
#include "ks/regions/figures/figure_tools.h"
#include "ks/regions/graphics/text_relation.h"
#include "model/cso.h"

namespace {

// Outlines are kept small. Numbers of rectangles:
constexpr int32_t kMostRectsWithoutHole = 3;
// Compared with the sum for the whole figure, in which a component reduced to its bounds counts as
// one.
constexpr int32_t kMostRectsAwayFromText = 64;
constexpr int32_t kMostRectsToFill = 127;
constexpr int32_t kMostRectsToFillOnHeavyPage = 15;
constexpr int32_t kMostRectsOfPlainComponent = 128;
constexpr int32_t kMostRectsOfComponent = 256;  ///< twice that, as the next, where text stands in the figure
constexpr int32_t kTooManyRectsOfFigure = 512;
constexpr int32_t kMostRectsWhileUniting = 1024;

// Numbers of components:
constexpr int32_t kMostComponentsAwayFromText = 16;
constexpr int32_t kMostComponentsOfPicture = 32;
constexpr int32_t kMostComponentsToBox = 128;

constexpr int64_t PRCNT_OVERFLOW_LIMIT = 2147483;

enum class OutlineForm {
  kRectangle,
  kShapes,
  kPlainShapes,  ///< intricate components as their bounds
};

// Without a positive rectArea, rect is not relied on and the bounds of the visible shape are
// taken.
zqRect ShapeRect(const zqGraphicElem& element) {
  return element.rectArea > 0 ? element.rect : VisibleShape(element).BoundRect();
}

zqRect VisibleRect(const zqGraphicElem& element) {
  return element.cso != nullptr ? element.cso->m_visRect : element.rect;
}

/// Whether a good part of the page's text, whoever has it, lies in the figure's rectangle.
bool HoldsManyLines(const zqRegionPage& page, const zqGraphicElem& figure) {
  constexpr int32_t kHalfInside = 50;  // percent of a line
  zqTxtLnSelector selector;
  selector.rectToCheck = figure.rect;
  selector.checkMode = kHalfInside;
  selector.skipFigureLines = selector.skipTableLines = false;
  const std::vector<int32_t> lines = SelectLinesInRect(page, selector);
  int64_t area = 0;
  for (int32_t i : lines)
    area += static_cast<int64_t>(page.lines[static_cast<size_t>(i)].CombinedFrame().Area());
  // Both shares must be exceeded. The integer division is lenient on short pages: of 3 lines one
  // is enough, since 3 / 4 is 0, while 10 lines need 3. The area test keeps a handful of tiny
  // lines from passing for a good part of the text.
  return std::ssize(lines) > page.LineCount() / 4 && area > page.lineArea / 16;
}

/// Whether the shapes of the components are worth following. Those that are too intricate get their bounds as
/// outline.
OutlineForm ChooseFormByComponents(zqRegionPage& page, zqGraphicElem& figure, bool textDominated,
                                   bool manyLines) {
  int32_t maxRects = 0;
  TestGraphicComponents(figure, maxRects);
  // Where text dominates, the limits double: 512 rectangles for a component and 1024 for the
  // figure.
  const int32_t allowance = textDominated ? 2 : 1;
  int32_t rects = VisibleShape(figure).GetNumberOfEntries();
  bool tooMany = false;
  for (zqGraphicElem* component : figure.components) {
    const int32_t own = VisibleShape(*component).GetNumberOfEntries();
    const bool awayFromText = !textDominated && CoveredLineCount(*component) == 0;
    // The bounds go into the component's own outline, where UniteComponents finds them instead of
    // the visible shape. Such a component adds one to the sum, however intricate it is. Unless
    // text dominates, a component of two or more rectangles that covers no line is reduced as
    // well.
    if (own > 1 && (own > allowance * kMostRectsOfComponent || awayFromText)) {
      if (!Succeeded(page, component->SetOutlineRect(VisibleShape(*component).BoundRect()))) break;
      ++rects;
    } else if ((rects += own) >= allowance * kTooManyRectsOfFigure) {
      tooMany = true;
      break;
    }
  }
  // Say a figure of 1 rectangle has three components of 300 that cover lines, and text does not
  // dominate. Each exceeds 256 and counts as one, so the sum is 4 and the shapes are followed.
  if (!tooMany && (textDominated || manyLines || rects <= kMostRectsAwayFromText))
    return OutlineForm::kShapes;
  // maxRects comes from the visible shapes, before any were reduced above. One component of 200
  // rectangles among 10 therefore gives plain shapes, but only while the figure has no outline
  // yet.
  const bool fewButIntricate =
      maxRects > kMostRectsOfPlainComponent && figure.componentCount < kMostComponentsOfPicture;
  return fewButIntricate && figure.outline.GetComplex().IsEmpty() ? OutlineForm::kPlainShapes
                                                                  : OutlineForm::kRectangle;
}

/// The shape of a figure matters only where text comes into its rectangle without being part of it.
OutlineForm ChooseForm(zqRegionPage& page, zqGraphicElem& figure) {
  if (VisibleShape(figure).IsEmpty()) return OutlineForm::kRectangle;
  // The line counts read below come from this measurement, so it has to run first.
  GraphicsToTextRelation(page, &figure);
  const bool textDominated = figure.overlappedLineCount > CoveredLineCount(figure);
  bool manyLines = false;
  if (!textDominated) {
    const bool clearOfText = figure.partlyCoveredLineCount + figure.enclosedLineCount == 0 &&
                             segm::Covers(figure.FreeSpace().XProj(), figure.rect.XProj()) &&
                             segm::Covers(figure.FreeSpace().YProj(), figure.rect.YProj());
    // Only a figure that text does not dominate can end here. A solid one fills its rectangle
    // anyway, and one whose free space spans its rectangle in both directions has no text to
    // avoid.
    if (figure.IsSolid() || clearOfText) return OutlineForm::kRectangle;
    manyLines = HoldsManyLines(page, figure);
    if (!manyLines && figure.componentCount > kMostComponentsAwayFromText) return OutlineForm::kRectangle;
  }
  return figure.componentCount > 1 ? ChooseFormByComponents(page, figure, textDominated, manyLines)
                                   : OutlineForm::kShapes;
}

// Replaces an outline that is there already, whereas UniteComponents adds to it.
int16_t EncloseComponents(zqGraphicElem& figure) {
  zqRect bounds = ShapeRect(figure);
  for (const zqGraphicElem* component : figure.components) bounds.Enclose(ShapeRect(*component));
  return figure.outline.GetComplex().Set(bounds);
}

/// An outline that the figure has already is kept, and grows.
int16_t UniteComponents(zqRegionPage& page, zqGraphicElem& figure) {
  zqComplex& outline = figure.outline.GetComplex();
  int16_t status = outline.IsEmpty() ? outline.Set(VisibleShape(figure)) : zqStatusOK;
  zqCancelPoll poll(page);
  for (const zqGraphicElem* component : figure.components) {
    if (status != zqStatusOK) break;
    // A cancelled run leaves the outline partly united.
    if (poll.Cancelled()) return page.status;
    const zqComplex& own = component->outline.GetComplex();
    // A component's own outline goes before its visible shape, which keeps the reductions made by
    // ChooseFormByComponents. An outline of a single rectangle is represented by the component's
    // rect.
    status = own.IsEmpty()                   ? outline += VisibleShape(*component)
             : own.GetNumberOfEntries() == 1 ? outline += component->rect
                                             : outline += own;
    // Checked after each addition, so that the cost of the next one stays bounded. The loop goes
    // on after the collapse, and later components are still added to the rectangle.
    if (status == zqStatusOK && outline.GetNumberOfEntries() > kMostRectsWhileUniting)
      status = outline.Set(ShapeRect(figure));
  }
  return status;
}

/// Coarsens an outline that is still too intricate, and fills its holes.
int16_t FinishOutline(zqRegionPage& page, zqGraphicElem& figure) {
  zqComplex& outline = figure.outline.GetComplex();
  // Set before the steps that may fail, so it does not tell whether the outline was finished.
  figure.outlineSet = true;
  if (outline.GetNumberOfEntries() >
      (page.HasHeavyGraphics() ? kMostRectsToFillOnHeavyPage : kMostRectsToFill)) {
    // With 2 to 128 components the outline is built again from one box for each. That result stays
    // only if it hangs together; otherwise, and for any other number of components, the figure's
    // whole rectangle is taken.
    const bool byBoxes = figure.componentCount > 1 && figure.componentCount <= kMostComponentsToBox;
    if (byBoxes && CombineKidsRects(page, figure, outline, 1) != zqStatusOK) return page.status;
    if (!byBoxes || !outline.IsConnected(false)) return outline.Set(figure.rect);
  }
  // It takes at least four rectangles to close a ring round a hole, so three or fewer need no
  // filling.
  if (outline.GetNumberOfEntries() <= kMostRectsWithoutHole) return zqStatusOK;
  zqComplex filled = outline;
  filled.Fill(true);
  // The filled copy is taken over only if it gained area, which leaves an outline without holes in
  // its present division.
  if (filled.Area() > outline.Area()) outline = std::move(filled);
  return zqStatusOK;
}

/// Whether a drawing touches the block, stays clear of the text round it, and is not far larger.
bool ExtendsBlock(const zqRegionPage& page, const zqGraphicElem& block, const zqRect& freeSpace,
                  const zqGraphicElem& other) {
  if (other.grType == zqGrUnknown || other.grType == zqGrBullet || other.grType == zqGrArtifact ||
      other.grType == zqGrDifficult || other.location.IsEmpty())
    return false;
  // Sharing an edge is enough; the areas need not overlap.
  if (!(block.location & other.location) && !other.location.Adjacent(block.location, false)) return false;
  zqRect onPage = other.location.BoundRect();
  // What sticks out of the page is cut off first, so it cannot make the drawing fail the test
  // against the free space.
  onPage.ClipTo(page.pageRect);
  if (!onPage.IsValid() || !freeSpace.Contains(onPage, 100)) return false;
  const zqRect bounds = block.location.BoundRect();
  // Block bounds of 1000 units admit a drawing of up to 8000. The smaller of its clipped bounds
  // and its real area counts, so a sparse drawing is not judged by its wide bounds.
  if (8 * bounds.Area() >= std::min(onPage.Area(), other.location.Area())) return true;
  // A larger drawing still passes when it overlaps at least a 64th of the block's bounds, as 100
  // units of 6400.
  return (other.location & bounds) && 64 * other.location.OverlapArea(bounds) >= bounds.Area();
}

}  // namespace

int16_t CalcFigureOutline(zqRegionPage& page, zqGraphicElem& figure) {
  // A skipped figure still gets the page's status as answer, so a failure recorded earlier shows
  // up here too.
  if (!figure.IsPrincipal() || figure.captionLineCount > 0) return page.status;
  const OutlineForm form = ChooseForm(page, figure);
  int16_t status =
      form == OutlineForm::kRectangle ? EncloseComponents(figure)
      : form == OutlineForm::kShapes
          ? UniteComponents(page, figure)
          : CombineKidsRects(page, figure, figure.outline.GetComplex(), kMostRectsOfPlainComponent);
  if (status == zqStatusOK) status = FinishOutline(page, figure);
  Succeeded(page, status);
  return page.status;
}

int32_t TestGraphicComponents(const zqGraphicElem& element, int32_t& maxRects) {
  // Summed in 64 bits and clamped at the end, since many intricate components could exceed the
  // narrower result.
  int64_t total = VisibleShape(element).GetNumberOfEntries();
  maxRects = 0;
  for (const zqGraphicElem* component : element.components) {
    const int32_t rects = VisibleShape(*component).GetNumberOfEntries();
    total += rects;
    maxRects = std::max(maxRects, rects);
  }
  return zqClampCoord(total);
}

int16_t CombineKidsRects(zqRegionPage& page, const zqGraphicElem& element, zqComplex& shapes, int32_t limit) {
  // A limit below 2 turns everything into boxes, even shapes of a single rectangle.
  const auto isBoxed = [limit](const zqGraphicElem& e) {
    return limit < 2 || VisibleShape(e).GetNumberOfEntries() > limit;
  };
  // Earlier contents of shapes are replaced. The element's own part falls back to its rectangle
  // when its shape has fewer than two, so an empty shape still contributes.
  const bool ownBoxed = isBoxed(element) || VisibleShape(element).GetNumberOfEntries() < 2;
  int16_t status = ownBoxed ? shapes.Set(VisibleRect(element)) : shapes.Set(VisibleShape(element));
  for (const zqGraphicElem* component : element.components) {
    if (status != zqStatusOK) break;
    status = isBoxed(*component) ? shapes += VisibleRect(*component) : shapes += VisibleShape(*component);
  }
  Succeeded(page, status);
  return status;
}

int16_t ExtendWhtTxtFigures(zqRegionPage& page) {
  zqElemIndex index(page);
  zqCancelPoll poll(page);
  for (zqGraphicElem& block : Principals(page)) {
    if (block.grType != zqGrBackground || block.location.IsEmpty()) continue;
    // Taken once, before the block grows, so all rounds are held to the same free space.
    const zqRect freeSpace = block.FreeSpace();
    // Each merge can bring further drawings into touch, hence another round over the neighbours
    // until one passes without a merge. This ends only because a merged drawing no longer
    // qualifies for the same block.
    for (bool grown = true; grown;) {
      grown = false;
      for (zqGraphicElem* other : index.Near(block.location.BoundRect())) {
        if (poll.Cancelled()) return page.status;
        if (other == &block || !ExtendsBlock(page, block, freeSpace, *other)) continue;
        if (MergeGrElems(page, *other, block) != zqStatusOK ||
            !Succeeded(page, block.SetOutlineRect(block.rect)))
          return page.status;
        // The index has to learn the new extent before the next search round the block.
        index.Grown(block);
        grown = true;
      }
    }
  }
  return page.status;
}

bool ItIsBigImage(const zqRegionPage& page, const zqGraphicElem& element) {
  constexpr double kSideInLines = 8;
  uint64_t area = 0;
  // An element of more than 32 components counts as one picture. Otherwise the largest single
  // image among them decides; their areas are not added up.
  if (element.csoType == zqTypeImage || element.componentCount > kMostComponentsOfPicture) {
    area = element.rect.Area();
  } else {
    for (const zqGraphicElem* component : element.components) {
      if (component->csoType == zqTypeImage) area = std::max(area, component->rect.Area());
    }
  }
  // With an average line size of 20 the side is 160, so the area must exceed 25600. A page without
  // lines has no measure, and the answer is false.
  const double side = kSideInLines * page.avgLineSize;
  return page.LineCount() > 0 && static_cast<double>(area) > side * side;
}

void MakeComplexToMatch(const zqRegionPage& page, zqGraphicElem& figure, zqComplex& match) {
  constexpr int32_t kFewComponents = 8;
  constexpr int32_t kTinyLine = 10;  // engine units
  match = *figure.GetLocationPtr();
  if (match.IsEmpty()) return;
  match.Fill(true);
  // A chart of many strokes takes the labels between them, unless other text reaches into its bounds.
  const int32_t rects = match.GetNumberOfEntries();
  // Lines that overlap the figure but are neither its caption nor covered by it. One is tolerated
  // below.
  const int32_t strangers = figure.overlappedLineCount - figure.captionLineCount - CoveredLineCount(figure);
  // The more rectangles, the less filling is asked for: bounds of 8000 need more than 2000 filled
  // with 6 rectangles, but only more than 1000 with 12.
  const bool compact = match.Area() > match.BoundArea() / (rects > 8 ? 8 : 4);
  if (rects > 2 && figure.overlappedLineCount > 0 && figure.componentCount > kFewComponents &&
      page.minLineSize > kTinyLine && strangers <= 1 && compact)
    match.Set(zqRect(match.BoundRect()));
}

void ContractFigure(zqRegionPage& page, zqGraphicElem* figure) {
  if (figure == nullptr) return;
  zqRect drawn;
  const auto add = [&drawn](const zqRect& rect) {
    if (rect.IsValid()) drawn.Enclose(rect);
  };
  add(VisibleRect(*figure));
  for (const zqGraphicElem* component : figure->components) add(VisibleRect(*component));
  zqRect common;
  // If nothing valid is drawn, or it lies outside the figure's rectangle, the present outline
  // stays.
  if (!drawn.IsValid() || !zqRect::Intersection(drawn, figure->rect, common)) return;
  Succeeded(page, figure->outline.Set(common));
  figure->outlineSet = true;
}

int32_t SafePercentCalc(int64_t part, int64_t whole) {
  if (part <= 0 || whole <= 0) return 0;
  if (part >= whole) return 100;
  // Large parts are not multiplied by 100; the whole is divided instead. The added 1 keeps the
  // result from passing 100 but can lower it: 3000000 of 6000000 gives 3000000 / 60001, which is
  // 49.
  return static_cast<int32_t>(part > PRCNT_OVERFLOW_LIMIT ? part / (whole / 100 + 1) : part * 100 / whole);
}
