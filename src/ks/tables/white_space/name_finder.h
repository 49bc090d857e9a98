#pragma once
#include <cstdint>
#include <span>
#include <vector>

#include "foundation/rect_index.h"

class zqTextLine;

namespace wst {

/// Tells which words name the values of a column. Whatever parts columns, such as a wide blank or the rules
/// above sums, parts no value from its name; so all that would take the two for texts of their own ask here.
class zqNameFinder {
 public:
  /// Looks for names among upright lines, which keep their places meanwhile.
  explicit zqNameFinder(std::vector<zqTextLine*> lines);

  /// The names of rows that hold nothing but values below their heads: most have some words at their height,
  /// further to the left. None when there are no such names.
  std::vector<zqTextLine*> NamesOf(std::span<zqTextLine* const> values) const;

 private:
  zqTextLine* NameOf(zqTextLine& value, const zqRect& row) const;
  bool IsInRunningText(zqTextLine& name) const;

  std::vector<zqTextLine*> m_lines;  ///< in the order in which they were written
  zqRectIndex m_places;
};

}  // namespace wst
