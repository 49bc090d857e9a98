#pragma once
#include <cstdint>
#include <vector>

#include "foundation/histogram.h"
#include "foundation/onedset.h"

class zqCSO;
class zqList;
struct zqTxtLn;

/// Measures a page for its layout, for "Find Regions" and for what is learned from page to page.
class zqPageEnvironment {
 public:
  /// A record for each object of these kinds that lies wholly on the page, directly or in a table. Fonts take
  /// time.
  static std::vector<zqTxtLn> MakeTextLineArray(zqCSO* page, uint32_t typeMask, bool withFont);
  /// Where the ruling lines of one direction are, on one axis: as a profile, and as a set. Either may be
  /// null.
  static int16_t ProjectRulingLines(const zqList* beams, bool vertical, bool yProjection,
                                    const zqRect& within, zqHistogram* histogram, OneDSet* set);
};
