#pragma once
#include <cstdint>
#include <memory>

#include "foundation/list.h"
#include "foundation/subclass.h"

class zqTextLine;

// What is known of small Japanese text beside or inside the lines, between the time when it is found and the
// time when its structure is made. Runs that stay in the tree are kept by serial number, for they may be cut
// in between.

/// A ruby, small type beside a line that tells how its base text is read; or a warichu, a note in two
/// half-size rows within a line.
///
/// They wait in the page keepers "RubyStructData" and "WarichuStructData", each a list that owns its records.
struct zqRubyWarichuStruct : zqSubClass {
  // Of a ruby: serial numbers of the first and the last run of its base text, 0 none.
  uint32_t firstBaseRun = 0;
  uint32_t lastBaseRun = 0;
  // Of a warichu: the runs with the brackets around it.
  uint32_t openingRun = 0;
  uint32_t closingRun = 0;
  std::unique_ptr<zqList> runs;    ///< in order; key: the serial number of a run
  zqTextLine* rubyLine = nullptr;  ///< taken out of the tree, with its runs
};
