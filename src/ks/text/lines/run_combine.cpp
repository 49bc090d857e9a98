#include "ks/text/lines/run_combine.h"

#include "model/text_run.h"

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

bool zqTextrunCombineKS::ShouldCombine(zqTextRun& first, zqTextRun& second, bool bothWays) {
  return first.ShouldCombineInTextLine(second, m_anyFontKey, bothWays, true, BySize(), true) &&
         !StandsBetween(first, second);
}

bool zqTextrunCombineKS::StandsBetween(zqTextRun& first, zqTextRun& second) {
  return first.End() < first.Start(&second.m_visRect) &&
         m_obstacles.StandsBetween(first, first.m_visRect, second.m_visRect);
}
