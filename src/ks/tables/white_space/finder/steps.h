#pragma once
#include "ks/tables/white_space/table_page.h"

// The steps in which "Find White Space Table" finds tables, one file each.
namespace wst {

/// Many tables draw a frame and a rule under the head, and leave the rest to white space. Adds the separators
/// that the ruled tables of the page lack, except where a cell just holds several lines.
void CheckExistingTables(zqWSTPage& page);
/// On a scanned page: makes a table of the small regions below a shaded bar, if a column of amounts stands
/// under its right end.
void GrabSmallRegions(zqWSTPage& page);
/// Joins the regions in which the columns of one sheet were found. The page was written row by row, and the
/// cells of each column stand exactly below each other.
void JoinColumnsOfSheets(zqWSTPage& page);

namespace side_by_side {
/// Fills the page's region matrix with groups of regions that may be the columns of one table. Lists and
/// blocks of contents entries join none; the latter are noted.
void MakeRegMatrix(zqWSTPage& page);
/// Makes a table, with its separators, of each group of the region matrix that is no set of text columns.
void CheckRegMatrix(zqWSTPage& page);
}  // namespace side_by_side

}  // namespace wst
