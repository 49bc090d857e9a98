#pragma once

class zqTable;

/// Gives the values that stand in the middle beside several rows, such as the names of groups, one cell over
/// all of these. Without it only the row that they are level with would have them, and the others empty
/// cells. The cells must be numbered; answers whether any has changed, and they want new numbers.
bool SpanCentredValues(zqTable& table);
