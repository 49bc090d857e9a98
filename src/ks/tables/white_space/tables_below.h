#pragma once
#include <span>

#include "ks/tables/white_space/line_matrix.h"

// Tables right below each other, as the facts about an order, what was ordered, and how it is paid: without a
// title between them nothing but their columns tells where one ends.
namespace wst {

bool HasCells(const zqWSTLine& row);
/// Whether the cells of some rows stand in other columns than those of others.
bool HaveOtherColumns(std::span<const zqWSTLine> rows, std::span<const zqWSTLine> others);
/// Whether a row is the head of another table than that of the rows above it: close over values, it names
/// columns that the rows above a blank do not have.
bool HeadsAnotherTable(std::span<const zqWSTLine> rows, size_t row);
/// The same of the first of some rows, with those above it.
bool IsAnotherTableBelow(zqLineMatrix above, const zqLineMatrix& rows);
/// Whether the rows begin with the title of a table, in other letters than the bold names of its columns, and
/// the text below these is set otherwise.
bool BeginWithTitleAndNames(std::span<const zqWSTLine> rows);

}  // namespace wst
