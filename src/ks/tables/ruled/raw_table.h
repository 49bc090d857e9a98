#pragma once
#include <cstdint>

#include "foundation/rect.h"

class zqCSO;
class zqTable;

/// Makes a table without rows over a rectangle of the page. It takes the drawings and the text that lie
/// mostly in it, and its place among the regions, which are cut around it; drawings that lie partly in it
/// become an artifact. Answers a status; table, if given, receives the object.
int16_t CreateRawTable(zqCSO* page, const zqRect& rect, uint16_t confidence, zqTable** table = nullptr);
