#pragma once
#include <cstdint>
#include <memory>
#include <span>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "foundation/histogram.h"
#include "ks/tables/white_space/cell_text.h"
#include "ks/tables/white_space/geometry.h"

class zqCSO;
class zqTextLine;
class zqTextRun;
struct zqLineRecord;

// The line matrix: the text lines of a page, a region or a table, in rows. Before the lines of a region are
// merged, each cell of a table is a line of its own. Only upright text takes part.
namespace wst {

/// A text line as it was when it was collected. Its place and text may be read after the tree has changed.
struct zqWSTText {
  explicit zqWSTText(zqTextLine& line);

  zqTextLine* line;
  zqRect rect;
  std::shared_ptr<const zqLineRecord> record;
  std::string_view text;  ///< of the record
};

/// Whether both begin in the same type and colour.
bool LookAlike(const zqWSTText& a, const zqWSTText& b);

/// A row of the matrix. The line that opened it gives it centre and height, and so decides who joins.
struct zqWSTLine {
  int32_t centerY = 0;
  int32_t height = 0;
  std::vector<zqWSTText> lines;  ///< as they came, not from left to right; never empty
  zqRect bounds;                 ///< around them all
};

/// The texts of a row from where it begins, at the right in Arabic.
std::vector<const zqWSTText*> InReadingOrder(const zqWSTLine& row);
/// The same by their places alone.
std::vector<const zqWSTText*> FromLeftToRight(const zqWSTLine& row);
/// What its texts are, in their own order.
std::vector<zqTextKind> KindsOf(const zqWSTLine& row);
inline const zqWSTText& FirstOf(const zqWSTLine& row) { return *InReadingOrder(row).front(); }

/// The first text of a row that stands in a column; null without one.
const zqWSTText* TextIn(const zqWSTLine& row, const zqSegm& column);

inline bool IsValue(const zqWSTText& text) { return KindOf(text.text, false) == zqTextKind::kValue; }

using zqLineMatrix = std::vector<zqWSTLine>;
/// The blank between a row and the one above it.
inline int32_t GapAbove(std::span<const zqWSTLine> rows, size_t row) {
  return rows[row].bounds.top - rows[row - 1].bounds.bottom;
}
/// From the baseline of the row above to its own.
int32_t StepTo(std::span<const zqWSTLine> rows, size_t row);
inline int32_t RowCount(const zqLineMatrix& matrix) { return static_cast<int32_t>(matrix.size()); }

/// Gives each rectangle its row: the first whose centre it covers, or which covers its own centre.
class zqRowFinder {
 public:
  /// The rows are numbered as they are opened; a rectangle that fits none opens the next.
  size_t RowOf(const zqRect& rect);

 private:
  struct Row {
    int32_t centerY, halfHeight;
  };
  std::vector<Row> m_rows;
  std::unordered_map<int32_t, std::vector<size_t>> m_bands;  ///< the rows that reach into a band of the page
};

/// The upright text lines below an object, in the tree's order.
std::vector<zqTextLine*> UprightLines(zqCSO& root);
std::vector<zqTextLine*> UprightLines(std::span<zqCSO* const> roots);

/// Puts the lines into rows, and the rows from the top down.
zqLineMatrix CollectTextLines(std::span<zqTextLine* const> lines);
/// Reads the places of the lines anew; the rows keep their members.
void RefreshPlaces(zqLineMatrix& matrix);
/// The lines that overlap an area, row by row.
std::vector<const zqWSTText*> LinesIn(const zqLineMatrix& matrix, const zqRect& area);

/// Lowers least to the height of a line, unless that is as flat as a dash or a dot.
inline void NoteLineHeight(int32_t& least, int32_t height) {
  constexpr int32_t kFlat = 30;
  if (height > kFlat && height < least) least = height;
}

/// The text of some regions.
struct zqTextBlock {
  zqLineMatrix matrix;
  zqHistogram xHist;  ///< how many lines stand over each x
  OneDSet ySegs;
  int32_t minLineHeight = kUnmeasured;
};
zqTextBlock MapHist(std::span<zqCSO* const> regions);

/// The text in an area of the page. Typed rules are part of ySegs and of no row, so the two need not
/// correspond.
struct zqAreaText {
  zqLineMatrix matrix;
  OneDSet ySegs;
  int32_t meanLineHeight = 0;
};
zqAreaText LineUpTextLines(zqCSO& page, const zqRect& area);

/// Whether the neighbours in every row stand at one height; false without rows.
bool AreLinesAligned(const zqLineMatrix& matrix, int32_t lineHeight, bool strict);
/// The same of the lines in an area, where only a common baseline excuses a difference.
bool BeClearlyAligned(const zqLineMatrix& matrix, const zqRect& area);

/// Also true for what is neither a region nor a paragraph, or holds turned text.
bool IsSingleLineRegion(zqCSO* object);

}  // namespace wst
