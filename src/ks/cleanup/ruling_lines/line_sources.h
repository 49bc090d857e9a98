#pragma once
#include <cstdint>

class zqGraphic;
struct zqRulingPage;

/// Makes raw lines of all that shows as a straight line: strokes, thin fills, the sides of frames, and the
/// edges of shaded blocks behind text.
void MakeRectArray(zqRulingPage& page);

/// The width of a stroke in whole units; the thinnest line that can be drawn has 1.
int32_t PenWidth(const zqGraphic& graphic);
