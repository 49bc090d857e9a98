#pragma once
#include <memory>
#include <vector>

class zqCSO;
class zqList;
class zqTblPrototype;

/// Joins grids of one table: rows without heads of their own with the rows above them, which begin with heads
/// and have the same rules between their columns. The name of what follows parts them on a spreadsheet, and
/// wherever it spans the columns of a table without a frame. The grids of the other list, which their lines
/// alone made doubtful, may be parts, too; those that are taken leave it.
void JoinGridsApart(zqCSO& page, const zqList& beams, std::vector<std::unique_ptr<zqTblPrototype>>& grids,
                    zqList& doubtful);
