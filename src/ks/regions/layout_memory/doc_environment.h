#pragma once
#include "engine/ks.h"
#include "ks/regions/columns/page_environment.h"

/// "Evaluate Environment" learns the layout that repeats from page to page.
class zqDocEnvironment : public zqKS {
 public:
  /// What is known of a page of the window, by its CyclicIndex; an empty spare for other numbers.
  static pageEnvGroup& PageGrpArr(int32_t n);
  static int32_t CyclicIndex(int32_t page) { return page % kGroupCount; }

 private:
  static constexpr int32_t kGroupCount = 10;
};
