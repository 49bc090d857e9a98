#pragma once

class zqCSO;
class zqTblPrototype;

/// Whether the boxes with text stand apart in a grid, as in an organisation or flow chart, on a poster and on
/// the bars of a chart. The cells of a table have their rules in common, or narrow gaps between them, and a
/// grid whose lines run right through is one, however few texts it holds.
bool AreBoxesApart(const zqTblPrototype& grid, zqCSO& page);
/// Whether the boxes of a single column stand apart, with several lines in them, as framed articles do.
bool AreFramedTexts(const zqTblPrototype& grid, zqCSO& page);
/// Whether the boxes of a grid are frames round tables of their own: two of them, one below the other and as
/// wide as the grid, hold rows whose cells stand in other columns.
bool FramesTables(zqCSO& page, const zqTblPrototype& grid);
