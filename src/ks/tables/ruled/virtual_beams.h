#pragma once
#include <cstdint>

#include "foundation/onedset.h"
#include "ks/tables/ruled/struct_params.h"

// Many tables draw their outline, a rule under the head and the rules between columns, and leave the rows of
// the body unruled. These read such rows from the text, and add virtual beams for them to the page's beams,
// from which the cells are made later.

/// The rows of text inside a grid.
struct zqTableTextRows {
  OneDSet gaps;         ///< between the lines
  OneDSet bands;        ///< the grid's rows that hold many lines; empty when there is nothing to rule
  int32_t lineGap = 0;  ///< somewhat more than half a line
  bool done = false;    ///< the table has enough rows
};

/// All four steps below, in their order, where the grid is not ruled row by row. Answers as the first.
bool RuleTextRows(zqCSO* page, const zqTblPrototype& grid, const zqTblStructParams& params,
                  const zqList* beams);

/// Whether the grid and its text are orderly enough to look for rows. May end the page's text at its
/// baselines.
bool WellDefinedLinedTable(zqCSO* page, const zqTblPrototype& grid, const zqTblStructParams& params,
                           zqTableTextRows& rows);
/// Adds a beam to each gap that parts two rows, and counts them. A line of the list that lies there is made a
/// rule of the table instead.
int32_t AddHorzBeams(zqCSO* page, const zqTblPrototype& grid, const zqTableTextRows& rows,
                     const zqList* beams);
/// Whether only the head has column rules. Passes out the area of the bands, and the gaps between its
/// columns.
bool TableNeedsMoreVertBeams(zqCSO* page, const zqTblPrototype& grid, const OneDSet& bands, OneDSet& colGaps,
                             zqRect& area);
/// Leads the rules that stand in those gaps on to the bottom of the area, and counts them.
int32_t AddVertBeams(const zqTblPrototype& grid, const zqRect& area, const OneDSet& colGaps);

// The picker marks the tables that it has ruled, in the page keeper "MarkedTablesList".
bool MarkProcessedMixedTable(const zqRect& rect);
bool MixedTableWasProcessed(const zqRect& rect);

// For other callers.
/// Whether the leftmost loose text in the rectangle begins with a run that has digits; empty tells that there
/// is none.
bool BeginsWithNumber(zqCSO* page, const zqRect& rect, bool* empty);
