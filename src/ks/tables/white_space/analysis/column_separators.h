#pragma once
#include <cstdint>

#include "ks/tables/white_space/analysis/picked_table.h"
#include "ks/tables/white_space/separators.h"

// The column separators of a picked table.
namespace wst {

// --- Block by block

zqSeparators SetBodyVertBeams(const zqPickedTable& table, const zqSegs& body);
/// For a block below the rows so far, which end at top. Answers where it ends.
int32_t SetVertBeams(const zqPickedTable& table, zqSeparators& separators, zqRowBlock block, int32_t top);
/// For a block above them. Answers where it begins.
int32_t SetHeaderVertBeams(const zqPickedTable& table, zqSeparators& separators, zqRowBlock block,
                           int32_t bottom);
/// Cuts those that end inside a row back to the row separator above.
void AdjustHangingVertBeams(const zqPickedTable& table, zqSeparators& separators);
/// Parts the cells of each row that nothing parts yet. rows has a segment for each row of the matrix.
void SeparateRemainingCells(const zqPickedTable& table, const OneDSet& rows, zqSeparators& separators);

// --- Cell by cell

/// Joins a new one with the first above or below it from which no text parts it, else adds it. With
/// mindRules a line of the page parts them too.
void MergeVertBeams(const zqPickedTable& table, zqSeparators& separators, const zqRect& added,
                    bool mindRules);
/// Leads those from above into a cell, as far as its lines let them.
void StretchOneCellVBeam(const zqPickedTable& table, zqSeparators& separators, const OneDSet& lines,
                         const zqRect& cell);
/// Adds one for each wide gap of a cell, below the lines that span it.
void FindPossibleVertBeams(const zqPickedTable& table, zqSeparators& separators, const zqRect& cell);
/// The columns of an area that wide gaps part; when a line or two hide all of them, those of the other lines.
OneDSet RoughColumns(const zqLineMatrix& matrix, const zqRect& area);

}  // namespace wst
