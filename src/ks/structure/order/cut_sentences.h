#pragma once
#include <vector>

#include "ks/structure/order/order_frame.h"

class zqCSO;

/// Reads a text at the head of a column, such as a box with remarks, after the column, where it would cut a
/// sentence that goes on there.
void KeepSentencesWhole(std::vector<zqCSO*>& order, const zqOrderFrame& frame);
