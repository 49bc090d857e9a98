#pragma once
#include <cstdint>
#include <vector>

#include "foundation/onedset.h"
#include "foundation/rect.h"
#include "ks/common/directions.h"

class zqCSO;
class zqTextLine;

/// One row of text: the lines that stand at one height, or in vertical text in one column.
struct zqRubyLine {
  int32_t center = 0;
  int32_t size = 0;       ///< across the row
  float maxFontSize = 0;  ///< points
  std::vector<zqTextLine*> lines;

  /// False when the line is not in this row.
  bool DelTxLine(const zqTextLine* line) { return std::erase(lines, line) != 0; }
};

/// The rows of a region in reading order, in which ruby and warichu are sought. It lives while one region is
/// searched, and does not hear of the pieces that lines are cut into meanwhile.
class zqLineMatrix {
 public:
  explicit zqLineMatrix(zqCSO& region);

  /// Makes the rows from the lines, so that thin ones have rows of their own. Answers the bands that the
  /// lines cover together.
  OneDSet GetTextLineAspect();
  /// Makes one row of each band, with the lines that lie within it.
  void CollectTLinesAlongSegs(const OneDSet& bands);
  /// The first row made from a band whose middle lies in the area.
  bool GetTextRow(size_t& row, const zqRect& area) const;

  zqSegm Across(const zqRect& r) const { return ExtentAcross(r, horizontal); }
  zqSegm Along(const zqRect& r) const { return ExtentAlong(r, horizontal); }
  int64_t Thickness(const zqRect& r) const { return LengthAcross(r, horizontal); }

  zqCSO& region;
  const bool horizontal;
  std::vector<zqRubyLine> rows;

 private:
  bool BelongsTo(const zqRubyLine& row, const zqSegm& extent) const;
};

/// Cuts a line at a place along it and measures both parts. Answers the second; null when there is none.
zqTextLine* zqCutLine(zqTextLine& line, int64_t at, bool horizontal);
