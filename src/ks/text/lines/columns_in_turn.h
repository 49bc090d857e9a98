#pragma once

class zqCSO;

/// Some programs write texts side by side line by line across the page, as the rows of a table. Such lines
/// change their places, and the order in which they were made, so that each text is written as a whole: who
/// asks how something was written finds the same blocks and columns as on any other page. Where the texts of
/// several rows end together, as those of cells do, they stay rows. False when a line cannot be moved.
bool zqPutColumnsInTurn(zqCSO& page);
