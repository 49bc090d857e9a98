#pragma once
#include <vector>

#include "ks/structure/order/order_frame.h"

class zqCSO;
class zqTextLine;

/// Whether a sentence of one line goes on in another, in the same letters, so that nothing may come between.
bool IsSentenceCut(const zqTextLine& line, const zqTextLine& next);

/// Reads a text at the head of a column, such as a box with remarks, after the column, where it would cut a
/// sentence that goes on there, and one that the text goes round after the paragraph beside it.
void KeepSentencesWhole(std::vector<zqCSO*>& order, const zqOrderFrame& frame);
