#pragma once

class zqCSO;

/// Joins a currency sign that stands alone to the amount behind it. Accounts set the signs flush at the left
/// edge of a column and only before its first amount and its sum, so the two may be farther apart than the
/// columns are, and the sign would be a cell of its own or that of the column before. False when a piece
/// cannot be moved.
bool zqJoinSignsToAmounts(zqCSO& page);
