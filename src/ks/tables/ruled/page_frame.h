#pragma once
#include <vector>

#include "foundation/rect.h"

class zqBeam;
class zqCSO;

/// Forms and instructions often have a line round the whole page, with a title block at its head or foot. The
/// text between is no cell of a table.

/// Takes such a line out of the candidates for tables. The rules of the title block stay.
void TakeOutPageFrame(zqCSO& page, std::vector<zqBeam*>& beams);
