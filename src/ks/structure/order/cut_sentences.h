#pragma once
#include <vector>

#include "ks/structure/order/order_frame.h"

class zqCSO;

/// Whether a sentence at the end of one block goes on at the head of another, so that nothing may come
/// between.
bool IsSentenceCut(const zqCSO& block, const zqCSO& next, const zqOrderFrame& frame);

/// Reads a text at the head of a column, such as a box with remarks, after the column, where it would cut a
/// sentence that goes on there.
void KeepSentencesWhole(std::vector<zqCSO*>& order, const zqOrderFrame& frame);
