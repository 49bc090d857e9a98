#pragma once
#include <vector>

class zqCSO;

/// Reads boxes in the order in which arrows lead from one to the next: a flow chart may run down, back up and
/// to any side. One whose steps are but labels is a picture by now, and its texts are no blocks.
void ReadAlongArrows(std::vector<zqCSO*>& order, zqCSO& page);
