#include "ks/regions/graphics/stage/steps.h"

#include "ks/common/geometry.h"
#include "ks/common/object_kinds.h"
#include "ks/regions/figures/figure_outline.h"
#include "ks/regions/figures/figure_overlap.h"
#include "ks/regions/graphics/elements.h"
#include "ks/regions/graphics/shapes.h"
#include "ks/regions/graphics/text_relation.h"

namespace {

constexpr int32_t kMergesUnsimplified = 16;

/// Graphics that touch belong together, but boxes must overlap by more than a pen's width.
zqRect ReachOf(const zqGraphicElem& element) {
  return Inflated(element.rect, element.grType == zqGrTextBox ? -2 : 1);
}

bool HasSimpleGraphics(const zqRegionPage& page) { return page.graphicsComplexity == 0; }

int32_t RectCountOf(zqGraphicElem& element) { return element.GetLocationPtr()->GetNumberOfEntries(); }

bool OneHoldsOther(const zqRect& a, const zqRect& b, int32_t percent) {
  return a.Contains(b, percent) || b.Contains(a, percent);
}

/// Whether the shapes overlap, not just their rectangles, and by more than a trifle.
bool IsGraphicOverlapReal(zqGraphicElem& a, zqGraphicElem& b, bool loose) {
  constexpr int32_t kManyRects = 64, kManyParts = 15, kFewRects = 8;
  constexpr int32_t kInside = 95, kTrifle = 4;  // percent
  const zqComplex &first = *a.GetLocationPtr(), &second = *b.GetLocationPtr();
  const zqRect firstBounds = first.BoundRect(), secondBounds = second.BoundRect();
  if (!RectsOverlap(firstBounds, secondBounds)) return false;
  if ((a.grType == zqGrFrame && !(first & secondBounds)) ||
      (b.grType == zqGrFrame && !(second & firstBounds)))
    return false;
  // Intricate shapes are judged by their bounds.
  const int32_t firstRects = first.GetNumberOfEntries(), secondRects = second.GetNumberOfEntries();
  if (loose && firstRects + secondRects > kManyRects && a.componentCount + b.componentCount > kManyParts &&
      OneHoldsOther(firstBounds, secondBounds, kInside))
    return true;
  if (firstRects > kFewRects && secondRects > kFewRects) return OneHoldsOther(firstBounds, secondBounds, 100);
  return first.Area() >= second.Area() ? first.Contains(second, kTrifle) : second.Contains(first, kTrifle);
}

/// A large picture in the corner that another figure leaves free is one of its own.
bool WrapsRoundPicture(const zqRegionPage& page, zqGraphicElem& a, zqGraphicElem& b) {
  if (!a.IsGrFigure() || !b.IsGrFigure() || !(ItIsBigImage(page, a) || ItIsBigImage(page, b))) return false;
  const auto mayWrap = [](const zqRect& outer, const zqRect& inner) {
    return outer.Area() > inner.Area() / 2 && inner.Area() > outer.Area() / 32;
  };
  int32_t percent, sides;
  if (mayWrap(a.rect, b.rect))
    return L_ShapedFigureAroundComplex(page, *a.GetLocationPtr(), *b.GetLocationPtr(), percent, sides);
  return mayWrap(b.rect, a.rect) &&
         L_ShapedFigureAroundComplex(page, *b.GetLocationPtr(), *a.GetLocationPtr(), percent, sides);
}

/// What is drawn on a picture or a box, or tight round a picture.
bool Carries(const zqGraphicElem& ground, const zqGraphicElem& other) {
  constexpr int32_t kOnIt = 90;  // percent
  if (ground.grType != zqGrImage && ground.grType != zqGrTextBox) return false;
  if (ground.rect.Contains(other.rect, 100)) return true;
  return ground.grType == zqGrImage && other.grType == zqGrOther && other.componentCount == 1 &&
         other.csoType == zqTypeRect && IsStroked(other.cso) && other.rect.Contains(ground.rect, 100) &&
         ground.rect.Contains(other.rect, kOnIt);
}

bool MergableGraphTypes(const zqRegionPage& page, zqGraphicElem& a, zqGraphicElem& b, bool realOverlap) {
  if (a.grType == zqGrBackground || b.grType == zqGrBackground) return false;
  if (realOverlap) return true;
  if (WrapsRoundPicture(page, a, b)) return false;
  const bool meet = RectsOverlap(a.rect, b.rect) || GapBetween(a.rect.YProj(), b.rect.YProj()) == 0 ||
                    GapBetween(a.rect.XProj(), b.rect.XProj()) == 0;
  if (a.grType == b.grType && meet && (a.IsGrFigure() || a.IsLine())) return true;
  return Carries(a, b) || Carries(b, a);
}

/// Two lines stay apart when the second serves text of a direction that the first does not meet, or when they
/// would span text between them.
bool GraphicLinesAreMergable(const zqRegionPage& page, const zqGraphicElem& a, const zqGraphicElem& b) {
  for (const auto& parts : page.pageParts) {
    for (const zqUniformPart& part : parts) {
      if (part.count != 0 && RectsOverlap(b.rect, part.frame) && !RectsOverlap(a.rect, part.frame))
        return false;
    }
  }
  if (!a.rect.IsValid() || !b.rect.IsValid()) return false;
  constexpr int32_t kReached = 10;  // percent of a line
  const int32_t apart = CountLinesInRect(page, a.rect, kReached) + CountLinesInRect(page, b.rect, kReached);
  return apart > 0 && CountLinesInRect(page, Enclosing(a.rect, b.rect), kReached) < 2 * apart;
}

/// A horizontal and a vertical rule that share far less than a real overlap. A grid has millions of such
/// pairs, so they are told by their rectangles.
bool MerelyCross(const zqGraphicElem& a, const zqGraphicElem& b) {
  constexpr uint64_t kTrifleParts = 50;
  return a.IsLine() && b.IsLine() && a.grType != b.grType && a.componentCount == 1 && b.componentCount == 1 &&
         (a.csoType | b.csoType) == zqAnyRule &&
         a.rect.CommonArea(b.rect) < std::min(a.rect.Area(), b.rect.Area()) / kTrifleParts;
}

/// Passes over all pairs until none merges.
class Combiner {
 public:
  Combiner(zqRegionPage& page, int32_t grTypes, bool loose)
      : m_page(page),
        m_grTypes(grTypes),
        m_loose(loose),
        m_index(page),
        m_poll(page),
        m_times(static_cast<size_t>(page.nextGraphicId)) {}

  /// Answers whether anything was merged.
  bool Run() {
    for (int32_t before = -1; before != m_merges;) {
      before = m_merges;
      for (zqGraphicElem& first : Principals(m_page)) {
        if (m_page.status != zqStatusOK) return m_merges > 0;
        if (first.ContainsSubType(m_grTypes) && !first.ground) Scan(first);
      }
    }
    return m_merges > 0;
  }

 private:
  /// Counted in merges. A pair of which neither has changed since the last scan is not tried again.
  struct Times {
    int32_t changed = 0;
    int32_t scanned = -1;
  };
  /// What is known of the first partner. It is renewed only when its shape is simplified.
  struct Size {
    int32_t rects;
    bool small;
  };

  Times& TimesOf(const zqGraphicElem& element) { return m_times[static_cast<size_t>(element.id)]; }
  bool IsSmall(const zqGraphicElem& element) const { return LongerSide(element.rect) < m_page.avgLineSize; }

  void Scan(zqGraphicElem& first) {
    const int32_t lastScan = std::exchange(TimesOf(first).scanned, m_merges);
    const zqRect reach = ReachOf(first);
    Size size{RectCountOf(first), IsSmall(first)};
    int32_t merges = 0;
    for (zqGraphicElem* second : m_index.Near(Inflated(reach, 1))) {
      if (second == &first || second->ground || !second->ContainsSubType(m_grTypes) ||
          MerelyCross(first, *second))
        continue;
      if (std::max(TimesOf(first).changed, TimesOf(*second).changed) <= lastScan) continue;
      if (m_poll.Cancelled() || m_page.status != zqStatusOK) break;
      if (!RectsOverlap(reach, ReachOf(*second)) || !BelongTogether(first, size, *second)) continue;
      Merge(*second, first);
      if (++merges % (kMergesUnsimplified + 1) == 0 || m_page.HasHeavyGraphics()) {
        SimplifyElemLocation(m_page, first, &size.rects);
        size.small = IsSmall(first);
      }
    }
    if (merges > 0) m_index.Grown(first);
  }

  bool BelongTogether(zqGraphicElem& first, const Size& size, zqGraphicElem& second) {
    constexpr int32_t kFewRects = 16;
    const bool overlap = RectsOverlap(first.rect, second.rect);
    if (!HasSimpleGraphics(m_page)) {
      if (!overlap) return false;
      // Small intricate shapes, such as letters drawn as paths, are not worth a closer look.
      if (size.small && IsSmall(second) && size.rects + RectCountOf(second) > kFewRects) return true;
    }
    if (!overlap && !first.GetLocationPtr()->Adjacent(*second.GetLocationPtr(), true)) return false;
    const bool real = overlap && IsGraphicOverlapReal(first, second, m_loose);
    if (!(overlap && !real && AreIntricateWithoutText(first, second)) &&
        !MergableGraphTypes(m_page, first, second, real))
      return false;
    return !first.IsLine() || !second.IsLine() || GraphicLinesAreMergable(m_page, first, second);
  }

  bool AreIntricateWithoutText(zqGraphicElem& a, zqGraphicElem& b) const {
    constexpr int32_t kFewRects = 32;
    if (HasSimpleGraphics(m_page) || m_page.HasHeavyGraphics() ||
        RectCountOf(a) + RectCountOf(b) <= kFewRects)
      return false;
    return a.overlappedLineCount == 0 || b.overlappedLineCount == 0 ||
           (a.crossedLineCount + b.crossedLineCount <= 1 &&
            a.partlyCoveredLineCount + b.partlyCoveredLineCount == 0);
  }

  void Merge(zqGraphicElem& from, zqGraphicElem& into) {
    for (const zqGraphicElem* element : {&from, &into}) {
      if (element->grType == zqGrFrame) DisableParentRegion(*element, m_page.framedList.get());
    }
    MergeGrElems(m_page, from, into);
    into.grType = zqGrFigure;
    TimesOf(into).changed = ++m_merges;
  }

  zqRegionPage& m_page;
  const int32_t m_grTypes;
  const bool m_loose;
  zqElemIndex m_index;
  zqCancelPoll m_poll;
  std::vector<Times> m_times;  ///< by id
  int32_t m_merges = 0;
};

}  // namespace

int16_t CombineGraphics(zqRegionPage& page, int32_t grTypes, bool loose) {
  // A bullet refuses every merge, and would be tried for ever.
  if (!Combiner(page, grTypes & ~zqGrBullet, loose).Run() || page.status != zqStatusOK) return page.status;
  for (zqGraphicElem& element : Principals(page)) {
    if (element.componentCount > 1) GraphicsToTextRelation(page, &element);
  }
  return page.status;
}
