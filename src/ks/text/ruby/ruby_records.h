#pragma once
#include <cstdint>
#include <memory>
#include <vector>

#include "foundation/list.h"
#include "foundation/subclass.h"
#include "model/text_line.h"

// What is known of small Japanese text beside or inside the lines, between the time when it is found and the
// time when its structure is made. Runs that stay in the tree are kept by serial number, for they may be cut
// in between.

// Page keepers, one for each loop over the layers: lists that own their records.
inline constexpr const char* zqRubyKeeper = "RubyStructData";
inline constexpr const char* zqWarichuKeeper = "WarichuStructData";

/// A ruby, small type beside a line that tells how its base text is read; or a warichu, a note in two
/// half-size rows within a line. "Find Ruby Warichu" makes the record, "Store Ruby Warichu Data" turns it
/// into containers, and it goes with the page.
struct zqRubyWarichuStruct : zqSubClass {
  // Of a ruby: serial numbers of the first and the last run of its base text, and of its region.
  uint32_t firstBaseRun = 0;
  uint32_t lastBaseRun = 0;
  uint32_t region = 0;
  std::unique_ptr<zqTextLine> rubyLine;  ///< out of the tree with its runs, until it is put back
  // Of a warichu: the runs with the brackets around it, 0 none, and those of its text in order.
  uint32_t openingRun = 0;
  uint32_t closingRun = 0;
  std::vector<uint32_t> runs;
};
