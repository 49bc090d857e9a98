#pragma once

class zqTextLine;

/// Whether a title in small capitals fills its line and goes on in the next one. For letters of their size
/// the two seem to be far apart.
bool CapitalsGoOn(zqTextLine& line, zqTextLine& next);
