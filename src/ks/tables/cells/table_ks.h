#pragma once
#include "engine/ks.h"

/// The base of the knowledge sources that give a table its rows and cells, and these their attributes. One
/// bit of the caller's options switches them all off.
class zqTableKS : public zqKS {
 public:
  zqTableKS(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
    m_process = zqProcessEachLayer;
    SetProcessingOption(zqOptionNoTableAnalysis);
  }
};
