#pragma once
#include <cstdint>
#include <span>
#include <vector>

class zqBeam;

/// Where a large sheet is printed on several pages, a page may end within a cell that spans rows. There it
/// has no rule, though its sides end where the table beside it does.

/// Where the next row would have begun at the foot of the page, all rules between columns may run on a little
/// below the last one of the table, into nothing. Cuts them off there.
void CutLooseEnds(std::span<zqBeam* const> beams, int32_t tolerance);
/// The rules that such cells lack, with which they belong to the table.
std::vector<zqBeam> RulesOfCutCells(std::span<zqBeam* const> beams, int32_t tolerance);
