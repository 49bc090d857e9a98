#pragma once
#include <memory>
#include <vector>

class zqCSO;
class zqList;
class zqTblPrototype;

/// Joins grids of one table: rows of numbers without heads of their own with the rows above them, which begin
/// with heads and have the same rules between their columns. On a spreadsheet the name of what follows may
/// part them. The grids of the other list, which its lines alone made doubtful, may have such heads, too;
/// those that are taken leave it.
void JoinGridsApart(zqCSO& page, const zqList& beams, std::vector<std::unique_ptr<zqTblPrototype>>& grids,
                    zqList& doubtful);
