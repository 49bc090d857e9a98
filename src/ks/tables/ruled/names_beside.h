#pragma once
class zqCSO;
class zqTblPrototype;

/// Makes the names that stand beside the rows the first column of a grid which rules the values alone, as
/// spreadsheets are often printed.
void TakeInNamesBeside(zqCSO& page, zqTblPrototype& grid);
