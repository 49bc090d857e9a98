#pragma once

class zqCSO;
class zqTblPrototype;

/// Rules the columns of values that stand in one ruled column, as in a table whose rules part only its
/// groups, and tells whether there are any. The heads of a group and the titles between the rows span its
/// columns.
bool RuleColumnsOfValues(zqCSO& page, const zqTblPrototype& grid);
