#pragma once

class zqCSO;
class zqTblPrototype;

/// Whether the lines of a grid are boxes with text that stand apart, and others that lead from one to the
/// next, as in an organisation or flow chart. The room between such boxes is open to the page around, while
/// the cells of a table have their rules in common.
bool AreBoxesApart(const zqTblPrototype& grid, zqCSO& page);
