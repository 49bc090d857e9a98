#pragma once
#include <cstdint>
#include <vector>

class zqTextLine;

/// Lines that were put in rows, with each text whole: what stands beside a sentence of several lines does not
/// break into it. A label is read before its text, a remark behind it. What begins in a row with something
/// beside it, as an entry does, stays as it is.
void KeepTextsWhole(std::vector<zqTextLine*>& lines, int32_t rowTolerance);
