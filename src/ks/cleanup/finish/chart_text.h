#pragma once
#include <vector>

class zqCSO;

/// Puts the texts of a bar chart behind what is drawn and after its scale, each name with the values of its
/// bar. Programs paint all names, then all values, and often these from the last to the first. The content of
/// a figure, in the order in which it was painted.
void PutValuesBehindNames(std::vector<zqCSO*>& content);

/// Puts the labels on a pie that is set in type in the order of its slices, clockwise from the top, as a
/// legend lists them. Programs paint them in any order.
void PutLabelsInOrder(std::vector<zqCSO*>& content);
