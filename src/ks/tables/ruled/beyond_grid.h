#pragma once
#include <vector>

#include "foundation/onedset.h"
#include "foundation/rect.h"

class zqCSO;
class zqList;
class zqTblPrototype;

// What belongs to a table beyond the lines of its grid, and what does not within them.

/// The grid that the rules of a page make in a part of it.
zqTblPrototype GridIn(const zqRect& area, const zqList& beams);
/// Takes off the frame round a table that stands amid other text in it and touches one of its sides.
void TakeOffFrame(const zqList& beams, zqTblPrototype& grid);
/// Takes out the last columns of the grid if charts stand there beside the rows, in one frame with them.
void LeaveOutCharts(zqCSO& page, const zqList& beams, zqTblPrototype& grid);

/// Makes the texts that stand right above the grid, each over its column, the first row of the grid.
void TakeInHeadsAbove(zqCSO& page, zqTblPrototype& grid);

/// Makes the texts that stand beside the rows a column of a grid which rules the rest alone: names before
/// values, as spreadsheets are often printed, or meanings behind the letters of a key. Answers that column;
/// unset when there is none.
zqRect TakeInTextsBeside(zqCSO& page, zqTblPrototype& grid);
/// Leads the rules between the rows on to that column, once all of them are among the page's beams.
void RuleColumn(const zqRect& names, const zqTblPrototype& grid, const zqList& beams);

/// A ruled row that stands by itself, as the totals of a table do.
struct zqRowApart {
  zqRect rect;
  OneDSet columns;  ///< its rules
};
/// Makes a row right below the grid, in its columns, the last of the grid.
void TakeInRowBelow(zqCSO& page, const std::vector<zqRowApart>& rows, zqTblPrototype& grid);
