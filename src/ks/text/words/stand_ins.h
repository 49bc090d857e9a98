#pragma once
#include <vector>

#include "engine/ks.h"
#include "foundation/rect.h"

class zqTextRun;

/// Lets a letter stand for drawings that are read with the text, so that all that looks for lines, columns
/// and tables goes by it. It looks like the text beside it. "Clean Up Objects" puts the drawings back into
/// its place, wherever that is by then. Null only when memory has run out.
zqTextRun* zqLetStandFor(zqKS& source, const std::vector<zqCSO*>& drawings, wchar_t letter,
                         const zqRect& place, zqTextRun& beside);
