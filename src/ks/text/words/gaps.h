#pragma once
#include <vector>

#include "foundation/rect.h"

class zqCSO;
class zqTextRun;

/// A gap to be filled in that is only drawn, between texts of its row. One of them may be missing.
struct zqGap {
  zqTextRun* before = nullptr;
  zqTextRun* behind = nullptr;
};
std::vector<zqGap> zqGapsOf(zqCSO& page);

/// The underscore of a name such as "max_depth", which some programs draw as a line.
struct zqUnderscore {
  zqRect place;
  zqTextRun* before = nullptr;  ///< the text that it touches
};

/// Lets the text beside a gap to be filled in tell of it, as "___", where it is only drawn: "The ___ is red".
/// Returns the lines that are underscores instead.
std::vector<zqUnderscore> zqTellGaps(zqCSO& page);

/// The level lines drawn on a page that meet no other drawing, and have room for a word above them.
std::vector<zqRect> zqFreeRules(zqCSO& page);
