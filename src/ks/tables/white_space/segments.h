#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "ks/tables/white_space/line_matrix.h"

// From text lines to the segments of columns and rows. What belongs together is joined on the way: a label
// and its text, a currency sign and its amount, ruby and its base.
namespace wst {

/// The projections of some text on both axes.
struct zqSegs {
  OneDSet x, y;
};

// --- Of regions

zqSegs GetSegsInRegion(zqCSO& region);
zqSegs GetSegsInRegions(std::span<zqCSO* const> regions);
/// Of its lines that overlap an area.
zqSegs GetSegsInBlock(zqCSO& region, const zqRect& area);

// --- Of the line matrix

/// The cells of a row.
OneDSet GetLineSegs(const zqWSTLine& row);
/// The cells of each row. What says more of the row above it and reaches below its other cells has none.
std::vector<OneDSet> CellsOfRows(const zqLineMatrix& matrix);
/// Its lines, joined where they are no farther apart than they are high.
OneDSet GetOneLineXSeg(const zqWSTLine& row);
/// Of the lines that overlap an area. Dashes span columns, so they count for y only.
zqSegs GetDetailSegs(const zqLineMatrix& matrix, const zqRect& area);

/// Whether a text is set in larger letters than all of a row.
bool IsLargerThan(const zqWSTText& text, const zqWSTLine& row);
/// Where the rows with columns stand, and what belongs to them. Text does unless it stands much farther from
/// them than the two rows at that end from each other, is set as a title, or runs over the columns as a
/// sentence.
std::optional<zqSegm> FindTableRows(const zqLineMatrix& matrix, int32_t minLineHeight);

/// Some rows as a text of their own.
zqTextBlock BlockOf(std::span<const zqWSTLine> rows);
/// How many rows have a cell over each x.
zqHistogram MapHistFromLineArray(const zqLineMatrix& matrix);
/// How many lines stand over each x, from a row on; the text after a label reaches back to it.
zqHistogram GroupListLines(const zqLineMatrix& matrix, int32_t fromRow);
/// The same of the plain lines that overlap an area.
zqHistogram GetRowXHistogram(const zqLineMatrix& matrix, const zqRect& area);

struct zqColumnAspect {
  int32_t maxCount = 0;  ///< lines above each other
  int32_t dollars = 0;   ///< lines that are a currency sign alone
};
zqColumnAspect GetColumnAspect(const zqLineMatrix& matrix, const zqSegm& column, const zqRect& area);

/// Which of these rows a line belongs to; -1 for none.
int32_t RowOf(const OneDSet& rows, const zqWSTLine& line);

// --- Of histograms

/// Where there is any text.
OneDSet Covered(const zqHistogram& hist);
/// Where more than level lines stand above each other: the columns without the few lines that span them.
/// Below 1 the level is the histogram's lowest.
OneDSet HackHistogram(const zqHistogram& hist, int32_t level);
/// The same without the gaps of ragged edges.
OneDSet StackedColumns(const zqHistogram& hist, int32_t level);
/// Those columns as wide as their cells, but for cells that span several.
OneDSet WithWholeCells(const OneDSet& columns, const zqLineMatrix& matrix);
/// The columns as wide as their heads need them: the first head belongs to the first column, and so on,
/// though it may begin with its column and the numbers end there, right before the next head. None when there
/// is not one for each, or when it would reach into another column; the corner may be empty.
std::optional<OneDSet> WithHeads(const OneDSet& columns, const OneDSet& heads);
/// Gives heads back to their columns: one may stand beside all the cells of its column, as it is centred over
/// a wide one, or begins with it where the numbers end.
void JoinHeadsToColumns(const zqLineMatrix& matrix, OneDSet& columns);
/// The columns; the more unequal two neighbours are in height, the wider a gap must be to part them.
OneDSet GetXSegs(const zqHistogram& hist, int32_t lineHeight);
/// In lines.
inline int32_t GetColumnHeight(const zqHistogram& hist, const zqSegm& column) { return hist.GetMax(&column); }

/// The heights of all columns.
struct zqColumnHeights {
  zqColumnHeights(const zqHistogram& hist, const OneDSet& columns);
  /// Whether a column is only a third as high as the tallest, give or take slack / 3 lines, and has a line
  /// for each rule: the labels of rows that are several lines high.
  bool HasLabelPerRule(int32_t rules, int32_t slack) const;

  std::vector<int32_t> lines;
  int32_t tallest = 0;
};

// --- Measuring and joining

/// How many segments are wider than minWidth.
int32_t GetWSCount(const OneDSet& set, int32_t minWidth);
inline int32_t WideGaps(const OneDSet& set, int32_t minWidth) { return GetWSCount(Gaps(set), minWidth); }

/// How unequal the widths of three or more segments are.
struct zqVariation {
  int32_t mean = 0;
  int32_t sumDev = 0;
  int32_t above = 0;  ///< how many are clearly wider than the mean

  /// Of the gaps between so many rows: whether they are of two kinds, within cells and between them.
  bool ShowsTwoKinds(int32_t rows, int32_t deviationPerRow) const {
    return sumDev >= deviationPerRow * rows && 3 * above >= rows;
  }
};
std::optional<zqVariation> GetVariation(const OneDSet& set);

/// Joins a column of a few currency signs with the amounts to its right.
void CloseSingleCharSegs(const zqLineMatrix& matrix, const zqRect& area, OneDSet& xSegs);
/// Where the first column has far fewer lines than another, cells wrap: closes the small gaps between lines.
void AnalyzeBlockY(const zqLineMatrix& matrix, OneDSet& ySegs, const OneDSet& xSegs, const zqRect& area,
                   bool scanned);
/// Joins ruby with its base, when all rows are such pairs.
void CloseRubyGapsOnY(OneDSet& ySegs);
/// The gaps between the stacked columns that are no gaps of the table's own: a few lines cross them.
OneDSet BlockedGaps(const OneDSet& stacked, const OneDSet& columns);

}  // namespace wst
