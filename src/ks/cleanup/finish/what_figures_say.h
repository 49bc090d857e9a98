#pragma once
#include <string>
#include <vector>

#include "model/cso.h"

/// Whether a drawing tells anything, so that it is announced as a picture. All that is drawn and no text
/// comes here in the end, whoever took it for a figure.
///
/// A picture has an extent in both directions and something in it. A rule, a frame, the side of a box, the
/// ground of a text, a cell or a field, a tick box that is empty and a border of the page have none, and
/// neither has what holds nothing but blanks. Bars beside each other are a chart.
bool SaysSomething(zqCSO& page, const std::vector<zqCSO*>& fields, zqCSO& figure);

/// What a figure says that holds formulas, and no more than text beside them; nothing for any other.
std::wstring FormulaIn(const zqCSO& figure);

/// Gives figures that hold formulas a name that says these.
void NameFormulas(const zqCSO& page);
