#pragma once
#include <vector>

#include "ks/structure/order/order_frame.h"

class zqCSO;
class zqTextLine;

/// Whether a sentence of one line goes on in another, in the same letters, so that nothing may come between.
bool IsSentenceCut(const zqTextLine& line, const zqTextLine& next);

/// Reads a box that a text goes round after the paragraph or list beside it.
void ReadRoundBoxes(std::vector<zqCSO*>& order, const zqOrderFrame& frame);
/// Reads a column on below the line that ends amid a sentence, and after that what stands beside its rest.
void ReadColumnsOn(std::vector<zqCSO*>& order, const zqOrderFrame& frame);
/// Reads a box behind the text beside it, where a sentence of that goes on above or below both.
void PutBoxesBehindTexts(std::vector<zqCSO*>& order, const zqOrderFrame& frame);

/// Reads a column to its end where pictures stand across it and the next one: the text below them, whose
/// sentence goes on at the top of the next column, comes before that.
void ReadPastPictures(std::vector<zqCSO*>& order, const zqOrderFrame& frame);
