#pragma once
#include "ks/forms/recognize/rec_form_field.h"

// The two ways along a line, from crossing to crossing.
constexpr auto kForward = zqOrthLine::kForward, kBackward = zqOrthLine::kBackward;

// The stages that make cells of the ruling lines.

/// The room above a line that meets no other and underlines nothing.
void FindFillInLines(zqRecFormField& rec);
/// Inside two lines that make an L.
void FindCorners(zqRecFormField& rec);
/// Inside a box that is open on one side.
void FindBuckets(zqRecFormField& rec);
void FindRectangles(zqRecFormField& rec);
