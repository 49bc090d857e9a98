#pragma once
#include <vector>

#include "ks/structure/order/order_frame.h"

class zqCSO;
class zqTextLine;

/// Whether a sentence of one line goes on in another, in the same letters, so that nothing may come between.
bool IsSentenceCut(const zqTextLine& line, const zqTextLine& next);

/// Reads the rest of a sentence that stands right below its begin before what stands beside it, and a box
/// that the text goes round after the paragraph beside it.
void KeepSentencesWhole(std::vector<zqCSO*>& order, const zqOrderFrame& frame);
