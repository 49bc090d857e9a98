#pragma once
#include <vector>

class zqCSO;

/// Has what stands in one panel of a drawing read together, from its top down: on a map, the name of a
/// station with the numbers of its lines, which may have been drawn at any time. The content is that of a
/// figure, in the order in which it was drawn.
void PutPanelsTogether(std::vector<zqCSO*>& content);
