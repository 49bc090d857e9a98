#pragma once
#include <cstdint>

#include "ks/tables/white_space/line_matrix.h"

namespace wst {

/// Whether each row was written to its end before the next one, as a sheet is. Text in columns is written
/// column by column.
bool AreWrittenRowByRow(const zqLineMatrix& matrix);

/// Whether the cells of each column stand exactly below each other, with an edge or the middle at one place, as
/// those of a table do however close its columns are. All columns hold words or values: the lines of formulas
/// and programs are set below each other, too.
bool HasExactColumns(const zqLineMatrix& matrix, const OneDSet& columns, int32_t columnGap);

/// Where columns stand closer than words do: numbers that are set to the right, and the texts behind them to
/// the left. Lines stand so close in a row only where "Find Standard Textlines" has seen two columns.
std::vector<zqSegm> SeamsOf(const zqLineMatrix& matrix);
/// The widest gap that parts no columns which stand exactly below each other.
int32_t ClosestColumns(const zqTextBlock& text);

}  // namespace wst
