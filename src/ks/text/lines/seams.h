#pragma once
#include <string_view>
#include <vector>

#include "foundation/rect.h"

class zqTextRun;

/// The texts on one baseline, from left to right.
using RunsOfRow = std::vector<zqTextRun*>;

int32_t GapBefore(const RunsOfRow& row, size_t i);
bool SaysSomething(std::wstring_view text);
/// "1/23/15", "10:30" and "2,400" count nothing, as the numbers in front of texts do.
bool HoldsValue(std::wstring_view text);

/// Narrow areas where two columns touch: sheets set numbers to the right and the texts behind them to the
/// left, with less between the two than between words. So all rows have one gap, in which no blank is
/// written, and the lines of a text never do.
std::vector<zqRect> zqFindSeams(const std::vector<RunsOfRow>& rows);
