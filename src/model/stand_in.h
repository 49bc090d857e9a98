#pragma once
#include "model/obj_list.h"

// Merged images and compressed groups stand in for other objects: in the tree, and in the drawing order.

/// What is painted over and under the part is from now on painted over and under the whole; the part has no
/// partners left.
bool zqTakeZOrder(zqCSO& whole, zqCSO& part);

/// Puts the parts into the tree again, right after the whole, and empties their list. Each gets back those of
/// the whole's partners that it overlaps. False, and nothing changed, when the whole hangs in no tree.
bool zqPutBack(zqCSO& whole, zqObjList<zqCSO>& parts);
