#pragma once
#include <array>
#include <cstdint>

#include "host/types.h"

// The glyph box and the matrix of a font, read while the font is parsed.

/// Left, top, right, bottom in glyph units. The dictionary is the descendant's for a Type 0 font.
void GetFontBBox(ObxObj fontDict, std::int32_t kind, std::int32_t standardIndex,
                 std::array<HostFixed, 4>* box, std::int32_t* err);
/// Only a Type 3 font has a matrix of its own.
void GetFontMatrix(ObxObj fontDict, std::int32_t kind, std::int32_t standardIndex,
                   std::array<HostFixed, 6>* matrix, std::int32_t* err);
/// A number as 16.16, held at the largest and smallest value; 0 for anything else.
HostFixed ObjToFixed(ObxObj);
