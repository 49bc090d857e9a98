#pragma once

class zqTextLine;

/// Whether a title in capitals fills its line and goes on in the next one. Small capitals are smaller than
/// the text around them, so that the two seem to be far apart.
bool CapitalsGoOn(zqTextLine& line, zqTextLine& next);
