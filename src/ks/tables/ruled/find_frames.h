#pragma once
#include "engine/ks.h"

/// "Find Frames" finds the tables that are drawn with ruling lines, and the boxes drawn around content.
///
/// It lets the table baker group the page's beams into grids, and rates each. A good one becomes a table
/// object, still without rows, and its lines are added to the page's beams for "Create Rows and Cells". When
/// tagging it leaves three lists to region finding, as global page keepers: "HighConfTablesList" with the
/// prototypes of those tables, "LowConfTablesList" with those of doubtful grids, and "FrameList" with the
/// boxes, each a zqComplex.
class zqFindFrames : public zqKS {
 public:
  zqFindFrames(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Find Frames"; }
  bool Process(zqCSO* page) override;

 private:
  /// Moves what the list holds to the end of a keeper's list.
  bool Publish(zqList& list, const char* keeper);
};
