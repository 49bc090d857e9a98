#pragma once
#include "ks/forms/recognize/rec_form_field.h"

// What is printed in a cell, and what lies around it.

/// The room that one character needs.
inline int32_t MinCellSize(const zqRecFormField& rec) { return (rec.TextSpread() * 5 + 3) / 6; }

/// All of a cell, but for the signs of an amount when only these are printed in it.
zqRect RoomForAmount(zqRecFormField& rec, const zqFormCell& cell);
/// Sets the limits and the text of a new cell.
void GetCellLimits(zqRecFormField& rec, zqFormCell& cell);
/// Then its fill kind.
void GetCellFillType(const zqRecFormField& rec, zqFormCell& cell);

/// Links the cells that share a line, and drops slivers.
void GetCellNeighbors(zqRecFormField& rec);

/// The scratch flag of a cell whose text is the label of another.
inline constexpr uint16_t kServesAsLabel = 0;
/// The cell with the number that stands beside the foot of this one; null without it.
const zqFormCell* LineNumberOf(const zqFormCell& cell);
/// The kind of text field that a cell reads as, if any, and its label. Flags the cells that gave the label.
zqFormType GetStringType(zqRecFormField& rec, const zqFormCell& cell, zqTmpStr<wchar_t>& label);
