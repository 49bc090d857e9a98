#pragma once
#include <cstdint>
#include <span>

#include "ks/tables/white_space/line_matrix.h"
#include "ks/tables/white_space/table_page.h"

// Whether a block of text is a table, or ordinary text that happens to stand in columns: the columns of the
// page, a list, numbered headings. A false table does more harm than a missed one, for running text that is
// read row by row is nonsense.
namespace wst {

/// How a block is to be judged.
struct zqTableQuestion {
  int32_t lineHeight = 0;
  bool remap = false;            ///< strictly: one gap must be two lines wide, and the lenient rules are off
  bool mindFigures = false;      ///< three columns below pictures are their captions
  bool tableLikeRegion = false;  ///< every gap parts two columns, however narrow
};

struct zqTableVerdict {
  bool isTable = false;
  bool isColumns = false;  ///< refused as the text columns of a page
  OneDSet columns;
};

zqTableVerdict BeRealWSTable(zqWSTPage& page, const zqTextBlock& block, const zqTableQuestion& question);

/// Whether the rows are the lines of a text, whose words stand apart where it is justified or formulas are
/// amid them: sentences go on from the end of one row to the beginning of the next.
bool AreLinesOfText(std::span<const zqWSTLine> rows);

/// Whether the rows are those of a table by a column of values. Text has none, however it is set, but for
/// labels, for marks, and for what a form has behind its names.
bool HasColumnOfValues(const zqLineMatrix& matrix, const OneDSet& columns, int32_t columnGap);
/// Whether a column holds nothing but the numbers of equations, one after the other.
bool IsEquationNumberColumn(const zqLineMatrix& matrix, const zqSegm& column);

/// Whether some row is an equation with its number, or the last column holds nothing but such numbers.
bool HoldsEquations(const zqLineMatrix& matrix, const OneDSet& columns);

/// Whether nothing but labels and marks stands beside the text, as beside questions, items and numbered
/// paragraphs. In a table there are values or more words beside it, also when its cells wrap.
bool IsTextWithLabels(const zqLineMatrix& matrix, int32_t columnGap);

/// The gap from which two pieces of text are two cells.
int32_t GetTLThreshold(int32_t lineHeight);
/// Joins the segments that are at most maxGap apart; many narrow columns may stand closer.
OneDSet RemapSegments(const OneDSet& segs, int32_t maxGap);

struct zqColumnWidths {
  bool same = false;
  int32_t widest = 0;
  int32_t narrowest = kUnmeasured;
};
/// Compares the neighbours that are both at least twice minWidth wide.
zqColumnWidths BeSameWidthColumn(const OneDSet& columns, int32_t minWidth);
/// Labels, headings, and nothing but numbers under them. Running text never is.
bool IsNumberTable(const zqLineMatrix& matrix, const OneDSet& columns);
/// Whether the segments repeat the columns of the page.
bool CheckPossibleColumns(const zqWSTPage& page, const OneDSet& columns);
/// Whether a good part of the gaps between rows hold a rule.
bool CheckAcrossHorzOthogonalLines(zqPageRules& rules, const OneDSet& rowGaps);
/// Whether the column skips lines again and again, as one of labels beside wrapped text does.
bool HasSparseColumn(const zqLineMatrix& matrix, const zqSegm& column, int32_t gapLimit);
/// Whether the text is the caption of one picture as wide as it is, or of three side by side.
bool HasBigFigureAbove(zqWSTPage& page, const zqRect& text);

}  // namespace wst
