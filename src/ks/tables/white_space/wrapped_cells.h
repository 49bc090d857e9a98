#pragma once
#include "ks/tables/white_space/line_matrix.h"
#include "ks/tables/white_space/page_rules.h"

namespace wst {

/// Whether the text of a cell is not at its end with a line, as its last sign tells: "Town Hall," or "Smith
/// &".
bool IsUnfinished(std::wstring_view line);
/// Whether a word is broken at the end of a cell's line, and goes on in the next one. Either may be null.
bool BreaksWord(const zqWSTText* line, const zqWSTText* next);

/// Tells of each line whether it says more of the row above it, as below the name and price of a dish stands
/// what it is made of: alone, in a smaller or lighter type than the name, and closer to it than to the next
/// row. Below the last row it looks like another one, or is closer than the row before and stays below the
/// name.
std::vector<bool> FindDetails(std::span<const zqWSTLine> rows);
/// Where the rows of a table end with what says more of the last one.
int32_t EndWithDetails(std::span<const zqWSTLine> matrix, int32_t first, int32_t end);

/// Joins the rows that are lines of one: those set closer than the others, or else where the text of the
/// cells above goes on and nothing else begins. No cell goes on below a rule across the table.
void JoinWrappedRows(zqPageRules& rules, const zqLineMatrix& matrix, const OneDSet& columns, OneDSet& rows);

}  // namespace wst
