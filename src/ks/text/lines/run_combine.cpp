/*
 * Pairs two runs when they follow each other, either along a common slanted baseline or by the
 * run's own test for text lines with no obstacle between. The obstacles are gathered once per page
 * and dropped in Finalize, so ShouldCombine needs Initialize to have run before it.
 */
#include "ks/text/lines/run_combine.h"

#include <cmath>

#include "ks/common/geometry.h"
#include "ks/common/tree_tools.h"
#include "model/text_run.h"

namespace {

/// Slanted text stands in no row: its words follow each other along their own baseline, as those of a stamp.
bool FollowsAtASlant(zqTextRun& run, zqTextRun& next) {
  // Turns the step between the baselines into a part along the writing and a part across it. At 30
  // degrees, a step of 87 right and 50 up gives 100 along and about 0 across, so the run follows.
  constexpr double kOff = 0.1;  // times the type size
  if (run.Orientation(false) != zqOrientOther || run.m_angle != next.m_angle) return false;
  const double right = next.m_baseline.x - run.m_baseline.x, up = run.m_baseline.y - next.m_baseline.y;
  const double cosine = std::cos(run.m_angle), sine = std::sin(run.m_angle);
  return right * cosine + up * sine > 0 && std::abs(up * cosine - right * sine) <= kOff * EmOf(run) &&
         RectsOverlap(Inflated(run.m_visRect, EmOf(run) / 2), next.m_visRect);
}

}  // namespace

zqTextrunCombineKS::zqTextrunCombineKS(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_process = zqProcessEachLayer;
}

bool zqTextrunCombineKS::Initialize(zqCSO* page) {
  m_obstacles.Find(*page);
  if (RecognitionMode() == zqModeTag) m_obstacles.FindCloseColumns(*page);
  return true;
}

bool zqTextrunCombineKS::Finalize(zqCSO*) {
  m_obstacles.Clear();
  return true;
}

bool zqTextrunCombineKS::BySize() const {
  const zqRecognitionMode mode = RecognitionMode();
  return mode == zqModeFindFields || mode == zqModeOrderFields;
}

// Slanted runs skip the obstacle test and ignore bothWays: there the second must come after the
// first.
bool zqTextrunCombineKS::ShouldCombine(zqTextRun& first, zqTextRun& second, bool bothWays) {
  return FollowsAtASlant(first, second) ||
         (first.ShouldCombineInTextLine(second, m_anyFontKey, bothWays, true, BySize(), true) &&
          !StandsBetween(first, second));
}

// Runs that touch or overlap leave no room for an obstacle, so none is looked up.
bool zqTextrunCombineKS::StandsBetween(zqTextRun& first, zqTextRun& second) {
  return first.End() < first.Start(&second.m_visRect) &&
         m_obstacles.StandsBetween(first, first.m_visRect, second.m_visRect);
}
