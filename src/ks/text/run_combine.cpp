/*
 * Gathers the page's obstacles once, so that each pair of runs can be tested against them cheaply.
 * Initialize fills three sets, and has to come before ShouldCombine, which reads them; Finalize
 * empties them. A pair must first pass the run's own test for a shared line. Only if a gap is left
 * does StandsBetween search the sorted lists for something in it.
 */
#include "ks/text/run_combine.h"

#include <algorithm>

#include "model/obj_iter.h"
#include "model/text_run.h"

zqTextrunCombineKS::zqTextrunCombineKS(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_process = zqProcessEachLayer;
}

bool zqTextrunCombineKS::Initialize(zqCSO* page) {
  m_blocks = Find(*page, zqTypeRect | zqTypeParallelogram | zqTypeAnnot | zqAnyDiagram);
  m_horizontalRules = Find(*page, zqTypeHorizontalLine);
  m_verticalRules = Find(*page, zqTypeVerticalLine);
  return true;
}

bool zqTextrunCombineKS::Finalize(zqCSO*) {
  // The sets point at rectangles inside page objects, so they must not outlive those objects.
  m_blocks = m_horizontalRules = m_verticalRules = {};
  return true;
}

zqTextrunCombineKS::Obstacles zqTextrunCombineKS::Find(zqCSO& page, uint32_t types) const {
  Obstacles found;
  zqObjBag_It<zqCSO> objects(page, types);
  while (const zqCSO* object = objects++) {
    if (object->m_visRect.IsValid()) found.byLeft.push_back(&object->m_visRect);
  }
  found.byTop = found.byLeft;
  std::sort(found.byLeft.begin(), found.byLeft.end(),
            [](const zqRect* a, const zqRect* b) { return a->left < b->left; });
  std::sort(found.byTop.begin(), found.byTop.end(),
            [](const zqRect* a, const zqRect* b) { return a->top < b->top; });
  return found;
}

bool zqTextrunCombineKS::BySize() const {
  const zqRecognitionMode mode = RecognitionMode();
  return mode == zqModeFindFields || mode == zqModeOrderFields;
}

bool zqTextrunCombineKS::ShouldCombine(zqTextRun& first, zqTextRun& second, bool bothWays) {
  if (!first.ShouldCombineInTextLine(second, m_anyFontKey, bothWays, true, BySize())) return false;
  // Runs that touch or overlap leave no gap for an obstacle.
  if (first.End() >= first.Start(&second.m_visRect)) return true;
  const zqWritingMode mode = first.EffectiveWritingMode();
  const bool horizontal = mode == zqWriteLrTb || mode == zqWriteRlBt || mode == zqWriteRlTb ||
                          mode == zqWriteLrBt || mode == zqWriteHorz;
  // Only rules across the writing direction can part text; an underline runs along it.
  return !StandsBetween(m_blocks, first, second) &&
         !StandsBetween(horizontal ? m_verticalRules : m_horizontalRules, first, second);
}

bool zqTextrunCombineKS::StandsBetween(const Obstacles& obstacles, zqTextRun& first, zqTextRun& second) {
  const zqRect& a = first.m_visRect;
  const zqRect& b = second.m_visRect;
  const int32_t from = first.End(), to = first.Start(&b);
  // The larger Before and the smaller After bound the band that both runs share.
  const int32_t before = std::max(first.Before(&a), first.Before(&b));
  const int32_t after = std::min(first.After(&a), first.After(&b));

  // Only what begins within the gap can lie in it, whichever way the text runs along its axis.
  const zqRect unit(0, 1, 0, 0);
  const bool alongX = first.Inline(&unit) == 0;
  const auto low = [alongX](const zqRect& r) { return alongX ? r.left : r.top; };
  const auto high = [alongX](const zqRect& r) { return alongX ? r.right : r.bottom; };
  // Runs at 10 to 50 and 60 to 90 give 50 and 60, so the search takes obstacles beginning at 51 to
  // 59.
  const int32_t gapLow = std::min(high(a), high(b)), gapHigh = std::max(low(a), low(b));
  const auto& sorted = alongX ? obstacles.byLeft : obstacles.byTop;
  auto at = std::upper_bound(sorted.begin(), sorted.end(), gapLow,
                             [low](int32_t value, const zqRect* r) { return value < low(*r); });
  for (; at != sorted.end() && low(**at) < gapHigh; ++at) {
    const zqRect* r = *at;
    // An obstacle must end before the second run starts and reach into the shared band; touching
    // an edge is not enough.
    if (from < first.Start(r) && first.End(r) < to && first.Before(r) < after && first.After(r) > before)
      return true;
  }
  return false;
}
