#pragma once

class zqCSO;
class zqTblPrototype;

/// Whether the boxes of a grid are frames round tables of their own: two of them, one below the other and as
/// wide as the grid, hold rows whose cells stand in other columns.
bool FramesTables(zqCSO& page, const zqTblPrototype& grid);
