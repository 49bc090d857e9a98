#pragma once
#include <cstdint>
#include <vector>

#include "foundation/histogram.h"
#include "ks/regions/columns/column_separator.h"

class zqList;
struct zqRegionPage;

// A gutter shows as a valley in the profile of the text, which counts the lines stacked over each place. Here
// valleys that are noise are filled, and the others become separators with a first confidence.

/// What else of a page speaks in judging the valleys of a profile.
struct zqProfileSetting {
  int32_t minLineSize = 0;
  int32_t avgLineSize = 0;
  const zqList* rulingLines = nullptr;
  bool hasHorzRules = false;
  bool hasVertRules = false;
  zqRect textRect;  ///< the margins of the page lie near its sides
};
zqProfileSetting ProfileSettingOf(const zqRegionPage& page);

struct zqValleyCounts {
  int32_t remaining = 0;
  int32_t filled = 0;
  int32_t high = 0;  ///< of the remaining ones: at half the height of the profile or above
  bool AnyLow() const { return remaining > high; }
};
/// Fills the valleys that are noise. zeroValleyMode also makes one valley of empty ones that have only a few
/// lines between them.
zqValleyCounts SmoothHistogramMins(zqHistogram& profile, bool zeroValleyMode);

/// Makes separators, as long as rect, of the valleys that are deep and steep enough or hold a ruling line.
/// marginTest asks more of those near the sides of the page's text. Answers the value of the lowest valley.
int32_t EvaluateHistogramMins(const zqProfileSetting& setting, const zqHistogram& profile, const zqRect& rect,
                              bool horizontal, bool marginTest, std::vector<zqColSepar>& separators);

/// Sets a separator's confidences from its depths, edges and flow agreement. peak is the height of its
/// profile.
void EvaluateOneMinBasedSeparator(zqColSepar& separator, int32_t peak);

/// The separators of a whole page. Smooths the profile.
void MakePageSeparators(const zqProfileSetting& setting, zqHistogram& profile, bool horizontal,
                        std::vector<zqColSepar>& separators);

/// Keeps the order of the others; answers how many went.
int32_t RemoveInvalidSepars(std::vector<zqColSepar>& separators);
